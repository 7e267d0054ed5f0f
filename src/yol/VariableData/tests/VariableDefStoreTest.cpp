/*
 * Checks how the store splits and rebuilds names, names the components of vectors and finds base
 * units. All tests ask the store that instance() gives and change no names in it. Only the last
 * one alters shared state, the function for object units, and it takes that back at its end.
 */
#include "yol/Units/Quantity.h"
#include "yol/VariableData/VariableDefStoreBase.h"

#include <gtest/gtest.h>

using namespace yol;

TEST(VariableDefStore, SplitsNamesAndRebuildsThem) {
    struct Case {
        const char* name;
        const char* fluid;
        const char* material;
        const char* base;
        const char* suffix1;
        const char* suffix2;
        const char* component;
    };
    // Chosen for the borders between the parts: a letter on the base name, which leaves
    // `component` empty, against one on an operator; a fluid with and without a material; dots
    // that belong to a surface or line; and the empty name.
    const Case cases[] = {
        {"Pressure", "", "", "Pressure", "", "", ""},
        {"Water.Velocity u.Trnavg", "Water", "", "Velocity u", "Trnavg", "", ""},
        {"Water.Force Y.Trnsdv", "Water", "", "Force Y", "Trnsdv", "", ""},
        {"Pressure.Gradient X", "", "", "Pressure", "Gradient X", "", "X"},
        {"Gas.CO2.Mass Fraction.Trnavg.Gradient Z", "Gas", "CO2", "Mass Fraction", "Trnavg", "Gradient Z", "Z"},
        {"Pressure.Fourier Coefficient A0", "", "", "Pressure", "Fourier Coefficient A0", "", ""},
        {"Stress on S.1", "", "", "Stress on S.1", "", "", ""},
        {"Air.Pressure ACA on Line 1.2", "Air", "", "Pressure ACA on Line 1.2", "", "", ""},
        {"", "", "", "", "", "", ""},
    };
    VariableDefStoreBase& store = *VariableDefStoreBase::instance();
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        std::string fluid, material, base, suffix1, suffix2, component, more, text;
        store.splitVariableName(c.name, fluid, material, base, suffix1, suffix2, component, more, text);
        EXPECT_EQ(fluid, c.fluid);
        EXPECT_EQ(material, c.material);
        EXPECT_EQ(base, c.base);
        EXPECT_EQ(suffix1, c.suffix1);
        EXPECT_EQ(suffix2, c.suffix2);
        EXPECT_EQ(component, c.component);
        // Works for every case because none has more than two suffixes, and the letter of a
        // component is still on its suffix.
        EXPECT_EQ(store.makeVariableNameFromSplitComponents(fluid, material, base, suffix1, suffix2), c.name);
    }
}

TEST(VariableDefStore, NamesComponents) {
    VariableDefStoreBase& store = *VariableDefStoreBase::instance();
    EXPECT_EQ(store.getVarComponentName("Velocity", 0), "Velocity u");
    EXPECT_EQ(store.getVarComponentName("Water.Velocity.Trnavg", 2), "Water.Velocity w.Trnavg");
    EXPECT_EQ(store.getVarComponentName("Velocity in Stn Frame", 0), "Velocity in Stn Frame u");
    EXPECT_EQ(store.getVarComponentName("Force.Trnrms", 2), "Force Z.Trnrms");
    // The operator turns the letters from u, v, w to X, Y, Z, and the letter moves behind it.
    EXPECT_EQ(store.getVarComponentName("Velocity.Difference", 1), "Velocity.Difference Y");
    EXPECT_EQ(store.getVarComponentName("HeatFlux XYZ.Trnavg", 1), "HeatFlux Y.Trnavg") << "beside a number HeatFlux";
    EXPECT_EQ(store.getVarComponentName("Pressure.Gradient.Trnavg", 0), "Pressure.Gradient X.Trnavg");
}

TEST(VariableDefStore, KnowsUnits) {
    VariableDefStoreBase& store = *VariableDefStoreBase::instance();
    // Asks for the object while no function is installed, so the answer must come from the table.
    EXPECT_EQ(store.getBaseUnits("Water.Velocity u.Trnavg", true), "m s^-1");
    EXPECT_EQ(store.getBaseUnits("Pressure.Gradient X", false), "Pa m^-1");
    EXPECT_EQ(store.getBaseUnits("Normal X", false), "");
    EXPECT_EQ(store.getBaseUnits("Heat Flux on Blade", false), "W m^-2");

    // Writes "K" even when it returns false, so the check of "Density" also shows that a refused
    // answer doesn't leak into the result.
    VariableDefStoreBase::setObjectUnitsFunction([](const std::string& name, std::string& units) {
        units = "K";
        return name == "Pressure";
    });
    EXPECT_EQ(store.getBaseUnits("Pressure", true), "K");
    // The function would know this name, but must not be asked without `useObject`.
    EXPECT_EQ(store.getBaseUnits("Pressure", false), "Pa");
    EXPECT_EQ(store.getBaseUnits("Density", true), "kg m^-3");
    // The pointer outlives the test; left in place, it would answer "K" for "Pressure" in whatever
    // runs later in this process.
    VariableDefStoreBase::setObjectUnitsFunction(nullptr);
}
