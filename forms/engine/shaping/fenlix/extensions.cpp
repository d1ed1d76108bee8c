/*
 * Keeps tagged values together with the functions that release them, and the list of extensions
 * fetched from the font context's client. A value is found by tag and release function together,
 * so two owners can use the same tag. Extensions are fetched one record at a time and handed back
 * through the same client interface.
 */
#include "forms/engine/shaping/fenlix/extensions.h"

#include <algorithm>
#include <utility>

namespace shaping {

namespace {

auto findAttribute(auto& attributes, Tag tag, ExtensionAttributeList::Release release)
{
    return std::ranges::find_if(attributes, [&](const auto& attribute) {
        return attribute.tag == tag && attribute.release == release;
    });
}

}

ExtensionAttributeList::~ExtensionAttributeList()
{
    for (const ExtensionAttribute& attribute : attributes_) {
        if (attribute.release)
            attribute.release(attribute.tag, attribute.value);
    }
}

// A stored value can be 0 as well; hasAttribute tells the two cases apart.
std::uint64_t ExtensionAttributeList::getAttribute(Tag tag, Release release) const
{
    const auto found = findAttribute(attributes_, tag, release);
    return found == attributes_.end() ? 0 : found->value;
}

std::uint64_t ExtensionAttributeList::setAttribute(Tag tag, std::uint64_t value, Release release)
{
    if (const auto found = findAttribute(attributes_, tag, release); found != attributes_.end())
        return std::exchange(found->value, value);
    attributes_.push_front({release, tag, value});
    return 0;
}

bool ExtensionAttributeList::hasAttribute(Tag tag, Release release) const
{
    return findAttribute(attributes_, tag, release) != attributes_.end();
}

void WRExtensions::loadExtensions()
{
    IWRClient* client = getClient();
    if (!client)
        return;
    // Hands back the extensions held so far, so that loading again doesn't list them twice.
    unloadExtensions();
    // Each turn starts a fresh record but carries the cursor over, which lets the client find its
    // next extension. A cursor of 0 ends the loop, and the extension in that record is not added.
    for (Record record;; record = {.cursor = record.cursor}) {
        client->query("WRSE"_tag, "nxte"_tag, &record, sizeof record);
        if (record.cursor == 0)
            return;
        extensions_.push_front(record.extension);
    }
}

void WRExtensions::unloadExtensions()
{
    IWRClient* client = getClient();
    for (; client && !extensions_.empty(); extensions_.pop_front()) {
        Record record{.extension = extensions_.front()};
        client->query("WRSE"_tag, "rlse"_tag, &record, sizeof record);
    }
}

}
