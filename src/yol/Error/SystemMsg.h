#pragma once

#include "yol/Error/Messages.h" // holds SystemMsg
