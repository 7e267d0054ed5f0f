/*
 * Answers a query by looking its normalized word up in a table, whose row gives a function and,
 * for some, the parameter or variable to ask about. The query's argument and locations travel with
 * these in one Question. The functions narrow the locations down to cases or domains, read values
 * from the objects, the data interface or the meshes, and write them as text. A dash mostly means
 * that the question suits one case or domain and more were named; "Unavailable" means that there
 * is no value to tell.
 */
#include "Corvane/src/views/TextQueryEvaluator.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/cTime.h"
#include "yol/Utilities/FloatFormatUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// One query with all that its answering function may need, so that all of these functions share
// one signature and fit into one table. Functions ignore the fields that don't concern them.
struct Question {
    std::string argument;
    std::set<std::string> locations;
    bool forceASCII = false;
    std::string subject; // the parameter or variable that the query is about
    bool wantsMaximum = false;
};

std::string join(const Names& answers, const char* separator = ", ") {
    return StringUtilities::vectorToString(answers, separator);
}

// --- Cases

std::vector<ZAQObject*> getSelectedCases(const Question& question) {
    const std::string& prefix = TROVDI::s_caseNamePrefix;
    OpenCases::getCurrentCaseList(); // texts follow it
    std::vector<ZAQObject*> cases = CaseObjects::getCases();
    // A case matches by its name with the prefix or without it, whichever way the location was
    // written. No locations keep all cases; locations that name domains alone leave none.
    std::erase_if(cases, [&](const ZAQObject* each) {
        const std::string& name = each->getName();
        const std::string other = name.starts_with(prefix) ? name.substr(prefix.size()) : prefix + name;
        return !question.locations.empty() && !question.locations.contains(name) && !question.locations.contains(other);
    });
    return cases;
}

// For questions that make sense for one case only.
std::string askOneCase(const Question& question, const char* parameter) {
    // What counts is the number of names given, not of cases found. Without locations each case
    // answers, so two cases give two values with a comma between them.
    if (question.locations.size() > 1)
        return "-";
    Names answers;
    for (const ZAQObject* each : getSelectedCases(question))
        answers.push_back(each->getValue(parameter));
    return join(answers, ",");
}

std::string tellFileName(const Question& question) {
    const std::string form = StringUtilities::toLowerCase(StringUtilities::removeWhitespace(question.argument));
    Names answers;
    for (const ZAQObject* each : getSelectedCases(question)) {
        const std::string file = each->getValue("Current Case Name");
        // An argument that matches no form adds no answer. A relative path is completed from the
        // current working directory, an absolute one stays as it is.
        if (form == "filename only" || form == "name")
            answers.push_back(YOLFile::getFilename(file));
        else if (form == "entire path" || form == "path")
            answers.push_back(
                DirectoryUtils::isRelativePath(file)
                    ? DirectoryUtils::cleanDirPath(DirectoryUtils::getCurrentWorkingDirectory() + "/" + file)
                    : file);
    }
    return join(answers);
}

// What one kind of pattern may contain: its letters, the directives to use when a text doesn't
// fit, and the function that turns a run of one letter into a directive of strftime.
struct TimePattern {
    std::string letters;
    const char* standard;
    const char* (*toDirective)(char letter, size_t count);
};

const char* toDateDirective(char letter, size_t count) {
    if (letter == 'd')
        return "%d";
    // The length of the run chooses the form: "mm" gives the number of the month, "mmm" its short
    // name and "mmmm" the full one.
    if (letter == 'm')
        return count < 3 ? "%m" : count == 3 ? "%b" : "%B";
    return count < 3 ? "%y" : "%Y";
}

// The length of the run has no effect here. "H" counts 24 hours and "h" 12, and "t" ends up in the
// default branch as the AM or PM mark.
const char* toTimeDirective(char letter, size_t) {
    switch (letter) {
    case 'H':
        return "%H";
    case 'h':
        return "%I";
    case 'm':
        return "%M";
    case 's':
        return "%S";
    default:
        return "%p";
    }
}

const TimePattern datePattern{"dmy", "%d/%m/%y", toDateDirective};
const TimePattern clockPattern{"Hhmst", "%I:%M:%S %p", toTimeDirective};

// "DD MMM YYYY" -> "%d %b %Y"
std::string toDirectives(const std::string& text, const TimePattern& pattern) {
    // One foreign character rejects the whole pattern: "yyyy-mm-dd" has a hyphen, so the date is
    // written as "%d/%m/%y".
    if (text.empty() || text.find_first_not_of(pattern.letters + " :,/.") != std::string::npos)
        return pattern.standard;
    std::string directives;
    // Each pass takes one run of equal characters. "H:m:s" has five runs and becomes "%H:%M:%S";
    // separators are copied as they are.
    for (size_t at = 0, next = 0; at < text.size(); at = next) {
        // The last run has no other character after it, so the search gives npos, which is cut to
        // the end of the text.
        next = std::min(text.find_first_not_of(text[at], at), text.size());
        if (pattern.letters.find(text[at]) == std::string::npos)
            directives.append(text, at, next - at);
        else
            directives += pattern.toDirective(text[at], next - at);
    }
    return directives;
}

std::string tellFileTime(const Question& question, const std::string& directives) {
    const std::string file = askOneCase(question, "Current Results File");
    if (file == "-")
        return file;
    const std::time_t changed = YOLFile::getTime(file);
    // Zero is taken to mean that the file has no known time; formatted, it would look like a real
    // date in 1970.
    if (changed == 0)
        return "UNKNOWN";
    cTime time(changed);
    time.forceASCII(question.forceASCII);
    time.format(directives);
    return time.output();
}

// Capitals don't matter in a date, so the argument is lowered to fit the letters of the pattern. A
// clock must keep them, since "H" and "h" differ.
std::string tellFileDate(const Question& question) {
    return tellFileTime(question, toDirectives(StringUtilities::toLowerCase(question.argument), datePattern));
}
std::string tellFileClock(const Question& question) {
    return tellFileTime(question, toDirectives(question.argument, clockPattern));
}

// One answer for each case, from the timestep that it shows.
template <typename Answer>
std::string askTimesteps(const Question& question, Answer answer) {
    const TROVDI* data = OpenCases::getDI();
    if (!data)
        return "";
    Names answers;
    for (const ZAQObject* each : getSelectedCases(question)) {
        // The parameter holds a timestep's number, or -1 for the final state, which is then found
        // by its flag instead of its number.
        const int shown = std::atoi(each->getValue("Current Timestep").c_str());
        if (shown == TROVDIImp::noTimestep) {
            answers.emplace_back("Unavailable");
            continue;
        }
        const auto& timesteps = data->getTransientInfoMap(each->getName());
        const auto found = std::find_if(timesteps.begin(), timesteps.end(), [&](const auto& entry) {
            return shown == -1 ? entry.second.isFinalState : entry.first == shown;
        });
        // A timestep that isn't in the map still adds an empty answer, so the answers stay in the
        // order of the cases: "12,,40" for three cases of which the second lacks its own.
        answers.push_back(found == timesteps.end() ? "" : answer(found->second, each->getName()));
    }
    return join(answers, ",");
}

// The number comes from the entry that was found, so a case set to -1 tells the real number of its
// final timestep.
std::string tellTimestep(const Question& question) {
    return askTimesteps(question, [](const trovdi::DITransientInfo& info, const std::string&) {
        return std::to_string(info.timestep);
    });
}

std::string writeInUserUnits(double value, std::string units, const std::string& quantity, const std::string& format) {
    // This test has to come before the conversion, which could change the marker into an ordinary
    // looking number.
    if (value == trovdi::undefined)
        return "Unavailable";
    EngineUnitSystemHandler::instance()->convertToUserUnits(value, units, quantity);
    return StringUtilities::toString(value, format.empty() ? "%12g" : format) +
           (units.empty() ? "" : " [ " + units + " ]");
}

// A clock in the picture must not stand still late in a run.
std::string chooseTimeFormat(const trovdi::DITransientInfo& shown, const std::string& caseName) {
    double gap = INFINITY; // to the nearest other one
    // Timesteps with the same time are passed over, as they would make the gap zero. With no other
    // time the gap stays infinite.
    for (const auto& [number, other] : OpenCases::getDI()->getTransientInfoMap(caseName))
        if (other.time != shown.time)
            gap = std::min(gap, std::abs(other.time - shown.time));
    const int digits = FloatFormatUtilities::countDigits(shown.time, gap);
    // Six digits are what "%g" writes anyway, so an empty format leaves the choice to the default.
    // Eight digits would give "%12.8g".
    return digits == 6 ? "" : "%12." + std::to_string(digits) + "g";
}

std::string tellTimeValue(const Question& question) {
    return askTimesteps(question, [&](const trovdi::DITransientInfo& info, const std::string& caseName) {
        // A format in the argument wins over the one chosen from the gap between timesteps.
        return writeInUserUnits(info.time, getTimeUnits(caseName), "Time",
                                question.argument.empty() ? chooseTimeFormat(info, caseName) : question.argument);
    });
}

std::string tellCrankAngle(const Question& question) {
    return askTimesteps(question, [&](const trovdi::DITransientInfo& info, const std::string&) {
        return writeInUserUnits(info.crankAngle, UnitsConverter::instance().getBaseUnitsFromQuant("Angle"), "Angle",
                                question.argument);
    });
}

std::string tellFileType(const Question& question) {
    return askOneCase(question, "Current File Type");
}

std::string tellFileVersion(const Question& question) {
    // The result may be no file at all: empty becomes "--", and the dash for several named cases
    // is passed on. Without a data interface the file's name itself is the answer.
    const std::string file = askOneCase(question, "Current Results File");
    if (file.empty())
        return "--";
    const TROVDI* data = OpenCases::getDI();
    return file == "-" || !data ? file : data->getFileVersionString(file);
}

// The kind is a template parameter so that each instance is a plain function that fits into the
// table of queries.
template <int kind>
std::string listPhases(const Question& question) {
    const TROVDI* data = OpenCases::getDI();
    if (!data)
        return "";
    if (question.locations.size() > 1)
        return "-";
    // A phase that occurs in several domains or cases is listed once, and the set puts the names
    // in order.
    std::set<std::string> phases;
    for (const ZAQObject* each : getSelectedCases(question))
        for (const std::string& domain : StringUtilities::stringToSet(each->getValue("Available Domains"), ','))
            for (const std::string& phase : data->getPhases(kind, domain, each->getName()))
                phases.insert(phase);
    return phases.empty() ? std::string(UserMsg("None")) : StringUtilities::setToString(phases, ',');
}

// --- Domains

std::set<const ZAQObject*> findDomains(const std::set<std::string>& names, const std::string& casePath = "") {
    std::set<const ZAQObject*> domains;
    // A name that leads to an object of another type is dropped. This lets the callers pass
    // locations without knowing whether they name cases or domains.
    for (const std::string& name : names)
        if (const ZAQObject* object = findNamedObject(name, {"DOMAIN", casePath});
            object && object->getType() == "DOMAIN")
            domains.insert(object);
    return domains;
}

// The named domains, those of the named cases, or all.
std::set<const ZAQObject*> getSelectedDomains(const Question& question) {
    // Locations are tried as domains first; one hit is enough for the cases among them to be
    // ignored. Otherwise the domains are looked up below the path of each case, since two cases
    // may have domains of the same name.
    std::set<const ZAQObject*> domains = findDomains(question.locations);
    if (domains.empty())
        for (const ZAQObject* each : getSelectedCases(question))
            domains.merge(
                findDomains(StringUtilities::stringToSet(each->getValue("Available Domains"), ','), each->getPath()));
    return domains;
}

// Nothing for a domain that the timestep lacks. A mesh is counted when it is first read.
std::optional<long> countInDomain(const ZAQObject& domain, const std::string& parameter) {
    // The cast throws for an object that isn't geometric, so callers must pass domains.
    if (!dynamic_cast<const GeometricZAQObject&>(domain).isAvailable())
        return std::nullopt;
    long count = -1;
    const auto isCounted = [&] { return StringUtilities::toNumber(domain.getValue(parameter), count) && count >= 0; };
    // Asked twice on purpose: if the parameter holds no count of zero or more, getting the
    // geometry may fill it in, and it is read again.
    if (isCounted() || (DataStorage::instance()->getGeometry(domain.getPath()) && isCounted()))
        return count;
    return std::nullopt;
}

std::string sumOverDomains(const Question& question) {
    // An empty sum differs from zero: domains with 120, 0 and no count give "120", while domains
    // without a count between them give "Unavailable".
    std::optional<long> sum;
    for (const ZAQObject* domain : getSelectedDomains(question))
        if (const std::optional<long> count = countInDomain(*domain, question.subject))
            sum = sum.value_or(0) + *count;
    return sum ? std::to_string(*sum) : "Unavailable";
}

std::string tellRotation(const Question& question) {
    // There is no way round by the cases here: the name of a case finds no domain and gives a
    // dash, as do no locations or two domains.
    const std::set<const ZAQObject*> domains = findDomains(question.locations);
    if (domains.size() != 1)
        return "-";
    return (*domains.begin())->getBoolValue("Is Rotating") ? "Yes" : "No";
}

std::string tellExtreme(const Question& question) {
    // The limits start crossed and stay so if no domain has defined values of the variable, which
    // the test after the loop relies on.
    float min = UNDEFINED, max = -UNDEFINED;
    for (const ZAQObject* domain : getSelectedDomains(question)) {
        Geometry* mesh = DataStorage::instance()->getGeometry(domain->getPath());
        const Variable* variable = mesh ? mesh->getVariable(question.subject) : nullptr;
        if (!variable || !isDefined(variable->getMin()))
            continue;
        min = std::min(min, variable->getMin());
        max = std::max(max, variable->getMax());
    }
    if (min > max)
        return "Unavailable";
    float value = question.wantsMaximum ? max : min;
    std::string units;
    // Conversion waits until the extreme is found, so all domains are compared in the units in
    // which they are stored.
    EngineUnitSystemHandler::instance()->convertToPreferredUnits(question.subject, value, units);
    return StringUtilities::toString(value, "%12g") + (units.empty() ? "" : " [ " + units + " ]");
}

// A row of the table. The defaults serve functions that need neither a subject nor a choice
// between minimum and maximum.
struct Query {
    std::string (*answer)(const Question&);
    const char* subject = "";
    bool wantsMaximum = false;
};

// Keys must be in small letters and without blanks, because the query is brought to that form
// before the lookup; a key written otherwise would never be found. The table is built on the first
// call and then kept.
const std::map<std::string, Query>& getQueries() {
    static const std::map<std::string, Query> queries = {
        {"filename", {tellFileName}},
        {"filedate", {tellFileDate}},
        {"filetime", {tellFileClock}},
        {"timestep", {tellTimestep}},
        {"timevalue", {tellTimeValue}},
        {"crankangle", {tellCrankAngle}},
        {"filetype", {tellFileType}},
        {"fileversion", {tellFileVersion}},
        {"fluids", {listPhases<1>}},
        {"solids", {listPhases<2>}},
        {"particles", {listPhases<4>}},
        {"numberofnodes", {sumOverDomains, "Number of Nodes"}},
        {"numberofelements", {sumOverDomains, "Number of Elements"}},
        {"numberoftetrahedra", {sumOverDomains, "Number of Tetrahedra"}},
        {"numberofwedges", {sumOverDomains, "Number of Wedges"}},
        {"numberofpyramids", {sumOverDomains, "Number of Pyramids"}},
        {"numberofhexahedra", {sumOverDomains, "Number of Hexahedra"}},
        {"numberofpolyhedra", {sumOverDomains, "Number of Polyhedra"}},
        {"isdomainrotating", {tellRotation}},
        {"maxfaceangle_max", {tellExtreme, "Maximum Face Angle", true}},
        {"maxfaceangle_min", {tellExtreme, "Maximum Face Angle"}},
        {"minfaceangle_max", {tellExtreme, "Minimum Face Angle", true}},
        {"minfaceangle_min", {tellExtreme, "Minimum Face Angle"}},
        {"edgelengthratio_max", {tellExtreme, "Edge Length Ratio", true}},
        {"edgelengthratio_min", {tellExtreme, "Edge Length Ratio"}},
        {"connectivitynumber_max", {tellExtreme, "Connectivity Number", true}},
        {"connectivitynumber_min", {tellExtreme, "Connectivity Number"}},
        {"elementvolumeratio_max", {tellExtreme, "Element Volume Ratio", true}},
        {"elementvolumeratio_min", {tellExtreme, "Element Volume Ratio"}},
    };
    return queries;
}

} // namespace

std::string TextQueryEvaluator::evaluate(const std::string& query, const std::string& argument,
                                         const std::string& locations, bool forceASCII) const {
    std::string word = StringUtilities::toLowerCase(query);
    // The character is taken as unsigned because isspace is undefined for negative values, which
    // bytes beyond ASCII can have. "Number of Nodes" becomes "numberofnodes".
    std::erase_if(word, [](unsigned char c) { return std::isspace(c); });
    const auto found = getQueries().find(word);
    if (found == getQueries().end() || !CaseObjects::findReader())
        return "";
    // The locations become a set, so a name given twice counts once and still passes as a single
    // case.
    return found->second.answer({.argument = argument,
                                 .locations = StringUtilities::stringToSet(locations, ','),
                                 .forceASCII = forceASCII,
                                 .subject = found->second.subject,
                                 .wantsMaximum = found->second.wantsMaximum});
}

} // namespace yol
