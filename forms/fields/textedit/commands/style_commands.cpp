#include "forms/fields/textedit/commands/style_commands.h"

#include "forms/fields/textedit/commands/attribute_access.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

void toggleStyle(PLTSInteractiveContext& context, TextAttributeId id)
{
    if (context.getContentKind() != PLTSInteractiveContext::plainContent)
        ToggleAttribute(context, id);
}

void runInFrontEdit(void* command)
{
    PLTSInteractiveContext* context = FindActiveTextContext(PeluView.getActiveViewDoc());
    if (context && context->allowsRichText())
        static_cast<const TextStyleCommand*>(command)->toggle(*context);
}

constexpr TextStyleCommand commands[] = {
    {"PLTS_Bold", IDS_BOLD, 'b', commandKey, TextAttributeId::bold, ToggleBold},
    {"PLTS_Italic", IDS_ITALIC, 'i', commandKey, TextAttributeId::italic, ToggleItalic},
    {"PLTS_Underline", IDS_UNDERLINE, 'u', commandKey, TextAttributeId::underline, ToggleUnderline},
    {"PLTS_Superscript", IDS_SUPERSCRIPT, '+', commandKey | shiftKey, TextAttributeId::superscript,
        ToggleSuperscript},
    {"PLTS_Subscript", IDS_SUBSCRIPT, '=', commandKey, TextAttributeId::subscript, ToggleSubscript},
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

void TextStyleShortcuts::install()
{
    if (std::exchange(isInstalled_, true))
        return;
    const std::int32_t error = tryHost([&] {
        for (const TextStyleCommand& command : commands) {
            PeluViewUserInterface.registerShortcut(command.key, command.modifiers,
                hostCallback<runInFrontEdit>(), const_cast<TextStyleCommand*>(&command));
        }
    });
    if (error)
        remove();
}

void TextStyleShortcuts::remove()
{
    if (std::exchange(isInstalled_, false)) {
        for (const TextStyleCommand& command : commands)
            PeluViewUserInterface.unregisterShortcut(command.key, command.modifiers);
    }
}
