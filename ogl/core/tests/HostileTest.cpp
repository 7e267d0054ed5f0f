/*
 * Gives viewers spoiled streams, spoiled state files, corners and settings without sense, and
 * requests to write files, and expects them to go on. The helpers form a chain: a function that
 * talks to a link is turned into bytes, these may be spoiled, and the result is replayed from a
 * temporary file into a viewer. Most tests then draw an 80 by 60 picture and check its width,
 * which shows that the viewer still works after whatever it read. The random generators have fixed
 * seeds.
 */
#include "ogl/core/tests/SceneStream.h"

#include <fcntl.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>
#include <QGuiApplication>
#include <QTemporaryDir>
#include <random>

// Whatever a file or a peer sends, the viewer goes on, soon, and can still draw.
namespace {

using enum ViewerToken;

// Sends three different kinds of object: a surface, two symbols and a label. Data goes between the
// brackets of LoadGraphicBracket and settings between those of SetParametersBracket, after the
// NEW_GRAPHIC that names the object they belong to.
void sendScene(ViewerIF& link) {
    link.SendCommand(ViewerCommand::NEW_GRAPHIC, "surface");
    link.LoadGraphicBracket(true);
    // Each entry is a value followed by red, green and blue: 0 is blue and 1 is red, with blends
    // between them.
    link.WriteColorMap(std::array{0.f, 0.f, 0.f, 1.f, 1.f, 1.f, 0.f, 0.f});
    link.WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 0.f});
    link.WriteValues(VERTEX_COLORS, std::array{0.f, .5f, 1.f, .5f});
    link.WriteLines(std::array{0, 1, 1, 2, 2, 3, 3, 0});
    link.WriteFaces(2, std::array{3, 0, 1, 2, 3, 0, 2, 3});
    link.LoadGraphicBracket(false);
    link.SetParametersBracket(true);
    link.WriteIntParameter(OBJECT_FACES, 1);
    link.WriteTextParameter(OBJECT_LINE_WIDTH, "2");
    link.SetParametersBracket(false);

    link.SendCommand(ViewerCommand::NEW_GRAPHIC, "symbols");
    link.LoadGraphicBracket(true);
    link.WriteColorMap(std::array{0.f, 1.f, 1.f, 0.f});
    SymbolInstancesRecord symbols{{3, 1, 0, .3f, .2f, 8}, {0, 0}, {0, 0}, {.2f, .3f}, {0, 0, 1, 1, 1, 1}, {}};
    // Six floats for each of the two symbols, so 12 in all; the list was left empty in the line
    // above.
    symbols.frames = {1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0, 1};
    link.Write(symbols);
    link.LoadGraphicBracket(false);

    link.SendCommand(ViewerCommand::NEW_GRAPHIC, "label");
    link.LoadGraphicBracket(true);
    link.WriteColorMap(std::array{0.f, 1.f, 1.f, 1.f});
    LabelRecord label;
    label.size = 0.5f;
    // Label corners have two coordinates, not three, so these are four corners. Each has its
    // value, and so has each of the two segments, which are pairs of corner numbers.
    label.vertices = {0, 0, 1, 0, 1, 1, 0, 1};
    label.vertexValues = {0, 0, 0, 0};
    label.segments = {0, 1, 1, 2};
    label.segmentValues = {0, 0};
    label.numFaces = 1;
    label.faces = {4, 0, 1, 2, 3};
    label.textPositions = {0, 0};
    label.justifications = {0};
    label.textSizes = {.1f};
    label.textAngles = {0};
    label.strings = {"text"};
    link.Write(label);
    link.LoadGraphicBracket(false);
    link.SendCommand(ViewerCommand::CENTER_VIEW);
}

// Records what `send` writes to a link. The link must be flushed before the file's end is taken as
// the length, and pread starts at 0 without a rewind. The temporary file vanishes with fclose, so
// the bytes are copied out first.
std::string bytesOf(const std::function<void(ViewerIF&)>& send) {
    std::FILE* file = std::tmpfile();
    ViewerIFSocket link;
    link.SetWriteSocket(fileno(file), false);
    send(link);
    link.Flush();
    std::string bytes(static_cast<size_t>(::lseek(fileno(file), 0, SEEK_END)), '\0');
    EXPECT_GT(::pread(fileno(file), bytes.data(), bytes.size(), 0), 0);
    std::fclose(file);
    return bytes;
}

// Cuts a piece off, or puts random, huge or negative numbers somewhere.
std::string spoil(std::string bytes, std::mt19937& random) {
    const auto below = [&](size_t n) { return std::uniform_int_distribution<size_t>(0, n - 1)(random); };
    // One stream in four is cut to a random length, which may be 0.
    if (below(4) == 0)
        bytes.resize(below(bytes.size()));
    // One to four changes. The size check keeps bytes.size() - 4 below from wrapping round, so a
    // stream cut to eight bytes or fewer stays as it is.
    for (size_t i = 0, changes = 1 + below(4); i < changes && bytes.size() > 8; ++i) {
        // With the high byte first these are the largest int, -1, 0, a float that is no number,
        // the largest float and one just below 2. The zeros need the constructor with a length,
        // since a literal would end at its first zero.
        static const std::string numbers[] = {"\x7f\xff\xff\xff", "\xff\xff\xff\xff", std::string(4, '\0'),
                                              "\x7f\xc0\x01\x01", "\x7f\x7f\xff\xff", "\x3f\xff\xff\xff"};
        // The place is at most the size less 5, so four bytes always fit and a replacement keeps
        // the length: with 9 bytes the places are 0 to 4.
        const size_t place = below(bytes.size() - 4);
        if (below(2) == 0)
            bytes.replace(place, 4, numbers[below(std::size(numbers))]);
        else
            bytes[place] = static_cast<char>(below(256));
    }
    return bytes;
}

// Lets the viewer read the bytes as if a peer had sent them. They must be flushed and the position
// set back, because the viewer reads the descriptor and not the FILE. It gets a duplicate, so that
// closing the read socket and fclose each close their own. It can be called again for the same
// viewer, to send more on top.
void replay(jeqViewer& viewer, const std::string& bytes) {
    std::FILE* file = std::tmpfile();
    std::fwrite(bytes.data(), 1, bytes.size(), file);
    std::fflush(file);
    ::lseek(fileno(file), 0, SEEK_SET);
    viewer.socket().SetReadSocket(::dup(fileno(file)), false);
    viewer.CheckForCommand(0);
    viewer.socket().CloseReadSocket();
    std::fclose(file);
}

TEST(Hostile, SpoiledStreams) {
    const std::string scene = bytesOf(sendScene);
    std::mt19937 random(1);
    // One generator serves the whole loop, so what happens in round 7 depends on the six rounds
    // and more before it; the trace tells which round failed.
    for (int i = 0; i < 60; ++i) {
        SCOPED_TRACE(i);
        jeqViewer viewer;
        viewer.SetWindowSize(80, 60);
        replay(viewer, spoil(scene, random));
        EXPECT_EQ(drawScene(viewer, 80, 60, false).width(), 80);
    }
}

TEST(Hostile, SpoiledStateFiles) {
    QTemporaryDir folder;
    const std::string path = folder.filePath("scene.wqs").toStdString();
    jeqViewer author;
    author.SetWindowSize(80, 60);
    replay(author, bytesOf(sendScene));
    ASSERT_TRUE(author.SaveState(path));
    std::ifstream saved(path, std::ios::binary);
    const std::string scene{std::istreambuf_iterator<char>(saved), {}};
    std::mt19937 random(2);
    for (int i = 0; i < 60; ++i) {
        SCOPED_TRACE(i);
        // The temporary stream is closed at the end of this statement, so the file is complete
        // when it is loaded. Whether loading succeeds is left open, as some damage may be
        // harmless.
        std::ofstream(path, std::ios::binary) << spoil(scene, random);
        jeqViewer viewer;
        viewer.SetWindowSize(80, 60);
        viewer.LoadStateFile(path);
        EXPECT_EQ(drawScene(viewer, 80, 60, false).width(), 80);
    }
}

TEST(Hostile, CornersThatAreNoNumbers) {
    QTemporaryDir folder;
    for (const float bad : {NAN, INFINITY, -3e38f})
        for (size_t place = 0; place < 12; place += 2) {
            jeqViewer viewer;
            viewer.SetWindowSize(80, 60);
            replay(viewer, bytesOf([&](ViewerIF& link) {
                       sendScene(link);
                       std::array vertices{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 0.f};
                       vertices[place] = bad;
                       link.SendCommand(ViewerCommand::NEW_GRAPHIC, "spoiled");
                       link.LoadGraphicBracket(true);
                       link.WriteColorMap(std::array{0.f, 0.f, 0.f, 1.f, 1.f, 1.f, 0.f, 0.f});
                       link.WriteVertices(vertices);
                       link.WriteValues(VERTEX_COLORS, std::array{0.f, .5f, 1.f, bad});
                       link.WriteFaces(2, std::array{3, 0, 1, 2, 3, 0, 2, 3});
                       link.LoadGraphicBracket(false);
                   }));
            EXPECT_EQ(drawScene(viewer, 80, 60, false).width(), 80);
            viewer.output().type = 6; // EPS
            viewer.SetOutputFileName(folder.filePath("scene").toStdString());
            EXPECT_TRUE(viewer.WriteOutputFile(true, false, 80, 60));
        }
}

// A full disk is told, and the state that was there stays.
TEST(Hostile, StateThatDoesNotFitIsNoSuccess) {
    QTemporaryDir folder;
    const std::string path = folder.filePath("scene.wqs").toStdString();
    std::ofstream(path) << "earlier";
    jeqViewer viewer; // without objects: nothing but lines of text
    rlimit before{};
    ::getrlimit(RLIMIT_FSIZE, &before);
    // Files may grow to 100 bytes, which acts like a full disk. The hard limit stays as it was,
    // since an ordinary process could not raise it again.
    const rlimit small{100, before.rlim_max};
    // Writing past the limit raises SIGXFSZ, which ends the process by default. When it is
    // ignored, the write fails with an error instead. The limit is lifted before the handler
    // returns, and both before the expectations, whose output may go to a file too.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &small);
    const bool saved = viewer.SaveState(path);
    ::setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(saved);
    std::ifstream file(path);
    std::string text;
    std::getline(file, text);
    EXPECT_EQ(text, "earlier");
}

// Every setting with numbers and texts that make no sense.
TEST(Hostile, SenselessSettings) {
    const std::string scene = bytesOf(sendScene);
    for (const int number : {-1, 0x7fffffff, 1'000'000}) {
        for (const char* text :
             {"1e30", "-1 -1 -1 -1 -1 -1 -1 -1 -1", "nan nan nan nan nan nan nan nan nan", "", "1 "}) {
            jeqViewer viewer;
            viewer.SetWindowSize(80, 60);
            replay(viewer, scene);
            replay(viewer, bytesOf([&](ViewerIF& link) {
                       // Relies on `unknown` coming after the tokens to be tried. Printing is left
                       // out, and of the rest those named as settings of objects, viewer and
                       // viewports are sent.
                       for (int id = 0; id < static_cast<int>(unknown); ++id) {
                           const auto token = static_cast<ViewerToken>(id);
                           const std::string_view name = TokenName(token);
                           if (token == VIEWER_PRINT || name.starts_with("PRINT_") ||
                               !(name.starts_with("OBJECT_") || name.starts_with("VIEW")))
                               continue;
                           for (const char* object : {"surface", "symbols"}) {
                               // Number and text go in brackets of their own, so each is a
                               // complete change of settings. Every token goes to two objects,
                               // which is why the object is selected anew each time.
                               link.SendCommand(ViewerCommand::SELECT_GRAPHIC, object);
                               link.SetParametersBracket(true);
                               link.WriteIntParameter(token, number);
                               link.SetParametersBracket(false);
                               link.SetParametersBracket(true);
                               link.WriteTextParameter(token, text);
                               link.SetParametersBracket(false);
                           }
                       }
                   }));
            EXPECT_EQ(drawScene(viewer, 80, 60, false).width(), 80);
        }
    }
}

TEST(Hostile, ViewsAreNotReadFromADeviceWithoutEnd) {
    // /dev/zero gives zeros for ever and never a line end, so a reader waiting for either end
    // would not return.
    EXPECT_FALSE(jeqViewer().ReadViewsFile("/dev/zero"));
}

// A recorded stream may ask for pictures and dumps; without a user who agrees it writes nothing.
TEST(Hostile, RecordedStreamsWriteNoFiles) {
    QTemporaryDir folder;
    const std::string victim = folder.filePath("victim").toStdString();
    // Both names exist beforehand, as a picture might be written with or without its extension.
    // Each holds a known text that any overwriting would change.
    std::ofstream(victim + ".png") << "mine";
    std::ofstream(victim) << "mine";
    jeqViewer viewer;
    viewer.SetWindowSize(80, 60);
    replay(viewer, bytesOf([&](ViewerIF& link) {
               sendScene(link);
               link.SetParametersBracket(true);
               link.WriteTextParameter(PRINT_TYPE, "PNG");
               link.WriteTextParameter(PRINT_FILE, victim);
               link.WriteIntParameter(VIEWER_PRINT, 1);
               link.SetParametersBracket(false);
               link.SendCommand(ViewerCommand::DUMP_STATE, victim);
           }));
    for (const std::string& name : {victim, victim + ".png"}) {
        std::ifstream file(name);
        std::string text;
        std::getline(file, text);
        EXPECT_EQ(text, "mine") << name;
    }
}

} // namespace
