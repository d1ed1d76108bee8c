/*
 * Builds the menu for a right click in a text that is being edited, shows it and carries out what
 * is chosen. popUp finds the word under the pointer, adds the items that the word, the context and
 * the preferences allow, and shows the menu; the spelling dialog comes last. The host calls each
 * item back through a pointer to an entry in items_, and the entry acts only while the same
 * context is still being edited. Character positions are kept for the context, while the speller
 * counts UTF-16 units, so its offsets are converted on the way in.
 */
#include "forms/fields/textedit/commands/context_menu.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/above/palette_commands.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/textedit/commands/attribute_access.h"
#include "forms/fields/textedit/commands/property_handler.h"
#include "forms/fields/textedit/commands/style_commands.h"
#include "forms/fields/textedit/editor/speller_text.h"
#include "forms/fields/textedit/editor/undo_recorder.h"
#include "forms/fields/textedit/services/pelu_interactive_context.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/util/screen/menu_items.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/spell.h"
#include "pellumo/api/speller_private.h"
#include "pellumo/api/web_link.h"

namespace {

constexpr std::int32_t atTheEnd = 9999;
constexpr std::size_t mostSuggestions = 5;

Menu newMenuNamed(const char* name)
{
    return PeluView.newMenu(CAS::Text::fromBytes(name).handle(), name, extensionID);
}

// Appends a copy of an item of the menu bar, once it has been adapted.
template <class Adapt> void addCopyOfHostItem(Menu menu, const char* name, Adapt adapt)
{
    const MenuItem original = PeluView.acquireMenuItem(PeluView.getMenubar(), name);
    const AtEnd releaseOriginal([&] { PeluView.releaseMenuItem(original); });
    // The adaptation is made to a copy, so the item in the menu bar stays as it is. Both
    // references are given back on every way out, even when adapt throws.
    const MenuItem copy = PeluView.copyMenuItem(original);
    if (!copy)
        return;
    const AtEnd releaseCopy([&] { PeluView.releaseMenuItem(copy); });
    adapt(copy);
    PeluView.addMenuItem(menu, copy, atTheEnd);
}

// The enabled test of items that are shown but can't be chosen.
bool never(void*)
{
    return false;
}

std::vector<CAS::Text> fetchSuggestions(ViewDoc view, const CAS::Text& word)
{
    char** list = nullptr;
    std::int32_t count = 0;
    Spell.getSuggestions(view, SpellerTextOf(word).c_str(), &list, &count);
    // The list and its strings belong to the caller. All count entries are freed, though no more
    // than mostSuggestions of them are read.
    const AtEnd freeAll([&] {
        std::for_each_n(list, count, SafeFree);
        SafeFree(list);
    });
    std::vector<CAS::Text> suggestions;
    // Empty entries are dropped after the cut, so five entries with an empty one among them give
    // four suggestions.
    for (const char* entry : std::span{list, std::min<std::size_t>(count, mostSuggestions)}) {
        if (CAS::Text text = CAS::Text::fromBytes(entry); !text.isEmpty())
            suggestions.push_back(std::move(text));
    }
    return suggestions;
}

bool needsUTF16(const CAS::Text& text)
{
    // PDF text that PDFDocEncoding can't express is written as UTF-16 and begins with this byte
    // order mark.
    return text.getBytes(CAS::TextFormat::pdf).starts_with("\xFE\xFF");
}

}

void TextEditContextMenu::popUp(PageView pageView, std::int32_t x, std::int32_t y)
{
    constexpr char name[] = "PeluTextEditMenu";
    view_ = PeluView.getPageViewDoc(pageView);
    // Read once, so that one menu treats its word alike throughout, even if the setting changes
    // meanwhile.
    isSpellOn_ = context_.isSpellCheckOn();
    {
        // Gives the menu back at the end of this block, before the spelling dialog runs, and also
        // when building has failed. A menu that failed halfway isn't shown.
        const AtEnd release([&] { PeluView.releaseMenu(std::exchange(menu_, nullptr)); });
        const std::int32_t error = tryHost([&] {
            if ((menu_ = newMenuNamed(name)))
                build(x, y);
        });
        if (menu_ && !error)
            PeluView.popUpMenu(pageView, menu_, x, y);
    }
    // The menu item only sets the flag. By now the edit may be over, so isCurrent is asked again.
    if (runsSpellingDialog_ && isCurrent())
        runSpellingDialog();
}

bool TextEditContextMenu::isCurrent() const
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    // Compares nothing but the address of the context, so the question can be put after that
    // context has gone.
    return view && !PeluView.isViewDocDead(view) && FindActiveTextContext(view) == &context_;
}

void TextEditContextMenu::describeProcedures(MenuItemDescription& description, Item item)
{
    // Each procedure gets its item through this test. Once the edit is over the action does
    // nothing, and the item reads as disabled and unmarked.
    static constexpr auto current = [](void* data) {
        auto* item = static_cast<Item*>(data);
        return item->owner->isCurrent() ? item : nullptr;
    };
    description.execute = [](void* data) {
        if (current(data))
            current(data)->action();
    };
    // The host gets a test only where the item has one; a wrapper around an empty function would
    // throw when it is called.
    if (item.enabled)
        description.enabled = [](void* data) { return current(data) && current(data)->enabled(); };
    if (item.marked)
        description.marked = [](void* data) { return current(data) && current(data)->marked(); };
    item.owner = this;
    // The host keeps this address, so items_ must not move its entries as it grows, and this
    // object has to outlive the menu's callbacks.
    description.clientData = &items_.emplace_back(std::move(item));
}

void TextEditContextMenu::addItem(Menu menu, MenuItemDescription description, Item item)
{
    describeProcedures(description, std::move(item));
    description.position = atTheEnd;
    AddMenuItemFromDescription(menu, description);
}

void TextEditContextMenu::addItem(const char* name, UIStringId title, Item item)
{
    addItem(menu_, {.titleId = title, .name = name}, std::move(item));
}

void TextEditContextMenu::addItemAroundWord(
    const char* name, UIStringId before, UIStringId after, Item item)
{
    // The word stands between two pieces of translated text, as in: Add "helo" to Dictionary.
    CAS::Text title = CAS::Text::concat(MakeUIStringText(before), word_);
    title.append(MakeUIStringText(after));
    addItem(menu_, {.title = title.handle(), .name = name}, std::move(item));
}

// The rest of the menu does without one that fails.
void TextEditContextMenu::addSubmenu(
    const char* menuName, const char* name, UIStringId title, const std::function<void(Menu)>& fill)
{
    tryHost([&] {
        const Menu submenu = newMenuNamed(menuName);
        if (!submenu)
            return;
        // The submenu is filled before it is attached, and this reference to it is released in
        // either case.
        const AtEnd release([&] { PeluView.releaseMenu(submenu); });
        fill(submenu);
        AddMenuItemFromDescription(
            menu_, {.titleId = title, .name = name, .submenu = submenu, .position = atTheEnd});
    });
}

void TextEditContextMenu::build(std::int32_t x, std::int32_t y)
{
    // Has to come first: it sets word_ and its range, which the items below depend on. A
    // misspelled word gets its suggestions at the top of the menu, any other its dictionary items
    // further down.
    const bool isMisspelled = findWord(x, y);
    if (isSpellOn_ && isMisspelled && !word_.isEmpty())
        addSuggestions();
    addUndoItems();
    AddMenuSeparator(menu_, atTheEnd);
    addClipboardItems();
    if (CanShowVariationsPalette(view_)) {
        AddMenuSeparator(menu_, atTheEnd);
        addItem("Forms_Variations", IDS_VARIATIONS_MENU, {[] { ShowVariationsPaletteCommand(); }});
    }
    if (!isMisspelled && !word_.isEmpty())
        addDictionaryItems(false);

    const bool isRich = context_.allowsRichText();
    const bool hasStyles
        = isRich && context_.getContentKind() != PLTSInteractiveContext::plainContent;
    const bool hasDirections = isRich && PeluView.getBoolPref("Intl", "RTLUI", false);
    const bool hasDigits = context_.allowsDigitChoice();
    // One separator serves all three groups and is left out when none of them follows, so the menu
    // doesn't end in a line.
    if (hasStyles || hasDirections || hasDigits)
        AddMenuSeparator(menu_, atTheEnd);
    if (hasStyles)
        addTextStyleSubmenu();
    if (hasDirections)
        addTextDirectionSubmenu();
    if (hasDigits)
        addDigitItems();
    if (isRich && context_.getContentKind() == PLTSInteractiveContext::richContent
        && context_.allowsLinks())
        addLinkItems();
}

// True when it is marked as misspelled.
bool TextEditContextMenu::findWord(std::int32_t x, std::int32_t y)
{
    const bool isMisspelled = context_.getMisspelledWordAt(x, y, word_, wordStart_, wordEnd_);
    if (word_.isEmpty())
        return isMisspelled;
    if (isSpellOn_) {
        std::int32_t start = 0, end = 0;
        // The speller cuts off what isn't part of the word and answers in UTF-16 units. For
        // "(helo)" at characters 1 to 7 it gives 1 and 5, so the range becomes 2 to 6.
        Spell.trimWord(SpellerTextOf(word_).c_str(), &start, &end);
        // The end is worked out first, because both offsets count from the old wordStart_. The
        // other way round, the end in that example would be 7.
        wordEnd_ = wordStart_ + CharIndexOfUnit(word_.units(), end);
        wordStart_ += CharIndexOfUnit(word_.units(), start);
        // The letters are copied to a string of their own before word_, which they come from, is
        // overwritten.
        word_.setFromUnicode(std::u16string{word_.units().substr(start, end - start)});
    } else if (needsUTF16(word_)) {
        word_.clear();
    }
    return isMisspelled;
}

void TextEditContextMenu::addSuggestions()
{
    const std::vector<CAS::Text> suggestions = fetchSuggestions(view_, word_);
    if (suggestions.empty()) {
        AddMenuItemFromDescription(menu_,
            {.titleId = IDS_PDTE_SPELL_NO_SUGGESTIONS,
                .name = "Spell_No_Suggestions",
                .position = atTheEnd,
                .enabled = never});
    }
    // If a suggestion can't be added, the items after this block are still built.
    tryHost([&] {
        for (const CAS::Text& suggestion : suggestions) {
            // The item keeps its own copy of the suggestion, since the vector is gone by the time
            // it is chosen.
            addItem(menu_, {.title = suggestion.handle()}, {[this, suggestion] {
                context_.replaceRange(suggestion, wordStart_, wordEnd_);
                // Replacing text can end the edit, so the context is used again only if it is
                // still the current one.
                if (isCurrent())
                    context_.refreshSpelling();
            }});
        }
    });
    AddMenuSeparator(menu_, atTheEnd);
    addItem("PDTE_Spell_IgnoreAll", IDS_PDTE_SPELL_IGNORE_ALL, tellingSpeller(Spell.ignoreWord));
    addDictionaryItems(true);
    AddMenuSeparator(menu_, atTheEnd);
}

// The entry is held by reference and called when the item is chosen, so it must be a member of a
// lasting function table and not a temporary. The spelling marks are refreshed only when the
// speller reports success.
template <class Entry>
TextEditContextMenu::Item TextEditContextMenu::tellingSpeller(const Entry& entry)
{
    return {[this, &entry] {
        if (entry(view_, SpellerTextOf(word_).c_str()))
            context_.refreshSpelling();
    }};
}

void TextEditContextMenu::addDictionaryItems(bool isMisspelled)
{
    // Looking up needs the web link table, a host that offers it and a context that doesn't hide
    // it. It works without spelling, and is then the only dictionary item.
    const bool looksUp
        = WebLink && PeluViewUserInterface.isLookUpAvailable() && !context_.hidesLookUp();
    if (isSpellOn_ && isMisspelled) {
        addItemAroundWord("PDTE_Spell_Add", IDS_PDTE_SPELL_ADD1, IDS_PDTE_SPELL_ADD2,
            tellingSpeller(SpellerPrivateHFT.addUserWord));
    }
    if (isSpellOn_ || looksUp)
        AddMenuSeparator(menu_, atTheEnd);
    if (isSpellOn_ && !isMisspelled) {
        addItemAroundWord("PDTE_Spell_Remove", IDS_PDTE_SPELL_REMOVE1, IDS_PDTE_SPELL_REMOVE2,
            tellingSpeller(SpellerPrivateHFT.removeUserWord));
    }
    if (isSpellOn_) {
        // The dialog can't run from inside the menu, so the choice is only noted here and popUp
        // acts on it later.
        addItem("PDTE_Spell_Dialog", IDS_PDTE_SPELL_DIALOG,
            {[this] { runsSpellingDialog_ = true; },
                [this] { return context_.getCharCount() > 0; }});
    }
    if (looksUp) {
        addItemAroundWord("PDTE_Spell_Lookup", IDS_PDTE_SPELL_LOOKUP1, IDS_PDTE_SPELL_LOOKUP2,
            {[this] { PeluViewUserInterface.lookUpWord(word_.handle()); }});
    }
}

// Undo and redo reach no further back than the edit.
void TextEditContextMenu::addUndoItems()
{
    UndoRecord undo = nullptr, redo = nullptr;
    // Asks for records of this type alone. Without one, the host's item might offer to undo
    // something done outside the edit, so the copy is disabled and gets a neutral title. With one,
    // the copy keeps the host's title, such as "Undo Typing".
    PeluView.getTopUndoRedo(view_, &undo, &redo, textEditUndoType);
    const auto add = [&](const char* name, UndoRecord record, UIStringId title) {
        addCopyOfHostItem(menu_, name, [&](MenuItem copy) {
            if (record)
                return;
            PeluView.setMenuItemEnabledTest(copy, makeCallback(never), nullptr);
            PeluView.setMenuItemTitle(copy, MakeUIStringText(title).handle());
        });
    };
    add("Undo", undo, IDS_UNDO_MENU_ITEM);
    add("Redo", redo, IDS_REDO_MENU_ITEM);
}

void TextEditContextMenu::addClipboardItems()
{
    using Context = PLTSInteractiveContext;
    const auto add = [&](const char* name, void (Context::*command)(), bool (Context::*test)()) {
        MenuItemDescription own;
        // The description is never turned into an item. It only carries the wrapped procedures and
        // their data over to the copy, which thus keeps the host's title and shortcut but acts on
        // this context.
        describeProcedures(own, {std::bind(command, &context_), std::bind(test, &context_)});
        addCopyOfHostItem(menu_, name, [&](MenuItem copy) {
            PeluView.setMenuItemExecute(copy, makeCallback(own.execute), own.clientData);
            PeluView.setMenuItemEnabledTest(copy, makeCallback(own.enabled), own.clientData);
        });
    };
    add("Cut", &Context::cut, &Context::canCut);
    add("Copy", &Context::copy, &Context::canCopy);
    add("Paste", &Context::paste, &Context::canPaste);
    add("Clear", &Context::clear, &Context::canClear);
    AddMenuSeparator(menu_, atTheEnd);
    add("SelectAll", &Context::selectAll, &Context::canSelectAll);
}

void TextEditContextMenu::addTextStyleSubmenu()
{
    addSubmenu("PeluTextEditMenu_TextStyle", "PLTS_TextStyle", IDS_TEXTSTYLE, [&](Menu submenu) {
        // The items hold references to these entries, so the table must outlive the menu.
        for (const TextStyleCommand& style : GetTextStyleCommands()) {
            addItem(submenu,
                {.titleId = style.title,
                    .name = style.name,
                    .shortcut = style.key,
                    .modifiers = static_cast<std::uint16_t>(style.modifiers)},
                {.action = [this, &style] { style.toggle(context_); },
                    .marked = [this, &style] { return IsAttributeOn(context_, style.attribute); }});
        }
        AddMenuSeparator(submenu, atTheEnd);
        addItem(submenu, {.titleId = IDS_CLEARFORMATTING, .name = "PLTS_ClearFormat"},
            {[this] { context_.clearFormatting(); },
                [this] { return context_.getCharCount() > 0; }});
    });
}

void TextEditContextMenu::addTextDirectionSubmenu()
{
    constexpr TextAttributeId id = TextAttributeId::paragraphDirection;
    addSubmenu(
        "PXTEMenu_TextDirection", "PLTS_TextDirection", IDS_TEXTDIRECTION, [&](Menu submenu) {
            const auto add = [&](const char* name, UIStringId title, std::int8_t direction) {
                addItem(submenu, {.titleId = title, .name = name},
                    {.action
                        = [this, direction] { context_.setAttribute(id, {.code = direction}); },
                        .marked
                        = [this, direction] { return HasAttributeCode(context_, id, direction); }});
            };
            add("PLTS_LeftToRight", IDS_LEFTTORIGHT, TextAttributeValue::leftToRight);
            add("PLTS_RightToLeft", IDS_RIGHTTOLEFT, TextAttributeValue::rightToLeft);
        });
}

void TextEditContextMenu::addDigitItems()
{
    // Other kinds of context have no handler.
    auto* const own = dynamic_cast<PLTSPeluInteractiveContext*>(&context_);
    // Two items, first the digits 0 to 9 and then the native ones.
    for (const bool isNative : {false, true}) {
        const char32_t zero = isNative ? context_.getNativeDigitZero() : U'0';
        CAS::Text sample, title = MakeUIStringText(IDS_DIGITS);
        // U+206F asks for nominal digit shapes, so that the sample isn't redrawn with other digits
        // to suit the text around it.
        sample.setFromUnicode(u"\u206F0123456789");
        // Moves each digit by the distance between the two zeros: with U+0660 as the zero, 1
        // becomes U+0661. For the first item nothing changes.
        sample.convertDigits(u'0', static_cast<char16_t>(zero));
        title.replaceCString("%s", sample);
        const auto choose = [own, zero] {
            if (own)
                own->setAttribute(TextAttributeId::digits, {.digitZero = zero});
        };
        const auto isChosen = [own, isNative] {
            // Any zero other than U+0030 counts as native, so exactly one of the two items is
            // marked. In another kind of context neither is, and choosing them does nothing.
            return own && (own->getHandler().getDigitZero() != U'0') == isNative;
        };
        addItem(menu_, {.title = title.handle(), .name = "PLTS_Digits"},
            {.action = choose, .marked = isChosen});
    }
}

void TextEditContextMenu::addLinkItems()
{
    const Item edit{[this] { ShowLinkPage(view_); }};
    AddMenuSeparator(menu_, atTheEnd);
    // Without a link there is just the item that makes one; the others need an address to work on.
    if (context_.getLinkAddress().isEmpty())
        return addItem("PDTE_Hyperlink", IDS_PDTE_HYPERLINK, edit);
    addItem("PDTE_Edit_Hyperlink", IDS_PDTE_EDIT_HYPERLINK, edit);
    addItem(
        "PDTE_Select_Hyperlink", IDS_PDTE_SELECT_HYPERLINK, {[this] { context_.selectLink(); }});
    addItem("PDTE_Open_Hyperlink", IDS_PDTE_OPEN_HYPERLINK, {[this] { openHyperlink(); }});
    addItem("PDTE_Copy_Hyperlink", IDS_PDTE_COPY_HYPERLINK, {[this] { context_.copyLink(); }});
    addItem(
        "PDTE_Remove_Hyperlink", IDS_PDTE_REMOVE_HYPERLINK, {[this] { context_.removeLink(); }});
}

void TextEditContextMenu::openHyperlink()
{
    const CAS::Text address = context_.getLinkAddress();
    if (address.isEmpty())
        return;
    CAS::Cab question = CAS::Cab::create();
    question.putText("URL", address);
    // The host is asked with the address in hand, and the link is opened only if it agrees and the
    // web link table is there.
    if (PeluViewUserInterface.openURLWithParams(
            PeluView.getPDFDocument(view_), 0, question.handle())
        && WebLink)
        WebLink.openURL(view_, address.getBytesCopy(CAS::TextFormat::userInterface).c_str(), 0);
}

void TextEditContextMenu::runSpellingDialog()
{
    const CAS::Text text = context_.getText();
    // For rich text the speller reports each correction to replaceMisspelling, which changes a
    // range and leaves the styles around it. Plain text has no styles to lose and is replaced as a
    // whole below.
    if (context_.allowsRichText())
        return Spell.checkRichTextDialog(
            view_, text.handle(), hostCallback<replaceMisspelling>(), this);
    std::uint16_t status = 0;
    const HostMemory<char> corrected{
        Spell.checkTextDialog(view_, SpellerTextOf(text).c_str(), &status)};
    // No text or a cancelled dialog leaves the field as it was. The edit may have ended while the
    // dialog was open, hence the last test.
    if (corrected && status != spellingCancelled && isCurrent())
        context_.setText(CAS::Text::fromBytes(corrected.get()));
}

bool TextEditContextMenu::replaceMisspelling(
    HostText replacement, std::int32_t start, std::int32_t end, void* data)
{
    auto& menu = *static_cast<TextEditContextMenu*>(data);
    if (!menu.isCurrent())
        return false;
    // Taken before the change, because the speller's offsets refer to this text and the check at
    // the end needs its length. If "helo" becomes "right" in a text of 15 units, the new length is
    // 16, and 16 + 4 equals 15 + 5. A field that refuses the change stays at 15, the sums differ,
    // and the result is false.
    const CAS::Text text = menu.context_.getText();
    const CAS::Text correction = CAS::Text::fromTextHandle(replacement);
    menu.context_.replaceRange(
        correction, CharIndexOfUnit(text.units(), start), CharIndexOfUnit(text.units(), end));
    // After one that the field has refused or cut, the speller's offsets would hit other letters.
    return menu.isCurrent()
        && menu.context_.getText().utf16Length() + (end - start)
        == text.utf16Length() + correction.utf16Length();
}
