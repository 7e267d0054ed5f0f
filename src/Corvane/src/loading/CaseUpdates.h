#pragma once

#include "Corvane/src/store/CaseObjects.h"

namespace yol {

class TROVDIImp;

// The steps by which the object model follows the results of a case: units, expressions, domain groups, wireframe,
// deformation. They only write and mark; the caller updates all objects once at the end.
namespace CaseUpdates {

// Computes what a load has marked. An object that fails is reported.
void updateObjects();

void writeCaseList(); // "Current Case List" of the DATA READER

// The units in which the file is written go into the CASE object. setBaseUnits: the engine works in them from now on.
void takeSolutionUnits(const std::string& caseName, bool setBaseUnits);

// While one lives, the engine takes these for its own units, by the numbers of their quantities, and not those of the
// first file: numbers without units mean what they meant when they were written.
class GivenBaseUnits {
  public:
    explicit GivenBaseUnits(const std::map<int, std::string>& units);
    ~GivenBaseUnits();
    GivenBaseUnits(const GivenBaseUnits&) = delete;
    GivenBaseUnits& operator=(const GivenBaseUnits&) = delete;
};
std::map<int, std::string> getBaseUnits();                   // of now
std::string unitsParameter(int quantity);                    // that tells them
bool canBeBaseUnits(int quantity, const std::string& units); // not for "C", in which nothing can be counted

// The expressions that came with results files, and "Angular Velocity" and "Reference Pressure" of the machine. One
// that is named like an object of the results is renamed, and the user is told.
void takeFileExpressions(const std::string& caseName, const TROVDIImp& results, bool append);
void reportReplacedExpression(const std::string& caseName, const std::string& name, const std::string& ofUser);
// Where an open case defines one too, its definition counts from now on, or what the user has put in its place.
void removeExpressions(const Names& names);
void removeVariables(); // those of cases: those of streamlines and particles come and go with their objects
// The DATA READER tells of this case, and so do the names of expressions where no case is named with them: "Time",
// "Angular Velocity". Nothing for a case that isn't open.
void activateCase(const std::string& caseName);

// "All Domains", "All Immersed Solids" and one group for each case. Returns the paths of all domains.
std::set<std::string> updateDomainGroups();
// Objects whose domain list names a group lose it, or are deleted when they name nothing else.
void removeDomainGroup(const std::string& groupName);

void updateWireframe(bool isNewCase); // a new one is shown in all views
void removeWireframe();               // from the views too

// Which domains are parts of a machine, and of what kind.
void writeTurboComponents(const std::string& caseName, const TROVDIImp& results);

// Moves a case beside the others along the axes for which "Apply X Offset" and its kin are on, and switches them off.
void moveBesideOthers(const std::string& caseName, const std::set<std::string>& domains);

// A scale at which the largest displacement of a moving mesh shows as 6 percent of the model.
void updateDeformation(const TROVDIImp* results);

void tellTimestep(const std::string& caseName, const TROVDIImp& results); // the shown one, to the parts of the case
// An open case shows another timestep: what was read for the one before counts no more.
void followTimestep(const std::string& caseName, const TROVDIImp& results, const std::set<std::string>& domains);
void moveMeshes(const std::string& caseName,
                const std::set<std::string>& domains); // to where they are at that timestep

// Which timesteps a case has, and which files the user has added for them.
void writeTimesteps(ZAQObject& caseObject, const TROVDIImp& results);

} // namespace CaseUpdates

} // namespace yol
