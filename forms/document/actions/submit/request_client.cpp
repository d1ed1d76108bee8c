#include "forms/document/actions/submit/request_client.h"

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
    auto& self = *static_cast<AFEWHRequestClient*>(client);
    self.statusCode_ = code;
    self.statusText_.setFromUTF8({text, count});
}

void AFEWHRequestClient::EWHDataProc(
    const char* bytes, std::size_t count, std::uint32_t flag, void* client)
{
    std::string& body = static_cast<AFEWHRequestClient*>(client)->body_;
    if (flag == 0 || !body.empty())
        body += std::string_view{bytes, count};
}

void AFEWHRequestClient::EWHDoneProc(std::int32_t result, void* client, void*)
{
    static_cast<AFEWHRequestClient*>(client)->result_ = result;
}

CAS::Text AFEWHRequestClient::responseText() const
{
    return CAS::Text::fromUTF8(body_);
}
