#pragma once

#include "forms/host/values/text.h"

struct MailFields {
    CAS::Text to;
    CAS::Text cc;
    CAS::Text bcc;
    CAS::Text subject;
    CAS::Text body;
    bool showUI = true;
};

// The mail fields in an address that begins with "mailto:". Its "ui=false" counts unless
// `requireUI`. In an address that takes UTF-16 to be written, names count in small letters only,
// and the first of each.
MailFields ParseMailtoURL(const CAS::Text& url, bool requireUI);

// "%41" is a byte of UTF-8, or a character of Latin-1 where its run of bytes is no UTF-8. "%u00e9"
// and "%%" are one UTF-16 unit each. What is none of these stays.
std::u16string PercentDecodeText(std::u16string_view text);
