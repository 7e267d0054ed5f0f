#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/DataInterfaceTROV/ResultsFile.h"

#include <array>
#include <map>
#include <optional>

namespace yol {

// The variables of a case, by the names that users know.
class VariableCatalogue {
  public:
    struct Entry {
        std::string solverName;
        int components = 1;
        int locations = 1;        // bits: 1 vertex, 4 face, 8 element
        bool isRebuilt = false;   // from Fourier coefficients: the file has no values
        bool isFaceTotal = false; // its values on boundary faces stand for whole faces, not for a unit of their area
        UnitDimensions dimensions;
        std::array<float, 24> ranges;       // in file units, the numbers of DIVarRanges in their order
        std::optional<std::set<int>> zones; // that have the variable, from 1; not said: those with a field

        std::string field() const { return "V/" + solverName; }
    };

    // Takes the variables of a file, anew when it was taken before; those that others have too get wider ranges.
    // `where` is that of the catalogue.
    void add(const ResultsFile&, const std::string& where = ResultsFile::everywhere);
    void remove(const std::string& path); // what no other file tells goes with it

    // The records in base units. Made again when units change: the same records stay where they are.
    const std::map<std::string, trovdi::DIVariableInfo>& infos() const { return infos_; }
    void updateUnits(const FileUnits&);

    const Entry* find(const std::string& userName) const; // null for an unknown name
    // After its values were replaced: the ranges that its fields in the file tell now. Returned in file units.
    std::array<float, 24> refreshRanges(const ResultsFile&, const std::string& userName);

  private:
    struct Listing {
        std::string path;
        std::map<std::string, Entry> entries;
    };
    void take(const Listing&);
    void joinAll();

    std::vector<Listing> files_;
    std::map<std::string, Entry> entries_; // of all files
    std::map<std::string, trovdi::DIVariableInfo> infos_;
};

// Range numbers of a field, from the attributes that its writer left, in file units.
std::array<float, 24> unknownRanges();
void widenBy(std::array<float, 24>& ranges, const trovfile::Header& field, int locationBit);
trovdi::DIVarRanges toRecord(const std::array<float, 24>& ranges, const FileUnits::Conversion&, int components);

} // namespace yol
