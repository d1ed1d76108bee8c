#pragma once

// Two Arabic signs are drawn around the digits that follow them. Where the font doesn't do that
// itself, the sign and its shrunken digits become a finished segment of a placed line.
namespace shaping {

class FenlixImpl;

void layoutSanahSigns(FenlixImpl& engine);
void layoutAyahSigns(FenlixImpl& engine);

}
