/*
 * Stores the bytes of the images and media that a form refers to. A walk through the template
 * first registers the nodes with the image service, whose lists then say what to read. For PDF 1.7
 * with an extension level, the bytes are gathered by reference and merged into a name tree of the
 * catalog. For older targets, the image data of dynamic forms goes into the form's own nodes
 * instead.
 */
#include "forms/document/xfa_output/pdf/entries/form_images.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/entries/name_trees.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/content/image.h"
#include "pellumo/api/pd_model.h"

namespace {

constexpr std::int64_t firstWithMedia = 33; // of the form's versions

using Files = std::map<std::string, std::string>; // by their references

XFAImageImpl* imageOf(const XFANode& node)
{
    XFANodeImpl* const widget = PeekXFAChoice(node, XFATag::ui);
    // An embedded object has its picture as a child of the widget, other nodes have it as their
    // value. The result is null if what is found there isn't an image.
    return castObject<XFAImageImpl>(GetXFATag(widget) == XFATag::exObject
            ? widget->getChildByTag(XFATag::image, 0)
            : PeekXFAChoice(node, XFATag::value));
}

xqString textOf(const XFANode& node, XFATag attribute)
{
    const XFAAttribute value = node ? node->peekAttribute(attribute) : XFAAttribute();
    return value ? value->toString() : xqString();
}

// Goes down through the template and its containers and stops at fields and draws. Other nodes are
// passed over with all that they contain.
void registerMedia(XFAImageService& images, XFANodeImpl& node, bool hasMedia)
{
    const bool isField = node.isKindOf(classField);
    if (!isField && !node.isKindOf(classDraw)) {
        if (node.isContainer() || node.getTag() == XFATag::template_)
            for (XFANodeImpl* child : node.children())
                registerMedia(images, *child, hasMedia);
        return;
    }
    XFANodeImpl* const widget = PeekXFAChoice(&node, XFATag::ui);
    // A field with an embedded object ends here even if its media can't be used; its value is
    // never looked at as a picture.
    if (isField && GetXFATag(widget) == XFATag::exObject) {
        if (hasMedia && widget->getText(XFATag::classId) == xfaSWFPlayerClassId)
            images.prepareRichMediaPoster(&node);
    } else if (XFANodeImpl* const image = PeekXFAChoice(&node, XFATag::value);
               GetXFATag(image) == XFATag::image && !textOf(image, XFATag::href).isEmpty()) {
        images.registerImage(&node);
    }
}

// Sorted in one piece, right in the root: older viewers look nowhere else.
void addToTree(PDDoc document, const Files& files)
{
    if (files.empty())
        return;
    const CosDoc file = PDModel.getCosDoc(document);
    const CosObj root = GetOrCreateDictEntry(
        GetOrCreateDictEntry(Cos.getDocRoot(file), "Names"_atom, true), "XFAImages"_atom, true);
    // Must be read before the root is rewritten below, since the entries already in the tree
    // survive only through this copy.
    NameTreeEntries entries = ReadNameTree(PDModel.getNameTree(document, "XFAImages"_atom));
    for (const auto& [reference, bytes] : files) {
        const CAS::Text text = NewASTextFromXQString(xqString(std::string_view(reference)));
        const std::string key = text.getBytesCopy(CAS::TextFormat::pdf);
        // What the tree already has under this name wins, and no second stream is made for it.
        if (entries.contains(key))
            continue;
        const CosObj name = NewStringObject(file, key);
        // The lengths differ as soon as a character is outside ASCII: "é" has two bytes in UTF-8
        // but one unit in UTF-16. Such names are written in hex.
        if (text.utf8().size() != text.utf16Length())
            Cos.setStringHex(name, true);
        entries.emplace(key, NameTreeEntry{name, MakeCosStringOrStream(file, bytes, 0)});
    }
    // Names and values alternate, so two entries fill the places 0 to 3.
    const CosObj names = Cos.newArray(file, false, static_cast<std::int32_t>(2 * entries.size()));
    std::int32_t place = 0;
    for (const auto& [key, entry] : entries) {
        Cos.putArrayItem(names, place++, entry.name);
        Cos.putArrayItem(names, place++, entry.value);
    }
    Cos.putDictEntry(root, "Names"_atom, names);
    // A root may have Names or Kids, not both. All entries are in Names now, so leftover Kids
    // would make the tree invalid.
    Cos.removeDictEntry(root, "Kids"_atom);
}

}

void StoreFormImages(PDFRDriverBase& driver, XFANodeImpl& design)
{
    const RenderOptions& options = driver.getOptions();
    XFAImageService* const images = options.imageService;
    if (!images)
        return;
    // This is the version of the form. The one asked of the driver below is that of the PDF file.
    const bool hasMedia = options.targetVersion >= firstWithMedia;
    registerMedia(*images, design, hasMedia);

    const bool hasTree = driver.getTargetVersion() >= 170 && driver.getExtensionLevel() > 0;
    Files files;
    for (const XFANode& node : images->hrefImageNodes.list()) {
        const xqString location = images->getImageHref(node);
        XFAImageImpl* const image = imageOf(node);
        const std::vector<xqFileId> folders
            = image ? image->getBaseLocations() : std::vector<xqFileId>();
        if (location.isEmpty())
            continue;
        if (!hasTree) {
            // An image that can't be read gives an empty text, and the node then keeps what it
            // has.
            if (options.isDynamic && image)
                if (const xqString text = images->readImageText(location, folders); !text.isEmpty())
                    image->setEmbeddedData(text);
            continue;
        }
        const xqString own = textOf(image, XFATag::href);
        // The form's own reference is the key, because viewers look the picture up by it; the
        // bytes are read from the location that the service gives.
        const std::string reference{(own.isEmpty() ? location : own).view()};
        // Of a form that isn't laid out anew, the pages have all pictures but those that people
        // choose.
        if ((options.isDynamic || node->isKindOf(classField)) && !files.contains(reference))
            if (std::string bytes = images->readImageBytes(location, folders); !bytes.empty())
                files.emplace(reference, std::move(bytes));
    }
    for (const XFANode& node : options.isDynamic&& hasMedia ? images->pendingRichMediaNodes.list()
                                                            : std::vector<XFANode>()) {
        // Embedded objects name their file in `archive`, the other nodes in `href`.
        const xqString reference
            = textOf(node, node->getTag() == XFATag::exObject ? XFATag::archive : XFATag::href);
        if (reference.isEmpty() || files.contains(std::string(reference.view())))
            continue;
        // Unlike a picture that can't be read, missing media is logged. The loop goes on either
        // way.
        std::string bytes = images->readImageBytes(reference);
        if (bytes.empty())
            driver.log(xqMessage(OutputError::cannotStoreMedia, reference), 3);
        else
            files.emplace(reference.view(), std::move(bytes));
    }
    addToTree(driver.getPdfDocument(), files);
}
