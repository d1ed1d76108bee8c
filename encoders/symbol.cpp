#include "encoders/symbol.h"

#include <zint.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

namespace {

using Symbol = std::unique_ptr<zint_symbol, void (*)(zint_symbol*)>;

// A row of PDF417 has 17 modules for each column, beside those of its start, stop and indicators.
constexpr int columnModules = 17, frameModules = 69;

struct Size {
    std::int64_t width;
    std::int64_t height;
};

class Layout {
public:
    explicit Layout(const Request& request)
        : request_(request)
    {
    }

    std::int64_t quietZone() const
    {
        constexpr int modules[] = {2, 4, 1}; // by symbology
        return modules[static_cast<int>(request_.symbology)] * request_.moduleWidth;
    }
    Size dotsOf(Size modules) const
    {
        return {modules.width * request_.moduleWidth + 2 * quietZone(),
            modules.height * request_.moduleHeight + 2 * quietZone()};
    }
    bool fits(Size modules) const
    {
        const Size dots = dotsOf(modules);
        return !request_.fillsField
            || (dots.width <= request_.width.value_or(dots.width)
                && dots.height <= request_.height.value_or(dots.height));
    }
    Size smallestSymbol() const
    {
        if (request_.symbology == Symbology::PDF417)
            return {frameModules + columnModules * std::max(request_.columns, 1),
                std::max(request_.rows, 3)};
        return request_.symbology == Symbology::QRCode ? Size{21, 21} : Size{10, 10};
    }
    int mostColumns() const
    {
        const int most = std::min(30, mostCodeWords / std::max(request_.rows, 1));
        if (!request_.width)
            return most;
        const std::int64_t modules = (*request_.width - 2 * quietZone()) / request_.moduleWidth;
        return std::clamp<std::int64_t>((modules - frameModules) / columnModules, 1, most);
    }

private:
    const Request& request_;
};

Size modulesOf(const Symbol& symbol)
{
    return {symbol->width, symbol->rows};
}

// Null when the data are too many.
Symbol encode(const Request& request, std::string_view data, int columns)
{
    Symbol symbol{ZBarcode_Create(), ZBarcode_Delete};
    if (!symbol)
        throw std::bad_alloc{};
    symbol->input_mode = DATA_MODE;
    switch (request.symbology) {
    case Symbology::PDF417:
        symbol->symbology = BARCODE_PDF417;
        symbol->option_1 = request.level;
        symbol->option_2 = columns;
        symbol->option_3 = request.rows;
        break;
    case Symbology::QRCode:
        symbol->symbology = BARCODE_QRCODE;
        symbol->option_1 = request.level + 1;
        break;
    case Symbology::DataMatrix:
        symbol->symbology = BARCODE_DATAMATRIX;
        symbol->option_3 = DM_SQUARE;
        break;
    }
    const int result = ZBarcode_Encode(symbol.get(),
        reinterpret_cast<const unsigned char*>(data.data()), static_cast<int>(data.size()));
    if (result >= ZINT_ERROR && result != ZINT_ERROR_TOO_LONG)
        throw pmpFailed;
    // The library adds columns and rows with a mere warning.
    if (result == ZINT_ERROR_TOO_LONG
        || (request.columns && symbol->width != frameModules + columnModules * request.columns)
        || (request.rows && symbol->rows != request.rows))
        symbol.reset();
    return symbol;
}

Symbol encodeToFit(const Request& request, std::string_view data)
{
    const Layout layout{request};
    if (!layout.fits(layout.smallestSymbol()))
        throw pmpImageTooSmall;
    if (data.size() > ZINT_MAX_DATA_LEN)
        throw pmpTooMuchData;

    int columns = request.columns, last = columns; // to try, one after the other
    if (request.symbology == Symbology::PDF417 && !columns) {
        if (request.width) // fewer help where the padding passes the most code words there can be
            columns = layout.mostColumns(), last = 1;
        else if (request.height && request.fillsField)
            columns = 1, last = layout.mostColumns();
    }
    for (;; columns += columns < last ? 1 : -1) {
        if (Symbol symbol = encode(request, data, columns);
            symbol && layout.fits(modulesOf(symbol)))
            return symbol;
        if (columns == last)
            throw pmpTooMuchData;
    }
}

void darken(std::uint8_t* line, std::int64_t from, std::int64_t count)
{
    for (std::int64_t dot = from; dot < from + count; ++dot)
        line[dot >> 3] &= ~(0x80 >> (dot & 7));
}

}

PMPResultRec DrawSymbol(const Request& request, std::string_view data)
{
    if (data.empty())
        throw pmpBadParameter;
    const Symbol symbol = encodeToFit(request, data);
    Size size = Layout{request}.dotsOf(modulesOf(symbol));
    if (request.fillsField)
        size = {request.width.value_or(size.width), request.height.value_or(size.height)};
    if (size.width > mostDots / size.height)
        throw pmpBadParameter;

    const std::int64_t lineBytes = (size.width + 7) / 8;
    const auto bytes = static_cast<std::uint32_t>(lineBytes * size.height);
    auto* bits = new std::uint8_t[bytes];
    std::memset(bits, 0xFF, bytes);

    const std::int64_t left = (size.width - symbol->width * request.moduleWidth) / 2;
    const std::int64_t top = (size.height - symbol->rows * request.moduleHeight) / 2;
    for (int row = 0; row < symbol->rows; ++row) {
        std::uint8_t* line = bits + (top + row * request.moduleHeight) * lineBytes;
        for (int column = 0; column < symbol->width; ++column)
            if (symbol->encoded_data[row][column >> 3] >> (column & 7) & 1)
                darken(line, left + column * request.moduleWidth, request.moduleWidth);
        for (std::int64_t copy = 1; copy < request.moduleHeight; ++copy)
            std::memcpy(line + copy * lineBytes, line, lineBytes);
    }
    return {bits, bytes, static_cast<std::uint32_t>(size.width),
        static_cast<std::uint32_t>(size.height), 1};
}
