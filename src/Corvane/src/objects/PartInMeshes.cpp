/*
 * Finds the part of an imported or moved surface that lies in the meshes of given domains, so that
 * values can be taken from the meshes themselves. makePartInMeshes decides whether a surface needs
 * this and which domains count; findPartInMeshes cuts the part and keeps it under the revisions of
 * all that it was made from. On the way takeFluidsFrom may replace the interpolant of the part,
 * where vertices landed in a solid though the surface itself shows fluid.
 */
#include "Corvane/src/objects/PartInMeshes.h"

#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

// The wide faces of a round drawing cut through a solid that it was drawn around. The surface knows that it shows the
// fluid there; its part shall, too.
void takeFluidsFrom(const Geometry& surface, Geometry& part) {
    const Interpolant &known = *surface.getInterpolant(), &own = *part.getInterpolant();
    const TripletYOLVector& vertices = part.getVertices();
    const auto listSolids = [](const Interpolant& places) {
        std::vector<char> areSolid;
        for (const std::string& domain : places.getDomains())
            areSolid.push_back(mayBeSolid(domain));
        return areSolid;
    };
    // Flags are listed by domain number, and the two interpolants number their domains separately:
    // a number from one must not be used in the list of the other.
    const std::vector<char> isSolidThere = listSolids(known), isSolidHere = listSolids(own);
    // -1 means that a vertex keeps the place it has in the part.
    std::vector<int> fluids(vertices.size(), -1); // to which vertices change, as the surface counts them
    TripletYOLVector normals(vertices.size());
    // The result is dropped. The tree is asked for here, by one thread, ahead of the searches in
    // the parallel loop.
    surface.getFaceTree();
    // No lock is needed: each turn writes fluids[i] and normals[i] of its own vertex, and the
    // scratch variables belong to one block of vertices.
    parallelFor(vertices.size(), 256, [&](size_t begin, size_t end) {
        std::vector<float> weights;
        Triplet place;
        for (size_t i = begin; i < end; ++i) {
            if (const int domain = own.getDomainNumber(i); domain < 0 || !isSolidHere[size_t(domain)])
                continue;
            const Shape face = surface.findNearestFace(vertices[i], place, weights).shape;
            face.getNormal(surface.getVertices(), normals[i]);
            // One solid corner decides, wherever it comes in the order: corners in fluid 2, a
            // solid and fluid 2 again give 2, -1, -1. Corners with no weight do not count, so a
            // point on an edge is not judged by the corner opposite. Between two fluids the last
            // corner wins.
            bool isAtSolid = false; // where the surface really goes into it
            for (size_t k = 0; k < weights.size(); ++k)
                if (const int domain = known.getDomainNumber(size_t(face.getVertex(int(k))));
                    domain >= 0 && weights[k] > 0) {
                    isAtSolid = isAtSolid || isSolidThere[size_t(domain)];
                    fluids[i] = isAtSolid ? -1 : domain;
                }
        }
    });
    std::vector<std::unique_ptr<ExternalInterpolant>> places(known.getDomains().size());
    std::vector<const Geometry*> meshes(places.size());
    // With fluids {1, -1, 1, 0}, vertices 0 and 2 become points 0 and 1 of domain 1, and vertex 3
    // becomes point 0 of domain 0. getInternalData below needs this number, not that of the
    // vertex.
    std::vector<size_t> numbers(vertices.size()); // among those of their fluid
    for (size_t domain = 0; domain < places.size(); ++domain) {
        TripletYOLVector points;
        for (size_t i = 0; i < vertices.size(); ++i)
            if (fluids[i] == int(domain)) {
                numbers[i] = points.size();
                points.push_back(vertices[i]);
            }
        if (points.empty())
            continue;
        meshes[domain] = DataStorageBase::instance()->getGeometry(known.getDomains()[domain]);
        // The points lie in a solid as the part sees it, so they may be outside the mesh of the
        // fluid; the nearest boundary is taken for those.
        places[domain] =
            ExternalInterpolant::make(points, {meshes[domain]}, ExternalInterpolant::Outside::NearestBoundary);
    }
    auto all = std::make_unique<HybridInterpolant>();
    HybridInterpolantData data;
    std::string domain;
    // Tells whether the place found in the fluid lies sideways from the vertex instead of across
    // the face. It reads data, so getInternalData of the fluid must have filled it for the same
    // vertex just before. With a unit normal along z, a way of (3, 0, 4) has 4 against 0.77 * 5 =
    // 3.85 and is accepted; (4, 0, 3) has 3 and is refused. Ways no longer than rounding are
    // accepted in any direction, as their direction means nothing.
    const auto crossesJoint = [&](size_t i) {
        constexpr double steepest = 0.77;
        const TripletYOLVector& nodes = meshes[size_t(fluids[i])]->getVertices();
        const TripletD way = mixPlaces(data.nodes, data.weights.data(), nodes.data()) - TripletD(vertices[i]);
        return way.length() > getReachOfRounding(part.getExtents()) &&
               std::abs(way.dot(TripletD(normals[i]))) < steepest * way.length();
    };
    // One entry is pushed for each vertex, in their order, because the interpolant is read by
    // vertex number.
    for (size_t i = 0; i < vertices.size(); ++i) {
        const auto* const inFluid = fluids[i] < 0 ? nullptr : places[size_t(fluids[i])].get();
        if (inFluid)
            inFluid->getInternalData(numbers[i], data, domain);
        // The order of the tests matters: crossesJoint uses fluids[i] as an index, which must not
        // be -1. A refused place in data is overwritten by that of the part.
        if (!inFluid || crossesJoint(i))
            own.getInternalData(i, data, domain);
        all->pushVertex(data, domain);
    }
    // This replaces the interpolant that own refers to, so own must not be read after it.
    part.setInterpolant(std::move(all));
}

} // namespace

// Finding it takes longer than using it: the last ones are kept while all stays as it is.
const Geometry* findPartInMeshes(const Geometry& surface, const std::vector<std::string>& domains) {
    // The key is the revision of the surface, followed by those of the meshes found. A change to
    // any of them gives another key and so a new part. Domains without geometry add nothing to it.
    std::vector<uint64_t> revisions{surface.getRevision()};
    std::vector<const DomainGeometry*> meshes;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(domain)) {
            revisions.push_back(mesh->getRevision());
            if (const auto* ofCase = dynamic_cast<const DomainGeometry*>(mesh))
                meshes.push_back(ofCase);
        }
    // The pointer returned belongs to what is kept here, not to the caller, and several callers
    // may get the same one.
    return getKept<LastUsed<std::vector<uint64_t>, GeometryAutoPtr, 4>>(meshes)
        .get(revisions,
             [&] {
                 GeometryAutoPtr part = keepInDomains(surface, domains);
                 if (part && surface.getInterpolant() && std::ranges::any_of(domains, mayBeSolid))
                     takeFluidsFrom(surface, *part);
                 // Comes after takeFluidsFrom, so that it meets the final interpolant of the part.
                 if (part)
                     addValuesOfElements(*part);
                 return part;
             })
        .get();
}

// Null means that the surface is to be used as it is: it is no user surface of the listed options,
// has no external interpolant, has values everywhere, or has nothing in the meshes.
std::unique_ptr<Geometry> makePartInMeshes(Geometry& surface, const std::vector<std::string>& variables) {
    const GeometricZAQObject* object = GeometricZAQObject::find(surface.getName());
    constexpr std::string_view withPlacesOnly[] = {"From STL File", "Transformed Surface", "Offset From Surface"};
    if (!object || object->getType() != "USER SURFACE" ||
        std::ranges::find(withPlacesOnly, object->getValue("Option")) == std::end(withPlacesOnly) ||
        !dynamic_cast<const ExternalInterpolant*>(surface.getInterpolant()))
        return nullptr;
    // One vertex with an undefined value is enough. A variable with neither scalars nor vectors
    // counts as complete.
    const auto endsWithMesh = [&](const std::string& name) {
        const Variable* values = surface.getVariable(name);
        const FloatYOLVector* scalars = GeomVariableUtils::getScalars(values, VarType::Current);
        const TripletYOLVector* vectors = GeomVariableUtils::getVectors(values, VarType::Current);
        for (size_t i = 0; i < surface.getVertices().size(); ++i)
            if ((scalars && !isDefined((*scalars)[i])) || (vectors && (*vectors)[i].isUndefined()))
                return true;
        return false;
    };
    // An empty list of variables ends here too, as none_of is true for it.
    if (std::ranges::none_of(variables, endsWithMesh))
        return nullptr;
    std::vector<std::string> domains = object->getAvailableDomainNameList();
    const std::string itsCase = getPathOfCase(PointsOfGeometry::findHomeDomain(surface));
    // Meshes of another loaded case may fill the same space; without this the part could take its
    // values from them.
    std::erase_if(domains, [&](const std::string& domain) { return getPathOfCase(domain) != itsCase; });
    const Geometry* inMeshes =
        findPartInMeshes(surface, SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(domains, false));
    if (!inMeshes)
        return nullptr;
    // The kept part is shared and const, so name and domain are set on a copy.
    auto part = std::make_unique<Geometry>(*inMeshes);
    part->setName(surface.getName());
    part->setDomain(surface.getDomain());
    return part;
}

} // namespace yol
