/*
 * Subtracts values that belong to the faces of walls, where the two cases have different faces.
 * takeValuesOfFaces looks for a face of the other case under each face of the twin, a copy of the
 * part moved to its place there, and gives the twin a way to their values; subtractOnFaces then
 * subtracts face by face. Where the part has values at its vertices only, subtractAtVertices has
 * the other case's face values carried to these by their slopes. Throughout, a place is a surface
 * and a face on it, with surface -1 for none, and part and twin must number faces and vertices
 * alike.
 */
#include "Corvane/src/compare/TwinFaces.h"

#include "Corvane/src/compare/FacesOfBlocks.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/compare/SubtractedValues.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/variables/FacesBeside.h"
#include "yol/Geometry/copyNumbers.h"
#include "yol/Geometry/PartsOfFaces.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

// Faces or points that a thread takes at a time; few, since each needs a search or slopes.
constexpr size_t grain = 1 << 9;

// Calls find(i) for each in parallel.
template <class F>
std::vector<FaceOfSeveral> findEach(size_t count, F find) {
    // As find runs in several threads at once, it may write only what belongs to its own i, as
    // takeValuesOfFaces does with middles.
    std::vector<FaceOfSeveral> found(count);
    parallelFor(count, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            found[i] = find(i);
    });
    return found;
}

std::vector<size_t> listThoseOn(size_t surface, const std::vector<FaceOfSeveral>& places) {
    std::vector<size_t> found;
    for (size_t i = 0; i < places.size(); ++i)
        if (places[i].surface == int(surface))
            found.push_back(i);
    return found;
}

// Turns places into the numbers of faces in the joined surface and keeps -1 for none.
// bringToPoints uses the same numbers to look up what readFaces has lined up, so both must get the
// surfaces in the same order.
std::vector<int> listNumbers(const std::vector<FaceOfSeveral>& places, const FacesOfBlocks& blocks) {
    std::vector<int> faces(places.size());
    std::ranges::transform(places, faces.begin(), [&](const FaceOfSeveral& place) {
        return place.surface < 0 ? -1 : blocks.getNumber(place.surface, place.face);
    });
    return faces;
}

bool isOnFaces(const std::string& variable, Geometry& geometry) { // a formula would take the means of its corners
    const Variable* const values = geometry.hasFaceData() || hasValuesOfFacesOrElements(geometry)
                                       ? geometry.getVariable(variable, false, VarLocation::Face)
                                       : nullptr;
    // A variable without a defined minimum has no value on any face and counts as missing.
    return values && isDefined(values->getMin(VarType::Current, VarLocation::Face));
}

// From the faces of the surfaces to places on them. Null when there are none.
std::unique_ptr<Interpolant> makeWay(const std::vector<FaceOfSeveral>& places, const TripletYOLVector& middles,
                                     std::span<Geometry* const> shown, const std::string& variable) {
    const auto isBoundary = [](const Geometry* surface) {
        return dynamic_cast<const VertexInterpolant*>(surface->getInterpolant()) != nullptr;
    };
    // Several surfaces that are all boundaries are joined into one first, so that faces on both
    // sides of a seam between blocks belong to the same surface. Others, or those that cannot be
    // joined, are treated one by one below.
    if (shown.size() > 1 && std::ranges::all_of(shown, isBoundary)) {
        const FacesOfBlocks blocks(shown, variable);
        if (const std::unique_ptr<Interpolant> toFaces = blocks.joinWays())
            return PartsOfFaces::makeAt(*toFaces, blocks.getSurface(), listNumbers(places, blocks), middles);
    }
    std::vector<std::unique_ptr<Interpolant>> ofSurfaces;
    // By place, its number among the places of all the surfaces one after the other. Places on the
    // surfaces 1, 0, none and 1 get 1, 0, -1 and 2, since those on surface 0 are counted first.
    std::vector<int> order(places.size(), -1);
    int count = 0;
    for (size_t s = 0; s < shown.size(); ++s) {
        const std::vector<Interpolant*> toFaces = shown[s]->getFaceInterpolants();
        const std::vector<size_t> onThis = listThoseOn(s, places);
        // Places on a surface that has no way to its faces keep -1 and so get no value.
        if (toFaces.empty() || onThis.empty())
            continue;
        std::vector<int> itsFaces;
        TripletYOLVector itsMiddles;
        for (const size_t i : onThis) {
            itsFaces.push_back(places[i].face);
            itsMiddles.push_back(middles[i]);
            order[i] = count++;
        }
        ofSurfaces.push_back(PartsOfFaces::makeAt(*toFaces.front(), *shown[s], itsFaces, itsMiddles));
    }
    return ofSurfaces.empty() ? nullptr : std::make_unique<FacesOfParts>(std::move(ofSurfaces), std::move(order));
}

// Where a wall has moved, a face may lie in another flow there. What its twin has found tells first which is its own.
void leaveOtherFlows(const Geometry& part, const Geometry& twin, std::span<Geometry* const> shown,
                     std::vector<FaceOfSeveral>& places) {
    // With no separate flows there is nothing to tell apart, and the lists below are spared.
    const std::shared_ptr<const SeparateFlows> flows = SeparateFlows::find();
    if (!flows->isAny())
        return;
    // A face belongs to the flow of its first corner. The surface must have an interpolant, from
    // which the flows of the vertices are read.
    const auto listFlows = [&](const Geometry& surface) {
        const std::vector<int> ofVertices = flows->listFlows(*surface.getInterpolant());
        std::vector<int> ofFaces;
        for (const std::span<const int> face : listFaces(surface))
            ofFaces.push_back(ofVertices[size_t(face[0])]);
        return ofFaces;
    };
    const std::vector<int> ofPart = listFlows(part);
    // The flow that the twin has found in the other case goes first; where that is unknown, below
    // 0, the one of the same face of the part stands in.
    std::vector<int> own = listFlows(twin);
    for (size_t i = 0; i < own.size(); ++i)
        own[i] = own[i] < 0 ? ofPart[i] : own[i];
    std::vector<std::vector<int>> theirs;
    for (const Geometry* surface : shown)
        theirs.push_back(listFlows(*surface));
    // A face in another flow is given up rather than replaced by the next best one, so it ends
    // without a value.
    for (size_t i = 0; i < places.size(); ++i)
        if (const auto [surface, face] = places[i];
            surface >= 0 && areApart(own[i], theirs[size_t(surface)][size_t(face)]))
            places[i] = {};
}

} // namespace

// Each face is laid where its corners are in the other case, and the face nearest to its middle
// that looks the same way is sought there. `beside` is a distance in sizes of the face, and
// `areElsewhere`, by face, names those to leave out; empty means none. Returns how many faces have
// found one.
size_t takeValuesOfFaces(Geometry& twin, const Geometry& part, std::span<Geometry* const> shown, double beside,
                         const std::string& variable, const std::vector<char>& areElsewhere) {
    constexpr double rounding = 0.05; // of a face's size
    const std::vector<std::span<const int>> faces = listFaces(twin);
    const FacesBeside there(shown);
    TripletYOLVector middles(faces.size());
    std::vector<FaceOfSeveral> places = findEach(faces.size(), [&](size_t i) {
        const auto placeOf = [&](int vertex) { return twin.getVertices()[size_t(vertex)]; };
        const auto pointOf = [&](int vertex) { return part.getVertices()[size_t(vertex)]; };
        if (!areElsewhere.empty() && areElsewhere[i])
            return FaceOfSeveral();
        Triplet moved;
        int count = 0;
        // Sums up how far the corners with a known place have moved, for those without one.
        for (const int vertex : faces[i])
            if (!placeOf(vertex).isUndefined()) {
                moved += placeOf(vertex) - pointOf(vertex);
                ++count;
            }
        // A face with no corner placed lies wholly beyond the wall there, and the mean below would
        // divide by zero.
        if (count == 0)
            return FaceOfSeveral();
        // If three of four corners have moved by 0.1 along x, moved is 0.3 and the fourth corner
        // is shifted by 0.3 / 3 = 0.1 as well, which keeps the shape of the face.
        const FacePolygon face(faces[i].size(), [&](size_t k) { // the others lie beyond the end of the wall there
            const Triplet place = placeOf(faces[i][k]);
            return place.isUndefined() ? pointOf(faces[i][k]) + moved * (1.f / float(count)) : place;
        });
        const std::optional<TripletD> normal = face.normal();
        middles[i] = Triplet(face.centreOfArea());
        // The side of a square of the same area: a face of 2 by 8 has the size 4.
        const double size = std::sqrt(face.areaVector().length());
        // A face with guessed corners may reach past the end of the wall, so it may be off
        // sideways by 0.05 of its size only, and does not take the value of the last face there.
        // With a size of 4 and beside at 0.5, a whole face may be off by 2, such a one by 0.2.
        const double along = size_t(count) == faces[i].size() ? std::max(beside, rounding) : rounding;
        // A face without an area has no normal to search along and finds none.
        return normal ? there.find(middles[i], Triplet(*normal), beside * size, along * size) : FaceOfSeveral();
    });
    // Has to come before the new way is added, as it reads the flows from the interpolant that the
    // twin has until then, and before makeWay, so that faces given up get no values.
    leaveOtherFlows(part, twin, shown, places);
    twin.addInterpolant(makeWay(places, middles, shown, variable));
    return places.size() - size_t(std::ranges::count(places, -1, &FaceOfSeveral::surface));
}

// Of all faces of the surfaces, one after the other.
static std::vector<float> readFaces(const std::string& variable, std::span<Geometry* const> surfaces) {
    // The numbers of a face stand together, three for a vector. Each surface must have the
    // variable on its faces, which bringToPoints checks before.
    std::vector<float> all;
    for (Geometry* surface : surfaces) {
        const std::vector<float> own = copyNumbers(*surface->getVariable(variable, false, VarLocation::Face),
                                                   {VarType::Current, VarLocation::Face});
        all.insert(all.end(), own.begin(), own.end());
    }
    return all;
}

// The values of the faces beside the points, as they go on to these. Null where there are none. `inside`: by point, a
// way into the surface from its edges, beyond which another flow may have its own faces.
static std::unique_ptr<Variable> bringToPoints(const std::string& variable, std::span<Geometry* const> shown,
                                               const TripletYOLVector& points, const TripletYOLVector& normals,
                                               const TripletYOLVector& inside) {
    // One surface without values on its faces would leave a gap in the joined numbers, so all must
    // have them.
    if (shown.empty() || !std::ranges::all_of(shown, [&](Geometry* part) { return isOnFaces(variable, *part); }))
        return nullptr;
    Extents all;
    for (const Geometry* part : shown)
        all.add(part->getExtents());
    const double size = all.diagonal();
    const FacesBeside there(shown);
    const std::vector<FaceOfSeveral> places = findEach(points.size(), [&](size_t i) {
        // The distances are shares of the diagonal of the box around all the surfaces: with one of
        // 0.5, a face may be 0.01 away. A point on an edge is moved a twentieth of its way inside
        // for the search alone, so that it finds a face of its own side.
        constexpr double beside = 0.02, little = 0.05; // flat faces of round walls; of the way inside
        return points[i].isUndefined() || normals[i].isUndefined()
                   ? FaceOfSeveral()
                   : there.find(points[i] + inside[i] * little, normals[i], beside * size, beside * size);
    });
    // A single point without a face, one with no place or normal among them, gives up the whole,
    // so that a surface does not mix values found in two ways.
    if (std::ranges::count(places, -1, &FaceOfSeveral::surface) > 0)
        return nullptr;
    const FacesOfBlocks blocks(shown, variable);
    const FacesOfSurface& surface = *blocks.getSurface();
    const SlopesOnFaces slopes(surface, listNumbers(places, blocks));
    const std::vector<float> values = readFaces(variable, shown);
    // One for a scalar and three for a vector, told by how many numbers there are for each face.
    const size_t components = values.size() / surface.size();
    const QuantityKind kind = findQuantityKind(variable, components == 3);
    std::vector<float> brought(points.size() * components);
    parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto face = size_t(slopes.getFace(i));
            const std::span<const int> corners = surface[face];
            const FacePolygon polygon(corners.size(),
                                      [&](size_t k) { return (*surface.vertices)[size_t(corners[k])]; });
            // Measured from the middle of the face to the point itself, not to the one moved
            // inside. The difference is taken in double because both lie close together, perhaps
            // far from the origin.
            const SlopesOnFaces::Along way = slopes.measure(i, Triplet(TripletD(points[i]) - polygon.centreOfArea()));
            for (size_t c = 0; c < components; ++c) {
                // The value of the face goes on along its two directions: 300 with slopes of 10
                // and 5 and a way of 0.02 and 0.04 gives 300 + 0.2 + 0.2 = 300.4. A face without a
                // value passes on none.
                const SlopesOnFaces::Along slope = slopes.find(i, values.data() + c, components, kind);
                const float own = values[face * components + c];
                brought[i * components + c] =
                    isDefined(own) ? float(own + slope[0] * way[0] + slope[1] * way[1]) : UNDEFINED;
            }
        }
    });
    if (components == 1)
        return std::make_unique<ScalarVariable>(std::move(brought), VarType::Expression);
    TripletYOLVector vectors;
    vectors.redefine(std::move(brought));
    return std::make_unique<VectorVariable>(std::move(vectors), VarType::Expression);
}

// As one kind of values, wherever they come from.
static std::unique_ptr<Variable> copyCurrent(const Variable& values, VarLocation location, VarType type) {
    // Only the current values are kept, under the type that the caller names. Both sides of a
    // subtraction are given the same type, since subtractAt returns null where they have nothing
    // in common.
    const Variable::Description current{VarType::Current, location};
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&values))
        return std::make_unique<VectorVariable>(TripletYOLVector(vector->getTripletValues(current)), type, location);
    return std::make_unique<ScalarVariable>(
        FloatYOLVectorConcrete(static_cast<const ScalarVariable&>(values).getFloatValues(current)), type, location);
}

// A face beside the mesh has no element, and counts by the mean of its corners, as all do where nothing else is known.
static void fillGaps(Variable& onFaces, const Variable* means) {
    // Without means the gaps stay undefined.
    if (!means)
        return;
    // The values to fill must be local ones, as copyCurrent has made them in subtractOnFaces,
    // while the means are read as current ones. Both must be of the same kind, scalar or vector,
    // and in the same order of faces.
    const Variable::Description local{VarType::Local, VarLocation::Face}, current{VarType::Current, VarLocation::Face};
    const auto fill = [](auto& values, const auto& others, auto isMissing) {
        for (size_t i = 0; i < values.size(); ++i)
            if (isMissing(values[i]))
                values[i] = others[i];
    };
    if (auto* const vectors = dynamic_cast<VectorVariable*>(&onFaces))
        fill(vectors->editTripletValues(local), dynamic_cast<const VectorVariable&>(*means).getTripletValues(current),
             [](const Triplet& value) { return value.isUndefined(); });
    else
        fill(dynamic_cast<ScalarVariable&>(onFaces).editFloatValues(local),
             dynamic_cast<const ScalarVariable&>(*means).getFloatValues(current),
             [](float value) { return !isDefined(value); });
}

std::unique_ptr<Variable> subtractOnFaces(const std::string& variable, Geometry& part, Geometry& twin,
                                          bool isOwnFirst) {
    // One side with values on its faces is enough, as the other is then read at its faces too. If
    // neither has any, null tells the caller that there is nothing to compare by faces.
    if (!isOnFaces(variable, part) && !isOnFaces(variable, twin))
        return nullptr;
    PointsOfGeometry here(part, VarLocation::Face), there(twin, VarLocation::Face);
    const Variable *const own = here.find(variable), *const theirs = there.find(variable);
    const auto copy = [](const Variable& values) { return copyCurrent(values, VarLocation::Face, VarType::Local); };
    if (!own || !theirs)
        return nullptr;
    // A copy is filled, so that the twin keeps its gaps. Only the other case's side is completed:
    // a face of the part that has no value itself gets no difference.
    const std::unique_ptr<Variable> complete = copy(*theirs);
    fillGaps(*complete, there.findMean(variable));
    return subtractAt(VarLocation::Face, *copy(*own), *complete, isOwnFirst);
}

std::unique_ptr<Variable> subtractAtVertices(const std::string& variable, Geometry& part,
                                             const TripletYOLVector& places, std::span<Geometry* const> shown,
                                             bool isOwnFirst) {
    // Only for parts whose values stand at the vertices alone; with face data on either side, or
    // the variable on the part's own faces, it leaves the matter and returns null.
    if (part.hasFaceData() || std::ranges::any_of(shown, &Geometry::hasFaceData) || isOnFaces(variable, part))
        return nullptr;
    // From here on the way from each vertex to a point inside the part, as bringToPoints expects,
    // no longer the point itself.
    TripletYOLVector inside = findPointsInside(part);
    for (size_t i = 0; i < inside.size(); ++i)
        inside[i] -= part.getVertices()[i];
    // The places lie in the other case, but the normals and the ways inside are those of the part
    // here, so all three must follow the order of its vertices.
    const std::unique_ptr<Variable> theirs = bringToPoints(variable, shown, places, part.getVertexNormals(), inside);
    const Variable* const own = theirs ? part.getVariable(variable) : nullptr;
    // The type is Expression because bringToPoints labels its values so. The part's variable is
    // asked for only once the other side is complete.
    return own ? subtractAt(VarLocation::Vertex, *copyCurrent(*own, VarLocation::Vertex, VarType::Expression), *theirs,
                            isOwnFirst)
               : nullptr;
}

} // namespace yol
