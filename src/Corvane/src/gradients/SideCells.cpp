#include "Corvane/src/gradients/SideCells.h"

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/forFaces.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>

namespace yol {

namespace {

constexpr float flat = 0.25f;                      // the sag of a layer beside its height
constexpr float opposite = -0.9f, square = 0.999f; // cosines of directions

bool runsAslant(const SideCells::Link& link) {
    return SideCells::cosine(link.way, link.area) < square;
}

// How deep a layer that is bent from one cell to the next lies within its chord there. `bend`: the cosine.
float findSag(float way, float bend) {
    return way * std::acos(std::min(bend, 1.f)) / 8;
}

// Puts lists one after the other; the last of `firsts` is the end of all.
template <class T>
void line(const std::vector<std::vector<T>>& lists, std::vector<T>& all, std::vector<size_t>& firsts) {
    for (const std::vector<T>& list : lists) {
        firsts.push_back(all.size());
        all.insert(all.end(), list.begin(), list.end());
    }
    firsts.push_back(all.size());
}

bool hasOpposite(const Triplet& area, const std::vector<Triplet>& areas) {
    return std::ranges::any_of(areas, [&](const Triplet& other) { return SideCells::cosine(area, other) < opposite; });
}

} // namespace

// Finds the cells from the open faces inwards, row by row.
class SideCells::Builder {
  public:
    Builder(SideCells& made, const JointFaces& contacts, const JointFaces& solids)
        : made_(made), contacts_(contacts), solids_(solids), outer_(made.domains.size()), closed_(made.domains.size()),
          meshes_(made.domains.size()) {}

    void findOpenFaces() {
        for (uint32_t m = 0; m < meshes_.size(); ++m) {
            if (!made_.domains[m].mesh)
                continue;
            elements_.emplace(m, *made_.domains[m].mesh);
            const OuterFaces& outer = *(outer_[m] = &OuterFaces::of(*made_.domains[m].mesh));
            closed_[m] = findClosedFaces(m);
            for (size_t first = 0, last = 0; first < outer.size(); first = last) {
                while (last < outer.size() && outer[last].element == outer[first].element)
                    ++last;
                addFacesOfElement(m, outer, first, last);
            }
        }
        markBesideEdges();
        for (uint32_t m = 0; m < meshes_.size(); ++m)
            if (std::ranges::any_of(facesOf(m), [&](const Face& face) { return isOpen(face); }))
                meshes_[m] = findSurroundings(m);
        std::vector<std::vector<int>> faceSets;
        for (uint32_t m = 0; m < meshes_.size(); ++m)
            faceSets.push_back(meshes_[m].numbers.empty() ? std::vector<int>()
                                                          : outer_[m]->findFaceSets(*made_.domains[m].mesh));
        for (const Face& face : faces_)
            if (isOpen(face))
                made_.opens.push_back({numberOf(face.mesh, elementOf(face)),
                                       face.number,
                                       none,
                                       faceSets[face.mesh][face.number],
                                       face.isBesideEdge,
                                       face.area,
                                       {}});
        made_.atSides = made_.cells.size();
        for (uint32_t i = 0; i < made_.opens.size(); ++i)
            if (made_.opens[i].cell == made_.firstOpens.size())
                made_.firstOpens.push_back(i);
        made_.firstOpens.push_back(uint32_t(made_.opens.size()));
        std::erase_if(faces_, [&](const Face& face) { return !isOpen(face); });
        parallelFor(faces_.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                made_.opens[i].toMiddle = findWayTo(faces_[i]);
        });
        findFacing();
        addClosedFaces();
        made_.corners = findCorners();
    }

    void findLinks() {
        size_t first = 0;
        for (int row = 0; row < rowsOfSplit; ++row) {
            const size_t last = made_.cells.size();
            std::vector<std::vector<Neighbour>> found(last - first);
            parallelFor(found.size(), 256, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    if (row < rows || isSplitInSolid(made_.cells[first + i]))
                        found[i] = findNeighbours(first + i);
            });
            for (size_t i = 0; i < found.size(); ++i) {
                made_.cells[first + i].links = uint32_t(made_.links.size());
                for (Neighbour& neighbour : found[i]) {
                    neighbour.link.cell = numberOf(neighbour.mesh, neighbour.element);
                    made_.isAslant |= runsAslant(neighbour.link);
                    made_.links.push_back(neighbour.link);
                }
            }
            first = last;
        }
        made_.balanced = first;
        findLinksIntoSolids();
        made_.cells.push_back({none, none});
        for (size_t i = first; i < made_.cells.size(); ++i)
            made_.cells[i].links = uint32_t(made_.links.size());
    }

    // Calls visit(corners) for those at each node.
    static void forNodes(const std::vector<Corner>& corners, auto visit) {
        for (size_t first = 0, last = 0; first < corners.size(); first = last) {
            while (last < corners.size() && corners[last].place() == corners[first].place())
                ++last;
            visit(std::span(corners).subspan(first, last - first));
        }
    }

  private:
    static constexpr int rows = 3;        // from a side inwards: two that tell how much is made
    static constexpr int rowsOfSplit = 9; // in solids: of prisms and tetrahedra several reach as far
    static constexpr int rowsBesideEdges = 4;
    struct Surroundings {
        ElementsAround around;
        std::vector<uint32_t> numbers; // of the cells, by element
    };
    struct Neighbour {
        uint32_t mesh, element;
        Link link;
    };
    struct JointPlace { // the same from both sides; coats and cells may differ from one side of a body to the next
        std::array<std::pair<uint32_t, int>, 2> sides; // meshes and their face sets
        size_t axis;                                   // that the faces look along
        auto operator<=>(const JointPlace&) const = default;
    };

    struct Face {
        uint32_t mesh, number; // among the outer faces
        Triplet area, middle;
        float height = 0; // of the cell behind it, once that is needed
        bool isBesideEdge = false;
    };

    uint32_t elementOf(const Face& face) const { return (*outer_[face.mesh])[face.number].element; }
    std::span<const Face> facesOf(uint32_t m) const {
        const auto found = std::ranges::equal_range(faces_, m, {}, &Face::mesh);
        return {found.begin(), found.end()};
    }
    Triplet findWayTo(const Face& face) const { // from the middle of its cell
        const auto [element, side] = (*outer_[face.mesh])[face.number];
        const Shape shape = elements_.at(face.mesh)[element];
        const TripletYOLVector& vertices = domainOf(face).mesh->getVertices();
        const TripletD origin(vertices[size_t(nodesOf(shape)[0])]);
        return Triplet(FacePolygon(shape.getFace(side), shape.getVertices(), vertices.data()).centreOfArea() - origin -
                       wayToCentre(shape, vertices, origin));
    }
    const Domain& domainOf(const Face& face) const { return made_.domains[face.mesh]; }
    bool isOpen(const Face& face) const { return face.isBesideEdge || made_.domains[face.mesh].isSolid; }

    std::vector<Corner> findCorners() const {
        std::vector<Corner> corners;
        for (uint32_t i = 0; i < faces_.size(); ++i) {
            const auto [element, side] = (*outer_[faces_[i].mesh])[faces_[i].number];
            const Shape shape = elements_.at(faces_[i].mesh)[element];
            for (const LocalNode node : shape.getFace(side))
                corners.push_back({faces_[i].mesh, uint32_t(shape.getVertex(node)), i});
        }
        tbb::parallel_sort(corners, [](const Corner& a, const Corner& b) { return a.place() < b.place(); });
        return corners;
    }

    // Pairs of open faces of two solids in one place, whether or not the results join them.
    void findFacing() {
        std::vector<std::pair<std::array<double, 3>, uint32_t>> places;
        for (uint32_t i = 0; i < faces_.size(); ++i) {
            if (!domainOf(faces_[i]).isSolid)
                continue;
            const DomainGeometry& mesh = *domainOf(faces_[i]).mesh;
            const auto [element, side] = (*outer_[faces_[i].mesh])[faces_[i].number];
            const Shape shape = elements_.at(faces_[i].mesh)[element];
            TripletD sum; // exactly the same in any order
            for (const LocalNode node : shape.getFace(side))
                sum += TripletD(mesh.getVertices()[size_t(shape.getVertex(node))]);
            places.push_back({{sum[0], sum[1], sum[2]}, i});
        }
        tbb::parallel_sort(places);
        const auto areEqual = [&](const Triplet& area, const Triplet& other) { // a larger one may have the same middle
            return (area + other).length() < 0.01f * area.length();
        };
        for (size_t i = 1; i < places.size(); ++i)
            if (const uint32_t one = places[i - 1].second, other = places[i].second;
                places[i - 1].first == places[i].first && faces_[one].mesh != faces_[other].mesh &&
                areEqual(faces_[one].area, faces_[other].area)) {
                made_.opens[one].facing = other;
                made_.opens[other].facing = one;
            }
    }

    // Whether the wall is round there, but within a cell it is as good as flat.
    bool isRound(Face& face, const Face& next, float bend) const {
        constexpr float round = 0.985f;
        if (bend > round)
            return false;
        if (face.height == 0) {
            const Shape element = elements_.at(face.mesh)[elementOf(face)];
            face.height = float(std::abs(element.volume(domainOf(face).mesh->getVertices()))) / face.area.length();
        }
        return findSag((next.middle - face.middle).length(), bend) < flat * face.height;
    }

    // A few rows beside the edges around which the mesh reaches farther than a plane, and walls so round that their
    // faces are bent by much of a cell.
    void markBesideEdges() {
        const std::vector<Corner> corners = findCorners();
        const auto standOut = [&](const Corner& one, const Corner& other) {
            Face& face = faces_[one.open];
            const Face& beyond = faces_[other.open];
            const float bend = cosine(face.area, beyond.area);
            return bend < sameSide ? cosine(beyond.middle - face.middle, face.area) > 0.1f
                                   : isRound(face, beyond, bend);
        };
        std::vector<char> isMarked(faces_.size());
        for (int row = 0; row < rowsBesideEdges; ++row) {
            const std::vector<char> before = isMarked;
            if (row > 0 && std::ranges::count(before, 0) == std::ssize(before))
                return;
            forNodes(corners, [&](std::span<const Corner> around) {
                const auto isBeside = [&](const Corner& one) {
                    return row == 0 ? std::ranges::any_of(around, [&](const Corner& o) { return standOut(one, o); })
                                    : before[one.open] != 0;
                };
                if (std::ranges::any_of(around, isBeside))
                    for (const Corner& one : around)
                        isMarked[one.open] = 1;
            });
        }
        for (size_t first = 0, last = 0; first < faces_.size(); first = last) { // an element goes with all of its faces
            bool isAny = false;
            for (; last < faces_.size() && faces_[last].mesh == faces_[first].mesh &&
                   elementOf(faces_[last]) == elementOf(faces_[first]);
                 ++last)
                isAny |= isMarked[last] != 0;
            for (size_t i = first; i < last; ++i)
                faces_[i].isBesideEdge = isAny;
        }
    }

    Surroundings findSurroundings(uint32_t m) const {
        const DomainGeometry& mesh = *made_.domains[m].mesh;
        ScratchList<char> isNear = makeScratchList(mesh.getVertices().size(), char(0));
        for (const Face& face : facesOf(m))
            if (isOpen(face))
                for (const int node : nodesOf(elements_.at(m)[elementOf(face)]))
                    isNear[size_t(node)] = 1;
        for (int row = 1; row < rowsOfSplit; ++row)
            isNear = addNeighbours(mesh, isNear);
        return {ElementsAround(mesh, isNear), std::vector<uint32_t>(mesh.getNumElements(), none)};
    }

    uint32_t numberOf(uint32_t mesh, uint32_t element) {
        if (meshes_[mesh].numbers.empty()) // none of its own faces is open
            meshes_[mesh] = {ElementsAround(*made_.domains[mesh].mesh,
                                            std::vector<char>(made_.domains[mesh].mesh->getVertices().size())),
                             std::vector<uint32_t>(made_.domains[mesh].mesh->getNumElements(), none)};
        uint32_t& number = meshes_[mesh].numbers[element];
        if (number == none) {
            number = uint32_t(made_.cells.size());
            made_.cells.push_back({mesh, element});
        }
        return number;
    }

    std::vector<OuterFaces::Face> findClosedFaces(uint32_t m) const {
        std::vector<OuterFaces::Face> faces;
        forFaces(*made_.domains[m].mesh, made_.domains[m].closed, [&](const DomainGeometry::ElementFace& face, auto&) {
            faces.push_back({elements_.at(m).numberOf(face.element), face.side});
        });
        std::ranges::sort(faces);
        return faces;
    }
    bool isClosed(uint32_t m, const OuterFaces::Face& face) const {
        return std::ranges::binary_search(closed_[m], face);
    }

    // They follow the open ones.
    void addClosedFaces() {
        for (uint32_t m = 0; m < meshes_.size(); ++m)
            for (const OuterFaces::Face& face : closed_[m])
                if (const size_t number = outer_[m]->find(face); number < outer_[m]->size()) {
                    const Triplet area = elements_.at(m)[face.element].getAreaVectorForFace(
                        face.side, made_.domains[m].mesh->getVertices());
                    faces_.push_back({m, uint32_t(number), area, {}});
                    made_.closed.push_back(area);
                }
    }

    void addFacesOfElement(uint32_t m, const OuterFaces& outer, size_t first, size_t last) {
        const Shape element = elements_.at(m)[outer[first].element];
        const TripletYOLVector& vertices = made_.domains[m].mesh->getVertices();
        const size_t begin = faces_.size();
        for (size_t i = first; i < last; ++i)
            if (contacts_.getContacts(m, outer[i].element, outer[i].side).empty() && !isClosed(m, outer[i]) &&
                !made_.periodic->findFace(m, outer[i]))
                faces_.push_back(
                    {m, uint32_t(i), element.getAreaVectorForFace(outer[i].side, vertices),
                     Triplet(
                         FacePolygon(element.getFace(outer[i].side), element.getVertices(), vertices.data()).mean())});
        std::vector<Triplet> areas;
        std::transform(faces_.begin() + long(begin), faces_.end(), std::back_inserter(areas),
                       [](const Face& face) { return face.area; });
        const auto opposite = std::stable_partition(faces_.begin() + long(begin), faces_.end(),
                                                    [&](const Face& face) { return !hasOpposite(face.area, areas); });
        const SideCells::Domain& domain = made_.domains[m];
        const auto isFree = [&](const Face& face) {
            return solids_.getContacts(m, outer[face.number].element, outer[face.number].side).empty();
        };
        if (domain.isSolid && domain.hasConductivity && !domain.isSlice && std::all_of(opposite, faces_.end(), isFree))
            std::transform(opposite, faces_.end(), std::back_inserter(made_.opposite[m]),
                           [](const Face& face) { return face.number; });
        faces_.erase(opposite, faces_.end());
    }

    bool isSplitInSolid(const Cell& cell) const {
        return made_.domains[cell.mesh].isSolid &&
               elements_.at(cell.mesh)[cell.element].getType() != ShapeType::Hexahedron;
    }

    // Sets the cell's volume when all of its faces have a neighbour, or lie on the outside.
    std::vector<Neighbour> findNeighbours(size_t number) {
        Cell& cell = made_.cells[number];
        const DomainGeometry& mesh = *made_.domains[cell.mesh].mesh;
        const ElementsAround& around = meshes_[cell.mesh].around;
        const Shape element = elements_.at(cell.mesh)[cell.element];
        const TripletYOLVector& vertices = mesh.getVertices();
        const TripletD origin(vertices[size_t(nodesOf(element)[0])]);
        const TripletD centre = wayToCentre(element, vertices, origin);
        std::vector<Neighbour> found;
        std::vector<Triplet> outer;
        bool isComplete = true;
        for (int side = 0; side < element.getNumFaces(); ++side) {
            const FacePolygon face(element.getFace(side), element.getVertices(), vertices.data());
            const TripletD toFace = face.centreOfArea() - origin - centre, area = outwards(face.areaVector(), toFace);
            const auto add = [&](uint32_t otherMesh, uint32_t other, const TripletD& there, double part,
                                 uint32_t turn = Turns::none) {
                if (Link link = makeLink(there - centre, toFace, area, part); link.isThrough()) {
                    link.turn = turn;
                    found.push_back({otherMesh, other, link});
                } else
                    isComplete = false;
            };
            if (const EndOfRow other = findBeyond({element, cell.element, side}, around); other.element) {
                add(cell.mesh, other.number, wayToCentre(other.element, vertices, origin), 1);
                continue;
            }
            const auto contacts = contacts_.getContacts(cell.mesh, cell.element, side);
            for (const JointFaces::Contact& contact : contacts) {
                isComplete &= contact.moved == 0 && made_.domains[contact.otherMesh].mesh;
                if (isComplete)
                    add(contact.otherMesh, contact.otherElement,
                        wayToCentre(elements_.at(contact.otherMesh)[contact.otherElement],
                                    made_.domains[contact.otherMesh].mesh->getVertices(), origin),
                        double(contact.part));
            }
            const OuterFaces& faces = *outer_[cell.mesh];
            if (!contacts.empty())
                continue;
            if (const PeriodicNodes::Face* periodic = made_.periodic->findFace(cell.mesh, {cell.element, side})) {
                isComplete &= made_.domains[periodic->otherMesh].mesh != nullptr;
                if (isComplete)
                    add(periodic->otherMesh, periodic->other.element, centre + toFace + findWayBehind(*periodic), 1,
                        periodic->turn);
            } else {
                isComplete &= faces.find({cell.element, side}) < faces.size();
                if (isClosed(cell.mesh, {cell.element, side}))
                    add(cell.mesh, cell.element, centre + area * (2 * toFace.dot(area) / area.dot(area)), 1);
                else
                    outer.push_back(Triplet(area));
            }
        }
        const auto onSlice =
            std::ranges::count_if(outer, [&](const Triplet& area) { return hasOpposite(area, outer); });
        cell.isSlice = onSlice > 0;
        cell.isTetrahedron = element.getType() == ShapeType::Tetrahedron;
        cell.isSplit = element.getType() != ShapeType::Hexahedron;
        isComplete &= outer.size() - size_t(onSlice) == (number < made_.atSides ? made_.opensOf(number).size() : 0);
        cell.volume = isComplete ? float(std::abs(element.volume(vertices))) : 0;
        return found;
    }

    // From the middle of a periodic side to that of the cell behind it.
    TripletD findWayBehind(const PeriodicNodes::Face& side) const {
        const Shape element = elements_.at(side.otherMesh)[side.other.element];
        const TripletYOLVector& vertices = made_.domains[side.otherMesh].mesh->getVertices();
        const FacePolygon face(element.getFace(side.other.side), element.getVertices(), vertices.data());
        return made_.periodic->getTurns()[side.turn].direction(wayToCentre(element, vertices, face.centreOfArea()));
    }

    static Link makeLink(const TripletD& way, const TripletD& toFace, const TripletD& area, double part) {
        return {none, Triplet(way), Triplet(area * part), Triplet(toFace), float(toFace.dot(area) / way.dot(area))};
    }

    void findLinksIntoSolids() {
        std::vector<std::vector<Neighbour>> found(made_.opens.size());
        parallelFor(found.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                found[i] = findSolidsBehind(i);
                if (!found[i].empty())
                    made_.opens[i].beyond = findNextOpen(i);
            }
        });
        std::map<JointPlace, uint32_t> joints;
        for (size_t i = 0; i < found.size(); ++i) {
            Open& open = made_.opens[i];
            open.intoSolids = uint32_t(made_.intoSolids.size());
            if (found[i].empty())
                continue;
            open.joint = joints.try_emplace(findPlace(i, found[i][0].mesh), uint32_t(joints.size())).first->second;
            made_.areMatched.resize(joints.size());
            made_.areMatched[open.joint] |= open.facing != none;
            for (Neighbour& neighbour : found[i]) {
                neighbour.link.cell = numberOf(neighbour.mesh, neighbour.element);
                made_.intoSolids.push_back(neighbour.link);
            }
        }
    }

    JointPlace findPlace(size_t number, uint32_t meshBeyond) const {
        const Open& open = made_.opens[number];
        const bool isMatching = open.facing != none;
        JointPlace place{{std::pair(faces_[number].mesh, isMatching ? open.faceSet : 0),
                          std::pair(meshBeyond, isMatching ? made_.opens[open.facing].faceSet : 0)},
                         findMainAxis(open.area)};
        std::ranges::sort(place.sides);
        return place;
    }
    static size_t findMainAxis(const Triplet& way) {
        const std::array lengths = {std::abs(way[0]), std::abs(way[1]), std::abs(way[2])};
        return size_t(std::ranges::max_element(lengths) - lengths.begin());
    }

    std::span<const JointFaces::Contact> contactsWithSolids(size_t open) const {
        const auto [element, side] = (*outer_[faces_[open].mesh])[faces_[open].number];
        return solids_.getContacts(faces_[open].mesh, element, side);
    }

    // The next open face behind a joint whose faces match. Layers of a single cell have none: there it is that of the
    // solid behind them.
    uint32_t findNextOpen(size_t number) const {
        if (const uint32_t facing = made_.opens[number].facing; facing != none)
            return facing;
        uint32_t m = faces_[number].mesh;
        OuterFaces::Face face = (*outer_[m])[faces_[number].number];
        while (const JointFaces::Contact* contact = findEqual(m, face)) {
            m = contact->otherMesh;
            face = {contact->otherElement, contact->otherSide};
            if (!made_.domains[m].hasConductivity)
                return none;
            if (const uint32_t open = findOpen(m, face); open != none)
                return open;
            face.side = findOppositeSide({elements_.at(m)[face.element], face.element, face.side});
            if (face.side < 0)
                return none;
        }
        return none;
    }
    // The face of another solid in the same place; null where that is larger or smaller.
    const JointFaces::Contact* findEqual(uint32_t m, const OuterFaces::Face& face) const {
        constexpr float whole = 0.99f;
        const auto contacts = solids_.getContacts(m, face.element, face.side);
        if (contacts.size() != 1 || contacts[0].part < whole || contacts[0].moved != 0)
            return nullptr;
        const JointFaces::Contact& contact = contacts[0];
        const auto back = solids_.getContacts(contact.otherMesh, contact.otherElement, contact.otherSide);
        return back.size() == 1 && back[0].part >= whole ? &contact : nullptr;
    }
    uint32_t findOpen(uint32_t m, const OuterFaces::Face& face) const {
        const auto end = faces_.begin() + std::ssize(made_.opens); // closed ones follow
        const std::pair place(m, uint32_t(outer_[m]->find(face)));
        const auto placeOf = [](const Face& one) { return std::pair(one.mesh, one.number); };
        const auto found = std::ranges::lower_bound(faces_.begin(), end, place, {}, placeOf);
        return found != end && placeOf(*found) == place ? uint32_t(found - faces_.begin()) : none;
    }

    // Unless these cover a part of the face only, or one of the conductivities isn't known.
    std::vector<Neighbour> findSolidsBehind(size_t number) const {
        const Open& open = made_.opens[number];
        const Face& face = faces_[number];
        if (!domainOf(face).hasConductivity)
            return {};
        const TripletYOLVector& vertices = domainOf(face).mesh->getVertices();
        const Shape element = elements_.at(face.mesh)[elementOf(face)];
        const TripletD origin(vertices[size_t(nodesOf(element)[0])]), centre = wayToCentre(element, vertices, origin);
        std::vector<Neighbour> found;
        float covered = 0;
        const auto add = [&](uint32_t otherMesh, uint32_t other, float part) {
            const Domain& beyond = made_.domains[otherMesh];
            if (!beyond.hasConductivity)
                return;
            const TripletD there = wayToCentre(elements_.at(otherMesh)[other], beyond.mesh->getVertices(), origin);
            const Link link = makeLink(there - centre, TripletD(open.toMiddle), TripletD(open.area), double(part));
            if (!link.isThrough())
                return;
            found.push_back({otherMesh, other, link});
            covered += part;
        };
        for (const JointFaces::Contact& contact : contactsWithSolids(number))
            if (contact.moved == 0)
                add(contact.otherMesh, contact.otherElement, contact.part);
        if (found.empty() && open.facing != none)
            add(faces_[open.facing].mesh, elementOf(faces_[open.facing]), 1);
        return covered > 0.99f ? found : std::vector<Neighbour>();
    }

    static TripletD outwards(const TripletD& area, const TripletD& way) { return area.dot(way) < 0 ? -area : area; }

    SideCells& made_;
    const JointFaces &contacts_, &solids_;
    std::vector<const OuterFaces*> outer_;
    std::vector<std::vector<OuterFaces::Face>> closed_; // ascending
    std::map<uint32_t, NumberedElements> elements_;
    std::vector<Face> faces_; // in the order of their domains and elements; closed ones follow
    std::vector<Surroundings> meshes_;
};

SideCells::SideCells(const std::vector<Domain>& domains, const JointFaces& contacts, const JointFaces& solids,
                     std::shared_ptr<const PeriodicNodes> periodic)
    : periodic(std::move(periodic)), domains(domains), opposite(domains.size()) {
    Builder builder(*this, contacts, solids);
    builder.findOpenFaces();
    builder.findLinks();
    findTellers();
    findBesides();
    findRows();
    findBent();
}

float SideCells::cosine(const Triplet& a, const Triplet& b) {
    const float lengths = a.length() * b.length();
    return lengths > 0 ? a.dot(b) / lengths : 0;
}

const SideCells::Link* SideCells::findNext(const Link& link) const {
    const Link* best = nullptr;
    float straightest = alike;
    const Triplet way = turnInto(link, link.way);
    for (const Link& next : linksOf(link.cell))
        if (const float straight = cosine(way, next.way); straight > straightest) {
            straightest = straight;
            best = &next;
        }
    return best;
}

std::vector<Triplet> SideCells::findNormals(size_t cell) const {
    std::vector<Triplet> normals;
    for (const Link& link : linksOf(cell))
        normals.push_back(link.area);
    for (const Open& open : opensOf(cell))
        normals.push_back(open.area);
    return normals;
}

// In layers that are bent within a cell, by much of its height, and in flat prisms and tetrahedra.
// This counts in fluids, and in solids whose conductivity isn't known.
void SideCells::findBent() {
    const auto findWidest = [&](size_t cell) {
        Triplet widest;
        for (const Triplet& normal : findNormals(cell))
            if (normal.length() > widest.length())
                widest = normal;
        return widest;
    };
    parallelFor(balanced, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (std::ranges::none_of(linksOf(i), runsAslant))
                continue;
            constexpr float thin = 0.25f, thinnest = 0.1f;
            Cell& cell = cells[i];
            const Triplet widest = findWidest(i);
            const float height = cell.volume / widest.length();
            for (const Link& link : linksOf(i)) {
                const float way = link.way.length();
                const float sag = link.cell < balanced && height < thin * way
                                      ? findSag(way, std::abs(cosine(turnInto(link, widest), findWidest(link.cell))))
                                      : 0;
                cell.isBent |=
                    sag > flat * height || link.isGrazing() || (cell.isTetrahedron && height < thinnest * way);
            }
        }
    });

    // From one long or flat tetrahedron to the next heat flows aslant by far: where many are, none of them balances.
    constexpr double longest = 5.6, considerable = 0.2; // the first: of the largest face, beside the volume
    std::vector<size_t> all(domains.size()), areLong(domains.size());
    for (size_t i = 0; i < balanced; ++i)
        if (cells[i].isTetrahedron && isKnown(i)) {
            ++all[cells[i].mesh];
            areLong[cells[i].mesh] += std::pow(findWidest(i).length(), 1.5) > longest * double(cells[i].volume);
        }
    for (size_t i = 0; i < balanced; ++i)
        if (const uint32_t mesh = cells[i].mesh;
            cells[i].isTetrahedron && double(areLong[mesh]) > considerable * double(all[mesh]))
            cells[i].isBent = true;
}

// Whether a cell has a face in each of these directions.
bool SideCells::standsAlike(size_t cell, const std::vector<Triplet>& normals) const {
    const std::vector<Triplet> own = findNormals(cell);
    return std::ranges::all_of(normals, [&](const Triplet& normal) {
        return std::ranges::any_of(own, [&](const Triplet& one) { return cosine(one, normal) > alike; });
    });
}

// What a mesh gets wrong of the balances it does again in cells of the same shape that stand alike: of two prisms in a
// block one gains what the other lacks. Where there are none, many cells get it right together.
// A block that is too thin to have cells inside learns it from the next ones of its material.
std::vector<SideCells::Teller> SideCells::findTellersOf(size_t cell, bool isThin) const {
    std::vector<Teller> found, others;
    const std::vector<Triplet> own = findNormals(cell);
    const auto turnAllInto = [&](const Link& link, std::vector<Triplet> normals) {
        for (Triplet& normal : normals)
            normal = turnInto(link, normal);
        return normals;
    };
    const auto mayTell = [&](uint32_t other) {
        return other < balanced && other != cell && (isThin || cells[other].mesh == cells[cell].mesh) &&
               cells[other].isSlice == cells[cell].isSlice;
    };
    for (const Link& link : linksOf(cell)) {
        if (!mayTell(link.cell))
            continue;
        const std::vector<Triplet> normals = turnAllInto(link, own);
        const bool areWhole = !cells[cell].isSplit && !cells[link.cell].isSplit;
        if (areWhole || standsAlike(link.cell, normals)) {
            const Link* next = findNext(link);
            found.push_back(next && mayTell(next->cell)
                                ? Teller{link.cell, next->cell, link.way.length() / next->way.length()}
                                : Teller{link.cell, link.cell, 0});
            continue;
        }
        others.push_back({link.cell, link.cell, 0});
        for (const Link& beyond : linksOf(link.cell))
            if (mayTell(beyond.cell))
                (standsAlike(beyond.cell, turnAllInto(beyond, normals)) ? found : others)
                    .push_back({beyond.cell, beyond.cell, 0});
    }
    return found.empty() ? others : found;
}

void SideCells::findBesides() {
    std::vector<std::pair<uint32_t, uint32_t>> found;
    const auto isInEdge = [&](const Open& open) { return cells[open.cell].isSplit && opensOf(open.cell).size() > 1; };
    const auto isBeside = [&](const Corner& one, const Corner& other) {
        return other.open < opens.size() && other.open != one.open &&
               opens[other.open].faceSet == opens[one.open].faceSet &&
               cosine(opens[other.open].area, opens[one.open].area) > alike;
    };
    Builder::forNodes(corners, [&](std::span<const Corner> around) {
        for (const Corner& one : around)
            if (one.open < opens.size() && isInEdge(opens[one.open]))
                for (const Corner& other : around)
                    if (isBeside(one, other))
                        found.emplace_back(one.open, other.open);
    });
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    for (const auto& [open, beside] : found) {
        firstBesides.resize(open + 1, besides.size());
        besides.push_back(beside);
    }
    firstBesides.resize(opens.size() + 1, besides.size());
}

// The face of another cell on the same side. `area`: that of the open one, as it would be there.
uint32_t SideCells::findBeside(const Open& open, uint32_t cell, const Triplet& area) const {
    for (const Open& other : opensOf(cell))
        if (other.faceSet == open.faceSet && cosine(other.area, area) > alike)
            return uint32_t(&other - opens.data());
    return none;
}

std::vector<SideCells::Row> SideCells::findRowsFrom(const Open& open) const {
    std::vector<Row> found;
    for (const Link& link : linksOf(open.cell)) {
        const Triplet area = turnInto(link, open.area);
        const uint32_t first = findBeside(open, link.cell, area);
        if (first == none)
            continue;
        const Link* next = findNext(link);
        found.push_back({first, next ? findBeside(open, next->cell, turnInto(*next, area)) : none, link.way.length(),
                         next ? next->way.length() : 0});
    }
    return found;
}

void SideCells::findRows() {
    for (uint32_t i = 0; i < atSides; ++i)
        if (opensOf(i).size() > 1)
            inEdges.push_back(i);
    std::vector<std::vector<Row>> found(opens.size());
    parallelFor(inEdges.size(), 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (const Open& open : opensOf(inEdges[i]))
                if (besidesOf(open).empty())
                    found[size_t(&open - opens.data())] = findRowsFrom(open);
    });
    line(found, rows, firstRows);
}

void SideCells::findTellers() {
    std::vector<char> areThin(domains.size());
    for (size_t i = 0; i < balanced; ++i) // those at sides come first
        areThin[cells[i].mesh] = i < atSides;
    std::vector<std::vector<Teller>> found(atSides);
    parallelFor(atSides, 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            found[i] = findTellersOf(i, areThin[cells[i].mesh]);
    });
    line(found, tellers, firstTellers);
    if (std::ranges::count(areThin, 1) > 0)
        findBodies();
}

void SideCells::findBodies() {
    std::set<std::pair<uint32_t, uint32_t>> touching;
    for (size_t i = 0; i < balanced; ++i)
        for (const Link& link : linksOf(i))
            if (cells[link.cell].mesh != cells[i].mesh)
                touching.emplace(cells[i].mesh, cells[link.cell].mesh);
    bodies.resize(domains.size());
    std::iota(bodies.begin(), bodies.end(), 0);
    for (const auto& [one, other] : touching)
        std::ranges::replace(bodies, uint32_t(bodies[one]), uint32_t(bodies[other]));
}

} // namespace yol
