#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace yol {

// What the temperatures along a joint of two solids tell of it, where one of them doesn't tell what heat it makes.
// Solvers balance heat to many digits, so the right explanation leaves next to nothing over in all columns of cells
// together. Of those that do, the one with the fewest causes is taken: heat made in a solid or in the joint, something
// that holds heat up there, or a free side that takes heat in. Solids and joints make no less than nothing, and heat
// goes from hot to cold.
class JointEvidence {
  public:
    struct End {           // of a solid: what flows out of it, by area
        double asKnown;    // with as much heat made as is known, or none
        double asInNext;   // with as much as in the next cell if that gives off none outside; unknown without such one
        double resistance; // from the middle of its cell to the joint
        bool isMadeKnown;
    };
    struct Column {
        double area, direct; // the latter: the flow out of the own solid if nothing lies in the joint
        double rounding;     // of the temperatures
        End own, beyond;     // the latter unknown where no single cell lies there
        bool isBehindLayer;  // of a single cell, which may make heat
    };
    // Unclear: nothing explains the temperatures, as where free sides of the cells at the joint take heat, too.
    enum class Joint : uint8_t { Empty, Coated, Heated, Unclear };
    static constexpr int unexplained = INT8_MAX; // in place of the number of causes
    struct Answer {
        int causes = 0; // the fewer, the surer
        Joint joint = Joint::Empty;
        // Whether the flow out of the own solid, or of the one beyond, follows from what is known of the heat made
        // there.
        bool isOwnTold = false, isBeyondTold = false;
        bool isDoubtful = false; // other flows explain the temperatures as well
        bool isOfEdges = false;  // all of its cells have further open faces
        float passes = 1;        // of what would pass an empty joint
    };

    void add(const Column& column) { columns_.push_back(column); }
    Answer explain() const;

  private:
    enum class Made : uint8_t { AsKnown, AsInNext, Any };
    struct Explanation;
    struct Fit;
    struct Sums;
    struct Candidate;

    Answer explainBothSides() const;
    JointEvidence forgetBeyond() const;
    static Fit fit(const Column& column, const Explanation& one);
    static double findRounding(const Column& column, const Explanation& one);
    Sums addUp(const Explanation& one) const;
    std::optional<int> countCauses(End Column::*end, Made made) const; // none if it can't be so
    bool isOwnAsDirect() const; // whether the own solid passes what would pass an empty joint
    std::optional<Candidate> judge(const Explanation& one) const;

    std::vector<Column> columns_;
};

} // namespace yol
