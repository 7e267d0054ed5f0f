/*
 * Writes one blade passage of a radial machine and the ring behind it as a single zone with two
 * element sets. Two mapping functions bend unit blocks into shape, makeBlock names their surfaces,
 * and append joins the second block to the first without merging vertices. The faces between the
 * blocks coincide, so an interface connects them. Pressure and velocity are formulas of the
 * position that fit the same geometry.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace resultswriter {

namespace {

using std::numbers::pi;

// Hub and shroud of the impeller are quarters of circles around one point of the meridional plane, at z = 0.
constexpr double bendRadius = 0.5; // of that point, and of the impeller's outlet
// At z = 0 the hub starts at r = 0.5 - 0.4 = 0.1 and the shroud at 0.25; at r = 0.5 they end at z
// = 0.4 and 0.25.
constexpr double hubBend = 0.4, shroudBend = 0.25;
constexpr double outletRadius = 0.8; // of the diffuser
constexpr int passages = 12;
constexpr double pitch = 2 * pi / passages;
constexpr double wrapAngle = 0.6; // by which the blades turn back
constexpr double speed = 10;

// Where the mesh passes inlet, leading edge, trailing edge and outlet: parts of its cells, of the hub, of the shroud.
using Stations = std::array<double, 4>;
constexpr Stations cellParts{0, 0.2, 0.8, 1}, hubParts{0, 0.15, 0.85, 1}, shroudParts{0, 0.3, 0.75, 1};

// Maps parts of the cells to parts of the wall, linearly between stations. For i = 0.5 the middle
// section applies, half of it done: 0.5 on the hub, but 0.525 on the shroud.
double partOfWall(const Stations& wall, double i) {
    const size_t k = i < cellParts[1] ? 0 : i < cellParts[2] ? 1 : 2;
    return std::lerp(wall[k], wall[k + 1], (i - cellParts[k]) / (cellParts[k + 1] - cellParts[k]));
}

Position toCartesian(double z, double r, double theta) {
    return {r * std::cos(theta), r * std::sin(theta), z};
}

// The lines from hub to shroud are straight, and so are the edges of the blade.
Position inImpeller(double i, double j, double k) {
    const double onHub = pi / 2 * partOfWall(hubParts, i), onShroud = pi / 2 * partOfWall(shroudParts, i);
    // Stays 0 ahead of the leading edge and 1 behind the trailing edge, so the passage turns only
    // along the blade.
    const double alongBlade = std::clamp((i - cellParts[1]) / (cellParts[2] - cellParts[1]), 0.0, 1.0);
    // Half the blade's thickness as an angle: zero at both edges and up to 6 % of the pitch
    // between them. It is taken from both sides of the passage, as half a blade lies on each.
    const double halfWidth = 0.06 * pitch * std::sin(pi * alongBlade);
    return toCartesian(std::lerp(hubBend * std::sin(onHub), shroudBend * std::sin(onShroud), j),
                       bendRadius - std::lerp(hubBend * std::cos(onHub), shroudBend * std::cos(onShroud), j),
                       -wrapAngle * alongBlade * alongBlade + std::lerp(halfWidth, pitch - halfWidth, k));
}

// At i = 0 this equals inImpeller at i = 1 for each j and k: r = 0.5, the same z, and angles from
// -0.6 on. Changing one of the two opens the gap between the blocks.
Position inDiffuser(double i, double j, double k) {
    return toCartesian(std::lerp(hubBend, shroudBend, j), std::lerp(bendRadius, outletRadius, i),
                       pitch * k - wrapAngle);
}

Zone makeBlock(const std::string& name, const std::array<int, 3>& cells, Position (*position)(double, double, double),
               bool hasBlade) {
    BlockMesh mesh;
    mesh.cells = cells;
    mesh.position = position;
    mesh.surface = [&](BlockMesh::Side side, int i, int, int) {
        constexpr const char* names[] = {" inlet", " outlet", " hub", " shroud", " per1", " per2"};
        // The middle of the cell, which can't fall on a station. With 10 cells along the passage,
        // cells 2 to 7 have middles from 0.25 to 0.75 and belong to the blade.
        const double part = (i + 0.5) / cells[0];
        const bool isBlade = hasBlade && side >= BlockMesh::kLow && part > cellParts[1] && part < cellParts[2];
        return name + (isBlade ? " blade" : names[side]);
    };
    return mesh.makeZone("Machine", {name + " passage"});
}

// The block becomes the second element set, with vertices of its own.
void append(Zone& zone, Zone block) {
    // Vertex numbers must shift before the block's vertices are added, since the shift is the
    // number of vertices already there.
    for (int32_t& vertex : block.elementSets[0].vertices)
        vertex += static_cast<int32_t>(zone.vertices.size());
    for (Surface& surface : block.surfaces) {
        // Elements count on through the sets of a zone: behind 40 elements, the block's element 1
        // becomes 41. Only the first set is counted, so this works for one appended block.
        for (Surface::Face& face : surface.faces)
            face.element += zone.elementSets[0].size();
        zone.surfaces.push_back(std::move(surface));
    }
    zone.vertices.insert(zone.vertices.end(), block.vertices.begin(), block.vertices.end());
    zone.elementSets.push_back(std::move(block.elementSets[0]));
    // Volumes refer to element sets by numbers from 1, so this is the set just added.
    zone.volumes.push_back({block.volumes[0].name, {2}});
}

Model makeModel(int64_t cells) {
    // The impeller has 5 across^3 cells and the diffuser across^3: 6000 cells give across = 10.
    // Five cells for each one across put the stations 0.2 and 0.8 on cell borders, and at least 2
    // are kept.
    const int across = std::max(2, static_cast<int>(std::lround(std::cbrt(static_cast<double>(cells) / 6))));
    Zone zone = makeBlock("impeller", {5 * across, across, across}, inImpeller, true);
    append(zone, makeBlock("diffuser", {across, across, across}, inDiffuser, false));
    zone.settings = {{"Reference Pressure", "101325 [Pa]"},
                     {"Rotation Axis", "0 0 0 0 0 1"},
                     {"Rotating", "true"},
                     {"Angular Velocity", "100 [radian s^-1]"}};
    Model model;
    model.zones.push_back(std::move(zone));
    // Surface names join the block's name and the ending chosen in makeBlock, so both places must
    // change together.
    model.boundaries = {{"Entry", "Machine", "INLET", {"impeller inlet"}},
                        {"Exit", "Machine", "OUTLET", {"diffuser outlet"}},
                        {"Gap Side 1", "Machine", "INTERFACE", {"impeller outlet"}},
                        {"Gap Side 2", "Machine", "INTERFACE", {"diffuser inlet"}},
                        {"Hub", "Machine", "WALL", {"impeller hub", "diffuser hub"}},
                        {"Shroud", "Machine", "WALL", {"impeller shroud", "diffuser shroud"}},
                        {"Blade", "Machine", "WALL", {"impeller blade"}},
                        {"Periodic Side 1", "Machine", "PERIODIC", {"impeller per1", "diffuser per1"}},
                        {"Periodic Side 2", "Machine", "PERIODIC", {"impeller per2", "diffuser per2"}}};
    model.interfaces = {{"Gap", "Gap Side 1", "Gap Side 2"},
                        {"Periodic",
                         "Periodic Side 1",
                         "Periodic Side 2",
                         Interface::Kind::rotational,
                         {Position{0, 0, 0}, Position{0, 0, 1}}}};
    return model;
}

// The first record stands for the domain, the others for its element sets. None tells regions or the pitch.
void writeComponents(solverfile::DataSetWriter& file) {
    file.writeStrings({"R/TURBO/NAME"}, {"Machine", "Impeller", "Diffuser"});
    for (int32_t record = 0; record < 3; ++record) {
        const std::string tag = "TC" + std::to_string(record + 1);
        file.writeStrings({"R/TURBO/INFO", tag}, settingLines({{"Domain", "Machine"},
                                                               {"Split Domain", record == 0 ? "true" : "false"},
                                                               {"Machine Type", "Centrifugal Compressor"}}));
        // Record 1 gets element set 1, the impeller, and record 2 gets set 2, the diffuser; the
        // domain's own record has none.
        if (record > 0)
            file.write({"R/TURBO/KES", tag}, std::vector<int32_t>{record});
    }
}

Position velocityAt(const Position& p) {
    const double r = std::hypot(p[0], p[1]);
    // The angle around the centre of the bends: 0 at the inlet, where the flow is axial, and pi/2
    // at r = 0.5, where it is radial. Beyond that radius the angle stays there, or the flow would
    // turn back along z.
    const double bend = r < bendRadius ? std::atan2(p[2], bendRadius - r) : pi / 2;
    const double outwards = speed * std::sin(bend);
    // Dividing by r is possible because the mesh begins at r = 0.1 and never reaches the axis.
    return {outwards * p[0] / r, outwards * p[1] / r, speed * std::cos(bend)};
}

} // namespace

std::string writeImpeller(const std::string& fileName, int64_t cells) {
    constexpr int32_t step = 100;
    ResultsWriter results(fileName, makeModel(cells));
    results.setSetting("Turbo", "true");
    results.addTimestep({step, 0, step});
    results.write(variables::pressure, 0, step,
                  [](const Position& p) { return static_cast<float>(1000 * std::hypot(p[0], p[1])); });
    results.write(variables::velocity, 0, step, velocityAt);
    results.writeConstant(variables::density, 0, step, {1});
    writeComponents(results.file());
    results.close();
    return "Domain Machine, one of 12 passages about z: the components Impeller and, behind it, Diffuser.\n"
           "The impeller's hub and shroud are quarter circles of 0.4 m and 0.25 m around r = 0.5 m, z = 0; the "
           "diffuser runs on to r = 0.8 m.\n"
           "At the distance d from that centre the span is (0.4 - d) / 0.15, and the way from inlet to outlet is "
           "pi/2 d + 0.3 m long.\n"
           "The blade's edges are straight: from 15 % of the hub to 30 % of the shroud, and from 85 % to 75 %.\n"
           "Pressure = 1000 r. The flow follows the walls at 10 m/s, without swirl; it doesn't keep its mass.\n";
}

} // namespace resultswriter
