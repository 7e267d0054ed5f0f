#pragma once

#include "Corvane/src/store/MeshNumbering.h"
#include "yol/Geometry/Variable.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

#include <functional>

namespace yol {

class ZAQObject;

// The values of variables as they were when the user froze them. The variable that is the copy keeps only the key of
// its values, so whatever brings it back finds the same ones: undo, a duplicate, another timestep, other results of the
// same mesh. A saved state holds them in full.
class FrozenCopies {
  public:
    struct Part {
        std::shared_ptr<const Variable> values;
        MeshNumbering numbering; // of the mesh that they were taken on
        std::string results{};   // numbers of their file; empty: not known, as of what older states hold
    };
    using Values = std::map<std::string, Part>; // by the path of the domain

    static std::string add(const std::string& source, Values values); // gives the key
    static void copyVertices(const Variable& from, Variable& to);
    static bool isCopyOf(const std::string& key, const std::string& source);
    static bool isDue(const ZAQObject& variable);       // to be a copy of what is there when it is calculated next
    static bool isEmpty(const std::string& key);        // no value in any domain
    static bool isOnBoundaries(const std::string& key); // some have values of their own
    // They share the memory of the copy; null when it has none there.
    static std::unique_ptr<Variable> get(const std::string& key, const std::string& domain);
    static MeshNumbering getNumbering(const std::string& key, const std::string& domain);
    // Whether they come from another file than the one whose results the domain shows. One that has moved, or that its
    // solver has written on, is the same.
    static bool isOfOtherResults(const std::string& key, const std::string& domain);
    static std::string numberResults(const std::string& domain); // of the file
    static bool hasOwnInCopies(const std::string& key);          // for moved copies of domains
    // What the variable says of these values, such as their units: it may be something else for a while. Empty for
    // those that come from a state.
    static ParamMap& getDescription(const std::string& key);

    // As text, for states; empty when no variable is this copy at the moment. What is read has the key that it had; no
    // key for anything but such a text.
    static std::string write(const std::string& key);
    static std::string read(const std::string& text);

    // The beginning of paths. Where a copy has values for both, both keep theirs.
    static void rename(const std::string& before, const std::string& after);
    // Those that no variable has any more, when the command that runs can't be undone: nothing brings one back.
    static void forgetDeleted();
    static std::function<void()> remember(); // gives a function that makes all copies again what they are now
};

} // namespace yol
