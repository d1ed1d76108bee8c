/*
 * Answers questions about one form field, and sets its value, without the caller knowing whether
 * it comes from the PDF's own form or from an XFA form. FindFieldAdaptor or VisitDocumentFields
 * wraps the field, filling either field_ or node_, and the methods ask field_ first and go to the
 * node otherwise. A node of an XFA form may also have a bound CPDField, whose widget and signature
 * then count for it. An exclusion group has no widget of its own, so questions about its place,
 * visibility and editing go to its first field.
 */
#include "forms/document/xfa_form/field_adaptor.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/locale/fallback_list.h"
#include "forms/engine/locale/lc_date_time.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/pages/tab_order.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/field_visiting.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <string_view>

namespace {

using Kind = FieldAdaptor::Kind;

// Takes the kind from the format script of the field. Formats that are neither number nor date,
// such as a time, leave it plain text.
Kind kindOfTextField(CPDField& field)
{
    switch (GetTextFieldFormatKind(field)) {
    case TextFormatKind::number:
        return Kind::numeric;
    case TextFormatKind::date:
        return Kind::dateTime;
    default:
        return Kind::text;
    }
}

Kind kindOfField(CPDField& field)
{
    // The flag goes before the type. A password field is a text field too, and would otherwise be
    // sorted by its format.
    if (field.getFlags() & flagPassword)
        return Kind::password;
    const Atom type = field.getType();
    if (type == "Tx"_atom)
        return kindOfTextField(field);
    // These are the names that getType gives. They are finer than the /FT entry of PDF, which has
    // one Btn for all buttons and one Ch for both sorts of list.
    for (const auto& [name, kind] : std::initializer_list<std::pair<Atom, Kind>>{
             {"Button"_atom, Kind::pushButton},
             {"CheckBox"_atom, Kind::checkBox},
             {"RadioButton"_atom, Kind::radioButton},
             {"ComboBox"_atom, Kind::comboBox},
             {"ListBox"_atom, Kind::listBox},
             {"Sig"_atom, Kind::signature},
             {"Barcode"_atom, Kind::barcode},
         })
        if (type == name)
            return kind;
    return Kind::unknown;
}

// The widget alone decides, except for a check button, where the parent of the field is needed as
// well. That is why both are passed.
Kind kindOfWidget(const XFANode& widget, const XFANode& field)
{
    switch (GetXFATag(widget)) {
    case XFATag::textEdit:
        return Kind::text;
    case XFATag::button:
        return Kind::pushButton;
    case XFATag::signature:
        return Kind::signature;
    case XFATag::checkButton:
        // XFA has one widget for both. Inside an exclusion group the buttons switch each other
        // off, so there it is a radio button.
        return IsXFAKindOf(field->getParent(), classExclGroup) ? Kind::radioButton : Kind::checkBox;
    case XFATag::choiceList: {
        // These two values keep the list open on the page. With others, such as userControl or
        // onEntry, it drops down and is a combo box.
        const xqString open = widget->getText(XFATag::open);
        return open == "always" || open == "multiSelect" ? Kind::listBox : Kind::comboBox;
    }
    case XFATag::passwordEdit:
        return Kind::password;
    case XFATag::barcode:
        return Kind::barcode;
    case XFATag::imageEdit:
        return Kind::image;
    case XFATag::picture:
        return Kind::picture;
    case XFATag::numericEdit:
        return Kind::numeric;
    case XFATag::dateTimeEdit:
        return Kind::dateTime;
    default:
        return Kind::unknown;
    }
}

bool isLocked(const XFANode& container)
{
    const XFAAccess access = GetXFAEffectiveAccess(*container);
    return access == XFAAccess::protected_ || access == XFAAccess::readOnly;
}

// Looks at the first widget alone, and a field without widgets counts as visible. A widget is out
// of sight through its hidden flag or through a layer that is switched off.
bool isWidgetVisible(PDDoc document, CPDField& field)
{
    const CWidget* widget = field.getWidget(0);
    return !widget
        || (!(widget->getAnnotFlags() & annotHidden)
            && PDModel.isAnnotVisible(widget->getAnnot(), PDModel.getOCContext(document)));
}

bool isPDFDate(const CAS::Text& text)
{
    // Looks at the prefix and no further: D:20240517 passes, and so does D:x. The length is tested
    // first, so that a text of one character is not read past its end.
    const std::string bytes = text.utf8();
    return bytes.size() >= 2 && (bytes[0] == 'D' || bytes[0] == 'd') && bytes[1] == ':';
}

}

// The XFA node goes first, so a field that exists on both sides is found as its node. The
// document's own fields are asked only when there is no such node.
FieldAdaptor FindFieldAdaptor(PDDoc document, const CAS::Text& name)
{
    const FormString fullName = FormString::fromText(name.handle());
    piDocumentContext* context = FindDocumentContext(document);
    if (context) {
        if (XFANode node = FindXFAFieldNode(context, XQStringFromFormString(fullName)))
            return FieldAdaptor{std::move(node)};
        // When the pages are made from the XFA form, a name without a node has no field, even if
        // the PDF has one called so.
        if (context->needsDynamicRender(true))
            return {};
    }
    CPDField* field = FindFieldByName(GetAllFields(document, true), fullName);
    // Beside an XFA form only buttons and signatures count as fields of their own. A text field
    // without a node gives an empty adaptor there, while in a document without XFA it is found.
    const bool isOwnField = field
        && (!context || field->getType() == "Button"_atom || field->getType() == "Sig"_atom);
    return isOwnField ? FieldAdaptor{*field} : FieldAdaptor{};
}

XFANode FieldAdaptor::getWidget() const
{
    return GetXFAChoice(node_, XFATag::ui);
}

// For anything but a group this is the node itself, so it is empty for a PDF field. A group
// without fields gives an empty node too, which callers have to test for.
XFANode FieldAdaptor::getFirstField() const
{
    if (!isXFAExclGroup())
        return node_;
    const std::vector<XFANode> members = node_->children().snapshot();
    const auto first = std::ranges::find_if(
        members, [](const XFANode& member) { return IsXFAKindOf(member, classFormField); });
    return first == members.end() ? XFANode{} : *first;
}

// A node that is neither a group nor a field, and an adaptor without either, end up as unknown.
FieldAdaptor::Kind FieldAdaptor::getKind() const
{
    if (field_)
        return kindOfField(*field_);
    if (isXFAExclGroup())
        return Kind::exclusionGroup;
    return isXFAField() ? kindOfWidget(getWidget(), node_) : Kind::unknown;
}

FieldAdaptor::Kind FieldAdaptor::getDetailedKind() const
{
    const Kind kind = getKind();
    if (field_ || kind != Kind::dateTime)
        return kind;
    // One widget serves dates, times and both together, so the element inside the value tells them
    // apart. PDF fields never come here and stay dateTime.
    switch (GetXFATag(GetXFAChoice(node_, XFATag::value))) {
    case XFATag::date:
        return Kind::date;
    case XFATag::time:
        return Kind::time;
    default:
        return kind;
    }
}

FormString FieldAdaptor::getName() const
{
    if (field_)
        return field_->getFullName();
    return node_ ? NewFormStringFromXQString(node_->getSOMExpression()) : FormString{};
}

// For a node only readOnly counts. Protected nodes are turned away in isEditable, through
// isLocked.
bool FieldAdaptor::isReadOnly() const
{
    return field_ ? field_->getFlags() & flagReadOnly
                  : node_ && GetXFAEffectiveAccess(*node_) == XFAAccess::readOnly;
}

bool FieldAdaptor::isCalculated() const
{
    if (field_)
        return HasCalculation(field_->getDict());
    // The value of radio buttons belongs to their group, so a calculation may stand there. The
    // kind radioButton already means that the parent is an exclusion group.
    const XFANode group{node_ && getKind() == Kind::radioButton ? node_->getParent() : nullptr};
    return node_ && (IsXFACalculated(*node_) || (group && IsXFACalculated(*group)));
}

bool FieldAdaptor::isRequired() const
{
    if (field_)
        return IsRequiredField(field_);
    // Only a null test of the level error makes a field required. One that merely warns does not,
    // nor does a field without a validate element.
    XFANodeImpl* validate = PeekXFAPath(node_, {XFATag::validate});
    return validate && validate->getEnum<XFATestLevel>(XFATag::nullTest) == XFATestLevel::error;
}

bool FieldAdaptor::isExported() const
{
    if (field_)
        return !(field_->getFlags() & flagNoExport);
    // A field bound with match none has no data node, so it has nothing to send. Without a bind
    // element the field is bound as usual and counts as exported.
    const XFANode bind = PeekXFAPath(node_, {XFATag::bind});
    return !bind || bind->getEnum<XFAMatch>(XFATag::match) != XFAMatch::none;
}

bool FieldAdaptor::isHidden() const
{
    // Invisible and inactive are other values of presence and give false, so this is not the
    // opposite of isVisible.
    return node_ && node_->getEnum<XFAPresence>(XFATag::presence) == XFAPresence::hidden;
}

bool FieldAdaptor::isMultiline() const
{
    if (field_)
        return field_->getFlags() & flagMultiline;
    const XFANode widget = getWidget();
    // The tag is compared first, which also keeps an empty widget from being asked for its flag.
    return GetXFATag(widget) == XFATag::textEdit && widget->getFlag(XFATag::multiLine);
}

bool FieldAdaptor::isSigned() const
{
    // An XFA signature is signed through the PDF field bound to it, so without such a field the
    // answer is no. It is also no when DigSigHFT is not there.
    const CPDField* field = field_ ? field_ : GetBoundField(node_);
    return field && DigSigHFT
        && DigSigHFT.isSigFieldSigned(field->getDocument(), field->getDict(), nullptr);
}

bool FieldAdaptor::isFilled() const
{
    if (field_) {
        const bool isText = field_->getType() == "Tx"_atom;
        const CosObj value = isText && field_->getFlags() & flagRichText
            ? Cos.getDictEntry(field_->getDict(), "V"_atom)
            : field_->getEntry("V"_atom);
        const CAS::Text text = CAS::Text::fromCosObject(value);
        // The value of a list box with several choices is an array, which may give no text and
        // still is an answer. Off is the state of a button that is not pressed, but in a text
        // field it is a word like any other.
        if ((text.isEmpty() && !IsArray(value)) || (!isText && text.utf8() == "Off"))
            return false;
        // A value equal to the default does not count as filled in, except that a stream is taken
        // as filled without comparing.
        return Cos.getObjectType(value) == CosKind::stream || !HasDefaultValue(*field_);
    }
    return node_ && !IsXFAFieldUnfilled(*node_);
}

bool FieldAdaptor::isVisible(PDDoc document) const
{
    if (field_)
        return isWidgetVisible(document, *field_);
    // Empty for an adaptor without a field and for a group without members. The test below then
    // stops before node_ is used.
    const XFANode field = getFirstField();
    if (!field || node_->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
        || GetXFAEffectivePresence(*node_) != XFAPresence::visible)
        return false;
    // The node may be visible while the widget that mirrors it is hidden, or in a layer that is
    // off. Both must be visible; without a mirror the node decides alone.
    CPDField* mirror = GetBoundField(field);
    return !mirror || isWidgetVisible(document, *mirror);
}

bool FieldAdaptor::isEditable(PDDoc document) const
{
    const XFANode field = getFirstField();
    // Where there is a PDF field, its own or the bound one, its first widget gives the whole
    // answer, and without a widget it cannot be edited.
    if (CPDField* own = field_ ? field_ : GetBoundField(field)) {
        const CWidget* widget = own->getWidget(0);
        return widget && IsWidgetInteractive(document, own, widget->getAnnot());
    }
    const piDocumentContext* context = FindDocumentContext(document);
    // Without a PDF field the form must be laid out from its nodes. Both the group and its first
    // field can be locked, so each is asked.
    if (!field || !context || !context->usesZazoFormLayout() || isLocked(field)
        || field->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible
        || (isXFAExclGroup() && isLocked(node_)))
        return false;
    return context->rendering().isDisplayEnabled();
}

int FieldAdaptor::getTabPosition(const std::vector<XFALayoutNode>& shown) const
{
    if (!field_) {
        // A group stands where its first field does. The position is the index in shown, so the
        // caller must pass the layout nodes in tab order.
        const XFANode field = getFirstField();
        const auto found = std::ranges::find_if(
            shown, [&](const XFALayoutNode& node) { return node->getFormNode() == field; });
        return field && found != shown.end() ? static_cast<int>(found - shown.begin()) : -1;
    }
    const CWidget* widget = field_->getWidget(0);
    const int pageIndex = widget ? widget->getPageIndex() : -1;
    if (pageIndex < 0)
        return -1;
    int position = 0;
    // Adds up the annotations of the pages before the widget's own. With 3 and 5 on the first two
    // pages, a widget numbered 1 on the third gets 3 + 5 + 1 = 9. The loop needs no end of its
    // own, as pageIndex is not negative here and is reached.
    for (int i = 0;; ++i) {
        const auto page = HeldPage::own(PDModel.acquirePage(field_->getDocument(), i));
        if (i == pageIndex)
            return position + GetWidgetTabNumber(page.get(), widget->getAnnot());
        position += PDModel.getPageAnnotCount(page.get());
    }
}

namespace {

void setDate(HostTimeRec& time, const LcDate& date)
{
    time.year = static_cast<std::int16_t>(date.getYear());
    time.month = static_cast<std::int16_t>(date.getMonth());
    time.day = static_cast<std::int16_t>(date.getDay());
}

void setClock(HostTimeRec& time, const LcTime& clock)
{
    time.hour = static_cast<std::int16_t>(clock.getHour());
    time.minute = static_cast<std::int16_t>(clock.getMinute());
    time.second = static_cast<std::int16_t>(clock.getSecond());
}

}

bool FieldAdaptor::getDateTimeValue(const CAS::Text& text, HostTimeRec& time) const
{
    if (text.isEmpty())
        return false;
    constexpr std::int16_t noZone = -48;
    // Resets the whole record, so parts that the text does not give are zero. An empty text leaves
    // the caller's record as it was, but a text that cannot be read leaves it reset.
    time = {.zone = noZone};
    if (field_)
        return ParseFieldDateTime(*field_, text, time);
    if (!node_)
        return false;

    const xqLocaleFallbackList locale = node_->resolveLocale();
    const xqString value{text.utf8().c_str()};
    const Kind kind = getDetailedKind();
    // A text with both date and time is taken for any kind of field. One with a date alone is
    // taken only by a date field, and one with a time alone only by a time field: 2024-05-17 gives
    // midnight of that day in a date field and false in a dateTime field.
    if (const auto both = LcDateTime::fromISO(value, locale, locale);
        both.date.isValid() && both.time.isValid()) {
        setDate(time, both.date);
        setClock(time, both.time);
    } else if (const auto date = LcDate::parseISO(value, locale);
               date && kind == Kind::date && !LacksXFADay(*AsXFAField(node_), value)) {
        setDate(time, *date);
    } else if (auto clock = LcTime::parseISO(value, locale); clock && kind == Kind::time) {
        clock->setLocalZone();
        setClock(time, *clock);
        time.year = 1970;
        time.month = time.day = 1;
    } else {
        return false;
    }
    return true;
}

// For a node, only a time can be refused; other texts are stored as they come. For a PDF field the
// result is that of setValueFromText.
bool FieldAdaptor::setValueText(const CAS::Text& text)
{
    if (!field_) {
        if (getDetailedKind() == Kind::time)
            return setTimeValue(text);
        // XFA keeps dates in ISO form, whatever the page shows. D:20240517093000 becomes
        // 2024-05-17 in a date field and 2024-05-17T09:30 in others.
        const char* const format = getDetailedKind() == Kind::date
            ? "AFDate_FormatEx(\"yyyy-mm-dd\");"
            : "AFDate_FormatEx(\"yyyy-mm-ddTHH:MM\");";
        const CAS::Text value
            = isPDFDate(text) ? FormatPDFDateByScript(text, CAS::Text::fromBytes(format)) : text;
        SetXFARawValue(*node_, xqString{value.utf8().c_str()});
        return true;
    }
    if (field_->getType() != "Tx"_atom)
        return false;
    const FieldScripts scripts = LoadFieldScripts(field_);
    // Both must hold: the field formats dates, and the text is a PDF date. Otherwise the text goes
    // in unchanged, so a date already written out is not converted again.
    const bool isDate = scripts.category == "Date"_atom && isPDFDate(text);
    const CAS::Text value = isDate ? FormatPDFDateByScript(text, scripts.format) : text;
    return field_->setValueFromText(value.handle());
}

bool FieldAdaptor::setTimeValue(const CAS::Text& text)
{
    HostTimeRec time;
    if (field_ || !node_ || !ParseTimeText(text, time))
        return false;
    // Seconds are left out when they are zero: half past nine is stored as 09:30, and five seconds
    // later as 09:30:05.
    const std::string value = time.second
        ? FormatString("%02d:%02d:%02d", time.hour, time.minute, time.second)
        : FormatString("%02d:%02d", time.hour, time.minute);
    SetXFARawValue(*node_, xqString{value.c_str()});
    return true;
}

bool VisitDocumentFields(PDDoc document, const std::function<bool(const FieldAdaptor&)>& routine)
{
    // With an XFA form only its nodes are visited, not the PDF fields beside them. If its model is
    // not there yet, nothing is visited and the answer is true.
    if (piDocumentContext* form = FindDocumentContext(document)) {
        const XFANode model = form->getFormModel();
        return !model || VisitFormFields(model, [&](XFANodeImpl& field) {
            return routine(FieldAdaptor{XFANode{&field}});
        });
    }
    // Looking at a document gives it no form.
    CPDFieldTree* tree = GetAllFields(document, IsDict(GetFormDict(PDModel.getCosDoc(document))));
    // Keeps the last answer of the routine, which also ends the walk when it is false. A document
    // without fields gives true.
    bool isDone = true;
    if (tree)
        tree->forEachField(
            true, [&](CPDField* field) { return isDone = routine(FieldAdaptor{*field}); });
    return isDone;
}
