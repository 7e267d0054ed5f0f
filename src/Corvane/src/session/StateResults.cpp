/*
 * Turns the DATA READER block of a state into command text that loads its results, and runs that
 * text later. find() works on copies of the blocks, looks up where the files lie now and sets
 * aside what the text can't do: the timesteps of platform cases, the cases that still show a
 * definition file, and the comparison. load() then runs the text, activates the case and applies
 * what was set aside, the comparison last. The file search and the warnings about namesakes share
 * one list of places, so they agree on what belongs to the state's folder.
 */
#include "Corvane/src/session/StateResults.h"

#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/ForeignFiles.h"
#include "Corvane/src/session/RunDirectory.h"
#include "Corvane/src/session/StateText.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Units/UnitDimensions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/CommandFile.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"

#include <filesystem>
#include <set>

namespace yol {

namespace {

constexpr const char* fileParameter = "Current Results File";
constexpr const char* platformParameter = "Tovalin ID";
constexpr const char* masterParameter = "Master Results File";
// They are the user's for his next loads, and others hold while a state is read.
constexpr const char* loadParameters[] = {"Open in New View", "Append Results"};

// Puts the file that was found into the object. False when there is none.
bool takeFile(ObjectBlock& object, const std::string& stateFile, Names& missing) {
    // Returns false without adding to the missing files when the object names no file at all. A
    // recorded file that can't be found is added, for reportMissing.
    const std::string recorded = StateResults::chooseFile(StateText::getParameter(object, fileParameter),
                                                          StateText::getParameter(object, "Current Case Name"));
    if (recorded.empty())
        return false;
    const std::string ofRun = RunDirectory::findFinalResults(recorded); // it has ended since
    // Final results of the run win over the recorded file, even if that still exists.
    const std::string found = ofRun.empty() ? StateResults::findFile(recorded, stateFile) : ofRun;
    if (found.empty()) {
        missing.push_back(recorded);
        return false;
    }
    StateText::setParameter(object, fileParameter, found);
    const std::string added = "Additional Timestep Files";
    Names files = StringUtilities::stringToVector(StateText::getParameter(object, added), ',');
    // A further timestep file that isn't found keeps its recorded path and doesn't make the case
    // count as missing.
    for (std::string& file : files)
        if (const std::string place = StateResults::findFile(file, stateFile); !place.empty())
            file = place;
    if (!files.empty())
        StateText::setParameter(object, added, StringUtilities::vectorToString(files, ','));
    return true;
}

// -1 stands for a state that names no timestep; for a platform case, load() then leaves the
// timestep as it is.
int getTimestep(const ObjectBlock& object) {
    const std::string timestep = StateText::getParameter(object, "Current Timestep");
    return timestep.empty() ? -1 : std::atoi(timestep.c_str());
}

// The reader has to name the file of the case that leads, as found now and not as recorded, so
// this comes after takeFile. The master file is replaced just where the state had one.
void takeMasterFile(ObjectBlock& reader, const ObjectBlock& object) {
    const std::string file = StateText::getParameter(object, fileParameter);
    StateText::setParameter(reader, fileParameter, file);
    if (!StateText::getParameter(reader, masterParameter).empty())
        StateText::setParameter(reader, masterParameter, file);
}

// Throws when nothing is left to load, so that find() ends there; otherwise warns and the
// remaining cases go on.
void reportMissing(const Names& files, bool isAnythingLeft) {
    const std::string list = StringUtilities::vectorToString(files, "\n  ");
    if (!isAnythingLeft)
        throw data::invalid(UserMsg("None of the Results files referred to in the state could be found:\n\n  %1\n\n"
                                    "Please ensure that the file paths are correct.\n"
                                    "Alternatively, load the results files first, then the\n"
                                    "state file with 'Load results' option turned off.")
                                .arg(list));
    warn(UserMsg("Results files referred to in the state were not found, and their cases are left out:\n\n  %1\n")
             .arg(list));
}

// `file`: of a release that knew no cases.
std::string writeLoadText(ObjectBlock reader, const Names& cases, const std::string& file) {
    // The user's values are gathered before the text overrides them. The text turns a new view off
    // and appending on for the load, and writes these values back after it; one that the state
    // leaves empty isn't written back.
    std::string ofUser;
    for (const char* parameter : loadParameters)
        if (const std::string value = StateText::getParameter(reader, parameter); !value.empty())
            ofUser += std::string("  ") + parameter + " = " + value + "\n";
    std::erase_if(reader.parameters, [](const ObjectBlock::Parameter& parameter) { // the engine tells its own
        return (parameter.name.starts_with("File ") && parameter.name.ends_with(" Units")) ||
               parameter.name == "Replaced Expressions";
    });
    // The reader is written without an active case, since load() activates it once the cases
    // exist.
    StateText::setParameter(reader, "Active Case Name", "");
    StateText::setParameter(reader, "Current Case List", StringUtilities::vectorToString(cases, ','));
    ActionBuilder load("load");
    if (!file.empty())
        load.addParam("filename", file);
    return StateText::write({reader}) + "DATA READER:\n  Open in New View = false\n  Append Results = true\nEND\n" +
           load.getZAQ() + (ofUser.empty() ? "" : "DATA READER:\n" + ofUser + "END\n");
}

} // namespace

// The folder in which a state was saved; empty when it doesn't tell.
static std::string findOldFolder(const std::string& stateFile) {
    // Reads the comment lines at the head of the state and stops at the first line that doesn't
    // begin with '#', so a marker further down in the text isn't taken for the folder.
    if (!YOLFile::isRegularFile(stateFile))
        return "";
    YOLStream stream(stateFile);
    std::string line = "#";
    while (line.starts_with('#') && stream.hasInput()) {
        line = stream.getNextLine();
        if (const std::size_t at = line.find(savedIn); line.starts_with('#') && at != std::string::npos)
            return line.substr(at + savedIn.size());
    }
    return "";
}

// Below the folder: first with the folders in which it lay, so that namesakes don't stand in for each other.
static Names listPlacesBelow(const std::string& folder, const std::string& recorded) {
    // For the folder /x and the recorded /a/b/c.res this gives /x/a/b/c.res, /x/b/c.res and
    // /x/c.res, longest first. A name without a slash gives one place, so the list has at least
    // one entry, which the pop_back in listPlaces relies on.
    Names places;
    for (std::size_t slash = recorded.find('/'); slash != std::string::npos; slash = recorded.find('/', slash + 1))
        places.push_back(folder + "/" + recorded.substr(slash + 1));
    if (places.empty())
        places.push_back(folder + "/" + recorded);
    return places;
}

// Where a file may lie that has moved with the state: as it lay from there, then beside the state and in its folders.
static Names listPlaces(const std::string& recordedPath, const std::string& stateFile) {
    const std::string recorded = YOLFile::convertToUnixSlashes(recordedPath);
    std::filesystem::path folder = YOLFile::getFilePath(YOLFile::getPath(stateFile));
    Names places = listPlacesBelow(folder.string(), recorded);
    const std::string oldFolder = findOldFolder(stateFile);
    if (!oldFolder.empty()) {
        // With /p/state as the old folder, /p/run/a.res becomes ../run/a.res, and for a state that
        // is now in /q/state that means /q/run/a.res. The way is empty when no relative path can
        // be formed, for instance between a relative and an absolute path; then just the places
        // below the folder count.
        const std::filesystem::path way = std::filesystem::path(recorded).lexically_relative(oldFolder);
        if (!way.empty())
            places.insert(places.begin(), (folder / way).lexically_normal().string());
        return places;
    }
    // Climbs to the root. For a state in /home/x and the recorded /data/run1/c.res, the first step
    // adds /home/data/run1/c.res and /home/run1/c.res, but not /home/c.res.
    while (folder.has_relative_path()) { // an older state: in a folder beside it that is called as the recorded one
        folder = folder.parent_path();
        Names further = listPlacesBelow(folder.string(), recorded);
        further.pop_back(); // one of that name alone may be anybody's
        std::ranges::move(further, std::back_inserter(places));
    }
    return places;
}

// Just the first place that holds a file counts. If that is the recorded file itself, perhaps by
// another path or a link, there is no namesake, and later places aren't tried. When the comparison
// fails, the two count as different files.
static std::string findNamesake(const std::string& recorded, const std::string& stateFile) {
    const Names places = listPlaces(recorded, stateFile);
    const auto found = std::ranges::find_if(places, YOLFile::isRegularFile);
    std::error_code ignored;
    return found == places.end() || std::filesystem::equivalent(*found, recorded, ignored) ? "" : *found;
}

// Expects the paths as the state recorded them, not as replaced. A file that no longer exists is
// passed over here, because findFile warns when it takes another in its place.
void StateResults::warnOfNamesakes(const Names& files, const std::string& stateFile) {
    if (stateFile.empty())
        return;
    // Several cases may show one file; the set gives one warning for it.
    const std::set<std::string> all(files.begin(), files.end());
    for (const std::string& file : all) {
        const std::string namesake = YOLFile::isRegularFile(file) ? findNamesake(file, stateFile) : "";
        std::error_code ignored;
        // No warning if the namesake is itself among the files of the state, since then it is read
        // as well.
        if (!namesake.empty() && std::ranges::none_of(all, [&](const std::string& other) {
                return std::filesystem::equivalent(namesake, other, ignored);
            }))
            warn(UserMsg(
                     "The state reads '%1', which it was saved with. Another file of that name belongs to the folder "
                     "of the state, and was not read: '%2'.")
                     .arg(file)
                     .arg(namesake));
    }
}

// The recorded path goes first, so a file that still exists there wins over a copy beside the
// state. The working directory is the last resort. Empty when nothing is found.
std::string StateResults::locateFile(const std::string& recorded, const std::string& stateFile) {
    if (YOLFile::isRegularFile(recorded))
        return YOLFile::getFilePath(recorded);
    Names places = listPlaces(recorded, stateFile);
    places.push_back("./" + YOLFile::getFilename(YOLFile::convertToUnixSlashes(recorded)));
    const auto found = std::ranges::find_if(places, YOLFile::isRegularFile);
    return found == places.end() ? "" : YOLFile::getFilePath(*found);
}

// Same result as locateFile, but tells the user when another file stands in for the recorded one.
// isResults just chooses the wording.
std::string StateResults::findFile(const std::string& recorded, const std::string& stateFile, bool isResults) {
    const std::string found = locateFile(recorded, stateFile);
    if (!found.empty() && !YOLFile::isRegularFile(recorded))
        warn(UserMsg(isResults ? "Results file referred to in the state was not found:\n\n  %1\n\n"
                                 "Local results file with the same name was loaded instead:\n\n  %2\n"
                               : "File referred to in the state was not found:\n\n  %1\n\n"
                                 "Local file with the same name is read instead:\n\n  %2\n")
                 .arg(recorded)
                 .arg(found));
    return found;
}

bool StateResults::isInputFile(const std::string& parameter) {
    const auto facets = TypeDefinitions::instance().findParameter(parameter);
    return facets && facets->category == "Input File";
}

static void findInputFilesOf(std::vector<ObjectBlock>& objects, const std::string& stateFile, Names& recorded) {
    for (ObjectBlock& object : objects) {
        for (ObjectBlock::Parameter& parameter : object.parameters)
            if (!parameter.value.empty() && StateResults::isInputFile(parameter.name)) {
                // Noted before the value is replaced, because the namesake warning needs the
                // recorded path. A file that isn't found leaves the value as it was.
                recorded.push_back(parameter.value);
                if (const std::string found = StateResults::findFile(parameter.value, stateFile, false); !found.empty())
                    parameter.value = found;
            }
        findInputFilesOf(object.children, stateFile, recorded);
    }
}

void StateResults::findInputFiles(std::vector<ObjectBlock>& objects, const std::string& stateFile) {
    Names recorded;
    findInputFilesOf(objects, stateFile, recorded);
    warnOfNamesakes(recorded, stateFile);
}

// When the source is of a kind that gets converted, that source is what has to be found and loaded
// again, not the results file recorded beside it.
std::string StateResults::chooseFile(const std::string& resultsFile, const std::string& source) {
    const std::string extension = StringUtilities::toLowerCase(YOLFile::getExtension(source));
    return extension == "cmdb" || ForeignFiles::isConverterInput(extension) ? source : resultsFile;
}

// Without a DATA READER, the result is empty and load() does nothing with it. May throw when files
// are missing, through reportMissing.
StateResults StateResults::find(const StateText& state, const std::string& stateFile, bool withoutPlatformCases) {
    StateResults results;
    const ObjectBlock* block = state.find("DATA READER");
    if (!block)
        return results;
    ObjectBlock reader = *block;
    reader.children.clear();
    const std::string active = StateText::getParameter(reader, "Active Case Name");
    Names missing, names, recorded;
    bool hasMaster = false, hasCases = false;
    for (ObjectBlock object : block->children) {
        // Kept apart from the load text, as the cases that it compares must be there first.
        if (object.type == "CASE COMPARISON")
            results.comparisonText_ = "DATA READER:\n" + StateText::write({object}) + "END\n> update\n";
        if (object.type != "CASE")
            continue;
        hasCases = true;
        if (const std::string id = StateText::getParameter(object, platformParameter);
            withoutPlatformCases && !id.empty()) {
            // Such a case isn't put into the load text. Its timestep is kept under its platform
            // id, by which load() recognises the case among the loaded ones.
            results.platformTimesteps_[id] = getTimestep(object);
            continue;
        }
        // Taken before takeFile puts the found path in place of the recorded one.
        recorded.push_back(chooseFile(StateText::getParameter(object, fileParameter),
                                      StateText::getParameter(object, "Current Case Name")));
        if (!takeFile(object, stateFile, missing))
            continue;
        // The file found is still the run's definition file. What the state showed and knew of
        // timesteps goes to followed_, from which load() brings it back once the run's results
        // files are read.
        if (const std::string file = StateText::getParameter(object, fileParameter);
            RunDirectory(YOLFile::getPath(file)).definitionFile() == file) {
            MonitoredCase::Before& before = results.followed_[object.name];
            before.shown = getTimestep(object);
            for (const std::string& known :
                 StringUtilities::stringToVector(StateText::getParameter(object, "Timestep List"), ','))
                before.timesteps.insert(std::atoi(known.c_str()));
            StateText::setParameter(object, "Current Timestep", "-1"); // the file has none yet
        }
        std::erase_if(object.children, [](const ObjectBlock& child) { return child.type != "TBR OPTIONS"; });
        // The active case leads, or the first that can be loaded if the state names none.
        if (!hasMaster && (active.empty() || active == object.name)) {
            hasMaster = true;
            takeMasterFile(reader, object);
        }
        names.push_back(object.name);
        reader.children.push_back(std::move(object));
    }
    if (!hasCases)
        recorded.push_back(StateText::getParameter(reader, fileParameter));
    // A state without cases names its file in the reader itself. The empty name makes names
    // non-empty, which lets the load go ahead.
    if (!hasCases && takeFile(reader, stateFile, missing))
        names.push_back("");
    warnOfNamesakes(recorded, stateFile);
    // Platform cases count as something left, so missing files alone don't stop a state that has
    // them.
    if (!missing.empty())
        reportMissing(missing, !names.empty() || !results.platformTimesteps_.empty());
    // No text to load, but the platform timesteps and the comparison found so far are still
    // returned for load().
    if (names.empty())
        return results;
    // The active case was named but couldn't be taken, as its file is missing or it is a platform
    // case. The reader must still name a file that is loaded, so the first remaining case leads.
    // There is one, because names isn't empty here.
    if (!hasMaster && hasCases) // the active case is gone
        takeMasterFile(reader, reader.children.front());
    results.activeCase_ = active;
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity)
        if (const std::string units = StateText::getParameter(reader, CaseUpdates::unitsParameter(quantity));
            !units.empty())
            results.baseUnits_[quantity] = units;
    results.loadText_ = writeLoadText(reader, names, hasCases ? "" : StateText::getParameter(reader, fileParameter));
    return results;
}

// Expects platform cases to be loaded already, since it just looks for them among the present
// cases. The order matters: load, active case, followed runs, timesteps, then the comparison of
// what is there.
void StateResults::load() const {
    bool hasResults = !loadText_.empty();
    if (hasResults) {
        // Lives to the end of this block, so that the state's base units are given both while the
        // text is processed and while the case is activated.
        const CaseUpdates::GivenBaseUnits asBefore(baseUnits_);
        ZAQCoreAPI::instance()->processZAQ(loadText_, zaqUpdateNormal);
        if (!DataReader::getDI())
            throw data::error(UserMsg("The state was not read: its results could not be loaded."));
        if (CaseObjects::findCase(activeCase_)) // several may show the same file
            CaseUpdates::activateCase(activeCase_);
    }
    for (const auto& [name, before] : followed_) {
        const std::string file = DataReader::getFileForCase(name);
        MonitoredCase(*DataReader::instance(), name, file)
            .bringBack(RunDirectory(YOLFile::getPath(file)).readResultsFiles(), before);
    }
    for (const ZAQObject* loaded : CaseObjects::getCases()) {
        // Cases without a platform id match nothing here, because find() stores no empty id.
        const auto timestep = platformTimesteps_.find(loaded->getValue(platformParameter));
        if (timestep == platformTimesteps_.end())
            continue;
        // A platform case that is found is enough for the comparison, even if no text was loaded.
        hasResults = true;
        if (timestep->second != -1)
            DataReader::instance()->changeTimestepByCase(timestep->second, loaded->getName(), false);
    }
    if (hasResults && !comparisonText_.empty())
        ZAQCoreAPI::instance()->processZAQ(comparisonText_, zaqUpdateNormal);
}

} // namespace yol
