/*
 * Prints what a form holds, a line for each field or place found. Fields come from the PDF's own
 * form first and from the live fields behind them, both through one lambda that hides passwords. A
 * search gives its pages counted from 1 and its boxes in whole units.
 */
#include "pellumo/api/forms.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/live_fields.h"
#include "pellumo/app/words/accessible.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/words.h"
#include "pellumo/view/text_finder.h"
#include "pellumo/view/view.h"

#include <cmath>
#include <ostream>

namespace pellumo {
namespace {

void listFields(FormUser& user, Arguments)
{
    std::vector<CPDField*> fields;
    readPastDamage([&] {
        constexpr bool withWidgetsOnly = true;
        // Emptied in here, so that the first fields aren't listed twice if this function is run
        // again.
        fields.clear();
        Forms.enumFields(
            view::getPDFDocument(user.document()), withWidgetsOnly, false,
            [](CPDField* field, void* all) {
                static_cast<std::vector<CPDField*>*>(all)->push_back(field);
                return true;
            },
            &fields);
    });
    // Eight stars stand for a password of whatever length, but an empty one stays empty, so that
    // it can be seen whether something is filled in.
    const auto list
        = [&](const std::string& name, FieldType type, bool isSecret, const std::string& value) {
              user.output() << onOneLine(name) << '\t' << nameOf(type) << '\t'
                            << (isSecret && !value.empty() ? "********" : onOneLine(value)) << '\n';
          };
    for (CPDField* field : fields)
        list(fullNameOf(field), typeOf(field), isPassword(field), valueOf(field));
    for (const LiveField& field : listLiveFields(user.document())) {
        std::string value = field.type == FieldType::text ? field.shown : field.value;
        // A line end would break the line of the field, so "a" and "b" below each other become "a,
        // b". The loop ends because what it puts in holds no line end.
        for (std::size_t end;
             field.type == FieldType::list && (end = value.find('\n')) != std::string::npos;)
            value.replace(end, 1, ", ");
        list(field.name, field.type, field.isPassword, value);
    }
}

void findText(FormUser& user, Arguments arguments)
{
    // Rounds to the nearest whole number, with halves away from zero: 2.5 gives 3.
    const auto whole
        = [](Fixed value) { return std::lround(static_cast<double>(value) / fixedOne); };
    for (const auto& [page, place] :
        view::findText(view::getPDFDocument(user.document()), arguments[0]))
        user.output() << page + 1 << '\t' << whole(place.left) << ',' << whole(place.top) << ','
                      << whole(place.right) << ',' << whole(place.bottom) << '\n';
}

constexpr Word readingTable[] = {
    {"fields", "", "a line for each field: name, type and value, separated by tabs", listFields},
    {"accessible", "", "what a screen reader tells: role, name, value and states of each object",
        printAccessible},
    {"find", "TEXT", "a line for each place where the pages say this: page and BOX", findText},
};

}

const WordSubject readingWords{"Reading a form", readingTable};

}
