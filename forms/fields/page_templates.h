#pragma once

bool InitPageTemplates(); // false ends the plug-in's start

// Menu item "Page Templates"
void PageTemplatesCommand(void* clientData);
bool PageTemplatesEnabled(void* clientData);
