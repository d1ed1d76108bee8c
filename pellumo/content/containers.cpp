#include "pellumo/content/containers.h"

#include "pellumo/cos/object_parser.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"

#include <map>
#include <memory>

namespace pellumo::content {

using namespace model;

// Nodes live as long as their document, so they are made only for who asks.
CosObj Container::readProperties()
{
    if (!properties && !propertiesText.empty())
        properties = cos::ObjectParser{*document, propertiesText, 0}.parse().handle();
    return properties && isDictionary(properties) ? properties : nullptr;
}

std::string Container::draw(Resources& resources) const
{
    return opening + content.draw(resources) + closing;
}

std::string Container::remainder() const
{
    // A lone operator has its partner in a text object, which stays.
    const bool isPair = opening.empty() == closing.empty();
    return isPair ? content.remainder() : opening + content.remainder() + closing;
}

namespace {

std::map<PDPage, std::pair<std::unique_ptr<Content>, int>>& acquiredContents()
{
    static std::map<PDPage, std::pair<std::unique_ptr<Content>, int>> contents;
    return contents;
}

}

PageContent acquirePageContent(PDPage page)
{
    auto& [content, users] = acquiredContents()[page];
    if (!content) {
        const CosObj dictionary = getPageCosObj(page);
        content = std::make_unique<Content>(entryOf(dictionary, "Contents"_atom),
            inheritedEntry(dictionary, "Resources"_atom), MarkedContent::asContainers);
    }
    ++users;
    return content.get();
}

void releasePageContent(PDPage page)
{
    const auto found = acquiredContents().find(page);
    if (found != acquiredContents().end() && --found->second.second == 0)
        acquiredContents().erase(found);
}

PageContent getFormContent(ContentElement form)
{
    const Element& element = *static_cast<Element*>(form);
    if (!element.isForm())
        raiseError(errBadParameter, "the element is no form");
    const CosObj own = entryOf(element.object(), "Resources"_atom);
    return new Content{element.object(), isDictionary(own) ? own : element.outerResources(),
        MarkedContent::asContainers};
}

Container& containerOf(ContentElement element)
{
    auto* container = dynamic_cast<Container*>(static_cast<Element*>(element));
    if (!container)
        raiseError(errBadParameter, "the element is no container");
    return *container;
}

}
