#include "Corvane/src/gradients/JointEvidence.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

struct JointEvidence::Explanation {
    Joint joint;
    Made own, beyond;
};

struct JointEvidence::Fit {
    double own, beyond; // flows outwards
    double left = 0;    // what the explanation leaves over
};

// Over all columns.
struct JointEvidence::Sums {
    double size = 0, rounding = 0;           // of what flows
    double left = 0, compared = 0;           // the latter: the flows that should be alike
    double own = 0, beyond = 0, inJoint = 0; // heat that they make besides what is known
    double passing = 0, ifEmpty = 0;         // products of what passes, and would pass an empty joint, with the latter
    double off = 0;                          // the same of what is left over
};

struct JointEvidence::Candidate {
    Answer answer;
    double left; // beside what flows; none where nothing could be left over
};

namespace {

constexpr double little = 0.02; // beside what flows

double larger(double a, double b) {
    return std::fmax(std::abs(a), std::abs(b));
}

} // namespace

JointEvidence::Fit JointEvidence::fit(const Column& column, const Explanation& one) {
    const auto flowOf = [](const End& end, Made made) {
        constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
        return made == Made::Any ? unknown : made == Made::AsInNext ? end.asInNext : end.asKnown;
    };
    const double direct = column.direct, resistance = column.own.resistance, other = column.beyond.resistance;
    const double own = flowOf(column.own, one.own), beyond = flowOf(column.beyond, one.beyond);
    if (one.joint == Joint::Empty)
        return {direct, -direct,
                std::isnan(own + beyond) ? std::fmax(std::abs(own - direct), std::abs(beyond + direct))
                                         : larger(own - direct, beyond + direct)};
    if (one.joint == Joint::Coated)
        return std::isnan(own)      ? Fit{-beyond, beyond}
               : std::isnan(beyond) ? Fit{own, -own}
                                    : Fit{own, beyond, own + beyond};
    if (std::isnan(own))
        return {direct + (direct + beyond) * other / resistance, beyond};
    if (std::isnan(beyond))
        return {own, -direct + (own - direct) * resistance / other};
    return {own, beyond, own - direct - (direct + beyond) * other / resistance};
}

// Of the flow out of the own solid. Good conductors pass much heat for little differences between their cells.
double JointEvidence::findRounding(const Column& column, const Explanation& one) {
    const double resistance = column.own.resistance, other = column.beyond.resistance,
                 ofOwn = one.own == Made::Any ? 0 : 1 / (2 * resistance),
                 ofBeyond = one.beyond == Made::Any ? 0 : 1 / (2 * other), ofDirect = 1 / (resistance + other);
    const double ratio = one.joint == Joint::Heated ? other / resistance : 0;
    return column.rounding * (ofOwn + ofBeyond * std::max(ratio, 1.) + ofDirect * (1 + ratio));
}

JointEvidence::Sums JointEvidence::addUp(const Explanation& one) const {
    Sums sums;
    for (const Column& column : columns_) {
        const Fit found = fit(column, one);
        const double left = std::isnan(found.left) ? 0 : found.left;
        sums.size += larger(column.direct, larger(column.own.asKnown, column.beyond.asKnown)) * column.area;
        sums.left += std::abs(left) * column.area;
        sums.compared += larger(found.own, found.own - left) * column.area;
        sums.rounding += findRounding(column, one) * column.area;
        sums.own += (found.own - column.own.asKnown) * column.area;
        sums.beyond += (found.beyond - column.beyond.asKnown) * column.area;
        sums.inJoint -= (found.own + found.beyond) * column.area;
        sums.passing += found.own * column.direct * column.area;
        sums.ifEmpty += column.direct * column.direct * column.area;
        sums.off += left * column.direct * column.area;
    }
    return sums;
}

// Where the next cells would make heat, either they do or their free side takes it in.
std::optional<int> JointEvidence::countCauses(End Column::*end, Made made) const {
    constexpr double hardlyAny = 1e-3;
    double inNext = 0, size = 0;
    for (const Column& column : columns_) {
        const End& one = column.*end;
        if (std::isnan(one.asKnown))
            return made == Made::Any ? std::optional(0) : std::nullopt;
        if (one.isMadeKnown)
            return made == Made::AsKnown ? std::optional(0) : std::nullopt;
        inNext += (one.asInNext - one.asKnown) * column.area;
        size += larger(column.direct, one.asKnown) * column.area;
    }
    const bool isHeated = inNext > hardlyAny * size, isAtRest = std::abs(inNext) <= hardlyAny * size;
    if (made == Made::AsInNext && !isHeated) { // they may warm up, though rather their free side takes heat in
        const bool mayWarmUp = !isAtRest && !columns_[0].isBehindLayer;
        return mayWarmUp ? std::optional(2) : std::nullopt;
    }
    if (made == Made::AsInNext)
        return 1;
    return (made == Made::Any ? 1 : 0) + (isHeated || (isAtRest && made == Made::Any) ? 1 : 0);
}

bool JointEvidence::isOwnAsDirect() const {
    double apart = 0, size = 0;
    for (const Column& column : columns_) {
        apart += std::max(std::abs(column.own.asKnown - column.direct) - column.rounding / column.own.resistance, 0.) *
                 column.area;
        size += std::abs(column.direct) * column.area;
    }
    return apart <= little * size;
}

std::optional<JointEvidence::Candidate> JointEvidence::judge(const Explanation& one) const {
    const std::optional<int> ofOwn = countCauses(&Column::own, one.own),
                             ofBeyond = countCauses(&Column::beyond, one.beyond);
    const bool isOwnFree = one.own == Made::Any, isBeyondFree = one.beyond == Made::Any;
    const bool isTold = one.joint == Joint::Empty || one.own == Made::AsKnown || one.beyond == Made::AsKnown;
    const bool mayBeInLayer = columns_[0].isBehindLayer && (isOwnFree || isBeyondFree);
    if (!ofOwn || !ofBeyond || !isTold || (one.joint == Joint::Heated && mayBeInLayer))
        return std::nullopt;
    const Sums sums = addUp(one);
    const double tolerance = little * sums.size + sums.rounding;
    if ((isOwnFree && sums.own < -tolerance) || (isBeyondFree && sums.beyond < -tolerance))
        return std::nullopt;
    int causes = *ofOwn + *ofBeyond + (one.joint == Joint::Empty ? 0 : 1);
    if (one.joint == Joint::Coated) {
        constexpr double least = 1e-3;
        if (sums.passing <= least * sums.ifEmpty || sums.passing > (1 + little) * sums.ifEmpty)
            return std::nullopt;
    }
    if (one.joint == Joint::Heated && (isOwnFree || isBeyondFree) && sums.inJoint < -tolerance)
        return std::nullopt;
    const bool isChecked = one.joint == Joint::Empty ? !isOwnFree || !isBeyondFree : !isOwnFree && !isBeyondFree;
    bool isDoubtful = false;
    if (sums.left > little * sums.compared + sums.rounding) {
        constexpr double considerable = 0.5, most = 0.9;
        const double off = std::abs(sums.off / sums.ifEmpty);
        if (one.joint != Joint::Empty || !columns_[0].isBehindLayer || off >= most)
            return std::nullopt;
        isDoubtful = off > considerable; // the layer makes some heat, but hardly all
        // That is rarer than a coat, unless what the own solid passes fits the temperatures on both sides of the joint.
        causes += isOwnAsDirect() ? 1 : 2;
    }
    constexpr double far = 10; // beside what the next cell passes on
    isDoubtful |= isOwnFree && std::isnan(columns_[0].beyond.asKnown) && sums.own > (1 - 1 / far) * sums.size;
    const double left = std::max(sums.left - sums.rounding, 0.) / sums.compared;
    return Candidate{{causes, one.joint, one.own == Made::AsKnown, one.beyond == Made::AsKnown, isDoubtful, false,
                      float(sums.passing / sums.ifEmpty)},
                     isChecked ? left : std::numeric_limits<double>::quiet_NaN()};
}

JointEvidence::Answer JointEvidence::explain() const {
    if (columns_.empty())
        return {unexplained};
    const Answer answer = explainBothSides();
    return answer.causes == unexplained && columns_[0].isBehindLayer ? forgetBeyond().explainBothSides() : answer;
}

// A layer that makes much heat passes on other heat than what the solid behind it takes.
JointEvidence JointEvidence::forgetBeyond() const {
    constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
    JointEvidence left = *this;
    for (Column& column : left.columns_) {
        column.beyond = {unknown, unknown, column.beyond.resistance, false};
        column.isBehindLayer = false;
    }
    return left;
}

JointEvidence::Answer JointEvidence::explainBothSides() const {
    // Where nothing explains the temperatures, each solid goes by its own: a layer between them may make heat, or one
    // conducts otherwise than the file tells.
    const Sums apart = addUp({Joint::Heated, Made::AsKnown, Made::AsKnown});
    const bool isHeated = apart.inJoint > little * apart.size;
    Candidate best{{unexplained, Joint::Heated, true, true, !isHeated}, 0};
    std::vector<Candidate> candidates;
    for (const Joint joint : {Joint::Empty, Joint::Coated, Joint::Heated})
        for (const Made own : {Made::AsKnown, Made::AsInNext, Made::Any})
            for (const Made beyond : {Made::AsKnown, Made::AsInNext, Made::Any})
                if (const std::optional<Candidate> one = judge({joint, own, beyond}))
                    candidates.push_back(*one);
    constexpr double exact = 1e-3, far = 10;
    constexpr float alike = 0.04f;
    double least = little, direct = 0;
    for (const Column& column : columns_)
        direct += column.direct * column.area;
    const bool isHotter = direct > 0; // then it is rather this solid that makes heat than the one beyond
    for (const Candidate& one : candidates)
        least = std::fmin(least, one.left);
    for (Candidate& one : candidates) {
        if (one.left > std::max(exact, far * least))
            ++one.answer.causes;
        const bool isHeatedLikelier = isHotter && best.answer.isOwnTold && !one.answer.isOwnTold &&
                                      best.answer.joint == one.answer.joint && one.answer.joint != Joint::Empty;
        if (one.answer.causes < best.answer.causes || (one.answer.causes == best.answer.causes && isHeatedLikelier))
            best = one;
    }
    for (const Candidate& one : candidates)
        if (std::isnan(best.left) && std::isnan(one.left) && one.answer.causes == best.answer.causes &&
            std::abs(one.answer.passes - best.answer.passes) > alike * std::abs(best.answer.passes))
            best.answer.isDoubtful = true;
    // A hot solid on a cold one looks the same as it cools down. Only in the first moments it would pass less.
    constexpr float considerable = 0.25f;
    best.answer.isDoubtful |= best.answer.joint == Joint::Coated && best.answer.passes > considerable &&
                              !columns_[0].own.isMadeKnown && !columns_[0].beyond.isMadeKnown;
    // Two batteries that make heat look like a joint that does, unless one of them passes none, or isn't known.
    const Column& first = columns_[0];
    const double most = larger(first.own.asKnown, first.beyond.asKnown);
    const bool doBothPass = std::abs(first.own.asKnown * first.beyond.asKnown) > little * most * most;
    best.answer.isDoubtful |= best.answer.joint == Joint::Heated && doBothPass && !first.isBehindLayer &&
                              !first.own.isMadeKnown && !first.beyond.isMadeKnown;
    return best.answer;
}

} // namespace yol
