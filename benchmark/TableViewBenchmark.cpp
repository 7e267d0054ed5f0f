// From the click on a table until its values are painted. Needs a display: scripts/with-screen gives one.

#include "Orvo/journey/User.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/reports/TableCellData.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <benchmark/benchmark.h>

namespace {

void openTable(benchmark::State& state) {
    User user("duct");
    ParamMap cells;
    for (int i = 0; i < state.range(0); ++i)
        cells[CellPosition{i / 10, i % 10}.name()] = QString("\"=%1 * areaAve(Pressure)@Outlet\"").arg(i);
    user.send(EngineInterface::makeZAQ({{"/TABLE:A/TABLE CELLS", cells}, {"/TABLE:B/TABLE CELLS", cells}}));
    bool isSecond = false;
    for (auto _ : state)
        user.perform([&] {
            mainWindow().editObject((isSecond = !isSecond) ? "/TABLE:B" : "/TABLE:A");
            mainWindow().repaint();
        });
}

} // namespace

BENCHMARK(openTable)->Arg(1000)->UseRealTime()->Unit(benchmark::kMillisecond);
