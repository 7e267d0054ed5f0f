#pragma once

#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/Utilities/FieldValues.h"

#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

namespace trovdi {

// The key of a variable's values in a domain. The type takes no part in the order.
struct DIVarKey {
    enum class VarType { ordinary = 0, turboGenerator = 1, clone = 2 };

    std::string name;
    std::string domain;
    VarType type = VarType::ordinary;

    bool operator<(const DIVarKey& o) const { return name != o.name ? name < o.name : domain < o.domain; }
    bool operator==(const DIVarKey& o) const { return name == o.name && domain == o.domain; }
};

// Smallest and largest values of a variable. A vector's range is that of its length; components are x, y, z.
// Numbers behind a flag that is off are `undefined`.
struct DIVarRanges {
    bool isValid = true;
    float min = undefined, max = undefined;
    bool hasHybrid = false;
    float hybridMin = undefined, hybridMax = undefined;
    bool hasElementFace = false;
    float elementFaceMin = undefined, elementFaceMax = undefined;
    bool hasComponentMin = false;
    float componentMin[3] = {undefined, undefined, undefined};
    bool hasComponentMax = false;
    float componentMax[3] = {undefined, undefined, undefined};
    float hybridComponentMin[3] = {undefined, undefined, undefined};
    float hybridComponentMax[3] = {undefined, undefined, undefined};
    float elementFaceComponentMin[3] = {undefined, undefined, undefined};
    float elementFaceComponentMax[3] = {undefined, undefined, undefined};

    // Those of a list of values; of lengths for vectors.
    static DIVarRanges of(std::span<const float> values, int components);
    void merge(const DIVarRanges&); // widens every range to hold the other's too
};

// A variable of the results, known without reading any of its values.
struct DIVariableInfo {
    std::string name;       // as the user knows it
    std::string solverName; // as the file knows it
    std::string group = "Solution";
    DIVarRanges ranges;
    std::string units; // base units
    int type = 1;      // components: 1 scalar, 3 vector
    std::string userLevel = "1";
    std::string quantityType;
    bool hybrid = false;
    bool boundaryOnly = false;
    bool fourier = false; // rebuilt from Fourier coefficients: has no values of its own
    std::set<std::string> fourierCoefficients;
    float dimensions[10] = {}; // exponents: mass, length, time, temperature, angle, amount, light, current, solid
                               // angle, currency
    int locationKind = 0;      // 0 vertex, 2 face, 3 element, 5 element and face
    std::string description;
};

// Values of one variable in one domain; vectors as x y z after each other.
struct DIFieldData {
    yol::FieldValues values;
    int components = 1;
    bool undefined = false; // the domain has no such values: `values` then holds a single undefined one
};

// Values of one variable on the elements or faces of a domain, by the names of their sets.
struct DISetValues {
    std::map<std::string, yol::FieldValues> sets;
    int components = 1;
};

// The values that the solver sets on boundary vertices, in place of the conservative ones.
struct DIHybridData {
    yol::FieldValues values;
    int components = 1;
    std::vector<int> vertices; // from 0
    bool nothing = false;      // the variable has no hybrid values
};

} // namespace trovdi
