#pragma once

#include <string>

namespace yol {

class GeometricZAQObject;
class Geometry;

// An object keeps its geometry by domains. What lies across those of a case, as sampled surfaces do, belongs to none:
// it is kept under "", or where the object has such a part in each of several cases, under a name that holds any domain
// of the case. Whoever asks for the case of that name, or whether the domain is shown, gets the right answer.
std::string nameAcrossDomains(const std::string& anyDomain);
bool isAcrossDomains(const std::string& name);

// What the geometry itself says of its domain: "" across several.
std::string getOnlyDomain(const std::string& name);

// The part of an object that lies where another geometry does: in its domain, or across those of its case.
Geometry* findPartBeside(const GeometricZAQObject& object, const Geometry& other);

} // namespace yol
