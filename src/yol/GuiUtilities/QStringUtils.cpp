/*
 * Converts text between Qt types and the std::string functions of yol::StringUtilities, which do
 * much of the splitting and the escaping. Quoted lists, title case and file extensions are handled
 * here on QString itself. The list functions build on one another: qStringToQStringList cuts the
 * text, and the vector, set and membership functions start from its result.
 */
#include "yol/GuiUtilities/QStringUtils.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"

#include <QFileInfo>

using yol::MakeQString;
using yol::StringUtilities;

namespace {

QStringPair toPair(const StringUtilities::Halves& halves) {
    return {MakeQString(halves.first), MakeQString(halves.second)};
}

} // namespace

namespace QStringUtils {

bool isTrue(const QString& text) {
    return StringUtilities::isTrue(text.toStdString());
}
QString stringFromBool(bool value) {
    return value ? "On" : "Off";
}

QString typeNameToPath(const QString& type, const QString& name) {
    // Type "PLOT" with name "Up" gives "/PLOT:Up"; with name "PLOT" it gives "/PLOT".
    return name == type ? "/" + type : "/" + type + ":" + name; // as the engine writes it
}
QString getNameFromPath(const QString& path) {
    // Section -1 is what follows the last slash: "/A:b/PLOT:Up" is cut to "PLOT:Up", whose second
    // half is "Up".
    return splitObjectTypeAndName(path.section('/', -1)).second;
}
QString getTypeFromPath(const QString& path) {
    return splitObjectTypeAndName(path.section('/', -1)).first;
}

QStringPair splitRelativePathName(const QString& path) {
    return toPair(StringUtilities::splitPathName(path.toStdString()));
}
QStringPair splitObjectTypeAndName(const QString& component) {
    return toPair(StringUtilities::splitObjectTypeAndName(component.toStdString()));
}
QStringPair splitNameValue(const QString& text) {
    return toPair(StringUtilities::splitNameValue(text.toStdString()));
}

QStringList qStringToQStringList(const QString& text, QChar separator) {
    QStringList items;
    // The separator must be a Latin-1 character, since toLatin1 turns others into a null
    // character.
    for (const std::string& item : StringUtilities::stringToVector(text.toStdString(), separator.toLatin1()))
        items << MakeQString(item);
    return items;
}

QStringVector qStringToQStringVector(const QString& text, QChar separator) {
    const QStringList items = qStringToQStringList(text, separator);
    return {items.begin(), items.end()};
}

QStringVector splitValue(const QString& text, QChar separator) {
    return qStringToQStringVector(text, separator);
}

QStringList splitOutsideQuotes(const QString& text, QChar separator) {
    // The list below starts with one empty item, so without this return a blank text would give
    // one item instead of none.
    if (text.trimmed().isEmpty())
        return {};
    QStringList items{""};
    bool isQuoted = false;
    for (const QChar c : text) {
        // The flag flips at each quote, and a separator counts only while it is off: a,"b,c",d
        // gives the three items a, "b,c" and d. After a quote that is never closed, nothing more
        // is split.
        isQuoted = isQuoted != (c == '"');
        if (c == separator && !isQuoted)
            items << "";
        else
            items.last() += c;
    }
    for (QString& item : items)
        item = item.trimmed();
    return items;
}

QString qStringVectorToQString(const QStringVector& items, const QString& separator) {
    return QStringList(items.begin(), items.end()).join(separator);
}

bool isInList(const QString& list, const QString& items, bool all) {
    const QStringList listed = qStringToQStringList(list), wanted = qStringToQStringList(items);
    const auto found = std::ranges::count_if(wanted, [&](const QString& item) { return listed.contains(item); });
    // With the list "a,b" and the items "b,c", one of two is found: true by default, false with
    // `all`. When nothing is wanted the answer is false, even with `all`.
    return found > 0 && (!all || found == wanted.size());
}

void addToList(QString& list, const QString& item) {
    std::string text = list.toStdString();
    StringUtilities::addToList(text, item.toStdString());
    list = MakeQString(text);
}

void removeFromList(QString& list, const QString& item) {
    std::string text = list.toStdString();
    StringUtilities::removeFromList(text, item.toStdString());
    list = MakeQString(text);
}

QString toTitleCase(const QString& text) {
    QString title = text.toLower();
    // Only white space starts a new word, so "ISO-CLIP" gives "Iso-clip".
    for (qsizetype i = 0; i < title.size(); ++i)
        if (i == 0 || title[i - 1].isSpace())
            title[i] = title[i].toUpper();
    return title;
}

QString setFileExtension(const QString& file, const QString& extension) {
    const QString old = QFileInfo(file).suffix();
    // Only the last suffix goes, with its dot: "a.tar.gz" and "zip" give "a.tar.zip". An empty
    // extension just removes the old one.
    const QString stem = old.isEmpty() ? file : file.chopped(old.size() + 1);
    return stem + (extension.startsWith('.') || extension.isEmpty() ? "" : ".") + extension;
}

QString makeStringZAQSafe(const QString& text) {
    return MakeQString(StringUtilities::makeStringZAQSafe(text.toStdString()));
}

QString getStringFromSafeZAQ(const QString& text, int option) {
    const auto conversion = static_cast<yol::ZAQSafeConversionOptions>(option);
    return MakeQString(StringUtilities::getStringFromSafeZAQ(text.toStdString(), conversion));
}

} // namespace QStringUtils

QStringSet QStringSetUtils::qStringToQStringSet(const QString& text, QChar separator) {
    const QStringList items = QStringUtils::qStringToQStringList(text, separator);
    QStringSet set(items.begin(), items.end());
    // The set has already merged equal items, so one erase removes every empty one.
    set.erase("");
    return set;
}

QString QStringSetUtils::qStringSetToQString(const QStringSet& items, const QString& separator) {
    // Items come out in the sorted order of the set, not in that of the text they were read from.
    return QStringList(items.begin(), items.end()).join(separator);
}

QStringMap QStringMapUtils::createNameValueMap(const QStringList& lines) {
    QStringMap map;
    // A line without "=" has to be skipped, because splitNameValue would return it as both name
    // and value. When a name comes twice, the later line wins.
    for (const QString& line : lines)
        if (line.contains('=')) {
            const auto [name, value] = QStringUtils::splitNameValue(line);
            map[name] = value;
        }
    return map;
}
