#pragma once

#include "yol/GuiProxy/ParamMap.h"
#include "yol/GuiUtilities/QStringUtils.h"

#include <optional>

// The user's expressions, as the engine keeps them.
namespace ExpressionLibrary {

ParamMap all(); // the definitions by name
QString definition(const QString& name);
// An empty definition deletes the expression. False when the engine refuses; it has then said why.
bool define(const ParamMap& definitions);

// As a parameter of the host platform: "input", "output", or empty.
QString platformRole(const QString& name);
void publish(const QString& name, bool asInput);
void withdraw(const QString& name);

// Does it mean something in an expression: another one, a function, a constant?
bool isReserved(const QString& name);
// A letter, then letters, digits and blanks.
bool isValidExpressionName(const QString& name);
// Until the user gives a valid name that means nothing else in an expression, or cancels.
std::optional<QString> askNewExpressionName();

} // namespace ExpressionLibrary
