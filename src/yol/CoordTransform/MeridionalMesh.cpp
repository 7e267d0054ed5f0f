/*
 * Builds a grid of nodes over a meridional section bounded by four outlines, and converts between
 * points, places (a column and a row with fractions) and flow coordinates. The constructor lays
 * the mesh through make, whose steps depend on their order: nodes are placed and moved first, then
 * coordinates, bins and border pieces are derived from their final positions. After that the
 * lookups only read. A point becomes a place through the bins, or through the border when no cell
 * holds it, and values, points and directions are blended from the corners of the cell at that
 * place.
 */
#include "MeridionalMesh.h"

#include <algorithm>
#include <limits>

namespace yol {
namespace {

// The length of a straight piece with each part divided by its radius.
double dividedByRadius(double length, double r1, double r2) {
    // This is the integral of length / r with r going linearly from r1 to r2. For a length of 1
    // from radius 1 to 2 it gives ln 2 = 0.693, where the middle radius would give 0.667. With
    // nearly equal radii the formula tends to 0 / 0, so the middle radius stands in. Both radii
    // must be positive.
    const double middle = (r1 + r2) / 2;
    return std::fabs(r2 - r1) < 1e-6 * middle ? length / middle : length * std::log(r2 / r1) / (r2 - r1);
}

} // namespace

// A density of 100 gives 101 columns and 26 rows, one of 10 gives 11 columns and the least number
// of rows, 5. The density must be at least 1, because the lookups need two columns to form a cell.
MeridionalMesh::MeridionalMesh(const Outline& hub, const Outline& shroud, const Outline& inlet, const Outline& outlet,
                               TurboTransform::BMmethod method, int density)
    : columns_(static_cast<size_t>(density) + 1), rows_(static_cast<size_t>(std::max(density / 4, 4)) + 1),
      nodes_(columns_ * rows_) {
    make(hub, shroud, inlet, outlet, spreadEvenly(hub, shroud, columns_),
         method == TurboTransform::BMmethod::QuasiOrthogonal);
    // Half a percent of the span. Above it a second mesh is made with other wall places and
    // without smoothing, and the one with the smaller error is kept.
    constexpr double allowed = 0.005;
    if (spanError_ <= allowed)
        return;
    // Teeth make one wall much longer than the other, and equal shares of both no longer face each other.
    MeridionalMesh other = *this;
    other.make(hub, shroud, inlet, outlet, standOpposite(hub, shroud, columns_), false);
    if (other.spanError_ < spanError_)
        *this = std::move(other);
}

void MeridionalMesh::make(const Outline& hub, const Outline& shroud, const Outline& inlet, const Outline& outlet,
                          const WallPlaces& places, bool isOrthogonal) {
    interpolateOutlines(hub, shroud, inlet, outlet, places);
    if (isOrthogonal)
        makeOrthogonal(hub, shroud);
    // Smoothing leaves the rows at uneven distances, yet computeCoordinates gives row j the
    // normalised span j / (rows_ - 1) without measuring. This step makes that true, so it has to
    // come between the two.
    spaceColumnsEvenly();
    computeCoordinates();
    sortCellsIntoBins();
    cutBorderIntoPieces();
    // Must be last: it looks points up with find, which reads the bins and the border pieces.
    spanError_ = findSpanError(hub, shroud);
}

// Every hub point should be found on row 0 and every shroud point on the last row; the largest
// miss is returned as a share of the span. With 26 rows, a hub point found at row 0.1 counts 0.1 /
// 25 = 0.004 and passes the constructor's limit, while one at row 0.2 counts 0.008 and does not.
double MeridionalMesh::findSpanError(const Outline& hub, const Outline& shroud) const {
    const double last = static_cast<double>(rows_ - 1);
    double error = 0;
    for (const MeridionalPoint& point : hub.points())
        error = std::max(error, find(point).row / last);
    for (const MeridionalPoint& point : shroud.points())
        error = std::max(error, 1 - find(point).row / last);
    const size_t middle = rows_ / 2; // found elsewhere where cells overlap
    for (size_t i = 0; i < columns_; ++i)
        error = std::max(error, std::fabs(find(node(i, middle)).row - static_cast<double>(middle)) / last);
    return error;
}

// Spans the section between its four outlines, inlet and outlet read by their length.
void MeridionalMesh::interpolateOutlines(const Outline& hub, const Outline& shroud, const Outline& inlet,
                                         const Outline& outlet, const WallPlaces& places) {
    const MeridionalPoint h0 = hub.at(0), h1 = hub.at(hub.length()), s0 = shroud.at(0), s1 = shroud.at(shroud.length());
    for (size_t j = 0; j < rows_; ++j) {
        const double v = static_cast<double>(j) / static_cast<double>(rows_ - 1);
        const MeridionalPoint in = inlet.at(v * inlet.length()), out = outlet.at(v * outlet.length());
        for (size_t i = 0; i < columns_; ++i) {
            const double u = static_cast<double>(i) / static_cast<double>(columns_ - 1);
            // Hub and shroud blended, plus inlet and outlet blended, would count the corners
            // twice, so their bilinear blend is taken off once. At v = 0 the inlet and outlet
            // parts cancel against it and the node lies exactly on the hub. This holds only if the
            // outlines share their ends.
            const MeridionalPoint corners = (h0 * (1 - u) + h1 * u) * (1 - v) + (s0 * (1 - u) + s1 * u) * v;
            node(i, j) =
                hub.at(places.hub[i]) * (1 - v) + shroud.at(places.shroud[i]) * v + in * (1 - u) + out * u - corners;
        }
    }
}

// Smooths the inner nodes by the equations of a potential, while the nodes on hub and shroud slide to where the
// spanwise lines meet the walls at right angles.
void MeridionalMesh::makeOrthogonal(const Outline& hub, const Outline& shroud) {
    constexpr int sweeps = 200, sweepsPerSlide = 4;
    // Moves the nodes of one wall towards the foot of their neighbour in the next row, 0.3 of the
    // way each time so that the walls and the inner nodes can follow each other. The first and
    // last node stay in their corners.
    const auto slide = [&](const Outline& wall, size_t row, size_t next) {
        double last = 0;
        const double step = wall.length() / static_cast<double>(columns_ - 1);
        for (size_t i = 1; i + 1 < columns_; ++i) {
            const double now = wall.nearest(node(i, row)), wanted = wall.nearest(node(i, next));
            // Neighbours never pass each other, and leave room for those to come.
            const double room = wall.length() - 0.1 * step * static_cast<double>(columns_ - 1 - i);
            // With 11 columns on a wall of length 10 the step is 1: node 1 may lie between 0.1 and
            // 10 - 0.9 = 9.1, which keeps 0.1 for each of the nine nodes after it. The inner max
            // keeps the upper bound from falling below the lower one, as clamp requires.
            last = std::clamp(now + 0.3 * (wanted - now), last + 0.1 * step, std::max(room, last + 0.1 * step));
            node(i, row) = wall.at(last);
        }
    };
    // Solves a * Puu - 2b * Puv + c * Pvv = 0 for the middle node, with the derivatives taken as
    // differences of its eight neighbours. The node is overwritten at once, so later nodes already
    // use its new position.
    const auto smooth = [&](size_t i, size_t j) {
        const MeridionalPoint e = node(i + 1, j), w = node(i - 1, j), n = node(i, j + 1), s = node(i, j - 1);
        const MeridionalPoint du = (e - w) * 0.5, dv = (n - s) * 0.5;
        const double a = dv.dot(dv), b = du.dot(dv), c = du.dot(du);
        const MeridionalPoint twist =
            (node(i + 1, j + 1) - node(i - 1, j + 1) - node(i + 1, j - 1) + node(i - 1, j - 1)) * 0.25;
        // The sum is zero only when opposite neighbours coincide in both directions; the node then
        // stays where it is instead of being divided by zero.
        if (a + c > 0)
            node(i, j) = ((e + w) * a + (n + s) * c - twist * (2 * b)) * (0.5 / (a + c));
    };
    for (int sweep = 0; sweep < sweeps; ++sweep) {
        for (size_t j = 1; j + 1 < rows_; ++j)
            for (const size_t first : {1u, 2u}) // every other node, so that none waits for the one before it
                for (size_t i = first; i + 1 < columns_; i += 2)
                    smooth(i, j);
        // The last slide follows sweep 176. The remaining 23 sweeps run with the walls at rest, so
        // the inner nodes settle against their final positions.
        if (sweep % sweepsPerSlide == 0 && sweep + 5 * sweepsPerSlide < sweeps) {
            slide(hub, 0, 1);
            slide(shroud, rows_ - 1, rows_ - 2);
        }
    }
}

// Moves the nodes along their columns so that each row is a line of constant normalised span.
void MeridionalMesh::spaceColumnsEvenly() {
    // The column is copied into an outline before its nodes are overwritten, and the new nodes lie
    // on that old polyline. A column 8 long with 5 rows gets its inner nodes at 2, 4 and 6. One
    // without length is left alone, since Outline::at needs two distinct points.
    for (size_t i = 0; i < columns_; ++i) {
        std::vector<MeridionalPoint> points;
        for (size_t j = 0; j < rows_; ++j)
            points.push_back(node(i, j));
        const Outline column(points);
        if (column.isUsable())
            for (size_t j = 1; j + 1 < rows_; ++j)
                node(i, j) = column.at(column.length() * static_cast<double>(j) / static_cast<double>(rows_ - 1));
    }
}

void MeridionalMesh::computeCoordinates() {
    // The box has to be known before the cells are sorted, because binOf scales by it.
    low_ = high_ = nodes_[0];
    for (const MeridionalPoint& p : nodes_) {
        low_ = {std::min(low_.axial, p.axial), std::min(low_.radial, p.radial)};
        high_ = {std::max(high_.axial, p.axial), std::max(high_.radial, p.radial)};
    }
    const double smallestRadius = 0.01 * high_.radial; // on the axis M prime would have no bounds
    // New entries are zero. The sums below start from column 0 or row 0 and never write those
    // entries, so they rely on this, also when a mesh is made a second time in a copy.
    for (auto& values : values_)
        values.resize(nodes_.size());
    // The names are bound by position and valuesOf picks the vector by the number of the Space, so
    // this order has to match the order of that enumeration.
    auto& [mPrime, span, mLength, mPrimeNormalised, spanNormalised, mLengthNormalised, location] = values_;
    const auto at = [&](size_t i, size_t j) { return j * columns_ + i; };
    const auto radius = [&](size_t i, size_t j) { return std::max(std::fabs(node(i, j).radial), smallestRadius); };
    for (size_t j = 0; j < rows_; ++j)
        for (size_t i = 0; i < columns_; ++i) {
            if (i > 0) {
                const double step = (node(i, j) - node(i - 1, j)).length();
                mLength[at(i, j)] = mLength[at(i - 1, j)] + step;
                mPrime[at(i, j)] = mPrime[at(i - 1, j)] + dividedByRadius(step, radius(i - 1, j), radius(i, j));
            }
            if (j > 0)
                span[at(i, j)] = span[at(i, j - 1)] + (node(i, j) - node(i, j - 1)).length();
            spanNormalised[at(i, j)] = static_cast<double>(j) / static_cast<double>(rows_ - 1);
        }
    // Divides each row by its value at the outlet, so that it runs from 0 to 1. A row without
    // length gets even shares by column instead of a division by zero.
    const auto normalise = [&](const std::vector<double>& from, std::vector<double>& to) {
        for (size_t j = 0; j < rows_; ++j) {
            const double total = from[at(columns_ - 1, j)];
            for (size_t i = 0; i < columns_; ++i)
                to[at(i, j)] =
                    total > 0 ? from[at(i, j)] / total : static_cast<double>(i) / static_cast<double>(columns_ - 1);
        }
    };
    normalise(mLength, mLengthNormalised);
    normalise(mPrime, mPrimeNormalised);
    // The location of a column is the mean of its normalised lengths over the rows, the same at
    // each of its nodes: values rising evenly from 0.4 at the hub to 0.6 at the shroud give 0.5.
    // The ends are set to exactly 0 and 1, because the rounded sum might miss 1.
    for (size_t i = 0; i < columns_; ++i) {
        double mean = 0;
        for (size_t j = 0; j < rows_; ++j)
            mean += mLengthNormalised[at(i, j)] / static_cast<double>(rows_);
        for (size_t j = 0; j < rows_; ++j)
            location[at(i, j)] = i == 0 ? 0 : i + 1 == columns_ ? 1 : mean;
    }
}

void MeridionalMesh::sortCellsIntoBins() {
    const size_t cells = (columns_ - 1) * (rows_ - 1);
    // About as many bins as cells: 100 by 25 cells give 50 bins in each direction.
    bins_ = std::max<size_t>(1, static_cast<size_t>(std::sqrt(static_cast<double>(cells))));
    // Calls fn for each bin touched by the box around the cell's corners. A bilinear cell never
    // leaves that box, so a point inside a cell always finds the cell listed in its own bin.
    const auto forBinsOf = [&](size_t cell, auto fn) {
        const size_t i = cell % (columns_ - 1), j = cell / (columns_ - 1);
        const MeridionalPoint corners[] = {node(i, j), node(i + 1, j), node(i, j + 1), node(i + 1, j + 1)};
        const auto [left, right] =
            std::minmax({corners[0].axial, corners[1].axial, corners[2].axial, corners[3].axial});
        const auto [below, above] =
            std::minmax({corners[0].radial, corners[1].radial, corners[2].radial, corners[3].radial});
        for (size_t y = binOf(below, low_.radial, high_.radial); y <= binOf(above, low_.radial, high_.radial); ++y)
            for (size_t x = binOf(left, low_.axial, high_.axial); x <= binOf(right, low_.axial, high_.axial); ++x)
                fn(y * bins_ + x);
    };
    // The cells are counted per bin, the counts summed to starting positions, and the cells then
    // written there. Bins with 2, 0 and 3 cells get the starts 0, 2, 2, 5, an empty bin having
    // equal start and end. Both passes must visit the same bins, or the lists would overrun each
    // other.
    binStarts_.assign(bins_ * bins_ + 1, 0);
    for (size_t cell = 0; cell < cells; ++cell)
        forBinsOf(cell, [&](size_t bin) { ++binStarts_[bin + 1]; });
    for (size_t bin = 0; bin < bins_ * bins_; ++bin)
        binStarts_[bin + 1] += binStarts_[bin];
    binCells_.resize(binStarts_.back());
    std::vector<uint32_t> next(binStarts_.begin(), binStarts_.end() - 1);
    for (size_t cell = 0; cell < cells; ++cell)
        forBinsOf(cell, [&](size_t bin) { binCells_[next[bin]++] = static_cast<uint32_t>(cell); });
}

void MeridionalMesh::cutBorderIntoPieces() {
    border_.clear();
    // For 100 by 25 cells, hub and shroud are each cut into pieces of 32, 32, 32 and 4 sides,
    // while inlet and outlet are one piece each: 10 circles to compare instead of 250 sides.
    constexpr size_t sidesOfPiece = 32;
    const auto add = [&](size_t column, size_t row, size_t sides, bool isAlongRow) {
        const auto corner = [&](size_t k) { return isAlongRow ? node(column + k, row) : node(column, row + k); };
        BorderPiece piece{column, row, sides, isAlongRow, corner(sides / 2), 0};
        // A circle that holds both ends of a side holds the whole side, so covering the corners is
        // enough for nearestOnBorder to rule out a piece by its circle.
        for (size_t k = 0; k <= sides; ++k)
            piece.radius = std::max(piece.radius, (corner(k) - piece.centre).length());
        border_.push_back(piece);
    };
    for (size_t i = 0; i + 1 < columns_; i += sidesOfPiece)
        for (const size_t j : {size_t{0}, rows_ - 1})
            add(i, j, std::min(sidesOfPiece, columns_ - 1 - i), true);
    for (size_t j = 0; j + 1 < rows_; j += sidesOfPiece)
        for (const size_t i : {size_t{0}, columns_ - 1})
            add(i, j, std::min(sidesOfPiece, rows_ - 1 - j), false);
}

// A box without extent has only bin 0. Values below the box also go to bin 0, tested before the
// cast because a negative number cannot be cast to size_t. The upper edge itself gives bins_ and
// is brought back into the last bin.
size_t MeridionalMesh::binOf(double value, double low, double high) const {
    if (!(high > low))
        return 0;
    const double place = (value - low) / (high - low) * static_cast<double>(bins_);
    return place > 0 ? std::min(static_cast<size_t>(place), bins_ - 1) : 0;
}

// Looks for u and v with p + du * u + dv * v + twist * u * v = point by Newton steps from the
// middle of the cell. In a parallelogram the twist is zero and the first step already hits. The
// place is written only on success.
bool MeridionalMesh::findInCell(size_t i, size_t j, const MeridionalPoint& point, Place& place) const {
    const MeridionalPoint p = node(i, j), du = node(i + 1, j) - p, dv = node(i, j + 1) - p;
    const MeridionalPoint twist = node(i + 1, j + 1) - node(i, j + 1) - du;
    double u = 0.5, v = 0.5;
    for (int step = 0; step < 10; ++step) {
        const MeridionalPoint alongU = du + twist * v, alongV = dv + twist * u;
        const MeridionalPoint off = p + du * u + dv * v + twist * (u * v) - point;
        const double scale = alongU.cross(alongV);
        if (scale == 0)
            return false;
        // Cramer's rule for the two unknown steps, with the cross product as determinant. The
        // search ends when the steps vanish, or when u and v run so far off that the point is
        // plainly not in this cell.
        const double stepU = off.cross(alongV) / scale, stepV = alongU.cross(off) / scale;
        u -= stepU;
        v -= stepV;
        if (std::fabs(stepU) + std::fabs(stepV) < 1e-12 || std::fabs(u) + std::fabs(v) > 10)
            break;
    }
    // A point on the side between two cells could be missed by both through rounding, so a little
    // excess is accepted and then clamped away. The negated test also refuses results that are not
    // numbers.
    constexpr double tolerance = 1e-9;
    if (!(u >= -tolerance && u <= 1 + tolerance && v >= -tolerance && v <= 1 + tolerance))
        return false;
    place = {static_cast<double>(i) + std::clamp(u, 0.0, 1.0), static_cast<double>(j) + std::clamp(v, 0.0, 1.0)};
    return true;
}

MeridionalMesh::Place MeridionalMesh::nearestOnBorder(const MeridionalPoint& point) const {
    Place best{};
    double shortest = std::numeric_limits<double>::max();
    const auto trySide = [&](size_t i, size_t j, size_t di, size_t dj) {
        const MeridionalPoint a = node(i, j), side = node(i + di, j + dj) - a;
        const double square = side.dot(side);
        // A side without length, where two nodes coincide, counts as its first node.
        const double share = square > 0 ? std::clamp((point - a).dot(side) / square, 0.0, 1.0) : 0;
        const MeridionalPoint away = a + side * share - point;
        if (const double d = away.dot(away); d < shortest) {
            shortest = d;
            best = {static_cast<double>(i) + share * static_cast<double>(di),
                    static_cast<double>(j) + share * static_cast<double>(dj)};
        }
    };
    const auto tryPiece = [&](const BorderPiece& piece) {
        const size_t di = piece.isAlongRow ? 1 : 0, dj = 1 - di;
        for (size_t k = 0; k < piece.sides; ++k)
            trySide(piece.column + k * di, piece.row + k * dj, di, dj);
    };
    // No side of the piece can be nearer than this; it is negative for a point inside the circle.
    const auto distance = [&](const BorderPiece& piece) {
        return std::sqrt((piece.centre - point).dot(piece.centre - point)) - piece.radius;
    };
    // The piece with the smallest bound is measured first to get a short reach. If that is 2, a
    // piece whose centre is 10 away with a radius of 3 starts at 7 and is skipped.
    const BorderPiece& nearest = *std::ranges::min_element(border_, {}, distance);
    tryPiece(nearest);
    const double reach = std::sqrt(shortest);
    for (const BorderPiece& piece : border_)
        if (&piece != &nearest && distance(piece) < reach)
            tryPiece(piece);
    return best;
}

// Where cells overlap, the one with the lowest number wins, as the bins list them in rising order.
// A point outside the box is sent to an edge bin, and the cells there refuse it.
bool MeridionalMesh::findInside(const MeridionalPoint& point, Place& place) const {
    const size_t bin =
        binOf(point.radial, low_.radial, high_.radial) * bins_ + binOf(point.axial, low_.axial, high_.axial);
    for (uint32_t k = binStarts_[bin]; k < binStarts_[bin + 1]; ++k)
        if (findInCell(binCells_[k] % (columns_ - 1), binCells_[k] / (columns_ - 1), point, place))
            return true;
    return false;
}

MeridionalMesh::Place MeridionalMesh::find(const MeridionalPoint& point) const {
    Place place{};
    return findInside(point, place) ? place : nearestOnBorder(point);
}

// The columns lie nearly evenly, so the search is a step or two.
MeridionalMesh::Place MeridionalMesh::placeOf(double streamwiseLocation, double span) const {
    const std::vector<double>& ofColumns = valuesOf(Space::StreamwiseLocation);
    const double value = std::clamp(streamwiseLocation, 0.0, 1.0);
    // The first guess takes the columns as even and stops at the last but one, so that column i +
    // 1 exists even for a location of 1. Reading the first row is enough, since the location is
    // the same in all rows.
    size_t i = std::min(static_cast<size_t>(value * static_cast<double>(columns_ - 1)), columns_ - 2);
    while (i > 0 && ofColumns[i] > value)
        --i;
    while (i + 2 < columns_ && ofColumns[i + 1] < value)
        ++i;
    const double width = ofColumns[i + 1] - ofColumns[i];
    return {static_cast<double>(i) + (width > 0 ? (value - ofColumns[i]) / width : 0),
            std::clamp(span, 0.0, 1.0) * static_cast<double>(rows_ - 1)};
}

MeridionalPoint MeridionalMesh::pointAt(const Place& place) const {
    // A place on the last column belongs to the cell before it: with 101 columns, column 100
    // becomes i = 99 and u = 1. Without the limit the nodes beyond the edge would be read. blend
    // and directionsAt do the same.
    const size_t i = std::min(static_cast<size_t>(place.column), columns_ - 2);
    const size_t j = std::min(static_cast<size_t>(place.row), rows_ - 2);
    const double u = place.column - static_cast<double>(i), v = place.row - static_cast<double>(j);
    return (node(i, j) * (1 - u) + node(i + 1, j) * u) * (1 - v) +
           (node(i, j + 1) * (1 - u) + node(i + 1, j + 1) * u) * v;
}

double MeridionalMesh::blend(const std::vector<double>& values, const Place& place) const {
    const size_t i = std::min(static_cast<size_t>(place.column), columns_ - 2);
    const size_t j = std::min(static_cast<size_t>(place.row), rows_ - 2);
    const double u = place.column - static_cast<double>(i), v = place.row - static_cast<double>(j);
    const double* const cell = values.data() + j * columns_ + i;
    // The nodes are stored row by row, so columns_ entries further on lies the same column in the
    // next row.
    return (cell[0] * (1 - u) + cell[1] * u) * (1 - v) + (cell[columns_] * (1 - u) + cell[columns_ + 1] * u) * v;
}

double MeridionalMesh::valueAt(Space space, const Place& place) const {
    return blend(valuesOf(space), place);
}

std::array<MeridionalPoint, 2> MeridionalMesh::directionsAt(const Place& place) const {
    const size_t i = std::min(static_cast<size_t>(place.column), columns_ - 2);
    const size_t j = std::min(static_cast<size_t>(place.row), rows_ - 2);
    const double u = place.column - static_cast<double>(i), v = place.row - static_cast<double>(j);
    // The derivatives of the bilinear cell by u and by v. Where a side has shrunk to a point the
    // derivative can be zero, and it stays a zero vector instead of being scaled to unit length.
    std::array directions{(node(i + 1, j) - node(i, j)) * (1 - v) + (node(i + 1, j + 1) - node(i, j + 1)) * v,
                          (node(i, j + 1) - node(i, j)) * (1 - u) + (node(i + 1, j + 1) - node(i + 1, j)) * u};
    for (MeridionalPoint& direction : directions)
        if (const double length = direction.length(); length > 0)
            direction = direction * (1 / length);
    return directions;
}

// Along a row the values only grow, from node to node linearly.
MeridionalPoint MeridionalMesh::locate(Space space, double value, double span) const {
    const double row = std::clamp(span, 0.0, 1.0) * static_cast<double>(rows_ - 1);
    const std::vector<double>& values = valuesOf(space);
    const auto valueOf = [&](size_t column) { return blend(values, {static_cast<double>(column), row}); };
    // The halving keeps the value at low no larger than the wanted one, and the value at high
    // larger, except at the ends of the row. A value out of range therefore ends in the first or
    // last cell, where the clamp below turns it into the row's end.
    size_t low = 0, high = columns_ - 1;
    while (high - low > 1) {
        const size_t middle = (low + high) / 2;
        (valueOf(middle) <= value ? low : high) = middle;
    }
    const double from = valueOf(low), to = valueOf(high);
    const double u = to > from ? std::clamp((value - from) / (to - from), 0.0, 1.0) : 0;
    return pointAt({static_cast<double>(low) + u, row});
}

} // namespace yol
