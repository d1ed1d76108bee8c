/*
 * Works out scale, turn, corner and alignment of a picture from its size, its box and the object
 * that the driver is drawing.
 */
#include "forms/document/xfa_output/base/content/picture_place.h"

#include "forms/document/xfa_output/base/device_driver.h"

XFAPicturePlace PlaceXFAPicture(
    DeviceDriver& driver, ImagePair size, ImagePair resolution, ImagePair box)
{
    constexpr double standardResolution = 72;
    // Written as a negation so that NaN is replaced as well as zero and negative values.
    for (double* const axis : {&resolution.x, &resolution.y})
        if (!(*axis > 0))
            *axis = standardResolution;

    // Brings negative angles into range, too: -90 becomes 270.
    const std::int32_t turn = (driver.getRotation() % 360 + 360) % 360;
    const ImagePair upright = turn % 180 == 90 ? ImagePair{box.y, box.x} : box;
    // At 90 degrees the upright left top corner lies at the bottom left of the box, at 180 at the
    // bottom right, at 270 at the top right.
    XFAPicturePlace place{
        .scale = computeAspectScale(size, driver.getImageAspect(), upright, resolution),
        .turn = turn,
        .corner = {turn >= 180 ? box.x : 0, turn == 90 || turn == 180 ? box.y : 0}};
    XFANodeImpl* const para = driver.getFormNode()->peekElement(XFATag::para);
    place.offset = computeAlignmentOffset(size,
        para ? para->getEnum<XFAHAlign>(XFATag::hAlign) : XFAHAlign::left,
        para ? para->getEnum<XFAVAlign>(XFATag::vAlign) : XFAVAlign::top, place.scale, upright);
    return place;
}
