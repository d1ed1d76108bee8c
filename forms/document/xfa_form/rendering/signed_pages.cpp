/*
 * Compares what a form shows now with the pages that are already in its file, and tells the person
 * of the differences in notes. Names of fields and signatures go through tellOfNew, which sets
 * them against the names from the call before. Texts of draws and captions are kept by
 * KeepXFATextsOfPages and compared later, either with the words read from the pages or with what
 * the form said then. Both memories are in the XFAKnownPages of form.rendering(), so
 * TellOfOldXFATexts and TellOfXFATextsUnlikePages have nothing to compare until
 * KeepXFATextsOfPages has run. A note needs a watched form and a view of its document.
 */
#include "forms/document/xfa_form/rendering/signed_pages.h"

#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/page_writer.h"
#include "forms/document/xfa_form/rendering/paper_pages.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/document/xfa_output/formfields/records/page_reset.h"
#include "forms/engine/text/model/range.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/draw.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/shown_text.h"

#include <algorithm>
#include <iterator>
#include <vector>

// Sets the presence of each field in the form against whether the document has a field bound to
// it. The set stays empty where that comparison doesn't apply: without a document or form model,
// when the form is rendered dynamically, when the noted pages aren't all there, or when the
// document has XFA pages of its own.
std::set<std::string> FindXFAFieldsUnlikePages(piDocumentContext& form)
{
    std::set<std::string> names;
    const PDDoc document = form.getDocument();
    XFAFormModelImpl* const model = GetXFAFormModel(form.getAppModel());
    if (!document || !model || form.needsDynamicRender(true))
        return names;
    // All of them are the form's own until somebody signs.
    const auto noted = ReadNotedFormPages(document);
    if (!noted || !noted->areAllThere || HasOwnXFAPages(document))
        return names;
    VisitFormFields(model, [&](XFANodeImpl& field) {
        XFANodeImpl* const parent = field.getParent();
        // A member of an exclusion group may be bound through its group, so both are looked up,
        // and the group gives the name. Three hidden buttons of one group thus make a single
        // entry.
        XFANodeImpl* const group
            = parent && parent->getTag() == XFATag::exclGroup ? parent : nullptr;
        const bool isOnPage = GetBoundField(&field) || (group && GetBoundField(group));
        // Two cases end up in the set: a visible field that has nothing bound to it, and a field
        // that takes no place in the form although something is bound to it.
        const XFAPresence presence = GetXFAEffectivePresence(field);
        // An invisible one leaves its place empty, as its widget does.
        if (presence != XFAPresence::invisible && isOnPage != (presence == XFAPresence::visible))
            names.emplace((group ? *group : field).getSOMName().view());
        return true;
    });
    return names;
}

// Starts from the signed fields of the document and looks for their nodes, because a field that
// the form has removed can't be found by walking the form.
std::set<std::string> FindXFASignaturesOutOfSight(piDocumentContext& form)
{
    std::set<std::string> names;
    const PDDoc document = form.getDocument();
    const bool isLive = form.needsDynamicRender(true);
    for (const CosObj dictionary : document ? FindSignedFields(document) : std::vector<CosObj>()) {
        CPDField* const field
            = GetOrCreateFieldForDict(GetAllFields(document, true), dictionary, false);
        if (!field || IsFieldOfOthers(*field, form.getAppModel()))
            continue;
        const XFANode node = field->getXFANode(true);
        // A signature without a node is named for every kind of form, while its presence counts
        // only when the form is rendered dynamically. The node is tested first, since the presence
        // is read through it.
        if (!node || (isLive && GetXFAEffectivePresence(*node) != XFAPresence::visible))
            names.emplace(XQStringFromFormString(field->getFullName()).view());
    }
    return names;
}

namespace {

// True if the laid-out box has taken in text from other objects. A node that has no box model yet
// counts as showing nothing of others.
bool showsOthers(const XFALayoutNodeImpl& node)
{
    return node.getBoxModel() && node.getBoxModel()->hasResolvedReferences();
}

XFATag contentOfDraw(XFANodeImpl& node)
{
    // A value that is still the default one is treated like no value, so callers see a content tag
    // only for a draw that has been given content.
    XFANodeImpl* const value
        = node.isKindOf(classDraw) ? node.getChildByTag(XFATag::value, 0) : nullptr;
    return GetXFATag(value && !value->isDefault() ? value->peekOneOfChild() : nullptr);
}

// Whoever has filled in the form without its scripts has left what they had written before.
bool isWrittenByScripts(XFANodeImpl& node)
{
    // Goes by the kind of content alone and looks at no script: a draw with plain or rich text
    // qualifies, while a field or a draw with other content doesn't.
    const XFATag content = contentOfDraw(node);
    return content == XFATag::text || content == XFATag::exData;
}

// A draw shows other objects in its laid-out text alone.
xqString textBesideValue(XFANodeImpl& node, XFAFormLayout& layout)
{
    // For a field this is its caption, not what has been filled in. For a draw it is the laid-out
    // text where that has resolved references, and otherwise the raw value, also when the draw has
    // no layout node.
    auto* const draw = castObject<XFADrawImpl>(&node);
    if (!draw)
        return GetNodeCaptionText(&node);
    const XFALayoutNode shown = layout.getFirstLayoutNode(node);
    auto* const box = shown ? shown->getBoxModel().as<XFABoxModelContentImpl>() : nullptr;
    xqTextRegion* const text = box && box->hasResolvedReferences() ? box->getTextRegion() : nullptr;
    return text ? xqTextRange(text).getText(true) : draw->getRawValue();
}

// Walks depth first. Draws and fields are tested before containers, so the walk doesn't descend
// into them.
template <class Visit> void visitDrawsAndFields(XFANodeImpl& container, const Visit& visit)
{
    for (XFANodeImpl* const child : container.children())
        if (child->isKindOf(classDraw) || child->isKindOf(classField))
            visit(*child);
        else if (child->isContainer())
            visitDrawsAndFields(*child, visit);
}

// Shows one note for the whole list. The wording depends on whether the form is printed anew, as
// paper then differs from the pages on the screen.
void tellOfTexts(piDocumentContext& form, const std::vector<XFAOwnValue>& texts)
{
    const ViewDoc view = PeluView.findViewDoc(form.getDocument());
    if (texts.empty() || !view || !form.loading().isWatched)
        return;
    CAS::Text message
        = MakeUIStringTextByKey(IsXFAPrintedAnew(form) ? "$$$/Forms/SignedPages/TextsButPaper"
                                                       : "$$$/Forms/SignedPages/Texts");
    message.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(texts)));
    ShowNoteText(view, message);
}

// Pages divide words and lines in their own way, and fonts may have no name for a sign.
bool isSameText(std::string_view one, std::string_view other)
{
    // Only ASCII letters and digits are compared, in order and with their case: "Total: 1,200"
    // equals "Total 1200", but not "total 1200". Two texts without any such character count as the
    // same, so that a missing page font can't raise a note.
    const auto lettersOf = [](std::string_view text) {
        std::string letters;
        std::ranges::copy_if(text, std::back_inserter(letters),
            [](char each) { return isASCIILetterOrDigit(static_cast<unsigned char>(each)); });
        return letters;
    };
    return lettersOf(one) == lettersOf(other);
}

XFAOwnValue nameText(XFANodeImpl& node, const xqString& text)
{
    return {NewASTextFromXQString(node.getSOMName()), NewASTextFromXQString(text)};
}

// Those that the pages of the file don't say where they are to stand.
std::vector<const XFAKnownPages::Text*> listOldTexts(
    piDocumentContext& form, XFAFormLayout& layout, const std::vector<XFAKnownPages::Text>& texts)
{
    // The result points into the list that was passed in, which must therefore stay unchanged for
    // as long as the result is used. The three vectors below run in parallel: entry i of each
    // belongs to the same text.
    const PDDoc document = form.getDocument();
    std::vector<const XFAKnownPages::Text*> sentences;
    std::vector<std::int32_t> pagesOfSentences;
    std::vector<FixedRect> places;
    const std::vector<CosObj> pages = ListFormPages(document);
    for (const XFAKnownPages::Text& text : texts) {
        const XFALayoutNode shown = layout.getFirstLayoutNode(*text.node);
        const auto index = shown ? layout.getPageIndex(*shown) : std::nullopt;
        // Left out are texts without a page in the layout, those on a page that the file doesn't
        // have, and those split over pages, as one rectangle can't hold them. Of the rest, only
        // texts that can have changed by themselves are worth reading.
        if (!index || *index >= pages.size() || shown->isSplit()
            || !(showsOthers(*shown) || isWrittenByScripts(*text.node)))
            continue;
        const std::int32_t number = PDModel.pageFromCosObj(pages[*index]);
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, number));
        const XFAPageSpace space(page.get());
        // The layout measures from its own origin, so the extent is first moved to its absolute
        // position, and its two corners are then converted to the coordinates of the page.
        const xqMeasureRect extent
            = OffsetRect(shown->getNominalExtent(), shown->getAbsolutePosition());
        const FixedPoint from = space.toPage(extent.getTopLeft()),
                         to = space.toPage(extent.getBottomRight());
        sentences.push_back(&text);
        pagesOfSentences.push_back(number);
        places.push_back({from.x, from.y, to.x, to.y});
    }
    std::vector<const XFAKnownPages::Text*> old;
    // Entries start as null and stay so if reading fails. The loop below skips them, so a text
    // that couldn't be read is not reported as old.
    std::vector<HostText> found(places.size());
    tryHost([&] { // without the library that reads pages, nobody knows
        if (!places.empty())
            readShownTexts(document, pagesOfSentences.data(), places.data(),
                static_cast<std::int32_t>(places.size()), found.data());
    });
    for (std::size_t i = 0; i < found.size(); ++i)
        if (found[i] && !isSameText(CAS::Text::own(found[i]).utf8(), sentences[i]->text.view()))
            old.push_back(sentences[i]);
    return old;
}

// Reports the names in now that told lacks, in the order of the set. With "a" in told and "a",
// "b", "c" in now, the list in the note reads "b", "c".
void tellOfNew(piDocumentContext& form, const char* key, std::set<std::string> now,
    std::set<std::string>& told)
{
    std::string added;
    for (const std::string& name : now)
        if (!told.contains(name))
            added += (added.empty() ? "\"" : ", \"") + name + '"';
    // Replaced before the checks for a note, so names found without a window count as told. A name
    // that drops out of the set and comes back later is new again.
    told = std::move(now);
    const ViewDoc view = PeluView.findViewDoc(form.getDocument());
    if (added.empty() || !view || !form.loading().isWatched)
        return;
    CAS::Text message = MakeUIStringTextByKey(key);
    message.replaceCString("%1", NewASTextFromXQString(xqString(added)));
    ShowNoteText(view, message);
}

}

// Hands over its own remembered set by reference, which tellOfNew then overwrites with the current
// names.
void TellOfXFAFieldsUnlikePages(piDocumentContext& form)
{
    tellOfNew(form, "$$$/Forms/SignedPages/Presence", FindXFAFieldsUnlikePages(form),
        form.rendering().getKnownPages().fieldsUnlikePages);
}

// Keeps a memory separate from that of the fields, because a signature can be out of sight in a
// form where FindXFAFieldsUnlikePages has nothing to compare.
void TellOfXFASignaturesOutOfSight(piDocumentContext& form)
{
    tellOfNew(form, "$$$/Forms/SignedPages/Signature", FindXFASignaturesOutOfSight(form),
        form.rendering().getKnownPages().signaturesOutOfSight);
}

// Starts the memory of texts afresh. An early return leaves the former one as it was.
void KeepXFATextsOfPages(piDocumentContext& form, XFAPageSource source)
{
    const PDDoc document = form.getDocument();
    XFAFormModelImpl* const model = GetXFAFormModel(form.getAppModel());
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (!model || !layout || !document || !HasNotedFormPages(document))
        return;
    XFAKnownPages& pages = form.rendering().getKnownPages();
    // Pages just written from the form can't hold older texts, so the comparison with them is
    // marked as done. Pages from the file still need it once.
    pages.areOldTextsTold = source == XFAPageSource::written;
    pages.texts.clear();
    visitDrawsAndFields(*model, [&](XFANodeImpl& node) {
        // Texts that are empty now are not kept, so words that appear there later are not told.
        if (xqString text = textBesideValue(node, *layout); !text.isEmpty())
            pages.texts.push_back({&node, std::move(text)});
    });
}

// Compares the kept texts with the pages once. Until the form has a layout, is watched and has a
// view, it returns without setting the flag, so that a later call can still do the work.
void TellOfOldXFATexts(piDocumentContext& form)
{
    XFAKnownPages& known = form.rendering().getKnownPages();
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (known.areOldTextsTold || !layout || !form.loading().isWatched
        || !PeluView.findViewDoc(form.getDocument()))
        return;
    known.areOldTextsTold = true;
    // Refreshing these also moves the starting point for TellOfXFATextsUnlikePages, which would
    // otherwise tell of texts that were merely completed while the form opened.
    for (XFAKnownPages::Text& text : known.texts) // some are written once the document is ready
        if (text.node->getModel() && contentOfDraw(*text.node) == XFATag::text)
            text.text = textBesideValue(*text.node, *layout);
    std::vector<XFAOwnValue> old;
    for (const XFAKnownPages::Text* const text : listOldTexts(form, *layout, known.texts))
        old.push_back(nameText(*text->node, text->text));
    tellOfTexts(form, old);
}

// Builds a list of its own from draws with resolved references, and leaves the kept texts and
// their flag alone, so it can be asked at any time without silencing a later note.
bool HasOldXFATexts(piDocumentContext& form)
{
    XFAFormModelImpl* const model = GetXFAFormModel(form.getAppModel());
    XFAFormLayout* const layout = form.rendering().getLayout();
    std::vector<XFAKnownPages::Text> texts;
    if (model && layout)
        visitDrawsAndFields(*model, [&](XFANodeImpl& node) {
            const XFALayoutNode shown = layout->getFirstLayoutNode(node);
            if (shown && node.isKindOf(classDraw) && showsOthers(*shown))
                texts.push_back({&node, textBesideValue(node, *layout)});
        });
    // A list with entries implies that there is a layout, which makes it valid to dereference the
    // pointer after the first test.
    return !texts.empty() && !listOldTexts(form, *layout, texts).empty();
}

void TellOfXFATextsUnlikePages(piDocumentContext& form)
{
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (!layout)
        return;
    std::vector<XFAOwnValue> changed;
    // The predicate also collects: a changed text goes into the note and out of the memory. If a
    // caption kept as "Total" becomes "Sum", the note gives "Sum", and a later change to "Amount"
    // is silent.
    std::erase_if(form.rendering().getKnownPages().texts, [&](const XFAKnownPages::Text& former) {
        const xqString now
            = former.node->getModel() ? textBesideValue(*former.node, *layout) : former.text;
        // A node that no longer has a model is compared with its own former text, so it stays in
        // the list and is not told.
        if (now == former.text)
            return false;
        changed.push_back(nameText(*former.node, now));
        return true;
    });
    tellOfTexts(form, changed);
}

// Lists the current text of each draw or caption with resolved references, whether or not it
// differs from the pages. Nothing is remembered, so each call tells anew.
void TellOfXFATextsOnPaper(piDocumentContext& form)
{
    const PDDoc document = form.getDocument();
    XFAFormModelImpl* const model = GetXFAFormModel(form.getAppModel());
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (!model || !layout || form.needsDynamicRender(true) || !HasNotedFormPages(document)
        || HasOwnXFAPages(document) || IsXFAPrintedAnew(form))
        return;
    std::vector<XFAOwnValue> texts;
    visitDrawsAndFields(*model, [&](XFANodeImpl& node) {
        const XFALayoutNode shown = layout->getFirstLayoutNode(node);
        if (shown && showsOthers(*shown))
            texts.push_back(nameText(node, textBesideValue(node, *layout)));
    });
    tellOfTexts(form, texts);
}
