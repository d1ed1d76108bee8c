#include "forms/scripts/format_settings.h"

#include "forms/fields/base/script_record.h"
#include "forms/host/resources/ui_strings.h"

namespace {

// Takes one piece after the other out of a script call.
class CallReader {
public:
    explicit CallReader(const CAS::Text& call)
        : call_(call)
    {
    }

    // What stands between the next two delimiters. False when it isn't there.
    bool take(const char* before, const char* after, CAS::Text& piece)
    {
        const auto text = [](const char* bytes) { return CAS::Text::fromBytes(bytes); };
        const std::int32_t end = call_.splitAtLength(offset_, text(before), text(after), piece);
        if (end)
            offset_ = end;
        return end != 0;
    }
    std::int32_t takeNumber(const char* before, std::int32_t otherwise)
    {
        CAS::Text piece;
        return take(before, ",", piece) ? piece.toInt() : otherwise;
    }

private:
    const CAS::Text& call_;
    std::int32_t offset_ = 0;
};

}

NumberFormatSettings ParseNumberFormatScript(const FieldScripts& scripts)
{
    NumberFormatSettings settings;
    CAS::Text thousandsSeparator;
    LoadUIStringByIndex(IDS_THOUSANDS_SEPARATOR, thousandsSeparator.handle());
    settings.separatorStyle = thousandsSeparator.utf8().starts_with(",") ? 0 : 2;

    CallReader call{scripts.format};
    settings.decimals = static_cast<std::int16_t>(call.takeNumber("(", settings.decimals));
    settings.separatorStyle = call.takeNumber("", settings.separatorStyle);
    settings.negativeStyle = call.takeNumber("", settings.negativeStyle);
    call.takeNumber("", 0); // not used by any format
    call.take("\"", "\",", settings.currency);
    return settings;
}
