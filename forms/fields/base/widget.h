#pragma once

#include "forms/fields/base/border_style.h"
#include "forms/fields/base/drawn_look.h"
#include "forms/fields/base/text_attributes.h"
#include "forms/fields/support/named_data.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/values/color_spec.h"
#include "pellumo/api/form_flags.h"

namespace CAS {
class Text;
}
class CAgg;
class CPDField;
class WidgetAppearanceContext;

// One widget annotation of a form field. The annotation's dictionary holds nearly all of its state;
// each change of a property is announced through the field as FieldAttributeDidChange.
//
// The field owns its widgets. They may die under any call that runs scripts: who goes on with one
// afterwards asks a WidgetGuard first.
class CWidget {
public:
    CWidget(PDAnnot annotation, std::uint32_t index);
    virtual ~CWidget();
    CWidget(const CWidget&) = delete;
    CWidget& operator=(const CWidget&) = delete;

    virtual CPDField* getField() const = 0;

    // Properties by key, the currency of dialogs, scripts, undo and copying: an absent key is the
    // default.
    virtual void getProperties(CAgg& properties, std::uint64_t forSubclasses = 0);
    virtual void setProperties(const CAgg& properties);

    enum AnnotFlagsOperation : std::uint32_t {
        replaceAnnotFlags = 0,
        addAnnotFlags = 2,
        clearAnnotFlags = 3
    };
    virtual void setAnnotFlags(std::uint32_t bits, std::uint32_t operation);
    virtual void setRect(const FixedRect& rect);
    // Fills the sides that are 0 with the widget's natural ones; false when it has none.
    virtual bool getPreferredSize(Fixed& width, Fixed& height);
    virtual void onRectChanged();
    virtual FormString getTooltip(FormString::Kind kind, bool withGroup = false);
    virtual Atom getHighlightMode();
    virtual void setHighlightMode(Atom mode);
    virtual void getTextAttributes(TextAttributes& attributes);
    virtual void setTextAttributes(const TextAttributes& attributes, std::uint32_t mask);
    virtual void regenerateAppearance();
    // Shows this value, or nothing for null. `keepExisting` leaves appearances alone that the
    // form's author drew, where the type of widget can tell.
    virtual void buildAppearance(const FormString& value, bool keepExisting) = 0;
    // Mode 1 is the normal appearance of the moment.
    virtual CosObj getStateAppearance(std::uint16_t mode) = 0;
    virtual CosObj getHighlightAppearance(
        const ColorSpec* border, const ColorSpec* fill, Atom key, Atom state);
    virtual CosObj getAppearanceEntry(Atom key, Atom state);
    // Background and border without any text, or with `borderOnly` what is drawn over the text.
    virtual CosObj buildFrameAppearance(bool borderOnly);
    virtual bool fitAppearanceToRect();
    // Whether the page shows only a part of the text. A format script may run, which can delete the
    // widget.
    virtual bool isTextCut() { return false; }
    bool wasDrawn() const { return drawnLook_.wasDrawn(); }
    virtual bool wasTextCut() const { return false; } // when it was last drawn or measured, if ever
    virtual void releaseAppearance(CosObj appearance);

    PDAnnot getAnnot() const { return annotation_; }
    CosObj getAnnotDict() const;
    PDDoc getDocument() const;
    std::uint32_t getIndex() const { return index_; }
    void setIndex(std::uint32_t index) { index_ = index; }
    int getPageIndex() const; // -1 when no page holds the annotation
    int getIndexInPage() const;

    std::uint32_t getAnnotFlags() const;
    int getRotation(); // 0 to 359
    void setRotation(int degrees);
    bool getBorderStyle(BorderStyle& border);
    void setBorderStyle(const BorderStyle& border);
    void getBorderColor(ColorSpec& color);
    void setBorderColor(const ColorSpec& color);
    void getBackgroundColor(ColorSpec& color);
    void setBackgroundColor(const ColorSpec& color);
    std::uint32_t getAlignment();
    virtual void setAlignment(std::uint32_t alignment);
    void setNativeZeroDigit(std::uint32_t codePoint);
    std::int32_t getCombCells() const; // for the most characters that the field takes; 0 for any
    bool isRightToLeft();
    void setTriggerAction(int triggerIndex, const CAS::Text& script);
    void setAnnotName(const FormString& name);
    FormString getAnnotName(FormString::Kind kind);

    // Appearance entries. Atom::none stands for no key and no state.
    CosObj getDAEntry(); // always a string that names a font
    // Brings a font into the form's default resources from where else the widget has it. By default
    // that of the default appearance.
    void ensureFontResource(Atom fontResource = Atom::none);
    CosObj getMK(); // the null object when there is none
    CosObj getOrCreateMK();
    CosObj createMK();
    bool hasAppearance(Atom key, Atom state);
    void setAppearance(Atom key, Atom state, CosObj appearance);
    void setNormalAppearance(Atom state, CosObj appearance);
    CosObj getCurrentAppearance();

    struct FrameLook {
        bool pressed = false;
        bool circular = false;
        bool noBackground = false;
        const ColorSpec* border = nullptr; // in place of the widget's own
        const ColorSpec* background = nullptr;
    };
    // Nothing is drawn for a widget that doesn't say how: the look is then in the appearance that
    // its author made, which is answered when it can be built upon. Else the null object.
    CosObj drawBackgroundAndBorder(WidgetAppearanceContext& appearance, const FrameLook& look);

    void setNamedData(const FormString& name, std::uint64_t value, NamedData::Destroy destroy)
    {
        namedData_.set(name, value, destroy);
    }
    std::uint64_t getNamedData(const FormString& name) const { return namedData_.get(name); }

    // Unique in the process. A renamed field's widgets keep theirs.
    std::uint32_t getWidgetId() const { return widgetId_; }
    void setWidgetId(std::uint32_t id);
    // By this id the layout of an XFA form knows the widget; 0 for none.
    std::uint32_t getLayoutId() const { return layoutId_; }
    void setLayoutId(std::uint32_t id) { layoutId_ = id; }
    std::int32_t getDriverTag() const { return driverTag_; } // -1 for none
    void setDriverTag(std::int32_t tag) { driverTag_ = tag; }

protected:
    // An appearance in other colours, and what it was made for.
    struct Highlight {
        ColorSpec border{ColorSpec::transparent};
        ColorSpec fill{ColorSpec::transparent};
        Atom key = Atom::none;
        Atom state = Atom::none;
        CosObj appearance = nullptr; // when there is none

        bool isFor(const Highlight& wanted) const
        {
            return appearance && border == wanted.border && fill == wanted.fill && key == wanted.key
                && state == wanted.state;
        }
    };
    DrawnLook drawnLook_;
    Highlight highlight_;
    // The normal appearance with another background and border under its text. It is kept until
    // other colours are wanted; without any there is none.
    CosObj getTextHighlight(const ColorSpec* border, const ColorSpec* fill);
    void forgetHighlight();

private:
    ColorSpec getMKColor(Atom key);
    void setMKColor(Atom key, const ColorSpec& color);
    void putDefaultAppearance(const TextAttributes& attributes, std::string_view text);

    PDAnnot annotation_;
    std::uint32_t index_;
    std::uint32_t layoutId_ = 0;
    std::uint32_t widgetId_;
    std::int32_t driverTag_ = -1;
    NamedData namedData_;
};

CWidget* FindWidgetById(std::uint32_t id); // null when it is gone
bool IsLiveWidget(const CWidget* widget); // may be asked of a dangling pointer

// Tells whether a widget is still there after calls that may have deleted it.
class WidgetGuard {
public:
    explicit WidgetGuard(const CWidget& widget);
    explicit operator bool() const;

private:
    const CWidget* widget_;
    std::uint64_t serial_; // another widget may have come to stand in the same place
};
