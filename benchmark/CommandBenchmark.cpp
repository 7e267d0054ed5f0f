// How long the command language takes for models of many objects: half of them planes, the others contours on them.
// The time of a change must follow what depends on it, not the size of the model.
#include "yol/ZAQCore/CoreExecutors.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <benchmark/benchmark.h>

using namespace yol;

namespace {

// Every benchmark calls this first, because the object types must be known before any command text
// is processed. The static makes the setup run once per process, however often the benchmarks are
// entered.
void prepare() {
    static const bool once = [] {
        ZAQInterface::instance()->getZAQAPI().loadExtensionData();
        GenericZAQObject::registerBaseType();
        // Each class name gets its own generic object as its factory, in place of the specialised
        // classes.
        for (const char* className : {"PlaneZAQObject", "ContourZAQObject", "GeometricZAQObject", "ColourMapZAQObject"})
            ZAQObject::registerBaseTypeWithFactory(new GenericZAQObject, className);
        registerCoreExecutors();
        return true;
    }();
    benchmark::DoNotOptimize(once);
}

// Makes count / 2 pairs, so 1000 gives planes 0 to 499 and as many contours. Each contour refers
// only to the plane of its own number, so a change to one plane concerns a single contour. Each
// plane comes before the contour that names it.
std::string planesWithContours(long count) {
    std::string text;
    for (long i = 0; i < count / 2; ++i) {
        const std::string number = std::to_string(i);
        text += "PLANE: Plane " + number + "\n  X = " + number + " [mm]\nEND\n";
        text += "CONTOUR: Contour " + number + "\n  Location List = /PLANE:Plane " + number + "\nEND\n";
    }
    return text;
}

// Joins the states of the objects at the top level into one command text, which restoreState plays
// back.
std::string stateOfAll() {
    std::string state;
    for (const ZAQObject* object : ObjectDB::instance()->getChildren(""))
        state += object->getState(ZAQObject::externalParameters);
    return state;
}

void makeObjects(benchmark::State& state) {
    prepare();
    const std::string text = planesWithContours(state.range(0));
    for (auto _ : state) {
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateNormal);
        // Clearing is kept out of the time, yet it is needed: without it the next iteration would
        // find its objects already there instead of making them.
        state.PauseTiming();
        ObjectDB::instance()->clear();
        state.ResumeTiming();
    }
}

void changeOneObject(benchmark::State& state) {
    prepare();
    ZAQCoreAPI::instance()->processZAQ(planesWithContours(state.range(0)), zaqUpdateNormal);
    // The value grows with each iteration, 1 m, 2 m and so on, so each command is a real change.
    // Plane 7 must exist, which takes a count of at least 16.
    long value = 0;
    for (auto _ : state)
        ZAQCoreAPI::instance()->processZAQ("PLANE: Plane 7\n  X = " + std::to_string(++value) + " [m]\nEND\n",
                                           zaqUpdateNormal);
    // The database outlives this function. Objects left behind would add to the model of the
    // benchmark that runs next.
    ObjectDB::instance()->clear();
}

void saveState(benchmark::State& state) {
    prepare();
    ZAQCoreAPI::instance()->processZAQ(planesWithContours(state.range(0)), zaqUpdateNormal);
    for (auto _ : state)
        benchmark::DoNotOptimize(stateOfAll());
    ObjectDB::instance()->clear();
}

void restoreState(benchmark::State& state) {
    prepare();
    ZAQCoreAPI::instance()->processZAQ(planesWithContours(state.range(0)), zaqUpdateNormal);
    // The text has to be taken while the objects still exist, as the loop begins by clearing them.
    const std::string text = stateOfAll();
    for (auto _ : state) {
        state.PauseTiming();
        ObjectDB::instance()->clear();
        state.ResumeTiming();
        // The text describes all objects at once, and it is processed as a whole state, not as the
        // normal update that made them.
        ZAQCoreAPI::instance()->processZAQ(text, zaqUpdateWholeState);
    }
    ObjectDB::instance()->clear();
}

} // namespace

// The two sizes differ by a factor of ten, so a cost in proportion to the model shows as ten times
// the time.
BENCHMARK(makeObjects)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(changeOneObject)->Arg(1000)->Arg(10000)->Unit(benchmark::kMicrosecond);
BENCHMARK(saveState)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(restoreState)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
