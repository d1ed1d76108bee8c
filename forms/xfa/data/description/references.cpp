/*
 * Turns a reference into a data node, made as a placeholder where the data is absent.
 * ResolveDataReference has findStart choose where to begin, followExisting goes down what is
 * there, and the maker finds or creates the rest, one segment at a time. A Place carries data and
 * its description in step through all of this. Where the context has no description, or the model
 * ignores descriptions and nothing suitable was found, the general resolver takes over.
 */
#include "forms/xfa/data/description/references.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/som/resolver.h"

#include <cstdlib>

namespace {

// A name without brackets has index 0, so item and item[0] ask for the same node.
struct Segment {
    xqAtom name;
    std::optional<std::size_t> index = 0; // none for "[*]"
};

struct Place {
    XFADataNode description;
    XFADataNode data;
};

Segment readSegment(const std::string& text)
{
    // An index without its closing bracket is dropped, and the name before it is read with index
    // 0.
    const std::size_t open = text.find('[');
    if (open == text.npos || text.find(']', open) == text.npos)
        return {InternAtom(text.substr(0, open))};
    const xqAtom name = InternAtom(text.substr(0, open));
    if (text[open + 1] == '*')
        return {name, std::nullopt};
    // Reading stops at the bracket, so item[2] gives 2; negative numbers and words give 0.
    return {
        name, static_cast<std::size_t>(std::max(0LL, std::strtoll(&text[open + 1], nullptr, 10)))};
}

std::vector<Segment> splitReference(std::string_view reference)
{
    std::vector<Segment> segments;
    std::string text;
    // One step past the end sends the last segment through the same branch as a dot does. Empty
    // segments and $ are dropped: $.a..b gives a and b.
    for (std::size_t i = 0; i <= reference.size(); ++i) {
        if (i < reference.size() && reference[i] != '.') {
            // A dot after a backslash belongs to the name: a\.b is one segment, a.b.
            i += reference[i] == '\\' && i + 1 < reference.size();
            text += reference[i];
        } else if (const std::string whole = std::exchange(text, {});
                   !whole.empty() && whole != "$")
            segments.push_back(readSegment(whole));
    }
    return segments;
}

// Takes the shortcut off the path.
Place findStart(XFADataNodeImpl& context, XFADataModelImpl& model, std::string_view& path)
{
    const auto takes = [&](std::string_view prefix) {
        const bool has = path.starts_with(prefix);
        path.remove_prefix(has ? prefix.size() : 0);
        return has;
    };
    XFADataNodeImpl* root = FindDataDescriptionRoot(*context.getDescription());
    if (takes("$data."))
        return {root, XFADataNodeImpl::of(model.getAliasNode())};
    if (takes("!connectionData."))
        return {root, XFADataNodeImpl::of(model.getChildByName("connectionData"_xa))};
    if (!takes("$record."))
        return {context.getDescription(), &context};
    XFADataWindowImpl& window = model.getDataWindow();
    XFADataNodeImpl* record = window.isDefined() ? window.getRecord(0) : nullptr;
    if (record && record->getDescription())
        return {record->getDescription(), record};
    // The record may be null here, and so may the description; resolveByDescription checks both
    // before it follows the path.
    return {root ? XFADataNodeImpl::of(FirstElementChild(*root)) : nullptr, record};
}

// Goes as far as the data does, and tells the segment with which to go on. Where all of it is
// there, that is the last one that asks for a free occurrence.
std::optional<std::size_t> followExisting(const std::vector<Segment>& segments, Place& place)
{
    std::optional<std::size_t> lastFree;
    Place beforeLastFree;
    for (std::size_t i = 0; i < segments.size(); ++i) {
        const auto& [name, index] = segments[i];
        XFADataNodeImpl* child
            = XFADataNodeImpl::of(place.data->getChildByName(name, index.value_or(0)));
        if (!child)
            return i;
        // For [*] the first occurrence is followed, but the place before it is kept. When all of
        // item[*].name is there, the search goes on from the parent of item, at segment 0.
        if (!index) {
            lastFree = i;
            beforeLastFree = place;
        }
        place = {child->getDescription()
                ? child->getDescription()
                : FindDataDescriptionChild(*place.description, name, index.value_or(0)),
            child};
        // Data that nothing describes ends the search, even after a free occurrence was passed.
        if (!place.description)
            return std::nullopt;
    }
    place = beforeLastFree;
    return lastFree;
}

XFADataNode resolveByDescription(Place place, std::string_view path, DescribedDataMaker maker)
{
    const std::vector<Segment> segments = splitReference(path);
    const auto first
        = place.data && place.description ? followExisting(segments, place) : std::nullopt;
    if (!first)
        return nullptr;
    for (const auto& [name, index] : std::span(segments).subspan(*first)) {
        XFADataNodeImpl* description = FindDataDescriptionChild(*place.description, name);
        if (!description || !place.data->getXMLElement())
            return nullptr;
        XFADataNode data;
        // Anything but an element is looked up by name alone, without its index, and is made in
        // front of the first child element.
        if (description->getXMLElement())
            data = maker.findOrCreate(*place.data, *place.description, *description, index);
        else if (!(data = XFADataNodeImpl::of(place.data->getChildByName(name))))
            data = maker.create(*description, place.data.get(), FirstElementChild(*place.data));
        if (!data)
            return nullptr;
        place = {description, data};
    }
    return place.data;
}

}

XFANode ResolveDataReference(XFANodeImpl& context, const xqString& reference, bool wantsValue,
    DescribedDataMaker::AsDefaults asDefaults)
{
    const xqRef model(castObject<XFADataModelImpl>(context.getModel()));
    if (!model)
        ThrowEngineError(EngineError::internal);
    if (XFADataNodeImpl* data = XFADataNodeImpl::of(&context); data && data->getDescription()) {
        std::string_view path = reference.view();
        const Place start = findStart(*data, *model, path);
        const XFADataNode found = resolveByDescription(start, path, DescribedDataMaker(asDefaults));
        // A group found where a value is wanted, or the reverse, counts as nothing found.
        if (found && (found->getTag() == XFATag::dataValue) == wantsValue)
            return found;
        if (!model->ignoresDataDescription())
            return nullptr;
    }
    const XFADataModelImpl::WithoutDescription resolving(*model);
    // Data may well be called "name" or "index", as the properties of nodes are.
    const SOMResult result = context.resolveOrCreate(reference,
        {.isLeaf = wantsValue,
            .keepsDefault = asDefaults == DescribedDataMaker::AsDefaults::yes,
            .nodesOnly = true});
    // A result that names a property isn't a data node, so it gives null.
    return result.propertyName.isEmpty() ? castObject<XFANodeImpl>(result.node.get()) : nullptr;
}
