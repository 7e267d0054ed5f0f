#include "yol/DataInterfaceCGNS/RigidTurn.h"

namespace yol {

namespace {

TripletD findMean(const std::vector<Triplet>& values) {
    TripletD sum;
    for (const Triplet& value : values)
        sum += TripletD(value);
    return sum * (1. / double(values.size()));
}

// The turn that comes closest to some velocities, by least squares.
struct Turn {
    TripletD centre, atCentre, rate;
    double varying = 0, unlike = 0; // sums of squares: of what differs from the mean, and from the turn

    Turn(const std::vector<Triplet>& places, const std::vector<Triplet>& velocities)
        : centre(findMean(places)), atCentre(findMean(velocities)) {
        TripletD momentum, inertia[3];
        double size = 0;
        for (size_t i = 0; i < places.size(); ++i) {
            const TripletD arm = TripletD(places[i]) - centre, velocity = TripletD(velocities[i]) - atCentre;
            momentum += arm.cross(velocity);
            varying += velocity.dot(velocity);
            size += arm.dot(arm);
            for (size_t c = 0; c < 3; ++c)
                inertia[c] -= arm * arm[c];
        }
        constexpr double ofLine = 1e-9; // places on one line don't tell of a turn about it
        for (size_t c = 0; c < 3; ++c)
            inertia[c][c] += size * (1 + ofLine);
        const auto& [x, y, z] = inertia;
        if (const double all = x.dot(y.cross(z)); all > 0)
            rate = TripletD(momentum.dot(y.cross(z)), x.dot(momentum.cross(z)), x.dot(y.cross(momentum))) * (1 / all);
        unlike = varying - rate.dot(momentum);
    }
    TripletD velocityAt(const TripletD& place) const { return atCentre + rate.cross(place - centre); }
};

// How fast all moves away from the axis, as a share of the turn.
double findSpread(const Turn& turn, const std::vector<Triplet>& places, const std::vector<Triplet>& velocities) {
    const double speed = turn.rate.length();
    const TripletD axis = turn.rate / speed;
    double outwards = 0, size = 0;
    for (size_t i = 0; i < places.size(); ++i) {
        TripletD arm = TripletD(places[i]) - turn.centre;
        arm -= axis * arm.dot(axis);
        outwards += arm.dot(TripletD(velocities[i]));
        size += arm.dot(arm);
    }
    return outwards / (size * speed);
}

// Whether the mesh gets wider, along the direction in which all moves, where that is faster.
bool widensWithSpeed(const Turn& turn, const TripletD& direction, std::span<const float> vertices) {
    double widths = 0, speeds = 0, ofWidth = 0, ofSpeed = 0, ofBoth = 0;
    for (size_t v = 0; v + 2 < vertices.size(); v += 3) {
        const TripletD place(vertices[v], vertices[v + 1], vertices[v + 2]);
        const double width = std::abs(direction.dot(place - turn.centre)),
                     speed = std::abs(direction.dot(turn.velocityAt(place)));
        widths += width;
        speeds += speed;
        ofWidth += width * width;
        ofSpeed += speed * speed;
        ofBoth += width * speed;
    }
    const double count = double(vertices.size() / 3);
    ofWidth -= widths * widths / count;
    ofSpeed -= speeds * speeds / count;
    ofBoth -= widths * speeds / count;
    constexpr double leastCorrelation = 0.9;
    return ofBoth > leastCorrelation * std::sqrt(std::max(ofWidth * ofSpeed, 0.));
}

} // namespace

bool isRigidTurn(const std::vector<Triplet>& places, const std::vector<Triplet>& velocities,
                 std::span<const float> vertices, bool isPlane) {
    // Shares of squares. Solvers differ in where they see the middle of a cell.
    constexpr double leastChange = 1e-8, mostUnlike = 1e-3, mostAside = 1e-6;
    constexpr double mostAlong = 1e-5; // a swirl may pass a turning zone much slower than it turns
    if (places.empty() || places.size() != velocities.size())
        return false;
    double all = 0;
    TripletD fastest;
    for (const Triplet& each : velocities) {
        const TripletD velocity(each);
        all += velocity.dot(velocity);
        if (velocity.dot(velocity) > fastest.dot(fastest))
            fastest = velocity;
    }
    const Turn turn(places, velocities);
    const double along = turn.atCentre.dot(turn.rate);
    if (!(turn.varying > leastChange * all) || turn.unlike > mostUnlike * turn.varying ||
        along * along * double(places.size()) > mostAlong * all * turn.rate.dot(turn.rate))
        return false;
    constexpr double mostSpread = 5e-3; // a film on a disc is thrown off
    if (std::abs(findSpread(turn, places, velocities)) > mostSpread)
        return false;
    const double speed = fastest.length();
    const TripletD direction = fastest / speed;
    double aside = 0;
    for (const Triplet& velocity : velocities) {
        const TripletD part = direction.cross(TripletD(velocity));
        aside += part.dot(part);
    }
    if (aside > mostAside * all)
        return true;
    constexpr double atAxis = 0.01; // of the highest speed
    return isPlane ? std::abs(direction.dot(turn.velocityAt(TripletD()))) < atAxis * speed
                   : widensWithSpeed(turn, direction, vertices);
}

} // namespace yol
