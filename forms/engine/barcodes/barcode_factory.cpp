/*
 * Makes a barcode from a request. The type's name finds a row of a table, whose function
 * constructs the class with the arguments that it takes. The result passes through one of two
 * dimensioned() overloads, chosen by the barcode's base class, which settles the sizes. The text
 * flags come last, for all types alike.
 */
#include "forms/engine/barcodes/barcode_factory.h"

#include "forms/engine/barcodes/codabar.h"
#include "forms/engine/barcodes/code_128.h"
#include "forms/engine/barcodes/code_39.h"
#include "forms/engine/barcodes/ean_upc.h"
#include "forms/engine/barcodes/postal.h"
#include "forms/engine/barcodes/two_of_five.h"

#include <algorithm>

namespace {

using Made = std::unique_ptr<xqBarcode>;
using Request = xqBarcodeRequest;

Made dimensioned(std::unique_ptr<xqBcVarWidth> barcode, const Request& request)
{
    barcode->setBarHeight(request.barHeight);
    barcode->setCheckMode(request.hasCheck);
    // A given module width wins over the available width. Otherwise ten characters of Code 128 in
    // set B take 11 * 10 + 35 = 145 modules, and the module is a 145th of the width. The fallback
    // ratio of 2 agrees with class 1 below, which is then two modules wide.
    const xqMeasurement module = request.moduleWidth.getValue() != 0
        ? request.moduleWidth
        : barcode->moduleForWidth(
            request.availableWidth, request.dataLength, request.wideNarrowRatio.value_or(2));
    if (request.wideNarrowRatio)
        barcode->setWidths({module, ScaleMeasurement(module, *request.wideNarrowRatio)});
    else
        barcode->setWidths({module, module * 2, module * 3, module * 4, module * 5});
    return barcode;
}

Made dimensioned(std::unique_ptr<xqBcVarHeight> barcode, const Request&)
{
    // The constructor has run by now, and fourState() has given it the module width.
    if (barcode->getBarWidth().getValue() == 0)
        barcode->resetDimensions();
    return barcode;
}

template <class Code> Made fromData(const Request& request)
{
    return dimensioned(std::make_unique<Code>(request.data), request);
}

// The check is part of the class here, so the choice must fall before construction.
template <class WithCheck, class Without> Made byCheck(const Request& request)
{
    return request.hasCheck ? fromData<WithCheck>(request) : fromData<Without>(request);
}

// The member pointer picks the third argument: the bar height for "code3Of9", the module width for
// "postUSImb".
template <class Code, xqMeasurement Request::*length> Made withLength(const Request& request)
{
    return dimensioned(
        std::make_unique<Code>(request.hasCheck, request.data, request.*length), request);
}

// `more` follows the two widths: a format and a customer table for the Australian types, nothing
// for the others.
template <class Code, auto... more> Made fourState(const Request& request)
{
    return dimensioned(std::make_unique<Code>(request.hasCheck, request.data, request.moduleWidth,
                           request.moduleWidth, more...),
        request);
}

template <xqBcAusPost::Format format>
constexpr auto australian = fourState<xqBcAusPost, format, xqBcAusPost::CustomerTable::character>;

struct Type {
    std::string_view name;
    Made (*make)(const Request&);
};
constexpr Type types[] = {
    {"codabar", fromData<xqBcCodabr>},
    {"code128", fromData<xqBc128B>},
    {"code128A", fromData<xqBc128A>},
    {"code128B", fromData<xqBc128B>},
    {"code128C", fromData<xqBc128C>},
    {"code128SSCC", fromData<xqBcUc128C>},
    {"code2Of5Industrial", byCheck<xqBc25IndCheck, xqBc25IndNoCheck>},
    {"code2Of5Interleaved", byCheck<xqBc25IntCheck, xqBc25IntNoCheck>},
    {"code2Of5Matrix", byCheck<xqBc25MtxCheck, xqBc25MtxNoCheck>},
    {"code3Of9", withLength<xqBc39, &Request::barHeight>},
    {"ean13", fromData<xqBcEan13Check>},
    {"ean8", fromData<xqBcEan8Check>},
    {"postAUSCust2", australian<xqBcAusPost::Format::customer2>},
    {"postAUSCust3", australian<xqBcAusPost::Format::customer3>},
    {"postAUSReplyPaid", australian<xqBcAusPost::Format::replyPaid>},
    {"postAUSStandard", australian<xqBcAusPost::Format::standard>},
    {"postJapan", fourState<xqBcJapanPost>},
    {"postUKRM4SCC", fourState<xqBcRM4scc>},
    {"postUS5Zip", fromData<xqBcZip>},
    {"postUSDPBC", fromData<xqBcZipDpbc>},
    {"postUSImb", withLength<xqBcUSPostImb, &Request::moduleWidth>},
    {"postUSStandard", fromData<xqBcZip4>},
    {"upcA", fromData<xqBcUpcCheck>},
};

// The result points into the table, whose order doesn't matter.
const Type* findType(std::string_view name)
{
    const Type* type = std::ranges::find(types, name, &Type::name);
    return type == std::end(types) ? nullptr : type;
}

}

std::unique_ptr<xqBarcode> CreateBarcode(const xqBarcodeRequest& request)
{
    const Type* type = findType(request.type);
    if (!type)
        return nullptr;
    Made barcode = type->make(request);
    // Replaces what the constructor chose, even with none, as for Codabar's belowEmbedded.
    barcode->setTextFlags(request.textFlags);
    return barcode;
}

bool IsEngineBarcodeType(std::string_view type)
{
    return findType(type);
}
