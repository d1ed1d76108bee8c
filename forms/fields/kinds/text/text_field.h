#pragma once

#include "forms/fields/base/field.h"
#include "forms/host/values/cab.h"
#include "forms/host/values/text.h"
#include "forms/util/values/cagg.h"
#include "forms/xfa/dom/names/compatibility_flags.h"

// A field of text. A rich text field keeps its text twice, as `RV` with its formatting (XHTML) and
// as plain `V`, and the style that the formatting starts from as `DS`.
class CTextField : public CPDField {
public:
    using CPDField::CPDField;

    void getProperties(CAgg& properties) override;
    CPDField* setProperties(const CAgg& properties, PDAnnot widget) override;
    Atom getType() const override;
    FormString getScriptTypeName() const override;
    // A field that is to select a file from now on loses its value.
    void setFlags(std::uint32_t operation, std::uint32_t bits) override;
    // The value whatever the key: `RV` of a rich text field, `V` of any other.
    CosObj getEntry(Atom key) override;
    bool setValue(CosObj value, Atom key) override;
    // For a rich text field, its rich value with the plain one. Where that is the null object, it
    // is made from the rich value, which may be plain text itself. Other fields take the first.
    bool setValue(CosObj value, CosObj plainValue);
    bool setValueFromText(HostText text) override;
    void setDVKey(CosObj value) override;
    void getDefaultWidgetSize(Fixed& width, Fixed& height) override;
    FormString getDisplayValue(const FormString& value) override;
    void fieldRegistered() override;
    void copyKeysTo(CosObj destination, bool move, bool withName) override;
    void removeKeys(bool withName) override;
    void createWidget(PDAnnot annotation, std::uint32_t index) override;

    // The most characters that a value may have; 0 for any number. A longer default is cut, and so
    // is the value unless it is to stay.
    enum class LongValue { isCut, stays };
    std::uint32_t getMaxLen();
    void setMaxLen(std::uint32_t length, LongValue value = LongValue::isCut);

    // A field that takes the path of a file has no value but one that the user chose: one path is
    // accepted while such an object lives.
    class AcceptFile {
    public:
        explicit AcceptFile(CTextField& field)
            : accepts_(field.acceptsFile_)
        {
            *accepts_ = true;
        }
        ~AcceptFile() { *accepts_ = false; }
        AcceptFile(const AcceptFile&) = delete;
        AcceptFile& operator=(const AcceptFile&) = delete;

    private:
        std::shared_ptr<bool> accepts_; // the field may be deleted meanwhile
    };

    // The path of the chosen file, as long as it is the value; null when there is none or a script
    // has changed it.
    FormString getChosenFile();

    // The formatted text as an array of spans, each a dictionary with its "text" and its style.
    // With a text given, the spans of that text; empty for fields without rich text.
    void getRichValueSpans(CAgg& spans, const FormString& text = {});
    void setRichValueFromSpans(const CAgg& spans);
    bool setRichValueFromText(HostText text); // false also for fields without rich text
    void setRichText(bool on);

    // The default style as text attributes; an empty cabinet when there is none.
    CAS::Cab getDefaultStyle();
    void setDefaultStyleString(const CAS::Text& style);
    void updateDefaultStyle(CWidget* widget = nullptr); // from the look of this widget or the first
    void setDefaultStyleFromCab(const CAS::Cab& style); // and the look of the first widget from it
    // Under way: the widget is not to pass its new look on to the default style.
    static bool isSettingDefaultStyle() { return settingDefaultStyle_; }

    // Whether an XFA form shows the field as a barcode, and of which type.
    bool getXFABarcodeType(CAS::Text* type = nullptr);
    bool isXFAFeatureFlagSet(XFACompatibilityFlag flag);

    // What each widget shows of a text that goes on from one to the next.
    struct Parts;
    std::shared_ptr<Parts> parts;

private:
    bool isRichText() { return getFlags() & flagRichText; }
    void normaliseLineBreaks(FormString& text);
    void syncRichValue();
    void forgetFile();

    std::shared_ptr<bool> acceptsFile_ = std::make_shared<bool>(false);
    FormString chosenFile_;
    bool richValueInStep_ = false; // `RV` was compared with `V`
    // The spans of `RV` as long as it is this object.
    std::unique_ptr<CAgg> spans_;
    CosObj spansSource_ = nullptr;
    static inline bool settingDefaultStyle_ = false;
};

// False for fields of any other kind.
bool IsRichTextField(CPDField& field);

// The plain value `V`, also of a rich text field.
FormString GetPlainValueText(CPDField& field, FormString::Kind kind);

// The value, or a new one with its first characters alone when it has more; 0 keeps all.
CosObj TruncateToMaxLen(CosObj value, std::uint32_t length);
