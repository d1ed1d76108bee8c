#pragma once

#include "forms/engine/fonts/font_service.h"
#include "forms/xfa/config/fonts/font_appearance.h"
#include "forms/xfa/config/fonts/font_settings.h"

class XFANodeImpl;

// A font service that follows what an XFA form and its output device say of fonts.
class XFAFontService : public xqFontService {
public:
    // For a `font` element. The locale, unless one is given, is the element's. `missingTypeface`
    // gets the element's typeface when another font stands in for it, and is otherwise left alone.
    // Raises what resolveFont raises.
    xqFontItem& resolveFontNode(
        XFANodeImpl& font, xqString& missingTypeface, const xqString* locale = nullptr);
    // A new instance, which the item doesn't keep.
    xqFontInstance createNodeFontInstance(XFANodeImpl& font,
        XFAFontAppearance* appearance = nullptr, const xqString* locale = nullptr);
    // For an empty locale, that of the one that was last looked up. Empty when it has none.
    xqString getLocaleEncodingName(const xqString& locale);
    bool hasSubstitution(const xqString& requestKey) const;

    // Null when the font can't stand for any of the host.
    virtual xqFontItem* registerDeviceFont(const XFADeviceFont& font) = 0;

protected:
    explicit XFAFontService(TpxFontSet fontEngine)
        : xqFontService(fontEngine)
    {
    }
    // Raises XFAError::invalidValue for an encoding that XFA doesn't have.
    XFAFontService(TpxFontSet fontEngine, const XFAFontSettings& settings);

    void registerDeviceFonts(const XFADeviceInfo& device);
    // For the names under which earlier forms know the Japanese typefaces.
    void addCJKTypefaceEquivalences();

private:
    void applyDeviceCapabilities(const XFADeviceInfo& device);
    void applyConfiguration(const XFAFontConfiguration& configuration, const XFADeviceInfo& device);
    void applyEmbeddingSettings(
        const XFAFontConfiguration& configuration, const XFADeviceInfo& device);
    void addStandardTypefaceEquivalents();
    const xqFontEncoding* lookUpLocaleEncoding(const xqString& locale);

    xqString localeCacheName_;
    const xqFontEncoding* localeCacheEncoding_ = nullptr;
};
