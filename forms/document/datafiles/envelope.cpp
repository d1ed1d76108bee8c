/*
 * Turns a password into a 5-byte key and encrypts files with it. The password lives in
 * `remembered`, where empty means none. EnsureEnvelopePassword fills it, through a script dialog
 * if need be, and should have succeeded before DeriveEnvelopeKey is called, which doesn't check
 * and would make a key from the padding alone.
 */
#include "forms/document/datafiles/envelope.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/files/file_writing.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/eshft.h"

#include <algorithm>
#include <cstring>

namespace {

// The password padding of the standard security handler (ISO 32000-1, algorithm 2).
constexpr std::string_view padding{
    "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08"
    "\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE\x64\x53\x69\x7A",
    32};

std::string remembered;

bool isUTF16(std::string_view password)
{
    return password.starts_with("\xFE\xFF");
}

}

FormString AskEnvelopePassword(PDDoc document)
{
    FormString password{"", FormString::pdfDocEncoding};
    const ScriptObject documentObject = ESHFT.getDocObject(document);
    if (!documentObject)
        return password;
    const ScriptContext context = ESHFT.getObjectContext(documentObject);
    const StExecEvent event{context, "Batch"_atom};
    const ScriptObject app = ESHFT.getNamedProperty(ESHFT.getGlobalObject(context), "app");
    const ScriptValue arguments[]
        = {ESHFT.newTextValue(context, true, MakeUIStringText(IDS_ENTER_PASSWORD).handle()),
            ESHFT.newTextValue(context, true, MakeUIStringText(IDS_PRODUCT_NAME_PELLUMO).handle()),
            ESHFT.newStringValue(context, true, ""), ESHFT.newBoolValue(context, true, true)};
    const ScriptValue result = ESHFT.newUndefinedValue(context, true);
    // A failed call, or a result that is no string, leaves the password empty, which
    // EnsureEnvelopePassword takes for no answer.
    if (app
        && ESHFT.callMethod(app, "response",
            ESHFT.newValueList(context, arguments, std::size(arguments), true), result)
        && ESHFT.getValueType(result) == ScriptType::string)
        password = FormString::fromText(CAS::Text::own(ESHFT.toText(result)).handle());
    return password;
}

void RememberEnvelopePassword(std::string_view password)
{
    // Wiped before the assignment, which may free the old buffer or overwrite only its beginning.
    explicit_bzero(remembered.data(), remembered.size());
    // UTF-16 ends at 32 so that no unit is split: two bytes of mark and 15 units.
    remembered = password.substr(0, isUTF16(password) ? 32 : 33);
}

bool EnsureEnvelopePassword(PDDoc document)
{
    if (remembered.empty()) {
        FormString answer = AskEnvelopePassword(document);
        if (!answer.isEmpty())
            RememberEnvelopePassword(answer.bytes());
        // The bytes have been copied by now, so this copy need not linger in memory.
        answer.wipe();
    }
    return !remembered.empty();
}

EnvelopeKey DeriveEnvelopeKey()
{
    // A password that fills the 32 bytes gives up its last character to a terminator.
    std::string bytes = (remembered + std::string{padding}).substr(0, padding.size());
    // Of 33 remembered bytes, 31 stay and a zero follows; of 32 in UTF-16, 30 stay and a whole
    // unit becomes zero. A password of 5 bytes isn't touched here and has the first 27 bytes of
    // the padding behind it.
    if (remembered.size() >= padding.size())
        std::fill(bytes.end() - (isUTF16(remembered) ? 2 : 1), bytes.end(), '\0');
    MD5Digest digest = ComputeMD5(bytes);
    explicit_bzero(bytes.data(), bytes.size());

    EnvelopeKey key;
    // Each round hashes only the first 5 bytes of the digest, as many as the key has, not all 16.
    for (int round = 0; round < 50; ++round)
        digest = ComputeMD5({reinterpret_cast<const char*>(digest.data()), key.size()});
    std::copy_n(digest.begin(), key.size(), key.begin());
    return key;
}

void EncryptFileInPlace(CAS::File& file, const EnvelopeKey& key)
{
    char piece[1026]; // the cipher begins anew with each, so this size is part of the format
    file.seek(0);
    for (std::uint32_t start = 0; const std::uint32_t count = file.read(piece, sizeof piece);
         start += count) {
        Cos.encryptData(piece, static_cast<std::int32_t>(count), piece, key.data(), key.size());
        // Reading has moved the position on, so it goes back to overwrite the piece; after the
        // write it stands where the next read begins. A file of 2000 bytes goes as 1026 from 0 and
        // 974 from 1026.
        file.seek(start);
        WriteAllBytes(file, {piece, count});
    }
}
