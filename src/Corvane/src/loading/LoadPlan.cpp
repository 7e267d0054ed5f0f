/*
 * Settles what a load request means before open results are touched. The constructor finds the
 * case it is for, fills gaps from that case and then from the DATA READER, and converts a foreign
 * file; each step relies on the fields that the one before has set. Later needsEverything()
 * compares the finished plan with the open case and decides between reading it and merely showing
 * another timestep. For that it uses the text of describeReading() and the domains of
 * chooseDomains(), both of which can be compared directly.
 */
#include "Corvane/src/loading/LoadPlan.h"

#include "Corvane/src/loading/ForeignFiles.h"
#include "Corvane/src/store/CaseObjects.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <algorithm>

namespace yol {

namespace {

std::string simplifyCaseName(std::string name) {
    // Each illegal character becomes a space, and only then are spaces simplified, so that several
    // in a row don't leave a gap. A name of nothing else ends up empty and counts as none.
    std::replace_if(
        name.begin(), name.end(), [](char c) { return TROVDI::isIllegalNameChar(c); }, ' ');
    return StringUtilities::simplifyWhitespace(name);
}

Names getNames(const std::vector<ZAQObject*>& objects) {
    Names names;
    for (const ZAQObject* object : objects)
        names.push_back(object->getName());
    return names;
}

} // namespace

void LoadRequest::takeStandardUnits() {
    // Units that the request names stay; the [] also creates entries for quantities it doesn't
    // mention. With only a length given, that one is kept and the rest become standard.
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity)
        if (std::string& units = fileUnits[quantity]; units.empty())
            units = FileUnits::standard[quantity];
}

LoadPlan::LoadPlan(LoadRequest request, const OpenCases& cases, bool appends)
    : LoadRequest(std::move(request)), appends(appends) {
    caseName = simplifyCaseName(caseName);
    // Has to be noted before takeFromCase(), which fills in caseName and would make every known
    // case look named.
    const bool isNamed = !caseName.empty(); // by a user who wants the case as it was
    isAskedAnew = isOfUser && !isNamed;
    const ZAQObject* known = findCase(cases);
    isNewCase = !known;
    if (known)
        takeFromCase(*known);
    else if (!isNamed)
        caseName = TROVDI::instance()->getCaseName(fileName, !appends, true, true);
    completeOptions(known, isNamed);
    // When the timestep to keep is the one the case shows, the case's own parameters describe it;
    // otherwise there is only its number. Both need completeOptions() to have settled the
    // timestep.
    if (takesNearestTimestep && known && known->getValue("Current Timestep") == timestep)
        keptTimestep.emplace([&](const std::string& parameter) { return known->getValue(parameter); });
    else if (takesNearestTimestep)
        keptTimestep.emplace(getTimestep());
    // Comes last, since the file name may have been taken from the case, and conversion may
    // replace it.
    convertFile();
}

const ZAQObject* LoadPlan::findCase(const OpenCases& cases) const {
    if (!caseName.empty()) {
        const ZAQObject* named = CaseObjects::findCase(caseName);
        // With a file, an unknown name is simply that of a new case. Without one there is nothing
        // to load, so it is an error.
        if (!named && fileName.empty())
            throw data::notFound(withNameHint(UserMsg("There is no case '%1'.").arg(caseName), caseName,
                                              getNames(CaseObjects::getCases())));
        return named;
    }
    if (!appends) // one case stays, whichever it was
        return cases.getCaseObject(fileName, true);
    // Appending an open file without a timestep or force makes a second case of it. With
    // timestep=200, or by force, the case that has the file is used again.
    const bool isLoadedOnceMore = timestep.empty() && !isForced;
    return isLoadedOnceMore ? nullptr : cases.getCaseObject(fileName, false);
}

void LoadPlan::takeFromCase(const ZAQObject& known) {
    caseName = known.getName();
    const std::string shownFile = known.getValue("Current Results File");
    // Must precede the filling of fileName below, after which the two names would be equal and a
    // request without a file couldn't be told apart.
    isOtherFile = !fileName.empty() && (fileName != shownFile || isForced);
    if (fileName.empty())
        fileName = shownFile;
    // A forced reload beside other cases keeps the timestep shown, or the nearest if the file no
    // longer has it.
    if (timestep.empty() && appends && isForced) {
        timestep = known.getValue("Current Timestep");
        takesNearestTimestep = true;
    }
}

void LoadPlan::completeOptions(const ZAQObject* known, bool isNamed) {
    const ZAQObject& reader = CaseObjects::getReader();
    // Order of precedence: the request, then the known case, then the DATA READER. A value that is
    // already set is never replaced.
    const auto choose = [&](std::string& value, const char* parameter) {
        if (value.empty() && known && !isAskedAnew) // else the user has just said on the DATA READER what he wants
            value = known->getValue(parameter);
        if (value.empty())
            value = reader.getValue(parameter);
    };
    // Decided before the timestep is filled in, as afterwards it is never empty.
    joinsOthers = isOfUser && appends && timestep.empty();
    if (timestep.empty())
        timestep = reader.getValue("Current Timestep");
    // getTimestep() uses atoi, which would turn an empty text into 0.
    if (timestep.empty())
        timestep = "-1";
    choose(multiConfiguration, "Multi Configuration File Load Option");
    // A configuration name means something only in the file it came from, so it is taken over just
    // for a named case that keeps its file.
    if (isNamed && known && known->getValue("Current Results File") == fileName && configuration.empty())
        configuration = known->getValue("Current Configuration Name");
    choose(domainsToLoad, "Domains to Load");
    choose(constructFromFourier, "Construct Variables From Fourier Coefficients");
    if (isAskedAnew)
        takeStandardUnits();
}

void LoadPlan::convertFile() {
    // Three outcomes: no conversion, where the file tells its type; a definition file, which is
    // read in its place; or a conversion without one, where the type stays "Unknown" and a refusal
    // is worded.
    const auto conversion = ForeignFiles::convert(fileName, converterArguments);
    if (!conversion) {
        fileType = TROVDI::getFileType(fileName);
    } else if (!conversion->definitionFile.empty()) {
        fileType = "TROV5";
        // The exchange keeps the user's file in sourceFile while fileName moves on to the
        // converted one, which is what gets opened.
        sourceFile = std::exchange(fileName, conversion->definitionFile);
        if (!conversion->messages.empty())
            warn(UserMsg("While converting '%1':\n\n%2").arg(sourceFile).arg(conversion->messages));
    }
    if (fileType == "Unknown") // whoever opens a damaged file learns what is wrong with it
        refusal = ForeignFiles::describeRefusal(fileName, conversion);
}

DIOpenOptions LoadPlan::getOpenOptions() const {
    const Preferences& preferences = *Preferences::instance();
    const bool isForeign = fileType != "TROV5";
    DIOpenOptions options{.file = fileName, .caseName = caseName};
    options.lastConfigurationOnly = multiConfiguration == "Last Case";
    options.configuration = configuration;
    options.takeVariablesFromNearestFullTimestep = preferences.getBoolValue("Load Vars From Nearest Timestep");
    // For a TROV5 file names are translated whatever the preference says; it matters for foreign
    // files only. With the ranges below it is the other way round: only foreign files can have
    // them calculated beforehand.
    options.translateNames = !isForeign || preferences.getBoolValue("Convert to TROV5 Variable Names");
    options.precalculateRanges = isForeign && preferences.getBoolValue("Precalculate Global Ranges");
    if (!CaseObjects::getReader().getBoolValue("Load Particle Tracks"))
        options.disabled = trovdi::DIDisableLoadFlags::particleTracks;
    return options;
}

std::string LoadPlan::describeReading() const {
    const DIOpenOptions options = getOpenOptions();
    std::string text;
    // One word per option, in fixed order: with only translateNames on, the text is " off off on
    // off off". It is compared with one from an earlier load, so both must be built alike.
    for (const bool option :
         {options.lastConfigurationOnly, options.takeVariablesFromNearestFullTimestep, options.translateNames,
          options.precalculateRanges, options.disabled != trovdi::DIDisableLoadFlags::none})
        text += option ? " on" : " off";
    return text;
}

bool LoadPlan::needsEverything(const OpenCases& cases, const std::string& lastReading) const {
    // Also guards what follows: the results and the case object are dereferenced below without a
    // check, which needs a case that exists and is initialized.
    if (isNewCase || isOtherFile || !TROVDI::instance()->isInitialized(caseName))
        return true;
    if (!appends && TROVDI::instance()->getFileCount() > 1)
        return true; // the others go
    const TROVDIImp& results = *OpenCases::getDI("", caseName);
    if (results.hasFileChanged())
        return true;
    const ZAQObject& caseObject = *CaseObjects::findCase(caseName);
    if (isOfUser && asksForOtherReading(caseObject, lastReading))
        return true;
    // If nobody asks for domains, the list of the case itself counts. Sets of paths are compared,
    // so the same domains in another order cause no reading.
    const bool isNamed = isAskedAnew || !domainsToLoad.empty();
    return chooseDomains(results, isNamed ? domainsToLoad : caseObject.getValue("Domains to Load")) !=
           cases.getLoadedDomains(caseName);
}

bool LoadPlan::asksForOtherReading(const ZAQObject& caseObject, const std::string& lastReading) const {
    const auto toldByFile = TROVDI::instance()->getFileUnits(caseName);
    // A unit matters only if one is asked for and the file doesn't tell its own; what the file
    // tells makes a differing request irrelevant here.
    for (const auto& [quantity, units] : fileUnits)
        if (!units.empty() && !toldByFile.contains(quantity) &&
            units != caseObject.getValue("File " + UnitDimensions::getQuantityFor(quantity) + " Units"))
            return true;
    // An empty platform counts as a change only when the file is asked for anew; otherwise it
    // means that none was given.
    return clearsObjects || lastReading != describeReading() ||
           StringUtilities::isTrue(constructFromFourier) !=
               caseObject.getBoolValue("Construct Variables From Fourier Coefficients") ||
           ((isAskedAnew || !platformId.empty()) && platformId != caseObject.getValue("Tovalin ID"));
}

std::set<std::string> LoadPlan::getDomains(const TROVDIImp& results) {
    std::set<std::string> domains;
    for (const auto& [path, info] : results.getDomainInfoMap())
        domains.insert(path);
    return domains;
}

std::set<std::string> LoadPlan::chooseDomains(const TROVDIImp& results, const std::string& list) const {
    const std::set<std::string> all = getDomains(results);
    const std::set<std::string> wanted =
        CaseObjects::getDomainPaths(caseName, StringUtilities::stringToVector(list, ','));
    // std::includes needs sorted ranges, which sets are. An empty set would count as included,
    // hence the first test. With A, B and C in the file, A and C are kept, while A and D give all
    // three.
    const bool isSubset = !wanted.empty() && std::includes(all.begin(), all.end(), wanted.begin(), wanted.end());
    return isSubset ? wanted : all;
}

} // namespace yol
