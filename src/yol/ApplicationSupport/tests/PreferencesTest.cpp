/*
 * Checks that choices survive saving and reloading, that read-only mode writes nothing and that
 * the temporary directory is private. Preferences is a singleton shared by the tests, so the
 * fixture points it to a fresh folder and reloads it before each one.
 */
#include "yol/ApplicationSupport/Preferences.h"

#include "testing/TestFolder.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/Directory.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

using namespace yol;

namespace {

struct PreferencesTest : FolderTest {
    Preferences& preferences = *Preferences::instance();

    PreferencesTest() {
        // The subfolder "new" does not exist yet, so saveData has to create it.
        setenv("YOL_PREFERENCES_DIR", (folder + "new").c_str(), 1);
        preferences.reload();
    }
};

} // namespace

TEST_F(PreferencesTest, ChoicesOutliveTheProgramAndThoseOfOthersStay) {
    EXPECT_TRUE(preferences.getBoolValue("Object Highlighting"));
    // Holds what could break a line of the file: a backslash before an n, a '=' and a line break.
    const std::string value = "C:\\new = 1, 2\nsecond line";
    preferences.setPrefValue("Colour Maps", value);
    preferences.setPrefValue("Object Highlighting", "Off");
    preferences.saveData();
    // Plays another program that saves a key after our last reading. The next saveData must keep
    // it, although this process has never loaded it.
    YOLFile::replaceContents(folder + "new/preferences",
                             YOLStream(folder + "new/preferences").getFileAsString() + "Of another version = 5 [mm]\n");
    preferences.setPrefValue("FontSize", "12");
    preferences.saveData();
    preferences.reload();
    EXPECT_EQ(preferences.getPrefValue("Colour Maps"), value);
    EXPECT_EQ(preferences.getIntValue("Of another version"), 5);
    EXPECT_EQ(preferences.getIntValue("FontSize"), 12);
    EXPECT_FALSE(preferences.getBoolValue("Object Highlighting"));
    // The factory value is still "On" although the user chose "Off".
    EXPECT_TRUE(preferences.getBoolValue("Object Highlighting", true));
}

TEST_F(PreferencesTest, ReadOnlyChoicesStayInMemory) {
    preferences.setReadOnly(true);
    preferences.setPrefValue("FontSize", "12");
    preferences.saveData();
    // Set back because the singleton outlives this test.
    preferences.setReadOnly(false);
    EXPECT_EQ(preferences.getIntValue("FontSize"), 12);
    EXPECT_FALSE(YOLFile::exists(folder + "new/preferences"));
}

TEST_F(PreferencesTest, TheTemporaryDirectoryIsPrivate) {
    const std::string own = preferences.getPrefValue("Temporary Directory");
    EXPECT_TRUE(own.ends_with("/"));
    // Only the owner may read, write or enter.
    EXPECT_EQ(std::filesystem::status(own).permissions(), std::filesystem::perms(0700));
    EXPECT_EQ(preferences.getPrefValue("Temporary Directory"), own);
    preferences.setPrefValue("Temporary Directory", "/data/tmp");
    EXPECT_EQ(preferences.getPrefValue("Temporary Directory"), "/data/tmp/");
}
