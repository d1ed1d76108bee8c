/*
 * Gathers fonts from the form, a standard set and the system into groups, and shows them through
 * the virtual methods of a control. buildLists makes the groups and fillControl turns them into
 * rows that point straight at the group entries, so a rebuilt group must be followed by a new
 * fill. Two special rows, for mixed fonts and for a font in no group, are appended and taken out
 * as the selection changes. Listing only reads the document; commitEntry is the step that adds a
 * chosen font to it.
 */
#include "forms/fields/dialogs/font_name_widget.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

using FontEntry = CFontNameWidget::FontEntry;

CAS::Text textOf(Atom name, std::size_t longest = std::string_view::npos)
{
    const char* bytes = Core.getAtomString(name);
    return CAS::Text::fromUTF8(std::string_view{bytes ? bytes : ""}.substr(0, longest));
}

void sortAndDropRepeats(std::vector<FontEntry>& group)
{
    // The stable sort keeps equal names in the order they were found, so the first one found is
    // the one that survives.
    std::ranges::stable_sort(group,
        [](const auto& a, const auto& b) { return a.displayName.compare(b.displayName) < 0; });
    const auto repeats = std::ranges::unique(group,
        [](const auto& a, const auto& b) { return a.displayName.compare(b.displayName) == 0; });
    group.erase(repeats.begin(), repeats.end());
}

// The null object when the form has none.
CosObj lookUpResources(CosDoc document)
{
    // This value also stands when the host raises an error below, so callers need only test for a
    // dictionary.
    CosObj resources = Cos.getNullObject();
    tryHost([&] {
        PDModel.prepareFormAccess(PDModel.docFromCosDoc(document));
        if (const CosObj form = GetFormDict(document); IsDict(form))
            resources = Cos.getDictEntry(form, "DR"_atom);
    });
    return resources;
}

// The name of a face may hold words such as "Demi" that tell it from others of its family.
CAS::Text displayNameOf(SysFont font, bool byFamily)
{
    if (byFamily)
        return textOf(CoreTool.getSysFontFamily(font));
    CAS::Text name;
    GetSysFontDisplayName(font, name.handle(), false);
    return name;
}

struct Listing {
    bool byFamily;
    std::vector<FontEntry> entries;
};

void listFormFont(CosObj name, CosObj font, Listing& listing)
{
    // Fonts with a standard or CJK alias are left out whatever their family says: a form font
    // named Helv does not show up here.
    const Atom alias = MapFontNameAlias(Cos.getNameAtom(name));
    if (IsStandardFontAlias(alias) || IsCJKFontAlias(alias))
        return;
    if (const CosObj descriptor = GetFontDescriptor(font);
        !IsDict(descriptor) || IsNull(Cos.getDictEntry(descriptor, "FontFamily"_atom)))
        return;
    FontEntry entry;
    // A family entry gets neither an alias nor a system font, so commitEntry refuses it: a family
    // does not say which face to add.
    if (listing.byFamily) {
        const HeldContent<ContentFont> content{PDFEditWrite.newFontFromCosObj(font)};
        entry.key = GetFontFamilyAtom(font);
        if (const SysFont installed = PDSysFont.findFontForContentFont(content.get(), 1))
            entry.displayName = displayNameOf(installed, true);
        if (entry.displayName.isEmpty())
            entry.displayName = textOf(entry.key);
    } else {
        entry.key = PDModel.getFontName(PDModel.fontFromCosObj(font));
        entry.alias = MapFontNameAlias(entry.key);
        GetFontAliasDisplayName(entry.alias, entry.displayName.handle());
        entry.drKey = name;
    }
    // Added last, so that an error on the way leaves no half-filled entry in the list.
    listing.entries.push_back(std::move(entry));
}

bool visitFormFont(CosObj name, CosObj font, void* listing)
{
    // The error is caught for each font, so one bad font costs only its own row and the
    // enumeration goes on.
    tryHost(
        [&] { listFormFont(name, font, *static_cast<Listing*>(listing)); }); // it may be damaged
    return true;
}

bool visitSystemFont(SysFont font, void* data)
{
    constexpr std::int32_t alwaysUsable[] = {0, 1, 2, 3, 25}; // Latin and CJK
    auto& listing = *static_cast<Listing*>(data);
    // A font of another technology is listed only if it may be embedded for editing.
    if (std::ranges::count(alwaysUsable, CoreTool.getSysFontTechnology(font)) == 0
        && !CanEmbedSysFont(font, EmbeddingUse::editing))
        return true;
    FontEntry entry{
        listing.byFamily ? CoreTool.getSysFontFamily(font) : PDSysFont.getFontName(font),
        displayNameOf(font, listing.byFamily), listing.byFamily ? nullptr : font};
    if (!entry.displayName.isEmpty())
        listing.entries.push_back(std::move(entry));
    return true;
}

std::vector<FontEntry> listSystemFonts(bool byFamily)
{
    Listing listing{byFamily};
    PDSysFont.enumerateFonts(hostCallback<visitSystemFont>(), &listing);
    sortAndDropRepeats(listing.entries);
    // Without the move the vector would be copied, since it is a member of a local and not a local
    // itself.
    return std::move(listing.entries);
}

std::vector<FontEntry> listStandardFonts(bool byFamily)
{
    std::vector<FontEntry> entries;
    if (byFamily) {
        for (const auto& [family, name] : {std::pair{"Courier"_atom, IDS_FONT_COURIER},
                 {"Helvetica"_atom, IDS_FONT_HELV}, {"Times"_atom, IDS_FONT_TIMES_ROMAN},
                 {"Symbol"_atom, IDS_FONT_SYMBOL}, {"ZapfDingbats"_atom, IDS_FONT_ZAPF_DINGBATS}})
            entries.push_back({family, MakeUIStringText(name)});
        return entries;
    }
    // The alias table's order is kept; this group is not sorted as the other two are.
    for (int i = 0; i < GetFontAliasCount(); ++i) {
        const Atom alias = GetFontAliasAt(i);
        if (IsCJKFontAlias(alias))
            continue;
        entries.push_back({.key = MapFontAliasToBaseName(alias), .alias = alias});
        GetFontAliasDisplayName(alias, entries.back().displayName.handle());
    }
    return entries;
}

bool isMissingLanguage(std::int32_t error)
{
    constexpr std::int32_t codes[] = {80, 81, 82, 83, 120};
    // Bits 16 to 23 must be 3 and the low 16 bits one of the codes: 0x30050 splits into 3 and 80,
    // and matches.
    return (error >> 16 & 0xFF) == 3 && std::ranges::count(codes, error & 0xFFFF) > 0;
}

}

CFontNameWidget::CFontNameWidget(std::uint32_t listFlags, CosDoc document)
    : listFlags_(listFlags)
    , document_(document)
{
}

void CFontNameWidget::buildFormGroup()
{
    Listing listing{has(byFamily)};
    // Without a document or resources the group ends up empty, which also clears what an earlier
    // document left.
    if (const CosObj resources = document_ ? lookUpResources(document_) : Cos.getNullObject();
        IsDict(resources))
        if (const auto fonts = GetDictValueOfType(resources, "Font"_atom, CosKind::dictionary))
            Cos.enumerateEntries(*fonts, hostCallback<visitFormFont>(), &listing);
    // Replacing the group voids the pointers in the control's rows, so fillControl has to come
    // next.
    sortAndDropRepeats(listing.entries);
    drFonts_ = std::move(listing.entries);
}

void CFontNameWidget::buildLists()
{
    if (has(withFormFonts))
        buildFormGroup();
    if (has(withStandardFonts))
        standardFonts_ = listStandardFonts(has(byFamily));
    if (has(withSystemFonts))
        systemFonts_ = listSystemFonts(has(byFamily));
    // Made once and then kept, as it does not depend on the document. Its key is its own text as
    // an atom, so isBlankEntry is what tells it from a font.
    if (has(withBlankEntry) && !blank_.entry) {
        FontEntry& blank = blank_.entry.emplace();
        PeluViewUserInterface.getStringById(0, blank.displayName.handle());
        blank.key = blank.displayName.toAtom();
    }
}

void CFontNameWidget::addGroup(Group& group)
{
    for (FontEntry& entry : group)
        if (!entry.displayName.isEmpty())
            addEntry(entry.displayName.handle(), &entry);
}

void CFontNameWidget::fillControl()
{
    // Clearing the control removes the special rows too, so their flags must be reset with it.
    blank_.shown = unlisted_.shown = false;
    removeAllEntries();
    addGroup(drFonts_);
    if (getEntryCount() > 0)
        addSeparator();
    if (has(withStandardFonts)) {
        addGroup(standardFonts_);
        addSeparator();
    }
    addGroup(systemFonts_);
}

void CFontNameWidget::setDocumentAndRefresh(CosDoc document)
{
    setDocument(document);
    // Only the form group is read from the document, so the other groups are kept, and without a
    // form group the rows stay valid.
    if (!has(withFormFonts))
        return;
    buildFormGroup();
    fillControl();
}

std::int32_t CFontNameWidget::rowOf(const SpecialEntry& special) const
{
    // Both special rows can be shown at once, so the wanted one need not be last. The search runs
    // backwards from the end, where they were appended, and compares addresses, not names.
    std::int32_t row = special.shown ? getEntryCount() - 1 : -1;
    while (row >= 0 && getEntryValue(row) != &*special.entry)
        --row;
    return row;
}

void CFontNameWidget::showAndSelect(SpecialEntry& special)
{
    // A row that is already shown is not added twice. Without an entry nothing is added, rowOf
    // gives -1, and the control ends up with no selection.
    if (special.entry && !std::exchange(special.shown, true))
        addEntry(special.entry->displayName.handle(), &*special.entry);
    select(rowOf(special));
}

void CFontNameWidget::takeOut(SpecialEntry& special)
{
    // rowOf finds only rows marked as shown, so the flag is cleared after the search.
    if (const std::int32_t row = rowOf(special); row >= 0)
        removeEntry(row);
    special.shown = false;
}

std::optional<FontEntry> CFontNameWidget::makeUnlistedEntry(Atom key) const
{
    constexpr std::size_t longestName = 63;
    if (!document_ || key == Atom::none)
        return std::nullopt;
    FontEntry entry{.key = key, .alias = MapFontNameAlias(key)};
    // The name comes from the CJK alias or from the form's font resource, cut to 63 bytes. In a
    // family list the key itself is the last resort; otherwise a font without a name gets no
    // entry.
    if (IsCJKFontAlias(entry.alias)) {
        GetFontAliasDisplayName(entry.alias, entry.displayName.handle());
    } else if (const CosObj resources = lookUpResources(document_); IsDict(resources)) {
        tryHost([&] {
            if (const PDFont font = PDModel.fontFromCosObj(LookupDRFont(resources, entry.alias)))
                entry.displayName = textOf(PDModel.getFontName(font), longestName);
        });
    }
    if (entry.displayName.isEmpty() && has(byFamily))
        entry.displayName = textOf(key);
    return entry.displayName.isEmpty() ? std::nullopt : std::optional{std::move(entry)};
}

void CFontNameWidget::selectFont(Atom key)
{
    const auto hasKey = [&](std::int32_t row) {
        const FontEntry* entry = getEntryValue(row);
        return entry && entry->key == key;
    };
    // Selecting the same font again leaves everything alone, including an unlisted row that
    // already shows it.
    if (hasKey(getSelection()))
        return;
    // The old rows go before the entry they point to is replaced below, and before the rows are
    // counted for the search.
    takeOut(blank_);
    takeOut(unlisted_);
    for (std::int32_t row = 0, count = getEntryCount(); row < count; ++row)
        if (hasKey(row))
            return select(row);
    if (!has(withUnlistedEntry))
        return selectNone();
    unlisted_.entry = makeUnlistedEntry(key);
    showAndSelect(unlisted_);
}

void CFontNameWidget::clearSelection()
{
    selectNone();
    takeOut(blank_);
}

void CFontNameWidget::selectBlankEntry()
{
    if (has(withBlankEntry))
        showAndSelect(blank_);
}

Atom CFontNameWidget::getEntryKey(std::int32_t index) const
{
    const FontEntry* entry = getEntryValue(index);
    return entry ? entry->key : Atom::none;
}

bool CFontNameWidget::isBlankEntry(std::int32_t index) const
{
    return index >= 0 && index == rowOf(blank_);
}

bool CFontNameWidget::isUnlistedEntry(std::int32_t index) const
{
    return index >= 0 && index == rowOf(unlisted_);
}

Atom CFontNameWidget::commitEntry(std::int32_t index, CosDoc document)
{
    const FontEntry* entry = getEntryValue(index);
    // Besides the blank row this turns away rows with neither an alias nor a system font, as in
    // the family groups.
    if (!entry || isBlankEntry(index) || (entry->alias == Atom::none && !entry->systemFont))
        return Atom::none;
    const Atom key
        = entry->alias != Atom::none ? entry->alias : PDSysFont.getFontName(entry->systemFont);
    bool added = false;
    // The alias wins over the system font's name, so Courier is added as Cour. On a host error
    // added stays false, and only the errors picked out below are reported to the person.
    const std::int32_t error = tryHost([&] {
        const CosObj resources
            = readOnlyResources ? lookUpResources(document) : GetZazoFormDefaultResources(document);
        added = IsDict(resources) && IsDict(GetOrAddDRFont(resources, key));
    });
    if (isMissingLanguage(error))
        PeluViewUserInterface.reportDocError(PDModel.docFromCosDoc(document), error, "");
    return added ? key : Atom::none;
}

CKWTFontNameWidget::CKWTFontNameWidget(DialogItem item, std::uint32_t listFlags, CosDoc document)
    : CFontNameWidget(listFlags, document)
    , list_(UITCORE.getItemList(item))
{
    // The lists are filled here and not in the base constructor, where the overrides and list_
    // would not be ready yet.
    buildLists();
    fillControl();
}

void CKWTFontNameWidget::removeAllEntries()
{
    ClearListItem(list_);
}

void CKWTFontNameWidget::addEntry(HostText displayName, FontEntry* value)
{
    // The entry's address is stored as the row's id, and getEntryValue casts it back.
    UITCORE.setEntryId(AddListEntry(list_, displayName), reinterpret_cast<std::intptr_t>(value));
}

void CKWTFontNameWidget::addSeparator()
{
    AddSeparatorEntry(list_);
}

void CKWTFontNameWidget::removeEntry(std::int32_t index)
{
    UITCORE.removeEntry(list_, index);
}

FontEntry* CKWTFontNameWidget::getEntryValue(std::int32_t index) const
{
    return reinterpret_cast<FontEntry*>(UITCORE.getEntryId(UITCORE.getListEntry(list_, index)));
}

std::int32_t CKWTFontNameWidget::getEntryCount() const
{
    return UITCORE.getEntryCount(list_);
}

std::int32_t CKWTFontNameWidget::getSelection() const
{
    return GetSelectedListEntryIndex(list_);
}

void CKWTFontNameWidget::select(std::int32_t index)
{
    // showAndSelect passes -1 when its special row has no entry.
    if (index < 0)
        selectNone();
    else
        SelectListEntryByIndex(list_, index);
}

void CKWTFontNameWidget::selectNone()
{
    UITCORE.setEntrySelected(GetSelectedListEntry(list_), false);
}
