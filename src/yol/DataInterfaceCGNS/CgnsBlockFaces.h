#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceCGNS/CgnsZone.h"

namespace yol {

// Indices of a structured zone from 1, both ends included.
struct CgnsBox {
    CgnsZone::Size from = {1, 1, 1}, to = {1, 1, 1};

    template <class F>
    void forAll(F visit) const {
        for (int k = from[2]; k <= to[2]; ++k)
            for (int j = from[1]; j <= to[1]; ++j)
                for (int i = from[0]; i <= to[0]; ++i)
                    visit(CgnsZone::Size{i, j, k});
    }
};

// A range is one box, a list one for each point.
std::vector<CgnsBox> boxesOf(const CgnsZone&, const CgnsZone::Patch&);
// The first corner of each face of a patch that lies across one axis; that axis goes to `normal`. False for a patch of
// vertices that does not.
bool findPlanes(const CgnsZone&, const CgnsZone::Patch&, size_t& normal, std::vector<CgnsBox>& corners);

// One face set for each patch of a structured zone of volumes. Its indices alone tell them: nothing is read, and only
// the surface costs time. `cells`: the zone's elements, which say how their faces count; without any they have no
// numbers.
std::vector<trovdi::DIFaceSet> findBlockFaces(const CgnsZone&, const trovdi::DIElementSet* cells);

} // namespace yol
