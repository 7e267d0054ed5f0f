/*
 * Builds the forms that edit the report's parameter objects and registers them under the object
 * types they serve. Each generated section gets a SectionEditor, whose rows are filled by one of
 * the build functions below; tables and views share a plain editor with just a caption. A
 * SectionEditor may hide rows according to the table through which it was opened, and its extra
 * button applies the form before it asks for a new report. The picture settings are a function of
 * their own, so that other forms can show the same rows for another OUTPUT SETTINGS object.
 */
#include "Orvo/src/reports/ReportEditors.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/editors/Editors.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

namespace {

const QString previewSettings = "/PREVIEW/OUTPUT SETTINGS", publishSettings = "/PUBLISH/OUTPUT SETTINGS";
const StringOptions freeText = {.freeText = true};

// A section that the user has opened by one of its tables shows only what belongs to that table.
class SectionEditor : public ZAQObjectEditor {
  public:
    // The name is that of the object, the type selects its parameters, and the caption is
    // translated here, so callers pass the plain literal.
    SectionEditor(QWidget* parent, const QString& name, const QString& type, const char* caption)
        : ZAQObjectEditor(parent, name, {.type = type}) {
        setCaptionText(translated(caption));
        showResetButton(false);
        QPushButton* refresh = getExtraButton();
        refresh->setText(translated("Refresh Preview"));
        refresh->setToolTip(translated("Apply changes and Refresh the Report."));
        refresh->show();
        // The values must be applied before the refresh is run, or the report would be made from
        // the old ones. When the form is not ready, neither happens.
        connect(refresh, &QPushButton::clicked, this, [this] {
            if (!isReadyToApply())
                return;
            applyState();
            mainWindow().run("refreshReport");
        });
    }

    // Gives a condition that reads openedBy_ anew at each evaluation, not when the form is built.
    // It matches by prefix, so with openedBy_ "Mesh Statistics Table 1" the rows made with "Mesh
    // Statistics Table" are hidden. While openedBy_ is empty no table matches and all rows are
    // shown.
    Condition unlessOpenedBy(const QString& table) const {
        return {[this, table](const Values&) { return !openedBy_.startsWith(table); }};
    }

    // Keeps the last part of the path. The form has to be updated afterwards, because the
    // conditions from unlessOpenedBy depend on a member and not on a value of the form.
    void setSubObjSelected(const QString& path) override {
        openedBy_ = QStringUtils::getNameFromPath(path);
        getForm().update();
    }

    using ZAQObjectEditor::applyState;

  private:
    // The pictures of the published report follow those of the preview.
    void applyState(ParamCollection& state, QStringList& deletedPaths) override {
        // The copy is made before the base class applies the state, so both objects go out in the
        // same step. A state without the preview settings leaves those for publishing as they are.
        if (state.contains(previewSettings))
            state[publishSettings] = state[previewSettings];
        ZAQObjectEditor::applyState(state, deletedPaths);
    }

    // Name of the table through which the section was opened, empty until setSubObjSelected is
    // called.
    QString openedBy_;
};

void emptyForm(const Rows& rows, const SectionEditor&) {
    rows.note("No settings available.");
}

// The two groups exclude each other's table: opened by "Mesh Information Table", the editor shows
// the counts and hides the quality rows; opened by "Mesh Statistics Table", it does the reverse.
void meshForm(const Rows& rows, const SectionEditor& editor) {
    const Rows counts = rows.group("Information").shownIf(editor.unlessOpenedBy("Mesh Statistics Table"));
    for (const QString kind : {"Nodes", "Elements", "Tetrahedra", "Wedges", "Pyramids", "Hexahedra", "Polyhedra"})
        counts.row("Show Number of " + kind, kind);
    const Rows quality = rows.group("Statistics").shownIf(editor.unlessOpenedBy("Mesh Information Table"));
    quality.row("Show Min Face Angle", "Minimum Face Angle");
    quality.row("Show Max Face Angle", "Maximum Face Angle");
    quality.row("Show Edge Length Ratio", "Maximum Edge Length Ratio");
    quality.row("Show Element Volume Ratio", "Maximum Element Volume Ratio");
    quality.row("Show Connectivity Number", "Connectivity Range");
}

void solutionForm(const Rows& rows, const SectionEditor& editor) {
    rows.row("Show Boundary Flow Summary", "Boundary Flow Summary")
        .shownIf(editor.unlessOpenedBy("Force And Torque Table"));
    const Rows loads = rows.checkGroup("Show Force and Torque Summary", "Force and Torque Summary")
                           .shownIf(editor.unlessOpenedBy("Boundary Flow Table"));
    // The outer lambda may hold loads by reference since it runs only within this function. The
    // inner one outlives the function and therefore copies both names. Switching "Show Forces" off
    // sets "Show Torques" to "On", and the other way round, so the summary cannot lose both.
    const auto addKind = [&loads](const QString& kind, const QString& other) { // one of the two stays on
        loads.row("Show " + kind, kind).onEdit([kind, other](const Values& values) {
            if (!values.isOn("Show " + kind))
                values.set("Show " + other, "On");
        });
    };
    addKind("Forces", "Torques");
    addKind("Torques", "Forces");
}

void titlePageForm(const Rows& rows, const SectionEditor&) {
    rows.checkGroup("Include Custom Logo", "Custom Logo")
        .add<FileParamWgt>("Custom Logo Path", "Custom Logo", "Open Image");
    rows.row("Include Voryn Logo", "VORYN Logo");
    rows.add<StringParamWgt>("Report Title", "Title", freeText);
    rows.add<StringParamWgt>("Report Author", "Author", freeText);
    rows.row("Include Date", "Current Date");
    rows.checkGroup("Include TOC", "Table of Contents").row("Show Captions in TOC", "Captions in Table of Contents");
}

void reportForm(const Rows& rows, const SectionEditor&) {
    // The rows edit the preview settings alone; SectionEditor::applyState carries them over to the
    // settings for publishing.
    addOutputSettings(rows.ofChild(previewSettings));
}

// The type comes before the name here, as registerEditor passes them, while the constructor of the
// editor takes the name first.
ZAQObjectEditor* makeCaptionEditor(QWidget* parent, const QString& type, const QString& name) {
    auto* editor = new ZAQObjectEditor(parent, name, {.type = type});
    const Rows rows = FormBuilder(*editor, QStringUtils::toTitleCase(type) + " Editor").tab("Report");
    rows.ofChild("/OBJECT REPORT OPTIONS").add<StringParamWgt>("Report Caption", "Caption", freeText);
    return editor;
}

// The kind is "Figure" or "Chart".
void addPictureSize(const Rows& rows, const QString& kind, Choices sizes) {
    // Limits of a custom width or height.
    static constexpr int smallest = 10, largest = 10000;
    // The sizes handed in stay in front of the common ones. The list is taken by value, so the
    // caller's is not changed.
    sizes.insert(sizes.end(), {{"512 x 384", "512 x 384 (Standard)"},
                               {"1024 x 768", "1024 x 768 (Enhanced)"},
                               {"2048 x 1536", "2048 x 1536 (High)"},
                               "Custom"});
    // The parameter names are put together from the kind: "Figure" gives "Figure Size", "Custom
    // Figure Size Width" and "Custom Figure Size Height". The last two can be edited only while
    // the size is "Custom".
    rows.row(kind + " Size").choices(sizes);
    for (const QString side : {"Width", "Height"})
        rows.row("Custom " + kind + " Size " + side, side)
            .range(smallest, largest)
            .enabledIf(is(kind + " Size", "Custom"));
}

} // namespace

void addOutputSettings(const Rows& rows) {
    const Rows figures = rows.group("Figures");
    figures.row("Figure Image Type", "File Type").choices(Choices{{"png", "PNG"}, {"jpg", "JPEG"}, {"bmp", "BMP"}});
    addPictureSize(figures, "Figure", {});
    figures.row("Fit Views", "Fit all figures in the viewport before generation.");
    const Rows charts = rows.group("Charts");
    charts.row("Chart Image Type", "File Type").choices(Choices{{"png", "PNG"}, {"bmp", "BMP"}, {"xpm", "XPM"}});
    // Charts have one more choice than figures, placed first, which takes over the size of the
    // figures.
    addPictureSize(charts, "Chart", {Choice("Same As Figure", "Same as figure")});
}

void registerReportEditors() {
    struct Section {
        const char *type, *caption, *helpTitle;
        void (*build)(const Rows&, const SectionEditor&);
        // Used by the sections that name no tab; REPORT alone names its own.
        const char* tab = "Content";
    };
    // Must be static: the registered functions keep references to these entries and use them long
    // after this function has returned.
    static constexpr Section sections[] = {
        {"REPORT", "Report", "Report Editor", reportForm, "Appearance"},
        {"TITLE PAGE", "Report Title Page", "Title Page Editor", titlePageForm},
        {"FILE INFORMATION OPTIONS", "File Report", "File Information Options Editor", emptyForm},
        {"MESH STATISTICS OPTIONS", "Mesh Report", "Mesh Report Editor", meshForm},
        {"PHYSICS SUMMARY OPTIONS", "Physics Report", "Physics Report Editor", emptyForm},
        {"SOLUTION SUMMARY OPTIONS", "Solution Report", "Solution Summary Options Editor", solutionForm}};
    for (const Section& section : sections)
        registerEditor(section.type, [&section](QWidget* parent, const QString& type, const QString& name) {
            auto* editor = new SectionEditor(parent, name, type, section.caption);
            section.build(FormBuilder(*editor, section.helpTitle).tab(section.tab), *editor);
            return editor;
        });
    registerEditor("TABLE", makeCaptionEditor);
    registerEditor("VIEW", makeCaptionEditor);
}
