#pragma once

#include <cstddef>
#include <span>
#include <string>

namespace yol {

class DomainGeometry;
class TripletYOLVector;

// Runs that blow up leave infinite values and some that are no number, which everything here leaves out. What remains
// looks sound, so the user is told once in each command how many there are.
namespace NoNumbers {

std::size_t count(std::span<const float> values, std::size_t components); // of points where any component is none
// Vertices of elements. The second: at other places than the mesh has now.
std::size_t countPlaces(const DomainGeometry& mesh);
std::size_t countPlaces(const DomainGeometry& mesh, const TripletYOLVector& vertices);

// `points`: "vertices", "elements" or "faces".
void warnOfValues(const std::string& variable, const std::string& domain, std::size_t missing, std::size_t all,
                  const char* points);
void warnOfPlaces(const std::string& where, std::size_t missing, std::size_t all);

} // namespace NoNumbers

} // namespace yol
