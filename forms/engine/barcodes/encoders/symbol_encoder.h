#pragma once

#include "forms/engine/barcodes/encoders/gen_param_set.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class PMPHostEnv;

namespace PaperMetaData {

struct Exception {
    enum Code { emptySymbol = 0, noPMD = 7, noEncoder = 9, tooMuchData = 11 };
    Code code;
    std::string symbology; // that has no encoder
};

}

// What an encoder has answered: a PMPCode, or one of its own.
struct PaperMetaPluginException {
    std::uint32_t code;
};

// A two-dimensional barcode as the samples of a gray image: dots at the "Resolution".
struct EncodedSymbol {
    std::string bits;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint16_t bitsPerComponent = 1;
};

// Encoders are loaded when the first symbol is asked for, and unloaded when the system stops.
// Starting it again changes nothing.
void StartPluginSystem(std::unique_ptr<PMPHostEnv> environment);
void StopPluginSystem();
bool IsPluginSystemStarted();

// The "Symbology" among the parameters says which encoder makes it. Throws noEncoder when there is
// none, a PMPGenParamException without that parameter, and what the encoder answers.
EncodedSymbol EncodeSymbol(const PMPGenParamSet& parameters, std::string_view data);
