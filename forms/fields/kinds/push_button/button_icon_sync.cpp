/*
 * Turns the picture of an XFA button into the icon of the PDF field that shows it. syncIconFromXFA
 * fetches the image, compares it with the present icon where the form asks for that, and replaces
 * the icon and regenerates the appearances only if needed. adoptIconPlacement fills in how the
 * icon fits, but keeps what the field already says. The helpers above them work out alignment and
 * size, and tell whether two images are the same.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/kinds/push_button/button_field.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/kinds/push_button/icon_image.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/images/image_placement.h"
#include "forms/xfa/layout/images/image_service.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cmath>

namespace {

// The free space on both sides of an image, as the field keeps it.
template <class Enum> Fixed alignment(Enum value, Enum centred, Fixed first, Enum atEnd)
{
    // Values other than centred and atEnd count as first. With first at 0 the end gives 1; with
    // first at fixedOne it gives 0.
    return value == centred ? fixedOne / 2 : value == atEnd ? fixedOne - first : first;
}

// Icons that no button stretches have the size that the form gives them: that of the picture
// itself, or one that fills the widget's width or height.
ImagePair getIconSize(const XFANode& node, const xqGfxImageData& image, CButtonWidget* widget)
{
    const ImagePair pixels{double(image.width), double(image.rows)};
    const XFANode value = PeekXFAChoice(node, XFATag::value);
    if (GetXFATag(value) != XFATag::image || !widget || image.width <= 0 || image.rows <= 0)
        return pixels;
    const auto aspect = value->getEnum<XFAAspect>(XFATag::aspect);
    if (aspect != XFAAspect::width && aspect != XFAAspect::height)
        return pixels;
    const FixedRect box = PDModel.getAnnotRect(widget->getAnnot());
    // Fixed numbers become plain points here, and dividing as double keeps their fractions.
    const ImagePair room{widthOf(box) / double(fixedOne), heightOf(box) / double(fixedOne)};
    const ImagePair scale = computeAspectScale(pixels, aspect, room, {});
    constexpr double longest = 32767; // of a length in a PDF
    // A very flat picture could round to a height of 0, so each side is at least 1.
    return {std::clamp(std::round(pixels.x * scale.x), 1.0, longest),
        std::clamp(std::round(pixels.y * scale.y), 1.0, longest)};
}

bool isStoredAsJPEG(CosObj image)
{
    // A filter that is an array doesn't count as a name; such an image is compared by its pixels.
    const auto filter = GetDictValueOfType(image, "Filter"_atom, CosKind::name);
    return filter && Cos.getNameAtom(*filter) == "DCTDecode"_atom;
}

bool showsSameImage(CosObj present, const xqGfxImageData& image)
{
    // Two JPEGs are compared as files, which saves decoding them. If either is something else, the
    // decoded data is compared with the packed pixels.
    const bool comparesFiles = IsJPEG(image) && isStoredAsJPEG(present);
    struct Present {
        ByteStream stream;
        ~Present()
        {
            if (stream)
                PeluSupport.closeStream(stream);
        }
    } const data{Cos.openStreamData(present, comparesFiles ? CosData::stored : CosData::decoded)};
    const std::string bytes = ReadWholeStream(data.stream);
    // Data that can't be read comes out empty and counts as different, so the icon is made anew.
    return !bytes.empty() && bytes == (comparesFiles ? image.raw : GetPackedPixels(image));
}

}

void CButtonField::adoptIconPlacement(const XFANode& node)
{
    CosDoc document = Cos.getObjectDoc(getDict());
    CosObj fit = GetOrCreateDictEntry(GetOrCreateDictEntry(getDict(), "MK"_atom), "IF"_atom);
    const XFANode image = PeekXFAChoice(node, XFATag::value);
    // A picture that may lose its proportions gets "A", with which PDF scales width and height
    // independently. An S that is already there stays.
    if (GetXFATag(image) == XFATag::image
        && image->getEnum<XFAAspect>(XFATag::aspect) == XFAAspect::none
        && !GetDictValueOfType(fit, "S"_atom, CosKind::name))
        Cos.putDictEntry(fit, "S"_atom, Cos.newName(document, false, "A"_atom));
    if (GetDictValueOfType(fit, "A"_atom, CosKind::array))
        return;
    const XFANode paragraph = node->peekElementOrDefault(XFATag::para);
    CosObj fractions = GetOrCreateArrayEntry(fit, "A"_atom);
    const auto put = [&](std::int32_t index, Fixed fraction) {
        Cos.putArrayItem(fractions, index, Cos.newFixed(document, false, fraction));
    };
    put(0,
        alignment(
            paragraph->getEnum<XFAHAlign>(XFATag::hAlign), XFAHAlign::center, 0, XFAHAlign::right));
    // PDF measures the vertical fraction from the bottom, so first is fixedOne: top gives 1,
    // middle 0.5 and bottom 0.
    put(1,
        alignment(paragraph->getEnum<XFAVAlign>(XFATag::vAlign), XFAVAlign::middle, fixedOne,
            XFAVAlign::bottom));
}

void CButtonField::syncIconFromXFA()
{
    const XFANode node = getXFANode(true);
    XFAFormOfFields* context = FindXFAFormOfFields(getDocument());
    XFAImageService* images = context ? context->getImageService() : nullptr;
    if (!node || !images)
        return;

    // The XFA button has one picture, so the icons for the pressed and entered states go. The
    // calls are joined by |= since || would skip the later ones after a change.
    const auto replaceIcons = [&](CosObj icon) {
        bool changed = setIcon(icon, "I"_atom);
        changed |= setIcon(Cos.getNullObject(), "IX"_atom);
        changed |= setIcon(Cos.getNullObject(), "RI"_atom);
        return changed;
    };
    if (!images->hasImage(node)) {
        const bool changed = replaceIcons(Cos.getNullObject());
        // Without a change there is nothing to do, unless the form has no values; then the
        // appearances are regenerated all the same.
        if (!changed && !context->formHasNoValues())
            return;
        context->hasUnwrittenFields |= !changed;
        return regenerateAppearances({}, false);
    }

    images->registerImage(node);
    std::unique_ptr<xqGfxImageData> image;
    try {
        image = images->getImage(node);
    } catch (const xqExFull&) {
        // The present icon stays when the image can't be had, here and at the check below.
        return;
    }
    if (!image)
        return;
    // Has to come before the comparison, because the present icon was made from an image in this
    // prepared state.
    PrepareImageForPDF(*image);

    // The icon of the first widget stands for those of all the others.
    auto* first = static_cast<CButtonWidget*>(getWidget(0));
    CosObj present = first ? FindFormImageXObject(first->getIcon("I"_atom)) : Cos.getNullObject();
    const bool isSame
        = context->comparesImages && !IsNull(present) && showsSameImage(present, *image);
    // The same image is used again, so the document doesn't get a second copy of it.
    CosObj shown = isSame ? present : NewImageXObject(Cos.getObjectDoc(getDict()), *image);
    if (IsNull(shown))
        return;
    // The placement is adopted even if the image is the same, but not if no image object could be
    // made.
    adoptIconPlacement(node);
    if (isSame && !context->formHasNoValues())
        return;
    context->hasUnwrittenFields |= isSame;
    const ImagePair size = getIconSize(node, *image, first);
    // A new icon counts as a change for every button, so this is false only when there are no
    // button widgets.
    if (replaceIcons(NewImageIcon(
            shown, static_cast<std::int32_t>(size.x), static_cast<std::int32_t>(size.y))))
        regenerateAppearances({}, false);
}
