/*
 * Merges the variable lists of several result files into one catalogue by user name.
 * ListedVariables reads and checks the list of one file; add() keeps the result as a Listing per
 * file and merges it into entries_, which can therefore be rebuilt from files_ whenever a listing
 * is replaced, removed or given new ranges. infos_ holds the records for the outside, with a name
 * in it only as long as entries_ has it too. Ranges stay in file units in the entries;
 * updateUnits() has to run after changes to bring units and ranges in infos_ up to date.
 */
#include "yol/DataInterfaceTROV/VariableCatalogue.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/NameParseUtilities.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

using trovdi::undefined;

// Places of the numbers in a range list: smallest and largest values, then those of the components.
struct RangePlaces {
    // Each largest value follows right after its smallest, so it needs no place of its own. The
    // component places are the first of three in a row.
    int min, componentMin, componentMax;
};
// For vertices, 0 and 1 hold the range, 6 to 8 the smallest and 9 to 11 the largest values of the
// components. The three groups together fill all 24 places.
constexpr RangePlaces vertexPlaces = {0, 6, 9}, hybridPlaces = {2, 12, 15}, elementFacePlaces = {4, 18, 21};

// A run that diverged gives "inf" or "nan". With such a part the whole range is unknown, and stays so.
void widen(float& min, float& max, float newMin, float newMax) {
    // A NaN in min also marks a range given up earlier, since both ends are set to NaN together;
    // later finite values then can't revive it.
    if (!std::isfinite(min) || !std::isfinite(newMin) || !std::isfinite(newMax)) {
        min = max = NAN;
        return;
    }
    // An undefined new end leaves the old one as it is, and an undefined old end takes the new
    // value: 2 to 5 widened by 1 to undefined gives 1 to 5.
    if (newMin != undefined)
        min = min == undefined ? newMin : std::min(min, newMin);
    if (newMax != undefined)
        max = max == undefined ? newMax : std::max(max, newMax);
}

// Looks at the bits for faces (4) and elements (8) and ignores the others: 12 gives 5, 9 gives 3,
// 5 gives 2 and 1 gives 0.
int locationKind(int locations) {
    const bool hasFaces = locations & 4, hasElements = locations & 8;
    return hasFaces && hasElements ? 5 : hasElements ? 3 : hasFaces ? 2 : 0;
}

// Where the catalogue has no ranges, the fields tell theirs.
void addStoredRanges(const ResultsFile& file, const std::string& catalogue, VariableCatalogue::Entry& entry) {
    // The slash keeps a catalogue such as ZN1 from claiming the fields of ZN10.
    const std::string below = catalogue + "/";
    for (const trovfile::DataSet& field : file.file().sets(entry.field())) {
        const std::string& where = file.file().name(field.where);
        const bool belongs = catalogue == ResultsFile::everywhere ? where.starts_with("ZN")
                                                                  : where == catalogue || where.starts_with(below);
        // The place of a field selects its group of ranges: the ending /HX means hybrid values,
        // /ES or /FS element and face values, and the rest count as vertex values.
        if (belongs)
            widenBy(entry.ranges, file.file().header(field),
                    where.ends_with("/HX")                                                             ? 0
                    : where.find("/ES") != std::string::npos || where.find("/FS") != std::string::npos ? 4
                                                                                                       : 1);
    }
}

// The variables of a file, numbered from 0.
class ListedVariables {
  public:
    ListedVariables(const ResultsFile& file, const std::string& where)
        : userNames_(file.strings("R/VAR/USER", where)), solverNames_(file.strings("R/VAR/NAME", where)),
          groups_(file.strings("R/VAR/GROUP", where)), quantities_(file.strings("R/VAR/QUANTITY", where)),
          texts_(file.strings("R/VAR/TEXT", where)), attributes_(file.integers("R/VAR/ATTR", where)),
          zones_(file.integers("R/VAR/ZONES", where)), totals_(file.integers("R/VAR/TOTAL", where)),
          dimensions_(file.floats("R/VAR/DIMS", where)), ranges_(file.floats("R/VAR/RANGE", where)) {
        // The legal names become the keys of the catalogue, so names must be looked up in this
        // form.
        std::ranges::transform(userNames_, userNames_.begin(), NameParseUtilities::makeLegalName);
        const size_t count = size();
        // Each variable has 6 attributes, 10 dimensions and, if the file gives ranges at all, 24
        // range numbers: 5 variables need 30, 50 and either 0 or 120. The getters index these
        // lists without further tests. Groups, quantities, texts and totals may be shorter, which
        // is why their use is guarded there.
        if (userNames_.size() != count || attributes_.size() != count * 6 || dimensions_.size() != count * 10 ||
            (!ranges_.empty() && ranges_.size() != count * 24) || (count > 0 && zones_.size() % count != 0))
            throw trovdi::DIFailure(trovdi::errorCode::corrupt,
                                    file.path() + " is damaged: its list of variables is wrong.");
    }
    size_t size() const { return solverNames_.size(); }
    const std::string& getName(size_t i) const { return userNames_[i]; }
    bool haveRanges() const { return !ranges_.empty(); }

    VariableCatalogue::Entry getEntry(size_t i) const {
        VariableCatalogue::Entry entry;
        entry.solverName = solverNames_[i];
        entry.components = countComponents(i);
        entry.locations = getAttribute(i, locations);
        entry.isRebuilt = getAttribute(i, rebuilt) != 0;
        entry.dimensions = UnitDimensions(&dimensions_[i * 10]);
        entry.isFaceTotal = i < totals_.size() && totals_[i] != 0;
        entry.ranges = unknownRanges();
        // Face totals keep unknown ranges even if the file lists some, because those numbers are
        // not per unit area.
        if (haveRanges() && !entry.isFaceTotal)
            std::copy_n(&ranges_[i * 24], 24, entry.ranges.begin());
        // The list has one row of flags per variable: 6 numbers for 2 variables mean 3 zones, and
        // the second variable reads places 3 to 5. Without a list the zones stay unset, which
        // differs from an empty set.
        if (!zones_.empty()) {
            entry.zones.emplace();
            const size_t zoneCount = zones_.size() / size();
            for (size_t z = 0; z < zoneCount; ++z)
                if (zones_[i * zoneCount + z] != 0)
                    entry.zones->insert(int(z + 1));
        }
        return entry;
    }

    // Units, ranges and the names of Fourier coefficients are not set here; updateUnits() and
    // add() supply them.
    trovdi::DIVariableInfo getInfo(size_t i) const {
        trovdi::DIVariableInfo info;
        info.name = userNames_[i];
        info.solverName = solverNames_[i];
        info.type = countComponents(i);
        info.userLevel = std::to_string(std::clamp(getAttribute(i, userLevel), 1, 3));
        info.hybrid = getAttribute(i, hybrid) != 0;
        info.boundaryOnly = getAttribute(i, boundaryOnly) != 0;
        info.fourier = getAttribute(i, rebuilt) != 0;
        info.locationKind = locationKind(getAttribute(i, locations));
        std::copy_n(&dimensions_[i * 10], 10, info.dimensions);
        if (i < groups_.size() && !groups_[i].empty())
            info.group = groups_[i];
        if (i < quantities_.size())
            info.quantityType = quantities_[i];
        if (i < texts_.size())
            info.description = texts_[i];
        return info;
    }

  private:
    // The order is that of the six attributes in the file, as getAttribute() uses the value as an
    // offset.
    enum Attribute { components, locations, userLevel, hybrid, boundaryOnly, rebuilt };
    int getAttribute(size_t i, Attribute attribute) const { return attributes_[i * 6 + size_t(attribute)]; }
    // Any count other than 3 is treated as a scalar.
    int countComponents(size_t i) const { return getAttribute(i, components) == 3 ? 3 : 1; }

    std::vector<std::string> userNames_, solverNames_, groups_, quantities_, texts_;
    std::vector<int> attributes_, zones_, totals_;
    std::vector<float> dimensions_, ranges_;
};

// The same variable in another file.
void join(const VariableCatalogue::Entry& other, VariableCatalogue::Entry& entry) {
    entry.locations |= other.locations;
    for (const RangePlaces& at : {vertexPlaces, hybridPlaces, elementFacePlaces}) {
        widen(entry.ranges[at.min], entry.ranges[at.min + 1], other.ranges[at.min], other.ranges[at.min + 1]);
        for (int c = 0; c < 3; ++c)
            widen(entry.ranges[at.componentMin + c], entry.ranges[at.componentMax + c],
                  other.ranges[at.componentMin + c], other.ranges[at.componentMax + c]);
    }
    // The zones are known only if both files tell them. Once one doesn't, a partial set would
    // wrongly exclude zones, so it is dropped.
    if (entry.zones && other.zones)
        entry.zones->insert(other.zones->begin(), other.zones->end());
    else
        entry.zones.reset();
}

} // namespace

std::array<float, 24> unknownRanges() {
    std::array<float, 24> ranges;
    ranges.fill(undefined);
    return ranges;
}

// Bit 0 stands for hybrid values, 1 for vertices, and anything else for elements and faces. A pair
// of attributes with either end missing changes nothing.
void widenBy(std::array<float, 24>& ranges, const trovfile::Header& field, int locationBit) {
    const RangePlaces places = locationBit == 0 ? hybridPlaces : locationBit == 1 ? vertexPlaces : elementFacePlaces;
    const std::vector<float> min = readNumbers(field.attribute("MIN")), max = readNumbers(field.attribute("MAX"));
    if (!min.empty() && !max.empty())
        widen(ranges[places.min], ranges[places.min + 1], min[0], max[0]);
    const std::vector<float> componentMin = readNumbers(field.attribute("COMPMIN")),
                             componentMax = readNumbers(field.attribute("COMPMAX"));
    for (size_t c = 0; c < 3 && c < componentMin.size() && c < componentMax.size(); ++c)
        widen(ranges[places.componentMin + c], ranges[places.componentMax + c], componentMin[c], componentMax[c]);
}

trovdi::DIVarRanges toRecord(const std::array<float, 24>& numbers, const FileUnits::Conversion& conversion,
                             int components) {
    // Converts one pair and tells whether it is known. Here the NaN of a diverged run turns into
    // undefined, so that it doesn't reach the record.
    const auto set = [&](float& min, float& max, int low, int high) {
        min = conversion(numbers[low]);
        max = conversion(numbers[high]);
        if (!std::isfinite(min) || !std::isfinite(max))
            min = max = undefined;
        return min != undefined;
    };
    trovdi::DIVarRanges ranges;
    ranges.isValid = set(ranges.min, ranges.max, 0, 1);
    ranges.hasHybrid = set(ranges.hybridMin, ranges.hybridMax, 2, 3);
    ranges.hasElementFace = set(ranges.elementFaceMin, ranges.elementFaceMax, 4, 5);
    if (components == 3) {
        for (int c = 0; c < 3; ++c) {
            set(ranges.componentMin[c], ranges.componentMax[c], 6 + c, 9 + c);
            set(ranges.hybridComponentMin[c], ranges.hybridComponentMax[c], 12 + c, 15 + c);
            set(ranges.elementFaceComponentMin[c], ranges.elementFaceComponentMax[c], 18 + c, 21 + c);
        }
        // The first vertex component answers for all three; hybrid and face components have no say
        // in these flags.
        ranges.hasComponentMin = ranges.componentMin[0] != undefined;
        ranges.hasComponentMax = ranges.componentMax[0] != undefined;
    }
    return ranges;
}

void VariableCatalogue::add(const ResultsFile& file, const std::string& where) {
    const ListedVariables listed(file, where);
    Listing listing{file.path(), {}};
    for (size_t i = 0; i < listed.size(); ++i) {
        Entry entry = listed.getEntry(i);
        if (!listed.haveRanges() && !entry.isFaceTotal) // the file can't tell the ranges per unit area
            addStoredRanges(file, where, entry);
        // The first of several variables with the same legal name wins within a file. Likewise a
        // description already in infos_ stays when another file lists the name.
        listing.entries.try_emplace(listed.getName(i), std::move(entry));
        infos_.try_emplace(listed.getName(i), listed.getInfo(i));
    }
    // Merged ranges can grow but not shrink, so replacing the listing of a known file needs a full
    // rebuild. A new file can simply be merged on top.
    if (const auto known = std::ranges::find(files_, listing.path, &Listing::path); known != files_.end()) {
        *known = std::move(listing);
        joinAll();
    } else
        take(files_.emplace_back(std::move(listing)));
    // The map is sorted, so all names with this prefix lie next to each other, and the walk from
    // lower_bound can stop at the first that differs.
    for (auto& [name, info] : infos_)
        if (info.fourier)
            for (auto part = infos_.lower_bound(name + ".Fourier Coefficient ");
                 part != infos_.end() && part->first.starts_with(name + ".Fourier Coefficient "); ++part)
                info.fourierCoefficients.insert(part->first);
}

void VariableCatalogue::take(const Listing& listing) {
    for (const auto& [name, entry] : listing.entries)
        if (const auto [known, isNew] = entries_.try_emplace(name, entry); !isNew)
            join(entry, known->second);
}

void VariableCatalogue::joinAll() {
    entries_.clear();
    for (const Listing& each : files_)
        take(each);
    // updateUnits() looks up an entry for each info with at() and would throw for a name left
    // behind here.
    std::erase_if(infos_, [this](const auto& info) { return !entries_.contains(info.first); });
}

void VariableCatalogue::remove(const std::string& path) {
    if (std::erase_if(files_, [&](const Listing& each) { return each.path == path; }) > 0)
        joinAll();
}

void VariableCatalogue::updateUnits(const FileUnits& units) {
    for (auto& [name, info] : infos_) {
        const Entry& entry = entries_.at(name);
        info.units = UnitsConverter::instance().getBaseUnitName(entry.dimensions);
        info.ranges = toRecord(entry.ranges, units.toBase(entry.dimensions), entry.components);
    }
}

// Reads the ranges anew from the fields of this file, stores them in a listing and returns them in
// file units, not merged with those of other files. The name must be in the catalogue, or at()
// throws.
std::array<float, 24> VariableCatalogue::refreshRanges(const ResultsFile& file, const std::string& userName) {
    Entry entry = entries_.at(userName);
    entry.ranges = unknownRanges();
    addStoredRanges(file, ResultsFile::everywhere, entry);
    // A stored NaN would spoil the merged range for good, while undefined adds nothing to it.
    std::replace_if(
        entry.ranges.begin(), entry.ranges.end(), [](float value) { return !std::isfinite(value); }, undefined);
    const auto tells = [&](const Listing& each) { return each.entries.contains(userName); };
    auto teller = std::ranges::find(files_, file.path(), &Listing::path);
    // Such a file has no listing, so the first one that knows the variable takes the ranges. There
    // is one, because entries_ is built from the listings alone.
    if (teller == files_.end() || !tells(*teller)) // a timestep's own file
        teller = std::ranges::find_if(files_, tells);
    teller->entries.at(userName).ranges = entry.ranges;
    joinAll();
    return entry.ranges;
}

// Gives null for an unknown name. The pointer must not be kept across add(), remove() or
// refreshRanges(), which may clear and refill entries_.
const VariableCatalogue::Entry* VariableCatalogue::find(const std::string& userName) const {
    const auto entry = entries_.find(userName);
    return entry == entries_.end() ? nullptr : &entry->second;
}

} // namespace yol
