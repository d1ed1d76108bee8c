/*
 * Makes the page that people see in a viewer which can't draw the form, and finds, reads and
 * strips such pages again. AddNoticePage puts the parts together: drawNotice lays out
 * noticeDesign, a small XFA template, with the form layout classes, the layout handler turns runs
 * of text into PDF text elements, and tagNotice ties the result to a structure tree. The content
 * has to be complete and tagged before it is set on the page. WithoutNotice takes its phrases from
 * the same noticeDesign, so new wording changes both, and pages with other words keep them.
 */
#include "forms/document/xfa_form/saving/notice_page.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_output/formfields/records/form_pages.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/box/text_resolver.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/model/configured_text.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pds_write.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/shown_text.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {

// These are points, 72 to the inch. The height also turns y round in drawText, so the page box and
// the text have to use the same one.
constexpr double pageWidth = 612, pageHeight = 792; // US Letter, whatever the form's own pages are
constexpr std::int32_t lastPlace = 0x7FFFFFFE;

// In ASCII: the fonts that every viewer has need no other encoding for it.
constexpr std::string_view noticeDesign = R"(<template
xmlns='http://www.xfa.org/schema/xfa-template/3.0/'><subform name='form' locale='en_US'>
<draw name='notice' x='1in' y='1in' w='6.5in' h='9in'><ui><textEdit multiLine='1'/></ui>
<font typeface='Times' size='12pt'/><value><exData contentType='text/html'>
<body xmlns='http://www.w3.org/1999/xhtml' xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><p
style="font-size:24pt;font-family:'Times';letter-spacing:0in">Please wait... </p><p
style="font-size:12pt;font-family:'Times';letter-spacing:0in"><span
style="xfa-spacerun:yes"> </span></p><p
style="font-size:12pt;font-family:'Times';letter-spacing:0in">If this message is not eventually replaced by the proper contents of the document, your PDF viewer may not be able to display this type of document. </p><p
style="font-size:12pt;font-family:'Times';letter-spacing:0in"><span
style="xfa-spacerun:yes"> </span></p><p
style="font-size:12pt;font-family:'Times';letter-spacing:0in">It is a form, which you can open and fill in with Pellumo.</p></body>
</exData></value></draw></subform></template>)";

// A float keeps about seven digits, which is enough for positions up to 792 points.
Fixed toFixed(double value)
{
    return PeluSupport.floatToFixed(static_cast<float>(value));
}

// Writes the runs of a text in a font that is embedded nowhere.
class piBoilerPlateTextHandler final : public XFALayoutHandler {
public:
    // One font and one colour space serve all runs. The content is only borrowed, so the caller
    // keeps it until the handler is gone.
    piBoilerPlateTextHandler(PageContent content, CosDoc document)
        : XFALayoutHandler(nullptr)
        , content_(content)
        , font_(PDFEditWrite.newFont("Times-Roman"_atom, "WinAnsiEncoding"_atom, document))
        , black_(PDFEditWrite.newColorSpace("DeviceRGB"_atom))
    {
    }

    // Takes size and scale from the measured font but not its face: each run comes out in
    // Times-Roman. The design has to stay with plain Times, or the measured widths won't fit what
    // is drawn.
    void drawText(const xqMeasurePoint& position, const xqString& text, const xqFontInstance& font,
        const XFAFontAppearance&) override
    {
        if (text.isEmpty())
            return;
        const auto points
            = [](const xqMeasurement& length) { return length.toUnits(MeasureUnit::point); };
        const double size = points(font.getSize());
        // The matrix holds the font size as well as the place: 12pt with scales of 1 gives 12, 0,
        // 0, 12. Layout counts y down from the top and PDF up from the bottom, so a y of one inch
        // becomes 792 - 72 = 720.
        const FixedMatrix matrix{toFixed(size * font.getHorizontalScale()), 0, 0,
            toFixed(size * font.getVerticalScale()), toFixed(points(position.x)),
            toFixed(pageHeight - points(position.y))};
        // Only the space is set and the rest keeps its defaults; in DeviceRGB, zeros are black.
        const ContentColor colour{.space = black_.get()};
        const GraphicsState state{
            .fill = colour, .stroke = colour, .lineWidth = fixedOne, .miterLimit = 10 * fixedOne};
        const TextState textState;
        const HeldContent<ContentElement> element{PDFEditWrite.newText()};
        // The bytes go out as they are, since ASCII has the same codes in WinAnsiEncoding. An
        // accented letter in the design, two bytes in UTF-8, would show as two wrong characters.
        PDFEditWrite.addText(element.get(), reinterpret_cast<const std::uint8_t*>(text.c_str()),
            static_cast<std::int32_t>(text.view().size()), font_.get(), &state, &textState,
            &matrix);
        PDFEditWrite.addContentElement(content_, lastPlace, element.get());
    }
    // The callbacks from here on draw nothing. A border, a fill or a line added to the design
    // would be lost without a message.
    void drawChars(const xqMeasurePoint&, std::span<const std::uint32_t>, const xqFontInstance&,
        const XFAFontAppearance&) override
    {
    }
    void drawRectangle(const xqMeasureRect&, XFANodeImpl&) override { }
    void drawLine(const xqMeasurePoint&, const xqMeasurePoint&, XFANodeImpl&) override { }
    void setClipRect(const xqMeasureRect&) override { }

private:
    PageContent content_;
    HeldContent<ContentFont> font_;
    HeldContent<ContentColorSpace> black_;
};

// The two documents have different parts: the font object is made in the one that gets the page,
// while the other is only asked for its font service.
void drawNotice(PageContent content, CosDoc document, PDDoc formDocument)
{
    if (!FindDocumentContext(formDocument))
        return;
    // These refer to each other by address, so the order counts: what is declared later uses what
    // stands before it, and is destroyed first.
    XFAImageService images(nullptr);
    XFALayoutDriver driver;
    XFALayoutEnv env(
        {.fonts = &GetFontServiceForDocument(formDocument, true), .images = &images}, &driver);
    XFALayoutTextResolver resolver;
    resolver.setLayoutEnv(&env);

    const auto model = makeRef<XFAAppModelImpl>();
    model->addFactory(CreateXFATemplateModelFactory());
    xqFixedMemoryStreamFile stream(noticeDesign);
    XFAXMLStorage().loadStream(*model, stream);
    // The path consists of the names of the subform and the draw in noticeDesign. The next line
    // counts on finding a node, so a name has to change in both places.
    const XFAObject draw = GetXFATemplateModel(model.get())->resolveNode("form.notice"_xq);
    const XFABoxModel box = CreateXFABoxModel(*castObject<XFANodeImpl>(draw.get()), env, false);
    piBoilerPlateTextHandler handler(content, document);
    // Repeats the x and y of the draw in the design, because the box is drawn by itself, without
    // the subform that would place it.
    const xqMeasurement inch(MeasureUnit::inch, GetStepsPerInch(MeasureUnit::inch));
    box->drawContent({.handler = handler, .origin = {inch, inch}});
}

// Document, Div, P, and in that the container.
void tagNotice(PDDoc document, ContentElement container)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj root = PDSWrite.createStructTreeRoot(document);
    // A structure tree alone doesn't declare a file as tagged PDF; Marked in the MarkInfo of the
    // document's root does.
    const CosObj markInfo = Cos.newDictionary(objects, false, 1);
    Cos.putDictEntry(markInfo, "Marked"_atom, Cos.newBoolean(objects, false, true));
    Cos.putDictEntry(Cos.getDocRoot(objects), "MarkInfo"_atom, markInfo);
    // These four are no standard structure types, so the map names a standard one for each. The
    // elements made below are Document, Div and P, which need no mapping.
    const CosObj roles = PDSWrite.createRoleMap(root);
    PDSWrite.mapRole(roles, "Page"_atom, "Part"_atom);
    PDSWrite.mapRole(roles, "Subform"_atom, "Sect"_atom);
    PDSWrite.mapRole(roles, "Draw"_atom, "Div"_atom);
    PDSWrite.mapRole(roles, "Field"_atom, "Div"_atom);

    const auto make = [&](Atom type) {
        const CosObj element = PDSWrite.newStructElement(document);
        PDSWrite.setStructElementType(element, type);
        return element;
    };
    const CosObj whole = make("Document"_atom), block = make("Div"_atom), text = make("P"_atom);
    PDSWrite.insertStructKid(root, lastPlace, whole);
    PDSWrite.insertElementKid(whole, lastPlace, block);
    PDSWrite.insertElementKid(block, lastPlace, text);
    const MarkedContentRef reference = PDSWrite.newMarkedContentRef(container, objects, 0);
    const AtEnd release([&] { PDSWrite.freeMarkedContentRef(reference); });
    PDSWrite.insertMarkedContentKid(text, lastPlace, reference);
}

}

void AddNoticePage(PDDoc document, PDDoc formDocument)
{
    // Left, top, right and bottom, with the origin in the lower left corner: 0, 792, 612, 0.
    const FixedRect box{0, toFixed(pageHeight), toFixed(pageWidth), 0};
    const PDPage page = PDModel.createPage(document, -1, box);
    // Locals go in reverse order: first the held container and text, then the page content, and
    // the page itself last.
    const AtEnd release([&] { PDModel.releasePage(page); });
    const PageContent pageContent = PagePDEContent.acquirePageContent(page);
    const AtEnd releaseContent([&] { PagePDEContent.releasePageContent(page); });
    // The text is gathered in a content of its own and then put into one container, so that a
    // single marked-content reference can tag the whole notice.
    const HeldContent<PageContent> text{PDFEditWrite.newContent()};
    drawNotice(text.get(), PDModel.getCosDoc(document), formDocument);
    const HeldContent<ContentElement> container{
        PDFEditWrite.newContainer("Content"_atom, nullptr, true)};
    PDFEditWrite.setContainerContent(container.get(), text.get());
    PDFEditWrite.addContentElement(pageContent, -1, container.get());
    // Has to come before setPageContent: structure and content are linked by an id within the
    // marked content, which must be there when the page gets it.
    tagNotice(document, container.get());
    PagePDEContent.setPageContent(page);
    MarkNoticePage(PDModel.getPageCosObj(page));
}

std::string ReadFirstPage(PDDoc document)
{
    // Reaches 10,000 points to each side of the origin, so that neither the size of the page nor a
    // shifted page box cuts off text.
    constexpr Fixed farAway = 10'000 * fixedOne;
    const FixedRect whole{-farAway, farAway, farAway, -farAway};
    HostText text = nullptr;
    constexpr std::int32_t first = 0;
    readShownTexts(document, &first, &whole, 1, &text);
    return text ? CAS::Text::own(text).utf8() : "";
}

std::string WithoutNotice(std::string text)
{
    // Goes through the stretches between a '>' and the next '<' and erases the first occurrence of
    // each from the text. After the last tag, end is the size of the design, and the next search
    // for '>' ends the loop.
    for (std::size_t start = 0, end = 0;
         (start = noticeDesign.find('>', end)) != noticeDesign.npos;) {
        end = std::min(noticeDesign.find('<', ++start), noticeDesign.size());
        std::string_view words = noticeDesign.substr(start, end - start);
        // "Please wait... " is looked for without its last space. In a stretch of nothing but
        // spaces and line breaks, npos + 1 wraps to 0, so the words are empty and are skipped.
        words = words.substr(0, words.find_last_not_of(" \n") + 1);
        if (const std::size_t found = words.empty() ? text.npos : text.find(words);
            found != text.npos)
            text.erase(found, words.size());
    }
    // For a text of three spaces, start is 3 and the length 0 - 3 wraps to a huge number, which
    // substr cuts to the nothing that is left.
    const std::size_t start = std::min(text.find_first_not_of(' '), text.size());
    return text.substr(start, text.find_last_not_of(' ') + 1 - start);
}

void TellWhyPagesAreNotWritten(piDocumentContext& form)
{
    const ViewDoc view = PeluView.findViewDoc(form.getDocument());
    XFATemplateModelImpl* const design = form.getTemplateModel();
    // The template model has to be tested here, as it is dereferenced below.
    if (!view || !design || !form.usesZazoFormLayout() || !form.loading().isWatched
        || HasSignedField(form.getDocument())) // whose notice stays
        return;
    // Looked for anywhere in the configured text, which may say other things as well.
    constexpr std::string_view request = "LegacyRendering:1";
    if (GetConfiguredText(*design, "present.behaviorOverride"_xq).view().find(request)
        != std::string_view::npos)
        ShowNoteText(view, MakeUIStringTextByKey("$$$/Dialogs/WrittenPages/TooNew"));
}

CosObj FindNoticePage(CosObj pages)
{
    const CosObj kids = IsDict(pages) ? Cos.getDictEntry(pages, "Kids"_atom) : Cos.getNullObject();
    // Looks from the last kid backwards and stops at 0 without asking about that one: of three
    // kids, 2 and 1 are tested, and if neither is marked, the first is taken. Without kids the
    // place is -1.
    std::int32_t place = IsArray(kids) ? Cos.getArrayLength(kids) - 1 : -1;
    while (place > 0 && !IsNoticePage(Cos.getArrayItem(kids, place)))
        --place;
    const CosObj page = place < 0 ? kids : Cos.getArrayItem(kids, place);
    // For a place of -1, page is the kids entry itself, an array or no object, and fails IsDict. A
    // kid that has Kids is an inner node of the page tree and not a page.
    return IsDict(page) && !Cos.dictHasKey(page, "Kids"_atom) ? page : Cos.getNullObject();
}
