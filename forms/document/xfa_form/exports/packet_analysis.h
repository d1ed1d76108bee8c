#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// Entries 44 and 45 of the XFA table: what the stored form of a document is, without opening it. A
// document is read once, unless its packets can't be loaded.

bool XFAAnalyzeXFAPackets(PDDoc document); // whether it has packets that load
std::int16_t XFARequiresDynamicRendering(PDDoc document);
void ForgetXFAPacketAnalysis(PDDoc document); // when it closes
