/*
 * Turns a decoded image into an object of the graphics manager and paints it in the box of the
 * current node. drawImage asks the image service for the node's slot and looks in images_ first;
 * on a miss it loads the image, has the service adapt it, converts it with MakeTOQPicture and
 * keeps the result. The conversion runs inside PaintWithToq, so errors of the manager arrive as
 * xqExFull, which drawImage logs before it returns false. The painting itself comes after that try
 * block.
 */
#include "forms/document/xfa_output/base/content/picture_place.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/fonts/font_engine.h"
#include "forms/fields/kinds/push_button/icon_image.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/images/image_service.h"
#include "pellumo/api/picture_file.h"
#include "system/work_limit.h"

#include <utility>

using Category = XFADeviceUnits::Category;

// The sizes are set even when the image stays null, so a caller has to look at the image itself.
// The local vectors own the palette and the converted samples that data points to, and therefore
// have to live until NewImage has returned.
TOQPicture MakeTOQPicture(const xqGfxImageData& image, bool keepsFile)
{
    using Model = xqGfxImageData::ColourModel;
    TOQPicture picture{.width = static_cast<double>(image.width),
        .height = static_cast<double>(image.rows),
        .xResolution = image.getXResolution(),
        .yResolution = image.getYResolution()};
    if (image.pixels.empty() || image.colourModel == Model::none || image.colourModel == Model::eps
        || (image.colourModel == Model::indexed && !image.hasPalette()))
        return picture;

    TOQImageData data{.width = image.width,
        .height = image.rows,
        .bitsPerPixel = image.bitsPerPixel,
        .bytesPerRow = static_cast<std::size_t>(image.bytesPerRow),
        .pixels = image.pixels.data()};
    std::vector<std::uint8_t> palette, pixels;
    const bool hasAlpha
        = image.colourModel == Model::rgbWithAlpha || image.colourModel == Model::grayWithAlpha;
    if (image.colourModel == Model::indexed) {
        data.model = TOQImageData::Model::indexed;
        palette = image.getPaletteBytes(image.getPaletteSize());
    } else if (image.colourModel == Model::bilevel
        || (image.colourModel == Model::gray && image.bitsPerPixel < 8)) {
        data.model = TOQImageData::Model::indexed;
        // Gray of few bits goes through a palette of its levels. With 2 bits, last is 3 and the
        // levels are 0, 85, 170 and 255; where zero is white, they run the other way.
        const int last = (1 << image.bitsPerPixel) - 1;
        for (int i = 0; i <= last; ++i) {
            const int level = (image.zeroIsBlack ? i : last - i) * 255 / last;
            palette.insert(palette.end(), 3, static_cast<std::uint8_t>(level));
        }
    } else if (image.colourModel == Model::gray) {
        data.model = TOQImageData::Model::gray;
    } else if (hasAlpha || !image.alpha.empty()) {
        // Into four components.
        const std::size_t colours = image.colourModel == Model::grayWithAlpha ? 1 : 3;
        // hasAlpha counts as 0 or 1 here: gray with alpha steps by 2 bytes, RGB by 3 and RGB with
        // alpha by 4.
        const std::size_t step = colours + hasAlpha;
        const auto count = static_cast<std::size_t>(image.width);
        pixels.reserve(count * static_cast<std::size_t>(image.rows) * 4);
        for (std::size_t row = 0; row < static_cast<std::size_t>(image.rows); ++row) {
            // Starting afresh from bytesPerRow skips padding at the end of a row, whereas a
            // separate alpha plane is read without padding, at row * count + i.
            const std::uint8_t* source
                = image.pixels.data() + row * static_cast<std::size_t>(image.bytesPerRow);
            for (std::size_t i = 0; i < count; ++i, source += step) {
                const std::uint8_t alpha
                    = hasAlpha ? source[colours] : image.alpha[row * count + i];
                for (std::size_t component = 0; component < 3; ++component)
                    pixels.push_back(source[colours == 1 ? 0 : component]);
                pixels.push_back(alpha);
            }
        }
        data.model = TOQImageData::Model::rgba;
        data.bitsPerPixel = 32;
        data.bytesPerRow = count * 4;
        data.pixels = pixels.data();
    }
    data.palette = palette.data();
    data.paletteCount = palette.size() / 3;
    const std::vector<std::uint8_t> clear = image.getTransparentSample();
    // Once the samples have been converted to four components, a transparent value in the old form
    // would no longer match them.
    if (!clear.empty() && pixels.empty())
        data.transparent = clear.data();
    picture.image.reset(Toq().image.NewImage(data));
    static const auto* const files = static_cast<const TOQPictureFileInterface*>(
        FindHostInterface(TOQPictureFileInterface::name));
    // The file may stand for the picture only where nothing was added to its samples, neither
    // alpha nor a transparent value.
    if (keepsFile && files && picture.image && pixels.empty() && clear.empty() && IsJPEG(image))
        files->SetJPEG(picture.image.get(), image.raw.data(), image.raw.size());
    return picture;
}

bool TOQDriver::drawImage()
{
    XFANodeImpl* const formNode = getFormNode();
    XFAImageService* const service = getOptions().imageService;
    if (!formNode || !service || !port_)
        return false;
    const TOQPicture* picture = nullptr;
    try {
        std::uint32_t slot = 0;
        service->getCacheKey(formNode, &slot);
        picture = images_.find(slot);
        if (!picture) {
            const std::unique_ptr<xqGfxImageData> image = loadImage(*formNode);
            if (!image)
                return false;
            service->adaptImageToDevice(*image, getNodeName());
            // Only a print target asks for the JPEG file. The size passed along is that of the
            // decoded samples.
            picture = &images_.keep(slot,
                PaintWithToq([&] { return MakeTOQPicture(*image, target == TOQTarget::print); }),
                image->pixels.size(), [&](std::uint32_t other) { return service->hasSlot(other); });
        }
    } catch (const xqExFull& error) {
        logLostPicture(error);
        return false;
    } catch (const std::bad_alloc&) { // what else is on the page has room all the same
        // When the time is up, the exception goes on to the caller instead of costing just this
        // picture.
        if (os::WorkLimit::isPresentTimeUp())
            throw;
        logLostPicture(xqExFull(EngineError::outOfMemory));
        return false;
    }
    if (!picture->image)
        return false;

    const XFADrawingBox& box = getBox();
    const double x = units_.toHorizontal(box.x, Category::graphicPlacement);
    const double y = units_.toVertical(box.y, Category::graphicPlacement);
    const XFAPicturePlace place = PlaceXFAPicture(*this, {picture->width, picture->height},
        {picture->xResolution, picture->yResolution},
        {units_.toHorizontal(box.width, Category::graphicDimensions),
            units_.toVertical(box.height, Category::graphicDimensions)});
    paint(TOQContent::images, [&](const TOQPortInterface& port) {
        // The order counts: the corner is set in the page's axes, the turn goes round that corner,
        // and the offset is then measured along the turned axes. The angle changes its sign as it
        // does for texts.
        port.Translate(
            port_, static_cast<float>(x + place.corner.x), static_cast<float>(y + place.corner.y));
        if (place.turn != 0)
            port.Rotate(port_, static_cast<float>(-place.turn));
        port.Translate(
            port_, static_cast<float>(place.offset.x), static_cast<float>(place.offset.y));
        port.Image(port_, picture->image.get(),
            {.a = static_cast<float>(place.scale.x), .d = static_cast<float>(place.scale.y)});
    });
    return true;
}
