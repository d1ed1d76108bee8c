/*
 * Turns a form's data into the bytes that a barcode carries, compressed with zlib on request and
 * with a two-byte header in front. Text is converted to UTF-8 first and then goes the same way.
 */
#include "forms/barcode/paperform/data_preparation.h"

#include "forms/host/values/text.h"

#include <zlib.h>

namespace {

// In front of what is compressed.
constexpr std::string_view flateHeader = "\x81\x01";

std::string flate(std::string_view data)
{
    // The worst case, which compress needs as room; it then writes the true length back here.
    uLongf length = compressBound(data.size());
    std::string packet{flateHeader};
    packet.resize(flateHeader.size() + length);
    const int result = compress(reinterpret_cast<Bytef*>(packet.data() + flateHeader.size()),
        &length, reinterpret_cast<const Bytef*>(data.data()), data.size());
    if (result != Z_OK)
        throw DataPrepCommon::Exception{DataPrepCommon::Exception::preparationFailed};
    // Cuts off the unused room but counts the header in.
    packet.resize(flateHeader.size() + length);
    return packet;
}

}

std::string PrepareBarcodeData(std::string_view data, bool compress, KeyMaster* certificate)
{
    // Empty data stays empty, with no header, and a certificate makes no difference then.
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
