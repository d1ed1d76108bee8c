#include "pellumo/app/answers.h"

#include "pellumo/app/refusal.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/ui/dialogs.h"

#include <algorithm>
#include <iostream>
#include <strings.h>

namespace pellumo {
namespace {

std::string takeAnswer(const std::string& question)
{
    std::cerr << "pellumo: " << question << '\n';
    std::string answer = std::move(answers().front());
    answers().pop_front();
    return answer;
}

}

std::deque<std::string>& answers()
{
    static std::deque<std::string> waiting;
    return waiting;
}

// A note with one button is no question.
void listenForQuestions()
{
    ui::Person& person = ui::person();
    person.answerAlert = [usual = person.answerAlert](const ui::Alert& alert) {
        if (answers().empty() || alert.buttons.size() < 2)
            return usual(alert);
        const std::string label = takeAnswer(alert.message);
        auto button = std::ranges::find_if(alert.buttons,
            [&](const std::string& each) { return strcasecmp(each.c_str(), label.c_str()) == 0; });
        if (button == alert.buttons.end()) {
            refuseAfterScript("the question has no button " + inQuotes(onOneLine(label)));
            --button;
        }
        return ui::AlertAnswer{
            static_cast<std::int32_t>(button - alert.buttons.begin()) + 1, alert.checked};
    };
    person.answerQuestion = [usual = person.answerQuestion](const ui::Question& question) {
        return answers().empty() ? usual(question) : takeAnswer(question.message);
    };
    person.chooseFiles = [usual = person.chooseFiles](const ui::FileDialog& dialog) {
        if (answers().empty())
            return usual(dialog);
        return std::vector{takeAnswer(dialog.title.empty() ? "Choose a file" : dialog.title)};
    };
}

}
