/*
 * Checks that machines read from CGNS files behave like the same machines in the solver's own
 * results, and that odd files are understood or reported. Many tests load such results, have
 * MachineAsCgns write them again with other blocks, names, places or speeds, then load those files
 * and compare figures; others build small zones node by node. The open case is the source of a
 * rewrite, so the files are written before a load replaces it. Messages gather in `warnings`:
 * tests clear the expected ones after a load, so that later checks see new ones alone.
 */
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/CaseSettings.h"
#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/turbo/tests/MachineAsCgns.h"
#include "Corvane/src/turbo/tests/TurboFixture.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/Units/Quantity.h"

#include <filesystem>
#include <fstream>
#include <regex>

using namespace yol;

namespace {

// Turned about x, then about z, and shifted.
Triplet slant(const Triplet& p) {
    // The turns are by 0.5 and 1 radians. Lengths stay as they are, so the machine's figures must,
    // too. Its z axis becomes a line through (0.7, -0.4, 0.3) along about (0.40, -0.26, 0.88), so
    // taking x, y or z for the axis gives other radii.
    const double y = std::cos(0.5) * p.y() - std::sin(0.5) * p.z(), z = std::sin(0.5) * p.y() + std::cos(0.5) * p.z();
    return {static_cast<float>(std::cos(1) * p.x() - std::sin(1) * y + 0.7),
            static_cast<float>(std::sin(1) * p.x() + std::cos(1) * y - 0.4), static_cast<float>(z + 0.3)};
}

// "Rotor Hub" becomes "Hub", in each row; the file says nothing of periodic sides.
std::string shorten(const std::string& name) {
    // Without a space, rfind gives npos, and npos + 1 wraps to 0, so a name of one word stays
    // whole.
    return name.find("Periodic") != std::string::npos ? "" : name.substr(name.rfind(' ') + 1);
}

// The walls have no names that tell anything.
std::string number(const std::string& name) {
    // "Stator Hub" and "Rotor Hub" both become "Wall 1", so neither the kind nor the row can be
    // read from it. The ends of rows keep their last word, such as "Inlet".
    const std::map<std::string, std::string> walls = {{"Hub", "Wall 1"}, {"Shroud", "Wall 2"}, {"Blade", "Wall 3"}};
    const auto wall = walls.find(shorten(name));
    return wall == walls.end() ? shorten(name) : wall->second;
}

// Somebody has named the rotor's walls only.
std::string numberStator(const std::string& name) {
    // "Stator Hub" becomes "Wall 1" while "Rotor Hub" becomes "Hub": within one file, names settle
    // one row and shapes the other.
    return name.starts_with("Stator") ? number(name) : shorten(name);
}

// The last word, or none, tells what a wall is; of some only the shape does.
std::string nameAsInTrade(const std::string& name) {
    // Looked up by the full name, with the row in it. Several words point the wrong way: "Inner
    // Shroud" is a hub here, and "Hub Vane" is a blade. Other names are shortened.
    const std::map<std::string, std::string> walls = {
        {"Stator Hub", "Inner Shroud"},  {"Stator Shroud", "Vane Outer Platform"}, {"Stator Blade", "Hub Vane"},
        {"Rotor Hub", "Blade Platform"}, {"Rotor Shroud", "Blade Tip Shroud"},     {"Rotor Blade", "Blade Outer Side"}};
    const auto wall = walls.find(name);
    return wall == walls.end() ? shorten(name) : wall->second;
}

// Between two angles in degree about z, 1.2 m thick; i counts outwards.
cgnsNodes::Node makeSector(const char* name, double inside, double first, double last, const char* field) {
    using namespace cgnsNodes;
    // 13 nodes make 12 steps: the radius grows by 0.1 from node to node, and a sector from 40 to
    // 70 degrees has its nodes 2.5 degrees apart. z stays as the lattice gives it.
    constexpr int count = 13; // of the nodes on each side
    Nodes places = lattice(count, count, count);
    Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data);
    // Radius and angle are worked out before x and y are overwritten, since both lists hold the
    // indices of the lattice up to then.
    for (size_t i = 0; i < x.size(); ++i) {
        const double radius = inside + x[i] / 10, angle = (first + (last - first) * y[i] / (count - 1)) * pi / 180;
        x[i] = radius * std::cos(angle);
        y[i] = radius * std::sin(angle);
    }
    // The name of the second field sets flow apart from metal: the tests give "VelocityX" or
    // "VelocityZ" to what flows and "Conductivity" to what is solid.
    return with(zone(name, {count, count, count, count - 1, count - 1, count - 1, 0, 0, 0}, places),
                {solution("Flow", {array("Temperature", Reals(x.size(), 300)), array(field, Reals(x.size(), 1))})});
}

class CgnsMachines : public TurboFixture {
  protected:
    using Numbers = std::map<std::string, double>;

    // Evaluates in the state of the moment, so the surfaces and lines that an expression names
    // must exist already. The expression's text is the key by which expectAlike() finds the other
    // value.
    static Numbers measure(const std::vector<std::string>& expressions) {
        Numbers numbers;
        for (const std::string& expression : expressions)
            numbers[expression] = evaluate(expression);
        return numbers;
    }
    // Allows half a percent of the first map's value: 200 may come back as 199 to 201, while an
    // expected 0 leaves no room at all. The second map must hold each expression of the first, as
    // at() throws otherwise.
    static void expectAlike(const Numbers& own, const Numbers& other) {
        for (const auto& [expression, value] : own)
            EXPECT_NEAR(other.at(expression), value, 5e-3 * std::abs(value)) << expression;
    }
    // Both ends are tested: a wrong zero shifts them together, a wrong wrap moves one.
    static void expectTheta(const std::string& domain, double first, double last) { // in degrees
        EXPECT_NEAR(evaluate("minVal(Theta)@" + domain) * 180 / pi, first, 1e-3) << domain;
        EXPECT_NEAR(evaluate("maxVal(Theta)@" + domain) * 180 / pi, last, 1e-3) << domain;
    }
    void loadFile(const std::string& name) {
        // Warnings are dropped after the initialization, so tests that check the messages of
        // either command run these commands themselves.
        run("> load filename=" + folder + name + "\n> turbo init\n");
        warnings.clear(); // of units that the file leaves out
    }
    // The lines of a macro, with the user's inputs in place.
    static void runMacro(const std::string& file, const std::map<std::string, std::string>& inputs) {
        std::ifstream stream(std::string(LUMORA_TEST_DATA "/../../../../../data/macros/") + file);
        std::string lines;
        // Lines with "#@zaq " hold objects and settings; those with "#@zaq >" are actions and are
        // left out, like the rest of the macro. substr(6) cuts off the mark with its space.
        for (std::string line; std::getline(stream, line);)
            if (line.starts_with("#@zaq ") && !line.starts_with("#@zaq >"))
                lines += line.substr(6) + "\n";
        // A placeholder such as ${Machine Axis} is replaced as text, so an input may be a number
        // with a unit, a name or a whole expression.
        for (const auto& [name, value] : inputs)
            lines = StringUtilities::replaceSubstring(lines, "${" + name + "}", value);
        // A file that can't be opened yields no lines, which is caught here before an empty text
        // is run.
        ASSERT_NE(lines, "");
        run(lines);
    }
};

} // namespace

TEST_F(CgnsMachines, GiveTheNumbersOfTheSolversOwn) {
    const std::vector<std::string> expressions = {"area()@At Span",
                                                  "areaAve(Streamwise Location)@At Span",
                                                  "areaAve(M Prime)@At Span",
                                                  "areaAve(BA Streamwise Location)@At Span",
                                                  "areaAve(Span Normalized)@Across",
                                                  "ave(Temperature ACA on Chart Line)@Chart Line",
                                                  "ave(Velocity Axial ACA on Chart Line)@Chart Line",
                                                  "ave(Velocity Axial LCA on Chart Line)@Chart Line",
                                                  "count()@Along Flow",
                                                  "maxVal(Velocity Axial MCA on Along Flow)@Along Flow"};
    // Surfaces and lines are made anew for each file, by the same words. A streamwise location of
    // 1.5 is half way through the second row, as the first runs from 0 to 1 and the second from 1
    // to 2.
    const auto setUp = [] {
        run("> turbo more_vars\n");
        make("TURBO SURFACE:At Span", "Span = 0.9");
        make("TURBO SURFACE:Across", "Option = Constant Streamwise Location; Streamwise Location = 1.5");
        make("TURBO LINE:Chart Line",
             "Option = Hub to Shroud; Streamwise Location = 0.5; Maximum Number of Sampling Points = 1000");
        make("TURBO LINE:Along Flow", "Option = Inlet to Outlet; Span = 0.5");
    };
    const std::string removal = "> delete /TURBO SURFACE:At Span, /TURBO SURFACE:Across, /TURBO LINE:Chart Line, "
                                "/TURBO LINE:Along Flow\n";
    using Element = MachineAsCgns::Element;
    // Each tells whether an element goes into block A of its domain or into B; the first puts all
    // into B. sin(20 * angle) changes its sign every 9 degrees, so sectors alternate between the
    // blocks. The others cut at 0.2 from the plane z = 0 and at a radius of 1.2.
    const std::map<std::string, std::function<bool(const Element&)>> cuts = {
        {"one block", [](const Element&) { return false; }},
        {"side by side", [](const Element& e) { return std::sin(20 * std::atan2(e.centre.y(), e.centre.x())) > 0; }},
        {"behind each other", [](const Element& e) { return std::abs(e.centre.z()) > 0.2; }},
        {"from hub to shroud", [](const Element& e) { return std::hypot(e.centre.x(), e.centre.y()) > 1.2; }}};
    for (const bool isRing : {false, true}) {
        loadMachine(isRing ? "stage" : "passage", isRing ? resultswriter::writeStage : resultswriter::writePassage,
                    isRing ? 20000 : 4000);
        run("> turbo init\n");
        setUp();
        const Numbers own = measure(expressions);
        run(removal);
        MachineAsCgns machine;
        // In radians per second, about 954.93 rpm. A turning rotor also lets the file tell its
        // axis, which a slanted passage couldn't do by its walls.
        machine.speeds = {{"Rotor", 100}};
        for (const auto& [name, isOther] : cuts) {
            machine.blockOf = [&isOther = isOther](const Element& e) { return e.domain + (isOther(e) ? " A" : " B"); };
            // The single block has its axis moved to x by swapping coordinates in a circle, the
            // others lie aslant. Each cut also has its own way of naming walls, so one round tests
            // names, place and blocks together.
            machine.place = name == "one block" ? [](const Triplet& p) { return Triplet(p.z(), p.x(), p.y()); } : slant;
            machine.nameOf = name == "one block"           ? number
                             : name == "side by side"      ? numberStator
                             : name == "behind each other" ? nameAsInTrade
                                                           : shorten;
            machine.write(folder + name + ".cgns", caseName);
        }
        for (const auto& [name, isOther] : cuts) {
            SCOPED_TRACE(caseName + ", " + name);
            loadFile(name + ".cgns");
            // The first domain's row must hold all blocks that were cut from it: one for the uncut
            // machine, otherwise A and B. If the halves weren't joined, spans and locations would
            // be counted in each for itself.
            const Names halves = IQHCorvane::splitArguments(IQHCorvane().answerQuery(
                "domains of blade row, " + ObjectDB::instance()->getAllObjectsByType("DOMAIN")[0]->getPath()));
            EXPECT_EQ(halves.size(), name == "one block" ? 1u : 2u);
            setUp();
            expectAlike(own, measure(expressions));
            run(removal);
        }
    }
}

TEST_F(CgnsMachines, HaveTheFiguresOfTheirMacros) {
    // The keys are the macros' placeholders, the values what a user would type. Speed, density and
    // the ratio of heat capacities are given as variables, so that they follow each file that is
    // loaded.
    std::map<std::string, std::string> inputs = {{"Rotation Speed", "Angular Velocity"},
                                                 {"Inlet Passages", "12"},
                                                 {"Rotor Passages", "12"},
                                                 {"Total Pressure", "Total Pressure in Stn Frame"},
                                                 {"Total Temperature", "Total Temperature in Stn Frame"},
                                                 {"Ratio of Specific Heats", "Ratio of Specific Heats of Case"},
                                                 {"Liquid Density", "Density"}};
    inputs.insert({{"Number of Passages", "12"}, {"Machine Axis", "z"}, {"Reference Pressure", "Reference Pressure"}});
    const std::tuple<const char*, std::string (*)(const std::string&, int64_t), const char*, const char*> runs[] = {
        {"pump", resultswriter::writePumpAnnulus, "pumpPerformTurbo.cse", "Turbo Pump Efficiency"},
        {"compressor", resultswriter::writeCompressorAnnulus, "compressorPerformTurbo.cse",
         "Turbo Compressor Isentropic Efficiency"},
        {"any pump", resultswriter::writePumpAnnulus, "pumpPerform.cse", "Pump Efficiency"},
        {"any compressor", resultswriter::writeCompressorAnnulus, "compressorPerform.cse",
         "Compressor Isentropic Efficiency"}};
    for (const auto& [name, write, macro, figure] : runs) {
        SCOPED_TRACE(name);
        loadMachine(name, write);
        run("> turbo init\n");
        inputs.insert_or_assign("Inlet Region", "Stator Inlet");
        inputs.insert_or_assign("Outlet Region", "Rotor Outlet");
        inputs.insert_or_assign("Rotor Blades", "Rotor Blade");
        runMacro(macro, inputs);
        // Makes the names of torque and power from that of the efficiency. The optional group
        // takes "Isentropic " along: "Turbo Compressor Isentropic Efficiency" becomes "Turbo
        // Compressor Torque".
        const std::regex efficiency("(Isentropic )?Efficiency");
        const std::string torque = std::regex_replace(figure, efficiency, "Torque"),
                          power = std::regex_replace(figure, efficiency, "Shaft Power");
        const Numbers own = measure({figure, torque, power});
        MachineAsCgns machine;
        machine.place = slant;
        for (const double speed : {100, 200}) {
            machine.speeds = {{"Rotor", speed}};
            machine.write(folder + "at " + std::to_string(int(speed)) + ".cgns", caseName);
        }
        loadFile("at 100.cgns");
        runMacro(macro, inputs);
        expectAlike(own, measure({figure, torque, power}));
        loadFile("at 200.cgns"); // in the place of the others: the macro isn't run again
        // Both files have the same fields and so the same torque; power, as torque times speed,
        // doubles from 100 to 200. This shows that the macro's expressions take the speed from the
        // file that is open and not from the one they were made with.
        EXPECT_NEAR(evaluate(power) / own.at(power), 2, 0.01);
    }
}

// One design after the other, in which the walls have names or none, and one block may hold discs only.
TEST_F(CgnsMachines, FollowAnImpellerWhateverItsWallsAreCalled) {
    const std::vector<std::string> expressions = {"area()@At Span", "areaAve(M Prime)@At Span"};
    const auto measureSpan = [&] {
        make("TURBO SURFACE:At Span", "Span = 0.9");
        Numbers numbers = measure(expressions);
        run("> delete /TURBO SURFACE:At Span\n");
        return numbers;
    };
    loadMachine("impeller", resultswriter::writeImpeller);
    run("> turbo init\n");
    const Numbers own = measureSpan();
    MachineAsCgns machine;
    std::vector<std::string> files;
    // Gives four files: the impeller is cut at a radius of 0.5, then of 1, each time first with
    // named walls and then with numbered ones. Number 0 is the inner cut with names, number 3 the
    // outer one without.
    for (const double end : {0.5, 1.0})
        for (const bool hasNames : {true, false}) {
            machine.blockOf = [end](const MachineAsCgns::Element& e) {
                return std::hypot(e.centre.x(), e.centre.y()) > end ? "Behind" : "Front";
            };
            machine.nameOf = [hasNames](const std::string& name) -> std::string {
                if (name == "Entry" || name == "Exit")
                    return name == "Entry" ? "Inlet" : "Outlet";
                return name.starts_with("Gap") ? "" : hasNames ? shorten(name) : number(name);
            };
            machine.isOwnName = !hasNames;
            files.push_back("impeller " + std::to_string(files.size()) + ".cgns");
            machine.write(folder + files.back(), caseName);
        }
    // Each file replaces the last without closing it, so hub and shroud of one design must not
    // stick to the next, whose walls may be called otherwise.
    for (const std::string& file : files) {
        SCOPED_TRACE(file);
        loadFile(file);
        expectAlike(own, measureSpan());
    }
}

// A volute or a duct beside the rotor is no fault, unless the user takes it for a row.
TEST_F(CgnsMachines, MayHaveMoreThanBladeRows) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    MachineAsCgns machine;
    machine.speeds = {{"Rotor", 100}};
    machine.nameOf = [](const std::string& name) { return name.starts_with("Stator") ? "" : shorten(name); };
    machine.write(folder + "duct and rotor.cgns", caseName);
    run("> load filename=" + folder + "duct and rotor.cgns\n");
    warnings.clear();
    // When the whole machine is asked for, a domain that is no row brings a warning and not an
    // error. The rotor is then the only row, so its streamwise location ends at 1 instead of 2.
    run("> turbo init\n");
    EXPECT_EQ(errors, Names());
    EXPECT_TRUE(wasTold("'Stator' has no hub or no shroud"));
    EXPECT_EQ(evaluate("maxVal(Streamwise Location)@Rotor"), 1);
    run("> turbo init=Stator\n");
    EXPECT_TRUE(wasTold("Domain 'Stator' can't be initialized"));
    cgnsNodes::writeFile(folder + "duct.cgns",
                         {cgnsNodes::base("Base", 3, {makeSector("Duct", 1.5, 40, 70, "VelocityZ")})});
    run("> load filename=" + folder + "duct.cgns\n");
    errors.clear();
    run("> turbo init\n");
    EXPECT_EQ(errors, Names());
    EXPECT_TRUE(wasTold("'Duct' has no hub or no shroud"));
    // No row is left in this file, and yet the domain has its radius: cylindrical coordinates
    // don't depend on a hub and shroud. The sector begins at 1.5.
    EXPECT_NEAR(evaluate("minVal(Radius)@Duct"), 1.5, 1e-5);
}

// Air that enters through a hole or a gap in a wall has its own pressure and reaches beyond hub and shroud.
TEST_F(CgnsMachines, AreWithoutTheAirBehindTheirWalls) {
    struct Place { // of a cell in the passage, each from 0 to 1
        double along, around, up;

        bool isIn(const Place& low, const Place& high) const {
            return along > low.along && along < high.along && around > low.around && around < high.around &&
                   up > low.up && up < high.up;
        }
    };
    // The blade fills the middle half of the length and 0.4 of the width. With endOfBlade it stops
    // at three quarters of the height, which leaves a gap below the shroud.
    const Place blade{0.25, 0.3, 0}, endOfBlade{0.75, 0.7, 0.75};
    // The air fills a slot in the rear half of the blade, over its full height. Metal encloses it
    // on both sides and in front, so it meets the gas at the edge alone, at 0.75 along. The rest
    // of the blade returns "", which leaves the element out of the file.
    const auto slotInEdge = [=](const Place& p) {
        const bool isInside = p.isIn({0.5, 0.4, 0}, {0.75, 0.6, 1});
        return isInside ? "Air" : p.isIn(blade, {0.75, 0.7, 1}) ? "" : "Gas";
    };
    // The middle follows from where the gas ends. The annulus has radii from 1 to 2; below a
    // plenum the gas stops at 5/3, and (1 + 5/3) / 2 is 4/3. Above the well it begins at 11/9,
    // which gives 29/18. Where the gas takes the full height, it is 1.5.
    const struct {
        const char* name;
        std::function<std::string(const Place&)> blockOf;
        double middle; // radius between hub and shroud
        bool isOneRow;
        bool hasInletInHub = false; // the air
        const char* told = "'Air' opens into the flow path through holes or gaps";
    } machines[] = {
        {"plenum in two blocks",
         [](const Place& p) {
             // Between 0.67 and 0.78 of the height there is the hole and otherwise metal; above
             // that the plenum begins. It is cut at 0.7 of the width, so "More Air" doesn't touch
             // the gas and must be recognized through "Air".
             const bool isHole = p.isIn({0.5, 0.4, 0.6}, {0.6, 0.6, 1});
             return p.up < 0.67                                       ? "Gas"
                    : isHole || p.isIn({0.2, 0, 0.78}, {0.8, 0.7, 1}) ? "Air"
                    : p.isIn({0.2, 0, 0.78}, {0.8, 1, 1})             ? "More Air"
                                                                      : "";
         },
         4 / 3., false, false, "'Air', 'More Air' open into the flow path through holes or gaps"},
        {"plenum",
         [](const Place& p) {
             const bool isHole = p.isIn({0.5, 0.4, 0.6}, {0.6, 0.6, 1});
             return p.up < 0.67 ? "Gas" : isHole || p.isIn({0.2, 0, 0.78}, {0.8, 1, 1}) ? "Air" : "";
         },
         4 / 3., false},
        {"well",
         [](const Place& p) {
             // The gap spans the whole width, so the gas has one piece of hub before it and
             // another behind it. Both lie at 2/9 of the height, while the bottom of the cavity is
             // the hub of the annulus.
             const bool isGap = p.isIn({0.5, 0, 0}, {0.6, 1, 0.3});
             return p.up > 0.22 ? "Gas" : isGap || p.isIn({0.2, 0, 0}, {0.8, 1, 0.11}) ? "Air" : "";
         },
         29 / 18., false},
        {"cooled blade",
         [=](const Place& p) {
             const bool isHole = p.isIn({0.5, 0.3, 0.3}, {0.6, 0.6, 0.4});
             const bool isInside = isHole || p.isIn({0.3, 0.4, 0}, {0.7, 0.6, 0.7});
             return isInside ? "Air" : p.isIn(blade, {0.75, 0.7, 1}) ? "" : "Gas";
         },
         1.5, false},
        {"slot in a blunt edge", slotInEdge, 1.5, false},
        {"slot with an inlet", slotInEdge, 1.5, false, true},
        {"hole flush with the hub",
         [=](const Place& p) {
             // This hole starts at the hub itself, so the air touches the hub of the row and could
             // pass for a part of the passage.
             const bool isInside = p.isIn({0.5, 0.3, 0}, {0.6, 0.6, 0.25});
             return isInside ? "Air" : p.isIn(blade, {0.75, 0.7, 1}) ? "" : "Gas";
         },
         1.5, false},
        {"between blunt blades",
         [=](const Place& p) {
             // From here on "Air" is a part of the flow path, whatever its name says, and shares a
             // row with the gas: behind the blades, over their tips or as the second half of the
             // passage.
             return p.along > 0.75 ? "Air" : p.along > 0.25 && !p.isIn({0, 0.3, 0}, {1, 0.7, 1}) ? "" : "Gas";
         },
         1.5, true},
        {"gap over the tip",
         [=](const Place& p) {
             return p.isIn(blade, endOfBlade) ? "" : p.isIn(blade, {0.75, 0.7, 1}) ? "Air" : "Gas";
         },
         1.5, true},
        {"layer over the tip",
         [=](const Place& p) { return p.isIn(blade, endOfBlade) ? ""
                                      : p.up > 0.75             ? "Air"
                                                                : "Gas"; }, 1.5, true},
        {"wake", [](const Place& p) { return p.along < 0.5 ? "Gas" : "Air"; }, 1.5, true}};
    loadMachine("annulus", resultswriter::writeAnnulus);
    MachineAsCgns machine;
    machine.speeds = {{"Rotor", 100}};
    for (const auto& [name, blockOf, middle, isOneRow, hasInletInHub, told] : machines) {
        // blockOf leaves its answer here for nameOf, which gets the boundary's name alone. This
        // relies on write() asking for the block of an element before it names the boundaries
        // there.
        std::string block; // whose boundaries are named next
        machine.blockOf = [&, &blockOf = blockOf](const MachineAsCgns::Element& e) {
            const Triplet& at = e.centre;
            // The stator reaches from z = -1 to 0, over 30 degrees and from radius 1 to 2. An
            // element at z = -0.5, 15 degrees and radius 1.5 is at 0.5 in all three.
            const Place place{at.z() + 1, std::atan2(at.y(), at.x()) / (pi / 6), std::hypot(at.x(), at.y()) - 1};
            return block = e.domain == "Rotor" ? e.domain : blockOf(place);
        };
        machine.nameOf = [&, isFed = hasInletInHub](const std::string& boundary) {
            return isFed && block == "Air" && boundary == "Stator Hub" ? "Air Inlet" : number(boundary);
        };
        machine.write(folder + name + ".cgns", caseName);
    }
    for (const auto& [name, blockOf, middle, isOneRow, hasInletInHub, told] : machines) {
        SCOPED_TRACE(name);
        run("> load filename=" + folder + name + ".cgns\n");
        warnings.clear(); // of units that the file leaves out
        run("> turbo init\n");
        EXPECT_TRUE(isOneRow || wasTold(told));
        // The row of the gas has two domains where the air belongs to it, otherwise the gas alone.
        // Half way up, the surface must have a constant radius between the walls of the gas: a
        // plenum counted as part of the passage would push it outwards.
        const std::string gas = std::string("/DATA READER/CASE:Case ") + name + "/DOMAIN:Gas";
        EXPECT_EQ(IQHCorvane::splitArguments(IQHCorvane().answerQuery("domains of blade row, " + gas)).size(),
                  isOneRow ? 2u : 1u);
        make("TURBO SURFACE:At Span", "Span = 0.5; Turbo Domain List = Gas");
        EXPECT_NEAR(evaluate("minVal(Radius)@At Span"), middle, 0.01);
        EXPECT_NEAR(evaluate("maxVal(Radius)@At Span"), middle, 0.01);
        // Air outside of the row still has a radius about the same axis.
        expectEqual("Air", "Radius", "sqrt(X^2 + Y^2)", 1e-5);
        run("> delete /TURBO SURFACE:At Span\n");
    }
    caseName = "Case wake";
    // The last file is still open. Gas and air share the row there, and the gas ends half way
    // along it. Once the air is ignored, the gas is the whole row and reaches 1; with the setting
    // taken back, the air must return.
    EXPECT_NEAR(evaluate("maxVal(Streamwise Location)@Gas"), 0.5, 0.01);
    setDomain("Air", "Components to Ignore = Air");
    EXPECT_EQ(evaluate("maxVal(Streamwise Location)@Gas"), 1);
    setDomain("Air", "Components to Ignore = ");
    EXPECT_NEAR(evaluate("maxVal(Streamwise Location)@Gas"), 0.5, 0.01);
}

// Metal round the flow has walls inside and outside, too. Without any flow, these are those of the machine.
TEST_F(CgnsMachines, AreMadeOfMetalOnlyWhereNothingFlows) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    const std::map<std::string, std::set<std::string>> files = {
        {"flow", {}}, {"casing", {"Stator"}}, {"metal", {"Rotor", "Stator"}}};
    MachineAsCgns machine;
    machine.speeds = {{"Rotor", 100}};
    machine.nameOf = number;
    machine.isOwnName = true;
    for (const auto& [name, solids] : files) {
        machine.solids = solids;
        machine.write(folder + name + ".cgns", caseName);
    }
    const double shroud = evaluate("maxVal(sqrt(X^2 + Y^2))@Stator");
    for (const auto& [name, solids] : files) {
        SCOPED_TRACE(name);
        run("> load filename=" + folder + name + ".cgns\n");
        warnings.clear();
        run("> turbo init\n");
        // The rotor's locations start at 1 behind a stator and at 0 when it is the only row. A
        // casing of metal isn't counted, so the rotor moves to 0. With nothing but metal in the
        // file, both domains are rows again.
        EXPECT_EQ(evaluate("minVal(Streamwise Location)@Rotor"), name == "casing" ? 0 : 1);
        EXPECT_NEAR(evaluate("maxVal(Radius)@Stator"), shroud, 1e-5);
        if (name != "casing")
            continue;
        EXPECT_TRUE(wasTold("'Stator' is solid"));
        // The walls of a solid aren't guessed, even when the user names the domain. With its
        // regions given it becomes a row, and the rotor starts at 1 again.
        run("> turbo init=Stator\n");
        EXPECT_TRUE(wasTold("choose its hub and shroud first"));
        caseName = "Case casing";
        setDomain("Stator", "Hub Region = Stator Wall 1; Shroud Region = Stator Wall 2");
        run("> turbo init=Stator\n");
        EXPECT_EQ(evaluate("minVal(Streamwise Location)@Rotor"), 1) << "as the user insists";
    }
}

// Where no domain turns, the file tells nothing of any; else it tells something of each. And what is metal now may have
// been a row with such walls in the results before.
TEST_F(CgnsMachines, LeaveMetalOutWhateverItsWallsAreCalled) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    MachineAsCgns machine;
    machine.speeds = {{"Rotor", 100}};
    // Metal and flow have walls of the same names and like shapes, so the material alone can tell
    // them apart.
    machine.nameOf = [](const std::string& name) {
        const std::string wall = shorten(name);
        return wall == "Hub" ? "Inner Wall" : wall == "Shroud" ? "Outer Wall" : wall;
    };
    machine.isOwnName = true;
    // The order counts: the stator is the row in the first file and metal in the second, whose
    // load must not hand on the earlier initialization.
    const std::pair<const char*, const char*> pairs[] = {{"Rotor", "Stator"}, {"Stator", "Rotor"}};
    for (const auto& [solid, flow] : pairs) {
        machine.solids = {solid};
        machine.write(folder + solid + " of metal.cgns", caseName);
    }
    for (const auto& [solid, flow] : pairs) {
        SCOPED_TRACE(solid);
        loadFile(std::string(solid) + " of metal.cgns");
        caseName = std::string("Case ") + solid + " of metal";
        EXPECT_EQ(value(domain(solid), "Initialized Components"), "");
        EXPECT_EQ(evaluate(std::string("minVal(Streamwise Location)@") + flow), 0);
        EXPECT_EQ(evaluate(std::string("maxVal(Streamwise Location)@") + flow), 1);
    }
}

// Theta begins with 0 where the flow does, also where the metal around it is wider.
TEST_F(CgnsMachines, CountThetaFromTheirFlow) {
    using namespace cgnsNodes;
    // The gas covers 40 to 70 degrees, the casing 25 to 85. Counted from the gas, the casing
    // reaches from -15 to 45; counted from the casing, the gas would have 15 to 45.
    writeFile(folder + "wide.cgns",
              {base("Base", 3,
                    {makeSector("Gas", 1, 40, 70, "VelocityX"), makeSector("Casing", 1.4, 25, 85, "Conductivity")})});
    run("> load filename=" + folder + "wide.cgns\n> turbo setup_cyl\n");
    warnings.clear();
    expectTheta("Gas", 0, 30);
    expectTheta("Casing", -15, 45);
}

// Names tell the regions of rows as soon as they are copied, and not beyond that. The user's stay.
TEST_F(CgnsMachines, AreAsBeforeWithoutCopies) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    MachineAsCgns machine;
    machine.nameOf = shorten;
    machine.write(folder + "row.cgns", caseName);
    run("> load filename=" + folder + "row.cgns\n");
    caseName = "Case row";
    const auto& rotor = dynamic_cast<const ZAQObject&>(*ObjectDB::instance()->getObjectByPath(domain("Rotor")));
    const auto copy = [&](const char* count) {
        // Runs as the user's own input, so that undo() takes back the copies together with the
        // regions that came with them.
        ZAQInterface::instance()->runUserText("DATA READER:\nCASE:Case row\nDOMAIN:Rotor\nNumber of Copies = " +
                                              std::string(count) + "\nEND\nEND\nEND\n");
    };
    copy("2");
    EXPECT_NE(rotor.getValue("Hub Region"), "");
    ZAQInterface::instance()->undo();
    // After the undo neither the region nor a recorded choice may remain: the case must look as if
    // no copies had been made.
    EXPECT_EQ(rotor.getValue("Hub Region"), "");
    EXPECT_EQ(CaseSettings::getChoices(rotor), ParamMap());
    copy("2");
    // The wall that the names told to be the hub is now the shroud by the user's word. Back at one
    // copy, what names told is gone and what the user chose is still there.
    setDomain("Rotor", "Shroud Region = " + rotor.getValue("Hub Region"));
    copy("1");
    EXPECT_EQ(rotor.getValue("Hub Region"), "");
    EXPECT_NE(rotor.getValue("Shroud Region"), "");
    warnings.clear(); // of the axis
}

// Copies of metal have the theta of the flow beside them, however many there are.
TEST_F(CgnsMachines, CountThetaAlikeInAllCopies) {
    using namespace cgnsNodes;
    // The gas ends at a radius of 2.2 and the disc begins at 3, so they share no boundary through
    // which the disc could get its theta.
    writeFile(
        folder + "copied.cgns",
        {base("Base", 3, {makeSector("Gas", 1, 40, 70, "VelocityX"), makeSector("Disc", 3, 40, 70, "Conductivity")})});
    caseName = "Case copied";
    // Each copy is turned by -30 degrees. Twelve fill the circle. Three reach from -60 to 30, seen
    // from the start of the first, which appears as 300 to 390, a whole turn on. A single one has
    // 0 to 30. Closing the case in each round keeps the last number of copies out of the next.
    for (const auto& [copies, first, last] : {std::tuple{"12", 0, 360}, {"3", 300, 390}, {"1", 0, 30}}) {
        SCOPED_TRACE(copies);
        run("> close\n> load filename=" + folder + "copied.cgns\n> turbo setup_cyl\n");
        warnings.clear();
        for (const char* domain : {"Gas", "Disc"})
            setDomain(domain, std::string("Instance Definition = Custom; Full Circle = Off; Angle Definition Method = "
                                          "Value; Rotation Angle = -30 [degree]; Number of Data Instances = ") +
                                  copies);
        expectTheta("Gas", first, last);
        expectTheta("Disc", first, last);
    }
}

// The halves of one part are cut elsewhere than theta begins.
TEST_F(CgnsMachines, CountThetaOnceRoundAWheel) {
    using namespace cgnsNodes;
    // The two halves meet at 10 and 190 degrees, and the ring, which doesn't touch them, is cut at
    // 0. Together the halves fill the circle, so the cut of neither may become the zero.
    writeFile(folder + "wheel.cgns",
              {base("Base", 3,
                    {makeSector("Left", 1, 10, 190, "VelocityX"), makeSector("Right", 1, 190, 370, "VelocityX"),
                     makeSector("Ring", 3, 0, 360, "VelocityX")})});
    run("> load filename=" + folder + "wheel.cgns\n> turbo setup_cyl\n");
    warnings.clear();
    expectTheta("Left", 10, 190);
    // The nodes are 15 degrees apart: 190, 205 and so on to 355, then 370, which is counted as 10.
    // So the smallest theta belongs to the last node and the largest to the last but one.
    expectTheta("Right", 10, 355); // at the last node before it begins again
}

// A volute is wider than one passage of its impeller.
TEST_F(CgnsMachines, CountThetaFromTheirRows) {
    using namespace cgnsNodes;
    // Covers a whole side at a constant i, which counts outwards: 1 is the inner side and so the
    // hub, 13 the outer one and the shroud. The passage alone gets these, which makes it the row.
    const auto wall = [](const char* name, int i) {
        return Node{name, "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{i, 1, 1, i, 13, 13}}}};
    };
    const Node walls{"Conditions", "ZoneBC_t", {}, {wall("Hub", 1), wall("Shroud", 13)}};
    writeFile(folder + "volute.cgns", {base("Base", 3,
                                            {with(makeSector("Passage", 1, 40, 70, "VelocityX"), {walls}),
                                             makeSector("Volute", 3, 25, 85, "VelocityX")})});
    // Coordinates may be set up before the rows, after them or together with them, and the zero
    // must not depend on that. It lies at the passage's side at 40 degrees, so the volute from 25
    // to 85 has -15 to 45.
    for (const char* commands :
         {"> turbo init\n", "> turbo setup_cyl\n> turbo init\n", "> turbo init\n> turbo setup_cyl\n"}) {
        SCOPED_TRACE(commands);
        run("> load filename=" + folder + "volute.cgns\n" + commands);
        warnings.clear();
        expectTheta("Passage", 0, 30);
        expectTheta("Volute", -15, 45);
    }
}

// Flat walls run round the axis on either side: the one that isn't the shroud is the hub, also beyond a slot. Air comes
// out of that, whatever the joint is called and though it passes by a rotor.
TEST_F(CgnsMachines, FollowFlatWallsOfWhichNamesTellSome) {
    using namespace cgnsNodes;
    // Lengths are counted in tenths: the gas from 10 to 22 has radii of 1 to 2.2 and 13 nodes
    // outwards. Around the axis there are 7 nodes over half a radian. `turn` shifts them, so that
    // the nodes of neighbours no longer coincide.
    const auto makeRing = [](const char* name, int inside, int outside, int front, int back, Nodes conditions,
                             double turn = 0) {
        const int64_t ni = outside - inside + 1, nj = 7, nk = back - front + 1;
        Nodes places = lattice(int(ni), int(nj), int(nk));
        Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data);
        for (size_t i = 0; i < x.size(); ++i) {
            const double radius = 0.1 * (inside + x[i]), angle = turn + y[i] / 12;
            x[i] = radius * std::cos(angle);
            y[i] = radius * std::sin(angle);
            std::get<Reals>(places[2].data)[i] = 0.1 * (front + std::get<Reals>(places[2].data)[i]);
        }
        return with(zone(name, {ni, nj, nk, ni - 1, nj - 1, nk - 1, 0, 0, 0}, places),
                    {{"Conditions", "ZoneBC_t", {}, std::move(conditions)},
                     solution("Flow", {array("VelocityX", Reals(size_t(ni * nj * nk), 1))})});
    };
    const auto bound = [](const char* name, const char* type, const Ints& range) {
        return Node{name, "BC_t", type, {{"PointRange", "IndexRange_t", range}}};
    };
    // Each case names the flat wall in two pieces. One of these, or the wall opposite, has a name
    // that tells something, and the rest must follow: a "Disc" opposite to a "Shroud" is the hub.
    const struct {
        const char *plate, *disc, *cover; // inside of a slot, outside of it and opposite to both
        bool hasSlot;
        double turn = 0; // of the rotor behind the slot: then no meshes match there
    } machines[] = {{"Plate", "Hub", "Shroud", true},
                    {"Plate", "Disc", "Shroud", true},
                    {"Plate", "Hub", "Cover", true, 0.03},
                    {"Plate", "Disc", "Shroud", false}};
    for (const auto& [plate, disc, cover, hasSlot, turn] : machines) {
        SCOPED_TRACE(std::string(disc) + " and " + cover);
        // Nodes 6 and 8 lie at radii of 1.5 and 1.7. With a slot, the plate stops at the first and
        // the disc begins at the second; without one, the plate goes on to node 8 and touches the
        // disc.
        const int end = hasSlot ? 6 : 8;
        Nodes zones = {
            makeRing("Gas", 10, 22, 0, 3,
                     {bound("Outlet", "BCOutflow", {1, 1, 1, 1, 7, 4}),
                      bound("Inlet", "BCInflow", {13, 1, 1, 13, 7, 4}), bound(plate, "BCWall", {1, 1, 1, end, 7, 1}),
                      bound(disc, "BCWall", {8, 1, 1, 13, 7, 1}), bound(cover, "BCWall", {1, 1, 4, 13, 7, 4})})};
        if (hasSlot) {
            const Nodes sides{bound("Inside", "BCWall", {1, 1, 1, 1, 7, 4}),
                              bound("Outside", "BCWall", {3, 1, 1, 3, 7, 4})};
            // Joins the last layer of a ring, 3 by 7 nodes at k = 4, to the given range of another
            // zone: the well to the gas, and the chamber to the well.
            const auto joinTop = [](const char* name, const char* other, const Ints& theirs) {
                return Node{"Joints",
                            "ZoneGridConnectivity_t",
                            {},
                            {{name,
                              "GridConnectivity1to1_t",
                              other,
                              {{"PointRange", "IndexRange_t", Ints{1, 1, 4, 3, 7, 4}},
                               {"PointRangeDonor", "IndexRange_t", theirs}}}}};
            };
            zones.push_back(
                with(makeRing("Well", 15, 17, -3, 0, sides), {joinTop("Well Exit", "Gas", {6, 1, 1, 8, 7, 1})}));
            Nodes ofChamber = sides;
            ofChamber.push_back(bound("Feed Inlet", "BCInflow", {1, 1, 1, 3, 7, 1}));
            // The chamber turns, but that must not make it a row. In one case its `turn` of 0.03
            // leaves no node of the joint where the well has one.
            zones.push_back(
                with(makeRing("Chamber", 15, 17, -6, -3, ofChamber, turn),
                     {joinTop("Chamber Exit", "Well", {1, 1, 1, 3, 7, 1}),
                      {"RotatingCoordinates",
                       "RotatingCoordinates_t",
                       {},
                       {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{0, 0, 9})}}}));
        }
        writeFile(folder + "flat.cgns", {base("Base", 3, std::move(zones))});
        run("> load filename=" + folder + "flat.cgns\n> turbo init\n");
        EXPECT_EQ(std::ranges::count_if(warnings,
                                        [](const std::string& warning) {
                                            return warning.find("opens into the flow path") != std::string::npos;
                                        }),
                  hasSlot ? 2 : 0);
        EXPECT_NEAR(evaluate(std::string("maxVal(Span Normalized)@") + plate), 0, 1e-5);
        EXPECT_NEAR(evaluate(std::string("maxVal(Span Normalized)@") + disc), 0, 1e-5);
        EXPECT_NEAR(evaluate(std::string("minVal(Span Normalized)@") + cover), 1, 1e-5);
        warnings.clear();
    }
}

// Both walls have the same radii.
TEST_F(CgnsMachines, FollowTheGapBetweenParallelCones) {
    using namespace cgnsNodes;
    constexpr int count = 7; // of the nodes on each side
    const auto bound = [](const char* name, const char* type, const Ints& range) {
        return Node{name, "BC_t", type, {{"PointRange", "IndexRange_t", range}}};
    };
    // The gap is 0.06 wide along z, between cones over radii of 1 to 1.6. With a slope of 1 the
    // front lies outside: at the same z its radius is 0.06 larger. With -1 that is true of the
    // back. So the comparisons below expect 1 for the front in the first round and 0 in the
    // second.
    for (const int slope : {1, -1}) {
        Nodes places = lattice(count, count, count);
        Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data),
              &z = std::get<Reals>(places[2].data);
        for (size_t i = 0; i < x.size(); ++i) {
            const double radius = 1 + 0.1 * x[i], angle = y[i] / 12;
            // Uses the index that x still holds, so it has to come before x is overwritten.
            z[i] = 0.1 * slope * x[i] + 0.01 * z[i];
            x[i] = radius * std::cos(angle);
            y[i] = radius * std::sin(angle);
        }
        const Nodes sides{bound("Inlet", "BCInflow", {1, 1, 1, 1, count, count}),
                          bound("Outlet", "BCOutflow", {count, 1, 1, count, count, count}),
                          bound("Front", "BCWall", {1, 1, 1, count, count, 1}),
                          bound("Back", "BCWall", {1, 1, count, count, count, count})};
        const Node gap =
            with(zone("Gap", {count, count, count, count - 1, count - 1, count - 1, 0, 0, 0}, places),
                 {{"Conditions", "ZoneBC_t", {}, sides}, solution("Flow", {array("VelocityX", Reals(x.size(), 1))})});
        writeFile(folder + "cones.cgns", {base("Base", 3, {gap})});
        run("> load filename=" + folder + "cones.cgns\n> turbo init\n");
        EXPECT_NEAR(evaluate("maxVal(Span Normalized)@Front"), slope > 0, 1e-5) << slope;
        EXPECT_NEAR(evaluate("minVal(Span Normalized)@Back"), slope < 0, 1e-5) << slope;
        warnings.clear();
    }
}

// The metal inside of this flow is the shroud of another one, or stands in its inlet.
TEST_F(CgnsMachines, AreNotMisledByNamesOfJoints) {
    using namespace cgnsNodes;
    const auto range = [](const char* name, const Ints& ends) { return Node{name, "IndexRange_t", ends}; };
    // The metal from 0.3 to 1.5 ends where the gas begins, so the gas touches it with its first
    // layer and the metal with its last.
    const Ints inside{1, 1, 1, 1, 13, 13}, outside{13, 1, 1, 13, 13, 13};
    const auto join = [&](const char* other, const Ints& own, const Ints& theirs) {
        return Node{"Joints",
                    "ZoneGridConnectivity_t",
                    {},
                    {{std::string("To ") + other,
                      "GridConnectivity1to1_t",
                      other,
                      {range("PointRange", own), range("PointRangeDonor", theirs)}}}};
    };
    const Node casing{"Conditions", "ZoneBC_t", {}, {{"Casing", "BC_t", "BCWall", {range("PointRange", outside)}}}};
    // The joint takes the metal's name into its own: "Gas To Shroud" is the inner wall of the gas
    // and so its hub, and "Gas To Inlet Strut" is no inlet.
    for (const char* const metal : {"Shroud", "Inlet Strut"}) {
        SCOPED_TRACE(metal);
        writeFile(folder + "ring.cgns",
                  {base("Base", 3,
                        {with(makeSector("Gas", 1.5, 40, 70, "VelocityZ"), {join(metal, inside, outside), casing}),
                         with(makeSector(metal, 0.3, 40, 70, "Conductivity"), {join("Gas", outside, inside)})})});
        loadFile("ring.cgns");
        EXPECT_NEAR(evaluate("areaAve(Span Normalized)@Casing"), 1, 1e-3);
        EXPECT_NEAR(evaluate("areaAve(Span Normalized)@Gas To " + std::string(metal)), 0, 1e-3);
    }
}

// Bare metal between named walls is a part of the hub, also where it is so narrow that all its nodes are theirs.
TEST_F(CgnsMachines, HaveMetalBetweenNamedWalls) {
    using namespace cgnsNodes;
    const auto range = [](const char* name, const Ints& ends) { return Node{name, "IndexRange_t", ends}; };
    const auto wall = [&](const char* name, const Ints& ends) {
        return Node{name, "BC_t", "BCWall", {range("PointRange", ends)}};
    };
    const auto join = [&](const char* other, const Ints& own, const Ints& theirs) {
        return Node{
            "Joints",
            "ZoneGridConnectivity_t",
            {},
            {{"Bare", "GridConnectivity1to1_t", other, {range("PointRange", own), range("PointRangeDonor", theirs)}}}};
    };
    // The joint is one element wide, from node 6 to 7, and these are the last of "Front" and the
    // first of "Back". A comparison of nodes would find nothing new in it, but its faces belong to
    // no named wall.
    const Ints inside{1, 1, 6, 1, 13, 7}, outside{13, 1, 6, 13, 13, 7};
    const Node walls{"Conditions",
                     "ZoneBC_t",
                     {},
                     {wall("Front", {1, 1, 1, 1, 13, 6}), wall("Back", {1, 1, 7, 1, 13, 13}),
                      wall("Casing", {13, 1, 1, 13, 13, 13})}};
    writeFile(folder + "strip.cgns",
              {base("Base", 3,
                    {with(makeSector("Gas", 1.5, 40, 70, "VelocityZ"), {join("Disc", inside, outside), walls}),
                     with(makeSector("Disc", 0.3, 40, 70, "Conductivity"), {join("Gas", outside, inside)})})});
    loadFile("strip.cgns");
    caseName = "Case strip";
    const std::string hub = value(domain("Gas"), "Hub Region");
    for (const char* const part : {"Front", "Bare", "Back"})
        EXPECT_NE(hub.find(part), std::string::npos) << hub;
}

// Air enters through a slot in the hub, too. Names may mean that, or an end of another row.
TEST_F(CgnsMachines, KnowTheirEndsByTheTypesOfBoundaries) {
    using namespace cgnsNodes;
    // "Hub Behind" has nodes 8 to 13, which are 7 to 12 steps of 12 from the first. Its middle is
    // at 9.5, so the location is about 0.79 if the flow enters at the first node, and 0.21 if it
    // enters at the last.
    constexpr double behindSlot = 9.5 / 12;
    const struct {
        const char *inlet, *outlet, *slot; // "" where the flow comes from another row
        const char* wordOfUser = "";       // for inlets
        bool hasTypes = true;
        double location = behindSlot;
        bool hasFamilies = false; // which have the names then
    } machines[] = {{"Hot Gas", "Exhaust", "Coolant Inlet"},
                    {"Combustor Exit", "Exhaust", "Purge Inlet"},
                    {"Combustor Exit", "Rotor Inlet", "Rim"},
                    {"Combustor Exit", "Exhaust", "Purge Inlet", "", true, behindSlot, true},
                    {"Combustor", "Inlet Of Diffuser", "Hub Exit"},
                    {"", "Outlet", "Purge"},
                    {"Inlet", "Outlet", "Rim", "", false},
                    {"Left", "Right", "Rim", "right", true, 1 - behindSlot}};
    for (const auto& [inlet, outlet, slot, wordOfUser, hasTypes, location, hasFamilies] : machines) {
        SCOPED_TRACE(std::string(inlet) + ", " + outlet + ", " + slot);
        Nodes boundaries;
        // Without types each boundary is a wall to the file, and names must tell the ends. With
        // families the boundary itself is called by a number, and the telling name is that of the
        // family. An empty name adds nothing, so that end has no boundary.
        const auto add = [&, hasTypes, hasFamilies](const char* name, const char* type, const Ints& range) {
            if (*name)
                boundaries.push_back({hasFamilies ? "Patch " + std::to_string(boundaries.size()) : name,
                                      "BC_t",
                                      hasTypes ? type : "BCWall",
                                      {{"PointRange", "IndexRange_t", range}, {"FamilyName", "FamilyName_t", name}}});
        };
        // The ends are whole cross-sections at the first and last node. The slot is a strip in the
        // inner side, with a piece of the hub before and behind it. It has the type of an inlet,
        // too, which must not move the start of the row.
        add(inlet, "BCInflow", {1, 1, 1, 13, 13, 1});
        add(outlet, "BCOutflow", {1, 1, 13, 13, 13, 13});
        add(slot, "BCInflow", {1, 1, 5, 1, 13, 8});
        add("Hub", "BCWall", {1, 1, 1, 1, 13, 5});
        add("Hub Behind", "BCWall", {1, 1, 8, 1, 13, 13});
        add("Shroud", "BCWall", {13, 1, 1, 13, 13, 13});
        writeFile(folder + "slot.cgns", {base("Base", 3,
                                              {with(makeSector("Gas", 1.5, 40, 70, "VelocityZ"),
                                                    {{"Conditions", "ZoneBC_t", {}, std::move(boundaries)}})})});
        // The user's word for inlets must be known when the file is loaded. "right" makes the
        // boundary "Right" the inlet though its type says outflow, so the flow runs backwards. It
        // is cleared straight after, so that it doesn't reach the next case.
        Preferences::instance()->setPrefValue("Inlet Region Names", wordOfUser);
        loadFile("slot.cgns");
        Preferences::instance()->setPrefValue("Inlet Region Names", "");
        EXPECT_NEAR(evaluate("areaAve(Streamwise Location)@Hub Behind"), location, 1e-3);
        EXPECT_NEAR(evaluate("areaAve(Span Normalized)@Hub Behind"), 0, 1e-4);
    }
}

// A domain of another case may be called what a joint is.
TEST_F(CgnsMachines, KeepTheirInletBesideAnotherCase) {
    using namespace cgnsNodes;
    // The joint belongs to the fan and leads to "Feed", but its first word is also the name of the
    // only domain in the other case. It must not be taken for a joint with that one.
    const Node plane{"Inlet Plane",
                     "GridConnectivity1to1_t",
                     "Feed",
                     {{"PointRange", "IndexRange_t", Ints{1, 1, 1, 1, 13, 13}},
                      {"PointRangeDonor", "IndexRange_t", Ints{13, 1, 1, 13, 13, 13}}}};
    writeFile(folder + "duct.cgns", {base("Base", 3, {makeSector("Inlet", 1.5, 40, 70, "VelocityZ")})});
    writeFile(
        folder + "fan.cgns",
        {base("Base", 3,
              {with(makeSector("Fan", 1.5, 40, 70, "VelocityZ"), {{"Joints", "ZoneGridConnectivity_t", {}, {plane}}}),
               makeSector("Feed", 0.3, 40, 70, "VelocityZ")})});
    run("> load filename=" + folder + "duct.cgns\n> load filename=" + folder +
        "fan.cgns, multifile=append\n> turbo init\n");
    errors.clear(); // none of them has a hub
    warnings.clear();
    const std::string ofCase = "/DATA READER/CASE:Case fan/";
    EXPECT_EQ(ObjectDB::instance()->getObjectByPath(ofCase + "DOMAIN:Fan")->getValue("Inlet Region"),
              ofCase + "BOUNDARY:Fan Inlet Plane");
}

// Gases are compressed on their way to rest, each as what the file tells of it says; water isn't.
TEST_F(CgnsMachines, TellTheirRelativeTotals) {
    using namespace cgnsNodes;
    struct Flow {
        double density, speed;
        const char* known; // in the frame at rest
        double value;
        double totalPressure, totalTemperature; // the highest, where the rotor turns against the flow
        Nodes gas = {}, gasOfBase = {};
        const char* temperature = "Temperature";
        const char* length = "m"; // unit of the file
    };
    const auto gas = [](Nodes properties) {
        return Nodes{{"Equations",
                      "FlowEquationSet_t",
                      {},
                      {{"GasModel", "GasModel_t", "CaloricallyPerfect", std::move(properties)}}}};
    };
    const auto tell = [](const char* property, double value) { return array(property, Reals{value}); };
    constexpr double density = 1e5 / (290 * 300.);
    const char* const nothing = "TurbulentEnergyKinetic"; // about the gas
    // The zone's own gas counts before that of the base: with 1.3 in the one and 1.6 in the other,
    // the result must be that of 1.3. The ratio may also come from the heat capacity, 290 * 1.3 /
    // 0.3, or from two constants of which the quotient alone makes sense: 1 + 3 / 10.
    const Nodes heavy = gas({tell("SpecificHeatRatio", 1.3)}), light = gas({tell("SpecificHeatRatio", 1.6)});
    // The highest relative speed is at x = y = 1: 300 m/s against a rotor with 100 rad/s gives
    // (400, -100) m/s. With a heat capacity of 1004.7 that adds 84.6 K to 300 K, and (384.6 /
    // 300)^3.5 makes about 2.39 bar of 1 bar. Water at 10 m/s has (110, -100) m/s and gains half
    // its density times 22100, so it ends at 1.115e7 Pa.
    for (const Flow& flow :
         {Flow{1e5 / (287.05 * 300), 300, "TemperatureStagnation", 344.79, 238700, 384.6},
          {density, 300, "Mach", 0.89205, 241340, 0},
          {density, 300, "SpecificHeatRatio", 1.3, 241340, 0},
          {density, 300, nothing, 1, 236720, 0},
          {density, 300, nothing, 1, 236720, 0, {}, {}, "Temperature", "mm"},
          {1e5 / (287.05 * 300), 0, "TemperatureStagnation", 300, 112100, 309.95, {}, {}, "Temperature", "mm"},
          {density, 300, nothing, 1, 241340, 0, heavy, light},
          {density, 300, nothing, 1, 241340, 0, {}, heavy},
          {density, 300, nothing, 1, 241340, 0, heavy, {}, "ViscosityMolecular"},
          {density, 300, nothing, 1, 241340, 0, gas({tell("SpecificHeatPressure", 290 * 1.3 / 0.3)})},
          {density, 300, nothing, 1, 241340, 0, gas({tell("IdealGasConstant", 3), tell("SpecificHeatVolume", 10)})},
          {1000, 10, "TemperatureStagnation", 300, 1.115e7, 0},
          {1000, 10, nothing, 1, 1.115e7, 0, {}, {}, "Temperature", "cm"}}) {
        SCOPED_TRACE(flow.known);
        const auto constant = [](const char* name, double value) { return array(name, Reals(8, value)); };
        // How many of the file's units make a metre, 1000 for mm. Pressure has one length in its
        // denominator, density has three, and velocity has one in its numerator, so each round
        // describes the same state as in metres.
        const double metre = Quantity(1, "m").convertTo(flow.length).getVal();
        // The lattice counts x first, while the element goes round its lower face and then round
        // the upper one: hence 1, 2, 4, 3 and 5, 6, 8, 7.
        Nodes parts = {
            section("Cell", 17, {1, 1}, {array("ElementConnectivity", Longs{1, 2, 4, 3, 5, 6, 8, 7})}),
            {"RotatingCoordinates",
             "RotatingCoordinates_t",
             {},
             {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{0, 0, 100})}},
            solution("Flow",
                     {location("Vertex"), constant("Pressure", 1e5 / metre), constant(flow.temperature, 300),
                      constant("Density", flow.density / std::pow(metre, 3)), constant("VelocityX", flow.speed * metre),
                      constant("VelocityY", 0), constant("VelocityZ", 0), constant("PressureStagnation", 5e5 / metre),
                      constant(flow.known, flow.value)})};
        parts.insert(parts.end(), flow.gas.begin(), flow.gas.end());
        Nodes places = lattice(2, 2, 2);
        for (Node& axis : places)
            for (double& place : std::get<Reals>(axis.data))
                place *= metre;
        const Node rotor = with(zone("Rotor", {8, 1, 0}, places), parts);
        writeFile(folder + "rotor.cgns", {with(base("Base", 3, {rotor}), flow.gasOfBase)});
        run("> load filename=" + folder + "rotor.cgns, lengthunit=" + flow.length + "\n");
        warnings.clear();
        EXPECT_NEAR(evaluate("maxVal(Total Pressure)@Rotor / 1 [Pa]"), flow.totalPressure, 1e-3 * flow.totalPressure);
        if (flow.totalTemperature > 0) {
            EXPECT_NEAR(evaluate("maxVal(Total Temperature)@Rotor"), flow.totalTemperature, 0.1);
        }
        const bool tellsGas = !flow.gas.empty() || !flow.gasOfBase.empty();
        // With a ratio of 1.3 and a gas constant of 290, the heat capacity is 1256.7, and 300 m/s
        // add 35.8 K in the frame at rest.
        if (tellsGas && std::string(flow.temperature) == "Temperature") { // all of one heat capacity
            EXPECT_NEAR(evaluate("maxVal(Total Temperature in Stn Frame)@Rotor"), 335.8, 0.1);
        }
    }
}

// It turns so slowly that both frames see the same.
static cgnsNodes::Node makeRotorOfOneCell(const cgnsNodes::Nodes& fields, int firstX = 0) {
    using namespace cgnsNodes;
    // The solution has to stay the last child, as a test below takes it from there to make a
    // second time step. The rotating coordinates, slow as they are, make the cell a rotor.
    // `firstX` puts it beside another one.
    return with(zone("Rotor", {8, 1, 0}, lattice(2, 2, 2, firstX)),
                {section("Cell", 17, {1, 1}, {array("ElementConnectivity", Longs{1, 2, 4, 3, 5, 6, 8, 7})}),
                 {"RotatingCoordinates",
                  "RotatingCoordinates_t",
                  {},
                  {array("RotationCenter", Reals(3, 0)), array("RotationRateVector", Reals{0, 0, 1e-6})}},
                 solution("Flow", fields)});
}

// Hot gas burns in air and has the same gas constant, but is compressed differently.
TEST_F(CgnsMachines, SayWhatTheyTakeForTheRatioOfHeatCapacities) {
    using namespace cgnsNodes;
    // The heat capacity is 287 * 1.3 / 0.3, about 1243.7. Density follows the gas law and so tells
    // 287 but not the ratio; the energy, which grows by 956.7 for each degree, does. Because of
    // its offset the slope has to be used and not the value.
    constexpr double constant = 287, ratio = 1.3, heat = constant * ratio / (ratio - 1), speed = 500;
    Reals temperature, density, energy;
    for (int i = 0; i < 8; ++i) {
        temperature.push_back(1500 + 10 * i);
        density.push_back(1e6 / (constant * temperature[i]));
        energy.push_back((heat - constant) * temperature[i] - 3e5); // from any zero
    }
    // The highest total pressure is where the gas is coldest, at the first vertex with 1500 K. 500
    // m/s are 125000 J/kg: with 1.4 that leads to about 1.322e6 Pa, with 1.3 to about 1.325e6, so
    // a tolerance of 30 Pa tells them apart.
    const auto totalWith = [&](double gamma) {
        const double ofEnergy = speed * speed / 2 / (constant * gamma / (gamma - 1) * temperature[0]);
        return 1e6 * std::pow(1 + ofEnergy, gamma / (gamma - 1));
    };
    const auto load = [&](const Nodes& more) {
        Nodes fields = {location("Vertex"),
                        array("Pressure", Reals(8, 1e6)),
                        array("Temperature", temperature),
                        array("Density", density),
                        array("VelocityX", Reals(8, speed)),
                        array("VelocityY", Reals(8, 0)),
                        array("VelocityZ", Reals(8, 0))};
        fields.insert(fields.end(), more.begin(), more.end());
        const Node rotor = makeRotorOfOneCell(fields);
        writeFile(folder + "gas.cgns", {base("Base", 3, {rotor})});
        run("> load filename=" + folder + "gas.cgns, lengthunit=m\n");
        warnings.clear();
    };
    const auto expectTotal = [&](double gamma) {
        EXPECT_NEAR(evaluate("maxVal(Total Pressure in Stn Frame)@Rotor / 1 [Pa]"), totalWith(gamma), 30);
        // The rise is 124.4 K with 1.4 and 100.5 K with 1.3, the same at each vertex, as it
        // depends on the speed alone.
        const double rise = speed * speed / 2 / (constant * gamma / (gamma - 1));
        for (const char* frame : {"", " in Stn Frame"})
            EXPECT_NEAR(evaluate("ave(Total Temperature" + std::string(frame) + " - Temperature)@Rotor"), rise, 0.01);
        EXPECT_NEAR(evaluate("ave(Ratio of Specific Heats of Case)@Rotor"), gamma, 1e-3); // for macros
    };
    // Pressure, temperature and density leave the ratio open, so 1.4 is taken and a message says
    // how to give another. The user's variable then counts without a new load. Once it is deleted,
    // the file's energy has to lead to the same 1.3, and nothing needs to be told.
    load({});
    expectTotal(1.4);
    ASSERT_FALSE(warnings.empty());
    EXPECT_NE(warnings[0].find("make a variable 'SpecificHeatRatio'"), std::string::npos) << warnings[0];
    run("USER SCALAR VARIABLE:SpecificHeatRatio\n  Expression = 1.3\nEND\n");
    expectTotal(1.3);
    run("> delete SpecificHeatRatio\n");
    load({array("EnergyInternal", energy)});
    expectTotal(1.3);
    EXPECT_TRUE(warnings.empty()) << warnings[0];
}

// Gases need not be ideal, nor their pressures whole ones. What keeps its density isn't compressed.
TEST_F(CgnsMachines, TellGasesByHowTheyFollowThePressure) {
    using namespace cgnsNodes;
    struct State {
        double pressure, density, temperature; // the first is a whole one
    };
    constexpr double air = 287.05, standard = 101325, steam = 461.5;
    // Each case gives a state as a function of a part from 0 to 1 over the eight vertices.
    // `reference` is taken off the pressures that go into the file, and `told` is what the user
    // enters as reference pressure, 0 unless a case says otherwise.
    const struct {
        const char* what;
        double speed, reference; // that the file's pressures are relative to
        bool isCompressed;
        const char* message; // a part of it; "" for none
        State (*at)(double part);
        const char* told = "0 [Pa]";
    } cases[] = {{"air, relative", 250, standard, true, "relative to about 1.013 bar",
                  [](double s) {
                      const double p = 95000 + 40000 * s, t = 280 + 30 * s;
                      return State{p, p / (air * t), t};
                  }},
                 {"air, relative to what the user says", 250, standard, true, "",
                  [](double s) {
                      const double p = 95000 + 40000 * s, t = 280 + 30 * s;
                      return State{p, p / (air * t), t};
                  },
                  "101325 [Pa]"},
                 {"steam that gets wet", 400, 0, true, "SpecificHeatRatio",
                  [](double s) {
                      // The density is that of a gas divided by a factor that changes along the
                      // cell. Pressure over density and temperature isn't constant then, yet the
                      // steam is compressed like a gas.
                      const double p = 20000 - 13000 * s, t = 333 - 20 * s;
                      return State{p, p / ((0.99 - 0.1 * s) * steam * t), t};
                  }},
                 {"hydrogen that burns in air", 400, 0, true, "",
                  [](double s) {
                      const double t = 600 + 1500 * s;
                      return State{3e5 - 5e4 * s, 3e5 / ((4100 - 3700 * s) * t), t};
                  }},
                 {"air whose density the solver keeps", 80, standard, false, "",
                  [](double s) {
                      return State{standard + 5000 * s, 1.2, 300 + 50 * s};
                  }},
                 {"air whose density follows the temperature alone", 60, standard, false, "",
                  [](double s) {
                      // Here the density varies, but with the temperature and at a fixed pressure.
                      // The flow doesn't compress it, so the dynamic pressure is simply added.
                      const double t = 300 + 50 * s * (1 - s);
                      return State{standard + 3000 * s, standard / (air * t), t};
                  }},
                 {"fuel under 2000 bar", 500, 0, false, "",
                  [](double s) {
                      return State{2e8 - 1.9e8 * s, 850 - 80 * s, 350 - 20 * s};
                  }},
                 {"liquid hydrogen", 100, 0, false, "", [](double s) {
                      return State{2e5 + 2e7 * s, 71 + 6 * s, 21 + 5 * s};
                  }}};
    for (const auto& [what, speed, reference, isCompressed, message, at, told] : cases) {
        Reals pressure, density, temperature;
        double rise = 0;
        for (int i = 0; i < 8; ++i) {
            const State state = at(i / 7.);
            pressure.push_back(state.pressure - reference);
            density.push_back(state.density);
            temperature.push_back(state.temperature);
            const double dynamic = state.density * speed * speed / 2;
            // The mean rise over the vertices. For a ratio of 1.4, dynamic / pressure / 3.5 is the
            // kinetic energy over the enthalpy; a flow that isn't compressed gains the dynamic
            // pressure itself. Air of 1.2 kg/m^3 at 80 m/s gains 3840 Pa. The pressure must be the
            // whole one here, whatever the file holds.
            rise +=
                (isCompressed ? state.pressure * (std::pow(1 + dynamic / state.pressure / 3.5, 3.5) - 1) : dynamic) / 8;
        }
        const Node rotor =
            makeRotorOfOneCell({location("Vertex"), array("Pressure", pressure), array("Temperature", temperature),
                                array("Density", density), array("VelocityX", Reals(8, speed)),
                                array("VelocityY", Reals(8, 0)), array("VelocityZ", Reals(8, 0))});
        writeFile(folder + "gas.cgns", {base("Base", 3, {rotor})});
        run("> load filename=" + folder + "gas.cgns, lengthunit=m\n");
        // Set in each round, also to 0, so that the value of the case before doesn't stay.
        run("LIBRARY:\n WYL:\n EXPRESSIONS:\n Reference Pressure = " + std::string(told) + "\n END\n END\nEND\n");
        warnings.clear();
        EXPECT_NEAR(evaluate("ave(Total Pressure - Pressure)@Rotor / 1 [Pa]"), rise, 3e-3 * rise) << what;
        EXPECT_EQ(warnings.empty(), !*message) << what;
        EXPECT_NE(StringUtilities::vectorToString(warnings, '\n').find(message), std::string::npos) << what;
    }
}

class RelativePressures : public CgnsMachines {
  protected:
    static constexpr double standard = 101325, even = 151325;
    // Air of 300 K at 250 m/s. `step`: how much its pressure rises from one vertex to the next.
    static cgnsNodes::Node makeAir(const std::string& name, double reference, double step, int firstX = 0) {
        using namespace cgnsNodes;
        Reals pressure, density;
        for (int i = 0; i < 8; ++i) {
            // The density is made from the whole pressure, and the file gets the pressure less its
            // reference. The offset can be found from the two if the pressure varies; with a step
            // of 0, any offset would fit some gas constant.
            pressure.push_back(even + step * i - reference);
            density.push_back((even + step * i) / (287.05 * 300));
        }
        Node rotor = makeRotorOfOneCell({location("Vertex"), array("Pressure", pressure), array("Density", density),
                                         array("Temperature", Reals(8, 300)), array("VelocityX", Reals(8, 250)),
                                         array("VelocityY", Reals(8, 0)), array("VelocityZ", Reals(8, 0))},
                                        firstX);
        rotor.name = name;
        return rotor;
    }
    static double getTotal(double pressure) {
        // For a ratio of 1.4: 31250 J/kg over 287.05 * 300 * 3.5 is about 0.104, and 1.104^3.5
        // about 1.41, so `even` gives some 213700 Pa. The result is proportional to the pressure,
        // so the mean of totals is the total of the mean pressure.
        return pressure * std::pow(1 + 250. * 250 / 2 / (287.05 * 300) / 3.5, 3.5);
    }
};

// Nothing in an even flow tells what its pressure is relative to, but the other domains do. One message is enough.
TEST_F(RelativePressures, AreSoInAllDomainsAlike) {
    using namespace cgnsNodes;
    // The rotor starts at x = 1, where the inlet ends. Its pressure rises by 5000 Pa per vertex
    // and so tells the offset, which the inlet has to take over.
    writeFile(folder + "gas.cgns",
              {base("Base", 3, {makeAir("Inlet", standard, 0), makeAir("Rotor", standard, 5000, 1)})});
    run("> load filename=" + folder + "gas.cgns, lengthunit=m\n");
    // The domain that can't tell by itself is asked first. The two further evaluations need the
    // same offset and must not repeat the message.
    EXPECT_NEAR(evaluate("ave(Total Pressure)@Inlet / 1 [Pa]"), getTotal(even) - standard, 50);
    evaluate("ave(Total Pressure)@Rotor");
    evaluate("ave(Total Temperature)@Rotor");
    EXPECT_EQ(std::exchange(warnings, {}).size(), 1u);
}

TEST_F(RelativePressures, AreSoBeforeTheMachineStartsToTurn) {
    using namespace cgnsNodes;
    // In the first step the air is even, in the second its pressure varies. The second solution is
    // the last child of another rotor and gets a name of its own beside the first.
    Node rotor = makeAir("Rotor", standard, 0);
    rotor.children.push_back(makeAir("Rotor", standard, 5000).children.back());
    rotor.children.back().name = "Flow2";
    const Node times{"Times", "BaseIterativeData_t", Ints{2}, {array("TimeValues", Reals{0, 1})}};
    writeFile(folder + "gas.cgns", {base("Base", 3, {times, rotor})});
    // Opens the first step, where nothing tells the offset: it has to be found in the other one.
    run("> load filename=" + folder + "gas.cgns, lengthunit=m, timestep=1\n");
    EXPECT_NEAR(evaluate("ave(Total Pressure)@Rotor / 1 [Pa]"), getTotal(even) - standard, 50);
    EXPECT_EQ(std::exchange(warnings, {}).size(), 1u);
}

// What the user says of one case doesn't hold for whole pressures, whether the other is loaded, too, or not.
TEST_F(RelativePressures, OfOneCaseLeaveThoseOfAnotherAlone) {
    using namespace cgnsNodes;
    for (const auto& [name, reference] : {std::pair("relative", standard), {"whole", 0.}})
        writeFile(folder + name + ".cgns", {base("Base", 3, {makeAir("Rotor", reference, 5000)})});
    run("> load filename=" + folder + "whole.cgns, lengthunit=m\n");
    // The file that is open has whole pressures, so the user's value must not change its totals.
    // It stays set while the other case comes and goes.
    run("LIBRARY:\n WYL:\n EXPRESSIONS:\n Reference Pressure = 101325 [Pa]\n END\n END\nEND\n");
    const std::string mean = "ave(Total Pressure)@CASE:";
    // The vertices are 0 to 7 steps above `even`, 3.5 on average.
    const double total = getTotal(even + 3.5 * 5000);
    EXPECT_NEAR(evaluate(mean + "whole.Rotor / 1 [Pa]"), total, 50);
    run("> load filename=" + folder + "relative.cgns, lengthunit=m, multifile=append\n");
    EXPECT_NEAR(evaluate(mean + "whole.Rotor / 1 [Pa]"), total, 50);
    EXPECT_NEAR(evaluate(mean + "relative.Rotor / 1 [Pa]"), total - standard, 50);
    for (const std::string own : {"whole", "relative"}) { // macros add it, others subtract it from whole pressures
        // "Reference Pressure of Case" has to be 0 for the whole pressures and 101325 Pa for the
        // others, as both sums give the same total. The user's "Reference Pressure" reads alike in
        // both cases; 0 * Pressure makes a field of it that can be averaged.
        const std::string place = ")@CASE:" + own + ".Rotor / 1 [Pa]";
        EXPECT_NEAR(evaluate("ave(Total Pressure + Reference Pressure of Case" + place), total, 50);
        EXPECT_NEAR(evaluate("ave(Reference Pressure - 0 * Pressure" + place), standard, 1);
    }
    run("> unload case=Case relative\n");
    EXPECT_NEAR(evaluate(mean + "whole.Rotor / 1 [Pa]"), total, 50);
}

// A machine tells what its pressures are relative to. The active case, which doesn't turn, has no such expression.
TEST_F(RelativePressures, OfAMachineServeMacrosBesideAnActiveCaseWithoutAny) {
    using namespace cgnsNodes;
    Node rotor = makeAir("Rotor", 0, 5000);
    writeFile(folder + "rotor.cgns", {base("Base", 3, {rotor})});
    // Taken out after the first file is written: the same cell, but nothing says that it turns.
    std::erase_if(rotor.children, [](const Node& part) { return part.label == "RotatingCoordinates_t"; });
    writeFile(folder + "duct.cgns", {base("Base", 3, {rotor})});
    run("> load filename=" + folder + "rotor.cgns, lengthunit=m\n");
    run("> load filename=" + folder + "duct.cgns, lengthunit=m, multifile=append\n");
    EXPECT_NEAR(evaluate("ave(Total Pressure + Reference Pressure of Case)@CASE:rotor.Rotor / 1 [Pa]"),
                getTotal(even + 3.5 * 5000), 50);
}

// The user has made it for the exhaust of the turbine, and the compressor's air is open beside it.
TEST_F(RelativePressures, OfColdAirAskForARatioOfTheirOwn) {
    using namespace cgnsNodes;
    for (const char* name : {"compressor", "other"})
        writeFile(folder + name + ".cgns", {base("Base", 3, {makeAir("Rotor", 0, 5000)})});
    run("USER SCALAR VARIABLE:SpecificHeatRatio\n  Expression = 1.3\nEND\n");
    run("> load filename=" + folder + "compressor.cgns, lengthunit=m\n");
    // One case alone may well be the one that the ratio was made for, so nothing is said. With a
    // second case that is no longer clear, and the message names the one whose totals are asked
    // for.
    evaluate("ave(Total Pressure)@Rotor");
    EXPECT_EQ(warnings, Names()) << "alone, it is meant";
    run("> load filename=" + folder + "other.cgns, lengthunit=m, multifile=append\n");
    evaluate("ave(Total Pressure)@CASE:other.Rotor");
    EXPECT_TRUE(wasTold("the air of 'Case other' is worked out with 1.3, too"));
}

// Plain numbers of a gas follow its law, whatever they are a part of; those of water don't.
TEST_F(CgnsMachines, TellGasesWithoutUnitsByTheirDensity) {
    using namespace cgnsNodes;
    for (const bool isGas : {true, false}) {
        Reals pressure, temperature, density;
        for (int i = 0; i < 8; ++i) {
            // Scaled so that the speed of sound is 1 at the first vertex: density is 1.4 *
            // pressure / temperature, and the velocity of 0.9 is a Mach number. The water has a
            // constant pressure and a density that falls a little as it gets warmer.
            pressure.push_back(isGas ? (1 + 0.05 * i) / 1.4 : 1 / 1.4);
            temperature.push_back(1 + 0.001 * i);
            density.push_back(isGas ? 1.4 * pressure[i] / temperature[i] : 1 - 0.0001 * i);
        }
        const Node rotor =
            makeRotorOfOneCell({location("Vertex"), array("Pressure", pressure), array("Temperature", temperature),
                                array("Density", density), array("VelocityX", Reals(8, 0.9)),
                                array("VelocityY", Reals(8, 0)), array("VelocityZ", Reals(8, 0))});
        writeFile(folder + "plain.cgns",
                  {base("Base", 3, {{"DataClass", "DataClass_t", "NondimensionalParameter"}, rotor})});
        run("> load filename=" + folder + "plain.cgns\n");
        // The gas has (1 + 0.2 * 0.81)^3.5 / 1.4, about 1.208, at its first vertex, where the
        // pressure is lowest. The water gains half of 0.81 at a density of about 1, which makes
        // 1.119.
        const double total = isGas ? std::pow(1 + 0.2 * 0.81, 3.5) / 1.4 : 1 / 1.4 + 0.405;
        EXPECT_NEAR(evaluate("minVal(Total Pressure in Stn Frame)@Rotor"), total, 1e-3 * total) << isGas;
        EXPECT_EQ(std::exchange(warnings, {}).size(), isGas ? 1u : 0u) << "of the ratio that is taken";
    }
}

// Two places of a machine lie in other rows, and each case has its own pressures there.
TEST_F(CgnsMachines, AreComparedWithThemselvesFromPlaceToPlace) {
    loadMachine("stage", resultswriter::writeStage);
    MachineAsCgns machine;
    machine.speeds = {{"Rotor", 100}};
    for (const auto& [name, pressure] : {std::pair("low", 1e5f), {"high", 3e5f}}) {
        machine.referencePressure = pressure;
        machine.write(folder + name + ".cgns", caseName);
    }
    const auto makeLine = [](const std::string& name, const std::string& parameters) {
        make("TURBO LINE:" + name, "Option = Hub to Shroud; " + parameters);
    };
    loadFile("low.cgns");
    makeLine("Front", "Streamwise Location = 0.2");
    makeLine("Back", "Streamwise Location = 1.8");
    make("USER SCALAR VARIABLE:Rise", "Expression = Pressure ACA on Back - Pressure ACA on Front");
    const double rise = evaluate("ave(Rise)@Front");
    run("> load filename=" + folder + "high.cgns, multifile=append\n> turbo init\n");
    // An offset of the pressure cancels in the difference, so both cases have the same rise. If
    // the back came from the other case, it would be off by 2e5 Pa.
    for (const std::string own : {"low", "high"})
        EXPECT_NEAR(evaluate("ave(Rise)@CASE:" + own + ".Front"), rise, 1) << own;

    // One line for each of two runs: there is nothing else to compare.
    const auto paths = [](const std::string& own) {
        return "Turbo Domain List = /DATA READER/CASE:Case " + own + "/DOMAIN:Stator; Streamwise Location = 0.2";
    };
    makeLine("Front", paths("low"));
    makeLine("Back", paths("high"));
    // Now each line is tied to one case by its domain, and the difference is meant across the
    // cases: 3e5 - 1e5. Both lines are at 0.2, so the flow adds nothing.
    EXPECT_NEAR(evaluate("ave(Rise)@CASE:low.Front"), 2e5, 1);
    warnings.clear();
}

// Macros were run for a wheel of 12 blades, and for a whole one, and the next design has others or turns faster.
TEST_F(CgnsMachines, NameWhatStillCountsTheRowsOfTheLastOne) {
    initAnnulus();
    // "Whole" counts passages and "Speed" a rotation, as 955 rpm are 100 rad/s. Others look alike
    // but mean something else: 3600 turns seconds into hours, 12 [s] has a unit, and the 700 and
    // 1000 rpm are no speeds of a rotor.
    make("LIBRARY:\nWYL:\nEXPRESSIONS:", "Whole = 12 * massFlow()@Rotor Inlet; Hourly = 3600 * massFlow()@Rotor Inlet; "
                                         "Dozen = 12 [s] * massFlow()@Rotor Inlet; Ring = 1 * area()@Rotor Inlet; "
                                         "Speed = 955 [rev min^-1]; Power = Speed * torque_z()@Rotor Blade; "
                                         "Pulse = sin(700 [rev min^-1] * 1 [s]); "
                                         "Share = torque_z()@Rotor Blade * omega / 1000 [rev min^-1]\nEND\nEND");
    // In "Sums" the formula in B1 counts, while A1 is plain text. "Others" has the 12 in a text
    // and as a summand, not as a factor, so it must not be named.
    make("TABLE:Sums\nTABLE CELLS:", "A1 = \"12 * flow\"; B1 = \"=massFlow()@Rotor Inlet * 12\"\nEND");
    make("TABLE:Others\nTABLE CELLS:", "A1 = \"12 * flow\"; B1 = \"=12 + 2 * area()@Rotor Inlet\"\nEND");
    run("> savestate filename=" + folder + "template.cst\n");
    loadMachine("same", resultswriter::writeAnnulus);
    EXPECT_EQ(warnings, Names());
    MachineAsCgns machine;
    machine.speeds = {{"Rotor", 200}};
    machine.write(folder + "faster.cgns", caseName);
    const std::string addState = "> readstate filename=" + folder + "template.cst, load=false\n",
                      ofPassages = "'Sums', 'Whole': 12 times 'Rotor Inlet', of which the whole machine has ",
                      ofSpeed = "Nothing turns at 955 rpm in these results, but these count with it: 'Speed'.";
    // This machine has another number of passages, so the 12 no longer fits. The message comes
    // when the results are replaced, and again when a state with these expressions is added to
    // results that are open.
    loadMachine("other", resultswriter::writePassage);
    EXPECT_TRUE(wasTold(ofPassages));
    run(addState);
    EXPECT_TRUE(wasTold(ofPassages));
    run("> load filename=" + folder + "faster.cgns\n");
    EXPECT_TRUE(wasTold(ofSpeed));
    run(addState);
    EXPECT_TRUE(wasTold(ofSpeed));
    run("> unload case=Case faster\n");
    // A whole ring makes the factor 1 right and 12 wrong. When a single passage then takes its
    // place, "Ring" with its factor of 1 no longer covers the machine.
    loadMachine("ring", resultswriter::writeStage);
    EXPECT_TRUE(wasTold(ofPassages));
    loadMachine("part", resultswriter::writePassage);
    EXPECT_TRUE(wasTold("'Ring': 1 times 'Rotor Inlet', of which the whole machine has 32"));
}

// As in a session that was written for another machine: no results have been replaced.
TEST_F(CgnsMachines, NameWhatAMacroCountsThatTheyDontTell) {
    loadMachine("part", resultswriter::writePassage);
    run("> turbo init\n");
    const int passages = Periods::countPassages({ObjectDB::instance()->getAllObjectsByType("DOMAIN")[0]}).front();
    // Does what such a macro does: it sets expressions, fills a table that uses them and writes
    // it. The check has to come with the writing, as no load takes place.
    const auto runWith = [this](int count, const std::string& speed) {
        make("LIBRARY:\nWYL:\nEXPRESSIONS:",
             "Flow = " + std::to_string(count) +
                 " * abs(massFlow()@Rotor Inlet); Hourly = 3600 * abs(Flow); Power = " + speed +
                 " * (ave(Axial Direction X)@Rotor Blade * torque_x()@Rotor Blade + "
                 "ave(Axial Direction Z)@Rotor Blade * torque_z()@Rotor Blade)\nEND\nEND");
        make("TABLE:Macro\nTABLE CELLS:", "A1 = \"=Flow / Power\"; A2 = \"=Hourly\"\nEND");
        run("> table save=" + folder + "macro.csv, name=Macro\n");
    };
    // These are 957, 954 and 960 rpm, within one percent of each other, and must pass; the 1900
    // below are about twice as many.
    for (const char* speed : {"957 [rev min^-1]", "2 * pi * 15.9 [Hz]", "1440 [rpm] / 1.5"}) { // or of a generator
        runWith(passages, speed);
        EXPECT_EQ(warnings, Names()) << speed;
    }
    runWith(passages, "1900 [rev min^-1]");
    EXPECT_TRUE(wasTold("Nothing turns at 1900 rpm in these results, but these count with it: 'Power'."));
    // One passage too many, with the speed taken from the results. The message names the table,
    // and the 3600 in "Hourly" stays unmentioned.
    runWith(passages + 1, "Angular Velocity");
    EXPECT_TRUE(wasTold("'Macro': " + std::to_string(passages + 1) + " times 'Rotor Inlet', of which"));
    EXPECT_EQ(warnings, Names());
}

// Some row has as many, but not that of the place; and a whole wheel is there once.
TEST_F(CgnsMachines, NamePassagesThatAnotherRowHas) {
    const auto runWith = [this](const std::string& table, const std::string& ofStator, const std::string& ofRotor) {
        // Puts a count of the stator's passages and one of the rotor's into a single cell, each
        // beside its own place. The check has to match factor and place, not just find the number
        // somewhere in the machine.
        make("TABLE:" + table + "\nTABLE CELLS:",
             "A1 = \"=" + ofStator + " * abs(massFlow()@Stator Inlet) * (" + ofRotor +
                 " * abs(ave(Axial Direction X)@Rotor Blade * torque_x()@Rotor Blade))\"\nEND");
        run("> table save=" + folder + "table.csv, name=" + table + "\n");
    };
    loadMachine("part", resultswriter::writePassage);
    run("> turbo init\n");
    const std::vector<int> passages = Periods::countPassages({ObjectDB::instance()->getObjectByPath(domain("Stator")),
                                                              ObjectDB::instance()->getObjectByPath(domain("Rotor"))});
    const std::string ofStator = std::to_string(passages[0]), ofRotor = std::to_string(passages[1]),
                      isWhole = " times 'Rotor Blade', of which the whole machine has 1";
    runWith("Part", ofStator, ofRotor);
    EXPECT_EQ(warnings, Names());
    runWith("Part", ofRotor, ofRotor);
    EXPECT_TRUE(wasTold("'Part': " + ofRotor + " times 'Stator Inlet', of which the whole machine has " + ofStator));
    runWith("Part", "1", ofRotor);
    EXPECT_EQ(warnings, Names()) << "a single passage";
    runWith("Part", ofStator, ofRotor);

    // Another design beside it, which then gives way to a third one.
    load("ring.res", resultswriter::writeStage, ", multifile=append", 2000);
    run("> turbo init\n");
    // The ring is whole, so a factor of 1 is right in both rows, and the rotor's number of
    // passages would count it many times.
    runWith("Ring", "1", "1");
    EXPECT_EQ(warnings, Names());
    runWith("Ring", "1", ofRotor);
    EXPECT_TRUE(wasTold("'Ring': " + ofRotor + isWhole));
    // "Ring" is put right first, so that the load below leaves "Part" alone to be named: its case
    // now holds a whole ring, and its factors are those of a passage.
    runWith("Ring", "1", "1");
    run("> load filename=" + folder + "ring.res, multifile=append, case=Case part\n");
    EXPECT_TRUE(wasTold("'Part': " + ofRotor + isWhole));
}

// A session with these inputs is played for the next pump.
TEST_F(CgnsMachines, NameNumbersAtPlacesThatTheyTellOtherwise) {
    loadMachine("pump", resultswriter::writePumpAnnulus);
    MachineAsCgns machine;
    machine.speeds = {{"Rotor", 100}};
    for (const char* file : {"water.cgns", "next.cgns"})
        machine.write(folder + file, caseName);
    loadFile("water.cgns");
    // These fit the file: 957 rpm for 954.93, and 990 kg/m^3 for a density of 1000. Small
    // differences like these are passed over. Each round below changes one input, so a message can
    // have but one cause.
    const std::map<std::string, std::string> own = {
        {"Inlet Region", "Stator Inlet"},   {"Outlet Region", "Rotor Outlet"},
        {"Rotor Blades", "Rotor Blade"},    {"Machine Axis", "z"},
        {"Rotation Speed", "957 [rpm]"},    {"Inlet Passages", "12"},
        {"Rotor Passages", "12"},           {"Total Pressure", "Total Pressure in Stn Frame"},
        {"Liquid Density", "990 [kg m^-3]"}};
    for (const auto& [input, value, told] :
         {std::tuple("Rotation Speed", "957 [rpm]", ""),
          {"Rotation Speed", "1450 [rpm]", "1450 [rpm], but 'Angular Velocity' is 954.93 [rpm] at 'Rotor Blade'"},
          {"Liquid Density", "780 [kg m^-3]", "780 [kg m^-3], but 'Density' is 1000 [kg m^-3] at 'Stator Inlet'"},
          {"Machine Axis", "x", "the torque about the X axis, but 'Rotor Blade' turns about another one"}}) {
        SCOPED_TRACE(value);
        std::map<std::string, std::string> inputs = own;
        inputs[input] = value;
        runMacro("pumpPerform.cse", inputs);
        run("> table save=" + folder + "pump.csv, name=Pump Performance\n");
        EXPECT_TRUE(!*told || wasTold(told));
        EXPECT_EQ(warnings, Names());
    }
    // The expression holds the same speed as the table. After the next file is loaded, the message
    // must name it, too, and not stop at the table.
    make("LIBRARY:\nWYL:\nEXPRESSIONS:", "Own = 1450 [rpm] * torque_z()@Rotor Blade\nEND\nEND");
    std::map<std::string, std::string> inputs = own;
    inputs["Rotation Speed"] = "1450 [rpm]";
    runMacro("pumpPerform.cse", inputs);
    run("> load filename=" + folder + "next.cgns\n");
    EXPECT_TRUE(wasTold("these count with it: 'Own'")) << "beside a table that counts with the same";
}

TEST_F(CgnsMachines, NameTablesThatTakeSeveralRotorsForOne) {
    loadMachine("pump", resultswriter::writePumpAnnulus);
    MachineAsCgns machine;
    for (const double speed : {100, 50}) {
        // First both rows turn at 100, then the stator at 50. The table multiplies the torque of
        // both by the highest speed, which is right as long as they share it.
        machine.speeds = {{"Rotor", 100}, {"Stator", speed}};
        machine.write(folder + std::to_string(int(speed)) + ".cgns", caseName);
    }
    loadFile("100.cgns");
    make("SURFACE GROUP:Blades", "Location List = Rotor Blade, Stator Blade");
    make("TABLE:Power\nTABLE CELLS:", "A1 = \"=torque_z()@Blades * maxVal(abs(Angular Velocity))@Blades\"\nEND");
    run("> table save=" + folder + "power.csv, name=Power\n");
    EXPECT_EQ(warnings, Names());
    run("> load filename=" + folder + "50.cgns\n");
    EXPECT_TRUE(wasTold("a single rotor, but 'Blades' is of several"));
}

// Numbers that may mean anything count only if they were those of the flow.
TEST_F(CgnsMachines, NameWhatStillCountsTheFlowOfTheLastOne) {
    loadMachine("pump", resultswriter::writePumpAnnulus);
    MachineAsCgns machine;
    for (const float speed : {50, 80}) {
        // Water of 1000 kg/m^3 has a dynamic pressure of 1250 kPa at 50 m/s and of 3200 kPa at 80.
        machine.velocityAt = [speed](const Triplet&) { return Triplet(0, 0, speed); };
        machine.write(folder + "at " + std::to_string(int(speed)) + ".cgns", caseName);
    }
    loadFile("at 50.cgns");
    // "Cp" and "Reference" hold the dynamic pressure of the first flow, in bar and in kPa. "Bars"
    // has 12 bar, which is near but not it, and "Weight" multiplies a density by gravity: both
    // must stay unnamed.
    make("LIBRARY:\nWYL:\nEXPRESSIONS:", "Cp = (Pressure - 1 [bar]) / 12.5 [bar]; Bars = Pressure / 12 [bar]; "
                                         "Reference = 1250 [kPa]; Weight = 1000 [kg m^-3] * 9.81\nEND\nEND");
    run("> load filename=" + folder + "at 80.cgns\n");
    EXPECT_TRUE(wasTold("a dynamic pressure of 3200 [kPa] now, but these still count with 1250 [kPa]: 'Reference'."));
    // A solver writes its file again.
    const auto copy = [this](const std::string& name) {
        std::filesystem::copy_file(folder + name, folder + "run.cgns",
                                   std::filesystem::copy_options::overwrite_existing);
    };
    // The same name with other contents: the file is overwritten between two loads. What the
    // numbers meant has to be remembered from the first load, since the old contents are gone.
    copy("at 50.cgns");
    loadFile("run.cgns");
    make("TABLE:Wall\nTABLE CELLS:", "A1 = \"=maxVal(Pressure / 12.5 [bar])@Rotor Blade\"\nEND");
    run("> table save=" + folder + "wall.csv, name=Wall\n");
    copy("at 80.cgns");
    run("> load filename=" + folder + "run.cgns\n");
    EXPECT_TRUE(wasTold("still count with 12.5 [bar]: 'Cp', 'Wall'."));
    EXPECT_EQ(errors, Names());
}

// A session that was written for a slower flow: no results have been replaced.
TEST_F(CgnsMachines, NameTheDynamicPressureOfAMacroThatNoFlowHas) {
    loadMachine("pump", resultswriter::writePumpAnnulus);
    MachineAsCgns machine;
    machine.velocityAt = [](const Triplet&) { return Triplet(0, 0, 80); };
    machine.write(folder + "at 80.cgns", caseName);
    loadFile("at 80.cgns");
    // 32 bar is the dynamic pressure at 80 m/s, so the macro is right with it; 12.5 bar belongs to
    // 50 m/s. No load comes between, so the check has to run when the table is saved.
    for (const char* pressure : {"32 [bar]", "12.5 [bar]"}) {
        runMacro("cpPolar.cse", {{"Boundary", "Rotor Blade"},
                                 {"Slice Normal", "Z"},
                                 {"Slice Position", "0 [m]"},
                                 {"Plot Axis", "X"},
                                 {"Free Stream Pressure", "1 [bar]"},
                                 {"Dynamic Pressure", pressure}});
        warnings.clear(); // there may be no blade
        run("> table save=" + folder + "cp.csv, name=Cp Polar Plot\n");
        const std::string all = StringUtilities::vectorToString(warnings, "\n"),
                          told = "has a dynamic pressure of 32 [bar] now, but these still count with";
        EXPECT_EQ(all.find(told) != std::string::npos, pressure == std::string("12.5 [bar]")) << all;
        warnings.clear();
    }
}

// Nor do their torques.
TEST_F(CgnsMachines, DontAddUpWhereRowsHaveUnlikePassages) {
    for (const bool arePassages : {false, true}) {
        loadMachine("machine", arePassages ? resultswriter::writePassage : resultswriter::writeStage);
        run("> turbo init\n");
        // In whole rings the torques of both rows add up; of passages, each row would have to be
        // multiplied by its own number first. An average of pressure needs no such factor, so it
        // brings no message.
        make("SURFACE GROUP:Blades", "Location List = Rotor Blade, Stator Blade");
        evaluate("torque_z()@Blades");
        evaluate("areaAve(Pressure)@Blades");
        EXPECT_TRUE(!arePassages || wasTold("'Blades' has one of "));
        EXPECT_EQ(warnings, Names());
    }
    // 32 * torque counts passages, while 32 * pi under an area is geometry with the same number in
    // it.
    make("TABLE:Power\nTABLE CELLS:", "B1 = \"=32 * torque_z()@Rotor Blade\"\nEND");
    make("TABLE:Circles\nTABLE CELLS:", "B1 = \"=area()@Rotor Blade / (32 * pi)\"\nEND");
    const std::string save = "> table save=" + folder + "power.csv, name=Power\n";
    run(save);
    // With two instances the rotor shows two passages, so 16 such pairs make the machine and 32 is
    // twice too many. The table of circles is saved after the change as well and must stay quiet.
    setDomain("Rotor", "Number of Data Instances = 2");
    run("> table save=" + folder + "circles.csv, name=Circles\n");
    EXPECT_EQ(warnings, Names());
    run(save);
    EXPECT_TRUE(wasTold("'Power': 32 times 'Rotor Blade', of which the whole machine has 16"));
}

// What only circles passes no surface of revolution, though flat faces lean at the sides of a passage. Here air flows
// outwards, in a layer along the hub.
TEST_F(CgnsMachines, LeaveSwirlOutOfAveragesByMass) {
    initAnnulus();
    const double middle = evaluate("(minVal(Radius)@Rotor + maxVal(Radius)@Rotor) / 2");
    MachineAsCgns machine;
    machine.place = [](const Triplet& p) {
        // The distance along the axis becomes the radius and the radius becomes the depth, while
        // the angle stays. A point at radius 1.5 and z = 0.4 goes to radius 0.5 and z = -1.5, so
        // what ran along the axis runs outwards.
        const float radius = std::hypot(p.x(), p.y()), longer = (0.1f + p.z()) / radius;
        return Triplet(p.x() * longer, p.y() * longer, -radius);
    };
    // The air circles ten times as fast as it moves outwards, and beyond the middle it circles
    // only. Through a facet that leans a little, the swirl is large beside the true flow.
    machine.velocityAt = [&](const Triplet& p) {
        const float outwards = p.z() > -middle ? 100 : 0;
        return Triplet(outwards * p.x() - 1000 * p.y(), outwards * p.y() + 1000 * p.x(), 0);
    };
    machine.write(folder + "swirl.cgns", caseName);
    loadFile("swirl.cgns");
    // Has one whole wave over the 30 degrees of a passage, so it averages to 1 by area. Swirl
    // counted as mass would weigh some parts of the wave more than others and move the average by
    // mass.
    make("USER SCALAR VARIABLE:Ripple", "Expression = 1 + cos(12 * Theta)");
    make("TURBO LINE:Line", "Option = Hub to Shroud; Streamwise Location = 0.5; Span Points = 6");
    const std::vector<float> byMass = along("Line", "Ripple MCA on Line"), byArea = along("Line", "Ripple ACA on Line");
    ASSERT_FALSE(byMass.empty());
    for (size_t i = 0; i < byMass.size(); ++i)
        EXPECT_NEAR(byMass[i], byArea[i], 0.02) << i;
}

// Vanes alone: the file names no axis, neither of a rotor nor of periodic sides.
TEST_F(CgnsMachines, RunRoundTheAxisOfTheirWalls) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    run("> turbo init\n");
    const double hub = evaluate("minVal(Radius)@Rotor"), shroud = evaluate("maxVal(Radius)@Rotor");
    MachineAsCgns machine;
    using Place = Triplet (*)(const Triplet&);
    // Swapping the coordinates in a circle keeps the handedness of the machine and puts its axis
    // on x, y or z.
    const std::map<std::string, Place> places = {{"X", [](const Triplet& p) { return Triplet(p.z(), p.x(), p.y()); }},
                                                 {"Y", [](const Triplet& p) { return Triplet(p.y(), p.z(), p.x()); }},
                                                 {"Z", [](const Triplet& p) { return p; }}};
    for (const auto& [axis, place] : places) {
        machine.place = place;
        machine.write(folder + "about " + axis + ".cgns", caseName);
    }
    for (const auto& [axis, place] : places) {
        SCOPED_TRACE(axis);
        loadFile("about " + axis + ".cgns");
        EXPECT_NEAR(evaluate("minVal(Radius)@Rotor"), hub, 1e-5);
        EXPECT_NEAR(evaluate("maxVal(Radius)@Rotor"), shroud, 1e-5);
        EXPECT_NEAR(evaluate("areaAve(Span Normalized)@Rotor Shroud"), 1, 1e-5);
        const ZAQObject& rotor =
            *ObjectDB::instance()->getObjectByPath("/DATA READER/CASE:Case about " + axis + "/DOMAIN:Rotor");
        // names tell the sides of the passage
        EXPECT_NEAR(std::abs(DomainInstances::findDrawnCopies(rotor, 1).angle), 30, 1e-3);
    }
    loadFile("about X.cgns");
    caseName = "Case about X";
    // For this file Z is the wrong axis, so the highest radius changes visibly. As the user's
    // choice it must still survive saving and reading the state, even with the results loaded
    // anew.
    setDomain("Rotor", "Principal Axis = Z");
    const double chosen = evaluate("maxVal(Radius)@Rotor");
    EXPECT_GT(std::abs(chosen - shroud), 0.01);
    run("> savestate filename=" + folder + "chosen.cst\n");
    run("> readstate filename=" + folder + "chosen.cst, mode=overwrite, load=true\n");
    EXPECT_NEAR(evaluate("maxVal(Radius)@Rotor"), chosen, 1e-5) << "the axis of the user";
    load("duct.res", resultswriter::writeDuct, "");
    // A plain duct has no axis to find, neither in the file nor in its shape. The Z axis is taken,
    // and the user is told.
    machine.write(folder + "box.cgns", "Case duct");
    run("> load filename=" + folder + "box.cgns\n");
    warnings.clear();
    run("> turbo setup_cyl\n");
    EXPECT_TRUE(wasTold("name no axis of rotation, so the Z axis is taken"));
}

// Blocks in a row, of which some turn about z at an x of their own: the others have the axis of what they touch.
TEST_F(CgnsMachines, TurnAboutTheAxisBesideThemWhereTheFileHasSeveral) {
    using namespace cgnsNodes;
    struct Way {
        const char* name;
        int blocks;
        bool hasJoints, hasSides;        // of the whole row, about x = 7
        std::map<size_t, double> rotors; // by block, from 0
        std::vector<double> axes;
        bool isTold;
    };
    // Blocks between two rotors take the axis of the nearer one. With five in a row the middle one
    // is as near to either: it gets the first one's axis, and the user is told. With four there is
    // no such tie. Without joints the same axes come out, but a message is due. Where periodic
    // sides name an axis, blocks that don't turn have that one, at x = 7.
    for (const auto& [name, blocks, hasJoints, hasSides, rotors, axes, isTold] :
         {Way{"two in a room", 5, true, false, {{0, 1}, {4, 9}}, {1, 1, 1, 9, 9}, true},
          {"two in rooms of their own", 4, true, false, {{0, 1}, {3, 9}}, {1, 1, 9, 9}, false},
          {"one machine", 5, true, false, {{0, 1}, {4, 1}}, {1, 1, 1, 1, 1}, false},
          {"no joints", 4, false, false, {{0, 1}, {3, 9}}, {1, 1, 9, 9}, true},
          {"periodic sides", 4, true, true, {{1, 1}, {2, 9}}, {7, 1, 9, 7}, false},
          {"periodic sides and one rotor", 3, true, true, {{1, 1}}, {7, 1, 7}, false}}) {
        SCOPED_TRACE(name);
        Nodes zones = BlockGrid{.blocks = {blocks, 1, 1}, .hasJoints = hasJoints, .isPeriodic = hasSides}.makeZones();
        for (const auto& [block, x] : rotors)
            zones[block].children.push_back(
                {"Turning",
                 "RotatingCoordinates_t",
                 {},
                 {array("RotationCenter", Reals{x, 1, 0}), array("RotationRateVector", Reals{0, 0, 10})}});
        // Goes down through all nodes, since the periodic data lie inside of the joints, and
        // replaces their contents by an axis at x = 7.
        const std::function<void(Nodes&)> turn = [&](Nodes& nodes) {
            for (Node& node : nodes)
                if (node.label == "Periodic_t")
                    node.children = {array("RotationCenter", Reals{7, 1, 0}), array("RotationAngle", Reals{0, 0, 1})};
                else
                    turn(node.children);
        };
        turn(zones);
        writeFile(folder + name + ".cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + name + ".cgns\n> turbo setup_cyl\n");
        std::vector<double> found;
        for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
            found.push_back(domain->getFloatArray("Current Rotation Axis From").at(0));
        EXPECT_EQ(found, axes);
        const std::string told = StringUtilities::vectorToString(std::exchange(warnings, {}), '\n');
        EXPECT_EQ(told.find("name several axes of rotation") != std::string::npos, isTold) << told;
    }
}

// The stator's passage is half as wide as the rotor's, so each row has a part of the joint for itself.
TEST_F(CgnsMachines, HaveDiscsInTheJointOfUnlikePassages) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    MachineAsCgns machine;
    machine.blockOf = [](const MachineAsCgns::Element& element) {
        // 15 degrees is half of the passage. Elements of the stator beyond that are left out while
        // the rotor keeps its 30 degrees, so half of the rotor's side of the joint faces nothing.
        const bool isBeyond = element.centre.y() > element.centre.x() * std::tan(pi / 12);
        return element.domain == "Stator" && isBeyond ? "" : element.domain;
    };
    machine.velocityAt = [](const Triplet&) { return Triplet(0, 0, 10); };
    const Names rows = {"Rotor", "Stator"};
    for (const std::string& row : rows) {
        machine.speeds = {{row, 100}};
        machine.write(folder + row + " turns.cgns", caseName);
    }
    for (const std::string& row : rows) {
        SCOPED_TRACE(row);
        loadFile(row + " turns.cgns");
        // Both points are at z = 0, so the cone is a flat disc from radius 1 to 2, right in the
        // joint. Over 30 degrees its area is pi * (4 - 1) / 12 = pi / 4: the part where both rows
        // meet may be counted only once.
        make("TURBO SURFACE:Disc", "Option = Cone; Point 1 = 1 [m], 0 [m], 0 [m]; Point 2 = 2 [m], 0 [m], 0 [m]");
        EXPECT_NEAR(evaluate("area()@Disc"), pi / 4, 0.005);
        EXPECT_NEAR(evaluate("areaAve(Pressure LCA on Disc)@Disc"), evaluate("areaAve(Pressure)@Disc"), 1);
        make("PLANE:Joint", "Option = XY Plane; Z = 0 [m]"); // sees the flow from one of the two rows
        EXPECT_NEAR(evaluate("areaAve(Velocity)@Disc") / evaluate("areaAve(Velocity)@Joint"), 1, 1e-4);
    }
}

// A state holds what its own results told, and what the user has chosen. Only that is meant for others.
TEST_F(CgnsMachines, KeepTheirAxisUnderTheStateOfAnother) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    run("> turbo init\n");
    const double shroud = evaluate("maxVal(Radius)@Rotor");
    MachineAsCgns machine;
    // Writes two files at a time: one in which nothing names the axis, and one with a turning
    // rotor. The speeds are cleared first, as the call before has left some.
    const auto writeBoth = [&](const std::string& axis) {
        machine.speeds.clear();
        machine.write(folder + "about " + axis + ".cgns", caseName);
        machine.speeds = {{"Rotor", 100}}; // of which the file tells the axis
        machine.write(folder + "turning about " + axis + ".cgns", caseName);
    };
    writeBoth("Z");
    machine.place = [](const Triplet& p) { return Triplet(p.z(), p.x(), p.y()); };
    writeBoth("X");

    const std::string asAdded = ", mode=append, load=false", asWhole = ", mode=overwrite, load=false";
    // The state comes from a case about one axis and is laid over a case about another. The last
    // column is the axis that must result: that of the second file, unless the user chose one, as
    // in the last case.
    const struct {
        std::string from, to, choice, mode, axis;
    } cases[] = {{"about X", "about Z", "Number of Data Instances = 3", asAdded, "Z"},
                 {"about X", "about Z", "Number of Data Instances = 3", asWhole, "Z"},
                 {"about Z", "about X", "Number of Data Instances = 3", asAdded, "X"},
                 {"about Z", "about X", "Number of Data Instances = 3", asWhole, "X"},
                 {"turning about X", "turning about Z", "Number of Data Instances = 3", asAdded, "Z"},
                 {"turning about X", "about Z", "Number of Data Instances = 3", asWhole, "Z"},
                 {"about X", "about Z", "Principal Axis = Y", asAdded, "Y"}};
    for (const auto& [from, to, choice, mode, axis] : cases) {
        SCOPED_TRACE(from + mode + ", " + choice);
        run("> close\n");
        run("> load filename=" + folder + from + ".cgns\n> turbo setup_cyl\n");
        caseName = "Case " + from;
        setDomain("Rotor", choice);
        // The state is read while the second file is open, with load=false, so that file stays.
        // The coordinates are set up after that, when an axis left over from the state would show.
        run("> savestate filename=" + folder + "other.cst, mode=overwrite\n> close\n> load filename=" + folder + to +
            ".cgns\n> readstate filename=" + folder + "other.cst" + mode + "\n> turbo setup_cyl\n");
        warnings.clear(); // of units that the file leaves out, and of the axis
        const size_t equals = choice.find(" = ");
        EXPECT_EQ(value("/DATA READER/CASE:Case " + to + "/DOMAIN:Rotor", choice.substr(0, equals)),
                  choice.substr(equals + 3));
        const std::string others = axis == "X" ? "Y^2 + Z^2" : axis == "Y" ? "X^2 + Z^2" : "X^2 + Y^2";
        expectEqual("Rotor", "Radius", "sqrt(" + others + ")", 1e-5);
        if (axis != "Y") // chosen for the rotor alone
            expectEqual("Stator", "Radius", "sqrt(" + others + ")", 1e-5);
        // The highest radius is that of the shroud about the right axis. With Y chosen by the user
        // the axis doesn't fit this machine, and the radius must show that.
        EXPECT_EQ(std::abs(evaluate("maxVal(Radius)@Rotor") - shroud) < 1e-5, axis != "Y");
    }
}

// What the user has asked of the first machine holds for the second, too. Where its file tells an axis, that counts.
TEST_F(CgnsMachines, GetTheCoordinatesOfTheOneThatTheyComeBeside) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    MachineAsCgns machine;
    machine.write(folder + "first.cgns", caseName);
    machine.write(folder + "second.cgns", caseName);
    // Names the blocks for one file, then goes back to the default function, so that the fourth
    // file has the plain names again.
    machine.blockOf = [](const MachineAsCgns::Element& element) { return "New " + element.domain; };
    machine.write(folder + "renamed.cgns", caseName);
    machine.blockOf = MachineAsCgns().blockOf;
    machine.speeds = {{"Rotor", 100}};
    machine.write(folder + "turning.cgns", caseName);

    const std::string y = "Rotation Axis Type = Principal Axis; Principal Axis = Y; Axis From File = Custom";
    // `axis` is the one expected for the second machine. It takes over the user's Y from the
    // first, even if its domains are called otherwise, but not where its own file tells an axis.
    // Without any action on the first, the second gets no coordinates at all, for which "" stands.
    const struct {
        std::string second, actions, choice, axis;
    } cases[] = {{"second", "> turbo setup_cyl\n> turbo more_vars\n", "", "Z"},
                 {"second", "> turbo setup_cyl\n> turbo more_vars\n", y, "Y"},
                 {"renamed", "> turbo setup_cyl\n> turbo more_vars\n", y, "Y"},
                 {"turning", "> turbo setup_cyl\n> turbo more_vars\n", y, "Z"},
                 {"second", "> turbo init\n> turbo more_vars\n", "", "Z"},
                 {"second", "", "", ""}};
    for (const auto& [second, actions, choice, axis] : cases) {
        SCOPED_TRACE(actions + second + " " + choice);
        run("> close\n> load filename=" + folder + "first.cgns\n" + actions);
        caseName = "Case first";
        for (const char* name : {"Rotor", "Stator"})
            if (!choice.empty())
                setDomain(name, choice);
        run("> load filename=" + folder + second + ".cgns, multifile=append\n");
        warnings.clear(); // of units that the file leaves out, and of the axis
        const std::string rotor =
            "/DATA READER/CASE:Case " + second + "/DOMAIN:" + (second == "renamed" ? "New " : "") + "Rotor";
        if (axis.empty()) {
            EXPECT_FALSE(exists("/SCALAR VARIABLE:Radius"));
            continue;
        }
        const std::vector<float> radii = scalar("Radius", rotor), x = scalar("X", rotor),
                                 other = scalar(axis == "Y" ? "Z" : "Y", rotor);
        ASSERT_FALSE(radii.empty());
        for (size_t i = 0; i < radii.size(); ++i)
            ASSERT_NEAR(radii[i], std::hypot(x[i], other[i]), 1e-5);
        EXPECT_EQ(scalar("Velocity Radial", rotor).size(), radii.size());
        EXPECT_EQ(value(rotor, "Domain Type"), actions.starts_with("> turbo init") ? "Turbo Component" : "Normal");
    }
    // Coordinates are asked for the first case by name, so the second doesn't get them; a query
    // there says which command makes them.
    run("> turbo setup_cyl, case=Case first\n");
    warnings.clear();
    evaluate("volumeAve(Radius)@CASE:second.Rotor");
    EXPECT_TRUE(wasTold("It is made by '> turbo setup_cyl'."));
}

TEST_F(CgnsMachines, GetTheRowsThatTheirNextRunAdds) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    MachineAsCgns machine;
    // The settings add up from file to file: at first both rows flow, then the stator becomes
    // metal, and at last it is absent, which leaves the rotor alone in the file that is loaded
    // first.
    machine.speeds = {{"Rotor", 100}};
    machine.write(folder + "stage.cgns", caseName);
    machine.solids = {"Stator"};
    machine.write(folder + "metal.cgns", caseName);
    machine.absent = {"Stator"};
    machine.write(folder + "first.cgns", caseName);
    const struct {
        std::string actions, next;
        bool isRow;
    } cases[] = {
        {"> turbo init\n", "stage", true}, {"> turbo init\n", "metal", false}, {"> turbo setup_cyl\n", "stage", false}};
    // The next file replaces the first or comes beside it. In both ways a stator that appears
    // becomes a row if the first was initialized; metal doesn't, and nothing does where
    // cylindrical coordinates alone were asked for.
    for (const std::string way : {"", ", multifile=append"})
        for (const auto& [actions, next, isRow] : cases) {
            SCOPED_TRACE(actions + next + way);
            run("> close\n> load filename=" + folder + "first.cgns\n" + actions);
            run("> load filename=" + folder + next + ".cgns" + way + "\n");
            warnings.clear(); // of units that the file leaves out
            caseName = "Case " + next;
            EXPECT_EQ(value(domain("Rotor"), "Initialized Components") == "Rotor", actions == "> turbo init\n");
            EXPECT_EQ(value(domain("Stator"), "Initialized Components") == "Stator", isRow);
            EXPECT_EQ(value(domain("Stator"), "Failed Components"), "");
        }
}

TEST_F(CgnsMachines, RepeatTheirPassageRoundTheAxisOfItsWalls) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    MachineAsCgns machine;
    machine.place = [](const Triplet& p) { return Triplet(p.y(), p.z(), p.x()); };
    machine.write(folder + "passage.cgns", caseName);
    run("> load filename=" + folder + "passage.cgns\n");
    caseName = "Case passage";
    warnings.clear(); // of units that the file leaves out
    // Copies need an axis, and the file gives none. It is found from the walls when the copies are
    // asked for, and the user is told.
    setDomain("Rotor", "Number of Copies = 3");
    EXPECT_TRUE(wasTold("run round the Y axis"));
    const ZAQObject& rotor = *ObjectDB::instance()->getObjectByPath(domain("Rotor"));
    EXPECT_NEAR(std::abs(DomainInstances::findDrawnCopies(rotor, 1).angle), 30, 1e-3); // names tell the sides
    setDomain("Rotor", "Number of Copies = 1; Number of Data Instances = 12");         // isn't told again
    // Twelve instances of 30 degrees close the ring, so the means of X and Z over the hub are 0 if
    // they were turned about Y.
    EXPECT_NEAR(evaluate("areaAve(X)@Rotor Hub"), 0, 1e-4);
    EXPECT_NEAR(evaluate("areaAve(Z)@Rotor Hub"), 0, 1e-4);
}

// A whole ring tells its axis wherever it lies. A passage or a ring that is bent leaves several.
TEST_F(CgnsMachines, TellAnAxisThatTheirWallsSurround) {
    // Bends the straight axis into an arc of radius 5 in the plane y = 3, about a centre at x = 7,
    // with z as the angle in radians. The origin goes to (2, 3, 0). The cross-sections stay round,
    // but no single line runs through the middles of all.
    const auto bend = [](const Triplet& p) {
        const double angle = p.z(), radius = 5 - p.x();
        return Triplet(float(7 - radius * std::cos(angle)), p.y() + 3, float(radius * std::sin(angle)));
    };
    // Of these, the slanted ring alone tells its axis, as a line through a point. The slanted
    // passage and the bent ring fall back to Z, so their radii aren't compared below.
    const struct {
        const char* name;
        std::string (*write)(const std::string&, int64_t);
        std::function<Triplet(const Triplet&)> place;
        const char* told;
    } rows[] = {{"stage", resultswriter::writeStage, slant, "run round the line through ("},
                {"bent", resultswriter::writeStage, bend, "so the Z axis is taken"},
                {"passage", resultswriter::writePassage, slant, "so the Z axis is taken"}};
    for (const auto& [name, write, place, told] : rows) {
        SCOPED_TRACE(name);
        loadMachine(name, write, 20000);
        run("> turbo init\n");
        const Numbers own = measure({"minVal(Radius)@Rotor", "maxVal(Radius)@Rotor"});
        MachineAsCgns machine;
        machine.place = place;
        machine.write(folder + "elsewhere.cgns", caseName);
        run("> load filename=" + folder + "elsewhere.cgns\n> turbo setup_cyl\n");
        EXPECT_TRUE(wasTold(told));
        if (std::string(told).starts_with("run")) {
            EXPECT_NEAR(evaluate("minVal(Radius)@Rotor"), own.at("minVal(Radius)@Rotor"), 1e-4);
            EXPECT_NEAR(evaluate("maxVal(Radius)@Rotor"), own.at("maxVal(Radius)@Rotor"), 1e-4);
        }
    }
}
