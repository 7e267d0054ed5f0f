/*
 * Lets the user choose locations from a combo box or a tree dialog, and highlights in the view
 * what is pointed at. The offered paths are collected by type and category, filtered by domain and
 * state, and then become either a sorted list of names or a tree. Values go through ownPart on the
 * way in and withOwnPart on the way out, so that a widget for one component leaves the items of
 * others in the shared value alone. The functions at the end put such widgets into forms, keep
 * their domains up to date and fill in a first location.
 */
#include "Orvo/src/widgets/LocatorParamWgt.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

#include <QAbstractItemView>

using namespace QStringUtils;

namespace {

using Item = LocatorSelectionDialogItem;

// Tells the objects that are available and lie in some domains.
class PlaceFilter {
  public:
    // For many objects each parameter is read once for all, for few one by one.
    PlaceFilter(const QString& domains, bool isForMany) : isForMany_(isForMany) {
        // The index of domains is built only if there is a restriction; without it, the missing
        // expander tells passes to let every domain through.
        if (!isEverywhere(domains))
            wanted_ = expander_.emplace().expandDomains(domains);
    }

    bool passes(const QString& path) {
        // An object without a state counts as available; only a state that says something else
        // excludes it.
        if (const QString state = read(path, "Object State"); !state.isEmpty() && state != "available")
            return false;
        if (!expander_)
            return true;
        // A domain lies in itself. Other objects name their domains in one of two parameters, and
        // the second is read only if the first is empty.
        QString own = getTypeFromPath(path) == "DOMAIN" ? path : read(path, "Domain List");
        if (own.isEmpty())
            own = read(path, "Turbo Domain List");
        const QString ownCase = getCaseNameFromPath(path);
        // An object that names no domains counts as lying everywhere. A bare name expands to the
        // domains of all cases, so for an object in a case only domains of that case count: if
        // "Rotor" exists in two cases and just the first one's is wanted, a surface on "Rotor" in
        // the second doesn't pass.
        return isEverywhere(own) || std::ranges::any_of(expander_->expandDomains(own), [&](const QString& domain) {
                   return wanted_.contains(domain) && (ownCase.isEmpty() || getCaseNameFromPath(domain) == ownCase);
               });
    }

  private:
    static bool isEverywhere(const QString& domains) {
        return domains.isEmpty() || getNameFromPath(domains) == "All Domains";
    }

    QString read(const QString& path, const QString& parameter) {
        if (!isForMany_)
            return engine().getObjectParamValueByPath(path, parameter);
        // The first question about a parameter fetches it for all objects, and later ones are
        // answered from the map. An object without the parameter reads as empty. What is fetched
        // isn't renewed, so a filter should live no longer than one pass over the objects.
        if (!values_.contains(parameter))
            values_[parameter] = engine().getParamForAllObjects(parameter);
        return values_[parameter][path];
    }

    bool isForMany_;
    std::optional<DomainListExpander> expander_;
    QStringSet wanted_;
    std::map<QString, QStringMap> values_;
};

QIcon iconOf(const QString& typeOrFolder) {
    const ConfigStoreBase* store = ConfigStoreBase::baseInstance();
    // Without a store the entries just have no icons.
    return store ? yol::getIcon(store->getIconForType(typeOrFolder)) : QIcon();
}

// The child with that text, made when it is first needed.
Item& folderIn(Item& parent, const QString& text, const QString& iconKey, bool isOpen = true) {
    // Children are matched by their text alone, so an entry that is already there can serve as the
    // folder, as domains do in folderFor. The reference points into the parent's children and is
    // meant for use at once, before more are added.
    const auto found = std::ranges::find(parent.children, text, &Item::text);
    return found != parent.children.end() ? *found
                                          : parent.children.emplace_back(Item{text, {}, iconOf(iconKey), isOpen});
}

Item& folderFor(Item& root, const QString& path, const QString& domains) {
    const QString type = getTypeFromPath(path), caseName = getCaseNameFromPath(path);
    const auto folder = [](Item& parent, const QString& key, bool isOpen) -> Item& {
        return folderIn(parent, translated(key), key, isOpen);
    };
    // Outside the cases there are the domain groups, which stand at the top level, and the user's
    // own objects, which share a folder.
    if (caseName.isEmpty())
        return type == "DOMAIN GROUP" ? root : folder(root, folders::userLocations, true);
    Item& inCase = folderIn(root, getCaseDisplayName(caseName, false, false), "CASE");
    if (type == "RES SURFACE")
        return folder(inCase, folders::caseLocations, false);
    // These two types are mesh regions as well, so they must be picked out before the general test
    // below, which would put them one folder higher.
    if (type == "COMPOSITE PERIODIC" || type == "COMPOSITE INTER BLOCK")
        return folder(folder(inCase, folders::meshRegions, false),
                      type == "COMPOSITE PERIODIC" ? folders::periodicRegions : folders::interBlockRegions, false);
    if (isMeshRegionType(type))
        return folder(inCase, folders::meshRegions, false);
    // An object in several domains or in all of them has no single folder to go to and stays
    // directly under its case.
    const bool liesInOneDomain = !domains.isEmpty() && !domains.contains(',') && domains != "All Domains";
    // The domains come first in buildLocationTree, so the entry of the domain is normally found
    // here by its name and takes the object as a child. If the domain isn't offered, a plain
    // folder of that name is made.
    return liesInOneDomain ? folderIn(inCase, getNameFromPath(domains), "DOMAIN") : inCase;
}

LocatorSelectionDialog::Items buildLocationTree(QStringList paths) {
    // Domains first, so that they are choices and not only folders; the user's own objects last.
    std::ranges::stable_sort(paths, {}, [](const QString& path) {
        const QString type = getTypeFromPath(path);
        // The sort is stable, so objects of equal rank keep the order in which they were given.
        return type == "DOMAIN GROUP" ? 0 : type == "DOMAIN" ? 1 : getCaseNameFromPath(path).isEmpty() ? 3 : 2;
    });
    QStringMap domains = engine().getParamForAllObjects("Domain List");
    std::map<QString, QIcon> icons;
    Item root;
    for (const QString& path : paths) {
        const QString type = getTypeFromPath(path);
        if (!icons.contains(type))
            icons[type] = iconOf(type);
        // The case isn't added to the name, for the folders above already show it.
        folderFor(root, path, domains[path]).children.push_back({getLocationDisplayName(path), path, icons[type]});
    }
    return root.children;
}

// All domains stand first in a list, then those of each case, what the user knows best, joints between domains, and
// last the many regions of the mesh.
int rankOf(const QString& type, const QString& name, const QString& boundaryType) {
    if (type == "DOMAIN GROUP")
        return name == "All Domains" ? 0 : 1;
    return isMeshRegionType(type) ? 4 : boundaryType == "INTERFACE" ? 3 : 2;
}

// "Impeller:Hub" has a component in front. In "/DOMAIN GROUP:All Domains" a slash comes before the
// colon, so the colon belongs to the path.
bool hasComponentPrefix(const QString& item) {
    return item.contains(':') && !item.section(':', 0, 0).contains('/');
}

} // namespace

LocatorParamWgt::LocatorParamWgt(QWidget* parent, const QString& name, const LocatorOptions& options)
    : ComboParamWgt(parent, name), options_(options) {
    // The choices are made from the engine's objects when they are asked for, with the options and
    // domains of that moment.
    setChoiceSource([this] { return listChoices(); });
    connect(addButton("…", "Location editor"), &QToolButton::clicked, this, &LocatorParamWgt::selectMultiple);
    if (!options.highlights)
        return;
    const auto follow = [this](int row) {
        // While the user searches by typing, the highlighted entry changes with the keys, so the
        // highlighter is told to wait before it is given the new location.
        if (getCombo()->property("isSearched").toBool())
            highlighter_.waitForTyping();
        highlighter_.highlight(ownPart(getCombo()->itemData(row).toString()), domains_);
    };
    connect(getCombo(), &QComboBox::highlighted, this, follow); // in the open list
    connect(getCombo(), &QComboBox::activated, this, follow);   // with the arrow keys as well
    getCombo()->installEventFilter(this);
}

bool LocatorParamWgt::eventFilter(QObject*, QEvent* event) {
    const QEvent::Type type = event->type();
    // Pointing at the closed box or moving to it shows its current location in the view.
    if (type == QEvent::FocusIn || type == QEvent::Enter)
        highlighter_.highlight(ownPart(getValue()), domains_);
    else if (type == QEvent::Hide ||
             ((type == QEvent::FocusOut || type == QEvent::Leave) && !getCombo()->view()->isVisible()))
        highlighter_.stopHighlighting();
    // The events are only watched; returning true would keep them from the combo box.
    return false;
}

QStringList LocatorParamWgt::getOfferedPaths() const {
    QStringSet types(options_.types.begin(), options_.types.end());
    for (const QString& category : options_.categories)
        types.merge(engine().getTypesByCategory(category));
    // An excluded word may be a type, a category, or the name or path of one object. The first two
    // are taken out of the types here, and isIn handles the others further down.
    for (const QString& word : options_.excluded) {
        types.erase(word);
        for (const QString& type : engine().getTypesByCategory(word))
            types.erase(type);
    }
    PlaceFilter filter(domains_, true);
    QStringList paths;
    for (const QString& type : types) {
        // Types that begin this way aren't offered even if their category was asked for, with one
        // exception.
        if (type.startsWith("INTERNAL ") && type != "INTERNAL PARTICLE INJECTION REGION")
            continue;
        for (const QString& path : engine().getObjectPathsByType(type)) {
            const auto isIn = [&](const QStringList& list) {
                return !list.isEmpty() && (list.contains(path) || list.contains(getNameFromPath(path)));
            };
            // The tests on the lists come first, so the filter looks only at objects they leave
            // over. An empty allowed_ sets no limit, whereas an empty excluded list excludes
            // nothing.
            if (!isIn(options_.excluded) && (allowed_.isEmpty() || isIn(allowed_)) && filter.passes(path) &&
                !isCaseDifferenceObject(path))
                paths << path;
        }
    }
    return paths;
}

Choices LocatorParamWgt::listChoices() const {
    // The key gives the order: by rank, then by name without regard to case. The name as written
    // comes last, so that "inlet" and "Inlet" stand side by side but remain two entries.
    std::map<std::tuple<int, QString, QString>, QStringList> pathsByName;
    QStringMap kinds = engine().getParamForAllObjects("Boundary Type");
    for (const QString& path : getOfferedPaths()) {
        const QString name = getNameFromPath(path);
        const int rank = rankOf(getTypeFromPath(path), name, kinds[path]);
        pathsByName[{rank, name.toLower(), name}] << path;
    }
    Choices choices;
    if (options_.allowEmpty)
        choices.push_back(Choice::named(withOwnPart({}), " "));
    for (const QString& entry : options_.entries)
        choices.push_back(Choice::named(withOwnPart(entry), entry));
    QHash<QString, qsizetype> namesakes;
    // Counts the objects of each name over the whole engine, offered or not.
    for (const QString& name : engine().getAllObjectNames())
        ++namesakes[name];
    for (const auto& [key, paths] : pathsByName) {
        const QString& name = std::get<2>(key);
        // With three objects called "Inlet" and two offered, 3 > 2, so toLocationList writes paths
        // wherever the name would take in the third. With two of two, the name stands for just
        // these and is stored as it is.
        const bool isShared = namesakes[name] > paths.size(); // with something that isn't offered: it may mean that
        choices.push_back(Choice::named(withOwnPart(isShared ? toLocationList(paths) : name), name));
        // Objects of one name can be chosen together by the entry above, or singly by these, which
        // show the case to tell them apart.
        if (paths.size() > 1)
            for (const QString& path : paths)
                choices.push_back(Choice::named(withOwnPart(path), getLocationDisplayName(path, true)));
    }
    return choices;
}

QString LocatorParamWgt::describe(const QString& value) const {
    // A value has few items, so reading their parameters one by one costs less than fetching them
    // for all objects.
    PlaceFilter filter(domains_, false);
    const auto isOffered = [&](const QString& path) { return engine().doesObjectExist(path) && filter.passes(path); };
    QStringList names;
    for (const QString& item : splitValue(ownPart(value))) {
        const QString name = getLocationDisplayName(item, item.startsWith('/') && isLocationNameShared(item));
        // Fixed entries, "All Domains" and existing domain groups count as present without a look
        // at the filter. Any other item is there if at least one object it stands for exists and
        // passes; otherwise its name is marked.
        const bool isThere = options_.entries.contains(item) || name == "All Domains" ||
                             engine().doesObjectExist("/DOMAIN GROUP:" + name) ||
                             std::ranges::any_of(getLocationPaths(item), isOffered);
        names << (isThere ? name : markedAsMissing(name));
    }
    return names.join(", ");
}

void LocatorParamWgt::selectMultiple() {
    // Ended before the dialog opens, since the dialog highlights its own selection with a
    // highlighter of its own.
    highlighter_.stopHighlighting();
    PostLocatorSelectionDialog dialog(this, getOfferedPaths(), getLocationPaths(ownPart(getValue())), options_.multiple,
                                      domains_);
    dialog.setWindowTitle(translated(options_.dialogTitle));
    // An empty selection is taken only where an empty value is allowed; otherwise the old value
    // stays, as it does after cancelling.
    if (yol::gui::runModal(dialog) == QDialog::Accepted && (options_.allowEmpty || !dialog.getValues().isEmpty()))
        edit(withOwnPart(toLocationList(dialog.getValues())));
}

// The same stored value reads differently under another prefix, hence the refresh at the end.
void LocatorParamWgt::setPrefixFilter(const QString& prefix, bool isRequired) {
    prefix_ = prefix;
    isPrefixRequired_ = isRequired;
    refresh();
}

// With the prefix "Impeller:", the value "Impeller:Hub,Stator:Shroud,Inlet" gives "Hub,Inlet".
// Items of other components are left out, while an item without a component applies to this one as
// well.
QString LocatorParamWgt::ownPart(const QString& value) const {
    if (prefix_.isEmpty())
        return value;
    QStringList own;
    for (const QString& item : splitValue(value))
        if (item.startsWith(prefix_))
            own << item.mid(prefix_.size());
        else if (!hasComponentPrefix(item))
            own << item;
    return own.join(',');
}

QString LocatorParamWgt::withOwnPart(const QString& part) const {
    if (prefix_.isEmpty())
        return part;
    QStringList items = qStringToQStringList(getValue());
    // A value in which no item names a component stays in the plain form unless the prefix is
    // required, and the new part then replaces it whole.
    if (!isPrefixRequired_ && std::ranges::none_of(items, hasComponentPrefix))
        return part;
    // Only the items of this component are replaced. For the prefix "Impeller:" and the part
    // "Shroud", "Impeller:Hub,Stator:Hub" becomes "Stator:Hub,Impeller:Shroud".
    items.removeIf([&](const QString& item) { return item.startsWith(prefix_); });
    for (const QString& item : splitValue(part))
        items << prefix_ + item;
    return items.join(',');
}

DomainParamWgt::DomainParamWgt(QWidget* parent, const QString& name)
    : LocatorParamWgt(
          parent, name,
          {.categories = {"domain"}, .multiple = true, .highlights = false, .dialogTitle = "Domain Selector"}) {}

PostLocatorSelectionDialog::PostLocatorSelectionDialog(QWidget* parent, const QStringList& paths,
                                                       const QStringList& selected, bool multiple,
                                                       const QString& domains)
    : LocatorSelectionDialog(parent, translated("Location Selector"), buildLocationTree(paths), selected, multiple) {
    // The domains are captured by value, for the parameter is a reference that needn't outlive the
    // constructor.
    const auto follow = [this, domains] { highlighter_.highlight(getValue(), domains); };
    connect(this, &LocatorSelectionDialog::itemSelectionChanged, this, follow);
    // The selection to start with was set by the base class before the connection existed, so it
    // has to be highlighted by hand.
    follow();
}

// In Qt both accepting and rejecting a dialog end in this function, so the highlighting stops
// whichever way it closes.
void PostLocatorSelectionDialog::done(int result) {
    highlighter_.stopHighlighting();
    LocatorSelectionDialog::done(result);
}

Row addDomains(const Rows& rows, const QString& name) {
    return rows.add<DomainParamWgt>(name, "Domains");
}

Row addLocations(const Rows& rows, const QString& name, const QString& label, const LocatorOptions& options) {
    const Row row = rows.add<LocatorParamWgt>(name, label, options);
    auto& locator = row.as<LocatorParamWgt>();
    // The original exclusions are captured as a copy, and each run starts from them, so the
    // object's own path is added once and doesn't pile up. It is excluded so that an object can't
    // be chosen as its own location.
    row.rule([&locator, excluded = options.excluded](const Values& values) {
        const ParamWgt* domains = values.widget("Domain List");
        // A form without a domain row, or with a hidden one, sets no restriction; a value the user
        // can't see shouldn't narrow the list.
        locator.updateDomainList(domains && domains->isShown() ? domains->getValue() : QString());
        locator.options().excluded = excluded + QStringList{values.objectPath()};
    });
    return options.allowEmpty ? row : startWithFirstLocation(row);
}

// What other views have as copies of their own doesn't follow what is done in this one.
static QStringList findObjectsOfOtherViews() {
    QStringMap objectsOfViews = engine().getParamForAllObjects("Local Object List");
    // The objects of the current view must be taken out, or its own copies would be ruled out with
    // the rest.
    objectsOfViews.erase(ViewUtilities::getViewPathForCurrentViewport());
    QStringList objects;
    for (const auto& [view, own] : objectsOfViews)
        objects << qStringToQStringList(own);
    return objects;
}

// The newest of the user's own surfaces that isn't empty, else where the flow comes in.
static QString findPlaceForPlot(QStringList offered) {
    const QStringList others = findObjectsOfOtherViews();
    offered.removeIf([&others](const QString& path) { return others.contains(path); });
    QStringList own, inlets;
    QStringMap boundaryTypes = engine().getParamForAllObjects("Boundary Type");
    // Going through the engine's list instead of the offered one gives the order of age, on which
    // the choice of the newest depends.
    for (const QString& path : engine().getObjectPathsByCategory("surface")) // the oldest first
        if (offered.contains(path) && getCaseNameFromPath(path).isEmpty())
            own << path;
        else if (offered.contains(path) && boundaryTypes[path] == "INLET")
            inlets << path;
    // The query is skipped without surfaces to ask about. The last item of its answer is taken as
    // the newest, which relies on the answer keeping the order of the question.
    const QString filled = own.isEmpty() ? QString() : engine().sendQuery("locations with geometry, " + own.join(", "));
    // Without any inlet this is an empty string, and the caller goes on to the first choice of the
    // list.
    return !filled.isEmpty() ? filled.section(',', -1) : inlets.value(0);
}

Row startWithFirstLocation(const Row& row) {
    const auto takeFirst = [&locator = row.as<LocatorParamWgt>()] {
        // A location that is already set is never replaced, and a disabled row is left empty.
        if (!locator.getValue().isEmpty() || !locator.isEnabled())
            return;
        // For a plot a suitable surface comes before the first entry of the list, which by its
        // rank may well be "All Domains".
        if (const QString place = locator.options().forPlot ? findPlaceForPlot(locator.getOfferedPaths()) : QString();
            !place.isEmpty())
            return locator.setValue(toLocationList({place}));
        // The value of the choice is used and not its text, since it may be a list of paths where
        // the name is ambiguous.
        if (const Choices choices = locator.getChoices(); !choices.empty())
            locator.setValue(choices.front().value);
    };
    row.onShow([takeFirst](const Values& values) {
        // Shown as the result of an edit, the row needs a location; shown because a stored object
        // is opened, it keeps its empty value.
        if (values.isEdit())
            takeFirst();
    });
    return row.whileInSight([takeFirst](const Values& values) {
        // This covers a row that is in sight from the beginning and so isn't brought up by an
        // edit.
        if (values.freshStart())
            takeFirst();
    });
}
