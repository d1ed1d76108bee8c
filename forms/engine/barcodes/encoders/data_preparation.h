#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <string>
#include <string_view>

// What a field's data go through before a symbol is made of them.

namespace DataPrepCommon {

struct Exception {
    enum Code { preparationFailed = 2, cannotEncrypt = 3 };
    Code code;
};

}

// Where the certificate comes from that data are encrypted for. It is read once, when it is needed.
class KeyMaster {
public:
    virtual ~KeyMaster() = default;
    const std::string& getKey()
    {
        if (!loaded_)
            key_ = load();
        loaded_ = true;
        return key_;
    }

private:
    virtual std::string load() = 0;

    std::string key_;
    bool loaded_ = false;
};

class RawMemKeyMaster : public KeyMaster {
public:
    explicit RawMemKeyMaster(std::string_view certificate) // must outlive the object
        : certificate_(certificate)
    {
    }

private:
    std::string load() override { return std::string{certificate_}; }

    std::string_view certificate_;
};

class CosStreamKeyMaster : public KeyMaster {
public:
    explicit CosStreamKeyMaster(CosObj certificate) // the key is empty unless it is a stream
        : certificate_(certificate)
    {
    }

private:
    std::string load() override;

    CosObj certificate_;
};

// Data for whom there is a certificate can't be encrypted here: that raises cannotEncrypt.
std::string PrepareBarcodeData(std::string_view data, bool compress, KeyMaster* certificate);
std::string PrepareBarcodeText(HostText text, bool compress, KeyMaster* certificate);

// The stream in the "Encrypt" entry of a field or widget.
std::optional<CosObj> FindBarcodeCertificate(CosObj dictionary);

struct BadCosTypeException { };

// The value as the dictionaries of a widget and its field ask for it. The widget's "DataPrep" goes
// before the field's, and throws a BadCosTypeException when it is no integer. A certificate counts
// in either.
std::string PrepareWidgetData(CosObj widget, CosObj field, HostText value);
