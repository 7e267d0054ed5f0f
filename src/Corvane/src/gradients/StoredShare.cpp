#include "Corvane/src/gradients/StoredShare.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

// How what flows into the parts follows from what they seem to store, and from what a heater makes.
class Fit {
  public:
    explicit Fit(std::span<const StoredShare::Part> parts) : parts_(parts) {
        for (const StoredShare::Part& part : parts) {
            volume_ += part.volume;
            gained_ += part.gained;
            stored_ += part.stored;
            products_ += part.gained * part.stored / part.volume;
            squares_ += part.stored * part.stored / part.volume;
        }
    }
    // `isHeated`: then a heater may make the same everywhere.
    double findShare(bool isHeated) const {
        constexpr double faint = 1e-6;
        const double products = products_ - (isHeated ? gained_ * stored_ / volume_ : 0),
                     squares = squares_ - (isHeated ? stored_ * stored_ / volume_ : 0);
        return squares > faint * squares_ ? products / squares : 0;
    }
    // What flows in beside that share of what is stored.
    double findRest(double share, bool isHeated) const {
        const double even = isHeated ? (gained_ - share * stored_) / volume_ : 0;
        double rest = 0;
        for (const StoredShare::Part& part : parts_)
            rest += std::abs(part.gained - share * part.stored - even * part.volume);
        return rest;
    }

    bool isClose(double share, bool isHeated) const {
        return findRest(share, isHeated) < close * findRest(0, isHeated);
    }
    // Where the parts should store all. Some solvers let metal warm up far faster than it does, to find how it ends.
    bool isContradicted() const {
        const double share = findShare(false), left = findRest(1, true);
        return share > 0 && std::abs(std::log(share)) > std::log(2) && findRest(share, false) < close * left &&
               left > close * findRest(0, false);
    }
    // Where the timesteps lie a cycle apart, they tell how much warmer the parts are after each, and not what these
    // store now: that runs the other way, and is told far better by what flows in alone.
    bool isOfOtherTimes() const {
        const double left = findRest(1, true);
        return findShare(false) < 0 && left > 2 * findRest(0, true) && left > close * findRest(0, false);
    }

  private:
    static constexpr double close = 0.2;
    std::span<const StoredShare::Part> parts_;
    double volume_ = 0, gained_ = 0, stored_ = 0, products_ = 0, squares_ = 0;
};

// How much more the parts take to melt than wax would, as those tell it that melt more than they get warmer; 0 where
// they don't.
double findMelting(std::span<const StoredShare::Part> parts) {
    constexpr double close = 0.5;
    const auto forMelting = [&](auto use) {
        for (const StoredShare::Part& part : parts)
            if (std::abs(part.melting) > std::abs(part.stored))
                use(part, part.gained - part.stored);
    };
    double products = 0, squares = 0, warming = 0, rest = 0, left = 0;
    forMelting([&](const StoredShare::Part& part, double more) {
        products += more * part.melting / part.volume;
        squares += part.melting * part.melting / part.volume;
        warming += part.stored * part.melting / part.volume;
    });
    if (!(products * warming > 0)) // what melts takes heat, and gets warmer
        return 0;
    const double share = products / squares;
    forMelting([&](const StoredShare::Part& part, double more) {
        rest += std::abs(more);
        left += std::abs(more - share * part.melting);
    });
    return left < close * rest ? share : 0;
}

} // namespace

float StoredShare::findHidden(const StoredHeat::Seeming& heat, float made) const {
    return std::max(heat.findHidden(made), melting == 0 ? std::abs(heat.melting) : 0);
}

StoredShare StoredShare::find(std::vector<Part> inside, double passing, const Known& known) {
    const double melting = findMelting(inside);
    for (Part& part : inside)
        part.gained -= melting * part.melting;
    StoredShare share = findOfWarming(inside, passing, known);
    share.melting = float(melting);
    return share;
}

StoredShare StoredShare::findOfWarming(std::span<const Part> inside, double passing, const Known& known) {
    constexpr double hardlyAny = 1e-3;
    constexpr double ofBestConductor = 0.004f; // that takes the usual heat, if others conduct 1 W/m/K
    const auto take = [](double share) { return StoredShare{float(share), float(share)}; };
    if (inside.empty())
        return take(known.isAlsoOutside);
    double stored = 0;
    for (const Part& part : inside)
        stored += std::abs(part.stored);
    // Else a run begins with this timestep, and the next one tells nothing of it.
    const bool isFlowing = passing > hardlyAny * stored * (known.isConducting ? 1 : ofBestConductor);
    const Fit fit(inside);
    if (known.isCapacity && fit.isOfOtherTimes())
        return {0, 1};
    if (known.isCapacity)
        return take(fit.isContradicted() ? fit.findShare(false) : isFlowing);
    for (const bool isHeated : {false, true})
        if (const double share = fit.findShare(isHeated);
            share > 0 && (!known.isConducting || share * usualCapacity < mostCapacity) && fit.isClose(share, isHeated))
            return take(share);
    if (!isFlowing)
        return {};
    if (!known.isConducting)
        return {0, float(ofBestConductor)};
    return fit.findRest(1, true) <= fit.findRest(0, true) ? StoredShare{1, 0} : StoredShare{0, 1};
}

} // namespace yol
