#pragma once

#include "pellumo/api/ascii.h"
#include "pellumo/api/soap.h"

// The status of a file that can't be kept here.
inline constexpr std::int32_t ownDiskIsFull = 1507;

// The status of one that has to wait behind others: these have taken the time of this run.
inline constexpr std::int32_t comesNextTime = 1508;

// Larger files stay on their server.
inline constexpr std::uint64_t longestServerFile = std::uint64_t{1} << 30;

// Whether a server that has answered so may still take the file: the viewer then keeps it, and
// sends it again in the next run.
constexpr bool mayTakeLater(std::int32_t status)
{
    switch (status) {
    case trackerNoConnection:
    case 401: // the person hasn't logged in
    case 407:
    case 408: // the request took too long
    case 423: // somebody else is writing
    case 425:
    case 429: // too many requests
    case 507: // it is full
        return true;
    default:
        return status == 500 || (status >= 502 && status <= 504);
    }
}

// Whether it has refused that file for a reason of its own, while others may come.
constexpr bool isFileRefused(std::int32_t status)
{
    return status >= 400 && status < 600 && !mayTakeLater(status);
}

// What systems and programs leave in every folder, beside the files of people: "Thumbs.db", or the
// marks of files that are open.
inline bool isLeftBySystem(std::string_view name)
{
    const std::string lower = toASCIILower(name);
    return name.starts_with('.') || name.starts_with("~$") || lower == "thumbs.db"
        || lower == "ehthumbs.db" || lower == "desktop.ini" || lower == "@eadir";
}
