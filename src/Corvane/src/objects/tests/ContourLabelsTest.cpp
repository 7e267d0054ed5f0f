/*
 * Builds contour lines by hand as vertices, segments and a level for each segment, and passes them
 * to placeContourLabels as one part per domain. The first test wants a label for every level with
 * room between labels, also across parts. The second wants a line that is split among domains to
 * be labelled as one.
 */
#include "Corvane/src/objects/ContourLabels.h"

#include "yol/Geometry/Geometry.h"

#include <gtest/gtest.h>

#include <set>

namespace yol {

// Parallel lines so close that numbers in their middles would lie on one another, half of them in another domain.
TEST(ContourLabels, EveryLevelGetsANumberOfItsOwn) {
    // Neighbouring lines are 1 / 20 = 0.05 apart, less than the 0.08 asked between labels, so
    // labels have to shift along their lines.
    constexpr int levels = 20, corners = 50;
    Geometry lines[2];
    std::vector<int> levelOfSegment[2];
    for (int level = 0; level < levels; ++level) {
        Geometry& domain = lines[level % 2];
        for (int i = 0; i <= corners; ++i) {
            const int vertex = static_cast<int>(domain.getVertices().size());
            domain.getVertices().push_back(Triplet(i * 1. / corners, level * 1. / levels, 0));
            // The first point of a level has no segment, or it would be joined to the level before
            // it in the same domain.
            if (i == 0)
                continue;
            domain.getLines().push_back(vertex - 1);
            domain.getLines().push_back(vertex);
            levelOfSegment[level % 2].push_back(level);
        }
    }
    const auto labels = placeContourLabels({{&lines[0], &levelOfSegment[0]}, {&lines[1], &levelOfSegment[1]}}, 0.03f);
    std::set<int> numbered;
    for (const ContourLabel& label : labels) {
        numbered.insert(label.level);
        EXPECT_EQ(label.part, static_cast<size_t>(label.level % 2));
        for (const ContourLabel& other : labels) {
            EXPECT_TRUE(&other == &label || (other.place - label.place).length() > 0.08)
                << label.level << " and " << other.level;
        }
    }
    EXPECT_EQ(numbered.size(), size_t{levels});
}

// However many domains a line runs through, it has as many numbers as in one.
TEST(ContourLabels, ALineGoesOnInTheNextDomain) {
    constexpr int domains = 4;
    Geometry lines[domains];
    const std::vector<int> levelOfSegment(1);
    std::vector<ContourLines> parts;
    for (int i = 0; i < domains; ++i) {
        // Odd domains run backwards, and the ends that meet differ by about 1e-6, so neither
        // direction nor exact equality can join the pieces.
        for (const int end : {i % 2, 1 - i % 2}) {
            lines[i].getLines().push_back(lines[i].getNumVertices());
            lines[i].getVertices().push_back(Triplet(i + end + 1e-6 * i, 0, 0));
        }
        parts.push_back({&lines[i], &levelOfSegment});
    }
    EXPECT_EQ(placeContourLabels(parts, 0.02f).size(), 1u);
}

} // namespace yol
