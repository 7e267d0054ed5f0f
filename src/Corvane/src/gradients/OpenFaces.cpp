/*
 * Sorts the outer faces of each domain into open ones, closed ones and those of elements with open
 * faces on opposite sides, which are noted apart for solids. The constructor takes the faces
 * element by element, marks those beside edges, drops the unmarked ones of fluids and then appends
 * the closed ones, so that the open ones are the first `count_` of one array. This open part
 * ascends by domain and number, on which the searches rely. The domains are only referred to and
 * must outlive the object.
 */
#include "Corvane/src/gradients/OpenFaces.h"

#include "Corvane/src/sides/forFaces.h"
#include "yol/Geometry/FacePolygon.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <cmath>

namespace yol {

OpenFaces::OpenFaces(const std::vector<Domain>& domains, const JointFaces& contacts, const JointFaces& solids,
                     const PeriodicNodes& periodic)
    : domains_(domains), outer_(domains.size()), elements_(domains.size()), closed_(domains.size()),
      singles_(domains.size()) {
    for (uint32_t m = 0; m < domains.size(); ++m) {
        if (!domains[m].mesh)
            continue;
        elements_[m] = NumberedElements(*domains[m].mesh);
        const OuterFaces& outer = *(outer_[m] = &OuterFaces::of(*domains[m].mesh));
        // addFacesOfElement asks isClosed, so the closed faces must be known before it runs.
        closed_[m] = findClosedFaces(m);
        for (size_t first = 0, last = 0; first < outer.size(); first = last) {
            // Takes all faces of one element at once, since opposite ones can only be told when
            // seen together.
            while (last < outer.size() && outer[last].element == outer[first].element)
                ++last;
            addFacesOfElement(m, first, last, contacts, solids, periodic);
        }
    }
    markBesideEdges();
    // Needs the marks from above, and must come before the closed faces are added: these are never
    // marked, so those of fluids would be dropped, too.
    std::erase_if(faces_, [&](const Face& face) { return !face.isBesideEdge && !domainOf(face).isSolid; });
    count_ = faces_.size();
    addClosedFaces();
}

std::span<const OpenFaces::Face> OpenFaces::of(uint32_t m) const {
    const auto found = std::ranges::equal_range(getAll(), m, {}, &Face::mesh);
    return {found.begin(), found.end()};
}

uint32_t OpenFaces::find(uint32_t m, const OuterFaces::Face& face) const {
    const auto end = faces_.begin() + long(count_);
    const std::pair place(m, uint32_t(outer_[m]->find(face)));
    const auto numberOf = [](const Face& one) { return std::pair(one.mesh, one.number); };
    // Only the open part is searched. Dropping faces has kept their order, so domain and number
    // still ascend.
    const auto found = std::ranges::lower_bound(faces_.begin(), end, place, {}, numberOf);
    return found != end && numberOf(*found) == place ? uint32_t(found - faces_.begin()) : SideCells::none;
}

bool OpenFaces::isClosed(uint32_t m, const OuterFaces::Face& face) const {
    return std::ranges::binary_search(closed_[m], face);
}

std::vector<OuterFaces::Face> OpenFaces::findClosedFaces(uint32_t m) const {
    std::vector<OuterFaces::Face> faces;
    forFaces(*domains_[m].mesh, domains_[m].closed, [&](const DomainGeometry::ElementFace& face, auto&) {
        faces.push_back({elements_[m].numberOf(face.element), face.side});
    });
    const SideCells::Domain& domain = domains_[m];
    for (size_t i = 0; i < outer_[m]->size() && !domain.shape.isPlane(); ++i) // an axis is nothing but a line
        if (const OuterFaces::Face& face = (*outer_[m])[i];
            domain.shape.sizeAt(
                FacePolygon(elements_[m][face.element], face.side, domain.mesh->getVertices()).mean()) == 0)
            faces.push_back(face);
    // isClosed does a binary search, which needs the order. A face may have been found in both
    // ways above, so doubles go.
    std::ranges::sort(faces);
    faces.erase(std::ranges::unique(faces).begin(), faces.end());
    return faces;
}

bool OpenFaces::hasOpposite(const Triplet& area, const std::vector<Triplet>& areas) {
    // About 154 degrees or more between the areas. A face compared with itself has the cosine 1
    // and doesn't count.
    constexpr float opposite = -0.9f; // cosine
    return std::ranges::any_of(areas, [&](const Triplet& other) { return SideCells::cosine(area, other) < opposite; });
}

void OpenFaces::addFacesOfElement(uint32_t m, size_t first, size_t last, const JointFaces& contacts,
                                  const JointFaces& solids, const PeriodicNodes& periodic) {
    const OuterFaces& outer = *outer_[m];
    const Shape element = elements_[m][outer[first].element];
    const TripletYOLVector& vertices = domains_[m].mesh->getVertices();
    const size_t begin = faces_.size();
    for (size_t i = first; i < last; ++i)
        if (contacts.getContacts(m, outer[i].element, outer[i].side).empty() && !isClosed(m, outer[i]) &&
            !periodic.findFace(m, outer[i]))
            faces_.push_back({m, uint32_t(i), element.getAreaVectorForFace(outer[i].side, vertices),
                              Triplet(FacePolygon(element, outer[i].side, vertices).mean())});
    std::vector<Triplet> areas;
    std::transform(faces_.begin() + long(begin), faces_.end(), std::back_inserter(areas),
                   [](const Face& face) { return face.area; });
    // The faces move while they are parted, so each is compared with the copied areas. Of open
    // faces with the areas (0, 0, 1), (0, 0, -1) and (1, 0, 0), the first two go to the end and
    // the third stays.
    const auto opposite = std::stable_partition(faces_.begin() + long(begin), faces_.end(),
                                                [&](const Face& face) { return !hasOpposite(face.area, areas); });
    const SideCells::Domain& domain = domains_[m];
    const auto isFree = [&](const Face& face) {
        return solids.getContacts(m, outer[face.number].element, outer[face.number].side).empty();
    };
    if (domain.isSolid && domain.hasConductivity && !domain.isSlice && opposite != faces_.end()) {
        SideCells::SingleCells& ofSolid = singles_[m];
        // If all of the opposite faces are free of other solids, they go to `ofFins`; if only some
        // are, those go to `ofCoats`. If none is, the free ones among the element's other open
        // faces go to `ofRims` instead, and these stay open faces as well.
        const bool isAnyFree = std::any_of(opposite, faces_.end(), isFree),
                   areAllFree = std::all_of(opposite, faces_.end(), isFree);
        std::vector<uint32_t>& numbers = areAllFree ? ofSolid.ofFins : isAnyFree ? ofSolid.ofCoats : ofSolid.ofRims;
        const auto first = isAnyFree ? opposite : faces_.begin() + long(begin),
                   end = isAnyFree ? faces_.end() : opposite;
        for (const Face& face : std::ranges::subrange(first, end))
            if (isFree(face))
                numbers.push_back(face.number);
    }
    // Opposite faces leave the open ones in every domain, also where none were noted above, as in
    // fluids.
    faces_.erase(opposite, faces_.end());
}

// They follow the open ones.
void OpenFaces::addClosedFaces() {
    for (uint32_t m = 0; m < domains_.size(); ++m)
        for (const OuterFaces::Face& face : closed_[m])
            if (const size_t number = outer_[m]->find(face); number < outer_[m]->size()) {
                // The middle stays at zero: markBesideEdges, which compares middles, has run by
                // now.
                faces_.push_back(
                    {m,
                     uint32_t(number),
                     elements_[m][face.element].getAreaVectorForFace(face.side, domains_[m].mesh->getVertices()),
                     {}});
            }
}

// Whether the wall is round there, but within a cell it is as good as flat.
bool OpenFaces::isRound(Face& face, const Face& next, float bend) const {
    // About 10 degrees; a smaller bend counts as flat.
    constexpr float round = 0.985f;
    if (bend > round)
        return false;
    // Volume over area, worked out when first needed and then kept, since a face is compared at
    // several nodes.
    if (face.height == 0)
        face.height = float(std::abs(cellOf(face).volume(domainOf(face).mesh->getVertices()))) / face.area.length();
    return SideCells::findSag((next.middle - face.middle).length(), bend) < SideCells::flat * face.height;
}

// A few rows beside the edges around which the mesh reaches farther than a plane, and walls so round that their
// faces are bent by much of a cell.
void OpenFaces::markBesideEdges() {
    constexpr int rows = 4;
    const std::vector<SideCells::Corner> corners = findCorners();
    const auto standOut = [&](const SideCells::Corner& one, const SideCells::Corner& other) {
        Face& face = faces_[one.open];
        const Face& beyond = faces_[other.open];
        const float bend = SideCells::cosine(face.area, beyond.area);
        // Beyond an edge, the other face must lie ahead in the direction of this one's area. From
        // the middle (0.5, 0) with the area (0, -1), a face with its middle at (0, -0.5) is ahead
        // with a cosine of 0.71, and this one stands out; one at (0, 0.5) has -0.71, and it
        // doesn't.
        return bend < SideCells::sameSide ? SideCells::cosine(beyond.middle - face.middle, face.area) > 0.1f
                                          : isRound(face, beyond, bend);
    };
    std::vector<char> isMarked(faces_.size());
    for (int row = 0; row < rows; ++row) {
        // Marks set in this row mustn't spread within it, else the order of the nodes would decide
        // how far they reach.
        const std::vector<char> before = isMarked;
        // Nothing stood out in the first row, so there is nothing to spread, and isBesideEdge
        // stays false.
        if (row > 0 && std::ranges::count(before, 0) == std::ssize(before))
            return;
        forNodes(corners, [&](std::span<const SideCells::Corner> around) {
            const auto isBeside = [&](const SideCells::Corner& one) {
                return row == 0
                           ? std::ranges::any_of(around, [&](const SideCells::Corner& o) { return standOut(one, o); })
                           : before[one.open] != 0;
            };
            if (std::ranges::any_of(around, isBeside))
                for (const SideCells::Corner& one : around)
                    isMarked[one.open] = 1;
        });
    }
    for (size_t first = 0, last = 0; first < faces_.size(); first = last) { // an element goes with all of its faces
        bool isAny = false;
        for (; last < faces_.size() && faces_[last].mesh == faces_[first].mesh &&
               placeOf(faces_[last]).element == placeOf(faces_[first]).element;
             ++last)
            isAny |= isMarked[last] != 0;
        for (size_t i = first; i < last; ++i)
            faces_[i].isBesideEdge = isAny;
    }
}

std::vector<SideCells::Corner> OpenFaces::findCorners() const {
    std::vector<SideCells::Corner> corners;
    for (uint32_t i = 0; i < faces_.size(); ++i) {
        const Shape shape = cellOf(faces_[i]);
        for (const LocalNode node : shape.getFace(placeOf(faces_[i]).side))
            corners.push_back({faces_[i].mesh, uint32_t(shape.getVertex(node)), i});
    }
    // forNodes takes runs of equal places, so the corners at one node must lie together.
    tbb::parallel_sort(corners,
                       [](const SideCells::Corner& a, const SideCells::Corner& b) { return a.place() < b.place(); });
    return corners;
}

std::vector<uint32_t> OpenFaces::findFacing() const {
    std::vector<uint32_t> facing(count_, SideCells::none);
    std::vector<std::pair<std::array<double, 3>, uint32_t>> places;
    for (uint32_t i = 0; i < count_; ++i) {
        if (!domainOf(faces_[i]).isSolid)
            continue;
        const DomainGeometry& mesh = *domainOf(faces_[i]).mesh;
        const Shape shape = cellOf(faces_[i]);
        TripletD sum; // exactly the same in any order
        for (const LocalNode node : shape.getFace(placeOf(faces_[i]).side))
            sum += TripletD(mesh.getVertices()[size_t(shape.getVertex(node))]);
        places.push_back({{sum[0], sum[1], sum[2]}, i});
    }
    tbb::parallel_sort(places);
    const auto areEqual = [&](const Triplet& area, const Triplet& other) { // a larger one may have the same middle
        // Areas that face each other cancel out: (0, 0, 2) and (0, 0, -2.01) leave 0.01, which is
        // less than 0.02, while two that point the same way add up.
        return (area + other).length() < 0.01f * area.length();
    };
    // Sorting has brought equal places together, so only neighbours are compared. Each pair is
    // entered both ways.
    for (size_t i = 1; i < places.size(); ++i)
        if (const uint32_t one = places[i - 1].second, other = places[i].second;
            places[i - 1].first == places[i].first && faces_[one].mesh != faces_[other].mesh &&
            areEqual(faces_[one].area, faces_[other].area)) {
            facing[one] = other;
            facing[other] = one;
        }
    return facing;
}

Triplet OpenFaces::findWayTo(const Face& face) const {
    const Shape shape = cellOf(face);
    const TripletYOLVector& vertices = domainOf(face).mesh->getVertices();
    const TripletD origin(vertices[size_t(nodesOf(shape)[0])]);
    // Both ways start at the cell's first node, which cancels out: what is left leads from the
    // centre of the cell to that of the face.
    return Triplet(FacePolygon(shape, placeOf(face).side, vertices).centreOfArea() - origin -
                   wayToCentre(shape, vertices, origin));
}

} // namespace yol
