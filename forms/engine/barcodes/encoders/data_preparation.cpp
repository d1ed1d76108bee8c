/*
 * Prepares a field's value for encoding. PrepareWidgetData reads from the widget and field
 * dictionaries whether to compress and whether there is a certificate, then passes the value as
 * UTF-8 to PrepareBarcodeData, which does the work or throws.
 */
#include "forms/engine/barcodes/encoders/data_preparation.h"

#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"

#include <zlib.h>

namespace {

// In front of what is compressed.
constexpr std::string_view flateHeader = "\x81\x01";

std::string flate(std::string_view data)
{
    // compress takes the room there is from length and leaves the used size in it, so the packet
    // is first made as large as the worst case and then cut.
    uLongf length = compressBound(data.size());
    std::string packet{flateHeader};
    packet.resize(flateHeader.size() + length);
    const int result = compress(reinterpret_cast<Bytef*>(packet.data() + flateHeader.size()),
        &length, reinterpret_cast<const Bytef*>(data.data()), data.size());
    if (result != Z_OK)
        throw DataPrepCommon::Exception{DataPrepCommon::Exception::preparationFailed};
    packet.resize(flateHeader.size() + length);
    return packet;
}

bool isCompressed(CosObj widget, CosObj field)
{
    for (const CosObj dictionary : {widget, field}) {
        const CosObj mode = Cos.getDictEntry(dictionary, "DataPrep"_atom);
        // The first integer decides, even a zero: a widget with 0 turns off compression that its
        // field asks for with 1.
        if (Cos.getObjectType(mode) == CosKind::integer)
            return Cos.getInteger(mode) != 0;
        if (!IsNull(mode))
            throw BadCosTypeException{};
    }
    return false;
}

}

std::optional<CosObj> FindBarcodeCertificate(CosObj dictionary)
{
    const auto encryption = GetDictValueOfType(dictionary, "Encrypt"_atom, CosKind::dictionary);
    return encryption ? GetDictValueOfType(*encryption, "Certificate"_atom, CosKind::stream)
                      : std::nullopt;
}

std::string CosStreamKeyMaster::load()
{
    return Cos.getObjectType(certificate_) == CosKind::stream ? ReadStreamData(certificate_) : "";
}

std::string PrepareBarcodeData(std::string_view data, bool compress, KeyMaster* certificate)
{
    // Empty data return before the certificate is looked at, so they raise no exception.
    if (data.empty())
        return {};
    std::string prepared = compress ? flate(data) : std::string{data};
    if (certificate)
        throw DataPrepCommon::Exception{DataPrepCommon::Exception::cannotEncrypt};
    return prepared;
}

std::string PrepareBarcodeText(HostText text, bool compress, KeyMaster* certificate)
{
    return PrepareBarcodeData(CAS::Text::fromTextHandle(text).utf8(), compress, certificate);
}

std::string PrepareWidgetData(CosObj widget, CosObj field, HostText value)
{
    std::optional<CosStreamKeyMaster> key;
    // The widget comes second, so its certificate replaces the field's. key is local and outlives
    // the call that gets a pointer to it.
    for (const CosObj dictionary : {field, widget})
        if (const auto certificate = FindBarcodeCertificate(dictionary))
            key.emplace(*certificate);
    return PrepareBarcodeText(value, isCompressed(widget, field), key ? &*key : nullptr);
}
