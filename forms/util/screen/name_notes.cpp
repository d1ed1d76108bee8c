#include "forms/util/screen/name_notes.h"

#include "forms/util/screen/alerts.h"

void ShowNoteWithNames(void* owner, const CAS::Text& message, const std::set<std::u16string>& names)
{
    if (names.empty())
        return;
    std::u16string lines{message.units()};
    std::size_t room = 20;
    for (const std::u16string& name : names) {
        lines += u'\n';
        if (room-- == 0) {
            lines += u'\u2026';
            break;
        }
        lines += name;
    }
    CAS::Text text;
    text.setFromUnicode(lines);
    ShowNoteText(owner, text);
}
