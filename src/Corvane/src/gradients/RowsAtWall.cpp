#include "Corvane/src/gradients/RowsAtWall.h"

#include "Corvane/src/gradients/Eddies.h"
#include "Corvane/src/gradients/LawOfTheWall.h"
#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/forFaces.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

namespace yol {

namespace {

constexpr double certain = 7;     // in errors
constexpr double farApart = 15;   // the same
constexpr double straight = 50;   // the same across a stronger flow
constexpr double leftBehind = 20; // the same of a wall that the flow beside it leaves behind
constexpr double slight = 0.05;   // beside the flow
constexpr double apart = 0.5;     // beside a motion
constexpr double near = 0.5;      // beside the first cell: a wall at rest, as far as few cells tell
constexpr size_t enough = 4;      // cells that tell a velocity on the wall, and how certain it is

constexpr int none = -1, several = -2; // walls at a node

using OtherCells = std::array<TripletD, RowsAtWall::longest + 1 - enough>;

} // namespace

// How the velocities of a row go on to the wall.
struct OnWall {
    TripletD place, inwards;
    double area;
    std::span<const Turn> copies; // of the wall, around an axis
    double lean;                  // how far the first cell lies aside, beside its depth
    TripletD velocity{}, bySolver{};
    TripletD byViscosity{}; // its part in the latter, where it changes
    OtherCells changes{};   // of that velocity with each further cell
    TripletD third{};       // its change with the third cell
    TripletD beside{};      // in the first one
    TripletD beyond{};      // in the last one
    double weight = 0;      // the more certain cells are, the more they count
    size_t cells = 0;
    bool isInEdge = false;  // between two walls
    bool isByLaw = false;   // of turbulent flows
    bool isDriving = false; // what lies beyond the cells beside the wall is at rest: nothing else moves these

    // A solver takes the slope on the wall as that to the first cell, and the viscosity as that in it: where the flow
    // bends, or is more viscous at the wall, it seems to slip a little.
    const TripletD& findSlip() const { return bySolver.length() < velocity.length() ? bySolver : velocity; }
    double findError() const {
        return std::sqrt(std::transform_reduce(changes.begin(), changes.end(), 0., std::plus(),
                                               [](const TripletD& change) { return change.dot(change); }));
    }
    bool isAtRest() const { // some solvers let the flow slip a little there
        return !isDriving && findSlip().length() <= certain * findError() + slight * beside.length();
    }
};

// The flow in the cells of a row, up to the first one that has none.
struct RowsAtWall::FlowInRow {
    size_t size = 0;
    std::array<TripletD, longest> velocities;
    std::array<double, longest> depths, viscosities;
    double byDensity = NAN;     // the viscosity in the first one
    bool isUnderEddies = false; // the last one

    std::span<TripletD> getVelocities() { return {velocities.data(), size}; }
    std::span<const double> getDepths() const { return {depths.data(), size}; }
    std::span<const double> getViscosities() const { return {viscosities.data(), size}; }
    bool isTurbulent() const { return size >= enough && isUnderEddies && byDensity > 0; }
};

namespace {

// From the depths of the cells' middles.
double findFarSide(std::span<const double> depths) {
    return std::accumulate(depths.begin(), depths.end(), 0.,
                           [](double near, double middle) { return 2 * middle - near; });
}

// What few cells miss. A parabola that comes to rest on the far side of a gap is what flows there: then it tells how
// the wall moves on this one.
TripletD findMissed(const TripletD& beside, double speedBeyond) {
    const double speed = beside.length();
    return speed > 0 ? beside * std::clamp(speedBeyond / speed, 2 * slight / certain, near / certain) : beside;
}

// By what part the flow is more viscous with each metre from the wall.
double findThickening(std::span<const double> depths, std::span<const double> viscosities) {
    return viscosities.size() > 1 && viscosities[0] > 0 && viscosities[1] > 0
               ? std::log(viscosities[1] / viscosities[0]) / (depths[1] - depths[0])
               : 0;
}

// Each further cell tells one more bend, and with that another velocity on the wall. While these differ by a good part
// of it, the wall may be at rest: as beside a flow that pulsates, or a jet along it. Where the flow bends evenly, as
// between a piston and its bore, they don't differ, and tell how the wall moves, however slow that is.
void goOnToWall(std::span<TripletD> velocities, std::span<const double> depths, double thickening, OnWall& end) {
    end.beside = velocities.front();
    end.beyond = velocities.back();
    end.cells = velocities.size();
    end.isDriving = end.cells >= enough && std::all_of(velocities.begin() + 2, velocities.end(), [&](const auto& next) {
                        return next.length() < slight * slight * end.beside.length();
                    });
    const double far = findFarSide(depths);
    TripletD slope, bend, beyond;
    double way = 1, wayBeyond = 1;
    for (size_t order = 0; order < velocities.size(); ++order) { // by Newton's divided differences
        const TripletD change = velocities[0] * way;
        if (order < enough)
            end.velocity += change;
        if (order + 1 >= enough)
            end.changes[order + 1 - enough] = change;
        if (order == 1)
            slope = velocities[0];
        if (order == 2) {
            bend = velocities[0];
            end.third = change;
        }
        beyond += velocities[0] * wayBeyond;
        way *= -depths[order];
        wayBeyond *= far - depths[order];
        for (size_t i = 0; i + order + 1 < velocities.size(); ++i)
            velocities[i] = (velocities[i + 1] - velocities[i]) / (depths[i + order + 1] - depths[i]);
    }
    end.byViscosity = slope * (thickening * depths[0] * depths[0]);
    end.bySolver = end.velocity + bend * (depths[0] * depths[0]) + end.byViscosity;
    if (end.cells < enough)
        end.changes[0] = findMissed(
            end.beside, std::min(beyond.length(), (beyond + bend * std::pow(far - depths.back(), 2)).length()));
}

// In a turbulent flow the first two cells tell it by the law of the wall. That is as certain as how strong eddies are:
// without them the velocity would go on evenly.
void goOnByLaw(std::span<const TripletD> velocities, std::span<const double> depths, double viscosity, OnWall& end) {
    const TripletD change = velocities[1] - velocities[0];
    const double part = LawOfTheWall(depths[0], depths[1], change.length(), viscosity).findPart(0);
    end.beside = velocities.front();
    end.beyond = velocities.back();
    end.cells = velocities.size();
    end.velocity = end.bySolver = velocities[0] + change * part;
    end.byViscosity = change * (part + depths[0] / (depths[1] - depths[0]));
    end.changes[0] = end.byViscosity * (1 / certain);
    end.isByLaw = true;
}

void addWithCopies(const MovingPoint& point, std::span<const Turn> copies, std::vector<MovingPoint>& points) {
    points.push_back(point);
    for (const Turn& turn : copies)
        points.push_back({turn.place(point.place), turn.direction(point.area), turn.direction(point.velocity)});
}

// Nothing passes a wall: so what cells seem to have across it tells only how one moves against its own face.
template <class F>
RigidMotion findMotion(const std::vector<OnWall>& ends, F velocityOf) {
    constexpr double along = 100;    // beside that
    std::vector<MovingPoint> points; // their weights stand for areas
    for (const OnWall& end : ends)
        addWithCopies({end.place, end.inwards * end.weight, velocityOf(end)}, end.copies, points);
    return RigidMotion(points, along);
}

template <class F>
double addUp(const std::vector<OnWall>& ends, F valueOf) {
    return std::transform_reduce(ends.begin(), ends.end(), 0., std::plus(), valueOf);
}

template <class F>
double addUpSquares(const std::vector<OnWall>& ends, F velocityOf) {
    return addUp(ends, [&](const OnWall& end) {
        const TripletD velocity = velocityOf(end);
        return end.weight * velocity.dot(velocity);
    });
}

double addUpErrors(const std::vector<OnWall>& ends) {
    return addUp(ends, [](const OnWall& end) { return end.weight * std::pow(end.findError(), 2); });
}

void weigh(std::vector<OnWall>& ends) {
    const double area = addUp(ends, std::mem_fn(&OnWall::area)),
                 beside = addUp(ends, [](const OnWall&end) { return end.area * end.beside.length(); }) / area;
    for (OnWall& end : ends) {
        const double error = std::hypot(end.findError(), slight * slight * beside);
        end.weight = error > 0 ? end.area / (error * error) : 0;
    }
    const double whole = addUp(ends, std::mem_fn(&OnWall::weight));
    for (OnWall& end : ends)
        end.weight *= whole > 0 ? area / whole : 0;
}

// What the cells tell across the direction in which they are the least certain. That is much only where the flow hardly
// bends there: in a layer that turns with its height it does, and the wall may be at rest.
std::vector<OnWall> lookAcross(std::vector<OnWall> ends) {
    std::erase_if(ends, [](const OnWall& end) { return end.cells < enough || end.isByLaw; });
    for (OnWall& end : ends) {
        TripletD& most = *std::ranges::max_element(end.changes, {}, &TripletD::length);
        if (most.length() > end.third.length())
            std::swap(most, end.third);
        const TripletD& doubt = end.third;
        const double square = doubt.dot(doubt);
        if (!(square > 0))
            continue;
        const auto turn = [&](TripletD& velocity) { velocity -= doubt * (velocity.dot(doubt) / square); };
        turn(end.velocity);
        turn(end.bySolver);
        std::ranges::for_each(end.changes, turn);
    }
    weigh(ends);
    return ends;
}

// How the wall moves if it is one body. What is uncertain in the cells may go one way here and another one there, as
// under a jet onto a belt: they know that together better than each for itself.
struct CommonMotion {
    explicit CommonMotion(const std::vector<OnWall>& ends) : motion(findMotion(ends, std::mem_fn(&OnWall::findSlip))) {
        const auto findMoved = [&](const RigidMotion& ofWall) {
            return addUpSquares(ends, [&](const OnWall& end) { return ofWall.at(end.place); });
        };
        proof.moved = findMoved(motion);
        for (size_t i = 0; i < OtherCells().size(); ++i)
            proof.errors += findMoved(findMotion(ends, [&](const OnWall& end) { return end.changes[i]; }));
        proof.scatter = addUpSquares(ends, [&](const OnWall& end) { return end.findSlip() - motion.at(end.place); });
        proof.beside = addUpSquares(ends, std::mem_fn(&OnWall::beside));
        proof.beyond = addUpSquares(ends, std::mem_fn(&OnWall::beyond));
        proof.errorsOfEach = addUpErrors(ends);
    }

    RigidMotion motion;
    RowsAtWall::Proof proof;
};

// The motion of a wall that tells the friction on it better than the cells alone. Those that are certain, each for
// itself, and still differ aren't beside one body. Below thick cells a wall at rest looks as if it moved, but its speed
// is never as certain as how much that of the flow changes up to there. One that drags the flow along does move: there
// half as certain is better than the cells' slopes. So it is where the viscosity changes, or eddies begin: these slopes
// don't go with that in the first cells.
std::optional<RigidMotion> findSharp(const std::vector<OnWall>& ends, const RowsAtWall::Proof& common) {
    constexpr double sharp = 0.1, exact = 0.002; // beside that change
    const RigidMotion motion = findMotion(ends, std::mem_fn(&OnWall::velocity));
    const double change = addUpSquares(ends, [&](const OnWall& end) { return end.beside - motion.at(end.place); });
    const double rounding = exact * exact * change;
    const bool isBent = addUpSquares(ends, std::mem_fn(&OnWall::byViscosity)) > rounding;
    const bool isOneBody =
        common.scatter < std::min(farApart * farApart * (addUpErrors(ends) + rounding), apart * apart * change);
    if (!isOneBody || common.errors >= std::pow(common.drags() || isBent ? apart : sharp, 2) * change)
        return {};
    return isBent ? findMotion(ends, std::mem_fn(&OnWall::bySolver)) : motion;
}

// What the cells tell differs from one body by a good part of what the flow changes by up to there. By more than that
// it does where no friction holds the flow back.
bool isVague(const std::vector<OnWall>& ends, const CommonMotion& common) {
    const double change =
        addUpSquares(ends, [&](const OnWall& end) { return end.beside - common.motion.at(end.place); });
    return common.proof.drags() && common.proof.scatter > apart * apart * change && common.proof.scatter < change;
}

// In an edge the other wall holds the flow back, too: the cells there may tell far less of the speed than all others.
// Where they tell nearly the same, the wall isn't one body.
std::optional<RigidMotion> findSharpApart(std::vector<OnWall> ends) {
    const auto inEdges = std::ranges::stable_partition(ends, std::not_fn(std::mem_fn(&OnWall::isInEdge)));
    const std::vector<OnWall> heldBack(inEdges.begin(), inEdges.end());
    ends.erase(inEdges.begin(), inEdges.end());
    if (ends.empty() || heldBack.empty())
        return {};
    weigh(ends);
    const std::optional<RigidMotion> motion = findSharp(ends, CommonMotion(ends).proof);
    const auto findApart = [&](auto velocityOf) {
        return addUpSquares(heldBack, [&](const OnWall& end) { return velocityOf(end) - motion->at(end.place); });
    };
    return motion && findApart(std::mem_fn(&OnWall::findSlip)) > apart * apart * findApart(std::mem_fn(&OnWall::beside))
               ? motion
               : std::nullopt;
}

} // namespace

// The only wall at each node, or else one of the two constants. One that goes on evenly in another counts with that.
static ScratchList<int> findWallsAtNodes(const DomainGeometry& mesh, const std::vector<std::vector<int>>& walls) {
    constexpr float even = 0.7f; // cosine
    ScratchList<int> found = makeScratchList(mesh.getVertices().size(), none);
    std::vector<Triplet> outwards(mesh.getVertices().size()); // of the first face
    for (int i = 0; i < int(walls.size()); ++i)
        forFaces(mesh, walls[size_t(i)], [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
            const Triplet area = face.element.getAreaVectorForFace(face.side, mesh.getVertices());
            for (const int node : nodes)
                if (int& wall = found[size_t(node)]; wall == none) {
                    wall = i;
                    outwards[size_t(node)] = area;
                } else if (wall != i &&
                           area.dot(outwards[size_t(node)]) < even * area.length() * outwards[size_t(node)].length())
                    wall = several;
        });
    return found;
}

std::vector<RowsAtWall> RowsAtWall::find(const DomainGeometry& mesh, const std::vector<std::vector<int>>& walls,
                                         const std::vector<Turn>& copies) {
    constexpr size_t most = 1000; // faces of a wall tell as much as all
    const ScratchList<int> wallsAtNodes = findWallsAtNodes(mesh, walls);
    std::vector<std::vector<DomainGeometry::ElementFace>> places(walls.size());
    ScratchList<char> isWanted = makeScratchList(mesh.getVertices().size(), char(0));
    for (size_t i = 0; i < walls.size(); ++i) {
        std::vector<DomainGeometry::ElementFace> faces;
        forFaces(mesh, walls[i], [&](const auto& face, const auto&) { faces.push_back(face); });
        for (size_t k = 0; k < faces.size(); k += faces.size() / most + 1) {
            places[i].push_back(faces[k]);
            for (const int node : nodesOf(faces[k].element))
                isWanted[size_t(node)] = 1;
        }
    }
    for (size_t layer = 2; layer < longest; ++layer)
        isWanted = addNeighbours(mesh, isWanted);
    const ElementsAround around(mesh, isWanted);
    std::vector<RowsAtWall> found(walls.size(), RowsAtWall(mesh, copies));
    for (size_t i = 0; i < walls.size(); ++i) {
        found[i].rows_.resize(places[i].size());
        parallelFor(places[i].size(), 16, [&](size_t begin, size_t end) {
            for (size_t k = begin; k < end; ++k) {
                found[i].rows_[k] = found[i].findRow(places[i][k], mesh.getVertices(), around);
                const auto& [cell, side] = places[i][k];
                found[i].rows_[k].isInEdge = std::ranges::any_of(cell.getFace(side), [&](LocalNode corner) {
                    return wallsAtNodes[size_t(cell.getVertex(corner))] == several;
                });
            }
        });
    }
    return found;
}

RowsAtWall::Row RowsAtWall::findRow(const DomainGeometry::ElementFace& face, const TripletYOLVector& vertices,
                                    const ElementsAround& around) const {
    constexpr double apart = 1.2; // in depths of the first cell: others lie between the layers of tetrahedra
    const auto& [element, side] = face;
    const FacePolygon polygon(element, side, vertices);
    const TripletD middle = polygon.centreOfArea(), area = polygon.areaVector();
    TripletD way = wayToCentre(element, vertices, middle);
    Row row;
    row.end = middle;
    row.area = area.length();
    const TripletD inwards = row.inwards = area * ((way.dot(area) < 0 ? -1 : 1) / row.area);
    EndOfRow last{element, elements_.numberOf(element), side};
    while (last.element && row.area > 0 && row.cells.size() < longest) {
        const double depth = way.dot(inwards);
        if (row.cells.empty() || depth - row.cells.back().depth > apart * row.cells.front().depth)
            row.cells.push_back({last.number, depth, middle + way, way - inwards * depth});
        last = findNextInwards(last, inwards, vertices, around, middle, way);
    }
    return row;
}

// That whose centre lies farther from the wall, and nearest to straight above the face. `way`: from there to the cell.
EndOfRow RowsAtWall::findNextInwards(const EndOfRow& last, const TripletD& inwards, const TripletYOLVector& vertices,
                                     const ElementsAround& around, const TripletD& start, TripletD& way) {
    constexpr double upright = 0.25; // faces between neighbours on the wall
    EndOfRow found;
    const double depth = way.dot(inwards);
    double least = DBL_MAX;
    for (int side = 0; side < last.element.getNumFaces(); ++side) {
        // Along a hollow wall cells lie farther from the face's plane, too.
        const TripletD out(last.element.getAreaVectorForFace(side, vertices));
        if (side == last.side || out.dot(inwards) <= upright * out.length())
            continue;
        const EndOfRow next = findBeyond({last.element, last.number, side}, around);
        if (!next.element)
            continue;
        const TripletD there = wayToCentre(next.element, vertices, start);
        const double farther = there.dot(inwards), lean = (there - inwards * farther).length() / farther;
        if (farther > depth && lean < least) {
            least = lean;
            found = next;
            way = there;
        }
    }
    return found;
}

RowsAtWall::FlowReader RowsAtWall::readFrom(const FlowInCells& flow, const RigidMotion& frame) {
    return [&](const Shape& cell, const TripletD& place, double depth) {
        const auto& [velocities, viscosities, eddies] = flow;
        return Flow{velocities.has(cell) ? TripletD(velocities[cell]) - frame.at(place)
                                         : TripletD(std::numeric_limits<double>::quiet_NaN()),
                    viscosities && viscosities->has(cell) ? double((*viscosities)[cell].x()) : 1,
                    eddies.findViscosity(cell), eddies.reach(cell, depth)};
    };
}

// Of the flow in the first cells. Where it turns, it is another beside a row than in it.
TripletD RowsAtWall::findSpinBeside(const FlowReader& flowIn) const {
    std::vector<MovingPoint> points;
    for (const Row& row : rows_)
        if (!row.cells.empty()) {
            const Cell& first = row.cells.front();
            if (const TripletD velocity = flowIn(elements_[first.number], first.place, first.depth).velocity;
                !std::isnan(velocity.length()))
                addWithCopies({first.place, TripletD(row.area, 0, 0), velocity}, copies_, points);
        }
    return RigidMotion(points).getSpin();
}

RowsAtWall::FlowInRow RowsAtWall::read(const Row& row, const FlowReader& flowIn, const TripletD& spin) const {
    FlowInRow read;
    for (const Cell& cell : row.cells) {
        const Flow flow = flowIn(elements_[cell.number], cell.place, cell.depth);
        if (std::isnan(flow.velocity.length()))
            break;
        if (read.size == 0)
            read.byDensity = flow.byDensity;
        read.isUnderEddies = flow.isUnderEddies;
        read.velocities[read.size] = flow.velocity - spin.cross(cell.aside);
        read.depths[read.size] = cell.depth;
        read.viscosities[read.size++] = flow.viscosity;
    }
    return read;
}

std::vector<OnWall> RowsAtWall::findEnds(const FlowReader& flowIn) const {
    const TripletD spin = findSpinBeside(flowIn);
    std::vector<FlowInRow> flows;
    LawOfTheWall::Proof law;
    for (const Row& row : rows_) {
        FlowInRow& flow = flows.emplace_back(read(row, flowIn, spin));
        if (flow.isTurbulent())
            law.add(flow.getVelocities(), flow.getDepths(), flow.byDensity, row.area);
    }
    std::vector<OnWall> ends;
    for (size_t i = 0; i < rows_.size(); ++i) {
        FlowInRow& flow = flows[i];
        if (flow.size == 0 || !(flow.depths[0] > 0))
            continue;
        OnWall& end =
            ends.emplace_back(OnWall{rows_[i].end, rows_[i].inwards, rows_[i].area, copies_, rows_[i].findLean()});
        end.isInEdge = rows_[i].isInEdge;
        if (flow.isTurbulent() && law.holds())
            goOnByLaw(flow.getVelocities(), flow.getDepths(), flow.byDensity, end);
        else
            goOnToWall(flow.getVelocities(), flow.getDepths(), findThickening(flow.getDepths(), flow.getViscosities()),
                       end);
    }
    return ends;
}

RowsAtWall::Proof& RowsAtWall::Proof::operator+=(const Proof& other) {
    moved += other.moved;
    errors += other.errors;
    scatter += other.scatter;
    beside += other.beside;
    beyond += other.beyond;
    errorsOfEach += other.errorsOfEach;
    return *this;
}

bool RowsAtWall::Proof::isCertain(double inErrors) const {
    return moved > inErrors * inErrors * errors && moved > slight * slight * beside && apart * apart * moved > scatter;
}

bool RowsAtWall::Proof::drags() const {
    return moved > (1 + slight) * (1 + slight) * beside;
}

bool RowsAtWall::ProofOverTime::isMuch(double doubt) const {
    constexpr double little = 0.02; // beside the wall's speed
    return doubt * timesteps > little * little * whole.moved;
}

// Over thick cells a turbulent flow that rests on the wall seems to keep half to nine tenths of its speed there. Rows
// of few cells, which tell nothing across the flow, can't be more certain than others.
double RowsAtWall::ProofOverTime::findNeeded() const {
    constexpr double most = 0.92;
    const double onWall = whole.moved + whole.scatter;
    const bool isLeftBehind = onWall > near * near * whole.beside && onWall < most * most * whole.beside;
    return isLeftBehind && across.beside > 0 ? leftBehind : certain;
}

bool RowsAtWall::ProofOverTime::isCertain() const {
    return whole.isCertain(findNeeded()) || across.isCertain(straight);
}

// Where the flow slips along a wall, its speed there may be another at each place, as around a cylinder.
bool RowsAtWall::ProofOverTime::mayRest() const {
    const double onWall = whole.moved + whole.scatter, needed = findNeeded();
    const bool slips = onWall > needed * needed * whole.errorsOfEach && onWall > slight * slight * whole.beside;
    const bool isAnyFlow = whole.beside > 0; // some velocities are known at nodes alone
    return isAnyFlow && !isCertain() && !slips && whole.moved <= std::max(whole.beside, whole.beyond);
}

bool RowsAtWall::ProofOverTime::isStrong() const {
    return isCertain() && whole.moved > near * near * whole.beside;
}

void RowsAtWall::add(const FlowReader& flowIn, ProofOverTime& proof) const {
    std::vector<OnWall> ends = findEnds(flowIn);
    weigh(ends);
    proof.whole += CommonMotion(ends).proof;
    proof.across += CommonMotion(lookAcross(ends)).proof;
    ++proof.timesteps;
}

std::vector<OnWall> RowsAtWall::findEnds(const std::vector<Part>& parts) {
    std::vector<OnWall> ends;
    for (const auto& [rows, flowIn] : parts)
        std::ranges::copy(rows->findEnds(flowIn), std::back_inserter(ends));
    return ends;
}

RowsAtWall::Contact RowsAtWall::findContact(const std::vector<Part>& parts) {
    std::vector<OnWall> ends = findEnds(parts);
    const auto sum = [&](auto valueOf) {
        return addUp(ends, [&](const OnWall& end) { return end.area * valueOf(end); });
    };
    const double area = sum([](const OnWall&) { return 1; });
    if (!(area > 0))
        return {};
    const double slip = sum([](const OnWall& end) { return end.findSlip().length(); }) / area;
    weigh(ends);
    const CommonMotion common(ends);
    const double change = addUpSquares(ends, [](const OnWall& end) { return end.beside - end.velocity; });
    const double errors = addUpErrors(ends), doubt = errors > slight * slight * change ? errors : 0;
    if (common.proof.isCertain(certain)) {
        std::optional<RigidMotion> motion = findSharp(ends, common.proof);
        if (!motion)
            motion = findSharpApart(ends);
        return {false, slip, motion, doubt, !motion && isVague(ends, common)};
    }
    // A shaft that turns slowly in a strong flow along it is at rest along that alone.
    const std::vector<OnWall> across = lookAcross(ends);
    if (CommonMotion(across).proof.isCertain(straight))
        return {false, slip, findMotion(across, std::mem_fn(&OnWall::bySolver)), doubt};
    Contact contact{2 * sum(std::mem_fn(&OnWall::isAtRest)) > area, slip, {}, doubt};
    if (contact.sticks && common.proof.moved > slight * slight * common.proof.beside)
        contact.motion = findMotion(ends, std::mem_fn(&OnWall::bySolver));
    return contact;
}

bool RowsAtWall::onlySlips(const std::vector<Part>& parts, const TripletD& place, double reach) {
    constexpr double faint = 0.3, leaning = 0.1; // beside the first cells, and their depth
    std::vector<OnWall> ends = findEnds(parts);
    std::erase_if(ends, [&](const OnWall& end) { return (end.place - place).length() > reach; });
    const auto sum = [&](auto valueOf) {
        return addUp(ends, [&](const OnWall& end) { return end.area * valueOf(end); });
    };
    if (!(sum(std::mem_fn(&OnWall::lean)) > leaning * sum([](const OnWall&) { return 1; })))
        return false;
    weigh(ends);
    const CommonMotion common(ends);
    const auto sumSquares = [&](auto velocityOf) {
        return sum([&](const OnWall& end) { return velocityOf(end).dot(velocityOf(end)); });
    };
    return common.proof.scatter < apart * apart * common.proof.moved &&
           sumSquares([&](const OnWall& end) { return common.motion.at(end.place); }) <
               faint * faint * sumSquares(std::mem_fn(&OnWall::beside));
}

std::optional<RigidMotion> RowsAtWall::findTravel(const std::vector<Part>& parts, const TripletD& place, double reach) {
    constexpr double most = 0.75;  // of the area: other cells lie in edges
    constexpr double faint = 0.01; // beside the flow
    constexpr double even = 0.02;  // beside what that changes by up to the wall
    std::vector<OnWall> ends = findEnds(parts);
    std::erase_if(ends, [&](const OnWall& end) { return end.cells < enough || (end.place - place).length() > reach; });
    if (ends.empty())
        return {};
    weigh(ends);
    const auto& [motion, proof] = CommonMotion(ends);
    const double change = addUpSquares(ends, [](const OnWall& end) { return end.beside - end.velocity; });
    const bool isHeldBack = change + proof.errors > faint * faint * proof.beside,
               isSteady = proof.errors < even * even * change && proof.moved > apart * apart * change;
    if (!proof.isCertain(certain) || !isHeldBack || isSteady)
        return {};
    const double alike = addUp(ends, [&](const OnWall& end) {
        const TripletD speed = motion.at(end.place);
        return (end.findSlip() - speed).length() < apart * speed.length() ? end.area : 0;
    });
    return alike > most * addUp(ends, std::mem_fn(&OnWall::area)) ? std::optional(motion) : std::nullopt;
}

RigidMotion RowsAtWall::findOneMotion(const FlowReader& flowIn) const {
    std::vector<OnWall> ends = findEnds(flowIn);
    weigh(ends);
    return CommonMotion(ends).motion;
}

bool RowsAtWall::isSideOfLayer() const {
    const auto alone = std::ranges::count_if(rows_, [](const Row& row) { return row.cells.size() < 2; });
    return double(alone) > 0.9 * double(rows_.size());
}

bool RowsAtWall::isSteady(const Change& change, const RigidMotion& now) const {
    const auto findApart = [&](const RigidMotion& motion) {
        return std::transform_reduce(rows_.begin(), rows_.end(), 0., std::plus(), [&](const Row& row) {
            const TripletD apart = now.at(row.end) - motion.at(row.end);
            return row.area * apart.dot(apart);
        });
    };
    const double most = slight * slight * findApart(RigidMotion());
    const auto isAlike = [&](const RigidMotion& motion) { return findApart(motion) <= most; };
    return std::ranges::all_of(change.before, isAlike) && std::ranges::all_of(change.after, isAlike);
}

bool RowsAtWall::mayHaveSeen(const Change& change, const FlowReader& flowIn) const {
    const auto& [before, after] = change;
    if (after.empty())
        return false;
    std::vector<OnWall> ends = findEnds(flowIn);
    weigh(ends);
    const auto findApart = [&](const RigidMotion& motion, auto velocityOf) {
        return addUpSquares(ends, [&](const OnWall& end) { return velocityOf(end) - motion.at(end.place); });
    };
    const double off = findApart(after.front(), std::mem_fn(&OnWall::findSlip));
    const auto isSteady = [&](const std::vector<RigidMotion>& motions) {
        return std::ranges::all_of(motions, [&](const RigidMotion& motion) {
            return findApart(motions.front(), [&](const OnWall& end) { return motion.at(end.place); }) <
                   apart * apart * off;
        });
    };
    return off < farApart * farApart * addUpErrors(ends) && isSteady(before) && isSteady(after);
}

} // namespace yol
