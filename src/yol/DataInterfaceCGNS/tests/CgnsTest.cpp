#include "yol/DataInterfaceBase/ElementFaces.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/CgnsModule.h"

#include <cgnslib.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace yol {
namespace {

class PlainNames : public UserNameGeneratorIF {
    std::string modifyUserName(const std::string& name, int, std::string& tag) override {
        tag = " Part";
        return "/" + name;
    }
};

using Point = std::array<double, 3>;

// Pressure = 100 + 10 x + t, Velocity = (x, y, z), at times 0, 0.5 and 1.
double pressure(const Point& p, double t) {
    return 100 + 10 * p[0] + t;
}

// Writes a duct along x: a structured zone of two cubes from 0 to 2 m, then an unstructured one up to 4 m that holds a
// hexahedron, two prisms, and, as one section of mixed elements, a cube of six pyramids.
class Writer {
  public:
    explicit Writer(const std::string& path) {
        cg_open(path.c_str(), CG_MODE_WRITE, &file_);
        cg_base_write(file_, "Base", 3, 3, &base_);
        cg_goto(file_, base_, "end");
        cg_units_write(CGNS_ENUMV(Kilogram), CGNS_ENUMV(Meter), CGNS_ENUMV(Second), CGNS_ENUMV(Kelvin),
                       CGNS_ENUMV(Radian));
        cg_biter_write(file_, base_, "Times", 3);
        cg_goto(file_, base_, "BaseIterativeData_t", 1, "end");
        const cgsize_t steps = 3;
        cg_array_write("TimeValues", CGNS_ENUMV(RealDouble), 1, &steps, times_);
        const int iterations[] = {10, 20, 30};
        cg_array_write("IterationValues", CGNS_ENUMV(Integer), 1, &steps, iterations);
    }
    ~Writer() { cg_close(file_); }

    void writeBlock() {
        std::vector<Point> points;
        for (int k = 0; k < 2; ++k)
            for (int j = 0; j < 2; ++j)
                for (int i = 0; i < 3; ++i)
                    points.push_back({double(i), double(j), double(k)});
        const cgsize_t size[9] = {3, 2, 2, 2, 1, 1, 0, 0, 0};
        const int zone = addZone("Block", CGNS_ENUMV(Structured), size, points);
        int number = 0;
        const cgsize_t inlet[6] = {1, 1, 1, 1, 2, 2}, back[6] = {3, 1, 1, 3, 2, 2}, front[6] = {1, 1, 1, 1, 2, 2};
        const int transform[3] = {1, 2, 3};
        cg_boco_write(file_, base_, zone, "Inlet", CGNS_ENUMV(BCInflow), CGNS_ENUMV(PointRange), 2, inlet, &number);
        cg_1to1_write(file_, base_, zone, "to cells", "Cells", back, front, transform, &number);
    }

    void writeCells() {
        std::vector<Point> points;
        for (int i = 2; i < 5; ++i)
            for (int k = 0; k < 2; ++k)
                for (int j = 0; j < 2; ++j)
                    points.push_back({double(i), double(j), double(k)}); // 4 (i - 2) + 2 k + j + 1
        for (int j = 0; j < 2; ++j)
            for (int k = 0; k < 2; ++k)
                points.push_back({2 + j * 1.0, 2, double(k)}); // 13 … 16: the far side of the prisms
        points.push_back({3.5, 0.5, 0.5});                     // 17
        const cgsize_t size[3] = {cgsize_t(points.size()), 9, 0};
        const int zone = addZone("Cells", CGNS_ENUMV(Unstructured), size, points);

        int number = 0;
        // Corners of the first cube, (x y z): 1 = 200, 2 = 210, 3 = 201, 4 = 211; 5 to 8 the same at x = 3.
        const cgsize_t hexahedron[] = {1, 5, 6, 2, 3, 7, 8, 4};
        cg_section_write(file_, base_, zone, "Hexahedron", CGNS_ENUMV(HEXA_8), 1, 1, 0, hexahedron, &number);
        // Above it (y from 1 to 2): triangles at z = 0 and z = 1.
        const cgsize_t prisms[] = {2, 6, 15, 4, 8, 16, 2, 15, 13, 4, 16, 14};
        cg_section_write(file_, base_, zone, "Prisms", CGNS_ENUMV(PENTA_6), 2, 3, 0, prisms, &number);
        // The cube from 3 to 4 with its middle as everyone's tip; bases seen from inside run counter-clockwise.
        const cgsize_t faces[6][4] = {{5, 6, 8, 7},   {9, 11, 12, 10}, {5, 7, 11, 9},
                                      {6, 10, 12, 8}, {5, 9, 10, 6},   {7, 8, 12, 11}};
        std::vector<cgsize_t> pyramids, offsets = {0};
        for (const auto& face : faces) {
            pyramids.push_back(CGNS_ENUMV(PYRA_5));
            pyramids.insert(pyramids.end(), face, face + 4);
            pyramids.push_back(17);
            offsets.push_back(cgsize_t(pyramids.size()));
        }
        cg_poly_section_write(file_, base_, zone, "Pyramids", CGNS_ENUMV(MIXED), 4, 9, 0, pyramids.data(),
                              offsets.data(), &number);
        const cgsize_t outlet[] = {9, 10, 12, 11};
        cg_section_write(file_, base_, zone, "Outlet faces", CGNS_ENUMV(QUAD_4), 10, 10, 0, outlet, &number);
        const cgsize_t range[] = {10, 10};
        cg_boco_write(file_, base_, zone, "Outlet", CGNS_ENUMV(BCOutflow), CGNS_ENUMV(PointRange), 2, range, &number);
        cg_boco_gridlocation_write(file_, base_, zone, number, CGNS_ENUMV(FaceCenter));
        const cgsize_t front[] = {1, 2, 3, 4}, donor[] = {3, 1, 1, 3, 2, 1, 3, 1, 2, 3, 2, 2};
        cg_conn_write(file_, base_, zone, "to block", CGNS_ENUMV(Vertex), CGNS_ENUMV(Abutting1to1),
                      CGNS_ENUMV(PointList), 4, front, "Block", CGNS_ENUMV(Structured), CGNS_ENUMV(PointListDonor),
                      CGNS_ENUMV(Integer), 4, donor, &number);

        std::vector<double> cells;
        for (int c = 1; c <= 9; ++c)
            cells.push_back(c);
        cg_sol_write(file_, base_, zone, "Cells", CGNS_ENUMV(CellCenter), &number);
        int field = 0;
        cg_field_write(file_, base_, zone, number, CGNS_ENUMV(RealDouble), "Cell Number", cells.data(), &field);
    }

  private:
    int addZone(const char* name, CGNS_ENUMT(ZoneType_t) type, const cgsize_t* size, const std::vector<Point>& points) {
        int zone = 0, number = 0;
        cg_zone_write(file_, base_, name, size, type, &zone);
        const char* letters[] = {"X", "Y", "Z"};
        std::vector<double> values(points.size());
        for (size_t c = 0; c < 3; ++c) {
            std::transform(points.begin(), points.end(), values.begin(), [&](const Point& p) { return p[c]; });
            cg_coord_write(file_, base_, zone, CGNS_ENUMV(RealDouble), (std::string("Coordinate") + letters[c]).c_str(),
                           values.data(), &number);
        }
        std::string pointers;
        for (int step = 0; step < 3; ++step) {
            const std::string solution = "Solution " + std::to_string(step);
            int s = 0;
            cg_sol_write(file_, base_, zone, solution.c_str(), CGNS_ENUMV(Vertex), &s);
            std::transform(points.begin(), points.end(), values.begin(),
                           [&](const Point& p) { return pressure(p, times_[step]); });
            cg_field_write(file_, base_, zone, s, CGNS_ENUMV(RealDouble), "Pressure", values.data(), &number);
            for (size_t c = 0; c < 3; ++c) {
                std::transform(points.begin(), points.end(), values.begin(), [&](const Point& p) { return p[c]; });
                cg_field_write(file_, base_, zone, s, CGNS_ENUMV(RealDouble),
                               (std::string("Velocity") + letters[c]).c_str(), values.data(), &number);
            }
            pointers += solution + std::string(32 - solution.size(), ' ');
        }
        cg_ziter_write(file_, base_, zone, "Steps");
        cg_goto(file_, base_, "Zone_t", zone, "ZoneIterativeData_t", 1, "end");
        const cgsize_t shape[] = {32, 3};
        cg_array_write("FlowSolutionPointers", CGNS_ENUMV(Character), 2, shape, pointers.data());
        return zone;
    }

    static constexpr double times_[] = {0, 0.5, 1};
    int file_ = 0, base_ = 0;
};

class Cgns : public testing::Test {
  protected:
    Cgns() {
        folder = testing::TempDir() + "cgnsXXXXXX";
        folder = std::string(mkdtemp(folder.data())) + "/";
        {
            Writer writer(folder + "duct.cgns");
            writer.writeBlock();
            writer.writeCells();
        }
        DIOpenOptions options;
        options.file = folder + "duct.cgns";
        options.caseName = "duct";
        options.generator = std::make_unique<PlainNames>();
        duct = CgnsModule().open(std::move(options));
    }
    ~Cgns() override { std::filesystem::remove_all(folder); }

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

    std::string folder;
    std::unique_ptr<TROVDIImp> duct;
};

TEST_F(Cgns, BecomesDomainsWithElementsTheRightWayRound) {
    EXPECT_EQ(CgnsModule().recognise(folder + "duct.cgns"), "CGNS");
    EXPECT_EQ(duct->getDomainNames(), (std::vector<std::string>{"/Block", "/Cells"}));
    trovdi::DIDomainGeometry mesh;
    double total = 0;
    std::set<int> shapes;
    for (const std::string& domain : duct->getDomainNames()) {
        ASSERT_EQ(duct->getDomainGeometry(domain, mesh, -1), 0);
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
        trovdi::DIDomainGeometry mesh;
        EXPECT_EQ(duct->getDomainGeometry(domain, mesh, -1), 0);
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

    std::vector<trovdi::DIDomainInterfaceInfo> interfaces;
    duct->getPeriodicInfo(interfaces);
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
            ASSERT_EQ(duct->getDomainGeometry(domain, mesh, step), 0);
            ASSERT_EQ(duct->readVertexVariable("Pressure", domain, data, step, nullptr), 0);
            ASSERT_EQ(duct->readVertexVariable("Velocity", domain, velocity, step, nullptr), 0);
            EXPECT_EQ(velocity.values, mesh.coordinates);
            for (size_t v = 0; v < data.values.size(); ++v)
                EXPECT_FLOAT_EQ(data.values[v], float(pressure({mesh.coordinates[v * 3], 0, 0}, info.time)));
        }

    // Cell values come by element set, whatever the order of the sections.
    EXPECT_EQ(duct->getVariableLocationFlags("Cell Number"), 8);
    std::map<std::string, std::vector<float>> cells;
    int components = 0;
    ASSERT_EQ(duct->readElementVariable("Cell Number", "/Cells", cells, components, -1), 0);
    EXPECT_EQ(cells.at(trovdi::getDIElementSetName(2)), (std::vector<float>{2, 3}));
    EXPECT_EQ(cells.at(trovdi::getDIElementSetName(3)), (std::vector<float>{4, 5, 6, 7, 8, 9}));
}

} // namespace
} // namespace yol
