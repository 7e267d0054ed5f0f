#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <memory>
#include <optional>
#include <unordered_map>

namespace yol {

// What is known of a parameter apart from its value.
struct ParameterFacets {
    enum class Internal {
        no,   // written to state files, read with the plain getters
        yes,  // computed by the engine, read with the internal getters, never stored
        both, // an ordinary parameter that the internal getters return too
    };

    std::string name;
    std::string description;     // what it means, for the reference; empty: plain from its name
    std::string type = "String"; // "String", "Logical", "Integer", "Real", each also with " List"
    std::string category;        // "Position", "Direction", "Quaternion", "RGBColour", "Timestep": steers interpolation
    std::string defaultValue;
    std::string quantity; // quantity type of a number ("Length"), or its units in brackets ("[degree]")
    Names allowedValues;  // empty: any
    std::string event;    // pending when the parameter changes
    std::string refersTo; // category or type of the objects that the value names: a dependency; or "expression".
                          // A switch that is on means all objects of the type
    std::string refersToEvent = "geometry"; // event of the named object that this one follows
    Internal internal = Internal::no;

    // Of a count: reading a number outside it is an error, and editors offer no other.
    struct Range {
        int min, max;
    };
    std::optional<Range> range;

    bool isNumeric() const { return type.starts_with("Real") || type.starts_with("Integer"); }
    bool isList() const { return type.ends_with(" List"); }
};

// An object type of the command language: PLANE, VIEW, DATA READER …
struct TypeDefinition {
    std::string name;
    std::string className;    // the prototype that the object factory copies
    std::string calcFunction; // module that computes the object; empty: the class does it itself
    Names categories;         // sorted
    Names events;             // in the order in which they run
    std::vector<std::shared_ptr<const ParameterFacets>> parameters;
    std::string parentEvent; // of the object around it: pending after this one has run; empty: none
    bool isOpen = false;     // takes any parameter (expressions, table cells)
    int outputPriority = 0;

    bool isA(const std::string& category) const;
    int indexOf(const std::string& parameter) const; // into parameters, -1 when not declared
    int eventIndex(const std::string& event) const;  // into events, -1 when the type has no such event

    std::unordered_map<std::string, int> parameterIndex;
};

// All object types, read from data files at start-up.
//
//     RULES:
//       OBJECT: PLANE
//         Class = PlaneZAQObject
//         Calc Function = PlaneCalcFunc
//         Categories = geometry, surface, plane, deletable
//         Events = top, geometry, colour, symbol, render
//         Parameters = Option, X, Y, Z, @Faces
//       END
//       GROUP: Faces
//         Parameters = Draw Faces, Transparency
//       END
//       PARAMETER: Draw Faces
//         Parameter Type = Logical
//         Default Value = On
//         Event = render
//       END
//       PARAMETER: Line Samples
//         Description = Points along the line.
//         Parameter Type = Integer
//         Range = 2, 1000000
//       END
//     END
//
// A PARAMETER inside an OBJECT holds what differs there from the common definition. "Same As = PLANE" starts from
// another type, "Not In Categories" takes some of its categories away, and "Parameters = *" makes a type that takes any
// parameter. "Parent Event = top" says that the object around this one is computed again after it: a text for its
// items. Without "Events" a type has the event "top" alone. A parameter whose event the type does not have triggers
// nothing. Files may define things in any order.
class TypeDefinitions {
  public:
    static TypeDefinitions& instance();

    struct Source {
        std::string name; // of the file, for messages
        std::string text;
    };
    // Adds the definitions of all sources, or none: yol::zaq::invalid with file and line for a bad one. A type or
    // parameter that exists is replaced; objects made before keep theirs.
    void load(const std::vector<Source>& sources);
    void clear();

    std::shared_ptr<const TypeDefinition> find(const std::string& type) const;           // null when unknown
    std::shared_ptr<const ParameterFacets> findParameter(const std::string& name) const; // common definition, or null
    Names getTypes() const;                                                              // sorted
    Names getTypesByCategory(const std::string& category) const;                         // sorted

  private:
    friend class TypeDefinitionReader;

    // A definition as it stands in its file.
    struct Block {
        std::string source;
        int line = 0;
        ParamMap settings;
        std::map<std::string, Block> parameters;
    };
    struct Tables {
        std::map<std::string, Block> objects, groups, parameters; // as read
        std::map<std::string, std::shared_ptr<const TypeDefinition>> types;
        std::map<std::string, std::shared_ptr<const ParameterFacets>> facets;
    };
    Tables tables_;
};

} // namespace yol
