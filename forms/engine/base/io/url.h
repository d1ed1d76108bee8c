#pragma once

#include "forms/engine/base/xq_string.h"

struct UrlParts {
    xqString scheme;
    xqString user;
    xqString password;
    xqString host; // "[::1]" with its brackets
    xqString port;
    xqString path; // without the "/" in front, with the query
};

UrlParts ParseUrl(const xqString& url);
// User and password are left out.
xqString ComposeUrl(const xqString& scheme, const xqString& host, const xqString& port,
    const xqString& path);
// As its protocol writes it; raises 16654 when there is none.
xqString NormalizeUrl(const xqString& url);
