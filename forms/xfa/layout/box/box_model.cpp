#include "forms/xfa/layout/box/box_model.h"

bool XFABoxModel::hasText() const
{
    return box_ && box_->hasTextContent();
}

xqString XFABoxModel::getFormattedText(const char* format) const
{
    return box_ ? box_->getContentText(format) : xqString();
}

xqString XFABoxModel::getCaptionText(const char* format) const
{
    return box_ ? box_->getCaptionText(format) : xqString();
}
