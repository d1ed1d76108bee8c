#include "pellumo/model/model.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "system/clock.h"

#include <cstdio>
#include <cstring>
#include <ctime>

namespace pellumo::ui {

const char* getAppLanguage()
{
    return "ENU"; // the texts of this host are English
}

std::int32_t getUIEncoding()
{
    return model::getHostEncoding();
}

char* formatDateString(const HostTimeRec* time)
{
    constexpr std::size_t size = 64;
    char* string = static_cast<char*>(support::allocMemory(size));
    if (!string)
        raiseError(errOutOfMemory);
    std::snprintf(string, size, "%04d-%02d-%02d %02d:%02d:%02d", time->year, time->month, time->day,
        time->hour, time->minute, time->second);
    return string;
}

void formatDateText(const HostTimeRec* time, HostText text)
{
    char* string = formatDateString(time);
    setUTF8(text, string);
    support::freeMemory(string);
}

void getCurrentTimeRec(HostTimeRec* record)
{
    const std::time_t seconds = os::now();
    std::tm time{};
    localtime_r(&seconds, &time);
    const auto field = [](long value) { return static_cast<std::int16_t>(value); };
    *record = {field(time.tm_year + 1900), field(time.tm_mon + 1), field(time.tm_mday),
        field(time.tm_hour), field(time.tm_min), field(time.tm_sec), 0, field(time.tm_wday),
        field(time.tm_gmtoff / (30 * 60))};
}

}
