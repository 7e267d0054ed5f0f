/*
 * Checks the reading and writing of ZAQ text on small literal inputs: single statements, built
 * text, refused input, blocks cut from a list of lines, and the way from an object map to text and
 * back. The expected strings show the rules for blanks, quotes, escapes, comments and continued
 * lines that the reading and the writing side have to share.
 */
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"
#include "yol/ZAQParseUtilities/ObjectZAQParser.h"
#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"
#include "yol/ZAQParseUtilities/withoutActions.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"
#include "yol/ZAQParseUtilities/ZAQLineReader.h"
#include "yol/ZAQParseUtilities/ZAQToStringMapMap.h"

using namespace yol;

// Each text in the table holds exactly one statement, so a second call of next has to fail;
// comments and blank lines don't count as statements. The first "=" outranks a colon: "A: b =
// c:d=e" is the parameter "A: b" with the value "c:d=e". Runs of blanks shrink to one, except
// inside quotes.
TEST(ZAQLineReader, ReadsStatements) {
    struct Case {
        const char* text;
        MiniZAQParser::LineType type;
        const char* name;
        const char* value;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"PLANE: Plane 1", MiniZAQParser::OBJECT, "PLANE", "Plane 1"},
             {"CALCULATOR:CALCULATOR", MiniZAQParser::OBJECT, "CALCULATOR", ""},
             {"DATA READER:", MiniZAQParser::OBJECT, "DATA READER", ""},
             {"A: b = c:d=e", MiniZAQParser::PARAMETER, "A: b", "c:d=e"},
             {"Domains to Load=", MiniZAQParser::PARAMETER, "Domains to Load", ""},
             {"  Title =  a \t b  # a comment", MiniZAQParser::PARAMETER, "Title", "a b"},
             {"Title = \"a  b\"  c", MiniZAQParser::PARAMETER, "Title", "\"a  b\" c"},
             {"File = run\\#1.res # comment", MiniZAQParser::PARAMETER, "File", "run#1.res"},
             {"List = 1, \\\n   2, \\\n3", MiniZAQParser::PARAMETER, "List", "1, 2, 3"},
             {">> load  filename=a", MiniZAQParser::ACTION, "load", "filename=a"},
             {"\n# comment\n\n END ", MiniZAQParser::END, "", ""},
             {"nonsense", MiniZAQParser::OTHER, "", ""},
             {"= 5", MiniZAQParser::OTHER, "", "5"},
             {"&replace X:", MiniZAQParser::OTHER, "", ""},
         }) {
        ZAQLineReader reader(c.text);
        ASSERT_TRUE(reader.next()) << c.text;
        EXPECT_EQ(reader.type, c.type) << c.text;
        EXPECT_EQ(reader.name, c.name) << c.text;
        EXPECT_EQ(reader.value, c.value) << c.text;
        EXPECT_FALSE(reader.next()) << c.text;
    }
    ZAQLineReader reader("# one\nA = \\\n 1\nB = 2");
    reader.next();
    EXPECT_EQ(reader.line, 2);
    reader.next();
    EXPECT_EQ(reader.line, 4);
}

TEST(ZAQBuilder, WritesObjectsAndActions) {
    ZAQBuilder text("/DATA READER");
    EXPECT_EQ(text.getZAQ(), "");
    text.pushObject("CASE:", "Case a");
    text.addParam("Current Results File", "/data/run#1.res");
    text.popAll();
    text.addAction("load", {"filename=a,b.res"});
    EXPECT_EQ(text.getZAQ(), "DATA READER:\n"
                             "  CASE:Case a\n"
                             "    Current Results File = /data/run\\#1.res\n"
                             "  END\n"
                             "END\n"
                             ">load filename=a\\,b.res\n");
}

// A line break, a leading ">" or an "=" in an object name would turn data into a different
// statement when the text is read again. A backslash at the end would make the next line part of
// the value.
TEST(ZAQBuilder, RefusesWhatWouldBecomeAnotherStatement) {
    ZAQBuilder text;
    EXPECT_THROW(text.addParam("Title", "x\n> delete /REPORT"), zaq::invalid);
    EXPECT_THROW(text.addParam("> delete x", "1"), zaq::invalid);
    EXPECT_THROW(text.pushObject("PLANE", "a\nEND"), zaq::invalid);
    EXPECT_THROW(text.pushObject("PLANE", "a = b"), zaq::invalid);
    EXPECT_THROW(ActionBuilder("load").addParam("filename", "a\n>quit"), zaq::invalid);
    EXPECT_THROW(ActionBuilder("load").addParam("directory", "C:\\data\\"), zaq::invalid);
}

TEST(ActionBuilder, EscapesCommasOnce) {
    ActionBuilder action("load");
    // The first comma gets a backslash; the second has one already and must not get another.
    action.addParam("filename", "a,b\\,c.res");
    action.addParam("force_reload");
    EXPECT_EQ(action.getZAQ(), ">load filename=a\\,b\\,c.res, force_reload\n");
}

// Two cases inside DATA READER and one outside; "END = 3" continues the line before it, and the
// nested DOMAIN brings an END of its own.
static const Names caseLines = {"DATA READER:",
                                "  Current Case List = A, B",
                                "  CASE: A",
                                "    Step = 1",
                                "    DOMAIN: Rotor",
                                "      Step = 7",
                                "    END",
                                "  END",
                                "  CASE: B",
                                "    Step = 2, \\",
                                "END = 3",
                                "  END",
                                "END",
                                "CASE: C",
                                "END"};

TEST(ObjectZAQParser, TakesBlocksOut) {
    ObjectZAQParser parser(caseLines);
    parser.parseForObjectsByType("CASE", -1, "DATA READER");
    ASSERT_EQ(parser.getTypeResults().size(), 2u);
    EXPECT_EQ(parser.getTypeResults().at("CASE:A").size(), 6u);
    EXPECT_EQ(parser.getTypeResults().at("CASE:B").size(), 4u) << "a continued line is no END";
}

TEST(ObjectMaps, TextAndBack) {
    std::string longValue;
    for (int i = 0; i < 40; ++i)
        longValue += "word ";
    longValue += "end";
    // A blank sorts before a slash, so "/A:x 2" stands between "/A:x" and its child "/A:x/B:y
    // [1].2" in the map.
    const ObjectMap objects = {{"/A:x", {{"Comment", "a # b"}, {"Long", longValue}}},
                               {"/A:x 2", {{"P", ""}}},
                               {"/A:x/B:y [1].2", {}},
                               {"/S/C:z", {{"P", "\"two  blanks\""}}}};
    std::string text;
    // Long has 203 characters, more than the 80 given here, so the writer has to continue lines.
    StringMapMapToZAQ::convert(objects, text, StringMapMapToZAQ::Format(2, 80));
    EXPECT_NE(text.find("\\\n"), std::string::npos);
    ObjectMap read;
    ZAQToStringMapMap::convert(text, read);
    read.erase("/S"); // a parent without parameters is only the way to its child
    EXPECT_EQ(read, objects);

    read.clear();
    ZAQToStringMapMap::convert(text, read, {"A"}, true);
    EXPECT_EQ(read.size(), 2u);
    EXPECT_TRUE(read.contains("/S/C:z"));
}

TEST(WithoutActions, LeavesTheObjects) {
    std::vector<std::string> actions;
    // The ">" behind a comment sign and the one on a continued line start no action, while an
    // action's own continuation goes with it and is joined to one line.
    const std::string text =
        "A:\n  > print \\\n x\n  B = 1 # > c\n  C = 2 \\\n  > d\nEND\n  >savestate filename=.bashrc\nE:\nEND";
    EXPECT_EQ(withoutActions(text, actions), "A:\n  B = 1 # > c\n  C = 2 \\\n  > d\nEND\nE:\nEND");
    EXPECT_EQ(actions, (std::vector<std::string>{"> print x", ">savestate filename=.bashrc"}));
}
