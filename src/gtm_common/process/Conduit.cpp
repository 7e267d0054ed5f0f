/*
 * Carries text between this program and a child process, over pipes or a socket. Conduit::create()
 * parses the describing text and makes our end; prepareChild() then adds what the child needs to
 * its command and options, and completeAfterSpawn() connects the two. After that, send() writes
 * directly, while getline() cuts lines out of a buffer that receive() fills in short rounds. Both
 * kinds of conduit supply a descriptor through input(), so the reading code is shared. The child's
 * state is asked for while waiting, so that its end also ends the wait.
 */
#include "gtm_common/process/Conduit.h"

#include "gtm_common/support/Errors.h"
#include "yol/System/Socket.h"
#include "yol/Utilities/StringUtilities.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <thread>

namespace gtm {

namespace {

using namespace std::chrono_literals;

// A closed far end counts as readable too, so that the following read() reports it. An interrupted
// poll() counts as not readable.
bool isReadable(int descriptor, std::chrono::milliseconds wait) {
    pollfd waiting{descriptor, POLLIN, 0};
    return poll(&waiting, 1, static_cast<int>(wait.count())) > 0;
}

// --- Pipes

class Pipe {
  public:
    enum End { readEnd, writeEnd };

    Pipe() {
        // Closed on exec, so that a child gets just the ends that its options name. A stray copy
        // of a writing end would keep the reader from seeing the end.
        if (pipe2(ends_, O_CLOEXEC) != 0)
            fail(GTM_U_UNABLE_TO_SPAWN_PROCESS, "Pipe_new", "Unable to make a pipe: %s.\n", std::strerror(errno));
    }
    ~Pipe() {
        close(readEnd);
        close(writeEnd);
    }
    Pipe(const Pipe&) = delete;
    Pipe& operator=(const Pipe&) = delete;

    int operator[](End end) const { return ends_[end]; }
    // May be called again for the same end: the descriptor is -1 after the first time, which the
    // destructor relies on.
    void close(End end) {
        if (ends_[end] >= 0)
            ::close(std::exchange(ends_[end], -1));
    }

    // A reader that has gone must not end this program by a signal.
    bool write(std::string_view text) const {
        sigset_t brokenPipe, before;
        sigemptyset(&brokenPipe);
        sigaddset(&brokenPipe, SIGPIPE);
        // Blocked for this thread alone, so that a write without a reader fails with an error
        // instead of ending the program.
        pthread_sigmask(SIG_BLOCK, &brokenPipe, &before);
        while (!text.empty()) {
            const ssize_t written = ::write(ends_[writeEnd], text.data(), text.size());
            if (written < 0 && errno != EINTR)
                break;
            // A write may take just a part: if 4 of 10 bytes went, the next round starts at the
            // fifth. An interrupted one gives -1, which removes nothing, and is tried again.
            text.remove_prefix(std::max<ssize_t>(written, 0));
        }
        // Takes back the signal that a failed write left pending; it would strike as soon as the
        // old mask returns. The zero time keeps this from waiting when the failure had another
        // cause.
        if (const timespec now{}; !text.empty())
            sigtimedwait(&brokenPipe, nullptr, &now);
        pthread_sigmask(SIG_SETMASK, &before, nullptr);
        return text.empty();
    }

  private:
    int ends_[2] = {-1, -1};
};

class PipeConduit : public Conduit {
  public:
    PipeConduit(bool readsStandardInput, bool writesStandardOutput)
        : readsStandardInput_(readsStandardInput), writesStandardOutput_(writesStandardOutput) {}

    void prepareChild(Names& command, yol::ExternalProcess::Options& options) const override {
        const int reads = toChild_[Pipe::readEnd], writes = fromChild_[Pipe::writeEnd];
        // One standard stream is enough to set all three. The end that the child doesn't expect
        // there is also inherited under its own number.
        if (readsStandardInput_ || writesStandardOutput_)
            options.streams = {reads, writes, writes};
        if (!readsStandardInput_)
            options.inherited.push_back(reads);
        if (!writesStandardOutput_)
            options.inherited.push_back(writes);
        // The child's reading descriptor comes first: with 5 for reading and 8 for writing, the
        // arguments are "-conduit pipe 5.8".
        if (!readsStandardInput_ || !writesStandardOutput_)
            command.insert(command.end(),
                           {"-conduit", "pipe",
                            format("%d.%d", readsStandardInput_ ? 0 : reads, writesStandardOutput_ ? 1 : writes)});
    }
    bool send(std::string_view text) override { return toChild_.write(text); }
    void endSending() override { toChild_.close(Pipe::writeEnd); }

  private:
    // Our copies of the child's ends must go. Otherwise reading would never come to an end, and
    // writing wouldn't fail once the child has gone.
    void connect() override {
        toChild_.close(Pipe::readEnd);
        fromChild_.close(Pipe::writeEnd);
    }
    int input() override { return fromChild_[Pipe::readEnd]; }

    const bool readsStandardInput_, writesStandardOutput_; // said of the child
    Pipe toChild_, fromChild_;
};

// --- Sockets

struct SocketType {
    bool isLocal = true;
    bool isDatagram = false;
    std::string mode = "server";
    std::string host = yol::Socket::localHostName();
    unsigned short port = 0;
    std::string path, name;
};

class SocketConduit : public Conduit {
  public:
    // A socket that listens exists before the child starts, so the child can connect at once. In
    // client mode there is none until tryToConnect() makes it.
    explicit SocketConduit(SocketType type) : type_(std::move(type)) {
        static int count = 0;
        // The process number and the counter keep the default names of conduits apart, as in
        // "conduit.4711.0".
        if (type_.name.empty())
            type_.name = format("conduit.%d.%d", getpid(), count++);
        if (type_.path.empty())
            type_.path = ".socket." + type_.name;
        // Datagrams are kept for peers; in other modes the conduit falls back to a stream.
        type_.isDatagram &= type_.mode == "peer";
        const auto kind = type_.isDatagram ? yol::Socket::Kind::datagram : yol::Socket::Kind::stream;
        if (type_.mode != "client")
            socket_ = type_.isLocal ? yol::Socket::listenAt(type_.path, kind)
                                    : std::make_unique<yol::Socket>(type_.port, type_.host, kind);
    }
    ~SocketConduit() override {
        // Removes the path just when it is a socket itself. lstat() doesn't follow a link, so an
        // ordinary file or a link of that name stays.
        if (struct stat file{}; type_.isLocal && lstat(type_.path.c_str(), &file) == 0 && S_ISSOCK(file.st_mode))
            unlink(type_.path.c_str());
    }

    void prepareChild(Names& command, yol::ExternalProcess::Options&) const override {
        // The child gets the opposite role, except that a peer faces a peer.
        const std::string mode = type_.mode == "server" ? "client" : type_.mode == "client" ? "server" : "peer";
        command.insert(command.end(),
                       {"-conduit", "socket", "mode=" + mode, type_.isLocal ? "domain=unix" : "domain=inet",
                        type_.isLocal ? "path=" + type_.path : format("port=%d", type_.port)});
        if (mode == "server")
            command.push_back("name=" + type_.name);
    }
    bool send(std::string_view text) override {
        // input() comes first, since for datagrams it waits for the child, and it is negative
        // while there is no connection.
        return input() >= 0 && socket_->sendChar(text.data(), static_cast<int>(text.size())) >= 0;
    }
    void endSending() override {
        // Closes the sending direction alone, so that the child's remaining output can still be
        // read.
        if (isConnected_)
            shutdown(socket_->handle(), SHUT_WR);
    }

  private:
    void connect() override {
        // A datagram peer is waited for at the first use instead, in input().
        if (!type_.isDatagram)
            waitForChild();
    }
    int input() override {
        if (type_.isDatagram && !isConnected_)
            waitForChild();
        return isConnected_ ? socket_->handle() : -1;
    }

    void waitForChild() {
        const auto limit = std::chrono::steady_clock::now() + 60s;
        for (bool isLastTry = false; !isConnected_ && !isLastTry;) {
            // Decided before the try, so that one more follows after the child's end or the time
            // limit. A child that connected and ended quickly is still heard.
            isLastTry = !isChildRunning_() || std::chrono::steady_clock::now() > limit;
            isConnected_ = tryToConnect();
        }
    }

    bool tryToConnect() try {
        if (type_.mode != "client")
            socket_->waitForConnection(0);
        else if (type_.isLocal)
            socket_ = yol::Socket::connectTo(type_.path);
        else
            socket_ = std::make_unique<yol::Socket>(type_.host, portOfChild(), 0);
        return true;
    } catch (const yol::socketError&) { // the child isn't ready
        // Sets the pace of the loop in waitForChild().
        std::this_thread::sleep_for(10ms);
        return false;
    }

    unsigned short portOfChild() const {
        unsigned short port = type_.port;
        // The line feed shows that the line is complete. "port = 4711" without it may be half a
        // number, so the configured port is used until a later try reads the file again.
        if (const std::string text = readTextFile(type_.name).value_or(""); text.ends_with('\n'))
            std::sscanf(text.c_str(), "port = %hu", &port);
        return port;
    }

    SocketType type_;
    std::unique_ptr<yol::Socket> socket_;
    bool isConnected_ = false;
};

// --- The text that describes a conduit

Names wordsOf(std::string type) {
    std::ranges::replace_if(
        type, [](char c) { return c == ':' || c == ',' || c == '='; }, ' ');
    std::istringstream stream(type);
    Names words;
    for (std::string word; stream >> word;)
        words.push_back(word);
    return words;
}

std::optional<int> numberIn(std::string_view word) {
    int number = 0;
    return yol::StringUtilities::toNumber(word, number) ? std::optional(number) : std::nullopt;
}

// The word is the child's descriptors for writing and reading; it gets others for those that are left out.
std::unique_ptr<Conduit> createPipes(std::string_view word) {
    const size_t point = word.find('.');
    if (point == word.npos)
        return nullptr;
    // A part left out gives -1, and one that is no number gives 2, which the test below refuses on
    // either side.
    const auto descriptor = [](std::string_view text) { return text.empty() ? -1 : numberIn(text).value_or(2); };
    const int writes = descriptor(word.substr(0, point)), reads = descriptor(word.substr(point + 1));
    if ((writes != 1 && writes != -1) || reads > 0)
        return nullptr;
    return std::make_unique<PipeConduit>(reads == 0, writes == 1);
}

std::unique_ptr<Conduit> createSocket(std::span<const std::string> words) {
    SocketType type;
    std::string domain;
    // Takes the words in pairs. An unknown key is passed over, and so is a last word without a
    // value.
    for (; words.size() >= 2; words = words.subspan(2)) {
        const std::string &key = words[0], &value = words[1];
        bool isValid = true;
        if (key == "domain") {
            domain = value;
            type.isLocal = value == "unix";
            isValid = type.isLocal || value == "inet";
        } else if (key == "type") {
            type.isDatagram = value == "datagram";
            isValid = type.isDatagram || value == "stream";
        } else if (key == "mode") {
            type.mode = value;
            isValid = value == "server" || value == "client" || value == "peer";
        } else if (key == "path" || key == "host") {
            (key == "path" ? type.path : type.host) = value;
            // The domain has to stand before path, host and port, since each is checked against
            // what has been read so far.
            isValid = domain == (key == "path" ? "unix" : "inet");
        } else if (key == "port") {
            const std::optional<int> port = domain == "inet" ? numberIn(value) : std::nullopt;
            type.port = static_cast<unsigned short>(port.value_or(0));
            // The cast shows whether the number fits: 70000 becomes 4464, which differs, so it is
            // refused. A missing number is unequal to any port.
            isValid = port == type.port;
            if (port && !isValid)
                publish(GTM_U_INVALID_PORT_NUMBER, "Conduit_parseType", "Port = %d\n", *port);
        } else if (key == "name") {
            type.name = value;
        }
        if (!isValid)
            return nullptr;
    }
    try {
        return std::make_unique<SocketConduit>(type);
    } catch (const yol::socketError& error) {
        fail(GTM_U_UNABLE_TO_SPAWN_PROCESS, "Conduit_newBeforeSpawn", "%s.\n", error.what());
    }
}

} // namespace

std::unique_ptr<Conduit> Conduit::create(const std::string& type) {
    const Names words = wordsOf(type);
    std::unique_ptr<Conduit> conduit;
    if (!words.empty() && words[0] == "pipe")
        conduit = createPipes(words.size() > 1 ? words[1] : ".");
    else if (!words.empty() && words[0] == "socket")
        conduit = createSocket(std::span(words).subspan(1));
    // The parsers return null for a text that they refuse, so the message is given here for both
    // kinds.
    if (!conduit)
        fail(GTM_U_INVALID_INPUT, "Conduit_parseType", "Invalid conduit type \"%s\".\n", type);
    return conduit;
}

void Conduit::completeAfterSpawn(std::function<bool()> isChildRunning) {
    // Has to be set before connect(), which may ask for the child's state while it waits.
    isChildRunning_ = std::move(isChildRunning);
    connect();
}

// taken_ is where the unread text begins. With "ab\ncd" received, the first call gives "ab" and
// sets taken_ to 3; the next drops these three characters and waits until "cd" is completed by a
// line feed or the end.
bool Conduit::getline(std::string& line) {
    size_t end = received_.find('\n', taken_);
    while (end == std::string::npos && !hasEnded_) {
        received_.erase(0, std::exchange(taken_, 0));
        // The text before this point holds no line feed, so the search goes on in what is new.
        const size_t searched = received_.size();
        receive();
        end = received_.find('\n', searched);
    }
    if (taken_ >= received_.size())
        return false;
    // The last line may lack its line feed. taken_ then lands one past the size, which is harmless
    // as hasEnded_ keeps the loop above from erasing again.
    end = std::min(end, received_.size());
    line.assign(received_, taken_, end - taken_);
    taken_ = end + 1;
    return true;
}

// One round: a short wait, and then what has arrived. Datagrams have no end, and neither has a pipe that a program
// left behind by the child still holds; so the rounds after the child's end are counted.
void Conduit::receive() {
    constexpr int mostRoundsAfterChild = 50;
    constexpr size_t mostInRound = 1 << 20;
    const int descriptor = input();
    // Fifty rounds are still read after the child's end, about a second if nothing arrives.
    hasEnded_ = descriptor < 0 || (!isChildRunning_() && ++roundsAfterChild_ > mostRoundsAfterChild);
    char chunk[1 << 16];
    // Waits just for the first piece and then takes what is already there. The limit lets
    // getline() return lines while a busy child keeps writing.
    for (size_t got = 0; !hasEnded_ && got < mostInRound && isReadable(descriptor, got == 0 ? 20ms : 0ms);) {
        const ssize_t size = read(descriptor, chunk, sizeof chunk);
        hasEnded_ = size == 0 || (size < 0 && errno != EINTR);
        if (size > 0) {
            received_.append(chunk, size);
            got += size;
        }
    }
}

} // namespace gtm
