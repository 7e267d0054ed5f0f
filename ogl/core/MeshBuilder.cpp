/*
 * Turns Shapes into the flat arrays that a back end draws, with the long loops shared out by
 * parallelFor. For faces, buildFaces first finds the normals, which may split vertices at creases;
 * single colours may split more, and only then are colours, values and triangles made for the
 * final vertices. Added vertices stand behind the first ones, whose numbers stay valid. The spans
 * of a mesh point into the Shapes or into the owning object around it, so both must live,
 * unchanged, as long as the mesh is used.
 */
#include "ogl/core/MeshBuilder.h"

#include "ogl/core/FaceList.h"
#include "ogl/core/Limited.h"
#include "yol/DataHandling/triangulate.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <map>
#include <numbers>
#include <numeric>

namespace {

// Items per block of a parallel loop. Results per block are stored at begin / grain, which
// requires blocks to begin at multiples of this.
constexpr size_t grain = 16384;

// Counted up before use, so the first id is 1 and 0 stays free for meshes without one. Atomic, so
// that meshes built in several threads get different ids.
std::atomic<uint64_t> lastId{0}; // of meshes of all kinds

template <class Owned>
void giveLife(Owned& owned) {
    owned.mesh.id = ++lastId;
    // Only the lifetime of this object matters: the mesh holds it weakly, so `life` expires once
    // the owner and any other holders let go.
    owned.life = std::make_shared<int>();
    owned.mesh.life = owned.life;
}

Box boxOf(std::span<const Vec3f> points) {
    // Rounded up: 16385 points make two blocks. Each block fills a box of its own, so that the
    // threads need no lock.
    const size_t blocks = (points.size() + grain - 1) / grain;
    std::vector<Box> boxes(blocks);
    yol::parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
        Box& box = boxes[begin / grain];
        for (size_t i = begin; i < end; ++i)
            box.add(points[i]);
    });
    Box all;
    for (const Box& box : boxes)
        all.add(box);
    return all;
}

// The list with one value per item, else the single value for all, else none.
struct Values {
    // Only a reference: the list must outlive this object, which is why callers without values
    // pass a named empty vector.
    const std::vector<float>& each;
    float all = unsetValue;
    bool any() const { return all != unsetValue || !each.empty(); }
    // An index past the end gives unsetValue, so that an empty or short list needs no test by the
    // caller.
    float operator[](size_t i) const { return all != unsetValue ? all : i < each.size() ? each[i] : unsetValue; }
};

// A face that has a single colour at a corner has it everywhere.
float mean(const Values& values, std::span<const int32_t> corners) {
    if (!values.any() || corners.empty())
        return unsetValue;
    double sum = 0;
    for (const int32_t corner : corners) {
        const float value = values[static_cast<size_t>(corner)];
        // Single colours are numbers outside the scale, so an average with them would be a value
        // that no corner has.
        if (isSingleColour(value))
            return value;
        sum += value;
    }
    return static_cast<float>(sum / static_cast<double>(corners.size()));
}

BigVector<Rgba> colourItems(size_t n, const auto& colourOf) {
    BigVector<Rgba> colours(n);
    yol::parallelFor(n, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            colours[i] = colourOf(i);
    });
    return colours;
}

// Colours of faces or segments: their own values, else the mean of their corners'. One colour when all are alike.
BigVector<Rgba> colourElements(size_t n, const Values& own, const Values& vertices, const Values& transparencies,
                               const ColourSource& source, const auto& cornersOf) {
    // One colour serves for all when nothing can vary: no transparencies, and either a fixed
    // colour, one value for all elements, or no values of their own while the vertices share one
    // value or have none.
    const bool alike = !transparencies.any() && (source.hasFixedColour() || own.all != unsetValue ||
                                                 (!own.any() && (vertices.all != unsetValue || !vertices.any())));
    // 500 faces that are alike get one entry, and no faces get none.
    return colourItems(alike ? std::min<size_t>(n, 1) : n, [&](size_t i) {
        // Own values win over those of the corners, while transparencies are known only at
        // vertices and are averaged.
        return source.at(own.any() ? own[i] : mean(vertices, cornersOf(i)),
                         transparencies.any() ? mean(transparencies, cornersOf(i)) : unsetValue);
    });
}

// The work of creaseNormals.
class SmoothNormals {
  public:
    // threshold_ compares two faces with each other, nearMean_ a face with the mean at a vertex,
    // for which half the angle is enough: two faces within 30 degrees of the mean are within 60 of
    // each other. A crease angle of 60 gives 0.5 and about 0.866.
    SmoothNormals(const FaceList& faces, std::span<const Vec3f> normals, size_t numVertices, float creaseAngle,
                  std::span<const Vec3f> given)
        : faces_(faces), faceNormals_(normals), given_(given), vertexFaces_(faces, numVertices),
          threshold_(std::cos(creaseAngle * std::numbers::pi_v<float> / 180)),
          nearMean_(std::cos(std::min(creaseAngle, 180.f) * std::numbers::pi_v<float> / 360)) {}

    BigVector<Vec3f> normals;
    // Entry k belongs to vertex numVertices + k, so this must grow together with `normals`.
    std::vector<uint32_t> originals; // of the vertices that were added behind the first ones

    // First the vertices are tested in parallel, each writing only its own normal and mark. The
    // splitting that follows runs in one thread, because it appends to shared lists. Without a
    // crease `corners` stays as it came, and callers take an empty one to mean that `entries`
    // still hold.
    void make(size_t numVertices, std::vector<int32_t>& corners, std::span<const int32_t> entries) {
        normals.resize(numVertices);
        // Bytes and not bool: vector<bool> packs several marks into one byte, which threads can't
        // write independently.
        std::vector<uint8_t> creased(numVertices);
        std::atomic<bool> anyCrease{false};
        yol::parallelFor(numVertices, grain, [&](size_t begin, size_t end) {
            for (size_t v = begin; v < end; ++v)
                if (!shareOneNormal(v)) {
                    creased[v] = 1;
                    anyCrease = true;
                }
        });
        if (!anyCrease)
            return;
        corners.assign(entries.begin(), entries.end());
        for (size_t v = 0; v < numVertices; ++v)
            if (creased[v])
                split(v, corners);
    }

  private:
    bool shareOneNormal(size_t v) {
        // A given normal wins even at a crease; a zero one counts as not given.
        if (!given_.empty() && given_[v] != Vec3f{}) {
            normals[v] = given_[v];
            return true;
        }
        Vec3f sum;
        for (const uint32_t face : vertexFaces_[v])
            sum = sum + faceNormals_[face];
        normals[v] = normalised(sum);
        for (const uint32_t face : vertexFaces_[v])
            if (faceNormals_[face] != Vec3f{} && dot(faceNormals_[face], normals[v]) < nearMean_)
                return false;
        return true;
    }

    // Gives each face at the vertex the mean normal of itself and of the faces within the crease
    // angle of it; faces whose results agree share a vertex. At the corner of a cube with a crease
    // angle of 60 the three faces are too far apart, so the first keeps v and two vertices are
    // added.
    void split(size_t v, std::vector<int32_t>& corners) {
        made_.clear();
        for (const uint32_t face : vertexFaces_[v]) {
            Vec3f sum = faceNormals_[face];
            for (const uint32_t other : vertexFaces_[v])
                if (other != face && dot(faceNormals_[face], faceNormals_[other]) >= threshold_)
                    sum = sum + faceNormals_[other];
            const Vec3f normal = normalised(sum);
            // Normals less than about 0.26 degrees apart count as the same.
            auto known = std::ranges::find_if(made_, [&](uint32_t w) { return dot(normals[w], normal) > 0.99999f; });
            uint32_t vertex;
            if (known != made_.end()) {
                vertex = *known;
            } else {
                // The first normal keeps the old number, so that v stays in use and only further
                // ones need new vertices.
                vertex = made_.empty() ? static_cast<uint32_t>(v) : static_cast<uint32_t>(normals.size());
                if (made_.empty()) {
                    normals[v] = normal;
                } else {
                    normals.push_back(normal);
                    originals.push_back(static_cast<uint32_t>(v));
                }
                made_.push_back(vertex);
            }
            // A face's entries begin with its number of corners, which is skipped here.
            const size_t start = faces_.start(face) + 1;
            // No stop at the first match: a face may name the vertex more than once.
            for (size_t i = 0; i < faces_[face].size(); ++i)
                if (faces_[face][i] == static_cast<int32_t>(v))
                    corners[start + i] = static_cast<int32_t>(vertex);
        }
    }

    const FaceList& faces_;
    std::span<const Vec3f> faceNormals_, given_;
    VertexFaces vertexFaces_;
    float threshold_, nearMean_;
    std::vector<uint32_t> made_;
};

// The colours between the map's first and last value; entries above 1 are single colours that belong to no scale.
struct ColourScale {
    float first = 0, last = 0;
    BigVector<Rgba> table;

    explicit ColourScale(const ColourSource& source) {
        if (!source.colours || source.colours->isEmpty())
            return;
        // The last entry not above 1 ends the scale, which takes the entries to be in ascending
        // order.
        first = last = source.colours->entries().front()[0];
        for (const auto& entry : source.colours->entries())
            if (entry[0] <= 1)
                last = entry[0];
        // Without a range the table stays empty. Users must test for that before they call
        // placeOf, which divides by last - first.
        if (!(last > first))
            return;
        constexpr size_t size = 1024;
        // Takes the map alone, without the source's other settings.
        ColourSource opaque{source.colours};
        // Dividing by size - 1 puts the first entry exactly at `first` and the last one at `last`.
        for (size_t i = 0; i < size; ++i)
            table.push_back(opaque.at(first + (last - first) * static_cast<float>(i) / (size - 1)));
    }
    float placeOf(float value) const {
        // On a scale from 0 to 0.5 the value 0.25 lies at 0.5, and 0.8 is held at 1. Single
        // colours and missing values get -1, which tells the back end to interpolate colours
        // instead.
        return value == unsetValue || value > 1 ? -1.f : limited((value - first) / (last - first), 0.f, 1.f);
    }
};

// Where a smooth face has a single colour, its corners with values on the scale become vertices of its own. Gives the
// values of all vertices that were added to those of the shapes.
std::vector<float> separateSingleColours(const FaceList& faces, std::span<const int32_t> entries,
                                         const std::vector<float>& values, CreaseNormals& smooth) {
    // Runs parallel to smooth.originals: first the copies made at creases, with the values of
    // their originals, then those made here.
    std::vector<float> added;
    for (const uint32_t original : smooth.originals)
        added.push_back(values[original]);
    if (std::ranges::none_of(values, isSingleColour))
        return added;
    // Without creases there is no corner list yet, and `entries` can't be changed.
    if (smooth.corners.empty())
        smooth.corners.assign(entries.begin(), entries.end());
    std::map<std::pair<int32_t, float>, int32_t> copies; // of a vertex, in a colour
    for (size_t face = 0; face < faces.size(); ++face) {
        const auto polygon = faces[face];
        // The mean is the single colour itself as soon as one corner has one.
        const float colour = mean({values}, polygon);
        for (size_t i = 0; isSingleColour(colour) && i < polygon.size(); ++i) {
            const auto original = static_cast<uint32_t>(polygon[i]);
            if (isSingleColour(values[original]))
                continue;
            // This may already be a copy made at a crease. It is the key below, so that a new copy
            // keeps the normal of its side, and faces that share both corner and colour share the
            // copy.
            int32_t& corner = smooth.corners[faces.start(face) + 1 + i];
            const auto [copy, isNew] =
                copies.try_emplace({corner, colour}, static_cast<int32_t>(smooth.normals.size()));
            if (isNew) {
                // Copied first, since push_back may move the element that it is given.
                smooth.normals.push_back(Vec3f(smooth.normals[static_cast<size_t>(corner)]));
                smooth.originals.push_back(original);
                added.push_back(colour);
            }
            corner = copy->second;
        }
    }
    return added;
}

// How far the corners lie from a plane through the first.
float findBend(std::span<const yol::Triplet> corners) {
    yol::Triplet normal;
    // The cross products of the fan add up to a normal for the whole polygon, twice as long as its
    // area.
    for (size_t i = 2; i < corners.size(); ++i)
        normal += (corners[i - 1] - corners[0]).cross(corners[i] - corners[0]);
    float most = 0;
    for (const yol::Triplet& corner : corners)
        most = std::max(most, std::fabs((corner - corners[0]).dot(normal)));
    // The distances still hold the length of the normal as a factor. Without an area they are all
    // 0, and the test avoids dividing 0 by 0. A unit square whose corner opposite the first is
    // raised by 0.1 gives about 0.05.
    return most > 0 ? most / normal.length() : 0;
}

// How far a round surface with these normals at the corners rises above the faces' edges.
float findArc(const FaceList& faces, std::span<const int32_t> corners, std::span<const Vec3f> positions,
              std::span<const Vec3f> normals) {
    std::vector<float> highest((faces.size() + grain - 1) / grain);
    yol::parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        float& most = highest[begin / grain];
        for (size_t face = begin; face < end; ++face) {
            const auto polygon = faces[face];
            const size_t first = faces.start(face) + 1;
            for (size_t i = 0; i < polygon.size(); ++i) {
                const Vec3f edge = positions[static_cast<size_t>(polygon[(i + 1) % polygon.size()])] -
                                   positions[static_cast<size_t>(polygon[i])];
                // With an edge of length L that leaves the surface at a small angle a, the product
                // is L sin a, and the arc rises by about a quarter of it. On a circle of radius 1
                // an edge of length 1 gives 0.5 / 4 = 0.125; the true height is 0.134. The normals
                // are those of the split vertices, so that a sharp crease doesn't count as
                // roundness.
                most = std::max(most, std::abs(dot(edge, normals[static_cast<size_t>(corners[first + i])])) / 4);
            }
        }
    });
    // ranges::max must not be given an empty list, as there is without faces.
    return highest.empty() ? 0 : std::ranges::max(highest);
}

// Triangles of all faces, with the vertices that `corners` names (laid out as the face list).
void cutIntoTriangles(const FaceList& faces, std::span<const int32_t> corners, std::span<const Vec3f> positions,
                      OwnedFaceMesh& out) {
    // Triangles need no cutting: each takes four entries, its count and three corners.
    // triangleFaces stays empty, which means that triangle and face have the same number, and the
    // bend stays 0.
    if (faces.uniformSize() == 3) {
        out.triangles.resize(3 * faces.size());
        yol::parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
            for (size_t face = begin; face < end; ++face)
                for (size_t i = 0; i < 3; ++i)
                    out.triangles[3 * face + i] = static_cast<uint32_t>(corners[4 * face + 1 + i]);
        });
        return;
    }
    const size_t blocks = (faces.size() + grain - 1) / grain;
    // The first pass counts the triangles of each block one place further on, so that the sums
    // become the places where blocks begin: 10 and 20 triangles give 0, 10, 30. Each block can
    // then write its own part without a lock.
    std::vector<size_t> offsets(blocks + 1);
    yol::parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face)
            offsets[begin / grain + 1] += std::max<size_t>(faces[face].size(), 2) - 2;
    });
    std::partial_sum(offsets.begin(), offsets.end(), offsets.begin());
    out.triangles.resize(3 * offsets.back());
    out.triangleFaces.resize(offsets.back());
    std::vector<float> bends(blocks);
    yol::parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        size_t at = offsets[begin / grain];
        std::vector<yol::Triplet> points;
        std::vector<std::array<uint32_t, 3>> cut;
        for (size_t face = begin; face < end; ++face) {
            const auto polygon = faces[face];
            const size_t first = faces.start(face) + 1;
            points.clear();
            for (const int32_t v : polygon) {
                const Vec3f p = positions[static_cast<size_t>(v)];
                points.emplace_back(p.x, p.y, p.z);
            }
            const size_t start = yol::findFirstCorner(points);
            std::ranges::rotate(points, points.begin() + static_cast<std::ptrdiff_t>(start));
            yol::triangulate(points, cut);
            bends[begin / grain] = std::max(bends[begin / grain], findBend(points));
            for (const auto& triangle : cut) {
                for (size_t i = 0; i < 3; ++i)
                    out.triangles[3 * at + i] =
                        static_cast<uint32_t>(corners[first + (triangle[i] + start) % polygon.size()]);
                out.triangleFaces[at++] = static_cast<uint32_t>(face);
            }
        }
    });
    for (const float bend : bends)
        out.mesh.bend = std::max(out.mesh.bend, bend);
}

} // namespace

// `entries` must be the array that `faces` was made from, since the new corner list keeps its
// layout. That list comes back empty when no vertex was split.
CreaseNormals creaseNormals(const FaceList& faces, std::span<const int32_t> entries, std::span<const Vec3f> faceNormals,
                            size_t numVertices, float creaseAngle, std::span<const Vec3f> given) {
    SmoothNormals smooth(faces, faceNormals, numVertices, creaseAngle, given);
    std::vector<int32_t> corners;
    smooth.make(numVertices, corners, entries);
    return {std::move(smooth.normals), std::move(smooth.originals), std::move(corners)};
}

namespace {

// The polygons to be drawn with what is known of them.
struct Faces {
    FaceList list;
    // What `list` was made from; it also serves as the corner list as long as no vertex is split.
    std::span<const int32_t> entries;
    Values values;
    std::span<const float> normals;
};

// The steps build on each other: splitting needs the face normals, the colours need the final
// vertices, and the triangles need the final corner list. The spans of the mesh are set once the
// vectors behind them no longer grow.
std::unique_ptr<OwnedFaceMesh> buildFaces(const Shapes& shapes, const Faces& faces, const ColourSource& source,
                                          const FaceMeshOptions& options) {
    auto out = std::make_unique<OwnedFaceMesh>();
    giveLife(*out);
    const auto positions = asPoints(std::span(shapes.vertices));
    FaceMesh& mesh = out->mesh;
    // The vertices as given are enough, because those added later repeat their positions.
    mesh.bounds = boxOf(positions);
    mesh.positions = positions;

    // Given normals count only when there are three numbers for each face; otherwise they are
    // computed from the positions.
    if (faces.normals.size() == 3 * faces.list.size())
        out->faceNormals.assign(asPoints(faces.normals).begin(), asPoints(faces.normals).end());
    else
        out->faceNormals = faceNormals(faces.list, positions);

    const Values vertexValues{shapes.vertexValues, shapes.vertexValue};
    const Values transparencies{shapes.vertexTransparencies};
    // Whether colours follow values that differ between vertices; a fixed colour or one value for
    // all rules that out.
    const bool variesByValue =
        !source.hasFixedColour() && !shapes.vertexValues.empty() && shapes.vertexValue == unsetValue;
    const bool areGiven = shapes.vertexNormals.size() == shapes.vertices.size();
    CreaseNormals smooth =
        creaseNormals(faces.list, faces.entries, out->faceNormals, positions.size(), options.creaseAngle,
                      areGiven ? asPoints(std::span(shapes.vertexNormals)) : std::span<const Vec3f>());
    // Measured before the smooth normals are dropped, since flat shading too stands for a round
    // surface.
    mesh.arc = findArc(faces.list, smooth.corners.empty() ? faces.entries : smooth.corners, positions, smooth.normals);
    std::vector<float> addedValues; // of the vertices that were split
    if (!options.smooth) {
        // Flat shading needs no normals at vertices, and so no split ones: the corners are again
        // those of `entries`.
        smooth = {};
    } else {
        if (variesByValue)
            addedValues = separateSingleColours(faces.list, faces.entries, shapes.vertexValues, smooth);
        out->normals = std::move(smooth.normals);
        mesh.normals = out->normals;
    }
    if (!smooth.originals.empty()) {
        // Positions are copied only when vertices were added; otherwise the mesh reads those of
        // the shapes.
        out->positions.assign(positions.begin(), positions.end());
        for (const uint32_t v : smooth.originals)
            out->positions.push_back(positions[v]);
        mesh.positions = out->positions;
    }

    const std::vector<float> none;
    if (options.smooth && (variesByValue || transparencies.any())) {
        const size_t n = positions.size();
        const auto valueOf = [&](size_t i) {
            // Added vertices lie beyond the shapes' list, so with differing values theirs come
            // from addedValues; a value shared by all vertices holds for them too. Without vertex
            // values the faces' common one is used.
            return !vertexValues.any()       ? faces.values.all
                   : variesByValue && i >= n ? addedValues[i - n]
                                             : vertexValues[i];
        };
        out->colours = colourItems(mesh.positions.size(), [&](size_t i) {
            return source.at(valueOf(i), transparencies[i < n ? i : smooth.originals[i - n]]);
        });
        ColourScale scale(source);
        // Colours are kept beside the values, for corners off the scale and for the alpha.
        if (variesByValue && !scale.table.empty()) {
            out->values.resize(mesh.positions.size());
            yol::parallelFor(out->values.size(), grain, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    out->values[i] = scale.placeOf(valueOf(i));
            });
            out->colourTable = std::move(scale.table);
        }
    } else {
        // Here smooth shading lets a value of the vertices win over those of the faces, by passing
        // an empty list as the faces' own. Flat shading takes the faces' values first and the mean
        // of the corners otherwise.
        out->faceColours =
            colourElements(faces.list.size(), options.smooth && vertexValues.any() ? Values{none} : faces.values,
                           vertexValues, transparencies, source, [&](size_t face) { return faces.list[face]; });
    }
    // Polygons name the vertices as given, so `positions` fit them; only the triangles written out
    // use the split corners.
    cutIntoTriangles(faces.list, smooth.corners.empty() ? faces.entries : smooth.corners, positions, *out);
    if (options.outlines)
        for (size_t face = 0; face < faces.list.size(); ++face) {
            const auto polygon = faces.list[face];
            // The last corner joins the first. An edge between two faces is listed once for each
            // of them.
            for (size_t i = 0; i < polygon.size(); ++i)
                out->outlines.insert(out->outlines.end(), {static_cast<uint32_t>(polygon[i]),
                                                           static_cast<uint32_t>(polygon[(i + 1) % polygon.size()])});
        }
    mesh.colours = out->colours;
    mesh.values = out->values;
    mesh.colourTable = out->colourTable;
    mesh.faceColours = out->faceColours;
    mesh.faceNormals = out->faceNormals;
    mesh.triangles = out->triangles;
    mesh.triangleFaces = out->triangleFaces;
    mesh.outlines = out->outlines;
    return out;
}

} // namespace

std::unique_ptr<OwnedFaceMesh> buildFaceMesh(const Shapes& shapes, const ColourSource& source,
                                             const FaceMeshOptions& options) {
    return buildFaces(shapes,
                      {FaceList(shapes.numFaces, shapes.faces),
                       shapes.faces,
                       {shapes.faceValues, shapes.faceValue},
                       shapes.faceNormals},
                      source, options);
}

std::unique_ptr<OwnedFaceMesh> buildFaceMesh(const Shapes& shapes, int numFaces, std::span<const int32_t> faces,
                                             const ColourSource& source, const FaceMeshOptions& options) {
    // The polygons come without values or normals: normals are computed, and colours follow the
    // vertices. The empty list must be a variable, since Values keeps a reference to it until the
    // mesh is done.
    const std::vector<float> none;
    return buildFaces(shapes, {FaceList(numFaces, faces), faces, {none}, {}}, source, options);
}

namespace {

// Along a segment only colours of the scale are seen, as on faces: a long way through the scale goes by points between.
// And single colours don't mix: a segment that has one at an end has it everywhere.
class ColouredLines {
  public:
    // `out` must already have its positions, segments and one colour per vertex, because split
    // reads and extends them.
    ColouredLines(const Values& values, const Values& transparencies, const ColourSource& source, OwnedLineMesh& out)
        : values_(values), transparencies_(transparencies), source_(source), out_(out) {}

    void split() {
        // The span stays on the segments as given, so the loop doesn't visit those that it
        // appends.
        const std::span<const uint32_t> segments = out_.mesh.segments;
        for (size_t i = 0; i + 1 < segments.size(); i += 2) {
            const float from = values_[segments[i]], to = values_[segments[i + 1]];
            const bool isSingle = isSingleColour(from), areAlike = isSingle == isSingleColour(to);
            // Nothing to do when both ends are single colours or the way between the values is
            // short enough.
            if (areAlike && (isSingle || std::fabs(to - from) <= longestWay))
                continue;
            // The lists are copied at the first segment that changes; without one the mesh goes on
            // reading the shapes.
            if (out_.segments.empty()) {
                out_.positions.assign(out_.mesh.positions.begin(), out_.mesh.positions.end());
                out_.normals.assign(out_.mesh.normals.begin(), out_.mesh.normals.end());
                out_.segments.assign(segments.begin(), segments.end());
            }
            if (areAlike)
                addPointsBetween(i, static_cast<int>(std::ceil(std::fabs(to - from) / longestWay)));
            else
                repeat(out_.segments[isSingle ? i + 1 : i], out_.segments[isSingle ? i : i + 1]);
        }
        if (!out_.segments.empty()) {
            out_.mesh.positions = out_.positions;
            out_.mesh.normals = out_.normals;
            out_.mesh.segments = out_.segments;
        }
    }

  private:
    static constexpr float longestWay = 1 / 16.f;

    // The vertex once more, in the colour of another.
    void repeat(uint32_t& vertex, uint32_t coloured) {
        // Both are copied before add, whose push_back may move them. `vertex` itself refers to the
        // list of segments, which add leaves alone.
        add(Vec3f(out_.positions[vertex]), Rgba(out_.colours[coloured]), vertex);
        // Only this segment takes the new vertex; others that meet here keep the old one and its
        // colour.
        vertex = static_cast<uint32_t>(out_.positions.size() - 1);
    }

    // The segment's own entry becomes the first piece and the others are appended: with points p
    // and q between, it turns into from-p, followed by p-q and q-to. There must be at least two
    // pieces, or `to` would be appended without a partner.
    void addPointsBetween(size_t segment, int pieces) {
        const uint32_t from = out_.segments[segment], to = out_.segments[segment + 1];
        const auto between = [](const auto& a, const auto& b, float part) { return (1 - part) * a + part * b; };
        for (int i = 1; i < pieces; ++i) {
            const float part = static_cast<float>(i) / static_cast<float>(pieces);
            const float transparency =
                transparencies_.any() ? between(transparencies_[from], transparencies_[to], part) : unsetValue;
            add(between(out_.positions[from], out_.positions[to], part),
                source_.at(between(values_[from], values_[to], part), transparency), from);
            const auto added = static_cast<uint32_t>(out_.positions.size() - 1);
            if (i == 1)
                out_.segments[segment + 1] = added;
            else
                out_.segments.push_back(added);
            out_.segments.push_back(added);
        }
        out_.segments.push_back(to);
    }

    void add(Vec3f position, Rgba colour, uint32_t neighbour) {
        out_.positions.push_back(position);
        out_.colours.push_back(colour);
        // Lists without normals stay without; otherwise a new point takes the normal of the vertex
        // it came from.
        if (!out_.normals.empty())
            out_.normals.push_back(Vec3f(out_.normals[neighbour]));
    }

    const Values &values_, &transparencies_;
    const ColourSource& source_;
    OwnedLineMesh& out_;
};

} // namespace

std::unique_ptr<OwnedLineMesh> buildLineMesh(const Shapes& shapes, const ColourSource& source, bool byVertex) {
    auto out = std::make_unique<OwnedLineMesh>();
    giveLife(*out);
    LineMesh& mesh = out->mesh;
    mesh.positions = asPoints(std::span(shapes.vertices));
    mesh.bounds = boxOf(mesh.positions);
    // Vertex numbers aren't negative, so the signed ones can be read as unsigned without a copy.
    mesh.segments = {reinterpret_cast<const uint32_t*>(shapes.lineSegs.data()), shapes.lineSegs.size()};
    if (shapes.numFaces == 0 && shapes.vertexNormals.size() == shapes.vertices.size()) // else they are those of faces
        mesh.normals = asPoints(std::span(shapes.vertexNormals));

    const Values vertexValues{shapes.vertexValues, shapes.vertexValue};
    const Values lineValues{shapes.lineValues, shapes.lineValue};
    const Values transparencies{shapes.vertexTransparencies};
    if (byVertex && !source.hasFixedColour() && !shapes.vertexValues.empty()) {
        out->colours =
            colourItems(mesh.positions.size(), [&](size_t v) { return source.at(vertexValues[v], transparencies[v]); });
        mesh.colours = out->colours;
        ColouredLines(vertexValues, transparencies, source, *out).split();
    } else {
        const std::vector<float> none;
        // As with faces, `byVertex` lets a common value of the vertices win over the segments'
        // own.
        out->segmentColours = colourElements(
            mesh.segments.size() / 2, byVertex && vertexValues.any() ? Values{none} : lineValues, vertexValues,
            transparencies, source, [&](size_t i) { return std::span(shapes.lineSegs).subspan(2 * i, 2); });
    }
    // Set again, because split may have lengthened the list and so moved it.
    mesh.colours = out->colours;
    mesh.segmentColours = out->segmentColours;
    return out;
}

std::unique_ptr<OwnedPointMesh> buildPointMesh(std::span<const Vec3f> positions, const std::vector<float>& values,
                                               const ColourSource& source, float valueOfAll) {
    auto out = std::make_unique<OwnedPointMesh>();
    giveLife(*out);
    // Not copied: the positions must outlive the mesh.
    out->mesh.positions = positions;
    out->mesh.bounds = boxOf(positions);
    const Values each{values, valueOfAll};
    // One colour is enough when it is fixed, when one value holds for all, or when there are no
    // values.
    const bool alike = source.hasFixedColour() || valueOfAll != unsetValue || values.empty();
    out->colours = colourItems(alike ? std::min<size_t>(1, positions.size()) : positions.size(),
                               [&](size_t i) { return source.at(each[i]); });
    out->mesh.colours = out->colours;
    return out;
}

// Projects each position along the texture's direction onto a plane and gives two coordinates for
// it, with the offset point at the picture's middle, 0.5 and 0.5.
BigVector<float> projectTexture(const TextureRecord& texture, QSize picture, std::span<const Vec3f> positions) {
    const Vec3f d{texture.direction[0], texture.direction[1], texture.direction[2]};
    // The helper must not be parallel to the direction, or the cross product would vanish; so
    // directions near the y axis get another one. The direction (0, 0, 1) gives x as across and y
    // as up.
    const Vec3f k = std::abs(d.y) > 0.9f ? Vec3f{0, 0, -1} : Vec3f{0, -1, 0};
    const Vec3f across = normalised(cross(d, k)), up = normalised(cross(d, across));
    // A picture without size counts as one pixel, which avoids dividing by zero.
    const float w = static_cast<float>(std::max(picture.width(), 1)),
                h = static_cast<float>(std::max(picture.height(), 1));
    const float size = texture.scale != 0 ? 1 / texture.scale : 1;
    // Keeps the picture's proportions: with scale 4, one of 200 by 100 pixels spans 4 units across
    // and 2 upwards, since sx is 1/4 and sy is 1/2.
    const float sx = w < h ? size * h / w : size, sy = h < w ? size * w / h : size;
    const float angle = texture.angle * std::numbers::pi_v<float> / 180, c = std::cos(angle), s = std::sin(angle);
    BigVector<float> coordinates(2 * positions.size());
    yol::parallelFor(positions.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const float x = dot(across, positions[i]) - texture.offset[0],
                        y = dot(up, positions[i]) - texture.offset[1];
            coordinates[2 * i] = 0.5f + sx * (c * x - s * y);
            coordinates[2 * i + 1] = 0.5f + sy * (s * x + c * y);
        }
    });
    return coordinates;
}
