/*
 * Finds the fields whose text is larger than the room it is shown in, and names them to the person
 * in one note. Two searches share the work: amounts and dates are measured against their boxes in
 * the layout, while the other texts are asked of the text widgets on the pages. Both ask
 * isMisreadWhenCut, one for yes and the other for no, so that no field is named by both. The
 * search of the pages needs a form that isn't rendered dynamically, and that of the layout needs a
 * layout; without these they find nothing. What was told about signed documents is kept with the
 * known pages of the rendering.
 */
#include "forms/document/xfa_form/rendering/cut_texts.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/paper_pages.h"
#include "forms/document/xfa_form/rendering/signed_pages.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/alerts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/field_visiting.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <string>
#include <utility>

namespace {

bool isCut(CPDField& field)
{
    // One cut widget is enough. A widget of another kind gives null in the cast and is passed
    // over.
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i)
        if (auto* widget = dynamic_cast<CTextWidget*>(field.getWidget(i));
            widget && widget->isTextCut())
            return true;
    return false;
}

// A text that lacks its end is seen to do so; "1,234,56" and "12/31/20" are taken for whole.
bool isMisreadWhenCut(XFANodeImpl& field)
{
    // The kind of widget is asked as well as the content, so a numeric or date field counts even
    // if its value isn't numeric.
    const XFATag widget = GetXFATag(PeekXFAWidget(field));
    return widget == XFATag::numericEdit || widget == XFATag::dateTimeEdit
        || IsXFANumeric(PeekXFAValueContent(field));
}

bool isCutAtSide(XFALayoutNodeImpl& node)
{
    auto* const box = castObject<XFABoxModelContentImpl>(node.getBoxModel().get());
    const xqTextDisplay* const text = box ? box->getTextDisplay() : nullptr;
    if (!text)
        return false;
    // A text runs along the width of its box at 0 and 180 degrees and along the height at 90 and
    // 270. In a box of 72 by 20 points, a text 75 points wide is over by 3 points when upright,
    // but by 55 when turned by 90.
    const xqMeasureRect room = box->getContentExtent();
    const bool isUpright = box->getRotation() % 180 == 0;
    constexpr xqMeasurement barelySeen(MeasureUnit::point, 1000);
    const bool isCut
        = text->getTextRect(false).getWidth() - (isUpright ? room.getWidth() : room.getHeight())
        > barelySeen;
    // The comparison is done before this, because the text display belongs to the box and isn't to
    // be used once the box has dropped it.
    box->dropText();
    return isCut;
}

std::vector<XFAOwnValue> findCutAmounts(piDocumentContext& form)
{
    std::vector<XFAOwnValue> cut;
    const XFANode model = form.getFormModel();
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (!model || !layout)
        return cut;
    VisitFormFields(model, [&](XFANodeImpl& node) {
        auto& field = static_cast<XFAFieldImpl&>(node);
        if (!isMisreadWhenCut(field) || field.isNull())
            return true;
        // Measured where the field is laid out first; a field that has no place in the layout
        // isn't named.
        const XFALayoutNode laidOut = layout->getFirstLayoutNode(field);
        if (laidOut && isCutAtSide(*laidOut))
            cut.push_back({CAS::Text::fromUTF8(field.getSOMExpression(model.get()).c_str()),
                CAS::Text::fromUTF8(field.getFormattedValue().c_str())});
        return true;
    });
    return cut;
}

void tellOfCut(piDocumentContext& form, const std::vector<XFAOwnValue>& cut)
{
    if (cut.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/Print/CutTexts");
    message.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(cut)));
    ShowNoteText(PeluView.findViewDoc(form.getDocument()), message);
}

}

std::vector<XFAOwnValue> FindXFATextsCutByPages(piDocumentContext& form)
{
    std::vector<XFAOwnValue> cut;
    // Without a tree the list stays empty, which is what a dynamically rendered form gets.
    CPDFieldTree* const tree
        = form.needsDynamicRender(true) ? nullptr : GetAllFields(form.getDocument(), true);
    if (!tree)
        return cut;
    tree->forEachField(true, [&](CPDField* field) {
        const XFANode node = field->getType() == "Tx"_atom ? field->getXFANode(true) : nullptr;
        // The node is null for a field that isn't a text, so the test of its kind stands before
        // the calls through it. A field with a height of its own isn't meant to grow and is left
        // out.
        if (IsXFAKindOf(node, classField) && !node->isPropertySpecified(XFATag::h)
            && GetXFAEffectivePresence(*node) == XFAPresence::visible && !isMisreadWhenCut(*node)
            && isCut(*field))
            cut.push_back(
                {field->getFullName().toText(), field->getValueKey(FormString::utf16).toText()});
        return true;
    });
    return cut;
}

void TellOfCutXFATexts(piDocumentContext& form)
{
    // The amounts are looked for in each case; the texts on the pages matter only if those pages
    // are the ones that get printed.
    std::vector<XFAOwnValue> cut = findCutAmounts(form);
    if (!IsXFAPrintedAnew(form))
        std::ranges::move(FindXFATextsCutByPages(form), std::back_inserter(cut));
    tellOfCut(form, cut);
}

void TellOfXFATextsCutBySignature(piDocumentContext& form)
{
    if (!form.getDocument() || !form.loading().isWatched
        || FindSignedFields(form.getDocument()).empty())
        return;
    std::vector<XFAOwnValue> cut = FindXFATextsCutByPages(form);
    std::set<std::string> names;
    for (const XFAOwnValue& each : cut)
        names.insert(each.field.utf8());
    // The new names replace the old ones before the list is thinned out. With A and B told earlier
    // and B and C cut now, the note names C, and B and C are remembered; A would be named again if
    // it were cut again.
    const std::set<std::string> told
        = std::exchange(form.rendering().getKnownPages().cutTexts, std::move(names));
    std::erase_if(cut, [&](const XFAOwnValue& each) { return told.contains(each.field.utf8()); });
    tellOfCut(form, cut);
}
