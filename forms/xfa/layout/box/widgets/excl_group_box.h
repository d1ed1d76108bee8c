#pragma once

#include "forms/xfa/layout/box/widgets/widget_box.h"

// An exclusion group: its members lie in its content, and decide its size.
class XFABoxModelExclGroupImpl final : public XFABoxModelWidgetImpl {
public:
    static constexpr xqClassId classId = 31506;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelWidgetImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelExclGroupImpl(XFALayoutEnv& env)
        : XFABoxModelWidgetImpl(env)
    {
    }

    void setContentSize(const xqMeasurement& width, const xqMeasurement& height) override;
    // How wide a caption above or below the members would get; 0 where nothing grows with it.
    xqMeasurement measureStackedCaption();

protected:
    void place() override;
    void resizeWidth(const xqMeasurement& width) override;
};
