/*
 * Finds what lies behind an open face of a solid, from the contacts between solids and from the
 * open face that faces it, if there is one. One search gathers the neighbouring cells with their
 * links, another walks through layers of single cells to the next open face, and a third gives a
 * joint the same key from both sides. Nothing is stored between calls.
 */
#include "Corvane/src/gradients/SolidsBehind.h"

#include "Corvane/src/sides/ElementRows.h"

#include <algorithm>
#include <cmath>

namespace yol {

// The sign doesn't count, so faces that look at each other get the same axis. Of equal lengths the
// first wins: (1, -1, 0) gives 0.
static size_t findMainAxis(const Triplet& way) {
    const std::array lengths = {std::abs(way[0]), std::abs(way[1]), std::abs(way[2])};
    return size_t(std::ranges::max_element(lengths) - lengths.begin());
}

SolidsBehind::JointPlace SolidsBehind::findPlace(size_t number, uint32_t meshBeyond) const {
    const SideCells::Open& open = opens_[number];
    const bool isMatching = open.facing != SideCells::none;
    // Without a facing face both face sets are 0, so all such faces between two meshes along one
    // axis share a place.
    JointPlace place{{std::pair(faces_.getAll()[number].mesh, isMatching ? open.faceSet : 0),
                      std::pair(meshBeyond, isMatching ? opens_[open.facing].faceSet : 0)},
                     findMainAxis(open.area)};
    // Seen from mesh 5 towards 2 or from 2 towards 5, the pair for mesh 2 comes first.
    std::ranges::sort(place.sides);
    return place;
}

// The face of another solid in the same place; null where that is larger or smaller.
const JointFaces::Contact* SolidsBehind::findEqual(uint32_t m, const OuterFaces::Face& face) const {
    constexpr float whole = 0.99f;
    const auto contacts = solids_.getContacts(m, face.element, face.side);
    if (contacts.size() != 1 || contacts[0].part < whole || contacts[0].moved != 0)
        return nullptr;
    const JointFaces::Contact& contact = contacts[0];
    // A small face on a large one is covered wholly, but the large one perhaps by a quarter only.
    // So both directions have to be whole.
    const auto back = solids_.getContacts(contact.otherMesh, contact.otherElement, contact.otherSide);
    return back.size() == 1 && back[0].part >= whole ? &contact : nullptr;
}

SolidsBehind::Next SolidsBehind::findNext(size_t number) const {
    if (const uint32_t facing = opens_[number].facing; facing != SideCells::none)
        return {facing};
    Next next;
    uint32_t m = faces_.getAll()[number].mesh;
    OuterFaces::Face face = faces_.placeOf(faces_.getAll()[number]);
    // Each round crosses one joint. If the face reached there is open, the search ends; if not,
    // its cell is a layer, and the search goes on from the cell's opposite side. Wherever the way
    // breaks off, the layers gathered so far are dropped as well.
    while (const JointFaces::Contact* contact = findEqual(m, face)) {
        m = contact->otherMesh;
        face = {contact->otherElement, contact->otherSide};
        if (!faces_.domainOf(m).hasConductivity)
            return {};
        if (next.open = faces_.find(m, face); next.open != SideCells::none)
            return next;
        next.layers.emplace_back(m, face.element);
        face.side = findOppositeSide({faces_.elementsOf(m)[face.element], face.element, face.side});
        if (face.side < 0)
            return {};
    }
    return {};
}

std::vector<SolidsBehind::Neighbour> SolidsBehind::find(size_t number) const {
    const SideCells::Open& open = opens_[number];
    const OpenFaces::Face& face = faces_.getAll()[number];
    if (!faces_.domainOf(face).hasConductivity)
        return {};
    const TripletYOLVector& vertices = faces_.domainOf(face).mesh->getVertices();
    const Shape element = faces_.cellOf(face);
    // Both centres are measured from this one node, so that their difference is the way from cell
    // to cell.
    const TripletD origin(vertices[size_t(nodesOf(element)[0])]), centre = wayToCentre(element, vertices, origin);
    std::vector<Neighbour> found;
    float covered = 0;
    const auto add = [&](uint32_t otherMesh, uint32_t other, float part) {
        const SideCells::Domain& beyond = faces_.domainOf(otherMesh);
        if (!beyond.hasConductivity)
            return;
        const TripletD there = wayToCentre(faces_.elementsOf(otherMesh)[other], beyond.mesh->getVertices(), origin);
        const SideCells::Link link =
            SideCells::Link::make(there - centre, TripletD(open.toMiddle), TripletD(open.area), double(part));
        // A neighbour that is left out here or above adds nothing to the covered part, which can
        // make the whole result empty.
        if (!link.isThrough())
            return;
        found.push_back({otherMesh, other, link});
        covered += part;
    };
    for (const JointFaces::Contact& contact :
         solids_.getContacts(face.mesh, faces_.placeOf(face).element, faces_.placeOf(face).side))
        if (contact.moved == 0)
            add(contact.otherMesh, contact.otherElement, contact.part);
    // The facing face stands in only where no contact gave a neighbour, and counts as covering
    // everything.
    if (found.empty() && open.facing != SideCells::none)
        add(faces_.getAll()[open.facing].mesh, faces_.placeOf(faces_.getAll()[open.facing]).element, 1);
    // Parts of 0.5, 0.25 and 0.25 pass; without the last, 0.75 gives none.
    return covered > 0.99f ? found : std::vector<Neighbour>();
}

} // namespace yol
