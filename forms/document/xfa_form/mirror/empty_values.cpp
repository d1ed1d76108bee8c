/*
 * Gives an empty string as value to the text fields and combo boxes that have none, unless the
 * document holds a signed field.
 */
#include "forms/document/xfa_form/mirror/empty_values.h"

#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"

void NoteEmptyXFAFields(PDDoc document)
{
    CPDFieldTree* const tree = HasSignedField(document) ? nullptr : GetAllFields(document, true);
    if (!tree)
        return;
    const DocFlagsGuard unchanged(document);
    tree->forEachField(true, [](CPDField* field) {
        const Atom type = field->getType();
        // Passwords and file selections are text fields too, but are left without a value.
        const bool isText
            = type == "Tx"_atom && !(field->getFlags() & (flagPassword | flagFileSelect));
        // Parents are asked as well: an empty value on the field itself would hide the one it
        // inherits.
        if ((isText || type == "ComboBox"_atom)
            && IsNull(GetInheritedEntry(field->getDict(), "V"_atom)))
            Cos.putDictEntry(field->getDict(), "V"_atom,
                NewStringObject(Cos.getObjectDoc(field->getDict()), ""));
        return true;
    });
}
