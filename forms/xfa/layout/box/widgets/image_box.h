/*
 * Declares the box of a picture field, which takes its measurements from the image service and its
 * caption handling from the widget box.
 */
#pragma once

#include "forms/xfa/layout/box/widgets/widget_box.h"

// A picture. Where its size isn't fixed it is the picture's own.
class XFABoxModelImageImpl final : public XFABoxModelWidgetImpl {
public:
    static constexpr xqClassId classId = 31502;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelWidgetImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelImageImpl(XFALayoutEnv& env)
        : XFABoxModelWidgetImpl(env)
    {
    }

    // This size is without the box's margins, which are added before it reaches resize(), whose
    // size includes them.
    void setContentSize(const xqMeasurement& width, const xqMeasurement& height) override;
    void relayoutGrowable(bool full) override;

protected:
    void prepare() override;
    void place() override;
    void resize(const xqMeasurement& width, const xqMeasurement& height) override;
};
