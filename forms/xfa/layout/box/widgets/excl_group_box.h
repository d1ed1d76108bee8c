#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

// An exclusion group: its members lie in its content, and decide its size.
class XFABoxModelExclGroupImpl final : public XFABoxModelCaptionableImpl {
public:
    static constexpr xqClassId classId = 31506;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelCaptionableImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelExclGroupImpl(XFALayoutEnv& env)
        : XFABoxModelCaptionableImpl(env)
    {
    }

    void setContentSize(const xqMeasurement& width, const xqMeasurement& height) override;

protected:
    void prepare() override;
    void place() override;
    void resize(const xqMeasurement& width, const xqMeasurement& height) override;
    void resizeWidth(const xqMeasurement& width) override;
};
