#pragma once

#include "forms/util/strings/form_string.h"

#include <vector>

// The two name trees that hold a document's page templates. Files have the names in either encoding
// of PDF strings, whatever their characters; both are looked up.
enum class TemplateTree { hidden, visible };

// The null object when the tree doesn't have the name, or has something else under it.
CosObj FindTemplateName(PDDoc document, TemplateTree tree, const FormString& name);
void PutTemplateName(PDDoc document, TemplateTree tree, const FormString& name, CosObj dictionary);
void RemoveTemplateName(PDDoc document, TemplateTree tree, const FormString& name);

struct NamedTemplate {
    FormString name;
    CosObj dictionary; // the null object once the page is deleted
};
std::vector<NamedTemplate> ListTemplateNames(PDDoc document, TemplateTree tree);
