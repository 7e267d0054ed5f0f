// How long a user waits in large cases, and how long the window then doesn't answer: the longest time between two turns
// of its event loop. Needs a display: scripts/with-screen gives one.

#include "Orvo/journey/User.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

#include <benchmark/benchmark.h>
#include <cgnslib.h>

#include <chrono>
#include <cmath>
#include <ctime>
#include <QTextBrowser>
#include <QTimer>

namespace {

using Clock = std::chrono::steady_clock;

double millisecondsSince(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Of this thread alone, whatever else the machine does.
double computedMilliseconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1e3 * static_cast<double>(time.tv_sec) + 1e-6 * static_cast<double>(time.tv_nsec);
}

// Watches the event loop for its life.
class Pulse {
  public:
    // The timer fires about once a millisecond as long as the event loop turns. If a click blocks
    // the loop for 300 ms, the next beat finds a gap of at least that.
    explicit Pulse(benchmark::State& state) : state_(state) {
        timer_.callOnTimeout([this] { beat(); });
        timer_.start(1);
    }
    // The last beat counts the stretch since the timer last fired, which is the whole life of the
    // Pulse if the loop didn't turn at all.
    ~Pulse() {
        beat();
        state_.counters["longest silence in ms"] = longest_;
        state_.counters["longest computing in ms"] = longestComputing_;
    }

  private:
    // Takes both the wall clock and the computing time of this thread between two beats: a long
    // silence with little computing means that the thread waited.
    void beat() {
        longest_ = std::max(longest_, millisecondsSince(last_));
        longestComputing_ = std::max(longestComputing_, computedMilliseconds() - computed_);
        last_ = Clock::now();
        computed_ = computedMilliseconds();
    }

    benchmark::State& state_;
    QTimer timer_;
    Clock::time_point last_ = Clock::now();
    double computed_ = computedMilliseconds();
    double longest_ = 0, longestComputing_ = 0;
};

// A million cells in so many cubes along each direction, each with so many boundaries on two of its sides.
void writeZones(const QString& path, int zones, int boundaries) {
    // With 10 zones there are 1000 blocks of 10 cells per edge, a million in all; 13 zones round
    // 7.69 to 8 and give 2197 blocks of 512, so 1,124,864 cells.
    const int cells = static_cast<int>(std::lround(100.0 / zones)), points = cells + 1;
    const cgsize_t size[9] = {points, points, points, cells, cells, cells, 0, 0, 0};
    int file = 0, base = 0, zone = 0, number = 0, boundary = 0;
    cg_open(path.toUtf8(), CG_MODE_WRITE, &file);
    cg_base_write(file, "Base", 3, 3, &base);
    // The units are written to the node chosen here, the base, and so hold for all blocks.
    cg_goto(file, base, "end");
    cg_units_write(CGNS_ENUMV(Kilogram), CGNS_ENUMV(Meter), CGNS_ENUMV(Second), CGNS_ENUMV(Kelvin), CGNS_ENUMV(Radian));
    for (int block = 0; block < zones * zones * zones; ++block) {
        cg_zone_write(file, base, ("Block " + std::to_string(block + 1)).c_str(), size, CGNS_ENUMV(Structured), &zone);
        // Counted in cells: with 10 zones, block 123 starts at 30, 20 and 10, which the factor
        // 0.01 below turns into 0.3, 0.2 and 0.1 m. Neighbours each have their own nodes on the
        // common side.
        const int first[3] = {block % zones * cells, block / zones % zones * cells, block / zones / zones * cells};
        std::vector<float> coordinates[3], pressure;
        for (int v = 0; v < points * points * points; ++v) {
            const int place[3] = {v % points, v / points % points, v / points / points};
            for (int c = 0; c < 3; ++c)
                coordinates[c].push_back(0.01F * static_cast<float>(first[c] + place[c]));
            // Uses x and y of the node just appended, so this has to follow the loop over the
            // directions.
            pressure.push_back(100 + coordinates[0].back() * coordinates[1].back());
        }
        for (int c = 0; c < 3; ++c)
            cg_coord_write(file, base, zone, CGNS_ENUMV(RealSingle), (std::string("Coordinate") + "XYZ"[c]).c_str(),
                           coordinates[c].data(), &number);
        int solution = 0;
        cg_sol_write(file, base, zone, "Values", CGNS_ENUMV(Vertex), &solution);
        cg_field_write(file, base, zone, solution, CGNS_ENUMV(RealSingle), "Pressure", pressure.data(), &number);
        for (int strip = 0; strip < boundaries; ++strip) {
            // Strips alternate between the first and the last plane in i and move on by one row of
            // cells after each pair. With 11 points, strip 5 gives side 11 and row 3: j from 3 to
            // 4 over the full range of k, counted from 1 as CGNS does. Beyond 2 * cells strips,
            // the rows repeat.
            const int side = strip % 2 ? points : 1, row = strip / 2 % cells + 1;
            const cgsize_t range[6] = {side, row, 1, side, row + 1, points};
            // The number runs on across the blocks, so no two walls share a name.
            cg_boco_write(file, base, zone, ("Wall " + std::to_string(++boundary)).c_str(), CGNS_ENUMV(BCWall),
                          CGNS_ENUMV(PointRange), 2, range, &number);
        }
    }
    cg_close(file);
}

void load(User& user, const benchmark::State& state) {
    writeZones(user.file("wing.cgns"), static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    user.send("> load filename=" + user.file("wing.cgns") + "\n");
}

// As the dialog does it: with the questions for units and domains.
void openResults(benchmark::State& state) {
    User user;
    writeZones(user.file("wing.cgns"), static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    // Made after the file is written, so that the writing doesn't count as silence.
    const Pulse pulse(state);
    for (auto _ : state) {
        user.perform([&] { mainWindow().run("loadResults", user.file("wing.cgns")); });
        // Answers one question after another, within the measured time, until box() is empty and
        // no modal window is left.
        while (!user.box().isEmpty() || QApplication::activeModalWidget())
            user.press("OK");
    }
}

// Loads the case, adds and selects a plane, then times the steps alone. A step gets its turn,
// counted from 1, so that it can do something else than the one before.
template <class Step>
void measure(benchmark::State& state, const Step& step) {
    User user;
    load(user, state);
    user.send("PLANE: Cut\n  Option = YZ Plane\n  X = 0.52 [m]\nEND\n");
    user.select("Cut");
    const Pulse pulse(state);
    int turn = 0;
    for (auto _ : state)
        step(user, ++turn);
}

// As its check box in the outline does, which the user of tests would take long to find among thousands.
void tickPlane(benchmark::State& state) {
    measure(state, [](User& user, int turn) {
        user.perform([turn] { ViewUtilities::setObjectVisibility("/PLANE:Cut", turn % 2 == 1); });
    });
}
void movePlane(benchmark::State& state) {
    // Turns 1 to 5 put the plane at 0.01 to 0.05 m: a new place each time, and none of them the
    // 0.52 m of the start.
    measure(state,
            [](User& user, int turn) { user.send(QString("PLANE: Cut\n  X = %1 [m]\nEND\n").arg(0.01 * turn)); });
}
void editPlane(benchmark::State& state) {
    measure(state, [](User& user, int) { user.perform([] { mainWindow().editObject("/PLANE:Cut"); }); });
}

void refreshReport(User& user) {
    user.perform([] { mainWindow().run("refreshReport"); });
}

// Of sheets with some 300,000 triangles, of which each figure has a copy.
void showFigures(benchmark::State& state) {
    User user;
    writeZones(user.file("wing.cgns"), 1, 0);
    // The sine is zero where x is a multiple of pi / 100, which gives 31 sheets inside the cube,
    // about three cells apart.
    QString text = "> load filename=" + user.file("wing.cgns") +
                   "\nUSER SCALAR VARIABLE: Waves\n  Expression = sin(X * 100 [m^-1])\nEND\n"
                   "ISOSURFACE: Sheets\n  Variable = Waves\n  Value = 0\nEND\n> show Sheets\n";
    for (int figure = 1; figure <= state.range(0); ++figure)
        text += QString("> setViewportView view=/VIEW:Figure %1, viewport=1, copy=true\n").arg(figure);
    // The loop has put one figure after another into viewport 1; this gives it back its View 1.
    user.send(text + "VIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n");
    const Pulse pulse(state);
    for (auto _ : state)
        refreshReport(user);
}

void showTable(benchmark::State& state) {
    User user("duct");
    ParamMap cells;
    for (int row = 1; row <= state.range(0); ++row)
        for (const char column : {'A', 'B', 'C', 'D', 'E', 'F'})
            cells[column + QString::number(row)] = QString("\"%1\"").arg(1.37 * row);
    user.send(EngineInterface::makeZAQ({{"/TABLE:A/TABLE CELLS", cells}}));
    const Pulse pulse(state);
    for (auto _ : state) {
        refreshReport(user);
        // More characters than rows is taken as the sign that the table has arrived.
        const auto isThere = [&] {
            return user.visible<QTextBrowser>().at(0)->document()->characterCount() > state.range(0);
        };
        user.waitUntil(isThere, "the table");
    }
}

void forCases(benchmark::internal::Benchmark* waits) {
    // Zones along each direction and boundaries per block: the last pair makes 1000 blocks with
    // 10,000 walls.
    for (const auto& [zones, boundaries] : {std::pair{1, 2}, {10, 0}, {13, 0}, {10, 10}})
        waits->Args({zones, boundaries});
    waits->Iterations(5)->UseRealTime()->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK(showFigures)->Arg(40)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(showTable)->Arg(5000)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
// The one pass has to be set after Apply, as it replaces the five that forCases sets.
BENCHMARK(openResults)->Apply(forCases)->Iterations(1);
BENCHMARK(tickPlane)->Apply(forCases);
BENCHMARK(movePlane)->Apply(forCases);
BENCHMARK(editPlane)->Apply(forCases);
