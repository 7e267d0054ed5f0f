/*
 * Holds one pane of the viewer's window: which objects it shows, how they are viewed, and how all
 * of it is drawn, saved and read back. Setters and view changes set dirty_; NeedsDrawing asks for
 * it and Draw clears it at the end of a finished pass. Draw fills the backdrop, then the objects,
 * then the axis triad, then the 2D overlays, and calls SetupView again wherever a step has put its
 * own viewport or matrices into the Graphics. The object list stays sorted by name, which both
 * lookup and drawing order rest on. FitToObjects and the overlay queries use the same SetupView,
 * so they measure what Draw would show.
 */
#include "ogl/core/Viewport.h"

#include "ogl/core/GeneratedShapes.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/MeshBuilder.h"
#include "ogl/core/Overlays.h"
#include "yol/Utilities/parallelFor.h"

#include <optional>
#include <QPainter>
#include <ranges>
#include <set>
#include <variant>

namespace {

// The limit is applied when a view is remembered. The first undo appends the present view as well,
// so the list can hold 51 for a while.
constexpr size_t mostViews = 50; // that can be undone

// The row is chosen by axisType_, which SetIntParameter keeps within 0 to 2.
const std::array<std::string, 3> axisLetters[] = {{"X", "Y", "Z"}, {"A", "\u03b8", "R"}, {"\u03b8", "M'", "S"}};

// The mesh only points at the corners and the colour, so both must outlive its drawing. The edges
// are static for the same reason.
LineMesh boxLines(const std::array<Vec3f, 8>& corners, const Rgba& colour) {
    // Twelve pairs of corner numbers. The two numbers of a pair differ in one bit (0-1, 0-2, 0-4),
    // so the lines are box edges as long as Box::corner gives each axis one bit.
    static constexpr uint32_t edges[] = {0, 1, 2, 3, 4, 5, 6, 7, 0, 2, 1, 3, 4, 6, 5, 7, 0, 4, 1, 5, 2, 6, 3, 7};
    LineMesh mesh;
    mesh.positions = corners;
    mesh.segments = edges;
    mesh.segmentColours = {&colour, 1};
    return mesh;
}

} // namespace

// What is one number, and set from outside.
struct Viewport::Setting {
    unsigned id;
    // Dump hands key.data() on as a C string, so a key must end in a null character, as a literal
    // does.
    std::string_view key; // in state files; the others aren't kept
    // The one int among the settings is axisType_, and SetIntParameter writes that member by name.
    // Another int setting would need a branch of its own there.
    std::variant<bool Viewport::*, int Viewport::*> member;
    int of(const Viewport& viewport) const {
        return std::visit([&](auto value) { return static_cast<int>(viewport.*value); }, member);
    }
};

// In the order of state files.
const Viewport::Setting Viewport::settings[] = {
    {viewportParameter::visible, "isVisibleFlag", &Viewport::visible_},
    {viewportParameter::axisVisible, "isAxisVisibleFlag", &Viewport::axisVisible_},
    {viewportParameter::rulerVisible, "isRulerVisibleFlag", &Viewport::rulerVisible_},
    {viewportParameter::borderVisible, "isBorderVisibleFlag", &Viewport::borderVisible_},
    {viewportParameter::orthographic, "isOrthographic", &Viewport::orthographic_},
    {viewportParameter::rotationEnabled, "isRotationEnabled", &Viewport::rotationEnabled_},
    {viewportParameter::axisType, "axisType", &Viewport::axisType_},
    {viewportParameter::cuttingPlaneVisible, "isCuttingPlaneVisibleFlag", &Viewport::cuttingPlaneVisible_},
    {viewportParameter::autoFit, "", &Viewport::autoFit_},
    {viewportParameter::shadow, "", &Viewport::shadow_},
    {viewportParameter::showBoundingBoxes, "", &Viewport::showBoundingBoxes_},
    {viewportParameter::showPivot, "", &Viewport::showPivot_},
    {viewportParameter::showPivot2, "", &Viewport::showPivot2_},
    {viewportParameter::sparse, "", &Viewport::sparse_},
    {viewportParameter::viewChanged, "", &Viewport::viewChanged_},
};

// Gives null for ids outside the table, such as those of the array parameters, so callers must
// test the result.
const Viewport::Setting* Viewport::findSetting(unsigned id) {
    const auto found = std::ranges::find(settings, id, &Setting::id);
    return found == std::end(settings) ? nullptr : found;
}

Viewport::Viewport(jeqViewer& viewer, std::string name) : viewer_(viewer), name_(std::move(name)) {}

// For changes of the view itself; setters that leave the view alone set just dirty_. Draw resets
// dirty_ but leaves viewChanged_ standing until SetIntParameter writes it.
void Viewport::changed() {
    viewChanged_ = true;
    dirty_ = true;
}

// --- Parameters ---

int Viewport::GetIntParameter(unsigned id) const {
    using namespace viewportParameter;
    // Hidden objects don't count, and an empty list gives false.
    const auto any = [&](const auto& test) {
        return std::ranges::any_of(objects_, [&](const jeqGraphicObj* o) { return o->IsShown() && test(*o); });
    };
    switch (id) {
    case dirty:
        return dirty_;
    case hasLabels:
        return any([](const jeqGraphicObj& o) { return o.GetIntAttribute(objectAttribute::hasLabel); });
    case needsTransparency:
        return any([](const jeqGraphicObj& o) { return o.IsTransparent(); });
    // 3D texts count here only when the object shows them as overlay.
    case hasTexts:
        return any([](const jeqGraphicObj& o) {
            return o.GetIntAttribute(objectAttribute::has2DTexts) ||
                   (o.attributes().overlay && o.GetIntAttribute(objectAttribute::has3DTexts));
        });
    case hasTextures:
        return any([](const jeqGraphicObj& o) {
            return o.attributes().drawTexture && o.attributes().faces && o.GetIntAttribute(objectAttribute::hasTexture);
        });
    case hasVolumes:
        return any([](const jeqGraphicObj& o) {
            return o.attributes().volume && o.GetIntAttribute(objectAttribute::hasFaceSets);
        });
    // Answers whether there is anything to see, so a pane of no width or height counts as hidden.
    // Save and ToggleParameter read the bare flag through Setting::of instead.
    case visible:
        return visible_ && rectangle_[2] > 0 && rectangle_[3] > 0;
    case centred:
        return centred_;
    default:
        // An unknown id gives 0, the same as a setting that is off.
        const Setting* setting = findSetting(id);
        return setting ? setting->of(*this) : 0;
    }
}

// The pointers lead to the members themselves, so they show later changes and hold only as long as
// the viewport lives.
const float* Viewport::GetParameterPointer(unsigned id) const {
    using namespace viewportParameter;
    switch (id) {
    case eyePoint:
        return eyePoint_.data();
    case cuttingPlane:
        return cuttingPlane_.data();
    case lightAngles:
        return lightAngles_.data();
    case rectangle:
        return rectangle_.data();
    default:
        return nullptr;
    }
}

bool Viewport::SetIntParameter(unsigned id, int value) {
    using namespace viewportParameter;
    // A view that must not turn is fitted instead of reset. The result of the fit is dropped: the
    // id was known, so the method returns true even if there was nothing to fit.
    if (id == fitView || (id == resetView && !rotationEnabled_)) {
        FitToObjects();
    } else if (id == resetView) {
        view_.Reset();
        changed();
    } else if (const Setting* setting = findSetting(id)) {
        // Flags take any value but 0 as true. The axis type goes round at both ends, so a caller
        // can step through it: 3 becomes 0 and -1 becomes 2.
        if (const auto* flag = std::get_if<bool Viewport::*>(&setting->member))
            this->*(*flag) = value != 0;
        else
            axisType_ = value < 0 ? 2 : value > 2 ? 0 : value;
    } else if (id != dirty) {
        return false;
    }
    // Setting dirty itself arrives here without a branch of its own and marks the pane whatever
    // the value, 0 included.
    dirty_ = dirty_ || (id != sparse && id != viewChanged); // these two tell how it was drawn
    return true;
}

void Viewport::SetRulerUnits(float scale, std::string units) {
    rulerScale_ = scale;
    rulerUnits_ = std::move(units);
    dirty_ = true;
}

bool Viewport::SetArrayParameter(unsigned id, const float* values) {
    using namespace viewportParameter;
    // The caller's array must have at least as many floats as the list. Null leaves zeros. The
    // list is emptied before copying, so values must not point into it.
    const auto take = [&](auto& list) {
        list.fill(0);
        if (values)
            std::copy_n(values, list.size(), list.begin());
        dirty_ = true;
        return true;
    };
    switch (id) {
    case eyePoint:
        return take(eyePoint_);
    case cuttingPlane:
        return take(cuttingPlane_);
    case rectangle:
        take(rectangle_);
        // Not-a-number is replaced first, because std::clamp would let it through: its comparisons
        // with NaN are all false.
        for (float& value : rectangle_)
            value = std::clamp(std::isnan(value) ? 0 : value, 0.f, 1.f);
        return true;
    case lightAngles:
        // These angles stay when values is null, and then the callback isn't called.
        lightAngles_ = {63.434948f, 114.09484f};
        if (values) {
            // A first value below -1000 asks for 90 and 90, whatever the second is. Otherwise each
            // angle is limited by itself: {200, -5} becomes {180, 0}.
            lightAngles_ = values[0] < -1000 ? std::array{90.f, 90.f} : std::array{values[0], values[1]};
            for (float& angle : lightAngles_)
                angle = std::clamp(std::isnan(angle) ? 90 : angle, 0.f, 180.f);
            if (viewer_.lightChangedCallback)
                viewer_.lightChangedCallback(name_, lightAngles_.data());
        }
        dirty_ = true;
        return true;
    default:
        return false;
    }
}

// False for axisType, which has no opposite, and for ids outside the table.
bool Viewport::ToggleParameter(unsigned id) {
    const Setting* setting = findSetting(id);
    return setting && std::holds_alternative<bool Viewport::*>(setting->member) &&
           SetIntParameter(id, !setting->of(*this));
}

// --- Objects ---

namespace {
// A binary search, so the list must be sorted by name. The result is also the place where a
// missing name belongs, and AddObject keeps the order by inserting there.
auto placeOf(const std::vector<jeqGraphicObj*>& objects, const std::string& name) {
    return std::ranges::lower_bound(objects, name, {},
                                    [](const jeqGraphicObj* o) -> const std::string& { return o->name(); });
}
} // namespace

bool Viewport::Contains(const std::string& name) const {
    // The place found may belong to the next greater name: with "a" and "c" in the list, "b" leads
    // to "c". Hence the comparison of names after it.
    const auto at = placeOf(objects_, name);
    return at != objects_.end() && (*at)->name() == name;
}

void Viewport::AddObject(const std::string& name) {
    jeqGraphicObj* object = viewer_.GetObjectByName(name);
    // Names the viewer doesn't know and names already in the list are passed over without a
    // message, also when Restore reads them.
    if (object && !Contains(name)) {
        objects_.insert(placeOf(objects_, name), object);
        dirty_ = true;
    }
}

void Viewport::RemoveObject(const std::string& name) {
    if (Contains(name)) {
        // Only the pointer goes; the object itself isn't deleted here.
        objects_.erase(placeOf(objects_, name));
        dirty_ = true;
    }
}

int Viewport::CountObjects(bool excludeDecorations) const {
    return static_cast<int>(std::ranges::count_if(
        objects_, [&](const jeqGraphicObj* o) { return !excludeDecorations || !o->IsDecoration(); }));
}

Box Viewport::GetSceneBounds(bool litOnly) const {
    using namespace objectAttribute;
    Box box;
    for (const jeqGraphicObj* o : objects_) {
        const ObjectAttributes& a = o->attributes();
        // Decorations and backgrounds would otherwise widen the box that views are fitted to.
        if (!o->IsShown() || o->IsDecoration() || o->GetIntAttribute(isBackground))
            continue;
        const bool showsFaces =
            (a.faces && o->GetIntAttribute(hasFaces)) || (a.volume && o->GetIntAttribute(hasFaceSets));
        // An object counts by what it both has and has switched on. With litOnly, which drawShadow
        // asks for, lines and points are left out and faces or volumes count only when lit.
        if (litOnly ? a.lighting && showsFaces
                    : showsFaces || (a.lines && o->GetIntAttribute(hasLines)) ||
                          ((a.vertices || a.overlay) && o->GetIntAttribute(hasVertices)))
            box.add(o->GetModelBounds());
    }
    return box;
}

// --- View ---

void Viewport::SetupView(Graphics& g) const {
    // Must run before anything is measured in pixels, since g.viewport() follows from rectangle_.
    g.settings.viewOffset = {eyePoint_[0], eyePoint_[1], eyePoint_[2]};
    g.SetViewport(rectangle_[0], rectangle_[1], rectangle_[2], rectangle_[3]);
    g.SetProjection(orthographic_ ? Graphics::orthographic : Graphics::perspective, findReach());
    view_.Apply(g.matrices);
}

// As far as the scene may go before and behind the eye, with room for symbols, texts and whatever else stands out of
// it.
double Viewport::findReach() const {
    const Box box = GetSceneBounds();
    // A matrix stack of its own, so that asking for the reach doesn't disturb the matrices of a
    // Graphics in use.
    MatrixStack view;
    view_.Apply(view);
    double farthest = std::abs(double{eyePoint_[2]});
    for (int i = 0; i < 8 && !box.isEmpty(); ++i)
        farthest = std::max(farthest,
                            std::abs(double{view.GetMatrix(MatrixStack::modelView).transformPoint(box.corner(i)).z}));
    // With the farthest corner 5 from the eye's plane the reach is 10 + 4 * 5 = 30. An empty scene
    // gets the greatest reach.
    return box.isEmpty() ? Graphics::farthestReach : std::min(10 + 4 * farthest, Graphics::farthestReach);
}

void Viewport::SetView(const Transform& view) {
    view_.CopyView(view, rotationEnabled_);
    centred_ = true;
    changed();
}

// A flat scene is often wider than high, and then fills the place of the legends and texts at the left border too.
static void stepAsideFromLegends(const Graphics& g, const Box& box, const std::vector<jeqGraphicObj*>& objects,
                                 Transform& view) {
    // The unit is half the shorter side, the pixels one unit of the view takes at scale 1: 300 in
    // a pane of 900 by 600.
    const double width = g.viewport().width, unit = std::min(g.viewport().width, g.viewport().height) / 2.0; // pixels
    QPainter unused;
    Overlays overlays(g, unused);
    overlays.makeRoomForLegends(objects);
    double taken = 0;
    // Only what ends within the left third counts as standing at the left border. The rightmost of
    // these edges is the width to keep free.
    for (const jeqGraphicObj* object : objects)
        if (const QRectF area = object->Area2D(overlays); !area.isEmpty() && area.right() < width / 3)
            taken = std::max(taken, area.right());

    const Matrix4 turn = view.rotation.ToMatrix();
    double half = 0; // of the scene's width
    // The box is turned as in the view, so this is the half width seen on the screen, in pixels.
    for (int i = 0; i < 8; ++i)
        half = std::max(half, std::abs(turn.transformDirection(box.corner(i) - box.centre()).x) * view.scale * unit);
    // Nothing to do if the centred scene already starts right of the legends: with width 900, half
    // 200 and 100 taken, it starts at 250.
    if (taken == 0 || width / 2 - half >= taken)
        return;
    // With width 900, 100 taken and half 440, the factor is 800 / 2 / 1.1 / 440, about 0.83; 1.1
    // leaves a margin, and the scene is never enlarged. Half can't be 0 here: taken is less than a
    // third of the width, so getting past the return means half is more than a sixth.
    view.scale = view.defscale = view.scale * static_cast<float>(std::min(1.0, (width - taken) / 2 / 1.1 / half));
    // Half of the taken width moves the scene to the middle of what is free, here from 450 to 500.
    // Pan is in scene units, so the pixels are divided by the scale just made smaller.
    view.pan[0] = static_cast<float>(taken / 2 / unit / view.scale);
}

// Of the views that suit one of the viewports each, the smallest shows every one of them its whole scene.
bool Viewport::FitToObjects() {
    // Cleared first, so that each early return below leaves the view marked as not centred.
    centred_ = false;
    const std::vector<const Viewport*> together = viewer_.GetShownTogether(*this);
    Box box;
    for (const Viewport* viewport : together)
        box.add(viewport->GetSceneBounds());
    Graphics& g = viewer_.graphics();
    // Returns before changed(), so an empty scene or a window without pixels leaves the view and
    // the flags of drawing as they were.
    if (box.isEmpty() || g.settings.width < 1 || g.settings.height < 1)
        return false;
    changed();
    std::optional<Transform> smallest;
    for (const Viewport* viewport : together) {
        // FitView measures in the pane that g is set to, so each viewport is set up before its
        // trial.
        viewport->SetupView(g);
        Transform view = viewport->view_;
        view.CopyView(view_, viewport->rotationEnabled_);
        if (!view.FitView(g, viewport->orthographic_, box)) // a pane without pixels
            continue;
        if (!viewport->rotationEnabled_)
            stepAsideFromLegends(g, box, viewport->objects_, view);
        // A smaller scale shows more: if two panes want 0.8 and 0.5, 0.5 is taken. Only this
        // viewport's view is changed; the others are just asked.
        if (!smallest || view.scale < smallest->scale)
            smallest = view;
    }
    if (!smallest)
        return false;
    view_.CopyView(*smallest, false);
    return centred_ = true;
}

void Viewport::ModifyTransform(int operation, float a, float b, float c, float d) {
    switch (operation) {
    case Transform::rememberView:
        // Remembering after an undo drops the views that could still be redone. rememberedAt_ then
        // stands at the end of the list, where undoView knows that nothing has been undone yet.
        remembered_.resize(rememberedAt_);
        remembered_.push_back(view_);
        if (remembered_.size() > mostViews)
            remembered_.pop_front();
        rememberedAt_ = remembered_.size();
        return;
    case Transform::undoView:
        if (rememberedAt_ == 0)
            return;
        // With A and B remembered and C present, the list becomes A, B, C; undo goes to B at place
        // 1 and redo finds C at place 2. Once rememberedAt_ is below the size, further undos add
        // nothing.
        if (rememberedAt_ == remembered_.size()) {
            // The present view must be found again by redoing.
            const size_t at = rememberedAt_;
            remembered_.push_back(view_);
            rememberedAt_ = at;
        }
        view_ = remembered_[--rememberedAt_];
        return changed();
    case Transform::redoView:
        // Written as a sum because size() - 1 would wrap round for an empty list.
        if (rememberedAt_ + 1 >= remembered_.size())
            return;
        view_ = remembered_[++rememberedAt_];
        return changed();
    default:
        // A view that must not turn may still be rolled.
        if (operation == Transform::rotate && !rotationEnabled_ && (a != 0 || b != 0))
            return;
        // An operation that ModifyValues refuses is reported, and the pane isn't marked as
        // changed.
        if (!view_.ModifyValues(operation, a, b, c, d, viewer_.GetIntParameter(viewerParameter::limitZoom),
                                orthographic_))
            return viewer_.Report(ViewerHost::Message::warning, "WARNING in Transform::ModifyValues: Illegal type\n");
        changed();
    }
}

Viewport::PixelRect Viewport::GetPixelRect() const {
    const auto w = static_cast<float>(viewer_.windowWidth()), h = static_cast<float>(viewer_.windowHeight());
    const int x0 = static_cast<int>(w * rectangle_[0]), y0 = static_cast<int>(h * rectangle_[1]);
    // The far corner is the last pixel inside: in a window 800 wide, left 0.5 and width 0.5 give
    // 400 to 799. A pane without width ends one pixel before it starts.
    return {x0, y0, x0 + static_cast<int>(w * rectangle_[2]) - 1, y0 + static_cast<int>(h * rectangle_[3]) - 1};
}

// --- Drawing ---

bool Viewport::NeedsDrawing() const {
    // A hidden pane stays dirty, so it is drawn as soon as it is shown.
    return dirty_ && GetIntParameter(viewportParameter::visible);
}

bool Viewport::Draw(Graphics& g) {
    g.settings.rulerScale = rulerScale_;
    g.settings.rulerUnits = rulerUnits_;
    std::copy_n(lightAngles_.begin(), 2, g.settings.lightAngles);
    SetupView(g);
    // When the pass can't begin, dirty_ stays set and NeedsDrawing keeps asking.
    if (!g.BeginPass(true))
        return false;
    const auto& area = g.viewport();
    const auto backdrop = std::ranges::find_if(objects_, [](const jeqGraphicObj* o) {
        return o->IsShown() && o->GetIntAttribute(objectAttribute::isBackground);
    });
    // With whiteToBlack the picture is left out and the gradient, if there is one, takes its
    // place. The picture's geometry and texture are used without a test, so a background object
    // must have both.
    if (backdrop != objects_.end() && !g.settings.whiteToBlack) {
        const ObjectGeometry& picture = *(*backdrop)->geometry();
        const ObjectAttributes& a = (*backdrop)->attributes();
        const auto& axis = a.offsetRotAxis;
        // The axis of the offset is given by two points, three numbers each; their difference is
        // its direction. The picture follows the rotation of the view but not its pan or zoom.
        const Matrix4 turn = Matrix4::rotation(a.offsetAngle, axis[3] - axis[0], axis[4] - axis[1], axis[5] - axis[2]);
        g.DrawBackdrop(makeBackdrop(*picture.texture, picture.texturePixels, view_.rotation.ToMatrix() * turn,
                                    g.settings.background1, area.width, area.height));
    } else if (g.settings.backgroundGradient != GraphicsSettings::solid) {
        const auto& [gradient, c1, c2] =
            std::tie(g.settings.backgroundGradient, g.settings.background1, g.settings.background2);
        // All that the gradient picture is kept by: kind, both colours and size in pixels.
        // Anything else makeGradient comes to depend on must be added, or an outdated picture
        // would be shown.
        const std::array wanted{
            static_cast<float>(gradient),   c1.x, c1.y, c1.z, c2.x, c2.y, c2.z, static_cast<float>(area.width),
            static_cast<float>(area.height)};
        // The exchange stores the new values and compares the old ones, so the picture is made
        // again only after a difference, or when there is none yet.
        if (std::exchange(gradientOf_, wanted) != wanted || gradient_.isNull())
            gradient_ = makeGradient(g.settings, area.width, area.height);
        g.DrawBackdrop(gradient_);
    }
    DrawObjects(g);
    if (axisVisible_ && g.IsDrawing())
        DrawTriad(g);
    // DrawTriad leaves its small square viewport and overlay projection behind; the overlays need
    // the whole pane again.
    SetupView(g);
    if (g.IsDrawing())
        draw2D(g);
    g.EndPass();
    dirty_ = false;
    return true;
}

void Viewport::DrawObjects(Graphics& g) {
    SetupView(g);
    // Plane 0 is switched off at the end of this method, so the triad isn't cut.
    if (cuttingPlaneVisible_)
        g.SetClipPlane(0, cuttingPlane_.data(), GetSceneBounds());
    int widestLine = 1;
    std::set<int> parts;
    for (const jeqGraphicObj* object : objects_) {
        if (object->IsShown() && object->attributes().lines)
            widestLine = std::max(widestLine, object->attributes().lineWidth);
        // Part 0 means no part of its own. Objects of parts 0, 3 and 3 therefore make one part,
        // not several.
        if (object->IsShown() && object->attributes().faces && object->part() != 0)
            parts.insert(object->part());
    }
    g.SetWidestLine(static_cast<float>(widestLine));
    g.SetHasSeveralParts(parts.size() > 1);
    // Asks before each object, so drawing can stop between two of them.
    const auto drawAll = [&](jeqGraphicObj::Pass::Kind kind) {
        for (jeqGraphicObj* object : objects_)
            if (g.IsDrawing())
                object->Draw(g, {kind, sparse_, objects_});
    };
    // Objects may be prepared on several threads at once, so Prepare must not write to anything
    // objects share. Drawing follows one by one in list order.
    yol::parallelFor(objects_.size(), 1, [&](size_t i, size_t) {
        objects_[i]->Prepare(g, {jeqGraphicObj::Pass::opaque, sparse_});
    });
    drawAll(jeqGraphicObj::Pass::opaque);
    if (showBoundingBoxes_)
        drawBoxes(g);
    if (showPivot_ || showPivot2_)
        drawPivot(g);
    // The spot is transparent, so it comes after the opaque objects it lies over.
    if (shadow_ && !orthographic_)
        drawShadow(g);
    drawAll(jeqGraphicObj::Pass::texts); // first, so that what is transparent veils those behind it
    drawAll(jeqGraphicObj::Pass::transparent);
    // Up to two rounds over the objects, one for each side of the surfaces; BeginClouds decides
    // whether a round is needed.
    if (GetIntParameter(viewportParameter::hasVolumes))
        for (const bool beforeSurfaces : {false, true})
            if (g.BeginClouds(beforeSurfaces))
                drawAll(jeqGraphicObj::Pass::clouds);
    g.DisableClipPlane(0);
}

void Viewport::drawBoxes(Graphics& g) const {
    const Rgba colour = g.FurnitureColour();
    SurfaceStyle style;
    const auto draw = [&](const Box& box) {
        if (box.isEmpty())
            return;
        std::array<Vec3f, 8> corners;
        for (int i = 0; i < 8; ++i)
            corners[static_cast<size_t>(i)] = box.corner(i);
        g.DrawLines(boxLines(corners, colour), style);
    };
    for (const jeqGraphicObj* object : objects_)
        if (object->IsShown() && !object->IsDecoration())
            draw(object->GetModelBounds());
    // One more box round the whole scene, after those of the single objects.
    draw(GetSceneBounds());
}

void Viewport::drawPivot(Graphics& g) const {
    static const Shapes ball = sphereShape(24);
    static const auto mesh = buildFaceMesh(ball, ColourSource{nullptr, nullptr, {1, 0, 0}}, {});
    SurfaceStyle style;
    style.lit = style.specular = true;
    // Cancels the scale of the view, so the ball looks equally large at any zoom: at scale 2 it is
    // 0.0125, and 2 * 0.0125 is again 1/40. The lower limit prevents a division by zero.
    const double size = 1 / std::max(view_.scale, 1e-18f) / 40;
    g.matrices.PushMatrix();
    g.matrices.Translate(view_.pivot[0], view_.pivot[1], view_.pivot[2]);
    g.matrices.Scale(size, size, size);
    g.DrawFaces(mesh->mesh, style);
    g.matrices.PopMatrix();
}

// A soft dark spot on a level floor below the scene.
void Viewport::drawShadow(Graphics& g) const {
    const Box box = GetSceneBounds(true);
    const Vec3f light = g.LightDirection();
    // A light from below or nearly level casts no spot; light.y is a divisor further down and
    // would throw it very far away.
    if (box.isEmpty() || light.y < 0.05f)
        return;
    // In the view's own directions, where the floor stays level however the scene is turned.
    const Matrix4 turn = view_.rotation.ToMatrix();
    const Vec3f pivot{view_.pivot[0], view_.pivot[1], view_.pivot[2]};
    Box turned;
    for (int i = 0; i < 8; ++i)
        turned.add(turn.transformPoint(box.corner(i) - pivot));
    // The floor lies below the lowest corner by a twentieth of the largest extent, so the scene
    // seems to hover a little.
    const float floor = turned.min.y - 0.05f * turned.largestExtent();
    const Vec3f centre = turned.centre();
    // The way along the light from the centre to the floor: 2 above it with light.y 0.5 gives 4.
    // With light.x 0.8 the spot then moves 0.3 * 0.8 * 4 = 0.96 aside instead of 3.2.
    const float drop = (centre.y - floor) / light.y;
    // Not as far aside as the light would throw it: the spot shows what it belongs to.
    const Vec3f middle{centre.x - 0.3f * light.x * drop, floor, centre.z - 0.3f * light.z * drop};
    // Half the width would just reach the edges of the box; 0.75 lets the fading rim stand out by
    // half as much again.
    const float rx = 0.75f * (turned.max.x - turned.min.x), rz = 0.75f * (turned.max.z - turned.min.z);
    std::vector<Vec3f> positions{middle};
    std::vector<Rgba> colours{{0, 0, 0, 110}};
    std::vector<uint32_t> triangles;
    constexpr uint32_t around = 48;
    for (uint32_t i = 0; i < around; ++i) {
        const float angle = static_cast<float>(i) * 6.2831853f / around;
        positions.push_back(middle + Vec3f{rx * std::cos(angle), 0, rz * std::sin(angle)});
        colours.push_back({0, 0, 0, 0});
        // A fan round vertex 0, the dark middle; the rim has 1 to 48. The remainder closes it: the
        // last triangle is 0, 48, 1.
        triangles.insert(triangles.end(), {0, 1 + i, 1 + (i + 1) % around});
    }
    FaceMesh mesh;
    mesh.positions = positions;
    mesh.colours = colours;
    mesh.triangles = triangles;
    SurfaceStyle style;
    style.transparent = true;
    g.matrices.PushMatrix();
    // The points are already turned, so the view's matrix is replaced by one with just its scale
    // and pan. With the rotation left in, the floor would tilt along with the scene.
    g.matrices.LoadIdentity();
    g.matrices.Scale(view_.scale, view_.scale, view_.scale);
    g.matrices.Translate(view_.pan[0], view_.pan[1], view_.pan[2]);
    g.DrawFaces(mesh, style);
    g.matrices.PopMatrix();
}

void Viewport::DrawTriad(Graphics& g) {
    static const Shapes arrow = arrowShape(32, 0, 0.1f, 0.25f, 0.35f), ball = sphereShape(32);
    struct Part {
        std::array<float, 3> colour;
        float degrees, x, y;
    };
    // The arrow shape points along z. A quarter turn about y lays it on x, one back about x lays
    // it on y, and the third stays, so the order is x, y, z.
    static constexpr Part parts[] = {
        {{0.9f, 0.15f, 0.12f}, 90, 0, 1}, {{0.1f, 0.7f, 0.15f}, -90, 1, 0}, {{0.2f, 0.4f, 1}, 0, 0, 1}};
    static const std::array arrows{buildFaceMesh(arrow, ColourSource{nullptr, nullptr, parts[0].colour}, {}),
                                   buildFaceMesh(arrow, ColourSource{nullptr, nullptr, parts[1].colour}, {}),
                                   buildFaceMesh(arrow, ColourSource{nullptr, nullptr, parts[2].colour}, {})};
    static const auto centre = buildFaceMesh(ball, ColourSource{nullptr, nullptr, {0.1f, 0.85f, 0.85f}}, {});

    // The part under the mouse, which a click turns the view to.
    static const ColourSource bright{nullptr, nullptr, {1, 0.85f, 0.1f}};
    static const auto brightArrow = buildFaceMesh(arrow, bright, {}), brightCentre = buildFaceMesh(ball, bright, {});
    // The highlighted part is kept once in g, so just the current viewport may show it. 0 matches
    // no part, as their numbers start at 1.
    const int highlighted = viewer_.currentViewport() == this ? g.highlightedTriadPart : 0;

    // A square in the lower right corner.
    const auto& pane = g.viewport();
    const float w = static_cast<float>(g.settings.width), h = static_cast<float>(g.settings.height);
    const float size = static_cast<float>(triadSize) * static_cast<float>(std::min(pane.width, pane.height));
    // SetViewport takes fractions of the window, so the pixels are divided by the window's size,
    // not the pane's.
    g.SetViewport((static_cast<float>(pane.x + pane.width) - size) / w, static_cast<float>(pane.y) / h, size / w,
                  size / h);
    g.SetProjection(Graphics::overlay);
    // A copy without pan and pivot: the triad turns with the scene but stays in the middle of its
    // square.
    Transform view = view_;
    view.pan = {};
    view.pivot = {};
    view.Apply(g.matrices, 2);
    // Before the matrices that place the parts.
    g.matrices.MatrixMode(MatrixStack::modelView);
    const double scale = 0.6;
    g.matrices.PushMatrix();
    g.matrices.Scale(scale, scale, scale);
    SurfaceStyle style;
    style.objectId = triadObjectId;
    style.lit = true;
    for (int i = 0; i < 3; ++i) {
        const Part& part = parts[i];
        // The letters stand beyond the tips, at 1.3. Their places are found while the triad's
        // matrices are in force and kept in triadLetters_ for draw2D, which must therefore come
        // later.
        g.Project({i == 0 ? 1.3f : 0, i == 1 ? 1.3f : 0, i == 2 ? 1.3f : 0}, triadLetters_[static_cast<size_t>(i)]);
        for (const bool opposite : {false, true}) {
            // Arrows are 1 to 3, their opposites 4 to 6 and the ball 7, so the opposite of y is 5.
            style.instance = i + 1 + (opposite ? 3 : 0);
            // Opposite arrows appear only when g asks for hidden parts or the mouse is on them.
            if (opposite && !g.WantsHiddenParts() && style.instance != highlighted)
                continue;
            g.matrices.PushMatrix();
            g.matrices.Rotate(part.degrees, part.x, part.y, 0);
            if (opposite)
                g.matrices.Rotate(180, 1, 0, 0);
            g.DrawFaces((style.instance == highlighted ? brightArrow : arrows[static_cast<size_t>(i)])->mesh, style);
            g.matrices.PopMatrix();
        }
    }
    g.matrices.Scale(0.22, 0.22, 0.22);
    style.instance = 7;
    g.DrawFaces((style.instance == highlighted ? brightCentre : centre)->mesh, style);
    g.matrices.PopMatrix();
}

// Furniture has its places first.
void Viewport::makeRoom(Overlays& overlays, const Graphics& g) const {
    // Conditions and scale must stay the same as in draw2D. OverlayArea and OverlayAt come through
    // here too, so that they find objects where they are drawn.
    if (orthographic_ && rulerVisible_)
        overlays.makeRoomForRuler(view_.scale / static_cast<float>(g.Widening()));
    if (axisVisible_)
        overlays.makeRoomForTriad();
    overlays.makeRoomForLegends(objects_);
}

QRectF Viewport::OverlayArea(const GraphicsSettings& settings, const jeqGraphicObj& object) const {
    Graphics g(settings);
    SetupView(g);
    QPainter unused;
    Overlays overlays(g, unused);
    makeRoom(overlays, g);
    const QRectF area = object.Area2D(overlays);
    // At least 1, so that a pane without pixels doesn't divide by zero.
    const double w = std::max(g.viewport().width, 1), h = std::max(g.viewport().height, 1);
    // The area is measured from the top, the result counts from the bottom in fractions of the
    // pane. In a height of 600, an area from 30 to 90 gets y 1 - 90 / 600 = 0.85 and height 0.1.
    return {area.x() / w, 1 - area.bottom() / h, area.width() / w, area.height() / h};
}

const jeqGraphicObj* Viewport::OverlayAt(const GraphicsSettings& settings, int x, int y) const {
    Graphics g(settings);
    SetupView(g);
    QPainter unused;
    Overlays overlays(g, unused);
    makeRoom(overlays, g);
    // The point comes in window pixels from the bottom and is looked up from the pane's top: with
    // the pane at 100 and 400 high, y 150 becomes 350.
    const QPointF at(x - g.viewport().x, g.viewport().height - (y - g.viewport().y));
    // Backwards, because later objects are drawn over earlier ones and the uppermost should be
    // found.
    for (const jeqGraphicObj* object : objects_ | std::views::reverse)
        if (!object->IsDecoration() && object->Area2D(overlays).contains(at))
            return object;
    return nullptr;
}

void Viewport::draw2D(Graphics& g) {
    QPainter* painter = g.BeginOverlays();
    // Without a painter the overlays are described to g instead, and nothing is painted here.
    if (!painter)
        return g.DescribeOverlays(objects_);
    Overlays overlays(g, *painter);
    makeRoom(overlays, g);
    // Layer 0 of all objects is done before layer 1 of any, so that no object's lower layer covers
    // another's upper one.
    for (const int layer : {0, 1})
        for (const jeqGraphicObj* object : objects_)
            object->Draw2D(overlays, layer);
    if (axisVisible_)
        overlays.drawAxisLetters(axisLetters[axisType_], triadLetters_);
    if (orthographic_ && rulerVisible_)
        overlays.drawRuler(view_.scale / static_cast<float>(g.Widening()));
    if (borderVisible_)
        overlays.drawFrame(viewer_.currentViewport() == this);
    g.EndOverlays();
}

// --- Texts ---

void Viewport::Save(int file) const {
    const auto number = [&](std::string_view key, float value) { KeyWriteFloats(file, key, {&value, 1}); };
    const auto integer = [&](std::string_view key, int value) { KeyWriteInts(file, key, {&value, 1}); };
    WriteTextLine(file, "++ VIEWPORT");
    KeyWriteText(file, "viewportname", name_);
    number("left", rectangle_[0]);
    number("bottom", rectangle_[1]);
    number("width", rectangle_[2]);
    number("height", rectangle_[3]);
    integer("isCentered", centred_);
    for (const Setting& setting : settings)
        if (!setting.key.empty())
            integer(setting.key, setting.of(*this));
    // Nine floats as three points: cuttingPlanePt1 has the first three, cuttingPlanePt3 the last.
    for (size_t i = 0; i < 3; ++i)
        KeyWriteFloats(file, "cuttingPlanePt" + std::to_string(i + 1), std::span(cuttingPlane_).subspan(3 * i, 3));
    number("lightAngleXToZ", lightAngles_[0]);
    number("lightAngleZToY", lightAngles_[1]);
    KeyWriteText(file, "rulerUnits", rulerUnits_);
    number("rulerScale", rulerScale_);
    WriteTextLine(file, "++ OBJECTS");
    for (const jeqGraphicObj* object : objects_)
        if (!object->IsDecoration())
            WriteTextLine(file, object->name());
    WriteTextLine(file, "-- OBJECTS");
    view_.WriteBlock(file);
    WriteTextLine(file, "-- VIEWPORT");
}

bool Viewport::Restore(int file) {
    // These are written straight to the members as they are read; the rectangle gets its limits at
    // the closing line.
    const std::pair<std::string_view, float*> numbers[] = {
        {"left", &rectangle_[0]},    {"bottom", &rectangle_[1]},           {"width", &rectangle_[2]},
        {"height", &rectangle_[3]},  {"lightAngleXToZ", &lightAngles_[0]}, {"lightAngleZToY", &lightAngles_[1]},
        {"rulerScale", &rulerScale_}};
    dirty_ = true;
    enum { outside, objects, view } section = outside;
    // True is returned only at the closing VIEWPORT line. A file that ends before it, or a view or
    // cutting plane value that can't be read, gives false, and what was read until then stays.
    for (std::string text; ReadTextLine(file, text);) {
        const KeyLine line = ParseKeyLine(text);
        // Tested before any key, because an object's name may look like one. Here the whole line
        // is the name.
        if (section == objects) {
            if (line.kind == KeyLine::closes && line.key == "OBJECTS")
                section = outside;
            else
                AddObject(text);
        } else if (section == view) {
            if (line.key.starts_with('}')) {
                section = outside;
            } else if (!view_.SetValue(line.key, line.value)) {
                return false;
            } else {
                centred_ = true;
            }
        } else if (line.kind == KeyLine::closes && line.key == "VIEWPORT") {
            // A copy is passed because SetArrayParameter fills rectangle_ with zeros before it
            // reads the values; given its own data it would end up all zeros.
            return SetArrayParameter(viewportParameter::rectangle, std::array(rectangle_).data()); // within its limits
        } else if (line.kind == KeyLine::opens && line.key == "OBJECTS") {
            section = objects;
        } else if (line.key.starts_with("NEW_VIEW")) {
            section = view;
        } else if (line.key == "viewportname") {
            name_ = line.value;
        } else if (line.key == "rulerUnits") {
            rulerUnits_ = line.value;
        } else if (line.key.size() == 15 && line.key.starts_with("cuttingPlanePt") && line.key[14] >= '1' &&
                   line.key[14] <= '3') {
            // The digit after the 14 letters chooses the point: '2' gives the floats 3 to 5.
            if (!parseFloats(line.value,
                             std::span(cuttingPlane_).subspan(3 * static_cast<size_t>(line.key[14] - '1'), 3)))
                return false;
        } else {
            // Through SetIntParameter, so that an axis type from a file is brought into its range
            // as well. Keys that match nothing are passed over.
            for (const Setting& setting : settings)
                if (!setting.key.empty() && line.key == setting.key)
                    SetIntParameter(setting.id, parseInt(line.value));
            for (const auto& [key, number] : numbers)
                if (line.key == key)
                    *number = parseFloat(line.value);
        }
    }
    return false;
}

void Viewport::Dump(std::FILE* file, int indent) const {
    const auto line = [&](const char* key, const std::string& value) {
        // Pads by printing a blank in a field of the given width, so at least one blank comes out
        // even for an indent of 0.
        std::fprintf(file, "%*c%s: %s\n", indent, ' ', key, value.c_str());
    };
    line("viewportname", name_);
    line("left", formatFloat(rectangle_[0]));
    line("bottom", formatFloat(rectangle_[1]));
    line("width", formatFloat(rectangle_[2]));
    line("height", formatFloat(rectangle_[3]));
    line("isCentered", std::to_string(centred_));
    // Three letters for each type: axis type 1 starts at 3 and gives ATR. This too needs axisType_
    // within 0 to 2.
    const std::string axes = "(" + std::string("XYZATRMTS").substr(static_cast<size_t>(3 * axisType_), 3) + ")";
    for (const Setting& setting : settings)
        if (!setting.key.empty())
            line(setting.key.data(),
                 std::to_string(setting.of(*this)) + (setting.id == viewportParameter::axisType ? axes : ""));
    for (size_t i = 0; i < 3; ++i)
        line(("cuttingPlanePt" + std::to_string(i + 1)).c_str(),
             formatFloats(std::span(cuttingPlane_).subspan(3 * i, 3)));
    line("lightAngleXToZ", formatFloat(lightAngles_[0]));
    line("lightAngleZToY", formatFloat(lightAngles_[1]));
    line("rulerUnits", rulerUnits_);
    line("rulerScale", formatFloat(rulerScale_));
    std::fprintf(file, "%*cObjects:\n", indent, ' ');
    for (const jeqGraphicObj* object : objects_)
        if (!object->IsDecoration())
            std::fprintf(file, "%*c%s\n", indent + 4, ' ', object->name().c_str());
    view_.Dump(file, indent);
}
