#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

#include <functional>
#include <set>

namespace yol {

class ZAQObject;
struct CameraPositionUpdaterIF;

// > savestate filename=/data/a.cst, mode=overwrite, object=/PLANE:Plane 1, /VIEW:View 1
//
// Writes the objects of the model, or those named with their children, to a file that >readstate reads. Without options
// the parameters of the object STATE count. The old file stays until the new one is whole.
class WriteStateExecutor : public ActionExecutor {
  public:
    static constexpr std::string_view title = "# Lumora, "; // that each state begins with; the date follows

    // The extension is for file names without one.
    explicit WriteStateExecutor(const std::string& extension = "cst");

    void addObjectTypeToPurge(const std::string& type);                              // never written
    void addParameterToPurge(const std::string& type, const std::string& parameter); // never written
    void addComputedParameter(const std::string& parameter);                         // internal, but a reader needs it
    // Entries of the value that name objects which are not written are left out.
    void addParameterToFilter(const std::string& type, const std::string& parameter);
    // The value is written as the function makes it of the stored one and the folder of the state file.
    using ValueWriter = std::function<std::string(const std::string& value, const std::string& folder)>;
    void addParameterToRewrite(const std::string& type, const std::string& parameter, ValueWriter writer);
    // Made of the object when it is written; an internal one only states have. No type: of all that have the parameter.
    using ObjectWriter = std::function<std::string(const ZAQObject& object)>;
    void addParameterOfStates(const std::string& type, const std::string& parameter, ObjectWriter writer);
    void registerCameraPositionUpdater(CameraPositionUpdaterIF* updater) { cameras_ = updater; } // not owned

    void invoke(const Names& tokens) override;

  protected:
    // Reads the options; returns the file and the names of the objects, joined by commas.
    std::string initializeAction(const Names& tokens, std::string& objectList);
    void writeStateData(const Names& objects);                       // none: all of them
    void writeAction(const std::string& action) { text_ += action; } // for a reader to run when it has the objects
    void finalizeAction(const std::string& file);                    // only now the file changes
    virtual bool isValidForWriting(ZAQObject* object);

  private:
    using TypeAndParameter = std::pair<std::string, std::string>;
    std::string withoutUnwritten(const std::string& list, const Names& objects);

    CameraPositionUpdaterIF* cameras_ = nullptr;
    std::string extension_;
    std::set<std::string> purgedTypes_, computedParameters_;
    std::set<TypeAndParameter> purgedParameters_, filteredParameters_;
    std::map<TypeAndParameter, ValueWriter> rewrittenParameters_;
    std::map<TypeAndParameter, ObjectWriter> parametersOfStates_;
    std::string folder_, text_;
};

} // namespace yol
