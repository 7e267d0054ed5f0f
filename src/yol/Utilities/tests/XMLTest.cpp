/*
 * Checks how XML files are read: whole, or first as a tree whose long texts are fetched later, and
 * how Base64 data becomes numbers. The file tests write test.xml into a folder of the fixture,
 * read it and look elements up by paths of names and attributes. For later fetching the order is
 * to build the tree, flag a path and then retrieve, with the file unchanged in between.
 */
#include "testing/TestFolder.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/EncodingUtilities.h"
#include "yol/Utilities/XMLDocument.h"
#include "yol/Utilities/XMLSAXDocument.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

using namespace yol;
using Path = XMLElement::Path;

namespace {

struct XMLTest : testing::Test {
    // Declared before the file name, which is made from it.
    const TestFolder folder;
    std::string file = folder.file("test.xml");
    void write(const std::string& text) const { std::ofstream(file) << text; }
};

} // namespace

TEST_F(XMLTest, ElementsAreFoundByTheirPaths) {
    const std::string text = "a < b & \"c\"\n\xc3\xa4";
    // The line break in the attribute is written as &#10; in the file, since an XML parser turns a
    // plain one into a blank.
    const XMLElement load("Load", {{"detail", "1"}, {"time", "0 & \"1\"\n"}});
    write("<Loads version='12.0'><Load detail='1' time='0 &amp; &quot;1&quot;&#10;'>"
          "<Data type='real'>a &lt; b &amp; \"c\"\n\xc3\xa4</Data><Data type='real'>second</Data></Load></Loads>");

    XMLDocument in;
    in.setFile(file);
    // Attributes in a path must match: 11.0 isn't 12.0, so nothing is found. Without attributes
    // the name is enough, and the first of several matches counts.
    EXPECT_EQ(in.getElement({XMLElement("Loads", {{"version", "11.0"}}), load, "Data"}), "");
    EXPECT_EQ(in.getElement({"Loads", load, "Data"}), text);
    EXPECT_EQ(in.getElement({"Loads", "Missing"}), "");
    EXPECT_EQ(XMLSAXDocument(file).buildFileData(true)->getElement({"Loads", load})->getNumberOfChildren(), 2);
}

TEST_F(XMLTest, TextsFetchedLaterEqualThoseOfAFullRead) {
    std::string tracks = "<Tracks>\n";
    // The texts grow from 0 to 2999 characters, about 4.5 MB together, so they start and end at
    // many different offsets. The blank at the end must be kept.
    for (int i = 0; i < 3000; ++i)
        tracks += "<Section id=\"" + std::to_string(i) + "\">\n <Data item=\"1\">" + std::string(size_t(i), 'x') +
                  " </Data>\n <Data item=\"2\">n</Data></Section>";
    write(tracks + "</Tracks>");
    const XMLSAXDocument document(file);
    const auto full = document.buildFileData(true);
    const auto tree = document.buildFileData(false);
    // The star matches any id, so one path flags an element in each section.
    const Path path{"Tracks", XMLElement("Section", {{"id", "*"}}), XMLElement("Data", {{"item", "1"}})};
    ASSERT_TRUE(tree->flagForRetrieval(path));
    document.retrieveData(*tree);
    // Nothing is left to flag once the texts are there.
    EXPECT_FALSE(tree->flagForRetrieval(path));
    ASSERT_EQ(tree->getNumberOfChildren(), 3000);
    for (int i = 0; i < 3000; ++i) {
        const XMLElement& section = tree->childrenBegin()[i];
        EXPECT_EQ(section.childrenBegin()[0].elementData(), full->childrenBegin()[i].childrenBegin()[0].elementData());
        // The second item wasn't flagged and stays without its text.
        EXPECT_FALSE(section.childrenBegin()[1].hasData());
    }

    // The file no longer fits the tree, which must be an error rather than wrong texts.
    write("<Tracks><Other/></Tracks>");
    tree->flagForRetrieval({"Tracks"});
    EXPECT_THROW(document.retrieveData(*tree), data::error);
}

TEST_F(XMLTest, BadFilesGiveErrorsThatNameThem) {
    const auto errorOf = [&](const std::string& path) -> std::string {
        try {
            XMLDocument().setFile(path);
        } catch (const Error& error) {
            return error.getMessage();
        }
        return "no error";
    };
    EXPECT_EQ(errorOf("/no/such.xml"), "Cannot read the file '/no/such.xml': No such file or directory.");
    write("<a>\n<b></a>");
    EXPECT_EQ(errorOf(file), "The file '" + file + "' is no valid XML: mismatched tag in line 2.");
    // No element is closed, yet the message names the depth, so the limit takes effect before the
    // end of the file is reached.
    std::string deep;
    for (int i = 0; i < 100000; ++i)
        deep += "<a>";
    write(deep);
    EXPECT_NE(errorOf(file).find("too deeply"), std::string::npos);
}

TEST(EncodingUtilities, DecodesWholeNumbersOnly) {
    std::vector<float> floats;
    // Line breaks and blanks are skipped. The bytes 00 00 80 3f and 00 00 20 40 are 1 and 2.5,
    // lowest byte first.
    EXPECT_TRUE(EncodingUtilities::DecodeBase64ToFloatVector("AACA\nPwAA IEA=", floats));
    EXPECT_EQ(floats, (std::vector<float>{1, 2.5}));
    std::vector<size_t> sizes;
    EXPECT_TRUE(EncodingUtilities::DecodeBase64ToSizeTVector("/////////38=", sizes));
    EXPECT_EQ(sizes, std::vector<size_t>{0x7fffffffffffffff});
    std::vector<int> ints{1};
    // "AAAA" is valid Base64, but its 3 bytes are no whole int. The others have an unfinished
    // group, a foreign character or misplaced padding. A failure also empties the list.
    for (const char* text : {"AAAA", "AAAAA", "A=AA", "A*AAAA==", "AA===="}) {
        EXPECT_FALSE(EncodingUtilities::DecodeBase64ToIntVector(text, ints)) << text;
        EXPECT_TRUE(ints.empty());
    }
    // No text means no numbers, which is no failure.
    EXPECT_TRUE(EncodingUtilities::DecodeBase64ToIntVector("", ints));
}
