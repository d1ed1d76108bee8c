/*
 * Lets PeluTextServices measure, lay out and draw text, and puts the content it returns into that
 * of the writer. bindTextServices has to come first, since the measuring, layout and drawing calls
 * raise an error without a layout context. The context keeps state between calls, so a style or
 * layout set by one call serves later ones. Resources used by the drawn content are fetched from
 * the context by takeResources, which must happen before the context is released.
 */
#include "forms/fields/appearance/content/content_writer.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_text_services.h"

#include <algorithm>
#include <cstring>

namespace {

// A size of 0 stands for one that is still to be fitted, which is the work of layoutText. Styling
// and measuring refuse it.
void requireSize(const TextEditAttrs& style)
{
    if (style.fontSize == 0)
        raiseHostError(errBadParameter);
}

}

// Keeps one context for one document. Another call for the same document changes nothing, even if
// its other arguments differ; one for another document replaces the context.
void ContentWriter::bindTextServices(
    CosDoc document, bool xfaDocument, bool collectGlyphRuns, bool activate)
{
    if (textContext_ && textContextDoc_ == document)
        return;
    releaseTextServices();
    // The table is fetched on first use and shared by all writers. If it can't be had, no context
    // is made, and the check below raises errMissingLibrary.
    if (!PeluTextServices)
        PeluTextServicesTable::routines = Core.getTable("PeluTextServices"_atom, 0x10000);
    if (PeluTextServices)
        textContext_ = PeluTextServices.newLayoutContext(document, xfaDocument, collectGlyphRuns);
    if (!textContext_)
        raiseHostError(errMissingLibrary);
    textContextDoc_ = document;
    if (activate)
        PeluTextServices.setFontCreationFlag(textContext_);
}

void ContentWriter::releaseTextServices()
{
    // The member is cleared before the context is destroyed, so a second call, or one after an
    // error in here, can't destroy it again.
    if (textContext_)
        PeluTextServices.destroyLayoutContext(std::exchange(textContext_, nullptr));
}

PLTSLayoutContext* ContentWriter::requireTextServices() const
{
    if (!textContext_)
        raiseHostError(errFailed);
    return textContext_;
}

void ContentWriter::setLayoutStyle(const TextEditAttrs& style, bool keepFontStyle)
{
    PLTSLayoutContext* context = requireTextServices();
    requireSize(style);
    PeluTextServices.setLayoutStyle(context, &style, keepFontStyle);
}

void ContentWriter::measureTextRecord(
    const FormString& text, const TextEditAttrs& style, Fixed& width, Fixed& height)
{
    PLTSLayoutContext* context = requireTextServices();
    requireSize(style);
    // Both results are 0 unless the services write something else.
    width = height = 0;
    PeluTextServices.measureText(context, text.toText().handle(), &style, &width, &height);
}

// Takes no text of its own but asks about what the context holds, so the layout has to be done
// before.
FixedRect ContentWriter::getLayoutExtent(bool withTrailingBlanks)
{
    FixedRect extent;
    PeluTextServices.getTextExtent(requireTextServices(), &extent, withTrailingBlanks, false);
    return extent;
}

Fixed ContentWriter::layoutText(const FormString& text, const TextEditAttrs* style, Fixed width,
    Fixed height, bool multiline, Fixed minSize, Fixed maxSize)
{
    PLTSLayoutContext* context = requireTextServices();
    // Declared out here because `style` may point to it until the call at the end.
    TextEditAttrs sized;
    if (style && style->fontSize == 0) {
        sized = *style;
        // An automatic size starts from the height, held down by maxSize if there is one, and by
        // 12 for multiline or 144 for single-line text. A height of 20 without maxSize gives 12 or
        // 20; with a maxSize of 10 it gives 10 for both.
        sized.fontSize = std::min(
            maxSize == 0 ? height : std::min(height, maxSize), fixedFromInt(multiline ? 12 : 144));
        style = &sized;
    }
    // Width and height are passed as this method's own copies, so changes made to them by the
    // services don't reach the caller.
    return PeluTextServices.fitTextSize(
        context, text.toText().handle(), style, &width, &height, multiline, minSize, maxSize);
}

// The services' content expects the usual colours and lines.
template <class Draw> void ContentWriter::insertContent(Draw draw)
{
    PLTSLayoutContext* context = requireTextServices();
    resetGraphicsState();
    // The services hand over the text they return, and it is freed here once its bytes are
    // appended.
    const CAS::Text content = CAS::Text::own(draw(context));
    appendForeign(FormString::fromText(content.handle()).bytes());
}

void ContentWriter::drawLaidOutText(const FixedRect& rect, bool multiline)
{
    insertContent([&](PLTSLayoutContext* context) {
        return PeluTextServices.drawLaidOutText(context, &rect, multiline);
    });
}

void ContentWriter::drawTextRecord(
    const FormString& text, const TextEditAttrs& style, const FixedRect& rect, bool multiline)
{
    insertContent([&](PLTSLayoutContext* context) {
        // The text made by toText() lives until drawText has returned, so its handle stays valid
        // for the call.
        return PeluTextServices.drawText(context, text.toText().handle(), &style, &rect, multiline);
    });
    inText_ = false;
}

void ContentWriter::drawLayoutText(
    HostText xhtml, const TextEditAttrs& style, const FixedRect& rect, bool multiline)
{
    insertContent([&](PLTSLayoutContext* context) {
        return PeluTextServices.drawXHTMLText(context, xhtml, &style, &rect, multiline);
    });
}

// Draws the barcode if the services know its type and return content for it, and otherwise a grey
// box in its place.
void ContentWriter::drawBarcodeContent(
    const XFABarcodeParams& barcode, const TextEditAttrs& style, const FixedRect& rect)
{
    PLTSLayoutContext* context = requireTextServices();
    if (PeluTextServices.isBarcodeTypeName(barcode.type.handle())) {
        const CAS::Text content
            = CAS::Text::own(PeluTextServices.drawBarcode(context, &barcode, &style, &rect));
        // The graphics state is reset only once there is content, unlike in insertContent, so the
        // placeholder doesn't cause a reset.
        if (content.handle()) {
            resetGraphicsState();
            return appendForeign(FormString::fromText(content.handle()).bytes());
        }
    }
    ContentWriter placeholder; // also for a value that the type can't hold
    placeholder.saveState();
    placeholder.rectangle(rect);
    // Three quarters of the way from black to white. The saved state around it keeps this grey
    // from colouring what follows.
    placeholder.setFillGray(fixedOne * 3 / 4);
    placeholder.fill();
    placeholder.restoreState();
    appendRaw(placeholder.getContent());
}

void ContentWriter::setTextServicesFont(HostText fontName, Fixed size)
{
    PLTSLayoutContext* context = requireTextServices();
    const Atom name = CAS::Text::fromTextHandle(fontName).toAtom();
    PeluTextServices.setAssumedFont(context, MapFontNameAlias(name), size);
}

// Does nothing without a context, so resources that weren't collected before its release are lost
// to the writer.
void ContentWriter::collectTextServicesResources()
{
    if (!textContext_)
        return;
    constexpr std::size_t recordSize = 12; // packed
    std::uint32_t count = 0;
    const HostMemory<void> records{PeluTextServices.getLayoutResources(textContext_, &count)};
    for (std::size_t i = 0; records && i < count; ++i) {
        // A record is a category of 2 bytes, an alias of 2 and an object of 8. The third record
        // starts at byte 24 and its object at 28, which needn't be aligned for a CosObj, hence the
        // copying by memcpy.
        const char* record = static_cast<const char*>(records.get()) + i * recordSize;
        Atom category, alias;
        CosObj object;
        std::memcpy(&category, record, 2);
        std::memcpy(&alias, record + 2, 2);
        std::memcpy(&object, record + 4, 8);
        addResource(category, Atom::none, alias, object);
    }
}

// Fetches what the services have used so far, so call it after drawing. The list stays the
// writer's own and the reference is good only as long as the writer is.
const std::vector<ContentResource>& ContentWriter::takeResources()
{
    collectTextServicesResources();
    return resources_;
}
