/*
 * Wraps an encoder's C function table in two owners: one initializes and terminates the encoder,
 * the other opens and closes a handle to encode with. A handle borrows the plugin's table, so the
 * plugin must outlive it.
 */
#include "forms/engine/barcodes/encoders/plugin.h"

#include "forms/engine/base/at_end.h"

namespace {

void check(std::uint32_t code)
{
    if (code != pmpSuccess)
        throw PaperMetaPluginException{code};
}

}

PaperMetaPlugin::PaperMetaPlugin(const PMPFunctionTable& table, const PMPHostCallbacks& callbacks)
    : table_(table)
{
    check(table_.initialize(&callbacks));
    name_ = readText(table_.getName);
    description_ = readText(table_.getDescription);
}

// Asks twice: a call without a buffer tells the length, then a second fills a buffer with two
// spare bytes, 12 for a length of 10. Returning through c_str cuts the text at its first zero
// byte.
std::string PaperMetaPlugin::readText(PMPTextProc entry)
{
    std::uint32_t needed = 0;
    check(entry(nullptr, 0, &needed));
    std::string buffer(std::size_t{needed} + 2, '\0');
    check(entry(buffer.data(), needed + 2, &needed));
    return buffer.c_str();
}

void PaperMetaPlugin::checkCapabilities() const
{
    std::uint32_t buffer[5] = {}, value = 0;
    check(table_.getCapabilities(buffer, sizeof buffer, &value));
}

PaperMetaEncoder::PaperMetaEncoder(const PaperMetaPlugin& plugin)
    : table_(plugin.table_)
{
    check(table_.openHandle(this, pmpEncoderKind, &handle_, &context_));
}

EncodedSymbol PaperMetaEncoder::encode(
    std::span<const _t_PMPGenParamRec> parameters, std::string_view data)
{
    const PMPDataRec bytes{
        data.empty() ? nullptr : data.data(), static_cast<std::uint32_t>(data.size())};
    PMPResultRec result{};
    check(table_.encode(handle_, parameters.data(), static_cast<std::uint32_t>(parameters.size()),
        &bytes, &result));
    if (!result.bits)
        return {};
    // Runs on the throw below too, and on return only after the bits have been copied.
    const AtEnd release([&] { table_.releaseResult(handle_, &result); });
    // Rows are padded to whole bytes: 10 dots by 4 rows need 2 * 4 = 8. The 64-bit product can't
    // wrap.
    if (result.size < (std::uint64_t{result.width} + 7) / 8 * result.height)
        throw PaperMetaPluginException{pmpFailed};
    return {std::string(reinterpret_cast<const char*>(result.bits), result.size), result.width,
        result.height, result.bitsPerComponent};
}
