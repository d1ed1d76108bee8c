#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

// A push button. Its caption stands on its face, and is all that it shows.
class XFABoxModelButtonImpl final : public XFABoxModelCaptionableImpl {
public:
    static constexpr xqClassId classId = 31497;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelCaptionableImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelButtonImpl(XFALayoutEnv& env)
        : XFABoxModelCaptionableImpl(env)
    {
    }

    void relayoutGrowable(bool full) override;

protected:
    void prepare() override { readCaption(); }
    void place() override;
    xqMeasureRect getContentRect() const override { return getFrame(); }
};
