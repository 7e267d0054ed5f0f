/*
 * Turns the temperatures of cells that touch across a joint into slopes across the faces between
 * them, and puts these into the slopes that a solid already has on its outer faces. The contacts
 * and their geometry are found once, in the constructor; each later pass only combines them with
 * the fields handed in, which must be in the order of the same domains. The correction of the
 * nodes reads the slopes on the faces as they stand, so the contacts count there only if they were
 * written before.
 */
#include "Corvane/src/gradients/ContactSlopes.h"

#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <cmath>
#include <limits>

namespace yol {

ContactSlopes::ContactSlopes(const std::vector<SideCells::Domain>& domains, const JointFaces& ofOneMaterial,
                             const JointFaces& solids)
    : elements_(domains.size()), ofDomains_(domains.size()) {
    const auto isSolid = [&](size_t m) { return domains[m].mesh && domains[m].isSolid; };
    for (size_t m = 0; m < domains.size(); ++m)
        if (isSolid(m))
            elements_[m] = NumberedElements(*domains[m].mesh);
    // Every task fills the list of its own domain alone, but looks up cells of other domains as
    // well: all elements must be numbered before this begins.
    parallelFor(domains.size(), 1, [&](size_t begin, size_t end) {
        for (size_t m = begin; m < end; ++m)
            if (isSolid(m))
                ofDomains_[m] = findContacts(uint32_t(m), domains, ofOneMaterial, solids);
    });
}

std::vector<ContactSlopes::Contact> ContactSlopes::findContacts(uint32_t domain,
                                                                const std::vector<SideCells::Domain>& domains,
                                                                const JointFaces& ofOneMaterial,
                                                                const JointFaces& solids) const {
    const DomainGeometry& mesh = *domains[domain].mesh;
    const OuterFaces& outer = OuterFaces::of(mesh);
    std::vector<Contact> found;
    for (const JointFaces::Contact& contact : solids.getContacts(domain)) {
        const SideCells::Domain& beyond = domains[contact.otherMesh];
        const bool areConductivitiesKnown = domains[domain].hasConductivity && beyond.hasConductivity;
        if (contact.moved != 0 || !beyond.mesh || !beyond.isSolid ||
            (!areConductivitiesKnown && ofOneMaterial.getContacts(domain, contact.element, contact.side).empty()))
            continue;
        const Shape element = elements_[domain][contact.element],
                    other = elements_[contact.otherMesh][contact.otherElement];
        // Both ways start at the same place on the face, so their difference leads from one middle
        // to the other.
        const TripletD place(contact.place), toOwn = wayToCentre(element, mesh.getVertices(), place),
                                             toOther = wayToCentre(other, beyond.mesh->getVertices(), place);
        const FacePolygon face(element, contact.side, mesh.getVertices());
        TripletD normal = face.normal().value_or(TripletD());
        // Turned away from the middle of its own cell. A face without a normal keeps a zero vector
        // here, so its way is 0 and the contact is dropped below, as is one whose other cell
        // doesn't lie beyond the face.
        normal *= normal.dot(toOwn) > 0 ? -1 : 1;
        const double way = -toOwn.dot(normal), otherWay = toOther.dot(normal);
        if (way > 0 && otherWay > 0)
            found.push_back({uint32_t(outer.find({contact.element, contact.side})), contact.element, contact.otherMesh,
                             contact.otherElement, contact.part, Triplet(normal), float(way), float(otherWay),
                             Triplet(toOther - toOwn - normal * (way + otherWay))});
    }
    return found;
}

// The slope outwards, along the normal of the contact. A missing value or conductivity becomes NaN
// and passes through to the result, which the caller must check.
float ContactSlopes::findSlope(const Contact& contact, size_t domain, const std::vector<TemperatureInCells>& fields,
                               const std::map<ThinLayers::Contact, float>& known) const {
    const Shape cell = elements_[domain][contact.element], other = elements_[contact.otherDomain][contact.otherElement];
    constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
    const auto readIn = [&](size_t m, const Shape& one) {
        const float value = fields[m].valueIn(one);
        return isDefined(value) ? value : unknown;
    };
    const auto findConductivity = [&](size_t m, const Shape& one) {
        const Triplet alongAxes = fields[m].conductivityIn ? fields[m].conductivityIn(one) : Triplet(1, 1, 1);
        return alongAxes.isUndefined() ? unknown : ConductivityOfDomain::findAcross(alongAxes, contact.normal);
    };
    // Heat runs towards the cold, hence the sign: 8 flowing out at a conductivity of 2 makes a
    // slope of -4.
    if (const auto flow = known.find({uint32_t(domain), contact.element, contact.otherDomain, contact.otherElement});
        flow != known.end())
        return -flow->second / findConductivity(domain, cell);
    WeightedSumD slope;
    for (const auto& [m, one] : {std::pair(domain, cell), {contact.otherDomain, other}})
        for (const int node : nodesOf(one))
            if (const Triplet& atNode = (*fields[m].slopes)[size_t(node)]; !atNode.isUndefined())
                slope += {TripletD(atNode), 1};
    // The same flow passes both cells, so the slope beyond is the own one times this ratio. With
    // conductivities 1 and 4, ways 1 and 2 and a difference of 6, the slope is 6 / (1 + 2 * 0.25)
    // = 4: it takes up 4 here and 2 beyond.
    const float ratio = findConductivity(domain, cell) / findConductivity(contact.otherDomain, other),
                difference = readIn(contact.otherDomain, other) - readIn(domain, cell);
    // The middles needn't face each other squarely: what the temperature changes by sideways, by
    // the mean slope at the nodes of both cells, is taken off first.
    return (difference - Triplet(slope.mean()).dot(contact.beside)) / (contact.way + contact.otherWay * ratio);
}

void ContactSlopes::writeTo(TripletYOLVector& onFaces, size_t domain, const std::vector<TemperatureInCells>& fields,
                            const std::map<ThinLayers::Contact, float>& known) const {
    const std::vector<Contact>& contacts = ofDomains_[domain];
    for (size_t first = 0, last = 0; first < contacts.size(); first = last) {
        Triplet& slope = onFaces[contacts[first].face];
        // Taken before any contact changes the slope, as each replaces only its part of it. From
        // 2, parts of 0.25 and 0.75 with 4 and 8 lead to 2 + 0.5 + 4.5 = 7, their weighted mean; a
        // part whose slope isn't finite keeps the 2. This needs the contacts of a face to follow
        // each other.
        const float before = slope.dot(contacts[first].normal);
        for (; last < contacts.size() && contacts[last].face == contacts[first].face; ++last)
            if (const float outwards = findSlope(contacts[last], domain, fields, known);
                std::isfinite(outwards) && !slope.isUndefined())
                slope += contacts[last].normal * (contacts[last].part * (outwards - before));
    }
}

void ContactSlopes::correctNodesOfSingleCells(TripletYOLVector& atNodes, TripletYOLVector& onFaces, size_t domain,
                                              const DomainGeometry& mesh) const {
    const OuterFaces& outer = OuterFaces::of(mesh);
    const std::vector<Contact>& contacts = ofDomains_[domain];
    std::vector<OuterFaces::Slope> across;
    for (size_t first = 0, last = 0; first < contacts.size(); first = last) {
        while (last < contacts.size() && contacts[last].element == contacts[first].element)
            ++last;
        const std::span ofCell(contacts.data() + first, last - first);
        for (const Contact& contact : ofCell)
            if (std::ranges::any_of(ofCell, [&](const Contact& other) {
                    // Only contacts with a nearly opposite one on the same cell count, so a cell
                    // that touches others just at a corner's two sides is left alone.
                    return SideCells::cosine(other.normal, contact.normal) < -SideCells::alike;
                }))
                across.push_back(
                    {outer[contact.face], double(onFaces[contact.face].dot(contact.normal)), contact.part});
    }
    if (!across.empty())
        correctAcross(across, mesh, atNodes, onFaces);
}

} // namespace yol
