#pragma once

#include "forms/engine/shaping/fenlix/log/edit_log.h"

namespace shaping {

// After any mapping they are sorted, none is empty, and none overlaps or touches another.
using RangeList = std::vector<LogRange>;

void MapCharRangesToGlyphs(const EditLog& log, RangeList& ranges, int from = 0);
void MapGlyphRangesToChars(const EditLog& log, RangeList& ranges, int from, int to);

// The characters that were replaced together with this one, if it was.
std::optional<LogRange> CharRangeOfReplacement(const EditLog& log, int character);

// In the order of the glyphs.
enum class CaretMove { previous, next, first, last };

// Position and direction stay as they are when there is no such stop.
bool FindCaretStop(const EditLog& log, CaretMove move, LogPosition& character, bool& reversed);

}
