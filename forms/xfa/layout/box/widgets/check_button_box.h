#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

// A check box or radio button: a square for the mark, beside the caption.
class XFABoxModelChkBttnImpl final : public XFABoxModelCaptionableImpl {
public:
    static constexpr xqClassId classId = 31499;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelCaptionableImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelChkBttnImpl(XFALayoutEnv& env)
        : XFABoxModelCaptionableImpl(env)
    {
    }

    bool drawContent(const XFATextDrawing& drawing) override; // the mark, on or off
    void relayoutGrowable(bool full) override;

protected:
    void prepare() override;
    void place() override;
    void resize(const xqMeasurement& width, const xqMeasurement& height) override;
    xqMeasureRect getContentRect() const override { return contentRect_; }

private:
    xqMeasurement markSize_;
    XFAVAlign markVAlign_ = XFAVAlign::middle;
    XFAHAlign markHAlign_ = XFAHAlign::center;
    xqRef<XFAOMRADisplayImpl> mark_;
};
