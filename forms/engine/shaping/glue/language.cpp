/*
 * Passes words to the host's hyphenator and reads back the ways to break them. `create` builds a
 * chain of host handles, manager, provider and service, and `createHyphenation` asks the service
 * for a word, which gives one more handle that `nextAlternative` steps through. Text crosses to
 * the host as UTF-16 in the machine's byte order, with its length in bytes.
 */
#include "forms/engine/shaping/glue/language.h"

#include "forms/engine/base/unicode.h"

#include <bit>
#include <cstring>

namespace {

constexpr UTF16Order platformOrder
    = std::endian::native == std::endian::little ? UTF16Order::littleEndian : UTF16Order::bigEndian;

xqString readText(SpellerHandle handle)
{
    // Counts bytes, not UTF-16 units: a text of 3 units comes with 6.
    std::uint32_t length = 0;
    const char16_t* text = SpellerPrivateHFT.getSpellerText(handle, &length);
    return xqString(UTF16ToUCS4({reinterpret_cast<const char*>(text), length}, platformOrder));
}

}

void ReleaseSpellerHandle::operator()(SpellerHandle handle) const
{
    if (SpellerPrivateHFT)
        SpellerPrivateHFT.releaseSpellerHandle(handle);
}

std::optional<OMRAHyphenAlternative> OMRALangHyphenation::nextAlternative()
{
    if (!handle_)
        return std::nullopt;
    SpellerHandle first = nullptr, second = nullptr;
    SpellerBreakKind kind{};
    const bool found = SpellerPrivateHFT.nextHyphenation(handle_.get(), &first, &second, &kind);
    // Owned before `found` is looked at, so both are released on either way out, after `readText`
    // has made its strings.
    const OwnedSpellerHandle texts[] = {OwnedSpellerHandle(first), OwnedSpellerHandle(second)};
    if (!found)
        return std::nullopt;
    return OMRAHyphenAlternative{readText(first), readText(second),
        kind == SpellerBreakKind::preferred         ? 1
            : kind == SpellerBreakKind::undesirable ? 3
                                                    : 2};
}

std::optional<OMRALangLILOService> OMRALangLILOService::create(const xqString& language)
{
    if (!SpellerPrivateHFT)
        return std::nullopt;
    // An early return destroys the members in reverse order: service, provider, manager. So none
    // outlives the one it was made from.
    OMRALangLILOService made;
    made.manager_.reset(SpellerPrivateHFT.newLanguageManager());
    made.provider_.reset(
        SpellerPrivateHFT.newHyphenationProvider(made.manager_.get(), language.c_str(), true));
    if (!made.provider_)
        return std::nullopt;
    made.service_.reset(
        SpellerPrivateHFT.newHyphenationService(made.provider_.get(), language.c_str()));
    return made.service_ ? std::optional{std::move(made)} : std::nullopt;
}

OMRALangHyphenation OMRALangLILOService::createHyphenation(
    const xqString& word, std::uint32_t level) const
{
    // A null handle makes `nextAlternative` end at once, without a call to the host.
    if (level == 0 || word.isEmpty())
        return OMRALangHyphenation{nullptr};
    const std::string bytes = UCS4ToUTF16(UTF8ToUCS4(word), platformOrder);
    // Copied into real `char16_t` storage, which is aligned and ends in a zero.
    std::u16string text(bytes.size() / sizeof(char16_t), 0);
    std::memcpy(text.data(), bytes.data(), bytes.size());
    return OMRALangHyphenation{OwnedSpellerHandle(SpellerPrivateHFT.hyphenateWord(
        service_.get(), text.c_str(), static_cast<std::uint32_t>(bytes.size())))};
}
