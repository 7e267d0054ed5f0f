/*
 * Builds small trees from text or by single calls and checks what can be observed from outside:
 * normalised paths, notices to change handlers, values read as numbers and logicals, listings,
 * validity codes and the size of the index. Most steps work on the state left by earlier ones,
 * such as the current path, the notices seen so far or a result list that is used again, so they
 * can't be reordered freely.
 */
#include "zaqparser/ZaqParser.h"
#include "zaqparser/ZaqValues.h"

#include <gtest/gtest.h>

using namespace zaqapilt;

TEST(ZaqTree, PathsAreNormalised) {
    const auto handle = zaqNewHandle();
    ASSERT_FALSE(loadZAQData(*handle, {"A:", "B: x", "END", "END"}));
    // Relative paths below start from here: "../C" goes from /A up to / and then to /C.
    ASSERT_FALSE(pushPath(*handle, "/A"));
    // Paths are worked out as text, so C and D need not exist. TYPE:TYPE and an empty name both
    // shrink to the type. Going above the root gives an empty path, but "/../A" still gives "/A".
    const std::pair<const char*, const char*> cases[] = {
        {"/A/B:B/C", "/A/B/C"},
        {"/A//B/", "/A/B"},
        {"/A:/B", "/A/B"},
        {" / A / B : x y ", "/A/B:x y"},
        {"/", "/"},
        {"B:x", "/A/B:x"},
        {"./B", "/A/B"},
        {".", "/A"},
        {"../C", "/C"},
        {"..", "/"},
        {"/..", ""},
        {"/../A", "/A"},
        {"/A/B:x/../D", "/A/D"},
        {"/A/B/../../D", "/D"},
    };
    for (const auto& [path, full] : cases)
        EXPECT_EQ(makeFullPath(*handle, path), full) << path;
    EXPECT_EQ(makeParentPath(*handle, "B:x"), "/A");
    EXPECT_EQ(makeParentPath(*handle, "/A"), "/");
    // Unlike the calls above, this one needs an existing object, and a failure leaves the current
    // path alone.
    EXPECT_EQ(changePath(*handle, "/A/C"), "changePath: path is not found");
    EXPECT_EQ(getCurrentPath(*handle), "/A");
}

TEST(ZaqTree, HandlersSeeEveryChangeOnce) {
    const auto handle = zaqNewHandle();
    Texts seen;
    zaqAddChangeHandler(*handle, [&](const std::string& path, Change change, const std::string* now,
                                     const std::string* old) {
        // One notice as text: number of the change, path, new value, old value, with "-" for a
        // missing value. "0/A:x/P 21" says that P went from 1 to 2, "0/A:x/P -2" that it was
        // removed with the value 2.
        seen.push_back(std::to_string(static_cast<int>(change)) + path + " " + (now ? *now : "-") + (old ? *old : "-"));
    });
    const Texts text = {"A: x", "P = 1", "B:", "END", "END"};
    loadZAQData(*handle, text);
    // Loading the same text again changes nothing and must not send notices.
    loadZAQData(*handle, text);
    EXPECT_EQ(seen, (Texts{"1/A:x --", "0/A:x/P 1-", "1/A:x/B --"}));
    seen.clear();
    setStringValue(*handle, "/A:x/P", "2");
    EXPECT_EQ(deleteParamH(*handle, "/A:x"), "zaqRemoveObjectH: removal of non-empty object, did you mean deleteObj?");
    deleteObjH(*handle, "/");
    // The refused deleteParamH leaves no trace. Contents are reported before the object that holds
    // them, and the root stays when "/" is deleted.
    EXPECT_EQ(seen, (Texts{"0/A:x/P 21", "0/A:x/P -2", "2/A:x/B --", "2/A:x --"}));
    EXPECT_TRUE(havePath(*handle, "/"));
}

TEST(ZaqTree, AHandlerMayDeleteWhatIsBeingWritten) {
    const auto handle = zaqNewHandle();
    zaqAddChangeHandler(*handle, [&](const std::string& path, Change change, const std::string*, const std::string*) {
        // The kind of change must be checked too, since the deletion itself sends a notice for
        // this same path.
        if (change == Change::objectCreated && path == "/A:x/B:y")
            deleteObjH(*handle, "/A:x");
    });
    // Both blocks are still open when the handler removes them, so P has no object to go to. The
    // load has to end with an error and return to "/".
    EXPECT_TRUE(loadZAQData(*handle, {"A: x", "B: y", "P = 1", "END", "END"}));
    EXPECT_FALSE(havePath(*handle, "/A:x"));
    EXPECT_EQ(getCurrentPath(*handle), "/");
}

TEST(ZaqTree, ValuesAreReadAsTheirKinds) {
    const auto handle = zaqNewHandle();
    const auto set = [&](const char* value) { ASSERT_FALSE(zaqCreateParam(*handle, "/P", value)); };
    int number = 0;
    // Halves are rounded away from zero, a unit behind the number is ignored, what is no number
    // gives 0, and too large a number stops at the largest int.
    const std::pair<const char*, int> integers[] = {{"2.5", 3}, {"-2.5", -3}, {"abc", 0},           {" 7 [m]", 7},
                                                    {"-", 0},   {"inf", 0},   {"1e99", 2147483647}, {"", 0}};
    for (const auto& [text, value] : integers) {
        set(text);
        EXPECT_FALSE(getIntegerValue(*handle, "/P", number));
        EXPECT_EQ(number, value) << text;
    }
    // Words for true give -1, but a number is rounded and kept, so 0.6 gives 1. Callers should
    // test for non-zero.
    const std::pair<const char*, int> logicals[] = {{" On ", -1}, {"0.6", 1}, {"Off", 0}, {"yes or no", -1}};
    for (const auto& [text, value] : logicals) {
        set(text);
        EXPECT_FALSE(getLogicalValue(*handle, "/P", number));
        EXPECT_EQ(number, value) << text;
    }
    std::vector<int> numbers;
    set("-2.5, 1.49");
    EXPECT_FALSE(getIntegerList(*handle, "/P", numbers));
    // In a list halves go up: -2.5 gives -2 here, but -3 as a single value.
    EXPECT_EQ(numbers, (std::vector{-2, 1}));
    set("yes, nope, 0, perhaps");
    EXPECT_EQ(getLogicalList(*handle, "/P", numbers),
              "splitLogicalString: not all entries were logicals:\nisLogicalValue: value is not a logical: nope\n"
              "isLogicalValue: value is not a logical: perhaps\n");
    // One bad entry spoils the whole list: the valid ones are not returned, and the numbers of the
    // call before are gone.
    EXPECT_TRUE(numbers.empty());
    // A comma inside parentheses doesn't split, and one at the end adds an empty entry.
    EXPECT_EQ(splitString("a(1,2),b, c ,"), (Texts{"a(1,2)", "b", "c", ""}));
    EXPECT_EQ(getIntegerValue(*handle, "/Q", number), "getIntegerValue: unable to find value");
}

TEST(ZaqTree, ObjectsAreCreatedAndFound) {
    const auto handle = zaqNewHandle();
    EXPECT_FALSE(zaqCreateObject(*handle, "/LIB", true));
    EXPECT_FALSE(zaqCreateObject(*handle, "/LIB/B:y", false));
    EXPECT_FALSE(zaqCreateObject(*handle, "/A:x", false));
    EXPECT_FALSE(zaqCreateParam(*handle, "/A:x/P1", "1"));
    EXPECT_FALSE(zaqCreateObject(*handle, "/A:x/B:y", false));
    EXPECT_FALSE(zaqCreateParam(*handle, "/A:x/P2", "2"));
    EXPECT_EQ(getCurrentPath(*handle), "/");
    EXPECT_EQ(zaqCreateObject(*handle, "/A:A", false),
              "zaqCreateObject: TYPE:TYPE form for singletons is not permitted");
    EXPECT_EQ(zaqCreateParam(*handle, "/C:x/P", "1"), "zaqCreateParam: parent object does not exist");
    EXPECT_EQ(zaqCreateParam(*handle, "/A:x/P1/P", "1"), "zaqCreateParam: unable to create param");

    Texts paths;
    EXPECT_FALSE(getObjectsByTypeH(*handle, "B", paths));
    // The B:y below /LIB is left out, although only /LIB itself was created as a library.
    EXPECT_EQ(paths, Texts{"/A:x/B:y"});
    EXPECT_FALSE(getObjectsByNameH(*handle, "x", paths));
    EXPECT_EQ(paths, Texts{"/A:x"});

    std::vector<zaqChildInfo> children;
    std::vector<zaqGroupInfo> groups;
    ASSERT_FALSE(getChildList(*handle, "/A:x", children, groups));
    ASSERT_EQ(groups.size(), 2u);
    // Indices point into children, which are in order of creation: P1 is 0, B:y is 1, P2 is 2.
    // Parameters form the last group, with the newest first.
    EXPECT_EQ(groups[0].indices, std::vector{1});
    EXPECT_EQ(groups[1].className, "Parameter");
    EXPECT_EQ(groups[1].indices, (std::vector{2, 0}));
    EXPECT_EQ(children[0].className, "Param");
}

TEST(ZaqTree, AChangeMakesOnlyItsAncestorsInvalid) {
    const auto handle = zaqNewHandle();
    ASSERT_FALSE(loadZAQData(*handle, {"A:", "B: x", "P = 1", "END", "C: y", "END", "END"}));
    const Texts paths = {"/", "/A", "/A/B:x", "/A/B:x/P", "/A/C:y"};
    for (const std::string& path : paths)
        for (const int code : {1, 2})
            setValid(*handle, path, code);
    ASSERT_FALSE(setStringValue(*handle, "/A/B:x/P", "2"));
    std::vector<int> codes;
    for (const std::string& path : paths)
        codes.push_back(isValid(*handle, path));
    // Codes 1 and 2 add up to 3, which C:y keeps because it isn't on the way to P. The parameter
    // and its object are left with 2, the objects above them with 1.
    EXPECT_EQ(codes, (std::vector{1, 1, 2, 2, 3}));
}

TEST(ZaqTree, TheIndexGrowsWithTheTree) {
    const auto handle = zaqNewHandle();
    const auto name = [](int i) { return "/P" + std::to_string(i); };
    for (int i = 0; i < 125; ++i)
        zaqCreateParam(*handle, name(i), "");
    // Just at the limit checked below: 41 * 3 + 3 = 126, so one more entry needs more buckets.
    EXPECT_EQ(handle->index.buckets(), 41u); // 126 entries with the root
    for (int i = 125; i < 5000; ++i)
        zaqCreateParam(*handle, name(i), "");
    EXPECT_GE(handle->index.buckets() * 3 + 3, handle->index.size());
    for (int i = 0; i < 5000; i += 2)
        EXPECT_FALSE(deleteParamH(*handle, name(i)));
    // Taking out the even numbers must not cut off odd ones that share a bucket with them.
    for (int i = 0; i < 5000; ++i)
        EXPECT_EQ(havePath(*handle, name(i)), i % 2 == 1);
}
