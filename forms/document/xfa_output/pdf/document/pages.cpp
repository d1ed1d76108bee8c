/*
 * Leads the driver through a document and its pages. A render pass first forgets what was open,
 * then writes the extension level and begins the tree of tags. beginPage makes the page, begins
 * its structure and opens its content for drawing; endPage closes and commits the content, lets
 * the page go and closes its structure. The helpers share the driver's current page, size and
 * version, so they depend on this order. Errors go through raise(), which logs and throws.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

PDFRDriverBase::PDFRDriverBase(const RenderOptions& options, XFAAppModelImpl* appModel,
    XFALogMessenger messenger, XFATemplateResolver resolver)
    : DeviceDriver(options, appModel, std::move(messenger), std::move(resolver))
    , contents(*this)
    , tags(*this)
    , fonts(*this)
    , texts(*this)
    , outline(*this)
    , painter(*this)
    , layers(*this)
{
    // The base driver has been constructed by now, so getOptions() can be asked for the version.
    chooseTargetVersion();
}

PDFRDriverBase::~PDFRDriverBase() = default;

CosDoc PDFRDriverBase::getCosDocument() const
{
    return PDModel.getCosDoc(pdfDocument_);
}

void PDFRDriverBase::newPdfDocument()
{
    PDDoc document{};
    if (tryHost([&] { document = PDModel.createDoc(); }))
        raise(xqMessage(OutputError::cannotCreateDocument));
    // Set by way of setPdfDocument, so that images remembered for an earlier document are
    // forgotten.
    setPdfDocument(document);
}

void PDFRDriverBase::closePdfDocument()
{
    // The document is closed before the member is emptied, as the call needs it.
    PDModel.closeDoc(pdfDocument_);
    setPdfDocument({});
}

void PDFRDriverBase::setPdfDocument(PDDoc document)
{
    // What the images remember belongs to one document. Setting the same one again keeps it, so
    // that it can be used further.
    if (document != pdfDocument_)
        images.forget();
    pdfDocument_ = document;
}

// Logs first, since the throw leaves the function. Callers needn't return after it.
void PDFRDriverBase::raise(const xqMessage& message)
{
    log(message, 6);
    ThrowEngineMessage(message);
}

void PDFRDriverBase::log(const xqMessage& message, std::int32_t severity)
{
    // Without a messenger the message is dropped.
    if (getMessenger())
        getMessenger()->sendMessage(xqRef(new XFALogMessageImpl(message, severity)));
}

// Clears what a pass may have left open, for instance when raise() threw in the middle of an
// object. Otherwise the next pass would draw into contents that are gone.
void PDFRDriverBase::forgetOpenObjects()
{
    contents.forget();
    object = {};
    images.isWantedAsForm = false;
    images.form.reset();
    texts.forget();
    outline.forget();
    painter.forget();
    layers.forget();
    tags.forget();
}

void PDFRDriverBase::beginRenderPass()
{
    forgetOpenObjects();
    DeviceDriver::beginRenderPass();
    writeExtensionLevel();
    if (tags.isOn)
        beginStructTree();
}

bool PDFRDriverBase::endRenderPass()
{
    // The tags are kept until the base driver has ended its pass, and forgotten after that.
    const bool result = DeviceDriver::endRenderPass();
    tags.forget();
    return result;
}

void PDFRDriverBase::beginPage(const XFARenderedPage& page)
{
    DeviceDriver::beginPage(page);
    // Counted before anything is drawn, so the first page is 1 in buildElementId.
    ++pagesBegun_;
    // A length that is zero or negative is replaced: a page of width 0 becomes 612 points wide,
    // one of height 0 becomes 792 high.
    const auto lengthOr = [&](const xqMeasurement& length, double standard) {
        const double points = toPoints(length);
        return points > 0 ? points : standard;
    };
    pageWidth_ = lengthOr(page.width, 612);
    pageHeight_ = lengthOr(page.height, 792);
    bool isNew = true;
    // isNew goes in by reference. The createPage below leaves it true; where it comes back false,
    // the page gets no further structure element.
    currentPage_ = createPage(page, {0, toFixed(pageHeight_), toFixed(pageWidth_), 0}, isNew);
    if (tags.isOn) {
        if (isNew)
            tags.beginPageStructElement(*page.node, page.number);
        beginPageStructure();
    }
    contents.openPage(acquirePageContent());
}

void PDFRDriverBase::endPage(const XFARenderedPage& page)
{
    DeviceDriver::endPage(page);
    // The entry holds the page's content without owning it, so it has to go before that content is
    // released.
    contents.forget();
    releasePageContent();
    commitPageContent();
    const CosObj dictionary = PDModel.getPageCosObj(currentPage_);
    // The resources are looked up after the commit, when the page has those of what was drawn.
    // Graphics states among them may mean transparency, which needs a group.
    const auto resources = GetDictValueOfType(dictionary, "Resources"_atom, CosKind::dictionary);
    if (resources && Cos.dictHasKey(*resources, "ExtGState"_atom))
        contents.addTransparencyGroup();
    // The page must stay until here, since addTransparencyGroup asks the driver for it.
    releaseCurrentPage();
    if (!tags.isOn)
        return;
    if (targetVersion_ > 150)
        closePageStructure();
    else
        tags.endPage();
    // What comes between two pages belongs to the document's element, not to the page that has
    // just ended.
    tags.currentElement = tags.documentElement;
}

PDPage PDFRDriverBase::createPage(const XFARenderedPage&, const FixedRect& mediaBox, bool&)
{
    // The new page goes after the one with this number, counted from 0. With 3 pages that is 2,
    // and in an empty document -1, which stands for the place before the first.
    return PDModel.createPage(pdfDocument_, PDModel.getPageCount(pdfDocument_) - 1, mediaBox);
}

void PDFRDriverBase::releaseCurrentPage()
{
    PDModel.releasePage(currentPage_);
    currentPage_ = {};
}

PageContent PDFRDriverBase::acquirePageContent()
{
    return PagePDEContent.acquirePageContent(currentPage_);
}

void PDFRDriverBase::releasePageContent()
{
    PagePDEContent.releasePageContent(currentPage_);
}

void PDFRDriverBase::commitPageContent()
{
    // Two of the filters are no good for text.
    const Atom filter = compression_.filter;
    if (compression_.isOn)
        PagePDEContent.setContentFilters(currentPage_,
            filter == "CCITTFaxDecode"_atom || filter == "RunLengthDecode"_atom
                ? Atom{"FlateDecode"_atom}
                : filter);
    // The filters have to be set by now, because this is the step that puts the content into the
    // page.
    PagePDEContent.setPageContent(currentPage_);
}

void PDFRDriverBase::beginPageStructure()
{
    // One count goes on over all pages while they are written one by one.
    if (!getOptions().isDynamic || targetVersion_ <= 150)
        tags.nextNumber = 0;
}

void PDFRDriverBase::beginStructTree()
{
    tags.beginStructTree();
}

void PDFRDriverBase::closePageStructure()
{
    tags.closePageStructure();
}

void PDFRDriverBase::closeContainerElement()
{
    // The same condition as in beginContainerElement, so that opening and closing stay in step.
    if (!tags.isOn || targetVersion_ < 160)
        return;
    tags.closeContainerStructure();
    tags.popStructureContainer();
}

void PDFRDriverBase::setCurrentExtent(const XFADrawingBox& box)
{
    extent_ = {toPoints(box.x), toPoints(box.y), toPoints(box.width), toPoints(box.height)};
}

// Where static output is tagged with page names, the path gets the page in front: on the second
// page begun it starts with "Page[2].". In other cases it is the path within the model alone.
xqString PDFRDriverBase::buildElementId(XFANodeImpl& formNode) const
{
    const xqString place = formNode.getSOMExpression(formNode.getModel());
    return tags.isOn && !isInteractive && tags.hasPageNames
        ? xqString("Page[" + std::to_string(pagesBegun_) + "]." + std::string(place.view()))
        : place;
}
