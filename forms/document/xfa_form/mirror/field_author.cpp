/*
 * Adds fields and page subforms to an XFA form and removes them, in the template and in the merged
 * form alike. A new element goes into the template first; addToForm then makes its instance, and
 * layOutAnew brings the pages up to date. The order matters, since the instance is made from the
 * design. In a form that is not dynamic the layout brings no widgets, so CreateFieldWithWidget
 * makes a field of the document, and a signature there gets no template node at all.
 */
#include "forms/document/xfa_form/mirror/field_author.h"

#include "forms/document/xfa_form/display/page_space.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_name.h"
#include "forms/fields/tree/field_services.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/template/content/content.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/pd_model.h"

piXFAFieldAuthor::piXFAFieldAuthor(piDocumentContext& form)
    : form_(form)
    , isDynamic_(form.needsDynamicRender(true))
    , model_(GetXFAFormModel(form.getAppModel()))
    , template_(form.getTemplateModel())
{
}

piXFAFieldAuthor::~piXFAFieldAuthor() = default;

FixedRect piXFAFieldAuthor::toPageRect(std::int32_t index, const xqMeasureRect& rect) const
{
    const HeldPage page = HeldPage::own(PDModel.acquirePage(form_.getDocument(), index));
    const XFAPageSpace space(page.get());
    // Corners are turned one by one: top left gives the first two members of the rectangle, bottom
    // right the last two.
    const FixedPoint corner = space.toPage(rect.getTopLeft());
    const FixedPoint opposite = space.toPage(rect.getBottomRight());
    return {corner.x, corner.y, opposite.x, opposite.y};
}

xqMeasureRect piXFAFieldAuthor::fromPageRect(std::int32_t index, const FixedRect& rect) const
{
    const HeldPage page = HeldPage::own(PDModel.acquirePage(form_.getDocument(), index));
    return XFAPageSpace(page.get()).fromPage(rect);
}

XFANode piXFAFieldAuthor::getRootSubform() const
{
    return model_ ? model_->getFormRoot() : nullptr;
}

// With `writes` false the layout is renewed but not rendered into the document, which lets
// addPageContent try a width first.
void piXFAFieldAuthor::layOutAnew(bool writes)
{
    form_.rendering().requestRelayout(true, true);
    if (writes && form_.getDocument())
        form_.rendering().renderIntoZazoForm();
}

// Fields

bool piXFAFieldAuthor::addFieldForWidget(std::int32_t page, const FixedRect& rect,
    std::string_view kind, xqString& name, const char* submitTarget)
{
    // Two kinds are taken, "signature" and "submitButton"; others are refused before anything has
    // changed.
    const bool isSignature = kind == "signature";
    if (!isSignature && kind != "submitButton")
        return false;
    if (!isDynamic_ && isSignature) {
        name = nameStaticSignatureField();
    } else {
        // An empty rectangle stands for a field without a place. Such a field goes into the root
        // subform, as do the buttons of a form that is not dynamic.
        const bool hasPlace = rect != FixedRect();
        const xqMeasureRect onPage = hasPlace ? fromPageRect(page, rect) : xqMeasureRect();
        const Container container = isDynamic_ && hasPlace
            ? findContainerAt(page, onPage.getTopLeft())
            : Container{getRootSubform(), {}, {}};
        // No editable container lies under the point, or the form has no root: nothing has been
        // added yet.
        if (!container.node)
            return false;
        // The corner becomes the point within the container, while the size stays that on the
        // page. A field at (120, 300) that lies at (20, 50) in its container gets x 20 and y 50.
        xqMeasureRect inside = onPage;
        inside.setTopLeft(container.point);
        inside.setWidth(onPage.getWidth());
        inside.setHeight(onPage.getHeight());
        const XFANode field = addTemplateField(isSignature ? XFATag::signature : XFATag::button,
            inside, *container.node, submitTarget);
        name = field->getSOMExpression(model_.get());
        if (isDynamic_) {
            // Where nobody fills in the form, none of its own fields is in the document.
            auto* const formField = castObject<XFAFormFieldImpl>(field.get());
            if (formField && isSignature && !form_.isInteractiveForm())
                formField->hasSignatureMark = true;
            layOutAnew(true);
            return true;
        }
    }
    // The document's field is named by the expression of the template field, so that the two go by
    // the same name.
    FormString fullName = NewFormStringFromXQString(name);
    if (form_.isInteractiveFormsProfile())
        fullName.convertTo(FormString::pdfText);
    return CreateFieldWithWidget(
        form_.getDocument(), fullName, isSignature ? "signature" : "button", page, rect);
}

namespace {

CPDFieldTree& fieldsOf(const piDocumentContext& form)
{
    CPDFieldTree* const fields = GetAllFields(form.getDocument(), true);
    // Callers get a reference and need no test of their own; a document without a field tree ends
    // in an engine error.
    if (!fields)
        ThrowEngineError(EngineError::internal);
    return *fields;
}

constexpr const char* baseNameOf(XFATag widget)
{
    return widget == XFATag::signature ? "SignatureField" : "ButtonField";
}

// The first number that no field has behind that name.
int findFreeNumber(CPDFieldTree& fields, const std::string& name, const char* end)
{
    // Counts up from 1 without a limit. With SignatureField1 and SignatureField2 in the document,
    // the answer is 3.
    for (int number = 1;; ++number)
        if (!FindFieldByName(
                &fields, NewFormStringFromXQString(xqString(name + std::to_string(number) + end))))
            return number;
}

// The new node is appended at once and returned, so calls can be nested: add(add(field, ui),
// widget) puts the widget into the `ui` element.
XFANodeImpl& add(XFANodeImpl& parent, XFATag tag)
{
    const XFANode made = parent.getModel()->createNode(tag);
    parent.appendChild(*made);
    return *made;
}

}

xqString piXFAFieldAuthor::nameStaticSignatureField() const
{
    const std::string name = baseNameOf(XFATag::signature);
    return xqString(name + std::to_string(findFreeNumber(fieldsOf(form_), name, "")));
}

// Neither another field of the document nor one that has yet to be laid out has that name.
xqString piXFAFieldAuthor::nameTemplateField(XFATag widget, XFANodeImpl& container) const
{
    const std::string base = baseNameOf(widget);
    const std::string path(container.getSOMExpression(template_.get()).view());
    // The document is asked by full name, with "[0]" for the first field of that name; the loop
    // below then asks the container's children. With ButtonField1 in the document and ButtonField2
    // only in the template, the first step gives 2 and the second 3.
    int number = findFreeNumber(fieldsOf(form_), path + "." + base, "[0]");
    const auto isTaken = [&] {
        for (XFANodeImpl* child : container.children())
            if (child->getName().view() == base + std::to_string(number))
                return true;
        return false;
    };
    while (isTaken())
        ++number;
    return xqString(base + std::to_string(number));
}

XFANode piXFAFieldAuthor::addTemplateField(
    XFATag widget, const xqMeasureRect& rect, XFANodeImpl& container, const char* submitTarget)
{
    // The container is a node of the form, and the field goes into its design. Without a design
    // there is nothing to add to, which is an error.
    auto* const formContainer = castObject<XFAProtoableNodeImpl>(&container);
    XFANodeImpl* const design = formContainer ? formContainer->getProto() : nullptr;
    if (!design)
        ThrowEngineError(EngineError::internal);
    const XFANode field = template_->createNode(XFATag::field, nameTemplateField(widget, *design));
    const bool isButton = widget == XFATag::button;
    const bool isNowhere = rect == xqMeasureRect();
    // A field without a place must not be drawn. The exception is a signature in a dynamic form
    // that is not interactive, which stays visible. For a button, the presence set further down
    // replaces this one.
    if (isNowhere && (isButton || !isDynamic_ || form_.isInteractiveForm()))
        field->setEnum(XFAPresence::invisible, XFATag::presence);
    for (const auto& [tag, length] : {std::pair{XFATag::x, rect.x0()}, {XFATag::y, rect.y0()},
             {XFATag::w, rect.getWidth()}, {XFATag::h, rect.getHeight()}})
        field->setText(length.toString(), tag);
    design->appendChild(*field);
    add(add(*field, XFATag::ui), widget);
    add(*field, XFATag::font).setText("Helvetica"_xq, XFATag::typeface);
    // Bound to no data, so the merge neither looks for a data node for the field nor makes one.
    add(*field, XFATag::bind).setEnum(XFAMatch::none, XFATag::match);
    if (isButton) {
        XFANodeImpl& caption = add(*field, XFATag::caption);
        castObject<XFATextImpl>(&add(add(caption, XFATag::value), XFATag::text))
            ->setValue(XQStringFromFormString(FormString::fromResource(IDS_SHAREDWF_SUBMIT)));
        XFANodeImpl& para = add(caption, XFATag::para);
        para.setText("center"_xq, XFATag::hAlign);
        para.setText("middle"_xq, XFATag::vAlign);
        XFANodeImpl& border = add(*field, XFATag::border);
        border.setText("right"_xq, XFATag::hand);
        XFANodeImpl& edge = add(border, XFATag::edge);
        edge.setText("raised"_xq, XFATag::stroke);
        add(edge, XFATag::color).setText("0,0,0"_xq, XFATag::value);
        XFANodeImpl& fill = add(border, XFATag::fill);
        add(fill, XFATag::solid);
        add(fill, XFATag::color).setText("212,208,200"_xq, XFATag::value);
        XFANodeImpl& event = add(*field, XFATag::event);
        event.setText("click"_xq, XFATag::activity);
        XFANodeImpl& submit = add(event, XFATag::submit);
        submit.setText("pdf"_xq, XFATag::format);
        // A null target is written as an empty text.
        submit.setText(xqString(submitTarget ? submitTarget : ""), XFATag::target);
        submit.setText("UTF-8"_xq, XFATag::textEncoding);
        // Who distributes the form shows it, where people are to send it back.
        field->setEnum(XFAPresence::hidden, XFATag::presence);
    }
    // The design is complete by now, with all its children, and the instance can be made from it.
    return addToForm(*field, container);
}

XFANode piXFAFieldAuthor::addToForm(XFANodeImpl& design, XFANodeImpl& parent, bool asFirst)
{
    if (!model_)
        ThrowEngineError(EngineError::internal);
    // Noted before the instance is made, because afterwards the first child may be the new node
    // itself.
    const XFANode first = asFirst ? *parent.children().begin() : nullptr;
    const XFANode node = model_->merge().addInstance(design, &parent, true);
    // Moves the instance to the front, in line with the design's place in the template; nothing is
    // left to do where it already stands there.
    if (first && first != node)
        parent.insertChild(*node, *first, XFAValidate::no);
    return node;
}

bool piXFAFieldAuthor::removeFieldNode(CPDField& field)
{
    // Here the field belongs to the document, and its field tree removes it.
    if (!isDynamic_ || !model_)
        return fieldsOf(form_).deleteFieldAnnots(&field);
    const XFANode node = field.getXFANode(true);
    auto* const formField = IsXFAKindOf(node, classFormField)
        ? castObject<XFAProtoableNodeImpl>(node.get())
        : nullptr;
    // A field without a form node, or whose node has no design, is refused, and nothing is
    // changed.
    const XFANode design = formField ? formField->getProto() : nullptr;
    if (!design)
        return false;
    // The design has to go before the merge, which would otherwise make the field again from it.
    design->remove();
    model_->remerge();
    layOutAnew(true);
    return true;
}

// Pages

XFANode piXFAFieldAuthor::addPageSubform(
    const xqMeasurement& width, const xqMeasurement& height, At at)
{
    const XFANode root = getRootSubform();
    auto* const formRoot = castObject<XFAProtoableNodeImpl>(root.get());
    XFANodeImpl* const design = formRoot ? formRoot->getProto() : nullptr;
    // A root that some view leaves out would take the new page with it, so none is added.
    if (!design || !showsInAllViews(*design))
        return nullptr;
    // No layout is set, so the subform has the default, which places by x and y; that is what
    // isEditableContainer asks for.
    const XFANode subform = template_->createNode(XFATag::subform);
    subform->setText(width.toString(), XFATag::w);
    subform->setText(height.toString(), XFATag::h);
    // With no child to go before, the start is the same as the end, and the subform is appended.
    const bool asFirst = at == At::start && design->getChildCount() > 0;
    if (asFirst)
        design->insertChild(*subform, **design->children().begin());
    else
        design->appendChild(*subform);
    return addToForm(*subform, *root, asFirst);
}

auto piXFAFieldAuthor::addPageContent(Fixed width, Fixed height, At at) -> std::optional<Place>
{
    // Rounding, or pages that differ, may have it too wide again.
    constexpr int mostTries = 10;
    if (!isDynamic_ || (at != At::start && at != At::end))
        return std::nullopt;
    // The size is measured in the space of the page next to which the content goes: the last one
    // for the end, the first for the start.
    const std::int32_t firstPage
        = at == At::end ? PDModel.getPageCount(form_.getDocument()) - 1 : 0;
    const xqMeasureRect size = fromPageRect(firstPage, {0, height, width, 0});
    xqMeasurement fitting = size.getWidth();
    // Each round adds a subform, lays it out and compares its width with that of its content area.
    // If 612 was asked for and the area has 540, the first try is taken back and the second, with
    // 540, fits. The height stays as asked.
    for (int i = 0; i < mostTries; ++i) {
        const XFANode subform = addPageSubform(fitting, size.getHeight(), at);
        if (!subform)
            return std::nullopt;
        layOutAnew(false);
        const XFALayoutNode laidOut = form_.getLayout().getFirstLayoutNode(*subform);
        const std::optional<std::size_t> page
            = laidOut ? form_.getLayout().getPageIndex(*laidOut) : std::nullopt;
        XFALayoutNodeImpl* const area = page ? laidOut->getContentAreaNode() : nullptr;
        // The document is written only now, when the width is known to fit.
        if (area && laidOut->getContentExtent().getWidth() <= area->getContentExtent().getWidth()) {
            form_.rendering().renderIntoZazoForm();
            return placeOf(*laidOut, static_cast<std::int32_t>(*page));
        }
        if (area)
            fitting = area->getContentExtent().getWidth();
        bool isRemoved = false;
        // The subform holds no field yet, so this call removes it from form and template, and the
        // next round starts without it.
        fitWrapperToField(subform->getSOMExpression(model_.get()), isRemoved);
        // Without a content area there is no width to try next.
        if (!area)
            break;
    }
    return std::nullopt;
}

bool piXFAFieldAuthor::fitWrapperToField(const xqString& expression, bool& isRemoved)
{
    isRemoved = false;
    // An empty expression, a missing model and a node without a design all end in false, with
    // `isRemoved` false.
    const XFANode wrapper
        = expression.isEmpty() || !model_ ? nullptr : FindXFAFieldNode(&form_, expression);
    auto* const node = castObject<XFAProtoableNodeImpl>(wrapper.get());
    const XFANode design = node ? node->getProto() : nullptr;
    if (!design)
        return false;
    XFANodeImpl* field = nullptr;
    // Only direct children count, and of these the first that is a form field.
    for (XFANodeImpl* child : node->children())
        if (!field && child->isKindOf(classFormField))
            field = child;
    if (field) {
        // The wrapper ends at the lower edge of the field: y 20 and h 30 make it 50 high. The
        // field's lower margin, if any, is not added.
        const xqString height
            = (field->getMeasurement(XFATag::y) + field->getMeasurement(XFATag::h)).toString();
        node->setText(height, XFATag::h);
        // Set on the design as well, or the next merge would bring back the old height.
        design->setText(height, XFATag::h);
    } else {
        // Its place in the form would be taken by the next merge.
        node->remove();
        design->remove();
        isRemoved = true;
    }
    layOutAnew(true);
    return true;
}
