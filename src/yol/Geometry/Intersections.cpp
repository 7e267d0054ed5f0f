// Where lines and surfaces meet meshes and other surfaces.

#include "BoxTree.h"
#include "CutPart.h"
#include "DerivedGeometry.h"
#include "FacePolygon.h"
#include "OnSurface.h"
#include "PointNumbers.h"
#include "ShapeWeights.h"
#include "SideTable.h"
#include "SurfaceBends.h"
#include "SurfaceOps.h"
#include "SurfaceRims.h"
#include "yol/Utilities/parallelFor.h"

#include <numbers>

namespace yol {
namespace {

// Six times the volume of a tetrahedron.
double volume(const TripletD& a, const TripletD& b, const TripletD& c, const TripletD& d) {
    return (b - a).dot((c - a).cross(d - a));
}

// --------------------------------------------------------------------------------------------------- Lines in domains

struct LineHit {
    double t; // from 0 to 1 along the line
    double tolerance;
    double beside; // how far it lies beside the face, or may do so
    double slack;  // how far it might lie there
    std::vector<int> nodes;
    std::vector<double> weights;
    bool isEntry = false; // the element lies ahead
};

double getBeside(const Shape& element, double size, const TripletYOLVector& vertices, const SlackOfElements& slack) {
    Triplet low, high;
    element.calcExtents(vertices, low, high);
    return slack.get(size, (high - low).length(), TripletD(vertices[element.getVertex(0)]));
}

// How far a line may lie beside a mesh, and beside any of its elements.
struct LineSlack {
    double most;
    SlackOfElements ofElements;
    double get(const Shape& element, double size, const TripletYOLVector& vertices) const {
        return std::min(most, getBeside(element, size, vertices, ofElements));
    }
};

// Brings a place beside a triangle, in its plane, to the nearest one on its border. Returns how far that is.
double moveToBorder(const std::array<TripletD, 3>& corners, std::array<double, 3>& shares) {
    const TripletD place = corners[0] * shares[0] + corners[1] * shares[1] + corners[2] * shares[2];
    double least = DBL_MAX;
    for (size_t i = 0; i < 3; ++i) {
        const size_t next = (i + 1) % 3;
        const TripletD along = corners[next] - corners[i];
        const TripletD nearest = findNearestOnSide(corners[i], along, place);
        const double distance = (place - nearest).length();
        if (distance >= least)
            continue;
        least = distance;
        shares = {};
        shares[next] = (nearest - corners[i]).length() / along.length();
        shares[i] = 1 - shares[next];
    }
    return least;
}

// Where the line passes through the faces of one element.
void hitFaces(const Shape& element, const TripletYOLVector& vertices, const TripletD& from, const TripletD& along,
              const LineSlack& lineSlack, std::vector<LineHit>& hits) {
    const double size = element.lengthScale(vertices), length = along.length();
    const double slack = lineSlack.get(element, size, vertices),
                 rounding = getRounding(TripletD(vertices[element.getVertex(0)]).length());
    // Small numbers are exact ones: places count from the line's point beside the element.
    const double near = (TripletD(vertices[element.getVertex(0)]) - from).dot(along) / (length * length);
    const TripletD origin = from + along * near;
    struct Place {
        double beside, t;
        size_t side;
        std::array<double, 3> shares; // of both ends of the side, and of the middle
        double doubt;                 // how far rounding may move it along the line: much where the face runs along it
        bool isEntry;
    };
    std::vector<Place> places; // a line that runs along a twisted face may pass through it more than once
    const size_t first = hits.size();
    const double tolerance = 1e-4 * size / length;
    double enter = DBL_MAX, leave = -DBL_MAX; // where the whole straight line does
    TripletD centre;
    for (int i = 0; i < element.getNumVertices(); ++i)
        centre += (TripletD(vertices[element.getVertex(i)]) - origin) * (1. / element.getNumVertices());
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const auto face = element.getFace(f);
        const auto count = static_cast<double>(face.size());
        const auto corner = [&](size_t i) {
            return TripletD(vertices[static_cast<size_t>(element.getVertex(face[i % face.size()]))]) - origin;
        };
        TripletD middle;
        for (size_t i = 0; i < face.size(); ++i)
            middle += corner(i) * (1 / count);
        places.clear();
        for (size_t i = 0; i < face.size(); ++i) {
            const TripletD a = corner(i), b = corner(i + 1), normal = (a - middle).cross(b - middle);
            const double slope = normal.dot(along);
            if (std::abs(slope) <= 1e-10 * size * size * length) // the line runs in the face, and leaves it by others
                continue;
            const double u = along.dot(b.cross(middle)) / slope, v = along.dot(middle.cross(a)) / slope;
            const double t = near + normal.dot(middle) / slope, tip = 1 - u - v;
            const double area = normal.length();
            std::array<double, 3> shares{u, v, tip};
            double beside = std::max({0.0, -u * area / (b - middle).length(), -v * area / (a - middle).length(),
                                      -tip * area / (b - a).length()});
            if (beside > 0 && beside <= slack) // or far beyond a sharp tip, near the straight lines of both its sides
                beside = moveToBorder({a, b, middle}, shares);
            const bool isEntry = slope * normal.dot(centre - middle) > 0;
            if (beside <= slack && isEntry)
                enter = std::min(enter, t);
            else if (beside <= slack)
                leave = std::max(leave, t);
            const double least = places.empty() ? DBL_MAX : places[0].beside;
            if (beside > slack || t < 0 || t > 1 || (beside > 0 && beside >= least))
                continue;
            if (least > 0)
                places.clear();
            places.push_back({beside, t, i, shares, rounding * area * length / std::abs(slope), isEntry});
        }
        for (const auto& [beside, t, side, shares, doubt, isEntry] : places) {
            LineHit hit{
                t, tolerance, beside + doubt, slack, {}, std::vector<double>(face.size(), shares[2] / count), isEntry};
            for (const LocalNode node : face)
                hit.nodes.push_back(element.getVertex(node));
            hit.weights[side] += shares[0];
            hit.weights[(side + 1) % face.size()] += shares[1];
            hits.push_back(std::move(hit));
        }
    }
    const bool isThrough = enter == DBL_MAX || leave == -DBL_MAX || leave - enter > tolerance;
    if (!isThrough) // the line only touches it
        hits.resize(first);
}

// Whether both stand for the place where a line passes beside an edge or a corner.
bool areAtSameEdge(const LineHit& hit, const LineHit& other) {
    constexpr double some = 0.01;
    for (size_t i = 0; i < hit.nodes.size(); ++i)
        for (size_t k = 0; k < other.nodes.size(); ++k)
            if (hit.nodes[i] == other.nodes[k] && hit.weights[i] > some && other.weights[k] > some)
                return true;
    return false;
}

// Whether the nodes that count for one stand a second time there, for the other.
bool areNodesTwice(const LineHit& hit, const LineHit& other, const TripletYOLVector& vertices) {
    constexpr double some = 0.01;
    const auto placeOf = [&](int node) { return vertices[static_cast<size_t>(node)]; };
    for (size_t i = 0; i < hit.nodes.size(); ++i)
        if (hit.weights[i] > some &&
            std::ranges::find(other.nodes, placeOf(hit.nodes[i]), placeOf) == other.nodes.end())
            return false;
    return true;
}

// The one on the other side of a wall without thickness, at which the elements of this side end; null elsewhere. They
// are sorted.
const LineHit* findOtherSide(const std::vector<LineHit>& hits, const LineHit& hit, const TripletYOLVector& vertices) {
    const auto isThere = [&](const LineHit& other) { return std::abs(other.t - hit.t) <= hit.tolerance; };
    const LineHit* const end = hits.data() + hits.size();
    const LineHit* other = &hit;
    while (other != hits.data() && isThere(other[-1]))
        --other;
    const LineHit* found = nullptr;
    for (; other != end && isThere(*other); ++other) {
        if (hit.isEntry == other->isEntry)
            continue;
        if (areAtSameEdge(hit, *other))
            return nullptr;
        if (!found && areNodesTwice(hit, *other, vertices))
            found = other;
    }
    return found;
}

// A line that runs in the border of a domain may lie a little beside it, as a whole.
shapeIndex findElementAt(const Geometry& domain, const Triplet& point, double slack, std::vector<float>& weights) {
    if (const shapeIndex element = domain.findElement(point, weights, {}); element.isValid())
        return element;
    Triplet place;
    const shapeIndex nearest = domain.findNearestElement(point, slack, place, weights);
    if (!nearest.isValid())
        return {};
    const TripletYOLVector& vertices = domain.getVertices();
    const TripletD way = TripletD(point) - TripletD(place);
    const double length = way.length();
    return length == 0 || (length <= getBeside(nearest.shape, nearest.shape.lengthScale(vertices), vertices,
                                               {domain.getExtents(), way * (1 / length)}) &&
                           isMeantOnSide(domain, TripletD(point) - way, way))
               ? nearest
               : shapeIndex();
}

void hitEnd(const Geometry& domain, const Triplet& point, double t, double slack, std::vector<LineHit>& hits) {
    std::vector<float> weights;
    const shapeIndex element = findElementAt(domain, point, slack, weights);
    if (!element.isValid())
        return;
    const int* const nodes = element.shape.getVertices();
    hits.push_back({t, 0, 0, 0, {nodes, nodes + weights.size()}, {weights.begin(), weights.end()}});
}

// --------------------------------------------------------------------------------------------- Surfaces and surfaces

// Where a surface ends on another one, rounding would decide whether they meet. There its rim is carried through the
// other by as much as they are apart.
class RimBeyond {
  public:
    // A surface that was cut at the walls of a mesh, not one of these, may end beside their faces.
    RimBeyond(const Geometry& surface, const Geometry& other, bool isWall)
        : places_(PointNumbers::toleranceIn(surface.getExtents())), rounding_(getRounding(surface.getExtents())),
          isBent_(!isWall && !isFlat(surface)) {
        const std::vector<Side> sides = findFreeSides(surface);
        const auto number = [&](int vertex) { return places_.number(surface.getVertices()[vertex]); };
        for (const Side& side : sides) {
            placeOf_[side.first] = number(side.first);
            placeOf_[side.second] = number(side.second);
        }
        shifts_.resize(places_.size());
        for (const Side& side : findRim(surface, sides))
            carry(surface, side, other);
    }

    TripletD getShift(int vertex) const {
        const auto place = placeOf_.find(vertex);
        return place == placeOf_.end() ? TripletD() : shifts_[place->second].get();
    }

  private:
    // What moves each side of a corner by its own distance moves the corner further.
    struct Shift {
        TripletD sum, directions;
        double count = 0;
        TripletD get() const { return sum * (count / std::max(directions.dot(directions), 0.3)); }
    };

    void carry(const Geometry& surface, const Side& side, const Geometry& other) {
        constexpr double accuracy = 0.002; // of a face: one that isn't flat is cut along its edges
        constexpr double mostBulge = 0.12; // a bent surface ends at a round wall itself, not at its flat faces
        const TripletD from(surface.getVertices()[side.first]), to(surface.getVertices()[side.second]);
        const TripletD along = to - from, middle = (from + to) * 0.5;
        TripletD outwards = middle;
        for (int i = 0; i < side.face.getNumVertices(); ++i)
            outwards -= TripletD(surface.getVertices()[side.face.getVertex(i)]) * (1.0 / side.face.getNumVertices());
        outwards -= along * (outwards.dot(along) / along.dot(along));
        const double width = outwards.length(), size = std::min(width, along.length());
        if (!(size > 0))
            return;
        double bulge = 0;
        const auto findDistance = [&](const TripletD& point) {
            Triplet nearest;
            std::vector<float> weights;
            const shapeIndex face = other.findNearestFace(Triplet(point), nearest, weights);
            if (!face.isValid())
                return DBL_MAX;
            if (isBent_) {
                Triplet low, high;
                face.shape.calcExtents(other.getVertices(), low, high);
                bulge = std::max(bulge, mostBulge * (high - low).length());
            }
            return (TripletD(nearest) - point).length();
        };
        // One end may lie where the other surface has ended.
        const double apart = std::max(findDistance(middle), std::min(findDistance(from), findDistance(to)));
        if (apart > std::max(accuracy * size, bulge) + rounding_)
            return;
        const double farther = isBent_ ? 10 : 3; // the surfaces may meet at a sharp angle
        for (const int end : {side.first, side.second}) {
            Shift& shift = shifts_[placeOf_[end]];
            shift.sum += outwards * ((farther * (apart + rounding_)) / width);
            shift.directions += outwards * (1 / width);
            ++shift.count;
        }
    }

    PointNumbers places_;
    const double rounding_;
    const bool isBent_;
    std::unordered_map<int, uint32_t> placeOf_; // of the vertices at the rim
    std::vector<Shift> shifts_;
};

// A surface as triangles; faces with more than three corners get a vertex in their middle, counted after the others.
class Triangles {
  public:
    using Triangle = std::array<int, 3>;

    // Those that are to meet another surface, all moved by far less than rounding does.
    Triangles(const Geometry& surface, const Geometry& other, bool isWall, const TripletD& aside = {})
        : corners_(surface.getVertices().size()) {
        const RimBeyond rim(surface, other, isWall);
        for (size_t v = 0; v < corners_.size(); ++v) {
            const TripletD shift = rim.getShift(static_cast<int>(v));
            corners_[v] = TripletD(surface.getVertices()[v]) + shift + aside;
            farthestShift_ = std::max(farthestShift_, shift.length());
        }
        for (const ShapeSet* set : surface.getFaceSets())
            for (size_t i = 0; i < set->size(); ++i) {
                firsts_.push_back(triangles_.size());
                add(set->getVertices(i), surface);
            }
        firsts_.push_back(triangles_.size());
    }

    const TripletD& corner(int i) const { return corners_[static_cast<size_t>(i)]; }
    double getFarthestShift() const { return farthestShift_; } // beyond the surface's own faces
    const Triangle& operator[](size_t i) const { return triangles_[i]; }
    size_t size() const { return triangles_.size(); }
    size_t begin(uint32_t face) const { return firsts_[face]; }
    size_t end(uint32_t face) const { return firsts_[face + 1]; }

    Triplet getNormal(const Triangle& t) const {
        Triplet normal((corner(t[1]) - corner(t[0])).cross(corner(t[2]) - corner(t[0])));
        normal.normalize();
        return normal.length() > 0 ? normal : Triplet::undefined();
    }

    // The vertices of the surface that make up a mixture of a triangle's corners.
    void resolve(const Triangle& triangle, const double* weights, std::vector<int>& nodes,
                 std::vector<double>& shares) const {
        for (size_t c = 0; c < 3; ++c) {
            if (weights[c] == 0)
                continue;
            const auto middle = middles_.find(triangle[c]);
            if (middle == middles_.end()) {
                nodes.push_back(triangle[c]);
                shares.push_back(weights[c]);
                continue;
            }
            for (const int node : middle->second) {
                nodes.push_back(node);
                shares.push_back(weights[c] / static_cast<double>(middle->second.size()));
            }
        }
    }

  private:
    void add(std::span<const int> face, const Geometry& surface) {
        TripletD sum;
        for (const int v : face) {
            if (surface.getVertices()[static_cast<size_t>(v)].hasInvalidComponent())
                return;
            sum += corner(v);
        }
        if (face.size() == 3) {
            triangles_.push_back({face[0], face[1], face[2]});
            return;
        }
        const auto middle = static_cast<int>(corners_.size());
        corners_.push_back(sum * (1.0 / static_cast<double>(face.size())));
        middles_[middle].assign(face.begin(), face.end());
        for (size_t i = 0; i < face.size(); ++i)
            triangles_.push_back({middle, face[i], face[i + 1 < face.size() ? i + 1 : 0]});
    }

    std::vector<TripletD> corners_;
    double farthestShift_ = 0;
    std::vector<Triangle> triangles_;
    std::vector<size_t> firsts_; // of each face
    std::unordered_map<int, std::vector<int>> middles_;
};

// On which side an edge of one surface passes an edge of the other. Both surfaces' neighbours ask with the same numbers
// in the same order, so that they never disagree and no gaps arise.
bool passesLeft(const Triangles& p, int u, int v, const Triangles& q, int a, int b) {
    const bool flip = (u > v) != (a > b);
    if (u > v)
        std::swap(u, v);
    if (a > b)
        std::swap(a, b);
    return (volume(p.corner(u), p.corner(v), q.corner(a), q.corner(b)) > 0) != flip;
}

// Whether an edge pierces a triangle, and the share of its second end there.
bool pierces(const Triangles& p, int u, int v, const Triangles& q, const Triangles::Triangle& t, double& share) {
    const double atU = volume(q.corner(t[0]), q.corner(t[1]), q.corner(t[2]), p.corner(u));
    const double atV = volume(q.corner(t[0]), q.corner(t[1]), q.corner(t[2]), p.corner(v));
    if ((atU > 0) == (atV > 0))
        return false;
    const bool side = passesLeft(p, u, v, q, t[0], t[1]);
    if (side != passesLeft(p, u, v, q, t[1], t[2]) || side != passesLeft(p, u, v, q, t[2], t[0]))
        return false;
    share = atU / (atU - atV);
    return true;
}

// The weights of a triangle's corners at a point of its plane.
void mix(const Triangles& surface, const Triangles::Triangle& t, const TripletD& point, double* weights) {
    const TripletD &a = surface.corner(t[0]), &b = surface.corner(t[1]), &c = surface.corner(t[2]);
    const TripletD normal = (b - a).cross(c - a);
    const double area = normal.dot(normal);
    weights[1] = area > 0 ? std::clamp((point - a).cross(c - a).dot(normal) / area, 0.0, 1.0) : 0;
    weights[2] = area > 0 ? std::clamp((b - a).cross(point - a).dot(normal) / area, 0.0, 1.0) : 0;
    weights[0] = std::max(0.0, 1 - weights[1] - weights[2]);
}

// --------------------------------------------------------------------------------------------------- Regions of a mesh

const VertexInterpolant* findNodes(const Geometry& region) {
    return dynamic_cast<const VertexInterpolant*>(region.getInterpolant());
}

// Calls fn(nodes of the mesh, vertices) for each face.
template <class F>
void forMeshFaces(const Geometry& region, F fn) {
    const VertexInterpolant& toMesh = *findNodes(region);
    std::vector<int> nodes;
    for (const ShapeSet* set : region.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const std::span<const int> vertices = set->getVertices(i);
            nodes.clear();
            for (const int vertex : vertices)
                nodes.push_back(toMesh.getInternalData(static_cast<size_t>(vertex)));
            fn(nodes, vertices);
        }
}

template <class F>
void forSides(const std::vector<int>& nodes, F fn) {
    for (size_t i = 0; i < nodes.size(); ++i) {
        const size_t next = (i + 1) % nodes.size();
        const auto [low, high] = std::minmax(nodes[i], nodes[next]);
        fn(uint64_t(static_cast<uint32_t>(low)) << 32 | static_cast<uint32_t>(high), i, next);
    }
}

std::vector<int> sorted(std::vector<int> nodes) {
    std::ranges::sort(nodes);
    return nodes;
}

std::unique_ptr<Geometry> findCommonSides(const Geometry& region, const Geometry& other) {
    struct Faces {
        int own = 0, others = 0, common = 0;
        bool isDone = false;
    };
    std::unordered_map<uint64_t, Faces> sides; // of the other region
    forMeshFaces(other, [&](const std::vector<int>& nodes, std::span<const int>) {
        forSides(nodes, [&](uint64_t side, size_t, size_t) { ++sides[side].others; });
    });
    std::set<std::vector<int>> candidates; // for faces that both have
    forMeshFaces(region, [&](const std::vector<int>& nodes, std::span<const int>) {
        size_t shared = 0;
        forSides(nodes, [&](uint64_t side, size_t, size_t) {
            if (const auto known = sides.find(side); known != sides.end()) {
                ++known->second.own;
                ++shared;
            }
        });
        if (shared == nodes.size())
            candidates.insert(sorted(nodes));
    });
    if (!candidates.empty())
        forMeshFaces(other, [&](const std::vector<int>& nodes, std::span<const int>) {
            if (candidates.contains(sorted(nodes)))
                forSides(nodes, [&](uint64_t side, size_t, size_t) { ++sides[side].common; });
        });
    DerivedGeometry lines(region);
    forMeshFaces(region, [&](const std::vector<int>& nodes, std::span<const int> vertices) {
        forSides(nodes, [&](uint64_t side, size_t from, size_t to) {
            const auto known = sides.find(side);
            if (known == sides.end() || std::exchange(known->second.isDone, true))
                return;
            const auto& [own, others, common, isDone] = known->second;
            if (own != common || others != common)
                lines.addLine(lines.addVertex(vertices[from]), lines.addVertex(vertices[to]),
                              getNormal(vertices, region.getVertices()));
        });
    });
    return lines.finish();
}

// Calls fn(side) for the sides at which one region ends and that lie on the faces of another.
template <class F>
void forFreeSidesOn(const Geometry& other, const Geometry& region, F fn) {
    constexpr float accuracy = 0.05f; // of a side's length: two meshes follow a curve in different steps
    std::vector<float> weights;
    for (const Side& side : findRim(region, findFreeSides(region))) {
        const Triplet &from = region.getVertices()[side.first], &to = region.getVertices()[side.second];
        const Triplet middle = (from + to) * 0.5f;
        Triplet nearest;
        if (other.findNearestFace(middle, nearest, weights).isValid() &&
            (nearest - middle).length() <= accuracy * (to - from).length())
            fn(side);
    }
}

} // namespace

std::unique_ptr<Geometry> SurfaceOps::findTouchingSides(const Geometry& faces, const Geometry& other) {
    DerivedGeometry lines(faces);
    bool isFound = false;
    forFreeSidesOn(other, faces, [&](const yol::Side& side) {
        lines.addLine(lines.addVertex(side.first), lines.addVertex(side.second),
                      getNormal(side.face.getSet()->getVertices(side.face.getIndex()), faces.getVertices()));
        isFound = true;
    });
    if (isFound)
        return lines.finish();
    std::unordered_map<int, int> known; // places of the other's vertices on these faces
    const auto findNormal = [&](const yol::Side& side) {
        Triplet nearest;
        std::vector<float> weights;
        const Triplet middle = (other.getVertices()[side.first] + other.getVertices()[side.second]) * 0.5f;
        const Shape face = faces.findNearestFace(middle, nearest, weights).shape;
        return getNormal(face.getSet()->getVertices(face.getIndex()), faces.getVertices());
    };
    const auto addPlace = [&](int vertex) {
        const auto [place, isNew] = known.try_emplace(vertex);
        if (isNew) {
            Triplet nearest;
            std::vector<float> weights;
            const Shape face = faces.findNearestFace(other.getVertices()[vertex], nearest, weights).shape;
            std::vector<int> corners;
            for (int i = 0; i < face.getNumVertices(); ++i)
                corners.push_back(face.getVertex(i));
            place->second = lines.addMixture(corners, {weights.begin(), weights.end()});
        }
        return place->second;
    };
    forFreeSidesOn(faces, other, [&](const yol::Side& side) {
        const int from = addPlace(side.first);
        lines.addLine(from, addPlace(side.second), findNormal(side));
    });
    return lines.finish();
}

std::unique_ptr<Geometry> SurfaceOps::intersectLine(const Geometry& domain, const Triplet& from, const Triplet& to) {
    if (domain.isDependentSupplementaryGeom()) { // its master has the search tree
        const GeomTransformer& way = domain.getTransformer();
        const std::unique_ptr<Geometry> line =
            intersectLine(*domain.getMasterGeom(), way.reverseVertex(from), way.reverseVertex(to));
        std::unique_ptr<Geometry> moved = line->makeMovedPart(domain);
        return moved ? std::make_unique<CutPart>(std::move(*moved), onlyTouches(*line)) : nullptr;
    }
    DerivedGeometry line(domain);
    const TripletD start(from), along = TripletD(to) - start;
    if (from.hasInvalidComponent() || to.hasInvalidComponent() || !(along.length() > 0))
        return line.finish();
    std::vector<LineHit> hits;
    const auto getShareAcross = [&](size_t c) {
        return std::sqrt(std::max(0.0, 1 - along[c] * along[c] / along.dot(along)));
    };
    const TripletD across(getShareAcross(0), getShareAcross(1), getShareAcross(2));
    const LineSlack slack{getSlack(domain.getExtents()), SlackOfElements(domain.getExtents(), across)};
    const BoxTree& tree = domain.getElementTree();
    tree.visit([&](const Boxes& boxes) { return boxes.meeting(start, along, 0, 1, slack.most); },
               [&](const BoxTree::Item& item) {
                   hitFaces(tree.getShape(item), domain.getVertices(), start, along, slack, hits);
                   return false;
               });
    hitEnd(domain, from, 0, slack.most, hits);
    hitEnd(domain, to, 1, slack.most, hits);
    std::stable_sort(hits.begin(), hits.end(), [](const LineHit& a, const LineHit& b) { return a.t < b.t; });

    // Whether a place lies in the border of the domain: some places around it are outside.
    const TripletD aside =
        along.cross(std::fabs(along.x()) < 0.5 * along.length() ? TripletD(1, 0, 0) : TripletD(0, 1, 0));
    const TripletD up = aside * (1 / aside.length()), right = up.cross(along) * (1 / along.length());
    const auto isInBorder = [&](const TripletD& place, double distance) {
        std::vector<float> weights;
        for (int i = 0; i < 8; ++i) {
            const double angle = (i + 0.3) * std::numbers::pi / 4;
            const TripletD near = place + (up * std::cos(angle) + right * std::sin(angle)) * distance;
            if (!domain.findElement(Triplet(near), weights, {}).isValid())
                return true;
        }
        return false;
    };

    // Two elements share each face; a line through an edge or a node, or beside thin elements, meets several. The one
    // counts that it really runs through.
    std::vector<const LineHit*> places;
    for (const LineHit& hit : hits) {
        const LineHit* const last = places.empty() ? nullptr : places.back();
        const double way = last ? hit.t - last->t : DBL_MAX;
        const double reach = last ? 2 * std::max(hit.slack, last->slack) / along.length() : 0;
        if (way > hit.tolerance && !(way <= reach && areAtSameEdge(hit, *last)))
            places.push_back(&hit);
        else if (hit.beside < last->beside || hit.t == 1) // the line is whole to its end
            places.back() = &hit;
    }
    bool isAlongBorder = false;
    int last = -1;
    double lastT = 0;
    std::vector<double> shares; // of the vertices
    const auto addPlace = [&](const LineHit& hit) {
        shares.push_back(hit.t);
        return line.addMixture(hit.nodes, hit.weights);
    };
    for (const LineHit* place : places) {
        const LineHit& hit = *place;
        const LineHit* const other = findOtherSide(hits, hit, domain.getVertices());
        const LineHit &before = other && hit.isEntry ? *other : hit, &beyond = other && !hit.isEntry ? *other : hit;
        // Nothing leads to the near side of a wall where the line starts, nor on from the far side where it ends.
        const bool isFirst = last < 0, isLast = place == places.back();
        const int vertex = addPlace(isFirst ? beyond : before);
        std::vector<float> weights;
        const TripletD middle = start + along * ((lastT + hit.t) / 2);
        if (last >= 0 && findElementAt(domain, Triplet(middle), slack.most, weights).isValid()) {
            line.addLine(last, vertex);
            isAlongBorder = isAlongBorder || isInBorder(middle, 0.01 * (hit.t - lastT) * along.length());
        }
        last = other && !isFirst && !isLast ? addPlace(beyond) : vertex;
        lastT = hit.t;
    }
    std::unique_ptr<Geometry> result = line.finish();
    if (result->getLines().empty()) // it ends where it reaches the domain
        return std::make_unique<Geometry>();
    for (size_t i = 0; i < shares.size(); ++i) // also where the domain ends beside it
        result->getVertices()[i] = Triplet(start + along * shares[i]);
    return std::make_unique<CutPart>(std::move(*result), isAlongBorder);
}

std::unique_ptr<Geometry> SurfaceOps::intersectSurfaces(const Geometry& faces, const Geometry& cuttingSurface) {
    const VertexInterpolant *nodes = findNodes(faces), *others = findNodes(cuttingSurface);
    if (nodes && others && nodes->getDomains() == others->getDomains())
        return findCommonSides(faces, cuttingSurface);
    // No corner or edge of one lies exactly on the other, where no rule would say on which side that is.
    const TripletD aside = TripletD(0.37, 0.61, 0.7) * (1e-10 * faces.getExtents().diagonal());
    const Triangles own(faces, cuttingSurface, true), other(cuttingSurface, faces, false, aside);
    const BoxTree& tree = cuttingSurface.getFaceTree();
    DerivedGeometry lines(faces);
    // Places are known by the edge that pierces a triangle: of this surface (true) or of the other.
    std::map<std::tuple<bool, int, int, size_t>, int> known;

    const auto addPlace = [&](const std::tuple<bool, int, int, size_t>& key, size_t ownTriangle,
                              const TripletD& point) {
        const auto [place, isNew] = known.try_emplace(key);
        if (isNew) {
            double weights[3];
            mix(own, own[ownTriangle], point, weights);
            std::vector<int> nodes;
            std::vector<double> shares;
            own.resolve(own[ownTriangle], weights, nodes, shares);
            place->second = lines.addMixture(nodes, shares);
        }
        return place->second;
    };
    const auto intersect = [&](size_t i, size_t k) {
        std::vector<int> ends;
        const auto pierceAll = [&](const Triangles& p, size_t edges, const Triangles& q, size_t triangle, bool isOwn) {
            for (size_t c = 0; c < 3; ++c) {
                const auto [u, v] = std::minmax(p[edges][c], p[edges][(c + 1) % 3]);
                double share = 0;
                if (pierces(p, u, v, q, q[triangle], share))
                    ends.push_back(
                        addPlace({isOwn, u, v, triangle}, i, p.corner(u) + (p.corner(v) - p.corner(u)) * share));
            }
        };
        pierceAll(own, i, other, k, true);
        pierceAll(other, k, own, i, false);
        if (ends.size() == 2)
            lines.addLine(ends[0], ends[1], own.getNormal(own[i]));
    };

    for (size_t i = 0; i < own.size(); ++i) {
        float min[3], max[3];
        for (size_t c = 0; c < 3; ++c) {
            const auto [low, high] =
                std::minmax({own.corner(own[i][0])[c], own.corner(own[i][1])[c], own.corner(own[i][2])[c]});
            min[c] = std::nextafter(static_cast<float>(low - other.getFarthestShift()), -FLT_MAX);
            max[c] = std::nextafter(static_cast<float>(high + other.getFarthestShift()), FLT_MAX);
        }
        tree.visit([&](const Boxes& boxes) { return boxes.overlapping(min, max); },
                   [&](const BoxTree::Item& item) {
                       for (size_t k = other.begin(item.number); k < other.end(item.number); ++k)
                           intersect(i, k);
                       return false;
                   });
    }
    return lines.finish();
}

} // namespace yol
