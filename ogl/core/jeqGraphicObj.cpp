/*
 * Holds one object of the viewer: its attributes, its geometry and the code that draws it. A table
 * ties an attribute's id and text name to a field, and the getters, setters, key lines, dump and
 * editor lines work through it. Values set by id or by text pass through the same setters, which
 * limit some of them and rebuild the pulses of streak lines. Drawing comes in passes; a pass picks
 * the faces, lines or texts due in it and repeats them for instances, mirror image and offset
 * copy. Geometry can be dropped and loaded anew while the attributes stay.
 */
#include "ogl/core/jeqGraphicObj.h"

#include "ogl/core/Graphics.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/Limited.h"
#include "ogl/core/MeshBuilder.h"
#include "ogl/core/Overlays.h"
#include "ogl/core/Sprite.h"
#include "ogl/core/TextPainter.h"
#include "yol/Utilities/ViewerName.h"

#include <map>
#include <QPainter>
#include <variant>

namespace {

using A = ObjectAttributes;
using Field = std::variant<bool A::*, int A::*, float A::*, std::array<float, 3> A::*, std::array<float, 6> A::*,
                           std::array<float, 9> A::*>;

// More copies than anybody arranges around an axis; a false number must not keep the viewer busy for hours.
constexpr int mostInstances = 3600;

// One settable attribute. The type held by the field decides how the value is read, limited,
// written and parsed, so a new attribute needs a row in the table and, to be written in texts, its
// name in keyLineOrder and editorOrder.
struct Attribute {
    unsigned id;
    std::string_view name; // in texts; planes are written point by point, with "Pt1" to "Pt3" behind it
    Field field;
};

using namespace objectAttribute;

const Attribute attributeTable[] = {
    {creaseAngle, "creaseAngle", &A::creaseAngle},
    {cullingMode, "cullingMode", &A::cullingMode},
    {cuttingPlaneVisible, "cuttingPlaneVisible", &A::cuttingPlaneVisible},
    {cuttingPlane, "cuttingPlane", &A::cuttingPlane},
    {drawMode, "drawMode", &A::drawMode},
    {faces, "faces", &A::faces},
    {smoothFaces, "smoothFaces", &A::smoothFaces},
    {transparencyLevel, "transparencyLevel", &A::transparencyLevel},
    {faceColour, "faceColour", &A::faceColour},
    {numInstances, "numInstances", &A::numInstances},
    {replicationRotAngle, "replicationRotAngle", &A::replicationRotAngle},
    {replicationRotAxis, "replicationRotAxis", &A::replicationRotAxis},
    {replicationTrans, "replicationTrans", &A::replicationTrans},
    {lighting, "lighting", &A::lighting},
    {specular, "specular", &A::specular},
    {lines, "lines", &A::lines},
    {smoothLines, "smoothLines", &A::smoothLines},
    {lineTransparencyLevel, "LineTransparencyLevel", &A::lineTransparencyLevel},
    {lineWidth, "lineWidth", &A::lineWidth},
    {lineColour, "lineColour", &A::lineColour},
    {useSimplifiedFaces, "useSimplifiedFaces", &A::useSimplifiedFaces},
    {mirrorPlaneVisible, "mirrorPlaneVisible", &A::mirrorPlaneVisible},
    {mirrorPlane, "mirrorPlane", &A::mirrorPlane},
    {offsetAngle, "offsetAngle", &A::offsetAngle},
    {offsetRotAxis, "offsetRotAxis", &A::offsetRotAxis},
    {offsetScale, "offsetScale", &A::offsetScale},
    {offsetTrans, "offsetTrans", &A::offsetTrans},
    {overlay, "overlay", &A::overlay},
    {pickable, "pickable", &A::pickable},
    {polygonMode, "polygonMode", &A::polygonMode},
    {polygonOffset, "polygonOffset", &A::polygonOffset},
    {pulseFrontTime, "pulseFrontTime", &A::pulseFrontTime},
    {pulseFrontIntervalTime, "pulseFrontIntervalTime", &A::pulseFrontIntervalTime},
    {pulseLengthTime, "pulseLengthTime", &A::pulseLengthTime},
    {streakLines, "streakLines", &A::streakLines},
    {streakLineDimension, "streakLineDimension", &A::streakLineDimension},
    {symbols, "symbols", &A::symbols},
    {symbolScale, "symbolScale", &A::symbolScale},
    {drawTexture, "drawTexture", &A::drawTexture},
    {transparent, "transparent", &A::transparent},
    {vertices, "vertices", &A::vertices},
    {vertexTransparencyLevel, "VertexTransparencyLevel", &A::vertexTransparencyLevel},
    {pointSize, "pointSize", &A::pointSize},
    {visibility, "visibility", &A::visibility},
    {visibility2, "visibility2", &A::visibility2},
    {visibilityMirrorBase, "visibilityMirrorBase", &A::visibilityMirrorBase},
    {visibilityTransformBase, "visibilityTransformBase", &A::visibilityTransformBase},
    {volume, "volume", &A::volume},
};

const Attribute* findAttribute(unsigned id) {
    const auto it = std::ranges::find(attributeTable, id, &Attribute::id);
    return it == std::end(attributeTable) ? nullptr : &*it;
}

const Attribute* findAttribute(std::string_view name) {
    const auto it = std::ranges::find(attributeTable, name, &Attribute::name);
    return it == std::end(attributeTable) ? nullptr : &*it;
}

// Every value that comes from outside ends up in its range.
int fitted(unsigned id, int value) {
    switch (id) {
    case lineWidth:
        return std::clamp(value, 1, 100);
    case streakLineDimension:
        return std::clamp(value, 1, 64);
    case numInstances:
        return std::clamp(value, 0, mostInstances);
    default:
        return value;
    }
}

float fitted(unsigned id, float value) {
    // NaN becomes 0 first, as it compares false with everything and must not reach the range
    // checks.
    if (std::isnan(value))
        value = 0;
    switch (id) {
    case creaseAngle:
    case replicationRotAngle:
        // An angle outside the range is dropped to 0 and not wrapped: 359.5 stays, while 360, 400
        // and -90 all become 0. offsetAngle is not among these cases and may be negative or above
        // 360.
        return value >= 0 && value < 360 ? value : 0;
    case transparencyLevel:
    case lineTransparencyLevel:
    case vertexTransparencyLevel:
        return limited(value, 0.f, 1.f);
    case pointSize:
        return limited(value, 1.f, 1000.f);
    default:
        return value;
    }
}

bool movesPulses(unsigned id) {
    // These are the attributes that updatePulses hands to SetPulses. A further parameter there
    // needs its id here too, or a change of it would not show.
    return id == pulseFrontTime || id == pulseFrontIntervalTime || id == pulseLengthTime || id == streakLineDimension ||
           id == symbolScale;
}

int nextObjectId() {
    // Numbers start at 0 and rise with each new object; the number of a deleted one is not given
    // out again.
    static int next = 0;
    return next++;
}

// The engine names the domain first.
int findPart(const std::string& name) {
    std::string domain, sub, object, frame;
    int instance = 0;
    // Names that don't parse or have no domain share part 0.
    if (!yol::ViewerName::parseViewerName(name, domain, sub, object, instance, frame) || domain.empty())
        return 0;
    static std::map<std::string, int> parts;
    // Domains are numbered from 1 as they turn up: the first gets 0 + 1 = 1, the next new one 2.
    // try_emplace leaves a known domain alone, so its objects share one number, and the map lasts
    // as long as the program.
    return parts.try_emplace(domain, static_cast<int>(parts.size()) + 1).first->second;
}

} // namespace

// The part is found from name_, as the parameter has been moved from by then. So name_ must stay
// declared before part_.
jeqGraphicObj::jeqGraphicObj(jeqViewer& viewer, std::string name)
    : viewer_(viewer), name_(std::move(name)), objectId_(nextObjectId()), part_(findPart(name_)) {}

jeqGraphicObj::~jeqGraphicObj() = default;

// Fields of the table come first, then answers worked out from the object's state. A stored float
// or array gives 0 here, so a creaseAngle of 30 has to be asked for with GetFloatAttribute.
// Without geometry, objectId to isShown still answer and textureMode gives -1, while the remaining
// ids give 0.
int jeqGraphicObj::GetIntAttribute(unsigned id) const {
    if (const Attribute* a = findAttribute(id)) {
        if (const auto* field = std::get_if<bool A::*>(&a->field))
            return attributes_.**field;
        if (const auto* field = std::get_if<int A::*>(&a->field))
            return attributes_.**field;
        return 0;
    }
    const ObjectGeometry* g = geometry_.get();
    switch (id) {
    case objectAttribute::objectId:
        return objectId_;
    case dataLoaded:
        return dataLoaded_;
    case isDecoration:
        return IsDecoration();
    case isShown:
        return IsShown();
    case textureMode:
        return g && g->texture ? g->texture->mode : -1;
    default:
        break;
    }
    if (!g)
        return 0;
    switch (id) {
    case hasImage:
        return !g->imagePixels.isNull();
    case hasLabel:
        return g->label || g->legend;
    case has2DTexts:
        return g->Has2DTexts();
    case has3DTexts:
        return g->Has3DTexts();
    case hasFaces:
        return !g->drawn().faces.empty() || g->HasFaceSets() || g->points || g->streakSymbol;
    case hasFaceSets:
        return g->HasFaceSets();
    case hasLines:
        return !g->drawn().lineSegs.empty();
    case hasTexture:
        return !g->texturePixels.isNull();
    case hasVertexTransparencies:
        // Transparency by vertex needs both the values and a map to look them up in; one alone
        // doesn't count.
        return !g->vertexTransparencies.empty() && !g->transparencyMap.isEmpty();
    case hasVertices:
        return !g->vertices.empty();
    case isBackground:
        return g->IsBackground();
    default:
        return 0;
    }
}

float jeqGraphicObj::GetFloatAttribute(unsigned id) const {
    if (const Attribute* a = findAttribute(id))
        if (const auto* field = std::get_if<float A::*>(&a->field))
            return attributes_.**field;
    return static_cast<float>(GetIntAttribute(id));
}

// The pointer leads into attributes_ itself, so it shows later changes and lasts as long as the
// object. The caller must know from the id whether 3, 6 or 9 floats lie behind it. Scalars and
// unknown ids give null.
const float* jeqGraphicObj::GetAttributePointer(unsigned id) const {
    const Attribute* a = findAttribute(id);
    return a ? std::visit(
                   [&](auto field) -> const float* {
                       if constexpr (requires { (attributes_.*field).data(); })
                           return (attributes_.*field).data();
                       return nullptr;
                   },
                   a->field)
             : nullptr;
}

bool jeqGraphicObj::SetIntAttribute(unsigned id, int value) {
    // These two are requests and not stored attributes: nothing is kept, and the result just tells
    // whether the value was nonzero.
    if (id == redrawAll || id == redrawTexts)
        return value != 0;
    const Attribute* a = findAttribute(id);
    if (!a)
        return false;
    if (const auto* field = std::get_if<bool A::*>(&a->field))
        attributes_.** field = value != 0;
    else if (const auto* number = std::get_if<int A::*>(&a->field))
        attributes_.** number = fitted(id, value);
    else
        return false;
    // updatePulses returns true in any case, so this is true as well; the condition merely limits
    // the rebuilding to the ids that need it.
    return !movesPulses(id) || updatePulses();
}

bool jeqGraphicObj::SetFloatAttribute(unsigned id, float value) {
    const Attribute* a = findAttribute(id);
    const auto* field = a ? std::get_if<float A::*>(&a->field) : nullptr;
    // Ids without a float field take the integer way, where 2.7 becomes 2 and NaN becomes 0. The
    // clamp comes before the cast because casting a float beyond the range of int is undefined;
    // 2e9 still fits below 2147483647.
    if (!field)
        return SetIntAttribute(id, static_cast<int>(std::clamp(std::isnan(value) ? 0 : value, -2e9f, 2e9f)));
    attributes_.** field = fitted(id, value);
    return !movesPulses(id) || updatePulses();
}

// values must hold as many floats as the field has. Null resets: a colour gets -1 as its first
// number, which isUnsetColour reads as not set, and other arrays become zeros. Once offsetCentre
// is reset, ApplyOffsetTransform finds a centre by itself again.
bool jeqGraphicObj::SetArrayAttribute(unsigned id, const float* values) {
    if (id == offsetCentre) {
        offsetCentre_.reset();
        if (values)
            offsetCentre_ = {values[0], values[1], values[2]};
        return true;
    }
    const Attribute* a = findAttribute(id);
    return a && std::visit(
                    [&](auto field) {
                        // The requires test picks the array fields at compile time, so one visitor
                        // also compiles for bool, int and float, which have no data().
                        if constexpr (requires { (attributes_.*field).data(); }) {
                            auto& list = attributes_.*field;
                            if (values)
                                std::copy_n(values, list.size(), list.begin());
                            else if (id == faceColour || id == lineColour)
                                list[0] = -1;
                            else
                                list.fill(0);
                            return true;
                        }
                        return false;
                    },
                    a->field);
}

bool jeqGraphicObj::updatePulses() {
    // A standard exception is reported through the viewer and goes no further, so the attribute
    // keeps its new value and the setter still counts as done. Without streak lines there is
    // nothing to do.
    if (geometry_ && geometry_->streakLines)
        try {
            geometry_->SetPulses(attributes_.pulseFrontTime, attributes_.pulseFrontIntervalTime,
                                 attributes_.pulseLengthTime, attributes_.streakLineDimension, attributes_.symbolScale);
        } catch (const std::exception& error) {
            viewer_.Report(ViewerHost::Message::error, std::string("ERROR in SetPulses: ") + error.what() + "\n");
        }
    return true;
}

// By an axis and an angle, as jeqViewer::ShowBackgroundRotation tells them.
void jeqGraphicObj::turnPanorama() {
    const char* wanted = std::getenv("TROV_BACKGROUND_ROTATE");
    // Three numbers for the axis and one for the angle: 0, 1, 0 and 90 give the axis {0, 0, 0, 0,
    // 1, 0} and an offsetAngle of 90. If the variable is missing or doesn't parse, both attributes
    // stay as they are.
    if (std::array<float, 4> turn; wanted && parseFloats(wanted, turn)) {
        attributes_.offsetRotAxis = {0, 0, 0, turn[0], turn[1], turn[2]};
        attributes_.offsetAngle = turn[3];
    }
}

bool jeqGraphicObj::LoadData(ViewerIF& link) {
    // Replaces whatever was there. dataLoaded_ is false until the end, so an exception on the way
    // leaves the object marked as not loaded. A false result still leaves the geometry in place
    // and marked as loaded.
    DropData();
    geometry_ = std::make_unique<ObjectGeometry>();
    const bool complete =
        geometry_->Load(link, [&](const std::string& text) { viewer_.Report(ViewerHost::Message::error, text); });
    if (geometry_->IsBackground())
        attributes_.faces = true;
    if (GetIntAttribute(textureMode) == 3)
        turnPanorama();
    // The dimension that came with the data goes over the one set before, within the attribute's
    // limits. This has to precede updatePulses, which hands the attribute on.
    if (geometry_->streakLines)
        attributes_.streakLineDimension = fitted(streakLineDimension, geometry_->streakLines->dimension);
    if (attributes_.pulseFrontTime >= 0) // else whole lines, which are there already
        updatePulses();
    dataLoaded_ = true;
    return complete;
}

bool jeqGraphicObj::LoadData(ViewerIF& link, ViewerToken token) {
    // Works on the geometry that is there and makes one only if there is none, unlike the other
    // LoadData, which starts afresh. The pulses are rebuilt whatever the result, from the
    // attributes as they stand.
    if (!geometry_)
        geometry_ = std::make_unique<ObjectGeometry>();
    const bool loaded = geometry_->LoadData(
        link, token, [&](const std::string& text) { viewer_.Report(ViewerHost::Message::error, text); });
    updatePulses();
    dataLoaded_ = true;
    return loaded;
}

bool jeqGraphicObj::WriteData(ViewerIF& link) const {
    // The steps are joined by &&, so the first failure ends the writing and no DONE follows a
    // geometry that failed to save. An object without geometry writes just DONE.
    return (!geometry_ || geometry_->Save(link)) && link.WriteToken(ViewerToken::DONE) && link.Flush();
}

void jeqGraphicObj::DropData() {
    // The attributes, the offset centre and the drag shift stay, so data loaded afterwards appears
    // with the same settings.
    dataLoaded_ = false;
    geometry_.reset();
}

void jeqGraphicObj::SetText2D(float x, float y, float height, const std::string& text) {
    DropData();
    geometry_ = std::make_unique<ObjectGeometry>();
    geometry_->SetText(x, y, height, text);
}

void jeqGraphicObj::SetImage2D(const QImage& image, int anchor) {
    DropData();
    geometry_ = std::make_unique<ObjectGeometry>();
    // Record and pixels are set together, because Draw2D takes the record for granted once there
    // are pixels.
    geometry_->image.emplace().anchor = anchor;
    geometry_->imagePixels = image;
}

// --- Texts ---

namespace {

// The order in which WriteKeyLines and Dump put out attributes. Names must be spelt as in
// attributeTable, since forEachLine uses what findAttribute returns without a check for null.
// pickable and useSimplifiedFaces are neither here nor in editorOrder, so they are not written,
// though ParseKeyValue accepts them.
constexpr std::string_view keyLineOrder[] = {"visibility",
                                             "visibility2",
                                             "visibilityMirrorBase",
                                             "visibilityTransformBase",
                                             "lighting",
                                             "specular",
                                             "drawTexture",
                                             "polygonMode",
                                             "overlay",
                                             "volume",
                                             "lines",
                                             "vertices",
                                             "faces",
                                             "symbols",
                                             "streakLines",
                                             "streakLineDimension",
                                             "symbolScale",
                                             "smoothFaces",
                                             "smoothLines",
                                             "lineWidth",
                                             "creaseAngle",
                                             "transparent",
                                             "transparencyLevel",
                                             "LineTransparencyLevel",
                                             "VertexTransparencyLevel",
                                             "faceColour",
                                             "lineColour",
                                             "cuttingPlaneVisible",
                                             "cuttingPlane",
                                             "offsetRotAxis",
                                             "offsetAngle",
                                             "offsetTrans",
                                             "offsetScale",
                                             "mirrorPlaneVisible",
                                             "mirrorPlane",
                                             "pointSize",
                                             "numInstances",
                                             "replicationTrans",
                                             "replicationRotAxis",
                                             "replicationRotAngle",
                                             "polygonOffset",
                                             "drawMode",
                                             "cullingMode",
                                             "pulseFrontTime",
                                             "pulseFrontIntervalTime",
                                             "pulseLengthTime"};

// The words of choices, in the order of their numbers.
struct Choice {
    std::string_view name;
    // The position of a word is the value it stands for. Where dumped is empty, as for
    // polygonOffset, Dump prints the number alone.
    std::vector<std::string_view> dumped, edited;
};
const Choice choices[] = {
    {"cullingMode", {"NO", "BACK", "FRONT"}, {"None", "Back", "Front"}},
    {"drawMode",
     {"NORMAL", "SPARSE OFF", "SPARSE ON", "ALWAYS ON", "PRIORITY"},
     {"Normal", "Off during sparse", "On during sparse", "Always on", "Low priority"}},
    {"polygonMode", {"FILL", "LINE", "POINT"}, {"fill", "line", "point"}},
    {"polygonOffset", {}, {"None", "For Contours", "For Faces", "For Parts of Faces"}},
};
const Choice* findChoice(std::string_view name) {
    const auto it = std::ranges::find(choices, name, &Choice::name);
    return it == std::end(choices) ? nullptr : &*it;
}

// Ranges of the editor's number fields: lowest, highest, step, decimals.
struct Range {
    std::string_view name;
    // A letter and four numbers parted by colons: "r0:359.999:1:3" runs from 0 to 359.999 in steps
    // of 1 with 3 decimals, and R goes with 0 decimals. These limits can be tighter than those of
    // fitted: a key line may set a lineWidth of 50, though the editor's field ends at 10.
    std::string_view text;
};
constexpr Range ranges[] = {{"creaseAngle", "r0:359.999:1:3"}, {"transparencyLevel", "r0:1:0.01:3"},
                            {"numInstances", "R0:3600:1:0"},   {"replicationRotAngle", "r0:359.999:1:3"},
                            {"lineWidth", "R1:10:1:0"},        {"LineTransparencyLevel", "r0:1:0.01:3"},
                            {"offsetAngle", "r0:359.999:1:3"}, {"streakLineDimension", "R1:32:1:0"},
                            {"pointSize", "R1:16:1:0"},        {"VertexTransparencyLevel", "r0:1:0.01:3"}};

constexpr std::string_view editorOrder[] = {"creaseAngle",
                                            "cullingMode",
                                            "cuttingPlaneVisible",
                                            "cuttingPlane",
                                            "drawMode",
                                            "drawTexture",
                                            "faces",
                                            "faceColour",
                                            "smoothFaces",
                                            "transparencyLevel",
                                            "numInstances",
                                            "replicationRotAngle",
                                            "replicationRotAxis",
                                            "replicationTrans",
                                            "lighting",
                                            "specular",
                                            "lines",
                                            "lineColour",
                                            "smoothLines",
                                            "lineWidth",
                                            "LineTransparencyLevel",
                                            "mirrorPlaneVisible",
                                            "mirrorPlane",
                                            "visibilityMirrorBase",
                                            "offsetAngle",
                                            "offsetRotAxis",
                                            "offsetScale",
                                            "offsetTrans",
                                            "visibilityTransformBase",
                                            "overlay",
                                            "polygonMode",
                                            "polygonOffset",
                                            "pulseFrontIntervalTime",
                                            "pulseFrontTime",
                                            "pulseLengthTime",
                                            "streakLines",
                                            "streakLineDimension",
                                            "symbols",
                                            "symbolScale",
                                            "transparent",
                                            "vertices",
                                            "pointSize",
                                            "VertexTransparencyLevel",
                                            "visibility",
                                            "visibility2",
                                            "volume"};

// Calls visit(key, value) for the attribute, for planes three times.
void forEachLine(const ObjectAttributes& attributes, std::string_view name, const auto& visit) {
    // visit gets a bool, an int, a float or a span of const floats, so visitors need just these
    // four cases. The nine floats of a plane go out in threes: mirrorPlane gives mirrorPlanePt1
    // with floats 0 to 2, mirrorPlanePt2 with 3 to 5 and mirrorPlanePt3 with 6 to 8.
    std::visit(
        [&](auto field) {
            const auto& value = attributes.*field;
            if constexpr (requires { value.data(); }) {
                if (value.size() == 9) {
                    for (size_t i = 0; i < 3; ++i)
                        visit(std::string(name) + "Pt" + std::to_string(i + 1), std::span(value).subspan(3 * i, 3));
                    return;
                }
                visit(std::string(name), std::span<const float>(value));
            } else {
                visit(std::string(name), value);
            }
        },
        findAttribute(name)->field);
}

bool isUnsetColour(std::string_view name, const ObjectAttributes& attributes) {
    // A negative first number marks a colour as not set. WriteKeyLines and Dump leave such a
    // colour out, while GetEditorLines writes it as -1 0 0, which leaves it unset when read back.
    return (name == "faceColour" && attributes.faceColour[0] < 0) ||
           (name == "lineColour" && attributes.lineColour[0] < 0);
}

} // namespace

void jeqGraphicObj::WriteKeyLines(int file, bool withCounts) const {
    for (const std::string_view name : keyLineOrder)
        if (!isUnsetColour(name, attributes_))
            forEachLine(attributes_, name, [&](const std::string& key, const auto& value) {
                using T = std::remove_cvref_t<decltype(value)>;
                if constexpr (std::is_same_v<T, bool>)
                    KeyWriteOnOff(file, key, value);
                else if constexpr (std::is_same_v<T, int>)
                    KeyWriteInts(file, key, {&value, 1});
                else if constexpr (std::is_same_v<T, float>)
                    KeyWriteFloats(file, key, {&value, 1});
                else
                    KeyWriteFloats(file, key, value);
            });
    if (!withCounts || !geometry_)
        return;
    // These counts describe the data and can't be set: ParseKeyValue finds no such names in the
    // table and returns false for them.
    const std::pair<std::string_view, int> counts[] = {{"numVertices", geometry_->numVertices()},
                                                       {"numLineSegs", geometry_->numLineSegs()},
                                                       {"numFaces", geometry_->numFaces},
                                                       {"numFaceEntries", static_cast<int>(geometry_->faces.size())}};
    for (const auto& [key, count] : counts)
        KeyWriteInts(file, key, {&count, 1});
}

bool jeqGraphicObj::ParseKeyValue(std::string_view key, std::string_view value) {
    // A point of a plane keeps the other two.
    if (key.size() > 3 && key.substr(key.size() - 3, 2) == "Pt") {
        const Attribute* a = findAttribute(key.substr(0, key.size() - 3));
        // For "cuttingPlanePt2" the name is cut to cuttingPlane, and '2' - '1' gives point 1,
        // whose floats start at 3 * 1 = 3. A last character other than 1, 2 or 3 is refused.
        const int point = key.back() - '1';
        if (!a || a->name == key || point < 0 || point > 2 ||
            !std::holds_alternative<std::array<float, 9> A::*>(a->field))
            return false;
        // The numbers are parsed into a copy, so a text that fails leaves the stored plane
        // untouched.
        auto plane = attributes_.*std::get<std::array<float, 9> A::*>(a->field);
        return parseFloats(value, std::span(plane).subspan(static_cast<size_t>(3 * point), 3)) &&
               SetArrayAttribute(a->id, plane.data());
    }
    const Attribute* a = findAttribute(key);
    // Values go through the setters, so texts get the same limits and pulse updates as values set
    // by id. For a bool just the exact word On is true; anything else switches it off. A plane
    // under its plain name takes all nine numbers at once.
    return a && std::visit(
                    [&](auto field) {
                        using T = std::remove_cvref_t<decltype(attributes_.*field)>;
                        if constexpr (std::is_same_v<T, bool>) {
                            return SetIntAttribute(a->id, value == "On");
                        } else if constexpr (std::is_same_v<T, int>) {
                            return SetIntAttribute(a->id, parseInt(value));
                        } else if constexpr (std::is_same_v<T, float>) {
                            return SetFloatAttribute(a->id, parseFloat(value));
                        } else {
                            T numbers;
                            return parseFloats(value, numbers) && SetArrayAttribute(a->id, numbers.data());
                        }
                    },
                    a->field);
}

void jeqGraphicObj::Dump(std::FILE* file, int indent) const {
    const auto line = [&](std::string_view key, const std::string& value) {
        // %*c pads one space to the width of indent, so even an indent of 0 gives one space. A
        // string_view need not end in a zero, hence the key's length goes along.
        std::fprintf(file, "%*c%.*s: %s\n", indent, ' ', static_cast<int>(key.size()), key.data(), value.c_str());
    };
    line("objectid", std::to_string(objectId_));
    line("objectname", name_);
    for (const std::string_view name : keyLineOrder)
        if (!isUnsetColour(name, attributes_))
            forEachLine(attributes_, name, [&](const std::string& key, const auto& value) {
                using T = std::remove_cvref_t<decltype(value)>;
                if constexpr (std::is_same_v<T, int>) {
                    const Choice* choice = findChoice(name);
                    // A value beyond the words is printed as a bare number: a drawMode of 1 gives
                    // 1(SPARSE OFF), a drawMode of 9 just 9.
                    const bool named = choice && value >= 0 && static_cast<size_t>(value) < choice->dumped.size();
                    line(key, std::to_string(value) +
                                  (named ? "(" + std::string(choice->dumped[static_cast<size_t>(value)]) + ")" : ""));
                } else if constexpr (std::is_arithmetic_v<T>) {
                    line(key, formatFloat(value));
                } else {
                    line(key, value.size() == 6
                                  ? "(" + formatFloats(value.first(3)) + ") (" + formatFloats(value.last(3)) + ")"
                                  : formatFloats(value));
                }
            });
    const auto has = [&](const std::string& what) { std::fprintf(file, "%*cHas %s\n", indent, ' ', what.c_str()); };
    if (!geometry_)
        return has("no Data");
    const auto counted = [&](size_t count, const char* what) {
        if (count > 0)
            has("(" + std::to_string(count) + ") " + what);
    };
    if (geometry_->label || geometry_->legend)
        has("2d Label");
    if (geometry_->Has2DTexts())
        counted(geometry_->texts->strings.size(), "2d Text");
    if (!geometry_->imagePixels.isNull())
        has("2d Image");
    if (geometry_->texture)
        has("Texture");
    if (geometry_->Has3DTexts())
        counted(geometry_->texts->strings.size(), "3d Text");
    counted(static_cast<size_t>(geometry_->numVertices()), "3d Vertices");
    counted(static_cast<size_t>(geometry_->numLineSegs()), "3d Lines");
    counted(static_cast<size_t>(geometry_->numFaces), "3d Faces");
}

// Lines read key[type] = value, where the type tells the editor what field to offer: b for a
// switch, l with the words of a choice, c for a colour, f with a count of floats, or the text of a
// range. cullingMode, for one, gets the type lNone:Back:Front.
std::vector<std::string> jeqGraphicObj::GetEditorLines() const {
    std::vector<std::string> result{"Name[s1] = " + name_};
    for (const std::string_view name : editorOrder)
        forEachLine(attributes_, name, [&](const std::string& key, const auto& value) {
            using T = std::remove_cvref_t<decltype(value)>;
            const auto range = std::ranges::find(ranges, name, &Range::name);
            std::string type, text;
            if constexpr (std::is_same_v<T, bool>) {
                type = "b", text = value ? "On" : "Off";
            } else if constexpr (std::is_arithmetic_v<T>) {
                text = formatFloat(value);
                if (const Choice* choice = findChoice(name)) {
                    type = "l";
                    for (const std::string_view word : choice->edited)
                        type += (type.size() > 1 ? ":" : "") + std::string(word);
                } else {
                    type = range != std::end(ranges) ? range->text : "f1";
                }
            } else {
                type = name == "faceColour" || name == "lineColour" ? "c" : "f" + std::to_string(value.size());
                text = isUnsetColour(name, attributes_) ? "-1 0 0" : formatFloats(value);
            }
            result.push_back(key + "[" + type + "] = " + text);
        });
    return result;
}

// --- Drawing ---

namespace {

// A dot with a short line, at the vertices of a smooth mesh and in the middle of the triangles of a flat one.
void drawNormals(Graphics& g, const FaceMesh& mesh) {
    // The length of the normals follows the shortest side of the mesh, but a side of at most 1e-4
    // of the largest counts as flat and is passed over. A plate of 10 by 4 by 0 takes 4 and gets
    // normals of 4 / 20 = 0.2.
    const Vec3f extent = mesh.bounds.max - mesh.bounds.min;
    float shortest = mesh.bounds.largestExtent();
    for (const float side : {extent.x, extent.y, extent.z})
        if (side > 1e-4f * mesh.bounds.largestExtent())
            shortest = std::min(shortest, side);
    const bool smooth = !mesh.normals.empty();
    const size_t count = smooth ? mesh.positions.size() : mesh.triangles.size() / 3;
    std::vector<Vec3f> ends(2 * count); // all feet, then all tips
    std::vector<uint32_t> segments;
    for (size_t i = 0; i < count; ++i) {
        const auto corner = [&](size_t k) { return mesh.positions[mesh.triangles[3 * i + k]]; };
        ends[i] = smooth ? mesh.positions[i] : (1 / 3.f) * (corner(0) + corner(1) + corner(2));
        ends[count + i] =
            ends[i] + shortest / 20 * normalised(smooth ? mesh.normals[i] : mesh.faceNormals[mesh.faceOf(i)]);
        // Foot i and tip count + i make one segment. The dots below are the first count entries of
        // ends, so the feet must stay in front.
        segments.insert(segments.end(), {static_cast<uint32_t>(i), static_cast<uint32_t>(count + i)});
    }
    const Rgba colour = g.FurnitureColour();
    LineMesh lines;
    lines.positions = ends;
    lines.segments = segments;
    lines.segmentColours = {&colour, 1};
    PointMesh dots;
    dots.positions = std::span(ends).first(count);
    dots.colours = {&colour, 1};
    g.DrawLines(lines, {});
    g.DrawPoints(dots, {.pointSize = 3});
}

// What other faces hide on thin parts, see LineMesh::normals.
class HiddenSides {
  public:
    explicit HiddenSides(const Graphics& g) : graphics_(g) {
        // With OpenGL's matrices, (0, 0, -1, 0) in clip space leads to the viewer. Taken back into
        // the model it is the eye's place in a perspective view and a mere direction in an
        // orthographic one. Where texts are kept or the matrix can't be inverted, eye_ stays all
        // zeros, and then nothing counts as hidden.
        Matrix4 fromClip;
        // A file is for all views.
        if (!g.KeepsTexts() &&
            (g.matrices.GetMatrix(MatrixStack::projection) * g.matrices.GetMatrix(MatrixStack::modelView))
                .invert(fromClip))
            eye_ = fromClip.transform({0, 0, -1, 0});
    }
    // Not where a clip plane has taken the other face away.
    bool contain(Vec3f place, Vec3f side) const {
        // The product of side with the way from place to the eye, where place is multiplied by the
        // eye's last number so that nothing is divided by 0 at infinity. With the eye at {0, 0,
        // 10, 1}, a place at the origin and a side of {0, 0, -1} it is -10: the side looks away.
        const double facing = side.x * (eye_[0] - eye_[3] * place.x) + side.y * (eye_[1] - eye_[3] * place.y) +
                              side.z * (eye_[2] - eye_[3] * place.z);
        return facing < 0 && graphics_.IsWithinClipPlanes(place - side);
    }

  private:
    const Graphics& graphics_;
    std::array<double, 4> eye_{}; // in the model; at infinity where the last is 0
};

void drawSeenLines(Graphics& g, const LineMesh& mesh, const SurfaceStyle& style) {
    if (mesh.normals.empty())
        return g.DrawLines(mesh, style);
    const HiddenSides hidden(g);
    std::vector<uint32_t> segments;
    std::vector<Rgba> colours;
    for (size_t i = 0; i + 1 < mesh.segments.size(); i += 2) {
        const uint32_t from = mesh.segments[i], to = mesh.segments[i + 1];
        // A segment is judged once, at its middle and with the mean of its two normals, and is
        // kept or dropped whole.
        if (hidden.contain(0.5f * (mesh.positions[from] + mesh.positions[to]),
                           0.5f * (mesh.normals[from] + mesh.normals[to])))
            continue;
        segments.insert(segments.end(), {from, to});
        // A single colour serves all segments. A longer list has one for each, so it must shrink
        // along with them; i counts ends, hence i / 2.
        if (mesh.segmentColours.size() > 1)
            colours.push_back(mesh.segmentColours[i / 2]);
    }
    // With nothing hidden the mesh goes out as it is, with its own id. The shortened copy gets the
    // id 0, so that it doesn't go by the id of the full mesh.
    if (segments.size() == mesh.segments.size())
        return g.DrawLines(mesh, style);
    LineMesh seen = mesh;
    seen.id = 0;
    seen.segments = segments;
    if (mesh.segmentColours.size() > 1)
        seen.segmentColours = colours;
    g.DrawLines(seen, style);
}

// The depth of a place, or that of the symbols that mark it, where they come before it.
float depthBeforeSymbols(const Graphics& g, const jeqGraphicObj::Pass& pass, Vec3f place, float depth) {
    Matrix4 toModel;
    if (!g.matrices.GetMatrix(MatrixStack::modelView).invert(toModel))
        return depth;
    // In eye space +z points at the viewer. Normalised in the model it is a step of length 1, so
    // reach is a length in the model, the largest among the objects drawn in this pass. With no
    // symbols there, or a point that doesn't project, the given depth stays.
    const Vec3f toEye = normalised(toModel.transformDirection({0, 0, 1}));
    float reach = 0;
    for (const jeqGraphicObj* object : pass.scene)
        if (object->IsDrawn(pass))
            reach = std::max(reach, object->geometry()->reachOfSymbolsAt(place, toEye));
    Vec3f before;
    return reach > 0 && g.Project(place + reach * toEye, before) ? before.z : depth;
}

// A text as a picture, with the point of it that lies at the text's place. Null when there is nothing to see.
std::pair<QImage, QPoint> paintText(const std::string& text, const TextStyle& style) {
    const QSizeF size = measureText(text, style);
    // The first test is written as a negation so that a height of NaN is refused too. The limits
    // on the size bound the memory that the picture takes.
    if (!(style.height > 1) || size.width() > 10000 || size.height() > 10000 || !std::isfinite(style.angle))
        return {};
    // The text's point is the origin here. justification moves the box by half its width per step:
    // a width of 100 starts at 0, -50 or -100 for 0, 1 and 2. The turned box gets a margin of 2
    // pixels, and -topLeft() is where the origin lies in the picture.
    const QRectF upright({-size.width() * style.justification / 2, -style.height / 2}, size);
    const QRect turned = QTransform().rotate(-style.angle).mapRect(upright).toAlignedRect().adjusted(-2, -2, 2, 2);
    QImage picture(turned.size(), QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    drawText(painter, -turned.topLeft(), text, style);
    painter.end();
    return {picture, -turned.topLeft()};
}

} // namespace

bool jeqGraphicObj::HasOffsetTransform() const {
    return attributes_.offsetAngle != 0 || attributes_.offsetTrans != std::array<float, 3>{} ||
           attributes_.offsetScale != std::array<float, 3>{1, 1, 1};
}

void jeqGraphicObj::ApplyOffsetTransform(Graphics& g) const {
    const A& a = attributes_;
    // A centre set from outside goes first, then that of the bounds, then the origin. forEachCopy
    // shifts the geometry by dragShift_ inside this transform, so the centre of the bounds has to
    // include the shift to stay in the middle of the object.
    const Vec3f centre = offsetCentre_ ? Vec3f{(*offsetCentre_)[0], (*offsetCentre_)[1], (*offsetCentre_)[2]}
                         : geometry_ && !geometry_->bounds.isEmpty() ? geometry_->bounds.centre() + dragShift_
                                                                     : Vec3f{};
    g.ApplyObjectTransform(a.offsetAngle, a.offsetRotAxis.data(), a.offsetTrans.data(), &centre, a.offsetScale.data());
}

// Three layers nest here: the base and its offset copy, in each the object and its mirror image,
// in each of those the instances. With 3 instances, a mirror plane, an offset and both bases
// visible, visit runs up to 3 * 2 * 2 = 12 times. It gets the number of the instance, which starts
// at 0 again in each layer. The matrix stack ends as it began.
void jeqGraphicObj::forEachCopy(Graphics& g, const std::function<void(int)>& visit) const {
    const A& a = attributes_;
    const auto instances = [&] {
        g.matrices.PushMatrix();
        for (int i = 0; i < std::max(a.numInstances, 1) && g.IsDrawing(); ++i) {
            // The outer matrix is not reset between instances, so the steps add up: at 30 degrees
            // the third one is turned by 60. The inner push keeps the drag shift out of that sum.
            if (i > 0)
                g.ApplyObjectTransform(a.replicationRotAngle, a.replicationRotAxis.data(), a.replicationTrans.data());
            g.matrices.PushMatrix();
            g.matrices.Translate(dragShift_.x, dragShift_.y, dragShift_.z);
            visit(i);
            g.matrices.PopMatrix();
        }
        g.matrices.PopMatrix();
    };
    const auto mirrored = [&] {
        if (!a.mirrorPlaneVisible || a.visibilityMirrorBase)
            instances();
        if (!a.mirrorPlaneVisible)
            return;
        g.matrices.PushMatrix();
        if (g.ReflectInPlane(a.mirrorPlane.data()))
            instances();
        g.matrices.PopMatrix();
    };
    // Without an offset the base is drawn whatever visibilityTransformBase says, or switching that
    // off would make the object vanish.
    if (!HasOffsetTransform())
        return mirrored();
    if (a.visibilityTransformBase)
        mirrored();
    g.matrices.PushMatrix();
    ApplyOffsetTransform(g);
    mirrored();
    g.matrices.PopMatrix();
}

Box jeqGraphicObj::GetModelBounds() const {
    Box box;
    if (!geometry_ || geometry_->bounds.isEmpty())
        return box;
    // Its matrices know nothing of the view, so the box is in the space of the scene. It is made
    // from the corners of the geometry's box, so after a turn it can be larger than the shapes
    // need.
    Graphics scratch; // for its matrices
    forEachCopy(scratch, [&](int) {
        const Matrix4& m = scratch.matrices.GetMatrix(MatrixStack::modelView);
        for (int i = 0; i < 8; ++i)
            box.add(m.transformPoint(geometry_->bounds.corner(i)));
    });
    return box;
}

bool jeqGraphicObj::hasTransparentFaces() const {
    // The switch rules over the levels: with it off, the faces count as opaque whatever the other
    // values say.
    return attributes_.transparent && (attributes_.transparencyLevel != 0 || GetIntAttribute(hasVertexTransparencies));
}

bool jeqGraphicObj::hasTransparentLines() const {
    return attributes_.transparent &&
           (attributes_.lineTransparencyLevel != 0 || GetIntAttribute(hasVertexTransparencies));
}

bool jeqGraphicObj::IsTransparent() const {
    return IsShown() && ((attributes_.faces && hasTransparentFaces()) || (attributes_.lines && hasTransparentLines()) ||
                         (attributes_.volume && GetIntAttribute(hasFaceSets) && hasTransparentFaces()));
}

SurfaceStyle jeqGraphicObj::styleFor(bool isTransparent, int instance) const {
    SurfaceStyle style;
    style.objectId = objectId_;
    style.part = part_;
    style.instance = instance;
    style.pickable = attributes_.pickable;
    style.transparent = isTransparent;
    style.lit = attributes_.lighting;
    style.specular = attributes_.specular;
    // fitted lets these two attributes through unchanged, so they are brought into the range of
    // the enums here.
    style.culling = static_cast<SurfaceStyle::Culling>(std::clamp(attributes_.cullingMode, 0, 2));
    style.polygonMode = static_cast<SurfaceStyle::PolygonMode>(std::clamp(attributes_.polygonMode, 0, 2));
    style.polygonOffset = attributes_.offsetSteps();
    style.pointSize = attributes_.pointSize;
    style.lineWidth = static_cast<float>(attributes_.lineWidth);
    style.hasFaces = attributes_.faces || attributes_.polygonOffset == 1;
    style.isSymbol = geometry_->areSymbols || geometry_->streakLines;
    // A texture needs the switch, its pixels and a blend other than 0. The style just points to
    // the pixels in geometry_, so it must not outlast them.
    if (attributes_.drawTexture && geometry_->texture && !geometry_->texturePixels.isNull() &&
        geometry_->texture->blend != 0) {
        style.texture = &geometry_->texturePixels;
        style.textureOverlay = geometry_->texture->blend == 1;
        style.textureReflects = geometry_->texture->mode == 1;
        style.textureRepeats = geometry_->texture->repeat != 0;
    }
    return style;
}

ColourSource jeqGraphicObj::colours(const Graphics& g, float transparency, const std::array<float, 3>& fixed) const {
    // The source points to the maps in geometry_ and must not outlive it. With transparent off,
    // both the level and the map for the vertices are taken out, so neither can thin the colours.
    ColourSource source{&geometry_->colorMap, &geometry_->transparencyMap, fixed,
                        attributes_.transparent ? transparency : 0, g.FurnitureColour()};
    if (!attributes_.transparent)
        source.transparencies = nullptr;
    return source;
}

bool jeqGraphicObj::IsDrawn(const Pass& pass) const {
    // Mode 1 is left out of sparse passes, 2 appears only in them, and 4 is not drawn at all. 0
    // and 3 both pass here and differ in surfaceMesh, where 3 keeps the full mesh. A true result
    // also means that geometry() is not null, which depthBeforeSymbols relies on.
    const int mode = attributes_.drawMode;
    return geometry_ && IsShown() && mode != 4 && !(mode == 1 && pass.sparse) && !(mode == 2 && !pass.sparse);
}

bool jeqGraphicObj::hasShapes(const Pass& pass) const {
    return IsDrawn(pass) && !geometry_->IsBackground() && (!geometry_->streakLines || attributes_.streakLines);
}

void jeqGraphicObj::Draw(Graphics& g, const Pass& pass) {
    if (!hasShapes(pass))
        return;
    // The plane holds for all copies and is switched off at the end, or it would cut what is drawn
    // next.
    if (attributes_.cuttingPlaneVisible)
        g.SetClipPlane(1, attributes_.cuttingPlane.data(), GetModelBounds());
    // In each copy the faces come before the lines, and clouds take faces only. drawTexts goes
    // through the copies itself, since it counts texts across them.
    if (pass.kind != Pass::texts)
        forEachCopy(g, [&](int instance) {
            drawFaces(g, pass, instance);
            if (pass.kind != Pass::clouds)
                drawLines(g, pass, instance);
        });
    else if (attributes_.overlay && geometry_->Has3DTexts())
        drawTexts(g, pass);
    g.DisableClipPlane(1);
}

void jeqGraphicObj::Prepare(const Graphics& g, const Pass& pass) {
    // Asks for the same mesh as drawFaces under like conditions, ahead of the drawing. The pointer
    // is dropped, as the mesh belongs to geometry_. Face sets are left out because their slices
    // depend on the view.
    if (hasShapes(pass) && attributes_.faces && attributes_.transparencyLevel < 1 && !geometry_->HasFaceSets())
        surfaceMesh(g, pass);
}

FaceMeshOptions jeqGraphicObj::meshOptions() const {
    return {attributes_.smoothFaces, attributes_.creaseAngle, attributes_.polygonMode != 0};
}

const FaceMesh* jeqGraphicObj::surfaceMesh(const Graphics& g, const Pass& pass) {
    const ColourSource source = colours(g, attributes_.transparencyLevel, attributes_.faceColour);
    // An object of mode 3 gets the full mesh even in sparse passes. The full mesh also steps in
    // where simplifiedMesh gives null.
    const bool coarse = (pass.sparse || attributes_.useSimplifiedFaces) && attributes_.drawMode != 3;
    const FaceMesh* mesh = coarse ? geometry_->simplifiedMesh(source, meshOptions()) : nullptr;
    return mesh ? mesh : geometry_->faceMesh(source, meshOptions());
}

void jeqGraphicObj::drawFaces(Graphics& g, const Pass& pass, int instance) {
    const bool isTransparent = hasTransparentFaces();
    // An object's faces are due in one kind of pass: opaque ones, with or without face sets, in
    // the opaque pass, transparent face sets among the clouds, other transparent faces in the
    // transparent pass. In the remaining passes this method returns at once.
    const Pass::Kind due = !isTransparent ? Pass::opaque : geometry_->HasFaceSets() ? Pass::clouds : Pass::transparent;
    if (pass.kind != due || attributes_.transparencyLevel >= 1)
        return;
    SurfaceStyle style = styleFor(isTransparent, instance);
    const ColourSource source = colours(g, attributes_.transparencyLevel, attributes_.faceColour);

    if (geometry_->HasFaceSets()) {
        style.fromBehind = true;
        Matrix4 inverse;
        if (!attributes_.volume || !g.matrices.GetMatrix(MatrixStack::modelView).invert(inverse))
            return;
        // The slices are asked for by the direction to the viewer, taken from the matrix of this
        // very copy, as a turned or mirrored one has the eye on another side. The branch ends with
        // a return, so face sets draw no surface mesh, symbols or points.
        const auto [mesh, thickness] =
            geometry_->sliceMesh(normalised(inverse.transformDirection({0, 0, 1})), source, meshOptions());
        style.thickness = thickness;
        if (mesh)
            g.DrawFaces(*mesh, style);
        return;
    }
    // The symbols of streak lines have their own switch and appear even with faces off.
    if (attributes_.symbols)
        if (const FaceMesh* mesh = geometry_->streakSymbolMesh(source, meshOptions()))
            g.DrawFaces(*mesh, style);
    if (!attributes_.faces)
        return;
    const FaceMesh* mesh = surfaceMesh(g, pass);
    if (mesh && g.normalsMode != Graphics::normalsOnly)
        g.DrawFaces(*mesh, style);
    if (mesh && g.normalsMode != Graphics::facesOnly)
        drawNormals(g, *mesh);
    if (const PointMesh* points = geometry_->symbolPointMesh(source))
        g.DrawPoints(*points, style);
}

void jeqGraphicObj::drawLines(Graphics& g, const Pass& pass, int instance) {
    // A fine mesh would keep a turning scene from moving.
    constexpr int mostSparseLines = 200000;
    const bool isTransparent = hasTransparentLines();
    // Draw doesn't call this for clouds or texts, so the comparison puts the lines into either the
    // opaque or the transparent pass. In a sparse pass more than 200000 lines are left out if
    // faces are on; without faces they are drawn however many there are.
    if (isTransparent == (pass.kind == Pass::transparent) && attributes_.lines &&
        attributes_.lineTransparencyLevel < 1 &&
        !(pass.sparse && attributes_.faces && geometry_->numLineSegs() > mostSparseLines)) {
        const ColourSource source = colours(g, attributes_.lineTransparencyLevel, attributes_.lineColour);
        if (const LineMesh* mesh = geometry_->lineMesh(source, attributes_.smoothLines))
            drawSeenLines(g, *mesh, styleFor(isTransparent, instance));
        if (const LineMesh* mesh = attributes_.symbols ? geometry_->streakSymbolLines(source) : nullptr)
            g.DrawLines(*mesh, styleFor(isTransparent, instance));
    }
    // Vertices take the colour of the faces with a transparency of 0, and the test for the opaque
    // pass keeps them from being drawn a second time.
    if (attributes_.vertices && pass.kind == Pass::opaque)
        if (const PointMesh* mesh = geometry_->pointMesh(colours(g, 0, attributes_.faceColour)))
            g.DrawPoints(*mesh, styleFor(false, instance));
}

void jeqGraphicObj::drawTexts(Graphics& g, const Pass& pass) const {
    // An empty list lets every text through. Otherwise place numbers the texts through all copies,
    // in the order in which findTextsWithRoom counted them: with 3 texts, the first of the second
    // copy is 3. It goes up for skipped texts as well, or the two counts would drift apart.
    const std::vector<bool> haveRoom = g.KeepsTexts() ? findTextsWithRoom(g) : std::vector<bool>();
    size_t place = 0;
    forEachCopy(g, [&](int) {
        for (size_t i = 0; i < geometry_->texts->strings.size(); ++i, ++place)
            if (haveRoom.empty() || haveRoom[place])
                drawText(g, pass, i);
    });
}

// A file can't choose for each view which texts to show: of those that lie on one another at first, in all copies, it
// gets the nearest.
std::vector<bool> jeqGraphicObj::findTextsWithRoom(Graphics& g) const {
    struct Place {
        size_t number;
        float depth;
        QRectF area;
    };
    const TextsRecord& texts = *geometry_->texts;
    std::vector<Place> places;
    size_t number = 0;
    forEachCopy(g, [&](int) {
        for (size_t i = 0; i < texts.strings.size(); ++i, ++number) {
            Vec3f at;
            // A text that doesn't project takes no room and keeps its true in the list; the loop
            // still raises number for it.
            if (!g.Project(asPoints(std::span(texts.positions))[i], at))
                continue;
            const TextStyle style = textStyle(g, i);
            const QSizeF size = measureText(texts.strings[i], style);
            places.push_back({number, at.z, {QPointF(at.x - size.width() * style.justification / 2, at.y), size}});
        }
    });
    std::ranges::stable_sort(places, {}, &Place::depth);
    std::vector<bool> haveRoom(number, true);
    std::vector<QRectF> taken;
    // A text that loses takes no room itself. If A lies before B and B before C, and only
    // neighbours overlap, A and C stay. Of equal depths the one counted first wins, thanks to the
    // stable sort.
    for (const Place& place : places)
        if (std::ranges::any_of(taken, [&](const QRectF& area) { return area.intersects(place.area); }))
            haveRoom[place.number] = false;
        else
            taken.push_back(place.area);
    return haveRoom;
}

TextStyle jeqGraphicObj::textStyle(const Graphics& g, size_t number) const {
    const TextsRecord& texts = *geometry_->texts;
    // Sizes are fractions of the shorter side of the viewport: 0.02 at 1200 by 800 gives 0.02 *
    // 800 = 16 pixels, which then go through readableHeight.
    const auto side = static_cast<float>(std::min(g.viewport().width, g.viewport().height));
    TextStyle style;
    style.family = texts.family;
    style.height = readableHeight(g, limited(texts.sizes[number] * side, 0.f, side));
    // The width of a text is multiplied by this number and halved to place it, so it has to be 0,
    // 1 or 2.
    style.justification = std::clamp(texts.justifications[number], 0, 2);
    style.angle = texts.angles[number];
    style.colour = g.TextColour(colours(g, 0, {-1, -1, -1}).at(texts.colourValue));
    style.output = &g;
    return style;
}

void jeqGraphicObj::drawText(Graphics& g, const Pass& pass, size_t number) const {
    const std::string& text = geometry_->texts->strings[number];
    const Vec3f anchor = asPoints(std::span(geometry_->texts->positions))[number];
    if (!g.IsWithinClipPlanes(anchor))
        return;
    // The normals count just when there are as many as texts; otherwise the text is not tested for
    // a hidden side.
    if (const std::vector<float>& sides = geometry_->vertexNormals; sides.size() == geometry_->texts->positions.size())
        if (HiddenSides(g).contain(anchor, asPoints(std::span(sides))[number]))
            return;
    const TextStyle style = textStyle(g, number);
    if (g.DrawText3D(text, anchor, style, styleFor(false, 0)))
        return;
    const int side = std::min(g.viewport().width, g.viewport().height);
    Vec3f window;
    // The second condition is negated so that NaN fails it as well. A text may start up to one
    // shorter side before the window's origin, as its end can still reach into view.
    if (!g.Project(anchor, window) || !(window.x > -side && window.y > -side && window.x < 3e4f && window.y < 3e4f))
        return;
    // What lies on a surface or a line lies before it, and so does the name of a marked place before its mark.
    window.z = std::max(depthBeforeSymbols(g, pass, anchor, window.z) - 2 * g.PixelDepth(), 0.f);
    const auto [picture, origin] = paintText(text, style);
    if (!picture.isNull())
        g.DrawSprite({picture, origin, window, static_cast<int>(style.height / 3), objectId_});
}

void jeqGraphicObj::Draw2D(Overlays& overlays, int layer) const {
    if (!geometry_ || !IsShown())
        return;
    const std::array<float, 3> moved = overlays.shiftOf(*this);
    const float* shift = moved.data();
    // Layer 1 holds just the image; label, legend and texts come with any other layer.
    if (layer == 1) {
        if (!geometry_->imagePixels.isNull())
            overlays.drawImage(*geometry_->image, geometry_->imagePixels, shift);
        return;
    }
    if (geometry_->label)
        overlays.drawLabel(*geometry_->label, geometry_->colorMap, shift);
    if (geometry_->legend)
        overlays.drawLegend(*geometry_->legend, geometry_->colorMap, shift);
    if (geometry_->Has2DTexts())
        overlays.drawTexts(*geometry_->texts, geometry_->colorMap, shift);
}

bool jeqGraphicObj::IsLegendAtSide() const {
    if (!geometry_ || !IsShown() || !(geometry_->label || geometry_->legend))
        return false;
    const int32_t anchor = geometry_->label ? geometry_->label->anchor : geometry_->legend->anchor;
    // The anchor packs two numbers as 4 * a + b, and both must be above 0: 5 is 1 and 1 and
    // counts, while 4 is 1 and 0 and 3 is 0 and 3, which don't. If there are both a label and a
    // legend, the label's anchor decides.
    return anchor / 4 > 0 && anchor % 4 > 0;
}

QRectF jeqGraphicObj::Area2D(const Overlays& overlays) const {
    // Stays null for an object that is hidden or has no label, legend or 2D texts; an image is not
    // counted. The shift is the one that Draw2D uses, so the area follows an overlay that was
    // moved.
    QRectF area;
    if (!geometry_ || !IsShown())
        return area;
    const std::array<float, 3> moved = overlays.shiftOf(*this);
    const float* shift = moved.data();
    if (geometry_->label)
        area |= overlays.layOut(overlays.readable(*geometry_->label), shift).area;
    if (geometry_->legend)
        area |= overlays.layOut(overlays.readable(legendAsLabel(*geometry_->legend, geometry_->colorMap)), shift, true)
                    .area;
    if (geometry_->Has2DTexts())
        for (const Overlays::PlacedText& text : overlays.layOut(*geometry_->texts, shift))
            area |= text.area;
    return area;
}
