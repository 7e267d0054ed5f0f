#include "yol/GeomDataAccess/DomainGeometryBase.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/GeomDataAccess/DataStorageBase.h"

namespace yol {

namespace {

uint64_t placeOf(int set, int element, int face) {
    return static_cast<uint64_t>(set) << 48 | static_cast<uint64_t>(static_cast<uint32_t>(element)) << 16 |
           static_cast<uint64_t>(static_cast<uint16_t>(face));
}

} // namespace

void DomainGeometryBase::initialiseBoundaryFlags() {
    boundaryFaces_.clear();
    sortedFaces_ = 0;
    regions_.clear();
    regionNumbers_.clear();
}

void DomainGeometryBase::setBoundaryFlag(int set, int element, int face, const std::string& region) {
    if (regions_.empty() || regions_.back() != region) {
        const auto [entry, isNew] = regionNumbers_.emplace(region, static_cast<uint32_t>(regions_.size()));
        if (isNew)
            regions_.push_back(region);
        boundaryFaces_.push_back({placeOf(set, element, face), entry->second});
    } else
        boundaryFaces_.push_back({placeOf(set, element, face), static_cast<uint32_t>(regions_.size() - 1)});
}

// A face may belong to a boundary and to regions of the mesh: the boundary tells more, whatever was built last.
void DomainGeometryBase::sortFaces() const {
    if (sortedFaces_ == boundaryFaces_.size())
        return;
    std::vector<bool> isBoundary(regions_.size());
    for (size_t i = 0; i < regions_.size(); ++i)
        isBoundary[i] = regions_[i].find("/BOUNDARY:") != std::string::npos;
    std::stable_sort(boundaryFaces_.begin(), boundaryFaces_.end(), [&](const BoundaryFace& a, const BoundaryFace& b) {
        return a.place != b.place ? a.place < b.place : isBoundary[a.region] && !isBoundary[b.region];
    });
    boundaryFaces_.erase(std::unique(boundaryFaces_.begin(), boundaryFaces_.end(),
                                     [](const BoundaryFace& a, const BoundaryFace& b) { return a.place == b.place; }),
                         boundaryFaces_.end());
    sortedFaces_ = boundaryFaces_.size();
}

std::vector<int> DomainGeometryBase::getBoundaryFacesInElement(int set, int element) const {
    if (master_)
        return master_->getBoundaryFacesInElement(set, element);
    sortFaces();
    const uint64_t first = placeOf(set, element, 0);
    std::vector<int> faces;
    for (auto face = std::lower_bound(boundaryFaces_.begin(), boundaryFaces_.end(), first,
                                      [](const BoundaryFace&a, uint64_t place) { return a.place < place; });
         face != boundaryFaces_.end() && face->place >> 16 == first >> 16; ++face)
        faces.push_back(static_cast<int>(face->place & 0xFFFF));
    return faces;
}

const DomainGeometryBase::BoundaryFace* DomainGeometryBase::findFace(int set, int element, int face) const {
    sortFaces();
    const uint64_t place = placeOf(set, element, face);
    const auto found = std::lower_bound(boundaryFaces_.begin(), boundaryFaces_.end(), place,
                                        [](const BoundaryFace& a, uint64_t wanted) { return a.place < wanted; });
    return found != boundaryFaces_.end() && found->place == place ? &*found : nullptr;
}

std::string DomainGeometryBase::getBoundaryName(int set, int element, int face) const {
    if (master_)
        return master_->getBoundaryName(set, element, face);
    const BoundaryFace* found = findFace(set, element, face);
    return found ? regions_[found->region] : "";
}

std::unique_ptr<ExternalInterpolant>
DomainGeometryBase::makeExternalInterpolant(const TripletYOLVector& points, const std::vector<std::string>& domains,
                                            bool projectOutside, bool useTolerance) {
    std::vector<const Geometry*> meshes;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(domain))
            meshes.push_back(mesh);
    const float tolerance = useTolerance ? Preferences::instance()->getFloatValue("Interpolation Tolerance") : 0;
    return ExternalInterpolant::make(points, meshes,
                                     projectOutside ? ExternalInterpolant::Outside::NearestBoundary
                                                    : ExternalInterpolant::Outside::Undefined,
                                     tolerance);
}

} // namespace yol
