/*
 * Keeps the data of one graphic object as they arrive and turns them into meshes when drawing asks
 * for them. Load reads tokens until the stream is done and hands each to LoadData, which lets
 * readData fill one array or record; FinishLoad then works out the bounds and the pulses. Lists
 * per vertex, segment or face are checked against those already held, so these have to come first.
 * The mesh functions share the caches in meshes_, which are replaced as a whole whenever arrays
 * change, as the caches compare only colours and options.
 */
#include "ogl/core/ObjectGeometry.h"

#include "ogl/core/FaceList.h"
#include "ogl/core/GeneratedShapes.h"
#include "ogl/core/ImageFiles.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/MeshBuilder.h"
#include "ogl/core/SimplifiedCopy.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <numbers>
#include <numeric>
#include <stdexcept>

namespace {

// Made from its inputs when they differ from the last ones.
template <class Owned, class Options>
struct Cached {
    // Null until the first request. The mesh handed out lives in here, so a pointer to it lasts
    // until a request with other inputs or until the caches are replaced.
    std::unique_ptr<Owned> made;
    ColourSource source;
    Options options{};

    // Returns the last mesh while both keys compare equal, otherwise calls `make`. Changed arrays
    // go unnoticed here; whoever changes them has to replace the cache.
    template <class Make>
    auto* get(const ColourSource& newSource, const Options& newOptions, const Make& make) {
        if (!made || !(source == newSource) || !(options == newOptions)) {
            made.reset(); // the old one's memory may be needed for the new one
            // The keys are noted only after this has succeeded. When it throws, `made` stays null
            // and the next request tries again.
            made = make();
            source = newSource;
            options = newOptions;
        }
        return &made->mesh;
    }
};

// Which slices are taken and in what order depends on the view, so both belong to the key. Turning
// the view without changing either reuses the mesh.
struct SliceOptions {
    FaceMeshOptions faces;
    size_t stack = 0;
    bool backwards = false;
    friend bool operator==(const SliceOptions&, const SliceOptions&) = default;
};

// True when the indices lie between 0 and count - 1; an empty list fits. A range stops at its
// first bad index while others may run on.
bool indicesFit(std::span<const int32_t> indices, int count) {
    // Atomic because several ranges may clear it at once. It is never set back to true, so their
    // order doesn't matter.
    std::atomic<bool> fit{true};
    yol::parallelFor(indices.size(), 65536, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (indices[i] < 0 || indices[i] >= count) {
                fit = false;
                return;
            }
    });
    return fit;
}

// Negative counts are refused at once, because they could hide a count that is too large: 5 and -2
// would pass for a total of 3. The sum has 64 bits so that many large counts don't overflow it.
bool addsUpTo(std::span<const int32_t> counts, size_t total) {
    int64_t sum = 0;
    for (const int32_t count : counts) {
        if (count < 0)
            return false;
        sum += count;
    }
    return sum == static_cast<int64_t>(total);
}

// Vertices are pairs of x and y here, not triples: ten floats make five vertices, and indices may
// run from 0 to 4.
bool isConsistent(const LabelRecord& label) {
    const auto vertices = static_cast<int>(label.vertices.size() / 2);
    return indicesFit(label.segments, vertices) &&
           FaceList(label.numFaces, label.faces).isValid(static_cast<size_t>(vertices));
}

} // namespace

// A cache for each kind of mesh, so that asking for lines doesn't discard the faces. The bool is
// the `byVertex` of lineMesh; the other users pass a constant false.
struct ObjectGeometry::Meshes {
    Cached<OwnedFaceMesh, FaceMeshOptions> faces, simplified, streakSymbols;
    Cached<OwnedFaceMesh, SliceOptions> slices;
    Cached<OwnedLineMesh, bool> lines, streakSymbolLines;
    Cached<OwnedPointMesh, bool> points, symbolPoints;
};

ObjectGeometry::ObjectGeometry() : meshes_(std::make_unique<Meshes>()) {}
// Defined here, where Meshes and SimplifiedCopy are complete types, as their unique_ptrs need for
// deleting them.
ObjectGeometry::~ObjectGeometry() = default;

// DONE, an unknown token and a failed read all end the loop, and what has come so far is finished
// in each case. Only the failed read returns false.
bool ObjectGeometry::Load(ViewerIF& link, const Reporter& report) {
    for (;;) {
        const ViewerToken token = link.ReadToken();
        if (token == ViewerToken::DONE || token == ViewerToken::unknown || token == ViewerToken::failed) {
            try {
                FinishLoad();
            } catch (const std::exception& error) { // streak lines too many to be drawn
                report(std::string("ERROR in LoadData: ") + error.what() + "\n");
            }
            return token != ViewerToken::failed;
        }
        // The result is left aside on purpose: a refused token has been reported already, and the
        // next one is still read.
        LoadData(link, token, report);
    }
}

// Turns exceptions into a report and false, so one token that can't be used doesn't end the whole
// load.
bool ObjectGeometry::LoadData(ViewerIF& link, ViewerToken token, const Reporter& report) {
    // Meshes refer to the arrays that are about to change, and so does the work on the simplified copy.
    meshes_ = std::make_unique<Meshes>();
    simplified_.reset();
    std::string reason;
    try {
        if (readData(link, token))
            return true;
    } catch (const std::bad_alloc&) {
        // This handler has to stand before that of std::exception, from which bad_alloc derives.
        reason = " (not enough memory)";
    } catch (const std::exception& error) {
        reason = std::string(" (") + error.what() + ")";
    }
    report("ERROR in LoadData: " + std::string(TokenName(token)) + reason + "\n");
    return false;
}

// Reads one token into its member. False means that the read failed, that the data don't fit what
// is already here, or that the token isn't handled.
bool ObjectGeometry::readData(ViewerIF& link, ViewerToken token) {
    const auto n = vertices.size() / 3;
    // A list that is refused leaves nothing behind.
    const auto kept = [](bool good, auto& list) {
        // Assigning {} empties a vector and resets an optional, so the same helper serves lists
        // and records.
        if (!good)
            list = {};
        return good;
    };
    // Entries are read into a list of their own first, so a failed read leaves the present map as
    // it was.
    const auto colourMapFrom = [&](auto& map, auto read) {
        std::vector<float> entries;
        if (!(link.*read)(entries))
            return false;
        map.SetEntries(entries);
        return true;
    };
    switch (token) {
    case ViewerToken::VERTICES:
        // Lines, faces, normals and values refer to the old vertices by index or by count, so they
        // go before the new ones are read. Texts, labels, pictures and colour maps stay.
        replaceShapes({});
        return kept(link.ReadVertices(vertices), vertices);
    case ViewerToken::VERTEX_COLOR:
        // A single value and a list exclude each other: the one that comes later clears the other.
        // Lines and faces follow the same rule.
        vertexValues.clear();
        return link.ReadSingleValue(vertexValue);
    case ViewerToken::VERTEX_COLORS:
        vertexValue = unsetValue;
        return kept(link.ReadCountedValues(n, vertexValues), vertexValues);
    case ViewerToken::VERTEX_TRANSPARENCIES:
        return kept(link.ReadCountedValues(n, vertexTransparencies), vertexTransparencies);
    case ViewerToken::VERTEX_NORMALS:
        return kept(link.ReadCheckedVectors(n, vertexNormals), vertexNormals);
    case ViewerToken::VERTEX_TIMES:
        // Times, dimensions, orientations and directions wait in pending_ until STREAK_LINES
        // brings the lengths of the runs.
        return kept(link.ReadCheckedValues(n, pending_.times), pending_.times);
    case ViewerToken::VERTEX_DIMENSIONS:
        return kept(link.ReadCheckedValues(n, pending_.dimensions), pending_.dimensions);
    case ViewerToken::VERTEX_ORIENTATIONS:
        return kept(link.ReadCheckedVectors(n, pending_.orientations), pending_.orientations);
    case ViewerToken::VERTEX_DIRECTIONS:
        return kept(link.ReadCheckedVectors(n, pending_.directions), pending_.directions);
    case ViewerToken::LINES:
        lineValues.clear();
        return kept(link.ReadLines(lineSegs) && indicesFit(lineSegs, numVertices()), lineSegs);
    case ViewerToken::LINE_COLOR:
        lineValues.clear();
        return link.ReadSingleValue(lineValue);
    case ViewerToken::LINE_COLORS:
        lineValue = unsetValue;
        // One value for each segment, which is two indices: eight indices ask for four values.
        return kept(link.ReadCountedValues(lineSegs.size() / 2, lineValues), lineValues);
    case ViewerToken::FACES:
        faceValues.clear();
        faceNormals.clear();
        if (kept(link.ReadPairList(numFaces, faces) && FaceList(numFaces, faces).isValid(n), faces))
            return true;
        // The count has to go with the refused list, since FACE_COLORS and FACE_NORMALS are
        // counted against it.
        numFaces = 0;
        return false;
    case ViewerToken::FACE_COLOR:
        faceValues.clear();
        return link.ReadSingleValue(faceValue);
    case ViewerToken::FACE_COLORS:
        faceValue = unsetValue;
        return kept(link.ReadCountedValues(static_cast<size_t>(numFaces), faceValues), faceValues);
    case ViewerToken::FACE_NORMALS:
        return kept(link.ReadCheckedVectors(static_cast<size_t>(numFaces), faceNormals), faceNormals);
    case ViewerToken::FACE_SETS:
        // The record is put in place before the check because findSliceStacks reads it from the
        // member. If it is refused, HasFaceSets is false and sliceMesh doesn't look at the stacks.
        return kept(link.Read(faceSets.emplace()) && findSliceStacks(), faceSets);
    case ViewerToken::STREAK_LINES: {
        pending_.lengths.clear();
        // The runs have to use up the vertices exactly: lengths 3 and 4 need seven vertices.
        if (!link.ReadPairList(pending_.dimension, pending_.lengths) || !addsUpTo(pending_.lengths, n))
            return false;
        // Taking pending_ as a whole empties it, so no times or radii are left over for the next
        // streak lines.
        streakLines = std::exchange(pending_, {});
        return true;
    }
    case ViewerToken::EXTRUDE: {
        ExtrusionRecord record;
        if (!link.Read(record) || !addsUpTo(record.pathPoints, record.positions.size() / 3))
            return false;
        replaceShapes(sweepProfile(record));
        // Set after replaceShapes, which clears it.
        areSymbols = true;
        return true;
    }
    case ViewerToken::OBJECT: {
        SymbolInstancesRecord record;
        if (!link.Read(record))
            return false;
        if (record.symbol.type == 52) {
            // Has to come before the assignment, since it resets `points` too.
            replaceShapes({});
            points = std::move(record);
        } else {
            replaceShapes(placeSymbols(record));
            areSymbols = true;
            // Needs the new vertices in place, and replaceShapes would have emptied the marks.
            findMarks(record);
        }
        return true;
    }
    case ViewerToken::SYMBOL:
        return kept(link.Read(streakSymbol.emplace()), streakSymbol);
    case ViewerToken::TEXTS:
        return kept(link.Read(texts.emplace()), texts);
    case ViewerToken::LABEL:
        // Label and legend replace each other. The other one goes even when the new one is then
        // refused.
        legend.reset();
        return kept(link.Read(label.emplace()) && isConsistent(*label), label);
    case ViewerToken::LEGEND:
        label.reset();
        return kept(link.Read(legend.emplace()), legend);
    case ViewerToken::IMAGE:
        // Emptied before reading, so that old pixels don't outlive a record that is refused.
        imagePixels = {};
        if (!kept(link.Read(image.emplace()), image))
            return false;
        imagePixels = ReadImage(image->encoded, image->keyColour, image->transparency);
        return kept(!imagePixels.isNull(), image);
    case ViewerToken::TEXTURE:
        texturePixels = {};
        if (!kept(link.Read(texture.emplace()), texture))
            return false;
        texturePixels = ReadImage(texture->encoded);
        if (texture->mode == 3 && texturePixels.height() == 6 * texturePixels.width()) // the sides of a cube
            texturePixels = MakeSphericalPanorama(texturePixels);
        return kept(!texturePixels.isNull(), texture);
    case ViewerToken::COLOR_MAP:
        return colourMapFrom(colorMap, &ViewerIF::ReadColorMap);
    case ViewerToken::TRANSPARENCY_MAP:
        return colourMapFrom(transparencyMap, &ViewerIF::ReadTransparencyMap);
    default:
        return false;
    }
}

// Assigns the base part only, then drops everything that was tied to the old vertices. The caches
// are not touched here; LoadData has replaced them before it reads.
void ObjectGeometry::replaceShapes(Shapes shapes) {
    static_cast<Shapes&>(*this) = std::move(shapes);
    areSymbols = false;
    marks_.clear();
    streakLines.reset();
    pending_ = {};
    points.reset();
    faceSets.reset();
    stacks_.clear();
    sliceStarts_.clear();
}

// Finds which vertices belong to which symbol. It relies on shown symbols having equally many
// vertices, in the order of the record: five scales with one zero and 96 vertices give 24 to each
// of four, so the second mark covers 24 to 47.
void ObjectGeometry::findMarks(const SymbolInstancesRecord& record) {
    const size_t shown = record.scales.size() - static_cast<size_t>(std::ranges::count(record.scales, 0.f));
    // At least one, so that a record without visible symbols doesn't divide by zero.
    const size_t verticesOfEach = vertices.size() / 3 / std::max<size_t>(shown, 1);
    size_t vertex = 0;
    for (size_t i = 0; i < record.scales.size(); ++i)
        if (record.scales[i] != 0) {
            const Vec3f place = asPoints(std::span(record.positions))[i];
            if (std::isfinite(place.x))
                marks_.push_back({place, vertex, vertex + verticesOfEach});
            // Also advanced for a symbol at a place that isn't finite: it gets no mark, but its
            // vertices still count.
            vertex += verticesOfEach;
        }
    // The order that the binary search in reachOfSymbolsAt depends on.
    std::ranges::sort(marks_, {}, [](const Mark& mark) { return mark.place.x; });
}

// Searches the marks by x, then compares y and z within the same tolerance. Where several symbols
// share a place, the farthest reach counts. The result is measured in lengths of `direction` only
// if that is a unit vector, and it can't be negative.
float ObjectGeometry::reachOfSymbolsAt(Vec3f place, Vec3f direction) const {
    // Places may differ by a small part of the object's size: an extent of 50 allows 0.005.
    const float near = 1e-4f * bounds.largestExtent();
    float reach = 0;
    for (auto mark = std::ranges::lower_bound(marks_, place.x - near, {}, [](const Mark& m) { return m.place.x; });
         mark != marks_.end() && mark->place.x <= place.x + near; ++mark)
        if (std::max(std::abs(mark->place.y - place.y), std::abs(mark->place.z - place.z)) <= near)
            for (size_t i = mark->firstVertex; i < mark->endVertex; ++i)
                reach = std::max(reach, dot(asPoints(std::span(vertices))[i] - place, direction));
    return reach;
}

void ObjectGeometry::FinishLoad() {
    // Arrays set by hand may have moved or changed their length, so the old meshes can't be kept.
    meshes_ = std::make_unique<Meshes>();
    bounds = {};
    // A coordinate may say "no value".
    for (const Vec3f p : asPoints(vertices))
        if (std::isfinite(p.x + p.y + p.z) && std::max({p.x, p.y, p.z}) < unsetValue)
            bounds.add(p);
    if (points) {
        const auto positions = asPoints(std::span(std::as_const(points->positions)));
        for (size_t i = 0; i < positions.size(); ++i)
            if (points->scales[i] != 0)
                bounds.add(positions[i]);
    }
    // A dimension of 0 leaves the received one as it is.
    SetPulses(-1, -1, -1, 0, true);
}

// Groups consecutive sets of equal direction into stacks, for sliceMesh to choose from. Refused
// are records without sets, with a wrong number of directions, with negative counts or with a face
// list that doesn't fit the vertices.
bool ObjectGeometry::findSliceStacks() {
    const FaceSetsRecord& sets = *faceSets;
    const size_t n = sets.faceCounts.size();
    stacks_.clear();
    sliceStarts_.clear();
    if (n == 0 || sets.directions.size() != 3 * n)
        return false;
    // Added up in 64 bits, as the total is compared with the 32-bit limit before it becomes an
    // int.
    const int64_t total = std::accumulate(sets.faceCounts.begin(), sets.faceCounts.end(), int64_t{0});
    if (std::ranges::any_of(sets.faceCounts, [](int32_t count) { return count < 0; }) || total > INT32_MAX)
        return false;
    const FaceList list(static_cast<int>(total), sets.faces);
    if (!list.isValid(vertices.size() / 3))
        return false;

    size_t face = 0;
    for (const int32_t count : sets.faceCounts) {
        // Offsets into the flat list. Counts 2, 0, 1 of triangles, which take four entries each,
        // give 0, 8, 8 and finally 12. An empty set at the end has no face to ask for and starts
        // at the end of the list.
        sliceStarts_.push_back(face < list.size() ? list.start(face) : sets.faces.size());
        face += static_cast<size_t>(count);
    }
    sliceStarts_.push_back(sets.faces.size());

    const auto directions = asPoints(std::span(sets.directions));
    for (size_t i = 0; i < n; ++i) {
        // Compared as received, without tolerance, and only with the stack before: directions A,
        // A, B, A make three stacks.
        if (i == 0 || directions[i] != directions[stacks_.back().first])
            stacks_.push_back({directions[i], 0, i, i});
        stacks_.back().end = i + 1;
    }
    float largest = 0;
    for (SliceStack& stack : stacks_) {
        stack.direction = normalised(stack.direction);
        // Heights of the first two slices that have a corner, measured along the direction at the
        // first corner of each. Heights 2 and 2.5 give a spacing of 0.5.
        std::vector<float> heights;
        for (size_t i = stack.first; i < stack.end && heights.size() < 2; ++i)
            if (sets.faceCounts[i] > 0 && sets.faces[sliceStarts_[i]] > 0)
                heights.push_back(
                    dot(stack.direction, asPoints(vertices)[static_cast<size_t>(sets.faces[sliceStarts_[i] + 1])]));
        stack.spacing = heights.size() == 2 ? std::abs(heights[1] - heights[0]) : 0;
        largest = std::max(largest, stack.spacing);
    }
    // A stack with a single slice has no spacing of its own and borrows the largest one. Left at
    // zero, it would win the comparison in sliceMesh from nearly every side.
    for (SliceStack& stack : stacks_)
        if (stack.spacing == 0)
            stack.spacing = largest > 0 ? largest : 1;
    return true;
}

// Writes in an order that can be read back: vertices before what is counted against them, and the
// runs of streak lines after their values. Stops at the first write that fails.
bool ObjectGeometry::Save(ViewerIF& link) const {
    const auto values = [&](ViewerToken token, const std::vector<float>& list) {
        return list.empty() || link.WriteValues(token, list);
    };
    const auto vectors = [&](ViewerToken token, const std::vector<float>& list) {
        return list.empty() || link.WriteVectors(token, list);
    };
    const auto single = [&](ViewerToken token, float value) {
        return value == unsetValue || value < 0 || link.WriteSingleValue(token, value);
    };
    const auto record = [&](const auto& optional) { return !optional || link.Write(*optional); };
    // Views the entries as one run of floats: three entries of four floats make twelve. An empty
    // list has no front to point to, hence the null pointer.
    const auto map = [](const auto& entries) {
        return std::span(entries.empty() ? nullptr : entries.front().data(),
                         entries.size() * sizeof(entries[0]) / sizeof(float));
    };
    const StreakLines none;
    const StreakLines& streaks = streakLines ? *streakLines : none;
    return (colorMap.isEmpty() || link.WriteColorMap(map(colorMap.entries()))) &&
           (transparencyMap.isEmpty() || link.WriteTransparencyMap(map(transparencyMap.entries()))) &&
           (vertices.empty() || link.WriteVertices(vertices)) && single(ViewerToken::VERTEX_COLOR, vertexValue) &&
           values(ViewerToken::VERTEX_COLORS, vertexValues) &&
           values(ViewerToken::VERTEX_TRANSPARENCIES, vertexTransparencies) &&
           values(ViewerToken::VERTEX_TIMES, streaks.times) &&
           values(ViewerToken::VERTEX_DIMENSIONS, streaks.dimensions) &&
           vectors(ViewerToken::VERTEX_ORIENTATIONS, streaks.orientations) &&
           vectors(ViewerToken::VERTEX_DIRECTIONS, streaks.directions) &&
           vectors(ViewerToken::VERTEX_NORMALS, vertexNormals) && (lineSegs.empty() || link.WriteLines(lineSegs)) &&
           single(ViewerToken::LINE_COLOR, lineValue) && values(ViewerToken::LINE_COLORS, lineValues) &&
           (faces.empty() || link.WriteFaces(numFaces, faces)) && single(ViewerToken::FACE_COLOR, faceValue) &&
           values(ViewerToken::FACE_COLORS, faceValues) && vectors(ViewerToken::FACE_NORMALS, faceNormals) &&
           record(faceSets) && record(points) && record(streakSymbol) && record(texts) && record(label) &&
           record(legend) && record(image) && record(texture) &&
           (streaks.lengths.empty() || link.WriteStreakLines(streaks.dimension, streaks.lengths));
}

// Puts one element into each list that the overlays read by the index of the string, so the lists
// must stay equally long.
void ObjectGeometry::SetText(float x, float y, float height, std::string text) {
    colorMap.SetEntries(std::array{0.f, 1.f, 0.f, 0.f});
    texts.emplace();
    texts->positions = {x, y, 0};
    texts->justifications = {0};
    texts->wrapWidths = {0};
    texts->sizes = {height};
    texts->angles = {0};
    texts->strings = {std::move(text)};
}

// Makes pulses and their symbols anew and drops the meshes made from the old ones. Without streak
// lines both stay empty.
void ObjectGeometry::SetPulses(float front, float interval, float length, int dimension, bool sizeByDimension) {
    pulses_ = {};
    streakSymbols_ = {};
    meshes_ = std::make_unique<Meshes>();
    if (!streakLines)
        return;
    // Written into the streak lines themselves, so it lasts for later calls and is what Save
    // writes.
    if (dimension > 0)
        streakLines->dimension = dimension;
    const PulseTimes times{front, interval, length};
    pulses_ = makePulses(*this, *streakLines, times);
    if (streakSymbol)
        streakSymbols_ = placeStreakSymbols(*this, *streakLines, times, *streakSymbol, sizeByDimension);
}

const FaceMesh* ObjectGeometry::faceMesh(const ColourSource& source, const FaceMeshOptions& options) {
    if (drawn().faces.empty())
        return nullptr;
    return meshes_->faces.get(source, options, [&] {
        auto made = buildFaceMesh(drawn(), source, options);
        if (texture && !texturePixels.isNull() && texture->mode == 2) {
            // Worked out from the positions of the mesh, so that there is a coordinate for each
            // position it really has.
            made->textureCoordinates = projectTexture(*texture, texturePixels.size(), made->mesh.positions);
            made->mesh.textureCoordinates = made->textureCoordinates;
        }
        return made;
    });
}

// Asks for readiness first, so the shapes of a copy still in the making aren't read.
const FaceMesh* ObjectGeometry::simplifiedMesh(const ColourSource& source, const FaceMeshOptions& options) {
    if (!HasSimplifiedFaces())
        return nullptr;
    return meshes_->simplified.get(source, options,
                                   [&] { return buildFaceMesh(simplified_->shapes(), source, options); });
}

const FaceMesh* ObjectGeometry::streakSymbolMesh(const ColourSource& source, const FaceMeshOptions& options) {
    if (streakSymbols_.faces.empty())
        return nullptr;
    return meshes_->streakSymbols.get(source, options, [&] { return buildFaceMesh(streakSymbols_, source, options); });
}

// Gives lines only for a symbol without faces, where streakSymbolMesh gives null; the two don't
// both return a mesh.
const LineMesh* ObjectGeometry::streakSymbolLines(const ColourSource& source) {
    if (!streakSymbols_.faces.empty() || streakSymbols_.lineSegs.empty())
        return nullptr;
    return meshes_->streakSymbolLines.get(source, false, [&] { return buildLineMesh(streakSymbols_, source, false); });
}

const LineMesh* ObjectGeometry::lineMesh(const ColourSource& source, bool byVertex) {
    if (drawn().lineSegs.empty())
        return nullptr;
    return meshes_->lines.get(source, byVertex, [&] { return buildLineMesh(drawn(), source, byVertex); });
}

// Shows the received vertices even when streak lines make drawn() return the pulses.
const PointMesh* ObjectGeometry::pointMesh(const ColourSource& source) {
    if (vertices.empty())
        return nullptr;
    return meshes_->points.get(source, false, [&] {
        return buildPointMesh(asPoints(std::span(std::as_const(vertices))), vertexValues, source, vertexValue);
    });
}

const PointMesh* ObjectGeometry::symbolPointMesh(const ColourSource& source) {
    if (!points)
        return nullptr;
    return meshes_->symbolPoints.get(source, false, [&] {
        auto made = buildPointMesh(asPoints(std::span(std::as_const(points->positions))), points->values, source);
        made->mesh.sizes = points->scales;
        return made;
    });
}

// `towardsEye` has to be a unit vector, as its products with the directions are taken for cosines.
std::pair<const FaceMesh*, float> ObjectGeometry::sliceMesh(Vec3f towardsEye, const ColourSource& source,
                                                            const FaceMeshOptions& options) {
    if (!HasFaceSets())
        return {};
    // The stack whose slices lie closest together along the line of sight.
    const SliceStack* best = nullptr;
    float least = 0;
    for (const SliceStack& stack : stacks_) {
        const float across = std::abs(dot(towardsEye, stack.direction));
        // Slices seen from their edge hide nothing behind them, and the next line would divide by
        // almost zero.
        if (across < 1e-5f)
            continue;
        // The tangent of the viewing angle times the spacing: how far neighbouring slices seem
        // shifted against each other. A cosine of 0.8 with spacing 2 gives 1.5; 0.6 with spacing 1
        // gives 1.33 and wins.
        const float step = std::sqrt(std::max(0.f, 1 - across * across)) / across * stack.spacing;
        if (!best || step < least) {
            best = &stack;
            least = step;
        }
    }
    if (!best)
        return {};
    constexpr float longest = 4; // where a single stack is seen from its side
    // The inverse of the cosine, with a limit: 0.5 makes the way twice as long, while 0.1 gives 4
    // instead of 10.
    const float way = std::min(1 / std::abs(dot(towardsEye, best->direction)), longest);
    const SliceOptions wanted{options, static_cast<size_t>(best - stacks_.data()),
                              dot(towardsEye, best->direction) < 0};
    const FaceMesh* mesh = meshes_->slices.get(source, wanted, [&] {
        std::vector<int32_t> entries;
        int count = 0;
        for (size_t i = 0; i < best->end - best->first; ++i) {
            // Runs through the stack from either end so that the farthest slice comes first,
            // provided they are stored in rising order along their direction. For sets 4 to 6,
            // backwards means 6, 5, 4.
            const size_t set = wanted.backwards ? best->end - 1 - i : best->first + i;
            entries.insert(entries.end(), faceSets->faces.begin() + static_cast<std::ptrdiff_t>(sliceStarts_[set]),
                           faceSets->faces.begin() + static_cast<std::ptrdiff_t>(sliceStarts_[set + 1]));
            count += faceSets->faceCounts[set];
        }
        return buildFaceMesh(*this, count, entries, source, options);
    });
    return {mesh, way};
}

// The environment variable overrides the caller's tolerance. Small objects, backgrounds and
// objects with a finished copy are turned away.
bool ObjectGeometry::StartSimplifying(float tolerance) {
    if (const char* wanted = std::getenv("VIEWER_DECIMATE"))
        tolerance = parseFloat(wanted);
    // Written as a negation so that a tolerance that is not a number is refused as well.
    if (HasSimplifiedFaces() || IsBackground() || numFaces <= 100 || !(tolerance >= 0))
        return false;
    simplified_ = std::make_unique<SimplifiedCopy>(*this, bounds, tolerance);
    return true;
}

// False both before any work has begun and after it has finished; HasSimplifiedFaces tells these
// two apart.
bool ObjectGeometry::IsSimplifying() const {
    return simplified_ && !simplified_->isReady();
}
bool ObjectGeometry::HasSimplifiedFaces() const {
    return simplified_ && simplified_->isReady();
}
