// What walls give to flows and take from them, as solvers have balanced it.

#include "Corvane/src/gradients/EvenWalls.h"
#include "Corvane/src/gradients/LayersUnderEddies.h"
#include "Corvane/src/loading/tests/CgnsWriters.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

using namespace yol;

namespace {

// A side of a structured zone. Its range holds the first and then the last vertex in x, y and z,
// counted from 1 and both included, so one direction has the same number twice: {x, 1, 1, x, y, z}
// is the side where x ends.
struct SideOfZone {
    const char *name, *type;
    Ints range; // of vertices
};

// The nodes keep the order of the list. Callers rely on that when they add a kept temperature to
// sides[0], so the wall concerned has to stay first in their lists.
Nodes makeSides(const std::vector<SideOfZone>& all) {
    Nodes sides;
    for (const auto& [name, type, range] : all) {
        sides.push_back(condition(name, "Vertex", range));
        sides.back().data = type;
    }
    return sides;
}

// Linear equations of cells that lie row by row: each knows those of the rows beside it.
class Balances {
  public:
    // Each row stores 2 * band + 1 factors, those of the cells at most `band` before or after it.
    // parts_ takes its size from `right`, so `right` has to stay declared before it: members are
    // initialized in the order of their declaration.
    Balances(int count, int band) : right(size_t(count)), band_(band), parts_(right.size() * size_t(2 * band + 1)) {}

    // Shares of one factor add up, so every face can be entered on its own. The row and the cell
    // may differ by `band` at most; this isn't checked, and a greater distance would hit the
    // factors of another row.
    void add(int row, int cell, double part) { at(row, cell) += part; }
    // Gaussian elimination within the band, in place and without swapping rows, so no factor on
    // the diagonal may become 0. It uses up the factors and turns `right` into the result: call it
    // once, after all has been added.
    Reals solve() {
        const int count = int(right.size());
        for (int i = 0; i < count; ++i)
            for (int row = i + 1; row < std::min(i + band_ + 1, count); ++row)
                if (const double share = at(row, i) / at(i, i); share != 0) {
                    // The share is worked out before this loop, which begins at cell i and so
                    // wipes out the factor that the share came from. Row i has nothing beyond i +
                    // band_, hence no row grows wider than its band.
                    for (int cell = i; cell < std::min(i + band_ + 1, count); ++cell)
                        at(row, cell) -= share * at(i, cell);
                    right[size_t(row)] -= share * right[size_t(i)];
                }
        // Backwards, as each unknown needs those after it. The body takes their parts away, and
        // the last clause of the loop then divides by the diagonal; for the last row the body does
        // nothing and the division alone remains.
        for (int i = count; i-- > 0; right[size_t(i)] /= at(i, i))
            for (int cell = i + 1; cell < std::min(i + band_ + 1, count); ++cell)
                right[size_t(i)] -= at(i, cell) * right[size_t(cell)];
        return right;
    }

    // What each cell gets from outside, to be filled by the callers before solve(), which replaces
    // it by the unknowns.
    Reals right;

  private:
    // The diagonal lies in the middle of each row's stretch. With a band of 2, row 3 has the
    // places 15 to 19: cell 3 is at 17, and cell 4 at 3 * 5 + 4 - 3 + 2 = 18.
    double& at(int row, int cell) { return parts_[size_t(row * (2 * band_ + 1) + cell - row + band_)]; }
    int band_;
    Reals parts_;
};

// The upper half of a bar, 8 long and 8 high at 0 K, in a flow along X at 1 K whose heat spreads by 1 m^2/s. The layers
// of cells in front of its edges, and behind them, meet even ones along its sides. A cold bar takes its heat from the
// first cells straight to the wall.
class FlowPastABar {
  public:
    // `first` is the height of the cells that touch the bar in front, behind and above. The nodes
    // have to be complete before cells are numbered, and the numbers before solve() sets up one
    // equation for each.
    FlowPastABar(double first, bool isUpwind) : isUpwind_(isUpwind) {
        const std::vector<double> layers = makeLayers(first);
        // Farthest first, so that x_ rises. The layers begin with `first` and not with 0, so the
        // bar's own loop adds the edge at 0 just once.
        for (size_t i = layers.size(); i-- > 0;)
            x_.push_back(-layers[i]);
        // 17 nodes, 0.5 apart. Multiplying before dividing makes the last one exactly 8, which
        // makeBase() relies on when it compares nodes with the bar's edges.
        for (int i = 0; i <= along; ++i)
            x_.push_back(length * i / along);
        // Half as many steps as along the bar, as only the half above the middle plane is here: y
        // runs from 0 to 4.
        for (int j = 0; j <= along / 2; ++j)
            y_.push_back(length * j / along);
        for (const double depth : layers) {
            x_.push_back(length + depth);
            y_.push_back(length / 2 + depth);
        }
        // Cells of the flow are numbered without gaps, along x first, since each number is also a
        // row of the equations. Cells in the bar would leave rows without any factor, and the
        // elimination would divide by 0.
        for (size_t j = 0; j + 1 < y_.size(); ++j)
            for (size_t i = 0; i + 1 < x_.size(); ++i)
                numbers_.push_back(isBar(i, j) ? -1 : count_++);
        solve();
    }

    // For the half that is modelled and a depth of `wide`, which is what the walls in the file
    // cover.
    double getHeat() const { return heat_; } // into the bar
    Node makeBase(bool hasVelocity) const;

  private:
    static constexpr double length = 8, wide = 3;
    static constexpr int along = 16, slices = 3;

    // Distances of the nodes from an edge, without the 0 of the edge itself. From 0.1 they run
    // 0.1, 0.23, 0.399: each cell is 1.3 times as high as the one before, up to a height of 1. The
    // last one may lie somewhat beyond 6.
    static std::vector<double> makeLayers(double height) {
        constexpr double growth = 1.3, highest = 1, all = 6;
        std::vector<double> depths = {height};
        while (depths.back() < all)
            depths.push_back(depths.back() + (height = std::min(height * growth, highest)));
        return depths;
    }
    double middle(const std::vector<double>& places, size_t i) const { return (places[i] + places[i + 1]) / 2; }
    // Judged by the middle of a cell, which never lies on an edge of the bar, so that rounding
    // can't move a cell from one side to the other.
    bool isBar(size_t i, size_t j) const {
        return middle(x_, i) > 0 && middle(x_, i) < length && middle(y_, j) < length / 2;
    }
    // Also -1 beyond the last column and row, so neighbours can be asked for without a check. The
    // outer border thus looks like the bar, and solve() has to test for it before it looks for
    // walls.
    int numberOf(size_t i, size_t j) const {
        return i + 1 < x_.size() && j + 1 < y_.size() ? numbers_[i + j * (x_.size() - 1)] : -1;
    }
    // What flows below a node: it sticks to the bar.
    double flowAt(size_t i, size_t j) const {
        // `layer` is the distance at which `part` reaches a half: 2 m from the bar it is 2 / (2 +
        // 2), and its square lets a quarter of the undisturbed flow remain.
        constexpr double speed = 500, layer = 2;
        // The distance to the nearest point of the bar, 0 on it and inside. Beside a corner both
        // directions count.
        const double x = std::max({-x_[i], x_[i] - length, 0.}), y = std::max(y_[j] - length / 2, 0.),
                     way = std::hypot(x, y), part = way / (way + layer);
        // The square makes not just the flow but also its slope 0 at the bar, so the speed
        // vanishes there. The factor y makes it 0 on the middle plane, through which nothing
        // passes.
        return speed * y_[j] * part * part;
    }
    void solve();

    std::vector<double> x_, y_; // of the nodes
    std::vector<int> numbers_;  // of the cells; -1 in the bar
    int count_ = 0;
    bool isUpwind_; // what passes a face is as in the cell before it, not between both
    // By the number of the cell, for one slice; all slices are alike.
    Reals temperatures_;
    double heat_ = 0;
};

// Sets up the heat balance of each cell: what flows and spreads out through its faces equals what
// comes in. The heat into the bar is then summed from the same conductances that the equations
// used, so that it fits them exactly.
void FlowPastABar::solve() {
    // The cell above is less than one row of nodes further on, so this band is wide enough, also
    // where cells of the bar are left out of the count.
    Balances balances(count_, int(x_.size()));
    // The conductance of each piece of wall, kept because the heat can be summed only when the
    // temperatures are known.
    std::vector<std::pair<int, double>> atWalls;
    // `flow` counts from `cell` to `next`. `inOwn` and `beyond` are the ways from the middles of
    // both cells to the face between them.
    const auto addFace = [&](int cell, int next, double flow, double area, double inOwn, double beyond) {
        // The nearer middle weighs more: with 0.1 on this side and 0.3 beyond, the next cell has a
        // share of 0.25. Upwind it has all or nothing, by the direction of the flow.
        const double spread = area / (inOwn + beyond),
                     share = isUpwind_ ? double(flow < 0) : inOwn / (inOwn + beyond); // of the next one, on the face
        // What leaves one cell enters the other with the same factors, so no heat gets lost
        // between them even if the temperature on the face is inexact.
        for (const auto& [row, sign] : {std::pair(cell, 1), {next, -1}}) {
            balances.add(row, cell, sign * (flow * (1 - share) + spread));
            balances.add(row, next, sign * (flow * share - spread));
        }
    };
    // The bar is at 0 K, so the heat is the conductance times the cell's own temperature, and
    // nothing goes to the right side.
    const auto addWall = [&](int cell, double area, double way) {
        balances.add(cell, cell, area / way);
        atWalls.emplace_back(cell, area / way);
    };
    // Each cell enters its right and its upper face; the left and lower ones come from the cells
    // before. Cells of the bar can't be skipped here, since the walls behind and above the bar are
    // found from them.
    for (size_t j = 0; j + 1 < y_.size(); ++j)
        for (size_t i = 0; i + 1 < x_.size(); ++i) {
            // Differences of flowAt() between the ends of a face. Around a cell each corner counts
            // once with plus and once with minus, so as much flows out as in, and a uniform
            // temperature stays uniform.
            const double dx = x_[i + 1] - x_[i], dy = y_[j + 1] - y_[j],
                         toRight = flowAt(i + 1, j + 1) - flowAt(i + 1, j),
                         up = flowAt(i, j + 1) - flowAt(i + 1, j + 1);
            const int cell = numberOf(i, j), after = numberOf(i + 1, j), above = numberOf(i, j + 1);
            // What comes in is at 1 K, so its flow is also the heat it brings. Nothing spreads
            // through the inlet.
            if (cell >= 0 && i == 0) // the flow comes in
                balances.right[size_t(cell)] += flowAt(0, j + 1) - flowAt(0, j);
            // The border comes first, because numberOf() gives -1 there as in the bar and it would
            // become a cold wall. What leaves has the temperature of the cell, with nothing
            // spreading.
            if (i + 2 == x_.size())
                balances.add(cell, cell, toRight);
            else if (cell >= 0 && after >= 0)
                addFace(cell, after, toRight, dy, dx / 2, (x_[i + 2] - x_[i + 1]) / 2);
            else if (cell >= 0 || after >= 0)
                addWall(std::max(cell, after), dy, (cell >= 0 ? dx : x_[i + 2] - x_[i + 1]) / 2);
            // As on the right, what passes the top has the cell's own temperature, in either
            // direction. The lowest row gets no face below it, which is the symmetry plane, and no
            // cell of the flow lies under the bar, so just a cell above can have a wall here.
            if (j + 2 == y_.size())
                balances.add(cell, cell, up);
            else if (cell >= 0 && above >= 0)
                addFace(cell, above, up, dx, dy / 2, (y_[j + 2] - y_[j + 1]) / 2);
            else if (above >= 0)
                addWall(above, dx, (y_[j + 2] - y_[j + 1]) / 2);
        }
    temperatures_ = balances.solve();
    for (const auto& [cell, conductance] : atWalls)
        heat_ += wide * conductance * temperatures_[size_t(cell)];
}

// Writes the slices as one unstructured zone of hexahedra. The cells follow the order of
// `numbers_` slice by slice, and corners, temperatures and speeds are appended together, so the
// same place belongs to the same cell in all of them.
Node FlowPastABar::makeBase(bool hasVelocity) const {
    const size_t ni = x_.size(), nj = y_.size();
    Reals xyz[3], temperatures, u, v;
    Longs corners;
    Ints ends, symmetry, in, out, bar;
    for (int k = 0; k <= slices; ++k)
        for (size_t j = 0; j < nj; ++j)
            for (size_t i = 0; i < ni; ++i) {
                xyz[0].push_back(x_[i]);
                xyz[1].push_back(y_[j]);
                xyz[2].push_back(wide * k / slices);
                // Taken after the push, so that it counts from 1, as the file's vertices do.
                const int node = int(xyz[0].size());
                // Nodes within the bar, also those on the middle plane, get coordinates to keep
                // the numbers regular, but no cell uses them. They must not get into a boundary.
                const bool isInside = x_[i] > 0 && x_[i] < length && y_[j] < length / 2;
                if (isInside)
                    continue;
                // The tests are independent, as a node on an edge belongs to every side that meets
                // there.
                if (k == 0 || k == slices)
                    ends.push_back(node);
                if (j == 0)
                    symmetry.push_back(node);
                if (i == 0)
                    in.push_back(node);
                if (i + 1 == ni || j + 1 == nj)
                    out.push_back(node);
                // Nodes inside have been skipped above, so this leaves the bar's surface, edges
                // included.
                if (x_[i] >= 0 && x_[i] <= length && y_[j] <= length / 2)
                    bar.push_back(node);
            }
    for (int k = 0; k < slices; ++k)
        for (size_t j = 0; j + 1 < nj; ++j)
            for (size_t i = 0; i + 1 < ni; ++i) {
                if (numberOf(i, j) < 0)
                    continue;
                // The four corners go around the lower face and then in the same turn around the
                // upper one, the order that CGNS wants for this shape. Going row by row instead
                // would twist the cells.
                for (const size_t level : {size_t(k), size_t(k) + 1})
                    for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
                        corners.push_back(int64_t(1 + i + size_t(a) + ni * (j + size_t(b) + nj * level)));
                temperatures.push_back(temperatures_[size_t(numberOf(i, j))]);
                const auto flow = [&](size_t a, size_t b) { return flowAt(i + a, j + b); };
                // Speeds are the slope of flowAt(): upwards for u and against x for v. Each is the
                // mean of the cell's two sides, hence the half, so the file's velocity fits the
                // flow that the balances used.
                u.push_back((flow(0, 1) + flow(1, 1) - flow(0, 0) - flow(1, 0)) / 2 / (y_[j + 1] - y_[j]));
                v.push_back((flow(0, 0) + flow(0, 1) - flow(1, 0) - flow(1, 1)) / 2 / (x_[i + 1] - x_[i]));
            }
    Nodes values = {location("CellCenter"), array("Temperature", temperatures)};
    if (hasVelocity)
        values.insert(values.end(),
                      {array("VelocityX", u), array("VelocityY", v), array("VelocityZ", Reals(u.size()))});
    Nodes boundaries;
    // Pointers, so that the lists aren't copied into the table. All five are vertex lists;
    // `Middle` is the plane where the lower half was cut off.
    for (const auto& [name, kind, nodes] : {std::tuple("Ends", "BCSymmetryPlane", &ends),
                                            {"Middle", "BCSymmetryPlane", &symmetry},
                                            {"In", "BCInflow", &in},
                                            {"Out", "BCOutflow", &out},
                                            {"Bar", "BCWall", &bar}}) {
        boundaries.push_back(verticesOf(name, *nodes));
        boundaries.back().data = kind;
    }
    // Each cell has one entry in u, so this is the number of cells in all slices. The one section
    // holds them all, counted from 1.
    const auto count = int64_t(u.size());
    return base("Base", 3,
                {with(zone("Flow", {int64_t(xyz[0].size()), count, 0},
                           {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
                      {section("Cells", hexa8, {1, count}, {connectivity(corners)}), solution("Values", values),
                       conditions(boundaries)})});
}

// Vortices side by side in a box with insulated floor and lid, between a side at 1 K and one at 0 K. Their heat spreads
// by 1 m^2/s from node to node.
class StirredBox {
  public:
    // Each node balances the space around it, half a cell to each side. The node above is wide + 1
    // further on, which is the band.
    StirredBox(int high, int vortices, double stirring) : high_(high), vortices_(vortices), stirring_(stirring) {
        Balances balances((wide + 1) * (high + 1), wide + 1);
        // Enters what passes from one node to the next: the flow at the mean of both temperatures,
        // and the spread by their difference. Rows of the first and last column are left out, as
        // these hold the given temperatures instead of a balance.
        const auto add = [&](int i, int j, int next, double flow, double spread) {
            const int node = numberOf(i, j);
            for (const auto& [row, sign] : {std::pair(node, 1), {next, -1}})
                if (const int column = row % (wide + 1); column > 0 && column < wide) {
                    balances.add(row, node, sign * (flow / 2 + spread));
                    balances.add(row, next, sign * (flow / 2 - spread));
                }
        };
        for (int j = 0; j <= high; ++j)
            for (int i = 0; i <= wide; ++i) {
                // On the floor and the lid a node stands for half a row, so just half as much
                // spreads along them.
                if (i < wide)
                    add(i, j, numberOf(i + 1, j), flowBeside(i, j), partOf(j));
                if (j < high)
                    add(i, j, numberOf(i, j + 1), flowAt(i - 0.5, j + 0.5) - flowAt(i + 0.5, j + 0.5),
                        i % wide == 0 ? 0.5 : 1);
            }
        // The rows of both sides say that the temperature is the given one: 1 on the left, and 0
        // on the right, where `right` stays as it began. Nothing else was added to these rows, so
        // the factor 1 is all they have.
        for (int j = 0; j <= high; ++j) {
            balances.right[size_t(numberOf(0, j))] = 1;
            for (const int i : {0, wide})
                balances.add(numberOf(i, j), numberOf(i, j), 1);
        }
        temperatures_ = balances.solve();
    }

    // Heat through the plane between the first two columns. Besides what spreads, the vortices
    // carry some across it, though their flows add up to 0 over the height; without that part the
    // heat would be too low or too high.
    double findHeat() const { // from the warm side
        double heat = 0;
        for (int j = 0; j <= high_; ++j) {
            const double own = temperatures_[size_t(numberOf(0, j))], next = temperatures_[size_t(numberOf(1, j))];
            heat += (own - next) * partOf(j) + (own + next) / 2 * flowBeside(0, j);
        }
        return heat * deep;
    }
    // Written with the values at the vertices, as the balances have them, and alike on each level
    // of z.
    Node makeBase() const {
        constexpr double step = 1e-4;
        Reals temperatures, u, v;
        for (int k = 0; k <= deep; ++k)
            for (int j = 0; j <= high_; ++j)
                for (int i = 0; i <= wide; ++i) {
                    temperatures.push_back(temperatures_[size_t(numberOf(i, j))]);
                    // Central differences of flowAt(), as it has a closed form. It is 0 beyond the
                    // walls and rises with the square of the distance, so nodes on the walls get
                    // practically no speed.
                    u.push_back((flowAt(i, j + step) - flowAt(i, j - step)) / 2 / step);
                    v.push_back((flowAt(i - step, j) - flowAt(i + step, j)) / 2 / step);
                }
        const int x = wide + 1, y = high_ + 1, z = deep + 1;
        const Nodes sides = makeSides({{"Warm", "BCWall", Ints{1, 1, 1, 1, y, z}},
                                       {"Cold", "BCWall", {x, 1, 1, x, y, z}},
                                       {"Floor", "BCWall", {1, 1, 1, x, 1, z}},
                                       {"Lid", "BCWall", {1, y, 1, x, y, z}},
                                       {"Front", "BCSymmetryPlane", {1, 1, 1, x, y, 1}},
                                       {"Back", "BCSymmetryPlane", {1, 1, z, x, y, z}}});
        const Reals one(u.size(), 1);
        return base(
            "Base", 3,
            {with(zone("Box", {x, y, z, wide, high_, deep, 0, 0, 0}, lattice(x, y, z)),
                  {conditions(sides),
                   solution("Values", {location("Vertex"), array("Temperature", temperatures),
                                       array("ThermalConductivity", one), array("Density", one), array("VelocityX", u),
                                       array("VelocityY", v), array("VelocityZ", Reals(u.size()))})})});
    }

  private:
    static constexpr int wide = 12, deep = 2;

    static int numberOf(int i, int j) { return i + j * (wide + 1); }
    // The first and the last row stand for half a cell of height each, the others for a whole one.
    double partOf(int j) const { return j % high_ == 0 ? 0.5 : 1; } // of a row of nodes
    // What flows below a place; it sticks to the walls.
    double flowAt(double x, double y) const {
        // The square of the sine with its sign kept. Near a wall it begins without a slope, so the
        // fluid rests there, and the sign makes neighbouring vortices turn opposite ways.
        const auto wave = [](double place) { return std::sin(place) * std::abs(std::sin(place)); };
        constexpr double pi = 3.14159265358979;
        // Balances ask half a cell beyond the outer nodes too. There the sine would go on, and the
        // walls would leak.
        return x <= 0 || x >= wide || y <= 0 || y >= high_
                   ? 0
                   : stirring_ / pi * wave(pi * vortices_ * x / wide) * wave(pi * y / high_);
    }
    // What passes to the right between columns i and i + 1, over the height that belongs to the
    // node.
    double flowBeside(int i, int j) const { return flowAt(i + 0.5, j + 0.5) - flowAt(i + 0.5, j - 0.5); }

    int high_, vortices_;
    double stirring_;
    Reals temperatures_;
};

// Water between two warm walls, of which the lower half is here. Depths are counted in the height at which the friction
// alone would slow the flow down, if that is turbulent.
class WarmedDuct {
  public:
    // Ways in which the solver that made a file may differ. The shorter constructor passes {},
    // because the values given to the members here can't serve as a default argument within the
    // enclosing class.
    struct Solver {
        bool isUpwind = false; // what passes a face is as in the cell before it, not between both
        int insulated = 0;     // columns of the wall behind the inlet
    };
    // `missing`: the columns behind the place where the heat begins that the file lacks.
    WarmedDuct(bool isTurbulent, bool isWallAlike, int missing) : WarmedDuct(isTurbulent, isWallAlike, missing, {}) {}
    // Builds the rows, then the speeds, then solves for the temperatures; each step needs the one
    // before.
    WarmedDuct(bool isTurbulent, bool isWallAlike, int missing, const Solver& solver)
        : solver_(solver), isWallAlike_(isWallAlike), missing_(missing) {
        // The heights run 2, 2.6, 3.38 and on to 40 at most. The last one is cut so that y_ ends
        // exactly at the middle of the duct.
        for (double height = 2; y_.back() < half; height = std::min(1.3 * height, 40.))
            y_.push_back(std::min(y_.back() + height, double(half)));
        speeds_.resize(y_.size() - 1);
        eddies_.resize(speeds_.size());
        double speed = 0;
        for (size_t j = 0; j < speeds_.size(); ++j) {
            // The mixing length, damped near the wall so that eddies die out there.
            const double length = 0.41 * middle(j) * (1 - std::exp(-middle(j) / 26));
            // Solves eddies * (1 + eddies) = length^2, the balance for a shear of 1. Where the
            // square of the length is 6, this gives (5 - 1) / 2 = 2, and 2 * 3 is 6 again.
            eddies_[j] = isTurbulent ? (std::sqrt(1 + 4 * length * length) - 1) / 2 : 0;
            // The shear falls evenly from 1 at the wall to 0 in the middle. Divided by what
            // spreads on the face, it gives the slope of the speed from the row below. eddies_[j]
            // has to be set already, as onFace() reads it.
            speed += (1 - y_[j] / half) * wayTo(j) / (1 + onFace(eddies_, j));
            speeds_[j] = speed * (isTurbulent ? 1 : 0.07);
        }
        solve();
    }

    double getHeat() const { return heat_; } // from the wall
    // `paint`: how thick a layer lies on the wall. The file tells the temperature outside; none where that is 0.
    Node makeBase(double paint) const;

  private:
    // `half` is the height modelled. The columns are `length` long, far longer than the lowest
    // cells are high.
    static constexpr int half = 300, columns = 8, wide = 3;
    static constexpr double length = 60, prandtl = 7;

    double middle(size_t j) const { return (y_[j] + y_[j + 1]) / 2; }
    double wayTo(size_t j) const { return middle(j) - (j > 0 ? middle(j - 1) : 0); } // from the cell below, or the wall
    double onFace(const Reals& values, size_t j) const {                             // below a cell
        // Between the two middles, by where the face lies, as neighbouring rows differ in height.
        // On the wall itself there are no eddies.
        return j > 0 ? std::lerp(values[j - 1], values[j], (y_[j] - middle(j - 1)) / wayTo(j)) : 0;
    }
    void solve();

    Solver solver_;
    bool isWallAlike_; // else it gives off as much heat everywhere
    int missing_;
    // y_ begins with the wall, which the constructor builds on. The temperatures go up through one
    // column before the next one begins, also for columns that the file lacks.
    Reals y_ = {0}, speeds_, eddies_, temperatures_;
    double heat_ = 0;
};

// Numbers the cells upwards in each column, so the next column is `high` away, which is the band.
// All columns are solved, and the file is cut later: what it lacks has still warmed the water.
void WarmedDuct::solve() {
    const int high = int(speeds_.size());
    Balances balances(columns * high, high);
    for (int i = 0; i < columns; ++i)
        for (int j = 0; j < high; ++j) {
            const int cell = i * high + j;
            const double height = y_[size_t(j) + 1] - y_[size_t(j)], flow = prandtl * speeds_[size_t(j)] * height;
            // The part of the flow that takes the next cell's temperature. All speeds point along
            // x, so upwind means that it takes none.
            const double ofNext = solver_.isUpwind ? 0 : flow / 2;
            if (i + 1 < columns)
                for (const auto& [row, sign] : {std::pair(cell, 1), {cell + high, -1}}) {
                    balances.add(row, cell, sign * (flow - ofNext + height / length));
                    balances.add(row, cell + high, sign * (ofNext - height / length));
                }
            else
                balances.add(cell, cell, flow);
            // The flow brings nothing at 0 K, but heat spreads back to the inlet over half a
            // column: height / (length / 2).
            if (i == 0) // 0 K come in
                balances.add(cell, cell, 2 * height / length);
            // For the lowest row the eddies are 0 and the way is that to the wall, so it is the
            // conductance of the wall: 60 / 1.
            const double spread = length * (1 + prandtl / 0.85 * onFace(eddies_, size_t(j))) / wayTo(size_t(j));
            if (j > 0)
                for (const auto& [row, next] : {std::pair(cell, cell - 1), {cell - 1, cell}}) {
                    balances.add(row, row, spread);
                    balances.add(row, next, -spread);
                }
            else if (i >= solver_.insulated) {
                // At 1 K the wall gives spread * (1 - own temperature), split between the right
                // side and the diagonal. Otherwise it gives 1 for each unit of area, whatever the
                // cell's temperature. Insulated columns get neither.
                balances.right[size_t(cell)] += isWallAlike_ ? spread : length;
                balances.add(cell, cell, isWallAlike_ ? spread : 0);
            }
        }
    temperatures_ = balances.solve();
    // Counts just the wall that the file has and that is heated. With an even heat and two columns
    // missing, that is 3 * 60 * 6 = 1080.
    for (int i = std::max(missing_, solver_.insulated); i < columns; ++i)
        heat_ += wide * length * (isWallAlike_ ? (1 - temperatures_[size_t(i * high)]) / wayTo(0) : 1);
}

// One zone of a fluid with a density and a conductivity of 1. `size`: nodes. `speeds`: along x and y.
Node makeFlow(const char* name, const std::array<int, 3>& size, const std::array<Reals, 3>& xyz, const Nodes& sides,
              const Reals& temperatures, const std::array<Reals, 2>& speeds) {
    // With a conductivity of 1 the slope of the temperature is also the heat per area, so the
    // tests can compare its integral with the solved heat.
    const Reals one(temperatures.size(), 1), none(temperatures.size());
    const auto& [x, y, z] = size;
    // The sizes are vertices, then cells, then three zeros. Values belong to cells, so each list
    // has (x - 1) * (y - 1) * (z - 1) of them, with x running fastest. The zone is the last child
    // of the base, which a test uses to add to it.
    return base(
        "Base", 3,
        {with(zone(name, {x, y, z, x - 1, y - 1, z - 1, 0, 0, 0},
                   {array("CoordinateX", xyz[0]), array("CoordinateY", xyz[1]), array("CoordinateZ", xyz[2])}),
              {conditions(sides), solution("Values", {location("CellCenter"), array("Temperature", temperatures),
                                                      array("ThermalConductivity", one), array("Density", one),
                                                      array("VelocityX", speeds[0]), array("VelocityY", speeds[1]),
                                                      array("VelocityZ", none)})})});
}

Node WarmedDuct::makeBase(double paint) const {
    // The cells that the file has; x, y and z count vertices and so are one more.
    const int long_ = columns - missing_, high = int(speeds_.size()), x = long_ + 1, y = high + 1, z = wide + 1;
    std::array<Reals, 3> xyz;
    Reals temperatures, speeds;
    for (int k = 0; k < z; ++k)
        for (int j = 0; j < y; ++j)
            for (int i = 0; i < x; ++i) {
                xyz[0].push_back(length * i);
                xyz[1].push_back(y_[size_t(j)]);
                xyz[2].push_back(k);
                // The last vertex in each direction begins no cell.
                if (i == long_ || j == high || k == wide)
                    continue;
                // The file's first column is the solver's column `missing_`, although its
                // coordinates begin at 0 again.
                temperatures.push_back(temperatures_[size_t((i + missing_) * high + j)]);
                speeds.push_back(speeds_[size_t(j)]);
            }
    Nodes sides = makeSides({{"Wall", "BCWall", Ints{1, 1, 1, x, 1, z}},
                             {"In", "BCInflow", {1, 1, 1, 1, y, z}},
                             {"Out", "BCOutflow", {x, 1, 1, x, y, z}},
                             {"Middle", "BCSymmetryPlane", {1, y, 1, x, y, z}},
                             {"Front", "BCSymmetryPlane", {1, 1, 1, x, y, 1}},
                             {"Back", "BCSymmetryPlane", {1, 1, z, x, y, z}}});
    // The temperature outside the paint is higher by its thickness times the heat per area. The
    // file has one value for the whole wall, so the mean heat is used. sides[0] has to be the
    // wall.
    if (paint > 0)
        sides[0].children.push_back(keepAt(1 + paint * heat_ / (wide * length * long_)));
    return makeFlow("Duct", {x, y, z}, xyz, sides, temperatures, {speeds, Reals(speeds.size())});
}

// Half of a hot round bar in a cold cross flow without eddies. Lengths are counted in its radius, and speeds so that
// what spreads has the factor 1.
class RoundBar {
  public:
    RoundBar() {
        // The first height of a geometric series whose 24 cells add up to 5, so the mesh reaches
        // from radius 1 to 6. Here it is about 0.056.
        double height = 5 * (growth - 1) / (std::pow(growth, high) - 1);
        for (int j = 0; j < high; ++j, height *= growth)
            radii_.push_back(radii_.back() + height);
        solve();
    }

    double getHeat() const { return heat_; }
    Node makeBase() const;

  private:
    // 24 cells outwards and 32 around the half circle. `wide` is the depth along the bar.
    static constexpr int high = 24, around = 32;
    static constexpr double growth = 1.1, speed = 60, step = std::numbers::pi / around, wide = 0.5;

    double middle(int j) const { return (radii_[size_t(j)] + radii_[size_t(j) + 1]) / 2; }
    static double reach(double radius) { // it sticks to the bar
        // On the bar both factors are 0, so the flow and its slope vanish there. Far out it
        // approaches speed * radius, an undisturbed flow.
        return speed * (radius - 1 / radius) * (1 - std::exp(2 - 2 * radius));
    }
    // What flows between the bar's front and a node.
    double stream(int i, int j) const { return reach(radii_[size_t(j)]) * std::sin(step * i); }
    void solve();

    Reals radii_ = {1}, temperatures_;
    double heat_ = 0;
};

// The cells go outwards along one ray before the next ray begins, so the neighbour around the bar
// is `high` further on.
void RoundBar::solve() {
    Balances balances(around * high, high);
    // The positive part of the flow takes this cell's temperature and the negative one that of the
    // next, so one of the two factors holds the whole flow.
    const auto join = [&](int cell, int next, double flow, double spread) { // as it is in the cell before the face
        for (const auto& [row, sign] : {std::pair(cell, 1), {next, -1}}) {
            balances.add(row, cell, sign * (std::max(flow, 0.) + spread));
            balances.add(row, next, sign * (std::min(flow, 0.) - spread));
        }
    };
    for (int i = 0; i < around; ++i)
        for (int j = 0; j < high; ++j) {
            const int cell = i * high + j;
            // The arc beyond the cell lies at `outer`. Angle 0 is behind the bar, so the flow
            // leaves there and comes in near the last rays.
            const double outer = radii_[size_t(j) + 1], outwards = stream(i + 1, j + 1) - stream(i, j + 1);
            // Around the bar heat passes a face as long as the cell is high, over the arc between
            // two middles. The first and last ray get no further faces: they end at the symmetry
            // plane.
            if (i + 1 < around)
                join(cell, cell + high, stream(i + 1, j) - stream(i + 1, j + 1),
                     (outer - radii_[size_t(j)]) / (step * middle(j)));
            if (j + 1 < high)
                join(cell, cell + 1, outwards, step * outer / (middle(j + 1) - middle(j)));
            else // 0 K come in
                balances.add(cell, cell, std::max(outwards, 0.));
            // The bar is at 1 K and has the radius 1, so the arc is just `step` long; the way is
            // from the surface to the first middle.
            if (j == 0) {
                balances.add(cell, cell, step / (middle(0) - 1));
                balances.right[size_t(cell)] += step / (middle(0) - 1);
            }
        }
    temperatures_ = balances.solve();
    // The same conductance as in the balance, summed over the half circle and times the depth.
    for (int i = 0; i < around; ++i)
        heat_ += wide * step * (1 - temperatures_[size_t(i * high)]) / (middle(0) - 1);
}

Node RoundBar::makeBase() const {
    // Here the first direction of the zone goes outwards and the second around the bar, unlike the
    // cells' order in the duct. The loops below therefore have j innermost, and the temperatures
    // can be read ray by ray.
    constexpr int x = high + 1, y = around + 1, z = 3;
    std::array<Reals, 3> xyz;
    std::array<Reals, 2> speeds;
    Reals temperatures;
    for (int k = 0; k < z; ++k)
        for (int i = 0; i < y; ++i)
            for (int j = 0; j < x; ++j) {
                xyz[0].push_back(radii_[size_t(j)] * std::cos(step * i));
                xyz[1].push_back(radii_[size_t(j)] * std::sin(step * i));
                xyz[2].push_back(wide * k / (z - 1));
                if (j == high || i == around || k == z - 1)
                    continue;
                temperatures.push_back(temperatures_[size_t(i * high + j)]);
                // Speeds outwards and around the bar at the middle of the cell, from the slopes of
                // the same stream that the balances use.
                const double angle = step * (i + 0.5), radius = middle(j),
                             height = radii_[size_t(j) + 1] - radii_[size_t(j)],
                             out = reach(radius) / radius * std::cos(angle),
                             along =
                                 -(reach(radii_[size_t(j) + 1]) - reach(radii_[size_t(j)])) / height * std::sin(angle);
                // Turned from the ray's directions to x and y. Far out they are speed * cos and
                // -speed * sin, which gives `speed` along x and nothing along y.
                speeds[0].push_back(out * std::cos(angle) - along * std::sin(angle));
                speeds[1].push_back(out * std::sin(angle) + along * std::cos(angle));
            }
    const Nodes sides = makeSides({{"Wall", "BCWall", Ints{1, 1, 1, 1, y, z}},
                                   {"Far", "BCFarfield", {x, 1, 1, x, y, z}},
                                   {"Behind", "BCSymmetryPlane", {1, 1, 1, x, 1, z}},
                                   {"Before", "BCSymmetryPlane", {1, y, 1, x, y, z}},
                                   {"Front", "BCSymmetryPlane", {1, 1, 1, x, y, 1}},
                                   {"Back", "BCSymmetryPlane", {1, 1, z, x, y, z}}});
    return makeFlow("Flow", {x, y, z}, xyz, sides, temperatures, speeds);
}

// A box with insulated sides over a floor at 1 K. Its lid takes the heat, and drags the fluid along: the layer below it
// is about as thin as the cells, and most so where the fluid turns. Heat spreads by 1 m^2/s.
class BoxUnderALid {
  public:
    enum class Lid { even, evenlyCooled, halfCold, chip }; // the latter: insulated beside a cooled quarter
    // The box is 1 m wide and high. Between two square cells face and way are equally long, so
    // heat spreads by 1 however many cells there are; to a wall the way is half as long, hence the
    // 2.
    BoxUnderALid(int cells, Lid lid) : cells_(cells) {
        Balances balances(cells * cells, cells);
        const auto join = [&](int cell, int next, double flow) { // as it is between both cells
            for (const auto& [row, sign] : {std::pair(cell, 1), {next, -1}}) {
                balances.add(row, cell, sign * (flow / 2 + 1));
                balances.add(row, next, sign * (flow / 2 - 1));
            }
        };
        for (int j = 0; j < cells; ++j)
            for (int i = 0; i < cells; ++i) {
                const int cell = i + j * cells;
                // Differences of flowBelow() between the ends of each face, so as much flows into
                // a cell as out of it. The sides get no entry and are thereby insulated.
                if (i + 1 < cells)
                    join(cell, cell + 1, flowBelow(i + 1, j + 1) - flowBelow(i + 1, j));
                if (j + 1 < cells)
                    join(cell, cell + cells, flowBelow(i, j + 1) - flowBelow(i + 1, j + 1));
                if (j == 0) {
                    balances.add(cell, cell, 2);
                    balances.right[size_t(cell)] += 2;
                }
                // A cooled lid takes a fixed heat, whatever the temperature below it, so just the
                // right side changes. The others hold a temperature.
                if (j + 1 == cells && isCooled(lid))
                    balances.right[size_t(cell)] -= coolingOf(lid, i);
                else if (j + 1 == cells) {
                    balances.add(cell, cell, 2);
                    balances.right[size_t(cell)] += 2 * temperatureOfLid(lid, i);
                }
            }
        temperatures_ = balances.solve();
        // The index is 0 for the left half and 1 for the right: of 20 cells, cell 9 gives 18 / 20
        // = 0 and cell 10 gives 1. The heat is what the balance took out at the lid.
        for (int i = 0; i < cells; ++i)
            heats_[size_t(2 * i / cells)] +=
                isCooled(lid) ? coolingOf(lid, i)
                              : 2 * (temperatures_[size_t(i + (cells - 1) * cells)] - temperatureOfLid(lid, i));
    }

    const std::array<double, 2>& getHeats() const { return heats_; } // into both halves of the lid, by depth
    // `given`: the temperature that the file has for the lid.
    Node makeBase(const std::optional<double>& given) const {
        // The mesh is square in x and y, and three cells of the same size deep.
        const int x = cells_ + 1, z = deep + 1;
        std::array<Reals, 3> xyz;
        std::array<Reals, 2> speeds;
        Reals temperatures;
        for (int k = 0; k < z; ++k)
            for (int j = 0; j < x; ++j)
                for (int i = 0; i < x; ++i) {
                    for (size_t c = 0; const int place : {i, j, k})
                        xyz[c++].push_back(double(place) / cells_);
                    if (i == cells_ || j == cells_ || k == deep)
                        continue;
                    // Divided by the cell's size of 1 / cells_ and by 2, as the speeds below are
                    // means of two sides.
                    const auto flow = [&](int a, int b) { return flowBelow(i + a, j + b) * cells_ / 2; };
                    temperatures.push_back(temperatures_[size_t(i + j * cells_)]);
                    speeds[0].push_back(flow(0, 1) + flow(1, 1) - flow(0, 0) - flow(1, 0));
                    speeds[1].push_back(flow(0, 0) + flow(0, 1) - flow(1, 0) - flow(1, 1));
                }
        Nodes sides = makeSides({{"Lid", "BCWall", Ints{1, x, 1, x, x, z}},
                                 {"Floor", "BCWall", {1, 1, 1, x, 1, z}},
                                 {"Left", "BCWall", {1, 1, 1, 1, x, z}},
                                 {"Right", "BCWall", {x, 1, 1, x, x, z}},
                                 {"Front", "BCSymmetryPlane", {1, 1, 1, x, x, 1}},
                                 {"Back", "BCSymmetryPlane", {1, 1, z, x, x, z}}});
        // The value is written as it is, even if the lid was solved with a given heat: that is how
        // a file with an outdated temperature is made. sides[0] has to be the lid.
        if (given)
            sides[0].children.push_back(keepAt(*given));
        return makeFlow("Box", {x, x, z}, xyz, sides, temperatures, speeds);
    }
    // getHeats() is for a depth of 1 m, but the file is just this deep, so its integrals compare
    // after multiplying by this.
    double getDepth() const { return double(deep) / cells_; }

  private:
    static constexpr int deep = 3;

    static bool isCooled(Lid lid) { return lid == Lid::evenlyCooled || lid == Lid::chip; }
    double coolingOf(Lid lid, int i) const {
        // From 3/8 to 5/8 of the width, in whole numbers to avoid rounding. Of 24 cells these are
        // 9 to 14, and 6 * 4 / 24 makes the lid's heat 1, as for the even cooling.
        const bool isChip = 8 * i >= 3 * cells_ && 8 * i < 5 * cells_;
        return lid == Lid::evenlyCooled ? 1. / cells_ : isChip ? 4. / cells_ : 0;
    }
    double temperatureOfLid(Lid lid, int i) const { return lid == Lid::halfCold && 2 * i >= cells_ ? 0.5 : 0; }
    // What flows below a node: along the lid by 500 m/s in the middle, and back above the floor.
    double flowBelow(int i, int j) const {
        constexpr double speed = 500;
        const double x = double(i) / cells_, y = double(j) / cells_;
        // It is 0 on all walls. The squares make its slope 0 too at the floor and the sides, so
        // the fluid rests there. At the lid the slope of y * y * (y - 1) is 1, and in the middle
        // 16 * (1/4)^2 is 1 as well, which leaves `speed`.
        return speed * 16 * std::pow(x * (1 - x), 2) * y * y * (y - 1);
    }

    int cells_;
    Reals temperatures_;
    // Begins at 0, since the constructor adds up the heat cell by cell.
    std::array<double, 2> heats_{};
};

} // namespace

TEST_F(CgnsWriters, TellTheHeatOfADuctFromTheInletOn) {
    constexpr double thin = 0.4; // beside the way from the wall to the first middles
    for (const bool isTurbulent : {false, true})
        for (const auto& [isWallAlike, paint] : {std::pair(false, 0.), {true, 0.}, {true, thin}})
            for (const int missing : {0, 2}) {
                // Names the case in a failure, as all of them share the checks below.
                SCOPED_TRACE(std::string(isTurbulent ? "turbulent, " : "laminar, ") +
                             (isWallAlike ? "the wall at 1 K, " : "1 W/m^2, ") + std::to_string(missing) + ", paint " +
                             std::to_string(paint));
                const WarmedDuct duct(isTurbulent, isWallAlike, missing);
                open({duct.makeBase(paint)});
                run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
                // The slope across the wall times its area is the heat, as the conductivity is 1.
                // The sign depends on where the wall faces, so just the amount is compared.
                EXPECT_NEAR(std::abs(calculate("areaInt_y", "Wall", "Slope Y")) / duct.getHeat(), 1, 0.015);
            }
}

// Right behind the inlet the cells tell little of what comes in. The others have the wall's temperature, unless its
// heat begins later.
TEST_F(CgnsWriters, TellTheHeatOfADuctOfFirstOrderFromTheInletOn) {
    // With one insulated column the heat begins behind the inlet, and the solver leaves that
    // column out of getHeat(), while the file's wall still covers it.
    for (const int insulated : {0, 1}) {
        const WarmedDuct duct(false, true, 0, {.isUpwind = true, .insulated = insulated});
        open({duct.makeBase(0)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        EXPECT_NEAR(std::abs(calculate("areaInt_y", "Wall", "Slope Y")) / duct.getHeat(), 1, 0.015) << insulated;
    }
}

// Lengths are counted in the height at which the friction alone would slow the flow down, so that the shear is 1, as is
// the heat that passes from the lid to the floor.
TEST_F(CgnsWriters, TellTheHeatOfALidThatDragsATurbulentFlowAlong) {
    constexpr int half = 300, x = 7, z = 4;
    constexpr double length = 60;
    Reals depths = {0};
    for (double height = 3; depths.back() < half; height *= 1.3)
        depths.push_back(std::min(depths.back() + height, double(half)));
    // Mirrors the lower half. It starts below the last entry, so the middle at 300 isn't doubled,
    // and ends with 600 for the lid.
    for (size_t j = depths.size() - 1; j-- > 0;)
        depths.push_back(2 * half - depths[j]);
    const int y = int(depths.size());
    Reals speeds, temperatures;
    double before = 0, eddiesBefore = 0, speed = 0, temperature = 0;
    for (int j = 0; j + 1 < y; ++j) {
        // The eddies depend on the distance to the nearer wall, so they die out at the floor and
        // at the lid alike.
        const double middle = (depths[size_t(j)] + depths[size_t(j) + 1]) / 2,
                     depth = std::min(middle, 2 * half - middle), mixing = 0.41 * depth * (1 - std::exp(-depth / 26)),
                     eddies = (std::sqrt(1 + 4 * mixing * mixing) - 1) / 2,
                     onFace =
                         j > 0 ? std::lerp(eddiesBefore, eddies, (depths[size_t(j)] - before) / (middle - before)) : 0;
        // The shear is 1 at every height, so the speed grows by the way from the last middle
        // divided by what spreads on the face between. The first way starts at the floor, where
        // the speed is 0.
        speeds.push_back(speed += (middle - before) / (1 + onFace));
        // Heat of 1 passes every height in the same manner, so the slope at both walls has to be 1
        // whatever the eddies are.
        temperatures.push_back(temperature += (middle - before) / (1 + onFace / 0.85));
        before = middle;
        eddiesBefore = eddies;
    }
    std::array<Reals, 3> xyz;
    Reals ofCells, flow;
    for (int k = 0; k < z; ++k)
        for (int j = 0; j < y; ++j)
            for (int i = 0; i < x; ++i) {
                xyz[0].push_back(length * i);
                xyz[1].push_back(depths[size_t(j)]);
                xyz[2].push_back(length * k);
                if (i + 1 == x || j + 1 == y || k + 1 == z)
                    continue;
                // Nothing changes along x and z, so each row has one value.
                ofCells.push_back(temperatures[size_t(j)]);
                flow.push_back(speeds[size_t(j)]);
            }
    Node flowBase = makeFlow("Gap", {x, y, z}, xyz,
                             makeSides({{"In", "BCInflow", Ints{1, 1, 1, 1, y, z}},
                                        {"Out", "BCOutflow", {x, 1, 1, x, y, z}},
                                        {"Floor", "BCWall", {1, 1, 1, x, 1, z}},
                                        {"Lid", "BCWall", {1, y, 1, x, y, z}},
                                        {"Front", "BCSymmetryPlane", {1, 1, 1, x, y, 1}},
                                        {"Back", "BCSymmetryPlane", {1, 1, z, x, y, z}}}),
                             ofCells, {flow, Reals(flow.size())});
    // makeFlow() writes no viscosity, so it is added to the solution of the zone, the base's last
    // child, before the file is opened.
    for (Node& part : flowBase.children.back().children)
        if (part.label == "FlowSolution_t")
            part.children.push_back(array("ViscosityMolecular", Reals(flow.size(), 1)));
    open({flowBase});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    // Heat passes downwards at both walls, so the temperature rises along y at each of them and
    // the sign can be checked too.
    for (const char* wall : {"Floor", "Lid"})
        EXPECT_NEAR(calculate("areaAve", wall, "Slope Y"), 1, 0.03) << wall;
}

// The layer of a laminar flow around it looks as if eddies took its heat away.
TEST_F(CgnsWriters, TellTheHeatOfARoundBarInASlowCrossFlow) {
    const RoundBar bar;
    open({bar.makeBase()});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    // The parts along x and y together are the slope across the round wall.
    const double heat = calculate("areaInt_x", "Wall", "Slope X") + calculate("areaInt_y", "Wall", "Slope Y");
    EXPECT_NEAR(std::abs(heat) / bar.getHeat(), 1, 0.015);
}

// Between flat prisms along a round wall a few rows of a laminar flow look as if eddies took its heat away.
TEST(LayersUnderEddies, AreThoseOfMostRows) {
    // One row of ten would-be cells above a face. With eddies growing as the fourth power of the
    // depth, the values fall quickly; without them the first stays 1 and the second falls evenly,
    // to 0.9 at a depth of 2.
    const auto makeRow = [](uint32_t face, bool isTurbulent) {
        LayersUnderEddies::Row row{face, 1, 1};
        for (size_t i = 0; i < row.steps.size(); ++i) {
            const double depth = double(i) + 1, eddies = isTurbulent ? 0.01 * std::pow(depth, 4) : 0;
            row.steps[i] = {1 / (1 + 6 * eddies), (isTurbulent ? 1 : 1 - depth / 20) / (1 + eddies), depth};
        }
        return row;
    };
    // One turbulent row among ten must yield no slope at all; nine yield nine, so the single
    // laminar row is left out even then.
    for (const auto& [turbulent, found] : {std::pair(1u, 0u), {9u, 9u}}) {
        std::vector<LayersUnderEddies::Row> rows;
        for (uint32_t face = 0; face < 10; ++face)
            rows.push_back(makeRow(face, face < turbulent));
        EXPECT_EQ(LayersUnderEddies(rows).findSlopes(0.5).size(), found);
    }
}

TEST_F(CgnsWriters, TellTheHeatOfABarAcrossAFlow) {
    // The height of the first cells, the scheme and the error allowed with a velocity. Upwind
    // cells are coarser here and get twice the margin.
    for (const auto& [first, isUpwind, most] : {std::tuple(0.1, false, 0.04), {0.03, false, 0.04}, {0.2, true, 0.08}}) {
        const FlowPastABar flow(first, isUpwind);
        // One solution serves both files. Without the velocity less can be told from the file, so
        // 12 % is allowed whatever the cells are.
        for (const auto& [hasVelocity, inexact] : {std::pair(true, most), {false, 0.12}}) {
            SCOPED_TRACE(std::to_string(first) + (isUpwind ? " upwind" : "") +
                         (hasVelocity ? " with the velocity" : " without it"));
            open({flow.makeBase(hasVelocity)});
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
            const double heat = calculate("areaInt_x", "Bar", "Slope X") + calculate("areaInt_y", "Bar", "Slope Y");
            EXPECT_NEAR(std::abs(heat) / flow.getHeat(), 1, inexact);
        }
    }
}

TEST_F(CgnsWriters, NameTheWallsOfAStirredBoxThatMayBeOffAndNotItsInsulatedOnes) {
    // The cells along the height, the vortices and how strongly they stir. The last box is half as
    // high and has two vortices.
    for (const auto& [high, vortices, stirring] : {std::tuple(12, 1, 100.), {12, 1, 300.}, {6, 2, 200.}}) {
        SCOPED_TRACE(std::to_string(high) + " high, stirred by " + std::to_string(stirring));
        const StirredBox box(high, vortices, stirring);
        open({box.makeBase()});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // Clears what opening and running have warned of, so that the warnings found below come
        // from the integrals.
        warnings.clear();
        const double off = std::abs(calculate("areaInt_x", "Warm", "Slope X")) / box.findHeat() - 1;
        const auto isNamed = [&](const char* wall) {
            return allWarnings().find("through '" + std::string(wall) + "'") != std::string::npos;
        };
        // Either the heat is right within 8 %, or the user has been told that this wall's may not
        // be.
        EXPECT_TRUE(std::abs(off) < 0.08 || isNamed("Warm")) << off;
        // Insulated walls have no heat to compare with, so theirs is measured against that of the
        // warm side.
        for (const char* wall : {"Floor", "Lid"}) {
            EXPECT_NEAR(calculate("areaInt_y", wall, "Slope Y") / box.findHeat(), 0, 0.01) << wall;
            EXPECT_FALSE(isNamed(wall)) << allWarnings();
        }
    }
}

// All cells below a lid tell together that it is kept at one temperature. Where its parts differ, each has its own
// heat. Where the file tells the temperature, few cells will do; but what a run began with may still stand there.
TEST_F(CgnsWriters, TellTheHeatOfALidThatDragsAFluidAlong) {
    using Lid = BoxUnderALid::Lid;
    constexpr std::optional<double> none;
    // The fourth case is coarse but has the right temperature, hence the tight margin. In the last
    // two the lid was solved with a given heat, so the file's temperature doesn't belong to the
    // solution and must not decide the heat.
    for (const auto& [cells, lid, given, inexact] : {std::tuple(20, Lid::even, none, 0.03),
                                                     {20, Lid::evenlyCooled, none, 0.03},
                                                     {32, Lid::halfCold, none, 0.05},
                                                     {8, Lid::even, std::optional(0.), 0.001},
                                                     {20, Lid::evenlyCooled, std::optional(1.), 0.03},
                                                     {24, Lid::chip, std::optional(0.), 0.03}}) {
        SCOPED_TRACE(std::to_string(cells) + " cells, lid " + std::to_string(int(lid)));
        const BoxUnderALid box(cells, lid);
        open({box.makeBase(given)});
        run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
        // The comparison counts as 1 or 0 and so picks half of the lid. The temperature falls
        // towards the lid, so the minus makes heat into it positive.
        const double left = -evaluate("areaInt_y(Slope Y * (X < 0.5 [m]))@Lid"),
                     right = -evaluate("areaInt_y(Slope Y * (X > 0.5 [m]))@Lid");
        const auto& [ofLeft, ofRight] = box.getHeats();
        // Errors are measured against the heat of both halves, without their signs: one half may
        // take little, or the two may nearly cancel.
        const double all = box.getDepth() * (std::abs(ofLeft) + std::abs(ofRight));
        EXPECT_NEAR(left / all, ofLeft * box.getDepth() / all, inexact);
        EXPECT_NEAR(right / all, ofRight * box.getDepth() / all, inexact);
    }
}

// What single cells tell inexactly is corrected where all of a wall tells one temperature, here 1 K. A chip on it isn't
// inexact, however many of the cells beside it are insulated.
TEST(EvenWalls, AreThoseWithoutPartsThatStandOut) {
    // 0.1 lies within the 0.5 by which the chip's faces are unsure, so they are expected to end at
    // 0 like the ten others. 2 is far beyond that and has to stay.
    for (const auto& [ofChip, evened] : {std::pair(0.1, 0.), {2., 2.}}) {
        std::vector<BesideWall> wall(12, {.outwards = 0, .unsure = 0.1, .value = 1, .toWall = 0.5, .area = 1});
        for (size_t i = 4; i < 6; ++i) {
            wall[i].outwards = ofChip;
            wall[i].unsure = 0.5;
        }
        evenOut(wall);
        EXPECT_DOUBLE_EQ(wall[0].outwards, 0);
        EXPECT_DOUBLE_EQ(wall[5].outwards, evened);
    }
}

// Metal is hardly ever at one temperature. Its cells may all be off by what separates them, but not most by so much.
TEST(EvenWalls, ArentThoseThatGetWarmerFromCellToCell) {
    // The faces agree in their heat, but their values climb from 1 to 1.55 in steps of 0.05. Each
    // step is small beside what is unsure, the whole climb is not, and the heat has to stay as it
    // was.
    std::vector<BesideWall> wall(12, {.outwards = 2, .unsure = 0.5, .value = 1, .toWall = 0.5, .area = 1});
    for (size_t i = 0; i < wall.size(); ++i)
        wall[i].value += 0.05 * double(i);
    evenOut(wall);
    for (const BesideWall& face : wall)
        EXPECT_DOUBLE_EQ(face.outwards, 2);
}

// A sheet of metal between a hot and a cold flow ends at a hole, through which that one leaves. Nothing lies between
// them, or as much on both sides as half a cell of the flows.
TEST_F(CgnsWriters, TellTheHeatThatFlowsTakeFromBareMetal) {
    constexpr int along = 6, deep = 2;
    constexpr double conductivity = 20;
    for (const int high : {2, 4})
        for (const double coat : {0., 0.5}) {
            SCOPED_TRACE(std::to_string(high) + " cells, coat " + std::to_string(coat));
            // Half a cell of the flow, the coat and half a cell of metal in a row, for a face of 1
            // m^2. Without a coat it is 1 / 0.525, about 1.9; with one, 1 / 1.025.
            const double toFlow = 1 / (0.5 + coat + 0.5 / conductivity);
            Balances balances(along * high, high);
            // Between cubes of metal of 1 m the conductance is the conductivity itself. Both rows
            // get the same factors, so no heat is lost.
            const auto join = [&](int cell, int next) {
                for (const auto& [row, other] : {std::pair(cell, next), {next, cell}}) {
                    balances.add(row, row, conductivity);
                    balances.add(row, other, -conductivity);
                }
            };
            // Cells go upwards in each column of the sheet. Flows at 0 K below and in the hole add
            // to the diagonal alone, while the one above at 1 K also adds to the right side. The
            // end at x = 0 gets no entry and is insulated.
            for (int cell = 0; cell < along * high; ++cell) {
                if (cell / high + 1 < along)
                    join(cell, cell + high);
                else // the hole
                    balances.add(cell, cell, toFlow);
                if (cell % high + 1 < high)
                    join(cell, cell + 1);
                else {
                    balances.add(cell, cell, toFlow);
                    balances.right[size_t(cell)] += toFlow; // 1 K above
                }
                if (cell % high == 0)
                    balances.add(cell, cell, toFlow);
            }
            const Reals metal = balances.solve();
            // Both of these flows are at 0 K, so their heat is the conductance times the
            // temperature of the metal beside them.
            double below = 0, intoHole = 0;
            for (int i = 0; i < along; ++i)
                below += deep * toFlow * metal[size_t(i * high)];
            for (int j = 0; j < high; ++j)
                intoHole += deep * toFlow * metal[size_t((along - 1) * high + j)];
            // Two blocks along x and three along y: the metal is the third, the hole the fourth.
            // The grid's pressure carries the temperature here and is renamed below. The row above
            // is tested first, since it is hot over the hole as well.
            Nodes zones = BlockGrid{
                .blocks = {2, 3, 1}, .cells = {along, high, deep}, .pressure = [&](double x, double y, double) {
                    const int i = int(x), j = int(y) - high;
                    return j >= high ? 1 : j < 0 || i >= along ? 0 : metal[size_t(i * high + j)];
                }}.makeZones();
            for (size_t i = 0; i < zones.size(); ++i)
                for (Node& part : zones[i].children)
                    if (part.label == "FlowSolution_t") {
                        const size_t cells = std::get<Reals>(part.children[1].data).size();
                        part.children[1].name = "Temperature";
                        // The third zone is the metal and gets its conductivity of 20; the flows
                        // have 1.
                        part.children.push_back(array("ThermalConductivity", Reals(cells, i == 2 ? conductivity : 1)));
                        for (const char axis : std::string_view(i == 2 ? "" : "XYZ"))
                            part.children.push_back(
                                array(std::string("Velocity") + axis, Reals(cells, axis == 'X' ? 1 : 0)));
                    }
            open({base("Base", 3, zones)});
            run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
            // From the metal's side the slope has to be multiplied by the conductivity to be a
            // heat. It is negative towards the cold hole, hence the minus. This has to hold with
            // and without the coat.
            EXPECT_NEAR(-conductivity * calculate("areaInt", "Block 3 to Block 4", "Slope X") / intoHole, 1, 0.01);
            EXPECT_NEAR(conductivity * calculate("areaInt", "Block 3 to Block 1", "Slope Y") / below, 1, 0.01);
            // Seen from the flows the slope alone is the heat, as their conductivity is 1. It is
            // compared just where nothing lies between them and the metal.
            if (coat == 0) {
                EXPECT_NEAR(-calculate("areaInt", "Block 4 to Block 3", "Slope X") / intoHole, 1, 0.01);
                EXPECT_NEAR(calculate("areaInt", "Block 1 to Block 3", "Slope Y") / below, 1, 0.01);
            }
        }
}

// After its first timestep a wall that jumped to 1 K has only reached the next cells, which can't tell its heat.
TEST_F(CgnsWriters, TellTheHeatOfAWallThatHasJustBecomeHot) {
    constexpr int size = 8, x = size + 1;
    constexpr double step = 0.1; // beside the time that heat takes to pass a cell of 1 m
    // From cell to cell, and in the first one, as an implicit step has it.
    const double part = 1 + (1 - std::sqrt(1 + 4 * step)) / (2 * step), first = 2 * step / (1 + 3 * step - step * part);
    std::array<Reals, 3> xyz;
    Reals temperatures;
    for (int k = 0; k < x; ++k)
        for (int j = 0; j < x; ++j)
            for (int i = 0; i < x; ++i) {
                for (size_t c = 0; const int place : {i, j, k})
                    xyz[c++].push_back(place);
                if (i < size && j < size && k < size)
                    temperatures.push_back(first * std::pow(part, j));
            }
    Nodes sides = makeSides({{"Hot", "BCWall", Ints{1, 1, 1, x, 1, x}},
                             {"In", "BCInflow", {1, 1, 1, 1, x, x}},
                             {"Out", "BCOutflow", {x, 1, 1, x, x, x}}});
    // Without the wall's temperature in the file the cells alone would have to tell it, and they
    // are still nearly cold.
    sides[0].children.push_back(keepAt(1));
    open({makeFlow("Duct", {x, x, x}, xyz, sides, temperatures,
                   {Reals(temperatures.size(), 1), Reals(temperatures.size())})});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    // The wall at 1 K is 0.5 m from the first middles, so the slope is (1 - first) / 0.5, about
    // 1.69.
    EXPECT_NEAR(std::abs(evaluate("areaAve(Slope Y)@Hot")), 2 * (1 - first), 1e-3);
}
