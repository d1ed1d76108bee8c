#pragma once

#include "forms/host/dialogkit/views/input_views.h"
#include "forms/host/values/text.h"

#include <list>

// A text entry beside a button whose menu offers texts for it. It owns both views.
struct CTextMenuCombo {
    // Hears of every preset that is chosen and every text that is typed.
    using ChangeProc = void (*)(void* data, HostText text);
    struct MenuEntry {
        CAS::Text text;
        CTextMenuCombo* combo;
    };

    CTextMenuCombo(HostView parent, ItemId entryCode, ItemId buttonCode, bool entryFollowsState);
    ~CTextMenuCombo();
    CTextMenuCombo(const CTextMenuCombo&) = delete;
    CTextMenuCombo& operator=(const CTextMenuCombo&) = delete;

    std::list<MenuEntry> menuEntries;
    CAVTextEditView textEntry;
    CAVPropertyButtonView menuButton;
    ChangeProc changeProc = nullptr;
    void* changeData = nullptr;
    const bool entryFollowsState; // or else the entry is never enabled, and only shows the choice
};

void AddComboPreset(CTextMenuCombo& combo, HostText text);
void SetComboChangeProc(CTextMenuCombo& combo, CTextMenuCombo::ChangeProc proc, void* data);
void SetComboState(CTextMenuCombo& combo, bool enabled);
void GetComboText(const CTextMenuCombo& combo, HostText text);
void SetComboText(CTextMenuCombo& combo, HostText text);
