#include "forms/scripts/date_formats.h"

#include "forms/fields/base/script_record.h"

#include <string_view>

TextFormatKind GetTextFieldFormatKind(CPDField& field)
{
    const std::string script = LoadFieldScripts(&field).format.utf8();
    for (const auto& [start, kind] :
        std::initializer_list<std::pair<std::string_view, TextFormatKind>>{
            {"AFDate_Format", TextFormatKind::date},
            {"AFNumber_Format", TextFormatKind::number},
            {"AFPercent_Format", TextFormatKind::number},
            {"AFTime_Format", TextFormatKind::time},
        })
        if (script.starts_with(start))
            return kind;
    return TextFormatKind::general;
}
