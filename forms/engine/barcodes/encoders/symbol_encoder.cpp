/*
 * Holds the process's one environment and registry, and turns a parameter set and data into a
 * symbol. EncodeSymbol picks the encoder by symbology, converts the parameters to C records and
 * encodes on a handle opened for that one call. The callbacks are plain functions without a
 * context, so they reach the host through the global environment, which must exist for as long as
 * an encoder may call.
 */
#include "forms/engine/barcodes/encoders/symbol_encoder.h"

#include "forms/engine/barcodes/encoders/host_env.h"
#include "forms/engine/barcodes/encoders/plugin_registry.h"

#include <algorithm>
#include <cstring>

namespace {

std::unique_ptr<PMPHostEnv> environment;
PaperMetaPluginRegistry* registry = nullptr; // no encoder is called while the process ends

// Nothing may be thrown through an encoder.
template <auto service, class... Arguments> std::uint32_t serve(Arguments... arguments)
{
    try {
        return (*environment.*service)(arguments...);
    } catch (...) {
        // What BcPmdHostEnv throws ends here, so an encoder that asks it for a locale name just
        // gets pmpFailed.
        return pmpFailed;
    }
}

std::uint32_t getHostName(char* buffer)
{
    std::strcpy(buffer, "PeluformPMD");
    return pmpSuccess;
}

constexpr PMPHostCallbacks hostCallbacks{getHostName, serve<&PMPHostEnv::getLocaleName>,
    serve<&PMPHostEnv::convertToTextForm>, serve<&PMPHostEnv::convertFromTextForm>};

// It points into the value. A name that is too long is cut.
_t_PMPGenParamRec toRecord(const std::string& name, const PMPGenParamSet::Value& value)
{
    _t_PMPGenParamRec record{};
    // The record starts zeroed and its last name byte is not written, so a cut name still ends in
    // zero.
    name.copy(record.name, sizeof record.name - 1);
    if (const auto* number = std::get_if<std::int32_t>(&value)) {
        record.type = _t_PMPGenParamRec::int32;
        record.int32Value = *number;
    } else if (const auto* number = std::get_if<std::uint32_t>(&value)) {
        record.type = _t_PMPGenParamRec::uint32;
        record.uint32Value = *number;
    } else if (const auto* number = std::get_if<double>(&value)) {
        record.type = _t_PMPGenParamRec::real;
        record.realValue = *number;
    } else {
        const std::string& bytes = std::get<std::string>(value);
        record.type = _t_PMPGenParamRec::bytes;
        record.bytesValue = {bytes.empty() ? nullptr : bytes.data(), bytes.size()};
    }
    return record;
}

}

void StartPluginSystem(std::unique_ptr<PMPHostEnv> given)
{
    if (IsPluginSystemStarted())
        return;
    // Set first, since the registry keeps a reference to it.
    environment = std::move(given);
    registry = new PaperMetaPluginRegistry{*environment, hostCallbacks};
}

void StopPluginSystem()
{
    // Deleting the registry terminates the encoders, which may still call the host, so the
    // environment goes after it.
    delete std::exchange(registry, nullptr);
    environment.reset();
}

bool IsPluginSystemStarted()
{
    return registry;
}

EncodedSymbol EncodeSymbol(const PMPGenParamSet& parameters, std::string_view data)
{
    // Going through c_str ends the name at its first zero byte.
    const std::string symbology = parameters.requireBytes("Symbology").c_str();
    const PaperMetaPlugin* plugin = registry ? registry->findBySymbology(symbology) : nullptr;
    if (!plugin)
        throw PaperMetaData::Exception{PaperMetaData::Exception::noEncoder, symbology};
    // The encoder is given the size in 32 bits, where 4294967296 bytes would become 0.
    if (data.size() > UINT32_MAX)
        throw PaperMetaData::Exception{PaperMetaData::Exception::tooMuchData};
    plugin->checkCapabilities();

    std::vector<_t_PMPGenParamRec> records;
    for (const auto& [name, value] : parameters.parameters())
        records.push_back(toRecord(name, value));
    return PaperMetaEncoder{*plugin}.encode(records, data);
}
