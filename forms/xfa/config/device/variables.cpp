/*
 * Holds the contents of a device's variables as bytes and offers them to scripts as properties and
 * methods. Text comes in through setVarText, which encodes it unless the device's encoding lets it
 * be held raw, and goes out through getVarText, which reverses that. Reads and changes of a
 * variable pass through findContent, which first makes sure that the device still belongs to a
 * document. chooseTextMode therefore has to come before the first text, since it converts nothing
 * that is already held.
 */
#include "forms/xfa/config/device/variables.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

using Vars = XDCVarPseudoModelImpl;

std::optional<XFAScriptValue> getVarProperty(XFAObjectImpl& object, xqAtom name)
{
    auto& vars = static_cast<Vars&>(object);
    if (name == "currentNode"_xa) // the field that is being drawn, which no driver tells
        return std::make_optional<XFAScriptValue>();
    // Binary content is no error for the script: a warning is logged, and getVarText returns an
    // empty string.
    if (vars.isBinary(name))
        vars.logError(MakeXFAError(XFAError::variableIsBinary, {name.view()}, xfaWarning));
    return vars.getVarText(name);
}

bool setVarProperty(XFAObjectImpl& object, xqAtom name, const XFAScriptValue& value)
{
    // An assignment replaces the content, unlike appendStringToVar, which adds to it unless told
    // to clear.
    static_cast<Vars&>(object).setVarText(name, value.getString(), true);
    return true;
}

// Scripts may leave out the last argument; then nothing is cleared and the text is appended.
void appendStringToVar(Vars& vars, xqAtom name, const xqString& text, std::optional<bool> clears)
{
    vars.setVarText(name, text, clears.value_or(false));
}

// The method table names this one with ::, because the plain name would find the member of the
// same name there.
void appendVar(Vars& vars, xqAtom target, xqAtom source, std::optional<bool> clears)
{
    vars.appendVar(target, source, clears.value_or(false));
}

}

void XDCVarStorage::appendBytes(std::string_view bytes)
{
    // The room left is computed by subtraction, as a sum of both sizes could wrap. With three
    // bytes of room, three more fit and four raise, leaving the content as it was.
    if (bytes.size() > xqString::maxLength - bytes_.size())
        throw xqExMemory();
    bytes_.append(bytes);
}

XDCVarPseudoModelImpl::XDCVarPseudoModelImpl(XDCModelImpl& model)
    : XFAPseudoModelImpl("xdcPseudoModel"_xa)
    , model_(&model)
{
}

XDCModelImpl& XDCVarPseudoModelImpl::requireModel() const
{
    // The model pointer is null after forgetModel; a model that was taken out of its document
    // still exists but has no app model. Both end here.
    if (!model_ || !model_->getAppModel())
        ThrowEngineError(EngineError::internal);
    return *model_;
}

void XDCVarPseudoModelImpl::logError(const xqExFull& error)
{
    requireModel().getAppModel()->addError(error);
}

void XDCVarPseudoModelImpl::chooseTextMode(xqAtom encoding)
{
    holdsRawText_ = encoding.isEmpty() || encoding == "ISO-8859-1"_xa || encoding == "UTF-8"_xa;
}

XDCVarStorage* XDCVarPseudoModelImpl::findContent(xqAtom name)
{
    // Checking here lets callers use model_ directly once they have called this. The pointer
    // returned stays good while other names are added, as a map doesn't move its entries.
    requireModel();
    const auto found = contents_.find(name.view());
    return found != contents_.end() ? &found->second : nullptr;
}

void XDCVarPseudoModelImpl::addVar(xqAtom name)
{
    if (findContent(name))
        logError(MakeXFAError(XFAError::variableExists, {name.view()}, xfaWarning));
    else
        contents_.try_emplace(name.view());
}

void XDCVarPseudoModelImpl::clearVar(xqAtom name)
{
    if (XDCVarStorage* content = findContent(name))
        content->clear();
}

void XDCVarPseudoModelImpl::setVarText(xqAtom name, const xqString& text, bool clears)
{
    // Only a name without an entry is skipped: where there is content, an empty text with clears
    // still empties it.
    if (!findContent(name) && !holdsRawText_ && text.isEmpty())
        return;
    XDCVarStorage& content = contents_[name.view()];
    // Clearing resets the binary mark too, while appending leaves it as it is.
    if (clears)
        content.clear();
    if (holdsRawText_)
        content.appendBytes(text);
    else
        content.appendBytes(model_->encodeOutputText(text));
}

void XDCVarPseudoModelImpl::appendVar(xqAtom target, xqAtom source, bool clears)
{
    const XDCVarStorage* from = findContent(source);
    if (!from)
        return;
    XDCVarStorage& to = contents_[target.view()];
    // Source and target may be the same variable. Assigning keeps its content then, where clearing
    // first would lose what is to be copied.
    if (clears)
        to = *from;
    else
        to.appendBytes(from->getBytes());
    // The mark of the last source holds for the whole content, also when it was appended to
    // something else.
    to.isBinary = from->isBinary;
}

std::string_view XDCVarPseudoModelImpl::getVarBytes(xqAtom name)
{
    const XDCVarStorage* content = findContent(name);
    return content ? content->getBytes() : "";
}

xqString XDCVarPseudoModelImpl::getVarText(xqAtom name)
{
    const std::string_view bytes = getVarBytes(name);
    if (bytes.empty() || isBinary(name))
        return xqString::getEmpty();
    return holdsRawText_ ? xqString(bytes) : xqString(bytes, &model_->getOutputConverter());
}

bool XDCVarPseudoModelImpl::isBinary(xqAtom name)
{
    const XDCVarStorage* content = findContent(name);
    return content && content->isBinary;
}

bool XDCVarPseudoModelImpl::varExists(xqAtom name)
{
    // A name without content is handed to the model, which declares the variable, so the answer is
    // true for whatever name is asked.
    if (!findContent(name))
        model_->getVar(name);
    return true;
}

std::optional<XFADynamicProperty> XDCVarPseudoModelImpl::getDynamicProperty(
    xqAtom name, XFABy by, bool)
{
    if (by == XFABy::className)
        return std::nullopt;
    // currentNode is a property but no variable, so asking for it must not declare one. Other
    // names are declared by the mere lookup, and no name is reported as unknown.
    if (name != "currentNode"_xa)
        varExists(name);
    return XFADynamicProperty{.get = getVarProperty,
        .set = setVarProperty,
        .isWritable = true,
        .type = XFAScriptValue::Kind::string};
}

void XDCVarPseudoModelImpl::listDynamicProperties(std::vector<xqString>& names, DynamicNames which)
{
    // An entry with an empty name can exist but couldn't be addressed as a property, so it isn't
    // listed.
    if (which == DynamicNames::children)
        for (const auto& content : contents_)
            if (!content.first.empty())
                names.emplace_back(content.first);
}

const XFAScriptClass& XDCVarPseudoModelImpl::scriptClass()
{
    using XFAScript::method;
    static const XFAScriptClass varsClass{"xdcPseudoModel", &XFAObjectImpl::scriptClass(), {},
        {
            method<&Vars::addVar>("addVar", {}),
            method<&Vars::clearVar>("clearVar", {}),
            method<appendStringToVar>("appendStringToVar", {}),
            method<::appendVar>("appendVar", {}),
            method<&Vars::isBinary>("isBinary", {}),
            method<&Vars::varExists>("varExists", {}),
        }};
    return varsClass;
}
