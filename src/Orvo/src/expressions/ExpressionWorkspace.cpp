/*
 * Joins the tree of expressions, their editor and the insertion menus into one workspace. Actions
 * of the tree come back as calls to the workspace, which changes definitions through
 * ExpressionLibrary and tells the editor what to show. The tree may not have a node for a new
 * expression until the next update, so its name waits in pendingSelection_ until updatePanels()
 * selects it.
 */
#include "Orvo/src/expressions/ExpressionWorkspace.h"

#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/expressions/ExpressionEditor.h"
#include "Orvo/src/expressions/ExpressionLibrary.h"
#include "Orvo/src/expressions/ExpressionPopups.h"
#include "Orvo/src/expressions/ExpressionTreeModel.h"
#include "yol/GuiTrees/EITreeAndLeafModel.h"
#include "yol/GuiTrees/TreeView.h"
#include "yol/GuiUtilities/QUserMsg.h"

using yol::PathContextAction;
using yol::Selection;

namespace {

// Empty when something else than an expression is selected too.
QStringList namesOf(const Selection& nodes) {
    QStringList names;
    for (const yol::ZAQPath& node : nodes) {
        if (node.getLastType() != "EXPRESSION")
            return {};
        names << yol::MakeQString(node.getLastName());
    }
    return names;
}

PathContextAction forOne(std::function<void(const QString&)> run, std::function<bool(const QString&)> suits = {}) {
    // front() needs a name, so this must not run unless the condition below holds: exactly one
    // expression is selected, and it suits. Without a suits function, any single expression will
    // do.
    return {[run](const Selection& nodes) { run(namesOf(nodes).front()); },
            [suits](const Selection& nodes) {
                const QStringList names = namesOf(nodes);
                return names.size() == 1 && (!suits || suits(names.front()));
            }};
}

class ExpressionMenuSource : public yol::MenuSource {
  public:
    explicit ExpressionMenuSource(ExpressionWorkspace& workspace) : workspace_(workspace) {}

    PathContextAction edit() const {
        return forOne(std::bind_front(&ExpressionWorkspace::editExpression, &workspace_));
    }

    PathContextAction remove() const {
        // Unlike edit(), this action holds a pointer to the menu source itself, which therefore
        // has to outlive it.
        return {[this](const Selection& nodes) { workspace_.deleteExpressions(namesOf(nodes)); },
                [](const Selection& nodes) { return !namesOf(nodes).isEmpty(); }};
    }

    void buildMenu(yol::MenuBuilder& menu, const std::string&, const Selection& selection) override {
        menu.addAction(QUserMsg("New"), yol::getIcon("new"),
                       {[this](const Selection&) { workspace_.newExpression(); }});
        menu.addAction(QUserMsg("Edit"), yol::getIcon("edit"), edit());
        menu.addAction(QUserMsg("Edit in Command Editor"), {},
                       {[](const Selection&) { mainWindow().editObjectZAQ(paths::expressions); },
                        [](const Selection& nodes) { return !nodes.empty(); }});
        menu.addAction(QUserMsg("Duplicate"), yol::getIcon("Duplicate"),
                       forOne(std::bind_front(&ExpressionWorkspace::duplicateExpression, &workspace_)));
        menu.addSeparator();
        menu.addAction(QUserMsg("Delete"), yol::getIcon("trash"), remove());
        // A selection that contains the folder too gets no such entries, since namesOf() is empty
        // then.
        if (ConfigStore::instance()->isInTovalin() && !namesOf(selection).isEmpty())
            addPlatformEntries(menu);
    }

  private:
    static void addPlatformEntries(yol::MenuBuilder& menu) {
        // Decides between the entries: an expression without a role can be published either way,
        // one with a role can be withdrawn.
        const auto isOwn = [](const QString& name) { return ExpressionLibrary::platformRole(name).isEmpty(); };
        menu.addSeparator();
        menu.addAction(QUserMsg("Use as Tovalin Input Parameter"), {},
                       forOne([](const QString& name) { ExpressionLibrary::publish(name, true); }, isOwn));
        menu.addAction(QUserMsg("Use as Tovalin Output Parameter"), {},
                       forOne([](const QString& name) { ExpressionLibrary::publish(name, false); }, isOwn));
        menu.addAction(QUserMsg("Deselect as Tovalin Parameter"), {},
                       forOne(ExpressionLibrary::withdraw, std::not_fn(isOwn)));
    }

    ExpressionWorkspace& workspace_;
};

} // namespace

ExpressionWorkspace::ExpressionWorkspace(const yol::TreePresentation& presentation, QWidget* parent)
    : SelectorEditorWorkspace(parent, "Expressions"),
      tree_(new TreeView(new yol::ExpressionTreeModel(new yol::EITreeAndLeafModel), presentation, this,
                         "Quantitative Selector")),
      editor_(new ExpressionEditor(this)) {
    // Owned by this workspace as its parent. Its constructor registers it as the provider, so no
    // pointer is needed here.
    new ExpressionPopups(this);
    auto menus = std::make_unique<ExpressionMenuSource>(*this);
    tree_->setHelpId("Quantitative Selector");
    tree_->setExtendedSelect(true);
    tree_->setDefaultAction(menus->edit());
    tree_->setDeleteAction(menus->remove());
    // Has to come after the two actions, as menus is null once moved. The object itself stays
    // where it is, so the pointer in the delete action remains valid.
    tree_->setTreeMenuSource(std::move(menus));
    addPanel(tree_);
    addPanel(editor_);
    setCharHeights(20, 30);
    connect(editor_, &ExpressionEditor::selectOnNextUpdate, this,
            [this](const QString& name) { pendingSelection_ = name; });
}

void ExpressionWorkspace::newExpression() {
    if (const auto name = ExpressionLibrary::askNewExpressionName()) {
        mainWindow().showPage("Expressions");
        editNewExpression(*name);
    }
}

void ExpressionWorkspace::editNewExpression(const QString& name) {
    editor_->editNewExpression(name);
}

void ExpressionWorkspace::editExpression(const QString& name) {
    // Opening another expression can make the editor apply the previous one and signal its name,
    // which would draw the selection back at the next update. The name is read from the editor, so
    // that the tree shows what is really open.
    editor_->editExistingExpression(name);
    if (!pendingSelection_.isEmpty()) // that of one which was applied before it gave way
        pendingSelection_ = editor_->getName();
    tree_->selectObject(yol::ExpressionTreeModel::nodeOf(editor_->getName().toStdString()));
}

void ExpressionWorkspace::duplicateExpression(const QString& name) {
    const auto copy = ExpressionLibrary::askNewExpressionName();
    // Stops when the user cancels or the engine refuses. The copy takes the definition that the
    // engine holds, not text still being edited.
    if (!copy || !ExpressionLibrary::define({{*copy, ExpressionLibrary::definition(name)}}))
        return;
    editor_->editExistingExpression(*copy);
    // Set after the call to the editor, which may signal the name of an expression that it applied
    // first.
    pendingSelection_ = *copy;
}

void ExpressionWorkspace::deleteExpressions(const QStringList& names) {
    ParamMap none;
    // An empty definition deletes, and a single call takes them all. The editor is cleared if its
    // expression was among them and the engine agreed.
    for (const QString& name : names)
        none[name] = "";
    if (ExpressionLibrary::define(none) && names.contains(editor_->getName()))
        reset();
}

void ExpressionWorkspace::reset() {
    editor_->clearEditor();
}

void ExpressionWorkspace::updatePanels() {
    SelectorEditorWorkspace::updatePanels();
    // Comes after the base class has updated the panels, when the tree can have the new node.
    // exchange() empties the name, so later updates leave the user's own choice alone.
    if (const QString name = std::exchange(pendingSelection_, {}); !name.isEmpty())
        tree_->selectObject(yol::ExpressionTreeModel::nodeOf(name.toStdString()));
}
