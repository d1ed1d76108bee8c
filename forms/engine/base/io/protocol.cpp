#include "forms/engine/base/io/protocol.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/local_copy.h"

#include <algorithm>
#include <vector>

namespace {

// Never destroyed: streams may be closed until the process ends.
std::vector<std::unique_ptr<xqProtocol>>& protocols()
{
    static auto& registered = *new std::vector<std::unique_ptr<xqProtocol>>;
    return registered;
}

template <class Condition> xqProtocol* findProtocol(Condition&& condition)
{
    const auto found = std::ranges::find_if(protocols(),
        [&](const auto& protocol) { return condition(std::string_view(protocol->getName())); });
    return found == protocols().end() ? nullptr : found->get();
}

}

void RegisterProtocol(std::unique_ptr<xqProtocol> protocol)
{
    constexpr std::size_t maxCount = 16;
    const std::string_view name = protocol->getName();
    for (auto& registered : protocols()) {
        if (registered->getName() == name) {
            registered = std::move(protocol);
            return;
        }
    }
    if (protocols().size() == maxCount)
        ThrowEngineError(EngineError::requestFailed);
    protocols().push_back(std::move(protocol));
}

xqProtocol* LookupProtocol(const xqString& url)
{
    const std::size_t colon = url.findChar(':').value_or(0);
    const std::string_view start = url.view().substr(0, colon > 0 ? colon - 1 : url.length());
    xqProtocol* found = start.empty()
        ? nullptr
        : findProtocol([&](std::string_view name) { return name.starts_with(start); });
    return found ? found : findProtocol([](std::string_view name) { return name.empty(); });
}

xqProtocol* LookupNamedProtocol(const xqString& scheme)
{
    return findProtocol([&](std::string_view name) { return scheme.compareNoCase(name) == 0; });
}

bool xqProtocol::exists(const xqString& url)
{
    try {
        xqLocalCopy().fetch(*this, url);
        return true;
    } catch (const xqExFull&) {
        return false;
    }
}

xqString xqProtocol::getLocalCopy(const xqString&)
{
    ThrowEngineError(EngineError::notSupportedByProtocol);
}

std::string xqProtocol::readData(const xqString&)
{
    ThrowEngineError(EngineError::notSupportedByProtocol);
}

std::string xqProtocol::transferData(const xqString&, const xqString&)
{
    ThrowEngineError(EngineError::notSupportedByProtocol);
}

void xqProtocol::putFile(const xqString&, const xqString&)
{
    ThrowEngineError(EngineError::notSupportedByProtocol);
}

void xqProtocol::postData(std::string_view, const xqString&)
{
    ThrowEngineError(EngineError::notSupportedByProtocol);
}

ProtocolResponse xqProtocol::getResponse(const ProtocolRequest&, const xqString&)
{
    ThrowEngineError(EngineError::notSupportedByProtocol);
}
