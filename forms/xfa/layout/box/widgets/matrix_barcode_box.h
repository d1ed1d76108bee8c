#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

// A two-dimensional barcode. The image service has its picture.
class XFABoxModelPMDBarcodeImpl final : public XFABoxModelCaptionableImpl {
public:
    static constexpr xqClassId classId = 31511;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelCaptionableImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelPMDBarcodeImpl(XFALayoutEnv& env)
        : XFABoxModelCaptionableImpl(env)
    {
    }

    bool hasEncodingError() const;

    bool hasTextContent() const override { return true; }
    void resetLayout() override;

protected:
    bool readsGrowability() const override { return false; }
    void prepare() override;
    void place() override;
    void resize(const xqMeasurement& width, const xqMeasurement& height) override;

private:
    std::uint32_t status_ = 18443; // an engine message; this one is success
    xqMeasurement symbolWidth_, symbolHeight_; // 0 without a picture
};
