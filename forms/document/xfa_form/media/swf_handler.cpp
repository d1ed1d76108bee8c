/*
 * Carries calls both ways between the scripts of a form and the SWF content that an annotation
 * plays. Going out, a script sets or asks the state or invokes a function: the arguments become an
 * XML request, and the player's reply comes back as an expression. Coming in, the content's call
 * finds its handler by the annotation in a list of living ones, then saves or loads the settings
 * or runs a function looked up from the field. Scripts may run in either direction and remove the
 * field or the annotation, so the field is reached through a link that turns null and the
 * annotation is checked before use.
 */
#include "forms/document/xfa_form/media/swf_handler.h"

#include "forms/document/xfa_form/above/scripts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/exports/swf_widgets.h"
#include "forms/document/xfa_output/above/media.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/messages.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/ces.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/data/nodes/data_node.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "pellumo/api/pd3d.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::uint16_t errAnnotationGone = 1195, errNoPlayer = 1196, errCallFailed = 1197;

// Doesn't own them. The constructor adds and the destructor removes, so a pointer found here
// belongs to a handler that hasn't been destroyed.
std::vector<piSWFHandler*> liveHandlers; // in the order in which they were made

// Replaces the five characters that XML reserves, so that a string argument can't end its element
// early: a<b becomes a&lt;b.
std::string escapeXMLCharacters(std::string_view text)
{
    std::string escaped;
    for (const char c : text)
        switch (c) {
        case '&':
            escaped += "&amp;";
            break;
        case '<':
            escaped += "&lt;";
            break;
        case '>':
            escaped += "&gt;";
            break;
        case '\'':
            escaped += "&apos;";
            break;
        case '"':
            escaped += "&quot;";
            break;
        default:
            escaped += c;
        }
    return escaped;
}

// Puts the content in as it stands. Text that may hold reserved characters has to be escaped
// before it comes here, as makeArgument does for strings.
std::string makeValueElement(const std::string& name, std::string_view content)
{
    return "<" + name + ">" + std::string(content) + "</" + name + ">";
}

// The document has a script for that.
std::string convertObject(ScriptObject object)
{
    using enum CES::CallMode;
    // Both steps run script, in the global object of the context that the object itself belongs
    // to. What they throw leaves here as a CES::Val, which invoke turns into an engine error.
    const CES::Object held(object);
    const CES::Object utilities(CES::GetGlobalObject(held.context()).prop("ScriptBridgeUtils"));
    const CES::Val xml
        = utilities.prop("js2xml").call1(CES::Val::fromObject(held), asExternalEvent);
    return utilities.prop("toXMLString").call1(xml, asExternalEvent).toStdString();
}

// Booleans and null become empty elements, numbers and strings elements with content. An object
// goes through the document's script, so this call can run script and throw.
std::string makeArgument(const XFAScriptValue& value)
{
    using enum XFAScriptValue::Kind;
    switch (value.getKind()) {
    case null:
        return "<null/>";
    case boolean:
        return value.getBoolean() ? "<true/>" : "<false/>";
    case integer:
    case number:
        return makeValueElement("number", value.toString().view());
    case string:
        return makeValueElement("string", escapeXMLCharacters(value.getString().view()));
    case pointer:
        return convertObject(static_cast<ScriptObject>(value.getPointer()));
    default:
        return {};
    }
}

std::string makeRequest(const xqString& function, std::span<const XFAScriptValue> arguments)
{
    std::string request = "<invoke name=\"" + std::string(function.view())
        + "\" returntype=\"javascript\"><arguments>";
    for (const XFAScriptValue& argument : arguments)
        request += makeArgument(argument);
    return request + "</arguments></invoke>";
}

}

// A running call, or a script that holds the exObject, may outlive the field.
class piSWFHandler::FieldLink final : public xqPeerImpl {
public:
    explicit FieldLink(XFAFieldImpl& field)
        : field(&field)
    {
    }
    // From here on getField gives null, which its callers have to expect after any script has run.
    void peerDetached(xqPeerImpl&) override { field = nullptr; }

    XFAFieldImpl* field;
};

piSWFHandler::piSWFHandler(PDAnnot annotation, XFAFieldImpl& field)
    : annotation_(annotation)
    , link_(new FieldLink(field))
{
    // Makes the field tell the link when it goes. Without this the link would keep a dangling
    // pointer.
    field.addPeer(link_.get());
    liveHandlers.push_back(this);
}

piSWFHandler::~piSWFHandler()
{
    std::erase(liveHandlers, this);
    // The field may live longer than the handler, and would otherwise still have the link among
    // its peers.
    link_->unlinkAll();
}

// A null annotation matches nothing, and a handler whose own annotation is no longer valid is
// passed over before the two are compared. The result shares ownership, so the handler lasts
// through the caller's work even if a script drops the exObject.
std::shared_ptr<piSWFHandler> piSWFHandler::findByAnnotation(PDAnnot annotation)
{
    const auto found = std::ranges::find_if(liveHandlers, [&](const piSWFHandler* handler) {
        return annotation && PDModel.isAnnotValid(handler->annotation_)
            && PDModel.annotsEqual(handler->annotation_, annotation);
    });
    return found == liveHandlers.end() ? nullptr : (*found)->weak_from_this().lock();
}

XFAField piSWFHandler::getField() const
{
    return link_->field;
}

// Has to come first in each call that scripts make, since what follows goes through PD3D and uses
// the annotation. The table of host functions is tested before the annotation, and the method's
// name goes into that message.
void piSWFHandler::requireAnnotation(const char* method) const
{
    if (!PD3D)
        ThrowEngineMessage(xqMessage(errCallFailed, method));
    if (!PDModel.isAnnotValid(annotation_))
        ThrowEngineError(errAnnotationGone);
}

void piSWFHandler::setState(const xqString& state)
{
    requireAnnotation("setState");
    // Just the two words are accepted. Another one raises an error before the annotation is
    // touched.
    const bool isActive = state == "activated";
    if (!isActive && state != "deactivated")
        ThrowEngineError(XFAError::wrongArgumentType);
    // Asking for the state that is already there does nothing, so active content isn't activated a
    // second time.
    if (PD3D.isAnnotActive(annotation_) != isActive)
        PD3D.setAnnotActive(annotation_, isActive);
}

XFAScriptValue piSWFHandler::getState()
{
    requireAnnotation("getState");
    return PD3D.isAnnotActive(annotation_) ? "activated" : "deactivated";
}

XFAScriptValue piSWFHandler::invoke(
    const xqString& function, std::span<const XFAScriptValue> arguments)
{
    requireAnnotation("invoke");
    // Inactive content is no error: the script gets an empty expression, and no argument is
    // converted.
    if (!PD3D.isAnnotActive(annotation_))
        return XFAScriptValue::Expression{};

    std::string request;
    try {
        request = makeRequest(function, arguments);
    } catch (const CES::Val&) {
        // An exception from the script that converts an object becomes an engine error that names
        // the function called.
        ThrowEngineMessage(xqMessage(errCallFailed, function));
    }
    requireAnnotation("invoke"); // scripts have run
    // Fetched after the arguments have been converted, as their scripts could have changed what
    // plays there.
    MediaPlayer* const player = PD3D.getPlayer(annotation_);
    if (!player)
        ThrowEngineError(errNoPlayer);
    const char* reply = nullptr;
    // The reply belongs to the player and has to go back to it on each way out, by an error too.
    // The lambda looks at the pointer when it runs, so it sees what the call has set. It runs
    // after the return value has been built from the reply.
    const AtEnd release([&] {
        if (reply)
            player->release(player, reply);
    });
    // A call that succeeds but leaves no reply counts as failed, too.
    if (!player->call(player, request.c_str(), &reply) || !reply)
        ThrowEngineMessage(xqMessage(errCallFailed, function));
    return XFAScriptValue::Expression{xqString(reply)};
}

// Two names are kept for the settings, which live in the field's raw value; the others are taken
// as a path to a function. The return value tells whether the name was dealt with, while the
// result tells the content how it went. So a save that finds no field returns true with a false
// result.
bool piSWFHandler::handleScriptCall(
    PDDoc document, ScriptValue name, ScriptValue arguments, ScriptValue result)
{
    const StScriptContext context(document);
    const std::string function = CES::Val::fromHandle(name, false).toStdString();
    const XFAField field = getField();

    if (constexpr const char* save = "multimedia_saveSettingsString"; function == save) {
        // Set before anything is checked, so that the early returns below report that nothing was
        // saved.
        ESHFT.setBoolResult(result, false);
        const CES::Val list = CES::Val::fromHandle(arguments, false);
        if (!field || list.typeCode() == ScriptType::undefined)
            return true;
        const CES::Val settings = list.at(0).get();
        if (settings.typeCode() == ScriptType::undefined)
            return true;
        // The field and the data bound to it, if there is any, must both permit the change.
        // Otherwise an error is raised and the value stays as it was.
        XFADataNodeImpl* const data = GetXFABoundData(field.get());
        if (!field->checkAncestorPerms() || (data && !data->checkAncestorPerms()))
            ThrowXFAError(XFAError::notAllowed, {save});
        field->setRawValue(xqString(settings.toStdString()));
        ESHFT.setBoolResult(result, true);
        return true;
    }
    if (function == "multimedia_loadSettingsString") {
        if (field)
            ESHFT.setResultValue(result,
                ESHFT.newStringValue(context.get(), true, field->getRawValueText().c_str()));
        else
            ESHFT.setBoolResult(result, false);
        return true;
    }
    return function != "eval" && callField(document, function, arguments, result);
}

bool piSWFHandler::callField(
    PDDoc document, const std::string& path, ScriptValue arguments, ScriptValue result) const
{
    const XFAField field = getField();
    const XFAAppModel appModel = field ? field->getAppModel() : nullptr;
    // Without a field or its model there is nothing to start from, and the result is left
    // untouched.
    if (!appModel)
        return false;
    const XFANode contextBefore = appModel->getContextNode();
    // Puts the former context node back even when the script throws. Without it, later scripts
    // would resolve their names from this field.
    const AtEnd restore([&] { appModel->setContextNode(contextBefore.get()); });
    appModel->setContextNode(field.get());

    const ScriptContext context = ESHFT.getObjectContext(ESHFT.getDocObject(document));
    CES::Object object(GetXFAScriptObject(context, *field, *appModel));
    // A leading "this." is skipped, as the walk starts at the field anyway. Each name before a dot
    // then leads to the next object, and the last one is called on the object reached. For
    // "this.parent.total" the start is 5, the dot at 11 gives "parent", and "total" is called from
    // 12 on.
    std::size_t start = path.starts_with("this.") ? 5 : 0;
    for (std::size_t dot; (dot = path.find('.', start)) != path.npos; start = dot + 1)
        object = CES::Object(object.prop(path.substr(start, dot - start).c_str()));
    const CES::Val answer
        = object.prop(path.c_str() + start)
              .call1(CES::Val::fromHandle(arguments, false), CES::CallMode::asExternalEvent, true);
    ESHFT.setResultValue(result, answer.handle());
    return true;
}

std::shared_ptr<XFAExObjectHandler> MakeSWFHandler(PDAnnot annotation, XFAFieldImpl& field)
{
    return std::make_shared<piSWFHandler>(annotation, field);
}

std::int32_t XFACallSWFWidgetScript(PDDoc document, PDAnnot annotation, ScriptValue name,
    ScriptValue arguments, ScriptValue* result)
{
    const auto handler = piSWFHandler::findByAnnotation(annotation);
    if (!handler)
        return 0;
    // Held across the script, since the document's context is needed again afterwards.
    const xqRef<piDocumentContext> form(FindDocumentContext(document));
    bool isHandled = false;
    // An engine error is reported here and a script's exception discarded, so neither reaches the
    // caller. In both cases isHandled is still false.
    ReportingEngineErrors([&] {
        try {
            isHandled = handler->handleScriptCall(document, name, arguments, *result);
        } catch (const CES::Val&) {
            ESHFT.discardPendingException(ESHFT.getValueContext(*result));
        }
    });
    // Done whether or not the call succeeded, as a script may have changed data before it failed.
    if (form)
        form->applyDataChanges(true);
    return isHandled;
}
