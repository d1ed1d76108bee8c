#pragma once

#include "forms/tools/dialogs/properties/field_property_panel.h"

#include <memory>

// The tabs of the properties of fields, ready to be attached to an inspector.

using NewPropertyPanel = std::unique_ptr<CFieldPropertyPanel>();

NewPropertyPanel NewGeneralPanel;
NewPropertyPanel NewAppearancePanel;
NewPropertyPanel NewPositionPanel;

NewPropertyPanel NewTextOptionsPanel;
NewPropertyPanel NewComboBoxOptionsPanel;
NewPropertyPanel NewListBoxOptionsPanel;
NewPropertyPanel NewCheckBoxOptionsPanel;
NewPropertyPanel NewRadioButtonOptionsPanel;
NewPropertyPanel NewButtonOptionsPanel;
NewPropertyPanel NewBarcodeOptionsPanel;

// These show one widget's field.
NewPropertyPanel NewFormatPanel;
NewPropertyPanel NewValidatePanel;
NewPropertyPanel NewCalculatePanel;
NewPropertyPanel NewSelectionChangePanel;
NewPropertyPanel NewSignedPanel;
NewPropertyPanel NewBarcodeValuePanel;
NewPropertyPanel NewBarcodeSecurityPanel;
