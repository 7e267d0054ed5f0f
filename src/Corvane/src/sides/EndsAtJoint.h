#pragma once

#include "Corvane/src/sides/RowsBehindFaces.h"

namespace yol {

// What one side of a joint has at the contacts with the other.
struct EndsAtJoint {
    std::vector<float> behind; // as in the elements, only brought along the joint
    std::vector<float> values; // brought out to it, too
    std::vector<float> errors; // that these may have; undefined where nothing tells
    std::vector<RowChanges> changes;
};

struct MixedEnds {
    TripletD value; // not a number where one side isn't known
    double share;   // of the far side
};
struct WayThroughJoint {
    double passing;     // how straight the flow carries the variable: 1 from here to there, -1 to here
    double shareBeyond; // by the distances alone
    double front = 1;   // how much of what both sides differ by may be one: see StepsOverSides
};
// What both sides have in common at a contact.
MixedEnds mixEnds(size_t contact, const EndsAtJoint& here, const EndsAtJoint& beyond, const WayThroughJoint& way,
                  size_t components, const QuantityKind& kind);

} // namespace yol
