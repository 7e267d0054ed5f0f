/*
 * Offers the calculators in a list and shows the chosen one in a stack below it. The table of
 * tools supplies both the list entries and the functions that make the pages. A click goes through
 * editObject() to showCalculator(), which makes the page on first use, keeps it in pages_ and
 * brings it to the front.
 */
#include "Orvo/src/calculators/ToolsWorkspace.h"

#include "Orvo/src/calculators/Calculator.h"
#include "Orvo/src/calculators/MeshCalculator.h"
#include "Orvo/src/widgets/PostWidgetFactory.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiExpressions/MacroCalculator.h"
#include "yol/GuiTrees/ZAQTreeWgt.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <QStackedWidget>

namespace {

// With the macros that come with Lumora, then the user's.
ZAQObjectWidget* makeMacroCalculator(QWidget* parent) {
    // Static, so that the factory outlives the calculators that are given it.
    static const PostWidgetFactory factory;
    auto* calculator = new MacroCalculator(factory, parent, "Macro Calculator");
    calculator->setCaptionText(QUserMsg("Macro Calculator"));
    // The default folder applies when the variable is unset; one that is set but empty still
    // replaces it.
    const QString folder =
        qEnvironmentVariable("YOL_LOCAL_DATA_DIR", ConfigStoreBase::baseInstance()->getMainDir() + "macros");
    for (const char* name : {"cpPolar", "comfortFactors", "compressorPerform", "turbinePerform", "pumpPerform",
                             "liquidTurbPerform", "turboNoise"})
        calculator->loadMacro(folder + "/" + name + ".cse");
    for (const QString& file : QStringUtils::qStringToQStringList(qEnvironmentVariable("TROVPOST_USER_MACROS")))
        calculator->loadMacro(file);
    return calculator;
}

template <class Page>
ZAQObjectWidget* make(QWidget* parent) {
    return new Page(parent);
}

// The name is the key for showCalculator() and pages_, the path in the tree after "/", and the
// text that is translated for the label. Changing it affects callers that pass the name.
const struct Tool {
    QString name;
    const char* icon;
    ZAQObjectWidget* (*make)(QWidget* parent);
} tools[] = {
    {"Macro Calculator", "macrocalc", makeMacroCalculator},
    {"Mesh Calculator", "meshcalc", make<MeshCalculator>},
    {"Function Calculator", "calc", make<Calculator>},
};

class ToolsSelector : public ZAQTreeWgt {
  public:
    explicit ToolsSelector(ToolsWorkspace* workspace)
        : ZAQTreeWgt(workspace, "Tools Selector", {}), workspace_(workspace) {
        setHelpId("Tools Selector");
        treeWidget()->setRootIsDecorated(false);
        for (const Tool& tool : tools) {
            addObject("/" + tool.name);
            setObjectProperties("/" + tool.name, {.label = QUserMsg(tool.name), .icon = yol::getIcon(tool.icon)});
        }
        connect(treeWidget(), &QTreeWidget::itemClicked, this, &ToolsSelector::editObject);
    }

    // Drops the leading "/" that the constructor put before the name: "/Mesh Calculator" becomes
    // "Mesh Calculator".
    void editObject() override { workspace_->showCalculator(currentItem().mid(1)); }

  private:
    ToolsWorkspace* workspace_;
};

} // namespace

ToolsWorkspace::ToolsWorkspace(QWidget* parent)
    : SelectorEditorWorkspace(parent, "Calculators"), selector_(new ToolsSelector(this)), stack_(new QStackedWidget) {
    addToLayout(selector_);
    addToLayout(stack_);
    setCharHeights(5, 45);
}

void ToolsWorkspace::showCalculator(const QString& name) {
    const Tool* tool = std::ranges::find(tools, name, &Tool::name);
    // An unknown name leaves the current page and selection as they are. Without this return, the
    // end pointer would be dereferenced below.
    if (tool == std::end(tools))
        return;
    if (!pages_.contains(name)) {
        ZAQObjectWidget* page = pages_[name] = tool->make(this);
        stack_->addWidget(page);
        addWidget(page);
    }
    selector_->setCurrentItem("/" + name);
    stack_->setCurrentWidget(pages_[name]);
}

void ToolsWorkspace::reset() {
    // findChildren() searches all levels, so it also reaches pages that the stack has taken as its
    // children. Pages not yet made have nothing to clear.
    for (CalculatorPage* page : findChildren<CalculatorPage*>())
        page->clearResults();
}
