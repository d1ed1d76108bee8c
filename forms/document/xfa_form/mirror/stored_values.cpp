#include "forms/document/xfa_form/mirror/stored_values.h"

#include "forms/document/xfa_form/fdf/xdp_data.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/former_entries.h"
#include "forms/document/xfa_form/mirror/former_revision.h"
#include "forms/document/xfa_form/mirror/misplaced_texts.h"
#include "forms/document/xfa_form/mirror/missing_rows.h"
#include "forms/document/xfa_form/mirror/saved_values.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/typed_elsewhere.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/base/exceptions.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/text/rich_text.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/config/locales/locale_set.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/properties/picture.h"
#include "forms/xfa/template/queries/rich_values.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/file_holes.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/same_entry.h"
#include "system/work_limit.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>

namespace {

// Programs break lines and write blanks in their own ways.
std::string withoutBlanks(std::string_view text)
{
    std::string rest;
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text.substr(i).starts_with("\u00A0"))
            ++i;
        else if (static_cast<unsigned char>(text[i]) > ' ')
            rest += text[i];
    return rest;
}

// What is read of a rich text, whoever has marked it up, or of a plain one.
std::string lettersOf(const xqString& text)
{
    return withoutBlanks(text.view().starts_with('<')
            ? PlainTextFromRichText(NewFormStringFromXQString(text)).toText().utf8()
            : std::string(text.view()));
}

// As people or data write them: "12.500" may be 12500, and only the field's language tells.
bool isSame(XFANodeImpl& node, const xqString& form, const std::string& own)
{
    const std::string text = withoutBlanks(form.view());
    return text == own
        || (!FindAmountMarks(text).open && !FindAmountMarks(own).open
            && IsSameXFAValue(node, xqString(text), xqString(own)));
}

// Whether the picture reads the document's text as the value that the data have.
bool isReadAs(
    XFAFieldImpl& field, XFATag owner, const xqString& ownText, const std::string& ownValue)
{
    auto* picture = castObject<XFAPictureImpl>(PeekXFAPath(&field, {owner, XFATag::picture}));
    if (!picture || picture->getPattern().isEmpty())
        return false;
    const auto read = picture->parseValue(ownText, field.resolveLocale());
    return read.isMatch
        && IsSameXFAValue(field, field.getRawValueText(), xqString(withoutBlanks(read.text.view())))
        && !ownValue.empty();
}

bool isOff(const std::string& state)
{
    return state.empty() || state == "Off";
}

bool isBox(const CPDField& field)
{
    return field.getType() == "CheckBox"_atom || field.getType() == "RadioButton"_atom;
}

// People may type "Off", too.
bool saysNothing(const CPDField& field, const xqString& text)
{
    return isBox(field) ? isOff(std::string(text.view())) : text.isEmpty();
}

// What the field itself says; nothing when nobody has given it a value.
std::optional<xqString> ownTextOf(CPDField& field)
{
    const CosObj value = field.CPDField::getEntry("V"_atom); // a check box without one is off
    if (IsNull(value) || IsDict(value))
        return std::nullopt;
    const xqString text = XQStringFromFormString(GetWholeValue(field));
    if (field.getType() != "Tx"_atom || !(field.getFlags() & flagRichText))
        return text;
    // Who knows no rich text leaves that of before beside the plain one.
    const xqString plain(CAS::Text::fromCosObject(value).utf8());
    return lettersOf(text) == lettersOf(plain) ? text : plain;
}

XFAOverride calculationMode(XFANodeImpl& node)
{
    return node.peekElement(XFATag::calculate)->getEnum<XFAOverride>(XFATag::override);
}

// A form that nobody has saved yet comes with what its template begins with, or with the result of
// its empty fields: no amount, or a text that its maker has calculated.
bool isFromMaker(XFANodeImpl& node, const std::string& own)
{
    XFANodeImpl* const design = GetXFATemplateNode(node);
    if (own.empty() || (design && isSame(node, GetXFARawValueText(*design), own)))
        return true;
    if (std::ranges::any_of(own, isASCIIDigit))
        return !saysAmount(own);
    const auto script = GetScriptInfo(PeekXFAPath(&node, {XFATag::calculate, XFATag::script}));
    return script && script->runAt != XFARunAt::client;
}

// People may correct what the form has calculated there, and another program has let them do so. It
// has also let them fill in what they may not, where it ran no calculation.
bool isCorrected(XFANodeImpl& node, CPDField& field, const XFAFormModelImpl& form)
{
    const XFAOverride mode = calculationMode(node);
    if (mode == XFAOverride::ignore || field.getFlags() & flagReadOnly)
        return false;
    if (HasSavedXFAValue(field))
        return !HoldsSavedXFAValue(field);
    if (mode == XFAOverride::error || IsNull(field.CPDField::getEntry("V"_atom)))
        return false;
    if (const std::optional<bool> isAsSaved = form.state().isAsSaved())
        return *isAsSaved;
    return !isFromMaker(node, withoutBlanks(ownTextOf(field).value_or(xqString()).view()));
}

// Without zeros in front.
std::vector<std::string> numbersIn(std::string_view text)
{
    std::vector<std::string> numbers;
    for (std::size_t end = 0, start = 0;
         (start = text.find_first_of("123456789", end)) != text.npos;) {
        end = std::min(text.find_first_not_of("0123456789", start), text.size());
        numbers.emplace_back(text.substr(start, end - start));
    }
    return numbers;
}

// In any order, as languages have it. The month may be a word, and the year have two digits.
bool mayBeDay(std::string_view text, std::string_view date)
{
    std::vector<std::string> parts = numbersIn(date);
    const auto isPart = [&](const std::string& number) {
        const auto part = std::ranges::find_if(parts, [&](const std::string& each) {
            const bool isYear = each.size() == 4;
            return each == number || (isYear && numbersIn(each.substr(2)) == std::vector{number});
        });
        return part != parts.end() && (parts.erase(part), true);
    };
    return std::ranges::all_of(numbersIn(text), isPart);
}

// Whatever marks it has between its digits.
bool mayBeAmount(std::string text, std::string_view amount)
{
    std::erase_if(text, [](char c) { return c < 0 || c == ' '; });
    return isSameValue(amountIn(text, '.'), amount) || isSameValue(amountIn(text, ','), amount);
}

// A number or date of a form without a language is written in that of whoever saved it last, with
// other signs between the digits, or with the month in words.
bool maySayTheSame(XFANodeImpl& field, const xqString& ownText)
{
    const std::string own(ownText.view());
    const auto mayBeDigit = [](char c) { return isASCIIDigit(c) || c < 0; }; // of any script
    if (std::ranges::none_of(own, mayBeDigit))
        return false;
    for (XFANodeImpl* node = &field; node; node = node->getParent())
        if (node->isPropertySpecified(XFATag::locale))
            return false;
    const xqString value = GetXFARawValueText(field);
    const XFATag widget = GetXFATag(PeekXFAChoice(&field, XFATag::ui));
    return widget == XFATag::numericEdit ? mayBeAmount(own, value.view())
        : widget == XFATag::dateTimeEdit ? mayBeDay(own, value.view())
                                         : false;
}

// Other programs take a date or an amount in any notation.
bool isTypedFor(XFAFieldImpl& field, const xqString& ownText)
{
    const xqString raw = field.getRawValueText();
    if (raw.isEmpty())
        return false;
    return HoldsXFADateOrTime(field) ? ReadXFATypedDate(field, ownText) == raw
                                     : IsXFANumeric(PeekXFAValueContent(field))
            && IsSameXFAValue(field, ReadXFATypedAmount(field, ownText), raw);
}

// A list of which people pick several items shows those that it has, in its own order. Data from
// elsewhere may have others.
bool marksItems(XFAFieldImpl& field, const xqString& ownText)
{
    auto* const chosen = castObject<XFAExDataImpl>(PeekXFAValueContent(field));
    if (!chosen || GetXFATag(PeekXFAWidget(field)) != XFATag::choiceList)
        return false;
    std::set<std::string> known, marked;
    for (const xqString& value : chosen->getValues())
        if (!field.lookupDisplayText(value).isEmpty())
            known.emplace(value.view());
    for (std::size_t position = 0; const auto item = ownText.nextToken("\n"_xq, position);)
        if (!item->isEmpty())
            marked.emplace(item->view());
    return marked == known;
}

bool showsText(XFAFieldImpl& field, const xqString& ownText, const std::string& own)
{
    return isSame(field, field.getFormattedValue(), own) || isSame(field, field.getEditValue(), own)
        || isReadAs(field, XFATag::format, ownText, own)
        || isReadAs(field, XFATag::ui, ownText, own) || maySayTheSame(field, ownText)
        || isTypedFor(field, ownText);
}

bool saysTheSame(XFANodeImpl& node, CPDField& field, const xqString& ownText)
{
    const std::string own = withoutBlanks(ownText.view());
    const xqString raw = GetXFARawValueText(node);
    auto* shown = castObject<XFAFieldImpl>(&node);
    if (isBox(field)) {
        const bool isOn = shown ? shown->isOn() : !raw.isEmpty();
        const bool isOwnOff = isOff(own) || (shown && shown->getOffValue() == ownText);
        return isOwnOff ? !isOn : isSame(node, raw, own); // also where no box stands for that value
    }
    // The data may have plain text for a field of formatted ones.
    const std::optional<xqString> rich = GetRichTextValue(&node);
    if (rich || (field.getType() == "Tx"_atom && field.getFlags() & flagRichText))
        return lettersOf(rich.value_or(raw)) == lettersOf(ownText)
            || isSame(node, raw, lettersOf(ownText));
    if (hasMovedBlanks(raw.view(), ownText.view())
        && !(shown && shown->getFormattedValue() == ownText))
        return false;
    // The field may have been stored by one who showed the text of the data as it is.
    auto* data = castObject<XFADataValueImpl>(GetXFABoundData(&node));
    return isSame(node, raw, own) || (data && isSame(node, data->getValue(), own))
        || (shown && showsText(*shown, ownText, own))
        || (shown && !(own.empty() && HasSavedXFAValue(field)) && marksItems(*shown, ownText));
}

CPDField* findFieldOf(XFANodeImpl& node, PDDoc document, XFAFormModelImpl& form) // or null
{
    CPDFieldTree* const tree = GetAllFields(document, true);
    return tree ? FindFieldByName(tree, NewFormStringFromXQString(node.getSOMExpression(&form)))
                : nullptr;
}

// The data have what somebody has typed in another place that shows them.
bool isShownElsewhere(XFANodeImpl& node, PDDoc document, XFAFormModelImpl& form)
{
    const auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(&node));
    return data && std::ranges::any_of(data->formNodes, [&](XFANodeImpl* other) {
        CPDField* const field = other == &node ? nullptr : findFieldOf(*other, document, form);
        const std::optional<xqString> text = field ? ownTextOf(*field) : std::nullopt;
        return text && !text->isEmpty() && saysTheSame(*other, *field, *text);
    });
}

// The data still say what the field was saved with, whatever others have changed beside that.
bool hasSavedData(XFANodeImpl& node, CPDField& field)
{
    if (!HasSavedXFAValue(field))
        return false;
    const auto wasSavedWith = [&](const xqString& text) {
        return WasSavedWithXFAText(field, std::string(text.view()));
    };
    auto* const shown = castObject<XFAFieldImpl>(&node);
    return wasSavedWith(GetXFARawValueText(node))
        || (shown
            && (wasSavedWith(shown->getFormattedValue()) || wasSavedWith(shown->getEditValue())));
}

// A price that nobody may fill in is not missing, though the data say no more than the template.
bool mayBeFilled(XFANodeImpl& node)
{
    return IsXFAFieldUnfilled(node)
        && (GetXFARawValueText(node).isEmpty() || GetXFAEffectiveAccess(node) == XFAAccess::open);
}

// Nobody types there what the data say, or nobody is to read it.
bool saysNothingOfData(CPDField& field)
{
    const Atom type = field.getType();
    return type == "Sig"_atom || type == "Button"_atom || type == "Barcode"_atom
        || (type == "Tx"_atom && field.getFlags() & flagPassword);
}

std::string nameOf(const CPDField& field)
{
    return std::string{XQStringFromFormString(field.getFullName()).view()};
}

// Of a document, which is looked through once at most.
class OtherWriters {
public:
    explicit OtherWriters(PDDoc document)
        : document_{document}
    {
    }
    bool haveSigned()
    {
        if (!haveSigned_)
            haveSigned_ = HasSignedField(document_);
        return *haveSigned_;
    }
    // Browsers write what is typed into the data and the field. Where it is gone from the latter,
    // somebody has emptied that since.
    bool haveEmptied(CPDField& field)
    {
        if (!WasXFAFieldDated(field))
            return false;
        if (!hasDataOfBrowser_)
            hasDataOfBrowser_ = FormerRevision::hasDataOfBrowser(document_);
        return *hasDataOfBrowser_;
    }

private:
    const PDDoc document_;
    std::optional<bool> haveSigned_, hasDataOfBrowser_;
};

void addOwnValue(std::vector<XFAOwnValue>& found, CPDField& field, XFANodeImpl& node,
    XFAFormModelImpl& form, XFAUnboundFields unbound, bool isSigned, OtherWriters& others,
    XFAMisplacedTexts& misplaced)
{
    if (saysNothingOfData(field) || !XFADataBinding::of(&node))
        return;
    const bool corrects = !isSigned && IsXFACalculated(node);
    if (corrects && !isCorrected(node, field, form))
        return;
    const bool isBound = HasXFAFieldData(node);
    if (!isBound && !isSigned && unbound == XFAUnboundFields::leftOut)
        return;
    const std::optional<bool> isAsSaved = form.state().isAsSaved();
    // The data of before said that, and those of now replace it, unless somebody has signed it.
    // Behind a signature nothing is noted, and somebody may have put back what the data of this
    // program no longer say.
    const bool isOfFormerData = isBound && !isSigned && HoldsSavedXFAValue(field);
    const bool mayBeLost = isBound && !isSigned && isAsSaved != true;
    if (isOfFormerData && !mayBeLost && !others.haveSigned())
        return;
    std::optional<xqString> own = ownTextOf(field);
    const auto finding
        = mayBeLost ? misplaced.findTextOfOther(node) : XFAMisplacedTexts::Finding::none;
    const bool hasTextOfOther = finding > XFAMisplacedTexts::Finding::unlikely;
    const bool isLost = hasTextOfOther
        || (mayBeLost && misplaced.isInLostGroup(nameOf(field)) && IsXFAFieldUnfilled(node));
    if (isOfFormerData && !isLost && !others.haveSigned()) {
        if (finding != XFAMisplacedTexts::Finding::none && !saysNothing(field, *own)
            && !saysTheSame(node, field, *own))
            found.push_back({.field = field.getFullName().toText(),
                .value = NewASTextFromXQString(*own),
                .isDisputed = true});
        return;
    }
    // What nobody has filled in is saved as an empty text, and may have got data since.
    if (own && own->isEmpty() && !corrects && !isLost && !HasSavedXFAValue(field)
        && (isBound ? isAsSaved == false : isAsSaved != true) && !others.haveEmptied(field))
        own.reset();
    const bool isRestored = isLost && (isOfFormerData || !own);
    if (!own && hasTextOfOther) // the document has never said it
        own = misplaced.getTextBefore(node);
    const bool isCutOff = PDModel.getDocFlags(field.getDocument()) & docHasHoles;
    if (!own && !isCutOff
        && (isAsSaved == true ? isBound || !IsXFAFieldUnfilled(node) : hasSavedData(node, field)))
        own.emplace();
    if (own && !saysTheSame(node, field, *own)
        && !(!isLost && (own->isEmpty() ? !HasSavedXFAValue(field) : isOfFormerData)
            && isShownElsewhere(node, field.getDocument(), form)))
        found.push_back({field.getFullName().toText(), NewASTextFromXQString(*own),
            !isBound || corrects || isLost || (!saysNothing(field, *own) && mayBeFilled(node)),
            corrects && calculationMode(node) != XFAOverride::error, isSigned,
            isOfFormerData && !isLost && isAsSaved != true, isRestored,
            finding == XFAMisplacedTexts::Finding::likely});
}

using ValuesByField = std::map<std::string, XFAOwnValue>;

void dropFilledInSince(ValuesByField& asSigned, PDDoc signedForm, const XFAFormNodes& nodes)
{
    XFAStoredValues stored(signedForm);
    XFAFormModelImpl* const form = stored.merge();
    if (!form)
        return;
    const XFAFormNodes signedNodes{*form};
    std::erase_if(asSigned, [&](const auto& own) {
        const XFANode now = nodes.find(own.first), then = signedNodes.find(own.first);
        return now && then && !IsXFACalculated(*now)
            && GetXFARawValueText(*now) != GetXFARawValueText(*then);
    });
}

// A box that is off says so in its own word only where its form is open.
bool isSameAnswer(XFANodeImpl* node, const std::string& one, const std::string& other)
{
    auto* const box = castObject<XFAFieldImpl>(node);
    const std::optional<xqString> off = box ? box->getOffValue() : std::nullopt;
    const auto isOffState
        = [&](const std::string& state) { return isOff(state) || state == off->view(); };
    return one == other || (off && isOffState(one) && isOffState(other));
}

// Nobody wants other values than those that somebody has signed, whatever the data said then. What
// others have written behind the signature gives way to them, but for gaps that nothing locks.
// Where the data have changed since, somebody has filled in the signed form.
std::vector<XFAOwnValue> countSigned(PDDoc document, const XFAFormNodes& nodes,
    const std::function<std::vector<XFAOwnValue>(PDDoc revision)>& find)
{
    std::vector<XFAOwnValue> found = find(document);
    const auto mayGiveWay
        = [](const XFAOwnValue& own) { return own.isSigned || own.isAsSaved || !own.fillsGap; };
    if (std::ranges::none_of(found, mayGiveWay))
        return found;
    const SignedRevision signedForm(document);
    if (!signedForm.get()) {
        std::erase_if(found, &XFAOwnValue::isAsSaved);
        return found;
    }
    ValuesByField asSigned;
    for (XFAOwnValue& own : find(signedForm.get())) {
        own.fillsGap = true;
        asSigned.emplace(own.field.utf8(), own);
    }
    if (signedForm.get() != document && !asSigned.empty())
        dropFilledInSince(asSigned, signedForm.get(), nodes);
    std::vector<XFAOwnValue> values;
    for (XFAOwnValue& own : found) {
        const auto before = asSigned.find(own.field.utf8());
        const bool wasSigned = before != asSigned.end();
        if (own.isAsSaved && !wasSigned) // the data have changed since
            continue;
        const bool isAsSigned = wasSigned
            && isSameAnswer(
                nodes.find(own.field.utf8()).get(), before->second.value.utf8(), own.value.utf8());
        if (mayGiveWay(own) && !isAsSigned) {
            if (wasSigned)
                values.push_back(before->second);
            own.isSigned = false;
        } else
            own.fillsGap = true;
        values.push_back(own);
    }
    return values;
}

// What totals are made of: an amount, or a choice that has a price.
bool isCounted(XFANodeImpl& node)
{
    const XFATag widget = GetXFATag(PeekXFAWidget(node));
    return !IsXFACalculated(node)
        && (node.getTag() == XFATag::exclGroup || widget == XFATag::checkButton
            || widget == XFATag::choiceList || IsXFANumeric(PeekXFAValueContent(node)));
}

// Who has split or moved an amount has changed one field and filled in another. With half of that,
// the form would have a total that nobody has seen; so all of it counts where the data are still
// those that the fields had. A text that was moved stands in its new place alone.
void followCorrections(std::vector<XFAOwnValue>& values, const XFAFormNodes& nodes,
    const std::function<bool(XFANodeImpl&)>& hasFormerData)
{
    const auto isFilledIn = [&](const XFAOwnValue& own) {
        const XFANode node = own.fillsGap && !own.corrects ? nodes.find(own.field.utf8()) : nullptr;
        return node && !isSameAnswer(node.get(), own.value.utf8(), "");
    };
    const bool isAnyCounted = std::ranges::any_of(values, [&](const XFAOwnValue& own) {
        return isFilledIn(own) && isCounted(*nodes.find(own.field.utf8()));
    });
    std::set<const XFAOwnValue*> moved;
    for (XFAOwnValue& own : values) {
        const XFANode node = own.fillsGap ? nullptr : nodes.find(own.field.utf8());
        if (!node || IsXFACalculated(*node) || GetXFAEffectiveAccess(*node) != XFAAccess::open
            || !hasFormerData(*node))
            continue;
        if (isCounted(*node)) {
            own.fillsGap = isAnyCounted;
            continue;
        }
        if (!own.value.isEmpty())
            continue;
        const auto other = std::ranges::find_if(values, [&](const XFAOwnValue& to) {
            return isFilledIn(to) && !moved.contains(&to)
                && SaysXFAText(*node, xqString(to.value.utf8()));
        });
        if (other != values.end()) {
            moved.insert(&*other);
            own.fillsGap = true;
        }
    }
}

// Somebody has put values into the data that no field of the document says, nor misplaced ones.
bool haveOthersFilledData(
    CPDFieldTree& tree, const XFAFormNodes& nodes, XFAMisplacedTexts& misplaced)
{
    return !tree.forEachField(true, [&](CPDField* field) {
        const XFANode node = nodes.find(nameOf(*field));
        return !node || IsXFACalculated(*node) || IsXFAFieldUnfilled(*node)
            || !saysNothing(*field, ownTextOf(*field).value_or(xqString()))
            || misplaced.findTextOfOther(*node) != XFAMisplacedTexts::Finding::none;
    });
}

// "name" of "form[0].person[1].name[0]".
std::string_view lastNameOf(std::string_view expression)
{
    const std::size_t before = expression.rfind("].");
    const std::size_t start = before == expression.npos ? 0 : before + 2;
    return expression.substr(start, expression.rfind('[') - start);
}

// Without the mark of a browser, nothing tells in a form that nobody has saved here whether a
// server has put the same text there by chance; so these data must have nothing else, and what was
// typed no place by its name.
XFAMisplacedTexts findMisplacedTexts(PDDoc document, XFAFormModelImpl& form)
{
    XFAMisplacedTexts misplaced;
    CPDFieldTree* const tree = GetAllFields(document, true);
    const std::optional<bool> isAsSaved = form.state().isAsSaved();
    if (!tree || isAsSaved == true)
        return misplaced;
    const bool isCertain = isAsSaved.has_value() || FormerRevision::hasDataOfBrowser(document);
    const XFAFormNodes nodes{form};
    const XFADataPlaces places{form};
    tree->forEachField(true, [&](CPDField* field) {
        std::optional<xqString> own = saysNothingOfData(*field) ? std::nullopt : ownTextOf(*field);
        if (!own)
            return true;
        if (isBox(*field)
            && isOff(CAS::Text::fromCosObject(field->CPDField::getEntry("V"_atom)).utf8()))
            own.emplace();
        // Who empties what was empty leaves no trace in the field.
        const bool isTyped
            = !HoldsSavedXFAValue(*field) && !(own->isEmpty() && !HasSavedXFAValue(*field));
        if (!isTyped && (!own->isEmpty() || !isAsSaved))
            return true;
        const std::string name = nameOf(*field);
        const XFANode node = nodes.find(name);
        if (!isCertain
            && !(node && IsXFAFieldUnfilled(*node) && !IsInXFARow(*node)
                && form.merge().getBindMatch(*node) == XFAMatch::dataRef))
            return true;
        auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(node.get()));
        XFANodeImpl* const place = places.find(name);
        if (place && place != data && (own->isEmpty() || !data || data->getValue() != *own))
            misplaced.note(*place, name, *own, isTyped);
        // Where the field is called as its group is, the merge may have found the text.
        const std::string full = WithoutNamelessSubforms(name);
        if (const std::string group = full.substr(0, full.rfind("].") + 1);
            isTyped && lastNameOf(group) == lastNameOf(full))
            misplaced.noteLostGroup(group);
        return true;
    });
    if (!isCertain && haveOthersFilledData(*tree, nodes, misplaced))
        return {};
    misplaced.findLostGroups(form);
    return misplaced;
}

// Somebody has put data into a saved form that no field says, where nobody looks for those of
// another field: a server that knows what they are bound to.
bool haveDataOfServer(
    PDDoc document, XFAFormModelImpl& form, const XFAFormNodes& nodes, XFAMisplacedTexts& misplaced)
{
    return std::ranges::any_of(nodes.getFields(), [&](const XFANode& node) {
        if (!GetXFABoundData(node.get()) || IsXFACalculated(*node)
            || misplaced.isPlaceOfOther(*node))
            return false;
        CPDField* const field = findFieldOf(*node, document, form);
        const std::optional<xqString> own = field && !saysNothingOfData(*field) && !isBox(*field)
            ? ownTextOf(*field)
            : std::nullopt;
        return own && (HoldsSavedXFAValue(*field) || own->isEmpty())
            && !misplaced.isInLostGroup(nameOf(*field)) && !hasSavedData(*node, *field)
            && !saysTheSame(*node, *field, *own);
    });
}

// Pages that stand in the file have places for more rows than the data. What stands there may also
// be what the template begins with, or left over from data that have had more of them.
bool isFilledWithoutRow(CPDField& field, XFAFormModelImpl& form)
{
    const Atom type = field.getType();
    if (type == "Sig"_atom || type == "Button"_atom || type == "Barcode"_atom
        || field.getFlags() & flagReadOnly
        || (type == "Tx"_atom && field.getFlags() & flagPassword))
        return false;
    const std::optional<xqString> own = ownTextOf(field);
    if (!own || saysNothing(field, *own))
        return false;
    XFANodeImpl* const design = FindXFADesign(form, nameOf(field));
    return design && !IsXFACalculated(*design) && !saysTheSame(*design, field, *own);
}

// Where another program has put rows into the data of a saved form, or taken some out. What is in
// no data there still stands in the document's fields, beside those of other rows.
class LostRows {
public:
    explicit LostRows(XFAFormModelImpl& form)
        : form_{form}
    {
        const XFANode outdated = form.state().outdatedForm;
        XFANodeImpl* const root = outdated ? form.getFormRoot() : nullptr;
        if (!root)
            return;
        const std::string path{root->getSOMExpression(&form).view()};
        ForEachFormerXFAPart(
            *root, *outdated, [](XFANodeImpl&, XFANodeImpl&) {},
            [&](XFANodeImpl& row) {
                names_.insert(WithoutNamelessSubforms(
                    path + '.' + std::string{row.getSOMExpression(outdated.get()).view()}));
            });
    }

    bool had(const std::string& field) const
    {
        if (names_.empty())
            return false;
        const std::string name = WithoutNamelessSubforms(field);
        bool isInRow = false;
        for (std::size_t end = name.find("]."); end != name.npos && !isInRow;
             end = name.find("].", end + 1))
            isInRow = names_.contains(name.substr(0, end + 1));
        XFANodeImpl* const design = isInRow ? FindXFADesign(form_, field) : nullptr;
        return design && form_.merge().getBindMatch(*design) == XFAMatch::none;
    }

private:
    XFAFormModelImpl& form_;
    std::set<std::string> names_;
};

void makeFilledRows(PDDoc document, XFAFormModelImpl& form, const XFAMisplacedTexts& misplaced,
    const LostRows& lostRows)
{
    CPDFieldTree* const tree = GetAllFields(document, true);
    if (!tree)
        return;
    const XFAFormNodes nodes{form};
    std::vector<CPDField*> withoutRow;
    bool isAnyNoted = false;
    tree->forEachField(true, [&](CPDField* field) {
        isAnyNoted |= HasSavedXFAValue(*field);
        const std::string name = nameOf(*field);
        if (!nodes.find(name) && !lostRows.had(name)
            && (misplaced.isInLostGroup(name) || !HoldsSavedXFAValue(*field))
            && isFilledWithoutRow(*field, form))
            withoutRow.push_back(field);
        return true;
    });
    // Where others have changed the data, only those notes tell what was there before.
    if (isAnyNoted || form.state().isAsSaved() != false)
        for (const CPDField* field : withoutRow)
            MakeMissingRows(form, *field);
}

}

XFANodeImpl* FindXFADesign(XFAFormModelImpl& form, std::string_view name)
{
    XFANodeImpl* const root = form.getFormRoot();
    XFANodeImpl* design = root ? GetXFATemplateNode(*root) : nullptr;
    for (std::size_t end = name.find("]."); design && end != name.npos; end = name.find("].")) {
        name.remove_prefix(end + 2);
        const xqString step(std::string(name.substr(0, name.rfind('[', name.find("].")))));
        const auto& parts = design->children();
        const auto part = std::ranges::find_if(parts, [&](XFANodeImpl* child) {
            return child->isContainer() && EscapeSOMDots(child->getSOMName()) == step;
        });
        design = part != parts.end() ? *part : nullptr;
    }
    return design;
}

XFAStoredValues::XFAStoredValues(PDDoc document)
    : piCosDocument{PDModel.getCosDoc(document)}
    , document_{document}
{
    if ((storedXDP = ParseStoredXDP(PDModel.getCosDoc(document))))
        hadReferences_ = DropReferences(*storedXDP);
    loadPackets();
}

void XFAStoredValues::resetModels()
{
    piCosDocument::resetModels();
    getAppModel()->addFactory(NewXFALocaleSetModelFactory());
}

XFADataModelImpl* XFAStoredValues::getData() const
{
    return getAppModel() ? GetXFADataModel(*getAppModel()) : nullptr;
}

XFAFormModelImpl* XFAStoredValues::merge()
{
    XFAFormModelImpl* form = GetXFAFormModel(getAppModel(), true);
    if (!form || isMerged_)
        return form;
    const os::WorkLimit limit;
    try {
        if (!configLocale.isEmpty())
            form->settings.rootLocale = configLocale;
        if (!hadReferences_) // without them, no form is as it was saved
            form->settings.digestService = &digests_;
        form->doMerge({.runsInitialize = false});
        CompleteShortXFAValues(*form, document_);
        isMerged_ = true;
    } catch (const xqException&) {
    } catch (const std::bad_alloc&) {
    }
    return isMerged_ ? form : nullptr;
}

std::vector<XFAOwnValue> XFAStoredValues::findOwnValues()
{
    XFAFormModelImpl* form = merge();
    if (!form)
        return {};
    if (!std::exchange(hasPages_, true))
        makePages(*form);
    std::vector<XFAOwnValue> values = FindXFAOwnValues(document_, *form);
    LeaveOutXFATotalsOfOthers(values);
    return values;
}

bool XFAStoredValues::wereFilledInElsewhere()
{
    const XFAFormModelImpl* const form = merge();
    return form
        && (hadReferences_ || form->state().isAsSaved() != true
            || std::ranges::any_of(findOwnValues(), &XFAOwnValue::fillsGap));
}

bool XFAStoredValues::hasAnswers()
{
    XFAFormModelImpl* const form = merge();
    return form
        && (!findOwnValues().empty()
            || std::ranges::any_of(XFAFormNodes{*form}.getFields(), [](const XFANode& field) {
                   return !IsXFAFieldUnfilled(*field) && !IsXFACalculated(*field)
                       && GetXFAEffectiveAccess(*field) == XFAAccess::open
                       && GetXFAEffectivePresence(*field) == XFAPresence::visible;
               }));
}

// Those that the document's fields stand on. Nothing is laid out.
void XFAStoredValues::makePages(XFAFormModelImpl& form)
{
    XFANodeImpl* const root = form.getFormRoot();
    CPDFieldTree* const fields = GetAllFields(document_, true);
    if (!root || !fields)
        return;
    const std::string start = std::string(root->getSOMExpression(&form).view()) + '.';
    std::set<std::string> made;
    fields->forEachField(true, [&](CPDField* field) {
        const std::string name = nameOf(*field);
        XFANodeImpl* design = name.starts_with(start) ? GetXFATemplateNode(*root) : nullptr;
        for (std::size_t at = start.size(), end = 0; design; at = end + 2) {
            end = name.find("].", at);
            const std::string step = name.substr(at, name.find('[', at) - at);
            const auto& parts = design->children();
            const auto part = std::ranges::find_if(parts, [&](XFANodeImpl* child) {
                return (child->getTag() == XFATag::pageSet || child->getTag() == XFATag::pageArea)
                    && EscapeSOMDots(child->getSOMName()) == xqString(step);
            });
            design = end != name.npos && part != parts.end() ? *part : nullptr;
            if (!design || !made.insert(name.substr(0, end)).second)
                continue;
            if (auto* const pageArea = castObject<XFAPageAreaImpl>(design))
                form.createPageArea(*pageArea);
            else
                form.createPageSet(static_cast<XFAPageSetImpl&>(*design));
        }
        return true;
    });
}

bool SaysXFAValue(CPDField& field, XFANodeImpl& node)
{
    const std::optional<xqString> own = ownTextOf(field);
    return !own || saysTheSame(node, field, *own);
}

bool SaysXFAText(XFANodeImpl& node, const xqString& text)
{
    const std::string own = withoutBlanks(text.view());
    auto* const field = castObject<XFAFieldImpl>(&node);
    return isSame(node, GetXFARawValueText(node), own) || (field && showsText(*field, text, own));
}

std::optional<bool> IsXFADataTypedElsewhere(
    PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node)
{
    auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(&node));
    CPDField* const field = findFieldOf(node, document, form);
    if (!field || !data)
        return std::nullopt;
    return !HoldsSavedXFAValue(*field) && ownTextOf(*field) == data->getValue();
}

bool IsXFADataAsSaved(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node)
{
    CPDField* const field = findFieldOf(node, document, form);
    if (!field)
        return false;
    if (!HasSavedXFAValue(*field))
        return GetXFARawValueText(node).isEmpty();
    return hasSavedData(node, *field)
        || (HoldsSavedXFAValue(*field) && SaysXFAValue(*field, node)); // a box that is off
}

bool MayCorrectXFAResult(XFANodeImpl& node)
{
    if (!IsXFACalculated(node) || GetXFAEffectiveAccess(node) != XFAAccess::open)
        return false;
    const XFAOverride mode = calculationMode(node);
    return mode != XFAOverride::error && mode != XFAOverride::ignore;
}

bool IsXFAResultCorrectedElsewhere(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node)
{
    if (!IsXFACalculated(node) || !GetXFABoundData(&node)
        || calculationMode(node) == XFAOverride::error)
        return false;
    CPDField* const field = findFieldOf(node, document, form);
    return field && HasSavedXFAValue(*field) && isCorrected(node, *field, form)
        && IsXFADataTypedElsewhere(document, form, node) == true;
}

xqString FindXFAResultTypedElsewhere(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node)
{
    CPDField* const field = findFieldOf(node, document, form);
    const xqString own = field ? ownTextOf(*field).value_or(xqString()) : xqString();
    if (own.isEmpty() || HoldsSavedXFAValue(*field))
        return {};
    const std::optional<bool> isAsSaved = form.state().isAsSaved();
    // The maker of a new form has left his own results there.
    const bool isOfPerson = HasSavedXFAValue(*field)
        || (isAsSaved && (*isAsSaved || WasXFAFieldDated(*field)) && !HasXFAFieldData(node)
            && !SaysXFAValue(*field, node))
        || (!isAsSaved && IsXFANumeric(PeekXFAValueContent(node))
            && GetXFARawValueText(node).isEmpty() && !isFromMaker(node, withoutBlanks(own.view())));
    return isOfPerson ? own : xqString();
}

bool IsXFAResultChangedInData(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node)
{
    if (form.state().isAsSaved() != false || !IsXFACalculated(node) || !GetXFABoundData(&node)
        || GetXFARawValueText(node).isEmpty())
        return false;
    CPDField* const field = findFieldOf(node, document, form);
    return field && HoldsSavedXFAValue(*field) && !IsXFADataAsSaved(document, form, node);
}

bool IsOnXFAPageArea(const XFANodeImpl& node)
{
    const XFANodeImpl* around = &node;
    while (around && around->getTag() != XFATag::pageArea)
        around = around->getParent();
    return around;
}

bool IsInXFARow(XFANodeImpl& field)
{
    for (XFANodeImpl* node = field.getParent(); node; node = node->getParent())
        if (const XFAInstance* instance = XFAInstance::of(node);
            instance && instance->getManager() && instance->getManager()->getMax() != 1)
            return true;
    return false;
}

std::vector<XFAOwnValue> FindXFAOwnValues(PDDoc document, XFAFormModelImpl& form,
    XFAUnboundFields unbound, const std::unordered_set<const XFANodeImpl*>& locked)
{
    XFAMisplacedTexts misplaced = findMisplacedTexts(document, form);
    const LostRows lostRows{form};
    makeFilledRows(document, form, misplaced, lostRows);
    std::optional<XFATypedElsewhere> typed; // which reads the file as it was before
    const auto typedElsewhere = [&]() -> const XFATypedElsewhere& {
        return typed ? *typed : typed.emplace(document, form);
    };
    const XFAFormNodes nodes{form};
    misplaced.isAsStored = [&](XFANodeImpl& node) {
        if (!form.state().isAsSaved())
            return typedElsewhere().hasDataOfOthers(node);
        CPDField* const field = findFieldOf(node, document, form);
        return field && hasSavedData(node, *field);
    };
    using Writer = XFAMisplacedTexts::Writer;
    std::optional<Writer> writer;
    misplaced.findWriter = [&] {
        if (!writer)
            writer = !form.state().isAsSaved() || haveDataOfServer(document, form, nodes, misplaced)
                ? Writer::server
                : FormerRevision::hasDataOfBrowser(document) ? Writer::browser
                                                             : Writer::unknown;
        return *writer;
    };
    misplaced.getTextBefore = [&](XFANodeImpl& node) {
        const xqString value = typedElsewhere().getDataBefore(node);
        auto* const field = castObject<XFAFieldImpl>(&node);
        const XFATag widget = GetXFATag(PeekXFAWidget(node));
        const bool isChosen = widget == XFATag::choiceList || widget == XFATag::checkButton;
        return field && !isChosen ? ShowXFAValue(*field, value) : value;
    };
    std::vector<XFAOwnValue> values = countSigned(document, nodes, [&](PDDoc revision) {
        std::vector<XFAOwnValue> found;
        OtherWriters others{revision};
        if (CPDFieldTree* const tree = GetAllFields(revision, true))
            tree->forEachField(true, [&](CPDField* field) {
                if (const XFANode node = nodes.find(nameOf(*field));
                    node && !lostRows.had(nameOf(*field)))
                    addOwnValue(found, *field, *node, form, unbound, locked.contains(node.get()),
                        others, misplaced);
                return true;
            });
        for (XFAOwnValue& own : found) // it may stand in the data of a later field
            if (misplaced.isFound(own.field.utf8()) && !std::exchange(own.fillsGap, true))
                if (const XFANode node = nodes.find(own.field.utf8()); node && !own.isAsSaved)
                    own.isDisputed |= form.state().isAsSaved() && !misplaced.isAsStored(*node);
        return found;
    });
    if (!std::ranges::all_of(values, &XFAOwnValue::fillsGap) && !HasSignedField(document))
        for (XFAOwnValue& own : values)
            if (const XFANode node = nodes.find(own.field.utf8()); node && !IsXFACalculated(*node))
                if (CPDField* const field = findFieldOf(*node, document, form))
                    own.fillsGap
                        |= WasXFAFieldDated(*field) && typedElsewhere().hasDataOfBrowser(*node);
    if (!HasSignedField(document))
        followCorrections(values, nodes, [&](XFANodeImpl& node) {
            if (form.state().isAsSaved() == true)
                return true;
            CPDField* const field = findFieldOf(node, document, form);
            return field && hasSavedData(node, *field);
        });
    return values;
}

void LeaveOutXFATotalsOfOthers(std::vector<XFAOwnValue>& values)
{
    if (!std::ranges::all_of(values, &XFAOwnValue::fillsGap))
        for (XFAOwnValue& own : values)
            own.fillsGap &= !own.corrects;
}

std::vector<XFAOwnValue> FindXFAOwnValuesOnPage(PDDoc document, XFAFormModelImpl& form,
    XFANodeImpl& pageArea, const std::unordered_set<const XFANodeImpl*>& locked)
{
    const XFAFormNodes nodes{pageArea};
    XFAMisplacedTexts none;
    return countSigned(document, nodes, [&](PDDoc revision) {
        std::vector<XFAOwnValue> found;
        OtherWriters others{revision};
        CPDFieldTree* const tree = GetAllFields(revision, true);
        for (const XFANode& node : nodes.getFields()) {
            const FormString name = NewFormStringFromXQString(node->getSOMExpression(&form));
            CPDField* const field = tree ? FindFieldByName(tree, name) : nullptr;
            const auto own = field ? ownTextOf(*field) : std::nullopt;
            // One that was saved empty may show by now what was taken from another field.
            if (field
                && (!HasXFAFieldData(*node) || HasSavedXFAValue(*field)
                    || (own && !isOff(std::string(own->view())))))
                addOwnValue(found, *field, *node, form, XFAUnboundFields::included,
                    locked.contains(node.get()), others, none);
        }
        return found;
    });
}
