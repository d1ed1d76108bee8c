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
xqString ComposeUrl(
    const xqString& scheme, const xqString& host, const xqString& port, const xqString& path);
// As its protocol writes it; raises EngineError::unknownProtocol when there is none.
xqString NormalizeUrl(const xqString& url);

// "file:/..." with any number of slashes.
bool IsFileUrl(const xqString& url);
// What follows the slash of the root: "C|/f.xml" of "file:///C|/f.xml" becomes "C:/f.xml", and
// "tmp/f.xml" may come from this machine's "file://localhost/tmp/f.xml". Null for other machines.
xqString CutFileUrl(const xqString& url);
// The full path for what CutFileUrl gave.
xqString RestoreRoot(const xqString& path);
