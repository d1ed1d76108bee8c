#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/engine/xml/child_elements.h"

namespace {

xqString firstTextOf(const xqNodeImpl& element)
{
    const xqNodeImpl* first = element.getFirstChild();
    return first ? first->getNodeValue() : xqString();
}

// The part of the configuration that is for this viewer.
const xqElementImpl* findAgent(const xqElementImpl& config)
{
    if (const xqElementImpl* own = FirstChildElementNamed(&config, "pellumo"_xa))
        return own;
    for (const xqElement& agent : GetChildElements(&config, "agent"_xa))
        if (agent->getAttribute("name"_xa) == "pellumo"_xa)
            return agent.get();
    return nullptr;
}

template <class Enum> void readSetting(const xqElementImpl& element, xqAtom attribute, Enum& value)
{
    if (element.hasAttributeNS(""_xa, attribute))
        value = static_cast<Enum>(
            XFAEnumImpl::fromName(valueOf(value), element.getAttribute(attribute))->getValue());
}

// As the data model reads its rules: ref='a' whitespace='trim'.
xqString transformOf(const xqElementImpl& transform)
{
    xqString rule = "ref='"_xq;
    rule.append(transform.getAttribute("ref"_xa).view()).append("'");
    for (const xqElement& setting : GetChildElements(&transform))
        if (const xqString value = firstTextOf(*setting); !value.isEmpty())
            rule.append(" ")
                .append(setting->getNodeName().view())
                .append("='")
                .append(value)
                .append("'");
    return rule;
}

}

void piCosDocument::readConfig(const xqElementImpl& config)
{
    appModel_->settings.sourceBelow = XFASourceBelow::update;
    const xqElementImpl* agent = findAgent(config);
    if (!agent)
        return;
    const xqElementImpl* common = FirstChildElementNamed(agent, "common"_xa);
    if (const xqElementImpl* data = FirstChildElementNamed(common, "data"_xa))
        readConfigDataOptions(*data);
    if (const xqElementImpl* locale = FirstChildElementNamed(common, "locale"_xa);
        locale && locale->getLength() == 1 && !firstTextOf(*locale).isEmpty())
        configLocale = firstTextOf(*locale);
    if (const xqElementImpl* versions = FirstChildElementNamed(common, "versionControl"_xa)) {
        readSetting(*versions, "sourceBelow"_xa, appModel_->settings.sourceBelow);
        readSetting(*versions, "sourceAbove"_xa, appModel_->settings.sourceAbove);
    }

    std::vector<xqElement> addresses = GetChildElements(agent, "submitUrl"_xa);
    if (addresses.empty())
        addresses = GetChildElements(FirstChildElementNamed(agent, "present"_xa), "submitUrl"_xa);
    for (const xqElement& address : addresses)
        if (address->hasChildNodes())
            submitUrls.push_back(firstTextOf(*address));
}

void piCosDocument::readConfigDataOptions(const xqElementImpl& data)
{
    xqString excluded;
    for (const xqElement& option : GetChildElements(&data)) {
        const xqAtom name = option->getNodeName();
        const xqString value = firstTextOf(*option);
        if (name == "transform"_xa) {
            dataFactory_->setOptions("data_transform"_xq, transformOf(*option), false);
        } else if (value.isEmpty()) {
            continue;
        } else if (name == "excludeNS"_xa) {
            excluded.append(excluded.isEmpty() ? "" : " ").append(value);
            dataFactory_->setOptions(name, excluded, false);
        } else if (name == "attributes"_xa || name == "record"_xa || name == "startNode"_xa) {
            dataFactory_->setOptions(name, value, false);
        } else if (std::int32_t number = 0; name == "adjustData"_xa && value.toInt(number)) {
            adjustsData = number != 0;
        }
    }
}
