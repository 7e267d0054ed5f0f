#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string_view>
#include <vector>

namespace yol {

class YOLStream;

// Writes what the user does into a session file that >readsession runs again: each block and each action before it
// runs.
class SessionRecorder {
  public:
    static SessionRecorder* instance();

    // Without `append` the file begins anew. Ends a recording that is under way.
    void start(const std::string& file, bool append);
    void stop();

    // All of these do nothing while no recording is under way; a full disk ends that.
    void beginText(); // the user gives one
    // Of his text, or of a session that it plays. A recording that began before that session plays it again as a whole.
    void recordStatement(std::string_view statement);
    void recordTogether(std::string_view statements); // those of a session that are marked so
    // A session has no history of its steps: where the text says "undo" or "redo", it gets the text that does it.
    void recordStep(const std::string& text);
    void keep();     // nothing can take back what has run of the text
    void takeBack(); // the user has stopped it: what isn't kept has never happened
    // The text has failed, perhaps only in part, and the user goes on. So has the last statement of a session.
    void markFailure();

    std::string getFile() const { return stream_ ? file_ : ""; } // empty while no recording is under way

    // What the user changes without a command, such as cameras: the source gives texts that would bring it about, and
    // those that it didn't give the last time are recorded before the next text.
    using Surroundings = std::set<std::string>;
    void setSurroundings(std::function<Surroundings()> source) { source_ = std::move(source); }

  private:
    SessionRecorder();
    ~SessionRecorder();

    struct Statement {
        std::string text;     // as it stands in the file; empty when it doesn't
        std::size_t sessions; // that it belongs to
    };
    static std::string join(std::span<const Statement> statements);

    void forgetText();
    void recordSurroundings();
    void record(const std::string& text);
    void write(const std::string& text);
    void markLast(std::string_view begin, std::string_view end);
    void replaceEnd(std::size_t first, const std::string& text);
    void append(const std::string& text);

    std::unique_ptr<YOLStream> stream_;
    std::string file_;
    std::function<Surroundings()> source_;
    Surroundings recorded_;

    std::size_t sessionsAround_ = 0;       // that have begun before the recording, and go on
    std::vector<Statement> statements_;    // of the running text: the end of the file
    std::optional<std::size_t> firstEdit_; // of those that are calculated together, with the ones to come
    std::vector<Statement> played_;        // what has run of the last statement, when that plays a session
    std::string kept_;                     // what stays when the text is stopped
};

// > session start, filename=/data/a.cse, mode=overwrite
// > session stop
class RecordSessionExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};

} // namespace yol
