/*
 * Declares the controls whose content is a single state: a switch, a text, a number or a colour.
 * They override what Control offers the person, chiefly set(), value() and pressKey(). Button and
 * Number serve several kinds and choose their behaviour by the kind string, so a new kind has to
 * be checked against those comparisons.
 */
#pragma once

#include "pellumo/api/color_picker.h"
#include "pellumo/ui/controls/control.h"

#include <limits>

// The controls that hold one value.

namespace pellumo::ui {

// Buttons and tabs, whose state only calls change; boxes and radios.
class Button : public Control {
public:
    static constexpr const char* plural = "buttons, boxes and radios";
    using Control::Control;

    std::string radioSet;
    // False while a switch stands for differing states and shows 'mixed'; turn() makes it true
    // again.
    bool known = true;

    bool isOn() const { return on_; }
    void turn(bool on);

    std::string value() override;
    bool isMarked() const override { return on_ && !isSwitch(); }
    bool takesValue() override { return isSwitch(); }
    void set(const std::string& value) override;
    void click() override;
    bool pressKey(char16_t key, std::int32_t modifiers) override;

private:
    bool isSwitch() const { return kind == "check" || kind == "radio"; }
    void press(bool on);

    // Keeps its last state while `known` is false, so look at both.
    bool on_ = false;
};

class Edit : public Control {
public:
    static constexpr const char* plural = "edits";

    Edit()
        : Control("edit")
    {
    }

    // With more than one, the return key breaks the line and the edit grows taller.
    std::int32_t lines = 1;
    bool password = false;

    Typing* typing() override { return &typing_; }
    std::string value() override { return password ? "" : narrow(typing_.text); }
    bool pressKey(char16_t key, std::int32_t modifiers) override;

protected:
    DevicePoint naturalSize() const override;

private:
    Typing typing_;
};

// Numbers, sliders and progress bars.
class Number : public Control {
public:
    static constexpr const char* plural = "numbers";

    explicit Number(std::string kind);

    // Sliders and progress bars get 0 to 100 from the constructor instead.
    double minimum = std::numeric_limits<std::int32_t>::min();
    double maximum = std::numeric_limits<std::int32_t>::max();

    double number() const; // in points, and within the limits
    void setNumber(double points);
    // The text follows.
    void setDecimals(std::int32_t decimals);
    void setUnits(ItemUnits units);
    void setShowsUnits(bool shown);

    // The other kinds keep a formatted text in typing_ too, but null here shows that nobody types
    // into them.
    Typing* typing() override { return kind == "number" ? &typing_ : nullptr; }
    void setText(std::u16string text) override;
    std::string value() override;
    bool takesValue() override { return kind != "progress"; }
    void set(const std::string& value) override;

protected:
    void typed() override;

private:
    std::optional<double> parse(std::string_view text) const;
    std::string format() const;
    void reformat();

    Typing typing_;
    // As it was set, perhaps outside the limits; number() applies them.
    double points_ = 0;
    // Negative for the usual count.
    std::int32_t decimals_ = -1;
    ItemUnits units_ = ItemUnits::none;
    bool showsUnits_ = false;
};

class ColourWell : public Control {
public:
    static constexpr const char* plural = "colours";

    ColourWell()
        : Control("colour")
    {
    }

    std::optional<HostColor> color = HostColor{noColorSpace}; // nothing when the colours differ

    void listen(ColorProc proc, void* clientData);
    bool read(HostColor* out) const;
    // Null stands for colours that differ.
    void write(const HostColor* in) { color = in ? std::optional{*in} : std::nullopt; }

    std::string value() override;
    bool takesValue() override { return true; }
    void set(const std::string& value) override;
};

}
