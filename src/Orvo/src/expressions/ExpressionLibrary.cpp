/*
 * Reads and writes the user's expressions, which live in the engine. No copy is held here: a
 * lookup by name fetches the whole map anew, so callers see the current state. Changes, publishing
 * to the host platform and withdrawal go out as commands or parameter settings. The name checks
 * serve the dialog for a new expression, which tests the form of a name first and then whether it
 * is taken.
 */
#include "Orvo/src/expressions/ExpressionLibrary.h"

#include "Orvo/src/base/Names.h"
#include "Orvo/src/expressions/ExpressionPopups.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/NameTypeDialog.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

namespace ExpressionLibrary {

namespace {

bool isPlatformField(const char* type, const QString& name) {
    const QStringVector names = engine().getObjectsByTypeAndPath(type, "/PARAMETERIZATION");
    return std::ranges::find(names, name) != names.end();
}

// In an expression, a name ends with its last letter or digit.
QString withoutEnd(QString name) {
    // Both sides of a comparison pass through here: "abs()" and "abs" end as "abs", and "Foo "
    // meets "Foo". A name without a letter or digit becomes empty.
    while (!name.isEmpty() && !name.back().isLetterOrNumber())
        name.chop(1);
    return name;
}

} // namespace

ParamMap all() {
    return engine().getObjectParamsByPath(paths::expressions, EngineInterface::storedUnits);
}

QString definition(const QString& name) {
    return all().value(name);
}

bool define(const ParamMap& definitions) {
    return engine().runZAQ(EngineInterface::makeZAQ({{paths::expressions, definitions}}));
}

QString platformRole(const QString& name) {
    // A name that is a field of both types counts as output, since that is asked first.
    return isPlatformField("RESPONSE FIELD", name) ? "output" : isPlatformField("INPUT FIELD", name) ? "input" : "";
}

void publish(const QString& name, bool asInput) {
    // The field bears the expression's own name, which is how platformRole() finds it again.
    const QString field = QStringUtils::typeNameToPath(asInput ? "INPUT FIELD" : "RESPONSE FIELD", name);
    engine().setParameters({{"/PARAMETERIZATION" + field, {{"Method", "Expression"}, {"Expression Name", name}}}});
}

void withdraw(const QString& name) {
    engine().sendZAQ(yol::QStringActionBuilder("deleteQZParam").addParam(name).getZAQ());
}

bool isReserved(const QString& name) {
    PostExpressionPopupsData data;
    const auto isSame = [name = withoutEnd(name)](const QString& other) { return withoutEnd(other) == name; };
    for (const auto& items :
         {data.getExpressionNames(), data.getWylFuncNames(), data.getLocatorFuncNames(), data.getConstants()})
        if (std::ranges::any_of(items, isSame, &ExpressionPopupsDataBase::Item::label))
            return true;
    return std::ranges::any_of(reservedNames, isSame);
}

bool isValidExpressionName(const QString& name) {
    const auto isAllowed = [](QChar c) { return c.isLetterOrNumber() || c == ' ' || c == '\t'; };
    // The test for empty has to come first, as front() needs a character. "Flow 2" passes; "2
    // Flow" and "Flow_2" do not.
    return !name.isEmpty() && name.front().isLetter() && std::ranges::all_of(name, isAllowed);
}

std::optional<QString> askNewExpressionName() {
    QString name;
    // The empty name forces a first round. With "Expression 1" and "Expression 2" taken, the third
    // round gives "Expression 3".
    for (int number = 1; name.isEmpty() || isReserved(name); ++number)
        name = "Expression " + QString::number(number);
    while (const auto chosen = NameTypeDialog::getNameType(
               nullptr, {.title = QUserMsg("New Expression"), .name = name, .types = {"Expression"}})) {
        // Kept outside the loop, so that the dialog opens again with the rejected name for the
        // user to correct.
        name = chosen->name;
        if (!isValidExpressionName(name))
            MessageHandler::displayMessage(QUserMsg("\"%1\" is not a valid expression name.").arg(name),
                                           QMessageBox::Warning, QUserMsg("Invalid Expression Name"));
        else if (isReserved(name))
            MessageHandler::displayMessage(
                QUserMsg("Object '%1' already exists\nor it is a reserved name.\nPlease use a different name.")
                    .arg(name),
                QMessageBox::Critical, QUserMsg("Error"));
        else
            return name;
    }
    return {};
}

} // namespace ExpressionLibrary
