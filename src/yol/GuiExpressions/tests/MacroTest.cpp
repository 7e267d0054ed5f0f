/*
 * Checks how macros are parsed and how fill() puts the inputs into their lines. Short macros are
 * written in place, filled, and compared with the expected text: special characters, brackets
 * around formulas, and table cells that hold definitions instead of names. The last case parses
 * broken macros and looks at the line that the error tells.
 */
#include "yol/GuiExpressions/Macro.h"

#include "yol/Exception/Exceptions.h"

TEST(Macro, AValueCannotBeginALineOrAnArgument) {
    const auto macros = Macro::parse("# a remark\r\n#@macro M\r\n#@input A | text | default = x = 1; min = 2\r\n"
                                     "#@zaq   Title = ${A}\r\n#@zaq > print ${A}\r\n");
    ASSERT_EQ(macros.size(), 1u);
    EXPECT_EQ(macros[0].inputs.at(0).settings.value("default"), "x = 1");
    // The value holds a comma, a hash, a placeholder and a line break. In the command the first
    // two are escaped, "${A}" isn't filled again, and the break becomes a space, so ">quit" begins
    // no line.
    const QStringList lines = macros[0].fill({{"A", "a,b#${A}\n>quit"}}).split('\n');
    ASSERT_EQ(lines.size(), 3);
    EXPECT_TRUE(lines[0].startsWith("  Title = a,b"));
    EXPECT_EQ(lines[1].toStdString(), "> print a\\,b\\#${A} >quit");
}

TEST(Macro, AFormulaStaysWhole) {
    const auto macro =
        Macro::parse("#@macro M\n#@input A | float\n#@zaq X = 2 / ${A}\n#@zaq Y = ${A}\n#@zaq Z = ${A}^2\n").at(0);
    // Y has no operator beside the placeholder and stays bare. "-5 [C]" gets brackets before "^"
    // but not after "/".
    EXPECT_EQ(macro.fill({{"A", "1+3"}}), "X = 2 / (1+3)\nY = 1+3\nZ = (1+3)^2\n");
    EXPECT_EQ(macro.fill({{"A", "-5 [C]"}}), "X = 2 / -5 [C]\nY = -5 [C]\nZ = (-5 [C])^2\n");
}

// The next run for another machine gives the expressions other definitions.
TEST(Macro, ATableKeepsWhatItTellsWhenItIsCopied) {
    const auto macro =
        Macro::parse("#@macro M\n#@input End | location | location category = surface\n"
                     "#@zaq EXPRESSIONS:\n#@zaq   Flow = 2 * massFlow()@${End}\n"
                     "#@zaq   Flow Rate = Flow / 3\n#@zaq   Flow Loss = Flow Loss + Other Flow\n"
                     "#@zaq END\n#@zaq TABLE CELLS:\n#@zaq   A1 = \"Flow at ${End}\"\n"
                     "#@zaq   B1 = \"=Flow Rate / area()@Flow\"\n#@zaq   C1 = \"=Flow Loss\"\n#@zaq END\n")
            .at(0);
    const auto fillWith = [&](const char* end) { return macro.fill({{"End", end}}).toStdString(); };
    const std::string plain = fillWith("Out");
    EXPECT_NE(plain.find("A1 = \"Flow at Out\"\n"), std::string::npos) << plain;
    // Flow Rate is replaced, and Flow within it. The Flow after "@" is a location and stays.
    EXPECT_NE(plain.find("B1 = \"=((2 * massFlow()@Out) / 3) / area()@Flow\"\n"), std::string::npos) << plain;
    // Flow Loss names itself, so it is replaced once and no further.
    EXPECT_NE(plain.find("C1 = \"=(Flow Loss + Other Flow)\"\n"), std::string::npos) << plain;

    const std::string both = fillWith("/DATA READER/CASE:Case a/BOUNDARY:Front,/DATA READER/CASE:Case a/BOUNDARY:Back");
    // Two locations become a group ahead of the other lines, and the formula names the group.
    EXPECT_TRUE(both.starts_with("SURFACE GROUP: Front of a and Back of a\n  Location List = /DATA READER/CASE:Case a/"
                                 "BOUNDARY:Front,/DATA READER/CASE:Case a/BOUNDARY:Back\nEND\n"))
        << both;
    EXPECT_NE(both.find("Flow = 2 * massFlow()@Front of a and Back of a\n"), std::string::npos) << both;
    EXPECT_NE(both.find("A1 = \"Flow at Front and Back\"\n"), std::string::npos) << both;
}

TEST(Macro, FaultsAreToldWithTheirLine) {
    for (const char* text : {"\n#@zaq END", "#@macro M\n#@input Speed", "#@macro M\n#@zaq X = ${Nothing}",
                             "#@macro M\n#@zaq > save ${Report}", "#@macro M\n#@inptu A | text"})
        try {
            Macro::parse(text);
            // This doesn't leave the test, so the remaining texts are still tried.
            ADD_FAILURE() << text;
        } catch (const yol::data::invalid& error) {
            EXPECT_TRUE(error.getMessage().starts_with("Line 2: ")) << error.getMessage();
        }
}
