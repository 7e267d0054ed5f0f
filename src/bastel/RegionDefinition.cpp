/*
 * Holds the recipe of one composite region, which is a combination, one or two component lists, a
 * name and tags, and writes it as a REGION object. Names are kept as NameDictionary tokens, so the
 * test that a definition doesn't name itself compares numbers. The methods that edit components
 * work on a copy or roll back, so a refused edit leaves the lists as they were. checkComponents
 * judges the whole: the constructor runs it, and RegionMap runs it again before taking a
 * definition.
 */
#include "bastel/RegionDefinition.h"

#include "bastel/AtlasStatus.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>

namespace bastel {

namespace {

// Indexed by the value of Combination minus 1, so the order must follow the enum: "Union" at 0 is
// unite = 1, "Alias" at 6 is alias = 7. The two unsupported names keep their places, or the later
// ones would shift.
constexpr const char* combinationNames[] = {"Union", "Intersection", "Complement", "Difference", "Symmetric Difference",
                                            "Merge", "Alias"};

void checkSupported(Combination combination) {
    // The range is tested too, because a cast integer may lie outside the enum and combinationName
    // would then index past its table.
    if (combination < Combination::unite || combination > Combination::alias ||
        combination == Combination::complement || combination == Combination::merge)
        throw AtlasStatus(AtlasCode::invalidCombination, "Invalid combination.");
}

bool canBeginName(char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_';
}

bool canBeInName(char c) {
    return canBeginName(c) || (c >= '0' && c <= '9') || std::string_view(" .[]{|}").find(c) != std::string_view::npos;
}

// What is left of a name without the characters that object lines can't hold.
std::string plainName(const std::string& name) {
    // What stands before the first character that can begin a name is dropped, the rest is only
    // blanked: "3rd stage-2" gives "rd stage 2". A name without a letter or underscore leaves
    // nothing and becomes "Region".
    std::string plain(std::find_if(name.begin(), name.end(), canBeginName), name.end());
    std::replace_if(plain.begin(), plain.end(), std::not_fn(canBeInName), ' ');
    return plain.empty() ? "Region" : yol::StringUtilities::simplifyWhitespace(plain);
}

} // namespace

const char* combinationName(Combination combination) {
    return combinationNames[static_cast<int>(combination) - 1];
}

Combination combinationOf(std::string_view name) {
    const auto* const found = std::find(std::begin(combinationNames), std::end(combinationNames), name);
    if (found == std::end(combinationNames))
        throw AtlasStatus(AtlasCode::unrecognisedZAQ, "Unable to read definition: Unrecognised Combination.");
    // The reverse of the subtraction in combinationName. "Complement" and "Merge" are found here
    // too and are refused later by checkSupported.
    return static_cast<Combination>(found - std::begin(combinationNames) + 1);
}

bool isTwoSided(Combination combination) {
    return combination == Combination::difference || combination == Combination::symmetricDifference;
}

RegionDefinition::RegionDefinition(std::string_view name, Combination combination,
                                   const std::vector<std::string>& listA, const std::vector<std::string>& listB)
    : combination_(combination) {
    // rename comes last because it compares the name with the filled lists. A listB given for a
    // one-sided combination is ignored.
    checkSupported(combination);
    components_[0].addNames(listA);
    if (isTwoSided())
        components_[1].addNames(listB);
    checkComponents();
    rename(name);
}

std::size_t RegionDefinition::indexOf(Side side) const {
    if (side == Side::b && !isTwoSided())
        throw AtlasStatus(AtlasCode::invalidSide, "Invalid side for type of Region Definition.");
    return side == Side::a ? 0 : 1;
}

void RegionDefinition::checkNotOwnComponent(NameToken name) const {
    // The second list is empty for one-sided combinations, so both can be searched whatever the
    // combination is.
    if (components_[0].contains(name) || components_[1].contains(name))
        throw AtlasStatus(AtlasCode::referencesItself,
                          "Region Definition (" + NameDictionary::name(name) + ") references itself.");
}

void RegionDefinition::checkComponents() const {
    const std::string needs = "Region Definition requires at least one component";
    if (components_[0].empty())
        throw AtlasStatus(AtlasCode::needsComponent, needs + (isTwoSided() ? " in first list." : "."));
    if (isTwoSided() && components_[1].empty())
        throw AtlasStatus(AtlasCode::needsComponent, needs + " in second list.");
    if (combination_ == Combination::alias && components_[0].size() > 1)
        throw AtlasStatus(AtlasCode::cannotCreateDefinition, "ALIAS Region Definition requires at most one component.");
}

void RegionDefinition::rename(std::string_view name) {
    const NameToken token = NameDictionary::intern(name);
    checkNotOwnComponent(token);
    name_ = token;
}

void RegionDefinition::setCombination(Combination combination) {
    checkSupported(combination);
    // A change to a two-sided combination leaves list B empty, and one to alias may leave several
    // components. Both pass here and are refused by checkComponents.
    combination_ = combination;
    if (!isTwoSided())
        components_[1] = {};
}

void RegionDefinition::addComponents(Side side, const std::vector<std::string>& names) {
    // Names already in the list are skipped, so adding the one component of an alias again passes.
    // The test for a self-reference is left to replaceComponents.
    StringList changed = components_[indexOf(side)];
    changed.addNames(names);
    if (combination_ == Combination::alias && changed.size() > 1)
        throw AtlasStatus(AtlasCode::operationNotPossible,
                          "Invalid operation (RO_ADD) for an valid RC_ALIAS Region Definition.");
    replaceComponents(side, changed.names());
}

void RegionDefinition::removeComponents(Side side, const std::vector<std::string>& names) {
    // Every name is looked for before one is taken away, and only the copy changes, so neither a
    // missing name nor an emptied list affects the definition.
    StringList changed = components_[indexOf(side)];
    for (const std::string& name : names)
        if (!changed.contains(name))
            throw AtlasStatus(AtlasCode::notFound, "Component \"" + name + "\" is not in the component list");
    changed.subtract(StringList(names));
    if (changed.empty())
        throw AtlasStatus(AtlasCode::leavesInvalidState, "Component list cannot be empty.");
    components_[indexOf(side)] = changed;
}

void RegionDefinition::replaceComponents(Side side, const std::vector<std::string>& names) {
    StringList changed(names);
    // The new list goes in first because checkNotOwnComponent reads the members; changed then
    // holds the old list for the catch to put back. A side that the combination lacks throws here,
    // before anything has moved.
    std::swap(components_[indexOf(side)], changed);
    try {
        checkNotOwnComponent(name_);
    } catch (const AtlasStatus&) {
        components_[indexOf(side)] = changed;
        throw;
    }
}

void RegionDefinition::addTag(const std::string& tag) {
    // intern would throw on an empty tag; it still does for one of spaces only.
    if (!tag.empty())
        tags_.addName(tag);
}

void RegionDefinition::removeTag(const std::string& tag) {
    if (tags_.contains(tag))
        tags_.removeName(tag);
}

std::string RegionDefinition::getObjectName() const {
    const std::string& name = getName();
    // name[0] exists because intern refuses blank names.
    if ((canBeginName(name[0]) || name[0] == '%') && std::all_of(name.begin() + 1, name.end(), canBeInName))
        return name;
    static std::map<std::string, NameToken> owners; // of the substitutes: no two names may share one
    const std::string plain = plainName(name);
    std::string unused = plain;
    // A substitute must not read like a name in the dictionary, nor belong to another name.
    // emplace claims a free one or returns its present owner, so later calls give the same answer
    // until that text is interned. If "rd stage 2" is taken, "rd stage 2 0" is tried next, then
    // "rd stage 2 1".
    for (int i = 0; NameDictionary::lookup(unused) || owners.emplace(unused, name_).first->second != name_; ++i)
        unused = plain + " " + std::to_string(i);
    return unused;
}

std::string RegionDefinition::getZAQ() const {
    const std::string& name = getName();
    const std::string objectName = getObjectName();
    std::string text = "    REGION: " + objectName + "\n";
    const auto addParameter = [&](const char* parameter, const std::string& value) {
        text.append("      ").append(parameter).append(" = ").append(value).append("\n");
    };
    if (objectName != name)
        addParameter("Real Name", name);
    if (!tags_.empty())
        addParameter("Tags", tags_.join());
    addParameter("Combination", combinationName(combination_));
    // Components are written with their real names, not with substitutes.
    addParameter(isTwoSided() ? "Region List A" : "Region List", components_[0].join());
    if (isTwoSided())
        addParameter("Region List B", components_[1].join());
    return text + "    END # REGION\n\n";
}

} // namespace bastel
