/*
 * Finds where the free sides of separate surfaces lie on each other and works out one common
 * normal for the vertices that meet there. The constructor sorts the parts by the parent path of
 * their domain, and only parts of one such case are compared. Nothing is computed until find is
 * asked for a part: findAll then matches the sides, adds up the face areas around the joined
 * vertices and fills found_ for the whole case at once. isFlat is a separate question about a
 * case, answered from its vertices and kept in areFlat_.
 */
#include "JointNormals.h"

#include "FacePolygon.h"
#include "Geometry.h"
#include "SharedVertices.h"
#include "SurfaceGroupGeometry.h"
#include "SurfaceRims.h"
#include "yol/Utilities/ZAQPath.h"

namespace yol {
namespace {

constexpr double rounding = 1e-4; // between the two sides of a joint, as a part of their length
constexpr float alike = 1e-4f;    // two directions
// How much of the area is left when the faces' area vectors are added: where they make one smooth surface, and where
// they outweigh each other.
constexpr double smoothness = 0.8, flatness = 1e-3;

// Two sides in the same place.
struct Match {
    const SurfaceRims::Rim *own, *other;
    std::pair<int, int> ends; // of the other, in the order of the own side
};

// Leaves the face on which a surface goes on, of those that meet at one of its sides. Faces that all run the same way
// tell nothing.
void leaveOutBacks(const SurfaceRims& rims, std::vector<Match>& matches, size_t first) {
    // Matches before first belong to sides handled earlier and must stay untouched; from first on
    // they all have the same own side.
    if (matches.size() == first)
        return;
    const auto getNormal = [&](const SurfaceRims::Rim& rim) {
        return FacePolygon(rim.side.face, rims.getVertices(rim)).normal().value_or(TripletD());
    };
    const SurfaceRims::Rim& own = *matches[first].own;
    const TripletYOLVector& vertices = rims.getVertices(own);
    TripletD along(vertices[size_t(own.side.second)] - vertices[size_t(own.side.first)]);
    along.normalize();
    FaceBeyond<Match> beyond(getNormal(own), along);
    // Neighbouring faces that are turned the same way run along their common side in opposite
    // directions, so only matches whose ends are reversed are offered.
    for (size_t i = first; i < matches.size(); ++i)
        if (const Match& match = matches[i]; match.ends.first == match.other->side.second)
            beyond.offer(match, getNormal(*match.other));
    if (!beyond.hasAny())
        return;
    if (beyond.get())
        matches[first] = *beyond.get();
    // Either the chosen match alone remains, or none if there were candidates but no choice.
    // Without candidates the function has returned above and all matches stay.
    matches.resize(first + (beyond.get() ? 1 : 0));
}

// A group keeps the seams between its own parts, but not those at which one of them closes on itself.
std::vector<Match> findMatches(const SurfaceRims& rims, const std::vector<const Geometry*>& parts) {
    std::vector<const SurfaceGroupGeometry*> groups; // null for a single surface
    for (const Geometry* part : parts)
        groups.push_back(dynamic_cast<const SurfaceGroupGeometry*>(part));
    const auto isSeamOfGroup = [&](const SurfaceRims::Rim& rim, const SurfaceRims::Rim& other) {
        // Sides of different surfaces are never seams here, even if both surfaces are groups,
        // because the group is only looked up when the surface index is the same.
        const SurfaceGroupGeometry* group = rim.surface == other.surface ? groups[rim.surface] : nullptr;
        return group && group->getPartOf(rim.side.first) != group->getPartOf(other.side.first);
    };
    const auto placeOf = [&](const SurfaceRims::Rim& rim, int vertex) {
        return TripletD(rims.getVertices(rim)[static_cast<size_t>(vertex)]);
    };
    const std::vector<SurfaceRims::Rim>& all = rims.getAll();
    constexpr size_t grain = 1 << 10;
    // One list for each block of sides lets the threads write without a lock. The size is rounded
    // up: 2500 sides give (2500 + 1023) / 1024 = 3 lists.
    std::vector<std::vector<Match>> found((all.size() + grain - 1) / grain);
    const auto findBeside = [&](const SurfaceRims::Rim& own, std::vector<Match>& matches) {
        const size_t count = matches.size();
        const TripletD from = placeOf(own, own.side.first), to = placeOf(own, own.side.second);
        const TripletD middle = (from + to) * 0.5;
        const double greatest = std::max({std::fabs(middle.x()), std::fabs(middle.y()), std::fabs(middle.z())});
        // The second term allows for the coarser steps of float coordinates far from the origin. A
        // side of length 2 whose middle is at 1000 gets 0.0002 + 0.00048, so about 0.0007. If both
        // ends lie within this reach, so do the middles, which is why the search can start from
        // the middle.
        const double reach = rounding * (to - from).length() + 4 * double(FLT_EPSILON) * greatest;
        rims.visitNear(middle, reach, [&](const SurfaceRims::Rim& other) {
            if (&other == &own || isSeamOfGroup(own, other))
                return;
            const auto [first, second] = std::pair(other.side.first, other.side.second);
            // The reversed order is tried first, so it wins where a side is so short that both
            // orders fit. The return after a hit keeps it to one match for each other side.
            for (const std::pair<int, int>& ends : {std::pair(second, first), std::pair(first, second)})
                if ((placeOf(other, ends.first) - from).length() <= reach &&
                    (placeOf(other, ends.second) - to).length() <= reach)
                    return matches.push_back({&own, &other, ends});
        });
        leaveOutBacks(rims, matches, count);
    };
    parallelFor(all.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            findBeside(all[i], found[begin / grain]);
    });
    std::vector<Match> matches;
    // Joining the lists by block keeps the order of the sides, whichever thread finished first.
    for (const auto& some : found)
        matches.insert(matches.end(), some.begin(), some.end());
    return matches;
}

std::vector<SharedVertices::Pair> getPairs(const std::vector<Match>& matches) {
    std::vector<SharedVertices::Pair> pairs;
    for (const auto& [own, other, ends] : matches) {
        if (other < own)
            continue; // the other one has found it too
        const auto own32 = uint32_t(own->surface), other32 = uint32_t(other->surface);
        // The ends are stored in the order of the own side, so first belongs to first and second
        // to second, whichever way the other side runs.
        pairs.push_back({{own32, uint32_t(own->side.first)}, {other32, uint32_t(ends.first)}});
        pairs.push_back({{own32, uint32_t(own->side.second)}, {other32, uint32_t(ends.second)}});
    }
    return pairs;
}

} // namespace

JointNormals::JointNormals(const std::vector<const Geometry*>& parts) {
    for (const Geometry* part : parts)
        if (part->getNumFaces() > 0) {
            cases_[ZAQPath(part->getDomain()).getParentPath()].push_back(part);
            // The product is carried into the next round, so the order of the parts counts as well
            // as their revisions.
            revision_ = (revision_ ^ part->getRevision()) * 0x9e3779b97f4a7c15u;
        }
}

Triplet JointNormals::getNormal(const Geometry& part, int vertex) const {
    const std::vector<Joint>& joints = at(part);
    // The binary search relies on joints being in ascending order of vertex. A vertex without an
    // entry keeps the normal of its own part.
    const auto joint = std::ranges::lower_bound(joints, vertex, {}, &Joint::vertex);
    return joint != joints.end() && joint->vertex == vertex ? joint->normal
                                                            : part.getVertexNormals()[static_cast<size_t>(vertex)];
}

const JointNormals::OfPart& JointNormals::find(const Geometry& part) const {
    if (!found_.contains(&part))
        if (const auto ofCase = cases_.extract(ZAQPath(part.getDomain()).getParentPath()))
            findAll(ofCase.mapped());
    // A part that belongs to no case, such as one without faces, gets an empty entry here.
    return found_[&part];
}

static bool areInOnePlane(const std::vector<const Geometry*>& parts) {
    constexpr double rounding = 1e-5;
    constexpr size_t samples = 100; // among which three span the plane
    const TripletD origin(parts.front()->getVertices()[0]);
    TripletD along, normal;
    const auto forVertices = [&](size_t count, auto fn) { // at most so many of each part; ends when fn returns false
        return std::ranges::all_of(parts, [&](const Geometry* part) {
            const TripletYOLVector& vertices = part->getVertices();
            // The step is chosen so that at most count vertices are visited: 250 vertices with a
            // count of 100 give a step of 3 and 84 visits. With SIZE_MAX the step is 1 and every
            // vertex is visited.
            for (size_t i = 0; i < vertices.size(); i += vertices.size() / count + 1)
                if (!fn(TripletD(vertices[i]) - origin))
                    return false;
            return true;
        });
    };
    const auto takeLongest = [](TripletD& longest, const TripletD& other) {
        if (other.dot(other) > longest.dot(longest))
            longest = other;
        return true;
    };
    forVertices(samples, [&](const TripletD& way) { return takeLongest(along, way); });
    // Must follow the pass above, as it needs the final along. The longest cross product comes
    // from the sample farthest off that line, which gives the steadiest normal.
    forVertices(samples, [&](const TripletD& way) { return takeLongest(normal, along.cross(way)); });
    // The distance of the origin is included because float coordinates get coarser far out, even
    // if the parts themselves are small.
    const double limit = rounding * (along.length() + origin.length());
    normal.normalize();
    return forVertices(SIZE_MAX, [&](const TripletD& way) { return std::fabs(way.dot(normal)) <= limit; });
}

bool JointNormals::isFlat(const Geometry& part) const {
    const std::string itsCase = ZAQPath(part.getDomain()).getParentPath();
    const auto parts = cases_.find(itsCase);
    if (parts == cases_.end())
        return false;
    const auto [known, isNew] = areFlat_.try_emplace(itsCase);
    // The answer is stored for the case, so its other parts don't go through the vertices again.
    if (isNew)
        known->second = areInOnePlane(parts->second);
    return known->second;
}

namespace {

// What the faces of a part add at some of its vertices.
struct Share {
    TripletD vector;
    // Sum of the lengths, while vector is the sum of the vectors. Its length equals area only if
    // all faces point the same way, and the ratio of the two tells how much they differ.
    double area = 0;
    void operator+=(const Share& o) {
        vector += o.vector;
        area += o.area;
    }
};

std::vector<Share> findShares(const Geometry& part, const std::vector<int>& vertices) {
    std::vector<Share> shares(vertices.size());
    // Maps a vertex to its index in shares plus one, so that the initial 0 can mean that the
    // vertex isn't wanted.
    std::vector<uint32_t> placeOf(vertices.empty() ? 0 : part.getVertices().size()); // from 1
    for (size_t i = 0; i < vertices.size(); ++i)
        placeOf[static_cast<size_t>(vertices[i])] = static_cast<uint32_t>(i + 1);
    for (const ShapeSet* set : vertices.empty() ? std::vector<const ShapeSet*>() : part.getFaceSets())
        for (size_t f = 0; f < set->size(); ++f) {
            const std::span<const int> corners = set->getVertices(f);
            const auto isWanted = [&](int corner) { return placeOf[static_cast<size_t>(corner)] > 0; };
            // Tested before the polygon is built, since most work would otherwise go into faces
            // that touch no wanted vertex.
            if (std::ranges::none_of(corners, isWanted))
                continue;
            const FacePolygon polygon((*set)[f], part.getVertices());
            for (size_t k = 0; k < corners.size() && polygon.isDefined(); ++k)
                if (isWanted(corners[k])) {
                    const TripletD sector = polygon.weight(k);
                    shares[placeOf[static_cast<size_t>(corners[k])] - 1] += {sector, sector.length()};
                }
        }
    return shares;
}

} // namespace

void JointNormals::findAll(const Parts& parts) const {
    std::vector<std::vector<yol::Side>> freeSides(parts.size());
    // Each call writes only its own element, whereas found_ is filled outside the parallel loops.
    parallelFor(parts.size(), 1, [&](size_t p, size_t) { freeSides[p] = findFreeSides(*parts[p]); });
    const SurfaceRims rims(parts, freeSides);
    const std::vector<Match> matches = findMatches(rims, parts);
    for (const Match& match : matches) {
        // Ordering the two ends makes the key independent of the direction of the side; the sort
        // below uses the same pair.
        const auto [low, high] = std::minmax(match.own->side.first, match.own->side.second);
        Triplet beyond;
        if (match.other->side.face.getNormal(rims.getVertices(*match.other), beyond))
            found_[parts[match.own->surface]].sides.push_back({low, high, beyond});
    }

    const SharedVertices shared(getPairs(matches), parts.size());
    std::vector<std::vector<Share>> own(parts.size());
    parallelFor(parts.size(), 1, [&](size_t p, size_t) { own[p] = findShares(*parts[p], shared.getVertices(p)); });
    // The sums over all parts go into a copy, because own is still needed to see whether a joint
    // changes the normal at all.
    std::vector<std::vector<Share>> all = own;
    std::vector<std::vector<Share>*> ofParts;
    for (std::vector<Share>& ofPart : all)
        ofParts.push_back(&ofPart);
    shared.addUp(ofParts);
    for (size_t p = 0; p < parts.size(); ++p) {
        // This creates an entry even for a part without joints, so that find recognises it as
        // done.
        auto& [joints, sides] = found_[parts[p]];
        std::ranges::sort(sides, {}, [](const Side& side) { return std::pair(side.low, side.high); });
        for (size_t i = 0; i < all[p].size(); ++i) {
            const auto toUnit = [](TripletD vector) {
                vector.normalize();
                return Triplet(vector);
            };
            const double size = all[p][i].vector.length();
            const Triplet normal = toUnit(all[p][i].vector);
            // Faces that nearly cancel out give no usable direction, and a normal that hardly
            // differs from the part's own needs no entry. The smooth flag compares the same
            // lengths: two equal areas at 60 degrees keep 0.87 of their sum and count as smooth,
            // at 90 degrees they keep 0.71 and don't.
            if (size > flatness * all[p][i].area && (normal - toUnit(own[p][i].vector)).length() > alike)
                joints.push_back({shared.getVertices(p)[i], normal, size > smoothness * all[p][i].area});
        }
    }
}

} // namespace yol
