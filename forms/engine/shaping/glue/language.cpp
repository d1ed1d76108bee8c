#include "forms/engine/shaping/glue/language.h"

#include "forms/engine/base/unicode.h"
#include "pellumo/api/speller_private.h"

#include <bit>
#include <memory>

namespace {

constexpr UTF16Order platformOrder
    = std::endian::native == std::endian::little ? UTF16Order::littleEndian : UTF16Order::bigEndian;

struct ReleaseHandle {
    void operator()(SpellerHandle handle) const
    {
        if (SpellerPrivateHFT)
            SpellerPrivateHFT.releaseSpellerHandle(handle);
    }
};
using OwnedHandle = std::unique_ptr<SpellerHandleRecord, ReleaseHandle>;

xqString readText(SpellerHandle handle)
{
    std::uint32_t length = 0;
    const char16_t* text = SpellerPrivateHFT.getSpellerText(handle, &length);
    return xqString(UTF16ToUCS4({reinterpret_cast<const char*>(text), length}, platformOrder));
}

class piOMRALangHyphenationImpl final : public OMRALangHyphenation {
public:
    explicit piOMRALangHyphenationImpl(OwnedHandle handle = nullptr)
        : handle_(std::move(handle))
    {
    }

    std::optional<OMRAHyphenAlternative> nextAlternative() override
    {
        if (!handle_)
            return std::nullopt;
        SpellerHandle first = nullptr, second = nullptr;
        SpellerBreakKind kind{};
        const bool found = SpellerPrivateHFT.nextHyphenation(handle_.get(), &first, &second, &kind);
        const OwnedHandle texts[] = {OwnedHandle(first), OwnedHandle(second)};
        if (!found)
            return std::nullopt;
        return OMRAHyphenAlternative{readText(first), readText(second),
            kind == SpellerBreakKind::preferred         ? 1
                : kind == SpellerBreakKind::undesirable ? 3
                                                        : 2};
    }

private:
    OwnedHandle handle_;
};

class piOMRALangLILOServiceImpl final : public OMRALangLILOService {
public:
    explicit piOMRALangLILOServiceImpl(OwnedHandle handle)
        : handle_(std::move(handle))
    {
    }

    xqRef<OMRALangHyphenation> createHyphenation(const xqString& word, std::uint32_t level) override
    {
        if (level == 0 || word.isEmpty())
            return new piOMRALangHyphenationImpl;
        const std::string bytes = UCS4ToUTF16(UTF8ToUCS4(word), platformOrder);
        std::u16string text(bytes.size() / sizeof(char16_t), 0);
        std::memcpy(text.data(), bytes.data(), bytes.size());
        OwnedHandle hyphenation(SpellerPrivateHFT.hyphenateWord(
            handle_.get(), text.c_str(), static_cast<std::uint32_t>(bytes.size())));
        return new piOMRALangHyphenationImpl(std::move(hyphenation));
    }

private:
    OwnedHandle handle_;
};

struct piOMRALangLILOProviderImpl final : OMRALangLILOProvider {
    explicit piOMRALangLILOProviderImpl(OwnedHandle handle)
        : handle(std::move(handle))
    {
    }

    OwnedHandle handle;
};

class piOMRALangLILOManagerImpl final : public OMRALangLILOManager {
public:
    xqRef<OMRALangLILOProvider> getProvider(const xqString& language, int kind) override
    {
        if (kind != hyphenationKind || !SpellerPrivateHFT)
            return nullptr;
        OwnedHandle provider(
            SpellerPrivateHFT.newHyphenationProvider(handle_.get(), language.c_str(), true));
        return provider ? new piOMRALangLILOProviderImpl(std::move(provider)) : nullptr;
    }

    xqRef<OMRALangLILOService> getService(
        OMRALangLILOProvider* provider, const xqString& language) override
    {
        if (!provider)
            return nullptr;
        OwnedHandle service(SpellerPrivateHFT.newHyphenationService(
            static_cast<piOMRALangLILOProviderImpl*>(provider)->handle.get(), language.c_str()));
        return service ? new piOMRALangLILOServiceImpl(std::move(service)) : nullptr;
    }

private:
    OwnedHandle handle_{SpellerPrivateHFT ? SpellerPrivateHFT.newLanguageManager() : nullptr};
};

class piOMRALangInterfaceImpl final : public OMRALangInterface {
public:
    xqRef<OMRALangLILOManager> getLILOManager(const xqString&) override
    {
        if (!manager_)
            manager_ = new piOMRALangLILOManagerImpl;
        return manager_;
    }

private:
    xqRef<OMRALangLILOManager> manager_;
};

}

xqRef<OMRALangLILOManager> OMRALang::getLILOManager()
{
    if (!manager_) {
        interface_ = new piOMRALangInterfaceImpl;
        manager_ = interface_->getLILOManager(name_);
    }
    return manager_;
}

xqRef<OMRALang> CreateOMRALang(const OMRALang* existing)
{
    return existing ? existing->createDefault() : new OMRALang;
}
