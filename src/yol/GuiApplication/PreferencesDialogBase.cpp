/*
 * Builds the options dialog and saves what has changed in it. The functions that add a row put a
 * widget on the page named last and give bind two functions, one to show a value and one to read
 * it. bind loads the preference and remembers what the widget then tells. apply compares the
 * widgets with what was remembered, adds the values of the colour schemes and those that a state
 * has overruled, stores them all and sends them to the engine as one action.
 */
#include "yol/GuiApplication/PreferencesDialogBase.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NumberBox.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QFontComboBox>
#include <QFormLayout>
#include <QStackedWidget>
#include <QStyleFactory>

namespace {

const QStringMap blackScheme = {{"Viewer Background Type", "Colour"},    {"Viewer Background Colour Type", "Solid"},
                                {"Viewer Background Colour", "0, 0, 0"}, {"Global Text Colour", "1, 1, 1"},
                                {"Global Edge Colour", "1, 1, 1"},       {"VORYN Logo Type", "White"}};

QStringMap factoryScheme() {
    QStringMap scheme = blackScheme;
    // The black scheme has no second colour. This inserts the key with an empty value, which the
    // loop fills like the others.
    scheme["Viewer Background Colour 2"];
    for (auto& [key, value] : scheme)
        value = preferences().getPrefValue(key, true);
    return scheme;
}

} // namespace

PreferencesDialogBase::PreferencesDialogBase(QWidget* parent)
    : DialogWindow(parent, QUserMsg("Options")), tree_(new QTreeWidget), stack_(new QStackedWidget) {
    tree_->setHeaderHidden(true);
    tree_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(tree_, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem* item) {
        stack_->setCurrentIndex(item->data(0, Qt::UserRole).toInt());
        // The cast holds because addPage gives each page of the stack a QFormLayout. Pages entered
        // here are the ones whose overruled preferences apply takes back.
        seenPages_.insert(static_cast<QFormLayout*>(stack_->currentWidget()->layout()));
    });
    auto* body = new QWidget;
    auto* row = new QHBoxLayout(body);
    row->setContentsMargins({});
    row->addWidget(tree_);
    row->addWidget(stack_, 1);
    setWidget(body);
    setCharWidth(84);
    setCharHeight(28);
    setHelpButtonVisible(true);
    connect(getButtons()->addButton(QDialogButtonBox::Apply), &QPushButton::clicked, this,
            &PreferencesDialogBase::apply);
    addAppearancePage();
    addUnitsPage();
    // Comes after the pages exist, and makes this one count as seen from the start.
    setCurrentPanel("Appearance");
}

// Its fonts may change while it is open.
bool PreferencesDialogBase::event(QEvent* event) {
    const bool isHandled = DialogWindow::event(event);
    // QTreeWidget hides sizeHintForColumn, which is public in this base class.
    const QAbstractItemView& titles = *tree_;
    if (event->type() == QEvent::Show || event->type() == QEvent::FontChange)
        tree_->setFixedWidth(titles.sizeHintForColumn(0) + 2 * fontMetrics().averageCharWidth());
    return isHandled;
}

void PreferencesDialogBase::addAppearancePage() {
    addPage("Appearance");
    addChoice("Style", "GUI Style", QStyleFactory::keys());
    auto* family = new QFontComboBox;
    page_->addRow(QUserMsg("Font"), family);
    bind(
        "FontFamily",
        [family](const QString& name) { family->setCurrentFont(name.isEmpty() ? QApplication::font() : QFont(name)); },
        [family] { return family->currentFont().family(); });
    addNumber("FontSize", "Font Size", 5, 48);
    auto* bold = new QCheckBox(QUserMsg("Bold"));
    page_->addRow("", bold);
    // Saved as "50" or "75", but a stored weight such as "63" shows as bold too. bind then
    // remembers "75", so that alone is no change.
    bind(
        "FontWeight", [bold](const QString& weight) { bold->setChecked(weight.toInt() > 50); },
        [bold] { return bold->isChecked() ? "75" : "50"; });
    auto* italic = addSwitch("FontItalic", "Italic");
    // addSwitch laid the switch across both columns; it moves to the column of the fields. takeRow
    // leaves the widget alive, so its binding still holds.
    delete page_->takeRow(italic).fieldItem; // its place in the layout, not the switch
    page_->addRow("", italic);

    auto* schemes = new QHBoxLayout;
    for (const bool isBlack : {false, true}) {
        auto* button = new QPushButton(QUserMsg(isBlack ? "Black Background" : "Gradient Background"));
        // Takes effect at once, and with it any other change that is pending in the dialog.
        connect(button, &QPushButton::clicked, this, [this, isBlack] {
            showValues(isBlack ? blackScheme : factoryScheme());
            apply();
        });
        schemes->addWidget(button);
    }
    page_->addRow(QUserMsg("Viewer Colors"), schemes);
}

void PreferencesDialogBase::addUnitsPage() {
    const auto& units = *yol::GuiUnitSystemHandler::instance();
    QFormLayout& page = addPage("Units");
    auto* system = static_cast<QComboBox*>(addChoice("Preferred Units System", "System", units.getUnitSystemNames()));
    // The choices of the user's own system are kept as "quantity,unit,quantity,unit ...".
    std::map<QString, QComboBox*> choices;
    for (const QString quantity :
         {"Length", "Area", "Volume", "Mass", "Time", "Temperature", "Angle", "Velocity", "Angular Velocity",
          "Pressure", "Density", "Mass Flow", "Force", "Torque", "Power"}) {
        const QStringList offered = QStringUtils::qStringToQStringList(units.getMasterUnitsFor(quantity));
        if (offered.isEmpty())
            continue;
        page.addRow(QUserMsg(quantity), choices[quantity] = new QComboBox);
        choices[quantity]->addItems(offered);
    }
    // Copies the map, because the function outlives the local one; the boxes it points to belong
    // to the dialog.
    const auto showSystem = [&units, system, choices] {
        const QString name = system->currentData().toString();
        for (const auto& [quantity, choice] : choices) {
            choice->setCurrentText(units.getUnitsFor(name, quantity));
            // The units of the other systems are fixed and only shown.
            choice->setEnabled(name == "Custom");
        }
    };
    connect(system, &QComboBox::currentIndexChanged, this, showSystem);
    const auto readCustom = [system, choices] {
        // The boxes now show the units of another system. Returning the stored text keeps these
        // from replacing the user's own choice.
        if (system->currentData() != "Custom")
            return preferences().getPrefValue("Custom Units Setting");
        QStringList setting;
        // The map is sorted by quantity, so equal choices give equal text and do not look like a
        // change.
        for (const auto& [quantity, choice] : choices)
            setting << quantity << choice->currentText();
        return setting.join(',');
    };
    // The units depend on the chosen system, not on the value passed. The box for the system must
    // therefore be filled before this.
    bind(
        "Custom Units Setting", [showSystem](const QString&) { showSystem(); }, readCustom);
}

QFormLayout& PreferencesDialogBase::addPage(const QString& title) {
    // A known title only becomes the current page again.
    if (!pages_.contains(title)) {
        // "Lumora/Files" splits into "Lumora" and "Files", and the page above is made first if
        // need be. For "Units" the part above is empty, and the item goes to the top level.
        const QString above = title.section('/', 0, -2), name = QUserMsg(title.section('/', -1));
        if (!above.isEmpty())
            addPage(above);
        auto* item = new QTreeWidgetItem(above.isEmpty() ? tree_->invisibleRootItem() : pages_[above].first, {name});
        item->setExpanded(true);
        auto* box = new QGroupBox(name);
        item->setData(0, Qt::UserRole, stack_->addWidget(box));
        pages_[title] = {item, new QFormLayout(box)};
    }
    // Set last, since the call for the page above has pointed it there.
    return *(page_ = pages_[title].second);
}

QWidget* PreferencesDialogBase::addSwitch(const QString& key, const QString& label) {
    auto* box = new QCheckBox(QUserMsg(label));
    page_->addRow(box);
    bind(
        key, [box](const QString& value) { box->setChecked(QStringUtils::isTrue(value)); },
        [box] { return QStringUtils::stringFromBool(box->isChecked()); });
    return box;
}

QWidget* PreferencesDialogBase::addChoice(const QString& key, const QString& label, const QStringList& values) {
    auto* choice = new QComboBox;
    // The user sees the translated text, while the untranslated value is kept as data and saved,
    // whatever the language.
    for (const QString& value : values)
        choice->addItem(QUserMsg(value), value);
    page_->addRow(QUserMsg(label), choice);
    // A value that is not among the choices shows the first one. It is not saved for that reason
    // alone, because bind remembers what the widget reads.
    bind(
        key, [choice](const QString& value) { choice->setCurrentIndex(std::max(0, choice->findData(value))); },
        [choice] { return choice->currentData().toString(); });
    return choice;
}

QWidget* PreferencesDialogBase::addNumber(const QString& key, const QString& label, double min, double max,
                                          int decimals) {
    auto* number = new DecimalBox;
    number->setLocale(QLocale::c());
    number->setDecimals(decimals);
    number->setRange(min, max);
    page_->addRow(QUserMsg(label), number);
    // The box limits what it is given: with a range of 5 to 48, a stored "60" shows as 48.
    bind(
        key, [number](const QString& value) { number->setValue(value.toDouble()); },
        [number] { return QString::number(number->value()); });
    return number;
}

void PreferencesDialogBase::bind(const QString& key, std::function<void(const QString&)> show,
                                 std::function<QString()> read) {
    show(preferences().getPrefValue(key));
    // Remembers the widget's own reading, not the stored text, so another spelling of the same
    // value is no change. The current page is noted as well, so a page must have been added
    // before. A second binding of a key replaces the first.
    bindings_[key] = {show, read, read(), page_};
}

void PreferencesDialogBase::setCurrentPanel(const QString& title) {
    // Takes the full title or its last part. If several pages match, the last in the order of
    // titles wins; if none does, the page stays.
    for (const auto& [path, page] : pages_)
        if (path == title || path.section('/', -1) == title)
            tree_->setCurrentItem(page.first);
}

void PreferencesDialogBase::showValues(const QStringMap& values) {
    for (const auto& [key, value] : values) {
        if (bindings_.contains(key))
            bindings_[key].show(value);
        // Also noted for keys without a widget, which apply would not learn of otherwise.
        chosen_[key] = value;
    }
}

// Those that a state has set otherwise since.
QStringMap PreferencesDialogBase::findOverruled() const {
    QStringMap found;
    // No answer from the engine counts as an empty list. A page that was not looked at leaves the
    // state's value in force.
    for (const QString& key : engine().tryQuery("overruled preferences").value_or("").split(',', Qt::SkipEmptyParts))
        if (const auto binding = bindings_.find(key);
            binding != bindings_.end() && seenPages_.contains(binding->second.page))
            found[key] = binding->second.read();
    return found;
}

bool PreferencesDialogBase::apply() {
    // The checks come before anything is emptied or remembered, so after a complaint the pending
    // changes are still there for the next attempt.
    for (const auto& findProblem : checks_)
        if (const QString problem = findProblem(); !problem.isEmpty()) {
            MessageHandler::displayMessage(problem, QMessageBox::Warning);
            return false;
        }
    // Three sources, of which the later overwrites the earlier: overruled preferences, the values
    // of a scheme, and widgets that changed. So an edit made after a scheme was refused by a check
    // wins over the scheme.
    QStringMap changed = findOverruled();
    for (const auto& [key, value] : std::exchange(chosen_, {}))
        changed[key] = value;
    for (auto& [key, binding] : bindings_)
        if (const QString value = binding.read(); std::exchange(binding.shown, value) != value)
            changed[key] = value;
    // Nothing is saved or signalled, but it is a success, so that OK closes the dialog.
    if (changed.empty())
        return true;
    yol::QStringActionBuilder action("preferences");
    for (const auto& [key, value] : changed) {
        preferences().setPrefValue(key, value);
        action.addParam(key, value);
    }
    preferences().saveData();
    engine().runZAQ(action.getZAQ(), false);
    // Comes last, so that receivers find the new values already in the preferences.
    Q_EMIT optionsChanged();
    return true;
}

void PreferencesDialogBase::accept() {
    // The dialog stays open while a check complains.
    if (apply())
        DialogWindow::accept();
}
