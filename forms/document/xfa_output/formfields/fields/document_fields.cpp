/*
 * Decides whether an object on a page becomes a form field or is only drawn, and ties annotations
 * to the fields of the document. drawField makes the choice and hands fields to a FieldWriter,
 * which comes back to createField to put the annotation on the page and into the field tree. A new
 * field is then bound to its form node. Appearances are drawn through draws, which turns a failure
 * into a warning for that field.
 */
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/formfields/fields/field_writer.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "pellumo/api/pd_model.h"
#include "system/work_limit.h"

#include <new>

// Which objects become fields, and which field of the document is whose.

namespace {

bool isButton(XFATag kind)
{
    return kind == XFATag::button || kind == XFATag::checkButton;
}

bool hasSignatureMark(XFANodeImpl& formNode)
{
    auto* const field = castObject<XFAFormFieldImpl>(&formNode);
    return field && field->hasSignatureMark;
}

}

bool AFDriver::drawField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    XFANodeImpl& formNode = *node.getFormNode();
    const XFATag kind = GetXFATag(getWidget());
    constexpr std::int64_t firstWithMedia = 33;
    const bool isMedia = kind == XFATag::exObject;
    // Of media, only the one player class is written, and only from this target version on. The
    // test looks at the version in the options, not at getTargetVersion() as those below do.
    if (isMedia
        && (getWidget()->getText(XFATag::classId) != xfaSWFPlayerClassId
            || getOptions().targetVersion < firstWithMedia))
        return false;

    // Tagged output without interaction still gets widgets for buttons, so that they can be
    // tagged. They are frozen, as media and fields with a signature mark are.
    const bool isTaggedButton = tags.isOn && !isInteractive && getTargetVersion() <= 160
        && !node.isPageAreaContent() && isButton(kind);
    const bool isFrozen = isTaggedButton || isMedia || hasSignatureMark(formNode);
    // Being frozen is enough to become a field when the output isn't interactive. Whatever is left
    // goes into the page content, or nowhere if no appearance is wanted.
    if (suppressWidget(node) || !(isInteractive || isFrozen)) {
        setCurrentExtent(getBox());
        return !wantsAppearance() || PDFRDriverBase::drawField(node, origin);
    }
    if (getTargetVersion() < 151 && kind == XFATag::barcode)
        return !wantsAppearance() || drawGraphic(node, origin);

    // A missing widget is allowed until here, because the paths above can do without; a
    // FieldWriter needs one.
    if (!getWidget()) {
        log(xqMessage(OutputError::cannotCreateField, buildElementId(formNode)), logWarning);
        return false;
    }
    return FieldWriter(*this, node, isFrozen).write(origin);
}

CPDFieldTree* AFDriver::getFieldTree()
{
    fonts.ensureDefaultFont();
    return GetAllFields(getPdfDocument(), true);
}

CPDField* AFDriver::findField(XFANodeImpl& formNode)
{
    CPDFieldTree* const tree = getFieldTree();
    return tree ? FindFieldByName(tree, NewFormStringFromXQString(buildElementId(formNode)))
                : nullptr;
}

CPDField* AFDriver::createField(
    XFALayoutNodeImpl& node, PDAnnot annotation, const FormString& name, Atom type)
{
    const PDPage page = getCurrentPage();
    // An annotation that is on the page already must stay there if the field can't be made, so
    // only one added by this call is removed again below.
    const bool isNew = PDModel.getPageAnnotIndex(page, annotation) < 0;
    constexpr std::int32_t last = -2;
    if (isNew)
        PDModel.addPageAnnot(page, last, annotation);
    const CosObj dictionary = PDModel.getAnnotCosObj(annotation);
    if (!IsDict(Cos.getDictEntry(dictionary, "P"_atom)))
        Cos.putDictEntry(dictionary, "P"_atom, PDModel.getPageCosObj(page));
    CPDFieldTree* const tree = getFieldTree();
    CPDField* const field = tree ? tree->addWidgetToField(name, type, annotation) : nullptr;
    if (field) {
        bindField(*field, node);
        return field;
    }
    log(xqMessage(OutputError::cannotCreateField, XQStringFromFormString(name)), logWarning);
    // The index is asked for anew, since the annotations of the page may have changed while the
    // field was being added.
    if (const std::int32_t index = PDModel.getPageAnnotIndex(page, annotation); isNew && index >= 0)
        PDModel.removePageAnnot(page, index);
    return nullptr;
}

void AFDriver::bindField(CPDField& field, XFALayoutNodeImpl& node)
{
    const XFANode& formNode = node.getFormNode();
    // A radio button field stands for several buttons, so it is bound to their group and not to
    // the one being written. If the parent isn't an exclusion group, it is left unbound.
    if (field.getType() != "RadioButton"_atom)
        field.bindXFANode(formNode);
    else if (const XFANode group = formNode->getParent(); IsXFAKindOf(group, classExclGroup))
        field.bindXFANode(group);
}

bool AFDriver::updateFieldAppearances(CPDField& field)
{
    return draws(field, [&] { field.regenerateAppearances({}, false); });
}

bool AFDriver::draws(CPDField& field, const std::function<void()>& draw)
{
    const xqString name = XQStringFromFormString(field.getFullName());
    try {
        // Zero means that the drawing went through. Another result, or an xqExFull, leads to the
        // warning below.
        if (tryHost(draw) == 0)
            return true;
    } catch (const xqExFull&) {
    }
    // FieldWriter::write catches only xqExFull, so this passes it and ends more than the one
    // field.
    if (os::WorkLimit::isPresentTimeUp()) // nor would there be any for the other fields
        throw std::bad_alloc();
    log(xqMessage(OutputError::cannotCreateField, name), logWarning);
    return false;
}
