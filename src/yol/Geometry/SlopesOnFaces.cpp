/*
 * Estimates how values given per face change across chosen faces of a surface, and from that the
 * values at their corners. The constructor does the geometry once: for each chosen face it stores
 * the ways to the faces around it and to its own corners, both in that face's units. For each
 * quantity, find() then fits a slope to the differences from the face's own value, shortens it to
 * what the neighbours reach, and shortens it again to what the kind of quantity allows at the
 * corners. findAtCorners() applies this to every component.
 */
#include "yol/Geometry/SlopesOnFaces.h"

#include "yol/Geometry/goOnInRow.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <numeric>

namespace yol {

namespace {

// Also the divisor that turns the start of a block into its index in ofBlocks, so both must use
// the same number.
constexpr size_t grain = 1 << 10;

// The faces at each of some nodes.
class FacesAtNodes {
  public:
    // A counting sort: the faces at each wanted node are counted one entry further on, the running
    // sum turns the counts into starts, and the faces are filled in, ascending. Other nodes get an
    // empty range.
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
        // A copy that moves on while filling; firsts_ itself must keep the starts.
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

// By least squares, and not through the face's own value: so what bends along a rim of the surface is no slope across
// it. Along directions in which there are no faces nothing changes. forAll(visit) tells of each around the way to it
// and the change there.
template <class F>
SlopesOnFaces::Along fitSlope(F forAll) {
    // Compares the determinant with the squared total spread, so the size of the ways doesn't
    // matter; the ratio is at most 1/4, when the spread is even in both directions.
    constexpr double narrow = 1e-2;
    SlopesOnFaces::Along middle{};
    double count = 0, mean = 0;
    forAll([&](const SlopesOnFaces::Along& way, double change) {
        ++count;
        middle[0] += way[0];
        middle[1] += way[1];
        mean += change;
    });
    double xx = 0, xy = 0, yy = 0, x = 0, y = 0;
    forAll([&](const SlopesOnFaces::Along& way, double change) {
        const double u = way[0] - middle[0] / count, v = way[1] - middle[1] / count;
        xx += u * u;
        xy += u * v;
        yy += v * v;
        x += u * (change - mean / count);
        y += v * (change - mean / count);
    });
    const double determinant = xx * yy - xy * xy, size = xx + yy;
    if (determinant > narrow * size * size)
        return {(yy * x - xy * y) / determinant, (xx * y - xy * x) / determinant};
    // The faces lie nearly on one line, so the slope is taken along it alone. Ways of -1, 0 and 1
    // along the first unit with changes of -2, 0 and 2 give xx = 2, x = 4, yy = 0 and so the slope
    // {2, 0}. Without any spread it is zero.
    return size > 0 ? SlopesOnFaces::Along{x / size, y / size} : SlopesOnFaces::Along{};
}

// How much of the slope the faces allow that lie ahead on it, and behind. Beyond a rim there are none, but a flow
// doesn't turn round before it.
template <class F>
double findPartReached(const SlopesOnFaces::Along& slope, double own, const QuantityKind& kind, F forAll) {
    constexpr double toSide = 0.5;
    // The change half a face's size along the slope. Only faces at least that far ahead or behind
    // are asked below. A zero slope makes this 0, and then nothing is divided by it.
    const double change = toSide * std::hypot(slope[0], slope[1]);
    double part = 1;
    for (const int direction : {-1, 1}) {
        bool isRim = true;
        double reached = 0;
        forAll([&](const SlopesOnFaces::Along& way, double there) {
            if (direction * (way[0] * slope[0] + way[1] * slope[1]) < change)
                return;
            isRim = false;
            // Starts from 0, so where all faces ahead change the other way, the slope vanishes: a
            // peak stays flat. With a change of 1 and at most 0.4 reached, 0.4 of the slope
            // remains.
            reached = std::max(reached, direction * there);
        });
        if (isRim)
            reached = kind.isFlow && own * direction < 0 ? std::abs(own) : change;
        if (reached < change)
            part = std::min(part, reached / change);
    }
    return part;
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
    // Neighbours count only if the normals' product is greater; for unit normals that is an angle
    // below 60 degrees. It also leaves out faces that look the other way.
    constexpr double bent = 0.5;
    const FacesAtNodes facesAt(surface, faces_);
    const auto withPolygon = [&](size_t face, auto use) {
        const std::span<const int> nodes = surface[face];
        use(FacePolygon(nodes.size(), [&](size_t i) { return (*surface.vertices)[size_t(nodes[i])]; }));
    };
    // How many neighbours a face has is known only after the search, so each block collects its
    // own list without locks, and the lists are joined afterwards.
    std::vector<std::vector<Around>> ofBlocks((faces_.size() + grain - 1) / grain);
    std::vector<size_t> counts(faces_.size());
    parallelFor(faces_.size(), grain, [&](size_t begin, size_t end) {
        std::vector<Around>& ofBlock = ofBlocks[begin / grain];
        for (size_t i = begin; i < end; ++i)
            withPolygon(size_t(faces_[i]), [&](const FacePolygon& own) {
                const std::optional<TripletD> normal = own.normal();
                // Such a face keeps a count of 0, so find() has nothing to fit and gives a zero
                // slope.
                if (!normal)
                    return;
                units_[i] = findUnits(own);
                const TripletD middle = own.centreOfArea();
                const size_t before = ofBlock.size();
                // In an even mesh of quadrilaterals this gives the face itself 4 entries, each
                // neighbour across a side 2 and each across a corner 1, together 16.
                for (const int node : surface[size_t(faces_[i])])
                    for (const int other : facesAt[node])
                        withPolygon(size_t(other), [&](const FacePolygon& there) {
                            if (const auto normalThere = there.normal();
                                normalThere && normalThere->dot(*normal) > bent) {
                                const Along way = measureIn(units_[i], there.centreOfArea() - middle);
                                ofBlock.push_back({other, {float(way[0]), float(way[1])}});
                            }
                        });
                counts[i] = ofBlock.size() - before;
            });
    });
    for (const int face : faces_)
        firstCorners_.push_back(firstCorners_.back() + surface[size_t(face)].size());
    corners_.resize(firstCorners_.back());
    parallelFor(faces_.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            withPolygon(size_t(faces_[i]), [&](const FacePolygon& own) {
                for (size_t k = 0; k < own.size(); ++k)
                    corners_[firstCorners_[i] + k] = measureIn(units_[i], own[k] - own.centreOfArea());
            });
    });
    for (const size_t count : counts)
        firsts_.push_back(firsts_.back() + count);
    // Joined in the order of the blocks, which is that of faces_, so the starts summed from counts
    // fit.
    for (const std::vector<Around>& ofBlock : ofBlocks)
        around_.insert(around_.end(), ofBlock.begin(), ofBlock.end());
}

SlopesOnFaces::Along SlopesOnFaces::measure(size_t i, const Triplet& way) const {
    return measureIn(units_[i], TripletD(way));
}

SlopesOnFaces::Along SlopesOnFaces::find(size_t i, const float* values, size_t step, const QuantityKind& kind) const {
    // The changes are relative to this value, so it should be defined; findAtCorners() checks that
    // before it calls.
    const double own = double(values[size_t(faces_[i]) * step]);
    const auto forAll = [&](auto visit) {
        for (const auto& [face, way] : getThoseAround(i))
            if (const float there = values[size_t(face) * step]; isDefined(there))
                visit(Along{way[0], way[1]}, there - own);
    };
    const Along slope = fitSlope(forAll);
    double part = findPartReached(slope, own, kind, forAll);
    for (size_t k = firstCorners_[i]; k < firstCorners_[i + 1]; ++k) {
        const double change = part * (slope[0] * corners_[k][0] + slope[1] * corners_[k][1]),
                     possible = keepPossible(own, change, kind);
        // If a corner would change by -2 but only -1.5 is possible, the whole slope shrinks to
        // 0.75 of itself, not just that corner, so it stays even over the face. A change of 0
        // never gets here, so the division holds.
        if (std::abs(possible) < std::abs(change))
            part *= possible / change;
    }
    return {slope[0] * part, slope[1] * part};
}

std::vector<float> SlopesOnFaces::findAtCorners(const std::vector<float>& values, size_t components,
                                                const QuantityKind& kind) const {
    std::vector<float> atCorners(corners_.size() * components, UNDEFINED);
    parallelFor(size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (size_t c = 0; c < components; ++c) {
                const float own = values[size_t(faces_[i]) * components + c];
                if (!isDefined(own))
                    continue;
                // Starting at component c and stepping by components reads one component of all
                // faces. Corners of faces without a value stay UNDEFINED.
                const Along slope = find(i, values.data() + c, components, kind);
                for (size_t k = firstCorners_[i]; k < firstCorners_[i + 1]; ++k)
                    atCorners[k * components + c] = float(own + slope[0] * corners_[k][0] + slope[1] * corners_[k][1]);
            }
    });
    return atCorners;
}

} // namespace yol
