#include "forms/document/actions/submit/request_clients.h"

#include "forms/host/tables/host_callback.h"

AFEWHRequestClient::~AFEWHRequestClient()
{
    if (request_)
        EWHPrivHFT.releaseRequest(request_);
}

EWHRequest AFEWHRequestClient::createRequest(HostFile documentFile, const char* address)
{
    static const EWHClientProcs procs{
        hostCallback<EWHStatusProc>(), hostCallback<EWHDataProc>(), hostCallback<EWHDoneProc>()};
    if (EWHPrivHFT)
        request_ = EWHPrivHFT.createRequest(documentFile, address, &procs, this);
    return request_;
}

void AFEWHRequestClient::EWHStatusProc(std::int32_t code, const char* text, std::size_t count,
    std::intptr_t, std::intptr_t, void* client)
{
    static_cast<AFEWHRequestClient*>(client)->onStatus(code, {text, count});
}

void AFEWHRequestClient::EWHDataProc(
    const char* bytes, std::size_t count, std::uint32_t flag, void* client)
{
    static_cast<AFEWHRequestClient*>(client)->onData({bytes, count}, flag);
}

void AFEWHRequestClient::EWHDoneProc(std::int32_t result, void* client, void* data)
{
    auto& self = *static_cast<AFEWHRequestClient*>(client);
    self.result_ = result;
    self.onDone(result, data);
}

void SubmitEWHRequestClient::onStatus(std::int32_t code, std::string_view text)
{
    statusCode_ = code;
    statusText_.setFromUTF8(text);
}

void SubmitEWHRequestClient::onData(std::string_view bytes, std::uint32_t flag)
{
    if (flag == 0 || !body_.empty())
        body_ += bytes;
}

CAS::Text SubmitEWHRequestClient::responseText() const
{
    CAS::Text text;
    text.setFromUTF8(body_);
    return text;
}
