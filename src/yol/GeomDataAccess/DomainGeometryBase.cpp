/*
 * Records which faces of a domain's mesh belong to which regions, and answers questions about
 * them. Flags are appended unsorted while regions are built; the first question afterwards sorts
 * them by place and drops repeats, so that lookups can be binary searches. A geometry with a
 * master passes such questions on to it. Apart from that, an interpolant for points is made from
 * the meshes of fluids and solids.
 */
#include "yol/GeomDataAccess/DomainGeometryBase.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/SampledSurface.h"

namespace yol {

void DomainGeometryBase::initialiseBoundaryFlags() {
    boundaryFaces_.clear();
    // Must be reset with the list: a refilled one that reaches the old size would otherwise pass
    // for sorted.
    sortedFaces_ = 0;
    regions_.clear();
    regionNumbers_.clear();
}

void DomainGeometryBase::setBoundaryFlag(int set, int element, int face, const std::string& region) {
    // A face of the region added last needs no map lookup. After regions A and B, a face of A goes
    // through the map, which yields its old number 0, so that regions_ gets no second A.
    if (regions_.empty() || regions_.back() != region) {
        const auto [entry, isNew] = regionNumbers_.emplace(region, static_cast<uint32_t>(regions_.size()));
        if (isNew)
            regions_.push_back(region);
        boundaryFaces_.push_back({placeOf(set, element, face), entry->second});
    } else
        boundaryFaces_.push_back({placeOf(set, element, face), static_cast<uint32_t>(regions_.size() - 1)});
}

void DomainGeometryBase::sortFaces() const {
    if (sortedFaces_ == boundaryFaces_.size())
        return;
    std::vector<bool> isBoundary(regions_.size());
    for (size_t i = 0; i < regions_.size(); ++i)
        isBoundary[i] = regions_[i].find("/BOUNDARY:") != std::string::npos;
    // False sorts before true, so boundaries come first at each place. Equal entries end up side
    // by side, as unique needs.
    std::ranges::sort(boundaryFaces_, {}, [&](const BoundaryFace& face) {
        return std::tuple(face.place, !isBoundary[face.region], face.region);
    });
    const auto repeated = std::ranges::unique(boundaryFaces_);
    boundaryFaces_.erase(repeated.begin(), repeated.end());
    sortedFaces_ = boundaryFaces_.size();
}

std::span<const DomainGeometryBase::BoundaryFace> DomainGeometryBase::findFaces(uint64_t first, uint64_t last) const {
    sortFaces();
    const auto begin = std::ranges::lower_bound(boundaryFaces_, first, {}, &BoundaryFace::place);
    return {begin, std::ranges::upper_bound(begin, boundaryFaces_.end(), last, {}, &BoundaryFace::place)};
}

std::vector<int> DomainGeometryBase::getBoundaryFacesInElement(int set, int element) const {
    if (master_)
        return master_->getBoundaryFacesInElement(set, element);
    std::vector<int> faces;
    // Element 2 of set 0 covers the places 0x20000 to 0x2FFFF. A face in several regions comes up
    // repeatedly but in a row, so comparing with the last number is enough.
    for (const BoundaryFace& face : findFaces(placeOf(set, element, 0), placeOf(set, element, 0xFFFF)))
        if (const int number = static_cast<int>(face.place & 0xFFFF); faces.empty() || faces.back() != number)
            faces.push_back(number);
    return faces;
}

std::vector<std::string> DomainGeometryBase::getBoundaryNames(int set, int element, int face) const {
    if (master_)
        return master_->getBoundaryNames(set, element, face);
    std::vector<std::string> names;
    for (const BoundaryFace& found : findFaces(placeOf(set, element, face), placeOf(set, element, face)))
        names.push_back(regions_[found.region]);
    return names;
}

std::unique_ptr<ExternalInterpolant>
DomainGeometryBase::makeExternalInterpolant(const TripletYOLVector& points, const std::vector<std::string>& domains,
                                            ExternalInterpolant::Outside outside, const Geometry* drawing) {
    std::vector<const Geometry*> meshes;
    const auto addMeshes = [&](const std::vector<std::string>& paths) {
        for (const std::string& path : paths)
            if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(path))
                meshes.push_back(mesh);
    };
    std::vector<std::string> fluids = domains;
    const std::vector<std::string> solids = takeSolids(fluids);
    addMeshes(fluids);
    // Must stand between the two calls of addMeshes: the size is then the number of fluid meshes,
    // which lie first in the list. Paths without a mesh don't count.
    const ExternalInterpolant::Fluids ofFluids{meshes.size(), drawing};
    addMeshes(solids);
    return ExternalInterpolant::make(points, meshes, outside,
                                     Preferences::instance()->getFloatValue("Interpolation Tolerance"), ofFluids);
}

} // namespace yol
