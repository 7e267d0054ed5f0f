#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

#include <functional>
#include <memory>
#include <set>

namespace yol {

class YOLStream;

// Writes what the user does into a session file that >readsession runs again. Each text is in the file before it runs.
class SessionRecorder {
  public:
    static SessionRecorder* instance();

    // Without `append` the file begins anew. Ends a recording that is under way.
    void start(const std::string& file, bool append);
    void stop();
    void record(const std::string& text); // nothing while no recording is under way; a full disk ends that
    // A statement of a session that is played. A recording that began before that session plays it again as a whole.
    void recordPlayed(const std::string& statement);
    // A session has no history of its steps: where the text says "undo" or "redo", it gets the text that does it.
    void recordStep(const std::string& text);
    void takeBack(); // the user has stopped the text that was recorded last
    // Such a command of the text is done, or one that starts or stops the recording: what follows it is recorded next.
    void recordRest();
    // The text that was recorded last has failed, perhaps only in part, and the user goes on.
    void markFailure();

    std::string getFile() const { return stream_ ? file_ : ""; } // empty while no recording is under way

    // What the user changes without a command, such as cameras: the source gives texts that would bring it about, and
    // those that it didn't give the last time are recorded before the next text.
    using Surroundings = std::set<std::string>;
    void setSurroundings(std::function<Surroundings()> source) { source_ = std::move(source); }

  private:
    SessionRecorder();
    ~SessionRecorder();

    void write(std::string_view text);
    bool playsAgain() const; // what runs now

    std::unique_ptr<YOLStream> stream_;
    std::string file_;
    std::size_t filesAround_ = 0; // that are being read and have begun before the recording
    std::function<Surroundings()> source_;
    Surroundings recorded_;
    std::string running_; // what the file has of the running text
    std::string rest_;    // of the running text, behind the last command that is not recorded as it stands
};

// > session start, filename=/data/a.cse, mode=overwrite
// > session stop
class RecordSessionExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};

} // namespace yol
