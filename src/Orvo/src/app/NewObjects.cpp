// Names for new objects, and the figures.

#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/app/Areas.h"
#include "Orvo/src/base/PostNameValidator.h"
#include "Orvo/src/expressions/ExpressionLibrary.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NameTypeDialog.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

using namespace QStringUtils;

namespace {

// For the dialog when no type is given. The chosen text goes into the object's path as it is, so
// these are the engine's keywords, "COLOUR MAP" with its British spelling. Figures and expressions
// are missing because newObject turns to other code for them before it opens this dialog.
const QStringList insertTypes = {"CHART",
                                 "CLIP PLANE",
                                 "COLOUR MAP",
                                 "COMMENT",
                                 "CONTOUR",
                                 "COORDINATE FRAME",
                                 "INSTANCE TRANSFORM",
                                 "ISOSURFACE",
                                 "LEGEND",
                                 "LINE",
                                 "PARTICLE TRACK",
                                 "PLANE",
                                 "POINT",
                                 "POINT CLOUD",
                                 "POLYLINE",
                                 "STREAMLINE",
                                 "SURFACE GROUP",
                                 "SURFACE OF REVOLUTION",
                                 "TABLE",
                                 "TEXT",
                                 "TURBO SURFACE",
                                 "TURBO LINE",
                                 "USER SURFACE",
                                 "VECTOR",
                                 "VOLUME"};

// Refuses names that the expression library reserves. Only the last part of the path is looked at,
// which is the name itself.
struct FreeNames : yol::PostNameValidator {
    bool isValid(const yol::ZAQPath& path) const override {
        return !ExpressionLibrary::isReserved(yol::MakeQString(path.getLastName()));
    }
};

// A figure of what the current viewport shows, or of the view that is named.
void createView(AppWindow& window, const QString& title, const QString& source) {
    // Kept from one figure to the next while the program runs, and changed only when the dialog is
    // confirmed.
    static bool copiesObjects = true;
    QGroupBox option(QUserMsg("Make copies of objects"));
    auto* meaning = new QLabel;
    (new QVBoxLayout(&option))->addWidget(meaning);
    option.setCheckable(true);
    option.setChecked(copiesObjects);
    const auto explain = [meaning](bool copies) {
        meaning->setText(QUserMsg(copies ? "All objects shown in the figure will be copied"
                                         : "Only camera and object visibility will be stored"));
        // An unchecked group box disables what is in it. The label has to stay readable then, as
        // it explains the unchecked state too.
        meaning->setEnabled(true);
    };
    // The box was set before the connection exists, so the first text must be written by hand.
    explain(copiesObjects);
    QObject::connect(&option, &QGroupBox::toggled, explain);

    const FreeNames validator;
    const auto chosen = NameTypeDialog::getNameType(&window, {.title = title,
                                                              .name = engine().getUniqueObjectName("VIEW", "Figure"),
                                                              .types = {"View"},
                                                              .validator = &validator,
                                                              .extra = &option});
    if (!chosen)
        return;
    copiesObjects = option.isChecked();
    // When a figure is duplicated, its view must be current before the new one is generated, which
    // is made from what is shown. An empty source keeps the current view.
    if (!source.isEmpty())
        ViewUtilities::setView(source);
    ViewUtilities::generateNewView(typeNameToPath("VIEW", chosen->name), copiesObjects);
    ViewUtilities::setView(chosen->name);
    window.showPage("3D Viewer");
}

// Without a type the user chooses one.
void newObject(AppWindow& window, const QString& type) {
    // Menus say "Color Map", the engine "COLOUR MAP". Both spellings, in upper or lower case, end
    // up as the latter.
    const QString keyword = type.toUpper().replace("COLOR MAP", "COLOUR MAP");
    if (keyword == "VIEW" || keyword == "FIGURE")
        return createView(window, QUserMsg("Insert Figure"), {});
    if (keyword == "EXPRESSION") // whose names have rules of their own
        return window.run("newExpression");
    // The name for the user: "CLIP PLANE" in capitals becomes title case, "Clip Plane" is kept as
    // it came, and a colour map gets the American spelling.
    const QString shown = keyword == "COLOUR MAP" ? "Color Map" : type == keyword ? toTitleCase(type) : type;
    const FreeNames validator;
    if (!type.isEmpty())
        engine().getUniqueObjectName(keyword, shown); // the dialog would wait for it, and the name is typed meanwhile
    // Has to follow the wait for the engine and come right before the dialog, so that what was
    // typed during that wait isn't lost.
    window.run("takeInput");
    const auto chosen = NameTypeDialog::getNameType(
        &window, {.title = type.isEmpty() ? QUserMsg("Insert") : QUserMsg("Insert %1").arg(QUserMsg(shown)),
                  .types = type.isEmpty() ? insertTypes : QStringList{shown},
                  .validator = &validator});
    if (chosen)
        window.editNewObject(typeNameToPath(type.isEmpty() ? chosen->type : keyword, chosen->name));
}

// Those that were copied for the figure, still exist, and belong to no other figure.
QStringList findOwnObjects(const QString& figure) {
    // This is a copy that maps each figure to its list, so erasing from it changes nothing in the
    // engine. A figure without a list gets an empty one here, and the result is empty.
    QStringMap lists = engine().getParamForAllObjects("Local Object List");
    QStringList own = qStringToQStringList(lists[figure]);
    // Must come before the search below: otherwise each object would be found in the figure's own
    // list and none would remain. If Figure 1 lists A and B, and Figure 2 lists B, only A belongs
    // to Figure 1 alone.
    lists.erase(figure);
    own.removeIf([&lists](const QString& path) {
        return !engine().doesObjectExist(path) ||
               std::ranges::any_of(lists, [&path](const auto& other) { return isInList(other.second, path); });
    });
    return own;
}

void deleteView(const QString& name) {
    if (ViewUtilities::isADefaultView(name))
        return;
    const QString figure = typeNameToPath("VIEW", name);
    const QStringList own = findOwnObjects(figure);
    QStringList listing;
    // At most four lines: three names, and "etc." in place of the fourth. Five objects give three
    // names and "etc."; three objects give just their names.
    for (const QString& path : own.mid(0, 4))
        listing << "    " + (listing.size() < 3 ? getNameFromPath(path) : QUserMsg("etc.").str());
    // In the order of the buttons below, as the answer is the index of the button.
    enum Answer { yes, no, cancel };
    const int answer =
        own.isEmpty()
            ? no
            : MessageHandler::ask(QUserMsg("Deleting %1").arg(name),
                                  QUserMsg("Would you like to delete locally copied\nobjects for figure '%1'?\n\n%2")
                                      .arg(name)
                                      .arg(listing.join(",\n")),
                                  {QUserMsg("Yes"), QUserMsg("No"), QUserMsg("Cancel")});
    if (answer != cancel)
        engine().setParameters({}, QStringList{figure} + (answer == yes ? own : QStringList()));
}

} // namespace

// Makes these functions known to the window as commands. The menu entry "newObject Clip Plane"
// arrives here with "Clip Plane" as its type. The lambdas keep a reference to the window, which
// must outlive them.
void plugInNewObjects(AppWindow& window) {
    window.provide("newObject", [&window](const QString& type) { newObject(window, type); });
    window.provide("deleteView", deleteView);
    window.provide("duplicateView",
                   [&window](const QString& name) { createView(window, QUserMsg("Duplicate %1").arg(name), name); });
}
