/*
 * Feeds whole input texts to a LineInterface through string streams, then checks its messages and
 * the objects left in the database. Actions reach the interface through the running pointer while
 * run() is at work.
 */
#include "yol/UserInterface/LineInterface.h"

#include "InterfaceFixture.h"

#include <thread>

using namespace yol;

class LineInterfaceTest : public InterfaceFixture {
  protected:
    // Puts the text in and gives back what the interface makes of it.
    int run(const std::string& text) {
        std::istringstream input(text);
        LineInterface interface(input, output, errors);
        running = &interface;
        ErrorReporter::instance().setSink(&interface);
        const int result = interface.run();
        ErrorReporter::instance().setSink(nullptr);
        return result;
    }
    LineInterface* running = nullptr;
    std::ostringstream output, errors;
};

TEST_F(LineInterfaceTest, RunsStatementsAndGoesOnAfterErrors) {
    EXPECT_EQ(run("PLANE: A\n  X = 1 \\\n  + 2\nEND\n"
                  "nonsense\n"
                  "# comment\n\n> dlete action\n"
                  "PLANE: B\n  > delete A\n  X = 5\nEND\n"
                  "PLANE: C\n  X = 1\n"),
              0);
    EXPECT_EQ(errors.str(), "ERROR: line 5: Syntax error near 'nonsense'.\n"
                            "ERROR: line 8: Action 'dlete' is not known. Did you mean 'delete'?\n"
                            "ERROR: The input ends inside an object that begins in line 13. It was not applied.\n");
    // A was deleted by the command inside B's block, and C never reached its END.
    EXPECT_EQ(ObjectDB::instance()->getAllObjectPaths(), Names{"/PLANE:B"});
}

TEST_F(LineInterfaceTest, QuitEndsInTheMiddleOfTheInput) {
    onAction("quit", [&](const Names&) {
        running->requestQuit();
        ZAQCoreAPI::instance()->stopText();
    });
    // The quit stands inside A's block, yet A is kept; B is no longer run.
    EXPECT_EQ(run("PLANE: A\n> quit\nEND\nPLANE: B\nEND\n"), 0);
    EXPECT_EQ(ObjectDB::instance()->getAllObjectPaths(), Names{"/PLANE:A"});
}

TEST_F(LineInterfaceTest, OtherThreadsHaveTheirWorkDoneWhileACommandWaits) {
    onAction("wait", [&](const Names&) {
        std::thread monitor([&] { running->post([&] { running->requestAbort(); }); });
        // sleep() is left by an exception, so the join sits in a destructor. Destroying a
        // std::thread that is still joinable would terminate the program.
        struct Join {
            std::thread& thread;
            ~Join() { thread.join(); }
        } join{monitor};
        running->sleep(600000);
    });
    run("> wait\nPLANE: A\nEND\n");
    EXPECT_EQ(output.str(), "Operation interrupted.\n");
    EXPECT_TRUE(ObjectDB::instance()->hasObject("/PLANE:A"));
}
