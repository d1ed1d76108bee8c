#pragma once

class PLTSInteractiveContext;

// These do nothing where the content takes no styles.
void ToggleBold(PLTSInteractiveContext& context);
void ToggleItalic(PLTSInteractiveContext& context);
void ToggleUnderline(PLTSInteractiveContext& context);
void ToggleSuperscript(PLTSInteractiveContext& context);
void ToggleSubscript(PLTSInteractiveContext& context);

// The keys of those five commands.
class TextStyleShortcuts {
public:
    TextStyleShortcuts() = default;
    TextStyleShortcuts(const TextStyleShortcuts&) = delete;
    ~TextStyleShortcuts() { remove(); }

    void install(PLTSInteractiveContext& context); // nothing while they are installed
    void remove();

private:
    bool isInstalled_ = false;
};
