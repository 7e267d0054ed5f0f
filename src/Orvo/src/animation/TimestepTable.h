#pragma once

#include "yol/GuiProxy/ParamMap.h"

#include <optional>
#include <vector>

struct Timestep {
    enum Type { partial, full, steady };
    bool operator==(const Timestep&) const = default;

    int step = 0, solverStep = -1;
    double time = 0, crankAngle = 0; // in the units of the table
    Type type = full;
    bool isAdded = false, isFinal = false;
    QString configuration = {};
    std::optional<double> phase = {};
};

// The timesteps of one case as the engine has them, in the units that the user prefers.
struct TimestepTable {
    static constexpr int finalState = -1, none = -999;

    static TimestepTable read(const QString& caseName); // without rows for a case that is not loaded
    bool operator==(const TimestepTable&) const = default;

    int indexOf(int step) const; // -1 when there is none
    int currentIndex() const { return indexOf(current); }
    int indexNearest(double Timestep::*measure, double value) const; // of two the later one
    bool variesIn(double Timestep::*measure) const;
    double fromFileTime(double time) const { return time * fileTimeScale; }
    // With as many digits as it takes to tell the timesteps apart.
    QString write(double Timestep::*measure, int row) const;

    QString caseName;
    std::vector<Timestep> rows;
    int current = none;
    bool hasConfigurations = false, hasCrankAngles = false, hasBladeRows = false;
    QString timeUnits, angleUnits;
    double fileTimeScale = 1;
};

// The text that shows a timestep of one case.
QString makeTimestepZAQ(const QString& caseName, int step);
// The same with the reader's settings for several cases: unless they say "Off", the other cases follow.
QString makeTimestepZAQ(const QString& caseName, int step, ParamMap synchronisation);
