/*
 * Opens results files as cases and answers questions about them, from the open cases or by looking
 * into a file that no case has open. The first module that recognises a file opens it as a
 * TROVDIImp, and initialize adds this to cases_->open, whose order decides which case is current
 * and which one is asked first. Questions about other files go through lookInto, which keeps a few
 * catalogue-only readings in a static list. Neither list has a lock. Pointers and references
 * handed out last only as long as the entry behind them.
 */
#include "yol/DataInterface/TROVDI.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/DIModule.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/CgnsModule.h"
#include "yol/DataInterfaceTROV/TROVDIImp5.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <filesystem>

namespace yol {

namespace {

namespace fs = std::filesystem;

const std::vector<std::unique_ptr<DIModule>>& modules() {
    // Built at the first call and kept until the program ends, so the bare pointers from moduleFor
    // stay valid. The order counts: the first module that recognises a file gets it.
    static const std::vector<std::unique_ptr<DIModule>> all = [] {
        std::vector<std::unique_ptr<DIModule>> list;
        list.push_back(std::make_unique<TROV5Module>());
        list.push_back(std::make_unique<CgnsModule>());
        return list;
    }();
    return all;
}

// The module for a file, and the file's type word.
std::pair<const DIModule*, std::string> moduleFor(const std::string& file) {
    for (const auto& module : modules())
        if (const std::string type = module->recognise(file); !type.empty())
            return {module.get(), type};
    return {nullptr, "Unknown"};
}

std::unique_ptr<TROVDIImp> openFile(DIOpenOptions options) {
    // With an error code, exists doesn't throw a filesystem error of its own: a path that can't be
    // examined ends as fileNotFound, too, and callers need to catch only DIFailure for it.
    std::error_code ignored;
    if (!fs::exists(options.file, ignored))
        throw trovdi::DIFailure(trovdi::errorCode::fileNotFound, "There is no file " + options.file + ".");
    const DIModule* module = moduleFor(options.file).first;
    if (!module)
        throw trovdi::DIFailure(trovdi::errorCode::unsupportedType, "The file type is not supported.");
    return module->open(std::move(options));
}

// Leaves each name as the file has it, for readings that belong to no case.
class PlainNames : public UserNameGeneratorIF {
    std::string modifyUserName(const std::string& name, int, std::string&) override { return name; }
};

// Files that no case has open, but about which someone asks. The last few stay at hand while they don't change.
const TROVDIImp& lookInto(const std::string& file) {
    struct Look {
        std::string file;
        std::unique_ptr<TROVDIImp> contents;
    };
    static std::vector<Look> looks;
    constexpr size_t most = 8;
    // This comes before the search, so that a file that changed is read anew. It also ends the
    // references that earlier calls gave out for this file.
    std::erase_if(looks, [&](const Look& look) { return look.file == file && look.contents->hasFileChanged(); });
    const auto known = std::ranges::find(looks, file, &Look::file);
    if (known != looks.end())
        return *known->contents;
    DIOpenOptions options;
    options.file = file;
    options.generator = std::make_unique<PlainNames>();
    options.onlyCatalogue = true;
    // When this throws, nothing has been pushed out of the list for the new file yet.
    std::unique_ptr<TROVDIImp> contents = openFile(std::move(options));
    contents->endDataStep();
    // The list is in order of reading, and a hit doesn't move its entry: the one read longest ago
    // goes, even if it was asked for just now.
    if (looks.size() == most)
        looks.erase(looks.begin());
    // Entries may move within the vector, but the contents stay in place behind their unique_ptr.
    // A reference therefore lasts until its own entry is erased.
    looks.push_back({file, std::move(contents)});
    return *looks.back().contents;
}

// For questions that are asked before a load, which will tell what is wrong with the file.
template <class F>
void askIfReadable(const std::string& file, F question) {
    // If the file can't be opened, the question is never called and the caller's variables keep
    // what they held before, so callers set their answer for an unreadable file first. Exceptions
    // other than DIFailure pass through.
    try {
        question(lookInto(file));
    } catch (const trovdi::DIFailure&) {
    }
}

template <class T>
void appendNew(std::vector<T>& list, const std::vector<T>& more) {
    // The search covers items added a moment ago, so repeats within more go as well: {a} and {b,
    // a, b} give {a, b}. The order of first appearance is kept.
    for (const T& item : more)
        if (std::find(list.begin(), list.end(), item) == list.end())
            list.push_back(item);
}

} // namespace

// Owns the open cases and finds them by name or path. The pointers its methods return are borrowed
// and end when the case is closed or replaced.
struct TROVDI::Cases {
    std::vector<std::unique_ptr<TROVDIImp>> open; // in order of opening; the last one is the current case
    // The last union that getVariableInfoMap made of several cases. It lives here because that
    // method returns a reference; the next union overwrites it.
    std::map<std::string, trovdi::DIVariableInfo> allVariables;

    // An empty name means the last case here, but all cases in meant: choose between the two by
    // whether a question concerns one case or several.
    TROVDIImp* named(const std::string& name) const {
        if (name.empty())
            return open.empty() ? nullptr : open.back().get();
        const auto found =
            std::find_if(open.begin(), open.end(), [&](const auto& imp) { return imp->getCaseName() == name; });
        return found == open.end() ? nullptr : found->get();
    }

    TROVDIImp* withObject(const std::string& path) const {
        // When several cases hold the same path, the one opened first wins.
        for (const auto& imp : open)
            if (imp->isResObject(path))
                return imp.get();
        return nullptr;
    }

    // The cases meant by a name: all for an empty one.
    std::vector<TROVDIImp*> meant(const std::string& name) const {
        // Stays empty for an unknown name and holds no null pointers, so callers may use each
        // entry without a test.
        std::vector<TROVDIImp*> cases;
        if (!name.empty()) {
            if (TROVDIImp* imp = named(name))
                cases.push_back(imp);
        } else {
            for (const auto& imp : open)
                cases.push_back(imp.get());
        }
        return cases;
    }
};

TROVDI::TROVDI() : cases_(std::make_unique<Cases>()) {}
TROVDI::~TROVDI() = default;

TROVDI* TROVDI::instance() {
    static TROVDI only;
    return &only;
}

// --- Files and cases

TROVDIImp& TROVDI::initialize(DIOpenOptions options, OpenMode mode) {
    // Copied now, because the options are moved away in the next step.
    const std::string name = options.caseName;
    // Opening comes before any change to the list: if it throws, the open cases are still all
    // there.
    std::unique_ptr<TROVDIImp> opened = openFile(std::move(options));
    if (mode == replaceCases)
        cases_->open.clear();
    // A case of the same name gives way in append mode, too, so that names stay unique. This has
    // to happen before the new case is added, or it would be erased with the old one.
    std::erase_if(cases_->open, [&](const auto& imp) { return imp->getCaseName() == name; });
    return *cases_->open.emplace_back(std::move(opened));
}

bool TROVDI::isInitialized(const std::string& caseName) const {
    return cases_->named(caseName) != nullptr;
}

int TROVDI::getFileCount() const {
    return int(cases_->open.size());
}

void TROVDI::unloadCaseOrFile(const std::string& caseOrFile) {
    // May close several cases at once, as one file can be open under different case names.
    // Pointers from getImp to them end here.
    std::erase_if(cases_->open, [&](const auto& imp) {
        return imp->getCaseName() == caseOrFile || imp->getFileName() == caseOrFile;
    });
}

void TROVDI::terminate() {
    cases_->open.clear();
}

TROVDIImp* TROVDI::getImp(const std::string& geometryPath, const std::string& caseName) const {
    // A case name outweighs the path, even if the path belongs to another case. With both empty
    // this is the current case.
    if (!caseName.empty() || geometryPath.empty())
        return cases_->named(caseName);
    if (TROVDIImp* imp = cases_->withObject(geometryPath))
        return imp;
    // No case knows the path as an object, so the case name within the path decides. That name may
    // belong to no open case, and then named gives null.
    const std::string name = getDomainCaseName(geometryPath);
    return name.empty() ? nullptr : cases_->named(name);
}

std::string TROVDI::getDomainCaseName(const std::string& path) const {
    // Domains of the open cases come first; only for a path that none of them has is the name
    // taken from its text.
    for (const auto& imp : cases_->open)
        if (imp->getDomainInfoMap().count(path))
            return imp->getCaseName();
    constexpr std::string_view mark = "CASE:";
    const size_t begin = path.find(mark);
    // In "X/CASE:duct/Y" the mark begins at 2 and the next slash is at 11, so 11 - 2 - 5 = 4
    // characters are taken: "duct". Without a slash the count becomes huge and substr stops at the
    // end of the path.
    return begin == std::string::npos ? ""
                                      : StringUtilities::removeWhitespace(path.substr(
                                            begin + mark.size(), path.find('/', begin) - begin - mark.size()));
}

std::string TROVDI::getFileType(const std::string& file) {
    return moduleFor(file).second;
}

std::string TROVDI::getFileVersionString(const std::string& file) const {
    // A file that changed since it was loaded is passed over here, as the open case still tells of
    // its former state.
    for (const auto& results : cases_->open) // reading it once more may take as long as loading it
        if (results->getFileName() == file && !results->hasFileChanged())
            return results->getReleaseText();
    std::string text;
    askIfReadable(file, [&](const TROVDIImp& contents) { text = contents.getReleaseText(); });
    return text;
}

const std::string TROVDI::s_caseNamePrefix = "Case ";

std::string TROVDI::getCaseName(const std::string& source, bool ignoreLoaded, bool addPrefix, bool makeUnique) const {
    constexpr std::string_view errorEnding = ".res.err";
    std::string name = fs::path(source).filename().string();
    // The double ending goes as a whole; otherwise only the last one does. A dot at the very start
    // is no ending, so ".res" keeps its name at this step.
    if (name.ends_with(errorEnding))
        name.resize(name.size() - errorEnding.size());
    else if (const size_t dot = name.rfind('.'); dot != std::string::npos && dot > 0)
        name.resize(dot);
    std::replace_if(
        name.begin(), name.end(), [](char c) { return isIllegalNameChar(c); }, ' ');
    name = StringUtilities::simplifyWhitespace(name);
    // A name that begins with the prefix already doesn't get it twice.
    if (addPrefix && !name.starts_with(s_caseNamePrefix))
        name = s_caseNamePrefix + name;
    if (!makeUnique || ignoreLoaded)
        return name;
    std::string unique = name;
    // Each try starts from the plain name: with "duct" and "duct 1" open, "duct" becomes "duct 2".
    // An empty name must stop the loop, since named would take it for the current case and find it
    // in use.
    for (int copy = 1; cases_->named(unique) && !unique.empty(); ++copy)
        unique = name + " " + std::to_string(copy);
    return unique;
}

bool TROVDI::isIllegalNameChar(char c) {
    return !NameParseUtilities::isCleanNameChar(c);
}

std::vector<std::string> TROVDI::getMultiConfigurationFileList(const std::string& file) {
    const DIModule* module = moduleFor(file).first;
    // Without a module, or when the module fails, control falls through to the return of the file
    // itself.
    try {
        if (module)
            return module->configurationFiles(file);
    } catch (const trovdi::DIFailure&) { // a load will tell why
    }
    return {file};
}

std::vector<std::string> TROVDI::getConfigurationNames(const std::string& file) {
    std::vector<std::string> names;
    if (getFileType(file) == "CGNS") // the solver's configurations are files
        askIfReadable(file, [&](const TROVDIImp& contents) { names = contents.getConfigurationNames(); });
    return names;
}

// --- Units

bool TROVDI::doesFileHaveUnits(const std::string& file) {
    const std::string type = getFileType(file);
    bool hasUnits = type != "Unknown"; // a damaged file is not worth a question: loading it tells what is wrong
    // If the file can't be read, hasUnits stays true, as the question is then not called.
    if (type == "CGNS")
        askIfReadable(file, [&](const TROVDIImp& contents) { // there are none to ask for in dimensionless results
            hasUnits = !contents.getFileUnits().empty() || !contents.hasLengthUnits();
        });
    return hasUnits;
}

std::map<int, std::string> TROVDI::getFileUnits(const std::string& caseName) const {
    const TROVDIImp* imp = cases_->named(caseName);
    return imp ? imp->getFileUnits() : std::map<int, std::string>();
}

void TROVDI::setBaseUnitNames(const std::string& caseName, const std::vector<std::string>& tenNames) {
    // An unknown case is passed over without an error.
    if (TROVDIImp* imp = cases_->named(caseName))
        imp->setBaseUnitNames(tenNames);
}

void TROVDI::systemBaseUnitsChanged() {
    for (const auto& imp : cases_->open)
        imp->systemBaseUnitsChanged();
}

void TROVDI::setLoadVarsFromNearestFullTimestepFlag(bool take) {
    // Reaches only the cases open now; one opened later goes by its own options.
    for (const auto& imp : cases_->open)
        imp->setLoadVarsFromNearestFullTimestep(take);
}

// --- Timesteps

const std::map<int, trovdi::DITransientInfo>& TROVDI::getTransientInfoMap(const std::string& caseOrFile) const {
    // Static, so that the reference returned for "nothing found" stays valid.
    static const std::map<int, trovdi::DITransientInfo> none;
    // The text is tried as a case name first, then as the file of an open case, and only then is a
    // file read. An empty one means the current case, and no file is looked into for it.
    if (const TROVDIImp* imp = cases_->named(caseOrFile))
        return imp->getTransientInfoMap();
    for (const auto& imp : cases_->open)
        if (imp->getFileName() == caseOrFile)
            return imp->getTransientInfoMap();
    const std::map<int, trovdi::DITransientInfo>* found = &none;
    // The map found here belongs to an entry of lookInto. The reference ends when that entry goes:
    // once the file has changed and is asked for again, or after eight other files were read.
    if (!caseOrFile.empty())
        askIfReadable(caseOrFile, [&](const TROVDIImp& contents) { found = &contents.getTransientInfoMap(); });
    return *found;
}

trovdi::DITransientInfo TROVDI::getTransientInfo(const std::string& file) {
    // Unlike getTransientInfoMap, this lets the failure out, so the caller learns why the file
    // can't be read.
    const TROVDIImp& contents = lookInto(file);
    const auto last = contents.getTransientInfoMap().find(contents.getTimestepOfFinalState());
    if (last == contents.getTransientInfoMap().end())
        throw trovdi::DIFailure(trovdi::errorCode::notFound, file + " holds no results.");
    // A copy, so that setting the file name doesn't alter the entry that lookInto keeps.
    trovdi::DITransientInfo info = last->second;
    info.fileName = file;
    return info;
}

std::vector<std::string> TROVDI::getDomainNameList(const std::string& file) {
    return lookInto(file).getDomainNames();
}

std::vector<int> TROVDI::getNumberOfNodes(const std::string& file) {
    const TROVDIImp& contents = lookInto(file);
    std::vector<int> counts;
    // Follows the same list as getDomainNameList, so the counts match those names one by one.
    for (const std::string& domain : contents.getDomainNames())
        counts.push_back(contents.getDomainMeshInfo(domain).vertices);
    return counts;
}

// --- Variables, phases, domains

const std::map<std::string, trovdi::DIVariableInfo>& TROVDI::getVariableInfoMap(const std::string& caseName) const {
    static const std::map<std::string, trovdi::DIVariableInfo> none;
    const std::vector<TROVDIImp*> cases = cases_->meant(caseName);
    if (cases.empty())
        return none;
    // A single case lends its own map, without a copy. The reference then lives as long as the
    // case, not until the next union.
    if (cases.size() == 1)
        return cases[0]->getVariableInfoMap();
    // The first case decides what a variable is; all widen its ranges.
    std::map<std::string, trovdi::DIVariableInfo> all;
    for (const TROVDIImp* imp : cases)
        for (const auto& [name, info] : imp->getVariableInfoMap())
            if (const auto [known, isNew] = all.try_emplace(name, info); !isNew)
                known->second.ranges.merge(info.ranges);
    // Built aside and then moved in: a reference from an earlier union now shows the new contents,
    // and iterators into the old ones are void.
    cases_->allVariables = std::move(all);
    return cases_->allVariables;
}

bool TROVDI::hasVariable(const std::string& name, const std::string& domain) const {
    // A domain belongs to one case, so only that one is asked. It may be null for an unknown path,
    // hence the test of imp below.
    const std::vector<TROVDIImp*> cases = domain.empty() ? cases_->meant("") : std::vector{getImp(domain, "")};
    return std::any_of(cases.begin(), cases.end(),
                       [&](const TROVDIImp* imp) { return imp && imp->hasVariable(name, domain); });
}

std::set<std::string> TROVDI::getAllFlowVariableNames() const {
    static const std::pair<trovdi::DIFlowType, const char*> flows[] = {{trovdi::DIFlowType::mass, "Mass Flow"},
                                                                       {trovdi::DIFlowType::heat, "Heat Flux"},
                                                                       {trovdi::DIFlowType::momentum, "Force"}};
    // A set, so a name that several cases share appears once.
    std::set<std::string> names;
    for (const auto& imp : cases_->open)
        for (const auto& [type, baseName] : flows)
            for (const std::string& name : imp->getFlowVariableNames(type, baseName))
                names.insert(name);
    return names;
}

std::vector<std::string> TROVDI::getAllFluids(const std::string& caseName) const {
    constexpr int fluids = 1;
    return getPhases(fluids, "", caseName);
}

std::vector<std::pair<std::string, std::string>> TROVDI::getVariableSuffixes(const std::string& caseName) const {
    std::vector<std::pair<std::string, std::string>> suffixes;
    // "Pressure.Fourier Coefficient A1" gives the pair (".Fourier Coefficient A1", "Fourier
    // Coefficient A1"). Many variables share a suffix, and appendNew keeps it once.
    for (const TROVDIImp* imp : cases_->meant(caseName))
        for (const auto& [name, info] : imp->getVariableInfoMap())
            if (const size_t at = name.rfind(".Fourier Coefficient "); at != std::string::npos)
                appendNew(suffixes, {{name.substr(at), name.substr(at + 1)}});
    return suffixes;
}

std::vector<std::string> TROVDI::getPhases(int kind, const std::string& domain, const std::string& caseName) const {
    std::vector<std::string> names;
    // With a domain only its case answers, and an unknown one gives an empty list. Without one the
    // phases of all cases meant are joined in order of opening.
    if (!domain.empty()) {
        const TROVDIImp* imp = getImp(domain, caseName);
        return imp ? imp->getPhases(kind, domain) : names;
    }
    for (const TROVDIImp* imp : cases_->meant(caseName))
        appendNew(names, imp->getPhases(kind, ""));
    return names;
}

bool TROVDI::isMultiphase(const std::string& domain, const std::string& caseName) const {
    // The list may hold a null pointer when a domain is given, but not when it comes from meant.
    const std::vector<TROVDIImp*> cases =
        domain.empty() ? cases_->meant(caseName) : std::vector{getImp(domain, caseName)};
    return std::any_of(cases.begin(), cases.end(),
                       [&](const TROVDIImp* imp) { return imp && imp->isMultiphase(domain); });
}

bool TROVDI::isFileTurbo(const std::string& caseName) const {
    const std::vector<TROVDIImp*> cases = cases_->meant(caseName);
    return std::any_of(cases.begin(), cases.end(), [](const TROVDIImp* imp) { return imp->isFileTurbo(); });
}

bool TROVDI::isTBRDomain(const std::string& domain) const {
    const TROVDIImp* imp = getImp(domain, "");
    return imp && imp->isTBRDomain(domain);
}

bool TROVDI::variableScatteringNeeded(const std::string& domain) const {
    const TROVDIImp* imp = getImp(domain, "");
    return imp && imp->variableScatteringNeeded(domain);
}

bool TROVDI::isResObject(const std::string& name, const std::string& caseName) const {
    const std::vector<TROVDIImp*> cases = cases_->meant(caseName);
    return std::any_of(cases.begin(), cases.end(), [&](const TROVDIImp* imp) {
        // Generic, as the maps hold records of different types; only their keys count. A key
        // matches by its full path or by its base name, so a plain name may fit objects in several
        // maps.
        const auto holds = [&](const auto& records) {
            return std::any_of(records.begin(), records.end(), [&](const auto& record) {
                return record.first == name || StringUtilities::pathBaseName(record.first) == name;
            });
        };
        // Variables match by their full name only.
        return imp->getVariableInfoMap().count(name) || holds(imp->getDomainInfoMap()) ||
               holds(imp->getBoundaryInfoMap()) || holds(imp->getSubDomainInfoMap()) ||
               holds(imp->getPrimitiveInfoMap()) || holds(imp->getCompositeInfoMap()) ||
               holds(imp->getSurfaceInfoMap()) || holds(imp->getParticleTrackInfoMap()) ||
               holds(imp->getParticleSetInfoMap());
    });
}

} // namespace yol
