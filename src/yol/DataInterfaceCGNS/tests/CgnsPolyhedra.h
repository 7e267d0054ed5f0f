#pragma once

#include <cgnslib.h>

#include <array>
#include <map>
#include <string>
#include <vector>

namespace yol {

// Writes eight cubes of 1 m^3 as polyhedra, with values in the cells: Pressure = 100 + 10 x, Density = 2, and a
// Velocity of (3, 0, 0). What is below and above in y is periodic.
inline void writeCgnsPolyhedra(const std::string& path) {
    constexpr int cubes = 2, side = cubes + 1;
    int file = 0, base = 0, zone = 0, number = 0;
    cg_open(path.c_str(), CG_MODE_WRITE, &file);
    cg_base_write(file, "Base", 3, 3, &base);
    cg_goto(file, base, "end");
    cg_units_write(CGNS_ENUMV(Kilogram), CGNS_ENUMV(Meter), CGNS_ENUMV(Second), CGNS_ENUMV(Kelvin), CGNS_ENUMV(Radian));
    const cgsize_t size[3] = {side * side * side, cubes * cubes * cubes, 0};
    cg_zone_write(file, base, "Cubes", size, CGNS_ENUMV(Unstructured), &zone);

    std::vector<double> coordinates[3];
    for (int v = 0; v < size[0]; ++v)
        for (int c = 0, rest = v; c < 3; ++c, rest /= side)
            coordinates[c].push_back(rest % side);
    for (int c = 0; c < 3; ++c)
        cg_coord_write(file, base, zone, CGNS_ENUMV(RealDouble), (std::string("Coordinate") + "XYZ"[c]).c_str(),
                       coordinates[c].data(), &number);

    // Faces point along their axis. A cell names those that point into it by negative numbers.
    using Place = std::array<int, 3>;
    const auto vertex = [](const Place& p) { return cgsize_t(1 + p[0] + side * (p[1] + side * p[2])); };
    std::map<std::pair<int, Place>, cgsize_t> faces; // by axis and first corner
    std::vector<cgsize_t> corners, ends = {0}, patches[3][2];
    for (int axis = 0; axis < 3; ++axis)
        for (int v = 0; v < size[0]; ++v) {
            const Place from = {v % side, v / side % side, v / side / side};
            const int u = (axis + 1) % 3, w = (axis + 2) % 3;
            if (from[u] == cubes || from[w] == cubes)
                continue;
            for (const auto& [du, dw] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
                Place corner = from;
                corner[u] += du;
                corner[w] += dw;
                corners.push_back(vertex(corner));
            }
            faces[{axis, from}] = cgsize_t(ends.size());
            if (from[axis] % cubes == 0)
                patches[axis][from[axis] / cubes].push_back(cgsize_t(ends.size()));
            ends.push_back(cgsize_t(corners.size()));
        }
    const auto faceCount = cgsize_t(faces.size());
    cg_poly_section_write(file, base, zone, "Faces", CGNS_ENUMV(NGON_n), 1, faceCount, 0, corners.data(), ends.data(),
                          &number);
    std::vector<cgsize_t> cells, cellEnds = {0};
    std::vector<double> pressure;
    for (int cell = 0; cell < size[1]; ++cell) {
        const Place from = {cell % cubes, cell / cubes % cubes, cell / cubes / cubes};
        for (int axis = 0; axis < 3; ++axis) {
            Place to = from;
            ++to[axis];
            cells.push_back(-faces[{axis, from}]);
            cells.push_back(faces[{axis, to}]);
        }
        cellEnds.push_back(cgsize_t(cells.size()));
        pressure.push_back(105 + 10 * from[0]);
    }
    cg_poly_section_write(file, base, zone, "Cells", CGNS_ENUMV(NFACE_n), faceCount + 1, faceCount + size[1], 0,
                          cells.data(), cellEnds.data(), &number);

    const auto addCondition = [&](const char* name, CGNS_ENUMT(BCType_t) type, const std::vector<cgsize_t>& patch) {
        cg_boco_write(file, base, zone, name, type, CGNS_ENUMV(PointList), cgsize_t(patch.size()), patch.data(),
                      &number);
        cg_boco_gridlocation_write(file, base, zone, number, CGNS_ENUMV(FaceCenter));
    };
    addCondition("Inlet", CGNS_ENUMV(BCInflow), patches[0][0]);
    addCondition("Outlet", CGNS_ENUMV(BCOutflow), patches[0][1]);
    for (int end = 0; end < 2; ++end) {
        const std::vector<cgsize_t>&here = patches[1][end], &there = patches[1][1 - end];
        cg_conn_write(file, base, zone, end ? "High" : "Low", CGNS_ENUMV(FaceCenter), CGNS_ENUMV(Abutting1to1),
                      CGNS_ENUMV(PointList), cgsize_t(here.size()), here.data(), "Cubes", CGNS_ENUMV(Unstructured),
                      CGNS_ENUMV(PointListDonor), CGNS_ENUMV(Integer), cgsize_t(there.size()), there.data(), &number);
        const float none[3] = {}, translation[3] = {0, end ? -2.f : 2.f, 0};
        cg_conn_periodic_write(file, base, zone, number, none, none, translation);
    }

    int solution = 0;
    cg_sol_write(file, base, zone, "Cell Values", CGNS_ENUMV(CellCenter), &solution);
    const auto addField = [&](const char* name, const std::vector<double>& values) {
        cg_field_write(file, base, zone, solution, CGNS_ENUMV(RealDouble), name, values.data(), &number);
    };
    addField("Pressure", pressure);
    addField("Density", std::vector<double>(pressure.size(), 2));
    addField("VelocityX", std::vector<double>(pressure.size(), 3));
    addField("VelocityY", std::vector<double>(pressure.size(), 0));
    addField("VelocityZ", std::vector<double>(pressure.size(), 0));
    cg_close(file);
}

} // namespace yol
