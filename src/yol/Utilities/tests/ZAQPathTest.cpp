/*
 * Checks object paths made of types and names: reading them from text, changing their components,
 * comparing them and writing them as nested blocks. The full path is the common form in which
 * results are compared, whatever the input looked like.
 */
#include "yol/Utilities/ZAQPath.h"

#include "yol/Utilities/StringUtilities.h"

#include <gtest/gtest.h>

using yol::ZAQPath;

TEST(ZAQPath, ReadsWhatUsersAndFilesWrite) {
    struct Case {
        std::string text, full, parent, type, name;
        int size;
        bool singleton;
    };
    // The leading slash may be missing. A component whose name equals its type is a singleton and
    // is written without a colon. The first colon ends the type, so "at 10:30" stays whole.
    for (const Case& c : std::vector<Case>{
             {"", "", "", "", "", 0, false},
             {"/", "", "", "", "", 0, false},
             {"/DATA READER", "/DATA READER", "", "DATA READER", "DATA READER", 1, true},
             {"DATA READER:DATA READER", "/DATA READER", "", "DATA READER", "DATA READER", 1, true},
             {"/DATA READER/CASE: a.b 1", "/DATA READER/CASE:a.b 1", "/DATA READER", "CASE", "a.b 1", 2, false},
             {"CHART:x/SERIES:at 10:30", "/CHART:x/SERIES:at 10:30", "/CHART:x", "SERIES", "at 10:30", 2, false}}) {
        const ZAQPath path(c.text);
        EXPECT_EQ(path.getFullPath(), c.full);
        EXPECT_EQ(path.getParentPath(), c.parent);
        EXPECT_EQ(path.getLastType(), c.type);
        EXPECT_EQ(path.getLastName(), c.name);
        EXPECT_EQ(path.size(), c.size);
        EXPECT_EQ(path.isSingleton(), c.singleton) << c.text;
        EXPECT_EQ(path.empty(), c.size == 0);
    }
}

TEST(ZAQPath, ComponentsAreChangedInPlace) {
    ZAQPath path("/DATA READER/CASE:a/DOMAIN:Rotor");
    EXPECT_EQ(path.getName(1), "a");
    EXPECT_EQ(path.getType(0), "DATA READER");
    // An index past the end gives an empty name.
    EXPECT_EQ(path.getName(3), "");
    path.setName(1, "b");
    // Without an index the last component is meant.
    path.setType("BOUNDARY");
    path.push_back("PART", "PART");
    EXPECT_EQ(path.getFullPath(), "/DATA READER/CASE:b/BOUNDARY:Rotor/PART");
    path.pop_back();
    EXPECT_TRUE(ZAQPath::isParent(path, ZAQPath("/DATA READER/CASE:b")));
    // A common start of the text isn't enough; the parent must end at a component.
    EXPECT_FALSE(ZAQPath::isParent(ZAQPath("/CASE:bc"), ZAQPath("/CASE:b")));
    // As plain text "/A B" would come first, since a blank sorts before a slash.
    EXPECT_LT(ZAQPath("/A/B"), ZAQPath("/A B")) << "children follow their parent";
}

TEST(ZAQPath, OpeningLinesReadBackAsTheObject) {
    std::string open;
    std::string close;
    // The 2 is the indentation of the first level; deeper ones add 2 more, and the END lines close
    // them in reverse.
    ZAQPath("/DATA READER/CASE:a/DOMAIN:Rotor 1").makeZAQPathAndEnd(open, close, 2);
    EXPECT_EQ(open, "  DATA READER:\n    CASE:a\n      DOMAIN:Rotor 1\n");
    EXPECT_EQ(close, "      END\n    END\n  END\n");
    ZAQPath read;
    // The last line break leaves an empty item at the end of the list, and pushing that must not
    // add a component.
    for (const std::string& line : yol::StringUtilities::stringToVector(open, '\n'))
        read.push_back(line);
    EXPECT_EQ(read.getFullPath(), "/DATA READER/CASE:a/DOMAIN:Rotor 1");
}
