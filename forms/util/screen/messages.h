#pragma once

#include "forms/host/resources/ui_strings.h"

// The user-interface string with the text in the place of its "%1".
inline CAS::Text MakeMessageWith(UIStringId message, const CAS::Text& text)
{
    CAS::Text whole = MakeUIStringText(message);
    whole.replaceCString("%1", text);
    return whole;
}
