/*
 * Runs whole sessions of commands on small result files that are written for each test, and checks
 * what the variables of results and users then show: units, ranges, values at places, warnings and
 * errors. A test loads a file through a writer function, defines objects as command text with run,
 * and reads them back with value, evaluate, scalar or exists. Errors and warnings gather in lists
 * of the fixture, so a test clears the warnings before the step whose messages it counts. With
 * several cases loaded, a place names its case, as in "@CASE:duct.Inlet".
 */
#include "Corvane/src/loading/tests/CellRow.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "io/samples/CgnsDuct.h"
#include "io/samples/HalfDuct.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQInterface.h"

using namespace yol;

namespace {

class VariableObjects : public EngineFixture {
  protected:
    static constexpr const char* duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    // A parameter is text that may have units behind its number. Quantity takes it apart, and the
    // units are dropped here, so tests that care for them compare "Base Units" separately.
    static double number(const std::string& path, const std::string& parameter) {
        return Quantity(value(path, parameter)).getVal();
    }
};

} // namespace

TEST_F(VariableObjects, DescribeTheResultsWithoutReadingValues) {
    load("duct.res", resultswriter::writeDuct);
    // The message is put together only if the check fails, so front() is not called on an empty
    // list.
    EXPECT_TRUE(errors.empty()) << errors.front();
    // Loading must leave the store empty: the units and ranges below are to be known before any
    // values have been put there.
    EXPECT_EQ(store.getNumVars(), 0u);
    const std::string pressure = "/SCALAR VARIABLE:Pressure";
    EXPECT_EQ(value(pressure, "Base Units"), "Pa");
    EXPECT_NEAR(number(pressure, "VarMin"), 100, 1e-4);
    EXPECT_NEAR(number(pressure, "VarMax"), 120, 1e-4);
    EXPECT_NEAR(number("/SCALAR VARIABLE:X", "VarMax"), 2, 1e-6);
    EXPECT_EQ(value("/SCALAR VARIABLE:Velocity u", "Variable"), "Velocity");
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Mass Flow"));

    // Asking for values is what gets them. A loop over no values would pass unseen, which is why
    // the size of the next list is asserted before it is indexed.
    for (const float u : scalar("Velocity u", duct))
        EXPECT_FLOAT_EQ(u, 2);
    const std::vector<float> x = scalar("X", duct);
    ASSERT_EQ(x.size(), 12u);
    EXPECT_FLOAT_EQ(x[2], 2);
}

TEST_F(VariableObjects, OfTheUserFollowTheirExpression) {
    load("duct.res", resultswriter::writeDuct);
    run("USER SCALAR VARIABLE:Double\n  Recipe = Expression\n  Expression = 2 * Pressure\n"
        "  Calculate Global Range = On\nEND\n");
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_EQ(value("/USER SCALAR VARIABLE:Double", "Base Units"), "Pa");
    EXPECT_NEAR(number("/USER SCALAR VARIABLE:Double", "VarMax"), 240, 1e-3);
    // Only the expression is given again. Recipe and global range stay as they were set, so the
    // maximum goes from 2 * 120 to 3 * 120 Pa.
    run("USER SCALAR VARIABLE:Double\n  Expression = 3 * Pressure\nEND\n");
    EXPECT_NEAR(number("/USER SCALAR VARIABLE:Double", "VarMax"), 360, 1e-3);
    // Without a global range the parameter has to be empty, rather than keep the 360 of the
    // expression before.
    run("USER SCALAR VARIABLE:Double\n  Expression = 3 * X\n  Calculate Global Range = Off\nEND\n");
    EXPECT_EQ(value("/USER SCALAR VARIABLE:Double", "VarMax"), "");
    // Pressure belongs to the loaded results, so a variable of the user can't take its name.
    EXPECT_THROW(run("USER SCALAR VARIABLE:Pressure\nEND\n"), data::error);
    EXPECT_THROW(run("USER SCALAR VARIABLE:Water.Area\nEND\n"), data::error);
}

TEST_F(VariableObjects, OfTheUserMayStandOnAHundredOthers) {
    load("duct.res", resultswriter::writeDuct);
    std::string text, below = "Pressure";
    // Step 0 is Pressure + 1 Pa, and each further step adds 1 Pa to the one below it. At the
    // inlet, where Pressure is 100 Pa, Step 119 is thus 100 + 120 = 220 Pa.
    for (int i = 0; i < 120; ++i) {
        const std::string name = "Step " + std::to_string(i);
        text +=
            "USER SCALAR VARIABLE:" + name + "\n  Recipe = Expression\n  Expression = " + below + " + 1 [Pa]\nEND\n";
        below = name;
    }
    run(text);
    // Only the topmost variable is asked for, so the whole chain has to be resolved in one go.
    EXPECT_NEAR(evaluate("areaAve(" + below + ")@Inlet"), 220, 1e-3);
}

// The isosurface still holds the values of one domain when it asks for the next: none may be computed again then.
TEST_F(VariableObjects, OfTheUserMayComeTogetherWithAnIsosurfaceOfTheirComponents) {
    load("half-duct.res", resultswriter::writeHalfDuct, "", 64); // Pressure = 100 + 10 x
    // Bent is 100 x + 10 x², so its slope along x is 100 + 20 x, which is 130 at x = 1.5: there
    // the isosurface must lie. Dividing by 1 [m] keeps the units of a pressure, as the
    // isosurface's value in Pa per metre needs.
    run("USER SCALAR VARIABLE:Bent\n  Expression = Pressure * X / 1 [m]\nEND\n"
        "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Bent\nEND\n"
        "ISOSURFACE:Bend\n  Variable = Slope X\n  Value = 130 [Pa m^-1]\nEND\n");
    EXPECT_TRUE(warnings.empty()) << warnings.front();
    EXPECT_NEAR(evaluate("areaAve(X)@Bend"), 1.5, 1e-4);
}

TEST_F(VariableObjects, OfTheUserShowTheComponentThatIsChosenNow) {
    load("half-duct.res", resultswriter::writeHalfDuct); // Velocity is (2, y, 0)
    // The plane is made once, before the variable, and stays while the component changes. Values
    // that it kept from an earlier round would show up in the next.
    run("PLANE:Cut\n  X = 0.5 [m]\nEND\n");
    // Components count from 1. Each round writes over the same variable, and since u is 2 and w is
    // 0, a stale component can't pass for the new one.
    for (const auto& [index, name] : {std::pair{"1", "Velocity u"}, {"2", "Velocity v"}, {"3", "Velocity w"}}) {
        run(std::string("USER SCALAR VARIABLE:Part\n  Recipe = Vector Component\n  Variable = Velocity\n"
                        "  Component Index = ") +
            index + "\nEND\n");
        EXPECT_NEAR(evaluate("areaAve(Part)@Cut"), evaluate("areaAve(" + std::string(name) + ")@Cut"), 1e-5);
    }
}

// Builds a chain of user variables, then changes its lowest link: what is computed must follow,
// and what is frozen must not.
TEST_F(VariableObjects, OfTheUserAreMadeOfEachOther) {
    load("duct.res", resultswriter::writeDuct, "", 64);
    // With a velocity of 2 m/s Speed is 4, and Swirl is (4, 3 x, 0), all in m/s. So Swirl Y
    // reaches 6 at the outlet, x = 2, and its slope along x is 3. The zero has units as well, so
    // that the three components agree.
    run("USER SCALAR VARIABLE:Speed\n  Expression = Velocity u * 2\nEND\n"
        "USER VECTOR VARIABLE:Swirl\n  X Expression = Speed\n  Y Expression = 3 [s^-1] * X\n"
        "  Z Expression = 0 [m s^-1]\nEND\n"
        "USER SCALAR VARIABLE:Part\n  Recipe = Vector Component\n  Variable = Swirl\n  Component Index = 1\nEND\n"
        "USER SCALAR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Swirl Y\nEND\n"
        "USER SCALAR VARIABLE:Before\n  Recipe = Frozen Copy\n  Variable to Copy = Swirl X\nEND\n");
    EXPECT_NEAR(evaluate("maxVal(Swirl Y)@Duct"), 6, 1e-5);
    EXPECT_NEAR(evaluate("areaAve(Swirl X)@Outlet"), 4, 1e-5);
    EXPECT_EQ(ExpressionEvaluator::evalSingleValue("areaAve(Part)@Outlet", "").getUnits(), "m s^-1");
    EXPECT_NEAR(evaluate("volumeAve(Slope X)@Duct"), 3, 0.05);
    // Speed is now 2 * 5 = 10. Swirl X refers to it and follows without being defined again, while
    // Before keeps the 4 from the moment of its copy.
    run("USER SCALAR VARIABLE:Speed\n  Expression = Velocity u * 5\nEND\n");
    EXPECT_NEAR(evaluate("areaAve(Swirl X)@Outlet"), 10, 1e-5);
    EXPECT_NEAR(evaluate("areaAve(Before)@Outlet"), 4, 1e-5);
    EXPECT_TRUE(errors.empty()) << errors.front();
    // Before comes back under the same name as a plain expression. It must give X at the outlet,
    // 2, and not the frozen 4. Deleting Slope takes its component variable Slope X along.
    run("> delete Before, Slope\nUSER SCALAR VARIABLE:Before\n  Expression = X\nEND\n");
    EXPECT_FALSE(exists("/USER SCALAR VARIABLE:Slope X"));
    EXPECT_NEAR(evaluate("areaAve(Before)@Outlet"), 2, 1e-5);
}

TEST_F(VariableObjects, FrozenCopiesOfExpressionsHaveValuesInElementsToo) {
    load("half-duct.res", resultswriter::writeHalfDuct);
    run("USER SCALAR VARIABLE:Twice\n  Expression = Pressure * 2\nEND\n"
        "USER SCALAR VARIABLE:Kept\n  Recipe = Frozen Copy\n  Variable to Copy = Twice\nEND\n");
    // The percent sign stands for the variable's name. One place is a volume, the other a
    // boundary, and the comparison is exact: the copy has to hold the very numbers that the
    // expression gives in both.
    for (const char* place : {"volumeAve(%)@Front", "areaAve(%)@Inlet"})
        EXPECT_EQ(evaluate(StringUtilities::replaceSubstring(place, "%", "Kept")),
                  evaluate(StringUtilities::replaceSubstring(place, "%", "Twice")));
}

TEST_F(VariableObjects, ExpressionsOfCellsAndGradientsHaveValuesInPartsOfADomain) {
    writeCgnsDuct(folder + "cells.cgns");
    run("> load filename=" + folder +
        "cells.cgns\n"
        "USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Pressure\nEND\n"
        "VOLUME:End\n  Option = Isovolume\n  Variable = X\n  Isovolume Intersection Mode = Above Value\n"
        "  Value 1 = 3.5 [m]\nEND\n");
    // The product joins a variable of the file with the component of a gradient that is itself a
    // user variable, and both are needed in just the part of the domain beyond x = 3.5 m.
    EXPECT_NEAR(evaluate("volumeAve(Cell Level * Slope X)@End"), 50, 1e-2);
}

// In the cell behind the outlet the mean of X is another one than on it.
TEST_F(VariableObjects, FrozenCopiesOfExpressionsHaveTheValuesThatBoundariesHave) {
    writeCgnsDuct(folder + "cells.cgns");
    run("> load filename=" + folder + "cells.cgns, timestep=10\n");
    const std::string variable = "USER SCALAR VARIABLE:", copy = "\n  Recipe = Frozen Copy\n  Variable to Copy = ";
    // Lever depends on the cell and the place, Push on the normal of a surface. Upper Half cuts
    // the outlet at y = 0.5 m, so the copies are also needed on a part of the boundary.
    run(variable + "Lever\n  Expression = Cell Number * X\nEND\n" + variable + "Kept" + copy + "Lever\nEND\n" +
        variable + "Push\n  Expression = Pressure * Normal X\nEND\n" + variable + "Old Push" + copy + "Push\nEND\n" +
        "ISO CLIP:Upper Half\n  Location List = Outlet\n  ISO CLIP LIMITER:L\n   Variable = Y\n   Value = 0.5 [m]\n"
        "  END\nEND\n");
    // The same numbers are expected after each step, on the whole outlet and on its clipped part;
    // the text says after which step a check failed.
    const auto expectKept = [](const char* when) {
        for (const std::string place : {"Outlet", "Upper Half"}) {
            EXPECT_NEAR(evaluate("areaAve(Kept)@" + place), 20, 1e-3) << place << when;
            EXPECT_NEAR(evaluate("areaAve(Old Push)@" + place), 140, 1e-3) << place << when;
        }
    };
    expectKept("at once");
    run("> load timestep=30\n");
    // Shows that the new timestep does change the source: Push goes to 141, so the 140 that is
    // expected of its copy next can't come from computing it again.
    EXPECT_NEAR(evaluate("areaAve(Push)@Outlet"), 141, 1e-3);
    expectKept("later");
    // The session is closed in between, so the copies have to come back from what the state holds.
    run("> savestate filename=" + folder + "kept.cst\n> close\n> readstate filename=" + folder +
        "kept.cst, mode=overwrite, load=true\n");
    expectKept("from a state");
    // Unlike Push, Lever is taken to be the same at both timesteps, so in the cells the copy can
    // be compared with its source directly, and exactly.
    EXPECT_EQ(evaluate("volumeAve(Kept)@Cells"), evaluate("volumeAve(Lever)@Cells"));
}

// Whoever compares texts sees no change where there is none.
TEST_F(VariableObjects, TruthsHaveOneTextHoweverTheyAreTyped) {
    load("duct.res", resultswriter::writeDuct);
    run("USER SCALAR VARIABLE:Kept\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    // The text that the program gives by itself is the measure for the typed ones below, once it
    // is known to be a truth value at all.
    const std::string before = value("/USER SCALAR VARIABLE:Kept", "Boundary Only");
    EXPECT_TRUE(StringUtilities::isBoolean(before)) << before;
    // Four spellings of the same truth. What is read back is the parameter's own word for it: Draw
    // Faces says "Off" whatever was typed, and Boundary Only says what it said at the start.
    for (const char* typed : {"Off", "false", "no", "0"}) {
        run("USER SCALAR VARIABLE:Kept\n  Boundary Only = " + std::string(typed) +
            "\nEND\nPLANE:P\n  Draw Faces = " + typed + "\nEND\n");
        EXPECT_EQ(value("/USER SCALAR VARIABLE:Kept", "Boundary Only"), before) << typed;
        EXPECT_EQ(value("/PLANE:P", "Draw Faces"), "Off") << typed;
    }
}

TEST_F(VariableObjects, TellWhatTheyAreWhateverWasTypedThere) {
    load("duct.res", resultswriter::writeDuct);
    // Each text begins with the name of a recipe and goes on with the parameter it needs, so that
    // it can be set behind "Recipe =". Both variables are pressures: one a copy, one computed.
    for (const char* recipe :
         {"Frozen Copy\n  Variable to Copy = Pressure", "Expression\n  Expression = Pressure * 2"}) {
        const std::string begin = std::string("USER SCALAR VARIABLE:Own\n  Recipe = ") + recipe;
        run(begin + "\nEND\n");
        // None of these three fits a pressure that has values throughout the domain. The text is
        // accepted without an error, but the parameters go on telling what follows from the
        // recipe.
        run("USER SCALAR VARIABLE:Own\n  Boundary Only = On\n  Quantity Type = Velocity\n  Base Units = m\nEND\n");
        EXPECT_EQ(value("/USER SCALAR VARIABLE:Own", "Boundary Only"), "False") << recipe;
        EXPECT_EQ(value("/USER SCALAR VARIABLE:Own", "Quantity Type"), "Pressure") << recipe;
        // The units are also asked for by way of a function, since a wrong "Base Units" could
        // reach results without being seen in the parameters.
        EXPECT_EQ(FunctionCalculator::instance()->evaluate("maxVal", "Outlet", "Own", "", "").getUnits(), "Pa")
            << recipe;
    }
}

TEST_F(VariableObjects, FrozenCopiesGoOnToOtherResultsOfTheSameMeshOnly) {
    // The last argument goes to the writer as the number of cells. Files written with the same
    // writer and number have the same mesh, and those are the ones to which the copy may go on.
    load("duct.res", resultswriter::writeDuct, "", 64);
    run("USER SCALAR VARIABLE:Before\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    const std::vector<float> before = scalar("Before", "/DATA READER/CASE:Case duct/DOMAIN:Duct");
    ASSERT_FALSE(before.empty());

    // Written without the 64, so its mesh is another one. The copy gives no values there, and says
    // so in exactly one warning.
    load("coarse.res", resultswriter::writeDuct);
    warnings.clear();
    EXPECT_TRUE(scalar("Before", "/DATA READER/CASE:Case coarse/DOMAIN:Duct").empty());
    EXPECT_EQ(warnings.size(), 1u) << "an average over other domains, too, would leave this one out";
    // The mesh is that of the first file again, so the copy is back with its old values, though it
    // had none for the case in between.
    load("again.res", resultswriter::writeDuct, "", 64);
    EXPECT_EQ(scalar("Before", "/DATA READER/CASE:Case again/DOMAIN:Duct"), before);
    EXPECT_NEAR(evaluate("areaAve(Pressure - Before)@Outlet"), 0, 1e-5);
    load("beside.res", resultswriter::writeDuct, ", multifile=append", 64);
    EXPECT_EQ(scalar("Before", "/DATA READER/CASE:Case beside/DOMAIN:Duct"), before);
    // Taking away a case on which the copy was used must not raise errors.
    run("> unload case=Case beside\n");
    EXPECT_TRUE(errors.empty()) << errors.front();

    // Pressure has one component, so a vector can't be a copy of it.
    EXPECT_THROW(run("USER VECTOR VARIABLE:Three\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n"),
                 Error);
    // Push needs normals, which surfaces have and the domain has not. The copy is made
    // nonetheless, with one warning, and gives no values for the domain.
    run("USER SCALAR VARIABLE:Push\n  Expression = Pressure * Normal X\nEND\n");
    warnings.clear();
    run("USER SCALAR VARIABLE:Old\n  Recipe = Frozen Copy\n  Variable to Copy = Push\nEND\n");
    EXPECT_EQ(warnings.size(), 1u) << "the domain knows nothing of its surfaces";
    EXPECT_TRUE(scalar("Old", "/DATA READER/CASE:Case again/DOMAIN:Duct").empty());
}

TEST_F(VariableObjects, FrozenCopiesKeepTheirValuesOnFacesInAFileOfAnotherName) {
    load("first.res", resultswriter::writeElementDuct, "", 1000);
    run("USER SCALAR VARIABLE:Old\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    // Another folder, but the same file name and content: the copy must go on without a warning,
    // and give exactly the values that Pressure has on the faces.
    std::filesystem::create_directory(folder + "moved");
    load("moved/first.res", resultswriter::writeElementDuct, "", 1000);
    warnings.clear();
    EXPECT_EQ(evaluate("areaAve(Old)@Inlet"), evaluate("areaAve(Pressure)@Inlet"));
    // Compared with an empty list, rather than by size, so that a failure prints the texts of the
    // warnings.
    EXPECT_EQ(warnings, Names());
    // Writes the same mesh and values, then adds a few words at the end, so that the file is no
    // longer the same although its results are. The stream is a temporary that closes at the end
    // of its statement, so the words are in the file before it is loaded.
    const auto writeOther = [](const std::string& path, int64_t cells) {
        const std::string failure = resultswriter::writeElementDuct(path, cells);
        std::ofstream(path, std::ios::app) << "another run";
        return failure;
    };
    load("next.res", writeOther, "", 1000);
    warnings.clear();
    // The copy is still used, as the mesh fits, but now the user has to be told: one warning names
    // the case and the variable.
    EXPECT_EQ(evaluate("areaAve(Old)@Inlet"), evaluate("areaAve(Pressure)@Inlet"));
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("also on 'Case next': 'Old'"), std::string::npos) << warnings[0];
    // Written without the added words, and put beside the case before it. The copy must have the
    // values on its faces too.
    load("third.res", resultswriter::writeElementDuct, ", multifile=append", 1000);
    EXPECT_EQ(evaluate("areaAve(Old)@CASE:third.Inlet"), evaluate("areaAve(Pressure)@CASE:third.Inlet"));
}

// Overwrites a row of cells with another under the same file name and checks whether an old copy
// may still be used on it. What counts is the numbering: values in cells need the order of the
// cells, values at nodes need that of the nodes.
TEST_F(VariableObjects, FrozenCopiesAreRefusedWhereTheNextFileNumbersOtherwise) {
    // A row that takes the place of the first one, and whether the copy made on the first still
    // fits it.
    struct Next {
        CellRow row;
        bool fits;
    };
    // All five rows are tried with values in cells and at nodes, and with the copy still in the
    // session or read from a state, which makes 20 rounds. Reversed cells do no harm to values at
    // nodes, hence the !isInCells. Reversed nodes are refused for both kinds, and a row that has
    // only grown to 12 is accepted.
    for (const bool isInCells : {true, false})
        for (const bool isFromState : {false, true})
            for (const auto& [row, fits] : {Next{{isInCells, false, false, 5}, true},
                                            {{isInCells, false, false, 5, 12}, true}, // has grown
                                            {{isInCells, true, false, 5}, !isInCells},
                                            {{isInCells, false, true, 5}, false},
                                            {{isInCells, true, true, 5}, false}}) {
                SCOPED_TRACE(testing::Message()
                             << isInCells << isFromState << row.hasCellsReversed << row.hasNodesReversed << row.length);
                // Each round begins with nothing loaded, so no copy is left over from the round
                // before.
                reader.clearAndReset();
                CellRow{isInCells}.write(folder + "row.cgns");
                run("> load filename=" + folder +
                    "row.cgns\nUSER SCALAR VARIABLE:Old\n  Recipe = Frozen Copy\n"
                    "  Variable to Copy = Temperature\nEND\n");
                // The session is emptied before the file is overwritten, so the copy that is
                // checked below can only be the one in the state.
                if (isFromState) {
                    run("> savestate filename=" + folder + "old.cst, mode=overwrite\n");
                    reader.clearAndReset();
                }
                row.write(folder + "row.cgns");
                run(isFromState ? "> readstate filename=" + folder + "old.cst, load=true\n"
                                : "> load filename=" + folder + "row.cgns, multifile=overwrite\n");
                warnings.clear();
                const std::vector<float> old = scalar("Old", "/DATA READER/CASE:Case row/DOMAIN:Row");
                // Either the copy has values and nothing is said, or it has none and there is
                // exactly one warning. Values in a wrong order must not come without notice.
                EXPECT_EQ(old.empty(), !fits);
                EXPECT_EQ(warnings.size(), fits ? 0u : 1u);
                // The next row's temperatures are 5 higher. If the copy had been taken anew from
                // the new file, the difference would be 0. The row that has grown is left out
                // here.
                if (fits && row.length == 10) {
                    EXPECT_NEAR(evaluate("maxVal(Temperature - Old)@Row"), 5, 1e-3);
                }
            }
}

// The body's mesh has no values, but its skin has those around it: also when the copy comes from a state.
TEST_F(VariableObjects, FrozenCopiesAreTheSameFromAState) {
    load("exchanger.res", resultswriter::writeExchanger, "", 100);
    run("USER SCALAR VARIABLE:Before\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    // Kept from before the state is written, as the numbers that it must give back.
    const double onSkin = evaluate("ave(Before)@Probe Skin"), inTube = evaluate("ave(Before)@Tube");
    // Stops here if the copy is wrong from the start, since the comparisons after reading the
    // state would then only show that it stayed wrong.
    ASSERT_NEAR(onSkin, evaluate("ave(Pressure)@Probe Skin"), 1e-3);
    run("USER SCALAR VARIABLE:Empty\n  Recipe = Frozen Copy\n  Variable to Copy = Normal X\nEND\n");
    // Takes the warnings out and leaves an empty list in one step, so that the check after the
    // state sees only what reading it has said.
    EXPECT_EQ(std::exchange(warnings, {}).size(), 1u);
    run("> savestate filename=" + folder + "all.cst\n");
    reader.clearAndReset();
    run("> readstate filename=" + folder + "all.cst, load=true\n");
    EXPECT_EQ(warnings, Names()) << "the user knows that it is empty";
    // Exact, since writing the values to a state and reading them again must not round them.
    EXPECT_EQ(evaluate("ave(Before)@Probe Skin"), onSkin);
    EXPECT_EQ(evaluate("ave(Before)@Tube"), inTube);
}

TEST_F(VariableObjects, FrozenCopiesHaveTheirUnitsAlsoAfterTheVariableWasSomethingElse) {
    load("duct.res", resultswriter::writeDuct);
    run("USER SCALAR VARIABLE:Old\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    // The expression is given each time, also with the recipe Frozen Copy, so the variable holds
    // both and only the recipe decides which of them counts.
    const auto setRecipe = [](const std::string& recipe) {
        run("USER SCALAR VARIABLE:Old\n  Expression = 2 * X\n  Recipe = " + recipe + "\nEND\n");
    };
    for (const bool isReopened : {false, true}) {
        if (isReopened) {
            // In the second round the state is saved while the variable is a copy that also has an
            // expression. Both must come back from it.
            run("> savestate filename=" + folder + "old.cst, mode=overwrite\n");
            run("> readstate filename=" + folder + "old.cst, mode=overwrite, load=true\n");
        }
        setRecipe("Expression");
        // At the outlet 2 * X is 4 m. The term with units is part of the check: a variable that
        // still counted as a pressure could not be subtracted from metres.
        EXPECT_NEAR(evaluate("ave(Old)@Outlet - 4 [m]"), 0, 1e-5);
        setRecipe("Frozen Copy");
        // The copy's values must have outlived the time as an expression. Adding 0 [Pa] asks for
        // the units of a pressure again, not the metres of the expression.
        EXPECT_NEAR(evaluate("ave(Old - Pressure)@Outlet + 0 [Pa]"), 0, 1e-5) << isReopened;
    }
}

TEST_F(VariableObjects, AnExpressionIsNoLongerWhereTheVariableHadItsValuesBefore) {
    load("duct.res", resultswriter::writeElementDuct, "", 1000);
    run("USER SCALAR VARIABLE:Old\n  Recipe = Frozen Copy\n  Variable to Copy = Radiation Heat Flux\nEND\n");
    // The error doesn't take Slope away: it is evaluated below without being defined again.
    EXPECT_THROW(run("USER SCALAR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Old\nEND\n"), Error);
    run("USER SCALAR VARIABLE:Old\n  Recipe = Expression\n  Expression = Pressure\nEND\n");
    // Old is now Pressure, which rises from 100 to 120 Pa over 2 m, so the slope is 10. It would
    // have no values here if Old were still taken to be where its copy was.
    EXPECT_NEAR(evaluate("volumeAve(Slope X)@Duct"), 10, 0.1);
}

TEST_F(VariableObjects, FrozenCopiesWithDamagedValuesAreRefused) {
    load("duct.res", resultswriter::writeDuct);
    // Gives the copied values as text, in the form that a state could hold: the variable, the
    // place, a word, then the numbers and data that each call puts at the end.
    const auto read = [](const std::string& values) {
        run("USER SCALAR VARIABLE:Old\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\n  Copied Values = "
            "Pressure, /DATA READER/CASE:Case duct/DOMAIN:Duct, All, " +
            values + "\nEND\n");
    };
    // Some of these lack a part, others have numbers or data that don't go together. Each has to
    // end in data::invalid.
    for (const char* damaged :
         {"0 0 1", "2 0 1 AAAAAA==", "3 0 1 AAAAAA==", "1 99 1 AAAAAA==", "1 0 77 AAAAAA==", "1 0"})
        EXPECT_THROW(read(damaged), data::invalid) << damaged;
    // The same form without data is valid, as a copy may be empty.
    read("1 0 1"); // none
    EXPECT_TRUE(exists("/USER SCALAR VARIABLE:Old"));
}

// "Boundary Values" chooses between the values that the solver has at walls, also for values that are read later.
TEST_F(VariableObjects, ShowTheChosenBoundaryValues) {
    load("duct.res", resultswriter::writeDuct, "", 64);
    const auto choose = [](const std::string& object, const char* kind) {
        run(object + "\n  Boundary Values = " + kind + "\nEND\n");
    };
    // At the walls the hybrid velocity is 0 and the conservative one 2. Choosing for the vector
    // leaves its component as it was, so the two differ here.
    choose("VECTOR VARIABLE:Velocity", "Hybrid");
    EXPECT_NEAR(evaluate("areaAve(Velocity)@Walls"), 0, 1e-5);
    EXPECT_NEAR(evaluate("areaAve(Velocity u)@Walls"), 2, 1e-5);
    // Now the other way round. Both have been read by now, so values held from the first choice
    // would show as exchanged numbers.
    choose("VECTOR VARIABLE:Velocity", "Conservative");
    choose("SCALAR VARIABLE:Velocity u", "Hybrid");
    EXPECT_NEAR(evaluate("areaAve(Velocity)@Walls"), 2, 1e-5);
    EXPECT_NEAR(evaluate("areaAve(Velocity u)@Walls"), 0, 1e-5);
}

TEST_F(VariableObjects, WhatIsWrittenToTheResultsIsNotUndoneInNameOnly) {
    load("duct.res", resultswriter::writeDuct);
    ZAQInterface& user = *ZAQInterface::instance();
    // Replaces Pressure with three times itself and writes that to the results, in one text that
    // the user could take back as a whole.
    user.runUserText("SCALAR VARIABLE:Pressure\n  Expression = 3 * Pressure\nEND\n> writevariable variable=Pressure\n");
    user.undo();
    // What is in the results stays there, so after undo the variable must go on saying that it is
    // replaced, and its value at the outlet is still 3 * 120 = 360 Pa.
    EXPECT_EQ(value("/SCALAR VARIABLE:Pressure", "Replaced with Expression"), "Yes");
    EXPECT_NEAR(evaluate("areaAve(Pressure)@Outlet"), 360, 1e-3);
}

// A location inside an expression is that of the case for which it is evaluated.
TEST_F(VariableObjects, OfTheUserBelongToEachCase) {
    load("other.res", resultswriter::writeDuct);
    // Triples the pressure of this case alone, before the second one is loaded, so that the two
    // can be told apart: 300 to 360 Pa here, 100 to 120 Pa in the duct.
    run("SCALAR VARIABLE:Pressure\n  Expression = 3 * Pressure\nEND\n> writevariable variable=Pressure\n");
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    run("USER SCALAR VARIABLE:Head\n  Expression = Pressure - areaAve(Pressure)@Inlet\n"
        "  Calculate Global Range = On\nEND\n");
    // Each case must subtract the mean of its own inlet: 120 - 100 = 20 and 360 - 300 = 60. With
    // the inlet of the wrong case the duct would give 120 - 300.
    EXPECT_NEAR(evaluate("maxVal(Head)@CASE:Case duct.Outlet"), 20, 1e-3);
    EXPECT_NEAR(evaluate("maxVal(Head)@CASE:Case other.Outlet"), 60, 1e-3);
    run("PLANE:Cut\n  Option = YZ Plane\n  X = 1 [m]\nEND\n"
        "PLANE:Sampled\n  Option = YZ Plane\n  X = 1 [m]\n  Plane Type = Sample\n  Plane Bound = Rectangular\nEND\n"
        "LINE:Across\n  Point 1 = 1 [m], 0.1 [m], 0.5 [m]\n  Point 2 = 1 [m], 0.9 [m], 0.5 [m]\n"
        "  Line Type = Sample\nEND\nPOINT:Probe\n  Point = 1 [m], 0.5 [m], 0.5 [m]\nEND\n");
    // These lie at x = 1 m, halfway along the duct, where the pressures are 110 and 330 Pa and the
    // heads thus 10 and 30. The formula is also given directly, as it must find the inlet of the
    // right case without a variable around it.
    for (const std::string location : {"Cut", "Sampled", "Across", "Probe"})
        for (const std::string expression : {"Head", "Pressure - areaAve(Pressure)@Inlet"}) {
            EXPECT_NEAR(evaluate("ave(" + expression + ")@CASE:duct." + location), 10, 1e-3) << expression << location;
            EXPECT_NEAR(evaluate("ave(" + expression + ")@CASE:other." + location), 30, 1e-3) << expression << location;
        }
    EXPECT_EQ(value("/CALCULATOR:CALCULATOR", "Case Name"), "no object");
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// An area of nothing is 0, but it has no mean. The machine alone has a temperature.
TEST_F(VariableObjects, PlacesThatHoldNothingHaveNoAreaInTheirCase) {
    load("machine.res", resultswriter::writeTurningAnnulus, "", 500);
    load("short.res", resultswriter::writeDuctVariant, ", multifile=append");
    load("duct.res", resultswriter::writeDuct, ", multifile=append"); // with up to 120 Pa
    // High lies above the duct's 120 Pa, so it is empty there, and Part, which is cut from it, is
    // too. Highest and Warm ask for values that are not reached, but Warm also needs a
    // temperature, which the duct lacks altogether.
    run("ISOSURFACE:High\n  Variable = Pressure\n  Value = 125 [Pa]\nEND\n"
        "VOLUME:Highest\n  Option = Isovolume\n  Variable = Pressure\n  Isovolume Intersection Mode = Above Value\n"
        "  Value 1 = 1 [GPa]\nEND\n"
        "ISO CLIP:Part\n  Location List = High\n  ISO CLIP LIMITER:Limit\n  Variable = Y\n  Value = 0.5 [m]\n  END\n"
        "END\nISOSURFACE:Warm\n  Variable = Temperature\n  Value = 1000000 [K]\nEND\n"
        "PLANE:Cut\n  X = 1.8 [m]\nEND\n"
        "POLYLINE:Rim\n  Option = Boundary Intersection\n  Boundary List = Outlet\n  Location = Warm\nEND\n");
    // Sums over nothing, such as area, volume, mass flow or an integral, are 0, while means and
    // maxima are UNDEFINED. Where the case lacks the variable that the place is made of, even the
    // area and the length are UNDEFINED: compare Warm in the machine and in the duct.
    const struct {
        const char* expression;
        double value;
    } cases[] = {{"area()@CASE:short.High", 1},
                 {"area()@CASE:duct.High", 0},
                 {"area()@CASE:short.Part", 0.5},
                 {"area()@CASE:duct.Part", 0},
                 {"massFlow()@CASE:duct.High", 0},
                 {"volume()@CASE:duct.Highest", 0},
                 {"areaInt(Pressure)@CASE:duct.High", 0},
                 {"areaAve(Pressure)@CASE:duct.High", UNDEFINED},
                 {"maxVal(Pressure)@CASE:duct.High", UNDEFINED},
                 {"area()@CASE:machine.Warm", 0},
                 {"area()@CASE:duct.Warm", UNDEFINED},
                 {"length()@CASE:duct.Rim", UNDEFINED}};
    for (const auto& [expression, value] : cases)
        EXPECT_NEAR(evaluate(expression), value, 1e-4) << expression;
    EXPECT_NEAR(evaluate("area()@High"), 0, 1e-4) << "of the active case, whatever the other has";
    // Without a case in the expression the active one counts, so the same text gives 1 after the
    // change.
    run("> load case=Case short\n");
    EXPECT_NEAR(evaluate("area()@High"), 1, 1e-4);
    EXPECT_NEAR(evaluate("area()@Cut"), 1, 1e-4) << "of the only case that reaches there";
}

// The pump shows timestep 3, the machine, which is active, timestep 9.
TEST_F(VariableObjects, OfTheUserTakeTimeAndSpeedOfTheirCase) {
    load("pump.res", resultswriter::writePump);
    load("machine.res", resultswriter::writeTurningAnnulus, ", multifile=append", 500);
    // Loading a case makes it the active one, so the machine comes last again.
    run("> load case=Case machine, timestep=9\n> load case=Case pump, timestep=3\n> load case=Case machine, "
        "timestep=9\n"
        "USER SCALAR VARIABLE:Now\n  Expression = Time\nEND\nUSER SCALAR VARIABLE:Step\n  Expression = 2 * "
        "atstep\nEND\n");
    const double ofPump = std::stod(value("/DATA READER/CASE:Case pump", "Current Timevalue")),
                 ofMachine = std::stod(value("/DATA READER/CASE:Case machine", "Current Timevalue"));
    // With equal times the checks could not tell whose time was used.
    ASSERT_NE(ofPump, ofMachine);
    // Takes what the pump should give at its present timestep. The machine's time is fixed, as it
    // stays at timestep 9.
    const auto check = [&](double time, double step) {
        // The last of these varies with the place in form though not in value, so the time also
        // has to be right where an expression is computed point by point. 0 * X / 1 [m s^-1] is in
        // seconds, as the sum needs.
        for (const char* expression : {"Time", "t", "Now", "Time + 0 * X / 1 [m s^-1]"}) {
            EXPECT_NEAR(evaluate(std::string("ave(") + expression + ")@CASE:pump."), time, 1e-6) << expression;
            EXPECT_NEAR(evaluate(std::string("ave(") + expression + ")@CASE:machine."), ofMachine, 1e-6) << expression;
        }
        for (const char* expression : {"2 * Current Time Step", "2 * sstep", "Step"})
            EXPECT_EQ(evaluate(std::string("ave(") + expression + ")@CASE:pump.Inlet"), step) << expression;
    };
    // The pump is at timestep 3, so twice its step is 6, although the active machine is at 9.
    check(ofPump, 6);
    // Without a place, the time is that of the active case.
    EXPECT_NEAR(evaluate("Time"), ofMachine, 1e-6);
    EXPECT_NEAR(evaluate("ave(omega)@CASE:machine."), 100, 1e-4);
    EXPECT_THROW(evaluate("ave(omega)@CASE:pump."), Error);

    // Moves the pump on and makes the machine active again. Now and Step are not defined again, so
    // values held from timestep 3 would show: twice the step has to be 10.
    run("> load case=Case pump, timestep=5\n> load case=Case machine, timestep=9\n");
    check(std::stod(value("/DATA READER/CASE:Case pump", "Current Timevalue")), 10);
}

TEST_F(VariableObjects, GoWithTheLastCaseThatHasThem) {
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump, ", multifile=append", 8);
    EXPECT_TRUE(exists("/VECTOR VARIABLE:Total Mesh Displacement"));
    // One needs just what the pump has, the other also Pressure, which the duct has too. Both must
    // outlive the pump, whereas the displacement and its component go with it.
    run("USER SCALAR VARIABLE:Shift\n  Expression = Total Mesh Displacement Z\nEND\n"
        "USER SCALAR VARIABLE:Mixed\n  Expression = Pressure * Total Mesh Displacement Z\nEND\n");
    run("> unload case=Case pump\n");
    EXPECT_FALSE(exists("/VECTOR VARIABLE:Total Mesh Displacement"));
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Total Mesh Displacement Z"));
    EXPECT_TRUE(exists("/USER SCALAR VARIABLE:Shift")) << "other results may have what it needs";
    EXPECT_TRUE(exists("/USER SCALAR VARIABLE:Mixed"));
    EXPECT_TRUE(exists("/VECTOR VARIABLE:Velocity.Curl"));
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Pressure"));
    // With the last case gone, even X goes, as no results are left that have it.
    run("> unload case=Case duct\n");
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Pressure"));
    EXPECT_FALSE(exists("/SCALAR VARIABLE:X"));
}

// The exchanger has temperatures of its own, the duct has none. There the formula gives what it gives alone.
TEST_F(VariableObjects, OfTheUserCountWhereResultsLackThem) {
    // A gradient, an expression and an isosurface, all made of the temperature, so that whatever
    // builds on the formula is checked along with it.
    const std::string madeOfIt = "USER VECTOR VARIABLE: Slope\n  Recipe = Gradient\n  Variable to Gradient = "
                                 "Temperature\nEND\nUSER SCALAR VARIABLE: Twice\n  Expression = 2 * Temperature\nEND\n"
                                 "ISOSURFACE: Warm\n  Variable = Temperature\n  Value = 1000 [K]\nEND\n";
    const Names places{"areaAve(Temperature)@CASE:duct.Inlet",   "massFlowAve(Temperature)@CASE:duct.Outlet",
                       "areaAve(Slope X)@CASE:duct.Walls",       "maxVal(Temperature)@CASE:duct.",
                       "volumeAve(Temperature^2)@CASE:duct.",    "areaInt(Twice)@CASE:duct.Walls",
                       "countTrue(Twice > 2000 [K])@CASE:duct.", "area()@CASE:duct.Warm"};
    const std::string ofExchanger = "areaAve(Temperature)@CASE:exchanger.Inlet";
    const auto define = [](const std::string& expression) {
        return "USER SCALAR VARIABLE: Temperature\n  Expression = " + expression + "\nEND\n";
    };
    // A constant, and a formula that varies with the place: at x = 0 it is 100 / 100 + 0 = 1 K, at
    // x = 2 it is 1.2 + 10 = 11.2 K. Both stay far below the 1000 K of the isosurface.
    for (const std::string expression : {"7 [K]", "Pressure / 100 [Pa K^-1] + 5 [K m^-1] * X"}) {
        load("duct.res", resultswriter::writeDuct);
        run(define(expression) + madeOfIt);
        // What the duct gives without other results beside it is the measure for each step that
        // follows, and is compared exactly.
        std::vector<double> alone;
        for (const std::string& place : places)
            alone.push_back(evaluate(place));
        const auto check = [&](const char* step) {
            for (size_t i = 0; i < places.size(); ++i)
                EXPECT_EQ(evaluate(places[i]), alone[i]) << places[i] << " " << step << ", " << expression;
        };
        warnings.clear();
        load("exchanger.res", resultswriter::writeExchanger, ", multifile=append");
        ASSERT_EQ(warnings.size(), 1u) << expression;
        EXPECT_TRUE(warnings[0].starts_with("These results have a variable 'Temperature' of their own: 'Case exch"))
            << warnings[0];
        check("beside");
        const double warm = evaluate(ofExchanger);
        EXPECT_GT(warm, 200);
        // Now that results have a temperature, it is found as their variable and no longer as the
        // user's. Its range must still include the duct, whose formula is colder than the
        // exchanger.
        const std::string lowest = value("/SCALAR VARIABLE:Temperature", "VarMin");
        EXPECT_NEAR(std::stod(lowest), evaluate("minVal(Temperature)@CASE:duct."), 1e-3) << "the range is that of both";

        // The case for which the formula counts goes away and comes back. The exchanger must not
        // notice, and the formula must still be there for the duct.
        run("> unload case=Case duct\n");
        EXPECT_EQ(evaluate(ofExchanger), warm);
        load("duct.res", resultswriter::writeDuct, ", multifile=append");
        check("after it was away");
        // Deletes the user's formula, not the exchanger's values: the duct is left with none, the
        // exchanger with what it had.
        run("> delete Temperature\n");
        EXPECT_EQ(evaluate(places[0]), UNDEFINED);
        EXPECT_EQ(evaluate(ofExchanger), warm);
        // Can be made although the exchanger has a temperature, since the duct has none. Where all
        // results have it, it is refused.
        run(define(expression));
        check("made beside");
        run("> unload case=Case exchanger\n");
        check("alone again");
        EXPECT_EQ(errors, Names());
        run("> close\n");
        warnings.clear();
    }
}

// Each formula is right for results with the other variable. The duct has neither.
TEST_F(VariableObjects, OfTheUserMayLeadToEachOther) {
    const auto define = [](const std::string& temperature) {
        return "USER SCALAR VARIABLE: Temperature\n  Expression = " + temperature + "\nEND\n";
    };
    load("duct.res", resultswriter::writeDuct);
    load("exchanger.res", resultswriter::writeExchanger, ", multifile=append");
    // Each of the two refers to the other. In the duct this has no end, so both are UNDEFINED
    // there; the exchanger has its own values for both and needs neither formula.
    run(define("Water.Density / 2 [kg m^-3 K^-1]") +
        "USER SCALAR VARIABLE: Water.Density\n  Expression = Temperature * 2 [kg m^-3 K^-1]\nEND\n");
    for (const char* name : {"Temperature", "Water.Density"})
        for (const char* function : {"areaAve", "massFlowAve"})
            EXPECT_EQ(evaluate(std::string(function) + "(" + name + ")@CASE:duct.Inlet"), UNDEFINED) << name;
    EXPECT_GT(evaluate("areaAve(Temperature)@CASE:exchanger.Inlet"), 200);
    // With one of them a plain value the circle is open, and the other follows: 7 * 2 = 14.
    run(define("7 [K]"));
    EXPECT_EQ(evaluate("areaAve(Water.Density)@CASE:duct.Inlet"), 14);
}

TEST_F(VariableObjects, OfTheUserMayHaveTheNameOfAComponentInOtherResults) {
    // Divided by its units, so that what is compared is a plain number.
    const std::string own = "areaAve(Velocity u)@CASE:exchanger.Inlet / 1 [m s^-1]";
    load("exchanger.res", resultswriter::writeExchanger);
    run("USER SCALAR VARIABLE: Velocity u\n  Expression = 7 [m s^-1]\nEND\n");
    EXPECT_EQ(evaluate(own), 7);
    warnings.clear();
    // The duct has Velocity as a vector, whose component has the very name of the user's variable.
    // It counts for the duct, where it is 2, while the exchanger goes on with the user's 7, also
    // after the duct has gone.
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    EXPECT_EQ(warnings.size(), 1u);
    EXPECT_EQ(evaluate(own), 7);
    EXPECT_NEAR(evaluate("areaAve(Velocity u)@CASE:duct.Inlet / 1 [m s^-1]"), 2, 1e-5);
    run("> unload case=Case duct\n");
    EXPECT_EQ(evaluate(own), 7);
}

// Functions count on them: "force_x" adds up 'Force X'.
TEST_F(VariableObjects, OfTheUserGiveWayToThoseOfTheSystem) {
    const auto measure = [] { return std::pair(evaluate("force_x()@Inlet"), evaluate("areaAve(Normal X)@Inlet")); };
    load("duct.res", resultswriter::writeDuct);
    const auto alone = measure();
    // The user's variables are made while no results are loaded, so nothing stands against their
    // names yet. The conflict arises only when the duct is loaded.
    run("> close\nUSER SCALAR VARIABLE: Force X\n  Expression = 7 [N]\nEND\n"
        "USER SCALAR VARIABLE: Normal X\n  Expression = 7\nEND\n");
    warnings.clear();
    load("duct.res", resultswriter::writeDuct);
    // Both must be exactly as without the user's variables: had the force been added up from the
    // user's 7 N, it would differ. Each of the two names brings one warning.
    EXPECT_EQ(measure(), alone);
    EXPECT_EQ(warnings.size(), 2u) << "those have values again without results";
}

// The program knows the distance from the axis of a machine, and the user that from the middle of his duct.
TEST_F(VariableObjects, OfTheUserCountWhereTheProgramHasNoneOfItsOwn) {
    const std::map<std::string, std::string> formulas = {
        {"Radius", "7 [m]"}, {"Velocity Axial", "7 [m s^-1]"}, {"Total Pressure in Stn Frame", "7 [Pa]"}};
    const auto evaluateAt = [](const std::string& name, const char* place) {
        return evaluate("areaAve(" + name + ")@CASE:" + place);
    };
    const auto loadDuct = [&](const char* mode) { load("duct.res", resultswriter::writeDuct, mode); };
    // The extra command comes after each loading of the machine, since the three names are checked
    // against variables that belong to this case.
    const auto loadMachine = [&](const char* mode) {
        load("machine.res", resultswriter::writePassage, mode);
        run("> turbo more_vars, case=Case machine\n");
    };
    const char* const added = ", multifile=append";
    loadMachine("");
    // The machine's own values, taken before the user has any formula, as the measure for all
    // later steps.
    std::map<std::string, double> ofMachine;
    for (const auto& [name, formula] : formulas)
        ofMachine[name] = evaluateAt(name, "machine.Rotor Outlet");
    const auto check = [&](const std::string& step) {
        for (const auto& [name, formula] : formulas) {
            EXPECT_EQ(evaluateAt(name, "duct.Outlet"), 7) << name << " " << step;
            EXPECT_EQ(evaluateAt(name, "machine.Rotor Outlet"), ofMachine[name]) << name << " " << step;
        }
    };
    std::string texts;
    for (const auto& [name, formula] : formulas)
        texts += "USER SCALAR VARIABLE: " + name + "\n  Expression = " + formula + "\nEND\n";
    // First order: both cases are there when the formulas are made. Further down the formulas come
    // first and the machine after them, which must lead to the same values.
    loadDuct(added);
    run(texts);
    check("made beside both");
    run("> savestate filename=" + folder + "a.cst\n> close\n> readstate filename=" + folder +
        "a.cst, mode=overwrite, load=true\n");
    check("from a state");
    run("> close\n");
    loadDuct("");
    run(texts);
    warnings.clear();
    loadMachine(added);
    check("before the machine");
    // Counts just the warnings about names, one for each formula, so others don't disturb. If the
    // text isn't found, find gives npos, which is not below the size.
    EXPECT_EQ(
        std::ranges::count_if(warnings, [](const auto& text) { return text.find(" of their own") < text.size(); }),
        std::ssize(formulas));
    run("> unload case=Case machine\n");
    for (const auto& [name, formula] : formulas)
        EXPECT_EQ(evaluateAt(name, "duct.Outlet"), 7) << name;
    EXPECT_EQ(errors, Names());
}

// What can't count beside them has no values, and comes back when they go. So it is with results of another file.
TEST_F(VariableObjects, OfTheUserStayWhileResultsHideThem) {
    // Three that can't stand in for the exchanger's temperature: one in metres, one a vector, and
    // one a frozen copy without units. The second string is what the name needs behind it to be
    // averaged, as a vector is asked for by component.
    const struct {
        std::string text, component;
    } kinds[] = {
        {"USER SCALAR VARIABLE: Temperature\n  Expression = 7 [m]\nEND\n", ""},
        {"USER VECTOR VARIABLE: Temperature\n  X Expression = 7\n  Y Expression = 8\n  Z Expression = 9\nEND\n", " X"},
        {"USER SCALAR VARIABLE: Seven\n  Expression = 7\nEND\nUSER SCALAR VARIABLE: Temperature\n  Recipe = "
         "Frozen Copy\n  Variable to Copy = Seven\nEND\n",
         ""}};
    // Each kind is tried with the exchanger beside the duct and in its place, as hiding must work,
    // and end, in both ways.
    for (const auto& [text, component] : kinds)
        for (const bool isAdded : {true, false}) {
            load("duct.res", resultswriter::writeDuct);
            run(text);
            const std::string own = "areaAve(Temperature" + component + ")@Inlet";
            EXPECT_NEAR(evaluate(own), 7, 1e-4) << text;
            warnings.clear();
            load("exchanger.res", resultswriter::writeExchanger,
                 isAdded ? ", multifile=append" : ", multifile=overwrite");
            ASSERT_EQ(warnings.size(), 1u) << text;
            EXPECT_TRUE(warnings[0].starts_with("These results have a variable 'Temperature' of their own")) << text;
            EXPECT_GT(evaluate("areaAve(Temperature)@CASE:exchanger.Inlet"), 200) << text;
            // Only if the exchanger was added is the duct still there to be asked. The user's
            // variable is hidden for it too.
            if (isAdded) {
                EXPECT_EQ(evaluate("areaAve(Temperature)@CASE:duct.Inlet"), UNDEFINED) << text;
            }
            // Takes the exchanger away by the way that matches how it came. The variable has to be
            // back after that without being defined again.
            if (isAdded)
                run("> unload case=Case exchanger\n");
            else
                load("duct.res", resultswriter::writeDuct, ", multifile=overwrite");
            EXPECT_NEAR(evaluate(own), 7, 1e-4) << text;
            EXPECT_EQ(errors, Names()) << text;
            run("> close\n");
            warnings.clear();
        }
}

// As files often tell no units. A plain number is no temperature, though, which may be shown in degrees.
TEST_F(VariableObjects, OfTheUserMayLackTheUnitsThatResultsTell) {
    const auto evaluateBeside = [](const std::string& name) {
        return evaluate("areaAve(" + name + ")@CASE:duct.Inlet");
    };
    load("duct.res", resultswriter::writeDuct);
    // Neither has units, so the two differ only in what the exchanger's variables of the same
    // names ask of them.
    run("USER SCALAR VARIABLE: Temperature\n  Expression = 7\nEND\n"
        "USER SCALAR VARIABLE: Water.Density\n  Expression = 998\nEND\n");
    load("exchanger.res", resultswriter::writeExchanger, ", multifile=append");
    EXPECT_EQ(evaluateBeside("Temperature"), UNDEFINED);
    EXPECT_EQ(evaluateBeside("Water.Density"), 998);
}

TEST_F(VariableObjects, OfTheUserAreInStatesOfResultsThatHideThem) {
    const std::string ofDuct = "areaAve(Temperature)@CASE:duct.Inlet";
    load("duct.res", resultswriter::writeDuct);
    run("USER SCALAR VARIABLE: Temperature\n  Expression = Pressure / 100 [Pa K^-1]\nEND\n");
    const double alone = evaluate(ofDuct);
    load("exchanger.res", resultswriter::writeExchanger, ", multifile=append");
    // The state is saved while only the exchanger is loaded, whose own temperature leaves the
    // formula without use. It must be in the state nevertheless, or the duct that is added
    // afterwards would have no temperature.
    run("> unload case=Case duct\n> savestate filename=" + folder + "a.cst\n> close\n> readstate filename=" + folder +
        "a.cst, mode=overwrite, load=true\n");
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    EXPECT_EQ(evaluate(ofDuct), alone);
    EXPECT_GT(evaluate("areaAve(Temperature)@CASE:exchanger.Inlet"), 200);
    EXPECT_EQ(errors, Names());
}

TEST_F(VariableObjects, OfTheUserCanNotBeMadeWhereAllResultsHaveThem) {
    load("exchanger.res", resultswriter::writeExchanger);
    // The exchanger is the only case and has a temperature, so the formula would count nowhere.
    EXPECT_THROW(run("USER SCALAR VARIABLE: Temperature\n  Expression = 7 [K]\nEND\n"), data::error);
    // The refusal must leave nothing behind that could take effect when other results are loaded.
    EXPECT_FALSE(exists("/USER SCALAR VARIABLE:Temperature"));
}
