#include "forms/ui/textedit/text_edit.h"

#include "forms/util/atoms.h"

void RegisterTextEditPanels() { }
void ReleaseTextEditSelectionServer() { }
void EndTextEditSelectionMode(ViewDoc) { }
Atom GetTextSelectionType()
{
    return "PeluTextEditSelection"_atom;
}
