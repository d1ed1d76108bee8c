/*
 * Finds out which of the known forms the answers in a table row were given in, and reads the row's
 * cells the way those forms mean them. MakeDataForms turns the known forms into DataForm objects,
 * which take texts, constants, first entries and lists from the form before a row is filled in.
 * FindReaders and FindCalculatingForms narrow these down by columns, identifiers and misfits, and
 * ReadDataRow then reads a row with the forms found and puts cells, number formats and doubts into
 * CollectedFiles. A calculating form is one open document for its rows: calculate writes the
 * answers into it, so one call has to end before the next begins.
 */
#include "forms/document/formdata/spreadsheet/data_forms.h"

#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/import/misfits.h"
#include "forms/document/formdata/import/xfa_choices.h"
#include "forms/document/formdata/spreadsheet/form_of_copy.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/copy_names.h"
#include "forms/fields/tree/empty_trial.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/numeric_text.h"

#include <algorithm>

namespace {

// Taken while the form is still as it begins. FillInRow goes back to these texts for the fields
// that a row has no cell for, so they have to be read before the first row is filled in.
FieldTexts readTexts(PDDoc form)
{
    FieldTexts texts;
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        texts.emplace(field->getFullName().units(), GetTexts(*field));
        return true;
    });
    return texts;
}

// As it is once somebody has given his answers.
bool isLocked(PDDoc form)
{
    // One field that can still be written ends the walk, so a form with a few fixed fields doesn't
    // count as locked.
    return GetAllFields(form, true)->forEachField(true, [](CPDField* field) {
        return (field->getFlags() & flagReadOnly) != 0;
    });
}

// Collects what the author has fixed, so that a row with another text there betrays another
// version of the form. A text field counts if nobody can write into it or it isn't visible,
// nothing calculates it and it begins with exactly one text that isn't empty.
ExportRow readConstants(PDDoc form, const FieldTexts& begun)
{
    ExportRow constants;
    // In a locked form the answers are read-only as well, so that the flag can't tell them from
    // the author's texts. Rather than take an answer for a constant, it returns none.
    if (isLocked(form))
        return constants;
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        const FieldAdaptor own{*field};
        const auto texts = begun.find(std::u16string{field->getFullName().units()});
        if (field->getType() == "Tx"_atom && !own.isCalculated()
            && (own.isReadOnly() || !own.isVisible(form)) && texts != begun.end()
            && texts->second.size() == 1 && !texts->second.front().isEmpty())
            constants[field->getFullName().toText()].setFromUnicode(
                QuoteCell(texts->second.front().units()));
        return true;
    });
    // Where the form reads a constant's text in its own way, that reading replaces the shown text.
    // Columns for which ReadDataCells gives no cell keep the text.
    for (const auto& [column, cell] : ReadDataCells(form, constants).cells)
        constants[column] = cell;
    return constants;
}

// Those that aren't exported have no cells in the rows of PDFs either. Of somebody's answer, only
// what the form's author has fixed holds for others.
ExportRow readFirstEntries(PDDoc form)
{
    ExportRow entries;
    const bool isBlank = !TotalsOfCopies::hasAnswers(form), isAnswer = isLocked(form);
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        const bool isButton = dynamic_cast<CChkBxBasedField*>(field);
        if (field->getType() == "ListBox"_atom || !IsInAllExports(*field)
            || FieldAdaptor{*field}.isCalculated())
            return true;
        // The current value is the form's own if nobody has answered yet, or if the field is
        // read-only in a form that isn't locked as a whole. Otherwise the value may be somebody's
        // answer, and the default value is taken instead.
        const bool isOwn = isBlank || (!isAnswer && (field->getFlags() & flagReadOnly));
        const FormString text
            = isOwn ? field->getValueKey(FormString::utf16) : field->getDVText(FormString::utf16);
        // Buttons get an entry even with an empty text, whereas an empty text field gets none and
        // so isn't added to rows later.
        if (isButton || !text.isEmpty())
            entries[field->getFullName().toText()].setFromUnicode(QuoteCell(text.units()));
        return true;
    });
    return entries;
}

// Names that differ just by the form they come from fall together in the set. It can then be
// compared with the fields of a single form, as dropJoinedForms does.
std::set<std::u16string> namesInOneForm(const std::set<std::u16string>& fields)
{
    std::set<std::u16string> names;
    for (const std::u16string& name : fields)
        names.insert(GetNameInOneForm(name));
    return names;
}

// A form that calculates nothing is merely read, so the shown document will do if there is no file
// to open. A calculating one is opened anew, as calculate writes answers into it. With a file, the
// form comes out of that file, which DataForm therefore keeps for as long as itself.
PDDoc openForm(WholeForm& whole, const InputDocument* file)
{
    if (!file && !whole.calculates)
        return whole.shown;
    const PDDoc form = file ? file->form() : whole.getTotals().openAnew();
    // Has to come before ReadFormLists, which would otherwise miss the items that scripts put into
    // the lists.
    if (ChangesLists(whole.scripts))
        ESHFT.fillLists(form);
    return form;
}

bool isSameCell(const CAS::Text& one, const CAS::Text& other)
{
    return isSameValue(TextOfCell(one).utf8(), TextOfCell(other).utf8());
}

// Whether the field could have got this answer from a person who sees the blank form. The field may
// have another answer now, which is among its items then.
bool mayHave(CPDField& field, const FormLists& lists, const CAS::Text& answer)
{
    const Atom type = field.getType();
    if (type == "CheckBox"_atom || type == "RadioButton"_atom)
        return FindButtonValue(
            static_cast<CChkBxBasedField&>(field), FormString::fromText(answer.handle()))
            .has_value();
    // A field without known items rules out no answer, and neither does one whose list is empty.
    // Otherwise the answer has to be an item as a whole; a list box gets a second chance, with the
    // answer split into several.
    const auto list = lists.items.find(std::u16string{field.getFullName().units()});
    if (list == lists.items.end() || list->second.empty() || HasItem(list->second, answer.units()))
        return true;
    return type == "ListBox"_atom // where several may be chosen
        && AreItems(list->second, SplitItems(answer.units(), list->second));
}

using Nearness = KnownForms<DataForm>;
using DataRows = std::span<const DataRow>;

// The answers of two children in one file are no other version of the form that both have.
void dropJoinedForms(Nearness& known)
{
    // The predicate looks at a copy of the list, because erase_if moves elements about while it
    // runs. Say one form has 20 fields that come to 10 names in one form, and another has just
    // these 10: the first is dropped. The comparison of sizes keeps a form from being dropped on
    // account of itself.
    std::erase_if(known, [all = known](const auto& each) {
        return std::ranges::any_of(all, [&](const auto& other) {
            return each.first->fieldsOfOne == other.first->whole.fields
                && each.first->whole.fields.size() > other.first->whole.fields.size();
        });
    });
}

// Data without any empty fields may have left them out, so that another version fits them as well.
// Who writes into XML that nobody has ticked a box leaves out nothing.
bool mayLackFields(DataRows rows)
{
    // One empty cell in one of the rows is enough to show that empty fields are written out. "Off"
    // shows it only where the row is marked as having all fields.
    return std::ranges::none_of(rows, [](const DataRow& row) {
        return std::ranges::any_of(row.asWritten, [&](const auto& cell) {
            const CAS::Text value = TextOfCell(cell.second);
            return value.isEmpty() || (row.hasAllFields && value.utf8() == "Off");
        });
    });
}

// Needs at least one row. The identity is taken from the first, so the rows should come from the
// same form. A form stays if it knows the columns of all the rows, and has the same fields if at
// least one row fills all its exported columns. A row without cells fits no form, as haveAllOf
// refuses it.
Nearness compare(DataRows rows, const DataForms& forms)
{
    Nearness known;
    for (const auto& form : forms)
        if (std::ranges::all_of(
                rows, [&](const DataRow& row) { return form->columns.haveAllOf(row.asWritten); }))
            known.emplace_back(form.get(),
                Likeness{rows.front().form, form->files,
                    std::ranges::any_of(rows, [&](const DataRow& row) {
                        return form->columns.areAllIn(row.asWritten);
                    })});
    dropJoinedForms(known);
    if (mayLackFields(rows))
        for (auto& [form, likeness] : known)
            likeness.hasSameFields = false;
    return known;
}

// Where no form has all fields of the data, theirs is another version of one that has the most.
Nearness compareVersions(DataRows rows, const DataForms& forms)
{
    // The map is ordered by the number of the row's columns that a form knows, so its last entry
    // has the closest ones. With counts of 7, 9 and 9, the two forms with 9 are returned. Forms
    // that know none of the columns aren't entered. Just the first row is counted.
    std::map<std::size_t, Nearness> versions;
    for (const auto& form : forms)
        if (const std::size_t count = form->columns.countFieldsIn(rows.front().asWritten))
            versions[count].emplace_back(
                form.get(), Likeness{rows.front().form, form->files, false});
    if (versions.empty())
        return {};
    dropJoinedForms(versions.rbegin()->second);
    return std::move(versions.rbegin()->second);
}

// Other programs take the formats out of a form. One with other items or prices, or without some of
// the fields, is another version.
bool isCopyWithoutFormats(const DataForm& copy, const DataForm& form)
{
    return !copy.numbers.hasFormats && form.numbers.hasFormats
        && std::ranges::includes(copy.whole.fields, form.whole.fields)
        && std::ranges::includes(copy.whole.choices, form.whole.choices) // totals are fixed there
        && std::ranges::none_of(copy.lists.items,
            [&](const auto& list) { return form.lists.texts.contains(list.first); })
        && std::ranges::all_of(form.constants, [&](const auto& constant) {
               // A constant that the copy lacks doesn't count against it. One with another text
               // does: a price of 12 instead of 10 makes it another version, which has to stay
               // among the candidates.
               const auto own = copy.constants.find(constant.first);
               return own == copy.constants.end() || isSameCell(own->second, constant.second);
           });
}

std::vector<const DataForm*> findFormsOf(DataRows rows, const Nearness& known)
{
    std::vector<const ExportRow*> cells;
    for (const DataRow& row : rows)
        cells.push_back(&row.asWritten);
    return FindFormsOfData(known, cells, [&](const DataForm& form) {
        Misfits all;
        for (const DataRow& row : rows) {
            const Misfits own = form.findMisfits(row);
            all.values += own.values;
            // The sum stays without a value until a row gives one, which keeps a form that has no
            // formats apart from one whose formats read everything. Rows with 2 and 0 unread cells
            // give 2, rows without a value give none.
            if (own.formats)
                all.formats = all.formats.value_or(0) + *own.formats;
        }
        return all;
    });
}

}

Likeness::Likeness(
    const FormIdentity& named, const std::vector<FormIdentity>& files, bool hasSameFields)
    : hasSameFields{hasSameFields}
{
    // A form may be known from several files. One of them suffices to set isSameCopy, hasSameId or
    // hasSameFile, and identity keeps the best match among them. With isOther it is the other way
    // round: one file that doesn't name another form clears it.
    for (const FormIdentity& file : files) {
        // A file that nobody has saved again has one identifier twice, and may have passed it on.
        const bool isSaved = !file.copy.empty() && file.copy != file.id;
        // Some programs give all forms that they save within a second the same identifier of a
        // copy.
        isSameCopy = isSameCopy
            || (isSaved && file.id == named.id && file.copy == named.copy
                && !NameOtherForm(named, file));
        hasSameId = hasSameId
            || (!named.id.empty() && file.id == named.id && !NameOtherForm(named, file));
        hasSameFile = hasSameFile || (!named.file.empty() && file.file == named.file);
        identity = std::max(identity, CompareIdentities(named, file));
        isOther = isOther && NameOtherForm(named, file);
    }
}

// Looser than isSameCell, for comparisons with constants and zeros, where the same amount in
// another notation mustn't pass for another value.
bool MaySayTheSame(const CAS::Text& cell, const CAS::Text& other)
{
    return isSameCell(cell, other)
        || MayBeSameAmount(FormString::fromText(TextOfCell(cell).handle()),
            FormString::fromText(TextOfCell(other).handle()));
}

// The first reading of a column is kept and later ones are compared with it. If three forms read
// 1.2, 1.2 and 12, the column is undecided and cells_ still has 1.2. A column that is undecided
// once stays so, whatever is added afterwards.
void ReadByAll::add(const ExportRow& read)
{
    for (const auto& [column, cell] : read)
        if (!isSameCell(cells_.emplace(column, cell).first->second, cell))
            undecided_.insert(column);
}

bool MayBeOfOtherVersion(const FormIdentity& named, const ExportRow& row, PDDoc form)
{
    // An identifier or a file name says more about the version than the columns do. The guess from
    // columns is left to rows that have neither.
    if (!named.id.empty() || !named.file.empty())
        return false;
    std::map<std::u16string, bool> texts;
    // Columns that differ only in their indices share one entry, which is true as soon as one of
    // them is empty.
    for (const auto& [column, cell] : row)
        texts[WithoutIndices(column.units())] |= TextOfCell(cell).isEmpty();
    CPDFieldTree* const fields = HasXFAForm(form) ? nullptr : GetAllFields(form, true);
    const auto hasField = [&](std::u16string_view column) {
        CAS::Text name;
        name.setFromUnicode(column);
        return FindFieldByName(fields, FormString::fromText(name.handle())) != nullptr;
    };
    // A cell with text speaks for another version if the form has a field neither of the column's
    // name nor of the name without its value suffix. Empty cells prove nothing. For an XFA form
    // there is no tree to search, and this test is skipped.
    const auto isOfNoField = [&](const auto& cell) {
        const auto list = WithoutValue(cell.first.units());
        return !TextOfCell(cell.second).isEmpty() && !hasField(cell.first.units())
            && !(list && hasField(*list));
    };
    return (fields && std::ranges::any_of(row, isOfNoField)) || LackTextsOf(form, texts);
}

// A row that leaves a constant out or has it empty says nothing against the form. It takes another
// text, which can't be the same amount either.
bool HaveOtherConstants(const ExportRow& row, const ExportRow& constants)
{
    return std::ranges::any_of(constants, [&](const auto& constant) {
        const auto cell = row.find(constant.first);
        return cell != row.end() && cell->second.units() != QuoteCell(u"")
            && !MaySayTheSame(cell->second, constant.second);
    });
}

// Completes the form with no answers given and keeps the values that differ from how it begins. If
// a total begins empty and becomes 0, the cell with 0 is kept, and without() can later tell such a
// 0 in a row from somebody's answer.
EmptyFormTotals::EmptyFormTotals(PDDoc form, const FieldTexts& begun)
{
    const EmptyTrial trial;
    const std::set<std::u16string> none;
    for (const auto& [field, value] : CompleteReturnedData(form, none, {}).values) {
        const auto before = begun.find(std::u16string{field.units()});
        if (before == begun.end()
            || before->second != std::vector{FormString::fromText(value.handle())})
            cells_[field].setFromUnicode(QuoteCell(value.units()));
    }
}

ExportRow EmptyFormTotals::without(ExportRow row) const
{
    // Compares the text of the cells exactly. If the empty form calculates 0, a 0 in the row goes,
    // but 0.00 stays as an answer.
    std::erase_if(row, [&](const auto& cell) {
        const auto empty = cells_.find(cell.first);
        return empty != cells_.end() && empty->second.compare(cell.second) == 0;
    });
    return row;
}

// Writes one row into the open form and returns the names of the fields for which the row has a
// cell. The form still holds the former row, so fields without a cell are set back to the texts in
// begun. Those found in neither are left alone. What a field refuses goes into refused, if the
// caller wants it.
std::set<std::u16string> FillInRow(
    PDDoc form, const ExportRow& row, const FieldTexts& begun, std::vector<XFAOwnValue>* refused)
{
    std::set<std::u16string> given;
    const KeptAnswers asSent{form};
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        const CAS::Text name = field->getFullName().toText();
        // The answer may stand in a column with this suffix instead of the field's own name. If
        // both are there, the field's own name wins.
        CAS::Text loneValue = name;
        loneValue.append(CAS::Text::fromBytes(".value"));
        auto cell = row.find(name);
        cell = cell == row.end() ? row.find(loneValue) : cell;
        std::vector<FormString> texts;
        if (const auto former = begun.find(std::u16string{name.units()}); former != begun.end())
            texts = former->second;
        else if (cell == row.end())
            return true;
        if (cell != row.end()) {
            // Entered before the field has taken the answer, so that a refused one counts as
            // given, too, when the totals are completed.
            given.emplace(name.units());
            const CAS::Text value = TextOfCell(cell->second);
            texts = {FormString::fromText(value.handle())};
            if (field->getType() == "ListBox"_atom) {
                texts.clear();
                for (const CAS::Text& choice : SplitItems(value.units(), ReadListItems(*field)))
                    texts.push_back(FormString::fromText(choice.handle()));
            }
        }
        // What a field doesn't take leaves it empty, and not as the form begins, or the last row.
        if (cell != row.end() && field->getType() != "Tx"_atom)
            tryHost([&] { SetGivenTexts(*field, {}); });
        tryHost([&] {
            // A lone dash stands for no answer, so its refusal isn't worth reporting. Neither is
            // that of a text with which the form begins, since the row has no cell for it.
            const bool isTaken = SetGivenTexts(*field, texts).empty();
            if (!isTaken && refused && cell != row.end() && texts.front() != FormString::plain("-"))
                refused->push_back({name, TextOfCell(cell->second)});
        });
        return true;
    });
    return given;
}

// Keeps the exported fields apart, since a complete row can be expected to have just these.
// Without a field tree exported_ stays empty, and areAllIn then holds for whatever row it gets.
FormColumns::FormColumns(PDDoc form)
{
    CollectZazoFormFieldOrder(form, fields_, leftOut_);
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            if (const CAS::Text name = field->getFullName().toText();
                fields_.contains(name) && IsInAllExports(*field))
                exported_.push_back(name);
            return true;
        });
}

std::size_t FormColumns::countFieldsIn(const ExportRow& row) const
{
    const auto isField = [&](const CAS::Text& column) {
        return fields_.contains(column) || leftOut_.contains(column);
    };
    // Counts a column once, whether it bears the name of a field or that name with the value
    // suffix. Fields in leftOut_ count as well: a row that has them still fits the form.
    return std::ranges::count_if(row, [&](const auto& cell) {
        CAS::Text list;
        if (const auto name = WithoutValue(cell.first.units()))
            list.setFromUnicode(*name);
        return isField(cell.first) || isField(list);
    });
}

bool FormColumns::haveAllOf(const ExportRow& row) const
{
    // Without the first test a row with no cells would fit every form, as 0 equals 0.
    return !row.empty() && countFieldsIn(row) == row.size();
}

bool FormColumns::areAllIn(const ExportRow& row) const
{
    return std::ranges::all_of(exported_, [&](const CAS::Text& field) {
        CAS::Text loneValue = field;
        loneValue.append(CAS::Text::fromBytes(".value"));
        return row.contains(field) || row.contains(loneValue);
    });
}

bool FormColumns::areOfJoinedForms(const ExportRow& row) const
{
    // For a form with 20 exported fields, a row of 12 cells is below the limit (40 > 36), one of
    // 14 isn't (40 > 42).
    return 2 * exported_.size() > 3 * row.size(); // another year's form has some more at most
}

// The members build on one another: the form comes out of file, constants and emptyTotals need the
// texts in begun, and the lists are read once openForm has filled them. Members are initialised in
// the order in which the class declares them, so moving a declaration can break this.
DataForm::DataForm(WholeForm& whole)
    : whole{whole}
    , files{whole.files}
    , file{whole.calculates || !whole.sources.front().hasPath()
              ? nullptr
              : std::make_unique<InputDocument>(whole.sources.front())}
    , form{openForm(whole, file.get())}
    , columns{form}
    , fieldsOfOne{namesInOneForm(whole.fields)}
    , begun{readTexts(form)}
    , constants{readConstants(form, begun)}
    , firstEntries{readFirstEntries(form)}
    , emptyTotals{whole.calculates ? EmptyFormTotals{form, begun} : EmptyFormTotals{}}
    , numbers{form}
    , lists{ReadFormLists(form)}
    , changesLists{ChangesLists(whole.scripts)}
{
}

// Although const, it changes the open document, which keeps the answers of this row until the next
// call. What equals a total of the empty form is taken out first, lest it pass for an answer that
// somebody has given.
CompletedTotals DataForm::calculate(const DataRow& row, std::vector<XFAOwnValue>* refused) const
{
    ExportRow answers = emptyTotals.without(row.asWritten);
    // No script has put such an item into the list, and none knows its price.
    for (auto& [column, cell] : answers) {
        if (changesLists || !lists.lackItemOf({{column, cell}}))
            continue;
        if (refused && cell.units() != QuoteCell(u"-"))
            refused->push_back({column, TextOfCell(cell)});
        // Emptied and not erased: without a cell, FillInRow would put back the text with which the
        // field begins, and the totals would be calculated from that.
        cell.setFromUnicode(QuoteCell(u""));
    }
    const std::set<std::u16string> given = FillInRow(form, answers, begun, refused);
    return CompleteReturnedData(form, given, GetRowName(row.key));
}

// Tells whether totals that differ from the calculated ones point to other prices. That takes a
// total in the row that a script must have calculated, a file that isn't known to be this very
// one, and no amount missing where the form calculates one.
bool DataForm::mayBeOtherVersion(
    const DataRow& row, const CompletedTotals& totals, bool isZeroCalculated) const
{
    const ExportRow sent = emptyTotals.without(row.asWritten);
    // Where it is nothing, no script has calculated it, nor perhaps where it is 0.
    const auto wasCalculated = [&](const std::u16string& total) {
        CAS::Text column;
        column.setFromUnicode(total);
        const auto cell = sent.find(column);
        return cell != sent.end() && !TextOfCell(cell->second).isEmpty()
            && (isZeroCalculated || !MaySayTheSame(cell->second, CAS::Text::fromBytes("\"0\"")));
    };
    // Some programs leave both identifiers in a form with other prices.
    const Likeness named{row.form, files, true};
    // The file name is compared only if the row has one. Without it, the same copy is enough.
    const bool isSameFile = named.isSameCopy && (row.form.file.empty() || named.hasSameFile);
    if (isSameFile || std::ranges::none_of(totals.old, wasCalculated))
        return false;
    // One that is as the empty form has it may have been calculated, too: as 0, say.
    return std::ranges::none_of(totals.values, [&](const auto& total) {
        // If the row has nothing where the form calculates 50, its totals weren't all calculated
        // when it was written. Its other totals then prove nothing about prices.
        const auto cell = row.asWritten.find(total.first);
        return cell != row.asWritten.end() && TextOfCell(cell->second).isEmpty()
            && IsAmount(total.second);
    });
}

// A total that is empty or 0 doesn't count, since IsAmount wants another digit. Columns that
// belong to no field are passed over.
bool DataForm::hasAmountsOf(const DataRow& row) const
{
    CPDFieldTree* const fields = GetAllFields(form, true);
    return std::ranges::any_of(row.asWritten, [&](const auto& cell) {
        CPDField* const field = IsAmount(cell.second)
            ? FindFieldByName(fields, FormString::fromText(cell.first.handle()))
            : nullptr;
        return field && FieldAdaptor{*field}.isCalculated();
    });
}

Misfits DataForm::findMisfits(const DataRow& row) const
{
    const ReadCells read = ReadDataCells(form, row.asWritten);
    Misfits misfits;
    // Left without a value for a form that has no formats. A 0 would claim that its formats read
    // the whole row.
    if (numbers.hasFormats)
        misfits.formats = read.unread;
    CPDFieldTree* const fields = GetAllFields(form, true);
    for (const auto& [column, cell] : row.asWritten) {
        const CAS::Text answer = TextOfCell(cell);
        if (answer.isEmpty())
            continue;
        if (const auto constant = constants.find(column); constant != constants.end()) {
            const auto meant = read.cells.find(column);
            // A misfit only if the cell differs from the constant both as it is written and as the
            // form reads it. A constant in another notation thus costs nothing.
            misfits.values += !MaySayTheSame(cell, constant->second)
                && (meant == read.cells.end() || !isSameCell(constant->second, meant->second));
        } else if (CPDField* const field
            = FindFieldByName(fields, FormString::fromText(column.handle()))) {
            misfits.values += !mayHave(*field, lists, answer);
        }
    }
    // However many totals differ, the calculation adds one misfit at most. It comes after the loop
    // over the cells, as it fills the row into the form.
    if (whole.calculates)
        misfits.values += !calculate(row).note.isEmpty();
    return misfits;
}

// Like forms share one DataForm, made from the first of them, those of listForms() before the
// others. A later one merely adds its identities to files, where Likeness looks for the row's. XFA
// forms get no DataForm; their identities go to ofXFAForms if the caller has passed it.
DataForms MakeDataForms(InputTotals& totals, std::vector<FormIdentity>* ofXFAForms)
{
    DataForms forms;
    for (auto* const known : {&totals.listForms(), &totals.listOthers()})
        for (WholeForm& form : *known)
            tryHost([&] {
                if (!form.scripts.xfaTemplate.empty()) {
                    if (ofXFAForms)
                        ofXFAForms->insert(ofXFAForms->end(), form.files.begin(), form.files.end());
                    return;
                }
                const auto same = std::ranges::find_if(
                    forms, [&](const auto& other) { return form.isLike(other->whole); });
                if (same == forms.end())
                    forms.push_back(std::make_unique<DataForm>(form));
                else
                    (*same)->files.insert(
                        (*same)->files.end(), form.files.begin(), form.files.end());
            });
    return forms;
}

// A single digit from 1 to 9 is enough: 0.05 is an amount, while 0.00, a dash and an empty text
// are none.
bool IsAmount(const CAS::Text& total)
{
    return total.units().find_first_of(u"123456789") != std::u16string_view::npos;
}

std::vector<const DataForm*> FindReaders(DataRows rows, const DataForms& forms)
{
    Nearness known = compare(rows, forms);
    // Other versions are tried only if no form has all the columns, so that a partial match can't
    // compete with a full one.
    if (known.empty())
        known = compareVersions(rows, forms);
    // A copy goes only if nothing in the row's identity speaks for it and the form with the
    // formats is a candidate, too. If the copy is the only one known, it stays.
    std::erase_if(known, [all = known](const auto& each) {
        return each.second.identity == 0 && std::ranges::any_of(all, [&](const auto& other) {
            return isCopyWithoutFormats(*each.first, *other.first);
        });
    });
    return findFormsOf(rows, known);
}

// Unlike FindReaders, it doesn't fall back on other versions: a form that lacks one of the columns
// would calculate its totals without that answer.
std::vector<const DataForm*> FindCalculatingForms(DataRows rows, const DataForms& forms)
{
    Nearness known = compare(rows, forms);
    std::erase_if(known, [](const auto& each) { return !each.first->whole.calculates; });
    return findFormsOf(rows, known);
}

static void noteCodesWithoutItem(
    const DataRow& row, const DataForm& form, CollectedFiles& collected)
{
    // Only closed lists count, as other fields may have answers that are no items. Copies of a
    // field share one entry, under the name without indices.
    for (const auto& [name, items] : form.lists.items) {
        CAS::Text column;
        column.setFromUnicode(name);
        const auto cell = row.asWritten.find(column);
        if (cell != row.asWritten.end() && form.lists.closed.contains(name)
            && form.lists.lackItemOf({*cell}))
            collected.unknownCodes[WithoutIndices(name)].insert(row.key);
    }
}

std::vector<XFAOwnValue> FindForeignValues(
    const FormIdentity& named, const std::vector<FormIdentity>& files, const ReadCells& read)
{
    const Likeness likeness{named, files, true};
    // A translation may have the identifier of the form from which it was made.
    const bool isThis = likeness.isSameCopy || (likeness.identity && likeness.hasSameFile);
    return isThis ? std::vector<XFAOwnValue>{} : read.foreign;
}

// Writes over what the form has made of these cells, and so has to come after the read cells are
// put in. Marking them undecided keeps the number format of the form from being taken as certain.
void KeepAsWritten(
    const std::string& rowKey, const std::vector<XFAOwnValue>& values, CollectedFiles& collected)
{
    for (const XFAOwnValue& value : values) {
        const CAS::Text column
            = CAS::Text::fromUTF8(collected.fieldColumns.find(value.field.utf8()));
        collected.rows[rowKey][column].setFromUnicode(QuoteCell(value.value.units()));
        collected.numbers.ofRows[rowKey][column].isUndecided = true;
    }
    collected.reports.addTotals("Uncertain", GetRowName(rowKey), values);
}

// Into some fields people write what they like in one of the forms, and a number or a date in
// another one: there, the text may be anything, as in a row of the first.
static std::vector<ReadCells> readByEach(
    const ExportRow& row, const std::vector<const DataForm*>& readers)
{
    std::vector<ReadCells> all;
    for (const DataForm* const form : readers)
        all.push_back(ReadDataCells(form->form, row));
    // A column is free if at least one of the forms has the field but reads no number or date from
    // it.
    const auto isFree = [&](const CAS::Text& column) {
        for (std::size_t i = 0; i < readers.size(); ++i)
            if (!all[i].cells.contains(column)
                && FindFieldByName(
                    GetAllFields(readers[i]->form, true), FormString::fromText(column.handle())))
                return true;
        return false;
    };
    std::set<CAS::Text, TextOrder> free;
    for (const auto& [column, cell] : row)
        if (readers.size() > 1 && !TextOfCell(cell).isEmpty() && isFree(column))
            free.insert(column);
    const auto isOfFree = [&](const CAS::Text& column) { return free.contains(column); };
    // The column is taken out of the readings of all forms, also of those that could read it.
    // Otherwise the one number or date would stand unopposed in ReadByAll and replace the text.
    for (ReadCells& read : all) {
        for (const CAS::Text& column : free) {
            read.cells.erase(column);
            read.numbers.erase(column);
        }
        std::erase_if(
            read.foreign, [&](const XFAOwnValue& value) { return isOfFree(value.field); });
        std::erase_if(read.openDates, isOfFree);
        std::erase_if(read.otherDates, isOfFree);
    }
    return all;
}

void PutCellsOfForm(
    const DataForm& form, const std::string& rowKey, ExportRow own, CollectedFiles& collected)
{
    const ReadCells read = ReadDataCells(form.form, own);
    for (const auto& [column, cell] : read.cells)
        own[column] = cell;
    for (const auto& [column, number] : read.numbers) {
        // The first format found for a column stays that of the whole column, whereas the row gets
        // its own in the next line.
        collected.numbers.columns.emplace(column, number);
        collected.numbers.ofRows[rowKey][column] = number;
    }
    for (const auto& [column, cell] : own)
        collected.columns.add(column);
    ExportRow& cells = collected.rows[rowKey];
    // merge takes over only the columns that own lacks, so the newly read cells win over those
    // already there. With A=1 and B=2 in own, and B=3 and C=4 in the row, the row ends up with
    // A=1, B=2 and C=4.
    own.merge(cells);
    cells = std::move(own);
}

// Some programs leave out what nobody has entered or chosen, and people who put a table together,
// what is the same for all. Another version of the form may have no such fields: then all are
// named.
static void putFirstEntries(DataRow& row, const std::vector<const DataForm*>& readers,
    bool isVersionThere, CollectedFiles& collected)
{
    // An entry is added only if the forms that may have been used agree on it to the letter and
    // each knows all columns of the row. Otherwise it would be a guess which of them the row comes
    // from.
    const auto beginsWith = [&](const auto& entry) {
        return std::ranges::all_of(readers, [&](const DataForm* form) {
            const auto own = form->firstEntries.find(entry.first);
            return own != form->firstEntries.end() && own->second.compare(entry.second) == 0
                && form->columns.haveAllOf(row.asWritten);
        });
    };
    const DataForm& form = *readers.front();
    ExportRow missing;
    for (const auto& entry : form.firstEntries) {
        if (collected.rows[row.key].contains(entry.first) || !beginsWith(entry))
            continue;
        missing.insert(entry);
        CPDField* const field = FindFieldByName(
            GetAllFields(form.form, true), FormString::fromText(entry.first.handle()));
        // Notes which of the added cells hold a text that the person could have changed. Boxes
        // that aren't ticked and fixed fields are no news.
        if (const CAS::Text text = TextOfCell(entry.second); text.units() != u"Off" && field
            && !(field->getFlags() & flagReadOnly) && !(isVersionThere && IsKnownToBegin(*field)))
            row.begun.push_back({entry.first, text});
    }
    PutCellsOfForm(form, row.key, std::move(missing), collected);
}

// Reads the row with each of the forms and keeps a value only if they agree on it. The first
// reader is the one whose dates and foreign values count. Without readers the loop does nothing,
// and the row can only end up among the unread or doubtful ones.
void ReadDataRow(
    DataRow& row, const std::vector<const DataForm*>& readers, CollectedFiles& collected)
{
    NumberColumns& numbers = collected.numbers.ofRows[row.key];
    ReadByAll meant;
    // XML and text name no form. Viewers write all of its fields there, the empty ones, too.
    const auto hasFieldsOf = [&](const DataForm& form) {
        return row.hasAllFields
            ? form.columns.haveAllOf(row.asWritten) && form.columns.areAllIn(row.asWritten)
            : !MayBeOfOtherVersion(row.form, row.asWritten, form.form);
    };
    const auto isOwnForm
        = [&](const DataForm* form) { return IsFormOf(row.form, row.asWritten, *form); };
    const bool isVersionThere = readers.empty()
        || std::ranges::any_of(
            readers, [&](const DataForm* form) { return hasFieldsOf(*form) && isOwnForm(form); });
    // Holds without readers, too: a row that names a form for which none was found counts as
    // unread.
    if (!row.form.id.empty() && std::ranges::all_of(readers, [&](const DataForm* form) {
            return !form->numbers.hasFormats && Likeness{row.form, form->files, true}.isOther;
        }))
        collected.unreadRows.insert(row.key);
    if (row.hasAllFields && std::ranges::none_of(readers, [&](const DataForm* form) {
            return form->numbers.hasFormats || hasFieldsOf(*form);
        }))
        collected.doubtfulRows.insert(row.key);
    const std::vector<ReadCells> all = readByEach(row.asWritten, readers);
    for (std::size_t i = 0; i < readers.size(); ++i) {
        const DataForm* const form = readers[i];
        const ReadCells& read = all[i];
        for (const NumberColumns* const known : {&form->numbers.columns, &read.numbers})
            collected.numbers.columns.insert(known->begin(), known->end());
        numbers.insert(read.numbers.begin(), read.numbers.end());
        if (isVersionThere)
            collected.items.add(row.key, form->lists);
        else
            NoteUnknownCodes(row.key, form->lists, collected);
        if (form->changesLists) // perhaps by another choice, as the towns follow from the country
            noteCodesWithoutItem(row, *form, collected);
        OrderedTextSet ownDates;
        for (const CAS::Text& column : form->numbers.dates.texts())
            if (read.cells.contains(column))
                ownDates.add(column);
        collected.otherFormats.addRow(row.key, ownDates);
        meant.add(read.cells);
        if (form == readers.front() && !Likeness{row.form, form->files, true}.isSameCopy) {
            auto& dates = isVersionThere ? collected.readDates : collected.openDates;
            for (const CAS::Text& column : read.openDates)
                dates[WithoutIndices(column.units())].insert(row.key);
            for (const CAS::Text& column : read.otherDates)
                collected.otherDates.insert(WithoutIndices(column.units()));
        }
        if (form == readers.front())
            row.uncertain = FindForeignValues(row.form, form->files, read);
    }
    // Also makes sure that there is a first reader, which putFirstEntries relies on. It comes
    // before the read cells are put in, so that these have the last word.
    if (std::ranges::any_of(readers, isOwnForm))
        putFirstEntries(row, readers, isVersionThere, collected);
    ExportRow& cells = collected.rows[row.key];
    // Undecided columns are passed over and keep the text that already stands in the row.
    for (const auto& [column, cell] : meant.cells())
        if (!meant.undecided().contains(column))
            cells[column] = cell;
    if (meant.undecided().empty())
        return KeepAsWritten(row.key, row.uncertain, collected);
    // Where the forms disagree, the row is reported as undecided instead, and the foreign values
    // found with the first form alone are dropped.
    row.uncertain.clear();
    for (const CAS::Text& column : meant.undecided()) {
        numbers[column].isUndecided = true;
        row.undecided.push_back({column, TextOfCell(cells[column])});
    }
}
