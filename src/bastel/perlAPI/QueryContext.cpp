/*
 * Answers queries about regions and physics from the tables that DefinitionFile read while the
 * context was constructed. Both constructors finish with indexRegions, so that names lead to
 * regions. A location goes through the atlas to region names and from there to primitive numbers;
 * a physics object is found by name and leads through its slots to the same regions. The static
 * functions borrow a file that the request interface holds open and put the earlier selection
 * back.
 */
#include "bastel/perlAPI/QueryContext.h"

#include "io/Request.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>

namespace bastel {

using yol::StringUtilities;

namespace {

std::string trimName(std::string_view item) {
    item = StringUtilities::trimmed(item);
    // The text is trimmed again after the backslash is gone, since blanks may stand before it.
    if (item.ends_with('\\')) // the text went on in the next line
        item = StringUtilities::trimmed(item.substr(0, item.size() - 1));
    return std::string(item);
}

// What stands behind "location =", if that comes first.
std::string_view listOf(std::string_view text) {
    constexpr std::string_view word = "location";
    // The word is accepted in any case and with blanks around it. If something else stands before
    // the sign, the text is kept whole, so "zone=top" is later looked up as a name.
    const std::size_t equals = text.find('=');
    const std::string before = equals == std::string_view::npos ? "" : trimName(text.substr(0, equals));
    return StringUtilities::toLowerCase(before) == word ? text.substr(equals + 1) : text;
}

// Commas and line ends both separate, and empty items are dropped. Thus "top \", a line end and ",
// core" give just top and core.
std::vector<std::string> splitLocation(std::string_view text) {
    std::vector<std::string> names;
    std::string_view rest = listOf(text);
    while (!rest.empty()) {
        const std::size_t end = std::min(rest.find_first_of(",\n"), rest.size());
        if (std::string name = trimName(rest.substr(0, end)); !name.empty())
            names.push_back(std::move(name));
        // The last item has no separator behind it, so the step is limited to what is left.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return names;
}

// A region that starts at 2 and has three sources adds 2, 3 and 4.
void addPrimitives(const PrimitiveRegion& region, std::vector<int>& numbers) {
    for (std::size_t i = 0; i < region.sources.size(); ++i)
        numbers.push_back(region.first + static_cast<int>(i));
}

const char* tagOf(PhysicsObject::Type type) {
    // The order must follow the enumerators of PhysicsObject::Type, whose value is the index.
    constexpr const char* tags[] = {"BCP", "VP", "ZN", "ZIF"};
    return tags[static_cast<int>(type)];
}

// The file that requests work on after the selection; afterwards they work on the same one as before.
solverfile::IifHandle& fileOfRequests(solverfile::IoRequest selection, solverfile::IoRequest otherSelection) {
    std::int64_t address = 0;
    solverfile::IO_header header;
    solverfile::IO_data data;
    // The answer to IO_GET_FILE arrives in address through this pointer, with room for one value.
    data.offsetarray = &address;
    *data.numoffset = 1;
    const auto request = [&](solverfile::IoRequest code) {
        return solverfile::iocntc(code, solverfile::defaultErrorCallback, &header, &data) == solverfile::IO_OK;
    };
    const auto currentFile = [&] {
        return request(solverfile::IO_GET_FILE) ? reinterpret_cast<solverfile::IifHandle*>(address) : nullptr;
    };
    const solverfile::IifHandle* before = currentFile();
    solverfile::IifHandle* const file = request(selection) ? currentFile() : nullptr;
    // When nothing was selected before, there is nothing to put back. A failed selection leaves
    // file null, so the earlier file is selected again in that case too, before the error is
    // thrown.
    if (before && before != file)
        request(otherSelection);
    if (!file || !file->stream)
        throw yol::file::error("No solver file is open.");
    return *file;
}

} // namespace

QueryContext QueryContext::initialiseFromPrimaryFile() {
    return QueryContext(fileOfRequests(solverfile::IO_SELECT_PRIMARY, solverfile::IO_SELECT_SECONDARY));
}

QueryContext QueryContext::initialiseFromSecondaryFile() {
    return QueryContext(fileOfRequests(solverfile::IO_SELECT_SECONDARY, solverfile::IO_SELECT_PRIMARY));
}

QueryContext::QueryContext(const std::string& fileName) {
    std::string messages;
    const auto collect = [&](std::string_view message) { messages += message; };
    // Messages of the failed opening are preferred; the text of the code stands in when there were
    // none.
    if (const int code = solverfile::ii_open_file(file_, fileName, "r", collect))
        throw yol::file::error(messages.empty() ? fileName + ": " + solverfile::ioCodeText(code) : messages);
    // The collecting callback refers to a local variable, so the file needs one that outlives this
    // constructor.
    file_->callback = solverfile::defaultErrorCallback;
    contents_ = std::make_unique<DefinitionFile>(*file_);
    indexRegions();
}

// file_ stays empty here, so the context never closes the caller's file.
QueryContext::QueryContext(solverfile::IifHandle& file) : contents_(std::make_unique<DefinitionFile>(file)) {
    indexRegions();
}

// The pointers lead into the vector owned by contents_, which is const and on the heap, so they
// stay valid even when the context is moved.
void QueryContext::indexRegions() {
    for (const PrimitiveRegion& region : contents_->regions)
        regions_.emplace(region.name, &region);
}

int QueryContext::getNumberOfPrimitives() const {
    if (contents_->regions.empty())
        return 0;
    // Primitives are numbered without gaps, so the end of the last region is the total: 10 + 1 =
    // 11.
    const PrimitiveRegion& last = contents_->regions.back();
    return last.first + static_cast<int>(last.sources.size());
}

// Locations

std::vector<std::string> QueryContext::regionsOf(const std::string& name, int position) const {
    // Asking first turns an unknown name into a QueryError that carries the item's position.
    if (!contents_->atlas.findName(name))
        throw QueryError(QueryError::unknownRegion, "There is no region called " + name + ".", position);
    return contents_->atlas.resolveName(name);
}

std::vector<int> QueryContext::resolveLocation(std::string_view text) const {
    // The levels fall from 560 through 540 to 530, so this covers both lower ones.
    if (contents_->level < DefinitionFile::complete)
        throw QueryError(QueryError::noLocations, "The file has no assemblies, so locations can't be looked up in it.");
    trace("Resolving LOCATION: " + std::string(text) + "\n");
    std::vector<int> numbers;
    // Without a comma or "=" the text is one name, taken as it is, blanks included. The atlas's
    // order is kept, and names that aren't regions of the mesh are passed over, while in a list
    // they throw.
    if (text.find_first_of("=,") == std::string_view::npos) {
        for (const std::string& name : regionsOf(std::string(text), 0))
            if (const auto region = regions_.find(name); region != regions_.end())
                addPrimitives(*region->second, numbers);
        return numbers;
    }
    // The map sorts by name and keeps each region once, so in "top, core, hot" the core inside hot
    // isn't added a second time.
    std::map<std::string, const PrimitiveRegion*> found;
    int position = 0;
    for (const std::string& item : splitLocation(text)) {
        for (const std::string& name : regionsOf(item, position)) {
            const auto region = regions_.find(name);
            if (region == regions_.end())
                throw QueryError(QueryError::unknownRegion, name + " of " + item + " is no region of the mesh.",
                                 position);
            found.insert(*region);
        }
        ++position;
    }
    for (const auto& [name, region] : found)
        addPrimitives(*region, numbers);
    return numbers;
}

// Physics

const PhysicsObject& QueryContext::findPhysics(std::string_view name) const {
    const std::vector<PhysicsObject>& physics = contents_->physics;
    // Relies on the objects being sorted by name. The search gives the first name that isn't
    // smaller, so equality still has to be tested.
    const auto found =
        std::lower_bound(physics.begin(), physics.end(), name,
                         [](const PhysicsObject& object, std::string_view n) { return object.name < n; });
    if (found == physics.end() || found->name != name)
        throw QueryError(QueryError::noSuchObject, "The file has no domain, boundary, subdomain or domain interface "
                                                   "called " +
                                                       std::string(name) + ".");
    return *found;
}

std::vector<int> QueryContext::getPhysicsPrimitives(std::string_view name, Side side) const {
    const PhysicsObject& object = findPhysics(name);
    std::span<const int> slots = object.slots;
    // Side one is the front part of the slots and side two the rest; sideOneLength separates them.
    if (object.type == PhysicsObject::Type::domainInterface && side != Side::whole)
        slots = side == Side::one ? slots.first(object.sideOneLength) : slots.subspan(object.sideOneLength);
    std::vector<int> numbers;
    for (const int slot : slots)
        addPrimitives(contents_->regions[static_cast<std::size_t>(slot)], numbers);
    return numbers;
}

QueryContext::WhereInformation QueryContext::getPhysicsWhereInformation(std::string_view name) const {
    const PhysicsObject& object = findPhysics(name);
    // An object without regions keeps 0 for both zones.
    WhereInformation where{tagOf(object.type), object.index, {0, 0}};
    const auto zoneOf = [&](int slot) { return contents_->regions[static_cast<std::size_t>(slot)].zone; };
    if (object.slots.empty())
        return where;
    where.zones[0] = zoneOf(object.slots.front());
    if (object.type != PhysicsObject::Type::domainInterface)
        return where;
    // The first zone that differs from that of the first slot counts as the second one. An
    // interface within a single zone has none and keeps 0.
    const auto other = std::find_if(object.slots.begin(), object.slots.end(),
                                    [&](int slot) { return zoneOf(slot) != where.zones[0]; });
    where.zones[1] = other == object.slots.end() ? 0 : zoneOf(*other);
    return where;
}

std::vector<std::string> QueryContext::getPhysicsNames(PhysicsObject::Type type) const {
    std::vector<std::string> names;
    // The objects are already sorted, so the names come out in order.
    for (const PhysicsObject& object : contents_->physics)
        if (object.type == type)
            names.push_back(object.name);
    return names;
}

} // namespace bastel
