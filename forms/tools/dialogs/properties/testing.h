/*
 * Lets tests work the properties dialog as a person would and then look at the form. Tests select
 * widgets and open a tab with openTab or openTabOn, change items with click, set or edit, and
 * check the result with shown, entry or script. Dialogs and script questions that come up on the
 * way are answered by callbacks set in the constructor, from the queue dialogs_ and from
 * nextScript, so answers must be laid down before the step that needs them. Idle work is run after
 * each step, so that the next one meets its results.
 */
#pragma once

#include "forms/document/scripts/testing.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/cos/testing.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/hands.h"
#include "pellumo/view/undo.h"

#include <gmock/gmock.h>

#include <deque>

// A form in form-edit mode, whose fields' properties are worked with hands.h.
class PropertiesTest : public FormScriptTest {
protected:
    using Step = std::pair<std::string, std::string>;

    PropertiesTest()
    {
        using namespace pellumo::ui;
        person().workInDialog = [this] {
            try {
                if (!dialogs_.empty()) {
                    // The steps leave the queue before they run, so that a dialog which they open
                    // themselves gets the next entry and not this one again.
                    const auto steps = std::move(dialogs_.front());
                    dialogs_.pop_front();
                    steps();
                }
            } catch (const Refused& refused) {
                // A refused step is reported here as a failure of the test, and the exception goes
                // no further into the code that opened the dialog.
                ADD_FAILURE() << refused.what();
            }
            return false;
        };
        person().answerQuestion = [this](const Question& question) {
            proposal = question.proposal;
            // The exchange empties nextScript, so one answer serves one question; a second
            // question without a new answer is cancelled.
            return std::exchange(nextScript, std::nullopt);
        };
    }

    void TearDown() override
    {
        EXPECT_TRUE(dialogs_.empty()) << "a dialog did not come up";
        FormScriptTest::TearDown();
        pellumo::view::runIdle();
    }

    // Selects all widgets of these fields, and brings the tab to the front.
    void openTab(const std::string& tab, const std::vector<std::string>& names)
    {
        std::vector<PDAnnot> widgets;
        for (const std::string& name : names)
            find(name)->forEachWidget([&](CWidget& each) { widgets.push_back(each.getAnnot()); });
        openTabOn(tab, widgets);
    }
    void openTabOn(const std::string& tab, const std::vector<PDAnnot>& widgets)
    {
        // The command is chosen only if the query fails, so opening a second tab in the same test
        // leaves form-edit mode on.
        if (std::uint16_t mode = 0; !PeluViewUserInterface.getFormEditMode(view, &mode))
            pellumo::ui::chooseCommand("PeluForm:Forms_EditFormInPellumo");
        PeluViewUserInterface.clearAuthoringSelection(view);
        // The page is that of the first widget, so widgets must not be empty and should all lie on
        // one page.
        PeluViewUserInterface.selectAuthoringWidgets(view, GetAnnotPageIndex(widgets.front()),
            widgets.data(), static_cast<std::int32_t>(widgets.size()));
        pellumo::view::runIdle();
        pellumo::ui::chooseCommand("Properties");
        click(tab);
    }

    static void click(const std::string& item)
    {
        pellumo::ui::clickItem(item);
        pellumo::view::runIdle();
    }
    static void set(std::initializer_list<Step> steps)
    {
        for (const auto& [item, value] : steps) {
            pellumo::ui::setItem(item, value);
            pellumo::view::runIdle();
        }
    }
    void edit(const std::string& button, std::string script)
    {
        // Set before the click, since the question is asked while the click is being handled.
        nextScript = std::move(script);
        click(button);
    }
    void inNextDialog(std::function<void()> steps) { dialogs_.push_back(std::move(steps)); }
    // Turns these rows of the list of fields around, and confirms.
    void tickInNextDialog(std::vector<std::string> rows)
    {
        // The rows are captured by copy, because the steps run long after this call has returned.
        inNextDialog([=] {
            for (const std::string& row : rows)
                pellumo::ui::clickItem("fild:" + row);
            pellumo::ui::clickItem("OK");
        });
    }

    // The values of items, with "|" between them; those that are disabled in parentheses.
    static std::string shown(std::initializer_list<const char*> items)
    {
        std::string values;
        for (const char* const& id : items) {
            // The loop variable is a reference into the list, so its address tells the first item,
            // which gets no "|". An item "on" followed by a disabled "3" gives "on|(3)".
            pellumo::ui::Control& item = pellumo::ui::findControl(id);
            values += &id == items.begin() ? "" : "|";
            values += item.isEnabled() ? item.value() : "(" + item.value() + ")";
        }
        return values;
    }

    // As a file would hold it, with whole numbers plain; the path leads from the field's
    // dictionary.
    std::string entry(const std::string& name, std::initializer_list<const char*> path)
    {
        CosObj object = find(name)->getDict();
        // A missing key, or a step into something that is no dictionary, ends in the null object,
        // so the text is "null" and the walk goes on without harm.
        for (const char* key : path)
            object = IsDict(object) ? Cos.getDictEntry(object, Core.atomFromString(key))
                                    : Cos.getNullObject();
        std::string written = pellumo::cos::text(object);
        for (const char* end : {".0 ", ".0]"})
            for (std::size_t at; (at = written.find(end)) != written.npos;)
                written.erase(at, 2);
        return written;
    }
    std::string script(const std::string& name, const char* trigger)
    {
        const PDAction action
            = GetTriggerAction(find(name)->getDict(), Core.atomFromString(trigger), true);
        return GetJavaScriptText(action).utf8();
    }

    bool undo() { return takeStep(pellumo::view::UndoWay::undo); }
    bool redo() { return takeStep(pellumo::view::UndoWay::redo); }
    void markUnmodified() { PDModel.clearDocFlags(document, docModified); }
    bool isModified() const { return PDModel.getDocFlags(document) & docModified; }

    std::optional<std::string> nextScript; // what the person makes of one; nothing cancels
    std::string proposal; // what the editor showed last

private:
    bool takeStep(pellumo::view::UndoWay way)
    {
        const bool done = pellumo::view::takeStep(view, way);
        pellumo::view::runIdle();
        return done;
    }

    std::deque<std::function<void()>> dialogs_;
};
