#include "yol/ZAQCore/SessionRecorder.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/CommandFile.h"
#include "yol/ZAQParseUtilities/MiniZAQParser.h"

namespace yol {

SessionRecorder::SessionRecorder() = default;
SessionRecorder::~SessionRecorder() = default;

SessionRecorder* SessionRecorder::instance() {
    static SessionRecorder* recorder = new SessionRecorder;
    return recorder;
}

void SessionRecorder::start(const std::string& file, bool append) {
    stop();
    auto stream = std::make_unique<YOLStream>();
    if (append)
        stream->openToAppend(file);
    else
        stream->open(file, YOLStream::write);
    stream_ = std::move(stream);
    recorded_.clear();
    if (YOLFile::getSize(file) == 0)
        write(sessionFilePreamble());
}

void SessionRecorder::stop() {
    if (const auto stream = std::move(stream_))
        stream->close();
}

// What starts or ends a recording is no part of it: replayed, it would end one that the user has begun since, or
// overwrite a file. A session has no history of its steps either: undo and redo record the texts that they run.
static std::string_view withoutRecording(std::string_view text) {
    for (size_t begin = 0, end = 0; begin < text.size(); begin = end + 1) {
        end = std::min(text.find('\n', begin), text.size());
        std::string word, options;
        if (MiniZAQParser::determineLineType(std::string(text.substr(begin, end - begin)), word, options) !=
            MiniZAQParser::ACTION)
            continue;
        word = StringUtilities::toLowerCase(word);
        const bool isAlone = begin == 0 && end + 1 >= text.size();
        if (word == "session" || (isAlone && (word == "undo" || word == "redo")))
            return text.substr(0, begin);
    }
    return text;
}

void SessionRecorder::record(const std::string& text) {
    if (!stream_)
        return;
    const Surroundings before = std::exchange(recorded_, source_ ? source_() : Surroundings());
    for (const std::string& change : recorded_)
        if (!before.contains(change))
            write(change);
    write(withoutRecording(text));
}

void SessionRecorder::write(std::string_view text) {
    if (text.empty())
        return;
    *stream_ << text << (text.ends_with('\n') ? "" : "\n");
    stream_->getOstream().flush();
    if (!stream_->getOstream()) {
        stream_.reset();
        throw file::error("SessionRecorder", "record",
                          UserMsg("The session can no longer be recorded: writing failed."));
    }
}

void RecordSessionExecutor::invoke(const Names& tokens) {
    const std::string command = tokens.size() > 1 ? StringUtilities::toLowerCase(tokens[1]) : "";
    if (command == "stop" && tokens.size() == 2) {
        SessionRecorder::instance()->stop();
        return;
    }
    if (command != "start")
        throw zaq::invalid("RecordSessionExecutor", "invoke",
                           UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg(command));
    Names rest = tokens;
    rest.erase(rest.begin() + 1);
    const ActionOptions options(rest, {"filename", "mode"});
    std::string file = options.get("filename");
    if (file.empty())
        throw zaq::invalid("RecordSessionExecutor", "invoke", UserMsg("Action Parameter is empty"));
    if (YOLFile::getExtension(file).empty())
        file += ".cse";
    const std::string mode = StringUtilities::toLowerCase(options.get("mode"));
    if (mode != "overwrite" && mode != "append" && YOLFile::exists(file))
        throw file::error("RecordSessionExecutor", "invoke",
                          UserMsg("'%1' exists already. Use mode=overwrite or mode=append.").arg(file));
    SessionRecorder::instance()->start(file, mode == "append");
}

} // namespace yol
