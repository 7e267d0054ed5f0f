/*
 * Turns the text lines that scene objects give about their attributes into a tree of widgets, and
 * the user's input back into such text. readRows makes rows of the lines, makeWidget gives a row
 * its widget and a show function, and set collects changes until apply sends them. Changes are
 * kept by object and attribute name, since objects and widgets may vanish in between.
 */
#include "ogl/window/Editor.h"

#include "ogl/core/jeqViewer.h"

#include <algorithm>
#include <cstdlib>
#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QEvent>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpression>
#include <QSignalBlocker>
#include <QTreeWidget>
#include <QValidator>
#include <QVBoxLayout>

namespace {

QColor colourOf(const QString& text) {
    const QStringList parts = text.split(' ', Qt::SkipEmptyParts);
    // A negative first number stands for no colour: "-1 0 0" gives an invalid QColor, "1 0 0"
    // gives red.
    if (parts.size() != 3 || parts[0].toDouble() < 0)
        return {};
    return QColor::fromRgbF(parts[0].toFloat(), parts[1].toFloat(), parts[2].toFloat());
}

QIcon iconOf(const QColor& colour) {
    if (!colour.isValid())
        return {};
    QPixmap picture(32, 16);
    picture.fill(colour);
    return picture;
}

// So many numbers between blanks, within the range that the type may name: "f3", "r0:1:0.01:3" or "R1:10:1:0".
class NumbersValidator : public QValidator {
  public:
    NumbersValidator(const QString& type, QObject* parent) : QValidator(parent) {
        if (type.startsWith('f')) {
            count_ = type.mid(1).toInt();
            return;
        }
        // Only the bounds count: "r0:1:0.01:3" takes one number from 0 to 1, "R1:10:1:0" a whole
        // one from 1 to 10.
        isWhole_ = type.startsWith('R');
        const QStringList range = type.mid(1).split(':');
        lowest_ = range.value(0).toDouble();
        highest_ = range.value(1).toDouble();
    }
    State validate(QString& text, int&) const override {
        const QStringList parts = text.split(' ', Qt::SkipEmptyParts);
        const auto isGood = [this](const QString& part) {
            bool isNumber = false;
            const double number = isWhole_ ? part.toInt(&isNumber) : part.toDouble(&isNumber);
            return isNumber && number >= lowest_ && number <= highest_;
        };
        // Never Invalid, so typing isn't blocked halfway; QLineEdit calls fixup if editing ends on
        // text that isn't Acceptable.
        return parts.size() == count_ && std::ranges::all_of(parts, isGood) ? Acceptable : Intermediate;
    }
    // What is no number gives way to the value from before.
    void fixup(QString& text) const override { text = before; }

    QString before;

  private:
    qsizetype count_ = 1;
    bool isWhole_ = false;
    double lowest_ = -std::numeric_limits<float>::max(), highest_ = std::numeric_limits<float>::max();
};

// Of each object: "attribute[type] = value".
struct EditorLine {
    QString attribute, type, value;

    // "visibility[b] = On" gives "visibility", "b" and "On". A value may contain " = " itself:
    // only the first one splits.
    explicit EditorLine(const QString& text)
        : attribute(text.section('[', 0, 0)), type(text.section('[', 1).section(']', 0, 0)),
          value(text.section(" = ", 1)) {}
};

} // namespace

// "/DATA READER/CASE:Run 1/DOMAIN:Rotor:/PLANE:Cut:Cartesian:0" is "/CASE:Run 1/DOMAIN:Rotor/PLANE:Cut", and
// ":/PLANE:Cut:Cartesian:0" is "/PLANE:Cut".
QString Editor::DisplayName(const std::string& name) {
    const QString text = QString::fromStdString(name);
    const QString domainKey = "DOMAIN:", reader = "/DATA READER";
    const auto domain = text.indexOf(domainKey);
    const auto end =
        domain < 0 ? text.indexOf(':') : text.indexOf(QRegularExpression("[:/]"), domain + domainKey.size());
    // The last two fields are cut off below, so two colons must follow; "/PLANE:Cut:Cartesian:0"
    // leaves "/PLANE:Cut".
    if (end < 0 || text.mid(end + 1).count(':') < 2)
        return text;
    QString place = text.first(end), object = text.mid(end + 1).section(':', 0, -3);
    if (!object.startsWith('/'))
        object.prepend('/');
    // An object may repeat its case: after "/CASE:Run 1/DOMAIN:Rotor", "/CASE:Run 1/PLANE:Cut"
    // shrinks to "/PLANE:Cut". The comparison needs place with the reader's prefix still on.
    const QString ofCase = place.section("/" + domainKey, 0, 0);
    if (!ofCase.isEmpty() && object.startsWith(ofCase + '/'))
        object.remove(0, ofCase.size());
    if (place.startsWith(reader))
        place.remove(0, reader.size());
    return place + object;
}

// The variable only has to exist, even "0" turns the full list on. Without it applyButton_ stays
// null, which makes set apply at once.
Editor::Editor(jeqViewer& viewer, QWidget* parent)
    : QDialog(parent), viewer_(viewer), all_(std::getenv("VIEWER_EDIT_ALL")), tree_(new QTreeWidget) {
    setWindowTitle("VORYN Scopel Editor");
    resize(640, 480);
    tree_->setColumnCount(2);
    tree_->setHeaderLabels(all_ ? QStringList{"Attribute", "Value"} : QStringList{"Object", "Visibility"});
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::hide);
    if (all_) {
        applyButton_ = buttons->addButton(QDialogButtonBox::Apply);
        applyButton_->setEnabled(false);
        connect(applyButton_, &QPushButton::clicked, this, &Editor::apply);
    }
    connect(tree_, &QTreeWidget::itemExpanded, tree_, [this] { tree_->resizeColumnToContents(0); });
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(tree_);
    layout->addWidget(buttons);
}

// Rows of one object stay together, as ShowObjects begins a tree item wherever the object name
// changes.
std::vector<Editor::Row> Editor::readRows() const {
    std::vector<Row> rows;
    for (const auto& [id, object] : viewer_.objects()) {
        if (object->IsDecoration())
            continue;
        for (const std::string& text : object->GetEditorLines()) {
            const EditorLine line(QString::fromStdString(text));
            if (line.attribute != "Name" && (all_ || line.attribute == "visibility"))
                rows.push_back({object->name(), line.attribute.toStdString(), line.type, line.value, {}});
        }
    }
    return rows;
}

void Editor::ShowObjects() {
    // This removes the widgets that the old rows' show functions point to, so rows_ must be
    // replaced before any show is called.
    tree_->clear();
    rows_ = readRows();
    QTreeWidgetItem* item = nullptr;
    for (size_t i = 0; i < rows_.size(); ++i) {
        Row& row = rows_[i];
        if (i == 0 || row.object != rows_[i - 1].object) {
            item = new QTreeWidgetItem(tree_, {DisplayName(row.object)});
            item->setToolTip(0, QString::fromStdString(row.object));
        }
        auto* line = all_ ? new QTreeWidgetItem(item, {QString::fromStdString(row.attribute)}) : item;
        tree_->setItemWidget(line, 1, makeWidget(row));
        // A change waiting for "Apply" covers the object's present value, or refilling the tree
        // would hide it.
        if (const auto change = changes_.find({row.object, row.attribute}); change != changes_.end())
            row.show(change->second);
    }
    tree_->resizeColumnToContents(0);
}

void Editor::Refresh() {
    if (!isVisible())
        return;
    const std::vector<Row> now = readRows();
    // New widgets only if objects or attributes came, went or moved; otherwise open branches and
    // half-typed text survive.
    if (!std::ranges::equal(now, rows_, {}, &Row::key, &Row::key))
        return ShowObjects();
    for (size_t i = 0; i < now.size(); ++i)
        if (!changes_.contains({now[i].object, now[i].attribute}))
            rows_[i].show(now[i].value);
}

void Editor::changeEvent(QEvent* event) {
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        Refresh();
    QDialog::changeEvent(event);
}

// The type's first letter picks the widget, and a line for numbers takes the rest. The handlers
// copy the names instead of holding the row, which ShowObjects replaces.
QWidget* Editor::makeWidget(Row& row) {
    const auto set = [this, name = row.object, attribute = row.attribute](const QString& text) {
        this->set(name, attribute, text);
    };
    if (row.type.startsWith('b')) {
        auto* box = new QCheckBox;
        row.show = [box](const QString& value) {
            // Otherwise setChecked would emit toggled, and a value merely shown would come back as
            // a change.
            const QSignalBlocker quietly(box);
            box->setChecked(value == "On");
        };
        connect(box, &QCheckBox::toggled, this, [set](bool on) { set(on ? "On" : "Off"); });
        row.show(row.value);
        return box;
    }
    if (row.type.startsWith('l')) {
        auto* choice = new QComboBox;
        // The choices follow the letter, and the value is an index from 0: "lA:B:C" with "2" shows
        // C.
        choice->addItems(row.type.mid(1).split(':'));
        row.show = [choice](const QString& value) {
            const QSignalBlocker quietly(choice);
            choice->setCurrentIndex(value.toInt());
        };
        connect(choice, &QComboBox::currentIndexChanged, this, [set](int i) { set(QString::number(i)); });
        row.show(row.value);
        return choice;
    }
    if (row.type.startsWith('c')) {
        auto* button = new QPushButton;
        button->setToolTip("Ctrl-Click to undefine color");
        row.show = [button](const QString& value) {
            const QColor colour = colourOf(value);
            button->setProperty("colour", colour);
            button->setIcon(iconOf(colour));
            button->setText(colour.isValid() ? value : "Undefined");
        };
        // show is a copy, since the row may be gone by the time the dialog closes. set needs only
        // the names, so the choice counts even without the button.
        connect(button, &QPushButton::clicked, this, [this, set, button = QPointer(button), show = row.show] {
            QColor colour;
            // With Ctrl the colour stays invalid and becomes "-1 0 0" below. A cancelled dialog
            // gives an invalid colour too, so it has to leave before the two look alike.
            if (!(QGuiApplication::keyboardModifiers() & Qt::ControlModifier)) {
                colour = QColorDialog::getColor(button->property("colour").value<QColor>(), this);
                if (!colour.isValid())
                    return;
            }
            const QString text = colour.isValid() ? QString("%1 %2 %3")
                                                        .arg(colour.redF(), 0, 'g', 6)
                                                        .arg(colour.greenF(), 0, 'g', 6)
                                                        .arg(colour.blueF(), 0, 'g', 6)
                                                  : "-1 0 0";
            if (button) // the tree may have been filled anew behind the dialog
                show(text);
            set(text);
        });
        row.show(row.value);
        return button;
    }
    auto* line = new QLineEdit;
    auto* validator = new NumbersValidator(row.type, line);
    line->setValidator(validator);
    row.show = [line, validator](const QString& value) {
        if (line->isModified()) // the user is still typing
            return;
        line->setText(value);
        validator->before = value;
    };
    // This signal comes on Return and again when the focus leaves, so only text that differs from
    // before is passed on. The modified mark is cleared first, or show would keep refusing new
    // values.
    connect(line, &QLineEdit::editingFinished, this, [set, line, validator] {
        line->setModified(false);
        if (std::exchange(validator->before, line->text()) != line->text())
            set(line->text());
    });
    row.show(row.value);
    return line;
}

void Editor::set(const std::string& object, const std::string& attribute, const QString& value) {
    changes_[{object, attribute}] = value;
    if (!applyButton_)
        return apply();
    applyButton_->setEnabled(true);
}

void Editor::apply() {
    // changes_ is emptied before the loop, so a change that arrives meanwhile isn't lost. Values
    // go out sorted by object and attribute, not in the order of input, with one redraw for all.
    for (const auto& [place, value] : std::exchange(changes_, {}))
        if (jeqGraphicObj* edited = viewer_.GetObjectByName(place.first)) // it may have gone meanwhile
            edited->ParseKeyValue(place.second, value.toStdString());
    if (applyButton_)
        applyButton_->setEnabled(false);
    viewer_.MarkDirty();
    viewer_.Redraw();
}
