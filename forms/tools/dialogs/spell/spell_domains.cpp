/*
 * Registers two spelling domains with the host, one for the field in use and one for all fields,
 * and removes them again. Each is a heap object that holds the host's record together with the
 * title and the state the record points to. For a domain the host calls start, then getText for
 * each text, and the replace functions for corrections. The single field is handled here; the walk
 * over pages and the corrections are called through the record.
 */
#include "forms/tools/dialogs/spell/spell_domains.h"

#include "forms/fields/access/form_permissions.h"
#include "forms/fields/textedit/services/pelu_interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/spell/corrections.h"
#include "forms/tools/dialogs/spell/page_walk.h"
#include "forms/tools/dialogs/spell/spell_check_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/marked_string.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/spell.h"
#include "pellumo/api/speller_private.h"

namespace {

using Proc = SpellDomainRecord::Proc;

// A record with all that it owns.
struct Domain {
    // The state keeps a reference to the record, and the record will point to the title and the
    // state, so a Domain must not move once it is set up. The record is declared first and thus
    // outlives both.
    SpellDomainRecord record{};
    CAS::Text title;
    SpellCheckData state{record};

    ~Domain() { ClearCurrentText(record); }
};

// Null where no domain is registered.
Domain* domains[2]; // by scope

// Takes the field whose text is being edited, or else the one that has the focus. A mirrored XFA
// form is refused here, as its fields are not checked as widgets. The reset at the start means
// that no field is current after a refusal.
std::uint16_t StartFieldDomain(SpellDomainRecord* record)
{
    SpellCheckData& state = StateOf(*record);
    const ViewDoc view = record->document;
    state.reset();
    if (IsMirroredXFAForm(view) || !CanFillInForm(nullptr, view))
        return false;

    const auto* edit = IsTextBeingEdited(view)
        ? dynamic_cast<PLTSPeluInteractiveContext*>(FindActiveTextContext(view))
        : nullptr;
    CPDAnnotSpell widget{edit ? edit->getAnnot() : nullptr};
    // Also reached when the active edit belongs to no form field.
    if (!widget.getField(view))
        widget = {PeluView.getFocusAnnot(PeluView.getPageView(view))};
    if (!IsSpellCheckableField(widget.getField(view)))
        return false;
    if (!edit && PDModel.getAnnotType(widget.annotation) != "Widget"_atom)
        return false;
    state.setCurrentAnnot(widget.annotation);
    return true;
}

std::uint16_t GetFieldDomainText(SpellDomainRecord* record)
{
    SpellCheckData& state = StateOf(*record);
    ClearCurrentText(*record);
    // This domain has one text, so just the request with counter 0 gets one.
    if (record->requestCounter != 0 || IsMirroredXFAForm(record->document))
        return false;

    // Typed text has to be stored first, since the text is read from the field's value.
    CommitOpenEdit(record->document);
    state.dropRichTextBuffer(); // it has the text from before that edit
    const CPDAnnotSpell widget = state.getCurrentAnnot();
    // The scripts of the edit may have made it a password.
    if (!IsSpellCheckableField(widget.getField(record->document))
        || !HasSpellCheckText(*record, state, widget.annotation))
        return false;

    const std::int32_t error = tryHost([&] {
        // Makes the same widget current again to load its buffer from the value just stored.
        state.setCurrentAnnot(widget.annotation);
        SetCurrentText(*record, state.getCurrentText());
    });
    // A failure may leave the field half loaded, so the state goes back to having none.
    if (error)
        state.reset();
    return !error;
}

// Answers whether a check is worth starting: the form needs at least one field or an XFA entry
// that is a stream or an array, and filling in must be allowed. Even an empty XFA array will do.
// The state is not touched here; the walk resets it when the counter is 0.
std::uint16_t StartAllFieldsDomain(SpellDomainRecord* record)
{
    const PDDoc document = PeluView.getPDFDocument(record->document);
    const CosDoc objects = document ? PDModel.getCosDoc(document) : nullptr;
    if (!objects || !IsDict(GetFormDict(objects)))
        return false;
    const CosObj fields = Cos.getDictEntry(GetFormDict(objects), "Fields"_atom);
    const CosKind xfa = Cos.getObjectType(Cos.getDictEntry(GetFormDict(objects), "XFA"_atom));
    const bool hasFields = IsArray(fields) && Cos.getArrayLength(fields) > 0;
    return (hasFields || xfa == CosKind::stream || xfa == CosKind::array)
        && CanFillInForm(nullptr, record->document);
}

void addDomain(SpellDomainRecord::Scope scope, std::int16_t nameId, Proc start, Proc getText)
{
    auto domain = std::make_unique<Domain>();
    SpellDomainRecord& record = domain->record;
    record.format = 3;
    record.scope = scope;
    record.start = start;
    record.getText = getText;
    record.replace = hostCallback<ReplaceDomainText>();
    record.replaceRange = hostCallback<ReplaceDomainRichRange>();
    // StateOf finds the state through this pointer.
    record.clientData = &domain->state;
    domain->title.setFromScriptCode(nameId);
    record.title = domain->title.handle();
    char name[130];
    LoadUIStringBytes(nameId, name, sizeof name);
    CopyStringN(record.name, name, sizeof record.name);
    // Ownership passes to the table only if the host accepts the record; otherwise the domain is
    // destroyed on return.
    if (Spell.addDomain(&record))
        domains[scope] = domain.release();
}

}

void RegisterSpellDomains(void*, void*)
{
    // Both names are given up at once, so a request under the other name does not register the
    // domains a second time.
    for (const char* name : spellDomainRequests)
        PeluView.unregisterNamedNotification(name, hostCallback<RegisterSpellDomains>(), nullptr);
    if (!Spell || !SpellerPrivateHFT)
        return;
    addDomain(SpellDomainRecord::selection, IDS_SPELLCHECK_FORMFIELD,
        hostCallback<StartFieldDomain>(), hostCallback<GetFieldDomainText>());
    addDomain(SpellDomainRecord::everyPage, IDS_SPELLCHECK_ALLFIELDS,
        hostCallback<StartAllFieldsDomain>(), hostCallback<GetAllFieldsDomainText>());
}

void RemoveSpellDomains(void*)
{
    for (Domain*& slot : domains) {
        // The slot is emptied first, so a second call finds nothing. The host gives up the record
        // before the domain that holds it is destroyed at the end of the block.
        if (const std::unique_ptr<Domain> domain{std::exchange(slot, nullptr)})
            Spell.removeDomain(&domain->record);
    }
}
