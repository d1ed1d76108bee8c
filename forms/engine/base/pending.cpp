#include "forms/engine/base/base64.h"
#include "forms/engine/base/framework.h"
#include "forms/engine/base/xq_string.h"

#include <strings.h>

bool NEFInitialize(FrameworkLookup)
{
    return false;
}
void NEFTerminate() { }
void EngineFrameworkAcquire(FrameworkLookup) { }
void EngineFrameworkRelease(bool) { }

// The text engine knows UTF-8 alone.
int xqString::compareNoCase(const char* other) const
{
    return strcasecmp(c_str(), other);
}
std::string xqString::toEncodedArrayByName(const xqString&) const
{
    return text_;
}
std::string DecodeBase64(const xqString&)
{
    return {};
}
