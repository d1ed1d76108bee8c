#pragma once

#include "pellumo/api/pmp_interface.h"

#include <optional>
#include <span>

enum class Symbology { PDF417, QRCode, DataMatrix };

inline constexpr std::int64_t mostDots = 64'000'000;
inline constexpr int mostCodeWords = 928; // of PDF417: its rows times its columns

// What the parameters ask for. Lengths are in dots, and none is above mostDots.
struct Request {
    // Throws pmpBadParameter.
    Request(Symbology symbology, std::span<const _t_PMPGenParamRec> parameters);

    Symbology symbology;
    std::int64_t moduleWidth;
    std::int64_t moduleHeight;
    int level = 0; // of error correction, from 0
    int columns = 0; // of PDF417; 0 is any number
    int rows = 0;
    // The width of the field; nothing where the symbol decides.
    std::optional<std::int64_t> width;
    std::optional<std::int64_t> height;
    // The bitmap has the field's size, since viewers stretch it over the field. Otherwise it is the
    // bare symbol, and the caller makes room for it.
    bool fillsField;
};
