#include "forms/ui/authoring/variations/palette_commands.h"

bool CanShowVariationsPalette(ViewDoc)
{
    return false;
}
void ShowVariationsPaletteCommand() { }
