/*
 * Makes image XObjects from decoded images, and forms around them that serve as button icons.
 * PrepareImageForPDF comes first, as it takes the alpha channel out of the pixels and settles
 * which value is black. NewImageXObject then stores either the JPEG file itself or the packed
 * pixels, together with a colour space and a mask for what is transparent. NewImageIcon wraps the
 * result in a form, and FindFormImageXObject gets the image back out of one.
 */
#include "forms/fields/kinds/push_button/icon_image.h"

#include "forms/engine/graphics/images/image_data.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

using Model = xqGfxImageData::ColourModel;

// A PDF draws an image into a square of one unit, so this scales it to one unit per pixel.
FixedMatrix matrixOfSize(std::int32_t width, std::int32_t height)
{
    return {IntToFixed(width), 0, 0, IntToFixed(height), 0, 0};
}

// A JPEG has no palette: that which comes with its pixels is a ramp of greys.
bool hasPalette(const xqGfxImageData& image)
{
    return image.colourModel == Model::indexed && !IsJPEG(image);
}

HeldContent<ContentColorSpace> newColorSpace(const xqGfxImageData& image)
{
    // Decides between the two base spaces. An indexed JPEG counts as grey here, since its palette
    // is just a ramp.
    const bool isGray = image.colourModel == Model::bilevel || image.colourModel == Model::gray
        || (image.colourModel == Model::indexed && IsJPEG(image));
    HeldContent<ContentColorSpace> base{
        PDFEditWrite.newColorSpace(isGray ? "DeviceGray"_atom : "DeviceRGB"_atom)};
    if (!hasPalette(image))
        return base;
    // A colour for each value that a pixel may have: readers refuse a table that is too short.
    const std::int32_t count
        = image.bitsPerComponent < 4 ? 1 << image.bitsPerComponent : image.getPaletteSize();
    // A pixel of 1 bit needs 2 colours and one of 2 bits needs 4; from 4 bits on, the size of the
    // palette counts. It must not be 0, or the highest index below would wrap around;
    // NewImageXObject turns away an empty palette beforehand.
    const std::vector<std::uint8_t> colours = image.getPaletteBytes(count);
    // Borrows `base` and `colours`, which both live until the new space has been made.
    const IndexedSpaceData table{.base = base.get(),
        .highestIndex = static_cast<std::uint16_t>(count - 1),
        .lookup = colours.data(),
        .lookupLength = static_cast<std::int32_t>(colours.size())};
    return HeldContent<ContentColorSpace>{
        PDFEditWrite.newColorSpaceFromData("Indexed"_atom, &table)};
}

CosObj newImageStream(CosDoc document, const std::string& data, const ImageAttributes& attributes,
    ContentColorSpace space, bool isJPEG = false)
{
    // Declared before the element that reads from it, so the stream is closed after the element
    // has been released. The data must outlive both.
    struct Source {
        ByteStream stream;
        ~Source() { PeluSupport.closeStream(stream); }
    } const source{
        PeluSupport.openMemoryReadStream(data.data(), static_cast<std::uint32_t>(data.size()))};
    // The element is just a means to get its image object, so its place on a page doesn't matter.
    constexpr FixedMatrix anywhere;
    const HeldContent<ContentElement> element{PDFEditWrite.newImage(&attributes, &anywhere, space,
        isJPEG ? "DCTDecode"_atom : "FlateDecode"_atom, isJPEG, source.stream)};
    // Copied into the document while the element and its stream still exist.
    return Cos.copyObject(PDFEditRead.getElementCosObj(element.get()), document, true);
}

}

bool IsJPEG(const xqGfxImageData& image)
{
    // The whole name has to match, so a format that merely starts with JPEG isn't taken for one.
    const auto names = {"JPEG", "JPEG/JFIF", "JPEG/ZORVIK", "EXIF"};
    return std::ranges::any_of(names, [&](const char* name) { return image.formatName == name; });
}

std::string GetPackedPixels(const xqGfxImageData& image)
{
    // Rounds a row up to whole bytes: 10 pixels of 1 bit take 17 / 8 = 2 bytes, and 10 RGB pixels
    // of 8 bits take 30. With `components` in 64 bits, the product is as wide.
    const std::int64_t components = image.colourModel == Model::rgb ? 3 : 1;
    const std::int64_t rowSize = (image.width * components * image.bitsPerComponent + 7) / 8;
    // Keeps the loop below within the pixels: even its last step, past the final row, ends no
    // further than their end.
    if (image.rows <= 0 || rowSize <= 0 || rowSize > image.bytesPerRow
        || std::int64_t{image.rows} * image.bytesPerRow > std::ssize(image.pixels))
        return {};
    std::string packed;
    packed.reserve(static_cast<std::size_t>(rowSize * image.rows));
    for (auto row = image.pixels.begin(); std::ssize(packed) < rowSize * image.rows;
         row += image.bytesPerRow)
        packed.append(row, row + rowSize);
    return packed;
}

void PrepareImageForPDF(xqGfxImageData& image)
{
    // The alpha channel goes to `alpha`, from which NewImageXObject makes the soft mask.
    if (!image.pixels.empty())
        image.separateAlpha();
    // In DeviceGray 0 is black. Images with a palette or in RGB don't depend on this and stay as
    // they are.
    if (image.colourModel == Model::bilevel || image.colourModel == Model::gray)
        image.convertZeroIsBlack(true);
}

CosObj NewImageXObject(CosDoc document, const xqGfxImageData& image)
{
    const bool isJPEG = IsJPEG(image);
    // The bytes of a JPEG file go in unchanged; other images need their rows without padding, as a
    // PDF expects them.
    const std::string data = isJPEG ? image.raw : GetPackedPixels(image);
    const bool isIndexed = hasPalette(image);
    if (data.empty() || image.colourModel == Model::none || image.colourModel == Model::eps
        || (isIndexed && image.palette.empty()))
        return Cos.getNullObject();

    constexpr std::uint32_t imageFlags = 9;
    constexpr std::uint32_t indexedImageFlags = 25;
    ImageAttributes attributes{.flags = isIndexed ? indexedImageFlags : imageFlags,
        .width = image.width,
        .height = image.rows,
        .bitsPerComponent = image.bitsPerComponent};
    // An index has to come through decoding unchanged, so its range ends at the highest value of a
    // pixel: 15 for 4 bits, 255 for 8. Other samples are mapped to 0 to 1.
    const Fixed highest = isIndexed ? fixedFromInt((1 << image.bitsPerComponent) - 1) : fixedOne;
    // The odd places are the upper ends of the ranges: 1, 3 and 5 for RGB, just 1 for a single
    // component.
    for (int i = 1; i < (image.colourModel == Model::rgb ? 6 : 2); i += 2)
        attributes.decode[i] = highest;

    const CosObj object
        = newImageStream(document, data, attributes, newColorSpace(image).get(), isJPEG);
    // An alpha channel takes precedence over a transparent colour. It becomes a grey image of the
    // same size with 8 bits per pixel, whatever the depth of the image itself.
    if (!image.alpha.empty()) {
        attributes = {.flags = imageFlags,
            .width = image.width,
            .height = image.rows,
            .bitsPerComponent = 8,
            .decode = {0, fixedOne}};
        const HeldContent<ContentColorSpace> gray{PDFEditWrite.newColorSpace("DeviceGray"_atom)};
        const std::string opacities(image.alpha.begin(), image.alpha.end());
        Cos.putDictEntry(
            object, "SMask"_atom, newImageStream(document, opacities, attributes, gray.get()));
    } else if (const std::vector<std::uint8_t> sample = image.getTransparentSample();
               !sample.empty()) {
        // From the first to the last value of each component.
        const CosObj mask = GetOrCreateArrayEntry(object, "Mask"_atom);
        // A single colour is a range that starts and ends at the same value: an RGB sample of 255,
        // 0, 128 gives [255 255 0 0 128 128].
        std::int32_t index = 0;
        for (const std::uint8_t value : sample)
            for (int end = 0; end < 2; ++end)
                Cos.putArrayItem(mask, index++, Cos.newInteger(document, false, value));
    }
    return object;
}

CosObj NewImageIcon(CosObj image, std::int32_t width, std::int32_t height)
{
    CosDoc document = Cos.getObjectDoc(image);
    const FixedMatrix matrix = matrixOfSize(width, height);
    const HeldContent<ContentElement> element{PDFEditWrite.newImageFromCosObj(image, &matrix)};
    Cos.removeDictEntry(image, "Name"_atom);
    const HeldContent<PageContent> content{PDFEditWrite.newContent()};
    constexpr std::int32_t last = 0x7FFFFFFE;
    PDFEditWrite.addContentElement(content.get(), last, element.get());
    CosObj resources = Cos.getNullObject();
    // The resources come back separately and are put into the form below. Without them its content
    // would refer to an image that it can't find.
    CosObj icon = PDFEditWrite.contentToCosStream(content.get(), document, true, &resources);
    for (const auto& [key, name] : {std::pair{"Type"_atom, "XObject"_atom},
             {"Subtype"_atom, "Form"_atom}, {"Name"_atom, "FRM"_atom}})
        Cos.putDictEntry(icon, key, Cos.newName(document, false, name));
    Cos.putDictEntry(icon, "FormType"_atom, Cos.newInteger(document, false, 1));
    Cos.putDictEntry(icon, "Resources"_atom, resources);
    // The same size as the matrix gives the image, so a picture of 200 by 100 pixels exactly fills
    // a box of 200 by 100 units.
    PutRectEntry(icon, "BBox"_atom, {0, IntToFixed(height), IntToFixed(width), 0});
    return icon;
}

CosObj FindFormImageXObject(CosObj form)
{
    // Passes a null object on, so a form without resources ends in the check for a dictionary
    // below rather than in a lookup on nothing.
    const auto entryOf = [](CosObj parent, Atom key) {
        return IsNull(parent) ? parent : Cos.getDictEntry(parent, key);
    };
    CosObj image = Cos.getNullObject();
    if (CosObj objects = entryOf(entryOf(form, "Resources"_atom), "XObject"_atom); IsDict(objects))
        Cos.enumerateEntries(objects, hostCallback<[](CosObj, CosObj value, void* found) {
            // The result stays null unless the entry is a stream whose subtype is Image; a nested
            // form, for instance, isn't taken for one.
            const auto subtype = Cos.getObjectType(value) == CosKind::stream
                ? GetDictValueOfType(value, "Subtype"_atom, CosKind::name)
                : std::nullopt;
            if (subtype && Cos.getNameAtom(*subtype) == "Image"_atom)
                *static_cast<CosObj*>(found) = value;
            return false; // an icon that is an image holds nothing else
        }>(),
            &image);
    return image;
}
