/*
 * Reads settings from the XML of a configuration without building its model. The lookups build on
 * each other: the viewer's own element is sought first, other viewers' elements stand in for it,
 * and a path is then followed below each candidate.
 */
#include "forms/xfa/config/settings/viewer_settings.h"

#include "forms/engine/xml/child_elements.h"

const xqElementImpl* FindOwnViewerSettings(const xqElementImpl& configuration)
{
    if (const xqElementImpl* own = FirstChildElementNamed(&configuration, "pellumo"_xa))
        return own;
    // Reached only without an element `pellumo`, which wins even if an agent of that name comes
    // before it.
    for (const xqElement& agent : GetChildElements(&configuration, "agent"_xa))
        if (agent->getAttribute("name"_xa) == "pellumo"_xa)
            return agent.get();
    return nullptr;
}

std::vector<const xqElementImpl*> FindViewerSettings(const xqElementImpl& configuration)
{
    if (const xqElementImpl* own = FindOwnViewerSettings(configuration))
        return {own};
    std::vector<const xqElementImpl*> others;
    // These names are no viewers' elements; what is left is kept in document order.
    for (const xqElement& element : GetChildElements(&configuration))
        if (const xqAtom name = element->getLocalName(); name != "agent"_xa && name != "present"_xa
            && name != "trace"_xa && name != "psMap"_xa && name != "desc"_xa)
            others.push_back(element.get());
    return others;
}

std::optional<xqString> ReadViewerSetting(
    const xqElementImpl& configuration, std::initializer_list<const char*> path)
{
    for (const xqNodeImpl* found : FindViewerSettings(configuration)) {
        for (const char* name : path)
            found = FirstChildElementNamed(found, InternAtom(name));
        // An empty element ends the search too, with an empty text. Otherwise the first child
        // alone supplies the text.
        if (found)
            return found->getFirstChild() ? found->getFirstChild()->getNodeValue().trimBlank()
                                          : xqString();
    }
    return std::nullopt;
}
