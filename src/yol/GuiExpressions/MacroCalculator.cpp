/*
 * Runs macros from a page with a choice, a panel of inputs for each macro shown and buttons to
 * calculate and to view the report. loadMacro() stores parsed macros in entries_, showCurrent()
 * puts the chosen one's panel on show, and calculate() checks its values, fills the text and has
 * the engine run it. An entry notes its sources after a successful run; dropOldReport() withdraws
 * the report once they have changed. current() finds the entry by the name in choice_, so names
 * must be unique, which add() ensures.
 */
#include "yol/GuiExpressions/MacroCalculator.h"

#include "yol/GuiApplication/BrowserDialog.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/ChoiceWidgets.h"
#include "yol/GuiWidgets/Containers.h"
#include "yol/GuiWidgets/WidgetFactory.h"

#include <QRegularExpression>
#include <QScrollArea>

namespace {

// Copies of the tables and charts of an earlier run lie on the macro's lines, which may be elsewhere now.
QStringList findCopiesOnLines(const QString& text) {
    static const QRegularExpression block(R"(^(POLYLINE|TABLE|CHART) *: *(.+)$)", QRegularExpression::MultilineOption);
    QStringList own, copies;
    QString lines;
    for (const QRegularExpressionMatch& match : block.globalMatch(text)) {
        const QString name = match.captured(2).trimmed();
        // The text's own objects are noted by path, as "/TABLE:Drop", to be left out below.
        own << "/" + match.captured(1) + ":" + name;
        if (match.captured(1) == "POLYLINE")
            lines += (lines.isEmpty() ? "" : "|") + QRegularExpression::escape(name);
    }
    // Without a line the pattern below would have an empty alternative, which could match nearly
    // any location.
    if (lines.isEmpty())
        return {};
    // The name must stand at the start or after @ or a colon, and no word may follow. With a line
    // Cut, "areaAve(p)@Cut" is found, "@Cut 2" and "@Cutter" are not.
    const QRegularExpression onLine("(^|[@:])(" + lines + ")(?! *\\w)");
    const auto add = [&](const QString& path, const QString& value) {
        // From "/CHART:Flow/..." the section is "/CHART:Flow", in the form that own has, and the
        // copy is listed as Flow.
        if (const QString object = path.section('/', 0, 1); !own.contains(object) && value.contains(onLine))
            copies << object.section(':', 1);
    };
    for (const auto& [path, location] : engine().getParamForAllObjects("Location"))
        if (path.startsWith("/CHART:"))
            add(path, location);
    for (const QString& table : engine().getObjectPathsByType("TABLE"))
        for (const auto& [address, cell] : engine().getObjectParamsByPath(table + "/TABLE CELLS"))
            add(table, cell);
    // A table is added once for each of its cells that lies on a line.
    copies.removeDuplicates();
    return copies;
}

// A cell that cannot be computed doesn't stop the text that makes its table.
QString describeFinishedRun(const QString& text) {
    static const QRegularExpression table(R"(^\s*TABLE\s*:(.+)$)", QRegularExpression::MultilineOption);
    for (const QRegularExpressionMatch& match : table.globalMatch(text)) {
        const QString name = match.captured(1).trimmed();
        // What follows the second tab of a row tells of a problem. The first one found ends the
        // search, so copies are mentioned only when no table has errors.
        for (const QString& cell : engine().sendQuery("table values, /TABLE:" + name).split('\n'))
            if (const QString problem = cell.section('\t', 2); !problem.isEmpty())
                return QUserMsg("The table '%1' has errors. %2")
                    .arg(name)
                    .arg(QStringUtils::getStringFromSafeZAQ(problem));
    }
    if (const QStringList copies = findCopiesOnLines(text); !copies.isEmpty())
        return QUserMsg("The macro has run. Its line has changed for '%1', too.").arg(copies.join("', '"));
    return QUserMsg("The macro has run.");
}

} // namespace

MacroCalculator::MacroCalculator(const WidgetFactory& factory, QWidget* parent, const QString& name)
    : ZAQObjectWidget(parent, name), factory_(factory), caption_(new QLabel), status_(new QLabel),
      choice_(new ComboParamWgt(this, "Macro")), inputs_(new QScrollArea),
      calculate_(new QPushButton(QUserMsg("Calculate"))), viewReport_(new QPushButton(QUserMsg("View Report"))) {
    setHelpId("Macro Calculator");
    caption_->hide();
    status_->setWordWrap(true);
    inputs_->setWidgetResizable(true);
    inputs_->setFrameShape(QFrame::NoFrame);
    auto* open = new QPushButton(QUserMsg("Open..."));
    open->setToolTip(QUserMsg("Add the macros of a file"));

    auto* buttons = new QHBoxLayout;
    buttons->addWidget(calculate_);
    buttons->addWidget(viewReport_);
    buttons->addStretch();
    buttons->addWidget(open);
    auto* column = new QVBoxLayout(this);
    column->addWidget(caption_);
    column->addWidget(choice_);
    column->addWidget(inputs_, 1);
    column->addWidget(status_);
    column->addLayout(buttons);

    connect(choice_, &ParamWgt::valueChanged, this, &MacroCalculator::showCurrent);
    connect(calculate_, &QPushButton::clicked, this, &MacroCalculator::calculate);
    connect(viewReport_, &QPushButton::clicked, this, &MacroCalculator::viewReport);
    connect(open, &QPushButton::clicked, this, &MacroCalculator::openMacro);
    // There is no macro yet, so this disables both buttons and says why.
    showCurrent();
}

void MacroCalculator::setCaptionText(const QString& text) {
    // The tags make the label show rich text, where a "<" in the caption could begin a tag without
    // the escape.
    caption_->setText("<b>" + text.toHtmlEscaped() + "</b>");
    caption_->show();
}

// --- The macros

bool MacroCalculator::loadMacro(const QString& file, const QString& reportFolder) try {
    QFile source(file);
    // A file that cannot be opened reads as empty, with no macros and false as the answer. parse()
    // throws before the loop below, so a faulty file adds nothing.
    const std::vector<Macro> macros = Macro::parse(source.open(QFile::ReadOnly) ? source.readAll() : "");
    for (const Macro& macro : macros)
        add(macro, reportFolder);
    if (!current() && !macros.empty())
        setMacro(macros.front().name);
    else if (current() && !current()->inputs) // the macro on show has been replaced
        showCurrent();
    return !macros.empty();
} catch (const yol::data::invalid& error) {
    yol::reportToUser(QUserMsg("The macro file '%1' cannot be used.\n%2").arg(file).arg(error.getMessage()));
    return false;
}

void MacroCalculator::add(const Macro& macro, const QString& reportFolder) {
    const auto known = std::ranges::find_if(entries_, [&](const Entry& e) { return e.macro.name == macro.name; });
    Entry& entry = known == entries_.end() ? entries_.emplace_back() : *known;
    // A macro of the same name is replaced, and its panel goes with it, as the inputs may differ.
    delete entry.inputs;
    // This leaves the entry without a panel, which loadMacro() takes as the sign to show it anew.
    // An absolute report path is kept; a relative one starts at reportFolder.
    entry = {macro, macro.report.isEmpty() ? "" : QDir(reportFolder).absoluteFilePath(macro.report)};
    // After the loop in loadMacro() this is the last macro of the file, which openMacro() chooses.
    addedLast_ = macro.name;
    QStringList names;
    for (const Entry& each : entries_)
        names << each.macro.name;
    choice_->setValueList(names);
}

void MacroCalculator::openMacro() {
    const QString file = ConfigStoreBase::baseInstance()->getBaseFileDialog()->getFileName("Load Macro");
    if (file.isEmpty())
        return;
    if (loadMacro(file))
        setMacro(addedLast_);
    else
        status_->setText(QUserMsg("No macro was found in %1.").arg(QFileInfo(file).fileName()));
}

void MacroCalculator::setMacro(const QString& name) {
    if (std::ranges::any_of(entries_, [&](const Entry& entry) { return entry.macro.name == name; }))
        choice_->setValue(name);
}

MacroCalculator::Entry* MacroCalculator::current() {
    const auto entry =
        std::ranges::find_if(entries_, [&](const Entry& e) { return e.macro.name == choice_->getValue(); });
    return entry == entries_.end() ? nullptr : &*entry;
}

// --- The page

void MacroCalculator::showCurrent() {
    Entry* entry = current();
    calculate_->setEnabled(entry);
    status_->setText(entry ? QString() : QUserMsg("There are no macros."));
    dropOldReport();
    if (!entry)
        return;
    // takeWidget() gives up the panel without deleting it, whereas setWidget() would delete the
    // one still in place.
    if (QWidget* former = inputs_->takeWidget()) { // it keeps what was typed into it
        former->setParent(this);
        former->hide();
    }
    // A panel is made at its first showing; refresh() below brings a kept one up to date.
    if (!entry->inputs)
        entry->inputs = makeInputs(entry->macro);
    inputs_->setWidget(entry->inputs);
    entry->inputs->refresh();
}

ParamPanel* MacroCalculator::makeInputs(const Macro& macro) {
    auto* panel = new ParamPanel(this);
    panel->layout()->setContentsMargins({});
    for (const auto& [name, type, settings] : macro.inputs) {
        ParamWgt* widget = factory_.doCreateWidget(panel, name, type, settings);
        if (!widget) {
            yol::reportToUser(QUserMsg("The input '%1' has the unknown type '%2'.").arg(name).arg(type),
                              yol::errorType::warning);
            // The macro keeps its unknown type, so calculate() still demands a value here, unlike
            // for a text input.
            widget = factory_.doCreateWidget(panel, name, "text", settings);
        }
        if (settings.contains("default"))
            widget->setValue(settings.at("default"));
        panel->addParamWgt(widget);
    }
    return panel;
}

void MacroCalculator::doUpdateZAQ() {
    if (const Entry* entry = current())
        entry->inputs->refresh();
    dropOldReport();
}

// A file from before, perhaps of another machine, would be taken for one of these results.
void MacroCalculator::dropOldReport() {
    Entry* entry = current();
    if (entry && entry->sources.haveChanged()) {
        entry->sources.forget();
        status_->setText(QUserMsg("The timestep, a case or an object has changed since the macro has run."));
    }
    // A macro without a report has an empty path, which does not exist, so its button stays off.
    viewReport_->setEnabled(entry && entry->sources.hasResult() && QFileInfo::exists(entry->reportFile));
}

void MacroCalculator::calculate() {
    // showCurrent() enables the button only with a macro chosen, so current() is not null here.
    Entry& entry = *current();
    ParamMap values = {{"Report", entry.reportFile}};
    for (const Macro::Input& input : entry.macro.inputs) {
        const ParamWgt* widget = entry.inputs->findParamWgt(input.name, {});
        // Only text inputs may stay empty. The first problem ends the method before anything is
        // run.
        const bool isMissing = widget->getValue().isEmpty() && input.type != "text";
        const QString problem =
            isMissing ? QUserMsg("'%1' needs a value.").arg(input.name).str() : widget->getProblem();
        if (!problem.isEmpty())
            return MessageHandler::displayMessage(problem, QMessageBox::Warning);
        values[input.name] = widget->getValue();
    }
    const QString text = entry.macro.fill(values);
    entry.sources.forget(); // what changes meanwhile is the macro's own doing
    const bool isDone = engine().runZAQ(text);
    // A run that failed takes no sources, so what was forgotten above stays forgotten.
    if (isDone)
        entry.sources.take();
    // Comes before the status text, which it could otherwise overwrite with its own.
    dropOldReport();
    status_->setText(isDone ? describeFinishedRun(text) : QUserMsg("The macro has not run to its end.").str());
}

void MacroCalculator::viewReport() {
    BrowserDialog viewer(this);
    viewer.setWindowTitle(current()->macro.name);
    viewer.showFile(current()->reportFile);
    yol::gui::runModal(viewer);
}
