// Child programs: the conduits to them, and the converter with scripts in their place.

#include "gtm_common/process/Process.h"

#include "gtm_common/support/Errors.h"
#include "gtm_common/tests/ConverterFixture.h"

namespace {

using gtm::Process;

// Takes its end of a conduit from its arguments, greets, and answers two lines.
constexpr const char* child = R"(
use IO::Socket;
my (undef, $kind, @words) = @ARGV;
my %is = map { split /=/, $_, 2 } grep /=/, @words;
my ($in, $out) = (\*STDIN, \*STDOUT);
if ($kind eq 'pipe') {
    my ($reads, $writes) = split /\./, $words[0];
    open($in = undef, '<&=', $reads) && open($out = undef, '>&=', $writes) or die;
} elsif ($kind) {
    my $local = $is{domain} eq 'unix';
    my @type = (Type => $is{mode} eq 'peer' ? SOCK_DGRAM : SOCK_STREAM);
    if ($is{mode} eq 'server') {
        $in = $local ? IO::Socket::UNIX->new(Local => $is{path}, Listen => 1)
                     : IO::Socket::INET->new(LocalAddr => '127.0.0.1', Listen => 1);
        unless ($local) { open my $file, '>', $is{name}; print $file 'port = ', $in->sockport, "\n" }
        $in = $in->accept;
    } elsif ($local) {
        $in = IO::Socket::UNIX->new(@type, Peer => $is{path}, Local => "$is{path}.child");
    } else {
        $in = IO::Socket::INET->new(PeerAddr => "127.0.0.1:$is{port}", Proto => $is{mode} eq 'peer' ? 'udp' : 'tcp');
    }
    $out = $in;
}
syswrite $out, "hello\nagain\n";
syswrite $out, uc <$in> for 1, 2;
syswrite $out, 'last';
)";

// The count is tested before getline, so no line beyond the wanted number is taken or waited for.
// Without a limit it reads until the conduit ends.
Names linesOf(gtm::Conduit& conduit, size_t most = SIZE_MAX) {
    Names lines;
    for (std::string line; lines.size() < most && conduit.getline(line);)
        lines.push_back(line);
    return lines;
}

// The first loop starts all the children and the second talks to them, so that many conduits are
// open side by side.
TEST_F(Converter, EachKindOfConduitCarriesLinesBothWays) {
    const std::string longLine(3000, 'x');
    std::vector<std::unique_ptr<Process>> children;
    // For a pipe the version may be missing, or lack the digits on one side of its point. The
    // sockets cover both domains, with the mode given or left out.
    const Names types = {"pipe: 1.0",
                         "pipe",
                         "pipe 1.",
                         "pipe .0",
                         "socket domain=inet",
                         "socket: domain=inet, mode=client, name=" + path("port"),
                         "socket domain=inet mode=peer type=datagram",
                         "socket domain=unix path=" + path("a"),
                         "socket domain=unix mode=client path=" + path("b"),
                         "socket domain=unix mode=peer type=datagram path=" + path("c")};
    for (const std::string& type : types) {
        children.push_back(std::make_unique<Process>(gtm::Command{"perl", {"-e", child, "--"}}, Names{type}));
        EXPECT_EQ(linesOf(children.back()->conduit(), 1), Names{"hello"}) << type; // "again" waits in its own buffer
    }
    for (size_t i = 0; i < types.size(); ++i) {
        gtm::Conduit& conduit = children[i]->conduit();
        EXPECT_TRUE(conduit.send("one\n" + longLine + "\n")) << types[i];
        // "again" was sent together with "hello" and must not have been lost when one line was
        // asked for. "last" has no line end, yet counts as a line once the child closes its side.
        EXPECT_EQ(linesOf(conduit), (Names{"again", "ONE", std::string(3000, 'X'), "last"})) << types[i];
        EXPECT_TRUE(children[i]->wait().isSuccess()) << types[i];
    }
    // This child has ended. Writing to a pipe without a reader raises SIGPIPE, which by default
    // would end the test program; send has to return false instead.
    EXPECT_FALSE(children[0]->conduit().send("anybody?\n"));
    // Destroying the processes must also remove the socket files, hence the check comes after it.
    children.clear();
    EXPECT_FALSE(fs::exists(path("a")) || fs::exists(path("b")) || fs::exists(path("c")));
}

TEST(Conduit, RefusesWrongTypesAndDoesNotWaitForAChildThatHasGone) {
    testing::internal::CaptureStdout();
    // "pipe 1" is refused although "pipe 1." is accepted above: a version needs its point.
    for (const char* const type : {"", "wire", "pipe 2.0", "pipe 1", "pipe 1.x", "socket port=1", "socket mode=boss",
                                   "socket domain=inet path=a", "socket domain=inet port=-1"})
        EXPECT_THROW(gtm::Conduit::create(type), gtm::Failure) << type;
    // The refused port is reported on standard output, which is why that is captured around the
    // loop.
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Port = -1"), std::string::npos);
    for (const char* const mode : {"server", "client", "peer type=datagram"}) {
        // The program "true" exits without ever opening its end, so waiting for it to connect or
        // to send would hang the test.
        Process gone({"true"}, {std::string("socket domain=inet mode=") + mode});
        EXPECT_EQ(linesOf(gone.conduit()), Names()) << mode;
    }
}

TEST_F(Converter, OnlyCodeRedirectsAChild) {
    write("in", "text\n");
    // The second "sh" becomes $0 of the script, so $* is "> x". It must arrive as two plain words
    // and not create a file x. Both output streams go to the log.
    gtm::Command command{"sh", {"-c", "cat; echo \"$*\" >&2", "sh", ">", "x"}, path("in"), path("log")};
    // The second run replaces the log of the first and the third adds to it, which leaves two
    // copies and not three.
    for (const bool appends : {false, false, true}) {
        command.appendsOutput = appends;
        EXPECT_TRUE(Process(command).wait().isSuccess());
    }
    EXPECT_EQ(read("log"), "text\n> x\ntext\n> x\n");
    command.inputFile = path("missing");
    EXPECT_FALSE(Process(command).hasStarted());
}

TEST_F(Converter, PandrelGetsEachArgumentAsItIsAndAFileOfItsOwn) {
    BlockFile().write(path("block.gmo"));
    // Records the arguments it got, each followed by a bar, and delivers the block under the name
    // in its second argument.
    writeScript("pandrel", "printf '%s|' \"$@\" >arguments; cp block.gmo \"$2\"");
    // Names with blanks, quotes, a redirection sign and a leading dash, and two that a careless
    // choice of output file would overwrite.
    for (const char* const name : {"-a >b.grd", "c 'd\".bcf", "gtm.gmo", "gtm.gmo.lck"})
        write(name, "mine");
    hasLock = true;
    convert("-grd '-a >b.grd'", R"(-ig "-x 'y z' <w" -is -s "c 'd\".bcf")", "TROV5_PANDREL_EXEC=./pandrel");
    // The text after -ig is split at blanks outside quotes, so 'y z' stays one argument and <w is
    // no redirection. The file beginning with a dash gets ./ in front, so that it can't be read as
    // an option.
    expectIn(read("arguments"), "/gtm.gmo|-B|Assembly|-e|ImportGRD.exe|-x|y z|<w|./-a >b.grd|-s|-b|c 'd\".bcf|");
    EXPECT_EQ(read("gtm.gmo") + read("gtm.gmo.lck"), "minemine");

    fs::create_directory(path("tools"));
    fs::rename(path("pandrel"), path("tools/Pandrel.exe"));
    // The program is now found through the second variable, as Pandrel.exe, since the directory in
    // the first doesn't exist. The input itself is called gtm.gmo here, and the program is told to
    // write gtm2.gmo.
    convert("-user gtm.gmo", "-wd tools", "TROV5EXECDIR=nowhere TROV5BINDIR=tools");
    expectIn(read("arguments"), "-I|tools/.lumora-");
    expectIn(read("arguments"), "/gtm2.gmo|-B|Assembly|gtm.gmo|");
}

TEST_F(Converter, TellsHowAnImportProgramFared) {
    BlockFile().write(path("block.gmo"));
    write("a.cgns", "");
    const std::string works = "\ncp block.gmo \"$2\"";
    // Marked text is shown from either stream, without carriage returns, and an error block counts
    // even if it is never closed or a mesh was delivered. "cat" would hang if its input stayed
    // open, and the sleeping background process if its hold on the output were waited for. The
    // last script ends the converter itself with SIGTERM: 128 + 15 = 143.
    const struct {
        std::string script;
        int code;
        std::string words;
    } cases[] = {
        {"printf '<WARNING_BEG>\\nodd\\r\\n<WARNING_END>\\nchatter'" + works, 0, "requested file:\n\n  odd\n\n\n"},
        {"printf '<WARNING_BEG>\\n<ERROR_BEG>x\\na\\n<ERROR_END>\\n<ERROR_BEG>\\nb' >&2" + works, 1, "  a\n\n  b\n"},
        {works + "; exit 3", 1, "did not terminate successfully.\n\nThe import process returned with status 3."},
        {works + "; kill -KILL $$", 1, "The import process was terminated with signal 9."},
        {"", 1, "gtm.gmo\" does not exist."},
        {"cat" + works, 0, ""},
        {"sleep 600 &" + works, 0, ""},
        {"head -c 100000000 /dev/zero" + works, 0, ""},
        {"echo '<ERROR_BEG>'; yes 'all work and no play' | head -c 5000000", 1, "The rest has been left out."},
        {"echo >\"$2\"; kill $PPID; sleep 600", 143, ""},
    };
    for (const auto& [script, code, words] : cases) {
        writeScript("pandrel", script);
        EXPECT_EQ(run("-o a.cgns out.def", "TROV5_PANDREL_EXEC=./pandrel"), code) << script << output;
        expectIn(output, words);
        // Two of the scripts print megabytes; the converter may pass on just a small part.
        EXPECT_LT(output.size(), 100'000u);
    }
    EXPECT_EQ(run("-o a.cgns out.def", "TROV5_PANDREL_EXEC=./none"), 1);
    expectIn(output, "standard location by setting\n\n  TROV5_PANDREL_EXEC = ./none");
}

TEST_F(Converter, ADatabaseIsImportedWholeOrNotAtAll) {
    BlockFile().write(path("block.gmo"));
    write("a.wqmb", "");
    // printf repeats its format for each word, so every word stands on a line of its own with a
    // carriage return. The 2 is the number of models, and the list is complete once the cases add
    // "d".
    const std::string two = "echo '<MODELS_BEG>'; printf '%s\\r\\n' 2 0 a 1 b 1 c 1";
    // The end mark may be missing, as the second case gets as far as exporting, but a list that is
    // too short, too long or has no models is refused.
    const struct {
        std::string list, exported, words;
    } cases[] = {
        {two + " d '<MODELS_END>'", "", ""},
        {two + " d", "[ $5 = 1 ] || exit 2", "returned with status 2"}, // the first model fails
        {two + " '<MODELS_END>'", "", "problem parsing the output from Halbeck"},
        {two + " d 7", "", "problem parsing"},
        {"echo '<MODELS_BEG>'; echo 0", "", "problem parsing"},
        {two + " d; kill -KILL $$", "", "terminated with signal 9"},
        {"echo '<ERROR_BEG>'; echo locked", "", "following problem was reported:\n\n  locked"},
    };
    for (const auto& [list, exported, words] : cases) {
        // One script plays both parts: with -list it prints the models and exits, otherwise it
        // exports one to its third argument.
        writeScript("halbeck", "if [ $1 = -list ]; then " + list + "; exit; fi\n" + exported + "\ncp block.gmo $3");
        // Without this the file of the first, successful case would hide a later failure.
        fs::remove(path("out.def"));
        EXPECT_EQ(run("a.wqmb out.def", "TROV5_HALBECK_EXEC=./halbeck"), !words.empty()) << list << output;
        expectIn(output, words);
        EXPECT_EQ(fs::exists(path("out.def")) ? Def(path("out.def")).ints("G/NZN")[0] : 0, words.empty() ? 2 : 0);
    }
}

TEST_F(Converter, TakesOnlyAPermutationFromAnOrderingProgram) {
    BlockFile().write(path("in.gmo"));
    write("in.zaq", physicsOf("body", {{"Wall", allSides}}));
    const auto mesh = convert("in.gmo", "in.zaq").mesh();
    const std::vector<Position> unordered = Def(path("out.def")).points();
    // The mesh has 125 vertices, so a permutation holds each of 0 to 124 once. The refused ones
    // have a number too few, run up to 125, or hold 5 twice and lack 124. The last is a good
    // permutation from a program that failed, and isn't used either.
    const struct {
        std::string script, words;
    } cases[] = {{"ndmetis \"$1\"", ""},
                 {"seq 124 -1 0 >\"$1.iperm\"", ""},
                 {"seq 0 123 >\"$1.iperm\"", "a number of its own"},
                 {"seq 1 125 >\"$1.iperm\"", "a number of its own"},
                 {"(seq 123 -1 0; echo 5) >\"$1.iperm\"", "a number of its own"},
                 {"seq 124 -1 0 >\"$1.iperm\"; exit 1", "returned with status 1"}};
    for (const auto& [script, words] : cases) {
        writeScript("order", script);
        const Def def = convert("in.gmo", "in.zaq -nr RCM", "TEMP=. GTM_VERTEX_ORDERING_EXEC=order");
        // Whatever the program does, the mesh must stay the same; a refused answer also leaves the
        // vertices in their first order.
        EXPECT_TRUE(def.mesh() == mesh) << script;
        EXPECT_EQ(def.points() != unordered, words.empty()) << script << output;
        expectIn(output, words);
    }
    // A program that can't be found is reported, but the vertices are still reordered.
    EXPECT_NE(convert("in.gmo", "in.zaq -nr RCM", "GTM_VERTEX_ORDERING_EXEC=./none").points(), unordered);
    expectIn(output, "GTM_VERTEX_ORDERING_EXEC");
}

} // namespace
