/*
 * Sets up the font service of one document and gives access to the two documents it works with:
 * its own, whose default resources are read, and a scratch document, made on first use, that takes
 * the copies. Both constructors end in initialize, which sets flags and encodings before any font
 * is registered. Document fonts are then read at once or left to an idle procedure, which the
 * destructor withdraws.
 */
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pdf_edit_private.h"
#include "pellumo/api/pelu_view.h"

namespace {

TpxFontSet hostFontEngine()
{
    // The host may lack this table of functions; the base class then gets null.
    return PDFEditPrivate ? PDFEditPrivate.getFontEngine() : nullptr;
}

}

PeluFontService::PeluFontService(CosDoc document, bool xfaMode, bool useFontWidths, bool deferred)
    : XFAFontService(hostFontEngine())
    , cosDoc_(document)
    , xfaMode_(xfaMode)
    , useFontWidths_(useFontWidths)
{
    addCJKTypefaceEquivalences();
    initialize(true, deferred);
}

PeluFontService::PeluFontService(
    CosDoc document, const XFAFontSettings& settings, bool useFontWidths, bool deferred)
    : XFAFontService(hostFontEngine(), settings)
    , cosDoc_(document)
    , xfaMode_(true)
    , useFontWidths_(useFontWidths)
{
    // Embedding is the default just when the settings bring no configuration.
    initialize(!settings.configuration, deferred, settings.device);
}

PeluFontService::~PeluFontService()
{
    // The service can end while fonts are still pending, and the host would then call back with a
    // pointer to a destroyed object.
    PeluView.unregisterIdleProc(hostCallback<registerDocumentFontsOnIdle>(), this);
}

void PeluFontService::initialize(bool embedsByDefault, bool deferred, const XFADeviceInfo& device)
{
    using enum FontEncodingId;
    if (embedsByDefault)
        setFlag(embedByDefault, true);
    for (const Flag flag : {interactive, fontLinking, editable, writesPDF})
        setFlag(flag, true);
    // Drops what was set before, so that exactly the ten encodings below remain.
    clearSupportedEncodings();
    for (const FontEncodingId id : {latin1, macRoman, shiftJIS, jis2004, secondShiftJIS, gbk,
             ksc5601, big5, fontSpecific, utf16})
        addSupportedEncoding(id);
    for (const char* technology : {"TrueType", "Type1", "CID", "ATC"})
        allowEmbedTechnology(technology);

    const PDDoc document = xfaMode_ ? PDModel.docFromCosDoc(cosDoc_) : nullptr;
    if (document && !XFANeedsDynamicRender(document)) {
        const auto entry
            = GetDictValueOfType(Cos.getDocRoot(cosDoc_), "NeedsRendering"_atom, CosKind::boolean);
        // Must be settled before document fonts are registered, as canEmbedDocumentFont depends on
        // it. It is read only in XFA mode, for a form that needs no dynamic render.
        needsRendering_ = entry && Cos.getBoolean(*entry);
    }
    // Here the document's fonts come before the device's. When deferred, the device's fonts come
    // first.
    if (!deferred)
        registerDocumentFontsNow();
    registerDeviceFonts(device);
    // Last, as a service that fails before this is never told to stop.
    if (deferred)
        PeluView.registerIdleProc(hostCallback<registerDocumentFontsOnIdle>(), this, 0);
}

void PeluFontService::DocumentCloser::operator()(PDDoc document) const
{
    PDModel.closeDoc(document);
}

PDDoc PeluFontService::getDocument() const
{
    return PDModel.docFromCosDoc(cosDoc_);
}

PDDoc PeluFontService::getScratchDocument()
{
    if (!scratchDoc_)
        scratchDoc_.reset(CoreTool.newScratchDoc());
    return scratchDoc_.get();
}

CosDoc PeluFontService::getScratchCosDoc()
{
    return PDModel.getCosDoc(getScratchDocument());
}

CosObj PeluFontService::getScratchResources()
{
    return GetZazoFormDefaultResources(getScratchCosDoc());
}

CosObj PeluFontService::findDocumentFont(Atom key) const
{
    return LookupDRFont(GetZazoFormDefaultResources(cosDoc_), key);
}

// Looks in the document itself, so a key that exists just in the scratch resources isn't found.
bool PeluFontService::hasFontKey(Atom key) const
{
    return !IsNull(findDocumentFont(key));
}

PeluFontService::HeldObject::HeldObject(CosObj object)
    : object_(object)
{
    if (!IsNull(object_))
        Cos.acquireObject(object_);
}

// The source is left with the null object, so its destructor releases nothing and the object is
// released once.
PeluFontService::HeldObject::HeldObject(HeldObject&& other) noexcept
    : object_(std::exchange(other.object_, Cos.getNullObject()))
{
}

PeluFontService::HeldObject& PeluFontService::HeldObject::operator=(CosObj object)
{
    // Acquires the new object before the old one is released, which keeps assigning the same
    // object again from losing it. After the swap, held has the old object and releases it on
    // return.
    HeldObject held(object);
    std::swap(object_, held.object_);
    return *this;
}

PeluFontService::HeldObject::~HeldObject()
{
    if (!IsNull(object_))
        Cos.releaseObject(object_);
}
