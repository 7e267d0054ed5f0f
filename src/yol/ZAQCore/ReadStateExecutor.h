#pragma once

#include "yol/ZAQCore/ZAQFileReadExecutor.h"

namespace yol {

// > readstate filename=/data/a.cst, mode=overwrite, load=true
//
// Makes the objects of a state file. Mode "overwrite" deletes the user's objects first, "append" (the default) keeps
// them. A file with a syntax error changes nothing. Subclasses prepare the lines and decide how they are run.
class ReadStateExecutor : public ZAQFileReadExecutor {
  public:
    ReadStateExecutor();

  protected:
    std::string processParams(const Names& tokens) override;
    void processContents(Names& lines, const std::string& file) override;
    // Runs the lines; an object that cannot be computed is reported, and the others go on.
    virtual void loadStateData(Names& lines);
    // May change the lines, and give a text to run before them.
    virtual void prepareStateContents(Names& lines, std::string& settings);
    virtual void deleteUserObjects(); // before a state that replaces them
    virtual void finishStateLoad();   // all objects are there

    const std::string& getReadStateMode() const { return mode_; } // "Overwrite" or "Append"
    bool isLoadModeSet() const { return load_; }                  // load the results files that the state names?
    const std::string& getStateFile() const { return file_; }

  private:
    std::string mode_ = "Append";
    std::string file_;
    bool load_ = false;
};

} // namespace yol
