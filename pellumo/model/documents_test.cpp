/*
 * Drives documents from opening to closing through the host tables and the model functions:
 * changing, saving, signing, unlocking and checking rights. Several tests work on a fresh copy of
 * a resource form and judge a save by the bytes on disk, by qpdf or by opening the file again.
 * Failures are compared as error numbers from catchError, where 0 stands for no error. Tests that
 * register callbacks or replace a table entry change state that outlives the fixture, so they take
 * it back before they end.
 */
#include "pellumo/api/errors.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/changed_file.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/signed_saving.h"
#include "pellumo/model/testing.h"

#include <fstream>
#include <sstream>

namespace pellumo {
namespace {

class DocumentsTest : public ModelTest {
protected:
    // With no file given the path stays null, and the save goes to the document's own file. The
    // parameters only borrow the path's pointer, so the owner must live until the call returns.
    void save(PDDoc document, std::uint16_t flags, const std::string& file = {})
    {
        const OwnedPath path = file.empty() ? nullptr : pathOf(file);
        SaveParams params;
        params.flags = flags;
        params.path = path.get();
        PDModel.saveWithParams(document, &params);
    }

    // The length leaves out the terminating null. Tests use this as the smallest change that sets
    // docModified.
    void changeTitle(PDDoc document, const char* title)
    {
        PDModel.setDocInfo(document, "Title", title, static_cast<std::int32_t>(std::strlen(title)));
    }
};

// A file that cannot be opened reads as an empty string, just like an empty file.
std::string contentsOf(const std::string& file)
{
    std::ostringstream text;
    text << std::ifstream{file}.rdbuf();
    return text.str();
}

// qpdf ends with 0 only if it has neither errors nor warnings, so a file that it can merely repair
// counts as unsound too.
bool isSound(const std::string& file)
{
    return std::system(("qpdf --check " + file + " >/dev/null").c_str()) == 0;
}

TEST_F(DocumentsTest, AFormIsChangedAndSaved)
{
    const std::string file = newFile("form.pdf");
    std::filesystem::copy("resources/test-forms/reportlab.pdf", file);
    const std::string before = contentsOf(file);
    const PDDoc document = openFile(file);
    EXPECT_EQ(PDModel.docFromCosDoc(PDModel.getCosDoc(document)), document);
    EXPECT_EQ(PDModel.getDocFlags(document), 0u);

    const PDPage page = PDModel.acquirePage(document, 0);
    // The flags go to annotation 0 and the removal hits annotation 1, so the flagged one keeps its
    // index and can be found again after reopening.
    PDModel.setAnnotFlags(PDModel.getPageAnnot(page, 0), 2);
    PDModel.removePageAnnot(page, 1);
    PDModel.releasePage(page);
    // The new page goes behind page 0, not in front of it: after reopening, page 0 still has the
    // form's annotations. Its sides are 72 units, shifted by 16 bits for the fraction.
    PDModel.releasePage(PDModel.createPage(document, 0, {0, 72 << 16, 72 << 16, 0}));
    changeTitle(document, "Changed");
    EXPECT_EQ(PDModel.getDocFlags(document), docModified);

    // An incremental save appends, so the old bytes must remain as the start of the file. The full
    // save further down writes the file anew, and that start must be gone.
    save(document, SaveParams::incremental);
    EXPECT_EQ(PDModel.getDocFlags(document), 0u);
    EXPECT_TRUE(isSound(file));
    EXPECT_TRUE(contentsOf(file).starts_with(before));
    // The document's file has to know of the appended part as well, or its size would lag behind
    // the disk.
    EXPECT_EQ(PeluSupport.getFileSize(PDModel.getDocFile(document)), contentsOf(file).size());
    save(document, SaveParams::full);
    EXPECT_TRUE(isSound(file));
    EXPECT_FALSE(contentsOf(file).starts_with(before));

    // The first document is still open, so this second one shows what was written and not what is
    // held in memory.
    const PDDoc again = openFile(file);
    EXPECT_EQ(PDModel.getPageCount(again), 2);
    const PDPage first = PDModel.acquirePage(again, 0);
    EXPECT_EQ(PDModel.getPageAnnotCount(first), 4);
    EXPECT_EQ(PDModel.getAnnotFlags(PDModel.getPageAnnot(first, 0)), 2u);
    PDModel.releasePage(first);
}

TEST_F(DocumentsTest, ACopyLeavesTheDocumentAsItIs)
{
    const std::string file = newFile("form.pdf"), copy = newFile("copy.pdf");
    std::filesystem::copy("resources/test-forms/libreoffice.pdf", file);
    const PDDoc document = openFile(file);
    changeTitle(document, "Only in the copy");
    const OwnedPath path = pathOf(copy);
    SaveCopyParams params;
    params.path = path.get();
    // Unlike a save, this leaves the document modified and bound to its old file.
    PDModel.saveDocWithParams(document, &params);
    EXPECT_TRUE(isSound(copy));
    EXPECT_EQ(PDModel.getDocFlags(document), docModified);
    EXPECT_EQ(contentsOf(file), contentsOf("resources/test-forms/libreoffice.pdf"));

    // The title changes again before the save, so the appended part may hold only the present
    // value and no trace of the one that went into the copy.
    changeTitle(document, "");
    save(document, SaveParams::incremental);
    EXPECT_TRUE(contentsOf(file).starts_with(contentsOf("resources/test-forms/libreoffice.pdf")));
    EXPECT_EQ(contentsOf(file).find("Only in the copy"), std::string::npos);
}

TEST_F(DocumentsTest, WhatOthersHaveSavedMeanwhileIsNotReplaced)
{
    const std::string file = newFile("shared.pdf");
    std::filesystem::copy("resources/test-forms/libreoffice.pdf", file);
    // Two separate documents on one file. Once Bob has saved, the file is no longer the one that
    // Ann's document was read from.
    const PDDoc ann = openFile(file), bob = openFile(file);
    changeTitle(ann, "Ann's");
    changeTitle(bob, "Bob's");
    save(bob, SaveParams::incremental);
    const std::string saved = contentsOf(file);
    // Each call enters a new dictionary in the root of Ann's document and signs without a path,
    // which means the file the document has at that moment.
    const auto sign = [&] {
        const CosObj signature = cos::newDictionary(model::getCosDoc(ann), true, 2);
        cos::putDictEntry(cos::getDocRoot(model::getCosDoc(ann)), internAtom("Seal"), signature);
        model::saveSigned(ann, nullptr, signature, 8, [](auto) { return "value"; });
    };
    // Saving in place, naming the same file outright and signing must all be refused, and the
    // comparison afterwards shows that none of them touched Bob's bytes.
    EXPECT_EQ(catchError([&] { save(ann, SaveParams::incremental); }), cos::errFileChanged);
    EXPECT_EQ(catchError([&] { save(ann, SaveParams::full, file); }), cos::errFileChanged);
    EXPECT_EQ(catchError(sign), cos::errFileChanged);
    EXPECT_EQ(contentsOf(file), saved);

    const PDDoc other = openFile("resources/test-forms/libreoffice.pdf");
    // A document from elsewhere may not write over a file that others have open, not even as a
    // copy.
    for (const std::uint16_t flags : {SaveParams::full, SaveParams::copy})
        EXPECT_EQ(catchError([&] { save(other, flags, file); }), cos::errFileOfOpenDoc);
    EXPECT_EQ(contentsOf(file), saved);

    // Her document goes on in a file of its own, and his in the old one.
    save(ann, SaveParams::full, newFile("ann.pdf"));
    // The same signing that failed above now succeeds, so the earlier refusal has left nothing
    // behind in the document.
    EXPECT_EQ(catchError(sign), 0);
    // Two saves in a row check that a document takes note of its own writing; otherwise the second
    // would mistake the first for someone else's change.
    changeTitle(bob, "Bob's second");
    save(bob, SaveParams::full);
    save(bob, SaveParams::incremental);
}

TEST_F(DocumentsTest, AFileStaysAsItIsUntilItIsSigned)
{
    const std::string file = newFile("contract.pdf");
    std::filesystem::copy("resources/test-forms/libreoffice.pdf", file);
    const std::string before = contentsOf(file);
    const PDDoc document = openFile(file);
    const CosDoc objects = model::getCosDoc(document);
    const CosObj signature = cos::newDictionary(objects, true, 2);
    cos::putDictEntry(cos::getDocRoot(objects), internAtom("Seal"), signature);
    // The same dictionary is used for both signings, so an attempt that yields false must leave it
    // fit for the next.
    const auto sign = [&](const char* value) {
        return model::saveSigned(document, nullptr, signature, 8, [=](auto) { return value; });
    };
    EXPECT_FALSE(sign(""));
    EXPECT_EQ(contentsOf(file), before);

    const std::string copy = newFile("copy.pdf");
    changeTitle(document, "Not signed yet");
    // The incremental save names another file, which must come out complete and not just as the
    // appended part.
    save(document, SaveParams::incremental, copy);
    EXPECT_TRUE(isSound(copy));
    EXPECT_NE(contentsOf(copy).find("Not signed yet"), std::string::npos);
    EXPECT_TRUE(sign("value"));
    EXPECT_TRUE(isSound(copy));
}

TEST_F(DocumentsTest, SavingIsAnnouncedAndCanBeReplaced)
{
    // The listeners are plain function pointers and cannot capture, so the text is static. It is
    // cleared because it would survive a repeated run.
    static std::string told;
    told.clear();
    const auto tell = [](HostNotification number, auto* listener) {
        PeluView.registerNotification(
            number, nullptr, reinterpret_cast<TableRoutine>(listener), nullptr);
    };
    // The plus turns the lambda into a function pointer, and the variable keeps it because
    // unregistering needs the same one.
    const auto willSave = +[](PDDoc, void*) { told += "will "; };
    const auto willWrite = +[](PDDoc, SaveParams* params, void*) {
        told += "write " + std::to_string(params->flags) + " ";
    };
    const auto didSave = +[](PDDoc, void*) { told += "did "; };
    tell(HostNotification::willSaveDoc, willSave);
    tell(HostNotification::willWriteDoc, willWrite);
    tell(HostNotification::didSaveDoc, didSave);

    using Save = void (*)(PDDoc, SaveParams*);
    // Static for the hook's sake, which captures nothing. It is null until the entry has been
    // replaced, so no save may happen before it is set below.
    static Save replaced = nullptr;
    const Save hook = [](PDDoc document, SaveParams* params) {
        told += "hook ";
        params->flags |= SaveParams::full;
        replaced(document, params);
    };
    const int entry = decltype(PDModel.saveWithParams)::number;
    const HostTable table = PDModelTable::routines;
    const auto routine = reinterpret_cast<TableRoutine>(hook);
    PeluSupport.replaceTableEntry(table, entry, routine, nullptr, 1);
    replaced = reinterpret_cast<Save>(PeluSupport.getReplacedEntry(table, entry, routine));

    const PDDoc document = newDocument(1);
    const OwnedPath path = pathOf(newFile("new.pdf"));
    SaveParams params;
    params.path = path.get();
    // The call goes to the model and not to the table, yet the hook must run first. The 1 in the
    // expected text is the flags with full added by the hook, so its change reaches the listeners.
    model::saveWithParams(document, &params);
    EXPECT_EQ(told, "hook will write 1 did ");
    EXPECT_TRUE(isSound(newFile("new.pdf")));

    // The table is shared by the whole process; without this, later saves would still run through
    // the hook.
    table[entry] = reinterpret_cast<TableRoutine>(replaced);
    PeluView.unregisterNotification(
        HostNotification::willSaveDoc, nullptr, reinterpret_cast<TableRoutine>(willSave), nullptr);
    PeluView.unregisterNotification(HostNotification::willWriteDoc, nullptr,
        reinterpret_cast<TableRoutine>(willWrite), nullptr);
    PeluView.unregisterNotification(
        HostNotification::didSaveDoc, nullptr, reinterpret_cast<TableRoutine>(didSave), nullptr);
}

TEST_F(DocumentsTest, WhoPreparedASaveIsToldOfItsEndAlsoWhenItFails)
{
    static std::vector<std::string> calls;
    const auto tell = [](std::int32_t kind, bool refuses) {
        // One flag serves both registrations, so the latest call of tell decides. Only the
        // callback named "b" looks at it.
        static bool doesRefuse;
        doesRefuse = refuses;
        CoreTool.registerSaveCallback(
            [](CosDoc, std::uint16_t phase, void* name, std::uint32_t flags) {
                // The call is noted before it may raise, so a refusal shows up in the list as
                // well.
                calls.push_back(static_cast<const char*>(name) + std::to_string(phase)
                    + (flags & SaveParams::automatic ? " by itself" : ""));
                if (phase == 0 && doesRefuse && std::strcmp(static_cast<char*>(name), "b") == 0)
                    raiseError(errGeneral);
            },
            kind, const_cast<char*>(kind == 1 ? "a" : "b"));
    };
    const auto callsOf = [&](std::uint16_t flags, const std::string& file) {
        const PDDoc document = newDocument(1);
        // Cleared after the document is made, so that only calls from the save are counted.
        calls.clear();
        const std::int32_t error = catchError([&] { save(document, flags, file); });
        std::string all;
        for (const std::string& call : calls)
            all += call + "; ";
        return all + (error ? "failed" : "saved");
    };
    tell(1, false);
    tell(3, false);
    // Phase 0 comes before the save and phase 1 after it, in reverse order: a0, b0, then b1, a1.
    // The missing folder below changes only the outcome, not the calls.
    EXPECT_EQ(callsOf(SaveParams::full, newFile("a.pdf")), "a0; b0; b1; a1; saved");
    EXPECT_EQ(callsOf(SaveParams::full, "no/folder/a.pdf"), "a0; b0; b1; a1; failed");
    // Registering kind 3 again replaces its callback, as b0 still comes once. Though b raises in
    // phase 0, both are told of the end, and no file appears.
    tell(3, true);
    EXPECT_EQ(callsOf(SaveParams::full, newFile("b.pdf")), "a0; b0; b1; a1; failed");
    EXPECT_FALSE(std::filesystem::exists(newFile("b.pdf")));
    // A null callback withdraws the registration of that kind, so only a is left.
    CoreTool.registerSaveCallback(nullptr, 3, nullptr);
    EXPECT_EQ(callsOf(SaveParams::copy | SaveParams::automatic, newFile("c.pdf")),
        "a0 by itself; a1 by itself; saved");
    CoreTool.registerSaveCallback(nullptr, 1, nullptr);
}

TEST_F(DocumentsTest, PasswordsAreAskedForUntilOneFits)
{
    const auto errorFor = [&](bool (*authorize)(PDDoc)) {
        return catchError([&] { openFile("resources/test-forms/encrypted.pdf", authorize); });
    };
    EXPECT_EQ(errorFor(nullptr), errNotPermitted);
    // A callback that keeps refusing must not keep the opening going forever: it gives up with the
    // same error as without a callback.
    EXPECT_EQ(errorFor([](PDDoc) { return false; }), errNotPermitted);
    static int attempts;
    attempts = 0;
    // Attempts 1 and 2 give the wrong password and the third fits, so the callback is asked again
    // after each failure.
    const PDDoc document = openFile("resources/test-forms/encrypted.pdf", [](PDDoc waiting) {
        return model::unlockDoc(waiting, ++attempts < 3 ? "wrong" : "secret");
    });
    EXPECT_EQ(attempts, 3);
    EXPECT_EQ(PDModel.getCryptHandlerName(document), internAtom("Standard"));
    // A document that is already open cannot be unlocked again, even with the right password.
    EXPECT_FALSE(model::unlockDoc(document, "secret"));
    EXPECT_EQ(PDModel.getPageCount(document), 1);
}

TEST_F(DocumentsTest, PasswordsAreKnownAsLongAsTheirDocumentsAreOpen)
{
    static int questions;
    questions = 0;
    const auto open = [this] {
        const OwnedPath path = pathOf("resources/test-forms/encrypted.pdf");
        return model::openDocForWindow(path.get(), nullptr, [](PDDoc waiting) {
            ++questions;
            return model::unlockDoc(waiting, "secret");
        });
    };
    // The first opening asks once. The second finds the password known while the first document is
    // open, and closing the second must not forget it. Only after both are closed does the third
    // opening ask again, which makes 2.
    const PDDoc document = open();
    model::closeDoc(open());
    EXPECT_EQ(questions, 1);
    model::closeDoc(document);
    model::closeDoc(open());
    EXPECT_EQ(questions, 2);
}

TEST_F(DocumentsTest, MetadataAreReadAndReplaced)
{
    const PDDoc document = newDocument(1);
    EXPECT_EQ(PDModel.getCryptHandlerName(document), Atom::none);
    const auto read = [&] {
        // The caller owns the text it gets, so it is copied into a string before being destroyed.
        const HostText xmp = PDMetadata.getDocXMP(document);
        const std::string text = ASExtra.getTextUnicode(xmp, 2);
        ASExtra.destroyText(xmp);
        return text;
    };
    EXPECT_EQ(read(), "");
    const HostText xmp = ASExtra.newTextFromString("<a>\xC3\xA9</a>", 2);
    PDMetadata.setDocXMP(document, xmp);
    // Destroyed before reading back, so the document may not depend on the caller's text. The
    // bytes C3 A9 are é in UTF-8 and must return unchanged.
    ASExtra.destroyText(xmp);
    EXPECT_EQ(read(), "<a>\xC3\xA9</a>");
    EXPECT_TRUE(isSound(saveToNewFile(document, "metadata.pdf")));
}

TEST_F(DocumentsTest, FilesThatAreNoneRaise)
{
    EXPECT_EQ(catchError([&] { openForm("beyond-repair.pdf"); }), errUnreadableDoc);
    EXPECT_EQ(catchError([&] { openForm("make.py"); }), errUnreadableDoc);
    // The error carries further bits besides errFile, so only those of errFile are compared.
    EXPECT_EQ(catchError([&] { openForm("missing.pdf"); }) & errFile, errFile);
    // A new document has no file yet, so a save without a path has nowhere to go.
    EXPECT_EQ(catchError([&] { save(newDocument(1), SaveParams::full); }), errBadParameter);
}

TEST_F(DocumentsTest, EncryptionRestrictsThoseWithoutTheOwnersPassword)
{
    constexpr std::int32_t everything = -1, print = 1 << 2, modify = 1 << 3, copy = 1 << 4,
                           annotate = 1 << 5, fill = 1 << 8, assemble = 1 << 10,
                           printWell = 1 << 11;
    const std::string file = newFile("restricted.pdf");
    std::system(
        ("qpdf --encrypt '' owner 128 --use-aes=y -- resources/test-forms/plain.pdf " + file)
            .c_str());
    const PDDoc document = openFile(file);
    const CosObj encryption
        = cos::getDictEntry(cos::getTrailer(PDModel.getCosDoc(document)), internAtom("Encrypt"));
    // The revision comes last so that rows can leave it out and get 4.
    struct Case {
        std::int32_t rights, object, operation;
        bool isPermitted;
        int revision = 4;
    };
    // Revision 4 accepts either of two rights where revision 2 knows one: fill alone permits 12 on
    // 7 at 4, but at 2 everything except annotate is refused. Printing goes the other way:
    // operation 10 needs printWell besides print at 4, and only print at 2. Operation 9 is refused
    // even with all bits set.
    for (auto [rights, object, operation, isPermitted, revision] : std::initializer_list<Case>{
             {everything, 7, 12, true},
             {0, 7, 12, false},
             {annotate, 7, 12, true},
             {fill, 7, 12, true},
             {fill, 8, 12, true},
             {print, 8, 12, false},
             {annotate, 7, 4, false},
             {annotate | modify, 7, 4, true},
             {fill, 7, 21, true},
             {modify, 2, 3, true},
             {assemble, 2, 3, true},
             {copy, 2, 3, false},
             {copy, 1, 5, true},
             {everything, 1, 9, false},
             {annotate, 6, 2, true},
             {fill, 6, 2, false},
             {print, 1, 10, false},
             {print | printWell, 1, 10, true},
             {print, 1, 10, true, 2},
             {everything & ~annotate, 7, 12, false, 2},
             {annotate, 7, 12, true, 2},
             {everything & ~modify, 2, 3, false, 2},
         }) {
        // Both entries are changed in the open document, so the check has to read them at each
        // call; remembered rights would give later rows an old answer.
        cos::putDictEntry(encryption, internAtom("R"),
            cos::newInteger(PDModel.getCosDoc(document), false, revision));
        cos::putDictEntry(encryption, internAtom("P"),
            cos::newInteger(PDModel.getCosDoc(document), false, rights));
        EXPECT_EQ(
            PDModel.checkDocPermission(document, object, operation, nullptr) == 0, isPermitted)
            << rights << ": " << operation << " on " << object;
    }
    // What no right could permit above is permitted here, since a new document is not encrypted.
    EXPECT_EQ(PDModel.checkDocPermission(newDocument(1), 1, 9, nullptr), 0);
}

TEST_F(DocumentsTest, PagesThatShareALongListOfAnnotationsAreRefused)
{
    // The list is stored once, but going through it for each page would mean 100 times 60,000, or
    // 6,000,000 entries. Saving such a document works; opening it must fail, with whatever error.
    constexpr int pages = 100, annotations = 60'000;
    const PDDoc document = newDocument(pages);
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj list = cos::newArray(objects, true, annotations);
    for (int i = 0; i < annotations; ++i)
        cos::putArrayItem(list, i, cos::newInteger(objects, false, 0));
    for (int i = 0; i < pages; ++i)
        cos::putDictEntry(dictionaryOf(document, i), internAtom("Annots"), list);
    const std::string file = saveToNewFile(document, "shared.pdf");
    EXPECT_NE(catchError([&] { openFile(file); }), 0);
}

TEST_F(DocumentsTest, FlagsArePutBack)
{
    const PDDoc document = openForm("plain.pdf");
    PDModel.setDocFlags(document, 2);
    // Making an object marks the document as modified even though nothing refers to it: 2 and
    // docModified, which is 1, make 3.
    Cos.newDictionary(PDModel.getCosDoc(document), false, 1);
    EXPECT_EQ(PDModel.getDocFlags(document), 3u);
    PDModel.clearDocFlags(document, docModified);
    EXPECT_EQ(PDModel.getDocFlags(document), 2u);
    // Setting adds to the flags already there, so the 2 remains.
    PDModel.setDocFlags(document, docModified);
    EXPECT_EQ(PDModel.getDocFlags(document), 3u);
}

}
}
