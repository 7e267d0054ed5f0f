#include "Corvane/src/sides/MeetingShapes.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/PeriodicNodes.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/enumerable_thread_specific.h>

#include <bit>

namespace yol {

namespace {

// Hexahedra stand in rows, and along a round wall these bend. A field that keeps to the wall does so, too: it has the
// mean of both sides at the vertex, by the edges that lead there, though the middles of all elements lie below it.
class BentRows {
  public:
    // An element, seen from the vertex: the middle of its corners, the directions of its edges there together, and the
    // inverse of the box that these span.
    void add(const Triplet& middle, const Triplet& directions, float share) {
        weight_ += share;
        first_ += middle * share;
        directions_ += directions;
    }
    void operator+=(const BentRows& o) {
        weight_ += o.weight_;
        first_ += o.first_;
        directions_ += o.directions_;
    }
    BentRows turn(const Turn& by) const {
        BentRows turned = *this;
        turned.first_ = by.value(first_);
        turned.directions_ = by.value(directions_);
        return turned;
    }
    // Not where a row has a corner, as on the diagonals of a square that has become a disc.
    bool areKnown() const {
        constexpr float sharp = 0.6f; // as around a circle of ten elements
        constexpr float atEdge = 4;   // elements
        return weight_ > 0 && directions_.length() < sharp * atEdge;
    }
    TripletD findMiddle() const { return TripletD(first_) * (1 / double(weight_)); } // of all elements

  private:
    float weight_ = 0;
    Triplet first_, directions_;
};

// Where the elements around a vertex lie, seen from there.
struct Surroundings {
    float weight = 0;
    Triplet first;                                             // weights times offsets
    Triplet squares, products;                                 // and times offsets again: xx, yy, zz; yz, zx, xy
    float least = std::numeric_limits<float>::max(), most = 0; // of the weights
    uint32_t shapes = 0;                                       // one bit for each
    BentRows rows;                                             // of hexahedra

    void add(const Triplet& offset, float share, ShapeType shape) {
        const Triplet part = offset * share;
        least = std::min(least, share);
        most = std::max(most, share);
        weight += share;
        first += part;
        squares += Triplet(part[0] * offset[0], part[1] * offset[1], part[2] * offset[2]);
        products += Triplet(part[1] * offset[2], part[2] * offset[0], part[0] * offset[1]);
        shapes |= uint32_t{1} << int(shape);
    }
    void operator+=(const Surroundings& o) {
        weight += o.weight;
        first += o.first;
        squares += o.squares;
        products += o.products;
        shapes |= o.shapes;
        least = std::min(least, o.least);
        most = std::max(most, o.most);
        rows += o.rows;
    }

    Surroundings turn(const Turn& by) const {
        const TripletD s(squares), p(products);
        const std::array<TripletD, 3> half = {by.direction({s[0], p[2], p[1]}), by.direction({p[2], s[1], p[0]}),
                                              by.direction({p[1], p[0], s[2]})}; // columns
        std::array<TripletD, 3> whole;
        for (size_t row = 0; row < 3; ++row)
            whole[row] = by.direction({half[0][row], half[1][row], half[2][row]});
        Surroundings turned = *this;
        turned.first = by.value(first);
        turned.squares = Triplet(TripletD(whole[0][0], whole[1][1], whole[2][2]));
        turned.products = Triplet(TripletD(whole[1][2], whole[2][0], whole[0][1]));
        turned.rows = rows.turn(by);
        return turned;
    }

    double sumSquares() const { return double(squares[0]) + squares[1] + squares[2]; }
    bool haveSeveralShapes() const { return std::popcount(shapes) > 1; }
    bool areInRows() const { return shapes == uint32_t{1} << int(ShapeType::Hexahedron) && rows.areKnown(); }
    // Polyhedra allow for cells beside such of twice their length.
    bool haveSeveralSizes() const {
        constexpr float many = 3.5f;
        return (shapes >> int(ShapeType::Polyhedron) & 1) != 0 && most > many * least;
    }
};

// What the faces of a border have at a vertex, as sums.
struct Side {
    Triplet normal;
    Triplet inwards; // from the middles of the faces to those of the elements behind them, times their weights

    void operator+=(const Side& o) {
        normal += o.normal;
        inwards += o.inwards;
    }
    Side turn(const Turn& by) const { return {by.value(normal), by.value(inwards)}; }
};

// The sides at a vertex by their directions out of the mesh: one within a side, two at an edge.
class Border {
  public:
    void add(const Side& side) {
        constexpr float bent = 0.5f; // as a curved side may be between two faces
        for (size_t i = 0; i < count_; ++i) {
            const Triplet& own = sides_[i].normal;
            if (const float both = own.dot(side.normal);
                both > 0 && both * both > bent * bent * own.dot(own) * side.normal.dot(side.normal)) {
                sides_[i] += side;
                return;
            }
        }
        if (count_ < sides_.size())
            sides_[count_++] = side;
    }
    // How far the long sides of a face lead its middle away, times the weight of the element behind it.
    void addBend(const Triplet& bend) { bend_ += bend; }
    void operator+=(const Border& o) {
        bend_ += o.bend_;
        for (size_t i = 0; i < o.count_; ++i)
            add(o.sides_[i]);
    }
    Border turn(const Turn& by) const {
        Border turned = *this;
        for (size_t i = 0; i < count_; ++i)
            turned.sides_[i] = sides_[i].turn(by);
        turned.bend_ = by.value(bend_);
        return turned;
    }
    // At right angles to each other, of length 1.
    std::vector<TripletD> getDirections() const {
        constexpr double least = 0.1;
        std::vector<TripletD> directions;
        for (size_t i = 0; i < count_; ++i) {
            if (hasOpposite(i))
                continue;
            TripletD rest(sides_[i].normal);
            rest *= 1 / rest.length();
            for (const TripletD& other : directions)
                rest -= other * other.dot(rest);
            if (const double length = rest.length(); length > least)
                directions.push_back(rest * (1 / length));
        }
        return directions;
    }
    // How much the elements lie on one side across thin layers, but for what comes from the way of these: they may be
    // bent along the border, or slanted where they end at it. Without a border nothing else is known.
    double findLean(const Surroundings& around, const Balance& balance, const TripletD& across) const {
        TripletD first(around.first);
        size_t count = 0;
        for (size_t i = 0; i < count_; ++i) {
            if (hasOpposite(i))
                continue;
            ++count;
            const TripletD inwards(sides_[i].inwards), normal(sides_[i].normal);
            const double depth = inwards.dot(normal) / normal.length();
            if (Balance::isThin(balance.getSquare(across) * around.weight, depth * depth))
                first -= inwards;
        }
        if (count == 1)
            first -= TripletD(bend_);
        return count == 0 ? 0 : first.dot(across);
    }

  private:
    // The mesh goes on there: two triangles may lie on a quadrilateral, which have their nodes in common.
    bool hasOpposite(size_t number) const {
        constexpr float opposite = 0.9f;
        const Triplet& own = sides_[number].normal;
        return std::any_of(sides_.begin(), sides_.begin() + count_, [&](const Side& side) {
            const float both = own.dot(side.normal);
            return both < 0 && both * both > opposite * opposite * own.dot(own) * side.normal.dot(side.normal);
        });
    }

    std::array<Side, 4> sides_;
    Triplet bend_;
    size_t count_ = 0;
};

// Of the few vertices that have one.
class Borders {
  public:
    Borders(size_t vertexCount, size_t faceCount) : numbers_(vertexCount) { borders_.reserve(faceCount); }
    Border& at(int vertex) {
        uint32_t& number = numbers_[size_t(vertex)];
        if (number == 0) {
            borders_.emplace_back();
            number = uint32_t(borders_.size());
        }
        return borders_[number - 1];
    }
    const Border* find(int vertex) const {
        const uint32_t number = numbers_[size_t(vertex)];
        return number == 0 ? nullptr : &borders_[number - 1];
    }

  private:
    std::vector<uint32_t> numbers_; // from 1
    std::vector<Border> borders_;
};

// What the sums tell of a vertex.
struct Result {
    Triplet slope;
    bool isSure = true;              // false: the elements have to be looked at one by one
    std::vector<TripletD> leftOut{}; // directions along which nothing is to be balanced
};

// Across a border, where all elements lie on one side, nothing can balance them. Nor is it done across thin layers:
// along a curved wall the middles of all elements may lie below a vertex, though as many are nearer to the wall as are
// farther away, and what changes across the layers has its value there without that. Elements that are short along a
// wall and wide across the flow look like such layers, too: beside a border they are balanced as far as it isn't the
// way of layers that leads their middles to one side. Within rows of hexahedra all of that is known.
Result findSlope(const Surroundings& around, const Border& border) {
    constexpr double balanced = 1e-8; // but for rounding
    std::vector<TripletD> leftOut = border.getDirections();
    const bool areInRows = leftOut.empty() && around.areInRows();
    const TripletD first =
        TripletD(around.first) - (areInRows ? around.rows.findMiddle() * double(around.weight) : TripletD());
    if (first.dot(first) < balanced / 10 * around.weight * around.sumSquares())
        return {};
    Balance balance(first, TripletD(around.squares), TripletD(around.products));
    for (const TripletD& direction : leftOut)
        balance.leaveOut(direction);
    const auto leaveOut = [&](const TripletD& direction) {
        balance.leaveOut(direction);
        leftOut.push_back(direction);
    };
    if (around.haveSeveralShapes() || around.haveSeveralSizes()) {
        constexpr double oneSided = 0.5;
        if (const std::optional<TripletD> across = balance.findThinOne();
            across && around.haveSeveralShapes() && balance.findLean(*across) > oneSided * around.weight)
            leaveOut(*across);
        const std::optional<TripletD> slope = leftOut.size() < 3 ? balance.solve() : std::nullopt;
        if (!slope || slope->dot(first) < balanced * around.weight)
            return {};
        return {{}, false, std::move(leftOut)};
    }
    if (balance.isInLine())
        return {};
    for (Balance others = balance; !areInRows;) {
        const std::optional<TripletD> across = others.findThinOne();
        if (!across)
            break;
        others.leaveOut(*across);
        if (const double lean = border.findLean(around, balance, *across); lean != 0)
            balance.setFirst(*across, lean);
        else
            leaveOut(*across);
    }
    while (leftOut.size() < 3) {
        constexpr double oneSided = 0.85; // a large cell may face four small ones
        const std::optional<TripletD> slope = balance.solve();
        if (!slope)
            return {};
        const double part = balance.findChange(*slope) / around.weight;
        if (part < oneSided)
            return {part > balanced ? Triplet(*slope) : Triplet()};
        leaveOut(*slope * (1 / slope->length()));
    }
    return {};
}

// How far the long sides of a face lead its middle away from a corner; 0 where it has none there.
TripletD findBend(const FacePolygon& face, size_t corner) {
    const size_t size = face.size();
    const double area = face.areaVector().length() * (size == 3 ? 2 : 1); // length times height
    TripletD bend;
    for (const size_t next : {(corner + 1) % size, (corner + size - 1) % size}) {
        const TripletD way = face[next] - face[corner];
        if (const double square = way.dot(way); Balance::isThin(area * area, square * square))
            bend += way * (size == 3 ? 1. / 3 : 0.5);
    }
    return bend;
}

// Where the mesh goes on in another, or in a copy of itself, there is none.
Borders findBorders(const DomainGeometry& mesh, const std::vector<int>& joints, const auto& isPeriodic) {
    const TripletYOLVector &vertices = mesh.getVertices(), &centres = mesh.getElementCenters();
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const NumberedElements numbered(mesh);
    std::vector<bool> isJoint(joints.empty() ? 0 : vertices.size());
    for (const int node : joints)
        isJoint[size_t(node)] = true;
    const std::vector<DomainGeometry::ElementFace>& faces = mesh.getOuterSides();
    struct OuterFace {
        Side side;           // without a normal for none
        float longShare = 0; // of the element in its weights, when the face has long sides
    };
    std::vector<OuterFace> outer(faces.size());
    parallelFor(faces.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape& element = faces[i].element;
            const std::span<const LocalNode> face = element.getFace(faces[i].side);
            const auto isAtJoint = [&](LocalNode node) { return isJoint[size_t(element.getVertex(node))]; };
            if ((!joints.empty() && std::ranges::all_of(face, isAtJoint)) || isPeriodic(element, face))
                continue;
            const FacePolygon polygon(face, element.getVertices(), vertices.data());
            outer[i].side.normal = Triplet(polygon.normal().value_or(TripletD()));
            const uint32_t number = numbered.numberOf(element);
            if (!(volumes[number] > 0) || centres[number].isUndefined())
                continue;
            const double share = 1 / double(volumes[number]);
            outer[i].side.inwards = Triplet((TripletD(centres[number]) - polygon.centreOfArea()) * share);
            if (findBend(polygon, 0) != TripletD() || findBend(polygon, 2) != TripletD()) // all sides
                outer[i].longShare = float(share);
        }
    });
    Borders borders(vertices.size(), faces.size());
    for (size_t i = 0; i < faces.size(); ++i) {
        const auto& [side, longShare] = outer[i];
        if (side.normal == Triplet())
            continue;
        const Shape& element = faces[i].element;
        const std::span<const LocalNode> face = element.getFace(faces[i].side);
        for (const LocalNode node : face)
            borders.at(element.getVertex(node)).add(side);
        if (longShare == 0)
            continue;
        const FacePolygon polygon(face, element.getVertices(), vertices.data());
        for (size_t corner = 0; corner < face.size(); ++corner)
            borders.at(element.getVertex(face[corner])).addBend(Triplet(findBend(polygon, corner) * longShare));
    }
    return borders;
}

// What the meshes know of nodes where they go on, and those nodes, ascending.
template <class Sum>
using Sums = std::vector<std::vector<Sum>>;
using Nodes = std::vector<std::vector<int>>;

// Gives the nodes in one place what lies around them on all sides.
template <class Sum>
void addUp(const SharedNodes& shared, const PeriodicNodes& periodic, const Nodes& nodes, Sums<Sum>& sums) {
    const auto at = [&](auto& list, const SharedNodes::Place& place) -> auto& {
        const std::vector<int>& own = nodes[place.mesh];
        return list[place.mesh][size_t(std::ranges::lower_bound(own, int(place.vertex)) - own.begin())];
    };
    const Sums<Sum> before = periodic.size() > 0 ? sums : Sums<Sum>();
    parallelFor(periodic.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (const auto& [node, turn] : periodic.getCopies(i))
                at(sums, periodic[i]) += at(before, node).turn(periodic.getTurns()[turn]);
    });
    parallelFor(shared.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t group = begin; group < end; ++group) {
            Sum sum{};
            for (const SharedNodes::Place& place : shared[group])
                sum += at(sums, place);
            for (const SharedNodes::Place& place : shared[group])
                at(sums, place) = sum;
        }
    });
}

Nodes findNodes(size_t meshCount, const SharedNodes& shared, const PeriodicNodes& periodic) {
    Nodes nodes(meshCount);
    for (size_t i = 0; i < periodic.size(); ++i)
        nodes[periodic[i].mesh].push_back(int(periodic[i].vertex));
    for (size_t i = 0; i < meshCount; ++i) {
        std::vector<int> all;
        std::ranges::set_union(nodes[i], shared.getVertices(i), std::back_inserter(all));
        nodes[i] = std::move(all);
    }
    return nodes;
}

// Those whose elements have to be looked at one by one.
struct OpenVertex {
    int vertex;
    std::vector<TripletD> leftOut;
};

Triplet findSlope(const Surroundings& around, const Border* border, int vertex, std::vector<OpenVertex>& open) {
    if (around.weight == 0)
        return {};
    static const Border none;
    Result result = findSlope(around, border ? *border : none);
    if (!result.isSure)
        open.push_back({vertex, std::move(result.leftOut)});
    return result.slope;
}

void addRows(std::span<const int> hexahedron, const TripletYOLVector& vertices, VertexSums<Surroundings>& sums) {
    struct Corner {
        Triplet place, directions; // of the edges
        float share = 1;
    };
    std::array<Corner, 8> corners;
    Triplet middle;
    for (size_t i = 0; i < corners.size(); ++i) {
        corners[i].place = vertices[size_t(hexahedron[i])] - vertices[size_t(hexahedron[0])];
        middle += corners[i].place * 0.125f;
    }
    for (const size_t along : {1u, 2u, 4u})
        for (size_t i = 0; i < corners.size(); ++i) {
            if (i & along)
                continue;
            Corner &from = corners[i], &to = corners[i | along];
            const Triplet edge = to.place - from.place;
            const float inverse = 1 / std::sqrt(edge.dot(edge));
            from.directions += edge * inverse;
            to.directions -= edge * inverse;
            from.share *= inverse;
            to.share *= inverse;
        }
    for (size_t i = 0; i < corners.size(); ++i)
        if (const auto& [place, directions, share] = corners[i]; std::isfinite(share)) // no edge has shrunk to a point
            sums[hexahedron[i]].rows.add(middle - place, directions, share);
}

// Finds the slopes at the vertices that the mesh has for itself, and returns what it has around those at joints.
std::vector<Surroundings> lookAround(const DomainGeometry& mesh, const Borders& borders, const std::vector<int>& joints,
                                     TripletYOLVector& slopes, std::vector<OpenVertex>& open) {
    const TripletYOLVector& centres = mesh.getElementCenters();
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<size_t> firsts{0};
    for (const ShapeSet* set : mesh.getElementSets())
        firsts.push_back(firsts.back() + set->size());
    std::vector<Surroundings> atJoints(joints.size());
    Triplet* const found = slopes.data();
    tbb::enumerable_thread_specific<std::vector<Surroundings>> places;
    tbb::enumerable_thread_specific<std::vector<OpenVertex>> opened;
    sumAtVertices<Surroundings>(
        mesh,
        [&](const Shape& element, size_t set, size_t number, VertexSums<Surroundings>& sums) {
            const float volume = volumes[firsts[set] + number];
            const Triplet& centre = centres[firsts[set] + number];
            if (!(volume > 0) || centre.isUndefined())
                return;
            const float share = 1 / volume;
            const ShapeType type = element.getType();
            const std::span<const int> nodes = element.getSet()->getVertices(number);
            for (const int node : nodes)
                sums[node].add(centre - vertices[size_t(node)], share, type);
            if (type == ShapeType::Hexahedron)
                addRows(nodes, vertices, sums);
        },
        [&](size_t begin, size_t end) {
            std::vector<Surroundings>& own = places.local();
            own.resize(std::max(own.size(), end - begin));
            return own.data();
        },
        [&](size_t begin, size_t end, const Surroundings* sums) {
            auto joint = std::ranges::lower_bound(joints, int(begin));
            for (size_t v = begin; v < end; ++v)
                if (joint != joints.end() && *joint == int(v)) {
                    atJoints[size_t(joint++ - joints.begin())] = sums[v - begin];
                    found[v] = {};
                } else {
                    found[v] = findSlope(sums[v - begin], borders.find(int(v)), int(v), opened.local());
                }
        });
    for (std::vector<OpenVertex>& some : opened)
        std::ranges::move(some, std::back_inserter(open));
    return atJoints;
}

// Looks at the elements on all sides of the open vertices.
void balanceEach(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                 const PeriodicNodes& periodic, const std::vector<std::vector<OpenVertex>>& open,
                 std::vector<TripletYOLVector>& slopes) {
    const auto visit = [&](const SharedNodes::Place& own, auto visitor) {
        const int64_t group = shared.findGroup(own);
        for (const SharedNodes::Place& place : group < 0 ? std::span(&own, 1) : shared[size_t(group)]) {
            visitor(place, Turns::none);
            for (const auto& [node, turn] : periodic.findCopies(place))
                visitor(node, turn);
        }
    };
    std::vector<std::vector<char>> isWanted(meshes.size());
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh)
        for (const OpenVertex& each : open[mesh])
            visit({mesh, uint32_t(each.vertex)}, [&](const SharedNodes::Place& place, uint32_t) {
                isWanted[place.mesh].resize(meshes[place.mesh]->getVertices().size());
                isWanted[place.mesh][place.vertex] = true;
            });
    std::vector<ElementsAround> around(meshes.size());
    forMeshes(meshes, [&](size_t mesh) {
        if (!isWanted[mesh].empty())
            around[mesh] = ElementsAround(*meshes[mesh], isWanted[mesh]);
    });
    forMeshes(meshes, [&](size_t mesh) {
        parallelFor(open[mesh].size(), 1 << 8, [&](size_t begin, size_t end) {
            std::vector<ElementBeside> elements;
            for (size_t i = begin; i < end; ++i) {
                const auto& [vertex, leftOut] = open[mesh][i];
                elements.clear();
                visit({uint32_t(mesh), uint32_t(vertex)}, [&](const SharedNodes::Place& place, uint32_t turn) {
                    const DomainGeometry& there = *meshes[place.mesh];
                    for (const uint32_t element : around[place.mesh].at(int(place.vertex))) {
                        const double volume = there.getElementVolumes()[element];
                        const Triplet& centre = there.getElementCenters()[element];
                        const TripletD offset(centre - there.getVertices()[place.vertex]);
                        if (volume > 0 && !centre.isUndefined())
                            elements.push_back({periodic.getTurns()[turn].direction(offset), 1 / volume});
                    }
                });
                slopes[mesh][size_t(vertex)] = Triplet(findSlope(elements, leftOut));
            }
        });
    });
}

} // namespace

std::shared_ptr<const MeetingShapes> MeetingShapes::find(const std::vector<const DomainGeometry*>& meshes,
                                                         const std::shared_ptr<const SharedNodes>& shared,
                                                         const std::shared_ptr<const PeriodicNodes>& periodic) {
    using Key =
        std::tuple<std::vector<uint64_t>, std::shared_ptr<const SharedNodes>, std::shared_ptr<const PeriodicNodes>>;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<const MeetingShapes>>>(meshes);
    return known.get({getRevisions(meshes), shared, periodic}, [&] { return make(meshes, *shared, *periodic); });
}

std::shared_ptr<const MeetingShapes> MeetingShapes::make(const std::vector<const DomainGeometry*>& meshes,
                                                         const SharedNodes& shared, const PeriodicNodes& periodic) {
    auto made = std::make_shared<MeetingShapes>();
    made->slopes_.resize(meshes.size());
    Sums<Surroundings> around(meshes.size());
    Sums<Border> outwards(meshes.size());
    std::vector<std::vector<OpenVertex>> open(meshes.size());
    const Nodes nodes = findNodes(meshes.size(), shared, periodic);
    forMeshes(meshes, [&](size_t i) {
        const auto isPeriodic = [&](const Shape& element, std::span<const LocalNode> face) {
            std::vector<int> corners;
            for (size_t k = 0; k < face.size() && periodic.hasSides(i); ++k)
                corners.push_back(element.getVertex(face[k]));
            return !corners.empty() && periodic.isSide(i, corners);
        };
        const Borders borders = findBorders(*meshes[i], shared.getVertices(i), isPeriodic);
        made->slopes_[i].redefine(FieldValues(meshes[i]->getVertices().size() * 3));
        around[i] = lookAround(*meshes[i], borders, nodes[i], made->slopes_[i], open[i]);
        outwards[i].resize(nodes[i].size());
        for (size_t k = 0; k < nodes[i].size(); ++k)
            if (const Border* const border = borders.find(nodes[i][k]))
                outwards[i][k] = *border;
    });
    addUp(shared, periodic, nodes, around);
    addUp(shared, periodic, nodes, outwards);
    forMeshes(meshes, [&](size_t i) {
        for (size_t k = 0; k < nodes[i].size(); ++k)
            made->slopes_[i][size_t(nodes[i][k])] = findSlope(around[i][k], &outwards[i][k], nodes[i][k], open[i]);
    });
    if (std::ranges::any_of(open, [](const auto& some) { return !some.empty(); }))
        balanceEach(meshes, shared, periodic, open, made->slopes_);
    const auto isEven = [](const TripletYOLVector& slopes) {
        return std::all_of(slopes.begin(), slopes.end(), [](const Triplet& slope) { return slope == Triplet(); });
    };
    return std::ranges::all_of(made->slopes_, isEven) ? nullptr : made;
}

} // namespace yol
