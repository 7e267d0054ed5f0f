/*
 * Runs the three tools as separate processes on files in a temporary folder and checks exit
 * status, printed text and what the files hold afterwards. The fixture makes a definition file
 * with two parameters; run() starts a tool through the shell and keeps its output for the checks
 * that follow. Stored data sets are read back with a reader class and not with the tools, so a
 * fault in a tool's reading can't hide one in its writing.
 */
#include "io/DataSetWriter.h"
#include "io/reader/File.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <tuple>

namespace {

using Texts = std::vector<std::string>;

class ToolsTest : public testing::Test {
  protected:
    // Gives every test a fresh definition file with G/CNPRM, which Ombrel and Skelvor require.
    ToolsTest() {
        solverfile::DataSetWriter file(definition_);
        file.writeSlots({"G/CNPRM"}, {"first = 1", "second = 2"});
        file.close();
    }

    // Runs a tool and returns its exit status; what it prints stands in output_ then.
    int run(const std::string& tool, const std::string& arguments) {
        const std::string output = folder_.file("output");
        // The line goes through a shell, so arguments with special characters need quotes of their
        // own. Only standard output is caught, which is where run() of the tools prints a Failure.
        const int status = std::system((LUMORA_BIN "/" + tool + " " + arguments + " > " + output).c_str());
        output_ = contentsOf(output);
        return WEXITSTATUS(status);
    }
    std::string textFile(const std::string& contents) {
        // The temporary stream is closed at the end of this statement, so the text is on disk
        // before a tool starts. Each call overwrites the same file.
        std::ofstream(folder_.file("text")) << contents;
        return folder_.file("text");
    }
    Texts stored(const std::string& what) {
        const trovfile::File file(definition_);
        // The result of find() is used unchecked: ask only for data sets that must exist.
        return file.strings(*file.find(what, "EVERY", 0));
    }

    // Has to stay ahead of definition_, whose initializer uses it.
    const TestFolder folder_;
    const std::string definition_ = folder_.file("case.def");
    std::string output_;
};

TEST_F(ToolsTest, parametersGoInAndOut) {
    EXPECT_EQ(run("Skelvor", definition_ + " " + textFile("third = 3\n")), 0) << output_;
    // The second run shows that G/CNPRM_OLD isn't saved again, and that a last line without a line
    // end is kept.
    EXPECT_EQ(run("Skelvor", definition_ + " " + textFile("fourth = 4\nfifth = 5\nunfinished")), 0) << output_;
    EXPECT_EQ(stored("G/CNPRM_OLD"), (Texts{"first = 1", "second = 2"})); // what the file had at first
    EXPECT_EQ(run("Ombrel", definition_ + " " + folder_.file("out")), 0) << output_;
    EXPECT_EQ(contentsOf(folder_.file("out")), "fourth = 4\nfifth = 5\nunfinished\n");

    EXPECT_EQ(run("Skelvor", definition_ + " " + textFile("")), 1);
    // Makes 79 letters and a line end; the 79th letter is one more than readLines() accepts.
    std::string longLine(80, 'x');
    longLine.back() = '\n';
    EXPECT_EQ(run("Skelvor", definition_ + " " + textFile(longLine)), 1);
    EXPECT_EQ(output_, "Text file has lines longer than 80 characters. Stopping.\n");
    // The length 4 is given because the string would otherwise end at its first zero byte. These
    // are the bytes of "a" and a line end in UTF-16, lower byte first.
    EXPECT_EQ(run("Skelvor", definition_ + " " + textFile(std::string("a\0\n\0", 4))), 1) << "UTF-16";
    EXPECT_EQ(stored("G/CNPRM"), (Texts{"fourth = 4", "fifth = 5", "unfinished"})); // and the file isn't locked
}

TEST_F(ToolsTest, textGoesIntoAnyDataSet) {
    // The literal is split after the byte order mark because the F of FLOW is a hexadecimal digit
    // and would be taken into the escape \xbf.
    EXPECT_EQ(run("Scrivel", definition_ + " " +
                                 textFile("\xef\xbb\xbf"
                                          "FLOW: Main\nEND\n")),
              0)
        << output_;
    EXPECT_EQ(stored("G/COMMANDS"), (Texts{"FLOW: Main", "END"}));
    // The single quotes keep the shell from consuming the backslash, which Scrivel turns into a
    // slash.
    EXPECT_EQ(run("Scrivel", definition_ + " " + textFile("note\n") + " 'G\\NOTE'"), 0) << output_;
    EXPECT_EQ(stored("G/NOTE"), Texts{"note"});
}

TEST_F(ToolsTest, failuresHaveAStatus) {
    EXPECT_EQ(run("Ombrel", definition_), 1);
    EXPECT_NE(output_.find("<flow solver input file> <parameters file>"), std::string::npos);
    // The definition file opens here, so the failure comes from the text file.
    EXPECT_EQ(run("Scrivel", definition_ + " " + folder_.file("missing")), 1);
    EXPECT_EQ(output_, "Failed to open Command File\n");
    EXPECT_EQ(run("Scrivel", definition_ + " /"), 1); // a folder opens, but can't be read
    EXPECT_EQ(output_, "Failed to read text file\n");
}

// Arguments exchanged or mistyped: a failure, and all files are as they were.
TEST_F(ToolsTest, noSlipOfTheHandCostsAFile) {
    const std::string blank = folder_.file("blank"), text = textFile("parameters\n"),
                      missing = folder_.file("mistyped.def");
    // `empty` has no bytes at all and isn't accepted as a definition file; `bare` is a proper one
    // that lacks G/CNPRM, so it opens and fails only when read.
    const std::string empty = folder_.file("empty.def"), bare = folder_.file("bare.def");
    std::ofstream(empty) << "";
    std::ofstream(blank) << " \n\r\n";
    solverfile::DataSetWriter(bare).writeSlots({"G/OTHER"}, {"no parameters"});
    const std::string definition = contentsOf(definition_), other = contentsOf(bare);

    // Tool, first argument, second argument and expected status. Library codes come from opening
    // or reading the definition file; 1 is the default of Failure, here for a refused second
    // argument.
    const std::tuple<const char*, std::string, std::string, int> slips[] = {
        {"Ombrel", text, definition_, solverfile::IO_BAD_FILE},
        {"Ombrel", missing, definition_, solverfile::IO_NO_FILE},
        {"Ombrel", missing, text, solverfile::IO_NO_FILE},
        {"Ombrel", bare, text, solverfile::IO_NOT_FOUND},
        {"Ombrel", definition_, definition_, 1},
        {"Ombrel", definition_, bare, 1},
        {"Skelvor", text, definition_, solverfile::IO_BAD_FILE},
        {"Skelvor", missing, text, solverfile::IO_NO_FILE},
        {"Skelvor", definition_, bare, 1},
        {"Scrivel", text, definition_, solverfile::IO_BAD_FILE},
        {"Scrivel", missing, text, solverfile::IO_NO_FILE},
        {"Scrivel", empty, text, solverfile::IO_BAD_FILE},
        {"Scrivel", definition_, empty, 1},
        {"Scrivel", definition_, blank, 1},
        {"Skelvor", definition_, blank, 1},
        {"Scrivel", definition_, definition_, 1},
    };
    // The files aren't made anew between the rows, so damage done by one row shows up in the later
    // ones too; the trace names the row that came first.
    for (const auto& [tool, first, second, status] : slips) {
        SCOPED_TRACE(std::string(tool) + " " + first + " " + second);
        EXPECT_EQ(run(tool, first + " " + second), status);
        EXPECT_NE(output_, "");
        EXPECT_EQ(contentsOf(definition_), definition);
        EXPECT_EQ(contentsOf(bare), other);
        EXPECT_EQ(contentsOf(text), "parameters\n");
        EXPECT_EQ(contentsOf(empty), "");
        EXPECT_FALSE(std::filesystem::exists(missing));
    }
}

} // namespace
