#pragma once

// Each registers the FieldEditHandler of one type of field.

void RegisterTextEditHandler();
void RegisterComboEditHandler();
void RegisterListBoxEditHandler();
void RegisterButtonEditHandler();
void RegisterRadioButtonEditHandler();
void RegisterCheckBoxEditHandler();
void RegisterSignatureEditHandler();
void RegisterBarcodeEditHandler(); // a copy of that of text fields, which must be there
