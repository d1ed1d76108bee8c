/*
 * Answers the host's questions about signatures in a document, mostly with fixed values. Whether
 * scripts and dynamic content are held back depends on the document being a still copy.
 * makeAnnotsContent does more: it writes one content stream that draws the appearances of the
 * given annotations, and enters their forms in the resources.
 */
#include "pellumo/content/content_writer.h"
#include "pellumo/content/elements.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_transfer.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/security.h"
#include "pellumo/security/still_copy.h"

#include <span>

// What the signature service says of PDF documents. It signs none of their fields, so it has no
// reason to hold a document back.

namespace pellumo::security {

using namespace model;

void registerSigField(PDDoc, CosObj, const char*) { }

bool suppressesScripts(PDDoc document)
{
    return isStillCopy(document);
}

bool blocksDocumentActivity(PDDoc)
{
    return false;
}

bool hasPendingSignature(PDDoc)
{
    return false;
}

bool wantsMessageBar(PDDoc)
{
    return false;
}

bool getMessageBarHandlers(ViewDoc, SignatureBarHandlers*)
{
    return false;
}

bool isDynamicContentSuppressed(PDDoc document)
{
    return isStillCopy(document);
}

// Both output parameters are left as they are, so callers can't rely on finding anything written
// there.
std::int32_t getDocSignatureState(PDDoc, CosObj*, std::int32_t*)
{
    return 0;
}

bool blocksSaveRendering(PDDoc)
{
    return false;
}

bool isDocumentExempt(PDDoc)
{
    return false;
}

bool checkXFADocument(PDDoc)
{
    return true;
}

bool getDocumentState(PDDoc, std::int32_t* state)
{
    if (state)
        *state = -1;
    return true;
}

CosObj makeAnnotsContent(
    PDDoc, PDPage, const PDAnnot* annotations, std::int32_t count, CosObj resources)
{
    const CosDoc target = cos::getObjectDoc(resources);
    ObjectTransfer transfer{target};
    // The page may share its list of forms.
    const CosObj shared = entryOf(resources, "XObject"_atom);
    const CosObj forms = isDictionary(shared) ? cos::copyObject(shared, target, false)
                                              : cos::newDictionary(target, false, count);
    std::string operators;
    int number = 0;
    for (const PDAnnot annotation : std::span{annotations, static_cast<std::size_t>(count)}) {
        CosObj form = getAnnotAppearance(annotation);
        if (!isKind(form, CosKind::stream))
            continue;
        const content::Box box = content::formBox(form);
        const content::Box rect = content::Box::fromFixed(getAnnotRect(annotation));
        // An empty box would make the divisions below divide by zero.
        if (box.right <= box.left || box.top <= box.bottom)
            continue;
        if (cos::getObjectDoc(form) != target)
            form = transfer.copy(form);
        // An appearance gets by without it, but "Do" doesn't.
        if (!cos::dictHasKey(form, "Subtype"_atom))
            cos::putDictEntry(form, "Subtype"_atom, cos::newName(target, false, "Form"_atom));

        std::string name;
        // The number isn't reset between annotations. If the list already has Annot0, the first
        // form becomes Annot1 and the search for the next starts at 2.
        do {
            name = "Annot" + std::to_string(number++);
        } while (cos::dictHasKeyString(forms, name.c_str()));
        cos::putDictEntryString(forms, name.c_str(), form);
        // Maps the form's box onto the annotation's rectangle. For a box from 10 to 110 and a
        // rectangle from 200 to 250, the scale is 0.5 and the shift 195, so 10 lands on 200 and
        // 110 on 250. Around it, q and Q keep the matrix from reaching the next form.
        const double x = (rect.right - rect.left) / (box.right - box.left);
        const double y = (rect.top - rect.bottom) / (box.top - box.bottom);
        operators += "q "
            + content::writeNumbers(
                {x, 0, 0, y, rect.left - x * box.left, rect.bottom - y * box.bottom})
            + "cm /" + name + " Do Q\n";
    }
    cos::putDictEntry(resources, "XObject"_atom, forms);
    return content::newStreamOf(target, operators);
}

}
