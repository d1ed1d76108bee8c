#pragma once

#include "forms/fields/base/border_style.h"
#include "forms/fields/base/text_attributes.h"
#include "forms/host/preferences/preferences.h"

#include <string>

// What new fields of a type look like, as the person's preferences have it.

// The section of the preferences with all defaults of the type, for ReadPref and WritePref.
std::string TypeDefaultsSection(Atom type);

// One key of that section; false when it is absent. A value that is missing reads as 0.
class StoredDefault {
public:
    StoredDefault(Atom type, const char* key, const char* format);

    explicit operator bool() const { return !values_.empty(); }
    template <class Value> Value get(std::size_t index) const
    {
        return index < values_.size() ? std::get<Value>(values_[index]) : Value{};
    }

private:
    std::vector<PrefValue> values_;
};

struct WidgetStyle {
    ColorSpec borderColor{ColorSpec::transparent};
    ColorSpec fillColor{ColorSpec::transparent};
    BorderStyle border;
    TextAttributes text;

    bool hasBorder() const { return !borderColor.isSpace(ColorSpec::transparent); }
    bool hasFill() const { return !fillColor.isSpace(ColorSpec::transparent); }
};

// What isn't stored is as it suits the type. A border that isn't stored is from then on.
WidgetStyle ReadTypeAppearanceDefaults(Atom type);

// The key is "BorderColor", "BkgndColor" or "TextColor".
void StoreColorDefault(Atom type, const char* key, const ColorSpec& color);
// `keepStyle` and a width below 1 keep what is stored.
void StoreBorderDefault(Atom type, const BorderStyle& border);
void StoreTextSizeDefault(Atom type, Fixed size);
void StoreTextFontDefault(Atom type, Atom font);
void StoreNativeDigitsDefault(Atom type, std::uint32_t zeroDigit);
void StoreAPOptionsDefault(Atom type, std::uint32_t options);
