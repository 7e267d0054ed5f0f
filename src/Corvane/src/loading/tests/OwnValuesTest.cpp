// Values that no domain has: of surfaces in the results, of particle tracks, of what flows around a body. Every plot on
// such a place shows them, whoever has asked for what before.

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

using namespace yol;
using namespace yol::cgnsNodes;

namespace {

// A surface that has Pressure where the cube around it has none, and Load at all; they double with the timestep.
std::string writeSurface(const std::string& path, int64_t) {
    // Each factor stands for one timestep. The highest Pressure sits on the last corner and is 4
    // times the factor, so 4 in First and 8 in Second. A plot that keeps values of the wrong step
    // is therefore off by a factor of two, far beyond the tolerance below.
    const auto field = [](double factor) {
        return Nodes{array("Pressure", Reals{factor, 2 * factor, 3 * factor, 4 * factor}),
                     array("VelocityX", Reals(4, 0)), array("VelocityY", Reals(4, 0)),
                     array("VelocityZ", Reals(4, factor))};
    };
    // CGNS keeps these names in fields of 32 characters, hence 5 + 27 and 6 + 26. With other
    // padding the second name would not begin where a reader looks for it.
    const std::string names = std::string("First") + std::string(27, ' ') + "Second" + std::string(26, ' ');
    // Two by two corners with one cell between them. Z rises with Y, so the square stands slanted
    // in space.
    const Node wall = with(zone("Wall", {2, 2, 1, 1, 0, 0},
                                {array("CoordinateX", Reals{0, 1, 0, 1}), array("CoordinateY", Reals{0, 0, 1, 1}),
                                 array("CoordinateZ", Reals{0, 0, 1, 1})}),
                           {solution("First", field(1)),
                            solution("Second", field(2)),
                            {"Steps", "ZoneIterativeData_t", {}, {array("FlowSolutionPointers", names)}}});
    // Two times for the two pointers of the zone, in the same order.
    const Node times{"Times", "BaseIterativeData_t", Ints{2}, {array("TimeValues", Reals{0, 1})}};
    writeFile(path, {base("Base", 2, {times, wall})});
    return {};
}

// Plots, with what follows on their name. All show the whole place.
struct Plot {
    const char* type;
    const char* name;
    const char* settings;
};
const Plot group{"SURFACE GROUP", "Group", ""};
// The limit lies far below the X of the wall, which runs from 0 to 1, so nothing of it is cut off
// and its maximum stays on the clip.
const Plot clip{"ISO CLIP", "Clip", "  ISO CLIP LIMITER: Low\n    Variable = X\n    Value = -100\n  END\n"};
const Plot points{"POINT CLOUD", "Points", "  Locator Sampling Method = Vertex\n"};
const Plot arrows{"VECTOR", "Arrows", "  Locator Sampling Method = Vertex\n  Variable = Velocity\n"};
const Plot bands{"CONTOUR", "Bands", "  Contour Range = Local\n"};

struct Place {
    const char* file;
    std::string (*write)(const std::string&, int64_t);
    const char* name;
    const char* variable;
    const char* domains;
    const char* otherTimestep; // none
    std::vector<Plot> plots;
};
const Place places[] = {
    {"wall.cgns", writeSurface, "Wall", "Pressure", "All Domains", "1", {group, clip, points, arrows, bands}},
    {"body.res",
     resultswriter::writeImmersedBody,
     "Body Skin",
     "Pressure",
     "All Immersed Solids",
     "0",
     {group, clip, points, bands}},
    {"swirl.res",
     resultswriter::writeSwirl,
     "Res PT for Drops",
     "Drops.Particle Time",
     "All Domains",
     "",
     {clip, points}},
};

} // namespace

class OwnValues : public EngineFixture {};

TEST_F(OwnValues, AreOnAllThatIsMadeOfTheirPlace) {
    for (const Place& place : places) {
        load(place.file, place.write);
        for (const Plot& plot : place.plots)
            run(std::string(plot.type) + ": " + plot.name + "\n  Location List = " + place.name + "\n  Domain List = " +
                place.domains + "\n  Colour Variable = " + place.variable + "\n" + plot.settings + "END\n");
        const auto expectValues = [&] {
            const std::string question = "maxVal(" + std::string(place.variable) + ")@";
            // The type of the plot is the key, so a place may list each type once. Of two alike,
            // the later would replace the earlier before it was compared.
            std::map<std::string, double> found; // before somebody asks the place itself
            for (const Plot& plot : place.plots)
                found[plot.type] = evaluate(question + plot.name);
            const double value = evaluate(question + place.name);
            // The tolerance is a share of the value, 0.0008 for 8, so this works just for places
            // whose maximum is above zero.
            for (const auto& [plot, onPlot] : found)
                EXPECT_NEAR(onPlot, value, 1e-4 * value) << plot << " on " << place.name;
        };
        expectValues();
        run("> forceupdate\n");
        expectValues();
        if (*place.otherTimestep)
            run("> load timestep=" + std::string(place.otherTimestep) + "\n");
        expectValues();
        // The next place uses names such as Clip and Points again, so they have to be free before
        // its file is loaded.
        for (const Plot& plot : place.plots)
            run("> delete " + std::string(plot.name) + "\n");
        // The message is built only when the check fails, so front() is not called on an empty
        // list.
        EXPECT_TRUE(errors.empty()) << errors.front();
        EXPECT_TRUE(warnings.empty()) << warnings.front();
    }
}
