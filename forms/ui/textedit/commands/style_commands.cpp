/*
 * Holds one table of five text styles, from which both the commands and their shortcuts come. A
 * key press calls run with the context as a bare pointer, run calls the public toggle, and that
 * goes through toggleStyle to ToggleAttribute. The context given to install must therefore live
 * until remove, which the destructor of TextStyleShortcuts also calls.
 */
#include "forms/ui/textedit/commands/style_commands.h"

#include "forms/host/tables/host_calls.h"
#include "forms/ui/textedit/commands/attribute_access.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// The test for plain content stands here once, so that menu and keys obey it alike.
void toggleStyle(PLTSInteractiveContext& context, TextAttributeId id)
{
    if (context.getContentKind() != PLTSInteractiveContext::plainContent)
        ToggleAttribute(context, id);
}

// Gives a toggle the signature of a host procedure; the pointer must be the context that was
// registered.
template <void (*toggle)(PLTSInteractiveContext&)> void run(void* context)
{
    toggle(*static_cast<PLTSInteractiveContext*>(context));
}

constexpr TextStyleCommand commands[] = {
    {"PLTS_Bold", IDS_BOLD, 'b', commandKey, TextAttributeId::bold, run<ToggleBold>},
    {"PLTS_Italic", IDS_ITALIC, 'i', commandKey, TextAttributeId::italic, run<ToggleItalic>},
    {"PLTS_Underline", IDS_UNDERLINE, 'u', commandKey, TextAttributeId::underline,
        run<ToggleUnderline>},
    {"PLTS_Superscript", IDS_SUPERSCRIPT, '+', commandKey | shiftKey, TextAttributeId::superscript,
        run<ToggleSuperscript>},
    {"PLTS_Subscript", IDS_SUBSCRIPT, '=', commandKey, TextAttributeId::subscript,
        run<ToggleSubscript>},
};

}

void ToggleBold(PLTSInteractiveContext& context)
{
    toggleStyle(context, TextAttributeId::bold);
}

void ToggleItalic(PLTSInteractiveContext& context)
{
    toggleStyle(context, TextAttributeId::italic);
}

void ToggleUnderline(PLTSInteractiveContext& context)
{
    toggleStyle(context, TextAttributeId::underline);
}

void ToggleSuperscript(PLTSInteractiveContext& context)
{
    toggleStyle(context, TextAttributeId::superscript);
}

void ToggleSubscript(PLTSInteractiveContext& context)
{
    toggleStyle(context, TextAttributeId::subscript);
}

std::span<const TextStyleCommand> GetTextStyleCommands()
{
    return commands;
}

void TextStyleShortcuts::install(PLTSInteractiveContext& context)
{
    // The flag is set before anything is registered, because remove does nothing while it is false
    // and has to work after a failure halfway.
    if (std::exchange(isInstalled_, true))
        return;
    const std::int32_t error = tryHost([&] {
        for (const TextStyleCommand& command : commands) {
            PeluViewUserInterface.registerShortcut(
                command.key, command.modifiers, makeCallback(command.toggle), &context);
        }
    });
    if (error)
        remove(); // those that were registered would outlive the context
}

void TextStyleShortcuts::remove()
{
    if (std::exchange(isInstalled_, false)) {
        // Shortcuts are withdrawn by key and modifiers, so these must be the same pairs that
        // install used.
        for (const TextStyleCommand& command : commands)
            PeluViewUserInterface.unregisterShortcut(command.key, command.modifiers);
    }
}
