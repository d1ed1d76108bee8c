#pragma once

#include "forms/engine/barcodes/encoders/bc_pmd.h"
#include "forms/xfa/layout/box/widgets/widget_box.h"

// A two-dimensional barcode. The image service has its picture.
class XFABoxModelPMDBarcodeImpl final : public XFABoxModelWidgetImpl {
public:
    static constexpr xqClassId classId = 31511;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelWidgetImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelPMDBarcodeImpl(XFALayoutEnv& env)
        : XFABoxModelWidgetImpl(env)
    {
    }

    bool hasEncodingError() const { return status_ != xqBcPMD::generated; }

    bool hasTextContent() const override { return true; }
    void resetLayout() override;

protected:
    bool readsGrowability() const override { return false; }
    void prepare() override;
    void place() override;

private:
    xqBcPMD::Result encode(XFANodeImpl& barcode); // also gives the size of the symbol

    xqBcPMD::Result status_ = xqBcPMD::generated;
    TextSize symbol_; // 0 without a picture
};
