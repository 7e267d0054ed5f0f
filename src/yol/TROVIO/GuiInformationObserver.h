#pragma once

#include <array>
#include <string>

namespace yol {

// Hears what a running solver says about itself. Every call names the case that the reader was made for.
class GuiInformationObserver {
  public:
    virtual ~GuiInformationObserver() = default;

    virtual void linesRead(const std::string& caseName, int count) = 0;
    virtual void runIdentifierChanged(const std::string& caseName, const std::string& identifier) = 0;
    // The run's identifier and four texts about it.
    virtual void runInformationChanged(const std::string& caseName, const std::array<std::string, 5>& record) = 0;
    // Status ("FINISHED", "ERROR" …), results file, run identifier.
    virtual void runStatusChanged(const std::string& caseName, const std::array<std::string, 3>& record) = 0;
    virtual void runAborted(const std::string& caseName) = 0;
};

} // namespace yol
