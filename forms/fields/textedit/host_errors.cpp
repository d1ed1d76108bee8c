/*
 * Turns caught exceptions into error codes of the host. An engine error is first looked up among
 * those about missing language support, and its message text is registered with the host only when
 * that finds nothing. A framework error goes by its text at once.
 */
#include "forms/fields/textedit/host_errors.h"

#include "forms/engine/fonts/font_error_ids.h"
#include "forms/engine/text/text_error_ids.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

namespace {

std::int32_t errorWithText(const std::string& text)
{
    constexpr std::int32_t always = 4;
    // Without a text there is nothing to register, so the general code stands in.
    return text.empty() ? errFailed : PeluSupport.registerErrorString(always, text.c_str());
}

}

std::int32_t MapEngineErrorToHostError(const xqException& error)
{
    constexpr std::pair<std::uint16_t, std::int32_t> known[]
        = {{FontError::noScriptSupport, errNoScriptSupport}, {FontError::noJapanese, errNoJapanese},
            {FontError::noKorean, errNoKorean},
            {FontError::noSimplifiedChinese, errNoSimplifiedChinese},
            {FontError::noTraditionalChinese, errNoTraditionalChinese},
            {TextError::languageSupportMissing, errNoScriptSupport}};
    for (const auto& [message, code] : known)
        if (error.hasMessageId(message))
            return code;
    // The 0 makes EngineErrorToHostError go on to the message text.
    return 0;
}

std::int32_t EngineErrorToHostError(const xqExFull& error)
{
    if (const std::int32_t code = MapEngineErrorToHostError(error))
        return code;
    return errorWithText(
        NewASTextFromXQString(error.getMessageText()).getBytesCopy(CAS::TextFormat::platform));
}

std::int32_t NEFErrorToHostError(const NEF_T_NMT::CNEFError& error)
{
    return errorWithText(error.what());
}
