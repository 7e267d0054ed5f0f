/*
 * Turns command text into definitions, maps and atlases. The source functions load a file, lines,
 * a stream or a dataset into a new parser handle; streams and datasets are first cut into lines.
 * The object functions then walk that handle: each opens a CurrentObject, which moves the parser's
 * current path to the object and puts it back when it goes, so an atlas can read its maps, and a
 * map its definitions, with the same handle. Failures found here are thrown as AtlasStatus, with
 * the kind of object in the message.
 */
#include "bastel/AtlasReader.h"

#include "bastel/AtlasStatus.h"
#include "io/LocatedRead.h"
#include "yol/Utilities/StringUtilities.h"
#include "zaqparser/ZaqParser.h"
#include "zaqparser/ZaqValues.h"

#include <cstdlib>
#include <istream>

namespace bastel {

using zaqapilt::zaqHandle;

namespace {

[[noreturn]] void fail(const std::string& kind, AtlasCode code, const std::string& reason) {
    throw AtlasStatus(code, "Unable to read " + kind + ": " + reason + ".");
}

void checkParsed(const std::string& kind, const zaqapilt::Error& error) {
    if (error)
        throw AtlasStatus(AtlasCode::unrecognisedZAQ, "Unable to read " + kind + ": Unrecognised ZAQ.\n" + *error);
}

struct ObjectKind {
    // Compared with the type of the parser's node and searched for below it. With name and title a
    // message reads "Unable to read definition: Multiple Definition entries found."
    const char* type;
    const char* name; // in messages
    const char* title;
};
constexpr ObjectKind definitionObject{"REGION", "definition", "Definition"};
constexpr ObjectKind mapObject{"REGION MAP", "map", "Map"};
constexpr ObjectKind atlasObject{"REGION ATLAS", "atlas", "Atlas"};

// An object of the text, which is the parser's current path as long as this lives.
class CurrentObject {
  public:
    // The object at the path (empty: the current one), or the only one of its kind below it.
    CurrentObject(zaqHandle& text, const std::string& path, const ObjectKind& kind) : text_(text) {
        // The destructor doesn't run for an object whose constructor throws, so paths pushed by
        // then must be popped here, or the parser would stay at the wrong place for the caller.
        try {
            // The current path is pushed again when none is given, so that leave() has something
            // to pop in either case.
            enter(path.empty() ? zaqapilt::getCurrentPath(text) : path, kind);
            if (!isOfType(kind))
                enterOnlyObject(kind);
        } catch (const AtlasStatus&) {
            leave();
            throw;
        }
        // Without an object of the kind the path stays where it is: parameters are then read from
        // there, and the name is empty.
        if (isOfType(kind))
            name_ = node()->name;
    }
    ~CurrentObject() { leave(); }
    CurrentObject(const CurrentObject&) = delete;
    CurrentObject& operator=(const CurrentObject&) = delete;

    const std::string& name() const { return name_; } // empty without an object

    std::vector<std::string> pathsOf(const std::string& type) const {
        zaqapilt::Texts paths;
        zaqapilt::getObjectsByTypeH(text_, type, paths);
        return paths;
    }

    std::optional<std::string> value(const std::string& parameter) const {
        std::optional<std::string> value;
        zaqapilt::getStringValue(text_, parameter, value);
        return value;
    }

    std::vector<std::string> list(const std::string& parameter) const {
        zaqapilt::Texts items;
        zaqapilt::getStringList(text_, parameter, items);
        return items == zaqapilt::Texts{""} ? zaqapilt::Texts() : items;
    }

    std::vector<std::string> neededList(const std::string& parameter) const {
        // list() makes an empty list of a lone empty item, so whether the parameter is there has
        // to be asked first.
        if (!value(parameter))
            throw AtlasStatus(AtlasCode::unrecognisedZAQ,
                              "Unable to read definition: Missing '" + parameter + "' for definition");
        return list(parameter);
    }

  private:
    zaqHandle& text_;
    std::string name_;
    int entered_ = 0;

    const zaqapilt::zaqNode* node() const { return zaqapilt::findNode(text_, zaqapilt::getCurrentPath(text_)); }
    bool isOfType(const ObjectKind& kind) const { return node() && node()->type == kind.type; }
    void enter(const std::string& path, const ObjectKind& kind) {
        if (const zaqapilt::Error error = zaqapilt::pushPath(text_, path))
            fail(kind.name, AtlasCode::unrecognisedZAQ, *error);
        // Counted only after the push succeeded, so leave() never pops a path that belongs to the
        // caller.
        ++entered_;
    }
    void enterOnlyObject(const ObjectKind& kind) {
        const std::vector<std::string> objects = pathsOf(kind.type);
        if (objects.size() > 1)
            fail(kind.name, AtlasCode::unrecognisedZAQ, std::string("Multiple ") + kind.title + " entries found");
        if (!objects.empty())
            enter(objects.front(), kind);
    }
    void leave() {
        for (; entered_ > 0; --entered_)
            zaqapilt::popPath(text_);
    }
};

// The level that a map object names, in any case; none for other words.
std::optional<MapType> typeOfMap(zaqHandle& text, const std::string& path) {
    std::optional<std::string> name;
    zaqapilt::getStringValue(text, path + "/Type", name);
    const std::string upper = yol::StringUtilities::toUpperCase(name.value_or(""));
    for (const MapType type : {MapType::gtm, MapType::primary, MapType::secondary})
        if (upper == mapTypeName(type))
            return type;
    return {};
}

} // namespace

// Sources

AtlasText AtlasRead_fromFile(const std::string& kind, const std::string& fileName) {
    if (fileName.empty())
        fail(kind, AtlasCode::invalidFile, "File Name is invalid");
    AtlasText text = zaqapilt::zaqNewHandle();
    checkParsed(kind, zaqapilt::loadZAQFile(*text, fileName));
    return text;
}

AtlasText AtlasRead_fromLines(const std::string& kind, const std::vector<std::string>& lines) {
    AtlasText text = zaqapilt::zaqNewHandle();
    checkParsed(kind, zaqapilt::loadZAQData(*text, lines));
    return text;
}

AtlasText AtlasRead_fromStream(const std::string& kind, std::istream& stream) {
    std::vector<std::string> lines;
    for (std::string line; std::getline(stream, line);)
        lines.push_back(line);
    // The loop also ends with the fail bit set at the normal end of the text, so only the bad bit
    // tells a read error.
    if (stream.bad())
        fail(kind, AtlasCode::invalidFile, "Invalid file pointer");
    return AtlasRead_fromLines(kind, lines);
}

AtlasText AtlasRead_fromDataset(const std::string& kind, solverfile::IifHandle& file, const std::string& what,
                                const std::string& where, int when) {
    solverfile::IiLocation location;
    if (solverfile::ii_locate_single_dataset(file, location, what, where, when))
        fail(kind, AtlasCode::badFunctionCall, "Cannot locate requested dataset");
    char* characters = nullptr;
    int32_t count = 0;
    if (solverfile::ii_read_located_char(file, location, &characters, count))
        fail(kind, AtlasCode::invalidFile, "Cannot read requested dataset");
    // The characters are freed with std::free on the way out, also when parsing throws, so the
    // lines have to be copies.
    const std::unique_ptr<char, decltype(&std::free)> owner(characters, std::free);

    // Zeros end the lines; some writers put a line feed, or another zero, behind each.
    constexpr std::string_view lineEnds("\0\n", 2);
    std::vector<std::string> lines;
    std::string_view rest(characters, static_cast<std::size_t>(count));
    while (!rest.empty()) {
        // Text without a further line end gives npos, which becomes the length of the rest. The
        // characters A, zero, line feed, B give the line A, then an empty piece at the line feed,
        // which is dropped, then the line B.
        const std::size_t end = std::min(rest.find_first_of(lineEnds), rest.size());
        if (end > 0)
            lines.emplace_back(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return AtlasRead_fromLines(kind, lines);
}

// Objects

RegionDefinition RegionDefinition_readZAQ(zaqHandle& text, const std::string& path) {
    const CurrentObject object(text, path, definitionObject);
    const std::optional<std::string> combinationText = object.value("Combination");
    const Combination combination = combinationText ? combinationOf(*combinationText) : Combination::alias;
    const bool hasTwoLists = isTwoSided(combination);
    const std::vector<std::string> listA = object.neededList(hasTwoLists ? "Region List A" : "Region List");
    const std::vector<std::string> listB =
        hasTwoLists ? object.neededList("Region List B") : std::vector<std::string>();
    // "Real Name" wins over the object's own name, and "New Definition" is the last resort.
    const std::string name = object.name().empty() ? "New Definition" : object.name();
    RegionDefinition definition(object.value("Real Name").value_or(name), combination, listA, listB);
    for (const std::string& tag : object.list("Tags"))
        definition.addTag(tag);
    return definition;
}

void RegionMap_readZAQ(RegionMap& map, zaqHandle& text, const std::string& path) {
    const CurrentObject object(text, path, mapObject);
    if (!object.name().empty())
        map.setName(object.name());
    // An owner is one name; with none or several the map keeps the owner it had.
    if (const std::vector<std::string> owner = object.list("Owner"); owner.size() == 1)
        map.setOwner(owner.front());
    for (const std::string& region : object.pathsOf("REGION"))
        map.addRegionDefinition(RegionDefinition_readZAQ(text, region));
}

void RegionAtlas_readZAQ(RegionAtlas& atlas, zaqHandle& text, const std::string& path) {
    const CurrentObject object(text, path, atlasObject);
    if (!object.name().empty())
        atlas.setName(object.name());
    const std::vector<std::string> maps = object.pathsOf("REGION MAP");
    std::vector<MapType> added;
    try {
        // The lowest level comes first, as higher maps may use names of those below. Maps of one
        // level are merged, the last of the text first, so of two named PRIMARY maps the first
        // one's name stays.
        for (const MapType type : {MapType::gtm, MapType::primary, MapType::secondary})
            for (auto map = maps.rbegin(); map != maps.rend(); ++map) {
                if (typeOfMap(text, *map) != type)
                    continue;
                if (!atlas.hasMap(type)) {
                    // The new map joins the atlas before it is read, so its definitions come into
                    // a map that is already linked to its neighbours.
                    atlas.addMap(std::make_unique<RegionMap>(std::string("New ") + mapTypeName(type) + " Map"), type);
                    // Noted only after addMap() succeeded, as detachMap() throws for a level
                    // without a map.
                    added.push_back(type);
                }
                RegionMap_readZAQ(atlas.getMap(type), text, *map);
            }
    } catch (const AtlasStatus&) {
        // Maps that were in the atlas before stay, with what was read into them.
        for (const MapType type : added)
            atlas.detachMap(type);
        throw;
    }
}

} // namespace bastel
