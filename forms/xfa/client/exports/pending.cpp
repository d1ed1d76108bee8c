#include "forms/xfa/client/exports/swf_widgets.h"

// No annotation plays SWF content that talks to the form's scripts.
std::int32_t XFACallSWFWidgetScript(PDDoc, PDAnnot, ScriptValue, ScriptValue, ScriptValue*)
{
    return 0;
}
