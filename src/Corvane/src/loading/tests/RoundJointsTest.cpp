// A bore in a solid, or a pin in a fluid. The mesh has flat faces there, and the true radius lies beside them.

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <fstream>
#include <numbers>

using namespace yol;
using namespace yol::cgnsNodes;

namespace {

constexpr double radius = 2, ofFluid = 300, ofSolid = 400;
constexpr int around = 24;
// How far the middle of a flat face lies within the true radius, here 0.017. Depths in the tests
// are multiples of it, as it is the width of the zone where mesh and true shape disagree.
const double sagitta = radius * (1 - std::cos(std::numbers::pi / around)); // of the mesh

struct Ways {
    const char* name;
    bool isPin;
    int blocks = 1; // of the fluid; the solid has one
    bool isInCells = false;
};

// A ring of cells about z, which may turn on their way along it, or about the bent axis of an elbow.
struct Form {
    const char* name = "";
    // The colons are needed, as the plain name would mean the member itself.
    int around = ::around;
    double twist = 0; // radian per length
    double bend = 0;  // radius of the axis
    int rows = 2;
    double warmer = 0; // each layer of nodes than the one within

    // Places are given as if the axis were straight, and the tests use this for their points, too,
    // so that a point keeps its position relative to the cells when these turn or bend.
    std::array<double, 3> getPlace(double r, double angle, double along) const {
        const double turned = angle + twist * along, x = r * std::cos(turned), y = r * std::sin(turned);
        if (bend == 0)
            return {x, y, along};
        // The axis becomes an arc about a line at x = -bend, and along is the length on it: 6
        // along a bend of 5.6 are 1.07 radian. At along = 0 the place is that of the straight
        // form.
        const double way = along / bend;
        return {(bend + x) * std::cos(way) - bend, y, (bend + x) * std::sin(way)};
    }
};

// A part of it: a fluid when it has a pressure.
Node makeRing(const std::string& name, double inner, int first, int last, bool isFluid, bool isInCells,
              double thickness = 1, const Form& form = {}) {
    constexpr int layers = 3;
    // The ring may be one part of the whole, from mesh line first to last. Its seam at last then
    // holds nodes of its own, at the same places as the next part's.
    const int count = last - first, rows = form.rows;
    Reals xyz[3];
    for (int k = 0; k <= rows; ++k)
        for (int j = 0; j <= layers; ++j)
            for (int i = first; i <= last; ++i) {
                // The remainder gives the last line of a full ring the very angle 0 of the first,
                // so that the two agree to the last digit.
                const double angle = 2 * std::numbers::pi * (i % form.around) / form.around;
                const std::array place = form.getPlace(inner + thickness * j / layers, angle, k);
                for (size_t c = 0; c < 3; ++c)
                    xyz[c].push_back(place[c]);
            }
    const auto values = size_t(isInCells ? count * layers * rows : (count + 1) * (layers + 1) * (rows + 1));
    Reals temperatures(values, isFluid ? ofFluid : ofSolid);
    // Values at nodes run around first, then outwards, so dividing by the nodes of one arc tells
    // the layer, from 0 at the inner radius to 3. Values in cells stay even.
    for (size_t i = 0; !isInCells && i < values; ++i)
        temperatures[i] += form.warmer * double(i / size_t(count + 1) % (layers + 1));
    Nodes fields{location(isInCells ? "CellCenter" : "Vertex"), array("Temperature", temperatures)};
    if (isFluid)
        fields.push_back(array("Pressure", Reals(values, 5)));
    return with(zone(name, {count + 1, layers + 1, rows + 1, count, layers, rows, 0, 0, 0},
                     {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                {solution("Values", fields)});
}

// Writes meshes into the folder of the fixture, loads them and draws surfaces for them. Gas has
// 300 and metal 400, so that a single temperature tells in which of both the engine has found a
// place.
class RoundJoints : public EngineFixture {
  protected:
    void open(const Ways& way) {
        // A pin is metal from radius 1 to 2 with the gas from 2 to 3 around it, and a bore the
        // reverse. Both share the nodes on the true radius.
        Nodes zones{makeRing("Metal", way.isPin ? radius - 1 : radius, 0, around, false, way.isInCells)};
        for (int i = 0; i < way.blocks; ++i)
            zones.push_back(makeRing("Gas " + std::to_string(i + 1), way.isPin ? radius : radius - 1,
                                     around * i / way.blocks, around * (i + 1) / way.blocks, true, way.isInCells));
        const std::string path = folder + "joint.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\n");
    }

    // An open cylinder of flat strips from one end of the mesh to the other, or beyond both.
    void drawCylinder(const std::string& name, double r, int strips, double beyond = 0) {
        std::ofstream file(folder + name + ".stl");
        file << "solid " << name << "\n";
        const auto addTriangle = [&](std::initializer_list<std::pair<int, int>> corners) {
            file << "facet normal 0 0 0\nouter loop\n";
            // The mesh ends at z = 0 and 2 by default, and beyond adds the same length at both
            // ends. The corners lie on r, so the strips themselves run inside of it, the more so
            // the fewer they are.
            for (const auto& [strip, z] : corners)
                file << "vertex " << r * std::cos(2 * std::numbers::pi * strip / strips) << " "
                     << r * std::sin(2 * std::numbers::pi * strip / strips) << " " << (z ? 2 + beyond : -beyond)
                     << "\n";
            file << "endloop\nendfacet\n";
        };
        for (int i = 0; i < strips; ++i) {
            addTriangle({{i, 0}, {i + 1, 0}, {i + 1, 1}});
            addTriangle({{i, 0}, {i + 1, 1}, {i, 1}});
        }
        file << "endsolid\n";
        // Has to come before the command, which reads the file: until then some of it may only be
        // in the buffer.
        file.close();
        run("USER SURFACE: " + name + "\n  Option = From STL File\n  Input File = " + folder + name +
            ".stl\n  File Units = m\nEND\n");
    }
};

const Ways ways[] = {{"a bore", false},
                     {"a pin", true},
                     {"a bore with values in cells", false, 1, true},
                     {"a bore in four blocks", false, 4},
                     {"a bore with a block for each face", false, around},
                     {"a pin in four blocks", true, 4}};

} // namespace

TEST_F(RoundJoints, AreWhereTheirRadiusIs) {
    for (const Ways& way : ways) {
        SCOPED_TRACE(way.name);
        open(way);
        // Counted in sagittas from the true radius into the metal, negative into the fluid. At
        // depth 0 the point lies on the true radius, and then the fluid is expected.
        for (const double depth : {-1.5, 0., 1.5, 6.})        // in the solid
            for (const double share : {0., 0.15, 0.5, 0.8}) { // of the way from one mesh line to the next
                // Into the metal is outwards for a bore and inwards for a pin. At a depth of 1.5
                // the radius is 2.026 or 1.974.
                const double r = radius + (way.isPin ? -depth : depth) * sagitta;
                // Half of the way is where the flat face is furthest from the true radius. In a
                // bore a point there at depth 0 lies in a cell of metal, but belongs to the fluid.
                const double angle = 2 * std::numbers::pi * (5 + share) / around;
                const std::string place =
                    std::to_string(r * std::cos(angle)) + ", " + std::to_string(r * std::sin(angle)) + ", ";
                run("POINT: Tap\n  Point = " + place + "0.7\nEND\nLINE: Along\n  Point 1 = " + place +
                    "0.1\n  Point 2 = " + place + "1.9\nEND\nLINE: Cut\n  Point 1 = " + place +
                    "0.1\n  Point 2 = " + place + "1.9\n  Line Type = Cut\nEND\n");
                const double right = depth > 0 ? ofSolid : ofFluid;
                // An exact comparison, as a value blended from both sides would be as wrong as
                // that of the other side.
                EXPECT_EQ(evaluate("probe(Temperature)@Tap"), right) << depth << ", " << share;
                for (const char* line : {"Along", "Cut"})
                    EXPECT_NEAR(evaluate(std::string("lengthAve(Temperature)@") + line), right, 1e-3)
                        << line << ", " << depth << ", " << share;
            }
    }
}

TEST_F(RoundJoints, AreWhereTheirRadiusIsAlsoWhereTheyBendOrTheirCellsTurn) {
    constexpr int rows = 6;
    // Counts points on a spiral that goes nearly once around, from 0.1 to 6.1 radian, while it
    // climbs from 0.3 to 5.59 along the axis. It needs forms with 6 rows to stay inside.
    const auto countTaps = [&](const Form& form, double r, double value) {
        int count = 0;
        for (int i = 0; i < 24; ++i) {
            const auto [x, y, z] = form.getPlace(r, 0.1 + 0.261 * i, 0.3 + 0.23 * i);
            run("POINT: Tap\n  Point = " + std::to_string(x) + ", " + std::to_string(y) + ", " + std::to_string(z) +
                "\nEND\n");
            count += evaluate("probe(Temperature)@Tap") == value;
        }
        return count;
    };
    const std::string path = folder + "joint.cgns";
    const Form forms[] = {{"twisted", 24, 0.1, 0, rows},
                          {"coarse", 12, 0.2, 0, rows},
                          {"elbow", 24, 0, 5.6, rows},
                          {"both", 24, 0.1, 7, rows}};
    for (const bool isPin : {false, true})
        for (const Form& form : forms) {
            SCOPED_TRACE(std::string(form.name) + (isPin ? ", pin" : ", bore"));
            // The gas is outside when there is a pin, and the metal is outside when there is none.
            // So whichever is outside begins at radius, and the other ends there.
            const auto make = [&](bool isFluid) {
                return makeRing(isFluid ? "Gas" : "Metal", isFluid == isPin ? radius : radius - 1, 0, form.around,
                                isFluid, false, 1, form);
            };
            writeFile(path, {base("Base", 3, {make(false), make(true)})});
            run("> load filename=" + path + "\n");
            EXPECT_EQ(countTaps(form, radius, ofFluid), 24);
            // 0.2 is well beyond the sagitta, which is 0.068 for the coarse form with 12 faces, so
            // nothing but metal may answer.
            EXPECT_EQ(countTaps(form, radius + (isPin ? -0.2 : 0.2), ofSolid), 24);
            // What follows is drawn along a straight z axis and does not fit a bent one.
            if (form.bend != 0)
                continue;
            // A line that winds through the twisted faces is whole.
            const std::string place = std::to_string(radius * std::cos(std::numbers::pi / form.around)) + ", 0, ";
            run("LINE: Along\n  Point 1 = " + place + "0.1\n  Point 2 = " + place + "5.9\n  Line Type = Cut\nEND\n");
            // Its distance from the axis is that of the middle of a flat face. As the faces turn
            // along z, it passes from one zone to the other again and again, and neither a gap nor
            // a piece counted twice may change the 5.8.
            EXPECT_NEAR(evaluate("length()@Along"), 5.8, 0.15);
            run("SURFACE OF REVOLUTION: Wall\n  Option = Cylinder\n  Principal Axis = Z\n  Meridional Point 1 = 0, 2\n"
                "  Meridional Point 2 = 6, 2\n  Meridional Points = 20\n  Theta Points = 100\nEND\n");
            EXPECT_NEAR(evaluate("area()@Wall"), 2 * std::numbers::pi * radius * rows, 0.1);
            EXPECT_NEAR(evaluate("areaAve(Temperature)@Wall"), ofFluid, 0.2);
        }
    // The gas alone, from 1 to 2. Points on the true radius lie outside its flat faces, in no cell
    // at all, and still have to have its value.
    writeFile(path, {base("Base", 3, {makeRing("Gas", 1, 0, 12, true, false, 1, forms[1])})});
    run("> load filename=" + path + "\n");
    EXPECT_EQ(countTaps(forms[1], radius, ofFluid), 24) << "a pipe without its metal";
}

// The flat faces of a flow around a pin cut into that, and points on it lie in cells. So they do in a bore of what is
// solid.
TEST_F(RoundJoints, OfPinsHaveTheirOwnValuesInAThermalLayer) {
    // A step of 100 for each layer of nodes, which are 1/3 apart, makes 300 K per length. A small
    // error in radius thus shows up clearly in the temperature.
    const Form form{"", 12, 0, 0, 2, 100}, evenly{"", 12};
    const std::string path = folder + "joint.cgns";
    const struct {
        const char *name, *domains;
        bool isFluid, isAlone;
    } layers[] = {{"a flow around a pin", "All Domains", true, true},
                  {"a flow around a pin of metal", "All Domains", true, false},
                  {"metal around a bore", "Layer", false, true},
                  {"metal around a flow", "Layer", false, false}};
    for (const auto& [name, domains, isFluid, isAlone] : layers) {
        SCOPED_TRACE(name);
        Nodes zones{makeRing("Layer", radius, 0, form.around, isFluid, false, 1, form)};
        // The other kind of matter, at one even temperature that differs from the wall's by 100,
        // so that a value from the wrong side is noticed, too.
        if (!isAlone)
            zones.push_back(makeRing("Within", radius - 1, 0, form.around, !isFluid, false, 1, evenly));
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\n");
        const double atWall = isFluid ? ofFluid : ofSolid;
        // Where the layer is metal, it has to be named, as on the true radius the fluid comes
        // first among all domains.
        const std::string end = "\n  Domain List = " + std::string(domains) + "\nEND\n";
        const auto evaluateAt = [&](double r, double share) { // of the way from one mesh line to the next
            const auto [x, y, z] = form.getPlace(r, 2 * std::numbers::pi * (5 + share) / form.around, 0.7);
            run("POINT: Tap\n  Point = " + std::to_string(x) + ", " + std::to_string(y) + ", " + std::to_string(z) +
                end);
            return evaluate("probe(Temperature)@Tap");
        };
        // Halfway between the mesh lines a point on the true radius lies 0.07 deep in the layer by
        // the flat cells, which would be 21 K from the wall's value. All shares have to give the
        // wall itself.
        for (const double share : {0., 0.1, 0.3, 0.5})
            EXPECT_NEAR(evaluateAt(radius, share), atWall, 1) << share;
        // In a flat cell halfway between the lines, the depth follows from the radius at which the
        // corners would be: 2.25 / cos(15 degrees) - 2 = 0.329 instead of 0.25. That is still
        // within the first layer, and 98.8 K above the wall.
        const double inCell = (radius + 0.25) / std::cos(std::numbers::pi / form.around) - radius;
        EXPECT_NEAR(evaluateAt(radius + 0.25, 0.5), atWall + 3 * inCell * form.warmer, 0.1) << "in the layer";
        // On a mesh line nothing is flattened, so the depth counts as it is, 0.03 * 3 layers =
        // 0.09 of a step. Only the wall itself has the wall's value, not a zone around it.
        EXPECT_NEAR(evaluateAt(radius + 0.03, 0), atWall + 0.09 * form.warmer, 0.1) << "a hair before the pin";
        EXPECT_NEAR(evaluateAt(radius + 0.95, 0), atWall + 2.85 * form.warmer, 0.1) << "before the wall around it";
        // Its faces show the wall, and so do their corners, from which gradients come, up to the ends of the mesh.
        run("SURFACE OF REVOLUTION: Wall\n  Option = Cylinder\n  Principal Axis = Z\n  Meridional Point 1 = 0, 2\n"
            "  Meridional Point 2 = 2, 2\n  Meridional Points = 5\n  Theta Points = 100" +
            end);
        // The extremes tell of single faces or corners that took their value from within the
        // layer, which the mean would hide.
        for (const char* function : {"minVal", "maxVal", "areaAve"})
            EXPECT_NEAR(evaluate(function + std::string("(Temperature)@Wall")), atWall, 1) << function;
    }
}

TEST_F(RoundJoints, OfFineAndCoarseMeshesAreCutOnce) {
    const std::string path = folder + "joint.cgns";
    // With unlike counts the flat faces of the two rings overlap in some places and leave gaps in
    // others, both in the same picture of the circle.
    const auto cut = [&](int around, int outerAround, double gap, const std::string& variable, const char* value) {
        const Form inner{"", around}, outer{"", outerAround};
        writeFile(path, {base("Base", 3,
                              {makeRing("Gas", radius - 1, 0, around, true, false, 1, inner),
                               makeRing("Metal", radius + gap, 0, outerAround, false, false, 1, outer)})});
        run("> load filename=" + path + "\nUSER SCALAR VARIABLE: Place\n  Expression = " + variable +
            "\nEND\nISOSURFACE: Cut\n  Variable = Place\n  Value = " + value + "\nEND\n");
        // Dividing by 2 pi and the height of 2 turns the area back into a radius. Where both
        // meshes were cut it would be too large, and in a gap too small.
        return evaluate("area()@Cut") / (2 * std::numbers::pi * 2); // the circle's radius, and those of both
    };
    for (const auto& [around, outerAround] : {std::pair(48, 24), std::pair(24, 48), std::pair(12, 60)}) {
        SCOPED_TRACE(around);
        EXPECT_NEAR(cut(around, outerAround, 0, "sqrt(X^2+Y^2)", "2 [m]"), radius, 0.03);
        EXPECT_NEAR(evaluate("areaAve(Temperature)@Cut"), ofFluid, 0.1);
    }
    // The variable has this value on both walls, at 2 and at 2.1, which are 0.1 apart and must not
    // be taken for one. The sum of their radii is 4.1.
    EXPECT_NEAR(cut(48, 24, 0.1, "abs(sqrt(X^2+Y^2)-2.05 [m])", "0.05 [m]"), 2 * radius + 0.1, 0.03)
        << "both walls of a thin shell";
}

// Their strips are wider than the faces of the mesh, and cut through the pin.
TEST_F(RoundJoints, HaveTheValuesOfTheFluidOnCoarseDrawings) {
    for (const bool isPin : {false, true}) {
        SCOPED_TRACE(isPin ? "pin" : "bore");
        open({"", isPin});
        // The middle of a strip is at 2 * cos(pi / strips), so 12 strips reach in to 1.932, while
        // the faces of the mesh reach to 1.983. With 50 strips the drawing is finer than the mesh.
        for (const int strips : {12, 20, 24, 50}) {
            drawCylinder("joint" + std::to_string(strips), radius, strips);
            EXPECT_NEAR(evaluate("areaAve(Temperature)@joint" + std::to_string(strips)), ofFluid, 1e-3) << strips;
        }
        // Reaches 0.5 beyond both ends of the mesh, where there is nothing to take a value from,
        // hence the wider tolerance.
        drawCylinder("longer", radius, 14, 0.5);
        EXPECT_NEAR(evaluate("areaAve(Temperature)@longer"), ofFluid, 0.1);
        // Clearly in the metal. For the bore even the middles of the strips are at 2.3 * cos(15
        // degrees) = 2.22, outside the true radius.
        drawCylinder("inside", isPin ? radius - 0.3 : radius + 0.3, 12);
        EXPECT_NEAR(evaluate("areaAve(Temperature)@inside"), ofSolid, 1e-3);
        // 2.5 sagittas are 0.043, and the 50 strips stay within 0.004 of their radius. So a
        // drawing this near to the wall, but on purpose beside it, has to show the metal.
        drawCylinder("beside", radius + (isPin ? -2.5 : 2.5) * sagitta, 50);
        EXPECT_NEAR(evaluate("areaAve(Temperature)@beside"), ofSolid, 1e-3);
    }
}

// Its strips are wider than the faces of the mesh, and lie further inside the shaft than the oil is thick.
TEST_F(RoundJoints, ShowTheFilmOnACoarseDrawingOfAShaft) {
    const std::string path = folder + "film.cgns";
    // There is no metal in the file, only oil 0.02 thick.
    writeFile(path, {base("Base", 3, {makeRing("Oil", radius, 0, around, true, false, 0.02)})});
    run("> load filename=" + path + "\n");
    drawCylinder("shaft", radius, 16);
    // The pressure is 5 everywhere in the oil. The strips lie up to 0.038 inside the radius, and
    // any spot that found no oil would make the integral smaller than 5 times the area.
    EXPECT_NEAR(evaluate("areaInt(Pressure)@shaft"), 5 * evaluate("area()@shaft"), 1e-3);
}

// As where a round bed of a catalyst begins, which the gas passes outwards or inwards.
TEST_F(RoundJoints, HaveWhatComesToThem) {
    for (const double ahead : {1., -1.}) {
        Nodes zones;
        for (const bool isBed : {false, true}) {
            // Both rings are fluids with values in cells, so here the direction of the flow
            // decides between them, not the kind of matter.
            zones.push_back(makeRing(isBed ? "Bed" : "Core", isBed ? radius : radius - 1, 0, around, true, true));
            Nodes& fields = zones.back().children.back().children;
            const auto temperature = std::ranges::find(fields, "Temperature", &Node::name);
            Reals& values = std::get<Reals>(temperature->data);
            // makeRing gave both the temperature of the gas, so the bed is set apart here.
            values.assign(values.size(), isBed ? ofSolid : ofFluid);
            Reals along[2];
            for (size_t i = 0; i < values.size(); ++i) {
                // Values run around first, and the half leads to the middle of the cell. The flow
                // is straight outwards or inwards with speed 1.
                const double angle = 2 * std::numbers::pi * (double(i % around) + 0.5) / around;
                along[0].push_back(ahead * std::cos(angle));
                along[1].push_back(ahead * std::sin(angle));
            }
            // Made before fields grows: after the first push_back the reference to the
            // temperatures may no longer be valid.
            const Reals none(values.size()), one(values.size(), 1);
            for (const auto& [name, field] :
                 {std::pair("VelocityX", along[0]), {"VelocityY", along[1]}, {"VelocityZ", none}, {"Density", one}})
                fields.push_back(array(name, field));
        }
        const std::string path = folder + "bed.cgns";
        writeFile(path, {base("Base", 3, zones)});
        run("> load filename=" + path + "\n");
        drawCylinder("Entry", radius, 5 * around);
        // The average has to be that of the side the gas comes from, the core when it goes
        // outwards and the bed when it goes inwards. A mean of both would be 350.
        EXPECT_NEAR(evaluate("massFlowAve(Temperature)@Entry"), ahead > 0 ? ofFluid : ofSolid, 2) << ahead;
    }
}
