#include "forms/document/formdata/spreadsheet/xfa_data_totals.h"

#include "forms/document/formdata/import/xfa_choices.h"
#include "forms/document/formdata/spreadsheet/data_forms.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/choices_elsewhere.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/xml/xml_name.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <functional>
#include <set>

namespace {

using Names = std::set<std::u16string>; // without the numbers of rows

}

struct XFADataForm {
    WholeForm& whole;
    TotalsOfCopies& totals;
    std::vector<FormIdentity> files; // also of others that are like it
    Names columns, fields;
    Names answers, values; // the fields and columns that data have if they leave out none
    Names required; // of these columns, those of rows that are always there
    NumberColumns numbers;
    ExportRow constants; // that nobody can fill in
    ExportRow emptyTotals; // what it calculates of nothing, as viewers without scripts send it
    FormLists lists;
};

namespace {

Names columnsOf(const ExportRow& row)
{
    Names columns;
    for (const auto& [column, cell] : row)
        columns.insert(WithoutIndices(column.units()));
    return columns;
}

// Attributes that no field shows have no part in the answers.
Names answersIn(const ExportRow& row, const OrderedTextSet& attributes)
{
    Names answers;
    for (const auto& [column, cell] : row)
        if (cell.units() != QuoteCell(u"") && !attributes.contains(column))
            answers.insert(WithoutIndices(column.units()));
    return answers;
}

std::u16string columnOf(XFANodeImpl& data)
{
    return WithoutIndices(CAS::Text::fromUTF8(
        WithoutXFARoot(std::string{data.getSOMExpression().view()}, ColumnNames::ofData))
                              .units());
}

// Lists may take their items from the data, which all data of the form then have.
void addUnboundData(XFANodeImpl& group, Names& columns)
{
    for (XFANodeImpl* child : group.children())
        if (castObject<XFADataValueImpl>(child))
            columns.insert(columnOf(*child));
        else
            addUnboundData(*child, columns);
}

// A list in which several items can be chosen has a value for each.
Names withoutItems(const Names& columns, const std::vector<XFADataForm>& forms)
{
    Names fields;
    for (const std::u16string& column : columns) {
        const auto list = WithoutValue(column);
        const bool isItem = list && std::ranges::any_of(forms, [&](const XFADataForm& form) {
            return form.columns.contains(*list) && !form.columns.contains(column);
        });
        fields.insert(isItem ? *list : column);
    }
    return fields;
}

// A row in which nobody has written anything may be an empty element, and looks like a field.
void dropEmptyRows(ExportRow& row, const std::vector<XFADataForm>& forms)
{
    std::erase_if(row, [&](const auto& cell) {
        const std::u16string name = WithoutIndices(cell.first.units());
        return cell.second.units() == QuoteCell(u"")
            && std::ranges::any_of(forms, [&](const XFADataForm& form) {
                   const auto below = form.columns.lower_bound(name + u'.');
                   return !form.columns.contains(name) && below != form.columns.end()
                       && below->starts_with(name + u'.');
               });
    });
}

std::vector<XFADataForm> listForms(InputTotals& totals, FieldColumns& fieldColumns)
{
    std::vector<XFADataForm> forms;
    for (WholeForm& whole : totals.listForms())
        tryHost([&] {
            if (!XFA.isXFADocument(whole.getTotals().form()))
                return;
            if (const auto same = std::ranges::find_if(
                    forms, [&](const XFADataForm& known) { return whole.isLike(known.whole); });
                same != forms.end()) {
                same->files.insert(same->files.end(), whole.files.begin(), whole.files.end());
                return;
            }
            const PDDoc form = whole.getTotals().openAnew();
            const piDocumentContext* const context = FindDocumentContext(form, true);
            XFAFormModelImpl* const model
                = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
            if (!model)
                return;
            fieldColumns.learn(*model);
            OrderedTextSet fields;
            CollectXFAFieldOrder(*model, fields);
            XFADataForm& known = forms.emplace_back(whole, whole.getTotals(), whole.files);
            for (const CAS::Text& field : fields.texts())
                known.columns.insert(WithoutIndices(field.units()));
            GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
                known.fields.insert(WithoutIndices(field->getFullName().units()));
                return true;
            });
            // Where the form is drawn live, the document has none.
            const XFAFormNodes nodes{*model};
            for (const XFANode& field : nodes.getFields()) {
                const std::u16string name
                    = WithoutIndices(NewASTextFromXQString(field->getSOMExpression(model)).units());
                known.fields.insert(name);
                XFANodeImpl* const data = GetXFABoundData(field.get());
                if (!data || MayBeLeftOutOfXFAData(*field)
                    || IsXFAKindOf(XFANode{field->getParent()}, classFormExclGroup))
                    continue;
                known.answers.insert(name);
                const std::u16string column = columnOf(*data);
                known.values.insert(column);
                if (!IsInOptionalXFARow(*field))
                    known.required.insert(column);
            }
            if (XFADataModelImpl* const data = model->getDataModel();
                data && data->getDataWindow().isDefined())
                if (const XFANode record = data->getDataWindow().getRecord(0))
                    addUnboundData(*record, known.columns);
            known.constants = ReadXFAConstants(form);
            known.lists = ReadFormLists(*model);
            CollectXFANumberColumns(*model, ColumnNames::ofData, known.numbers);
            OrderedTextSet columns;
            ReadXFATotals(form, known.emptyTotals, columns);
        });
    return forms;
}

// Pages may show fewer decimals than what was calculated has.
bool isSameTotal(const CAS::Text& calculated, const CAS::Text& sent)
{
    const std::string digits = sent.utf8();
    const auto one = readNumericText(calculated.utf8()), other = readNumericText(digits);
    if (!one || !other)
        return calculated.compare(sent) == 0;
    const std::size_t point = digits.find('.');
    const double unit = point == digits.npos
        ? 0
        : std::pow(10, static_cast<double>(point + 1) - static_cast<double>(digits.size()));
    return std::abs(*one - *other) <= std::max(0.501 * unit, 1e-9 * std::abs(*one));
}

void openWithData(
    TotalsOfCopies& form, const std::string& data, const std::function<void(PDDoc)>& fillIn = {})
{
    TempFilePath file;
    if (const std::int32_t error = file.createEmpty(CAS::Text::fromBytes("data.xml")))
        raiseHostError(error);
    CAS::File output;
    output.open(file.path(), fileOpenRead | fileOpenWrite | fileOpenCreate);
    WriteAllBytes(output, data);
    output.close();
    form.openWith(file.path(), fillIn);
}

// Data of one file.
struct XFADataRow {
    std::string key;
    bool isOfFields; // FDF and XFDF: the texts that these show
    FormIdentity form; // that they name
    Names names, answers; // of their fields, or of the data; and those that say anything
    bool hasAllFields = false; // also the empty ones
    // With these data. Answers with those for which the form lacks a row.
    std::function<std::vector<XFAOwnValue>(TotalsOfCopies& form)> open;
};

CAS::Text sentTotal(
    const XFADataRow& data, const XFADataForm& form, const ExportRow& row, const CAS::Text& column)
{
    const CAS::Text sent = TextInRow(row, column);
    auto number = form.numbers.find(column);
    if (number == form.numbers.end()) // the blank form has no rows that people have added
        number = form.numbers.find(InFirstRows(column));
    return number != form.numbers.end() && (data.isOfFields || !readNumericText(sent.utf8()))
        ? ReadNumberOfOtherForm(sent, number->second)
        : sent;
}

// The form has calculated the data anew. What it has without any is no total of theirs.
std::size_t countOtherTotals(const XFADataRow& data, const XFADataForm& form, const ExportRow& row)
{
    ExportRow totals;
    OrderedTextSet columns;
    ReadXFATotals(form.totals.form(), totals, columns);
    return std::ranges::count_if(totals, [&](const auto& total) {
        const CAS::Text sent = sentTotal(data, form, row, total.first);
        return !sent.isEmpty() && !isSameTotal(TextInRow(totals, total.first), sent)
            && !isSameTotal(TextInRow(form.emptyTotals, total.first), sent);
    });
}

// Those that the form sets for what was chosen.
std::size_t countOtherPrices(PDDoc form)
{
    const piDocumentContext* const context = FindDocumentContext(form, true);
    return context ? context->loading().besideChoices.size() : 0;
}

// The form that has the most of the answers, if that are more than half.
const XFADataForm* findVersion(
    const Names& answers, const std::vector<XFADataForm>& forms, Names XFADataForm::*names)
{
    const auto countIn = [&](const XFADataForm& form) {
        return std::ranges::count_if(
            answers, [&](const std::u16string& name) { return (form.*names).contains(name); });
    };
    const auto version = std::ranges::max_element(forms, {}, countIn);
    return version != forms.end() && countIn(*version) * 2 > std::ssize(answers) ? &*version
                                                                                 : nullptr;
}

// Who fills in the form with scripts has all of its totals. What he has otherwise may come from
// another version of the form, unless the data name this very file.
bool mayBeOfOtherVersion(const XFADataRow& data, const XFADataForm& form, const ExportRow& row,
    const ExportRow& otherTotals)
{
    bool hasOthers = false;
    for (const auto& [column, cell] : otherTotals) {
        const CAS::Text sent = sentTotal(data, form, row, column);
        // One that is as the empty form has it may have been calculated, too: as 0, say.
        hasOthers = hasOthers
            || (!sent.isEmpty() && !isSameTotal(TextInRow(form.emptyTotals, column), sent));
        if (sent.isEmpty() && row.contains(column)
            && readNumericText(TextInRow(otherTotals, column).utf8()) != 0)
            return false;
    }
    return hasOthers && !Likeness{data.form, form.files, true}.isSameCopy;
}

CAS::Text listOf(const CAS::Text& item)
{
    CAS::Text list;
    list.setFromUnicode(item.units().substr(0, item.units().rfind(u'.')));
    return list;
}

// Data have elements for the items that are chosen in a list, and none below a text.
bool hasTextForItems(
    const XFADataForm& form, const ExportRow& row, const OrderedTextSet& attributes)
{
    return std::ranges::any_of(row, [&](const auto& cell) {
        return !attributes.contains(cell.first) && WithoutValue(WithoutIndices(cell.first.units()))
            && form.lists.texts.contains(std::u16string{InFirstRows(listOf(cell.first)).units()});
    });
}

// The forms that can read the other answers. What all of them begin with counts in the totals, if
// they have calculated these.
struct Readers {
    std::vector<const XFADataForm*> forms;
    bool haveCalculated = true;
    bool haveSameTotals = false; // as the data, which tells whose these are
};

Readers completeTotals(
    const XFADataRow& data, const std::vector<XFADataForm>& forms, CollectedFiles& collected)
{
    ExportRow& row = collected.rows[data.key];
    const auto names = data.isOfFields ? &XFADataForm::fields : &XFADataForm::columns;
    KnownForms<XFADataForm> known;
    const auto findThoseWith = [&](const Names& told) {
        for (const XFADataForm& form : forms)
            if (!told.empty() && std::ranges::includes(form.*names, told)
                && !hasTextForItems(form, row, collected.attributes))
                known.emplace_back(&form,
                    Likeness{data.form, form.files,
                        std::ranges::includes(
                            data.names, data.isOfFields ? form.answers : form.values)});
    };
    findThoseWith(data.names); // also an empty field tells one version from another
    if (known.empty())
        findThoseWith(data.answers);
    // Data without any empty fields may have left them out, so that another version fits as well.
    if (std::ranges::none_of(
            row, [](const auto& cell) { return cell.second.units() == QuoteCell(u""); }))
        for (auto& [form, likeness] : known)
            likeness.hasSameFields = false;
    std::vector<const XFADataForm*> candidates
        = FindFormsOfData(known, {&row}, [&](const XFADataForm& form) {
              const std::size_t withoutRow = data.open(form.totals).size();
              Misfits misfits = FindXFAMisfits(form.totals.form(), row, form.constants);
              misfits.values += withoutRow + countOtherTotals(data, form, row)
                  + countOtherPrices(form.totals.form());
              return misfits;
          });
    // Where all lack some of the answers, theirs is another version, which may calculate otherwise.
    const bool isOtherVersion = candidates.empty();
    if (isOtherVersion)
        if (const XFADataForm* const version = findVersion(data.answers, forms, names)) {
            candidates.push_back(version);
            NoteUnknownCodes(data.key, version->lists, collected);
        }

    std::map<CopyTotals, ExportRow> results;
    ExportRow asRead;
    std::map<CAS::Text, XFAOwnValue, TextOrder> sent, ofOtherVersion;
    std::vector<XFAOwnValue> ofAddedRows;
    Readers readers, ofOthers{.haveCalculated = false};
    FormLists uncertain; // of forms that are another version, and may have numbered items otherwise
    for (const XFADataForm* const form : candidates) {
        if (auto withoutRow = data.open(form->totals); !withoutRow.empty() && !isOtherVersion) {
            ofAddedRows = std::move(withoutRow); // they would not count
            continue;
        }
        ExportRow totals;
        OrderedTextSet named;
        ReadXFATotals(form->totals.form(), totals, named);
        std::erase_if(totals, [&](const auto& total) {
            const CAS::Text now = TextInRow(totals, total.first),
                            before = sentTotal(data, *form, row, total.first);
            if (!before.isEmpty())
                asRead[total.first].setFromUnicode(QuoteCell(before.units()));
            readers.haveSameTotals = readers.haveSameTotals
                || (IsAmount(before) && isSameTotal(now, before)
                    && !isSameTotal(TextInRow(form->emptyTotals, total.first), before));
            return now.isEmpty() || isSameTotal(now, before)
                || (isOtherVersion && !before.isEmpty());
        });
        const bool isOther = mayBeOfOtherVersion(data, *form, row, totals);
        if (isOther && MayHaveOtherXFAItems(form->totals.form(), totals))
            uncertain.addListsOf(form->lists);
        CopyTotals values;
        for (const auto& [column, cell] : totals) {
            values.emplace(column.units(), cell.units());
            (isOther ? ofOtherVersion : sent)[column] = {column, TextInRow(row, column)};
        }
        (isOther ? ofOthers : readers).forms.push_back(form);
        if (!isOther)
            results.try_emplace(std::move(values), std::move(totals));
    }
    const auto put = [&](const ExportRow& totals) {
        for (const auto& [column, cell] : totals) {
            collected.columns.add(column);
            row[column] = cell;
            collected.numbers.ofRows[data.key].emplace(column, NumberColumn{});
        }
    };
    const auto tell = [&](const char* message, const auto& totals, bool areKept) {
        std::vector<XFAOwnValue> told;
        for (const auto& [column, total] : totals)
            if (areKept || !total.value.isEmpty())
                told.push_back(total);
        collected.reports.addTotals(message, GetRowName(data.key), told);
    };
    if (!isOtherVersion)
        put(asRead);
    if (results.empty()) {
        collected.reports.addTotals("AddedRows", GetRowName(data.key), ofAddedRows);
        tell("OtherTotals", ofOtherVersion, true);
        NoteUnknownCodes(data.key, uncertain, collected);
        return ofOthers;
    }
    const bool isSure = results.size() == 1 && !isOtherVersion;
    tell(isSure ? "OldTotals" : "OtherForm", sent, !isSure);
    if (isOtherVersion)
        return {};
    if (isSure) {
        const ExportRow& totals = results.begin()->second;
        std::vector<XFAOwnValue> missing;
        for (const auto& [column, cell] : totals)
            if (sent.at(column).value.isEmpty() && IsAmount(cell))
                missing.push_back({column, TextInRow(totals, column)});
        if (!Likeness{data.form, readers.forms.front()->files, true}.isSameCopy)
            collected.reports.addThisVersion(GetRowName(data.key), missing);
        put(totals);
    }
    return readers;
}

// Who exports XML from an open form has what that calculates, and all of its fields, the empty
// ones, too. Where such data lack one of this form, or have one more, they are of another version.
bool areOfOtherVersion(const XFADataForm& form, const XFADataRow& data, const ExportRow& sent,
    const OrderedTextSet& attributes)
{
    const bool areNamed = !data.form.id.empty() || !data.form.file.empty();
    if (data.isOfFields)
        return MayBeOfOtherVersion(data.form, sent, form.totals.form());
    const auto isOfNoField = [&](const auto& cell) {
        const std::u16string name = WithoutIndices(cell.first.units());
        return data.names.contains(name) && !form.columns.contains(name)
            && !attributes.contains(cell.first);
    };
    const bool hasAllFields = data.hasAllFields
        || std::ranges::any_of(form.emptyTotals,
            [&](const auto& total) { return !TextInRow(sent, total.first).isEmpty(); });
    return !areNamed
        && (std::ranges::any_of(sent, isOfNoField)
            || (hasAllFields && !std::ranges::includes(data.names, form.required)));
}

// Where several forms may be that of the data, what all of them read alike. The others are told.
void readAnswers(const Readers& readers, const XFADataRow& data, const ExportRow& asWritten,
    CollectedFiles& collected)
{
    const std::string& key = data.key;
    ExportRow& row = collected.rows[key];
    NumberColumns& numbers = collected.numbers.ofRows[key];
    const ExportRow sent = row;
    const NumberColumns sentNumbers = numbers;
    std::vector<ExportRow> read;
    std::set<CAS::Text, TextOrder> columns;
    const bool isVersionThere = std::ranges::any_of(readers.forms, [&](const XFADataForm* form) {
        return IsFormOf(data.form, sent, *form)
            && !areOfOtherVersion(*form, data, asWritten, collected.attributes);
    });
    for (const XFADataForm* const form : readers.forms) {
        row = sent;
        const FormLists lists = ReadFormLists(form->totals.form());
        if (isVersionThere)
            collected.items.add(key, lists);
        else
            NoteUnknownCodes(key, lists, collected);
        ReadXFAAnswers(form->totals.form(), key, collected);
        for (const auto& [column, cell] : read.emplace_back(row))
            columns.insert(column);
    }
    std::vector<XFAOwnValue> undecided;
    for (const CAS::Text& column : columns) {
        const auto isSame = [&](const ExportRow& other) {
            return other.contains(column)
                && TextInRow(other, column).compare(TextInRow(row, column)) == 0;
        };
        const auto own = sent.find(column);
        // Each item that is chosen in a list has a column below it.
        const bool isSent = own != sent.end() || sent.contains(listOf(column));
        // In a text field, people mean 1250 by the "1.250" that is 1.25 in a number field.
        const auto hasNumber
            = [&](const XFADataForm* form) { return form->numbers.contains(InFirstRows(column)); };
        const bool mayBeWhole = FindAmountMarks(TextInRow(row, column).utf8()).open
            && std::ranges::any_of(readers.forms, hasNumber)
            && !std::ranges::all_of(readers.forms, hasNumber);
        if (std::ranges::all_of(read, isSame) && !mayBeWhole && (isSent || readers.haveCalculated))
            continue;
        row.erase(column);
        if (own != sent.end())
            row.insert(*own);
        if (const CAS::Text text = TextInRow(sent, column); !text.isEmpty()) {
            numbers[column].isUndecided = true;
            undecided.push_back({column, text});
        } else if (!sentNumbers.contains(column)) {
            numbers.erase(column);
        }
    }
    collected.reports.addValues("InputReports/Undecided", GetRowName(key), undecided);
}

// With the identifiers of the forms that have them; empty ones are unknown.
using ListsOfCopies = std::map<const FormLists*, std::set<std::string>>;

// Copies that have lost their XFA part may be of another version, which may be that of the data.
// One in which people have added rows is none.
ListsOfCopies findListsOfCopies(
    const std::vector<XFADataForm>& forms, const CollectedFiles& collected)
{
    ListsOfCopies ofCopies;
    for (const auto& [key, lists] : collected.items.get())
        for (const FormLists* const each : lists) {
            const auto id = collected.idsOfForms.find(key);
            ofCopies[each].insert(id == collected.idsOfForms.end() ? std::string{} : id->second);
        }
    const auto inAllRows = [](const FormLists& lists) {
        return lists.rename([](const std::u16string& column) { return WithoutIndices(column); });
    };
    std::set<FormLists> known;
    for (const XFADataForm& form : forms)
        known.insert(inAllRows(form.lists));
    std::erase_if(
        ofCopies, [&](const auto& copy) { return known.contains(inAllRows(*copy.first)); });
    return ofCopies;
}

// Who names the form that has read his data has none of these, unless they are copies of that.
bool mayHaveListsOf(
    const std::set<std::string>& ids, const FormIdentity& named, const Readers& readers)
{
    const auto isNamed = [&](const XFADataForm* form) {
        return Likeness{named, form->files, true}.hasSameId;
    };
    return ids.contains(named.id) || ids.contains({})
        || std::ranges::none_of(readers.forms, isNamed);
}

// An XDP names its form by the file alone, which may have another name by now. Where versions of it
// are here that differ in a list of the data, these tell which is theirs, as XML does.
bool isNameOfNoVersion(
    const FormIdentity& named, const ExportRow& row, const std::vector<XFADataForm>& forms)
{
    std::set<const FormLists*> versions;
    for (const XFADataForm& form : forms) {
        if (!Likeness{named, form.files, true}.isOther)
            return false;
        versions.insert(&form.lists);
    }
    return named.id.empty() && named.path.empty()
        && std::ranges::any_of(row, [&](const auto& cell) {
               return FindListVersions(versions, cell.first.units()).size() > 1;
           });
}

// Answers with the form that has read the data; null where several might.
const XFADataForm* completeRow(XFADataRow data, const std::vector<XFADataForm>& forms,
    const ListsOfCopies& ofCopies, CollectedFiles& collected)
{
    if (std::ranges::any_of(forms,
            [&](const XFADataForm& form) {
                return HasLostItsName(data.form, collected.rows[data.key], form);
            })
        || isNameOfNoVersion(data.form, collected.rows[data.key], forms))
        data.form = {};
    const ExportRow asWritten = collected.rows[data.key];
    const Readers readers = completeTotals(data, forms, collected);
    if (readers.forms.empty())
        return nullptr;
    collected.rowsWithForm.insert(data.key);
    for (const XFADataForm* const form : readers.forms) // which may be in no file of the export
        collected.numbers.columns.insert(form->numbers.begin(), form->numbers.end());
    readAnswers(readers, data, asWritten, collected);
    if (!readers.haveSameTotals)
        for (const auto& [lists, ids] : ofCopies)
            if (mayHaveListsOf(ids, data.form, readers))
                collected.items.add(data.key, *lists);
    if (!readers.haveCalculated)
        for (const XFADataForm& other : forms)
            collected.items.add(data.key, other.lists);
    const XFADataForm& form = *readers.forms.front();
    std::vector<XFAOwnValue> words;
    const ExportRow& row = collected.rows[data.key];
    const NumberColumns& numbers = collected.numbers.ofRows[data.key];
    const auto isUndecided = [&](const CAS::Text& column) {
        const auto number = numbers.find(column);
        return number != numbers.end() && number->second.isUndecided;
    };
    const auto isNumber = [&](const CAS::Text& column) {
        const auto number = form.numbers.find(InFirstRows(column));
        return number != form.numbers.end() && !number->second.mayHaveWords;
    };
    for (const auto& [column, cell] : row)
        if (const CAS::Text text = TextInRow(row, column); !text.isEmpty() && !isUndecided(column)
            && isNumber(column) && !readNumericText(text.utf8()))
            words.push_back({column, text});
    collected.reports.addTotals("Words", GetRowName(data.key), words);
    return readers.forms.size() == 1 ? &form : nullptr;
}

// The fields of data that have empty ones, and so all. Others of these fields have nothing empty.
std::set<Names> listWholeData(const std::vector<XFADataForm>& forms, CollectedFiles& collected)
{
    std::set<Names> whole;
    for (const XFADataText& data : collected.xfaData) {
        ExportRow& row = collected.rows[data.key];
        dropEmptyRows(row, forms);
        if (std::ranges::any_of(
                row, [](const auto& cell) { return cell.second.units() == QuoteCell(u""); }))
            whole.insert(withoutItems(columnsOf(row), forms));
    }
    return whole;
}

XFADataRow makeRow(
    const XFADataText& data, const std::vector<XFADataForm>& forms, CollectedFiles& collected)
{
    const ExportRow& row = collected.rows[data.key];
    return {.key = data.key,
        .isOfFields = false,
        .form = data.form,
        .names = withoutItems(columnsOf(row), forms),
        .answers = withoutItems(answersIn(row, collected.attributes), forms),
        .open = [&data](TotalsOfCopies& form) {
            openWithData(form, data.xml);
            return std::vector<XFAOwnValue>{};
        }};
}

struct DataGroup {
    std::map<std::string, std::vector<DataGroup>> groups;
};

std::string textOf(const DataGroup& group)
{
    std::string text;
    for (const auto& [name, rows] : group.groups)
        for (const DataGroup& row : rows)
            text += "<" + name + ">" + textOf(row) + "</" + name + ">";
    return text;
}

// The groups around the answers alone. Nothing where they can't be those of one form.
std::string findGroups(const ExportRow& answers, const FieldColumns& columns)
{
    constexpr std::size_t mostRows = 2'000;
    DataGroup root;
    for (const auto& [field, cell] : answers) {
        const std::string column = columns.find(field.utf8());
        DataGroup* group = &root;
        for (std::size_t start = 0, dot; (dot = column.find('.', start)) != column.npos;
             start = dot + 1) {
            const std::string part = column.substr(start, dot - start);
            const std::string name = part.substr(0, part.find('['));
            std::size_t index = 0;
            if (name.size() < part.size())
                std::from_chars(part.data() + name.size() + 1, part.data() + part.size(), index);
            if (index >= mostRows || !IsValidXMLName(InternAtom(xqString{name}), false))
                return {};
            std::vector<DataGroup>& rows = group->groups[name];
            rows.resize(std::max(rows.size(), index + 1));
            group = &rows[index];
        }
    }
    const bool isOneForm = root.groups.size() == 1 && root.groups.begin()->second.size() == 1;
    return isOneForm ? textOf(root) : std::string{};
}

void setAnswer(const XFANode& node, const CAS::Text& answer)
{
    XFAFieldImpl* const field = AsXFAField(node);
    XFANodeImpl* const widget = field ? PeekXFAWidget(*field) : nullptr;
    if (GetXFATag(widget) != XFATag::choiceList
        || widget->getEnum<XFAOpen>(XFATag::open) != XFAOpen::multiSelect) {
        SetXFAAnswer(*node, xqString{answer.utf8()});
        return;
    }
    std::string chosen;
    for (const CAS::Text& item : SplitItems(answer.units(), ReadListItems(node)))
        (chosen += chosen.empty() ? "" : "\n") += item.utf8();
    SetXFARawValue(*node, xqString{chosen});
}

// Forms that are drawn live have no fields that could be filled in, and others none for the rows
// that people have added: they get those from data. Answers with what has no place even so.
std::vector<XFAOwnValue> openWithRows(
    TotalsOfCopies& form, const ExportRow& answers, const FieldColumns& columns)
{
    std::vector<XFAOwnValue> withoutPlace;
    const auto fillIn = [&](PDDoc document) {
        piDocumentContext* const context = FindDocumentContext(document, true);
        XFAFormModelImpl* const model = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
        if (!model)
            raiseHostError(errGeneral);
        const XFAFormNodes nodes{*model};
        std::set<const XFANodeImpl*> given;
        for (const auto& [field, cell] : answers) {
            const CAS::Text answer = TextInRow(answers, field);
            const XFANode node = answer.isEmpty() ? XFANode{} : nodes.find(field.utf8());
            if (!answer.isEmpty() && !node)
                withoutPlace.push_back({field, answer});
            else if (node && !IsXFACalculated(*node) && given.insert(node.get()).second)
                setAnswer(node, answer);
        }
        context->loading().followFields(given);
    };
    openWithData(form, findGroups(answers, columns), fillIn);
    return withoutPlace;
}

// FDF and XFDF, as other viewers write them.
void completeFields(const DataRow& data, const std::vector<XFADataForm>& forms,
    const ListsOfCopies& ofCopies, CollectedFiles& collected)
{
    const auto open = [&](TotalsOfCopies& form) {
        std::vector<XFAOwnValue> withoutRow;
        form.openAnew([&](PDDoc blank) {
            const std::set<std::u16string> given = FillInRow(blank, data.asWritten);
            for (const auto& [field, cell] : data.asWritten)
                if (const CAS::Text value = TextInRow(data.asWritten, field);
                    !value.isEmpty() && !given.contains(std::u16string{field.units()}))
                    withoutRow.push_back({field, value});
        });
        return withoutRow.empty() ? withoutRow
                                  : openWithRows(form, data.asWritten, collected.fieldColumns);
    };
    const XFADataForm* const form = completeRow({.key = data.key,
                                                    .isOfFields = true,
                                                    .form = data.form,
                                                    .names = columnsOf(data.asWritten),
                                                    .answers = answersIn(data.asWritten, {}),
                                                    .open = open},
        forms, ofCopies, collected);
    if (form)
        KeepAsWritten(data.key,
            FindForeignValues(
                data.form, form->files, ReadDataCells(form->totals.form(), data.asWritten)),
            collected);
}

}

void CompleteXFADataRows(CollectedFiles& collected)
{
    std::vector<XFADataForm> forms;
    if (!collected.xfaData.empty() || !collected.dataRows.empty())
        forms = listForms(collected.totals, collected.fieldColumns);
    for (const std::string& key : collected.plainForms)
        NameAfterData(key, collected);
    for (const DataRow& row : collected.dataRows)
        NameAfterData(row.key, collected);
    const ListsOfCopies ofCopies = findListsOfCopies(forms, collected);
    const std::set<Names> whole = listWholeData(forms, collected);
    for (const XFADataText& data : collected.xfaData)
        StopErrors([&] {
            XFADataRow row = makeRow(data, forms, collected);
            row.hasAllFields = whole.contains(row.names);
            completeRow(std::move(row), forms, ofCopies, collected);
        });
    for (const DataRow& row : collected.dataRows)
        StopErrors([&] { completeFields(row, forms, ofCopies, collected); });
    if (!collected.fieldColumns.isEmpty())
        DropUnusedColumns(collected);
}

XFADataForms::XFADataForms(InputTotals& totals)
{
    FieldColumns columns;
    forms_ = listForms(totals, columns);
}

XFADataForms::~XFADataForms() = default;

std::vector<FittingForm> XFADataForms::find(CollectedFiles& collected)
{
    const XFADataText& data = collected.xfaData.front();
    dropEmptyRows(collected.rows[data.key], forms_);
    const ExportRow sent = collected.rows[data.key];
    const Readers readers = completeTotals(makeRow(data, forms_, collected), forms_, collected);
    std::vector<FittingForm> fitting;
    if (readers.haveCalculated)
        for (const XFADataForm* const form : readers.forms)
            if (IsFormOf(data.form, sent, *form))
                fitting.push_back({form->whole, form->files, form->lists});
    return fitting;
}
