#pragma once

#include "forms/engine/base/xq_string.h"
#include "pellumo/api/speller_private.h"

#include <cstdint>
#include <memory>
#include <optional>

// The way to the host's hyphenation. What is made here holds handles of the host, and must be gone
// before it is.

struct ReleaseSpellerHandle {
    void operator()(SpellerHandle handle) const;
};
using OwnedSpellerHandle = std::unique_ptr<SpellerHandleRecord, ReleaseSpellerHandle>;

struct OMRAHyphenAlternative {
    xqString first, second; // without a hyphen
    std::int32_t kind; // from 1, the best, to 3
};

// The ways to break one word.
class OMRALangHyphenation {
public:
    explicit OMRALangHyphenation(OwnedSpellerHandle handle)
        : handle_(std::move(handle))
    {
    }

    std::optional<OMRAHyphenAlternative> nextAlternative();

private:
    OwnedSpellerHandle handle_; // null when there are none
};

// Breaks the words of one language.
class OMRALangLILOService {
public:
    // Nothing for a language without a dictionary, and with a host without a speller.
    static std::optional<OMRALangLILOService> create(const xqString& language);

    // At hyphenation level 0 no word has alternatives.
    OMRALangHyphenation createHyphenation(const xqString& word, std::uint32_t level) const;

private:
    OMRALangLILOService() = default;

    OwnedSpellerHandle manager_, provider_, service_;
};
