/*
 * Turns an error raised by the font engine into an engine message and throws that in its place.
 * WithFontEngine catches the error and passes it to ThrowFontEngineError, which chooses the
 * message by the error's id and adds the name of the font, character map or encoding concerned.
 * The getters share one check of component and id before they touch the error's subject.
 */
#include "forms/engine/fonts/font_errors.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/fonts/font_error_ids.h"

using NEF_T_NMT::CNEFError;

namespace {

// The subject is an untyped pointer whose real type depends on the id, so it is given out only
// when the id is the expected one. Otherwise the casts in the callers would misread it.
void* subjectOf(const CNEFError& error, TpxErrorID id)
{
    const NEFErrorInterface* engineError = GetFontEngineError(error);
    return engineError && TpxErrorID{engineError->GetID()} == id ? GetNEFErrorSubject(error)
                                                                 : nullptr;
}

xqString nameOf(const CNEFError& error, TpxErrorID id)
{
    const auto* name = static_cast<const char*>(subjectOf(error, id));
    return name ? name : "";
}

[[noreturn]] void throwAbout(std::uint16_t messageId, const CNEFError& error, const xqString& name)
{
    ThrowEngineMessage(xqMessage::collecting(messageId)
                           .addParam(error.what())
                           .addParam(name.isEmpty() ? "unknown" : name.view()));
}

}

void ThrowFontEngineError(const CNEFError& error)
{
    const NEFErrorInterface* engineError = GetFontEngineError(error);
    // An error of another component counts as `other` and so ends in the default branch, which
    // passes on its text alone.
    switch (engineError ? TpxErrorID{engineError->GetID()} : TpxErrorID::other) {
    case TpxErrorID::font: {
        const TpxRef font = GetFontEngineErrorFont(error);
        throwAbout(FontError::fontFailed, error, font ? Tpx().fontDict.GetFontName(font) : "");
    }
    // No break is needed between these cases, because throwAbout doesn't return.
    case TpxErrorID::cmap:
        throwAbout(FontError::characterMapFailed, error, GetFontEngineErrorCMapName(error));
    case TpxErrorID::encoding:
        throwAbout(FontError::encodingFailed, error, GetFontEngineErrorEncodingName(error));
    default:
        ThrowEngineMessage(xqMessage::collecting(FontError::textFailed).addParam(error.what()));
    }
}

const NEFErrorInterface* GetFontEngineError(const CNEFError& error)
{
    return error.get() && std::string_view(error.get()->GetComponent()) == tpxComponent
        ? error.get()
        : nullptr;
}

void* GetNEFErrorSubject(const CNEFError& error)
{
    return error.get() ? error.get()->GetErrorInfo() : nullptr;
}

TpxRef<TpxFont> GetFontEngineErrorFont(const CNEFError& error)
{
    return TpxRef<TpxFont>::share(static_cast<TpxFont>(subjectOf(error, TpxErrorID::font)));
}

xqString GetFontEngineErrorCMapName(const CNEFError& error)
{
    return nameOf(error, TpxErrorID::cmap);
}

xqString GetFontEngineErrorEncodingName(const CNEFError& error)
{
    return nameOf(error, TpxErrorID::encoding);
}
