// What passes a thermal pad of tetrahedra that are 30 times as long as thick, as a solver has balanced it.

#include "Corvane/src/loading/tests/CgnsWriters.h"
#include "yol/DataHandling/Triplet.h"

#include <algorithm>
#include <cmath>
#include <map>

using namespace yol;

namespace {

// A chip that makes 4.4 W, a pad and a plate, which is cooled on a half of its upper side. Heat flows from cell to cell
// by their temperatures, and beside that way by the slopes, which are sums of the temperatures on the faces.
class ChipWithPad {
  public:
    static constexpr double made = 4.4; // W
    struct Solid {
        const char* name;
        int layers;
        double height, conductivity; // m, W/m/K
    };
    // From bottom to top, each resting on the one before; the index here is the number of the
    // solid below. The pad has a single layer of 0.1 mm, against a pitch of 3 mm.
    static constexpr std::array<Solid, 3> solids = {
        {{"Chip", 2, 1e-3, 10}, {"Pad", 1, 1e-4, 6}, {"Plate", 3, 2e-3, 200}}};

    ChipWithPad() {
        addCells();
        solve();
    }

    Nodes makeZones() const {
        constexpr int tetra4 = 10;
        Nodes zones;
        double bottom = 0;
        for (size_t s = 0; s < solids.size(); ++s) {
            const auto& [name, layers, height, conductivity] = solids[s];
            Longs corners;
            Reals temperatures;
            for (const Cell& cell : cells_)
                if (cell.solid == s) {
                    // Solids share the nodes between them, while a zone counts its own from 1. The
                    // pad begins at level 2, so node 32 becomes 1 + 32 - 16 * 2 = 1.
                    for (const int node : cell.nodes)
                        corners.push_back(1 + node - level * firstLevelOf(s));
                    // The number of a cell is found from its address, so the loop must go by
                    // reference. The balance counts from the 300 K outside.
                    temperatures.push_back(300 + temperatures_[size_t(&cell - cells_.data())]);
                }
            Nodes nodes = lattice(wide + 1, wide + 1, layers + 1);
            for (size_t c = 0; c < 3; ++c)
                for (double& place : std::get<Reals>(nodes[c].data))
                    place = c < 2 ? place * pitch : bottom + place * height / layers;
            bottom += height;
            const int count = int(temperatures.size()), top = level * layers;
            Nodes joints;
            if (s > 0)
                joints.push_back(makeJoint(s - 1, 0, level * solids[s - 1].layers));
            if (s + 1 < solids.size())
                joints.push_back(makeJoint(s + 1, top, 0));
            zones.push_back(
                with(zone(name, {top + level, count, 0}, nodes),
                     {section("Cells", tetra4, {1, count}, {connectivity(corners)}),
                      solution("Values", {location("CellCenter"), array("Temperature", temperatures),
                                          array("ThermalConductivity", Reals(size_t(count), conductivity))}),
                      {"ZoneGridConnectivity", "ZoneGridConnectivity_t", {}, joints}}));
        }
        // The whole upper side, nodes 49 to 64, though only a half of it is cooled: the other half
        // passes nothing and leaves the sum as it is.
        const int top = level * solids[2].layers;
        zones[2].children.push_back(conditions({condition("Top", "Vertex", {top + 1, top + level})}));
        return zones;
    }

  private:
    static constexpr int wide = 3, level = (wide + 1) * (wide + 1); // cells, and the nodes of a layer
    static constexpr double pitch = 3e-3, film = 1000;              // m, W/m^2/K
    struct Cell {
        size_t solid;
        std::array<int, 4> nodes;
        TripletD middle;
        double volume;
    };
    // A face, kept once for both of its cells. The area points out of the first cell towards the
    // next one, and its length is the size of the face.
    struct Side {
        size_t cell, next; // the same one on the outside
        TripletD area, middle;

        double findWayFrom(const Cell& from) const {
            return std::abs((middle - from.middle).dot(area)) / area.length();
        }
    };

    static int firstLevelOf(size_t solid) {
        int first = 0;
        for (size_t s = 0; s < solid; ++s)
            first += solids[s].layers;
        return first;
    }
    // Layers differ in height between solids, so each solid takes its share of the levels from
    // below. Node 48 is on level 3: two layers of the chip and one of the pad give 1.1 mm.
    static TripletD placeOf(int node) {
        double height = 0;
        int left = node / level;
        for (const Solid& solid : solids) {
            const int layers = std::min(left, solid.layers);
            height += layers * solid.height / solid.layers;
            left -= layers;
        }
        return {node % (wide + 1) * pitch, node / (wide + 1) % (wide + 1) * pitch, height};
    }
    static Node makeJoint(size_t other, int ownBefore, int otherBefore) {
        Ints own, beyond;
        for (int node = 1; node <= level; ++node) {
            own.push_back(ownBefore + node);
            beyond.push_back(otherBefore + node);
        }
        return {std::string("to ") + solids[other].name,
                "GridConnectivity_t",
                solids[other].name,
                {{"PointList", "IndexArray_t", own},
                 {"PointListDonor", "IndexArray_t", beyond},
                 {"GridConnectivityType", "GridConnectivityType_t", "Abutting1to1"}}};
    }

    // Cuts each cube into six tetrahedra about the diagonal from corner 0 to corner 6. The cut is
    // the same in each, so the triangles of neighbours coincide, also between solids.
    void addCells() {
        constexpr std::array<std::array<int, 4>, 6> tetrahedra = {
            {{0, 1, 2, 6}, {0, 2, 3, 6}, {0, 3, 7, 6}, {0, 7, 4, 6}, {0, 4, 5, 6}, {0, 5, 1, 6}}};
        constexpr int row = wide + 1;
        constexpr std::array corners = {0, 1, row + 1, row, level, level + 1, level + row + 1, level + row};
        std::map<std::array<int, 3>, size_t> known; // sides, by their nodes
        for (size_t s = 0; s < solids.size(); ++s)
            for (int cube = 0; cube < wide * wide * solids[s].layers; ++cube)
                for (const std::array<int, 4>& tetrahedron : tetrahedra) {
                    Cell cell{s, {}, {}, 0};
                    for (size_t i = 0; i < 4; ++i) {
                        cell.nodes[i] = cube % wide + row * (cube / wide % wide) +
                                        level * (cube / wide / wide + firstLevelOf(s)) +
                                        corners[size_t(tetrahedron[i])];
                        cell.middle += placeOf(cell.nodes[i]) / 4;
                    }
                    // Sides add up the volume of the cell and take its number from the count of
                    // cells before it, so it may join the list only afterwards.
                    for (size_t left = 0; left < 4; ++left)
                        addSide(cell, left, known);
                    cells_.push_back(cell);
                }
    }
    void addSide(Cell& cell, size_t left, std::map<std::array<int, 3>, size_t>& known) {
        std::array<int, 3> nodes{};
        std::ranges::copy_if(cell.nodes, nodes.begin(), [&](int node) { return node != cell.nodes[left]; });
        std::ranges::sort(nodes);
        const TripletD a = placeOf(nodes[0]), b = placeOf(nodes[1]), c = placeOf(nodes[2]), middle = (a + b + c) / 3;
        TripletD area = (b - a).cross(c - a) / 2;
        // Turns the area out of the cell. The volume needs this: it is the sum of pyramids from
        // the middle to the sides, each a third of base times height.
        area *= area.dot(middle - cell.middle) < 0 ? -1 : 1;
        cell.volume += area.dot(middle - cell.middle) / 3;
        // The first cell to bring a side stands on both ends of it until a second one comes. A
        // side without a second stays on the outside.
        if (const auto [side, isNew] = known.try_emplace(nodes, sides_.size()); isNew)
            sides_.push_back({cells_.size(), cells_.size(), area, middle});
        else
            sides_[side->second].next = cells_.size();
    }

    // The limit of 4.5 mm runs through the second column of cubes: sides with their middle at 4 mm
    // are cooled, those at 5 mm are not.
    bool isCooled(const Side& side) const {
        constexpr double top = solids[0].height + solids[1].height + solids[2].height;
        return side.next == side.cell && side.middle[2] > top - 1e-9 && side.middle[0] < wide * pitch / 2;
    }
    // What comes into each cell, beside 300 K outside.
    Reals findGains(const Reals& temperatures) const {
        // All terms are proportional to the temperatures, with no constant beside them, which lets
        // solve() build its equations column by column. A slope needs all sides of its cell, so
        // what depends on slopes waits for a second pass.
        Reals gains(cells_.size());
        std::vector<TripletD> slopes(cells_.size());
        const auto pass = [&](const Side& side, double heat) {
            gains[side.cell] -= heat;
            gains[side.next] += side.next == side.cell ? 0 : heat;
        };
        // The nearer middle weighs more: with ways of 1 and 3 the part of the next cell is 0.25.
        const auto partOfNext = [&](const Side& side) {
            const double way = side.findWayFrom(cells_[side.cell]);
            return way / (way + side.findWayFrom(cells_[side.next]));
        };
        for (const Side& side : sides_) {
            const Cell &cell = cells_[side.cell], &next = cells_[side.next];
            const double own = temperatures[side.cell], other = temperatures[side.next], size = side.area.length(),
                         resistance = side.findWayFrom(cell) / solids[cell.solid].conductivity / size;
            double onSide = own, onSideOfNext = other;
            if (cell.solid != next.solid) {
                // Two resistances in a row. With 10 K against 0 K, and 1 and 4 K/W, 2 W pass and
                // the side has 8 K, which both solids see.
                const double beyond = side.findWayFrom(next) / solids[next.solid].conductivity / size,
                             heat = (own - other) / (resistance + beyond);
                pass(side, heat);
                onSide = onSideOfNext = own - heat * resistance;
            } else if (isCooled(side)) {
                const double heat = own / (resistance + 1 / film / size);
                pass(side, heat);
                onSide = own - heat * resistance;
            } else if (side.next != side.cell)
                onSide = onSideOfNext = own + (other - own) * partOfNext(side);
            // The areas around a cell sum to 0, so taking off its own temperature changes no
            // slope, and an outer side that is not cooled adds nothing. The area points into the
            // next cell, hence the minus there.
            slopes[side.cell] += side.area * ((onSide - own) / cell.volume);
            if (side.next != side.cell)
                slopes[side.next] -= side.area * ((onSideOfNext - other) / next.volume);
        }
        for (const Side& side : sides_) {
            const Cell &cell = cells_[side.cell], &next = cells_[side.next];
            if (side.next == side.cell || cell.solid != next.solid)
                continue;
            const TripletD way = next.middle - cell.middle;
            // Splits the area into a part along the way between the middles, which takes the
            // difference of temperatures, and a rest, which takes the slope. With an area of 2
            // straight along a way of 4, this is 4 / 8 = 0.5, and 4 * 0.5 leaves no rest.
            const double across = side.area.dot(side.area) / side.area.dot(way), part = partOfNext(side);
            const TripletD slope = slopes[side.cell] * (1 - part) + slopes[side.next] * part;
            pass(side, solids[cell.solid].conductivity * ((temperatures[side.cell] - temperatures[side.next]) * across -
                                                          slope.dot(side.area - way * across)));
        }
        return gains;
    }
    void solve() {
        const size_t count = cells_.size();
        std::vector<Reals> rows(count, Reals(count + 1)); // the last column: what is made
        const double volume = wide * wide * pitch * pitch * solids[0].height;
        for (size_t i = 0; i < count; ++i) {
            // One degree in a single cell shows what it does to the gains of all, which is one
            // column. With the sign turned, a row says that what leaves a cell is what is made in
            // it.
            Reals one(count);
            one[i] = 1;
            const Reals gains = findGains(one);
            for (size_t k = 0; k < count; ++k)
                rows[k][i] = -gains[k];
            // Shared out by volume, so that the cells of the chip make 4.4 W together.
            rows[i][count] = cells_[i].solid == 0 ? made * cells_[i].volume / volume : 0;
        }
        for (size_t i = 0; i < count; ++i) {
            std::swap(rows[i],
                      *std::max_element(rows.begin() + long(i), rows.end(), [&](const Reals& a, const Reals& b) {
                          return std::abs(a[i]) < std::abs(b[i]);
                      }));
            for (size_t k = i + 1; k < count; ++k)
                if (const double part = rows[k][i] / rows[i][i]; part != 0)
                    for (size_t c = i; c <= count; ++c)
                        rows[k][c] -= part * rows[i][c];
        }
        temperatures_.assign(count, 0);
        // From the last row up, since each row needs the temperatures after it.
        for (size_t i = count; i-- > 0;) {
            double left = rows[i][count];
            for (size_t c = i + 1; c < count; ++c)
                left -= rows[i][c] * temperatures_[c];
            temperatures_[i] = left / rows[i][i];
        }
    }

    std::vector<Cell> cells_;
    std::vector<Side> sides_;
    Reals temperatures_;
};

} // namespace

// Nothing is stored and only the cooled sides let heat out, so all 4.4 W pass each of these
// places. The slope must add up to 4.4 / 6 = 0.73 K m in the pad, but to 4.4 / 200 = 0.022 K m in
// the plate.
TEST_F(CgnsWriters, HaveTheHeatThatPassesAPadOfFlatTetrahedra) {
    open({base("Base", 3, ChipWithPad().makeZones())});
    run("USER VECTOR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Temperature\nEND\n");
    for (const auto& [place, conductivity] : {std::pair("Chip to Pad", 10.),
                                              {"Pad to Chip", 6.},
                                              {"Pad to Plate", 6.},
                                              {"Plate to Pad", 200.},
                                              {"Top", 200.}})
        EXPECT_NEAR(std::abs(calculate("areaInt", place, "Slope Z")) * conductivity, ChipWithPad::made, 0.1) << place;
}
