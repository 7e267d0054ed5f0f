/*
 * Gives values to faces cut from those of a surface: a part has the value of its whole face plus
 * the slope there times the way between their middles. The makers find these ways, and take picks
 * a route by the kind of interpolant, so that parts of parts refer to the original faces and
 * joined surfaces are treated one by one. Slopes are found when fill first needs them and kept in
 * shape_. A whole face of -1 means that a part has no value.
 */
#include "yol/Geometry/PartsOfFaces.h"

#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/ElementsInCut.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

namespace yol {

static constexpr size_t grain = 1 << 12;

// The centre of area, not the mean of the corners: there a linear field has its mean over the
// face, and an extra corner on an edge doesn't move it.
static TripletD findMiddle(const TripletYOLVector& vertices, std::span<const int> face) {
    return FacePolygon(face.size(), [&](size_t i) { return vertices[size_t(face[i])]; }).centreOfArea();
}

// From the middle of each whole face to that of its part.
template <class Faces, class F>
static std::vector<Triplet> findWays(const TripletYOLVector& vertices, const Faces& faces,
                                     const std::vector<int>& wholes, F findMiddleOf) {
    std::vector<Triplet> ways(wholes.size());
    parallelFor(wholes.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (wholes[i] >= 0)
                ways[i] = Triplet(findMiddleOf(i) - findMiddle(vertices, faces[size_t(wholes[i])]));
    });
    return ways;
}

// The base gets one clone as its only part, and takePartsOfParts counts on that when it takes the
// front one.
PartsOfFaces::PartsOfFaces(const Interpolant& toWholes, std::shared_ptr<const FacesOfSurface> surface, Parts parts)
    : FacesOfParts(
          [&] {
              std::vector<std::unique_ptr<Interpolant>> whole;
              whole.push_back(toWholes.clone());
              return whole;
          }(),
          std::move(parts.wholes)),
      shape_(std::make_shared<Shape>(std::move(surface), std::move(parts.ways))) {}

template <class F>
std::unique_ptr<Interpolant> PartsOfFaces::makeFrom(const Interpolant& toFaces, const Geometry& surface,
                                                    const std::vector<int>& wholes, F findMiddleOf) {
    const FaceNodes faces = listFaces(surface);
    return take(toFaces, std::make_shared<const TripletYOLVector>(surface.getVertices()), faces,
                {wholes, findWays(surface.getVertices(), faces, wholes, findMiddleOf)});
}

std::unique_ptr<Interpolant> PartsOfFaces::make(const Interpolant& toFaces, const Geometry& surface,
                                                const Geometry& cut, const std::vector<int>& origins) {
    const FaceNodes faces = listFaces(cut);
    return makeFrom(toFaces, surface, origins, [&](size_t i) { return findMiddle(cut.getVertices(), faces[i]); });
}

std::unique_ptr<Interpolant> PartsOfFaces::makeAt(const Interpolant& toFaces, const Geometry& surface,
                                                  const std::vector<int>& faces, const TripletYOLVector& middles) {
    return makeFrom(toFaces, surface, faces, [&](size_t i) { return TripletD(middles[i]); });
}

std::unique_ptr<Interpolant> PartsOfFaces::makeAt(const Interpolant& toFaces,
                                                  std::shared_ptr<const FacesOfSurface> surface,
                                                  const std::vector<int>& faces, const TripletYOLVector& middles) {
    // The ways must be found before surface is moved from below. Unlike the other makers, this one
    // bypasses take: toFaces stays the one source, whatever its kind.
    Parts parts{faces, findWays(*surface->vertices, *surface, faces, [&](size_t i) { return TripletD(middles[i]); })};
    return std::unique_ptr<Interpolant>(new PartsOfFaces(toFaces, std::move(surface), std::move(parts)));
}

std::unique_ptr<Interpolant> PartsOfFaces::take(const Interpolant& toFaces, const Vertices& vertices,
                                                const FaceNodes& faces, Parts parts) {
    // A PartsOfFaces is a FacesOfParts too, so it must be asked for first; the next branch would
    // match as well and lose its ways.
    if (const auto* known = dynamic_cast<const PartsOfFaces*>(&toFaces))
        return known->takePartsOfParts(std::move(parts));
    if (const auto* several = dynamic_cast<const FacesOfParts*>(&toFaces))
        return takeFromSeveral(*several, vertices, faces, parts);
    if (const auto* cut = dynamic_cast<const ElementsInCut*>(&toFaces))
        if (std::unique_ptr<Interpolant> taken = takeFromCut(*cut, vertices, faces, parts))
            return taken;
    auto surface = std::make_shared<const FacesOfSurface>(vertices, faces);
    return std::unique_ptr<Interpolant>(new PartsOfFaces(toFaces, std::move(surface), std::move(parts)));
}

// A small part of a large plane needs no more than its own faces and those around them. Null where it has most of them.
std::unique_ptr<Interpolant> PartsOfFaces::takeFromCut(const ElementsInCut& toFaces, const Vertices& vertices,
                                                       const FaceNodes& faces, const Parts& parts) {
    // A face is needed if it shares a node with a wanted whole face, which brings in the whole
    // faces themselves and their neighbours.
    std::vector<char> areNear(vertices->size());
    for (const int whole : parts.wholes)
        if (whole >= 0)
            for (const int node : faces[size_t(whole)])
                areNear[size_t(node)] = 1;
    std::vector<int> needed, numbers(faces.size(), -1);
    FaceNodes nodes;
    for (size_t face = 0; face < faces.size(); ++face)
        if (std::ranges::any_of(faces[face], [&](int node) { return areNear[size_t(node)]; })) {
            numbers[face] = int(needed.size());
            needed.push_back(int(face));
            nodes.push_back(faces[face]);
        }
    // Of 100 faces, 49 needed ones are selected, 50 are not. When select gives null, take goes on
    // with the full surface too.
    std::unique_ptr<Interpolant> toNeeded = 2 * needed.size() < faces.size() ? toFaces.select(needed) : nullptr;
    if (!toNeeded)
        return nullptr;
    // Whole faces are now counted among the needed ones: with needed 4, 7, 9, face 7 becomes 1.
    Parts ofNeeded = parts;
    for (int& whole : ofNeeded.wholes)
        whole = whole < 0 ? whole : numbers[size_t(whole)];
    return std::unique_ptr<Interpolant>(
        new PartsOfFaces(*toNeeded, std::make_shared<const FacesOfSurface>(vertices, nodes), std::move(ofNeeded)));
}

// A narrow strip may have no faces beside it that would tell anything, and the whole faces have.
std::unique_ptr<Interpolant> PartsOfFaces::takePartsOfParts(Parts parts) const {
    for (size_t i = 0; i < parts.wholes.size(); ++i)
        if (int& whole = parts.wholes[i]; whole >= 0) {
            // Ways add up: (2, 0, 0) to the first part and (0.5, 0, 0) on from there make (2.5, 0,
            // 0) from the original face. This must come before whole is overwritten, as both
            // lookups use the first part's number.
            parts.ways[i] += shape_->ways[size_t(whole)];
            whole = getFaces()[size_t(whole)];
        }
    std::unique_ptr<PartsOfFaces> taken(new PartsOfFaces(*getParts().front(), shape_->surface, std::move(parts)));
    // Otherwise parts of something that shows whole values would get slopes again.
    taken->isWhole_ = isWhole_;
    return taken;
}

std::unique_ptr<Interpolant> PartsOfFaces::takeFromSeveral(const FacesOfParts& toFaces, const Vertices& vertices,
                                                           const FaceNodes& faces, const Parts& parts) {
    std::vector<std::unique_ptr<Interpolant>> taken;
    std::vector<int> order(parts.wholes.size(), -1);
    // Faces are numbered on through all surfaces: with 10 and 5 faces, number 12 is face 2 of the
    // second. -1 lies in no range, so such parts keep -1 in order.
    int first = 0, count = 0;
    for (const auto& surface : toFaces.getParts()) {
        const int end = first + int(surface->size());
        const auto isOwn = [&](int face) { return face >= first && face < end; };
        FaceNodes own(surface->size());
        for (size_t i = 0; i < faces.size(); ++i)
            if (const int face = toFaces.getFaces()[i]; isOwn(face))
                own[size_t(face - first)] = faces[i];
        Parts ofSurface;
        for (size_t i = 0; i < order.size(); ++i)
            if (const int face = parts.wholes[i] < 0 ? -1 : toFaces.getFaces()[size_t(parts.wholes[i])]; isOwn(face)) {
                // Parts are counted surface by surface, as they will lie in taken: if three come
                // from the second, first and second surface, order becomes 1, 0, 2.
                order[i] = count++;
                ofSurface.wholes.push_back(face - first);
                ofSurface.ways.push_back(parts.ways[i]);
            }
        // Added even when no part lies on this surface, so that taken has one entry for each.
        taken.push_back(take(*surface, vertices, own, std::move(ofSurface)));
        first = end;
    }
    return std::make_unique<FacesOfParts>(std::move(taken), std::move(order));
}

// The flag belongs to this object and not to shape_, so copies made earlier still use slopes.
void PartsOfFaces::showWholeElements() {
    FacesOfParts::showWholeElements();
    isWhole_ = true;
}

// Fills shape_ although const, so copies find the slopes there as well. bringToParts calls this
// before its parallel loops, which then only read.
const PartsOfFaces::Slopes& PartsOfFaces::getSlopes() const {
    if (shape_->slopes)
        return *shape_->slopes;
    // A cut face is listed once, however many parts it has: parts of faces 5, 5 and 8 give cut 5,
    // 8 and numbers 0, 0, 1.
    std::vector<int> cut, numberOf(shape_->surface->size(), -1), numbers(size(), -1);
    for (size_t i = 0; i < size(); ++i)
        if (const int whole = getFaces()[i]; whole >= 0 && shape_->ways[i] != Triplet()) {
            int& number = numberOf[size_t(whole)];
            if (number < 0) {
                number = int(cut.size());
                cut.push_back(whole);
            }
            numbers[i] = number;
        }
    return shape_->slopes.emplace(SlopesOnFaces(*shape_->surface, std::move(cut)), std::move(numbers));
}

std::vector<float> PartsOfFaces::bringToParts(const std::vector<float>& ofWholes, size_t components,
                                              const QuantityKind& kind) const {
    const auto& [onFaces, numbers] = getSlopes();
    // Found once for each cut face and component, not for each part. Components lie side by side,
    // hence the start at c and the stride.
    std::vector<SlopesOnFaces::Along> slopes(onFaces.size() * components);
    parallelFor(onFaces.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (size_t c = 0; c < components; ++c)
                slopes[i * components + c] = onFaces.find(i, ofWholes.data() + c, components, kind);
    });
    std::vector<float> values(size() * components, UNDEFINED);
    parallelFor(size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (size_t c = 0; c < components && getFaces()[i] >= 0; ++c) {
                const float whole = ofWholes[size_t(getFaces()[i]) * components + c];
                float& value = values[i * components + c] = whole;
                if (numbers[i] < 0 || !isDefined(whole))
                    continue;
                const auto cut = size_t(numbers[i]);
                // Way and slope use the same two directions: a whole value of 10 with slopes 2 and
                // 1 and a way of 0.5 and -0.25 gives 10 + 1 - 0.25 = 10.75.
                const SlopesOnFaces::Along way = onFaces.measure(cut, shape_->ways[i]),
                                           &slope = slopes[cut * components + c];
                value = float(double(whole) + slope[0] * way[0] + slope[1] * way[1]);
            }
    });
    return values;
}

void PartsOfFaces::fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const {
    // The first variable present speaks for all domains with its name and cycle. If there is none,
    // the second test below must stop before *known is read.
    const auto known = std::ranges::find_if(perDomain, [](const Variable* variable) { return variable != nullptr; });
    if (isWhole_ || known == perDomain.end() || isOfWholeCell((*known)->getName()) ||
        isShareOfPlace((*known)->getName()) || findCycle(*known))
        return FacesOfParts::fill(perDomain, type, components, out);
    std::ranges::copy(bringToParts(readParts(perDomain, type, components), size_t(components),
                                   findQuantityKind((*known)->getName(), components == 3)),
                      out);
}

} // namespace yol
