/*
 * Sets up the command language: the two base object types, the core actions, and a quit action
 * that asks the running engine to end.
 */
#include "Corvane/src/commands/CommandsArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ActionExecutor.h"
#include "yol/ZAQCore/CoreExecutors.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// > quit
class QuitExecutor : public ActionExecutor {
  public:
    void invoke(const Names&) override {
        // Without a connected interface this request does nothing, and stopText alone takes
        // effect.
        RunningEngine::requestQuit();
        ZAQCoreAPI::instance()->stopText();
    }
    bool onlyEdits() const override { return true; }
};

} // namespace

void registerCommands() {
    GenericZAQObject::registerBaseType();
    GeometricZAQObject::registerBaseType();

    registerCoreExecutors();
    addAction({"quit"}, new QuitExecutor);
}

} // namespace yol
