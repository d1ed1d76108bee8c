/*
 * Compares names in data with the names that a form's template, its scripts and its present data
 * use. Everything is broken into words first, and a name counts as known when all its words are,
 * wherever each was found. One walk over the template gathers these words; MayBeDataOfForm uses
 * them to judge foreign XML, and XFADataReaders keeps those from scripts and references to tell
 * which data they may read. The answers are guesses that lean towards yes.
 */
#include "forms/document/xfa_form/packets/known_data.h"

#include "forms/engine/xml/child_elements.h"
#include "forms/xfa/data/model/data_model.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_set>

namespace {

using Words = std::unordered_set<std::string>;

// The parts of names, paths and scripts. Signs part words: a path writes "birth-date" in other ways
// than the element's name.
template <class Visit> void forEachWord(std::string_view text, Visit visit)
{
    // Bytes from 0x80 up belong to words, so that a letter of several bytes in UTF-8 is never cut
    // apart.
    const auto isInWord
        = [](char unit) { return isASCIILetterOrDigit(unit) || unit == '_' || (unit & 0x80) != 0; };
    // The index goes one past the end so that a word at the very end is visited too.
    for (std::size_t start = 0, i = 0; i <= text.size(); ++i)
        if (i == text.size() || !isInWord(text[i])) {
            if (i > start)
                visit(text.substr(start, i - start));
            start = i + 1;
        }
}

template <class Visit> void forEachElementBelow(const xqNodeImpl& root, Visit visit)
{
    for (const xqNodeImpl* node = root.getFirstChild(); node; node = node->getNextInTree(&root))
        if (node->isElement())
            visit(static_cast<const xqElementImpl&>(*node));
}

void addWords(Words& words, std::string_view text)
{
    forEachWord(text, [&](std::string_view word) { words.emplace(word); });
}

bool hasWordsOf(const Words& words, std::string_view name)
{
    // "birth-date" is known once "birth" and "date" are, even if they come from different places.
    // A name without any word, such as an empty one, is known as well.
    bool isKnown = true;
    forEachWord(name, [&](std::string_view word) { isKnown &= words.contains(std::string(word)); });
    return isKnown;
}

struct KnownNames {
    Words words;
    Words read; // by scripts and references
    // Whole names, unlike the two sets above, which hold single words.
    Words ofForm; // of its own fields and groups
    // Fields look for their data right in the record, and further in only where groups lead there.
    bool isAnywhere = false;
};

KnownNames namesOfTemplate(XFAAppModelImpl& form)
{
    KnownNames known;
    const xqElementImpl* root = FirstChildElementNamed(form.getXMLElement(), "template"_xa);
    if (!root)
        return known;
    // The record itself goes by the name of the form, and nothing in it.
    Words ofRecord;
    forEachElementBelow(*root, [&](const xqElementImpl& element) {
        addWords(element.getParentNode() == root ? ofRecord : known.words,
            element.getAttribute("name"_xa).view());
        if (const xqAtom kind = element.getLocalName();
            kind == "field"_xa || kind == "exclGroup"_xa || kind == "subform"_xa)
            known.ofForm.emplace(element.getAttribute("name"_xa).view());
        for (const char* name : {"ref", "labelRef", "valueRef"}) {
            const xqString reference = element.getAttribute(InternAtom(name));
            addWords(known.read, reference.view());
            // A reference with two dots, as in "$record..name", finds its data at any depth, and
            // so does a global field.
            known.isAnywhere |= reference.view().find("..") != std::string_view::npos;
        }
        known.isAnywhere |= element.getAttribute("match"_xa).view() == "global";
        if (element.getLocalName() == "script"_xa)
            for (const xqNodeImpl* text = element.getFirstChild(); text;
                 text = text->getNextSibling())
                addWords(known.read, text->getNodeValue().view());
    });
    // Scripts often begin a path with the form's name, which says nothing about data. It has to go
    // before the two sets are joined, or it would come into the known words by way of the scripts.
    // A field further in that shares the word still keeps it there.
    for (const std::string& name : ofRecord)
        known.read.erase(name);
    known.words.insert(known.read.begin(), known.read.end());
    return known;
}

// Whether the records stand where the form doesn't have them by itself.
bool hasRecordsFurtherIn(const XFADataModelImpl* data)
{
    return data
        && (data->settings.recordLevel > 1 || !data->settings.recordName.isEmpty()
            || !data->settings.startNode.isEmpty());
}

void addNamesOfData(Words& words, XFAAppModelImpl& form)
{
    const XFADataModelImpl* data = GetXFADataModel(form);
    if (const xqElementImpl* root = data ? data->getXMLElement() : nullptr)
        forEachElementBelow(*root, [&](const xqElementImpl& element) {
            const xqNodeImpl* parent = element.getParentNode();
            // A record stands two levels below the root, inside "data". Its own name is left out,
            // as the form's name is for the template.
            const bool isRecord = parent != root && parent->getParentNode() == root
                && parent->getLocalName() == "data"_xa;
            if (!isRecord)
                addWords(words, element.getLocalName().view());
        });
}

// Whether the configuration has rules for elements of one of these names.
bool isRenamed(XFAAppModelImpl& form, const Words& names)
{
    const XFADataModelImpl* data = GetXFADataModel(form);
    XFADataTransformations* rules = data ? data->settings.transformations.get() : nullptr;
    // A rule that renames elements, or names them by an attribute, makes the names in the XML
    // useless for comparing with the template.
    return rules && rules->getRuleCount() > 0 && std::ranges::any_of(names, [&](const auto& name) {
        const XFADataTransformations::Effect& effect = rules->getEffect(InternAtom(name));
        return effect.rename || effect.nameAttr;
    });
}

}

bool MayBeDataOfForm(XFAAppModelImpl& form, const xqElementImpl& record)
{
    if (toASCIILower(record.getLocalName().view()) == "html")
        return false;
    Words names;
    const auto addName
        = [&](const xqElementImpl& element) { names.emplace(element.getLocalName().view()); };
    forEachElementBelow(record, addName);
    // At this point the names are those of all levels below the record, since a rule may concern
    // an element at any depth.
    if (names.empty() || isRenamed(form, names))
        return true;
    auto [known, read, ofForm, isAnywhere] = namesOfTemplate(form);
    // Unless data may lie deeper, one known name far down proves nothing, so the names are cut to
    // the record's direct children.
    if (!isAnywhere && !hasRecordsFurtherIn(GetXFADataModel(form))) {
        names.clear();
        for (const xqElement& element : GetChildElements(&record))
            addName(*element);
    }
    const auto isAnyKnown = [&] {
        return std::ranges::any_of(
            names, [&](const std::string& name) { return hasWordsOf(known, name); });
    };
    if (isAnyKnown())
        return true;
    // The lambda refers to the same set, so the second call sees the words of the present data
    // added to those of the template.
    addNamesOfData(known, form);
    return isAnyKnown();
}

XFADataReaders::XFADataReaders(XFAAppModelImpl& form)
{
    KnownNames known = namesOfTemplate(form);
    words_ = std::move(known.read);
    const auto hasWord = [&](const char* word) { return words_.contains(word); };
    // With a field "total" and a script that says "total.rawValue", the script means the field,
    // and mayRead("total") is false. If any script or reference also has a word such as "record",
    // it may mean the data instead; the form's own names are then not kept and mayRead("total") is
    // true.
    if (std::ranges::none_of(std::initializer_list<const char*>{"data", "datasets", "dataWindow",
                                 "dataNode", "record"},
            hasWord))
        ofForm_ = std::move(known.ofForm);
    hasGlobalFields_ = known.isAnywhere;
}

bool XFADataReaders::mayRead(const xqString& name) const
{
    return !ofForm_.contains(std::string(name.view())) && hasWordsOf(words_, name.view());
}

bool XFADataReaders::mayReadOtherRecords() const
{
    // "dataNode" and "record" are not asked for here, though the constructor takes them for signs
    // of reading data.
    return words_.contains("data") || words_.contains("datasets") || words_.contains("dataWindow");
}
