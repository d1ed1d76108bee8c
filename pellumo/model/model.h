#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/core/tables.h"

#include <string_view>

// PDF documents, as the host's own code uses them. What a routine does stands beside its entry in
// pellumo/api/entries/PDModel.def or CoreTool.def; here are comments only for what has no entry.

namespace pellumo::model {

// Documents
// Who calls it opens a window next.
PDDoc openDocForWindow(Path path, FileSystem fileSystem, bool (*authorize)(PDDoc document));
PDDoc openDoc(Path path, FileSystem fileSystem, bool (*authorize)(PDDoc document), bool repair);
PDDoc newScratchDoc();
PDDoc createDoc();
void closeDoc(PDDoc document);
void saveWithParams(PDDoc document, SaveParams* params);
void saveDocWithParams(PDDoc document, const SaveCopyParams* params);
void saveDoc(PDDoc document, std::uint16_t flags, Path path, FileSystem fileSystem);
std::int32_t getDocId(PDDoc document, std::int32_t part, void* buffer, std::int32_t size);
// What an authorisation routine answers with the password that it was told; it is asked again when
// the password is wrong. False when the document isn't waiting for one.
bool unlockDoc(PDDoc document, std::string_view password);
CosDoc getCosDoc(PDDoc document);
PDDoc docFromCosDoc(CosDoc document);
HostFile getDocFile(PDDoc document);
// Whether its file, or that of the document out of which it was opened, goes with the program: it
// came from a server, or out of an XDP.
bool isInTemporaryFile(PDDoc document);
std::uint32_t getDocFileState(HostFile file);
bool getFileInfoForPath(FileSystem fileSystem, Path path, FileInfo* info);
std::uint32_t getDocFlags(PDDoc document);
void setDocFlags(PDDoc document, std::uint32_t flags);
void clearDocFlags(PDDoc document, std::uint32_t flags);
void setDocInfo(PDDoc document, const char* key, const char* text, std::int32_t length);
std::int32_t getInfoString(PDDoc document, const char* key, char* buffer, std::int32_t size);
bool isDocCertified(PDDoc document);
std::int32_t checkDocPermission(
    PDDoc document, std::int32_t object, std::int32_t operation, void* data);
// By what somebody has signed, or by the form, whatever password opens the document.
bool isForbiddenToOwner(PDDoc document, std::int32_t object, std::int32_t operation, void* data);
Atom getCryptHandlerName(PDDoc document);
void prepareFormAccess(PDDoc document);
HostText getDocXMP(PDDoc document);
void setDocXMP(PDDoc document, HostText xmp);
CosDoc exportAnnotsFDF(PDDoc document, std::int32_t, std::int32_t, std::int32_t, std::int32_t,
    std::int32_t, const AnnotsOfPage* pages, std::uint32_t* status);
bool isCollectionValid(CosObj collection);
std::int32_t getHostEncoding();
void readContentToken(ByteStream stream, ContentToken* token);

// Pages
std::int32_t getPageCount(PDDoc document);
PDPage acquirePage(PDDoc document, std::int32_t index);
void retainPage(PDPage page);
void releasePage(PDPage page);
PDPage createPage(PDDoc document, std::int32_t after, FixedRect mediaBox);
// Copies pages of another document, or of this one, with their annotations behind the page `after`.
void insertPages(
    PDDoc document, std::int32_t after, PDDoc source, std::int32_t first, std::int32_t last);
void deletePages(PDDoc document, std::int32_t first, std::int32_t last);
std::int32_t pageFromCosObj(CosObj object);
CosObj getPageCosObj(PDPage page);
PDDoc getPageDoc(PDPage page);
std::int32_t getPageNumber(PDPage page);
FixedRect getMediaBox(PDPage page);
FixedRect getCropBox(PDPage page);
void setCropBox(PDPage page, FixedRect box);
FixedRect getPageBounds(PDPage page);
CosObj getPageResources(PDPage page);
std::int32_t getPageRotate(PDPage page);
FixedMatrix getPageDefaultMatrix(PDPage page);
void setPageRotate(PDPage page, std::int32_t degrees);
Atom getPageTabOrder(PDPage page);
void setPageTabOrder(PDPage page, Atom order);
void getPageLabel(PDDoc document, std::int32_t index, HostText label);
std::int32_t pageIndexFromLabel(PDDoc document, HostText label);
void notifyPageChanged(PDPage page);

// Annotations
PDAnnot getNullAnnot();
PDAnnot annotFromCosObj(CosObj object);
CosObj getAnnotCosObj(PDAnnot annotation);
bool isAnnotValid(PDAnnot annotation);
bool annotsEqual(PDAnnot one, PDAnnot other);
std::int32_t getPageAnnotCount(PDPage page);
PDAnnot getPageAnnot(PDPage page, std::int32_t index);
std::int32_t getPageAnnotIndex(PDPage page, PDAnnot annotation);
PDAnnot createPageAnnot(PDPage page, std::int32_t after, Atom subtype, FixedRect rect);
void addPageAnnot(PDPage page, std::int32_t after, PDAnnot annotation);
void removePageAnnot(PDPage page, std::int32_t index);
Atom getAnnotType(PDAnnot annotation);
FixedRect getAnnotRect(PDAnnot annotation);
void setAnnotRect(PDAnnot annotation, FixedRect rect);
std::uint32_t getAnnotFlags(PDAnnot annotation);
void setAnnotFlags(PDAnnot annotation, std::uint32_t flags);
void notifyAnnotWillChange(PDAnnot annotation, Atom key);
void notifyAnnotDidChange(PDAnnot annotation, Atom key, std::int32_t error);
void registerAnnotHandler(AnnotHandler* handler);
AnnotHandler* getAnnotHandlerByType(Atom subtype);
// The form XObject that shows the annotation, from its handler or its own AP entry; the null object
// when there is none.
CosObj getAnnotAppearance(PDAnnot annotation);
bool canCopyAnnot(PDPage page, PDAnnot annotation);
PDAnnotCopy copyAnnot(PDPage page, PDAnnot annotation);
bool canPasteAnnot(PDPage page, const FixedPoint* centre, PDAnnotCopy copy);
PDAnnot pasteAnnot(PDPage page, const FixedPoint* centre, PDAnnotCopy copy);
void destroyAnnotCopy(PDAnnotCopy copy);
PDOCContext getOCContext(PDDoc document);
bool isAnnotVisible(PDAnnot annotation, PDOCContext context);

// Actions
PDAction newAction(PDDoc document, Atom type);
PDAction actionFromCosObj(CosObj object);
CosObj getActionCosObj(PDAction action);
bool isActionValid(PDAction action);
Atom getActionType(PDAction action);
void registerActionHandler(ActionHandler* handler);
// Ends every registered handler, before the plug-ins are unloaded.
void destroyActionHandlers();
bool canCopyAction(PDAction action);
ActionClipboard copyAction(PDAction action);
bool canPasteAction(PDDoc document, ActionClipboard copy);
PDAction pasteAction(PDDoc document, ActionClipboard copy);
void destroyActionCopy(ActionClipboard copy);

// Layers, the outline, and the rest of what writing a document needs
PDAnnot addNewAnnot(PDPage page, Atom subtype, FixedRect rect);
PDBookmark addNewChildBookmark(PDBookmark parent, const char* title);
CosObj createOCG(PDDoc document, HostText name);
void destroyBookmark(PDBookmark bookmark);
bool docHasOC(PDDoc document);
void enumDocOCGs(PDDoc document, bool (*visit)(CosObj group, void* data), void* data);
PDBookmark getBookmarkParent(PDBookmark bookmark);
CosObj getDocOCConfig(PDDoc document);
HostText getOCGName(CosObj group);
CosObj getOCGUsageEntry(CosObj group, Atom key);
double getPageUserUnit(PDPage page);
PDBookmark getPrevBookmark(PDBookmark bookmark);
PDBookmark getRootBookmark(PDDoc document);
bool isBookmarkValid(PDBookmark bookmark);
PDAction newActionFromDest(PDDoc document, CosObj destination);
CosObj newViewDest(PDPage page, FixedRect area, Fixed zoom);
void processDocOC(PDDoc document);
void removeNumberTreeEntry(PDNumberTree tree, std::int32_t key);
void setBookmarkAction(PDBookmark bookmark, PDAction action);
void setBookmarkColor(PDBookmark bookmark, const HostColor* color);
void setBookmarkFlags(PDBookmark bookmark, std::uint32_t flags);
void setBookmarkTitleText(PDBookmark bookmark, HostText title);
void setLinkAction(PDAnnot link, PDAction action);
void setLinkBorder(PDAnnot link, Fixed width);
void setMediaBox(PDPage page, FixedRect box);
void setOCGInitialState(PDDoc document, CosObj group, bool isOn);
void setOCGUsageEntry(CosObj group, Atom key, CosObj value);
void setPageContentChanged(PDPage page);
void setDocMinorVersion(PDDoc document, std::int32_t minor);

// Name trees
PDNameTree getNameTree(PDDoc document, Atom name);
PDNameTree createNameTree(PDDoc document, Atom name);
bool isNameTreeValid(PDNameTree tree);
CosObj getNameTreeEntry(PDNameTree tree, const char* name, std::int32_t length);
void putNameTreeEntry(PDNameTree tree, CosObj name, CosObj value);
void removeNameTreeEntry(PDNameTree tree, const char* name, std::int32_t length);
void enumerateNameTree(
    PDNameTree tree, bool (*visit)(CosObj name, CosObj value, void* data), void* data);
PDFileSpec findEmbeddedFile(PDDoc document, const HostNameRecord& name);
bool isEmbeddedFileValid(PDFileSpec embeddedFile);

// Fonts
PDFont fontFromCosObj(CosObj object);
CosObj getFontCosObj(PDFont font);
Atom getFontType(PDFont font);
void getFontWidths(PDFont font, std::int16_t* widths);
bool isFontUsable(PDFont font);
Atom getFontName(PDFont font);
HostFontMetrics getFontMetrics(PDFont font);
std::int32_t getFontEncodingIndex(PDFont font);
const char* getFontEncodingName(PDFont font);
Atom getFontCIDCollection(PDFont font);
std::int32_t getFontScript(PDFont font);
FontMeasurer* newFontMeasurer(PDFont font);
void prepareFont(PDFont font);
bool getBuiltInFontMetrics(const char* fontName, HostFontMetrics* metrics, std::int16_t* widths);
bool getContentFontStyle(ContentFont font, FontStyleRecord* style, std::int32_t kind);
bool getSysFontStyle(SysFont font, FontStyleRecord* style);
std::int32_t getSysFontStyleKind(SysFont font);
Atom getSysFontFamily(SysFont font);
std::int32_t getSysFontTechnology(SysFont font);
void getSysFontLocalName(SysFont font, HostText text);

// Builds the tables PDModel, PDSysFont, PDFEditRead, PDFEditWrite, PagePDEContent, PDSRead,
// PDSWrite and PDMetadata.
void installTables();

// Puts the routines behind the entries of CoreTool that deal with documents, annotations and fonts.
void addModelEntries(TableBuilder<CoreToolTable>& table);

}
