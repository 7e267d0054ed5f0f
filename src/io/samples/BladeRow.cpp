/*
 * Computes the shape of a blade row, the flow through it and its mesh from a few numbers. slopeAt
 * gives the direction of the gas, angleAt its integral, the blade's middle line, together with the
 * blade's width. flowAt and makePassage both build on angleAt, so that flow and mesh follow the
 * same blade surfaces. makeRing turns copies of one passage around the axis and joins them. Angles
 * are in radians, and radius, axial speed and blade length must not be zero.
 */
#include "io/samples/BladeRow.h"

#include "io/samples/BlockMesh.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace resultswriter {

namespace {

using std::numbers::pi;

// From 0 to 1 with level ends, and its integral from 0.
double blend(double s) {
    return s <= 0 ? 0 : s >= 1 ? 1 : s * s * (3 - 2 * s);
}
// From 1 on the blend is 1, so the integral grows evenly from the 0.5 reached there: at 1.5 it is
// 1.
double blendIntegral(double s) {
    return s <= 0 ? 0 : s >= 1 ? s - 0.5 : s * s * s * (1 - s / 2);
}

// The thickness of an aerofoil along its length, 1 at its thickest; round in front and sharp behind.
double profile(double s) {
    if (s <= 0 || s >= 1)
        return 0;
    // About 1 at s = 0.3. At s = 1 the factors subtracted add up to 0.2969 as well, so the
    // thickness ends in 0 without a step.
    return 10 * (0.2969 * std::sqrt(s) - s * (0.126 + s * (0.3516 - s * (0.2843 - 0.1036 * s))));
}

// Moves evenly spaced fractions towards both ends, where the flow changes most.
double crowd(double fraction, double strength) {
    // The ends and the middle stay in place; with strength 1.6, 0.25 moves to about 0.14. Strength
    // 0 would divide by zero, hence its own case.
    return strength == 0 ? fraction : 0.5 * (1 + std::tanh(strength * (2 * fraction - 1)) / std::tanh(strength));
}

Position rotate(const Position& p, double angle) {
    const double c = std::cos(angle);
    const double s = std::sin(angle);
    return {c * p[0] - s * p[1], s * p[0] + c * p[1], p[2]};
}

} // namespace

double BladeRow::pitch() const {
    return 2 * pi / blades;
}

// Change of angle per length along z for gas that moves with the blades' frame. Without swirl, at
// radius 1, angular velocity 5 and axial speed 10, it is -0.5.
double BladeRow::slopeAt(double z, double r) const {
    const double turning = blend((z - leadingEdge) / (trailingEdge - leadingEdge));
    const double swirl = inletSwirl + (outletSwirl - inletSwirl) * turning;
    return (swirl / r - angularVelocity * r) / (r * axialSpeed);
}

double BladeRow::halfWidthAt(double z, double r) const {
    const double length = trailingEdge - leadingEdge;
    const double slope = r * slopeAt(z, r);
    // The thickness is measured across the blade, so the root widens it to what a cut around the
    // axis meets; dividing by r makes it an angle. Outside the blade the profile, and so the
    // width, is 0.
    return 0.5 * thickness * length * profile((z - leadingEdge) / length) * std::sqrt(1 + slope * slope) / r;
}

// The middle line is where the gas goes; it crosses z = 0 at angle 0, so that the lines of two rows meet there.
BladeRow::Angle BladeRow::angleAt(double z, double r) const {
    const double length = trailingEdge - leadingEdge;
    // Integral of the blend over z. Taking away its value at 0 below makes the camber 0 there.
    const auto turned = [&](double z) { return length * blendIntegral((z - leadingEdge) / length); };
    Angle angle;
    angle.camber =
        ((inletSwirl / r - angularVelocity * r) * z + (outletSwirl - inletSwirl) / r * (turned(z) - turned(0))) /
        (r * axialSpeed);
    angle.camberSlope = slopeAt(z, r);
    angle.halfWidth = halfWidthAt(z, r);
    // The profile starts with a root, whose slope is infinite at the leading edge; a difference
    // over 8 % of the length stays finite.
    const double step = 0.04 * length;
    angle.widthSlope = (halfWidthAt(z + step, r) - halfWidthAt(z - step, r)) / (2 * step);
    return angle;
}

BladeRow::Flow BladeRow::flowAt(const Position& position) const {
    const double r = std::hypot(position[0], position[1]);
    const double z = position[2];
    const Angle angle = angleAt(z, r);
    const double fromBlade = std::atan2(position[1], position[0]) - angle.camber;
    // Folds the angle into one pitch. floor also does this for negative angles: with a pitch of
    // 0.5, -0.1 becomes 0.4.
    const double behind = fromBlade - pitch() * std::floor(fromBlade / pitch());
    const double room = pitch() - 2 * angle.halfWidth;
    // 0 on the surface of one blade and 1 on that of the next; points inside a blade are moved to
    // its surface.
    const double across = std::clamp((behind - angle.halfWidth) / room, 0.0, 1.0);
    const double along = (z - leadingEdge) / (trailingEdge - leadingEdge);

    // Gas is faster on the side towards which the blades bend.
    const double loading = thickness > 0 && along > 0 && along < 1 ? 3.5 * along * (1 - along) * (1 - along) : 0;
    const double side = outletSwirl > inletSwirl ? 1 : -1;
    // Less room means faster gas: with 0.8 of the pitch free, 1.25 times the speed. The loading
    // adds on one side what it takes on the other, so the mean over the passage stays.
    const double axial = axialSpeed * pitch() / room * (1 + loading * side * (across - 0.5));
    // At across 0 the slope is that of camber plus half width, at 1 of camber minus half width, so
    // the gas runs along both surfaces.
    const double around = r * axial * (angle.camberSlope + angle.widthSlope * (1 - 2 * across));

    Flow flow;
    flow.speed = std::hypot(axial, around);
    if (thickness > 0) {
        const double span = shroud - hub;
        const double fromWall = std::min(r - hub, shroud - r) / (0.025 * span);
        // Ahead of the blade the slow layer fades within a few hundredths of its length, behind it
        // only over about a whole length, as a wake.
        const double reach = along < 0 ? std::exp(along / 0.04) : along > 1 ? std::exp((1 - along) / 0.7) : 1;
        // Grows from 1.2 % of the span at the leading edge to 5.2 % one length behind the trailing
        // edge, then no further.
        const double layer = span * (0.012 + 0.02 * std::clamp(along, 0.0, 2.0));
        const double fromSide = std::min(across, 1 - across) * room * r / layer;
        const double bladePart = 1 - reach * std::exp(-fromSide * fromSide);
        // On a blade, the hub or the shroud the deficit is 1 and the gas stands still.
        flow.deficit = 1 - bladePart * std::tanh(std::max(0.0, fromWall));
    }
    const double factor = 1 - flow.deficit;
    const double c = position[0] / r;
    const double s = position[1] / r;
    flow.velocity = {-s * around * factor, c * around * factor, axial * factor};
    return flow;
}

std::array<int, 3> BladeRow::passageCells(int64_t cells) const {
    const double middle = 0.5 * (hub + shroud);
    const std::array<double, 3> lengths{2 * (end - begin), shroud - hub, middle * pitch()};
    std::array<int, 3> counts = cellsAlong(lengths, cells);
    // axialCells needs four: two along the blade and one on either side. With three, the bounds of
    // its clamp would cross.
    counts[0] = std::max(counts[0], 4);
    return counts;
}

// With the default edges, 20 cells give 4, 12 and 4.
std::array<int, 3> BladeRow::axialCells(int cells) const {
    const int alongBlade = std::max(2, static_cast<int>(std::lround(0.6 * cells)));
    const int others = cells - alongBlade;
    const double front = (leadingEdge - begin) / (leadingEdge - begin + end - trailingEdge);
    const int inFront = std::clamp(static_cast<int>(std::lround(front * others)), 1, others - 1);
    return {inFront, alongBlade, others - inFront};
}

Zone BladeRow::makePassage(int64_t cells) const {
    return makePassage(passageCells(cells));
}

Zone BladeRow::makePassage(const std::array<int, 3>& cells) const {
    const auto [front, blade, back] = axialCells(cells[0]);
    const auto axialPosition = [&, front = front, blade = blade, back = back](double fraction) {
        // The fraction is a whole number divided by the cell count; rounding gets that number
        // back, so that vertices lie exactly on both edges.
        const double i = std::round(fraction * cells[0]);
        if (i <= front)
            return begin + (leadingEdge - begin) * i / front;
        // The cosine makes cells small near both edges of the blade.
        if (i < front + blade)
            return leadingEdge + (trailingEdge - leadingEdge) * 0.5 * (1 - std::cos(pi * (i - front) / blade));
        return trailingEdge + (end - trailingEdge) * (i - front - blade) / back;
    };
    const double crowding = thickness > 0 ? 1.6 : 0.0;

    BlockMesh mesh;
    mesh.cells = cells;
    mesh.position = [&](double i, double j, double k) {
        const double z = axialPosition(i);
        const double r = hub + (shroud - hub) * crowd(j, crowding);
        const Angle angle = angleAt(z, r);
        // Runs from the surface of one blade to that of the next. The first and last layers differ
        // only by a turn of one pitch wherever the blade has no width, which makeRing relies on.
        const double theta = angle.camber + angle.halfWidth + (pitch() - 2 * angle.halfWidth) * crowd(k, crowding);
        return Position{r * std::cos(theta), r * std::sin(theta), z};
    };
    mesh.surface = [&, front = front, blade = blade](BlockMesh::Side side, int i, int, int) {
        constexpr const char* names[] = {" inlet", " outlet", " hub", " shroud", " periodic 1", " periodic 2"};
        // Only the k sides touch blades, and only in the cells between the edges; before and
        // behind, they are periodic.
        const bool isBlade = side >= BlockMesh::kLow && i >= front && i < front + blade;
        return name + (isBlade ? " blade" : names[side]);
    };
    return mesh.makeZone(name, {name + " passage"});
}

Zone BladeRow::makeRing(int64_t cells) const {
    const std::array<int, 3> counts = passageCells(std::max<int64_t>(1, cells / blades));
    const Zone passage = makePassage(counts);
    const auto [front, blade, back] = axialCells(counts[0]);
    const size_t row = counts[0] + 1;
    const size_t layer = row * (counts[1] + 1);
    // Adding this to a vertex of the first k layer gives its partner in the last.
    const size_t lastLayer = layer * counts[2];

    // Passages share the vertices between them, except on the blade, which has two sides.
    Zone ring;
    ring.name = name;
    ring.volumes = passage.volumes;
    ElementSet& elements = ring.elementSets.emplace_back();
    std::vector<int32_t> numbers(passage.vertices.size());
    std::vector<int32_t> firstNumbers;
    const auto isShared = [&, front = front, blade = blade](size_t vertex) {
        const auto i = static_cast<int>(vertex % row);
        // The edges themselves are shared, since the blade has no width there. With 4, 12 and 4
        // cells, only i from 5 to 15 is doubled.
        return i <= front || i >= front + blade;
    };
    for (int p = 0; p < blades; ++p) {
        const std::vector<int32_t> before = std::exchange(numbers, std::vector<int32_t>(passage.vertices.size()));
        for (size_t v = 0; v < numbers.size(); ++v) {
            if (p > 0 && v < layer && isShared(v)) {
                // The low side of this passage is the high side of the one before.
                numbers[v] = before[v + lastLayer];
            } else if (p == blades - 1 && v >= lastLayer && isShared(v)) {
                // The last passage closes the ring on the vertices of the first.
                numbers[v] = firstNumbers[v - lastLayer];
            } else {
                ring.vertices.push_back(rotate(passage.vertices[v], p * pitch()));
                // Taken after push_back, as vertex numbers start at 1.
                numbers[v] = static_cast<int32_t>(ring.vertices.size());
            }
        }
        if (p == 0)
            firstNumbers = numbers;
        for (const int32_t vertex : passage.elementSets[0].vertices)
            elements.vertices.push_back(numbers[vertex - 1]);
    }
    for (const Surface& surface : passage.surfaces) {
        // These sides now lie inside the ring, between passages.
        if (surface.name.find(" periodic ") != std::string::npos)
            continue;
        Surface& whole = ring.surfaces.emplace_back();
        whole.name = surface.name;
        for (int p = 0; p < blades; ++p)
            for (const Surface::Face& face : surface.faces)
                whole.faces.push_back({face.element + p * passage.elementSets[0].size(), face.localFace});
    }
    return ring;
}

} // namespace resultswriter
