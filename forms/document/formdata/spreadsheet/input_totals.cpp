/*
 * Completes a returned copy that can't calculate by itself, with the help of the form it was made
 * from. listForms() sorts the open documents and input files into distinct forms, each a WholeForm
 * that opens its source once its totals are needed. complete() first runs the copy's own scripts;
 * if the copy has no calculations, completeCopy() narrows the forms by identifier, fields, words
 * and notation, and reports the totals that stay in doubt. Calculating leaves a copy's answers in
 * the form that did it, so the values a form begins with are read as soon as it is opened.
 */
#include "forms/document/formdata/spreadsheet/input_totals.h"

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/form_of_copy.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/written_notation.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/template/fields/results.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/layout_time.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/xfa.h"

#include <algorithm>

namespace {

// An XFA form counts as calculating without a look at its fields. Otherwise the walk stops at the
// first field with a calculation, and forEachField() returns false for a walk that was stopped.
bool calculates(PDDoc form)
{
    if (XFA.isXFADocument(form))
        return true;
    CPDFieldTree* const fields = GetAllFields(form, true);
    return fields && !fields->forEachField(true, [](CPDField* field) {
        return !HasCalculation(field->getDict());
    });
}

// Counts repeated rows one by one, which namesOfFields() doesn't. The lambda has to return true
// for the walk to go on, and ++count != 0 does that.
std::size_t countFields(PDDoc form)
{
    std::size_t count = 0;
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField*) { return ++count != 0; });
    return count;
}

// The names by which forms are compared. Without indices, a form with five rows has the same names
// as one with two.
std::set<std::u16string> namesOfFields(PDDoc form)
{
    std::set<std::u16string> names;
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            const Atom type = field->getType();
            if (type != "Button"_atom && type != "Barcode"_atom && type != "Sig"_atom)
                names.insert(WithoutIndices(field->getFullName().units()));
            return true;
        });
    return names;
}

// Collects what can tell versions apart that have the same field names: the texts of button
// states, the items of lists and the values of fixed fields. The result is empty where the scripts
// come with an XFA template.
FieldWords readChoices(PDDoc form, const FormScripts& scripts)
{
    FieldWords choices;
    CPDFieldTree* const fields = scripts.xfaTemplate.empty() ? GetAllFields(form, true) : nullptr;
    if (!fields)
        return choices;
    // Lists that scripts change may differ between copies of one form, so their items would make
    // two versions of it.
    const bool haveLists = !ChangesLists(scripts);
    const auto read = [&](CPDField* field) {
        const Atom type = field->getType();
        std::vector<std::u16string> own;
        if (type == "CheckBox"_atom || type == "RadioButton"_atom) {
            auto& buttons = static_cast<CChkBxBasedField&>(*field);
            for (std::uint32_t i = 0; i < buttons.getWidgetCount(); ++i)
                if (const CosObj text = buttons.getOptString(i); !IsNull(text)) {
                    // The state goes in with its text, so that two buttons with swapped texts are
                    // noticed, too.
                    own.emplace_back(StateText(buttons.getButton(i)->getOnState()).units());
                    own.emplace_back(CAS::Text::fromCosObject(text).units());
                }
        } else if (haveLists && (type == "ComboBox"_atom || type == "ListBox"_atom)) {
            auto& list = static_cast<CChoiceBasedField&>(*field);
            std::string items; // whose digest will do: hundreds of fields may share a long list
            // The zero bytes keep the items "ab", "c" apart from "a", "bc", which would otherwise
            // have the same digest.
            for (const ChoiceOption& item : list.buildOptionList(FormString::utf16).options)
                items.append(item.key().toText().utf8())
                    .append(1, '\0')
                    .append(item.display.toText().utf8())
                    .append(1, '\0');
            if (!items.empty())
                own.emplace_back(BytesToHexText(ComputeMD5(items)).units());
        } else if (type == "Tx"_atom && (field->getFlags() & flagReadOnly)
            && !HasCalculation(field->getDict())) { // a price tells versions apart, too
            // The default value is what the form was made with, whatever the field holds now.
            const CosObj price = GetInheritedEntry(field->getDict(), "DV"_atom);
            if (!IsBlankValue(price))
                own.emplace_back(MakeValueString(price, FormString::utf16).units());
        }
        if (!own.empty())
            choices.emplace(field->getFullName().units(), std::move(own));
    };
    fields->forEachField(true, [&](CPDField* field) {
        tryHost([&] { read(field); }); // a damaged one costs the others nothing
        return true;
    });
    return choices;
}

// Full names keep their indices here, so a copy with a third row doesn't fit a form with two.
// Buttons may be missing.
bool hasFieldsOf(PDDoc form, PDDoc copy) // all of them, in each row
{
    CPDFieldTree* const own = GetAllFields(form, true);
    return GetAllFields(copy, true)->forEachField(true, [&](CPDField* field) {
        return field->getType() == "Button"_atom || FindFieldByName(own, field->getFullName());
    });
}

// What people read of the fields: last year's form has other items, and a translation other words.
FieldWords readWords(PDDoc form)
{
    // With empty scripts, readChoices() doesn't turn an XFA form away.
    FieldWords words = readChoices(form, {});
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        tryHost([&] {
            // The tooltip goes behind the choices, and a field without choices gets its entry
            // here. So each field can be compared by its words, not just those with items.
            words[std::u16string{field->getFullName().units()}].emplace_back(
                field->getTooltip(FormString::utf16).units());
        });
        return true;
    });
    return words;
}

// Counts the fields that both have and whose words differ. A field that known lacks doesn't count,
// so rows or pages that were added or taken out aren't held against a form.
std::size_t countOthers(const FieldWords& words, const FieldWords& known)
{
    return std::ranges::count_if(words, [&](const auto& field) {
        const auto own = known.find(field.first);
        return own != known.end() && own->second != field.second;
    });
}

// Reads what a form holds before a copy's answers are in it: by field name, or for an XFA form by
// data column, since its data may have values that no field shows. isLike() compares the results.
std::map<std::u16string, std::u16string> readBegun(PDDoc blank)
{
    std::map<std::u16string, std::u16string> begun;
    if (!XFA.isXFADocument(blank)) {
        GetAllFields(blank, true)->forEachField(true, [&](CPDField* field) {
            begun.emplace(field->getFullName().units(), GetWholeValue(*field).units());
            return true;
        });
        return begun;
    }
    OrderedTextSet columns, attributes;
    ExportRowTable rows;
    if (const piDocumentContext* const live = FindDocumentContext(blank, true))
        CollectDataModelRow(GetXFADataModel(*live->getAppModel()), "", columns, rows,
            ColumnNames::ofData, &attributes);
    // The empty key is the one the row was collected under. Without a document context nothing was
    // collected, and the lookup makes an empty row.
    for (const auto& [column, cell] : rows[""])
        begun.emplace(column.units(), cell.units());
    return begun;
}

// What the copy has where the form calculates.
std::vector<XFAOwnValue> listTotals(PDDoc form, PDDoc copy)
{
    std::vector<XFAOwnValue> totals;
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        // A field with an XFA node is judged by that node, another by its calculation action. A
        // calculated field that the copy doesn't have is left out.
        const XFANode node = field->getXFANode(true);
        CPDField* const own = (node ? IsXFACalculated(*node) : HasCalculation(field->getDict()))
            ? FindFieldByName(GetAllFields(copy, true), field->getFullName())
            : nullptr;
        if (own)
            totals.push_back(
                {field->getFullName().toText(), own->getValueKey(FormString::utf16).toText()});
        return true;
    });
    return totals;
}

// The same for a form of which the copy may be another version, unless that calculates just these.
std::vector<XFAOwnValue> listDoubted(TotalsOfCopies& form, PDDoc copy)
{
    std::vector<XFAOwnValue> sent = listTotals(form.form(), copy);
    const auto isMissing = [](const XFAOwnValue& total) { return total.value.isEmpty(); };
    // An empty result means that the form calculates what the copy says. The list is dropped only
    // if the copy also has a value for each total; one empty total keeps the whole list.
    const bool isSame = form.calculate(copy).empty(); // from now on, the form has these answers
    if (isSame && std::ranges::none_of(sent, isMissing))
        sent.clear();
    return sent;
}

// What the copy says where one of the forms has calculated something else.
std::vector<XFAOwnValue> valuesIn(PDDoc copy, const std::map<CopyTotals, WholeForm*>& totals)
{
    // Several forms may differ from the copy in the same field. The value is the copy's own each
    // time, so writing it again changes nothing, and the field is listed once.
    std::map<std::u16string, XFAOwnValue> values;
    for (const auto& [each, form] : totals)
        for (const auto& [name, total] : each) {
            CAS::Text field;
            field.setFromUnicode(name);
            if (CPDField* const own
                = FindFieldByName(GetAllFields(copy, true), FormString::fromText(field.handle())))
                values[name] = {field, own->getValueKey(FormString::utf16).toText()};
        }
    std::vector<XFAOwnValue> list;
    for (auto& [name, value] : values)
        list.push_back(std::move(value));
    return list;
}

}

// Opens the form at the first call and keeps it. The order matters: preferBlankSource() may put
// another source in front, and begun_ must be read before calculate() puts a copy's answers into
// the form.
TotalsOfCopies& WholeForm::getTotals()
{
    if (!totals_) {
        preferBlankSource();
        // addForm() gives each form it keeps a source, so there is a first one. An empty path
        // stands for the open document in shown.
        const CAS::Path& source = sources.front();
        totals_ = source.hasPath() ? std::make_unique<TotalsOfCopies>(InputDocument{source}.form())
                                   : std::make_unique<TotalsOfCopies>(shown);
        begun_ = readBegun(totals_->form());
    }
    return *totals_;
}

// Changes to the file with the most fields if the copy has one, such as a further row, that the
// form lacks. This ends the object that getTotals() returned before, so a reference to it must be
// taken afterwards. begun_ isn't read again and keeps the values of the first source.
void WholeForm::makeRoomFor(PDDoc copy)
{
    if (!longest.hasPath() || hasFieldsOf(getTotals().form(), copy))
        return;
    totals_ = std::make_unique<TotalsOfCopies>(InputDocument{longest}.form());
    longest = {}; // the next copy may have yet more, and no file has them
}

const FieldWords& WholeForm::getWords()
{
    if (words_.empty())
        words_ = readWords(getTotals().form());
    return words_;
}

// The comparisons that need no file come first, since getTotals() may have to open one. Forms with
// the same fields and scripts are still not alike if they begin with other values.
bool WholeForm::isLike(WholeForm& other)
{
    if (calculates != other.calculates || fields != other.fields || scripts != other.scripts
        || choices != other.choices)
        return false;
    getTotals();
    other.getTotals();
    return begun_ == other.begun_;
}

// It may have come with data that no field shows, such as prices.
void WholeForm::preferBlankSource()
{
    // For forms without XFA, addForm() has already put a blank source in front. Here the sources
    // are opened in turn until one has no answers; if all have some, the order stays.
    if (sources.size() < 2 || scripts.xfaTemplate.empty())
        return;
    const auto blank = std::ranges::find_if(sources, [&](const CAS::Path& source) {
        return source.hasPath() ? !TotalsOfCopies::hasAnswers(InputDocument{source}.form())
                                : !TotalsOfCopies::hasAnswers(shown);
    });
    if (blank != sources.end())
        std::swap(*blank, sources.front());
}

// Joins the file to the form it is a copy of, or starts a new one. Forms that calculate go to
// forms_, and others to others_, where a signed form without XFA goes as well. A signed XFA form
// is left out.
void InputTotals::addForm(PDDoc form, const CAS::Path& file)
{
    WholeForm whole;
    // A signature would keep the values of its sender in it.
    whole.calculates = calculates(form) && !HasSignedField(form);
    if (!whole.calculates && XFA.isXFADocument(form))
        return;
    std::vector<WholeForm>& forms = whole.calculates ? forms_ : others_;
    // Those in others_ keep an empty identifier, so fields, scripts and choices alone tell them
    // apart.
    if (whole.calculates)
        whole.id = GetDocIdBytes(form, DocIdPart::permanent);
    whole.fields = namesOfFields(form);
    whole.scripts = ReadFormScripts(form);
    whole.choices = readChoices(form, whole.scripts);
    if (whole.fields.empty() && !whole.calculates)
        return;
    if (whole.fields.empty()) { // an XFA form as it was published has them once it is laid out
        // A known form with the same scripts already has the names, which spares laying this one
        // out.
        const auto laidOut = std::ranges::find(forms_, whole.scripts, &WholeForm::scripts);
        whole.fields = laidOut == forms_.end() ? namesOfFields(TotalsOfCopies{form}.form())
                                               : laidOut->fields;
    }
    // All four have to agree, since versions may share an identifier, and the same fields and
    // scripts may come with other items or prices.
    const auto same = std::ranges::find_if(forms, [&](const WholeForm& known) {
        return known.id == whole.id && known.fields == whole.fields
            && known.scripts == whole.scripts && known.choices == whole.choices;
    });
    WholeForm& known = same == forms.end() ? forms.emplace_back(std::move(whole)) : *same;
    known.files.push_back(GetFormIdentity(form));
    // One that nobody has filled in tells what all begin with. Of an XFA form, that is looked for
    // once it is needed.
    const bool isBlank
        = !known.hasBlank && !XFA.isXFADocument(form) && !TotalsOfCopies::hasAnswers(form);
    // Once a blank file is known, later ones of the same form aren't searched for answers any
    // more.
    known.hasBlank |= isBlank;
    // getTotals() opens the first source, so a blank file goes to the front and any other to the
    // end.
    known.sources.insert(isBlank ? known.sources.begin() : known.sources.end(), file);
    // Files of one XFA form may differ in their rows. Of two with 40 and 52 fields the second is
    // kept for makeRoomFor(), which needs a path to open it by.
    if (const std::size_t count = XFA.isXFADocument(form) && file.hasPath() ? countFields(form) : 0;
        count > known.fieldsInLongest) {
        known.fieldsInLongest = count;
        known.longest = file;
    }
    if (!file.hasPath())
        known.shown = form;
}

// Programs that take pages out of a form keep the scripts of its fields, and leave out the
// functions that these call. Such a copy is no form for others where one with the functions is
// there.
void InputTotals::removeHalfForms()
{
    // Neither identifiers nor choices count here, so trying one form of a kind settles it for all
    // of that kind.
    const auto isLike = [](const WholeForm& one, const WholeForm& other) {
        return one.scripts == other.scripts && one.fields == other.fields;
    };
    // Has pointers and indices into forms_, which must stay as it is until the end of the method.
    std::vector<std::pair<const WholeForm*, std::vector<std::size_t>>> kinds;
    for (std::size_t i = 0; i < forms_.size(); ++i) {
        const auto kind = std::ranges::find_if(
            kinds, [&](const auto& known) { return isLike(*known.first, forms_[i]); });
        if (kind == kinds.end())
            kinds.push_back({&forms_[i], {i}});
        else
            kind->second.push_back(i);
    }
    std::set<std::size_t> halves;
    for (const auto& [form, places] : kinds) {
        // Trying a form means opening it, so that is done only where another kind has the same
        // fields and field scripts and a document script that this one lacks. Compared with itself
        // a kind lacks nothing.
        const bool mayBeHalf = std::ranges::any_of(kinds, [&](const auto& other) {
            return !std::ranges::includes(form->scripts.ofDocument, other.first->scripts.ofDocument)
                && other.first->scripts.ofFields == form->scripts.ofFields
                && other.first->fields == form->fields;
        });
        if (mayBeHalf)
            StopErrors([&] {
                const CAS::Path& source = form->sources.front();
                const InputDocument again{
                    source.hasPath() ? source : GetPathOfDocument(form->shown)};
                // The form is a half if fields are left whose functions aren't there. After an
                // error nothing is inserted, and the kind stays among the forms.
                if (!CompleteReturnedForm(again.form()).withoutFunctions.empty())
                    halves.insert(places.begin(), places.end());
            });
    }
    if (halves.empty())
        return;
    std::vector<WholeForm> whole;
    for (std::size_t i = 0; i < forms_.size(); ++i)
        if (!halves.contains(i))
            whole.push_back(std::move(forms_[i]));
    forms_ = std::move(whole);
}

// Reads the open documents and the inputs at the first call, and others at each call that names
// some. The result is forms_ itself, so pointers into it hold only until a call adds files.
std::vector<WholeForm>& InputTotals::listForms(const std::vector<CAS::Path>& others)
{
    const auto addFiles = [&](const std::vector<CAS::Path>& files) {
        // An error ends the reading of one file, or of one answer inside it, and the rest are
        // still read.
        for (const CAS::Path& file : files)
            if (GetInputKind(file) == InputKind::pdf)
                StopErrors([&] {
                    const auto input = std::make_shared<InputDocument>(file);
                    addForm(input->form(), file);
                    const auto answers = ListResponsesOfOtherForms(input->form());
                    // The paths of the answers go into the sources of forms and are opened again
                    // later, so the document that they were listed from is held on to.
                    if (!answers.empty())
                        responseFiles_.push_back(input);
                    for (const CAS::Path& answer : answers)
                        StopErrors([&] { addForm(InputDocument{answer}.form(), answer); });
                });
    };
    const bool areNew = !std::exchange(areListed_, true);
    if (areNew) {
        // The empty path makes addForm() keep the document itself in shown.
        for (const PDDoc form : ListShownDocuments())
            StopErrors([&] { addForm(form, {}); });
        addFiles(inputs_);
    }
    addFiles(others);
    // A new file may be the one with the functions that a known form lacks, so all forms are
    // looked at again.
    if (areNew || !others.empty())
        removeHalfForms();
    return forms_;
}

// Returns the form that reads the copy's values. It is null if the copy may not be changed, was
// stopped or calculates by itself, and if no form can be settled on.
PDDoc InputTotals::complete(PDDoc form, InputReports& reports)
{
    PDDoc reader = nullptr;
    if (MayModifyDocForms(form)) {
        const std::int32_t error = StopErrors([&] {
            const auto left = completeForm(form, reports);
            if (!left) {
                CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/InputReports/Stopped");
                message.replaceCString("%1", NameInMessage(GetInputName(form)));
                return reports.add(message);
            }
            reader = calculates(form) ? nullptr : completeCopy(form, *left, reports);
            if (reader && !XFA.isXFADocument(reader)) // which reads what its own pages show
                WriteMeantValues(form, reader);
        });
        // These two go on to the caller. Any other error ends here, and a reader that was found
        // before it is still returned.
        if (error == errTakesTooLong || error == errOutOfMemory)
            raiseHostError(error);
    }
    return reader;
}

// Runs the copy's own scripts. No result means that they were stopped; an empty list means that
// none of the fields lacked its functions, so the caller has to tell the two apart.
std::optional<std::vector<XFAOwnValue>> InputTotals::completeForm(PDDoc form, InputReports& reports)
{
    constexpr std::ptrdiff_t mostStops = 3;
    // After three stops with the same scripts, a fourth copy isn't run at all. The size is
    // compared first, which spares reading the scripts while there are fewer stops.
    if (std::ssize(stopped_) >= mostStops
        && std::ranges::count(stopped_, ReadFormScripts(form)) >= mostStops)
        return std::nullopt;
    ESHFT.beginAnswerOfStranger();
    const AtEnd end{[] { ESHFT.endAnswerOfStranger(); }}; // the caller tells what is missing
    const CompletedForm completed = CompleteReturnedForm(form);
    if (!completed.note.isEmpty())
        reports.addNote(completed.note, GetInputName(form));
    // Asked once the scripts have run. A refusal counts as a stop and is noted for the copies that
    // follow.
    if (!ESHFT.beginForeignScript(form)) {
        stopped_.push_back(ReadFormScripts(form));
        return std::nullopt;
    }
    ESHFT.endForeignScript(form);
    std::vector<XFAOwnValue> left;
    for (const auto& [field, value] : completed.withoutFunctions)
        left.push_back({field, value});
    return left;
}

// Of a copy whose form isn't there: what another version of it calculates.
std::vector<XFAOwnValue> InputTotals::findTotals(PDDoc copy, const std::set<std::u16string>& fields)
{
    WholeForm* nearest = nullptr;
    // A form must share more than half of the copy's fields: 6 of 10, say. Each match raises this
    // number, so the form with the most wins, and of equals the first.
    std::size_t most = fields.size() / 2;
    for (WholeForm& form : forms_) {
        const std::size_t common = std::ranges::count_if(
            fields, [&](const std::u16string& name) { return form.fields.contains(name); });
        // The number of names that either has. With 10 in the copy, 12 in the form and 9 in common
        // it is 13, and 27 >= 26 makes the form a version. With 8 in common it is 14, and 24 >= 28
        // fails.
        const std::size_t all = fields.size() + form.fields.size() - common;
        // Forms that have nothing to do with each other may share names and amounts, too.
        const bool mayBeVersion
            = common == std::min(fields.size(), form.fields.size()) || 3 * common >= 2 * all;
        if (common > most && mayBeVersion) {
            most = common;
            nearest = &form;
        }
    }
    if (!nearest)
        return {};
    // If this leaves nothing to doubt, a copy with fewer pages and no fields of its own may still
    // lack totals. The missing fields are then listed without a value.
    std::vector<XFAOwnValue> totals = listDoubted(nearest->getTotals(), copy);
    // Some of its pages alone may lack the very fields.
    if (totals.empty() && std::ranges::includes(nearest->fields, fields)
        && PDModel.getPageCount(copy) < PDModel.getPageCount(nearest->getTotals().form()))
        for (const auto& [field, scripts] : nearest->scripts.ofFields)
            if (!scripts.front().empty() && !fields.contains(field))
                totals.emplace_back().field.setFromUnicode(field);
    return totals;
}

// Last year's form has the same identifier as this year's, which was made from it.
PDDoc InputTotals::completeCopy(
    PDDoc copy, const std::vector<XFAOwnValue>& left, InputReports& reports)
{
    const std::string id = GetDocIdBytes(copy, DocIdPart::permanent);
    const std::set<std::u16string> fields = namesOfFields(copy);
    std::vector<WholeForm*> candidates;
    // Listed once, before pointers into forms_ are taken, as nothing below adds to it. An empty
    // identifier would match each form without one and so names no candidate.
    for (WholeForm& form : listForms())
        if (!id.empty() && form.id == id)
            candidates.push_back(&form);
    const auto hasSameFields = [&](const WholeForm* form) { return form->fields == fields; };
    // Programs that save many files in a row may give all of them one identifier.
    if (std::ranges::none_of(candidates, hasSameFields)
        && std::ranges::any_of(forms_, [&](WholeForm& form) { return hasSameFields(&form); }))
        candidates.clear();
    // Keeps the candidates that pass, or all of them if none does. So a check can narrow the
    // choice but not empty it, and the result says whether it did apply.
    const auto prefer = [&](const auto& isLike) {
        const bool isAnyLike = std::ranges::any_of(candidates, isLike);
        if (isAnyLike)
            std::erase_if(candidates, std::not_fn(isLike));
        return isAnyLike;
    };
    const bool haveSameFields = prefer(hasSameFields);
    // The changing part is compared with those of the files that were listed: a match means that
    // the copy still has the identifier of one of them.
    const bool isSameCopy
        = prefer([id = GetDocIdBytes(copy, DocIdPart::changing)](const WholeForm* form) {
              return std::ranges::find(form->files, id, &FormIdentity::copy) != form->files.end();
          });
    // Taken before the loop, so that without a match by identifier each form with the same fields
    // comes in, not just the first.
    const bool isNamed = !candidates.empty();
    for (WholeForm& form : forms_)
        if (!isNamed && hasSameFields(&form))
            candidates.push_back(&form);
    // Fields whose own scripts lacked functions are told of first. Only if there are none is
    // another version asked for totals.
    if (candidates.empty()) {
        reports.addTotals(
            "OtherForm", GetInputName(copy), left.empty() ? findTotals(copy, fields) : left);
        return nullptr;
    }
    if (candidates.size() > 1) {
        const FieldWords words = readWords(copy);
        std::map<std::size_t, std::vector<WholeForm*>> byWords;
        // The map sorts by the number of fields that read differently. With 0, 0 and 3, the first
        // two forms stay candidates.
        for (WholeForm* const form : candidates)
            byWords[countOthers(words, form->getWords())].push_back(form);
        candidates = std::move(byWords.begin()->second);
    }
    if (candidates.size() > 1) { // a translation may have left the words as they were
        // Chosen in the same way, by how many values of the copy don't fit the form's notation.
        std::map<std::size_t, std::vector<WholeForm*>> byNotation;
        for (WholeForm* const form : candidates)
            byNotation[GetNotationOfCopy(copy, form->getTotals().form()).countMisfits()].push_back(
                form);
        candidates = std::move(byNotation.begin()->second);
    }
    // Comes before the references to getTotals() below, which it could make invalid. If several
    // forms are left, prefer() picks those with a place for each row instead.
    if (candidates.size() == 1)
        candidates.front()->makeRoomFor(copy);
    // Also true for candidates found by their fields alone, as there was nothing to prefer from
    // then. The check of isNamed further down takes that back.
    bool isOfOtherForm = !haveSameFields && !isSameCopy;
    TotalsOfCopies& reader = candidates.front()->getTotals();
    const std::vector<XFAOwnValue> uncertain = FindUncertainValues(copy, reader.form());
    reports.addTotals("Uncertain", GetInputName(copy), uncertain);
    // If uncertain values may have led to other totals, the copy isn't completed and its totals
    // are reported. An XFA form still serves to read the values, any other doesn't.
    if (MayHaveOtherTotals(copy, reader.form(), uncertain)) {
        reports.addTotals("OtherForm", GetInputName(copy), listDoubted(reader, copy));
        if (!XFA.isXFADocument(reader.form()))
            return nullptr;
        reader.calculate(copy); // which reads the other values
        return reader.form();
    }
    // Programs that take pages out of a form make a file with an identifier of its own.
    isOfOtherForm = isOfOtherForm && isNamed;
    // Rows that a form has no place for don't count in its totals.
    if (candidates.size() > 1)
        prefer([&](WholeForm* form) { return hasFieldsOf(form->getTotals().form(), copy); });
    std::vector<WholeForm*> kinds;
    // Files with different identifiers may hold the same form, and one of each kind will do. The
    // exchange empties candidates while the loop goes over the old list.
    for (WholeForm* const form : std::exchange(candidates, {}))
        if (std::ranges::none_of(kinds, [&](WholeForm* known) { return known->isLike(*form); }))
            kinds.push_back(form);
    candidates = std::move(kinds);
    TotalsOfCopies& first = candidates.front()->getTotals();
    const CAS::Text file = GetInputName(copy);
    // Totals of another version would be wrong here, so they are reported and not put in. A form
    // that is the only one left may still read the values.
    if (isOfOtherForm || HasListsOfOtherForm(copy, first.form())) {
        reports.addTotals("OtherForm", file, listDoubted(first, copy));
        return candidates.size() > 1 ? nullptr : first.form();
    }
    if (candidates.size() > 1) {
        // Forms with the same result share an entry, which keeps the first of them.
        std::map<CopyTotals, WholeForm*> totals;
        for (WholeForm* const form : candidates)
            totals.emplace(form->getTotals().calculate(copy), form);
        // An empty result sorts first and means that a form agrees with the copy. If A has nothing
        // else and B another sum, A is taken. If both have other sums that differ, nothing tells
        // which is right, and the copy's own values are reported. If both have the same other sum,
        // either will do.
        if (totals.size() > 1 && !totals.begin()->first.empty()) {
            reports.addTotals("OtherForm", file, valuesIn(copy, totals));
            return nullptr;
        }
        // It is a copy of the version that has nothing else in the place of its totals.
        candidates.front() = totals.begin()->second;
    }
    // Reached with a single form, or with one that the totals have settled on.
    TotalsOfCopies& own = candidates.front()->getTotals();
    if (const CAS::Text note = own.complete(copy); !note.isEmpty())
        reports.addNote(note, file);
    return own.form();
}
