/*
 * Walks the fields of one page, handing the speller one text per request. The position lives in
 * the SpellCheckData of the record, so a request goes on where the last one stopped, as long as
 * the page is the same and the request counter is above 0. Fields that cannot be checked or have
 * no text are passed over; the one found becomes the current field, which the corrections then
 * write to. When the page has no more, the state is reset and the answer is 0.
 */
#include "forms/tools/dialogs/spell/page_walk.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/host/tables/host_calls.h"
#include "forms/tools/dialogs/spell/spell_check_data.h"
#include "forms/tools/dialogs/spell/xfa_fields.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/layout/layout_queries.h"
#include "pellumo/api/pd_model.h"

namespace {

// The page is set after the reset, which puts it back to -1.
void beginPage(const SpellDomainRecord& record, SpellCheckData& state)
{
    state.reset();
    state.page = record.page;
}

PageView showPage(const SpellDomainRecord& record)
{
    const PageView pageView = PeluView.getPageView(record.document);
    if (record.page >= 0 && PeluView.getCurrentPageNum(pageView) != record.page)
        PeluView.goToPage(pageView, record.page);
    return pageView;
}

// Without a current field, at the start of a page or after scripts have removed it, the page is
// walked from its beginning. An annotation seen before ends the walk.
bool walkWidgets(SpellDomainRecord& record, SpellCheckData& state)
{
    if (!state.getCurrentAnnot().getField(record.document))
        beginPage(record, state);
    while (const PDAnnot widget = state.nextWidgetOnPage()) {
        if (state.isAnnotVisited(widget))
            break;
        if (!IsSpellCheckableField(CPDAnnotSpell{widget}.getField(record.document)))
            continue;
        if (!HasSpellCheckText(record, state, widget)) {
            // A field that could be checked but has no text still counts as a request; one that is
            // not checkable does not.
            ++record.requestCounter;
            continue;
        }
        // Has to come before the text is read, because it loads the buffer from which rich text is
        // taken.
        state.setCurrentAnnot(widget);
        SetCurrentText(record, state.getCurrentText());
        // A failure to scroll is ignored: the text has been handed over and can be checked all the
        // same.
        tryHost([&] { ScrollPageViewToAnnot(showPage(record), widget); });
        return true;
    }
    return false;
}

bool hasXFAText(SpellDomainRecord& record, const xqString& expression, const XFANode& node)
{
    if (StateOf(record).getXFAFieldText(node, FormString::utf16).isBlank())
        return false;
    if (!GetXFAFieldSpellValue(node, false).isRich)
        return true;
    // Markup may hold no characters, as "<p/>" does. Loading it into a scratch state shows this
    // without moving the walk's own position.
    SpellCheckData scratch{record};
    scratch.setCurrentXFANode(expression);
    return !scratch.getCurrentXFAText().isEmpty();
}

void showXFAField(const SpellDomainRecord& record, const MISpellXFANode& field)
{
    showPage(record);
    piDocumentContext* context = FindDocumentContext(PeluView.getPDFDocument(record.document));
    XFAClientManager* client = context ? context->rendering().getClientManager() : nullptr;
    // The scripts of the page may have changed the form.
    if (const XFANode node = field.resolve(record.document); client && node)
        client->scrollIntoView(FindLayoutNode(context->getLayout(), node));
}

bool walkXFAFields(SpellDomainRecord& record, SpellCheckData& state)
{
    if (!state.getCurrentXFANode().resolve(record.document))
        beginPage(record, state);
    for (;;) {
        const MISpellXFANode field{state.nextXFAField()};
        const XFANode node = field.resolve(record.document);
        // Past the last field the expression is empty and resolves to nothing, which ends the
        // walk.
        if (!node || state.isXFAFieldVisited(field.expression))
            return false;
        if (!IsSpellCheckableXFAField(node))
            continue;
        if (!hasXFAText(record, field.expression, node)) {
            ++record.requestCounter;
            continue;
        }
        state.setCurrentXFANode(field.expression);
        SetCurrentText(record, state.getCurrentXFAText());
        tryHost([&] { showXFAField(record, field); });
        return true;
    }
}

}

std::uint16_t GetAllFieldsDomainText(SpellDomainRecord* record)
{
    SpellCheckData& state = StateOf(*record);
    ClearCurrentText(*record);
    CommitOpenEdit(record->document);
    // With counter 0 the walk starts over. With counter 1 on the same page it goes on behind the
    // last field, and when the record moves from page 0 to page 1 it starts over again.
    if (record->requestCounter <= 0 || state.page != record->page)
        state.reset();
    // getFieldText prefers a loaded buffer to the value of the field it is given, so the last
    // field's buffer would pass for the text of the next one.
    state.dropRichTextBuffer();

    const PDPage page
        = PDModel.acquirePage(PeluView.getPDFDocument(record->document), record->page);
    if (!page)
        return false;
    // Holds the page until the walk is over, whichever way the function is left.
    const AtEnd release{[&] { PDModel.releasePage(page); }};
    const bool isFound = IsMirroredXFAForm(record->document) ? walkXFAFields(*record, state)
                                                             : walkWidgets(*record, state);
    if (!isFound)
        state.reset();
    return isFound;
}
