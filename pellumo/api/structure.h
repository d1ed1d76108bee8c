#pragma once

#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/api/pds_read.h"

// Entries that read a document's logical structure and the marked content that it points at.

inline constexpr TableEntry<PDModelTable, 81, FixedRect(PDPage page)> getMediaBox;

PELU_HANDLE(PDNumberTree);
inline constexpr TableEntry<PDModelTable, 126, PDNumberTree(CosObj root)> numberTreeFromCosObj;
// In the tree's order, until `visit` answers false. Keys that are no whole numbers are left out.
inline constexpr TableEntry<PDModelTable, 37,
    void(PDNumberTree tree, bool (*visit)(CosObj key, CosObj value, void* data), void* data)>
    enumerateNumberTree;

// The root and the elements are their dictionaries. False when the document has no tree.
inline constexpr TableEntry<PDSReadTable, 13, bool(PDDoc document, CosObj* root)> getStructTreeRoot;
inline constexpr TableEntry<PDSReadTable, 7, std::int32_t(CosObj root)> getRootKidCount;
// The null object for a kid that is no element.
inline constexpr TableEntry<PDSReadTable, 6, CosObj(CosObj root, std::int32_t index)> getRootKid;
// As the file has it, without the role map; Atom::none when it is missing.
inline constexpr TableEntry<PDSReadTable, 12, Atom(CosObj element)> getStructElemType;
// Answers how many bytes of the text string it wrote.
inline constexpr TableEntry<PDSReadTable, 11,
    std::int32_t(CosObj element, char* buffer, std::int32_t size)>
    getStructElemTitle;
inline constexpr TableEntry<PDSReadTable, 9, std::int32_t(CosObj element)> getStructElemKidCount;
// "StructElem", "MC", "OBJR" or Atom::none; `kid` may be null. An index out of range raises.
inline constexpr TableEntry<PDSReadTable, 8, Atom(CosObj element, std::int32_t index, CosObj* kid)>
    getStructElemKid;
inline constexpr TableEntry<PDSReadTable, 10, Atom(CosObj element, std::int32_t index, CosObj* kid)>
    getStructElemKidInfo;

// The contents of a page and of a form element have their marked content as containers; those of
// newContentFromCos are flat. The latter is released with releaseObject.
inline constexpr TableEntry<PagePDEContentTable, 1, PageContent(PDPage page)> acquirePageContent;
inline constexpr TableEntry<PagePDEContentTable, 2, void(PageContent content)> releasePageContent;
inline constexpr TableEntry<PDFEditWriteTable, 18, PageContent(ContentElement form)> getFormContent;

enum class ElementKind : std::int32_t { other = 0, form = 4, container = 12 };

inline constexpr TableEntry<PDFEditReadTable, 8, std::int32_t(PageContent content)>
    getContentElementCount;
inline constexpr TableEntry<PDFEditReadTable, 11, ElementKind(ContentElement element)>
    getElementType;
inline constexpr TableEntry<PDFEditReadTable, 6, Atom(ContentElement container)> getContainerTag;
// False when it has no property dictionary.
inline constexpr TableEntry<PDFEditReadTable, 4, bool(ContentElement container, CosObj* dictionary)>
    getContainerDict;
// Lent. Empty for marked content inside a text object.
inline constexpr TableEntry<PDFEditReadTable, 3, PageContent(ContentElement container)>
    getContainerContent;
