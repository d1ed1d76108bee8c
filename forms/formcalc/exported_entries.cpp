/*
 * Runs a FormCalc script for callers of an exported function table: the result or error text goes
 * to their callback, and the return value is 0 or the error's number.
 */
#include "forms/formcalc/exported_entries.h"

#include "forms/engine/base/exceptions.h"
#include "forms/formcalc/engine.h"
#include "forms/host/tables/exported_entries.h"

namespace {

std::int32_t runFormCalc(
    const char* script, void (*receive)(const char* text, void* clientData), void* clientData)
{
    const auto report = [&](const xqString& text, std::uint16_t messageId) {
        receive(text.c_str(), clientData);
        // An error without a number becomes -1, as 0 would tell the caller that the script
        // succeeded.
        return messageId ? messageId : -1;
    };
    const auto reportException = [&](const xqException& exception) {
        exception.resolveMessageTexts();
        const xqExMessageRecord& message = exception.getMessage(0);
        return report(message.text, message.id);
    };
    try {
        FormCalcEngine engine;
        engine.setScriptText(script);
        if (engine.compile(false, true, false))
            engine.run(false, true);
        const CalcValue& result = engine.getResult();
        if (result.isError())
            return report(result.text(), result.messageId());
        // A missing result arrives as a null pointer, which the callback can tell from an empty
        // text.
        receive(result.isMissing() ? nullptr : result.text().c_str(), clientData);
        return 0;
    } catch (const xqException& exception) {
        return reportException(exception);
    } catch (const std::bad_alloc&) {
        return reportException(xqExMemory());
    }
}

}

void ExportFormCalcEntries()
{
    exportEntry(FormCalc.run, runFormCalc);
}
