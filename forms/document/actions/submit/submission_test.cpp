#include "forms/document/actions/submit/front_ends.h"
#include "forms/document/actions/testing.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/envelope.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "forms/util/web/mailto.h"

namespace {

using namespace std::string_literals;

class Submitting : public SubmitTest {
protected:
    void SetUp() override { openSample(); }

    // The FDF dictionary of what the server gets.
    CosObj submitFDF(SubmitRequest request)
    {
        submit("/file/thanks.txt", std::move(request));
        server.write("received.fdf", server.lastBody());
        received = OpenFDFFile(pathOf("received.fdf"));
        return RequireFDFDict(received.get());
    }
    static CosObj at(CosObj object, std::initializer_list<const char*> keys)
    {
        for (const char* key : keys)
            object = Cos.getDictEntry(object, Core.atomFromString(key));
        return object;
    }
    std::string version() const
    {
        return CAS::Text::fromCosObject(at(Cos.getDocRoot(received.get()), {"Version"})).utf8();
    }
    std::string inQpdfsWords(const std::string& pdf)
    {
        server.write("looked-at.pdf", pdf);
        return server.run("qpdf --qdf --object-streams=disable --static-id looked-at.pdf -").output;
    }

    SharedFDF received;
};

TEST(MD5, GivesTheDigestsOfItsStandard)
{
    for (auto [text, digest] : std::initializer_list<std::pair<std::string, const char*>>{
             {"", "d41d8cd98f00b204e9800998ecf8427e"}, {"abc", "900150983cd24fb0d6963f7d28e17f72"},
             {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789",
                 "d174ab98d277d9f5a5611c2c9f419d9f"}}) {
        std::string digits;
        for (const std::uint8_t byte : ComputeMD5(text))
            digits += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
        EXPECT_EQ(digits, digest);
    }
}

TEST_F(Submitting, MailAddressesAreTakenApart)
{
    for (auto [url, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"mailto:a%40b", "a@b|||||1"},
             {"mailto:a?CC=c&Subject=x%20y&cc=d&body&ui=false", "a|d||x y||0"},
             {"mailto:?body=%u00e9%41%%%4%zz%U0041%&ui=FALSE", "||||éA%%4%zz%U0041%|1"},
             {"mailto:?subject=Jos%C3%A9%20%F0%9F%98%80&body=Jos%E9%20%C3%A9",
                 "|||José 😀|José Ã©|1"},
             {"mailto:?to=a@b.c", "a@b.c|||||1"},
             {"mailto:a?to=b%40c&to=", "a,b@c|||||1"},
             {"mailto:?ui=false&ui=true", "|||||1"},
             {"mailto:ж?bcc=b&Subject=no&body=1&body=2", "ж||b||1|1"},
         }) {
        const MailFields mail = ParseMailtoURL(text(url).toText(), false);
        std::string found;
        for (const CAS::Text& part : {mail.to, mail.cc, mail.bcc, mail.subject, mail.body})
            found += part.utf8() + "|";
        EXPECT_EQ(found + std::to_string(mail.showUI), expected);
    }
    EXPECT_TRUE(ParseMailtoURL(CAS::Text::fromBytes("mailto:a?ui=false"), true).showUI);
    EXPECT_EQ(startSubmitting("mailto:a?body=" + std::string(65536, 'x')), 0);
    EXPECT_EQ(startSubmitting("mailto:a?body=" + std::string(65537, 'x')), 3);
}

TEST_F(Submitting, ReadyDataGoesAsItIsAndAddsNoHeader)
{
    submit("/file/thanks.txt", {.flags = submitAsPDF, .data = "<a/>", .contentType = "text/xml"});
    EXPECT_THAT(server.lastRequest(), HasSubstr("Content-Type: text/xml\n"));
    EXPECT_EQ(server.lastBody(), "<a/>");
    EXPECT_EQ(startSubmitting("/file/thanks.txt", {.data = "", .contentType = "a\r\nX: y"}),
        errBadParameter);
    pellumo::net::finishTransfers();
    EXPECT_EQ(server.requestCount(), 1);
}

TEST_F(Submitting, TheTypeNamesTheEncodingThatTheDataHas)
{
    for (const auto& [flag, encoding] :
        {std::pair{submitAsXML, "utf-16"}, {submitAsXFD, "utf-8"}}) {
        submit("/file/thanks.txt", {.flags = flag, .charset = "utf-16"});
        EXPECT_THAT(server.lastRequest(), HasSubstr("charset="s + encoding + "\n"));
        EXPECT_EQ(server.lastBody().starts_with("<?xml"), flag == submitAsXFD);
    }
}

TEST_F(Submitting, TheCopyOfAPDFHasWhatTheDocumentDoesNotKeep)
{
    run("addScript('kept', 'var old')");
    putIntoCatalog("PieceInfo", "<</ZRVK_RTC <</Private (piece)>> >>");
    PDModel.clearDocFlags(document, docModified);
    const auto state = [&] {
        return GetDocIdBytes(document, DocIdPart::permanent)
            + GetDocIdBytes(document, DocIdPart::changing);
    };
    const std::string ids = state();
    const CosObj scripts
        = parse("<</Doc [(kept) (var first) (kept) (var second) (new) (var added) 1 (no) (odd)]>>");
    PDModel.clearDocFlags(document, docModified);

    submit("/file/thanks.txt",
        {.flags = submitAsPDF, .javaScript = scripts, .id0 = "AB", .id1 = "CD"});
    const std::string copy = inQpdfsWords(server.lastBody());
    EXPECT_THAT(
        copy, AllOf(HasSubstr("var second"), HasSubstr("var added"), HasSubstr("/ID [<4142>")));
    EXPECT_THAT(copy, Not(AnyOf(HasSubstr("var old"), HasSubstr("(odd)"), HasSubstr("(piece)"))));
    EXPECT_EQ(state(), ids);
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);

    submit("/file/thanks.txt", {.flags = submitAsPDF, .id0 = "AB", .keepDocumentIds = true});
    const std::string plain = inQpdfsWords(server.lastBody());
    EXPECT_THAT(plain, AllOf(HasSubstr("var old"), HasSubstr("(piece)")));
    EXPECT_THAT(plain, Not(AnyOf(HasSubstr("var added"), HasSubstr("/ID [<4142>"))));
}

TEST_F(Submitting, DifferencesHoldEverySaveThoughACopyWasMadeBetween)
{
    const std::size_t original = server.read("form.pdf").size();
    run("getField('name').value = 'first'");
    submitFDF({.flags = submitAppendSaves});
    submit("/file/thanks.txt", {.flags = submitAsPDF});
    run("getField('notes').value = 'second'");
    const CosObj differences = at(submitFDF({.flags = submitAppendSaves}), {"Differences"});
    EXPECT_EQ(ReadStreamData(differences), server.read("form.pdf").substr(original));
    EXPECT_EQ(version(), "1.4");

    PDModel.saveDoc(document, SaveParams::full, nullptr, nullptr);
    EXPECT_TRUE(IsNull(at(submitFDF({.flags = submitAppendSaves}), {"Differences"})));
}

TEST_F(Submitting, FDFCarriesTheFormAndScriptsAndIdentifiers)
{
    const CosObj data = submitFDF(
        {.flags = submitEmbeddedForm, .javaScript = parse("<</After (x)>>"), .id0 = "AB"});
    EXPECT_THAT(inQpdfsWords(ReadStreamData(at(data, {"F", "EF", "F"}))), HasSubstr("/ID [<4142>"));
    EXPECT_EQ(CAS::Text::fromCosObject(Cos.getArrayItem(at(data, {"ID"}), 0)).utf8(), "AB");
    EXPECT_EQ(CAS::Text::fromCosObject(at(data, {"JavaScript", "After"})).utf8(), "x");
    EXPECT_EQ(version(), "1.5");
    EXPECT_NE(GetDocIdBytes(document, DocIdPart::permanent), "AB");
}

TEST_F(Submitting, AnEnvelopeOpensWithThePasswordThatWasAskedForOnce)
{
    EXPECT_EQ(startSubmitting("/file/thanks.txt", {.password = ""}),
        FormDataErrorCode(FormDataError::submitFailed));
    int asked = 0;
    pellumo::ui::person().answerQuestion = [&](const pellumo::ui::Question& question) {
        asked += question.isPassword;
        return "secret";
    };
    run("getField('notes').value = 'x'.repeat(3000)");
    submitFDF({.password = ""});
    const CosObj envelope = submitFDF({.password = "", .id0 = "AB"});
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(IsNull(at(envelope, {"Fields"})) && IsArray(at(envelope, {"ID"})));

    // Another program reads it, as a server would.
    server.write("sealed",
        ReadStreamData(at(Cos.getArrayItem(at(envelope, {"EmbeddedFDFs"}), 0), {"EF", "F"})));
    server.write("open.py", R"(
import hashlib, sys
key = b"secret" + bytes.fromhex("28BF4E5E4E758A4164004E56FFFA01082E2E00B6D0683E802F0C")
for _ in range(51):
    key = hashlib.md5(key).digest()[:5]
box, j, stream = list(range(256)), 0, []
for i in range(256):
    j = (j + box[i] + key[i % 5]) % 256
    box[i], box[j] = box[j], box[i]
j = 0
for n in range(1, 1027):
    i = n % 256
    j = (j + box[i]) % 256
    box[i], box[j] = box[j], box[i]
    stream.append(box[(box[i] + box[j]) % 256])
sys.stdout.buffer.write(bytes(b ^ stream[n % 1026] for n, b in enumerate(open("sealed", "rb").read())))
)");
    EXPECT_THAT(server.run("python3 open.py").output,
        AllOf(StartsWith("%FDF-"), HasSubstr(std::string(3000, 'x')), Not(HasSubstr("<4142>"))));

    run("getField('notes').value = ''");
    RememberEnvelopePassword({});
    EXPECT_TRUE(ImportReceivedFDF(view, document, received));
    EXPECT_EQ(valueOf("notes").size(), 3000);
    received.reset();
}

TEST_F(Submitting, NothingIsWrittenToTheDiskOfALocalDocument)
{
    CAS::File body;
    body.open(pathOf("thanks.txt"), fileOpenRead);
    for (const std::string& address : {"answer.fdf"s, (server.folder / "answer.fdf").string(),
             "file://" + (server.folder / "answer.fdf").string()})
        EXPECT_EQ(tryHost([&] { SubmitToFileAddress(document, address, body, "text/plain"); }),
            FormDataErrorCode(FormDataError::submitFailed));
    EXPECT_EQ(server.read("answer.fdf"), fdfWith(setsName));
}

}
