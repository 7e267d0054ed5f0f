/*
 * Finds the regions that can serve as hub, shroud, blade, inlet, outlet or periodic side of a
 * domain. findRegionsOfDomains sorts the regions of a case by domain and attaches a description of
 * the case that its domains share; matchTurboRegions then takes one of these entries and a kind.
 * Candidates come from words in the names, and for CGNS files also from further words, periodic
 * joints and boundary types. With components given, the data interface narrows the candidates down
 * for each of them. findWallsThatNameMayMean works on a name alone and reports the kinds between
 * which it leaves a doubt.
 */
#include "Corvane/src/regions/TurboRegionMatching.h"

#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// Reads the preference called after the kind, such as "Hub Region Names", as a list separated by
// commas. Lower case, because the names it is compared with are lowered too.
Names getWordsOfUser(const std::string& kind) {
    const std::string words = Preferences::instance()->getPrefValue(kind + " Names");
    return StringUtilities::stringSetToStringVector(
        StringUtilities::stringToSet(StringUtilities::toLowerCase(words), ','));
}

// The user's words add to the built-in ones and don't replace them. A kind that isn't in the table
// makes at() throw.
Names getWords(const std::string& kind) {
    static const std::map<std::string, std::string> builtIn = {{"Blade Region", "blade"},
                                                               {"Hub Region", "hub"},
                                                               {"Shroud Region", "shroud"},
                                                               {"Inlet Region", "inflow,inlet"},
                                                               {"Outlet Region", "outflow,outlet"},
                                                               {"Periodic 1 Region", "per1,periodic1,periodica"},
                                                               {"Periodic 2 Region", "per2,periodic2,periodicb"}};
    const Names ofUser = getWordsOfUser(kind);
    std::set<std::string> words = StringUtilities::stringToSet(builtIn.at(kind), ',');
    words.insert(ofUser.begin(), ofUser.end());
    return {words.begin(), words.end()};
}

// "in" and "out" are parts of too many words.
bool holdsWord(const std::string& name, const std::string& word) {
    // The name must be in lower case already and is split at blanks. So "in" fits "rotor in" but
    // neither "main" nor "rotor_in", while "inlet" fits "r1inlet" as well.
    return std::ranges::any_of(StringUtilities::stringToVector(name, ' '), [&](const std::string& part) {
        return word == "in" || word == "out" ? part == word : part.find(word) != std::string::npos;
    });
}

// Throws std::bad_cast for an object that isn't geometric.
Names getDomains(const ZAQObject& region) {
    return dynamic_cast<const GeometricZAQObject&>(region).getDomainNameList();
}

// The name in lower case. That of a joint or a periodic side is without those of the domains, which tell nothing of it.
std::string findTellingName(const ZAQObject& region, const Names& domains) {
    std::string name = StringUtilities::toLowerCase(region.getName());
    const std::string type = region.getValue("Boundary Type");
    if (type != "INTERFACE" && type != "PERIODIC")
        return name;
    const auto isInWord = [&](size_t place) {
        // For a domain at the very start, at - 1 wraps around to the largest size_t, which fails
        // the range check and so counts as the edge of a word.
        return place < name.size() && std::isalnum(static_cast<unsigned char>(name[place]));
    };
    // With a domain "hub", the joint "hub to shroud" becomes "  to shroud" and no longer passes
    // for a hub. The domains come in lower case and longest first from describeCase; otherwise
    // "hub" would be cut out of "hub cavity" and leave "cavity" behind.
    for (const std::string& domain : domains)
        for (size_t at = name.find(domain); at != std::string::npos; at = name.find(domain, at + 1))
            if (!isInWord(at - 1) && !isInWord(at + domain.size()))
                name.replace(at, domain.size(), " ");
    return name;
}

// The wall at an end of the blades bears their name: "Vane Platform".
bool isAtEndOfBlades(const std::string& name) {
    static const Names words = {"platform", "endwall", "end wall", "end_wall", "end-wall"};
    return std::ranges::any_of(words, [&](const std::string& word) { return name.find(word) != std::string::npos; });
}

// Tells whether the user's own words fit, without the built-in ones. Such a match outweighs the
// boundary type in findRegionsByName and keeps findRegions from adding boundaries by type.
bool isNamedByUser(const std::string& kind, const std::string& name) {
    return std::ranges::any_of(getWordsOfUser(kind), [&](const std::string& word) { return holdsWord(name, word); });
}

// A family has that of its boundaries, if it is the same for all.
std::string findType(const ZAQObject& region, const RegionsOfDomain::Case& ofCase) {
    const auto family = ofCase.families.find(region.getPath());
    // Empty for a family of mixed types, which mayBe then takes as no evidence against it.
    return family == ofCase.families.end() ? region.getValue("Boundary Type") : family->second.type;
}

// Whatever its name says, an inflow is no outlet and no hub, and a wall no inlet. But some files give all boundaries
// the same type: then it tells nothing.
bool mayBe(const std::string& kind, const ZAQObject& region, const RegionsOfDomain::Case& ofCase) {
    const std::set<std::string>& typesOfCase = ofCase.boundaryTypes;
    // The set is empty for cases that aren't CGNS, as describeCase doesn't run for them, and then
    // each region passes.
    const std::string type = typesOfCase.empty() ? "" : findType(region, ofCase);
    if (type != "WALL" && type != "INLET" && type != "OUTLET")
        return true;
    // Hub, shroud, blade and periodic kinds: an inflow or outflow is ruled out as soon as the case
    // marks some boundary as a wall, which shows that its types mean something.
    if (!kind.ends_with("let Region"))
        return type == "WALL" || !typesOfCase.contains("WALL");
    const std::string fitting = kind == "Inlet Region" ? "INLET" : "OUTLET";
    // A wall called "inlet" is refused if the case has an INLET or OPEN boundary somewhere, and
    // accepted if it has neither, since the file then doesn't tell its inflows apart.
    return type == fitting || (!typesOfCase.contains(fitting) && !typesOfCase.contains("OPEN"));
}

Names findRegionsByName(const std::string& kind, const RegionsOfDomain& regions, const Names& words) {
    // For CGNS files a region may touch several domains, but its name must still fit once those of
    // the domains are taken out. For other results it must belong to exactly one domain.
    const bool isBlade = kind == "Blade Region", mayGoOn = isCgns(regions.domain);
    // What a joint is called after may lie behind it, as the shroud of the vanes behind their hub.
    const bool mayBeJoint = !isBlade && kind != "Hub Region" && kind != "Shroud Region";
    const auto isNamed = [&](const std::string& name) {
        return std::ranges::any_of(words, [&](const std::string& word) { return holdsWord(name, word); });
    };
    Names paths;
    for (const auto& [type, objects] : regions.byType) {
        for (const ZAQObject* object : objects) {
            const std::string name = StringUtilities::toLowerCase(object->getName());
            // Blade tips are left out although their names hold "blade". Composites count only
            // when they are surfaces, and a type that contradicts the kind is overruled by a word
            // of the user.
            if (isNamed(name) && !(isBlade && name.find("blade tip") != std::string::npos) &&
                !(isBlade && mayGoOn && isAtEndOfBlades(name)) &&
                (!type.starts_with("COMPOSITE") || StringUtilities::isInList(object->getValue("Dimensions"), "2")) &&
                (mayBe(kind, *object, *regions.ofCase) || isNamedByUser(kind, name)) &&
                (mayGoOn ? (mayBeJoint || object->getValue("Boundary Type") != "INTERFACE") &&
                               isNamed(findTellingName(*object, regions.ofCase->domains))
                         : getDomains(*object).size() == 1))
                paths.push_back(object->getPath());
        }
        // Blade boundaries suffice: the types listed after BOUNDARY are then not searched, which
        // would give the same blade again under another path.
        if (isBlade && type == "BOUNDARY" && !paths.empty())
            break;
    }
    return paths;
}

// --- Where no name says it in the solver's way

// "Rotor_periodic_lo", "cyclic 2", "perB": 1 or 2 for one of the sides, 1 for both together, 0 for anything else.
int findPeriodicSide(const std::string& name) {
    static const std::set<std::string> stems = {"per", "period", "periodic", "cyc", "cyclic"};
    static const std::map<std::string, int> sides = {
        {"1", 1},     {"a", 1},     {"lo", 1},   {"low", 1}, {"lower", 1}, {"min", 1},  {"left", 1},
        {"minus", 1}, {"neg", 1},   {"2", 2},    {"b", 2},   {"hi", 2},    {"high", 2}, {"upper", 2},
        {"max", 2},   {"right", 2}, {"plus", 2}, {"pos", 2}, {"shadow", 2}};
    std::string words;
    char before = ' ';
    for (const unsigned char c : name) {
        const char letter = std::isalnum(c) ? char(std::tolower(c)) : ' ';
        // A word ends between a digit and anything else and before a capital that follows a small
        // letter: "periodic2" becomes "periodic 2" and "perB" becomes "per b". The name must
        // therefore come in its original case.
        const bool endsWord = std::isdigit(c) != std::isdigit(static_cast<unsigned char>(before)) ||
                              (std::isupper(c) && std::islower(static_cast<unsigned char>(before)));
        words += endsWord ? std::string{' ', letter} : std::string{letter};
        before = char(c);
    }
    const Names parts = StringUtilities::stringToVector(words, ' ');
    const auto stem = std::ranges::find_if(parts, [](const std::string& part) { return stems.contains(part); });
    if (stem == parts.end())
        return 0;
    // Searches from the stem onward, so that a number ahead of it isn't taken for the side: "Rotor
    // 2 periodic 1" gives 1. Without any word for a side it is 1, which puts a lone "periodic"
    // with the first side.
    const auto side = std::find_if(stem, parts.end(), [](const std::string& part) { return sides.contains(part); });
    return side == parts.end() ? 1 : sides.at(*side);
}

// The file's joints tell the periodic sides, else their names.
Names findPeriodicBoundaries(bool isSecond, const RegionsOfDomain& regions) {
    const std::set<std::string>& second = regions.ofCase->secondSides;
    Names joints, named;
    for (const ZAQObject* object : regions.getBoundaries()) {
        // A periodic boundary that isn't listed among the second sides counts as a first one.
        const bool isJoint =
            object->getValue("Boundary Type") == "PERIODIC" && second.contains(object->getPath()) == isSecond;
        const bool isNamed = findPeriodicSide(object->getName()) == (isSecond ? 2 : 1);
        if (isJoint || isNamed)
            (isJoint ? joints : named).push_back(object->getPath());
    }
    // Names count only where no joint was found for this side; the two are never mixed.
    return joints.empty() ? named : joints;
}

// Inflows or outflows. Those that lie in a wall are known by their shapes later.
void addBoundariesOfType(const std::string& type, const RegionsOfDomain& regions, Names& paths) {
    const auto& families = regions.ofCase->families;
    // Works on a copy of the paths as they were on entry. A boundary is known if it is listed
    // itself or belongs to a listed family, which keeps the same faces from being offered twice.
    const auto isKnown = [&, known = paths](const std::string& boundary) {
        return std::ranges::any_of(known, [&](const std::string& path) {
            const auto family = families.find(path);
            return path == boundary || (family != families.end() && family->second.boundaries.contains(boundary));
        });
    };
    for (const ZAQObject* object : regions.getBoundaries())
        if (object->getValue("Boundary Type") == type && !isKnown(object->getPath()))
            paths.push_back(object->getPath());
}

// Weaker words, tried by findOtherwise when the usual ones find nothing. findWallsThatNameMayMean
// looks up hub, shroud and blade with at(), so these three must stay in the table.
const std::map<std::string, Names>& getFurtherWords() {
    static const std::map<std::string, Names> words = {{"Blade Region", {"vane", "airfoil", "aerofoil"}},
                                                       {"Hub Region", {"inner", "root"}},
                                                       {"Shroud Region", {"casing", "outer"}},
                                                       {"Inlet Region", {"entry"}},
                                                       {"Outlet Region", {"exit"}}};
    return words;
}

Names findOtherwise(const std::string& kind, const RegionsOfDomain& regions) {
    const std::map<std::string, Names>& words = getFurtherWords();
    // Periodic kinds have no further words; their joints and the looser reading of their names
    // take that place.
    if (kind.starts_with("Periodic"))
        return findPeriodicBoundaries(kind.starts_with("Periodic 2"), regions);
    const auto known = words.find(kind);
    return known == words.end() ? Names() : findRegionsByName(kind, regions, known->second);
}

// Goes from the strongest evidence to the weakest. Results other than CGNS stop after the names.
Names findRegions(const std::string& kind, const RegionsOfDomain& regions) {
    Names paths = findRegionsByName(kind, regions, getWords(kind));
    if (!isCgns(regions.domain))
        return paths;
    if (paths.empty())
        paths = findOtherwise(kind, regions);
    // If a word of the user fits one of the regions found, that choice is final. Otherwise inlets
    // and outlets also get the boundaries of the matching type, even when names have already found
    // some.
    const bool isChosen = std::ranges::any_of(paths, [&](const std::string& path) {
        return isNamedByUser(kind, StringUtilities::toLowerCase(StringUtilities::pathBaseName(path)));
    });
    if (kind.ends_with("let Region") && !isChosen)
        addBoundariesOfType(kind == "Inlet Region" ? "INLET" : "OUTLET", regions, paths);
    return paths;
}

// --- What belongs to which domain

std::map<std::string, RegionsOfDomain::Case::Family> findFamilies(TROVDIImp& results) {
    // Turns the boundaries' lists around, from a set of faces to the boundaries on it. A composite
    // that names the same set in the same domain is then known to contain them.
    std::map<std::pair<std::string, int>, Names> boundaries; // by their sets of faces
    for (const auto& [path, boundary] : results.getBoundaryGeometryInfoMap(false))
        for (const auto& [domain, sets] : boundary.faceSets)
            for (const int set : sets)
                boundaries[{domain, set}].push_back(path);
    std::map<std::string, RegionsOfDomain::Case::Family> families;
    for (const auto& [path, composite] : results.getCompositeInfoMap()) {
        RegionsOfDomain::Case::Family family;
        for (const auto& [domain, sets] : composite.faceLists)
            for (const int set : sets)
                if (const auto found = boundaries.find({domain, set}); found != boundaries.end())
                    family.boundaries.insert(found->second.begin(), found->second.end());
        std::set<std::string> types;
        for (const std::string& boundary : family.boundaries)
            types.insert(results.getBoundaryInfoMap().at(boundary).type);
        // Boundaries of different types leave the family's type empty.
        if (types.size() == 1)
            family.type = *types.begin();
        // A composite in which no boundary was found is left out, so findType falls back on its
        // own "Boundary Type".
        if (!types.empty())
            families.emplace(path, std::move(family));
    }
    return families;
}

// Needs at least one domain, because the results are opened through the first.
RegionsOfDomain::Case describeCase(const std::string& path, const std::vector<ZAQObject*>& domains) {
    RegionsOfDomain::Case ofCase;
    for (const ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(path, "BOUNDARY"))
        ofCase.boundaryTypes.insert(boundary->getValue("Boundary Type"));
    for (const ZAQObject* domain : domains)
        ofCase.domains.push_back(StringUtilities::toLowerCase(domain->getName()));
    // Longest first, as findTellingName needs it: a domain whose name contains another's has to be
    // cut out before it.
    std::ranges::sort(ofCase.domains, std::greater(), &std::string::size);
    TROVDIImp& results = *OpenCases::getDI(domains.front()->getPath(), "");
    // Keeping the second sides is enough, since findPeriodicBoundaries takes the other periodic
    // boundaries as first ones.
    for (const trovdi::DIDomainInterfaceInfo& joint : results.getPeriodicInfo())
        if (joint.isPeriodic)
            ofCase.secondSides.insert(joint.side2.begin(), joint.side2.end());
    ofCase.families = findFamilies(results);
    return ofCase;
}

} // namespace

std::map<std::string, RegionsOfDomain> findRegionsOfDomains(const std::string& casePath) {
    const std::vector<ZAQObject*> domains = ObjectDB::instance()->getObjectsByType(casePath, "DOMAIN");
    // The first domain decides for the whole case.
    const bool isOther = !domains.empty() && isCgns(domains.front()->getPath());
    // Other cases get an empty description and not a null pointer, so the functions above can read
    // ofCase without a check.
    const auto ofCase = std::make_shared<const RegionsOfDomain::Case>(isOther ? describeCase(casePath, domains)
                                                                              : RegionsOfDomain::Case());
    std::map<std::string, RegionsOfDomain> found;
    // Entered before the regions are sorted in, so a domain without any still has its entry.
    for (const ZAQObject* domain : domains)
        found[domain->getPath()] = {.domain = domain->getPath(), .ofCase = ofCase};
    // The default object supplies the types and their order, which findRegionsByName relies on for
    // blades. Regions whose domains aren't in this case drop out at the lookup, and one that
    // touches two domains is listed under both.
    for (size_t type = 0; type < RegionsOfDomain().byType.size(); ++type)
        for (const ZAQObject* region : ObjectDB::instance()->getAllObjectsByType(RegionsOfDomain().byType[type].first))
            for (const std::string& domain : getDomains(*region))
                if (const auto own = found.find(domain); own != found.end())
                    own->second.byType[type].second.push_back(region);
    return found;
}

// Empty means that there is no doubt, or that the name says nothing. "outer vane" fits shroud and
// blade and returns both.
std::set<std::string> findWallsThatNameMayMean(const std::string& region) {
    const std::string name = StringUtilities::toLowerCase(region);
    const auto holdsAny = [&](const Names& words) {
        return std::ranges::any_of(words, [&](const std::string& word) { return holdsWord(name, word); });
    };
    std::set<std::string> kinds;
    for (const std::string kind : {"Hub Region", "Shroud Region", "Blade Region"}) {
        // A word of the user settles the matter, even if another kind has been noted before.
        if (holdsAny(getWordsOfUser(kind)))
            return {};
        if (holdsAny(getWords(kind)) || holdsAny(getFurtherWords().at(kind)))
            kinds.insert(kind);
    }
    if (!isAtEndOfBlades(name))
        return kinds.size() > 1 ? kinds : std::set<std::string>();
    // The blade in such a name just tells whose end it is. "inner platform" leaves the hub alone,
    // while "vane platform" leaves nothing, so it may be either end.
    kinds.erase("Blade Region");
    return kinds.empty() ? std::set<std::string>{"Hub Region", "Shroud Region"} : kinds;
}

std::set<std::string> matchTurboRegions(const std::string& kind, const RegionsOfDomain& regions,
                                        const std::set<std::string>& components,
                                        const std::set<std::string>& assigned) {
    const std::string& domain = regions.domain;
    const Names candidates = findRegions(kind, regions);
    std::set<std::string> found;
    // Without components the entries are plain paths, with them "component:path". The assigned
    // ones must have the same form to be recognised below.
    if (components.empty())
        found.insert(candidates.begin(), candidates.end());
    for (const std::string& component : components) {
        // Caught for each component, so that one failure gives a warning and the others still get
        // their regions.
        try {
            for (const std::string& region :
                 OpenCases::getDI(domain, "")->getTurboRegionDefinition(domain, component, candidates))
                found.insert(component + ":" + region);
        } catch (const trovdi::DIFailure& failure) {
            warn(UserMsg("Failed to get %1 definition for\ncomponent '%2' in domain '%3'.\n%4")
                     .arg(kind)
                     .arg(component)
                     .arg(StringUtilities::pathBaseName(domain))
                     .arg(failure.getText()));
        }
    }
    // Removed at the end and by whole entry: a region assigned to one component stays on offer for
    // another.
    std::erase_if(found, [&](const std::string& entry) { return assigned.contains(entry); });
    return found;
}

} // namespace yol
