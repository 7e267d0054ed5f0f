#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <vector>

namespace yol {

class Geometry;

struct KindsOfMoves { // that count, too
    bool alongItself = false;
    bool farAway = false;
};

// How far the connected pieces of a wall have moved to where the other compared case has them: a body that stands
// elsewhere, or the fins of a heat sink with another pitch. For each vertex of each part of the wall; undefined where
// its piece has stayed or has another shape there. Empty when none has moved so, and when there are very many.
//
// Pieces of one shape belong together in their order, and only while both cases have as many of them: else nothing
// tells which one is gone. Where most stand as they stood, these are the same ones, and only the others have moved.
// One alone that has slid along itself may as well be a wall that begins and ends elsewhere, and counts as such.
// What has moved by more than the space that all of one shape take up is another thing in another place.
std::vector<TripletYOLVector> findMovesOfPieces(const std::vector<Geometry*>& wall, const std::vector<Geometry*>& other,
                                                const KindsOfMoves& kinds = {});

} // namespace yol
