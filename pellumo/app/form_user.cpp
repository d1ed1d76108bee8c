#include "pellumo/app/form_user.h"

#include "pellumo/api/forms.h"
#include "pellumo/api/layout_time.h"
#include "pellumo/api/packed_data.h"
#include "pellumo/api/xfa.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/command_run.h"
#include "pellumo/app/failure_watch.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/fresh_start.h"
#include "pellumo/app/live_fields.h"
#include "pellumo/app/notices.h"
#include "pellumo/app/own_path.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/cos/changed_file.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/given_password.h"
#include "pellumo/cos/safe_file.h"
#include "pellumo/graphics/page_reader.h"
#include "pellumo/model/changed_files.h"
#include "pellumo/model/model.h"
#include "pellumo/net/net.h"
#include "pellumo/net/trust.h"
#include "pellumo/script/limits.h"
#include "pellumo/security/field_values.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/security/signed_texts.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/file_record.h"
#include "pellumo/sync/synchronisation.h"
#include "pellumo/ui/authoring/edit_mode.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/data_sets.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/input.h"
#include "pellumo/view/opening.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"
#include "system/evaluation_time.h"
#include "system/save_lock.h"
#include "system/work_limit.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <filesystem>
#include <list>
#include <map>
#include <optional>
#include <set>
#include <strings.h>
#include <utility>

namespace pellumo {
namespace {

constexpr std::int32_t aSecond = 60; // in ticks

// A handler that runs out of memory ends, and those who called it don't hear of that.
void requireWithin(const os::WorkLimit& limit)
{
    if (limit.isPassed())
        throw LimitPassed{messageOf(limit.isTimeUp() ? errTakesTooLong : errOutOfMemory)};
}

[[noreturn]] void refuse(const std::string& what, std::int32_t code)
{
    const std::string reason = what + ": " + messageOf(code);
    if (code == errOutOfMemory || code == errTakesTooLong || code == errDecodesTooLarge)
        throw LimitPassed{reason};
    throw HostRefusal{reason};
}

ViewDoc openOnScreen(const std::string& file, std::optional<std::string> (*password)())
{
    const OwnPath path{file};
    // While a PDF opens, alerts are remarks. While data does, they say why it is not in its form.
    std::optional<FailureWatch> watch;
    if (namesFormData(file))
        watch.emplace();
    const char* lock = nullptr;
    const bool hasPassword = cos::givenPassword().has_value();
    view::documentPasswordQuestion() = [&](const std::string&) {
        const std::optional<std::string> answer = password();
        if (answer || !lock)
            lock = answer ? "wrong password" : "needs a password";
        return answer;
    };
    script::countRunsOfOpening();
    const auto begin = std::exchange(ui::person().beginDialog, tellNotice);
    ViewDoc opened = nullptr;
    const std::int32_t code
        = catchError([&] { opened = view::openFile(path.get(), path.fileSystem()); });
    ui::person().beginDialog = begin;
    // Later ones may be a server's answer, a returned form or a button's icon.
    view::documentPasswordQuestion() = [](const std::string& name) {
        return ui::person().givePassword("What is the password of " + name + "?");
    };
    if (!opened && !lock && code == errNotPermitted && hasPassword && !cos::givenPassword())
        lock = "wrong password";
    if (!opened && lock)
        throw Refusal{file + ": " + lock};
    if (code)
        throw Refusal{file + ": " + messageOf(code)};
    if (watch)
        watch->requireNoError();
    if (!opened)
        throw Refusal{file + ": its form was not opened"};
    return opened;
}

// What goes on behind a progress bar while the viewer is idle, batch by batch, and what it leaves
// to be done on servers.
void waitForProgress()
{
    if (!ui::shownProgress().running)
        return;
    constexpr int longestRest = 20; // rounds without progress
    std::int32_t value = -1;
    for (int rest = 0; ui::shownProgress().running && !ui::modalWindow() && rest < longestRest;
         ++rest) {
        if (std::exchange(value, ui::shownProgress().value) != ui::shownProgress().value)
            rest = 0;
        view::runIdle(aSecond);
    }
    sync::finishSynchronisation();
}

}

bool namesFormData(const std::string& file)
{
    const std::string extension = std::filesystem::path{file}.extension();
    return std::ranges::any_of(std::array{".fdf", ".xfdf", ".xdp", ".xml"},
        [&](const char* each) { return strcasecmp(extension.c_str(), each) == 0; });
}

FormUser::FormUser(
    const std::string& file, std::optional<std::string> (*password)(), std::ostream& output)
    : timeToOpen_{std::make_unique<os::TimeGuard>()}
    , output_{output}
    , document_{openOnScreen(file, password)}
    , file_{file}
{
    setOwnDocument(view::getPDFDocument(document_));
}

void FormUser::settle()
{
    constexpr std::int32_t tenSeconds = 10 * aSecond;
    const os::WorkLimit limit;
    const ViewDoc opened = document_;
    bool hasAsked = false;
    const auto begin = std::exchange(ui::person().beginDialog, nullptr);
    ui::person().beginDialog = [&] {
        hasAsked = true;
        begin();
    };
    // What the file tells by itself is a remark. What he has chosen in its dialog may fail.
    const auto answer = ui::person().answerAlert;
    ui::person().answerAlert = [&](const ui::Alert& alert) {
        constexpr std::int32_t errorIcon = 1;
        wasWarned() |= hasAsked && alert.icon == errorIcon && alert.buttons.size() < 2;
        return answer(alert);
    };
    view::runIdle(aSecond);
    ui::person().answerAlert = answer;
    ui::person().beginDialog = begin;
    // What he has chosen there may take the place of the document.
    if (hasAsked) {
        view::runIdle(tenSeconds);
        document_ = view::getActiveViewDoc();
    }
    requireWithin(limit);
    if (!document_ || (document_ == opened && view::isViewDocDead(document_)))
        throw Refusal{file_ + ": it closes itself as it opens" + howToOpenWithoutScripts};
    own_ = document_;
    setOwnDocument(view::getPDFDocument(own_));
    ui::numberRowsAnew(view::getPDFDocument(document_));
    tellOfTextsSinceSigned();
}

void FormUser::tellOfTextsSinceSigned()
{
    const std::string changes = security::describeTextsSinceSigned(view::getPDFDocument(document_));
    if (!changes.empty() && changes != toldTexts_)
        ui::showNote("This form says something else than when it was signed:\n" + changes);
    toldTexts_ = changes;
}

FormUser::~FormUser()
{
    while (const ViewDoc shown = view::getActiveViewDoc())
        view::closeDoc(shown);
}

void FormUser::run(const Command& command)
{
    try {
        runWord(command);
    } catch (const UnframedError& error) { // of a damaged object, beside what the word does
        refuse(std::string{command.word->name}, error.code);
    }
}

void FormUser::runWord(const Command& command)
{
    requireScriptsWentWell(); // as the document opened
    if (!Forms)
        throw Refusal{"the forms plug-in offers no fields"};
    // The server of what he has opened may ask for his login, which the first answers can be.
    if (!hasSynchronised_) {
        if (command.word->name == std::string_view{"answer"})
            return command.word->run(*this, command.arguments);
        hasSynchronised_ = true;
        view::runIdle(aSecond); // it may ask for more
        sync::finishSynchronisation();
    }
    script::countRunsAnew();
    net::countReachedAnew();
    os::EvaluationTime::countAnew();
    graphics::PagesTime::countAnew();
    // The first one has what opening the file has left.
    const std::unique_ptr<os::TimeGuard> guard
        = timeToOpen_ ? std::move(timeToOpen_) : std::make_unique<os::TimeGuard>();
    const os::WorkLimit limit;
    const std::optional<std::string> openField = openField_;
    CPDField* const focus = openField ? nullptr : findFocusedField(document_);
    const std::string focusLabel = focus ? labelOf(focus) : "";
    std::optional<ScriptWatch> scripts;
    if (openField || focus)
        scripts.emplace(openField ? *openField : fullNameOf(focus));
    std::optional<WarningWatch> warnings;
    if (isEditingText(document_))
        warnings.emplace();
    std::int32_t code = 0;
    try {
        code = catchError([&] { command.word->run(*this, command.arguments); });
    } catch (const Refusal&) {
        requireWithin(limit); // or a field that is too large to be edited would take no text
        requireOpen();
        throw;
    }
    previousWord_ = command.word->name;
    requireWithin(limit);
    requireScriptsWentWell();
    if (code) {
        requireOpen();
        refuse(std::string{command.word->name}, code);
    }
    if (openField && scripts->hasRefused)
        throw Refusal{inQuotes(*openField) + " does not take what was typed"};
    // Any word may end what keys have entered. "write" tells this itself.
    if (focus && previousWord_ != "write"
        && (previousWord_ == "key" ? scripts->hasRefused : scripts->hasRefusedEntry)) {
        ui::tellPerson(inQuotes(onOneLine(focusLabel)) + " does not take what was entered.");
        wasWarned() = true;
    }
    if (warnings && warnings->hasWarned && formerValue_)
        wasWarned() |= readFormValue(document_, formerValue_->name) == formerValue_->value;
    if (!isEditingText(document_))
        openField_.reset();
    waitForAnswers();
    requireWithin(limit);
    requireOpen();
}

void FormUser::requireOpen() const
{
    if (view::isViewDocDead(document_))
        throw Refusal{"the form has closed its document"};
}

void FormUser::rememberValue(const std::string& name)
{
    formerValue_.reset();
    if (XFA.isXFADocument(view::getPDFDocument(document_)))
        formerValue_ = {name, readFormValue(document_, name)};
}

// An answer may open another document, which is then the one before him.
void FormUser::waitForAnswers()
{
    const FailureWatch watch;
    isWaitingForAnswers_ = true;
    const ViewDoc sent = view::getActiveViewDoc();
    // What a command does later may send something, too.
    for (int round = 0; round < 2; ++round) {
        net::finishTransfers();
        sync::finishSynchronisation();
        view::runIdle(aSecond);
    }
    waitForProgress();
    isWaitingForAnswers_ = false;
    // Who writes "save" next means what he has entered.
    if (sent == own_ && view::getActiveViewDoc() != sent && view::hasUnsavedSteps(sent))
        ui::tellPerson(
            "A document has come as the answer, and the words that follow work on it. What "
            "was entered in "
            + inQuotes(std::filesystem::path{file_}.filename().string()) + " isn't saved.");
    requireScriptsWentWell();
    // Who has sent something may want to save what its server didn't take, or to send it again.
    constexpr std::string_view senders[] = {"press", "key", "import", "menu", "click"};
    if (std::ranges::find(senders, previousWord_) != std::end(senders))
        watch.tellAny();
    else
        watch.requireNone();
    if (!view::isViewDocDead(document_))
        document_ = view::getActiveViewDoc();
    if (view::isViewDocDead(own_)) { // another one has taken its place, as when it was signed
        own_ = document_;
        setOwnDocument(view::getPDFDocument(own_));
    }
}

// A script that was stopped for its memory may have left an XFA form with so many rows that nobody
// can open it again.
static void requireSmallEnough(PDDoc document, Path copy)
{
    if (!hasFilledMemory() || !XFA || !XFA.isXFADocument(document))
        return;
    const os::WorkLimit limit;
    const std::int32_t code = catchError([&] {
        const auto asksNobody = [](PDDoc) { return false; };
        constexpr std::int32_t asForAWindow = 1;
        if (const PDDoc again = model::openDoc(copy, nullptr, asksNobody, true)) {
            const std::int32_t error
                = catchError([&] { XFA.convertDocumentForm(again, asForAWindow); });
            model::closeDoc(again);
            if (error == errOutOfMemory || error == errTakesTooLong)
                raiseError(error);
        }
    });
    if (limit.isPassed() || code == errOutOfMemory || code == errTakesTooLong)
        throw LimitPassed{"the form has become too large to be opened again"};
}

// Empty where nobody has entered anything
static std::string entryOf(CPDField* field)
{
    const FieldType type = typeOf(field);
    if (type == FieldType::signature)
        return model::isKind(
                   model::entryOf(Forms.getFieldCosObj(field), "V"_atom), CosKind::dictionary)
            ? "signed"
            : "";
    if (type == FieldType::button || isReadOnly(field) || isPassword(field))
        return "";
    const std::string value = valueOf(field);
    return value == "Off" ? "" : value;
}

// By the names of the fields. They may be copies of one form.
static std::map<std::string, std::string> entriesOf(PDDoc document)
{
    std::map<std::string, std::string> entries;
    Forms.enumFields(
        document, true, false,
        [](CPDField* field, void* all) {
            if (const std::string entry = entryOf(field); !entry.empty())
                static_cast<std::map<std::string, std::string>*>(all)->emplace(
                    fullNameOf(field), entry);
            return true;
        },
        &entries);
    return entries;
}

// The same for live forms, whose fields stand on no page: those of the other one that are empty
// here.
static std::map<std::string, std::string> findLiveEntriesLost(
    PDDoc document, std::string_view there)
{
    std::map<std::string, std::string> lost;
    security::useOpenedForm(there, [&](PDDoc other) {
        const security::FieldValues own{document};
        for (const auto& [name, change] : security::FieldValues{other}.changesUntil(own)) {
            const auto& [line, before, now, isOfPage] = change;
            const bool isEntry = !isOfPage && !before.isFixed && !before.isPushButton
                && !before.isResult && !before.isReadOnly && !before.secret;
            if (isEntry && now.text.empty() && !before.text.empty())
                lost.emplace(name, before.item.empty() ? before.text : before.item);
        }
    });
    return lost;
}

// A colleague may have filled in his part of the form in a copy of his own.
static void tellOfLostEntries(PDDoc document, const std::string& file, const std::string& there)
{
    std::string lost;
    const auto add = [&](const std::string& name, const std::string& value) {
        lost += (lost.empty() ? "" : ", ") + name + " (" + onOneLine(value) + ")";
    };
    bool isLive = false;
    security::useOpened(there, [&](PDDoc other) {
        const auto idOf
            = [](PDDoc each) { return cos::getDocumentId(model::getCosDoc(each)).permanent; };
        if (idOf(document).empty() || idOf(other) != idOf(document))
            return;
        const std::map<std::string, std::string> own = entriesOf(document);
        for (const auto& [name, value] : entriesOf(other))
            if (!own.contains(name))
                add(name, value);
        isLive = XFA && XFA.isXFADocument(document) && own.empty();
    });
    if (isLive)
        for (const auto& [name, value] : findLiveEntriesLost(document, there))
            add(name, value);
    if (!lost.empty())
        tellOnceWritten(file,
            file
                + " is replaced. It was a copy of this form, with entries that are empty in this "
                  "one: "
                + lost);
}

// Others may have signed meanwhile what the person opened, or another copy of it.
static void requireLeaveToReplace(PDDoc document, const std::string& file)
{
    const HostFile own = model::getDocFile(document);
    std::error_code error;
    if (!own || !std::filesystem::is_regular_file(file, error)
        || std::filesystem::equivalent(file, own->path.file, error))
        return;
    const std::optional<std::string> there = cos::readWholeFile(file);
    if (!there)
        return;
    const bool mayBeSigned = there->find(security::byteRangeKey) != std::string::npos;
    const std::optional<std::string> opened
        = mayBeSigned ? cos::readWholeFile(own->path.file) : std::nullopt;
    if (!opened || !security::isOtherwiseSigned(document, *opened, *there))
        return tellOfLostEntries(document, file, *there);
    const ui::Alert question{"",
        file + " has a signature that this form lacks. Do you want to replace it?", 2,
        {"Replace", "Cancel"}, {}, false, ui::Alert::other};
    if (ui::person().answerAlert(question).button != 1)
        throw Refusal{file + ": it stays as it was signed"};
}

// Paper and pictures have none, so what stood in its fields would be lost.
static void requireLeaveToReplaceForm(const std::string& file)
{
    std::error_code error;
    const std::optional<std::string> there
        = std::filesystem::is_regular_file(file, error) ? cos::readWholeFile(file) : std::nullopt;
    if (!there)
        return;
    bool isForm = false;
    security::useOpened(*there, [&](PDDoc other) {
        Forms.enumFields(
            other, true, false,
            [](CPDField*, void* found) { return !(*static_cast<bool*>(found) = true); }, &isForm);
    });
    const ui::Alert question{"",
        file + " is a form that can be filled in. Do you want to replace it?", 2,
        {"Replace", "Cancel"}, {}, false, ui::Alert::other};
    if (isForm && ui::person().answerAlert(question).button != 1)
        throw Refusal{file + ": it stays as it was"};
}

void FormUser::save(const std::string& file)
{
    // A PDF under such a name would not be opened as one, least of all in place of the data.
    if (namesFormData(file))
        throw Refusal{file + ": the form is saved as a PDF, and \"export\" writes its data"};
    const OwnPath target{file};
    ViewDoc saved = nullptr;
    if (const std::int32_t code = catchError(
            [&] { saved = view::settleInFile(document_, target.fileSystem(), target.get()); }))
        refuse(file, code);
    requireLeaveToReplace(view::getPDFDocument(document_), file);
    prepare(file, [&](os::Replacement& copy) {
        const OwnPath path{copy.path()};
        const SavingWatch scripts;
        const std::int32_t code
            = view::saveTo(saved, path.fileSystem(), path.get(), SaveParams::copy);
        if (!code)
            requireSmallEnough(view::getPDFDocument(saved), path.get());
        return code;
    });
    saved_.back().isForm = true;
}

void refuseOpenFile(const std::string& file)
{
    const OwnPath path{file};
    if (view::findShownFile(path.get(), path.fileSystem()))
        throw Refusal{file + ": the document that is open is in this file"};
    if (ui::wouldLoseAnswers(nullptr, file))
        throw Refusal{file + ": " + messageOf(errFileHasAnswers)};
}

void FormUser::write(
    const std::string& file, const std::function<std::int32_t(os::Replacement&)>& fill)
{
    refuseOpenFile(file);
    std::error_code error;
    const std::filesystem::path target = std::filesystem::weakly_canonical(file, error);
    const auto former = std::ranges::find_if(saved_, [&](const SavedFile& each) {
        return std::filesystem::weakly_canonical(each.copy->target(), error) == target;
    });
    if (former == saved_.end())
        requireLeaveToReplaceForm(file);
    else if (former->isForm)
        throw Refusal{file + ": the form is saved there, and this needs a file of its own"};
    prepare(file, fill);
}

void FormUser::prepare(
    const std::string& file, const std::function<std::int32_t(os::Replacement&)>& fill)
{
    auto copy = os::Replacement::begin(file);
    if (!copy && (file.empty() || errno == EISDIR || errno == ENOTSUP))
        throw Refusal{inQuotes(file) + " names no file"};
    if (!copy)
        throw Refusal{file + ": " + messageOf(saveErrorFrom(errno))};
    if (const std::int32_t code = fill(*copy))
        refuse(file, code);
    const int formerSaves = model::timesSavedInto(copy->target());
    std::size_t formerContent = model::hashOfFile(copy->target());
    copy->setAside();
    // Of two copies under one name the later one counts, and may replace what the first one may.
    std::erase_if(saved_, [&](const SavedFile& each) {
        const bool isSame = each.copy->target().native() == copy->target().native();
        if (isSame && each.formerSaves == formerSaves)
            formerContent = each.formerContent;
        return isSame;
    });
    saved_.push_back({std::move(copy), formerSaves, formerContent});
}

// Several people work on one response file.
static void takeOverNewerFile(os::Replacement& copy)
{
    if (!copy.resume())
        throw Refusal{copy.target().string() + ": " + messageOf(saveErrorFrom(errno))};
    const OwnPath target{copy.target()};
    const ViewDoc shown = view::findShownFile(target.get(), target.fileSystem());
    bool isTakenOver = false;
    std::int32_t code = catchError([&] {
        isTakenOver = shown && ui::takeOverNewerFile(view::getPDFDocument(shown), copy.path());
    });
    if (!code && !isTakenOver)
        code = cos::errFileChanged;
    if (code)
        throw Refusal{copy.target().string() + ": " + messageOf(code)};
    copy.setAside();
}

void FormUser::keepSavedFiles()
{
    requireScriptsWentWell();
    // Whoever signs a document after a copy was made, or sends it, saves it with all that the copy
    // has.
    std::erase_if(saved_, [](const SavedFile& each) {
        return model::timesSavedInto(each.copy->target()) != each.formerSaves;
    });
    // In one order, or two programs might wait for each other.
    std::set<std::filesystem::path> replaced;
    for (const SavedFile& each : saved_)
        if (std::filesystem::exists(each.copy->target()))
            replaced.insert(each.copy->target());
    std::list<os::SaveLock> locks;
    std::set<std::filesystem::path> inUse;
    for (const std::filesystem::path& file : replaced)
        if (locks.emplace_back(file))
            locks.back().setAside();
        else
            inUse.insert(file);
    std::string refused; // what can't be written keeps no other file back
    const auto refuse
        = [&](const std::string& reason) { refused += (refused.empty() ? "" : "; ") + reason; };
    std::erase_if(saved_, [&](const SavedFile& each) {
        const std::filesystem::path& file = each.copy->target();
        try {
            if (inUse.contains(file))
                throw Refusal{file.string() + ": " + messageOf(errFileInUse)};
            const OwnPath target{file};
            each.copy->acceptTarget();
            if (model::isChangedByOthers(file))
                takeOverNewerFile(*each.copy);
            else if (!view::findShownFile(target.get(), target.fileSystem())
                && model::hashOfFile(file) != each.formerContent)
                throw Refusal{file.string() + ": somebody else has saved this file meanwhile"};
            return false;
        } catch (const Refusal& reason) {
            refuse(reason.what());
            return true;
        }
    });
    for (SavedFile& each : std::exchange(saved_, {})) {
        const std::unique_ptr<os::Replacement> copy = std::move(each.copy); // closed at once
        if (copy->commit()) {
            awaitsSaving() = false;
            noteWritten(copy->target());
        } else
            refuse(copy->target().string() + ": " + messageOf(saveErrorFrom(errno)));
    }
    if (!refused.empty())
        throw Refusal{refused};
}

void FormUser::leaveLayout()
{
    if (ui::isInLayout(document_))
        actOnScreen([] { ui::chooseCommand("PeluForm:PreviewLayout"); });
}

void FormUser::clickOn(PDAnnot widget)
{
    PageView pageView = view::getPageView(document_);
    if (!view::annotHandler(widget))
        throw Refusal{"no plug-in handles form fields"};
    view::scrollAnnotIntoView(pageView, widget);
    view::CurrentPage current{pageView, view::annotPage(pageView, widget)};
    const DeviceRect rect = view::getAnnotRect(pageView, widget);
    std::optional<view::Aim> aim;
    if (!(XFA && XFA.usesZazoFormLayout(view::getPDFDocument(document_)))) // or its page takes it
        aim.emplace(widget);
    view::click(pageView, (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2);
}

void FormUser::leaveField()
{
    view::click(view::getPageView(document_), -1, -1);
}

}
