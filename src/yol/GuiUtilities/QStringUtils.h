#pragma once

#include <map>
#include <QStringList>
#include <set>
#include <string>
#include <utility>
#include <vector>

using QStringVector = std::vector<QString>;
using QStringSet = std::set<QString>;
using QStringMap = std::map<QString, QString>;
using QStringPair = std::pair<QString, QString>;

namespace yol {
// UTF-8 both ways.
inline QString MakeQString(const std::string& text) {
    return QString::fromStdString(text);
}
} // namespace yol

// The text rules of yol::StringUtilities for the GUI, so that both programs split and decode alike.
namespace QStringUtils {

bool isTrue(const QString& text);
QString stringFromBool(bool value); // "On" or "Off"

// Object paths
QString typeNameToPath(const QString& type, const QString& name); // "/TYPE:name"
QString getNameFromPath(const QString& path);                     // of the last component; a singleton's is its type
QString getTypeFromPath(const QString& path);
QStringPair splitRelativePathName(const QString& path);       // parent path and last component
QStringPair splitObjectTypeAndName(const QString& component); // without ":" the text is both
QStringPair splitNameValue(const QString& text);              // without "=" the text is both

// Lists. Items are trimmed; an empty text has none, and empty items in between stay.
QStringVector qStringToQStringVector(const QString& text, QChar separator = ',');
QStringList qStringToQStringList(const QString& text, QChar separator = ',');
QStringVector splitValue(const QString& text, QChar separator = ',');
QStringList splitOutsideQuotes(const QString& text, QChar separator = ','); // the quotes stay
QString qStringVectorToQString(const QStringVector& items, const QString& separator = ",");
// Lists kept as text with commas. isInList: is one of the items in the list, or with `all` each of them?
bool isInList(const QString& list, const QString& items, bool all = false);
void addToList(QString& list, const QString& item);
void removeFromList(QString& list, const QString& item);

QString toTitleCase(const QString& text);                                // "ISO CLIP" gives "Iso Clip"
QString setFileExtension(const QString& file, const QString& extension); // with or without its dot

// Any text as one parameter value, and back. The option is a yol::ZAQSafeConversionOptions.
QString makeStringZAQSafe(const QString& text);
QString getStringFromSafeZAQ(const QString& text, int option = 0);

} // namespace QStringUtils

namespace QStringSetUtils {
QStringSet qStringToQStringSet(const QString& text, QChar separator = ','); // without empty items
QString qStringSetToQString(const QStringSet& items, const QString& separator = ",");
} // namespace QStringSetUtils

namespace QStringMapUtils {
QStringMap createNameValueMap(const QStringList& lines); // of the lines "name = value"
}
