/*
 * Carries the association of a mesh with its CAD model from one DEF file to another. Vertex
 * numbers may differ between the two, so readFromDef keeps the coordinates of the vertices
 * referred to, and write finds these by position in the mesh being written. In a file vertices
 * count from 1, with 0 for none; in memory they count from 0 among the kept ones, with -1 for
 * none.
 */
#include "gtm_common/model/Projection.h"

#include "gtm_common/mesh/PointMatching.h"

namespace gtm {

namespace {

struct Item {
    enum Kind { count, integers, doubles, vertices };
    const char* key;
    Kind kind;
    int recordLength = 0;

    DataSetName dataSet() const { return {std::string("M/MESHTOCAD/") + key}; }
};

// CB body, CF face, CE edge and CX vertex of the CAD model; EN and FN: mesh vertices on its edges and faces.
constexpr Item items[] = {
    {"NCB", Item::count},      {"NCF", Item::count},      {"NCE", Item::count},         {"NCX", Item::count},
    {"NEN", Item::count},      {"NFN", Item::count},      {"KCBCF", Item::integers},    {"KCBCE", Item::integers},
    {"KCBCX", Item::integers}, {"KCVCB", Item::integers}, {"KCSCF", Item::integers},    {"KCCCE", Item::integers},
    {"KCPCX", Item::integers}, {"KCEEN", Item::integers}, {"KENEN", Item::integers, 2}, {"KVXEN", Item::vertices},
    {"KUVEN", Item::doubles},  {"KCFFN", Item::integers}, {"KVXFN", Item::vertices},    {"KUVFN", Item::doubles, 2}};

// Measures the box around the points. Without points the result is 0, and minmax, which needs at
// least one, is not called.
double longestSide(std::span<const Point> points) {
    double longest = 0;
    for (int axis = 0; axis < 3 && !points.empty(); ++axis) {
        const auto [low, high] = std::ranges::minmax(points, {}, [=](const Point& point) { return point[axis]; });
        longest = std::max(longest, high[axis] - low[axis]);
    }
    return longest;
}

} // namespace

void Projection::readFromDef(StateManager& manager, const DefFile& file, std::span<const double> coordinates,
                             const std::string& units) {
    // Without all the counts nothing is kept. Other data sets may be missing and are then held as
    // empty arrays.
    if (std::ranges::any_of(items,
                            [&](const Item& item) { return item.kind == Item::count && !file.has(item.dataSet()); }))
        return;
    Projection& projection = manager.create<Projection>();
    for (const Item& item : items) {
        const DataSetName name = item.dataSet();
        projection.values_[item.key] =
            item.kind == Item::doubles ? Value::copyOf(file.has(name) ? file.readDoubles(name) : std::vector<double>())
                                       : Value::copyOf(file.has(name) ? file.readInts(name) : std::vector<int>());
    }
    // Needs the values stored above, since it renumbers them.
    projection.keepVertices(file, coordinates);
    projection.units_ = units;
    projection.database_ = file.findString({"G/CNAMDB"});
}

void Projection::keepVertices(const DefFile& file, std::span<const double> coordinates) {
    std::map<int, int> places; // of the file's vertex numbers among the kept ones
    for (const Item& item : items)
        if (item.kind == Item::vertices && file.has(item.dataSet()))
            for (const int vertex : file.readNumbers(item.dataSet(), 0, static_cast<int>(coordinates.size() / 3)))
                places[vertex] = -1;
    // The map is sorted, so vertices 7, 0, 3 give place 0 to vertex 3 and place 1 to vertex 7,
    // while 0 keeps -1. The list becomes 1, -1, 0.
    for (auto& [vertex, place] : places) {
        if (vertex == 0)
            continue;
        place = static_cast<int>(coordinates_.size() / 3);
        // Vertex 3 has its coordinates at 6 to 8.
        std::ranges::copy(coordinates.subspan(3 * size_t(vertex - 1), 3), std::back_inserter(coordinates_));
    }
    for (const Item& item : items) {
        if (item.kind != Item::vertices)
            continue;
        Array<int> kept;
        for (const int vertex : values_[item.key].array<int>())
            kept.push_back(places[vertex]);
        values_[item.key] = Value(std::move(kept));
    }
}

void Projection::write(NewDefFile& file, std::span<const Point> vertices) const {
    std::vector<Point> kept;
    for (size_t i = 0; i < coordinates_.size(); i += 3)
        kept.push_back(Point::at(&coordinates_[i]));
    // A single kept point has no extent, so the whole mesh gives the scale instead. A size of 200
    // makes the tolerance 0.002; the lower bound keeps it above 0.
    const double size = longestSide(kept) > 1e-30 ? longestSide(kept) : longestSide(vertices);
    const Array<int> found = identifyPoints(kept, vertices, std::max(1e-5 * size, 1e-17));
    // This is settled before the first data set is written, so no partial association gets into
    // the file.
    if (std::ranges::count(found, -1) > 0)
        return publish(GTM_W_INVALID_RESULT_IGNORED, "Projection_write",
                       "The association of the mesh with its CAD model has been left out, as not all\nof its vertices "
                       "are in the domain.\n");
    for (const Item& item : items) {
        // Relies on an entry for each item, which both readFromDef and exchange make.
        const Value& value = values_.at(item.key);
        std::vector<int> numbers(value.array<int>().begin(), value.array<int>().end());
        // If found[1] is 41, a stored 1 is written as 42.
        if (item.kind == Item::vertices)
            for (int& vertex : numbers)
                vertex = vertex < 0 ? 0 : found[vertex] + 1;
        if (item.kind == Item::doubles)
            file.write(item.dataSet(), value.array<double>(), item.recordLength);
        else
            file.write(item.dataSet(), numbers, item.recordLength);
    }
    if (!database_.empty())
        file.writeChars({"G/CNAMDB"}, database_);
}

void Projection::exchange(Attributes& attributes) {
    int count = static_cast<int>(coordinates_.size() / 3);
    attributes("NVX", count);
    attributes("CRDVX", coordinates_);
    attributes("units", units_);
    attributes("database", database_);
    // write takes the coordinates in threes and uses the vertex numbers as indices into found, so
    // a broken length or a number beyond the count is refused. Negative numbers pass, as they
    // stand for no vertex.
    if (std::ssize(coordinates_) != 3 * int64_t{count})
        attributes.refuse("CRDVX");
    for (const Item& item : items) {
        Value& value = values_[item.key];
        attributes(item.key, value);
        if (item.kind == Item::vertices && std::ranges::any_of(value.array<int>(), [&](int v) { return v >= count; }))
            attributes.refuse(item.key);
    }
}

} // namespace gtm
