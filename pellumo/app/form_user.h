#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/app/commands.h"

#include <filesystem>
#include <iosfwd>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

class CPDField;

namespace pellumo {

// Why something could not be done, in one line for the person who asked.
struct Refusal : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Somebody at the screen with one document before him. All that he does to the form goes through
// the page view and the plug-in's handlers; what he reads comes from the plug-in's "Forms" table.
class FormUser {
public:
    // Asks `password` when the file wants one, and again while it is wrong, until there is no
    // answer. Throws Refusal.
    FormUser(const std::string& file, std::optional<std::string> (*password)());
    ~FormUser();
    FormUser(const FormUser&) = delete;
    FormUser& operator=(const FormUser&) = delete;

    // Throws Refusal. What `fields` lists goes to `output`.
    void run(const Command& command, std::ostream& output);

    // Puts the copies that `save` made where they belong. Before that no file has changed.
    void keepSavedFiles();

private:
    struct SavedFile {
        std::filesystem::path temporary;
        std::filesystem::path target;
    };

    void listFields(std::ostream& output);
    void type(const std::string& name, const std::string& text);
    void press(const std::string& target);
    void choose(const std::string& name, const std::string& item, bool beside);
    void save(const std::string& file);

    // Puts the pointer on the widget and clicks it.
    void clickOn(PDAnnot widget);
    // Clicks beside the pages, which ends whatever is being edited.
    void leaveField();

    ViewDoc document_ = nullptr;
    std::vector<SavedFile> saved_;
};

}
