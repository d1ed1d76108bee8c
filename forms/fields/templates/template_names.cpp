#include "forms/fields/templates/template_names.h"

#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

namespace {

Atom nameOf(TemplateTree tree)
{
    return tree == TemplateTree::hidden ? "Templates"_atom : "Pages"_atom;
}

PDNameTree findTree(PDDoc document, TemplateTree tree)
{
    PDNameTree found = PDModel.getNameTree(document, nameOf(tree));
    return PDModel.isNameTreeValid(found) ? found : nullptr;
}

bool isOfType(CosObj dictionary, Atom type)
{
    const auto entry = GetDictValueOfType(dictionary, "Type"_atom, CosKind::name);
    return entry && Cos.getNameAtom(*entry) == type;
}

std::vector<FormString> storedForms(const FormString& name)
{
    std::vector<FormString> forms{name.as(FormString::utf16)};
    if (FormString plain = name.as(FormString::pdfText); plain.kind() != FormString::utf16)
        forms.push_back(std::move(plain));
    return forms;
}

bool addName(CosObj name, CosObj value, void* names)
{
    static_cast<std::vector<NamedTemplate>*>(names)->push_back(
        {FormString::fromCosObj(name), value});
    return true;
}

}

CosObj FindTemplateName(PDDoc document, TemplateTree tree, const FormString& name)
{
    PDNameTree names = findTree(document, tree);
    if (names)
        for (const FormString& form : storedForms(name)) {
            const std::string_view bytes = form.bytes();
            CosObj value = PDModel.getNameTreeEntry(
                names, bytes.data(), static_cast<std::int32_t>(bytes.size()));
            const Atom type = tree == TemplateTree::hidden ? "Template"_atom : "Page"_atom;
            if (IsDict(value) && isOfType(value, type))
                return value;
        }
    return Cos.getNullObject();
}

void PutTemplateName(PDDoc document, TemplateTree tree, const FormString& name, CosObj dictionary)
{
    const FormString stored = name.as(FormString::pdfText);
    const std::string_view bytes = stored.bytes();
    CosObj string = Cos.newString(
        PDModel.getCosDoc(document), false, bytes.data(), static_cast<std::int32_t>(bytes.size()));
    PDModel.putNameTreeEntry(PDModel.createNameTree(document, nameOf(tree)), string, dictionary);
}

void RemoveTemplateName(PDDoc document, TemplateTree tree, const FormString& name)
{
    PDNameTree names = findTree(document, tree);
    if (names)
        for (const FormString& form : storedForms(name)) {
            const std::string_view bytes = form.bytes();
            PDModel.removeNameTreeEntry(
                names, bytes.data(), static_cast<std::int32_t>(bytes.size()));
        }
}

std::vector<NamedTemplate> ListTemplateNames(PDDoc document, TemplateTree tree)
{
    std::vector<NamedTemplate> names;
    if (PDNameTree found = findTree(document, tree))
        PDModel.enumerateNameTree(found, hostCallback<addName>(), &names);
    return names;
}
