#include "pellumo/app/form_user.h"
#include "pellumo/app/words/words.h"

namespace pellumo {
namespace {

constexpr Word savingTable[] = {
    {"save", "FILE", "writes a copy, once every command has succeeded",
        [](FormUser& user, Arguments arguments) { user.save(arguments[0]); }},
};

}

const WordSubject savingWords{"Saving", savingTable};

}
