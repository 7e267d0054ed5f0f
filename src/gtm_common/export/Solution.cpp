/*
 * Carries results from an auxiliary definition file into a newly written one whose mesh may be
 * numbered differently. copyAuxiliaryData drives it: a SolutionCopy notes the wanted fields,
 * compares each zone of the two files, and keeps a Renumbering for those that changed. The
 * comparison has to come before the writing, since it fills the tables that the writing uses.
 * Fields of renumbered zones are then rearranged item by item, and the remaining data sets are
 * copied as they are. If the meshes don't fit, the results are left out with a warning and the
 * other data is still copied.
 */
#include "gtm_common/export/Solution.h"

#include "gtm_common/mesh/ElementTopology.h"
#include "gtm_common/mesh/PointMatching.h"

#include <algorithm>
#include <map>

namespace gtm {

namespace {

constexpr int none = -1;

// The n-th item of a set, both from 0.
struct Item {
    // An item left at this default had no counterpart in the old file, and write passes over a set
    // that holds one.
    int set = none;
    int index = 0;
};

using Pair = std::array<int, 2>;

// A zone as a file numbers it, but from 0.
struct StoredZone {
    StoredZone(const DefFile& file, const std::string& where);

    // Compares the numbering and not the coordinates: of the points just their number counts.
    bool isNumberedAs(const StoredZone& other) const {
        return points.size() == other.points.size() && types == other.types && vertices == other.vertices &&
               faces == other.faces;
    }
    bool hasShapeOf(const StoredZone& other) const {
        // The tolerance goes through all the points, so it is worked out once here and not for
        // each pair.
        return std::ranges::equal(points, other.points, [radius = tolerance()](const Point& a, const Point& b) {
            return length(a - b) <= radius;
        });
    }
    std::span<const int> cornersOf(const Item& element) const {
        // The corners of a set lie one element after another. For index 2 in a set with 8 corners
        // each, they are entries 16 to 23.
        const size_t count = types[element.set]->vertexCount();
        return std::span(vertices[element.set]).subspan(element.index * count, count);
    }
    bool mixesFaceShapes() const; // in one set
    Array<Point> centres() const;
    std::vector<Pair> edges() const; // the lower vertex first, sorted
    double tolerance() const;        // coordinates may have been rounded to single precision

    Array<Point> points;
    std::vector<const ElementTopology*> types; // these two for each element set
    Lists vertices;
    // By the element's number in the zone: its set and its place in that set.
    std::vector<Item> elements;
    std::vector<std::vector<Pair>> faces; // of each face set: element and local face
};

StoredZone::StoredZone(const DefFile& file, const std::string& where) {
    // Takes the latest coordinates, so a mesh that has moved is held in its last shape.
    const std::vector<double> coordinates = file.readDoubles(file.latest({"G/CRDVX", where + "/VX"}));
    for (size_t i = 0; i + 2 < coordinates.size(); i += 3)
        points.push_back(Point::at(&coordinates[i]));

    // This first pass must go through all the sets before the next one begins, because the total
    // of elements it finds is the upper limit for the element numbers.
    for (const int code : file.readNumbers({"G/ILTPES", where}, 1, ElementTopology::typeCount - 1)) {
        types.push_back(&ElementTopology::of(*ElementTopology::typeOfSolverCode(code)));
        const DataSetName name{"G/KVXPE", format("%s/ES%d", where, types.size())};
        for (int& vertex : vertices.emplace_back(file.readNumbers(name, 1, static_cast<int>(points.size()))))
            --vertex;
        // Adds empty slots, which the next loop fills by element number.
        elements.resize(elements.size() + vertices.back().size() / types.back()->vertexCount());
    }
    for (int set = 0; set < std::ssize(types); ++set) {
        const DataSetName name{"G/KELPE", format("%s/ES%d", where, set + 1)};
        const size_t count = vertices[set].size() / types[set]->vertexCount();
        int index = 0;
        // The exchange puts the new place in and hands back the old one, so a slot that was
        // already filled shows up at once. As many numbers are asked for as there are elements, so
        // with none twice no slot stays empty.
        for (const int number : file.readNumbers(name, 1, static_cast<int>(elements.size()), count))
            if (std::exchange(elements[number - 1], {set, index++}).set != none)
                file.refuse(name, format("The element %d appears twice.", number));
    }
    for (int set = 1, count = file.readCountOfParts({"G/NFS", where}); set <= count; ++set) {
        const std::vector<int> records = file.readInts({"G/KELPF", format("%s/FS%d", where, set)});
        faces.emplace_back();
        // Records come in pairs of element and local face. The element is shifted to count from 0,
        // while the local face keeps the file's own number.
        for (size_t i = 0; i + 1 < records.size(); i += 2)
            faces.back().push_back({std::max(records[i], 0) - 1, records[i + 1]});
    }
}

// A face whose fourth corner is noVertex is a triangle. The stored face number is the solver's, so
// its position in solverFace has to be found before the corners can be looked up. An empty set
// mixes nothing.
bool StoredZone::mixesFaceShapes() const {
    const auto isTriangle = [&](const Pair& face) {
        const ElementTopology& type = *types[elements[face[0]].set];
        const size_t local = std::ranges::find(type.solverFace, face[1]) - type.solverFace.begin();
        return type.faces[local][3] == ElementTopology::noVertex;
    };
    return std::ranges::any_of(faces, [&](const std::vector<Pair>& set) {
        return std::ranges::any_of(set, isTriangle) && !std::ranges::all_of(set, isTriangle);
    });
}

// The mean of each element's corners, in the order of elements, so that an index into the result
// is an element number.
Array<Point> StoredZone::centres() const {
    Array<Point> all;
    for (const Item& element : elements) {
        Point sum{};
        for (const int vertex : cornersOf(element))
            sum = sum + points[vertex];
        all.push_back(sum * (1.0 / types[element.set]->vertexCount()));
    }
    return all;
}

// An edge's position in this list is its number, which followEdges relies on. Corners 7 and 3 give
// {3, 7}. Elements that share an edge each add it, and sorting brings the copies together so that
// one remains.
std::vector<Pair> StoredZone::edges() const {
    std::vector<Pair> all;
    for (const Item& element : elements) {
        const ElementTopology& type = *types[element.set];
        const std::span<const int> corners = cornersOf(element);
        for (const auto& [from, to] : type.edges) {
            // The edges are given in the topology's own order of corners, and solverVertex leads
            // from there to the order in the file.
            const auto [low, high] = std::minmax(corners[type.solverVertex[from]], corners[type.solverVertex[to]]);
            all.push_back({low, high});
        }
    }
    std::ranges::sort(all);
    all.erase(std::unique(all.begin(), all.end()), all.end());
    return all;
}

// Measured from the origin and not across the zone, because the rounding error of a coordinate
// grows with its size. With the farthest point at 2, the radius is 2e-6.
double StoredZone::tolerance() const {
    double farthest = 0;
    for (const Point& point : points)
        farthest = std::max(farthest, length(point));
    return 1e-6 * farthest;
}

// Where the items of the new sets of one kind were in the old ones.
struct Origins {
    // Indexed by new set and then by new item. The old sizes are needed to tell how many numbers
    // of a data set belong to one item, and isReversed runs alongside the first set.
    std::vector<std::vector<Item>> sets = {};
    std::vector<size_t> oldSizes = {};
    std::vector<bool> isReversed = {}; // of edges
};

// How a zone has been renumbered. Elements are told by their centres, and the rest by its place in an element: the
// two sides of a thin wall stay apart.
class Renumbering {
  public:
    // None for different meshes.
    static std::optional<Renumbering> find(const StoredZone& old, const StoredZone& now);

    // Needs the vertices that find has followed, as does followHybrids.
    void followEdges(const StoredZone& old, const StoredZone& now);
    // The new list of the hybrid vertices.
    std::vector<int> followHybrids(const std::vector<int>& oldList);

    std::map<std::string, Origins> byKind; // "VX", "ES", "FS", and once followed "ED" and "HX"

  private:
    bool followElements(const StoredZone& old, const StoredZone& now, const Array<int>& oldElements, double radius);
    void followFaces(const StoredZone& old, const StoredZone& now, const Array<int>& oldElements);
};

std::optional<Renumbering> Renumbering::find(const StoredZone& old, const StoredZone& now) {
    const double radius = now.tolerance();
    // For each new element, the number of the old one with the same centre.
    const std::optional<Array<int>> oldElements = matchVertices(now.centres(), old.centres(), radius);
    Renumbering renumbering;
    if (!oldElements || !renumbering.followElements(old, now, *oldElements, radius))
        return {};
    renumbering.followFaces(old, now, *oldElements);
    return renumbering;
}

// Fills "ES" and "VX", or returns false when a type or a corner differs. Corner k is held against
// corner k, so an element whose corners are in another order does not match. That fixed order is
// what lets followFaces keep the local face numbers.
bool Renumbering::followElements(const StoredZone& old, const StoredZone& now, const Array<int>& oldElements,
                                 double radius) {
    // Vertices that belong to no element keep the default, and the vertex fields are then left
    // out.
    std::vector<Item> vertices(now.points.size());
    Origins& origins = byKind["ES"];
    origins.sets.resize(now.types.size());
    origins.oldSizes.resize(old.types.size());
    for (size_t i = 0; i < now.elements.size(); ++i) {
        const Item &element = now.elements[i], &origin = old.elements[oldElements[i]];
        if (now.types[element.set] != old.types[origin.set])
            return false;
        origins.sets[element.set].push_back(origin);
        // Counts matched elements, which comes to the size of each old set when the match is one
        // to one.
        ++origins.oldSizes[origin.set];
        const std::span<const int> corners = now.cornersOf(element), oldCorners = old.cornersOf(origin);
        for (size_t k = 0; k < corners.size(); ++k) {
            if (length(now.points[corners[k]] - old.points[oldCorners[k]]) > radius)
                return false;
            // Each element that shares the vertex sets this again, and the last one stands.
            vertices[corners[k]] = {0, oldCorners[k]};
        }
    }
    byKind["VX"] = {{std::move(vertices)}, {old.points.size()}};
    return true;
}

void Renumbering::followFaces(const StoredZone& old, const StoredZone& now, const Array<int>& oldElements) {
    Origins& origins = byKind["FS"];
    std::map<Pair, Item> oldFaces;
    for (int set = 0; set < std::ssize(old.faces); ++set) {
        origins.oldSizes.push_back(old.faces[set].size());
        // The pair of element and local face identifies a face. If two old sets hold the same one,
        // the later set wins.
        for (int index = 0; index < std::ssize(old.faces[set]); ++index)
            oldFaces[old.faces[set][index]] = {set, index};
    }
    for (const std::vector<Pair>& faces : now.faces) {
        origins.sets.emplace_back();
        // For a face that was in no old set, the lookup inserts a default Item. Its set is then
        // none, and the new set gets no values.
        for (const auto& [element, localFace] : faces)
            origins.sets.back().push_back(oldFaces[{oldElements[element], localFace}]);
    }
}

// Translates both ends of each new edge to old vertices and looks the pair up in the sorted old
// edges. Call it on the result of find, because it reads "VX".
void Renumbering::followEdges(const StoredZone& old, const StoredZone& now) {
    const std::vector<Item>& vertices = byKind["VX"].sets[0];
    const std::vector<Pair> oldEdges = old.edges();
    Origins& origins = byKind["ED"] = {{}, {oldEdges.size()}};
    origins.sets.resize(1);
    for (const auto& [from, to] : now.edges()) {
        const auto [low, high] = std::minmax(vertices[from].index, vertices[to].index);
        const auto found = std::ranges::equal_range(oldEdges, Pair{low, high});
        origins.sets[0].push_back({found.empty() ? none : 0, static_cast<int>(found.begin() - oldEdges.begin())});
        // Edges run from the lower vertex to the higher. If new edge (2, 5) had old vertices 9 and
        // 4, the old edge was (4, 9) and ran the other way, so its values change sign in write.
        origins.isReversed.push_back(low != vertices[from].index);
    }
}

// The old list counts vertices from 1, and its order is the order of the "HX" records. The new
// list goes up by new vertex number. If old vertex 2 stood second in the list and is now vertex 3,
// the new list holds 3 and its values come from record 1, counted from 0.
std::vector<int> Renumbering::followHybrids(const std::vector<int>& oldList) {
    const Origins& vertices = byKind["VX"];
    std::vector<int> places(vertices.oldSizes[0], none), list;
    for (int i = 0; i < std::ssize(oldList); ++i)
        places[oldList[i] - 1] = i;
    std::vector<Item> hybrids;
    for (int vertex = 0; vertex < std::ssize(vertices.sets[0]); ++vertex) {
        if (const int place = places[vertices.sets[0][vertex].index]; place != none) {
            list.push_back(vertex + 1);
            hybrids.push_back({0, place});
        }
    }
    // Fields at hybrid vertices can be written after this and not before.
    byKind["HX"] = {{std::move(hybrids)}, {oldList.size()}};
    return list;
}

// A WHERE such as "ZN2/FS3" or "ZN1/VX".
struct Place {
    // Rebuilds the text from what was scanned and compares it, which turns down anything left over
    // or oddly written. "ZN2/FS3" passes, while "ZN2/FS" does not, as it is rebuilt as "ZN2/FS1".
    // The set number is dropped, so all sets of one kind in a zone share a Place.
    static std::optional<Place> of(const DataSetName& name) {
        int zone = 0, set = 1;
        char kind[3] = "";
        std::sscanf(name.where.c_str(), "ZN%9d/%2s%9d", &zone, kind, &set);
        const Place place{zone, kind};
        static const std::set<std::string> kinds = {"VX", "HX", "ED", "ES", "FS"};
        return kinds.contains(kind) && name.where == place.where(set - 1) ? std::optional(place) : std::nullopt;
    }
    std::string where(int set) const {
        return format("ZN%d/%s", zone, kind) + (kind == "ES" || kind == "FS" ? std::to_string(set + 1) : "");
    }
    // Gives the order that the set of fields needs, and the equality used in compareWith.
    auto operator<=>(const Place&) const = default;

    int zone;
    std::string kind;
};

// What one old set has of a quantity. A single record holds for all items.
struct Values {
    trovfile::Header header;
    std::vector<double> numbers;
    size_t width;
    bool isUniform;
};

class SolutionCopy {
  public:
    SolutionCopy(const std::string& path, const std::function<bool(const DataSetName&)>& isWanted);

    // False when the results don't fit the mesh of that file.
    bool compareWith(const DefFile& target);
    // Has meaning once compareWith has returned true. Before it runs, no zone counts as
    // renumbered.
    bool isRenumbered(const DataSetName& name) const {
        const std::optional<Place> place = Place::of(name);
        return place && renumberings_.contains(place->zone);
    }
    bool hasFields() const { return !fields_.empty() || hasStepsInOtherFiles(); }
    void writeRenumbered(NewDefFile& file);

  private:
    using Field = std::tuple<Place, std::string, int>; // with WHAT and WHEN

    bool hasSameObjects(const DefFile& target) const;
    bool hasStepsInOtherFiles() const;
    bool isElementBased() const; // such results need face sets of one shape each
    void restoreFirstShape(int zone, NewDefFile& file) const;
    std::optional<Values> read(const DataSetName& name, size_t items) const;
    void write(const Field& field, const Origins& origins, NewDefFile& file) const;

    const DefFile source_;
    std::set<Field> fields_;
    std::map<int, Renumbering> renumberings_; // of the zones that have changed
    // Zones whose first shape is in the source beside later ones, filled by compareWith.
    std::vector<int> movingZones_;
};

SolutionCopy::SolutionCopy(const std::string& path, const std::function<bool(const DataSetName&)>& isWanted)
    : source_(path) {
    // FS1 and FS2 of one quantity become a single field here, and write goes through their sets
    // together. This has to be so, because a new set may draw on several old ones.
    for (const DataSetName& name : source_.names())
        if (const std::optional<Place> place = Place::of(name); place && isWanted(name))
            fields_.emplace(*place, name.what, name.when);
}

bool SolutionCopy::hasSameObjects(const DefFile& target) const {
    // Without the table in the source, the number of zones is what is left to compare. If the
    // source lacks that too, the objects count as different.
    const DataSetName table{"G/TOPCAT"};
    return source_.has(table) ? source_.readStrings(table) == target.readStrings(table)
                              : source_.has({"G/NZN"}) && source_.readCount({"G/NZN"}) == target.readCount({"G/NZN"});
}

bool SolutionCopy::hasStepsInOtherFiles() const {
    return source_.has({"R/STEP/FILE"}) && !std::ranges::all_of(source_.readStrings({"R/STEP/FILE"}), isBlank);
}

bool SolutionCopy::isElementBased() const {
    const Names settings = source_.has({"R/SETTINGS"}) ? source_.readStrings({"R/SETTINGS"}) : Names();
    return std::ranges::count(settings, "Results Kind = 5") > 0;
}

// Goes zone by zone and stops at the first that can't be followed. What it had gathered by then is
// not used, as the caller writes nothing renumbered after false. Call it once, for a second run
// would list the moving zones again.
bool SolutionCopy::compareWith(const DefFile& target) {
    if (!hasSameObjects(target))
        return false;
    for (int zone = 1, count = target.readCountOfParts({"G/NZN"}); zone <= count; ++zone) {
        const std::string where = format("ZN%d", zone);
        if (!source_.has({"G/ILTPES", where}))
            return false;
        const StoredZone old(source_, where), now(target, where);
        // The later coordinates of a moving mesh would hide any other shape.
        const DataSetName firstShape{"G/CRDVX", where + "/VX"};
        // The latest coordinates were stored at a step after 0.
        const bool moves = source_.latest(firstShape).when > 0;
        if (moves && source_.has(firstShape))
            movingZones_.push_back(zone);
        // For a mesh that doesn't move, equal numbering is enough, and its coordinates may differ.
        if (old.isNumberedAs(now) && (!moves || old.hasShapeOf(now)))
            continue;
        std::optional<Renumbering> renumbering = Renumbering::find(old, now);
        // Timesteps kept in other files would stay in the old numbering, since just the source
        // file is read and rearranged here.
        if (!renumbering || hasStepsInOtherFiles() || (isElementBased() && now.mixesFaceShapes()))
            return false;
        // Building the edge lists of both meshes is work that pays only when the zone has values
        // on edges.
        if (std::ranges::any_of(fields_, [&](const Field& field) { return get<0>(field) == Place{zone, "ED"}; }))
            renumbering->followEdges(old, now);
        renumberings_.emplace(zone, std::move(*renumbering));
    }
    return true;
}

void SolutionCopy::writeRenumbered(NewDefFile& file) {
    for (const int zone : movingZones_)
        restoreFirstShape(zone, file);
    for (auto& [zone, renumbering] : renumberings_) {
        const DataSetName list{"R/KVXHX", format("ZN%d/HX", zone)};
        const int vertices = static_cast<int>(renumbering.byKind["VX"].oldSizes[0]);
        // This must precede the loop over the fields, as followHybrids also fills the "HX" origins
        // that the fields there use.
        if (source_.has(list))
            file.write(list, renumbering.followHybrids(source_.readNumbers(list, 1, vertices)));
    }
    for (const Field& field : fields_) {
        const auto& [place, what, when] = field;
        // R/KVXHX holds vertex numbers and not values, so moving its entries would leave old
        // numbers in them. It has been written above with new ones. A kind that was not followed
        // has empty origins, and nothing is written for it.
        if (renumberings_.contains(place.zone) && what != "R/KVXHX")
            write(field, renumberings_.at(place.zone).byKind[place.kind], file);
    }
}

// A moving mesh is imported in its last shape, but the first timesteps belong to the one it began with.
void SolutionCopy::restoreFirstShape(int zone, NewDefFile& file) const {
    const Place place{zone, "VX"};
    const DataSetName name{"G/CRDVX", place.where(0)};
    // The first coordinates are numbered like the old mesh, so in a renumbered zone they go
    // through the same vertex origins as a field.
    if (renumberings_.contains(zone))
        return write({place, name.what, name.when}, renumberings_.at(zone).byKind.at("VX"), file);
    file.setAttributes(source_.readHeader(name).attributes);
    file.write(name, source_.readDoubles(name), 3);
}

std::optional<Values> SolutionCopy::read(const DataSetName& name, size_t items) const {
    // A set without items is turned away here, before its size is used as a divisor.
    if (!source_.has(name) || items == 0)
        return {};
    Values values{source_.readHeader(name), source_.readDoubles(name), 0, false};
    values.isUniform = values.header.records == 1;
    // 12 numbers for 4 items make a width of 3. 13 numbers also give 3 by whole division, but 3 ×
    // 4 is not 13, so the data set is refused.
    values.width = values.numbers.size() / (values.isUniform ? 1 : items);
    if (!values.isUniform && values.width * items != values.numbers.size())
        source_.refuse(name, format("The data set holds %d values for %d places.", values.numbers.size(), items));
    return values;
}

// A new set gets values when all of its items had some. Where triangles join quadrilaterals, their records end in 0.
void SolutionCopy::write(const Field& field, const Origins& origins, NewDefFile& file) const {
    const auto& [place, what, when] = field;
    std::vector<std::optional<Values>> old;
    // One entry for each old set, also where nothing was stored, so that an item's set can serve
    // as the index.
    for (int set = 0; set < std::ssize(origins.oldSizes); ++set)
        old.push_back(read({what, place.where(set), when}, origins.oldSizes[set]));

    for (int set = 0; set < std::ssize(origins.sets); ++set) {
        const std::vector<Item>& items = origins.sets[set];
        // The test for none must come first, because it is -1 and no index into old.
        if (items.empty() || std::ranges::any_of(items, [&](Item item) { return item.set == none || !old[item.set]; }))
            continue;
        size_t width = 0;
        for (const Item& item : items)
            width = std::max(width, old[item.set]->width);
        // The widest record sets the width. With 3 numbers for a triangle and 4 for a
        // quadrilateral, each record has 4, and the triangle's last keeps the 0 it starts with.
        Array<double> numbers(items.size() * width, 0.0);
        for (size_t i = 0; i < items.size(); ++i) {
            const Values& values = *old[items[i].set];
            // With a uniform set each item reads the same single record.
            const size_t first = values.isUniform ? 0 : items[i].index * values.width;
            const double sign = !origins.isReversed.empty() && origins.isReversed[i] ? -1 : 1;
            for (size_t k = 0; k < values.width; ++k)
                numbers[i * width + k] = sign * values.numbers[first + k];
        }

        const trovfile::Header& header = old[items[0].set]->header;
        const bool isOfOneSet = std::ranges::all_of(items, [&](Item item) { return item.set == items[0].set; });
        Names attributes = header.attributes;
        if (!isOfOneSet) // the range is not that of the first set
            std::erase_if(attributes, [](const std::string& text) {
                return text.starts_with("MIN=") || text.starts_with("MAX=") || text.starts_with("COMPM");
            });
        file.setAttributes(std::move(attributes));
        const DataSetName name{what, place.where(set), when};
        const int recordLength = width == 1 ? 0 : static_cast<int>(width);
        // The numbers were handled as doubles. They go out as such if the set of the first item
        // was stored so, and otherwise in single precision.
        if (header.element == trovfile::Element::real64)
            file.write(name, numbers, recordLength);
        else
            file.write(name, Array<float>(numbers.begin(), numbers.end()), recordLength);
    }
}

// Tells what to hold back when the meshes don't fit: data placed on items of a zone, and the kinds
// named by these prefixes.
bool isResult(const DataSetName& name) {
    return Place::of(name) || name.what.starts_with("R/") || name.what.starts_with("V/") ||
           name.what.starts_with("POST/BACKUP/");
}

} // namespace

// The mesh must already be in the file, because the comparison reads it back from there.
void copyAuxiliaryData(const std::string& path, const std::function<bool(const DataSetName&)>& isWanted,
                       NewDefFile& file) {
    SolutionCopy solution(path, isWanted);
    // Without fields or steps in other files there is nothing to compare. This stays true, and
    // since no zone is then renumbered, writeRenumbered adds nothing.
    bool fits = true;
    if (solution.hasFields())
        file.readBack([&](const DefFile& written) { fits = solution.compareWith(written); });
    if (fits)
        solution.writeRenumbered(file);
    else
        publish(GTM_W_INVALID_DATA_IGNORED, "main",
                "The results in %s\ndo not fit the mesh as it is written, and have been left out.\n", path);
    // Leaves out what writeRenumbered has dealt with, including sets it gave no values, so that
    // old numbering does not slip in beside the new. After a misfit it leaves out the results
    // altogether.
    file.copyDatasets(path, [&](const DataSetName& name) {
        return isWanted(name) && !(fits ? solution.isRenumbered(name) : isResult(name));
    });
}

} // namespace gtm
