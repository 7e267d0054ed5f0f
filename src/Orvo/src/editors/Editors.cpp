/*
 * Maps the type of an object to a function that makes its editor. Most entries wrap a form
 * function in a general editor, the others construct an editor class of their own, and both hide
 * behind the same EditorMaker signature. Lookups, later registrations and the list of types share
 * one map, which is filled on first use. Its keys are upper case, because createObjectEditor turns
 * the type into upper case before it searches.
 */
#include "Orvo/src/editors/Editors.h"

#include "Orvo/src/editors/CompareEditor.h"
#include "Orvo/src/editors/EditorForms.h"
#include "Orvo/src/editors/IsoClipEditor.h"
#include "Orvo/src/editors/ResultsEditors.h"
#include "Orvo/src/editors/StreamlineEditor.h"
#include "Orvo/src/editors/TextEditor.h"
#include "Orvo/src/editors/VariableEditor.h"
#include "Orvo/src/widgets/ColourMapEditor.h"

namespace {

// Shared option sets without a type, which form() fills in. The last one also starts objects with
// the colour of their plot variable.
const EditorOptions plain, coloured = {.autoLegend = true},
                           colouredByPlot = {.initial = {{"Colour Mode", "Use Plot Variable"}}, .autoLegend = true};

// The maker holds copies of its arguments, but of the title only the pointer, so the title must be
// a literal or live as long as the map.
EditorMaker form(const char* title, void (*build)(const FormBuilder&), const EditorOptions& options) {
    return [=](QWidget* parent, const QString& type, const QString& name) {
        // Each call works on its own copy and sets the type there. One option set can thus serve
        // many entries, and the editor learns under which key it was asked for.
        EditorOptions ofType = options;
        ofType.type = type;
        auto* editor = new ZAQObjectEditor(parent, name, ofType);
        build(FormBuilder(*editor, title));
        return editor;
    };
}

template <class Editor>
ZAQObjectEditor* make(QWidget* parent, const QString& type, const QString& name) {
    // Editors whose constructor takes a type get it; others, such as CompareEditor, know their
    // own. Mind the order: name comes before type here but after it in EditorMaker, and as both
    // are strings a mix-up would still compile.
    if constexpr (std::is_constructible_v<Editor, QWidget*, QString, QString>)
        return new Editor(parent, name, type);
    else
        return new Editor(parent, name);
}

// Returned by reference so that registerEditor can add to it. Being local and static, it exists
// before the first caller gets it, even if that is a registration at program start.
std::map<QString, EditorMaker>& makers() {
    static std::map<QString, EditorMaker> all = {
        {"PLANE", form("Plane Editor", planeForm, coloured)},
        {"LINE", form("Line Editor", lineForm, coloured)},
        {"POINT", form("Point Editor", pointForm, coloured)},
        {"POINT CLOUD", form("Point Cloud Editor", pointCloudForm, coloured)},
        {"VOLUME", form("Volume Editor", volumeForm, coloured)},
        {"ISOSURFACE", form("Isosurface Editor", isosurfaceForm, colouredByPlot)},
        {"ISO CLIP", make<IsoClipEditor>},
        {"VORTEX CORE REGION", form("Vortex Core Region Editor", vortexCoreForm, coloured)},
        {"SURFACE OF REVOLUTION", form("Surface Of Revolution Editor", surfaceOfRevolutionForm, coloured)},
        {"SURFACE GROUP", form("Surface Group Editor", surfaceGroupForm, coloured)},
        {"USER SURFACE", form("User Surface Editor", lineSurfaceForm, coloured)},
        {"POLYLINE", form("Polyline Editor", lineSurfaceForm, coloured)},
        {"TURBO SURFACE", form("Turbo Surface Editor", turboSurfaceForm, coloured)},
        {"TURBO LINE", form("Turbo Line Editor", turboLineForm, coloured)},

        {"CONTOUR", form("Contour Editor", contourForm, coloured)},
        {"VECTOR", form("Vector Editor", vectorForm, colouredByPlot)},
        {"STREAMLINE", make<StreamlineEditor>},
        {"PARTICLE CLOUD", form("Particle Cloud Editor", particleCloudForm, coloured)},
        {"PARTICLE TRACK", make<ParticleTrackEditor>},
        {"RES PARTICLE TRACK", make<ParticleTrackEditor>},
        {"VOLUME RENDERING", form("Volume Rendering Editor", volumeRenderingForm, coloured)},
        {"WIREFRAME", form("Wireframe Editor", wireframeForm, plain)},

        {"CASE", form("Case Editor", caseForm, {.parentPath = "/DATA READER"})},
        {"CASE COMPARISON", make<CompareEditor>},
        {"DOMAIN", make<DomainEditor>},
        {"BOUNDARY", make<ResObjectEditor>},
        {"SUBDOMAIN", make<ResObjectEditor>},
        {"PRIMITIVE2D", make<ResObjectEditor>},
        {"PRIMITIVE3D", make<ResObjectEditor>},
        {"COMPOSITE", make<ResObjectEditor>},
        {"COMPOSITE PERIODIC", make<ResObjectEditor>},
        {"COMPOSITE INTER BLOCK", make<ResObjectEditor>},
        {"RES SURFACE", make<ResObjectEditor>},
        {"SCALAR VARIABLE", make<VariableEditor>},
        {"VECTOR VARIABLE", make<VariableEditor>},
        {"USER SCALAR VARIABLE", make<VariableEditor>},
        {"USER VECTOR VARIABLE", make<VariableEditor>},

        {"TEXT", make<TextEditor>},
        {"LEGEND", form("Legend Editor", legendForm, plain)},
        {"DEFAULT LEGEND", form("Legend Editor", legendForm, plain)},
        {"CLIP PLANE", form("Clip Plane Editor", clipPlaneForm, plain)},
        {"COORDINATE FRAME", form("Coord Frame Editor", coordFrameForm, plain)},
        {"INSTANCE TRANSFORM", form("Instance Transform Editor", instanceForm, plain)},
        {"DEFAULT INSTANCE TRANSFORM", form("Instance Transform Editor", instanceForm, plain)},
        {"COLOUR MAP", make<ColourMapEditor>},
        {"SYSTEM COLOUR MAP", make<ColourMapEditor>},
    };
    return all;
}

} // namespace

ZAQObjectEditor* createObjectEditor(QWidget* parent, const QString& type, const QString& name) {
    const QString keyword = type.toUpper();
    // Searched with find, because operator[] would add an empty maker for an unknown type, which
    // the next request would then call and typesWithEditors would list.
    const auto own = makers().find(keyword);
    // An unknown type gets the generic form under its upper case name: "Contour" finds CONTOUR,
    // while a type without an entry still ends in an editor.
    return (own != makers().end() ? own->second : form("Generic Editor", genericForm, coloured))(parent, keyword, name);
}

// The type must be given in upper case, as it is stored unchanged and looked up in upper case. A
// type that is already there gets the new maker in place of the old.
void registerEditor(const QString& type, EditorMaker maker) {
    makers()[type] = std::move(maker);
}

// In the order of the map, which is sorted by type, and with the registered ones. Types served by
// the generic form are not among them.
QStringList typesWithEditors() {
    QStringList types;
    for (const auto& [type, maker] : makers())
        types << type;
    return types;
}
