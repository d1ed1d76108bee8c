/*
 * Reads and writes what a field has beside its value: flags, texts, trigger actions and its place
 * in the calculation order. getProperties gathers these and the value into a CAgg, and
 * setProperties writes such a CAgg to the same or another field, so what one leaves out must mean
 * to the other that it is to be cleared. Flags live in two entries, `Ff` and a bit of `MEOptions`,
 * which GetStoredFieldFlags joins and setFlags keeps alike. Setters may run scripts that delete
 * the field, hence the FieldGuard in setProperties.
 */
#include "forms/fields/base/field.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/stored_flags.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <optional>

namespace {

// Has a page view draw once for all the changes within its scope.
class ViewChange {
public:
    explicit ViewChange(PDDoc document)
    {
        // A document without a view leaves pageView_ null, and then neither begin nor end is
        // called.
        if (ViewDoc view = PeluView.findViewDoc(document))
            pageView_ = PeluView.getPageView(view);
        if (pageView_)
            PeluView.beginPageViewChange(pageView_);
    }
    ~ViewChange()
    {
        if (pageView_)
            PeluView.endPageViewChange(pageView_);
    }
    // A copy would end the same change a second time.
    ViewChange(const ViewChange&) = delete;
    ViewChange& operator=(const ViewChange&) = delete;

private:
    PageView pageView_ = nullptr;
};

constexpr std::uint32_t rightToLeftOption = 1; // of MEOptions

FormString textOf(CosObj entry, FormString::Kind kind)
{
    FormString text("", FormString::pdfDocEncoding);
    // An entry of any other kind, such as a number in a damaged file, reads as empty text.
    if (Cos.getObjectType(entry) == CosKind::string)
        text = FormString::fromCosObj(entry);
    return text.storedAs(kind);
}

CAgg valueOf(const CAgg& properties, Atom key)
{
    // A missing key gives an empty CAgg. Thus setProperties clears a tooltip that the properties
    // don't name, instead of keeping the old one.
    const CAgg* value = properties.find(key);
    return value ? *value : CAgg{};
}

void moveInCalcOrder(CPDField& field, std::int32_t place)
{
    CalcOrderList& order = GetCalcOrderList(field.getDocument());
    const std::int32_t present = order.indexOfName(field.getFullName());
    if (place < 0 || place == present)
        return;
    // Taken out first, or the field would stand in the list twice. `place` therefore counts in the
    // list without the field: moved from 1 to 0, it is removed at 1 and inserted before the former
    // first.
    if (present >= 0)
        order.removeAt(present);
    order.insertField(place, &field);
}

// A field that may not lose an action keeps the one it has.
void setTriggerActions(CPDField& field, const CAgg& properties)
{
    PDDoc document = field.getDocument();
    const bool mayRemove
        = PDModel.checkDocPermission(document, permissionDocument, modifyOperation, nullptr) == 0;
    for (int i = firstFieldTrigger; i <= lastFieldTrigger; ++i) {
        const Atom trigger = TriggerAtom(i);
        CAgg copied = valueOf(properties, trigger);
        // An action that is named but can't be pasted goes the same way as a missing one: it is
        // removed if the document's permissions allow that.
        if (properties.hasKey(trigger)
            && PDModel.canPasteAction(document, copied.asActionClipboard())) {
            field.setTriggerAction(
                trigger, PDModel.pasteAction(document, copied.asActionClipboard()));
            // Setting a valid "C" has just added the field to the calculation order, so only now
            // is there a place to correct.
            if (trigger == "C"_atom && properties.hasKey("CO"_atom))
                moveInCalcOrder(field, valueOf(properties, "CO"_atom).asInt());
        } else if (mayRemove) {
            field.setTriggerAction(trigger, PDModel.actionFromCosObj(Cos.getNullObject()));
        }
    }
}

}

CosObj LastingCopy(PDDoc document, CosObj object)
{
    // An indirect object stands on its own and is returned as it is. A direct one is part of the
    // entry that holds it and has to be copied to outlast a change there.
    const DocFlagsGuard copiesDoNotCount{document};
    return Cos.isIndirect(object) ? object
                                  : CopyCosObject(PDModel.getCosDoc(document), object, true, false);
}

std::uint32_t GetStoredFieldFlags(CPDField& field)
{
    // For the form itself the null object stands in as the entry, which gives 0, as does an `Ff`
    // that is no integer. With `Ff` 4098 and `MEOptions` 5, the lowest option bit is set and the
    // result is 0x1002 with flagRightToLeft added.
    const CosObj entry
        = IsNull(field.getDict()) ? field.getDict() : Cos.getDictEntry(field.getDict(), "Ff"_atom);
    std::uint32_t flags = Cos.getObjectType(entry) == CosKind::integer ? Cos.getInteger(entry) : 0;
    if (field.getMEOptions() & rightToLeftOption)
        flags |= flagRightToLeft;
    return flags;
}

std::uint32_t CPDField::getFlags()
{
    // Read-only by a lock is worked out at each call and never stored here. Code that writes flags
    // back has to start from GetStoredFieldFlags, or a passing lock would end up in `Ff`.
    const bool isLocked = IsLockedBySignature(*this) || IsLockedInXFAForm(*this);
    return GetStoredFieldFlags(*this) | (isLocked ? flagReadOnly : 0U);
}

void CPDField::setFlags(std::uint32_t operation, std::uint32_t bits)
{
    const bool isForAnnots = operation == replaceAnnotFlags || operation == addAnnotFlags
        || operation == clearAnnotFlags;
    // Lives until the function returns, so it spans the loops below. Field flags of a single field
    // change without it.
    std::optional<ViewChange> viewChange;
    if (!hasWidgets() || isForAnnots)
        viewChange.emplace(getDocument());
    if (!hasWidgets())
        return forEachTerminal([&](CPDField& field) { field.setFlags(operation, bits); });
    if (isForAnnots)
        return forEachWidget([&](CWidget& widget) { widget.setAnnotFlags(bits, operation); });

    // From here on there is one field with widgets and an operation on its own flags. With 3
    // stored, clearing 2 leaves 1, adding 4 gives 7, and replacing takes the bits as they are.
    const std::uint32_t before = GetStoredFieldFlags(*this);
    const std::uint32_t after = operation == clearFlags ? before & ~bits
        : operation == addFlags                         ? before | bits
                                                        : bits;
    // Flags of 0 are stored as no entry at all, since putting the null object removes the key.
    Cos.putDictEntry(dictionary_, "Ff"_atom,
        after
            ? Cos.newInteger(Cos.getObjectDoc(dictionary_), false, static_cast<std::int32_t>(after))
            : Cos.getNullObject());
    // The option has to follow in both directions: GetStoredFieldFlags adds the flag whenever the
    // option is set, so clearing it in `Ff` alone would have no effect.
    changeMEOptions(rightToLeftOption, after & flagRightToLeft ? addFlags : clearFlags);
    // True only when this call turns the flag on. The present value is then noted for the view
    // under the field's full name.
    if (after & ~before & flagPassword && getType() == "Tx"_atom)
        if (ViewDoc view = PeluView.findViewDoc(getDocument()))
            GetViewDocState(view).madePasswords[getFullName().toText().utf8()]
                = getValueKey(FormString::utf16).toText().utf8();
    // Data and scripts from elsewhere could uncover what was typed into a field for passwords.
    if (before & ~after & flagPassword && getType() == "Tx"_atom) {
        // The typed value gives way to a copy of the default, so `V` and `DV` don't share one
        // object. The rich text must go too, as it holds the same words, and the appearances are
        // drawn anew from what is left.
        StoreFieldValue(dictionary_, "V"_atom,
            CopyCosObject(Cos.getObjectDoc(dictionary_), getDVKey(), true, false));
        Cos.removeDictEntry(dictionary_, "RV"_atom);
        regenerateAppearances({}, false);
    }
    if (after != before)
        forEachWidget(
            [](CWidget& widget) { PDModel.notifyAnnotDidChange(widget.getAnnot(), "F"_atom, 0); });
}

FormString CPDField::getTooltip(FormString::Kind kind)
{
    return textOf(readEntry("TU"_atom), kind);
}

void CPDField::setTooltip(const FormString& text)
{
    // Written to this dictionary even for a group; unlike flags and actions, it isn't passed on to
    // the fields below.
    PutTextEntry(dictionary_, "TU"_atom, text);
    notifyAttributeChanged("TU"_atom);
}

FormString CPDField::getMappingName(FormString::Kind kind)
{
    return textOf(readEntry("TM"_atom), kind);
}

void CPDField::setMappingName(const FormString& text)
{
    PutTextEntry(dictionary_, "TM"_atom, text);
    notifyAttributeChanged("TM"_atom);
}

void CPDField::setTriggerAction(Atom trigger, PDAction action)
{
    if (!hasWidgets())
        return forEachTerminal([&](CPDField& field) { field.setTriggerAction(trigger, action); });
    // Triggers of the field belong in its own dictionary, all others in that of each widget's
    // annotation.
    if (!IsFieldTrigger(trigger))
        return forEachWidget([&](CWidget& widget) {
            SetTriggerAction(widget.getAnnotDict(), trigger, action, true);
        });
    SetTriggerAction(dictionary_, trigger, action, false);
    // The order of calculation follows the "C" action: a valid one enters the field, an invalid
    // one, as setTriggerActions passes to remove it, takes the field out.
    if (trigger == "C"_atom) {
        if (PDModel.isActionValid(action))
            AddFieldToCalcOrder(this);
        else
            RemoveFieldFromCalcOrder(this);
    }
}

void CPDField::getProperties(CAgg& properties)
{
    properties.getEntry("T"_atom) = fullName_;
    properties.getEntry("FT"_atom) = getType();
    // In an XFA form only name, type and value are given, and an empty value is left out.
    if (HasXFAForm(getDocument())) {
        if (FormString value = getValueString(FormString::pdfText); !value.isEmpty())
            properties.getEntry("ValueInCAgg"_atom) = std::move(value);
        return;
    }

    // The stored flags, not getFlags(), so that a lock on this field isn't carried over to
    // another.
    if (const std::uint32_t flags = GetStoredFieldFlags(*this))
        properties.getEntry("Ff"_atom) = static_cast<std::int32_t>(flags);
    if (CosObj defaultValue = getDVKey(); !IsNull(defaultValue))
        properties.getEntry("DV"_atom) = LastingCopy(getDocument(), defaultValue);
    if (FormString tooltip = getTooltip(FormString::pdfText); !tooltip.isEmpty())
        properties.getEntry("TU"_atom) = std::move(tooltip);
    if (FormString name = getMappingName(FormString::pdfText); !name.isEmpty())
        properties.getEntry("TM"_atom) = std::move(name);
    for (int i = firstFieldTrigger; i <= lastFieldTrigger; ++i) {
        const PDAction action = GetTriggerAction(dictionary_, TriggerAtom(i), true);
        if (PDModel.isActionValid(action) && PDModel.canCopyAction(action))
            properties.getEntry(TriggerAtom(i)).asActionClipboard() = PDModel.copyAction(action);
    }
    if (const std::int32_t place = GetCalcOrderList(getDocument()).indexOfName(fullName_);
        place >= 0)
        properties.getEntry("CO"_atom) = place;
    // To ask a rich text field for its value may run scripts.
    PDDoc document = getDocument();
    // The document was fetched beforehand because arguments are evaluated in no fixed order, and
    // getDocument() could otherwise run on a field that is already deleted. For the same reason
    // the value comes last. Its key is set even when there is no `V`.
    properties.getEntry("ValueInCAgg"_atom) = LastingCopy(document, getEntry("V"_atom));
}

CPDField* CPDField::setProperties(const CAgg& properties, PDAnnot widget)
{
    const FieldGuard guard{*this};
    PDDoc document = getDocument();
    if (HasXFAForm(document)) {
        // getProperties leaves out an empty value here, so a missing key clears the field.
        setValueText(valueOf(properties, "ValueInCAgg"_atom).asFormString());
        return guard ? this : nullptr;
    }

    if (properties.hasKey("T"_atom)) {
        // With an annotation, only that widget moves, and the rest of the properties go to the
        // field that took it in.
        CPDField* renamed = rename(valueOf(properties, "T"_atom).asFormString(), widget, false);
        if (!renamed)
            return nullptr;
        // The renamed field starts over without an annotation. It already has the name by then, so
        // it goes past this point. When the name was refused, `renamed` is this field and the
        // other properties are still set under the old name.
        if (!guard || renamed != this)
            return renamed->setProperties(properties, nullptr);
    }

    // Each of these may run scripts.
    setFlags(replaceFlags, valueOf(properties, "Ff"_atom).asInt());
    if (!guard)
        return nullptr;
    const CosDoc objects = PDModel.getCosDoc(document);
    Cos.putDictEntry(dictionary_, "DV"_atom, valueOf(properties, "DV"_atom).asCosObj(objects));
    setTooltip(valueOf(properties, "TU"_atom).asFormString());
    if (!guard)
        return nullptr;
    setMappingName(valueOf(properties, "TM"_atom).asFormString());
    if (!guard)
        return nullptr;
    setTriggerActions(*this, properties);
    // Set once more, the same value would be tidied up, and the name of a chosen file dropped.
    if (properties.hasKey("ValueInCAgg"_atom)) {
        const CosObj value = valueOf(properties, "ValueInCAgg"_atom).asCosObj(objects);
        // The flags are already the new ones here. A rich text field is set even with an equal
        // `V`, which holds only the plain text.
        if (!CosObjectsEquivalent(value, readEntry("V"_atom)) || getFlags() & flagRichText)
            setValue(value, "V"_atom);
    }
    return guard ? this : nullptr;
}
