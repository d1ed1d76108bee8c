#include "pellumo/api/forms.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/words.h"
#include "pellumo/view/view.h"

#include <ostream>

namespace pellumo {
namespace {

void listFields(FormUser& user, Arguments)
{
    std::vector<CPDField*> fields;
    readPastDamage([&] {
        constexpr bool withWidgetsOnly = true;
        fields.clear();
        Forms.enumFields(
            view::getPDFDocument(user.document()), withWidgetsOnly, false,
            [](CPDField* field, void* all) {
                static_cast<std::vector<CPDField*>*>(all)->push_back(field);
                return true;
            },
            &fields);
    });
    for (CPDField* field : fields) {
        const std::string value = valueOf(field);
        user.output() << onOneLine(fullNameOf(field)) << '\t' << nameOf(typeOf(field)) << '\t'
                      << (isPassword(field) && !value.empty() ? "********" : onOneLine(value))
                      << '\n';
    }
}

constexpr Word readingTable[] = {
    {"fields", "", "a line for each field: name, type and value, separated by tabs", listFields},
};

}

const WordSubject readingWords{"Reading a form", readingTable};

}
