/*
 * Writes the mesh and results of an open case to a CGNS file, with names, position and velocities
 * altered as a test asks. The test sets the fields first, then calls write, which goes through the
 * case domain by domain. Elements are sorted into blocks, boundary faces follow their element into
 * its block, and each block that isn't metal becomes a zone with coordinates, cells, boundary
 * conditions and a flow solution. Cells, faces and tabulated values of a zone all rely on the
 * block's own node numbering.
 */
#pragma once

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"

#include <gtest/gtest.h>

namespace yol {

// The machine of a loaded case, as another solver would write it: in blocks of hexahedra, with absolute pressures and
// the velocities of the standard. The file names no components, and boundaries as the test chooses.
struct MachineAsCgns {
    // The centre is the mean of the eight corners, taken before place moves them.
    struct Element {
        Triplet centre; // in the case
        std::string domain;
    };
    // "": metal, of which the file tells nothing but "Metal Walls".
    std::function<std::string(const Element&)> blockOf = [](const Element& element) { return element.domain; };
    // Has to be a rigid motion: turn derives the rotation of vectors from it, and a scale would
    // also change velocities and the rotation rate.
    std::function<Triplet(const Triplet&)> place = [](const Triplet& point) { return point; }; // turned and shifted
    // What boundaries are called there; "": their faces belong to none.
    std::function<std::string(const std::string&)> nameOf = [](const std::string& name) { return name; };
    bool isOwnName = false;               // of each block: "Front Hub"
    // Keys here, in solids and in absent are the part of the domain name after its last colon. The
    // rate is in radians per unit of time, since its cross product with a distance is subtracted
    // from a velocity.
    std::map<std::string, double> speeds; // of domains that turn about the z axis of the case
    std::set<std::string> solids;         // domains of metal, at 300 K
    std::set<std::string> absent;         // domains that the file lacks
    float referencePressure = 101325;
    std::function<Triplet(const Triplet&)> velocityAt; // of placed points; without one the case's own

    void write(const std::string& path, const std::string& caseName) const {
        cgnsNodes::Nodes zones;
        TROVDIImp& results = *OpenCases::getDI("", caseName);
        // Without a colon rfind gives npos, and npos + 1 wraps to 0, so the whole name is
        // compared.
        for (const std::string& domain : results.getDomainNames())
            if (!absent.contains(domain.substr(domain.rfind(':') + 1)))
                addZones(domain, results, zones);
        cgnsNodes::writeFile(path, {cgnsNodes::base("Base", 3, std::move(zones))});
    }

  private:
    using Longs = cgnsNodes::Longs;
    using Reals = cgnsNodes::Reals;
    // Cells hold eight node numbers per hexahedron and boundaries four per face, both as numbers
    // of this block and not of the domain.
    struct Block {
        Longs cells;
        std::vector<int> nodes; // of the domain
        std::map<int, int64_t> numbers;
        std::map<std::string, Longs> boundaries;

        // Numbers nodes from 1 in the order they are first met, so nodes[k] has number k + 1. If
        // node 57 comes first it gets 1, and asking for it again returns 1 and adds nothing.
        int64_t numberOf(int node) {
            const auto [known, isNew] = numbers.emplace(node, int64_t(nodes.size()) + 1);
            if (isNew)
                nodes.push_back(node);
            return known->second;
        }
    };

    // Subtracting the image of the origin removes the shift and leaves the rotation. With a shift
    // of (5, 0, 0), the vector (1, 0, 0) gives (6, 0, 0) - (5, 0, 0), which is itself.
    Triplet turn(const Triplet& vector) const { return place(vector) - place({0, 0, 0}); }

    // Blocks are collected per domain, so a block name that blockOf returns for two domains yields
    // two zones of that name.
    void addZones(const std::string& domain, TROVDIImp& results, cgnsNodes::Nodes& zones) const {
        const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(domain);
        const std::string name = domain.substr(domain.rfind(':') + 1);
        std::map<std::string, Block> blocks;
        // Called again for the same element by the boundary and metal passes, so blockOf must give
        // the same answer each time.
        const auto findBlock = [&](std::span<const int> corners) {
            Triplet centre;
            for (const int corner : corners)
                centre += mesh.getVertices()[corner] / 8;
            return blockOf({centre, name});
        };
        for (const ShapeSet* set : mesh.getElementSets())
            for (size_t i = 0; i < set->size(); ++i) {
                const std::span<const int> corners = set->getVertices(i);
                // On failure this returns from addZones alone: the domain gets no zones, while
                // write goes on with the next. The macro needs a function that returns void.
                ASSERT_EQ(corners.size(), 8u);
                Block& block = blocks[findBlock(corners)];
                // Swaps the last two corners of both quads, because CGNS lists the nodes of a
                // hexahedron around each quad, while the mesh runs through them row by row.
                for (const int corner : {0, 1, 3, 2, 4, 5, 7, 6})
                    block.cells.push_back(block.numberOf(corners[corner]));
            }
        for (const auto& [path, boundary] : results.getBoundaryGeometryInfoMap(false))
            for (const auto& [place, sets] : boundary.faceSets)
                for (const int set : place == domain ? sets : std::vector<int>())
                    for (size_t i = 0; i < size_t(mesh.getDIFaceSetVec()[set - 1].count); ++i) {
                        // Face set numbers start at 1, the vector at 0.
                        const auto [element, side] = mesh.getFace(mesh.getDIFaceSetVec()[set - 1], i);
                        std::vector<int> corners;
                        for (int corner = 0; corner < 8; ++corner)
                            corners.push_back(element.getVertex(corner));
                        Block& block = blocks[findBlock(corners)];
                        // Boundaries that nameOf maps to the same name are merged into one list.
                        Longs& faces = block.boundaries[nameOf(path.substr(path.rfind(':') + 1))];
                        for (const LocalNode corner : element.getFace(side))
                            faces.push_back(block.numberOf(int(element.getVertex(corner))));
                    }
        // Dropping the metal block also drops the boundary faces gathered in it. A domain without
        // metal skips the search for walls.
        if (blocks.erase("") > 0)
            addMetalWalls(mesh, findBlock, blocks);
        for (auto& [zone, block] : blocks)
            zones.push_back(makeZone(zone, block, domain, speeds.contains(name) ? speeds.at(name) : 0));
    }

    // Finds the faces between metal and the other blocks in two passes: the first records the
    // faces of metal elements, the second picks the same faces from elements that are kept. Metal
    // in another domain isn't seen.
    template <class F>
    static void addMetalWalls(const DomainGeometry& mesh, F findBlock, std::map<std::string, Block>& blocks) {
        // Faces are compared as sets of nodes, since two neighbours may list their common face
        // from another corner or in the opposite direction.
        std::set<std::set<int>> ofMetal;
        const auto forFaces = [&](auto visit) {
            for (const ShapeSet* set : mesh.getElementSets())
                for (size_t i = 0; i < set->size(); ++i)
                    for (int side = 0; side < 6; ++side) {
                        std::vector<int> nodes;
                        for (const LocalNode node : (*set)[i].getFace(side))
                            nodes.push_back((*set)[i].getVertex(node));
                        visit(findBlock(set->getVertices(i)), nodes);
                    }
        };
        forFaces([&](const std::string& block, const std::vector<int>& nodes) {
            if (block.empty())
                ofMetal.emplace(nodes.begin(), nodes.end());
        });
        forFaces([&](const std::string& block, const std::vector<int>& nodes) {
            if (!block.empty() && ofMetal.contains({nodes.begin(), nodes.end()}))
                for (const int node : nodes)
                    blocks[block].boundaries["Metal Walls"].push_back(blocks[block].numberOf(node));
        });
    }

    cgnsNodes::Node makeZone(const std::string& name, const Block& block, const std::string& domain,
                             double speed) const {
        using namespace cgnsNodes;
        const TripletYOLVector& vertices = DataStorage::instance()->getDomainGeometry(domain)->getVertices();
        // Values follow the order of block.nodes, so entry k belongs to node number k + 1 in
        // coordinates and fields alike.
        const auto tabulate = [&](auto valueOf) {
            Reals values;
            for (const int node : block.nodes)
                values.push_back(valueOf(size_t(node)));
            return values;
        };
        const auto count = int64_t(block.cells.size() / 8);
        Nodes coordinates, fields = {location("Vertex")}, conditions;
        for (size_t c = 0; c < 3; ++c)
            coordinates.push_back(array(std::string("Coordinate") + "XYZ"[c],
                                        tabulate([&](size_t node) { return place(vertices[node])[c]; })));
        Node zone = cgnsNodes::zone(name, {int64_t(block.nodes.size()), count, 0}, std::move(coordinates));
        zone.children.push_back(section("Cells", 17, {1, count}, {array("ElementConnectivity", block.cells)}));
        // Elements are numbered through all sections of the zone, cells first. With 10 cells, a
        // boundary of 12 node numbers has 3 faces and takes 11 to 13, and the next starts at 14.
        int64_t last = count;
        for (const auto& [part, faces] : block.boundaries) {
            if (part.empty())
                continue;
            const std::string boundary = isOwnName ? name + " " + part : part;
            const int64_t first = last + 1;
            last += int64_t(faces.size() / 4);
            zone.children.push_back(
                section(boundary + " Faces", 7, {first, last}, {array("ElementConnectivity", faces)}));
            // The first letter is left out so that "Inlet" and "inlet" both match. With isOwnName
            // the block's name is searched too.
            const char* type = boundary.find("nlet") != std::string::npos    ? "BCInflow"
                               : boundary.find("utlet") != std::string::npos ? "BCOutflow"
                                                                             : "BCWall";
            conditions.push_back(
                {boundary,
                 "BC_t",
                 type,
                 {location("FaceCenter"), {"PointRange", "IndexRange_t", Ints{int(first), int(last)}}}});
        }
        zone.children.push_back({"ZoneBC", "ZoneBC_t", {}, std::move(conditions)});

        const auto addScalar = [&](const char* field, const char* variable, float offset) {
            // A variable that is missing as a scalar gives a null pointer, and the field is left
            // out of the zone.
            if (const auto* values =
                    dynamic_cast<ScalarVariable*>(DataStorage::instance()->getVariable(variable, domain)))
                fields.push_back(
                    array(field, tabulate([&](size_t node) { return values->getFloatValues()[node] + offset; })));
        };
        const auto addVector = [&](const std::string& field, const char* variable) {
            if (const auto* values =
                    dynamic_cast<VectorVariable*>(DataStorage::instance()->getVariable(variable, domain)))
                for (size_t c = 0; c < 3; ++c)
                    fields.push_back(array(field + "XYZ"[c], tabulate([&](size_t node) {
                                               return turn(values->getTripletValues()[node])[c];
                                           })));
        };
        // Metal domains end here with a uniform temperature, without pressure, velocity or
        // rotation, even if speeds names them.
        if (solids.contains(domain.substr(domain.rfind(':') + 1))) {
            fields.push_back(array("Temperature", Reals(block.nodes.size(), 300)));
            zone.children.push_back(solution("Flow", std::move(fields)));
            return zone;
        }
        // Pressures in the case are relative: 500 is written as 101825 with the default reference.
        addScalar("Pressure", "Pressure", referencePressure);
        addScalar("PressureStagnation", "Total Pressure in Stn Frame", referencePressure);
        addScalar("TemperatureStagnation", "Total Temperature in Stn Frame", 0);
        addScalar("Density", "Density", 0);
        addScalar("Temperature", "Temperature", 0);
        // Takes the function's result as it is, already in the placed frame, whereas addVector
        // turns the values of the case.
        const auto addGiven = [&](const std::string& field, const std::function<Triplet(const Triplet&)>& valueAt) {
            for (size_t c = 0; c < 3; ++c)
                fields.push_back(
                    array(field + "XYZ"[c], tabulate([&](size_t node) { return valueAt(place(vertices[node]))[c]; })));
        };
        if (velocityAt)
            addGiven("Velocity", velocityAt);
        else
            addVector("Velocity", speed == 0 ? "Velocity" : "Velocity in Stn Frame");
        if (speed != 0) {
            // The axis passes through the case's origin, so its centre is shifted as a point and
            // its rate turned as a vector.
            const Triplet centre = place({0, 0, 0}), rate = turn({0, 0, static_cast<float>(speed)});
            // Subtracts the speed of the turning frame: with rate (0, 0, 100) and a point 0.5
            // along x from the centre that is (0, 50, 0).
            if (velocityAt)
                addGiven("RotatingVelocity", [&](const Triplet& p) { return velocityAt(p) - rate.cross(p - centre); });
            else
                addVector("RotatingVelocity", "Velocity");
            zone.children.push_back({"RotatingCoordinates",
                                     "RotatingCoordinates_t",
                                     {},
                                     {array("RotationCenter", Reals{centre.x(), centre.y(), centre.z()}),
                                      array("RotationRateVector", Reals{rate.x(), rate.y(), rate.z()})}});
        }
        zone.children.push_back(solution("Flow", std::move(fields)));
        return zone;
    }
};

} // namespace yol
