#include "forms/xfa/layout/box/widgets/excl_group_box.h"

#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/template/model/template_model.h"

// A side that grows is as long as the caption needs, until the members are laid out.
void XFABoxModelExclGroupImpl::place()
{
    if (!widthRange_.isGrowable && !heightRange_.isGrowable) {
        placeInFrame();
        return;
    }
    bool shrinksBoth = false;
    if (!hasCaption_) {
        const XFAAppModelImpl* appModel = getFormNode()->getAppModel();
        shrinksBoth = !appModel
            || (getFormNode()->hasCompatibilityFlag(XFACompatibilityFlag::v32Layout)
                && !appModel->testCompatibilityFlags(XFALayoutOverride::containedExclGroup));
    }
    const TextSize caption = measureSide(widthRange_);
    if (shrinksBoth || widthRange_.isGrowable)
        width_ = settings().margin.getWidth() + caption.width;
    if (shrinksBoth || heightRange_.isGrowable)
        height_ = settings().margin.getHeight() + caption.height;
    placeInFrame(caption);
}

void XFABoxModelExclGroupImpl::setContentSize(
    const xqMeasurement& width, const xqMeasurement& height)
{
    const TextSize caption = measureSide(widthRange_);
    const bool isStacked = isCaptionStacked();
    width_ = settings().margin.getWidth() + width + (isStacked ? xqMeasurement() : caption.width);
    height_
        = settings().margin.getHeight() + height + (isStacked ? caption.height : xqMeasurement());
    placeInFrame(caption);
}

// The members decide on the height, and have done so.
void XFABoxModelExclGroupImpl::resizeWidth(const xqMeasurement& width)
{
    if (width == width_)
        return;
    width_ = width;
    widthRange_.fix(width);
    placeInFrame();
}
