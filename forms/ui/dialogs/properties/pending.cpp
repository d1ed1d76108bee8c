/*
 * Defines the factories of the property tabs so that each returns null, which leaves its caller
 * without a panel to show.
 */
#include "forms/ui/dialogs/properties/panels.h"

// These tabs don't exist yet.

#define NO_PANEL(name)                                                                             \
    std::unique_ptr<CFieldPropertyPanel> name()                                                    \
    {                                                                                              \
        return nullptr;                                                                            \
    }

// Each use is a complete function definition. When a tab gets its real factory, its line here has
// to go, or the name would be defined twice.
NO_PANEL(NewGeneralPanel)
NO_PANEL(NewAppearancePanel)
NO_PANEL(NewPositionPanel)
NO_PANEL(NewTextOptionsPanel)
NO_PANEL(NewComboBoxOptionsPanel)
NO_PANEL(NewListBoxOptionsPanel)
NO_PANEL(NewCheckBoxOptionsPanel)
NO_PANEL(NewRadioButtonOptionsPanel)
NO_PANEL(NewFormatPanel)
NO_PANEL(NewValidatePanel)
NO_PANEL(NewCalculatePanel)
NO_PANEL(NewSelectionChangePanel)
NO_PANEL(NewSignedPanel)
