/*
 * Gathers points, lines and faces taken from a source geometry and turns them into a geometry of
 * their own. Each point is a run of source vertices with weights, kept in nodes_ and weights_ and
 * bounded by offsets_; lines and faces refer to points by number, so their points have to be added
 * first. At the end, finish computes the places, groups the faces by type and joins the source's
 * interpolants with the runs, so that variables reach the new points. It moves the lines out of
 * the object, which is then used up.
 */
#include "DerivedGeometry.h"

#include "ElementsInCut.h"
#include "LineNormals.h"
#include "PartsOfFaces.h"
#include "ValueOwners.h"
#include "yol/Utilities/stoppableFor.h"

namespace yol {
namespace {

// addFacesTo takes the index plus 3 as the number of corners, QUAD at index 1 having 4, so the
// entries must stay in this order without gaps.
constexpr struct {
    const char* name;
    ShapeType type;
} faceKinds[] = {{"TRI", ShapeType::Triangle},
                 {"QUAD", ShapeType::Quadrilateral},
                 {"PENTAGON", ShapeType::Pentagon},
                 {"HEXAGON", ShapeType::Hexagon}};

} // namespace

std::vector<const Variable*> getOwnVariables(const Geometry& geometry) {
    if (geometry.hasOwnValues() || dynamic_cast<const VertexInterpolant*>(geometry.getInterpolant()))
        return {};
    return geometry.getStoredVariables(VarType::Local);
}

// Only a reference is kept: the source must live, with its vertices unchanged, until finish has
// returned.
DerivedGeometry::DerivedGeometry(const Geometry& source) : source_(source), known_(source.getVertices().size()) {}

// Closes a run: what was appended to nodes_ and weights_ since the last offset becomes one point.
// As offsets_ starts with a 0, it is one longer than the number of points; after the first point
// it has two entries and the result is 0.
int DerivedGeometry::add(std::initializer_list<std::pair<int, double>> parts) {
    for (const auto& [node, weight] : parts) {
        nodes_.push_back(node);
        weights_.push_back(weight);
    }
    offsets_.push_back(nodes_.size());
    return static_cast<int>(offsets_.size()) - 2;
}

// known_ holds the number plus 1, so that 0 can mean "not made yet": the vertex that became point
// 0 is stored as 1.
int DerivedGeometry::addVertex(int vertex) {
    int& known = known_[static_cast<size_t>(vertex)];
    if (known == 0)
        known = add({{vertex, 1.0}}) + 1;
    return known - 1;
}

// A share at or beyond either end gives the vertex itself, so that cuts through a vertex meet in
// one point whichever edge they come from.
int DerivedGeometry::addOnEdge(int from, int to, double share, int mark) {
    if (share <= 0 || share >= 1)
        return addVertex(share <= 0 ? from : to);
    // Both faces at an edge must find the same point, though they run along it in opposite
    // directions. From 7 to 3 with share 0.25 becomes from 3 to 7 with share 0.75; either way
    // vertex 3 weighs 0.25 and vertex 7 weighs 0.75.
    if (from > to) {
        std::swap(from, to);
        share = 1 - share;
    }
    // The share isn't part of the key: a second call with the same edge and mark gets the first
    // point, even if its share differs. Different places on one edge need different marks.
    const auto [place, isNew] = onEdges_.try_emplace({from, to, mark});
    if (isNew)
        place->second = add({{from, 1 - share}, {to, share}});
    return place->second;
}

// Appends its run first and lets add close it with no parts of its own. Both lists must be equally
// long, or the weights of all later points would shift against their nodes.
int DerivedGeometry::addMixture(const std::vector<int>& vertices, const std::vector<double>& weights) {
    nodes_.insert(nodes_.end(), vertices.begin(), vertices.end());
    weights_.insert(weights_.end(), weights.begin(), weights.end());
    return add({});
}

// A line that shrank to a point is dropped together with its normal, which keeps one normal for
// every two entries of lines_.
void DerivedGeometry::addLine(int from, int to, const Triplet& normal) {
    if (from == to)
        return;
    lines_.insert(lines_.end(), {from, to});
    lineNormals_.push_back(normal);
}

void DerivedGeometry::addPartOfLine(size_t line, int from, int to) {
    addLine(from, to, getLineNormal(getLineNormals(source_), line));
}

bool DerivedGeometry::addFace(std::vector<int> corners, int source, int element) {
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
    // The corners form a closed loop, so equal ones may also meet across the end of the list: 4,
    // 5, 6, 4 has to become 4, 5, 6.
    while (corners.size() > 1 && corners.front() == corners.back())
        corners.pop_back();
    if (corners.size() < 3)
        return false;
    const auto add = [&](size_t begin, size_t end) { // and the first corner
        Face face{source, element, {corners[0]}, end - begin + 1};
        std::copy(corners.begin() + static_cast<long>(begin), corners.begin() + static_cast<long>(end),
                  face.corners.begin() + 1);
        faces_.push_back(face);
    };
    // Quadrilaterals are split off around corner 0 until at most six corners are left. Eight
    // corners give 0 1 2 3 and then 0 3 4 5 6 7. Each piece takes two corners away, so the last
    // one still has five or six.
    size_t next = 1;
    for (; corners.size() - next + 1 > 6; next += 2)
        add(next, next + 3);
    add(next, corners.size());
    return true;
}

TripletYOLVector DerivedGeometry::makePoints() const {
    TripletYOLVector points(offsets_.size() - 1);
    const TripletYOLVector& vertices = source_.getVertices();
    stoppableFor(points.size(), 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            // A point made of one vertex gets its exact coordinates, without a detour through
            // weights; others are summed in double precision and rounded once.
            if (offsets_[i + 1] - offsets_[i] == 1) {
                points[i] = vertices[static_cast<size_t>(nodes_[offsets_[i]])];
                continue;
            }
            TripletD sum;
            for (size_t k = offsets_[i]; k < offsets_[i + 1]; ++k)
                sum += TripletD(vertices[static_cast<size_t>(nodes_[k])]) * weights_[k];
            points[i] = Triplet(sum);
        }
    });
    return points;
}

// One pass over the faces for each kind fills its set in a row; within a kind, faces stay in the
// order in which they were added.
std::vector<int> DerivedGeometry::addFacesTo(Geometry& result) const {
    std::vector<int> order;
    for (size_t kind = 0; kind < std::size(faceKinds); ++kind) {
        const size_t corners = kind + 3;
        const auto count = static_cast<size_t>(
            std::count_if(faces_.begin(), faces_.end(), [&](const Face& f) { return f.size == corners; }));
        if (count == 0)
            continue;
        ShapeSet* const set = result.addFaceSet(faceKinds[kind].name, faceKinds[kind].type, count);
        size_t next = 0;
        for (size_t f = 0; f < faces_.size(); ++f)
            if (faces_[f].size == corners) {
                std::copy_n(faces_[f].corners.begin(), corners, set->vertices() + next * corners);
                set->setNum(next++, faces_[f].element);
                order.push_back(static_cast<int>(f));
            }
    }
    return order;
}

std::unique_ptr<Geometry> DerivedGeometry::finish(std::vector<int>* order) {
    auto result = std::make_unique<Geometry>();
    result->setName(source_.getName());
    result->setDomain(source_.getDomain());
    result->getVertices() = makePoints();
    result->getLines() = std::move(lines_);
    // Normals are handed on only for pure lines, and only if at least one of them is known.
    if (faces_.empty() && !std::ranges::all_of(lineNormals_, &Triplet::isUndefined))
        setLineNormals(*result, std::move(lineNormals_));
    std::vector<int> addedFaces = addFacesTo(*result);
    // A mixture can't have a mixed number, so each point takes that of the first vertex in its
    // run; on an edge this is the vertex with the lower index.
    if (source_.hasVertDomainESNum() && source_.getVertDomainESNumVec().size() == known_.size()) {
        result->setVertESNumFlag(true);
        for (size_t i = 0; i + 1 < offsets_.size(); ++i)
            result->getVertDomainESNumVec().push_back(
                source_.getVertDomainESNumVec()[static_cast<size_t>(nodes_[offsets_[i]])]);
    }
    const std::vector<Interpolant*> ways = source_.getInterpolants();
    for (const Interpolant* toDomain : ways)
        result->addInterpolant(composeInterpolant(toDomain));
    // Without interpolants the source is itself a domain, and its vertices are the nodes to refer
    // to.
    if (ways.empty() && source_.getNumElementSets() > 0)
        result->addInterpolant(composeInterpolant(nullptr));
    if (std::unique_ptr<ValueOwners> owners = ValueOwners::startFrom(source_)) {
        owners->add(source_, offsets_, nodes_, weights_);
        result->setValueOwners(std::move(owners));
    }
    result->setHasFaceData(source_.hasFaceData());
    if (!addedFaces.empty())
        for (const Interpolant* toFaces : source_.getFaceInterpolants()) {
            // Follows addedFaces, as the result has its faces sorted by type while faces_ keeps
            // the order of adding.
            std::vector<int> sourceOfFace;
            for (const int face : addedFaces)
                sourceOfFace.push_back(faces_[static_cast<size_t>(face)].source);
            const auto* elements = dynamic_cast<const ElementsInCut*>(toFaces);
            result->addInterpolant(elements && elements->isOfSampled()
                                       ? elements->lookUpAgain(*result)
                                       : PartsOfFaces::make(*toFaces, source_, *result, sourceOfFace));
        }
    carryVariables(*result);
    if (order)
        *order = std::move(addedFaces);
    return result;
}

// Chooses the simplest kind of interpolant that can express the new points: one node each, two
// nodes with a share, or else a free mixture.
std::unique_ptr<Interpolant> DerivedGeometry::composeInterpolant(const Interpolant* toDomain) const {
    const size_t count = offsets_.size() - 1;
    // No run is expected to be empty, so as many nodes as points means one for each.
    const bool onlyVertices = nodes_.size() == count;
    // The domain itself, or a region of it: new points lie on vertices or edges of the domain.
    const auto* const toNodes = dynamic_cast<const VertexInterpolant*>(toDomain);
    const bool onEdges = std::adjacent_find(offsets_.begin(), offsets_.end(),
                                            [](size_t a, size_t b) { return b - a > 2; }) == offsets_.end();
    if ((!toDomain || toNodes) && onEdges) {
        const std::string domain = toDomain ? toDomain->getDomains().front() : source_.getName();
        const auto nodeOf = [&](size_t k) {
            return toNodes ? toNodes->getInternalData(static_cast<size_t>(nodes_[k])) : nodes_[k];
        };
        if (onlyVertices) {
            auto interpolant = std::make_unique<VertexInterpolant>(domain);
            for (size_t i = 0; i < count; ++i) {
                throwWhenStopped(i);
                interpolant->pushVertex(nodeOf(i));
            }
            return interpolant;
        }
        auto interpolant = std::make_unique<EdgeInterpolant>(domain);
        for (size_t i = 0; i < count; ++i) {
            throwWhenStopped(i);
            const size_t first = offsets_[i], last = offsets_[i + 1] - 1;
            // The share belongs to the second node: vertex 3 with 0.25 and vertex 7 with 0.75 give
            // 3, 7, 0.75. A run of one node names it twice with share 0.
            interpolant->pushVertex(nodeOf(first), nodeOf(last),
                                    first == last ? 0.0f : static_cast<float>(weights_[last]));
        }
        return interpolant;
    }
    // Source points on edges of the domain can be copied entry by entry if taken over whole. A
    // mixture of two of them may involve four nodes, which no edge can express.
    if (const auto* edges = dynamic_cast<const EdgeInterpolant*>(toDomain); edges && onlyVertices) {
        auto interpolant = std::make_unique<EdgeInterpolant>(edges->getDomains().front());
        for (const int node : nodes_) {
            const EdgeInterpolant::Entry& e = edges->getInternalData(static_cast<size_t>(node));
            interpolant->pushVertex(e.first, e.second, e.share);
        }
        return interpolant;
    }

    auto interpolant = std::make_unique<HybridInterpolant>();
    const std::span<const int> nodes(nodes_);
    const std::span<const double> weights(weights_);
    for (size_t i = 0; i < count; ++i) {
        throwWhenStopped(i);
        const auto vertices = nodes.subspan(offsets_[i], offsets_[i + 1] - offsets_[i]);
        const auto shares = weights.subspan(offsets_[i], vertices.size());
        if (toDomain) {
            interpolant->pushMixture(*toDomain, vertices, shares);
            continue;
        }
        HybridInterpolantData data{{vertices.begin(), vertices.end()}, {shares.begin(), shares.end()}};
        data.normalise();
        interpolant->pushVertex(data, source_.getName());
    }
    interpolant->setQualityRank(toDomain ? toDomain->getQualityRank() : 1);
    return interpolant;
}

// These values exist at the source's vertices alone, so the way starts there and not at the
// domain's nodes. It is built once and serves all the variables.
void DerivedGeometry::carryVariables(Geometry& result) const {
    const std::vector<const Variable*> own = getOwnVariables(source_);
    if (own.empty())
        return;
    HybridInterpolant fromSource(source_.getName());
    for (size_t i = 0; i + 1 < offsets_.size(); ++i) {
        throwWhenStopped(i);
        HybridInterpolantData data;
        for (size_t k = offsets_[i]; k < offsets_[i + 1]; ++k) {
            data.nodes.push_back(nodes_[k]);
            data.weights.push_back(static_cast<float>(weights_[k]));
        }
        fromSource.pushVertex(data, source_.getName());
    }
    for (const Variable* variable : own)
        result.addVariable(fromSource.interpolate({variable}));
}

} // namespace yol
