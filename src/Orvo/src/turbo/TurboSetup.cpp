/*
 * Builds a page of buttons that act on all turbo components or domains together, and a choice
 * between one view and three. The buttons call free functions that talk to the engine, and the
 * page keeps no copy of the engine's state: each update reads it afresh to decide what is enabled.
 * The dialog for the axis reads one domain and writes to all of them.
 */
#include "Orvo/src/turbo/TurboSetup.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/turbo/TurboComponent.h"
#include "Orvo/src/turbo/TurboViews.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

#include <QGroupBox>
#include <QRadioButton>
#include <QStatusBar>

namespace {

// Shows the axis of one domain, and gives it to all.
class RotationAxisEditor : public ZAQObjectEditor {
  public:
    RotationAxisEditor() : ZAQObjectEditor(nullptr, {}, {.type = "DOMAIN", .applyRow = false}) {
        addInstanceAxis(FormBuilder(*this, "Domain Editor").tab("Global Axis Definition"), true);
        for (Float3ParamWgt* point : findChildren<Float3ParamWgt*>())
            point->setPickable(false); // the view takes no clicks behind the dialog
    }

  protected:
    void applyState(ParamCollection& state, QStringList&) override {
        ParamCollection domains;
        // The form's values lie under the empty key. They are copied to the path of each domain,
        // so with domains A and B both receive the axis that was read from A.
        for (const QString& domain : engine().getObjectPathsByType("DOMAIN"))
            domains[domain] = state[QString()];
        // The setup command has to stand ahead of the parameters. When there is no text to send,
        // it is held back as well.
        if (const QString text = EngineInterface::makeZAQ(domains, {}, "> turbo update_theta"); !text.isEmpty())
            sendZAQ("> turbo setup_cyl\n" + text);
    }
};

QString axisTitle() {
    const bool isTurbo = QStringUtils::isTrue(engine().getObjectParamValueByPath(paths::dataReader, "File Is Turbo"));
    return QUserMsg(isTurbo ? "Modify Global Rotation Axis" : "Define Global Rotation Axis");
}

void modifyGlobalRotationAxis() {
    const QStringVector domains = engine().getObjectPathsByType("DOMAIN");
    // Without this check, front() below would be called on an empty list.
    if (domains.empty())
        return;
    auto* editor = new RotationAxisEditor;
    editor->updateZAQFromPath(domains.front());
    DialogWindow dialog(&mainWindow(), axisTitle());
    dialog.setWidget(editor);
    dialog.setCharWidth(64);
    dialog.setCharHeight(20);
    yol::gui::runModal(dialog);
}

void calcVelComponents() {
    // The message goes after 2000 ms, however long the engine takes.
    mainWindow().statusBar()->showMessage(QUserMsg("Calculating velocity components"), 2000);
    engine().sendZAQ("> turbo more_vars\n");
}

} // namespace

TurboSetup::TurboSetup(QWidget* parent)
    : ZAQObjectWidget(parent, "Turbo Setup"), views_(new QGroupBox),
      singleView_(new QRadioButton(QUserMsg("Single View"))), threeViews_(new QRadioButton(QUserMsg("Three Views"))) {
    setHelpId("Turbo Setup");
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(6, 6, 6, 6);
    column->setSpacing(10);
    column->addWidget(new QLabel("<b>" + QUserMsg("Initialization").str() + "</b>"));
    // Takes a plain function pointer, so what a button runs cannot capture the page.
    const auto addButton = [this, column](const char* text, void (*run)()) {
        auto* button = new QPushButton(QUserMsg(text));
        connect(button, &QPushButton::clicked, this, run);
        column->addWidget(button);
        return button;
    };
    axis_ = addButton("Modify Global Rotation Axis", modifyGlobalRotationAxis);
    initialise_ = addButton("Initialize All Components", initTurboAll);
    uninitialise_ = addButton("Uninitialize All Components", uninitTurboAll);
    velocities_ = addButton("Calculate Velocity Components", calcVelComponents);
    initialise_->setDefault(true);

    auto* row = new QHBoxLayout(views_);
    // Listens to clicked, which setChecked does not emit, so doUpdateZAQ can set the buttons
    // without asking for a change of views.
    for (QRadioButton* button : {singleView_, threeViews_}) {
        row->addWidget(button);
        connect(button, &QRadioButton::clicked, this, [this] { Q_EMIT threeViewsSelected(threeViews_->isChecked()); });
    }
    column->addWidget(views_);
    column->addStretch(1);
}

void TurboSetup::doUpdateZAQ() {
    const TurboComponents components = readTurboComponents();
    const int initialised = countInitialised(components);
    const bool isTurbo = engine().isTurboInitialized(), hasDomains = engine().countObjectsByType("DOMAIN") > 0;
    axis_->setText(axisTitle());
    axis_->setEnabled(hasDomains);
    // The test for 0 matters when there are domains but no components yet: 0 < 0 is false, and the
    // button would otherwise be off.
    initialise_->setEnabled(hasDomains && (initialised == 0 || initialised < std::ssize(components)));
    uninitialise_->setEnabled(initialised > 0);
    velocities_->setEnabled(isTurbo || engine().isTurboInitialized(true));
    views_->setEnabled(isTurbo);
    (showsSingleView() ? singleView_ : threeViews_)->setChecked(true);
}
