#pragma once

#include "Corvane/src/turbo/TurboCut.h"

namespace yol {

class Variable;

// "Pressure ACA on Line 1": a variable, averaged round the axis at each point of a turbo surface or line.
struct AverageName {
    std::string variable;
    std::string mode; // "Length", "Area" or "Mass"
    std::string object;

    static std::optional<AverageName> parse(const std::string& name);
    std::string toString() const; // the variable itself for any other mode, and when it is an average on the object
};

// A cut all round the machine, in bands of span, which gives some points of a surface or line their averages.
struct AveragingStation {
    enum class Points {
        inBands,           // one in each band
        onLevels,          // one on each level, with the mean of the bands beside it
        onLevelsFromBelow, // the same, but a band without faces doesn't take away the value of the one below it
    };

    TurboCut cut;
    std::vector<float> levels; // ascending spans; none: the whole cut is one band
    Points points = Points::inBands;
    size_t firstVertex = 0;
};

// What the bands of a cut through a domain and its copies hold: their areas, or the mass that flows through each.
std::vector<double> measureBands(const TurboCut& cut, const std::vector<float>& levels, const std::string& domain,
                                 bool isMassFlow);

// Vectors are averaged by their axial, radial and circumferential parts. Where nothing is to be averaged the result is
// undefined. Null when the domain lacks the variable.
std::unique_ptr<Variable> averageByStations(const AverageName& name, const std::vector<AveragingStation>& stations,
                                            const Geometry& points);

// Circles round the axis through the vertices of a geometry, along which variables are averaged by length.
class CircumferentialLines {
  public:
    // Each has about `count` samples, in the middles of equal parts of the arcs that lie in these domains and copies.
    // Where it passes many blades there are more: each passage has some.
    CircumferentialLines(const Geometry& points, const std::vector<std::string>& domains, int count);
    ~CircumferentialLines();

    std::unique_ptr<Variable> average(const std::string& variable, const Geometry& points);

  private:
    GeometryAutoPtr samples_;
    std::vector<size_t> firsts_; // sample of each circle, and their number
    std::vector<float> lengths_; // of the arc that a sample stands for, in radian
};

} // namespace yol
