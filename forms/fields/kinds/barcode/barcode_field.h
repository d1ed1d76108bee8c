#pragma once

#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/kinds/text/text_widget.h"

#include <optional>
#include <string>
#include <string_view>

// A text field whose widget shows the value as a two-dimensional barcode, so that the data of a
// filled form travels with the printed page.
class CBarcodeField : public CTextField {
public:
    using CTextField::CTextField;

    void getProperties(CAgg& properties) override;
    CPDField* setProperties(const CAgg& properties, PDAnnot widget) override;
    Atom getType() const override;
    bool supportsRequired() const override { return false; }
    void copyKeysTo(CosObj destination, bool move, bool withName) override;
    void removeKeys(bool withName) override;
    void createWidget(PDAnnot annotation, std::uint32_t index) override;

    static constexpr std::int32_t noDataPrep = -1;
    static constexpr std::int32_t compressData = 1;
    std::int32_t getDataPrep();
    void setDataPrep(std::int32_t mode);

    // For whom the data is encrypted; empty when it isn't.
    std::string getCertificate();
    void setCertificate(std::string_view certificate);
    void removeCertificate();

    // The value as it goes into the symbol: compressed and encrypted as the field, or the
    // dictionary of that widget, asks for.
    std::string prepareData(CosObj widget = nullptr);
};

// The widget keeps what its symbol looks like in the annotation's PMD dictionary.
class CBarcodeWidget : public CTextWidget {
public:
    using CTextWidget::CTextWidget;

    void getProperties(CAgg& properties, std::uint64_t forSubclasses = 0) override;
    void setProperties(const CAgg& properties) override;
    void setRect(const FixedRect& rect) override;
    bool getPreferredSize(Fixed& width, Fixed& height) override;
    void onRectChanged() override;
    void buildAppearance(const FormString& value, bool keepExisting) override;
    CosObj getStateAppearance(std::uint16_t mode) override;

    Atom getSymbology(); // Atom::none when there is none
    void setSymbology(Atom symbology);
    // What the symbology has of its own, by name. Raises errBadParameter for a value that a cabinet
    // or a PDF object can't hold.
    CAS::Cab getParameters();
    void setParameters(const CAS::Cab& parameters);

    // Why the value can't be made a symbol; empty when it can.
    CAS::Text getEncodingError(const FormString& value);
};

// Whether it is one of the keys that PMD has for every symbology.
bool IsReservedBarcodeKey(Atom key);
// Gives a new widget the entries that say how its symbol looks.
void InitBarcodeWidgetPMD(CosObj annotation);
// The symbol is as large as the widget.
void SetBarcodeSizeFromRect(CosObj annotation);
