/*
 * Finds how much heat solids of one or two cells make, from how well the flows on both sides of
 * their joints agree. Each round of the constructor gathers evidence for the sides of joints that
 * aren't told yet, believes the answers that come first in order, and adds the heat that follows
 * from them to the balances, which the next round builds on. NaN stands for what isn't known, both
 * in the direct flows and in the heat made. Once no side is left, the answers tell which part of
 * the direct flow holds at each open face.
 */
#include "Corvane/src/gradients/ThinSolids.h"

#include "Corvane/src/gradients/MadeHeat.h"

#include <climits>
#include <cmath>
#include <limits>

namespace yol {

ThinSolids::ThinSolids(const CellFlows& inside, const std::vector<float>& direct, const JointCoats::Balances& balances)
    : inside_(inside), sides_(inside.sides), direct_(direct), made_(balances.made), flows_(balances.flows),
      spread_(inside.findSpread()) {
    // Ends because at least one answer has the first order, and learn() puts its side into told_,
    // which isUnknown() then passes over.
    for (;;) {
        const Answers answers = explainJoints();
        if (answers.empty())
            return;
        Order first{true, INT_MAX};
        for (const auto& [side, answer] : answers)
            first = std::min(first, orderOf(answer));
        learn(answers, first);
    }
}

bool ThinSolids::isUnknown(size_t open) const {
    return !std::isnan(direct_[open]) && std::isnan(made_[sides_.opens[open].cell]) &&
           !told_.contains(sideOf(sides_.opens[open]));
}

// In edges the balance of a cell doesn't tell what flows through one of its faces, but that of a cell beyond may.
float ThinSolids::findPart(size_t open, const JointEvidence::Answer& answer) const {
    // Parts are read by learn(): 0 keeps the flow of the balance, a positive one scales the direct
    // flow, and a negative one goes to JointCoats::findFlow().
    if (answer.joint == JointEvidence::Joint::Unclear)
        return 0;
    // From here on 0 or 1 is returned where nothing lies beyond, so the code below, and learn()
    // with a negative part, may use the open face there.
    const uint32_t beyond = sides_.opens[open].beyond;
    if (answer.joint == JointEvidence::Joint::Empty || beyond == SideCells::none)
        return answer.joint == JointEvidence::Joint::Empty || !answer.isOwnTold ? 1 : 0;
    // Only with a single open face does the balance of the cell beyond tell what flows through
    // just this one.
    const bool isToldBeyond = answer.isBeyondTold && sides_.opensOf(sides_.opens[beyond].cell).size() == 1;
    if (answer.isOwnTold && !(answer.isOfEdges && isToldBeyond))
        return 0;
    if (answer.joint == JointEvidence::Joint::Coated) {
        // What the coat passes was found from cells with one open face on each side; cells in
        // edges take it over from there.
        const bool isInEdge =
            sides_.opensOf(sides_.opens[open].cell).size() > 1 || sides_.opensOf(sides_.opens[beyond].cell).size() > 1;
        return isInEdge && !answer.isOfEdges ? answer.passes : JointCoats::passedOn;
    }
    const auto [own, other] = inside_.findResistances(open);
    return JointCoats::findPartOfHeated(float(other / own));
}

// Through its open faces, as the balances tell it.
double ThinSolids::findOutflow(size_t cell) const {
    double heat = 0;
    // The open faces of a cell are a piece of sides_.opens, so their place in it is also the index
    // into the flows.
    for (const SideCells::Open& open : sides_.opensOf(cell))
        heat += double(flows_[size_t(&open - sides_.opens.data())] * open.area.length());
    return heat;
}

// What a cell makes besides what is known, if none of it leaves through free faces, nor through one more.
double ThinSolids::findHeatIfClosed(size_t cell, size_t except) const {
    // The balances don't hold this heat yet, so it is what the direct flows take out beyond them:
    // if these let out 5 and the balances tell 2, the cell makes 3.
    double heat = -findOutflow(cell);
    for (const SideCells::Open& open : sides_.opensOf(cell))
        if (const auto i = size_t(&open - sides_.opens.data()); i != except && !std::isnan(direct_[i]))
            heat += double(direct_[i] * open.area.length());
    return heat;
}

// By volume.
double ThinSolids::findHeatInNext(size_t open) const {
    const SideCells::Open& own = sides_.opens[open];
    // Looks for the cell straight behind the open face. One whose heat is known already is passed
    // over: learn() has added that to flows_, and only a rest would be found.
    for (const SideCells::Link& link : sides_.linksOf(own.cell))
        if (SideCells::cosine(link.way, own.area) < -SideCells::alike && link.cell < sides_.atSides &&
            std::isnan(made_[link.cell]))
            return findHeatIfClosed(link.cell, SideCells::none) / double(sides_.cells[link.cell].volume);
    return std::numeric_limits<double>::quiet_NaN();
}

JointEvidence::End ThinSolids::findEnd(size_t open, double resistance) const {
    const SideCells::Open& own = sides_.opens[open];
    // If the balances let out 10 in all and the other faces take 4 of it directly, 6 is left for
    // this one: 3 by area, if that is 2. The second value adds what the cell would make if it made
    // as much by volume as the one behind it.
    const double area = double(own.area.length()), out = -findHeatIfClosed(own.cell, open) / area;
    return {out, out + findHeatInNext(open) * double(sides_.cells[own.cell].volume) / area, resistance,
            !std::isnan(made_[own.cell])};
}

std::optional<JointEvidence::Column> ThinSolids::findColumn(size_t open) const {
    constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
    const SideCells::Open& own = sides_.opens[open];
    const auto [resistance, other] = inside_.findResistances(open);
    // Temperatures are floats, so a value of 300 is exact to about 0.00007 here.
    constexpr double exactness = 2 * double(std::numeric_limits<float>::epsilon());
    JointEvidence::Column column{double(own.area.length()),
                                 double(direct_[open]),
                                 exactness * std::abs(double(inside_.values[own.cell])),
                                 findEnd(open, resistance),
                                 own.beyond == SideCells::none ? JointEvidence::End{unknown, unknown, other, false}
                                                               : findEnd(own.beyond, other),
                                 own.beyond != SideCells::none && own.facing == SideCells::none};
    // Layers between the solids give off a part sideways, which never gets from one end to the
    // other. learn() takes it off as well.
    column.beyond.asKnown -= double(spread_[open]);
    column.beyond.asInNext -= double(spread_[open]);
    // An end that isn't there may be unknown, but one that is there has to be told.
    if (std::isnan(column.own.asKnown) || (own.beyond != SideCells::none && std::isnan(column.beyond.asKnown)))
        return std::nullopt;
    return column;
}

// Cells with the fewest open faces tell most.
ThinSolids::Answers ThinSolids::explainJoints() const {
    struct Found {
        size_t fewest = SIZE_MAX;
        JointEvidence evidence{};
    };
    std::map<Side, Found> found;
    for (size_t i = 0; i < direct_.size(); ++i) {
        if (!isUnknown(i))
            continue;
        const SideCells::Open& open = sides_.opens[i];
        Found& ofSide = found[sideOf(open)];
        // A flat joint between two solids has 1 + 1 = 2 open faces, an edge at least 3. A column
        // with fewer drops the evidence of all those before it.
        const size_t beyond =
                         open.beyond == SideCells::none ? 0 : sides_.opensOf(sides_.opens[open.beyond].cell).size(),
                     count = sides_.opensOf(open.cell).size() + beyond;
        if (count > ofSide.fewest)
            continue;
        const std::optional<JointEvidence::Column> column = findColumn(i);
        // Left out before the evidence is reset, so that a column that tells nothing doesn't
        // displace others. The side still has its entry in `found`, and learn() relies on an
        // answer for each side with unknown faces.
        if (!column)
            continue;
        if (count < ofSide.fewest)
            ofSide = {count};
        ofSide.evidence.add(*column);
    }
    Answers answers;
    for (const auto& [side, ofSide] : found) {
        JointEvidence::Answer& answer = answers[side] = ofSide.evidence.explain();
        answer.isOfEdges = ofSide.fewest > 2;
        // Edges alone are too weak to hold against a solid: the balances stay as they are, and its
        // mesh isn't listed as doubtful.
        if (answer.isOfEdges && answer.causes == JointEvidence::unexplained) {
            answer.joint = JointEvidence::Joint::Unclear;
            answer.isDoubtful = false;
        }
    }
    return answers;
}

void ThinSolids::learn(const Answers& answers, const Order& order) {
    // made_ and told_ stay as they are during the loop, since isUnknown() reads them and all faces
    // of a side have to be treated alike.
    std::vector<float> made = made_;
    for (size_t i = 0; i < direct_.size(); ++i) {
        if (!isUnknown(i))
            continue;
        const SideCells::Open& open = sides_.opens[i];
        const JointEvidence::Answer& answer = answers.at(sideOf(open));
        if (orderOf(answer) != order)
            continue;
        const float part = findPart(i, answer),
                    flow = part == 0  ? flows_[i]
                           : part > 0 ? part * direct_[i]
                                      : JointCoats::findFlow(direct_[i], flows_[open.beyond] - spread_[i], part);
        // What leaves beyond the balance is made in the cell: 5 instead of 2 through an area of 2,
        // from a volume of 3, makes 2 by volume. With more open faces one flow doesn't tell that.
        if (sides_.opensOf(open.cell).size() == 1)
            made[open.cell] = (flow - flows_[i]) * open.area.length() / sides_.cells[open.cell].volume;
    }
    for (const auto& [side, answer] : answers)
        if (orderOf(answer) == order)
            told_[side] = answer;
    // Blocks that touch may make different heat: it doesn't go on to one whose own joints are yet to tell it.
    std::vector<char> areOwn(sides_.domains.size());
    for (const auto& [side, answer] : answers)
        areOwn[side.second] |= orderOf(answer) > order && answer.causes != JointEvidence::unexplained;
    MadeHeat(sides_).goOnToSides({}, made, areOwn);
    // Adds the heat of cells that became known in this round, which made_ still tells from the
    // others, so it has to be replaced afterwards. Each open face gets the same heat: 6 from a
    // cell with two of them, of areas 1 and 2, adds 3 and 1.5 by area.
    for (size_t i = 0; i < flows_.size(); ++i)
        if (const SideCells::Open& open = sides_.opens[i]; std::isnan(made_[open.cell]) && !std::isnan(made[open.cell]))
            flows_[i] += made[open.cell] * sides_.cells[open.cell].volume / open.area.length() /
                         float(sides_.opensOf(open.cell).size());
    made_ = std::move(made);
}

void ThinSolids::writeTo(std::vector<float>& parts) const {
    for (size_t i = 0; i < parts.size(); ++i) {
        if (std::isnan(direct_[i]))
            continue;
        const SideCells::Open& open = sides_.opens[i];
        // Where the answer is unclear, the part that the caller has put there stays.
        if (const auto answer = told_.find(sideOf(open)); answer != told_.end()) {
            if (answer->second.joint != JointEvidence::Joint::Unclear)
                parts[i] = findPart(i, answer->second);
        } else if (open.facing != SideCells::none)
            if (const auto other = told_.find(sideOf(sides_.opens[open.facing]));
                other != told_.end() && other->second.joint == JointEvidence::Joint::Heated &&
                other->second.isBeyondTold)
                parts[i] = 0; // it makes heat, so this side goes by its own balances, too
    }
}

std::set<uint32_t> ThinSolids::findDoubtful() const {
    std::set<uint32_t> meshes;
    for (const auto& [side, answer] : told_)
        if (answer.isDoubtful)
            meshes.insert(side.second);
    return meshes;
}

} // namespace yol
