/*
 * Shows fields as the page does, runs JavaScript in the document and lines up answers for the
 * questions that scripts ask. A field's text goes through its format script before it is printed,
 * and passwords are hidden. A script that throws is refused with its message, while other failures
 * are raised behind its result.
 */
#include "pellumo/api/forms.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/failure_watch.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/live_fields.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/app/words/words.h"
#include "pellumo/script/console.h"
#include "pellumo/security/document_signing.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/view/view.h"

#include <ostream>

namespace pellumo {
namespace {

void answer(FormUser&, Arguments arguments)
{
    lineUpAnswer(arguments[0]);
}

void show(FormUser& user, Arguments arguments)
{
    const auto print = [&](bool isSecret, const std::string& text) {
        user.output() << (isSecret && !text.empty() ? "********" : onOneLine(text)) << '\n';
    };
    // Live fields go first and need no format script, as they know what they show.
    if (const auto live = findLiveField(user.document(), arguments[0]))
        return print(live->isPassword, live->shown);
    CPDField* field = requireField(user.document(), arguments[0]);
    std::string text = valueOf(field);
    // Choices are stored by value but seen by their option: a value "AT" is printed as "Austria"
    // if an option pairs the two.
    if (const FieldType type = typeOf(field);
        type == FieldType::dropDown || type == FieldType::list)
        for (const Option& option : optionsOf(field))
            if (option.value == valueOf(field))
                text = option.shown;
    // The watch has to be there before the script runs, as it catches the formatted text. If none
    // comes, the text found above is printed.
    const ScriptWatch watch{fullNameOf(field)};
    Forms.runFieldFormat(nullptr, field);
    print(isPassword(field), watch.formatted.value_or(text));
}

void runScript(FormUser& user, Arguments arguments)
{
    // The console is elsewhere: it is reached by a click, as a button is.
    if (isEditingText(user.document()))
        user.leaveField();
    // Begun before the script and asked at the end, so that the result is printed even when a
    // failure is then raised.
    const FailureWatch watch;
    const script::Outcome outcome
        = script::runInConsole(view::getPDFDocument(user.document()), arguments[0]);
    if (outcome.hasThrown)
        throw Refusal{"script: " + onOneLine(outcome.text)};
    security::tellOfMissedSignature();
    if (!outcome.isUndefined)
        user.output() << ui::escapeControls(outcome.text) << '\n';
    watch.requireNone();
}

constexpr Word scriptsTable[] = {
    {"show", "NAME", "prints the text that the page shows for the field", show},
    {"script", "TEXT", "runs JavaScript as the console would, and prints its result", runScript},
    {"answer", "TEXT", "gives the button or the text for the next question or dialog", answer,
        true},
};

}

const WordSubject scriptWords{"Forms with scripts", scriptsTable};

}
