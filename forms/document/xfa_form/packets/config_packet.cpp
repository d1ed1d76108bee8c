/*
 * Reads a form's configuration packet into the settings of the document, its app model and its
 * data factory. readConfig is called from takePacket while the packets load, after resetModels has
 * put back the defaults, so what the packet doesn't state keeps its default. Submit addresses may
 * come from any of the viewer settings that are found, the rest from the form's own one alone.
 * Options for the data go on to the factory as pairs of name and text.
 */
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/config/settings/viewer_settings.h"

namespace {

xqString firstTextOf(const xqNodeImpl& element)
{
    const xqNodeImpl* first = element.getFirstChild();
    return first ? first->getNodeValue() : xqString();
}

template <class Enum> void readSetting(const xqElementImpl& element, xqAtom attribute, Enum& value)
{
    // Without the attribute the value stays as it was. The old value also tells fromName which
    // enumeration the name belongs to.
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

std::vector<xqElement> submitUrlsOf(const xqElementImpl& config)
{
    // The first place with any address wins and lists are not joined. In each of the viewer
    // settings, direct children come before those below "present".
    for (const xqElementImpl* viewer : FindViewerSettings(config))
        for (const char* place : {"", "present"})
            if (std::vector<xqElement> addresses = GetChildElements(
                    *place ? FirstChildElementNamed(viewer, InternAtom(place)) : viewer,
                    "submitUrl"_xa);
                !addresses.empty())
                return addresses;
    return {};
}

}

void piCosDocument::readConfig(const xqElementImpl& config)
{
    // Stands before the early return, so it holds for every form with a configuration, unless
    // versionControl below states something else.
    appModel_->settings.sourceBelow = XFASourceBelow::update;
    // Addresses without content are not kept, so the index in getSubmitURL counts just those that
    // are.
    for (const xqElement& address : submitUrlsOf(config))
        if (address->hasChildNodes())
            submitUrls.push_back(firstTextOf(*address));
    const xqElementImpl* agent = FindOwnViewerSettings(config);
    if (!agent)
        return;
    const xqElementImpl* common = FirstChildElementNamed(agent, "common"_xa);
    if (const xqElementImpl* data = FirstChildElementNamed(common, "data"_xa))
        readConfigDataOptions(*data);
    // A locale is taken if it has exactly one child and that has text; else configLocale stays
    // empty.
    if (const xqElementImpl* locale = FirstChildElementNamed(common, "locale"_xa);
        locale && locale->getLength() == 1 && !firstTextOf(*locale).isEmpty())
        configLocale = firstTextOf(*locale);
    if (const xqElementImpl* versions = FirstChildElementNamed(common, "versionControl"_xa)) {
        readSetting(*versions, "sourceBelow"_xa, appModel_->settings.sourceBelow);
        readSetting(*versions, "sourceAbove"_xa, appModel_->settings.sourceAbove);
    }
}

void piCosDocument::readConfigDataOptions(const xqElementImpl& data)
{
    // One that makes no sense costs itself.
    const auto set = [&](const xqString& name, const xqString& value) {
        ReportingEngineErrors([&] { dataFactory_->setOptions(name, value, false); });
    };
    xqString excluded;
    for (const xqElement& option : GetChildElements(&data)) {
        const xqAtom name = option->getNodeName();
        const xqString value = firstTextOf(*option);
        // Comes before the check for an empty value, because a transform has its rule in an
        // attribute and child elements, not in its own text.
        if (name == "transform"_xa) {
            set("data_transform"_xq, transformOf(*option));
        } else if (value.isEmpty()) {
            continue;
        } else if (name == "excludeNS"_xa) {
            // The option is set anew with the whole list each time: "a" for the first element,
            // then "a b" after a second.
            excluded.append(excluded.isEmpty() ? "" : " ").append(value);
            set(name, excluded);
        } else if (name == "attributes"_xa || name == "record"_xa || name == "startNode"_xa) {
            set(name, value);
        } else if (std::int32_t number = 0; name == "adjustData"_xa && value.toInt(number)) {
            // "0" turns adjusting off and any other number turns it on. Text that is no number
            // leaves the default from resetModels, which is on.
            adjustsData = number != 0;
        }
    }
}
