#include "pellumo/app/form_user.h"

#include "pellumo/api/forms.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/input.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cstdio>
#include <ostream>

namespace pellumo {
namespace {

constexpr std::int32_t aSecond = 60; // in ticks

std::string messageOf(std::int32_t code)
{
    char buffer[256];
    if (const char* message = support::getErrorString(code, buffer, sizeof buffer))
        return message;
    std::snprintf(buffer, sizeof buffer, "host error 0x%08X", static_cast<unsigned>(code));
    return buffer;
}

std::string inQuotes(const std::string& text)
{
    return "'" + text + "'";
}

// One line for each value, whatever it holds.
std::string onOneLine(const std::string& text)
{
    std::string line;
    for (const char c : text)
        switch (c) {
        case '\\':
            line += "\\\\";
            break;
        case '\t':
            line += "\\t";
            break;
        case '\r':
        case '\n':
            line += "\\n";
            break;
        default:
            line += c;
        }
    return line;
}

std::u16string toKeys(const std::string& characters)
{
    HostText text = text::newTextFromString(characters.c_str(), 2);
    std::u16string keys = reinterpret_cast<const char16_t*>(text::getTextUnicode(text, 1));
    text::destroyText(text);
    std::replace(keys.begin(), keys.end(), u'\n', char16_t{returnKey});
    return keys;
}

// Whether `part` is what is left of `whole` when some characters were not let in.
bool isRest(const std::string& part, const std::string& whole)
{
    auto next = part.begin();
    for (const char c : whole)
        if (next != part.end() && *next == c)
            ++next;
    return next == part.end();
}

class OwnPath {
public:
    explicit OwnPath(const std::string& file)
        : path_{support::createPath(fileSystem(), internAtom("POSIXPath"), file.c_str(), nullptr)}
    {
        if (!path_)
            throw Refusal{inQuotes(file) + " names no file"};
    }
    ~OwnPath() { support::releasePath(fileSystem(), path_); }
    OwnPath(const OwnPath&) = delete;
    OwnPath& operator=(const OwnPath&) = delete;

    static FileSystem fileSystem() { return support::getDefaultFileSystem(); }
    Path get() const { return path_; }

private:
    Path path_;
};

// Damage is reported once; after that there is what can be read.
template <class Read> void readPastDamage(const Read& read)
{
    if (const std::int32_t damage = catchError(read)) {
        read();
        ui::reportError(damage);
    }
}

CPDField* lookUpField(ViewDoc document, const std::string& name)
{
    CPDField* field = nullptr;
    readPastDamage([&] { field = findField(view::getPDFDocument(document), name); });
    return field;
}

CPDField* requireField(ViewDoc document, const std::string& name)
{
    CPDField* field = name.empty() ? nullptr : lookUpField(document, name);
    if (!field)
        throw Refusal{"there is no field " + inQuotes(name)};
    return field;
}

void refuseReadOnly(CPDField* field, const std::string& name)
{
    if (isReadOnly(field))
        throw Refusal{inQuotes(name) + " is read-only"};
}

// The widgets that people can see.
std::vector<PDAnnot> shownWidgets(ViewDoc document, CPDField* field, const std::string& name)
{
    std::vector<PDAnnot> widgets = widgetsOf(field);
    if (widgets.empty())
        throw Refusal{inQuotes(name) + " stands on no page"};
    std::erase_if(widgets, [&](PDAnnot widget) {
        return !view::isAnnotOnScreen(view::getPDFDocument(document), widget);
    });
    if (widgets.empty())
        throw Refusal{inQuotes(name) + " is hidden"};
    return widgets;
}

PDAnnot firstWidget(ViewDoc document, CPDField* field, const std::string& name)
{
    return shownWidgets(document, field, name).front();
}

void pressKeys(PageView pageView, char16_t key, std::size_t times, std::int16_t modifiers = 0)
{
    while (times-- > 0)
        view::pressKey(pageView, key, modifiers);
}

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

FormUser::FormUser(const std::string& file, std::optional<std::string> (*password)())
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

void FormUser::run(const Command& command, std::ostream& output)
{
    const auto& [word, arguments] = command;
    if (!Forms)
        throw Refusal{"the forms plug-in offers no fields"};
    const std::int32_t code = catchError([&] {
        if (word == "fields")
            listFields(output);
        else if (word == "type")
            type(arguments[0], arguments[1]);
        else if (word == "press")
            press(arguments[0]);
        else if (word == "save")
            save(arguments[0]);
        else
            choose(arguments[0], arguments[1], word == "add");
    });
    if (code)
        throw Refusal{word + ": " + messageOf(code)};
    view::runIdle(aSecond);
    if (view::isViewDocDead(document_))
        throw Refusal{"the form has closed its document"};
}

void FormUser::listFields(std::ostream& output)
{
    std::vector<CPDField*> fields;
    readPastDamage([&] {
        constexpr bool withWidgetsOnly = true;
        fields.clear();
        Forms.enumFields(
            view::getPDFDocument(document_), withWidgetsOnly, false,
            [](CPDField* field, void* all) {
                static_cast<std::vector<CPDField*>*>(all)->push_back(field);
                return true;
            },
            &fields);
    });
    for (CPDField* field : fields) {
        const std::string value = valueOf(field);
        output << onOneLine(fullNameOf(field)) << '\t' << nameOf(typeOf(field)) << '\t'
               << (isPassword(field) && !value.empty() ? "********" : onOneLine(value)) << '\n';
    }
}

void FormUser::type(const std::string& name, const std::string& text)
{
    CPDField* field = requireField(document_, name);
    refuseReadOnly(field, name);
    PageView pageView = view::getPageView(document_);
    const std::string before = valueOf(field);
    clickOn(firstWidget(document_, field, name));
    if (!view::selectAll(document_))
        throw Refusal{inQuotes(name) + " takes no text"};
    if (text.empty())
        view::pressKey(pageView, backspaceKey);
    else
        view::typeText(pageView, toKeys(text));
    leaveField();

    const std::string after = valueOf(field);
    if (after != text && (after == before || isRest(after, text)))
        throw Refusal{inQuotes(name) + " does not take "
            + (isPassword(field) ? "that password" : inQuotes(text))};
}

void FormUser::press(const std::string& target)
{
    // Names may hold colons themselves.
    std::string name = target;
    std::string wanted;
    if (const auto colon = target.rfind(':');
        colon != std::string::npos && !lookUpField(document_, target)) {
        name = target.substr(0, colon);
        wanted = target.substr(colon + 1);
    }
    CPDField* field = requireField(document_, name);
    refuseReadOnly(field, name);
    const FieldType type = typeOf(field);
    if (type != FieldType::button && type != FieldType::checkBox && type != FieldType::radioButtons)
        throw Refusal{inQuotes(name) + " is nothing to press"};

    const std::vector<PDAnnot> widgets = shownWidgets(document_, field, name);
    const auto widget = wanted.empty() && type != FieldType::radioButtons
        ? widgets.begin()
        : std::find_if(widgets.begin(), widgets.end(),
            [&](PDAnnot candidate) { return onState(candidate) == wanted; });
    if (widget == widgets.end()) {
        std::string states;
        for (PDAnnot candidate : widgets)
            states += (states.empty() ? "" : ", ") + onState(candidate);
        throw Refusal{inQuotes(name) + " has the states " + states};
    }

    const std::string before = state(*widget);
    clickOn(*widget);
    if (type == FieldType::button || view::isViewDocDead(document_))
        return;
    const std::string after = state(*widget);
    if (after == before && !(type == FieldType::radioButtons && after == onState(*widget)))
        throw Refusal{inQuotes(target) + " did not change"};
}

void FormUser::choose(const std::string& name, const std::string& item, bool beside)
{
    CPDField* field = requireField(document_, name);
    refuseReadOnly(field, name);
    const FieldType type = typeOf(field);
    if (type != FieldType::list && type != FieldType::dropDown)
        throw Refusal{inQuotes(name) + " offers no items"};
    if (beside && !takesSeveral(field))
        throw Refusal{inQuotes(name) + " takes one item only"};
    const std::vector<Option> options = optionsOf(field);
    const auto option = std::find_if(
        options.begin(), options.end(), [&](const Option& one) { return one.shown == item; });
    if (option == options.end())
        throw Refusal{inQuotes(name) + " has no item " + inQuotes(item)};
    const auto row = static_cast<std::size_t>(option - options.begin());

    PageView pageView = view::getPageView(document_);
    PDAnnot widget = firstWidget(document_, field, name);
    if (type == FieldType::dropDown) {
        clickOn(widget);
        view::pressKey(pageView, downKey); // opens the list
        pressKeys(pageView, upKey, options.size());
        pressKeys(pageView, downKey, row);
        view::pressKey(pageView, returnKey);
    } else {
        // A click would choose the item under the pointer; Tab chooses none.
        FocusRecord request;
        request.origin = FocusRecord::tab;
        if (!view::setFocusAnnot(pageView, widget, &request))
            throw Refusal{inQuotes(name) + " does not take the focus"};
        const auto keys = beside ? std::int16_t{controlKey} : std::int16_t{0};
        view::pressKey(pageView, homeKey, keys);
        pressKeys(pageView, downKey, row, keys);
        if (beside)
            view::pressKey(pageView, spaceKey, keys);
    }
    leaveField();

    const std::string after = valueOf(field);
    if (after.find(option->value) == std::string::npos
        && after.find(option->shown) == std::string::npos)
        throw Refusal{inQuotes(name) + " does not take " + inQuotes(item)};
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
