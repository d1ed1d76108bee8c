#include "pellumo/security/signed_texts.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/xfa.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/revision_form.h"
#include "pellumo/security/security.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/security/todays_date.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/support.h"
#include "pellumo/support/whole_file.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

namespace pellumo::security {
namespace {

struct Text {
    std::string text;
    bool isShown;
    bool isPicture;
};

std::string digestOf(std::string_view data)
{
    std::string digest(EVP_MAX_MD_SIZE, '\0');
    unsigned int size = 0;
    EVP_Digest(data.data(), data.size(), roomOf(digest), &size, EVP_sha256(), nullptr);
    digest.resize(size);
    return toHex(digest);
}

std::string describeEntry(const FormText& entry)
{
    if (entry.secret)
        return std::string{"a "} + entry.secret;
    std::string text = entry.text;
    if (readNumericText(text) && text.find('.') != text.npos) { // "5000.00000000"
        text.resize(text.find_last_not_of('0') + 1);
        if (text.ends_with('.'))
            text.pop_back();
    }
    return '"' + escapeDirectionMarks(text) + '"';
}

constexpr std::string_view captionEnd = ".caption";

std::map<std::string, Text> readTexts(
    PDDoc document, std::map<std::string, std::string>* entries = nullptr)
{
    std::map<std::string, Text> texts;
    view::callOut([&] {
        for (FormText& each : readFormTexts(document))
            if (each.isFixed)
                texts.insert({std::move(each.name),
                    {each.secret ? digestOf(each.text) : std::move(each.text), each.isShown,
                        each.secret != nullptr}});
            else if (entries && !each.text.empty())
                entries->insert({std::move(each.name), describeEntry(each)});
    });
    return texts;
}

Atom keyOfTexts()
{
    return internAtom("PelluTexts");
}

// The latest first, which covers the most.
std::vector<CosObj> signedFields(PDDoc document)
{
    std::vector<CosObj> fields;
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* found) {
            if (isSigFieldSigned(owner, field, nullptr))
                static_cast<std::vector<CosObj>*>(found)->push_back(field);
            return true;
        },
        &fields);
    std::ranges::stable_sort(fields, std::ranges::greater{},
        [](CosObj field) { return endOfSigned(signatureOf(field)); });
    return fields;
}

std::string readTextsIn(CosObj signature)
{
    const CosObj kept = model::entryOf(signature, keyOfTexts());
    const ByteStream stream = model::isKind(kept, CosKind::stream)
        ? cos::openStreamData(kept, CosData::decoded)
        : nullptr;
    if (!stream)
        return {};
    std::string data = readToEnd(stream);
    support::closeStream(stream);
    return data;
}

// Who changes a text behind the signature may change what is kept of it, too, but not in the bytes
// that were signed. Nor does it count that he signs with a program that keeps none.
std::string readKeptTexts(PDDoc document)
{
    const HostFile source = model::getDocFile(document);
    if (!source || !XFA || !XFA.isXFADocument(document))
        return {};
    const std::vector<CosObj> fields = signedFields(document);
    const std::string file = fields.empty() ? "" : readWholeFile(source);
    std::string texts;
    for (std::size_t i = 0; texts.empty() && i < fields.size(); ++i) {
        const CosObj signature = signatureOf(fields[i]);
        if (const Revision revision = openSigned(document, signature, file)) {
            const RevisionForm signedForm{revision.get(), ShownLooks::Fonts::byName};
            texts = readTextsIn(signatureOf(signedForm.findField(fullNameOf(fields[i]))));
        } else {
            texts = readTextsIn(signature);
        }
    }
    return texts;
}

}

// Each text is its name, "+" or "-" for a shown or a hidden one, and what it says, up to a null
// character each.
void keepTextsOfForm(PDDoc document, CosObj signature)
{
    std::string data;
    for (const auto& [name, text] : readTexts(document))
        data += name + '\0' + (text.isShown ? '+' : '-') + text.text + '\0';
    if (data.empty())
        return;
    const CosDoc objects = model::getCosDoc(document);
    const std::unique_ptr<ByteStreamRecord, decltype(&support::closeStream)> source{
        support::openMemoryReadStream(data.data(), data.size()), support::closeStream};
    cos::putDictEntry(signature, keyOfTexts(),
        cos::newStream(objects, true, source.get(), 0, false, cos::getNullObject(),
            cos::getNullObject(), static_cast<std::int64_t>(data.size())));
}

std::string describeTextsSinceSigned(PDDoc document)
{
    const std::string data = readKeptTexts(document);
    if (data.empty())
        return {};
    std::map<std::string, std::string> entries;
    const std::map<std::string, Text> texts = readTexts(document, &entries);
    // Written pages keep the day on which they were signed, and the form tells what it has beside.
    bool isLive = false;
    view::callOut([&] { isLive = XFA.needsDynamicRender(document); });
    std::string changes;
    std::size_t begin = 0;
    const auto next = [&] { // nothing where a bad download has cut it off
        const std::size_t end = data.find('\0', begin);
        if (end == data.npos)
            return std::exchange(begin, data.size()), std::string{};
        return data.substr(std::exchange(begin, end + 1), end - begin);
    };
    while (begin < data.size()) {
        const std::string name = next(), before = next();
        const auto now = texts.find(name);
        if (now == texts.end() || before.empty()) // a row that is gone
            continue;
        const bool wasShown = before.front() == '+';
        const std::string_view text = std::string_view{before}.substr(1);
        if (!wasShown && !now->second.isShown)
            continue;
        if (wasShown != now->second.isShown) {
            // With a caption goes what stands behind it.
            const auto entry = name.ends_with(captionEnd)
                ? entries.find(name.substr(0, name.size() - captionEnd.size()))
                : entries.end();
            changes += '"' + (entry == entries.end() ? name : entry->first)
                + (wasShown ? "\" is hidden now" : "\" is shown now")
                + (entry == entries.end() ? "" : ", with " + entry->second) + '\n';
        } else if (text != now->second.text && (isLive || !isNewDateAlone(text, now->second.text)))
            changes += '"' + name
                + (now->second.isPicture ? "\" has another picture\n"
                                         : "\" said \"" + std::string{text} + "\" and says \""
                            + now->second.text + "\"\n");
    }
    if (!changes.empty())
        changes.pop_back();
    return changes;
}

}
