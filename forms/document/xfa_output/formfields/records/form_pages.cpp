/*
 * Keeps a note in the document of which pages belong to the form, within the catalog's piece
 * information. The note is an array of page objects, or in older files a count. Reading it drops
 * pages that have gone and puts the rest in page order; the lists of the form's pages and of the
 * others both rest on that reading. A page can also carry a boolean under the same key, which
 * marks it as the notice.
 */
#include "forms/document/xfa_output/formfields/records/form_pages.h"

#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/values/pdf_date.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <unordered_set>

namespace {

std::vector<CosObj> listPages(PDDoc document)
{
    std::vector<CosObj> pages;
    for (std::int32_t i = 0; i < PDModel.getPageCount(document); ++i)
        pages.push_back(
            PDModel.getPageCosObj(HeldPage::own(PDModel.acquirePage(document, i)).get()));
    return pages;
}

// The owner is the catalog or a page.
CosObj findNote(CosObj owner)
{
    // Each step checks for a dictionary, as either level may be missing or of another kind; the
    // result is then a null object.
    const CosObj pieces = Cos.getDictEntry(owner, "PieceInfo"_atom);
    const CosObj own
        = IsDict(pieces) ? Cos.getDictEntry(pieces, GetFormPagesKey()) : Cos.getNullObject();
    return IsDict(own) ? Cos.getDictEntry(own, "Private"_atom) : Cos.getNullObject();
}

CosObj findNote(PDDoc document)
{
    return findNote(Cos.getDocRoot(PDModel.getCosDoc(document)));
}

CosObj getPiece(CosObj owner)
{
    const CosObj own
        = GetOrCreateDictEntry(GetOrCreateDictEntry(owner, "PieceInfo"_atom), GetFormPagesKey());
    // A fixed time, so that making the piece doesn't bring in the current one; an entry that is
    // there already stays.
    if (!Cos.dictHasKey(own, "LastModified"_atom))
        Cos.putDictEntry(own, "LastModified"_atom,
            NewStringObject(Cos.getObjectDoc(owner),
                FormatPDFDateToFormString(TimeRecFromSeconds(0), DateForm::pdf).bytes()));
    return own;
}

}

Atom GetFormPagesKey()
{
    return "ZRVK_FormPages"_atom;
}

std::optional<NotedFormPages> ReadNotedFormPages(PDDoc document)
{
    const CosObj note = findNote(document);
    NotedFormPages noted;
    // Older files have the number of pages, which come first.
    if (Cos.getObjectType(note) == CosKind::integer) {
        // A negative count becomes 0. A note of 5 in a document with 3 pages gives those 3 and
        // areAllThere false; a note of 2 gives the first 2.
        const std::size_t count = static_cast<std::size_t>(std::max(Cos.getInteger(note), 0));
        noted.pages = listPages(document);
        noted.areAllThere = count <= noted.pages.size();
        noted.pages.resize(std::min(count, noted.pages.size()));
        return noted;
    }
    if (!IsArray(note))
        return {};
    for (std::int32_t i = 0; i < Cos.getArrayLength(note); ++i)
        if (const CosObj page = Cos.getArrayItem(note, i); PDModel.pageFromCosObj(page) >= 0)
            noted.pages.push_back(page);
        else
            noted.areAllThere = false;
    // An empty array still counts as a note, of a form without pages. One whose pages have all
    // gone counts as none, and ListFormPages then gives the whole document.
    if (noted.pages.empty() && !noted.areAllThere) // who sorts pages may put copies in their places
        return {};
    std::ranges::sort(noted.pages, {}, [](CosObj page) { return PDModel.pageFromCosObj(page); });
    return noted;
}

bool HasNotedFormPages(PDDoc document)
{
    // Asks for the note itself, so it is true even when ReadNotedFormPages gives nothing because
    // the noted pages have all gone.
    const CosObj note = findNote(document);
    return Cos.getObjectType(note) == CosKind::integer || IsArray(note);
}

std::vector<CosObj> ListFormPages(PDDoc document)
{
    if (auto noted = ReadNotedFormPages(document))
        return std::move(noted->pages);
    return listPages(document);
}

std::vector<CosObj> ListPagesOfOthers(PDDoc document)
{
    const auto noted = ReadNotedFormPages(document);
    if (!noted)
        return {};
    const std::unordered_set<CosObj> own(noted->pages.begin(), noted->pages.end());
    std::vector<CosObj> pages = listPages(document);
    std::erase_if(pages, [&](CosObj page) { return own.contains(page); });
    return pages;
}

std::int32_t CountPagesBeforeForm(PDDoc document)
{
    const CosObj note = document ? findNote(document) : nullptr;
    // The first entry of the note that is still a page decides: if the first page noted has gone
    // and the next stands at index 2, the result is 2. A count gives 0, as the form's pages then
    // come first.
    for (std::int32_t i = 0; note && IsArray(note) && i < Cos.getArrayLength(note); ++i)
        if (const std::int32_t index = PDModel.pageFromCosObj(Cos.getArrayItem(note, i));
            index >= 0)
            return index;
    return 0;
}

CosObj GetFormPagesPiece(PDDoc document)
{
    return getPiece(Cos.getDocRoot(PDModel.getCosDoc(document)));
}

void MarkNoticePage(CosObj page)
{
    Cos.putDictEntry(
        getPiece(page), "Private"_atom, Cos.newBoolean(Cos.getObjectDoc(page), false, true));
}

bool IsNoticePage(CosObj page)
{
    const CosObj note = findNote(page);
    // The kind is checked first, since the entry may be missing or hold something else.
    return Cos.getObjectType(note) == CosKind::boolean && Cos.getBoolean(note);
}

CosObj NewFormPagesNote(CosDoc document, const std::vector<CosObj>& pages)
{
    const CosObj note = Cos.newArray(document, false, static_cast<std::int32_t>(pages.size()));
    for (std::int32_t i = 0; const CosObj page : pages)
        Cos.putArrayItem(note, i++, page);
    return note;
}

void NoteFormPages(PDDoc document, const std::vector<CosObj>& pages)
{
    // A note that still holds isn't written again, so the document stays untouched. The noted
    // pages come sorted by index, so `pages` has to be in page order to match.
    if (const auto noted = ReadNotedFormPages(document);
        noted && noted->areAllThere && noted->pages == pages)
        return;
    ReplaceDictEntry(GetFormPagesPiece(document), "Private"_atom,
        NewFormPagesNote(PDModel.getCosDoc(document), pages));
}
