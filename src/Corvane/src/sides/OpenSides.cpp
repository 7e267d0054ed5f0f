/*
 * Sorts the outer sides of a mesh into joints, openings and walls when it is constructed, so that
 * a row of elements that ends at one can be told cheaply what is there. Faces are kept as pairs of
 * element number and side, and looked up by binary search. Nodes on closed face sets are marked
 * separately.
 */
#include "Corvane/src/sides/OpenSides.h"

#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/NumberedElements.h"

namespace yol {

OpenSides::OpenSides(const DomainGeometry& mesh, TROVDIImp& results) {
    const DomainGeometry& original = mesh.getOriginal(); // which has the face sets of a moved copy, too
    const NumberedElements elements(original);
    const auto listFaces = [&](const std::set<int>& faceSets) {
        Faces faces;
        forFaces(original, {faceSets.begin(), faceSets.end()}, [&](const DomainGeometry::ElementFace& face, auto&) {
            faces.emplace_back(elements.numberOf(face.element), face.side);
        });
        std::ranges::sort(faces);
        return faces;
    };
    const std::set<int> closed = findClosedFaceSets(original, results);
    areInWalls_.resize(original.getVertices().size());
    forFaces(original, {closed.begin(), closed.end()}, [&](auto&, const std::vector<int>& nodes) {
        for (const int node : nodes)
            areInWalls_[size_t(node)] = 1;
    });
    joints_ = listFaces(findJoints(original, results));
    for (const OuterFaces::Face& face : findFacesGoingOn(original, results))
        joints_.emplace_back(face.element, face.side);
    // The faces found going on were added behind the sorted ones, and find() needs the whole list
    // in order.
    std::ranges::sort(joints_);
    for (const OuterFaces::Face& face : findOpeningFaces(original, findAllFaceSets(original), results))
        openings_.emplace_back(face.element, face.side);
}

RowThroughElement::End OpenSides::find(uint32_t element, int side) const {
    // Joints are looked up before openings, so a face in both lists counts as a joint.
    const std::pair face(element, side);
    return std::ranges::binary_search(joints_, face)     ? RowThroughElement::End::Joint
           : std::ranges::binary_search(openings_, face) ? RowThroughElement::End::Opening
                                                         : RowThroughElement::End::Wall;
}

} // namespace yol
