#pragma once

#include <string>
#include <vector>

namespace yol {

class Geometry;

// Rows of a machine cover different angles. In their joint, what lies beyond the end of the one is beside its next
// passage, which has no mesh. If that row's frame comes first (DomainFrame), an object sees from there what depends on
// the frame, as it does in all of the joint. Flows and other values stay those of the mesh that is there.
void lookIntoNextPassages(Geometry& part, const std::vector<std::string>& domains);

// The engine knows which variables that are.
void setFrameDependence(bool (*dependsOnFrame)(const std::string& variable));

} // namespace yol
