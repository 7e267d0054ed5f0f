#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/Utilities/FileStamp.h"
#include "yol/Utilities/XMLElement.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

namespace yol {

// The particle tracks that another solver, Drelin, writes as XML. Its points lie in sections; the n-th value of every
// variable belongs to the n-th point of the file. Values are read when they are asked for, and kept.
//
// Names that the file doesn't have, and values that are no numbers, throw data::error.
class DrelinTrackFile {
  public:
    explicit DrelinTrackFile(std::string path); // reads the list of variables
    // The track files that objects use, each read once, and anew when it has changed.
    static std::shared_ptr<DrelinTrackFile> open(const std::string& path);

    const std::vector<std::string>& getVariableNames() const { return names_; } // in the file's order
    std::string getVariableUnits(const std::string& variable) const;
    std::pair<float, float> getVariableRange(const std::string& variable); // UNDEFINED when the file tells none

    struct Injection {
        std::string name;
        int number = 0;
        std::string material; // as the user reads it; may be empty
    };
    std::vector<Injection> getInjections() const;

    std::vector<float> readFloats(const std::string& variable);
    std::vector<int64_t> readIntegers(const std::string& variable);
    void fetch(const std::vector<std::string>& variables); // so that several need only one pass over the file

    // The bits of identifiers that count: the low 32, unless TROVPOST_READ_64BIT_DRELIN_PARTICLE_IDS is on.
    static uint64_t getIdentifierBits();
    // The points of each particle, by those bits, for some injections. Valid as long as the file.
    using Tracks = std::map<uint64_t, std::vector<int>>;
    const Tracks& getTracks(const std::set<int>& injections);

  private:
    const XMLElement& findItem(const std::string& variable) const;
    void retrieve(bool isMissing);
    template <class T>
    std::vector<T> read(const std::string& variable);

    std::string path_;
    FileStamp stamp_;
    std::unique_ptr<XMLElement> root_;
    std::vector<std::string> names_;
    std::map<std::string, std::string> items_; // the item number of each variable, as the file writes it
    std::map<std::set<int>, Tracks> tracks_;
};

} // namespace yol
