/*
 * Builds the rows of six text items and keeps the annotation token in each text in step with its
 * switch and type. All items exist from the start, and "Text Item Active" decides which are shown;
 * the buttons "More" and "Fewer" only edit these switches. The other rows style the numbers that
 * are drawn elsewhere.
 */
#include "Orvo/src/widgets/FormatWidgets.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiWidgets/TextWidgets.h"

namespace {

constexpr int textItemCount = 6;
const QString token = "<aa>"; // where the engine puts the annotation

const QStringMap prefixes = {{"Expression", "Expression ="},  {"Timestep", "Timestep ="},
                             {"Time Value", "Time Value ="},  {"Filename", "Filename:"},
                             {"File Date", "File Date:"},     {"File Time", "File Time:"},
                             {"Crank Angle", "Crank Angle ="}};

// The user's own words stay; a prefix that was put there gives way to that of the new type.
QString withAnnotation(const QString& text, const QString& type) {
    // "Timestep = <aa>" leaves "Timestep =", which is one of the prefixes, so a change to
    // "Filename" gives "Filename: <aa>". "Speed <aa>" leaves "Speed", which is the user's, and
    // stays.
    const QString words = QString(text).remove(token).simplified();
    const bool isGenerated =
        words.isEmpty() || std::ranges::count(prefixes, words, &QStringMap::value_type::second) > 0;
    // A text that is the token alone stays without a prefix, while an empty one gets the prefix of
    // the type.
    if (isGenerated && text != token && prefixes.contains(type))
        return prefixes.at(type) + ' ' + token;
    // "Speed" and "Speed " both become "Speed <aa>"; a token that is already there is not added
    // twice, wherever it stands.
    return text.contains(token) ? text : text + (text.endsWith(' ') ? "" : " ") + token;
}

// Serves both the switch and the type. The text is decoded before the change and encoded again
// after it. Switching off removes the token but keeps a prefix such as "Timestep =", which is
// recognised when the annotation is switched on again.
void followAnnotation(const Values& values) {
    QString text = QStringUtils::getStringFromSafeZAQ(values["Text String"]);
    text = values.isOn("Embed Auto Annotation") ? withAnnotation(text, values["Auto Annotation Type"])
                                                : text.remove(token).trimmed();
    values.set("Text String", QStringUtils::makeStringZAQSafe(text));
}

void addTextItem(const Rows& item) {
    const QString type = "Auto Annotation Type", automatic = "Auto Annotation Use Automatic Number Formatting";
    item.add<StringParamWgt>("Text String", {}, StringOptions{.freeText = true});
    const Rows annotation = item.checkGroup("Embed Auto Annotation");
    annotation.onEdit(followAnnotation);
    annotation.row(type, "Type").onEdit(followAnnotation);
    annotation.add<ComboParamWgt>("Auto Annotation Filename Format", "Format")
        .choices({"Entire Path", "Filename Only"})
        .shownIf(is(type, "Filename"));
    // The choices are suggestions: the user may type another format from the characters in the
    // pattern.
    annotation
        .add<ComboParamWgt>("Auto Annotation File Date Format", "Format",
                            ComboOptions{.editable = true, .pattern = "[DMY :,/.]*"})
        .choices({"DD/MM/YY", "DD MMM YY", "DD MMMM YYYY", "MMMM DD, YYYY"})
        .shownIf(is(type, "File Date"));
    annotation
        .add<ComboParamWgt>("Auto Annotation File Time Format", "Format",
                            ComboOptions{.editable = true, .pattern = "[hHmst :,/.]*"})
        .choices({"h:m:s t", "H:m:s", "h:m t", "H:m"})
        .shownIf(is(type, "File Time"));
    annotation.add<ExpressionParamWgt>("Auto Annotation Expression", "Expression").shownIf(is(type, "Expression"));
    // Only these three types offer a number format, and the precision can be set only while the
    // automatic one is off.
    const Rows number = annotation.section().shownIf(isOneOf(type, {"Expression", "Time Value", "Crank Angle"}));
    number.row(automatic, "Determine the number format automatically");
    number.add<FloatFormatParamWgt>("Auto Annotation Float Format", "Precision", 30).enabledIf(!isOn(automatic));
}

bool isActive(const ParamWgt* item) {
    return QStringUtils::isTrue(item->getValue());
}

} // namespace

QString textItemPath(int number) {
    return "/TEXT ITEM:Text Item " + QString::number(number);
}

void addTextItems(const Rows& rows) {
    std::vector<ParamWgt*> switches;
    for (int number = 1; number <= textItemCount; ++number) {
        const Rows item = rows.ofChild(textItemPath(number)).section().shownIf(isOn("Text Item Active"));
        // The switch is a hidden row, so it has a widget that the buttons can read and edit.
        switches.push_back(&item.hidden("Text Item Active").as<ParamWgt>());
        addTextItem(item);
    }
    // The lambdas copy the vector, since they are called after this function has returned; the
    // widgets it points to must outlive them.
    const auto activeCount = [switches] { return std::ranges::count_if(switches, isActive); };
    const Rows buttons = rows.sideBySide();
    // Takes the first inactive item, and "Fewer" the last active one: with 1, 2 and 4 shown,
    // "More" adds 3 and "Fewer" removes 4. The result of the search is dereferenced unchecked, so
    // the button relies on being disabled when all six are active.
    buttons.button("More", [switches] { (*std::ranges::find_if_not(switches, isActive))->edit("On"); })
        .bare()
        .enabledIf({[activeCount](const Values&) { return activeCount() < textItemCount; }});
    buttons.button("Fewer", [switches] { (*std::find_if(switches.rbegin(), switches.rend(), isActive))->edit("Off"); })
        .bare()
        .enabledIf({[activeCount](const Values&) { return activeCount() > 1; }});
}

void addNumberStyle(const Rows& rows) {
    rows.row("Text Height").range(0, 1).slider(0, 1);
    rows.row("Font", "Text Font");
    rows.row("Text Colour Mode", "Color Mode");
    rows.row("Text Colour", "Text Color").shownIf(is("Text Colour Mode", "User Specified"));
}
