/*
 * Replaces the fixture's small definitions by the ones that loadExtensionData brings, and checks
 * them as data. One test looks at the facets of each parameter, one writes a model with an object
 * of each type and reads it back, and one pins down categories and parameters by name. The first
 * two walk through getTypes, so a new type is covered by itself; one that takes no name of its own
 * has to be added to the list of singletons.
 */
#include "CoreFixture.h"
#include "yol/Units/UnitSystemTypes.h"
#include "yol/ZAQAPI/ParameterValues.h"

using namespace yol;

// The definitions that come with the program.
class DefinitionsTest : public CoreFixture {
  protected:
    DefinitionsTest() {
        // The base constructor has already loaded the small set, which must not mix with the real
        // one.
        definitions.clear();
        ZAQInterface::instance()->getZAQAPI().loadExtensionData();
    }
    TypeDefinitions& definitions = TypeDefinitions::instance();
};

TEST_F(DefinitionsTest, EveryParameterIsSound) {
    // Two references are accepted without a type behind them: none at all, and "expression". The
    // names are collected in a pass of their own, so that a parameter may refer to a type that
    // comes later in the list.
    std::set<std::string> categories = {"", "expression"};
    for (const std::string& name : definitions.getTypes()) {
        const auto type = definitions.find(name);
        categories.insert(type->categories.begin(), type->categories.end());
        categories.insert(name);
    }
    for (const std::string& name : definitions.getTypes()) {
        const auto type = definitions.find(name);
        for (const auto& facets : type->parameters) {
            const std::string where = name + "/" + facets->name;
            EXPECT_TRUE(isAllowedValue(*facets, facets->defaultValue)) << where << " = " << facets->defaultValue;
            EXPECT_TRUE(categories.contains(facets->refersTo)) << where << " refers to " << facets->refersTo;
            EXPECT_TRUE(facets->quantity.empty() || UnitSystemTypes::quantityIndex(facets->quantity) >= 0)
                << where << ": " << facets->quantity;
            if (facets->isNumeric()) {
                // The array getter is used for single numbers and lists alike, so one call tries
                // to read each numeric default.
                EXPECT_NO_THROW(ParamDefinition(facets).getFloatArray()) << where << " = " << facets->defaultValue;
            }
            // An empty event or "none" needs no entry in the type; another name must be among the
            // type's own events or be one of the three shared ones below.
            const bool isEvent =
                facets->event.empty() || facets->event == "none" || type->eventIndex(facets->event) >= 0;
            // Kinds without colours or symbols share the groups of those that have them.
            const bool isOfOthers = facets->event == "colour" || facets->event == "symbol" || facets->event == "render";
            EXPECT_TRUE(isEvent || isOfOthers) << where << " fires " << facets->event;
        }
    }
}

TEST_F(DefinitionsTest, EveryTypeCanBeMadeAndReadBack) {
    // A generic object stands in for each class that the definitions name, since the round trip
    // needs parameters and text but no calculations. The fixture has registered GenericZAQObject
    // itself.
    for (const std::string& name : definitions.getTypes())
        if (const std::string& className = definitions.find(name)->className; className != "GenericZAQObject")
            ZAQObject::registerBaseTypeWithFactory(new GenericZAQObject, className);
    const Names singletons = {"DATA READER", "VIEWPORT MANAGER", "REPORT", "CALCULATOR", "ANIMATION"};
    std::string text;
    for (const std::string& name : definitions.getTypes()) {
        const bool isSingleton = std::find(singletons.begin(), singletons.end(), name) != singletons.end();
        // PLANE becomes "PLANE: Test PLANE", while the singleton REPORT becomes "REPORT:" without
        // a name.
        text += name + ":" + (isSingleton ? "" : " Test " + name) + "\nEND\n";
    }
    run(text, zaqUpdateWholeState);
    const std::string state = wholeState();
    // Reports of the first run are dropped, so the last check sees just those from reading the
    // state into an empty database.
    reported.clear();
    ObjectDB::instance()->clear();
    run(state, zaqUpdateWholeState);
    EXPECT_EQ(wholeState(), state);
    EXPECT_EQ(reported, Names()) << "no default is unusual";
}

TEST_F(DefinitionsTest, WhatOthersRelyOn) {
    const auto holds = [&](const char* category, const char* type) { return definitions.find(type)->isA(category); };
    for (const char* type : {"VIEW", "VIEWPORT MANAGER", "WIREFRAME", "LEGEND", "TEXT"})
        EXPECT_FALSE(holds("geometry", type)) << type;
    for (const char* type : {"VIEW", "COLOUR MAP", "WIREFRAME", "DOMAIN", "BOUNDARY", "REPORT", "INTERNAL CONTOUR"})
        EXPECT_FALSE(holds("deletable", type)) << type;
    for (const char* type :
         {"PLANE", "TEXT", "LEGEND", "CLIP PLANE", "CHART", "TABLE", "COMMENT", "USER SCALAR VARIABLE"})
        EXPECT_TRUE(holds("deletable", type)) << type;
    EXPECT_FALSE(holds("res-dependent", "DOMAIN"));
    EXPECT_TRUE(holds("res-dependent", "RES PARTICLE TRACK"));
    // The count is exact, so a type that gains or loses this category makes the test fail.
    EXPECT_EQ(core->getTypesByCategory("has-instance-transform").size(), 3u);

    const ParamMap animation = core->getParamsForObjectType("ANIMATION", 2);
    for (const char* name : {"Keyframe List", "Animation Filename", "Current Frame", "Playback Status"})
        EXPECT_TRUE(animation.contains(name)) << name;
    for (const char* name : {"Base Units", "VarMin", "HybridMax"})
        EXPECT_FALSE(core->getParamsForObjectType("SCALAR VARIABLE", 2).contains(name)) << name;
}
