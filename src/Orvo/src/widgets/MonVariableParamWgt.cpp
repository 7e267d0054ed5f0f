/*
 * Offers monitor variables in a combo list and, through a browse button, in a modal tree of
 * categories. setVariables() labels and sorts the choices, and the dialog reads the same choices
 * back, so both ways offer the same names. The tree takes its levels from what yol::MonVariable
 * makes of each full name. Every leaf keeps that full name, which goes to edit() when the dialog
 * is accepted.
 */
#include "Orvo/src/widgets/MonVariableParamWgt.h"

#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/MonitorData/MonVariable.h"

#include <QContextMenuEvent>

using yol::MakeQString;

namespace {

// A leaf carries only nameRole and a category only keyRole, so selectedName() is empty while a
// category is current.
constexpr int nameRole = Qt::UserRole, keyRole = Qt::UserRole + 1;

QString categoryTitle(const QString& key) {
    static const QStringMap irregular = {
        {"BND SOURCE", "Boundary Source"}, {"NEG-ACCUMULATION", "Neg-Accumulation"}, {"RMS", "RMS"}};
    // Only keys without lower-case letters are retitled and translated: "RMS" is looked up and
    // stays "RMS", "FLOW" goes through toTitleCase, and "Inlet" comes back as it is.
    if (key != key.toUpper())
        return key; // a name that the user has given
    return QUserMsg(irregular.contains(key) ? irregular.at(key) : QStringUtils::toTitleCase(key));
}

class MonVariableTree : public QTreeWidget {
  public:
    MonVariableTree(Choices variables, const QString& current) : variables_(std::move(variables)) {
        setHeaderLabel(QUserMsg("Plot Variable"));
        fill(true, current);
    }

    QString selectedName() const { return currentItem() ? currentItem()->data(0, nameRole).toString() : QString(); }

  private:
    // Rebuilds the whole tree, in the constructor and for each change of order. The context menu
    // passes the selected name as a string of its own, so it outlives clear(), which deletes the
    // items. If no choice equals the name, no item is made current here.
    void fill(bool byVariable, const QString& current) {
        clear();
        for (const Choice& choice : variables_) {
            const yol::MonVariable variable(choice.value.toStdString());
            QTreeWidgetItem* parent = invisibleRootItem();
            for (const std::string& key : variable.getTreePath(byVariable))
                parent = category(*parent, MakeQString(key));
            auto* item = new QTreeWidgetItem(parent, {MakeQString(variable.getTreeName(byVariable))});
            item->setIcon(0, yol::getIcon("scalarvariable"));
            item->setData(0, nameRole, choice.value);
            if (choice.value == current)
                setCurrentItem(item);
        }
        sortItems(0, Qt::AscendingOrder);
        scrollToItem(currentItem());
    }

    // Finds the child with this key or makes it, so variables with a common path share one branch.
    // The raw key is compared, as the title shown may be translated.
    QTreeWidgetItem* category(QTreeWidgetItem& parent, const QString& key) const {
        for (int i = 0; i < parent.childCount(); ++i)
            if (parent.child(i)->data(0, keyRole) == key)
                return parent.child(i);
        auto* item = new QTreeWidgetItem(&parent, {categoryTitle(key)});
        QFont bold = font();
        bold.setBold(true);
        item->setFont(0, bold);
        item->setIcon(0, yol::getIcon("variables"));
        item->setData(0, keyRole, key);
        return item;
    }

    void contextMenuEvent(QContextMenuEvent* event) override {
        const QTreeWidgetItem* item = itemAt(event->pos());
        if (!item || item->data(0, keyRole) != "USER POINT")
            return;
        QMenu menu(this);
        menu.addAction(QUserMsg("Order User Points By Name"), [this] { fill(false, selectedName()); });
        menu.addAction(QUserMsg("Order User Points By Variable"), [this] { fill(true, selectedName()); });
        // The chosen action runs fill() inside exec() and deletes the item under the pointer, so
        // it must not be used after this.
        menu.exec(event->globalPos());
    }

    Choices variables_;
};

} // namespace

MonVariableParamWgt::MonVariableParamWgt(QWidget* parent, const QString& name) : ComboParamWgt(parent, name) {
    auto* browse = new QToolButton;
    browse->setText("...");
    browse->setToolTip(QUserMsg("Browse Variables"));
    connect(browse, &QToolButton::clicked, this, &MonVariableParamWgt::selectVariable);
    setExtension(browse);
}

void MonVariableParamWgt::setVariables(const std::vector<std::pair<QString, QString>>& namesAndLabels) {
    Choices choices;
    for (const auto& [name, label] : namesAndLabels)
        choices.push_back(Choice::named(
            name, label.isEmpty() ? MakeQString(yol::MonVariable(name.toStdString()).getPreferredLabel()) : label));
    // What charts are mostly plotted against comes first.
    std::ranges::sort(choices, {}, [](const Choice& choice) {
        // False sorts before true: "TIME" gives (false, true), "ACCUMULATED TIMESTEP" (true,
        // false) and the others (true, true), which then go by their text.
        return std::tuple(choice.value != "TIME", choice.value != "ACCUMULATED TIMESTEP", choice.text);
    });
    setChoices(choices);
}

void MonVariableParamWgt::selectVariable() {
    DialogWindow dialog(this, getName().isEmpty() ? QUserMsg("Select Variable") : QUserMsg(getName()));
    auto* tree = new MonVariableTree(getChoices(), getValue());
    dialog.setWidget(tree);
    dialog.setCharWidth(56);
    dialog.setCharHeight(24);
    // The tree was filled before the signal was connected, so the first state of the button is set
    // by hand.
    dialog.enableOkButton(!tree->selectedName().isEmpty());
    connect(tree, &QTreeWidget::currentItemChanged, &dialog,
            [&] { dialog.enableOkButton(!tree->selectedName().isEmpty()); });
    // A click on a disabled button does nothing, so a double click on a category leaves the dialog
    // open.
    connect(tree, &QTreeWidget::itemDoubleClicked, &dialog, [&] { dialog.getAcceptButton()->click(); });
    if (yol::gui::runModal(dialog) == QDialog::Accepted)
        edit(tree->selectedName());
    // The slots use the dialog. Without this, a change of the current item while the tree is torn
    // down could call into a dialog that is already half destroyed.
    tree->disconnect(&dialog);
}
