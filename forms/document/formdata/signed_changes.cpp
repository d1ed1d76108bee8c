/*
 * Remembers what stood in a form when it was signed and tells somebody when that is no longer so.
 * On opening, `WatchSignedForm` has the values before and after the scripts compared, and the
 * signed entries go into `signedEntries` of the document's script state.
 * `TellOfReplacedSignedEntries` later compares them with the document and adds what has come back
 * after a signer had removed it. `NoteStruckOutEntries` writes the names of emptied entries into
 * the signature for that purpose. Names in `signedEntries` are whole, while those written into a
 * signature lack the XFA root.
 */
#include "forms/document/formdata/signed_changes.h"

#include "forms/document/formdata/form_reset.h"
#include "forms/document/pageview/documents/file_copy.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/entries.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/former_revision.h"
#include "forms/document/xfa_form/mirror/kept_rows.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/dom/names/nameless_subforms.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/entry_request.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/placeholder_item.h"
#include "pellumo/api/same_entry.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <string>
#include <utility>

#include <unicode/uchar.h>
#include <unicode/unistr.h>

namespace {

using Values = std::vector<std::pair<FormString, FormString>>; // with the names of their fields

Values readValues(PDDoc document)
{
    Values values;
    tryHost([&] {
        GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
            if (field->getType() != "Sig"_atom && field->getType() != "Button"_atom)
                values.emplace_back(field->getFullName(), GetWholeValue(*field));
            return true;
        });
    });
    return values;
}

// A document stands here from `WatchSignedForm` until `tellOfOpeningScripts` takes it out again,
// with the values from before its scripts ran.
std::map<PDDoc, Values>& watchedForms()
{
    static std::map<PDDoc, Values> forms;
    return forms;
}

// In front of its number, where it has one: many fields begin with that.
std::string lastNameOf(const FieldAdaptor& field)
{
    const std::string name = field.getName().toText().utf8();
    // "xfa[0].form[0].Page1[0].Name[0]" gives "Name", and "address.city" gives "city". Without a
    // dot, `npos + 1` wraps round to 0, so the name is taken from its beginning; without a
    // bracket, the length is so large that the rest is taken.
    return name.substr(
        name.rfind('.') + 1, name.find('[', name.rfind('.') + 1) - name.rfind('.') - 1);
}

// What the form begins with is one where somebody has approved it. Where he has only certified it
// for others to fill in, texts are, unless they ask for that, and choices in a form that he has
// prepared with texts of his own. A choice without a default is what the form begins with, unless
// `NotePickedChoices` has given it one.
enum class Signed { toBeFilledIn, asPrepared, asFilledIn };

bool isSignedEntry(const FieldAdaptor& field, Signed state)
{
    using Kind = FieldAdaptor::Kind;
    const Kind kind = field.getKind();
    const bool isBox = kind == Kind::checkBox || kind == Kind::radioButton,
               isTyped = kind == Kind::text || kind == Kind::numeric || kind == Kind::dateTime;
    CPDField* const own = field.getPDField();
    // The order of these checks matters. Choices without a default and placeholders must be ruled
    // out before `isFilled` accepts a field, and typed texts must be judged by their wording
    // before the last line accepts whatever isn't empty.
    if (own && state == Signed::toBeFilledIn && IsChoiceWithoutDefault(*own))
        return false;
    const std::string value = ReadEntry(field).value.utf8();
    if (kind == Kind::comboBox && isPlaceholderItem(value))
        return false;
    if (field.isFilled())
        return true;
    if (isTyped && isRequestInWords(value, lastNameOf(field)))
        return false;
    if (state != Signed::asFilledIn && isTyped)
        return !isEntryRequest(value, lastNameOf(field));
    if (state == Signed::toBeFilledIn)
        return false;
    // A plain box is off when its value is "Off"; a box of an XFA form is asked itself, since its
    // value when off is the form's own choice.
    XFAFieldImpl* const box = isBox && !own ? AsXFAField(field.getXFANode()) : nullptr;
    return !value.empty() && !(isBox && (own ? value == "Off" : box && !box->isOn()));
}

// What the form calculates is its own, until somebody corrects it.
bool isResult(const FieldAdaptor& field)
{
    const XFANode& node = field.getXFANode();
    // Only an XFA node can say that its result was overridden, so a calculated field without a
    // node stays a result.
    return field.isCalculated() && !(node && IsXFAResultOverridden(*node));
}

bool isOpenEntry(const FieldAdaptor& field, PDDoc document)
{
    // These are the fields that somebody could change by hand. Others are neither stored as signed
    // entries nor listed as put back.
    return !isResult(field) && !field.isReadOnly() && field.isVisible(document)
        && field.getKind() != FieldAdaptor::Kind::signature;
}

Signed howIsSigned(PDDoc document)
{
    // The certification counts as 1 and is taken off: a certified form with one signature isn't
    // approved yet, one with two is, and so is an uncertified form with one.
    if (FindSignedFields(document).size() > std::size_t{CoreTool.isDocCertified(document)})
        return Signed::asFilledIn;
    bool isPrepared = false;
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        // The walk stops at the first prepared text, so a later field can't set `isPrepared` back
        // to false.
        isPrepared = field.getKind() == FieldAdaptor::Kind::text && isOpenEntry(field, document)
            && isPreparedText(ReadEntry(field).value.utf8(), lastNameOf(field));
        return !isPrepared;
    });
    return isPrepared ? Signed::asPrepared : Signed::toBeFilledIn;
}

void noteSignedEntries(PDDoc document, PDDoc asSigned)
{
    // The entries are read from `asSigned`, which may be an earlier revision, but are stored with
    // the open document. `emplace` keeps an entry that is already there, so whoever wants them
    // anew has to clear the map first.
    auto& entries = GetDocScriptState(document, true)->signedEntries;
    tryHost([&] {
        const Signed state = howIsSigned(asSigned);
        VisitDocumentFields(asSigned, [&](const FieldAdaptor& field) {
            if (isSignedEntry(field, state) && isOpenEntry(field, asSigned))
                entries.emplace(field.getName().toText().utf8(), ReadEntry(field).value);
            return true;
        });
    });
}

void tellOfOpeningScripts(void* watched)
{
    PeluView.unregisterIdleProc(hostCallback<tellOfOpeningScripts>(), watched);
    const PDDoc document = static_cast<PDDoc>(watched);
    // For an XFA form nothing was stored, so this makes an empty entry that is erased at once, and
    // the loop below has nothing to compare.
    const Values before = std::move(watchedForms()[document]);
    watchedForms().erase(document);
    if (!PeluView.findViewDoc(document)) // it was closed
        return;
    SignedFormChanges changes{document};
    for (const auto& [name, value] : before)
        if (CPDField* const field = FindFieldByName(GetAllFields(document, true), name))
            changes.note(*field, value);
    changes.tell();
    // A plain form with something written behind its signature is left out here, because the
    // document no longer shows what was signed. `TellOfReplacedSignedEntries` reads the signed
    // revision for it when needed.
    if (SignedRevision::isWholeFile(document) || !IsSignedPlainForm(document))
        noteSignedEntries(document, document);
}

constexpr std::string_view formRoot = "xfa[0].form[0].";

std::string withoutRoot(const std::string& name)
{
    return name.substr(name.starts_with(formRoot) ? formRoot.size() : 0);
}

// What others have written behind the signature of an XFA form, before it was opened.
void leaveOutUnsigned(std::map<std::string, CAS::Text>& entries, PDDoc document)
{
    if (SignedRevision::isWholeFile(document))
        return;
    const SignedRevision revision{document};
    // The map is emptied first, and only the entries that the signed revision confirms are put
    // back. If that revision can't be read or merged, none remain, and nothing is told on an
    // uncertain basis.
    std::map<std::string, CAS::Text> all;
    all.swap(entries);
    if (!revision.get())
        return;
    StopErrors([&] {
        XFAStoredValues stored{revision.get()};
        XFAFormModelImpl* const form = stored.merge();
        if (!form)
            return;
        const XFAFormNodes nodes{*form};
        for (const auto& [name, value] : all)
            if (const XFANode node = nodes.find(withoutRoot(name)); node
                && IsSameFieldText(
                    TellXFAValue(*node, GetXFARawValueText(*node)).view(), value.utf8()))
                entries.emplace(name, value);
    });
}

// That of the form in which somebody has signed the entries.
char findDecimalSign(const std::map<std::string, CAS::Text>& entries, PDDoc document)
{
    // Fields with a number format show their sign directly; for other text fields, the signed
    // entries are evidence.
    DecimalSign sign;
    CPDFieldTree& fields = *GetAllFields(document, true);
    // By their numbers: somebody is on his way through them.
    for (std::uint32_t i = 0; i < fields.getTerminalFieldCount(); ++i) {
        CPDField& field = *fields.getTerminalField(i);
        const auto entry = entries.find(field.getFullName().toText().utf8());
        if (field.getType() == "Tx"_atom && GetTypedFormat(field) == TypedFormat::number)
            sign.learn(ShowsDecimalComma(field) ? ',' : '.');
        else if (field.getType() == "Tx"_atom && entry != entries.end())
            sign.learnEntry(entry->second.utf8());
    }
    return sign.get(CAS::Text::fromCosObject(
        Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), "Lang"_atom))
                        .utf8());
}

// As the field reads them: other programs write "1.250" for the 1250 that is typed into it here.
bool isSameEntryOf(
    const FieldAdaptor& field, const CAS::Text& one, const CAS::Text& other, char decimalSign)
{
    // For a field of an XFA form, `own` is null and the format is text, so the function returns
    // before `read` could use `own`.
    CPDField* const own = field.getXFANode() ? nullptr : field.getPDField();
    const TypedFormat format = own ? GetTypedFormat(*own) : TypedFormat::text;
    // A field of an XFA form has a locale of its own, whose decimal sign replaces the one found
    // for the document.
    if (XFAFieldImpl* const shown = AsXFAField(field.getXFANode()))
        decimalSign = GetXFAPageLocale(*shown).getDecimalSymbol().view().front();
    if (format == TypedFormat::text)
        return !(field.getKind() == FieldAdaptor::Kind::text
                   && haveOtherDecimals(one.utf8(), other.utf8()))
            && IsSameFieldText(one.utf8(), other.utf8(), decimalSign);
    const auto read = [&](const CAS::Text& value) {
        return GetMeantValue(*own, format, FormString::fromText(value.handle())).toText().utf8();
    };
    // The same text is enough. Otherwise both are read by the field's format, so that two
    // spellings of one number or date count as the same entry.
    return isSameText(one.utf8(), other.utf8()) || isSameValue(read(one), read(other));
}

// Only the pages of a live form have room for more rows once somebody has signed it.
std::optional<XFAKeptRows> findKeptRows(
    const std::map<std::string, CAS::Text>& entries, PDDoc document)
{
    // Without a live form to render, the result is empty, and `listReplaced` then looks for the
    // entries under their old names.
    const piDocumentContext* const context
        = XFANeedsDynamicRender(document) ? FindDocumentContext(document, true) : nullptr;
    XFAFormModelImpl* const form = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    if (!form)
        return std::nullopt;
    XFAKeptRows::Entries former;
    for (const auto& [name, entry] : entries)
        former.emplace(withoutRoot(name), entry.utf8());
    return XFAKeptRows{former, *form};
}

std::vector<XFAOwnValue> listReplaced(
    const std::map<std::string, CAS::Text>& entries, PDDoc document)
{
    std::vector<XFAOwnValue> replaced;
    // Finding the sign takes a walk through all fields, so it is put off until a field's value
    // differs.
    std::optional<char> decimalSign; // once two texts differ
    const std::optional<XFAKeptRows> rows = findKeptRows(entries, document);
    // Every signed entry starts out as gone, under the name that it should have now. The walk
    // takes out each one whose field is found, so those that remain at the end have lost their
    // field.
    std::map<std::string, std::pair<std::string, CAS::Text>> gone; // with their rows
    for (const auto& entry : entries) {
        const std::string name
            = rows ? rows->findName(withoutRoot(entry.first)) : withoutRoot(entry.first);
        // An empty name means that no row of the live form corresponds to that of the entry, so it
        // is listed as replaced straight away.
        if (name.empty())
            replaced.push_back({CAS::Text::fromUTF8(withoutRoot(entry.first)), entry.second});
        else
            gone.emplace(WithoutNamelessSubforms(name), entry);
    }
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        const auto before
            = gone.find(WithoutNamelessSubforms(withoutRoot(field.getName().toText().utf8())));
        if (before == gone.end())
            return true;
        const XFAOwnValue now = ReadEntry(field);
        if (const CAS::Text& value = before->second.second; value.compare(now.value) != 0) {
            if (!decimalSign)
                decimalSign = findDecimalSign(entries, document);
            using Kind = FieldAdaptor::Kind;
            const bool isPicture
                = field.getKind() == Kind::image || field.getKind() == Kind::picture;
            // The field's present name is listed with the signed value, not the new one.
            if (!isSameEntryOf(field, value, now.value, *decimalSign))
                replaced.push_back(
                    {now.field, isPicture ? CAS::Text::fromUTF8("a picture") : value});
        }
        // `value` refers into this map, so the entry may be erased only after the comparison.
        gone.erase(before);
        return true;
    });
    for (const auto& [place, entry] : gone)
        replaced.push_back({CAS::Text::fromUTF8(withoutRoot(entry.first)), entry.second});
    return replaced;
}

// What stands there again although a signer had struck it out: an entry that others had made or
// signed, or what the form begins with.
std::vector<XFAOwnValue> listPutBack(
    const std::map<std::string, CAS::Text>& entries, PDDoc document)
{
    struct Entry {
        CAS::Text field;
        bool isDefault;
        bool isTickOrAmount; // and no name, which may have been cleared for that of the next one
    };
    // Candidates are the fields that hold something now but held no signed entry. Each is taken
    // out once it is settled, so that it is listed once at most.
    std::map<std::string, Entry> present;
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        const std::string name = field.getName().toText().utf8();
        if (!entries.contains(name) && isSignedEntry(field, Signed::asFilledIn)
            && isOpenEntry(field, document))
            present.emplace(withoutRoot(name),
                Entry{ReadEntry(field).field, !field.isFilled(),
                    field.getKind() == FieldAdaptor::Kind::checkBox
                        || saysWholeAmount(ReadEntry(field).value.utf8())});
        return true;
    });
    std::vector<XFAOwnValue> putBack;
    std::vector<std::int64_t> ends;
    const CosObj certified = DigSigHFT.getCertificationField(document);
    // First come the names that the signers' own lists contain. For the certifying signature, only
    // ticks and amounts count.
    for (const CosObj signature : FindSignedFields(document)) {
        ends.push_back(GetEndOfSignature(signature));
        for (const std::string& name : ReadStruckOutEntries(signature))
            if (const auto found = present.find(name); found != present.end()
                && (signature != certified || found->second.isTickOrAmount)) {
                putBack.push_back({found->second.field, CAS::Text()});
                present.erase(found);
            }
    }
    // With signatures that end at 4000 and 9000, the order is 9000, 4000, so `i == 0` below is the
    // latest signed state.
    std::ranges::sort(ends, std::greater{});
    constexpr std::size_t mostSignatures = 20; // the file is read anew for each
    ends.resize(std::min(ends.size(), mostSignatures));

    for (std::size_t i = 0; i < ends.size() && !present.empty(); ++i) {
        const FormerRevision revision{document, static_cast<std::uint32_t>(ends[i])};
        // If one revision can't be opened, the search ends, and what was found so far is returned.
        if (!revision.get())
            break;
        const bool isApproved = howIsSigned(revision.get()) == Signed::asFilledIn;
        VisitDocumentFields(revision.get(), [&](const FieldAdaptor& field) {
            const auto found = present.find(field.getName().toText().utf8());
            if (found == present.end())
                return true;
            const CPDField* const own = field.getPDField();
            const bool isEntry = isSignedEntry(field, Signed::asFilledIn);
            const std::string value = ReadEntry(field).value.utf8();
            const bool isOpen
                = isRequestInWords(value, lastNameOf(field)) || isPlaceholderItem(value);
            // A default counts only if the field shows its default now or the revision was
            // approved, and only if the `DV` there isn't blank.
            const bool wasDefault = (found->second.isDefault || isApproved) && own
                && !IsBlankValue(GetInheritedEntry(own->getDict(), "DV"_atom));
            // In the latest signed state, a field is put back if it was empty there although it
            // has a default. In an older one, an entry is enough: it was made once, was missing
            // from the signed entries, and stands there again.
            if (i == 0 ? !isEntry && wasDefault && (value.empty() || !isOpen) : isEntry)
                putBack.push_back({found->second.field, CAS::Text()});
            // An entry in the latest signed state is settled without being listed, so older
            // revisions aren't asked about it.
            if (isEntry || wasDefault)
                present.erase(found);
            return true;
        });
    }
    return putBack;
}

// "(555) 123-4567" for 5551234567, and "ZOË LEE" for "Zoë Lee", where the format shows them alike.
bool isShownAlike(CPDField& field, const FormString& one, const FormString& other)
{
    const auto lettersOf = [](const FormString& text) {
        // Punctuation and case are dropped from both texts. That alone isn't enough, since "-5"
        // and "5" would then be equal, so the field's display of both must agree as well.
        icu::UnicodeString letters;
        for (const char16_t unit : text.units())
            if (u_isalnum(unit))
                letters.append(unit);
        return letters.foldCase();
    };
    return field.getType() == "Tx"_atom && lettersOf(one) == lettersOf(other)
        && field.getDisplayValue(one) == field.getDisplayValue(other);
}

// What others had written into the file before it was opened has been told, and is no doing of the
// person's. Nor has he replaced what the pages show as before.
void leaveOutUntouched(std::vector<XFAOwnValue>& replaced, PDDoc document)
{
    // With nothing to check, the file isn't opened a second time. Without a copy, the list stays
    // as it is.
    const FileCopy copy = replaced.empty() ? nullptr : OpenFileCopy(document);
    if (!copy)
        return;
    std::erase_if(replaced, [&](const XFAOwnValue& entry) {
        const FormString name = FormString::fromText(entry.field.handle());
        CPDField *const before = FindFieldByName(GetAllFields(copy.get(), true), name),
                        *const now = FindFieldByName(GetAllFields(document, true), name);
        // A field that is missing from both the file and the document wasn't removed here, so its
        // entry goes. If it is missing from one of them only, the entry stays.
        if (!before || !now)
            return !before && !now;
        const FormString value = GetWholeValue(*now);
        return GetWholeValue(*before) == value
            || isShownAlike(*before, FormString::fromText(entry.value.handle()), value);
    });
}

}

SignedFormChanges::SignedFormChanges(PDDoc document)
    : tellsFilled_{IsSignedByOthers(document)}
{
}

void SignedFormChanges::note(CPDField& field, const FormString& before)
{
    const FormString now = GetWholeValue(field);
    if (IsSameFieldText(before.toText().utf8(), now.toText().utf8()))
        return;
    const bool wasEmpty = before.isEmpty();
    if (wasEmpty && !tellsFilled_)
        return;
    (wasEmpty ? filled_ : replaced_)
        .push_back({field.getFullName().toText(), GetToldValue(field, wasEmpty ? now : before)});
}

void SignedFormChanges::tell() const
{
    TellOfChangesSinceSigning(replaced_, filled_, true);
}

void WatchSignedForm(PDDoc document)
{
    // This has to run before the form's scripts, because `readValues` supplies the state that
    // their changes are measured against.
    if (!HasSignedField(document)) // whose copies may still get names of their own
        return;
    const bool isPlain = IsSignedPlainForm(document);
    if (isPlain)
        GetDocScriptState(document, true)->wasFilledInWhenSigned = HoldsEntries(document);
    // An XFA form tells of its scripts itself, and no script of a certified form changes it by
    // itself.
    if (isPlain && IsSignedByOthers(document))
        watchedForms()[document] = readValues(document);
    // The idle procedure is registered for forms that aren't watched, too, as it also stores the
    // signed entries.
    PeluView.registerIdleProc(hostCallback<tellOfOpeningScripts>(), document, 0);
}

void EndOpeningOfSignedForm(PDDoc document)
{
    // This ends the comparison early for a watched form. `tellOfOpeningScripts` takes itself off
    // the idle list, so it doesn't run again later.
    if (watchedForms().contains(document))
        tellOfOpeningScripts(document);
}

void NoteStruckOutEntries(PDDoc document, CosObj signatureField)
{
    // Clearing the whole form doesn't count as striking out single entries. The flag is reset as
    // it is read, so it holds for one signing only.
    if (std::exchange(GetDocScriptState(document, true)->wasCleared, false))
        return;
    // Fields that are open and empty now are candidates. Whether something was struck out from
    // them is decided by the file's copy, which still has the values from before this session's
    // changes.
    std::vector<FormString> empty;
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        if (isOpenEntry(field, document) && !isSignedEntry(field, Signed::asFilledIn))
            empty.push_back(field.getName());
        return true;
    });
    const FileCopy copy = empty.empty() ? nullptr : OpenFileCopy(document);
    if (!copy)
        return;
    const bool isPlain = !HasXFAForm(document);
    std::optional<XFAStoredValues> stored;
    // `stored` is declared outside this line because it is needed again below. It holds a value
    // whenever `nodes` does, since both depend on the form having been merged.
    XFAFormModelImpl* const form = isPlain ? nullptr : stored.emplace(copy.get()).merge();
    if (!isPlain && !form)
        return;
    const auto nodes = form ? std::optional<XFAFormNodes>{*form} : std::nullopt;
    if (nodes) // other programs may have filled in the fields alone
        for (const XFAOwnValue& value : stored->findOwnValues())
            if (const XFANode node = nodes->find(value.field.utf8()); node && value.fillsGap)
                SetXFAAnswer(*node, xqString(value.value.utf8()));
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj struckOut = Cos.newArray(objects, false, 0);
    for (const FormString& name : empty) {
        const std::string path = withoutRoot(name.toText().utf8());
        CPDField* const own
            = isPlain ? FindFieldByName(GetAllFields(copy.get(), true), name) : nullptr;
        const XFANode node = nodes ? nodes->find(path) : nullptr;
        const FieldAdaptor before = own ? FieldAdaptor{*own} : FieldAdaptor{node};
        // A field that the copy lacks can't have been emptied, and an emptied result was the
        // form's own, not an entry.
        if (!before || isResult(before))
            continue;
        const std::string value = ReadEntry(before).value.utf8();
        // The mark from `NotePickedChoices` counts even if the copy is already blank, since the
        // choice was then emptied before an earlier save. Otherwise the copy must hold a real
        // entry, not a request to fill something in or a placeholder.
        const bool isNoted = own && Cos.dictHasKey(own->getDict(), "PelluStruckOut"_atom),
                   isEntry = before.isFilled() && !isEntryRequest(value, lastNameOf(before))
            && !isPlaceholderItem(value);
        if (isNoted || isEntry) // in an earlier draft, or in this one
            Cos.insertArrayItem(struckOut, Cos.getArrayLength(struckOut),
                NewStringObject(objects,
                    FormString::fromText(CAS::Text::fromUTF8(path).handle())
                        .as(FormString::pdfText)
                        .bytes()));
    }
    // A signature gets the key only if something was struck out.
    if (Cos.getArrayLength(struckOut) > 0)
        Cos.putDictEntry(GetSignature(signatureField), "PelluStruckOut"_atom, struckOut);
}

void NoteEntriesOfSigner(PDDoc document)
{
    if (!SignedRevision::isWholeFile(document)) // he has thought better of it
        return;
    DocScriptState* const state = GetDocScriptState(document, true);
    // A new signature starts over: replaced entries may be told again, and the old ones are
    // cleared because `noteSignedEntries` doesn't overwrite them.
    state->knowsKeptSignatures = false;
    state->signedEntries.clear();
    noteSignedEntries(document, document);
}

void ForgetEntriesOfSigner(PDDoc document)
{
    // The state isn't created just to be emptied.
    if (DocScriptState* const state = GetDocScriptState(document, false))
        state->signedEntries.clear();
}

void TellOfReplacedSignedEntries(PDDoc document)
{
    DocScriptState* const state = GetDocScriptState(document, true);
    // Once something has been told, nothing more is until `NoteEntriesOfSigner` resets this flag.
    if (state->knowsKeptSignatures || !HasSignedField(document))
        return;
    if (state->signedEntries.empty() && IsSignedPlainForm(document))
        if (const SignedRevision revision{document}; revision.get() && revision.get() != document)
            noteSignedEntries(document, revision.get()); // behind which others have written
    std::vector<XFAOwnValue> replaced = listReplaced(state->signedEntries, document);
    // For an XFA form, the signed revision is read and merged only if something seems replaced.
    // The entries that it doesn't confirm are then dropped, and the list is made again.
    if (!replaced.empty() && !IsSignedPlainForm(document)) {
        leaveOutUnsigned(state->signedEntries, document);
        replaced = listReplaced(state->signedEntries, document);
    }
    // If the search for entries that were put back fails, `replaced` keeps what it has, since its
    // result is added only once complete.
    StopErrors([&] {
        std::ranges::move(
            listPutBack(state->signedEntries, document), std::back_inserter(replaced));
    });
    if (IsSignedPlainForm(document))
        StopErrors([&] { leaveOutUntouched(replaced, document); });
    TellOfReplacedSignedEntries(document, replaced);
    // The flag is set only if something was listed, so a check that finds nothing leaves later
    // ones possible.
    state->knowsKeptSignatures |= !replaced.empty();
}

void TellOfReplacedSignedEntries(PDDoc document, const std::vector<XFAOwnValue>& replaced)
{
    TellXFAValues(document, replaced, "$$$/Forms/Signed/Replaced");
}
