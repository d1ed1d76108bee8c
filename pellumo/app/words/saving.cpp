#include "pellumo/app/form_user.h"
#include "pellumo/app/words/words.h"
#include "pellumo/core/errors.h"
#include "pellumo/view/view.h"

namespace pellumo {
namespace {

void print(FormUser& user, Arguments arguments)
{
    user.write(arguments[0], [&](os::Replacement& file) {
        const std::string path = file.path();
        PrintParams params{.file = path.c_str()};
        const std::int32_t error = catchError([&] { view::requestPrint(user.document(), params); });
        if (error == 0 && !params.isPrinted)
            throw Refusal{"the form has stopped it"};
        return error;
    });
}

constexpr Word savingTable[] = {
    {"save", "FILE", "writes a copy, once every command has succeeded",
        [](FormUser& user, Arguments arguments) { user.save(arguments[0]); }},
    {"print", "FILE", "writes what a printer would get as a PDF file", print},
};

}

const WordSubject savingWords{"Saving", savingTable};

}
