#include "SamplePointsGeometry.h"

#include "BoxTree.h"
#include "DerivedGeometry.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"

#include <climits>
#include <Eigen/Eigenvalues>
#include <random>

namespace yol {
namespace {

// Random numbers from 0 to 1 that are the same on every system.
class Random {
  public:
    explicit Random(uint64_t seed) : engine_(seed) {}
    double next() { return static_cast<double>(engine_() >> 11) * 0x1p-53; }

  private:
    std::mt19937_64 engine_;
};

// A place as a mixture of the source's vertices.
struct Place {
    std::vector<int> nodes;
    std::vector<double> weights;
    TripletD point;
};

// Chooses places at random, each part of the source as often as it is large.
class PlaceFinder {
  public:
    PlaceFinder(const Geometry& source, uint64_t seed) : vertices_(source.getVertices()), random_(seed) {
        if (source.getNumElements() > 0) {
            const FloatYOLVector& volumes = source.getElementVolumes();
            addShapes(source.getElementSets(), volumes);
        } else if (source.getNumFaces() > 0) {
            addShapes(source.getFaceSets(), source.getFaceAreas());
        } else {
            const IntYOLVector& lines = source.getLines();
            for (size_t i = 0; i + 1 < lines.size(); i += 2) {
                const float length =
                    (vertices_[static_cast<size_t>(lines[i + 1])] - vertices_[static_cast<size_t>(lines[i])]).length();
                addPart({}, lines[i], lines[i + 1], length);
            }
        }
    }

    bool empty() const { return parts_.empty() || !(parts_.back().end > 0); }

    Place next() { return placeAt(random_.next() * parts_.back().end); }

    // Along lines: the place after a share of their length.
    Place along(double share) { return placeAt(share * parts_.back().end); }

  private:
    struct Part {
        Shape shape; // none: a piece of a line
        int from, to;
        double end; // of the sizes up to here
    };

    void addPart(const Shape& shape, int from, int to, float size) {
        if (isDefined(size) && size != 0)
            parts_.push_back({shape, from, to, (parts_.empty() ? 0 : parts_.back().end) + std::fabs(size)});
    }
    void addShapes(const std::vector<const ShapeSet*>& sets, const FloatYOLVector& sizes) {
        size_t next = 0;
        for (const ShapeSet* set : sets)
            for (size_t i = 0; i < set->size(); ++i)
                addPart((*set)[i], 0, 0, sizes[next++]);
    }

    Place placeAt(double size) {
        auto part =
            std::lower_bound(parts_.begin(), parts_.end(), size, [](const Part& p, double s) { return p.end < s; });
        if (part == parts_.end())
            --part;
        Place place;
        if (!part->shape) {
            const double begin = part == parts_.begin() ? 0 : std::prev(part)->end;
            const double share = std::clamp((size - begin) / (part->end - begin), 0.0, 1.0);
            place.nodes = {part->from, part->to};
            place.weights = {1 - share, share};
        } else {
            place = inShape(part->shape);
        }
        for (size_t i = 0; i < place.nodes.size(); ++i)
            place.point += TripletD(vertices_[static_cast<size_t>(place.nodes[i])]) * place.weights[i];
        return place;
    }

    // Somewhere between the middle of the shape, the middle of one of its faces, and one side of that.
    Place inShape(const Shape& shape) {
        const int count = shape.getNumVertices(), faces = shape.getNumFaces();
        const bool isFace = faces == 1 && count == static_cast<int>(shape.getFace(0).size());
        const auto face = shape.getFace(std::min(faces - 1, static_cast<int>(random_.next() * faces)));
        Place place{
            {shape.getVertices(), shape.getVertices() + count}, std::vector<double>(static_cast<size_t>(count)), {}};
        double cuts[4] = {isFace ? 0 : random_.next(), random_.next(), random_.next(), 1};
        std::sort(cuts, cuts + 3);
        const double ofElement = cuts[0], ofFace = cuts[1] - cuts[0], a = cuts[2] - cuts[1], b = 1 - cuts[2];
        for (double& weight : place.weights)
            weight = ofElement / count;
        const auto side = static_cast<size_t>(random_.next() * static_cast<double>(face.size())) % face.size();
        const size_t next = (side + 1) % face.size();
        if (face.size() == 3) { // the middle would make places near it more frequent
            place.weights[face[(side + 2) % 3]] += ofFace;
        } else {
            for (const LocalNode node : face)
                place.weights[node] += ofFace / static_cast<double>(face.size());
        }
        place.weights[face[side]] += a;
        place.weights[face[next]] += b;
        return place;
    }

    const TripletYOLVector& vertices_;
    Random random_;
    std::vector<Part> parts_;
};

// Takes candidates in order as long as they keep a distance from all taken before.
std::vector<size_t> keepDistance(const std::vector<Place>& candidates, double distance, ProgressTracker& progress) {
    std::unordered_map<uint64_t, std::vector<size_t>> cells;
    const auto cellOf = [&](const TripletD& p, int dx, int dy, int dz) {
        const auto part = [&](double v, int d) {
            return static_cast<uint64_t>(static_cast<int64_t>(std::floor(v / distance)) + d) & 0x1fffff;
        };
        return part(p.x(), dx) | part(p.y(), dy) << 21 | part(p.z(), dz) << 42;
    };
    std::vector<size_t> taken;
    for (size_t i = 0; i < candidates.size(); ++i) {
        progress.increment();
        const TripletD& p = candidates[i].point;
        const auto isFree = [&] {
            for (int n = 0; n < 27; ++n)
                if (const auto cell = cells.find(cellOf(p, n % 3 - 1, n / 3 % 3 - 1, n / 9 - 1)); cell != cells.end())
                    for (const size_t other : cell->second)
                        if ((candidates[other].point - p).length() < distance)
                            return false;
            return true;
        };
        if (!isFree())
            continue;
        taken.push_back(i);
        cells[cellOf(p, 0, 0, 0)].push_back(i);
    }
    return taken;
}

// The largest distance that leaves enough points decides.
std::vector<Place> spaceEvenly(PlaceFinder& finder, size_t count, double accuracy, double extent) {
    std::vector<Place> candidates(
        static_cast<size_t>(static_cast<double>(count) * 12 * std::clamp(accuracy, 0.2, 10.0)));
    static constexpr int tries = 24;
    ProgressTracker progress(UserMsg("Sampling"), false);
    progress.add("Candidates", 1, static_cast<int>(std::min<size_t>(candidates.size() * (tries + 1), INT_MAX)));
    progress.start("Candidates");
    for (Place& place : candidates) {
        progress.increment();
        place = finder.next();
    }
    double low = 0, high = extent;
    std::vector<size_t> best;
    for (int step = 0; step < tries; ++step) {
        const double distance = (low + high) / 2;
        std::vector<size_t> taken = distance > 0 ? keepDistance(candidates, distance, progress) : std::vector<size_t>();
        if (taken.size() < count) {
            high = distance;
            continue;
        }
        low = distance;
        best = std::move(taken);
        if (best.size() == count)
            break;
    }
    std::vector<Place> places;
    for (size_t i = 0; i < count; ++i)
        places.push_back(std::move(candidates[i < best.size() ? best[i] : i]));
    return places;
}

// Where the lines of a grid meet the faces. They run in the direction in which most of the surface looks.
std::vector<Place> makeGrid(const Geometry& source, const SamplePointsGeometry::Options& options) {
    const TripletYOLVector& vertices = source.getVertices();
    const Extents& extents = source.getExtents();
    if (extents.min.isUndefined() || !(options.spacing > 0) || !(options.aspectRatio > 0))
        return {};
    Eigen::Matrix3d spread = Eigen::Matrix3d::Zero();
    for (const Triplet& area : source.getFaceAreaVectors())
        if (!area.hasInvalidComponent() && area.length() > 0) {
            const Eigen::Vector3d v(area.x(), area.y(), area.z());
            spread += v * v.transpose() / v.norm();
        }
    const Eigen::Vector3d normal = Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(spread).eigenvectors().col(2);
    const TripletD n(normal.x(), normal.y(), normal.z());

    // The grid begins in the direction of the first axis that lies in the plane, more or less.
    TripletD u = std::fabs(n.x()) < 0.9 ? TripletD(1, 0, 0) : TripletD(0, 1, 0);
    u -= n * n.dot(u);
    u.normalize();
    TripletD v = n.cross(u);
    if (std::max({v.x(), v.y(), v.z()}) < -std::min({v.x(), v.y(), v.z()}))
        v = -v;
    const double c = std::cos(options.gridAngle), s = std::sin(options.gridAngle);
    const TripletD across = u * c + v * s, along = v * c - u * s;

    const TripletD size = TripletD(extents.max) - TripletD(extents.min);
    const double step = options.spacing * std::max({size.x(), size.y(), size.z()}), reach = size.length() / 2;
    const TripletD middle = TripletD(extents.min) + size * 0.5;
    const auto columns = static_cast<int>(reach / step), rows = static_cast<int>(reach / (step * options.aspectRatio));
    std::vector<Place> places;
    const BoxTree& tree = source.getFaceTree();
    for (int row = -rows; row <= rows; ++row)
        for (int column = -columns; column <= columns; ++column) {
            const TripletD start = middle + across * (column * step) + along * (row * step * options.aspectRatio);
            std::vector<std::pair<double, Place>> hits;
            tree.visit(
                [&](const Boxes& boxes) {
                    unsigned bits = 0;
                    for (int k = 0; k < 8; ++k) {
                        if (!(boxes.min[0][k] <= boxes.max[0][k]))
                            continue;
                        const TripletD low(boxes.min[0][k], boxes.min[1][k], boxes.min[2][k]);
                        const TripletD half = (TripletD(boxes.max[0][k], boxes.max[1][k], boxes.max[2][k]) - low) * 0.5;
                        const TripletD away = low + half - start;
                        bits |= unsigned{(away - n * n.dot(away)).length() <= half.length()} << k;
                    }
                    return bits;
                },
                [&](const BoxTree::Item& item) {
                    const Shape face = tree.getShape(item);
                    const int* const nodes = face.getVertices();
                    const auto corner = [&](int i) {
                        return TripletD(vertices[static_cast<size_t>(nodes[i])]) - start;
                    };
                    for (int i = 2; i < face.getNumVertices(); ++i) {
                        const TripletD a = corner(0), b = corner(i - 1), d = corner(i);
                        const double area = n.dot((b - a).cross(d - a));
                        if (area == 0)
                            continue;
                        const double wa = n.dot(b.cross(d)) / area, wb = n.dot(d.cross(a)) / area, wd = 1 - wa - wb;
                        if (std::min({wa, wb, wd}) < 0)
                            continue;
                        const TripletD point = a * wa + b * wb + d * wd;
                        hits.push_back(
                            {n.dot(point), {{nodes[0], nodes[i - 1], nodes[i]}, {wa, wb, wd}, start + point}});
                        break;
                    }
                    return false;
                });
            std::sort(hits.begin(), hits.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
            double last = -FLT_MAX; // faces share their sides
            for (auto& [height, place] : hits) {
                if (height - last > 1e-6 * reach)
                    places.push_back(std::move(place));
                last = height;
            }
        }
    return places;
}

Place middleOf(std::span<const int> nodes) {
    return {
        {nodes.begin(), nodes.end()}, std::vector<double>(nodes.size(), 1.0 / static_cast<double>(nodes.size())), {}};
}

std::vector<Place> choosePlaces(const Geometry& source, const SamplePointsGeometry::Options& options) {
    using Method = SamplePointsGeometry::Method;
    std::vector<Place> places;
    const bool onlyPoints = source.getNumElements() == 0 && source.getNumFaces() == 0 && source.getLines().empty();
    switch (options.method) {
    case Method::RectangularGrid:
        return makeGrid(source, options);
    case Method::EquallySpaced:
    case Method::Random: {
        const auto count = static_cast<size_t>(std::max(options.count, 0));
        if (onlyPoints)
            break;
        PlaceFinder finder(source, options.method == Method::Random ? options.seed : 1);
        if (finder.empty() || count == 0)
            return {};
        const bool onLines = source.getNumElements() == 0 && source.getNumFaces() == 0;
        if (options.method == Method::EquallySpaced && !onLines) {
            const Extents& extents = source.getExtents();
            return spaceEvenly(finder, count, options.accuracy, (extents.max - extents.min).length());
        }
        for (size_t i = 0; i < count; ++i)
            places.push_back(options.method == Method::Random ? finder.next()
                             : count == 1                     ? finder.along(0.5)
                                          : finder.along(static_cast<double>(i) / static_cast<double>(count - 1)));
        return places;
    }
    case Method::FaceCentre:
        for (const ShapeSet* set : source.getFaceSets())
            for (size_t i = 0; i < set->size(); ++i)
                places.push_back(middleOf(set->getVertices(i)));
        return places;
    case Method::FreeEdge: {
        YOLVector<Edge> edges;
        source.getFreeEdges(edges);
        for (const Edge& edge : edges)
            places.push_back({{edge.firstVertex(), edge.secondVertex()}, {0.5, 0.5}, {}});
        return places;
    }
    case Method::Vertex:
        break;
    }
    for (int v = 0; v < source.getNumVertices(); ++v)
        places.push_back({{v}, {1}, {}});
    return places;
}

} // namespace

void SamplePointsGeometry::doSampling(const Geometry& source, const Options& options) {
    std::vector<Place> places = choosePlaces(source, options);
    const bool isCounted = options.method == Method::EquallySpaced || options.method == Method::Random;
    ReductionUtility reduction = isCounted ? ReductionUtility(true, 1, std::max(options.count, 0)) : options.reduction;
    reduction.initialize(static_cast<int>(places.size()));

    DerivedGeometry samples(source);
    TripletYOLVector normals;
    for (const Place& place : places) {
        if (!reduction.useThisItem())
            continue;
        samples.addMixture(place.nodes, place.weights);
        if (!options.withNormals)
            continue;
        TripletD normal;
        for (size_t i = 0; i < place.nodes.size(); ++i)
            normal += TripletD(source.getVertexNormals()[static_cast<size_t>(place.nodes[i])]) * place.weights[i];
        normal.normalize();
        normals.push_back(Triplet(normal));
    }
    takeOver(*samples.finish());
    if (options.withNormals)
        makeSystemVariable("Normal", std::move(normals), VarLocation::Vertex);
}

} // namespace yol
