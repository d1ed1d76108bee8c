/*
 * Connects the form properties of a script's Doc object to the document, its view, its XFA context
 * and the fields panel, and puts them on the object together with the form methods. Each accessor
 * takes what it needs from the ScriptCall, fails the call if that is lacking, and otherwise
 * answers or changes the state. The tables near the end pair names with accessors, and
 * AddDocFormMembers defines them on a Doc object. Little is stored here: delay lives in the
 * document's script state, the others in the model, the view or the panel.
 */
#include "forms/document/pageview/above/fields_panel.h"
#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/pageview/tabbing/tab_order_mode.h"
#include "forms/document/scripts/objects/doc/doc_methods.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/document/scripts/xfafield/xfa_fields.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

// The form properties of the Doc object, and the table of all its form members.

namespace {

// Where the lack of one is the member's usual error.
PDDoc documentOf(const ScriptCall& call)
{
    const PDDoc document = ESHFT.getObjectDoc(call.object());
    if (!document)
        call.fail();
    return document;
}

// Ends the call with the given error unless the condition holds, so the lines after a require can
// count on it.
void require(bool condition, ScriptError error = ScriptError::failed)
{
    if (!condition)
        FailScriptCall(error);
}

void getDirty(ScriptCall& call)
{
    call.reportHostErrorsAs(ScriptError::hostError);
    call.answer((PDModel.getDocFlags(documentOf(call)) & docModified) != 0);
}

void setDirty(ScriptCall& call)
{
    call.reportHostErrorsAs(ScriptError::hostError);
    const PDDoc document = call.document();
    if (call.toBool())
        return PDModel.setDocFlags(document, docModified);
    PDModel.clearDocFlags(document, docModified);
    // Only clearing the flag has to be passed on to an XFA context, where there is one; setting it
    // has returned above.
    if (piDocumentContext* context = FindDocumentContext(document))
        context->syncFormDirty();
}

void getCalculate(ScriptCall& call)
{
    call.answer(GetDocCalculateFlag(documentOf(call)));
}

void setCalculate(ScriptCall& call)
{
    SetDocCalculateFlag(documentOf(call), call.toBool());
}

void getNumFields(ScriptCall& call)
{
    // Counts terminal fields, not their parents: "g.a", "g.b" and "self" make 3, and "g" adds
    // nothing. The XFA fields come on top, in the same order in which getNthFieldName numbers
    // them.
    const auto count = static_cast<std::int32_t>(FieldTreeOf(call).getTerminalFieldCount());
    call.answer(count + CountXFAFields(call.document()));
}

bool isDelayed(PDDoc document)
{
    // Asks without creating the state, so that reading delay leaves a document without one as it
    // is; no state means no delay.
    const DocScriptState* state = GetDocScriptState(document, false);
    return state && state->delay;
}

void getDelay(ScriptCall& call)
{
    call.answer(isDelayed(documentOf(call)));
}

void setDelay(ScriptCall& call)
{
    call.reportHostErrorsAs(ScriptError::hostError);
    const PageView pageView = call.findPageView();
    require(pageView);
    const bool delay = call.toBool();
    // Setting the same value twice must do nothing, since each begin of a page view change needs
    // exactly one end. With true, true, false, false only the first and the third assignment reach
    // the view.
    if (delay == isDelayed(call.document()))
        return;
    // Here the state is created if need be, so the pointer can be used at once.
    GetDocScriptState(call.document(), true)->delay = delay;
    if (delay)
        return PeluView.beginPageViewChange(pageView);
    PeluView.endPageViewChange(pageView);
    // Comes after the end of the page view change, so that the widgets are drawn again with what
    // changed during the delay.
    InvalidateWidgets(call.view());
}

// Null for a document without an XFA context and also for an object without a document. The
// properties built on it then answer false instead of failing.
const piDocumentContext* xfaFormOf(const ScriptCall& call)
{
    const PDDoc document = ESHFT.getObjectDoc(call.object());
    return document ? FindDocumentContext(document, true) : nullptr;
}

void getDynamicXFAForm(ScriptCall& call)
{
    const piDocumentContext* form = xfaFormOf(call);
    call.answer(form && form->needsDynamicRender(true));
}

// Makes a getter out of a yes-or-no question to the XFA context, so that such a property needs
// only a line in the table.
template <bool (piDocumentContext::*test)() const> void askXFAForm(ScriptCall& call)
{
    const piDocumentContext* form = xfaFormOf(call);
    call.answer(form && (form->*test)());
}

// The same for questions about the view.
template <bool (*test)(ViewDoc)> void askView(ScriptCall& call)
{
    call.answer(test(call.view()));
}

void getFormEditMode(ScriptCall& call)
{
    call.answer(GetFormEditMode(call.view()).active);
}

void setFormEditMode(ScriptCall& call)
{
    call.reportHostErrorsAs(ScriptError::hostError);
    const ViewDoc view = call.view();
    FormInWorkflow* state = GetFormInWorkflow(view);
    require(state);
    // The kind is determined afresh here, as an XFA form can't be edited this way and gets an
    // error of its own.
    require(state->refreshState() != FormKind::xfaForm, ScriptError::notPossibleNow);
    // The command is run only if the wanted mode differs from the present one, so assigning the
    // mode that is already on changes nothing.
    if (call.toBool() != GetFormEditMode(view).active)
        require(EditFormCommand(view, false));
}

void getSortFieldsBy(ScriptCall& call)
{
    FormString mode;
    require(FieldsPanelGetSortBy(call.view(), mode));
    call.answer(mode);
}

void setSortFieldsBy(ScriptCall& call)
{
    call.reportHostErrorsAs(ScriptError::hostError);
    const std::string mode = call.toString();
    // An unknown word is the usual failure, while a panel that doesn't take a known one is
    // reported as cannotSet. Without a panel 'size' gives error 14 and 'tab' error 7.
    require(mode == "tab" || mode == "alphabetic");
    require(FieldsPanelSetSortBy(call.view(), mode == "tab"), ScriptError::cannotSet);
}

// The panel knows two orders more than a page can be given.
std::optional<Atom> panelTabOrder(std::string_view name)
{
    if (name == "manually")
        return "W"_atom;
    const Atom order = TabOrderFromName(name);
    // "unspecified" is a valid order whose atom is Atom::none, the same that TabOrderFromName
    // gives for unknown words. The optional keeps the two apart: "unspecified" holds Atom::none,
    // "any" holds nothing.
    return order != Atom::none || name == "unspecified" ? std::optional{order} : std::nullopt;
}

void getTabOrder(ScriptCall& call)
{
    Atom order = Atom::none;
    require(FieldsPanelGetTabOrder(call.view(), order));
    // Goes from atom to word by trying each word with the setter's own function, so both
    // directions agree. For W the first three words don't match and "manually" is answered. A word
    // added to panelTabOrder must be added here too, or reading that order fails.
    for (const char* name : {"rows", "columns", "structure", "manually", "unspecified"})
        if (panelTabOrder(name) == order)
            return call.answer(name);
    FailScriptCall(ScriptError::failed);
}

void setTabOrder(ScriptCall& call)
{
    call.reportHostErrorsAs(ScriptError::hostError);
    const auto order = panelTabOrder(call.toString());
    const ViewDoc view = call.view();
    // Has to come before the optional is dereferenced below.
    require(order.has_value(), ScriptError::refusedArgument);
    require(FieldsPanelSetTabOrder(view, *order), ScriptError::cannotSet);
}

void setShowTabOrder(ScriptCall& call)
{
    const ViewDoc view = call.view();
    SetTabOrderMode(call.toBool(), view);
    // SetTabOrderMode reports nothing, so the mode is asked for again to learn whether the view
    // has taken it.
    require(IsInTabOrderMode(view) == call.toBool(), ScriptError::cannotSet);
    InvalidateWidgets(view);
}

void getSortFieldNames(ScriptCall& call)
{
    std::vector<FormString> names;
    require(FieldsPanelGetLabels(call.view(), names));
    call.answer(names);
}

void calculateNow(ScriptCall& call)
{
    if (call.isFromBatchOrConsole())
        FollowFormerEntries(call.document());
    RunCalculations(call.document(), nullptr);
}

using namespace DocMethods;

// The form members that every Doc object gets. addNewField and addField are two names for one
// method.
constexpr ScriptMember members[] = {
    Property<getDirty, setDirty>("dirty"),
    Property<getCalculate, setCalculate>("calculate"),
    ReadOnly<getNumFields>("numFields"),
    Property<getDelay, setDelay>("delay"),
    ReadOnly<getDynamicXFAForm>("dynamicXFAForm"),
    ReadOnly<askXFAForm<&piDocumentContext::isInteractiveFormsProfile>>("XFAForeground"),
    ReadOnly<askXFAForm<&piDocumentContext::usesZazoFormLayout>>("directXFARender"),
    Property<getFormEditMode, setFormEditMode>("formEditMode"),
    ReadOnly<askView<IsSivornFormView>>("isSivornForm"),
    ReadOnly<askView<FieldsPanelExists>>("canAccessFieldTree"),
    Property<getSortFieldsBy, setSortFieldsBy>("sortFieldsBy"),
    Property<getTabOrder, setTabOrder>("tabOrder"),
    Property<askView<IsInTabOrderMode>, setShowTabOrder>("showTabOrder"),
    ReadOnly<getSortFieldNames>("sortFieldNames"),
    ReadOnly<askView<CanEnterFormEditing>>("formEditable"),
    Method<calculateNow>("calculateNow"),
    Method<submitForm>("submitForm"),
    Method<resetForm>("resetForm"),
    Method<mailForm>("mailForm"),
    Method<exportAsFDF>("exportAsFDF"),
    Method<exportAsXFDF>("exportAsXFDF"),
    Method<exportAsText>("exportAsText"),
    Method<exportXFAData>("exportXFAData"),
    Method<importAnFDF>("importAnFDF"),
    Method<importAnXFDF>("importAnXFDF"),
    Method<importXFAData>("importXFAData"),
    Method<importTextData>("importTextData"),
    Method<getField>("getField"),
    Method<getNthFieldName>("getNthFieldName"),
    Method<addField>("addNewField"),
    Method<addField>("addField"),
};

// The fields of an XFA form are its own business.
constexpr ScriptMember plainFormMembers[]
    = {Method<removeField>("removeField"), Method<setPageTabOrder>("setPageTabOrder")};

}

void AddDocFormMembers(ScriptContext, ScriptObject doc)
{
    DefineScriptMembers(doc, members);
    // Without a document it can't be told whether the form is an XFA form, and these two methods
    // are left out as well.
    if (const PDDoc document = ESHFT.getObjectDoc(doc); document && !HasXFAForm(document))
        DefineScriptMembers(doc, plainFormMembers);
    Method<getVariations>("getVariations").defineOn(doc);
}
