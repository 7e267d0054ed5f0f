/*
 * Lists the report templates and lets the user add, edit, delete or load one. The list is rebuilt
 * from the engine's records by refreshTemplates, into both templates_ and the visible list, and
 * templatePicked then sets which actions are possible. Changes are sent to the engine as "report"
 * actions, after which the list is read again. Loading is not done here: the dialog closes as
 * accepted, and the name and mode go back to the caller.
 */
#include "Orvo/src/reports/ReportTemplatesDialog.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/reports/ReportPropertiesEditor.h"
#include "Orvo/src/reports/TextTools.h"
#include "Orvo/src/widgets/BlockView.h"
#include "yol/GuiApplication/HelpLink.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

#include <QToolBar>

namespace {

// The engine registers these files at its start.
void keepUserTemplatePath(const QString& path, bool isKept) {
    // The preference holds the paths as one text list. It is saved at once and not left for a
    // later save of the preferences.
    static const QString key = "User Report Templates";
    QString files = preferences().getPrefValue(key);
    isKept ? QStringUtils::addToList(files, path) : QStringUtils::removeFromList(files, path);
    preferences().setPrefValue(key, files);
    preferences().saveData();
}

QString reportAction(const QString& name, const QString& value) {
    return yol::QStringActionBuilder("report").addParam(name, value).getZAQ();
}

class ReportTemplatesDialog : public QDialog, public HelpLink {
  public:
    explicit ReportTemplatesDialog(QWidget* parent) : QDialog(parent), HelpLink("Report Template Dialog") {
        setWindowTitle(QUserMsg("Report Templates"));
        setSizeGripEnabled(true);
        resize(100 * fontMetrics().averageCharWidth(), 24 * fontMetrics().height());
        // The texts of the actions also serve as their object names, by which templatePicked finds
        // them; a changed text must be changed there too.
        tools_ = makeToolBar(this, "",
                             {{"Add template...", "document-open", [this] { newReport(); }},
                              {"Edit properties...", "edit", [this] { editProperties(); }},
                              {"Delete", "trash", [this] { deleteCurrentItem(); }}});
        tools_->setOrientation(Qt::Vertical);
        list_->setContextMenuPolicy(Qt::ActionsContextMenu);
        // The context menu of the list shares the actions of the tool bar, so enabling or
        // disabling one affects both.
        list_->addActions(tools_->actions());
        append_->setChecked(true);

        auto* close = new QPushButton(QUserMsg("Close"));
        auto* buttons = new QHBoxLayout;
        for (QWidget* button : std::initializer_list<QWidget*>{load_, replace_, append_})
            buttons->addWidget(button);
        buttons->addStretch();
        buttons->addWidget(close);
        auto* grid = new QGridLayout(this);
        grid->addWidget(list_, 0, 0);
        grid->addWidget(tools_, 0, 1);
        grid->addLayout(buttons, 1, 0, 1, 2);

        // Picking an item merely updates the buttons, whereas selecting it loads the template at
        // once, like the button "Load".
        connect(list_, &BlockView::itemPicked, this, [this] { templatePicked(); });
        connect(list_, &BlockView::itemSelected, this, [this] { load(); });
        connect(load_, &QPushButton::clicked, this, [this] { load(); });
        connect(close, &QPushButton::clicked, this, &QDialog::reject);
        // Must follow the creation of the tool bar, whose actions it enables or disables.
        refreshTemplates();
    }

    // Needs a picked template, as picked() is used without a check. It is meant to be called after
    // the dialog was accepted.
    TemplateChoice getResult() const { return {picked()->name, append_->isChecked() ? "APPEND" : "OVERWRITE"}; }

  private:
    void refreshTemplates() {
        // Indexed by the category, so the order must agree with the values of that enumeration.
        static const char* const icons[] = {"report_user", "report_generic", "report_turbo"};
        list_->clear();
        templates_.clear();
        // Records that cannot be read are skipped, and beta templates too unless the preference
        // allows them. If two records have the same name, the first one stays.
        for (const QString& record : getReportTemplates())
            if (const auto info = TemplateInfoClass::fromRecord(record);
                info && (!info->isBeta || preferences().getBoolValue("Enable Beta Features")))
                templates_.emplace(info->name, *info);
        // One pass for each category puts the user's templates first, then the others, then the
        // turbo ones. Within a category the order is that of templates_.
        for (const auto category : {TemplateInfoClass::user, TemplateInfoClass::other, TemplateInfoClass::turbo})
            for (const auto& [name, info] : templates_)
                if (info.getCategory() == category) {
                    const QString mark = info.isBeta ? QUserMsg("(Beta)").str() + " " : QString();
                    list_->addItem(name, mark + QStringUtils::getStringFromSafeZAQ(info.description),
                                   yol::getIcon(icons[category]));
                }
        // The list has been refilled, so the buttons must be brought in line with what is picked
        // now, if anything.
        templatePicked();
    }

    // None when nothing is picked. The lookup relies on the list and templates_ having been filled
    // together, since at() throws for an unknown name.
    std::optional<TemplateInfoClass> picked() const {
        const QString name = list_->getSelectedItemName();
        return name.isEmpty() ? std::nullopt : std::optional(templates_.at(name));
    }

    void templatePicked() {
        const auto info = picked();
        const bool mayReplace = info && info->isStateTemplate();
        load_->setEnabled(info.has_value());
        replace_->setEnabled(mayReplace);
        append_->setEnabled(mayReplace);
        // A template that is no state can just be added. The mode is set back because "Replace"
        // may still be checked from the template picked before.
        if (info && !mayReplace)
            append_->setChecked(true);
        tools_->findChild<QAction*>("Edit properties...")->setEnabled(info.has_value());
        tools_->findChild<QAction*>("Delete")->setEnabled(info && info->isUserTemplate);
    }

    void load() {
        // The order is that of the buttons given to ask(), "Yes" first. With a case loaded the
        // question is skipped.
        enum Answer { yes, no };
        if (!loadedCaseNames().empty() ||
            MessageHandler::ask(QUserMsg("Warning"),
                                QUserMsg("No case is loaded.  File may be loaded from Report Template.\nContinue?"),
                                {QUserMsg("Yes"), QUserMsg("No")}) == yes)
            accept();
    }

    // A failed step skips those after it, but the list is refreshed in any case once the
    // properties were accepted.
    void newReport() {
        const auto info = runReportPropertiesEditor(this, {}, templates_);
        if (!info)
            return;
        const QString saveState = yol::QStringActionBuilder("savestate")
                                      .addParam("filename", info->path)
                                      .addParam("mode", "overwrite")
                                      .getZAQ();
        // For a template made from the current state, the properties are set in the same command
        // text and ahead of the save, so that the file contains them. A template from a file needs
        // no saving.
        const bool isSaved =
            !info->isFromState ||
            engine().runZAQ(EngineInterface::makeZAQ({{paths::reportProperties, info->getProperties()}}) + saveState);
        // A new template is identified by its path, while editProperties uses the name. The path
        // is remembered only when the engine has accepted the template.
        if (isSaved &&
            engine().runZAQ(reportAction("updatetemplate", info->path + "|" + info->getUpdateRecord()), false))
            keepUserTemplatePath(info->path, true);
        refreshTemplates();
    }

    // Needs a picked template; the action is disabled without one. The old name identifies the
    // template to the engine, because the record may bring a new one.
    void editProperties() {
        const auto before = picked();
        if (const auto info = runReportPropertiesEditor(this, before, templates_)) {
            engine().runZAQ(reportAction("updatetemplate", before->name + "|" + info->getUpdateRecord()), false);
            refreshTemplates();
        }
    }

    // Its file stays.
    void deleteCurrentItem() {
        // Copied before the list changes. The path is dropped from the preference only after the
        // engine has deleted the template, so a failure leaves it registered.
        const auto info = picked();
        if (engine().runZAQ(reportAction("deletetemplate", info->name), false))
            keepUserTemplatePath(info->path, false);
        refreshTemplates();
    }

    // The templates on display by name. The properties editor holds a reference to this while it
    // is open.
    Templates templates_;
    BlockView* list_ = new BlockView;
    QToolBar* tools_;
    QPushButton* load_ = new QPushButton(QUserMsg("Load"));
    QRadioButton* replace_ = new QRadioButton(QUserMsg("Replace current state"));
    QRadioButton* append_ = new QRadioButton(QUserMsg("Add to current state"));
};

} // namespace

std::optional<TemplateChoice> runReportTemplatesDialog(QWidget* parent) {
    ReportTemplatesDialog dialog(parent);
    return yol::gui::runModal(dialog) == QDialog::Accepted ? std::optional(dialog.getResult()) : std::nullopt;
}
