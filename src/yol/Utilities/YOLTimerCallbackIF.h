#pragma once

#include "yol/Utilities/YOLCallbackTimer.h" // holds YOLTimerCallbackIF
