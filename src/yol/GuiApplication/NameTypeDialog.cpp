/*
 * Asks for a name and a type in a modal dialog. getNameType puts a NameForm into a DialogWindow,
 * runs it and reads the form while the dialog still exists. The form proposes a name after the
 * type until the user edits it. Its isReadyToApply shows what findFault has to say and is true
 * when there is no complaint.
 */
#include "yol/GuiApplication/NameTypeDialog.h"

#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/NameValidatorIF.h"

#include <QApplication>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

namespace NameTypeDialog {

namespace {

class NameForm : public QWidget, public WindowContent {
  public:
    explicit NameForm(const Options& options) : validator_(options.validator) {
        auto* form = new QFormLayout(this);
        form->setContentsMargins({});
        types_->addItems(options.types);
        types_->setCurrentIndex(options.index);
        form->addRow(QUserMsg("&Name"), name_);
        form->addRow(QUserMsg("&Type"), types_);
        // With one type or none there is nothing to choose, but chosen still reads the type from
        // the hidden box.
        form->setRowVisible(types_, options.types.size() > 1);
        if (options.extra)
            form->addRow(options.extra);
        form->addRow(complaint_);
        complaint_->setTextFormat(Qt::PlainText);
        complaint_->setWordWrap(true);
        complaint_->setStyleSheet("color: " + ConfigStoreBase::getErrorColour().name());
        complaint_->hide();

        options.name.isEmpty() ? proposeName() : name_->setText(options.name);
        name_->selectAll();
        name_->setFocus();
        // Connected after the box is filled, so that filling it proposes nothing.
        connect(types_, &QComboBox::currentIndexChanged, this, [this] {
            // setText clears the modified mark, so a name from the options or an earlier proposal
            // gives way to a new one. Typing sets the mark, and the name then stays.
            if (!name_->isModified())
                proposeName();
        });
    }

    // "  Plane   2 " becomes "Plane 2"; the checks see the name in this form too.
    NameAndType chosen() const { return {name_->text().simplified(), types_->currentText()}; }

    bool isReadyToApply() override {
        complaint_->setText(findFault());
        complaint_->setVisible(!complaint_->text().isEmpty());
        return complaint_->text().isEmpty();
    }

  private:
    void proposeName() {
        const QString type = types_->currentText();
        // Without an engine or a type the field keeps what it has.
        if (EngineInterface::instance() && !type.isEmpty())
            name_->setText(engine().getUniqueObjectName(
                type.toUpper(), type == type.toUpper() ? QStringUtils::toTitleCase(type) : type));
    }

    QString findFault() const {
        const auto [name, type] = chosen();
        if (name.isEmpty())
            return QUserMsg("Enter a name.");
        for (const char c : name.toStdString())
            if (!yol::NameParseUtilities::isCleanNameChar(c))
                return QUserMsg("A name cannot contain '%1'.").arg(c);
        const yol::ZAQPath path(QStringUtils::typeNameToPath(type.toUpper(), name).toStdString());
        // Both questions must be answered with yes. Without a validator, a name in use is not
        // noticed here.
        if (validator_ && !(validator_->isValid(path) && validator_->isValidName(path)))
            return QUserMsg("The name '%1' is in use or not allowed. Choose another one.").arg(name);
        return {};
    }

    const yol::NameValidatorIF* validator_;
    QLineEdit* name_ = new QLineEdit;
    QComboBox* types_ = new QComboBox;
    QLabel* complaint_ = new QLabel;
};

} // namespace

std::optional<NameAndType> getNameType(QWidget* parent, const Options& options) {
    DialogWindow dialog(parent ? parent : QApplication::activeWindow(), options.title);
    auto* form = new NameForm(options);
    dialog.setWidget(form);
    dialog.setCharWidth(44);
    const bool isAccepted = yol::gui::runModal(dialog) == QDialog::Accepted;
    // The form took it as a child when adding its row, and would delete it along with the dialog.
    // It is taken out after Cancel as well, and has no parent from then on.
    if (options.extra)
        options.extra->setParent(nullptr);
    return isAccepted ? std::optional(form->chosen()) : std::nullopt;
}

} // namespace NameTypeDialog
