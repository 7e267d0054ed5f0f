/*
 * Lays out the rows for drawing faces, lines and textures, with `kind` deciding which of them an
 * object gets. addFaceRender() builds the face group, then the line group, and adds textures for
 * surfaces and volumes only. The tab functions put these rows, or a line width alone, on a form.
 * Visibility is passed to the rows as conditions on other parameters, so it depends on the values
 * in the form and not on the moment of building.
 */
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiWidgets/TextWidgets.h"

namespace {

void addTexture(const Rows& rows) {
    const Condition isPredefined = is("Texture Type", "Predefined");
    const Rows texture = rows.checkGroup("Apply Texture");
    texture.row("Texture Type", "Type");
    texture.row("Texture Material", "Texture").shownIf(isPredefined);
    texture.add<FileParamWgt>("Texture File", "Image File", "Load Image").shownIf(!isPredefined);
    texture.row("Texture Position", "Position").slider(-10, 10).shownIf(!isPredefined);

    // An image file always has these rows, a predefined texture only if it is "Rough Wall" or
    // "Brick".
    const Rows orientation =
        texture.section().shownIf(!isPredefined || isOneOf("Texture Material", {"Rough Wall", "Brick"}));
    orientation.row("Texture Direction", "Direction").slider(-10, 10);
    orientation.row("Texture Scale", "Scale").range(0, 1000);
    orientation.row("Texture Angle", "Angle").slider(-180, 180, "degree");

    const Rows switches = texture.sideBySide();
    switches.row("Blend Texture", "Blend");
    switches.row("Tile Texture", "Tile").shownIf(!isPredefined);
    switches.row("Transform Texture", "Sphere-Map").shownIf(!isPredefined);
}

void addFaces(const Rows& faces, FaceRender kind) {
    if (kind != FaceRender::volume)
        faces.row("Transparency").range(0, 1).slider(0, 1);
    const Row mode = faces.row("Surface Drawing", "Draw Mode");
    // Contour bands replace the draw modes of the parameter by these three.
    if (kind == FaceRender::contour)
        mode.choices({"Smooth Shading", "Draw As Lines", "Draw As Points"});
    if (kind != FaceRender::volume)
        faces.row("Culling Mode", "Face Culling");
    const Rows light = faces.sideBySide();
    light.row("Lighting");
    light.row("Specular Lighting", "Specular").enabledIf(isOn("Lighting"));
}

void addLines(const Rows& lines, FaceRender kind) {
    if (kind == FaceRender::surface || kind == FaceRender::volume)
        lines.row("Render Edge Angle", "Edge Angle").slider(0, 180, "degree");
    lines.row("Line Width").range(1, 10).slider();
    // Vectors and symbols have no line colour of their own here and end with the width.
    if (kind == FaceRender::vectors || kind == FaceRender::symbols)
        return;
    if (kind == FaceRender::contour)
        lines.row("Constant Contour Colour", "Constant Coloring");
    // Contour lines show their colour only while constant coloring is on; the other kinds that get
    // here always show it.
    const Rows colour =
        lines.section().shownIf(kind == FaceRender::contour ? isOn("Constant Contour Colour") : always());
    colour.row("Line Colour Mode", "Color Mode");
    colour.row("Line Colour", "Line Color").shownIf(is("Line Colour Mode", "User Specified"));
}

} // namespace

// The check boxes belong to different parameters: "Fringe Fill" and "Draw Contours" for contours,
// "Draw Faces" and "Draw Lines" for all other kinds.
void addFaceRender(const Rows& rows, FaceRender kind, const QString& symbol) {
    const bool isContour = kind == FaceRender::contour;
    const Rows faces =
        isContour ? rows.checkGroup("Fringe Fill", "Show Contour Bands") : rows.checkGroup("Draw Faces", "Show Faces");
    addFaces(faces, kind);
    const Rows lines =
        isContour ? rows.checkGroup("Draw Contours", "Show Contour Lines")
                  : rows.checkGroup("Draw Lines", kind == FaceRender::vectors ? "Show Lines" : "Show Mesh Lines");
    addLines(lines, kind);
    if (kind == FaceRender::surface || kind == FaceRender::volume)
        addTexture(rows);
    if (symbol.isEmpty())
        return;
    // A crosshair or a line arrow consists of lines alone. The face group is then disabled, and
    // the line group loses its check box, so that the user cannot switch off the lines there.
    const Condition hasFaces = !isOneOf(symbol, {"Crosshair", "Line Arrow"});
    faces.enabledIf(hasFaces);
    // The rule runs after this function has returned, so it holds a copy of the condition; the
    // group is held by reference and has to live as long as the rule.
    lines.rule([hasFaces, &group = lines.as<ParamWgtGroup>()](const Values& values) {
        group.setCheckVisibility(hasFaces.holds(values));
    });
}

void addRenderTab(const FormBuilder& form, FaceRender kind, const QString& symbol) {
    addFaceRender(form.tab("Render"), kind, symbol);
}

void addLineRenderTab(const FormBuilder& form) {
    form.tab("Render").row("Line Width").range(1, 10).slider();
}

void addSurfaceTabs(const FormBuilder& form, const ColourTabOptions& colour) {
    addColourTab(form, colour);
    addRenderTab(form, FaceRender::surface);
    addViewTab(form);
}
