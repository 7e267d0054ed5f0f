/*
 * Finds out whether a mesh one layer thick stands for a body of revolution, and about which axis,
 * by testing which shape lets the flow pass from cell to cell with the least loss. findPossible
 * lists the shapes that the vertices allow, beginning with the default one. FlowInSheet then adds
 * up, for each shape, what goes through the faces between cells, weighted by sizeAt. Another shape
 * has to do clearly better than the default one to be chosen, and the result is kept with the
 * mesh.
 */
#include "Corvane/src/sides/Revolution.h"

#include "Corvane/src/sides/FacesOfCells.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/store/ElementValues.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <limits>
#include <optional>

namespace yol {

namespace {

// Starts the wrong way round, so that the first place becomes both low and high.
struct Extent {
    float low = FLT_MAX, high = -FLT_MAX;
};

// Calls visit(place) for the vertices along an axis until that returns false; tells whether it never did.
bool forPlaces(const std::vector<const DomainGeometry*>& meshes, size_t axis, auto visit) {
    return std::ranges::all_of(meshes, [&](const DomainGeometry* mesh) {
        return std::ranges::all_of(mesh->getVertices(),
                                   [&](const Triplet& vertex) { return vertex.isUndefined() || visit(vertex[axis]); });
    });
}

// Whether all vertices lie at one of two places along an axis, and so on either side of a single layer.
bool isThickness(const std::vector<const DomainGeometry*>& meshes, size_t axis) {
    Extent extent;
    return forPlaces(meshes, axis, [&](float place) {
        // Places are compared exactly, and the search ends at the first third one: after 0 and
        // 0.01, another 0 is fine but 0.02 isn't. A mesh with all vertices at one place passes
        // too.
        const bool isThird = extent.low < extent.high && place != extent.low && place != extent.high;
        extent = {std::min(extent.low, place), std::max(extent.high, place)};
        return !isThird;
    });
}

} // namespace

std::vector<Revolution> Revolution::findPossible(const std::vector<const DomainGeometry*>& meshes) {
    std::vector<Revolution> found{{}};
    std::array<bool, 3> areAcross{};
    for (size_t axis = 0; axis < 3; ++axis)
        areAcross[axis] = isThickness(meshes, axis);
    // Exactly one axis must be the thickness. With none or several the loop doesn't run, and only
    // the default shape is returned.
    for (size_t axis = 0; axis < 3 && std::ranges::count(areAcross, true) == 1; ++axis) {
        if (areAcross[axis])
            continue;
        Extent extent;
        forPlaces(meshes, axis, [&](float place) {
            extent = {std::min(extent.low, place), std::max(extent.high, place)};
            return true;
        });
        const double rim = std::max(std::abs(double(extent.low)), std::abs(double(extent.high)));
        // The mesh may touch zero along this axis but not reach across it. From -1e-7 to 1 the
        // rounding is 1e-6 and the axis counts; from -0.5 to 1 it doesn't.
        if (const double rounding = 1e-6 * rim; double(extent.low) > -rounding || double(extent.high) < rounding)
            found.push_back({int(axis), rim});
    }
    return found;
}

namespace {

// What flows from cell to cell in a sheet, away from its rims.
class FlowInSheet {
  public:
    FlowInSheet(const Variable& velocity, const Variable* density, const DomainGeometry& mesh)
        : faces_(mesh), flows_(faces_.size()) {
        const ElementValues velocityIn(velocity, mesh);
        const auto densityIn = density ? std::optional(ElementValues(*density, mesh)) : std::nullopt;
        forCells(mesh, [&](uint32_t i, const Shape& cell) {
            // A cell without velocity or density gets NaN, which spreads to the balance of its
            // neighbours too, so that findLeft leaves all of them out instead of taking the gap
            // for a loss.
            const bool isKnown = velocityIn.has(cell) && (!densityIn || densityIn->has(cell));
            flows_[i] = TripletD(velocityIn[cell]) * (!isKnown ? unknown : densityIn ? (*densityIn)[cell].x() : 1);
        });
    }

    // The part that the cells don't pass on.
    double findLeft(const Revolution& shape) const {
        // A cell that takes in 1 and gives off 0.5 adds 0.5 to left and 1.5 to all. Without any
        // cell that counts, the result is 0.
        double left = 0, all = 0;
        for (uint32_t i = 0; i < faces_.size(); ++i)
            if (const auto [net, passing] = balance(i, shape); !std::isnan(net)) {
                left += std::abs(net);
                all += passing;
            }
        return all > 0 ? left / all : 0;
    }

  private:
    static constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
    struct Balance {
        double net = 0, passing = 0;
    };

    Balance balance(uint32_t cell, const Revolution& shape) const {
        const TripletD& middle = faces_.getMiddleOf(cell);
        Balance balance;
        for (const FacesOfCells::Face& face : faces_.of(cell)) {
            const TripletD area(face.area), toFace(face.toMiddle);
            // Nothing is counted through the two sides of the sheet. Any other outer face is a
            // rim, where what passes is unknown, so the whole cell drops out.
            if (face.next == FacesOfCells::none) {
                if (!isAcrossSheet(cell, face))
                    return {unknown, unknown};
                continue;
            }
            // How far the face lies on the way to the next middle, measured across the face: at 1
            // of 3 the part is 1/3, and the flow is two thirds this cell's and one third the
            // neighbour's.
            const double part = toFace.dot(area) / (faces_.getMiddleOf(face.next) - middle).dot(area);
            const TripletD flow = flows_[cell] * (1 - part) + flows_[face.next] * part;
            const double through = flow.dot(area) * shape.sizeAt(middle + toFace);
            balance.net += through;
            balance.passing += std::abs(through);
        }
        return balance;
    }
    // The same lies behind both sides of the sheet.
    bool isAcrossSheet(uint32_t cell, const FacesOfCells::Face& outer) const {
        return std::ranges::any_of(faces_.of(cell), [&](const FacesOfCells::Face& other) {
            return other.next == FacesOfCells::none && (other.area + outer.area).length() < 1e-3f * outer.area.length();
        });
    }

    // Must stay ahead of flows_, which takes its size from it in the constructor.
    FacesOfCells faces_;
    std::vector<TripletD> flows_; // by area
};

} // namespace

Revolution Revolution::find(const Variable& velocity, const Variable* density, const DomainGeometry& mesh) {
    const std::vector<Revolution> possible = findPossible({&mesh});
    if (possible.size() == 1)
        return possible[0];
    constexpr double clearly = 0.5; // as nothing makes a fluid
    const auto find = [&] {
        const FlowInSheet flow(velocity, density, mesh);
        // The default shape sets the mark, so it also stays if none of the others is better by
        // isBetter.
        std::pair best(possible[0], flow.findLeft(possible[0]));
        for (const Revolution& shape : possible)
            if (const double left = flow.findLeft(shape); isBetter(left, best.second, clearly))
                best = {shape, left};
        return best.first;
    };
    // Holds the revisions of all that the search reads, so a changed mesh or field isn't answered
    // with an older result; 0 stands for no density.
    const std::vector<uint64_t> key{mesh.getRevision(), velocity.getRevision(), density ? density->getRevision() : 0};
    return mesh.getKept<LastUsed<std::vector<uint64_t>, Revolution>>().get(key, find);
}

} // namespace yol
