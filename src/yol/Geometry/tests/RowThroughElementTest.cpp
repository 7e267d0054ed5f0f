/*
 * Checks how values within a cell, or at its side, are told from the means of the cells in its
 * row. The first two tests fill a RowThroughElement by hand and add what findChange() returns to
 * the cell's own value; the last one does the same with goOnInRow() at the end of a row. Smooth
 * courses must be continued closely, while jumps must not lead to values beyond those around them.
 * Vectors carry the tested value in their first component only.
 */
#include "yol/Geometry/RowThroughElement.h"

#include "yol/Geometry/goOnInRow.h"

#include <gtest/gtest.h>

using namespace yol;

// Cells of length 1, the own one in the middle of the row; "none" ends it.
TEST(RowsThroughElements, TellValuesWithinTheElement) {
    // Lies outside the values of the table, so comparing for equality is enough to find the end of
    // a row.
    constexpr double none = -1000;
    using End = RowThroughElement::End;
    // A plain pressure has no bounds and may turn negative, while density and fraction have limits
    // that a continued slope must respect.
    const QuantityKind flow{.isFlow = true}, pressure, density{.isEverywhere = true, .lowest = 0},
        fraction{.lowest = 0, .highest = 1};
    // Values are means over cells, not values at their middles. The mean of x² over a cell of
    // length 1 is 1/12 more than at its middle, hence 4 - 1/12 for the square. In "shock in the
    // cell", 140 is a fifth of 300 and four fifths of 100, so the right side already has 100.
    // Before an outlet, 10 falling by 20 per cell reaches 0 half a cell on, and 7 reaches -3; a
    // fraction of 0.09 would fall below 0 and stops there.
    const struct {
        const char* name;
        std::array<double, 9> values;
        QuantityKind kind;
        // Counted from the middle of the own cell, so -0.5 and 0.5 are its sides.
        float place;
        double expected;
        End end = End::Wall;
    } cases[] = {
        {"even change", {0, 1, 2, 3, 4, 5, 6, 7, 8}, pressure, 0.3f, 4.3},
        {"even change at the other side", {0, 1, 2, 3, 4, 5, 6, 7, 8}, pressure, -0.5f, 3.5},
        {"even change, up to a wall", {0, 1, 2, 3, 4, none, none, none, none}, pressure, 0.5f, 4.5},
        {"even change, up to a joint", {0, 1, 2, 3, 4, none, none, none, none}, pressure, 0.5f, 4.5, End::Joint},
        {"second cell of a heater", {0, 0, 0, 1, 2, 3, 4, 5, 6}, pressure, 0.5f, 2.5},
        {"means of a square", {36, 25, 16, 9, 4, 1, 0, 1, 4}, pressure, 0, 4 - 1. / 12},
        {"beside the crest of a jet", {0.12, 0.34, 0.68, 0.96, 0.96, 0.68, 0.34, 0.12, 0.03}, pressure, 0.5f, 0.84},
        {"beside a heater's crest", {0, 1, 2, 3, 4, 4, 3, 2, 1}, pressure, 0.5f, 4.5},
        {"mouth of a branch", {8, 8, 8, 8, 8, 6, 3, 1, 0}, flow, 0.5f, 8},
        {"below the mouth", {8, 8, 8, 8, 6, 3, 1, 0, 0}, flow, -0.5f, 8},
        {"tank above a drain pipe", {18, 23, 33, 55, 124, 171, 163, 161, 160}, flow, 0.5f, 177},
        {"shock", {500, 500, 500, 500, 500, 200, 200, 200, 200}, flow, 0, 500},
        {"shock, right beside it", {500, 500, 500, 500, 500, 200, 200, 200, 200}, flow, 0.5f, 500},
        {"shock in the cell", {300, 300, 300, 300, 140, 100, 100, 100, 100}, pressure, 0.5f, 100},
        {"layer of two cells", {300, 300, 300, 400, 400, 300, 300, 300, 300}, density, -0.5f, 400},
        {"layer of one cell", {0, 0, 0, 0, 1, 0, 0, 0, 0}, fraction, 0.45f, 1},
        {"layer on a floor", {0, 0, 0, 0, 1, none, none, none, none}, fraction, 0.5f, 1},
        {"pressure counted from an outlet",
         {90, 70, 50, 30, 10, none, none, none, none},
         pressure,
         0.5f,
         0,
         End::Opening},
        {"shock near an outlet", {300, 300, 300, 300, 160, none, none, none, none}, pressure, 0.5f, 160, End::Opening},
        {"suction at an outlet", {87, 67, 47, 27, 7, none, none, none, none}, pressure, 0.5f, -3, End::Opening},
        {"water that comes", {1000, 1000, 1000, 500, 1, none, none, none, none}, density, 0.5f, 1, End::Opening},
        {"used up at an outlet", {0.9, 0.7, 0.5, 0.3, 0.09, none, none, none, none}, fraction, 0.5f, 0, End::Opening},
        {"all of it at an outlet", {0.1, 0.3, 0.5, 0.7, 0.91, none, none, none, none}, fraction, 0.5f, 1, End::Opening},
    };
    for (const auto& [name, values, kind, place, expected, end] : cases) {
        // Shifts the nine values so that the fifth, the own one, lands in the middle of the row
        // even if the row reaches farther than four cells.
        constexpr size_t reach = 4, before = RowThroughElement::reach - reach;
        RowThroughElement row;
        // An element's number is its index in the values, which lets the lambda below look it up.
        for (size_t i = 0; i < values.size(); ++i) {
            row.elements[before + i] = values[i] == none ? RowThroughElement::none : int(i);
            row.middles[before + i] = float(i) - float(reach);
        }
        row.sides = {-0.5f, 0.5f};
        row.ends = {end, end};
        row.place = place;
        const double own = values[reach];
        const TripletD change = row.findChange(TripletD(own, 0, 0), kind,
                                               [&](int element) { return TripletD(values[size_t(element)], 0, 0); });
        // The tolerance is a share of the own value, so a case with 0 in the middle would have to
        // match exactly. For the fraction of 0.09 it is 0.0063, tight enough to notice a result of
        // -0.01.
        EXPECT_NEAR(own + change[0], expected, 0.07 * std::abs(own)) << name;
    }
}

// A row gets narrow like a funnel: between walls, and in a flow that leaves it through its long sides.
TEST(RowsThroughElements, TellFlowsWhereTheyGetNarrow) {
    // The width of the row at a place counted from the own cell's middle. It falls by a quarter
    // per cell.
    const auto widthAt = [](double place) { return 2 - 0.25 * place; };
    for (const bool isBetweenWalls : {true, false}) {
        RowThroughElement row;
        row.direction = Triplet(1, 0, 0);
        row.sides = {-0.5f, 0.5f};
        row.place = 0.4f;
        std::array<double, 2 * RowThroughElement::reach + 1> speeds;
        // Between walls, the same flow of 1 passes each cell, whose cross-section is the square of
        // its width. The mean of that square over a cell is (before² + before * behind + behind²)
        // / 3, and the speed is its reciprocal. If the flow can leave sideways, the speed stays at
        // 1.
        for (size_t i = 0; i < speeds.size(); ++i) {
            const double middle = double(i) - double(RowThroughElement::reach), before = widthAt(middle - 0.5),
                         behind = widthAt(middle + 0.5);
            row.elements[i] = int(i);
            row.middles[i] = float(middle);
            // Widths belong to the sides between cells, so there is one more of them than
            // elements. Neighbours write the same value to their common side.
            row.widths[i] = float(before);
            row.widths[i + 1] = float(behind);
            speeds[i] = isBetweenWalls ? 3 / (before * before + before * behind + behind * behind) : 1;
        }
        const double own = speeds[RowThroughElement::reach];
        const TripletD change = row.findChange(TripletD(own, 0, 0), {.isFlow = true},
                                               [&](int element) { return TripletD(speeds[size_t(element)], 0, 0); });
        // Between walls the own mean is about 0.250, and at 0.4 the width of 1.9 gives 1 / 3.61,
        // about 0.277. In the other case, getting narrow alone must not speed up the flow.
        EXPECT_NEAR(own + change[0], isBetweenWalls ? std::pow(widthAt(0.4), -2) : 1, 1e-6);
    }
}

// Cells of length 1 up to an opening.
TEST(RowsThroughElements, GoOnWhereTheirLastCellsBelongToOneCourse) {
    // The mean over a cell of length 1, from samples in the middle of 100 equal parts. Rows hold
    // means, so feeding in values at the middles would test something else.
    const auto meanOf = [](double (*value)(double), double middle) {
        constexpr int parts = 100;
        double sum = 0;
        for (int i = 0; i < parts; ++i)
            sum += value(middle + (i + 0.5) / parts - 0.5) / parts;
        return sum;
    };
    const struct {
        const char* name;
        double (*value)(double); // behind the opening, which lies at 0; they change by about 1
        // Whether the course is smooth enough up to the opening that its value there has to be
        // met. Otherwise the result just has to keep to the range from 0 to 1 of these courses.
        bool goesOn;
    } courses[] = {
        {"line", [](double x) { return 0.3 * x; }, true},
        {"crest before an outlet", [](double x) { return -0.1 * (x + 2.5) * (x + 2.5); }, true},
        {"wave", [](double x) { return std::sin(0.5 * x + 1); }, true},
        {"decay", [](double x) { return std::exp(-0.6 * (x + 4)); }, true},
        {"growth", [](double x) { return std::exp(0.6 * x); }, true},
        {"front that has ended before", [](double x) { return std::clamp(-0.4 * x - 0.6, 0., 1.); }, true},
        {"shock", [](double x) { return x < -0.7 ? 1. : 0.; }, false},
        {"shock over two cells", [](double x) { return std::clamp(-x / 2, 0., 1.); }, false},
        {"shock that has gone", [](double x) { return std::clamp(1.2 + x, 0., 1.); }, false},
        {"bubble", [](double x) { return std::abs(x + 1.9) < 1 ? 0. : 1.; }, false},
        {"end of a bubble", [](double x) { return std::abs(x + 3) < 2 ? 0. : 1.; }, false},
    };
    for (const auto& [name, value, goesOn] : courses)
        for (const QuantityKind& kind : {QuantityKind(), QuantityKind{.isFlow = true}}) {
            // Cell 0 is the last one before the opening, with its middle at -0.5, and higher
            // numbers lie farther back.
            const auto inCell = [&](size_t i) { return TripletD(meanOf(value, -0.5 - double(i)), 0, 0); };
            RowChanges changes;
            // Half the difference between neighbours is the change over half a cell, towards the
            // opening. For the line, the means -0.15 and -0.45 give 0.15, which leads from the
            // last mean to 0 at the opening.
            for (size_t i = 0; i < changes.size(); ++i)
                changes[i] = (inCell(i) - inCell(i + 1)) * 0.5;
            const double atEnd = inCell(0)[0] + goOnInRow(inCell(0), changes, kind)[0];
            // Going straight on would fail for the shock: its last means are 0.3 and 1, so the
            // change of -0.35 would end at -0.05, below the 0.02 allowed.
            if (goesOn)
                EXPECT_NEAR(atEnd, value(0), 0.03) << name;
            else
                EXPECT_NEAR(atEnd, std::clamp(atEnd, 0., 1.), 0.02) << name;
        }
}
