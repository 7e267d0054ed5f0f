/*
 * Checks the conversions between text and lists, pairs, numbers, units, command lines and HTML.
 * Most tests are tables of inputs with the exact text or items expected, and several send a value
 * out and back to show that nothing is lost. Numbers must read and write alike in any locale, and
 * formats come from outside, so wrong ones fall back to a default.
 */
#include "yol/Utilities/StringUtilities.h"

#include "yol/Utilities/FloatFormatUtilities.h"

#include <gtest/gtest.h>

#include <clocale>

using yol::FloatFormatUtilities;
using yol::StringUtilities;
using Names = std::vector<std::string>;
using Halves = std::pair<std::string, std::string>;

TEST(FloatFormatUtilities, TellsNumbersApart) {
    using Texts = std::vector<std::string>;
    // Three digits suffice here, so the precision stays; the padding to a width of 10 is dropped.
    EXPECT_EQ(FloatFormatUtilities::tellApart({0, 2.5f, 5}, "%10.3e"), (Texts{"0.000e+00", "2.500e+00", "5.000e+00"}));
    // With three digits these would all read 1.013e+05, so the precision rises.
    EXPECT_EQ(FloatFormatUtilities::tellApart({101300, 101312, 101325}, "%10.3e"),
              (Texts{"1.01300e+05", "1.01312e+05", "1.01325e+05"}));
    // With three significant digits 300.5 would also read 300.
    EXPECT_EQ(FloatFormatUtilities::tellApart({300, 300.5f}, "%.3g"), (Texts{"300", "300.5"}));
    // Equal numbers can't be told apart by more digits, so the format is kept.
    EXPECT_EQ(FloatFormatUtilities::tellApart({7, 7}, "%.2f"), (Texts{"7.00", "7.00"}));
    EXPECT_EQ(FloatFormatUtilities::tellApart({1e-5f, 0.00316228f, 1}, "%.3e"),
              (Texts{"1.000e-05", "3.162e-03", "1.000e+00"}));
    // The two differ in the sixth digit after the point, so six are shown.
    EXPECT_EQ(FloatFormatUtilities::tellApart({1e-5f, 1.000001e-5f}, "%.3e"), (Texts{"1.000000e-05", "1.000001e-05"}));
}

TEST(StringUtilities, ListsKeepEmptyItemsAndAreTrimmed) {
    // An empty text has no items, but a lone blank is one empty item and a comma at the end starts
    // another. Blanks are cut at both ends of an item and kept within it.
    const std::vector<std::pair<std::string, Names>> cases{
        {"", {}}, {" ", {""}}, {"a,", {"a", ""}}, {",a", {"", "a"}}, {" a b ,\tc\r", {"a b", "c"}}};
    for (const auto& [text, items] : cases)
        EXPECT_EQ(StringUtilities::stringToVector(text, ','), items) << '"' << text << '"';
    // Unlike the list, the set leaves out the empty item between the two commas.
    EXPECT_EQ(StringUtilities::stringToSet("b, a,,b", ','), (std::set<std::string>{"a", "b"}));
}

TEST(StringUtilities, QuotedListsFollowTheRulesOfCsvFiles) {
    // Quotes keep the blanks and commas within them, and a doubled quote stands for one. Blanks
    // around the quotes are dropped, and the last comma is followed by an empty item.
    EXPECT_EQ(StringUtilities::stringToVectorQuoted(R"( a , " b,c " , "say ""x""",)", ','),
              (Names{"a", " b,c ", "say \"x\"", ""}));
}

TEST(StringUtilities, ListsAsTextHoldAnItemOnce) {
    std::string list;
    for (const char* item : {"a", "b", "a"})
        StringUtilities::addToList(list, item);
    EXPECT_EQ(list, "a,b");
    StringUtilities::removeFromList(list, "a");
    EXPECT_EQ(list, "b");
}

TEST(StringUtilities, PairsWithoutSeparatorAreTheTextTwice) {
    // The first equals sign separates; later ones belong to the value.
    EXPECT_EQ(StringUtilities::splitNameValue(" X = a = b "), (Halves{"X", "a = b"}));
    EXPECT_EQ(StringUtilities::splitNameValue(" token "), (Halves{"token", "token"}));
    EXPECT_EQ(StringUtilities::splitObjectTypeAndName("/PLANE: Plane 1"), (Halves{"PLANE", "Plane 1"}));
    EXPECT_EQ(StringUtilities::pathBaseName("/DATA READER/CASE:a/DOMAIN:Rotor"), "Rotor");
    EXPECT_EQ(StringUtilities::pathBaseName("/DATA READER"), "DATA READER");
    // Without a leading slash the text is no path and comes back whole, colon included.
    EXPECT_EQ(StringUtilities::pathBaseName("Case:1"), "Case:1");
}

TEST(StringUtilities, BrokenLinesAreJoinedAgain) {
    // The line has 826 characters, with blanks at its start, double blanks within and at the end a
    // word longer than a whole line of 80, so breaks at blanks alone would not do.
    std::string line = "  Domain List = ";
    for (int i = 0; i < 60; ++i)
        line += "Domain  " + std::to_string(i) + ", ";
    line += std::string(100, 'x');
    Names lines;
    std::istringstream text(StringUtilities::splitStringToSize(line, 0, 80));
    for (std::string part; std::getline(text, part);)
        lines.push_back(part);
    ASSERT_GT(lines.size(), 8u);
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
        EXPECT_LE(lines[i].size(), 80u);
        // A blank at the start of a continued line would be lost on reading, and the joined line
        // would differ from the first one.
        EXPECT_NE(lines[i + 1][0], ' ') << "readers drop it";
    }
    EXPECT_EQ(StringUtilities::removeContinuation(lines), Names{line});
}

TEST(StringUtilities, NumbersHaveAPointInEveryLocale) {
    // Null if the locale isn't installed; the checks then run in the current one and nothing has
    // to be put back.
    const char* locale = std::setlocale(LC_NUMERIC, "de_DE.UTF-8"); // where it is installed
    double value = 0;
    EXPECT_TRUE(StringUtilities::toNumber(" +2.5 ", value));
    EXPECT_EQ(value, 2.5);
    EXPECT_FALSE(StringUtilities::toNumber("2,5", value));
    // Too large a number is refused, but one too small for a float, as 1.5e-99 below, is read as
    // 0.
    EXPECT_FALSE(StringUtilities::toNumber("1.5e999", value));
    float small = 1;
    EXPECT_TRUE(StringUtilities::toNumber("1.5e-99", small));
    EXPECT_EQ(small, 0);
    EXPECT_EQ(StringUtilities::toString(2.5, "%.2f m"), "2.50 m");
    // As a double, 1e-5f is about 9.99999975e-06; a float is written by the shortest decimal
    // number that stands for it.
    EXPECT_EQ(StringUtilities::toString(1e-5f, "%.8e"), "1.00000000e-05");
    // Both doubles are exact floats too, whose shortest decimals would be 123456790 and 1234567.1.
    // Those must not replace the digits of a double.
    for (const auto& [number, text] : {std::pair(123456792., "123456792.000"), {1234567.125, "1234567.125"}})
        EXPECT_EQ(StringUtilities::toString(number, "%.3f"), text) << "also a float, but meant as it is";
    EXPECT_EQ(StringUtilities::toString(0.1f), "0.1");
    if (locale)
        std::setlocale(LC_NUMERIC, "C");
}

TEST(StringUtilities, UnsafeNumberFormatsCountAsTheDefault) {
    // Such formats would read arguments of another type or more than one, or ask for huge widths.
    // The default pads to 12 characters.
    for (const char* format : {"", "%s", "%n", "%g %g", "%999999f", "%.99999999999f", "%*f", "%lf", "5 %"})
        EXPECT_EQ(StringUtilities::toString(1.5, format), "         1.5") << format;
    // Flags, a width and text around a single number are fine; the number has 9 characters and so
    // exceeds the width of 8.
    EXPECT_EQ(StringUtilities::toString(1.5, "p = %-+8.2e!"), "p = +1.50e+00!");
}

TEST(StringUtilities, ValuesWithUnits) {
    double value = 0;
    std::string units;
    EXPECT_TRUE(StringUtilities::valueAsFloat(StringUtilities::floatAndUnitsToString(300.5f, "K"), value, units));
    EXPECT_EQ(value, 300.5);
    EXPECT_EQ(units, "K");
    // 1e39 is refused although a double could hold it, since the largest float is about 3.4e38.
    // Text behind the units or an unclosed bracket also makes the whole text invalid.
    for (const char* text : {"", "[K]", "1e39", "300 [K] x", "300 [K", "a", "1 2", "nan"})
        EXPECT_FALSE(StringUtilities::valueAsFloat(text, value, units)) << text;
}

TEST(SafeText, SurvivesTheCommandLanguage) {
    for (const std::string text : {"two\nlines", " blanks  at   both ends ", "tab\there", "a # b \\# c", "C:\\dir\\",
                                   "&zlf; &zamp;zlf; & &nbsp;", "<img src = \"a b.png\"> = 1, 2", "  ", ""}) {
        // The coded text must be free of line breaks, tabs, # and backslashes. It must also pass
        // simplifyWhitespace unchanged, so runs of blanks and blanks at the ends need a code as
        // well. Texts that hold entities from the start must come back as they were.
        const std::string safe = StringUtilities::makeStringZAQSafe(text);
        EXPECT_EQ(safe.find_first_of("\n\t#\\"), std::string::npos) << safe;
        EXPECT_EQ(StringUtilities::simplifyWhitespace(safe), safe);
        EXPECT_EQ(StringUtilities::getStringFromSafeZAQ(safe), text);
    }
    // Text with nothing to code stays the same both ways.
    const std::string ordinary = "p = \"5\" <b>, &nbsp; &lt;";
    EXPECT_EQ(StringUtilities::makeStringZAQSafe(ordinary), ordinary);
    EXPECT_EQ(StringUtilities::getStringFromSafeZAQ(ordinary), ordinary) << "undoing twice is harmless";
}

TEST(SafeText, BecomesHarmlessHtml) {
    // Known tags stay, with their attributes in double quotes, while event handlers, script
    // addresses and styles with url() are dropped, even where entities hide the word. Scripts,
    // style sheets and comments go with their contents. What doesn't work as a tag is text and
    // gets &lt;, as in "<u> from <a> to <B>", where no tag is closed; p and li may stay open.
    const std::vector<std::pair<std::string, std::string>> cases{
        {"a <b>bold</b>\nline", "a <b>bold</b><br>line"},
        {"1 < 2 & 3 &nbsp;", "1 &lt; 2 &amp; 3 &nbsp;"},
        {"<script>alert(1)</script>x", "x"},
        {"<img src=\"a.png\" onerror='x()'>", "<img src=\"a.png\">"},
        {"<a href='javascript:x()'>l</a>", "<a>l</a>"},
        {"<a href=\"java&#115;cript:x()\">l</a>", "<a>l</a>"},
        {"<a href=https://example.org/?a=b>l</a>", "<a href=\"https://example.org/?a=b\">l</a>"},
        {"<span style=\"font-weight:600;\">w</span>", "<span style=\"font-weight:600;\">w</span>"},
        {"<p style=\"background:url(x)\">w", "<p>w"},
        {"<b unclosed", "&lt;b unclosed"},
        {"<!-- <b> -->x", "x"},
        {"Drop <inlet to outlet>", "Drop &lt;inlet to outlet>"},
        {"<u> from <a> to <B>", "&lt;u> from &lt;a> to &lt;B>"},
        {"if a<b and c>d", "if a&lt;b and c>d"},
        {"<time>, <script> & <!-- open", "&lt;time>, &lt;script> &amp; &lt;!-- open"},
        {"<Case onload=x()><b>1</b></Case>", "&lt;Case onload=x()><b>1</b>&lt;/Case>"},
        {"<!DOCTYPE html><html><head><meta charset=\"utf-8\"><Style>p {}</sTyle></head><body>x<o:p></o:p>", "x"},
        {"<section><iframe src=\"x\"></iframe><ul><li>1<li>2</ul></section>", "<ul><li>1<li>2</ul>"}};
    for (const auto& [text, html] : cases)
        EXPECT_EQ(StringUtilities::getStringFromSafeZAQ(text, yol::htmlBody), html);
    // Here tags count as text too, and > and quotes are also coded.
    EXPECT_EQ(StringUtilities::getStringFromSafeZAQ("<a> & \"b\"", yol::htmlEscaped), "&lt;a&gt; &amp; &quot;b&quot;");
}
