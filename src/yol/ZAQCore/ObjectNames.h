#pragma once

#include "yol/Error/UserMsg.h"

#include <set>
#include <string>
#include <vector>

namespace yol {

class ZAQObject;

// Where a name stands.
struct NamePlace {
    std::string kind = {};     // category or type of the objects that the place asks for; empty: any. Of several
                               // the best comes first: "surface, geometry" takes a line where no surface has the name
    std::string casePath = {}; // parts of other cases don't count here; empty: those of all cases do
};

// What a name means, for every text that names objects:
//
//     /PLANE:Outlet    a path always means itself
//     PLANE:Outlet     with a type: the object of that type
//     Outlet           the one object of the kind that the place asks for
//
// Of several, the user's own comes before parts of the results, and those of the active case come before others; then
// the oldest counts. So a name that the user has given goes on meaning the same when results bring it too. Where any
// kind will do, a plot comes before the variable whose name it has. Where a variable is asked for, that of the results
// comes before the user's, which only stands in for it.
//
// Null for what doesn't exist. A path or type may lead to an object of another kind: the caller tells the user.
//
// What a parameter asks for stands in its type's rules ("Refers To"), what a function on a location asks for in the
// table of LocatorFunctions.cpp.
ZAQObject* findNamedObject(const std::string& text, const NamePlace& place = {});

// The same where several cases stand side by side: a name that means a part of the results means that of each case.
std::vector<ZAQObject*> findNamedInEachCase(const std::string& text, const std::string& kind);

bool isOfKind(const ZAQObject& object, const std::string& kind); // or of one of several

// The text about a name that means none of that kind, and those that may have been meant.
UserMsg describeUnknownObject(const std::string& name, const std::string& kind, const UserMsg& text);

// Tells the user which of these new objects have the name of another that could be meant in the same places.
void warnOfSharedNames(const std::set<std::string>& newPaths);

// What users make, and its parts: not what results bring, and not what the program itself needs. The object may be one
// that is yet to be made.
bool isUsersOwn(const std::string& path);

// Of the case that an object is or lies in, by its path; else empty.
std::string getPathOfCase(const std::string& path);
std::string getActiveCasePath(); // "" without results; within OwnCases the first of these

// The kind that a parameter's rules ask for: "Refers To"; "" for an unknown parameter.
std::string getKindOf(const ZAQObject& object, const std::string& parameter);

} // namespace yol
