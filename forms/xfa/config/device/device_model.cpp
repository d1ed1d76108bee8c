/*
 * Gives the renderer what a device description says: options, barcodes, fonts, the output encoding
 * and variables. Options are read at the first question and then kept, as is the converter chosen
 * from them. Variables are nodes held by name outside the tree, while their contents lie in the
 * "$vars" pseudo-model. That one is made with this model, registered with the application model if
 * there is one, and made to forget this model on detaching or destruction.
 */
#include "forms/xfa/config/device/device_model.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/config/device/variables.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

namespace {

void appendChildren(XFANodeImpl& parent, XFATag tag, std::vector<XFANode>& nodes)
{
    for (XFANodeImpl* child : parent.children())
        if (child->getTag() == tag)
            nodes.emplace_back(child);
}

}

const XFAPacketKind XDCModelImpl::kind{
    XFATag::xdc, XFANamespace::deviceBase, "1.0", newestXFAVersion, GetXDCSchema, nullptr};

XDCModelImpl::XDCModelImpl(const XFANodeInit& init)
    : XFAPacketModelImpl(init, kind)
    , contents_(makeRef<XDCVarPseudoModelImpl>(*this))
{
    if (getAppModel())
        getAppModel()->addPseudoModel("$vars"_xa, contents_);
}

XDCModelImpl::~XDCModelImpl()
{
    // The pseudo-model is counted by reference and may outlive this model, so its way back has to
    // be cut here.
    contents_->forgetModel();
}

void XDCModelImpl::detach(XFADispatchers dispatchers)
{
    // The parent is asked before the base class detaches the node from it.
    if (auto* appModel = castObject<XFAAppModelImpl>(getParent())) {
        appModel->removePseudoModel("$vars"_xa);
        contents_->forgetModel();
    }
    XFAPacketModelImpl::detach(dispatchers);
}

std::vector<XFANode> XDCModelImpl::collectDeviceInfo(XFATag tag)
{
    std::vector<XFANode> nodes;
    for (XFANodeImpl* info : children())
        if (info->getTag() == XFATag::deviceInfo)
            appendChildren(*info, tag, nodes);
    return nodes;
}

XDCModelImpl::Options XDCModelImpl::readOptions()
{
    Options options;
    // The first option of a name wins, since emplace leaves an entry that is already there.
    for (const XFANode& node : collectDeviceInfo(XFATag::option))
        if (auto* option = castObject<XDCOptionImpl>(node.get()))
            options.emplace(option->getName(), InternAtom(option->getValue()));
    return options;
}

void XDCModelImpl::keepOptions()
{
    options_ = readOptions();
    // getDeviceOption reads again only while it has no options and one of these flags is set.
    // Clearing them here means that a device without options is searched once, not at each
    // question, until children are added to the model or its first `deviceInfo`.
    clearChildrenChanged();
    if ((deviceInfo_ = getChildByTag(XFATag::deviceInfo, 0)))
        deviceInfo_->clearChildrenChanged();
}

xqString XDCModelImpl::getDeviceOptionText(std::string_view name)
{
    return getDeviceOption(FindAtom(name));
}

std::vector<XFANode> XDCModelImpl::collectBarcodeDefinitions()
{
    // The order of the document is kept, and XDCBarcodeResolverImpl relies on it to let the last
    // definition of a type win.
    std::vector<XFANode> definitions;
    for (const XFANode& barcodes : collectDeviceInfo(XFATag::barcodes))
        appendChildren(*barcodes, XFATag::barcodeDefinition, definitions);
    return definitions;
}

std::multimap<xqString, xqString> XDCModelImpl::collectRasterSubstitutionFonts()
{
    std::multimap<xqString, xqString> ranges;
    for (const XFANode& font : collectDeviceInfo(XFATag::rasterSubstitutionFont)) {
        // A font that lacks either attribute is left out. One typeface may come with several
        // ranges, hence the multimap.
        const XFAAttribute typeface = font->peekAttribute(XFATag::typeface);
        if (const XFAAttribute range = font->peekAttribute(XFATag::unicodeRange); range && typeface)
            ranges.emplace(typeface->toString(), range->toString());
    }
    return ranges;
}

const xqCharConverter& XDCModelImpl::getOutputConverter()
{
    // The converter is chosen once, so a later change of the option has no effect on it, and the
    // warning below isn't repeated.
    if (outputConverter_)
        return *outputConverter_;
    const std::string_view name = getDeviceOption("outputDeviceLanguageEncoding"_xa).view();
    // Just these four names are passed on. With "Shift-JIS" a warning is logged and Latin 1 is
    // used; no name at all gives Latin 1 without a warning.
    const bool isUnicode
        = name == "UTF-8" || name == "UTF-16" || name == "UTF-16BE" || name == "UTF-16LE";
    if (!isUnicode && !name.empty() && name != "ISO-8859-1")
        addError(MakeXFAError(XFAError::unknownCharacterSet, {name}, xfaWarning));
    outputConverter_ = xqCharConverter::createConverter(isUnicode ? name : "ISO8859-1");
    if (!outputConverter_)
        ThrowEngineError(EngineError::internal);
    return *outputConverter_;
}

std::string XDCModelImpl::encodeOutputText(const xqString& text, const xqCharConverter* converter)
{
    // An empty text returns before any converter is needed, so it can't cause the warning about an
    // unknown encoding.
    return text.isEmpty() ? "" : text.toEncodedArray(converter ? converter : &getOutputConverter());
}

XDCVarImpl& XDCModelImpl::declareVar(xqAtom name, XFACharEncoding encoding, bool initialises)
{
    // The node gets no parent: `variables_` is what keeps it. Declaring a name again reuses its
    // node but still replaces the encoding, and empties the content if `initialises` is set.
    if (!variables_.contains(name))
        variables_.emplace(name,
            castObject<XDCVarImpl>(createNode(XFATag::var, nullptr, name, ""_xa, false).get()));
    XDCVarImpl& variable = *variables_.at(name);
    variable.setTextEncoding(encoding);
    if (initialises)
        variable.setValue(xqString::getEmpty());
    return variable;
}

void XDCModelImpl::setVar(xqAtom name, const xqString& text)
{
    getVar(name).setValue(text);
}

XDCVarImpl& XDCModelImpl::getVar(xqAtom name)
{
    const auto found = variables_.find(name);
    // A script may have filled it without declaring it.
    return found != variables_.end()
        ? *found->second
        : declareVar(name, XFACharEncoding::none, !contents_->findContent(name));
}

void XDCModelImpl::runRenderCalc(XFANodeImpl& node)
{
    XFAEventManager* events = getEventManager();
    if (!events)
        return;
    // The id of the event is looked up at the first run and kept for the later ones.
    if (!renderCalc_)
        renderCalc_ = events->getEventId("renderCalc"_xq);
    events->dispatchEvent(*renderCalc_, &node);
}

xqRef<XDCModelFactoryImpl> NewXDCModelFactory()
{
    return makeRef<XDCModelFactoryImpl>();
}

XDCModelImpl* GetXDCModel(XFAAppModelImpl& appModel, XFACreate create)
{
    return GetXFAPacketModel<XDCModelFactoryImpl>(appModel, create, XFAAmongSeveral::first);
}
