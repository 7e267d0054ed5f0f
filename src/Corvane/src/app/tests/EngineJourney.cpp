// The engine program as its users meet it: result codes, interruptions, and a GUI at the other end of a socket.
#include "io/samples/Cases.h"
#include "io/samples/SolverRun.h"
#include "testing/TestFolder.h"
#include "yol/System/ChannelCodec.h"
#include "yol/System/ExternalProcess.h"
#include "yol/System/Socket.h"
#include "yol/ZAQCore/CommandFile.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

using namespace yol;
using namespace std::chrono_literals;

namespace {

// Runs the real program in the folder of the test, either to its end through the shell or in the
// background. XDG_STATE_HOME leads to the same folder, so the tests find the state that the
// program saves under "lumora/" there.
class EngineJourney : public FolderTest {
  protected:
    // GoogleTest makes a new fixture for each test, so each one writes its own "duct.res" before
    // it begins.
    EngineJourney() { resultswriter::writeDuct(folder + "duct.res", 2); }

    // The program's result; what it prints is in "output.txt" and "errors.txt".
    int run(const std::string& arguments, const std::string& input = "") const {
        // Standard input is a file, empty unless the test gives a text, so a console run reaches
        // the end of its input and doesn't wait for a keyboard.
        write("input.txt", input);
        const int code = shell("XDG_STATE_HOME=" + folder + " " LUMORA_BIN "/engine " + arguments +
                               " < input.txt > output.txt 2> errors.txt");
        // An exit code arrives as 0 to 255, and the cast brings the sign back: 251 becomes -5. If
        // the shell call itself fails, the result is -100, which no test expects.
        return code < 0 ? -100 : static_cast<signed char>(code);
    }
    // Returns while the program is still running; the caller has to wait for its end. The output
    // is left readable because readPort takes the port from it.
    void start(ExternalProcess& engine, const std::vector<std::string>& arguments) const {
        ExternalProcess::Options options;
        options.directory = folder;
        options.output = ExternalProcess::Options::readable;
        // The token has to be the one that the constructor of Gui sends with its HELLO.
        options.environment = {"XDG_STATE_HOME=" + folder, "YOL_ENGINE_TOKEN=secret",
                               "POST_SOLMON_UPDATE_INTERVAL=500"};
        std::vector<std::string> command = {LUMORA_BIN "/engine"};
        command.insert(command.end(), arguments.begin(), arguments.end());
        engine.start(command, options);
    }
    // Gives up after 2000 rounds of 10 ms, about 20 seconds, and then returns without a failure of
    // its own.
    void waitFor(const std::string& file) const {
        for (int i = 0; i < 2000 && !std::filesystem::exists(folder + file); ++i)
            std::this_thread::sleep_for(10ms);
    }
};

// The other end of the command channel.
class Gui {
  public:
    // The members are initialised before this body runs, so ask can use the codec and the counter
    // already. HELLO gets the id 1, and its answer is read before the constructor returns.
    explicit Gui(unsigned short port) : socket_("127.0.0.1", port) { ask("HELLO", "1\nsecret"); }

    // Only sends. Each call must be followed by one read of its answer, through interrupt or not
    // at all by ask, since answers are taken in the order in which they come.
    void send(const std::string& kind, const std::string& payload) {
        const std::string bytes = ChannelCodec::encode({kind, ++id_, payload});
        socket_.sendChar(bytes.data(), static_cast<int>(bytes.size()));
    }
    // Stops the newest text.
    std::string interrupt() {
        // The id is not raised, because the frame has to name the request that is to stop. What
        // comes back is the answer to that request, such as "DONE interrupted", so this belongs
        // after a send whose answer is still unread.
        const std::string bytes = ChannelCodec::encode({"INTERRUPT", id_, "1"});
        socket_.sendChar(bytes.data(), static_cast<int>(bytes.size()));
        return receive();
    }
    // receive doesn't look at ids: an answer left unread from an earlier send would be taken for
    // the answer to this request.
    std::string ask(const std::string& kind, const std::string& payload) {
        send(kind, payload);
        return receive();
    }
    // Collects the payloads of ERROR frames, one to a line, over the whole connection. A test that
    // cares about a later stretch only has to clear it first.
    std::string errors;

  private:
    // The next answer, past errors and progress that come before it.
    std::string receive() {
        static const std::set<std::string> answers = {"HELLO", "DONE", "ANSWER", "FAIL", "QUIT"};
        ChannelFrame frame;
        char data[4096];
        while (true) {
            // Frames that are complete already are used up before the socket is read again, as one
            // read can bring several frames or a part of one. Reading first could block while the
            // answer lies ready in the codec.
            while (codec_.next(frame)) {
                if (answers.contains(frame.kind))
                    return frame.kind + " " + frame.payload;
                if (frame.kind == "ERROR")
                    errors += frame.payload + "\n";
            }
            // A count of zero or less is taken for the end of the connection. "closed" equals none
            // of the expected answers, so a lost engine shows up as a failed check.
            const int count = socket_.recvSome(data, sizeof data);
            if (count <= 0)
                return "closed";
            codec_.feed(data, static_cast<size_t>(count));
        }
    }

    Socket socket_;
    ChannelCodec codec_;
    uint64_t id_ = 0;
};

// With "-p 0" the test doesn't know the port beforehand, so it is read from the output of the
// engine. Lines before the announcement are skipped, and "YOL-ENGINE-PORT 4711" gives 4711.
unsigned short readPort(ExternalProcess& engine) {
    std::string line;
    const std::string announcement = "YOL-ENGINE-PORT ";
    while (engine.readLine(line, 20000) && !line.starts_with(announcement))
        ;
    return static_cast<unsigned short>(std::atoi(line.substr(announcement.size()).c_str()));
}

} // namespace

// The results tell kinds of failure apart: -1 for wrong arguments, -2 for a command file that is
// missing, -3 for a port that can't be listened on, and -5 for a command or a results file that
// fails during the run.
TEST_F(EngineJourney, EndsWithAnHonestResult) {
    write("good.cse", "> load filename=duct.res\n");
    write("bad.cse", "PLANE: Before\nEND\n> nonsense\nPLANE: After\nEND\n");
    // The unknown action comes after quit here, so the result 0 shows that nothing behind quit is
    // carried out.
    write("quit.cse", "PLANE: Before\nEND\n> quit\n> nonsense\n");
    write("damaged.res", "nothing");
    write("macros.cse", "#@macro Rise\n#@zaq PLANE: P\n#@zaq END\n");
    ::setenv("TROVPOST_USER_MACROS", (folder + "macros.cse").c_str(), 1);
    // Starts as 0 and is read again in the table below, where it holds the port that the socket
    // got. The socket lives until the test ends, which keeps the port taken for the run that must
    // give -3.
    unsigned short takenPort = 0;
    const Socket other(takenPort);
    const struct {
        std::string arguments;
        int result;
        const char* error;
    } runs[] = {
        {"-h", 0, ""},
        {"-b good.cse", 0, ""},
        {"-b quit.cse", 0, ""},
        {"-c", 0, ""},
        {"-wrong", -1, "'-wrong'"},
        {"-p", -1, "-p"},
        {"-b missing.cse", -2, "missing.cse"},
        {"-g -p " + std::to_string(takenPort), -3, "cannot listen"},
        {"-b bad.cse", -5, "bad.cse, line 3: Action 'nonsense' is not known."},
        {"-b damaged.res good.cse", -5, "damaged.res"},
    };
    for (const auto& each : runs) {
        EXPECT_EQ(run(each.arguments), each.result) << each.arguments << "\n" << read("errors.txt");
        // An empty text is found at position 0, so this check holds for the good runs in any case.
        EXPECT_NE(read("errors.txt").find(each.error), std::string::npos) << read("errors.txt");
        // This is the check that matters for the good runs: errors are printed exactly when the
        // result is not 0.
        EXPECT_EQ(each.result == 0, read("errors.txt").empty()) << each.arguments << "\n" << read("errors.txt");
    }
    ::unsetenv("TROVPOST_USER_MACROS");
}

TEST_F(EngineJourney, OddPreferencesAreLeftOut) {
    // The C++ text doubles the backslash, so the file holds a backslash and an "n" within one
    // line, not a line break.
    write("preferences",
          "Viewer Background Colour = nonsense\nDefault Colour Map = a\\nb\nViewer Axis Visibility = a\\nb\n");
    write("good.cse", "> load filename=duct.res\nPLANE:P\nEND\n");
    ::setenv("YOL_PREFERENCES_DIR", folder.c_str(), 1);
    // A bad preference costs a warning only. It doesn't make the result -5, as a bad command in
    // the script would.
    EXPECT_EQ(run("-b good.cse"), 0);
    ::unsetenv("YOL_PREFERENCES_DIR");
    for (const char* name : {"Viewer Background Colour", "Default Colour Map", "Viewer Axis Visibility"})
        EXPECT_NE(read("errors.txt").find("The preference '" + std::string(name) + "' is left out."), std::string::npos)
            << read("errors.txt");
}

// A script would take what was written for what it asked. At the console the user sees the warning and goes on.
TEST_F(EngineJourney, ABatchRunEndsWhereItCantDoWhatItWasAsked) {
    // Every chart text begins with this one, so a case can cut it off by its length and put
    // another line in its place.
    const std::string line = "LINE:L\n Point 1 = 0.1, 0.5, 0.5\n Point 2 = 0.9, 0.5, 0.5\nEND\n";
    const std::string chart = line +
                              "CHART:C\n Default Chart X Variable = X\n Default Chart Y Variable = %\n CHART SERIES:S\n"
                              "  Location = L\n END\nEND\n> export chart, chart name=C, filename=c.csv, overwrite=on\n";
    const std::string table = "TABLE:T\n TABLE CELLS:\n  B2 = \"=area()@%\"\n END\nEND\n> table save=t.csv, name=T\n";
    const auto coloured = [](const std::string& variable) {
        return "PLANE:P\n Colour Mode = Variable\n Colour Variable = " + variable + "\nEND\n> show P\n";
    };
    // Takes the text by value, so the template itself stays as it is, and fills the first gap
    // only. An empty word removes the mark, which makes the case without a Y variable. A text
    // without a mark would make replace throw.
    const auto with = [](std::string text, const char* word) { return text.replace(text.find('%'), 1, word); };
    write("empty.cst", "# nothing\n");
    // The signature of a PNG file with nothing behind it: the file exists, but there is no picture
    // to read.
    write("cut.png", "\x89PNG\r\n\x1a\n");
    const struct {
        std::string commands;
        const char* message; // null: it is done
    } cases[] = {
        {"> load timestep=99\n", "line 2: "},
        {"> load timestep=100\n", nullptr},
        {"> load timestep=100, case=Case dutc\n", "line 2: There is no case 'Case dutc'. Did you mean 'Case duct'?"},
        {"DATA READER:\n Domains to Load = Dcut\nEND\n> load filename=duct.res\n",
         "duct.res' are loaded: 'Dcut' is none of them. Did you mean 'Duct'?"},
        {"> highlight regionlist=Inlte\n", "line 2: 'Inlte' is not highlighted: there is no such region."},
        {"> show Inlet, Nowhere\n", "line 2: Objects that don't exist are not shown or hidden: Nowhere."},
        {"> hide Nowhere\n", nullptr},
        {"> hide Inlte\n", "Did you mean 'Inlet' or 'inlet'?"},
        {"> delete Nowhere\n", nullptr},
        {"PLANE:Middle\nEND\n> delete Midle\n", "Did you mean 'Middle'?"},
        {"DATA READER:\n CASE:Case duct\n  BOUNDARY:Inlte\n   Visibility = On\n  END\n END\nEND\n",
         "'Case duct' has no BOUNDARY 'Inlte'. Did you mean 'Inlet'?"},
        {"DATA READER:\n CASE COMPARISON:\n  Mode Is Active = On\n  Case Name 1 = Case duct\n  Case Name 2 = X\n END\n"
         "END\n",
         "'Case duct' and 'X' cannot be compared"},
        {"> toggle Nowhere\n", "line 2: "},
        {with(chart, "Presure"), "line 13: The chart 'C' has no values for the series 'S'. Did you mean 'Pressure'?"},
        {with(chart, ""), "line 13: The chart 'C' has no values for the series 'S'. No 'Chart Y Variable' is given."},
        {with(chart, "Pressure"), nullptr},
        {"LINE:L\n Point 1 = 7, 7, 7\n Point 2 = 8, 8, 8\nEND\n" + with(chart, "Pressure").substr(line.size()),
         "line 13: The chart 'C' has no values for the series 'S'.\n"}, // outside of the duct
        {with(table, "Nowhere"), "line 7: T: the cell B2 can't be computed."},
        {with(table, "Inlet"), nullptr},
        {coloured("Presure"), "line 6: Couldn't find variable Presure for P. Did you mean 'Pressure'?"},
        {coloured("Pressure"), nullptr},
        {coloured("Pressure") + "> unload case=Case duct\n", nullptr},
        {"SURFACE GROUP:G\n Location List = Inlet, Outlt\nEND\n> show G\n", "'Outlt'"},
        {"STREAMLINE:S\n Location List = Inlet\n Streamline Direction = Sideways\nEND\n",
         "'Sideways' is none of the known values (Forward, Backward, Forward and Backward)"},
        {"PLANE:P\n Visibilty = Off\nEND\n", "line 3: 'Visibilty' is not a parameter of PLANE objects ('/PLANE:P')."},
        {"PLANE:P\n Colour Map = Greyscale\nEND\n", nullptr},
        {"CONTOUR:C\nEND\n", "line 2: C shows nothing"},
        {"> report save=page.htm\n",
         "line 2: Invalid parameter in report action: 'save=page.htm'. Did you mean 'name="},
        {"SURFACE GROUP:G\nEND\n> show G\n", "G shows nothing"},
        {"> load filename=empty.cst\n", "line 2: "},
        {"> load filename=duct.res, multifile=apend\n", "'multifile=apend'"},
        {"> load filename=duct.res, lengthUnit=furlongish\n", "'lengthunit=furlongish'"},
        {"> animate goto=end\n", "'end'"},
        {"> animate goto=9\n", "no keyframes"},
        {"> animate new=K\n> animate new=L\n> animate goto=99999\n", "There is no frame 99999"},
        {"ANIMATION:\n MPEG Size = 640x480\nEND\n", "'640x480' is none of the known values (320 x 240, "},
        {"> solmon directory=.\n", "Unable to start monitoring"},
        {"> report showitem=Presure Table\n", "'Presure Table'"},
        {"> report hideitem=Presure Table\n", "'Presure Table'"},
        {"> report settemplate=nofile.cse\n", "There is no file 'nofile.cse'."},
        {"> report deletetemplate=Presure\n", "Specified template (Presure) does not exist."},
        {"CHART:C\nEND\n> chart print, chart name=C, filename=c.png\n", "The chart 'C' has no series."},
        {"TABLE:T\n TABLE CELLS:\n  A1 = \"=1/0\"\n END\nEND\n> table save=t.csv, name=T\n",
         "line 7: T: the cell A1 can't be computed. '1/0' has no value."},
        {"PLANE:P\n Apply Texture = On\n Texture Type = Custom\n Texture File = cut.png\nEND\n> show P\n"
         "> print p.png, width=20, height=20\n",
         "Could not read picture file"},
        {"PLANE:P\n Apply Texture = On\n Texture Type = Custom\n Texture File = no.png\nEND\n> show P\n",
         "'P' is drawn without its texture: there is no file "},
        {"CHART:C\nEND\n> chart print, x size=wide\n", "'x size=wide'"},
        {"> readstate filename=empty.cst, mode=overwrite\n", "holds no state"},
        {"REPORT:\n TITLE PAGE:\n  Report Title = T\n END\nEND\n",
         "line 2: TITLE PAGE has no effect within '/REPORT': it belongs outside all other objects."},
        {"ISO CLIP:C\n Location List = Walls\nEND\nISO CLIP LIMITER:L\nEND\n",
         "line 5: ISO CLIP LIMITER has no effect here: it belongs into '/ISO CLIP'."},
        {"OUTPUT SETTINGS:\n Fit Views = On\nEND\n",
         "OUTPUT SETTINGS has no effect here: it belongs into an object such as '/REPORT/PUBLISH'."},
        {"UNIT SYSTEM: Mine\n Preferred Units System = CGS\nEND\n",
         "UNIT SYSTEM has no effect with a name: write 'UNIT SYSTEM:' in place of 'UNIT SYSTEM: Mine'."},
        {"CALCULATOR: CALCULATOR\n Function = area\nEND\nREPORT:\n PUBLISH:\n  OUTPUT SETTINGS:\n   Fit Views = On\n"
         "  END\n END\nEND\nVIEW:V\n CAMERA:\n  Scale = 2\n END\n OBJECT REPORT OPTIONS:\n  Report Caption = V\n"
         " END\nEND\n",
         nullptr},
        {"CASE COMPARISON:\nEND\n", "line 2: CASE COMPARISON has no effect here: it belongs into '/DATA READER'."},
        {"COMMAND FILE:\n TROV Post Version = 18.2\nEND\nEXPRESSIONS:\n A = 3 [m]\nEND\n",
         "line 5: EXPRESSIONS has no effect here: it belongs into '/LIBRARY/WYL'."},
        {"/DATA READER/CASE COMPARISON:\nEND\n", "line 2: A path is no block."},
        {"SURFACE GROUP:G\n Location List = Inlet\n Domain List = Duct, Dcut\nEND\n> show G\n",
         "G: there is no domain 'Dcut'. Did you mean 'Duct'?"},
        {"EXPORT:\n Location List = Inlet\n Variable List = Pressure\n Export Coord Frame = Turnt\nEND\n"
         "> export filename=e.csv, overwrite=on\n",
         "Invalid Coordinate frame"},
        {"EXPORT:\n Location List = Inlet\n Domain List = Duct\nEND\n> export filename=e.csv, overwrite=on\n",
         "all domains of its locations"},
        {"EXPORT:\n Export Type = STL\n Location List = Inlet, Outlet\nEND\n> export filename=e.stl, overwrite=on\n",
         "Not exported: Outlet"},
        {"EXPORT:\n VORYN File Format = XML\nEND\n", "'XML' is none of the known values (VORYN, Simulation)"},
        {"> forceupdate Nowhere\n", "line 2: Action 'forceupdate': there is no object 'Nowhere'."},
        {"> load timestep=100\n> undo\n", "line 3: There is nothing to undo."},
        {"PLANE:P\nEND\n> undo\n> redo\n", nullptr},
        {"PLANE:P\n OBJECT VIEW TRANSFORM:\n END\nEND\nLIBRARY:\n WYL:\n  EXPRESSIONS:\n   A = 3 [m]\n  END\n "
         "END\nEND\n",
         nullptr},
    };
    for (const auto& [commands, message] : cases) {
        // The savestate at the end shows how far a run got. In a batch run "after.cst" may exist
        // only if no message is expected; on the console it must exist in each case.
        const std::string text =
            "> load filename=duct.res\n" + commands + "> savestate filename=after.cst, mode=overwrite\n";
        // Removed before both runs, so that a file left by an earlier one can't pass for the
        // result of this one.
        std::filesystem::remove(folder + "after.cst");
        write("a.cse", text);
        EXPECT_EQ(run("-b a.cse"), message ? -5 : 0) << commands << read("errors.txt");
        EXPECT_EQ(std::filesystem::exists(folder + "after.cst"), !message) << commands;
        EXPECT_NE(read("errors.txt").find(message ? message : ""), std::string::npos) << read("errors.txt");
        std::filesystem::remove(folder + "after.cst");
        // The same commands come through standard input now. The console goes on after a failure,
        // so the result is 0 even where the batch run gave -5.
        EXPECT_EQ(run("-c", text), 0);
        EXPECT_TRUE(std::filesystem::exists(folder + "after.cst")) << commands;
        // To hide or delete a name that doesn't exist is no failure, but it is warned of. For
        // these cases a null message means that the batch run ends with 0 while the errors are not
        // empty.
        const bool warns = commands.starts_with("> hide") || commands.starts_with("> delete");
        EXPECT_EQ(read("errors.txt").empty(), !message && !warns) << read("errors.txt");
    }
}

TEST_F(EngineJourney, ABatchRunUndoesToo) {
    // Both blocks set X of the same plane. The undo takes back the second one only, so the state
    // saved after it must hold 0.5 again.
    write("a.cse", "PLANE:P\n X = 0.5 [m]\nEND\nPLANE:P\n X = 1 [m]\nEND\n> undo\n> savestate filename=a.cst\n");
    EXPECT_EQ(run("-b a.cse"), 0) << read("errors.txt");
    EXPECT_NE(read("a.cst").find("X = 0.5 [m]"), std::string::npos);
}

// What a command names may come after it.
TEST_F(EngineJourney, ABatchRunEndsWithTheNamesThatStayWrong) {
    const std::string table = "TABLE:T\n TABLE CELLS:\n  A1 = \"=area()@P\"\n END\nEND\n> load filename=duct.res\n";
    // The plane follows the table that names it, and the cell counts as right once P is there.
    // That P is deleted afterwards must not turn the result into a failure.
    write("plane.cse", table + "PLANE:P\nEND\n> delete P\n");
    EXPECT_EQ(run("-b plane.cse"), 0) << read("errors.txt");
    write("table.cse", table);
    EXPECT_EQ(run("-b table.cse"), -5);
    EXPECT_NE(read("errors.txt").find("table.cse, line 1: T: the cell A1 can't be computed."), std::string::npos)
        << read("errors.txt");

    const struct {
        std::string commands, mended; // by what comes later
        const char* message;
    } names[] = {
        {"PLANE:P\n Colour Map = Mine\nEND\n", "COLOUR MAP:Mine\nEND\n",
         "'Colour Map' of '/PLANE:P': there is no 'Mine'."},
        {"VIEW:View 1\n Object Visibility List = /PLANE:P\nEND\n", "PLANE:P\nEND\n", "'View 1' can't show '/PLANE:P'"},
        {"VIEWPORT MANAGER:\n Viewport 1 View = Mine\nEND\n", "VIEW:Mine\nEND\n", "There is no view 'Mine'."},
        {"VIEW:View 1\n Valid Case = Case dutc\nEND\n", "VIEW:View 1\n Valid Case = duct\nEND\n",
         "'Valid Case' of '/VIEW:View 1': there is no 'Case dutc'. Did you mean 'Case duct'?"},
        {"REPORT:\n Report Items = /TITLE PAGE, T\nEND\n", "TABLE:T\nEND\n",
         "The report can't show 'T': there is no such object."},
    };
    for (const auto& [commands, mended, message] : names) {
        write("names.cse", "> load filename=duct.res\n" + commands + mended);
        EXPECT_EQ(run("-b names.cse"), 0) << read("errors.txt");
        write("names.cse", "> load filename=duct.res\n" + commands);
        EXPECT_EQ(run("-b names.cse"), -5) << commands;
        EXPECT_NE(read("errors.txt").find("names.cse, line 2: " + std::string(message)), std::string::npos)
            << read("errors.txt");
    }
}

// The report is there, but it lacks what it is for.
TEST_F(EngineJourney, ABatchRunTellsOfWrongCellsInItsReport) {
    // "Inlett" is misspelt on purpose, so the cell can't be computed when the report is made.
    const std::string table = "TABLE:T\n TABLE CELLS:\n  A1 = \"=area()@Inlett\"\n END\nEND\n";
    for (const char* file : {"session.cse", "state.cst"}) {
        write(file, table);
        EXPECT_EQ(run("-b -r " + std::string(file) + " -o . -n " + file + " duct.res"), -5) << file;
        EXPECT_NE(read("errors.txt").find("T: the cell A1 can't be computed."), std::string::npos)
            << read("errors.txt");
        // The option -n gets the name of the script, so the reports are "session.cse.htm" and
        // "state.cst.htm" and neither can stand in for the other. They must exist although the
        // result is -5.
        EXPECT_TRUE(std::filesystem::exists(folder + file + ".htm")) << file;
    }
}

// Opening a named pipe normally blocks until the other end is opened too. An engine that simply
// opened one of these would never return, and the test would stand still.
TEST_F(EngineJourney, NoPipeHoldsIt) {
    // An ASSERT, because without the pipes the commands below would fail for missing files and the
    // checks would prove nothing.
    ASSERT_EQ(shell("mkfifo preferences pipe.res pipe.cst pipe.cse pipe.can pipe.csv pipe.html pipe.stl"), 0);
    for (const char* command :
         {"load filename=pipe.res", "readstate filename=pipe.cst", "readsession filename=pipe.cse",
          "animate load, filename=pipe.can", "table load=pipe.csv, name=T", "comment load=pipe.html, name=N",
          "import type=Generic, filename=pipe.csv", "import type=STL, filename=pipe.stl, file units=m",
          "savestate filename=pipe.cst, mode=overwrite"}) {
        write("a.cse", "> " + std::string(command) + "\n");
        EXPECT_EQ(run("-b a.cse"), -5) << command;
    }
    // "/dev/stdin" leads to "input.txt" here, which is a plain file, so a session from there must
    // still be accepted.
    EXPECT_EQ(run("-b -s /dev/stdin", "> load filename=duct.res\n"), 0) << read("errors.txt");
    write("a.cse", "> load filename=duct.res\n");
    ::setenv("YOL_PREFERENCES_DIR", folder.c_str(), 1);
    // The pipe named "preferences" from above is now the preferences file. It is refused with a
    // message, but the run goes on without it and ends with 0.
    EXPECT_EQ(run("-b a.cse"), 0);
    ::unsetenv("YOL_PREFERENCES_DIR");
    EXPECT_NE(read("errors.txt").find("It is a pipe or a device"), std::string::npos) << read("errors.txt");
}

TEST_F(EngineJourney, TheConsoleGoesOnAfterAnErrorInASession) {
    write("bad.cse", "PLANE: Before\nEND\n> nonsense\nPLANE: After\nEND\n");
    // The error ends the session but not the console. What the session made before it stays
    // ("Before"), the rest of the session is dropped ("After"), and what is typed next is carried
    // out ("Typed").
    run("-c",
        "> readsession filename=bad.cse\nPLANE: Typed\nEND\n> savestate filename=a.cst\n> quit\nPLANE: Late\nEND\n"
        "> savestate filename=late.cst\n");
    const std::string state = read("a.cst");
    EXPECT_NE(state.find("PLANE:Before"), std::string::npos);
    EXPECT_NE(state.find("PLANE:Typed"), std::string::npos);
    EXPECT_EQ(state.find("PLANE:After"), std::string::npos);
    // This savestate was typed after quit, so it must not have run.
    EXPECT_FALSE(std::filesystem::exists(folder + "late.cst"));
}

TEST_F(EngineJourney, ACameraLooksToTheSamePlaceOnTheConsoleAndInABatchRun) {
    // Both runs write to "a.cst", hence the overwrite mode; the first camera is read before the
    // second run replaces the file.
    const std::string text = "> load filename=duct.res\n> load case=Case duct\nVIEW: View 1\n  CAMERA:\n    Scale = 3\n"
                             "  END\nEND\n> savestate filename=a.cst, mode=overwrite\n";
    // Takes the first camera of the state, from "CAMERA:" up to its END. If there is none, substr
    // throws and the test fails.
    const auto getCamera = [&] {
        const std::string state = read("a.cst");
        const size_t begin = state.find("CAMERA:");
        return state.substr(begin, state.find("END", begin) - begin);
    };
    write("a.cse", text);
    EXPECT_EQ(run("-b a.cse"), 0) << read("errors.txt");
    const std::string camera = getCamera();
    // Makes sure that the piece is the camera that was set: two equal but wrong pieces would pass
    // the comparison below.
    EXPECT_NE(camera.find("Scale = 3"), std::string::npos);
    run("-c", text + "> quit\n");
    EXPECT_EQ(getCamera(), camera);
}

// At the end of a login several engines end at the same moment.
TEST_F(EngineJourney, SignalsStopLongWorkAndSaveTheState) {
    // Far more forced loads than an engine gets through before the signal, so that it is stopped
    // in the middle of its work.
    std::string work;
    for (int i = 0; i < 20000; ++i)
        work += "> load filename=duct.res, force_reload=true\n";
    ExternalProcess engines[2];
    // The name serves for the script, for the file that reports readiness and, as a number, for
    // the index of the engine. "ready0.cst" is saved after the plane is made and before the long
    // work begins, so once it exists the state holds what the dump must contain.
    for (const std::string name : {"0", "1"}) {
        write(name + ".cse",
              "> load filename=duct.res\nPLANE: Mine\nEND\n> savestate filename=ready" + name + ".cst\n" + work);
        start(engines[std::stoi(name)], {"-b", name + ".cse"});
    }
    waitFor("ready0.cst");
    waitFor("ready1.cst");
    const auto begin = std::chrono::steady_clock::now();
    // Both get the signal before either is waited for, so that they save at about the same time
    // and want the same file name.
    for (const ExternalProcess& engine : engines)
        ::kill(engine.getProcessId(), SIGINT);
    for (ExternalProcess& engine : engines) {
        const auto end = engine.waitForEnd();
        // The time counts from the common start, so both engines together have to end within the 9
        // seconds.
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 9s) << end.str();
    }
    // The second engine to save has to take "dump_1.cst" and must not write over the dump of the
    // first.
    for (const char* dump : {"lumora/dump.cst", "lumora/dump_1.cst"})
        EXPECT_NE(read(dump).find("PLANE:Mine"), std::string::npos) << dump;

    const std::string saved = read("lumora/dump.cst");
    // A dump can be run as a batch script. Neither this run nor a console run with an unknown
    // action may replace it, which the last check compares.
    EXPECT_EQ(run("-b lumora/dump.cst"), 0) << read("errors.txt");
    EXPECT_EQ(run("-c", "> foo\n"), 0);
    EXPECT_EQ(read("lumora/dump.cst"), saved);
}

TEST_F(EngineJourney, KilledWhileItSavesItLeavesAWholeFile) {
    std::string session;
    // Many planes make the file large, so that writing it takes long enough for a kill to fall
    // into it.
    for (int i = 0; i < 2000; ++i)
        session += "PLANE: Plane " + std::to_string(i) + "\nEND\n";
    write("whole.cse", session + "> savestate filename=a.cst\n");
    ASSERT_EQ(run("-b whole.cse"), 0) << read("errors.txt");
    // The first line holds the date and differs between runs, so only the text from the first line
    // break on counts. Without a line break, min keeps the start within the text and the result is
    // empty.
    const auto withoutDate = [](const std::string& text) {
        return text.substr(std::min(text.find('\n'), text.size()));
    };
    const std::string whole = withoutDate(read("a.cst"));
    // "whole.cse" has been written already, so only the second script gets these. It makes the
    // same planes and then saves the same state 500 times.
    for (int i = 0; i < 500; ++i)
        session += "> savestate filename=a.cst, mode=overwrite\n";
    write("again.cse", session);
    for (int i = 0; i < 5; ++i) {
        // The time of the file changes when the new engine has saved for the first time. Waiting
        // for that puts the kill among the saves and not into the making of the planes.
        const auto before = std::filesystem::last_write_time(folder + "a.cst");
        ExternalProcess engine;
        start(engine, {"-b", "again.cse"});
        while (std::filesystem::last_write_time(folder + "a.cst") == before)
            std::this_thread::sleep_for(1ms);
        // Delays of 0, 7, 14, 21 and 28 ms let the kills fall into different moments of saving.
        std::this_thread::sleep_for(std::chrono::milliseconds(7 * i));
        ::kill(engine.getProcessId(), SIGKILL);
        engine.waitForEnd();
        // EXPECT_EQ would print both long texts on a failure; this way only the number of the kill
        // is shown.
        EXPECT_TRUE(withoutDate(read("a.cst")) == whole) << "after kill " << i;
    }
}

TEST_F(EngineJourney, AGuiDrivesIt) {
    ExternalProcess engine;
    start(engine, {"-g", "-p", "0"});
    Gui gui(readPort(engine));

    EXPECT_EQ(gui.ask("ZAQ", "DATA READER:\n  Append Results = false\nEND\n\n>load filename=" + folder +
                                 "duct.res, force_reload=true\n"),
              "DONE ok");
    // Each answer is only the beginning of what follows "ANSWER ", as some replies go on. 2 [m] +
    // 50 [cm] is 2 + 0.5 = 2.5 [m], while metres and seconds can't be added: the query then
    // answers "ERROR" and is not refused with FAIL.
    const std::pair<const char*, const char*> queries[] = {
        {"results file count", "1"},
        {"timestep of final state, Case duct", "100"},
        {"is file TBR, Case duct", "false"},
        {"variable range, Pressure", "100 [Pa],120 [Pa]"},
        {"evaluate expression, 2 [m] + 50 [cm]", "2.5 [m]"},
        {"evaluate expression, 2 [m] + 1 [s]", "ERROR"},
        {"domains for locations, Inlet", "Inlet|Duct"},
        {"default colour map name", "Rainbow"},
        {"text query, Number of Nodes, \"\", \"Case duct\"", "12"},
    };
    for (const auto& [query, answer] : queries)
        EXPECT_TRUE(gui.ask("QUERY", query).starts_with(std::string("ANSWER ") + answer))
            << query << ": " << gui.ask("QUERY", query);
    // The expression is set in an object first and its value is asked for by a query afterwards: 2
    // [m] * 3 = 6 [m].
    gui.ask("ZAQ", "EXPRESSION PREVIEW:\n  Preview Expression = 2 [m] * 3\nEND\n");
    EXPECT_NE(gui.ask("QUERY", "expression preview data, point").find("Value=6 [ m ]"), std::string::npos)
        << gui.ask("QUERY", "expression preview data, point");
    EXPECT_NE(gui.ask("QUERY", "report templates").find("Generic Report"), std::string::npos);
    EXPECT_EQ(gui.ask("QUERY", "no such query"), "FAIL A query handler for query 'no such query' was not found.");

    // Ends behind "Location = ", so that each use adds its own location and the END of the block.
    const std::string calculator =
        "CALCULATOR:CALCULATOR\n  Axis = \n  Case Name = Case duct\n  Expression = Pressure\n"
        "  Fluid = \n  Function = areaAve\n  Location = ";
    EXPECT_EQ(gui.ask("ZAQ", calculator + "Inlet\nEND\n> calculate\n"), "DONE ok") << gui.errors;
    EXPECT_EQ(gui.ask("GET", "internal\t/CALCULATOR\t1"), "ANSWER Result\t100\nResult Units\tPa\n");
    // The calculation before has left 100 Pa in the object. A failed one has to empty both fields,
    // or the old number would be read as the result for "Nowhere".
    EXPECT_EQ(gui.ask("ZAQ", calculator + "Nowhere\nEND\n> calculate\n"), "DONE failed");
    EXPECT_EQ(gui.ask("GET", "internal\t/CALCULATOR\t1"), "ANSWER Result\t\nResult Units\t\n") << "no old result";

    // Commas separate the preferences of one action, so the parts of the colour are joined by "&".
    // They come back from the object as "1, 1, 1".
    EXPECT_EQ(gui.ask("ZAQ", "> preferences Viewer Ruler Visibility = Off, Viewer Background Colour = 1&1&1\n"),
              "DONE ok");
    EXPECT_EQ(gui.ask("GET", "value\t/VIEWPORT MANAGER\tBackground Colour"), "ANSWER 1, 1, 1\n");
    // The unknown name stands first on purpose: the ruler behind it must still change to On, so
    // the warning doesn't end the action.
    EXPECT_EQ(gui.ask("ZAQ", "> preferences Viewer Background Color = 0&0&0, Viewer Ruler Visibility = On\n"),
              "DONE ok");
    EXPECT_NE(gui.errors.find("no preference 'Viewer Background Color'. Did you mean 'Viewer Background Colour'?"),
              std::string::npos)
        << gui.errors;
    EXPECT_EQ(gui.ask("GET", "value\t/VIEWPORT MANAGER\tRuler Visibility"), "ANSWER On\n");
    // Stopping a long text leaves what was there before it.
    std::string loads;
    for (int i = 0; i < 20000; ++i)
        loads += "> load filename=" + folder + "duct.res, force_reload=true\n";
    // Sent without waiting, as ask would return only after all the loads. The answer is read by
    // interrupt below.
    gui.send("ZAQ", loads);
    // Gives the engine time to begin, so that the interruption finds it among the loads.
    std::this_thread::sleep_for(100ms);
    EXPECT_EQ(gui.interrupt(), "DONE interrupted");
    EXPECT_EQ(gui.ask("QUERY", "results file count"), "ANSWER 1");
    EXPECT_EQ(gui.ask("QUERY", "variable range, Pressure"), "ANSWER 100 [Pa],120 [Pa]");
    EXPECT_EQ(gui.ask("ZAQ", "> close\n"), "DONE ok");
    EXPECT_EQ(gui.ask("QUERY", "results file count"), "ANSWER 0");
    // Nothing behind quit is carried out, so the unknown action causes no failure and the answer
    // is still "ok".
    EXPECT_EQ(gui.ask("ZAQ", "> quit\n> nonsense\n"), "DONE ok") << gui.errors;
    EXPECT_EQ(engine.waitForEnd().str(), "exit code 0");
}

#ifndef __SANITIZE_ADDRESS__ // the sanitizer holds freed memory back on purpose
TEST_F(EngineJourney, TheMemoryOfAClosedCaseGoesBackToTheSystem) {
    resultswriter::writeStage(folder + "stage.res", 2'000'000);
    ExternalProcess engine;
    start(engine, {"-g", "-p", "0"});
    Gui gui(readPort(engine));
    // RssAnon is the resident memory, in kB, that no file backs, so mapped pages of the program or
    // of a results file don't count. The number is the word behind the label.
    const auto getKilobytes = [&] {
        std::ifstream status("/proc/" + std::to_string(engine.getProcessId()) + "/status");
        std::string word;
        while (status >> word && word != "RssAnon:")
            ;
        status >> word;
        return std::stol(word);
    };
    // Two ways to let go of a case, tried in turn on one engine; each round loads the file anew.
    for (const char* ending : {">close\n", ">unload case=Case stage\n"}) {
        EXPECT_EQ(gui.ask("ZAQ", ">load filename=stage.res\n"), "DONE ok");
        // Measured while the case is open. With 900000 kB in use the limit is 600000 kB, so more
        // than a third has to go back.
        const long enough = getKilobytes() * 2 / 3;
        EXPECT_EQ(gui.ask("ZAQ", ending), "DONE ok");
        const auto start = std::chrono::steady_clock::now();
        // The memory may go back a while after the answer, so it is looked at every 100 ms for up
        // to a minute.
        while (getKilobytes() > enough && std::chrono::steady_clock::now() - start < std::chrono::minutes(1))
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        EXPECT_LT(getKilobytes(), enough) << ending;
    }
    gui.ask("ZAQ", "> quit\n");
    engine.waitForEnd();
}
#endif

TEST_F(EngineJourney, FollowsASolverWhileAGuiAsksWithoutPause) {
    constexpr int steps = 200;
    resultswriter::SolverRun solver(folder + "channel.dir", 64, steps);
    // The first step is there before the engine starts, so it has something to load when it begins
    // to monitor.
    solver.writeStep();
    ExternalProcess engine;
    start(engine, {"-g", "-p", "0", "-monitor", "channel.dir"});
    Gui gui(readPort(engine));
    ASSERT_EQ(gui.ask("ZAQ", "PLANE: Cut\n  Option = YZ Plane\nEND\n> solmon autoupdate=on\n"), "DONE ok")
        << gui.errors;

    // Declared after the solver, so it is destroyed first: if an ASSERT leaves the test early, the
    // thread is joined while the solver it uses still exists.
    std::jthread solving([&] {
        for (; solver.step() < steps; std::this_thread::sleep_for(10ms))
            solver.writeStep();
    });
    // substr(7) drops "ANSWER ", and atof stops before the unit.
    const auto evaluate = [&](const std::string& expression) {
        return std::atof(gui.ask("QUERY", "evaluate expression, " + expression).substr(7).c_str());
    };
    // One limit for the whole loop, which would otherwise never end if the engine stayed at one
    // step.
    const auto patience = std::chrono::steady_clock::now() + 120s;
    for (int shown = 0, round = 0; shown < steps; ++round) {
        ASSERT_LT(std::chrono::steady_clock::now(), patience) << "it stays at step " << shown;
        // Goes through 0.1, 0.3, 0.5, 0.7 and 0.9 and begins again, so the plane moves in each
        // round and can't keep its old cut.
        const double x = 0.1 + round % 5 * 0.2;
        gui.ask("ZAQ", "PLANE: Cut\n  X = " + std::to_string(x) + " [m]\nEND\n");
        // The mean pressure on the cut is taken to be 100 times the step plus 10 times x. For 305
        // at x = 0.5 that gives (305 - 5) / 100 = 3. Values still cut at x = 0.3 would be 303 and
        // give 2.98, which the next check refuses as no whole step.
        const double step = (evaluate("areaAve(Pressure)@Cut") - 10 * x) / 100;
        ASSERT_NEAR(step, std::round(step), 1e-3);
        // Steps may be left out, since the solver doesn't wait for the engine, but the view must
        // not go back to an older one.
        ASSERT_GE(std::lround(step), std::max(shown, 1));
        shown = static_cast<int>(std::lround(step));
    }
    EXPECT_NEAR(evaluate("areaAve(Temperature)@Cut"), 500.5, 1e-2);

    // The solver has written its last step but has not declared its end, so this wait goes on
    // until it is interrupted. After the end below, the same action returns by itself.
    gui.send("ZAQ", "> solmon gui_wait\n");
    EXPECT_EQ(gui.interrupt(), "DONE interrupted");
    // Drops what was reported so far, so that the last check of the errors covers only the end of
    // the run.
    gui.errors.clear();
    // The thread and the next line use the same solver, so the thread has to be done first.
    solving.join();
    solver.end(resultswriter::SolverRun::End::finished);
    EXPECT_EQ(gui.ask("ZAQ", "> solmon gui_wait\n"), "DONE ok");
    EXPECT_EQ(gui.ask("GET", "value\t/DATA READER/CASE:Case channel\tCurrent Results File"),
              "ANSWER " + solver.finalFile() + "\n");
    EXPECT_EQ(gui.errors, "");

    // No step is written into this folder. The engine is told to follow it and to quit in the same
    // text, and must still end in order.
    const resultswriter::SolverRun next(folder + "next.dir", 64, steps);
    EXPECT_EQ(gui.ask("ZAQ", "> solmon directory=next.dir, autoupdate=on\n> quit\n"), "DONE ok") << gui.errors;
    EXPECT_EQ(engine.waitForEnd().str(), "exit code 0");
}

// The user has seen the deletion fail and gone on: what it has left undone, the text, is first needed for a picture.
TEST_F(EngineJourney, ARecordedFailureEndsNoLaterCommand) {
    // The text T shows the area of P, and P is deleted between the two marks of a failed text. The
    // show and the print behind them meet what the deletion left undone, and the run must still
    // end with 0.
    write("a.cse", "> load filename=duct.res\nPLANE:P\nEND\nTEXT:T\n TEXT ITEM:Text Item 1\n  Text Item Active = On\n"
                   "  Text String = <aa>\n  Embed Auto Annotation = On\n  Auto Annotation Type = Expression\n"
                   "  Auto Annotation Expression = area()@P\n END\nEND\n" +
                       std::string(failedTextBegins) + "\n> delete P\n" + std::string(failedTextEnds) +
                       "\n> show T\n> print a.png\n");
    EXPECT_EQ(run("-b a.cse"), 0) << read("errors.txt");
}
