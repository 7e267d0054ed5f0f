/*
 * Turns the traced points of streamlines into geometry: each point becomes a vertex, in the order
 * of the parts, and a joined point makes a segment with the vertex before it. Both constructors
 * build vertices and lines first and then store time, number and velocity under the same vertex
 * numbers, from which variables are made on request. Lines through a volume also get an angle for
 * each vertex, with which findDirections carries a direction along them, from piece to piece and
 * across domains. It walks the segments, so after simplify it passes by the vertices left out, and
 * their angles don't count.
 */
#include "Corvane/src/streamlines/StreamGeometry.h"

#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Utilities/parallelFor.h"

#include <numbers>

namespace yol {

namespace {

constexpr double degree = std::numbers::pi / 180;

// Where the items of each part begin among those of all, and at the end how many there are.
template <class F>
std::vector<size_t> findStarts(const StreamParts& parts, F countOf) {
    // One entry more than there are parts: counts of 3, 0 and 2 give 0, 3, 3, 5.
    std::vector<size_t> starts{0};
    for (const StreamPoints& part : parts)
        starts.push_back(starts.back() + countOf(part));
    return starts;
}

std::vector<size_t> findFirstPoints(const StreamParts& parts) {
    return findStarts(parts, [](const StreamPoints& part) { return part.points.size(); });
}

template <class F>
void forEachPart(const StreamParts& parts, F fn) {
    // Parts run at the same time, so fn may write only to the range that belongs to its own part.
    parallelFor(parts.size(), 1, [&](size_t number, size_t) { fn(parts[number], number); });
}

// Filled from all parts at once.
class JoinedInterpolant : public GeneralInterpolant {
  public:
    JoinedInterpolant(const std::string& domain, const StreamParts& parts, const std::vector<size_t>& firstPoints)
        : GeneralInterpolant(domain) {
        const std::vector<size_t> firstNodes = findStarts(parts, [](const auto& part) { return part.nodes.size(); });
        nodes_.resize(firstNodes.back());
        weights_.resize(firstNodes.back());
        offsets_.resize(firstPoints.back() + 1);
        entryDomains_.resize(firstPoints.back());
        forEachPart(parts, [&](const StreamPoints& part, size_t number) {
            // Each point writes the end of its nodes, which is where those of the next point
            // begin. From a first node of 10, points with 4 and 3 nodes write 14 and 17; the 10
            // itself comes from the part before.
            size_t end = firstNodes[number];
            std::ranges::copy(part.nodes, nodes_.data() + end);
            std::ranges::copy(part.weights, weights_.data() + end);
            for (size_t i = 0; i < part.points.size(); ++i)
                offsets_[firstPoints[number] + i + 1] = end += part.points[i].nodeCount;
        });
    }
};

// Over the half of each segment that belongs to the point.
float findTurningAngle(std::span<const StreamPoints::Point> points, size_t i) {
    double length = 0;
    // Reads the point before, so the first point of a part must not be joined.
    if (points[i].isJoined)
        length += (points[i].position - points[i - 1].position).length() / 2;
    if (i + 1 < points.size() && points[i + 1].isJoined)
        length += (points[i + 1].position - points[i].position).length() / 2;
    const double speed = points[i].velocity.length();
    // Length divided by speed is the time the fluid spends here. With a spin of 2, a speed of 3
    // and segments of 0.2 and 0.4 on either side, the length is 0.3, the time 0.1 and the angle
    // 0.2 radians, about 11.5 degrees. Where the fluid rests there is no such time, and the angle
    // is 0.
    return speed > 0 ? static_cast<float>(points[i].spin * length / speed / degree) : 0;
}

TripletD toUnit(TripletD vector) {
    vector.normalize();
    return vector;
}

// The part of a direction that lies across a unit vector; any such direction when nothing is left of it.
TripletD findAcross(const TripletD& wanted, const TripletD& along) {
    // The z axis steps in when the wanted direction runs along the line. If the line itself runs
    // along z, both leave nothing, and x is certain to lie across it.
    for (const TripletD& direction : {toUnit(wanted), TripletD(0, 0, 1)})
        if (const TripletD across = direction - along * direction.dot(along); across.length() > 1e-5)
            return toUnit(across);
    return {1, 0, 0};
}

} // namespace

StreamGeometry::StreamGeometry(const StreamParts& parts, const std::string& object, const std::string& domain)
    : object_(object) {
    setDomain(domain);
    const std::vector<size_t> firstPoints = findFirstPoints(parts);
    // Each joined point makes one segment, so their count tells every part where its own pairs of
    // vertices begin in the list of lines.
    const std::vector<size_t> firstSegments = findStarts(parts, [](const StreamPoints& part) {
        return static_cast<size_t>(std::ranges::count(part.points, true, &StreamPoints::Point::isJoined));
    });
    getVertices().resize(firstPoints.back());
    getLines().resize(2 * firstSegments.back());
    angles_.resize(firstPoints.back());
    forEachPart(parts, [&](const StreamPoints& part, size_t number) {
        int* ends = getLines().data() + 2 * firstSegments[number];
        for (size_t i = 0, vertex = firstPoints[number]; i < part.points.size(); ++i, ++vertex) {
            getVertices()[vertex] = part.points[i].position;
            angles_[vertex] = findTurningAngle(part.points, i);
            if (part.points[i].isJoined) {
                *ends++ = static_cast<int>(vertex) - 1;
                *ends++ = static_cast<int>(vertex);
            }
        }
    });
    setInterpolant(std::make_unique<JoinedInterpolant>(domain, parts, firstPoints));
    takeValues(parts, firstPoints);
}

StreamGeometry::StreamGeometry(const StreamParts& parts, const std::string& object, const Geometry& surface)
    : object_(object) {
    DerivedGeometry lines(surface);
    std::vector<int> corners;
    std::vector<double> weights;
    for (const StreamPoints& part : parts) {
        // Nodes and weights of a part lie in one row without gaps; this moves on by the node count
        // of each point.
        std::ptrdiff_t first = 0;
        for (const StreamPoints::Point& point : part.points) {
            corners.assign(part.nodes.begin() + first, part.nodes.begin() + first + point.nodeCount);
            weights.assign(part.weights.begin() + first, part.weights.begin() + first + point.nodeCount);
            first += point.nodeCount;
            // Points are added one after another, because takeValues later counts vertices in just
            // this order, and a segment takes vertex - 1 for the point before. The angles stay
            // empty here, which is how findDirections knows to leave surfaces out.
            const int vertex = lines.addMixture(corners, weights);
            if (point.isJoined)
                lines.addLine(vertex - 1, vertex);
        }
    }
    setDomain(surface.getDomain());
    takeOver(*lines.finish());
    takeValues(parts, findFirstPoints(parts));
}

// Needs the vertices in the order of the points. The arrays must be filled before the variables
// are asked for at the end, since makeFundamentalVariable makes them from these arrays.
void StreamGeometry::takeValues(const StreamParts& parts, const std::vector<size_t>& firstPoints) {
    times_.resize(firstPoints.back());
    numbers_.resize(firstPoints.back());
    velocities_.resize(firstPoints.back());
    forEachPart(parts, [&](const StreamPoints& part, size_t number) {
        size_t vertex = firstPoints[number];
        for (const StreamPoints::Point& point : part.points) {
            times_[vertex] = point.time;
            numbers_[vertex] = static_cast<float>(point.number);
            velocities_[vertex++] = point.velocity;
        }
    });
    // Stored ones are handed on to what is made of the lines.
    getVariable(getTimeName(object_));
    getVariable(getNumberName(object_));
}

std::unique_ptr<Variable> StreamGeometry::makeFundamentalVariable(const std::string& name, VarLocation location) {
    const auto scalar = [](const FloatYOLVectorConcrete& values) {
        FloatYOLVectorConcrete same;
        same.share(values, 0, values.size());
        return std::make_unique<ScalarVariable>(std::move(same), VarType::Local);
    };
    if (location == VarLocation::Vertex) {
        if (name == getTimeName(object_))
            return scalar(times_);
        if (name == getNumberName(object_))
            return scalar(numbers_);
        // On surfaces there are no angles, so the name goes on to the base class like any unknown
        // one.
        if (name == "Vorticity Angle on " + object_ + " - internal" && !angles_.empty())
            return scalar(angles_);
        if (name == velocityName) {
            TripletYOLVector same;
            same.share(velocities_, 0, velocities_.size());
            return std::make_unique<VectorVariable>(std::move(same), VarType::Local);
        }
    }
    return Geometry::makeFundamentalVariable(name, location);
}

void StreamGeometry::simplify() {
    const auto getDirection = [&](int from, int to) {
        return toUnit(TripletD(getVertices().data()[to] - getVertices().data()[from]));
    };
    IntYOLVector kept;
    for (size_t i = 0; i < getLines().size(); i += 2) {
        const int from = getLines()[i], to = getLines()[i + 1];
        // A segment is merged only if it begins where the last kept one ends and turns by no more
        // than about 2.6 degrees, whose cosine is 0.999. It is compared with the whole merged
        // segment, so slow bends add up: of three equal steps at 0, 2 and 4 degrees the first two
        // merge into one at 1 degree, and the third, 3 degrees off, starts anew.
        if (!kept.empty() && kept.back() == from &&
            1 - getDirection(kept[kept.size() - 2], from).dot(getDirection(from, to)) <= 0.001)
            kept.back() = to;
        else
            kept.insert(kept.end(), {from, to});
    }
    getLines() = std::move(kept);
    // What was cached may rest on the old segments.
    clearCache();
}

// Pieces of lines are runs of segments. One that begins where another piece of its line has ended goes on with the
// direction there; behind a periodic boundary it begins anew.
void StreamGeometry::findDirections(const std::vector<StreamGeometry*>& domains, const Triplet& initial) {
    struct Piece {
        size_t domain, begin, end; // the last two in the list of segments
        float start;               // a time
    };
    std::vector<Piece> pieces;
    std::vector<TripletYOLVector> directions;
    for (size_t d = 0; d < domains.size(); ++d) {
        const IntYOLVector& lines = domains[d]->getLines();
        // Surfaces get an empty entry too, so that the numbers in this list stay those of the
        // domains.
        directions.emplace_back(domains[d]->angles_.size());
        for (size_t i = 0; i < lines.size() && !domains[d]->angles_.empty(); i += 2) {
            // A segment that doesn't begin at the end of the one before it opens a new piece. The
            // time counts without its sign, because it may run below 0 on lines traced backward.
            if (i == 0 || lines[i - 1] != lines[i])
                pieces.push_back({d, i, i, std::fabs(domains[d]->times_[static_cast<size_t>(lines[i])])});
            pieces.back().end = i + 2;
        }
    }
    // A piece can only go on from one whose end is already known, so those nearer to the seed in
    // time come first, whatever their domain.
    std::ranges::stable_sort(pieces, {}, &Piece::start);

    std::map<std::pair<float, float>, std::pair<Triplet, TripletD>> ends; // by number and time: place and direction
    for (const auto& [domain, begin, end, start] : pieces) {
        const StreamGeometry& part = *domains[domain];
        const IntYOLVector& lines = part.getLines();
        const auto first = static_cast<size_t>(lines[begin]), last = static_cast<size_t>(lines[end - 1]);
        // Along a line that is followed against time the fluid turns the other way round.
        const double sense = part.times_[last] < part.times_[first] ? -1 : 1;
        TripletD direction(initial);
        const auto turnAt = [&](size_t vertex, bool withFluid) {
            const TripletD along = toUnit(TripletD(part.velocities_[vertex]));
            const double angle = withFluid ? part.angles_[vertex] * degree * sense : 0;
            // The old direction is first laid across the line, as only then do the two terms below
            // make a plain rotation about it. Along x, a direction of z turned by 90 degrees
            // becomes -y.
            direction = findAcross(direction, along);
            direction = direction * std::cos(angle) + along.cross(direction) * std::sin(angle);
            directions[domain][vertex] = Triplet(direction);
        };
        // Matches number and time exactly, so a line must enter a domain with the very time at
        // which it left the last.
        const auto before = ends.find({part.numbers_[first], part.times_[first]});
        // Number and time also agree behind a periodic boundary, so the place decides: a piece
        // that spans 2 goes on only if the other ended within 0.02 of it.
        const float size = (part.getVertices()[last] - part.getVertices()[first]).length();
        const bool goesOn =
            before != ends.end() && (before->second.first - part.getVertices()[first]).length() <= 0.01f * size;
        if (goesOn)
            direction = before->second.second;
        // The angle at the first vertex covers the first half of its segment; the end of the piece
        // before has covered its own last half. A piece that begins anew shows the initial
        // direction unturned.
        turnAt(first, goesOn);
        for (size_t i = begin + 1; i < end; i += 2)
            turnAt(static_cast<size_t>(lines[i]), true);
        ends[{part.numbers_[last], part.times_[last]}] = {part.getVertices()[last], direction};
    }
    for (size_t d = 0; d < domains.size(); ++d)
        if (!domains[d]->angles_.empty())
            domains[d]->makeSystemVariable(domains[d]->getDirectionName(), std::move(directions[d]),
                                           VarLocation::Vertex);
}

VectorVariable* StreamGeometry::getDirections() const {
    // The cast rests on findDirections, which stores vectors under this name.
    return static_cast<VectorVariable*>(findVariable(getDirectionName()));
}

} // namespace yol
