#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

// A picture. Where its size isn't fixed it is the picture's own.
class XFABoxModelImageImpl final : public XFABoxModelCaptionableImpl {
public:
    static constexpr xqClassId classId = 31502;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelCaptionableImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelImageImpl(XFALayoutEnv& env)
        : XFABoxModelCaptionableImpl(env)
    {
    }

    void setContentSize(const xqMeasurement& width, const xqMeasurement& height) override;
    void relayoutGrowable(bool full) override;

protected:
    void prepare() override;
    void place() override;
    void resize(const xqMeasurement& width, const xqMeasurement& height) override;
};
