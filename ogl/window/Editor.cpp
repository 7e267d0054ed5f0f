#include "ogl/window/Editor.h"

#include "ogl/core/jeqViewer.h"

#include <cstdlib>
#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

// "…/PLANE:Plane 1:Cartesian:0" is known to the user as "Plane 1".
QString displayName(const std::string& name) {
    const QString last = QString::fromStdString(name).section('/', -1);
    const QString object = last.section(':', 1, 1);
    return object.isEmpty() ? last : object;
}

QColor colourOf(const QString& text) {
    const QStringList parts = text.split(' ', Qt::SkipEmptyParts);
    if (parts.size() != 3 || parts[0].toDouble() < 0)
        return {};
    return QColor::fromRgbF(parts[0].toFloat(), parts[1].toFloat(), parts[2].toFloat());
}

} // namespace

Editor::Editor(jeqViewer& viewer, QWidget* parent)
    : QDialog(parent), viewer_(viewer), all_(std::getenv("VIEWER_EDIT_ALL")), tree_(new QTreeWidget) {
    setWindowTitle("VORYN Scopel Editor");
    resize(640, 480);
    tree_->setColumnCount(2);
    tree_->setHeaderLabels(all_ ? QStringList{"Attribute", "Value"} : QStringList{"Object", "Visibility"});
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::hide);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(tree_);
    layout->addWidget(buttons);
}

void Editor::ShowObjects() {
    tree_->clear();
    for (const auto& [id, object] : viewer_.objects()) {
        if (object->IsDecoration())
            continue;
        auto* item = new QTreeWidgetItem(tree_, {displayName(object->name())});
        item->setToolTip(0, QString::fromStdString(object->name()));
        for (const std::string& line : object->GetEditorLines()) { // "attribute[type] = value"
            const QString text = QString::fromStdString(line);
            const QString attribute = text.section('[', 0, 0), type = text.section('[', 1).section(']', 0, 0);
            const QString value = text.section(" = ", 1);
            if (attribute == "Name" || (!all_ && attribute != "visibility"))
                continue;
            auto* row = all_ ? new QTreeWidgetItem(item, {attribute}) : item;
            tree_->setItemWidget(row, 1, makeWidget(*object, attribute.toStdString(), type, value));
        }
    }
    tree_->resizeColumnToContents(0);
}

QWidget* Editor::makeWidget(jeqGraphicObj& object, const std::string& attribute, const QString& type,
                            const QString& value) {
    const auto set = [this, name = object.name(), attribute](const QString& text) { apply(name, attribute, text); };
    if (type.startsWith('b')) {
        auto* box = new QCheckBox;
        box->setChecked(value == "On");
        connect(box, &QCheckBox::toggled, this, [set](bool on) { set(on ? "On" : "Off"); });
        return box;
    }
    if (type.startsWith('l')) {
        auto* choice = new QComboBox;
        choice->addItems(type.mid(1).split(':'));
        choice->setCurrentIndex(value.toInt());
        connect(choice, &QComboBox::currentIndexChanged, this, [set](int i) { set(QString::number(i)); });
        return choice;
    }
    if (type.startsWith('c')) {
        auto* button = new QPushButton(colourOf(value).isValid() ? value : "Undefined");
        button->setToolTip("Ctrl-Click to undefine color");
        connect(button, &QPushButton::clicked, this, [this, set, button, value] {
            QColor colour;
            if (!(QGuiApplication::keyboardModifiers() & Qt::ControlModifier)) {
                colour = QColorDialog::getColor(colourOf(value), this);
                if (!colour.isValid())
                    return;
            }
            const QString text = colour.isValid() ? QString("%1 %2 %3")
                                                        .arg(colour.redF(), 0, 'g', 6)
                                                        .arg(colour.greenF(), 0, 'g', 6)
                                                        .arg(colour.blueF(), 0, 'g', 6)
                                                  : "-1 0 0";
            button->setText(colour.isValid() ? text : "Undefined");
            set(text);
        });
        return button;
    }
    auto* line = new QLineEdit(value);
    connect(line, &QLineEdit::editingFinished, this, [set, line] { set(line->text()); });
    return line;
}

void Editor::apply(const std::string& object, const std::string& attribute, const QString& value) {
    if (jeqGraphicObj* edited = viewer_.GetObjectByName(object)) // it may have gone meanwhile
        edited->ParseKeyValue(attribute, value.toStdString());
    viewer_.MarkDirty();
    viewer_.Redraw();
}
