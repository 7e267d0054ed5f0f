/*
 * Judges from the values in cells or at nodes whether a variable belongs to the walls, and
 * replaces the means at wall nodes accordingly. The search in cells first learns what counts as no
 * value, then labels each element, sorts face sets into walls with values and bare ones, and
 * stores a corner for each usable wall face and node. A cell with a value away from these walls
 * ends it without a result. The correction needs those corners: it sorts and thins them, then
 * overwrites the means of the nodes that are left. For values at vertices, a shorter search
 * applies the same idea without corners.
 */
#include "Corvane/src/sides/WallCells.h"

#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/VertexSums.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/VariableData/QuantityKind.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <atomic>

namespace yol {

namespace {

// The zero comes first on purpose: fresh entries start as `nothing`, which stands for an element
// that the variable doesn't cover. `none` has an entry, but one that counts as no value.
enum Content : char { nothing, none, something };

// Takes two passes, as a -1 can be judged only once it is known which elements have a face in some
// face set. Those without such a face count as inside.
NoValue findNoValue(const DomainGeometry& mesh, const std::string& variable, const ElementValues& values) {
    std::vector<char> areOutside(mesh.getElementVolumes().size());
    const NumberedElements numbered(mesh);
    // Face sets are numbered from 1.
    for (int set = 1; set <= int(mesh.getDIFaceSetVec().size()); ++set)
        forFaces(mesh, {set}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            areOutside[numbered.numberOf(face.element)] = 1;
        });
    NoValue noValue(variable);
    // Runs in step with the elements of all sets, so it advances also past elements without a
    // value.
    auto isOutside = areOutside.begin();
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); ++i, ++isOutside)
            if (const Shape element = (*set)[i]; values.has(element))
                noValue.add(values[element], !*isOutside);
    return noValue;
}

// Of each element.
std::vector<Content> findContents(const DomainGeometry& mesh, const ElementValues& values, const NoValue& noValue) {
    std::vector<Content> contents;
    for (const ShapeSet* set : mesh.getElementSets()) {
        const size_t first = contents.size();
        // New entries are zero, so elements that the loop below skips stay `nothing`.
        contents.resize(first + set->size());
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (const Shape element = (*set)[i]; values.has(element))
                    contents[first + i] = noValue.is(values[element]) ? none : something;
        });
    }
    return contents;
}

// Face sets of the domain.
struct Walls {
    std::vector<int> withValues; // also a joint with a solid, or a boundary of which the results don't tell the kind
    std::vector<int> bare;       // most of their cells have none
};

// Calls visit(face set, type of its boundary) for all of the domain.
template <class F>
void forFaceSets(const DomainGeometry& mesh, TROVDIImp& results, F visit) {
    const std::string& domain = mesh.getNameInFile();
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : results.getBoundaryGeometryInfoMap(false).at(boundary).faceSets)
            for (const int faceSet : faceSets)
                if (path == domain)
                    visit(faceSet, results.getBoundaryInfoMap().at(boundary).type);
}

// Also a joint, as the solid behind it may have no boundary.
bool mayBeWall(const std::string& type) {
    return type == "WALL" || type == "INTERFACE" || type.empty();
}

// Works without a NoValue, whose threshold is known only after all values have been seen. Hence
// the fixed tiny limit, and a -1 is taken as a mark wherever it stands.
bool tellsSomething(const Triplet& value) {
    constexpr float leftOver = 1e-20f;
    return value.length() > leftOver && !NoValue::isMark(value);
}

// Whether more elements have a value than can lie at walls. Tells most variables apart after a few of these.
bool fillsDomain(const DomainGeometry& mesh, const ElementValues& values, TROVDIImp& results) {
    size_t atWalls = 0, count = 0;
    forFaceSets(mesh, results, [&](int faceSet, const std::string& type) {
        const std::vector<trovdi::DIFaceSet>& all = mesh.getDIFaceSetVec();
        // Counts faces, so a cell with two of them at walls counts twice and the limit errs on the
        // high side. With 1000 such faces, the loop below stops at the 1001st element that tells
        // something.
        atWalls += mayBeWall(type) && size_t(faceSet) <= all.size() ? size_t(all[size_t(faceSet) - 1].count) : 0;
    });
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size() && count <= atWalls; ++i)
            if (const Shape element = (*set)[i]; values.has(element))
                count += tellsSomething(values[element]);
    return count > atWalls;
}

// It spreads from a wall into the fluid, and may be seen at the first timestep, or be made there. So does the velocity
// beside a lid that has just begun to move.
bool isOfFluid(const Variable& variable) {
    const std::string& name = variable.getName();
    // Without a dot, rfind gives npos, and adding 1 wraps to 0, so the whole name is compared.
    // Only eight characters count: a last part that goes on after "Velocity" matches, too.
    const bool isVelocity = name.compare(name.rfind('.') + 1, 8, "Velocity") == 0;
    return isVelocity || findQuantityKind(name, variable.isVector()).isAmount();
}

// A named variable may have its values at any type of boundary, others only where a wall is
// possible. Only an explicit "WALL" becomes bare: a joint or an unknown type without values is
// left out, as it may be no wall.
Walls findWalls(const DomainGeometry& mesh, TROVDIImp& results, const std::vector<Content>& contents, bool isNamed) {
    const NumberedElements numbered(mesh);
    const auto haveMostSomething = [&](int faceSet) {
        size_t count = 0, all = 0;
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            count += contents[numbered.numberOf(face.element)] == something;
            ++all;
        });
        // A strict majority: 51 of 100 faces are enough, 50 are not, and an empty face set has no
        // values.
        return 2 * count > all;
    };
    Walls walls;
    forFaceSets(mesh, results, [&](int faceSet, const std::string& type) {
        if ((isNamed || mayBeWall(type)) && haveMostSomething(faceSet))
            walls.withValues.push_back(faceSet);
        else if (type == "WALL")
            walls.bare.push_back(faceSet);
    });
    return walls;
}

// Whether values at some walls end right behind these, at cells `areBare`: inside, or behind most of the walls' faces.
// In a gap of one or two cells all of them lie at walls, but what flows through it goes on from one wall to the other,
// and ends at its mouth alone.
bool endBehindWalls(const DomainGeometry& mesh, const std::vector<int>& walls, const std::vector<Content>& contents,
                    const std::vector<char>& areBare) {
    std::vector<char> touchBare(mesh.getVertices().size()), areAtWalls(touchBare.size()); // nodes
    size_t first = 0;
    for (const ShapeSet* set : mesh.getElementSets()) {
        // Elements of different chunks share nodes, so the flags are written atomically. Relaxed
        // order is enough, as each write stores the same 1.
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (areBare[first + i])
                    for (const int node : set->getVertices(i))
                        std::atomic_ref(touchBare[size_t(node)]).store(1, std::memory_order_relaxed);
        });
        first += set->size();
    }
    forFaces(mesh, walls, [&](const auto&, const std::vector<int>& nodes) {
        for (const int node : nodes)
            areAtWalls[size_t(node)] = 1;
    });
    const NumberedElements numbered(mesh);
    size_t count = 0, ended = 0;
    bool isAnyInside = false;
    forFaces(mesh, walls, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        if (contents[numbered.numberOf(face.element)] != something)
            return;
        // Looks at the nodes of the cell that are not on this face, its far side. The value ends
        // there if each of them touches a bare cell, and the cell is inside if none of them lies
        // at a wall.
        bool isEnd = true, isInside = true;
        for (const int node : face.element.getSet()->getVertices(face.element.getIndex()))
            if (std::ranges::count(nodes, node) == 0) {
                isEnd &= touchBare[size_t(node)] != 0;
                isInside &= !areAtWalls[size_t(node)];
            }
        ++count;
        ended += isEnd;
        isAnyInside |= isEnd && isInside;
    });
    // A single end inside is proof enough. Otherwise more than half of the faces with values must
    // have one: 6 of 10 pass, 5 don't.
    return isAnyInside || 2 * ended > count;
}

// Those with a value that touch each node.
SharedArray<uint32_t> countElements(const DomainGeometry& mesh, const Variable& variable) {
    const ElementValues values(variable, mesh);
    return sumAtVertices<uint32_t>(mesh,
                                   [&](const Shape& element, size_t, size_t number, VertexSums<uint32_t>& counts) {
                                       if (values.has(element))
                                           for (const int node : element.getSet()->getVertices(number))
                                               counts[node] += 1;
                                   });
}

} // namespace

// Leaves out the first letter to match both "Temperature" and "temperature".
NoValue::NoValue(const std::string& variable) : isTemperature_(variable.find("emperature") != std::string::npos) {}

void NoValue::add(const Triplet& value, bool isInside) {
    // The threshold follows the largest value: with 5e4 in the domain, anything up to 5e-5 counts
    // as none. It starts at 0, so an exact 0 is none in any case.
    constexpr float rounding = 1e-9f;
    least_ = std::max(least_, rounding * value.length());
    isMarked_ |= isInside && isMark(value);
}

std::optional<WallCells> WallCells::find(const DomainGeometry& mesh, const Variable& variable, TROVDIImp& results) {
    if (hasValuesOnFaces(results) || variable.getElementSetNames().empty())
        return std::nullopt;
    const ElementValues values(variable, mesh);
    const bool isNamed = isOfWholeCell(variable.getName());
    // For unnamed variables, these cheaper tests come before the passes over the whole mesh below.
    if (!isNamed && (isOfFluid(variable) || fillsDomain(mesh, values, results)))
        return std::nullopt;
    // Must have seen every value before the elements are labelled, as its threshold and its mark
    // depend on the whole domain.
    const NoValue noValue = findNoValue(mesh, variable.getName(), values);
    const std::vector<Content> contents = findContents(mesh, values, noValue);
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const NumberedElements numbered(mesh);
    // The order matters: std::max and std::min below compare these, and new entries start as
    // `inside`.
    enum Place : char { inside, atBareWall, atWall };
    std::vector<Place> places(contents.size());
    WallCells cells(noValue);
    const auto add = [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes, bool isBare) {
        const uint32_t element = numbered.numberOf(face.element);
        const Triplet area = face.element.getAreaVectorForFace(face.side, mesh.getVertices());
        // A wall with values outranks a bare one, whichever face of the element comes first. The
        // place is noted even if the face gives no corner below.
        places[element] = isBare ? std::max(places[element], atBareWall) : atWall;
        // A cell without a value gives 0 here, which pulls the mean down on purpose, but undefined
        // for a temperature, which then adds no corner.
        const Triplet value = contents[element] == nothing ? Triplet::undefined() : noValue.read(values[face.element]);
        // Written as negations so that NaN is refused, too. Both sizes are divided by, here or in
        // correct().
        if (value.isUndefined() || !(area.length() > 0) || !(volumes[element] > 0))
            return;
        // Has an effect the first time only. Without any corner the vector stays empty, which
        // isOnWall() takes as no.
        cells.isOnWall_.resize(mesh.getVertices().size());
        for (const int node : nodes) {
            cells.isOnWall_[size_t(node)] = true;
            cells.corners_.push_back({uint32_t(node), element, value, area, 1 / volumes[element], isBare});
        }
    };
    const Walls walls = findWalls(mesh, results, contents, isNamed);
    cells.walls_ = walls.withValues;
    forFaces(mesh, walls.withValues, [&](const auto& face, const auto& nodes) { add(face, nodes, false); });
    forFaces(mesh, walls.bare, [&](const auto& face, const auto& nodes) { add(face, nodes, true); });
    // Finds how far inside the innermost value lies. One at no listed wall shows that the variable
    // isn't a wall's, even if its name says so.
    Place innermost = atWall;
    bool hasValue = false;
    for (size_t i = 0; i < contents.size(); ++i)
        if (contents[i] == something) {
            innermost = std::min(innermost, places[i]);
            hasValue = true;
        }
    if (hasValue && innermost == inside)
        return std::nullopt;
    // In a narrow gap all cells lie at a wall. Only those farther inside than any value tell that the others belong
    // there.
    std::vector<char> areBare(contents.size());
    // If values reach cells at bare walls, just the cells inside can be bare; if they stay at
    // walls with values, those at bare walls can, too.
    for (size_t i = 0; i < contents.size(); ++i)
        areBare[i] = contents[i] != something && (isNamed || places[i] < innermost);
    std::vector<int> all = walls.withValues;
    all.insert(all.end(), walls.bare.begin(), walls.bare.end());
    cells.areCertain_ =
        hasValue && std::ranges::count(areBare, 1) > 0 && (isNamed || endBehindWalls(mesh, all, contents, areBare));
    return cells;
}

// Hands over each run of equal nodes as a span, so the corners must be sorted by node: otherwise a
// node would be visited in several pieces.
template <class F>
void WallCells::forNodes(F visit) const {
    for (auto begin = corners_.begin(); begin != corners_.end();) {
        const auto end = std::find_if(begin, corners_.end(), [&](const Corner& c) { return c.node != begin->node; });
        visit(std::span(begin, end));
        begin = end;
    }
}

// Whether it has no value where another wall with one begins, at an edge. Within a flat surface both count, as on a
// floor with a heated part.
bool WallCells::isBareBeside(const Corner& corner, std::span<const Corner> ofNode) {
    constexpr double flat = 0.7; // the cosine between the faces
    // Comparing exactly with zero works, as NoValue::read() has already turned leftovers of
    // rounding and marks into it.
    if (!corner.isOfBareWall || corner.value != Triplet())
        return false;
    bool isBeside = false;
    for (const Corner& other : ofNode)
        if (!other.isOfBareWall && other.value != Triplet()) {
            // Faces within about 45 degrees count as one surface, and one such neighbour with a
            // value keeps the zero. At a right angle the product is 0, so the zero of the bare
            // wall is dropped.
            if (other.area.dot(corner.area) > flat * other.area.length() * corner.area.length())
                return false;
            isBeside = true;
        }
    return isBeside;
}

void WallCells::leaveOutWholeNodes(const SharedArray<uint32_t>& elementsAround) {
    // Sorting by element within a node puts the corners of one cell side by side, which the count
    // below relies on.
    tbb::parallel_sort(corners_, [](const Corner& a, const Corner& b) {
        return std::pair(a.node, a.element) < std::pair(b.node, b.element);
    });
    std::vector<Corner> rest;
    forNodes([&](std::span<const Corner> corners) {
        const size_t first = rest.size();
        uint32_t count = 0;
        for (const Corner& corner : corners)
            if (!isBareBeside(corner, corners)) {
                // Counts cells, not corners: one with two wall faces at this node counts once. The
                // first test keeps the last corner of the previous node out of the comparison.
                count += rest.size() == first || rest.back().element != corner.element;
                rest.push_back(corner);
            }
        // Every cell with a value around the node is at a wall and kept, so its ordinary mean
        // needs no correction.
        if (count == elementsAround[corners[0].node])
            rest.resize(first);
    });
    corners_ = std::move(rest);
}

// Expects the variable that find() was given, as the values come from the corners and the variable
// just tells how many cells touch each node. The corners left out are gone afterwards.
void WallCells::correct(const DomainGeometry& mesh, const Variable& variable, SharedArray<WeightedMean>& means) {
    leaveOutWholeNodes(countElements(mesh, variable));
    forNodes([&](std::span<const Corner> corners) {
        WeightedMean mean;
        float weight = 0;
        for (const Corner& corner : corners) {
            // Smaller faces weigh more: an area of 1 counts four times as much as one of 4.
            mean += {corner.value, 1 / corner.area.length()};
            weight += corner.share;
        }
        // Replaces the weight by faces with the sum of the inverse cell volumes, once the mean
        // itself is done.
        mean.weight = weight;
        means[corners[0].node] = mean;
    });
}

std::optional<WallNodes> WallNodes::find(const DomainGeometry& mesh, const ScalarVariable& variable,
                                         TROVDIImp& results) {
    if (!isCgns(results) || (!isOfWholeCell(variable.getName()) && isOfFluid(variable)))
        return std::nullopt; // others tell which variables belong to walls
    const FloatYOLVector& values = variable.getFloatValues();
    const auto hasValue = [&](int node) {
        const float value = values[size_t(node)];
        // As the first component of a triplet, a -1 matches the mark (-1, 0, 0).
        return isDefined(value) && tellsSomething({value, 0, 0});
    };
    std::vector<char> areOnWalls(values.size());
    WallNodes nodes{{}, NoValue(variable.getName())};
    forFaceSets(mesh, results, [&](int faceSet, const std::string& type) {
        size_t count = 0, all = 0;
        if (mayBeWall(type))
            forFaces(mesh, {faceSet}, [&](const auto&, const std::vector<int>& corners) {
                for (const int node : corners)
                    areOnWalls[size_t(node)] = 1;
                // A face counts if each of its corners has a value, so one beside a bare wall may
                // fail at their common edge.
                count += std::ranges::all_of(corners, hasValue);
                ++all;
            });
        if (2 * count > all)
            nodes.walls.push_back(faceSet);
    });
    bool hasInside = false;
    // Needs the nodes of all possible walls marked first. A single value away from them rules the
    // variable out.
    for (size_t node = 0; node < values.size(); ++node) {
        if (!areOnWalls[node] && hasValue(int(node)))
            return std::nullopt;
        hasInside |= !areOnWalls[node];
        if (isDefined(values[node]))
            nodes.noValue.add({values[node], 0, 0}, !areOnWalls[node]);
    }
    // Without nodes inside, nothing tells a wall's variable from one that fills the domain. The
    // result then names no walls, but still tells what counts as no value.
    if (!hasInside)
        nodes.walls.clear();
    return nodes;
}

} // namespace yol
