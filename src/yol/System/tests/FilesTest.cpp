/*
 * Checks path handling, text streams and the replacing and removing of files against a real file
 * system. The tests with a fixture work in its folder and mostly write through one class and read
 * back through another, so a failure may lie on either side. Several count the folder's entries at
 * the end to prove that no unfinished file stays behind. Devices, pipes, links and a killed child
 * process supply the failures that ordinary files do not give.
 */
#include "testing/TestFolder.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/Directory.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/FileContents.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>
#include <csignal>
#include <filesystem>
#include <fstream>

using namespace yol;

namespace {

using Files = FolderTest;

// The message of the file::error that the function throws.
std::string errorOf(const std::function<void()>& function) {
    // Only file::error is caught, so an exception of another type fails the test. The text "no
    // error" contains none of the expected paths or reasons, so an action that does not throw
    // fails as well.
    try {
        function();
    } catch (const file::error& error) {
        return error.getMessage();
    }
    return "no error";
}

} // namespace

TEST(DirectoryUtils, PathsGetOneForm) {
    // A ".." above the root vanishes, but above a relative path or a drive it has to stay.
    // Backslashes become slashes except in a path that begins with "/", where they are legal
    // characters of a name.
    const std::vector<std::pair<std::string, std::string>> cases{{"", ""},
                                                                 {"/", "/"},
                                                                 {"//a/./b//", "/a/b"},
                                                                 {"a/..", "."},
                                                                 {"a/../../b", "../b"},
                                                                 {"/../a", "/a"},
                                                                 {"./a", "a"},
                                                                 {"C:\\a\\..\\b", "C:/b"},
                                                                 {"a\\b", "a/b"},
                                                                 {"/a\\b/c", "/a\\b/c"},
                                                                 {"../../x", "../../x"},
                                                                 {"C:/..", "C:/.."}};
    for (const auto& [path, clean] : cases)
        EXPECT_EQ(DirectoryUtils::cleanDirPath(path), clean) << path;
}

TEST(YOLFile, NamesAreTakenApart) {
    // The dot belongs to the folder, so the file has no extension.
    EXPECT_EQ(YOLFile::getExtension("/a.b/file"), "");
    EXPECT_EQ(YOLFile::getExtension("/a/file.tar.GZ"), "GZ");
    EXPECT_EQ(YOLFile::getBasename("/a/file.tar.GZ"), "file.tar");
    EXPECT_EQ(YOLFile::getPath("file"), ".");
    EXPECT_EQ(YOLFile::getPath("/file"), "/");
    // The folder x need not exist: "x/.." is folded as text, not looked up.
    EXPECT_EQ(YOLFile::getFilePath("x/../file"), DirectoryUtils::getCurrentWorkingDirectory() + "/file");
}

TEST_F(Files, TextIsReadAsItWasWritten) {
    const std::string path = folder + "text";
    const std::string longLine(200000, 'x');
    // 18 is write and truncate together.
    YOLStream out(path, 18, false);
    out << "one\r\n\n" << 1.5 << "\n" << longLine;
    out.close();
    // The last line has no newline and must come back all the same, in full length, while the
    // empty second line must not get lost.
    EXPECT_EQ(YOLStream(path, 1, false).getFileAsVector(), (std::vector<std::string>{"one", "", "1.5", longLine}));
    YOLStream in(path);
    // isASCII comes first on purpose: had it moved the read position, the next line would not be
    // "one".
    EXPECT_TRUE(in.isASCII());
    EXPECT_EQ(in.getNextLine(), "one");
    // Only the first line with its CR LF is used up, so the rest begins with the newline of the
    // empty line.
    EXPECT_EQ(in.getFileAsString(), "\n1.5\n" + longLine);
    EXPECT_FALSE(in.hasInput());
}

TEST_F(Files, FailuresNameTheFileAndTheReason) {
    const std::string missing = folder + "missing/file";
    const std::string existing = folder + "existing";
    YOLStream(existing, YOLStream::write).close();
    const std::string pipe = folder + "pipe";
    // A plain open of a pipe waits for the other end. These cases therefore also show that neither
    // reading nor replacing hangs, and "No such device" begins the system's text for a pipe opened
    // for writing without a reader.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const std::vector<std::tuple<std::string, std::string, std::function<void()>>> cases{
        {missing, "No such file", [&] { YOLStream(missing, 1, false); }},
        {missing, "No such file", [&] { YOLStream(missing, 18, false); }},
        {missing, "No such file", [&] { YOLFile::replaceContents(missing, "x"); }},
        {folder, "Is a directory", [&] { YOLStream(folder, 1, false); }},
        {pipe, "not a file", [&] { YOLStream(pipe, 1, false); }}, // which nobody writes, nor reads
        {pipe, "No such device", [&] { YOLFile::replaceContents(pipe, "x"); }},
        {"/dev/zero", "not a file", [] { YOLStream("/dev/zero", 1, false); }},
        {"/dev/full", "No space left", [] { YOLFile::replaceContents("/dev/full", "x"); }},
        {"/dev/full", "No space left",
         [] {
             YOLStream stream("/dev/full", 18, false);
             stream << "x";
             // /dev/full refuses each write. A single byte can wait in the buffer until here, so
             // close has to report it.
             stream.close();
         }},
        {"/dev/full", "No space left", [] {
             YOLStream stream("/dev/full", 18, false);
             // This text is large enough to fail before close, and the error must outlive the
             // further output.
             stream << std::string(1000000, 'x') << "y";
             stream.close();
         }}};
    for (const auto& [path, reason, action] : cases) {
        const std::string message = errorOf(action);
        EXPECT_NE(message.find(path), std::string::npos) << message;
        EXPECT_NE(message.find(reason), std::string::npos) << message;
    }
}

TEST_F(Files, ReplacingKeepsRightsAndLinks) {
    const std::string path = folder + "file";
    YOLFile::replaceContents(path, "one");
    std::filesystem::permissions(path, std::filesystem::perms(0640));
    std::filesystem::create_symlink("file", folder + "link");
    // Written through the link, read through the file: had the link itself been replaced, the file
    // would still hold "one". The link's target is relative and counts from the link's own folder.
    YOLFile::replaceContents(folder + "link", "two");
    EXPECT_EQ(YOLStream(path).getFileAsString(), "two");
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0640));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2) << "the file and the link";
}

// A log that a shell has opened for the program goes on growing, whoever names it.
TEST_F(Files, WhatIsOpenIsWrittenToAndNeverReplaced) {
    const std::string log = folder + "log";
    // Without O_APPEND, print writes at the offset of this descriptor. The offset goes 5, 9, 13,
    // 18 only if the replacements move it too; otherwise the second "line" would start at 5 and
    // overwrite "one".
    const int output = ::open(log.c_str(), O_WRONLY | O_CREAT, 0600);
    ASSERT_GT(output, 0);
    const auto print = [&] { return ::write(output, "line\n", 5) == 5; };
    EXPECT_TRUE(print());
    const std::string path = "/dev/fd/" + std::to_string(output), link = folder + "link";
    std::filesystem::create_symlink(path, link);
    for (const std::string& name : {path, link})
        YOLFile::replaceContents(name, name == path ? "one\n" : "two\n");
    EXPECT_TRUE(print());
    FileReplacement byProgram(path);
    // The temporary stream closes at the end of this statement, so its text is in the unfinished
    // file before commitAll takes it over.
    std::ofstream(byProgram.getUnfinishedPath()) << "three\n";
    byProgram.commitAll();
    ::close(output);
    EXPECT_EQ(YOLStream(log).getFileAsString(), "line\none\ntwo\nline\nthree\n");
    EXPECT_TRUE(std::filesystem::is_symlink(link));
}

TEST_F(Files, ReplacingLeavesAFileToItsGroup) {
    std::vector<gid_t> groups(NGROUPS_MAX);
    groups.resize(size_t(std::max(0, getgroups(NGROUPS_MAX, groups.data()))));
    // A new file usually gets the effective group, so keeping that one would prove nothing. An
    // ordinary owner may only give a file to a group of his own, while root may use any number,
    // even one without a group.
    std::erase(groups, getegid());
    if (geteuid() == 0)
        groups.push_back(getegid() + 1);
    if (groups.empty())
        GTEST_SKIP() << "this user is in one group only";
    YOLFile::replaceContents(folder + "file", "one");
    // uid_t(-1) leaves the owner as it is.
    ASSERT_EQ(chown((folder + "file").c_str(), uid_t(-1), groups.back()), 0);
    YOLFile::replaceContents(folder + "file", "two");
    struct stat status {};
    ASSERT_EQ(stat((folder + "file").c_str(), &status), 0);
    EXPECT_EQ(status.st_gid, groups.back());
}

TEST_F(Files, AKilledWriterLeavesTheOldFileAndTheNextClearsUp) {
    YOLFile::replaceContents(folder + "/file", "old");
    const auto writeAndDie = [&] {
        FileReplacement file(folder + "/file");
        file.write("half");
        // SIGKILL cannot be caught, so no destructor clears up. EXPECT_EXIT runs this in a child
        // process, and the test itself lives on.
        std::raise(SIGKILL);
    };
    EXPECT_EXIT(writeAndDie(), testing::KilledBySignal(SIGKILL), "");
    EXPECT_EQ(YOLStream(folder + "/file").getFileAsString(), "old");
    YOLFile::replaceContents(folder + "/other", "new");
    // Just "file" and "other": what the dead writer may have left has to go, even though the next
    // one writes under a different name.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2);
}

TEST_F(Files, RemovingDoesNotFollowLinks) {
    std::filesystem::create_directories(folder + "kept");
    std::filesystem::create_directories(folder + "gone/deep");
    // Following this link while removing "gone" would delete the contents of "kept".
    std::filesystem::create_directory_symlink(folder + "kept", folder + "gone/link");
    YOLFile::replaceContents(folder + "kept/file", "x");
    EXPECT_TRUE(Directory::remove(folder + "gone/"));
    EXPECT_FALSE(YOLFile::exists(folder + "gone"));
    EXPECT_TRUE(YOLFile::exists(folder + "kept/file"));
    // The path folds to the root, which remove has to turn down.
    EXPECT_FALSE(Directory::remove("/a/.."));
}
