/*
 * Decides whether a packet goes into an XDP, from a list whose first entry may be a mark instead
 * of a name.
 */
#include "forms/xfa/dom/storage/packet_selection.h"

#include <algorithm>
#include <span>

namespace {

bool isListed(std::span<const xqString> names, xqAtom packet, bool isExplicit)
{
    if (names.empty())
        return false;
    const std::string_view first = names.front().view();
    // With `isExplicit` the star is skipped and the rest decides: "*", "pdf" still selects "pdf",
    // "*" alone nothing.
    if (first.starts_with('*'))
        return !isExplicit || isListed(names.subspan(1), packet, isExplicit);
    const bool isNamed = std::ranges::any_of(
        names, [&](const xqString& name) { return name.view() == packet.view(); });
    return isNamed != first.starts_with('-');
}

}

bool IsXDPPacketSelected(const XDPPacketNames& names, xqAtom packet, bool isExplicit)
{
    if (!names)
        return !isExplicit && (packet == "datasets"_xa || packet == "pdf"_xa);
    return isListed(*names, packet, isExplicit);
}
