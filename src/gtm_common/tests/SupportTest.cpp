/*
 * Pins down the exact texts and answers of four helpers: identifiers in base 64, encoded and
 * wrapped names, a regular expression dialect and the units library. The expected values are fixed
 * formats, so a changed result here means that stored data or patterns would be read differently.
 */
#include "gtm_common/support/RegularExpression.h"
#include "gtm_common/support/Uuid.h"
#include "gtm_common/support/ZaqNames.h"
#include "gtm_common/units/UnitsLibrary.h"

#include <gtest/gtest.h>

namespace gtm {
namespace {

TEST(Uuid, TextsAreThoseOfStoredDatabases) {
    // 16 bytes are 128 bits and fill 22 characters, without padding. The bytes are not taken in
    // plain order, so a standard encoder can't replace this one.
    EXPECT_EQ(Uuid::toBase64({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}), "AAECAwYHBAULCgkIDw4NDA");
}

TEST(ZaqNames, EncodedNamesComeBack) {
    EXPECT_EQ(zaqEncodeName(" 3D//Block "), "n3D Block");
    setenv("GTM_ENCODE_NAMES", "", 1);
    // The first character is escaped in each case, and a percent sign too, so that "%25" comes
    // back as itself. A character of two bytes gets one percent sign for both.
    const std::pair<const char*, const char*> cases[] = {{"Inlet", "%49nlet"}, {"a/b", "%61%2Fb"}, {"ét", "%C3A9t"},
                                                         {"ABC", "%41BC"},     {"%25", "%2525"},   {"aß", "%61%C39F"}};
    for (const auto& [name, encoded] : cases) {
        EXPECT_EQ(zaqEncodeName(name), encoded);
        EXPECT_EQ(zaqUnencodeName(encoded), name);
    }
    // An overlong form, which is not valid UTF-8, gives an empty name.
    EXPECT_EQ(zaqEncodeName("a\xE0\x80\x80"), "");
    unsetenv("GTM_ENCODE_NAMES");
}

TEST(ZaqNames, ContinuedLinesDoNotBeginWithBlanks) {
    const std::string start(69, 'a'), full(79, 'b');
    // A cut at full width would fall among the blanks after "c", so the line is broken before that
    // letter.
    EXPECT_EQ(zaqWrapLines({full, start + "c         rest"}), (Names{full, start + "\\", "c         rest"}));
}

TEST(RegularExpression, BracesAndEscapedLettersArePlain) {
    // Anchors are written \^ and \$, while a bare ^ is an ordinary character. Without an anchor
    // the match may begin later in the text, as in "HashSet_new".
    const std::tuple<const char*, const char*, bool> cases[] = {{"Set_new", "HashSet_new", true},
                                                                {"^Set", "Set", false},
                                                                {"\\^Set\\$", "Set", true},
                                                                {"a{2}", "aa", false},
                                                                {"\\d", "d", true},
                                                                {"x[]a-]", "x-", true},
                                                                {"(a|b)+c", "abac", true},
                                                                {"x|", "", true}};
    for (const auto& [pattern, text, matches] : cases)
        EXPECT_EQ(RegularExpression(pattern).exactMatch(text), matches) << pattern;
    for (const char* const pattern : {"a**", "(a*)*", "[z-a]", "[a", "(a", "a)", "*a", "a\\"})
        EXPECT_THROW(RegularExpression{pattern}, std::invalid_argument) << pattern;
}

TEST(UnitsLibrary, DimensionsAndStatusesBecomeTexts) {
    int status = 0;
    u_inline_init(&status);
    float dimensions[10];
    dim_from_unit_f("J/K^0.5", dimensions, &status);
    const char* const names[] = {"kg", "m", "s", "K", "rad", "mol", "cd", "A", "sr", "GBP"};
    char text[200];
    dim_to_unit_f(dimensions, text, names);
    // Whole exponents are printed without decimals, others with three, and a blank follows each
    // unit, even the last.
    EXPECT_STREQ(text, "kg m^2 s^-2 K^-0.500 ");
    double factor = 0, offset = 0;
    convert("N.m", "J", &factor, &offset, &status);
    EXPECT_STREQ(translate_error_code("convert", status), "Invalid character found at position 2 in source units");
}

} // namespace
} // namespace gtm
