#include "yol/Geometry/SlopesOnFaces.h"

#include "yol/Geometry/goOnInRow.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <numeric>

namespace yol {

namespace {

constexpr size_t grain = 1 << 10;

// The faces at each of some nodes.
class FacesAtNodes {
  public:
    FacesAtNodes(const FacesOfSurface& surface, const std::vector<int>& aroundThese)
        : firsts_(surface.vertices->size() + 1) {
        std::vector<char> areWanted(surface.vertices->size());
        for (const int face : aroundThese)
            for (const int node : surface[size_t(face)])
                areWanted[size_t(node)] = 1;
        for (const int node : surface.nodes)
            firsts_[size_t(node) + 1] += areWanted[size_t(node)];
        std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
        faces_.resize(firsts_.back());
        std::vector<size_t> next(firsts_.begin(), firsts_.end() - 1);
        for (size_t face = 0; face < surface.size(); ++face)
            for (const int node : surface[face])
                if (areWanted[size_t(node)])
                    faces_[next[size_t(node)]++] = int(face);
    }
    std::span<const int> operator[](int node) const {
        return {faces_.data() + firsts_[size_t(node)], firsts_[size_t(node) + 1] - firsts_[size_t(node)]};
    }

  private:
    std::vector<size_t> firsts_;
    std::vector<int> faces_;
};

SlopesOnFaces::Along measureIn(const FaceUnits& units, const TripletD& way) {
    return {way.dot(TripletD(units[0])), way.dot(TripletD(units[1]))};
}

} // namespace

FacesOfSurface::FacesOfSurface(std::shared_ptr<const TripletYOLVector> itsVertices,
                               const std::vector<std::span<const int>>& faces)
    : vertices(std::move(itsVertices)) {
    for (const std::span<const int> face : faces) {
        nodes.insert(nodes.end(), face.begin(), face.end());
        firsts.push_back(nodes.size());
    }
}

// Behind an edge of the surface the values have another slope. Each counts as often as it has a corner with the face,
// and so does the face itself: then all rows of an even mesh count alike.
SlopesOnFaces::SlopesOnFaces(const FacesOfSurface& surface, std::vector<int> faces)
    : faces_(std::move(faces)), units_(faces_.size()) {
    constexpr double bent = 0.5;
    const FacesAtNodes facesAt(surface, faces_);
    const auto withPolygon = [&](size_t face, auto use) {
        const std::span<const int> nodes = surface[face];
        use(FacePolygon(nodes.size(), [&](size_t i) { return (*surface.vertices)[size_t(nodes[i])]; }));
    };
    std::vector<std::vector<Around>> ofBlocks((faces_.size() + grain - 1) / grain);
    std::vector<size_t> counts(faces_.size());
    parallelFor(faces_.size(), grain, [&](size_t begin, size_t end) {
        std::vector<Around>& ofBlock = ofBlocks[begin / grain];
        for (size_t i = begin; i < end; ++i)
            withPolygon(size_t(faces_[i]), [&](const FacePolygon& own) {
                const std::optional<TripletD> normal = own.normal();
                if (!normal)
                    return;
                units_[i] = findUnits(own);
                const TripletD middle = own.centreOfArea();
                const size_t before = ofBlock.size();
                for (const int node : surface[size_t(faces_[i])])
                    for (const int other : facesAt[node])
                        withPolygon(size_t(other), [&](const FacePolygon& there) {
                            if (const auto normalThere = there.normal();
                                normalThere && normalThere->dot(*normal) > bent)
                                ofBlock.push_back({other, measureIn(units_[i], there.centreOfArea() - middle)});
                        });
                counts[i] = ofBlock.size() - before;
            });
    });
    for (const size_t count : counts)
        firsts_.push_back(firsts_.back() + count);
    for (const std::vector<Around>& ofBlock : ofBlocks)
        around_.insert(around_.end(), ofBlock.begin(), ofBlock.end());
}

SlopesOnFaces::Along SlopesOnFaces::measure(size_t i, const Triplet& way) const {
    return measureIn(units_[i], TripletD(way));
}

// By least squares, and not through the face's own value: so what bends along a rim of the surface is no slope across
// it. Along directions in which there are no neighbours nothing changes.
SlopesOnFaces::Along SlopesOnFaces::find(size_t i, const float* values, size_t step, const QuantityKind& kind) const {
    constexpr double narrow = 1e-2, toSide = 0.5;
    const double own = double(values[size_t(faces_[i]) * step]);
    const auto forAll = [&](auto visit) {
        for (const auto& [face, way] : getThoseAround(i))
            if (const float there = values[size_t(face) * step]; isDefined(there))
                visit(way, there - own);
    };
    Along middle{};
    double count = 0, mean = 0;
    forAll([&](const Along& way, double change) {
        ++count;
        middle[0] += way[0];
        middle[1] += way[1];
        mean += change;
    });
    if (count == 0)
        return {};
    double xx = 0, xy = 0, yy = 0, x = 0, y = 0;
    forAll([&](const Along& way, double change) {
        const double u = way[0] - middle[0] / count, v = way[1] - middle[1] / count;
        xx += u * u;
        xy += u * v;
        yy += v * v;
        x += u * (change - mean / count);
        y += v * (change - mean / count);
    });
    const double determinant = xx * yy - xy * xy, size = xx + yy;
    Along slope{};
    if (determinant > narrow * size * size)
        slope = {(yy * x - xy * y) / determinant, (xx * y - xy * x) / determinant};
    else if (size > 0)
        slope = {x / size, y / size};

    const double length = std::hypot(slope[0], slope[1]);
    if (!(length > 0))
        return {};
    double part = 1;
    for (const int direction : {-1, 1}) {
        const double change = direction * toSide * length;
        bool isAnyThere = false;
        double reached = 0;
        forAll([&](const Along& way, double there) {
            if (direction * (way[0] * slope[0] + way[1] * slope[1]) < toSide * length)
                return;
            isAnyThere = true;
            reached = std::max(reached, direction * there);
        });
        if (!isAnyThere) {
            const bool turnsRound = kind.isFlow && own * (own + change) < 0;
            reached = direction * (turnsRound ? -own : keepPossible(own, change, kind));
        }
        part = std::min(part, reached / std::abs(change));
    }
    return {slope[0] * part, slope[1] * part};
}

} // namespace yol
