/*
 * Turns what a form says of a widget into PDF entries. One path sets the annotation's flags from
 * access, presence and print relevance, and hands the read-only and required states back to the
 * caller. The other reads the template's signature filter into a settings object, from which
 * SeedValue builds nested dictionaries that end up in the annotation's SV entry. Entries that need
 * a newer file are checked against the target's version and extension level first; those that
 * don't fit are left out and logged.
 */
#include "forms/document/xfa_output/pdf/entries/field_entries.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/base64.h"
#include "forms/engine/base/messages.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/names/tags.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/security/pseudo_models/signature_pseudo_model.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/signature_demands.h"
#include "pellumo/api/core.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

// Takes the list by value, because takeWord() uses it up. Words are compared whole, so "-print"
// doesn't match "print".
bool hasWord(xqString words, std::initializer_list<std::string_view> wanted)
{
    while (const auto word = words.takeWord())
        if (std::ranges::find(wanted, word->view()) != wanted.end())
            return true;
    return false;
}

// Whose signature locks a field has also signed its widget. The field asks the form whether it is
// locked.
bool isClosedByLockAlone(XFANodeImpl& formNode)
{
    // The template is asked only once the form node denies access. If the template itself leaves
    // the field open, the denial came from elsewhere. Without a template node the answer is false,
    // and the field counts as closed in its own right.
    XFANodeImpl* const design = formNode.isAccessDenied() ? GetXFATemplateNode(formNode) : nullptr;
    return design && GetXFAEffectiveAccess(*design) == XFAAccess::open;
}

// Takes null, so that a missing parent can be passed as it is. Only a null test of level error
// counts; a mere warning leaves the field optional.
bool mustHaveValue(XFANodeImpl* formNode)
{
    XFANodeImpl* const validate = formNode ? formNode->peekElement(XFATag::validate) : nullptr;
    return validate && validate->getEnum<XFATestLevel>(XFATag::nullTest) == XFATestLevel::error;
}

}

// Without a widget the annotation isn't touched and both states stay false. Otherwise the flags
// are built up from zero and set in one call at the end, without a look at those the annotation
// had.
PDFFieldState SetWidgetAnnotFlags(
    PDFRDriverBase& driver, XFALayoutNodeImpl& node, PDAnnot annotation, bool isFrozen)
{
    const XFANode widget = driver.getWidget();
    if (!widget)
        return {};
    XFANodeImpl& formNode = *node.getFormNode();
    const XFATag kind = widget->getTag();
    PDFFieldState state;

    const XFAAccess access = driver.getInheritedAccess().value_or(XFAAccess::open);
    const xqRef<XFABarcodeResolver>& barcodes = driver.getOptions().barcodeResolver;
    // Without a resolver no barcode counts as drawn, and its access alone decides.
    const bool isDrawnBarcode = kind == XFATag::barcode && barcodes
        && !barcodes->isDeviceNativeType(widget->getText(XFATag::type));
    // Access closes the field unless a lock is the sole cause. The other two reasons hold whatever
    // the access is: a drawn barcode is read-only even in an open field, and freezing touches just
    // buttons and check buttons, so a frozen text field can still be open.
    state.isReadOnly = ((access == XFAAccess::protected_ || access == XFAAccess::readOnly)
                           && !isClosedByLockAlone(formNode))
        || isDrawnBarcode || (isFrozen && (kind == XFATag::checkButton || kind == XFATag::button));

    XFANodeImpl* const parent = formNode.getParent();
    // The members of an exclusion group share one value, so a test set on the group makes each of
    // its check buttons required.
    state.isRequired = mustHaveValue(&formNode)
        || (kind == XFATag::checkButton && GetXFATag(parent) == XFATag::exclGroup
            && mustHaveValue(parent));

    std::uint32_t flags = state.isReadOnly ? annotReadOnly : 0u;
    // The layers say so, too, but most viewers don't look for those of fields.
    if (driver.getInheritedPresence().value_or(XFAPresence::visible) != XFAPresence::visible) {
        // A hidden widget prints only if the form has the compatibility flag and also names print
        // in `relevant`. "+print" then gives annotNoView with annotPrint; without the flag the
        // same text gives annotNoView alone.
        const bool isPrinted = formNode.hasCompatibilityFlag(XFACompatibilityFlag::legacyPlusPrint)
            && hasWord(formNode.getText(XFATag::relevant), {"+print", "print"});
        flags |= annotNoView | (isPrinted ? annotPrint : 0u);
    } else if (const auto relevance = GetInheritedPrintRelevance(&formNode);
               relevance != XFAPrintRelevance::shownOnly) {
        // For a visible widget, shownOnly gets neither flag, printedOnly gets both, and any other
        // relevance gets annotPrint alone.
        flags |= annotPrint | (relevance == XFAPrintRelevance::printedOnly ? annotNoView : 0u);
    }
    PDModel.setAnnotFlags(annotation, flags);
    return state;
}

// Signatures

namespace {

// A dictionary while it is filled. Nothing is written for an empty text.
class Entries {
public:
    explicit Entries(CosDoc document)
        : document_(document)
        , object(Cos.newDictionary(document, false, 2))
    {
    }

    void put(Atom key, CosObj value) { Cos.putDictEntry(object, key, value); }
    void putName(Atom key, const xqString& text)
    {
        if (!text.isEmpty())
            put(key, Cos.newNameFromString(document_, false, text.c_str()));
    }
    void putString(Atom key, const xqString& text)
    {
        if (!text.isEmpty())
            put(key, NewStringObject(document_, text.view()));
    }
    // Cos integers are signed here, so a number with its top bit set would come out negative. The
    // flags of this file end at 0x100.
    void putInteger(Atom key, std::uint32_t number)
    {
        put(key, Cos.newInteger(document_, false, static_cast<std::int32_t>(number)));
    }
    // An empty list writes no key at all, and callers rely on that when they set the matching
    // flags. Each item goes in at the current length, which keeps the order of the list.
    template <class Items, class Make> void putArray(Atom key, const Items& items, Make make)
    {
        if (items.empty())
            return;
        const CosObj array = Cos.newArray(document_, false, 3);
        for (const auto& item : items)
            Cos.insertArrayItem(array, Cos.getArrayLength(array), make(item));
        put(key, array);
    }

private:
    CosDoc document_;

public:
    // Only the handle is constant. The dictionary behind it can still be filled after it was put
    // into another one.
    const CosObj object;
};

// Builds one seed value from one filter. The write methods put their entries into value_ or
// certificates_ at once, while flags and version gather in members, because later steps can still
// change them.
class SeedValue {
public:
    SeedValue(XFANodeImpl& widget, PDFSeedValueTarget target, XFASignatureFilter filter)
        : widget_(widget)
        , target_(std::move(target))
        , filter_(std::move(filter))
        , document_(target_.document)
        , value_(document_)
        , certificates_(document_)
        , version_(filter_.version)
    {
        // This flag stands for a version that the form names itself. One that allows() picks later
        // goes into V without it.
        if (version_ != 0)
            flags_ |= versionGiven;
    }

    CosObj make()
    {
        writeSigning();
        writeCertificates();
        writeChanges();
        writeLock();
        writeAppearanceFilter();
        writeCertificateUse();
        // Has to follow all the write methods: writeCertificateUse() still adds bits to
        // certificateFlags_. Both Ff entries are written even when they are zero.
        certificates_.putInteger("Ff"_atom, certificateFlags_);
        value_.put("Cert"_atom, certificates_.object);
        // Still 0 here if the form names no version and no step brought one. A filter with just a
        // time stamp is such a case, as it passes no ownVersion, and V becomes 1.
        value_.put("V"_atom,
            Cos.newFixed(document_, false, PDFRDriverBase::toFixed(version_ != 0 ? version_ : 1)));
        value_.putInteger("Ff"_atom, flags_);
        return value_.object;
    }

private:
    enum Flags : std::uint32_t {
        handler = 0x1,
        encodings = 0x2,
        versionGiven = 0x4,
        reasons = 0x8,
        revocation = 0x20,
        digestMethods = 0x40,
        lockDocument = 0x80,
        appearance = 0x100,
    };
    enum CertificateFlags : std::uint32_t {
        subjects = 0x1,
        issuers = 0x2,
        policies = 0x4,
        subjectNames = 0x8,
        keyUsage = 0x20,
        address = 0x40,
    };

    // The type of the flag picks the overload, and with it the dictionary whose Ff gets the bit.
    // Several values overlap, such as handler and subjects with 0x1, so a flag put into the wrong
    // enumeration would quietly set another meaning.
    void require(bool isRequired, Flags flag)
    {
        if (isRequired)
            flags_ |= flag;
    }
    void require(bool isRequired, CertificateFlags flag)
    {
        if (isRequired)
            certificateFlags_ |= flag;
    }

    // Whether the file may have what the element asks for. The seed value then has that version,
    // unless the form names one.
    bool allows(XFATag tag, std::int32_t version, std::int32_t level = 0, double ownVersion = 0)
    {
        // Versions are in hundredths, so 170 is PDF 1.7. Callers must test that the form asks for
        // the element before they call this, or the log would report demands that nobody made.
        if (target_.version < version || target_.extensionLevel < level) {
            // Takes the tenths out of the number: 160 / 10 is 16, and 16 % 10 gives "1.6". With
            // 170 and level 3 the text is "1.7-ZRVK-3".
            std::string needed = "1." + std::to_string(version / 10 % 10);
            if (level)
                needed += "-ZRVK-" + std::to_string(level);
            log(xqMessage(OutputError::needsNewerPDF, xqString(GetXFATagAtom(tag)))
                    .substituteString(needed));
            return false;
        }
        if (version_ == 0)
            version_ = ownVersion;
        return true;
    }

    auto asName()
    {
        return [this](const xqString& text) {
            return Cos.newNameFromString(document_, false, text.c_str());
        };
    }
    auto asString()
    {
        return [this](const xqString& text) { return NewStringObject(document_, text.view()); };
    }
    // The filter has certificates as Base64 text, while the dictionary gets the decoded bytes.
    auto asCertificate()
    {
        return [this](const xqString& text) {
            return NewStringObject(document_, DecodeBase64(text.view()));
        };
    }

    void writeSigning()
    {
        value_.putName("Filter"_atom, filter_.handler);
        require(filter_.handlerRequired, handler);
        value_.putArray("SubFilter"_atom, filter_.encodings, asName());
        // An empty list leaves no SubFilter, so its flag must stay off as well; otherwise the file
        // would demand a choice from nothing. The other lists follow the same rule.
        require(filter_.encodingsRequired && !filter_.encodings.empty(), encodings);
        // People read the reasons, so they are converted to PDF text, unlike the other strings,
        // which go in with the bytes they have.
        value_.putArray("Reasons"_atom, filter_.reasons, [this](const xqString& text) {
            return NewStringObject(
                document_, NewASTextFromXQString(text).getBytes(CAS::TextFormat::pdf));
        });
        require(filter_.reasonsRequired && !filter_.reasons.empty(), reasons);
        // The flag is set inside the branch, so an entry that the target can't hold isn't marked
        // as required either.
        if (!filter_.digestMethods.empty() && allows(XFATag::digestMethods, 170, 0, 2)) {
            value_.putArray("DigestMethod"_atom, filter_.digestMethods, asName());
            require(filter_.digestMethodsRequired, digestMethods);
        }
        // Either setting is enough. A required stamp without an address gives Ff 1 and no URL; an
        // address alone gives Ff 0 with the URL.
        const bool hasTimeStamp = filter_.timeStampRequired || !filter_.timeStampURL.isEmpty();
        if (hasTimeStamp && allows(XFATag::timeStamp, 160)) {
            Entries stamp(document_);
            stamp.putInteger("Ff"_atom, filter_.timeStampRequired);
            stamp.putString("URL"_atom, filter_.timeStampURL);
            value_.put("TimeStamp"_atom, stamp.object);
        }
        // -1 means that the form says nothing. 0 writes false and 1 writes true, both as a
        // requirement; 2 writes true as a mere wish, without the flag.
        const std::int32_t info = filter_.addRevocationInfo;
        if (info != -1 && allows(XFATag::addRevocationInfo, 170, 0, 2)) {
            value_.put("AddRevInfo"_atom, Cos.newBoolean(document_, false, info != 0));
            require(info != 2, revocation);
        }
    }

    void writeCertificates()
    {
        certificates_.putString("URL"_atom, filter_.certificateURL);
        certificates_.putArray("Subject"_atom, filter_.subjects, asCertificate());
        require(filter_.subjectsRequired && !filter_.subjects.empty(), subjects);
        certificates_.putArray("Issuer"_atom, filter_.issuers, asCertificate());
        require(filter_.issuersRequired && !filter_.issuers.empty(), issuers);
        certificates_.putArray("OID"_atom, filter_.oids, asString());
        require(filter_.oidsRequired && !filter_.oids.empty(), policies);
        if (!filter_.subjectDNs.empty() && allows(XFATag::subjectDNs, 170, 0, 2)) {
            // Each set of names becomes a dictionary of its own in the array. Names with an empty
            // text are dropped by putString().
            certificates_.putArray("SubjectDN"_atom, filter_.subjectDNs, [&](const auto& names) {
                Entries entries(document_);
                for (const auto& [key, text] : names.records())
                    entries.putString(Core.atomFromString(key.c_str()), text);
                return entries.object;
            });
            require(filter_.subjectDNsRequired, subjectNames);
        }
    }

    void writeCertificateUse()
    {
        // One character for each demand: 0 and 1 stand for themselves, anything else becomes X.
        // The demands 1, 0 and seven open ones give "10XXXXXXX". Nine times X demands nothing, so
        // the entry is left out and no newer file is needed.
        std::string usage;
        for (const std::int32_t demand : filter_.keyUsage)
            usage += demand == 0 ? '0' : demand == 1 ? '1' : 'X';
        if (usage != "XXXXXXXXX" && allows(XFATag::keyUsage, 170, 0, 2)) {
            certificates_.putArray("KeyUsage"_atom, std::vector{xqString(usage)}, asString());
            require(filter_.keyUsageRequired, keyUsage);
        }
        // Two values of the form have other names in PDF; the rest pass through unchanged.
        const xqString& policy = filter_.urlType;
        if (!policy.isEmpty() && allows(XFATag::urlPolicy, 170, 0, 2)) {
            require(filter_.urlRequired, address);
            certificates_.putName("URLType"_atom,
                policy == "enrollmentServer"              ? "Browser"_xq
                    : policy == "roamingCredentialServer" ? "ASSP"_xq
                                                          : policy);
        }
    }

    void writeChanges()
    {
        // Tests whether there is a value, not what it is, so a permission of 0 is written too.
        if (filter_.mdpPermissions && allows(XFATag::mdp, 160)) {
            Entries permissions(document_);
            permissions.putInteger("P"_atom, *filter_.mdpPermissions);
            value_.put("MDP"_atom, permissions.object);
        }
    }

    void writeAppearanceFilter()
    {
        if (!filter_.appearanceFilter.isEmpty() && allows(XFATag::appearanceFilter, 170, 3, 3)) {
            value_.putString("AppearanceFilter"_atom, filter_.appearanceFilter);
            require(filter_.appearanceFilterRequired, appearance);
        }
    }

    // From the level that knows it on, it is always there.
    void writeLock()
    {
        // An older target without the setting returns before allows() is called and logs nothing.
        // If the form does have the setting, allows() logs that it is lost.
        const xqString& text = filter_.lockDocument;
        const bool isKnown = target_.version >= 170 && target_.extensionLevel >= 3;
        if ((!isKnown && text.isEmpty()) || !allows(XFATag::lockDocument, 170, 3, 3))
            return;
        require(filter_.lockDocumentRequired, lockDocument);
        // Beyond the clear words for true and false, everything counts as "auto" and is written as
        // false. An empty text and "auto" itself do so silently; any other text, such as "maybe",
        // is logged as replaced.
        const bool locks = text == "1" || text.compareNoCase("true") == 0;
        if (!locks && text != "0" && text.compareNoCase("false") != 0) {
            if (!text.isEmpty() && text.compareNoCase("auto") != 0)
                log(xqMessage(XFAError::valueReplaced, text)
                        .substituteString("lockDocument")
                        .substituteString("false"));
            constexpr XFAVersion firstWithLock = 29;
            XFATemplateModelImpl* const design = GetXFATemplateModel(widget_.getAppModel());
            // For "auto", templates older than version 29 make the entry a requirement even if the
            // filter doesn't.
            require(design && design->getVersion() < firstWithLock, lockDocument);
        }
        value_.putName("LockDocument"_atom, locks ? "true"_xq : "false"_xq);
    }

    void log(const xqMessage& message)
    {
        if (target_.log)
            target_.log(message);
    }

    XFANodeImpl& widget_;
    // Members are initialized in this order, and document_, the dictionaries and version_ read
    // from target_ and filter_. These two must stay ahead of them.
    PDFSeedValueTarget target_;
    XFASignatureFilter filter_;
    CosDoc document_;
    Entries value_, certificates_;
    double version_;
    std::uint32_t flags_ = 0, certificateFlags_ = 0;
};

}

void WriteSignatureSeedValue(PDFRDriverBase& driver, CosObj annotation)
{
    const XFANode widget = driver.getWidget();
    const CosObj value = widget
        ? MakeSignatureSeedValue(*widget,
            {driver.getCosDocument(), driver.getTargetVersion(), driver.getExtensionLevel(),
                [&](const xqMessage& message) { driver.log(message, 3); }})
        : Cos.getNullObject();
    // A widget without demands gets no SV entry at all, rather than one with a null value.
    if (!IsNull(value))
        Cos.putDictEntry(annotation, "SV"_atom, value);
}

CosObj MakeSignatureSeedValue(XFANodeImpl& widget, PDFSeedValueTarget target)
{
    // Two conditions must hold: the widget takes signature demands, and it has a filter element.
    // The filter is only peeked at, so the question itself adds nothing to the form.
    XFANodeImpl* const filter
        = TakesSignatureDemands(widget) ? widget.peekElement(XFATag::filter) : nullptr;
    if (!filter)
        return Cos.getNullObject();
    XFASignatureFilter settings;
    XFASignaturePseudoModelImpl::readSignatureFilter(filter, settings);
    return SeedValue(widget, std::move(target), std::move(settings)).make();
}
