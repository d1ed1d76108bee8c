/*
 * Defines a registration function whose body is empty, so calling it has no effect.
 */
#include "forms/ui/textedit/text_edit.h"

void RegisterTextEditPanels() { }
