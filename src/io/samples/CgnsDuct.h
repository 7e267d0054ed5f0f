/*
 * Builds a small CGNS file with two zones, three timesteps and fields that follow from the
 * coordinates. The constructor opens the file and writes the base with its units and times; the
 * block and the cells then add a zone each, and the destructor closes the file. Both zones go
 * through one helper, which writes coordinates and a solution per timestep and returns the zone's
 * index for the sections, boundaries and connections that follow. All calls share the file and
 * base indices. Return codes are dropped, so errors show only through the library's error handler.
 */
#pragma once

#include <cgnslib.h>

#include <algorithm>
#include <array>
#include <string>
#include <vector>

namespace yol {

// Writes a duct along x: a structured zone of two cubes from 0 to 2 m, then an unstructured one up to 4 m that holds a
// hexahedron, two prisms, and, as one section of mixed elements, a cube of six pyramids: 5 m^3 in all.
// Pressure = 100 + 10 x + t, Velocity = (x, y, z), at times 0, 0.5 and 1.
class CgnsDuct {
  public:
    using Point = std::array<double, 3>;
    static double pressure(const Point& p, double t) { return 100 + 10 * p[0] + t; }

    explicit CgnsDuct(const std::string& path) {
        cg_open(path.c_str(), CG_MODE_WRITE, &file_);
        cg_base_write(file_, "Base", 3, 3, &base_);
        cg_goto(file_, base_, "end");
        cg_units_write(CGNS_ENUMV(Kilogram), CGNS_ENUMV(Meter), CGNS_ENUMV(Second), CGNS_ENUMV(Kelvin),
                       CGNS_ENUMV(Radian));
        cg_biter_write(file_, base_, "Times", 3);
        // The arrays below land in the node that cg_goto has selected last, so this call has to
        // stand between cg_biter_write and them.
        cg_goto(file_, base_, "BaseIterativeData_t", 1, "end");
        const cgsize_t steps = 3;
        cg_array_write("TimeValues", CGNS_ENUMV(RealDouble), 1, &steps, times_);
        const int iterations[] = {10, 20, 30};
        cg_array_write("IterationValues", CGNS_ENUMV(Integer), 1, &steps, iterations);
    }
    ~CgnsDuct() { cg_close(file_); }

    void writeBlock() {
        std::vector<Point> points;
        // CGNS expects i to run fastest in a structured zone, hence i in the innermost loop.
        for (int k = 0; k < 2; ++k)
            for (int j = 0; j < 2; ++j)
                for (int i = 0; i < 3; ++i)
                    points.push_back({double(i), double(j), double(k)});
        // Three groups of three: vertices in i, j, k, then cells (one fewer each), then zeros.
        const cgsize_t size[9] = {3, 2, 2, 2, 1, 1, 0, 0, 0};
        const int zone = addZone("Block", CGNS_ENUMV(Structured), size, points);
        int number = 0;
        // A range is the first corner followed by the last one, counted from 1: (1, 1, 1) to (1,
        // 2, 2) is the plane i = 1, at x = 0.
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
        // 17 points and 9 cells: one hexahedron, two prisms and six pyramids. The outlet face,
        // element 10, is not a cell and doesn't count.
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
        // In a mixed section each element starts with its type, so a pyramid takes 6 entries:
        // type, four base corners, tip. The offsets run 0, 6, 12 up to 36, one more than there are
        // pyramids.
        std::vector<cgsize_t> pyramids, offsets = {0};
        for (const auto& face : faces) {
            pyramids.push_back(CGNS_ENUMV(PYRA_5));
            pyramids.insert(pyramids.end(), face, face + 4);
            pyramids.push_back(17);
            offsets.push_back(cgsize_t(pyramids.size()));
        }
        cg_poly_section_write(file_, base_, zone, "Pyramids", CGNS_ENUMV(MIXED), 4, 9, 0, pyramids.data(),
                              offsets.data(), &number);
        // The corners of the second pyramid's base in the opposite direction, so that the normal
        // points out of the duct, along +x.
        const cgsize_t outlet[] = {9, 10, 12, 11};
        cg_section_write(file_, base_, zone, "Outlet faces", CGNS_ENUMV(QUAD_4), 10, 10, 0, outlet, &number);
        // The range names element 10, the outlet face. Without the grid location set below, CGNS
        // would take it for vertex 10.
        const cgsize_t range[] = {10, 10};
        cg_boco_write(file_, base_, zone, "Outlet", CGNS_ENUMV(BCOutflow), CGNS_ENUMV(PointRange), 2, range, &number);
        cg_boco_gridlocation_write(file_, base_, zone, number, CGNS_ENUMV(FaceCenter));
        // The donor points are triples (i, j, k) in the block, in the order of the vertices here:
        // vertex 2 at (2, 1, 0) meets (3, 2, 1), vertex 3 at (2, 0, 1) meets (3, 1, 2).
        const cgsize_t front[] = {1, 2, 3, 4}, donor[] = {3, 1, 1, 3, 2, 1, 3, 1, 2, 3, 2, 2};
        cg_conn_write(file_, base_, zone, "to block", CGNS_ENUMV(Vertex), CGNS_ENUMV(Abutting1to1),
                      CGNS_ENUMV(PointList), 4, front, "Block", CGNS_ENUMV(Structured), CGNS_ENUMV(PointListDonor),
                      CGNS_ENUMV(Integer), 4, donor, &number);

        // Each cell's value is its element number, 1 to 9, so a reader that mixes up the order of
        // sections shows at once.
        std::vector<double> cells;
        for (int c = 1; c <= 9; ++c)
            cells.push_back(c);
        cg_sol_write(file_, base_, zone, "Cells", CGNS_ENUMV(CellCenter), &number);
        int field = 0;
        cg_field_write(file_, base_, zone, number, CGNS_ENUMV(RealDouble), "Cell Number", cells.data(), &field);
        cells.assign(9, 5);
        cg_field_write(file_, base_, zone, number, CGNS_ENUMV(RealDouble), "Cell Level", cells.data(), &field);
    }

  private:
    // Writes what both zones have in common. The order of the points fixes the order of the values
    // in every field, since all are computed from the same list.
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
            // The names stand in fields of 32 characters without terminators: "Solution 0" has 10
            // and gets 22 blanks. The three together fill the 32 x 3 array below.
            pointers += solution + std::string(32 - solution.size(), ' ');
        }
        cg_ziter_write(file_, base_, zone, "Steps");
        cg_goto(file_, base_, "Zone_t", zone, "ZoneIterativeData_t", 1, "end");
        const cgsize_t shape[] = {32, 3};
        cg_array_write("FlowSolutionPointers", CGNS_ENUMV(Character), 2, shape, pointers.data());
        return zone;
    }

    // One time for each step. The constructor and the loop over solutions both count to 3, so
    // another time needs changes there too.
    static constexpr double times_[] = {0, 0.5, 1};
    int file_ = 0, base_ = 0;
};

// The file is complete only when the duct goes out of scope at the end of this function.
inline void writeCgnsDuct(const std::string& path) {
    CgnsDuct duct(path);
    duct.writeBlock();
    duct.writeCells();
}

} // namespace yol
