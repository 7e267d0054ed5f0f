#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include <memory>

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Variable;

// What an observer at rest sees of a flow that the solver describes in the frame of a turning or moving domain. Made
// for results that don't hold it: "Velocity in Stn Frame", "Total Pressure in Stn Frame" and their kin, also of phases.
struct StationaryFrame {
    struct Description {
        trovdi::DIVariableInfo info;
        std::string velocity; // that it is made from, with others
        std::vector<std::string> others;
    };
    // What these results lack but allow; nothing when no domain turns or moves.
    static std::vector<Description> describeVariables(const TROVDIImp& results);
    // Null for other names, and where the domain lacks what the variable is made of.
    static std::unique_ptr<Variable> makeVariable(const std::string& name, const std::string& domain);
    // The velocity in the other frame where the results tell that alone, so that this one can be made of it; else "".
    static std::string findOtherVelocity(const std::string& name, const std::string& domain);
    // Turns values of that into those of the velocity called `name`.
    static void takeFromOther(const std::string& name, const std::string& domain, const Triplet* places,
                              std::span<float> xyz);

    // Where domains touch, a velocity that each sees from its own frame goes on as seen from outside:
    // this one is the same for both. "" for all else.
    static std::string findVelocityAtRest(const std::string& name);

    // Whether a variable is such a velocity at rest, told by the file or made.
    static bool isVelocityAtRest(const std::string& name);

    // Values that are told as each domain's own frame sees them, and what is made of such. Where domains touch that
    // move differently, they differ without a jump in the flow.
    static bool isSeenFromDomain(const std::string& variable, const std::string& domain);
    // For each domain the position of the first one whose frame moves like its own.
    static std::vector<size_t> findFrames(const std::vector<const DomainGeometry*>& domains, const TROVDIImp& results);
};

} // namespace yol
