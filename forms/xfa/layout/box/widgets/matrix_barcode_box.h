#pragma once

#include "forms/engine/barcodes/encoders/bc_pmd.h"
#include "forms/xfa/layout/box/widgets/symbol_box.h"

// A two-dimensional barcode. The image service has its picture.
class XFABoxModelPMDBarcodeImpl final : public XFABoxModelSymbolImpl {
public:
    static constexpr xqClassId classId = 31511;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelSymbolImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelPMDBarcodeImpl(XFALayoutEnv& env)
        : XFABoxModelSymbolImpl(env)
    {
    }

    bool hasEncodingError() const { return status_ != xqBcPMD::generated; }

    void resetLayout() override;

protected:
    void prepare() override;
    void place() override;

private:
    xqBcPMD::Result encode(XFANodeImpl& barcode); // also gives the size of the symbol

    xqBcPMD::Result status_ = xqBcPMD::generated;
    TextSize symbol_; // 0 without a picture
};
