/*
 * Builds the option panels that go beside the file list, one for each of six file types, and hands
 * their contents to callers as plain values. The constructor makes the panels, pairs them by type
 * name with the entries of knownFileTypes() and registers both with the base class. Callers set or
 * propose values, run the dialog and then read the getters, which look straight at the widgets, so
 * nothing is stored twice. The table export panel also follows the chosen name filter, and its
 * settings travel as engine parameters in both directions.
 */
#include "Orvo/src/files/FileSelectionDialog.h"

#include "Orvo/src/files/FileTypes.h"
#include "yol/GuiApplication/NumberBox.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QButtonGroup>
#include <QFormLayout>

namespace {

// A column of titled groups, beside the file list.
class OptionsPanel : public QWidget {
  public:
    // The stretch stays the last item of the column and takes up spare height, so that the groups
    // keep to the top.
    OptionsPanel() : column_(new QVBoxLayout(this)) {
        column_->setContentsMargins({});
        column_->addStretch();
    }

    // Returns the form layout of the new group; its group box is the layout's parentWidget(),
    // which the table options use to enable or disable a whole group.
    QFormLayout* addGroup(const char* title) {
        auto* group = new QGroupBox(QUserMsg(title));
        // Inserting at count() - 1 puts the group just before the stretch: with two groups and the
        // stretch the count is 3, so the third group goes to index 2.
        column_->insertWidget(column_->count() - 1, group);
        return new QFormLayout(group);
    }

  private:
    QVBoxLayout* column_;
};

// Makes check boxes unless another button class is named. The state is set before a caller can
// connect to the button, so an initial check mark reaches no slot.
template <class Button = QCheckBox>
Button* addButton(QFormLayout* group, const char* text, bool isChecked = false) {
    auto* button = new Button(QUserMsg(text).str());
    group->addRow(button);
    button->setChecked(isChecked);
    return button;
}

template <class Field>
Field* addField(QFormLayout* group, const char* label) {
    auto* field = new Field;
    // Focus comes by tab or click but not by the mouse wheel, so scrolling over the panel does not
    // move the focus into a field.
    field->setFocusPolicy(Qt::StrongFocus);
    group->addRow(QUserMsg(label), field);
    return field;
}

// Compares with the label and the " (" that follows it in a name filter, so "Text" matches "Text
// (*.txt)" but not "Text Files (*.txt)". The labels must stay the same as those given to "Save
// Table" in knownFileTypes().
bool isFilter(const QString& filter, const char* label) {
    return filter.startsWith(QUserMsg(label).str() + " (");
}

} // namespace

// Ties most check boxes to members of FileLoadParameters by pointer to member, so set() and get()
// need no line of their own for a new option that is made with add(). The run history is one text
// in the parameters but two pairs of radio buttons here.
class ResultsLoadOptions : public OptionsPanel {
  public:
    ResultsLoadOptions() {
        using Options = FileLoadParameters;
        QFormLayout* group = addGroup("Case options");
        // Where appending is compulsory the box is disabled but still shows its value, and get()
        // still reads it.
        add(group, "Keep current cases loaded", &Options::appendResults)->setDisabled(Options::mustAppend());
        add(group, "Open in new view", &Options::openInNewView);
        add(group, "Edit case names", &Options::editCaseNames);
        if (Options::offersComparison())
            add(group, "Compare cases", &Options::openToCompare);

        group = addGroup("Additional actions");
        const QCheckBox* clear = add(group, "Clear user state before loading", &Options::clearAllObjects);
        const QCheckBox* camera = add(group, "Maintain camera position", &Options::keepCameraPosition);
        // A disabled camera box keeps its check mark, so the choice is back when clearing is
        // switched off again.
        connect(clear, &QCheckBox::toggled, camera, &QWidget::setDisabled);
        if (Options::offersLoadOnDemand())
            onDemand_ = addButton(group, "Load domain geometry on demand (Beta)");

        group = addGroup("Trov File Options");
        add(group, "Load Trov Particle Track data", &Options::loadParticleTracks);
        add(group, "Construct Variables From Fourier Coefficients", &Options::constructFourierVariables);
        group->addRow(createHistory());
    }

    void set(const FileLoadParameters& options) {
        for (const auto& [box, member] : boxes_)
            box->setChecked(options.*member);
        // Both pairs are set each time, so that the inner one has a sensible choice even while it
        // is disabled. "Last Case" checks last_ and single_, "Single Case" checks complete_ and
        // single_, and "Separate Cases" checks complete_ and separate_.
        const QString history = options.getMultiConfigurationOption();
        (history == "Last Case" ? last_ : complete_)->setChecked(true);
        (history == "Separate Cases" ? separate_ : single_)->setChecked(true);
    }

    // Starts from default parameters, so a member that has no box, such as openToCompare where
    // comparison is not offered, keeps its default value.
    FileLoadParameters get() const {
        FileLoadParameters options;
        for (const auto& [box, member] : boxes_)
            options.*member = box->isChecked();
        // The pointer is null when the beta feature is not offered, and the option is then off.
        options.loadDomainGeometryOnDemand = onDemand_ && onDemand_->isChecked();
        // last_ has to be asked first: the inner pair keeps its choice while disabled, so
        // separate_ can be checked although only the last results are wanted.
        options.setMultiConfigurationOption(last_->isChecked()       ? "Last Case"
                                            : separate_->isChecked() ? "Separate Cases"
                                                                     : "Single Case");
        return options;
    }

  private:
    // Records the box with its member for set() and get(), and returns it so that the constructor
    // can disable or connect it.
    QCheckBox* add(QFormLayout* group, const char* text, bool FileLoadParameters::*member) {
        return boxes_.emplace_back(addButton(group, text), member).first;
    }

    QWidget* createHistory() {
        auto* box = new QGroupBox(QUserMsg("Run history and multi-configuration options"));
        auto* group = new QFormLayout(box);
        last_ = addButton<QRadioButton>(group, "Load only the last results");
        complete_ = addButton<QRadioButton>(group, "Load complete history as:", true);
        auto* extent = new QButtonGroup(box); // else Qt takes the inner choice for a part of this one
        extent->addButton(last_);
        extent->addButton(complete_);
        auto* inner = new QWidget;
        group->addRow(inner);
        auto* choices = new QFormLayout(inner);
        choices->setContentsMargins(fontMetrics().height(), 0, 0, 0);
        single_ = addButton<QRadioButton>(choices, "A single case", true);
        separate_ = addButton<QRadioButton>(choices, "Separate cases");
        // complete_ is already checked here and inner is enabled by default, so the two agree
        // without a first signal.
        connect(complete_, &QRadioButton::toggled, inner, &QWidget::setEnabled);
        return box;
    }

    // Each box with the member that it shows; filled by add().
    std::vector<std::pair<QCheckBox*, bool FileLoadParameters::*>> boxes_;
    QCheckBox* onDemand_ = nullptr;
    QRadioButton *last_, *complete_, *single_, *separate_;
};

// Edits the export settings of a table under the engine's own parameter names. Combo boxes and
// number fields are kept in maps by parameter name, which set() and get() walk through; the other
// four parameters are converted one by one.
class TableExportOptions : public OptionsPanel {
  public:
    TableExportOptions() {
        QFormLayout* group = addHtmlGroup("Export Options");
        fragment_ = addField<QComboBox>(group, "HTML");
        fragment_->addItems({"Complete HTML page", "Table Fragment only"});
        title_ = addField<QLineEdit>(group, "Title");
        // The index is taken as a bool: 0, the complete page, leaves the title enabled, and 1, the
        // fragment, disables it.
        connect(fragment_, &QComboBox::currentIndexChanged, title_, &QWidget::setDisabled);

        group = addHtmlGroup("Caption");
        group->addRow(caption_ = new QLineEdit);
        addChoice(group, "Position", "Table Export HTML Caption Position", {"Top", "Bottom"});

        group = addHtmlGroup("Appearance");
        addNumber(group, "Border Width", "Table Export HTML Border Width", 0, 20);
        addNumber(group, "Margin (%)", "Table Export HTML Cell Padding", 5, 50);
        addNumber(group, "Spacing", "Table Export HTML Cell Spacing", 0, 20);
        QComboBox* lines = addChoice(group, "Grid Lines", "Table Export Lines", {"All", "Rows", "Cols", "None"});
        // Changes just the shown text. The item data stays "Rows" and "Cols", which is what set()
        // searches for and get() returns.
        lines->setItemText(1, "Rows Only");
        lines->setItemText(2, "Columns Only");

        group = addGroup("Separators");
        trailing_ = addButton(group, "Output Trailing Separators");
        separator_ =
            addChoice(group, "Separator Type", "Table Export Separator", {"Tab", "Comma", "Comma Space", "Space"});
    }

    // For "HTML" the three HTML groups are enabled, and for "Text" the whole separator group. For
    // the Excel readable type that group is enabled too, but the separator type in it stays
    // disabled, which leaves the trailing separators to choose. For a state file everything here
    // is disabled.
    void enableFor(const QString& filter) {
        for (QWidget* group : htmlGroups_)
            group->setEnabled(isFilter(filter, "HTML"));
        separator_->setEnabled(isFilter(filter, "Text"));
        separator_->parentWidget()->setEnabled(isFilter(filter, "Text") ||
                                               isFilter(filter, "Comma Separated Values - Excel Readable"));
    }

    void set(const ParamMap& table) {
        fragment_->setCurrentIndex(QStringUtils::isTrue(table.value("Export Table Only")));
        title_->setText(table.value("Table Export HTML Title"));
        caption_->setText(QStringUtils::getStringFromSafeZAQ(table.value("Table Export HTML Caption")));
        trailing_->setChecked(QStringUtils::isTrue(table.value("Table Export Trailing Separators")));
        // Text that is no number counts as 0, and the spin box moves values into its range: a
        // margin of 0 is shown as 5.
        for (const auto& [name, number] : numbers_)
            number->setValue(table.value(name).toInt());
        // A value that is not among the choices leaves the combo box as it is.
        for (const auto& [name, choice] : choices_)
            if (const int index = choice->findData(table.value(name)); index >= 0)
                choice->setCurrentIndex(index);
    }

    // Returns the values of disabled widgets as well, so the result has the same parameters
    // whatever filter is chosen.
    ParamMap get() const {
        ParamMap table = {{"Export Table Only", fragment_->currentIndex() ? "True" : "False"},
                          {"Table Export HTML Title", title_->text()},
                          {"Table Export HTML Caption", QStringUtils::makeStringZAQSafe(caption_->text())},
                          {"Table Export Trailing Separators", trailing_->isChecked() ? "True" : "False"}};
        for (const auto& [name, number] : numbers_)
            table[name] = QString::number(number->value());
        for (const auto& [name, choice] : choices_)
            table[name] = choice->currentData().toString();
        return table;
    }

  private:
    QFormLayout* addHtmlGroup(const char* title) {
        QFormLayout* group = addGroup(title);
        htmlGroups_.push_back(group->parentWidget());
        return group;
    }

    // Stores each value both as the text and as the data of its item, so the text can be changed
    // later without touching what the engine gets.
    QComboBox* addChoice(QFormLayout* group, const char* label, const QString& parameter, const QStringList& values) {
        QComboBox* choice = choices_[parameter] = addField<QComboBox>(group, label);
        for (const QString& value : values)
            choice->addItem(value, value);
        return choice;
    }

    void addNumber(QFormLayout* group, const char* label, const QString& parameter, int min, int max) {
        (numbers_[parameter] = addField<NumberBox>(group, label))->setRange(min, max);
    }

    std::vector<QWidget*> htmlGroups_;
    std::map<QString, QComboBox*> choices_;
    std::map<QString, QSpinBox*> numbers_;
    QComboBox *fragment_, *separator_;
    QLineEdit *title_, *caption_;
    QCheckBox* trailing_;
};

FileSelectionDialog::FileSelectionDialog(QWidget* parent)
    : FileSelectionDialogBase(parent), loadOptions_(new ResultsLoadOptions), tableOptions_(new TableExportOptions) {
    auto *commentImport = new OptionsPanel, *tableImport = new OptionsPanel;
    commentName_ = addField<QLineEdit>(commentImport->addGroup("Import Comment Options"), "Comment Name");
    tableName_ = addField<QLineEdit>(tableImport->addGroup("Import Table Options"), "Table Name");
    // The keys must equal the type names in knownFileTypes(). Types without an entry, such as
    // "Replace Results", get a null panel from value() below.
    const QHash<QString, QWidget*> panels = {
        {"Load Results", loadOptions_}, {"Load Timesteps", createTimestepOptions()},
        {"Save Table", tableOptions_},  {"Read State", createStateOptions()},
        {"Load Table", tableImport},    {"Load Comment", commentImport},
    };
    for (const auto& [type, helpId] : knownFileTypes())
        addFileType(type, helpId, panels.value(type.name));

    // Runs for the filters of any file type, whichever panel is in view. For "Load Table" the name
    // field is enabled by "All Readable Files (*.cst *.csv)" and disabled by "Lumora State
    // (*.cst)".
    connect(this, &QFileDialog::filterSelected, this, [this, tableImport](const QString& filter) {
        tableOptions_->enableFor(filter);
        tableImport->setEnabled(filter.contains("*.csv")); // a state file names its tables itself
    });

    FileLoadParameters options;
    // The user's preference for the run history is put over the default parameters before the
    // panel shows them.
    options.setMultiConfigurationOption(preferences().getPrefValue("Multi Configuration File Load Option"));
    setFileLoadParameters(options);
}

QWidget* FileSelectionDialog::createTimestepOptions() {
    auto* panel = new OptionsPanel;
    QFormLayout* group = panel->addGroup("Timestep options");
    ignoreDuplicates_ = addButton(group, "Ignore duplicate timesteps");
    auto* note = new QLabel;
    group->addRow(note);
    connect(ignoreDuplicates_, &QCheckBox::toggled, note, [note](bool areIgnored) {
        note->setText(QUserMsg(areIgnored ? "Files that refer to already used\ntimesteps will be ignored."
                                          : "Files that refer to already used\ntimesteps will be placed at the end\nof "
                                            "the timestep list."));
    });
    // Must come after the connection: the change from unchecked to checked sends the signal that
    // gives the note its first text.
    ignoreDuplicates_->setChecked(true);
    return panel;
}

QWidget* FileSelectionDialog::createStateOptions() {
    auto* panel = new OptionsPanel;
    QFormLayout* group = panel->addGroup("State option");
    replaceState_ = addButton<QRadioButton>(group, "Replace current state");
    // Needs no member, since the two radio buttons exclude each other and replaceState_ alone
    // tells which one is chosen.
    addButton<QRadioButton>(group, "Add to current state", true);
    group->addItem(new QSpacerItem(0, fontMetrics().height() / 2));
    loadResults_ = addButton(group, "Load results");
    keepExpressions_ = addButton(group, "Preserve current results expressions", true);
    connect(loadResults_, &QCheckBox::toggled, keepExpressions_, &QWidget::setDisabled);
    // Checked after the connection, so that the signal disables keepExpressions_ from the start.
    loadResults_->setChecked(true);
    return panel;
}

void FileSelectionDialog::setFileLoadParameters(const FileLoadParameters& options) {
    loadOptions_->set(options);
}

FileLoadParameters FileSelectionDialog::getFileLoadParameters() const {
    return loadOptions_->get();
}

bool FileSelectionDialog::isIgnoreDuplicates() const {
    return ignoreDuplicates_->isChecked();
}

// A change here also enables or disables the box for keeping expressions, through the connection
// made in createStateOptions().
void FileSelectionDialog::setStateLoadResults(bool areLoaded) {
    loadResults_->setChecked(areLoaded);
}

bool FileSelectionDialog::isStateLoadResults() const {
    return loadResults_->isChecked();
}

bool FileSelectionDialog::isStateOverwrite() const {
    return replaceState_->isChecked();
}

// A disabled box keeps its mark, so this can be true while isStateLoadResults() is true as well.
bool FileSelectionDialog::isStateKeepExpressions() const {
    return keepExpressions_->isChecked();
}

// Replaces whatever the name field holds with a name from the engine.
void FileSelectionDialog::proposeUniqueCommentName() {
    commentName_->setText(engine().getUniqueObjectName("COMMENT", "Comment"));
}

void FileSelectionDialog::proposeUniqueTableName() {
    tableName_->setText(engine().getUniqueObjectName("TABLE", "Table"));
}

QString FileSelectionDialog::getCommentName() const {
    return commentName_->text();
}

QString FileSelectionDialog::getTableName() const {
    return tableName_->text();
}

void FileSelectionDialog::setTableExportSettings(const QString& tablePath) {
    tableOptions_->set(engine().getObjectParamsByPath(tablePath));
}

// Builds text for the one object at tablePath from the panel's present values; nothing is sent to
// the engine here.
QString FileSelectionDialog::getTableExportSettingsZAQ(const QString& tablePath) const {
    return EngineInterface::makeZAQ({{tablePath, tableOptions_->get()}});
}
