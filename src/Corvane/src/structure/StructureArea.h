#pragma once

#include <memory>

namespace yol {

class CaseObserver;

// Lets a USER SURFACE with the option "VORYN" show a model of the structural solver (see VorynGeometry.h).
void registerStructure();

// Brings the models of a state onto their boundaries, which may have moved on.
std::unique_ptr<CaseObserver> makeStructureObserver();

} // namespace yol
