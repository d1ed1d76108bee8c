#pragma once

#include "pellumo/api/types.h"

#include <optional>

class ContentWriter;
struct IconFit;

// How icon and caption of a button share its face.
enum CaptionPlace : std::uint32_t {
    captionOnly,
    iconOnly,
    captionBelow,
    captionAbove,
    captionRight,
    captionLeft,
    captionOver,
};

// The room in which a caption of automatic size has to fit.
FixedPoint GetCaptionRoom(const FixedRect& area, std::uint32_t place);

struct IconAndCaption {
    std::optional<FixedRect> icon; // nothing when the caption leaves no room for it
    FixedRect caption; // in whose middle the text of that width and height belongs
};
IconAndCaption ArrangeIconAndCaption(
    const FixedRect& area, std::uint32_t place, Fixed gap, Fixed textWidth, Fixed textHeight);

// The icon is a form XObject. Without its border ignored it is clipped to the area.
void DrawIcon(ContentWriter& writer, CosObj icon, const FixedRect& area, const IconFit& fit);
