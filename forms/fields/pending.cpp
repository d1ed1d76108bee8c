#include "forms/fields/field.h"
#include "forms/fields/field_types.h"
#include "forms/fields/page_templates.h"
#include "forms/fields/widget.h"

// The fields of documents are not known yet.

bool InitPageTemplates()
{
    return true;
}
void PageTemplatesCommand(void*) { }
bool PageTemplatesEnabled(void*)
{
    return false;
}

// A field of any type is known by its name and its entries; what the types add isn't there yet.

#define FIELD_OF_TYPE(newField)                                                                    \
    std::unique_ptr<CPDField> newField(                                                            \
        CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)                         \
    {                                                                                              \
        return std::make_unique<CPDField>(tree, dictionary, fullName);                             \
    }
FIELD_OF_TYPE(NewRadioField)
#undef FIELD_OF_TYPE
