/*
 * Holds the dialogs and reports that belong to charts: editing histogram divisions, editing
 * reference values, exporting a chart to CSV and describing a line's statistics as HTML. The
 * division editor works on a list of numbers with units, taken from a parameter widget and written
 * back when the dialog is accepted. The other functions exchange their values with the engine by
 * object path and parameter name.
 */
#include "Orvo/src/charts/ChartDialogs.h"

#include "Orvo/src/base/Names.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <QListWidget>
#include <QStyledItemDelegate>

using QStringUtils::qStringToQStringList;

namespace {

// Text that is no number counts as 0. A number without units is taken to be in the wanted ones
// already, and one that cannot be converted keeps its own value. With "m" wanted, "50 [cm]" gives
// 0.5 and "50" gives 50.
double valueIn(const QString& division, const QString& units) {
    const auto number = NumberText::parse(division);
    return !number ? 0 : number->units.isEmpty() ? number->value : number->in(units).value_or(number->value);
}

// value(0) makes an empty list behave like an empty text instead of reading past its end.
QString firstUnitsOf(const QStringList& divisions) {
    return NumberText::parse(divisions.value(0)).value_or(NumberText()).units;
}

class NumberDelegate : public QStyledItemDelegate {
  public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex&) const override {
        auto* line = new QLineEdit(parent);
        auto* numbers = new QDoubleValidator(line);
        // The C locale takes a point as the decimal sign, matching what QString::number() writes
        // in fill().
        numbers->setLocale(QLocale::c());
        line->setValidator(numbers);
        return line;
    }
};

// Numbers in one unit. The last row is always empty, for the next one.
class DivisionsTable : public QWidget, public WindowContent {
  public:
    DivisionsTable(const QStringList& divisions, const QString& variable)
        : units_(new ComboParamWgt(this, "Units")), list_(new QListWidget(this)) {
        const UnitsOffer offer = UnitsOffer::forVariable(variable);
        units_->setValueList(qStringToQStringList(offer.all));
        // The units of the first division win over the variable's preferred ones. They must be set
        // before fill(), which converts every division to the units chosen here.
        units_->setValue(firstUnitsOf(divisions).isEmpty() ? offer.preferred : firstUnitsOf(divisions));
        units_->setHidden(offer.all.isEmpty());
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(units_);
        layout->addWidget(new QLabel(translated("Division Value")));
        layout->addWidget(list_);
        list_->setItemDelegate(new NumberDelegate(list_));
        list_->setAlternatingRowColors(true);
        list_->setEditTriggers(QAbstractItemView::DoubleClicked | QAbstractItemView::AnyKeyPressed);
        list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
        list_->setContextMenuPolicy(Qt::ActionsContextMenu);
        addCommands();
        fill(divisions);
        connect(list_, &QListWidget::itemChanged, this, [this](QListWidgetItem* item) {
            // Typing into the empty last row makes it a value, so a new empty row is added to keep
            // one at the end.
            if (list_->row(item) == list_->count() - 1 && !item->text().isEmpty())
                list_->setCurrentItem(insertRow(list_->count()));
        });
    }

    // Leaves out empty rows and gives each number the units now chosen. Choosing other units
    // therefore relabels the numbers and does not convert them.
    QStringList getDivisions() const {
        QStringList divisions;
        for (int row = 0; row < list_->count(); ++row)
            if (!list_->item(row)->text().isEmpty())
                divisions << withUnits(list_->item(row)->text(), units_->getValue());
        return divisions;
    }

    // Refuses fewer than two values. Unsorted ones are accepted after the user agrees to sort
    // them; any other answer keeps the dialog open with the rows untouched.
    bool isReadyToApply() override {
        const QStringList sorted = sortDivisions(getDivisions());
        if (sorted.size() < 2) {
            MessageHandler::displayMessage(translated("The divisions value field needs at least 2 values."),
                                           QMessageBox::Warning, translated("Invalid Range"));
            return false;
        }
        if (sorted != getDivisions() &&
            MessageHandler::ask(translated("Categories Unsorted"),
                                translated("Categories are not sorted. Would you like\nto sort them now?"),
                                {translated("&Sort"), translated("&Cancel")}) != 0)
            return false;
        fill(sorted);
        return true;
    }

  private:
    void addCommands() {
        list_->addAction(translated("Insert Row Before"), Qt::Key_Insert, this, [this] {
            if (list_->currentItem())
                list_->editItem(insertRow(list_->currentRow()));
        });
        list_->addAction(translated("Delete Row"), Qt::Key_Delete, this, [this] {
            for (QListWidgetItem* item : list_->selectedItems())
                if (list_->row(item) < list_->count() - 1)
                    delete item;
        });
        list_->addAction(translated("Edit Row"), this, [this] { list_->editItem(list_->currentItem()); });
        list_->addAction(translated("Sort"), this, [this] { fill(sortDivisions(getDivisions())); });
    }

    QListWidgetItem* insertRow(int row, const QString& text = {}) {
        auto* item = new QListWidgetItem(text);
        // Text and flags are set before the item joins the list, so that filling the table does
        // not emit itemChanged.
        item->setFlags(item->flags() | Qt::ItemIsEditable);
        list_->insertItem(row, item);
        return item;
    }

    void fill(const QStringList& divisions) {
        list_->clear();
        for (const QString& division : divisions)
            insertRow(list_->count(), QString::number(valueIn(division, units_->getValue()), 'g', 12));
        list_->setCurrentItem(insertRow(list_->count()));
    }

    ComboParamWgt* units_;
    QListWidget* list_;
};

QString tableRow(const QString& cell, const QString& first, const QString& second) {
    return QString("<tr><%1>%2</%1><%1>%3</%1></tr>").arg(cell, first.toHtmlEscaped(), second.toHtmlEscaped());
}

QString heading(const QString& text) {
    return "<table cellspacing=0 cellpadding=3 width=\"100%\"><tr><td bgcolor=\"#D0D0F0\"><b><font color=\"#444477\">" +
           text.toHtmlEscaped() + "</font></b></td></tr></table>";
}

} // namespace

// Compares all values in the units of the first, while each text keeps its own: "1 [m]", "50 [cm]"
// becomes "50 [cm]", "1 [m]". The sort is stable, so equal values stay in their order.
QStringList sortDivisions(QStringList divisions) {
    const QString units = firstUnitsOf(divisions);
    std::ranges::stable_sort(divisions, {}, [&](const QString& division) { return valueIn(division, units); });
    return divisions;
}

void editHistogramValues(ParamWgt& divisions, const QString& variable) {
    DialogWindow dialog(&divisions, translated("Category Divisions"));
    auto* table = new DivisionsTable(qStringToQStringList(divisions.getValue()), variable);
    dialog.setWidget(table);
    // Cancelling leaves the parameter as it was.
    if (yol::gui::runModal(dialog))
        divisions.edit(table->getDivisions().join(','));
}

void editReferences(QWidget* parent) {
    // The first text names the parameter and the preference, the second is the label in the
    // dialog.
    const std::pair<QString, QString> references[] = {{"Reference Acoustic Pressure", "Reference Acoustic Pressure"},
                                                      {"Reference Length", "Length"},
                                                      {"Reference Velocity", "Velocity"}};
    DialogWindow dialog(parent, translated("Reference Values"));
    auto* editor = new ZAQObjectEditor(&dialog, {}, {.type = "DATA READER", .applyRow = false});
    const Rows rows = FormBuilder(*editor, "Chart Editor").tab({}, "General");
    for (const auto& [name, label] : references)
        rows.row(name, label);
    rows.add<SimpleLogicalParamWgt>("Save", "Save as default").local("Off");
    rows.note("Note: Values apply to all FFT charts.");
    editor->updateZAQFromPath(paths::dataReader);
    dialog.setWidget(editor);
    dialog.setCharWidth(64);
    dialog.setCharHeight(13);
    // Preferences are written when the dialog is accepted with "Save as default" on, which starts
    // as off.
    if (!yol::gui::runModal(dialog) || !editor->getValues().isOn("Save"))
        return;
    for (const auto& [name, label] : references)
        preferences().setPrefValue(name, editor->getValue(name));
    preferences().saveData();
}

void exportChart(QWidget* parent, const QString& chartName) {
    // The suffix is added before the check for an existing file, so that the question is about the
    // name really written: "plot" becomes "plot.csv". A cancelled selection stays empty and ends
    // the export below.
    QString file = FileSelectionDialog(parent).getFileName("Post Export Save CSV");
    if (!file.isEmpty() && QFileInfo(file).suffix().isEmpty())
        file += ".csv";
    if (file.isEmpty() ||
        (QFileInfo::exists(file) && !askToOverwrite(QUserMsg("File already exists...\n%1").arg(file))))
        return;
    const ParamMap settings = {{"Export File", file}, {"Export Chart Name", chartName}};
    // The command may overwrite without asking, because the user has agreed to it above.
    engine().setParameters({{"/EXPORT", settings}}, {}, ">export chart, overwrite=true\n"); // for this export alone
}

// Builds the page from the engine's results for the line. Without headings the peaks are left out;
// otherwise two are needed, as both are read.
QString describeLineStatistics(const QString& name, const QString& path, const QStringList& peakHeadings) {
    const auto results = [&path](const QString& parameter) {
        return qStringToQStringList(engine().getObjectParamValueByPath(path, parameter));
    };
    const QString table = "<table cellspacing=0 cellpadding=3>";
    QString page = heading(name);
    if (!peakHeadings.isEmpty()) {
        page += heading(translated("Peak Levels")) + table + tableRow("th", peakHeadings[0], peakHeadings[1]);
        const QStringList peaks = results("FFT Peaks");
        // The peaks come as a flat list of pairs, shown with the second of each pair in the first
        // column: a, b gives the row b, a. An unpaired last value is skipped.
        for (qsizetype part = 0; part + 1 < peaks.size(); part += 2)
            page += tableRow("td", peaks[part + 1], peaks[part]);
        page += "</table>";
    }
    // Each statistic holds the X value at index 0 and the Y value at index 1, so fewer than two
    // means there is nothing to tabulate.
    if (results("Statistics Max").size() < 2)
        return page + "<p>" + translated("No statistical information yet available.") + "</p>";
    page += table;
    for (const int axis : {0, 1}) {
        page += "<tr><th colspan=2>" + translated(axis == 0 ? "X Axis Statistics" : "Y Axis Statistics") + "</th></tr>";
        for (const QString figure : {"Max", "Min", "Mean", "Variance"})
            page += tableRow("td", translated(figure), results("Statistics " + figure).value(axis));
    }
    return page + "</table><br/>";
}
