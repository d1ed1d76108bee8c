#pragma once

#include "forms/engine/fonts/font_encodings.h"

// Whether the host can show a writing script. Here script -1 is none.

std::int32_t ScriptForCodePage(std::int32_t codePage); // of the font engine
std::int32_t ScriptForEncoding(const xqFontEncoding& encoding);
std::int32_t ScriptForCharacter(char32_t character);

// The host is asked once for each script.
bool IsScriptSupported(std::int32_t script);
bool IsCharacterScriptSupported(char32_t character);

// Raise the warning that tells what is missing, FontError::noJapanese to noScriptSupport, unless
// nothing is.
void CheckScript(std::int32_t script);
void checkFontScripts(TpxFont font); // all that it has code pages of
