#pragma once

#include "forms/barcode/plugins/gen_param_set.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace PaperMetaData {

struct Exception {
    enum Code { noPMD = 7, noEncoder = 9, tooMuchData = 11 };
    Code code;
};

}

// The modules of a two-dimensional barcode, as the samples of an image.
struct EncodedSymbol {
    std::string bits;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint16_t bitsPerComponent = 1;
};

// The "Symbology" among the parameters says which encoder makes it. Raises noEncoder when there is
// none.
EncodedSymbol EncodeSymbol(const PMPGenParamSet& parameters, std::string_view data);
