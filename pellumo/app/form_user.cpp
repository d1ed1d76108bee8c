#include "pellumo/app/form_user.h"

#include "pellumo/api/forms.h"
#include "pellumo/app/failure_watch.h"
#include "pellumo/app/own_path.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/model/model.h"
#include "pellumo/net/net.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/input.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cerrno>
#include <utility>

namespace pellumo {
namespace {

constexpr std::int32_t aSecond = 60; // in ticks

// The host asks again after each wrong password, until there is no answer.
struct PasswordQuestion {
    std::optional<std::string> (*ask)() = nullptr;
    bool asked = false;
    bool answered = false;
} question;

bool unlock(PDDoc document)
{
    question.asked = true;
    const std::optional<std::string> password = question.ask();
    question.answered |= password.has_value();
    return password && model::unlockDoc(document, *password);
}

}

FormUser::FormUser(
    const std::string& file, std::optional<std::string> (*password)(), std::ostream& output)
    : output_{output}
{
    question = {password};
    PDDoc document = nullptr;
    const std::int32_t code = catchError([&] {
        const OwnPath path{file};
        document = model::openDoc(path.get(), path.fileSystem(), unlock, true);
    });
    if (!document && question.asked)
        throw Refusal{file + (question.answered ? ": wrong password" : ": needs a password")};
    if (!document)
        throw Refusal{file + ": " + messageOf(code)};
    document_ = view::openDocWindow(document, nullptr);
    view::runIdle(aSecond);
    if (view::isViewDocDead(document_))
        throw Refusal{file + ": it closes itself as it opens"};
}

FormUser::~FormUser()
{
    while (const ViewDoc shown = view::getActiveViewDoc())
        view::closeDoc(shown);
}

void FormUser::run(const Command& command)
{
    requireScriptsWentWell(); // as the document opened
    if (!Forms)
        throw Refusal{"the forms plug-in offers no fields"};
    const std::int32_t code = catchError([&] { command.word->run(*this, command.arguments); });
    requireScriptsWentWell();
    if (code)
        throw Refusal{std::string{command.word->name} + ": " + messageOf(code)};
    waitForAnswers();
    if (view::isViewDocDead(document_))
        throw Refusal{"the form has closed its document"};
}

// An answer may open another document, which is then the one before him.
void FormUser::waitForAnswers()
{
    const FailureWatch watch;
    net::finishTransfers();
    view::runIdle(aSecond);
    requireScriptsWentWell();
    watch.requireNone();
    if (!view::isViewDocDead(document_))
        document_ = view::getActiveViewDoc();
}

void FormUser::save(const std::string& file)
{
    auto copy = os::Replacement::begin(file);
    if (!copy && (file.empty() || errno == EISDIR || errno == ENOTSUP))
        throw Refusal{inQuotes(file) + " names no file"};
    if (!copy)
        throw Refusal{file + ": " + messageOf(fileErrorFrom(errno, errFileWrite))};
    const OwnPath path{copy->path()};
    if (const std::int32_t code
        = view::saveTo(document_, path.fileSystem(), path.get(), SaveParams::copy))
        throw Refusal{file + ": " + messageOf(code)};
    // Of two copies under one name the later one counts.
    std::erase_if(saved_, [&](const auto& earlier) { return earlier->target() == copy->target(); });
    saved_.push_back(std::move(copy));
}

void FormUser::keepSavedFiles()
{
    requireScriptsWentWell();
    for (const auto& copy : std::exchange(saved_, {}))
        if (!copy->commit()) {
            const std::int32_t code = fileErrorFrom(errno, errFileWrite);
            throw Refusal{copy->target().string() + ": " + messageOf(code)};
        }
}

void FormUser::clickOn(PDAnnot widget)
{
    PageView pageView = view::getPageView(document_);
    if (!view::annotHandler(widget))
        throw Refusal{"no plug-in handles form fields"};
    view::scrollAnnotIntoView(pageView, widget);
    view::CurrentPage current{pageView, view::annotPage(pageView, widget)};
    const DeviceRect rect = view::getAnnotRect(pageView, widget);
    view::click(pageView, (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
}

void FormUser::leaveField()
{
    view::click(view::getPageView(document_), -1, -1);
}

}
