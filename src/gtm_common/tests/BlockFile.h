/*
 * Writes a small structured block of hexahedra for tests, with names, shape, joint and numbering
 * set through public fields before write() is called. write() numbers the vertices, then visits
 * the cells once to collect the corners of each volume and the faces of each named surface, and
 * hands both to the static writers. Surfaces are kept in a map, so their numbers in the file
 * follow the order of their names; neighbours and shells refer to these numbers. physicsOf and
 * interfaceOf build matching physics as text.
 */
#pragma once

#include "io/DataSetWriter.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <numeric>
#include <random>

// A block of hexahedra as an intermediate file. Its sides are "inlet" and "outlet" across x, "low" and "high" across y,
// and "walls".
struct BlockFile {
    using Names = std::vector<std::string>;
    using Position = std::array<double, 3>;
    // The order counts: write() indexes `isOuter` with it, the default `surface` its names, and
    // the local face number in the file is the side plus 1.
    enum Side { iLow, iHigh, jLow, jHigh, kLow, kHigh };

    std::array<int, 3> cells{4, 4, 4};
    std::function<Position(int i, int j, int k)> position = [](int i, int j, int k) {
        return Position{0.1 * i, 0.1 * j, 0.1 * k};
    };
    std::function<std::string(Side side, int i, int j, int k)> surface = [](Side side, int, int, int) {
        return std::array{"inlet", "outlet", "low", "high", "walls", "walls"}[side];
    };
    // At this i lie the connected surfaces "front" and "back": between the volumes "body" and "tail", whose sides have
    // names of their own, or as a thin wall in "body" where `isWall` says so.
    int joint = 0;
    // When this is empty, a joint other than 0 splits the block into two volumes. When it is set,
    // there is one volume, and only the faces for which it returns true become "front" and "back".
    std::function<bool(int j, int k)> isWall;
    std::function<std::string(int j, int k)> part = [](int, int) { return ""; }; // behind the names at the joint
    std::map<std::string, Names> composites;
    bool isShuffled = false; // the vertices, and the faces of each surface

    void write(const std::string& path) const {
        solverfile::DataSetWriter file(path, {'l'});
        // The fixed seed makes a shuffled block come out the same in each run.
        std::mt19937 random(1);
        const auto [ni, nj, nk] = cells;
        std::vector<int> numbers(size_t(ni + 1) * (nj + 1) * (nk + 1));
        std::iota(numbers.begin(), numbers.end(), 0);
        if (isShuffled)
            std::shuffle(numbers.begin(), numbers.end(), random);
        // Number of a grid point, with i running fastest. Unshuffled, a block of 4 x 4 x 4 cells
        // has 0 at the origin, 1 beside it along x and 124 at the far corner.
        const auto vertex = [&](int i, int j, int k) {
            return numbers[(size_t(k) * (cells[1] + 1) + j) * (cells[0] + 1) + i];
        };
        std::vector<double> coordinates(3 * numbers.size());
        forEach({ni + 1, nj + 1, nk + 1},
                [&](int i, int j, int k) { std::ranges::copy(position(i, j, k), &coordinates[3 * vertex(i, j, k)]); });
        file.write({"GTM/CRDVX"}, coordinates, 3);

        std::vector<std::vector<int>> elements(joint && !isWall ? 2 : 1);
        std::map<std::string, Surface> surfaces;
        forEach(cells, [&](int i, int j, int k) {
            // Cells from the joint on belong to the second volume, "tail".
            const int volume = elements.size() == 2 && i >= joint;
            const bool isOuter[] = {i == 0, i == cells[0] - 1, j == 0, j == cells[1] - 1, k == 0, k == cells[2] - 1};
            const auto addFace = [&](const std::string& name, int side) {
                surfaces[name].volume = volume;
                // The corners of the current cell are not yet appended, so the size divided by 8
                // is the number that this cell is about to get. Faces must therefore be added
                // before the corners.
                surfaces[name].faces.emplace_back(elements[volume].size() / 8, side + 1);
            };
            // A cell at an edge or corner of the block adds a face for each of its outer sides.
            // Only sides across y and z get the prefix "tail ", since each end across x touches
            // one volume alone.
            for (int side = iLow; side <= kHigh; ++side)
                if (isOuter[side])
                    addFace((volume && side > iHigh ? "tail " : "") + surface(Side(side), i, j, k), side);
            // The cell before the joint gives its high side to "front", the cell behind it its low
            // side to "back". Both lie at the same vertices, and equal `part` names make them
            // partners.
            if (joint && (i == joint - 1 || i == joint) && (!isWall || isWall(j, k)))
                addFace((i < joint ? "front" : "back") + part(j, k), i < joint ? iHigh : iLow);
            // Bit 0 of the corner steps along x, bit 1 along y and bit 2 along z: corner 5 is (i +
            // 1, j, k + 1).
            for (int corner = 0; corner < 8; ++corner)
                elements[volume].push_back(vertex(i + (corner & 1), j + (corner >> 1 & 1), k + (corner >> 2)));
        });
        for (auto& [name, some] : surfaces)
            if (isShuffled)
                std::shuffle(some.faces.begin(), some.faces.end(), random);
        writeVolumes(file, elements);
        writeSurfaces(file, surfaces, elements.size());
        writeComposites(file);
        file.close();
    }

  private:
    struct Surface {
        int volume = 0;
        std::vector<std::pair<int, int>> faces;
    };

    static void forEach(std::array<int, 3> counts, const auto& visit) {
        for (int k = 0; k < counts[2]; ++k)
            for (int j = 0; j < counts[1]; ++j)
                for (int i = 0; i < counts[0]; ++i)
                    visit(i, j, k);
    }

    // Each region has the set of its own number.
    static void writeRegions(solverfile::DataSetWriter& file, const std::string& kind, const std::string& set,
                             const Names& names) {
        // One list serves twice, as each region has exactly one set. For two regions it is 0, 1,
        // 2: the first two entries are the set numbers, and all three are the offsets at which the
        // regions' sets start.
        std::vector<int> numbers(names.size() + 1);
        std::iota(numbers.begin(), numbers.end(), 0);
        file.write({"GTM/N" + kind}, numbers.back());
        file.write({"GTM/N" + set}, numbers.back());
        file.writeStrings({"GTM/CLB" + kind}, names);
        file.write({"GTM/K" + set + kind}, std::span(numbers).first(names.size()));
        file.write({"GTM/IP" + set + kind}, numbers);
    }

    static void writeVolumes(solverfile::DataSetWriter& file, const std::vector<std::vector<int>>& elements) {
        writeRegions(file, "VL", "ES", elements.size() == 1 ? Names{"body"} : Names{"body", "tail"});
        for (size_t set = 0; set < elements.size(); ++set) {
            file.write({"GTM/TYPE", "ES" + std::to_string(set)}, 6);
            file.write({"GTM/KVXPE", "ES" + std::to_string(set)}, elements[set], 8);
        }
    }

    static void writeSurfaces(solverfile::DataSetWriter& file, const std::map<std::string, Surface>& surfaces,
                              size_t volumes) {
        Names names;
        std::vector<int> neighbours, shells[2];
        for (const auto& [name, some] : surfaces) {
            const std::string where = "FS" + std::to_string(names.size());
            std::vector<int> elements, localFaces;
            for (const auto& [element, face] : some.faces) {
                elements.push_back(element);
                localFaces.push_back(face);
            }
            file.write({"GTM/KPEPF", where}, elements);
            file.write({"GTM/KRFPF", where}, localFaces);
            file.write({"GTM/ES", where}, some.volume);
            // "front" and "back" are swapped and the rest of the name is kept, so "front a" looks
            // for "back a". Other names look for "", and a surface without a partner gets -1.
            const auto other = surfaces.find(name.starts_with("front")  ? "back" + name.substr(5)
                                             : name.starts_with("back") ? "front" + name.substr(4)
                                                                        : "");
            // The distance within the map is the partner's number in the file, because this loop
            // numbers the surfaces in the same order.
            neighbours.push_back(other == surfaces.end() ? -1 : int(std::distance(surfaces.begin(), other)));
            shells[some.volume].push_back(int(names.size()));
            names.push_back(name);
        }
        writeRegions(file, "SF", "FS", names);
        file.write({"GTM/KSFSF"}, neighbours);
        // The offsets have to be taken before the second shell is appended to the first, which
        // changes its size. A block of one volume writes only the first two of them.
        const std::vector<int> starts{0, int(shells[0].size()), int(names.size())};
        shells[0].insert(shells[0].end(), shells[1].begin(), shells[1].end());
        file.write({"GTM/KSFVL"}, shells[0]);
        file.write({"GTM/IPSFVL"}, std::span(starts).first(volumes + 1));
    }

    void writeComposites(solverfile::DataSetWriter& file) const {
        Names names, members;
        std::vector<int> starts{0};
        for (const auto& [name, its] : composites) {
            names.push_back(name);
            members.insert(members.end(), its.begin(), its.end());
            // Offsets into the joined member list: "entry" with one member and "sides" with two
            // give 0, 1, 3.
            starts.push_back(int(members.size()));
        }
        file.write({"GTM/NCN"}, int(names.size()));
        file.writeStrings({"GTM/CLBCN"}, names);
        file.writeStrings({"GTM/CNMCN"}, members);
        file.write({"GTM/IPNMCN"}, starts);
    }
};

// The physics of one domain "Fluid". A boundary is its name and its location; `more` follows the domain.
inline std::string physicsOf(const std::string& location, const std::map<std::string, std::string>& boundaries,
                             const std::string& more = "") {
    std::string text = "FLOW:\nSOLUTION UNITS:\nLength Units = [m]\nEND\nDOMAIN: Fluid\nLocation = " + location + "\n";
    for (const auto& [name, surfaces] : boundaries)
        text += "BOUNDARY: " + name + "\nLocation = " + surfaces + "\nEND\n";
    // The first END closes the domain and the last one FLOW, so `more` lands beside the domain and
    // must close its own blocks.
    return text + "END\n" + more + "END\n";
}

// A direct interface "Sides" between the boundaries "Low" and "High".
inline std::string interfaceOf(const std::string& model, const std::string& axis = "") {
    // The three ENDs at the end close the axis definition, the interface models and the interface.
    // An empty `axis` leaves just a blank line in its block.
    return "DOMAIN INTERFACE: Sides\nInterface Type = Fluid Fluid\nBoundary List1 = Low\nBoundary List2 = High\n"
           "MESH CONNECTION:\nOption = Direct\nEND\nINTERFACE MODELS:\nOption = " +
           model + "\nAXIS DEFINITION:\n" + axis + "\nEND\nEND\nEND\n";
}
