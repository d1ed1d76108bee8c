#pragma once

#include "forms/xfa/layout/images/image_placement.h"

class DeviceDriver;

// Where a picture stands in the box of its object, in the lengths of that box: it is scaled and
// aligned upright, and then turned together with the box.
struct XFAPicturePlace {
    ImagePair scale; // of each pixel
    std::int32_t turn = 0; // from 0 to 359 degrees, counter-clockwise
    ImagePair
        corner; // of the box, from its left top one: the one that is the left top when upright
    ImagePair offset; // from there, to the right and down as the picture has them
};

// The place of the picture in the object that is drawn now. Sizes are in pixels, resolutions in
// pixels an inch or 0.
XFAPicturePlace PlaceXFAPicture(
    DeviceDriver& driver, ImagePair size, ImagePair resolution, ImagePair box);
