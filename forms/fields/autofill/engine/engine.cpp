/*
 * Keeps a model in memory, the open forms that refer to it and a data file in step. A suggestion
 * first learns kept values that were replaced, then asks the heuristics; closing a form passes its
 * kept values through learnNews or learn to learnWhole, which writes the form to the file at once
 * or queues it in changes_. storeChanges appends that queue or merges it into a model read afresh
 * from the file, and followDataFile takes over a file that has changed. Where a model read from
 * the file takes over, replaceModel rebuilds the open forms on it, since each is bound to the old
 * one.
 */
#include "forms/fields/autofill/engine/engine.h"

#include "forms/fields/autofill/engine/data_file.h"
#include "system/file_lock.h"
#include "system/replacement.h"

#include <algorithm>
#include <fcntl.h>
#include <fstream>
#include <ranges>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr std::string_view heuristicsSegment = "AutoFillHeuristics";

std::optional<std::string> readFile(const std::filesystem::path& path)
{
    std::error_code error;
    std::ifstream file;
    if (std::filesystem::is_regular_file(path, error))
        file.open(path, std::ios::binary);
    if (!file.is_open())
        return std::nullopt;
    return std::string{std::istreambuf_iterator<char>{file}, {}};
}

// False when the file is damaged. What stands behind the damage can never be read.
bool readStored(AFModel& model, const std::filesystem::path& path)
{
    try {
        if (const std::optional<std::string> text = readFile(path); text && !text->empty())
            ReadAutoFillData(model, *text);
        return true;
    } catch (const std::ios_base::failure&) {
    } catch (const AFError&) {
    }
    return false;
}

void replaceFile(const std::filesystem::path& path, std::string_view text)
{
    const auto file = os::Replacement::begin(path);
    if (!file || !file->append(text) || !file->commit())
        RaiseAutoFillIOFailure();
}

// Makes the file if need be. What replaces it inherits its permissions.
void keepToOwner(const std::filesystem::path& path)
{
    constexpr mode_t ownerOnly = S_IRUSR | S_IWUSR;
    // O_NONBLOCK keeps open from waiting at a pipe, which S_ISREG then turns away. The mode given
    // here only counts for a new file; fchmod sets it on an old one, through the descriptor, so
    // check and change meet the same file.
    const int file = open(path.c_str(), O_RDONLY | O_CREAT | O_NONBLOCK | O_CLOEXEC, ownerOnly);
    if (file < 0)
        RaiseAutoFillIOFailure();
    struct stat status;
    const bool isKept
        = fstat(file, &status) == 0 && S_ISREG(status.st_mode) && fchmod(file, ownerOnly) == 0;
    close(file);
    if (!isKept)
        RaiseAutoFillIOFailure();
}

// The values that were not used for longest go.
void pruneModel(AFModel& model, std::uint64_t limit)
{
    if (model.memoryInUse() <= limit)
        return;
    // Going down to 70 percent leaves room, so that the next few forms don't prune again: above a
    // limit of 1000000, values go until about 700000 are in use.
    const auto target = static_cast<std::uint64_t>(0.7f * static_cast<float>(limit));
    const auto all = model.values() | std::views::values;
    std::vector<AFRef<AFValue>> values{all.begin(), all.end()};
    std::ranges::stable_sort(values, {}, [](const AFValue* value) { return value->lastForm; });
    for (AFRef<AFValue>& value : values) {
        if (model.memoryInUse() <= target)
            break;
        std::exchange(value, nullptr)->forget();
    }
}

}

// Files

void AFEngine::load(std::filesystem::path data, std::filesystem::path heuristics, bool appends)
{
    dataPath_ = std::move(data);
    heuristicsPath_ = std::move(heuristics);
    appends_ = appends;
    // loadHeuristics falls back on defaults, while readData may throw; in this order the
    // heuristics are there even when the data is damaged.
    loadHeuristics();
    readData();
}

void AFEngine::loadHeuristics()
{
    AFHeuristic* const heuristics[] = {&fieldHeuristic_, &typeHeuristic_, &valueHeuristic_};
    try {
        const std::string text = readFile(heuristicsPath_).value_or("") + '\n';
        std::string_view rest = text;
        AFInputSegment segment{rest};
        segment.requireName(heuristicsSegment);
        if (segment.version() != autoFillFormatVersion)
            RaiseAutoFillIOFailure();
        // The order is the one saveHeuristics writes. The failure of one sets all three to their
        // defaults, so read and default settings don't mix.
        for (AFHeuristic* heuristic : heuristics)
            heuristic->read(segment.readNamedSegment());
    } catch (const std::ios_base::failure&) {
        for (AFHeuristic* heuristic : heuristics)
            heuristic->setDefaults();
    }
}

void AFEngine::readData()
{
    // Taken before the reading: if somebody writes in between, the state differs from seen_ next
    // time and followDataFile reads again.
    seen_ = FileState::of(dataPath_);
    try {
        if (const std::optional<std::string> text = readFile(dataPath_))
            ReadAutoFillData(*model_, *text);
    } catch (...) {
        appends_ = false; // what stood behind the damage could never be read
        throw;
    }
}

void AFEngine::saveHeuristics() const
{
    std::string text;
    AFOutputSegment segment{text, heuristicsSegment, autoFillFormatVersion, 3, 4};
    fieldHeuristic_.write(segment);
    typeHeuristic_.write(segment);
    valueHeuristic_.write(segment);
    replaceFile(heuristicsPath_, text);
}

void AFEngine::save()
{
    try {
        if (!heuristicsPath_.empty())
            saveHeuristics();
    } catch (const std::ios_base::failure&) {
        // The defaults will do.
    }
    if (appends_)
        return;
    forms_.clear();
    if (dataPath_.empty())
        return;
    keepToOwner(dataPath_);
    storeChanges();
}

void AFEngine::storeChanges()
{
    if (changes_.empty() || dataPath_.empty())
        return;
    std::error_code error; // which the lock meets, too
    std::filesystem::create_directories(dataPath_.parent_path(), error);
    // The lock lies beside the data file, as that one is replaced while the lock is held.
    const os::FileLock lock{dataPath_.string() + ".lock"};
    if (!lock)
        RaiseAutoFillIOFailure();
    if (appendChanges())
        return;
    keepToOwner(dataPath_);
    auto stored = std::make_unique<AFModel>();
    const bool isWhole = readStored(*stored, dataPath_);
    // The changes are replayed in their order: a value forgotten and then learnt again is there
    // afterwards, one learnt and then forgotten is not.
    for (const Change& change : changes_)
        if (change.isForm)
            ReadAutoFillData(*stored, change.text);
        else if (const auto found = stored->values().find(change.text);
                 found != stored->values().end())
            found->second->forget();
    pruneModel(*stored, memoryLimit_);
    replaceFile(dataPath_, WriteAutoFillData(*stored));
    // Only cleared once the file is replaced; if that raises, the changes wait for the next call.
    changes_.clear();
    written_ = seen_ = FileState::of(dataPath_);
    // After damage the model in memory may hold more than could be read, so it stays.
    if (isWhole)
        replaceModel(std::move(stored));
}

bool AFEngine::followDataFile()
{
    // What can't be stored yet would be missing there.
    if (!changes_.empty() || dataPath_.empty() || appends_)
        return false;
    const std::optional<FileState> now = FileState::of(dataPath_);
    // A file that appeared or vanished counts as changed, too. A vanished one reads as an empty
    // model.
    if (now ? seen_ && seen_->isSame(*now) : !seen_)
        return false;
    seen_ = now;
    auto stored = std::make_unique<AFModel>();
    if (!readStored(*stored, dataPath_))
        return false;
    replaceModel(std::move(stored));
    return true;
}

// The open forms go on in it. What was typed there stays, unless it was known here and isn't any
// more.
void AFEngine::replaceModel(std::unique_ptr<AFModel> stored)
{
    // lastForm tells the two cases apart: a value still at never wasn't learnt yet, so its absence
    // from the file means nothing; any other was there and has been removed.
    const auto dropMissing = [&](AFActiveForm::Values& values) {
        for (std::optional<std::string>& text : values)
            if (text && !stored->values().contains(*text))
                if (const auto known = model_->values().find(*text);
                    known != model_->values().end() && known->second->lastForm != AFValue::never)
                    text.reset();
    };
    struct OpenForm {
        AFFormHandle handle;
        std::vector<std::string> names;
        AFActiveForm::Values values, learnt;
        std::optional<AFActiveForm::Values> kept;
    };
    std::vector<OpenForm> open;
    for (auto& [handle, form] : forms_) {
        OpenForm& copy = open.emplace_back(handle, std::vector<std::string>{}, form.getValues(),
            std::move(form.learnt), std::move(form.kept));
        for (const AFActiveEntry& active : form.entries())
            copy.names.push_back(active.entry().field().name());
        dropMissing(copy.values);
        dropMissing(copy.learnt);
        if (copy.kept)
            dropMissing(*copy.kept);
    }
    forms_.clear();
    model_ = std::move(stored);
    for (OpenForm& copy : open) {
        AFActiveForm& form = forms_.try_emplace(copy.handle, *model_).first->second;
        for (std::size_t index = 0; index < copy.names.size(); ++index)
            form.addField(copy.names[index], copy.values[index]);
        // Nobody else can tell that it was the person who has emptied a field.
        for (std::size_t index = 0; index < copy.names.size(); ++index)
            if (copy.values[index] == "")
                form.setFieldValue(copy.names[index], "");
        form.kept = std::move(copy.kept);
        form.learnt = std::move(copy.learnt);
    }
}

// Reading the file and writing it anew takes the longer the more it holds. So forms only go behind
// that, until the file has doubled.
bool AFEngine::appendChanges()
{
    constexpr off_t alwaysWorthIt = 1 << 16;
    std::string forms;
    for (const Change& change : changes_) {
        if (!change.isForm)
            return false;
        forms += change.text;
    }
    const std::optional<FileState> now = FileState::of(dataPath_);
    // Appending needs the file just as it was written here last; otherwise somebody else may have
    // changed it. With a whole size of 10000 bytes it may grow to 75536, with 200000 to 400000.
    if (!written_ || !now || !written_->isSame(*now)
        || now->size + static_cast<off_t>(forms.size())
            > written_->wholeSize + std::max(written_->wholeSize, alwaysWorthIt))
        return false;
    const int file = open(dataPath_.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC);
    if (file < 0)
        return false;
    const bool isWhole
        = write(file, forms.data(), forms.size()) == static_cast<ssize_t>(forms.size());
    // A short write is cut off again. If that fails, too, written_ is dropped, so that nothing is
    // appended behind the fragment. Either way false sends the caller on to write the file anew.
    if (!isWhole && ftruncate(file, now->size) != 0)
        written_.reset();
    close(file);
    if (isWhole) {
        changes_.clear();
        // of() sets wholeSize to the present size. Keeping the old one holds the limit still;
        // otherwise it would move up with each append.
        const off_t wholeSize = written_->wholeSize;
        if ((written_ = seen_ = FileState::of(dataPath_)))
            written_->wholeSize = wholeSize;
    }
    return isWhole;
}

std::optional<AFEngine::FileState> AFEngine::FileState::of(const std::filesystem::path& path)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0)
        return std::nullopt;
    return FileState{status.st_ino, status.st_size, status.st_mtim, status.st_size};
}

bool AFEngine::FileState::isSame(const FileState& other) const
{
    return inode == other.inode && size == other.size && time.tv_sec == other.time.tv_sec
        && time.tv_nsec == other.time.tv_nsec;
}

void AFEngine::appendForm(const AFActiveForm& form) const
{
    const std::string text = WriteAutoFillForm(form);
    if (text.empty())
        return;
    keepToOwner(dataPath_);
    // The flush brings a failed write to light here; the destructor would swallow it.
    if (!(std::ofstream{dataPath_, std::ios::binary | std::ios::app} << text << std::flush))
        RaiseAutoFillIOFailure();
}

// Forms

AFFormHandle AFEngine::openForm()
{
    return forms_.try_emplace(++lastHandle_, *model_).first->first;
}

AFActiveForm* AFEngine::findForm(AFFormHandle handle)
{
    const auto found = forms_.find(handle);
    return found == forms_.end() ? nullptr : &found->second;
}

void AFEngine::keepForm(AFFormHandle handle)
{
    AFActiveForm* const form = findForm(handle);
    if (!form)
        throw AFError{};
    // Has to come first, as the assignment below overwrites what was kept: when red was kept and
    // blue stands there now, red is learnt here.
    learnReplaced(*form);
    form->kept = form->getValues();
}

void AFEngine::learnReplaced(AFActiveForm& form)
{
    if (!form.kept)
        return;
    const AFActiveForm::Values now = form.getValues();
    AFActiveForm::Values replaced(now.size());
    // kept can be shorter than now when fields were added since. A value that was cleared counts
    // as replaced, too. Moving it out of kept leaves nullopt, so closing doesn't learn it a second
    // time.
    for (std::size_t index = 0; index < form.kept->size(); ++index)
        if (std::optional<std::string>& kept = (*form.kept)[index];
            kept && !kept->empty() && kept != now[index])
            replaced[index] = std::exchange(kept, std::nullopt);
    learnNews(form, std::move(replaced));
}

void AFEngine::learnOpenForm(AFFormHandle handle)
{
    keepForm(handle);
    AFActiveForm& form = *findForm(handle);
    learnNews(form, *form.kept);
    form.learnt = *form.kept;
}

void AFEngine::learnNews(AFActiveForm& form, AFActiveForm::Values values)
{
    const std::size_t known = std::min(values.size(), form.learnt.size());
    // With one field learnt as red and still red, but another changed to blue, only blue is left.
    for (std::size_t index = 0; index < known; ++index)
        if (values[index] == form.learnt[index])
            values[index].reset();
    if (std::ranges::none_of(values, [](const auto& value) { return value && !value->empty(); }))
        return;
    // The news get a form of their own with all the same fields, so that each value keeps its
    // place in the chain.
    AFActiveForm news{*model_};
    for (std::size_t index = 0; index < values.size(); ++index)
        news.addField(form.entries()[index].entry().field().name(), values[index]);
    learn(news);
}

void AFEngine::closeForm(AFFormHandle handle, bool learns)
{
    if (learns)
        keepForm(handle);
    const auto closed = forms_.extract(handle);
    if (!closed)
        throw AFError{};
    AFActiveForm& form = closed.mapped();
    if (!form.kept)
        return;
    if (!form.learnt.empty())
        return learnNews(form, *form.kept);
    // What was typed after the last keeping must not be learnt, so the kept values are put back.
    if (!learns)
        form.setValues(*form.kept);
    learn(form);
}

void AFEngine::learn(AFActiveForm& form)
{
    // What stands between the answers of a vast form would take the room of all others.
    constexpr std::size_t mostFields = 1000;
    // Of 1200 fields with 30 answers, 30 remain; a form with exactly 1000 is learnt as it stands.
    if (form.entries().size() > mostFields) {
        AFActiveForm answers{*model_};
        const AFActiveForm::Values values = form.getValues();
        for (std::size_t index = 0; index < values.size(); ++index)
            if (values[index] && !values[index]->empty() && answers.entries().size() < mostFields)
                answers.addField(form.entries()[index].entry().field().name(), values[index]);
        return learnWhole(answers);
    }
    learnWhole(form);
}

void AFEngine::learnWhole(AFActiveForm& form)
{
    // WriteAutoFillForm writes whatever values the entries have, so guesses have to go before. The
    // text is made before learn, which empties the form, and if appending raises, the model hasn't
    // learnt it either.
    form.dropGuesses();
    if (appends_)
        appendForm(form);
    else if (std::string text = WriteAutoFillForm(form); !text.empty())
        changes_.push_back({true, std::move(text)});
    form.learn();
}

void AFEngine::predict(const AFActiveEntry& active, AFValueCandidates& out)
{
    AFFieldCandidates fields;
    fieldHeuristic_.rankFields({*model_, active.entry().field(), hierarchicalNames_}, fields);
    valueHeuristic_.generate({active, fields, typeHeuristic_.typeDistribution(fields)}, out);
}

std::vector<AFSuggestion> AFEngine::suggest(AFActiveForm& form, std::string_view name)
{
    for (AFActiveForm& open : forms_ | std::views::values)
        learnReplaced(open);
    return form.predictUpTo(name, std::bind_front(&AFEngine::predict, this), hierarchicalNames_);
}

// Forgetting

void AFEngine::forget(AFValue& value)
{
    changes_.push_back({false, value.text()});
    drop(value);
    appends_ = false; // the file still has it
}

void AFEngine::drop(AFValue& value)
{
    // A copy left in kept would be learnt again when its form closes.
    for (AFActiveForm& form : forms_ | std::views::values)
        for (AFActiveForm::Values* values : {form.kept ? &*form.kept : nullptr, &form.learnt})
            if (values)
                std::ranges::replace(*values, std::optional(value.text()), std::nullopt);
    value.forget();
}

void AFEngine::setMemoryLimit(std::uint64_t bytes)
{
    memoryLimit_ = bytes;
    prune();
}

void AFEngine::prune()
{
    std::uint64_t ofOpenForms = 0; // which only stay for a while
    for (const AFActiveForm& form : forms_ | std::views::values)
        ofOpenForms += form.entries().size() * AFModel::chargeOfField;
    // Keeps the sum below from overflowing: with the default limit, which is the maximum, nothing
    // is added.
    ofOpenForms = std::min(ofOpenForms, std::numeric_limits<std::uint64_t>::max() - memoryLimit_);
    // pruneModel checks this too, but appends_ may only be turned off when values really have to
    // go.
    if (model_->memoryInUse() <= memoryLimit_ + ofOpenForms)
        return;
    pruneModel(*model_, memoryLimit_ + ofOpenForms);
    appends_ = false; // the file still has them
}
