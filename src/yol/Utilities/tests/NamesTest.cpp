/*
 * Checks that names and number formats survive being built and read again, and how names are made
 * legal or unique. Viewer names and format strings go through a builder and then its parser, while
 * the tests of new names compare with fixed texts. Inputs that can't be read must be refused by
 * the return value.
 */
#include "yol/Utilities/FloatFormatUtilities.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/NameValidatorIF.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ViewerName.h"

#include <gtest/gtest.h>

using namespace yol;

TEST(ViewerName, IsReadBack) {
    for (const bool tagged : {false, true})
        for (const char* domain : {"", "/DATA READER/CASE:a/DOMAIN:Fluid 1"})
            for (const char* path : {"/PLANE:Plane 1", "/DATA READER/CASE:a/BOUNDARY:In"}) {
                const std::string name = ViewerName::buildViewerName(domain, path, "Cartesian", 12, tagged);
                // The sub name starts as "x", so the check for an empty one shows that the parser
                // clears what it doesn't find.
                std::string readDomain, sub = "x", object, frame;
                int instance = 0;
                ASSERT_TRUE(ViewerName::parseViewerName(name, readDomain, sub, object, instance, frame)) << name;
                EXPECT_EQ(readDomain, domain);
                EXPECT_EQ(sub, "");
                EXPECT_EQ(object, path);
                EXPECT_EQ(instance, 12);
                EXPECT_EQ(frame, "Cartesian");
                EXPECT_EQ(ViewerName::hasBBoxTag(name), tagged);
            }
    std::string domain, sub, object, frame;
    int instance = 0;
    // A number behind the domain's name is split off: "/D:a:3" has the sub name "3".
    EXPECT_TRUE(ViewerName::parseViewerName("/D:a:3/P:b:Cartesian:0", domain, sub, object, instance, frame));
    EXPECT_EQ(sub, "3");
    // Refused are names without a path, one whose instance "x" is no number and one with too few
    // parts.
    for (const char* name : {"", ":", "::", "Logo", "VorynLogo:1", "/D:a:/P:b:Cartesian:x", "/D:a/P:b:0"})
        EXPECT_FALSE(ViewerName::parseViewerName(name, domain, sub, object, instance, frame)) << name;
}

TEST(NameParseUtilities, CopiesGetTheNextFreeName) {
    // Valid means free here: a name is refused if the set holds it.
    struct Taken : NameValidatorIF {
        std::set<std::string> names;
        bool isValidName(const ZAQPath& path) const override { return !names.contains(path.getFullPath()); }
    } taken;
    taken.names = {"/PLANE:Plane 9", "/PLANE:Plane 10", "/PLANE:Inlet"};
    // Counting goes on from the number in the name: 9 and 10 are taken, so 11 follows. A name
    // without a number gets 1.
    EXPECT_EQ(NameParseUtilities::createRelatedObjectName("/PLANE:Plane 9", taken).getLastName(), "Plane 11");
    EXPECT_EQ(NameParseUtilities::createRelatedObjectName("/PLANE:Inlet", taken).getLastName(), "Inlet 1");
}

TEST(FloatFormatUtilities, FormatsAreReadBack) {
    using Format = FloatFormatUtilities;
    for (const auto type : {Format::fixed, Format::scientific}) {
        const std::string format = Format::getFormatStringFromPrecisionAndType(3, type);
        int precision = 0;
        Format::FormatType read{};
        EXPECT_TRUE(Format::getPrecisionAndTypeFromFormat(format, precision, read));
        EXPECT_EQ(precision, 3);
        EXPECT_EQ(read, type);
        // Both texts are 10 characters wide. 1234.5 lies exactly between 1.234e+03 and 1.235e+03,
        // and the tie goes to the even digit.
        EXPECT_EQ(StringUtilities::toString(1234.5, format), type == Format::fixed ? "  1234.500" : " 1.234e+03");
    }
    int precision = 7;
    Format::FormatType type = Format::fixed;
    for (const char* format : {"", "%s", "%12g", "%10.e3", "%10."})
        EXPECT_FALSE(Format::getPrecisionAndTypeFromFormat(format, precision, type)) << format;
    // A refused format leaves the caller's precision as it was.
    EXPECT_EQ(precision, 7);
}

TEST(NameParseUtilities, NamesOfOldFilesBecomeUtf8) {
    // Text that is no valid UTF-8 is read as Windows-1252: byte fc is ü and 80 is €. A lone c3 is
    // an unfinished UTF-8 sequence and so becomes Ã. Valid UTF-8 stays, though the comma is
    // dropped.
    for (const auto& [inFile, name] : {std::pair("K\xfchler", "Kühler"),
                                       {"Kühler, außen", "Kühler außen"},
                                       {"5 \x80 \x96 10 \xb5m", "5 € – 10 µm"},
                                       {"\xc3", "Ã"},
                                       {"日本 🙂", "日本 🙂"}})
        EXPECT_EQ(NameParseUtilities::makeLegalName(inFile), name);
}
