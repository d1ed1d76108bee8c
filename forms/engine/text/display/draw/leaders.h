#pragma once

#include "forms/engine/text/display/draw/line_drawing.h"

class xqTextDispTab;

// Fills the room of the tab, which that glyph of the line stands for, with its stop's leader.
void DrawLeader(const xqTextDispLine& line, const xqTextDrawRequest& request, std::size_t glyph,
    const xqTextDispTab& tab);
