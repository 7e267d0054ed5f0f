/*
 * Builds the menus and tool bars of the main window from tables of English texts. One table turns
 * each text into an action with a command; the others say which texts stand in which menu or bar,
 * where a text that is no action names a submenu. The constructor creates all actions first, then
 * the menus from the menu bar down, then the tool bars, which share those actions and menus. A
 * triggered action hands its command to the window. Later calls only enable, disable or refill
 * what exists, and find it by its text without "&".
 */
#include "Orvo/src/app/Menus.h"

#include "Orvo/src/app/RecentFiles.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/Utilities/BoolFromEnvironment.h"

#include <QMenuBar>
#include <QToolBar>

namespace {

// The text is also the key: without its "&" it must match the word used in the menu and tool bar
// tables. The command is split at its first space, so an argument may contain spaces itself:
// "exportFile External Data" runs exportFile with "External Data".
struct Entry {
    const char* text;
    const char* icon;
    const char* help;
    const char* command; // "name" or "name argument"
    const char* shortcut = "";
};

// clang-format off
const Entry entries[] = {
    {"Load Results...", "loadres", "Load results file", "loadResults", "Ctrl+L"},
    {"Close", "", "Close loaded files and reset state", "closeCase", "Ctrl+W"},
    {"Load State...", "loadstate", "Load state file", "loadState", "Ctrl+O"},
    {"Save State", "savestate", "Save current state", "saveState", "Ctrl+S"},
    {"Save State As...", "savestateas", "Save current state", "saveStateAs"},
    {"Save Project", "savestate", "Save project files", "sendProjectSave"},
    {"Refresh", "refresh", "Refresh the Schematic Results Cell", "sendCellRefresh"},
    {"Import Surface or Line Data...", "import", "Import data from file", "importFile Generic"},
    {"Import DRELIN Particle Track File...", "import", "Import DRELIN Particle Track data from file", "importFile DrelinPT"},
    {"Import Stavra CDB Surface...", "import", "Import Voryn Stavra CDB Surface", "importFile VorynSurface"},
    {"Export...", "export", "Export data to file", "exportFile Generic"},
    {"Export External Data File...", "export", "Export External Data to file", "exportFile External Data"},
    {"Export Stavra Load File...", "export", "Export data to Voryn Stavra Load File", "exportFile Voryn"},
    {"Report Templates...", "", "Manage Report Templates", "reportTemplates"},
    {"Auto Load Report", "", "Auto Load Report", "runAutoReport"},
    {"Refresh Preview", "refresh", "Refresh Report", "refreshReport"},
    {"Publish", "publish", "Publish Report", "publishReport"},
    {"Save Picture...", "fileprint", "Save picture to a file", "print", "Ctrl+P"},
    {"&Quit", "quit", "", "quit", "Ctrl+Q"},
    {"Close Lumora", "quit", "", "quit", "Ctrl+Q"},

    {"Undo", "undo", "Undo last action", "undo", "Ctrl+Z"},
    {"Redo", "redo", "Redo last undo", "redo", "Ctrl+Y"},
    {"Options...", "options", "", "editOptions"},

    {"&Monitor Run in Progress", "monitor", "Open a Trov Solver run in progress for monitoring", "monitorRun"},
    {"&Start Auto Update", "monitor-update-start", "Auto update results to the latest timestep", "startAutoUpdate"},
    {"S&top Auto Update", "monitor-update-stop", "Stop auto updating results to the latest timestep", "stopAutoUpdate", "Ctrl+E"},
    {"&Update Once", "monitor-update-once", "Update results to the latest timestep", "updateOnce"},

    {"Play Session...", "playsession", "Load and play a session file", "playSession"},
    {"New Session...", "newsession", "Select session file to record to", "recordSession"},
    {"Start Recording", "recordsession", "Start recording session file", "startSession"},
    {"Stop Recording", "stopsession", "Stop recording session file", "stopSession"},

    {"Point", "point", "Create point", "newObject Point"},
    {"Point Cloud", "pointcloud", "Create point cloud", "newObject Point Cloud"},
    {"Line", "line", "Create line", "newObject Line"},
    {"Plane", "plane", "Create plane", "newObject Plane"},
    {"Volume", "volume", "Create volume", "newObject Volume"},
    {"Isosurface", "isosurf", "Create isosurface", "newObject Isosurface"},
    {"Iso Clip", "isoclip", "Create iso clip", "newObject Iso Clip"},
    {"Vortex Core Region", "vortexSurface", "Create vortex core region", "newObject Vortex Core Region"},
    {"Surface of Revolution", "surfaceofrevolution", "Create surface of revolution", "newObject Surface of Revolution"},
    {"Polyline", "polyline", "Create polyline", "newObject Polyline"},
    {"User Surface", "usersurf", "Create user surface", "newObject User Surface"},
    {"Surface Group", "surfgroup", "Create surface group", "newObject Surface Group"},
    {"Turbo Surface", "turbosurface", "Create turbo surface", "newObject Turbo Surface"},
    {"Turbo Line", "turboline", "Create turbo line", "newObject Turbo Line"},
    {"Vector", "vector", "Create vector plot", "newObject Vector"},
    {"Contour", "contour", "Create contour plot", "newObject Contour"},
    {"Streamline", "streamline", "Create streamline", "newObject Streamline"},
    {"Particle Track", "ptrack", "Create particle track", "newObject Particle Track"},
    {"Volume Rendering", "volumerendering", "Create volume rendering", "newObject Volume Rendering"},
    {"Text", "text", "Create text", "newObject Text"},
    {"Coordinate Frame", "coord", "Create coordinate frame", "newObject Coordinate Frame"},
    {"Legend", "legend", "Create legend", "newObject Legend"},
    {"Instance Transform", "transformation", "Create instance transformation", "newObject Instance Transform"},
    {"Clip Plane", "clip", "Create clip plane", "newObject Clip Plane"},
    {"Color Map", "colourmap", "Create color map", "newObject Color Map"},
    {"Variable", "scalarvariable", "Create variable", "newObject Variable"},
    {"Expression", "expression", "Create expression", "newObject Expression"},
    {"Table", "table", "Create table", "newObject Table"},
    {"Chart", "chart", "Create chart", "newObject Chart"},
    {"Comment", "comment", "Create comment", "newObject Comment"},
    {"Figure", "view", "Create figure", "newObject Figure"},

    {"Timestep Selector", "timestep", "Show timestep selector", "showTimestepSelector"},
    {"Animation", "animation", "Show animation editor", "showAnimation"},
    {"Quick Editor", "quickEdit", "Show quick editor", "showQuickEditor"},
    {"Probe", "probetool", "Show probe tool", "showProbeTool"},
    {"Function Calculator", "calc", "Show function calculator", "showCalculator Function Calculator"},
    {"Macro Calculator", "macrocalc", "Show macro calculator", "showCalculator Macro Calculator"},
    {"Mesh Calculator", "meshcalc", "Show mesh calculator", "showCalculator Mesh Calculator"},
    {"Compare Cases", "comparison", "Edit comparison mode", "editObject /DATA READER/CASE COMPARISON"},
    {"Command Editor", "command", "Show command editor", "showCommandEditor"},

    {"Lumora", "help", "", "help On Lumora"},
    {"Contents", "", "", "help README"},
    {"Tutorials", "", "", "help Tutorial"},
    {"Search", "", "", "help Search"},
    {"Accessing PDF Help", "", "", "help download_pdf"},
    {"Tovalin", "", "", "help Tovalin"},
    {"About Lumora", "Lumora", "", "about"},
    {"Help On Help", "", "", "help Help On Help"},
};
// clang-format on

const QString separator = "|";
// Serves both the Insert menu and the bar "Creation Tools". "Location" is no action but a submenu.
// Whatever the insertEntries lists contain must have an entry above or a menu below, or building
// the menus fails.
const QStringList insertMenu = QStringList{"Location", separator} + insertEntries::plots + QStringList{separator} +
                               insertEntries::others + insertEntries::colourMaps +
                               QStringList{separator, "Variable", "Expression"} + insertEntries::reportItems;
// Used for the Tools menu and the bar of the same name, so a change here shows in both.
const QStringList toolsMenu = {"Timestep Selector",   "Animation",        "Quick Editor",    "Probe",
                               "Function Calculator", "Macro Calculator", "Mesh Calculator", "Compare Cases",
                               "Command Editor"};
const QStringList sessionMenu = {"Play Session...", separator, "New Session...", "Start Recording", "Stop Recording"};
const QStringList autoUpdate = {"Start Auto Update", "Stop Auto Update", "Update Once"};

// An entry is the text of an action or the title of a menu.
const std::map<QString, QStringList> menuEntries = {
    {"File",
     {"Load Results...",
      "Close",
      separator,
      "Load State...",
      "Save Project",
      "Refresh",
      "Save State",
      "Save State As...",
      separator,
      "Import",
      "Export",
      "Report",
      "Save Picture...",
      separator,
      "Recent Results Files",
      "Recent State Files",
      "Recent Session Files",
      separator,
      "Quit",
      "Close Lumora"}},
    {"Import",
     {"Import Surface or Line Data...", "Import DRELIN Particle Track File...", "Import Stavra CDB Surface..."}},
    {"Export", {"Export...", "Export External Data File...", "Export Stavra Load File..."}},
    {"Report", {"Report Templates...", "Auto Load Report", separator, "Refresh Preview", "Publish"}},
    {"Recent Results Files", {}},
    {"Recent State Files", {}},
    {"Recent Session Files", {}},
    {"Edit", {"Undo", "Redo", separator, "Options..."}},
    {"Monitor", QStringList{"Monitor Run in Progress"} + autoUpdate},
    {"Session", sessionMenu},
    {"Insert", insertMenu},
    {"Location", insertEntries::locations + QStringList{separator, "Turbo Surface", "Turbo Line"}},
    {"Tools", toolsMenu},
    {"Help",
     {"Lumora", separator, "Contents", "Tutorials", "Search", "Accessing PDF Help", separator, "Tovalin", separator,
      "About Lumora", separator, "Help On Help"}},
};
// The "&" must come first: the constructor cuts off one character to get the key of the menu,
// "&File" becoming "File".
const QStringList menuBarTitles = {"&File", "&Edit", "&Monitor", "&Session", "&Insert", "&Tools", "&Help"};

// The titles are keys for toolBar() and object names of the bars. They may equal a menu title, as
// "Tools" does, since bars and menus are kept in separate maps.
const std::pair<QString, QStringList> toolBarEntries[] = {
    {"General Tools",
     {"Load Results...", "Monitor Run in Progress", "Load State...", "Save Project", "Refresh", "Save State As...",
      "Save Picture...", separator, "Undo", "Redo"}},
    {"Solution Monitoring Tools", autoUpdate},
    {"Session Tools", sessionMenu},
    {"Creation Tools", insertMenu},
    {"Tools", toolsMenu},
};

// Within a hosting platform, its project takes the place of files.
bool isOffered(const QString& entry) {
    // Decides only what is put into menus and bars. An action that isn't offered exists all the
    // same, so followEngine may disable "Close" inside the platform too, where no menu has it.
    if (!ConfigStore::instance()->isInTovalin())
        return !QStringList{"Save Project", "Refresh", "Close Lumora", "Tovalin"}.contains(entry);
    if (entry == "Play Session..." || entry == "Recent Session Files")
        return yol::BoolFromEnvironment("QZ_TROV_ENABLE_SESSION_PLAYBACK");
    // "Quit" and "Close Lumora" share Ctrl+Q. As one is left out here and the other above, only
    // one of them is ever in a menu, and the shortcut stays unambiguous.
    return !QStringList{"Close", "Save State", "Save State As...", "Quit"}.contains(entry);
}

} // namespace

// The actions must come first, as fill looks into actions_ to tell an action from a submenu.
// Without them "Load Results..." would be taken for a menu, and the lookup in menuEntries would
// throw.
Menus::Menus(MainWindowIF& window) : window_(window) {
    createActions();
    for (const QString& title : menuBarTitles) {
        QMenu* menu = getMenu(title.mid(1));
        // getMenu has set the title without the "&"; this one brings the letter for the keyboard.
        menu->setTitle(QUserMsg(title));
        window.menuBar()->addMenu(menu);
    }
    getMenu("Location")->setIcon(yol::getIcon("object"));
    getMenu("Report")->setIcon(yol::getIcon("report"));
    connectRecentFiles();
    for (const auto& [title, entries] : toolBarEntries) {
        QToolBar* bar = toolBars_[title] = window.addToolBar(QUserMsg(title));
        // Qt needs an object name to recognise a bar when it saves and restores the state of a
        // main window. It is the untranslated title, so it is the same in every language.
        bar->setObjectName(title);
        bar->setIconSize({22, 22});
        bar->setMovable(false);
        bar->layout()->setSpacing(0);
        fill(*bar, entries);
    }
    // The bar has made a tool button for the submenu's action. The cast relies on "Location" being
    // offered and part of insertMenu; if it were taken out of there, the result would be null and
    // the next line would crash.
    auto* location =
        static_cast<QToolButton*>(toolBar("Creation Tools").widgetForAction(getMenu("Location")->menuAction()));
    // The submenu opens at a click, without the button being held down.
    location->setPopupMode(QToolButton::InstantPopup);
    location->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    // Takes the bar out of the list that Qt offers on a right click beside the bars, so the user
    // can't switch it by hand.
    toolBar("Solution Monitoring Tools").toggleViewAction()->setVisible(false); // it comes with a monitored run
}

void Menus::createActions() {
    for (const Entry& entry : entries) {
        // The window is the parent and deletes the actions; the maps hold plain pointers. The same
        // holds for the menus and bars.
        auto* action = new QAction(yol::getIcon(entry.icon), QUserMsg(entry.text), &window_);
        action->setShortcut(QKeySequence(entry.shortcut));
        action->setWhatsThis(QUserMsg(entry.help));
        action->setStatusTip(action->whatsThis());
        // The command is copied into the lambda. "newObject Point Cloud" gives the name
        // "newObject" and the argument "Point Cloud"; "undo" gives an empty argument.
        QObject::connect(action, &QAction::triggered, &window_, [this, command = QString(entry.command)] {
            window_.run(command.section(' ', 0, 0), command.section(' ', 1));
        });
        // The key loses the "&" wherever it stands: "S&top Auto Update" is found as "Stop Auto
        // Update". A second entry with the same text would replace the first.
        actions_[QString(entry.text).remove('&')] = action;
    }
}

// Creates a menu when it is first asked for, with all its submenus, as fill calls back here for
// each entry that is no action. Later calls return the same menu. A title that is missing from
// menuEntries throws.
QMenu* Menus::getMenu(const QString& title) {
    // The reference stays valid while fill adds submenus to the map, because std::map doesn't move
    // its elements. With a hash or vector based map it could dangle.
    QMenu*& menu = menus_[title];
    if (!menu) {
        menu = new QMenu(QUserMsg(title), &window_);
        fill(*menu, menuEntries.at(title));
    }
    return menu;
}

// Works for menus and bars alike, since QWidget itself takes actions. Entries that aren't offered
// are passed over without a trace.
void Menus::fill(QWidget& menuOrBar, const QStringList& entries) {
    for (const QString& entry : entries) {
        if (entry == separator) {
            // A separator is an action too, and needs one of its own for each place. Where the
            // entries between two are left out, as "Tovalin" is in the Help menu outside the
            // platform, QMenu draws them as one.
            auto* line = new QAction(&menuOrBar);
            line->setSeparator(true);
            menuOrBar.addAction(line);
        } else if (isOffered(entry)) {
            // Menu and bar get the same QAction, so enabling it or changing its text once changes
            // it in both places.
            menuOrBar.addAction(actions_.contains(entry) ? &action(entry) : getMenu(entry)->menuAction());
        }
    }
}

void Menus::connectRecentFiles() {
    // The lists are filled when the File menu opens, so they show what was loaded up to then. The
    // lambda uses this object, which must therefore live as long as the menu can open.
    QObject::connect(getMenu("File"), &QMenu::aboutToShow, [this] {
        const auto refill = [this](const RecentFiles& files, const char* title, const char* command) {
            files.fill(*getMenu(title), command);
            // An empty list is greyed out instead of opening an empty submenu. Within the platform
            // the session list may be in no menu; getMenu then creates it here, and filling it
            // does no harm.
            getMenu(title)->setEnabled(!files.list().isEmpty());
        };
        refill(RecentFiles::results(), "Recent Results Files", "loadResults");
        refill(RecentFiles::states(), "Recent State Files", "loadState");
        refill(RecentFiles::sessions(), "Recent Session Files", "playSession");
    });
    QObject::connect(getMenu("Report"), &QMenu::aboutToShow, [this] {
        // Without an answer, or with an empty one, the plain text comes back. Only the visible
        // text changes: the action is still found as "Auto Load Report".
        const QString name = engine().tryQuery("auto report template").value_or("");
        action("Auto Load Report")
            .setText(name.isEmpty() ? QUserMsg("Auto Load Report") : QUserMsg("Load '%1' Template").arg(name));
    });
}

// Sets the state anew from the engine and remembers nothing, so it has to be called again after
// the cases have changed.
void Menus::followEngine() {
    const bool isTurbo = engine().isTurboInitialized(false);
    action("Turbo Line").setEnabled(isTurbo);
    // Either of the two answers is enough for the surface, while the line needs the first. The
    // second question is asked only when the first is answered with no.
    action("Turbo Surface").setEnabled(isTurbo || engine().isTurboInitialized(true));
    action("Close").setEnabled(engine().getResFileCount() > 0);
    action("Compare Cases").setEnabled(caseComparisonExists());
}

// The Monitor menu and its bar are left alone, so the update can still be stopped. Tools and Help
// stay open as well, apart from the three tools below. Unlocking enables all of these without
// looking at their state before.
void Menus::lockForAutoUpdate(bool isLocked) {
    for (const char* title : {"File", "Edit", "Session", "Insert"})
        getMenu(title)->setEnabled(!isLocked);
    for (const char* title : {"General Tools", "Session Tools", "Creation Tools"})
        toolBar(title).setEnabled(!isLocked);
    for (const char* text : {"Probe", "Timestep Selector", "Animation"})
        action(text).setEnabled(!isLocked);
}
