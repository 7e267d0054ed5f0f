#include "Corvane/src/loading/tests/EngineFixture.h"

#include <numbers>

using namespace yol;

namespace {

// Cuts that lie in the joint of domains, or of copies of one, beside it, in the mesh and at its ends: each face and
// each line counts once.
class Joints : public EngineFixture {
  protected:
    struct Case {
        std::string object; // "TYPE; parameter; parameter"
        double size;        // m^2 of faces, m of lines
    };
    void expectSizes(const std::vector<Case>& cases) {
        for (const Case& c : cases) {
            std::string text = c.object;
            text.insert(text.find(';'), ": Cut");
            for (size_t at = 0; (at = text.find(';', at)) != std::string::npos;)
                text[at] = '\n';
            run(text + "\nEND\n");
            const bool isLine = c.object.starts_with("LINE") || c.object.starts_with("POLYLINE");
            EXPECT_NEAR(evaluate(isLine ? "length()@Cut" : "area()@Cut"), c.size, 1e-3 * c.size) << c.object;
            run("> delete " + c.object.substr(0, c.object.find(';')) + ":Cut\n");
        }
        EXPECT_TRUE(errors.empty()) << errors.front();
    }
};

} // namespace

TEST_F(Joints, OfDomainsCountOnce) {
    load("half-duct.res", resultswriter::writeHalfDuct, "", 64);
    const std::string plane = "PLANE; Option = YZ Plane; ", line = "LINE; Line Type = Cut; ";
    expectSizes({
        {plane + "X = 0 [m]", 1},
        {plane + "X = 0.5 [m]", 1},
        {plane + "X = 1 [m]", 1},
        {plane + "X = 1.001 [m]", 1},
        {plane + "X = 2 [m]", 1},
        {plane + "X = 1 [m]; Domain List = Back", 1},
        {plane + "X = 1 [m]; Domain List = Front", 1},
        {plane + "X = 1 [m]; Plane Bound = Rectangular; Direction 1 Bound = 0.3; Direction 2 Bound = 0.3", 0.09},
        {"ISOSURFACE; Variable = X; Value = 1 [m]", 1},
        {line + "Point 1 = 1, 0, 0.5; Point 2 = 1, 0.5, 0.5", 0.5},
        {line + "Point 1 = 0.2, 0.3, 0.3; Point 2 = 1, 0.3, 0.3", 0.8},
        {line + "Point 1 = 0, 0, 0; Point 2 = 2, 0, 0", 2},
    });
}
