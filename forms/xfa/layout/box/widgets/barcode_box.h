#pragma once

#include "forms/xfa/layout/box/captioned_box.h"

// A linear barcode, which the text engine draws. Only postal ones make their box grow.
class XFABoxModelBarcodeImpl final : public XFABoxModelCaptionableImpl {
public:
    static constexpr xqClassId classId = 31500;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelCaptionableImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelBarcodeImpl(XFALayoutEnv& env)
        : XFABoxModelCaptionableImpl(env)
    {
    }

    bool hasTextContent() const override { return true; }
    xqString getContentText(const char* format) const override; // what stands beside the bars
    bool drawContent(const XFATextDrawing& drawing) override;
    void resetLayout() override;

protected:
    bool readsGrowability() const override { return false; }
    void prepare() override;
    void place() override; // makes the symbol anew
    void resize(const xqMeasurement& width, const xqMeasurement& height) override;

private:
    std::unique_ptr<xqTextSparseStream> symbol_; // null when there is none
};
