/*
 * Gives scripts the members of the app object: dialogs, a beep, the opening of addresses and a
 * description of the viewer. defineAppMembers ties the names to the functions below. A method
 * first has takeArguments fill its variables, and gives up at once when that fails, since the
 * error is raised by then. Whether a dialog appears is decided by isForNobody, and for an alert of
 * a form by mayTell as well; a script that gets no dialog still gets an answer and goes on.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/script/engine.h"
#include "pellumo/script/limits.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace pellumo::script {

// Holds for the whole program, and isForNobody looks at it before it looks at any event.
static bool areAllForNobody = false;

void setForNobody(bool isOn)
{
    areAllForNobody = isOn;
}

bool isForNobody()
{
    if (areAllForNobody)
        return true;
    // Outside of an event there is no cabinet, and the answer is false: dialogs appear.
    ScriptObject event = getCurrentContext();
    const PDDoc document = event ? event->context->document : nullptr;
    const auto cabinet = static_cast<HostCab>(event ? getPrivateData(event, "Event") : nullptr);
    if (!cabinet)
        return false;
    const Atom name = text::getCabAtom(cabinet, "asName", Atom::none);
    const bool isOfField = std::ranges::count(
        std::array{"Calculate"_atom, "Format"_atom, "Keystroke"_atom, "Validate"_atom}, name);
    // A field event counts as unseen when its document has no view. A document that is null
    // doesn't, nor does an event without a name. The mark bTried counts for an event of any name.
    return text::getCabBool(cabinet, "bTried", false)
        || (isOfField && document && !view::findViewDoc(document));
}

namespace {

// Forms warn of what a viewer below this version can't do.
constexpr double viewerVersion = 11.022;

// The answer is what the script gets, and not the button's position: in type 3 Cancel stands third
// and answers 2.
struct AlertButton {
    const char* label;
    std::int32_t answer;
};

// The order matters beyond the look, as alert() takes the last button for the answer when none was
// pressed: 2 for type 1, 3 for type 2, 2 for type 3 and 1 for any other.
std::vector<AlertButton> buttonsOf(std::int32_t type)
{
    constexpr AlertButton ok{"OK", 1}, cancel{"Cancel", 2}, no{"No", 3}, yes{"Yes", 4};
    switch (type) {
    case 1:
        return {ok, cancel};
    case 2:
        return {yes, no};
    case 3:
        return {yes, no, cancel};
    default:
        return {ok};
    }
}

// Or by a plug-in that passes on what an XFA form says; and not by the person on the console, or by
// the viewer's own checks of values.
bool isCalledByForm(ScriptObject object)
{
    // Lines from libraryFirstLine on belong to no form, so a call from there doesn't count as the
    // form's, nor does one without a document.
    return object->context->document && callingLine(object->context) < libraryFirstLine;
}

bool alert(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result)
{
    // These are also the values for arguments left out, since parseArguments doesn't touch their
    // variables.
    const char* message = "";
    const char* title = "";
    std::int32_t icon = 0, type = 0;
    if (!takeArguments(object, name, arguments,
            {{"cMsg", ParameterType::string, false, false, &message},
                {"nIcon", ParameterType::number, true, true, &icon},
                {"nType", ParameterType::number, true, true, &type},
                {"cTitle", ParameterType::string, false, true, &title}}))
        return false;
    const std::vector<AlertButton> buttons = buttonsOf(type);
    const bool isOfForm = isCalledByForm(object);
    // mayTell is asked last, and for forms alone, so an alert that nobody would see anyway never
    // gets to it. The script isn't told that its message was held back.
    if (isForNobody() || (isOfForm && !mayTell(std::strlen(message)))) {
        setIntResult(result, buttons.back().answer);
        return true;
    }
    ui::Alert shown{title, message, icon, {}, {}, false, ui::Alert::ofScript};
    for (const AlertButton& button : buttons)
        shown.buttons.push_back(button.label);
    shown.isOfForm = isOfForm;
    // Buttons count from 1. A 0 wraps to the largest size_t, fails the comparison below and so
    // yields the last button. In type 3 the button 2 gives index 1, which is No, and the script
    // gets 3.
    const auto index = static_cast<std::size_t>(ui::person().answerAlert(shown).button) - 1;
    setIntResult(result, (index < buttons.size() ? buttons[index] : buttons.back()).answer);
    return true;
}

bool response(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result)
{
    const char* question = "";
    const char* title = "";
    const char* proposal = "";
    bool isPassword = false;
    if (!takeArguments(object, name, arguments,
            {{"cQuestion", ParameterType::string, false, false, &question},
                {"cTitle", ParameterType::string, false, true, &title},
                {"cDefault", ParameterType::string, false, true, &proposal},
                {"bPassword", ParameterType::boolean, false, true, &isPassword}}))
        return false;
    // Null stands for no answer. It is set before either way out, so an unattended script and a
    // cancelled question end alike, while an empty text that was entered is still an answer.
    result->content = nullptr;
    if (isForNobody())
        return true;
    if (const auto answer = ui::person().answerQuestion(
            {title, question, proposal, isPassword, isCalledByForm(object)}))
        result->content = fromUTF8(answer->c_str());
    return true;
}

bool beep(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue)
{
    std::int32_t type = 0;
    if (!takeArguments(
            object, name, arguments, {{"nType", ParameterType::number, true, true, &type}}))
        return false;
    view::beep(type);
    return true;
}

bool getDescription(ScriptObject, const char* name, ScriptValue result)
{
    const std::pair<std::string_view, const char*> descriptions[] = {{"viewerType", "Pellumo"},
        {"viewerVariation", "Full"}, {"platform", "UNIX"}, {"language", ui::getAppLanguage()}};
    // One getter serves four members, and the name it is called by picks the text. A name that
    // isn't listed leaves the result untouched and still counts as success.
    for (const auto& [member, text] : descriptions)
        if (member == name)
            setStringResult(result, text);
    return true;
}

}

bool launchAddress(ScriptObject object, const char* member, ScriptObject arguments, ScriptValue)
{
    const char* url = "";
    if (!takeArguments(
            object, member, arguments, {{"cURL", ParameterType::string, false, false, &url}}))
        return false;
    HostTextRecord address{fromUTF8(url)};
    // The two checks speak in opposite senses: a result other than zero from the first refuses,
    // and false from the second does. Both come before the person's browser is involved, and a
    // refusal doesn't repeat the address in its error.
    if (checkContextURLAccess(object->context, object->document, &address)
        || !checkURLAccess(object->document, URLAccess::network, &address, true, true))
        return raiseError(object, member, arguments, ScriptError::notAllowed, {});
    return ui::person().openURL(url)
        || raiseError(object, member, arguments, ScriptError::failed, url);
}

void defineAppMembers(ScriptObject app)
{
    defineMethod(app, "alert", alert);
    defineMethod(app, "response", response);
    defineMethod(app, "beep", beep);
    defineMethod(app, "launchURL", launchAddress);
    defineViewerCommands(app);
    // Each of these names needs its entry in getDescription.
    for (const char* name : {"viewerType", "viewerVariation", "platform", "language"})
        defineGetter(app, name, getDescription);
    defineGetter(app, "viewerVersion", [](ScriptObject, const char*, ScriptValue result) {
        setNumberResult(result, viewerVersion);
        return true;
    });
}

}
