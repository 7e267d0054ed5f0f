/*
 * Checks a colour map through its text form, its lookup by rounded index and its zebra pattern,
 * with a new map in each test.
 */
#include "yol/Utilities/ColourMap.h"

#include <gtest/gtest.h>

using yol::Colour;
using yol::ColourMap;

TEST(ColourMap, ReadsBackAsTheSameNumbers) {
    ColourMap map;
    map.addColour(1, {0.1f, 0.2f, 0.3f, 1});
    map.addColour(1.0f / 3, {1.0f / 7, 0, 1e-7f, 0.5f});
    map.addColour(0, {});
    const std::string text = map.toString();
    EXPECT_EQ(ColourMap::fromString(text), map) << text;

    const float index = map.addCustomColour({1, 0, 0});
    EXPECT_GT(index, 1);
    EXPECT_NE(map.addCustomColour({1, 0, 0}), index);
    EXPECT_EQ(map.toString(), text) << "custom colours are not part of the map";
    EXPECT_EQ(map.getColourAt(index), Colour(1, 0, 0));
    // Past the last point the colour of that point holds, here the one at 1.
    EXPECT_EQ(map.getInterpolatedColourAt(1.5f), Colour(0.1f, 0.2f, 0.3f, 1));
}

TEST(ColourMap, PointsAreFoundAfterRounding) {
    ColourMap map;
    map.addColour(0, {0, 0, 0});
    map.addColour(1, {1, 1, 1});
    // Added out of order; to 5 decimals it is 0.66667, which also deletes it below. Green at 0.25
    // would be 0 if this point were still there.
    map.addColour(2.0f / 3, {1, 0, 0});
    EXPECT_TRUE(map.hasColourAtIndex(ColourMap::fround(2.0f / 3, 5)));
    map.deleteColour(0.66667f);
    EXPECT_EQ(map.getNumColours(), 2);
    EXPECT_FLOAT_EQ(map.getInterpolatedColourAt(0.25f).green, 0.25f);
}

TEST(ColourMap, ZebraAlternatesItsColours) {
    const ColourMap map = ColourMap::makeZebra({1, 0, 0}, {0, 0, 1}, 4, 5);
    // Four stripes give points at 0, 1/3, 2/3 and 1, with five numbers each: index, red, green,
    // blue and alpha.
    EXPECT_EQ(map.toString(), "0,1,0,0,1,0.33333,0,0,1,1,0.66667,1,0,0,1,1,0,0,1,1");
}
