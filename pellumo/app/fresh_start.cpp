/*
 * Replaces the running process by a new one of the same program when a word breaks off, so that
 * the words before it are done once more in silence and the rest goes on behind it. `beginOpening`
 * and then `workOn` note which file and bytes the form came from, and `beginWord` and `endWord`
 * bracket each word to learn which ones may be repeated. `startAnew` writes the remaining words
 * into a memory file and calls `execv`; in the new process `takeOver` reads them, which must come
 * before `beginOpening`, as that uses the descriptor found there. Words are told apart by their
 * address, so they have to stay in `present->commands` unmoved.
 */
#include "pellumo/app/fresh_start.h"

#include "pellumo/app/answers.h"
#include "pellumo/app/command_run.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/words.h"
#include "pellumo/cos/files.h"
#include "pellumo/model/changed_files.h"
#include "pellumo/model/model.h"
#include "pellumo/script/console.h"
#include "pellumo/script/script.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/view/view.h"
#include "system/lasting_acts.h"
#include "system/replacement.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string_view>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace pellumo {
namespace {

// Starts are counted from 0. With 0 to 4 the rest of the words goes along to the next process,
// with 5 only an export is added to the repeated ones, and with 6 `startAnew` returns at once.
constexpr int mostStarts = 5; // each may take minutes; one more only keeps what was entered

// Tells whether somebody has written the file, or put another one in its place or none.
struct FileState {
    // When `stat` fails, `parts` stays all zero, which is what `isGone` looks for. Two states of a
    // missing file are therefore equal.
    explicit FileState(const std::string& name)
    {
        struct stat found { };
        if (::stat(name.c_str(), &found) == 0)
            parts = {static_cast<std::int64_t>(found.st_ino), found.st_size, found.st_mtim.tv_sec,
                found.st_mtim.tv_nsec};
    }
    bool isGone() const { return parts == decltype(parts){}; }
    bool operator==(const FileState&) const = default;

    std::array<std::int64_t, 4> parts{};
};
std::optional<FileState> opened; // nothing where the file was another one already
// The form as it was read, for the case that the file on disk is another one by the time of a new
// start. Empty for form data, which then can't be started anew.
cos::SharedBytes openedBytes;
mode_t openedMode = S_IRUSR | S_IWUSR; // what is saved later is as private as the form

// Opening this path gives a memory file a read position of its own at the start, although writing
// has left the descriptor's position at the end.
std::string nameOf(int descriptor)
{
    return "/proc/self/fd/" + std::to_string(descriptor);
}

// Null while no request is worked on; then `startAnew` does nothing.
const Request* present = nullptr;
// The outermost word that runs, and the last one that has begun inside it.
std::atomic<const Command*> outermost = nullptr;
std::atomic<const Command*> latest = nullptr;
// Words can run inside other words; only the step from 0 to 1 and back counts as the beginning and
// end of an outermost one.
int depth = 0;
// The count of lasting acts when the outermost word began. A different count at its end means that
// repeating the word would do such an act twice.
int actsBefore = 0;
// They were refused, or have sent something.
std::set<const Command*> notRepeated;
std::vector<const Command*> senders; // which may have filled in what the answer brought

// How often the scripts had asked for the time or for a random number, before the words that are
// done once more.
std::optional<std::string> clockReads;

// Keyed by the file that the message is about, and handed on to the next process, since the file
// may be written only there.
std::map<std::filesystem::path, std::string> messagesOnceWritten;

int loudErrors = -1;
// Set exactly while the output is muted, so it also serves as the sign that words are still being
// repeated.
std::streambuf* loudOutput = nullptr;

bool isNamed(const Command& command, std::initializer_list<std::string_view> names)
{
    return std::ranges::find(names, command.word->name) != names.end();
}

// Compares addresses, not names: `command.word` has to point at the entry in the word tables
// itself, as a copy would count as entering something.
bool entersSomething(const Command& command)
{
    const auto isAmong = [&](const WordSubject& subject) {
        return std::ranges::any_of(
            subject.words, [&](const Word& word) { return &word == command.word; });
    };
    return !isAmong(readingWords) && !isAmong(savingWords)
        && !isNamed(command, {"answer", "export"});
}

// The text is only compared with an earlier one, so it needn't be a number. It is empty without a
// document or script engine.
std::string countClockReads()
{
    const ViewDoc shown = view::getActiveViewDoc();
    const PDDoc document = shown ? view::getPDFDocument(shown) : nullptr;
    return document && script::isEngineEnabled()
        ? script::runInConsole(document, "typeof AFClockReads == 'function' && AFClockReads()").text
        : "";
}

// Takes in the words nested in the outermost one too, which stand behind it in the same array, up
// to the last that has begun.
void repeatNoMore()
{
    for (const Command* each = outermost; each <= latest; ++each)
        notRepeated.insert(each);
}

// Without what was typed, which may be a password.
std::string describe(const Command& command)
{
    const bool namesField = command.word->arguments.starts_with("NAME");
    return std::string{command.word->name} + (namesField ? " " + command.arguments[0] : "");
}

// Beside the file. None that is there already is replaced.
std::string freeName(const std::filesystem::path& file, const std::string& extension)
{
    // For form.pdf and ".xml" this tries form.xml, then form-2.xml, then form-3.xml.
    for (int number = 1;; ++number) {
        std::filesystem::path other = file;
        other.replace_extension();
        other += (number > 1 ? "-" + std::to_string(number) : "") + extension;
        std::error_code error;
        if (!std::filesystem::exists(other, error))
            return other;
    }
}

// What somebody else has put into the form's file meanwhile stays.
void saveBeside(std::vector<Command>& commands)
{
    // Chosen once, so that several saves into the form's file all go to the same new one.
    const std::string other
        = freeName(present->file, std::filesystem::path{present->file}.extension());
    bool isAny = false;
    for (Command& command : commands) {
        std::error_code error;
        // Compares the files and not their names, so another path or a link to the form is caught
        // as well. A target that doesn't exist yet gives an error and false, and keeps its name.
        if (isNamed(command, {"save"})
            && std::filesystem::equivalent(command.arguments[0], present->file, error)) {
            command.arguments[0] = other;
            isAny = true;
        }
    }
    if (isAny)
        tellOnceWritten(other,
            "Somebody else has changed " + present->file
                + " since it was opened, so what was entered is saved as " + other + ".");
}

// Empty when that makes no sense.
std::vector<Command> listRest(std::size_t& redone, std::string& remark)
{
    const auto begin = present->commands.data(), end = begin + present->commands.size();
    const Command *const first = outermost, *const last = latest;
    std::vector<Command> rest;
    // Keeps the words before the failed one, without those that mustn't be repeated. With fill,
    // answer, click, where click has failed, the answer goes with the click and only fill is left.
    for (const Command* each = begin; each <= first; ++each) {
        if (each == first || notRepeated.contains(each))
            while (!rest.empty() && isNamed(rest.back(), {"answer"})) // which were for this word
                rest.pop_back();
        else
            rest.push_back(*each);
    }
    // With nothing entered before the failure, a new start would have nothing to rescue.
    if (std::ranges::none_of(rest, entersSomething))
        return {};
    // Taken before anything is added below, so the export and the words behind it are heard again.
    redone = rest.size();
    const auto keepsEntries = [](const Command& each) {
        return isNamed(each, {"save", "print", "export"});
    };
    const bool isLastStart = present->starts == mostStarts;
    // The failed word itself if it is a save, otherwise the next word behind the failed ones that
    // keeps the entries, or `end` if there is none.
    const Command* const keeping
        = isNamed(*first, {"save"}) ? first : std::find_if(last + 1, end, keepsEntries);
    if (keeping == first || (isLastStart && keeping != end)) {
        const std::string data = freeName(keeping->arguments[0], ".xml");
        rest.push_back(parseCommands({"export", data}).front());
        tellOnceWritten(data, "What was entered is in " + data + ", which \"import\" reads.");
    }
    remark = isLastStart   ? "That is left out, with all that comes behind it."
        : keeping == first ? "The program tries to export what was entered."
                           : "That is left out, and what came before is done once more.";
    // Begins behind `last`, not `first`, since words nested in the failed one have had their turn.
    if (!isLastStart)
        rest.insert(rest.end(), last + 1, end);
    // Repeating words whose result is kept nowhere would be in vain, so the list is then given up.
    return std::ranges::any_of(rest, keepsEntries) ? rest : std::vector<Command>{};
}

// The length goes first, so a part may hold spaces, line breaks or nothing: "fill" becomes "4
// fill", an empty part "0 ".
void add(std::string& text, const std::string& part)
{
    text += std::to_string(part.size()) + ' ' + part;
}

// In memory alone: there may be passwords in it. -1 when it can't be had.
int writeForNext(std::string_view text)
{
    // Without the close-on-exec flag, so the descriptor is still open behind `execv`, where its
    // number is all the next process gets.
    const int file = ::memfd_create("words", 0);
    while (file >= 0 && !text.empty()) {
        // `write` may take only a part of the text; the loop goes on with what is left.
        const ssize_t written = ::write(file, text.data(), text.size());
        if (written <= 0) {
            ::close(file);
            return -1;
        }
        text.remove_prefix(static_cast<std::size_t>(written));
    }
    return file;
}

// Four numbers come first: repeated words, starts, descriptor of the form's bytes or -1, and
// messages. Then follow pairs of file and message, then the words. `takeOver` reads the same
// order, so both have to change together.
int writeForNext(const std::vector<Command>& commands, std::size_t redone, int bytes)
{
    std::string text;
    add(text, std::to_string(redone));
    add(text, std::to_string(present->starts + 1));
    add(text, std::to_string(bytes));
    add(text, std::to_string(messagesOnceWritten.size()));
    for (const auto& [file, message] : messagesOnceWritten) {
        add(text, file);
        add(text, message);
    }
    for (const Command& command : commands) {
        add(text, std::string{command.word->name});
        for (const std::string& argument : command.arguments)
            add(text, argument);
    }
    return writeForNext(text);
}

}

// Answers the path to open. With bytes handed over that is a copy in a temporary folder under the
// form's own name, and `opened` stays empty, so a further start hands the bytes on again. When the
// copy fails, it falls back to the file itself.
std::string beginOpening(const Request& request)
{
    struct stat found { };
    if (::stat(request.bytes < 0 ? request.file.c_str() : nameOf(request.bytes).c_str(), &found)
        == 0)
        openedMode = found.st_mode & ACCESSPERMS;
    if (request.bytes < 0) {
        // Noted before the file is read, so a change made while it is being read is noticed too.
        opened.emplace(request.file);
        return request.file;
    }
    const std::unique_ptr<PathRecord> folder{support::getTempPath(nullptr, nullptr)};
    if (!folder)
        return request.file;
    const std::filesystem::path copy
        = folder->file / std::filesystem::path{request.file}.filename();
    std::error_code error;
    std::filesystem::create_directory(folder->file, error);
    std::filesystem::copy_file(nameOf(request.bytes), copy, error);
    ::close(request.bytes);
    return error ? request.file : copy.string();
}

// Needs the form to be the active view already, as the bytes are taken from its document. Null
// ends the work and lets go of them.
void workOn(const Request* request)
{
    present = request;
    const ViewDoc shown = request ? view::getActiveViewDoc() : nullptr;
    openedBytes = shown && !namesFormData(request->file)
        ? cos::bytesOfFile(model::getCosDoc(view::getPDFDocument(shown)))
        : cos::SharedBytes{};
}

void beginWord(const Command& command)
{
    if (depth++ == 0) {
        outermost = &command;
        actsBefore = os::lastingActs();
    }
    latest = &command;
    if (!loudOutput || !present)
        return;
    // Counted at the first word after a new start, before the repeated ones have run, as the base
    // for the comparison below.
    if (!clockReads)
        clockReads = countClockReads();
    // With `redone` at 3 the words 0 to 2 stay silent, and the one at 3 turns the output on again.
    // Later words return above, since `loudOutput` is null by then.
    if (&command < present->commands.data() + present->redone)
        return;
    const bool mayDiffer = countClockReads() != *clockReads;
    speakAgain();
    if (mayDiffer)
        ui::tellPerson("What the form has drawn by chance or taken from the clock may be something "
                       "else now than before.");
}

// True only when the outermost word has ended.
bool endWord()
{
    if (--depth > 0)
        return false;
    // These write the same once more.
    if (os::lastingActs() != actsBefore
        && !isNamed(*outermost, {"save", "print", "export", "picture"})) {
        repeatNoMore();
        if (entersSomething(*outermost))
            senders.push_back(outermost);
    }
    return true;
}

// True when the failure has been told and the run can go on with the next word. That holds for
// refusals once a new start has got past its repeated words, and for host refusals of words that
// only read while entries await saving.
bool leavesOut(const std::exception_ptr& failure)
{
    const bool isBehindOneLeftOut = present && present->starts > 0 && !loudOutput;
    // A page that can't be drawn or read keeps nobody from saving what he has entered.
    const bool onlyReads = awaitsSaving() && isNamed(*outermost, {"print", "picture", "find"});
    try {
        std::rethrow_exception(failure);
    } catch (const LimitPassed&) {
        return false;
    } catch (const Refusal& refusal) {
        if (!isBehindOneLeftOut && !(onlyReads && dynamic_cast<const HostRefusal*>(&refusal)))
            return false;
        // A reason that already begins with the word isn't given the word twice.
        const std::string word = describe(*outermost) + ": ", reason = refusal.what();
        ui::tellPerson(reason.starts_with(word) ? reason : word + reason);
    } catch (...) {
        return false;
    }
    repeatNoMore();
    wasWarned() = true;
    return true;
}

// Comes back only when no new start is possible or `execv` has failed; otherwise the process is
// replaced here.
void startAnew(const std::string& reason)
{
    if (!present || !outermost || present->starts > mostStarts
        || model::timesSavedInto(present->file) > 0) // which has some of what was entered
        return;
    std::size_t redone = 0;
    std::string remark;
    std::vector<Command> rest = listRest(redone, remark);
    const FileState now{present->file};
    // `opened` is empty when this process itself worked from handed-over bytes. The file on disk
    // then counts as another one, whatever its state.
    const bool isOther = !opened || *opened != now;
    if (!rest.empty() && isOther && openedBytes.empty()) {
        speakAgain();
        return ui::tellPerson(present->file
            + " was changed or taken away after it was opened, so what came before can't be done "
              "once more.");
    }
    // When the file is gone there is nothing of somebody else's to spare, and saves keep its name.
    if (isOther && !now.isGone())
        saveBeside(rest);
    const int bytes = !rest.empty() && isOther ? writeForNext(openedBytes) : -1;
    // The memory file carries the form's permissions along; `beginOpening` reads them back with
    // `stat`.
    if (bytes >= 0)
        ::fchmod(bytes, openedMode);
    // Gives up too when the form has changed but its bytes couldn't be put into memory, as the
    // words would then meet another form.
    const int words
        = rest.empty() || (isOther && bytes < 0) ? -1 : writeForNext(rest, redone, bytes);
    if (words < 0)
        return;
    // The next process inherits the error output as it is, so it must no longer lead to /dev/null.
    // `execv` also drops what is still buffered in `std::cout`, hence the flush.
    speakAgain();
    std::cout.flush();
    ui::tellPerson(
        describe(*outermost) + ": " + reason + (reason.ends_with('.') ? " " : ". ") + remark);
    for (const Command* sender : senders)
        ui::tellPerson(describe(*sender)
            + " has sent or saved something, and isn't done once more. "
              "What it has filled in may be missing now.");
    std::vector<std::string> arguments{"run", "--again", std::to_string(words)};
    arguments.insert(arguments.end(), present->options.begin(), present->options.end());
    arguments.push_back(present->file);
    // Collected only once `arguments` is complete, since its growth could move the strings and
    // leave the pointers dangling.
    std::vector<char*> pointers;
    for (std::string& argument : arguments)
        pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    // `execv` runs no destructors or exit handlers, so this has to happen before it.
    os::removeLeftovers();
    ::execv("/proc/self/exe", pointers.data());
    ::close(words);
}

void tellOnceWritten(const std::string& file, const std::string& message)
{
    // Works for a file that doesn't exist yet, and lets `noteWritten` find the message under
    // another spelling of the path.
    std::error_code error;
    messagesOnceWritten[std::filesystem::weakly_canonical(file, error)] = message;
}

void noteWritten(const std::string& file)
{
    std::error_code error;
    // Taken out of the map, so a second save into the file doesn't tell it again.
    if (const auto message
        = messagesOnceWritten.extract(std::filesystem::weakly_canonical(file, error)))
        ui::tellPerson(message.mapped());
}

void takeOver(Request& request, int file)
{
    std::ifstream text{nameOf(file), std::ios::binary};
    std::vector<std::string> parts;
    // Parts follow each other without a separator, as in "4 fill3 abc". The loop has read
    // everything only if it stops at the end of the file, which is checked below.
    for (std::size_t size = 0; text >> size && text.get() == ' ';) {
        std::string part(size, '\0');
        text.read(part.data(), static_cast<std::streamsize>(size));
        parts.push_back(std::move(part));
    }
    constexpr std::size_t head = 4;
    const std::size_t messages
        = parts.size() < head ? 0 : std::strtoul(parts[head - 1].c_str(), nullptr, 10);
    // The size is compared with `head` before the subtraction, which would wrap around otherwise.
    // The last condition keeps the pairs inside `parts`: with 2 messages the words begin at part
    // 8.
    if (!text.eof() || parts.size() < head || messages > (parts.size() - head) / 2)
        throw UsageError{"--again is for the program itself"};
    const auto words = parts.begin() + static_cast<std::ptrdiff_t>(head + 2 * messages);
    for (auto part = parts.begin() + head; part != words; part += 2)
        messagesOnceWritten.emplace(part[0], part[1]);
    ::close(file);
    request.redone = std::strtoul(parts[0].c_str(), nullptr, 10);
    request.starts = std::atoi(parts[1].c_str());
    request.bytes = std::atoi(parts[2].c_str());
    request.commands = parseCommands({words, parts.end()});
    // There is a new start only because a word failed, and the warning would be lost with the
    // former process.
    wasWarned() = true;
    // Without a buffer the stream drops what is written to it. `speakAgain` gives the buffer back,
    // which also clears the error state that this sets.
    loudOutput = std::cout.rdbuf(nullptr);
    // A copy of the error output to come back to, numbered 3 or above to keep clear of the
    // standard descriptors.
    loudErrors = ::fcntl(STDERR_FILENO, F_DUPFD_CLOEXEC, 3);
    if (const int silence = ::open("/dev/null", O_WRONLY | O_CLOEXEC); silence >= 0) {
        ::dup2(silence, STDERR_FILENO);
        ::close(silence);
    }
}

void speakAgain()
{
    if (!loudOutput)
        return;
    // What is still buffered belongs to the repeated words, so it has to go out before the
    // descriptor is switched back.
    std::fflush(stderr);
    ::dup2(loudErrors, STDERR_FILENO);
    ::close(loudErrors);
    std::cout.rdbuf(std::exchange(loudOutput, nullptr));
}

}
