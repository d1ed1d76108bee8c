/*
 * Decides whether a document may reach an address, take data from it or read a file. Questions to
 * the person go through askFor, which first looks for a remembered answer under the document, the
 * kind of wish and the place. The host's entries turn their parameters into a wish; one about data
 * may be queued while a PostponedQuestions exists, until askNow puts it and calls back if it is
 * allowed. Answers, queue and flags are variables shared by these functions without a lock, and
 * what belongs to a document is dropped when it goes away.
 */
#include "pellumo/net/trust.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/api/readable_address.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/net/addresses.h"
#include "pellumo/net/stand_ins/browser.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/call_out.h"

#include <chrono>
#include <deque>
#include <tuple>
#include <unicode/uidna.h>

namespace pellumo::net {
namespace {

using Subject = std::tuple<PDDoc, Wish::Kind, std::string>;

// `allowed` is called only if the person agrees later; a refusal is not reported to anybody.
struct Postponed {
    Wish wish;
    void (*allowed)(PDDoc);
};

// Refusals are kept as well as leave, so neither is asked for twice.
std::map<Subject, bool> decisions;
bool isPostponing = false;
bool isSentAlready = false;
std::deque<Postponed> postponed;
// Since the person has last done something, without being asked.
int timesReached = 0;
// Has a meaning only while timesReached is above 0.
std::chrono::steady_clock::time_point firstReached;
bool isEndlessnessTold = false;

std::string baseAddressOf(PDDoc document)
{
    using namespace model;
    if (!document)
        return {};
    if (isShownByBrowser(document))
        return browserAddressOf(document);
    const CosObj catalog = cos::getDocRoot(getCosDoc(document));
    return std::string{bytesOf(entryOf(entryOf(catalog, "URI"_atom), "Base"_atom))};
}

// Letters of other scripts can look like those of a host that the person trusts: the name by which
// such a one is found stands beside it.
std::string shownPlace(const std::string& place)
{
    const std::string shown = escapeDirectionMarks(readableAddress(place));
    constexpr std::string_view scheme = "://";
    const std::size_t start = place.find(scheme);
    // Only a bare origin with bytes outside ASCII gets the second name; paths and plain addresses
    // are shown as they are.
    if (start == place.npos || originOf(place) != place
        || std::ranges::all_of(place, [](unsigned char c) { return c < 0x80; }))
        return shown;
    const std::string rest = place.substr(start + scheme.size());
    const std::string host = rest.substr(0, rest.find(':'));
    constexpr int longestName = 1000;
    char name[longestName];
    UErrorCode error = U_ZERO_ERROR;
    UIDNAInfo info = UIDNA_INFO_INITIALIZER;
    UIDNA* const names = uidna_openUTS46(UIDNA_NONTRANSITIONAL_TO_ASCII, &error);
    // If the opening has failed, this returns at once because of the code in `error`, so that one
    // check below serves both calls.
    const int length = uidna_nameToASCII_UTF8(
        names, host.data(), static_cast<int>(host.size()), name, longestName, &info, &error);
    uidna_close(names);
    // A name that breaks the rules is told in info.errors while `error` still means success. A
    // result that just fills the buffer has no final zero and gives a mere warning, which is why
    // the string is built from the length.
    if (U_FAILURE(error) || info.errors || length <= 0 || length > longestName)
        return shown;
    return shown + " (" + std::string(name, static_cast<std::size_t>(length)) + ")";
}

// A file keeps its whole address, so leave to read one says nothing about another. Elsewhere the
// origin is enough, and what has none stands for itself.
std::string placeOf(const Wish& wish)
{
    if (wish.kind == Wish::readFile)
        return wish.address;
    // The path of a data file on this machine is no address that would start anywhere.
    const std::string address = wish.kind == Wish::reach
        ? resolveAddress(baseAddressOf(wish.document), wish.address).value_or(wish.address)
        : wish.address;
    const std::string origin = originOf(address);
    return origin.empty() ? address : origin;
}

// Whom the document may write to may answer.
Subject subjectOf(const Wish& wish)
{
    // Reach and takeData share a key, so the answer to one holds for the other at the same place.
    // Scripts and files have keys of their own.
    return {wish.document, wish.kind == Wish::takeData ? Wish::reach : wish.kind, placeOf(wish)};
}

bool askPerson(const Wish& wish, std::string place)
{
    // Indexed by Wish::Kind, so the order must be that of the enumeration.
    constexpr const char* deeds[]
        = {"reach", "take data from", "take data with scripts from", "read the file"};
    constexpr std::int32_t warningIcon = 2;
    // Line breaks and other control characters in an address could rearrange the question. `place`
    // is a copy, so the key of the decision stays as it was.
    std::ranges::replace_if(
        place, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');
    const std::string shown = shownPlace(place);
    const ui::Alert question{.message = std::string{"The document wants to "} + deeds[wish.kind]
            + " " + shown + ". " + (isSentAlready ? "The answer to what was sent is there. " : "")
            + (wish.remark.empty() ? "" : wish.remark + " ") + "Do you allow that?",
        .icon = warningIcon,
        .buttons = {"Allow", "Block"},
        .purpose = isSentAlready ? ui::Alert::other : ui::Alert::asksLeave,
        .subject = escapeDirectionMarks(place)};
    // Any result but the first button counts as a refusal.
    return ui::person().answerAlert(question).button == 1;
}

std::string textOf(HostCab parameters, const char* key)
{
    return ui::toUTF8(text::getCabText(parameters, key));
}

// The answer to what is sent may have the form send again, and so on.
bool mayReachAgain()
{
    constexpr int alwaysAllowed = 3;
    constexpr std::chrono::minutes longest{1};
    const auto now = std::chrono::steady_clock::now();
    if (timesReached++ == 0)
        firstReached = now;
    // Three times pass at any pace, further ones only within a minute of the first. Reached at 0,
    // 30, 50 and 61 seconds, the fourth is refused, and so are those after it until
    // countReachedAnew.
    if (timesReached <= alwaysAllowed || now - firstReached <= longest)
        return true;
    if (!std::exchange(isEndlessnessTold, true))
        ui::tellPerson("The form reaches for the same servers again and again. It is stopped.");
    return false;
}

// The waiting questions must go too, or askNow would ask for a document that is gone.
void forgetDocument(PDDoc document, void*)
{
    std::erase_if(decisions, [&](const auto& each) { return std::get<0>(each.first) == document; });
    std::erase_if(postponed, [&](const Postponed& each) { return each.wish.document == document; });
}

}

bool askFor(const Wish& wish)
{
    const Subject subject = subjectOf(wish);
    // Only a repeated reach that was allowed counts towards the limit; a refusal ends here, and
    // the reach that is asked about below is not counted.
    if (const auto known = decisions.find(subject); known != decisions.end())
        return known->second && (wish.kind != Wish::reach || mayReachAgain());
    const view::CallScope documentStays;
    const bool isAllowed = askPerson(wish, std::get<std::string>(subject));
    // Without a document, all such wishes for one place would share a single key.
    if (wish.document)
        decisions[subject] = isAllowed;
    return isAllowed;
}

void countReachedAnew()
{
    timesReached = 0;
    isEndlessnessTold = false;
}

// What has not been asked yet counts as not granted.
bool isGranted(const Wish& wish)
{
    const auto known = decisions.find(subjectOf(wish));
    return known != decisions.end() && known->second;
}

bool openURLWithParams(PDDoc document, std::int32_t kind, HostCab parameters)
{
    constexpr std::int32_t toReadFile = 2;
    return askFor({document, kind == toReadFile ? Wish::readFile : Wish::reach,
        textOf(parameters, "URL"), textOf(parameters, "Message")});
}

bool transferURL(PDDoc document, std::int32_t kind, HostCab parameters, URLAccessHolder* holder)
{
    constexpr std::int32_t withScripts = 3;
    const auto allowed = holder ? holder->allowed : nullptr;
    // The holder is freed here whatever the answer will be, so its callback had to be read before.
    support::freeMemory(holder);
    Wish wish{document, kind == withScripts ? Wish::takeScripts : Wish::takeData,
        textOf(parameters, "URL")};
    if (const std::string way = originOf(textOf(parameters, "dstURL"));
        !way.empty() && way != placeOf(wish))
        wish.remark = "It comes by way of " + shownPlace(way) + ".";
    // Waiting needs a document and a callback that can bring the answer later. What is decided
    // already needs no question, so it is answered at once.
    if (!isPostponing || !document || !allowed || decisions.contains(subjectOf(wish)))
        return askFor(wish);
    postponed.push_back({wish, allowed});
    // Means "not yet" here: a later yes comes through the callback.
    return false;
}

PostponedQuestions::PostponedQuestions()
{
    isPostponing = true;
}

PostponedQuestions::~PostponedQuestions()
{
    isPostponing = false;
    // Questions that were never put are dropped, and their callbacks don't run.
    postponed.clear();
}

void PostponedQuestions::askNow()
{
    // The number is taken beforehand, so questions that arrive meanwhile wait for the next call.
    // The queue is looked at again each time, since forgetDocument may empty it while a question
    // is open.
    for (std::size_t left = postponed.size(); left > 0 && !postponed.empty(); --left) {
        const Postponed question = postponed.front();
        postponed.pop_front();
        if (askFor(question.wish))
            view::callOut([&] { question.allowed(question.wish.document); });
    }
}

// Keeps the former value, so that these can be nested and an inner one may switch the state off
// for a while.
QuestionsAboutAnswer::QuestionsAboutAnswer(bool isOn)
    : before_{std::exchange(isSentAlready, isOn)}
{
}

QuestionsAboutAnswer::~QuestionsAboutAnswer()
{
    isSentAlready = before_;
}

void forgetTrustOfClosedDocuments()
{
    // The cast hides the signature from the compiler: forgetDocument must keep the parameters with
    // which the host calls for this notification.
    hostNotifications().add(HostNotification::docGoesAway, nullptr,
        reinterpret_cast<TableRoutine>(forgetDocument), nullptr);
}

}
