#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/fonts/font_engine.h"
#include "pellumo/api/framework_error.h"

// The error as one of the engine, FontError::fontFailed to textFailed.
[[noreturn]] void ThrowFontEngineError(const NEF_T_NMT::CNEFError& error);

// Runs calls of the font engine, whose errors leave as those of the engine.
template <class Calls> decltype(auto) WithFontEngine(Calls&& calls)
{
    try {
        return calls();
    } catch (const NEF_T_NMT::CNEFError& error) {
        ThrowFontEngineError(error);
    }
}

// Null for an error of another component.
const NEFErrorInterface* GetFontEngineError(const NEF_T_NMT::CNEFError& error);
void* GetNEFErrorSubject(const NEF_T_NMT::CNEFError& error);

// Null or empty when the error is about no such thing.
TpxRef<TpxFont> GetFontEngineErrorFont(const NEF_T_NMT::CNEFError& error);
xqString GetFontEngineErrorCMapName(const NEF_T_NMT::CNEFError& error);
xqString GetFontEngineErrorEncodingName(const NEF_T_NMT::CNEFError& error);
