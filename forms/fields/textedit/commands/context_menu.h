#pragma once

#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/text.h"

#include <deque>
#include <functional>

class PLTSInteractiveContext;
struct MenuItemDescription;

// The menu for a place in edited text, for one showing.
class TextEditContextMenu {
public:
    explicit TextEditContextMenu(PLTSInteractiveContext& context)
        : context_(context)
    {
    }
    TextEditContextMenu(const TextEditContextMenu&) = delete;

    // Runs what the person chooses. The edit may be over afterwards.
    void popUp(PageView pageView, std::int32_t x, std::int32_t y);

private:
    // What an item does, and its tests. None of them runs once the edit is not the current one.
    struct Item {
        std::function<void()> action;
        std::function<bool()> enabled;
        std::function<bool()> marked;
        TextEditContextMenu* owner = nullptr;
    };

    bool isCurrent() const;
    void addItem(Menu menu, MenuItemDescription description, Item item);
    void addItem(const char* name, UIStringId title, Item item);
    void addItemAroundWord(const char* name, UIStringId before, UIStringId after, Item item);
    void describeProcedures(MenuItemDescription& description, Item item);
    template <class Entry> Item tellingSpeller(const Entry& entry); // of the word
    void addSubmenu(const char* menuName, const char* name, UIStringId title,
        const std::function<void(Menu)>& fill);

    void build(std::int32_t x, std::int32_t y);
    bool findWord(std::int32_t x, std::int32_t y);
    void addSuggestions();
    void addDictionaryItems(bool isMisspelled);
    void addUndoItems();
    void addClipboardItems();
    void addTextStyleSubmenu();
    void addTextDirectionSubmenu();
    void addDigitItems();
    void addLinkItems();
    void openHyperlink();
    void runSpellingDialog();
    static bool replaceMisspelling(
        HostText replacement, std::int32_t start, std::int32_t end, void* menu);

    PLTSInteractiveContext& context_;
    ViewDoc view_ = nullptr;
    Menu menu_ = nullptr; // while it is built and shown
    std::deque<Item> items_;
    CAS::Text word_; // under the pointer
    std::uint32_t wordStart_ = 0;
    std::uint32_t wordEnd_ = 0;
    bool isSpellOn_ = false;
    bool runsSpellingDialog_ = false; // once the menu has closed
};
