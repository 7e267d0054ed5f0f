/*
 * Edits one named expression held in ExpressionLibrary, with its definition, plot and evaluation
 * on separate tabs. Opening a name loads its text, and doUpdateZAQ() then keeps the pages in step
 * with the library. The document's modified flag decides whose text is shown: while it is set,
 * refreshes leave the typed text alone, and once it is clear the library's definition takes over.
 * Applying writes the text to the library and clears the flag. An empty name_ means that nothing
 * is open, and the details and tabs are hidden.
 */
#include "Orvo/src/expressions/ExpressionEditor.h"

#include "Orvo/src/expressions/ExpressionLibrary.h"
#include "Orvo/src/expressions/ExpressionPreview.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiExpressions/MultiLineExpressionEditor.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/TextWidgets.h"

ExpressionEditor::ExpressionEditor(QWidget* parent)
    : ZAQObjectWidget(parent, "Expression Editor"), details_(new QLabel), tabs_(new QTabWidget) {
    setHelpId("Expression Editor");
    details_->setTextFormat(Qt::RichText);
    details_->setWordWrap(true);
    tabs_->addTab(createDefinitionPage(), QUserMsg("Definition"));
    tabs_->addTab(new ExpressionPreviewStack, QUserMsg("Plot"));
    tabs_->addTab(new ExpressionEvalTab, QUserMsg("Evaluate"));
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(details_);
    column->addWidget(tabs_, 1);
    // Connected after the tabs are added, since adding the first one already emits currentChanged.
    connect(tabs_, &QTabWidget::currentChanged, this, &ZAQObjectWidget::updateZAQ);
    clearEditor();
}

QWidget* ExpressionEditor::createDefinitionPage() {
    auto* page = new QWidget;
    definition_ = new MultiLineExpressionEditor;
    definition_->setAccessibleName(QUserMsg("Definition"));
    definition_->setPlaceholderText(QUserMsg("Right-click for functions, variables and locations"));
    value_ = new InternalParamWgt(page, "Value");
    apply_ = new QPushButton(QUserMsg("Apply"));
    auto* reset = new QPushButton(QUserMsg("Reset"));
    connect(apply_, &QPushButton::clicked, this, &ExpressionEditor::apply);
    connect(reset, &QPushButton::clicked, this, [this] {
        showDefinition(savedDefinition_);
        // Must follow showDefinition(), which clears the flag. If an apply has changed the library
        // since opening, the restored text counts as unapplied, or the next refresh would
        // overwrite it.
        definition_->document()->setModified(savedDefinition_ != ExpressionLibrary::definition(name_));
    });

    auto* buttons = new QHBoxLayout;
    buttons->addWidget(apply_);
    buttons->addStretch();
    buttons->addWidget(reset);
    auto* column = new QVBoxLayout(page);
    column->addWidget(definition_, 1);
    column->addWidget(value_);
    column->addLayout(buttons);
    return page;
}

void ExpressionEditor::editExistingExpression(const QString& name) {
    // Choosing the expression that is already being typed must neither ask about the edits nor
    // reload the text.
    const bool isBeingTyped = name == name_ && definition_->document()->isModified();
    if (!isBeingTyped && settleEdits())
        open(name, false);
}

void ExpressionEditor::editNewExpression(const QString& name) {
    if (settleEdits())
        open(name, true);
}

// Drops unapplied text without asking.
void ExpressionEditor::clearEditor() {
    open({}, false);
}

void ExpressionEditor::open(const QString& name, bool isNew) {
    name_ = name;
    isNew_ = isNew;
    savedDefinition_ = name.isEmpty() ? "" : ExpressionLibrary::definition(name);
    showDefinition(savedDefinition_);
    details_->setHidden(name.isEmpty());
    tabs_->setHidden(name.isEmpty());
    if (name.isEmpty())
        return;
    if (isNew)
        tabs_->setCurrentIndex(0);
    if (tabs_->currentIndex() == 0)
        definition_->takeFocus();
    updateZAQ();
}

// Compares with whitespace collapsed: "a +\n b" matches a held "a + b", so neither text nor cursor
// moves. The flag is cleared either way.
void ExpressionEditor::showDefinition(const QString& text) {
    if (definition_->toPlainText().simplified() != text) { // the user's own line breaks stay
        definition_->setPlainText(text);
        definition_->moveCursor(QTextCursor::End);
    }
    definition_->document()->setModified(false);
}

// On failure the text stays marked as modified, so nothing typed is lost.
bool ExpressionEditor::apply() {
    if (!ExpressionLibrary::define({{name_, definition_->toPlainText().simplified()}}))
        return false;
    definition_->document()->setModified(false);
    Q_EMIT selectOnNextUpdate(name_);
    return true;
}

// True means the editor may move on. The user's edits go to MessageHandler only if they differ
// from the library by more than whitespace.
bool ExpressionEditor::settleEdits() {
    return name_.isEmpty() || !definition_->document()->isModified() ||
           definition_->toPlainText().simplified() == ExpressionLibrary::definition(name_) ||
           MessageHandler::settleEdits(name_, [this] { return apply(); });
}

void ExpressionEditor::showEvent(QShowEvent* event) {
    ZAQObjectWidget::showEvent(event);
    // Catches up on changes skipped while hidden, once the event loop runs again.
    QTimer::singleShot(0, this, &ZAQObjectWidget::updateZAQ);
}

void ExpressionEditor::doUpdateZAQ() {
    if (name_.isEmpty() || !isVisible())
        return;
    const QString held = ExpressionLibrary::definition(name_);
    // A new expression may stay open without a definition. Once one has been seen, an empty
    // definition means it is gone and the editor closes, unless there is unapplied text.
    isNew_ = isNew_ && held.isEmpty();
    if (!definition_->document()->isModified()) {
        if (held.isEmpty() && !isNew_)
            return clearEditor();
        showDefinition(held);
    }

    const bool isInput = ExpressionLibrary::platformRole(name_) == "input";
    // Set before showValue(), which reads this state.
    definition_->setReadOnly(isInput);
    apply_->setEnabled(!isInput);
    QUserMsg details(isInput ? "Details of <b>%1</b> - <i>Read Only Tovalin Input Parameter</i>"
                             : "Details of <b>%1</b>");
    details_->setText("&nbsp;" + details.arg(name_.toHtmlEscaped()).str());

    if (auto* preview = qobject_cast<PreviewPage*>(tabs_->currentWidget()))
        preview->showExpression(held.isEmpty() ? "" : name_);
    else
        showValue();
}

void ExpressionEditor::showValue() {
    const QString failure = "ERROR: ";
    value_->setValue("");
    // Evaluates by name, so the result belongs to the applied definition, not to text still being
    // typed.
    const QString value = ExpressionLibrary::definition(name_).isEmpty() ? "" : engine().evaluateExpression(name_);
    // "ERROR: bad unit" is shown as "bad unit".
    value_->setValue(value.startsWith(failure) ? value.mid(failure.size()) : value);
    // For an input parameter the evaluated value replaces the definition in the text field.
    if (definition_->isReadOnly() && !value.startsWith(failure))
        showDefinition(value);
}
