/*
 * Keeps a tree of records in step with the content that shows their forms. Each form sits in a
 * container in the content of the parent, so a change to a child becomes a change to the parent's
 * content. Content is opened on demand, edited in place, and marked as changed; writing turns it
 * into a new form, which setForm then hands to the parent in place of the old one. Children
 * therefore have to be written before their parents, or the parent would be written with forms
 * that are about to be replaced.
 */
#include "forms/document/xfa_output/formfields/records/layout_info.h"

#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pds_write.h"

#include <algorithm>
#include <unordered_set>

namespace {

// Also serves as a position: elements are added behind a given index, so -1 puts one in front of
// all others.
constexpr std::int32_t noElement = -1;

// The place in the container's content, or noElement.
template <class Predicate> std::int32_t findFormIn(ContentElement element, Predicate isWanted)
{
    // Looks at the direct elements of a container only. A form in a container nested deeper isn't
    // found.
    if (PDFEditRead.getElementType(element) != ElementKind::container)
        return noElement;
    const PageContent content = PDFEditRead.getContainerContent(element);
    for (std::int32_t i = 0; i < PDFEditRead.getContentElementCount(content); ++i) {
        const ContentElement inner = PDFEditRead.getContentElement(content, i);
        if (PDFEditRead.getElementType(inner) == ElementKind::form
            && isWanted(PDFEditRead.getElementCosObj(inner)))
            return i;
    }
    return noElement;
}

// The name under which the resources have the XObject; Atom::none when they don't.
Atom findResourceName(CosObj forms, CosObj form)
{
    struct Search {
        CosObj form;
        Atom name = Atom::none;
    } search{form};
    // The callback has no captures, so its state travels through the data pointer. Returning false
    // ends the enumeration at the first match.
    Cos.enumerateEntries(forms, hostCallback<[](CosObj name, CosObj value, void* data) {
        auto& search = *static_cast<Search*>(data);
        if (value == search.form)
            search.name = Cos.getNameAtom(name);
        return search.name == Atom::none;
    }>(),
        &search);
    return search.name;
}

// The caption of a group is marked in the group's own form.
void moveMarkedContent(CosObj element, CosObj from, CosObj to)
{
    // StructParents is the form's key into the parent tree of the tags. A form without it has no
    // marked content of its own, so there is nothing to carry over.
    if (!IsDict(element) || !Cos.dictHasKey(from, "StructParents"_atom))
        return;
    Cos.putDictEntry(to, "StructParents"_atom, Cos.getDictEntry(from, "StructParents"_atom));
    for (std::int32_t i = 0; i < PDSRead.getStructElemKidCount(element); ++i) {
        CosObj kid = nullptr;
        if (PDSRead.getStructElemKid(element, i, &kid) != "StructElem"_atom)
            continue;
        // Only a K that is a single dictionary naming the old form as its stream is changed.
        // Without this, the tag would go on pointing into a form that is no longer shown.
        const CosObj content = Cos.getDictEntry(kid, "K"_atom);
        if (IsDict(content) && Cos.getDictEntry(content, "Stm"_atom) == from)
            Cos.putDictEntry(content, "Stm"_atom, to);
    }
}

}

// The tree

AFLayoutInfo& AFLayoutInfo::insertChild(
    std::unique_ptr<AFLayoutInfo> child, const AFLayoutInfo* before)
{
    child->parent_ = this;
    // A record that isn't among the children is looked for in vain, which gives the end, so the
    // child is then appended as for null.
    const auto place = before
        ? std::ranges::find(children_, before, &std::unique_ptr<AFLayoutInfo>::get)
        : children_.end();
    return **children_.insert(place, std::move(child));
}

std::unique_ptr<AFLayoutInfo> AFLayoutInfo::takeChild(const AFLayoutInfo& child)
{
    // Ownership passes to the caller, who destroys the record with all below it by dropping the
    // result. Null when it isn't a child of this one.
    const auto place = std::ranges::find(children_, &child, &std::unique_ptr<AFLayoutInfo>::get);
    if (place == children_.end())
        return nullptr;
    std::unique_ptr<AFLayoutInfo> taken = std::move(*place);
    children_.erase(place);
    taken->parent_ = nullptr;
    return taken;
}

AFLayoutInfo& AFLayoutInfo::getPageRecord()
{
    AFLayoutInfo* record = this;
    while (record->parent_)
        record = record->parent_;
    return *record;
}

// The form

CosObj AFLayoutInfo::getResources() const
{
    return page ? PDModel.getPageResources(page.get()) : Cos.getDictEntry(form_, "Resources"_atom);
}

void AFLayoutInfo::setForm(CosObj form)
{
    // Kept because forgetForm clears form_; from there on it serves only for comparison. The
    // parent isn't told when there was no form to replace, when the record is in no tree, or when
    // the parent's content is being written anew anyway.
    const CosObj former = form_;
    forgetForm();
    form_ = form;
    if (former && parent_ && !parent_->isBeingMade)
        parent_->showForm(former, form);
}

void AFLayoutInfo::forgetForm()
{
    if (form_) { // what it shows may be shown elsewhere now
        // The resources go first, as getResources finds them through form_.
        Cos.releaseObject(getResources());
        Cos.releaseObject(form_);
    }
    form_ = nullptr;
    content_.reset();
    isContentChanged_ = false;
}

void AFLayoutInfo::showForm(CosObj former, CosObj form)
{
    // Content that isn't open finds the new one by the name of the old. So it stays as it is.
    if (!page && !content_) {
        // Exchanging the entry under the same name is enough here. isContentChanged_ stays false,
        // so this record needs no new form itself and the change climbs no further. A page never
        // comes this way: its content is opened and marked.
        const CosObj forms = Cos.getDictEntry(getResources(), "XObject"_atom);
        if (const Atom name = IsDict(forms) ? findResourceName(forms, former) : Atom::none;
            name != Atom::none)
            Cos.putDictEntry(forms, name, form);
        return;
    }
    const std::int32_t place = findContainer(former);
    if (place == noElement)
        return;
    // The container keeps its place in the content; only what is inside is replaced, by new
    // content that has the new form as its single element.
    const ContentElement container = PDFEditRead.getContentElement(openContent(), place);
    constexpr FixedMatrix identity;
    const HeldContent<ContentElement> element{
        PDFEditWrite.newFormElement(form, Cos.getDictEntry(form, "Resources"_atom), &identity)};
    const HeldContent<PageContent> content{PDFEditWrite.newContent()};
    PDFEditWrite.addContentElement(content.get(), noElement, element.get());
    PDFEditWrite.setContainerContent(container, content.get());
    isContentChanged_ = true;
}

// The content

PageContent AFLayoutInfo::openContent()
{
    // A page's content is borrowed from the host and has to be given back, while that of a form
    // belongs to content_. Both are kept, so repeated calls return the same content and edits add
    // up until it is written.
    if (page) {
        if (!pageContent_)
            pageContent_ = PagePDEContent.acquirePageContent(page.get());
        return pageContent_;
    }
    if (!content_)
        content_.reset(PDFEditRead.newContentFromCos(form_, getResources()));
    return content_.get();
}

std::int32_t AFLayoutInfo::findContainer(CosObj form)
{
    // Opens the content as a side effect, after which showForm edits it instead of exchanging the
    // resource entry.
    const PageContent content = openContent();
    const std::int32_t count = PDFEditRead.getContentElementCount(content);
    const auto isWanted = [form](CosObj shown) { return shown == form; };
    for (std::int32_t i = 0; i < count; ++i)
        if (findFormIn(PDFEditRead.getContentElement(content, i), isWanted) != noElement)
            return i;
    return noElement;
}

void AFLayoutInfo::closePageContent()
{
    // Clearing the pointer first makes a second call harmless. The destructor calls this while the
    // page is still held, since members are destroyed after its body.
    if (std::exchange(pageContent_, nullptr))
        PagePDEContent.releasePageContent(page.get());
}

void AFLayoutInfo::showChild(const AFLayoutInfo& child, ContentElement container)
{
    // The child must be in the tree already, as its place among the siblings decides where it is
    // drawn. With a sibling before it at index 3, it goes behind that and gets 4. If only a later
    // sibling is shown, say at 4, the index is lowered to 3 and the child gets 4, pushing that one
    // to 5. If no sibling is shown, it goes to the end.
    const PageContent content = openContent();
    const auto place = std::ranges::find(children_, &child, &std::unique_ptr<AFLayoutInfo>::get);
    std::int32_t after = PDFEditRead.getContentElementCount(content) - 1;
    // Behind the nearest one before it, or in front of the nearest behind.
    const auto showsForm = [&](const std::unique_ptr<AFLayoutInfo>& sibling) {
        // Siblings without a form, or not shown yet, are passed over, so the search goes on to the
        // next nearest.
        const std::int32_t found = sibling->form_ ? findContainer(sibling->form_) : noElement;
        if (found != noElement)
            after = found;
        return found != noElement;
    };
    const auto before = std::make_reverse_iterator(place);
    if (std::find_if(before, children_.rend(), showsForm) == children_.rend()
        && place != children_.end()
        && std::find_if(std::next(place), children_.end(), showsForm) != children_.end())
        --after;
    PDFEditWrite.addContentElement(content, after, container);
    isContentChanged_ = true;
}

void AFLayoutInfo::hideChild(const AFLayoutInfo& child)
{
    if (!child.form_ || isBeingMade)
        return;
    if (const std::int32_t place = findContainer(child.form_); place != noElement) {
        PDFEditWrite.removeContentElement(openContent(), place);
        isContentChanged_ = true;
    }
}

void AFLayoutInfo::replaceOwnContent(PageContent own)
{
    const PageContent content = openContent();
    std::unordered_set<CosObj> forms;
    for (const auto& child : children_)
        forms.insert(child->form_);
    const auto isInChild = [&](CosObj form) { return forms.contains(form); };
    // Backwards, because removing an element shifts those behind it. Containers that show a
    // child's form are left where they are.
    for (std::int32_t i = PDFEditRead.getContentElementCount(content); i-- > 0;)
        if (findFormIn(PDFEditRead.getContentElement(content, i), isInChild) == noElement)
            PDFEditWrite.removeContentElement(content, i);
    // Going behind i - 1 puts the elements at 0, 1, 2 and so on, in their own order and in front
    // of the children's containers.
    for (std::int32_t i = 0; i < PDFEditRead.getContentElementCount(own); ++i)
        PDFEditWrite.addContentElement(content, i - 1, PDFEditRead.getContentElement(own, i));
    isContentChanged_ = true;
}

bool AFLayoutInfo::writeContent(bool isCompressed)
{
    // Content is closed in any case, even if unchanged. For a page the result is all that remains
    // to be told.
    closePageContent();
    // Taken out of the member, because setForm clears content_ below, and the local holder frees
    // it on every return.
    const HeldContent<PageContent> content = std::move(content_);
    const bool isChanged = std::exchange(isContentChanged_, false);
    if (page || !isChanged)
        return isChanged;
    CosObj resources = nullptr;
    const CosObj form = PDFEditWrite.contentToCosStream(
        content.get(), Cos.getObjectDoc(form_), isCompressed, &resources);
    Cos.putDictEntry(
        form, "Subtype"_atom, Cos.newName(Cos.getObjectDoc(form_), false, "Form"_atom));
    // The box and the matrix are copied from the old form, as the stream made from the content is
    // a new object; a matrix is written only if there was one.
    PutRectEntry(form, "BBox"_atom, GetRectEntry(form_, "BBox"_atom));
    if (Cos.dictHasKey(form_, "Matrix"_atom))
        PutMatrixEntry(form, "Matrix"_atom, GetMatrixEntry(form_, "Matrix"_atom));
    Cos.putDictEntry(form, "Resources"_atom, resources);
    // Has to come before setForm, which releases the old form that StructParents is read from.
    moveMarkedContent(structElement, form_, form);
    setForm(form);
    return true;
}
