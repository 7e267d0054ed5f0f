/*
 * Plays a solver by writing to the file in steps while a reader follows it, and compares the calls
 * that arrive, in their order, as one text.
 */
#include "yol/TROVIO/GuiInformationReader.h"

#include "testing/TestFolder.h"
#include "yol/TROVIO/GuiInformationObserver.h"

#include <cstdlib>
#include <fstream>

namespace yol {
namespace {

struct Listener : GuiInformationObserver {
    std::string heard;

    void linesRead(const std::string&, int count) override { heard += std::to_string(count) + " lines;"; }
    void runIdentifierChanged(const std::string&, const std::string& id) override { heard += "run " + id + ";"; }
    void runInformationChanged(const std::string&, const std::array<std::string, 5>& record) override {
        // The first and last of the five fields show that none has shifted.
        heard += "info " + record[0] + "," + record[4] + ";";
    }
    void runStatusChanged(const std::string& name, const std::array<std::string, 3>& record) override {
        heard += name + " " + record[0] + " " + record[1] + ";";
    }
    void runAborted(const std::string&) override { heard += "aborted;"; }

    // Empties the text, so each check sees only what came since the one before.
    std::string take() { return std::exchange(heard, ""); }
};

TEST(GuiInformationReader, FollowsARunUntilItEnds) {
    const TestFolder folder;
    Listener listener;
    GuiInformationReader reader(true, folder.path(), "C");
    reader.addObserver(&listener);
    EXPECT_FALSE(reader.isActive());
    EXPECT_FALSE(reader.processNewLines());

    std::ofstream file(folder.file("gui-err.txt"));
    // Flushed because the reader opens the file by itself. "STAT" lacks its newline; the message
    // for people counts as a line but causes no other call.
    file << "RUN\tr1\nReading the mesh\nINFO\tr1\ta\tb\tc\td\nSTAT" << std::flush;
    EXPECT_TRUE(reader.isActive());
    EXPECT_FALSE(reader.processNewLines());
    EXPECT_EQ(listener.take(), "run r1;info r1,d;3 lines;"); // the unfinished line waits
    // The four bytes of "STAT" are looked at again, but without a complete line not even linesRead
    // is called.
    EXPECT_FALSE(reader.processNewLines());
    EXPECT_EQ(listener.take(), "");
    file << "US\tFINISHED\tcase_001.res\tr1\n" << std::flush;
    EXPECT_TRUE(reader.processNewLines());
    EXPECT_EQ(listener.take(), "C FINISHED case_001.res;1 lines;");
}

} // namespace
} // namespace yol
