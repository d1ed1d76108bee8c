#pragma once

#include "forms/fields/textedit/editor/text_attributes.h"
#include "forms/host/resources/ui_string_ids.h"

#include <span>

class PLTSInteractiveContext;

// These do nothing where the content takes no styles.
void ToggleBold(PLTSInteractiveContext& context);
void ToggleItalic(PLTSInteractiveContext& context);
void ToggleUnderline(PLTSInteractiveContext& context);
void ToggleSuperscript(PLTSInteractiveContext& context);
void ToggleSubscript(PLTSInteractiveContext& context);

struct TextStyleCommand {
    const char* name; // of its menu item
    UIStringId title;
    char key;
    std::int16_t modifiers;
    TextAttributeId attribute;
    void (*toggle)(PLTSInteractiveContext& context);
};
std::span<const TextStyleCommand> GetTextStyleCommands(); // those five

// Their keys. They act on the edit of the document in front, whoever has installed them: edits
// overlap, and the host removes the latest shortcut of a key, not one's own.
class TextStyleShortcuts {
public:
    TextStyleShortcuts() = default;
    TextStyleShortcuts(const TextStyleShortcuts&) = delete;
    ~TextStyleShortcuts() { remove(); }

    void install(); // nothing while they are installed
    void remove();

private:
    bool isInstalled_ = false;
};
