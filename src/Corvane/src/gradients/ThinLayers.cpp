/*
 * Finds what flows through the faces of layers a single cell thick, where heat and temperatures
 * may tell different things. Each face gets its flow in three ways, which are summed up by joint;
 * joints whose ways agree are settled at once. The others are settled by the layers between two
 * joints, whose cells should pass on what comes in. The result holds the flows that are to be told
 * otherwise than byBoth, and the domains where nothing decided.
 */
#include "Corvane/src/gradients/ThinLayers.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

// What all faces of a joint tell together.
class ThinLayers::Joint {
  public:
    // Differences keep their signs, so errors that alternate from face to face cancel, while size_
    // adds magnitudes. With a size of 1000 and no rounding, a joint is sure up to 50 and far apart
    // beyond 400.
    void add(const Flows& flows) {
        apart_ += flows.byHeat - flows.byTemperature;
        off_ += flows.byHeat - flows.byBoth;
        rounding_ += flows.rounding;
        size_ += std::abs(flows.byHeat);
    }
    bool isSure() const { return std::abs(apart_) <= alike * size_ + rounding_; } // both ways tell the same
    // If it makes no heat. The temperatures tell it best unless it holds heat up.
    Told findUsual() const { return std::abs(off_) <= alike * size_ + rounding_ ? &Flows::byBoth : &Flows::byHeat; }
    bool isFarApart() const { return std::abs(apart_) > far * size_ + rounding_; }

  private:
    static constexpr double alike = 0.05, far = 0.4; // coarse prisms are off by up to a third
    double apart_ = 0, off_ = 0, rounding_ = 0, size_ = 0;
};

// With resistances of 2 in the layer and 1 beyond, direct = 10 and beyond = -6, the whole
// temperature step is 30, of which 6 lie beyond. The other 24 over 2 give 12, as does 10 + 4 * 1 /
// 2. With beyond = -10, all three ways tell 10.
ThinLayers::Flows ThinLayers::findFlows(const Way& way) {
    constexpr double exactness = std::numeric_limits<float>::epsilon();
    return {-way.beyond, way.direct + (way.beyond + way.direct) * way.resistanceBeyond / way.resistance, way.direct,
            exactness * std::abs(way.temperature) / std::min(way.resistance, way.resistanceBeyond)};
}

ThinLayers::Flows ThinLayers::findFlowsOfSingleCell(size_t openBeyond, double direct, double beyond) const {
    const SideCells::Open& open = sides_.opens[openBeyond];
    const SideCells::Link& link = sides_.linksIntoSolids(openBeyond)[0];
    const TripletD normal = TripletD(open.area) / double(open.area.length());
    // The link starts in the cell beyond, so inOwn is that cell's part: if it is 0.8 of 1 mm, 0.2
    // mm lie in the layer.
    const double way = TripletD(link.way).dot(normal), inLayer = (1 - double(link.inOwn)) * way;
    return findFlows({-direct, beyond, inLayer / inside_.findAcross(link.cell, normal).conductivity,
                      (way - inLayer) / double(inside_.acrossOpens[openBeyond]), double(inside_.values[link.cell])});
}

std::vector<ThinLayers::FaceOfSingleCell> ThinLayers::findFacesOfSingleCells(const std::vector<float>& flows) const {
    std::vector<FaceOfSingleCell> faces;
    const std::vector<float> direct = inside_.findDirectFlows(), spread = inside_.findSpread();
    for (uint32_t i = 0; i < flows.size(); ++i) {
        const SideCells::Open& open = sides_.opens[i];
        const std::span<const SideCells::Link> links = sides_.linksIntoSolids(i);
        const auto isBefore = [&](const SideCells::Open& other) {
            return SideCells::cosine(other.area, open.area) < -SideCells::sameSide;
        };
        // That of a thicker solid would be open, too.
        if (links.size() == 1 && !std::isnan(flows[i] + direct[i]) &&
            std::ranges::none_of(sides_.opensOf(links[0].cell), isBefore))
            faces.push_back(
                {links[0].cell, i, findFlowsOfSingleCell(i, double(direct[i]), double(flows[i])), double(spread[i])});
    }
    // findLayers needs the faces of a cell next to each other.
    std::ranges::stable_sort(faces, {}, &FaceOfSingleCell::cell);
    return faces;
}

ThinLayers::Layers ThinLayers::findLayers(const std::vector<FaceOfSingleCell>& faces) const {
    Layers layers;
    for (size_t first = 0, last = 0; first < faces.size(); first = last) {
        while (last < faces.size() && faces[last].cell == faces[first].cell)
            ++last;
        if (last - first != 2)
            continue;
        std::array both{&faces[first], &faces[first + 1]};
        const auto jointOf = [&](const FaceOfSingleCell* face) { return sides_.opens[face->open].joint; };
        // In this order the cells of a layer share one key, whichever face came first: joints 7
        // and 3 give {3, 7}. The pointers lead into `faces`, which must outlive the layers.
        std::ranges::sort(both, {}, jointOf);
        layers[{jointOf(both[0]), jointOf(both[1])}].push_back(both);
    }
    return layers;
}

// The right ways are those by which a layer passes on what comes in, if no others do so. What is usual needn't do that
// exactly: the balances of prisms are a little off.
ThinLayers::SingleCells ThinLayers::findSingleCells(const std::vector<float>& flows) const {
    const std::vector<FaceOfSingleCell> faces = findFacesOfSingleCells(flows);
    std::map<uint32_t, Joint> joints;
    for (const FaceOfSingleCell& face : faces)
        joints[sides_.opens[face.open].joint].add(face.flows);
    std::map<uint32_t, Told> told;
    for (const auto& [number, joint] : joints)
        if (joint.isSure())
            told[number] = &Flows::byBoth;
    // told grows from layer to layer, so a joint that one has settled leaves the next a single
    // way. The usual way must come first, as that pair is tried before the others.
    const auto findWays = [&](uint32_t joint) {
        return told.contains(joint) ? std::vector{told[joint]}
                                    : std::vector{joints[joint].findUsual(), &Flows::byTemperature};
    };
    for (const auto& [between, cells] : findLayers(faces)) {
        const bool areAllInRim =
            std::ranges::none_of(cells, [&](const auto& both) { return sides_.opensOf(both[0]->cell).empty(); });
        const auto findMade = [&](Told one, Told other) { // beside what passes
            double made = 0, passing = 0;
            for (const auto& [a, b] : cells) {
                // Heat may also pass through such a cell's own open sides, so its two faces
                // needn't balance. It counts only if the layer has no other cells.
                if (!areAllInRim && !sides_.opensOf(a->cell).empty())
                    continue;
                const double area = double(sides_.opens[a->open].area.length());
                made += (a->flows.*one + b->flows.*other + a->spread) * area;
                // Halved, as what passes is told by both faces: 100 and -90 make 10 over 95, or
                // 0.105, enough for the usual ways but not for others. Without any flow this ends
                // in 0 / 0, and no comparison holds.
                passing += (std::abs(a->flows.*one) + std::abs(b->flows.*other) + std::abs(a->spread)) / 2 * area;
            }
            return std::abs(made) / passing;
        };
        constexpr double little = 0.1, notable = 0.25;
        const std::vector<Told> ways = findWays(between[0]), others = findWays(between[1]);
        std::vector<std::array<Told, 2>> right;
        if (findMade(ways[0], others[0]) < notable)
            right.push_back({ways[0], others[0]});
        else
            for (const Told one : ways)
                for (const Told other : others)
                    if (findMade(one, other) < little)
                        right.push_back({one, other});
        // If no pair balances, or several do, the layer settles nothing.
        if (right.size() == 1)
            for (size_t side = 0; side < 2; ++side)
                told[between[side]] = right[0][side];
    }
    SingleCells found;
    for (const FaceOfSingleCell& face : faces) {
        const SideCells::Open& open = sides_.opens[face.open];
        const SideCells::Cell &own = sides_.cells[face.cell], &beyond = sides_.cells[open.cell];
        const auto known = told.find(open.joint);
        if (known == told.end() && joints[open.joint].isFarApart())
            found.untold.insert(own.mesh);
        // Even a joint that stays untold gets its usual way; a face without an entry is one told
        // byBoth.
        const Told way = known == told.end() ? joints[open.joint].findUsual() : known->second;
        if (way != &Flows::byBoth)
            found.flows[{own.mesh, own.element, beyond.mesh, beyond.element}] = float(face.flows.*way);
    }
    return found;
}

} // namespace yol
