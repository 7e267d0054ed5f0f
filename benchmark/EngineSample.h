/*
 * Lets a benchmark drive the engine within its own process. The first call of engine() registers
 * the areas and loads the extension data once; later calls return the same reader, so state loaded
 * by one benchmark is seen by the next. Sample therefore resets that reader in its destructor,
 * which runs before its members go, so the engine is reset while the results file still exists.
 */
#pragma once

#include "Corvane/src/app/Areas.h"
#include "Corvane/src/loading/DataReader.h"
#include "yol/Archive/TemporaryFolder.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <unistd.h>

#include <filesystem>

// The engine's objects and actions without its program.
inline yol::DataReader& engine() {
    static yol::DataReader reader;
    static const bool isReady = [] {
        yol::registerAreas();
        yol::ZAQInterface::instance()->getZAQAPI().loadExtensionData();
        return true;
    }();
    (void)isReady;
    return reader;
}

// Sample results in a folder that goes with the program.
class Sample {
  public:
    using Writer = std::string (*)(const std::string&, int64_t);
    Sample(const char* name, Writer write, int64_t cells) : file_(folder_.path() + name) { write(file_, cells); }
    ~Sample() { engine().clearAndReset(); }
    Sample(const Sample&) = delete;
    Sample& operator=(const Sample&) = delete;
    const std::string& file() const { return file_; }

  private:
    // Must be declared before file_, whose name is built from this folder's path.
    yol::TemporaryFolder folder_;
    std::string file_;
};
