#pragma once

#include "yol/Expressions/ExpressionScope.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

#include <functional>
#include <string>

namespace yol {

struct ObjectBlock;

// What the user has made with one design goes on speaking of that one while he opens and looks at others: before
// another case becomes the active one, figures and objects with formulas write down which cases there were ("Default
// Case Name").

// Those of the object, or of the one that it is a part of, that are loaded; in front the one that its numbers mean. "":
// those of now.
std::string findOwnCases(const ZAQObject& object);

// The one that its numbers mean, when that isn't loaded and they are those of the active one.
std::string findMissingOwnCase(const ZAQObject& object);

// While one lives, expressions are those of a table. Among several cases, they mean the one that the user has chosen
// for it, else that which it was made with.
class CasesOfTable {
  public:
    explicit CasesOfTable(const ZAQObject& table);

  private:
    const ExpressionCases chosen_;
    const OwnCases own_;
};

// The one whose loads a structural model bears.
std::string findCaseOfLoads(const ZAQObject& surface);

// Of a state: has it formulas, or loads?
bool meansOneCase(const ObjectBlock& object);

// For states: the parameter, with those of now for an object that has none yet but means one of several.
std::string describeOwnCases(const ZAQObject& object);

// What speaks of the case does so again when that comes back.
void keepOwnCasesBeforeUnload(const std::string& caseName);

// Other results have taken the place of all: objects follow them. So they do with the only case that is left, if it is
// their own.
void releaseOwnCases(bool areReplaced);

// Gives what brings back those of now, after a load that has failed.
std::function<void()> rememberOwnCases();

// DATA READER. Its "Active Case Name" changes with each load, in texts, and in the window.
class ReaderZAQObject : public ZAQObjectClass<ReaderZAQObject> {
  public:
    std::string setValue(const std::string& name, const std::string& value) override;
};

} // namespace yol
