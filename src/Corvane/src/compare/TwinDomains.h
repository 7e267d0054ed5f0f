#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <string>

namespace yol {

class Geometry;
class Interpolant;
class TripletYOLVector;
class Variable;

// Which domains of the other compared case have values for a domain of this one.

// Those of "Case:1" or "Case:2" that are there at the shown time.
Names getAvailableDomains(const std::string& alias);
// The meshes of the other case from which a domain takes values, copies among them: passages may have been meshed or
// turned to other angles there.
struct Sources {
    std::string twin; // of the same name, or the only one; "" when there is none
    Names others;
};
Sources getSourceDomains(const std::string& domain);
bool isTurning(const std::string& domain);
// As what a domain is compared. Results may leave in doubt whether one is metal or a fluid that rests. Then that of the
// same name in the other case tells it. Where that is in doubt, too, the domain rests: it stays apart from what flows,
// but for the rim of their joint. Without one it counts as a solid.
enum class ComparedKind { flows, rests, solid };
ComparedKind findComparedKind(const std::string& domain);
// A part has no difference to the air that the other design has in its place: that would tell how hot the part is, not
// how much hotter than there.
bool areOfOneKind(const std::string& domain, const std::string& other);
bool areBothFluids(const std::string& domain, const std::string& other); // which may rest
// The twin of a domain: the one of the same name, unless another one has taken its place there. "" for none.
std::string findTwinDomain(const std::string& domain, const Geometry& mesh, const std::string& ofSameName,
                           const Names& others);
// Leaves out those that have no values for what lies beside the twin: a stator that touches the rim of a rotor tells
// nothing of the rotor, unless their joint lies elsewhere than in this case. `own`: all domains of that.
Names findThoseThatGoOn(const std::string& domain, const std::string& twin, const Names& others, const Names& own);
void addMissing(const Names& more, Names& domains);
// Those whose frames move as that of the first does.
Names findThoseInOneFrame(const Names& domains);
// Each rotor sees a velocity from its own frame. These are for points that take values from beside their twins: there
// a velocity becomes that seen from the twin, and what else the frame changes is undefined.
struct Twins {
    Names domains;                       // "" for none
    const Interpolant* toThem = nullptr; // its domains stand in the order of the twins; null: there is but one
};
void seeFromTwins(const Twins& twins, const Interpolant& way, const TripletYOLVector& points, Variable& values);
// The same for all that a variable of a place is made of.
void seeFromTwins(const Twins& twins, Geometry& place, const std::string& variable);

} // namespace yol
