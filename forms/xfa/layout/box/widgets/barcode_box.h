#pragma once

#include "forms/xfa/layout/box/widgets/symbol_box.h"

class xqBcEmbed;

// A linear barcode, which the text engine draws. Only postal ones make their box grow.
class XFABoxModelBarcodeImpl final : public XFABoxModelSymbolImpl {
public:
    static constexpr xqClassId classId = 31500;
    bool isKindOf(xqClassId id) const override
    {
        return id == classId || XFABoxModelSymbolImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId; }

    explicit XFABoxModelBarcodeImpl(XFALayoutEnv& env)
        : XFABoxModelSymbolImpl(env)
    {
    }

    // The value is none for this type. There is no symbol then.
    bool hasEncodingError() const { return hasEncodingError_; }

    xqString getContentText(const char* format) const override; // what stands beside the bars
    bool drawContent(const XFATextDrawing& drawing) override;
    void resetLayout() override;

protected:
    void place() override; // makes the symbol anew

private:
    void makeSymbol();

    xqRef<XFAOMRADisplayImpl> symbol_; // null when there is none
    xqBcEmbed* embed_ = nullptr; // in it
    bool hasEncodingError_ = false;
};
