/*
 * Dumps the fields with their widgets, compares them with their XFA nodes if asked to, and
 * registers the objects that fields, appearances, XFA packets and default fonts lead to.
 * walkFields drives it: dumpField handles one field at a time, and the packets and fonts follow
 * once the tree is done. The host's enumeration hands a callback just a key and a value, so names
 * and labels reach the callbacks through members, stateName_ and stateLabel_ for appearance
 * states, xObjectName_ and xObjectLabel_ for nested XObjects. Those members must be set before the
 * enumeration starts.
 */
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/checker/checker_text.h"
#include "forms/tools/dialogs/checker/doc_checker.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"

// The checker's walk over the fields, their appearances, and what else the form dictionary holds.

namespace {

// The comparison is exact, case included. A stream that has no name before it arrives here with an
// empty one and gets the last label.
std::string_view labelOfPacket(std::string_view name)
{
    constexpr std::pair<std::string_view, std::string_view> labels[] = {
        {"template", "XFA Template Stream"},
        {"config", "XFA Config Stream"},
        {"datasets", "XFA Datasets Stream"},
        {"connectionSet", "XFA ConnectionSet Stream"},
        {"sourceSet", "XFA SourceSet Stream"},
    };
    for (const auto& [packet, label] : labels)
        if (name == packet)
            return label;
    return "XFA Other Stream";
}

// Widgets that the field can't deliver are left out, so the result may be shorter than
// getWidgetCount. Code that chooses by the count asks the field instead.
std::vector<CWidget*> widgetsOf(CPDField& field)
{
    std::vector<CWidget*> widgets;
    for (std::uint32_t index = 0, count = field.getWidgetCount(); index < count; ++index)
        if (CWidget* widget = field.getWidget(index))
            widgets.push_back(widget);
    return widgets;
}

}

void CDynamicDocChecker::walkFields()
{
    if (CPDFieldTree* tree = GetAllFields(document_, true)) {
        tree->load();
        tree->forEachField(false, [this](CPDField* field) {
            // Returning false ends the walk over the tree once the run has used up its visits.
            if (!mayVisit())
                return false;
            dumpField(*field);
            return true;
        });
    }
    registerXFAPackets();
    registerDRFonts();
}

void CDynamicDocChecker::dumpField(CPDField& field)
{
    const xqString name = XQStringFromFormString(field.getFullName());
    write(name);
    writeWithId(" : ", field.getDict());
    // With one widget, the field's own dictionary is taken for the annotation. With more, the loop
    // below writes and records a structure parent for each widget, and a field without widgets
    // gets none.
    if (field.getWidgetCount() == 1)
        annotParents_.add(writeStructParent(field.getDict()), field.getDict());
    write("\n");
    if (field.getWidgetCount() > 1) {
        for (const CWidget* widget : widgetsOf(field)) {
            const CosObj annotation = widget->getAnnotDict();
            writeWithId(" - CWidget ", annotation);
            annotParents_.add(writeStructParent(annotation), annotation);
            write("\n");
        }
    }
    if (checksXFA_)
        checkXFANode(field, name);
    registerField(field, name);
}

void CDynamicDocChecker::checkXFANode(CPDField& field, Text name)
{
    const XFANode node = field.getXFANode(true);
    if (!node) {
        // A field that merely groups others has no widgets and may lack a node without a message.
        if (field.hasWidgets())
            write("FAILURE: This CPDField's points to A NULL XFAFORM NODE!!!" + std::string{name}
                + "\n");
        return;
    }
    const xqString expression = node->getSOMExpression(node->getModel());
    // The expression is converted to the field's kind of string for the comparison. With
    // form[0].a[0] for a field named a, both lines are written.
    if (field.getFullName() != NewFormStringFromXQString(expression)) {
        write("FAILURE: The CPDField and XFAField names are not the same!\n");
        write("XFAFieldName is: " + std::string{expression.view()} + "\n");
    }
    // Only here is the node known to be a group, whose children are then compared with the field's
    // widgets.
    if (field.getType() == "RadioButton"_atom && IsXFAKindOf(node, classFormExclGroup))
        checkExclusionGroup(field, node);
}

void CDynamicDocChecker::checkExclusionGroup(CPDField& field, const XFANode& group)
{
    std::unordered_map<std::string, int> buttons; // how many have each expression, in small letters
    for (const XFANode& child : group->children().snapshot())
        if (IsXFAKindOf(child, classFormField))
            ++buttons[child->getSOMExpression(group->getModel()).toLowerRange().c_str()];

    for (CWidget* widget : widgetsOf(field)) {
        const xqString name = XQStringFromFormString(widget->getAnnotName(FormString::pdfText));
        const std::string nameLine = "CWidgetAnnotName is: " + std::string{name.view()} + "\n";
        // A name that no child has is added to the map with 0, which leads to the second message
        // below.
        const int matches = buttons[xqString{name}.toLowerRange().c_str()];
        // One message less than there are matches: none for a single match, one for two, two for
        // three. Many widgets and many children with the same name would multiply, so each message
        // counts as a visit.
        for (int match = 1; match < matches && mayVisit(); ++match)
            write("FAILURE: Found 2 XFAFormField SOM names in the exclusion group for the CWidget "
                  "NM key!\n"
                + nameLine);
        if (matches == 0)
            write("FAILURE: The CWidget NM key did not match any XFAFormField SOM names in the "
                  "exclusion group!\n"
                + nameLine);
    }
}

void CDynamicDocChecker::registerField(CPDField& field, Text name)
{
    const std::uint32_t count = field.getWidgetCount();
    for (CWidget* widget : widgetsOf(field)) {
        if (count > 1)
            registerObject(name, "CWidget", widget->getAnnotDict());
        // A single widget's appearances are registered too; its dictionary gets its role below, as
        // the merged field.
        registerWidgetAppearances(name, *widget);
    }
    constexpr Text labels[] = {"Intermediate CPDField", "Merged CPDField And Annot",
        "Terminal CPDField with >1 Children Annots"};
    // No widgets give the first label, one gives the second, and two or more the third, since the
    // count is capped at 2.
    registerObject(name, labels[std::min(count, 2u)], field.getDict());
}

void CDynamicDocChecker::registerWidgetAppearances(Text name, CWidget& widget)
{
    registerAppearances(name, widget.getAnnotDict(), {});
}

void CDynamicDocChecker::registerAppearances(Text name, CosObj annotation, Text suffix)
{
    const std::string end{suffix};
    // The joined label is a temporary that lives until the call returns. Whatever has to outlast
    // the call is copied further down.
    registerAppearance(name, "N"_atom, annotation, "CWidget-Normal Appearance" + end);
    registerAppearance(name, "D"_atom, annotation, "CWidget-FaceDown Appearance" + end);
    registerAppearance(name, "R"_atom, annotation, "CWidget-FaceRollOver Appearance" + end);
}

void CDynamicDocChecker::registerAppearance(Text name, Atom key, CosObj annotation, Text label)
{
    CosObj appearance;
    // A missing AP gives the null object, which has no entries, so one test covers a missing AP
    // and a missing key.
    if (!GetDictEntryIfPresent(GetEntryOrNull(annotation, "AP"_atom), key, appearance))
        return;
    // The entry is either the appearance itself or a dictionary with one appearance per state. For
    // /D<</On 6 0 R>> the callback labels object 6 "CWidget-FaceDown AppearanceOn".
    if (!IsDict(appearance))
        return registerAppearanceStream(name, appearance, label);
    // Registering a state's stream changes the xObject members but not these two, so the next
    // state starts from the same name and label.
    stateName_ = name;
    stateLabel_ = label;
    Cos.enumerateEntries(appearance,
        hostCallback<entryCallback<&CDynamicDocChecker::registerAppearanceState>>(), this);
}

void CDynamicDocChecker::registerAppearanceState(CosObj key, CosObj value)
{
    if (IsCosKind(value, CosKind::stream))
        registerAppearanceStream(stateName_, value, stateLabel_ + CosKeyText(key).c_str());
}

void CDynamicDocChecker::registerAppearanceStream(Text name, CosObj stream, Text label)
{
    if (!IsCosKind(stream, CosKind::stream))
        return;
    registerObject(name, label, stream);
    xObjectName_ = name;
    // The names of nested XObjects are added behind this, as in "CWidget-Normal
    // AppearanceXObjectFm1".
    xObjectLabel_ = std::string{label} + "XObject";
    registerXObjectsOf(stream);
}

void CDynamicDocChecker::registerXObjectsOf(CosObj stream)
{
    const CosObj xObjects
        = GetEntryOrNull(GetEntryOrNull(stream, "Resources"_atom), "XObject"_atom);
    // What is entered is the XObject dictionary, not the stream. A form that lists itself leads
    // back to the same dictionary, and the walk stops there.
    if (IsDict(xObjects))
        enter(xObjects, [&] {
            Cos.enumerateEntries(xObjects,
                hostCallback<entryCallback<&CDynamicDocChecker::registerXObjectEntry>>(), this);
        });
}

void CDynamicDocChecker::registerXObjectEntry(CosObj key, CosObj value)
{
    if (!IsCosKind(value, CosKind::stream))
        return;
    // The label works as a stack: the key is added for this XObject and those inside it, then cut
    // off again, so that the next one on this level doesn't inherit it. Fm2 inside Fm1 ends in
    // "XObjectFm1Fm2". The registry has its own copy by then.
    const std::size_t outerLength = xObjectLabel_.size();
    xObjectLabel_ += CosKeyText(key).view();
    registerObject(xObjectName_, xObjectLabel_, value);
    registerXObjectsOf(value);
    xObjectLabel_.resize(outerLength);
}

void CDynamicDocChecker::registerXFAPackets()
{
    const CosObj packets = GetEntryOrNull(GetFormDict(PDModel.getCosDoc(document_)), "XFA"_atom);
    // XFA is either one stream with everything in it or an array in which names and streams take
    // turns.
    if (IsCosKind(packets, CosKind::stream))
        return registerObject({}, "XFA Entire XDP Stream", packets);
    CosObj name = Cos.getNullObject(); // copied only where that counts as visits
    for (std::int32_t i = 0; i < GetLengthOrZero(packets) && mayVisit(); ++i) {
        const CosObj item = Cos.getArrayItem(packets, i);
        if (IsCosKind(item, CosKind::string)) {
            // The name stays in force until the next string. In [13 0 R (template) 13 0 R] the
            // first stream has no name and counts as "XFA Other Stream", the second as "XFA
            // Template Stream".
            name = item;
        } else if (IsCosKind(item, CosKind::stream)) {
            const xqString text = CosKeyText(name);
            registerObject(text, labelOfPacket(text), item);
        }
    }
}

void CDynamicDocChecker::registerDRFonts()
{
    const CosObj fonts
        = GetEntryOrNull(GetZazoFormDefaultResources(PDModel.getCosDoc(document_)), "Font"_atom);
    if (IsNull(fonts))
        return;
    // An entry that is neither null nor a dictionary still gets its role here, but there is
    // nothing in it to enumerate.
    registerObject({}, "Peluform Font Dict in DR", fonts);
    if (IsDict(fonts))
        Cos.enumerateEntries(
            fonts, hostCallback<entryCallback<&CDynamicDocChecker::registerDRFont>>(), this);
}

void CDynamicDocChecker::registerDRFont(CosObj key, CosObj font)
{
    if (!IsDict(font))
        return;
    const xqString name = CosKeyText(key);
    registerObject(name, "Peluform Font in DR", font);
    // The font files hang on the descriptor, ToUnicode on the font itself, so the latter is looked
    // up even without a descriptor. Entries that are absent or neither dictionary nor stream are
    // passed over by registerDictEntry.
    if (const CosObj descriptor = GetEntryOrNull(font, "FontDescriptor"_atom); IsDict(descriptor)) {
        registerObject(name, "Peluform Font Descriptor in DR", descriptor);
        registerDictEntry(name, "Peluform FontFile DR", descriptor, "FontFile"_atom);
        registerDictEntry(name, "Peluform FontFile2 DR", descriptor, "FontFile2"_atom);
        registerDictEntry(name, "Peluform FontFile3 DR", descriptor, "FontFile3"_atom);
    }
    registerDictEntry(name, "Peluform FontToUnicode in DR", font, "ToUnicode"_atom);
}
