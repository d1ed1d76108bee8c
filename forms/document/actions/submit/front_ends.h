#pragma once

#include "forms/host/files/file.h"
#include "forms/util/strings/form_string.h"

#include <optional>
#include <string>

class AFEWHRequestClient;

// Ways in which a body, an open file, reaches a server. Each has read it when it returns. What
// fails raises a host error.

// With `byGet` a URL-encoded body becomes the query of the address; any other is posted. Both are
// false when the request could not be started.

// The answer is imported, opened or shown, unless `silent`.
bool SubmitThroughInetAxes(PDDoc document, const std::string& address, CAS::File& body,
    const std::string& contentType, bool byGet, bool silent);

// What a page captured from the web has to say of itself.
struct CapturedPage {
    std::string address;
    std::int32_t modifierKeys;
};
bool SubmitThroughPeluSpider(ViewDoc view, const std::string& address, CAS::File& body,
    const std::string& contentType, const std::optional<CapturedPage>& page, bool byGet);

// For documents that a browser shows; it makes the request. For others nothing happens.
void PostThroughEWH(PDDoc document, const std::string& address, CAS::File& body,
    const std::string& contentType, AFEWHRequestClient& client);

// The head of such a request, with its empty line.
std::string ComposeSubmitHeaderBlock(
    std::uint32_t length, const std::string& referrer, const std::string& contentType);
