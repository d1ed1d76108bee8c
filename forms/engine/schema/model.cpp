/*
 * Reads a model's options and hands XML to the factories that recognise it. The application model
 * is itself a model: its options are parsed first, then copied to each model that a factory
 * creates. Loading sets the document, offers the node to the factories in the order they were
 * added, and keeps the resulting models for getModelByType.
 */
#include "forms/engine/schema/model.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/schema/schema_error_ids.h"
#include "forms/engine/xml/child_elements.h"

namespace {

[[noreturn]] void refuseOption(const xqString& text)
{
    ThrowEngineMessage(xqMessage(SchemaError::invalidOption, text));
}

}

xqASModelImpl::xqASModelImpl(xqAtom modelType, xqAtom rootName)
    : xqASClass(nullptr, Kind::model)
    , modelType_(modelType)
{
    nodeName = rootName;
}

void xqASModelImpl::setOption(const xqString& name, const xqString& value)
{
    // The yes/no options and "load" take an unexpected value as a no, without an error. A
    // maxResolvedNodes that is no number leaves the limit as it was; an unknown name raises.
    if (name == "root")
        options.root = InternAtom(value);
    else if (name == "load")
        options.loadsGlobalsOnly = value == "globals";
    else if (name == "baseLoc")
        options.baseLocation = value;
    else if (name == "importSiblings")
        options.importsSiblings = value == "yes";
    else if (name == "loadIdentityConstraints")
        options.loadsIdentityConstraints = value == "yes";
    else if (name != "maxResolvedNodes")
        refuseOption(name);
    else if (std::int64_t limit = 0; value.toLong(limit))
        options.maxResolvedNodes = limit;
}

void xqASModelImpl::parseOptions(const xqString& text)
{
    // With `root="a" load='globals'`, the first round finds "=" at 4, the quote at 5 and its
    // partner at 7. It sets root to "a" and goes on from 8. Options before a malformed one have
    // been applied by the time that it raises.
    for (std::size_t position = 0;;) {
        position = text.view().find_first_not_of(xqString::getWhitespaceSet(), position);
        if (position == std::string_view::npos)
            return;
        const auto equals = text.findChar('=', position);
        if (!equals)
            refuseOption(text.substring(position));
        const xqString name = text.substring(position, *equals - position);
        // Where "=" ends the text, this reads the terminating null, which is no quote, so the
        // option is refused below.
        const char quote = text.c_str()[*equals + 1];
        const std::size_t start = *equals + 2;
        // The closing quote must be the same character as the opening one, so a value may contain
        // the other kind.
        const auto end = quote == '"' || quote == '\'' ? text.findChar(quote, start) : std::nullopt;
        if (!end)
            refuseOption(name);
        setOption(name, text.substring(start, *end - start));
        position = *end + 1;
    }
}

xqASAppModelImpl::xqASAppModelImpl()
    : xqASClass("AbstractSchemaModel"_xa, "AbstractSchema"_xa)
{
}

void xqASAppModelImpl::addModelFactory(xqRef<xqASModelFactoryImpl> factory)
{
    factories_.push_back(std::move(factory));
}

void xqASAppModelImpl::load(xqNodeImpl& node, const xqString& optionText)
{
    // Must come before the loading, since loadNode copies the options into the models as it makes
    // them.
    parseOptions(optionText);
    load(node);
}

void xqASAppModelImpl::load(xqNodeImpl& node)
{
    auto* document = castObject<xqDocumentImpl>(&node);
    // Set before loadNode, which passes it on to the new models.
    document_ = document ? document : node.getOwnerDocument();
    if (node.isElement())
        loadNode(node);
    else if (document && !(document->getDTDSchema() && loadNode(node)))
        for (const xqElement& element : GetChildElements(document))
            loadNode(*element);
}

bool xqASAppModelImpl::loadNode(xqNodeImpl& node)
{
    const std::size_t count = models_.size();
    // The search doesn't stop at the first match: a node that two factories accept yields two
    // models.
    for (const auto& factory : factories_) {
        if (!factory->accepts(node))
            continue;
        const xqASModel model = factory->createModel();
        // Document and options have to be in place before load, which may depend on them. The
        // model is kept only afterwards, so one whose loading raises isn't listed.
        model->document_ = document_;
        model->options = options;
        model->load(node);
        models_.push_back(model);
    }
    return models_.size() > count;
}

xqASModelImpl* xqASAppModelImpl::getModelByType(xqAtom modelType) const
{
    // The pointer is not counted; the model lives on through this object's list.
    for (const xqASModel& model : models_)
        if (model->getTypeName() == modelType)
            return model.get();
    return nullptr;
}
