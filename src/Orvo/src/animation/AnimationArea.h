#pragma once

class MainWindowIF;

// The floating tools "Timestep Selector" and "Animation". Commands: showTimestepSelector; showAnimation, with the path
// of an object to animate or "Timesteps"; animateObject(path), which also plays.
void plugInAnimation(MainWindowIF& window);
