/*
 * Tells in sentences which form entries have changed since a signature was made. The signed state
 * is the beginning of the document's file up to the end of what that signature covers; it is
 * opened as a document of its own, and its field values are compared with the present ones. Each
 * difference that a person could have seen goes into one of two lists, filled in or changed.
 */
#include "pellumo/security/entries_since.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/xfa.h"
#include "pellumo/model/model.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/field_values.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/support/whole_file.h"

namespace pellumo::security {
namespace {

// An empty text here means no entry, which decides between the two lists below; a button that is
// "Off" counts as such. A secret is only named by its kind, so its content never gets into the
// sentences.
std::string describe(const FieldValues::Field& field)
{
    if (field.text.empty() || field.text == "Off")
        return "";
    return field.secret      ? std::string{"a "} + field.secret
        : field.item.empty() ? field.text
                             : field.item;
}

void add(std::string& list, const std::string& name, const std::string& value)
{
    // Gives lists such as "Name" (Ann), "City" (Bonn, now Paris).
    list += (list.empty() ? "\"" : ", \"") + name + "\" (" + value + ")";
}

}

std::string describeEntriesSince(PDDoc document, CosObj signatureField)
{
    const HostFile source = model::getDocFile(document);
    const std::string file = source ? readWholeFile(source) : "";
    const auto end = static_cast<std::size_t>(endOfSigned(signatureOf(signatureField)));
    const FieldValues present{document};
    std::string filled, changed;
    const auto compare = [&](PDDoc signedDocument) {
        for (const auto& [name, change] : FieldValues{signedDocument}.changesUntil(present)) {
            const auto& [line, before, now, isOfPage] = change;
            const std::string was = describe(before), is = describe(now);
            // Leaves out what is no entry of a person's, what has the same value in another
            // notation, and fields that were hidden then and still are.
            if (isOfPage || now.isFixed || before.isFixed || now.isPushButton
                || isSameValue(before.text, now.text) || !(before.isShown || now.isShown))
                continue;
            if (was.empty() && !is.empty())
                add(filled, name, is);
            else if (!was.empty())
                add(changed, name, was + ", now " + (is.empty() ? "empty" : is));
        }
    };
    // Only a view into the file's bytes, which therefore have to stay until the comparison is
    // over.
    const std::string_view asSigned = std::string_view{file}.substr(0, end);
    XFA&& XFA.isXFADocument(document) ? useOpenedForm(asSigned, compare)
                                      : useOpened(asSigned, compare);
    // Names and entries come from the document and may hold marks that turn the direction of
    // writing, which would reorder the sentence around them.
    return escapeDirectionMarks((filled.empty() ? "" : "Filled in since then: " + filled + '.')
        + (filled.empty() || changed.empty() ? "" : " ")
        + (changed.empty() ? "" : "Changed since then: " + changed + '.'));
}

}
