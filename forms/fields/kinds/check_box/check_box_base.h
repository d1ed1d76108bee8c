#pragma once

#include "forms/fields/base/button_widget_base.h"
#include "forms/fields/base/field.h"

#include <functional>
#include <optional>
#include <vector>

class CChkBxBasedWidget;

// In a radio field's `Ff`: buttons of one state turn on together.
inline constexpr std::uint32_t flagRadiosInUnison = 0x2000000;

// What check boxes and radio buttons share. Each widget has a state in which it is on, named in its
// appearances; the field's value is the name of the state that is on now, and several widgets of
// one state turn on together.
//
// What a widget exports is the name of that state, unless the field has an `Opt` array: then it is
// the widget's entry there, and the states are named by numbers. A field has `Opt` only where names
// won't do: for texts beyond ASCII, which programs read differently in names, and for radio buttons
// that export the same but turn on one by one. Other programs give it to fields whose states have
// names as well; those names are then what is read as the value, here and elsewhere, and stay.
class CChkBxBasedField : public CPDField {
public:
    using CPDField::CPDField;

    void fieldRegistered() override { takeValueFromPage(); }
    void namesakesAdded() override
    {
        CPDField::namesakesAdded();
        takeClickedNamesake();
        takeValueFromPage();
    }
    void widgetAdded() override { normalizeStates(); }
    CPDField* rename(const FormString& newName, PDAnnot widget, bool undoable) override;
    void getProperties(CAgg& properties) override;
    CPDField* setProperties(const CAgg& properties, PDAnnot widget) override;
    // The value, whatever the key: what is exported where the name is a number, or the name of the
    // state; "Off" when nothing is on.
    CosObj getEntry(Atom key) override;
    // Takes a state or what is exported, the same for any key.
    bool setValue(CosObj value, Atom key) override;
    FormString getValueKey(FormString::Kind kind) override;
    CosObj getDVKey() override;
    void setDVKey(CosObj value) override;
    FormString getDVText(FormString::Kind kind) override;
    void setDVText(const FormString& text) override;
    void setDVFromText(HostText text) override;
    void getDefaultWidgetSize(Fixed& width, Fixed& height) override;
    bool resetToDefault(bool checkPermissions) override;
    void removeWidget(std::uint32_t index) override;
    void copyKeysTo(CosObj destination, bool move, bool withName) override;
    void removeKeys(bool withName) override;
    void addWidgetSlot() override;

    // Turns on what has this export value or state, and all else off; nothing for an empty value or
    // "Off". Whether the value changed. `notify` matters to fields of an XFA form: others are
    // always announced. The widgets show it after refreshAppearanceStates.
    virtual bool setState(const FormString& value, bool notify);

    // Gives the field an `Opt` array or takes it away, as its export values call for, and brings
    // names of states, appearances, value and default value in line.
    void normalizeStates() { normalizeStates(findChosen()); }
    // Every widget shows whether it is on. A group passes it on to its fields.
    void refreshAppearanceStates();

    CosObj getOpt(); // the null object when there is none
    CosObj getOptString(std::uint32_t index); // the null object when it is not there
    // The state of the first entry with this text; Atom::none for none.
    Atom findOptIndexState(const FormString& exportValue);
    bool hasOptText(const CAS::Text& exportValue);
    Atom onStateForWidget(std::uint32_t index, const FormString& exportValue);
    void setExportValue(const FormString& value, std::uint32_t index); // in `Opt`
    // `Opt` has an entry for each widget, whatever names it so far.
    void completeOpt();

    // For one widget, or for all with an index below 0. A group passes it on to its fields.
    void setWidgetExportValue(const FormString& value, int index);
    void setStyleIndex(int index); // for all widgets

    CChkBxBasedWidget* getButton(std::uint32_t index); // null past the end
    // Gives a widget another place among the field's. It keeps what it exports, and whether it is
    // on.
    void moveButton(std::uint32_t from, std::uint32_t to);
    // The state that a value names; other programs write a string as well. Atom::none for nothing.
    Atom stateOf(CosObj value);
    CosObj newState(Atom state); // as a value; the null object for Atom::none
    // Announces a value, by what it exports, and lets `write` store it unless a listener refuses.
    bool changeValue(const FormString& exportValue, const std::function<void()>& write);

protected:
    CosObj newValueObject(const FormString& text) override;
    CosObj newReadText(const FormString& value); // for who reads the field

private:
    friend class CChkBxBasedWidget;

    // The widgets that the value and the default value turn on, while states get other names.
    struct Chosen {
        Atom state = Atom::none;
        std::vector<std::uint32_t> widgets;
    };
    struct ChosenStates {
        Chosen value;
        Chosen byDefault;
    };
    ChosenStates findChosen();
    // What was chosen goes with the last widget that has its state.
    void forgetWhatLeft(const ChosenStates& before);
    Atom renamedState(const Chosen& chosen, bool hadOpt);
    Atom defaultState();
    void normalizeStates(const ChosenStates& chosen);
    bool needsOpt();
    bool hasForeignStateNames();
    Atom foreignStateFor(std::uint32_t index, const FormString& exportValue, Atom wished);
    bool rewriteExportValues(CosObj formerOpt);

    void takeValueFromPage();
    void takeClickedNamesake();
    bool hasDefaultOfNoButton(const std::vector<CosObj>& widgets, Atom value);
    void dropDefaultOfNoButton(Atom value);
    void takeOnlyState();
    void takeStateWithoutLook();
    void showState(const std::vector<CosObj>& widgets, Atom state);
    std::optional<Atom> findShownState();
    Atom stateForText(const FormString& text);
    CosObj resolveValue(CosObj value);
    CosObj orXFAOffValue(CosObj value);

    // A field whose widgets are under way to another name is put in order at the end.
    struct Move {
        const CPDField* from;
        const FormString& newName;
        bool takesAll;
    };
    static inline const Move* move_ = nullptr;
    bool normalizing_ = false;
};

class CChkBxBasedWidget : public CButtonBasedWidget {
public:
    using CButtonBasedWidget::CButtonBasedWidget;

    void getProperties(CAgg& properties, std::uint64_t forSubclasses = 0) override;
    void setProperties(const CAgg& properties) override;
    FormString getTooltip(FormString::Kind kind, bool withGroup = false) override;
    Atom getHighlightMode() override;
    void setHighlightMode(Atom mode) override;
    // The mark is always a glyph of ZapfDingbats.
    void getTextAttributes(TextAttributes& attributes) override;
    void setTextAttributes(const TextAttributes& attributes, std::uint32_t mask) override;
    // Draws both states, as they are and pressed. Without MK, what the form's author drew stays.
    void buildAppearance(const FormString& value, bool keepExisting) override;
    // In other modes than 1 the mark alone, while the widget is on.
    CosObj getStateAppearance(std::uint16_t mode) override;
    CosObj getHighlightAppearance(
        const ColorSpec* border, const ColorSpec* fill, Atom key, Atom state) override;

    // The mark: "4" check, "l" circle, "8" cross, "u" diamond, "n" square, "H" star, or any other
    // glyph; 0 when the widget doesn't say. The index counts the six.
    virtual char getStyleChar();
    virtual void setStyleChar(char style);
    virtual int getStyleIndex(); // -1 for others
    virtual void setStyleIndex(int index); // the check for an index that is none
    // A click.
    virtual void toggle();

    // Neutral are check boxes of XFA forms that are neither on nor off.
    enum class TriState : std::uint32_t { off = 1, neutral = 2, on = 3 };
    virtual TriState getTriState();

    FormString getExportValue();
    // Where the field's states have names of their own beside the export values, or `stateName` is
    // one, this widget's gets such a name, too, and the others keep theirs.
    void setExportValue(const FormString& value, Atom stateName = Atom::none);
    // Whether that value of the field, `V` or `DV`, names the widget's state.
    bool hasStateOf(Atom key);
    Atom getOnState() const { return onState_; }
    void renameAppearanceStates(); // to the state's present name
    void refreshAppearanceState();
    // Some viewers take a dictionary of states for a picture when it is an object of its own, and
    // show nothing. They draw forms that ask for it themselves, but not those that we have drawn.
    void takeStatesIn();
    void setDefaultChecked(bool checked);

protected:
    CChkBxBasedField* getButtonField() const { return static_cast<CChkBxBasedField*>(getField()); }

    // The first state other than "Off" that the widget has an appearance for; Atom::none for none.
    Atom findAppearanceState();
    // The same, or where nothing is drawn, the state that the widget is in.
    Atom findOnState();

    // One of the widget's appearances.
    struct StateLook {
        bool on = true;
        bool pressed = false;
        bool neutral = false; // the mark is faded
        bool markOnly = false; // without background and border
        const ColorSpec* border = nullptr; // in place of the widget's own
        const ColorSpec* background = nullptr;
    };
    CosObj drawState(CosDoc document, const StateLook& look);
    virtual void drawMark(WidgetAppearanceContext& appearance, const StateLook& look);
    // Whether frame and mark are circles.
    virtual bool isRound() { return false; }

    Atom onState_ = Atom::none; // when the name needs more than one byte a character
};

// The first state other than "Off" that a widget's dictionary has an appearance for; Atom::none for
// none.
Atom GetDrawnOnState(CosObj widget);
// Whether the widget is on, and whether it is after a reset.
bool IsWidgetStateCurrentValue(CChkBxBasedWidget& widget);
bool IsWidgetStateDefaultValue(CChkBxBasedWidget& widget);
