/*
 * Connects loading with the rest of the program: it binds the action names to executors that share
 * one DataReader, and hands out functions by which others learn what data is loaded and whether a
 * case has times of its own.
 */
#include "Corvane/src/loading/LoadingArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/LoadExecutor.h"
#include "Corvane/src/loading/RunsAtRest.h"
#include "Corvane/src/loading/WrittenTimesteps.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/InCase.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

// All that results are made of, apart from objects and options.
static std::string describeData() {
    // A set, so that the text doesn't depend on the order of the cases. Cases without results add
    // nothing.
    std::set<std::string> cases;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (const TROVDIImp* results = DataReader::getDI("", object->getName()))
            cases.insert(object->getName() + '\n' + results->getFileName() + '\n' +
                         std::to_string(results->getCurrentTimestep()));
    return StringUtilities::setToString(cases, '\n');
}

void registerLoading() {
    ReplacedResults::setDataFinder(describeData);
    InCase::setHasOwnTimes(hasOwnTimes);
    // The executors keep this as a reference, so the reader must live as long as they do.
    DataReader& reader = *DataReader::instance();
    addAction({"load"}, new LoadExecutor(reader));
    addAction({"unload"}, new UnloadExecutor(reader));
    addAction({"addtimestep", "removetimestep"}, new TimestepExecutor(reader));
    addAction({"close"}, new CloseExecutor(reader));
    // Static, so that it outlives this call; it is made once, however often this runs.
    static WrittenTimesteps writtenTimesteps;
}

} // namespace yol
