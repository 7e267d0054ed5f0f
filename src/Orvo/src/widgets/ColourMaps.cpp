#include "Orvo/src/widgets/ColourMaps.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"

QString colourMapPathForName(const QString& name) {
    const QString system = QStringUtils::typeNameToPath("SYSTEM COLOUR MAP", name);
    return engine().doesObjectExist(system) ? system : QStringUtils::typeNameToPath("COLOUR MAP", name);
}

QString colourMapStorage(const QString& name) {
    return engine().getObjectParamValueByPath(colourMapPathForName(name), "Colour Map Storage Type");
}

void saveUserColourMaps() {
    QString text;
    for (const QString& name : engine().getColourMapNames()) {
        if (colourMapStorage(name) != "Preferences")
            continue;
        text += "COLOUR MAP: " + name + '!';
        for (const auto& [parameter, value] : engine().getObjectParamsByPath(colourMapPathForName(name)))
            text += "   " + parameter + '=' + value + '!';
        text += "END!";
    }
    preferences().setPrefValue("Colour Maps", text.isEmpty() ? QString("None") : text);
    preferences().saveData();
}

void saveDefaultColourMap() {
    preferences().setPrefValue("Default Colour Map", engine().getDefaultColourMapName());
    preferences().saveData();
}

void makeDefaultColourMap(const QString& name) {
    const QString path = colourMapPathForName(name);
    ParamMap map = engine().getObjectParamsByPath(path);
    ParamCollection objects;
    if (map["Colour Map Storage Type"] == "State") // it must be there at the next start
        objects[path] = {{"Colour Map Storage Type", "Preferences"}};
    map["Colour Map Name"] = name;
    map["Colour Map Storage Type"] = "System";
    objects["/COLOUR MAP DEFAULT:Default Colour Map"] = map;
    engine().setParameters(objects);
    saveUserColourMaps();
    saveDefaultColourMap();
}

bool confirmColourMapDeletion(const QString& name) {
    if (colourMapStorage(name) == "State")
        return true;
    QMessageBox box(
        QMessageBox::Warning, QUserMsg("Warning"),
        QUserMsg("Please note that deleting a color map will make it unavailable in future Lumora sessions."),
        QMessageBox::Ok | QMessageBox::Cancel, QApplication::activeWindow());
    box.button(QMessageBox::Ok)->setText(QUserMsg("Delete"));
    box.setDefaultButton(QMessageBox::Cancel);
    return yol::gui::runModal(box) == QMessageBox::Ok;
}
