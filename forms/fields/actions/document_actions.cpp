/*
 * Finds the places in a document where chains of actions begin and passes them to a visitor with
 * their owner. VisitDocumentActions goes through the catalog, bookmarks, pages and hidden
 * templates, with visitPage and visitTriggers looking into the single dictionaries. Missing
 * entries are passed on without a check, so visitors have to cope with the null object.
 */
#include "forms/fields/actions/document_actions.h"

#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/templates/template_names.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <unordered_set>
#include <vector>

namespace {

void visitTriggers(CosObj owner, const ActionVisitor& visit)
{
    const CosObj actions = Cos.getDictEntry(owner, "AA"_atom);
    if (!IsDict(actions))
        return;
    for (int i = firstAdditionalTrigger; i <= lastWidgetTrigger; ++i)
        visit(owner, Cos.getDictEntry(actions, TriggerAtom(i)));
    // Triggers outside the numbered range are looked up by name.
    for (const Atom key : {"PO"_atom, "PC"_atom, "PV"_atom, "PI"_atom, "O"_atom, "C"_atom,
             "WC"_atom, "WS"_atom, "DS"_atom, "WP"_atom, "DP"_atom})
        visit(owner, Cos.getDictEntry(actions, key));
}

void visitPage(CosObj page, const ActionVisitor& visit)
{
    visitTriggers(page, visit);
    const CosObj annotations = Cos.getDictEntry(page, "Annots"_atom);
    for (std::int32_t i = 0; IsArray(annotations) && i < Cos.getArrayLength(annotations); ++i)
        if (const CosObj annotation = Cos.getArrayItem(annotations, i); IsDict(annotation)) {
            visit(annotation, Cos.getDictEntry(annotation, "A"_atom));
            visitTriggers(annotation, visit);
        }
}

}

void VisitBookmarks(PDDoc document, const ActionVisitor& visit)
{
    std::vector<CosObj> waiting{
        Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), "Outlines"_atom)};
    // Damaged links may lead back to a bookmark visited before, which would keep the loop going
    // without end.
    std::unordered_set<CosObj> seen;
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        if (!IsDict(next) || !seen.insert(next).second)
            continue;
        visit(next, Cos.getDictEntry(next, "A"_atom));
        // Next is pushed last and so taken first. With A, its child a, and the sibling B with the
        // child b, the order is A, B, b, a.
        waiting.push_back(Cos.getDictEntry(next, "First"_atom));
        waiting.push_back(Cos.getDictEntry(next, "Next"_atom));
    }
}

void VisitDocumentActions(PDDoc document, const ActionVisitor& visit)
{
    const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document));
    visit(catalog, Cos.getDictEntry(catalog, "OpenAction"_atom));
    visitTriggers(catalog, visit);
    VisitBookmarks(document, visit);
    const std::int32_t pages = PDModel.getPageCount(document);
    for (std::int32_t i = 0; i < pages; ++i)
        tryHost([&] { // a damaged page keeps what it has
            const HeldPage held = HeldPage::own(PDModel.acquirePage(document, i));
            visitPage(PDModel.getPageCosObj(held.get()), visit);
        });
    // Hidden templates aren't among the numbered pages, so the loop above doesn't reach them.
    for (const auto& [name, page] : ListTemplateNames(document, TemplateTree::hidden))
        if (IsDict(page))
            tryHost([&] { visitPage(page, visit); });
}
