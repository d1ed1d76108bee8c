#include "pellumo/security/signed_texts.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/xfa.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/console.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/form_texts.h"
#include "pellumo/security/opening_changes.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/revision_form.h"
#include "pellumo/security/script_effects.h"
#include "pellumo/security/security.h"
#include "pellumo/security/signed_file.h"
#include "pellumo/security/still_copy.h"
#include "pellumo/security/todays_date.h"
#include "pellumo/security/xfa_design.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/support.h"
#include "pellumo/support/whole_file.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <set>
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
constexpr char tooLong[] = "It would take too long to find out whether this form says something "
                           "else than when it was signed.";

std::string objectOf(const std::string& path) // whose caption or border it is
{
    return path.substr(0, path.rfind(']') + 1);
}

struct FormWords {
    std::map<std::string, Text> texts;
    std::map<std::string, std::string> entries; // those that are filled in
    std::set<std::string> rowsToFillIn; // what stands around fields
    std::map<std::string, std::size_t> looks; // of texts, entries and borders that are shown
    std::map<std::string, bool> faintness; // of texts and entries, whether nobody can read them
    bool areAll = false; // and not only texts that were kept

    // To read the signed form, too, takes as much memory again as the form itself.
    bool areTooMany() const { return texts.size() + rowsToFillIn.size() >= 50'000; }
    // Whether the text comes and goes with what people enter there.
    bool isBesideField(std::string_view text) const
    {
        if (text.ends_with(captionEnd))
            text.remove_suffix(captionEnd.size());
        return rowsToFillIn.contains(std::string{text.substr(0, text.rfind('.'))});
    }
};

FormWords readWords(PDDoc document)
{
    FormWords words;
    view::callOut([&] {
        for (FormText& each : readFormTexts(document)) {
            if (each.isShown && (each.isBorder || !each.text.empty()))
                words.looks.insert({each.name, each.look});
            if (each.isBorder)
                continue;
            if (each.isShown && !each.text.empty())
                words.faintness.insert({each.name, each.isFaint});
            // Only data that no field holds have such a name, and they stand in a text.
            const bool isInText = !each.isFixed && !each.name.ends_with(']');
            if (each.isFixed || isInText) {
                words.texts.insert({std::move(each.name),
                    {each.secret ? digestOf(each.text) : std::move(each.text),
                        each.isShown || isInText, each.secret != nullptr}});
                continue;
            }
            words.rowsToFillIn.insert(each.name.substr(0, each.name.rfind('.')));
            if (!each.text.empty())
                words.entries.insert({std::move(each.name), describeEntry(each)});
        }
    });
    return words;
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

FormWords parseKeptTexts(const std::string& data)
{
    FormWords words;
    std::size_t begin = 0;
    const auto next = [&] { // nothing where a bad download has cut it off
        const std::size_t end = data.find('\0', begin);
        if (end == data.npos)
            return std::exchange(begin, data.size()), std::string{};
        return data.substr(std::exchange(begin, end + 1), end - begin);
    };
    while (begin < data.size()) {
        const std::string name = next(), text = next();
        if (!text.empty())
            words.texts.insert({name, {text.substr(1), text.front() == '+', false}});
    }
    return words;
}

// A live form as it was signed by a program that has kept no texts. Somebody else may have changed
// what its scripts write.
FormWords readWordsOfRevision(std::string_view file)
{
    FormWords words;
    useOpenedForm(file, [&](PDDoc signedForm) {
        words = readWords(signedForm);
        words.areAll = !words.texts.empty() || !words.rowsToFillIn.empty();
        const ScriptEffects scripts{cos::getDocRoot(model::getCosDoc(signedForm))};
        std::erase_if(words.looks,
            [&](const auto& each) { return scripts.may(Effect::restyles, objectOf(each.first)); });
    });
    return words;
}

// Who changes a text behind the signature may change what is kept of it, too, but not in the bytes
// that were signed. Nor does it count that he signs with a program that keeps none.
FormWords readSignedWords(PDDoc document, bool isLive, const FormWords& present)
{
    const HostFile source = model::getDocFile(document);
    if (!source)
        return {};
    const std::vector<CosObj> fields = signedFields(document);
    const std::string file = fields.empty() ? "" : readWholeFile(source);
    FormWords words;
    for (const CosObj field : fields) {
        const CosObj signature = signatureOf(field);
        std::string texts;
        if (const Revision revision = openSigned(document, signature, file)) {
            const RevisionForm signedForm{revision.get(), ShownLooks::Fonts::byName};
            texts = readTextsIn(signatureOf(signedForm.findField(fullNameOf(field))));
        } else {
            texts = readTextsIn(signature);
        }
        if (!texts.empty()) {
            words = parseKeptTexts(texts);
            break;
        }
    }
    if (!isLive || fields.empty() || !openSigned(document, signatureOf(fields.front()), file))
        return words;
    const auto end = static_cast<std::size_t>(endOfSigned(signatureOf(fields.front())));
    static std::pair<std::string, FormWords> last; // it is asked for again for paper
    if (std::string digest = digestOf(std::string_view{file}.substr(0, end));
        digest != last.first) {
        last = {std::move(digest), {}};
        if (!present.areTooMany())
            last.second = readWordsOfRevision(std::string_view{file}.substr(0, end));
        if (!last.second.areAll)
            ui::showNote(tooLong);
    }
    if (words.texts.empty())
        return last.second;
    words.looks = last.second.looks;
    words.faintness = last.second.faintness;
    return words;
}

// A script may have waited for its day, and writes the same into the signed form now. Without any,
// the file tells what it said as it was saved. Headings are written each time.
void noteAmountsBeforeScripts(PDDoc document, const FormWords& present, FormWords& before)
{
    const CosObj catalog = cos::getDocRoot(model::getCosDoc(document));
    const StillCopy copy = xfaFormOf(catalog).find("script") != std::string::npos
        ? openStillCopy(document)
        : nullptr;
    if (!copy)
        return;
    for (const auto& [name, text] : readWords(copy.get()).texts) {
        const auto now = present.texts.find(name);
        if (now != present.texts.end() && !text.isPicture
            && !isNewDateAlone(text.text, now->second.text)
            && hasOtherAmounts(text.text, now->second.text, model::getPageCount(document)))
            if (const auto was = before.texts.emplace(name, text).first;
                was->second.text == now->second.text)
                was->second.text = text.text;
    }
}

std::string describeChanges(const FormWords& before, const FormWords& words, bool isLive)
{
    std::string changes;
    for (const auto& [name, was] : before.texts) {
        const auto now = words.texts.find(name);
        if (now == words.texts.end()) { // with a row, which people may remove
            if (before.areAll && was.isShown && !was.text.empty() && !before.isBesideField(name))
                changes += '"' + name + "\" said \"" + was.text + "\" and is gone\n";
            continue;
        }
        if (!was.isShown && !now->second.isShown)
            continue;
        if (was.isShown != now->second.isShown) {
            // With a caption goes what stands behind it.
            const auto entry = name.ends_with(captionEnd)
                ? words.entries.find(name.substr(0, name.size() - captionEnd.size()))
                : words.entries.end();
            changes += '"' + (entry == words.entries.end() ? name : entry->first)
                + (was.isShown ? "\" is hidden now" : "\" is shown now")
                + (entry == words.entries.end() ? "" : ", with " + entry->second) + '\n';
        } else if (was.text != now->second.text
            && (isLive || !isNewDateAlone(was.text, now->second.text)))
            changes += '"' + name
                + (now->second.isPicture
                        ? "\" has another picture\n"
                        : "\" said \"" + was.text + "\" and says \"" + now->second.text + "\"\n");
    }
    for (const auto& [name, now] : words.texts)
        if (before.areAll && now.isShown && !now.text.empty() && !before.texts.contains(name)
            && !words.isBesideField(name))
            changes += '"' + name + "\" is new, and says \"" + now.text + "\"\n";
    for (const auto& [name, look] : before.looks) {
        const auto now = words.looks.find(name);
        const auto saysTheSame = [&name = name](const auto& was, const auto& is) {
            const auto one = was.find(name), other = is.find(name);
            return (one == was.end()) == (other == is.end())
                && (one == was.end() || one->second == other->second);
        };
        if (now != words.looks.end() && now->second != look
            && saysTheSame(before.entries, words.entries))
            changes += '"' + name + "\" looks different now\n";
    }
    for (const auto& [name, wasFaint] : before.faintness)
        if (const auto now = words.faintness.find(name); now != words.faintness.end() && now->second
            && !wasFaint && !before.looks.contains(name)) // as the form's scripts may restyle it
            changes += '"' + name + "\" can't be read any more\n";
    if (!changes.empty())
        changes.pop_back();
    return changes;
}

}

// Each text is its name, "+" or "-" for a shown or a hidden one, and what it says, up to a null
// character each.
void keepTextsOfForm(PDDoc document, CosObj signature)
{
    std::string data;
    for (const auto& [name, text] : readWords(document).texts)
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
    if (!XFA || !XFA.isXFADocument(document) || signedFields(document).empty())
        return {};
    // Written pages keep the day on which they were signed, and the form tells what it has beside.
    bool isLive = false;
    view::callOut([&] { isLive = XFA.needsDynamicRender(document); });
    const FormWords words = readWords(document);
    FormWords before = readSignedWords(document, isLive, words);
    if (isLive && !words.areTooMany()
        && (before.areAll || before.texts.empty())) // the signer's program has kept none
        noteAmountsBeforeScripts(document, words, before);
    return describeChanges(before, words, isLive);
}

std::string describeTextsOfFile(PDDoc document)
{
    const HostFile source = model::getDocFile(document);
    if (!source || !XFA || !XFA.isXFADocument(document))
        return {};
    const std::vector<CosObj> fields = signedFields(document);
    const std::string file = fields.empty() ? "" : readWholeFile(source);
    if (fields.empty() || !openSigned(document, signatureOf(fields.front()), file))
        return {};
    std::string changes;
    // Some scripts wait for a window. So what the signer has seen there isn't asked for.
    useOpenedForm(file, [&](PDDoc opened) {
        bool isLive = false;
        view::callOut([&] { isLive = XFA.needsDynamicRender(opened); });
        if (!isLive)
            return;
        const FormWords words = readWords(opened);
        const auto end = static_cast<std::size_t>(endOfSigned(signatureOf(fields.front())));
        const FormWords before = words.areTooMany()
            ? FormWords{}
            : readWordsOfRevision(std::string_view{file}.substr(0, end));
        changes = before.areAll ? describeChanges(before, words, isLive) : tooLong;
        if (before.areAll && !changes.empty())
            changes.insert(0, "This form says something else than when it was signed:\n");
    });
    return changes;
}

}
