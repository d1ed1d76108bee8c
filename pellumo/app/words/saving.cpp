#include "pellumo/app/answers.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/app/words/words.h"
#include "pellumo/core/errors.h"
#include "pellumo/view/edit_pause.h"
#include "pellumo/view/view.h"

#include <optional>

namespace pellumo {
namespace {

// What the open field refuses is told, and isn't in the file. The next words can mend it, and the
// program ends with 1 all the same.
template <class Write> void withOpenField(FormUser& user, Write write)
{
    std::optional<WarningWatch> warnings{std::in_place};
    const view::EditPause pause{user.document()};
    if (isEditingText(user.document()))
        view::clearSelection(user.document(), true);
    wasWarned() |= warnings->hasWarned;
    warnings.reset();
    user.requireOpen();
    write();
}

void save(FormUser& user, Arguments arguments)
{
    withOpenField(user, [&] { user.save(arguments[0]); });
}

void printOpenForm(FormUser& user, Arguments arguments)
{
    user.write(arguments[0], [&](os::Replacement& file) {
        const std::string path = file.path();
        PrintParams params{.file = path.c_str()};
        const std::int32_t error = catchError([&] { view::requestPrint(user.document(), params); });
        if (error == 0 && !params.isPrinted)
            throw Refusal{"the form has stopped it"};
        return error;
    });
    if (!view::isViewDocDead(user.document())) // its scripts may have closed it
        user.tellOfTextsSinceSigned(); // it may say something else on paper alone
}

void print(FormUser& user, Arguments arguments)
{
    withOpenField(user, [&] { printOpenForm(user, arguments); });
}

constexpr Word savingTable[] = {
    {"save", "FILE", "writes a copy, once every command has succeeded", save},
    {"print", "FILE", "writes what a printer would get as a PDF file", print},
};

}

const WordSubject savingWords{"Saving", savingTable};

}
