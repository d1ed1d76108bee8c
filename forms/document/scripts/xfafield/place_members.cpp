#include "forms/document/scripts/xfafield/xfa_field.h"
#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/util/pdf/held_page.h"
#include "forms/xfa/layout/layout_queries.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

// The first piece of the field, or of a group's first field; null where the layout has none.
XFALayoutNode findPiece(const ScriptCall& call)
{
    AESXFAField* const record = XFAFieldRecordOf(call);
    const xqRef<piDocumentContext> form = GetXFAFieldDocContext(call.document());
    if (!record || !form)
        return nullptr;
    const XFALayoutNode piece
        = FindLayoutNode(form->getLayout(), record->findNode(AESXFAField::Lookup::direct, 0));
    return IsLayoutNodeLive(piece) ? piece : nullptr;
}

// Of the document, in which others may have put pages in front of the form's.
std::optional<std::int32_t> pageOf(const ScriptCall& call, const XFALayoutNode& piece)
{
    const piDocumentContext* const form = GetXFAFieldDocContext(call.document());
    const auto page
        = form && piece ? GetLayoutNodePageIndex(form->getLayout(), piece) : std::nullopt;
    return page
        ? std::optional(static_cast<std::int32_t>(*page) + CountPagesBeforeForm(call.document()))
        : std::nullopt;
}

// Both as those of a PDF's field: a field that nobody sees is on page -1.

void getPlacePage(ScriptCall& call)
{
    call.answer(pageOf(call, findPiece(call)).value_or(-1));
}

void getPlaceRect(ScriptCall& call)
{
    const XFALayoutNode piece = findPiece(call);
    const std::optional<std::int32_t> index = pageOf(call, piece);
    if (!index)
        return;
    const HeldPage page = HeldPage::own(PDModel.acquirePage(call.document(), *index));
    const XFAPageSpace space(page.get());
    const xqMeasureRect widget = OffsetRect(piece->getWidgetExtent(), piece->getAbsolutePosition());
    const FixedPoint corner = space.toPage(widget.getTopLeft());
    const FixedPoint opposite = space.toPage(widget.getBottomRight());
    const FixedRect onPage{corner.x, corner.y, opposite.x, opposite.y};
    const FixedMatrix toShown = PDModel.getPageDefaultMatrix(page.get());
    FixedRect shown;
    PeluSupport.transformRect(&shown, &toShown, &onPage);
    constexpr double one = fixedOne;
    call.answer(
        std::vector{shown.left / one, shown.top / one, shown.right / one, shown.bottom / one});
}

constexpr ScriptMember placeMembers[] = {
    ReadOnly<getPlacePage>("page"),
    ReadOnly<getPlaceRect>("rect"),
};

}

std::span<const ScriptMember> XFAFieldPlaceMembers()
{
    return placeMembers;
}
