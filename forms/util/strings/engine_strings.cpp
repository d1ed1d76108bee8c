/*
 * Converts between engine strings and form texts by way of a host text, with UTF-8 on the engine's
 * side.
 */
#include "forms/util/strings/engine_strings.h"

FormString NewFormStringFromXQString(const xqString& text)
{
    return FormString::fromText(NewASTextFromXQString(text).handle());
}

xqString XQStringFromFormString(const FormString& text)
{
    return xqString{text.toText().utf8()};
}

CAS::Text NewASTextFromXQString(const xqString& text)
{
    return CAS::Text::fromUTF8(text.view());
}
