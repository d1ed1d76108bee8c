/*
 * Keeps one last key code for the whole process, zero until one is set, and forwards keys to a
 * page view. Enter, carriage return and escape are held back from the view: they clear its
 * document's selection instead, and that only while a text edit is active there.
 */
#include "forms/xfa/client/widgethandler/edit_keys.h"

#include "forms/ui/textedit/text_edit.h"
#include "pellumo/api/pelu_view.h"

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

void ForwardEditKeyToPageView(PageView pageView, PDAnnot, std::uint16_t key, std::int16_t modifiers)
{
    constexpr std::uint16_t enter = 3, carriageReturn = 13, escape = 27;
    if (key != enter && key != carriageReturn && key != escape) {
        PeluView.handleKeyDown(pageView, key, modifiers, 0);
        return;
    }
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    if (FindActiveTextContext(view))
        PeluView.clearSelection(view, true);
}
