/*
 * Tells in which units an array stands and whether its numbers are normalised, by the nodes that
 * it lies in. The functions go through the same list of places, and an inner answer hides the
 * outer ones. Units stay empty, and a conversion stays the default one, where nothing usable is
 * told.
 */
#include "yol/DataInterfaceCGNS/CgnsUnits.h"

#include <map>

namespace yol {

namespace {

std::string classOf(const CgnsFile& file, const CgnsPlaces& places) {
    // "Null" counts as not told, so the search goes on outwards.
    for (const CgnsNode* place : places)
        if (const std::string kind = file.text(place ? place->labelled("DataClass_t") : nullptr);
            !kind.empty() && kind != "Null")
            return kind;
    return "";
}

} // namespace

CgnsUnits readCgnsUnits(const CgnsFile& file, const CgnsPlaces& places) {
    static const std::map<std::string, std::string> symbols = {
        {"Kilogram", "kg"},   {"Gram", "g"},        {"Slug", "slug"}, {"PoundMass", "lb"}, {"Meter", "m"},
        {"Centimeter", "cm"}, {"Millimeter", "mm"}, {"Foot", "ft"},   {"Inch", "in"},      {"Second", "s"},
        {"Kelvin", "K"},      {"Celsius", "C"},     {"Celcius", "C"}, {"Rankine", "R"},    {"Fahrenheit", "F"},
        {"Degree", "degree"}, {"Radian", "radian"}};
    CgnsUnits units(5);
    for (const CgnsNode* place : places) {
        const std::vector<std::string> names = file.names(place ? place->labelled("DimensionalUnits_t") : nullptr);
        // Each quantity is settled by itself: an array may tell the length and its base the mass.
        // A name that the table lacks leaves the place free for an outer node.
        for (size_t q = 0; q < std::min(names.size(), units.size()); ++q)
            if (units[q].empty() && symbols.contains(names[q]))
                units[q] = symbols.at(names[q]);
    }
    return units;
}

bool isDimensionless(const CgnsFile& file, const CgnsPlaces& places) {
    const std::string kind = classOf(file, places);
    // NormalizedByDimensional counts as dimensionless only while the array itself has no
    // conversion.
    return !kind.empty() && kind != "Dimensional" && kind != "UserDefined" &&
           (kind != "NormalizedByDimensional" || !places[0] || !places[0]->labelled("DataConversion_t"));
}

FileUnits::Conversion readNormalisation(const CgnsFile& file, const CgnsPlaces& places) {
    const std::vector<double> factors = file.read<double>(places[0]->labelled("DataConversion_t"));
    if (factors.size() != 2)
        return {};
    const std::string kind = classOf(file, places);
    return kind.empty() || kind == "NormalizedByDimensional" ? FileUnits::Conversion{factors[0], factors[1]}
                                                             : FileUnits::Conversion();
}

} // namespace yol
