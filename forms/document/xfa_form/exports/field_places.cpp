/*
 * Lists as text where the fields of a form lie on the pages. The layout is brought up to date
 * first, then each field is visited and each of its layout pieces with a page gives one line:
 * page, four edges, SOM expression and typed text. A field laid out in two pieces therefore
 * appears twice.
 */
#include "forms/document/xfa_form/exports/field_places.h"

#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/util/pdf/held_page.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <map>
#include <optional>
#include <sstream>

namespace {

std::string typedTextOf(XFANodeImpl& field)
{
    // Other widgets give an empty text, so their lines end after the expression and a blank.
    const XFATag widget = GetXFATag(PeekXFAWidget(field));
    if (widget != XFATag::textEdit && widget != XFATag::numericEdit
        && widget != XFATag::dateTimeEdit)
        return {};
    std::string text{GetXFARawValueText(field).view()};
    // Each place must stay on one line, so breaks in the text become blanks; a carriage return
    // with a line feed gives two.
    std::ranges::replace_if(
        text, [](char each) { return each == '\n' || each == '\r'; }, ' ');
    return text;
}

}

std::string ListXFAFieldPlaces(piDocumentContext& form)
{
    form.rendering().regenerate(false); // scripts may have changed it since the last time
    // Asked after regenerate, because its scripts may have closed the document.
    XFAFormModelImpl* const model
        = form.getDocument() ? GetXFAFormModel(form.getAppModel()) : nullptr;
    XFAFormLayout* const layout = form.rendering().getLayout();
    std::ostringstream places;
    if (!model || !layout)
        return {};
    const std::int32_t before = CountPagesBeforeForm(form.getDocument());
    std::map<std::int32_t, XFAPageSpace> spaces;
    VisitFormFields(model, [&](XFANodeImpl& field) {
        for (const XFALayoutNode& piece : layout->findLayoutNodes(field)) {
            const std::optional<std::size_t> index = layout->getPageIndex(*piece);
            if (!index)
                continue;
            // The layout counts its own pages from 0, so the pages in front of the form are added:
            // with 2 before it, index 1 is page 3.
            const std::int32_t page = before + static_cast<std::int32_t>(*index);
            // The space of a page is made once and kept for later pieces, so the page is not
            // acquired again for each field.
            auto space = spaces.find(page);
            if (space == spaces.end())
                space = spaces
                            .emplace(page,
                                XFAPageSpace{
                                    HeldPage::own(PDModel.acquirePage(form.getDocument(), page))
                                        .get()})
                            .first;
            // The extent is relative to the piece, so it is moved by the position of the piece
            // before it is converted to page coordinates.
            const xqMeasureRect widget
                = OffsetRect(piece->getWidgetExtent(), piece->getAbsolutePosition());
            const FixedPoint topLeft = space->second.toPage(widget.getTopLeft()),
                             bottomRight = space->second.toPage(widget.getBottomRight());
            places << page;
            // Written as left, bottom, right, top. Dividing by fixedOne as a double keeps
            // fractions: one and a half times fixedOne is written as 1.5.
            for (const Fixed edge : {topLeft.x, bottomRight.y, bottomRight.x, topLeft.y})
                places << ' ' << static_cast<double>(edge) / fixedOne;
            places << ' ' << field.getSOMExpression(model).view() << ' ' << typedTextOf(field)
                   << '\n';
        }
        return true;
    });
    return places.str();
}
