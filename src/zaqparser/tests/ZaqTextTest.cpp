/*
 * Turns command text into trees and back, and compares the outcome with literal expectations or
 * with what the engine's reader makes of the same text. Trees are flattened to maps from object
 * path to parameters, so these comparisons ignore the order of children; where order counts, the
 * written lines are compared instead. Within a test, loads into one handle build on each other, so
 * their sequence matters.
 */
#include "yol/ZAQParseUtilities/ZAQToStringMapMap.h"
#include "zaqparser/ZaqParser.h"
#include "zaqparser/ZaqValues.h"
#include "zaqparser/ZaqWriter.h"

#include <gtest/gtest.h>

using namespace zaqapilt;

// Splits at the newline alone: a carriage return stays at the end of its line and so reaches the
// parser, and a last line without a newline still counts.
static Texts linesOf(const std::string& text) {
    Texts lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
        lines.push_back(line);
    return lines;
}

static void addObjects(const zaqNode& node, const std::string& path, yol::ObjectMap& objects) {
    for (const zaqNode& child : node.children)
        if (child.kind == Kind::parameter) {
            objects[path][child.name] = child.value;
        } else {
            // Named only for its side effect: an object without parameters gets an empty entry, so
            // that a lost empty object shows up as a difference.
            objects[makeChildPath(path, child)];
            addObjects(child, makeChildPath(path, child), objects);
        }
}

// The root gets an entry only through parameters of its own: "P = 1" gives "/", while a text with
// objects alone gives none.
static yol::ObjectMap objectsOf(const zaqHandle& handle) {
    yol::ObjectMap objects;
    if (handle.root)
        addObjects(*handle.root, "/", objects);
    return objects;
}

// The engine's reader and this parser understand a text alike, but for what `here` says.
TEST(ZaqText, ReadsLikeTheEngine) {
    struct Case {
        const char* text;
        std::optional<yol::ObjectMap> here; // where the two differ
    };
    const Case cases[] = {
        {"PLANE: Outflow\n  Z = 0.45 [m]\nEND", {}},
        {"LIBRARY:\n ZAQ:ZAQ\n  A = b = c: d\n END\nEND", {}},
        {"A: x\n  Long = 1,   2, \\\n     3 # end\r\nEND\n# END", {}},
        {"A: x\n P = 1\nEND\nA: x\n P = 2\n Q =\nEND", {}},
        {"A : x y \n B:\n END\nEND\nA:z\nEND", {}},
        {"A: x\n Name = M\xc3\xbcnchen\t{1}\nEND", {}},
        {"A: x\n Colour = #FF0000\nEND", {}},
        {"CASE: run-1\n WALL: 2nd wall (hot & M\xc3\xbcnchen's)\n  P = 1\n END\n WALL: wall \\#1\n END\nEND", {}},
        // The backslash of "\#" stays, and quotes protect nothing.
        {"A: x\n Colour = \\#FF0000\nEND", {{{"/A:x", {{"Colour", "\\#FF0000"}}}}}},
        {"A: x\n Text = \"a   b\"\nEND", {{{"/A:x", {{"Text", "\"a b\""}}}}}},
        // Parameters may stand outside objects.
        {"P = 1", {{{"/", {{"P", "1"}}}}}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.text);
        const auto handle = zaqNewHandle();
        EXPECT_EQ(loadZAQData(*handle, linesOf(each.text)), Error());
        yol::ObjectMap engine;
        yol::ZAQToStringMapMap::convert(std::string(each.text), engine);
        EXPECT_EQ(objectsOf(*handle), each.here.value_or(engine));
        // Keeps the table honest: an expectation written in `here` fails as soon as the engine
        // gives the same result.
        EXPECT_EQ(each.here.has_value(), objectsOf(*handle) != engine);
    }
}

TEST(ZaqText, TellsWhatIsWrongAndClosesWhatItOpened) {
    struct Case {
        std::string text;
        std::string error;
    };
    const Case cases[] = {
        {"END", "parseZAQLineH: unmatched END"},
        {"A: x\nend", "parseZAQLineH: syntax error near \"end\""},
        {"A: x\nB: y\nEND", "1 missing END statement(s) in input"},
        {"A: b = c", "invalid parameter name \"A: b\": contains invalid character ':'"},
        {"= c", "invalid parameter name: must be non-empty."},
        {"1A: x", "invalid object type \"1A\": leading character must be alphabetic or '_'"},
        {"A: x\nP = \x01", "invalid parameter value \"\x01\": control character number 1 is not allowed."},
        {"!x = 1", "parseZAQData: unable to handle power syntax with this version of the parser"},
        {"&delete A: x", "parseZAQLineH: unknown directive near \"&delete A: x\""},
        {"> load a", "no handler was found for action line"},
        {"A:\nEND\nA = 1", "parseZAQLineH: zaqUpdateObject failed"}, // would be lost in the singleton
        {"A = 1\nA:\nEND", "parseZAQLineH: zaqUpdateObject failed"},
    };
    for (const Case& each : cases) {
        const auto handle = zaqNewHandle();
        EXPECT_EQ(loadZAQData(*handle, linesOf(each.text)), each.error) << each.text;
        // A load that fails must still leave the handle as it found it. In the third case two
        // objects are opened and one is closed, yet the path is "/" again.
        EXPECT_EQ(getZAQStateH(*handle), 0) << each.text;
        EXPECT_EQ(getCurrentPath(*handle), "/") << each.text;
    }

    const auto handle = zaqNewHandle();
    EXPECT_TRUE(loadZAQData(*handle, Texts(100000, "A: x"))); // not a stack that overflows
    // Opens an object outside a load and leaves it open. The END of the next load then closes one
    // object more than that load opened, which is another error than an END with nothing open.
    parseZAQLineH(*handle, "A: y", 0);
    EXPECT_EQ(loadZAQData(*handle, {"END"}), "1 too many END statement(s) in input");
    EXPECT_TRUE(loadZAQFile(*handle, "/nowhere.cse")->ends_with("open failed"));
    // A directory can be opened but not read, so this gets past the first message to the second.
    EXPECT_TRUE(loadZAQFile(*handle, "/")->ends_with("fgets failed"));
}

TEST(ZaqText, ActionsReachTheirHandler) {
    const auto handle = zaqNewHandle();
    Texts seen;
    // Notes the action and its first argument, "-" if there is none. The result false makes the
    // load fail.
    zaqSetDefaultActionHandler(*handle, [&](const std::string& action, const Texts& arguments) {
        seen.push_back(action + "|" + (arguments.empty() ? "-" : arguments.front()));
        return action != "quit";
    });
    EXPECT_EQ(loadZAQData(*handle, {">chart  refresh=all, b=1", "> turbo setup_cyl", ">> quit"}),
              "action invocation returned with error status");
    // The text behind the action arrives as one argument, commas included. "quit" is listed too,
    // as the handler notes it before it refuses.
    EXPECT_EQ(seen, (Texts{"chart|refresh=all, b=1", "turbo|setup_cyl", "quit|-"}));
}

TEST(ZaqText, AReplaceBlockKeepsOnlyWhatItNames) {
    const auto handle = zaqNewHandle();
    const Texts before = {"A: x", "P = 1", "Q = 2", "B: y", "R = 3", "S = 4", "END", "C: z", "T = 5", "END", "END"};
    ASSERT_FALSE(loadZAQData(*handle, before));
    // P, R and the whole of C:z go because the block doesn't name them; this also holds one level
    // down, in B:y. Q is named after B:y but keeps its old place before it.
    ASSERT_FALSE(loadZAQData(*handle, {"&replace A: x", "B: y", "S = 6", "END", "Q = 2", "END"}));
    ASSERT_FALSE(loadZAQData(*handle, {"A: x", "U = 7", "END"})); // an ordinary block again
    Texts lines;
    ASSERT_FALSE(getObjectZAQH(*handle, "/", lines, false));
    EXPECT_EQ(lines, (Texts{"A: x", "  Q = 2", "  B: y", "    S = 6", "  END", "  U = 7", "END"}));
}

// Texts that scripts write must read back as they were, also with marks of the language in a value.
TEST(ZaqText, WrittenTextReadsBack) {
    const auto handle = zaqNewHandle();
    ASSERT_FALSE(loadZAQData(
        *handle, {"A: \\#1 (x)", "P = 1", "L = 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12", "B:", "Q = 2", "END", "END"}));
    setStringValue(*handle, "/A:#1 (x)/P", "#FF0000");
    // Written as it stands, the newline would start an action line and the last backslash would
    // join the next line to the value.
    setStringValue(*handle, "/A:#1 (x)/B/Q", "a\n> quit \\");
    for (const std::size_t width : {0, 12, 20}) {
        Texts lines;
        ASSERT_FALSE(getFormattedZAQ(*handle, "/", width, lines));
        // A new handle, so that anything missing from the text can't be hidden by what the first
        // one holds.
        const auto copy = zaqNewHandle();
        ASSERT_FALSE(loadZAQData(*copy, lines));
        // The same for every width, so wrapping must not alter a value. The mark "#" comes back
        // with its backslash, the newline as a blank, and the backslash at the end is gone.
        const yol::ObjectMap expected = {
            {"/A:#1 (x)", {{"P", "\\#FF0000"}, {"L", "1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12"}}},
            {"/A:#1 (x)/B", {{"Q", "a > quit"}}}};
        EXPECT_EQ(objectsOf(*copy), expected) << width;
    }
}

TEST(ZaqText, FormattedTextIsOrderedByTheRules) {
    const auto handle = zaqNewHandle();
    // Only X gets a priority, so it comes before both Y, which are then sorted by name although b
    // was loaded first. RULES itself is library data and doesn't appear in the output.
    ASSERT_FALSE(loadLibraryData(*handle, {"RULES:", "OBJECT: X", "Output Ordering Priority = 10", "END", "END"}));
    ASSERT_FALSE(loadZAQData(*handle, {"Y: b", "END", "Y: a", "END", "X: c", "END", "P = 1"}));
    Texts lines;
    ASSERT_FALSE(getFormattedZAQ(*handle, "/", 80, lines));
    EXPECT_EQ(lines, (Texts{"P = 1", "X: c", "END", "Y: a", "END", "Y: b", "END"}));
    EXPECT_EQ(getFormattedZAQ(*handle, "/", 2, lines), "zaqWrapLine: requested line length too short");
    // The list still held the seven lines of the call before, so a failure must empty it.
    EXPECT_TRUE(lines.empty());
}

TEST(ZaqText, LongLinesAreContinued) {
    struct Case {
        std::string line;
        std::size_t width;
        Texts pieces;
    };
    // The backslash counts towards the width: 30 letters at width 12 become 11, then 9 behind two
    // blanks, then 10, as the last piece needs no backslash. Breaks fall behind a blank if there
    // is one. Continuations are indented by two more than the line: 6 gives 8, but with 8 at width
    // 32 the indent is dropped altogether.
    const Case cases[] = {
        {"Values = 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12",
         20,
         {"Values = 1, 2, 3, \\", "  4, 5, 6, 7, 8, \\", "  9, 10, 11, 12"}},
        {"abcdefghijklmnopqrstuvwxyzabcd", 12, {"abcdefghijk\\", "  lmnopqrst\\", "  uvwxyzabcd"}},
        {"12345678", 8, {"12345678"}},
        {"      A = 1234567890 1234567890 12", 32, {"      A = 1234567890 \\", "        1234567890 12"}},
        {"        A = 1234567890 1234567890", 32, {"        A = 1234567890 \\", "1234567890"}},
    };
    for (const Case& each : cases) {
        Texts pieces;
        EXPECT_FALSE(zaqWrapLine(each.line, each.width, pieces));
        EXPECT_EQ(pieces, each.pieces);
    }
}
