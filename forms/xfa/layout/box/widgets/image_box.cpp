/*
 * Registers a field's picture with the image service and sizes the box from it. Preparing comes
 * first, since placing asks the service whether there is a picture and how large it is. Sizes
 * given from outside replace the box's own and just divide the frame anew between caption and
 * picture.
 */
#include "forms/xfa/layout/box/widgets/image_box.h"

#include "forms/engine/base/exceptions.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/content/value.h"

void XFABoxModelImageImpl::prepare()
{
    readCaption();
    XFAImageService* images = env_.getImageService();
    // The caption is read by now, so without a service the box is still laid out, as one without a
    // picture.
    if (!images)
        return;
    XFANodeImpl* widget = PeekXFAWidget(*getFormNode());
    try {
        if (widget && widget->getTag() == XFATag::exObject)
            images->prepareRichMediaPoster(getFormNode());
        else
            images->registerImage(getFormNode());
    } catch (const xqExFull& error) {
        // The rest of the form can be read without it.
        getFormNode()->logError(error);
        // The error can come after the picture was registered. Removing it makes place() treat the
        // field as having none, instead of asking for the size of a picture that failed.
        if (images->isRegistered(getFormNode()))
            images->removeImage(getFormNode());
    }
}

// Beside its caption, a picture has its own size where that isn't fixed, and without a picture the
// smallest one.
void XFABoxModelImageImpl::place()
{
    const XFAInsets& margin = settings().margin;
    XFAImageService* images = env_.getImageService();
    const bool hasPicture = images && images->isRegistered(getFormNode());
    if (widthRange_.isGrowable) {
        width_ = hasPicture
            ? margin.getWidth() + GetXFABoxLength(images->getImageWidth(getFormNode()))
            : widthRange_.minimum;
        if (!isCaptionStacked())
            width_ += measureSide(widthRange_).width;
    }
    if (heightRange_.isGrowable) {
        height_ = hasPicture
            ? margin.getHeight() + GetXFABoxLength(images->getImageHeight(getFormNode()))
            : heightRange_.minimum;
        XFASizeRange width;
        width.fix(width_);
        // The caption is wrapped at the finished width. Stacked, it adds to the height: margins of
        // 4, a picture of 50 and a caption of 12 make 66. Beside a picture it adds nothing, even
        // if it is higher.
        const xqMeasurement caption = measureSide(width).height;
        if (isCaptionStacked())
            height_ += caption;
        else if (!hasPicture)
            height_ = std::max(height_, margin.getHeight() + caption);
    }
    placeInFrame();
}

void XFABoxModelImageImpl::setContentSize(const xqMeasurement& width, const xqMeasurement& height)
{
    resize(width + settings().margin.getWidth(), height + settings().margin.getHeight());
}

// The ranges stay: a new picture decides anew.
void XFABoxModelImageImpl::resize(const xqMeasurement& width, const xqMeasurement& height)
{
    width_ = width;
    height_ = height;
    placeInFrame();
}

void XFABoxModelImageImpl::relayoutGrowable(bool)
{
    if (widthRange_.isGrowable || heightRange_.isGrowable)
        place();
}
