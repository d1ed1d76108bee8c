#pragma once

#include "forms/engine/barcodes/barcode.h"
#include "forms/engine/text/styles/embed.h"
#include "forms/engine/text/styles/text_field.h"

// A barcode that stands in a text. It holds a clone of the one that it was made from.
class xqBcEmbed final : public xqTextEmbed {
public:
    static constexpr xqClassId classId = 19234;

    explicit xqBcEmbed(const xqBarcode& barcode);
    xqClassId getClassId() const override { return classId; }
    xqRef<xqTextEmbed> clone() const override { return new xqBcEmbed(*barcode_); }
    bool equals(const xqTextEmbed&) const override { return false; }

    xqBarcode& getBarcode() const { return *barcode_; }

    xqMeasurement getWidth() const override { return barcode_->getWidth(); }
    xqMeasurement getHeight() const override { return barcode_->getHeight(); }
    void draw(xqGfxEnv& env) override { barcode_->draw(env); }
    void drawWithArgument(xqGfxEnv& env, std::uint32_t flags) override
    {
        barcode_->draw(env, flags);
    }
    void setContext(const xqTextServicePair& services) override { barcode_->setServices(services); }
    void setLegacy(const xqTextLegacy& legacy) override { barcode_->setLegacyFlags(legacy); }

private:
    std::unique_ptr<xqBarcode> barcode_;
};

// The data of a barcode, which hears when they change. A copy belongs to no barcode.
class xqBcField final : public xqTextField {
public:
    static constexpr xqClassId classId = 19233;

    xqBcField() = default;
    xqBcField(const xqBcField& other)
        : xqTextField(other)
    {
    }
    xqClassId getClassId() const override { return classId; }
    xqRef<xqTextField> clone() const override { return new xqBcField(*this); }

private:
    friend xqBarcode;

    void endEdit() override { onContentChanged(); }
    void onContentChanged();

    xqBarcode* barcode_ = nullptr;
};
