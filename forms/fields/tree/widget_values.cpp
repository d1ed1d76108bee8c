#include "forms/fields/tree/widget_values.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/content_scanner.h"
#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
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

namespace {

bool isBlank(char character)
{
    return static_cast<unsigned char>(character) <= ' ';
}

std::size_t countDrawnLetters(std::string_view content)
{
    std::size_t letters = 0;
    for (ContentScanner scanner{content}; scanner.next();) {
        const std::string_view token = scanner.token();
        if (token.starts_with('(')) {
            for (std::size_t i = 1; i + 1 < token.size(); ++i, ++letters)
                if (token[i] == '\\')
                    i += token[i + 1] >= '0' && token[i + 1] <= '7' ? 3 : 1;
                else if (isBlank(token[i]))
                    --letters;
        } else if (token.starts_with('<') && !token.starts_with("<<")) {
            letters += token.size() / 2 - 1;
        }
    }
    return letters;
}

// Of two texts of which one goes on where the other ends, or begins before it, the page has the
// lines of the shorter one in any case.
bool showsFirst(std::string_view content, const FormString& first, const FormString& second)
{
    const std::string one{first.as(FormString::pdfDocEncoding).bytes()},
        other{second.as(FormString::pdfDocEncoding).bytes()};
    if (one.find(other) == one.npos && other.find(one) == other.npos)
        return DrawsText(content, first);
    const auto farFrom = [drawn = static_cast<std::ptrdiff_t>(countDrawnLetters(content))](
                             const std::string& text) {
        return std::abs(std::count_if(text.begin(), text.end(), std::not_fn(isBlank)) - drawn);
    };
    return farFrom(one) < farFrom(other);
}

}

CosObj TakeValueFromWidgets(CosObj field)
{
    std::vector<CosObj> widgets;
    for (const CosObj kid : GetArrayItems(Cos.getDictEntry(field, "Kids"_atom)))
        if (IsDict(kid) && IsWidgetDict(kid) && !Cos.dictHasKey(kid, "T"_atom)
            && Cos.dictHasKey(kid, "V"_atom))
            widgets.push_back(kid);
    const PDDoc document = PDModel.docFromCosDoc(Cos.getObjectDoc(field));
    if (widgets.empty() || GetFieldTypeOfDict(field) == "Sig"_atom || HasXFAForm(document))
        return Cos.getNullObject();

    // The page shows the newer value. Where a program has since changed the field alone, that is
    // the field's own.
    const CosObj own = Cos.getDictEntry(field, "V"_atom);
    CosObj newer = Cos.getNullObject();
    for (const CosObj widget : widgets) {
        const CosObj value = Cos.getDictEntry(widget, "V"_atom);
        if (IsBlankValue(own) ? !IsBlankValue(value)
                              : !CosObjectsEquivalent(value, own)
                    && !(Cos.getObjectType(own) == CosKind::string
                        && showsFirst(GetDrawnContent(widget), FormString::fromCosObj(own),
                            FormString::fromCosObj(value))))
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
    return newer;
}

namespace {

// An emptied widget is left with its background and border, which nobody would draw anew.
void forgetText(CosObj widget)
{
    const std::string content = GetDrawnContent(widget);
    const std::size_t begin = content.find("/Tx BMC"), end = content.rfind("EMC");
    if (begin == content.npos || end == content.npos || end < begin) {
        Cos.removeDictEntry(widget, "AP"_atom);
        return;
    }
    const CosDoc document = Cos.getObjectDoc(widget);
    const CosObj look = Cos.getDictEntry(Cos.getDictEntry(widget, "AP"_atom), "N"_atom);
    const CosObj bare
        = NewContentStream(document, content.substr(0, begin) + content.substr(end + 3));
    for (const Atom key :
        {"Type"_atom, "Subtype"_atom, "BBox"_atom, "Matrix"_atom, "Resources"_atom})
        CopyDictEntry(look, key, bare);
    const CosObj looks = Cos.newDictionary(document, false, 1);
    Cos.putDictEntry(looks, "N"_atom, bare);
    Cos.putDictEntry(widget, "AP"_atom, looks);
}

}

void ForgetOlderLooks(CosObj field, CosObj newer)
{
    const Atom type = WithoutServiceTypes(GetFieldTypeOfDict(field));
    if (type != "Tx"_atom && type != "ComboBox"_atom && type != "ListBox"_atom)
        return;
    const CosObj value = Cos.getDictEntry(field, "V"_atom);
    const DocFlagsGuard openingIsNoChange{PDModel.docFromCosDoc(Cos.getObjectDoc(field))};
    for (const CosObj widget : GetArrayItems(Cos.getDictEntry(field, "Kids"_atom))) {
        if (widget == newer || !IsDict(widget) || !IsWidgetDict(widget)
            || Cos.dictHasKey(widget, "T"_atom))
            continue;
        if (IsBlankValue(value))
            forgetText(widget);
        else if (Cos.getObjectType(value) != CosKind::string
            || !DrawsText(GetDrawnContent(widget), FormString::fromCosObj(value)))
            Cos.removeDictEntry(widget, "AP"_atom);
    }
}
