#pragma once

#include "yol/Error/ProgressReporting.h" // holds ProgressAbortMode
