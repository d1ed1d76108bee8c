/*
 * Exports and imports form data by driving the viewer's own menu commands and answering their file
 * dialog in place of the person. Both words go through chooseWithFile, which swaps the callbacks
 * of ui::person(), runs the command and puts them back. What the callbacks find wrong is kept and
 * thrown only after the command has returned.
 */
#include "pellumo/app/failure_watch.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/fresh_start.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/app/words/words.h"
#include "pellumo/ui/hands.h"

#include <algorithm>
#include <filesystem>
#include <strings.h>

namespace pellumo {
namespace {

// Gives the menu item's file dialog this file. The item may warn that it has left something out.
void chooseWithFile(const std::string& item, const std::string& file, bool mayWarn)
{
    if (file.empty())
        throw Refusal{inQuotes(file) + " names no file"};
    const FailureWatch watch;
    // The destructor restores the callbacks on each way out, a throw included; they refer to
    // locals of this function.
    struct Usual {
        const ui::Person person = ui::person();
        ~Usual() { ui::person() = person; }
    } const usual;
    std::optional<std::string> refusal;
    ui::person().chooseFiles = [&](const ui::FileDialog& dialog) {
        // The extension has its dot and the offered ones lack it: "a.FDF" gives ".FDF", which
        // matches "fdf" without regard to case.
        const std::string own = std::filesystem::path{file}.extension();
        const auto isOwn = [&](const std::string& each) {
            return strcasecmp(('.' + each).c_str(), own.c_str()) == 0;
        };
        if (std::ranges::any_of(dialog.extensions, isOwn))
            return std::vector{file};
        refusal = "the extension of " + inQuotes(file) + " is none that this document offers:";
        for (const std::string& each : dialog.extensions)
            *refusal += ' ' + each;
        return std::vector<std::string>{};
    };
    ui::person().workInDialog = [&] {
        if (usual.person.workInDialog())
            return true;
        refusal = "the dialog got no answer";
        return false;
    };
    try {
        ui::chooseCommand(item);
    } catch (const ui::Refused&) {
        refusal = "the document has no form, or its security or certification forbids that";
    }
    // Failed scripts and watched failures are reported before the reason kept in refusal.
    requireScriptsWentWell();
    mayWarn ? watch.requireNoError() : watch.requireNone();
    if (refusal)
        throw Refusal{*refusal};
}

constexpr Word formDataTable[] = {
    {"export", "FILE", "writes the values now, as .fdf, .xfdf or tab-delimited .txt",
        [](FormUser&, Arguments arguments) {
            // This has to come before the command writes; noteWritten is reached only if nothing
            // was thrown.
            refuseOpenFile(arguments[0]);
            chooseWithFile("PeluForm:FormData_ExportData", arguments[0], false);
            noteWritten(arguments[0]);
        }},
    {"import", "FILE", "fills the form from such a file",
        [](FormUser&, Arguments arguments) {
            chooseWithFile("PeluForm:Forms_ImportData", arguments[0], true);
        }},
};

}

const WordSubject formDataWords{"Form data", formDataTable};

}
