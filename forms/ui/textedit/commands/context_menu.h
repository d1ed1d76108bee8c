#pragma once

#include "forms/host/values/text.h"

#include <deque>
#include <functional>

class PLTSInteractiveContext;
struct MenuItemDescription;

// The menu for a place in edited text, for one showing.
class TextEditContextMenu {
public:
    explicit TextEditContextMenu(PLTSInteractiveContext& context);
    TextEditContextMenu(const TextEditContextMenu&) = delete;
    ~TextEditContextMenu();

    // Runs what the person chooses. The edit may be over afterwards.
    void popUp(PageView pageView, std::int32_t x, std::int32_t y);

private:
    PLTSInteractiveContext& context_;
};
