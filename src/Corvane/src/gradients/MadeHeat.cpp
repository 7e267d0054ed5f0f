#include "Corvane/src/gradients/MadeHeat.h"

#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

namespace yol {

namespace {

constexpr float unknown = std::numeric_limits<float>::quiet_NaN();

// What the next cell in a row makes, which is `ratio` steps farther. Often only a part of a solid is heated: heat that
// ends on the way doesn't turn into cooling, and what begins on the way doesn't grow any more. Two thin cells don't
// tell what a far longer one makes.
float goOn(float before, float last, float ratio) {
    constexpr float farthest = 2;
    ratio = std::min(ratio, farthest);
    constexpr float steady = 0.5f; // so much of the last there was before, where it grows by and by
    const float share = before / last;
    if (last == 0 || !(share > 0))
        return last;
    constexpr float least = 0.1f; // less may be no more than the last digits of the temperatures tell
    if (last < 0 && share < 1)    // solids don't take heat: it warms them up, in a wave that comes from the side
        return last * std::pow(std::max(share, least), -ratio / 2);
    const float growth = (1 - share) * ratio * std::min(share / steady, 1.f);
    return last * std::max(1 + growth, 0.f);
}

// Whether a cell makes as much as one of those that tell of it, or nothing.
class Alike {
  public:
    // `passing`: all that flows through its faces, by its volume. Where it makes more than that, it warms up by the
    // rest, beside which what leaves it may be little.
    Alike(float made, float passing)
        : made_(made), passing_(passing), nearest_(std::abs(made)), most_(rounding * passing) {}
    void compare(float other) {
        nearest_ = std::min(nearest_, std::abs(made_ - other));
        most_ = std::max(most_, exactly * (std::abs(made_) > far * passing_ ? passing_ : std::abs(other)));
    }
    explicit operator bool() const { return nearest_ < most_; }

  private:
    static constexpr float exactly = 0.02f, rounding = 1e-3f, far = 1.5f;
    const float made_, passing_;
    float nearest_, most_; // difference
};

} // namespace

std::vector<float> MadeHeat::findInside(const std::vector<Gain>& gains) const {
    std::vector<float> made(sides_.balanced, unknown);
    parallelFor(sides_.balanced - sides_.atSides, 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = sides_.atSides + begin; i < sides_.atSides + end; ++i)
            made[i] = -gains[i].net / sides_.cells[i].volume;
    });
    return made;
}

double MadeHeat::findUnsure(const SideCells::Open& open, const std::vector<float>& made) const {
    const SideCells::Cell& cell = sides_.cells[open.cell];
    const float inexact = cell.isSplit ? 0.3f : 0.1f; // prisms and tetrahedra scatter it among them
    float unsure = 0;
    const auto add = [&](float heat) { // which may be unknown
        unsure = std::fmax(unsure, heat < 0 ? -heat : inexact * heat);
    };
    add(made[open.cell]);
    for (const SideCells::Teller& teller : sides_.tellersOf(open.cell))
        if (teller.cell < made.size()) // it ends with the cells at sides where all make the same
            add(made[teller.cell]);
    return double(unsure * cell.volume / open.area.length());
}

std::vector<float> MadeHeat::smooth(std::vector<float> made) const {
    constexpr int steps = 10;
    for (int step = 0; step < steps; ++step) {
        std::vector<float> means = made;
        parallelFor(sides_.balanced, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                float sum = 0, volume = 0;
                const auto add = [&](size_t cell) {
                    if (cell < sides_.balanced && !std::isnan(made[cell]) &&
                        sides_.cells[cell].mesh == sides_.cells[i].mesh) {
                        sum += made[cell] * sides_.cells[cell].volume;
                        volume += sides_.cells[cell].volume;
                    }
                };
                add(i);
                for (const SideCells::Link& link : sides_.linksOf(i))
                    add(link.cell);
                if (!std::isnan(made[i]))
                    means[i] = sum / volume;
            }
        });
        made = std::move(means);
    }
    return made;
}

std::vector<float> MadeHeat::findUsual(const std::vector<float>& made) const {
    std::vector<std::vector<float>> inside(sides_.domains.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (!std::isnan(made[i]) && sides_.domains[sides_.cells[i].mesh].isSolid)
            inside[sides_.cells[i].mesh].push_back(made[i]);
    std::vector<float> usual;
    for (std::vector<float>& ofDomain : inside) {
        const auto middle = ofDomain.begin() + std::ssize(ofDomain) / 2;
        std::ranges::nth_element(ofDomain, middle);
        usual.push_back(ofDomain.empty() ? unknown : *middle);
    }
    return usual;
}

std::vector<double> MadeHeat::findDifference(const std::vector<Gain>& gains, const std::vector<float>& made,
                                             const std::vector<float>& usual) const {
    std::vector<double> all(sides_.domains.size()), different(sides_.domains.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (const uint32_t m = sides_.cells[i].mesh; !std::isnan(made[i]) && !std::isnan(usual[m])) {
            all[m] += double(gains[i].all);
            different[m] += double(std::abs(made[i] - usual[m]) * sides_.cells[i].volume);
        }
    for (size_t m = 0; m < sides_.domains.size(); ++m)
        different[m] = all[m] > 0 ? different[m] / all[m] : 0;
    return different;
}

// Heaters make heat wherever they are, while what a cell gains by an error of the scheme the next one lacks.
std::vector<char> MadeHeat::findHeated(const std::vector<float>& made) const {
    constexpr double most = 0.6;
    std::vector<double> sums(sides_.domains.size()), sizes(sides_.domains.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (!std::isnan(made[i])) {
            const double heat = double(made[i] * sides_.cells[i].volume);
            sums[sides_.cells[i].mesh] += heat;
            sizes[sides_.cells[i].mesh] += std::abs(heat);
        }
    std::vector<char> areHeated;
    for (size_t m = 0; m < sums.size(); ++m)
        areHeated.push_back(std::abs(sums[m]) > most * sizes[m]);
    return areHeated;
}

// Where the scheme is right, most cells make exactly nothing, or as much as many others. Those that don't count by
// their roots: a few that make much, by any scheme, then tell less than many that should make nothing.
std::vector<double> MadeHeat::findErrors(const std::vector<Gain>& gains, const std::vector<float>& made) const {
    constexpr float far = 3; // beside the usual distance from the amounts that are known
    const std::vector<float> usual = findUsual(made);
    std::vector<float> left(made.size(), unknown), others = left;
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        left[i] = std::min(std::abs(made[i]), std::abs(made[i] - usual[sides_.cells[i].mesh]));
    const std::vector<float> usuallyLeft = findUsual(left);
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (left[i] > far * usuallyLeft[sides_.cells[i].mesh])
            others[i] = made[i];
    const std::vector<float> second = findUsual(others);

    std::vector<double> all(usual.size()), roots(usual.size()), counts(usual.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        if (const uint32_t m = sides_.cells[i].mesh; !std::isnan(left[i])) {
            const float least = std::fmin(left[i], std::abs(made[i] - second[m])); // there may be no second one
            all[m] += double(gains[i].all);
            roots[m] += std::sqrt(double(least * sides_.cells[i].volume));
            ++counts[m];
        }
    std::vector<double> errors(usual.size());
    for (size_t m = 0; m < usual.size(); ++m)
        errors[m] = all[m] > 0 ? roots[m] * roots[m] / counts[m] / all[m] : 0;
    return errors;
}

// Where hexahedra stand among other shapes. An error of the scheme is one amount in the ones and another in the others,
// as if each shape had its heater.
std::vector<char> MadeHeat::findMixed() const {
    std::vector<char> haveWhole(sides_.domains.size()), haveSplit = haveWhole;
    for (size_t i = 0; i < sides_.balanced; ++i)
        (sides_.cells[i].isSplit ? haveSplit : haveWhole)[sides_.cells[i].mesh] = 1;
    std::ranges::transform(haveWhole, haveSplit, haveWhole.begin(), std::bit_and<char>());
    return haveWhole;
}

std::vector<double> MadeHeat::findErrorsBesideHeaters(const std::vector<Gain>& gains,
                                                      const std::vector<float>& made) const {
    constexpr double small = 0.05; // beside what is made
    const std::vector<char> areHeated = findHeated(made), areMixed = findMixed();
    if (std::ranges::count(areHeated, 0) == std::ssize(areHeated))
        return std::vector<double>(areHeated.size(), double(unknown));
    std::vector<double> errors = findErrors(gains, made);
    const std::vector<double> all = findDifference(gains, made, std::vector<float>(errors.size()));
    for (size_t m = 0; m < errors.size(); ++m)
        if (!areHeated[m] || areMixed[m] || errors[m] >= small * all[m])
            errors[m] = double(unknown);
    return errors;
}

// A scheme by which nothing is made is still righter than one by which a row of cells is heated.
std::vector<double> MadeHeat::findUnevenness(const std::vector<Gain>& gains, const std::vector<float>& made) const {
    constexpr double little = 0.03;
    const std::vector<double> errors = findErrorsBesideHeaters(gains, made);
    std::vector<double> unevenness = findDifference(gains, made, findUsual(made));
    for (size_t m = 0; m < errors.size(); ++m)
        unevenness[m] = std::fmin(unevenness[m], errors[m] + little * unevenness[m]);
    return unevenness;
}

// What a cell gains by an error of the scheme the next one lacks: only what many cells together make is made there,
// unless it is far more than these errors.
std::vector<float> MadeHeat::findEven(const std::vector<Gain>& gains) const {
    constexpr double least = 0.15, ofOne = 2.5; // of the errors of single cells, that may be left
    constexpr double lasting = 0.6;             // the part of them that real heat keeps
    constexpr double exactly = 0.05;            // that even heat differs by, beside itself
    const std::vector<float> ofCells = findInside(gains), made = smooth(ofCells);
    std::vector<float> usual = findUsual(made);
    const std::vector<float> nothing(usual.size());
    const std::vector<double> besideHeaters = findErrorsBesideHeaters(gains, ofCells),
                              errors = findDifference(gains, ofCells, findUsual(ofCells)),
                              allOfCells = findDifference(gains, ofCells, nothing),
                              difference = findDifference(gains, made, usual),
                              all = findDifference(gains, made, nothing);
    const std::vector<char> areHeated = findHeated(ofCells);
    std::vector<double> counts(usual.size());
    for (size_t i = sides_.atSides; i < sides_.balanced; ++i)
        ++counts[sides_.cells[i].mesh];
    for (size_t m = 0; m < usual.size(); ++m) {
        if (!std::isnan(besideHeaters[m])) {
            if (errors[m] > exactly * allOfCells[m])
                usual[m] = unknown;
            continue;
        }
        const double rest = std::max(least, ofOne / std::sqrt(counts[m])) * errors[m];
        const bool isLost = all[m] < rest;
        const bool isScattered = !areHeated[m] && difference[m] > all[m] / 2 && difference[m] < lasting * errors[m];
        if (isLost || isScattered)
            usual[m] = 0;
        else if (difference[m] > exactly * all[m])
            usual[m] = unknown;
    }
    return usual;
}

bool MadeHeat::isAnyWarming(const std::vector<Gain>& gains) const {
    constexpr double considerable = 0.02; // beside all that flows
    const std::vector<float> made = findInside(gains), usual = findUsual(made);
    const std::vector<char> areHeated = findHeated(made);
    const std::vector<double> sizes = findDifference(gains, made, std::vector<float>(usual.size()));
    for (size_t m = 0; m < usual.size(); ++m)
        if (usual[m] < 0 && areHeated[m] && sizes[m] > considerable)
            return true;
    return false;
}

std::vector<char> MadeHeat::findHeatedApart(const std::vector<float>& made) const {
    constexpr float little = 0.02f;
    std::vector<char> areApart(sides_.domains.size());
    if (sides_.bodies.empty())
        return areApart;
    const std::vector<float> usual = findUsual(made);
    std::vector<float> least(usual.size(), unknown), most = least; // by body
    std::vector<int> counts(usual.size());
    for (size_t m = 0; m < usual.size(); ++m) {
        const uint32_t body = sides_.bodies[m];
        counts[body] += !std::isnan(usual[m]);
        least[body] = std::fmin(least[body], std::abs(usual[m]));
        most[body] = std::fmax(most[body], std::abs(usual[m]));
    }
    for (size_t m = 0; m < usual.size(); ++m)
        areApart[m] = counts[sides_.bodies[m]] == 1 || least[sides_.bodies[m]] < little * most[sides_.bodies[m]];
    return areApart;
}

std::vector<char> MadeHeat::findTakenAsUnheated(const std::vector<float>& made, const std::vector<float>& flows) const {
    constexpr double little = 0.02; // beside what passes
    std::vector<char> areTaken(sides_.domains.size());
    if (sides_.bodies.empty())
        return areTaken;
    std::vector<double> volumes(areTaken.size()), in = volumes, all = volumes, heated = volumes;
    for (size_t i = 0; i < sides_.atSides; ++i)
        volumes[sides_.cells[i].mesh] += double(sides_.cells[i].volume);
    for (size_t i = 0; i < flows.size(); ++i)
        if (const SideCells::Open& open = sides_.opens[i]; open.joint == SideCells::none && !std::isnan(flows[i])) {
            const double heat = double(flows[i] * open.area.length());
            in[sides_.cells[open.cell].mesh] -= heat;
            all[sides_.cells[open.cell].mesh] += std::abs(heat);
        }
    const std::vector<float> usual = findUsual(made);
    std::vector<int> counts(usual.size()); // of the blocks that tell it, by body
    for (size_t m = 0; m < usual.size(); ++m)
        if (!std::isnan(usual[m])) {
            ++counts[sides_.bodies[m]];
            heated[sides_.bodies[m]] += double(std::abs(usual[m]));
        }
    for (size_t m = 0; m < usual.size(); ++m) {
        const uint32_t body = sides_.bodies[m];
        const bool mayBeHeated = counts[body] == 1 && heated[body] * volumes[m] > little * all[m];
        areTaken[m] = sides_.domains[m].isSolid && std::isnan(usual[m]) && counts[body] > 0 &&
                      (mayBeHeated || in[m] > little * all[m]);
    }
    return areTaken;
}

// What is made goes on from cells that stand alike. A heater may also end beside the last cell: where its inner faces
// tell that it makes nothing, or as much as one of the next cells, its outer face is insulated, if the side is around
// it, too. Else that face would have to pass just the difference.
void MadeHeat::goOnToSides(const std::vector<Gain>& gains, std::vector<float>& made,
                           std::span<const char> areApart) const {
    constexpr int steps = 3; // to corners
    const auto insulated = [&](size_t cell) {
        return gains.empty() ? unknown : -gains[cell].net / sides_.cells[cell].volume;
    };
    if (std::none_of(made.begin(), made.begin() + long(sides_.atSides), [](float one) { return std::isnan(one); }))
        return;
    std::vector<char> areHeatedApart = findHeatedApart(made);
    std::ranges::transform(areApart, areHeatedApart, areHeatedApart.begin(), std::bit_or<char>());
    std::vector<float> found(sides_.atSides);
    std::vector<char> areAlike(sides_.atSides);
    for (int step = 0; step < steps; ++step) {
        std::ranges::fill(found, unknown);
        parallelFor(sides_.atSides, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                if (!std::isnan(made[i]))
                    continue;
                const bool isSolid = sides_.domains[sides_.cells[i].mesh].isSolid;
                float sum = 0, count = 0;
                const float all = gains.empty() ? unknown : gains[i].all; // then it's like none
                Alike alike(insulated(i), all / sides_.cells[i].volume);
                for (const auto& [cell, before, ratio] : sides_.tellersOf(i)) {
                    const uint32_t m = sides_.cells[i].mesh;
                    if (std::isnan(made[cell]) || (areHeatedApart[m] && sides_.cells[cell].mesh != m))
                        continue;
                    ++count;
                    sum += std::isnan(made[before]) ? made[cell] : goOn(made[before], made[cell], ratio);
                    alike.compare(made[cell]);
                }
                areAlike[i] = isSolid && !sides_.cells[i].isSplit && alike; // prisms have errors of their own
                if (count > 0)
                    found[i] = sum / count;
            }
        });
        const auto isInsulated = [&](size_t cell) {
            int around = 0;
            for (const SideCells::Link& link : sides_.linksOf(cell))
                if (link.cell < sides_.atSides && link.cell != cell && !std::isnan(found[link.cell]))
                    around += areAlike[link.cell] ? 1 : -1;
            return areAlike[cell] && around >= 0;
        };
        parallelFor(sides_.atSides, 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (!std::isnan(found[i]))
                    made[i] = isInsulated(i) ? insulated(i) : found[i];
        });
    }
    if (gains.empty())
        goOnEvenly(made);
}

// By domain; unknown where the cells that tell it differ by more than a part of it.
std::vector<float> MadeHeat::findMeansOfEven(const std::vector<float>& made, double part) const {
    struct Sums {
        double volume = 0, heat = 0, squares = 0;
    };
    std::vector<Sums> sums(sides_.domains.size());
    for (size_t i = 0; i < sides_.atSides; ++i)
        if (const double one = double(made[i]), volume = double(sides_.cells[i].volume); !std::isnan(one)) {
            Sums& sum = sums[sides_.cells[i].mesh];
            sum.volume += volume;
            sum.heat += one * volume;
            sum.squares += one * one * volume;
        }
    std::vector<float> means;
    for (const Sums& sum : sums) {
        const double mean = sum.heat / sum.volume;
        means.push_back(sum.squares / sum.volume - mean * mean <= part * part * mean * mean ? float(mean) : unknown);
    }
    return means;
}

void MadeHeat::takeEvenInEdges(const std::vector<float>& inEdges, std::vector<float>& made) const {
    constexpr double alike = 0.01;
    std::vector<float> means = findMeansOfEven(inEdges, alike);
    for (size_t i = 0; i < sides_.atSides; ++i)
        if (!std::isnan(made[i]))
            means[sides_.cells[i].mesh] = unknown;
    for (size_t i = 0; i < sides_.atSides; ++i)
        if (const float mean = means[sides_.cells[i].mesh]; mean > 0)
            made[i] = mean;
}

// Thin solids are known by what passes their joints, which may be far from their other cells.
void MadeHeat::goOnEvenly(std::vector<float>& made) const {
    constexpr double alike = 0.1;
    const std::vector<float> means = findMeansOfEven(made, alike);
    for (size_t i = 0; i < sides_.atSides; ++i)
        if (std::isnan(made[i]))
            made[i] = means[sides_.cells[i].mesh];
}

} // namespace yol
