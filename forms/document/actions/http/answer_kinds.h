#pragma once

#include <cstdint>
#include <string_view>

enum class ResponseType { formData, pdf, html, plainText, other };
// By how the content type begins, in whatever letters.
ResponseType ClassifyResponseType(std::string_view contentType);

// Numbers of user-interface strings
std::int32_t MessageForNetworkError(std::int32_t error);
std::int32_t MessageForHTTPStatus(std::int32_t status); // 0 for one that is no error
