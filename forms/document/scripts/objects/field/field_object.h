#pragma once

#include "pellumo/api/types.h"

class CPDField;
class CWidget;

// Objects of class "Field". Each belongs to its field or widget, is the same as long as that lives,
// and is "Dead" afterwards. Null without a field or widget.

ScriptObject GetFieldObject(ScriptContext context, CPDField* field);
// For one widget of its field alone.
ScriptObject GetWidgetObject(ScriptContext context, CWidget* widget);
