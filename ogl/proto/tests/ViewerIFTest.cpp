/*
 * Checks the viewer protocol from single bytes up to two live connections. The fixture lets one
 * link write to a temporary file and read it back, so that tests can compare, shorten or forge the
 * bytes in between; reading and writing share that file's single offset, which has to be rewound
 * between the two. The ViewerLink tests use real sockets and a second thread, because a request
 * blocks until the other side has answered. Other tests cover the name tables and a file that is
 * read while a peer's data is still waiting.
 */
#include "ogl/proto/ViewerIFSocket.h"
#include "yol/System/Socket.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <thread>

namespace {

// Both ends in one process: what is written can be read back, because a file on disk lies in between.
class ViewerIFTest : public ::testing::Test {
  protected:
    void SetUp() override {
        // A writable array, because mkstemp puts the chosen name in place of the X's. The name is
        // removed at once, so the file vanishes with its last handle even if a test crashes.
        char name[] = "/tmp/viewerproto-XXXXXX";
        file = ::mkstemp(name);
        ::unlink(name);
        link.SetWriteSocket(file, false);
    }
    void TearDown() override {
        // Flushes into the file while it is still open. The link outlives TearDown, and its
        // destructor would otherwise write to a closed handle.
        link.SetWriteSocket(-1, false);
        ::close(file);
    }

    // Without the flush, up to 64 KiB could still be in the link. Seeking to the end gives the
    // size and leaves the offset where writing would go on; pread does not move it.
    std::string written() {
        link.Flush();
        std::string bytes(static_cast<std::size_t>(::lseek(file, 0, SEEK_END)), '\0');
        EXPECT_EQ(::pread(file, bytes.data(), bytes.size(), 0), static_cast<ssize_t>(bytes.size()));
        return bytes;
    }
    // The flush must come before the seek, or the unsent bytes would land at the start of the
    // file.
    void readBack() {
        link.Flush();
        ::lseek(file, 0, SEEK_SET);
        link.SetReadSocket(file, false);
    }
    // Puts raw bytes into the file past the link, at the current offset. A test that has used the
    // file before must therefore go back to its start first.
    void receive(const std::string& bytes) {
        ASSERT_EQ(::write(file, bytes.data(), bytes.size()), static_cast<ssize_t>(bytes.size()));
        readBack();
    }

    ViewerIFSocket link;
    int file = -1;
};

// A coloured square with mesh lines is shown, fitted and printed.
void sendSquare(ViewerIF& link) {
    // The name under which the graphic is created and later added to the viewport, so both must be
    // the same text. Its length is part of the total that the byte test expects.
    const std::string name = "/DATA READER/CASE:Case A/DOMAIN:Fluid:/PLANE:Plane 1:Cartesian:0";
    using enum ViewerToken;
    link.SendCommand(ViewerCommand::DONT_UPDATE, 1);
    link.SendCommand(ViewerCommand::NEW_GRAPHIC, name);
    link.LoadGraphicBracket(true);
    // Five groups of four numbers, the first of each rising: 0, .5, 1, 2, 3. The vertex values
    // below lie between 0 and 1, and the lines take 2.
    link.WriteColorMap(
        std::array{0.f, 0.f, 0.f, 1.f, .5f, 0.f, 1.f, 0.f, 1.f, 1.f, 0.f, 0.f, 2.f, 1.f, 1.f, 1.f, 3.f, .5f, .5f, .5f});
    // The corners (0,0,0), (1,0,0), (1,1,0) and (0,1,0), in this order.
    link.WriteVertices(std::array{0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 1.f, 0.f, 0.f, 1.f, 0.f});
    link.WriteValues(VERTEX_COLORS, std::array{0.f, .5f, 1.f, .5f});
    // Each face starts with its number of corners: 3 | 0 1 2 and 3 | 0 2 3. The 2 in front is the
    // number of faces, not of numbers.
    link.WriteFaces(2, std::array{3, 0, 1, 2, 3, 0, 2, 3});
    // Pairs of vertices: the four sides of the square and, as 2 0, the diagonal that both
    // triangles share.
    link.WriteLines(std::array{0, 1, 1, 2, 2, 0, 2, 3, 3, 0});
    link.WriteSingleValue(LINE_COLOR, 2.f);
    link.LoadGraphicBracket(false);

    link.SetParametersBracket(true);
    link.WriteIntParameter(OBJECT_VISIBILITY, 1);
    link.WriteIntParameter(OBJECT_PICKABLE, 1);
    link.WriteIntParameter(OBJECT_FACES, 1);
    link.WriteIntParameter(OBJECT_FACE_SMOOTH, 1);
    link.WriteTextParameter(OBJECT_POLYGON_MODE, "FILL");
    link.WriteIntParameter(OBJECT_CULLING_MODE, 0);
    link.WriteTextParameter(OBJECT_FACE_TRANSPARENCY, "0");
    link.WriteIntParameter(OBJECT_LIGHTING, 1);
    link.WriteIntParameter(OBJECT_LIGHTING_SPECULAR, 0);
    link.WriteIntParameter(OBJECT_LINES, 1);
    link.WriteIntParameter(OBJECT_LINE_SMOOTH, 0);
    link.WriteTextParameter(OBJECT_LINE_WIDTH, "1");
    link.WriteIntParameter(VIEWER_LAYOUT, 1);
    link.WriteIntParameter(VIEWER_PORT, 1);
    link.WriteTextParameter(VIEWPORT_ADD_OBJECT, name);
    link.SetParametersBracket(false);
    // Ends what DONT_UPDATE 1 began at the top; the printing part below has a pair of its own.
    link.SendCommand(ViewerCommand::DONT_UPDATE, 0);
    link.SendCommand(ViewerCommand::CENTER_VIEW);

    link.SendCommand(ViewerCommand::DONT_UPDATE, 1);
    link.SendCommand(ViewerCommand::RESPOND_AFTER_UPDATE);
    link.SetParametersBracket(true);
    link.WriteTextParameter(PRINT_TYPE, "PNG");
    link.WriteTextParameter(PRINT_FILE, "/tmp/run/plane.png");
    link.WriteTextParameter(PRINT_RASTER_SIZE, "800 600");
    link.WriteIntParameter(PRINT_SCALE_FACTOR, 100);
    link.WriteIntParameter(PRINT_QUALITY_FACTOR, 100);
    link.WriteTextParameter(PRINT_TOLERANCE, "0.0001");
    link.WriteIntParameter(PRINT_ANTIALIAS, 1);
    link.WriteIntParameter(PRINT_REVERSEVIDEO, 0);
    link.WriteIntParameter(PRINT_SCREEN, 0);
    link.WriteIntParameter(VIEWER_PRINT, 1);
    link.SetParametersBracket(false);
    link.SendCommand(ViewerCommand::DONT_UPDATE, 0);
}

TEST_F(ViewerIFTest, SquareHasTheBytesThatEveryPeerExpects) {
    sendSquare(link);
    const std::string bytes = written();
    // The total notices a change anywhere in the stream, even where the comparisons below do not
    // look.
    EXPECT_EQ(bytes.size(), 2259u);
    using namespace std::string_literals;
    // 13 bytes of key, 4 of name length, 12 of name with its zero byte, then a block: a zero word,
    // the size 4 and the value 1. Together these are 41, all numbers with the high byte first.
    EXPECT_EQ(bytes.substr(0, 41), "jeqCommandKey\0\0\0\x0c"s
                                   "DONT_UPDATE\0\0\0\0\0\0\0\0\4\0\0\0\1"s);
    // The pattern is 44 bytes long: 11 of key, 4 of length, 9 of name, and five words. These are 1
    // and 4 in front of the count, the count 4, then 0 and 0x30, the 48 bytes that 4 vertices of 3
    // floats take. The coordinates follow directly, so the second vertex starts 12 bytes later.
    const std::size_t vertices =
        bytes.find("jeqTokenKey\0\0\0\x09VERTICES\0\0\0\0\1\0\0\0\4\0\0\0\4\0\0\0\0\0\0\0\x30"s);
    ASSERT_NE(vertices, std::string::npos);
    EXPECT_EQ(bytes.substr(vertices + 44 + 12, 4), "\x3f\x80\0\0"s); // x of the second vertex: 1
}

// Every record comes back as it was, plain and packed into buffers of awkward sizes.
TEST_F(ViewerIFTest, RecordsSurviveTheWay) {
    // Two triangles with their corner counts in front, two directions of three numbers, and two
    // sets of one face each.
    FaceSetsRecord sets{{3, 0, 1, 2, 3, 2, 1, 0}, {0, 0, 1, 1, 0, 0}, {1, 1}};
    ExtrusionRecord extrude{{-.5f, 0, .5f, 0},          {2, 1}, {1, 2, 3}, {4, 5, 6}, std::vector<float>(9, 7),
                            {1, 2, 3, 4, 5, 6, 7, 8, 9}};
    SymbolInstancesRecord symbols{{3, 1, .5f, .25f, .125f, 12}, {1, 2}, {3, 4}, {5, 6}, {1, 2, 3, 4, 5, 6},
                                  std::vector<float>(12, 8)};
    // One text has letters of more than one byte and the other is empty, so lengths must be
    // counted in bytes and a text of no length must not be lost.
    TextsRecord texts{0, 2.f, 1, {1, 2, 3, 4, 5, 6}, {0, 2}, {.1f, .2f}, {.3f, .4f}, {5, 6}, {"Grüße", ""}};
    LegendRecord legend{{.1f, .2f}, .5f, 5, 1, 0, 1, 1, 2.f, {0, 1}, {"Pressure", "Plane 1"}};
    LabelRecord label{{.1f, .2f},
                      .7f,
                      5,
                      0,
                      {0, 0, 1, 0, 0, 1},
                      {0, .5f, 1},
                      {0, 1, 1, 2},
                      {2, 2},
                      1,
                      {3, 0, 1, 2},
                      {},
                      1,
                      2.f,
                      {0, 1},
                      {0},
                      {.03f},
                      {0},
                      {"100"}};
    // The same label with a face value and without texts, so that empty lists are sent and read
    // back too.
    LabelRecord banded = label;
    banded.faceValues = {.5f};
    banded.strings.clear();
    banded.textPositions = banded.textSizes = banded.textAngles = {};
    banded.justifications = {};
    ImageRecord image{{.5f, .5f}, 2, 1, 0, 9, {1, 2, 3}, .5f, {0, 1, 2, 255}};
    TextureRecord texture{{0, 0, 1}, {1, 2}, 3, 4, 1, 1, 2, std::vector<uint8_t>(5000, 42)};
    // 4.8 million bytes, many times the link's write buffer. A float holds whole numbers of this
    // size exactly, so all values differ and a lost or shifted one shows.
    std::vector<float> large(3 * 400'000);
    for (std::size_t i = 0; i < large.size(); ++i)
        large[i] = static_cast<float>(i);

    // 0 sends everything plain. 1, 2 and 13 pack nearly everything and cut the streams at odd
    // places. With 4096, small blocks stay plain while large ones are packed, so both ways
    // alternate in one stream.
    for (const int buffer : {0, 1, 2, 13, 4096}) {
        SCOPED_TRACE(buffer);
        // Each round starts with an empty file; otherwise the tail of a longer round would remain
        // behind a shorter one.
        ASSERT_EQ(::ftruncate(file, 0), 0);
        ::lseek(file, 0, SEEK_SET);
        link.SetCompressBufferSize(buffer);
        // A file is read without buffering, so a chunk of one byte costs a system call for each
        // packed byte. The small buffers therefore get only 100 vertices.
        const std::size_t count = buffer == 0 || buffer == 4096 ? large.size() : 300;
        const std::span<const float> vertices(large.data(), count);
        ASSERT_TRUE(link.WriteVertices(vertices) && link.Write(sets) && link.Write(extrude) && link.Write(symbols) &&
                    link.Write(texts) && link.Write(legend) && link.Write(label) && link.Write(banded) &&
                    link.Write(image) && link.Write(texture) && link.Write(SymbolRecord{3, 2, 0, .5f, .125f, 12}));
        readBack();
        const auto expectToken = [&](ViewerToken token) { ASSERT_EQ(link.ReadToken(), token); };
        // Reads a fresh record of the same type as the one sent and compares just the members
        // named. A failing ASSERT leaves only the lambda, so the records after it are still tried.
        const auto expectEqual = [&](ViewerToken token, const auto& sent, auto... members) {
            expectToken(token);
            std::remove_cvref_t<decltype(sent)> read;
            ASSERT_TRUE(link.Read(read)) << TokenName(token);
            const auto compare = [&](auto member) { EXPECT_EQ(read.*member, sent.*member) << TokenName(token); };
            (compare(members), ...);
        };
        std::vector<float> xyz;
        // From here on the records must be read in the order in which they were written.
        expectToken(ViewerToken::VERTICES);
        ASSERT_TRUE(link.ReadVertices(xyz));
        EXPECT_TRUE(std::ranges::equal(xyz, vertices));
        expectEqual(ViewerToken::FACE_SETS, sets, &FaceSetsRecord::faces, &FaceSetsRecord::directions,
                    &FaceSetsRecord::faceCounts);
        expectEqual(ViewerToken::EXTRUDE, extrude, &ExtrusionRecord::profile, &ExtrusionRecord::pathPoints,
                    &ExtrusionRecord::values, &ExtrusionRecord::scales, &ExtrusionRecord::ups,
                    &ExtrusionRecord::positions);
        expectEqual(ViewerToken::OBJECT, symbols, &SymbolInstancesRecord::values, &SymbolInstancesRecord::lineValues,
                    &SymbolInstancesRecord::scales, &SymbolInstancesRecord::positions, &SymbolInstancesRecord::frames);
        expectEqual(ViewerToken::TEXTS, texts, &TextsRecord::family, &TextsRecord::kind, &TextsRecord::positions,
                    &TextsRecord::justifications, &TextsRecord::wrapWidths, &TextsRecord::sizes, &TextsRecord::angles,
                    &TextsRecord::strings);
        expectEqual(ViewerToken::LEGEND, legend, &LegendRecord::vertical, &LegendRecord::ticks, &LegendRecord::strings);
        expectEqual(ViewerToken::LABEL, label, &LabelRecord::vertices, &LabelRecord::segments, &LabelRecord::faces,
                    &LabelRecord::faceValues, &LabelRecord::strings, &LabelRecord::textPositions);
        expectEqual(ViewerToken::LABEL, banded, &LabelRecord::numFaces, &LabelRecord::faceValues,
                    &LabelRecord::strings);
        expectEqual(ViewerToken::IMAGE, image, &ImageRecord::anchor, &ImageRecord::transparency, &ImageRecord::encoded);
        expectEqual(ViewerToken::TEXTURE, texture, &TextureRecord::angle, &TextureRecord::blend,
                    &TextureRecord::encoded);
        SymbolRecord symbol;
        expectToken(ViewerToken::SYMBOL);
        ASSERT_TRUE(link.Read(symbol));
        EXPECT_EQ(symbol.size, 2);
        EXPECT_EQ(symbol.headWidth, .125f);
    }
}

TEST_F(ViewerIFTest, SymbolsOfOlderStateFilesHaveNoOffset) {
    using namespace std::string_literals;
    // Builds one block: the word 1, the size in bytes and the value repeated. The size is put into
    // a single byte, which is enough for the few numbers used here: 6 of them give 24.
    const auto block = [](int numbers, const std::string& value) {
        std::string bytes = "\0\0\0\1\0\0\0"s + static_cast<char>(4 * numbers);
        for (int i = 0; i < numbers; ++i)
            bytes += value;
        return bytes;
    };
    const std::string one = "\0\0\0\1"s, half = "\x3f\0\0\0"s;
    receive(block(1, one) + block(1, one) + block(1, half) + block(1, half) + block(1, one) + block(1, half) +
            block(1, half) + block(1, half) + block(3, half) + block(6, half));
    // Tells the reader that the data is from the older format. offset must then stay 0 and not
    // take a neighbouring number; since no value in the data is 0, a shift by one block would
    // show.
    link.interfaceVersion = 110;
    SymbolInstancesRecord symbols;
    ASSERT_TRUE(link.Read(symbols));
    EXPECT_EQ(symbols.symbol.offset, 0);
    EXPECT_EQ(symbols.symbol.headLength, .5f);
}

// What a broken or hostile peer may send ends in a refusal, at once and without taking the announced memory.
TEST_F(ViewerIFTest, RefusesFalseSizes) {
    using namespace std::string_literals;
    // count announces a block of 4 bytes, the number of vertices, which each case adds. last
    // begins the block after it, whose size each case adds too.
    const std::string count = "\0\0\0\1\0\0\0\4"s, last = "\0\0\0\0"s;
    // Most cases contradict themselves: 2 vertices need 24 bytes, not 12. In the one with two
    // gigabytes the numbers agree, as 0x0a000000 times 12 is 0x78000000, so only the missing data
    // can give it away.
    const struct {
        const char* what;
        std::string bytes;
    } cases[] = {
        {"nothing", ""},
        {"cut header", "\0\0\0"s},
        {"no vertices", count + "\0\0\0\0"s + last + "\0\0\0\0"s},
        {"negative count", count + "\xff\xff\xff\xff"s + last + "\0\0\0\x0c"s + "123456789012"},
        {"count and size differ", count + "\0\0\0\2"s + last + "\0\0\0\x0c"s + "123456789012"},
        {"two gigabytes announced, twelve bytes sent", count + "\x0a\0\0\0"s + last + "\x78\0\0\0"s + "123456789012"},
        {"12n overflows 32 bits", count + "\x7f\xff\xff\xff"s + last + "\x7f\xff\xff\xf4"s + "123456789012"},
        {"values missing", count + "\x7f\0\0\0"s + last + "\0\0\0\0"s},
    };
    for (const auto& [what, bytes] : cases) {
        SCOPED_TRACE(what);
        ASSERT_EQ(::ftruncate(file, 0), 0);
        ::lseek(file, 0, SEEK_SET);
        receive(bytes);
        // New for each case, because its capacity is checked: a refused read must leave no memory
        // in it.
        std::vector<float> xyz;
        EXPECT_FALSE(link.ReadVertices(xyz));
        EXPECT_LE(xyz.capacity(), 0u);
    }
}

TEST_F(ViewerIFTest, StopsUnpackingAtTheFirstByteTooMany) {
    link.SetCompressBufferSize(64);
    // With its zero byte the text has 1,000,001 bytes, which is 0x0F4241. The two numbers that say
    // so are small blocks, at most 64 bytes, and thus lie unpacked in the stream where they can be
    // found and replaced.
    link.SendCommand(ViewerCommand::NEW_GRAPHIC, std::string(1'000'000, 'x'));
    std::string bytes = written();
    const std::string announced("\0\x0f\x42\x41", 4); // with the text's end, as its length and as that of its block
    // 0x63 is 99, still more than the buffer of 64, so the reader goes on to treat the text as
    // packed. With 64 or less it would take the bytes as plain and the test would miss its aim.
    for (int times = 0; times < 2; ++times)
        bytes.replace(bytes.find(announced), 4, std::string("\0\0\0\x63", 4));
    ::lseek(file, 0, SEEK_SET);
    receive(bytes);
    ASSERT_EQ(link.ReadCommand(), ViewerCommand::NEW_GRAPHIC);
    std::string name;
    // After 99 bytes the target is full, and the hundredth, which lands in the spare byte of
    // readTransfer, ends the unpacking.
    EXPECT_FALSE(link.ReadString(name));
    // Fewer than 200 bytes hold at most three chunks of 64, so the rest of the packed text was
    // never read.
    EXPECT_LT(::lseek(file, 0, SEEK_CUR), 200) << "of " << bytes.size();
}

TEST_F(ViewerIFTest, FindsTheNextCommandBehindGarbage) {
    using namespace std::string_literals;
    // First come a key that breaks off and a token key, which must be skipped without swallowing
    // the real key behind them. Then follow a good name, an unknown one, one of 65 bytes and one
    // with the length -1. The reader has to find the next key again after each of them, also
    // behind the 65 letters it refused.
    receive("jeqCommandjeqTokenKey\0\0jeqCommandKey\0\0\0\x0c"s + "DONT_UPDATE\0"s + "jeqCommandKey\0\0\0\5NONE\0"s +
            "jeqCommandKey\0\0\0\x41"s + std::string(65, 'x') + "jeqCommandKey\xff\xff\xff\xff"s);
    EXPECT_EQ(link.ReadCommand(), ViewerCommand::DONT_UPDATE);
    EXPECT_EQ(link.ReadCommand(), ViewerCommand::unknown);
    EXPECT_EQ(link.ReadCommand(), ViewerCommand::failed); // name too long
    EXPECT_EQ(link.ReadCommand(), ViewerCommand::failed); // negative length
    EXPECT_EQ(link.ReadCommand(), ViewerCommand::failed); // the end
}

TEST(ViewerNames, AreFoundAgain) {
    // A name that occurred twice would fail here as well, since the search stops at the first.
    for (int id = 0; id < static_cast<int>(ViewerToken::unknown); ++id)
        EXPECT_EQ(findToken(TokenName(ViewerToken(id))), ViewerToken(id));
    // Fixes one position by number: the round trip above would still succeed if enum and table
    // were reordered together.
    EXPECT_EQ(static_cast<int>(ViewerToken::VIEWER_EYE_POINT), 88);
    // The beginning of a name is not enough, although many tokens start with VERTEX.
    EXPECT_EQ(findToken("VERTEX"), ViewerToken::unknown);
    EXPECT_EQ(findCommand("SET_PARAMETERS"), ViewerCommand::unknown);
    EXPECT_EQ(TokenName(ViewerToken::failed), "");
}

// What commands the viewer can write files, so it must be the engine that has started it.
TEST(ViewerLink, TakesNoCommandsFromOtherUsers) {
    if (::geteuid() != 0)
        GTEST_SKIP() << "only root can act as another user";
    unsigned short port = 0;
    yol::Socket engine(port);
    ViewerIFSocket viewer;
    // Runs in a thread of its own because the call returns only when the engine has connected
    // back, which the lines below do in its place.
    std::thread connecting([&] { EXPECT_TRUE(viewer.connectToEngine(port)); });
    engine.waitForConnection(10);
    int commandPort = 0;
    // The viewer sends this port only after it has begun to listen, so connections to it may be
    // tried at once.
    EXPECT_GT(engine.recvInt(commandPort), 0);
    // Another user needs another process, since setuid would change this one for good.
    const pid_t stranger = ::fork();
    // The stranger can connect and send, because the system completes a connection before the
    // viewer accepts it, but then he must find it closed. He leaves with _exit so that neither the
    // test framework nor the destructors of the copied objects run twice.
    if (stranger == 0) {
        const bool isOther = ::setuid(65534) == 0;
        yol::Socket link("127.0.0.1", static_cast<unsigned short>(commandPort));
        char answer = 0;
        ::_exit(isOther && link.sendChar("bad", 3) == 3 && link.recvChar(&answer, 1) < 0 ? 0 : 1);
    }
    int status = -1;
    ::waitpid(stranger, &status, 0);
    EXPECT_EQ(status, 0) << "he was not shut out";
    // The viewer must still be waiting after it has turned the stranger away. This has to come
    // before the join, or both sides would wait for each other.
    yol::Socket commands("127.0.0.1", static_cast<unsigned short>(commandPort));
    connecting.join();
    commands.sendChar("good", 4);
    std::array<char, 4> received{};
    // Read directly from the handle, which works because the viewer object has not read and
    // buffered anything yet.
    EXPECT_EQ(::read(viewer.GetReadSocket(), received.data(), 4), 4);
    EXPECT_EQ(std::string_view(received.data(), 4), "good");
    viewer.CloseReadSocket();
    viewer.CloseWriteSocket();
}

// The engine asks, the viewer answers, over two connected sockets.
TEST(ViewerLink, AnswersQuestions) {
    // One pair for each direction. The engine holds the ends with index 0, the viewer those with
    // index 1.
    int toViewer[2], toEngine[2];
    ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM, 0, toViewer), 0);
    ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM, 0, toEngine), 0);
    ViewerIFSocket engine, viewer;
    engine.SetWriteSocket(toViewer[0], true);
    engine.SetReadSocket(toEngine[0], true);
    viewer.SetReadSocket(toViewer[1], true);
    viewer.SetWriteSocket(toEngine[1], true);

    // The replies are given in the order of the requests below. They need their own thread,
    // because each request waits for its reply.
    std::thread answers([&] {
        std::string view;
        EXPECT_EQ(viewer.ReadCommand(), ViewerCommand::GET_CAMERA);
        EXPECT_TRUE(viewer.ReadString(view));
        EXPECT_EQ(view, "View 1");
        viewer.ReplyCamera({2, 3, {4, 5, 6}, {7, 8}, {9, 10, 11, 12}});
        float direction[3];
        std::vector<std::string> names;
        EXPECT_EQ(viewer.ReadCommand(), ViewerCommand::GET_PROJECTED_AREA);
        EXPECT_TRUE(viewer.ReadProjectedAreaRequest(direction, names));
        EXPECT_EQ(names, (std::vector<std::string>{"a", "b"}));
        viewer.ReplyProjectedArea(1.5f);
        EXPECT_EQ(viewer.ReadCommand(), ViewerCommand::GET_VIEWER_SIZE);
        viewer.ReplyViewerSize(800, 600);
        EXPECT_EQ(viewer.ReadCommand(), ViewerCommand::failed); // the engine has gone: no waiting
    });
    CameraRecord camera;
    EXPECT_TRUE(engine.RequestCamera("View 1", camera));
    EXPECT_EQ(camera.pan[1], 8);
    EXPECT_EQ(camera.quaternion[3], 12);
    float area = 0;
    EXPECT_TRUE(engine.RequestProjectedArea({0, 0, 1}, {"a", "b"}, area));
    EXPECT_EQ(area, 1.5f);
    int32_t width = 0, height = 0;
    EXPECT_TRUE(engine.RequestViewerSize(width, height));
    EXPECT_EQ(width * height, 480000);
    // Lets the viewer's last ReadCommand see the end of the connection. It must come before the
    // join, or that read would wait for ever.
    engine.CloseWriteSocket();
    answers.join();
    viewer.CloseWriteSocket();
    // Nobody is left to answer and the engine has no write handle any more, so the request must
    // fail instead of waiting.
    EXPECT_FALSE(engine.RequestViewerSize(width, height));
    engine.CloseReadSocket();
    viewer.CloseReadSocket();
}

// As a viewer does that opens a state file while the engine goes on sending.
TEST_F(ViewerIFTest, AFileReadInBetweenLosesNothingOfThePeer) {
    int toViewer[2];
    ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM, 0, toViewer), 0);
    ViewerIFSocket engine, viewer;
    engine.SetWriteSocket(toViewer[0], true);
    engine.SendCommand(ViewerCommand::NEW_GRAPHIC, "A");
    engine.SendCommand(ViewerCommand::SELECT_GRAPHIC, "B");
    // Flushes both commands and closes. All of it now waits in the socket, so the viewer's first
    // read can take more than the command it asks for.
    engine.CloseWriteSocket();
    link.SendCommand(ViewerCommand::READ_VIEWS, "C");
    // Must come before the direct write, or "the rest" would lie in front of the command.
    link.Flush();
    ::write(file, "the rest", 8);
    ::lseek(file, 0, SEEK_SET);

    std::string name;
    viewer.SetReadSocket(toViewer[1], true);
    // Reads only the command. Its text "A" is still to come and stays in the viewer's buffer while
    // the file is read.
    EXPECT_EQ(viewer.ReadCommand(), ViewerCommand::NEW_GRAPHIC);
    viewer.SetReadSocket(file, false);
    EXPECT_EQ(viewer.ReadCommand(), ViewerCommand::READ_VIEWS);
    EXPECT_TRUE(viewer.ReadString(name));
    char rest[9] = "";
    EXPECT_EQ(::read(file, rest, 8), 8); // others read on where the viewer stopped
    EXPECT_STREQ(rest, "the rest");
    // The same handle as before, so the buffered bytes are kept and reading goes on with the text
    // of the first command.
    viewer.SetReadSocket(toViewer[1], true);
    EXPECT_TRUE(viewer.ReadString(name));
    EXPECT_EQ(name, "A");
    EXPECT_TRUE(viewer.waitForData(0));
    EXPECT_EQ(viewer.ReadCommand(), ViewerCommand::SELECT_GRAPHIC);
    viewer.CloseReadSocket();
}

} // namespace
