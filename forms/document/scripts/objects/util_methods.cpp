#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/document/scripts/objects/script_call.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/engine/locale/locale_id.h"
#include "forms/engine/locale/picture.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/script_engine/string_escapes.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/cagg.h"
#include "forms/util/values/pdf_date.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_view.h"

#include <cstdlib>

namespace {

FormString printDayAlone(HostTimeRec time, DateForm form)
{
    if (form == DateForm::display || form == DateForm::localDisplay) {
        time.hour = time.minute = time.second = -1;
        CAS::Text text;
        PeluView.formatDateText(&time, text.handle());
        return FormString::fromText(text.handle());
    }
    return FormatDateByPicture(
        time, FormString::plain(form == DateForm::plain ? "yyyy.mm.dd" : "D:yyyymmdd"));
}

FormString printByNumber(std::int32_t format, ScriptValue date)
{
    constexpr std::int32_t withoutTime = 0x8000;
    CAgg value;
    ScriptValueToCAgg(value, date);
    const auto form = static_cast<DateForm>(format & ~withoutTime);
    if (form < DateForm::pdf || form > DateForm::localDisplay)
        return {};
    return format & withoutTime ? printDayAlone(value.asDate(), form)
                                : FormatPDFDateToFormString(value.asDate(), form);
}

FormString printByXFAPicture(const HostTimeRec& time, const FormString& picture)
{
    const int offset = std::abs(time.zone * 30);
    const std::string value = FormatString("%d%02d%02dT%02d%02d%02d%c%02d%02d", time.year,
        time.month, time.day, time.hour, time.minute, time.second, time.zone < 0 ? '-' : '+',
        offset / 60, offset % 60);
    const auto [text, isMatch]
        = xqPicture::format(GetSystemLocaleName(), value.c_str(), XQStringFromFormString(picture));
    if (!isMatch)
        FailScriptCall(ScriptError::refusedArgument);
    return NewFormStringFromXQString(text);
}

void printd(ScriptCall& call)
{
    ScriptValue format = nullptr, date = nullptr;
    bool isXFAPicture = false;
    call.parse({{"cFormat", format, Parameter::required}, {"oDate", date, Parameter::required},
        {"bXFAPicture", isXFAPicture}});
    if (ESHFT.getValueType(format) == ScriptType::number)
        return call.answer(printByNumber(ESHFT.toInt(format), date));

    const FormString picture = ScriptValueToText(format);
    HostTimeRec time;
    if (!ScriptDateToTimeRec(date, time))
        FailScriptCall(ScriptError::wrongType, "oDate");
    call.reportHostErrorsAs(ScriptError::refusedArgument);
    call.answer(isXFAPicture ? printByXFAPicture(time, picture)
                             : DecodeScriptStringEscapes(FormatDateByPicture(time, picture)));
}

ScriptValue onlyArgument(const ScriptCall& call)
{
    if (ESHFT.getArrayLength(call.arguments()) > 1)
        FailScriptCall(ScriptError::refusedArgument);
    return GetScriptElement(call.arguments(), 0);
}

void xmlToSpans(ScriptCall& call)
{
    const CAS::Text xml = ScriptValueToText(onlyArgument(call)).toText();
    const CAS::Cab cabinet = CAS::Cab::create();
    bool isRead = false;
    tryHost([&] { isRead = CoreTool.parseRichTextXML(xml.handle(), cabinet.handle()); });
    if (!isRead)
        FailScriptCall(ScriptError::failed, "Error parsing xml input");
    CAgg spans;
    spans.setFromCab(cabinet.handle());
    CAggToScriptValue(call.value(), spans);
}

void spansToXML(ScriptCall& call)
{
    const ScriptValue argument = onlyArgument(call);
    if (ESHFT.getValueType(argument) != ScriptType::object)
        return;
    CAgg spans;
    ScriptValueToCAgg(spans, argument);
    const CAS::Text xml = CAS::Text::own(CoreTool.writeRichTextXML(spans.toCab().handle()));
    call.answer(FormString::fromText(xml.handle()));
}

constexpr ScriptMember utilMembers[] = {
    Method<xmlToSpans>("xmlToSpans"), Method<spansToXML>("spansToXML"), Method<printd>("printd")};

}

void RegisterUtilMethods(ScriptContext, ScriptObject util)
{
    DefineScriptMembers(util, utilMembers);
}
