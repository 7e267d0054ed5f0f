#include "CgnsBlockGrid.h"
#include "io/samples/CgnsDuct.h"
#include "testing/TestFolder.h"
#include "yol/DataInterfaceBase/ElementFaces.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/CgnsModule.h"

#include <climits>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace yol {
namespace {

using Point = CgnsDuct::Point;

class PlainNames : public UserNameGeneratorIF {
    std::string modifyUserName(const std::string& name, int, std::string& tag) override {
        tag = " Part";
        return "/" + name;
    }
};

class Cgns : public FolderTest {
  protected:
    Cgns() {
        writeCgnsDuct(folder + "duct.cgns");
        duct = open("duct.cgns");
    }

    std::unique_ptr<TROVDIImp> open(const std::string& file) const {
        DIOpenOptions options;
        options.file = folder + file;
        options.caseName = "duct";
        options.generator = std::make_unique<PlainNames>();
        return CgnsModule().open(std::move(options));
    }

    // The volume that the element's faces enclose; negative when they point inwards.
    static double volume(const trovdi::DIDomainGeometry& mesh, const trovdi::DIElementSet& set, int element) {
        double sum = 0;
        for (int face = 1; face <= trovdi::faceCount(set.shapeType); ++face)
            sum += fluxOfPosition(mesh, set, element, face);
        return sum / 3;
    }

    static Point areaOf(const trovdi::DIDomainGeometry& mesh, const trovdi::DIElementSet& set, int element, int face) {
        Point area = {};
        const auto corners = trovdi::faceNodes(set.shapeType, face);
        const Point a = vertex(mesh, set, element, corners[0]);
        for (size_t i = 1; i + 1 < corners.size(); ++i) {
            const Point b = vertex(mesh, set, element, corners[i]), c = vertex(mesh, set, element, corners[i + 1]);
            for (size_t d = 0; d < 3; ++d) {
                const size_t e = (d + 1) % 3, f = (d + 2) % 3;
                area[d] += ((b[e] - a[e]) * (c[f] - a[f]) - (b[f] - a[f]) * (c[e] - a[e])) / 2;
            }
        }
        return area;
    }

    static Point vertex(const trovdi::DIDomainGeometry& mesh, const trovdi::DIElementSet& set, int element,
                        int corner) {
        const float* xyz = &mesh.coordinates[size_t(set.connectivity[size_t(element * set.stride + corner)] - 1) * 3];
        return {xyz[0], xyz[1], xyz[2]};
    }

    static double fluxOfPosition(const trovdi::DIDomainGeometry& mesh, const trovdi::DIElementSet& set, int element,
                                 int face) {
        const Point area = areaOf(mesh, set, element, face);
        const Point p = vertex(mesh, set, element, trovdi::faceNodes(set.shapeType, face)[0]); // plane faces
        return area[0] * p[0] + area[1] * p[1] + area[2] * p[2];
    }

    std::unique_ptr<TROVDIImp> duct;
};

TEST_F(Cgns, BecomesDomainsWithElementsTheRightWayRound) {
    EXPECT_EQ(CgnsModule().recognise(folder + "duct.cgns"), "CGNS");
    EXPECT_EQ(duct->getDomainNames(), (std::vector<std::string>{"/Block", "/Cells"}));
    trovdi::DIDomainGeometry mesh;
    double total = 0;
    std::set<int> shapes;
    for (const std::string& domain : duct->getDomainNames()) {
        mesh = duct->getDomainGeometry(domain);
        for (const trovdi::DIElementSet& set : mesh.elementSets)
            for (int element = 0; element < set.count; ++element) {
                const double size = volume(mesh, set, element);
                EXPECT_GT(size, 0.1) << domain << " set " << set.number;
                total += size;
                shapes.insert(set.shapeType);
            }
    }
    EXPECT_NEAR(total, 5, 1e-6);
    EXPECT_EQ(shapes, (std::set{5, 6, 7}));
}

TEST_F(Cgns, FindsItsBoundaries) {
    const auto areaOfBoundary = [&](const std::string& boundary) {
        const auto& [domain, numbers] = duct->getBoundaryGeometryInfoMap(true).at(boundary).faceSets.at(0);
        trovdi::DIDomainGeometry mesh = duct->getDomainGeometry(domain);
        const trovdi::DIFaceSet& faces = mesh.faceSets.at(size_t(numbers.at(0)) - 1);
        Point sum = {};
        for (size_t f = 0; f < faces.data.size(); f += 3) {
            const Point area =
                areaOf(mesh, mesh.elementSets.at(size_t(faces.data[f]) - 1), faces.data[f + 1] - 1, faces.data[f + 2]);
            for (size_t c = 0; c < 3; ++c)
                sum[c] += area[c];
        }
        return sum;
    };
    EXPECT_EQ(duct->getBoundaryInfoMap().at("/Inlet").type, "INLET");
    EXPECT_EQ(duct->getBoundaryInfoMap().at("/Outlet").type, "OUTLET");
    EXPECT_EQ(areaOfBoundary("/Inlet"), (Point{-1, 0, 0}));
    EXPECT_EQ(areaOfBoundary("/Outlet"), (Point{1, 0, 0}));

    const std::vector<trovdi::DIDomainInterfaceInfo> interfaces = duct->getPeriodicInfo();
    ASSERT_EQ(interfaces.size(), 1u);
    EXPECT_EQ(areaOfBoundary(interfaces[0].side1.at(0)), (Point{1, 0, 0}));
    EXPECT_EQ(areaOfBoundary(interfaces[0].side2.at(0)), (Point{-1, 0, 0}));
}

TEST_F(Cgns, GivesItsFieldsAtEachTimestep) {
    ASSERT_EQ(duct->getTransientInfoMap().size(), 3u);
    EXPECT_EQ(duct->getCurrentTimestep(), 30);
    EXPECT_EQ(duct->getVariableInfoMap().at("Pressure").units, "Pa");
    EXPECT_EQ(duct->getVariableInfoMap().at("Velocity").type, 3);
    trovdi::DIFieldData data, velocity;
    trovdi::DIDomainGeometry mesh;
    for (const auto& [step, info] : duct->getTransientInfoMap())
        for (const std::string& domain : duct->getDomainNames()) {
            mesh = duct->getDomainGeometry(domain, step);
            data = duct->readVertexVariable("Pressure", domain, step);
            velocity = duct->readVertexVariable("Velocity", domain, step);
            EXPECT_TRUE(std::equal(velocity.values.begin(), velocity.values.end(), mesh.coordinates.begin(),
                                   mesh.coordinates.end()));
            for (size_t v = 0; v < data.values.size(); ++v)
                EXPECT_FLOAT_EQ(data.values[v], float(CgnsDuct::pressure({mesh.coordinates[v * 3], 0, 0}, info.time)));
        }

    // Cell values come by element set, whatever the order of the sections.
    EXPECT_EQ(duct->getVariableLocationFlags("Cell Number"), 8);
    const auto cells = duct->readElementVariable("Cell Number", "/Cells").sets;
    EXPECT_EQ(cells.at(trovdi::getDIElementSetName(2)), (FieldValues{2, 3}));
    EXPECT_EQ(cells.at(trovdi::getDIElementSetName(3)), (FieldValues{4, 5, 6, 7, 8, 9}));
}

// One may name more vertices than the memory can hold, or an axis that no block has.
TEST_F(Cgns, DamagedJointsAreNone) {
    using namespace cgnsNodes;
    const Ints everywhere{1, 1, 1, 1, 2'000'000'000, 2'000'000'000}, end{2, 1, 1, 2, 2, 2}, begin{1, 1, 1, 1, 2, 2};
    const auto countJoints = [&](const Ints& own, const Ints& there, const Ints& transform) {
        const Node joint{"Contact",
                         "GridConnectivity1to1_t",
                         "Block",
                         {{"PointRange", "IndexRange_t", own},
                          {"PointRangeDonor", "IndexRange_t", there},
                          {"Transform", "\"int[IndexDimension]\"", transform}}};
        const Node block = with(zone("Block", {2, 2, 2, 1, 1, 1, 0, 0, 0}, lattice(2, 2, 2)),
                                {{"ZoneGridConnectivity", "ZoneGridConnectivity_t", {}, {joint}}});
        writeFile(folder + "damaged.cgns", {base("Base", 3, {block})});
        return open("damaged.cgns")->getJoints().pairs.size();
    };
    EXPECT_GT(countJoints(end, begin, {1, 2, 3}), 0u);
    EXPECT_EQ(countJoints(everywhere, everywhere, {1, 2, 3}), 0u);
    EXPECT_EQ(countJoints(end, begin, {1, INT_MIN, 3}), 0u);
}

// As a channel or a box of turbulence is: all four joints have the same zone on both sides, in whichever order.
TEST_F(Cgns, KnowsWhichSidesBelongTogetherInABoxThatIsPeriodicAlongTwoAxes) {
    using namespace cgnsNodes;
    const std::map<std::string, Ints> ranges = {{"Low X", {1, 1, 1, 1, 3, 3}},
                                                {"High X", {3, 1, 1, 3, 3, 3}},
                                                {"Low Z", {1, 1, 1, 3, 3, 1}},
                                                {"High Z", {3, 3, 3, 1, 1, 3}}};
    const std::map<std::string, std::string> partners = {
        {"Low X", "High X"}, {"High X", "Low X"}, {"Low Z", "High Z"}, {"High Z", "Low Z"}};
    for (const bool areLists : {false, true}) {
        const auto points = [&](const std::string& name, const std::string& suffix) {
            Ints range = ranges.at(name);
            if (!suffix.empty())
                std::swap_ranges(range.begin(), range.begin() + 3, range.begin() + 3);
            if (!areLists)
                return Node{"PointRange" + suffix, "IndexRange_t", range};
            Ints list;
            for (int k = std::min(range[2], range[5]); k <= std::max(range[2], range[5]); ++k)
                for (int j = 1; j <= 3; ++j)
                    for (int i = std::min(range[0], range[3]); i <= std::max(range[0], range[3]); ++i)
                        list.insert(list.end(), {i, j, k});
            return Node{"PointList" + suffix, "IndexArray_t", list};
        };
        Nodes lists;
        for (const char* name : {"Low X", "Low Z", "High X", "High Z"}) {
            const Node periodic{"Property",
                                "GridConnectivityProperty_t",
                                {},
                                {{"Periodic", "Periodic_t", {}, {array("Translation", Reals{2, 0, 0})}}}};
            const Node joint{name,
                             "GridConnectivity1to1_t",
                             "Box",
                             {points(name, ""), points(partners.at(name), "Donor"), periodic}};
            lists.push_back({"List of " + joint.name, "ZoneGridConnectivity_t", {}, {joint}});
        }
        const std::string file = areLists ? "lists.cgns" : "ranges.cgns";
        writeFile(folder + file,
                  {base("Base", 3, {with(zone("Box", {3, 3, 3, 2, 2, 2, 0, 0, 0}, lattice(3, 3, 3)), lists)})});
        const auto interfaces = open(file)->getPeriodicInfo();
        ASSERT_EQ(interfaces.size(), 2u);
        for (const trovdi::DIDomainInterfaceInfo& interface : interfaces)
            EXPECT_EQ(interface.side2.at(0).substr(1), "Box " + partners.at(interface.side1.at(0).substr(5)));
    }
}

// Solvers list a joint from both sides or from one, and say on both or on one that it is periodic.
TEST_F(Cgns, JointsAreTheSameWhicheverSideTellsOfThem) {
    using namespace cgnsNodes;
    enum Teller { both, first, second, firstOfPeriodicity, secondOfPeriodicity };
    const auto read = [&](Nodes zones, Teller teller) {
        for (Node& zone : zones)
            for (Node& list : zone.children) {
                if (list.label != "ZoneGridConnectivity_t")
                    continue;
                const auto isSilent = [&](const Node& joint) {
                    const bool isSecond = joint.name.starts_with("back") ||
                                          (joint.name.starts_with("to") && zone.name > std::get<0>(joint.data));
                    return isSecond == (teller == first || teller == firstOfPeriodicity);
                };
                if (teller == first || teller == second)
                    std::erase_if(list.children, isSilent);
                for (Node& joint : list.children)
                    if ((teller == firstOfPeriodicity || teller == secondOfPeriodicity) && isSilent(joint))
                        std::erase_if(joint.children,
                                      [](const Node& part) { return part.label == "GridConnectivityProperty_t"; });
            }
        writeFile(folder + "joints.cgns", {base("Base", 3, zones)});
        const std::unique_ptr<TROVDIImp> blocks = open("joints.cgns");
        std::multiset<std::tuple<std::string, std::string, std::vector<std::pair<int, int>>, bool>> sides;
        for (trovdi::DIJoints::Pairs& joint : blocks->getJoints().pairs) {
            std::ranges::sort(joint.vertices);
            sides.emplace(joint.domain, joint.otherDomain, std::move(joint.vertices), joint.isPeriodic);
        }
        std::multiset<bool> arePeriodic;
        for (const trovdi::DIDomainInterfaceInfo& interface : blocks->getPeriodicInfo())
            arePeriodic.insert(interface.isPeriodic);
        return std::pair(sides, arePeriodic);
    };
    for (const BlockGrid& grid : {BlockGrid{.blocks = {1, 1, 1}, .isPeriodic = true},
                                  {.blocks = {2, 2, 1}, .cells = {2, 3, 4}, .areTurned = true, .isPeriodic = true},
                                  {.blocks = {2, 1, 1}, .isUnstructured = true, .isPeriodic = true}}) {
        const auto expected = read(grid.makeZones(), both);
        EXPECT_FALSE(expected.second.empty());
        for (const Teller teller : {first, second, firstOfPeriodicity, secondOfPeriodicity})
            EXPECT_EQ(read(grid.makeZones(), teller), expected) << grid.blocks[0] << grid.blocks[1] << " " << teller;
    }
}

TEST_F(Cgns, TheOtherSideOfAJointKeepsTheNameOfItsSection) {
    using namespace cgnsNodes;
    const auto quadrilateral = [](const char* name, int64_t number, const Longs& corners) {
        return section(name, 7, {number, number}, {array("ElementConnectivity", corners)});
    };
    const Node joint{"Ends",
                     "GridConnectivity_t",
                     "Cube",
                     {location("FaceCenter"),
                      {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"},
                      {"PointList", "IndexArray_t", Ints{2}},
                      {"PointListDonor", "IndexArray_t", Ints{3}}}};
    writeFile(folder + "cube.cgns",
              {base("Base", 3,
                    {with(zone("Cube", {8, 1, 0}, lattice(2, 2, 2)),
                          {section("Cells", 17, {1, 1}, {array("ElementConnectivity", Longs{1, 2, 4, 3, 5, 6, 8, 7})}),
                           quadrilateral("Low", 2, {1, 5, 7, 3}),
                           quadrilateral("High", 3, {2, 4, 8, 6}),
                           {"Joints", "ZoneGridConnectivity_t", {}, {joint}}})})});
    const auto interfaces = open("cube.cgns")->getPeriodicInfo();
    ASSERT_EQ(interfaces.size(), 1u);
    EXPECT_EQ(interfaces[0].side1, std::vector<std::string>{"/Cube Ends"});
    EXPECT_EQ(interfaces[0].side2, std::vector<std::string>{"/High"});
}

// One side may be listed in parts, and a wake may be folded onto itself.
TEST_F(Cgns, JointsGetNoOtherSideWhereTheFileListsIt) {
    using namespace cgnsNodes;
    const auto joint = [](const char* name, const char* other, const Ints& here, const Ints& there) {
        return Node{name,
                    "GridConnectivity1to1_t",
                    other,
                    {{"PointRange", "IndexRange_t", here}, {"PointRangeDonor", "IndexRange_t", there}}};
    };
    const auto block = [](const char* name, int firstX, const Nodes& joints) {
        return with(zone(name, {3, 3, 3, 2, 2, 2, 0, 0, 0}, lattice(3, 3, 3, firstX)),
                    {{"Joints", "ZoneGridConnectivity_t", {}, joints}});
    };
    const Ints high{3, 1, 1, 3, 3, 3}, low{1, 1, 1, 1, 3, 3}, bottom{1, 1, 1, 3, 1, 3}, folded{3, 1, 1, 1, 1, 3};
    writeFile(folder + "parts.cgns",
              {base("Base", 3,
                    {block("A", 0, {joint("Whole", "B", high, low), joint("Wake", "A", bottom, folded)}),
                     block("B", 2,
                           {joint("Half 1", "A", {1, 1, 1, 1, 2, 3}, {3, 1, 1, 3, 2, 3}),
                            joint("Half 2", "A", {1, 2, 1, 1, 3, 3}, {3, 2, 1, 3, 3, 3})})})});
    std::set<std::string> boundaries;
    const std::unique_ptr<TROVDIImp> blocks = open("parts.cgns");
    for (const auto& [path, info] : blocks->getBoundaryInfoMap())
        boundaries.insert(path);
    EXPECT_EQ(boundaries, (std::set<std::string>{"/A Outer Faces", "/B Outer Faces", "/B Half 1", "/B Half 2",
                                                 "/A Wake", "/A Whole"}));
}

// Each counts along all three axes, one of which has a single vertex. One of them may not list the joint.
TEST_F(Cgns, SheetsShareTheVerticesOfTheirJoint) {
    using namespace cgnsNodes;
    const auto sheet = [](const char* name, const char* other, const Longs& size, int firstX, const Ints& own,
                          const Ints& there, const Ints& transform) {
        const Node joint{"Contact",
                         "GridConnectivity1to1_t",
                         other,
                         {{"PointRange", "IndexRange_t", own},
                          {"PointRangeDonor", "IndexRange_t", there},
                          {"Transform", "\"int[IndexDimension]\"", transform}}};
        return with(zone(name, size, lattice(3, 3, 1, firstX)),
                    {{"ZoneGridConnectivity", "ZoneGridConnectivity_t", {}, {joint}}});
    };
    const Ints ofA = {1, 3, 1, 1, 3, 3}, ofB = {1, 1, 1, 1, 3, 1};
    const Nodes sheets = {sheet("A", "B", {1, 3, 3, 1, 2, 2, 0, 0, 0}, 0, ofA, ofB, {3, 1, 2}),
                          sheet("B", "A", {3, 3, 1, 2, 2, 1, 0, 0, 0}, 2, ofB, ofA, {2, 3, 1})};
    for (const char* silent : {"", "A", "B"}) {
        Nodes zones = sheets;
        for (Node& zone : zones)
            if (zone.name == silent)
                zone.children.pop_back();
        writeFile(folder + "sheets.cgns", {base("Base", 2, zones)});
        const trovdi::DIJoints joints = open("sheets.cgns")->getJoints();
        ASSERT_EQ(joints.pairs.size(), 2u) << silent;
        EXPECT_EQ(joints.pairs[0].vertices,
                  (std::vector<std::pair<int, int>>{{2, 0}, {5, 3}, {8, 6}, {11, 9}, {14, 12}, {17, 15}}))
            << silent;
    }
}

// Two holes lead from a plenum into a channel, with one cell of wall between them: the vertices that the joint lists
// are those of the wall's face, too. The two sides may divide the mouths of the holes into other faces.
TEST_F(Cgns, JointsLeaveOutTheLandBetweenHoles) {
    using namespace cgnsNodes;
    enum Shape { block, hexahedra, prisms, otherPrisms };
    constexpr int hexahedron = 17, prism = 14;
    const auto write = [&](const char* name, const char* other, Shape shape, const std::vector<int>& cells, int plane) {
        Ints own, there;
        for (int v = 0; v < 8; ++v) {
            for (const int index : shape == block ? Ints{v % 4 + 1, v / 4 + 1, plane + 1} : Ints{v + 1 + 8 * plane})
                own.push_back(index);
            there.push_back(v + 1 + 8 * (1 - plane));
        }
        Nodes points = lattice(4, 2, 2);
        for (double& z : std::get<Reals>(points[2].data))
            z -= plane;
        Longs corners;
        for (const int64_t cell : cells) {
            const std::array<int64_t, 4> ring{cell + 1, cell + 2, cell + 6, cell + 5};
            const std::vector<std::vector<size_t>> bases =
                shape == hexahedra ? std::vector<std::vector<size_t>>{{0, 1, 2, 3}}
                : shape == prisms  ? std::vector<std::vector<size_t>>{{0, 1, 2}, {0, 2, 3}}
                                   : std::vector<std::vector<size_t>>{{0, 1, 3}, {1, 2, 3}};
            for (const auto& base : bases)
                for (const int64_t above : {0, 8})
                    for (const size_t corner : base)
                        corners.push_back(ring[corner] + above);
        }
        const auto count = int64_t(cells.size()) * (shape == hexahedra ? 1 : 2);
        const Node joint{"Contact",
                         "GridConnectivity_t",
                         other,
                         {{"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"},
                          {"PointList", "IndexArray_t", own},
                          {"PointListDonor", "IndexArray_t", there}}};
        Nodes parts{{"Joints", "ZoneGridConnectivity_t", {}, {joint}}};
        if (shape != block)
            parts.push_back(section("Cells", shape == hexahedra ? hexahedron : prism, {1, count},
                                    {array("ElementConnectivity", corners)}));
        return with(zone(name, shape == block ? Longs{4, 2, 2, 3, 1, 1, 0, 0, 0} : Longs{16, count, 0}, points), parts);
    };
    struct Sides {
        Shape channel, plenum;
        const char* plenumName = "Plenum";
        int land = 0;
    };
    for (const auto& [channel, plenum, name, land] : {Sides{block, hexahedra},
                                                      {hexahedra, hexahedra},
                                                      {hexahedra, prisms},
                                                      {prisms, prisms},
                                                      {prisms, otherPrisms},
                                                      {hexahedra, hexahedra, "Elsewhere", 1}}) { // nothing tells it
        writeFile(folder + "holes.cgns", {base("Base", 3,
                                               {write("Channel", "Plenum", channel, {0, 1, 2}, 0),
                                                write(name, "Channel", plenum, {0, 2}, 1)})});
        const trovdi::DIDomainGeometry mesh = open("holes.cgns")->getDomainGeometry("/Channel");
        const int facesOfCell = channel == prisms ? 2 : 1;
        EXPECT_EQ(mesh.faceSets.at(0).count, (2 + land) * facesOfCell) << channel << " " << plenum << " " << name;
        EXPECT_EQ(mesh.faceSets.at(1).count, 8 + (4 - land) * facesOfCell) << "the land is a wall";
    }
}

// Averages ask for the joints, and for what flows in a domain, when all else is in memory.
TEST_F(Cgns, JointsAndFluidsAreKnownAlsoWhenTheFileHasChangedSince) {
    using namespace cgnsNodes;
    const BlockGrid grid{.blocks = {2, 1, 1}, .cells = {1, 20, 20}, .hasVelocity = true, .isUnstructured = true};
    Nodes zones = grid.makeZones();
    for (Node& zone : zones)
        for (Node& part : zone.children)
            if (part.label == "FlowSolution_t")
                part.children.push_back(array("Temperature", Reals(400, 300)));
    writeFile(folder + "joints.cgns", {base("Base", 3, zones)});
    const std::unique_ptr<TROVDIImp> blocks = open("joints.cgns");
    std::filesystem::last_write_time(folder + "joints.cgns", std::filesystem::file_time_type::clock::now());
    EXPECT_TRUE(blocks->hasFileChanged());
    ASSERT_EQ(blocks->getJoints().pairs.size(), 2u);
    EXPECT_EQ(blocks->getJoints().pairs[0].vertices.size(), 441u);
    EXPECT_EQ(blocks->getPhases(1, blocks->getDomainNames()[0]), std::vector<std::string>{"Fluid"});
}

} // namespace
} // namespace yol
