#pragma once

#include "yol/AbstractDataModels/TreeModelObserver.h" // holds TreeModelChange
