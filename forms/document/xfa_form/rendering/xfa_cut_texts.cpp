/*
 * Finds texts, labels and barcodes that don't fit into their places on paper. For pages in the
 * file, FindXFATextsCutByPages asks the widgets and counts cells; the other searches go by the
 * layout of the form, with IsXFATextCut as the test for the text of a single field. Visibility and
 * print relevance filter the results throughout, as what is only on the screen doesn't matter
 * here. Nothing is kept between calls: each search walks the form again and returns a new list,
 * which is empty if there is no layout or model to walk.
 */
#include "forms/document/xfa_form/rendering/xfa_cut_texts.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_output/toq/fields/shown_list.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/box/last_line.h"
#include "forms/xfa/layout/box/widgets/matrix_barcode_box.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "forms/xfa/template/queries/known_name.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <set>
#include <utility>

namespace {

// One widget that cuts the text is enough, even if others of the same field show it whole.
bool isCut(CPDField& field)
{
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i)
        if (CWidget* const widget = field.getWidget(i); widget && widget->isTextCut())
            return true;
    return false;
}

bool hasMoreThanItsCells(XFANodeImpl& node)
{
    auto* const field = castObject<XFAFieldImpl>(&node);
    // A count of 0 means that the field isn't divided into cells, and nothing is cut then.
    // Characters are counted as code points, not bytes: nine of them in eight cells are too many.
    const std::int32_t cells = field ? CountXFACells(node) : 0;
    return cells > 0 && std::cmp_greater(field->getFormattedValue().countCodePoints(), cells);
}

// What is for the screen alone can be scrolled there.
bool isOnPaper(XFANodeImpl& object)
{
    return GetXFAEffectivePresence(object) == XFAPresence::visible
        && GetInheritedPrintRelevance(&object) != XFAPrintRelevance::shownOnly;
}

// A text that lacks its end is seen to do so; "1,234,56" and "12/31/20" are taken for whole.
bool isMisreadWhenCut(XFANodeImpl& field)
{
    // The type of the value counts as well as the widget, so a number in a plain text field is
    // included.
    const XFATag widget = GetXFATag(PeekXFAWidget(field));
    return widget == XFATag::numericEdit || widget == XFATag::dateTimeEdit
        || IsXFANumeric(PeekXFAValueContent(field));
}

// What is left of the paper for a field that grows with its text beyond it.
std::optional<xqMeasurement> findRoomOnPage(const XFALayoutNodeImpl& field)
{
    // The topmost parent serves as the page. On one 600 wide, a field at 500 with a width of 200
    // has a room of 100. There is no result if the field fits, has no parent, or the page has no
    // width.
    const XFALayoutNodeImpl* page = &field;
    while (page->getParent())
        page = page->getParent();
    const xqMeasurement room = page->getWidth() - field.getAbsolutePosition().x;
    return page != &field && page->getWidth() > xqMeasurement() && field.getWidth() > room
        ? std::optional{room}
        : std::nullopt;
}

bool holdsText(XFANodeImpl& field)
{
    XFANodeImpl* const widget = PeekXFAWidget(field);
    // A field without a widget counts as a text field. Of the choice lists only dropdowns do; list
    // boxes are handled separately by the callers.
    switch (GetXFATag(widget)) {
    case XFATag::none:
    case XFATag::textEdit:
    case XFATag::numericEdit:
    case XFATag::dateTimeEdit:
        return true;
    default:
        return IsXFADropDownList(widget);
    }
}

// A dropdown is an empty cell in the layout of a form whose pages are in the file.
bool hasLaidOutText(XFANodeImpl& field, XFAFormLayout& layout)
{
    const XFALayoutNode laidOut = layout.getFirstLayoutNode(field);
    return laidOut && castObject<XFABoxModelContentImpl>(laidOut->getBoxModel().get());
}

// The excess over the room has to be larger than this before a text counts as cut, so that tiny
// differences in measuring raise nothing.
constexpr xqMeasurement barelySeen(MeasureUnit::point, 1000);

// A text that goes on from page to page may have an end to that.
bool isCutBelowPages(XFALayoutNodeImpl& field)
{
    // Only the last piece can tell: in earlier ones the text goes on by design. It is cut if its
    // last line ends further down than the lines shown there.
    const XFALayoutNodeImpl* last = &field;
    while (const XFALayoutNodeImpl* const next = last->getNextPiece())
        last = next;
    auto* const box = castObject<XFABoxModelContentImpl>(last->getBoxModel().get());
    const auto [text, shown]
        = box ? box->getShownLines() : std::pair<xqRef<XFAOMRADisplayImpl>, xqMeasureRect>();
    const auto line = text && !shown.isEmpty()
        ? FindLastXFALine(text->getDisplay(), box->getTextPositions()->end)
        : std::nullopt;
    return line && line->y1() - shown.y1() > barelySeen;
}

// Lines that begin below their room are left out.
bool losesLastLine(
    const xqTextDisplay& text, const xqTextPosn& end, const xqMeasureRect& room, bool isUpright)
{
    // A line that begins within the room is kept even if it sticks out. With a room of 30, a last
    // line starting at 28 remains and one starting at 30 is lost. For a quarter turn the lines
    // stack along the width of the box.
    const auto last = FindLastXFALine(text, end);
    return last && last->y0() >= (isUpright ? room.getHeight() : room.getWidth());
}

bool losesLastLine(XFALayoutNodeImpl& draw)
{
    auto* const box = castObject<XFABoxModelContentImpl>(draw.getBoxModel().get());
    // Boxes that can grow or go on in another piece have no fixed room to lose lines in. The check
    // for overflow comes before the text is asked for.
    if (!box || box->isSplitPiece() || box->isHeightGrowable() || !box->isContentOverflowing())
        return false;
    const bool isLost = losesLastLine(*box->getTextDisplay(), box->getTextPositions()->end,
        box->getContentExtent(), box->getRotation() % 180 == 0);
    // The text is dropped only after it has been measured, as the measuring refers to the display
    // that the box hands out.
    box->dropText();
    return isLost;
}

bool losesLastLineOfCaption(XFALayoutNodeImpl& field)
{
    auto* const box = castObject<XFABoxModelCaptionableImpl>(field.getBoxModel().get());
    // The caption is dereferenced only after the box has reported that it overflows, so the order
    // of these tests matters.
    return box && !box->isSplitPiece() && box->isCaptionOverflowing()
        && box->getCaption()->presence == XFAPresence::visible
        && losesLastLine(box->getCaption()->display->getDisplay(), box->getCaption()->end,
            box->getCaptionExtent(), box->getRotation() % 180 == 0);
}

void collectCutLabels(
    XFALayoutNodeImpl& node, std::set<XFANodeImpl*>& seen, std::vector<CAS::Text>& cut)
{
    // Goes into all children except draws, fields included. Each child must have a form node.
    for (XFALayoutNodeImpl* child : node.children()) {
        XFANodeImpl& formNode = *child->getFormNode();
        const bool isDraw = formNode.getTag() == XFATag::draw;
        if (!isDraw)
            collectCutLabels(*child, seen, cut);
        if (!isDraw && !formNode.isKindOf(classField))
            continue;
        // Those of repeated rows are as large, and nearly always say the same.
        XFANodeImpl* const design = GetXFATemplateNode(formNode);
        // The design is marked as seen before the other tests, so the first instance met decides
        // for all of them: twenty rows of a table give a label at most once.
        if (seen.insert(design ? design : &formNode).second && isOnPaper(formNode)
            && (isDraw ? losesLastLine(*child) : losesLastLineOfCaption(*child)))
            cut.push_back(
                CAS::Text::fromUTF8((isDraw ? child->getBoxModel()->getContentText("plain")
                                            : child->getBoxModel()->getCaptionText("plain"))
                                        .c_str()));
    }
}

}

// Tells whether part of a field's text is missing from its layout, and picks the test by the kind
// of box: pieces over several pages, cells, room up to the edge of the page, or the room of the
// box itself.
bool IsXFATextCut(XFALayoutNodeImpl& field)
{
    auto* const box = castObject<XFABoxModelContentImpl>(field.getBoxModel().get());
    XFANodeImpl* const widget = PeekXFAWidget(*field.getFormNode());
    if (!box || GetXFATag(widget) == XFATag::passwordEdit)
        return false;
    if (box->isSplitPiece())
        return isCutBelowPages(field);
    if (hasMoreThanItsCells(*field.getFormNode()))
        return true;
    // A box that has grown with its text doesn't overflow, yet may reach beyond the page. Then the
    // width of the text is compared with what is left of the page.
    if (!box->isContentOverflowing()) {
        const auto onPage = findRoomOnPage(field);
        xqTextDisplay* const text = onPage ? box->getTextDisplay() : nullptr;
        return text && text->getTextRect(false).getWidth() > *onPage;
    }
    const xqMeasureRect room = box->getContentExtent();
    // With a rotation of 90 or 270 degrees, height and width of the room change places for the
    // text.
    const bool isUpright = box->getRotation() % 180 == 0;
    // A single line may be higher than its field, and all of its letters in there.
    const bool isMultiline
        = GetXFATag(widget) == XFATag::textEdit && widget->getFlag(XFATag::multiLine);
    const xqTextDisplay& text = *box->getTextDisplay();
    const xqMeasureRect lines = text.getTextRect(false);
    // Several lines are judged by how far down the last one ends, a single line by its width. If
    // no last line is found, the text counts as whole.
    const auto last
        = isMultiline ? FindLastXFALine(text, box->getTextPositions()->end) : std::nullopt;
    // Everything that depends on the text has been measured above, so it can be dropped before the
    // result is worked out.
    box->dropText();
    return isMultiline
        ? last
            && last->y1() - lines.y0() - (isUpright ? room.getHeight() : room.getWidth())
                > barelySeen
        : lines.getWidth() - (isUpright ? room.getWidth() : room.getHeight()) > barelySeen;
}

// The result is empty for a form that is rendered dynamically, since it has no fixed pages whose
// widgets could be asked.
std::vector<XFAOwnValue> FindXFATextsCutByPages(piDocumentContext& form)
{
    std::vector<XFAOwnValue> cut;
    CPDFieldTree* const tree
        = form.needsDynamicRender(true) ? nullptr : GetAllFields(form.getDocument(), true);
    if (!tree)
        return cut;
    XFAFormLayout* const layout = form.rendering().getLayout();
    tree->forEachField(true, [&](CPDField* field) {
        const bool isList = field->getType() == "ListBox"_atom,
                   isDropDown = field->getType() == "ComboBox"_atom;
        const XFANode node = isList || isDropDown || field->getType() == "Tx"_atom
            ? field->getXFANode(true)
            : nullptr;
        // Decides whether the widgets are left out of the question. They are still asked for list
        // boxes, for dropdowns without laid-out text, and for text fields that neither specify a
        // height nor are misread when cut. For the others only the cells count here.
        const bool isLaidOut = isDropDown
            ? node && layout && hasLaidOutText(*node, *layout)
            : node && !isList && (node->isPropertySpecified(XFATag::h) || isMisreadWhenCut(*node));
        if (IsXFAKindOf(node, classField) && isOnPaper(*node)
            && (hasMoreThanItsCells(*node) || (!isLaidOut && isCut(*field))))
            cut.push_back({.field = NewASTextFromXQString(GetXFAKnownName(node)),
                .value = GetToldValue(*field),
                .path = field->getFullName().toText()});
        return true;
    });
    return cut;
}

// Hands over the formatted value of each text, dropdown or list box field that has a value and is
// on paper, whether it is cut or not.
void VisitXFATextsOnPaper(piDocumentContext& form,
    const std::function<void(const CAS::Text& name, const CAS::Text& text)>& visit)
{
    const XFANode model = form.getFormModel();
    if (!model)
        return;
    VisitFormFields(model, [&](XFANodeImpl& node) {
        auto& field = static_cast<XFAFieldImpl&>(node);
        if (!field.isNull() && (holdsText(field) || IsXFAListBox(PeekXFAWidget(field)))
            && isOnPaper(field))
            visit(NewASTextFromXQString(GetXFAKnownName(&field)),
                CAS::Text::fromUTF8(field.getFormattedValue().c_str()));
        return true;
    });
}

std::vector<XFAOwnValue> FindXFATextsCutByLayout(piDocumentContext& form)
{
    std::vector<XFAOwnValue> cut;
    const XFANode model = form.getFormModel();
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (!model || !layout)
        return cut;
    VisitFormFields(model, [&](XFANodeImpl& node) {
        auto& field = static_cast<XFAFieldImpl&>(node);
        const bool isList = IsXFAListBox(PeekXFAWidget(field));
        // Remains null for fields without a value, of other kinds, or not on paper, so the
        // costlier tests below are spared for them.
        const XFALayoutNode laidOut
            = field.isNull() || !(isList || holdsText(field)) || !isOnPaper(field)
            ? nullptr
            : layout->getFirstLayoutNode(field);
        // A list box can leave out entries without harm, so it counts as cut only if a selected
        // one is hidden.
        const bool isCut = laidOut
            && (isList ? LayOutShownList(*laidOut, *layout).hidesSelected : IsXFATextCut(*laidOut));
        // The selected entries of a list are separated by line breaks, so "a" and "b" are given as
        // "a, b". Other texts keep their breaks.
        if (isCut)
            cut.push_back({.field = NewASTextFromXQString(GetXFAKnownName(&field)),
                .value = CAS::Text::fromUTF8(
                    field.getFormattedValue().replaceAll("\n", isList ? ", " : "\n").c_str()),
                .path = CAS::Text::fromUTF8(field.getSOMExpression(model.get()).c_str())});
        return true;
    });
    return cut;
}

std::vector<CAS::Text> FindXFABarcodesWithoutRoom(piDocumentContext& form)
{
    std::vector<CAS::Text> found;
    const XFANode model = form.getFormModel();
    XFAFormLayout* const layout = form.rendering().getLayout();
    if (!model || !layout)
        return found;
    VisitFormFields(model, [&](XFANodeImpl& node) {
        auto& field = static_cast<XFAFieldImpl&>(node);
        if (GetXFATag(PeekXFAWidget(field)) != XFATag::barcode || field.isNull()
            || !isOnPaper(field))
            return true;
        const XFALayoutNode laidOut = layout->getFirstLayoutNode(field);
        const auto* const symbol = laidOut
            ? castObject<XFABoxModelPMDBarcodeImpl>(laidOut->getBoxModel().get())
            : nullptr;
        XFANodeImpl* const parent = field.getParent();
        // A barcode is listed if it can't be encoded, or if it is larger than its place in a
        // parent with positioned layout, where neighbours don't move aside. In other layouts the
        // size alone is no reason.
        if (symbol
            && (symbol->hasEncodingError()
                || (symbol->isLarger() && parent && parent->getText(XFATag::layout) == "position")))
            found.push_back(CAS::Text::fromUTF8(field.getSOMExpression(model.get()).c_str()));
        return true;
    });
    return found;
}

std::vector<CAS::Text> FindXFALabelsCutByLayout(piDocumentContext& form)
{
    std::vector<CAS::Text> cut;
    // Shared by all pages, so a label repeated from page to page is listed once.
    std::set<XFANodeImpl*> seen;
    XFAFormLayout* const layout = form.rendering().getLayout();
    for (std::size_t i = 0; layout && i < layout->getPageCount(); ++i)
        collectCutLabels(*layout->getPage(i), seen, cut);
    return cut;
}
