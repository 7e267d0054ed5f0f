/*
 * Finds which patches of the zones are two sides of one joint, and which vertices such sides
 * share. completeJoints hands the zones to JointSides, whose constructor collects the sides with a
 * known donor and renumbers their donor points. Its pair() then matches sides by their points,
 * adds patches where a side has no counterpart, and matches the rest by order. The zones are
 * changed on the way: patches may be added, replaced or made periodic. findSharedVertices works on
 * one patch afterwards or alone, and relies on the axes and transform being those of the zones.
 */
#include "yol/DataInterfaceCGNS/CgnsJoints.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>

namespace yol {

namespace {

using Pairs = std::vector<std::pair<int, int>>;

// How many numbers make up one point in a list: an unstructured zone has a single one for each
// vertex or element.
size_t axesOf(const CgnsZone& zone) {
    return zone.isStructured ? size_t(zone.dimension) : 1;
}

// -1 outside of the zone.
int numberOf(const CgnsZone& zone, const int* index) {
    // Running from the last axis to the first lets the first one vary fastest. In a zone of 4 x 3
    // x 2 vertices the index {2, 3, 1} gives 0, then 2, then 2 * 4 + 1 = 9.
    int number = 0;
    for (size_t d = axesOf(zone); d-- > 0;) {
        const int size = zone.isStructured ? zone.vertexSize[d] : int(zone.vertices());
        if (index[d] < 1 || index[d] > size)
            return -1;
        number = number * size + index[d] - 1;
    }
    return number;
}

// Along each axis of the zone the donor's index runs along the one that `transform` names, from 1, or against it.
Pairs pairRanges(const CgnsZone& zone, const std::vector<int>& range, const CgnsZone& donor,
                 const std::vector<int>& donorRange, const std::vector<int>& transform) {
    // A range is one corner followed by the opposite one, with a number for each axis, hence twice
    // the axes.
    const size_t axes = axesOf(zone);
    if (range.size() != 2 * axes || donorRange.size() != 2 * axes || axesOf(donor) != axes || transform.size() < axes)
        return {};
    if (numberOf(zone, range.data()) < 0 || numberOf(zone, range.data() + axes) < 0)
        return {}; // a damaged one may name more vertices than the memory can hold
    std::array<int, 3> steps = {1, 1, 1}, counts = {1, 1, 1};
    for (size_t d = 0; d < axes; ++d) {
        // This also keeps the place in `other` within the axes further down.
        if (transform[d] == 0 || size_t(std::abs(transform[d])) > axes)
            return {};
        steps[d] = range[axes + d] < range[d] ? -1 : 1;
        // Both ends belong to the range, so 5 to 2 has four vertices and a step of -1. Axes that
        // the zone lacks keep a count of 1, and their loops run once.
        counts[d] = std::abs(range[axes + d] - range[d]) + 1;
    }
    Pairs pairs;
    std::array<int, 3> at = {};
    for (at[2] = 0; at[2] < counts[2]; ++at[2])
        for (at[1] = 0; at[1] < counts[1]; ++at[1])
            for (at[0] = 0; at[0] < counts[0]; ++at[0]) {
                std::array<int, 3> own = {}, other = {};
                std::copy_n(donorRange.begin(), axes, other.begin());
                for (size_t d = 0; d < axes; ++d) {
                    own[d] = range[d] + steps[d] * at[d];
                    // The sign of the step counts as well: three steps down the own axis with a
                    // transform of 2 take the donor's second axis down by 3, and with -2 up by 3.
                    other[size_t(std::abs(transform[d])) - 1] += steps[d] * at[d] * (transform[d] < 0 ? -1 : 1);
                }
                // The own number is inside, as both corners were tested. The donor's may be -1,
                // and findSharedVertices then drops the whole result.
                pairs.emplace_back(numberOf(zone, own.data()), numberOf(donor, other.data()));
            }
    return pairs;
}

Pairs pairLists(const CgnsZone& zone, const std::vector<int>& list, const CgnsZone& donor,
                const std::vector<int>& donorList) {
    // The lists go together point by point, though the points may differ in length: 12 numbers of
    // a zone with three axes match 4 of an unstructured donor.
    const size_t axes = axesOf(zone), donorAxes = axesOf(donor), count = list.size() / axes;
    if (count == 0 || donorList.size() != count * donorAxes)
        return {};
    Pairs pairs;
    for (size_t i = 0; i < count; ++i)
        pairs.emplace_back(numberOf(zone, &list[i * axes]), numberOf(donor, &donorList[i * donorAxes]));
    return pairs;
}

// --- The two sides

using Patch = CgnsZone::Patch;
using Side = CgnsJoint::Side;
using Index = std::array<int, 3>;

// What a file lists, in whichever order or from whichever corner.
struct Points {
    // Brings points into one form, so that equal sets compare equal. A range from {5, 1, 1} to {1,
    // 4, 1} becomes {1, 1, 1} to {5, 4, 1}, and a list is sorted. Axes that the zone lacks stay 0
    // in each index.
    Points(const CgnsZone& zone, const std::vector<int>& points, bool isRange, const std::string& location)
        : isRange(isRange), isAtVertices(location == "Vertex") {
        const size_t axes = axesOf(zone);
        list.resize(points.size() / axes);
        for (size_t i = 0; i < list.size(); ++i)
            std::copy_n(&points[i * axes], axes, list[i].begin());
        for (size_t d = 0; d < axes && isRange && list.size() == 2; ++d)
            if (list[0][d] > list[1][d])
                std::swap(list[0][d], list[1][d]);
        std::ranges::sort(list);
    }
    bool operator==(const Points&) const = default;

    // None of a range that is damaged.
    std::vector<Index> spellOut(const CgnsZone& zone) const {
        if (!isRange)
            return list;
        if (list.size() != 2)
            return {};
        const Index &from = list[0], &to = list[1];
        // Tested before anything is spelled out, since the corners decide how much memory that
        // takes.
        for (size_t d = 0; d < axesOf(zone); ++d)
            if (from[d] < 1 || to[d] > (zone.isStructured ? zone.vertexSize[d] : lastNumberOf(zone)))
                return {};
        // With the last axis innermost the indices come out ascending, as in a sorted list. Both
        // areSame and the intersection in areMostlySame need this order.
        std::vector<Index> all;
        for (int i = from[0]; i <= to[0]; ++i)
            for (int j = from[1]; j <= to[1]; ++j)
                for (int k = from[2]; k <= to[2]; ++k)
                    all.push_back({i, j, k});
        return all;
    }

    std::vector<Index> list; // ascending
    bool isRange, isAtVertices;

  private:
    // The points may be vertices or elements, so the higher of the two last numbers is the limit.
    static int lastNumberOf(const CgnsZone& zone) {
        return std::max(int(zone.vertices()), zone.sections.empty() ? 0 : zone.sections.back().last);
    }
};

Points pointsOf(const CgnsZone& zone, const Patch& patch) {
    return {zone, patch.points, patch.isRange, patch.location};
}
Points donorPointsOf(const CgnsZone& donor, const Patch& patch) {
    return {donor, patch.donorPoints, patch.isDonorRange, patch.donorLocation};
}

// Two ranges or two lists compare as they stand; only a range against a list has to be spelled
// out. Nothing is the same as an empty list, so patches without points never match.
bool areSame(const CgnsZone& zone, const Points& one, const Points& other) {
    return one.isAtVertices == other.isAtVertices && !one.list.empty() &&
           (one.isRange == other.isRange ? one.list == other.list : one.spellOut(zone) == other.spellOut(zone));
}

// Neighbours have up to half of their vertices in common, where they are one cell wide.
bool areMostlySame(const CgnsZone& zone, const Points& one, const Points& other) {
    // More than half of the smaller one must be shared: of 4 and 10 vertices, 3 in common are
    // enough (6 > 4) but 2 are not.
    const std::vector<Index> first = one.spellOut(zone), second = other.spellOut(zone);
    std::vector<Index> common;
    std::ranges::set_intersection(first, second, std::back_inserter(common));
    return 2 * common.size() > std::min(first.size(), second.size());
}

// Sides are known by zone and patch number, which stay valid because new patches go to the end.
// open_ must be ascending when addMissing runs, for the binary search in lacksOther. A reference
// from patchOf doesn't outlast an insertion into the same zone.
class JointSides {
  public:
    explicit JointSides(std::vector<CgnsZone>& zones) : zones_(zones) {
        // A donor is looked up by name within the same base. Sides whose donor isn't found there
        // are left out of open_ and donors_.
        std::map<std::pair<const CgnsNode*, std::string>, size_t> numbers;
        for (size_t z = 0; z < zones.size(); ++z)
            numbers.emplace(std::pair(zones[z].base, zones[z].node->name), z);
        for (size_t z = 0; z < zones.size(); ++z)
            for (size_t p = 0; p < zones[z].patches.size(); ++p)
                if (const auto donor = numbers.find({zones[z].base, zones[z].patches[p].donorZone});
                    donor != numbers.end()) {
                    open_.push_back({z, p});
                    donors_[open_.back()] = donor->second;
                    countAlongAxesOf(zones[donor->second], zones[z].patches[p]);
                    countElementsAs(zones[donor->second], zones[z], zones[z].patches[p]);
                }
    }

    // The order of the steps matters: matches by points come first, then one-sided joints get
    // their counterpart, and only the remainder is matched by order. What is still open becomes a
    // joint of one side if it is periodic, and is dropped otherwise. The joints are moved out, so
    // this works once.
    std::vector<CgnsJoint> pair() {
        // Several joints may have the same two zones, as in a box that is periodic along two axes: the points tell
        // which belong together, and only where they don't the order.
        pairOpen([&](Side one, Side other) { return isOtherSide(one, other) || isOtherSide(other, one); });
        addMissing();
        pairOpen([&](Side one, Side other) { return patchOf(one).periodicKind == patchOf(other).periodicKind; });
        for (const Side side : open_)
            if (patchOf(side).periodicKind != 0)
                joints_.push_back({side});
        std::ranges::sort(joints_, {}, &CgnsJoint::first);
        return std::move(joints_);
    }

  private:
    Patch& patchOf(Side side) { return zones_[side.zone].patches[side.patch]; }
    CgnsZone& donorOf(Side side) { return zones_[donors_.at(side)]; }

    // Once the donor's flat axis is gone, the axes after it move up by one place. With flatAxis 1,
    // a transform of 3 becomes 2 and -3 becomes -2, while 1 stays.
    static void countAlongAxesOf(const CgnsZone& donor, Patch& patch) {
        patch.donorPoints = donor.withoutFlatAxis(patch.donorPoints);
        for (int& axis : patch.transform)
            if (std::abs(axis) > donor.flatAxis + 1)
                axis -= axis > 0 ? 1 : -1;
    }

    // Where several sections there count alike, its own joint with this zone tells which one is meant.
    static void countElementsAs(const CgnsZone& donor, const CgnsZone& zone, Patch& patch) {
        if (donor.isStructured || patch.donorLocation == "Vertex" || patch.donorPoints.empty())
            return;
        // Each try works on a copy, which is taken over when its lowest number agrees with that of
        // the joint leading back. If none agrees, the patch's own name has to do.
        for (const Patch& back : donor.patches)
            if (std::vector<int> numbers = patch.donorPoints;
                back.donorZone == zone.node->name && !back.isAtVertices() &&
                donor.separateNumbers(numbers, patch.donorLocation, back.name) &&
                std::ranges::min(numbers) == std::ranges::min(back.points)) {
                patch.donorPoints = std::move(numbers);
                return;
            }
        donor.separateNumbers(patch.donorPoints, patch.donorLocation, patch.name);
    }

    // This compares one direction only. pair() asks for both, as it is enough that one of the
    // sides lists its donor's points in a matching way.
    bool isOtherSide(Side one, Side other) {
        const CgnsZone& zone = zones_[one.zone];
        return areSame(zone, pointsOf(zone, patchOf(one)), donorPointsOf(zone, patchOf(other)));
    }

    template <class F>
    void pairOpen(F belongTogether) {
        // A side in zone 0 with donor 1 waits under {0, 1}, where a later side in zone 1 with
        // donor 0 looks for it. A side is put in after its search, so it can't find itself in a
        // joint within one zone. Among equal keys the earliest comes first.
        std::multimap<std::pair<size_t, size_t>, Side> waiting; // for their other side, by zone and donor
        for (const Side side : open_) {
            const auto [first, last] = waiting.equal_range({donors_.at(side), side.zone});
            const auto other =
                std::find_if(first, last, [&](const auto& each) { return belongTogether(each.second, side); });
            if (other == last) {
                waiting.emplace(std::pair(side.zone, donors_.at(side)), side);
                continue;
            }
            join(other->second, side);
            waiting.erase(other);
        }
        open_.clear();
        for (const auto& [zones, side] : waiting)
            open_.push_back(side);
        // The map leaves them by zone and donor; the later steps need them by zone and patch.
        std::ranges::sort(open_);
    }

    void join(Side one, Side other) {
        joints_.push_back({std::min(one, other), std::max(one, other)});
        // Both directions are tried, but at most one does something: afterwards both sides are
        // periodic.
        for (const auto& [from, to] : {std::pair(one, other), {other, one}})
            if (patchOf(from).periodicKind != 0 && patchOf(to).periodicKind == 0)
                turnBack(patchOf(from), patchOf(to));
    }

    // The way back turns about the same centre by the opposite angles: {0, 0, 90} becomes {0, 0,
    // -90}.
    static void turnBack(const Patch& from, Patch& to) {
        to.type = from.type;
        to.periodicKind = from.periodicKind;
        std::ranges::copy(from.centre, to.centre);
        std::ranges::transform(from.rotation, to.rotation, std::negate());
    }

    // open_ stays as it is during the loop, because lacksOther searches it. Sides that may have a
    // counterpart are kept for the match by order.
    void addMissing() {
        std::vector<Side> others;
        for (const Side side : open_)
            if (lacksOther(side))
                join(side, addOther(side));
            else
                others.push_back(side);
        open_ = std::move(others);
    }

    // It may be listed otherwise, as in several parts or with a zone that isn't there, or be the joint itself, as in a
    // wake.
    bool lacksOther(Side side) {
        const CgnsZone& donor = donorOf(side);
        const Points there = donorPointsOf(donor, patchOf(side));
        if (!patchOf(side).isOneToOne || there.spellOut(donor).empty())
            return false;
        for (Side other{donors_.at(side), 0}; other.patch < donor.patches.size(); ++other.patch) {
            // Open are patches still waiting, and those whose donor wasn't found. One that the
            // match by points has joined can't be this side's counterpart.
            const bool isOpen = !donors_.contains(other) || std::ranges::binary_search(open_, other);
            if (patchOf(other).donorZone.empty() || !isOpen)
                continue;
            const Points listed = pointsOf(donor, patchOf(other)); // how faces lie to vertices, nothing tells
            if (listed.isAtVertices == there.isAtVertices ? areMostlySame(donor, there, listed) : other != side)
                return false;
        }
        return true;
    }

    // Builds the mirror image of a side: own and donor points change places, and so do their kinds
    // and locations. The caller joins the new side at once, so it doesn't go into open_.
    Side addOther(Side side) {
        const Patch& patch = patchOf(side);
        CgnsZone& donor = donorOf(side);
        Patch other{patch.name + " Other Side", patch.type};
        other.node = patch.node;
        other.isOneToOne = true;
        other.points = patch.donorPoints;
        other.isRange = patch.isDonorRange;
        other.location = patch.donorLocation.ends_with("FaceCenter") ? "FaceCenter" : patch.donorLocation;
        other.donorZone = zones_[side.zone].node->name;
        other.donorPoints = patch.points;
        other.isDonorRange = patch.isRange;
        other.donorLocation = patch.location;
        // The transform is inverted: {2, -1, 3} becomes {-2, 1, 3}, as the donor's first axis runs
        // against the second one here. Entries that name no axis are skipped and leave a 0.
        other.transform.resize(patch.transform.size());
        for (int d = 0; d < int(patch.transform.size()); ++d)
            if (const int axis = patch.transform[size_t(d)]; axis != 0 && std::abs(axis) <= int(other.transform.size()))
                other.transform[size_t(std::abs(axis)) - 1] = axis > 0 ? d + 1 : -d - 1;
        auto place = std::ranges::find_if(donor.patches, [&](const Patch& each) {
            return each.isSection && areSame(donor, pointsOf(donor, each), pointsOf(donor, other));
        });
        if (place == donor.patches.end())
            place = donor.patches.insert(place, std::move(other));
        else { // users know the faces by the name of their section
            other.name = place->name;
            other.isSection = true;
            *place = std::move(other);
        }
        // `patch` isn't used any more at this point: for a joint within one zone the insertion may
        // have moved it.
        const Side added{donors_.at(side), size_t(place - donor.patches.begin())};
        donors_[added] = side.zone;
        return added;
    }

    std::vector<CgnsZone>& zones_;
    std::vector<Side> open_; // whose other side isn't known
    std::map<Side, size_t> donors_;
    std::vector<CgnsJoint> joints_;
};

} // namespace

std::vector<CgnsJoint> completeJoints(std::vector<CgnsZone>& zones) {
    return JointSides(zones).pair();
}

Pairs findSharedVertices(const CgnsZone& zone, const Patch& patch, const CgnsZone& donor) {
    // A range and a list have no common order by which their vertices could be paired.
    if (!patch.isAtVertices() || patch.donorLocation != "Vertex" || patch.isRange != patch.isDonorRange)
        return {};
    const Pairs pairs = patch.isRange ? pairRanges(zone, patch.points, donor, patch.donorPoints, patch.transform)
                                      : pairLists(zone, patch.points, donor, patch.donorPoints);
    // A single vertex outside of either zone makes the file's statement useless, so no pairs are
    // returned rather than some.
    const bool isOutside =
        std::ranges::any_of(pairs, [](const auto& pair) { return std::min(pair.first, pair.second) < 0; });
    return isOutside ? Pairs() : pairs;
}

} // namespace yol
