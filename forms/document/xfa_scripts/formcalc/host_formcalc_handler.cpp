/*
 * Runs FormCalc in an open document, adding to the general handler the viewer's permission to run
 * scripts, its limits, its console and its access to the web. execute wraps the base version: it
 * may refuse first, and afterwards it sorts out errors and thrown text and applies the data
 * changes. During a script the engine calls back into checkCancel and, for Get, Put and Post, into
 * the three methods at the end, which share request.
 */
#include "forms/document/xfa_scripts/formcalc/host_formcalc_handler.h"

#include "forms/document/net/host_protocol.h"
#include "forms/document/net/http_message.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_scripts/events/script_events.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "pellumo/api/eshft.h"
#include "system/user_cancel.h"

namespace {

// The preference decides only when the script engine's functions are lacking or don't allow
// scripting for this document.
bool isScriptingWanted(PDDoc document)
{
    return (ESHFT && ESHFT.isDocScriptingAllowed(document))
        || PeluView.getBoolPref("JSPrefs", "EnableJS", true);
}

// Makes a JavaScript literal, in which the text can neither end the string nor break the line: a"b
// becomes "a\"b". Going byte by byte keeps UTF-8 intact, since its longer sequences have no byte
// below 0x80.
std::string stringLiteral(std::string_view text)
{
    std::string literal = "\"";
    for (const char byte : text) {
        if (byte == '\n' || byte == '\r')
            literal += byte == '\n' ? "\\n" : "\\r";
        else
            literal.append(byte == '"' || byte == '\\' ? "\\" : "") += byte;
    }
    return literal + '"';
}

void showThrownText(PDDoc document, const xqString& text)
{
    const xqString message = MakeXFAError(XFAError::formScriptFailed, {text}).getMessage(0).text;
    RunScriptFromXQString(
        document, xqString("event.value=app.alert({cMsg:" + stringLiteral(message) + "});"));
}

// An address of another kind gives an error value before the protocol is touched. actingFor lives
// until send has returned, so the whole exchange is done in the name of the document.
template <class Request> CalcValue request(PDDoc document, const xqString& url, Request send)
{
    if (!IsWebAddress(url))
        return CalcValue::makeError(xqMessage(EngineError::notSupported, url));
    piProtocol& protocol = GetHostProtocol();
    const piProtocol::ActingFor actingFor(protocol, document);
    return CalcValue::makeText(send(protocol));
}

}

piFormCalcScriptHandler::piFormCalcScriptHandler(piDocumentContext& form)
    : XFAFormCalcScriptHandler(*form.getAppModel())
    , form_(form)
{
}

// The constructor takes no monitor, so it has to be handed over separately.
std::unique_ptr<XFAScriptHandler> piFormCalcScriptHandler::clone() const
{
    auto copy = std::make_unique<piFormCalcScriptHandler>(form_);
    copy->setMonitor(getMonitor());
    return copy;
}

XFAScriptValue piFormCalcScriptHandler::execute(
    const xqString& script, const xqString& locale, XFAActivityCode activity)
{
    // Stands before all else, since the script may close the document. A predicate that may not
    // run gives false, so it selects nothing.
    const XFAScriptRun run(form_, isScriptingWanted(form_.getDocument()));
    if (!run)
        return activity == XFAActivityCode::predicate ? false : run.refusal(activity);

    XFAScriptValue result;
    try {
        result = XFAFormCalcScriptHandler::execute(script, locale, activity);
    } catch (const xqExFull& error) {
        // Only a scriptError in a form without the v34Scripting flag ends at the console, leaving
        // the result empty. A cancel, a row refusal and the errors of other forms go on to the
        // caller.
        if (error.getFirstMessageId() != XFAError::scriptError
            || form_.hasTemplateFlag(XFACompatibilityFlag::v34Scripting))
            throw;
        xqString text = error.getMessageText();
        text.trimTrailingSpace();
        ESHFT.printToConsole(std::string("FormCalc Script Failed\n").append(text.view()).c_str());
    }
    // Also reached after an error that went to the console; run has cleared the last output by
    // then, so the data changes made before the error are applied. The document is asked for
    // again, as the script may have closed it.
    if (getLastOutput().isEmpty())
        form_.applyDataChanges(true);
    else if (form_.getDocument())
        showThrownText(form_.getDocument(), xqString(getLastOutput()));
    return result;
}

bool piFormCalcScriptHandler::checkCancel()
{
    return os::checkUserCancel() || ESHFT.isScriptOverLimit();
}

CalcValue piFormCalcScriptHandler::get(const xqString& url)
{
    return request(form_.getDocument(), url, [&](piProtocol& protocol) {
        const ProtocolResponse reply = protocol.fetch(url);
        return DecodeReply(reply.body, reply.contentType);
    });
}

CalcValue piFormCalcScriptHandler::put(
    const xqString& url, const xqString& data, const xqString& encoding)
{
    return request(form_.getDocument(), url, [&](piProtocol& protocol) {
        protocol.postData(EncodeBody(data, encoding), url);
        return xqString::getEmpty();
    });
}

CalcValue piFormCalcScriptHandler::post(const xqString& url, const xqString& header,
    const xqString& data, const xqString& contentType, const xqString& encoding)
{
    return request(form_.getDocument(), url, [&](piProtocol& protocol) {
        return SendTextRequest(protocol, url, header, data, contentType, encoding);
    });
}
