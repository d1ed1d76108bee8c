/*
 * Calls the signing and encryption routines through their function tables, with a KeyHolder that
 * answers for the person and notes what was offered or asked. The Security tests give it keys,
 * fill a cabinet with wishes and compare what comes back. The SignedFields tests build documents
 * and list their signature fields. The last two tests try rules about texts and need no document.
 */
#include "pellumo/api/entry_request.h"
#include "pellumo/api/placeholder_item.h"
#include "pellumo/model/testing.h"
#include "pellumo/security/cabinets.h"
#include "pellumo/security/testing.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

namespace pellumo::security {
namespace {

using Names = std::vector<std::string>;
using testing::HasSubstr;

// Flags of 0 aren't written at all, so the cabinet then holds wishes without requiring any.
HostCab addCabinet(HostCab parent, const char* key, std::int32_t flags = 0)
{
    const HostCab cabinet = ASExtra.newCab();
    ASExtra.putCabCab(parent, key, cabinet);
    if (flags)
        ASExtra.putCabInt(cabinet, "flags", flags);
    return cabinet;
}

struct Security : HostTest {
    // What is offered for signing, when the person then cancels.
    Names signers(HostCab seedValues, Atom handler = Atom::none)
    {
        // The person refuses, so nothing gets signed, yet the offer is noted. Having no offer must
        // go with a failure and a message, having one with "declined" and no message.
        person.agrees = false;
        person.offers.clear();
        const CabText message{ASExtra.newText()};
        SignatureHandlerInfo info{
            .requiredHandler = handler, .seedValues = seedValues, .errorMessage = message.get()};
        const SignatureOutcome outcome = DigSigPrivHFT.beginXMLSignature(&info, nullptr, nullptr);
        const bool isAsked = !person.offers.empty();
        EXPECT_EQ(
            outcome, isAsked ? SignatureOutcome::declined : SignatureOutcome::failedWithMessage);
        EXPECT_EQ(ui::toUTF8(message.get()).empty(), isAsked);
        return isAsked ? person.offers[0] : Names{};
    }

    // Pointer and length come by reference because the arguments of take(call, bytes, length) may
    // be evaluated in any order; read in here, they are what the call has set. After a failure
    // they aren't touched, as they may be left from an earlier call whose memory is freed.
    static std::string take(bool succeeded, char* const& bytes, const std::size_t& length)
    {
        const std::unique_ptr<char, FreeMemory> owned{succeeded ? bytes : nullptr};
        return succeeded ? std::string(bytes, length) : "refused";
    }

    KeyHolder person;
    CabCabinet cabinet{ASExtra.newCab()};
    char* bytes = nullptr;
    std::size_t length = 0;
};

TEST_F(Security, OffersOnlySignersThatMeetWhatIsRequired)
{
    person.own({"ann", "bob", "dan"});
    person.trust({"office"});
    const auto offered = [&](std::int32_t flag, const char* key, const std::string& value) {
        const HostCab list = addCabinet(addCabinet(cabinet.get(), "certspec", flag), key);
        if (value.ends_with(".cer"))
            putBinary(list, "0", keys().read(value));
        else if (const std::size_t equals = value.find('='); equals != std::string::npos)
            putText(
                addCabinet(list, "0"), value.substr(0, equals).c_str(), value.substr(equals + 1));
        else
            putText(list, "0", value);
        return signers(cabinet.get());
    };
    EXPECT_EQ(offered(0, "subject", "dan.cer"), (Names{"ann", "bob", "dan"}));
    EXPECT_EQ(offered(1, "subject", "dan.cer"), Names{"dan"});
    EXPECT_EQ(offered(1, "subject", "cat.cer"), Names{});
    EXPECT_EQ(offered(2, "issuer", "office.cer"), Names{"ann"});
    EXPECT_EQ(offered(2, "issuer", "authority.cer"), (Names{"ann", "bob", "dan"}));
    EXPECT_EQ(offered(4, "oid", "1.2.3.4"), Names{"ann"});
    EXPECT_EQ(offered(8, "subjectDN", "cn=bob"), Names{"bob"});
    EXPECT_EQ(offered(8, "subjectDN", "O=Other"), Names{});
    // An X leaves a use open. A 1 in first place fits ann and dan; a 0 after it leaves only ann.
    EXPECT_EQ(offered(32, "keyUsage", "1XXXXXXXX"), (Names{"ann", "dan"}));
    EXPECT_EQ(offered(32, "keyUsage", "10XXXXXXX"), Names{"ann"});

    EXPECT_EQ(signers(nullptr, Core.atomFromString("Somebody.Else")), Names{});
    // The certspec that is still in the cabinet is one that ann meets, so the empty offer is due
    // to timeStampspec.
    addCabinet(cabinet.get(), "timeStampspec", 1);
    EXPECT_EQ(signers(cabinet.get()), Names{});
}

TEST_F(Security, AKeyIsUsedOnlyWithConsentAndItsPasswordAskedOnce)
{
    const std::string certificate = keys().read("cat.cer");
    const std::string wrapped
        = take(DoravizurUrovar.encryptKey(KeyTransportIndex::rsaOAEP, "key", 3, certificate.data(),
                   certificate.size(), &bytes, &length),
            bytes, length);
    const auto unwrap = [&] {
        return take(
            DoravizurUrovar.decryptKey(KeyTransportIndex::rsaOAEP, wrapped.data(), wrapped.size(),
                certificate.data(), certificate.size(), &bytes, &length, false),
            bytes, length);
    };
    // Answers are taken from the back: none, then "wrong", then "secret". Once the list is empty,
    // at() throws, so asking for a password again would fail the test.
    std::vector<std::optional<std::string>> passwords{"secret", "wrong", std::nullopt};
    ui::person().givePassword = [&](const std::string&) {
        const auto password = passwords.at(passwords.size() - 1);
        passwords.pop_back();
        return password;
    };
    person.own({"bob"});
    // Without cat's key the person isn't even asked. Then come four questions: the first ends
    // without a password, the second takes "wrong" and "secret" and gives the key, the third needs
    // no password any more, and the fourth is answered with no.
    EXPECT_EQ(unwrap(), "refused");
    EXPECT_EQ(person.questions.size(), 0U);
    person.own({"bob", "cat"});
    EXPECT_EQ(unwrap(), "refused") << "no password";
    EXPECT_EQ(unwrap(), "key");
    EXPECT_EQ(unwrap(), "key");
    person.agrees = false;
    EXPECT_EQ(unwrap(), "refused");
    EXPECT_EQ(person.questions.size(), 4U);

    SignRequest request{.data = "x", .length = 1};
    EXPECT_EQ(DigSigPrivHFT.signXMLSignature(3, copyForCaller("cat"), &request),
        SignatureOutcome::declined);
}

TEST_F(Security, DecryptingChecksKeyLengthAndPadding)
{
    const std::string key(16, '\0');
    const auto decrypt = [&](const std::string& data, std::size_t keyLength = 16) {
        return take(DoravizurUrovar.decryptData(CipherIndex::aes128, data.data(), data.size(),
                        key.data(), keyLength, &bytes, &length),
            bytes, length);
    };
    // The text has 15 bytes and the last one makes a full block of 16, so openssl needn't pad. The
    // initialisation vector goes in front of the data, and the bytes of the key serve for it, too.
    const auto encrypted = [&](char last) {
        keys().write("block", std::string("fifteen bytes..") + last);
        return key + keys().run("openssl aes-128-cbc -nopad -K 0 -iv 0 -in block").output;
    };
    // The last byte says how much is padding: 3 cuts off itself and the two dots, though these
    // aren't 3 themselves.
    EXPECT_EQ(decrypt(encrypted(3)), "fifteen bytes");
    // Padding of 0 or 17 bytes can't be in a block of 16. The next one is a byte too long, then
    // comes a vector without data, then nothing at all.
    for (const std::string& data :
        {encrypted(0), encrypted(17), encrypted(3) + "x", key, std::string()})
        EXPECT_EQ(decrypt(data), "refused");
    EXPECT_EQ(decrypt(encrypted(3), 8), "refused");
}

TEST_F(Security, RecipientsAreChosenAmongThoseWhoFit)
{
    person.own({"ann", "dan"});
    person.trust({"bob"});
    // The flag requires the key usage only. The subject is a mere wish, yet it puts cat first in
    // the offer, who is neither among the person's own nor the trusted ones.
    const HostCab filter = addCabinet(cabinet.get(), "certspec", certificateKeyUsageRequired);
    putText(addCabinet(filter, "keyUsage"), "0", "XX1XXXXXX");
    putBinary(addCabinet(filter, "subject"), "0", keys().read("cat.cer"));
    const HostCab methods = addCabinet(cabinet.get(), "encryptionMethods", 1);
    // ROT13 isn't offered further down. The other two keep their order, and the first of them is
    // the one chosen.
    for (const char* name : {"ROT13", "TRIPLEDES-CBC", "AES128-CBC"})
        putText(methods, nullptr, name);

    const CabCabinet result{ASExtra.newCab()};
    CipherIndex cipher = CipherIndex::none;
    EXPECT_TRUE(DoravizurUrovar.chooseRecipients(cabinet.get(), result.get(), &cipher));
    EXPECT_EQ(person.offers,
        (std::vector<Names>{
            {"CN=cat,O=Example", "CN=bob,O=Example"}, {"TRIPLEDES-CBC", "AES128-CBC"}}));
    EXPECT_EQ(cipher, CipherIndex::tripleDES);
    EXPECT_EQ(binaryAt(result.get(), "0"), keys().read("cat.cer"));
    person.agrees = false;
    EXPECT_FALSE(DoravizurUrovar.chooseRecipients(cabinet.get(), result.get(), &cipher));
}

TEST_F(Security, DescribesCertificates)
{
    const std::string der = keys().read("dan.cer");
    EXPECT_FALSE(DoravizurUrovar.getCertificateInfo(der.data(), der.size() - 1, cabinet.get()));
    ASSERT_TRUE(DoravizurUrovar.getCertificateInfo(der.data(), der.size(), cabinet.get()));
    EXPECT_EQ(textAt(cabinet.get(), "pubKeyAlgorithm"), "DSA");
    EXPECT_EQ(textAt(cabinet.get(), "issuer"), "CN=authority,O=Example");
    // The date is compared with what openssl says of the same certificate, so none is fixed here.
    // tr turns the blank between day and time into the T that validTo has.
    EXPECT_EQ("notAfter=" + textAt(cabinet.get(), "validTo") + "\n",
        keys().run("openssl x509 -in dan.pem -noout -enddate -dateopt iso_8601 | tr ' ' T").output);

    const HostCertificate certificate = DoravizurUrovar.newCertificate(der.data(), der.size());
    DoravizurUrovar.showCertificate(certificate, nullptr);
    DoravizurUrovar.releaseCertificate(certificate);
    EXPECT_THAT(person.questions.at(0), HasSubstr("CN=dan,O=Example"));
}

// Makes a one-page document with the given form and annotations and lists its signature fields in
// found, which is emptied first because a test may call form() again. The fields are pasted in
// after /Fields, so further entries of the form, such as /XFA, can follow them.
struct SignedFields : ModelTest {
    CosObj form(const std::string& fields, const std::string& onPage = {})
    {
        const PDDoc document = newDocument(1);
        const CosDoc objects = PDModel.getCosDoc(document);
        const CosObj form = cos::parseInto(objects, "<< /Fields " + fields + " >>");
        Cos.putDictEntry(Cos.getDocRoot(objects), internAtom("AcroForm"), form);
        if (!onPage.empty()) {
            const PDPage page = PDModel.acquirePage(document, 0);
            Cos.putDictEntry(
                PDModel.getPageCosObj(page), "Annots"_atom, cos::parseInto(objects, onPage));
            PDModel.releasePage(page);
        }
        found.clear();
        DigSigHFT.enumSigFields(
            document,
            [](PDDoc, CosObj field, void* names) {
                const bool isSigned = DigSigHFT.isSigFieldSigned(nullptr, field, nullptr);
                static_cast<Names*>(names)->push_back(
                    cos::text(Cos.getDictEntry(field, "T"_atom)) + (isSigned ? " signed" : ""));
                return true;
            },
            &found);
        return form;
    }
    Names found;
};

TEST_F(SignedFields, AreFoundWhereverTheyStand)
{
    // Field a takes its type from the group, while text has its own and is left out. The unnamed
    // kids of b are widgets and not fields. The value of c is a string, which doesn't count as a
    // signature.
    form("[<< /T (group) /FT /Sig /Kids [<< /T (a) /V << /Contents <00> >> >> << /T (text) /FT /Tx "
         ">>"
         " << /T (b) /Kids [<< /Subtype /Widget >> << /Subtype /Widget >>] >>] >>"
         " << /T (c) /FT /Sig /V (nothing) >>]");
    EXPECT_THAT(found, testing::ElementsAre("(a) signed", "(b)", "(c)"));

    // Other programs sign in a widget, and in fields that the form doesn't list. In an XFA form,
    // such a field counts once it is signed.
    const std::string fields = "[<< /T (a) /FT /Sig /Kids [<< /Subtype /Widget >> "
                               "<< /Subtype /Widget /V << /Contents <00> >> >>] >>]";
    const std::string onPage
        = "[<< /T (b) /FT /Sig /V << /Contents <00> >> >> << /T (c) /FT /Sig >>"
          " << /T (d) /FT /Tx >>]";
    // Field a is signed because its second widget is. Fields b and c are only on the page, and the
    // unsigned c drops out once the form has an XFA entry.
    form(fields, onPage);
    EXPECT_THAT(found, testing::ElementsAre("(a) signed", "(b) signed", "(c)"));
    form(fields + " /XFA ()", onPage);
    EXPECT_THAT(found, testing::ElementsAre("(a) signed", "(b) signed"));
}

TEST_F(SignedFields, AReferenceSaysWhatTheLockSays)
{
    const CosObj fields = form("[]");
    const CosDoc objects = Cos.getObjectDoc(fields);
    const CosObj signature = cos::parseInto(objects, "<< /Contents <00> >>");
    SigReferenceRequest request{.document = objects,
        .catalog = Cos.getDocRoot(objects),
        .signature = signature,
        .method = internAtom("FieldMDP"),
        .lock
        = cos::parseInto(objects, "<< /Type /SigFieldLock /Action /Include /Fields [(a)] >>")};
    SigReferenceReply reply;
    CosObj reference = Cos.getNullObject();
    // No reference can be made for this signature until requestSigReference has been called, so
    // the same call gives 0 here and 1 further down.
    EXPECT_EQ(DigSigHFT.makeSigReference(request.method, signature, &reference), 0);
    EXPECT_EQ(DigSigHFT.requestSigReference(&request, &reply), 1);
    ASSERT_EQ(DigSigHFT.makeSigReference(request.method, signature, &reference), 1);
    EXPECT_EQ(Cos.getDictEntry(reference, "Data"_atom), Cos.getDocRoot(objects));
    EXPECT_EQ(cos::text(Cos.getDictEntry(reference, "TransformParams"_atom)),
        "<</Type /TransformParams/Action /Include/Fields [(a)]/V /1.2>>");
}

TEST(EntryRequest, SaysNothingThatAnybodySigns)
{
    // Some of these have a near twin below that is a real answer: "No." and "No", "0,00 €" and
    // "100 EUR", "Your name" and "Your dog may stay". A single word or sign can't decide it.
    for (const char* const text : {"", "...", "______", "Your name", "Ihr Name", "Bitte ausfüllen",
             "Name hier eintragen", "Enter your full address", "[Name]", "<Ort>", "Ort, Datum",
             "Name, Vorname", "dd/mm/yyyy", "TT.MM.JJJJ", "XXX", "0", "0,00 €", "0.00 EUR", "+43 ",
             "Vienna, __.__.2027", "Name:", "No.", "z. B. 12 Monate", "E-Mail", "Employee",
             "Name des Mieters", "Name of the tenant", "Nom du locataire",
             "To be filled in by the tenant", "Herr/Frau", "IBAN"})
        EXPECT_TRUE(isEntryRequest(text, "employee")) << text;
    for (const char* const text : {"Verkauf meines Autos", "Senior clerk", "950", "38.5",
             "1.4.2027", "keine", "No", "Anna Muster", "W", "Haustiere sind verboten",
             "3 Monatsmieten", "100 EUR", "The tenant may enter the garden", "日本",
             "Your dog may stay", "Ihr Gehalt beträgt 2.500 EUR", "Your notice period: 3 months"})
        EXPECT_FALSE(isEntryRequest(text, "employee")) << text;
}

TEST(PlaceholderItem, OnlyAsksForAChoice)
{
    // "- Select -" asks, but "Selected tenant" is an answer, as "Auswahl B" is beside "keine
    // Auswahl". Letters outside ASCII, as in "日本", mustn't pass for mere dashes.
    for (const char* const item : {"", " ", "---", "– … –", "Please choose", "- Select -",
             "Bitte wählen", "Bitte waehlen", "<Auswahl>", "keine Auswahl"})
        EXPECT_TRUE(isPlaceholderItem(item)) << item;
    for (const char* const item :
        {"0", "12 months", "Selected tenant", "Auswahl B", "Überweisung", "日本"})
        EXPECT_FALSE(isPlaceholderItem(item)) << item;
}

}
}
