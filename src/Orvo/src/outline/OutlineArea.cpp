/*
 * Builds the outline, expression and calculator pages and connects them with the main window
 * through named commands. The commands that open an object by its path share one route: it picks
 * the page from the object's type, brings that page to the front and passes the object to the
 * editor there in the way Opening asks for. The commands reach the pages later through copied
 * pointers, so the pages must exist for as long as the commands can be run.
 */
#include "Orvo/src/outline/OutlineArea.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/calculators/ToolsWorkspace.h"
#include "Orvo/src/expressions/ExpressionWorkspace.h"
#include "Orvo/src/outline/MainWorkspace.h"
#include "Orvo/src/outline/PostTreePresentation.h"
#include "yol/GuiTrees/TreeView.h"
#include "yol/GuiUtilities/QStringUtils.h"

namespace {

enum class Opening { existing, asNew, afterUpdate };

struct Pages {
    MainWorkspace* outline;
    ExpressionWorkspace* expressions;

    void open(const QString& path, Opening how) const {
        // Editors show these as previews.
        static const QStringList hidden = {"", "/INTERNAL SURFACE GROUP:Meridional Blade Wireframe",
                                           "/INTERNAL POINT CLOUD:Streamline Seed Preview"};
        if (hidden.contains(path))
            return;
        // Upper case makes the comparisons below independent of how the caller writes the type.
        const QString type = QStringUtils::getTypeFromPath(path).toUpper(), name = QStringUtils::getNameFromPath(path);
        if (type.endsWith("VARIABLE")) {
            mainWindow().showPage("Variables");
            if (how == Opening::asNew)
                mainWindow().run("newVariable", name);
            else
                mainWindow().run("editVariable", path);
        } else if (type == "EXPRESSION") {
            // Just asNew is told apart here: with afterUpdate an expression is opened at once, as
            // a variable is above.
            mainWindow().showPage("Expressions");
            how == Opening::asNew ? expressions->editNewExpression(name) : expressions->editExpression(name);
        } else {
            // For a view the page comes to the front, but no editor is opened.
            mainWindow().showPage("Outline");
            if (type != "VIEW")
                openInOutline(path, how);
        }
    }

    // With afterUpdate the workspace opens the editor at its next update instead of now.
    void openInOutline(const QString& path, Opening how) const {
        if (how == Opening::asNew)
            outline->editNewObject(path);
        else if (how == Opening::afterUpdate)
            outline->editOnNextUpdate(path);
        else
            outline->editExistingObject(path);
    }
};

} // namespace

void plugInOutline(MainWindowIF& window) {
    // Pages holds bare pointers, so the copies in the lambdas below all refer to the same two
    // pages.
    const Pages pages = {new MainWorkspace, new ExpressionWorkspace(yol::PostTreePresentation::instance())};
    yol::PostTreePresentation::addStateFormats(pages.expressions->tree());
    auto* tools = new ToolsWorkspace;
    window.addPage(MainWindowIF::panels, "Outline", pages.outline);
    window.addPage(MainWindowIF::panels, "Expressions", pages.expressions);
    window.addPage(MainWindowIF::panels, "Calculators", tools);

    window.provide("editObject", [pages](const QString& path) { pages.open(path, Opening::existing); });
    window.provide("editNewObject", [pages](const QString& path) { pages.open(path, Opening::asNew); });
    window.provide("editOnNextUpdate", [pages](const QString& path) { pages.open(path, Opening::afterUpdate); });
    window.provide("setCurrentView", [pages](const QString& view) { pages.outline->setCurrentView(view); });
    window.provide("newExpression", [pages](const QString&) { pages.expressions->newExpression(); });
    window.provide("showCalculator", [tools](const QString& name) {
        mainWindow().showPage("Calculators");
        tools->showCalculator(name);
    });
    window.provide("resetPanels", [pages, tools](const QString&) {
        pages.outline->editController().clearObjectEditor();
        pages.expressions->reset();
        tools->reset();
    });
}
