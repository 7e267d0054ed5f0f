#pragma once

#include <optional>

class QWidget;

// The dialog for speed, symbols and the making of movies. The number of frames is given for a keyframe animation.
void editAnimationOptions(QWidget* parent, std::optional<int> keyframeLength);
