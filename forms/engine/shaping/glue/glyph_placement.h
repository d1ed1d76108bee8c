#pragma once

class xqTextDispLineBase;

// Give a line the glyphs, placements and clusters of what the engine has just made of it.
namespace shaping {

class FenlixImpl;

void PlaceInLogicalOrder(FenlixImpl& engine, xqTextDispLineBase& line);
void PlaceInVisualOrder(
    FenlixImpl& engine, xqTextDispLineBase& line); // adds to the engine's edit log

}
