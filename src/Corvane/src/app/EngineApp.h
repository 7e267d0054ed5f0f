#pragma once

#include "Corvane/src/app/EngineOptions.h"

#include <atomic>
#include <memory>
#include <optional>

namespace yol {

class UserInterface;

// The engine: brings all its parts together, reads the command line and runs commands until the user quits.
//
// Start-up is a list of steps, each a function of its own: see execute().
class EngineApp {
  public:
    static EngineApp* instance(); // made at first use, never null
    ~EngineApp();

    enum Result {
        success = 0,
        wrongCommandLine = -1,
        missingFile = -2, // or the object types could not be read
        noConnection = -3,
        failure = -5, // an exception, or a batch run with errors
    };
    // Returns when the user quits, or when a batch run is over. Arguments without the program's name.
    int execute(const std::vector<std::string>& arguments);

    bool isEmbedded() const { return options_.externalPort > 0; } // part of a hosting platform

    // Creates the objects that are always there, and leaves alone those that exist.
    void putToInitialState();

  private:
    EngineApp();

    void prepare(); // object types, calculations, actions
    int run();
    void makeUserInterface();
    void connectViewer();
    void runUserFiles();
    void runStartFiles();
    bool loadResults();
    bool runSession(const std::string& file);
    bool runAction(const std::string& word, const std::vector<std::pair<std::string, std::string>>& options);
    int finish(int result);
    void endBySignal(int signal);
    void endWithoutWindow();
    void breakOff(int code);
    void keepWork(const std::optional<std::string>& chosenFile);

    EngineOptions options_;
    std::unique_ptr<UserInterface> interface_;
    bool isServer_ = false;
    std::atomic<int> signal_{0}; // that ends the engine
    std::atomic<bool> isSaving_{false};
    struct Services;
    std::unique_ptr<Services> services_;
};

} // namespace yol
