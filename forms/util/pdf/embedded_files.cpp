/*
 * Stores, finds, removes and lists the files embedded in a document, by their names in its
 * "EmbeddedFiles" name tree. New entries get UTF-16 keys, while entries already there may be keyed
 * in another form, so finding and removing can try two forms of a name. Host errors while storing,
 * removing or listing are caught here.
 */
#include "forms/util/pdf/embedded_files.h"

#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"

#include <vector>

namespace {

PDNameTree treeOf(PDDoc document)
{
    return PDModel.getNameTree(document, "EmbeddedFiles"_atom);
}

HostNameRecord MakeNameRecord(const FormString& name)
{
    // The record only points at the bytes of the name, which must live until the host is done with
    // it.
    return {
        .bytes = name.bytes().data(), .length = static_cast<std::uint32_t>(name.bytes().size())};
}

bool collectName(CosObj name, CosObj, void* names)
{
    static_cast<std::vector<FormString>*>(names)->push_back(FormString::fromCosObj(name));
    return true;
}

std::vector<FormString> namesIn(PDDoc document)
{
    std::vector<FormString> names;
    // An error ends the walk and leaves the names gathered up to then.
    tryHost([&] {
        const PDNameTree tree = treeOf(document);
        if (PDModel.isNameTreeValid(tree))
            PDModel.enumerateNameTree(tree, hostCallback<collectName>(), &names);
    });
    return names;
}

}

bool PutEmbeddedFile(PDDoc document, const FormString& name, CosObj fileSpecification)
{
    bool stored = false;
    tryHost([&] {
        PDNameTree tree = treeOf(document);
        if (!PDModel.isNameTreeValid(tree))
            tree = PDModel.createNameTree(document, "EmbeddedFiles"_atom);
        // This leaves only the lambda, with the result still false.
        if (!PDModel.isNameTreeValid(tree))
            return;
        const FormString key = name.as(FormString::utf16);
        PDModel.putNameTreeEntry(tree,
            Cos.newString(PDModel.getCosDoc(document), false, key.bytes().data(), key.length()),
            fileSpecification);
        // Set last, so an error in any step before it leaves the result false.
        stored = true;
    });
    return stored;
}

PDFileSpec FindEmbeddedFile(PDDoc document, const FormString& name)
{
    const PDFileSpec file = CoreTool.findEmbeddedFile(document, MakeNameRecord(name));
    // A name in UTF-16 has already been searched in the form that PutEmbeddedFile writes, so a
    // second search would only repeat the first.
    if (PDModel.isEmbeddedFileValid(file) || name.kind() == FormString::utf16)
        return file;
    const FormString key = name.as(FormString::utf16);
    return CoreTool.findEmbeddedFile(document, MakeNameRecord(key));
}

bool HasEmbeddedFile(PDDoc document, const FormString& name)
{
    return PDModel.isEmbeddedFileValid(FindEmbeddedFile(document, name));
}

bool RemoveEmbeddedFile(PDDoc document, const FormString& name)
{
    return tryHost([&] {
        const PDNameTree tree = treeOf(document);
        // Without a tree there is nothing to remove, which counts as done: the result is true.
        if (!PDModel.isNameTreeValid(tree))
            return;
        FormString key = name.as(FormString::utf16);
        const CosObj entry = PDModel.getNameTreeEntry(tree, key.bytes().data(), key.length());
        // With no entry under the UTF-16 key, the name is turned into PDF text and removed in that
        // form instead.
        if (Cos.getObjectType(entry) == CosKind::null)
            key.convertTo(FormString::pdfText);
        PDModel.removeNameTreeEntry(tree, key.bytes().data(), key.length());
    }) == 0;
}

int CountEmbeddedFiles(PDDoc document)
{
    return static_cast<int>(namesIn(document).size());
}

FormString GetEmbeddedFileName(PDDoc document, int index)
{
    // The tree is walked anew at each call, so an index holds only until an entry is put or
    // removed. Outside the range the name is empty.
    const std::vector<FormString> names = namesIn(document);
    return index >= 0 && index < static_cast<int>(names.size()) ? names[index]
                                                                : FormString::plain("");
}
