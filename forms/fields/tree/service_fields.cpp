/*
 * Recognizes forms and fields of the e-signature service, for callers that hold a type, a
 * dictionary, an annotation or a view. Fields are known by the type that their name gives them,
 * forms by an entry in the form dictionary; the two tests are independent.
 */
#include "forms/fields/tree/service_fields.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

bool IsSivornFieldType(Atom type)
{
    // WithoutServiceTypes changes service types alone, so a difference is the proof; plain "Tx"
    // stays equal and gives false.
    return WithoutServiceTypes(type) != type;
}

bool IsSivornField(CosObj dictionary)
{
    return IsSivornFieldType(GetFieldTypeOfDict(dictionary));
}

bool IsSivornWidget(PDAnnot annotation)
{
    return IsSivornField(PDModel.getAnnotCosObj(annotation));
}

bool IsSivornWidgetInForm(PDAnnot annotation)
{
    return IsSivornForm(Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation)))
        && IsSivornWidget(annotation);
}

bool IsSivornForm(CosDoc document)
{
    bool isMarked = false;
    // If reading fails within tryHost, `isMarked` keeps its false.
    tryHost([&] {
        const CosObj form = GetFormDict(document);
        isMarked = IsDict(form) && IsDict(Cos.getDictEntry(form, "ZRVK_Sivorn"_atom));
    });
    return isMarked;
}

bool IsSivornFormView(ViewDoc view)
{
    return IsSivornForm(PDModel.getCosDoc(PeluView.getPDFDocument(view)));
}

bool IsValueFieldDict(PDDoc document, CosObj dictionary)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    // Without a tree or a field the type becomes Atom::none, and the answer is false.
    const CPDField* field = tree ? GetOrCreateFieldForDict(tree, dictionary, true) : nullptr;
    const Atom type = field ? field->getType() : Atom::none;
    return type == "Tx"_atom || type == "CheckBox"_atom || type == "RadioButton"_atom
        || type == "ComboBox"_atom;
}
