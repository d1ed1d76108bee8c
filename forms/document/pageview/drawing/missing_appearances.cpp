#include "forms/document/pageview/drawing/missing_appearances.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/content/default_appearance.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/formats/foreign_amounts.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/text/rich_text.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/widget_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/shown_text.h"
#include "system/work_limit.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <deque>
#include <iterator>
#include <new>
#include <set>
#include <sstream>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

bool isBlank(CosObj value)
{
    return Cos.getObjectType(value) == CosKind::string ? FormString::fromCosObj(value).isEmpty()
                                                       : IsNull(value);
}

bool isDrawnByXFAForm(PDDoc document)
{
    const piDocumentContext* const form = FindDocumentContext(document);
    return form && form->needsDynamicRender(true);
}

// True as well for a look that can't be read, which stays as it is.
bool saysWords(CWidget& widget, const FormString& words)
{
    bool isSaid = true;
    tryHost(
        [&] { isSaid = DigSigPrivHFT.saysWords(widget.getAnnotDict(), words.toText().handle()); });
    return isSaid;
}

// Other programs draw what is typed as it is.
bool showsPassword(CWidget& widget)
{
    CPDField& field = *widget.getField();
    if (field.getType() != "Tx"_atom || !(field.getFlags() & flagPassword))
        return false;
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    return Cos.getObjectType(value) == CosKind::string && !isBlank(value)
        && !GetDrawnContent(widget.getAnnotDict()).empty()
        && saysWords(widget, FormString::fromCosObj(value));
}

// A file that was cut off names looks that it has lost, and some programs name a button's states
// without drawing any.
bool isDrawn(CWidget& widget)
{
    const CosObj looks = Cos.getDictEntry(widget.getAnnotDict(), "AP"_atom);
    if (!IsDict(looks))
        return widget.hasAppearance(Atom::none, Atom::none);
    if (showsPassword(widget))
        return false;
    const CosObj look = Cos.getDictEntry(looks, "N"_atom);
    const CosObj state = Cos.getDictEntry(widget.getAnnotDict(), "AS"_atom);
    if (!IsDict(look) || Cos.getObjectType(state) != CosKind::name
        || Cos.getNameAtom(state) == "Off"_atom)
        return !IsNull(look);
    const Atom on = GetDrawnOnState(widget.getAnnotDict());
    return on != Atom::none && Cos.getObjectType(Cos.getDictEntry(look, on)) == CosKind::stream;
}

// Some programs give boxes no look at all, and others fill them in without adding one.
bool isTicked(CWidget& widget)
{
    const CosObj state = Cos.getDictEntry(widget.getAnnotDict(), "AS"_atom),
                 value = GetInheritedEntry(widget.getField()->getDict(), "V"_atom);
    const auto isOn = [](CosObj name) {
        return Cos.getObjectType(name) == CosKind::name && Cos.getNameAtom(name) != "Off"_atom;
    };
    return isOn(state) || (IsNull(state) && isOn(value));
}

// Whether it shows nothing of a text, a choice or the label of a button, or no tick that is set. A
// list also has to show what there is to choose.
bool lacksItsValue(CWidget& widget)
{
    const CPDField& field = *widget.getField();
    const Atom type = field.getType();
    const bool hasText = type == "Tx"_atom || type == "ComboBox"_atom || type == "ListBox"_atom;
    const bool hasStates = (type == "CheckBox"_atom || type == "RadioButton"_atom)
        && (Cos.dictHasKey(widget.getAnnotDict(), "AP"_atom) || isTicked(widget));
    const CosObj design = Cos.getDictEntry(widget.getAnnotDict(), "MK"_atom);
    return !isDrawn(widget) && !(widget.getAnnotFlags() & annotHidden)
        && (hasText ? !isBlank(GetInheritedEntry(field.getDict(), "V"_atom))
                    || (type == "ListBox"_atom
                        && IsArray(GetInheritedEntry(field.getDict(), "Opt"_atom)))
                    : hasStates
                    || (type == "Button"_atom && IsDict(design)
                        && Cos.dictHasKey(design, "CA"_atom)))
        // What somebody has signed follows no form any more.
        && (!isDrawnByXFAForm(widget.getDocument()) || HasSignedField(widget.getDocument()));
}

// Two fields may have one name, and only one of them a new value.
bool hasOtherNamesake(const CPDField& field)
{
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    return std::ranges::any_of(field.getNamesakes(), [&](CosObj namesake) {
        return !CosObjectsEquivalent(GetInheritedEntry(namesake, "V"_atom), value);
    });
}

// Whether a combo box has the look of items that aren't chosen. Some programs draw all of them, and
// one sees the first. On the screen it is drawn anew, unless somebody has signed the form.
bool showsAnotherItem(CWidget& widget)
{
    auto* field = dynamic_cast<CComboField*>(widget.getField());
    if (!field || hasOtherNamesake(*field) || HasXFAForm(widget.getDocument()))
        return false;
    const std::string content = GetDrawnContent(widget.getAnnotDict());
    if (content.empty())
        return false;
    const FormString chosen = field->getDisplayText(FormString::pdfText);
    const std::vector<ChoiceOption> items = field->buildOptionList(FormString::pdfText).options;
    // Fonts may have codes of their own.
    std::string words;
    if (chosen.isEmpty() || !DrawsText(content, chosen))
        words = CAS::Text::own(readDrawnText(Cos.getDictEntry(
                                   Cos.getDictEntry(widget.getAnnotDict(), "AP"_atom), "N"_atom)))
                    .utf8();
    const auto isDrawn = [&](const ChoiceOption& item) {
        return !item.display.isEmpty() && item.display != chosen
            && (DrawsText(content, item.display) || item.display.toText().utf8() == words);
    };
    if (!chosen.isEmpty())
        return std::ranges::any_of(items, isDrawn);
    // Another program has taken the choice back. The first item may only ask for one.
    return Cos.getObjectType(GetInheritedEntry(field->getDict(), "V"_atom)) == CosKind::string
        && !items.empty() && !isDrawn(items.front()) && std::ranges::any_of(items, isDrawn);
}

bool isLocked(CWidget& widget)
{
    CPDField* const field = widget.getField();
    return field && field->getType() != "Sig"_atom
        && (IsLockedBySignature(*field) || IsLockedInXFAForm(*field));
}

// Whether a text or a choice still shows what it said before another program has filled it in. One
// whose look can't be read counts, too: drawn anew, it says the same.
bool showsOlderValue(CWidget& widget)
{
    const CPDField& field = *widget.getField();
    const Atom type = field.getType();
    if ((type != "Tx"_atom && type != "ComboBox"_atom && type != "ListBox"_atom)
        || (widget.getAnnotFlags() & annotHidden) || isLocked(widget))
        return false;
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    const std::string content = GetDrawnContent(widget.getAnnotDict());
    if (isBlank(value))
        return content.find("Tj") != content.npos || content.find("TJ") != content.npos;
    return Cos.getObjectType(value) != CosKind::string
        || !DrawsText(content, FormString::fromCosObj(value));
}

const FormString& isExamined()
{
    static const FormString name = FormString::plain("LookExamined");
    return name;
}

// Whether a choice was made by a program that knows nothing of `I`, and may have left the old marks
// in a list box. Some viewers take a cleared dropdown's item from there.
bool mayMarkOthers(CChoiceBasedField& choice)
{
    const bool hasIndices = Cos.dictHasKey(choice.getDict(), "I"_atom),
               isList = choice.getType() == "ListBox"_atom;
    return (hasIndices || (isList && !isBlank(GetInheritedEntry(choice.getDict(), "V"_atom))))
        && !HasXFAForm(choice.getDocument()) && !choice.getSelectedIndices();
}

// Some viewers draw the items of a list so large that few of them have room, or beside their marks,
// or mark none.
bool mayLackItems(CLstBxField& list)
{
    return !HasXFAForm(list.getDocument()) && list.getSelectedIndices();
}

// What its letters are, in one go: all items of a list, and what is chosen of a dropdown's.
FormString getLetters(CPDField& field)
{
    if (auto* const combo = dynamic_cast<CComboField*>(&field))
        return combo->getDisplayText(FormString::pdfText);
    auto* const list = dynamic_cast<CLstBxField*>(&field);
    if (!list)
        return FormString::fromCosObj(Cos.getDictEntry(field.getDict(), "V"_atom));
    FormString letters = FormString::plain("");
    for (const ChoiceOption& item : list->buildOptionList(FormString::pdfText).options)
        letters.append(item.display);
    return letters;
}

// Whether a look paints something over its letters, or shows a part of them. Programs that fill in
// forms draw the frame first, and have letters end at the field.
bool hidesLetters(CosObj look, const std::string& content)
{
    constexpr std::string_view painting[]
        = {"f", "F", "f*", "B", "B*", "b", "b*", "S", "s", "sh", "Do", "BI"};
    const Fixed width = widthOf(GetFormXObjectBounds(look));
    std::istringstream stream{content};
    std::deque<std::string> before; // the numbers of a rectangle, and its operator
    bool hasLetters = false;
    for (std::string token; stream >> token;) {
        hasLetters |= token.ends_with("Tj") || token.ends_with("TJ"); // "(900)Tj"
        if (hasLetters && std::ranges::find(painting, token) != std::end(painting))
            return true;
        constexpr std::size_t ofRectangle = 5;
        if ((token == "W" || token == "W*") && before.size() == ofRectangle && before.back() == "re"
            && std::strtod(before[2].c_str(), nullptr) * fixedOne < width / 2)
            return true;
        before.push_back(std::move(token));
        if (before.size() > ofRectangle)
            before.pop_front();
    }
    return false;
}

// Which could be letters, and change what the page around the field says.
bool drawsLines(const std::string& content)
{
    std::istringstream stream{content};
    return std::any_of(std::istream_iterator<std::string>{stream}, {},
        [](const std::string& token) { return token == "l" || token == "c"; });
}

// Whether a look that says the right text to whoever reads the file may be blank, backwards or a
// heap of letters to whoever sees it, as its font lacks them, or is lacking itself.
bool mayBeGarbled(CWidget& widget)
{
    const CosObj looks = Cos.getDictEntry(widget.getAnnotDict(), "AP"_atom),
                 look = IsDict(looks) ? Cos.getDictEntry(looks, "N"_atom) : Cos.getNullObject();
    if (Cos.getObjectType(look) != CosKind::stream)
        return false;
    const std::string content = GetDrawnContent(widget.getAnnotDict());
    if (widget.getField()->getType() != "ListBox"_atom
        && (hidesLetters(look, content)
            || (IsSignedPlainForm(widget.getDocument()) && drawsLines(content))))
        return true;
    const CosObj resources = Cos.getDictEntry(look, "Resources"_atom);
    const Atom name = FindDAFont(content);
    const CosObj font = name != Atom::none && IsDict(resources) ? LookupDRFont(resources, name)
                                                                : Cos.getNullObject();
    return (name != Atom::none && IsDict(resources) && IsNull(font))
        || !isSurelyLegible(font, getLetters(*widget.getField()).toText().handle());
}

// Whether the widget has its part of an XFA form's text that goes on in the next one. A blank part,
// where the text stands in the middle, says nothing.
bool saysItsPart(CWidget& widget, const FormString& text)
{
    auto* const part = dynamic_cast<CTextWidget*>(&widget);
    if (!part || !part->isPartOfSeveral())
        return false;
    FormString drawn = FormString::plain("");
    for (std::uint32_t i = 0; i < widget.getField()->getWidgetCount(); ++i) {
        const CosObj looks
            = Cos.getDictEntry(widget.getField()->getWidget(i)->getAnnotDict(), "AP"_atom);
        if (IsDict(looks))
            drawn.append(FormString::fromText(
                CAS::Text::own(readDrawnText(Cos.getDictEntry(looks, "N"_atom))).handle()));
    }
    return LettersOf(drawn.units()) == LettersOf(text.units());
}

// Who knows no formatted text writes the plain one alone.
bool hasOtherRichText(CPDField& field, const FormString& text)
{
    const CAS::Text rich = CAS::Text::fromCosObject(GetInheritedEntry(field.getDict(), "RV"_atom));
    return !rich.isEmpty()
        && LettersOf(
               std::u16string{PlainTextFromRichText(FormString::fromText(rich.handle())).units()})
        != LettersOf(std::u16string{text.units()});
}

// Whether a text or choice may say something else than its field. Some programs fill in a form and
// leave the looks as they were, or draw them with fonts that lack letters. A field that nobody has
// given a value may show a hint. Whatever changes it here draws it, so one look is enough.
bool mayMislead(CWidget& widget)
{
    CPDField& field = *widget.getField();
    const Atom type = field.getType();
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    auto* const list = dynamic_cast<CLstBxField*>(&field);
    if ((type != "Tx"_atom && type != "ComboBox"_atom && !list)
        || (!list && Cos.getObjectType(value) != CosKind::string) || field.getFlags() & flagPassword
        || hasOtherNamesake(field) || widget.getAnnotFlags() & annotHidden
        || !widget.hasAppearance("N"_atom, Atom::none) || widget.getNamedData(isExamined()))
        return false;
    widget.setNamedData(isExamined(), 1, nullptr);
    if (list)
        return mayMarkOthers(*list) || mayLackItems(*list) || mayBeGarbled(widget);
    // Thousands of fields may share a text that takes long to read and to draw.
    constexpr std::int32_t longestText = 10000;
    std::int32_t length = 0;
    Cos.getStringBytes(value, &length);
    if (length > longestText)
        return false;
    const FormString text = FormString::fromCosObj(value);
    if (field.getFlags() & flagRichText)
        return hasOtherRichText(field, text) && !saysWords(widget, text);
    if (saysItsPart(widget, text))
        return false;
    if (mayBeGarbled(widget))
        return true;
    if (type == "ComboBox"_atom && text.isEmpty())
        return showsAnotherItem(widget);
    // Some programs draw the code of an item, which nobody knows, leave out letters, or forget to
    // draw it. Who has signed the form may have seen another look.
    if (type == "ComboBox"_atom && !(field.getFlags() & flagEdit)) {
        const FormString item
            = static_cast<CComboField&>(field).getDisplayText(FormString::pdfText);
        if (IsSignedPlainForm(widget.getDocument()))
            return saysWords(widget, FormString::plain(""))
                || (saysWords(widget, text) && item != text);
        return !DrawsText(GetDrawnContent(widget.getAnnotDict()), item) && !saysWords(widget, item);
    }
    // "1.250" shows an amount that may be 1.25.
    return ClassifyForeignAmount(field, text) != ForeignAmount::none
        || (!DrawsText(GetDrawnContent(widget.getAnnotDict()), text) && !saysWords(widget, text));
}

// So it does where it isn't the field's format that makes another text of the value.
bool isMisleading(CWidget& widget)
{
    const WidgetGuard isStillThere{widget};
    CPDField& field = *widget.getField();
    if (field.getType() == "ListBox"_atom || field.getFlags() & flagRichText
        || mayBeGarbled(widget))
        return true;
    auto* const list = dynamic_cast<CComboField*>(&field);
    bool isOther = false;
    tryHost([&] {
        const FormString shown = field.getDisplayValue(
            list ? list->getDisplayText(FormString::pdfText) : FormString{});
        isOther = isStillThere && !saysWords(widget, shown);
    });
    return isOther;
}

// The widgets that still look and hold what the last signer has seen.
std::unordered_set<CosObj> findSignedLooks(PDDoc document)
{
    std::unordered_set<CosObj> looks;
    const SignedRevision revision{document};
    CPDFieldTree* const signedFields
        = revision.get() ? GetAllFields(revision.get(), true) : nullptr;
    if (!signedFields)
        return looks; // the file was written anew, and is no longer what he has signed
    CPDFieldTree* const fields = GetAllFields(document, true);
    for (std::uint32_t k = 0; k < fields->getTerminalFieldCount(); ++k) { // also while others walk
        CPDField* const field = fields->getTerminalField(k);
        CPDField* const before = FindFieldByName(signedFields, field->getFullName());
        if (!before || GetWholeValue(*before) != GetWholeValue(*field))
            continue;
        for (std::uint32_t i = 0; i < std::min(field->getWidgetCount(), before->getWidgetCount());
             ++i) {
            CWidget *const widget = field->getWidget(i), *const signedWidget = before->getWidget(i);
            if (widget && signedWidget
                && GetDrawnContent(widget->getAnnotDict())
                    == GetDrawnContent(signedWidget->getAnnotDict()))
                looks.insert(widget->getAnnotDict());
        }
    }
    return looks;
}

// An XFA form whose pages stand in the file is drawn like any other.
bool isSignedOnPages(PDDoc document)
{
    return HasXFAForm(document) ? !isDrawnByXFAForm(document) && HasSignedField(document)
                                : IsSignedPlainForm(document);
}

bool hasSignedLook(CWidget& widget)
{
    const PDDoc document = widget.getDocument();
    if (!GetDocScriptState(document, true)->signedLooks) {
        auto looks = findSignedLooks(document);
        GetDocScriptState(document, true)->signedLooks = std::move(looks);
    }
    return GetDocScriptState(document, true)->signedLooks->contains(widget.getAnnotDict());
}

// Whether it shows what others have written behind the last signature, and that leaves it open.
bool isOpenBehindSignature(CWidget& widget)
{
    return isSignedOnPages(widget.getDocument()) && CanFormChangeField(*widget.getField())
        && !IsLockedInXFAForm(*widget.getField()) && !hasSignedLook(widget);
}

// Whether the page shows another state than a check box or radio button has got from a program that
// has written the value alone, behind a signature. Elsewhere the field sees to that by itself.
bool lacksItsTick(CWidget& widget)
{
    const PDDoc document = widget.getDocument();
    CPDField& field = *widget.getField();
    if ((field.getType() != "CheckBox"_atom && field.getType() != "RadioButton"_atom)
        || !IsSignedPlainForm(document))
        return false;
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    bool isThere = false, isShown = false;
    for (std::uint32_t i = 0; !isShown && i < field.getWidgetCount(); ++i)
        if (const CosObj button = field.getWidgetAnnotDict(nullptr, i);
            Cos.getObjectType(value) == CosKind::name
            && GetDrawnOnState(button) == Cos.getNameAtom(value)) {
            isThere = true;
            isShown = CosObjectsEquivalent(Cos.getDictEntry(button, "AS"_atom), value);
        }
    return isThere && !isShown && !hasOtherNamesake(field)
        && isOpenBehindSignature(widget)
        // Where nobody can read what was signed, it may have been that.
        && !GetDocScriptState(document, true)->signedLooks->empty();
}

// LaTeX draws the mark of a button alone, and leaves the frame around it to viewers.
bool lacksItsFrame(CWidget& widget)
{
    const Atom type = widget.getField()->getType();
    const CosObj looks = Cos.getDictEntry(widget.getAnnotDict(), "AP"_atom),
                 states = IsDict(looks) ? Cos.getDictEntry(looks, "N"_atom) : Cos.getNullObject(),
                 design = Cos.getDictEntry(widget.getAnnotDict(), "MK"_atom);
    return (type == "CheckBox"_atom || type == "RadioButton"_atom) && IsDict(states)
        && IsDict(design) && !Cos.dictHasKey(states, "Off"_atom)
        && (Cos.dictHasKey(design, "BC"_atom) || Cos.dictHasKey(design, "BG"_atom))
        && !(widget.getAnnotFlags() & annotHidden);
}

bool isClearlyLonger(Fixed side, Fixed other)
{
    return side - side / 8 > other;
}

// Whether a look is wide and its place is high, or the other way round, so that its text is a mere
// line. Some viewers draw fields of turned pages so.
bool liesAcross(CWidget& widget)
{
    const Atom type = widget.getField()->getType();
    const CosObj looks = Cos.getDictEntry(widget.getAnnotDict(), "AP"_atom),
                 look = IsDict(looks) ? Cos.getDictEntry(looks, "N"_atom) : Cos.getNullObject();
    if ((type != "Tx"_atom && type != "ComboBox"_atom && type != "ListBox"_atom)
        || Cos.getObjectType(look) != CosKind::stream || widget.getAnnotFlags() & annotHidden)
        return false;
    const FixedRect drawn = GetFormXObjectBounds(look);
    FixedRect place{};
    tryHost([&] { place = GetRectEntry(widget.getAnnotDict(), "Rect"_atom); });
    const Fixed width = widthOf(drawn), height = heightOf(drawn);
    return width && height
        && ((isClearlyLonger(width, height) && isClearlyLonger(heightOf(place), widthOf(place)))
            || (isClearlyLonger(height, width)
                && isClearlyLonger(widthOf(place), heightOf(place))));
}

// Whether nothing says which of its looks a box or a button has, so that some viewers show a mark.
bool lacksItsState(CWidget& widget)
{
    const Atom type = widget.getField()->getType();
    const CosObj looks = Cos.getDictEntry(widget.getAnnotDict(), "AP"_atom);
    return (type == "CheckBox"_atom || type == "RadioButton"_atom) && IsDict(looks)
        && IsDict(Cos.getDictEntry(looks, "N"_atom))
        && !Cos.dictHasKey(widget.getAnnotDict(), "AS"_atom);
}

// With those beside it.
void showTick(CWidget& widget)
{
    const DocFlagsGuard showingIsNoChange{widget.getDocument()};
    CPDField& field = *widget.getField();
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    const Atom chosen
        = Cos.getObjectType(value) == CosKind::name ? Cos.getNameAtom(value) : "Off"_atom;
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i) {
        const CosObj button = field.getWidgetAnnotDict(nullptr, i);
        const bool isOn = GetDrawnOnState(button) == chosen;
        Cos.putDictEntry(button, "AS"_atom,
            Cos.newName(Cos.getObjectDoc(button), false, isOn ? chosen : "Off"_atom));
    }
    PDModel.clearDocFlags(widget.getDocument(), docModified); // it is saved all the same
}

// What somebody has signed stays as he has seen it.
bool mayReplaceLook(CWidget& widget)
{
    const PDDoc document = widget.getDocument();
    return !isDrawnByXFAForm(document)
        && (!isSignedOnPages(document) || isOpenBehindSignature(widget));
}

// Widgets that a signature locks, and that have a look for the screen and for paper alone.
std::set<std::uint32_t>& lentLooks()
{
    static std::set<std::uint32_t> widgets;
    return widgets;
}

void takeLooksBack(PDDoc document)
{
    const DocFlagsGuard unchanged{document};
    std::erase_if(lentLooks(), [&](std::uint32_t id) {
        CWidget* const widget = FindWidgetById(id);
        if (widget && widget->getDocument() == document && isLocked(*widget))
            Cos.removeDictEntry(widget->getAnnotDict(), "AP"_atom);
        return !widget || widget->getDocument() == document;
    });
}

// Whether the page has what the field holds, whoever may not draw it any more.
bool keepsValueOnPage(CWidget& widget)
{
    const CPDField& field = *widget.getField();
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    if (lacksItsValue(widget))
        return false;
    if (isBlank(value) || widget.getAnnotFlags() & annotHidden
        || (field.getType() != "Tx"_atom && field.getType() != "ComboBox"_atom))
        return true;
    const FormString text = FormString::fromCosObj(value);
    return DrawsText(GetDrawnContent(widget.getAnnotDict()), text) || saysWords(widget, text);
}

// Where a form says that viewers are to draw its fields, some draw them all anew, and leave out
// letters and signatures. Once everything is drawn, that is done with, unless a file has to keep a
// field without its look. What nobody has changed since it was signed stays as it is.
enum class Occasion : bool { saving, signing };
void forgetNeedForAppearances(PDDoc document, Occasion occasion)
{
    const bool isAnyLent = std::ranges::any_of(lentLooks(), [&](std::uint32_t id) {
        const CWidget* const widget = FindWidgetById(id);
        return widget && widget->getDocument() == document;
    });
    const SignedRevision revision{document};
    if (isAnyLent || !revision.get()
        || (revision.get() == document && occasion == Occasion::saving
            && !(PDModel.getDocFlags(document) & docModified)))
        return;
    bool isAllDrawn = true;
    if (FormNeedsAppearances(PDModel.getCosDoc(revision.get())))
        GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
            field->forEachWidget([&](CWidget& widget) {
                isAllDrawn = isAllDrawn && (!isLocked(widget) || keepsValueOnPage(widget));
            });
            return isAllDrawn;
        });
    if (!isAllDrawn)
        return;
    const DocFlagsGuard openingIsNoChange{document};
    Cos.removeDictEntry(GetFormDict(PDModel.getCosDoc(document)), "NeedAppearances"_atom);
}

// False when a format script has deleted the widget.
bool makeAppearance(CWidget& widget, bool mayBeSigned = true)
{
    const WidgetGuard isStillThere{widget};
    const DocFlagsGuard showingIsNoChange{widget.getDocument()};
    const bool isForFile = mayBeSigned && isOpenBehindSignature(widget);
    tryHost([&] { widget.regenerateAppearance(); });
    // A signed file that nobody has changed here is saved as it was, but for such looks.
    if (isStillThere && isForFile)
        PDModel.clearDocFlags(widget.getDocument(), docModified);
    if (isStillThere && isLocked(widget))
        lentLooks().insert(widget.getWidgetId());
    return bool{isStillThere};
}

}

bool MakeMissingAppearance(CWidget& widget)
{
    const WidgetGuard isStillThere{widget};
    if (lacksItsTick(widget) || (lacksItsState(widget) && !HasSignedField(widget.getDocument())))
        showTick(widget);
    const bool isWrong = isDrawn(widget)
        ? ((lacksItsFrame(widget) || liesAcross(widget)) && mayReplaceLook(widget))
            || (mayMislead(widget) && mayReplaceLook(widget) && isMisleading(widget))
            || (IsSignedPlainForm(widget.getDocument()) && showsAnotherItem(widget)
                && isOpenBehindSignature(widget))
        : FormNeedsAppearances(PDModel.getCosDoc(widget.getDocument())) || lacksItsValue(widget);
    return isWrong ? makeAppearance(widget) : bool{isStillThere};
}

static void completeAll(PDDoc document, CPDFieldTree* tree, bool isForFile)
{
    const auto isTimeUp = &os::WorkLimit::isPresentOnePassed;
    const DamageHeldBack damage{*tree};
    if (isForFile)
        takeLooksBack(document);
    const bool isSigned = HasSignedField(document); // and what was signed stays
    // Any other form has been completed as it was opened.
    const bool areLeftToViewers = isSigned && FormNeedsAppearances(PDModel.getCosDoc(document));
    const bool isXFA = HasXFAForm(document);
    const bool mayReplace = !isDrawnByXFAForm(document);
    const auto mayReplaceThis
        = [&](CWidget& widget) { return mayReplace && (!isSigned || mayReplaceLook(widget)); };
    std::vector<std::uint32_t> found, doubtful; // format scripts may delete fields
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i) {
        CPDField& field = *tree->getTerminalField(i);
        bool mayFollowValue = mayReplace && !isSigned;
        field.forEachWidget([&](CWidget& widget) {
            if (isTimeUp() || (isSigned && isForFile && isLocked(widget)))
                return;
            if (auto* const button
                = isSigned ? nullptr : dynamic_cast<CChkBxBasedWidget*>(&widget)) {
                const DocFlagsGuard showingIsNoChange{document};
                button->takeStatesIn();
            }
            if (!isSigned && lacksItsState(widget))
                showTick(widget);
            if (lacksItsTick(widget))
                showTick(widget);
            else if (lacksItsValue(widget)
                || ((showsAnotherItem(widget) || lacksItsFrame(widget) || liesAcross(widget))
                    && mayReplaceThis(widget))
                || (areLeftToViewers && showsOlderValue(widget) && !IsAsSigned(widget)))
                found.push_back(widget.getWidgetId());
            else if (mayReplace && mayMislead(widget) && mayReplaceThis(widget)) {
                doubtful.push_back(widget.getWidgetId());
                mayFollowValue = true;
            }
        });
        if (auto* const choice = dynamic_cast<CChoiceBasedField*>(&field);
            choice && mayFollowValue && !isTimeUp() && mayMarkOthers(*choice)) {
            const DocFlagsGuard showingIsNoChange{document};
            choice->renewSelectedIndices();
        }
    }
    for (const std::uint32_t id : doubtful)
        if (CWidget* widget = isTimeUp() ? nullptr : FindWidgetById(id);
            widget && isMisleading(*widget))
            found.push_back(id);
    for (const std::uint32_t id : found) {
        if (isTimeUp()) // whoever asked for them fails
            break;
        if (CWidget* widget = FindWidgetById(id))
            makeAppearance(*widget, isSigned);
    }
    if (areLeftToViewers && !isTimeUp() && !isXFA)
        forgetNeedForAppearances(document, Occasion::saving);
}

void MakeMissingAppearances(PDDoc document, LockedWidgets locked)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree)
        return;
    if (locked != LockedWidgets::leftOut)
        return completeAll(document, tree, false);
    // A file is saved all the same where they take too long, with the others as they came.
    constexpr std::chrono::seconds longest{15};
    const os::WorkLimit limit{longest};
    std::int32_t error = 0;
    try {
        error = tryHost([&] { completeAll(document, tree, true); });
    } catch (const std::bad_alloc&) {
        error = errOutOfMemory;
    }
    if (error && !limit.isPassed())
        raiseHostError(error);
}

void LeaveNoLooksToViewers(PDDoc document)
{
    if (HasSignedField(document) && !HasXFAForm(document)
        && FormNeedsAppearances(PDModel.getCosDoc(document)))
        forgetNeedForAppearances(document, Occasion::signing);
}

bool IsAsSigned(CWidget& widget)
{
    return IsSignedPlainForm(widget.getDocument()) && hasSignedLook(widget);
}

void ForgetLooksBehindSignature(PDDoc document)
{
    DocScriptState* const state = GetDocScriptState(document, false);
    const auto places
        = state ? std::exchange(state->filledInPlaces, {}) : decltype(state->filledInPlaces){};
    if (places.empty() || SignedRevision::isWholeFile(document))
        return;
    const SignedRevision revision{document};
    CPDFieldTree* const signedFields
        = revision.get() ? GetAllFields(revision.get(), true) : nullptr;
    for (const auto& [field, place] : places) {
        const FormString name = GetAllFields(document, true)->computeFullName(field);
        const CPDField* const before = signedFields ? FindFieldByName(signedFields, name) : nullptr;
        if (!IsNameLockedBySignature(document, name)
            && !(before
                && CosObjectsEquivalent(Cos.getDictEntry(before->getDict(), "V"_atom),
                    Cos.getDictEntry(field, "V"_atom))))
            ForgetOlderLooks(field, place);
    }
}

// Most viewers draw what is typed on one page, and leave the old text on the others, which the
// signer may never have looked at. Some programs draw nothing, and he has seen the value here.
static void completeLooks(CPDField& field)
{
    const Atom type = field.getType();
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    if ((type != "Tx"_atom && type != "ComboBox"_atom) || isBlank(value)
        || Cos.getObjectType(value) != CosKind::string
        || field.getFlags() & (flagPassword | flagRichText) || hasOtherNamesake(field))
        return;
    const FormString text = FormString::fromCosObj(value);
    std::vector<std::uint32_t> empty, older; // format scripts may delete fields
    bool isSaid = false;
    field.forEachWidget([&](CWidget& widget) {
        if (!widget.hasAppearance("N"_atom, Atom::none) || !mayReplaceLook(widget))
            return;
        if (saysWords(widget, FormString::plain("")))
            empty.push_back(widget.getWidgetId());
        else if (DrawsText(GetDrawnContent(widget.getAnnotDict()), text) || !isMisleading(widget))
            isSaid = true;
        else
            older.push_back(widget.getWidgetId());
    });
    if (isSaid)
        std::ranges::copy(older, std::back_inserter(empty));
    for (const std::uint32_t id : empty)
        if (CWidget* const widget = FindWidgetById(id))
            makeAppearance(*widget);
}

void KeepLooks(PDDoc document)
{
    CPDFieldTree* const tree = GetAllFields(document, true);
    if (!tree)
        return;
    const auto isTimeUp = &os::WorkLimit::isPresentTimeUp;
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount() && !isTimeUp(); ++i)
        tryHost([&] { completeLooks(*tree->getTerminalField(i)); });
    auto& signedLooks = GetDocScriptState(document, true)->signedLooks.emplace();
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i)
        tree->getTerminalField(i)->forEachWidget([&](CWidget& widget) {
            widget.setNamedData(isExamined(), 1, nullptr);
            signedLooks.insert(widget.getAnnotDict());
        });
}
