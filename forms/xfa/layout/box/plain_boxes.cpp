#include "forms/xfa/layout/box/plain_boxes.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/content/value.h"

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

bool IsXFAContentAbove(const XFALayoutNodeImpl& node)
{
    if (!node.getPreviousPiece())
        return false;
    if (node.getBoxModel().as<XFABoxModelCellRestImpl>())
        return true;
    xqTextPosn start, end;
    return node.getBoxModel().getTextRange(start, end) && start.isAt(end);
}

// A list or signature fills its cell. What else has a border of its own is as large as its symbol
// or picture.
xqMeasureRect XFABoxModelCellRestImpl::getWidgetRect() const
{
    const XFATag widget = GetXFATag(PeekXFAWidget(*getFormNode()));
    return widget == XFATag::choiceList || widget == XFATag::signature
        ? settings().widgetBorderMargin.inset(settings().margin.inset(getFrame()))
        : xqMeasureRect();
}
