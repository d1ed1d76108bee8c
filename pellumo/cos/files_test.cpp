/*
 * Checks opening and saving on real files: sound, encrypted, damaged, cut off, signed and hostile
 * in size. The fixture gives each test a folder of its own, and qpdf serves both to convert sample
 * forms and as an independent judge of what was written. Most tests follow one path: build or
 * convert a file, open it, change a field, save it, and then reopen the result and compare. Small
 * builders write PDF syntax by hand where the exact bytes, offsets or table entries matter. Tests
 * that tighten process limits put them back before they go on.
 */
#include "pellumo/cos/changed_file.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/holes.h"

#include "pellumo/cos/filters.h"
#include "pellumo/cos/limits.h"
#include "pellumo/cos/safe_file.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/cos/testing.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/support.h"
#include "system/evaluation_time.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <utility>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace pellumo::cos {
namespace {

const std::string forms = "resources/test-forms/";

// Fixture with a folder that lives as long as one test, and shorthands for what the tests do most.
// Tests that save to the same name in it overwrite what an earlier round left there, so each round
// has to read its result before the next one begins.
class PdfFiles : public CosTest {
protected:
    ~PdfFiles() override { std::filesystem::remove_all(folder_); }

    std::string path(const std::string& name) const { return folder_ / name; }

    // A file in the test's folder with these bytes.
    std::string write(const std::string& name, std::string_view bytes) const
    {
        // The stream is a temporary that ends with this statement, so the bytes are flushed and
        // the file is closed before its path is returned.
        std::ofstream{path(name), std::ios::binary} << bytes;
        return path(name);
    }

    static void run(const std::string& command)
    {
        EXPECT_EQ(std::system(command.c_str()), 0) << command;
    }

    // What qpdf makes of a form with the given options.
    std::string convert(const std::string& form, const std::string& options) const
    {
        const std::string result = path("converted.pdf");
        run("qpdf " + options + ' ' + forms + form + ' ' + result);
        return result;
    }

    // Whether qpdf finds anything wrong in the file, warnings included.
    static bool isSound(const std::string& file, const std::string& password = "")
    {
        const std::string command = "qpdf --check --password=" + password + " " + file;
        // The first run is silent. Only when it fails is the check run again with its output sent
        // to stderr, so that the log tells what qpdf found.
        return std::system((command + " >/dev/null 2>&1").c_str()) == 0
            || std::system((command + " >&2").c_str()) == 0;
    }

    CosDoc openFile(const std::string& file, const std::string& password = "")
    {
        CosDoc document = nullptr;
        // The password is offered once. The first call finds `asked` false and returns the
        // password, the second finds it true and returns nothing, which gives up. Without that, a
        // wrong password would be asked for without end.
        const OpenResult result = cos::openFile(file, document, [&, asked = false]() mutable {
            return std::exchange(asked, true) ? std::nullopt : std::optional{password};
        });
        EXPECT_EQ(result, OpenResult::opened) << file;
        // When opening failed, an empty document takes the place of the missing one, so that the
        // test reports the failure above and goes on without a null handle.
        return open(result == OpenResult::opened ? document : newDocument());
    }

    static CosObj form(CosDoc document)
    {
        return getDictEntry(getDocRoot(document), key("AcroForm"));
    }
    static CosObj field(CosDoc document, int index)
    {
        return getArrayItem(getDictEntry(form(document), key("Fields")), index);
    }
    static CosObj flateStream(CosDoc document, const std::string& data)
    {
        // The data are given plain and the filter is only named here; tests read such a stream
        // back with `decoded` and expect the same plain data.
        const CosObj attributes = newDictionary(document, false, 1);
        putDictEntry(attributes, key("Filter"), newName(document, false, key("FlateDecode")));
        const ByteStream source
            = support::openMemoryReadStream(data.data(), static_cast<std::uint32_t>(data.size()));
        const CosObj stream
            = newStream(document, true, source, 0, true, attributes, getNullObject(), -1);
        support::closeStream(source);
        return stream;
    }
    static std::string decoded(CosObj stream)
    {
        std::string data = storedBytes(stream);
        EXPECT_TRUE(decodeStreamData(stream, data));
        return data;
    }
    static std::string bytes(CosObj string)
    {
        std::int32_t length = 0;
        // The length comes separately because the bytes may contain zeros, as identifiers and
        // binary values do; a string made from the pointer alone would end at the first one.
        const char* start = getStringBytes(string, &length);
        return {start, static_cast<std::size_t>(length)};
    }
    static CosObj string(CosDoc document, const std::string& bytes)
    {
        return newString(document, false, bytes.data(), static_cast<std::int32_t>(bytes.size()));
    }

private:
    static std::filesystem::path newFolder()
    {
        // mkdtemp writes the name it has chosen over the six X, so it needs a string of its own
        // that can be changed.
        std::string name = std::filesystem::temp_directory_path() / "pellumo-cos-XXXXXX";
        return ::mkdtemp(name.data());
    }

    std::filesystem::path folder_ = newFolder();
};

using Save = void (*)(CosDoc, const std::string&);

// Runs each kind of file through a first save of either sort, and then through an incremental one
// on top. A whole save must not begin with the old bytes and an incremental one must, which is
// what comparing starts_with with the choice of `first` says. The result is read back twice: by
// this code and, after qpdf has decrypted it, as a plain file.
TEST_F(PdfFiles, AreSavedSoundlyOfEveryKind)
{
    struct Case {
        const char* form;
        const char* options; // for qpdf; null to take the file as it is
        const char* password = "";
    };
    // qpdf takes the user's password, then the owner's, then the key length. The cases open the
    // files with either of them, so both ways to the key are tried, for RC4 and AES, with and
    // without object streams.
    for (const auto& [form, options, password] : std::initializer_list<Case>{
             {"reportlab.pdf", nullptr},
             {"libreoffice.pdf", nullptr},
             {"object-streams.pdf", nullptr},
             {"libreoffice.pdf", "--linearize --object-streams=generate"},
             {"reportlab.pdf", "--allow-weak-crypto --encrypt us er 40 --", "us"},
             {"reportlab.pdf", "--allow-weak-crypto --encrypt us er 128 --use-aes=n --", "er"},
             {"reportlab.pdf", "--allow-weak-crypto --encrypt us er 128 --use-aes=y --", "us"},
             {"libreoffice.pdf", "--encrypt us er 256 --", "us"},
             {"libreoffice.pdf", "--object-streams=generate --encrypt us er 256 --", "er"},
             {"libreoffice.pdf",
                 "--allow-weak-crypto --encrypt us er 128 --use-aes=y "
                 "--cleartext-metadata --",
                 "us"},
         }) {
        SCOPED_TRACE(std::string{form} + ' ' + (options ? options : ""));
        const std::string source = options ? convert(form, options) : forms + form;
        const std::string before = readWholeFile(source).value();
        for (const Save first : {saveWhole, saveIncrementally}) {
            const std::string saved = path("saved.pdf");
            const CosDoc document = openFile(source, password);
            EXPECT_FALSE(isDocDirty(document));
            const CosObj changed = field(document, 0);
            const std::string untouched = text(field(document, 1));
            // Parentheses, a backslash, a line end and bytes above 127: what has to be escaped or
            // kept as it is in a string. A bare CR LF would be read back as a single LF.
            const std::string value = "new (value) \\ \r\n \xFE\xFF";
            putDictEntry(changed, key("V"), string(document, value));
            const CosObj added = flateStream(document, "data");
            putDictEntry(added, key("Text"), string(document, "added"));
            // The new stream is reachable only through the field, and below the stream gets an
            // entry that leads back to the field. Saving has to cope with that ring, and the last
            // check of the round follows it: field, Added, More, and the same handle again.
            putDictEntry(changed, key("Added"), added);
            EXPECT_TRUE(isDocDirty(document));
            first(document, saved);
            EXPECT_FALSE(isDocDirty(document));
            EXPECT_TRUE(isSound(saved, password));
            EXPECT_EQ(readWholeFile(saved)->starts_with(before), first == saveIncrementally);

            // The document goes on from there, and so does one that opens the result.
            putDictEntry(added, key("More"), changed);
            saveIncrementally(document, saved);
            EXPECT_TRUE(isSound(saved, password));
            const CosDoc reopened = openFile(saved, password);
            EXPECT_EQ(isEncrypted(reopened), *password != '\0');
            EXPECT_EQ(getObjectNumber(field(reopened, 0)), getObjectNumber(changed));
            EXPECT_EQ(text(field(reopened, 0)), text(changed));
            EXPECT_EQ(text(field(reopened, 1)), untouched);
            // Somebody else reads the same.
            const std::string plain = path("plain.pdf");
            run("qpdf --decrypt --password=" + std::string{password} + ' ' + saved + ' ' + plain);
            const CosObj read = field(openFile(plain), 0);
            EXPECT_EQ(bytes(getDictEntry(read, key("V"))), value);
            EXPECT_EQ(decoded(getDictEntry(read, key("Added"))), "data");
            EXPECT_EQ(getDictEntry(getDictEntry(field(reopened, 0), key("Added")), key("More")),
                field(reopened, 0));
        }
    }
}

// Damages sound files in ways that force a repair, then saves each one both ways. The text of the
// first field is the witness: it has to be a dictionary at all, and to read the same after each
// save.
TEST_F(PdfFiles, OpenAfterDamage)
{
    const std::string table = convert("reportlab.pdf", "");
    const std::string tableBytes = readWholeFile(table).value();
    const int number = getObjectNumber(field(openFile(table), 0));
    const std::string streams
        = readWholeFile(convert("libreoffice.pdf", "--object-streams=generate")).value();
    const std::string locked
        = readWholeFile(convert("reportlab.pdf", "--encrypt us er 256 --")).value();
    const auto replaced = [](std::string bytes, const std::string& from, const std::string& to) {
        // The last occurrence is the one that counts: offsets and startxref stand behind the
        // objects. With "1" put in front of the number, a startxref of 4321 becomes 14321.
        const std::size_t at = bytes.rfind(from);
        EXPECT_NE(at, bytes.npos);
        return bytes.replace(at, from.size(), to);
    };
    const auto cut = [](const std::string& bytes, std::size_t end) {
        return bytes.substr(0, bytes.size() - end);
    };
    // Every offset of the table is off by more than white space.
    std::string shifted = tableBytes;
    // The line has 22 bytes, so the objects from number 1 on lie 22 bytes behind the places that
    // the table and startxref give.
    shifted.insert(shifted.find("1 0 obj"), "% nothing to see here\n");
    // Only the offset of the first field is wrong, which shows when it is asked for.
    char offset[16];
    // The search finds the line end before the object, and one more is its first digit, which the
    // table points to. Ten digits with leading zeros are how the table spells it, so the text can
    // be replaced there without moving anything.
    std::snprintf(offset, sizeof offset, "%010zu",
        tableBytes.find('\n' + std::to_string(number) + " 0 obj") + 1);
    for (const auto& [name, damaged, password] :
        std::initializer_list<std::tuple<const char*, std::string, const char*>>{
            {"no startxref", replaced(tableBytes, "startxref", "startxxxx"), ""},
            {"cut trailer", cut(tableBytes, 100), ""},
            {"cut object streams", cut(streams, 60), ""},
            {"startxref of a stream", replaced(streams, "startxref\n", "startxref\n1"), ""},
            {"shifted offsets", shifted, ""},
            {"one wrong offset", replaced(tableBytes, offset, "0000000020"), ""},
            {"junk before the header", "junk\n" + tableBytes, ""},
            {"encrypted", replaced(locked, "startxref\n", "startxref\n1"), "us"},
            {"encrypted, cut trailer", locked.substr(0, locked.rfind("/Encrypt")), "us"},
        }) {
        SCOPED_TRACE(name);
        const CosDoc document = openFile(write("damaged.pdf", damaged), password);
        ASSERT_EQ(getObjectType(field(document, 0)), CosKind::dictionary);
        const std::string before = text(field(document, 0));
        for (const Save save : {saveIncrementally, saveWhole}) {
            // Makes a change, since an incremental save of an unchanged document writes no more
            // than what is there.
            setVersion(document, {1, 7});
            save(document, path("saved.pdf"));
            EXPECT_TRUE(isSound(path("saved.pdf"), password));
            EXPECT_EQ(text(field(openFile(path("saved.pdf"), password), 0)), before);
        }
    }
}

TEST_F(PdfFiles, ObjectsWithNonsenseInThemAreWrittenAnew)
{
    const std::string sound = readWholeFile(convert("reportlab.pdf", "")).value();
    const std::string_view author = "/Author (anonymous)";
    const std::size_t at = sound.find(author);
    ASSERT_NE(at, sound.npos);
    // In turn: a stray > where a string should start, a string where a key should be, a value
    // whose key is blank, and a value with a reference too many behind it. If the text were copied
    // as it stands, qpdf would complain about the saved file.
    for (const char* nonsense : {"/Author >anonymous)", "(Autho) (anonymous)",
             "        (anonymous)", "/Author (a) 1 0 R  "}) {
        std::string bytes = sound;
        bytes.replace(at, author.size(), nonsense); // of the same length: all offsets still hold
        saveWhole(openFile(write("nonsense.pdf", bytes)), path("saved.pdf"));
        EXPECT_TRUE(isSound(path("saved.pdf"))) << nonsense;
    }
}

// A file whose field only newer readers see: the table calls it free, a stream beside it doesn't.
std::string hybridFile(bool isSigned = false)
{
    std::string file = "%PDF-1.5\n", table = "xref\n0 7\n0000000004 65535 f \n";
    // The entry is made before the object is appended, so the size of the file at that moment is
    // the object's offset. Entries carry no numbers, so the objects have to be added in the order
    // of theirs.
    const auto add = [&](const std::string& object) {
        char entry[32];
        std::snprintf(entry, sizeof entry, "%010zu 00000 n \n", file.size());
        table += entry;
        file += object + "\nendobj\n";
    };
    // When signed, object 3 is a dictionary with a ByteRange that the catalog refers to. Otherwise
    // it is one that nothing refers to, with a text that tests can search for.
    const std::string seal = isSigned ? "/Seal 3 0 R" : "";
    add("1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>" + seal + ">>");
    add("2 0 obj <</Type/Pages/Count 0/Kids[]>>");
    add(isSigned ? "3 0 obj <</ByteRange[0 9 10 20]>>" : "3 0 obj <</Nothing(refers here)>>");
    // Object 4 as older readers see it: free, and the end of the free list that entry 0 starts
    // with its 4.
    table += "0000000000 00000 f \n";
    // "4 0 " is the index of the object stream: object 4 begins at 0, counted from First, which is
    // 4 because the index has four characters.
    const std::string member = "4 0 <</FT/Tx/T(hidden)/V(old)>>";
    add("5 0 obj <</Type/ObjStm/N 1/First 4/Length " + std::to_string(member.size()) + ">>stream\n"
        + member + "\nendstream");
    const std::string hidden = std::to_string(file.size());
    // One entry, for object 4. With widths 1, 2 and 1 the digits 02 0005 00 read as type 2, a
    // member of object stream 5, at index 0. The nine bytes of Length include the > that ends the
    // hex data.
    add("6 0 obj <</Type/XRef/Size 7/W[1 2 1]/Index[4 1]/Filter/ASCIIHexDecode/Length 9"
        ">>stream\n02000500>\nendstream");
    return file + table + "trailer <</Size 7/Root 1 0 R/XRefStm " + hidden + ">>\nstartxref\n"
        + std::to_string(file.size()) + "\n%%EOF\n";
}

// Both saves drop what is destroyed or unreferenced among the new objects. They differ for an old
// object that nothing refers to: a whole save loses it, an incremental one keeps it among the
// bytes it begins with.
TEST_F(PdfFiles, LoseWhatWasDestroyedOrIsNotReferredTo)
{
    for (const Save save : {saveWhole, saveIncrementally}) {
        const CosDoc document = openFile(write("hybrid.pdf", hybridFile()));
        const CosObj hidden = field(document, 0);
        EXPECT_EQ(bytes(getDictEntry(hidden, key("V"))), "old");
        putDictEntry(hidden, key("V"), string(document, "new"));
        // One is referred to and then destroyed, so its entry has to be missing after reopening.
        // The other is never referred to, so its number must not appear as an object.
        const CosObj destroyed = newDictionary(document, true, 0);
        const CosObj unused = newDictionary(document, true, 0);
        putDictEntry(hidden, key("Destroyed"), destroyed);
        destroyObject(destroyed);
        save(document, path("saved.pdf"));
        EXPECT_TRUE(isSound(path("saved.pdf")));
        const std::string written = readWholeFile(path("saved.pdf")).value();
        EXPECT_EQ(written.find(std::to_string(getObjectNumber(unused)) + " 0 obj"), written.npos);
        EXPECT_EQ(written.find("refers here") != written.npos, save == saveIncrementally);
        const CosDoc reopened = openFile(path("saved.pdf"));
        EXPECT_EQ(bytes(getDictEntry(field(reopened, 0), key("V"))), "new");
        EXPECT_FALSE(dictHasKey(field(reopened, 0), key("Destroyed")));

        // An object that was left out comes back when something refers to it.
        putDictEntry(unused, key("Text"), string(document, "back"));
        putDictEntry(hidden, key("Back"), unused);
        // Destroying an object that came from the file counts as well: the catalog's entry for it
        // is gone in the next save.
        destroyObject(getDictEntry(getDocRoot(document), key("Pages")));
        save(document, path("saved.pdf"));
        const CosDoc last = openFile(path("saved.pdf"));
        EXPECT_EQ(text(getDictEntry(field(last, 0), key("Back"))), "<</Text (back)>>");
        EXPECT_FALSE(dictHasKey(getDocRoot(last), key("Pages")));
    }
}

// A signed file may only be appended to, whichever save is used, and also when its table has to be
// repaired. The same holds until the signature is taken out; from then on, no trace of it may
// remain.
TEST_F(PdfFiles, KeepTheBytesThatWereSigned)
{
    const std::string signedFile = hybridFile(true);
    std::string lostTable = signedFile, wrongOffset = signedFile;
    // "startxref\n" has ten characters, so the digit lands in front of the offset and the table
    // can't be found there.
    lostTable.insert(lostTable.rfind("startxref") + 10, "1");
    char pages[16]; // which nobody asks for before the first save
    std::snprintf(pages, sizeof pages, "%010zu", signedFile.find("2 0 obj"));
    wrongOffset.replace(wrongOffset.rfind(pages), 10, "0000000020");
    for (const std::string& original : {signedFile, lostTable, wrongOffset}) {
        const std::string source = write("signed.pdf", original), saved = path("saved.pdf");
        const CosDoc document = openFile(source);
        // Nothing has changed, so the copy has to equal the original to the byte, even one whose
        // table is wrong.
        saveCopy(document, saved);
        EXPECT_EQ(readWholeFile(saved), original);
        const CosObj gone = newDictionary(document, true, 0),
                     added = newDictionary(document, true, 0);
        putDictEntry(field(document, 0), key("Added"), added);
        destroyObject(gone);
        saveIncrementally(document, saved);
        // Who signs that next may count the numbers to find a new one.
        EXPECT_NE(readWholeFile(saved)->find(" 65535 f", original.size()), std::string::npos);
        EXPECT_TRUE(dictHasKey(getDocRoot(document), key("Pages")));
        // saveWhole is among them on purpose: for a signed document it has to append as well, so
        // each result must still start with the original bytes. Mixing it with copies also checks
        // that a copy doesn't disturb what the next save builds on.
        for (const Save save : {saveCopy, saveCopy, saveWhole, saveCopy}) {
            const std::string value = std::to_string(readWholeFile(saved)->size());
            putDictEntry(field(document, 0), key("V"), string(document, value));
            save(document, saved);
            EXPECT_TRUE(isSound(saved));
            EXPECT_TRUE(readWholeFile(saved)->starts_with(original));
            const CosObj written = field(openFile(saved), 0);
            EXPECT_EQ(bytes(getDictEntry(written, key("V"))), value);
            EXPECT_EQ(text(getDictEntry(written, key("Added"))), text(added));
        }
        // Nobody needs them once the signature is gone, here or in the file of another program.
        removeDictEntry(getDocRoot(document), key("Seal"));
        for (const Save save : {saveCopy, saveIncrementally}) {
            save(document, saved);
            EXPECT_TRUE(isSound(saved));
            EXPECT_EQ(readWholeFile(saved)->find("ByteRange"), std::string::npos);
        }
        // A later catalog without the signature, added with no table of its own. It takes the
        // place of the first one, so the signature is unreferred to here as well.
        const std::string other = write("other.pdf",
            original
                + "1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>\nendobj\n");
        saveWhole(openFile(other), saved);
        EXPECT_EQ(readWholeFile(saved)->find("ByteRange"), std::string::npos);
    }
}

TEST_F(PdfFiles, FindAnObjectWhosePlaceInAStreamBecameItsGeneration)
{
    std::string file = hybridFile();
    // The last field of the entry, the index in the object stream, becomes 6 although the object
    // is the first member. The update below then uses 6 as the generation of object 4, and the
    // object still has to be found in its newer form.
    file.replace(file.find("02000500"), 8, "02000506");
    const std::string previous = file.substr(file.rfind("startxref") + 10);
    char entry[32];
    std::snprintf(entry, sizeof entry, "%010zu 00006 n \n", file.size());
    file += "4 6 obj <</FT/Tx/T(hidden)/V(new)>>\nendobj\n";
    const std::string start = std::to_string(file.size());
    // A section for object 4 alone. std::stoul stops at the line end after the number, so Prev
    // gets just the offset of the first section and nothing of the %%EOF behind it.
    file += "xref\n4 1\n" + std::string{entry} + "trailer <</Size 7/Root 1 0 R/Prev "
        + std::to_string(std::stoul(previous)) + ">>\nstartxref\n" + start + "\n%%EOF\n";
    const CosDoc document = openFile(write("edited.pdf", file));
    const CosObj edited = field(document, 0), other = getDocRoot(document);
    EXPECT_EQ(bytes(getDictEntry(edited, key("V"))), "new");
    EXPECT_TRUE(isNewerInFile(edited, other));
    EXPECT_FALSE(isNewerInFile(other, edited));
}

// An update that was only partly stored still counts as far as its objects are complete. The
// document has to say that it is incomplete, and saving has to keep the bytes that are left and
// append a sound section to them.
TEST_F(PdfFiles, KeepWhatIsLeftOfAnUpdateThatWasCutOff)
{
    const std::string signedFile = hybridFile(true);
    const std::string source = write("signed.pdf", signedFile), saved = path("saved.pdf");
    CosDoc document = openFile(source);
    EXPECT_FALSE(isFileIncomplete(document));
    putDictEntry(field(document, 0), key("V"), string(document, "new"));
    saveCopy(document, saved);
    const std::string whole = readWholeFile(saved).value();
    const std::size_t object = whole.find("endobj", signedFile.size());
    const auto valueIn = [&](const std::string& file) {
        return bytes(getDictEntry(field(openFile(file), 0), key("V")));
    };
    // The cuts go from the last few bytes back to just after the first object of the update:
    // "endobj" has six characters, so `object + 9` keeps that object whole and only three bytes of
    // what follows.
    for (const std::size_t end :
        {whole.size() - 8, whole.size() - 10, whole.size() - 30, object + 9}) {
        SCOPED_TRACE(whole.substr(end));
        const std::string cut = write("cut.pdf", whole.substr(0, end));
        document = openFile(cut);
        EXPECT_TRUE(isFileIncomplete(document));
        EXPECT_EQ(valueIn(cut), "new");
        // An incomplete file can't be passed on as it is, although it is signed, so nothing is
        // written and saveCopy has to do it.
        EXPECT_FALSE(saveUnchanged(document, saved));
        saveCopy(document, saved);
        EXPECT_TRUE(readWholeFile(saved)->starts_with(whole.substr(0, end)));
        EXPECT_TRUE(isSound(saved));
        EXPECT_EQ(valueIn(saved), "new");
    }
    // Nobody knows what followed a state that lacks its own end.
    EXPECT_TRUE(isFileIncomplete(
        openFile(write("former.pdf", signedFile.substr(0, signedFile.size() - 30)))));
    // Half an object is none, and what mail programs add is no update.
    EXPECT_NE(valueIn(write("half.pdf", whole.substr(0, object))), "new");
    // The second text has a number followed by "obj" in "2 objections", which must not be taken
    // for the beginning of an object.
    for (const char* rest : {"\r\n  \r\n", "\n-- \nSent with 2 objections\n"})
        EXPECT_FALSE(isFileIncomplete(openFile(write("mailed.pdf", whole + rest))));
}

// The catalog of the update refers to a new field that was cut off. Taking over that catalog would
// lose a field, so the document has to be as it was before the update, the old name of the field
// included.
TEST_F(PdfFiles, AreAsBeforeAnUpdateWhoseNewFieldsAreCutOff)
{
    const std::string signedFile = hybridFile(true);
    const std::string source = write("signed.pdf", signedFile), saved = path("saved.pdf");
    CosDoc document = openFile(source);
    const std::string former = bytes(getDictEntry(field(document, 0), key("T")));
    const CosObj added = newDictionary(document, true, 1);
    putDictEntry(added, key("T"), string(document, "added"));
    putDictEntry(field(document, 0), key("T"), string(document, "changed"));
    putArrayItem(getDictEntry(form(document), key("Fields")), 0, added);
    saveCopy(document, saved);
    const std::string whole = readWholeFile(saved).value();
    const std::string cut = write("cut.pdf", whole.substr(0, whole.find("(added)")));
    // The test depends on this order: the changed list of fields is still within the cut file,
    // while the new field it names is not.
    ASSERT_LT(whole.find("/Fields", signedFile.size()), whole.find("(added)"));
    // In the second round, `saved` is no longer the whole update but what the first round has
    // written from the cut file. It is complete, and still has the former name.
    for (const std::string& file : {cut, saved}) {
        document = openFile(file);
        EXPECT_EQ(isFileIncomplete(document), file == cut);
        EXPECT_EQ(bytes(getDictEntry(field(document, 0), key("T"))), former);
        putDictEntry(field(document, 0), key("V"), string(document, "new"));
        saveCopy(document, saved);
        EXPECT_TRUE(isSound(saved));
        EXPECT_EQ(bytes(getDictEntry(field(openFile(saved), 0), key("V"))), "new");
    }
}

// A copy with other contents needs another changing identifier, while the permanent one stays. The
// document itself keeps its own identifiers and only remembers the copy's in ofCopy.
TEST_F(PdfFiles, ChangedCopiesAreOtherFiles)
{
    const std::string source = write("source.pdf", hybridFile()), copy = path("copy.pdf");
    saveWhole(openFile(source), source); // with an identifier
    for (const bool isSigned : {false, true}) {
        // A comment with the mark of a signature is enough to make the file count as signed, so
        // the second round goes through the saves that append. The old contents are read before
        // `write` opens the file and empties it.
        if (isSigned)
            write("source.pdf", *readWholeFile(source) + "%/ByteRange");
        const CosDoc document = openFile(source);
        const DocumentId own = getDocumentId(document);
        saveCopy(document, copy);
        EXPECT_EQ(getDocumentId(openFile(copy)).changing, own.changing);
        std::string last = own.changing;
        for (const char* value : {"Ann", "Ben"}) {
            putDictEntry(field(document, 0), key("V"), string(document, value));
            saveCopy(document, copy);
            const DocumentId id = getDocumentId(openFile(copy));
            EXPECT_EQ(id.permanent, own.permanent);
            EXPECT_EQ(id.changing, getDocumentId(document).ofCopy);
            // Compares with the copy before and remembers this one for the next round, so that
            // Ann's and Ben's copies differ from each other and from the source.
            EXPECT_NE(std::exchange(last, id.changing), id.changing);
            EXPECT_EQ(getDocumentId(document).changing, own.changing);
        }
    }
}

// Each failure has a result of its own, and `document` stays null through all of them. Only
// running out of descriptors is raised instead.
TEST_F(PdfFiles, TellWhyTheyDontOpen)
{
    const std::string locked = convert("reportlab.pdf", "--encrypt us er 256 --");
    CosDoc document = nullptr;
    EXPECT_EQ(cos::openFile(path("missing.pdf"), document), OpenResult::missing);
    // An empty name gives the folder itself, which exists but can't be read as a file.
    EXPECT_EQ(cos::openFile(path(""), document), OpenResult::unreadable);
    EXPECT_EQ(cos::openFile(write("text.pdf", "a text"), document), OpenResult::notPdf);
    EXPECT_EQ(cos::openFile(write("empty.pdf", ""), document), OpenResult::notPdf);
    EXPECT_EQ(cos::openFile(forms + "beyond-repair.pdf", document), OpenResult::unreadable);
    {
        rlimit usual{};
        getrlimit(RLIMIT_NOFILE, &usual);
        // With a soft limit of 0, no new descriptor can be opened, so the file fails to open with
        // EMFILE. The hard limit is kept, because without privileges it couldn't be raised again.
        const rlimit few{0, usual.rlim_max};
        setrlimit(RLIMIT_NOFILE, &few);
        const std::int32_t error
            = catchError([&] { cos::openFile(forms + "reportlab.pdf", document); });
        // Put back before the check, so that reporting a failure and the tests that follow can
        // open files.
        setrlimit(RLIMIT_NOFILE, &usual);
        EXPECT_EQ(error, errFileOpen) << "nothing is wrong with the file";
    }
    EXPECT_EQ(cos::openFile(locked, document), OpenResult::wrongPassword);
    int asked = 0;
    const auto answer = [&]() -> std::optional<std::string> {
        // Two wrong answers, then none: the count reaches 3 because the call that gives up is
        // counted, too.
        return ++asked < 3 ? std::optional<std::string>{"wrong"} : std::nullopt;
    };
    EXPECT_EQ(cos::openFile(locked, document, answer), OpenResult::wrongPassword);
    EXPECT_EQ(asked, 3);
    EXPECT_EQ(document, nullptr);
    EXPECT_FALSE(isOpenedAsOwner(openFile(locked, "us")));
    EXPECT_TRUE(isOpenedAsOwner(openFile(locked, "er")));
    EXPECT_TRUE(isOpenedAsOwner(openFile(forms + "reportlab.pdf")));
}

// A file with these objects, numbered from 1, and a sound table.
std::string fileOf(const std::vector<std::string>& objects, const std::string& trailer = "")
{
    // One more than there are objects, as number 0, the head of the free list, takes an entry as
    // well.
    const std::string size = std::to_string(objects.size() + 1);
    std::string file = "%PDF-1.7\n", table = "xref\n0 " + size + "\n0 65535 f\n";
    for (std::size_t number = 1; const std::string& object : objects) {
        table += std::to_string(file.size()) + " 0 n\n";
        file += std::to_string(number++) + " 0 obj " + object + " endobj\n";
    }
    return file + table + "trailer <</Root 1 0 R /Size " + size + trailer + ">>\nstartxref\n"
        + std::to_string(file.size()) + "\n%%EOF\n";
}

std::string streamWith(const std::string& entries, const std::string& data)
{
    // Length counts the data alone; the line end before endstream isn't part of them.
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">> stream\n" + data
        + "\nendstream";
}

TEST_F(PdfFiles, KeepDanglingReferencesNull)
{
    // The file ends with number 2, yet its second object refers to 3 and 5, which don't exist. The
    // key says that nobody reads that object before the save.
    const std::string file = write("a.pdf", fileOf({"<</Unread 2 0 R>>", "[3 0 R 5 0 R]"}));
    for (const Save save : {saveWhole, saveIncrementally}) {
        const CosDoc document = openFile(file);
        // Three new objects would take 3, 4 and 5 if numbers were simply counted on, and then the
        // dangling references would suddenly lead to two of them.
        for (const char* name : {"A", "B", "C"})
            putDictEntry(getDocRoot(document), key(name), newDictionary(document, true, 0));
        save(document, path("b.pdf"));
        const CosObj unread = getDictEntry(getDocRoot(openFile(path("b.pdf"))), key("Unread"));
        for (const int i : {0, 1})
            EXPECT_EQ(getObjectType(getArrayItem(unread, i)), CosKind::null);
    }
}

TEST_F(PdfFiles, EntriesThatLeadToLostObjectsAreLeftOut)
{
    const std::string whole
        = fileOf({"<</Type /Catalog /Glyphs <</a 2 0 R /b 3 0 R>> >>", "(a)", "(b)"});
    // Cut before object 3, so the table is lost with it and the file has to be repaired. Of the
    // two glyphs, /a still leads to an object and stays, while the entry of /b has to go.
    const CosDoc document = openFile(write("cut.pdf", whole.substr(0, whole.find("3 0 obj"))));
    saveWhole(document, path("saved.pdf"));
    const std::string saved = *readWholeFile(path("saved.pdf"));
    EXPECT_NE(saved.find("/a "), saved.npos);
    EXPECT_EQ(saved.find("/b "), saved.npos);
}

// Each new object takes the place of one that was there before, as the looks of fields do.
TEST_F(PdfFiles, DontGrowFromSaveToSave)
{
    for (const char* form : {"reportlab.pdf", "object-streams.pdf"}) {
        std::string file = forms + form;
        std::vector<std::size_t> sizes;
        // Each round opens what the one before has saved and replaces both streams, so the former
        // two are no longer referred to. If they or their numbers were kept, the size would rise
        // ten times.
        for (int i = 0; i < 10; ++i) {
            const CosDoc document = openFile(file);
            for (const int index : {0, 1})
                putDictEntry(field(document, index), key("Look"), flateStream(document, "look"));
            file = path("saved.pdf");
            saveWhole(document, file);
            EXPECT_TRUE(isSound(file));
            sizes.push_back(std::filesystem::file_size(file));
        }
        constexpr std::size_t freeNumber = 9; // which one save may list, and the next one uses
        EXPECT_LE(sizes.back(), sizes.front() + freeNumber) << form;
        // Some readers take links between free numbers for places in the file.
        EXPECT_EQ(readWholeFile(file)->find(" 00000 f"), std::string::npos) << form;

        // Updates take free numbers, too.
        const CosDoc document = openFile(file);
        putDictEntry(field(document, 1), key("Look"), flateStream(document, "new"));
        saveIncrementally(document, file);
        EXPECT_TRUE(isSound(file));
        const CosDoc reopened = openFile(file);
        EXPECT_EQ(decoded(getDictEntry(field(reopened, 0), key("Look"))), "look");
        EXPECT_EQ(decoded(getDictEntry(field(reopened, 1), key("Look"))), "new");
    }
}

// A long session makes and destroys objects by the thousand.
TEST_F(PdfFiles, DontGrowWithWhatWasDestroyedBeforeASave)
{
    // Each stream is destroyed as soon as its successor is there, so only a few are alive at a
    // time. The highest number stays below 500 only if the numbers of destroyed ones are used
    // again.
    const CosDoc document = openFile(forms + "reportlab.pdf");
    // One that isn't written keeps a reference, as the steps do that can be undone.
    const CosObj kept = newArray(document, false, 1);
    const CosObj gone = newDictionary(document, true, 0);
    putArrayItem(kept, 0, gone);
    destroyObject(gone);
    std::int32_t highest = 0;
    for (int i = 0; i < 5000; ++i) {
        const CosObj look = flateStream(document, std::to_string(i));
        highest = std::max(highest, getObjectNumber(look));
        if (const CosObj before = getDictEntry(field(document, 0), key("Look"));
            getObjectType(before) != CosKind::null)
            destroyObject(before);
        putDictEntry(field(document, 0), key("Look"), look);
        // The number of `gone` is the exception: the array still refers to it, so a new stream
        // that got it would show up here in place of null.
        ASSERT_EQ(getObjectType(getArrayItem(kept, 0)), CosKind::null) << i;
    }
    EXPECT_LT(highest, 500);
    // The incremental save comes first, while the thousands of destroyed objects are still fresh;
    // the whole one follows from the state it leaves.
    for (const Save save : {saveIncrementally, saveWhole}) {
        save(document, path("saved.pdf"));
        EXPECT_TRUE(isSound(path("saved.pdf")));
        const CosDoc reopened = openFile(path("saved.pdf"));
        EXPECT_EQ(decoded(getDictEntry(field(reopened, 0), key("Look"))), "4999");
    }
}

// Even if newer ones are still there. Some may be kept to be put back, and nothing else has them.
TEST_F(PdfFiles, HaveNoRoomForThousandsOfObjectsThatAreGone)
{
    constexpr int count = 300;
    const auto areThere = [](CosDoc document) {
        const CosObj list = getDictEntry(field(document, 0), key("List"));
        int found = 0;
        for (int i = 0; i < count; ++i) {
            // Each entry holds its own index, so it shows not only when one is lost but also when
            // two have changed places.
            const CosObj entry = getDictEntry(getArrayItem(list, i), key("Place"));
            found += getObjectType(entry) == CosKind::integer && getInteger(entry) == i;
        }
        return found == count;
    };
    for (const Save save : {saveWhole, saveCopy})
        for (const int keptOfEight : {0, 7, 8}) {
            const CosDoc document = openFile(forms + "reportlab.pdf");
            std::vector<CosObj> gone(5000);
            for (CosObj& object : gone)
                object = newDictionary(document, true, 0);
            const CosObj list = newArray(document, false, 0);
            putDictEntry(field(document, 0), key("List"), list);
            for (int i = 0; i < count; ++i) {
                putArrayItem(list, i, newDictionary(document, true, 1));
                putDictEntry(getArrayItem(list, i), key("Place"), newInteger(document, false, i));
            }
            const CosObj undo = newArray(document, false, 0);
            for (int i = 0; i < 5000; ++i)
                if (i % 8 < keptOfEight)
                    putArrayItem(undo, i, gone[i]);
                else
                    destroyObject(gone[i]);
            const std::string file = path("saved.pdf");
            save(document, file);
            // Entries of 20 bytes in a plain table would need 100,000 bytes for the 5000 objects
            // alone, so this fails if they are listed one by one.
            EXPECT_LT(std::filesystem::file_size(file), 50'000);
            EXPECT_TRUE(areThere(document) && areThere(openFile(file))) << keptOfEight;
            for (int i = 0; i < 5000; ++i)
                if (i % 8 < keptOfEight) {
                    ASSERT_EQ(getArrayItem(undo, i), gone[i]) << i;
                }

            // An update on top has to find its way, too: the numbers that the first save has
            // settled on must fit what is appended now.
            putDictEntry(field(document, 1), key("Look"), flateStream(document, "new"));
            saveIncrementally(document, file);
            EXPECT_TRUE(isSound(file));
            const CosDoc reopened = openFile(file);
            EXPECT_TRUE(areThere(reopened));
            EXPECT_EQ(decoded(getDictEntry(field(reopened, 1), key("Look"))), "new");
        }
}

TEST_F(PdfFiles, GetASoundIdForADamagedOne)
{
    // Broken syntax, one part instead of two, a second part of the wrong type, no array at all,
    // and a reference to nothing. The saved file has to have two strings: the first is taken over
    // where it was readable, the second is a new one of 16 bytes.
    for (const std::string id : {"[x01><02>]", "[(kept)]", "[(kept) 1]", "7", "9 0 R"})
        for (const Save save : {saveWhole, saveCopy}) {
            save(openFile(write("a.pdf", fileOf({"<<>>"}, "/ID " + id))), path("b.pdf"));
            const CosObj parts = getDictEntry(getTrailer(openFile(path("b.pdf"))), key("ID"));
            ASSERT_EQ(getArrayLength(parts), 2) << id;
            EXPECT_EQ(bytes(getArrayItem(parts, 0)) == "kept", id.starts_with("[(kept)")) << id;
            EXPECT_EQ(bytes(getArrayItem(parts, 1)).size(), 16u) << id;
        }
}

TEST_F(PdfFiles, WithoutAnIdGetOneThatTheirCopiesShare)
{
    const std::string file = write("a.pdf", fileOf({"<<>>"}));
    std::set<std::string> ids;
    for (const Save save : {saveWhole, saveCopy}) {
        save(openFile(file), path("b.pdf"));
        saveCopy(openFile(path("b.pdf")), path("c.pdf"));
        ids.insert(getDocumentId(openFile(path("c.pdf"))).permanent);
    }
    // The set has one element only if each opening makes the same permanent identifier, so it
    // can't be random: copies made in separate sessions from a file without one still belong
    // together.
    EXPECT_EQ(ids, std::set{getDocumentId(openFile(file)).permanent});
}

TEST_F(PdfFiles, AreReadWithALongChainOfLengths)
{
    // The length of each stream refers to the next object, which is a stream with the same
    // problem, and the last one refers to number 29,999, which doesn't exist. Following the chain
    // by recursion would go almost 30,000 calls deep. The data have to be found without a usable
    // length.
    std::vector<std::string> objects{"<</Data 2 0 R>>"};
    for (int next = 3; next < 30'000; ++next)
        objects.push_back("<</Length " + std::to_string(next) + " 0 R>> stream\nx\nendstream");
    const CosDoc document = openFile(write("a.pdf", fileOf(objects)));
    EXPECT_EQ(decoded(getDictEntry(getDocRoot(document), key("Data"))), "x");
}

TEST_F(PdfFiles, AreRepairedAndSavedWithMoreNamesThanThereAreAtoms)
{
    std::string names = "<<";
    for (int i = 0; i < 70'000; ++i)
        names += "/d" + std::to_string(i) + " 1";
    const std::string whole = fileOf({"<</Type/Catalog /Dests 2 0 R>>", names + ">>"});
    // Without table and trailer, the catalog is found by looking through the objects. The names
    // then have to come out spelled and ordered as they were, though there are too many to make an
    // atom of each.
    saveWhole(openFile(write("a.pdf", whole.substr(0, whole.find("xref")))), path("b.pdf"));
    EXPECT_NE(readWholeFile(path("b.pdf"))->find(names), std::string::npos);
}

TEST_F(PdfFiles, UnpackWithinLimits)
{
    // 40 MiB of zeros, packed twice, so that few bytes in the file unfold in two steps. The header
    // has nine bytes, which makes 9 the offset of this stream, and it has to be unpacked to open
    // the file at all.
    const std::string bomb = deflateBytes(deflateBytes(std::string(40 << 20, '\0')));
    const std::string file = write("a.pdf",
        "%PDF-1.7\n1 0 obj " + streamWith("/Type/XRef /W[1 1 1] /Filter[/Fl /Fl]", bomb)
            + "\nstartxref 9");
    CosDoc document = nullptr;
    EXPECT_EQ(catchError([&] { cos::openFile(file, document); }), errDecodesTooLarge);

    std::string numbers, comments, references;
    // Member i gets number 100 + i and begins at 2 * i, at the i-th "% ". As no line end follows,
    // the comment there runs to the end of the data, so each member reaches over the same 4 MiB of
    // spaces: 40 of them add up to 160 MiB.
    for (int i = 0; i < 40; ++i) {
        numbers += std::to_string(100 + i) + ' ' + std::to_string(2 * i) + ' ';
        comments += "% ";
        references += std::to_string(100 + i) + " 0 R ";
    }
    const std::string overlapping = write("b.pdf",
        "%PDF-1.7\n1 0 obj "
            + streamWith("/Type/ObjStm /N 40 /Filter/Fl /First " + std::to_string(numbers.size()),
                deflateBytes(numbers + comments + std::string(4 << 20, ' ')))
            + " endobj 2 0 obj <</Type/Catalog /A[" + references
            + "]>> endobj trailer <</Root 2 0 R>>");
    EXPECT_EQ(catchError([&] {
        const CosObj items = getDictEntry(getDocRoot(openFile(overlapping)), internAtom("A"));
        for (std::int32_t i = 0; i < 40; ++i)
            getArrayItem(items, i);
    }),
        errDecodesTooLarge)
        << "each is short, but all of them end with the same comment";
    std::string vastFile = "%PDF-1.7\n", places(4, '\0');
    // Appends an entry for the cross-reference stream, with widths 1, 2 and 1: type 1, the offset
    // with its high byte first, and generation 0. `places` starts with four zeros for object 0.
    // Two bytes can hold offsets up to 65,535, so what stands before an object has to stay below
    // that.
    const auto add = [&](const std::string& object) {
        places += {'\1', static_cast<char>(vastFile.size() >> 8),
            static_cast<char>(vastFile.size()), '\0'};
        vastFile += object + " endobj\n";
    };
    add("1 0 obj <</Type/Catalog/Pages 2 0 R>>");
    add("2 0 obj <</Type/Pages/Kids[]/Count 0>>");
    add("3 0 obj "
        + streamWith("/Type/ObjStm /N 1 /First 4 /Filter/Fl",
            deflateBytes("5 0 [" + std::string(40 << 20, ' ') + "]")));
    const std::string start = std::to_string(vastFile.size());
    // The argument is put together before `add` appends an entry for object 4, so `places` holds
    // entries 0 to 3 here. Four zeros follow for object 4, and then object 5 as type 2, in object
    // stream 3 at index 0.
    add("4 0 obj "
        + streamWith("/Type/XRef /Size 6 /W[1 2 1] /Root 1 0 R",
            places + std::string(4, '\0') + std::string{'\2', '\0', '\3', '\0'}));
    const CosDoc vast = openFile(write("c.pdf", vastFile + "startxref\n" + start + "\n%%EOF\n"));
    // Object 5 unpacks to 40 MiB, and nothing refers to it. Opening succeeds without it, so there
    // has to be another way to learn of it than an error.
    EXPECT_FALSE(hasHoles(vast));
    EXPECT_TRUE(hasVastObjects(vast)) << "nobody hears that it can't be saved";

    // Each ten bytes begin an object with a string that never ends. Reading on from each of the
    // 200,000 beginnings to the end of the 2 MB would mean going over some 200,000 million bytes.
    std::string endless = "%PDF-1.7\n";
    for (int i = 0; i < 200'000; ++i)
        endless += "1 0 obj<<(";
    CosDoc none = nullptr; // and not after hours
    EXPECT_EQ(cos::openFile(write("d.pdf", endless), none), OpenResult::unreadable);

    // 0x81 is 129, and a run has 257 - 129 = 128 bytes. The 50 pairs would give 6400 bytes, so the
    // room of 1000 is exceeded with the eighth.
    std::string runs(100, '\x81'); // each pair is 128 bytes
    std::size_t room = 1000;
    EXPECT_EQ(
        catchError([&] { decodeStreamData(parse("<</Filter/RunLengthDecode>>"), runs, room); }),
        errDecodesTooLarge);

    const std::string large = deflateBytes(std::string(10 << 20, ' '));
    // The limit belongs to the whole process, so it is put back below, along with a fresh count.
    // With 50 milliseconds, the loop soon reaches it; 10,000 rounds only keep the test from
    // running on if it never does.
    const auto usual = std::exchange(os::EvaluationTime::limit, std::chrono::milliseconds{50});
    os::EvaluationTime::countAnew();
    std::int32_t error = 0;
    for (int use = 0; use < 10'000 && error == 0; ++use) {
        // A copy for each round, as decoding puts the result in the place of the data.
        std::string data = large;
        error = catchError([&] { decodeStreamData(parse("<</Filter/Fl>>"), data); });
    }
    EXPECT_EQ(error, errDecodesTooLarge) << "each is small enough, but there is no end of them";
    os::EvaluationTime::limit = usual;
    os::EvaluationTime::countAnew();

    // A row of 500 million columns, but only three bytes of data: the result has to be false, with
    // no attempt to make room for such a row.
    std::string row = deflateBytes("abc");
    EXPECT_FALSE(decodeStreamData(
        parse("<</Filter/Fl /DecodeParms<</Predictor 2 /Columns 500000000>> >>"), row));
}

TEST_F(PdfFiles, AreMadeFromNothing)
{
    const CosDoc document = open(newDocument());
    const CosObj root = getDocRoot(document), pages = newDictionary(document, true, 3);
    putDictEntry(root, key("Type"), newName(document, false, key("Catalog")));
    putDictEntry(root, key("Pages"), pages);
    putDictEntry(pages, key("Type"), newName(document, false, key("Pages")));
    putDictEntry(pages, key("Count"), newInteger(document, false, 0));
    putDictEntry(pages, key("Kids"), newArray(document, false, 0));
    // A blank, the # itself, a slash and parentheses can't stand in a name as they are, so this
    // key survives only if each is escaped when written and put back when read.
    putDictEntry(pages, key("A name #/()"), newString(document, false, "", 0));
    setVersion(document, {1, 4});
    const DocumentId id = getDocumentId(document);
    EXPECT_EQ(id.permanent.size(), 16u);
    // There is no file to append to yet, so this writes a whole one. The permanent identifier that
    // was asked for before has to be in it, while the changing one is new.
    saveIncrementally(document, path("new.pdf"));
    EXPECT_TRUE(isSound(path("new.pdf")));
    const CosDoc reopened = openFile(path("new.pdf"));
    EXPECT_EQ(text(getDocRoot(reopened)), text(root));
    EXPECT_EQ(text(getDictEntry(getDocRoot(reopened), key("Pages"))), text(pages));
    EXPECT_EQ(getVersion(reopened), (PdfVersion{1, 4}));
    EXPECT_EQ(getDocumentId(reopened).permanent, id.permanent);
    EXPECT_NE(getDocumentId(reopened).changing, id.changing);

    const std::string before = readWholeFile(path("new.pdf")).value();
    const std::string former = getDocumentId(reopened).changing;
    saveIncrementally(reopened, path("new.pdf")); // nothing was changed
    EXPECT_EQ(readWholeFile(path("new.pdf")), before);
    // This document came from a file, so the version goes into the catalog. 1.6 there is above the
    // 1.4 of the header, and so getVersion returns it.
    setVersion(reopened, {1, 6});
    saveIncrementally(reopened, path("new.pdf"));
    const CosDoc changed = openFile(path("new.pdf"));
    EXPECT_EQ(getVersion(changed), (PdfVersion{1, 6}));
    // The update has given the file a new changing identifier, and the one it had before is still
    // found in the earlier part.
    EXPECT_EQ(getDocumentId(changed).former, std::vector{former});
}

// A film that is attached, say.
TEST_F(PdfFiles, LargeDataStayWholeWhateverBecomesOfTheirFile)
{
    // 20 MiB of varying bytes, so that data from the wrong place would be noticed, which a film of
    // zeros wouldn't show.
    std::string film(20 << 20, '\0');
    for (std::size_t i = 0; i < film.size(); ++i)
        film[i] = static_cast<char>(i * i >> 7);
    const CosDoc document = openFile(forms + "libreoffice.pdf");
    putDictEntry(getDocRoot(document), key("Film"), streamOf(document, film));
    saveWhole(document, path("first.pdf"));
    EXPECT_FALSE(isFileChanged(document, path("first.pdf")));

    const CosDoc reopened = openFile(path("first.pdf"));
    // Shortens the file while two documents still rely on it: `document`, which was saved there,
    // and `reopened`, which was read from there. Both have to go on giving the full film, and it
    // is then copied from the one into the other.
    std::filesystem::resize_file(path("first.pdf"), 1000);
    EXPECT_TRUE(isFileChanged(reopened, path("first.pdf")));
    const auto filmOf = [](CosDoc of) { return getDictEntry(getDocRoot(of), key("Film")); };
    // Compared outside the macro, so that a failure doesn't print the film twice.
    EXPECT_TRUE(storedBytes(filmOf(reopened)) == film);
    putDictEntry(getDocRoot(reopened), key("Copy"), copyObject(filmOf(document), reopened, true));
    saveIncrementally(reopened, path("second.pdf"));
    EXPECT_FALSE(isFileChanged(reopened, path("second.pdf")));
    EXPECT_TRUE(isSound(path("second.pdf")));
    const CosDoc last = openFile(path("second.pdf"));
    EXPECT_TRUE(storedBytes(filmOf(last)) == film);
    EXPECT_TRUE(storedBytes(getDictEntry(getDocRoot(last), key("Copy"))) == film);
}

TEST_F(PdfFiles, StayWholeWhenASaveFails)
{
    const std::string file = write("form.pdf", readWholeFile(forms + "libreoffice.pdf").value());
    const std::string before = readWholeFile(file).value();
    const CosDoc document = openFile(file);
    const auto change = [&](const std::string& value) {
        putDictEntry(field(document, 0), key("V"), string(document, value));
    };
    change("new");
    // A write beyond the size limit would end the process with this signal. Ignored, it makes the
    // write fail with EFBIG, which is the failure to be tested.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Half the size of the old file, so neither a whole save nor one that repeats the old bytes
    // first can finish.
    const rlimit tight{before.size() / 2, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &tight);
    EXPECT_EQ(catchError([&] { saveWhole(document, file); }), errFileTooLarge);
    EXPECT_EQ(catchError([&] { saveIncrementally(document, file); }), errFileTooLarge);
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_EQ(readWholeFile(file), before);
    // The failed saves must not count as saves: the change is still pending, and the save further
    // down has to write it.
    EXPECT_TRUE(isDocDirty(document));
    // The form is the only entry in the folder, so the file that was begun beside it has been
    // removed.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator{path("")}, {}), 1);
    EXPECT_EQ(catchError([&] { saveWhole(document, path("no/folder.pdf")); }), errFileNotFound);
    saveIncrementally(document, file);
    EXPECT_EQ(bytes(getDictEntry(field(openFile(file), 0), key("V"))), "new");

    // Killed at any moment, the program leaves a file that opens.
    for (int i = 0; i < 20; ++i) {
        const pid_t child = fork();
        // The child changes and saves without end, incrementally in even rounds and whole in odd
        // ones. It never leaves this loop, so it doesn't reach the destructor that removes the
        // folder. Its changes are made in its own memory, so each child starts from the parent's
        // document.
        if (child == 0)
            for (int k = 0;; ++k) {
                change(std::to_string(k));
                (k % 2 ? saveWhole : saveIncrementally)(document, file);
            }
        // The wait grows from 2 to 15.3 milliseconds over the 20 rounds, so that the kill hits
        // different moments of a save.
        usleep(static_cast<useconds_t>(2000 + 700 * i));
        kill(child, SIGKILL);
        // Only when the child is gone is it certain that nothing more is written while qpdf checks
        // the file.
        waitpid(child, nullptr, 0);
        EXPECT_TRUE(isSound(file));
    }
}

}
}
