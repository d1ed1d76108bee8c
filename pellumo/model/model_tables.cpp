#include "pellumo/api/pd_metadata.h"
#include "pellumo/api/pds_read.h"
#include "pellumo/api/pds_write.h"
#include "pellumo/content/content_tables.h"
#include "pellumo/cos/files.h"
#include "pellumo/fonts/engine/document_programs.h"
#include "pellumo/fonts/engine/interfaces.h"
#include "pellumo/fonts/sys_font_table.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/model/collections.h"
#include "pellumo/model/document.h"
#include "pellumo/model/file_specs.h"
#include "pellumo/model/model.h"
#include "pellumo/model/number_trees.h"
#include "pellumo/model/permission_changes.h"
#include "pellumo/model/save_callbacks.h"
#include "pellumo/model/structure.h"

#define PELU_TABLE_TYPE PDModelTable
#define PELU_ENTRIES "pellumo/api/entries/PDModel.def"
#include "pellumo/core/table_builder.inc"
#define PELU_TABLE_TYPE PDSReadTable
#define PELU_ENTRIES "pellumo/api/entries/PDSRead.def"
#include "pellumo/core/table_builder.inc"
#define PELU_TABLE_TYPE PDSWriteTable
#define PELU_ENTRIES "pellumo/api/entries/PDSWrite.def"
#include "pellumo/core/table_builder.inc"
#define PELU_TABLE_TYPE PDMetadataTable
#define PELU_ENTRIES "pellumo/api/entries/PDMetadata.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::model {

void installTables()
{
    TableBuilder<PDModelTable> table{0xA0000};
#define ENTRY(number, result, entry, parameters) table.set(PDModel.entry, entry);
#define NAMED(number, entry)
#include "pellumo/api/entries/PDModel.def"
#undef ENTRY
#undef NAMED
    installSaving(table);
    table.set(Portfolio.getCollectionSchema, getCollectionSchema);
    table.set(Portfolio.getSchemaField, getSchemaField);
    table.set(Portfolio.setSchemaField, setSchemaField);
    table.set(Portfolio.getCollectionItemDate, getCollectionItemDate);
    table.set(Portfolio.getCollectionItemNumber, getCollectionItemNumber);
    table.set(Portfolio.getCollectionItemText, getCollectionItemText);
    table.set(Portfolio.setCollectionItemDate, setCollectionItemDate);
    table.set(Portfolio.setCollectionItemNumber, setCollectionItemNumber);
    table.set(Portfolio.setCollectionItemText, setCollectionItemText);
    table.set(Portfolio.removeDocCollection, removeDocCollection);
    table.set(Portfolio.removeNameTree, removeNameTree);

    fonts::installSysFontTable();
    fonts::installFontEngineTable();
    content::installContentTables();
    TableBuilder<PDSReadTable> structure{0x60000};
    addStructureEntries(structure);
    TableBuilder<PDSWriteTable> structureWriting{0x80000};
    addStructureEntries(structureWriting);
    TableBuilder<PDMetadataTable> metadata{0x60000};
    metadata.set(PDMetadata.getDocXMP, getDocXMP);
    metadata.set(PDMetadata.setDocXMP, setDocXMP);
}

void addModelEntries(TableBuilder<CoreToolTable>& table)
{
    table.set(CoreTool.setDocIds,
        [](CosDoc document, const char* changing, const char* permanent,
            std::int32_t changingLength, std::int32_t permanentLength) {
            cos::setDocumentId(document,
                {{permanent, permanent + permanentLength}, {changing, changing + changingLength}});
        });
    table.set(CoreTool.isDocCertified, isDocCertified);
    table.set(CoreTool.saveCosDoc, cos::saveCosDoc);
    table.set(
        CoreTool.setCosDocVersion, [](CosDoc document, std::int32_t major, std::int32_t minor) {
            cos::setVersion(document, {major, minor});
        });
    table.set(CoreTool.getFileSpecName, getFileSpecName);
    table.set(CoreTool.setCollectionInitialDocument, setCollectionInitialDocument);
    table.set(CoreTool.setCollectionView, setCollectionView);
    table.set(CoreTool.getParentDocument, getParentDocument);
    table.set(Portfolio.addCollectionField, addCollectionField);
    table.set(Portfolio.getPortfolioRootFolder, getPortfolioRootFolder);
    table.set(Portfolio.getParentFile, getParentFile);
    table.set(CoreTool.getNullAnnot, getNullAnnot);
    table.set(CoreTool.newScratchDoc, newScratchDoc);
    table.set(CoreTool.getPageTabOrder, getPageTabOrder);
    table.set(CoreTool.liftDocPermission, liftDocPermission);
    table.set(CoreTool.registerPermHandler, registerPermHandler);
    table.set(CoreTool.restoreDocPermission, restoreDocPermission);
    table.set(CoreTool.registerDocPermissionProc, registerDocPermissionProc);
    table.set(CoreTool.registerSaveCallback, registerSaveCallback);
    // Encryption alone refuses anything here, so the stronger kind is no other.
    table.set(CoreTool.liftDocPermissionOverride, liftDocPermission);
    table.set(CoreTool.restoreDocPermissionOverride, restoreDocPermission);
    table.set(CoreTool.findEmbeddedFile, findEmbeddedFile);
    table.set(CoreTool.getDocFileState, getDocFileState);
    table.set(CoreTool.getEngineFont, [](PDFont font) -> TpxFont {
        return fonts::openDocumentFont(getFontCosObj(font)).release();
    });
    table.set(CoreTool.getFontScript, getFontScript);
    table.set(CoreTool.newFontMeasurer, newFontMeasurer);
    table.set(CoreTool.prepareFont, prepareFont);
    table.set(CoreTool.getBuiltInFontMetrics, getBuiltInFontMetrics);
    table.set(CoreTool.getContentFontStyle, getContentFontStyle);
    table.set(CoreTool.getSysFontStyle, getSysFontStyle);
    table.set(CoreTool.getSysFontStyleKind, getSysFontStyleKind);
    table.set(CoreTool.getSysFontFamily, getSysFontFamily);
    table.set(CoreTool.getSysFontTechnology, getSysFontTechnology);
    table.set(CoreTool.getSysFontLocalName, getSysFontLocalName);
}

}
