/*
 * Lays the engine's objects out as a tree and tells which object a node stands for, whether it is
 * visible and what its state is. Listing the children of a node also records the engine object
 * behind each new object node; later queries and the listing of deeper levels depend on these
 * records, so parents have to be listed before their children. Listing the root starts afresh and
 * drops the records and the cached parameter values. Until then, a parameter is fetched once for
 * all objects and answered from the cache.
 */
#include "Orvo/src/outline/PostMainTreeModel.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/outline/OutlineTypes.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/Utilities/BoolFromEnvironment.h"

using namespace QStringUtils;

namespace yol {

namespace {

const BoolFromEnvironment showDifferenceObjects("YOL_SHOW_DIFFOBJS_IN_TREE");

} // namespace

// Lists the children of one node.
class PostMainTreeModel::Listing {
  public:
    // object_ stays empty for a folder, which has no entry in the map. The node and the output are
    // held by reference, so a Listing must not outlive the call that creates it.
    Listing(PostMainTreeModel& model, const ZAQPath& node, Paths& out)
        : model_(model), node_(node), object_(model.treeToEngine_.value(pathText(node))), out_(out) {}

    void root() {
        for (const char* name : {"Cases", "User Locations and Plots"})
            addFolder(name);
        add("/REPORT", "/Report");
        addFolder("Display Properties and Defaults");
    }

    void children() {
        // The key is the node's last type; for a folder its name serves as the type, as with
        // "Cases". The local folder, whose name varies with the view, and the report's options are
        // handled after the lookup. Any other node gets no children.
        static const std::map<QString, void (Listing::*)()> listers = {
            {"Cases", &Listing::cases},
            {"CASE", &Listing::caseContents},
            {"DOMAIN", &Listing::domainContents},
            {"Mesh Regions", &Listing::meshRegions},
            {"Periodic Regions", &Listing::periodicRegions},
            {"Inter-Block Regions", &Listing::interBlockRegions},
            {"Case Locations", &Listing::caseLocations},
            {"CASE COMPARISON", &Listing::differenceObjects},
            {"User Locations and Plots", &Listing::userObjects},
            {"ISO CLIP", &Listing::limiters},
            {"Report", &Listing::reportItems},
            {"CHART", &Listing::series},
            {"CHART SERIES", &Listing::lines},
            {"Display Properties and Defaults", &Listing::displayProperties},
            {"Colour Maps", &Listing::colourMapFolders},
            {"Custom", &Listing::customColourMaps},
            {"System", &Listing::systemColourMaps},
        };
        const QString type = lastType(node_);
        if (const auto lister = listers.find(type); lister != listers.end())
            (this->*lister->second)();
        else if (type == folders::localObjectsPrefix + model_.currentView_)
            localObjects();
        else if (reportOptionTypes.contains(type))
            reportTables();
    }

  private:
    void addFolder(const QString& name) { out_.emplace_back(node_.getFullPath() + "/" + name.toStdString()); }

    void add(const QString& object, const QString& components) {
        out_.emplace_back(node_.getFullPath() + components.toStdString());
        const QString node = pathText(out_.back());
        // A boundary of two domains gets two entries here, one for each node, while engineToTree_
        // keeps just the node that was listed last.
        model_.treeToEngine_[node] = object;
        model_.engineToTree_[object] = node;
    }
    // The node is named by the last part of the path: /CHART:A/CHART SERIES:S adds /CHART SERIES:S
    // below its chart.
    void add(const QString& object) { add(object, object.mid(object.lastIndexOf('/'))); }

    static QStringVector objectsOf(const QStringList& types) {
        QStringVector objects;
        for (const QString& type : types)
            std::ranges::move(engine().getObjectPathsByType(type), std::back_inserter(objects));
        return objects;
    }

    QStringVector childrenOf(const QString& type) const {
        QStringVector children = engine().getObjectsByTypeAndPath(type, object_);
        for (QString& child : children)
            child = object_ + typeNameToPath(type, child);
        return children;
    }

    // --- Cases

    QStringVector objectsInCase(const QStringList& types) {
        // Position 1 of the tree path is the case, after the folder "Cases". The slash that ends
        // `below` keeps a case called A from claiming the objects of one called AB. Objects stored
        // elsewhere belong to the case if their "Case Name" says so.
        const QString name = MakeQString(node_.getName(1)), below = casePath(name) + "/";
        QStringVector objects = objectsOf(types);
        std::erase_if(objects, [&](const QString& object) {
            return !object.startsWith(below) && model_.valueOf(object, "Case Name") != name;
        });
        return objects;
    }

    void addOfCase(const QStringList& types) {
        for (const QString& object : objectsInCase(types))
            add(object);
    }

    void cases() {
        if (const QStringVector comparisons = objectsOf({"CASE COMPARISON"}); !comparisons.empty())
            add(comparisons.front(), "/CASE COMPARISON:Case Comparison");
        QStringVector cases = objectsOf({"CASE"});
        std::ranges::sort(cases);
        for (const QString& object : cases)
            add(object);
    }

    void caseContents() {
        addOfCase({"DOMAIN", "PARTICLE CLOUD", "RES PARTICLE TRACK"});
        if (!engine().getObjectPathsByCategory("res-user-surface").empty())
            addFolder("Case Locations");
        if (!engine().getObjectPathsByCategory("region").empty())
            addFolder("Mesh Regions");
    }

    void domainContents() {
        const QString domain = MakeQString(node_.getLastName());
        for (const QString& object : objectsInCase({"BOUNDARY", "SUBDOMAIN"})) {
            // The list can name several domains, so the same boundary can appear under more than
            // one of them.
            const QStringVector domains = splitValue(model_.valueOf(object, "Domain List"));
            if (std::ranges::find(domains, domain, getNameFromPath) != domains.end())
                add(object);
        }
    }

    void meshRegions() {
        addOfCase({"COMPOSITE", "PRIMITIVE2D", "PRIMITIVE3D"});
        if (engine().countObjectsByType("COMPOSITE PERIODIC") > 0)
            addFolder("Periodic Regions");
        if (engine().countObjectsByType("COMPOSITE INTER BLOCK") > 0)
            addFolder("Inter-Block Regions");
    }

    void periodicRegions() { addOfCase({"COMPOSITE PERIODIC"}); }
    void interBlockRegions() { addOfCase({"COMPOSITE INTER BLOCK"}); }
    void caseLocations() { addOfCase({"RES SURFACE"}); }

    void differenceObjects() {
        if (showDifferenceObjects)
            for (const QString& object : objectsOf({"DIFFERENCE OBJECT"}))
                if (model_.isShownInView(object))
                    add(object);
    }

    // --- The user's objects

    void userObjects() {
        // Objects local to the current view are just noted here; their folder comes last, and only
        // if there are any. Those local to other views alone have already been dropped by
        // isShownInView.
        bool hasLocalObjects = false;
        for (const QString& object : objectsOf(userObjectTypes)) {
            if (isCaseDifferenceObject(object) || !model_.isShownInView(object))
                continue;
            if (model_.isLocalObjectOfView(object, model_.currentView_))
                hasLocalObjects = true;
            else
                add(object);
        }
        if (hasLocalObjects)
            addFolder(folders::localObjectsPrefix + model_.currentView_);
    }

    void localObjects() {
        for (const QString& object : objectsOf(userObjectTypes))
            if (model_.isLocalObjectOfView(object, model_.currentView_))
                add(object, object);
    }

    void limiters() {
        QStringVector limiters = childrenOf("ISO CLIP LIMITER");
        // Shows ten at the most: 12 limiters are cut to 10, while 3 stay 3, as min keeps resize
        // from adding empty paths.
        limiters.resize(std::min<size_t>(limiters.size(), 10));
        for (const QString& limiter : limiters)
            add(limiter);
    }

    // --- The report

    void reportItems() {
        // Keeps the order of the parameter, which moveReportItems rewrites. Entries that don't
        // begin with a slash are no paths and are skipped.
        for (const QString& item : splitValue(engine().getObjectParamValueByPath("/REPORT", "Report Items")))
            if (item.startsWith('/') && model_.isShownInView(item))
                add(item);
    }

    void reportTables() {
        // The table's name decides where it goes: findReportTable gives the options type it
        // belongs to, and null leaves the object out.
        for (const QString& object : engine().getObjectPathsByCategory("autogenerated"))
            if (const ReportTable* table = findReportTable(getNameFromPath(object));
                table && table->optionsType == lastType(node_))
                add(object);
    }

    void series() {
        for (const QString& series : childrenOf("CHART SERIES"))
            add(series);
    }

    void lines() {
        for (const QString& line : childrenOf("CHART LINE"))
            if (isTrue(model_.valueOf(line, "Is Valid")))
                add(line);
    }

    // --- Colour maps

    void displayProperties() { addFolder("Colour Maps"); }

    void colourMapFolders() {
        addFolder("Custom");
        addFolder("System");
    }

    void customColourMaps() {
        // A map without a storage type counts as custom, since valueOf then gives an empty text.
        for (const QString& map : objectsOf({"COLOUR MAP"}))
            if (model_.valueOf(map, "Colour Map Storage Type") != "System")
                add(map);
    }

    void systemColourMaps() {
        for (const QString& map : objectsOf({"SYSTEM COLOUR MAP"}))
            if (model_.valueOf(map, "Colour Map Storage Type") == "System" && getNameFromPath(map) != "Minimal Map")
                add(map);
    }

    PostMainTreeModel& model_;
    const ZAQPath& node_;
    const QString object_; // for which the node stands
    Paths& out_;
};

bool PostMainTreeModel::setCurrentView(const QString& view) {
    const QString name = splitObjectTypeAndName(view).second;
    // True only when the current view has really changed. An empty name leaves it alone, and the
    // same name again gives false.
    return !name.isEmpty() && std::exchange(currentView_, name) != name;
}

void PostMainTreeModel::getChildObjectPaths(const ZAQPath& node, Paths& out) {
    if (!node.isRoot())
        return Listing(*this, node, out).children();
    // Reset for the root alone: clearing at a deeper level would lose the objects behind the nodes
    // listed so far.
    views_ = engine().getObjectsByType("VIEW");
    treeToEngine_.clear();
    engineToTree_.clear();
    values_.clear();
    lists_.clear();
    Listing(*this, node, out).root();
}

ZAQPath PostMainTreeModel::intToExtObjectPath(const ZAQPath& node) const {
    return treeToEngine_.value(pathText(node), noObject).toStdString();
}

ZAQPath PostMainTreeModel::extToIntObjectPath(const ZAQPath& object) const {
    // An object that has no node comes back as its own path, whereas a node without an object
    // gives noObject.
    return engineToTree_.value(pathText(object), pathText(object)).toStdString();
}

// --- Parameters

QString PostMainTreeModel::valueOf(const QString& object, const QString& parameter) {
    // One request brings the parameter for all objects, so that asking object by object during a
    // listing doesn't call the engine each time. An object without a value gives an empty text.
    if (!values_.contains(parameter))
        values_.insert_or_assign(parameter, engine().getParamForAllObjects(parameter));
    const QStringMap& values = values_.at(parameter);
    const auto value = values.find(object);
    return value == values.end() ? QString() : value->second;
}

bool PostMainTreeModel::isListed(const QString& object, const QString& owner, const QString& list) {
    const QStringPair key = {owner, list};
    if (!lists_.contains(key))
        lists_.insert_or_assign(key, QStringSetUtils::qStringToQStringSet(valueOf(owner, list)));
    return lists_.at(key).contains(object);
}

bool PostMainTreeModel::isLocalObjectOfView(const QString& object, const QString& view) {
    return isListed(object, "/VIEW:" + view, "Local Object List");
}

bool PostMainTreeModel::isShownInView(const QString& object) {
    const QString type = getTypeFromPath(object), name = getNameFromPath(object);
    if (type == "VIEW" && (ViewUtilities::isADefaultView(name) || !isTrue(valueOf(object, "Is A Figure"))))
        return false;
    if (type == "DEFAULT LEGEND" && object != defaultLegendPath(currentView_))
        return false;
    const auto isLocalTo = [&](const QString& view) { return isLocalObjectOfView(object, view); };
    // An object local to no view is shown in all of them. One local to view 2 alone is hidden
    // while view 1 is current, as neither condition holds.
    return isLocalTo(currentView_) || std::ranges::none_of(QStringVector(views_), isLocalTo);
}

bool PostMainTreeModel::isReportEntry(const ZAQPath& node) const {
    // The tables that the report makes are recognised by their place: in a node of three parts,
    // Report, options and table, position 1 has an options type. An options node itself has two
    // parts and is found by its own type.
    return reportItemTypes.contains(lastType(intToExtObjectPath(node))) ||
           (node.size() >= 3 && reportOptionTypes.contains(MakeQString(node.getType(1))));
}

bool PostMainTreeModel::isVisible(const ZAQPath& node) {
    const QString object = pathText(intToExtObjectPath(node)), type = getTypeFromPath(object);
    if (type == "CHART LINE")
        return isTrue(valueOf(object, "Chart Line Visibility"));
    if (type == "CASE COMPARISON")
        return isTrue(valueOf(object, "Mode Is Active"));
    // Has to come before the test for report entries: the options types are among reportItemTypes
    // too, but keep a flag instead of a place in the excluded list.
    if (reportOptionTypes.contains(type))
        return isTrue(valueOf(object, "Include In Report"));
    if (isReportEntry(node))
        return !isListed(object, "/REPORT", "Excluded Report Items");
    return isListed(object, "/VIEW:" + currentView_, "Object Visibility List");
}

bool PostMainTreeModel::hasParameter(const ZAQPath& node, const std::string& name) {
    if (name != "Visibility")
        return TreeModelAdaptorBase::hasParameter(node, name);
    const QString type = lastType(intToExtObjectPath(node));
    return showHideTypes.contains(type) || reportItemTypes.contains(type);
}

std::string PostMainTreeModel::getParameterValue(const ZAQPath& node, const std::string& name) {
    if (name == "Visibility")
        return stringFromBool(isVisible(node)).toStdString();
    if (name != "Object State")
        return TreeModelAdaptorBase::getParameterValue(node, name);
    // The parent in the tree is the domain under which this node stands. Its state wins unless it
    // is "available", so one boundary can have different states under two domains.
    if (node.getLastType() == "BOUNDARY")
        if (std::string ofDomain = getParameterValue(node.getParentObject(), name); ofDomain != "available")
            return ofDomain;
    return valueOf(pathText(intToExtObjectPath(node)), "Object State").toStdString();
}

} // namespace yol
