#pragma once

#include <cgnslib.h>

#include <string>
#include <vector>

namespace yol {

// Writes two blocks of eight cubes of 1 m^3, one behind the other along x, that touch but have no boundary conditions.
// Pressure = 100 + 10 x stands at the vertices of Front and in the cells of Back; Front also has a Temperature of 300
// in its cells. There is no density.
inline void writeCgnsBlocks(const std::string& path) {
    constexpr cgsize_t size[9] = {3, 3, 3, 2, 2, 2, 0, 0, 0};
    constexpr const char* names[] = {"Front", "Back"};
    int file = 0, base = 0, zone = 0, number = 0;
    cg_open(path.c_str(), CG_MODE_WRITE, &file);
    cg_base_write(file, "Base", 3, 3, &base);
    cg_goto(file, base, "end");
    cg_units_write(CGNS_ENUMV(Kilogram), CGNS_ENUMV(Meter), CGNS_ENUMV(Second), CGNS_ENUMV(Kelvin), CGNS_ENUMV(Radian));
    for (int block = 0; block < 2; ++block) {
        cg_zone_write(file, base, names[block], size, CGNS_ENUMV(Structured), &zone);
        std::vector<double> coordinates[3], atVertices, inCells;
        for (int v = 0; v < 27; ++v) {
            const int place[3] = {v % 3 + 2 * block, v / 3 % 3, v / 9};
            for (int c = 0; c < 3; ++c)
                coordinates[c].push_back(place[c]);
            atVertices.push_back(100 + 10 * place[0]);
        }
        for (int cell = 0; cell < 8; ++cell)
            inCells.push_back(105 + 10 * (cell % 2 + 2 * block));
        for (int c = 0; c < 3; ++c)
            cg_coord_write(file, base, zone, CGNS_ENUMV(RealDouble), (std::string("Coordinate") + "XYZ"[c]).c_str(),
                           coordinates[c].data(), &number);

        const cgsize_t low[6] = {1, 1, 1, 1, 3, 3}, high[6] = {3, 1, 1, 3, 3, 3};
        const int transform[3] = {1, 2, 3};
        cg_1to1_write(file, base, zone, "Contact", names[1 - block], block ? low : high, block ? high : low, transform,
                      &number);

        const auto addField = [&](const char* solution, CGNS_ENUMT(GridLocation_t) location, const char* name,
                                  const std::vector<double>& values) {
            cg_sol_write(file, base, zone, solution, location, &number);
            int field = 0;
            cg_field_write(file, base, zone, number, CGNS_ENUMV(RealDouble), name, values.data(), &field);
        };
        if (block == 0) {
            addField("At Vertices", CGNS_ENUMV(Vertex), "Pressure", atVertices);
            addField("In Cells", CGNS_ENUMV(CellCenter), "Temperature", std::vector<double>(8, 300));
        } else
            addField("In Cells", CGNS_ENUMV(CellCenter), "Pressure", inCells);
    }
    cg_close(file);
}

} // namespace yol
