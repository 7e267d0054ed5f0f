/*
 * Calculates the tracks of a particle track object and tells about them in its parameters. A
 * calculation groups the object's domains by case, then lets one of three readers fetch the tracks
 * of each case, from its results or from a track file. Each reader returns a CaseTracks: its
 * geometries go to the object, its facts into a summary, its variables into one list. The summary
 * is written after the last case, or in blank if something throws. A track file serves a single
 * case, and is looked for beside the results if it is missing.
 */
#include "Corvane/src/tracks/ParticleTrackGeometricZAQObject.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/tracks/DrelinTrackFile.h"
#include "Corvane/src/tracks/TrackSource.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/DynamicLoader/Calculations.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricCalcFunc.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/FilesRead.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

#include <filesystem>

namespace yol {

namespace {

constexpr size_t mostListedTracks = 10002;

class ParticleTrackCalcFunc : public GeometricCalcFunc {
    CalcBase* clone() const override { return new ParticleTrackCalcFunc; }
    // Also hidden tracks have variables and counts that others ask for.
    bool isNeeded(const GeometricZAQObject&) const override { return true; }
    void build(GeometricZAQObject& object) override {
        dynamic_cast<ParticleTrackGeometricZAQObject&>(object).calcParticleTracks();
    }
};

// What the editor tells about the tracks of all cases.
class TrackSummary {
  public:
    void add(const CaseTracks& tracks);
    void write(ZAQObject& object) const;

  private:
    size_t count_ = 0, displayedCount_ = 0;
    // Sorted, and a number that two cases share is in it once, whereas displayedCount_ counts it
    // twice.
    std::set<uint64_t> displayed_;
    Names ranges_;
    std::set<std::string> starts_, ends_;
    // Starting the wrong way round, both are replaced by the first diameter; while smallest_ is
    // above largest_, none was seen.
    float smallest_ = UNDEFINED, largest_ = -UNDEFINED;
};

void TrackSummary::add(const CaseTracks& tracks) {
    count_ += tracks.all.size();
    displayedCount_ += tracks.displayed.size();
    displayed_.insert(tracks.displayed.begin(), tracks.displayed.end());
    // Takes the first and last entry, not the smallest and largest number, so the reader's order
    // shows. Tracks 1 to 50 give "1 - 50"; a case without tracks adds nothing.
    if (!tracks.all.empty())
        ranges_.push_back(std::to_string(tracks.all.front().number) + " - " + std::to_string(tracks.all.back().number));
    for (const TrackFacts& track : tracks.all) {
        starts_.insert(track.startBoundary);
        ends_.insert(track.endBoundary);
        if (isDefined(track.diameter)) {
            smallest_ = std::min(smallest_, track.diameter);
            largest_ = std::max(largest_, track.diameter);
        }
    }
    // Tracks without a start boundary have put in an empty name, which is no entry for a list that
    // the user sees.
    starts_.erase("");
    ends_.erase("");
}

void TrackSummary::write(ZAQObject& object) const {
    Names listed;
    // Up to 10001 numbers are listed in full; at 10002 the list stops and " ..." follows.
    for (auto number = displayed_.begin(); number != displayed_.end() && listed.size() < mostListedTracks; ++number)
        listed.push_back(std::to_string(*number));
    const auto diameter = [&](float value) {
        const std::string units = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
        // Both diameters stay blank if no track had one.
        return smallest_ > largest_ ? "" : StringUtilities::floatAndUnitsToString(value, units);
    };
    object.setValue("Number of Tracks", std::to_string(count_));
    object.setValue("Track Index Range", StringUtilities::vectorToString(ranges_, ','));
    object.setValue("Number of Displayed Tracks", std::to_string(displayedCount_));
    object.setValue("Tracks Displayed",
                    StringUtilities::vectorToString(listed, ", ") + (listed.size() == mostListedTracks ? " ..." : ""));
    object.setValue("Start Boundary List", StringUtilities::setToString(starts_, ','));
    object.setValue("End Boundary List", StringUtilities::setToString(ends_, ','));
    object.setValue("Diameter Min", diameter(smallest_));
    object.setValue("Diameter Max", diameter(largest_));
}

// Particles may start elsewhere than on a boundary; an object stands for each such place, so that filters can name it.
void makeInjectionRegions(const std::string& casePath, const std::vector<TrackFacts>& tracks) {
    const std::string type = "INTERNAL PARTICLE INJECTION REGION";
    std::set<std::string> names;
    for (const TrackFacts& track : tracks)
        if (!track.startBoundary.empty() && track.startBoundary.find("/BOUNDARY:") == std::string::npos)
            names.insert(StringUtilities::pathBaseName(track.startBoundary));
    // A later calculation finds the objects that are there already, so they are not made twice.
    for (const std::string& name : names)
        if (const std::string path = casePath + "/" + type + ":" + name; !ObjectDB::instance()->hasObject(path)) {
            ZAQBuilder text(path);
            text.addParam("Case Name", StringUtilities::pathBaseName(casePath));
            ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
        }
}

// The tracks of a file belong to one case: that whose results it is named like, else the one that was there first.
std::string findCaseOfFile(const std::string& file, const std::map<std::string, Names>& domainsOfCases) {
    // Without folder and last extension: "run_001.trk" and "run_001.res" both give "run_001".
    const auto getStem = [](const std::string& path) { return std::filesystem::path(path).stem(); };
    std::vector<ZAQObject*> cases = CaseObjects::getCases();
    // Leaves the cases that this object has domains of. There must be one, since the fallback
    // below takes the first.
    std::erase_if(cases, [&](const ZAQObject* each) { return !domainsOfCases.contains(each->getPath()); });
    const auto own = std::ranges::find_if(
        cases, [&](const ZAQObject* each) { return getStem(each->getValue("Current Results File")) == getStem(file); });
    return own == cases.end() ? cases.front()->getPath() : (*own)->getPath();
}

} // namespace

void ParticleTrackGeometricZAQObject::registerBaseType() {
    ZAQObjectClass::registerBaseType();
    Calculations::add("ParticleTrackCalcFunc", new ParticleTrackCalcFunc);
}

ParticleTrackGeometricZAQObject::~ParticleTrackGeometricZAQObject() {
    if (!getPath().empty()) // else a prototype
        setRelatedVariables(*this, {});
}

std::optional<UserMsg> ParticleTrackGeometricZAQObject::describeLeftOut() const {
    if (leftOutCount_ == 0)
        return {};
    const bool isMost = getValue("Reduction or Max Tracks") == "Max Tracks";
    // With 25 tracks shown and 75 left out it says "25 of 100".
    return UserMsg(
               "'%1' shows %2 of %3 tracks, and its numbers are those of these alone. Change its '%4' to count all.")
        .arg(getName())
        .arg(shownCount_)
        .arg(shownCount_ + leftOutCount_)
        .arg(isMost ? "Maximum Number of Tracks" : "Reduction Factor");
}

void ParticleTrackGeometricZAQObject::calcParticleTracks() {
    // Goes first, so that a failed calculation leaves no old tracks behind.
    deleteAllGeometry();
    shownCount_ = leftOutCount_ = 0;
    // By the path of the case, with the domains in their given order. No entry is empty, which the
    // file readers rely on when they take the first domain.
    std::map<std::string, Names> domainsOfCases;
    for (const std::string& domain : getAvailableDomainNameList())
        domainsOfCases[StringUtilities::splitPathName(domain).first].push_back(domain);
    ProgressTracker progress(UserMsg("ParticleTrack"), false);
    progress.start("Calculating Tracks", static_cast<int>(domainsOfCases.size()));

    TrackSummary summary;
    std::vector<trovdi::DIVariableInfo> variables;
    try {
        // Without domains the file is not looked for, so a missing one is no error, and the
        // summary says zero tracks.
        const bool isOfResults = getValue("Option") == "From Res" || domainsOfCases.empty();
        const std::string file = isOfResults ? "" : findInputFile();
        // Otherwise each case would read the same file, and its tracks would be counted and drawn
        // several times.
        if (domainsOfCases.size() > 1 && !file.empty()) {
            const std::string own = findCaseOfFile(file, domainsOfCases);
            std::erase_if(domainsOfCases, [&](const auto& entry) { return entry.first != own; });
        }
        for (const auto& [casePath, domains] : domainsOfCases) {
            // findInputFile never returns an empty name, so an empty one stands for the results.
            CaseTracks tracks = file.empty()                             ? readResultsTracks(*this, domains)
                                : getValue("Track File Type") == "TROV4" ? readTROV4Tracks(*this, file, domains)
                                                                         : readDrelinTracks(*this, file, domains);
            for (auto& [domain, geometry] : tracks.geometries) {
                geometry->setName(getPath());
                geometry->setDomain(domain);
                // An empty geometry is not kept, so that hasGeometry() below tells whether there
                // is anything to draw.
                if (geometry->getNumVertices() > 0)
                    setGeometry(domain, std::move(geometry));
            }
            summary.add(tracks);
            shownCount_ += tracks.displayed.size();
            leftOutCount_ += tracks.leftOut;
            makeInjectionRegions(casePath, tracks.all);
            variables.insert(variables.end(), tracks.variables.begin(), tracks.variables.end());
            progress.increment();
        }
    } catch (...) {
        // Blank values replace those of the last calculation, which would describe tracks that are
        // gone. The error then goes on to the caller.
        TrackSummary().write(*this);
        throw;
    }
    // Has to come before the check below, which reads "Number of Displayed Tracks" back from the
    // object.
    summary.write(*this);
    setRelatedVariables(*this, variables);
    // Tracks were chosen, yet none left a point, and the user had set limits. In other cases an
    // empty reason replaces the old one.
    const bool isAllCutAway = !hasGeometry() && getValue("Number of Displayed Tracks") != "0" &&
                              getValue("Limit Track Option") == "User Specified";
    setReasonIfEmpty(isAllCutAway ? UserMsg("no track reaches into its limits of the %1.")
                                        .arg(StringUtilities::toLowerCase(getValue("Track Limit Type")))
                                  : UserMsg("")); // its editor tells how many tracks are left
}

std::string ParticleTrackGeometricZAQObject::findInputFile() {
    const auto failure = [](const UserMsg& text) { return data::error(text); };
    // Checked before the file itself, so calcParticleTracks can take a type other than TROV4 for
    // DRELIN.
    if (const std::string type = getValue("Track File Type"); type != "TROV4" && type != "DRELIN")
        throw failure(UserMsg("Parameter '%1' cannot have value '%2'.").arg("Track File Type").arg(type));
    std::string file = getValue("Input File");
    if (file.empty())
        throw failure(UserMsg("A Particle Track file must be specified."));
    // Noted even if it is missing, under the name that the object gives.
    FilesRead::note(file);
    if (YOLFile::exists(file))
        return file;

    // A set, as two cases with results in the same folder give the same path, which must not count
    // as two alternatives.
    std::set<std::string> candidates;
    for (const ZAQObject* loaded : CaseObjects::getCases())
        candidates.insert(YOLFile::getPath(loaded->getValue("Current Results File")) + "/" +
                          YOLFile::getFilename(file));
    std::erase_if(candidates, [](const std::string& candidate) { return !YOLFile::exists(candidate); });
    if (candidates.empty())
        throw failure(
            UserMsg("Cannot find Particle Track file '%1', and cannot determine any likely substitute.").arg(file));
    if (candidates.size() > 1)
        throw failure(UserMsg("Cannot find Particle Track file '%1', and more than a single alternative exists: %2.")
                          .arg(file)
                          .arg(StringUtilities::setToString(candidates, ',')));
    warn(UserMsg("Particle Track file supplied was not found:\n\n  %1\n\nLocal Particle Track file with the same name "
                 "was loaded instead:\n\n  %2\n")
             .arg(file)
             .arg(*candidates.begin()));
    // The object now names the substitute, so the next calculation finds it at once and does not
    // warn again.
    setValueWithoutPending("Input File", *candidates.begin());
    return *candidates.begin();
}

} // namespace yol
