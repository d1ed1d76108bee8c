/*
 * Keeps texts in arrays under two keys of a document's collection dictionary and reads them back.
 * Writing goes through RememberText and reading through ListRememberedTexts, both of which take
 * other keys too. The array keeps duplicates and the order of arrival, while listEntry makes a
 * sorted set of it. Without a collection, nothing is written and the lists are empty.
 */
#include "forms/document/workflow/datasets/removed_responses.h"

#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

// Entries of the collection. Older versions know the first one alone.
const Atom& namesKey()
{
    static const Atom key = "ZRVK_Removed"_atom;
    return key;
}

const Atom& wordsKey()
{
    static const Atom key = "ZRVK_RemovedAnswers"_atom;
    return key;
}

std::set<std::string> listEntry(PDDoc dataSet, Atom key)
{
    const std::vector<std::string> texts = ListRememberedTexts(dataSet, key);
    return {texts.begin(), texts.end()};
}

}

void RememberText(PDDoc dataSet, Atom key, const CAS::Text& text)
{
    const CosObj collection = PDModel.getCollection(dataSet);
    if (!IsDict(collection))
        return;
    const CosDoc objects = PDModel.getCosDoc(dataSet);
    CosObj texts = Cos.getDictEntry(collection, key);
    if (!IsArray(texts)) {
        texts = Cos.newArray(objects, true, 1);
        Cos.putDictEntry(collection, key, texts);
    }
    // The whole list is written anew with each change of it.
    const std::string plain = text.utf8();
    // A PDF text string without a mark isn't read as UTF-8. So "Miller" goes in as it is, but
    // "Müller" needs UTF-16 with its mark, and so does a text with a tab or a line break.
    const bool isASCII = std::ranges::all_of(plain, [](char c) { return c >= ' ' && c <= '~'; });
    const std::string bytes = isASCII ? plain : text.getBytesCopy(CAS::TextFormat::markedUTF16);
    Cos.insertArrayItem(texts, Cos.getArrayLength(texts),
        Cos.newString(objects, false, bytes.data(), static_cast<std::int32_t>(bytes.size())));
}

std::vector<std::string> ListRememberedTexts(PDDoc dataSet, Atom key)
{
    std::vector<std::string> list;
    const CosObj collection = PDModel.getCollection(dataSet);
    const CosObj texts
        = IsDict(collection) ? Cos.getDictEntry(collection, key) : Cos.getNullObject();
    for (std::int32_t i = 0; IsArray(texts) && i < Cos.getArrayLength(texts); ++i)
        list.push_back(CAS::Text::fromCosObject(Cos.getArrayItem(texts, i)).utf8());
    return list;
}

void RememberRemovedResponse(PDDoc dataSet, const CAS::Text& name)
{
    RememberText(dataSet, namesKey(), name);
}

std::set<std::string> ListRemovedResponses(PDDoc dataSet)
{
    return listEntry(dataSet, namesKey());
}

void RememberRemovedWords(PDDoc dataSet, const CAS::Text& words)
{
    RememberText(dataSet, wordsKey(), words);
}

std::set<std::string> ListRemovedWords(PDDoc dataSet)
{
    return listEntry(dataSet, wordsKey());
}

void AddRemovedResponses(PDDoc dataSet, PDDoc source)
{
    for (const Atom key : {namesKey(), wordsKey()}) {
        // Both lists come as sets, and the known one is read before anything is added. So a text
        // that stands twice in the source is added once, and merging the same copy again adds
        // nothing.
        const std::set<std::string> known = listEntry(dataSet, key);
        for (const std::string& text : listEntry(source, key))
            if (!known.contains(text))
                RememberText(dataSet, key, CAS::Text::fromUTF8(text));
    }
}

void ForgetRemovedResponses(PDDoc dataSet)
{
    for (const Atom key : {namesKey(), wordsKey()})
        Cos.removeDictEntry(PDModel.getCollection(dataSet), key);
}
