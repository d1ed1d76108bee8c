#pragma once

#include "forms/fields/autofill/engine/value_heuristics.h"

#include <filesystem>
#include <limits>
#include <memory>
#include <sys/stat.h>

using AFFormHandle = std::uint64_t; // never 0, and never given twice

// The model, the heuristics that read it, the open forms and the two files. It proposes nothing
// until its heuristics are loaded. Failures are std::ios_base::failure and AFError.
class AFEngine {
public:
    // One that is loaded, or that follows the data file, has another place.
    AFModel& model() { return *model_; }

    // With `appends`, each learnt form is added to the data file, and saving leaves that alone.
    void load(std::filesystem::path data, std::filesystem::path heuristics, bool appends);
    void save(); // unless it appends, the open forms are dropped
    // Brings what was learnt and forgotten here since the last time into the data file, as that is
    // now: other programs of the same person write it, too. Open forms stay open.
    void storeChanges();
    // Takes in what others have learnt and removed there since the last time, and tells whether
    // somebody has written it. It costs next to nothing while the file is the same.
    bool followDataFile();

    AFFormHandle openForm();
    AFActiveForm* findForm(AFFormHandle handle);
    // What stands in the form now is to be learnt when it closes, even if it doesn't learn what is
    // there by then. Kept values that have been replaced are learnt before the next suggestion.
    void keepForm(AFFormHandle handle);
    // Keeps it, too, and learns it at once. What comes after that loses its company, by which it
    // would be offered sooner.
    void learnOpenForm(AFFormHandle handle);
    void closeForm(AFFormHandle handle, bool learns);
    void dropForm(AFFormHandle handle) { forms_.erase(handle); }
    std::vector<AFSuggestion> suggest(AFActiveForm& form, std::string_view name);
    void setHierarchicalNames(bool on) { hierarchicalNames_ = on; }

    void forget(AFValue& value); // on behalf of the person
    void setMemoryLimit(std::uint64_t bytes);
    void prune(); // when the budget is exceeded: the values that were not used for longest

private:
    struct Change {
        bool isForm; // else a value that was forgotten
        std::string text;
    };

    struct FileState {
        ino_t inode;
        off_t size;
        timespec time;
        off_t wholeSize; // when it was written anew

        static std::optional<FileState> of(const std::filesystem::path& path);
        bool isSame(const FileState& other) const;
    };

    void loadHeuristics();
    void readData();
    void saveHeuristics() const;
    bool appendChanges(); // false when the file has to be written anew
    void appendForm(const AFActiveForm& form) const;
    void learn(AFActiveForm& form);
    void learnWhole(AFActiveForm& form);
    void learnReplaced(AFActiveForm& form);
    // But for what the form has learnt already.
    void learnNews(AFActiveForm& form, AFActiveForm::Values values);
    void drop(AFValue& value);
    void replaceModel(std::unique_ptr<AFModel> stored);
    void predict(const AFActiveEntry& active, AFValueCandidates& out);

    std::unique_ptr<AFModel> model_ = std::make_unique<AFModel>();
    std::map<AFFormHandle, AFActiveForm> forms_;
    AFFormHandle lastHandle_ = 0;
    AFAggregateFieldHeuristic fieldHeuristic_;
    AFFieldTypeHeuristic typeHeuristic_;
    AFAggregateValueHeuristic valueHeuristic_;
    std::filesystem::path dataPath_, heuristicsPath_;
    std::vector<Change> changes_; // that the data file doesn't have yet
    std::optional<FileState> written_; // the data file as it was written here last
    std::optional<FileState> seen_; // the same, or as it was read since
    bool appends_ = false;
    bool hierarchicalNames_ = false;
    std::uint64_t memoryLimit_ = std::numeric_limits<std::uint64_t>::max();
};
