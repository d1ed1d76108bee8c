/*
 * Copies a PDF name tree into a map sorted by the bytes of the names, and finds single names
 * through such a copy.
 */
#include "forms/document/xfa_output/pdf/entries/name_trees.h"

#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

NameTreeEntries ReadNameTree(PDNameTree tree)
{
    NameTreeEntries entries;
    if (PDModel.isNameTreeValid(tree))
        PDModel.enumerateNameTree(tree, hostCallback<[](CosObj name, CosObj value, void* data) {
            std::int32_t length = 0;
            // The length comes separately, so a name with zero bytes inside keeps its full length.
            const char* const bytes = Cos.getStringBytes(name, &length);
            // Where a name occurs twice, the entry met first stays.
            static_cast<NameTreeEntries*>(data)->try_emplace(
                std::string(bytes, static_cast<std::size_t>(length)), NameTreeEntry{name, value});
            return true;
        }>(),
            &entries);
    return entries;
}

CosObj FindNameTreeEntry(PDNameTree tree, std::string_view name)
{
    const NameTreeEntries entries = ReadNameTree(tree);
    const auto found = entries.find(name);
    return found == entries.end() ? Cos.getNullObject() : found->second.value;
}
