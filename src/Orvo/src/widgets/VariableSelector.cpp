/*
 * Shows the engine's variables as a tree in which the user can pick, create, edit, duplicate or
 * delete them. The object path of a variable is extended in front by its folders to make the path
 * of its tree item; the last part alone gives the object path again, which is what signals and
 * engine calls use. A refresh works out the wanted items, compares them with those of the last
 * time and touches only the differences. The dialog wraps the tree without its actions, adds a
 * filter and returns the name of the choice.
 */
#include "Orvo/src/widgets/VariableSelector.h"

#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/PostNameValidator.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NameTypeDialog.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/LocatorSelectionDialog.h"

using namespace QStringUtils;

namespace {

const QStringList variableCategories = {"Derived", "Difference",   "DRELIN Particle Tracks",   "Geometric", "Solution",
                                        "Turbo",   "User Defined", "User Locations and Plots", "Deprecated"};
const QStringList openCategories = {"Solution", "User Defined", "User Locations and Plots", "Turbo"};

// Knows where in the tree each variable belongs.
class Shelving {
  public:
    // A single fluid is not listed, so its variables get no phase folder; particles and solids are
    // listed however many there are.
    Shelving() {
        if (const QStringVector fluids = engine().getFluids(); fluids.size() > 1)
            phases_ = fluids;
        for (const QStringVector& others : {engine().getParticles(), engine().getSolids()})
            phases_.insert(phases_.end(), others.begin(), others.end());
    }

    // With Water among several fluids and the group Solution, /VECTOR VARIABLE:Water.Velocity
    // becomes /Solution/Water/VECTOR VARIABLE:Water.Velocity. Categories come first, then the
    // folders in the order in which they are found here, then the object path unchanged.
    QString decoratedPath(const QString& path) {
        QStringList categories, folders;
        // Of several owners, separated by commas, only the first can give a folder.
        const QString owner = owners_[path].section(',', 0, 0).trimmed();
        if (owners_[path].contains("CASE COMPARISON"))
            categories << "Difference";
        if (owner.startsWith('/') && !getTypeFromPath(owner).endsWith("PARTICLE TRACK"))
            folders << owner.section('/', -1);
        // The dot matters: without it the phase Water would also claim Water2.Density.
        for (const QString& phase : phases_)
            if (getNameFromPath(path).startsWith(phase + '.')) {
                folders << phase;
                break;
            }
        // Known categories among the parts move to the front of the path, the others become
        // folders beneath them.
        for (const QString& part : groups_[path].split('/', Qt::SkipEmptyParts))
            (variableCategories.contains(part) ? categories : folders) << part;
        // This is the last part of the vector's own item too, so a component hangs beneath its
        // vector when both have the same categories and folders.
        if (recipes_[path] == "Vector Component")
            folders << (path.startsWith("/USER") ? "USER VECTOR VARIABLE:" : "VECTOR VARIABLE:") + vectors_[path];
        categories.removeDuplicates();
        return '/' + ((categories.isEmpty() ? QStringList{"Other"} : categories) + folders).join('/') + path;
    }

  private:
    QStringVector phases_;
    // One engine call for each parameter instead of one for each variable. The maps are not
    // renewed, hence a new Shelving for every refresh.
    QStringMap recipes_ = engine().getParamForAllObjects("Recipe"),
               vectors_ = engine().getParamForAllObjects("Variable"),
               groups_ = engine().getParamForAllObjects("Variable Group"),
               owners_ = engine().getParamForAllObjects("Related Object");
};

// Undoes decoratedPath by taking the last part, so it relies on object paths with no slash but the
// leading one. An empty item gives a lone slash.
QString toObjectPath(const QString& item) {
    return '/' + item.section('/', -1);
}

bool isVariable(const QString& item) {
    return getTypeFromPath(item).endsWith(" VARIABLE");
}

// Components of a user's vector are refused, although their type starts with USER as well. The
// action for duplicates uses the same test.
bool canDeleteVariable(const QString& item) {
    return isVariable(item) && getTypeFromPath(item).startsWith("USER") &&
           engine().getObjectParamValueByPath(toObjectPath(item), "Recipe") != "Vector Component";
}

QString askForName(QWidget* parent, const QString& title) {
    const yol::PostNameValidator validator;
    const auto chosen =
        NameTypeDialog::getNameType(parent, {.title = title, .types = {"Variable"}, .validator = &validator});
    return chosen ? chosen->name : QString();
}

} // namespace

// Selecting several items goes with the actions, as deleteObject can take more than one; the
// dialog wants a single choice.
VariableSelector::VariableSelector(QWidget* parent, const QString& name, bool withActions)
    : ZAQTreeWgt(parent, name,
                 withActions
                     ? QStringList{c_NewAction, c_EditAction, c_EditInZAQAction, c_DuplicateAction, c_DeleteAction}
                     : QStringList()) {
    setHelpId("Variable Selector");
    setExtendedSelect(withActions);
    setStateFormat("root", {.bold = true});
    if (withActions)
        addActions();
}

void VariableSelector::addActions() {
    // Static, so that the lambda below can use it without a capture after this function has
    // returned.
    static constexpr const char* calculateComponents = "Calculate Velocity Components";
    addSeparator();
    addAction({"All to Conservative", [] { sendZAQ("> variables Boundary Values = Conservative\n"); }, always});
    addAction({"All to Hybrid", [] { sendZAQ("> variables Boundary Values = Hybrid\n"); }, always});
    addSeparator();
    addAction({calculateComponents, [] { sendZAQ("> turbo more_vars\n"); }, whenEnabled});
    for (const char* action : {c_DeleteAction, c_DuplicateAction})
        setAvailabilityFilter(action, canDeleteVariable);
    for (const char* action : {c_EditAction, c_EditInZAQAction})
        setAvailabilityFilter(action, isVariable);
    // Whether turbo is initialized can change while the tree is open, so the action is switched
    // anew with each update of the object lists.
    connect(&engine(), &EngineInterface::updateObjectLists, this, [this] {
        setActionEnabled(calculateComponents, engine().isTurboInitialized(false) || engine().isTurboInitialized(true));
    });
}

void VariableSelector::setVariablePaths(const QStringList& paths) {
    // An empty list counts as well: the tree then shows nothing, and does not fall back to all
    // variables.
    explicitPaths_ = paths;
    updateZAQ();
}

void VariableSelector::doUpdateZAQ() {
    const QString current = toObjectPath(currentItem());
    const QStringVector paths = explicitPaths_ ? QStringVector(explicitPaths_->begin(), explicitPaths_->end())
                                               : engine().getObjectPathsByCategory("variable");
    Shelving shelving;
    QStringMap wanted;
    for (const QString& path : paths)
        wanted[path] = shelving.decoratedPath(path);
    if (wanted == items_)
        return;

    // The new state must be in items_ before anything is removed, because removeTreeObject looks
    // there for what is still wanted.
    const QStringMap before = std::exchange(items_, wanted);
    // A variable that changed folders is removed at its old place here and added at the new one
    // below.
    for (const auto& [path, item] : before)
        if (!wanted.contains(path) || wanted[path] != item)
            removeTreeObject(item);
    QStringSet grownFolders;
    for (const auto& [path, item] : items_)
        addTreeObject(item, grownFolders);
    // Sorted once at the end, however many children a folder has gained.
    for (const QString& folder : grownFolders)
        sortObjectsChildren(folder);
    // Removals can shift the current item. If the variable itself is gone, selectVariable does not
    // find it and changes nothing.
    if (toObjectPath(currentItem()) != current)
        selectVariable(current);
}

// Makes missing parents first, by recursion that ends at an existing item or at the empty path
// above the top level.
void VariableSelector::addTreeObject(const QString& item, QStringSet& grownFolders) {
    if (item.isEmpty() || exists(item))
        return;
    const QString folder = item.section('/', 0, -2), label = getNameFromPath(item), type = getTypeFromPath(item);
    addTreeObject(folder, grownFolders);
    addObject(item);
    grownFolders.insert(folder);
    const ConfigStoreBase* store = ConfigStoreBase::baseInstance();
    // A folder named by a mere word has the same label and type. A vector that serves as a folder
    // has a type of its own, so it looks the same whether it was added for itself or for a
    // component.
    const bool isPlainFolder = label == type;
    const QString icon = isPlainFolder || !store ? "variables" : store->getIconForType(type);
    setObjectProperties(item, {.label = isPlainFolder ? translated(label) : label,
                               .icon = yol::getIcon(icon),
                               .state = isVariable(item) ? "" : "root"});
    setObjectOpenState(item, openCategories.contains(label));
}

// With the folders that it leaves empty.
void VariableSelector::removeTreeObject(QString item) {
    // Compares the whole item, since a variable that has moved is wanted at its new place only.
    const auto isWanted = [&] { return items_.contains(toObjectPath(item)) && items_.at(toObjectPath(item)) == item; };
    // Climbs from the item towards the root and stops at the first one that has children or is
    // wanted. A vector that is gone thus remains as a folder while components hang beneath it.
    for (; !item.isEmpty() && getChildren(item).isEmpty() && !isWanted(); item = item.section('/', 0, -2))
        deleteItem(item);
}

// With several items selected, the first variable in the sort order of the item paths counts.
QString VariableSelector::getSelectedVariable() const {
    const std::set<QString> selected = getSelected();
    const auto found = std::ranges::find_if(selected, isVariable);
    return found == selected.end() ? QString() : toObjectPath(*found);
}

void VariableSelector::selectVariable(const QString& path) {
    if (const auto found = items_.find(path); found != items_.end())
        setCurrentItem(found->second);
}

// Only announces the path; unlike duplicateObject it sets nothing in the engine.
void VariableSelector::newObject() {
    if (const QString name = askForName(this, QUserMsg("New Variable")); !name.isEmpty())
        Q_EMIT newObjectRequested(typeNameToPath("USER SCALAR VARIABLE", name));
}

void VariableSelector::editObject() {
    if (const QString path = getSelectedVariable(); !path.isEmpty())
        Q_EMIT objectSelected(path);
}

void VariableSelector::editObjectInCommandEditor() {
    if (const QString path = getSelectedVariable(); !path.isEmpty())
        Q_EMIT objectSelectedForZAQ(path);
}

void VariableSelector::duplicateObject() {
    const QString source = getSelectedVariable();
    const QString name = askForName(this, QUserMsg("Duplicate %1").arg(getNameFromPath(source)));
    if (name.isEmpty())
        return;
    ParamMap definition = engine().getObjectParamsByPath(source);
    // Keeps only filled entries that are listed here or hold an expression. The part after the
    // first space must be Expression, so "X Expression" stays and "My Own Expression" goes.
    std::erase_if(static_cast<QStringMap&>(definition), [](const auto& entry) {
        static const QStringList copied = {"Recipe", "Boundary Values", "Calculate Global Range", "Variable to Copy",
                                           "Variable to Gradient"};
        return entry.second.isEmpty() || !(copied.contains(entry.first) ||
                                           entry.first.section(' ', 1) == "Expression" || entry.first == "Expression");
    });
    engine().setParameters({{typeNameToPath(getTypeFromPath(source), name), definition}});
}

void VariableSelector::deleteObject() {
    QStringList paths;
    // The selection may mix folders, built-in variables and the user's own, so each item is tested
    // again.
    for (const QString& item : getSelected())
        if (canDeleteVariable(item))
            paths << toObjectPath(item);
    if (paths.isEmpty())
        return MessageHandler::displayMessage(QUserMsg("No Objects Were Selected."), QMessageBox::Warning);
    // One call takes all the paths; the signals follow, one for each.
    engine().setParameters({}, paths);
    for (const QString& path : paths)
        Q_EMIT variableDeleted(path);
}

DecoratedVariableSelector::DecoratedVariableSelector(QWidget* parent)
    : QDialog(parent), tree_(new VariableSelector(this, "Variable Selector", false)) {
    setWindowTitle(QUserMsg("Variable Selector"));
    auto* filter = new QLineEdit(this);
    filter->setPlaceholderText(QUserMsg("Filter"));
    filter->setClearButtonEnabled(true);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(filter);
    layout->addWidget(tree_);
    layout->addWidget(buttons);
    // Measured in characters and lines, so the dialog grows with the font.
    resize(48 * fontMetrics().averageCharWidth(), 36 * fontMetrics().height());

    connect(filter, &QLineEdit::textChanged, this,
            [this](const QString& text) { filterTree(tree_->treeWidget()->invisibleRootItem(), text); });
    // The tree emits this from editObject, and only with a variable selected, so it can count as
    // OK.
    connect(tree_, &VariableSelector::objectSelected, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

QString DecoratedVariableSelector::chooseVariable(QWidget* parent, const QStringList& paths, const QString& current) {
    DecoratedVariableSelector dialog(parent);
    // The paths must be set before the selection, as selectVariable finds only what items_ holds.
    dialog.tree_->setVariablePaths(paths);
    const auto named = std::ranges::find(paths, getNameFromPath(current), getNameFromPath);
    if (named != paths.end())
        dialog.tree_->selectVariable(*named);
    if (yol::gui::runModal(dialog) != QDialog::Accepted)
        return {};
    const QString chosen = dialog.tree_->getSelectedVariable();
    return paths.contains(chosen) ? getNameFromPath(chosen) : QString(); // a vector may be there as a folder only
}
