#include "forms/document/workflow/datasets/removed_responses.h"

#include "forms/host/files/file.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/pd_model.h"

#include <strings.h>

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

const Atom& filesKey()
{
    static const Atom key = "ZRVK_ReadFiles"_atom;
    return key;
}

void remember(PDDoc dataSet, Atom key, const CAS::Text& text)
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
    const auto bytes = text.getBytes(CAS::TextFormat::markedUTF16);
    Cos.insertArrayItem(texts, Cos.getArrayLength(texts),
        Cos.newString(objects, false, bytes.data(), static_cast<std::int32_t>(bytes.size())));
}

std::set<std::string> listEntry(PDDoc dataSet, Atom key)
{
    std::set<std::string> removed;
    const CosObj collection = PDModel.getCollection(dataSet);
    const CosObj texts
        = IsDict(collection) ? Cos.getDictEntry(collection, key) : Cos.getNullObject();
    for (std::int32_t i = 0; IsArray(texts) && i < Cos.getArrayLength(texts); ++i)
        removed.insert(CAS::Text::fromCosObject(Cos.getArrayItem(texts, i)).utf8());
    return removed;
}

}

void RememberRemovedResponse(PDDoc dataSet, const CAS::Text& name)
{
    remember(dataSet, namesKey(), name);
}

std::set<std::string> ListRemovedResponses(PDDoc dataSet)
{
    return listEntry(dataSet, namesKey());
}

void RememberRemovedWords(PDDoc dataSet, const CAS::Text& words)
{
    remember(dataSet, wordsKey(), words);
}

std::set<std::string> ListRemovedWords(PDDoc dataSet)
{
    return listEntry(dataSet, wordsKey());
}

bool IsReturnedForm(const CAS::Text& name)
{
    const std::string whole = name.utf8();
    return whole.size() >= 4 && strcasecmp(whole.c_str() + whole.size() - 4, ".pdf") == 0;
}

std::string DigestReturnedFile(const CAS::Text& name, const CAS::Path& path)
{
    constexpr std::uint32_t largestForm = 1u << 30;
    if (!IsReturnedForm(name))
        return {};
    std::string bytes = name.utf8();
    const auto file = CAS::File::readAll(path, largestForm);
    bytes.append(1, '\0').append(file.data(), file.data() + file.size());
    return BytesToHexText(ComputeMD5(bytes)).utf8();
}

void RememberReadFile(PDDoc dataSet, const std::string& digest)
{
    remember(dataSet, filesKey(), CAS::Text::fromUTF8(digest));
}

std::set<std::string> ListReadFiles(PDDoc dataSet)
{
    return listEntry(dataSet, filesKey());
}

CAS::Text NameLaterFile(const CAS::Text& name, const std::string& digest)
{
    return CAS::Text::fromUTF8(name.utf8() + "[" + digest.substr(0, 8) + "]");
}

void AddRemovedResponses(PDDoc dataSet, PDDoc source)
{
    for (const Atom key : {namesKey(), wordsKey(), filesKey()}) {
        const std::set<std::string> known = listEntry(dataSet, key);
        for (const std::string& text : listEntry(source, key))
            if (!known.contains(text))
                remember(dataSet, key, CAS::Text::fromUTF8(text));
    }
}

void ForgetRemovedResponses(PDDoc dataSet)
{
    for (const Atom key : {namesKey(), wordsKey(), filesKey()})
        Cos.removeDictEntry(PDModel.getCollection(dataSet), key);
}
