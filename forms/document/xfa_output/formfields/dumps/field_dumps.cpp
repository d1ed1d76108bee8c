/*
 * Writes the fields of a document and the nodes of its form model as text, with a FAILURE line or
 * mark where the two disagree. DumpFields goes from each field to its node and compares their
 * names, while DumpFormModel goes from the nodes to the fields of the same name. Both rest on the
 * path from placeOf, which has to equal the field's full name.
 */
#include "forms/document/xfa_output/formfields/dumps/dump_file.h"
#include "forms/document/xfa_output/formfields/dumps/dumps.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "pellumo/api/pd_model.h"

namespace {

// The path is relative to the model, such as form[0].s[0].a[0] for a field a in a subform s.
xqString placeOf(XFANodeImpl& node)
{
    return node.getSOMExpression(node.getModel());
}

// Each widget of a radio field has the name of its button.
void checkButtonNames(DumpFile& file, CPDField& field, XFANodeImpl& group)
{
    // A missing widget is given an empty name, so it is reported as matching no button. Case is
    // ignored here, unlike in the comparison of field names in dumpField.
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i) {
        CWidget* widget = field.getWidget(i);
        const xqString name
            = widget ? XQStringFromFormString(widget->getAnnotName(FormString::utf16)) : xqString();
        std::size_t matches = 0;
        for (XFANodeImpl* member : group.children())
            matches
                += member->isKindOf(classFormField) && placeOf(*member).compareNoCase(name) == 0;
        // Exactly one button has to match: none gives the second message, more than one gives the
        // first.
        if (matches != 1)
            file.text() << (matches ? "FAILURE: Found 2 XFAFormField SOM names in the exclusion "
                                      "group for the CWidget NM key!\n"
                                    : "FAILURE: The CWidget NM key did not match any XFAFormField "
                                      "SOM names in the exclusion group!\n")
                        << "CWidgetAnnotName is: " << name.view() << '\n';
    }
}

void dumpField(DumpFile& file, CPDField& field)
{
    const std::string name = ToDumpText(field.getFullName());
    file.text() << name << " : ";
    file.writeCosObjLine(field.getDict()).text() << '\n';
    // Widgets are listed only if there are several: a field with one gets no such line, a field
    // with three gets up to three, as null ones are left out.
    for (std::uint32_t i = 0; field.getWidgetCount() > 1 && i < field.getWidgetCount(); ++i)
        if (const CWidget* widget = field.getWidget(i)) {
            file.text() << " - CWidget ";
            file.writeCosObjLine(PDModel.getAnnotCosObj(widget->getAnnot())).text() << '\n';
        }
    const XFANode node = field.getXFANode(false);
    // Without a node there is nothing to compare. That is a failure only if the field has widgets,
    // since one without them may just group others in the tree of names.
    if (!node) {
        if (field.hasWidgets())
            file.text() << "FAILURE: This CPDField's points to A NULL XFAFORM NODE!!!" << name
                        << '\n';
        return;
    }
    // Differing names don't end the check, so the buttons of a radio field are still looked at.
    if (const xqString place = placeOf(*node); place != std::string_view(name))
        file.text() << "FAILURE: The CPDField and XFAField names are not the same!\n"
                    << "XFAFieldName is: " << place.view() << '\n';
    if (field.getType() == "RadioButton"_atom && node->isKindOf(classFormExclGroup))
        checkButtonNames(file, field, *node);
}

// The result goes in front of "FormField:" in the dump, so an empty one means that node and field
// agree. For a member of an exclusion group it is enough that a field is found, since that field
// needn't point to the member itself.
const char* verdictOn(XFANodeImpl& node, CPDFieldTree& tree)
{
    CPDField* field = FindFieldByName(&tree, NewFormStringFromXQString(placeOf(node)));
    if (field
        && (field->getXFANode(false) == &node || GetXFATag(node.getParent()) == XFATag::exclGroup))
        return "";
    if (field)
        return "FAILURE - CPDField was found in PeluForms Dict!  Why was this not linked????";
    // Reached only when no field has the node's name. Effective presence decides whether that is
    // to be expected, as for a hidden field.
    auto* container = castObject<XFAContainerImpl>(&node);
    if (container && container->getEffectivePresence() != XFAPresence::visible)
        return "Invisible node, not in Peluforms Dict";
    return "!!! FAILURE !!!  This XFAFormField node does not point to a CPDField. CPDField was NOT "
           "found in PeluForms Dict! It wasn't Hidden or Invisible either. Why is it in the Form "
           "Model????";
}

// Other kinds of node are left out together with everything below them.
void dumpFormNode(DumpFile& file, XFANodeImpl& node, CPDFieldTree& tree)
{
    std::string text;
    const XFATag tag = node.getTag();
    if (tag == XFATag::subform)
        text = "Subform:";
    else if (tag == XFATag::subformSet)
        text = "SubformSet:";
    else if (node.isKindOf(classFormExclGroup))
        text = "ExclGroup:";
    else if (node.isKindOf(classFormField))
        text = std::string(verdictOn(node, tree)) + "FormField:";
    else
        return;
    file.text() << placeOf(node).view() << " : " << text << '\n';
    // A field ends the descent, as its children aren't fields to be matched.
    if (!node.isKindOf(classFormField))
        for (XFANodeImpl* child : node.children())
            dumpFormNode(file, *child, tree);
}

}

void DumpFields(const std::string& name, CPDFieldTree& tree, const std::string& header)
{
    DumpFile file(name, header);
    tree.forEachField(false, [&](CPDField* field) {
        dumpField(file, *field);
        return true;
    });
}

void DumpFormModel(
    const std::string& name, XFAFormModelImpl& model, CPDFieldTree& tree, const std::string& header)
{
    DumpFile file(name, header);
    file.text() << "Dumping and verifying the XFAFormModel:\n";
    // Starts with the children, so the model itself gets no line.
    for (XFANodeImpl* child : model.children())
        dumpFormNode(file, *child, tree);
}
