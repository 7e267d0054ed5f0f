#pragma once

#include "yol/Utilities/ZAQPathUtilities.h" // holds PathUtils
