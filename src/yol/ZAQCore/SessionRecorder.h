#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

#include <memory>

namespace yol {

class YOLStream;

// Writes what the user does into a session file that >readsession runs again. Each text is in the file before it runs.
class SessionRecorder {
  public:
    static SessionRecorder* instance();

    // Without `append` the file begins anew. Ends a recording that is under way.
    void start(const std::string& file, bool append);
    void stop();
    bool isRecording() const { return stream_ != nullptr; }
    void record(const std::string& text); // nothing while no recording is under way

  private:
    SessionRecorder();
    ~SessionRecorder();

    std::unique_ptr<YOLStream> stream_;
};

// > session start, filename=/data/a.cse, mode=overwrite
// > session stop
class RecordSessionExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }
};

} // namespace yol
