#include "forms/xfa/dom/names/tags.h"

#include <array>
#include <unordered_map>

namespace {

constexpr const char* tagNames[] = {
#define TAG(number, identifier, text) text,
#include "forms/xfa/dom/names/tags.def"
#undef TAG
};
static_assert(std::size(tagNames) == tagCount);

struct TagDictionary {
    std::array<xqAtom, tagCount> atoms;
    std::unordered_map<xqAtom, XFATag> elements;
    std::unordered_map<xqAtom, XFATag> attributes;

    TagDictionary()
    {
        for (std::size_t number = 0; number < tagCount; ++number) {
            const auto tag = static_cast<XFATag>(number);
            atoms[number] = InternAtom(tagNames[number]);
            if (tag <= XFATag::version)
                elements.emplace(atoms[number], tag);
            if (tag >= XFATag::none)
                attributes.emplace(atoms[number], tag);
        }
    }
};

const TagDictionary& dictionary()
{
    static const TagDictionary dictionary;
    return dictionary;
}

}

std::optional<XFATag> LookupXFATagByName(xqAtom name, XFANameKind kind)
{
    const TagDictionary& tags = dictionary();
    if (kind != XFANameKind::attribute)
        if (const auto found = tags.elements.find(name); found != tags.elements.end())
            return found->second;
    if (kind != XFANameKind::element)
        if (const auto found = tags.attributes.find(name); found != tags.attributes.end())
            return found->second;
    return std::nullopt;
}

std::optional<XFATag> LookupXFATagByText(std::string_view name, XFANameKind kind)
{
    dictionary(); // makes the atoms that are to be found
    return LookupXFATagByName(FindAtom(name), kind);
}

xqAtom GetXFATagAtom(XFATag tag)
{
    const auto number = static_cast<std::size_t>(tag);
    return number < tagCount ? dictionary().atoms[number] : xqAtom();
}

xqString GetXFATagString(XFATag tag)
{
    return GetXFATagAtom(tag);
}
