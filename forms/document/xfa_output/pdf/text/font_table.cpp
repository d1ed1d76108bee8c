/*
 * Chooses, makes and keeps the fonts for the text of the PDF being written. A font item becomes a
 * request with its encoding and embedding, the request becomes a key, and a font is made only if
 * no entry has that key. One map owns the entries, and a second one leads from items straight to
 * them. An entry whose font couldn't be made is kept too, so that it isn't tried again for each
 * piece of text. Fonts are finished once the text is written, and the cache is emptied before the
 * document closes.
 */
#include "forms/document/xfa_output/pdf/text/font_table.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/document/host_objects.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/release.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"

using enum FontEncodingId;

namespace {

// Whether it is a font that every viewer has, and has codes for the text.
bool isBaseFont(const xqString& name, FontEncodingId encoding)
{
    // The alias has to differ from the name, so a name that maps to itself doesn't count, even if
    // it is a standard alias.
    const Atom font = AtomOfName(name), alias = MapBaseFontToStdAlias(font);
    return (encoding == latin1 || encoding == fontSpecific) && alias != font
        && IsStandardFontAlias(alias);
}

// The host's pictographs are a font that every viewer has. What stands for such a font goes by its
// own name where it shows more than that.
xqString nameOf(const xqFontItem& item, FontEncodingId encoding)
{
    const xqString& name
        = item.getFontName() == tpxPiFontName ? "ZapfDingbats"_xq : item.getFontName();
    return encoding == identity && isBaseFont(name, latin1)
        ? xqFontInfo(item.getFont()).getFontName()
        : name;
}

// A font Foo stays Foo for latin1, macRoman, its own codes and the CJK encodings, and becomes
// Foo-Identity for identity. For a code page such as greek, the name of the encoding is added
// without a hyphen.
std::string resourceNameOf(const PDFFontRequest& request)
{
    const Atom name = AtomOfName(request.name);
    if (request.isBaseFont)
        return Core.getAtomString(MapBaseFontToStdAlias(name));
    std::string text{request.name.view()};
    if (request.encoding == identity)
        text += "-Identity";
    else if (request.encoding != latin1 && request.encoding != fontSpecific
        && request.encoding != macRoman && !IsCJKFontEncoding(request.encoding))
        text += FindFontEncodingById(request.encoding)->name.view();
    return Core.getAtomString(GetWrittenName(Core.atomFromString(text.c_str())));
}

// A base font is kept under its bare name, which ensureDefaultFont relies on. For others, style
// key S, encoding 4, embedding 1 and name Foo give "S 4 1 Foo", so the same font embedded in two
// ways has two entries.
std::string keyOf(const PDFFontRequest& request)
{
    if (request.isBaseFont)
        return std::string{request.name.view()};
    std::string key{request.instance.getFontInfo()->getStyleKey().view()};
    for (const std::uint32_t number : {static_cast<std::uint32_t>(request.encoding),
             static_cast<std::uint32_t>(request.embedding)})
        key.append(" ").append(std::to_string(number));
    return key.append(" ").append(request.name.view());
}

std::string formatNumber(double number, std::int32_t decimals)
{
    return std::string{xqString().assignDouble(number, decimals, false).view()};
}

}

const PDFFontTable::Font* PDFFontTable::resolveFont(const xqFontInstance& instance)
{
    const xqFontItem* item = instance ? instance.getFontInfo() : nullptr;
    if (!item)
        return nullptr;
    // The item alone isn't enough as a key, since the value of a field may need another embedding
    // than other text in the same font. Items are known by their address, so they must live as
    // long as the cache.
    auto known = known_.find({item, isValue()});
    if (known == known_.end()) {
        PDFFontRequest request{.instance = instance};
        chooseEncoding(request);
        const std::string key = keyOf(request);
        auto entry = entries_.find(key);
        if (entry == entries_.end())
            entry = entries_.emplace(key, makeFont(request)).first;
        // This keeps the address of the entry, so entries_ must be a container that doesn't move
        // its elements when it grows.
        known = known_.emplace(std::pair(item, isValue()), &entry->second).first;
    }
    // A failed entry is found like any other, but callers get null for it.
    return known->second->font ? known->second : nullptr;
}

bool PDFFontTable::isValue() const
{
    return driver_.isInteractive && driver_.object.isField && !driver_.object.isCaption;
}

// Numbers of glyphs mean nothing to a reader that hasn't this very font. So they are for fonts that
// are embedded, and the others are written by what they have codes for.
void PDFFontTable::chooseEncoding(PDFFontRequest& request) const
{
    // The order of the steps matters, as each one works on what the earlier ones left. Take a
    // greek font set to subset: in plain text it ends as an identity subset, or as referenced with
    // greek codes if it can't be embedded. As the value of a field it becomes whole and keeps its
    // greek codes, provided it can be embedded for editing.
    const xqFontItem& item = *request.instance.getFontInfo();
    const bool isEdited = isValue() || driver_.getOptions().usesFormLayout;
    const FontEncodingId native = item.getNativeEncodingId();
    const bool isCJK = IsCJKFontEncoding(native);
    const auto hasCodes = [](FontEncodingId encoding) {
        return IsCJKFontEncoding(encoding) || encoding <= cyrillic || encoding == greek
            || encoding == turkish || encoding == fontSpecific || encoding == macRoman;
    };

    EmbedMode mode = item.getEmbedMode();
    // An encoding that isn't in the list above falls back to glyph numbers. The comparison with
    // cyrillic there depends on the order of the enumerators.
    FontEncodingId encoding = hasCodes(item.getEncodingId()) ? item.getEncodingId() : identity;
    if (encoding == identity || mode == EmbedMode::rasterized
        || (mode == EmbedMode::whole && isCJK))
        mode = EmbedMode::subset;
    // People may type any letter into a field.
    if (mode == EmbedMode::subset && isValue())
        mode = isCJK ? EmbedMode::referenced : EmbedMode::whole;
    // Many fonts may be embedded for what is only read, and not for what people type.
    if (mode == EmbedMode::whole && !isEdited && !item.canEmbed(true))
        mode = EmbedMode::subset;
    // This check follows all other changes of the mode, so that none of them can bring back an
    // embedding that the font doesn't permit.
    if (mode != EmbedMode::referenced && !item.canEmbed(isEdited))
        mode = EmbedMode::referenced;
    if (mode == EmbedMode::subset && encoding != latin1 && encoding != fontSpecific
        && encoding != macRoman)
        encoding = identity;
    // The step above can't lead here, as it only concerns subsets. This is for fonts that came
    // with identity and then turned out to be referenced.
    if (mode == EmbedMode::referenced && encoding == identity)
        encoding = isCJK ? native : latin1;

    // The name and the base font test both depend on the encoding, so they wait until it is final.
    // A base font is then referenced, whatever mode was chosen.
    request.name = nameOf(item, encoding);
    request.isBaseFont = isBaseFont(request.name, encoding);
    request.embedding = request.isBaseFont ? EmbedMode::referenced : mode;
    request.encoding = encoding;
}

PDFFontTable::Entry PDFFontTable::makeFont(const PDFFontRequest& request)
{
    const xqFontItem& item = *request.instance.getFontInfo();
    // Only a font that was meant to be embedded is reported; one that was set to referenced from
    // the start is not.
    if (!request.isBaseFont && request.embedding == EmbedMode::referenced
        && item.getEmbedMode() != EmbedMode::referenced
        && !item.canEmbed(driver_.getOptions().usesFormLayout))
        driver_.log(xqMessage(OutputError::fontNotEmbeddable, request.name), 3);

    Entry entry;
    entry.resourceName = resourceNameOf(request);
    entry.embedding = request.embedding;
    entry.encoding = request.encoding;
    entry.isOwn = request.embedding == EmbedMode::subset;
    // A failure in any step below clears the font, even if it had been made by then. The entry is
    // still returned and stored.
    try {
        if (request.name.isEmpty())
            driver_.raise(xqMessage(OutputError::cannotAddFont, request.name));
        if (tryHost([&] { entry.held = driver_.createFont(request); }))
            driver_.raise(xqMessage(OutputError::cannotAddFont, request.name));
        entry.font = entry.held.get();
        if (!entry.font)
            return entry;
        if (!request.isBaseFont) {
            const CosObj dictionary = PDFEditRead.getFontCosObj(entry.font);
            SetFontFamilyEntry(dictionary, item.getTypeface());
            if (entry.embedding != EmbedMode::subset
                && (entry.encoding == latin1 || entry.encoding == macRoman)
                && !IsNull(Cos.getDictEntry(dictionary, "Encoding"_atom)))
                entry.ownCodes = GetFontTextEncoding(PDModel.fontFromCosObj(dictionary));
        }
        // A subset has only the glyphs already shown, so it is no use as a default for text that
        // is typed later.
        if (entry.embedding != EmbedMode::subset)
            addFormDefaultFont(entry);
    } catch (const xqException&) { // which is in the log
        entry.font = nullptr;
    }
    return entry;
}

void PDFFontTable::addFormDefaultFont(const Font& font) const
{
    const RenderOptions& options = driver_.getOptions();
    // Tags alone are a reason to go on only below version 170: a tagged, static form without
    // interaction goes on at 169 and returns at 170.
    if (!options.isDynamic && !driver_.isInteractive && !options.hasNoPagePrefix
        && !(driver_.tags.isOn && driver_.getTargetVersion() < 170))
        return;
    const std::int32_t error = tryHost([&] {
        const CosObj fonts = GetOrCreateDictEntry(
            GetZazoFormDefaultResources(driver_.getCosDocument()), "Font"_atom);
        const Atom name = Core.atomFromString(font.resourceName.c_str());
        // The first font under a resource name stays, and later ones with that name leave it in
        // place.
        if (!IsDict(Cos.getDictEntry(fonts, name)))
            Cos.putDictEntry(fonts, name, PDFEditRead.getFontCosObj(font.font));
    });
    if (error)
        driver_.raise(
            xqMessage(OutputError::cannotAddFont, xqString(std::string_view(font.resourceName))));
}

void PDFFontTable::finishFonts()
{
    const std::int32_t error = tryHost([&] {
        for (const auto& [key, entry] : entries_)
            if (entry.font)
                PDFEditWrite.finishFont(entry.font);
    });
    if (error)
        driver_.raise(xqMessage(OutputError::cannotFinishFonts));
}

void PDFFontTable::releaseFontCache()
{
    // These pointers lead into entries_, so they go first. Clearing the flag lets the next
    // document get a default font of its own.
    known_.clear();
    entries_.clear();
    hasDefaultFont_ = false;
}

// Releases the objects in the document for subsets and for a default font made here. The cache
// itself stays filled until releaseFontCache.
void PDFFontTable::releaseOwnFonts() const
{
    for (const auto& [key, entry] : entries_)
        if (entry.font && entry.isOwn)
            ReleaseWithParts(PDFEditRead.getFontCosObj(entry.font));
}

void PDFFontTable::ensureDefaultFont()
{
    // The flag is set before the work, so after a failure, too, later calls do nothing until the
    // cache is released.
    if (std::exchange(hasDefaultFont_, true))
        return;
    // This is the key that keyOf gives to the base font Helvetica, so one already made for text is
    // used again. Otherwise an empty entry is created and filled here, and later text in that font
    // finds it.
    Entry& entry = entries_["Helvetica"];
    if (!entry.font) {
        entry.held.reset(PDFEditWrite.newFont(
            "Helvetica"_atom, "WinAnsiEncoding"_atom, driver_.getCosDocument()));
        entry.font = entry.held.get();
        entry.resourceName = "Helv";
        entry.isOwn = true;
    }
    addFormDefaultFont(entry);
}

void PDFFontTable::setDefaultAppearance(CosObj dictionary, const std::string& resourceName,
    double size, double red, double green, double blue)
{
    // Without a resource name there is no font to select, and the dictionary keeps the entry it
    // has.
    if (resourceName.empty())
        return;
    std::string text;
    AppendPDFName(text, Core.atomFromString(resourceName.c_str()));
    text += ' ' + formatNumber(size, 2) + " Tf ";
    // Black needs just the gray operator g with one number. Any other color, such as 1, 0, 0 for
    // red, takes three numbers and rg.
    if (red == 0 && green == 0 && blue == 0)
        text += "0 g";
    else
        text += formatNumber(red, 3) + ' ' + formatNumber(green, 3) + ' ' + formatNumber(blue, 3)
            + " rg";
    // The string is created in the document that the dictionary belongs to, since a direct object
    // can't be put into another document.
    ReplaceDictEntry(dictionary, "DA"_atom, NewStringObject(Cos.getObjectDoc(dictionary), text));
}
