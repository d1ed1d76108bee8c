#include "forms/host/values/cab.h"

#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_memory.h"
#include "forms/util/strings/marked_string.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"

#include <cstring>
#include <utility>

namespace CAS {

CabKey::CabKey(std::int32_t key)
    : digits_(std::to_string(key))
{
}

Cab::Cab(const Cab& other)
    : cabinet_(other.cabinet_ ? ASExtra.duplicateCab(other.cabinet_) : nullptr)
{
}

Cab::Cab(Cab&& other) noexcept
    : cabinet_(std::exchange(other.cabinet_, nullptr))
    , owned_(std::exchange(other.owned_, true))
{
}

Cab::~Cab()
{
    if (cabinet_ && owned_)
        ASExtra.destroyCab(cabinet_);
}

Cab& Cab::operator=(Cab other) noexcept
{
    std::swap(cabinet_, other.cabinet_);
    std::swap(owned_, other.owned_);
    return *this;
}

Cab Cab::create()
{
    return own(ASExtra.newCab());
}

Cab Cab::copyFrom(HostCab cabinet)
{
    return own(cabinet ? ASExtra.duplicateCab(cabinet) : nullptr);
}

Cab Cab::own(HostCab cabinet)
{
    return Cab{cabinet, true};
}

Cab Cab::borrow(HostCab cabinet)
{
    return Cab{cabinet, false};
}

HostCab Cab::release()
{
    if (!owned_)
        *this = copyFrom(cabinet_);
    return std::exchange(cabinet_, nullptr);
}

void Cab::ensure()
{
    if (!cabinet_)
        *this = create();
}

void Cab::clear(bool create)
{
    if (cabinet_)
        ASExtra.clearCab(cabinet_);
    else if (create)
        ensure();
}

bool Cab::hasKey(const CabKey& key) const
{
    return cabinet_ && key && ASExtra.cabHasKey(cabinet_, key.text());
}

CabType Cab::valueType(const CabKey& key) const
{
    return cabinet_ && key ? ASExtra.getCabValueType(cabinet_, key.text()) : CabType::none;
}

std::int32_t Cab::numKeys() const
{
    return cabinet_ ? ASExtra.getCabKeyCount(cabinet_) : 0;
}

void Cab::removeKey(const CabKey& key)
{
    if (cabinet_ && key)
        ASExtra.removeCabKey(cabinet_, key.text());
}

bool Cab::equals(HostCab other) const
{
    return cabinet_ && other ? ASExtra.cabsEqual(cabinet_, other) : cabinet_ == other;
}

bool Cab::getBool(const CabKey& key, bool defaultValue) const
{
    return cabinet_ && key ? ASExtra.getCabBool(cabinet_, key.text(), defaultValue) : defaultValue;
}

std::int32_t Cab::getInt(const CabKey& key, std::int32_t defaultValue) const
{
    return cabinet_ && key ? ASExtra.getCabInt(cabinet_, key.text(), defaultValue) : defaultValue;
}

Atom Cab::getAtom(const CabKey& key, Atom defaultValue) const
{
    return cabinet_ && key ? ASExtra.getCabAtom(cabinet_, key.text(), defaultValue) : defaultValue;
}

const char* Cab::getString(const CabKey& key) const
{
    return cabinet_ && key ? ASExtra.getCabString(cabinet_, key.text()) : nullptr;
}

bool Cab::prepareToPut(const CabKey& key)
{
    if (!key)
        return false;
    ensure();
    return true;
}

void Cab::putBool(const CabKey& key, bool value)
{
    if (prepareToPut(key))
        ASExtra.putCabBool(cabinet_, key.text(), value);
}

void Cab::putInt(const CabKey& key, std::int32_t value)
{
    if (prepareToPut(key))
        ASExtra.putCabInt(cabinet_, key.text(), value);
}

void Cab::putUnsigned(const CabKey& key, std::uint32_t value)
{
    if (prepareToPut(key))
        ASExtra.putCabUnsigned(cabinet_, key.text(), value);
}

void Cab::putDouble(const CabKey& key, double value)
{
    if (prepareToPut(key))
        ASExtra.putCabDouble(cabinet_, key.text(), value);
}

void Cab::putString(const CabKey& key, const char* value)
{
    if (prepareToPut(key))
        ASExtra.putCabString(cabinet_, key.text(), DupString(value));
}

Cab Cab::getCab(const CabKey& key) const
{
    return borrow(cabinet_ && key ? ASExtra.getCabCab(cabinet_, key.text()) : nullptr);
}

void Cab::putCab(const CabKey& key, Cab sub)
{
    if (!prepareToPut(key))
        return;
    if (HostCab value = sub.release())
        ASExtra.putCabCab(cabinet_, key.text(), value);
    else
        removeKey(key);
}

HostText Cab::getTextHandle(const CabKey& key) const
{
    return cabinet_ && key ? ASExtra.getCabText(cabinet_, key.text()) : nullptr;
}

Text Cab::getText(const CabKey& key) const
{
    return Text::fromTextHandle(getTextHandle(key));
}

void Cab::putText(const CabKey& key, HostText text)
{
    putTextAdopt(key, Text::fromTextHandle(text));
}

void Cab::putTextAdopt(const CabKey& key, Text text)
{
    if (!prepareToPut(key))
        return;
    if (text.isEmpty())
        removeKey(key);
    else
        ASExtra.putCabText(cabinet_, key.text(), text.release());
}

ASUtil::CMemBlob Cab::getBinary(const CabKey& key) const
{
    if (!cabinet_ || !key)
        return {};
    std::int32_t length = 0;
    const void* bytes = ASExtra.getCabBinary(cabinet_, key.text(), &length);
    return {bytes, static_cast<std::uint32_t>(length)};
}

void Cab::putBinary(const CabKey& key, const void* bytes, std::int32_t length)
{
    if (length < 0)
        raiseHostError(errBadParameter);
    if (!prepareToPut(key))
        return;
    void* copy = length > 0 ? AllocOrRaise(static_cast<std::size_t>(length)) : nullptr;
    if (copy)
        std::memcpy(copy, bytes, static_cast<std::size_t>(length));
    ASExtra.putCabBinary(cabinet_, key.text(), copy, length);
}

void Cab::getPath(const CabKey& key, Path& out, bool create) const
{
    out.reset();
    switch (valueType(key)) {
    case CabType::string:
        out.fromString(getString(key), PathSyntax::deviceIndependent);
        break;
    case CabType::text:
        out.fromText(getTextHandle(key), PathSyntax::deviceIndependent);
        break;
    case CabType::cabinet: {
        FileSystem fileSystem = nullptr;
        ::Path path = nullptr;
        if (CoreTool.getCabPath(cabinet_, key.text(), &fileSystem, &path, create))
            out.adopt(path, fileSystem);
        break;
    }
    default:
        break;
    }
}

void Cab::putPath(const CabKey& key, const Path& path)
{
    if (!prepareToPut(key))
        return;
    if (path.hasPath())
        ASExtra.putCabPath(cabinet_, key.text(), path.fileSystem(), path.copyPath());
    else
        removeKey(key);
}

void Cab::putTextList(std::span<const Text> texts)
{
    clear(true);
    for (std::size_t i = 0; i < texts.size(); ++i)
        if (!texts[i].isEmpty())
            putText(static_cast<std::int32_t>(i), texts[i]);
}

std::size_t Cab::getTextList(std::vector<Text>& out) const
{
    constexpr std::int32_t maximum = 199;
    out.clear();
    for (std::int32_t i = 0; i < maximum && hasKey(i); ++i)
        out.push_back(getText(i));
    return out.size();
}

}
