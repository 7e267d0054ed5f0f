#pragma once

#include "io/samples/Model.h"

#include <functional>

namespace resultswriter {

// Flows through the cells that a solver builds around the vertices, for gas of one density and velocity everywhere.
struct UniformFlow {
    double density;
    Position velocity;
};

// Through the face between the two cells at each edge, positive from the lower to the higher vertex; edges in the order
// of their lower, then higher vertex.
std::vector<float> edgeMassFlows(const Zone& zone, const UniformFlow& flow);

// Into the domain, four values for each face of a surface, one at each corner; a triangle's last value is 0.
std::vector<float> boundaryMassFlows(const Zone& zone, const Surface& surface, const UniformFlow& flow);
// The same for momentum, with three components each: what the flow carries and how hard the boundary pushes.
std::vector<float> boundaryMomentumFlows(const Zone& zone, const Surface& surface, const UniformFlow& flow,
                                         const std::function<double(const Position&)>& pressure);

class ResultsWriter;

// Through the edges (but for large zones, where sorting them takes too much memory) and all surfaces of a zone.
// ending: of a phase ("/P1") or of a part of a Fourier series ("/C1").
void writeMassFlows(ResultsWriter& results, size_t zone, int32_t step, const UniformFlow& flow,
                    const std::string& ending = "");
// Heat that flows everywhere in one direction, as power for each area.
void writeHeatFlows(ResultsWriter& results, size_t zone, int32_t step, const Position& flux);
void writeMomentumFlows(ResultsWriter& results, size_t zone, int32_t step, const UniformFlow& flow,
                        const std::function<double(const Position&)>& pressure, const std::string& ending = "");

} // namespace resultswriter
