#pragma once

#include "forms/fields/textedit/text_edit.h"

// How a context moves itself between the registries. One that is ending there already stays.
void MoveTextContextToEnding(ViewDoc view, PLTSInteractiveContext* context);
void ForgetTextContext(PLTSInteractiveContext* context);
