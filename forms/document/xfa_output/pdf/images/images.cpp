/*
 * Puts the picture of a form node into the PDF. findPicture gets the image XObject, from the table
 * of those already in the document or by decoding and adding it, and drawImage works out its
 * place. The result is either an element on the page or, for an icon or a poster, a form left in
 * `images.form` for the caller to take.
 */
#include "forms/document/xfa_output/base/content/picture_place.h"
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/fields/kinds/push_button/icon_image.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/layout/images/image_service.h"
#include "system/work_limit.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The whole of it fills a form of so many points, each of which may be a pixel.
ImageExtent getFormSize(ImagePair size, const XFAPicturePlace& place)
{
    const ImageExtent pixels{
        0, 0, static_cast<std::int32_t>(size.x), static_cast<std::int32_t>(size.y)};
    ImageExtent extent
        = place.turn % 180 == 90 ? pixels : computeRotatedExtent(pixels, place.turn, place.scale);
    constexpr std::int32_t longest = 32767; // of a length in a PDF
    // Neither side can be empty or too long: 0 becomes 1, and 40000 becomes 32767.
    extent.width = std::clamp(extent.width, 1, longest);
    extent.height = std::clamp(extent.height, 1, longest);
    return extent;
}

}

// Null when there is none, and when it can't be had, which the log tells.
const PDFImageTable::Picture* PDFRDriverBase::findPicture()
{
    constexpr std::int32_t warning = 3;
    XFAImageService* const service = getOptions().imageService;
    if (!getFormNode() || !service)
        return nullptr;
    std::uint32_t slot = xqGfxImageStore::noIndex;
    try {
        // The key alone tells whether the picture is in the document already, which saves decoding
        // it again for each place that shows it.
        service->getCacheKey(getFormNode(), &slot);
        if (const auto* known = images.find(slot))
            return known;
        const std::unique_ptr<xqGfxImageData> image = service->getImage(getFormNode(), &slot);
        if (!image)
            return nullptr;
        PrepareImageForPDF(*image);
        const CosObj object = NewImageXObject(getCosDocument(), *image);
        // Only a finished object is kept. After a failure the table has no entry, and the next use
        // tries again.
        if (!IsNull(object))
            return &images.keep(slot,
                {object, {double(image->width), double(image->rows)},
                    {image->getXResolution(), image->getYResolution()}});
        log(xqMessage(OutputError::cannotDecodeImage), warning);
    } catch (const xqExFull& error) {
        logLostPicture(error);
    } catch (const std::bad_alloc&) { // what else is on the page has room all the same
        // When the time for the work is up, the exception must go on and end it; otherwise only
        // this picture is lost.
        if (os::WorkLimit::isPresentTimeUp())
            throw;
        logLostPicture(xqExFull(EngineError::outOfMemory));
    }
    return nullptr;
}

// False when there is no picture to be had. True means that it is on the page or, in the case of a
// form, waiting in `images.form`.
bool PDFRDriverBase::drawImage()
{
    setCurrentExtent(getBox());
    const PDFImageTable::Picture* const picture = findPicture();
    if (!picture)
        return false;
    const PDFExtent& box = getCurrentExtent();
    const XFAPicturePlace place
        = PlaceXFAPicture(*this, picture->size, picture->resolution, {box.width, box.height});
    // The picture of an interactive field belongs to its widget, so it mustn't be on the page as
    // well. Barcodes are the exception and are drawn there.
    if (images.isWantedAsForm || (object.isField && isInteractive && !object.isBarcode)) {
        const ImageExtent extent = getFormSize(picture->size, place);
        const CosObj icon = NewImageIcon(picture->object, extent.width, extent.height);
        constexpr FixedMatrix identity;
        images.form.reset(
            PDFEditWrite.newFormElement(icon, Cos.getDictEntry(icon, "Resources"_atom), &identity));
        return true;
    }

    // Its own directions on the page: x to its right, and y down.
    const double angle = place.turn * std::numbers::pi / 180;
    const double x = std::cos(angle), y = std::sin(angle);
    const double width = picture->size.x * place.scale.x;
    const double height = picture->size.y * place.scale.y;
    const double across = place.offset.x, down = place.offset.y + height;
    // An image fills the unit square, from its lower left corner up, hence the added height in
    // `down`. Without a turn or offsets, 200 by 100 pixels at a scale of 0.5 are 100 by 50 points;
    // with the upper edge 72 below the top of a page 792 high, the lower one is at 792 - 72 - 50 =
    // 670.
    const FixedMatrix matrix{toFixed(width * x), toFixed(width * y), toFixed(-height * y),
        toFixed(height * x), toFixed(box.x + place.corner.x + across * x + down * y),
        toFixed(flipY(box.y + place.corner.y) + across * y - down * x)};
    const HeldContent<ContentElement> element{
        PDFEditWrite.newImageFromCosObj(picture->object, &matrix)};
    // A soft mask makes the picture partly transparent, which the page's contents have to allow
    // for with a group.
    if (Cos.dictHasKey(picture->object, "SMask"_atom))
        contents.addTransparencyGroup();
    if (tags.isOn)
        tags.appendToStructContent(element.get(), "Figure");
    else
        contents.appendInLayer(element.get());
    return true;
}
