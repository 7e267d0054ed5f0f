#pragma once

#include "Corvane/src/gradients/GradientTask.h"
#include "Corvane/src/gradients/SectorCopies.h"
#include "Corvane/src/sides/PeriodicNodes.h"

namespace yol {

// Domains that repeat: behind their sides lie copies of them, which tell how a field goes on.

// Of domains with a single layer of cells. Null when there are none.
std::shared_ptr<const SectorCopies> findSectorCopies(const GradientTask& task);
// The gradients in the domains that have copies.
void calculateWithCopies(const SectorCopies& copies, const GradientTask& task,
                         std::vector<TripletYOLVector>& gradients);

// For each domain that repeats all around an axis, how some of its copies lie: spread evenly, with itself.
std::vector<std::vector<Turn>> findCopiesAroundAxis(const GradientTask& task);

// None where the values don't go on.
std::shared_ptr<const PeriodicNodes> findPeriodicNodes(const GradientTask& task);
// The gradients at periodic sides, and around the axis where these meet.
void calculateAtPeriodicSides(const GradientTask& task, std::vector<TripletYOLVector>& gradients);

} // namespace yol
