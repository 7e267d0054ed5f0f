/*
 * Checks that a SuspendUpdatesGuard lets only the objects it keeps, and what these depend on, be
 * computed, and that the others catch up when it ends.
 */
#include "Corvane/src/commands/SuspendUpdatesGuard.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/SchedulerObject.h"

using namespace yol;

class SuspendUpdates : public EngineFixture {
  protected:
    // The path must name an object with a geometry scheduler, as neither lookup is checked.
    static bool isWaiting(const std::string& path) {
        const auto* object = dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        return object->findScheduler("geometry")->isPending();
    }
};

TEST_F(SuspendUpdates, OnlyWhatIsKeptAndWhatItNeedsIsComputed) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE: Used\nEND\nPLANE: Other\nEND\nPLANE: Asleep\nEND\nVECTOR: Shown\n  Location List = Used\nEND\n"
        "> um mode=Suspended, object=/PLANE:Asleep\n");
    EXPECT_FALSE(isWaiting("/PLANE:Asleep")) << "what stands before the command counts";
    const std::string move = "  X = 1.5 [m]\nEND\n";
    {
        // Shown takes its locations from Used, so keeping the one has both computed. Nothing kept
        // needs Other, which waits until the scope closes.
        const SuspendUpdatesGuard guard({"/VECTOR:Shown"});
        run("PLANE: Used\n" + move + "PLANE: Other\n" + move + "PLANE: Asleep\n" + move);
        EXPECT_FALSE(isWaiting("/PLANE:Used"));
        EXPECT_FALSE(isWaiting("/VECTOR:Shown"));
        EXPECT_TRUE(isWaiting("/PLANE:Other"));
    }
    EXPECT_FALSE(isWaiting("/PLANE:Other"));
    EXPECT_TRUE(isWaiting("/PLANE:Asleep")) << "it was suspended before";
}
