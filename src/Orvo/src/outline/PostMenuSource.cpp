/*
 * Builds the entries of the outline's menus from the types of the selected nodes. buildMenu()
 * makes a Menus object for one request and calls one of its public methods, which passes texts,
 * icons and actions to the builder; nothing is kept afterwards. The constructor reduces the
 * selection to a representative type, type_, and the entries go by it, by isSingle_ or by a look
 * at every node. An entry that does not fit is either left out here or added with an action that
 * can be asked whether it applies to the selection.
 */
#include "Orvo/src/outline/PostMenuSource.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/outline/OutlineTypes.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

namespace yol {

namespace {

// clang-format off
const QStringList locationTypes = {
    "VORTEX CORE REGION", "VOLUME", "USER SURFACE", "TURBO SURFACE", "TURBO LINE", "SURFACE OF REVOLUTION",
    "SURFACE GROUP", "STREAMLINE", "RES SURFACE", "POLYLINE", "POINT CLOUD", "POINT", "PLANE", "LINE", "ISOSURFACE",
    "ISO CLIP", "COMPOSITE", "PRIMITIVE3D", "PRIMITIVE2D", "BOUNDARY", "DOMAIN"};
// clang-format on

// The menus for one selection.
class Menus {
  public:
    // With a BOUNDARY and a PLANE selected, type_ is "BOUNDARY", whichever was clicked first.
    Menus(MenuBuilder& builder, const OutlineActions& actions, const Selection& selection)
        : builder_(builder), actions_(actions), selection_(selection), isSingle_(selection.size() == 1) {
        // std::ranges::min() must not be given an empty range. Without a selection type_ stays
        // empty.
        if (!selection.empty())
            type_ = lastType(std::ranges::min(selection, {}, lastType));
    }

    // The buttons do not depend on the selection, so the bar keeps its shape while the user clicks
    // about.
    void toolBar() {
        add("Insert", actions_.newObject(""), "new");
        add("Edit", actions_.edit(), "edit");
        add("Duplicate", actions_.duplicate(), "Duplicate");
        add("Delete", actions_.remove(), "trash");
        add("Move Up", actions_.moveReportItems(true), "up");
        add("Move Down", actions_.moveReportItems(false), "down");
    }

    void context() {
        // This must come first: areLocations() is true of an empty selection, so forInserting()
        // would offer "Insert" for nothing.
        if (selection_.empty())
            return;
        // The order here is the order in the menu. A separator follows each block, even one that
        // has added nothing.
        for (const auto block :
             {&Menus::forCase, &Menus::forChart, &Menus::forReportItems, &Menus::forInserting, &Menus::forColourMap,
              &Menus::forReport, &Menus::forEditing, &Menus::forVisibility, &Menus::forObjects}) {
            (this->*block)();
            builder_.addSeparator();
        }
    }

    void insert() {
        // Asked apart from the chain below, so a selection of locations can get these six entries
        // and then those of one further branch.
        if (areLocations()) {
            addOnLocations("Vector", false);
            addOnLocations("Contour", true);
            addOnLocations("Streamline", false);
            builder_.addSeparator();
            addOnLocations("Point Cloud", false);
            addOnLocations("Iso Clip", true);
            addOnLocations("Surface Group", true);
            builder_.addSeparator();
        }
        // The first branch that fits wins: a type with variable colour gets "Legend" even if it is
        // also among userObjectTypes.
        if (hasVariableColour()) {
            builder_.addAction(QUserMsg("Legend"), iconOfType("LEGEND"), actions_.newLegend());
        } else if (isColourMapFolder()) {
            // The label is spelt "Color", but the type handed to newObject() is "Colour Map"; the
            // two must not be unified.
            builder_.addAction(QUserMsg("Color Map"), iconOfType("COLOUR MAP"), actions_.newObject("Colour Map"));
        } else if (type_ == folders::userLocations || userObjectTypes.contains(type_)) {
            // The sub-menu's name comes back as the menu argument of buildMenu(), which fills it
            // from insertEntries::locations.
            builder_.addSubMenu("Location", QUserMsg("Location"), getIcon("object"));
            addNew(insertEntries::plots);
            addNew(insertEntries::others);
        } else if (type_ == folders::report) {
            addNew(insertEntries::reportItems);
        }
    }

    // Each string is both the label and the type to create, so rewording a label here would change
    // what newObject() gets. A figure borrows the icon of type VIEW.
    void addNew(const QStringList& types) {
        builder_.addSeparator();
        for (const QString& type : types)
            builder_.addAction(QUserMsg(type), iconOfType(type == "Figure" ? "VIEW" : type), actions_.newObject(type));
    }

  private:
    void add(const char* text, const PathContextAction& action, const QString& icon = {}) {
        builder_.addAction(QUserMsg(text), getIcon(icon), action);
    }

    // needsSurfaces is handed to the action. With a domain selected, for instance, "Contour" is
    // grey while "Vector" is not.
    void addOnLocations(const char* type, bool needsSurfaces) {
        builder_.addAction(QUserMsg(type), iconOfType(type), actions_.newObjectOnLocations(type, needsSurfaces));
    }

    // Every node must be a location: a plane together with a chart gives false. It looks at the
    // nodes themselves, since type_ stands for only one of them.
    bool areLocations() const {
        return std::ranges::all_of(selection_,
                                   [](const ZAQPath& node) { return locationTypes.contains(lastType(node)); });
    }
    bool hasVariableColour() const { return isOfCategory(type_, "has-variable-colour"); }
    bool isColourMapFolder() const {
        return type_ == folders::custom || type_ == folders::colourMaps || type_ == folders::displayProperties;
    }

    // --- The blocks of the context menu

    void forCase() {
        // isSingle_ also guards selection_[0] below.
        if (!isSingle_ || type_ != "CASE")
            return;
        const bool isHosted = ConfigStore::instance()->isInTovalin();
        // When hosted, a case with an ID gets no entry from this block, neither for replacing nor
        // for unloading.
        if (isHosted && !engine().getObjectParamValueByPath(casePath(lastName(selection_[0])), "Tovalin ID").isEmpty())
            return; // it is the platform's
        add("Replace results file", actions_.replaceResults());
        // Outside the host, unloading is offered only while there are several cases, so the last
        // one cannot be unloaded from here.
        if (isHosted || hasMultipleCases())
            add("Unload", actions_.unloadCase(), "trash");
    }

    void forChart() {
        // A search within the type, so "CHART SERIES" and "CHART LINE" get the entry as well as
        // "CHART".
        if (type_.contains("CHART"))
            add("Show in Separate Window", actions_.showChartInWindow());
    }

    void forReportItems() {
        if (!reportItemTypes.contains(type_))
            return;
        add("Add to Report", actions_.setVisibility(true, true));
        add("Remove from Report", actions_.setVisibility(false, true));
        add("Add All to Report", actions_.addAllToReport());
        // Qt menus show what follows the tab in the shortcut column. It is only text and binds no
        // key.
        add("Move Up    \tCtrl+Up", actions_.moveReportItems(true), "up");
        add("Move Down  \tCtrl+Down", actions_.moveReportItems(false), "down");
    }

    void forInserting() {
        const bool isFolderForNew = type_ == folders::userLocations || type_ == folders::report || isColourMapFolder();
        // Several nodes will do if all are locations. Folders and objects with variable colour
        // must be selected alone, because insert() judges them by type_.
        if (areLocations() || (isSingle_ && (isFolderForNew || hasVariableColour())))
            builder_.addSubMenu("Insert", QUserMsg("Insert"), {});
    }

    void forColourMap() {
        // The map that is the default already gets no entry. The name is compared last, once it is
        // certain that there is exactly one node.
        if (isSingle_ && isColourMapType(type_) && lastName(selection_[0]) != engine().getDefaultColourMapName())
            add("Set As Default", actions_.setDefaultColourMap());
    }

    void forReport() {
        if (!isSingle_ || !(type_ == folders::report || reportItemTypes.contains(type_)))
            return;
        // The folder gets the template entries in addition; a single report item gets only the two
        // below.
        if (type_ == folders::report) {
            add("Report Templates...", actions_.command("reportTemplates"));
            // The template's name is looked up each time the menu is built.
            builder_.addAction(QUserMsg("Load '%1' Template").arg(getAutoReportTemplate()), {},
                               actions_.command("runAutoReport"));
            builder_.addSeparator();
        }
        add("Refresh Preview", actions_.command("refreshReport"), "refresh");
        add("Publish", actions_.command("publishReport"), "publish");
    }

    void forEditing() {
        // Here and in forObjects() the action itself decides, and what does not apply is missing
        // rather than grey.
        if (actions_.edit().isApplicable(selection_))
            add("Edit", actions_.edit());
    }

    void forVisibility() {
        if (!isShowableType(type_))
            return;
        add("Show", actions_.setVisibility(true, true));
        add("Hide", actions_.setVisibility(false, true), "hide");
        add("Hide All", actions_.hideAll());
    }

    void forObjects() {
        if (actions_.editAsText().isApplicable(selection_))
            add("Edit in Command Editor", actions_.editAsText(), "command");
        builder_.addSeparator();
        if (isDuplicableType(type_))
            add("Duplicate", actions_.duplicate(), "Duplicate");
        builder_.addSeparator();
        if (isDeletableType(type_))
            add("Delete", actions_.remove(), "trash");
    }

    // References only: a Menus object must not outlive the call of buildMenu() that made it.
    MenuBuilder& builder_;
    const OutlineActions& actions_;
    const Selection& selection_;
    const bool isSingle_;
    QString type_;
};

} // namespace

// Any name other than these three yields the context menu.
void PostMenuSource::buildMenu(MenuBuilder& builder, const std::string& menu, const Selection& selection) {
    Menus menus(builder, actions_, selection);
    if (menu == "Toolbar")
        menus.toolBar();
    else if (menu == "Insert")
        menus.insert();
    else if (menu == "Location")
        menus.addNew(insertEntries::locations);
    else
        menus.context();
}

} // namespace yol
