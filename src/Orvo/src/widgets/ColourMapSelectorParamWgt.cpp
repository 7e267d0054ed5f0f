/*
 * Puts a menu beside the choice of a colour map, from which maps are inserted, edited, duplicated
 * and deleted. The actions work on the name that currentColourMapName() resolves, send their
 * changes to the engine by object path, and then set the widget's own value through edit(). Naming
 * and editing run in modal dialogs, so the code after them sees what the user did there. The
 * transparency variant replaces the list of choices and the default value, and inherits the menu.
 */
#include "Orvo/src/widgets/ColourMapSelectorParamWgt.h"

#include "Orvo/src/base/PostNameValidator.h"
#include "Orvo/src/widgets/ColourMapEditor.h"
#include "Orvo/src/widgets/ColourMaps.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NameTypeDialog.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/Utilities/ColourMap.h"
#include "yol/Utilities/NameParseUtilities.h"

ColourMapSelectorParamWgt::ColourMapSelectorParamWgt(QWidget* parent, const QString& name)
    : ColourMapParamWgt(parent, name) {
    QToolButton* button = addButton("…", "Insert, edit, duplicate or delete a color map");
    using Self = ColourMapSelectorParamWgt;
    auto* menu = new QMenu(this);
    menu->addAction(yol::getIcon("new"), QUserMsg("Insert"), this, &Self::menuSelectInsert);
    // The name is read when the action is triggered, not when the menu is built.
    menu->addAction(yol::getIcon("edit"), QUserMsg("Edit"), this, [this] { runEditor(currentColourMapName()); });
    menu->addAction(yol::getIcon("copy"), QUserMsg("Duplicate"), this, &Self::menuSelectDuplicate);
    QAction* deletion = menu->addAction(yol::getIcon("trash"), QUserMsg("Delete"), this, &Self::menuSelectDelete);
    // The chosen map may have changed since the last time, so whether it can be deleted is found
    // out at each opening.
    connect(button, &QToolButton::clicked, this, [this, button, menu, deletion] {
        deletion->setEnabled(colourMapStorage(currentColourMapName()) != "System");
        menu->popup(button->mapToGlobal(button->rect().bottomLeft()));
    });
}

QString ColourMapSelectorParamWgt::currentColourMapName() const {
    const QString name = QStringUtils::getNameFromPath(getValue());
    // The placeholder and an empty value both stand for the engine's default map; the actions need
    // its real name to build a path.
    return name == "Default Colour Map" || name.isEmpty() ? engine().getDefaultColourMapName() : name;
}

// An empty result means that the dialog was cancelled, and callers stop on it. With a model, a
// name derived from the model's is proposed.
QString ColourMapSelectorParamWgt::askForNewName(const QString& title, const QString& model) {
    const yol::PostNameValidator validator;
    NameTypeDialog::Options options = {.title = title, .types = {"Color Map"}, .validator = &validator};
    if (!model.isEmpty()) {
        const yol::ZAQPath original(colourMapPathForName(model).toStdString());
        options.name =
            yol::MakeQString(yol::NameParseUtilities::createRelatedObjectName(original, validator).getLastName());
    }
    const auto chosen = NameTypeDialog::getNameType(this, options);
    return chosen ? chosen->name : QString();
}

void ColourMapSelectorParamWgt::runEditor(const QString& name) {
    PanelWindow dialog(this, name);
    // The dialog is the parent and deletes the editor when it goes out of scope; that also ends
    // the engine's connection to the editor.
    auto* editor = new ColourMapEditor(&dialog, name);
    dialog.setWidget(editor);
    connect(editor->addButton("Close"), &QPushButton::clicked, &dialog, &PanelWindow::reject);
    connect(&engine(), &EngineInterface::updateObjectLists, editor, &ZAQObjectEditor::updateZAQ);
    editor->updateZAQFromPath(colourMapPathForName(name));
    dialog.resize(64 * fontMetrics().averageCharWidth(), 33 * fontMetrics().height());
    yol::gui::runModal(dialog);
}

void ColourMapSelectorParamWgt::menuSelectInsert() {
    const QString name = askForNewName(QUserMsg("Insert Color Map"));
    if (name.isEmpty())
        return;
    runEditor(name);
    // Closing the editor without applying leaves no such object, and then the old choice stays.
    if (engine().doesObjectExist(colourMapPathForName(name)))
        edit(name);
}

void ColourMapSelectorParamWgt::menuSelectDuplicate() {
    const QString source = currentColourMapName(), name = askForNewName(QUserMsg("Duplicate %1").arg(source), source);
    if (name.isEmpty())
        return;
    ParamMap map = engine().getObjectParamsByPath(colourMapPathForName(source));
    // A copy of a system map would otherwise count as a system map too, and Delete would be
    // disabled for it.
    map["Colour Map Storage Type"] = "State";
    // The copy has to be in the engine before it is chosen and before the editor loads it by path.
    engine().setParameters({{colourMapPathForName(name), map}});
    edit(name);
    runEditor(name);
}

void ColourMapSelectorParamWgt::menuSelectDelete() {
    const QString name = currentColourMapName();
    if (name == engine().getDefaultColourMapName())
        return MessageHandler::displayMessage(
            QUserMsg(
                "Default color maps cannot be deleted.  Please make another color map the default, and try again."),
            QMessageBox::Critical, QUserMsg("Warning"));
    if (!confirmColourMapDeletion(name))
        return;
    // Asked before the deletion, as the storage type can no longer be read from an object that is
    // gone.
    const bool isInPreferences = colourMapStorage(name) == "Preferences";
    engine().setParameters({}, {colourMapPathForName(name)});
    // The map is missing from the engine by now, which makes saveUserColourMaps erase its saved
    // text.
    if (isInPreferences)
        saveUserColourMaps({name});
    // The deleted name must not stay as the value. Through the virtual call this gives
    // "Transparency" in the derived class.
    edit(defaultValue());
}

TransparencyMapParamWgt::TransparencyMapParamWgt(QWidget* parent, const QString& name)
    : ColourMapSelectorParamWgt(parent, name) {
    // The default comes first and is listed without a test of its opacity; the loop leaves it out
    // so that it does not appear twice. One point below full opacity is enough: a map with
    // opacities 1, 0.3 and 1 is offered.
    setChoiceSource([this] {
        Choices choices = {Choice::named(defaultValue(), describe(defaultValue()))};
        for (const QString& map : engine().getColourMapNames()) {
            const auto colours =
                yol::ColourMap::fromString(engine().getObjectParamValue(map, "Colour Map Colours").toStdString());
            if (map != defaultValue() &&
                std::ranges::any_of(colours.getPoints(), [](const auto& point) { return point.colour.opacity < 1; }))
                choices.push_back(Choice::named(map));
        }
        return choices;
    });
}

QString TransparencyMapParamWgt::describe(const QString& value) const {
    // The default is shown as "Default (Transparency)", while the value itself remains the bare
    // name.
    return value == defaultValue() ? QString(QUserMsg("Default (%1)").arg(value)) : ColourMapParamWgt::describe(value);
}
