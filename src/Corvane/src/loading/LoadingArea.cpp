#include "Corvane/src/loading/LoadingArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/LoadExecutor.h"
#include "Corvane/src/loading/WrittenTimesteps.h"

namespace yol {

void registerLoading() {
    DataReader& reader = *DataReader::instance();
    addAction({"load"}, new LoadExecutor(reader));
    addAction({"unload"}, new UnloadExecutor(reader));
    addAction({"addtimestep", "removetimestep"}, new TimestepExecutor(reader));
    addAction({"close"}, new CloseExecutor(reader));
    static WrittenTimesteps writtenTimesteps;
}

} // namespace yol
