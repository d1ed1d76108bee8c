/*
 * Finds or makes the font dictionaries for items and remembers them, so that items with the same
 * style and program share one. getFontResource serves fonts with an ordinary encoding,
 * getIdentityFontResource those with the identity encoding. Both can work for the document or for
 * a scratch document, and a record has a place for each of the two dictionaries. Scratch fonts
 * that were used are noted in usedFontKeys_, and nothing of them reaches the default resources of
 * a document until commitUsedFonts copies them there and empties the list.
 */
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"

#include "forms/engine/fonts/font_errors.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/document/font_scripts.h"
#include "forms/fields/appearance/fonts/document/host_objects.h"
#include "forms/fields/appearance/fonts/form_fonts.h"
#include "forms/fields/appearance/fonts/measured_font.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pdf_edit_private.h"

#include <algorithm>

// The PDF fonts that items are written with.

namespace {

HeldContent<SysFont> sysFontOf(TpxFont font)
{
    return HeldContent<SysFont>{PDFEditPrivate.sysFontFromEngineFont(font)};
}

CosObj fontsOf(CosObj resources)
{
    return GetOrCreateDictEntry(resources, "Font"_atom);
}

}

// Writes the entry that isDescribedAs compares with a request. A font without a descriptor is left
// alone.
void SetFontFamilyEntry(CosObj font, const xqString& typeface)
{
    const CosObj descriptor = GetFontDescriptor(font);
    if (!IsDict(descriptor))
        return;
    // As a text string, which is how it is read again.
    const std::string bytes = NewASTextFromXQString(typeface).getBytesCopy(CAS::TextFormat::pdf);
    // The length is passed along because a PDF text string may be UTF-16, with zero bytes inside.
    if (!bytes.empty())
        ReplaceDictEntry(descriptor, "FontFamily"_atom,
            Cos.newString(Cos.getObjectDoc(font), false, bytes.data(),
                static_cast<std::int32_t>(bytes.size())));
}

// The suffix keeps the identity records of a font apart from its others, since both kinds lie in
// fontResources_.
xqString PeluFontService::getResourceKey(const xqFontInfo& font, bool identity)
{
    return font.getStyleKey("", "_", "_", true).append(identity ? "_Id" : "");
}

// Takes the first record of the style, whatever program it was made of. That is enough for reading
// an encoding; findResourceFor is stricter and is used where the dictionary matters.
PeluFontService::ResourceCacheItem* PeluFontService::findResource(
    Resources& resources, const xqString& resourceKey)
{
    const auto [first, last] = resources.equal_range(resourceKey);
    return first == last ? nullptr : &first->second;
}

// Null for an installed font, so in findResourceFor all installed fonts with equal keys count as
// the same program.
TpxFont PeluFontService::embeddedProgramOf(const xqFontItem& item)
{
    return Tpx().fontDict.WasEmbedded(item.getFont()) ? item.getFont() : nullptr;
}

// Keys have no spaces, so that "DejaVu Serif" finds the document's "DejaVuSerif". But a program
// that came with the document may be a subset in any order: it serves only the items made of it.
PeluFontService::ResourceCacheItem* PeluFontService::findResourceFor(
    Resources& resources, const xqFontItem& item, bool identity)
{
    const auto [first, last] = resources.equal_range(getResourceKey(item, identity));
    const TpxFont program = embeddedProgramOf(item);
    const auto found = std::find_if(
        first, last, [&](const auto& entry) { return entry.second.embeddedProgram == program; });
    return found == last ? nullptr : &found->second;
}

void PeluFontService::addResource(const xqFontItem& item, Atom key, CosObj dictionary)
{
    const CosObj none = Cos.getNullObject();
    // A null dictionary ends up as null in both places. Such a record still counts as known, so
    // getFontResource doesn't try to make the font again.
    const bool isInDocument = !IsNull(dictionary) && Cos.getObjectDoc(dictionary) == cosDoc_;
    addResource(item, key, isInDocument ? dictionary : none, isInDocument ? none : dictionary);
}

void PeluFontService::addResource(
    const xqFontItem& item, Atom key, CosObj documentFont, CosObj scratchFont)
{
    fontResources_.emplace(getResourceKey(item),
        ResourceCacheItem{key, HeldObject(documentFont), HeldObject(scratchFont),
            item.getEncodingId(), embeddedProgramOf(item)});
}

// The null object for the record of a font that couldn't be made.
CosObj PeluFontService::completeResource(ResourceCacheItem& resource, bool forScratch)
{
    // A reference, so that the copy made below stays in the record and the next call returns it
    // without copying again.
    HeldObject& wanted = forScratch ? resource.scratchFont : resource.documentFont;
    const CosObj other = forScratch ? resource.documentFont : resource.scratchFont;
    if (IsNull(wanted) && !IsNull(other))
        wanted = Cos.copyObject(other, forScratch ? getScratchCosDoc() : cosDoc_, true);
    return wanted;
}

void PeluFontService::addScratchFontResource(CosObj font, Atom key)
{
    Cos.putDictEntry(fontsOf(getScratchResources()), key, font);
}

// Each key is listed once, however often its font is used.
void PeluFontService::useScratchFont(const FontResource& font)
{
    addScratchFontResource(font.dictionary, font.key);
    if (!std::ranges::count(usedFontKeys_, font.key))
        usedFontKeys_.push_back(font.key);
}

FontResource PeluFontService::getFontResource(const xqFontInstance& instance, bool forScratch)
{
    const xqFontItem* item = instance.getFontInfo();
    if (!item)
        return {Atom::none, Cos.getNullObject()};
    ResourceCacheItem* known = findResourceFor(fontResources_, *item);
    if (!known) {
        const FontResource made = newFontResource(*item, forScratch);
        addResource(*item, made.key, made.dictionary);
        return made;
    }
    const FontResource resource{known->key, completeResource(*known, forScratch)};
    // Done at every use, not just the first: commitUsedFonts empties the list, and a font used
    // again afterwards has to be committed again.
    if (forScratch && !IsNull(resource.dictionary))
        useScratchFont(resource);
    return resource;
}

// Prefers a font that the document already has under the item's name. With embedByDefault that
// shortcut is left out, and the font must pass the checks of findResourceKey first.
FontResource PeluFontService::newFontResource(const xqFontItem& item, bool forScratch)
{
    // A dictionary of the document can't be used directly in the scratch document, so there it is
    // copied.
    const auto inItsPlace = [&](CosObj font) {
        return forScratch ? Cos.copyObject(font, getScratchCosDoc(), true) : font;
    };
    if (!hasFlag(embedByDefault)) {
        const Atom key = AtomOfName(item.getFontName());
        if (const CosObj font = findDocumentFont(key); !IsNull(font))
            return {key, inItsPlace(font)};
    }
    FontResource resource{Atom::none, Cos.getNullObject()};
    tryHost([&] {
        const HeldContent<SysFont> installed = sysFontOf(item.getFont());
        resource.key = findResourceKey(item,
            xfaMode_ ? AtomOfName(item.getFontName()) : PDSysFont.getFontName(installed.get()));
        const CosObj existing = findDocumentFont(resource.key);
        // A font whose program is forbidden isn't reused. A new dictionary is made under the same
        // key, and commitUsedFonts later deals with the old one.
        resource.dictionary = IsDict(existing) && !hasForbiddenProgram(existing)
            ? inItsPlace(existing)
            : newFontDictionary(
                installed.get(), item.getTypeface(), item.getEncodingId(), forScratch);
        if (forScratch && !IsNull(resource.dictionary))
            useScratchFont(resource);
    });
    return resource;
}

// The name, or the first of "Name1", "Name2" and so on whose font, if there is one, serves the
// item.
Atom PeluFontService::findResourceKey(const xqFontItem& item, Atom name)
{
    Atom key = name;
    for (int number = 1;; ++number) {
        CosObj existing = findDocumentFont(key);
        // The scratch resources count too, because a font there may be waiting for its commit
        // under this name. They are asked only if the scratch document exists already.
        if (IsNull(existing) && scratchDoc_)
            existing = LookupDRFont(getScratchResources(), key);
        if (IsNull(existing) || servesItem(existing, item))
            return key;
        // The number is added to the original name, not to the last attempt: "Arial", "Arial1",
        // "Arial2", and not "Arial12". The loop ends at the latest with a free name.
        key = AtomOfName(xqString(NameOfAtom(name)).append(std::to_string(number).c_str()));
    }
}

// Whether the font, which has the name of the item's, has all letters that this has. Its codes may
// be glyphs, and a program that came with the document may be a subset.
bool PeluFontService::servesItem(CosObj font, const xqFontItem& item) const
{
    // Letters are compared only for these two encodings. For any other the font with the name is
    // accepted as it is.
    const FontEncodingId id = item.getEncodingId();
    if (id != FontEncodingId::latin1 && id != FontEncodingId::macRoman)
        return true;
    if (IsCompositeFont(font))
        return false;
    // With no embedded program there is no subset to fear. One with a forbidden program gives its
    // key away, since newFontResource makes a new dictionary for it.
    if (!IsFontProgramEmbedded(font) || hasForbiddenProgram(font))
        return true;
    const TpxRef program = EngineFontOfDictionary(font);
    if (!program)
        return false;
    const auto itemOf = [&](TpxFont engineFont) {
        return std::make_unique<xqFontItem>(
            item, nullptr, engineFont, id, EmbedMode::whole, true, false);
    };
    // Both programs are wrapped with the item's own description and encoding, so that a difference
    // in glyphs can only come from the programs.
    const auto own = itemOf(item.getFont()), other = itemOf(program);
    // Covers "!" to "~", 94 characters, then jumps to "À" and runs to "ÿ", 64 more. The signs
    // between them, such as "©", aren't compared. A letter missing from the item's own font
    // doesn't count against the other.
    for (char32_t letter = U'!'; letter <= U'ÿ'; letter = letter == U'~' ? U'À' : letter + 1)
        if (own->getGlyphID(letter) && !other->getGlyphID(letter))
            return false;
    return true;
}

// The null object when it can't be made.
CosObj PeluFontService::newFontDictionary(
    SysFont font, const xqString& typeface, FontEncodingId encodingId, bool forScratch)
{
    const HeldContent<ContentFont> made = NewContentFontFromSysFont(font, false,
        hasFlag(embedByDefault), forScratch ? nullptr : cosDoc_, !fontCreationFlag,
        encodingId == FontEncodingId::macRoman ? "MacRomanEncoding"_atom : Atom::none);
    if (!made)
        return Cos.getNullObject();
    const CosObj dictionary = PDFEditRead.getFontCosObj(made.get());
    // Set before the copy below, so that the scratch dictionary has the family as well.
    SetFontFamilyEntry(dictionary, typeface);
    return forScratch ? Cos.copyObject(dictionary, getScratchCosDoc(), true) : dictionary;
}

// Looks in turn for a record made before, a font of the form, and a subset, and makes a font only
// when all fail. A request to embed passes over the first, whose program isn't embedded.
IdentityFontResource PeluFontService::getIdentityFontResource(
    const xqFontInstance& instance, bool forScratch, bool embed)
{
    const CosObj none = Cos.getNullObject();
    const xqFontItem* item = instance.getFontInfo();
    if (!item)
        return {{Atom::none, none}};
    ResourceCacheItem* madeBefore = findResourceFor(fontResources_, *item, true);
    if (madeBefore && !embed)
        return {{Atom::none, completeResource(*madeBefore, forScratch)},
            madeBefore->contentFont.get(), true};
    if (const ResourceCacheItem* ofForm = findResourceFor(identityFontResources_, *item, true))
        return {{ofForm->key, forScratch ? ofForm->scratchFont : ofForm->documentFont},
            ofForm->contentFont.get(), true};

    // Subsets are made only for the document. When embedding is asked for the scratch document,
    // the font is made without it.
    const bool isSubset = embed && !forScratch;
    if (const ResourceCacheItem* subset
        = isSubset ? findResourceFor(subsets_, *item, true) : nullptr)
        return {{Atom::none, subset->documentFont}, subset->contentFont.get(), true, true};
    // The temporary owner of the system font lives until the end of this statement, long enough
    // for the font to be made from it.
    HeldContent<ContentFont> made = NewContentFontFromSysFont(sysFontOf(item->getFont()).get(),
        true, isSubset, forScratch ? nullptr : cosDoc_, !fontCreationFlag);
    if (!made)
        return {{Atom::none, none}};
    CosObj dictionary = PDFEditRead.getFontCosObj(made.get());
    if (!isSubset)
        dictionary = Cos.copyObject(dictionary, forScratch ? getScratchCosDoc() : cosDoc_, true);
    // Reached when embedding was asked for the scratch document and a record exists already. The
    // new content font isn't stored, so release passes it to the caller, and the false says that
    // the service doesn't keep it.
    if (madeBefore && !isSubset)
        return {{Atom::none, dictionary}, made.release(), false};
    // Taken before made is moved into the record. Afterwards made is empty, and the record owns
    // the content font that is returned.
    const ContentFont font = made.get();
    (isSubset ? subsets_ : fontResources_)
        .emplace(getResourceKey(*item, true),
            ResourceCacheItem{Atom::none, HeldObject(forScratch ? none : dictionary),
                HeldObject(forScratch ? dictionary : none), FontEncodingId::identity,
                embeddedProgramOf(*item), std::move(made)});
    return {{Atom::none, dictionary}, font, true, isSubset};
}

PeluFontService::KeyFont PeluFontService::makeFontResource(const xqFontInfo& description, Atom key)
{
    // A font that the document has under this key is never replaced. If it is a simple one, or its
    // codes are glyphs, it comes back without an engine font, and addKeyFontItem then returns
    // null.
    CosObj dictionary = findDocumentFont(key);
    // Where the codes are glyphs, they are those of the font's own program, and often few.
    if (!IsNull(dictionary)
        && (!IsCompositeFont(dictionary)
            || !MeasuredFont::get(PDModel.fontFromCosObj(dictionary))
                    .encoding()
                    .glyphCodes.empty()))
        return {{}, dictionary};
    const TpxRef font = findHostFontByName(description, false);
    if (font && hasFlag(warnsOfMissingScripts))
        WithFontEngine([&] { checkFontScripts(font); });
    if (font && IsNull(dictionary))
        tryHost([&] {
            dictionary = newFontDictionary(sysFontOf(font).get(), description.getTypeface(),
                GetFontEncodingId(encodingForHostFont(font)), true);
            // Only placed in the scratch resources, not listed as used. It is committed only if
            // getFontResource later asks for it for the scratch document.
            if (!IsNull(dictionary))
                addScratchFontResource(dictionary, key);
        });
    return {IsDict(dictionary) ? font : TpxRef<TpxFont>(), dictionary};
}

// Without a target the fonts go to the service's own document. When nothing was used, the target
// isn't touched, not even to create its form.
void PeluFontService::commitUsedFonts(CosDoc target)
{
    if (usedFontKeys_.empty())
        return;
    if (!target)
        target = cosDoc_;
    const CosObj resources = GetZazoFormDefaultResources(target);
    const auto copyOfScratchFont = [&](Atom key) {
        return Cos.copyObject(LookupDRFont(getScratchResources(), key), target, true);
    };
    for (const Atom key : usedFontKeys_) {
        // Read before the renaming, which may take the font away from this key.
        const CosObj existing = LookupDRFont(resources, key);
        Atom moved = Atom::none;
        if (!RenameEmbeddedDRFont(target, key, &moved, hasForbiddenProgram(existing))) {
            // The key wasn't cleared, so a font that stands there stays. The scratch font is
            // copied only where there is none.
            if (IsNull(existing))
                Cos.putDictEntry(fontsOf(resources), key, copyOfScratchFont(key));
            continue;
        }
        // The old font now has another key. The alias leads from that one back to the key under
        // which fields knew it.
        if (moved != Atom::none)
            fontKeyAliases_[moved] = key;
        const auto record = std::ranges::find(
            fontResources_, key, [](const auto& entry) { return entry.second.key; });
        CosObj font
            = record != fontResources_.end() ? record->second.documentFont : Cos.getNullObject();
        // A recorded dictionary can be entered only in the document it belongs to. For another
        // target, or when there is none yet, the scratch font is copied.
        if (!IsDict(font) || Cos.getObjectDoc(font) != target) {
            font = copyOfScratchFont(key);
            // The record describes the service's own document, so a copy made for another target
            // isn't remembered.
            if (record != fontResources_.end() && target == cosDoc_)
                record->second.documentFont = font;
        }
        Cos.putDictEntry(fontsOf(resources), key, font);
    }
    usedFontKeys_.clear();
}
