#pragma once

#include "yol/System/ChannelCodec.h" // holds ChannelFrame
