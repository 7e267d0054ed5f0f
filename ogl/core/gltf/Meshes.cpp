// Faces and lines as primitives. Values on the colour scale become coordinates into a texture of the colour map; all
// other colours belong to materials, so that elements are sorted by them.

#include "ogl/core/ColourSource.h"
#include "ogl/core/FaceList.h"
#include "ogl/core/gltf/Exporter.h"
#include "ogl/core/Graphics.h"
#include "ogl/core/MeshBuilder.h"
#include "yol/DataHandling/triangulate.h"

#include <numeric>

namespace GraphicsGLTF {

namespace {

// Turns shapes into primitives that share materials and have 16-bit indices. Each kind of drawing
// is first brought into the common form of Elements, which convertElements groups by colour: one
// group if a single value holds for them all, otherwise those on the scale and then a group for
// each set of values beyond it. emitElements makes the material of a group and fills the
// converter's current vertex set, which finishSet stores as a primitive whenever it is full and at
// the end of the group. The Exporter functions at the end choose which shapes go through a
// Converter and with which Look, and collect the primitives.
constexpr size_t mostVertices = 65535; // of a primitive: indices have 16 bits

// Triangles, lines or points.
struct Elements {
    // Corners per element: 3, 2 or 1. The length of `vertices` is a multiple of it, since size()
    // and operator[] cut the list into runs of this length.
    size_t corners = 3;
    BigVector<uint32_t> vertices;
    BigVector<uint32_t> owners; // the face of each triangle; none: every element is its own
    bool smooth = false;
    std::span<const float> values; // per face or line
    float constant = unsetValue;
    std::array<float, 3> ownColour{-1, -1, -1};

    // Spans only: whoever fills them keeps the arrays alive until convertElements has returned.
    // Vertex normals are looked up by the split index, face normals by the owner.
    std::span<const Vec3f> vertexNormals, faceNormals;
    std::span<const uint32_t> originals; // of vertices that were split at creases

    size_t size() const { return vertices.size() / corners; }
    std::span<const uint32_t> operator[](size_t i) const { return std::span(vertices).subspan(i * corners, corners); }
    size_t ownerOf(size_t i) const { return owners.empty() ? i : owners[i]; }
};

// Flat, convex faces become fans around their last corner. `corners` is laid out as the list of faces.
void triangulateFaces(const FaceList& faces, std::span<const int32_t> corners, std::span<const Vec3f> positions,
                      Elements& triangles) {
    // Both lists are kept outside the loop so that their memory serves all faces.
    std::vector<yol::Triplet> points;
    std::vector<std::array<uint32_t, 3>> cut;
    triangles.vertices.reserve(3 * faces.size());
    for (size_t face = 0; face < faces.size(); ++face) {
        const auto n = static_cast<uint32_t>(faces[face].size());
        points.clear();
        for (const int32_t vertex : faces[face]) {
            // Positions are read through the face list itself, not through `corners`, because the
            // latter may name split vertices, which lie beyond the end of `positions`.
            const Vec3f p = positions[static_cast<size_t>(vertex)];
            points.emplace_back(p.x, p.y, p.z);
        }
        cut.clear();
        if (yol::isFan(points)) {
            // A quad (n = 4) gives {3, 1, 2} and then {3, 0, 1}: both keep the direction of the
            // face. With fewer than three corners the loop yields nothing.
            for (uint32_t k = n; k >= 3; --k)
                cut.push_back({n - 1, k - 3, k - 2});
        } else {
            yol::triangulate(points, cut);
        }
        for (const auto& triangle : cut) {
            // The triangles name corners within the face. In the list each face is preceded by its
            // number of corners, hence the 1 that is added to its start. This works for both lists
            // only because they have the same layout.
            for (const uint32_t corner : triangle)
                triangles.vertices.push_back(static_cast<uint32_t>(corners[faces.start(face) + 1 + corner]));
            // Where all faces are triangles, the number of a triangle is that of its face, and
            // ownerOf does without a list.
            if (faces.uniformSize() != 3)
                triangles.owners.push_back(static_cast<uint32_t>(face));
        }
    }
}

// The values beyond the colour scale that an element has, ascending and without repeats. The rest is unset: all of it
// for an element on the scale.
using SingleColours = std::array<float, 3>;
constexpr SingleColours onScale{unsetValue, unsetValue, unsetValue};

// Elements of one material: where their texture coordinates come from.
struct Colouring {
    Look look;
    const Texture* map = nullptr;
    SingleColours singles = onScale;
};

// Holds references to the shapes and the colour map, so both have to outlive it; the primitives
// belong to the exporter's store and outlive the converter. Anchors and point sizes are to be set
// before the first convert call, as they are read while vertices are emitted. Several convert
// calls may follow each other: their primitives add up in that order.
class Converter {
  public:
    Converter(Exporter& exporter, const Shapes& shapes, const ColorMap& colours, const TransparencyMap* transparencies)
        : exporter_(exporter), shapes_(shapes), positions_(asPoints(std::span(shapes.vertices))), colours_(colours),
          transparencies_(transparencies && !transparencies->isEmpty() && !shapes.vertexTransparencies.empty()
                              ? transparencies
                              : nullptr) {}

    std::vector<const Primitive*> primitives;
    std::span<const Anchor> anchors;   // of anchored drawings, per vertex
    std::span<const float> pointSizes; // per vertex, or none

    void convertFaces(const ObjectAttributes& a, Look look, bool wantsNormals) {
        if (shapes_.faces.empty())
            return;
        const FaceList faces(shapes_.numFaces, shapes_.faces);
        Elements triangles = trianglesFor(a);
        triangles.values = shapes_.faceValues;
        triangles.constant = shapes_.faceValue;
        // These two own the normals that the spans in `triangles` point to, so they have to live
        // until the end of the function.
        BigVector<Vec3f> computed;
        CreaseNormals creases;
        if (wantsNormals) {
            if (shapes_.faceNormals.empty())
                computed = faceNormals(faces, positions_);
            triangles.faceNormals = computed.empty() ? asPoints(std::span(shapes_.faceNormals)) : computed;
            // Only smooth faces get normals per vertex. For flat ones `creases` stays empty, the
            // faces keep their own corner list, and emitElement takes the normal of the owner.
            if (a.smoothFaces)
                creases = creaseNormals(faces, shapes_.faces, triangles.faceNormals, positions_.size(), a.creaseAngle,
                                        asPoints(std::span(shapes_.vertexNormals)));
            triangles.vertexNormals = creases.normals;
            triangles.originals = creases.originals;
        }
        triangulateFaces(faces, creases.corners.empty() ? shapes_.faces : creases.corners, positions_, triangles);
        look.vertexNormals = wantsNormals;
        convertElements(triangles, look);
    }

    // `entries` has the layout of a face list and holds `count` faces. No values or normals are
    // set, so the colour comes from the object's own colour or the values per vertex.
    void convertFaceSet(const ObjectAttributes& a, const Look& look, int count, std::span<const int32_t> entries) {
        Elements triangles = trianglesFor(a);
        triangulateFaces(FaceList(count, entries), entries, positions_, triangles);
        convertElements(triangles, look);
    }

    void convertLines(const ObjectAttributes& a, Look look) {
        Elements lines;
        lines.corners = 2;
        lines.vertices.assign(shapes_.lineSegs.begin(), shapes_.lineSegs.end());
        lines.smooth = a.smoothLines;
        lines.values = shapes_.lineValues;
        lines.constant = shapes_.lineValue;
        lines.ownColour = a.lineColour;
        look.mode = webgl::lines;
        convertElements(lines, look);
    }

    // Faces that are drawn as nothing but their edges.
    void convertOutlines(const ObjectAttributes& a, Look look) {
        Elements edges;
        edges.corners = 2;
        const FaceList faces(shapes_.numFaces, shapes_.faces);
        for (size_t face = 0; face < faces.size(); ++face)
            for (size_t i = 0, n = faces[face].size(); i < n; ++i) {
                // The last corner is joined to the first: a triangle gives 0-1, 1-2 and 2-0. An
                // edge between two faces appears once for each, as the faces may differ in value;
                // the owner recorded below leads to it.
                for (const size_t corner : {i, (i + 1) % n})
                    edges.vertices.push_back(static_cast<uint32_t>(faces[face][corner]));
                edges.owners.push_back(static_cast<uint32_t>(face));
            }
        edges.smooth = a.smoothFaces;
        edges.values = shapes_.faceValues;
        edges.constant = shapes_.faceValue;
        edges.ownColour = a.faceColour;
        look.mode = webgl::lines;
        convertElements(edges, look);
    }

    void convertPoints(const ObjectAttributes& a, Look look) {
        Elements points;
        points.corners = 1;
        // Vertices whose size is zero or less are left out here, so they take no room in the
        // vertex sets.
        for (uint32_t i = 0; i < positions_.size(); ++i)
            if (pointSizes.empty() || pointSizes[i] > 0)
                points.vertices.push_back(i);
        // A point has one corner, so there is nothing to average. Being smooth lets it prefer the
        // values per vertex to the constant, for which the first face value stands in if faces
        // have values.
        points.smooth = true;
        points.constant = shapes_.faceValues.empty() ? shapes_.faceValue : shapes_.faceValues.front();
        points.ownColour = a.faceColour;
        look.mode = webgl::points;
        look.hasSizes = !pointSizes.empty();
        convertElements(points, look);
    }

  private:
    static Elements trianglesFor(const ObjectAttributes& a) {
        Elements triangles;
        triangles.smooth = a.smoothFaces;
        triangles.ownColour = a.faceColour;
        return triangles;
    }

    // --- Colours ---

    Rgba colourAt(float value, const Elements& elements, const Look& look) const {
        // An element colour of its own is handed to the source along with the map, so an unset
        // value from uniformValue still ends in a definite colour. Only lines of a placed drawing
        // are then adapted to be readable.
        const Graphics& screen = exporter_.screen();
        const Rgba colour = screen.ConvertColor(
            ColourSource{&colours_, nullptr, elements.ownColour, 0, screen.FurnitureColour()}.at(value));
        const bool isStroke = look.placement && look.mode == webgl::lines;
        return isStroke ? screen.ReadableColour(colour) : colour;
    }

    // The one value that colours all elements, which may be unset; none when they differ.
    std::optional<float> uniformValue(const Elements& elements) const {
        // An own colour overrules all values, and without a colour map values mean nothing, so
        // everything fits in one group.
        if (elements.ownColour[0] >= 0 || colours_.isEmpty())
            return unsetValue;
        const bool byVertex = !shapes_.vertexValues.empty(), byElement = !elements.values.empty();
        // The order sets the precedence. Smooth elements look at the vertices first, flat ones at
        // their own constant. A constant yields to a list of values per vertex only on smooth
        // elements.
        if (elements.smooth && shapes_.vertexValue != unsetValue)
            return shapes_.vertexValue;
        if (elements.constant != unsetValue && !(elements.smooth && byVertex))
            return elements.constant;
        // From here on at least one list of values is known to exist, which atCorners and valuesOf
        // rely on when they index it.
        if (byVertex || byElement)
            return std::nullopt;
        return shapes_.vertexValue;
    }

    // Indices from positions_.size() on denote split vertices. With 8 positions, index 9 is a copy
    // of the vertex originals[1]. Everything stored per vertex of the shapes has to be looked up
    // through this.
    size_t originalOf(const Elements& elements, uint32_t vertex) const {
        return vertex < positions_.size() ? vertex : elements.originals[vertex - positions_.size()];
    }

    // What the corners of an element have of values per vertex: each its own, or on a flat element their mean.
    std::array<float, 3> atCorners(const std::vector<float>& values, const Elements& elements, size_t i) const {
        std::array<float, 3> result{};
        for (size_t c = 0; c < elements.corners; ++c)
            result[c] = values[originalOf(elements, elements[i][c])];
        // Slots beyond the corners are zero and do not disturb the sum: a line with 0.2 and 0.6
        // gives (0.2 + 0.6 + 0) / 2 = 0.4 at both ends.
        if (!elements.smooth)
            result.fill((result[0] + result[1] + result[2]) / static_cast<float>(elements.corners));
        return result;
    }

    // Values per element give way only to values per vertex on smooth elements. valuesOf and
    // singleColoursOf both ask here, so that grouping and coordinates go by the same values.
    bool takesOwnValues(const Elements& elements) const {
        return !elements.values.empty() && !(elements.smooth && !shapes_.vertexValues.empty());
    }

    std::array<float, 3> valuesOf(const Elements& elements, size_t i) const {
        if (!takesOwnValues(elements))
            return atCorners(shapes_.vertexValues, elements, i);
        const float own = elements.values[elements.ownerOf(i)];
        return {own, own, own};
    }

    SingleColours singleColoursOf(const Elements& elements, size_t i) const {
        SingleColours singles = onScale;
        size_t count = 0;
        const auto note = [&](float value) {
            // An unset value is not noted even if it is above 1, because it is found in a free
            // slot. There is always one, as an element has at most three corners, and for the same
            // reason `count` cannot pass the end.
            if (value > 1 && std::ranges::find(singles, value) == singles.end())
                singles[count++] = value;
        };
        if (takesOwnValues(elements))
            note(elements.values[elements.ownerOf(i)]);
        else
            for (const uint32_t vertex : elements[i])
                note(shapes_.vertexValues[originalOf(elements, vertex)]);
        // A flat element can show only one colour, so several single values are replaced by the
        // mean of all corners: 2, 3 and 4 become 3.
        if (count > 1 && !elements.smooth)
            return {valuesOf(elements, i)[0], unsetValue, unsetValue};
        // Corners 3, 2 and 2, 3 thereby get the same key and share a material. It needs unsetValue
        // to be greater than the values, so that free slots stay at the end, where blendTexture
        // stops.
        if (count > 1)
            std::ranges::sort(singles);
        return singles;
    }

    // Made at the first request and then kept, so that a converter whose elements are all in one
    // colour never asks for it.
    const Texture* scaleTexture() {
        if (!scale_)
            scale_ = exporter_.makeColourMapTexture(&colours_, transparencies_, exporter_.currentLegendRange);
        return scale_;
    }
    // Stays null without transparencies. Elements in one colour use it, since they may still fade
    // from vertex to vertex.
    const Texture* transparencyTexture() {
        if (!transparency_ && transparencies_)
            transparency_ = exporter_.makeColourMapTexture(nullptr, transparencies_, nullptr);
        return transparency_;
    }
    // For elements whose corners have different single colours: these at 0, 0.5 and 1.
    const Texture* blendTexture(const SingleColours& singles) {
        std::vector<float> entries;
        for (size_t i = 0; i < singles.size() && singles[i] != unsetValue; ++i) {
            // An entry is a place followed by its colour, four numbers in all. Singles 2 and 3
            // give entries at 0 and 0.5; the places have to agree with those in colourCoordinate.
            const auto [red, green, blue] = colours_.at(singles[i]);
            entries.insert(entries.end(), {0.5f * static_cast<float>(i), red, green, blue});
        }
        ColorMap blend;
        blend.SetEntries(entries);
        return exporter_.makeColourMapTexture(&blend, transparencies_, nullptr);
    }

    void convertElements(const Elements& elements, const Look& look) {
        const auto inOneColour = [&](float value) {
            Colouring colouring{look, transparencyTexture()};
            colouring.look.diffuse = colourAt(value, elements, look);
            return colouring;
        };
        // Returning here keeps empty drawings from creating materials, and guarantees that
        // emitElements gets no empty list.
        if (elements.size() == 0)
            return;
        if (const std::optional<float> value = uniformValue(elements)) {
            std::vector<uint32_t> all(elements.size());
            std::iota(all.begin(), all.end(), 0u);
            return emitElements(elements, all, inOneColour(*value));
        }
        std::vector<uint32_t> scaled;
        // The ordered map makes groups come out by ascending values, independent of the order of
        // the elements.
        std::map<SingleColours, std::vector<uint32_t>> setAside;
        for (uint32_t i = 0; i < elements.size(); ++i) {
            const SingleColours singles = singleColoursOf(elements, i);
            (singles == onScale ? scaled : setAside[singles]).push_back(i);
        }
        if (!scaled.empty())
            emitElements(elements, scaled, {look, scaleTexture()});
        // With a single value beyond the scale the whole element takes its colour, even if other
        // corners lie on the scale. Only two or more different ones need a texture to blend them.
        for (const auto& [singles, list] : setAside)
            emitElements(elements, list,
                         singles[1] == unsetValue ? inOneColour(singles[0])
                                                  : Colouring{look, blendTexture(singles), singles});
    }

    // --- Vertex sets ---

    static float colourCoordinate(float value, const Colouring& colouring) {
        // With singles 2 and 3, a corner of 3 gets 0.5 and one of 2 gets 0. A corner that matches
        // neither also gets 0, the colour of the lowest.
        if (colouring.singles != onScale)
            return value == colouring.singles[2] ? 1 : value == colouring.singles[1] ? 0.5f : 0;
        const Texture& map = *colouring.map;
        // Values are held to 0 to 1 and spread over the range. With a range of 100 to 300, 0.5
        // becomes 200. On a logarithmic map the range consists of exponents: 1 to 3 gives 2 and
        // hence 100.
        const float place = map.rangeMin + (map.rangeMax - map.rangeMin) * (value > 0 ? std::min(value, 1.f) : 0);
        return map.logarithmic ? std::pow(10.f, place) : place;
    }

    void emitElements(const Elements& elements, std::span<const uint32_t> list, Colouring colouring) {
        // The map goes in front of the other textures, and before makeMaterial, which sees only
        // what the look holds by then. `colouring` is a copy, so the caller's look stays as it
        // was.
        if (colouring.map)
            colouring.look.textures.insert(colouring.look.textures.begin(), colouring.map);
        const Material* material = exporter_.makeMaterial(colouring.look);
        // Room for split vertices too, since shared_ is indexed by the split index. It only grows;
        // old entries are told apart by their set number.
        if (elements.smooth)
            shared_.resize(std::max(shared_.size(), positions_.size() + elements.originals.size()));
        for (const uint32_t i : list) {
            // Tested before an element is begun, so that none is divided between two primitives. A
            // full set has 65535 vertices with indices up to 65534, which keeps the narrowing to
            // 16 bits in emitElement exact.
            if (set_.positions.size() / 3 + elements.corners > mostVertices)
                finishSet(colouring, material);
            emitElement(elements, i, colouring);
        }
        // The set has to be empty before another material begins. It holds at least one element
        // here, as a full set is closed only when another element follows.
        finishSet(colouring, material);
    }

    void emitElement(const Elements& elements, size_t i, const Colouring& colouring) {
        const int channels = colouring.map ? colouring.map->mapChannels : 0;
        // The channels are bits, so a map may carry colour, transparency or both. Values that no
        // channel needs stay zero and then never prevent sharing.
        const bool coloured = channels & Texture::colour, faded = channels & Texture::transparency;
        const auto values = coloured ? valuesOf(elements, i) : std::array<float, 3>{};
        const auto fading = faded ? atCorners(shapes_.vertexTransparencies, elements, i) : std::array<float, 3>{};
        const auto append = [](std::vector<float>& list, Vec3f v) { list.insert(list.end(), {v.x, v.y, v.z}); };
        for (size_t c = 0; c < elements.corners; ++c) {
            const uint32_t vertex = elements[i][c];
            auto index = static_cast<uint16_t>(set_.positions.size() / 3);
            if (elements.smooth) {
                SharedVertex& known = shared_[vertex];
                // A vertex is reused only within the current set and with the same value. Two
                // smooth triangles with a common edge and equal values there need 4 vertices, flat
                // ones 6. Transparency need not be compared, as on smooth elements it depends on
                // the vertex alone. Only the last copy is remembered, so a return to an earlier
                // value makes a new one.
                if (known.set == setNumber_ && known.value == values[c]) {
                    set_.indices.push_back(known.index);
                    continue;
                }
                known = {setNumber_, values[c], index};
            }
            set_.indices.push_back(index);
            const size_t original = originalOf(elements, vertex);
            // In anchored drawings POSITION is the anchor's point, and the vertex's own place in
            // the drawing goes into the offsets.
            append(set_.positions, anchors.empty() ? positions_[original] : anchors[original].point);
            if (!anchors.empty()) {
                append(set_.offsets, positions_[original]);
                append(set_.views, anchors[original].views);
            }
            if (!pointSizes.empty())
                set_.sizes.push_back(pointSizes[original]);
            if (colouring.look.vertexNormals)
                append(set_.normals, elements.vertexNormals.empty() ? elements.faceNormals[elements.ownerOf(i)]
                                                                    : elements.vertexNormals[vertex]);
            // Colour goes before transparency for each vertex: finishSet declares the two as one
            // attribute with two components.
            if (coloured)
                set_.coordinates.push_back(colourCoordinate(values[c], colouring));
            if (faded)
                set_.coordinates.push_back(fading[c]);
        }
    }

    void finishSet(const Colouring& colouring, const Material* material) {
        // The reference stays valid while further objects are made, and its address can be kept,
        // because the store holds its objects in deques, which do not move them when they grow.
        auto& primitive = exporter_.store.create<Primitive>();
        primitive.mode = colouring.look.mode;
        primitive.material = material;
        primitive.attributes.push_back(exporter_.makeAttribute("POSITION", 3, set_.positions));
        if (const Texture* map = colouring.map)
            primitive.attributes.push_back(
                exporter_.makeAttribute(map->semantic(), map->mapChannels == Texture::both ? 2 : 1, set_.coordinates));
        primitive.indices = exporter_.makeIndex(set_.indices);
        if (!set_.normals.empty())
            primitive.attributes.push_back(exporter_.makeAttribute("NORMAL", 3, set_.normals));
        if (!set_.offsets.empty()) {
            primitive.attributes.push_back(exporter_.makeAttribute("OFFSET", 3, set_.offsets));
            primitive.attributes.push_back(exporter_.makeAttribute("VIEWS", 3, set_.views));
        }
        if (!set_.sizes.empty())
            primitive.attributes.push_back(exporter_.makeAttribute("POINTSIZE", 1, set_.sizes));
        primitives.push_back(&primitive);
        // The new number makes all entries of shared_ void at once, without clearing them. Both
        // steps belong together: an old entry would otherwise name an index in a set that is gone.
        set_ = {};
        ++setNumber_;
    }

    // The lists are either empty or hold an entry for each vertex, three floats for positions,
    // normals, offsets and views. The number of vertices is therefore always positions.size() / 3.
    struct VertexSet {
        std::vector<float> positions, normals, coordinates, offsets, views, sizes;
        std::vector<uint16_t> indices;
    };
    // Where a vertex was last put.
    struct SharedVertex {
        uint32_t set = 0;
        float value = 0;
        uint16_t index = 0;
    };

    Exporter& exporter_;
    const Shapes& shapes_;
    std::span<const Vec3f> positions_;
    const ColorMap& colours_;
    const TransparencyMap* transparencies_;
    const Texture *scale_ = nullptr, *transparency_ = nullptr;
    VertexSet set_;
    // Starts at 1, so that fresh entries of shared_, whose set is 0, match no set.
    uint32_t setNumber_ = 1;
    std::vector<SharedVertex> shared_;
};

// The transparency counts only while the object is switched to transparent; a level of 0.3 then
// gives 0.7.
float opacityOf(const ObjectAttributes& a, float transparency) {
    return a.transparent ? 1 - transparency : 1;
}

Converter converterOf(Exporter& exporter, const jeqGraphicObj& object, const Shapes& shapes) {
    const ObjectGeometry& geometry = *object.geometry();
    return {exporter, shapes, geometry.colorMap, object.attributes().transparent ? &geometry.transparencyMap : nullptr};
}

void append(std::vector<const Primitive*>& list, const std::vector<const Primitive*>& more) {
    list.insert(list.end(), more.begin(), more.end());
}

} // namespace

// Everything that jeqGraphicObj::Draw shows.
Exporter::Primitives Exporter::convertScene(const jeqGraphicObj& object) {
    const ObjectGeometry& geometry = *object.geometry();
    const ObjectAttributes& a = object.attributes();
    if (geometry.HasFaceSets())
        return convertFaceSets(object);
    if (geometry.streakLines && !a.streakLines)
        return {};
    const Look surface{.object = &a, .opacity = opacityOf(a, a.transparencyLevel)};
    const Look strokes{.object = &a, .opacity = opacityOf(a, a.lineTransparencyLevel)};
    // Stays 0 unless the texture is switched on and has pixels, so geometry.texture is not touched
    // otherwise.
    const int mapping = a.drawTexture && !geometry.texturePixels.isNull() ? geometry.texture->mode : 0;
    Primitives primitives;
    // Each call has its own converter, because that is bound to one set of shapes. An opacity of
    // zero skips the faces or lines altogether.
    const auto convert = [&](const Shapes& shapes, bool faces, bool lines) {
        Converter converter = converterOf(*this, object, shapes);
        if (faces && !shapes.faces.empty() && surface.opacity > 0) {
            Look look = surface;
            if (a.polygonMode == SurfaceStyle::line) {
                converter.convertOutlines(a, look);
            } else if (a.polygonMode == SurfaceStyle::point) {
                converter.convertPoints(a, look);
            } else {
                // The address tells the object's own shapes from its streak symbols, which get no
                // picture.
                if (&shapes == &geometry.drawn() && (mapping == 1 || mapping == 2))
                    look.textures.push_back(makeImageTexture(*geometry.texture, geometry.texturePixels));
                converter.convertFaces(a, look, a.lighting || mapping == 1);
            }
        }
        if (lines && strokes.opacity > 0)
            converter.convertLines(a, strokes);
        append(primitives, converter.primitives);
    };
    convert(geometry.drawn(), a.faces, a.lines);
    // Symbols have a switch of their own and show their faces even if the object's faces are off.
    // Their lines are drawn only if they have no faces.
    if (const Shapes& symbols = geometry.streakSymbols(); a.symbols)
        convert(symbols, true, a.lines && symbols.faces.empty());
    if (a.vertices) {
        // Takes the vertices of the geometry itself rather than of drawn(), and leaves the opacity
        // at the default of Look.
        Converter converter = converterOf(*this, object, geometry);
        converter.convertPoints(a, {.object = &a});
        append(primitives, converter.primitives);
    }
    if (a.faces && geometry.points) {
        Shapes points;
        points.vertices = geometry.points->positions;
        points.vertexValues = geometry.points->values;
        Converter converter = converterOf(*this, object, points);
        // One size per position; points with a size of zero or less are dropped by convertPoints.
        converter.pointSizes = geometry.points->scales;
        converter.convertPoints(a, surface);
        append(primitives, converter.primitives);
    }
    return primitives;
}

// The slices of a direction together. All directions are drawn, each by as much as it faces the eye: three at right
// angles make a cloud that is as dense from every side, and more would thicken it.
Exporter::Primitives Exporter::convertFaceSets(const jeqGraphicObj& object) {
    struct Stack {
        Vec3f direction;
        size_t begin, end;
        int faces;
    };
    const FaceSetsRecord& sets = *object.geometry()->faceSets;
    const auto directions = asPoints(std::span(sets.directions));
    std::vector<Stack> stacks;
    size_t end = 0;
    for (size_t set = 0; set < sets.faceCounts.size(); ++set) {
        // Only neighbouring sets with exactly equal directions are joined; a direction that
        // returns later starts a new stack.
        if (stacks.empty() || directions[set] != stacks.back().direction)
            stacks.push_back({directions[set], end, end, 0});
        // Each face is its number of corners followed by them, so `end` has to walk from face to
        // face. Two sets of 2 and 1 quads in one direction make a stack from 0 to 15 with 3 faces.
        for (int face = 0; face < sets.faceCounts[set]; ++face)
            end += 1 + static_cast<size_t>(sets.faces[end]);
        stacks.back().end = end;
        stacks.back().faces += sets.faceCounts[set];
    }
    const auto areAtRightAngles = [&](size_t i, size_t k) {
        return std::abs(dot(stacks[i].direction, stacks[k].direction)) < 1e-3f;
    };
    // Only the first three stacks are tested. If they are not at right angles to each other, all
    // stacks stay.
    if (stacks.size() > 3 && areAtRightAngles(0, 1) && areAtRightAngles(1, 2) && areAtRightAngles(0, 2))
        stacks.resize(3);

    const ObjectAttributes& a = object.attributes();
    Converter converter = converterOf(*this, object, *object.geometry());
    for (const Stack& stack : stacks)
        if (a.volume)
            converter.convertFaceSet(
                a, {.object = &a, .faceNormal = stack.direction, .opacity = opacityOf(a, a.transparencyLevel)},
                stack.faces, std::span(sets.faces).subspan(stack.begin, stack.end - stack.begin));
    return converter.primitives;
}

Exporter::Primitives Exporter::convertDrawing(const Shapes& shapes, const ObjectAttributes& a, const ColorMap& colours,
                                              const Data2D& placement) {
    // Without a transparency map, so the opacity of the look alone makes a drawing transparent.
    // Faces come before lines in the list of primitives.
    Converter converter(*this, shapes, colours, nullptr);
    converter.convertFaces(a, {.object = &a, .placement = &placement, .opacity = opacityOf(a, a.transparencyLevel)},
                           false);
    converter.convertLines(a,
                           {.object = &a, .placement = &placement, .opacity = opacityOf(a, a.lineTransparencyLevel)});
    return converter.primitives;
}

Exporter::Primitives Exporter::convertAnchored(const Shapes& shapes, std::span<const Anchor> anchors,
                                               const Texture* views, const ObjectAttributes& a) {
    // An empty colour map makes uniformValue return the unset value, so each kind of element comes
    // out in one colour. The converter refers to this map, which therefore has to be declared
    // before it.
    const ColorMap none;
    Converter converter(*this, shapes, none, nullptr);
    converter.anchors = anchors;
    converter.convertFaces(a, {.object = &a, .views = views}, false);
    converter.convertLines(a, {.object = &a, .views = views});
    return converter.primitives;
}

} // namespace GraphicsGLTF
