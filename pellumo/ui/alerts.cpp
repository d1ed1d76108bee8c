#include "pellumo/api/alert_marks.h"
#include "pellumo/support/error_messages.h"
#include "pellumo/ui/alert_text.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

namespace pellumo::ui {
namespace {

constexpr const char* defaultButtons[] = {"OK", "Cancel", "No"};
constexpr const char* buttonSets[][3]
    = {{}, {"OK"}, {"OK", "Cancel"}, {"Yes", "No"}, {"Yes", "No", "Cancel"}};
constexpr const char* defaultCheckBox = "Do not show this message again";

constexpr const char* asksForForm = "The form asks: ";
constexpr const char* saysForForm = "The form says: ";

std::string labelOf(const AlertRecord::Control& control, const char* fallback)
{
    return control.label ? toUTF8(control.label) : fallback;
}

}

std::string textOfAlert(const Alert& alert)
{
    if (alert.buttons.size() < 2)
        return (alert.isOfForm ? saysForForm : "") + alert.message;
    std::string buttons;
    for (const std::string& button : alert.buttons)
        buttons += (buttons.empty() ? "" : ", ") + button;
    return (alert.isOfForm ? asksForForm : "") + alert.message + " [" + buttons + "]";
}

std::string textOfQuestion(const Question& question)
{
    return (question.isOfForm ? asksForForm : "") + question.message;
}

Person::Person()
    : answerAlert([](const Alert& alert) {
        tellPerson(textOfAlert(alert));
        return AlertAnswer{static_cast<std::int32_t>(alert.buttons.size()), alert.checked};
    })
    , answerQuestion([](const Question& question) {
        tellPerson(textOfQuestion(question));
        return std::optional<std::string>{};
    })
    , chooseFiles([](const FileDialog&) { return std::vector<std::string>{}; })
    , openURL([](const std::string&) { return false; })
    , choose([](const Choice&) { return std::vector<std::size_t>{}; })
    , givePassword([](const std::string&) { return std::nullopt; })
{
}

Person& person()
{
    static auto& person = *new Person;
    return person;
}

std::int32_t showAlert(AlertRecord* record)
{
    Alert alert{toUTF8(record->title), toUTF8(record->message), record->icon, {}, {}, false};
    alert.isOfForm = record->reserved == alertOfForm;
    const auto& set = buttonSets[record->buttonSet < std::size(buttonSets) ? record->buttonSet : 0];
    std::vector<std::int32_t> numbers;
    for (std::int32_t i = 0; i < 3; ++i)
        if (record->buttons[i].shown || set[i]) {
            alert.buttons.push_back(
                labelOf(record->buttons[i], set[i] ? set[i] : defaultButtons[i]));
            numbers.push_back(i + 1);
        }
    if (record->checkBox.shown) {
        alert.checkBox = labelOf(record->checkBox, defaultCheckBox);
        alert.checked = record->checked != 0;
    }

    const AlertAnswer answer = person().answerAlert(alert);
    if (record->checkBox.shown)
        record->checked = answer.checked;
    const auto index = static_cast<std::size_t>(answer.button) - 1;
    return index < numbers.size() ? numbers[index] : 0;
}

void showNote(const std::string& message)
{
    person().answerAlert({{}, message, 1, {defaultButtons[0]}, {}, false});
}

void showRemark(const std::string& message)
{
    constexpr std::int32_t noteIcon = 3;
    person().answerAlert({{}, message, noteIcon, {defaultButtons[0]}, {}, false});
}

void reportError(std::int32_t code)
{
    showNote(messageOfError(code));
}

void showWidgetMessage(ViewDoc, Atom, const char*, const char* message)
{
    showNote(message);
}

void offerLanguageSupport(PDDoc, std::int32_t, HostText message, bool)
{
    showNote(toUTF8(message));
}

void offerDataEntrySupport(PDDoc, std::int32_t, bool quiet)
{
    if (!quiet)
        showNote("Text in this language cannot be entered: fonts for it are not installed.");
}

}
