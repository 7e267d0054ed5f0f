// What comes in through an inlet beside walls that warm the flow from there on.

#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <cmath>

using namespace yol;

// Air of 300 K and 3 m/s comes in over a floor of 350 K, on which it rests. Layers on it grow with the root of the way.
// The same holds for what else the flow carries.
TEST_F(CgnsWriters, TellThatTheSameComesInEverywhere) {
    constexpr int high = 6;
    struct Case {
        const char* name;
        double before;                 // the way since the layers began
        double (*more)(double height); // that comes in there
        double mean, highest;          // at the inlet
    };
    const auto none = [](double) { return 0.; };
    for (const auto& [name, before, more, mean, highest] :
         {Case{"even", 0, none, 300, 300}, Case{"with layers", 12, none, 311.4, 341.7},
          Case{"a stream into each block", 0, [](double height) { return height > high ? 20. : 0.; }, 310, 320},
          Case{"two streams into one", 0, [](double height) { return height > 3 ? 20. : 0.; }, 316.5, 320}}) {
        SCOPED_TRACE(name);
        const auto layerAt = [&](double x, double y) { return std::exp(-y / (0.8 * std::sqrt(x + before))); };
        BlockGrid grid{.blocks = {1, 2, 1}, .cells = {6, high, 2}};
        grid.pressure = [&](double x, double y, double) { return 300 + more(y) + 50 * layerAt(x, y); };
        Nodes zones = grid.makeZones();
        grid.pressure = [&](double x, double y, double) { return 3 - 3 * layerAt(x, y); };
        const Nodes speeds = grid.makeZones();
        const auto fieldsOf = [](const Node& zone) {
            return std::ranges::find(zone.children, "FlowSolution_t", &Node::label)->children;
        };
        for (size_t i = 0; i < zones.size(); ++i) {
            const Reals temperatures = std::get<Reals>(fieldsOf(zones[i])[1].data), still(temperatures.size());
            Reals shares;
            for (const double temperature : temperatures)
                shares.push_back(temperature / 1000);
            for (Node& part : zones[i].children) {
                if (part.label == "FlowSolution_t")
                    part.children = {part.children[0],
                                     array("Temperature", temperatures),
                                     array("MassFractionH2O", shares),
                                     array("VelocityX", std::get<Reals>(fieldsOf(speeds[i])[1].data)),
                                     array("VelocityY", still),
                                     array("VelocityZ", still)};
                for (Node& child : part.children)
                    if (child.name == "Low X")
                        child.data = "BCInflow";
            }
        }
        open({base("Base", 3, zones)});
        run("PLANE:Across\n  Option = YZ Plane\n  X = 0 [m]\nEND\n");
        for (const char* place : {"Low X", "Across"}) {
            EXPECT_NEAR(calculate("areaAve", place, "Temperature"), mean, 1) << place;
            EXPECT_NEAR(calculate("areaAve", place, "MassFractionH2O"), mean / 1000, 1e-3) << place;
        }
        EXPECT_NEAR(calculate("maxVal", "Low X", "Temperature"), highest, 1);
    }
}
