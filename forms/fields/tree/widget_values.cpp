#include "forms/fields/tree/widget_values.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"

#include <string>
#include <vector>

std::string GetDrawnContent(CosObj widget)
{
    const CosObj looks = Cos.getDictEntry(widget, "AP"_atom);
    const auto normal
        = IsDict(looks) ? GetDictValueOfType(looks, "N"_atom, CosKind::stream) : std::nullopt;
    return normal ? std::string{FormString::fromCosObj(*normal).bytes()} : "";
}

bool DrawsText(std::string_view content, const FormString& text)
{
    const std::string bytes{text.as(FormString::pdfDocEncoding).bytes()};
    std::string escaped;
    AppendPDFString(escaped, bytes);
    for (const std::string& written : {escaped, '(' + bytes + ')', '<' + toHex(bytes) + '>'})
        if (content.find(written) != content.npos)
            return true;
    return false;
}

void TakeValueFromWidgets(CosObj field)
{
    std::vector<CosObj> widgets;
    for (const CosObj kid : GetArrayItems(Cos.getDictEntry(field, "Kids"_atom)))
        if (IsDict(kid) && IsWidgetDict(kid) && !Cos.dictHasKey(kid, "T"_atom)
            && Cos.dictHasKey(kid, "V"_atom))
            widgets.push_back(kid);
    const PDDoc document = PDModel.docFromCosDoc(Cos.getObjectDoc(field));
    if (widgets.empty() || GetFieldTypeOfDict(field) == "Sig"_atom || HasXFAForm(document))
        return;

    // The page shows the newer value. Where a program has since changed the field alone, that is
    // the field's own.
    const CosObj own = Cos.getDictEntry(field, "V"_atom);
    CosObj newer = Cos.getNullObject();
    for (const CosObj widget : widgets) {
        const CosObj value = Cos.getDictEntry(widget, "V"_atom);
        if (IsBlankValue(own) ? !IsBlankValue(value)
                              : !CosObjectsEquivalent(value, own)
                    && !(Cos.getObjectType(own) == CosKind::string
                        && DrawsText(GetDrawnContent(widget), FormString::fromCosObj(own))))
            if (IsNull(newer) || IsBlankValue(Cos.getDictEntry(newer, "V"_atom)))
                newer = widget;
    }
    const DocFlagsGuard openingIsNoChange{document};
    if (!IsNull(newer)) {
        CopyDictEntry(newer, "V"_atom, field, true);
        for (const Atom outdated : {"I"_atom, "RV"_atom})
            Cos.removeDictEntry(field, outdated);
    }
    for (const CosObj widget : widgets)
        for (const Atom key : {"V"_atom, "I"_atom})
            Cos.removeDictEntry(widget, key);
}
