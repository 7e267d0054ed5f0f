#pragma once

#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <vector>

namespace yol {

// What elements around a vertex weigh along each direction.
class Balance {
  public:
    // Weights times offsets, and times offsets again: xx, yy, zz; yz, zx, xy.
    Balance(const TripletD& first, const TripletD& squares, const TripletD& products)
        : first_(first), rows_{TripletD(squares[0], products[2], products[1]),
                               TripletD(products[2], squares[1], products[0]),
                               TripletD(products[1], products[0], squares[2])} {
        const double faint = 1e-12 * findSize(rows_);
        for (size_t c = 0; c < 3; ++c)
            rows_[c][c] += faint;
    }

    // Weights that fall along it balance the elements; null when nothing can.
    std::optional<TripletD> solve() const {
        const auto [yz, zx, xy] = findOpposites();
        const double determinant = rows_[0].dot(yz);
        if (!(determinant > 0))
            return std::nullopt;
        return (yz * first_[0] + zx * first_[1] + xy * first_[2]) * (1 / determinant);
    }
    // Of squares of lengths: whether one is three or four times as short as the other.
    static bool isThin(double square, double other) { return square < 0.125 * other; }
    // The direction across elements that are so much longer and wider than high.
    std::optional<TripletD> findThinOne() const {
        const std::array<TripletD, 3> opposites = findOpposites();
        const double size = findSize(rows_), area = findSize(opposites);
        if (!isThin(rows_[0].dot(opposites[0]) * size, area * area))
            return std::nullopt;
        TripletD across =
            std::ranges::max(opposites, {}, [](const TripletD& opposite) { return opposite.dot(opposite); });
        for (int i = 0; i < 2; ++i) // what it has of the longer directions vanishes
            across =
                TripletD(opposites[0].dot(across), opposites[1].dot(across), opposites[2].dot(across)) * (1 / area);
        return across * (1 / across.length());
    }
    bool isInLine() const { // as where a vertex stands within a face, between two elements
        constexpr double narrow = 0.01;
        const double size = findSize(rows_);
        return findSize(findOpposites()) < narrow * size * size;
    }
    // How much the elements lie on one side: all their weight when they are equally far away there.
    double findLean(const TripletD& direction) const {
        const double lean = first_.dot(direction);
        return lean * lean / getSquare(direction);
    }
    double getSquare(const TripletD& direction) const { return multiply(direction).dot(direction); }
    double findChange(const TripletD& slope) const { return slope.dot(first_); } // of all weights together
    void setFirst(const TripletD& direction, double along) { first_ += direction * (along - first_.dot(direction)); }
    // From then on the elements are as long there as along the others, which alone tell what is thin.
    void leaveOut(const TripletD& direction) {
        const TripletD across = multiply(direction);
        const double both = findSize(rows_);
        first_ -= direction * first_.dot(direction);
        for (size_t c = 0; c < 3; ++c)
            rows_[c] += direction * (direction[c] * both) - direction * across[c] - across * direction[c];
    }

  private:
    static double findSize(const std::array<TripletD, 3>& rows) { return rows[0][0] + rows[1][1] + rows[2][2]; }
    TripletD multiply(const TripletD& direction) const {
        return {rows_[0].dot(direction), rows_[1].dot(direction), rows_[2].dot(direction)};
    }
    std::array<TripletD, 3> findOpposites() const { // the rows of the inverse, times the determinant
        return {rows_[1].cross(rows_[2]), rows_[2].cross(rows_[0]), rows_[0].cross(rows_[1])};
    }

    TripletD first_;
    std::array<TripletD, 3> rows_;
};

// Weights fall with the way of their elements along a slope. They stay above 0, so that a mean lies between the values.
struct FallingWeight {
    static constexpr double least = 0.1; // from there on it falls ever more slowly

    static double at(double way) {
        if (way < 1 - least) [[likely]]
            return 1 - way;
        return least * least / (way - (1 - 2 * least));
    }
    static double steepnessAt(double way) {
        const double part = std::min(at(way) / least, 1.0);
        return part * part;
    }
};

struct ElementBeside {
    TripletD offset;
    double weight;
};

// The slope along which weights fall so that the elements are balanced, but for the directions that are left out and
// those along which all lie on one side.
TripletD findSlope(std::span<const ElementBeside> elements, std::vector<TripletD> leftOut);

} // namespace yol
