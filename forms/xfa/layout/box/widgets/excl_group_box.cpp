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

xqMeasurement XFABoxModelExclGroupImpl::measureStackedCaption()
{
    if (!isCaptionStacked() || !widthRange_.isGrowable)
        return {};
    const xqMeasurement width = measureSide(widthRange_).width;
    limitCaptionToRect(); // as it was, for who draws it next
    fitCaptionToRect();
    return width;
}

void XFABoxModelExclGroupImpl::setContentSize(
    const xqMeasurement& width, const xqMeasurement& height)
{
    const bool isStacked = isCaptionStacked();
    XFASizeRange frameWidth = widthRange_;
    if (isStacked && frameWidth.isGrowable && width > xqMeasurement())
        frameWidth.fix(settings().margin.getWidth() + width);
    const TextSize caption = measureSide(frameWidth);
    width_ = settings().margin.getWidth() + width + (isStacked ? xqMeasurement() : caption.width);
    // Beside the members, a caption that needs more lines than they do makes the group higher.
    height_ = settings().margin.getHeight()
        + (isStacked                      ? height + caption.height
                : heightRange_.isGrowable ? std::max(height, caption.height)
                                          : height);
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
