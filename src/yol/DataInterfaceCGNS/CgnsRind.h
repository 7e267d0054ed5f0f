#pragma once

#include "yol/DataInterfaceCGNS/CgnsZone.h"

namespace yol {

// The cells that structured zones have beyond their joints, in place of neighbours that aren't there or lie elsewhere
// in space. Only those straight behind a face are taken: many writers leave the corners of the rind as they are.
struct CgnsRind {
    // What lies at a vertex beyond the cell of the zone there, one step or none along each axis.
    struct Place {
        int vertex; // of the mesh, from 0
        CgnsZone::Size cell, steps;
    };
    std::vector<Place> places;

    CgnsRind() = default;
    CgnsRind(const CgnsZone&, const std::vector<const CgnsZone::Patch*>& joints);

    // A value for each place, as a linear field goes on there, undefined behind sides without a rind; none when the
    // field has none at all.
    std::vector<float> read(const CgnsFile&, const CgnsZone&, const CgnsZone::Solution&, const CgnsNode& field) const;
};

} // namespace yol
