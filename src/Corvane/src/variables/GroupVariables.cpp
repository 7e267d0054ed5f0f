/*
 * Carries variables between surfaces that show the same places: from parts to the group joined of
 * them, from surfaces to a clip lying on them, and from boundaries to the region they make up. A
 * group needs only numbering, as it holds its parts one after another; a clip needs a search for
 * the nearest face; a region matches the nodes of the mesh. Some functions look up the surfaces,
 * others take such a list, and the place of a surface in it is the number by which runs, turns and
 * search results name it. Where a surface lacks the variable, a group or clip gets undefined
 * values, but a sum over boundaries is given up.
 */
#include "Corvane/src/variables/GroupVariables.h"

#include "Corvane/src/regions/RegionBuilder.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "yol/DataHandling/FaceKey.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/LineNormals.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <numeric>
#include <unordered_map>

namespace yol {

namespace {

using Run = SurfaceGroupGeometry::FaceRun; // also of vertices

// Each run names a part, its first item there and a count. Vertices stand whole, part after part:
// parts of 4 and 3 vertices give {0, 0, 4} and {1, 0, 3}. Faces can lie otherwise, so the group
// tells them; for faces the cast throws when the geometry is no surface group.
std::vector<Run> getRuns(const Geometry& group, const std::vector<Geometry*>& parts, VarLocation location) {
    if (location == VarLocation::Face)
        return dynamic_cast<const SurfaceGroupGeometry&>(group).getFaceRuns();
    std::vector<Run> runs;
    for (size_t part = 0; part < parts.size(); ++part)
        runs.push_back({part, 0, parts[part]->getVertices().size()});
    return runs;
}

// `all` comes in at its full size, filled with undefined values, and goes out with the stretches
// overwritten for which a part has the variable. The runs together must not be longer than it, as
// nothing checks that here.
template <class List, class GetValues>
List join(const std::vector<Run>& runs, const std::vector<const Variable*>& variables, List all, GetValues getValues) {
    size_t next = 0;
    for (const Run& run : runs) {
        if (variables[run.part]) {
            const auto& values = getValues(*variables[run.part]);
            for (size_t i = 0; i < run.count; ++i)
                all[next + i] = values[run.begin + i];
        }
        // Counts on past a part without the variable, too, or the values of later parts would
        // slide forward. With runs of 4 and 3 and nothing on the first, the second still fills
        // places 4 to 6.
        next += run.count;
    }
    return all;
}

// Also how much one differs between two cases.
bool isForce(const std::string& variable) {
    // The mark has to go first, as it stands behind the name. Without a dot, rfind gives npos and
    // adding 1 wraps to 0, so that the whole name is compared: both "Force" and "Gas.Force" count.
    const std::string name = StringUtilities::removeFromEnd(variable, differenceMark);
    return name.substr(name.rfind('.') + 1) == "Force";
}

// Forces act along the normals, and a group may show faces turned.
void turnWithFaces(const Geometry& group, const std::vector<Geometry*>& parts, TripletYOLVector& atVertices) {
    const auto* const whole = dynamic_cast<const SurfaceGroupGeometry*>(&group);
    if (!whole)
        return;
    // Marked first and turned afterwards: a vertex shared by two turned faces would otherwise
    // change its sign twice and end as it began. One turned face is enough to turn the whole value
    // at its vertices.
    std::vector<char> areTurned(atVertices.size());
    const std::vector<std::span<const int>> faces = listFaces(group);
    // Counts the faces of the group through all runs, while `i` counts those within the part. Area
    // vectors of the same face with a negative product point to opposite sides.
    size_t face = 0;
    for (const Run& run : whole->getFaceRuns())
        for (size_t i = run.begin; i < run.begin + run.count; ++i, ++face)
            if (group.getFaceAreaVectors()[face].dot(parts[run.part]->getFaceAreaVectors()[i]) < 0)
                for (const int vertex : faces[face])
                    areTurned[size_t(vertex)] = 1;
    for (size_t i = 0; i < areTurned.size(); ++i)
        if (areTurned[i] && !atVertices[i].isUndefined())
            atVertices[i] *= -1;
}

} // namespace

// All or nothing: one part that can't be found gives an empty list, as the runs of the others
// would no longer fit the group.
std::vector<Geometry*> findPartsOfGroup(const Geometry& geometry) {
    const auto* group = dynamic_cast<const SurfaceGroupGeometry*>(&geometry);
    std::vector<Geometry*> parts;
    size_t vertices = 0;
    for (const std::string& name : group ? group->getPartNames() : std::vector<std::string>()) {
        const auto* object = dynamic_cast<const GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(name));
        Geometry* part = object ? findPartBeside(*object, geometry) : nullptr;
        if (!part)
            return {};
        vertices += part->getVertices().size();
        parts.push_back(part);
    }
    // The stretches for vertices rest on this sum. If a part has been remeshed from 100 to 120
    // vertices, a group that still has the old ones doesn't match and counts as having no parts.
    return vertices == geometry.getVertices().size() ? parts : std::vector<Geometry*>();
}

Variable* joinVariables(Geometry& group, const std::vector<Geometry*>& parts, const std::string& name,
                        VarLocation location, VarType type) {
    std::vector<const Variable*> variables;
    // The last one found decides whether the result is a vector or a scalar. All parts must agree
    // in this, since the casts to references below throw otherwise.
    const Variable* any = nullptr;
    for (Geometry* part : parts) {
        variables.push_back(part->getVariable(name, false, location));
        any = variables.back() ? variables.back() : any;
    }
    if (!any)
        return nullptr;
    const std::vector<Run> runs = getRuns(group, parts, location);
    const auto size = static_cast<size_t>(location == VarLocation::Face ? group.getNumFaces() : group.getNumVertices());
    // Read are the current values, whatever `type` the result is stored under.
    const Variable::Description which{VarType::Current, location};
    if (any->isVector()) {
        TripletYOLVector none(size);
        std::fill(none.begin(), none.end(), Triplet::undefined());
        TripletYOLVector all = join(
            runs, variables, std::move(none), [&](const Variable& v) -> auto& {
                return dynamic_cast<const VectorVariable&>(v).getTripletValues(which);
            });
        // Only forces at vertices are turned; other vectors, and forces on faces, are joined as
        // the parts have them.
        if (isForce(name) && location == VarLocation::Vertex)
            turnWithFaces(group, parts, all);
        return group.makeSystemVariable(name, std::move(all), location, type);
    }
    return group.makeSystemVariable(
        name,
        join(
            runs, variables, FloatYOLVectorConcrete(size, UNDEFINED),
            [&](const Variable& v) -> auto& { return dynamic_cast<const ScalarVariable&>(v).getFloatValues(which); }),
        location, type);
}

const char* findParameterOfClipped(const ZAQObject& object) {
    if (object.getType() == "ISO CLIP")
        return "Location List";
    // The option is asked only of the types named here. For others it stays empty, matches neither
    // choice and ends in null.
    const bool hasOption = object.getType() == "USER SURFACE" || object.getType() == "POLYLINE";
    const std::string option = hasOption ? object.getValue("Option") : "";
    return option == "Boundary Intersection" ? "Boundary List" : option == "From Contour" ? "Contour Name" : nullptr;
}

std::vector<Geometry*> findClipped(const Geometry& clip) {
    // A geometry without faces, such as a line, gets no object here and so an empty list.
    const GeometricZAQObject* const object =
        clip.getNumFaces() > 0 ? GeometricZAQObject::find(clip.getName()) : nullptr;
    const char* const parameter = object ? findParameterOfClipped(*object) : nullptr;
    std::vector<Geometry*> surfaces;
    if (parameter)
        for (GeometricZAQObject* location : getLocations(*object, parameter))
            if (Geometry* const surface = findPartBeside(*location, clip); surface && surface->getNumFaces() > 0)
                surfaces.push_back(surface);
    return surfaces;
}

namespace {

// A place on one of several surfaces, which share all that is on them.
struct PlaceOnSurface {
    // `weights[k]` belongs to `corners[k]`, a vertex number of this surface. A value at the place
    // is the sum of the products.
    size_t surface;
    size_t face; // counted through its sets
    std::vector<int> corners;
    std::vector<float> weights;
};

// Before many threads search it.
void prepareSearch(const Geometry& surface) {
    surface.getFaceTree();
    surface.getExtents();
}

// How far a point is from the box around a surface.
float findDistance(const Triplet& point, const Geometry& surface) {
    // On each axis one of the two differences is positive outside the box, and inside both are at
    // most 0. For a box from 0 to 1 and a point at (3, 0.5, 0.5) the way is (2, 0, 0), so 2. No
    // face in the box can be nearer than this, on which the search relies.
    const Extents& box = surface.getExtents();
    Triplet way;
    for (size_t i = 0; i < 3; ++i)
        way[i] = std::max({box.min[i] - point[i], point[i] - box.max[i], 0.f});
    return way.length();
}

// A body may have hundreds of patches: the one whose box is next tells how near another must be to be looked at.
PlaceOnSurface findPlace(const Triplet& point, const std::vector<Geometry*>& surfaces) {
    // A little slack, so that rounding doesn't shut out a surface that is just as near as the best
    // so far.
    constexpr float rounding = 1.0001f;
    PlaceOnSurface nearest{};
    float shortest = FLT_MAX;
    const auto look = [&](size_t i) {
        Triplet place;
        std::vector<float> weights;
        const Shape face = surfaces[i]->findNearestFace(point, place, weights).shape;
        // A surface where no face is found gets the largest distance. As `shortest` starts there
        // and `surface` at 0, such a one is turned away below before its face is used.
        const float distance = face ? (point - place).length() : FLT_MAX;
        // At equal distances the surface with the lower number wins, so that the result doesn't
        // depend on which one was looked at first.
        if (distance > shortest || (distance == shortest && i >= nearest.surface))
            return;
        shortest = distance;
        nearest = {i, face.getIndex(), {face.getVertices(), face.getVertices() + face.getNumVertices()}, weights};
        // The index counts within one set, so the sizes of the sets before it are added: index 2
        // in the second set, after one of 10 faces, becomes face 12. Values on faces are read by
        // this number.
        for (const ShapeSet* set : surfaces[i]->getFaceSets()) {
            if (set == face.getSet())
                break;
            nearest.face += set->size();
        }
    };
    const auto first =
        std::ranges::min_element(surfaces, {}, [&](const Geometry* surface) { return findDistance(point, *surface); });
    // Also holds when there are no surfaces: then nothing is looked at and the place stays all
    // zeros.
    const auto firstNumber = size_t(first - surfaces.begin());
    if (first != surfaces.end())
        look(firstNumber);
    // With a face found at 0.5, a surface whose box is 0.7 away is skipped without a search in its
    // tree. `shortest` shrinks on the way, so later ones are skipped more easily.
    for (size_t i = 0; i < surfaces.size(); ++i)
        if (i != firstNumber && findDistance(point, *surfaces[i]) <= shortest * rounding)
            look(i);
    return nearest;
}

// In the order of the sets, so that the middle at a number belongs to the face that
// `PlaceOnSurface` and the values on faces count by it.
TripletYOLVector getMiddles(const Geometry& surface) {
    TripletYOLVector middles;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            middles.push_back((*set)[i].calcCentroid(surface.getVertices()));
    return middles;
}

} // namespace

// Calls visit(piece, surface, its face) for each face of a clip, or piece of a line, from many threads.
template <class Visit>
static void forFacesUnder(const Geometry& clip, const std::vector<Geometry*>& surfaces, Visit visit) {
    // A group of just these surfaces, in the same order, knows its faces by the runs: no search,
    // and no doubt where two surfaces lie on each other. The calls then come from this thread, one
    // after another.
    if (clip.getNumFaces() > 0 && !surfaces.empty() && findPartsOfGroup(clip) == surfaces) {
        size_t piece = 0;
        for (const Run& run : getRuns(clip, surfaces, VarLocation::Face))
            for (size_t i = 0; i < run.count; ++i)
                visit(piece++, run.part, run.begin + i);
        return;
    }
    // A piece is judged by its middle alone, so one that reaches over two surfaces belongs to the
    // one nearest to its middle.
    const TripletYOLVector middles = clip.getNumFaces() > 0 ? getMiddles(clip) : getMiddlesOfLines(clip);
    for (const Geometry* surface : surfaces)
        prepareSearch(*surface);
    // Calls overlap in time, but no two have the same piece. A visitor may therefore write to a
    // place of its own for the piece without a lock, but must not add to anything shared.
    parallelFor(middles.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const PlaceOnSurface place = findPlace(middles[i], surfaces);
            visit(i, place.surface, place.face);
        }
    });
}

// Lines are listed as pairs of ends, so 10 entries are 5 pieces.
static size_t countPieces(const Geometry& clip) {
    return clip.getNumFaces() > 0 ? size_t(clip.getNumFaces()) : clip.getLines().size() / 2;
}

std::vector<size_t> findSurfacesUnder(const Geometry& clip, const std::vector<Geometry*>& surfaces) {
    std::vector<size_t> found(countPieces(clip));
    forFacesUnder(clip, surfaces, [&](size_t piece, size_t surface, size_t) { found[piece] = surface; });
    return found;
}

// The pieces on a surface vote by their size: those that look as it does count for 1, the others
// for -1, and the sum decides for the whole surface. With fewer than two surfaces nothing is
// compared and the result is 1.
std::vector<float> findTurns(const Geometry& clip, const std::vector<Geometry*>& surfaces) {
    const TripletYOLVector& normals = clip.getNumFaces() > 0 ? clip.getFaceAreaVectors() : getLineNormals(clip);
    std::vector<float> turns(surfaces.size(), 1);
    if (surfaces.size() < 2 || normals.size() != countPieces(clip)) // a line that has none takes those of the surfaces
        return turns;
    for (const Geometry* surface : surfaces)
        surface->getFaceAreaVectors(); // before many threads read them

    // For each piece its surface, and how much of it looks as that does.
    std::vector<std::pair<size_t, float>> alike(normals.size());
    forFacesUnder(clip, surfaces, [&](size_t piece, size_t surface, size_t face) {
        const Triplet &own = normals[piece], &there = surfaces[surface]->getFaceAreaVectors()[face];
        const bool areKnown = !own.isUndefined() && !there.isUndefined();
        // The size of the piece's own normal with the sign of the product. A piece of which either
        // normal is undefined counts 0 and so has no vote.
        alike[piece] = {surface, areKnown ? std::copysign(own.length(), own.dot(there)) : 0};
    });
    // Added up here and not in the visitor, where several threads would write to the same sum.
    // Pieces of size 3 that are turned and of size 1 that aren't give -2, hence -1; a surface
    // without pieces has 0 and gets 1.
    std::vector<double> sums(surfaces.size());
    for (const auto& [surface, size] : alike)
        sums[surface] += size;
    for (size_t i = 0; i < sums.size(); ++i)
        turns[i] = sums[i] < 0 ? -1.f : 1.f;
    return turns;
}

// Looks up the nearest place on the surfaces for each vertex, or middle of a face, of the clip. On
// faces it takes the value of the face found, at vertices it weighs those of the corners.
Variable* takeFromClipped(Geometry& clip, const std::vector<Geometry*>& surfaces, const std::string& name,
                          VarLocation location, VarType type) {
    std::vector<const Variable*> variables;
    for (Geometry* surface : surfaces)
        variables.push_back(surface->getVariable(name, false, location));
    // The first one found decides between scalar and vector, and the casts in the getters below
    // are unchecked: all surfaces that have the variable must have it as the same kind. Surfaces
    // without it stay null in the list.
    const auto any = std::ranges::find_if(variables, [](const Variable* variable) { return variable != nullptr; });
    if (any == variables.end())
        return nullptr;
    const bool isOnFaces = location == VarLocation::Face;
    const Variable::Description which{VarType::Current, location};
    const TripletYOLVector points = isOnFaces ? getMiddles(clip) : clip.getVertices();
    for (const Geometry* surface : surfaces)
        prepareSearch(*surface);
    // A value is `width` numbers.
    const auto take = [&](size_t width, auto getNumber) {
        // Numbers of one point lie side by side, at `width * i + c`: for a vector the y of point 2
        // is number 7. Threads write to separate points.
        FieldValues numbers(width * points.size());
        parallelFor(points.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const PlaceOnSurface place = findPlace(points[i], surfaces);
                const Variable* const values = variables[place.surface];
                for (size_t c = 0; c < width; ++c) {
                    double sum = 0;
                    // Once false it stays false and `getNumber` isn't called any more, which also
                    // keeps a null variable from being read. One undefined corner thus makes the
                    // whole number undefined instead of mixing the mark for it into the sum.
                    bool isKnown = values != nullptr;
                    const auto add = [&](size_t number, double weight) {
                        const float value = isKnown ? getNumber(*values, number, c) : UNDEFINED;
                        isKnown &= isDefined(value);
                        sum += weight * value;
                    };
                    if (isOnFaces)
                        add(place.face, 1);
                    // Corners with 10, 20 and 30 and weights of 0.5, 0.25 and 0.25 give 17.5.
                    for (size_t k = 0; !isOnFaces && k < place.corners.size(); ++k)
                        add(size_t(place.corners[k]), place.weights[k]);
                    numbers[width * i + c] = isKnown ? float(sum) : UNDEFINED;
                }
            }
        });
        return numbers;
    };
    if (!(*any)->isVector())
        return clip.makeSystemVariable(
            name,
            FloatYOLVectorConcrete(take(
                1, [&](const Variable& values, size_t number,
                       size_t) { return static_cast<const ScalarVariable&>(values).getFloatValues(which)[number]; })),
            location, type);
    TripletYOLVector vectors;
    vectors.redefine(take(3, [&](const Variable& values, size_t number, size_t c) {
        return static_cast<const VectorVariable&>(values).getTripletValues(which)[number][c];
    }));
    return clip.makeSystemVariable(name, std::move(vectors), location, type);
}

namespace {

// The boundaries that a region is made of, if together they have just its faces. A boundary itself
// gets none. An entry can be null where a boundary has no geometry in this domain, so callers must
// check.
std::vector<Geometry*> findBoundariesOf(const Geometry& geometry) {
    const ObjectDB& objects = *ObjectDB::instance();
    const ZAQObject* region = objects.getObjectByPath(geometry.getName());
    if (!region || !region->isA("region2d") || region->getType() == "BOUNDARY")
        return {};
    const RegionBuilder::Boundaries boundaries = RegionBuilder::findBoundaries(
        *region,
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(geometry.getDomain()));
    std::vector<Geometry*> parts;
    for (const std::string& path : boundaries.areParts ? boundaries.paths : std::vector<std::string>())
        if (auto* boundary = dynamic_cast<ResGeometricZAQObject*>(objects.getObjectByPath(path)))
            parts.push_back(boundary->getGeometry(geometry.getDomain()));
    // Conditions that overlap have more of them.
    const int faces = std::accumulate(parts.begin(), parts.end(), 0, [](int sum, const Geometry* part) {
        return sum + (part ? part->getNumFaces() : 0);
    });
    return faces == geometry.getNumFaces() ? parts : std::vector<Geometry*>();
}

} // namespace

// Goes down through groups and regions until a surface has no parts. If a part is missing, the
// surface stands for itself, so the list isn't empty and holds no null.
std::vector<Geometry*> findBoundariesUnder(Geometry& surface) {
    std::vector<Geometry*> parts = findPartsOfGroup(surface);
    if (parts.empty())
        parts = findBoundariesOf(surface);
    if (parts.empty() || std::ranges::count(parts, nullptr) > 0)
        return {&surface};
    std::vector<Geometry*> all;
    for (Geometry* part : parts)
        std::ranges::copy(findBoundariesUnder(*part), std::back_inserter(all));
    return all;
}

namespace {

// The vertices of a region, found by those of the boundaries that it consists of. Both name the nodes of the domain. At
// a sheet or a sharp edge a node has several vertices: there the faces tell.
class VerticesOfRegion {
  public:
    // The order matters: `forPartedFaces` searches the sorted list for nodes with several
    // vertices. The spans in `faces_` point into the lists of the region, which must outlive this
    // object.
    explicit VerticesOfRegion(const Geometry& region) {
        const IntYOLVector& nodes = getNodes(region);
        for (size_t i = 0; i < nodes.size(); ++i)
            vertices_.emplace_back(nodes[i], i);
        std::ranges::sort(vertices_);
        forPartedFaces(region, [&](uint64_t key, std::span<const int> face) { faces_.emplace(key, face); });
    }
    // For each vertex of the part, the number of the one in the region. Each node of the part must
    // be in the region, as the search result is used unchecked.
    std::vector<size_t> findThoseOf(const Geometry& part) const {
        std::vector<size_t> found;
        // Gives the lowest vertex of the node, which is right where it has one. Where it has
        // several this is a first guess that the faces below replace.
        for (const int node : getNodes(part))
            found.push_back(std::ranges::lower_bound(vertices_, std::pair(node, size_t(0)))->second);
        forPartedFaces(part, [&](uint64_t key, std::span<const int> face) {
            // If node 7 has the vertices 3 and 12 in the region, the guess is 3. When the region's
            // face with the same key has 12 at that corner, 12 takes its place. This needs both
            // faces to start at the same corner and run the same way.
            if (const auto own = faces_.find(key); own != faces_.end())
                for (size_t k = 0; k < face.size(); ++k)
                    found[size_t(face[k])] = size_t(own->second[k]);
        });
        return found;
    }

  private:
    static const IntYOLVector& getNodes(const Geometry& region) {
        return dynamic_cast<const VertexInterpolant&>(*region.getInterpolant()).getNodes();
    }
    // Equal nodes are neighbours in the sorted list, so a look at the next entry is enough.
    bool hasSeveral(int node) const {
        const auto first = std::ranges::lower_bound(vertices_, std::pair(node, size_t(0)));
        return first != vertices_.end() && std::next(first) != vertices_.end() && std::next(first)->first == node;
    }
    // Each names its corners as its element does.
    template <class F>
    void forPartedFaces(const Geometry& region, F visit) const {
        // Where no node of the region has a second vertex, nodes alone tell everything and the
        // walk over the faces is spared. This asks the region's list, also when the faces are
        // those of a part.
        if (std::ranges::adjacent_find(vertices_, {}, &std::pair<int, size_t>::first) == vertices_.end())
            return;
        const IntYOLVector& nodes = getNodes(region);
        for (const std::span<const int> face : listFaces(region)) {
            uint64_t key = 0;
            bool isParted = false;
            for (const int vertex : face) {
                key = addToKey(key, uint64_t(nodes[size_t(vertex)]));
                isParted |= hasSeveral(nodes[size_t(vertex)]);
            }
            if (isParted)
                visit(key, face);
        }
    }

    std::vector<std::pair<int, size_t>> vertices_; // by their nodes
    std::unordered_map<uint64_t, std::span<const int>> faces_;
};

} // namespace

// Vertices along the border of two boundaries have a share from each, and the sum there is the
// value for the whole region.
Variable* addUpBoundaries(Geometry& region, const std::string& name) {
    const auto* own = dynamic_cast<const VertexInterpolant*>(region.getInterpolant());
    const std::vector<Geometry*> parts = own ? findBoundariesOf(region) : std::vector<Geometry*>();
    if (parts.empty())
        return nullptr;
    const VerticesOfRegion vertices(region);
    const Variable::Description which{VarType::Current, VarLocation::Vertex};
    TripletYOLVector vectors;
    FloatYOLVectorConcrete scalars;
    for (Geometry* part : parts) {
        const bool isOfMesh = part && dynamic_cast<const VertexInterpolant*>(part->getInterpolant());
        const Variable* values = isOfMesh ? part->getVariable(name) : nullptr;
        // Null for the whole region, since a sum without one boundary would look complete but be
        // too small.
        if (!values)
            return nullptr;
        const std::vector<size_t> inRegion = vertices.findThoseOf(*part);
        const auto addTo = [&](auto& sums, const auto& more, const auto& none, auto isDefined) {
            // Made with the first part, at the size of the region and undefined throughout, so
            // that a vertex for which no part has a value stays undefined instead of becoming 0.
            if (sums.empty())
                sums = std::remove_cvref_t<decltype(sums)>(region.getVertices().size(), none);
            for (size_t i = 0; i < more.size(); ++i)
                if (isDefined(more[i])) {
                    // The first known value replaces the undefined one and later ones are added: 2
                    // and 3 give 5, 2 and an undefined one stay 2.
                    auto& sum = sums[inRegion[i]];
                    sum = isDefined(sum) ? sum + more[i] : more[i];
                }
        };
        if (const auto* vector = dynamic_cast<const VectorVariable*>(values))
            addTo(vectors, vector->getTripletValues(which), Triplet::undefined(),
                  [](const Triplet& value) { return !value.isUndefined(); });
        else
            addTo(scalars, static_cast<const ScalarVariable&>(*values).getFloatValues(which), UNDEFINED,
                  [](float value) { return value != UNDEFINED; });
    }
    return vectors.empty() ? region.makeSystemVariable(name, std::move(scalars), VarLocation::Vertex)
                           : region.makeSystemVariable(name, std::move(vectors), VarLocation::Vertex);
}

} // namespace yol
