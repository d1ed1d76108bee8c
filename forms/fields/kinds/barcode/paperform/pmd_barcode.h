#pragma once

#include "forms/engine/barcodes/encoders/gen_param_set.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"

#include <cstddef>
#include <vector>

class ContentWriter;

namespace CAS {
class Text;
}

// What a barcode shows and how, in points. The text services take the record as it stands.
struct XFABarcodeParams {
    OwnedText type; // the symbology, such as "pdf417"
    OwnedText data;
    const char* encodedData = nullptr; // takes the place of the data when it is there
    std::uint64_t encodedLength = 0;
    Fixed width = 0;
    Fixed height = 0;
    std::uint32_t dataLength = 0;
    std::uint16_t checksum = 0;
    Fixed moduleWidth = 0; // 0: what the width allows
    Fixed moduleHeight = 0;
    std::uint32_t dataColumnCount = 0;
    std::uint32_t dataRowCount = 0;
    std::uint16_t usesRatio = 0;
    Fixed wideNarrowRatio = fixedFromInt(3);
    std::uint8_t textLocation = 0; // 0 none, 1 belowEmbedded, 2 below, 3 aboveEmbedded, 4 above
    std::uint32_t errorCorrectionLevel = 0;
    OwnedText dataPrep;
    OwnedText caption;
    const char* certificate = nullptr;
    std::uint32_t certificateLength = 0;
};
static_assert(offsetof(XFABarcodeParams, dataLength) == 40
    && offsetof(XFABarcodeParams, moduleWidth) == 48 && offsetof(XFABarcodeParams, usesRatio) == 64
    && offsetof(XFABarcodeParams, textLocation) == 72);

// Draws two-dimensional barcodes. A gray box takes the place of a symbol that can't be made.
class PMDBarcode {
public:
    static constexpr Fixed captionBand = fixedFromInt(6);

    // It fills the writer's box. With `place` it has its own size, and stands where a text of that
    // style would.
    void drawIntoAppearance(CosDoc document, ContentWriter& writer, const XFABarcodeParams& params,
        const PMPGenParamSet* options, const TextEditAttrs* place = nullptr);
    // The value as the symbol that the widget's PMD dictionary describes. `error` says why there is
    // a gray box in its place, and is empty when there is none.
    CosObj renderWidgetAppearance(
        PDAnnot annotation, HostText value, int rotation, CAS::Text* error = nullptr);
    // The error of renderWidgetAppearance alone; nothing is added to the document.
    static CAS::Text getEncodingError(PDAnnot annotation, HostText value, int rotation);

    // What the widget's PMD dictionary says, for the encoder. Raises noPMD when there is none.
    static PMPGenParamSet readDictParameters(CosObj annotation);
    static void addDescriptionParameters(
        const XFABarcodeParams& params, PMPGenParamSet& parameters);
    static CAS::Text getCaption(const PMPGenParamSet& parameters); // empty when there is none
};

// At so many dots an inch; at 300 where a widget has no such number.
Fixed BarcodeDotsToPoints(std::uint32_t dots, double resolution);

// Whether an encoder makes the symbol. The names of linear barcodes answer false.
bool IsEncoderSymbology(HostText type);
