/*
 * Builds the frame of the tree of tags: the root with its Document element, the elements of the
 * pages and those of the containers in them. beginStructTree comes first, since
 * beginPageStructElement does nothing without a documentElement. A page or container that begins
 * gets an element, which becomes currentElement but isn't put under its parent yet. Instead it
 * goes into a StructElemRecord, which the level it opens shares with the children of the level
 * around it. tagWidgetAnnotation hangs a field's annotation under whatever element is current.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"

// The tree of tags, and the elements of its pages and containers. What stands in them finds its
// place when they end.

PDFTagger::PDFTagger(PDFRDriverBase& driver)
    : driver_(driver)
    , elements_(driver)
{
}

PDFTagger::~PDFTagger() = default;

void PDFTagger::forget()
{
    // The Document element outlives this, so that a further pass goes on in the same tree.
    levels.clear();
    headers_.clear();
    clearObject();
    page_ = {};
    pageObjects_.clear();
    currentElement = documentElement;
}

void PDFTagger::beginStructTree()
{
    if (!isOn)
        return;
    const PDDoc document = driver_.getPdfDocument();
    CosObj root = nullptr;
    if (!PDSRead.getStructTreeRoot(document, &root)) {
        try {
            root = createStructTreeRoot();
        } catch (const xqExFull&) {
            // An xqExFull costs the document its tags and not its output: with isOn false, the
            // begin methods return at once.
            isOn = false;
            return;
        }
    }
    // In a tree that is there already, the first kid of the root serves as the Document element,
    // whatever its type.
    if (PDSRead.getRootKidCount(root) > 0) {
        documentElement = PDSRead.getRootKid(root, 0);
    } else {
        documentElement = elements_.make("Document"_atom);
        if (tryHost([&] { PDSWrite.insertStructKid(root, lastKid, documentElement); }))
            driver_.raise(xqMessage(OutputError::cannotChangeStructure));
    }
    currentElement = documentElement;
}

CosObj PDFTagger::createStructTreeRoot()
{
    CosObj root = nullptr;
    const std::int32_t error = tryHost([&] {
        root = PDSWrite.createStructTreeRoot(driver_.getPdfDocument());
        // This leaves the lambda alone. The check behind tryHost then raises, as it does for an
        // error of the host.
        if (IsNull(root))
            return;
        const CosDoc document = driver_.getCosDocument();
        const CosObj markInfo = Cos.newDictionary(document, false, 1);
        Cos.putDictEntry(markInfo, "Marked"_atom, Cos.newBoolean(document, false, true));
        Cos.putDictEntry(Cos.getDocRoot(document), "MarkInfo"_atom, markInfo);
        // A role map that exists is left as it is. Otherwise the form's own names are mapped to
        // standard types, so that a reader takes a Page for a Part.
        if (!IsNull(PDSRead.getRoleMap(root)))
            return;
        const CosObj roles = PDSWrite.createRoleMap(root);
        PDSWrite.mapRole(roles, "Page"_atom, "Part"_atom);
        PDSWrite.mapRole(roles, "Subform"_atom, "Sect"_atom);
        PDSWrite.mapRole(roles, "Draw"_atom, "Div"_atom);
        PDSWrite.mapRole(roles, "Field"_atom, "Div"_atom);
    });
    if (error || IsNull(root))
        driver_.raise(xqMessage(OutputError::cannotCreateStructure));
    return root;
}

void PDFTagger::beginPageStructElement(XFALayoutNodeImpl& page, std::size_t number)
{
    if (!isOn || !documentElement)
        return;
    page_ = &page;
    lettersFromRight_ = 0;
    pageElement = elements_.make("Page"_atom);
    // The keyboard goes through the page as it is read aloud.
    Cos.putDictEntry(PDModel.getPageCosObj(driver_.getCurrentPage()), "Tabs"_atom,
        Cos.newName(driver_.getCosDocument(), false, "S"_atom));
    const std::string title = "Page " + std::to_string(number);
    PDSWrite.setStructElementTitle(pageElement, reinterpret_cast<const std::uint8_t*>(title.data()),
        static_cast<std::int32_t>(title.size()));
    currentElement = pageElement;
    // Below 160 a page opens no level, and the driver isn't told of its element, which stays in
    // pageElement.
    if (driver_.getTargetVersion() < 160)
        return;
    openLevel(&page, pageElement);
    driver_.onStructElementCreated(page, pageElement);
}

void PDFTagger::beginContainerStructElement(XFALayoutNodeImpl& container)
{
    if (!isOn)
        return;
    // It has to be current before applyContainerRole, which changes the type of currentElement in
    // place. A group of buttons that is no row stays a Sect.
    currentElement = elements_.make("Sect"_atom);
    XFANodeImpl& formNode = *container.getFormNode();
    if (formNode.getTag() == XFATag::subform || container.isRow()) {
        elements_.setStructLang(currentElement, formNode);
        applyContainerRole(container);
    }
    openLevel(&container, currentElement);
    driver_.onStructElementCreated(container, currentElement);
}

void PDFTagger::openLevel(XFALayoutNodeImpl* node, CosObj element)
{
    const auto record = std::make_shared<StructElemRecord>(node, element);
    // This comes before the push, after which levels.back() would be the new level and the record
    // its own child.
    if (!levels.empty())
        levels.back().children.push_back(record);
    levels.push_back({record, {}});
}

void PDFTagger::addToLevel(XFALayoutNodeImpl& node, CosObj element)
{
    if (!levels.empty())
        levels.back().children.push_back(std::make_shared<StructElemRecord>(&node, element));
}

void PDFTagger::popStructureContainer()
{
    // The children of the level aren't placed here. Its record stays in the level around it.
    if (!levels.empty())
        levels.pop_back();
}

void PDFTagger::tagWidgetAnnotation(CosObj annotation)
{
    if (!isOn || IsNull(annotation) || !currentElement)
        return;
    // It belongs to one element. One that an earlier pass has put here stays.
    CosObj former = nullptr;
    if (Cos.dictHasKey(annotation, "StructParent"_atom))
        tryHost([&] { former = PDSRead.getObjectParent(annotation); });
    if (!IsNull(former) && PDSRead.getElementParent(former) == currentElement)
        return;
    const CosObj element = elements_.make("Form"_atom);
    PDSWrite.insertElementKid(currentElement, lastKid, element);
    tryHost([&] {
        // The old reference goes first, so that the annotation isn't a kid of two elements at
        // once.
        if (!IsNull(former))
            PDSWrite.removeObjectRefKid(former, annotation);
        PDSWrite.insertObjectRefKid(
            element, lastKid, annotation, PDModel.getPageCosObj(driver_.getCurrentPage()));
    });
}
