/*
 * Decides whether a form may open a connection to a data source, and remembers a lasting yes in a
 * file of the user. ConfirmDataConnection brings the connection text onto one line, joins it to
 * the permanent id of the document and takes a SHA-256 digest of both. It looks for that in the
 * file first, then asks the person, and appends the digest after a yes with the box checked. A no
 * is told as a note and not written down, so the next attempt asks again.
 */
#include "forms/document/xfa_form/loading/data_connections.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/engine/base/messages.h"
#include "forms/host/files/file.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/pki/host_pki.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <sstream>

namespace {

xqString oneLineOf(xqString text)
{
    // The pair goes first: "a\r\nb" gives "a b", where the single characters first would give two
    // spaces. The digest is made of this text, so the order also decides which remembered answers
    // are found again.
    for (const char* lineEnd : {"\r\n", "\r", "\n"})
        text = text.replaceAll(lineEnd, " ");
    return text;
}

// One line for each answer that is remembered; no path where the host has no place for it.
CAS::Path answersFile()
{
    constexpr std::int32_t ofUser = 0, dataFolder = 2;
    CAS::Path path;
    if (path.fromHostFolder(ofUser, dataFolder, true) != 0)
        return {};
    path.appendName("DBConnects.sav");
    return path;
}

// The answers of older versions stand there in full.
bool isRemembered(const std::string& answer, const std::string& digest)
{
    constexpr std::uint32_t maxSize = 10'000'000;
    std::string lines;
    tryHost([&] {
        const ASUtil::CMemBlob bytes = CAS::File::readAll(answersFile(), maxSize);
        lines.assign(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    });
    // A file with "\r\n" gets an empty line between two answers here, which the loop below passes
    // over. When nothing could be read, the loop finds nothing and the person is asked.
    std::ranges::replace(lines, '\r', '\n');
    std::istringstream rest(lines);
    for (std::string line; std::getline(rest, line);)
        if (!line.empty() && (line == answer || line == digest))
            return true;
    return false;
}

struct Answer {
    bool isYes = false;
    bool isForEver = false;
};
Answer askPerson(const xqString& connectionText)
{
    CAS::Text title, message, remember, no, yes;
    title.setFromScriptCode(IDS_VUV_12614);
    message.setFromScriptCode(IDS_SOURCE_ACCESS_WARNING);
    message = CAS::Text(
        NewASTextFromXQString(xqString(message.utf8()).replaceAll("%1", connectionText.view())));
    remember.setFromScriptCode(IDS_SOURCE_REMEMBER);
    no.setFromScriptCode(IDS_NO);
    yes.setFromScriptCode(IDS_YES);
    AlertRecord alert;
    alert.title = title.handle();
    alert.icon = 4;
    alert.message = message.handle();
    // The order counts: the alert gives the place of the button, so yes has to stay second for the
    // test of 2 below.
    alert.buttons[0] = {1, no.handle()};
    alert.buttons[1] = {1, yes.handle()};
    alert.checkBox = {1, remember.handle()};
    const std::int32_t button = PeluView.showAlert(&alert);
    return {button == 2, alert.checked != 0};
}

}

bool ConfirmDataConnection(piDocumentContext& form, const xqString& connectionText,
    const xqString& connectionName, bool asksUser)
{
    const PDDoc document = form.getDocument();
    const std::string id
        = document ? toHex(GetDocIdBytes(document, DocIdPart::permanent)) : std::string();
    const xqString line = oneLineOf(connectionText);
    const std::string key = id + ", " + line.c_str();
    // Without an id, the key would be the same for this connection in other documents that have
    // none. So nothing is looked up or written for them, and they ask each time.
    const std::string digest = id.empty()
        ? std::string()
        : toHex(form.getPKI().digestWithAlgorithm(key, GetDigestURI(DigestCode::sha256)));

    // Starts as a no, which stands where there is no document or where asking isn't wanted. Both
    // end in the note below, which has the name of the connection and not its text.
    Answer answer;
    if (document && asksUser) {
        if (!id.empty() && isRemembered(key, digest))
            return true;
        answer = askPerson(line);
    }
    if (!answer.isYes)
        ShowEngineAlert(
            xqMessage(XFAError::connectionRefused, connectionName).getText(), EngineAlert::note);
    else if (answer.isForEver && !digest.empty())
        tryHost([&] {
            CAS::File file;
            file.open(answersFile(), fileOpenRead | fileOpenWrite | fileOpenCreate);
            file.appendLine(digest);
        });
    return answer.isYes;
}
