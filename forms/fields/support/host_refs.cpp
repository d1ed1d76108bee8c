#include "forms/fields/support/host_refs.h"

#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

void CosObjectRef::newDictionary(CosDoc document, std::int32_t capacity, bool indirect)
{
    object_ = Cos.getNullObject();
    object_ = Cos.newDictionary(document, indirect, capacity);
}

void CosObjectRef::newName(CosDoc document, Atom name, bool indirect)
{
    object_ = Cos.getNullObject();
    object_ = Cos.newName(document, indirect, name);
}

void CosObjectRef::newInteger64(CosDoc document, std::int64_t value, bool indirect)
{
    object_ = Cos.getNullObject();
    object_ = Cos.newInteger64(document, indirect, value);
}

void CosObjectRef::newFixed(CosDoc document, Fixed value, bool indirect)
{
    object_ = Cos.getNullObject();
    object_ = Cos.newFixed(document, indirect, value);
}

void CosObjectRef::newString(CosDoc document, HostText text, bool indirect, bool hex)
{
    object_ = Cos.getNullObject();
    const std::string bytes = CAS::Text::fromTextHandle(text).getBytesCopy(CAS::TextFormat::pdf);
    object_
        = Cos.newString(document, indirect, bytes.data(), static_cast<std::int32_t>(bytes.size()));
    if (hex)
        Cos.setStringHex(object_, true);
}

std::string_view CosObjectRef::getStringBytes() const
{
    if (getType() != CosKind::string)
        return {};
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(object_, &length);
    return {bytes, static_cast<std::size_t>(length)};
}

CAS::Text CosObjectRef::copyToText() const
{
    CAS::Text text = CAS::Text::fromTextHandle(nullptr);
    if (const std::string_view bytes = getStringBytes(); !bytes.empty())
        tryHost([&] { text.setFromBytesEx(bytes, CAS::TextFormat::pdf); });
    return text;
}

PDDoc CosDocRef::getPDDoc() const
{
    PDDoc document = nullptr;
    tryHost([&] { document = PDModel.docFromCosDoc(document_); });
    return document;
}

void ByteStreamRef::openMemory(std::string_view bytes)
{
    stream_
        = PeluSupport.openMemoryReadStream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

std::size_t ByteStreamRef::read(void* buffer, std::size_t size, std::size_t count)
{
    return stream_ ? PeluSupport.readStream(
               buffer, static_cast<std::uint32_t>(size), static_cast<std::uint32_t>(count), stream_)
                   : 0;
}

void ByteStreamRef::close()
{
    if (stream_)
        PeluSupport.closeStream(std::exchange(stream_, nullptr));
}
