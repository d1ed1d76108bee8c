/*
 * Runs a node's script and turns an ordinary failure into a value and, where wanted, an error in
 * the model. evaluateScript picks the handler by content type, opens a ScriptRun and calls
 * runAndLog, which also writes the script log when that is open. ScriptRun sets the activity, the
 * count of running scripts and the context node, and puts them back at the end, so scripts may
 * start other scripts. The IsXFA functions answer from that activity and count.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/trace_log.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/running_script.h"
#include "forms/xfa/dom/script/script_handler.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <utility>

namespace {

constexpr std::ptrdiff_t mostLinesInMessage = 24;

// "application/x-javascript" gives "javascript" and an empty type gives "formcalc"; a type without
// the prefix is taken whole.
xqString languageOf(const xqString& contentType)
{
    constexpr std::string_view prefix = "application/x-";
    if (contentType.isEmpty())
        return "formcalc"_xq;
    return contentType.view().starts_with(prefix) ? contentType.substring(prefix.size())
                                                  : contentType;
}

void logMessage(std::uint16_t messageId, std::initializer_list<std::string_view> parameters)
{
    WriteScriptLog(MakeXFAError(messageId, parameters).getMessage(0).text);
}

XFAActivityCode runningActivity = XFAActivityCode::none;
int runningScripts = 0; // one inside the other

// While a script runs, its node is the context and its time is counted.
class ScriptRun {
public:
    // Members are initialized in the order of their declaration, so appModel_ must stay ahead of
    // contextBefore_, which reads it. The old context has to be fetched before the body sets the
    // new one.
    ScriptRun(XFANodeImpl& node, XFAActivityCode activity)
        : appModel_(node.getAppModel())
        , activityBefore_(std::exchange(runningActivity, activity))
        , contextBefore_(appModel_ ? appModel_->getContextNode() : nullptr)
        , isTimed_(IsTraceEnabled())
    {
        ++runningScripts;
        if (appModel_)
            appModel_->setContextNode(&node);
        if (isTimed_)
            StartTimingCounter(TimingCounter::scriptsOnly);
    }
    ~ScriptRun()
    {
        // This goes by the value from the start, so that start and stop stay paired even if
        // tracing is switched meanwhile.
        if (isTimed_)
            StopTimingCounter(TimingCounter::scriptsOnly);
        if (appModel_)
            appModel_->setContextNode(contextBefore_.get());
        runningActivity = activityBefore_;
        --runningScripts;
    }
    ScriptRun(const ScriptRun&) = delete;

private:
    XFAAppModel appModel_;
    XFAActivityCode activityBefore_;
    XFANode contextBefore_;
    bool isTimed_;
};

XFAScriptValue runAndLog(
    XFAScriptHandler& handler, XFANodeImpl& node, const xqString& script, XFAActivityCode activity)
{
    const xqString locale = node.resolveLocaleName();
    if (!IsScriptLogOpen())
        return handler.execute(script, locale, activity);
    logMessage(XFAError::scriptPlace,
        {handler.getLanguage(), script, node.getSOMExpression(),
            XFAScriptHandler::getActivityName(activity)});
    const auto start = std::chrono::steady_clock::now();
    // A script that throws leaves its place in the log, but no result or time.
    XFAScriptValue result = handler.execute(script, locale, activity);
    const auto time = std::chrono::duration_cast<std::chrono::milliseconds>(
        std::chrono::steady_clock::now() - start);
    logMessage(XFAError::scriptResult, {result.toString()});
    logMessage(XFAError::scriptTime, {std::to_string(time.count())});
    WriteScriptLog("\n");
    return result;
}

}

bool IsXFAScriptRunning()
{
    return runningScripts > 0;
}

bool IsXFAFormTakingShape()
{
    using enum XFAActivityCode;
    constexpr std::array shaping{calculate, calcProperty, initialize, ready, docReady, indexChange};
    return std::ranges::find(shaping, runningActivity) != shaping.end();
}

bool IsXFAFormOpeningScript()
{
    return runningActivity == XFAActivityCode::initialize
        || runningActivity == XFAActivityCode::ready
        || runningActivity == XFAActivityCode::docReady;
}

XFAScriptValue XFANodeImpl::evaluateScript(
    const xqString& script, const xqString& contentType, XFAActivityCode activity, XFAReport report)
{
    // A script may remove this node, and both node and model are still needed for the messages
    // below.
    const XFANode held(this);
    const XFAModel model(&requireModel());
    const xqString language = languageOf(contentType);
    XFAScriptHandler* handler = model->getScriptHandler(language);
    if (!handler) {
        model->addError(MakeXFAError(
            XFAError::unknownScriptLanguage, {language, getSOMExpression()}, xfaWarning));
        return {};
    }

    // It stands outside the try block, so the context and the activity are put back only after the
    // handlers have made their messages.
    const ScriptRun run(*this, activity);
    try {
        return runAndLog(*handler, *this, script, activity);
    } catch (const xqExFull& cause) {
        if (cause.getFirstMessageId() == EngineError::internal)
            throw;
        if (report == XFAReport::yes || handler->referencesResolved()) {
            // With up to 24 line breaks the script is quoted in full; from 25 on, "..." stands for
            // it.
            const bool isLong = std::ranges::count(script.view(), '\n') > mostLinesInMessage;
            xqExFull error = MakeXFAError(XFAError::scriptFailed,
                {language, getSOMExpression(), isLong ? "..." : script.view()}, xfaWarning);
            error.appendMessages(cause, true);
            model->addError(error);
        }
        // The caller gets the error as the script's value, not as an exception.
        return cause;
    } catch (const xqExMemory& cause) {
        ThrowXFAError(
            XFAError::scriptFailed, {language, getSOMExpression(), script, cause.getMessageText()});
    }
}
