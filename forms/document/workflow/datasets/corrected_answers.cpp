#include "forms/document/workflow/datasets/corrected_answers.h"

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/compiling.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/taken_files.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <sstream>
#include <tuple>
#include <unicode/uchar.h>

namespace {

// By this program, the last first; the first one tells the file itself from all others.
std::vector<std::string> listNotedCopies(const DocFormState& form)
{
    std::istringstream words{form.getWorkflowText("formerIds").utf8()};
    return {std::istream_iterator<std::string>{words}, {}};
}

// What the file was before other programs have added to it, by the names that its response would
// have: some leave the identifier that the blank form has, and its bytes tell it from others.
std::vector<std::string> listRevisions(PDDoc form)
{
    constexpr std::size_t mostRevisions = 10;
    constexpr std::uint32_t largestForm = 1u << 25; // others are known by their identifiers alone
    constexpr std::string_view endMark = "%%EOF";
    std::vector<std::string> ids, names;
    for (auto part = static_cast<int>(DocIdPart::ofFormerRevision); ids.size() < mostRevisions;
         ++part) {
        const std::string id = GetDocIdBytes(form, static_cast<DocIdPart>(part));
        if (id.empty())
            break;
        ids.push_back(
            BytesToHexText({reinterpret_cast<const std::uint8_t*>(id.data()), id.size()}).utf8());
    }
    if (ids.empty())
        return names;
    names = ids;
    tryHost([&] {
        const auto file = CAS::File::readAll(GetPathOfDocument(form), largestForm);
        const std::string_view bytes{reinterpret_cast<const char*>(file.data()), file.size()};
        std::size_t end = bytes.rfind(endMark);
        for (const std::string& id : ids) {
            if (end == 0 || end == bytes.npos
                || (end = bytes.rfind(endMark, end - 1)) == bytes.npos)
                return;
            const std::size_t behind = end + endMark.size();
            const std::size_t line = bytes.substr(behind).starts_with("\r\n") ? 2 : 1;
            for (const std::size_t length : {behind + line, behind})
                names.push_back(
                    AddDigest(CAS::Text::fromUTF8(id), ComputeMD5(bytes.substr(0, length))).utf8());
        }
    });
    return names;
}

// "day_Anonymous.pdf" and "day (1).pdf" for "day.pdf", of which the first is nearer
enum class Naming { other, numbered, same };
Naming compareNames(const CAS::Text& file, PDFileSpec response)
{
    const std::string former = GetResponseFileName(response).utf8();
    const auto isFollowedBy = [&](std::string_view name, std::string_view ends) {
        return !name.empty() && former.starts_with(name) && former.size() > name.size()
            && ends.find(former[name.size()]) != ends.npos;
    };
    std::string name = file.utf8();
    name.resize(std::min(name.size(), name.rfind('.')));
    if (isFollowedBy(name, "._"))
        return Naming::same;
    if (const std::size_t number = name.rfind('('); name.ends_with(')') && number != name.npos
        && name.find_first_not_of("0123456789", number + 1) == name.size() - 1)
        name.resize(name.find_last_not_of(' ', number - 1) + 1);
    return isFollowedBy(name, "._ (") ? Naming::numbered : Naming::other;
}

CAS::Text textIn(PDFileSpec response, Atom column)
{
    CAS::Text text;
    if (column != Atom::none)
        Portfolio.getCollectionItemText(response, column, text.handle());
    return text;
}

std::string folded(const CAS::Text& text)
{
    return FoldName(text).utf8();
}

bool isUnchanged(const std::pair<Atom, CAS::Text>& text, PDFileSpec response)
{
    return folded(textIn(response, text.first)) == folded(text.second);
}

// The names of the responses from which the form may have been made, its own first.
std::vector<std::string> listFormerNames(const DocFormState& form, const CAS::Text& id)
{
    std::vector<std::string> names{id.utf8()};
    std::ranges::move(listNotedCopies(form), std::back_inserter(names));
    std::ranges::move(listRevisions(form.getPDDoc()), std::back_inserter(names));
    return names;
}

// In the table, several files with one identifier are "ID", "ID[1]" and so on.
bool isMadeFrom(
    const std::vector<std::string>& formerNames, const CAS::Text& response, PDFileSpec row)
{
    const std::string name = response.utf8(), own = name.substr(0, name.find('[')),
                      marks = GetTextCell(row, answerColumn).utf8();
    return std::ranges::any_of(formerNames, [&](const std::string& former) {
        return former == own || marks.find(MarkOfCopy(former)) != marks.npos;
    });
}

}

std::string MarkOfCopy(std::string_view name)
{
    return std::string{copyWord} + IdOfResponse(CAS::Text::fromUTF8(name));
}

std::vector<std::string> ListMarksOfCopy(const DocFormState& form, const CAS::Text& id)
{
    std::vector<std::string> marks{MarkOfCopy(id.utf8())};
    if (const std::vector<std::string> noted = listNotedCopies(form); !noted.empty())
        marks.push_back(MarkOfCopy(noted.front()));
    return marks;
}

void NoteFormerCopy(DocFormState& form)
{
    constexpr std::size_t longest = 1'000; // some ten copies
    const std::uint32_t state = form.getWorkflowState();
    const bool isSentOut = state == WorkflowState::distributedForm;
    const bool isOwn = state == WorkflowState::none || state == WorkflowState::finished;
    CPDFieldTree* const fields = GetAllFields(form.getPDDoc(), true);
    if (!fields)
        return;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    if ((!isSentOut && !(isOwn && HasFilledFields(form.getPDDoc())))
        || !form.getWorkflowText("submissionId").isEmpty() || HasSignedField(form.getPDDoc()))
        return;
    // All answers that are filled into a blank form would have been made from each other.
    if (std::ranges::none_of(CollectDataObjects(form.getPDDoc()), [&](const FieldAdaptor& field) {
            return IsForPeople(form.getPDDoc(), field) && field.isFilled();
        })) {
        if (!form.getWorkflowText("formerIds").isEmpty())
            form.setWorkflowText("formerIds", {});
        return;
    }
    // Programs that write the file anew leave this one, which no other copy has.
    std::string copies = NewUniqueIdText().utf8();
    // Which of the two the response file knows depends on the program that has saved it.
    for (const std::string& former : listFormerNames(form, GetSubmissionId(form)))
        copies += ' ' + former;
    copies += ' ' + GetIdWithBytes(form).utf8();
    form.setWorkflowText("formerIds", CAS::Text::fromUTF8(copies.substr(0, longest)));
}

void CorrectedAnswers::sortAsOnPages(Texts& texts, PDDoc form)
{
    OrderedTextSet fields, leftOut;
    tryHost([&] { CollectZazoFormFieldOrder(form, fields, leftOut); }); // of a damaged page
    std::unordered_map<Atom, std::size_t> places;
    for (const CAS::Text& field : fields.texts())
        places.emplace(FindColumnKey(field), places.size());
    std::ranges::stable_sort(texts, {}, [&](const auto& text) {
        const auto place = places.find(text.first);
        return place == places.end() ? places.size() : place->second;
    });
}

CorrectedAnswers::Entries CorrectedAnswers::listEntries(PDDoc form)
{
    Entries entries;
    for (const FieldAdaptor& field : CollectDataObjects(form)) {
        const CAS::Text text
            = field.getKind() == FieldAdaptor::Kind::text && IsForPeople(form, field)
            ? GetDataText(field).value_or(CAS::Text{})
            : CAS::Text{};
        if (text.isEmpty())
            continue;
        const bool hasWords
            = std::ranges::any_of(text.units(), [](char16_t unit) { return u_isalpha(unit); });
        (hasWords ? entries.words : entries.numbers)
            .emplace_back(FindColumnKey(GetDataName(field)), text);
    }
    if (!HasXFAForm(form)) // whose own objects are in their order
        sortAsOnPages(entries.words, form);
    return entries;
}

CorrectedAnswers::Former CorrectedAnswers::find(
    const DocFormState& form, const CAS::Text& id, const CAS::Text& file)
{
    constexpr std::size_t mostOfOneName = 100;
    if (!form.getWorkflowText("submissionId").isEmpty())
        return {};
    const std::vector<std::string> formerNames = listFormerNames(form, id);
    for (const std::string& former : formerNames) {
        const CAS::Text name = CAS::Text::fromUTF8(former);
        if (const PDFileSpec row = FindResponse(dataSet_, name);
            PDModel.isEmbeddedFileValid(row) && compareNames(file, row) != Naming::other)
            return {name};
    }
    const auto [words, numbers] = listEntries(form.getPDDoc());
    if (words.empty() || words.front().first == Atom::none)
        return {};
    const auto countUnchanged = [&](const Texts& texts, PDFileSpec row) {
        return std::ranges::count_if(
            texts, [&](const auto& text) { return isUnchanged(text, row); });
    };
    // People who share a first name or a surname are told apart by the other.
    const bool isHalfName
        = words.size() > 1 && words.front().second.units().find(u' ') == std::u16string_view::npos;
    Former nearest;
    std::tuple<std::ptrdiff_t, Naming, std::ptrdiff_t> most;
    // Most forms begin with the name of who fills them in, and some with that of his club.
    const std::vector<CAS::Text>& ofName = findWithText(words.front().first, words.front().second);
    for (const CAS::Text& name : ofName | std::views::reverse | std::views::take(mostOfOneName)) {
        const PDFileSpec row = FindResponse(dataSet_, name);
        const std::ptrdiff_t unchanged = countUnchanged(words, row);
        if (2 * unchanged < std::ssize(words))
            continue;
        if (isMadeFrom(formerNames, name, row))
            return {name};
        if (isHalfName && !isUnchanged(words[1], row))
            continue;
        const Naming naming = compareNames(file, row);
        // Of one village, several people may share most words.
        if (naming == Naming::other && unchanged < std::ssize(words))
            continue;
        const std::tuple own{unchanged, naming, countUnchanged(numbers, row)};
        if (!nearest.name.isEmpty() && own <= most)
            continue;
        most = own;
        // One that was begun anew tells of the blank form that it was made from that.
        const bool tellsNothing = formerNames.size() == 1;
        nearest
            = {name, naming != Naming::other && tellsNothing ? Former::likely : Former::possible};
    }
    return nearest;
}

bool CorrectedAnswers::isOfSomebodyElse(PDDoc form, PDFileSpec response)
{
    const Texts words = listEntries(form).words;
    const auto isSame = [&](const auto& text) { return isUnchanged(text, response); };
    return words.size() > 1 && !isSame(words.front())
        && 2 * std::ranges::count_if(words, isSame) < std::ssize(words);
}

CAS::Text CorrectedAnswers::findPerson(PDDoc form, PDFileSpec response)
{
    const Texts words = listEntries(form).words;
    return words.empty() ? CAS::Text{} : textIn(response, words.front().first);
}

const std::vector<CAS::Text>& CorrectedAnswers::findWithText(Atom column, const CAS::Text& text)
{
    const auto [responses, isNew] = responses_.try_emplace(column);
    if (isNew)
        for (const CAS::Text& name : ListResponses(dataSet_))
            responses->second[folded(textIn(FindResponse(dataSet_, name), column))].push_back(name);
    return responses->second[folded(text)];
}

void CorrectedAnswers::add(const CAS::Text& response)
{
    for (auto& [column, responses] : responses_)
        responses[folded(textIn(FindResponse(dataSet_, response), column))].push_back(response);
}
