/*
 * Turns the model and single forms into the text of the data file and back. Values come first and
 * get numbers; then the tree of fields follows depth first, each field with its entries, which
 * name their value and their predecessor in the parent field by number. Reader and writer both
 * keep the open levels on a vector, so deep trees don't deepen the call stack. Forms appended
 * behind the main segment are replayed one by one as chains of fields and raise the counts again.
 */
#include "forms/fields/autofill/engine/data_file.h"

#include "forms/fields/autofill/engine/segments.h"

#include <unordered_map>

namespace {

constexpr std::string_view mainSegment = "MainSegment", formSegment = "FormSegment";

std::string readRequiredText(AFInputSegment& segment)
{
    std::optional<std::string> text = segment.readText();
    return text ? std::move(*text) : throw AFError{};
}

// Files number from 1; 0 is none.
template <class T> T* pickNumbered(const std::vector<AFRef<T>>& objects, std::uint32_t number)
{
    // With three objects, 1 gives objects[0], 3 gives objects[2], 0 gives null and 4 raises, so a
    // damaged number can't reach behind the vector.
    if (number > objects.size())
        RaiseAutoFillIOFailure();
    return number == 0 ? nullptr : objects[number - 1].get();
}

// Numbers in the file are positions in the order of reading. The references in values_ and in each
// Level keep objects alive until an entry or a child takes them up.
class MainReader {
public:
    explicit MainReader(AFModel& model)
        : model_(model)
    {
    }

    void read(AFInputSegment& main)
    {
        readValues(main.readAnonymousSegment());
        std::vector<Level> path{{main.readAnonymousSegment(), &model_.root(), {}}};
        while (!path.empty()) {
            if (path.back().segment.hasTokens())
                path.push_back(readChild(path.back()));
            else
                path.pop_back();
        }
    }

private:
    // A field whose children are being read.
    struct Level {
        AFInputSegment segment;
        AFRef<AFField> field;
        std::vector<AFRef<AFEntry>> entries;
    };

    // Long texts that differ only at the end were written alike.
    void readValues(AFInputSegment segment)
    {
        while (segment.hasTokens()) {
            const std::uint32_t lastForm = segment.readUnsigned();
            const std::uint32_t formMask = segment.readUnsigned();
            const std::string text = readRequiredText(segment);
            // Asked before findOrCreate, which makes the text known. Two records alike share one
            // value but still take two numbers, so later numbers stay right; lastForm 5 and 9
            // become 9, and the masks are united.
            const bool isKnown = model_.values().contains(text);
            AFValue& value = *values_.emplace_back(AFValue::findOrCreate(model_, text));
            value.lastForm = isKnown ? std::max(value.lastForm, lastForm) : lastForm;
            value.formMask |= formMask;
            model_.formNumber = std::max(model_.formNumber, lastForm + 1);
        }
    }

    AFValue* readValueReference(AFInputSegment& segment)
    {
        if (!segment.isAtText())
            return pickNumbered(values_, segment.readUnsigned());
        const std::optional<std::string> text = segment.readText();
        if (!text)
            return nullptr;
        const auto found = model_.values().find(*text);
        if (found == model_.values().end())
            RaiseAutoFillIOFailure();
        return found->second;
    }

    Level readChild(Level& parent)
    {
        Level child{parent.segment.readAnonymousSegment(), nullptr, {}};
        child.field = parent.field->findOrCreateChild(readRequiredText(child.segment));
        for (AFInputSegment list = child.segment.readAnonymousSegment(); list.hasTokens();) {
            AFEntry* predecessor = pickNumbered(parent.entries, list.readUnsigned());
            const std::uint32_t count = list.readUnsigned();
            if (count == 0)
                RaiseAutoFillIOFailure();
            // An entry found again is pushed again, as the children count positions in this list.
            child.entries.push_back(
                AFEntry::findOrCreate(*child.field, predecessor, readValueReference(list)));
            child.entries.back()->addCount(count);
        }
        return child;
    }

    AFModel& model_;
    std::vector<AFRef<AFValue>> values_;
};

void replayForm(AFModel& model, AFInputSegment& segment)
{
    AFRef<AFEntry> last;
    while (segment.hasTokens()) {
        // Fields A, B and C form a path from the root, and so do their entries. An entry without a
        // value is counted as well, to keep that path unbroken.
        const AFRef<AFField> field
            = (last ? last->field() : model.root()).findOrCreateChild(readRequiredText(segment));
        const std::optional<std::string> text = segment.readText();
        const AFRef<AFValue> value = text ? AFValue::findOrCreate(model, *text) : nullptr;
        if (value)
            value->markUsed();
        last = AFEntry::findOrCreate(*field, last, value);
        last->addCount(1);
    }
    ++model.formNumber;
}

}

void ReadAutoFillData(AFModel& model, std::string_view text)
{
    bool isFirst = true;
    do {
        AFInputSegment segment{text};
        if (segment.version() != autoFillFormatVersion)
            RaiseAutoFillIOFailure();
        if (std::exchange(isFirst, false) && segment.name() == mainSegment) {
            MainReader{model}.read(segment);
        } else {
            segment.requireName(formSegment);
            replayForm(model, segment);
        }
    } while (!AFInputSegment::isAtEnd(text));
}

std::string WriteAutoFillData(const AFModel& model)
{
    std::string text;
    if (model.root().children().empty())
        return text;
    AFOutputSegment main{text, mainSegment, autoFillFormatVersion, 2, 0};

    // The number of each value in the table, and of each entry in its field.
    std::unordered_map<const AFRefCounted*, std::size_t> numbers{{nullptr, 0}};
    AFOutputSegment values = main.openAnonymousSegment(3 * model.values().size());
    std::size_t number = 0;
    for (const auto& [valueText, value] : model.values()) {
        numbers[value] = ++number;
        values.writeUnsigned(value->lastForm);
        values.writeUnsigned(value->formMask);
        values.writeText(valueText);
    }
    values.endLine();

    struct Level {
        AFOutputSegment segment;
        std::map<std::string_view, AFField*>::const_iterator nextChild;
    };
    const auto& topFields = model.root().children();
    std::vector<Level> path{{main.openAnonymousSegment(topFields.size()), topFields.begin()}};
    while (!path.empty()) {
        Level& parent = path.back();
        // nextChild advances once for each child segment opened, and the segment was opened for as
        // many tokens as there are children left, so both run out together.
        if (!parent.segment.hasTokens()) {
            path.pop_back();
            continue;
        }
        const AFField& field = *parent.nextChild++->second;
        parent.segment.endLine();
        AFOutputSegment segment = parent.segment.openAnonymousSegment(field.children().size() + 2);
        segment.writeText(field.name());
        AFOutputSegment entries = segment.openAnonymousSegment(3 * field.entries().size());
        number = 0;
        for (const AFEntry* entry : field.entries()) {
            numbers[entry] = ++number;
            // The parent's entries were numbered before its children are visited, and null has
            // number 0, so at() finds both.
            entries.writeUnsigned(numbers.at(entry->predecessor()));
            // The reader refuses a count of 0, so such an entry goes out as 1.
            entries.writeUnsigned(std::max(entry->count(), 1u));
            entries.writeUnsigned(numbers.at(entry->value()));
            entries.endLine();
        }
        path.push_back({std::move(segment), field.children().begin()});
    }
    return text;
}

std::string WriteAutoFillForm(const AFActiveForm& form)
{
    const auto& entries = form.entries();
    // Fields behind the last value are left out: with values in the first and third of five,
    // lastValued is two steps from rbegin, and rend() - lastValued gives 3. A form without a value
    // is written with all its fields.
    const auto lastValued = std::find_if(entries.rbegin(), entries.rend(),
        [](const AFActiveEntry& active) { return active.entry().value(); });
    const auto count = lastValued == entries.rend()
        ? entries.size()
        : static_cast<std::size_t>(entries.rend() - lastValued);
    std::string text;
    if (count == 0)
        return text;
    AFOutputSegment segment{text, formSegment, autoFillFormatVersion, 2 * count, 0};
    for (std::size_t index = 0; index < count; ++index) {
        const AFEntry& entry = entries[index].entry();
        segment.writeText(entry.field().name());
        segment.writeText(
            entry.value() ? std::optional<std::string_view>{entry.value()->text()} : std::nullopt);
    }
    return text;
}
