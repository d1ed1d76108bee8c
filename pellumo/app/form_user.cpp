#include "pellumo/app/form_user.h"

#include "pellumo/api/forms.h"
#include "pellumo/app/own_path.h"
#include "pellumo/model/model.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/input.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/view.h"

#include <algorithm>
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
}

FormUser::~FormUser()
{
    std::error_code ignored;
    for (const SavedFile& file : saved_)
        std::filesystem::remove(file.temporary, ignored);
    view::closeDoc(document_);
}

void FormUser::run(const Command& command)
{
    if (!Forms)
        throw Refusal{"the forms plug-in offers no fields"};
    const std::int32_t code = catchError([&] { command.word->run(*this, command.arguments); });
    if (code)
        throw Refusal{std::string{command.word->name} + ": " + messageOf(code)};
    view::runIdle(aSecond);
    if (view::isViewDocDead(document_))
        throw Refusal{"the form has closed its document"};
}

void FormUser::save(const std::string& file)
{
    namespace fs = std::filesystem;
    // The file behind a link is replaced, not the link.
    std::error_code error;
    const fs::path resolved = fs::canonical(file, error);
    const fs::path target = error ? fs::path{file} : resolved;
    if (file.empty() || fs::is_directory(target, error))
        throw Refusal{inQuotes(file) + " names no file"};
    const fs::path temporary = target.parent_path() / ("." + target.filename().string() + ".part");
    const OwnPath path{temporary};
    // Of two copies under one name the later one counts.
    std::erase_if(saved_, [&](const SavedFile& saved) { return saved.target == target; });
    saved_.push_back({temporary, target});
    if (const std::int32_t code
        = view::saveTo(document_, path.fileSystem(), path.get(), SaveParams::copy))
        throw Refusal{file + ": " + messageOf(code)};
    if (fs::exists(target, error))
        fs::permissions(temporary, fs::status(target, error).permissions(), error);
}

void FormUser::keepSavedFiles()
{
    for (const auto& [temporary, target] : std::exchange(saved_, {})) {
        std::error_code error;
        std::filesystem::rename(temporary, target, error);
        if (!error)
            continue;
        std::error_code ignored;
        std::filesystem::remove(temporary, ignored);
        throw Refusal{target.string() + ": " + error.message()};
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
