/*
 * Decides whether typed text is to be read as a number, a date or time, or plain text, from the
 * XFA node when there is one and else from the category of the field's scripts.
 */
#include "forms/fields/base/typed_format.h"

#include "forms/fields/base/field.h"
#include "forms/fields/base/script_record.h"
#include "forms/host/tables/atoms.h"
#include "forms/xfa/dom/queries/node_paths.h"

TypedFormat GetTypedFormat(CPDField& field)
{
    if (const XFANode node = field.getXFANode(true)) {
        const XFATag kind = GetXFATag(GetXFAChoice(node, XFATag::ui));
        return kind == XFATag::numericEdit ? TypedFormat::number
            : kind == XFATag::dateTimeEdit ? TypedFormat::dateOrTime
                                           : TypedFormat::text;
    }
    // Without trigger actions there is no script to read, which spares loading four of them.
    if (IsNull(field.getDict()) || !Cos.dictHasKey(field.getDict(), "AA"_atom))
        return TypedFormat::text;
    const Atom kind = LoadFieldScripts(&field).category;
    return kind == "Number"_atom || kind == "Percent"_atom ? TypedFormat::number
        : kind == "Date"_atom || kind == "Time"_atom       ? TypedFormat::dateOrTime
                                                           : TypedFormat::text;
}
