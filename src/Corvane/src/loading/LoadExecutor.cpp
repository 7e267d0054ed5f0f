/*
 * Turns the tokens of the load, unload, timestep and close actions into calls on a DataReader that
 * outlives the executors. A load gathers its LoadRequest from two sources: the options of the
 * action, and parameters of the DATA READER that count once and are put back as they are read.
 * Numbers, modes and units are checked before reader_.load() is called, so a refused option
 * reaches no results. Loading, unloading and closing end with FrozenCopies::forgetDeleted(), after
 * the reader has done its work.
 */
#include "Corvane/src/loading/LoadExecutor.h"

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitDimensions.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

using CaseObjects::set;

namespace {

// Cases outlive a change of the working directory.
std::string toFullPath(const std::string& file) {
    // An empty name has to stay empty, since invoke() takes it as a load without a file.
    return file.empty() ? "" : YOLFile::getFilePath(file);
}

// Of one that is there.
std::string readCaseName(const ActionOptions& options) {
    return resolveComparisonCaseName(options.get("case"), false);
}

// Puts the option back together as it was typed: timestep=abc in a load gives "Invalid parameter
// in load action: 'timestep=abc'." It doesn't return, so callers need no branch after it.
[[noreturn]] void refuse(const ActionOptions& options, const std::string& option, const std::string& action) {
    throw zaq::invalid(
        UserMsg("Invalid parameter in %1 action: '%2'.").arg(action).arg(option + "=" + options.get(option)));
}

int readTimestep(const ActionOptions& options, const std::string& action) {
    // Stays in place only until toNumber() succeeds; on failure refuse() throws, and no caller
    // sees it.
    int timestep = -1;
    if (!StringUtilities::toNumber(options.get("timestep"), timestep))
        refuse(options, "timestep", action);
    return timestep;
}

// An empty unit passes, as nothing is claimed by it. Otherwise it must convert to the base unit of
// the quantity: "mm" will do for a length, "kg" won't.
bool isUnitOf(const std::string& quantity, const std::string& unit) {
    const UnitsConverter& converter = UnitsConverter::instance();
    return unit.empty() || converter.canConvert(unit, converter.getBaseUnitsFromQuant(quantity));
}

// The load dialog and sessions write these to the DATA READER, for the next load alone.
std::string takeOnce(const char* parameter, const char* afterwards) {
    ZAQObject& reader = CaseObjects::getReader();
    // Read before it is put back, and returned as a copy, because the next line overwrites the
    // parameter.
    const std::string value = reader.getValue(parameter);
    set(reader, parameter, std::string(afterwards));
    return value;
}

} // namespace

void LoadExecutor::invoke(const Names& tokens) {
    // Serves three times below: for the names of the options that are allowed, for the check of
    // each unit, and for the key under which it goes into fileUnits.
    static const std::map<std::string, int> units = {{"massunit", UnitDimensions::MASS},
                                                     {"lengthunit", UnitDimensions::LENGTH},
                                                     {"timeunit", UnitDimensions::TIME},
                                                     {"temperatureunit", UnitDimensions::TEMPERATURE},
                                                     {"angleunit", UnitDimensions::ANGLE}};
    std::set<std::string> known = {"filename",     "case",     "timestep",   "multifile",
                                   "force_reload", "gtm_args", "platformid", "delay_volume"};
    for (const auto& [option, quantity] : units)
        known.insert(option);
    const ActionOptions options(tokens, known);
    // Only a check here. The request keeps the text, because an empty one tells LoadPlan that no
    // timestep was named, which a number couldn't.
    if (options.has("timestep"))
        readTimestep(options, tokens[0]);

    LoadRequest request;
    request.fileName = toFullPath(options.get("filename"));
    // Without a file the case must be there already, so its name is resolved. With one the name
    // may be that of a case still to be made, and goes on as it was typed.
    request.caseName = request.fileName.empty() ? readCaseName(options) : options.get("case");
    request.timestep = options.get("timestep");
    if (const std::string mode = StringUtilities::toLowerCase(options.get("multifile")); options.has("multifile")) {
        if (const std::set<std::string> known = {"append", "overwrite", "new", ""}; !known.contains(mode))
            refuse(options, "multifile", tokens[0]); // else a slip of the pen would cost the other cases
        // Reached only when the option is given; otherwise appendResults keeps what the request
        // starts with. An empty mode replaces, like "overwrite" and "new".
        request.appendResults = mode == "append" ? "true" : "false";
    }
    // Whether the option was given goes along with its text, so that empty arguments can be told
    // from none.
    request.converterArguments = {options.has("gtm_args"), options.get("gtm_args")};
    request.platformId = options.get("platformid");
    request.domainsToLoad = takeOnce("Domains to Load", "");
    request.isOfUser = !request.fileName.empty();
    // takeOnce() must stand on the left of the ||. On the right, force_reload=true would skip it,
    // and the parameter would stay set and force the next load as well.
    request.isForced =
        StringUtilities::isTrue(takeOnce("Force File Reload", "false")) || options.getBool("force_reload");
    request.clearsObjects = StringUtilities::isTrue(takeOnce("Clear All Objects", "false"));
    request.keepsCamera = StringUtilities::isTrue(takeOnce("Keep Camera Position", "true"));
    for (const auto& [option, quantity] : units)
        if (options.has(option)) {
            if (!isUnitOf(UnitDimensions::getQuantityFor(quantity), options.get(option)))
                refuse(options, option, tokens[0]);
            request.fileUnits[quantity] = options.get(option);
        }
    // Written at every load that names a file, so that the choice of an earlier one doesn't
    // linger. A mere change of timestep leaves it alone.
    if (!request.fileName.empty())
        set(CaseObjects::getReader(), "Load Domain Geometry On Demand", options.getBool("delay_volume"));
    // Has to happen before the load, while the viewer still has the fits of what is shown now.
    if (request.fileName.empty())
        ZAQInterface::instance()->keepWayBack(ViewerInterface::instance()->keepFits());
    reader_.load(request);
    FrozenCopies::forgetDeleted();
}

void UnloadExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"case", "file", "cleanreferences"});
    const bool clean = options.getBool("cleanreferences");
    // The reader's calls give no result that is used here, so success is judged by the number of
    // cases before and after.
    const size_t before = CaseObjects::getCases().size();
    if (options.has("case"))
        reader_.unloadCase(readCaseName(options), clean);
    if (options.has("file"))
        reader_.unloadFile(toFullPath(options.get("file")), clean);
    // With both options given, one case less is enough. With neither, the count can't change and
    // the action ends here; the message names the case if there is one, else the file.
    if (CaseObjects::getCases().size() == before)
        throw data::notFound(
            UserMsg("Nothing is unloaded: '%1' is not loaded.").arg(options.get("case", options.get("file"))));
    FrozenCopies::forgetDeleted();
    ZAQCoreAPI::instance()->updateNow();
    Shortfalls::tolerate(); // whatever named its places is left without them, as the user has asked
}

void TimestepExecutor::invoke(const Names& tokens) {
    // Anything but "addtimestep" is taken as the removal, so another action name registered for
    // this executor needs a branch of its own.
    if (tokens[0] == "addtimestep") {
        const ActionOptions options(tokens, {"filename", "case", "ignoreduplicates"});
        reader_.addTimestep(toFullPath(options.get("filename")), readCaseName(options),
                            options.getBool("ignoreduplicates"));
    } else {
        const ActionOptions options(tokens, {"timestep", "case"});
        reader_.removeTimestep(readTimestep(options, tokens[0]), readCaseName(options));
    }
}

void CloseExecutor::invoke(const Names&) {
    reader_.clearAndReset();
    FrozenCopies::forgetDeleted();
}

} // namespace yol
