#include "pellumo/api/direction_marks.h"
#include "pellumo/api/send_mail.h"
#include "pellumo/net/mail_message.h"
#include "pellumo/net/net.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/support/whole_file.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/utf8.h"
#include "system/folders.h"
#include "system/replacement.h"

#include <algorithm>
#include <cerrno>
#include <chrono>

#define PELU_TABLE_TYPE SendMailTable
#define PELU_ENTRIES "pellumo/api/entries/SendMail.def"
#include "pellumo/core/table_builder.inc"

// Mail is left in a folder, from which the person's own mail program takes it.

namespace pellumo::net {
namespace {

namespace fs = std::filesystem;

MailMessage messageOf(HostCab cabinet)
{
    const auto textOf = [&](const char* key) { return ui::toUTF8(text::getCabText(cabinet, key)); };
    MailMessage message{
        textOf("to"), textOf("cc"), textOf("bcc"), textOf("subject"), textOf("message")};
    FileSystem fileSystem = nullptr;
    if (Path path = nullptr; text::getCabPath(cabinet, "attachment", &fileSystem, &path)) {
        const std::unique_ptr<PathRecord> owned{path};
        message.attachment = {path->file.filename(), readWholeFile(fileSystem, path)};
    }
    return message;
}

bool personSends(const MailMessage& message)
{
    std::string question = "Send a message";
    const auto tell = [&](const char* words, const std::string& what) {
        question += what.empty() ? "" : words + what;
    };
    tell(" to ", message.to);
    tell(", a copy to ", message.cc);
    tell(", a blind copy to ", message.bcc);
    tell(", about ", message.subject);
    tell(", with ", message.attachment ? message.attachment->name : "");
    std::ranges::replace_if(
        question, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');
    question = escapeDirectionMarks(question);
    constexpr std::int32_t questionIcon = 4;
    question
        += message.attachment ? "? The outbox keeps it, with any password that you typed." : "?";
    const ui::Alert alert{.message = question,
        .icon = questionIcon,
        .buttons = {"Send", "Cancel"},
        .purpose = ui::Alert::asksLeave};
    return ui::person().answerAlert(alert).button == 1;
}

// They sort by their time, also those of one second.
std::string newMessageName()
{
    UniqueId id;
    support::generateUniqueId(&id);
    const std::unique_ptr<char, void (*)(void*)> digits{
        support::uniqueIdToString(&id), support::freeMemory};
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    return std::to_string(std::chrono::duration_cast<std::chrono::microseconds>(time).count()) + "-"
        + digits.get() + ".eml";
}

void putIntoOutbox(const std::string& bytes)
{
    const fs::path outbox = os::dataFolder() / "pellumo" / "outbox";
    std::error_code error; // shows when the file is made
    if (fs::create_directories(outbox, error))
        fs::permissions(outbox, fs::perms::owner_all, error);
    const auto file = os::Replacement::begin(outbox / newMessageName());
    if (!file || !file->append(bytes) || !file->commit())
        raiseError(fileErrorFrom(errno, errFileWrite));
}

void sendMail(HostCab cabinet)
{
    const MailMessage message = messageOf(cabinet);
    if (!text::getCabBool(cabinet, "silent", false)) {
        if (offerMail(message))
            text::putCabBool(cabinet, "sent", true);
        return;
    }
    if (message.to.empty() && message.cc.empty() && message.bcc.empty()) {
        return text::putCabText(
            cabinet, "error", text::newTextFromString("The message has no recipient.", 2));
    }
    putIntoOutbox(message.asMIME());
    text::putCabBool(cabinet, "sent", true);
}

}

bool offerMail(const MailMessage& message)
{
    const bool isSent = personSends(message);
    if (isSent)
        putIntoOutbox(message.asMIME());
    return isSent;
}

void installSendMailTable()
{
    TableBuilder<SendMailTable> table{0x10000};
    table.set(SendMail.sendMail, sendMail);
    // Nobody is asked: this viewer has no command that mails a document.
    table.set(SendMail.addWillEmailProc, [](EmailProc, void*) {});
    table.set(SendMail.addDidEmailProc, [](EmailProc, void*) {});
}

}
