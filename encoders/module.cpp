/*
 * Offers one barcode encoder to a host as a table of plain functions. The host asks
 * GetPellumoPMPInterface for the table and then calls through it: encode turns parameter records
 * and data into a drawn symbol, and releaseResult takes back the memory of its bits. Exceptions
 * end in encode, where they become result codes, so none of them reaches the host from there.
 * Entries that have nothing to do share one template that returns a fixed code.
 */
#include "encoders/symbol.h"

#include <cstring>
#include <initializer_list>

// Compiled once for each encoder, with SYMBOLOGY and SYMBOLOGY_NAME. An encoder keeps nothing from
// one symbol to the next, so its handles stand for nothing.

namespace {

std::uint32_t getSoftwareName(char* buffer, std::uint32_t size, std::uint32_t* needed)
{
    // Zeroed, so that the first strcat finds an empty text. The three parts together may have at
    // most 63 characters.
    char name[64] = {};
    for (const char* part : {pmpSoftwareNamePrefix, SYMBOLOGY_NAME, pmpSoftwareNameSuffix})
        std::strcat(name, part);
    CopyPMPText(name, buffer, size, needed);
    return pmpSuccess;
}

template <const char* text>
std::uint32_t getText(char* buffer, std::uint32_t size, std::uint32_t* needed)
{
    CopyPMPText(text, buffer, size, needed);
    return pmpSuccess;
}
// A named array, because a string literal can't be a template argument as getText needs it.
constexpr char name[] = SYMBOLOGY_NAME;
constexpr char description[] = "Encoder for " SYMBOLOGY_NAME " barcodes";

// The argument types are deduced from the table entry that it is assigned to, so one template fits
// entries of different signatures.
template <PMPCode code, class... Arguments> std::uint32_t answer(Arguments...)
{
    return code;
}

std::uint32_t getCapabilities(void* buffer, std::uint32_t size, std::uint32_t* value)
{
    std::memset(buffer, 0, size);
    *value = 0;
    return pmpSuccess;
}

// The host gets its own client pointer back as handle and context, so closing has nothing to free.
std::uint32_t openHandle(void* client, std::uint32_t kind, void** handle, void** context)
{
    *handle = *context = client;
    return kind == pmpEncoderKind ? pmpSuccess : pmpBadParameter;
}

std::uint32_t encode(void*, const _t_PMPGenParamRec* parameters, std::uint32_t count,
    const PMPDataRec* data, PMPResultRec* result)
{
    // The result is assigned only after DrawSymbol returns, so a failure leaves the host's record
    // as it was. A thrown PMPCode goes to the host unchanged, and anything else becomes pmpFailed.
    try {
        *result
            = DrawSymbol({Symbology::SYMBOLOGY, {parameters, count}}, {+data->bytes, +data->size});
        return pmpSuccess;
    } catch (const PMPCode code) {
        return code;
    } catch (...) {
        return pmpFailed;
    }
}

std::uint32_t releaseResult(void*, PMPResultRec* result)
{
    // The bits must come from new[]. Clearing the record afterwards makes a second release
    // harmless, since deleting null does nothing.
    delete[] result->bits;
    *result = {};
    return pmpSuccess;
}

}

extern "C" std::uint8_t GetPellumoPMPInterface(
    std::uint32_t hostVersion, std::int32_t, PMPFunctionTable* table)
{
    // Newer hosts are accepted and older ones refused. On refusal the table isn't touched.
    if (hostVersion < pmpInterfaceVersion || !table)
        return 0;
    *table = {
        .getSoftwareName = getSoftwareName,
        .getState = answer<pmpSuccess>,
        .initialize = answer<pmpSuccess>,
        .terminate = answer<pmpSuccess>,
        .getName = getText<name>,
        .getDescription = getText<description>,
        .getCapabilities = getCapabilities,
        .unused7 = answer<pmpFailed>,
        .openHandle = openHandle,
        .unused9 = answer<pmpFailed>,
        .closeHandle = answer<pmpSuccess>,
        .encode = encode,
        .releaseResult = releaseResult,
    };
    return 1;
}
