#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

#include <set>

namespace yol {

// Base of the actions that read a file of command text.
class ZAQFileReadExecutor : public ActionExecutor {
  public:
    ZAQFileReadExecutor() { addValidParam("filename"); }

    // Checks the options, reads the file, and hands its lines on. While they are processed, relative file names in them
    // are looked up beside the file first. A file that cannot be read changes nothing: yol::file::error.
    void invoke(const Names& tokens) override;

  protected:
    virtual void validateAction(const Names& tokens);       // yol::zaq::invalid for an unknown option
    virtual std::string processParams(const Names& tokens); // keeps the options and returns the file
    virtual void processContents(Names& lines, const std::string& file) = 0;

    void addValidParam(const std::string& name) { validParams_.insert(name); }
    const std::set<std::string>& getValidParams() const { return validParams_; }

  private:
    std::set<std::string> validParams_;
};

} // namespace yol
