/*
 * Gathers what is derived from a geometry's vertices and shapes, with a separate slot for each
 * quantity, so that one can be filled without the others.
 */
#pragma once

#include "yol/DataHandling/OuterFaces.h"
#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/OuterSides.h"

#include <optional>

namespace yol {

// What a geometry has computed from its vertices and shapes so far.
struct Geometry::Cache {
    // An optional without a value means not computed yet; a stored vector of size 0 is a result.
    std::optional<TripletYOLVector> faceCentres;
    std::optional<TripletYOLVector> faceNormals;
    std::optional<TripletYOLVector> faceAreaVectors;
    std::optional<FloatYOLVectorConcrete> faceAreas;
    std::optional<TripletYOLVector> vertexNormals;
    std::optional<TripletYOLVector> vertexAreaVectors;
    std::optional<FloatYOLVectorConcrete> vertexAreas;
    std::optional<FloatYOLVectorConcrete> vertexLengths;
    std::optional<FloatYOLVectorConcrete> vertexVolumes;
    std::optional<TripletYOLVector> elementCentres;
    std::optional<FloatYOLVectorConcrete> elementVolumes;
    std::optional<std::vector<ElementFace>> outerFaces;
    std::optional<RoundSides> roundSides;
    std::optional<Extents> extents;
    // A stored false still makes the optional itself test true, so the bool must be read through
    // it.
    std::optional<bool> hasUndefinedVertices;
    std::unique_ptr<BoxTree> elementTree;
    std::unique_ptr<BoxTree> faceTree;
};

} // namespace yol
