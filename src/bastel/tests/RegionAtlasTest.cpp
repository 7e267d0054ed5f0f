/*
 * Checks the rules that keep region definitions, maps and atlases consistent, and the names they
 * resolve to. Definitions combine component names, maps hold definitions, and an atlas stacks one
 * map per level, where a higher level may use the names of a lower one but not the reverse. Broken
 * rules show as codes or messages of an AtlasStatus, which the helpers turn into values to
 * compare. Several tests go on with the same objects after a refused change, so they also depend
 * on the refusal leaving those objects as they were.
 */
#include "bastel/RegionAtlas.h"

#include "bastel/AtlasStatus.h"

#include <gtest/gtest.h>

using namespace bastel;

using Names = std::vector<std::string>;

namespace {

// Runs the operation and returns the code and message of the AtlasStatus it throws. Code 0 with an
// empty message means that nothing was thrown; exceptions of other types go on to the test
// framework.
template <class Operation>
std::pair<int, std::string> failureOf(Operation operation) {
    try {
        operation();
    } catch (const AtlasStatus& status) {
        return {static_cast<int>(status.code()), status.getMessage()};
    }
    return {0, ""};
}

template <class Operation>
int codeOf(Operation operation) {
    return failureOf(operation).first;
}

RegionDefinition composite(const std::string& name, const Names& components) {
    return {name, Combination::unite, components};
}

// Adds the definitions in the order given, so a definition that breaks a rule of the map throws
// here. The caller owns the map until an atlas takes it.
std::unique_ptr<RegionMap> mapOf(const std::vector<RegionDefinition>& definitions) {
    auto map = std::make_unique<RegionMap>("Regions");
    for (const RegionDefinition& definition : definitions)
        map->addRegionDefinition(definition);
    return map;
}

} // namespace

TEST(RegionAtlas, resolvesNamesToRegionsOfTheMesh) {
    // P and Q are made known to the dictionary first, since they stand for regions of the mesh and
    // no definition introduces them.
    NameDictionary::intern("P");
    NameDictionary::intern("Q");
    RegionAtlas atlas("Atlas");
    // The definitions build on each other. X unites P and Q, Y intersects X with Q and leaves Q,
    // and Z takes Q from X and leaves P. P and Q have nothing in common, so Nothing is empty, and
    // intersecting X with it stays empty instead of failing.
    RegionMap& map = atlas.addMap(mapOf({{"X", Combination::unite, {"P", "Q"}},
                                         {"Y", Combination::intersection, {"X", "Q"}},
                                         {"Nothing", Combination::intersection, {"P", "Q"}},
                                         {"Still Nothing", Combination::intersection, {"X", "Nothing"}},
                                         {"Z", Combination::difference, {"X"}, {"Q"}},
                                         {"W", Combination::difference, {"X"}, {"Y"}},
                                         {"S", Combination::symmetricDifference, {"X"}, {"Y"}},
                                         {"A", Combination::alias, {"X"}},
                                         {"Nested", Combination::difference, {"Z", "Q"}, {"Q"}}}),
                                  MapType::gtm);
    const std::pair<const char*, Names> cases[] = {{"P", {"P"}},
                                                   {"X", {"P", "Q"}},
                                                   {"Y", {"Q"}},
                                                   {"Nothing", {}},
                                                   {"Still Nothing", {}},
                                                   {"Z", {"P"}},
                                                   {"W", {"P", "Q"}},
                                                   {"S", {"P"}},
                                                   {"A", {"P", "Q"}},
                                                   {"Nested", {"P"}},
                                                   {"Atlas tag", {"Atlas tag"}}};
    NameDictionary::intern("Atlas tag"); // met, but no region
    for (const auto& [name, regions] : cases)
        EXPECT_EQ(atlas.resolveName(name), regions) << name;
    // A name that neither a definition nor the dictionary knows is an error, unlike "Atlas tag",
    // which resolves to itself.
    EXPECT_EQ(codeOf([&] { atlas.resolveName("never met"); }), 800000);

    // The definition is copied, changed and put back. A is an alias of X and wasn't touched, so
    // its new result shows that resolving follows the current definition of X.
    RegionDefinition changed = map.regionDefinitionFromName("X");
    changed.removeComponents(Side::a, {"Q"});
    map.replaceRegionDefinition("X", changed);
    EXPECT_EQ(atlas.resolveName("A"), Names{"P"});
}

TEST(RegionAtlas, definitionsStaySound) {
    // Tries only the constructor and gives its code. Difference needs something in both lists, so
    // leaving out listB is itself one of the cases.
    const auto create = [](Combination combination, const Names& listA, const Names& listB = {}) {
        return codeOf([&] { RegionDefinition("D", combination, listA, listB); });
    };
    EXPECT_EQ(create(Combination::alias, {"P", "Q"}), 200003);
    EXPECT_EQ(create(Combination::complement, {"P"}), 100004);
    EXPECT_EQ(create(Combination::unite, {}), 700002);
    EXPECT_EQ(create(Combination::difference, {"P"}), 700002);
    // A component of nothing but blanks counts as no valid name.
    EXPECT_EQ(create(Combination::unite, {" "}), 300000);
    EXPECT_EQ(failureOf([] { composite("D", {"D", "P"}); }).second, "Region Definition (D) references itself.");

    RegionDefinition definition("D", Combination::difference, {"P", "R"}, {"Q"});
    EXPECT_EQ(codeOf([&] { definition.addComponents(Side::b, {"D"}); }), 700000);
    // Removing P and R would empty list A, which is refused as a whole. Removing one of them alone
    // would leave a component.
    EXPECT_EQ(codeOf([&] { definition.removeComponents(Side::a, {"P", "R"}); }), 700003);
    EXPECT_EQ(failureOf([&] { definition.removeComponents(Side::a, {"T"}); }).second,
              "Component \"T\" is not in the component list");
    // The refused D must not have stayed in list B.
    EXPECT_EQ(definition.getComponents(Side::b).names(), Names{"Q"});
    // A union has only one list, so asking for side b now fails. This has to come after the checks
    // that use list B.
    definition.setCombination(Combination::unite);
    EXPECT_EQ(codeOf([&] { definition.getComponents(Side::b); }), 100006);
}

TEST(RegionAtlas, mapsKnowTheirNames) {
    RegionMap map("M");
    // N2 stands before N1 on purpose: the lists below keep the order of first use and aren't
    // sorted.
    map.addRegionDefinition(composite("U", {"N2", "N1"}));
    map.addExplicitPrimitive("N3");
    EXPECT_EQ(map.primitives().names(), (Names{"N2", "N1", "N3"}));
    // The exported names put the components of a definition before the definition itself, and
    // explicit primitives last.
    EXPECT_EQ(map.exportedNames().names(), (Names{"N2", "N1", "U", "N3"}));
    EXPECT_EQ(codeOf([&] { map.addRegionDefinition(composite("U", {"N3"})); }), 800004);
    EXPECT_EQ(codeOf([&] { map.addExplicitPrimitive("U"); }), 600003);
    // N1 is a primitive because U lists it, not because it was added explicitly, so it can't be
    // removed this way.
    EXPECT_EQ(codeOf([&] { map.removeExplicitPrimitive("N1"); }), 600002);

    // Cycles, also through lists that resolving doesn't follow.
    map.addRegionDefinition(composite("V", {"U", "Late"}));
    map.addRegionDefinition({"Cut", Combination::intersection, {"N1", "Later"}});
    EXPECT_EQ(failureOf([&] { map.addRegionDefinition(composite("Late", {"V"})); }),
              std::pair(700000, std::string("Region Definition (Late) cannot reference itself.")));
    EXPECT_EQ(codeOf([&] { map.addRegionDefinition(composite("Later", {"Cut"})); }), 700000);
    // V already contains U, so a U made of V would close a circle. The next line checks that the
    // refused replacement left the old components in place.
    EXPECT_EQ(codeOf([&] { map.replaceRegionDefinition("U", composite("U", {"V"})); }), 700000);
    EXPECT_EQ(map.regionDefinitionFromName("U").getComponents(Side::a).names(), (Names{"N2", "N1"}));

    // With its definition gone, U lives on as a primitive of V. N2 was known only through U and
    // vanishes with it, while N1 would still be held by Cut.
    map.removeRegionDefinition("U"); // V needs it
    EXPECT_TRUE(map.primitives().contains("U"));
    EXPECT_FALSE(map.hasName("N2"));
}

TEST(RegionAtlas, levelsDefineNamesOnceAndUpwards) {
    RegionAtlas atlas("Levels");
    Names heard;
    // Notes each added or removed name in the order it is announced, for the comparison near the
    // end.
    atlas.setNameManager([&](bool isAdded, const std::string& name) { heard.push_back((isAdded ? "+" : "-") + name); });
    atlas.addMap(mapOf({composite("low", {"a", "b"})}), MapType::gtm);
    RegionMap& primary = atlas.addMap(mapOf({composite("middle", {"low", "c"})}), MapType::primary);
    EXPECT_EQ(atlas.resolveName("middle"), (Names{"a", "b", "c"}));
    // What the gtm map below uses as primitives is visible from the primary map.
    EXPECT_TRUE(primary.inheritedPrimitives().contains("a"));

    // Kept in a variable, not passed as a temporary, to see that a refused addMap doesn't take the
    // map. It is added for good further down.
    auto another = mapOf({composite("d", {"e"})});
    EXPECT_EQ(codeOf([&] { atlas.addMap(std::move(another), MapType::gtm); }), 400002);
    ASSERT_TRUE(another) << "it stays with the caller";
    EXPECT_EQ(failureOf([&] { atlas.addMap(mapOf({composite("low", {"e"})}), MapType::secondary); }),
              std::pair(800006, std::string("Region Atlas already defines Region (low) that is also defined in Region "
                                            "Map.\nCannot add Region Map to Region Atlas (Levels)")));
    // The primary map uses c as a primitive, so a level above may not define it. The next check is
    // the same rule one level lower: gtm uses a, so primary may not define it.
    EXPECT_EQ(codeOf([&] { atlas.addMap(mapOf({composite("c", {"e"})}), MapType::secondary); }), 600005);
    EXPECT_EQ(codeOf([&] { primary.addRegionDefinition(composite("a", {"e"})); }), 600005);
    // A cycle through two levels.
    EXPECT_EQ(codeOf([&] { atlas.getMap(MapType::gtm).addRegionDefinition(composite("c", {"middle"})); }), 700000);

    atlas.addMap(std::move(another), MapType::secondary);
    const auto detached = atlas.detachMap(MapType::primary);
    // Only successful changes are announced, and low, defined at the gtm level, isn't among them.
    // Detaching the primary map takes back middle.
    EXPECT_EQ(heard, (Names{"+middle", "+d", "-middle"}));
    // Without the gtm map beneath it, low has no definition in reach and counts as a primitive.
    EXPECT_EQ(detached->primitives().names(), (Names{"low", "c"}));
    EXPECT_FALSE(atlas.findName("middle"));
    EXPECT_EQ(codeOf([&] { atlas.getMap(MapType::primary); }), 400006);
    // The secondary map defines d, and a primary map may not build on a name from a level above
    // it.
    EXPECT_EQ(codeOf([&] { atlas.addMap(mapOf({composite("f", {"d"})}), MapType::primary); }), 600004);
}

TEST(RegionAtlas, ordersNamesByTags) {
    // All definitions share the component p, so they differ only in name and tags.
    const auto tagged = [](const std::string& name, const Names& tags) {
        RegionDefinition definition = composite(name, {"p"});
        for (const std::string& tag : tags)
            definition.addTag(tag);
        return definition;
    };
    RegionAtlas atlas("Tags");
    atlas.addMap(mapOf({tagged("z", {"T1"}), tagged("y", {"T2", "T1"}), tagged("x", {"T2"}), tagged("w", {"T3"}),
                        tagged("v", {}), tagged("u", {"T3"})}),
                 MapType::primary);
    // The second argument is the sign for names without tags, the third the sign for names that no
    // other entry claims. Here T1 takes y and z, T2 is left with x as y is already placed, and *
    // gets u, v and w, since - isn't listed. Within a group the names are sorted.
    EXPECT_EQ(atlas.orderByTags("*, T1, T2", "-", "*"), (Names{"u", "v", "w", "y", "z", "x"}));
    // Now - claims v, so * keeps only u, w and z, the names whose tags aren't listed.
    EXPECT_EQ(atlas.orderByTags("T2, *, -", "-", "*"), (Names{"x", "y", "u", "w", "z", "v"}));
    // Without * in the list, names that match no entry are left out.
    EXPECT_EQ(atlas.orderByTags("T2", "-", "*"), (Names{"x", "y"}));
    EXPECT_TRUE(atlas.namesWithTag("T1").contains("z"));
    EXPECT_EQ(atlas.namesWithTag("T1").size(), 2u);
}
