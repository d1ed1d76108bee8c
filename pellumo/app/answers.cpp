/*
 * Answers the program's questions from answers that were lined up beforehand. lineUpAnswer sorts
 * each into one of three stores: answers about one subject, logins by server, and a queue for
 * everything else. listenForQuestions puts handlers into ui::person() that look there, and some
 * fall back on the handler that stood there before. Queued answers are used once and in order, so
 * a question that takes one shifts all later ones, whereas logins stay. The answers must be lined
 * up before the question comes, since no handler waits for one.
 */
#include "pellumo/app/answers.h"

#include "pellumo/api/direction_marks.h"
#include "pellumo/api/readable_address.h"
#include "pellumo/app/refusal.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/net/addresses.h"
#include "pellumo/script/limits.h"
#include "pellumo/security/identities.h"
#include "pellumo/ui/alert_text.h"
#include "pellumo/ui/terminal.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>
#include <sstream>
#include <string_view>
#include <strings.h>
#include <vector>

namespace pellumo {
namespace {

// Answers for one question alone: "Allow https://example.org".
std::vector<std::string>& answersAboutOne()
{
    static std::vector<std::string> waiting;
    return waiting;
}

bool isAboutOne(const std::string& answer)
{
    for (const std::string_view button : {"Allow ", "Block "})
        if (strncasecmp(answer.c_str(), button.data(), button.size()) == 0) {
            const std::string subject = answer.substr(button.size());
            return subject.starts_with('/')
                || (subject.find(' ') == subject.npos && net::hasScheme(subject));
        }
    return false;
}

using Login = std::pair<std::string, std::string>;

// By server. A form's own questions take any other answer.
std::map<std::string, Login>& logins()
{
    static std::map<std::string, Login> given;
    return given;
}

std::optional<ui::AlertAnswer> takeAnswerAbout(const ui::Alert& alert)
{
    // An alert without a subject ends the loop at once, so it can't use up an answer of this kind.
    for (std::size_t i = 0; i < alert.buttons.size() && !alert.subject.empty(); ++i) {
        const std::string& label = alert.buttons[i];
        const auto found = std::ranges::find_if(answersAboutOne(), [&](const std::string& each) {
            return strncasecmp(each.c_str(), label.c_str(), label.size()) == 0
                && readableAddress(each.substr(label.size()))
                == ' ' + readableAddress(alert.subject);
        });
        if (found == answersAboutOne().end())
            continue;
        // One answer serves one question; the same question asked again needs another.
        answersAboutOne().erase(found);
        ui::tellPerson(ui::textOfAlert(alert));
        return ui::AlertAnswer{static_cast<std::int32_t>(i) + 1, alert.checked};
    }
    return std::nullopt;
}

// There must be an answer waiting, since front() of an empty deque is undefined; every caller
// checks that first.
std::string takeAnswer(const std::string& question)
{
    ui::tellPerson(question);
    std::string answer = std::move(answers().front());
    answers().pop_front();
    return answer;
}

// A form may ask in the program's own words, right before that does, or for a file, whose name it
// learns.
bool refusesPassword(const std::string& question)
{
    // Only looks at the front, so that an answer which isn't refused is still there for the caller
    // to take.
    if (answers().empty() || !security::opensIdentity(answers().front()))
        return false;
    // The answer leaves the queue although the form doesn't get it.
    takeAnswer(question);
    refuseAfterScript("the form asks for what is the password of a digital ID of yours, and "
                      "does not get it");
    return true;
}

// A script may ask without end for what nobody allows. What is answered by silence goes on so.
bool asksTooMuch(const std::string& question)
{
    return answers().empty() && script::isAnyRunning() && !script::mayTell(question.size());
}

// By its text, or by its number: "#2", or "#1 #3" where several can be chosen.
std::vector<std::size_t> choose(const ui::Choice& choice)
{
    std::string question = choice.question;
    for (const std::string& option : choice.options)
        question += '\n' + option;
    if (answers().empty()) {
        ui::tellPerson(question);
        return {};
    }
    const std::string answer = takeAnswer(question);
    // The text is tried before the numbers, so an option that itself reads "#2" is found by its
    // text.
    const auto named = std::ranges::find_if(choice.options,
        [&](const std::string& each) { return strcasecmp(each.c_str(), answer.c_str()) == 0; });
    if (named != choice.options.end())
        return {static_cast<std::size_t>(named - choice.options.begin())};
    // With several allowed, "#1 #3" gives 0 and 2. Otherwise the second word makes the whole
    // answer invalid, and nothing is chosen, not even the first.
    std::vector<std::size_t> chosen;
    std::istringstream numbers{answer};
    for (std::string word; numbers >> word;) {
        // Must start at 0: from_chars leaves it alone when there are no digits or too many for the
        // type, though it may well have read to the end. So "#" and an overflowing number fail the
        // test for 0 below.
        std::size_t number = 0;
        const char* const end = word.data() + word.size();
        if (!word.starts_with('#') || std::from_chars(word.data() + 1, end, number).ptr != end
            || number == 0 || number > choice.options.size()
            || (!choice.several && !chosen.empty())) {
            refuseAfterScript("the question has no option " + inQuotes(onOneLine(answer)));
            return {};
        }
        chosen.push_back(number - 1);
    }
    return chosen;
}

}

std::deque<std::string>& answers()
{
    static std::deque<std::string> waiting;
    return waiting;
}

// The order decides: an answer about one subject is recognised before a login is looked for in it.
// A later login for the same origin replaces the earlier one.
void lineUpAnswer(const std::string& answer)
{
    if (isAboutOne(answer))
        answersAboutOne().push_back(answer);
    else if (const std::optional<Login> login = net::loginIn(answer))
        logins()[net::originOf(answer)] = *login;
    else
        answers().push_back(answer);
}

bool& wasWarned()
{
    static bool warned = false;
    return warned;
}

// A note with one button is no question.
void listenForQuestions()
{
    ui::Person& person = ui::person();
    // The old handler is copied into the lambda before the new one takes its place; calling
    // through person instead would make the handler call itself. A second call of
    // listenForQuestions would wrap the handlers once more.
    person.answerAlert = [usual = person.answerAlert](const ui::Alert& alert) {
        // Comes first, so that an answer meant for this subject is used before the common queue is
        // touched.
        if (const auto answer = takeAnswerAbout(alert))
            return *answer;
        constexpr std::int32_t warningIcon = 2;
        // Once set it stays set, whatever alerts follow.
        wasWarned() |= alert.icon == warningIcon && alert.buttons.size() < 2
            && alert.checkBox.empty() && alert.purpose == ui::Alert::other;
        // Buttons count from 1, so the size is the number of the last one. That button also stands
        // in below when a password is withheld or the answer names no button.
        if (alert.buttons.size() > 1 && asksTooMuch(ui::textOfAlert(alert)))
            return ui::AlertAnswer{static_cast<std::int32_t>(alert.buttons.size()), alert.checked};
        // An alert with fewer than two buttons goes to the old handler even when answers wait, so
        // a mere note doesn't use one up.
        if (answers().empty() || alert.buttons.size() < 2) {
            ui::AlertAnswer given = usual(alert);
            // What can be decided for good is not decided by silence: it is closed like a window.
            if (alert.buttons.size() > 1 && !alert.checkBox.empty()
                && alert.purpose == ui::Alert::other)
                given.button = 0;
            return given;
        }
        if (alert.isOfForm && refusesPassword(ui::textOfAlert(alert)))
            return ui::AlertAnswer{static_cast<std::int32_t>(alert.buttons.size()), alert.checked};
        const std::string label = takeAnswer(ui::textOfAlert(alert));
        auto button = std::ranges::find_if(alert.buttons,
            [&](const std::string& each) { return strcasecmp(each.c_str(), label.c_str()) == 0; });
        // With the buttons Yes, No and Cancel, the answer "maybe" is used up and reported, and
        // button 3 is returned. Stepping back from the end is valid because at least two buttons
        // are known to exist here.
        if (button == alert.buttons.end()) {
            std::string others;
            for (const std::string& each : alert.buttons)
                others += (others.empty() ? "" : ", ") + inQuotes(each);
            refuseAfterScript(
                "the question has no button " + inQuotes(onOneLine(label)) + ", but " + others);
            --button;
        }
        return ui::AlertAnswer{
            static_cast<std::int32_t>(button - alert.buttons.begin()) + 1, alert.checked};
    };
    person.answerQuestion = [usual = person.answerQuestion](const ui::Question& question) {
        // The empty optional comes back without the question being shown.
        if (asksTooMuch(textOfQuestion(question)))
            return std::optional<std::string>{};
        if (answers().empty())
            return usual(question);
        if (question.isOfForm && refusesPassword(textOfQuestion(question)))
            return std::optional<std::string>{};
        return std::optional{takeAnswer(textOfQuestion(question))};
    };
    // Has no test by refusesPassword, as the password of a digital ID may be just what is wanted
    // here.
    person.givePassword = [usual = person.givePassword](const std::string& question) {
        return answers().empty() ? usual(question) : takeAnswer(question);
    };
    // The server must be spelled as net::originOf gives it, since that is the key. The login isn't
    // removed and serves again.
    person.findLogin = [](const std::string& server) {
        const auto found = logins().find(server);
        return found == logins().end() ? std::nullopt : std::optional{found->second};
    };
    person.chooseFiles = [](const ui::FileDialog& dialog) {
        const std::string question = dialog.title.empty() ? "Choose a file" : dialog.title;
        // Asked of every file dialog, whereas the handlers above do so only for questions of a
        // form.
        if (refusesPassword(question) || asksTooMuch(question))
            return std::vector<std::string>{};
        if (!answers().empty())
            return std::vector{takeAnswer(question)};
        ui::tellPerson(question);
        return std::vector<std::string>{};
    };
    person.choose = choose;
    // Opens nothing itself: it shows the address, with direction marks escaped so that they can't
    // change how it reads, and reports success.
    person.openURL = [](const std::string& address) {
        ui::tellPerson("Open this address in your browser: " + escapeDirectionMarks(address));
        return true;
    };
}

}
