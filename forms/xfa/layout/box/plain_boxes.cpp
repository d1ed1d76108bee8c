#include "forms/xfa/layout/box/plain_boxes.h"

#include "forms/xfa/template/containers/page_area.h"

void XFABoxModelPageImpl::readSizeAttributes()
{
    auto* pageArea = castObject<XFAPageAreaImpl>(getFormNode());
    width_ = height_ = {};
    if (pageArea) {
        width_ = GetXFABoxLength(pageArea->getWidth());
        height_ = GetXFABoxLength(pageArea->getHeight());
    }
    widthRange_.fix(width_);
    heightRange_.fix(height_);
}
