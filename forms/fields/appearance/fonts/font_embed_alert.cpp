/*
 * Shows a warning when CanEmbedSysFont refuses a font for editing, with a text of its own for
 * symbolic fonts.
 */
#include "forms/fields/appearance/fonts/font_embed_alert.h"

#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/host/preferences/remembered_alerts.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/pelu_view_user_interface.h"

void ShowFontEmbedAlert(SysFont font, void* owner)
{
    constexpr std::int32_t message = 13, symbolicMessage = 15; // of the host's own strings
    if (CanEmbedSysFont(font, EmbeddingUse::editing))
        return;
    const bool isSymbolic = IsSymbolicSysFont(font);
    CAS::Text text;
    PeluViewUserInterface.getStringById(isSymbolic ? symbolicMessage : message, text.handle());
    // The two kinds are remembered under separate keys, so silencing one alert leaves the other.
    ShowNoteWithDontShowAgain(owner, text,
        isSymbolic ? "Common:FontEmbedSymbolicAlert" : "Common:FontEmbedAlert", warningIcon, false);
}
