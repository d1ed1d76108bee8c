#include "forms/document/workflow/support/server_credentials.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/base/exceptions.h"

#include <strings.h>
#include <vector>

namespace {

// In the order in which they are packed.
template <class Credentials> auto listTexts(Credentials& credentials)
{
    std::vector texts{&credentials.user, &credentials.password, &credentials.authTokenType,
        &credentials.authToken, &credentials.timeStamp};
    for (auto& other : credentials.others)
        texts.push_back(&other);
    return texts;
}

}

std::string ServerCredentials::pack() const
{
    std::string bytes;
    for (const std::string* text : listTexts(*this))
        bytes.append(text->c_str()).push_back('\0');
    std::string packed{EncodeBase64(bytes).view()};
    explicit_bzero(bytes.data(), bytes.size());
    return packed;
}

std::optional<ServerCredentials> ServerCredentials::unpack(std::string_view packed)
{
    std::string bytes;
    try {
        bytes = DecodeBase64(packed);
    } catch (const xqException&) {
        return std::nullopt;
    }
    ServerCredentials credentials;
    std::string_view rest = bytes;
    for (std::string* text : listTexts(credentials)) {
        const std::size_t end = rest.find('\0');
        if (end == rest.npos)
            return std::nullopt;
        *text = rest.substr(0, end);
        rest.remove_prefix(end + 1);
    }
    return credentials;
}
