#pragma once

class MainWindowIF;

// The floating tool "Timestep Selector", with the command showTimestepSelector.
void plugInAnimation(MainWindowIF& window);
bool stopRunningAnimation(); // false when none runs
