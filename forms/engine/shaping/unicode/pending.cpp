#include "forms/engine/shaping/unicode/text_environment.h"

// The system tells nothing yet of its text encoding and its keyboards.
namespace shaping {

ScriptCode GetSystemScript(bool system)
{
    return system ? ScriptCode::roman : ScriptCode::unknown;
}

ScriptCode GetRightToLeftKeyboardScript()
{
    return ScriptCode::arabic;
}

}
