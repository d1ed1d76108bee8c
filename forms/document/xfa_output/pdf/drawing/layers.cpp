/*
 * Puts content that is meant for paper alone or for the screen alone into optional content groups
 * of the PDF. getCurrentGroup is the centre: it asks the driver for the relevance of the current
 * object, makes or finds the group, and remembers it until forget is called. Both forms of wrap
 * and attachOC build on its answer, for page content and for annotations. The two groups are made
 * together, with a configuration that lets a viewer switch them by itself between viewing and
 * printing.
 */
#include "forms/document/xfa_output/pdf/drawing/layers.h"

#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

namespace {

// matchFormLayer finds the groups again by these names and this creator, so making and searching
// must use the same text.
constexpr const char *printOnly = "PrintOnly Layer", *viewOnly = "ViewOnly Layer";
constexpr const char* creator = "PeluForm";

CosObj newState(CosDoc document, Atom key, bool isOn)
{
    const CosObj states = Cos.newDictionary(document, false, 1);
    Cos.putDictEntry(states, key, Cos.newName(document, false, isOn ? "ON"_atom : "OFF"_atom));
    return states;
}

CosObj createFormLayer(PDDoc document, const char* name, bool isPrinted)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj group = PDModel.createOCG(document, CAS::Text::fromBytes(name).handle());
    const CosObj info = Cos.newDictionary(objects, false, 2);
    Cos.putDictEntry(info, "Creator"_atom, NewStringObject(objects, creator));
    Cos.putDictEntry(info, "Subtype"_atom, Cos.newName(objects, false, "Artwork"_atom));
    PDModel.setOCGUsageEntry(group, "CreatorInfo"_atom, info);
    PDModel.setOCGUsageEntry(group, "Print"_atom, newState(objects, "PrintState"_atom, isPrinted));
    // The two states are opposites: the printed layer has PrintState ON and ViewState OFF, the
    // other one the reverse.
    PDModel.setOCGUsageEntry(group, "View"_atom, newState(objects, "ViewState"_atom, !isPrinted));
    return group;
}

// A document's own layers stay as they are: what is said here would hold for them, too.
void ensureFormLayers(PDDoc document)
{
    // Also ends the call for the second relevance, as the first call has made both layers by then.
    if (PDModel.docHasOC(document))
        return;
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj configuration = PDModel.getDocOCConfig(document);
    const CosObj printed = createFormLayer(document, printOnly, true);
    const CosObj shown = createFormLayer(document, viewOnly, false);

    const CosObj events = Cos.newArray(objects, false, 2);
    std::int32_t count = 0;
    // Each event lists both groups, since one has to go on when the other goes off. On printing, a
    // viewer reads their Print usage, and on the screen their View usage.
    for (const Atom event : {Atom{"Print"_atom}, Atom{"View"_atom}}) {
        const CosObj entry = Cos.newDictionary(objects, false, 3);
        Cos.putDictEntry(entry, "Event"_atom, Cos.newName(objects, false, event));
        Cos.putArrayItem(
            GetOrCreateArrayEntry(entry, "Category"_atom), 0, Cos.newName(objects, false, event));
        const CosObj groups = GetOrCreateArrayEntry(entry, "OCGs"_atom);
        Cos.putArrayItem(groups, 0, printed);
        Cos.putArrayItem(groups, 1, shown);
        Cos.putArrayItem(events, count++, entry);
    }
    Cos.putDictEntry(configuration, "AS"_atom, events);
    // Everything starts switched off and the screen's layer is then switched on, so the printed
    // one is hidden even in a viewer that ignores the events. In a document with other layers,
    // this base state would hide those as well.
    Cos.putDictEntry(configuration, "BaseState"_atom, Cos.newName(objects, false, "OFF"_atom));
    PDModel.setOCGInitialState(document, shown, true);
}

// Carries the wanted name into the enumeration and the match out of it, through the untyped
// pointer of the callback.
struct LayerSearch {
    CAS::Text name;
    CosObj found = nullptr;
};

// Others may have layers of the same name.
bool matchFormLayer(CosObj group, void* data)
{
    auto& search = *static_cast<LayerSearch*>(data);
    // A group of another name, or without a creator of type string, leaves found null, and the
    // enumeration goes on.
    tryHost([&] {
        if (CAS::Text::own(PDModel.getOCGName(group)).compare(search.name) != 0)
            return;
        const CosObj info = PDModel.getOCGUsageEntry(group, "CreatorInfo"_atom);
        const auto maker = IsDict(info) ? GetDictValueOfType(info, "Creator"_atom, CosKind::string)
                                        : std::nullopt;
        if (maker && CAS::Text::fromCosObject(*maker).utf8() == creator)
            search.found = group;
    });
    // True asks for the next group, so the search ends at the first match.
    return !search.found;
}

HeldContent<ContentElement> newLayerContainer(CosObj group, PageContent content)
{
    HeldContent<ContentElement> container{PDFEditWrite.newContainer("OC"_atom, group, false)};
    PDFEditWrite.setContainerContent(container.get(), content);
    return container;
}

// Wraps one element into content of its own, because a container takes content and not an element.
HeldContent<PageContent> contentOf(ContentElement element)
{
    constexpr std::int32_t last = 0x7FFFFFFE;
    HeldContent<PageContent> content{PDFEditWrite.newContent()};
    PDFEditWrite.addContentElement(content.get(), last, element);
    return content;
}

}

CosObj PDFLayers::getCurrentGroup()
{
    const XFAPrintRelevance relevance = driver_.getRelevance();
    if (relevance == XFAPrintRelevance::unrestricted)
        return nullptr;
    // A null entry means that nobody has looked yet. The null object is an answer as well and is
    // kept, so a document without these layers is searched once for each relevance.
    CosObj& group = groups_[relevance];
    if (group)
        return group;
    const PDDoc document = driver_.getPdfDocument();
    // The search below runs even if the layers could not be made, and then settles the entry for
    // good.
    tryHost([&] { ensureFormLayers(document); });
    LayerSearch search{
        CAS::Text::fromBytes(relevance == XFAPrintRelevance::printedOnly ? printOnly : viewOnly)};
    PDModel.enumDocOCGs(document, hostCallback<matchFormLayer>(), &search);
    return group = search.found ? search.found : Cos.getNullObject();
}

HeldContent<ContentElement> PDFLayers::wrap(ContentElement element)
{
    const CosObj group = getCurrentGroup();
    return group ? newLayerContainer(group, contentOf(element).get()) : nullptr;
}

bool PDFLayers::wrap(HeldContent<PageContent>& content)
{
    const CosObj group = getCurrentGroup();
    // The old content goes into the container before the assignment replaces it.
    if (group)
        content = contentOf(newLayerContainer(group, content.get()).get());
    return group;
}

bool PDFLayers::attachOC(CosObj annotation)
{
    const CosObj group = getCurrentGroup();
    if (group && IsDict(group))
        Cos.putDictEntry(annotation, "OC"_atom, group);
    // Tells whether the object is restricted, not whether an entry was written: for the null
    // object it is true, though the annotation stays as it was.
    return group;
}

void PDFLayers::processDocumentLayers()
{
    const PDDoc document = driver_.getPdfDocument();
    if (PDModel.docHasOC(document))
        tryHost([&] { PDModel.processDocOC(document); });
}
