#pragma once

#include "forms/engine/text/ref_counted.h"

#include <cstdint>
#include <optional>

// The way to the host's hyphenation: a language object has a manager, which gives a provider and
// then a service for a language, which breaks words. All of them hold handles of the host, and must
// be gone before it is.

struct OMRAHyphenAlternative {
    xqString first, second; // without a hyphen
    std::int32_t kind; // from 1, the best, to 3
};

// The ways to break one word.
class OMRALangHyphenation : public xqTextRefCounted {
public:
    virtual std::optional<OMRAHyphenAlternative> nextAlternative() = 0;
};

class OMRALangLILOProvider : public xqTextRefCounted { };

class OMRALangLILOService : public xqTextRefCounted {
public:
    // Never null. At hyphenation level 0 no word has alternatives.
    virtual xqRef<OMRALangHyphenation> createHyphenation(const xqString& word, std::uint32_t level)
        = 0;
};

class OMRALangLILOManager : public xqTextRefCounted {
public:
    static constexpr int hyphenationKind = 1;

    // Null for another kind, a language without a dictionary, and a host without a speller.
    virtual xqRef<OMRALangLILOProvider> getProvider(
        const xqString& language, int kind = hyphenationKind)
        = 0;
    // Null without a provider.
    virtual xqRef<OMRALangLILOService> getService(
        OMRALangLILOProvider* provider, const xqString& language)
        = 0;
};

class OMRALangInterface : public xqTextRefCounted {
public:
    virtual xqRef<OMRALangLILOManager> getLILOManager(const xqString& language) = 0;
};

class OMRALang : public xqTextRefCounted {
public:
    explicit OMRALang(const xqString& name = {})
        : name_(name)
    {
    }

    xqRef<OMRALang> createDefault() const { return new OMRALang; }
    xqRef<OMRALang> createForLanguage(const xqString& name) const { return new OMRALang(name); }
    xqRef<OMRALangLILOManager> getLILOManager(); // always the same

private:
    xqString name_;
    xqRef<OMRALangInterface> interface_;
    xqRef<OMRALangLILOManager> manager_;
};

xqRef<OMRALang> CreateOMRALang(const OMRALang* existing = nullptr);
