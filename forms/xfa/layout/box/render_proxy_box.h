#pragma once

#include "forms/xfa/layout/box/layout_box.h"

class XFALayoutEnv;

// A box that remembers where its content and its caption are. Its own are those that the template
// brings, as a picture or as numbers; then nothing is measured.
class XFABoxModelRenderProxyImpl : public XFABoxModelLayoutImpl {
public:
    static constexpr xqClassId classId = 31509;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelLayoutImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelRenderProxyImpl(XFALayoutEnv& env) // which outlives it
        : env_(env)
    {
    }

    void resetLayout() override;
    bool hasCaption() const override { return hasCaption_; }
    bool hasRenderedContent() const override { return hasRenderedContent_; }

protected:
    void readSizeAttributes() override; // after prepareRenderCache
    virtual bool allowsRenderCache() const { return true; }
    xqMeasureRect getContentRect() const override { return contentRect_; }
    xqMeasureRect getCaptionRect() const override { return captionRect_; }

    XFALayoutEnv& env_;
    xqMeasureRect contentRect_, captionRect_;
    bool hasCaption_ = false;

private:
    bool prepareRenderCache(); // true when that also gives the size

    bool hasRenderedContent_ = false;
};
