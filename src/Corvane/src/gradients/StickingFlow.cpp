#include "Corvane/src/gradients/StickingFlow.h"

#include "Corvane/src/formulas/VelocityFormula.h"
#include "Corvane/src/gradients/GradientsInCopies.h"
#include "Corvane/src/gradients/MovingWalls.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <deque>
#include <optional>
#include <set>

namespace yol {

namespace {

// A component of a velocity, or what else follows from that, in the cells of a domain.
struct VelocityInCells {
    size_t domain;
    const DomainGeometry& mesh;
    VelocityFormula formula;
    const ScalarVariable* viscosity; // in the cells; null where the results don't tell it
    ValueInElement inCells;          // of that
    TripletYOLVector& slopes;        // of that, at the nodes, as the cells tell them
    std::vector<Turn> copies{};      // how some of the domain's copies lie around an axis, where it has these
};

using Face = DomainGeometry::ElementFace;

// The cell behind a face of a wall, seen from the middle of that.
struct CellAtWall {
    CellAtWall() = default;
    CellAtWall(const Face& face, const TripletYOLVector& vertices) : face(face) {
        const auto& [cell, side] = face;
        const TripletD out(cell.getAreaVectorForFace(side, vertices));
        area = out.length();
        if (!(area > 0))
            return;
        inwards = out * (-1 / area);
        const TripletD middle = FacePolygon(cell, side, vertices).centreOfArea(),
                       way = wayToCentre(cell, vertices, middle);
        depth = way.dot(inwards);
        aside = way - inwards * depth;
        below = middle + aside;
    }

    template <class F>
    void forNodes(bool areOnWall, F visit) const {
        const Shape& cell = face.element;
        const auto isOnWall = [&](int node) {
            return std::ranges::any_of(cell.getFace(face.side),
                                       [&](LocalNode corner) { return cell.getVertex(corner) == node; });
        };
        for (const int node : nodesOf(cell))
            if (isOnWall(node) == areOnWall)
                visit(node);
    }
    TripletD meanOf(const TripletYOLVector& values, bool areOnWall) const {
        TripletD sum;
        double count = 0;
        forNodes(areOnWall, [&](int node) {
            sum += TripletD(values[size_t(node)]);
            ++count;
        });
        return sum * (1 / count);
    }

    Face face;
    double area = 0, depth = 0;     // the latter: of the cell's centre, 0 when it isn't known
    TripletD inwards, below, aside; // of length 1; where the centre lies straight above the wall, also from the middle
    TripletD slope, atNodes;        // on the face, and what that gives to its nodes
};

class Viscosity {
  public:
    Viscosity(const ScalarVariable& viscosity, const DomainGeometry& mesh)
        : atNodes_(viscosity.getFloatValues()), inCells_(viscosity, mesh) {}

    // How many times as viscous as in a cell the flow is behind it, seen from the wall; 1 where nothing tells it.
    double findThickening(const CellAtWall& cell) const {
        double behind = 0, inCell = 0;
        cell.forNodes(false, [&](int node) {
            behind += double(atNodes_[size_t(node)]);
            inCell += double(inCells_[cell.face.element].x());
        });
        const bool areDefined = isDefined(float(behind)) && isDefined(float(inCell));
        return areDefined && behind > 0 && inCell > 0 ? behind / inCell : 1;
    }

  private:
    const FloatYOLVector& atNodes_;
    const ElementValues inCells_;
};

// What the slope between a wall and the first cell lacks of that on the wall itself, by the slopes that the cells tell
// there and behind the first one. It is another as far as the flow bends on the way to the cell's centre. How it bends
// farther inside tells that only where it leads to the speed on the wall.
double findLacking(double direct, double atWall, double behind) {
    const double inCell = (atWall + behind) / 2, bend = (atWall - inCell) / 2,
                 off = std::abs(direct - (atWall + inCell) / 2);
    return std::copysign(std::max(std::abs(bend) - off, 0.), bend);
}

// Into the flow, from `onWall` there. `slopes`: as the cells tell them. Where the viscosity changes, the slope does,
// too, while the shear stress goes on evenly: what the viscosity alone can explain doesn't count.
double findSlope(const CellAtWall& cell, double value, double onWall, const TripletYOLVector& slopes,
                 double thickening) {
    const double direct = (value - onWall) / cell.depth, atWall = cell.meanOf(slopes, true).dot(cell.inwards),
                 behind = cell.meanOf(slopes, false).dot(cell.inwards), bySlope = findLacking(direct, atWall, behind),
                 byStress = findLacking(direct, atWall / thickening, behind * thickening);
    return direct +
           (bySlope * byStress > 0 ? std::copysign(std::min(std::abs(bySlope), std::abs(byStress)), bySlope) : 0);
}

// How much less than on the face the slope is at its nodes, so that from there to the nodes behind it adds up to how
// the value changes. The centre of a tetrahedron lies nearer to the wall: where the cell is thick, the slope up to
// there is too much for the rest of it. The slopes in the cells tell that, and so does the value at the nodes behind:
// beside a flow that turns back the first are far off, on a round wall the latter. So the lesser of both counts.
double findLessAtNodes(const CellAtWall& cell, double direct, double change, const TripletYOLVector& slopes,
                       const TripletYOLVector& vertices) {
    const double height = (cell.meanOf(vertices, false) - cell.below).dot(cell.inwards), part = cell.depth / height,
                 atWall = cell.meanOf(slopes, true).dot(cell.inwards),
                 behind = cell.meanOf(slopes, false).dot(cell.inwards),
                 bySlopes = (1 - 2 * part) * (direct - std::lerp(atWall, behind, part / 2)),
                 byValue = direct + behind - 2 * change / height;
    return bySlopes * byValue > 0 ? std::copysign(std::min(std::abs(bySlopes), std::abs(byValue)), bySlopes) : 0;
}

// From straight above the middle of the wall's face to the cell's centre, beside what the wall itself changes by.
double findChangeAside(const CellAtWall& cell, const TripletYOLVector& slopes, const TripletD& along) {
    const TripletD inCell = (cell.meanOf(slopes, true) + cell.meanOf(slopes, false)) * 0.5;
    return (inCell - along).dot(cell.aside);
}

struct CornerAtWall {
    int node;
    uint32_t cell;
};
// By node.
std::vector<CornerAtWall> findCorners(const std::vector<CellAtWall>& cells) {
    std::vector<CornerAtWall> corners;
    for (uint32_t i = 0; i < cells.size(); ++i)
        cells[i].forNodes(true, [&](int node) { corners.push_back({node, i}); });
    std::ranges::stable_sort(corners, {}, &CornerAtWall::node);
    return corners;
}

// How much the slopes across a wall differ from face to face.
double findUnevenness(const std::vector<CellAtWall>& cells) {
    const std::vector<CornerAtWall> corners = findCorners(cells);
    const auto slopeAt = [&](const CornerAtWall& corner) {
        const CellAtWall& cell = cells[corner.cell];
        return cell.slope.dot(cell.inwards);
    };
    double uneven = 0;
    for (size_t i = 1; i < corners.size(); ++i)
        if (corners[i].node == corners[i - 1].node)
            uneven += std::abs(slopeAt(corners[i]) - slopeAt(corners[i - 1])) *
                      std::min(cells[corners[i].cell].area, cells[corners[i - 1].cell].area);
    return uneven;
}

// What a formula gives on a wall below a cell, and as far along each axis from there as the cell's centre lies above
// it: where the wall turns, its speed changes along that, too. `halfway`: to that centre, with half of the change in
// speed. `behind`: at the cell's nodes off the wall.
struct ValuesAtWall {
    double here, x, y, z, halfway, behind;
};

std::vector<ValuesAtWall> findOnWall(const std::vector<CellAtWall>& cells, const VelocityInCells& velocity,
                                     const RigidMotion& motion) {
    const ElementValues inCells(velocity.formula.getVelocity(), velocity.mesh);
    const TripletYOLVector& atNodes = velocity.formula.getVelocity().getTripletValues();
    std::vector<VelocityFormula::Point> points;
    points.reserve(6 * cells.size());
    for (const CellAtWall& cell : cells) {
        for (const TripletD& way : {TripletD(), TripletD(1, 0, 0), TripletD(0, 1, 0), TripletD(0, 0, 1)}) {
            const TripletD place = cell.below + way * cell.depth;
            points.push_back({place, motion.at(place)});
        }
        points.push_back({cell.below + cell.inwards * (cell.depth / 2),
                          (motion.at(cell.below) + TripletD(inCells[cell.face.element])) * 0.5});
        points.push_back({cell.meanOf(velocity.mesh.getVertices(), false), cell.meanOf(atNodes, false)});
    }
    const std::vector<double> values = velocity.formula.evaluate(points);
    std::vector<ValuesAtWall> onWall(cells.size());
    for (size_t i = 0; i < cells.size(); ++i) {
        const double* const ofCell = &values[6 * i];
        onWall[i] = {ofCell[0], ofCell[1], ofCell[2], ofCell[3], ofCell[4], ofCell[5]};
    }
    return onWall;
}

// Whether a formula goes evenly from the wall to the first cells. A flow angle has no value where the flow rests, and
// the square of a speed has no slope there: what these are on the wall doesn't tell how they change beside it.
bool isEven(const std::vector<CellAtWall>& cells, const std::vector<ValuesAtWall>& onWall,
            const ValueInElement& inCells) {
    double change = 0, bend = 0;
    for (size_t i = 0; i < cells.size(); ++i) {
        const auto& [here, x, y, z, halfway, behind] = onWall[i];
        if (!std::ranges::all_of(std::array{here, x, y, z, halfway, behind},
                                 [](double value) { return isDefined(float(value)); }))
            return false;
        const auto inCell = double(inCells(cells[i].face.element));
        change += cells[i].area * std::abs(inCell - here);
        bend += cells[i].area * std::abs(halfway - (here + inCell) / 2);
    }
    return bend <= change / 8;
}

// Those of a wall that moves so, with the slopes there; none when the flow doesn't stick to it.
std::vector<CellAtWall> findSticking(const VelocityInCells& velocity, const std::vector<int>& wall,
                                     const std::optional<RigidMotion>& motion) {
    if (!motion)
        return {};
    const DomainGeometry& mesh = velocity.mesh;
    const auto isKnown = [&](int node) { return !velocity.slopes[size_t(node)].isUndefined(); };
    std::vector<Face> faces;
    forFaces(mesh, wall, [&](const Face& face, const std::vector<int>&) {
        if (isDefined(velocity.inCells(face.element)) && std::ranges::all_of(nodesOf(face.element), isKnown))
            faces.push_back(face);
    });
    std::vector<CellAtWall> cells(faces.size());
    parallelFor(faces.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            cells[i] = CellAtWall(faces[i], mesh.getVertices());
    });
    std::erase_if(cells, [](const CellAtWall& cell) { return !(cell.depth > 0); });
    const std::vector<ValuesAtWall> onWall = findOnWall(cells, velocity, *motion);
    if (!isEven(cells, onWall, velocity.inCells))
        return {};
    const std::optional<Viscosity> viscosity =
        velocity.viscosity ? std::optional<Viscosity>(std::in_place, *velocity.viscosity, mesh) : std::nullopt;
    // `isByMiddle`: straight above the middle of each face, where the cell's centre may lie aside of it.
    const auto findSlopes = [&](std::vector<CellAtWall> found, bool isByMiddle) {
        parallelFor(found.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                CellAtWall& cell = found[i];
                const auto& [here, x, y, z, halfway, behind] = onWall[i];
                const TripletD along = (TripletD(x, y, z) - TripletD(here, here, here)) * (1 / cell.depth);
                const double value = double(velocity.inCells(cell.face.element)) -
                                     (isByMiddle ? findChangeAside(cell, velocity.slopes, along) : 0);
                const double inwards =
                    findSlope(cell, value, here, velocity.slopes, viscosity ? viscosity->findThickening(cell) : 1);
                cell.slope = along + cell.inwards * (inwards - along.dot(cell.inwards));
                cell.atNodes =
                    cell.slope - cell.inwards * findLessAtNodes(cell, (value - here) / cell.depth, behind - here,
                                                                velocity.slopes, mesh.getVertices());
            }
        });
        return found;
    };
    std::vector<CellAtWall> byCentres = findSlopes(cells, false);
    if (std::ranges::all_of(cells, [](const CellAtWall& cell) { return cell.aside.length() < 0.05 * cell.depth; }))
        return byCentres;
    // Solvers differ in which of the two they take, and the flow in their cells comes out so that it is even.
    constexpr double clearly = 0.5;
    std::vector<CellAtWall> byMiddles = findSlopes(std::move(cells), true);
    return findUnevenness(byMiddles) < clearly * findUnevenness(byCentres) ? byMiddles : byCentres;
}

// Gives the slopes on the outer faces.
TripletYOLVector correctSlopes(const VelocityInCells& velocity, MovingWalls& walls) {
    const DomainGeometry& mesh = velocity.mesh;
    std::vector<CellAtWall> cells;
    for (size_t i = 0; i < walls.getFaceSets().size(); ++i)
        std::ranges::copy(findSticking(velocity, walls.getFaceSets()[i], walls.findMotion(i)),
                          std::back_inserter(cells));
    if (cells.empty())
        return {};

    TripletYOLVector onFaces = OuterFaces::findMeans(mesh, velocity.slopes);
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements numbers(mesh);
    for (const CellAtWall& cell : cells)
        if (const size_t face = outer.find({numbers.numberOf(cell.face.element), cell.face.side});
            face < onFaces.size()) // a baffle isn't
            onFaces[face] = Triplet(cell.slope);
    const std::vector<CornerAtWall> corners = findCorners(cells);
    for (size_t first = 0, last = 0; first < corners.size(); first = last) {
        TripletD sum;
        double area = 0;
        for (; last < corners.size() && corners[last].node == corners[first].node; ++last) {
            const uint32_t cell = corners[last].cell;
            sum += cells[cell].atNodes * cells[cell].area;
            area += cells[cell].area;
        }
        velocity.slopes[size_t(corners[first].node)] = Triplet(sum * (1 / area));
    }
    return onFaces;
}

std::vector<VelocityInCells> findVelocities(const GradientTask& task, Gradients& gradients) {
    std::vector<VelocityInCells> found;
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (task.sources[i] && task.sources[i]->isInElementsAlone())
            if (std::optional<VelocityFormula> formula = VelocityFormula::find(task.variable, *task.meshes[i])) {
                const std::string& velocity = formula->getVelocity().getName();
                const std::string phase = velocity.substr(0, velocity.rfind('.') + 1);
                const auto* const viscosity =
                    dynamic_cast<const ScalarVariable*>(findAt(true, phase + "Dynamic Viscosity", *task.meshes[i]));
                found.push_back({i, *task.meshes[i], std::move(*formula), viscosity, task.sources[i]->readElements(),
                                 gradients.atVertices[i]});
            }
    if (found.empty())
        return found;
    const std::vector<std::vector<Turn>> copies = findCopiesAroundAxis(task);
    for (VelocityInCells& velocity : found)
        velocity.copies = copies[velocity.domain];
    return found;
}

} // namespace

void stickToWalls(const GradientTask& task, Gradients& gradients) {
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    const std::vector<VelocityInCells> velocities = findVelocities(task, gradients);
    MovingWalls::Wholes wholes;
    std::deque<MovingWalls> walls;
    for (const VelocityInCells& velocity : velocities)
        walls.emplace_back(velocity.mesh, velocity.formula.getVelocity(), velocity.viscosity, velocity.copies,
                           task.results, wholes);
    std::set<std::string> doubtful;
    for (size_t i = 0; i < velocities.size(); ++i) {
        gradients.corrected[velocities[i].domain].onFaces = correctSlopes(velocities[i], walls[i]);
        doubtful.insert(walls[i].getDoubtful().begin(), walls[i].getDoubtful().end());
    }
    task.warnOf(
        {doubtful.begin(), doubtful.end()},
        UserMsg("The gradient of '%1' on %2 may be off: the cells beside it don't tell how the wall moves. Give it "
                "thinner cells or, where the flow changes, load results with more timesteps."));
}

} // namespace yol
