/*
 * Keeps one scratch document for each document that asks for one, fills it with copies of that
 * document's form fonts and closes it when the document goes away. GetFontScratchDoc makes the
 * pair and remembers it in a map that lasts as long as the program, and the host's notification
 * takes it out again through onDocClosing. FindDocOfScratch searches the same map from the other
 * side.
 */
#include "forms/fields/appearance/fonts/font_scratch_docs.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/form_fonts.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <map>

namespace {

std::map<PDDoc, PDDoc>& scratchDocs()
{
    static std::map<PDDoc, PDDoc> documents;
    return documents;
}

void onDocClosing(PDDoc document, void*)
{
    // The pair leaves the map before its scratch document is closed, so a notification that comes
    // during that closing finds no entry and returns.
    const auto entry = scratchDocs().extract(document);
    if (!entry)
        return;
    PDModel.closeDoc(entry.mapped());
    if (scratchDocs().empty())
        PeluView.unregisterNotification(
            HostNotification::docGoesAway, extensionID, hostCallback<onDocClosing>(), nullptr);
}

bool copyFont(CosObj name, CosObj font, void* scratchFonts)
{
    const auto target = static_cast<CosObj>(scratchFonts);
    const CosObj copy = Cos.copyObject(font, Cos.getObjectDoc(target), true);
    // This changes the copy alone; the form's own font keeps its program.
    if (IsFontProgramEmbedded(copy) && !HasUnrestrictedSysFontMatch(copy))
        RemoveEmbeddedFontProgram(copy);
    Cos.putDictEntry(target, Cos.getNameAtom(name), copy);
    // True lets the enumeration go on to the next font.
    return true;
}

void copyFormFonts(CosDoc document, CosDoc scratch)
{
    const CosObj target = GetOrCreateDictEntry(GetZazoFormDefaultResources(scratch), "Font"_atom);
    const CosObj fonts = Cos.getDictEntry(GetZazoFormDefaultResources(document), "Font"_atom);
    if (IsDict(fonts))
        Cos.enumerateEntries(fonts, hostCallback<copyFont>(), target);
}

}

CosDoc GetFontScratchDoc(PDDoc document)
{
    auto& documents = scratchDocs();
    if (const auto known = documents.find(document); known != documents.end())
        return PDModel.getCosDoc(known->second);
    const PDDoc scratch = CoreTool.newScratchDoc();
    // The first pair turns the notification on and the last one to go turns it off, so the map has
    // to be looked at before the new pair is in it.
    if (documents.empty())
        PeluView.registerNotification(
            HostNotification::docGoesAway, extensionID, hostCallback<onDocClosing>(), nullptr);
    // The pair is stored before the fonts are copied: after a failed copy, later calls still get
    // this document instead of making another, and it is still closed with its owner.
    documents[document] = scratch;
    // Fonts that can't be copied are missing there; text then takes another.
    tryHost([&] { copyFormFonts(PDModel.getCosDoc(document), PDModel.getCosDoc(scratch)); });
    return PDModel.getCosDoc(scratch);
}

PDDoc FindDocOfScratch(CosDoc scratch)
{
    for (const auto& [document, its] : scratchDocs())
        if (PDModel.getCosDoc(its) == scratch)
            return document;
    return nullptr;
}
