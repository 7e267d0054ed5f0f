/*
 * Gives each interface test a small model and the core actions, and empties the shared registries
 * afterwards. These are single objects for the whole process, so what one test leaves there would
 * reach the next.
 */
#pragma once

#include "yol/Error/ErrorReporter.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/CoreExecutors.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

// An empty model with one object type, PLANE with the parameter X.
class InterfaceFixture : public testing::Test {
  protected:
    InterfaceFixture() {
        TypeDefinitions::instance().clear();
        TypeDefinitions::instance().load(
            {{"test", "RULES:\nOBJECT: PLANE\nCategories = surface, deletable\nParameters = X, Y\nEND\n"
                      "PARAMETER: X\nParameter Type = Real\nEND\nPARAMETER: Y\nInternal = Yes\nEND\nEND"}});
        GenericZAQObject::registerBaseType();
        // Needed for each test, as the destructor empties the action registry.
        registerCoreExecutors();
    }
    ~InterfaceFixture() override {
        ErrorReporter::instance().setSink(nullptr);
        ObjectDB::instance()->clear();
        ActionRegistry::instance()->clear();
    }

    // Registers an action that does what the function says.
    static void onAction(const std::string& word, std::function<void(const Names&)> work) {
        // The registry calls the executor after onAction() has returned. Whatever the function
        // captures by reference must therefore last as long as commands can run.
        struct Executor : ActionExecutor {
            void invoke(const Names& tokens) override { work(tokens); }
            std::function<void(const Names&)> work;
        };
        auto* executor = new Executor;
        executor->work = std::move(work);
        ActionRegistry::instance()->registerExecutor(word, executor);
    }
};

} // namespace yol
