#pragma once

#include "yol/ZAQCore/StateChangeObserver.h" // holds CameraPositionUpdaterIF
