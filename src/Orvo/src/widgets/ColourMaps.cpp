/*
 * Finds colour maps in the engine and keeps the user's own ones in the preferences. All saved maps
 * share one preference string, a row of texts that is split by name, changed for the names
 * concerned and joined again. What gets written is read back from the engine, so a change has to
 * reach the engine before it is saved.
 */
#include "Orvo/src/widgets/ColourMaps.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"

QString colourMapPathForName(const QString& name) {
    // A system map wins over a user map of the same name. Otherwise the user path is returned even
    // if no such object exists, so it also serves for maps about to be made.
    const QString system = QStringUtils::typeNameToPath("SYSTEM COLOUR MAP", name);
    return engine().doesObjectExist(system) ? system : QStringUtils::typeNameToPath("COLOUR MAP", name);
}

QString colourMapStorage(const QString& name) {
    return engine().getObjectParamValueByPath(colourMapPathForName(name), "Colour Map Storage Type");
}

namespace {

using Texts = std::map<QString, QString>; // "COLOUR MAP: name!   Parameter=value! … END!", by name

Texts getUserColourMaps() {
    Texts maps;
    for (const auto& [path, stored] : engine().getParamForAllObjects("Colour Map Storage Type")) {
        if (stored != "Preferences" || QStringUtils::getTypeFromPath(path) != "COLOUR MAP")
            continue;
        const QString name = QStringUtils::getNameFromPath(path);
        // The reference points into the map, so the lines below extend the stored text. A map Warm
        // with one parameter becomes "COLOUR MAP: Warm!   P=v!END!".
        QString& text = maps[name] = "COLOUR MAP: " + name + '!';
        for (const auto& [parameter, value] : engine().getObjectParamsByPath(path))
            text += "   " + parameter + '=' + value + '!';
        text += "END!";
    }
    return maps;
}

Texts getSavedColourMaps() {
    const QString begin = "COLOUR MAP: ", end = "!END!";
    Texts maps;
    // Splitting takes the end mark away, and it is put back on storing. From "COLOUR MAP: Warm!
    // P=v" the name is what lies between the prefix and the first "!   ", here Warm. Pieces
    // without the prefix, such as "None", are dropped.
    for (const QString& map : preferences().getSavedValue("Colour Maps").split(end, Qt::SkipEmptyParts))
        if (map.startsWith(begin))
            maps[map.mid(begin.size()).section("!   ", 0, 0)] = map + end;
    return maps;
}

} // namespace

void saveUserColourMaps(const QStringList& changed) {
    Texts saved = getSavedColourMaps();
    const Texts current = getUserColourMaps();
    // Names not listed keep their saved text. A listed name is erased if the engine no longer has
    // it or no longer keeps it under "Preferences".
    for (const QString& name : changed)
        if (const auto map = current.find(name); map != current.end())
            saved[name] = map->second;
        else
            saved.erase(name);
    QString text;
    for (const auto& [name, map] : saved)
        text += map;
    preferences().setPrefValue("Colour Maps", text.isEmpty() ? QString("None") : text);
    preferences().saveData();
}

void saveChangesOfColourMaps(const std::function<void()>& send) {
    // The state before is captured by value here, ahead of send(), to be compared when the engine
    // reports its update.
    const auto save = [before = getUserColourMaps(), defaultBefore = engine().getDefaultColourMapName()] {
        const Texts after = getUserColourMaps();
        QStringList changed;
        // This pass finds deleted and altered maps, the next one those that are new.
        for (const auto& [name, map] : before)
            if (const auto same = after.find(name); same == after.end() || same->second != map)
                changed << name;
        for (const auto& [name, map] : after)
            if (!before.contains(name))
                changed << name;
        if (!changed.isEmpty())
            saveUserColourMaps(changed);
        if (engine().getDefaultColourMapName() != defaultBefore)
            saveDefaultColourMap();
    };
    // Connected before send(), so a signal sent during the call is not missed; single-shot, so
    // later updates do not save again.
    QObject::connect(&engine(), &EngineInterface::updateObjectLists, &engine(), save, Qt::SingleShotConnection);
    send();
}

void saveDefaultColourMap() {
    preferences().setPrefValue("Default Colour Map", engine().getDefaultColourMapName());
    preferences().saveData();
}

void makeDefaultColourMap(const QString& name) {
    const QString path = colourMapPathForName(name);
    ParamMap map = engine().getObjectParamsByPath(path);
    ParamCollection objects;
    // Only maps stored under "Preferences" are picked up by saveUserColourMaps below, so a map of
    // the state is moved there first.
    if (map["Colour Map Storage Type"] == "State") // it must be there at the next start
        objects[path] = {{"Colour Map Storage Type", "Preferences"}};
    map["Colour Map Name"] = name;
    map["Colour Map Storage Type"] = "System";
    // The default is an object of its own, a full copy of the parameters that remembers the source
    // in "Colour Map Name".
    objects["/COLOUR MAP DEFAULT:Default Colour Map"] = map;
    engine().setParameters(objects);
    saveUserColourMaps({name});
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
    // Enter pressed by reflex then cancels instead of deleting.
    box.setDefaultButton(QMessageBox::Cancel);
    return yol::gui::runModal(box) == QMessageBox::Ok;
}
