/*
 * Turns one GraphicObject into the records and settings that the link to the viewer takes.
 * sendData picks one kind of content, from texts to a plain mesh, and sends it after the colour
 * map, between an opening and a closing bracket; sendAttributes sends the switches and ends with
 * sendMovement. On the way, makeColourValues turns values into places in the colour map,
 * placeVertices brings points into the object's frame, and dropUnplaced takes out faces and lines
 * that can't be drawn there. A link that fails makes a method return false at once, while data
 * that don't fit each other throw.
 */
#include "yol/Viewer/GraphicSender.h"

#include "ogl/proto/ViewerIF.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/JointNormals.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/PictureFormats.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ColourScale.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/LegendLayout.h"
#include "yol/Viewer/ViewerClients.h"
#include "yol/Viewer/ViewerObjectInfo.h"

#include <fstream>
#include <numbers>

namespace yol {

namespace {

constexpr size_t blockSize = 1 << 15;
constexpr float pi = std::numbers::pi_v<float>;
// 256 MiB, counted in bytes. readPicture reads no larger file.
constexpr size_t largestTexture = size_t{256} << 20;

// Shows the list as x, y, z of one point after the other without a copy. This needs a Triplet to
// be just three floats, and the list must outlive the span.
std::span<const float> flat(const TripletYOLVector& list) {
    return {reinterpret_cast<const float*>(list.data()), 3 * list.size()};
}

// Any other text, "No Culling" included, gives 0.
int toCulling(const std::string& mode) {
    return mode == "Back Faces" ? 1 : mode == "Front Faces" ? 2 : 0;
}

// Smooth and flat shading both give FILL here; sendAttributes tells them apart by
// OBJECT_FACE_SMOOTH.
const char* toPolygonMode(const std::string& drawing) {
    return drawing == "Draw As Lines" ? "LINE" : drawing == "Draw As Points" ? "POINT" : "FILL";
}

std::string orDefault(const std::string& text, const char* otherwise) {
    const std::string trimmed = StringUtilities::removeWhitespace(text);
    return trimmed.empty() ? otherwise : trimmed;
}

struct SymbolType {
    const char* name;
    int type;
    int resolution; // 0: as the object says
    bool isOfLines = false;
};
// Ball and Octahedron share type 1 and differ in resolution alone: the Octahedron's is fixed at 4,
// the Ball's comes from the object.
constexpr SymbolType symbolTypes[] = {
    {"Ball", 1, 0},        {"Octahedron", 1, 4},       {"Cube", 2, 0},       {"Arrow3D", 3, 0},
    {"Arrowhead3D", 4, 0}, {"Arrow2D", 19, 0},         {"Arrowhead", 20, 0}, {"Line Arrow", 33, 0, true},
    {"Fish3D", 50, 0},     {"Crosshair", 49, 0, true}, {"Point2D", 52, 0}};

// Gives null for an unknown name. sendSymbols refuses such a symbol, sendAttributes takes it for
// one that isn't made of lines.
const SymbolType* findSymbol(const std::string& name) {
    const auto* found = std::ranges::find_if(symbolTypes, [&](const SymbolType& s) { return s.name == name; });
    return found != std::end(symbolTypes) ? found : nullptr;
}

// Pairs of vertices joined to paths where one ends as the next begins.
std::vector<std::vector<int>> chainLines(const IntYOLVector& lines) {
    std::vector<std::vector<int>> paths;
    // Only the end of the latest path is compared, so the order of the pairs matters: 4 5, 5 6, 8
    // 9 gives the paths 4 5 6 and 8 9, but 5 6, 4 5 stays two paths. A last index without a
    // partner is left out.
    for (size_t i = 0; i + 1 < lines.size(); i += 2) {
        if (paths.empty() || paths.back().back() != lines[i])
            paths.push_back({lines[i]});
        paths.back().push_back(lines[i + 1]);
    }
    return paths;
}

// The values of what is drawn; no flags mean all.
std::vector<float> choose(std::vector<float> values, const std::vector<char>& isDrawn) {
    if (isDrawn.empty())
        return values;
    // Values move forward within the same list, which works because kept never gets ahead of i.
    // There must be a flag for each value.
    size_t kept = 0;
    for (size_t i = 0; i < values.size(); ++i)
        if (isDrawn[i])
            values[kept++] = values[i];
    values.resize(kept);
    return values;
}

// A colour as texts name it within a line.
std::string colourMark(const Colour& colour) {
    // Adding a half rounds to the nearest step: 0.5 gives 128, which is 80 in hexadecimal, so that
    // red 1, green 0.5, blue 0 reads <COLOR=FF8000>.
    const auto part = [](float value) { return static_cast<int>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    char text[24];
    std::snprintf(text, sizeof text, "<COLOR=%02X%02X%02X>", part(colour.red), part(colour.green), part(colour.blue));
    return text;
}

} // namespace

GraphicSender::GraphicSender(ViewerIF& link, const FrameConverterIF* converter, GraphicObject& object,
                             const ViewerObjectInfo& info)
    : link_(link), converter_(converter), object_(object), info_(info) {}

void GraphicSender::refuse(const char* message, const CodePlace& place) const {
    throw data::error(UserMsg(message).arg(object_.path_), place);
}

// Every mode but "Constant" means the variable, yet without a variable the object still has its
// single colour.
bool GraphicSender::isByVariable() const {
    return object_.colourMode_ != "Constant" && object_.variable_;
}

bool GraphicSender::isTurbo() const {
    return info_.frame != "Cartesian";
}

bool GraphicSender::hasTransparentColours() const {
    return std::ranges::any_of(object_.colourMap_.getPoints(),
                               [](const ColourMap::Point& point) { return point.colour.opacity < 1; });
}

std::string GraphicSender::describeData() const {
    const GraphicObject& o = object_;
    // An empty text means that the data aren't described: this holds for symbols, texts, textures,
    // volumes, values per face or line, and maps with an opacity below 1.
    if (!o.geometry_ || o.symbols_ || o.overlay_ || o.texture_ || o.volume_ || !o.faceValues_.empty() ||
        !o.lineValues_.empty() || hasTransparentColours())
        return {};
    const Variable* variable = isByVariable() ? o.variable_ : nullptr;
    std::ostringstream text;
    // The global locale could put separators into the numbers, and the text would then depend on
    // more than the data.
    text.imbue(std::locale::classic());
    // Nine digits are enough to tell any two different floats apart.
    text.precision(9);
    text << o.geometry_->getRevision() << ' ' << o.colourIndex_ << ' ' << o.lineColourIndex_ << ' ' << o.faces_
         << o.lines_ << o.linesByVariable_ << ' ' << o.edgeAngle_ << ' ' << o.highlight_ << ' ' << o.deformation_ << ' '
         << o.deformationScale_;
    if (o.joints_)
        text << ' ' << o.joints_->getRevision();
    // Range and scale count only while the variable gives the colours; under a constant colour a
    // new range leaves the text as it was.
    if (variable)
        text << ' ' << variable->getRevision() << ' ' << static_cast<int>(o.variableType_) << ' ' << o.min_ << ' '
             << o.max_ << ' ' << o.logarithmic_;
    return text.str();
}

bool GraphicSender::mustReload() const {
    return object_.allChanged_;
}

// --- Colours

bool GraphicSender::sendColourMap() {
    const std::vector<float> entries = object_.colourMap_.getFloatColourMap(false);
    // A map without entries isn't sent and counts as success.
    return entries.empty() || link_.WriteColorMap(entries);
}

bool GraphicSender::sendTransparencyMap() {
    std::vector<float> entries;
    // Pairs of position and transparency, the reverse of opacity: a point at 0.5 with opacity 0.75
    // gives 0.5, 0.25.
    for (const ColourMap::Point& point : object_.colourMap_.getPoints())
        entries.insert(entries.end(), {point.position, 1 - point.colour.opacity});
    return link_.WriteTransparencyMap(entries);
}

// Positions in the colour map. Undefined values take the single colour.
GraphicSender::Values GraphicSender::makeColourValues(const FloatYOLVector& values) const {
    const float other = object_.colourIndex_;
    // A logarithmic scale needs both limits above zero, as the logarithm of 0 is infinite and that
    // of a negative number undefined. Otherwise all values take the single colour.
    const bool usable = !object_.logarithmic_ || (object_.min_ > 0 && object_.max_ > 0);
    const ColourScale scale(object_.min_, object_.max_, object_.logarithmic_);
    Values positions(values.size());
    parallelFor(values.size(), blockSize, [&](size_t begin, size_t end) {
        const float* value = values.data();
        // Values needn't lie next to each other in memory: value i is found i strides after the
        // first.
        const size_t stride = values.stride();
        for (size_t i = begin; i < end; ++i) {
            const float x = value[i * stride];
            // With a linear range from 0 to 200 the value 50 gets 0.25; with a logarithmic one
            // from 1 to 100 the value 10 gets 0.5. Values outside the range take the colour at its
            // nearer end.
            positions[i] = isDefined(x) && usable ? scale.getPlace(x) : other;
        }
    });
    return positions;
}

GraphicSender::Values GraphicSender::makeColourValues(const Variable& variable, size_t expected) const {
    const Variable::Description which{object_.variableType_, VarLocation::Vertex, "All"};
    Values positions;
    // A vector variable colours by the length of its vectors, so the object's range is one of
    // lengths.
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&variable)) {
        const TripletYOLVector& values = vector->getTripletValues(which);
        FloatYOLVectorConcrete lengths(values.size());
        parallelFor(values.size(), blockSize, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                lengths[i] = values[i].length();
        });
        positions = makeColourValues(lengths);
    } else {
        // The cast to a reference throws std::bad_cast if the variable is neither a vector nor a
        // scalar.
        positions = makeColourValues(dynamic_cast<const ScalarVariable&>(variable).getFloatValues(which));
    }
    // The viewer gets these values without indices, one for each vertex or symbol in order, so
    // their number must be exact.
    if (positions.size() != expected)
        refuse("The colours of %1 don't fit its mesh.");
    return positions;
}

// --- Places

// Into the object's frame. A direction follows as the way between two near points does.
void GraphicSender::moveToFrame(TripletYOLVector& points, TripletYOLVector* directions) const {
    // Without a converter the points stay as they are, in a turbo frame too.
    if (!isTurbo() || !converter_)
        return;
    // Directions that don't match the points in number are left unchanged, and only the points are
    // converted.
    if (directions && directions->size() == points.size()) {
        const float size = getExtents(points).diagonal();
        // The step is a thousandth of the extent: small enough that the frame hardly bends along
        // it, large enough to survive rounding. Points 50 across give 0.05; a single point has no
        // extent and gets 0.001.
        const float step = size > 0 ? size * 1e-3f : 1e-3f;
        // The ends must be made before the points are converted, since they start from the old
        // places.
        TripletYOLVector ends = points;
        for (size_t i = 0; i < ends.size(); ++i)
            ends[i] += (*directions)[i] * step;
        converter_->convert(info_.frame, info_.geometryPath, points);
        converter_->convert(info_.frame, info_.geometryPath, ends);
        for (size_t i = 0; i < ends.size(); ++i) {
            (*directions)[i] = ends[i] - points[i];
            (*directions)[i].normalize();
        }
    } else {
        converter_->convert(info_.frame, info_.geometryPath, points);
    }
}

// The sides from which points are seen keep their lengths. What is seen from none has no place.
void GraphicSender::moveWithSides(TripletYOLVector& points, TripletYOLVector& sides) const {
    // Normalizing loses the lengths, which are needed again at the end. The list of sides is
    // either empty or has one for each point; when empty, only the points are moved.
    const TripletYOLVector given = sides;
    for (Triplet& side : sides)
        side.normalize();
    moveToFrame(points, &sides);
    for (size_t i = 0; i < given.size(); ++i)
        if (given[i].isUndefined())
            points[i] = Triplet::undefined();
        else
            sides[i] *= given[i].length();
}

TripletYOLVector GraphicSender::placeVertices(TripletYOLVector* sides) const {
    // The deformation comes first, because its shifts are added to the geometry's own coordinates
    // and not to those of the frame.
    TripletYOLVector vertices = object_.getDeformedVertices();
    sides ? moveWithSides(vertices, *sides) : moveToFrame(vertices, nullptr);
    return vertices;
}

// Faces and lines at points that have no place are left out, and so is what runs across the border of the angle: in
// turbo coordinates its ends lie a whole turn apart.
GraphicSender::Drawn GraphicSender::dropUnplaced(TripletYOLVector& vertices, FaceList& faces,
                                                 std::vector<int32_t>& lines) const {
    // Stays empty as long as every point has a place, so the usual case needs no flags.
    std::vector<char> missing;
    for (size_t i = 0; i < vertices.size(); ++i) {
        if (!vertices[i].hasInvalidComponent())
            continue;
        missing.resize(vertices.size());
        missing[i] = 1;
        // The vertex stays in the list with a harmless place. Taking it out would shift the
        // indices of all that follow.
        vertices[i] = Triplet();
    }
    // The angle is the second coordinate in frames named "Meridional" and the first in other turbo
    // frames.
    const size_t angleComponent = info_.frame.find("Meridional") != std::string::npos ? 1 : 0;
    const bool turbo = isTurbo();
    Drawn drawn;
    // Empty flags tell choose and sendVolume that everything is drawn.
    if (missing.empty() && !turbo)
        return drawn;
    const auto isDrawn = [&](std::span<const int32_t> corners) {
        float low = FLT_MAX, high = -FLT_MAX;
        for (const int32_t corner : corners) {
            const auto v = static_cast<size_t>(corner);
            if (!missing.empty() && missing[v])
                return false;
            low = std::min(low, vertices[v][angleComponent]);
            high = std::max(high, vertices[v][angleComponent]);
        }
        // Angles of 0.1 and 6.2 lie 6.1 apart, more than half a turn, so such a face crosses the
        // border and is dropped; one from 0.1 to 0.3 is kept.
        return !turbo || high - low <= pi;
    };
    FaceList kept;
    kept.entries.reserve(faces.entries.size());
    // Entries hold the number of corners of each face, followed by the corners. For 3 0 1 2 4 2 3
    // 4 5 the loop stands at 0, then at 4, and ends at 9.
    for (size_t at = 0; at < faces.entries.size();) {
        const auto size = static_cast<size_t>(faces.entries[at]);
        const std::span<const int32_t> face(faces.entries.data() + at, size + 1);
        // There is one flag for each face of the original list, kept or not, so that values given
        // per face can be thinned out in the same way later.
        drawn.faces.push_back(isDrawn(face.subspan(1)));
        if (drawn.faces.back()) {
            kept.entries.insert(kept.entries.end(), face.begin(), face.end());
            ++kept.count;
        }
        at += size + 1;
    }
    // From here on the caller's list holds only the kept faces. Whatever must agree with the
    // original count has to be checked before the call.
    std::swap(faces, kept);
    std::vector<int32_t> keptLines;
    for (size_t i = 0; i + 1 < lines.size(); i += 2) {
        drawn.lines.push_back(isDrawn(std::span(lines.data() + i, 2)));
        if (drawn.lines.back())
            keptLines.insert(keptLines.end(), {lines[i], lines[i + 1]});
    }
    std::swap(lines, keptLines);
    return drawn;
}

// --- Data

bool GraphicSender::sendData() {
    const UninterruptedWork wholeObject; // the viewer waits for its end
    if (!link_.LoadGraphicBracket(true) || !sendColourMap())
        return false;
    bool sent = true;
    // The first kind that applies is the only one sent: an object with symbols sends no mesh, even
    // if it has a geometry with faces.
    if (object_.overlay_)
        sent = sendOverlay();
    else if (object_.symbols_ && object_.symbols_->mode_ == SymbolInstancing::alongLines)
        sent = sendSweptLines();
    else if (object_.symbols_)
        sent = sendSymbols();
    else if (object_.isHighlight())
        sent = sendHighlight();
    else if (object_.volume_)
        sent = sendVolume();
    else
        sent = sendMesh();
    // The texture comes after the content but still inside the bracket. An object without one
    // passes this step as sent.
    return sent && sendTexture() && link_.LoadGraphicBracket(false);
}

bool GraphicSender::sendMesh() {
    using enum ViewerToken;
    const Geometry* geometry = object_.geometry_;
    // Nothing to draw is no failure: returning true lets sendData go on and close the bracket.
    if (!geometry || geometry->getVertices().empty())
        return true;
    const size_t count = geometry->getVertices().size();
    FaceList faces;
    std::vector<int32_t> lines(geometry->getLines().begin(), geometry->getLines().end());
    // The geometry's own lines come first. If it has none, the edges of its faces serve as lines,
    // and the faces are collected for that even when they aren't shown.
    const bool needsSides = object_.lines_ && lines.empty();
    if (object_.faces_ || needsSides)
        faces = collectFaces(*geometry);
    // This must happen before dropUnplaced, which lowers the count of faces.
    if (!object_.faceValues_.empty() && object_.faceValues_.size() != static_cast<size_t>(faces.count))
        refuse("The colours of %1 don't fit its mesh.");
    // Two indices make a line. Values per line fit only lines of the geometry itself: edges are
    // collected further down, so here their number is still 0 and any values are refused.
    if (!object_.lineValues_.empty() && object_.lineValues_.size() != lines.size() / 2)
        refuse("The colours of %1 don't fit its mesh.");

    TripletYOLVector sides = object_.faces_ ? TripletYOLVector() : object_.seenSides_; // of lines alone
    TripletYOLVector vertices = placeVertices(&sides);
    const Drawn drawn = dropUnplaced(vertices, faces, lines);
    // Edges are sought only now, among the faces that are left and with the vertices where they
    // will be drawn, as the angle between faces depends on both. The sides at joints matter only
    // when an angle is set.
    if (needsSides)
        lines = collectEdges(faces, flat(vertices), object_.edgeAngle_,
                             hasJoints() && object_.edgeAngle_ > 0 ? object_.joints_->getSides(*geometry)
                                                                   : std::vector<JointNormals::Side>());

    // The map is needed only if values look into it. For a single colour sendAttributes works the
    // opacity into the transparency setting.
    if (hasTransparentColours() && isByVariable() && !sendTransparencyMap())
        return false;
    // Normals at joints and seen sides both go out as VERTEX_NORMALS, but never together: the
    // first need faces to be on, and the sides are empty when they are.
    if (!link_.WriteVertices(flat(vertices)) || !sendNormalsAtJoints() ||
        (!sides.empty() && !sendSides(std::move(sides))))
        return false;
    const bool byVertex = isByVariable() && object_.faceValues_.empty();
    if (byVertex) {
        const Values colours = makeColourValues(*object_.variable_, count);
        // The same positions serve both tokens, because the transparency map is laid out along the
        // same positions as the colour map.
        if (!link_.WriteValues(VERTEX_COLORS, colours) ||
            (hasTransparentColours() && !link_.WriteValues(VERTEX_TRANSPARENCIES, colours)))
            return false;
    }
    if (object_.lines_ && !lines.empty()) {
        if (!link_.WriteLines(lines))
            return false;
        if (!object_.lineValues_.empty()) {
            // The values still count all the original lines, so those of dropped lines are taken
            // out here to stay in step with what WriteLines sent.
            if (!link_.WriteValues(LINE_COLORS, choose(makeColourValues(object_.lineValues_), drawn.lines)))
                return false;
        } else if (!(object_.linesByVariable_ && byVertex) &&
                   !link_.WriteSingleValue(LINE_COLOR, object_.lineColourIndex_)) {
            return false;
        }
    }
    if (object_.faces_ && faces.count > 0) {
        if (!link_.WriteFaces(faces.count, faces.entries))
            return false;
        if (!object_.faceValues_.empty())
            return link_.WriteValues(FACE_COLORS, choose(makeColourValues(object_.faceValues_), drawn.faces));
        // Colours at the vertices have already been sent above; only a constant colour is left to
        // send.
        if (!byVertex)
            return link_.WriteSingleValue(FACE_COLOR, object_.colourIndex_);
    }
    return true;
}

// As long as its points are where the geometry has them.
bool GraphicSender::hasJoints() const {
    return object_.joints_ && !isTurbo() && !object_.isDeformed();
}

// The viewer makes all others from the faces.
bool GraphicSender::sendNormalsAtJoints() {
    if (!hasJoints() || !object_.faces_ || object_.joints_->isFlat(*object_.geometry_))
        return true;
    TripletYOLVector normals;
    for (const JointNormals::Joint& joint : object_.joints_->at(*object_.geometry_))
        if (joint.isSmooth) {
            // The list gets its size at the first smooth joint; later calls change nothing. If no
            // joint is smooth, it stays empty and nothing is sent.
            normals.resize(object_.geometry_->getVertices().size());
            normals[static_cast<size_t>(joint.vertex)] = joint.normal;
        }
    return normals.empty() || link_.WriteVectors(ViewerToken::VERTEX_NORMALS, flat(normals));
}

bool GraphicSender::sendSides(TripletYOLVector sides) {
    // The list keeps an entry for every vertex, so undefined sides are replaced and not removed.
    // Lines at those points are already gone.
    for (Triplet& side : sides)
        if (side.hasInvalidComponent())
            side = Triplet();
    return link_.WriteVectors(ViewerToken::VERTEX_NORMALS, flat(sides));
}

bool GraphicSender::sendHighlight() {
    const Geometry* geometry = object_.geometry_;
    if (!geometry || geometry->getVertices().empty())
        return true;
    TripletYOLVector vertices = placeVertices();
    std::vector<int32_t> lines;
    if (object_.highlight_ == "Bounding Box") {
        const auto [low, high] = getExtents(vertices);
        // No vertex has a place, so there is no box to draw.
        if (low.isUndefined())
            return true;
        vertices.resize(8);
        // Bit 0 of the corner's number picks the high or low x, bit 1 the y and bit 2 the z:
        // corner 5, binary 101, has high x, low y and high z.
        for (size_t corner = 0; corner < 8; ++corner)
            for (size_t axis = 0; axis < 3; ++axis)
                vertices[corner][axis] = (corner >> axis & 1 ? high : low)[axis];
        // Each corner is joined to those that differ by one bit it lacks: corner 1 to 3 and 5.
        // This gives the 12 edges of the box once each.
        for (int32_t corner = 0; corner < 8; ++corner)
            for (int32_t side = 1; side < 8; side *= 2)
                if (!(corner & side))
                    lines.insert(lines.end(), {corner, corner | side});
    } else {
        FaceList faces = collectFaces(*geometry);
        lines.assign(geometry->getLines().begin(), geometry->getLines().end());
        dropUnplaced(vertices, faces, lines);
        // The geometry's own lines are preferred. Otherwise "Wireframe" shows edges where faces
        // turn by more than 30 degrees, while other types use an angle of 0.
        if (lines.empty())
            lines = collectEdges(faces, flat(vertices), object_.highlight_ == "Wireframe" ? 30 : 0);
    }
    return lines.empty() || (link_.WriteVertices(flat(vertices)) && link_.WriteLines(lines) &&
                             link_.WriteSingleValue(ViewerToken::LINE_COLOR, object_.lineColourIndex_));
}

bool GraphicSender::sendVolume() {
    using enum ViewerToken;
    const Geometry* geometry = object_.geometry_;
    if (!geometry || geometry->getVertices().empty() || object_.volume_->faceCounts.empty())
        return true;
    FaceList faces = collectFaces(*geometry);
    std::vector<int32_t> noLines;
    TripletYOLVector vertices = placeVertices();
    const Drawn drawn = dropUnplaced(vertices, faces, noLines);
    FaceSetsRecord sets;
    sets.faces = std::move(faces.entries);
    sets.faceCounts.assign(object_.volume_->faceCounts.begin(), object_.volume_->faceCounts.end());
    // The flags of all faces are walked through once, slice by slice, and each count shrinks to
    // the faces kept: counts 3, 2 with flags 1 0 1 1 1 become 2, 2. The counts together must not
    // exceed the number of faces. Without flags nothing was dropped and the counts hold.
    if (!drawn.faces.empty())
        for (auto face = drawn.faces.begin(); int32_t & count : sets.faceCounts) {
            const auto end = face + count;
            count = static_cast<int32_t>(std::count(std::exchange(face, end), end, true));
        }
    for (const Triplet& direction : object_.volume_->directions)
        sets.directions.insert(sets.directions.end(), {direction.x(), direction.y(), direction.z()});
    // Without a scalar variable the whole volume stays opaque.
    Values transparencies(vertices.size(), 0);
    if (const auto* variable = dynamic_cast<const ScalarVariable*>(object_.volume_->transparency)) {
        const FloatYOLVector& values = variable->getFloatValues();
        if (values.size() != vertices.size())
            refuse("The colours of %1 don't fit its mesh.");
        // Where the value is undefined the volume is invisible.
        for (size_t i = 0; i < transparencies.size(); ++i)
            transparencies[i] = isDefined(values[i]) ? std::clamp(values[i], 0.f, 1.f) : 1;
    }
    // The map runs straight from 0, 0 to 1, 1, so the transparencies at the vertices take effect
    // as they are.
    return link_.WriteTransparencyMap(std::array{0.f, 0.f, 1.f, 1.f}) && link_.WriteVertices(flat(vertices)) &&
           (isByVariable() ? link_.WriteValues(VERTEX_COLORS, makeColourValues(*object_.variable_, vertices.size()))
                           : link_.WriteSingleValue(VERTEX_COLOR, object_.colourIndex_)) &&
           link_.WriteValues(VERTEX_TRANSPARENCIES, transparencies) && link_.Write(sets);
}

bool GraphicSender::sendSymbols() {
    const SymbolInstancing& symbols = *object_.symbols_;
    const size_t count = symbols.locations_.size();
    if (count == 0)
        return true;
    const SymbolType* type = findSymbol(symbols.symbol_);
    if (!type)
        throw data::notFound(UserMsg("Unknown symbol '%1'.").arg(symbols.symbol_));

    SymbolInstancesRecord record;
    record.symbol.type = type->type;
    record.symbol.headWidth = 0.2f;
    // A type with a resolution of its own ignores the object's; else that is kept from 3 to 100,
    // so that 2 becomes 3.
    record.symbol.resolution = type->resolution ? type->resolution : std::clamp(symbols.resolution_, 3, 100);
    record.values.assign(count, object_.colourIndex_);
    if (symbols.colourVariable_)
        record.values = makeColourValues(*symbols.colourVariable_, count);
    if (type->isOfLines) // they have nothing else to show the colour with
        record.lineValues = record.values;
    else
        record.lineValues.assign(count, object_.lineColourIndex_);

    record.scales.assign(count, symbols.scaleFactor_ * (isTurbo() ? symbols.turboScaleFactor_ : 1));
    const auto scaleBy = [&](const FloatYOLVector& scales) {
        if (scales.size() != count)
            refuse("The sizes of the symbols of %1 don't fit their number.");
        // Factors multiply: a scale factor of 2, a size of 0.5 and a variable's value of 3 make 3.
        // An undefined one makes the symbol vanish without taking it out of the list.
        for (size_t i = 0; i < count; ++i)
            record.scales[i] *= isDefined(scales[i]) ? scales[i] : 0;
    };
    if (!symbols.scales_.empty())
        scaleBy(symbols.scales_);
    if (const auto* variable = dynamic_cast<const ScalarVariable*>(symbols.scaleVariable_))
        scaleBy(variable->getFloatValues());

    TripletYOLVector places = symbols.locations_, directions = symbols.directions_, ups = symbols.orientations_;
    if (!directions.empty() && directions.size() != count)
        refuse("The directions of the symbols of %1 don't fit their number.");
    // Now both lists have one entry per symbol. moveToFrame turns directions only if their number
    // matches that of the places.
    directions.resize(count);
    ups.resize(count);
    moveToFrame(places, &directions);
    record.frames.resize(6 * count);
    for (size_t i = 0; i < count; ++i) {
        // A symbol without place or direction shrinks to size 0 at a default place. Leaving it out
        // would put colours, scales and frames out of step.
        if (places[i].hasInvalidComponent() || directions[i].hasInvalidComponent()) {
            places[i] = directions[i] = Triplet();
            record.scales[i] = 0;
        }
        // Each symbol takes six numbers, its direction and then its upward one: those of symbol 2
        // start at 12 and 15. Undefined components become 0.
        for (size_t c = 0; c < 3; ++c) {
            record.frames[6 * i + c] = directions[i][c];
            record.frames[6 * i + 3 + c] = isDefined(ups[i][c]) ? ups[i][c] : 0;
        }
    }
    const std::span<const float> positions = flat(places);
    record.positions.assign(positions.begin(), positions.end());
    return link_.Write(record);
}

// Tubes and ribbons.
bool GraphicSender::sendSweptLines() {
    const SymbolInstancing& symbols = *object_.symbols_;
    const Geometry* geometry = object_.geometry_;
    if (!geometry)
        return true;
    TripletYOLVector vertices = placeVertices();
    FaceList noFaces;
    std::vector<int32_t> lines(geometry->getLines().begin(), geometry->getLines().end());
    dropUnplaced(vertices, noFaces, lines);
    // Joining comes after dropping, so a line left out in the middle splits its path in two, and
    // no tube bridges the gap.
    const std::vector<std::vector<int>> paths = chainLines(IntYOLVector(lines));
    if (paths.empty())
        return true;

    ExtrusionRecord record;
    if (symbols.symbol_ == "Line") {
        // A flat profile of width 1 makes a ribbon; the scale gives it its real width.
        record.profile = {-0.5f, 0, 0.5f, 0};
    } else {
        const int corners = std::clamp(symbols.resolution_, 3, 100);
        // The circle of diameter 1 is closed by repeating its first point. The remainder makes the
        // last angle exactly 0 again, where 2 pi would leave a small gap from rounding.
        for (int i = 0; i <= corners; ++i) {
            const float angle = 2 * pi * static_cast<float>(i % corners) / static_cast<float>(corners);
            record.profile.insert(record.profile.end(), {0.5f * std::cos(angle), 0.5f * std::sin(angle)});
        }
    }
    // The symbols' own variable goes before that of the object; with neither, the single colour
    // holds for all points.
    Variable* colour = symbols.colourVariable_ ? symbols.colourVariable_ : isByVariable() ? object_.variable_ : nullptr;
    const Values colours =
        colour ? makeColourValues(*colour, vertices.size()) : Values(vertices.size(), object_.colourIndex_);
    const TripletYOLVector* ups = nullptr;
    if (const auto* variable = dynamic_cast<const VectorVariable*>(symbols.directionVariable_))
        ups = &variable->getTripletValues();
    if (ups && ups->size() != vertices.size())
        refuse("The directions of the ribbons of %1 don't fit their points.");
    const float scale = symbols.scaleFactor_ * (isTurbo() ? symbols.turboScaleFactor_ : 1);
    // Paths are sent one after another with the number of points of each. A vertex that belongs to
    // two paths is written twice, with its colour, scale and upward direction.
    for (const std::vector<int>& path : paths) {
        record.pathPoints.push_back(static_cast<int32_t>(path.size()));
        for (const int vertex : path) {
            const auto v = static_cast<size_t>(vertex);
            const Triplet up = ups && !(*ups)[v].hasInvalidComponent() ? (*ups)[v] : Triplet();
            record.values.push_back(colours[v]);
            record.scales.push_back(scale);
            record.ups.insert(record.ups.end(), {up.x(), up.y(), up.z()});
            record.positions.insert(record.positions.end(), {vertices[v].x(), vertices[v].y(), vertices[v].z()});
        }
    }
    return link_.Write(record) && link_.WriteSingleValue(ViewerToken::LINE_COLOR, object_.lineColourIndex_);
}

// One record has one font and one colour, those of the first text; texts of another colour say so themselves.
bool GraphicSender::sendOverlay() {
    const Overlay& overlay = *object_.overlay_;
    // A legend is sent alone; texts in the same overlay are not looked at.
    if (overlay.getLegend())
        return link_.Write(layOutLegend(*overlay.getLegend(), overlay.getColourMap()));
    const std::vector<Text>& texts = overlay.getTexts();
    if (texts.empty())
        return true;
    TextsRecord record;
    record.family = texts.front().getFont() == "Serif" ? 0 : 1;
    record.colourValue = texts.front().getColourIndex();
    record.kind = texts.front().getType();
    TripletYOLVector positions, sides;
    for (const Text& text : texts) {
        positions.push_back(text.getPosition());
        sides.push_back(text.getSeenSide());
    }
    // Only texts at points belong to the space of the object. The positions of other kinds stay as
    // given.
    if (record.kind == Text::atPoint)
        moveWithSides(positions, sides);
    TripletYOLVector sidesOfSent;
    for (size_t i = 0; i < texts.size(); ++i) {
        const Text& text = texts[i];
        // Texts without a place or without content are skipped before anything is added, so that
        // all lists of the record, and sidesOfSent with them, stay equally long.
        if (positions[i].hasInvalidComponent() || text.getString().empty())
            continue;
        record.positions.insert(record.positions.end(), {positions[i].x(), positions[i].y(), positions[i].z()});
        sidesOfSent.push_back(sides[i]);
        record.justifications.push_back(text.getJustification());
        record.wrapWidths.push_back(0);
        record.sizes.push_back(text.getHeight());
        record.angles.push_back(text.getAngle());
        const bool otherColour = text.getColourIndex() != record.colourValue;
        record.strings.push_back(otherColour ? colourMark(overlay.getColourMap().getColourAt(text.getColourIndex())) +
                                                   text.getString() + "</COLOR>"
                                             : text.getString());
    }
    if (record.strings.empty())
        return true;
    // Sides travel as normals of vertices, so the places of the texts are sent as vertices first.
    // If all sides are zero, neither is needed.
    const bool haveSides = std::ranges::any_of(sidesOfSent, [](const Triplet& side) { return side != Triplet(); });
    return (!haveSides || (link_.WriteVertices(record.positions) && sendSides(sidesOfSent))) && link_.Write(record);
}

std::vector<uint8_t> GraphicSender::readPicture(const std::string& path) {
    std::ifstream file = openInput(path);
    const std::streamoff size = file.seekg(0, std::ios::end).tellg(); // -1 on failure
    std::vector<uint8_t> bytes;
    // An empty or too large file is not read, and bytes stays empty for the check below.
    if (size > 0 && static_cast<size_t>(size) <= largestTexture) {
        bytes.resize(static_cast<size_t>(size));
        file.seekg(0);
        file.read(reinterpret_cast<char*>(bytes.data()), size);
    }
    // A read that falls short sets the stream to failed, so this also catches a file that has
    // shrunk since its size was taken.
    if (!file || !isWholePicture({reinterpret_cast<const char*>(bytes.data()), bytes.size()}))
        throw file::error(UserMsg("Could not read picture file '%1'.").arg(path));
    return bytes;
}

bool GraphicSender::sendTexture() {
    if (!object_.texture_ || object_.texture_->file.empty())
        return true;
    const GraphicObject::Texture& texture = *object_.texture_;
    TextureRecord record;
    record.encoded = readPicture(texture.file);
    record.direction[0] = texture.direction.x();
    record.direction[1] = texture.direction.y();
    record.direction[2] = texture.direction.z();
    record.angle = texture.angle;
    record.scale = texture.scale;
    std::copy_n(texture.position.begin(), 2, record.offset);
    record.mode = texture.reflected ? 1 : 2;
    record.repeat = texture.tiled;
    record.blend = texture.blended ? 2 : 1;
    return link_.Write(record);
}

// --- Settings

bool GraphicSender::sendAttributes() {
    using enum ViewerToken;
    const GraphicObject& o = object_;
    const bool highlight = o.isHighlight();
    const bool flatColours = !o.faceValues_.empty();
    // Values per face or line mean contours, which count as lying on a surface even if the object
    // doesn't say so.
    const bool onSurface = o.onSurface_ || flatColours || !o.lineValues_.empty();
    const bool faces = !highlight && !o.volume_ && (o.faces_ || o.symbols_);
    const bool swept = o.symbols_ && o.symbols_->mode_ == SymbolInstancing::alongLines;
    // For swept lines the symbol's name chooses a profile, not an entry of the table.
    const SymbolType* symbol = o.symbols_ && !swept ? findSymbol(o.symbols_->symbol_) : nullptr;
    const bool isOfLines = symbol && symbol->isOfLines;
    const bool lines = highlight || (!o.volume_ && (o.lines_ || isOfLines));
    // The first text decides for all, as it does for the kind of the record in sendOverlay.
    const bool overlay =
        o.overlay_ && !o.overlay_->getTexts().empty() && o.overlay_->getTexts().front().getType() == Text::atPoint;

    // A single colour that lets light through does so by the setting, since only values look into the map.
    float transparency = 0;
    StringUtilities::toNumber(o.transparency_, transparency);
    // What gets through combines both: transparency 0.5 with a colour of opacity 0.8 gives 1 - 0.5
    // * 0.8 = 0.6.
    if (!isByVariable() && !o.colourMap_.getPoints().empty())
        transparency = 1 - (1 - transparency) * o.colourMap_.getColourAt(o.colourIndex_).opacity;

    // The chain stops at the first setting that fails. Outlines start hidden and can't be picked.
    // Lines stay opaque when faces are shown with them, so a transparent surface keeps its mesh
    // visible. The polygon offset is 1 for what lies on a surface, 3 for a part of one and 2 for
    // the rest.
    return link_.WriteIntParameter(OBJECT_VISIBILITY, o.visible_ && !highlight) &&
           link_.WriteIntParameter(OBJECT_PICKABLE, !highlight) && link_.WriteIntParameter(OBJECT_FACES, faces) &&
           link_.WriteIntParameter(OBJECT_FACE_SMOOTH, o.surfaceDrawing_ != "Flat Shading" && !flatColours) &&
           link_.WriteTextParameter(OBJECT_POLYGON_MODE, toPolygonMode(o.surfaceDrawing_)) &&
           link_.WriteIntParameter(OBJECT_CULLING_MODE, toCulling(o.culling_)) &&
           link_.WriteTextParameter(OBJECT_FACE_TRANSPARENCY, StringUtilities::toString(transparency)) &&
           link_.WriteTextParameter(OBJECT_LINE_TRANSPARENCY,
                                    StringUtilities::toString(o.faces_ && !isOfLines ? 0 : transparency)) &&
           link_.WriteTextParameter(OBJECT_CREASE_ANGLE, "75") &&
           link_.WriteIntParameter(OBJECT_POLYGON_OFFSET, onSurface          ? 1
                                                          : o.partOfSurface_ ? 3
                                                                             : 2) &&
           link_.WriteIntParameter(OBJECT_LIGHTING, o.lighting_ && !highlight && !o.volume_) &&
           link_.WriteIntParameter(OBJECT_LIGHTING_SPECULAR, o.specular_) &&
           link_.WriteIntParameter(OBJECT_LINES, lines) &&
           link_.WriteIntParameter(OBJECT_LINE_SMOOTH, (o.linesByVariable_ || isOfLines) && isByVariable()) &&
           link_.WriteTextParameter(OBJECT_LINE_WIDTH, o.highlight_ == "Wireframe" ? "3"
                                                       : highlight                 ? "2"
                                                                                   : orDefault(o.lineWidth_, "1")) &&
           link_.WriteTextParameter(OBJECT_VERTEX_SIZE, "5") && link_.WriteIntParameter(OBJECT_OVERLAY, overlay) &&
           link_.WriteIntParameter(OBJECT_VOLUME, o.volume_.has_value()) && sendMovement();
}

bool GraphicSender::sendMovement() {
    using enum ViewerToken;
    ObjectTransform transform;
    // Defaults are sent when there is no movement, it is switched off or the frame is a turbo one.
    if (object_.transform_ && object_.transform_->isEnabled() && !isTurbo())
        transform = *object_.transform_;
    InstanceTransform instances;
    if (object_.instances_ && object_.instances_->isEnabled())
        instances = *object_.instances_;

    // The viewer takes angles from 0 to below 360: a negative one turns about the axis the other way round.
    std::string axis = instances.rotationAxis;
    float angle = instances.rotationAngle;
    if (angle < 0) {
        const StringUtilities::Names parts =
            StringUtilities::splitValue(StringUtilities::simplifyWhitespace(axis), ' ');
        // The axis is given by two points, and swapping them reverses it: -30 degrees about 0 0 0
        // 0 0 1 become 30 degrees about 0 0 1 0 0 0.
        if (parts.size() == 6)
            axis = parts[3] + ' ' + parts[4] + ' ' + parts[5] + ' ' + parts[0] + ' ' + parts[1] + ' ' + parts[2];
        angle = -angle;
    }
    std::string step = instances.translation;
    int copies = instances.copies;
    if (isTurbo()) { // the first coordinate is the angle there; seen from the side all copies are the same
        // A turn becomes a shift along the angle, in radians: 90 degrees give about 1.5708. The
        // signed angle of the instances is used, as a shift may be negative. The rotation itself
        // is then set to 0, or copies would be moved twice.
        step = StringUtilities::toString(instances.rotationAngle * pi / 180) + " 0 0";
        angle = 0;
        if (info_.frame.find("Meridional") != std::string::npos)
            copies = 1;
    }
    // The object's own mirror plane goes before that of the instances. There is always at least
    // one copy, and whole turns are taken off the angle: 450 becomes 90, 360 becomes 0.
    return link_.WriteTextParameter(OBJECT_MIRROR_PLANE,
                                    transform.reflection != "OFF" ? transform.reflection : instances.reflection) &&
           link_.WriteTextParameter(OBJECT_TRANSLATION, transform.translation) &&
           link_.WriteTextParameter(OBJECT_AXIS, transform.rotationAxis) &&
           link_.WriteTextParameter(OBJECT_ANGLE, StringUtilities::toString(transform.rotationAngle)) &&
           link_.WriteTextParameter(OBJECT_SCALE, transform.scale) &&
           link_.WriteIntParameter(OBJECT_INSTANCES, std::max(copies, 1)) &&
           link_.WriteTextParameter(OBJECT_INSTANCE_ANGLE, StringUtilities::toString(std::fmod(angle, 360.f))) &&
           link_.WriteTextParameter(OBJECT_INSTANCE_AXIS, axis) &&
           link_.WriteTextParameter(OBJECT_INSTANCE_TRANSLATION, step);
}

} // namespace yol
