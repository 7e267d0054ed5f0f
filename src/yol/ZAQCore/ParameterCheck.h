#pragma once

#include <string>

namespace yol {

class ZAQObject;

// Tells what the type definitions have against a line of a text: the type has no such parameter, the value is none of
// its choices, or it names a colour map, a coordinate frame … that doesn't exist. The value counts all the same. Each
// fault is told once in a command, and a batch run fails by those of its own commands. States and results may come from
// other releases: they are taken as far as they are understood.
void checkParameter(const ZAQObject& object, const std::string& parameter, const std::string& value, bool isCommand);

// A domain, region … that its case lacks, which is told: only a load makes those. As an object it would be taken for a
// part of the results by all that works on them.
bool isUnknownPart(const ZAQObject& named);

// The results tell in which domains their regions lie, and a text can't change that. Where it names others, that is
// told.
bool isToldByResults(const ZAQObject& object, const std::string& parameter, const std::string& value);

// An object that a command makes where nothing looks at it, such as a title page within the report.
void checkPlace(const ZAQObject& object);

void warnOfMissingCalculation(const std::string& calculation, const std::string& type); // once

} // namespace yol
