/*
 * Answers a form script's `$host` calls, largely by reading and calling the viewer's JavaScript
 * objects. Such a request runs inside ask(), which builds a Viewer, with a script scope for the
 * document, and turns a thrown script value into false, so that a caller keeps its preset answer
 * or raises an XFA error. Page turns are only noted at first: a deferred call carries them out
 * later, and the destructor cancels what is still queued. Data resets first walk the form tree for
 * locks and then pass the names of the nodes to the viewer.
 */
#include "forms/document/xfa_scripts/host/host_bridge.h"

#include "forms/document/scripts/objects/script_members.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_scripts/events/script_events.h"
#include "forms/engine/locale/locale_id.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/tables/host_callback.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/tree/lists.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <variant>

namespace {

constexpr std::uint32_t lastBeepType = 4;

// The viewer's objects, as a script of the form would see them.
class Viewer {
public:
    // One entry of the object that call() builds. With std::monostate, which has index 0, the name
    // isn't set at all, so the method sees the parameter as not given.
    struct Argument {
        const char* name;
        std::variant<std::monostate, bool, std::int32_t, xqString> value; // the first is left out
    };

    explicit Viewer(piDocumentContext& form)
        : scope_(form)
        , context_(scope_.context())
        , doc(CES::GetDocObject(form.getDocument()))
    {
    }

private:
    // Members are made in the order of their declaration: the scope has to be entered before the
    // context is taken from it, and `doc` comes after both. They are destroyed in reverse, so the
    // scope is left last.
    StHostScriptScope scope_;
    CES::Context context_;

public:
    const CES::Val doc;

    CES::Val app() const { return doc.prop("app").get(); }
    CES::Val valueOf(bool truth) const { return CES::Val::fromBool(context_, truth); }
    CES::Val valueOf(std::int32_t number) const { return CES::Val::fromInt(context_, number); }
    CES::Val valueOf(double number) const { return CES::Val::fromDouble(context_, number); }
    // call() never gets here with an empty value, but std::visit only compiles if there is an
    // overload for every alternative.
    CES::Val valueOf(std::monostate) const { return CES::Val::fromContext(context_); }
    CES::Val valueOf(const xqString& text) const
    {
        return CES::Val::fromCString(context_, text.c_str());
    }
    CES::Val newArray() const { return CES::NewArray(context_); }

    // Passes the arguments as properties of one object, which is how the viewer's methods take
    // named parameters: {"nType", 2} for "beep" becomes app.beep({nType: 2}).
    CES::Val call(
        const CES::Val& object, const char* method, std::initializer_list<Argument> arguments) const
    {
        const CES::Val named = CES::NewObject(context_, "Object");
        for (const auto& [name, value] : arguments)
            if (value.index() > 0)
                named.prop(name).set(
                    std::visit([&](const auto& given) { return valueOf(given); }, value));
        return object.prop(method).call1(named);
    }

    // The script also finds it in `event.value`.
    CES::Val publish(CES::Val value) const
    {
        // The answer is already known here, so failing to store it in the event must not keep it
        // from the caller.
        try {
            doc.prop("event").prop("value").set(value);
        } catch (const CES::Val&) {
        }
        return value;
    }
};

// False when the viewer's object threw.
template <class Request> bool ask(piDocumentContext& form, Request request)
{
    // Built outside the try block so that it is still alive in the handler, which needs `doc` to
    // find the context.
    const Viewer viewer(form);
    try {
        request(viewer);
        return true;
    } catch (const CES::Val&) {
        // The C++ catch alone leaves the exception pending in the engine, where it could still
        // surface in the script that made the host call.
        ESHFT.discardPendingException(ESHFT.getValueContext(viewer.doc.handle()));
        return false;
    }
}

xqString readAppText(piDocumentContext& form, const char* name)
{
    // Remains the answer if the viewer throws, since the lambda assigns it only after the property
    // has been read.
    xqString text = "undefined"_xq;
    ask(form, [&](const Viewer& viewer) {
        text = xqString(viewer.publish(viewer.app().prop(name).get()).toStdString());
    });
    return text;
}

// Gives -1 if the viewer throws. `publishes` is false for reads that no script asked for, as in
// turnPage(), so that these don't overwrite `event.value`.
std::int32_t readDocNumber(piDocumentContext& form, const char* name, bool publishes)
{
    std::int32_t number = -1;
    ask(form, [&](const Viewer& viewer) {
        const CES::Val value = viewer.doc.prop(name).get();
        number = (publishes ? viewer.publish(value) : value).toInt();
    });
    return number;
}

// Leaves the parameter out rather than passing empty text, so the viewer falls back on what it
// does without it.
Viewer::Argument unlessEmpty(const char* name, const xqString& text)
{
    return text.isEmpty() ? Viewer::Argument{name, {}} : Viewer::Argument{name, text};
}

// Null when nothing matches or the first match is no node; later matches aren't tried. The pointer
// is bare, so callers wrap it in an XFANode at once.
XFANodeImpl* firstNodeOf(XFANodeImpl& model, const xqString& expression)
{
    const auto found = model.resolveNodes(expression);
    return found && found->getLength() > 0 ? castObject<XFANodeImpl>(found->getItem(0)) : nullptr;
}

// Walks a snapshot and returns owning handles, so the result doesn't depend on the list that was
// found. Matches that aren't nodes are skipped.
std::vector<XFANode> nodesOf(XFANodeImpl& model, const xqString& expression)
{
    std::vector<XFANode> nodes;
    if (const auto found = model.resolveNodes(expression))
        for (const XFATree& each : found->snapshot())
            if (auto* node = castObject<XFANodeImpl>(each.get()))
                nodes.emplace_back(node);
    return nodes;
}

bool holdsValues(XFATag tag)
{
    return tag == XFATag::field || tag == XFATag::exclGroup || tag == XFATag::subform;
}

// Goes down through containers and fails on the first one whose permissions are denied. Sets and
// areas hold no values of their own but must be walked too: a locked field in form, subformSet,
// subform, area would otherwise go unnoticed. Nodes of other tags pass without a look at their
// children.
bool mayReset(XFANodeImpl& node)
{
    const XFATag tag = node.getTag();
    if (!holdsValues(tag) && tag != XFATag::form && tag != XFATag::subformSet
        && tag != XFATag::area)
        return true;
    return node.checkAncestorPerms()
        && std::ranges::all_of(
            node.children(), [](XFANodeImpl* child) { return mayReset(*child); });
}

}

piPseudoModel::piPseudoModel(piDocumentContext& form)
    : form_(form)
{
}

piPseudoModel::~piPseudoModel()
{
    // The queued calls hold a bare pointer to this object. Each direction has its own callback, so
    // each has to be cancelled.
    PeluViewUserInterface.cancelDeferredCall(hostCallback<turnPage<toPage>>(), this);
    PeluViewUserInterface.cancelDeferredCall(hostCallback<turnPage<down>>(), this);
    PeluViewUserInterface.cancelDeferredCall(hostCallback<turnPage<up>>(), this);
}

xqString piPseudoModel::getAppType()
{
    return readAppText(form_, "viewerType");
}

xqString piPseudoModel::getPlatform()
{
    return readAppText(form_, "platform");
}

xqString piPseudoModel::getVariation()
{
    return readAppText(form_, "viewerVariation");
}

xqString piPseudoModel::getVersion()
{
    return readAppText(form_, "viewerVersion");
}

xqString piPseudoModel::getLanguage()
{
    const xqString system = GetSystemLocaleName();
    // Drops the last part of the name until the locale is known: "de_AT_x" is tried first, then
    // "de_AT", then "de". The names are views into `system`, which must live as long as the loop.
    for (std::string_view name = system.view();; name = name.substr(0, name.rfind('_'))) {
        if (const xqLocaleId locale{name})
            return GetLocaleName(locale);
        // Has to come before the next round: without an underscore rfind() gives npos, and
        // substr() would return the same name forever.
        if (name.find('_') == name.npos)
            return GetDefaultLocaleName();
    }
}

xqString piPseudoModel::getTitle()
{
    xqString title = xqString::getEmpty();
    ask(form_, [&](const Viewer& viewer) {
        const CES::Val value = viewer.publish(viewer.doc.prop("info").prop("Title").get());
        // A document without a title answers undefined. The script gets empty text for it,
        // although `event.value` has already received the undefined itself.
        if (value.typeCode() != ScriptType::undefined)
            title = xqString(value.toStdString());
    });
    return title;
}

void piPseudoModel::setTitle(const xqString& title)
{
    ask(form_, [&](const Viewer& viewer) {
        viewer.doc.prop("info").prop("Title").set(viewer.valueOf(title));
    });
}

// Asked before every calculation, so not through the engine, which FormCalc doesn't need.
bool piPseudoModel::getCalculationsEnabled()
{
    // With this flag, scripts read and switch the setting of the whole application, otherwise that
    // of their own document. A form without a document counts as enabled.
    if (form_.hasTemplateFlag(XFACompatibilityFlag::v32Scripting))
        return GetAppCalculate();
    return !form_.getDocument() || GetDocCalculateFlag(form_.getDocument());
}

void piPseudoModel::setCalculationsEnabled(bool isOn)
{
    if (form_.hasTemplateFlag(XFACompatibilityFlag::v32Scripting))
        SetAppCalculate(isOn);
    else if (form_.getDocument())
        SetDocCalculateFlag(form_.getDocument(), isOn);
}

void piPseudoModel::beep(std::int32_t type)
{
    ask(form_, [&](const Viewer& viewer) {
        // The cast sends negative numbers the same way as large ones: -1 becomes 4294967295, which
        // is above 4, so the viewer beeps without a type, as it does for 7.
        if (static_cast<std::uint32_t>(type) <= lastBeepType)
            viewer.call(viewer.app(), "beep", {{"nType", type}});
        else
            viewer.app().prop("beep").call0();
    });
}

void piPseudoModel::gotoURL(const xqString& url, bool appends)
{
    ask(form_, [&](const Viewer& viewer) {
        viewer.call(viewer.doc, "getURL", {{"cURL", url}, {"bAppend", appends}});
    });
}

std::int32_t piPseudoModel::messageBox(
    const xqString& message, const xqString& title, std::int32_t icon, std::int32_t buttons)
{
    std::int32_t answer = -1;
    // No box may open in this state; the script gets -1, the same answer as when the viewer
    // throws.
    if (form_.loading().isFollowingEntries)
        return answer;
    ask(form_, [&](const Viewer& viewer) {
        const CES::Val button = viewer.call(viewer.app(), "alert",
            {{"cMsg", message}, unlessEmpty("cTitle", title), {"nIcon", icon}, {"nType", buttons}});
        answer = viewer.publish(button).toInt();
    });
    return answer;
}

xqString piPseudoModel::response(
    const xqString& question, const xqString& title, const xqString& suggestion, bool isPassword)
{
    // Stays null unless the viewer returns a string, so a script can tell a dismissed question
    // from empty text. Forms with the v27Scripting flag get empty text in both cases.
    xqString answer;
    if (form_.hasTemplateFlag(XFACompatibilityFlag::v27Scripting))
        answer = xqString::getEmpty();
    ask(form_, [&](const Viewer& viewer) {
        const CES::Val text = viewer.publish(viewer.call(viewer.app(), "response",
            {{"cQuestion", question}, unlessEmpty("cTitle", title), {"cDefault", suggestion},
                {"bPassword", isPassword}}));
        // A dismissed question doesn't answer with a string, and converting that value would hand
        // the script a word nobody typed.
        if (text.typeCode() == ScriptType::string)
            answer = xqString(text.toStdString());
    });
    return answer;
}

void piPseudoModel::print(const Printing& printing)
{
    ask(form_, [&](const Viewer& viewer) {
        viewer.call(viewer.doc, "print",
            {{"bUI", printing.showsDialog}, {"nStart", printing.firstPage},
                {"nEnd", printing.lastPage}, {"bSilent", printing.isSilent},
                {"bShrinkToFit", printing.shrinksToFit}, {"bPrintAsImage", printing.asImage},
                {"bReverse", printing.isReversed}, {"bAnnotations", printing.withAnnotations}});
    });
}

std::int32_t piPseudoModel::getNumPages()
{
    return readDocNumber(form_, "numPages", true);
}

std::int32_t piPseudoModel::getCurrentPage()
{
    return readDocNumber(form_, "pageNum", true);
}

// The last request wins: 2 and then 5 within one script leads to page 5 in a single turn. Until
// then getCurrentPage() still gives the old page.
void piPseudoModel::setCurrentPage(std::int32_t page)
{
    requestedPage_ = page;
    scheduleTurn<toPage>();
}

void piPseudoModel::pageDown()
{
    // Steps add up until the deferred call takes them, so three calls in a script turn three
    // pages. Steps up are counted in a slot of their own, because they have a callback of their
    // own.
    ++pageSteps_[down];
    scheduleTurn<down>();
}

void piPseudoModel::pageUp()
{
    --pageSteps_[up];
    scheduleTurn<up>();
}

template <piPseudoModel::Turn turn> void piPseudoModel::scheduleTurn()
{
    // exchange() returns the former flag, so only the first request queues a call; later ones just
    // change what that call will find.
    if (!std::exchange(isPending_[turn], true))
        PeluViewUserInterface.deferCall(hostCallback<turnPage<turn>>(), this);
}

template <piPseudoModel::Turn turn> void piPseudoModel::turnPage(void* data)
{
    piPseudoModel& bridge = *static_cast<piPseudoModel*>(data);
    // Keeps the context alive to the end, since what follows calls into the client and the viewer.
    const xqRef<piDocumentContext> form(&bridge.form_);
    // Must be cleared before the check for a busy editor: scheduleTurn() would otherwise take the
    // turn for queued already and never queue it again.
    bridge.isPending_[turn] = false;
    if (!form->getDocument())
        return;
    XFAClientManager* client = form->rendering().getClientManager();
    // Tries again at a later deferred call. The steps haven't been taken out yet, so none get
    // lost.
    if (client && client->isActiveEditorBusy())
        return bridge.scheduleTurn<turn>();

    double page = bridge.requestedPage_;
    // Counts from the page shown now, not from the one shown when the script ran: page 0 and three
    // steps down give 3. exchange() empties the slot, so that the next turn starts from nothing.
    if (turn != toPage)
        page = readDocNumber(*form, "pageNum", false) + std::exchange(bridge.pageSteps_[turn], 0);
    else if (client)
        client->onPageChange(bridge.requestedPage_);
    ask(*form, [&](const Viewer& viewer) { viewer.doc.prop("pageNum").set(viewer.valueOf(page)); });
}

void piPseudoModel::exportData(const xqString& file, bool asXDP)
{
    const auto request = [&](const Viewer& viewer) {
        viewer.call(viewer.doc, "exportXFAData", {unlessEmpty("cPath", file), {"bXDP", asXDP}});
    };
    // Unlike most requests here, a refusal is raised as an error, so a script can't take it for
    // success.
    if (!ask(form_, request))
        throw xqExFull();
}

void piPseudoModel::importData(const xqString& file)
{
    const auto request = [&](const Viewer& viewer) {
        // This method gets the path as a plain argument, not as a named one, and no argument at
        // all when the path is empty.
        const CES::PropRef method = viewer.doc.prop("importXFAData");
        file.isEmpty() ? method.call0() : method.call1(viewer.valueOf(file));
    };
    if (!ask(form_, request))
        throw xqExFull();
}

bool piPseudoModel::importDataPermsCheck()
{
    XFADataModelImpl* data = GetXFADataModel(*form_.getAppModel());
    // A dataGroup named "dataDescription" is passed over, so a lock on it doesn't stop an import.
    const auto isOpen = [](XFANodeImpl* child) {
        return (child->getTag() == XFATag::dataGroup
                   && child->getName().view() == "dataDescription")
            || child->isSubtreeAccessible();
    };
    // Without a data model there is nothing to protect, so importing is allowed.
    return !data || (!data->isAccessDenied() && std::ranges::all_of(data->children(), isOpen));
}

void piPseudoModel::resetData(std::span<const xqString> expressions)
{
    // Resetting and recalculating can run scripts, so the context is held until the end.
    const xqRef<piDocumentContext> form(&form_);
    // What locks the data may be the person's own signature. Who presses a button is asked whether
    // he takes that back, as by "Clear Form".
    const bool isLocked = !resetDataPermsCheck(expressions);
    // Outside a click the lock is final and nothing is touched. In a click the viewer's own reset
    // is still tried, and the error follows only if that fails.
    if (isLocked && form->events().getCurrentActivity() != XFAActivityCode::click)
        ThrowXFAError(XFAError::notAllowed, {"resetData"});
    // The viewer gets the full name of each matching field, exclusion group or subform; other
    // matches are dropped.
    std::vector<xqString> names;
    if (const XFANode model = form->getFormModel())
        for (const xqString& expression : expressions)
            for (const XFANode& node : nodesOf(*model, expression))
                if (holdsValues(node->getTag()))
                    names.push_back(node->getSOMExpression(model.get()));
    // An empty list would reset all.
    if (names.empty() && !expressions.empty())
        return;
    const bool isReset = ask(*form, [&](const Viewer& viewer) {
        const CES::Val list = viewer.newArray();
        for (std::int32_t index = 0; const xqString& name : names)
            list.at(index++).set(viewer.valueOf(name));
        viewer.doc.prop("resetForm").call1(list);
    });
    if (isLocked && !isReset) {
        CAVAlert{PeluView.findViewDoc(form->getDocument())}.run(CAVAlert::warning, AlertRecord::ok,
            MakeUIStringTextByKey("$$$/Forms/Locked/Data").handle());
        ThrowXFAError(XFAError::notAllowed, {"resetData"});
    }
    // Comes after the reset, so that calculations work with the new values.
    form->events().recalculate();
}

// False without a form. Otherwise every node that was found must be free: with "form.free,form.s"
// and a lock inside `s`, the second expression decides.
bool piPseudoModel::resetDataPermsCheck(std::span<const xqString> expressions)
{
    const XFANode model = form_.getFormModel();
    if (!model)
        return false;
    bool hasFoundAny = false;
    for (const xqString& expression : expressions) {
        for (const XFANode& node : nodesOf(*model, expression)) {
            if (!mayReset(*node))
                return false;
            hasFoundAny = true;
        }
    }
    // With an empty list, or with expressions that match nothing, the whole form is judged
    // instead.
    return hasFoundAny || mayReset(*model);
}

void piPseudoModel::setFocus(const xqString& expression)
{
    // An expression without a match arrives as null, which takes the focus away just as
    // `setFocus(null)` does.
    setFocus(XFANode(firstNodeOf(*form_.getAppModel(), expression)).get());
}

void piPseudoModel::openList(const xqString& expression)
{
    if (const XFANode node = firstNodeOf(*form_.getAppModel(), expression))
        openList(*node);
}
