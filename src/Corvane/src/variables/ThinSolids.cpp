/*
 * Works out what heat thin solids make, and what part the joints between them have in it, by
 * solving the surest joints first. The constructor gathers evidence for each undecided side of a
 * joint, turns it into a judgement with a degree of doubt, and takes over just those with the
 * least doubt. What is learnt changes the made heat and the flows, which the next round reads
 * again, so a decided joint helps to decide its neighbours. The rounds end when no side is
 * undecided. Afterwards getFlows and writeTo give the results.
 */
#include "Corvane/src/variables/ThinSolids.h"

#include "Corvane/src/variables/MadeHeat.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace yol {

// What the faces on the side of a joint tell together.
class ThinSolids::Evidence {
  public:
    struct Flow {                   // by area, if the thin solid makes no heat
        double direct, own, beyond; // the latter outwards on the other side
        double resistance, resistanceBeyond;
        double perHeat, perHeatBeyond; // flow by the heat that a volume makes
        bool isBeyondKnown;
        double ofLayers; // what the solid beyond contradicts the next layer of a single cell by, if there are any
    };
    // For a face with nothing beyond it. It leaves count_ alone, and by this judge knows that a
    // side has no face with a solid on both sides.
    void add(double direct, double own) { own_.add(direct - own, own, direct); }
    void add(const Opposite& opposite) {
        isOppositeTold_ = true;
        opposite_.add(opposite.flow - opposite.expected, opposite.flow, opposite.direct);
    }
    // Flows are outwards, so with nothing in the joint the other side must show -direct. Each
    // difference is what the solid's own heat would have to supply. With direct 100, own 40 and
    // beyond -40 these are 60 and -60: they cancel in gain_, which speaks for a joint that only
    // holds heat up.
    void add(const Flow& flow) {
        const double own = flow.direct - flow.own, beyond = -flow.direct - flow.beyond, off = own * flow.resistance,
                     offBeyond = beyond * flow.resistanceBeyond, made = own / flow.perHeat,
                     madeBeyond = beyond / flow.perHeatBeyond;
        ++count_;
        isBeyondKnown_ = isBeyondKnown_ && flow.isBeyondKnown;
        direct_ += flow.direct * flow.direct;
        both_ -= flow.direct * flow.beyond;
        balanced_ += flow.beyond * flow.beyond;
        add(flow.direct, flow.own);
        beyond_.add(beyond, flow.beyond, flow.direct);
        gain_.add(own + beyond, flow.own, flow.beyond);
        layers_.add(flow.ofLayers, flow.beyond, flow.beyond);
        // Each lack of flow times its resistance is a shift in temperature. If both sides give the
        // same shift, one temperature in the joint explains them both.
        apart_ += (off - offBeyond) * (off - offBeyond);
        off_ += off * off + offBeyond * offBeyond;
        unlike_ += std::abs(made - madeBeyond);
        made_ += std::abs(made) + std::abs(madeBeyond);
    }
    // Goes from the simplest explanation to the weakest; the order of the tests matters, as later
    // ones rely on the earlier ones having failed. A part of 1 means that the direct flow passes
    // and the solid makes up the difference, 0 that its own flow is right and it makes nothing.
    Judgement judge() const {
        const bool isRight = own_.isLittle(), isRightBeyond = beyond_.isLittle();
        if (count_ == 0) // solids don't take heat
            return own_.isTaken() ? Judgement{4, 0} : Judgement{3, 1};
        if ((isRight && isRightBeyond) || (isOppositeTold_ && opposite_.isLittle()))
            return {0, 1};
        if (gain_.isLittle()) // a coat, and none of them makes heat
            return {0, 0};
        if (isBeyondKnown_) {
            if (isOneTemperature())
                return {1, 0};
            if (isRight || isRightBeyond || isTight())
                return {1, 1};
            // A layer of a single cell between may make heat, or lose some at its rim, but hardly most of it.
            const bool isByLayer = layers_.isLittle() && !beyond_.isTaken(0.5);
            // both_ >= direct_ means that at least the direct flow arrives beyond, on average. If
            // less does, the flow found beyond is taken instead of the direct one.
            return {2, isByLayer || both_ >= direct_ ? 1 : JointCoats::passedOn};
        }
        if (isRight)
            return {3, 1};
        if (own_.isTaken())
            return {4, 0};
        if (beyond_.isTaken())
            return {6, 1};
        // Both explanations fit here. The joint is chosen only if the solids would otherwise need
        // clearly different heat by volume; with alike amounts it is likelier that they make it.
        return {5, isOneTemperature() && unlike_ > alike * made_ ? 0.f : 1.f};
    }

  private:
    static constexpr double little = 0.02, alike = 0.05, close = 0.1;
    struct Difference { // of two flows: the heat that they would need
        double sum = 0, size = 0, all = 0;
        void add(double difference, double one, double other) {
            // The signed sum shows a tendency and lets scatter cancel, while size doesn't.
            // Differences of 5 and -5 on flows of 100 give sum 0 and size 10, which is more than
            // 2% of 200, so isLittle fails though nothing is taken.
            sum += difference;
            size += std::abs(difference);
            all += std::max(std::abs(one), std::abs(other));
        }
        // Also true when nothing was added, as 0 <= 0; isTaken is then false.
        bool isLittle() const { return size <= little * all; }
        bool isTaken(double part = little) const { return sum < -part * all; }
    };

    // Then a balance is off by as much in one place as in the others.
    bool isTight() const {
        // The part is the slope of a line through zero that fits the flow beyond to the direct
        // one, and the scatter what this line leaves over. Direct flows of 100 and 100 against 80
        // and 120 give 1 and 0.2, which is tight; 80 twice gives 0.8 and 0, which isn't.
        const double part = both_ / direct_, scatter = std::sqrt(std::max(balanced_ / direct_ - part * part, 0.));
        return std::abs(1 - part) <= scatter;
    }
    // The joint makes heat, or a solid conducts otherwise than its conductivity tells.
    bool isOneTemperature() const { return apart_ < close * close * off_; }

    int count_ = 0;
    bool isBeyondKnown_ = true, isOppositeTold_ = false;
    Difference own_, beyond_, gain_, layers_, opposite_;
    double direct_ = 0, both_ = 0, balanced_ = 0; // squares and products
    double apart_ = 0, off_ = 0;                  // squares of temperatures
    double unlike_ = 0, made_ = 0;                // by volume
};

// Keeps references to inside and direct, which must outlive this object, but copies the balances,
// as learn changes them. Each round decides at least one side, so the loop ends.
ThinSolids::ThinSolids(const CellFlows& inside, const std::vector<float>& direct, const JointCoats::Balances& balances)
    : inside_(inside), sides_(inside.sides), direct_(direct), made_(balances.made), flows_(balances.flows) {
    for (;;) {
        std::map<Side, Judgement> judgements;
        int least = INT_MAX;
        for (const auto& [side, evidence] : findEvidence()) {
            judgements[side] = evidence.judge();
            least = std::min(least, judgements[side].doubt);
        }
        if (judgements.empty())
            return;
        learn(judgements, least);
    }
}

// A face counts only if its direct flow is known, its cell's heat isn't, and its side has no
// judgement yet.
bool ThinSolids::isUnknown(size_t open) const {
    return !std::isnan(direct_[open]) && std::isnan(made_[sides_.opens[open].cell]) &&
           !parts_.contains(sideOf(sides_.opens[open]));
}

std::optional<ThinSolids::Opposite> ThinSolids::findOpposite(size_t open) const {
    const SideCells::Open& own = sides_.opens[open];
    const auto isOpposite = [&](const Triplet& way) { return SideCells::cosine(way, own.area) < -SideCells::alike; };
    for (const SideCells::Link& link : sides_.linksOf(own.cell)) {
        const std::span<const SideCells::Open> opens = sides_.opensOf(link.cell);
        // The linked cell must be the last one: its single open face looks the other way, and its
        // heat is still unknown.
        if (!isOpposite(link.way) || opens.size() != 1 || !isOpposite(opens[0].area) || !std::isnan(made_[link.cell]))
            continue;
        const auto i = size_t(opens.data() - sides_.opens.data());
        // Flows are by area and heat is by volume. With direct 10, flow 4, area 2 and volume 1 the
        // cell makes 12; an equal cell behind it then adds 6 to its own flow.
        const float made = (direct_[open] - flows_[open]) * own.area.length() / sides_.cells[own.cell].volume;
        return Opposite{double(direct_[open]),
                        double(flows_[i] + made * sides_.cells[link.cell].volume / opens[0].area.length()),
                        std::isnan(direct_[i]) ? 0 : double(direct_[i])};
    }
    return std::nullopt;
}

std::map<ThinSolids::Side, ThinSolids::Evidence> ThinSolids::findEvidence() const {
    std::map<Side, Evidence> found;
    for (size_t i = 0; i < direct_.size(); ++i) {
        if (!isUnknown(i))
            continue;
        const SideCells::Open& open = sides_.opens[i];
        // Makes the entry before any face is skipped. So a side whose faces tell nothing still
        // gets a judgement, which learn looks up and without which the rounds wouldn't end.
        Evidence& evidence = found[sideOf(open)];
        // With several open faces the balance of a cell doesn't tell which of them its heat leaves
        // by.
        if (sides_.opensOf(open.cell).size() > 1 || std::isnan(flows_[i]))
            continue;
        if (const std::optional<Opposite> opposite = findOpposite(i))
            evidence.add(*opposite);
        if (open.beyond == SideCells::none) {
            evidence.add(double(direct_[i]), double(flows_[i]));
            continue;
        }
        const SideCells::Open& beyond = sides_.opens[open.beyond];
        if (sides_.opensOf(beyond.cell).size() > 1 || std::isnan(flows_[open.beyond]))
            continue;
        const SideCells::Link& link = sides_.linksIntoSolids(i)[0];
        const TripletD normal = TripletD(open.area) / double(open.area.length());
        const auto perHeat = [&](const SideCells::Open& one) {
            return double(sides_.cells[one.cell].volume) / double(one.area.length());
        };
        evidence.add({double(direct_[i]), double(flows_[i]), double(flows_[open.beyond]),
                      double(link.inOwn) / double(inside_.acrossOpens[i]),
                      (1 - double(link.inOwn)) / inside_.findAcross(link.cell, normal).conductivity, perHeat(open),
                      perHeat(beyond), !std::isnan(made_[beyond.cell]),
                      double(open.facing == SideCells::none ? flows_[open.beyond] - direct_[open.beyond] : INFINITY)});
    }
    return found;
}

void ThinSolids::learn(const std::map<Side, Judgement>& judgements, int doubt) {
    // Works on a copy: isUnknown must answer as it did in findEvidence throughout this loop, and
    // the old values are needed below to see which cells are new.
    std::vector<float> made = made_;
    for (size_t i = 0; i < direct_.size(); ++i) {
        if (!isUnknown(i))
            continue;
        const SideCells::Open& open = sides_.opens[i];
        const Judgement& judgement = judgements.at(sideOf(open));
        if (judgement.doubt != doubt || sides_.opensOf(open.cell).size() > 1)
            continue;
        const float part = findPart(open, judgement.part);
        // passedOn is tested first, as it stands for a choice and not for an amount. With part 0
        // the flow is the cell's own, and its heat becomes 0.
        const float flow = part == JointCoats::passedOn ? -flows_[open.beyond] : part > 0 ? direct_[i] : flows_[i];
        made[open.cell] = (flow - flows_[i]) * open.area.length() / sides_.cells[open.cell].volume;
    }
    for (const auto& [side, judgement] : judgements)
        if (judgement.doubt == doubt)
            parts_[side] = judgement.part;
    MadeHeat(sides_).goOnToSides({}, made);
    // Adds the heat of newly known cells alone, since that of the others is in their flows already
    // and would count twice. Cells with several open faces share it equally among them.
    for (size_t i = 0; i < flows_.size(); ++i)
        if (const SideCells::Open& open = sides_.opens[i]; std::isnan(made_[open.cell]) && !std::isnan(made[open.cell]))
            flows_[i] += made[open.cell] * sides_.cells[open.cell].volume / open.area.length() /
                         float(sides_.opensOf(open.cell).size());
    made_ = std::move(made);
}

// Leaves the entries of faces without a direct flow or a judged side as they are.
void ThinSolids::writeTo(std::vector<float>& parts) const {
    for (size_t i = 0; i < parts.size(); ++i)
        if (!std::isnan(direct_[i]))
            if (const auto part = parts_.find(sideOf(sides_.opens[i])); part != parts_.end())
                parts[i] = findPart(sides_.opens[i], part->second);
}

} // namespace yol
