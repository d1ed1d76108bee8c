/*
 * Lists the form fields that were empty in what a given signature covers and hold something now.
 * The file's bytes up to the end of the signed part are opened as a document of their own, whose
 * fields are compared with the present ones. The callback adds each match to one string, from
 * which the sentence is made at the end.
 */
#include "pellumo/security/filled_since.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/api/xfa.h"
#include "pellumo/model/model.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/field_values.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/support/whole_file.h"

namespace pellumo::security {
namespace {

bool isEmpty(const FieldValues::Field& field)
{
    // An unticked box has the state "Off", so ticking it counts as filling it in.
    return field.text.empty() || field.text == "Off";
}

}

std::string describeFilledSince(PDDoc document, CosObj signatureField)
{
    const HostFile source = model::getDocFile(document);
    const std::string file = source ? readWholeFile(source) : "";
    const auto end = static_cast<std::size_t>(endOfSigned(signatureOf(signatureField)));
    const FieldValues present{document};
    std::string filled;
    const auto compare = [&](PDDoc signedDocument) {
        // Where secret is set, it is written in place of the value, which stays out of the
        // sentence.
        for (const auto& [name, change] : FieldValues{signedDocument}.changesUntil(present))
            if (const FieldValues::Field& now = change.now; isEmpty(change.before) && !isEmpty(now)
                && now.isShown && !now.isFixed && !now.isPushButton && !change.isOfPage)
                filled += (filled.empty() ? "\"" : ", \"") + name + "\" ("
                    + (now.secret              ? std::string{"a "} + now.secret
                            : now.item.empty() ? now.text
                                               : now.item)
                    + ")";
    };
    // A view into file, which must outlive it. An end beyond the text is cut to its length.
    const std::string_view asSigned = std::string_view{file}.substr(0, end);
    XFA&& XFA.isXFADocument(document) ? useOpenedForm(asSigned, compare)
                                      : useOpened(asSigned, compare);
    return filled.empty() ? "Nothing that was empty then has been filled in since."
                          : "Filled in since then: " + escapeDirectionMarks(filled) + ".";
}

}
