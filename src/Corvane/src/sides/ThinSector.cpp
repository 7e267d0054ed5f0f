/*
 * Finds meshes that are a single layer of cells between two planes which meet at an axis, with the
 * turn from one plane to the other and the pairs of nodes that it joins. Boundary faces are
 * grouped by direction, and the two groups with the most faces give axis, angle and origin. These
 * must be set before pairNodes checks the turn against the nodes. A mesh that fails a test gets no
 * sector. Meshes are searched in parallel, and again with the faces of the joints where that may
 * help.
 */
#include "Corvane/src/sides/ThinSector.h"

#include "Corvane/src/sides/LastUsed.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/PointNumbers.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cfloat>
#include <map>
#include <set>

namespace yol {

namespace {

// The faces that look the same way.
struct Plane {
    TripletD area, moment; // the sums of the areas, and of the centres by their areas
    double size = 0;
    size_t count = 0;

    // Needs an area above zero. findSector drops faces without one, and those of a plane look
    // nearly the same way, so their sum doesn't cancel.
    TripletD normal() const { return area * (1 / area.length()); }
    TripletD centre() const { return moment * (1 / size); }
};

struct SideFace {
    DomainGeometry::ElementFace face;
    TripletD area;
};

constexpr double alike = 0.9; // the cosine between the normals of faces in a plane: small ones are rounded

// The two with the most faces. There may be a few others, such as a rim of which the results tell nothing.
std::vector<Plane> findPlanes(const DomainGeometry& mesh, const std::vector<SideFace>& faces) {
    constexpr size_t most = 8;
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<Plane> planes;
    for (const auto& [face, area] : faces) {
        const double size = area.length();
        // The cosine is multiplied out to avoid a division. 0.9 allows about 26 degrees from the
        // mean direction of the faces so far.
        const auto isIn = [&](const Plane& plane) { return plane.area.dot(area) > alike * plane.area.length() * size; };
        auto plane = std::ranges::find_if(planes, isIn);
        // More than eight directions, as on a curved boundary, give no planes at all, and
        // findSector stops.
        if (plane == planes.end() && planes.size() == most)
            return {};
        if (plane == planes.end())
            plane = planes.emplace(planes.end());
        const std::span<const LocalNode> corners = face.element.getFace(face.side);
        TripletD centre;
        for (const LocalNode corner : corners)
            centre += TripletD(vertices[size_t(face.element.getVertex(corner))]);
        plane->area += area;
        // Centres weigh by area: a face of size 3 at x = 1 and one of size 1 at x = 5 sum up to 8,
        // and centre() gives 8 / 4 = 2.
        plane->moment += centre * (size / double(corners.size()));
        plane->size += size;
        ++plane->count;
    }
    // The number of faces decides and not their area, so a few large ones at a rim don't displace
    // a plane.
    std::ranges::sort(planes, std::greater(), &Plane::count);
    planes.resize(std::min<size_t>(planes.size(), 2));
    return planes;
}

enum Side : char { first = 1, second = 2 }; // or both, at the axis

// For each node. Empty when some lie on neither of the planes.
std::vector<char> findSides(const DomainGeometry& mesh, const std::vector<SideFace>& faces,
                            const std::vector<Plane>& planes) {
    // The sides are bits: a node with faces on both planes gets 1 | 2 = 3, and one with neither
    // stays 0.
    std::vector<char> sides(mesh.getVertices().size());
    for (const auto& [face, area] : faces)
        for (const char side : {first, second})
            if (const Plane& plane = planes[side == second]; plane.normal().dot(area) > alike * area.length())
                for (const LocalNode corner : face.element.getFace(face.side))
                    sides[size_t(face.element.getVertex(corner))] |= side;
    // Only nodes that elements use have to lie on a plane. Those between two layers of cells
    // don't, and so rule out a thicker mesh.
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->getNumVertexEntries(); ++i)
            if (sides[size_t(set->vertices()[i])] == 0)
                return {};
    return sides;
}

// They belong to the same element. False when some on the one plane or the other have no partner.
bool pairNodes(const DomainGeometry& mesh, const std::vector<char>& sides, ThinSector& sector) {
    constexpr double close = 0.05; // of the way between two partners
    const TripletYOLVector& vertices = mesh.getVertices();
    // Near the axis partners come so close that a part of their distance allows for nothing. The
    // rounding of coordinates has to be added.
    const double rounding = 8 * double(PointNumbers::toleranceIn(mesh.getExtents()));
    const Turn turn = sector.turnBy(1);
    struct Partner {
        int node = -1;
        double distance = DBL_MAX;
    };
    std::vector<Partner> partners(sides.size());
    std::vector<std::pair<int, TripletD>> turned;
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); ++i) {
            turned.clear();
            for (const int node : set->getVertices(i))
                if (sides[size_t(node)] == first)
                    turned.emplace_back(node, turn.place(TripletD(vertices[size_t(node)])));
            for (const int other : set->getVertices(i))
                if (sides[size_t(other)] == second)
                    for (const auto& [node, place] : turned) {
                        const TripletD way = TripletD(vertices[size_t(other)]) - place;
                        // A node meets candidates in each of its elements, and the nearest of them
                        // all stays. The distance is a square until its root is taken below.
                        if (Partner& partner = partners[size_t(node)]; way.dot(way) < partner.distance)
                            partner = {other, way.dot(way)};
                    }
        }
    std::vector<char> isTaken(sides.size());
    for (size_t node = 0; node < sides.size(); ++node) {
        // The turn leaves nodes on the axis where they are, so they are their own partners.
        if (sides[node] == (first | second))
            sector.nodes.emplace_back(int(node), int(node));
        if (sides[node] != first)
            continue;
        const auto& [other, distance] = partners[node];
        // Pairs must be one to one: a partner that another node has already ends the search.
        if (other < 0 || isTaken[size_t(other)])
            return false;
        const double apart = double((vertices[size_t(other)] - vertices[node]).length());
        if (std::sqrt(distance) > close * apart + rounding)
            return false;
        isTaken[size_t(other)] = 1;
        sector.nodes.emplace_back(int(node), other);
    }
    // The loop above starts from the first plane, so nodes left over on the second show up only
    // here.
    for (size_t node = 0; node < sides.size(); ++node)
        if (sides[node] == second && !isTaken[node])
            return false;
    return true;
}

// Of three tetrahedra in a single layer two have such a face, and other cells have two each.
bool isThin(const DomainGeometry& mesh, const std::vector<const trovdi::DIFaceSet*>& faceSets) {
    size_t count = 0;
    for (const trovdi::DIFaceSet* set : faceSets)
        count += size_t(set->count);
    // A quick test before the costly ones. Three tetrahedra with two faces pass by 4 > 3. Four
    // layers of hexahedra have two faces for four cells, and 4 > 4 fails. Two or three layers
    // pass, but findSides rejects them for their inner nodes.
    return 2 * count > mesh.getNumElements();
}

std::optional<ThinSector> findSector(const DomainGeometry& mesh, const std::set<int>& faceSets) {
    constexpr double steepest = 1e-4; // radians between planes that meet nowhere near
    std::vector<const trovdi::DIFaceSet*> sets;
    // Numbers of face sets count from 1; those outside the mesh's list are skipped.
    for (const int number : faceSets)
        if (number >= 1 && size_t(number) <= mesh.getDIFaceSetVec().size())
            sets.push_back(&mesh.getDIFaceSetVec()[size_t(number) - 1]);
    if (!isThin(mesh, sets) || mesh.hasUndefinedVertices())
        return std::nullopt;
    std::vector<SideFace> faces;
    for (const trovdi::DIFaceSet* set : sets)
        for (size_t i = 0; i < size_t(set->count); ++i)
            if (const DomainGeometry::ElementFace face = mesh.getFace(*set, i); face.element)
                if (const TripletD area(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
                    area.length() > 0)
                    faces.push_back({face, area});
    const std::vector<Plane> planes = findPlanes(mesh, faces);
    if (planes.size() < 2)
        return std::nullopt;
    const TripletD a = planes[0].normal(), b = planes[1].normal(), across = a.cross(b);
    const double sine = across.length();
    // Nearly parallel planes meet far away, and the origin below is divided by the square of this
    // sine: 1e-8 at the limit.
    if (sine < steepest)
        return std::nullopt;
    const std::vector<char> sides = findSides(mesh, faces, planes);
    if (sides.empty())
        return std::nullopt;
    ThinSector sector;
    sector.axis = across * (1 / sine);
    // Planes 2 degrees apart have normals 178 degrees apart, as both look outwards. A positive
    // turn about the axis takes a towards b, so -b lies 2 degrees the other way: atan2(0.035,
    // 0.999) is 2 degrees, and the angle is -2.
    sector.angle = -std::atan2(sine, -a.dot(b)); // takes a to -b
    const TripletD middle = (planes[0].centre() + planes[1].centre()) * 0.5;
    const double toA = a.dot(planes[0].centre() - middle), toB = b.dot(planes[1].centre() - middle);
    // The point of the axis nearest to the middle. toA and toB are the distances of the planes
    // from there along their normals, and the sum meets both without a part along the axis.
    sector.origin = middle + (b.cross(across) * toA + across.cross(a) * toB) * (1 / (sine * sine));
    if (!pairNodes(mesh, sides, sector))
        return std::nullopt;
    return sector;
}

std::vector<std::optional<ThinSector>> findSectors(const std::vector<const DomainGeometry*>& meshes,
                                                   TROVDIImp& results) {
    std::map<std::string, std::set<int>> faceSets; // that may be planes with more of the flow behind them
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    for (const auto& [path, info] : results.getBoundaryInfoMap())
        if (info.type == "PERIODIC" || info.type == "SYMMETRY" || info.type.empty())
            if (const auto found = boundaries.find(path); found != boundaries.end())
                for (const auto& [domain, numbers] : found->second.faceSets)
                    faceSets[domain].insert(numbers.begin(), numbers.end());
    std::vector<std::optional<ThinSector>> sectors(meshes.size());
    const auto findThem = [&] {
        // Threads only read faceSets, hence find() and not [], and each result goes to the entry
        // of its own mesh. Meshes with a sector are passed over, so a second call tries just the
        // rest.
        parallelFor(meshes.size(), 1, [&](size_t i, size_t) {
            const Geometry* const master = meshes[i]->getMasterGeom(); // of a copy, which has the same faces
            const std::string& domain = master ? master->getName() : meshes[i]->getName();
            if (const auto own = faceSets.find(domain); own != faceSets.end() && !sectors[i])
                sectors[i] = findSector(*meshes[i], own->second);
        });
    };
    findThem();
    // Faces of which the results tell nothing are listed with the joints. It may take long to read these.
    const auto isSingleLayer = [](const DomainGeometry& mesh) {
        size_t count = 0;
        for (const trovdi::DIFaceSet& set : mesh.getDIFaceSetVec())
            count += size_t(set.count);
        // All listed faces count, those of the rim too. 100 hexahedra in a layer, with 200 faces
        // on the planes and 40 around, give 240 > 200. Two such layers have 280 faces, but would
        // need more than 400.
        return count > 2 * mesh.getNumElements();
    };
    bool isAnyLeft = false;
    for (size_t i = 0; i < meshes.size(); ++i)
        isAnyLeft |= !sectors[i] && isSingleLayer(*meshes[i]);
    if (isAnyLeft) {
        // These add to the sets from the boundaries, so a plane known from there can pair with one
        // that only the joints list.
        for (const auto& [domain, number] : results.getJoints().faceSets)
            faceSets[domain].insert(number);
        findThem();
    }
    return sectors;
}

} // namespace

std::shared_ptr<const std::vector<std::optional<ThinSector>>>
ThinSector::find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results) {
    using Sectors = std::vector<std::optional<ThinSector>>;
    // The revisions of the meshes are the key for the kept result. Its entries follow the order of
    // the meshes, and callers share one constant vector.
    auto& known = getKept<LastUsed<std::vector<uint64_t>, std::shared_ptr<const Sectors>>>(meshes);
    return known.get(getRevisions(meshes),
                     [&] { return std::make_shared<const Sectors>(findSectors(meshes, results)); });
}

} // namespace yol
