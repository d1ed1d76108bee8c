/*
 * Finds widgets whose look says something else than their field holds, and writes a line for each
 * such field. For a signed plain form, mayKeepOtherLooks first asks the fields of the open
 * document; only if one of them may differ is a copy of the file opened. There describeLooks draws
 * the widgets anew and compares their words with those of the document, so that the document's own
 * looks stay untouched. Check boxes and radio buttons are judged by their entries alone, and XFA
 * fields by their raw and formatted values, without any drawing.
 */
#include "forms/document/pageview/drawing/other_looks.h"

#include "forms/document/pageview/documents/file_copy.h"
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <functional>

namespace {

// Text fields with the password flag count as neither, so their looks are never compared in
// describeLooks.
bool isTextOrChoice(CPDField& field)
{
    const Atom type = field.getType();
    return (type == "Tx"_atom && !(field.getFlags() & flagPassword)) || type == "ComboBox"_atom
        || type == "ListBox"_atom;
}

// Only annotHidden is asked for, so a widget that merely isn't viewed on screen still counts as
// seen.
bool isSeen(CWidget& widget)
{
    return !(widget.getAnnotFlags() & annotHidden) && widget.hasAppearance(Atom::none, Atom::none);
}

// The words are owned here. The widget belongs to the document and not to the copy, so nameOfPage
// can ask it for its page.
struct OtherWords {
    CAS::Text words;
    CWidget* widget;
};

// Nothing where each says what it would if it were drawn anew.
std::optional<OtherWords> findOtherWords(CPDField& field, CPDField& inCopy)
{
    // Widgets are paired by their index, and the shorter list sets the end: with three in the
    // document and two in the copy, the third isn't compared.
    for (std::uint32_t i = 0; i < std::min(field.getWidgetCount(), inCopy.getWidgetCount()); ++i) {
        CWidget* const widget = field.getWidget(i);
        CWidget* const drawnAnew = inCopy.getWidget(i);
        if (!widget || !drawnAnew || !isSeen(*widget))
            continue;
        const WidgetGuard isStillThere{*drawnAnew}; // format scripts may run
        drawnAnew->regenerateAppearance();
        // Once a script has deleted the widget, the copy's field can't be relied on either, so the
        // search ends without an answer.
        if (!isStillThere)
            return std::nullopt;
        // The first pair that differs ends the search, so a field with several such places gets
        // one line.
        if (const HostText words
            = DigSigPrivHFT.findOtherWords(widget->getAnnotDict(), drawnAnew->getAnnotDict()))
            return OtherWords{CAS::Text::own(words), widget};
    }
    return std::nullopt;
}

// Some programs fill in a box or a choice with a state that none of its buttons has or shows. LaTeX
// begins with such a state, which says nothing.
bool lacksItsTick(CPDField& field)
{
    const Atom type = field.getType();
    const CosObj value = field.getEntry("V"_atom);
    if ((type != "CheckBox"_atom && type != "RadioButton"_atom) || IsBlankValue(value))
        return false;
    // A value that equals the default may be mere preset, so it becomes an answer only if some
    // button has a state of that name. With V and DV both /Yes, a button whose on state is Yes
    // makes it one; without such a button it isn't.
    bool isSeenEmpty = false, isTicked = false,
         isAnswer = !CosObjectsEquivalent(value, GetInheritedEntry(field.getDict(), "DV"_atom));
    field.forEachWidget([&](CWidget& widget) {
        // A missing AS, or one that isn't a name, counts as off just like /Off.
        const CosObj state = Cos.getDictEntry(widget.getAnnotDict(), "AS"_atom);
        const bool isOn
            = Cos.getObjectType(state) == CosKind::name && Cos.getNameAtom(state) != "Off"_atom;
        isTicked |= isOn;
        isSeenEmpty |= !isOn && isSeen(widget);
        isAnswer |= Cos.getObjectType(value) == CosKind::name
            && GetDrawnOnState(widget.getAnnotDict()) == Cos.getNameAtom(value);
    });
    // One ticked button is enough for the whole field: of three radio buttons with one on, the two
    // empty ones are as they should be.
    return isAnswer && isSeenEmpty && !isTicked;
}

// The word for nothing comes without quotation marks, so that an empty value differs from one that
// reads "empty". Direction marks are escaped, as they could turn the order of the words around
// them.
std::string quotedOr(const char* nothing, const std::string& text)
{
    return text.empty() ? nothing : '"' + escapeDirectionMarks(text) + '"';
}

// For a field "name" that holds Bob and shows Ann on page 2, the line is: "name" is "Bob", and
// page 2 says "Ann". The line break at its end belongs to it, and DescribeSignedLooks takes the
// last one off.
std::string describe(const std::string& field, const std::string& value, const std::string& words,
    const std::string& page = "its page")
{
    return '"' + escapeDirectionMarks(field) + "\" is " + quotedOr("empty", value) + ", and " + page
        + " says " + quotedOr("nothing", words) + '\n';
}

// One that stands in several places may say something else in one of them.
std::string nameOfPage(const CWidget& widget)
{
    // Page indexes begin at 0, so index 1 becomes "page 2". A negative index has no number to tell
    // and falls back to "its page".
    const int page = widget.getPageIndex();
    return widget.getField()->getWidgetCount() < 2 || page < 0 ? "its page"
                                                               : "page " + std::to_string(page + 1);
}

// Whether it shows its value, as long as no format script changes that. Some programs draw the code
// of an item, which is what data files get.
bool showsItsValue(CWidget& widget)
{
    CPDField& field = *widget.getField();
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    const auto says = [&](const FormString& text) {
        return DigSigPrivHFT.saysWords(widget.getAnnotDict(), text.toText().handle());
    };
    auto* const choice = dynamic_cast<CComboField*>(&field);
    // A value that isn't a string is looked for as empty text. A combo box passes with either
    // form: for the value F of an item Female, both F and Female will do.
    return says(Cos.getObjectType(value) == CosKind::string ? FormString::fromCosObj(value)
                                                            : FormString::plain(""))
        || (choice && says(choice->getDisplayText(FormString::pdfText)));
}

// Nobody can tell there what the field said when it was signed, and it isn't drawn anew.
bool isLockedInRewrittenFile(CWidget& widget)
{
    return IsLockedBySignature(*widget.getField()) && !SignedRevision{widget.getDocument()}.get();
}

// Asks no rich text for its value, as that runs scripts.
bool mayKeepOtherLook(CPDField& field)
{
    const bool hasText = isTextOrChoice(field);
    // Buttons go on only if their tick is lacking, texts and choices only if they aren't rich
    // text.
    if (hasText ? (field.getFlags() & flagRichText) != 0 : !lacksItsTick(field))
        return false;
    bool mayKeep = false;
    field.forEachWidget([&](CWidget& widget) {
        // Once one widget qualifies, the others are no longer asked. A list box isn't asked for
        // its value's words, since a list shows items whether they are chosen or not.
        mayKeep = mayKeep
            || (isSeen(widget)
                && (!hasText || field.getType() == "ListBox"_atom || !showsItsValue(widget))
                && (IsAsSigned(widget) || isLockedInRewrittenFile(widget)));
    });
    return mayKeep;
}

bool mayKeepOtherLooks(PDDoc document)
{
    bool mayKeep = false;
    // Returning false ends the walk at the first such field. It has to end there, as the next
    // field would overwrite the answer.
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        mayKeep = mayKeepOtherLook(*field);
        return !mayKeep;
    });
    return mayKeep;
}

std::string describeLooks(
    PDDoc document, PDDoc copy, const std::function<bool(CPDField&)>& isCompared)
{
    // Lines beyond this are counted but not kept: 53 differences give 50 lines and "and 3 more".
    constexpr int mostLines = 50;
    int count = 0;
    std::string lines;
    const auto add = [&](const std::string& line) { lines += ++count > mostLines ? "" : line; };
    CPDFieldTree* const ofCopy = GetAllFields(copy, true);
    GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        if (!isCompared(*field))
            return true;
        const FormString value = GetWholeValue(*field);
        // This needs no copy: the tick is lacking by the document's own entries, so the line says
        // "Off" for the look.
        if (lacksItsTick(*field))
            add(describe(field->getFullName().toText().utf8(), value.toText().utf8(), "Off"));
        // Buttons are done at this point. Texts and choices are paired by full name, and one that
        // the copy lacks is passed over.
        CPDField* const inCopy
            = isTextOrChoice(*field) ? FindFieldByName(ofCopy, field->getFullName()) : nullptr;
        if (!inCopy || GetWholeValue(*inCopy) != value) // filled in since, and drawn
            return true;
        if (const auto other = findOtherWords(*field, *inCopy))
            add(describe(field->getFullName().toText().utf8(), GetToldValue(*field).utf8(),
                other->words.utf8(), nameOfPage(*other->widget)));
        return true;
    });
    return count > mostLines ? lines + "and " + std::to_string(count - mostLines) + " more\n"
                             : lines;
}

}

std::string DescribeOtherLooks(PDDoc document, PDDoc copy)
{
    // Drawing anew changes the looks in the copy, so it must be a document of its own: compared
    // with itself, a document would show no difference.
    return describeLooks(document, copy, [](CPDField&) { return true; });
}

CAS::Text DescribeSignedLooks(PDDoc document)
{
    std::string lines;
    // The lines are assigned only when describeLooks has come to its end, so a host error on the
    // way leaves them empty and no message is shown.
    tryHost([&] {
        // Whoever shows a form that asks for it draws its fields first.
        const bool isLeftToViewers
            = FormNeedsAppearances(PDModel.getCosDoc(document)) && !PeluView.findViewDoc(document);
        if (!IsSignedPlainForm(document) || isLeftToViewers)
            return;
        // This lives to the end of the block, so it covers both the questions and the comparison.
        const DamageHeldBack damage{*GetAllFields(document, true)};
        // The copy is opened only if some field may differ, and without one there are no lines.
        // The same question serves as the filter, so that only fields for which it says yes are
        // described.
        if (const FileCopy copy = mayKeepOtherLooks(document) ? OpenFileCopy(document) : nullptr)
            lines = describeLooks(document, copy.get(), mayKeepOtherLook);
    });
    if (lines.empty())
        return {};
    lines.pop_back(); // the end of the last line
    CAS::Text message = MakeUIStringTextByKey("$$$/Forms/Signed/OtherLooks");
    message.append(CAS::Text::fromUTF8("\n" + lines));
    return message;
}

std::string DescribeXFAOtherNumbers(const piDocumentContext& form)
{
    std::string lines;
    const XFANode model = form.getFormModel();
    if (model)
        VisitFormFields(model, [&](XFANodeImpl& node) {
            auto& field = static_cast<XFAFieldImpl&>(node);
            const XFATag widget = GetXFATag(PeekXFAWidget(field));
            // A field without a widget of its own counts as typed, like text and numeric edits;
            // the other kinds are passed over.
            const bool isTyped = widget == XFATag::none || widget == XFATag::textEdit
                || widget == XFATag::numericEdit;
            if (!isTyped || field.isNull()
                || GetXFAEffectivePresence(field) != XFAPresence::visible)
                return true;
            // Both are copied into strings, so they don't depend on the temporaries that the views
            // come from.
            const std::string value{GetXFARawValueText(field).view()},
                shown{field.getFormattedValue().view()};
            if (showsOtherNumber(value, shown))
                lines += describe(field.getSOMExpression(model.get()).c_str(), value, shown);
            return true;
        });
    return lines;
}
