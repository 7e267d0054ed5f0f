#include "Corvane/src/variables/CellBalances.h"

#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/variables/GradientSums.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

namespace {

constexpr uint32_t none = UINT32_MAX;
constexpr float unknown = std::numeric_limits<float>::quiet_NaN();
constexpr float flat = 0.25f; // the sag of a layer beside its height
constexpr float opposite = -0.9f, sameSide = 0.7f, alike = 0.9f, square = 0.999f; // cosines of directions

float cosine(const Triplet& a, const Triplet& b) {
    const float lengths = a.length() * b.length();
    return lengths > 0 ? a.dot(b) / lengths : 0;
}

// How deep a layer that is bent from one cell to the next lies within its chord there. `bend`: the cosine.
float findSag(float way, float bend) {
    return way * std::acos(std::min(bend, 1.f)) / 8;
}

bool hasOpposite(const Triplet& area, const std::vector<Triplet>& areas) {
    return std::ranges::any_of(areas, [&](const Triplet& other) { return cosine(area, other) < opposite; });
}

TripletYOLVector findMeansOnFaces(const DomainGeometry& mesh, const TripletYOLVector& atNodes) {
    const OuterFaces& faces = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    TripletYOLVector means(faces.size());
    parallelFor(faces.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape element = elements[faces[i].element];
            WeightedSumD sum;
            for (const LocalNode node : element.getFace(faces[i].side))
                if (const Triplet& value = atNodes[size_t(element.getVertex(node))]; !value.isUndefined())
                    sum += {TripletD(value), 1};
            means[i] = sum.mean();
        }
    });
    return means;
}

} // namespace

// Finds the cells from the open faces inwards, row by row.
class CellBalances::Builder {
  public:
    Builder(CellBalances& made, const JointFaces& contacts)
        : made_(made), contacts_(contacts), outer_(made.domains_.size()), closed_(made.domains_.size()),
          meshes_(made.domains_.size()) {}

    void findOpenFaces() {
        for (uint32_t m = 0; m < meshes_.size(); ++m) {
            if (!made_.domains_[m].mesh)
                continue;
            elements_.emplace(m, *made_.domains_[m].mesh);
            const OuterFaces& outer = *(outer_[m] = &OuterFaces::of(*made_.domains_[m].mesh));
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
        for (const Face& face : faces_)
            if (isOpen(face))
                made_.opens_.push_back(
                    {numberOf(face.mesh, elementOf(face)), face.number, none, face.isBesideEdge, face.area, {}});
        made_.atSides_ = made_.cells_.size();
        std::erase_if(faces_, [&](const Face& face) { return !isOpen(face); });
        parallelFor(faces_.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                made_.opens_[i].toFace = findWayTo(faces_[i]);
        });
        findFacing();
        addClosedFaces();
        made_.corners_ = findCorners();
    }

    void findLinks() {
        size_t first = 0;
        for (int row = 0; row < rows; ++row) {
            const size_t last = made_.cells_.size();
            std::vector<std::vector<Neighbour>> found(last - first);
            parallelFor(found.size(), 256, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    found[i] = findNeighbours(first + i);
            });
            for (size_t i = 0; i < found.size(); ++i) {
                made_.cells_[first + i].links = uint32_t(made_.links_.size());
                for (Neighbour& neighbour : found[i]) {
                    neighbour.link.cell = numberOf(neighbour.mesh, neighbour.element);
                    made_.isAslant_ |= cosine(neighbour.link.way, neighbour.link.area) < square;
                    made_.links_.push_back(neighbour.link);
                }
            }
            first = last;
        }
        made_.balanced_ = first;
        made_.cells_.push_back({none, none});
        for (size_t i = first; i < made_.cells_.size(); ++i)
            made_.cells_[i].links = uint32_t(made_.links_.size());
    }

  private:
    static constexpr int rows = 3; // from a side inwards: two that tell how much is made
    static constexpr int rowsBesideEdges = 4;
    struct Surroundings {
        ElementsAround around;
        std::vector<uint32_t> numbers; // of the cells, by element
    };
    struct Neighbour {
        uint32_t mesh, element;
        Link link;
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
    const Domain& domainOf(const Face& face) const { return made_.domains_[face.mesh]; }
    bool isOpen(const Face& face) const { return face.isBesideEdge || made_.domains_[face.mesh].isSolid; }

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
        for (size_t i = 1; i < places.size(); ++i)
            if (const uint32_t one = places[i - 1].second, other = places[i].second;
                places[i - 1].first == places[i].first && faces_[one].mesh != faces_[other].mesh) {
                made_.opens_[one].facing = other;
                made_.opens_[other].facing = one;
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
        const DomainGeometry& mesh = *made_.domains_[m].mesh;
        ScratchList<char> isNear = makeScratchList(mesh.getVertices().size(), char(0));
        for (const Face& face : facesOf(m))
            if (isOpen(face))
                for (const int node : nodesOf(elements_.at(m)[elementOf(face)]))
                    isNear[size_t(node)] = 1;
        for (int row = 1; row < rows; ++row)
            isNear = addNeighbours(mesh, isNear);
        return {ElementsAround(mesh, isNear), std::vector<uint32_t>(mesh.getNumElements(), none)};
    }

    uint32_t numberOf(uint32_t mesh, uint32_t element) {
        uint32_t& number = meshes_[mesh].numbers[element];
        if (number == none) {
            number = uint32_t(made_.cells_.size());
            made_.cells_.push_back({mesh, element});
        }
        return number;
    }

    std::vector<OuterFaces::Face> findClosedFaces(uint32_t m) const {
        std::vector<OuterFaces::Face> faces;
        forFaces(*made_.domains_[m].mesh, made_.domains_[m].closed,
                 [&](const DomainGeometry::ElementFace& face, auto&) {
                     faces.push_back({elements_.at(m).numberOf(face.element), face.side});
                 });
        std::ranges::sort(faces);
        return faces;
    }
    bool isClosed(uint32_t m, const OuterFaces::Face& face) const {
        return std::ranges::binary_search(closed_[m], face);
    }

    void addClosedFaces() {
        for (uint32_t m = 0; m < meshes_.size(); ++m)
            for (const OuterFaces::Face& face : closed_[m])
                if (const size_t number = outer_[m]->find(face); number < outer_[m]->size()) {
                    const Triplet area = elements_.at(m)[face.element].getAreaVectorForFace(
                        face.side, made_.domains_[m].mesh->getVertices());
                    faces_.push_back({m, uint32_t(number), area, {}});
                    made_.closed_.push_back(area);
                }
    }

    void addFacesOfElement(uint32_t m, const OuterFaces& outer, size_t first, size_t last) {
        const Shape element = elements_.at(m)[outer[first].element];
        const TripletYOLVector& vertices = made_.domains_[m].mesh->getVertices();
        const size_t begin = faces_.size();
        for (size_t i = first; i < last; ++i)
            if (contacts_.getContacts(m, outer[i].element, outer[i].side).empty() && !isClosed(m, outer[i]))
                faces_.push_back(
                    {m, uint32_t(i), element.getAreaVectorForFace(outer[i].side, vertices),
                     Triplet(
                         FacePolygon(element.getFace(outer[i].side), element.getVertices(), vertices.data()).mean())});
        std::vector<Triplet> areas;
        std::transform(faces_.begin() + long(begin), faces_.end(), std::back_inserter(areas),
                       [](const Face& face) { return face.area; });
        faces_.erase(std::remove_if(faces_.begin() + long(begin), faces_.end(),
                                    [&](const Face& face) { return hasOpposite(face.area, areas); }),
                     faces_.end());
    }

    // Sets the cell's volume when all of its faces have a neighbour, or lie on the outside.
    std::vector<Neighbour> findNeighbours(size_t number) {
        Cell& cell = made_.cells_[number];
        const DomainGeometry& mesh = *made_.domains_[cell.mesh].mesh;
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
            const auto add = [&](uint32_t otherMesh, uint32_t other, const TripletD& there, double part) {
                const TripletD way = there - centre;
                if (const double inOwn = toFace.dot(area) / way.dot(area); inOwn > 0 && inOwn < 1)
                    found.push_back(
                        {otherMesh, other, {none, Triplet(way), Triplet(area * part), Triplet(toFace), float(inOwn)}});
                else
                    isComplete = false;
            };
            if (const uint32_t other = findBehind(around, element, cell.element, side); other != none) {
                add(cell.mesh, other, wayToCentre(around[other], vertices, origin), 1);
                continue;
            }
            const auto contacts = contacts_.getContacts(cell.mesh, cell.element, side);
            for (const JointFaces::Contact& contact : contacts) {
                isComplete &= contact.moved == 0 && made_.domains_[contact.otherMesh].mesh;
                if (isComplete)
                    add(contact.otherMesh, contact.otherElement,
                        wayToCentre(elements_.at(contact.otherMesh)[contact.otherElement],
                                    made_.domains_[contact.otherMesh].mesh->getVertices(), origin),
                        double(contact.part));
            }
            const OuterFaces& faces = *outer_[cell.mesh];
            if (contacts.empty()) {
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
        isComplete &= outer.size() - size_t(onSlice) == (number < made_.atSides_ ? made_.opensOf(number).size() : 0);
        cell.volume = isComplete ? float(std::abs(element.volume(vertices))) : 0;
        return found;
    }

    static TripletD outwards(const TripletD& area, const TripletD& way) { return area.dot(way) < 0 ? -area : area; }

    // The element on the other side of a face; none on the outside, and where that side is split.
    static uint32_t findBehind(const ElementsAround& around, const Shape& element, uint32_t number, int side) {
        const std::span<const LocalNode> face = element.getFace(side);
        for (const uint32_t other : around.at(element.getVertex(face[0]))) {
            const std::span<const int> nodes = nodesOf(around[other]);
            if (other != number && std::ranges::all_of(face, [&](LocalNode node) {
                    return std::ranges::find(nodes, element.getVertex(node)) != nodes.end();
                }))
                return other;
        }
        return none;
    }

    // Calls visit(corners) for those at each node.
    static void forNodes(const std::vector<Corner>& corners, auto visit) {
        for (size_t first = 0, last = 0; first < corners.size(); first = last) {
            while (last < corners.size() && corners[last].place() == corners[first].place())
                ++last;
            visit(std::span(corners).subspan(first, last - first));
        }
    }

    CellBalances& made_;
    const JointFaces& contacts_;
    std::vector<const OuterFaces*> outer_;
    std::vector<std::vector<OuterFaces::Face>> closed_; // ascending
    std::map<uint32_t, NumberedElements> elements_;
    std::vector<Face> faces_; // in the order of their domains and elements
    std::vector<Surroundings> meshes_;
};

CellBalances::CellBalances(const std::vector<Domain>& domains, const JointFaces& contacts) : domains_(domains) {
    Builder builder(*this, contacts);
    builder.findOpenFaces();
    builder.findLinks();
    findTellers();
    findBent();
}

std::span<const CellBalances::Open> CellBalances::opensOf(size_t cell) const {
    const auto found = std::ranges::equal_range(opens_, uint32_t(cell), {}, &Open::cell);
    return {found.begin(), found.end()};
}

bool CellBalances::isComparable(const Open& open, const std::vector<Field>& fields) const {
    const auto isKnownIn = [&](const Open& one) { return fields[cells_[one.cell].mesh].conductivityIn != nullptr; };
    return open.facing != none && isKnownIn(open) && isKnownIn(opens_[open.facing]);
}

const CellBalances::Link* CellBalances::findNext(const Link& link) const {
    const Link* best = nullptr;
    float straightest = alike;
    for (const Link& next : linksOf(link.cell))
        if (const float straight = cosine(link.way, next.way); straight > straightest) {
            straightest = straight;
            best = &next;
        }
    return best;
}

CellBalances::Inside CellBalances::readInside(const std::vector<Field>& fields) const {
    const size_t count = cells_.size() - 1;
    std::vector<NumberedElements> elements(domains_.size());
    for (size_t m = 0; m < domains_.size(); ++m)
        if (domains_[m].mesh)
            elements[m] = NumberedElements(*domains_[m].mesh);
    Inside inside{std::vector<float>(count), std::vector<float>(count), std::vector<Triplet>(count)};
    parallelFor(count, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Cell& cell = cells_[i];
            const Field& field = fields[cell.mesh];
            const Shape element = elements[cell.mesh][cell.element];
            const float value = field.valueIn(element),
                        conductivity = field.conductivityIn ? field.conductivityIn(element) : 1;
            inside.values[i] = isDefined(value) ? value : unknown;
            inside.conductivities[i] = isDefined(conductivity) && conductivity > 0 ? conductivity : unknown;
            WeightedSumD slope;
            for (const int node : nodesOf(element))
                if (const Triplet& atNode = (*field.slopes)[size_t(node)]; !atNode.isUndefined())
                    slope += {TripletD(atNode), 1};
            if (slope.weight > 0)
                inside.slopes[i] = Triplet(slope.mean());
        }
    });
    return inside;
}

// The slopes in both cells lead from their middles to right before and behind one point of the face.
CellBalances::Flow CellBalances::findFlow(const Inside& inside, size_t cell, const Link& link) {
    const double size = double(link.area.length());
    const TripletD normal = TripletD(link.area) / size, way(link.way), toFace(findWayToFace(inside, link));
    const double own = toFace.dot(normal), beyond = way.dot(normal) - own;
    const double change = TripletD(inside.slopes[cell]).dot(toFace - normal * own),
                 changeBeyond = TripletD(inside.slopes[link.cell]).dot(toFace - way + normal * beyond);
    const double resistance = own / double(inside.conductivities[cell]),
                 conductance = size / (resistance + beyond / double(inside.conductivities[link.cell]));
    const double heat =
        conductance * (double(inside.values[link.cell]) + changeBeyond - double(inside.values[cell]) - change);
    return {float(heat), float(change + heat * resistance / size)};
}

// What heat comes into each cell from others.
std::vector<CellBalances::Gain> CellBalances::findGains(const Inside& inside) const {
    std::vector<Gain> gains(balanced_);
    parallelFor(gains.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            double net = isKnown(i) ? 0 : double(unknown);
            for (const Link& link : linksOf(i)) {
                const Flow flow = findFlow(inside, i, link);
                net += double(flow.heat);
                gains[i].all += std::abs(flow.heat);
            }
            gains[i].net = float(net);
        }
    });
    return gains;
}

// The slopes in the cells from the values on their faces: at an inner edge those at its nodes tell little of them.
// `slopes`: outwards, at the open faces.
void CellBalances::fitInside(Inside& inside, const std::vector<float>& slopes) const {
    constexpr double step = 0.5; // the whole one would swing to and fro in corners
    std::vector<Triplet> found(balanced_);
    parallelFor(balanced_, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const TripletD slope(found[i] = inside.slopes[i]);
            if (!isKnown(i) || cells_[i].sag > flat)
                continue;
            LinearFit fit;
            const auto add = [&](const Triplet& toFace, float change) {
                const TripletD way(toFace);
                fit.add(way / way.length(), (double(change) - way.dot(slope)) / way.length());
            };
            for (const Link& link : linksOf(i))
                add(findWayToFace(inside, link), findFlow(inside, i, link).toFace);
            for (const Open& open : i < atSides_ ? opensOf(i) : std::span<const Open>()) {
                const Triplet normal = open.area / open.area.length(), across = normal * open.toFace.dot(normal);
                add(open.toFace, slopes[size_t(&open - opens_.data())] * across.dot(normal) +
                                     inside.slopes[i].dot(open.toFace - across));
            }
            fit.hold(1e-6); // where a slice has no faces
            if (TripletD change; fit.solve(change, 0) && !std::isnan(change.dot(change)))
                found[i] = Triplet(slope + change * step);
        }
    });
    std::ranges::copy(found, inside.slopes.begin());
}

// Where a layer is bent by much of its height within a cell, heat that flows aslant can't be told from the values in
// the cells, nor in the thinnest tetrahedra.
void CellBalances::findBent() {
    const auto findWidest = [&](size_t cell) {
        Triplet widest;
        for (const Link& link : linksOf(cell))
            if (link.area.length() > widest.length())
                widest = link.area;
        for (const Open& open : cell < atSides_ ? opensOf(cell) : std::span<const Open>())
            if (open.area.length() > widest.length())
                widest = open.area;
        return widest;
    };
    const auto isAslant = [](const Link& link) { return cosine(link.way, link.area) < square; };
    parallelFor(balanced_, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (std::ranges::none_of(linksOf(i), isAslant))
                continue;
            const Triplet widest = findWidest(i);
            const float height = cells_[i].volume / widest.length();
            for (const Link& link : linksOf(i)) {
                constexpr float thin = 0.25f;
                const float way = link.way.length();
                if (link.cell < balanced_ && height < thin * way)
                    cells_[i].sag =
                        std::max(cells_[i].sag, findSag(way, std::abs(cosine(widest, findWidest(link.cell)))) / height);
                if (cells_[i].isTetrahedron && height < thin * way / 2.5f)
                    cells_[i].sag = 10;
            }
        }
    });
}

// The outward normals of a cell.
std::vector<Triplet> CellBalances::findNormals(size_t cell) const {
    std::vector<Triplet> normals;
    for (const Link& link : linksOf(cell))
        normals.push_back(link.area / link.area.length());
    for (const Open& open : cell < atSides_ ? opensOf(cell) : std::span<const Open>())
        normals.push_back(open.area / open.area.length());
    return normals;
}

// What a mesh gets wrong of the balances it does again in cells of the same shape that stand alike: of two prisms in a
// block one gains what the other lacks.
void CellBalances::findTellers() {
    std::vector<std::vector<Teller>> found(atSides_);
    parallelFor(atSides_, 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const std::vector<Triplet> own = findNormals(i);
            const auto mayTell = [&](uint32_t cell) {
                return cell < balanced_ && cell != i && cells_[cell].mesh == cells_[i].mesh &&
                       cells_[cell].isSlice == cells_[i].isSlice;
            };
            const auto standsAlike = [&](uint32_t cell) {
                const std::vector<Triplet> normals = findNormals(cell);
                return std::ranges::all_of(own, [&](const Triplet& normal) {
                    return std::ranges::any_of(normals, [&](const Triplet& o) { return o.dot(normal) > alike; });
                });
            };
            for (const Link& link : linksOf(i)) {
                if (!mayTell(link.cell))
                    continue;
                if (standsAlike(link.cell)) {
                    const Link* next = findNext(link);
                    if (next && mayTell(next->cell))
                        found[i].push_back({link.cell, next->cell, link.way.length() / next->way.length()});
                    else
                        found[i].push_back({link.cell, link.cell, 0});
                    continue;
                }
                for (const Link& beyond : linksOf(link.cell))
                    if (mayTell(beyond.cell) && standsAlike(beyond.cell))
                        found[i].push_back({beyond.cell, beyond.cell, 0});
            }
            for (const Link& link : found[i].empty() ? linksOf(i) : std::span<const Link>())
                if (mayTell(link.cell)) {
                    found[i].push_back({link.cell, link.cell, 0});
                    for (const Link& beyond : linksOf(link.cell))
                        if (mayTell(beyond.cell))
                            found[i].push_back({beyond.cell, beyond.cell, 0});
                }
        }
    });
    for (const std::vector<Teller>& ofCell : found) {
        firstTellers_.push_back(tellers_.size());
        tellers_.insert(tellers_.end(), ofCell.begin(), ofCell.end());
    }
    firstTellers_.push_back(tellers_.size());
}

// `made`: the heat per volume, unknown in the cells with open faces.
void CellBalances::goOnInside(std::vector<float>& made) const {
    constexpr int steps = 3; // to corners
    for (int step = 0; step < steps; ++step) {
        std::vector<float> found(atSides_, unknown);
        parallelFor(atSides_, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                if (!std::isnan(made[i]))
                    continue;
                float sum = 0, count = 0;
                for (size_t t = firstTellers_[i]; t < firstTellers_[i + 1]; ++t) {
                    const auto& [cell, before, ratio] = tellers_[t];
                    if (std::isnan(made[cell]))
                        continue;
                    sum += made[cell] + (std::isnan(made[before]) ? 0 : (made[cell] - made[before]) * ratio);
                    ++count;
                }
                if (count > 0)
                    found[i] = sum / count;
            }
        });
        for (size_t i = 0; i < atSides_; ++i)
            if (!std::isnan(found[i]))
                made[i] = found[i];
    }
}

// Shares out what leaves a cell among its open faces, by their areas: each has its part of what they are off by, but
// for those of which the solid beyond tells it.
void CellBalances::share(double out, std::span<const Open> opens, std::span<float> flows, const auto& isTold) {
    double left = out, all = 0, area = 0;
    for (size_t i = 0; i < opens.size(); ++i) {
        const double own = double(opens[i].area.length());
        left -= double(flows[i]) * own;
        if (!isTold(opens[i])) {
            area += own;
            all += std::abs(double(flows[i])) * own;
        }
    }
    for (size_t i = 0; i < opens.size(); ++i)
        if (!isTold(opens[i]))
            flows[i] += float(all > 0 ? left / all * std::abs(double(flows[i])) : left / area);
}

// Gives what flows out through each open face, by its area, from that of the whole cell. In an edge it is what goes
// into the solid beyond, or goes on from the cells beside it on each side. `expected`: where these don't tell it.
std::vector<float> CellBalances::divide(const std::vector<float>& out, const std::vector<float>& expected,
                                        const std::vector<Field>& fields) const {
    constexpr int steps = 4;
    std::vector<float> flows(opens_.size(), unknown);
    const auto flowOnSideOf = [&](const Open& open, size_t cell) {
        for (const Open& other : cell < atSides_ ? opensOf(cell) : std::span<const Open>())
            if (cosine(other.area, open.area) > alike)
                return flows[size_t(&other - opens_.data())];
        return unknown;
    };
    const auto isTold = [&](const Open& open) { return isComparable(open, fields) && !std::isnan(flows[open.facing]); };
    const auto findBeside = [&](const Open& open) {
        if (isTold(open))
            return -flows[open.facing];
        constexpr float most = 0.5f; // that it changes by to the next cell: more is the end of a hot spot
        float sum = 0, count = 0;
        for (const Link& link : linksOf(open.cell)) {
            const float flow = flowOnSideOf(open, link.cell);
            if (std::isnan(flow))
                continue;
            const Link* next = findNext(link);
            const float change = next ? flow - flowOnSideOf(open, next->cell) : unknown;
            sum += flow;
            if (std::abs(change) < most * std::abs(flow))
                sum += change * link.way.length() / next->way.length();
            ++count;
        }
        return count > 0 ? sum / count : unknown;
    };
    for (int step = 1; step <= steps; ++step) {
        std::vector<float> found = flows;
        parallelFor(atSides_, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const std::span<const Open> opens = opensOf(i);
                const size_t first = size_t(opens.data() - opens_.data());
                const std::span<float> own(found.data() + first, opens.size());
                if (!std::isnan(own[0]) || std::isnan(out[i]))
                    continue;
                if (opens.size() == 1) {
                    own[0] = out[i] / opens[0].area.length();
                    continue;
                }
                std::ranges::transform(opens, own.begin(), findBeside);
                const auto isMissing = [](float flow) { return std::isnan(flow); };
                if (step < steps &&
                    std::ranges::any_of(own, isMissing)) { // the cells beside it may know more next time
                    std::ranges::fill(own, unknown);
                    continue;
                }
                for (size_t k = 0; k < own.size(); ++k)
                    own[k] = isMissing(own[k]) ? expected[first + k] : own[k];
                share(double(out[i]), opens, own, isTold);
            }
        });
        flows = std::move(found);
    }
    return flows;
}

// What the slopes at the nodes tell.
std::vector<float> CellBalances::findExpected(const std::vector<Field>& fields,
                                              const std::vector<float>& conductivities) const {
    std::vector<WeightedSumD> slopes(opens_.size());
    for (const Corner& corner : corners_)
        if (const Triplet& slope = (*fields[corner.mesh].slopes)[corner.node];
            corner.open < opens_.size() && !slope.isUndefined())
            slopes[corner.open] += {TripletD(slope), 1};
    std::vector<float> flows(opens_.size());
    for (size_t i = 0; i < flows.size(); ++i)
        if (slopes[i].weight > 0)
            flows[i] = -conductivities[opens_[i].cell] * slopes[i].mean().dot(opens_[i].area) / opens_[i].area.length();
    return flows;
}

// Whether a field of which no conductivity is known is that of heat that flows through the cells, more or less.
std::vector<char> CellBalances::findBalanced(const std::vector<Gain>& gains) const {
    constexpr double small = 0.03; // beside all that flows
    std::vector<Gain> sums(domains_.size());
    for (size_t i = atSides_; i < balanced_; ++i)
        if (isKnown(i)) {
            Gain& sum = sums[cells_[i].mesh];
            sum.net += std::abs(gains[i].net);
            sum.all += gains[i].all;
        }
    std::vector<char> areBalanced;
    for (const auto& [net, all] : sums)
        areBalanced.push_back(net < small * all);
    return areBalanced;
}

// A layer of two cells doesn't tell how much is made in it, but as much heat comes out of it as goes into the solid
// that it touches. Returns whether there was anything to learn.
bool CellBalances::learnFromFacing(const std::vector<float>& flows, const std::vector<Gain>& gains,
                                   const std::vector<Field>& fields, std::vector<float>& made) const {
    bool isAny = false;
    for (size_t i = 0; i < opens_.size(); ++i) {
        const auto& [cell, face, facing, isBesideEdge, area, toFace] = opens_[i];
        if (!isComparable(opens_[i], fields) || !std::isnan(made[cell]) || opensOf(cell).size() > 1 || !isKnown(cell) ||
            std::isnan(flows[facing]))
            continue;
        made[cell] = (-flows[facing] * area.length() - gains[cell].net) / cells_[cell].volume;
        isAny = true;
    }
    return isAny;
}

// Where about as much is made in each cell of a solid, it's the same in all: small differences are those of the mesh.
// Where the conductivity isn't known, they may come from it. Returns how large they are in each domain, beside all that
// flows.
std::vector<double> CellBalances::takeEven(const std::vector<Field>& fields, const std::vector<Gain>& gains,
                                           std::vector<float>& made) const {
    constexpr double small = 0.005;
    std::vector<std::vector<float>> inside(domains_.size());
    for (size_t i = atSides_; i < balanced_; ++i)
        if (!std::isnan(made[i]) && domains_[cells_[i].mesh].isSolid)
            inside[cells_[i].mesh].push_back(made[i]);
    std::vector<float> usual;
    for (std::vector<float>& ofDomain : inside) {
        const auto middle = ofDomain.begin() + std::ssize(ofDomain) / 2;
        std::ranges::nth_element(ofDomain, middle);
        usual.push_back(ofDomain.empty() ? unknown : *middle);
    }
    std::vector<double> all(domains_.size()), different(domains_.size());
    for (size_t i = atSides_; i < balanced_; ++i)
        if (const uint32_t m = cells_[i].mesh; !std::isnan(made[i]) && !inside[m].empty()) {
            all[m] += double(gains[i].all);
            different[m] += double(std::abs(made[i] - usual[m]) * cells_[i].volume);
        }
    for (size_t m = 0; m < domains_.size(); ++m)
        different[m] = all[m] > 0 ? different[m] / all[m] : 0;
    for (size_t i = 0; i < atSides_; ++i)
        if (const uint32_t m = cells_[i].mesh; different[m] < small && fields[m].conductivityIn)
            made[i] = usual[m];
    return different;
}

std::vector<float> CellBalances::findSlopes(const std::vector<Field>& fields) const {
    Inside inside = readInside(fields);
    const std::vector<float> expected = findExpected(fields, inside.conductivities);
    Told told = findSlopes(fields, inside, expected);
    if (!isAslant_)
        return told.slopes;
    constexpr int passes = 5;
    const auto settle = [&] {
        for (int pass = 0; pass < passes; ++pass) {
            fitInside(inside, told.slopes);
            Told next = findSlopes(fields, inside, expected);
            for (size_t i = 0; i < next.slopes.size(); ++i)
                if (!std::isnan(told.slopes[i]))
                    next.slopes[i] = (told.slopes[i] + next.slopes[i]) / 2;
            told = std::move(next);
        }
        return told;
    };
    Told best = settle();
    inside.isToMiddle = true;
    const Told other = settle();
    for (size_t i = 0; i < opens_.size(); ++i)
        if (const uint32_t m = cells_[opens_[i].cell].mesh; other.unevenness[m] < best.unevenness[m])
            best.slopes[i] = other.slopes[i];
    return best.slopes;
}

CellBalances::Told CellBalances::findSlopes(const std::vector<Field>& fields, const Inside& inside,
                                            const std::vector<float>& expected) const {
    const std::vector<Gain> gains = findGains(inside);
    const std::vector<char> areBalanced = findBalanced(gains);
    const auto isTold = [&](size_t cell) {
        const uint32_t m = cells_[cell].mesh;
        return cells_[cell].sag < 2 &&
               (opensOf(cell)[0].isBesideEdge || (domains_[m].isSolid && (fields[m].conductivityIn || areBalanced[m])));
    };
    std::vector<float> made(balanced_);
    for (size_t i = 0; i < balanced_; ++i)
        made[i] = i < atSides_ ? unknown : -gains[i].net / cells_[i].volume;
    Told told{{}, takeEven(fields, gains, made)};
    goOnInside(made);
    const auto findFlows = [&](float otherwise) { // made where nothing tells it
        std::vector<float> out(atSides_, unknown);
        for (size_t i = 0; i < atSides_; ++i)
            if (isTold(i))
                out[i] = gains[i].net + (std::isnan(made[i]) ? otherwise : made[i]) * cells_[i].volume;
        return divide(out, expected, fields);
    };
    const auto isOpenQuestion = [&](const Open& open) {
        return isComparable(open, fields) && std::isnan(made[open.cell]);
    };
    while (std::ranges::any_of(opens_, isOpenQuestion) && learnFromFacing(findFlows(unknown), gains, fields, made))
        goOnInside(made);
    told.slopes = findFlows(0);
    for (size_t i = 0; i < opens_.size(); ++i)
        told.slopes[i] /= -inside.conductivities[opens_[i].cell];
    return told;
}

std::vector<TripletYOLVector> CellBalances::extend(const std::vector<Field>& fields) const {
    const std::vector<float> slopes = findSlopes(fields);
    correctNodes(fields, slopes);

    std::vector<TripletYOLVector> onFaces(domains_.size());
    for (size_t i = 0; i < opens_.size(); ++i) {
        if (std::isnan(slopes[i]))
            continue;
        const uint32_t m = cells_[opens_[i].cell].mesh;
        if (onFaces[m].empty())
            onFaces[m] = findMeansOnFaces(*domains_[m].mesh, *fields[m].slopes);
        Triplet& slope = onFaces[m][opens_[i].face];
        const Triplet normal = opens_[i].area / opens_[i].area.length();
        if (!slope.isUndefined())
            slope += normal * (slopes[i] - slope.dot(normal));
    }
    return onFaces;
}

// A node in an edge has the slopes across all of its sides.
void CellBalances::correctNodes(const std::vector<Field>& fields, const std::vector<float>& slopes) const {
    struct Side {
        TripletD area;
        double slope = 0, weight = 0;
    };
    std::vector<size_t> starts;
    for (size_t i = 0; i < corners_.size(); ++i)
        if (i == 0 || corners_[i].place() != corners_[i - 1].place())
            starts.push_back(i);
    starts.push_back(corners_.size());
    parallelFor(starts.size() - 1, 1 << 10, [&](size_t begin, size_t end) {
        std::vector<Side> sides;
        for (size_t n = begin; n < end; ++n) {
            Triplet& slope = (*fields[corners_[starts[n]].mesh].slopes)[corners_[starts[n]].node];
            sides.clear();
            for (size_t i = starts[n]; i < starts[n + 1]; ++i) {
                const size_t open = corners_[i].open;
                const bool isClosed = open >= opens_.size();
                const float across = isClosed ? 0 : slopes[open];
                if (std::isnan(across))
                    continue;
                const Triplet& area = isClosed ? closed_[open - opens_.size()] : opens_[open].area;
                auto side = std::ranges::find_if(
                    sides, [&](const Side& one) { return cosine(Triplet(one.area), area) > sameSide; });
                if (side == sides.end())
                    side = sides.insert(side, Side());
                const double weight = double(area.length());
                side->area += TripletD(area);
                side->slope += double(across) * weight;
                side->weight += weight;
            }
            if (sides.empty() || slope.isUndefined())
                continue;
            LinearFit fit;
            for (const Side& side : sides) {
                const TripletD normal = side.area / side.area.length();
                fit.add(normal, side.slope / side.weight - normal.dot(TripletD(slope)));
            }
            fit.hold(1e-6); // they say nothing of how it runs along them
            if (TripletD change; fit.solve(change, 0))
                slope = Triplet(TripletD(slope) + change);
        }
    });
}

} // namespace yol
