/*
 * Works out which elements tell the flow through a side between two of them, each with an area
 * vector that weighs what that element has. The mean of an element is corrected by what passes its
 * lateral sides, once from either element at the side. The elements around and the open sides are
 * gathered first; blocks of sides then only read them in parallel, and their results are joined in
 * the order of the given sides.
 */
#include "Corvane/src/sides/findFlowThroughSides.h"

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/ElementsAroundWays.h"
#include "Corvane/src/sides/markNodesOf.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <ranges>

namespace yol {

namespace {

using Parts = std::vector<FlowThroughSides::Part>;

// Holds only references, so the vertices, the elements around and the open sides must outlive it.
class Balances {
  public:
    Balances(const TripletYOLVector& vertices, const ElementsAround& around, const OpenSides& openSides)
        : vertices_(vertices), around_(around), openSides_(openSides) {}

    TripletD findArea(const EndOfRow& end) const {
        return TripletD(end.element.getAreaVectorForFace(end.side, vertices_));
    }

    // Walls beside an element pass nothing. So where one has more of them than the other, as in the mouth of a branch,
    // it tells more exactly what leaves it.
    std::array<Parts, 2> find(const EndOfRow& end) const {
        // Without an element beyond, or with a balance that isn't known on one of the two, both
        // lists stay empty.
        const EndOfRow beyond = findBeyond(end, around_);
        if (!beyond.element)
            return {};
        Outflow own = findOutflow(end), other = findOutflow(beyond);
        if (own.parts.empty() || other.parts.empty())
            return {};
        // The other element counts outwards from itself, which is the opposite way through the
        // same side. Turned round, both count from the first element on.
        for (FlowThroughSides::Part& part : other.parts)
            part.area = -part.area;
        // With 1 open side against 3 both entries are those of the element with 1. With 2 against
        // 2 they are the own ones and then the other's.
        return {own.openSides <= other.openSides ? own.parts : other.parts,
                own.openSides < other.openSides ? own.parts : other.parts};
    }

  private:
    struct Outflow {
        Parts parts{}; // none: it isn't known
        int openSides = 0;
    };

    // What an element has is the mean of what passes it on both ends. They differ by what comes in between.
    Outflow findOutflow(const EndOfRow& end) const {
        const int opposite = findOppositeSide(end);
        if (opposite < 0)
            return {};
        // The two areas point out of the element, so subtracting the opposite one adds up their
        // sizes: 4 and -4 give 4, the area of a straight row.
        TripletD own = (findArea(end) - findArea({end.element, end.number, opposite})) * 0.5;
        Outflow found;
        for (int side = 0; side < end.element.getNumFaces(); ++side) {
            const EndOfRow beside{end.element, end.number, side};
            const TripletD area = findArea(beside);
            if (side == end.side || side == opposite || !(area.length() > 0))
                continue;
            const EndOfRow beyond = findBeyond(beside, around_);
            // An opening without an element behind it lets through an amount that no element
            // tells, so the whole balance is given up. A wall there simply adds nothing.
            if (!beyond.element && openSides_.find(end.number, side) != RowThroughElement::End::Wall)
                return {};
            if (!beyond.element)
                continue;
            // The value at the lateral side lies between those of the two elements. With depths 1
            // and 3 the share is 0.25: the side has three quarters of the own value, and half of
            // what passes it is taken off, so 3/8 of its area for this element and 1/8 for the
            // next.
            const double share = findShareOfWay(beside, beyond);
            own -= area * ((1 - share) / 2);
            found.parts.push_back({int(beyond.number), Triplet(area * (-share / 2))});
            ++found.openSides;
        }
        found.parts.push_back({int(end.number), Triplet(own)});
        return found;
    }

    // Of the way from the middle of one element to that of the next: how much lies before the side between them.
    double findShareOfWay(const EndOfRow& end, const EndOfRow& beyond) const {
        const double own = findDepth(end), other = findDepth(beyond);
        return own + other > 0 ? own / (own + other) : 0.5;
    }
    double findDepth(const EndOfRow& end) const {
        const FacePolygon side(end.element, end.side, vertices_);
        const TripletD from(vertices_[size_t(nodesOf(end.element)[0])]), area = side.areaVector();
        // From the middle of the element to that of the side; only its part along the normal
        // counts as depth.
        const TripletD way = side.centreOfArea() - from - wayToCentre(end.element, vertices_, from);
        return area.length() > 0 ? std::abs(way.dot(area)) / area.length() : 0;
    }

    const TripletYOLVector& vertices_;
    const ElementsAround& around_;
    const OpenSides& openSides_;
};

} // namespace

FlowThroughSides findFlowThroughSides(const std::string& domain, const std::vector<std::pair<int, int>>& sides) {
    const std::string master =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
    const DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(master);
    TROVDIImp* const results = OpenCases::getDI(master, "");
    FlowThroughSides all;
    if (!mesh || !results) {
        // An empty entry for each side keeps the entries in step with the sides given.
        for (size_t i = 0; i < sides.size(); ++i)
            all.push({}, {});
        return all;
    }
    auto elements = sides | std::views::keys | std::views::filter([](int element) { return element >= 0; });
    // The element beyond is balanced too, and its neighbours need not touch a node of the given
    // one. So the marked nodes are widened.
    const ElementsAround around(*mesh, addNeighbours(*mesh, markNodesOf(elements, *mesh)));
    const OpenSides openSides(*mesh, *results);
    const Balances balances(mesh->getVertices(), around, openSides);
    constexpr size_t grain = 1 << 9;
    // Rounded up: 1000 sides make 2 blocks of at most 512. Each range writes to its own block
    // alone, which holds as long as ranges begin at multiples of the grain.
    std::vector<FlowThroughSides> blocks((sides.size() + grain - 1) / grain);
    parallelFor(sides.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto& [element, side] = sides[i];
            if (element < 0) {
                blocks[begin / grain].push({}, {});
                continue;
            }
            const EndOfRow own{around[uint32_t(element)], uint32_t(element), side};
            const auto [parts, others] = balances.find(own);
            blocks[begin / grain].push(Triplet(balances.findArea(own)), {parts, others});
        }
    });
    for (const FlowThroughSides& block : blocks)
        all.append(block);
    return all;
}

} // namespace yol
