#pragma once

#include <memory>

namespace yol {

class CaseObserver;

void registerTracks();

// Keeps the materials of the tracks of all cases in the DATA READER's "Particle Track Material List".
std::unique_ptr<CaseObserver> makeTracksObserver();

} // namespace yol
