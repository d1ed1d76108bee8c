/*
 * Reads and changes the table that a portfolio shows: its columns in the schema, the cells in each
 * file's "CI" dictionary, and the order of its rows. Cells are read through cellOf and written
 * through putCell, so the typed getters and setters share one view of where a value lies. Rows
 * come out of the name tree of embedded files and are sorted stably by the collection's "Sort"
 * entry. Once a table is sorted here, numberRows writes each row's place into a hidden column and
 * sorts by that, so later edits leave the rows where they are. editCell sits on top and lets
 * plug-ins change a typed text before it is judged.
 */
#include "pellumo/model/collections.h"

#include "pellumo/api/numeric_text.h"
#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/cos/lookups.h"
#include "pellumo/model/file_specs.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/text/time_records.h"
#include "system/locale.h"

#include <unicode/coll.h>
#include <unicode/dcfmtsym.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <limits>
#include <memory>
#include <optional>
#include <utility>

namespace pellumo::model {
namespace {

// Zones count half hours, so this would be a whole day behind, which no real offset reaches.
// Readers test for it before they shift a time.
constexpr std::int16_t noZone = -48; // of a time

// Numbered as CoreTool has them: a person edits a cell.

using HeldText = std::unique_ptr<HostTextRecord, decltype(&text::destroyText)>;
using HeldTime = std::unique_ptr<HostTimeRecord, decltype(&text::destroyTime)>;

// The length goes along because a text string may be UTF-16, where zero bytes stand inside the
// text.
HeldText textOfString(CosObj string)
{
    const std::string_view bytes = bytesOf(string);
    return {text::newTextFromPlainStringN(bytes.data(), static_cast<std::int32_t>(bytes.size())),
        text::destroyText};
}

// A cell is either the value itself or a dictionary with the value in "D". Both give the bare
// value here. Code that has to put a cell back as it was must read the entry itself, as editCell
// does.
CosObj cellOf(PDFileSpec file, Atom column)
{
    const CosObj item = entryOf(reinterpret_cast<CosObj>(file), "CI"_atom);
    const CosObj cell = entryOf(item, column);
    return isDictionary(cell) ? entryOf(cell, "D"_atom) : cell; // with what is only shown before it
}

// Replaces the whole cell, so a dictionary with a prefix or a "Number" gives way to the plain
// value. Storing null is the same as having no entry.
void putCell(PDFileSpec file, Atom column, CosObj value)
{
    const auto specification = reinterpret_cast<CosObj>(file);
    CosObj item = entryOf(specification, "CI"_atom);
    // The item is made with the first value that is written, and reading a cell without one leaves
    // the document as it is.
    if (!isDictionary(item)) {
        const CosDoc objects = cos::getObjectDoc(specification);
        item = cos::newDictionary(objects, true, 8);
        cos::putDictEntry(item, "Type"_atom, cos::newName(objects, false, "CollectionItem"_atom));
        cos::putDictEntry(specification, "CI"_atom, item);
    }
    cos::putDictEntry(item, column, value);
}

CosDoc objectsOf(PDFileSpec file)
{
    return cos::getObjectDoc(reinterpret_cast<CosObj>(file));
}

bool flagOr(CosObj object, bool fallback)
{
    return isKind(object, CosKind::boolean) ? cos::getBoolean(object) : fallback;
}

// Also that which a text stands for.
std::optional<double> numberIn(PDFileSpec file, Atom column)
{
    // The raw entry is needed here, since "Number" stands beside "D" and cellOf would step past
    // it. A cell with "D" (12 days) and "Number" 12 counts as 12; without a usable "Number" the
    // value itself is tried.
    const CosObj cell = entryOf(entryOf(reinterpret_cast<CosObj>(file), "CI"_atom), column);
    const std::optional<double> meant
        = isDictionary(cell) ? cos::numberOf(entryOf(cell, "Number"_atom)) : std::nullopt;
    return meant ? meant : cos::numberOf(cellOf(file, column));
}

// A number, or a text or a date.
using SortKey = std::pair<double, std::string>;

// Rows stand as people look for them: names in the order of their language, and numbers by their
// value, also those in fields for texts.
class RowOrder {
public:
    // Both the order of letters and the reading of typed numbers follow the user's locale. The
    // separators start as those of "1,250.5" and change places where the decimal sign is a comma.
    explicit RowOrder(Atom column)
        : column_{column}
    {
        UErrorCode status = U_ZERO_ERROR;
        const icu::Locale locale{os::userLocale().c_str()};
        collator_.reset(icu::Collator::createInstance(locale, status));
        const icu::DecimalFormatSymbols symbols{locale, status};
        if (symbols.getConstSymbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol) == u',')
            std::swap(decimal_, group_);
    }

    // A number in the cell wins even over shownValue, which is asked just for the cells that have
    // none. Whatever text comes out of either way may still be read as a number by the other
    // keyOf.
    SortKey keyOf(const PortfolioRow& row, const ShownValue& shownValue) const
    {
        if (const std::optional<double> number = numberIn(row.file, column_))
            return {*number, {}};
        if (!shownValue) {
            const CosObj cell = cellOf(row.file, column_);
            return keyOf(isKind(cell, CosKind::string) ? utf8Of(textOfString(cell).get()) : "");
        }
        const auto shown = shownValue(row);
        const double* const number = std::get_if<double>(&shown);
        return number ? SortKey{*number, {}} : keyOf(std::get<std::string>(shown));
    }

private:
    // Texts get minus infinity as their number, so they stand before all finite numbers and are
    // told apart by the second half of the key. A number leaves that half empty.
    SortKey keyOf(const std::string& text) const
    {
        constexpr double none = -std::numeric_limits<double>::infinity();
        if (const std::optional<double> number = readNumber(text))
            return {*number, {}};
        // Without a collator the UTF-8 bytes decide, which is still a consistent order.
        if (!collator_)
            return {none, text};
        const icu::UnicodeString letters = icu::UnicodeString::fromUTF8(text);
        // The first call asks for the length and the second fills the key. Sort keys are made to
        // be compared byte by byte, and std::string compares its chars as unsigned, so a plain <
        // gives the order of the language.
        std::string key(static_cast<std::size_t>(collator_->getSortKey(letters, nullptr, 0)), 0);
        collator_->getSortKey(letters, reinterpret_cast<std::uint8_t*>(key.data()),
            static_cast<std::int32_t>(key.size()));
        return {none, key};
    }

    // "1.250" is 1250 where that has a decimal comma, and "2.5" is 2.5 everywhere.
    std::optional<double> readNumber(std::string text) const
    {
        constexpr std::size_t groupLength = 4; // with its separator
        // Groups are looked for before the decimal sign. With a decimal comma, "1.234.567,89" has
        // its end at 9 and its first dot at 1; the 8 characters between are two groups of four, so
        // the dots go and 1234567.89 is read. "2.5" leaves 2 characters, which is no group, so its
        // dot stays and serves as the decimal sign.
        const std::size_t end = std::min(text.find(decimal_), text.size());
        std::size_t first = text.find(group_);
        bool isGrouped = first != text.npos && first > 0 && (end - first) % groupLength == 0;
        for (std::size_t i = first; isGrouped && i < end; i += groupLength)
            isGrouped = text[i] == group_;
        if (isGrouped)
            std::erase(text, group_);
        // From here on the decimal sign is a dot, whichever the locale has.
        std::ranges::replace(text, ',', '.');
        return readNumericText(text, std::chars_format::fixed);
    }

    const Atom column_;
    std::unique_ptr<icu::Collator> collator_; // null where ICU has no data
    char decimal_ = '.', group_ = ',';
};

// One level of the sorting. Columns read from the file leave shownValue empty; sortPortfolio fills
// it for the one column it is asked for.
struct SortColumn {
    Atom key = Atom::none;
    bool isAscending = true;
    ShownValue shownValue; // empty for that of its cells
};
// Each level costs a pass over all rows in portfolioRows, so a file can't ask for any number of
// them.
constexpr std::size_t mostSortColumns = 4;

// By which the rows stand; the others count where they are equal in the first.
std::vector<SortColumn> sortColumnsOf(CosObj collection)
{
    // "S" and "A" may each be a single value or an array. A single "A" counts for every column,
    // since itemOf gives it back for each index; an array that is too short gives null, which
    // flagOr turns into ascending.
    const CosObj sort = entryOf(collection, "Sort"_atom);
    const CosObj names = entryOf(sort, "S"_atom), orders = entryOf(sort, "A"_atom);
    const auto itemOf = [](CosObj entry, std::int32_t i) {
        return !isKind(entry, CosKind::array) ? entry
            : i < cos::getArrayLength(entry)  ? cos::getArrayItem(entry, i)
                                              : cos::getNullObject();
    };
    const std::int32_t count = isKind(names, CosKind::array) ? cos::getArrayLength(names) : 1;
    std::vector<SortColumn> columns;
    // An entry that is no name is passed over, but the index still moves on, so the orders stay
    // with their columns.
    for (std::int32_t i = 0; i < count && columns.size() < mostSortColumns; ++i)
        if (const Atom key = nameOf(itemOf(names, i)); key != Atom::none)
            columns.push_back({key, flagOr(itemOf(orders, i), true)});
    return columns;
}

// Works out each key once, before the sorting, because shownValue and the collator would otherwise
// run again for each comparison.
void sortRows(std::vector<PortfolioRow>& rows, const SortColumn& column)
{
    const RowOrder order{column.key};
    std::vector<std::pair<SortKey, PortfolioRow>> keyed;
    // std::move is just a cast here. The row is moved when the pair is built, after keyOf has read
    // it.
    for (PortfolioRow& row : rows)
        keyed.emplace_back(order.keyOf(row, column.shownValue), std::move(row));
    // Stability is what lets portfolioRows sort by several columns one after the other. Descending
    // order swaps the operands instead of turning the result round, so equal rows keep their order
    // that way, too.
    std::ranges::stable_sort(
        keyed,
        [&](const SortKey& a, const SortKey& b) { return column.isAscending ? a < b : b < a; },
        &std::pair<SortKey, PortfolioRow>::first);
    rows.clear();
    for (auto& [key, row] : keyed)
        rows.push_back(std::move(row));
}

// Has the number of each row's place, and nobody sees it. The forms plug-in puts new responses
// behind the others by it.
Atom placeColumn()
{
    return "@@Arrival@@"_atom;
}

// A table that is sorted by what people correct in it would move its rows under their hands.
void numberRows(PDDoc portfolio, const std::vector<PortfolioRow>& rows)
{
    // The rows must come in the order they are to keep. The column is made the first time and is
    // just numbered anew after that.
    const CosObj collection = getCollection(portfolio);
    const Atom column = placeColumn();
    if (SchemaField field{.key = column};
        !getSchemaField(getCollectionSchema(collection), &field)) {
        const HeldText label{text::newTextFromStringN("Row", 3, 2), text::destroyText};
        // The field has to be in the schema before setSchemaField can hide it, which raises an
        // error for a column that isn't there.
        addCollectionField(collection, column, 0, "N"_atom, label.get());
        field.isVisible = false;
        field.isEditable = false;
        setSchemaField(getCollectionSchema(collection), &field);
    }
    // Places count from 1, in the order of the vector.
    for (double place = 0; const PortfolioRow& row : rows)
        setCollectionItemNumber(row.file, column, ++place);
    const CosDoc objects = cos::getObjectDoc(collection);
    // The new dictionary has no "A", so sortColumnsOf reads it as ascending. It takes the place of
    // the former sort with its columns and directions, which are now contained in the numbers.
    const CosObj sort = cos::newDictionary(objects, false, 2);
    cos::putDictEntry(sort, "S"_atom, cos::newName(objects, false, column));
    cos::putDictEntry(collection, "Sort"_atom, sort);
}

// The fewest digits that read back as the same double, with a dot whatever the locale: 0.1 gives
// "0.1". No double needs as many as 32 characters.
std::string shortest(double number)
{
    char digits[32];
    return {digits, std::to_chars(digits, digits + sizeof digits, number).ptr};
}

// "2024-02-29", with or without a time behind it.
bool readDate(std::string_view text, HostTimeRec& date)
{
    constexpr std::int16_t noZone = -48;
    date = {.zone = noZone};
    // Each %n notes how far the reading has come, and at the end that must be the whole text.
    // "2024-02-29" fills 3 fields and 10 characters; "2024-02-29 12:30" fills 5 and 16.
    // "2024-02-29 12" fills 4, an hour without minutes, and is refused, as is "2024-02-29x", where
    // one character is left over.
    int length = 0;
    // sscanf needs a terminating zero, which a string_view need not have.
    const std::string string{text};
    const int count = std::sscanf(string.c_str(), "%4hd-%2hd-%2hd%n %2hd:%2hd%n:%2hd%n", &date.year,
        &date.month, &date.day, &length, &date.hour, &date.minute, &length, &date.second, &length);
    return count >= 3 && count != 4 && static_cast<std::size_t>(length) == text.size()
        && date.month >= 1 && date.month <= 12 && date.day >= 1 && date.day <= 31 && date.hour < 24
        && date.minute < 60 && date.second < 60;
}

}

void addCollectionField(
    CosObj collection, Atom key, std::int32_t order, Atom subtype, HostText label)
{
    const CosDoc objects = cos::getObjectDoc(collection);
    CosObj schema = getCollectionSchema(collection);
    // A collection may come without a schema; it gets one with its first column. A field that has
    // the same key is replaced.
    if (isNull(schema)) {
        schema = cos::newDictionary(objects, true, 8);
        cos::putDictEntry(
            schema, "Type"_atom, cos::newName(objects, false, "CollectionSchema"_atom));
        cos::putDictEntry(collection, "Schema"_atom, schema);
    }
    const CosObj field = cos::newDictionary(objects, false, 6);
    cos::putDictEntry(field, "Type"_atom, cos::newName(objects, false, "CollectionField"_atom));
    cos::putDictEntry(field, "Subtype"_atom, cos::newName(objects, false, subtype));
    cos::putDictEntry(field, "N"_atom, newTextString(objects, label));
    cos::putDictEntry(field, "O"_atom, cos::newInteger(objects, false, order));
    cos::putDictEntry(schema, key, field);
}

CosObj getCollectionSchema(CosObj collection)
{
    const CosObj schema = entryOf(collection, "Schema"_atom);
    // Anything but a dictionary counts as no schema, so callers need to test for null alone.
    return isDictionary(schema) ? schema : cos::getNullObject();
}

bool getSchemaField(CosObj schema, SchemaField* field)
{
    const CosObj found = entryOf(schema, field->key);
    if (!isDictionary(found))
        return false;
    // -1 stands for a missing order, and setSchemaField takes it as "leave the order alone", so a
    // field can be read, changed and put back without gaining one.
    field->order = integerOr(entryOf(found, "O"_atom), -1);
    field->subtype = nameOf(entryOf(found, "Subtype"_atom));
    // A column without these entries is visible and can't be edited. The label is copied just for
    // callers who bring a text to hold it.
    field->isVisible = flagOr(entryOf(found, "V"_atom), true);
    field->isEditable = flagOr(entryOf(found, "E"_atom), false);
    if (field->label)
        text::copyText(field->label, textOfString(entryOf(found, "N"_atom)).get());
    return true;
}

void setSchemaField(CosObj schema, const SchemaField* field)
{
    // Changes a column that exists; the subtype isn't written. An order of -1 or a null label
    // leaves what the field has.
    const CosObj found = entryOf(schema, field->key);
    if (!isDictionary(found))
        raiseError(errBadParameter, "the schema has no such column");
    const CosDoc objects = cos::getObjectDoc(schema);
    cos::putDictEntry(found, "V"_atom, cos::newBoolean(objects, false, field->isVisible));
    cos::putDictEntry(found, "E"_atom, cos::newBoolean(objects, false, field->isEditable));
    if (field->order != -1)
        cos::putDictEntry(found, "O"_atom, cos::newInteger(objects, false, field->order));
    if (field->label)
        cos::putDictEntry(found, "N"_atom, newTextString(objects, field->label));
}

bool getCollectionItemDate(PDFileSpec file, Atom column, HostTimeRec* date)
{
    constexpr std::int16_t pdfForm = 2;
    const std::string string{bytesOf(cellOf(file, column))};
    // Told by its prefix, whatever the column's subtype says. The caller's record is written after
    // the text has been understood, so it is unchanged when this returns false.
    if (!string.starts_with("D:"))
        return false;
    const HeldTime time{text::newTime(), text::destroyTime};
    // Text behind the prefix that can't be read raises an error, which ends here as "no date".
    if (catchError([&] { text::setTimeFromString(time.get(), string.c_str(), pdfForm); }))
        return false;
    text::getTimeRecord(time.get(), date);
    return true;
}

bool getCollectionItemNumber(PDFileSpec file, Atom column, double* number)
{
    const std::optional<double> found = cos::numberOf(cellOf(file, column));
    if (found)
        *number = *found;
    return found.has_value();
}

bool getCollectionItemText(PDFileSpec file, Atom column, HostText text)
{
    const CosObj cell = cellOf(file, column);
    // Numbers aren't turned into text; cellText asks for them before it comes here.
    if (!isKind(cell, CosKind::string))
        return false;
    text::copyText(text, textOfString(cell).get());
    return true;
}

void setCollectionItemDate(PDFileSpec file, Atom column, const HostTimeRec* date)
{
    char string[64];
    int length = std::snprintf(string, sizeof string, "D:%04d%02d%02d%02d%02d%02d", date->year,
        date->month, date->day, date->hour, date->minute, date->second);
    // The offset is written in hours and minutes: a zone of 11 is 330 minutes and gives +05'30',
    // and -7 gives -03'30'. A time without a zone ends after its seconds.
    if (date->zone != noZone) {
        const int minutes = std::abs(date->zone * 30);
        length += std::snprintf(string + length, sizeof string - static_cast<std::size_t>(length),
            "%c%02d'%02d'", date->zone < 0 ? '-' : '+', minutes / 60, minutes % 60);
    }
    putCell(file, column, cos::newString(objectsOf(file), false, string, length));
}

void setCollectionItemNumber(PDFileSpec file, Atom column, double number)
{
    putCell(file, column, cos::newNumberFromDouble(objectsOf(file), false, number));
}

void setCollectionItemText(PDFileSpec file, Atom column, HostText text)
{
    putCell(file, column, newTextString(objectsOf(file), text));
}

void removeDocCollection(PDDoc document)
{
    // Takes away the view as a table. The embedded files have their own name tree and stay in the
    // document.
    cos::removeDictEntry(cos::getDocRoot(getCosDoc(document)), "Collection"_atom);
}

void removeNameTree(PDDoc document, Atom name)
{
    const CosObj names = entryOf(cos::getDocRoot(getCosDoc(document)), "Names"_atom);
    if (isDictionary(names))
        cos::removeDictEntry(names, name);
}

std::vector<PortfolioColumn> shownColumns(PDDoc portfolio)
{
    std::vector<PortfolioColumn> columns;
    const CosObj schema = getCollectionSchema(getCollection(portfolio));
    // The schema's own "Type" entry is visited as well; getSchemaField refuses it because it is no
    // dictionary.
    visitEntries(schema, [&](Atom key, CosObj) {
        const HeldText label{text::newText(), text::destroyText};
        SchemaField field{.key = key, .label = label.get()};
        if (getSchemaField(schema, &field) && field.isVisible)
            columns.push_back(
                {key, utf8Of(label.get()), field.subtype, field.order, field.isEditable != 0});
    });
    // Columns without an order carry -1 and so come first. Those with the same number stay as the
    // schema was visited.
    std::ranges::stable_sort(columns, {}, &PortfolioColumn::order);
    return columns;
}

std::vector<PortfolioRow> portfolioRows(PDDoc portfolio)
{
    std::vector<PortfolioRow> rows;
    // The callback is a plain function pointer and can't capture, so the rows reach it through the
    // last argument. Returning true goes on to the next file.
    enumerateNameTree(
        getNameTree(portfolio, "EmbeddedFiles"_atom),
        [](CosObj name, CosObj file, void* all) {
            static_cast<std::vector<PortfolioRow>*>(all)->push_back(
                {utf8Of(textOfString(name).get()), reinterpret_cast<PDFileSpec>(file)});
            return true;
        },
        &rows);
    const std::vector<SortColumn> columns = sortColumnsOf(getCollection(portfolio));
    // The last column first: rows that are equal in the others keep that order.
    for (auto column = columns.rbegin(); column != columns.rend(); ++column)
        sortRows(rows, *column);
    return rows;
}

void sortPortfolio(PDDoc portfolio, Atom column, const ShownValue& shownValue)
{
    // Starts from the order the table has now, so rows that are alike in the new column keep it.
    // Sorting by name and then by size leaves names in order within each size.
    std::vector<PortfolioRow> rows = portfolioRows(portfolio);
    sortRows(rows, {.key = column, .shownValue = shownValue});
    numberRows(portfolio, rows);
}

void keepRowsInPlace(PDDoc portfolio)
{
    // Nothing is written for a table without a sort, or for one that already stands by its
    // numbers. Otherwise the order of the moment is made permanent.
    const std::vector<SortColumn> columns = sortColumnsOf(getCollection(portfolio));
    if (!columns.empty() && columns.front().key != placeColumn())
        numberRows(portfolio, portfolioRows(portfolio));
}

std::string cellText(const PortfolioRow& row, const PortfolioColumn& column)
{
    // A date column may hold something else; such a cell goes on to be shown as a number or a
    // text.
    if (HostTimeRec date;
        column.subtype == "D"_atom && getCollectionItemDate(row.file, column.key, &date)) {
        // Settled before the zone is applied, because shifting midnight would give a bare day an
        // hour, or make it the day before.
        const bool isDay = !date.hour && !date.minute && !date.second; // of a field for days
        if (!isDay && date.zone != noZone) // by the clock of whoever reads it, as in an export
            date = localRecord(secondsOf(date));
        char text[64];
        std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d", date.year, date.month,
            date.day, date.hour, date.minute);
        constexpr std::size_t lengthOfDay = 10;
        return isDay ? std::string(text, lengthOfDay) : text;
    }
    // Comes before the text, since getCollectionItemText gives nothing for a number.
    if (double number = 0; getCollectionItemNumber(row.file, column.key, &number))
        return shortest(number);
    const HeldText text{text::newText(), text::destroyText};
    getCollectionItemText(row.file, column.key, text.get());
    return utf8Of(text.get());
}

// A plug-in that knows the field behind a column of numbers reads what was typed as that field
// does, and puts the number in its place.
bool editCell(const PortfolioRow& row, const PortfolioColumn& column, std::string_view text)
{
    HostTimeRec date;
    const bool isDate = column.subtype == "D"_atom && readDate(text, date);
    // The entry is kept as it stands, not as cellOf shows it, so a dictionary comes back whole
    // when the new text is refused.
    const CosObj former
        = entryOf(entryOf(reinterpret_cast<CosObj>(row.file), "CI"_atom), column.key);
    coreToolNotifications().send(CoreToolNotification::willChangeCell, row.file, column.key);
    if (text.empty()) {
        // Emptying a cell is accepted in every column: what is left is no string, so the test
        // further down returns true.
        putCell(row.file, column.key, cos::getNullObject());
    } else if (isDate) {
        setCollectionItemDate(row.file, column.key, &date);
    } else {
        const HeldText value{
            text::newTextFromStringN(text.data(), static_cast<std::int32_t>(text.size()), 2),
            text::destroyText};
        setCollectionItemText(row.file, column.key, value.get());
    }
    // Kept to see whether a plug-in puts another object there during the next notification. If one
    // does, its value stands and isn't judged here.
    const CosObj typed = cellOf(row.file, column.key);
    coreToolNotifications().send(CoreToolNotification::didChangeCell, row.file, column.key);
    // A plug-in may know what a text means, and put that into its place.
    if (column.subtype == "S"_atom || !isKind(typed, CosKind::string) || isDate
        || cellOf(row.file, column.key) != typed)
        return true;
    // What is left is a text in a column that isn't for texts. "12" in a column of numbers is
    // stored as the number 12; "soon" there, or in a column of dates, brings the former cell back
    // and returns false.
    const std::optional<double> number
        = column.subtype == "N"_atom ? readNumericText(text) : std::nullopt;
    if (number)
        setCollectionItemNumber(row.file, column.key, *number);
    else
        putCell(row.file, column.key, former);
    return number.has_value();
}

}
