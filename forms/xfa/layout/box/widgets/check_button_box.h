#pragma once

#include "forms/xfa/layout/box/widgets/widget_box.h"

// A check box or radio button: a square for the mark, beside the caption.
class XFABoxModelChkBttnImpl final : public XFABoxModelWidgetImpl {
public:
    static constexpr xqClassId classId = 31499;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelWidgetImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelChkBttnImpl(XFALayoutEnv& env)
        : XFABoxModelWidgetImpl(env)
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
    TextSize measureLabel(const XFASizeRange& frameWidth); // the caption with its margins
    void placeMark();

    xqMeasurement markSize_;
    XFAVAlign markVAlign_ = XFAVAlign::middle;
    XFAHAlign markHAlign_ = XFAHAlign::center;
};
