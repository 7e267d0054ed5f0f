#pragma once

namespace yol {

class DomainGeometricZAQObject;

// Gives a domain the copies that its instancing parameters ask for; none when these make no sense, which throws.
void updateCopies(DomainGeometricZAQObject& domain);
// After domains have got other copies: the ranges of coordinates and vectors, and what follows from them.
void updateRangesOfCopies();

} // namespace yol
