#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/tools/dialogs/datasets/add_to_data_set_dialog.h"
#include "forms/tools/dialogs/datasets/archive_dialog.h"
#include "forms/tools/dialogs/datasets/data_set_files.h"
#include "forms/tools/dialogs/datasets/returned_forms_dialogs.h"
#include "forms/tools/dialogs/dialogs.h"
#include "forms/util/files/file_names.h"
#include "pellumo/ui/preferences.h"
#include "pellumo/ui/testing.h"
#include "pellumo/view/opening.h"
#include "pellumo/view/view.h"

#include <fstream>

using namespace pellumo::ui;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

std::string textOf(const CAS::Path& path)
{
    return path.getNameAsText(CAS::PathName::text).utf8();
}

// What GetArchiveHistory hands to a dialog. The fixture empties it, so that the archives of one
// test don't turn up in the next.
std::vector<std::string> history;

}

// The workflow as these tests want it. The program's definitions win over the library's.
std::uint32_t DocFormState::getWorkflowState() const
{
    // The path decides, not the content: "set.pdf" is a data set, while "form.pdf" and
    // "set_archive.pdf" are none, though the fixture makes all three from the same sample.
    return textOf(GetPathOfDocument(document_)).ends_with("set.pdf") ? WorkflowState::dataSet
                                                                     : WorkflowState::none;
}

CAS::Cab DocFormState::copyWorkflowRecord() const
{
    // The first test expects this name both in the item "exst" and as the name that the file
    // chooser proposes.
    CAS::Cab record;
    record.putText("dataSetLocId", CAS::Text::fromBytes("id-1"));
    record.putText("dataSetName", CAS::Text::fromBytes("answers.pdf"));
    return record;
}

CAS::Cab GetArchiveHistory(DocFormState&)
{
    CAS::Cab cabinet;
    // The keys count from 0 in the order of `history`, and an empty path uses up a key too: {"a",
    // "", "b"} gives 0, 1 and 2.
    for (std::int32_t key = 0; const std::string& path : history)
        cabinet.putText(key++, CAS::Text::fromBytes(path.c_str()));
    return cabinet;
}

bool ValidateArchiveFile(const CAS::Path& path, PDDoc*)
{
    // Even damaged.pdf passes, so the archive test can pick it. The document pointer isn't
    // touched.
    return !textOf(path).ends_with("form.pdf");
}

namespace {

class DataSetDialogs : public DialogTest {
protected:
    DataSetDialogs()
    {
        // mkdtemp writes the final name over the X's, so it needs a buffer of its own that may be
        // changed.
        std::string name = fs::temp_directory_path() / "data-sets-XXXXXX";
        folder_ = mkdtemp(name.data());
        for (const char* file : {"form.pdf", "set.pdf", "set_archive.pdf"})
            fs::copy_file("resources/sample.pdf", at(file));
        // The temporary stream is closed at the end of this statement, so the text is in the file
        // before a dialog looks at it.
        std::ofstream{at("damaged.pdf")} << "no PDF";
        history.clear();
        person().answerAlert = [this](const Alert& alert) {
            alert_ = alert.message;
            return AlertAnswer{};
        };
    }
    ~DataSetDialogs() override { fs::remove_all(folder_); }

    std::string at(const std::string& name) const { return folder_ / name; }

    // Names are relative to the temporary folder and need not exist. An empty list plays a person
    // who cancels the chooser. The answer must be in place before the click, which is what opens
    // the chooser.
    void browse(const char* button, std::vector<std::string> names)
    {
        for (std::string& name : names)
            name = at(name);
        person().chooseFiles = [this, names](const FileDialog& dialog) {
            proposed = dialog.name;
            return names;
        };
        clickItem(button);
    }

    // What the person is told when OK leaves the dialog open.
    std::string complaint()
    {
        // Without this, an alert from an earlier step could satisfy the caller. The result joins
        // the alert and the refusal, so a phrase is found in whichever of them holds it.
        alert_.clear();
        const std::string refusal = refusalOf([] { clickItem("OK"); });
        EXPECT_NE(refusal, "");
        return alert_ + refusal;
    }

    std::string proposed;

private:
    fs::path folder_;
    std::string alert_;
};

TEST_F(DataSetDialogs, AFormGoesIntoAFileThatCanBeThereAndTheNextRunProposesIt)
{
    const ViewDoc view = open(at("form.pdf"));
    CAddToDataSetDialog first{view};
    inNextDialog([&] {
        EXPECT_EQ(valueOf("exst"), "answers.pdf");
        EXPECT_THAT(complaint(), HasSubstr("Choose a response file."));
        browse("brw1", {"gone.pdf"});
        EXPECT_EQ(proposed, "answers.pdf");
        EXPECT_THAT(complaint(), HasSubstr(at("gone.pdf") + "\" does not exist"));
        // The two options exclude each other, and the file chosen for the first doesn't count for
        // the second: OK complains again that none is chosen.
        setItem("opt2", "on");
        EXPECT_FALSE(UITCORE.getItemBooleanValue(first.item("opt1"_id)));
        EXPECT_THAT(complaint(), HasSubstr("Choose a response file."));
        // A new file may be missing, but its folder may not. The proposed name is the one picked
        // with the other button.
        browse("brw2", {"nowhere/new.pdf"});
        EXPECT_EQ(proposed, "gone.pdf");
        EXPECT_THAT(complaint(), HasSubstr("folder \"" + at("nowhere")));
        browse("brw2", {"ответы.pdf"});
        // Cancelling the chooser must keep the file picked just before, which the result below
        // confirms.
        browse("brw2", {});
        clickItem("OK");
    });
    ASSERT_EQ(first.runModal(), okItemId);
    EXPECT_EQ(first.mode, CAddToDataSetDialog::Mode::create);
    EXPECT_EQ(textOf(first.dataSetPath), at("ответы.pdf"));

    // Writing the preferences and reading them back makes the second dialog depend on what was
    // stored, not on what is still in memory.
    savePreferences();
    reloadPreferences();
    // The first run chose a name without creating the file, and an existing response file has to
    // be there.
    fs::copy_file(at("set.pdf"), at("ответы.pdf"));
    CAddToDataSetDialog second{view};
    inNextDialog([] {
        // Switching away and back must not lose the remembered path.
        setItem("opt2", "on");
        setItem("opt1", "on");
        clickItem("OK");
    });
    ASSERT_EQ(second.runModal(), okItemId);
    EXPECT_EQ(second.mode, CAddToDataSetDialog::Mode::existing);
    EXPECT_EQ(textOf(second.dataSetPath), at("ответы.pdf"));
}

TEST_F(DataSetDialogs, RemoveTakesAllSelectedFormsAndAnEmptyListCannotBeConfirmed)
{
    CAddReturnedFormsDialog dialog;
    const auto enabled = [&](ItemId id) { return UITCORE.isItemEnabled(dialog.item(id)); };
    inNextDialog([&] {
        EXPECT_FALSE(enabled(okItemId));
        browse("addf", {"a.pdf"});
        EXPECT_FALSE(enabled("remv"_id));
        setItem("flst", at("a.pdf"));
        clickItem("remv");
        EXPECT_FALSE(enabled(okItemId) || enabled("remv"_id));
        browse("addf", {"d.pdf", "c.pdf", "b.pdf", "a.pdf"});
        // Selects rows 0 and 2 of d, c, b, a. The gap between them shows whether rows and paths
        // stay in step while rows go; c and a must remain, in that order.
        setItem("flst", at("d.pdf"));
        setItem("flst:" + at("b.pdf"), "on");
        clickItem("remv");
        clickItem("OK");
    });
    ASSERT_EQ(dialog.runModal(), okItemId);
    ASSERT_EQ(dialog.getPaths().size(), 2u);
    EXPECT_EQ(textOf(dialog.getPaths()[0]), at("c.pdf"));
    EXPECT_EQ(textOf(dialog.getPaths()[1]), at("a.pdf"));
}

TEST_F(DataSetDialogs, FormsAreCompiledOnlyIntoADataSet)
{
    CompileDataChoice choice;
    inNextDialog([&] {
        browse("addf", {"form.pdf"});
        EXPECT_THAT(complaint(), HasSubstr("Choose a response file."));
        for (const auto& [file, message] :
            {std::pair{"gone.pdf", "does not exist"}, {"damaged.pdf", "could not be opened"},
                {"form.pdf", "form.pdf\" is not a response file"}}) {
            // form.pdf exists and opens, so it gets as far as the check for a data set.
            browse("brws", {file});
            EXPECT_THAT(complaint(), HasSubstr(message));
        }
    });
    EXPECT_FALSE(RunCompileDataDialog(open(at("form.pdf")), choice));

    inNextDialog([&] {
        // No data set is browsed for: the dialog has to propose the one that the view shows.
        browse("addf", {"form.pdf"});
        clickItem("OK");
    });
    ASSERT_TRUE(RunCompileDataDialog(open(at("set.pdf")), choice));
    EXPECT_EQ(textOf(choice.dataSet), at("set.pdf"));
    EXPECT_EQ(choice.forms.size(), 1u);
}

TEST_F(DataSetDialogs, ALockedDataSetNeedsItsPasswordUnlessItIsOnScreen)
{
    // Encrypts set.pdf in place, so the qpdf program has to be installed. The first password is
    // the one that opens the file.
    const std::string lock = "qpdf --encrypt secret owner 256 -- --replace-input " + at("set.pdf");
    ASSERT_EQ(std::system(lock.c_str()), 0);
    auto& askPassword = pellumo::view::documentPasswordQuestion();
    CompileDataChoice choice;
    inNextDialog([&] {
        browse("addf", {"form.pdf"});
        browse("brws", {"set.pdf"});
        EXPECT_THAT(complaint(), HasSubstr("could not be opened"));
        askPassword = [](const std::string&) { return "secret"; };
        clickItem("OK");
    });
    EXPECT_TRUE(RunCompileDataDialog(nullptr, choice));

    CAS::Path path;
    path.fromText(
        CAS::Text::fromBytes(at("set.pdf").c_str()).handle(), CAS::PathSyntax::deviceIndependent);
    const ViewDoc view = pellumo::view::openFile(path.handle(), path.fileSystem());
    // With nobody left to give the password, OK can succeed only by using the document that is
    // already on screen.
    askPassword = nullptr;
    inNextDialog([&] {
        browse("addf", {"form.pdf"});
        clickItem("OK");
    });
    EXPECT_TRUE(RunCompileDataDialog(view, choice));
    pellumo::view::closeDoc(view);
}

TEST_F(DataSetDialogs, TheArchiveIsTheOneThatIsShown)
{
    const ViewDoc view = open(at("set.pdf"));
    // Runs the steps in a fresh dialog, confirms it and returns the path that it reports.
    const auto resultOf = [&](const std::function<void()>& steps) {
        CArchiveDialog dialog{view};
        inNextDialog([&] {
            steps();
            clickItem("OK");
        });
        EXPECT_EQ(dialog.runModal(), okItemId);
        CAS::Path path;
        dialog.getResultPath(path);
        return textOf(path);
    };
    // set_archive.pdf is there from the start, so the proposal has to be a numbered name.
    EXPECT_EQ(resultOf([] {}), at("set_archive_0001.pdf"));
    EXPECT_EQ(resultOf([&] {
        setItem("aold", "on");
        EXPECT_THAT(complaint(), HasSubstr("Choose the archive file."));
        browse("oldb", {"gone.pdf"});
        EXPECT_THAT(complaint(), HasSubstr("The archive file does not exist."));
        browse("oldb", {"form.pdf"});
        // The wording doesn't matter here, but the call still fails the test if OK is not refused.
        complaint();
        setItem("anew", "on");
        browse("newb", {"new.pdf"});
    }),
        at("new.pdf"));

    // The empty entry must do no harm, and the last entry is the one expected to be selected at
    // first.
    history = {at("damaged.pdf"), "", at("set_archive.pdf")};
    EXPECT_EQ(resultOf([] { setItem("aold", "on"); }), at("set_archive.pdf"));
    for (const char* picked : {"damaged.pdf", "set.pdf"})
        EXPECT_EQ(resultOf([&] {
            setItem("aold", "on");
            // gone.pdf gives way to set.pdf as the one extra entry. set_archive.pdf is in the
            // history already, so choosing it selects its entry and leaves set.pdf in the list to
            // be picked below.
            for (const char* file : {"gone.pdf", "set.pdf", "set_archive.pdf"})
                browse("oldb", {file});
            EXPECT_EQ(valueOf("oldf"), at("set_archive.pdf"));
            EXPECT_THAT(describeWindows(), testing::Not(HasSubstr("gone.pdf")));
            setItem("oldf", at(picked));
        }),
            at(picked));
}

}
