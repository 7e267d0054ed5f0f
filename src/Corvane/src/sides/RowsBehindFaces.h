#pragma once

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/ElementsOverJoints.h"
#include "Corvane/src/sides/ElementWeights.h"
#include "Corvane/src/sides/valueAt.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Geometry/goOnInRow.h"
#include "yol/Geometry/StepsOverSides.h"

#include <limits>
#include <tuple>

namespace yol {

// What lies behind the faces of an opening. A flow that gets faster or warmer on its way does so in its last cell, too,
// and comes into the first as it was before that: so its values go on from the cells to the faces, along the rows that
// end there, or as the cells around tell where there are no rows, as between tetrahedra.
class RowsBehindFaces {
  public:
    struct Face {
        uint32_t element; // behind it, counted through all sets
        int side = -1;    // of the element; -1: its value stays as it is
        Triplet way;      // from the middle of the element to where the value belongs
    };
    static constexpr size_t steps = std::tuple_size_v<RowChanges>;
    // `wanted`: of the steps below. Between tetrahedra the further ones take most of the time.
    RowsBehindFaces(const Geometry& mesh, const std::vector<Face>& faces, size_t wanted = steps);

    // Where the row of a face ends before it has told all. There may be a joint.
    struct Stop {
        uint32_t element;
        int side = -1;        // -1: it doesn't
        bool isAlone = false; // behind the first element
    };
    const std::vector<Stop>& getStops() const { return stops_; }
    // Takes some rows from here, where they go on. `faces` are those of before.
    void goOnOverJoints(std::shared_ptr<const ElementsOverJoints> elements, std::vector<Face> faces,
                        const std::vector<char>& goOn);

    // The elements that tell how a value changes on the last way, on the same way before it, and so on; none where
    // nothing does. Negative: one of those over joints, from -1 on.
    const std::array<ElementWeights, steps>& getTellers() const { return tellers_; }
    // What a variable of the faces' own mesh has in these, step by step.
    std::array<std::vector<float>, steps> listTellers(const Variable& variable, VarType type) const;

    struct Change {
        TripletD further;   // from the element to the face; a front on the way doesn't go on
        double error = 0;   // that this may have; not a number: nobody knows it, as in a mesh one element deep
        double front = 0;   // how high one is that stands between the last two elements
        RowChanges inRow{}; // from the element before it, on as long a way, and so on
        // How much is still to come, as the element may have the face's value already: of a flow, `further` has only
        // that share of what passes the face.
        double toCome = 1;
    };
    bool has(size_t face) const { return tellers_[0].firsts[face] < tellers_[0].firsts[face + 1]; }
    const Triplet& getWay(size_t face) const { return ways_[face]; }
    // getValue(step, place) gives the values of the elements above; not a number: it has none.
    template <class F>
    Change findChange(size_t face, const TripletD& own, const QuantityKind& kind, F getValue) const {
        const auto [changes, known] = findChanges(face, own, getValue);
        const Areas& areas = areas_[face];
        TripletD direction(ways_[face]);
        direction.normalize();
        TripletD further = splitFlow(direction, kind, [&](auto part) {
            const auto partsOf = [&](const RowChanges& all) {
                RowChanges parts;
                std::ranges::transform(all, parts.begin(), part);
                return parts;
            };
            const RowChanges ofSpeed = partsOf(changes);
            // A jet may end at once beside the opening, and where those beside the row of a single element tell.
            if (kind.isFlow && (part(direction).length() < 0.5 || stops_[face].isAlone))
                return goOnInRow(part(own), ofSpeed, {.isFlow = true});
            const TripletD bySpeed = goOnInRow(part(own), ofSpeed, kind);
            if (!kind.isFlow || areas[0] == 0)
                return bySpeed;
            const TripletD flow = own * areas[0];
            const auto flowIn = [&](size_t step, size_t i) {
                return getValue(step, i) * areas[step + i - tellers_[step].firsts[face]];
            };
            const RowChanges ofFlow = partsOf(findChanges(face, flow, flowIn).first);
            const TripletD byFlow = part(flow - own) + goOnInRow(part(flow), ofFlow, kind);
            return bySpeed + (byFlow - bySpeed) * findShareOfFlow(findUnevenness(ofSpeed), findUnevenness(ofFlow));
        });
        const double toCome = kind.isFlow                        ? findShareOfSteps(face, own, getValue)
                              : areas_[face][0] > 0 && known > 2 ? findShareToCome(changes)
                                                                 : 1;
        if (kind.isFlow)
            further -= direction * (further.dot(direction) * (1 - toCome));
        return {further,
                areInOneLayer_[face] ? std::numeric_limits<double>::quiet_NaN() : findErrorInRow(changes, known),
                findFrontAtEnd(changes), changes, toCome};
    }

    // How much of a step to the element beyond the face may be a front that begins there: see StepsOverSides.
    template <class F>
    double findShareOfFront(size_t face, const TripletD& own, const TripletD& toNext, F getValue) const {
        const size_t first = tellers_[0].firsts[face];
        return overSides_.findShareOfFront(face, toNext, [&](size_t i) { return getValue(0, first + i) - own; });
    }

  private:
    using Areas = std::array<double, steps + 1>; // of the last elements of a row, beside the face; 0: there is none

    static Areas findAreas(EndOfRow last, const TripletYOLVector& vertices, const ElementsAround& around);
    template <class F>
    std::pair<RowChanges, size_t> findChanges(size_t face, const TripletD& own, F getValue) const {
        RowChanges changes{};
        size_t known = 0;
        for (size_t step = 0; step < steps && !std::isnan(own.length()); ++step) {
            const auto& [firsts, elements, weights] = tellers_[step];
            for (size_t i = firsts[face]; i < firsts[face + 1]; ++i)
                changes[step] += (getValue(step, i) - own) * double(weights[i]);
            if (firsts[face] < firsts[face + 1] && !std::isnan(changes[step].length()))
                ++known;
            else
                changes[step] = step > 2   ? changes[step - 1] * 2. - changes[step - 2]
                                : step > 0 ? changes[step - 1]
                                           : TripletD();
        }
        return {changes, known};
    }

    // Of the change on the way that those around tell: how much of it a flow has from one element to the next.
    template <class F>
    double findShareOfSteps(size_t face, const TripletD& own, F getValue) const {
        const size_t first = tellers_[0].firsts[face];
        return overSides_.findShare(face, [&](size_t i) { return getValue(0, first + i) - own; });
    }

    std::shared_ptr<const ElementsOverJoints> overJoints_; // null where no row needs them
    std::array<ElementWeights, steps> tellers_;            // of the faces
    StepsOverSides overSides_;                             // of the elements there
    std::vector<Triplet> ways_;
    std::vector<Areas> areas_;
    std::vector<Stop> stops_;
    std::vector<char> areInOneLayer_; // of elements that are alone
};

} // namespace yol
