#include "yol/UserInterface/LineInterface.h"

#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/CoreExecutors.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <thread>

using namespace yol;

class LineInterfaceTest : public testing::Test {
  protected:
    LineInterfaceTest() {
        TypeDefinitions::instance().clear();
        TypeDefinitions::instance().load(
            {{"test", "RULES:\nOBJECT: PLANE\nParameters = X\nEND\nPARAMETER: X\nParameter Type = Real\nEND\nEND"}});
        GenericZAQObject::registerBaseType();
        registerCoreExecutors();
    }
    ~LineInterfaceTest() override {
        ErrorReporter::instance().setSink(nullptr);
        ObjectDB::instance()->clear();
        ActionRegistry::instance()->clear();
    }
    int run(const std::string& text) {
        std::istringstream input(text);
        LineInterface interface(input, output, errors);
        ErrorReporter::instance().setSink(&interface);
        during(interface);
        return interface.run();
    }
    std::function<void(LineInterface&)> during = [](LineInterface&) {};
    std::ostringstream output, errors;
};

TEST_F(LineInterfaceTest, RunsStatementsAndGoesOnAfterErrors) {
    EXPECT_EQ(run("PLANE: A\n  X = 1 \\\n  + 2\nEND\n"
                  "nonsense\n"
                  "# comment\n\n> unknown action\n"
                  "PLANE: B\n  > delete A\n  X = 5\nEND\n"
                  "PLANE: C\n  X = 1\n"),
              0);
    EXPECT_EQ(errors.str(), "ERROR: line 5: Syntax error near 'nonsense'.\n"
                            "ERROR: line 8: Action 'unknown' is not known.\n"
                            "ERROR: The input ends inside an object that begins in line 13. It was not applied.\n");
    EXPECT_EQ(ObjectDB::instance()->getAllObjectPaths(), Names{"/PLANE:B"});
}

TEST_F(LineInterfaceTest, QuitEndsInTheMiddleOfTheInput) {
    struct Quit : ActionExecutor {
        void invoke(const Names&) override {
            interface->requestQuit();
            ZAQCoreAPI::instance()->stopText();
        }
        LineInterface* interface = nullptr;
    }* quit = new Quit;
    ActionRegistry::instance()->registerExecutor("quit", quit);
    during = [&](LineInterface& interface) { quit->interface = &interface; };
    EXPECT_EQ(run("PLANE: A\n> quit\nEND\nPLANE: B\nEND\n"), 0);
    EXPECT_EQ(ObjectDB::instance()->getAllObjectPaths(), Names{"/PLANE:A"});
}

TEST_F(LineInterfaceTest, OtherThreadsHaveTheirWorkDoneWhileACommandWaits) {
    struct Wait : ActionExecutor {
        void invoke(const Names&) override {
            std::thread monitor([&] { interface->post([&] { interface->requestAbort(); }); });
            struct Join {
                std::thread& thread;
                ~Join() { thread.join(); }
            } join{monitor};
            interface->sleep(600000);
        }
        LineInterface* interface = nullptr;
    }* wait = new Wait;
    ActionRegistry::instance()->registerExecutor("wait", wait);
    during = [&](LineInterface& interface) { wait->interface = &interface; };
    run("> wait\nPLANE: A\nEND\n");
    EXPECT_EQ(output.str(), "Operation interrupted.\n");
    EXPECT_TRUE(ObjectDB::instance()->hasObject("/PLANE:A"));
}
