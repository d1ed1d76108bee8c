#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/formdata/form_of_data.h"
#include "forms/document/formdata/import/xml_records.h"
#include "forms/document/formdata/spreadsheet/fitting_forms.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/blank_form.h"
#include "forms/document/workflow/datasets/compiling.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/response_data.h"
#include "forms/document/workflow/manager/sent_forms.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/files/file.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/pdf/cut_off.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/messages.h"
#include "forms/util/screen/progress.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/layout_time.h"
#include "pellumo/api/packed_data.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/portfolios.h"
#include "pellumo/api/xfa.h"
#include "system/work_limit.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <limits>
#include <map>
#include <optional>
#include <ranges>
#include <span>
#include <utility>
#include <vector>

// Responses come from people whom nobody knows: of their data only values are taken.

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::int32_t noData = errGeneral; // what the reader of data says of other files

// The copy of a server's file is made when that is fetched, and has the time of the file itself.
struct CopyTimes {
    explicit CopyTimes(const CAS::Path& copy)
    {
        FileInfo info;
        copy.getItemInfo(info);
        fetched = info.hasCreationTime ? info.creationTime : info.modificationTime;
        // The server's clock may be wrong, but not by what lies ahead.
        const bool isAhead = ToAnswerTime(info.modificationTime) > ToAnswerTime(fetched);
        put = isAhead ? fetched : info.modificationTime;
    }

    HostTimeRec fetched, put;
};

// Only XFDF names the form.
FormIdentity identityIn(const CAS::Path& data)
{
    const OwnedFDF fdf{GetInputKind(data) == InputKind::xfdf
            ? XFA.convertXMLFileToPDFTree(data.fileSystem(), data.handle())
            : nullptr};
    return fdf ? GetIdentityOfNamedForm(RequireFDFDict(fdf.get())) : FormIdentity{};
}

// Somebody may still be copying it to where it lies. After an hour nobody is.
bool mayBeOnItsWay(const CAS::Path& copy, const HostTimeRec& since)
{
    constexpr std::int32_t anHour = 60 * 60;
    CAS::Time now;
    now.setToNow();
    return IsCutOff(copy) && CAS::TimeSpan::between(now, CAS::Time{since}).getValue() < anHour;
}

bool isLackOfMeans(std::int32_t error)
{
    return error == errTakesTooLong || error == errDecodesTooLarge || error == errOutOfMemory;
}

bool isEmpty(const CAS::Path& copy)
{
    FileInfo file;
    return copy.getItemInfo(file) && file.exists && file.fileSize == 0;
}

// "day_distributed_Ann.pdf", of a file that its sender's viewer has named after the submission.
CAS::Text nameArrivedFile(const CAS::Text& dataName, const CAS::Text& respondent)
{
    constexpr std::size_t sizeOfId = 32; // at least
    std::string name = dataName.utf8();
    name.resize(std::min(name.rfind('.'), name.size()));
    const std::size_t end = std::min(name.rfind('_'), name.size());
    if (respondent.isEmpty() && name.size() < end + 1 + sizeOfId) // somebody has named it himself
        return CAS::Text::fromUTF8(name + ".pdf");
    name.resize(end);
    CAS::Text whole = CAS::Text::fromUTF8(name);
    whole.append(MakeUIStringText(IDS_SHAREDWF_UNDERLINE));
    whole.append(respondent.isEmpty() ? MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER) : respondent);
    CheckFileNameChars(whole, true);
    // No name may be longer than file systems take.
    std::string bytes = whole.utf8();
    for (constexpr std::size_t longest = 200; bytes.size() > longest;)
        while ((bytes.back() & 0xC0) == 0x80 || bytes.size() > longest)
            bytes.pop_back();
    whole.setFromUTF8(bytes + ".pdf");
    return whole;
}

// What is known of the files that had to stay in the folder, as long as nobody changes them. Those
// that can't be read, or not in time, would take their time again whenever the response file is
// opened; all others are tried again, for the person may have decided on them.
class RefusedFiles {
public:
    explicit RefusedFiles(CAS::Text workflowId)
        : workflowId_{std::move(workflowId)}
    {
        const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId_);
        const CAS::Cab known = record.handle() ? record.getCab(refusedFilesInRecord) : CAS::Cab{};
        for (const std::string& file : CollectCabKeys(known.handle()))
            known_[file] = known.getInt(file.c_str(), 0);
    }

    // With what error; 0 for all others.
    std::int32_t find(const ArrivedResponse& response) const
    {
        const auto found = known_.find(keyOf(response));
        return found == known_.end() ? 0 : found->second;
    }

    bool wasTried(const ArrivedResponse& response) const
    {
        return known_.contains(keyOf(response));
    }

    // One that had not all memory may lack only what others have taken.
    void note(const ArrivedResponse& response, std::int32_t error, bool hadAllMemory = false)
    {
        // Data may lack a form that can be read, which somebody may put there yet.
        const bool lasts = error == errTakesTooLong || error == errDecodesTooLarge
            || (error == errUnreadableDoc && IsReturnedForm(response.name))
            || (error == noData && !IsReturnedForm(response.name) && IsDataCutOff(response.path))
            || (error == errOutOfMemory && hadAllMemory);
        if (!lasts || find(response))
            return;
        known_[keyOf(response)] = error;
        unsaved_[keyOf(response)] = error;
        // Not at each: there may be thousands.
        if (Clock::now() > lastSaving_ + std::chrono::seconds{1})
            save();
    }

    void noteTried(const ArrivedResponse& response)
    {
        if (!wasTried(response))
            unsaved_.emplace(keyOf(response), 0);
    }

    void save()
    {
        if (unsaved_.empty())
            return;
        tryHost([&] { // on a full disk they are read again
            const WorkflowStoreLock lock;
            CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId_);
            if (!record.handle())
                return;
            CAS::Cab files = GetOrCreateCab(record, refusedFilesInRecord);
            for (const auto& [file, error] : unsaved_)
                files.putInt(file, error);
            GetWorkflowStore().commitStore();
        });
        unsaved_.clear();
        lastSaving_ = Clock::now();
    }

private:
    static std::string keyOf(const ArrivedResponse& response)
    {
        FileInfo file;
        response.path.getItemInfo(file);
        return IdOfResponse(response.name) + '-' + std::to_string(file.fileSize) + '-'
            + std::to_string(ToAnswerTime(file.modificationTime));
    }

    const CAS::Text workflowId_;
    std::map<std::string, std::int32_t> known_, unsaved_;
    Clock::time_point lastSaving_;
};

class Importer {
public:
    Importer(DocFormState& dataSet, Clock::time_point end)
        : dataSet_{dataSet}
        , end_{end}
        , compiler_{dataSet}
    {
    }

    // False when it isn't in the data set afterwards, for a reason that is reported. Raises
    // errTakesTooLong for a form that isn't read in that time of the processor.
    bool add(const ArrivedResponse& response, std::chrono::seconds longestReading)
    {
        longestReading_ = longestReading;
        const std::string name = response.name.utf8();
        const std::string extension = name.substr(std::min(name.rfind('.'), name.size()));
        const bool isForm = IsReturnedForm(response.name);
        if (isForm || extension == ".xfdf" || extension == ".XFDF" || extension == ".xml"
            || extension == ".XML") {
            // Another program that gathers takes the file away at any time, once it has it in the
            // data set.
            const CopyTimes times{response.path};
            received_ = times.put;
            FileInfo arrived;
            response.path.getItemInfo(arrived);
            size_ = arrived.fileSize;
            if (isEmpty(response.path)) {
                CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/AddToDataSet/Empty");
                message.replaceCString("%1", NameInMessage(response.name));
                reports().add(message);
                return false;
            }
            if (response.known.empty() && !hasRoomFor(response)) {
                CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/AddToDataSet/NoRoom");
                message.replaceCString("%1", NameInMessage(response.name));
                reports().add(message);
                return false;
            }
            if (isForm && response.known.empty() && mayBeOnItsWay(response.path, received_)) {
                CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/AddToDataSet/OnItsWay");
                message.replaceCString("%1", NameInMessage(response.name));
                reports().add(message);
                return false;
            }
            if (!isForm && IsDataCutOff(response.path))
                raiseHostError(noData);
            TempFilePath copy;
            CAS::Text own = response.name; // by which the person is asked for its password
            CheckFileNameChars(own, true);
            copyTo(copy, response.path, own);
            file_ = {.name = response.name,
                .digest = DigestFolderFile(copy.path()),
                .seen = ToAnswerTime(times.fetched)};
            if (!response.known.empty()) {
                compiler_.noteKnownFile(file_, response.known);
                return true;
            }
            if (!isForm)
                return addAnswers(response.name, copy.path());
            return addForm(response.name, copy.path());
        }
        CAS::Text message = NameInMessage(response.name);
        message.append(CAS::Text::fromBytes(": "));
        message.append(MakeMessageWith(IDS_ERROR_UNSUPPORTED_DATA_FORMAT_IN_DATASET,
            CAS::Text::fromUTF8(extension.substr(extension.empty() ? 0 : 1))));
        reports().add(message);
        return false;
    }

    // Whether the last one has more answers than there was time for. The next opening goes on.
    bool isUnfinished() { return std::exchange(isUnfinished_, false); }
    // Whether the last one is data for which no form here has a place.
    bool lacksForm() { return std::exchange(lacksForm_, false); }
    // From now on, such data are read as by the answers of other forms that the person has taken
    // in.
    void useFormsOfAnswers()
    {
        usesAnswers_ = true;
        for (const CAS::Path& path : ListResponsesOfOtherForms(dataSet_.getPDDoc()))
            tryHost([&] { listFormsBeside().fitting.add(FormFile{path}.get(), path); });
    }

    bool hasRoomFor(const ArrivedResponse& response) const
    {
        FileInfo file;
        return !response.path.getItemInfo(file) || compiler_.hasRoomFor(file.fileSize);
    }

    bool save() { return compiler_.save(); }
    InputReports& reports() { return compiler_.reports; }
    std::int32_t count = 0; // of those that are new

private:
    static void copyTo(TempFilePath& target, const CAS::Path& path, const CAS::Text& name)
    {
        if (const std::int32_t error = target.createEmpty(name))
            raiseHostError(error);
        CAS::File source, copy;
        source.open(path, fileOpenRead);
        copy.open(target.path(), fileOpenRead | fileOpenWrite | fileOpenCreate);
        if (!CAS::File::copyContents(source, copy))
            raiseHostError(errFile);
        copy.close();
    }

    bool addForm(const CAS::Text& name, const CAS::Path& path)
    {
        CAS::Text respondent;
        {
            const FormFile form{path};
            if (const DocFormState* state = stateOf(form.get()))
                respondent = state->getWorkflowText("respondentName");
            std::int32_t error = 0;
            readInTime(
                [&] { error = StopErrors([&] { NoteOwnValues(form.get(), name, reports()); }); });
            if (error == errFileTooLarge)
                raiseHostError(error);
        }
        TempFilePath named;
        copyTo(named, path, nameArrivedFile(name, respondent));
        return compile(named, respondent.isEmpty() ? name : CAS::Text{});
    }

    // The file goes with its collection, and may be the only one that has what a form lacks.
    static void attach(PDDoc form, const CAS::Text& name, const CAS::Path& path)
    {
        CAS::File file;
        file.open(path, fileOpenRead);
        const ScopedPermissionGrant grant{form, permissionDocument, modifyOperation};
        if (!PutEmbeddedFile(form, FormString::fromText(name.handle()),
                PDModel.getEmbeddedFileCosObj(PDModel.newEmbeddedFile(
                    PDModel.getCosDoc(form), file.handle(), "FlateDecode"_atom))))
            raiseHostError(errGeneral);
    }

    // XML may have those of several people, each of which is known by its bytes: a database writes
    // the former ones again beside the new ones.
    bool addAnswers(const CAS::Text& name, const CAS::Path& path)
    {
        xqDocument data;
        std::vector<XMLRecord> answers;
        if (GetInputKind(path) == InputKind::xml
            && ReadResponseProperties(path).getText("submissionId").isEmpty())
            StopErrors([&] {
                CAS::File file;
                file.open(path, fileOpenRead);
                data = LoadInputXML(file);
                answers = ListXMLAnswers(data->getDocumentElement());
            });
        if (answers.size() < 2)
            return addData(name, path);
        const FolderFile whole = file_;
        const std::string title = name.utf8().substr(0, name.utf8().rfind('.'));
        std::map<std::string, int> equalOnes;
        bool areThere = true, needsTime = false;
        for (std::size_t i = 0; i < answers.size(); ++i) {
            const CAS::Text own = CAS::Text::fromUTF8(title + "#" + std::to_string(i + 1) + ".xml");
            const std::string text = GetElementText(*data, *answers[i].data);
            size_ = text.size();
            TempFilePath copy;
            if (const std::int32_t failure = copy.createEmpty(own))
                raiseHostError(failure);
            CAS::File file;
            file.open(copy.path(), fileOpenRead | fileOpenWrite);
            WriteAllBytes(file, text);
            file.close();
            file_ = {.digest = DigestFolderFile(copy.path()), .seen = whole.seen};
            file_.name = CAS::Text::fromUTF8(
                name.utf8() + "#" + file_.digest + "-" + std::to_string(++equalOnes[file_.digest]));
            if (const auto known = parts_.find(file_.name.utf8()); known != parts_.end()) {
                areThere = areThere && known->second;
                continue;
            }
            if (compiler_.hasTaken(file_))
                continue;
            if (Clock::now() > end_) {
                isUnfinished_ = true;
                return false;
            }
            bool isThere = false;
            const std::int32_t failure = tryHost([&] { isThere = addData(own, copy.path()); });
            if (lacksForm_)
                return false;
            areThere = areThere && isThere;
            if (failure == errTakesTooLong) {
                needsTime = true;
                continue;
            }
            parts_.emplace(file_.name.utf8(), isThere);
            if (failure)
                reports().addFailure(own, failure);
        }
        if (needsTime)
            raiseHostError(errTakesTooLong);
        if (areThere)
            compiler_.noteKnownFile(whole, IdOfResponse(file_.name));
        return areThere;
    }

    bool addData(const CAS::Text& name, const CAS::Path& path)
    {
        const CAS::Cab properties = ReadResponseProperties(path);
        const CAS::Text sentFor = properties.getText("workflowId");
        const FormOfData theirs = findFormOf(path, sentFor);
        if (lacksForm_)
            return false;
        BlankForm& blank = theirs.form;
        const bool lacksScripts = properties.getText("withoutScripts").utf8() == "true";
        FilledInData data;
        const std::int32_t error = tryHost([&] {
            readInTime([&] {
                data = blank.fillIn(path, lacksScripts && !theirs.missing, theirs.undecided);
            });
        });
        // An XFA form takes no data that have nothing of its names.
        const std::string missing
            = error && theirs.missing && !isLackOfMeans(error) ? identityIn(path).file : "";
        if (error && missing.empty())
            raiseHostError(error);
        if (error) {
            CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/AddToDataSet/MissingForm");
            message.fillIn({NameInMessage(name), NameInMessage(CAS::Text::fromUTF8(missing))});
            reports().add(message);
            return false;
        }
        if (!data.leftOut.isEmpty() && theirs.missing && !usesAnswers_) {
            lacksForm_ = true;
            return false;
        }
        CAS::Text leftOut;
        if (!data.leftOut.isEmpty()) {
            leftOut = NameInMessage(name);
            leftOut.append(CAS::Text::fromBytes(": "));
            leftOut.append(data.leftOut);
            if (!data.isWhole) {
                attach(blank.get(), name, path);
                leftOut.append(CAS::Text::fromChar(' '));
                leftOut.append(MakeUIStringTextByKey("$$$/Dialogs/AddToDataSet/Attached"));
            }
        }
        reports().addValues("ImportData/SharedCodes", name, data.shared);
        reports().addValues("InputReports/Begun", name, data.begun);
        if (!theirs.missing) // or all that is uncertain is told below
            reports().addValues("ImportData/Uncertain", name, data.uncertain);
        reports().addValues("InputReports/Undecided", name, theirs.undecided);
        CAS::Cab record = stateOf(blank.get())->copyWorkflowRecord();
        record.putInt("state", WorkflowState::keptResponse);
        for (const char* key : {"respondent", "respondentName", "submissionId", "submissionTime",
                 "submissionDate", "documentId"})
            record.putText(key, properties.getText(key));
        if (!sentFor.isEmpty())
            record.putText("workflowId", sentFor);
        record.putBool("withoutScripts", lacksScripts);
        stateOf(blank.get())->storeWorkflowRecord(record, false);
        const CAS::Text respondent = properties.getText("respondentName");
        TempFilePath filled;
        if (const std::int32_t error
            = filled.saveDoc(blank.get(), nameArrivedFile(name, respondent)))
            raiseHostError(error);
        const bool isThere = compile(filled, respondent.isEmpty() ? name : CAS::Text{}, &data,
            theirs.missing != nullptr,
            data.isOfOtherForm ? theirs.marks : std::set<std::u16string>{}, theirs.undecided);
        if (isThere && !leftOut.isEmpty())
            reports().add(leftOut);
        if (isThere && theirs.missing)
            tryHost([&] { // it is there all the same
                const UncertainAnswers uncertain
                    = blank.findUncertain(path, *theirs.missing, !sentFor.isEmpty());
                if (!theirs.undecided.empty())
                    return;
                reports().addValues("ImportData/OtherChoices", name, uncertain.choices);
                reports().addValues("ImportData/Uncertain", name, uncertain.values);
            });
        return isThere;
    }

    // The form by which data are read: the one in which somebody has filled them in, as if he had
    // sent that, or without it the data set's own.
    struct FormOfData {
        BlankForm& form;
        std::unique_ptr<SourceForm> missing; // null where theirs is known
        std::vector<XFAOwnValue> undecided; // what another form would read otherwise
        std::set<std::u16string> marks; // of the missing one, by which its other answers are known
    };

    FormOfData findFormOf(const CAS::Path& data, const CAS::Text& sentFor)
    {
        if (!blank_)
            blank_ = std::make_unique<BlankForm>(dataSet_.getPDDoc());
        const CAS::Text collection = GetPlainWorkflowId(sentFor);
        if (!collection.isEmpty()
            && collection.compare(GetPlainWorkflowId(dataSet_.getWorkflowText("workflowId"))) == 0)
            return {*blank_};
        FormIdentity named = identityIn(data);
        const bool isNamed = !collection.isEmpty() || !named.id.empty() || !named.file.empty();
        FittingForms::Found fitting = isNamed && !(usesAnswers_ && collection.isEmpty())
            ? FittingForms::Found{}
            : findFittingForm(data);
        const std::string key = collection.utf8() + '/' + named.id + named.copy + named.file
            + fitting.file.toPathString();
        const auto findSource = [&] {
            return std::make_unique<SourceForm>(
                named, GetPathOfDocument(dataSet_.getPDDoc()), blank_->get());
        };
        if (const auto known = others_.find(key); known != others_.end())
            return {known->second, doubted_.contains(key) ? findSource() : nullptr,
                std::move(fitting.undecided)};
        constexpr std::size_t mostForms = 10;
        if (others_.size() == mostForms)
            others_.clear();
        BlankForm* form = nullptr;
        const auto keep
            = [&](PDDoc found) { form = &others_.try_emplace(key, found).first->second; };
        if (const CAS::Path sent = collection.isEmpty() ? CAS::Path{} : PlaceOfSentForm(collection);
            sent.hasPath() && sent.isFile())
            tryHost([&] { keep(FormFile{sent}.get()); });
        if (form)
            return {*form};
        // Strangers may name any file of this machine. Their form lies beside the response file, or
        // was sent out from here.
        named.address = CAS::Text::fromUTF8(named.file);
        auto source = findSource();
        const CAS::Path own
            = fitting.file.hasPath() ? fitting.file : findFormBeside(named, *source);
        bool isSameCopy = false;
        if (own.hasPath())
            tryHost([&] {
                const FormFile file{own};
                isSameCopy = GetFormIdentity(file.get()).copy == named.copy;
                keep(file.get());
            });
        else if (source->get() && !source->isOtherVersion())
            tryHost([&] { keep(source->get()); });
        // Some programs that change a price leave both identifiers. Then the name alone says that
        // the data may be of last year's form, whose totals stay.
        if (form && isSameCopy && !fitting.file.hasPath() && !named.file.empty()
            && GetFileName(own).utf8() != named.file) {
            doubted_.insert(key);
            return {*form, std::move(source)};
        }
        if (form)
            return {*form, nullptr, std::move(fitting.undecided)};
        const std::string name = !collection.isEmpty() ? collection.utf8()
            : named.id.empty()                         ? named.file
                                                       : named.id + named.lists;
        std::set<std::u16string> marks;
        if (name.empty())
            marks = std::move(fitting.fields);
        marks.emplace(name.begin(), name.end());
        return {*blank_, std::move(source), std::move(fitting.undecided), std::move(marks)};
    }

    using KnownForms = std::vector<std::pair<CAS::Path, FormIdentity>>;
    struct FormsBeside { // the response file, and what else the person has sent out
        KnownForms identities;
        FittingForms fitting;
    };

    FormsBeside& listFormsBeside()
    {
        if (beside_)
            return *beside_;
        beside_.emplace(FormsBeside{.fitting = {dataSet_.getPDDoc(), blank_->get()}});
        const CAS::Text own = GetPlainWorkflowId(dataSet_.getWorkflowText("workflowId"));
        const auto add = [&](const CAS::Path& path) {
            const FormFile form{PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true)};
            const DocFormState& state = *stateOf(form.get());
            const CAS::Text collection = GetPlainWorkflowId(state.getWorkflowText("workflowId"));
            const std::uint32_t kind = state.getWorkflowState();
            if (kind == WorkflowState::dataSet || kind == WorkflowState::archive
                || (!collection.isEmpty() && collection.compare(own) == 0))
                return;
            beside_->identities.emplace_back(path, GetFormIdentity(form.get()));
            // Those that went out for another collection belong to that, unless data name them.
            if (collection.isEmpty())
                beside_->fitting.add(form.get(), path);
        };
        for (const CAS::Path& path : ListPDFsBeside(GetPathOfDocument(dataSet_.getPDDoc())))
            tryHost([&] { add(path); });
        if (const CAS::Path sent = PlaceOfSentForm(own); sent.hasPath())
            for (const CAS::Path& path : ListPDFsBeside(sent))
                tryHost([&] { add(path); });
        return *beside_;
    }

    // For data that name none.
    FittingForms::Found findFittingForm(const CAS::Path& data)
    {
        FittingForms::Found found = listFormsBeside().fitting.find(data);
        lacksForm_ = found.isJoined && !usesAnswers_; // an answer may be of their own
        return found;
    }

    // Copies that people download have other names, and what a form's button sends has none.
    CAS::Path findFormBeside(const FormIdentity& named, const SourceForm& source)
    {
        if (named.id.empty() || source.isSameCopy())
            return {};
        // Forms that were made from one letter have its identifier, too.
        const auto find = [&](const KnownForms& forms, std::string FormIdentity::*mark) {
            const auto found = std::ranges::find_if(forms, [&](const auto& each) {
                const FormIdentity& form = each.second;
                return named.id == form.id && !(named.*mark).empty() && named.*mark == form.*mark
                    && (named.lists.empty() || named.lists == form.lists);
            });
            return found == forms.end() ? CAS::Path{} : found->first;
        };
        const KnownForms& beside = listFormsBeside().identities;
        const CAS::Path copy = find(beside, &FormIdentity::copy);
        if (copy.hasPath() || !source.isOtherVersion())
            return copy;
        const CAS::Path version = find(beside, &FormIdentity::lists);
        return version.hasPath() ? version : find(listOtherAnswers(), &FormIdentity::lists);
    }

    // What somebody has taken in of another form is that form, too.
    const KnownForms& listOtherAnswers()
    {
        if (std::exchange(areAnswersListed_, true))
            return answers_;
        for (const CAS::Path& path : ListResponsesOfOtherForms(dataSet_.getPDDoc()))
            if (seenAnswers_.insert(path.toPathString()).second)
                tryHost(
                    [&] { answers_.emplace_back(path, GetFormIdentity(FormFile{path}.get())); });
        return answers_;
    }

    // The name of a file that its sender has chosen tells more than ours.
    bool compile(const TempFilePath& file, const CAS::Text& shownName,
        const FilledInData* data = nullptr, bool lacksItsForm = false,
        std::set<std::u16string> otherForm = {}, const std::vector<XFAOwnValue>& undecided = {})
    {
        const FormFile form{file.path()};
        const DayOfAnswer day{form.get(), received_};
        readInTime([&] { LoadReturnedForm(form.get()); });
        AddedResponse added{.name = file_.name,
            .received = received_,
            .file = file_,
            .shownName = shownName,
            .isExport = data && stateOf(form.get())->getWorkflowText("submissionId").isEmpty(),
            .lacksItsForm = lacksItsForm,
            .ownTotals = data ? data->ownTotals : std::set<CAS::Text, TextOrder>{},
            .otherForm = std::move(otherForm),
            .size = size_};
        for (const XFAOwnValue& entry : undecided)
            added.undecided.insert(entry.field);
        const AddResult result = compiler_.add(*stateOf(form.get()), added);
        count += result == AddResult::added;
        areAnswersListed_ = areAnswersListed_ && data;
        return result != AddResult::refused;
    }

    template <class Read> void readInTime(Read&& read) const
    {
        const os::WorkLimit limit{longestReading_, size_};
        const std::int32_t error = tryHost(read);
        if (error || limit.isTimeUp())
            raiseHostError(limit.isTimeUp() ? errTakesTooLong : error);
    }

    static DocFormState* stateOf(PDDoc document)
    {
        DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
        if (!state)
            raiseHostError(errGeneral);
        return state;
    }

    DocFormState& dataSet_;
    const Clock::time_point end_;
    ResponseCompiler compiler_;
    HostTimeRec received_; // of the response that is being added
    std::uint64_t size_ = 0; // of its file
    std::chrono::seconds longestReading_{};
    FolderFile file_;
    std::unique_ptr<BlankForm> blank_; // null until there is data without its form
    std::map<std::string, BlankForm> others_; // by what data say of their form
    std::set<std::string> doubted_; // of these, forms that may have other prices than the data
    std::optional<FormsBeside> beside_; // null until data ask for their form
    KnownForms answers_; // of other forms, in the data set
    std::set<std::string> seenAnswers_;
    bool areAnswersListed_ = false; // until another form comes in
    bool lacksForm_ = false, usesAnswers_ = false;
    std::map<std::string, bool> parts_; // of files with several answers; whether they are there
    bool isUnfinished_ = false;
};

// Folders list them in any order. Forms from other programs don't say when they were sent, but
// their files when they were put there.
// After `end` nobody reads that any more: the others come behind them.
std::vector<ArrivedResponse> inOrderOfSending(const std::vector<ArrivedResponse>& responses,
    const Importer& importer, RefusedFiles& refused, Clock::time_point end)
{
    std::vector<std::pair<std::int32_t, ArrivedResponse>> timed;
    for (const ArrivedResponse& response : responses) {
        std::int32_t time = std::numeric_limits<std::int32_t>::max();
        const std::int32_t error = tryHost([&] {
            if (Clock::now() > end)
                return;
            const HostTimeRec put = CopyTimes{response.path}.put;
            time = ToAnswerTime(put);
            if (refused.find(response) || isEmpty(response.path) || !importer.hasRoomFor(response)
                || (IsReturnedForm(response.name) && mayBeOnItsWay(response.path, put)))
                return;
            CAS::Text date;
            if (!IsReturnedForm(response.name))
                date = ReadResponseProperties(response.path).getText("submissionDate");
            else if (const FormFile form{PDModel.openDoc(
                         response.path.handle(), response.path.fileSystem(), nullptr, true)};
                     const DocFormState* state
                     = GetOpenDocuments().getDocStateForDocument(form.get())) {
                if (IsOutOfProportion(form.get()))
                    raiseHostError(errDecodesTooLarge);
                date = IsAsSent(*state) ? state->getWorkflowText("submissionDate") : CAS::Text{};
            }
            if (date.isEmpty())
                return;
            CAS::Time sent;
            sent.setFromString(date.utf8().c_str());
            time = ToAnswerTime(sent.getRecord());
        });
        refused.note(response, error);
        timed.emplace_back(time, response);
    }
    std::ranges::stable_sort(timed, {}, &std::pair<std::int32_t, ArrivedResponse>::first);
    std::vector<ArrivedResponse> sorted;
    for (auto& [time, response] : timed)
        sorted.push_back(std::move(response));
    return sorted;
}

// They are the quickest, mostly. Those that were tried before stay behind the others.
void putSmallFirst(std::span<ArrivedResponse> responses, const RefusedFiles& refused)
{
    std::vector<std::pair<std::uint64_t, ArrivedResponse>> sized;
    for (ArrivedResponse& response : responses) {
        FileInfo file;
        const bool isLast = refused.wasTried(response) || !response.path.getItemInfo(file);
        sized.emplace_back(isLast ? std::numeric_limits<std::uint64_t>::max() : file.fileSize,
            std::move(response));
    }
    std::ranges::stable_sort(sized, {}, &std::pair<std::uint64_t, ArrivedResponse>::first);
    std::ranges::move(sized | std::views::values, responses.begin());
}

}

ImportedResponses ImportArrivedResponses(DocFormState& dataSet,
    const std::vector<ArrivedResponse>& responses, std::chrono::seconds longest)
{
    const Clock::time_point begin = Clock::now();
    ImportedResponses imported;
    if (!MayAddResponses(dataSet.getPDDoc())) {
        ShowAlertByCode(dataSet.getViewDoc(), IDS_AUTERC_PERMISSION_DENIED);
        return imported;
    }
    Importer importer{dataSet, begin + longest};
    RefusedFiles refused{dataSet.getWorkflowText("workflowId")};
    Progress progress{static_cast<std::int32_t>(responses.size()), IDS_SHAREDWF_IMPORTING_DATA};
    std::vector<ArrivedResponse> sorted
        = inOrderOfSending(responses, importer, refused, begin + longest / 2);
    // Those that only wait, for an answer to a question, take their time again at each opening. So
    // that they keep no others out, they come last.
    std::ranges::stable_partition(
        sorted, [&](const ArrivedResponse& response) { return !refused.wasTried(response); });
    constexpr std::clock_t longestInVain = std::clock_t{30} * CLOCKS_PER_SEC;
    std::clock_t inVain = 0;
    // One that takes longer is read when the others are in: somebody may have sent many that each
    // take a minute. All answers to a very large form take long, and then none waits for others.
    constexpr std::clock_t longestInShortTries = std::clock_t{10} * CLOCKS_PER_SEC;
    std::clock_t inShortTries = 0;
    std::chrono::seconds longestReading{1};
    std::vector<ArrivedResponse> withoutForm, slow;
    const auto leaveUnread = [&](const ArrivedResponse& response) {
        imported.waiting.push_back(response.name);
        ++imported.unread;
    };
    const auto add = [&](const ArrivedResponse& response) {
        bool isThere = false;
        std::int32_t error = refused.find(response);
        if (!error && (inVain > longestInVain || Clock::now() > begin + longest))
            return leaveUnread(response);
        const std::chrono::seconds time
            = refused.wasTried(response) ? longestLayout : longestReading;
        const std::clock_t start = std::clock();
        const bool hasAllMemory = os::hasWholeGrowth();
        if (!error) {
            ESHFT.beginAnswerOfStranger();
            error = tryHost([&] { isThere = importer.add(response, time); });
            if (ESHFT.endAnswerOfStranger() && isThere) {
                CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/InputReports/Stopped");
                message.replaceCString("%1", NameInMessage(response.name));
                importer.reports().add(message);
            }
        }
        if (importer.isUnfinished())
            return leaveUnread(response);
        if (importer.lacksForm())
            return withoutForm.push_back(response);
        if (error == errTakesTooLong && !refused.find(response) && time < longestLayout) {
            inShortTries += std::clock() - start;
            if (inShortTries > longestInShortTries)
                longestReading = longestLayout;
            return slow.push_back(response);
        }
        // One whose file has gone is in the data set: another program has been quicker.
        if (isThere || (error && !response.path.isFile()))
            return;
        inVain += std::clock() - start;
        imported.waiting.push_back(response.name);
        refused.note(response, error, hasAllMemory);
        refused.noteTried(response);
        if (error)
            importer.reports().addFailure(response.name, error);
    };
    bool areSmallFirst = false;
    for (std::size_t i = 0; i < sorted.size(); ++i) {
        progress.report(static_cast<std::int32_t>(i),
            MakeMessageWith(IDS_SHAREDWF_IMPORTING_DATA, sorted[i].name));
        add(sorted[i]);
        if (!slow.empty() && !std::exchange(areSmallFirst, true))
            putSmallFirst(std::span{sorted}.subspan(i + 1), refused);
    }
    if (!withoutForm.empty()) // which may have come with them
        importer.useFormsOfAnswers();
    std::ranges::for_each(std::exchange(withoutForm, {}), add);
    longestReading = longestLayout;
    for (const ArrivedResponse& response : std::exchange(slow, {})) {
        refused.noteTried(response); // so that it has all its time when it is read next
        Clock::now() < begin + longest / 2 ? add(response) : leaveUnread(response);
    }
    refused.save();
    imported.count = importer.count;
    imported.areSaved = importer.save();
    importer.reports().tell(dataSet.getViewDoc());
    return imported;
}
