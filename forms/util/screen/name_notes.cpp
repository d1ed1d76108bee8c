/*
 * Joins names into text for the user and cuts long lists short, either as lines under a note or as
 * part of a sentence.
 */
#include "forms/util/screen/name_notes.h"

#include "forms/util/screen/alerts.h"

#include <algorithm>

void ShowNoteWithNames(void* owner, const CAS::Text& message, const std::set<std::u16string>& names)
{
    if (names.empty())
        return;
    std::u16string lines{message.units()};
    std::size_t room = 20;
    for (const std::u16string& name : names) {
        lines += u'\n';
        // Twenty names use up the room; a twenty-first puts an ellipsis on its own line and ends
        // the loop.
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

std::string ListInSentence(std::size_t count, std::size_t mostNamed,
    const std::function<std::string(std::size_t index)>& nameOf)
{
    std::string list;
    for (std::size_t i = 0; i < std::min(count, mostNamed); ++i)
        list += (i ? ", " : "") + nameOf(i);
    if (count > mostNamed)
        list += " and " + std::to_string(count - mostNamed) + " more";
    return list;
}
