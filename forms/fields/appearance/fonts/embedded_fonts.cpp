/*
 * Moves an embedded font of the form's default resources to a new name with a random prefix, so
 * that its old name is free for a font added afresh. RenameEmbeddedDRFont drives this: it checks
 * the font, picks an unused name, changes the names inside the font, enters it under the new name
 * and rewrites the default appearances of the annotations. The other functions test for embedded
 * programs, remove them, and make, find or strip such prefixes.
 */
#include "forms/fields/appearance/fonts/form_fonts.h"

#include "forms/fields/appearance/content/default_appearance.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <random>
#include <string_view>

namespace {

// Six letters and a separator, as in "ABCDEF+".
constexpr std::size_t prefixLength = 7;

struct Programs {
    bool type1 = false;
    bool trueType = false;
};

// The null object for a composite font, whose program belongs to its descendant.
CosObj descriptorOf(CosObj fontDictionary)
{
    // A dictionary that the host can't take as a font also gives the null object.
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    return font && PDModel.getFontType(font) != "Type0"_atom
        ? Cos.getDictEntry(fontDictionary, "FontDescriptor"_atom)
        : Cos.getNullObject();
}

Programs embeddedPrograms(CosObj font)
{
    const CosObj descriptor = descriptorOf(font);
    if (!IsDict(descriptor))
        return {};
    const auto has = [&](Atom key) { return !IsNull(Cos.getDictEntry(descriptor, key)); };
    // FontFile and FontFile3 both count as type1 here, and FontFile2 as trueType; a descriptor
    // with several entries can set both flags.
    return {has("FontFile"_atom) || has("FontFile3"_atom), has("FontFile2"_atom)};
}

// Replaces a name entry by what `change` makes of it, unless that is Atom::none.
template <class Change> void changeNameEntry(CosObj dictionary, Atom key, Change&& change)
{
    // A missing entry or one of another type is left alone, so callers needn't check which names a
    // font has.
    const CosObj entry = Cos.getDictEntry(dictionary, key);
    if (Cos.getObjectType(entry) != CosKind::name)
        return;
    if (const Atom name = change(Cos.getNameAtom(entry)); name != Atom::none)
        Cos.putDictEntry(dictionary, key, Cos.newName(Cos.getObjectDoc(dictionary), false, name));
}

// The three entries get the same prefix so that the font and its descriptor still agree;
// StripFontNamePrefix takes it off the same three.
void addFontNamePrefix(CosObj font, const std::string& prefix)
{
    const auto prefixed = [&](Atom name) { return PrefixAtom(name, prefix); };
    changeNameEntry(font, "Name"_atom, prefixed);
    changeNameEntry(font, "BaseFont"_atom, prefixed);
    changeNameEntry(descriptorOf(font), "FontName"_atom, prefixed);
}

// Whether the installed font of the resource's name serves new text better than the embedded one:
// it is of the same technology, or may not be embedded itself.
bool isReplacedByInstalledFont(CosObj font, Atom name)
{
    SysFontAttrs wanted;
    wanted.name = name;
    const SysFont installed = PDSysFont.findFontByAttrs(&wanted, 1);
    if (!installed)
        return false;
    const SysFontAttrs attrs = PDSysFont.getFontAttrs(installed);
    const Programs programs = embeddedPrograms(font);
    const bool isTrueType = attrs.program == FontProgram::trueType;
    // An embedded FontFile2 gives way to an installed TrueType font. An embedded FontFile doesn't,
    // unless the permission of the installed font is other than 0.
    return (programs.type1 && !isTrueType) || (programs.trueType && isTrueType)
        || attrs.permission != 0;
}

void renameInAnnotation(PDAnnot annotation, Atom oldName, Atom newName)
{
    const Atom type = PDModel.getAnnotType(annotation);
    if (type != "Widget"_atom && type != "FreeText"_atom)
        return;
    // A widget may inherit its DA, so the string is changed in the dictionary that holds it, and
    // everything that inherits from there sees the new name.
    const CosObj owner
        = FindInheritedEntryOwner(PDModel.getAnnotCosObj(annotation), "DA"_atom, true);
    const CosObj appearance
        = IsNull(owner) ? Cos.getNullObject() : Cos.getDictEntry(owner, "DA"_atom);
    if (Cos.getObjectType(appearance) != CosKind::string)
        return;
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(appearance, &length);
    // The length comes from the host, since a PDF string may contain zero bytes. The renamed text
    // is a copy of its own, so it stays valid when the entry is replaced below.
    const std::string_view text{bytes, static_cast<std::size_t>(length)};
    const std::string renamed = RenameDAFont(text, oldName, newName);
    // This must come before DS is removed: a FreeText annotation that doesn't use the old font
    // keeps its style string.
    if (renamed == text)
        return;
    if (type == "FreeText"_atom)
        Cos.removeDictEntry(owner, "DS"_atom); // it would name the old font again
    Cos.putDictEntry(owner, "DA"_atom,
        Cos.newString(Cos.getObjectDoc(owner), false, renamed.data(),
            static_cast<std::int32_t>(renamed.size())));
}

void renameInAppearances(PDDoc document, Atom oldName, Atom newName)
{
    const WaitCursor wait;
    const std::int32_t pages = PDModel.getPageCount(document);
    for (std::int32_t i = 0; i < pages; ++i)
        tryHost([&] { // a damaged page or annotation keeps what it has
            const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
            const std::int32_t count = PDModel.getPageAnnotCount(page.get());
            // The inner tryHost gives up one annotation and goes on with the next; the outer one
            // covers acquiring the page and counting its annotations.
            for (std::int32_t k = 0; k < count; ++k)
                tryHost([&] {
                    renameInAnnotation(PDModel.getPageAnnot(page.get(), k), oldName, newName);
                });
        });
}

}

bool RenameEmbeddedDRFont(CosDoc cosDocument, Atom name, Atom* newName, bool force)
{
    const PDDoc document = PDModel.docFromCosDoc(cosDocument);
    const HostFile file = document ? PDModel.getDocFile(document) : nullptr;
    if (file && (CoreTool.getDocFileState(file) & 3) != 0)
        return false;
    const CosObj resources = GetZazoFormDefaultResources(cosDocument);
    const CosObj font = LookupDRFont(resources, name);
    // With force only the comparison with the installed font is skipped. A font without an
    // embedded program, or with an unrestricted match on the system, is refused either way.
    if (!IsDict(font) || !IsFontProgramEmbedded(font) || HasUnrestrictedSysFontMatch(font)
        || (!force && !isReplacedByInstalledFont(font, name)))
        return false;

    std::string prefix;
    Atom moved = Atom::none;
    // Draws again until no resource has the new name, so that the entry made below doesn't
    // overwrite another font.
    do {
        prefix = MakeRandomFontPrefix();
        moved = PrefixAtom(name, prefix);
    } while (!IsNull(LookupDRFont(resources, moved)));
    addFontNamePrefix(font, prefix);
    if (newName)
        *newName = moved;
    // The same dictionary is entered under the new name before the annotations are changed to
    // refer to it. The old name is handed to AddDRFont last, when they have been moved.
    Cos.putDictEntry(Cos.getDictEntry(resources, "Font"_atom), moved, font);
    if (document)
        renameInAppearances(document, name, moved);
    AddDRFont(resources, name);
    return true;
}

// False for a composite font even if its descendant has a program, so RenameEmbeddedDRFont leaves
// such fonts as they are.
bool IsFontProgramEmbedded(CosObj font)
{
    const Programs programs = embeddedPrograms(font);
    return programs.type1 || programs.trueType;
}

bool HasUnrestrictedSysFontMatch(CosObj font)
{
    const HeldContent<ContentFont> contentFont{PDFEditWrite.newFontFromCosObj(font)};
    const SysFont match = PDSysFont.findFontForContentFont(contentFont.get(), 7);
    return match && PDSysFont.getFontAttrs(match).permission == 0;
}

void RemoveEmbeddedFontProgram(CosObj font)
{
    const CosObj descriptor = descriptorOf(font);
    if (!IsDict(descriptor))
        return;
    for (const Atom key : {"FontFile"_atom, "FontFile2"_atom, "FontFile3"_atom})
        Cos.removeDictEntry(descriptor, key);
}

// "ABCDEF+Arial" gives "ABCDEF+", while "ABCDEf+Arial" counts as untagged. The size is tested
// first because text[6] is read next. The dash is accepted because MakeRandomFontPrefix ends with
// it.
std::string GetSubsetTagPrefix(Atom name)
{
    const std::string_view text = TextOfName(name);
    const bool isTagged = text.size() >= prefixLength && (text[6] == '+' || text[6] == '-')
        && std::ranges::all_of(text.substr(0, 6), [](char c) { return c >= 'A' && c <= 'Z'; });
    return std::string{isTagged ? text.substr(0, prefixLength) : ""};
}

std::string MakeRandomFontPrefix()
{
    static std::minstd_rand generator{std::random_device{}()};
    std::uniform_int_distribution letter{'A', 'Z'};
    // Starts as seven dashes; the first six are overwritten with letters and the last stays as the
    // separator, as in "QWERTY-".
    std::string prefix(prefixLength, '-');
    std::generate_n(prefix.begin(), 6, [&] { return static_cast<char>(letter(generator)); });
    return prefix;
}

Atom PrefixAtom(Atom name, const std::string& prefix)
{
    return Core.atomFromString((prefix + std::string{TextOfName(name)}).c_str());
}

// Atom::none says that the prefix isn't there, which changeNameEntry takes as leaving the entry
// alone. An empty prefix fits every name and gives it back unchanged.
Atom StripAtomPrefix(Atom name, const std::string& prefix)
{
    const std::string_view text = TextOfName(name);
    return text.starts_with(prefix)
        ? Core.atomFromString(std::string{text.substr(prefix.size())}.c_str())
        : Atom::none;
}

void StripNameEntryPrefix(CosObj dictionary, Atom key, const std::string& prefix)
{
    changeNameEntry(dictionary, key, [&](Atom name) { return StripAtomPrefix(name, prefix); });
}

// Without a descriptor nothing is changed, not even the names in the font itself. True means that
// a descriptor was there, not that a prefix was found.
bool StripFontNamePrefix(const std::string& prefix, CosObj font)
{
    const CosObj descriptor = descriptorOf(font);
    if (!IsDict(descriptor))
        return false;
    StripNameEntryPrefix(font, "Name"_atom, prefix);
    StripNameEntryPrefix(font, "BaseFont"_atom, prefix);
    StripNameEntryPrefix(descriptor, "FontName"_atom, prefix);
    return true;
}
