#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/app/commands.h"
#include "pellumo/app/refusal.h"
#include "system/replacement.h"
#include "system/time_guard.h"

#include <functional>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace pellumo {

// Throws Refusal for the file of a document that is open: something else than the document is to be
// written.
void refuseOpenFile(const std::string& file);

// By its extension: data that opens its form, and is filled into it.
bool namesFormData(const std::string& file);

// Somebody at the screen with one document before him. All that he does to the form goes through
// the page view and the plug-in's handlers; what he reads comes from the plug-in's "Forms" table.
class FormUser {
public:
    // Asks `password` when the file wants one, and again while it is wrong, until there is no
    // answer. Throws Refusal.
    FormUser(
        const std::string& file, std::optional<std::string> (*password)(), std::ostream& output);
    ~FormUser();
    FormUser(const FormUser&) = delete;
    FormUser& operator=(const FormUser&) = delete;

    // Waits until the document has done what it does as it opens. A dialog that it brings up may
    // lead to another one, which he then has before him. Throws Refusal.
    void settle();

    void run(const Command& command); // throws Refusal
    void requireOpen() const; // throws Refusal once the form has closed itself

    // Puts the copies that `save` made where they belong. Before that no file has changed.
    void keepSavedFiles();

    // What words are made of.

    ViewDoc document() const { return document_; }
    std::ostream& output() const { return output_; }
    std::string_view previousWord() const { return previousWord_; }
    // The words so far are done; only a server still asks for something.
    bool isWaitingForAnswers() const { return isWaitingForAnswers_; }
    // Fields are filled in in the preview, not in the layout of form-edit mode.
    void leaveLayout();
    // Puts the pointer on the widget and clicks it.
    void clickOn(PDAnnot widget);
    // Clicks beside the pages, which ends whatever is being edited.
    void leaveField();
    // The edit of that field stays open: the word during which its scripts refuse the text fails.
    void stayInField(const std::string& fullName) { openField_ = fullName; }
    // What an XFA form has in a field that is about to be edited. When it still has that after the
    // field has warned, it has refused what was typed.
    void rememberValue(const std::string& name);
    // What the scripts of an XFA form make it say now, above the name of who has signed it.
    void tellOfTextsSinceSigned();
    void save(const std::string& file);
    // A file that takes its place once all words are done. `fill` answers a host error, or 0. No
    // document that is open is lost to it.
    void write(const std::string& file, const std::function<std::int32_t(os::Replacement&)>& fill);

private:
    void runWord(const Command& command);
    void prepare(
        const std::string& file, const std::function<std::int32_t(os::Replacement&)>& fill);
    void waitForAnswers(); // of servers

    std::unique_ptr<os::TimeGuard> timeToOpen_;
    std::ostream& output_;
    ViewDoc document_ = nullptr;
    ViewDoc own_ = nullptr; // that he has opened first
    const std::string file_;
    std::string_view previousWord_;
    bool hasSynchronised_ = false; // after the file was opened
    bool isWaitingForAnswers_ = false;
    std::optional<std::string> openField_;
    struct FieldValue {
        std::string name;
        std::vector<std::string> value;
    };
    std::optional<FieldValue> formerValue_;
    struct SavedFile {
        std::unique_ptr<os::Replacement> copy;
        int formerSaves; // of documents into the file that it is to replace
        std::size_t formerContent; // of that file, as its hash
        bool isForm = false;
    };
    std::vector<SavedFile> saved_;
    std::string toldTexts_;
};

}
