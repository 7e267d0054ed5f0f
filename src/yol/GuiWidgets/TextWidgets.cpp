/*
 * Implements the expression line and the form fields for texts, files, colours and values that are
 * only read. doSetValue brings a value of the form into the inner widget, and what the user enters
 * goes back through takeEdit or edit. Text and colour fields translate on both ways, between the
 * safe and the readable text or between "r, g, b" and a QColor.
 */
#include "yol/GuiWidgets/TextWidgets.h"

#include "yol/GuiApplication/ColourChooser.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <QContextMenuEvent>
#include <QRegularExpressionValidator>
#include <QStyleOptionFrame>
#include <QStylePainter>
#include <QToolTip>

namespace {

constexpr int textMargin = 4; // pixels, within a field

// Paints a patch of its colour over the normal button face. Whoever sets the colour must call
// update(), since a plain member triggers no repaint.
class SwatchButton : public QPushButton {
  public:
    using QPushButton::QPushButton;
    QColor colour;

  private:
    void paintEvent(QPaintEvent* event) override {
        QPushButton::paintEvent(event);
        QPainter painter(this);
        painter.setOpacity(isEnabled() ? 1 : 0.3);
        painter.setPen(palette().color(QPalette::Mid));
        painter.setBrush(colour);
        // The outline reaches one pixel beyond the rectangle at the right and bottom, so -6 there
        // leaves the same 5 pixels as on the other sides.
        painter.drawRect(rect().adjusted(5, 5, -6, -6));
    }
};

} // namespace

void SingleLineExpressionEditor::insertText(const QString& text, int cursorOffset) {
    insert(text);
    // insert leaves the cursor behind the new text; an offset of -1 after "f()" puts it between
    // the brackets.
    setCursorPosition(cursorPosition() + cursorOffset);
}

bool SingleLineExpressionEditor::fits(const QString& text) const {
    return fontMetrics().horizontalAdvance(text) + 2 * textMargin <= width();
}

void SingleLineExpressionEditor::paintEvent(QPaintEvent* event) {
    bool isNumber = false;
    const double number = text().toDouble(&isNumber);
    // With the focus the full text must be drawn, since cursor and selection refer to it.
    if (!isNumber || hasFocus() || fits(text()))
        return QLineEdit::paintEvent(event);
    QString shown = text();
    // Takes away digits until the number fits or one is left: 1.2345678e-05 reads 1.235e-05 at
    // four. Only the drawing changes; text() keeps the full number.
    for (int digits = 15; digits > 0 && !fits(shown); --digits)
        shown = QString::number(number, 'g', digits);
    QStylePainter painter(this);
    QStyleOptionFrame frame;
    initStyleOption(&frame);
    painter.drawPrimitive(QStyle::PE_PanelLineEdit, frame);
    painter.drawItemText(rect().adjusted(textMargin, 0, 0, 0), Qt::AlignVCenter, palette(), isEnabled(), shown,
                         QPalette::Text);
}

bool SingleLineExpressionEditor::event(QEvent* event) {
    // A text that fits leaves the event to Qt, so an ordinary tool tip of the widget still
    // appears.
    if (event->type() != QEvent::ToolTip || fits(text()))
        return QLineEdit::event(event);
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), text(), this);
    return true;
}

void SingleLineExpressionEditor::contextMenuEvent(QContextMenuEvent* event) {
    const ConfigStoreBase* store = ConfigStoreBase::baseInstance();
    yol::ExpressionPopupsIF* popups = store ? store->getExpressionPopupsProvider() : nullptr;
    if (!popups)
        return QLineEdit::contextMenuEvent(event);
    // Qt hands this menu over to the caller, who has to delete it.
    const std::unique_ptr<QMenu> menu(createStandardContextMenu());
    menu->addSeparator();
    // exec returns only when the menu has closed, so the editor stays registered while an entry is
    // being chosen.
    popups->registerEditor(this);
    for (const auto type : popups->getTopLevelMenuTypes())
        popups->addPopupToMenu(type, menu.get());
    menu->exec(event->globalPos());
    popups->unregisterLastEditor();
}

StringParamWgt::StringParamWgt(QWidget* parent, const QString& name, const StringOptions& options)
    : FullParamWgt(parent, name), line_(new QLineEdit(this)), isFreeText_(options.freeText) {
    if (!options.pattern.isEmpty())
        line_->setValidator(new QRegularExpressionValidator(QRegularExpression(options.pattern), line_));
    setEditor(line_);
    // textEdited comes from the user's typing alone. textChanged would also answer the setText in
    // doSetValue and report a loaded value as an edit.
    connect(line_, &QLineEdit::textEdited, this, [this](const QString& text) {
        takeEdit(isFreeText_ ? QStringUtils::makeStringZAQSafe(text) : text.trimmed());
    });
}

void StringParamWgt::setReadOnly(bool isReadOnly) {
    line_->setReadOnly(isReadOnly);
}

void StringParamWgt::doSetValue(const QString& value) {
    line_->setText(isFreeText_ ? QStringUtils::getStringFromSafeZAQ(value) : value);
}

FileParamWgt::FileParamWgt(QWidget* parent, const QString& name, const QString& fileType)
    : StringParamWgt(parent, name), fileType_(fileType) {
    connect(addButton("…", "Browse"), &QToolButton::clicked, this, &FileParamWgt::browse);
}

void FileParamWgt::browse() {
    // An empty file name leaves the present value alone.
    const QString file = ConfigStoreBase::baseInstance()->getBaseFileDialog()->getFileName(fileType_, getValue());
    if (!file.isEmpty())
        edit(file);
}

InternalParamWgt::InternalParamWgt(QWidget* parent, const QString& name)
    : FullParamWgt(parent, name), text_(new QLabel(this)) {
    if (!name.isEmpty())
        setBinding(Binding::readOnly);
    text_->setTextFormat(Qt::PlainText);
    text_->setTextInteractionFlags(Qt::TextSelectableByMouse);
    text_->setWordWrap(true);
    text_->setMargin(3);
    // Lets the form become narrower than the longest word, such as a path, would otherwise allow.
    text_->setMinimumWidth(1);
    setEditor(text_);
}

void InternalParamWgt::doSetValue(const QString& value) {
    text_->setText(value);
}

NoteWgt::NoteWgt(QWidget* parent, const QString& name) : ParamWgt(parent, name), text_(new QLabel(this)) {
    setBinding(Binding::none);
    text_->setWordWrap(true);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 2, 0, 2);
    layout->addWidget(text_);
}

void NoteWgt::doSetValue(const QString& value) {
    text_->setText(value);
}

ColourParamWgt::ColourParamWgt(QWidget* parent, const QString& name)
    : FullParamWgt(parent, name), button_(new SwatchButton(this)) {
    button_->setAutoDefault(false);
    setEditor(button_);
    connect(button_, &QPushButton::clicked, this, &ColourParamWgt::choose);
}

QColor ColourParamWgt::toColour(const QString& value) {
    const QStringList parts = value.split(',');
    // Missing or unreadable parts count as 0 and the others are limited: "2, 0.5" gives 1, 0.5, 0.
    const auto part = [&](int index) { return std::clamp(parts.value(index).toFloat(), 0.f, 1.f); };
    return QColor::fromRgbF(part(0), part(1), part(2));
}

QString ColourParamWgt::toValue(const QColor& colour) {
    const auto part = [](float share) { return QString::number(share, 'g', 4); };
    // Four digits are finer than a step of 1/255, so the 8-bit colour survives the way through
    // text: 128/255 is written as 0.502.
    return part(colour.redF()) + ", " + part(colour.greenF()) + ", " + part(colour.blueF());
}

void ColourParamWgt::doSetValue(const QString& value) {
    static_cast<SwatchButton*>(button_)->colour = toColour(value);
    button_->setToolTip(value);
    button_->update();
}

void ColourParamWgt::choose() {
    // Compares 8 bits per channel, so that confirming the present colour is no edit.
    if (const auto colour = chooseColour(this, getColour()); colour && colour->rgb() != getColour().rgb())
        edit(toValue(*colour));
}

void ColourParamWgt::step(int direction) {
    static const QList<QColor> basic = {Qt::red,  Qt::yellow,  Qt::green, Qt::cyan,
                                        Qt::blue, Qt::magenta, Qt::white, Qt::black};
    // Reduced to 8 bits per channel, so that a red of 0.9999 still finds its place in the list.
    const qsizetype now = basic.indexOf(QColor(getColour().rgb()));
    // A colour outside the list begins at red. Adding the size keeps the index from going
    // negative: back from red is (0 - 1 + 8) % 8 = 7, black.
    edit(toValue(basic[now < 0 ? 0 : (now + direction + basic.size()) % basic.size()]));
}
