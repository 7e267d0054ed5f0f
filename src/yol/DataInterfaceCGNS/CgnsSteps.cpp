/*
 * Works out the timesteps of a base and which solutions, grids and zones belong to each. Steps
 * come from the iterative data of the base, or else from numbers in the names of solutions. Each
 * zone is then assigned in terms of its own base's steps, by pointers first and by names for what
 * is left, and at last translated to the steps of the case. A solution's isConstant flag carries
 * the state between these stages: while it is set, the solution has no step yet. What finds no
 * place is noted in the omissions.
 */
#include "yol/DataInterfaceCGNS/CgnsSteps.h"

#include "yol/Utilities/FloatFormatUtilities.h"
#include "yol/Utilities/FloatUtilities.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

namespace yol {

namespace {

using Solution = CgnsZone::Solution;
using Steps = std::vector<CgnsStep>;

// What is left of a name, and its numbers, also such as 1e-05.
std::pair<std::string, std::vector<double>> splitNumbers(const std::string& name) {
    // "Flow_0.5s" gives "Flow_s" and 0.5. A sign in front of a number stays in the text, so
    // numbers are never negative. One too large for a double counts as 0, but is still passed
    // over, so the loop goes on.
    std::string rest;
    std::vector<double> numbers;
    const char* const end = name.data() + name.size();
    for (const char* at = name.data(); at != end;)
        if (std::isdigit(static_cast<unsigned char>(*at)))
            at = std::from_chars(at, end, numbers.emplace_back()).ptr;
        else
            rest += *at++;
    return {std::move(rest), std::move(numbers)};
}

// Solutions of the same fields whose names differ only by a number, in the order of that: (number, position in zone).
using Row = std::vector<std::pair<double, size_t>>;

// Considers just solutions without a step, so those that pointers have already assigned don't
// appear again. Each solution must have at least one field, as the first one stands for all in the
// key.
std::vector<Row> findRows(const CgnsZone& zone) {
    std::map<std::string, std::vector<size_t>> byKind;
    for (size_t s = 0; s < zone.solutions.size(); ++s) {
        const Solution& solution = zone.solutions[s];
        if (!solution.isConstant)
            continue;
        byKind[withoutNumbers(solution.node->name) + (solution.isAtCells ? "/cells/" : "/vertices/") +
               solution.fields[0]->name]
            .push_back(s);
    }
    std::vector<Row> rows;
    for (const auto& [kind, positions] : byKind) {
        std::vector<std::string> names;
        for (const size_t s : positions)
            names.push_back(zone.solutions[s].node->name);
        const std::vector<double> numbers = findOwnNumbers(names);
        Row& row = rows.emplace_back();
        for (size_t i = 0; i < positions.size(); ++i)
            row.emplace_back(numbers[i], positions[i]);
        // Equal numbers fall back on the position, which keeps the order of the zone.
        std::ranges::sort(row);
    }
    return rows;
}

// Iteration numbers serve as timestep numbers where they ascend, as they should.
void giveNumbers(Steps& steps) {
    // It is all or nothing: 0, 100, 200 are kept, while 0, 100, 100 become 1, 2, 3. A missing
    // iteration compares as less than any number and a negative one isn't above -1, so both lead
    // to counting from 1 as well.
    bool areNumbers = true;
    int last = -1;
    for (const CgnsStep& step : steps) {
        areNumbers &= step.iteration > last && step.iteration < 1'000'000'000;
        last = step.iteration.value_or(last);
    }
    for (size_t i = 0; i < steps.size(); ++i)
        steps[i].number = areNumbers ? *steps[i].iteration : int(i + 1);
}

// Clearing the flag also takes the solution out of later searches by name. A solution can be given
// to several steps.
void assign(Solution& solution, size_t step) {
    solution.isConstant = false;
    solution.steps.insert(step);
}

// False when the zone has no pointers.
bool followPointers(const CgnsFile& file, size_t steps, CgnsZone& zone) {
    const CgnsNode* iterative = zone.node->labelled("ZoneIterativeData_t");
    if (!iterative)
        return false;
    std::map<std::string, Solution*> byName;
    for (Solution& solution : zone.solutions)
        byName[solution.node->name] = &solution;
    bool hasPointers = false;
    for (const CgnsNode& array : iterative->children) {
        if (!array.name.starts_with("FlowSolution"))
            continue;
        // Set even if none of the names leads to a solution; followNames uses this to recognise
        // pointers that lead nowhere.
        hasPointers = true;
        const std::vector<std::string> names = file.names(&array);
        for (size_t step = 0; step < std::min(names.size(), steps); ++step)
            if (const auto named = byName.find(names[step]); named != byName.end())
                assign(*named->second, step);
    }
    const std::vector<std::string> grids = file.names(iterative->named("GridCoordinatesPointers"));
    // A name without a node leaves a null entry, which keeps the positions equal to the steps.
    for (size_t step = 0; step < std::min(grids.size(), steps); ++step)
        zone.gridOfStep.push_back(zone.node->named(grids[step]));
    // If no pointer leads to a grid, the list is emptied so that the caller goes on to try the
    // names of the grids.
    if (std::ranges::none_of(zone.gridOfStep, [](const CgnsNode* grid) { return grid; }))
        zone.gridOfStep.clear();
    return hasPointers;
}

// Where no pointers lead to the grids of a mesh that moves, these follow each other like solutions. The first may be
// the one with the standard's name, which others have besides, for the mesh as it was before the run.
void followGridNames(const Steps& steps, CgnsZone& zone, CgnsOmissions& omissions) {
    const std::vector<const CgnsNode*> grids = zone.node->all("GridCoordinates_t");
    if (grids.size() < 2)
        return;
    std::vector<const CgnsNode*> numbered;
    std::vector<std::string> names;
    std::set<std::string> kinds;
    for (const CgnsNode* grid : grids)
        if (std::string kind = withoutNumbers(grid->name); kind != grid->name) {
            numbered.push_back(grid);
            names.push_back(grid->name);
            kinds.insert(std::move(kind));
        }
    std::vector<std::pair<double, const CgnsNode*>> row;
    const std::vector<double> numbers = findOwnNumbers(names);
    for (size_t i = 0; i < numbered.size(); ++i)
        row.emplace_back(numbers[i], numbered[i]);
    const CgnsNode* const first = zone.node->named("GridCoordinates");
    // With three steps, Grid1 and Grid2 leave one open, which the unnumbered grid fills. Its -1
    // sorts it before the others, whose numbers are at least 0.
    if (row.size() + 1 == steps.size() && first)
        row.emplace_back(-1, first);
    std::ranges::sort(row);
    // Grids are matched by order alone, so this needs a single kind of name and exactly one grid
    // for each step. Otherwise nothing is assigned, and the grids that aren't shown are reported.
    if (kinds.size() == 1 && row.size() == steps.size() && row.size() > 1) {
        for (const auto& [number, grid] : row)
            zone.gridOfStep.push_back(grid);
        return;
    }
    for (const CgnsNode* grid : grids)
        if (grid != (first ? first : grids[0])) // that is shown
            omissions["meshes of no known timestep"].insert(zone.name + " " + grid->name);
}

void followNames(const Steps& steps, bool hasPointers, CgnsZone& zone, CgnsOmissions& omissions) {
    // Pointers that assigned nothing suggest that the solutions do belong to steps, so a single
    // one isn't taken as constant below.
    const bool arePointersWrong = hasPointers && std::ranges::all_of(zone.solutions, &Solution::isConstant);
    // Needs at least one step, which the caller ensures.
    const bool hasIterations = steps[0].iteration.has_value();
    for (const Row& row : findRows(zone)) {
        if (row.size() == 1 && (!arePointersWrong || steps.size() == 1))
            continue; // values that don't change
        for (size_t i = 0; i < row.size(); ++i) {
            const auto [number, position] = row[i];
            Solution& solution = zone.solutions[position];
            // Cleared before the search, so that a solution without a matching step isn't mistaken
            // for one that holds at all times.
            solution.isConstant = false;
            const auto step = std::ranges::find_if(
                steps, [&](const CgnsStep& s) { return (hasIterations ? s.iteration : s.number) == number; });
            // A row as long as the steps is matched by order, whatever its numbers are. Otherwise
            // the numbers decide: with the iterations 100, 200 and 300, Flow100 and Flow300 go to
            // the first and the third step.
            if (row.size() == steps.size())
                assign(solution, i);
            else if (step != steps.end())
                assign(solution, size_t(step - steps.begin()));
            else if (row.size() == 1) // what a run leaves behind is its last state
                assign(solution, steps.size() - 1);
            else
                omissions["solutions of no known timestep"].insert(solution.node->name);
        }
    }
}

double findRounding(const Steps& steps) {
    std::vector<double> times;
    for (const CgnsStep& step : steps)
        if (step.time)
            times.push_back(*step.time);
    return FloatUtilities::findRoundingOfTimes(times);
}

// Tells whether steps of two bases are the same.
class SameStep {
  public:
    // Takes the smaller tolerance of the two, so that steps which either base tells apart stay
    // apart.
    SameStep(const Steps& ofBase, const Steps& ofCase)
        : rounding_(std::min(findRounding(ofBase), findRounding(ofCase))) {}

    bool operator()(const CgnsStep& a, const CgnsStep& b) const {
        if (a.time && b.time && std::abs(*a.time - *b.time) > rounding_)
            return false;
        // Iterations decide if both have them, even when the times agree: equal times with
        // iterations 10 and 20 are different steps. Without them agreeing times are enough, and
        // step numbers are the last resort.
        return a.iteration && b.iteration ? a.iteration == b.iteration : (a.time && b.time) || a.number == b.number;
    }

  private:
    double rounding_;
};

// From the steps of a further base to those of the case.
void translate(const Steps& ofBase, const Steps& ofCase, CgnsZone& zone, CgnsOmissions& omissions) {
    const SameStep isSame(ofBase, ofCase);
    // With equal steps in equal order the positions are already those of the case.
    if (std::ranges::equal(ofBase, ofCase, isSame))
        return;
    // Stays empty for a mesh without grids by step; otherwise steps of the case that match none of
    // this base keep a null grid.
    std::vector<const CgnsNode*> grids(zone.gridOfStep.empty() ? 0 : ofCase.size());
    for (size_t own = 0; own < zone.gridOfStep.size(); ++own)
        for (size_t step = 0; step < ofCase.size(); ++step)
            if (isSame(ofBase[own], ofCase[step]))
                grids[step] = zone.gridOfStep[own];
    zone.gridOfStep = std::move(grids);
    for (Solution& solution : zone.solutions) {
        // Takes the old positions out first, because the new ones go into the same set and mean
        // steps of the case. One step of the base may match several of them or none.
        for (const size_t own : std::exchange(solution.steps, {})) {
            solution.isConstant |= ofBase[own].iteration.value_or(0) < 0; // written before the run
            for (size_t step = 0; step < ofCase.size(); ++step)
                if (isSame(ofBase[own], ofCase[step]))
                    solution.steps.insert(step);
        }
        if (!solution.isConstant && solution.steps.empty())
            omissions["solutions of no known timestep"].insert(solution.node->name);
    }
}

void findStepsOfZone(const Steps& ofBase, const Steps& ofCase, CgnsZone& zone) {
    const SameStep isSame(ofBase, ofCase);
    // Without zone pointers the set stays empty, which noteGaps reads as a zone present at all
    // steps.
    for (const CgnsStep& own : ofBase)
        for (size_t step = 0; step < ofCase.size() && own.zones.contains(zone.node->name); ++step)
            if (isSame(own, ofCase[step]))
                zone.steps.insert(step);
}

void noteGaps(const Steps& steps, const CgnsZone& zone, CgnsOmissions& omissions) {
    constexpr const char* bothPlaces =
        "solutions at vertices apart from those in cells with the same variables (colours, "
        "planes and lines show the former, averages over boundaries and domains the latter)";
    // Tells whether a variable at vertices also exists in cells, in whichever solution of the
    // zone.
    const auto isInCells = [&](const CgnsNode* field) {
        return std::ranges::any_of(zone.solutions,
                                   [&](const Solution& other) { return other.isAtCells && other.field(field->name); });
    };
    std::set<size_t> covered;
    bool changes = false;
    for (const Solution& solution : zone.solutions) {
        covered.insert(solution.steps.begin(), solution.steps.end());
        changes |= !solution.isConstant;
        // If the search for the first variable at this location ends at another solution, this one
        // is hidden behind it.
        if (solution.isConstant &&
            zone.findSolution(solution.fields[0]->name, solution.isAtCells, SIZE_MAX) != &solution)
            omissions["further solutions with the same variables"].insert(solution.node->name);
        if (solution.isConstant && !solution.isAtCells && std::ranges::any_of(solution.fields, isInCells))
            omissions[bothPlaces].insert(solution.node->name);
    }
    // A zone whose solutions are all constant has no gaps, and steps at which the zone doesn't
    // exist aren't counted as such.
    for (size_t step = 0; step < steps.size() && changes; ++step)
        if (!covered.contains(step) && (zone.steps.empty() || zone.steps.contains(step)))
            omissions["timesteps for which a zone has no solution"].insert(std::to_string(steps[step].number));
}

// The "0.1" of a file in single precision is that of another one in double precision.
std::vector<double> readTimes(const CgnsFile& file, const CgnsNode* node) {
    std::vector<double> times = file.read<double>(node);
    for (double& time : times)
        if (node->type == "R4")
            time = FloatFormatUtilities::toDecimal(float(time));
    return times;
}

} // namespace

std::string withoutNumbers(const std::string& name) {
    return splitNumbers(name).first;
}

std::vector<double> findOwnNumbers(const std::vector<std::string>& names) {
    std::vector<std::vector<double>> all;
    for (const std::string& name : names)
        all.push_back(splitNumbers(name).second);
    // The smallest count among names with numbers keeps numbers[place] within range for each of
    // them.
    size_t count = 0; // in each name that has any: the first of a row may have none
    for (const std::vector<double>& numbers : all)
        if (!numbers.empty())
            count = count == 0 ? numbers.size() : std::min(count, numbers.size());
    const auto pick = [&](size_t place) {
        std::vector<double> picked;
        for (const std::vector<double>& numbers : all)
            picked.push_back(numbers.empty() ? -1 : numbers[place]);
        return picked;
    };
    // Takes the first place at which all names differ: for Run2_10 and Run2_20 the first gives 2
    // and 2, the second 10 and 20. Two names without numbers both give -1, so then no place
    // qualifies and the first one is used, with repeats. The result has one entry for each name,
    // in their order, as callers rely on.
    for (size_t place = 0; place < count; ++place)
        if (const std::vector<double> own = pick(place); std::set(own.begin(), own.end()).size() == own.size())
            return own;
    return count > 0 ? pick(0) : std::vector<double>(names.size(), -1);
}

Steps readCgnsSteps(const CgnsFile& file, const CgnsZone& zone) {
    Steps steps;
    if (const CgnsNode* iterative = zone.base->labelled("BaseIterativeData_t")) {
        const std::vector<double> times = readTimes(file, iterative->named("TimeValues"));
        const std::vector<int> iterations = file.read<int>(iterative->named("IterationValues"));
        // The arrays may differ in length; steps beyond the shorter one lack that value.
        steps.resize(std::max(times.size(), iterations.size()));
        for (size_t i = 0; i < times.size(); ++i)
            steps[i].time = times[i];
        for (size_t i = 0; i < iterations.size(); ++i)
            steps[i].iteration = iterations[i];
        const std::vector<std::string> zones = file.names(iterative->named("ZonePointers")); // equally many a step
        // With 6 pointers and 3 steps, pointers 0 and 1 go to the first step, 2 and 3 to the
        // second. Of a path just the last part is kept; a name without a slash stays whole, as
        // npos + 1 is 0.
        for (size_t i = 0; i < zones.size() && !steps.empty(); ++i)
            steps[i * steps.size() / zones.size()].zones.insert(zones[i].substr(zones[i].rfind('/') + 1));
    }
    // Without iterative data the first row of more than one solution gives the steps. The cap
    // keeps the conversion to int in range. Fractions are cut, so 0.1 and 0.2 both become 0, and
    // giveNumbers then counts from 1.
    for (const Row& row : steps.empty() ? findRows(zone) : std::vector<Row>())
        if (row.size() > 1 && steps.empty())
            for (const auto& [number, position] : row)
                steps.push_back({.iteration = int(std::min(number, 1e9))});
    giveNumbers(steps);
    return steps;
}

void assignToSteps(const CgnsFile& file, const Steps& ofBase, const Steps& ofCase, CgnsZone& zone,
                   CgnsOmissions& omissions) {
    // The order matters: pointers take precedence over names, and both store positions among the
    // steps of this base, which translate replaces by those of the case. Gaps can be judged only
    // after that. Without steps in the base, solutions stay constant.
    const bool hasPointers = !ofBase.empty() && followPointers(file, ofBase.size(), zone);
    if (zone.gridOfStep.empty())
        followGridNames(ofBase, zone, omissions);
    if (!ofBase.empty()) {
        followNames(ofBase, hasPointers, zone, omissions);
        translate(ofBase, ofCase, zone, omissions);
        findStepsOfZone(ofBase, ofCase, zone);
    }
    noteGaps(ofCase, zone, omissions);
}

} // namespace yol
