/*
 * Keeps the one shared internet session and the host's routines behind it. Opening relies on the
 * table being there already, which HasInternet can see to; closing undoes the steps in reverse and
 * drops the table.
 */
#include "forms/document/net/internet_session.h"

#include "forms/host/tables/atoms.h"
#include "pellumo/api/core.h"

#include <utility>

namespace {

InetSession session = InetSession::none;
bool hasStarted = false;
bool isClosed = false;

}

InetSession GetFormsInternetSession()
{
    return session;
}

bool HasInternet()
{
    if (!InetAxes && !isClosed)
        InetAxesTable::routines = Core.getTable("InetAxes"_atom, 0x90000);
    return static_cast<bool>(InetAxes);
}

void OpenFormsInternetSession()
{
    isClosed = false;
    hasStarted = InetAxes && InetAxes.startUp() == 0;
    // Stays InetSession::none when the start fails, as closing ends only what has begun.
    if (hasStarted)
        session = InetAxes.openSession("Mozilla/3.0 (compatible; Pellumo Forms)", allMediaTypes, 0);
}

void CloseFormsInternetSession()
{
    if (session != InetSession::none)
        InetAxes.closeSession(std::exchange(session, InetSession::none));
    if (std::exchange(hasStarted, false))
        InetAxes.shutDown();
    InetAxesTable::routines = nullptr;
    // Keeps HasInternet from fetching the table again.
    isClosed = true;
}

std::optional<std::string> MakeAddressAbsolute(const std::string& base, const std::string& address)
{
    // 513 bytes and the final zero.
    char absolute[514];
    std::int32_t size = sizeof absolute;
    if (!HasInternet()
        || !InetAxes.resolveURL(base.c_str(), address.c_str(), absolute, &size, nullptr))
        return std::nullopt;
    return absolute;
}
