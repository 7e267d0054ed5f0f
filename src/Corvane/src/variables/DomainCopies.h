#pragma once

namespace yol {

class DomainGeometricZAQObject;

// Gives a domain the copies that its instancing parameters ask for; none when these make no sense, which throws.
void updateCopies(DomainGeometricZAQObject& domain);

} // namespace yol
