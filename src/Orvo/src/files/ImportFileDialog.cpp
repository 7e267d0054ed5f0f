/*
 * Asks for a file to import and its options, and turns them into the text of an import action,
 * which the caller sends. runImportDialog() chooses the kind, shows the rows for it modally and,
 * on acceptance, reads the action from the editor. The latest accepted choices are kept in static
 * members and fill the next dialog.
 */
#include "Orvo/src/files/ImportFileDialog.h"

#include "Orvo/src/base/Names.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/Utilities/NameParseUtilities.h"

namespace {

// title heads the window, and fileType must be the name of a type in knownFileTypes().
struct Kind {
    QString type; // as the import action calls it
    const char *title, *fileType;
};

// A kind that is neither of the two named here is treated as generic.
Kind findKind(const QString& kind) {
    if (kind == fileKinds::drelinParticleTracks)
        return {"DRELIN PT", "Import DRELIN Particle Track", "Import DRELIN PT"};
    if (kind == fileKinds::vorynSurface)
        return {"Voryn", "Import Stavra CDB Surface", "Import Stavra"};
    return {"Generic", "Import Surface or Line Data", "Import Surface Or Line Data"};
}

// The options of the import action, each in a row of that name.
class ImportFileDialog : public ParamPanel, public WindowContent {
  public:
    explicit ImportFileDialog(const Kind& kind) : type_(kind.type) {
        setHelpId("Import Editor:" + type_);
        form_.addPanel(this);
        const Rows rows(form_, *this, {});
        rows.add<FileParamWgt>("filename", "File", kind.fileType);
        if (type_ == "Generic") {
            // Both STL rows follow the file name while the dialog is open, since the type
            // "Generic" covers other formats too.
            addUnits(rows).shownIf(endsIn(".stl"));
            rows.note("<b>Note:</b> Import of STL files is limited to ASCII format.<p>").shownIf(endsIn(".stl"));
        } else if (type_ == "Voryn") {
            addStructuralRows(rows);
        }
        // lastChoices is shared by the kinds and may hold another kind's file, so the name is
        // replaced by the last one of this type, or by an empty one at first.
        lastChoices["filename"] = lastFiles[type_];
        // Comes after the rows have been added, so that there are widgets to take the values.
        form_.setState({{"", lastChoices}});
    }

    // Refuses a Voryn import when a boundary is asked for but none is given. An .xml file is let
    // through, as its boundary row is disabled.
    bool isReadyToApply() override {
        const bool isMissing = type_ == "Voryn" && values_.isOn("Associated Boundary Specified") &&
                               values_["boundary"].isEmpty() && !endsIn(".xml").holds(values_);
        if (isMissing)
            MessageHandler::displayMessage(QUserMsg("Please select the associated boundary."), QMessageBox::Warning);
        return !isMissing;
    }

    QString getImportAction() {
        const QString file = values_["filename"];
        if (file.isEmpty())
            return {};
        // Choices are remembered only here, so a cancelled dialog or an empty file name leaves the
        // earlier ones in place.
        getState(lastChoices);
        lastFiles[type_] = file;

        // STL has no kind of its own: a generic import of "Part.STL" becomes type "STL", as the
        // suffix is compared without regard to case.
        const QString type = type_ == "Generic" && endsIn(".stl").holds(values_) ? "STL" : type_;
        yol::QStringActionBuilder action("import");
        action.addParam("filename", file);
        if (type == "Voryn")
            action.addParam("object name", proposeImportObjectName(QFileInfo(file).fileName()));
        if (type == "Voryn" || type == "STL")
            action.addParam("file units", values_["file units"]);
        // An explicit "<<NONE>>" goes in place of a boundary when the box is off, even if the row
        // still holds a name.
        if (type == "Voryn" && !values_.isOn("Associated Boundary Specified"))
            action.addParam("boundary", "<<NONE>>");
        else if (type == "Voryn")
            for (const char* option : {"boundary", "conserve", "midsidenodes"})
                action.addParam(option, values_[option]);
        return action.addParam("type", type).addParam("visibility", "On").getZAQ();
    }

  private:
    // The suffix is captured by value, because the condition is evaluated long after this call has
    // returned.
    static Condition endsIn(const QString& suffix) {
        return {[suffix](const Values& values) { return values["filename"].endsWith(suffix, Qt::CaseInsensitive); }};
    }

    // The combo box is editable, so a unit outside the listed ones can be typed in.
    static Row addUnits(const Rows& rows) {
        const QString units = yol::GuiUnitSystemHandler::instance()->getMasterUnitsFor("Length");
        return rows.add<ComboParamWgt>("file units", "Length Units", ComboOptions{.editable = true})
            .choices(namesAsChoices(QStringUtils::qStringToQStringList(units)));
    }

    static void addStructuralRows(const Rows& rows) {
        // For .xml files the rows that use this condition are disabled, not hidden.
        const Condition isMeshAlone = !endsIn(".xml"); // such a file tells its units and its boundary
        addUnits(rows).enabledIf(isMeshAlone);
        rows.checkGroup("Associated Boundary Specified", "Specify Associated Boundary")
            .enabledIf(isMeshAlone)
            .add<LocatorParamWgt>("boundary", "Boundary", LocatorOptions{.categories = {"region2d"}});
        rows.add<SimpleLogicalParamWgt>("conserve", "Maintain Conservative Heat Flows");
        rows.add<SimpleLogicalParamWgt>("midsidenodes", "Read Mid-Side Nodes");
        rows.note(
                "<b>Note:</b> An associated Boundary <b>must</b> be set in order to properly interpolate results file "
                "variable data and export boundary data for Voryn use on this surface.")
            .enabledIf(isMeshAlone);
    }

    // Static, so the choices last from one dialog to the next while the program runs; these are
    // the values for the first one.
    static inline ParamMap lastChoices = {
        {"file units", "m"}, {"Associated Boundary Specified", "On"}, {"conserve", "Off"}, {"midsidenodes", "On"}};
    static inline QStringMap lastFiles; // by type

    const QString type_;
    Form form_;
    // Initialised from form_, so it has to be declared after it.
    const Values values_{form_, {}};
};

} // namespace

QString runImportDialog(QWidget* parent, const QString& kindName) {
    const Kind kind = findKind(kindName);
    DialogWindow window(parent, QUserMsg(kind.title));
    auto* editor = new ImportFileDialog(kind);
    window.setWidget(editor);
    window.setCharWidth(70);
    window.setCharHeight(12);
    // The editor is read while the window still exists; a cancelled dialog gives an empty text.
    return yol::gui::runModal(window) == QDialog::Accepted ? editor->getImportAction() : QString();
}

// Drops the characters - _ . # before the name is made legal: "blade-1.cdb" is passed on as
// "blade1cdb".
QString proposeImportObjectName(const QString& fileName) {
    const std::string letters = QString(fileName).remove(QRegularExpression("[-_.#]")).toStdString();
    const QString start = yol::MakeQString(yol::NameParseUtilities::makeLegalName(letters));
    QString name = start;
    // The number is always added to the first proposal, not to the previous try: if "blade1cdb"
    // and "blade1cdb 1" exist, the result is "blade1cdb 2".
    for (int number = 1; engine().doesObjectExistByName(name); ++number)
        name = start + " " + QString::number(number);
    return name;
}
