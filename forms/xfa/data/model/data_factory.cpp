/*
 * Turns the textual options of the configuration into typed settings and makes the data model that
 * carries them. setOptions parses a value when it is given, so that a bad one is refused early;
 * createModel parses the stored text again and hands the results to the new model, where the
 * loader reads them. The same factory makes empty packets for data that starts without XML. The
 * transformation rules are one object that the factory shares with the models it makes.
 */
#include "forms/xfa/data/model/data_factory.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/storage/packet.h"

namespace {

constexpr std::string_view startNodePrefix = "xfasom(";

// "5", or "5,2".
XFADataWindowImpl::Extent readWindow(const xqString& text)
{
    std::vector<std::uint32_t> counts;
    for (std::size_t position = 0; auto piece = text.nextToken(","_xq, position);)
        if (!piece->trimBlank().isAllDigits() || !piece->toUnsigned(counts.emplace_back()))
            ThrowXFAError(XFAError::invalidOptionValue, {"window", text});
    if (counts.empty() || counts.size() > 2)
        ThrowXFAError(XFAError::invalidOptionValue, {"window", text});
    // With one number, front and back are the same element: "5" gives {5, 5}, while "5,2" gives
    // {5, 2}.
    return {counts.front(), counts.back()};
}

xqString readStartNode(const xqString& text)
{
    if (!text.view().starts_with(startNodePrefix) || text.lastChar() != ')')
        ThrowXFAError(XFAError::invalidOptionValue, {"startNode", text});
    // The prefix has 7 characters, so "xfasom($data.a)", 15 long, leaves 15 - 7 - 1 = 7 characters
    // from position 7: "$data.a".
    return text.substring(startNodePrefix.size(), text.length() - startNodePrefix.size() - 1);
}

}

XFADataModelFactoryImpl::XFADataModelFactoryImpl()
    : XFAModelFactoryImpl(XFATag::dataModel, "data"_xa, "$data"_xa)
{
    setDefaultAttributes(true);
}

void XFADataModelFactoryImpl::setDefaultAttributes(bool areLoaded)
{
    // createModel tests for the position of "ignore" in the option's list, which is 1. "delegate"
    // therefore loads attributes just as "preserve" does.
    options_.attributes.setValue(areLoaded ? "preserve"_xq : "ignore"_xq);
}

bool XFADataModelFactoryImpl::isPacketName(xqAtom name)
{
    return name == "data"_xa || name == "datasets"_xa;
}

bool XFADataModelFactoryImpl::isPacketElement(const xqNodeImpl& xml)
{
    // XML that stands alone, or inside something other than the XFA root, is taken whatever its
    // name. Directly under the XFA root it has to be "datasets", since other packets stand there
    // too.
    const xqNodeImpl* parent = xml.getParentNode();
    return !parent || !parent->isElement() || !IsXFARootElement(*parent)
        || xml.getLocalName() == "datasets"_xa;
}

xqElement XFADataModelFactoryImpl::newPacketIn(xqNodeImpl& parent)
{
    // A parent that is neither an element nor a document leaves this null and ends in the internal
    // error below.
    xqDocumentImpl* document
        = parent.isElement() ? parent.getOwnerDocument() : castObject<xqDocumentImpl>(&parent);
    if (!document)
        ThrowEngineError(EngineError::internal);
    const xqElement packet = document->createElementNS(GetXFADataNamespace(), "xfa:datasets"_xa);
    const xqElement data = document->createElementNS(GetXFADataNamespace(), "xfa:data"_xa);
    data->setAttributeNS(GetXFADataNamespace(), "xfa:dataNode"_xa, "dataGroup"_xa);
    parent.appendChild(packet)->appendChild(data);
    return packet;
}

void XFADataModelFactoryImpl::setOptions(const xqString& name, const xqString& value, bool isFixed)
{
    xqString own = name;
    // "data_record" is split into "data" and "record". A second underscore, as in "data_a_b", is
    // refused, and so is a prefix that isPacketName does not know.
    if (const auto end = name.findChar('_')) {
        own = name.substring(*end + 1);
        if (!isPacketName(InternAtom(name.substring(0, *end))) || own.containsChar('_'))
            ThrowXFAError(XFAError::invalidOptionPrefix, {name});
    }
    // The work is done on a copy, and the copy is stored last. When a parser below throws,
    // options_ still has the old value.
    Options changed = options_;
    XFAOptionRecord* const all[] = {&changed.attributes, &changed.record, &changed.startNode,
        &changed.excludeNS, &changed.window, &changed.range, &changed.transform};
    SetOptionByName("data", all, own, value, isFixed);
    if (own == "window")
        readWindow(value);
    else if (own == "startNode")
        readStartNode(value);
    else if (own == "transform")
        transformations_->addRules(value);
    options_ = changed;
}

XFAModel XFADataModelFactoryImpl::createModel(XFAAppModelImpl& appModel, xqElementImpl& packet)
{
    XFADataModelImpl::Settings settings;
    settings.loadsAttributes = options_.attributes.getMatchIndex() != 1;
    // The first alternative, a number, is a level, and a negative one counts as 0. Other text that
    // is not empty is the name of the record group.
    if (options_.record.getMatchIndex() == 0)
        settings.recordLevel = static_cast<std::size_t>(std::max(options_.record.getInteger(), 0));
    else if (options_.record.isSet() && !options_.record.getString().isEmpty())
        settings.recordName = InternAtom(options_.record.getString());
    if (options_.startNode.isSet())
        settings.startNode = readStartNode(options_.startNode.getString());
    if (options_.window.isSet())
        settings.window = readWindow(options_.window.getString());
    const xqString excluded
        = options_.excludeNS.isSet() ? options_.excludeNS.getString() : xqString();
    for (std::size_t position = 0;
         const auto name = excluded.nextToken(xqString::getWhitespaceSet(), position);)
        settings.excludedNamespaces.push_back(InternAtom(*name));
    // Without rules the pointer stays null. The loader tests for that to leave out the work that
    // transformations need.
    if (transformations_->getRuleCount() > 0)
        settings.transformations = transformations_;
    XFARecordRangeFilter range;
    if (options_.range.isSet())
        range = XFARecordRangeFilter(options_.range.getString());

    if (!packet.getOwnerDocument())
        ThrowEngineError(EngineError::internal);
    // The packet lends nothing but its document. The model starts on a new element without a
    // parent, and the loader puts the real "datasets" element in its place when it meets one. If
    // it meets none, the missing parent tells it that the file is data alone.
    const auto model = makeRef<XFADataModelImpl>(appModel,
        *packet.getOwnerDocument()->createElementNS(GetXFADataNamespace(), "xfa:datasets"_xa));
    model->settings = std::move(settings);
    model->getDataWindow().setFilter(std::move(range));
    return model;
}
