#pragma once

#include "forms/util/strings/form_string.h"

// Page templates: pages with a name, of which new pages are made. A visible template is a page of
// its document; a hidden one is kept outside the pages. A hidden template is found before a visible
// one of the same name.

// The dictionary of the page or of the hidden template; the null object when there is none.
CosObj FindTemplate(PDDoc document, const FormString& name, bool* isVisible = nullptr);
bool IsTemplateVisible(PDDoc document, const FormString& name);
bool IsPageDict(CosObj dictionary);

// The hidden ones come first. Null past the end.
FormString GetTemplateNameAt(PDDoc document, std::int32_t index);
std::int32_t CountTemplates(PDDoc document);

FormString GetPageTemplateName(PDPage page); // null for a page that is no template

// What follows answers false, and changes nothing, when it can't be done.

// Makes the page a template, under this name instead of any other.
bool SetPageTemplateName(PDDoc document, const FormString& name, PDPage page);
bool RemoveTemplateName(PDDoc document, const FormString& name);

// A document keeps one page at least. What is shown again becomes the last page.
bool HideTemplate(PDDoc document, const FormString& name);
bool ShowTemplate(PDDoc document, const FormString& name);
// True also when there was nothing to do.
bool SetTemplateVisible(PDDoc document, const FormString& name, bool visible);

// Names go when their pages are deleted.
bool InitPageTemplates(); // false ends the plug-in's start

// Menu item "Page Templates"
void PageTemplatesCommand(void* clientData);
bool PageTemplatesEnabled(void* clientData);
