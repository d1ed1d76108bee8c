#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

// A widget whose content isn't text. Its caption takes one side of the frame.
class XFABoxModelWidgetImpl : public XFABoxModelCaptionableImpl {
protected:
    using XFABoxModelCaptionableImpl::XFABoxModelCaptionableImpl;

    void prepare() override { readCaption(); }

    bool isCaptionStacked() const; // above or below the content
    // What the caption needs in a frame of that width; across its side, its reserve goes before.
    TextSize measureSide(const XFASizeRange& frameWidth);

    struct Sides {
        xqMeasureRect caption, content;
    };
    Sides cutFrame(const xqMeasurement& forCaption) const; // inside the margins
    void placeInFrame(const TextSize& caption);
    void placeInFrame(); // which has its size: what doesn't fit beside the content is cut off
    void limitCaptionToRect();
};
