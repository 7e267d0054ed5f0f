#pragma once

#include "yol/Expressions/ExpressionProgram.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace yol::expressions {

// Resolves names, checks units and makes the steps that compute the texts. Throws expressions::error.
// `name`: see ExpressionEvaluator. `boundNames`: names that the caller has values for, with their dimensions.
std::shared_ptr<const ExpressionProgram::Code> compile(const std::vector<std::string>& texts, const std::string& name,
                                                       const std::map<std::string, UnitDimensions>& boundNames);

} // namespace yol::expressions
