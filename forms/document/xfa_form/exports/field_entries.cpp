/*
 * Lets those who edit pages ask and change the form through plain functions. Each entry goes
 * through askAuthor, which finds the form, makes a piXFAFieldAuthor for this one request and
 * reports errors; the entry itself only translates arguments and results. Out texts are copied
 * into handles of the caller, and out values are written only when the request gets that far.
 */
#include "forms/document/xfa_form/exports/field_entries.h"

#include "forms/document/xfa_form/mirror/field_author.h"
#include "forms/host/values/text.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/as_extra.h"

namespace {

template <class Request> bool askAuthor(PDDoc document, Request request)
{
    // Held for the whole request, so the author's reference to the form stays valid. The result is
    // set only when the request returns, so a missing form and a reported error both give false.
    const xqRef<piDocumentContext> form = FindDocumentContext(document);
    bool result = false;
    if (form)
        ReportingEngineErrors([&] {
            piXFAFieldAuthor author(*form);
            result = request(author);
        });
    return result;
}

void hand(HostText out, const xqString& text)
{
    // A caller that does not want the text may pass null.
    if (out)
        ASExtra.copyText(out, NewASTextFromXQString(text).handle());
}

bool handOver(const std::optional<piXFAFieldAuthor::Place>& place, HostText expression,
    FixedRect* rect, std::int32_t* page)
{
    // The text is written in either case and emptied where no place was found, but the rectangle
    // and the page keep what the caller had in them. Test the result before using those two.
    hand(expression, place ? place->expression : xqString::getEmpty());
    if (place) {
        *rect = place->rect;
        *page = place->page;
    }
    return place.has_value();
}

// From its lower left to its upper right.
FixedRect between(const FixedPoint& corner, const FixedPoint& opposite)
{
    // The corners may come in any order, and y grows upwards: (30, 10) and (5, 40) give left 5,
    // top 40, right 30, bottom 10.
    return {std::min(corner.x, opposite.x), std::max(corner.y, opposite.y),
        std::max(corner.x, opposite.x), std::min(corner.y, opposite.y)};
}

}

bool XFASyncWidgetToXFA(PDDoc document, std::int32_t page, FixedPoint corner, FixedPoint opposite,
    HostText kind, HostText outName)
{
    return askAuthor(document, [&](piXFAFieldAuthor& author) {
        xqString name = xqString::getEmpty();
        const bool isMade = author.addFieldForWidget(
            page, between(corner, opposite), CAS::Text::fromTextHandle(kind).utf8(), name);
        // Handed over even if no field was made; the name starts empty, so the caller does not
        // keep an old one.
        hand(outName, name);
        return isMade;
    });
}

bool XFAFindContainerAt(PDDoc document, std::int32_t page, FixedPoint corner, FixedPoint opposite,
    HostText out, FixedRect* outRect)
{
    return askAuthor(document, [&](piXFAFieldAuthor& author) {
        // This entry has no name to give, so the text is only emptied; the answer lies in the
        // result and the rectangle.
        hand(out, xqString::getEmpty());
        return author.getContainerRectAt(page, between(corner, opposite), *outRect);
    });
}

bool XFACheckContent(PDDoc document)
{
    return askAuthor(
        document, [](piXFAFieldAuthor& author) { return author.hasEditableContainer(); });
}

bool XFAInsertPageSubform(PDDoc document, Fixed width, Fixed height, std::int32_t position,
    HostText outExpression, FixedRect* outRect, std::int32_t* outPage)
{
    return askAuthor(document, [&](piXFAFieldAuthor& author) {
        return handOver(
            author.addPageContent(width, height, static_cast<piXFAFieldAuthor::At>(position)),
            outExpression, outRect, outPage);
    });
}

bool XFAUpdateNodeAttributes(PDDoc document, HostText expression, std::int16_t* out)
{
    return askAuthor(document, [&](piXFAFieldAuthor& author) {
        // Two separate answers: the result tells whether the fitting was done, and out gets 1 or 0
        // for whether the wrapper was removed. Without a form, out is not written.
        bool isRemoved = false;
        const bool isDone = author.fitWrapperToField(
            xqString(CAS::Text::fromTextHandle(expression).utf8()), isRemoved);
        *out = isRemoved;
        return isDone;
    });
}

bool XFAFindNextContainer(PDDoc document, std::int32_t startPage, HostText outExpression,
    FixedRect* outRect, std::int32_t* outPage)
{
    return askAuthor(document, [&](piXFAFieldAuthor& author) {
        return handOver(author.findFirstContainer(startPage), outExpression, outRect, outPage);
    });
}

bool XFARemoveNodeForField(PDDoc document, CPDField* field)
{
    // A null field is refused before the form is looked for, since the request dereferences it.
    return field && askAuthor(document, [&](piXFAFieldAuthor& author) {
        return author.removeFieldNode(*field);
    });
}
