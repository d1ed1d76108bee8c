/*
 * Reads numbers and dates that people typed into fields without a format, using the formats which
 * other forms have for fields of the same name. The add functions come first and keep one open
 * document for each distinct set of formats; addRow notes what a row's own form has settled
 * already. Both read and writeInto then build a Readers from those documents and hand it one
 * answer at a time. It picks the versions of the answer's form, prefers its language and the
 * notation that fits best, and sorts the texts into meant and uncertain ones. Meant values replace
 * the text; uncertain ones stay and are returned.
 */
#include "forms/document/formdata/spreadsheet/other_formats.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/formats/written_notation.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/held_alerts.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <optional>

namespace {

using TextsByColumn = std::map<CAS::Text, CAS::Text, TextOrder>;

// A column gets into one of these at most. One that is in none keeps its text without any remark,
// because no form has it or none could read the text.
struct ReadTexts {
    TextsByColumn meant;
    std::vector<XFAOwnValue> uncertain;
    std::vector<CAS::Text> ofOthers; // columns that only wholly different forms have, too
};

}

// Lives only for one call of read or writeInto. It keeps references to the keys of the map it is
// built from and pointers to fields of the documents there, so both have to outlive it.
class OtherFormats::Readers {
public:
    explicit Readers(const std::map<Form, std::shared_ptr<InputDocument>>& forms)
    {
        for (const auto& [form, file] : forms) {
            // This reference holds until the next reader is appended, so nothing may keep it
            // beyond its turn. Pointers to readers, also those in the keys of languages_, are
            // taken only once the vector is complete.
            Reader& reader = readers_.emplace_back(form);
            const auto add = [&, &file = file](const std::string& name) -> Column& {
                const CAS::Text column = CAS::Text::fromUTF8(name);
                return reader.columns
                    .emplace(column,
                        Column{FindFieldByName(GetAllFields(file->form(), true),
                            FormString::fromText(column.handle()))})
                    .first->second;
            };
            // Dates go first. A name that is in both maps keeps its one Column and gets the number
            // as well, and Column::read then takes it for a number.
            for (const auto& [name, format] : form.dates)
                add(name);
            for (const auto& [name, number] : form.numbers)
                add(name).number = number;
        }
    }

    // Of one answer, whose form has these fields, lists and captions, and these numbers in other
    // fields.
    ReadTexts read(const TextsByColumn& texts, const std::vector<std::string>& fields,
        const DrawnMarks& drawn, const std::set<const FormLists*>& own,
        const NumberColumns& ownNumbers) const
    {
        // A calculated column doesn't count here: its text comes from a script and doesn't show
        // how the person who filled in the form writes decimals.
        const bool hasDecimalComma = std::ranges::any_of(ownNumbers, [](const auto& number) {
            return number.second.hasDecimalComma && !number.second.isCalculated;
        });
        // One version of the answer's form, with a notation of its own that is learned from this
        // answer alone.
        struct Witness {
            const Reader* reader;
            bool isInOtherLanguage;
            WrittenNotation notation;
        };
        std::vector<Witness> all;
        std::vector<const Reader*> others;
        for (const Reader& reader : readers_) {
            if (!isVersion(reader, fields)) {
                others.push_back(&reader);
                continue;
            }
            Witness& witness = all.emplace_back(&reader, !isInLanguage(reader, own));
            if (hasDecimalComma)
                witness.notation.learnDecimalComma();
            // The notation learns from the whole answer before a single text is decided. A clear
            // "31.12.2020" can thus help with an unclear date elsewhere in the row, and the
            // misfits counted below are those of the whole answer.
            for (const auto& [column, text] : texts)
                if (const auto known = reader.columns.find(column);
                    known != reader.columns.end() && known->second.field) {
                    const auto mark = drawn.find(column);
                    witness.notation.learn(*known->second.field,
                        FormString::fromText(text.handle()),
                        mark == drawn.end() ? 0 : mark->second);
                }
        }
        ReadTexts read;
        for (const auto& [column, text] : texts) {
            // Sorted so that the first group is the best one: forms in the answer's language come
            // before others, and among them those with fewer misfits. A form in the same language
            // with two misfits is therefore asked before one in another language with none. Only
            // the first group has a say.
            std::map<std::pair<bool, std::size_t>, std::vector<const Witness*>> byLikeness;
            for (const Witness& witness : all)
                if (witness.reader->columns.contains(column))
                    byLikeness[{witness.isInOtherLanguage, witness.notation.countMisfits()}]
                        .push_back(&witness);
            if (byLikeness.empty()) {
                // Forms that aren't versions are not asked what the text means. That they know the
                // column is still noted, so that the caller can keep the text as it is.
                if (std::ranges::any_of(others,
                        [&](const Reader* other) { return other->columns.contains(column); }))
                    read.ofOthers.push_back(column);
                continue;
            }
            std::optional<CAS::Text> meant;
            bool isUncertain = false;
            for (const Witness* const witness : byLikeness.begin()->second) {
                const Column& known = witness->reader->columns.at(column);
                const auto value = known.read(text);
                // A form that can't read the text neither confirms nor contradicts the others.
                if (!value)
                    continue;
                // Doubt comes from two forms of the group that disagree, as when one reads 5 June
                // and the other 6 May, or from a single form whose notation leaves both open. Once
                // set it stays, so it doesn't matter that `meant` holds the last value.
                isUncertain = isUncertain || (meant && meant->compare(*value) != 0)
                    || (known.field
                        && witness->notation.mayMeanAnother(*known.field,
                            FormString::fromText(text.handle()), witness->isInOtherLanguage));
                meant = value;
            }
            if (isUncertain)
                read.uncertain.push_back({column, text});
            else if (meant)
                read.meant.emplace(column, *meant);
        }
        return read;
    }

private:
    struct Column {
        CPDField* field = nullptr;
        std::optional<NumberColumn> number = std::nullopt; // otherwise it has dates

        std::optional<CAS::Text> read(const CAS::Text& text) const
        {
            // A number needs no field, just the notation of its column. A date needs the field for
            // its picture, and a text that IsDayWithYear accepts.
            if (number)
                return ReadNumberOfOtherForm(text, *number);
            if (!field || !IsDayWithYear(text))
                return std::nullopt;
            return GetMeantValue(
                *field, TypedFormat::dateOrTime, FormString::fromText(text.handle()))
                .toText();
        }
    };
    struct Reader {
        const Form& form;
        std::map<CAS::Text, Column, TextOrder> columns = {};
    };

    // Forms that have nothing to do with each other may share names, such as "Number".
    static bool isVersion(const Reader& reader, const std::vector<std::string>& fields)
    {
        const std::set<std::string>& own = reader.form.fields;
        const auto common = static_cast<std::size_t>(std::ranges::count_if(
            fields, [&](const std::string& field) { return own.contains(field); }));
        // Half of the smaller set has to be common. With 10 fields here and 40 there, 5 common
        // ones are enough (2 * 5 >= 10) and 4 are not. Without any fields this holds too, but then
        // there are no texts to read.
        return 2 * common >= std::min(own.size(), fields.size());
    }

    bool isInLanguage(const Reader& reader, const std::set<const FormLists*>& own) const
    {
        const auto [known, isNew] = languages_.try_emplace({&reader, own});
        if (isNew) { // thousands of rows have the same
            // Data may be of any of several forms, also of one in another language.
            const bool isSaid = std::ranges::any_of(own, &FormLists::saysLanguage);
            known->second = !own.empty() && std::ranges::all_of(own, [&](const FormLists* lists) {
                return lists->saysLanguage() != isSaid || lists->hasLanguageOf(reader.form.words);
            });
        }
        return known->second;
    }

    std::vector<Reader> readers_;
    mutable std::map<std::pair<const Reader*, std::set<const FormLists*>>, bool> languages_;
};

// May be called again for the same key: the dates add up, and a column keeps the first mark that
// was noted for it.
void OtherFormats::addRow(
    const std::string& key, const OrderedTextSet& ownDates, const DrawnMarks& drawn)
{
    Row& row = rows_[key];
    for (const CAS::Text& column : ownDates.texts())
        row.dates.add(column);
    row.drawn.insert(drawn.begin(), drawn.end());
}

void OtherFormats::add(InputDocument form)
{
    addShared(std::make_shared<InputDocument>(std::move(form)));
}

void OtherFormats::addResponseFile(InputDocument file)
{
    // This second owner keeps the file open even if addShared has no use for its formats.
    responseFiles_.push_back(std::make_shared<InputDocument>(std::move(file)));
    addShared(responseFiles_.back());
}

OtherFormats::Form OtherFormats::readForm(PDDoc document)
{
    Form form;
    // The empty result makes the callers pass over this form.
    if (XFA.isXFADocument(document)) // whose data say what they mean
        return form;
    const FormNumbers formats{document};
    // A date field without a picture is entered as well, with an empty one, since its format alone
    // makes it a reader.
    for (const CAS::Text& column : formats.dates.texts())
        if (CPDField* const field
            = FindFieldByName(GetAllFields(document, true), FormString::fromText(column.handle())))
            form.dates.emplace(
                column.utf8(), GetFieldDatePicture(*field).value_or(CAS::Text{}).utf8());
    for (const auto& [column, number] : formats.columns)
        form.numbers.emplace(column.utf8(), number);
    if (!form.isEmpty()) {
        GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
            form.fields.insert(field->getFullName().toText().utf8());
            return true;
        });
        form.words = ReadFormLists(document);
        // The whole Form is the key of forms_. With the items left in, two forms that differ in
        // nothing but the items of their lists would both be kept open.
        form.words.items.clear();
        form.words.texts.clear();
    }
    return form;
}

void OtherFormats::addShared(const std::shared_ptr<InputDocument>& input)
{
    // The first document with these formats stays. A later one with the same formats is released,
    // unless somebody else owns it.
    if (Form form = readForm(input->form()); !form.isEmpty())
        forms_.try_emplace(std::move(form), input);
}

void OtherFormats::add(PDDoc form, const CAS::Path& path)
{
    Form formats = readForm(form);
    // Looked up first, because making the InputDocument opens the file again.
    if (!formats.isEmpty() && !forms_.contains(formats))
        forms_.emplace(std::move(formats), std::make_shared<InputDocument>(path));
}

void OtherFormats::addAll(const std::vector<CAS::Path>& forms)
{
    for (const CAS::Path& form : forms) {
        const EngineAlertsHeld isToldLater;
        // Each form has its own turn, so that one which can't be opened doesn't keep the next ones
        // from being added.
        StopErrors([&] { add(InputDocument{form}); });
    }
}

void OtherFormats::read(CollectedFiles& collected) const
{
    for (const auto& [key, uncertain] : read(collected.rows, collected.numbers, collected.items))
        collected.reports.addTotals("Uncertain", GetRowName(key), uncertain);
}

std::map<std::string, std::vector<XFAOwnValue>> OtherFormats::read(
    ExportRowTable& rows, CollectedNumbers& numbers, const ListsOfRows& lists) const
{
    std::map<std::string, std::vector<XFAOwnValue>> uncertain;
    if (forms_.empty())
        return uncertain;
    const Readers readers{forms_};
    for (const auto& [key, known] : rows_) {
        const auto own = lists.get().find(key);
        // The row gets its entry here even if nothing is read. For such a row, WriteNumberCells
        // reads each number column that is missing in the entry as typed text.
        NumberColumns& ownNumbers = numbers.ofRows[key];
        ExportRow& row = rows[key];
        TextsByColumn texts;
        std::vector<std::string> fields;
        for (const auto& [column, cell] : row) {
            // Settled columns are named too, since isVersion compares all fields of the answer and
            // not just the open ones.
            fields.push_back(column.utf8());
            if (known.dates.contains(column) || ownNumbers.contains(column))
                continue;
            CAS::Text text = TextOfCell(cell);
            if (!text.isEmpty())
                texts.emplace(column, std::move(text));
        }
        ReadTexts read = readers.read(texts, fields, known.drawn,
            own == lists.get().end() ? std::set<const FormLists*>{} : own->second, ownNumbers);
        for (const auto& [column, value] : read.meant) {
            row[column].setFromUnicode(QuoteCell(value.units()));
            // Dates get this entry as well. It says that the cell is read, which keeps
            // WriteNumberCells from reading the new value a second time.
            ownNumbers.emplace(column, NumberColumn{});
        }
        for (const XFAOwnValue& value : read.uncertain)
            ownNumbers[value.field].isUndecided = true;
        // These are kept from being rewritten, but they aren't in the result and so aren't
        // reported.
        for (const CAS::Text& column : read.ofOthers)
            ownNumbers[column].isUndecided = true;
        if (!read.uncertain.empty())
            uncertain.emplace(key, std::move(read.uncertain));
    }
    return uncertain;
}

std::vector<XFAOwnValue> OtherFormats::writeInto(PDDoc form, const FormLists& own) const
{
    if (forms_.empty() || HasXFAForm(form))
        return {};
    ExportRow none;
    NumberColumns ownNumbers;
    // With an empty row there is no cell to change, so this call does nothing but find the columns
    // that the form itself has as numbers.
    ReadTypedCells(form, none, ownNumbers);
    TextsByColumn texts;
    // Values marked earlier start the list. The walk below leaves them out of `texts`, so none of
    // them is added twice.
    std::vector<XFAOwnValue> undecided = ListUndecided(form);
    std::map<CAS::Text, CPDField*, TextOrder> fields;
    std::vector<std::string> names;
    GetAllFields(form, true)->forEachField(true, [&](CPDField* field) {
        tryHost([&] {
            const CAS::Text column = field->getFullName().toText();
            // Noted before the tests below, as fields of other kinds also count when versions are
            // compared.
            names.push_back(column.utf8());
            if (field->getType() != "Tx"_atom || GetTypedFormat(*field) != TypedFormat::text
                || ownNumbers.contains(column))
                return;
            if (const CAS::Text text = field->getValueKey(FormString::utf16).toText();
                !text.isEmpty() && !IsUndecided(*field, text)) {
                texts.emplace(column, text);
                fields.emplace(column, field);
            }
        });
        return true;
    });
    ReadTexts read = Readers{forms_}.read(texts, names, ReadDrawnMarks(form), {&own}, ownNumbers);
    for (const auto& [column, value] : read.meant)
        tryHost([&] {
            const CosObj field = fields.at(column)->getDict();
            Cos.putDictEntry(field, "V"_atom,
                NewStringObject(
                    Cos.getObjectDoc(field), FormString::fromText(value.handle()).bytes()));
        });
    std::ranges::move(read.uncertain, std::back_inserter(undecided));
    return undecided;
}
