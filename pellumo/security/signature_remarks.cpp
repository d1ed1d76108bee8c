/*
 * Turns what the checks of a document's signatures have found into sentences for a person.
 * remarksOnSignatures asks one finder after another and adds a text for each doubt, and what an
 * earlier one has found decides whether some later remarks are made. describeSignatureDoubts adds
 * what has become of the form's texts, and joins it all into one text for the host, a line for
 * each remark.
 */
#include "pellumo/security/signature_remarks.h"

#include "pellumo/api/errors.h"
#include "pellumo/api/one_line.h"
#include "pellumo/core/errors.h"
#include "pellumo/security/flattened_signatures.h"
#include "pellumo/security/forbidden_changes.h"
#include "pellumo/security/security.h"
#include "pellumo/security/signature_check.h"
#include "pellumo/security/signed_texts.h"
#include "pellumo/text/text.h"

namespace pellumo::security {

namespace {

// Quotes each name and puts commas between them: A and B give "A", "B", and no names give an empty
// text.
std::string listOf(const std::vector<std::string>& names)
{
    std::string list;
    for (const std::string& name : names)
        list += (list.empty() ? "\"" : ", \"") + name + '"';
    return list;
}

}

std::vector<std::string> remarksOnSignatures(PDDoc document)
{
    std::vector<std::string> remarks;
    const auto [broken, unknown, weak, imitated, isCertificationGone]
        = findDoubtfulSignatures(document);
    if (!broken.empty())
        remarks.push_back(
            "This file has been changed, or saved anew by another program, since it was "
            "signed. These signatures are not valid any more: "
            + listOf(broken) + ".");
    if (!unknown.empty())
        remarks.push_back("These signatures can't be checked here: " + listOf(unknown) + ".");
    if (!weak.empty())
        remarks.push_back("These signatures are of an old kind (MD5) that proves little. Whoever "
                          "has written the file may have had another one signed: "
            + listOf(weak) + ".");
    if (!imitated.empty())
        remarks.push_back(
            "Nobody has signed here, whatever the pages show: " + listOf(imitated) + ".");
    // When the search fails, the assignment doesn't happen, and `changes` keeps the values it
    // began with. Only damage ends in a remark here; other errors go on to the caller.
    ChangesSinceSigned changes;
    if (const std::int32_t error = catchError([&] { changes = findChangesSinceSigned(document); });
        error == errBadParameter) // the rest can be read all the same
        remarks.push_back("Parts of this file are damaged, so it can't be told whether it has been "
                          "changed since somebody signed it.");
    else if (error)
        raiseError(error);
    // The names are bound by position, so their order has to follow that of the members of
    // ChangesSinceSigned.
    const auto& [forbidden, takenBack, comments, replaced, late, attached, isComplete,
        lacksSignature]
        = changes;
    if (!forbidden.empty())
        remarks.push_back(
            "This file has been changed in ways that its signatures forbid, " + forbidden);
    if (!takenBack.empty())
        remarks.push_back("Signatures have been taken out of this file, " + takenBack);
    // A broken signature has had its remark above, so this one is for files in which none was
    // found broken.
    if (lacksSignature && broken.empty())
        remarks.push_back(
            "This file is damaged, and a signature that it has can't be read any more. Get the "
            "file again, if you can.");
    if (!replaced.empty())
        remarks.push_back("Signed entries of this file have been changed, " + replaced);
    if (!late.empty())
        remarks.push_back(late);
    if (!attached.empty())
        remarks.push_back(attached);
    if (!isComplete)
        remarks.push_back(
            "This file has so many signatures that only the changes since some of them "
            "were looked for.");
    // Where signatures are known to be taken out, the pages aren't searched for them. An error of
    // this search is dropped and leaves the list empty, so the remark on the certification can
    // still follow.
    std::vector<std::string> flattened;
    if (takenBack.empty())
        catchError([&] { flattened = findFlattenedSignatures(document); });
    if (!flattened.empty())
        remarks.push_back(
            "The pages of this file show signatures that it doesn't have: " + listOf(flattened)
            + ". It is a copy, which anybody may have changed since they signed.");
    else if (isCertificationGone)
        remarks.push_back(
            "This file was certified, and another program has taken out the signature.");
    if (!comments.empty())
        remarks.push_back(
            "Comments or new fields have changed what the pages of this file show, " + comments);
    return remarks;
}

HostText describeSignatureDoubts(PDDoc document)
{
    std::vector<std::string> remarks = remarksOnSignatures(document);
    if (const std::string changes = describeTextsOfFile(document); !changes.empty())
        remarks.push_back(changes);
    std::string lines;
    for (const std::string& remark : remarks)
        lines += (lines.empty() ? "" : "\n") + inOneLine(remark);
    constexpr std::int32_t utf8 = 2;
    // Null stands for no doubts at all, so a caller needn't look into a text to know.
    return lines.empty()
        ? nullptr
        : text::newTextFromStringN(lines.data(), static_cast<std::int32_t>(lines.size()), utf8);
}

}
