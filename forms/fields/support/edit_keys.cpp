#include "forms/fields/support/edit_keys.h"

#include "forms/fields/textedit/text_edit.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <unicode/uchar.h>

namespace {

std::uint16_t lastKey = 0;

}

void SetLastEditKey(std::uint16_t key)
{
    lastKey = key;
}

std::uint16_t GetLastEditKey()
{
    return lastKey;
}

bool BeginsEdit(std::uint16_t key, std::int16_t modifiers)
{
    const bool isCommand = modifiers & (optionKey | commandKey | controlKey);
    return !isCommand
        && (key >= spaceKey || key == backspaceKey || key == leftKey || key == rightKey
            || key == homeKey || key == endKey);
}

void BeepForDroppedText(std::u16string_view typed, std::u16string_view taken)
{
    if (taken.empty() && std::ranges::any_of(typed, [](char16_t unit) { return u_isalnum(unit); }))
        PeluView.beep(0);
}

void ForwardEditKeyToPageView(PageView pageView, std::uint16_t key, std::int16_t modifiers)
{
    if (key != enterKey && key != returnKey && key != escapeKey) {
        PeluView.handleKeyDown(pageView, key, modifiers, 0);
        return;
    }
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    if (FindActiveTextContext(view))
        PeluView.clearSelection(view, true);
}
