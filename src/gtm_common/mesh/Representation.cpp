/*
 * Turns face meshes into data for display: coordinates in metres as floats, and one list of face
 * corners. A Visual owns its vertices and its corner list, which are made in addVisual() and given
 * up in removeVisual(). The visuals are linked by region, and are stored as two lists that belong
 * together by place.
 */
#include "gtm_common/mesh/Representation.h"

#include "gtm_common/topology/Topology.h"

namespace gtm {

void Visual::exchange(Attributes& attributes) {
    attributes("region", region);
    attributes("vertices", vertices);
    attributes("noOfTriangles", triangles);
    attributes("noOfQuadrilaterals", quadrilaterals);
    attributes("faceVertices", faceVertices);
}

void Representation::addVisual(const FaceMesh& mesh) {
    const Vertices& vertices = *mesh.elementMesh->vertices;
    // Holds the layout made afresh when there are split vertices, so that the reference below
    // stays valid to the end.
    std::optional<FaceMesh::Layout> withSplits;
    const FaceMesh::Layout& layout = vertices.splitVertices.empty() ? mesh.layout() : withSplits.emplace(mesh.faces());
    Array<float> coordinates;
    coordinates.reserve(3 * layout.vertices.size());
    for (const Point& point : positionsOf(*mesh.elementMesh, layout.vertices, "m"))
        coordinates.insert(coordinates.end(), point.begin(), point.end());

    Visual& visual = manager().create<Visual>();
    Array<int> faceVertices;
    faceVertices.reserve(4 * layout.faces.size());
    // Triangles go first, then quadrilaterals, so the two counts suffice to read the list: after 2
    // triangles the first quadrilateral begins at entry 6.
    for (const int corners : {3, 4})
        for (Face face : layout.faces) {
            if (cornerCount(face) != corners)
                continue;
            // A reflection turns faces inside out; swapping these corners turns them back. {a, b,
            // c, d} becomes {a, d, c, b}, and {a, b, c} becomes {a, c, b}. The face is a copy, so
            // the layout stays as it is.
            if (vertices.areReflected())
                std::swap(face[1], face[corners - 1]);
            faceVertices.insert(faceVertices.end(), face.begin(), face.begin() + corners);
            ++(corners == 3 ? visual.triangles : visual.quadrilaterals);
        }
    visual.region = mesh.region;
    visual.vertices = Vertices::create(manager(), std::move(coordinates), "m");
    visual.faceVertices = Blob::create(manager(), std::move(faceVertices));
    visuals.add(mesh.region, &visual);
}

void Representation::removeVisual(const Region& surface) {
    if (Visual* const visual = visuals.take(&surface)) {
        // The parts go before the visual, which holds the pointers to them.
        visual->vertices->remove();
        visual->faceVertices->release();
        visual->destroy();
    }
}

void Representation::combine(Representation& other) {
    visuals.addAll(other.visuals);
    other.destroy();
}

void Representation::exchange(Attributes& attributes) {
    Regions regions = visuals.keys();
    std::vector<Visual*> linked;
    for (const Region* const region : regions)
        linked.push_back(visuals.find(region));
    attributes("topology", topology);
    attributes("regions", regions);
    attributes("visuals", linked);
    if (!attributes.isRestoring())
        return;
    // Lists of unequal length can't be paired by place.
    if (linked.size() != regions.size())
        attributes.refuse("visuals");
    visuals = {};
    for (size_t i = 0; i < regions.size(); ++i)
        visuals.add(regions[i], linked[i]);
}

} // namespace gtm
