/*
 * Notes which pages of a document belong to the form and keeps that note right while pages are
 * moved, written or replaced. FindXFAPages makes the note for a file that has none or has lost
 * pages, JoinXFAPages moves pages of others out from between the form's, and WriteXFAPages wraps a
 * writing pass and notes the outcome. Pages are compared by their dictionaries, since an index
 * shifts as soon as a page before it comes or goes. WriteXFAPages must gather the pages of others
 * and the links before the pass, because afterwards nothing tells new pages or old targets apart.
 */
#include "forms/document/xfa_form/rendering/pages_of_others.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_output/formfields/drivers/page_grant.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/fields/actions/document_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <unordered_set>

namespace {

// The root is expected to end in a dot: "form1." matches the field "form1.name" but not
// "form10.name". An empty root would match every field, so callers test for that first.
bool hasFieldBelow(PDPage page, std::string_view root)
{
    for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page); ++i) {
        const PDAnnot annotation = PDModel.getPageAnnot(page, i);
        CPDField* const field = PDModel.getAnnotType(annotation) == "Widget"_atom
            ? GetFieldFromAnnot(annotation)
            : nullptr;
        if (field && XQStringFromFormString(field->getFullName()).view().starts_with(root))
            return true;
    }
    return false;
}

// And the known ones, in their order.
std::vector<CosObj> listPagesWithFields(
    PDDoc document, const std::vector<CosObj>& known, std::string_view root)
{
    // Built in the order of the document, whatever the order of the known pages. A known page that
    // is no longer in the document drops out, as only pages that are there get looked at.
    std::vector<CosObj> pages;
    for (std::int32_t i = 0; i < PDModel.getPageCount(document); ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
        const CosObj dictionary = PDModel.getPageCosObj(page.get());
        if (std::ranges::find(known, dictionary) != known.end()
            || (!root.empty() && hasFieldBelow(page.get(), root)))
            pages.push_back(dictionary);
    }
    return pages;
}

// Moves what a page has to a new one. Size, resources and rotation may stand on a parent in the
// page tree that the new page doesn't share, so their inherited values are written onto it first;
// entries of the page itself then replace them.
void takeEntries(CosObj page, CosObj former)
{
    for (const Atom key :
        {Atom{"MediaBox"_atom}, Atom{"CropBox"_atom}, Atom{"Resources"_atom}, Atom{"Rotate"_atom}})
        if (const CosObj value = GetInheritedEntry(former, key); !IsNull(value))
            Cos.putDictEntry(page, key, value);
    // The keys are gathered first, because the loop below removes entries from the very dictionary
    // that is being enumerated here.
    std::vector<Atom> keys;
    Cos.enumerateEntries(former, hostCallback<[](CosObj key, CosObj, void* keys) {
        static_cast<std::vector<Atom>*>(keys)->push_back(Cos.getNameAtom(key));
        return true;
    }>(),
        &keys);
    // "Parent" ties each page to its own place in the page tree. Taking it over would tie the new
    // page to the wrong node, and without it the former page could no longer be taken out of the
    // tree properly.
    for (const Atom key : keys)
        if (key != "Parent"_atom) {
            Cos.putDictEntry(page, key, Cos.getDictEntry(former, key));
            Cos.removeDictEntry(former, key);
        }
    // Annotations name their page in "P", which would still be the page that is about to be
    // deleted.
    const CosObj annotations = Cos.getDictEntry(page, "Annots"_atom);
    for (std::int32_t i = 0; IsArray(annotations) && i < Cos.getArrayLength(annotations); ++i)
        if (const CosObj each = Cos.getArrayItem(annotations, i); IsDict(each))
            Cos.putDictEntry(each, "P"_atom, page);
}

// What leads to pages of the form, which get others in their place.
class WaysToForm {
public:
    // Must run while the former pages are still in place: a target is recognised by the page
    // dictionary that it names, and is kept with that page's position in the list.
    WaysToForm(PDDoc document, const std::vector<CosObj>& pages, const std::vector<CosObj>& others)
        : pages_(pages)
    {
        VisitBookmarks(document, [&](CosObj bookmark, CosObj action) {
            note(IsDict(action) ? action : Cos.getDictEntry(bookmark, "Dest"_atom));
        });
        tryHost([&] { noteNamesOf(document); }); // as far as a damaged list can be read
        for (const auto* const list : {&others, &pages})
            for (const CosObj page : *list)
                noteLinksOn(page);
    }

    // Turns each noted target to the page now at the same position, or to the last one if there
    // are fewer: a link to the third page (index 2) of a form that now has two goes to min(2, 1) =
    // 1, the second. Targets whose page has survived are left alone, and so are all of them when
    // no page is left.
    void follow(const std::vector<CosObj>& pages) const
    {
        for (const auto& [target, index] : targets_)
            if (!pages.empty()
                && std::ranges::find(pages, Cos.getArrayItem(target, 0)) == pages.end())
                Cos.putArrayItem(target, 0, pages[std::min<std::size_t>(index, pages.size() - 1)]);
    }

private:
    void noteLinksOn(CosObj page)
    {
        const CosObj annotations = Cos.getDictEntry(page, "Annots"_atom);
        for (const CosObj link :
            IsArray(annotations) ? GetArrayItems(annotations) : std::vector<CosObj>())
            if (IsDict(link)) {
                note(Cos.getDictEntry(link, "Dest"_atom));
                note(Cos.getDictEntry(link, "A"_atom));
            }
    }

    // PDF keeps named destinations in two places, a dictionary in the catalog and a name tree, and
    // a file may use either one.
    void noteNamesOf(PDDoc document)
    {
        const auto noteNamed = hostCallback<[](CosObj, CosObj target, void* ways) {
            static_cast<WaysToForm*>(ways)->note(target);
            return true;
        }>();
        const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document));
        note(Cos.getDictEntry(catalog, "OpenAction"_atom));
        if (const CosObj names = Cos.getDictEntry(catalog, "Dests"_atom); IsDict(names))
            Cos.enumerateEntries(names, noteNamed, this);
        if (const PDNameTree names = PDModel.getNameTree(document, "Dests"_atom);
            PDModel.isNameTreeValid(names))
            PDModel.enumerateNameTree(names, noteNamed, this);
    }

    // A destination, or a dictionary that has one.
    void note(CosObj target)
    {
        // Actions and destination dictionaries both keep the target in "D". A target given by name
        // isn't an array and ends here; the array behind the name is found by noteNamesOf.
        if (IsDict(target))
            target = Cos.getDictEntry(target, "D"_atom);
        if (!IsArray(target) || Cos.getArrayLength(target) == 0)
            return;
        if (const auto page = std::ranges::find(pages_, Cos.getArrayItem(target, 0));
            page != pages_.end())
            targets_.emplace_back(target, page - pages_.begin());
    }

    const std::vector<CosObj> pages_;
    // These are the arrays in the document itself, so follow() changes bookmarks and links in
    // place.
    std::vector<std::pair<CosObj, std::size_t>> targets_; // and the place of the page
};

// What stands in the list itself would go with it.
void makeAnnotsIndirect(CosObj page)
{
    const CosObj annotations = Cos.getDictEntry(page, "Annots"_atom);
    std::vector<CosObj> all
        = IsArray(annotations) ? GetArrayItems(annotations) : std::vector<CosObj>();
    const auto isDirect = [](CosObj each) { return IsDict(each) && !Cos.isIndirect(each); };
    // A page without direct annotations keeps the list that it has. Otherwise a new list is made,
    // in which only the direct ones are replaced by copies and the order stays.
    if (std::ranges::none_of(all, isDirect))
        return;
    const CosDoc document = Cos.getObjectDoc(page);
    const CosObj list = Cos.newArray(document, false, static_cast<std::int32_t>(all.size()));
    for (std::int32_t i = 0; const CosObj each : all)
        Cos.putArrayItem(
            list, i++, isDirect(each) ? CopyCosObject(document, each, true, true) : each);
    Cos.putDictEntry(page, "Annots"_atom, list);
}

// Takes the first subform of the template, with a dot for hasFieldBelow. Empty without a template
// or a subform, and then no page is searched for fields.
std::string nameOfRoot(const piDocumentContext& form)
{
    XFATemplateModelImpl* const design = form.getTemplateModel();
    if (design)
        for (XFANodeImpl* child : design->children())
            if (child->getTag() == XFATag::subform)
                return std::string(child->getSOMExpression(design).view()) + '.';
    return {};
}

}

void FindXFAPages(piDocumentContext& form, std::size_t laidOut)
{
    const PDDoc document = form.getDocument();
    const auto noted = ReadNotedFormPages(document);
    if (noted && noted->areAllThere)
        return;
    const DocFlagsGuard flags(document);
    const std::string root = nameOfRoot(form);
    if (noted) // others may be copies, which have its fields
        return NoteFormPages(document, listPagesWithFields(document, noted->pages, root));
    std::vector<CosObj> pages = ListFormPages(document);
    const CosObj needsRendering
        = Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), "NeedsRendering"_atom);
    // The kind is checked first, as a damaged file can have anything under this key.
    const bool standsForForm
        = Cos.getObjectType(needsRendering) == CosKind::boolean && Cos.getBoolean(needsRendering);
    // Programs that join files drop that entry. A live form that has no field on any page isn't
    // shown there, either.
    const bool mayShowForm = !standsForForm && !laidOut;
    // With 3 pages laid out and 8 in the file, the search runs from page 8 back to page 4; a field
    // on page 5 makes it 5 pages, and none leaves it at 3. If nothing is laid out and the file
    // doesn't say that it only stands for the form, page 1 is searched too, and one field anywhere
    // makes all pages the form's.
    std::size_t count = standsForForm || !laidOut ? 1 : laidOut;
    for (std::size_t i = pages.size(); i > (mayShowForm ? 0 : count); --i) {
        const HeldPage page
            = HeldPage::own(PDModel.acquirePage(document, static_cast<std::int32_t>(i) - 1));
        if (!root.empty() && hasFieldBelow(page.get(), root)) {
            count = mayShowForm ? pages.size() : i;
            break;
        }
    }
    // A single page needn't be the first: a notice is preferred wherever it stands, so it is
    // looked for before the list is cut.
    if (const auto notice = std::ranges::find_if(pages, IsNoticePage);
        count == 1 && notice != pages.end())
        pages = {*notice};
    pages.resize(std::min(count, pages.size()));
    NoteFormPages(document, pages);
}

void JoinXFAPages(PDDoc document)
{
    const std::vector<CosObj> own = ListFormPages(document);
    if (own.empty())
        return;
    const DocFlagsGuard flags(document);
    // Indices are read anew for each page, as every move shifts them. Of F1 A F2 B F3, A goes
    // behind F3 first, and then B is found at index 2, still between the form's first and last
    // page.
    const PageGrant grant(document);
    for (const CosObj page : ListPagesOfOthers(document))
        if (const std::int32_t index = PDModel.pageFromCosObj(page);
            index > PDModel.pageFromCosObj(own.front())
            && index < PDModel.pageFromCosObj(own.back())) {
            // The host moves no pages, so another one takes over all that this one has.
            const HeldPage moved = HeldPage::own(PDModel.createPage(
                document, PDModel.getPageCount(document) - 1, GetRectEntry(page, "MediaBox"_atom)));
            takeEntries(PDModel.getPageCosObj(moved.get()), page);
            // The new page was added at the end, so the index found before is still that of the
            // old one.
            PDModel.deletePages(document, index, index);
        }
}

void WriteXFAPages(piDocumentContext& form, const std::function<void()>& pass)
{
    const std::vector<CosObj> others = ListPagesOfOthers(form.getDocument());
    const std::vector<CosObj> former = ListFormPages(form.getDocument());
    {
        const DocFlagsGuard flags(form.getDocument());
        // Comes before the links are noted: it replaces direct links by copies, and a note of the
        // replaced ones would change objects that no page has any more.
        std::ranges::for_each(former, makeAnnotsIndirect);
    }
    const WaysToForm ways(form.getDocument(), former, others);
    pass();
    const PDDoc document = form.getDocument();
    if (!document) // a script has closed it
        return;
    const DocFlagsGuard flags(document);
    // Whatever wasn't a page of others before the pass is the form's now, whether it was kept or
    // added. The list follows the order of the document, which is what the positions in follow()
    // count by.
    const std::unordered_set<CosObj> known(others.begin(), others.end());
    std::vector<CosObj> own;
    for (std::int32_t i = 0; i < PDModel.getPageCount(document); ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
        if (const CosObj dictionary = PDModel.getPageCosObj(page.get());
            !known.contains(dictionary))
            own.push_back(dictionary);
    }
    ways.follow(own);
    NoteFormPages(document, own);
}
