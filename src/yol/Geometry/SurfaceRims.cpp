#include "SurfaceRims.h"

#include "Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <numeric>

namespace yol {

SurfaceRims::SurfaceRims(std::vector<const Geometry*> surfaces, const std::vector<std::vector<Side>>& freeSides)
    : surfaces_(std::move(surfaces)), lines_(ShapeType::Edge, 0) {
    for (size_t s = 0; s < freeSides.size(); ++s)
        for (const Side& side : freeSides[s])
            rims_.push_back({s, side});
    ends_.resize(2 * rims_.size());
    lines_.resize(rims_.size());
    std::iota(lines_.vertices(), lines_.vertices() + ends_.size(), 0);
    parallelFor(rims_.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            ends_[2 * i] = getVertices(rims_[i])[static_cast<size_t>(rims_[i].side.first)];
            ends_[2 * i + 1] = getVertices(rims_[i])[static_cast<size_t>(rims_[i].side.second)];
        }
    });
    tree_.emplace(std::vector<const ShapeSet*>{&lines_}, ends_);
}

const TripletYOLVector& SurfaceRims::getVertices(const Rim& rim) const {
    return surfaces_[rim.surface]->getVertices();
}

} // namespace yol
