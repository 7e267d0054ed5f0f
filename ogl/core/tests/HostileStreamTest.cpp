/*
 * Feeds a viewer damaged copies of a recorded command stream and passes when reading, drawing and
 * picking return. One helper records a stream with five objects, settings, cameras and a command,
 * and another alters a copy of it, steered by a generator that gets the next seed in each run. A
 * run starts with a new viewer, so nothing carries over from the one before. The first run takes
 * the stream as it is and checks the number of objects; the later ones have no expectation beyond
 * coming back.
 */
#include "SceneStream.h"

#include <gtest/gtest.h>

#include <chrono>
#include <random>

namespace {

// Something of everything that an engine can send.
std::string everything() {
    char name[] = "/tmp/lumora-XXXXXX";
    const int file = mkstemp(name);
    // The name goes at once while the open descriptor keeps the contents until it is closed, so no
    // file is left behind even when the test dies halfway.
    unlink(name);
    SceneStream stream;
    ViewerIFSocket& link = stream.link();
    link.SetWriteSocket(file, false);
    using T = ViewerToken;
    {
        ObjectStream o(stream, "surface");
        o->WriteTransparencyMap(std::array{0.f, 0.f, 1.f, 1.f});
        o->WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 1.f});
        o->WriteValues(T::VERTEX_COLORS, std::array{0.f, .5f, 1.f, .5f});
        o->WriteValues(T::VERTEX_TRANSPARENCIES, std::array{0.f, .5f, 1.f, .5f});
        o->WriteLines(std::array{0, 1, 1, 2});
        o->WriteValues(T::LINE_COLORS, std::array{0.f, 2.f});
        // Each face starts with its number of corners: a triangle 0 1 2 and a square 0 1 2 3. The
        // two face colours below belong to these two faces.
        o->WriteFaces(2, std::array{3, 0, 1, 2, 4, 0, 1, 2, 3});
        o->WriteValues(T::FACE_COLORS, std::array{0.f, 1.f});
        o->Write(FaceSetsRecord{{3, 0, 1, 2, 3, 1, 2, 3}, {0, 0, 1, 0, 0, 1}, {1, 1}});
        o.show({{T::OBJECT_MIRROR_PLANE, "0 0 0 0 1 0 0 0 1"},
                {T::OBJECT_INSTANCE_ANGLE, "30"},
                {T::OBJECT_SCALE, "1 2 1"},
                {T::OBJECT_CLIP_PLANE, "0 0 0 1 0 0 0 1 0"},
                {T::VIEWER_BACKGROUND_COLOR, "1 0 0 0 1 1 1"},
                {T::VIEWPORT_LIGHT, "10 20"},
                {T::VIEWPORT_RULER_UNITS, "1000 mm"}},
               {{T::OBJECT_INSTANCES, 3},
                {T::OBJECT_LIGHTING, 1},
                {T::VIEWER_LAYOUT, 3},
                {T::VIEWER_PORT, 1},
                {T::VIEWPORT_ORTHO, 0}});
    }
    {
        ObjectStream o(stream, "tube");
        // Two paths of two points each make four points in all, hence four values, four scales and
        // twice 12 floats. The lists have to agree in this way or the record does not fit
        // together.
        o->Write(ExtrusionRecord{{0, 1, 1, 0, 0, -1},
                                 {2, 2},
                                 {0, 0, 1, 1},
                                 {1, 1, 1, 1},
                                 std::vector<float>(12),
                                 {0, 0, 0, 1, 0, 0, 2, 0, 0, 2, 1, 0}});
        o.show();
    }
    {
        ObjectStream o(stream, "arrows");
        // Two symbols: one value, line value and scale for each, three floats for the position and
        // six for the frame.
        SymbolInstancesRecord places{{3}, {0, 1}, {2, 2}, {1, .5f}, {0, 0, 0, 1, 1, 1}, std::vector<float>(12, .5f)};
        o->Write(places);
        o.show();
    }
    {
        ObjectStream o(stream, "streaks");
        o->WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 2.f, 1.f, 0.f});
        o->WriteValues(T::VERTEX_TIMES, std::array{0.f, 1.f, 2.f});
        o->WriteValues(T::VERTEX_DIMENSIONS, std::array{.1f, .2f, .1f});
        o->Write(SymbolRecord{1, 1, 0, .3f, .2f, 8});
        // The one length, 3, accounts for the three vertices written above.
        o->WriteStreakLines(5, std::array{3});
        o.show({{T::OBJECT_PULSE_FRONT_TIME, "1.5"},
                {T::OBJECT_PULSE_FRONT_INTERVAL_TIME, "0.5"},
                {T::OBJECT_PULSE_LENGTH_TIME, "0.2"}});
    }
    {
        ObjectStream o(stream, "texts");
        TextsRecord texts;
        texts.positions = {.1f, .2f, 0, .5f, .5f, 0};
        texts.justifications = {0, 1};
        texts.wrapWidths = {0, .2f};
        texts.sizes = {.05f, .1f};
        texts.angles = {0, 30};
        texts.strings = {"One<BR><COLOR=FF0000>two</COLOR>", "three four five"};
        o->Write(texts);
        LegendRecord legend{
            {.1f, .1f}, .5f, 5, 1, 1, 1, 1, 2, {0, 0, 0, .5f, 1}, {"Pressure", "Plane", "[Pa]", "1", "2"}};
        o->Write(legend);
        o.show({}, {{T::OBJECT_OVERLAY, 1}});
    }
    link.SetParametersBracket(true);
    link.WriteCamera(std::array<std::string, 7>{"a", "0.5", "0.5", "0 0 0", "0 0 0", "0 0 0 1", "not defined"});
    link.WriteCamera2(std::array<std::string, 6>{"b", "1", "1", "0 0 0", "1 1 1", "0 0 1"});
    link.SetParametersBracket(false);
    link.SendCommand(ViewerCommand::CENTER_VIEW);
    link.Flush();
    // The link is flushed first, as the end of the file gives the length here. pread takes its own
    // offset, so the position that lseek left at the end does not matter.
    std::string bytes(static_cast<size_t>(lseek(file, 0, SEEK_END)), '\0');
    EXPECT_EQ(pread(file, bytes.data(), bytes.size(), 0), static_cast<ssize_t>(bytes.size()));
    close(file);
    return bytes;
}

// Changes some bytes, numbers or pieces.
void damage(std::string& bytes, std::mt19937& random) {
    // Gives 0 to n - 1. n must be at least 1, because n - 1 wraps round to the largest size_t for
    // 0.
    const auto below = [&](size_t n) { return std::uniform_int_distribution<size_t>(0, n - 1)(random); };
    // Patterns at the edges of both readings: 0xffffffff is -1 as an int, 0x7f800000 is infinity
    // as a float, 0x7fc00000 is no number, and 0x7f7fffff and 0xff7fffff are the largest and the
    // lowest finite float.
    static constexpr uint32_t numbers[] = {0,          1,          2,          0xffffffff, 0x7fffffff,
                                           0x80000000, 0x7f800000, 0x7fc00000, 0x7f7fffff, 0xff7fffff,
                                           100000,     0x00000100, 0x3f800000};
    for (size_t changes = 1 + below(6); changes > 0; --changes) {
        const size_t at = below(bytes.size());
        switch (below(5)) {
        case 0:
            bytes[at] = static_cast<char>(below(256));
            break;
        case 1:
        case 2:
            for (size_t i = 0; i < 4 && at + i < bytes.size(); ++i)
                bytes[at + i] = static_cast<char>(numbers[below(std::size(numbers))] >> (24 - 8 * i));
            break;
        case 3:
            // erase stops at the end of the string by itself. Six changes of at most 40 bytes take
            // away 240, so a longer stream never runs empty and below(bytes.size()) keeps its
            // precondition.
            bytes.erase(at, 1 + below(40));
            break;
        default:
            bytes.insert(at, bytes.substr(below(bytes.size()), below(400)));
        }
    }
}

} // namespace

// LUMORA_FUZZ_SECONDS makes it go on for longer than a test should.
TEST(HostileStreams, NeverCrashOrHangTheViewer) {
    const std::string good = everything();
    const char* wanted = std::getenv("LUMORA_FUZZ_SECONDS");
    const auto now = [] { return std::chrono::steady_clock::now(); };
    // Without the variable the end is already reached and the loop stops after 60 runs; with it,
    // 60 is the least.
    const auto end = now() + std::chrono::seconds(wanted ? std::atoi(wanted) : 0);
    int silenced = dup(STDERR_FILENO);
    if (std::FILE* nowhere = std::fopen("/dev/null", "w")) {
        dup2(fileno(nowhere), STDERR_FILENO);
        std::fclose(nowhere);
    }
    const char* first = std::getenv("LUMORA_FUZZ_SEED");
    // A plain test run starts at 1 and so repeats itself. Run 0 does no damage, whatever its seed:
    // to see the damage of seed 57 again, start with 56, which makes 57 the second run.
    unsigned seed = first    ? static_cast<unsigned>(std::atoll(first))
                    : wanted ? static_cast<unsigned>(now().time_since_epoch().count())
                             : 1;
    for (int run = 0; run < 60 || now() < end; ++run, ++seed) {
        std::mt19937 random(seed);
        if (wanted) {
            std::printf("seed %u\n", seed);
            // Flushed before the work begins, so that the last line printed names the seed of a
            // run that crashed or hangs.
            std::fflush(stdout);
        }
        std::string bytes = good;
        if (run > 0) // the first stream is whole
            damage(bytes, random);
        std::FILE* file = std::tmpfile();
        std::fwrite(bytes.data(), 1, bytes.size(), file);
        std::fflush(file);
        // The copy keeps the temporary file alive after fclose. Both descriptors share one
        // position, which the writing left at the end, hence the lseek back to the start.
        const int copy = dup(fileno(file));
        std::fclose(file);
        lseek(copy, 0, SEEK_SET);
        const auto begin = now();
        jeqViewer viewer;
        viewer.SetWindowSize(160, 120);
        viewer.socket().SetReadSocket(copy, false);
        viewer.CheckForCommand(0);
        GraphicsZeltRaster raster(viewer.graphics().settings);
        viewer.DrawWith(raster);
        viewer.Pick(70, 50, 80, 60);
        const double seconds = std::chrono::duration<double>(now() - begin).count();
        if (wanted && seconds > 3)
            std::printf("seed %u took %.1f s\n", seed, seconds);
        if (run == 0) {
            EXPECT_EQ(viewer.objects().size(), 5u);
        }
    }
    dup2(silenced, STDERR_FILENO);
    close(silenced);
}
