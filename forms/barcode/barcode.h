#pragma once

bool InitBarcodeKeyMaster(); // false ends the plug-in's start
void ReleaseBarcodeKeyMaster();
void RegisterBarcodeScriptGlue();
