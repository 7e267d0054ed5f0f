/*
 * Builds a model of four zones, two for each row, and writes it with a constant velocity in each.
 * Each turn of the loops meshes one zone from two callbacks, one for the place of a point and one
 * for the name of its surface, then lists the boundaries and interfaces that refer to those names.
 * The joint between the rows follows the loops, as it needs the surfaces of both.
 */
#pragma once

#include "io/samples/BlockMesh.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"

#include <numbers>

namespace yol {

// Two rows behind each other along z: "Front" repeats after 30 degrees, "Rear" after 15. Each has a "Pin" that it
// surrounds, without periodic sides. Flat, the angle runs along y. The flow goes straight on at 1 m/s.
inline void writeTwoPitches(const std::string& file, bool isFlat, bool isRearFirst) {
    using namespace resultswriter;
    Model model;
    // The flag changes the order in which zones, boundaries and interfaces are listed, but not
    // their names or places.
    for (const std::string row : {isRearFirst ? "Rear" : "Front", isRearFirst ? "Front" : "Rear"})
        for (const bool isPin : {true, false}) {
            const std::string name = row + (isPin ? " Pin" : "");
            const double start = row == "Rear" ? 1 : 0, pitch = std::numbers::pi / (row == "Rear" ? 12 : 6);
            BlockMesh mesh;
            mesh.cells = {4, 6, 4};
            mesh.position = [=](double i, double j, double k) {
                // With i and j from 0 to 1, the pin has radii from 0.5 to 1 and the zone around it
                // from 1 to 2, so they meet at 1. The pin takes the middle third of the pitch, in
                // front 10 to 20 of the 30 degrees, so it covers its partner's skin only in part.
                const double radius = isPin ? 0.5 + i / 2 : 1 + i, angle = pitch * (isPin ? (1 + j) / 3 : j);
                return isFlat ? Position{radius, angle, start + k}
                              : Position{radius * std::cos(angle), radius * std::sin(angle), start + k};
            };
            mesh.surface = [=](BlockMesh::Side side, int, int, int) {
                // The rows touch at z = 1, where the front one ends and the rear one starts.
                const bool isJoint = side == (row == "Rear" ? BlockMesh::kLow : BlockMesh::kHigh);
                return name + (side == (isPin ? BlockMesh::iHigh : BlockMesh::iLow) ? " Skin"
                               : isPin                                              ? " Ends"
                               : side == BlockMesh::jLow                            ? " Low"
                               : side == BlockMesh::jHigh                           ? " High"
                               : isJoint                                            ? " Joint"
                                                                                    : " Ends");
            };
            model.zones.push_back(mesh.makeZone(name, {name}));
            model.boundaries.push_back({name + " Skin", name, "INTERFACE", {name + " Skin"}});
            model.boundaries.push_back({name + " Ends", name, "OPENING", {name + " Ends"}});
            // A pin has neither periodic sides nor a joint: the callback calls all of its surface
            // but the skin " Ends".
            if (isPin)
                continue;
            model.interfaces.push_back({row + " Skins", row + " Skin", row + " Pin Skin"});
            for (const std::string side : {" Low", " High"})
                model.boundaries.push_back({row + side, row, "PERIODIC", {row + side}});
            model.interfaces.push_back({row + " Sides",
                                        row + " Low",
                                        row + " High",
                                        isFlat ? Interface::Kind::translational : Interface::Kind::rotational,
                                        {Position{0, 0, 0}, Position{0, 0, 1}}});
            model.boundaries.push_back({row + " Joint", row, "INTERFACE", {row + " Joint"}});
        }
    model.interfaces.push_back({"Joint", "Front Joint", "Rear Joint"});
    ResultsWriter results(file, model);
    results.addTimestep({1});
    for (int zone = 0; zone < 4; ++zone)
        results.writeConstant(variables::velocity, zone, 1, {0, 0, 1});
    results.close();
}

} // namespace yol
