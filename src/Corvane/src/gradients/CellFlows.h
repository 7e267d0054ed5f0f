#pragma once

#include "Corvane/src/gradients/HeatThroughFace.h"
#include "Corvane/src/gradients/SideCells.h"

namespace yol {

// What flows from cell to cell as a solver finds it, and the slopes in the cells that belong to it: each follows from
// the other where cells don't look at their faces squarely.
struct CellFlows {
    using Link = SideCells::Link;
    using Open = SideCells::Open;
    enum class Scheme : uint8_t {
        FittedSlopes, // from cell to cell, and beside that way by the slopes, which fit the values in the cells around
        GreenGauss, // the same, but the slopes are sums of the values on the faces, and lead straight to those of walls
        ThroughMiddles, // of the faces: the slopes lead there from both cells, and fit the values there
        Straight        // by the values in both cells alone, as if these faced each other squarely
    };
    struct Gain {
        float net = 0; // what comes into a cell, and isn't stored there
        float all = 0; // what flows through its faces, in or out
    };
    struct Flow { // into a cell, through a face
        double heat = 0;
        double change = 0; // of the value on the way there
    };
    struct Passage { // through a face: its flow is linear in the slopes
        Flow withoutSlopes;
        Triplet heatBySlope, heatBySlopeBeyond, changeBySlope, changeBySlopeBeyond;

        Flow findPartOf(const TripletD& slope, const TripletD& slopeBeyond) const {
            return {slope.dot(TripletD(heatBySlope)) + slopeBeyond.dot(TripletD(heatBySlopeBeyond)),
                    slope.dot(TripletD(changeBySlope)) + slopeBeyond.dot(TripletD(changeBySlopeBeyond))};
        }
    };
    using Matrix = std::array<Triplet, 3>; // by rows

    const SideCells& sides;
    std::vector<float> values, conductivities;
    std::vector<Triplet> slopes;
    std::vector<char> isConducting; // nothing but heat flows there, and the conductivity is known
    Scheme scheme = Scheme::FittedSlopes;
    std::vector<float> stored{};      // heat by volume, as the cells warm up; none where that isn't known
    std::vector<Triplet> ratios{};    // of the conductivity along each axis to the above; none where all are 1
    std::vector<Passage> passages{};  // by link, once they are prepared
    std::vector<float> acrossOpens{}; // conductivities, by open face
    std::vector<Matrix> remedies{};   // by cell, once they are found
    std::vector<float> remediedFor{}; // the parts of the direct flows for which they were

    HeatThroughFace findAcross(size_t cell, const TripletD& normal) const;
    HeatThroughFace findAcross(const Open& open) const;
    // From the middle of a cell with such a face to the solid that it touches, and on to the middle of that one's cell.
    std::array<double, 2> findResistances(size_t open) const;
    // What the last digits of the temperatures tell of the flow out of a cell by its balance, by the area of this face.
    double findRounding(size_t open) const;
    double findUnsureStored(size_t open) const; // the same, of what other timesteps do
    // From the slopes at the open faces that tell what flows there: those straight through the faces.
    std::vector<float> findStraight(std::vector<float> outwards) const;

    // Once all but the slopes is as it stays: what flows is then found far faster.
    void prepare();
    // Of the first cells. `areAtRest`: domains of which nobody asks; none when it is empty. There it is unknown.
    std::vector<Gain> findGains(size_t count, std::span<const char> areAtRest = {}) const;
    // What flows into other solids, by area, as the temperatures on both sides tell it if nothing lies between.
    std::vector<float> findDirectFlows() const;
    // What the layers of a single cell behind the open faces give off sideways, by the area of these.
    std::vector<float> findSpread() const;

    // Takes the slopes in solids from the values in the next cells, as far as these tell them.
    void start();
    // Once, in the cells without open faces: from the values around these, and as far as the scheme needs them from the
    // slopes.
    void findSlopesInside();
    // What each cell's own slope must change by for what its faces ask for. By open face: `weights`, by which a cell
    // shares out what leaves it, and `intoSolids`, the parts of the direct flows that pass.
    void findRemedies(const std::vector<float>& weights, const std::vector<float>& intoSolids);
    // By what the slopes change to fit the values on the faces, with these remedies. `outwards`: the slopes at the open
    // faces. `areAtRest`: domains that are left out. Asked for again and again, it writes to a list that is there:
    // fresh memory would take longer.
    void findChanges(const std::vector<float>& outwards, std::span<const char> areAtRest,
                     std::vector<Triplet>& changes) const;

  private:
    struct Ends {              // of the way from a cell to the next
        double difference = 0; // of the values
        TripletD slope, slopeBeyond;
    };
    Flow findFlow(size_t cell, const Link& link) const {
        const TripletD slope(slopes[cell]), slopeBeyond(slopes[link.cell]);
        if (passages.empty())
            return findFlow(cell, link, {findDifference(cell, link), slope, sides.turnFrom(link, slopeBeyond)});
        const Passage& passage = passages[size_t(&link - sides.links.data())];
        const Flow ofSlopes = passage.findPartOf(slope, slopeBeyond);
        return {passage.withoutSlopes.heat + ofSlopes.heat, passage.withoutSlopes.change + ofSlopes.change};
    }
    double findDifference(size_t cell, const Link& link) const {
        return double(values[link.cell]) - double(values[cell]);
    }
    TripletD fitSlope(size_t cell, const TripletD& expected) const;
    Passage findPassage(size_t cell, const Link& link) const;
    Flow findFlow(size_t cell, const Link& link, const Ends& ends) const;
    HeatThroughFace findAcrossBeyond(const Link& link, const TripletD& normal) const;
    double findChangeTo(const Open& open, const TripletD& slope, double outwards) const;
    Triplet findWayToFace(const Link& link) const {
        return scheme == Scheme::ThroughMiddles ? link.toMiddle : link.way * link.inOwn;
    }
    TripletD findSlope(size_t cell, const TripletD& slope, const auto& findChange, const auto& findOutwards) const;
    Matrix findRemedy(size_t cell, const std::vector<float>& weights, const std::vector<float>& intoSolids) const;
};

} // namespace yol
