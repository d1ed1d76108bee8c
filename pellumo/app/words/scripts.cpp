#include "pellumo/api/forms.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/words.h"
#include "pellumo/script/console.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <deque>
#include <iostream>
#include <strings.h>

namespace pellumo {
namespace {

std::deque<std::string> answers;

std::string takeAnswer(const std::string& question)
{
    std::cerr << "pellumo: " << question << '\n';
    std::string answer = std::move(answers.front());
    answers.pop_front();
    return answer;
}

// What no answer waits for goes the usual way. A note with one button is no question.
void listenForQuestions()
{
    ui::Person& person = ui::person();
    person.answerAlert = [usual = person.answerAlert](const ui::Alert& alert) {
        if (answers.empty() || alert.buttons.size() < 2)
            return usual(alert);
        const std::string label = takeAnswer(alert.message);
        const auto button = std::ranges::find_if(alert.buttons,
            [&](const std::string& each) { return strcasecmp(each.c_str(), label.c_str()) == 0; });
        if (button == alert.buttons.end())
            throw Refusal{"the question has no button " + inQuotes(onOneLine(label))};
        return ui::AlertAnswer{
            static_cast<std::int32_t>(button - alert.buttons.begin()) + 1, alert.checked};
    };
    person.answerQuestion = [usual = person.answerQuestion](const ui::Question& question) {
        return answers.empty() ? usual(question) : takeAnswer(question.message);
    };
}

void answer(FormUser&, Arguments arguments)
{
    [[maybe_unused]] static const bool isListening = (listenForQuestions(), true);
    answers.push_back(arguments[0]);
}

void show(FormUser& user, Arguments arguments)
{
    CPDField* field = requireField(user.document(), arguments[0]);
    const bool isHidden = isPassword(field);
    std::string text = valueOf(field);
    if (const FieldType type = typeOf(field);
        type == FieldType::dropDown || type == FieldType::list)
        for (const Option& option : optionsOf(field))
            if (option.value == valueOf(field))
                text = option.shown;
    const ScriptWatch watch{fullNameOf(field)};
    Forms.runFieldFormat(nullptr, field);
    text = watch.formatted.value_or(text);
    user.output() << (isHidden && !text.empty() ? "********" : onOneLine(text)) << '\n';
}

void runScript(FormUser& user, Arguments arguments)
{
    const script::Outcome outcome
        = script::runInConsole(view::getPDFDocument(user.document()), arguments[0]);
    if (outcome.hasThrown)
        throw Refusal{"script: " + onOneLine(outcome.text)};
    if (!outcome.isUndefined)
        user.output() << outcome.text << '\n';
}

constexpr Word words[] = {
    {"show", "NAME", "prints the text that the page shows for the field", show},
    {"script", "TEXT", "runs JavaScript as the console would, and prints its result", runScript},
    {"answer", "TEXT", "gives the button or the text for the next question", answer},
};

}

const WordSubject scriptWords{"Forms with scripts", words};

}
