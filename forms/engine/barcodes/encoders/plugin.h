#pragma once

#include "forms/engine/barcodes/encoders/symbol_encoder.h"
#include "pellumo/api/pmp_interface.h"

#include <span>

// An encoder that is ready for use, for as long as this lives. Whatever it answers but success is
// thrown as a PaperMetaPluginException.
class PaperMetaPlugin {
public:
    // The callbacks must outlive it.
    PaperMetaPlugin(const PMPFunctionTable& table, const PMPHostCallbacks& callbacks);
    ~PaperMetaPlugin() { table_.terminate(); }
    PaperMetaPlugin(const PaperMetaPlugin&) = delete;
    PaperMetaPlugin& operator=(const PaperMetaPlugin&) = delete;

    static std::string readText(PMPTextProc entry);

    const std::string& getName() const { return name_; }
    const std::string& getDescription() const { return description_; }
    void checkCapabilities() const;

private:
    friend class PaperMetaEncoder;

    PMPFunctionTable table_;
    std::string name_;
    std::string description_;
};

// An open handle of an encoder.
class PaperMetaEncoder {
public:
    explicit PaperMetaEncoder(const PaperMetaPlugin& plugin);
    ~PaperMetaEncoder() { table_.closeHandle(handle_, context_); }
    PaperMetaEncoder(const PaperMetaEncoder&) = delete;
    PaperMetaEncoder& operator=(const PaperMetaEncoder&) = delete;

    // Unless the bits are empty, they are enough for the symbol's size.
    EncodedSymbol encode(std::span<const _t_PMPGenParamRec> parameters, std::string_view data);

private:
    const PMPFunctionTable& table_;
    void* handle_ = nullptr;
    void* context_ = nullptr;
};
