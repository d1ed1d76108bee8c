// Verifies every signature of an XML file and decrypts all that is encrypted in it. Seeds: what
// xmlsec1 signs and encrypts.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files forms/host/tables
// Needs: forms/host/values forms/util/strings/engine_strings.cpp forms/xfa/security/base
// Needs: forms/xfa/security/dsig forms/xfa/security/pki forms/xfa/security/xenc/dom_encryption.cpp
// Needs: forms/xfa/security/xenc/encrypted_type.cpp forms/xfa/security/xml pellumo/core/atoms.cpp
// Needs: pellumo/core/core_table.cpp pellumo/core/errors.cpp pellumo/core/tables.cpp
// Needs: pellumo/security pellumo/support pellumo/text system forms/package/utf8_text.cpp

#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/pki/host_pki.h"
#include "forms/xfa/security/xenc/dom_encryption.h"
#include "fuzz/engine.h"
#include "pellumo/core/core_table.h"
#include "pellumo/core/tables.h"
#include "pellumo/security/security.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"

namespace {

// Nobody guesses a key. Here it stands in the clear, and so does data that it doesn't open.
struct OpenPKI : piXFAPellumoPKI {
    ByteBuffer decryptKey(xqAtom, const ByteBuffer& encryptedKey, const ByteBuffer&, bool) override
    {
        return ByteBuffer(encryptedKey.view().substr(0, 16));
    }
    ByteBuffer decryptData(
        xqAtom algorithm, const ByteBuffer& cipher, const ByteBuffer& key) override
    {
        try {
            return piXFAPellumoPKI::decryptData(algorithm, cipher, key);
        } catch (const xqExFull&) {
            return ByteBuffer(cipher.view());
        }
    }
};

template <class... Tables> void connect(const Tables&...)
{
    ((Tables::routines = pellumo::findTable(Tables::name, 0)), ...);
}

void check(std::string_view text)
{
    const xqDocument document = DomSecurity::parseOctets(text);
    OpenPKI pki;
    std::vector<xqNode> found;
    FindDSigSignatureElements(found, *document);
    for (const xqNode& signature : found) {
        DomSignature(pki).verify(signature.get(), {});
        // Anybody can sign his own references.
        DomSignature(pki).verifyReferences(*asElement(signature.get()));
    }
    found.clear();
    DomEncryption::collectEncryptedData(found, *document);
    for (const xqNode& element : found)
        DomEncryption(&pki).decrypt(element, {});
}

}

// Nobody reads the errors.
void LoadUIStringByIndex(std::int32_t, HostText) { }
void LoadUIStringGuarded(const char*, HostText) { }

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    pellumo::installCoreTable();
    pellumo::installSupportTables();
    pellumo::installTextTables();
    pellumo::installSecurityTables();
    connect(Core, PeluSupport, ASExtra, DigSigPrivHFT, DoravizurUrovar);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) { tryHost([&] { check(text); }); });
}
