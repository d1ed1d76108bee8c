#include "pellumo/api/forms.h"
#include "pellumo/api/xfa.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/command_run.h"
#include "pellumo/app/entry_watch.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/fresh_start.h"
#include "pellumo/app/refusal.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/core/host.h"
#include "pellumo/core/plugin_loader.h"
#include "pellumo/core/tables.h"
#include "pellumo/cos/given_password.h"
#include "pellumo/script/limits.h"
#include "pellumo/script/script.h"
#include "pellumo/support/temporary_files.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/preferences.h"
#include "pellumo/ui/terminal.h"
#include "system/bundle.h"
#include "system/folders.h"
#include "system/save_lock.h"
#include "system/time_guard.h"
#include "system/work_limit.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <fcntl.h>
#include <filesystem>
#include <iostream>
#include <malloc.h>
#include <new>
#include <optional>
#include <span>
#include <string_view>
#include <sys/prctl.h>
#include <termios.h>
#include <unistd.h>
#include <utility>

// The program's own, which the plug-in and the libraries call as well: memory that a file asks for
// is counted. Those for arrays end here too, or are left with their own `delete`.

void* operator new(std::size_t size)
{
    os::countAllocation(size);
    if (void* memory = std::malloc(size ? size : 1))
        return memory;
    throw std::bad_alloc{};
}

void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    return std::malloc(size ? size : 1);
}

void operator delete(void* memory) noexcept
{
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}

void operator delete(void* memory, const std::nothrow_t&) noexcept
{
    std::free(memory);
}

namespace {

using namespace pellumo;
using namespace std::string_view_literals;

// The person has three tries at the terminal, where it is not shown.
std::optional<std::string> askPassword()
{
    static int tries = 3;
    std::FILE* terminal = tries-- > 0 ? std::fopen("/dev/tty", "r+") : nullptr;
    if (!terminal)
        return std::nullopt;
    termios shown{};
    tcgetattr(fileno(terminal), &shown);
    termios hidden = shown;
    // An interrupt would leave it hidden, so the key only ends the line.
    hidden.c_lflag &= ~static_cast<tcflag_t>(ECHO | ISIG);
    hidden.c_cc[VEOL] = shown.c_cc[VINTR];
    tcsetattr(fileno(terminal), TCSAFLUSH, &hidden);
    std::fputs("Password: ", terminal);
    std::fflush(terminal);
    char line[256] = {};
    const ssize_t length = read(fileno(terminal), line, sizeof line - 1);
    tcsetattr(fileno(terminal), TCSAFLUSH, &shown);
    std::fputs("\n", terminal);
    std::fclose(terminal);
    if (length <= 0)
        return std::nullopt;
    if (const cc_t last = static_cast<cc_t>(line[length - 1]);
        last == shown.c_cc[VINTR] && last != _POSIX_VDISABLE)
        std::raise(SIGINT);
    line[std::strcspn(line, "\n")] = '\0';
    return line;
}

// Without a standard stream, as services start programs, the next file that is opened would take
// its place, and get what is meant for people.
void openMissingStreams()
{
    for (int stream = STDIN_FILENO; stream <= STDERR_FILENO; ++stream)
        if (fcntl(stream, F_GETFD) < 0 && open("/dev/null", O_RDWR) < 0)
            return;
}

void tellWhyItFails(const std::string& reason)
{
    speakAgain();
    std::fprintf(stderr, "run: %s%s\n", reason.c_str(),
        awaitsSaving() ? " (what came before was not saved)" : "");
}

Request readRequest(std::vector<std::string> words)
{
    Request request;
    std::optional<int> wordsLeft;
    if (words.size() > 2 && words.front() == "--again") {
        wordsLeft = std::atoi(words[1].c_str());
        words.erase(words.begin(), words.begin() + 2);
    }
    const std::vector<std::string> all = words;
    while (!words.empty() && words.front().starts_with('-')) {
        if (words.front() == "--no-scripts") {
            script::switchOff();
            words.erase(words.begin());
            continue;
        }
        if (words.front() != "--password")
            throw UsageError{"unknown option " + words.front()};
        if (words.size() < 2)
            throw UsageError{"--password needs the password"};
        cos::givenPassword() = words[1];
        words.erase(words.begin(), words.begin() + 2);
    }
    if (words.empty())
        return {.file = os::mainBundle().resources / "sample.pdf",
            .commands = parseCommands({"fields"})};
    request.file = words.front();
    request.options.assign(all.begin(), all.end() - static_cast<std::ptrdiff_t>(words.size()));
    words.erase(words.begin());
    if (wordsLeft)
        takeOver(request, *wordsLeft);
    else if (!words.empty())
        request.commands = parseCommands(words);
    else if (isatty(STDIN_FILENO))
        request.commands = parseCommands({"fields"});
    else
        request.commands = readCommands(std::cin);
    return request;
}

void startPlugin()
{
    startHost();
    EntryWatch::recordLiveFields();
    const std::string failure = loadPlugin(os::mainBundle().executable.parent_path() / "Forms.so");
    if (!failure.empty())
        throw Refusal{"the forms plug-in does not start: " + failure};
}

void endAtLimit(const std::string& reason)
{
    startAnew(reason);
    tellWhyItFails(reason);
    os::removeLeftovers();
}

// No exception leaves a destructor, where memory may end as well.
[[noreturn]] void endProgram() noexcept
{
    if (os::WorkLimit::isPresentOnePassed()) {
        os::WorkLimit::lift();
        endAtLimit(messageOf(errOutOfMemory));
        std::_Exit(1);
    }
    __gnu_cxx::__verbose_terminate_handler();
    std::abort();
}

// Libraries abort without a word.
void tellOfAbort(int signal)
{
    constexpr std::string_view message
        = "run: the program has failed by a fault of its own, and nothing more was done\n";
    [[maybe_unused]] const ssize_t written = ::write(STDERR_FILENO, message.data(), message.size());
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void serve(const Request& request)
{
    os::closeOwnFolders();
    support::removeForsakenFolders();
    startPlugin();
    Forms.routines = findTable("Forms", 0x10002);
    XFA.routines = findTable("XFA", 2);

    ui::person().givePassword = [](const std::string& question) {
        std::fprintf(stderr, "pellumo: %s\n", question.c_str());
        return askPassword();
    };
    listenForQuestions();
    os::SaveLock::whenWaiting() = [](const std::filesystem::path& file, const std::string& owner) {
        ui::tellPerson("Waiting for " + (owner.empty() ? "somebody else" : owner) + ", to save "
            + file.filename().string());
    };
    // Data may ask for its form before there is any to work on.
    std::span<const Command> words{request.commands};
    for (; namesFormData(request.file) && !words.empty() && words.front().word->name == "answer"sv;
         words = words.subspan(1))
        lineUpAnswer(words.front().arguments.front());
    CommandRun commands{words};
    script::lastGuard() = [](const std::string& reason) {
        endAtLimit(reason + (isOwnDocumentOpening() ? howToOpenWithoutScripts : ""));
    };
    os::TimeGuard::whenUp = [] {
        endAtLimit("This takes too long.");
        std::_Exit(1);
    };
    std::set_terminate(endProgram);
    script::stopObserver() = noteStoppedScript;
    FormUser user{beginOpening(request), askPassword, std::cout};
    workOn(&request);
    commands.runAll(user);
    workOn(nullptr);
    speakAgain();
    if (!std::cout.flush())
        throw Refusal{"the output cannot be written"};
    user.keepSavedFiles();
}

// A text of a form is copied dozens of times on its way from a file to its place. Memory that goes
// back to the system each time comes as new pages again, which takes far longer than the copying.
void keepFreedMemory()
{
    ::mallopt(M_MMAP_THRESHOLD, 1 << 26);
    ::mallopt(M_TRIM_THRESHOLD, 1 << 29);
}

}

int main(int count, char** arguments)
{
    keepFreedMemory();
    openMissingStreams();
    // A core file would hold what was typed, passwords and logins too.
    ::prctl(PR_SET_DUMPABLE, 0);
    std::signal(SIGABRT, tellOfAbort);
    const std::vector<std::string> words(arguments + 1, arguments + count);
    if (words == std::vector<std::string>{"--help"}) {
        std::cout << usage();
        return 0;
    }
    int status = 0;
    Request request;
    try {
        request = readRequest(words);
        serve(request);
        status = wasWarned();
    } catch (const UsageError& error) {
        std::cerr << "run: " << error.what() << "\n\n" << usage();
        return 2;
    } catch (const LimitPassed& limit) {
        startAnew(limit.what());
        tellWhyItFails(ui::escapeControls(limit.what()));
        status = 1;
    } catch (const Refusal& refusal) {
        tellWhyItFails(ui::escapeControls(refusal.what()));
        status = 1;
    } catch (const std::bad_alloc&) {
        startAnew(messageOf(errOutOfMemory));
        tellWhyItFails(messageOf(errOutOfMemory));
        status = 1;
    }
    unloadPlugins();
    return ui::savePreferences() ? status : std::max(status, 1);
}
