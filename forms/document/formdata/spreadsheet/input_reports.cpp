/*
 * Gathers what a person must hear of a batch of input files and tells it at the end in a few
 * alerts. The add methods sort what they get into messages, failures, own values and notes, and
 * tell() shows one alert for each of these that isn't empty. Notes that differ only in the file's
 * name, or in the amounts of the same totals, are kept once with a list of the other files. Names
 * come from nameOf(), which looks at the set that NoteInputNames() fills, so that has to run
 * before reports are added.
 */
#include "forms/document/formdata/spreadsheet/input_reports.h"

#include "forms/document/formdata/old_totals.h"
#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/formdata/spreadsheet/unsaved_inputs.h"
#include "forms/document/formdata/texts_outside_fields.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/documents/named_copies.h"
#include "forms/document/pageview/drawing/other_looks.h"
#include "forms/document/xfa_form/loading/form_analysis.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/cut_off.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/held_alerts.h"
#include "forms/util/screen/name_notes.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/file_holes.h"
#include "pellumo/api/one_line.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/xfa.h"

#include <string_view>
#include <utility>

namespace {

// File names that occur more than once among the inputs, shared by all reports. A new call of
// NoteInputNames() replaces them, but names already written into a report stay as they were.
std::set<std::string> sharedNames;

// Gives the last part of a path, with its folder where the name is shared: if x.pdf is shared,
// /in/a/x.pdf becomes a/x.pdf, otherwise x.pdf. A path without a slash comes back whole, since
// npos + 1 is 0.
std::string nameOf(const std::string& path)
{
    std::size_t slash = path.rfind('/');
    if (slash != path.npos && slash > 0 && sharedNames.contains(path.substr(slash + 1)))
        slash = path.rfind('/', slash - 1);
    return path.substr(slash + 1);
}

std::string pathOf(const CAS::Path& path)
{
    return path.getNameAsText(CAS::PathName::posix).utf8();
}

CAS::Text labelOf(const char* name)
{
    return MakeUIStringTextByKey(std::string{"$$$/Dialogs/InputReports/"} + name);
}

CAS::Text describeTotals(
    const char* name, const CAS::Text& file, const std::vector<XFAOwnValue>& totals)
{
    CAS::Text message = MakeUIStringTextByKey(std::string{"$$$/Dialogs/AddToDataSet/"} + name);
    message.fillIn({NameInMessage(file), CAS::Text::fromUTF8(ListXFAValues(totals))});
    return message;
}

CAS::Text describeOthers(const std::vector<CAS::Text>& files, std::size_t mostNamed)
{
    CAS::Text note = labelOf("Others");
    note.replaceCString("%1",
        CAS::Text::fromUTF8(ListInSentence(files.size(), mostNamed,
            [&](std::size_t i) { return NameInMessage(files[i]).utf8(); })));
    return note;
}

// Expects each line to begin with a line feed. After a heading the first one parts it from the
// lines; without a heading it would leave an empty line on top and is dropped. A heading alone is
// not shown.
void tellLines(void* owner, bool isWarning, std::u16string lines, const CAS::Text& heading = {})
{
    if (lines.empty())
        return;
    if (heading.isEmpty())
        lines.erase(0, 1); // the line feed
    CAS::Text message;
    message.setFromUnicode(std::u16string{heading.units()} + lines);
    if (isWarning)
        ShowAlertWithType(owner, message, true);
    else
        ShowNoteText(owner, message);
}

}

CAS::Text ListNames(const std::set<std::u16string>& fields)
{
    std::u16string names;
    for (const std::u16string& field : fields)
        names.append(names.empty() ? u"" : u", ").append(field);
    CAS::Text list;
    list.setFromUnicode(names);
    return list;
}

// Shortens the part of the key that is the file's path and keeps what follows it, so that several
// rows of one file still have different names.
CAS::Text GetRowName(const std::string& key)
{
    const std::string file{GetRowPlace(key).file};
    return CAS::Text::fromUTF8(nameOf(file) + key.substr(file.size()));
}

CAS::Text GetInputName(PDDoc form)
{
    return CAS::Text::fromUTF8(nameOf(pathOf(UnsavedInputs::findInput(GetPathOfDocument(form)))));
}

// The first insert of a name succeeds, and each later one marks it as shared: /a/x.pdf and
// /b/x.pdf make x.pdf shared. The same path given twice does so, too.
void NoteInputNames(const std::vector<CAS::Path>& inputs)
{
    sharedNames.clear();
    std::set<std::string> names;
    for (const CAS::Path& input : inputs) {
        const std::string path = pathOf(input), name = path.substr(path.rfind('/') + 1);
        if (!names.insert(name).second)
            sharedNames.insert(name);
    }
}

void InputReports::add(const CAS::Text& message)
{
    messages_ += u'\n';
    messages_ += message.units();
}

// Takes the message line by line and looks each up by its text without the file's name. If that
// text is known and the line has the name, the file joins the note that is there: "a.pdf: cut" and
// then "b.pdf: cut" give one note with b.pdf among its others. A line without the name is put in
// again each time. An empty message would still make an empty note, so one that may be empty is
// tested before the call.
void InputReports::addNote(const CAS::Text& message, const CAS::Text& file, std::size_t mostNamed)
{
    const std::u16string name{NameInMessage(file).units()};
    std::u16string_view lines = message.units();
    for (std::size_t end = 0; end != lines.npos;) {
        // At the last line this is npos, which takes the line to its end, removes nothing and ends
        // the loop.
        end = lines.find(u'\n');
        std::u16string line{lines.substr(0, end)};
        lines.remove_prefix(end == lines.npos ? 0 : end + 1);
        // Whoever has written the note didn't know of the others.
        const std::size_t folder = name.find(u'/') + 1; // 0 when there is none
        // With the name a/x.pdf, folder is 2, and a quoted 'x.pdf' in the line becomes 'a/x.pdf'.
        // Otherwise the search for the full name below would miss it, and the note couldn't be
        // joined with those of other files.
        if (const std::size_t own = line.find(u'\'' + name.substr(folder) + u'\'');
            folder > 0 && own != line.npos)
            line.insert(own + 1, name, 0, folder);
        std::u16string withoutName = line;
        // An empty name would be found at 0 in each line, but has to count as not found.
        const std::size_t start = name.empty() ? line.npos : line.find(name);
        if (start != line.npos)
            withoutName.erase(start, name.size());
        // The size before the new note is added is the index it will get. Notes are only added at
        // the end, so the places in this map and in otherTotals_ stay right.
        const auto [known, isNew] = notesOfFiles_.emplace(withoutName, notes_.size());
        if (isNew || start == line.npos)
            notes_.push_back({line, {}, mostNamed});
        else
            notes_[known->second].others.push_back(file);
    }
}

void InputReports::addFormDoubts(const CAS::Text& file, PDDoc form, PDDoc blank)
{
    addSignatureDoubts(file, form);
    // Who reads the fields tells of damage.
    std::vector<XFAOwnValue> texts, others;
    // Each list is read on its own, so that an error in one leaves the other to be told.
    tryHost([&] { texts = ListTextsOutsideFields(form, blank); });
    tryHost([&] { others = ListOtherEntries(form); });
    for (const auto& [message, values] :
        {std::pair{"OutsideFields", texts}, std::pair{"OtherEntries", others}})
        if (!values.empty())
            add(describeTotals(message, file, values));
}

// A form without fields is told of alone, and the other checks are skipped. Of a file that was cut
// off, has holes or lacks fields, the first that applies is told and no more.
void InputReports::addFileDoubts(const CAS::Text& file, PDDoc form)
{
    const auto about = [&](const char* name, const CAS::Text& more = {}) {
        CAS::Text message = MakeUIStringTextByKey(std::string{"$$$/Dialogs/AddToDataSet/"} + name);
        message.fillIn({NameInMessage(file), more});
        return message;
    };
    if (XFA.isXFADocument(form) ? IsPrintedXFAForm(form) : !HasFieldsAnywhere(form))
        return add(about("HasNoFields"));
    // Of an XFA form this is a message, which tell() may show as a warning. Elsewhere it is a
    // note, said once for files with the same field.
    if (const CAS::Text copy = FindFieldOfJoinedCopy(form); !copy.isEmpty())
        XFA.isXFADocument(form) ? add(about("OneOfJoined")) // it has the data of one alone
                                : addNote(about("JoinedCopies", copy), file);
    const std::uint32_t flags = PDModel.getDocFlags(form);
    if (IsCutOff(GetPathOfDocument(form)))
        add(about("CutOff"));
    else if (flags & docHasHoles)
        add(about("Holes"));
    else if (flags & docLacksFields)
        add(about("LostFields"));
}

void InputReports::addSignatureDoubts(const CAS::Text& file, PDDoc form)
{
    const HostText doubts = DigSigPrivHFT ? DigSigPrivHFT.describeSignatureDoubts(form) : nullptr;
    CAS::Text lines = doubts ? CAS::Text::own(doubts) : CAS::Text{};
    // Made one line, because each line feed starts a line with a name of its own below.
    if (const CAS::Text looks = DescribeSignedLooks(form); !looks.isEmpty())
        lines.append(CAS::Text::fromUTF8((doubts ? "\n" : "") + inOneLine(looks.utf8())));
    if (lines.isEmpty())
        return;
    const std::u16string name = std::u16string{NameInMessage(file).units()} + u": ";
    std::u16string named = name;
    // Repeats the name after each line feed, since addNote() compares line by line: the lines x
    // and y of a.pdf become "a.pdf: x" and "a.pdf: y".
    for (const char16_t unit : lines.units())
        named.append(1, unit).append(unit == u'\n' ? name : u"");
    CAS::Text note;
    note.setFromUnicode(named);
    addNote(note, file);
}

void InputReports::addMissingForm(const char* message, const CAS::Text& file)
{
    CAS::Text note = labelOf(message);
    note.replaceCString("%1", NameInMessage(file));
    addNote(note, file);
}

void InputReports::addLostForm(const CAS::Text& file, PDDoc copy)
{
    if (AreScriptsLeftOut(copy) && HasUnreadValues(copy))
        addMissingForm("LostForm", file);
}

// OtherTotals alone is joined by its fields. The other messages go through addNote(), which
// compares the amounts as well and so joins files only where these are equal.
void InputReports::addTotals(
    const char* name, const CAS::Text& file, const std::vector<XFAOwnValue>& totals)
{
    if (totals.empty())
        return;
    const CAS::Text note = describeTotals(name, file, totals);
    // Compares the characters: == on two char pointers would compare addresses.
    if (std::string_view{name} != "OtherTotals")
        return addNote(note, file);
    // All of last year's answers may have such totals, and each its own.
    constexpr std::size_t mostNamed = 1'000;
    std::set<std::u16string> fields;
    for (const XFAOwnValue& total : totals)
        fields.insert(WithoutIndices(total.field.units()));
    // Two files with other amounts in the same fields make one note, which has the text and
    // amounts of the first and the name of the second. Indices are dropped above, so the number of
    // rows makes no difference.
    const auto [known, isNew] = otherTotals_.emplace(std::move(fields), notes_.size());
    if (isNew)
        notes_.push_back({std::u16string{note.units()}, {}, mostNamed});
    else
        notes_[known->second].others.push_back(file);
}

void InputReports::addOtherVersion(
    const CAS::Text& file, const std::string& version, const std::vector<XFAOwnValue>& totals)
{
    otherVersions_[version].add("OtherVersion", file, totals);
}

void InputReports::addThisVersion(const CAS::Text& row, const std::vector<XFAOwnValue>& totals)
{
    if (!totals.empty())
        ofThisVersion_.add("ThisVersion", row, totals);
}

// Writes out the message for the first answer alone, with its amounts. Of later ones just the
// count and the names of their fields are kept.
void InputReports::Answers::add(
    const char* message, const CAS::Text& answer, const std::vector<XFAOwnValue>& totals)
{
    if (count++ == 0) {
        first = answer;
        ofFirst = describeTotals(message, answer, totals);
    }
    for (const XFAOwnValue& total : totals)
        fields.insert(WithoutIndices(total.field.units()));
}

// One answer is told in full; from two on, it is the count, the name of the first and the fields
// of all. There must have been an add() before, or the text would speak of 0 answers.
CAS::Text InputReports::Answers::describe(const char* messageOfMany) const
{
    if (count == 1)
        return ofFirst;
    CAS::Text note
        = MakeUIStringTextByKey(std::string{"$$$/Dialogs/AddToDataSet/"} + messageOfMany);
    note.fillIn({CAS::Text::fromInt(count), NameInMessage(first), ListNames(fields)});
    return note;
}

void InputReports::addOtherNumbers(const std::set<std::u16string>& buttons)
{
    otherNumbers_.insert(buttons.begin(), buttons.end());
}

void InputReports::addScriptedDates(const std::set<std::u16string>& fields)
{
    scriptedDates_.insert(fields.begin(), fields.end());
}

void InputReports::addDataRow(const DataRow& row)
{
    const CAS::Text file = GetRowName(row.key);
    if (!row.note.isEmpty())
        addNote(row.note, file);
    addValues("InputReports/Undecided", file, row.undecided);
    addValues("InputReports/Begun", file, row.begun);
}

// The message is a key with its folder, unlike the bare names that addTotals() takes. The name
// goes in front so that addNote() can join files that have the same values.
void InputReports::addValues(
    const char* message, const CAS::Text& file, const std::vector<XFAOwnValue>& values)
{
    if (values.empty())
        return;
    CAS::Text note = NameInMessage(file),
              reason = MakeUIStringTextByKey(std::string{"$$$/Dialogs/"} + message);
    reason.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(values)));
    note.append(CAS::Text::fromBytes(": "));
    note.append(reason);
    constexpr std::size_t mostToLookAt = 1'000; // one by one, since each may be wrong
    addNote(note, file, mostToLookAt);
}

void InputReports::addFailure(const CAS::Text& file, std::int32_t error)
{
    // What the reader of a data file finds wrong in it has no better name.
    CAS::Text reason;
    // errGeneral says nothing more, so its text isn't asked for. Another error is told in its own
    // words if it has any, and what is left is called a bad table or a damaged file, by the ending
    // of the name.
    if (error == errNotPermitted)
        reason = labelOf("Protected");
    else if (error == errGeneral || !PeluSupport.getErrorText(error, reason.handle()))
        reason = labelOf(file.utf8().ends_with(".csv") ? "Table" : "Damaged");
    failures_ += u'\n';
    failures_ += NameInMessage(file).units();
    failures_ += u": ";
    failures_ += reason.units();
}

void InputReports::addDamage(const CAS::Text& file, const EngineAlertsHeld& damage)
{
    if (!damage.message.isEmpty())
        add(CAS::Text::fromUTF8(
            NameInMessage(file).utf8() + ": " + std::string{damage.message.view()}));
}

void InputReports::addOwnValues(const CAS::Text& file, const std::vector<XFAOwnValue>& ownValues)
{
    if (ownValues.empty())
        return;
    ownValues_ += u'\n';
    ownValues_ += file.units();
    // Holds the colon for the first value and a comma for each later one, as in: a.pdf: Sum = "5",
    // Tax = "1".
    for (char16_t before = u':'; const XFAOwnValue& own : ownValues) {
        ownValues_ += std::exchange(before, u',');
        ownValues_ += u' ';
        ownValues_ += own.field.units();
        ownValues_ += u" = \"";
        ownValues_ += own.value.units();
        ownValues_ += u'"';
    }
}

// Changes nothing, so a second call would tell all of it again. Whatever isWarning says, notes are
// shown as a plain note.
void InputReports::tell(void* owner, bool isWarning) const
{
    tellLines(owner, isWarning, messages_);
    tellLines(owner, isWarning, failures_, labelOf("Unread"));
    tellLines(owner, isWarning, ownValues_, labelOf("OwnValues"));
    std::u16string notes;
    for (const auto& [text, others, mostNamed] : notes_) {
        notes.append(u"\n").append(text);
        if (!others.empty())
            notes.append(u" ").append(describeOthers(others, mostNamed).units());
    }
    for (const auto& [version, answers] : otherVersions_)
        notes.append(u"\n").append(answers.describe("OtherVersions").units());
    // An entry in otherVersions_ exists only once an answer was added, but ofThisVersion_ is there
    // from the start and may have none.
    if (ofThisVersion_.count > 0)
        notes.append(u"\n").append(ofThisVersion_.describe("ThisVersions").units());
    for (const auto& [message, fields] :
        {std::pair{"OtherNumbers", &otherNumbers_}, {"ScriptedDates", &scriptedDates_}}) {
        if (fields->empty())
            continue;
        CAS::Text note = labelOf(message);
        note.replaceCString("%1", ListNames(*fields));
        notes.append(u"\n").append(note.units());
    }
    tellLines(owner, false, notes);
}
