#pragma once

#include "forms/util/pdf/held_page.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/values/color_spec.h"
#include "forms/util/values/copy_on_write.h"
#include "forms/util/values/cos_obj_shadow.h"
#include "forms/util/values/double_rect.h"

#include <concepts>
#include <initializer_list>
#include <map>
#include <memory>
#include <variant>
#include <vector>

namespace CAS {
class Cab;
}

// Digits alone come first and by their number: "7" and "007" are one key.
struct CompareStringDictKeys {
    bool operator()(const FormString& a, const FormString& b) const;
};

// As an array: f1, f3, f2, f4.
struct Int4 {
    std::int32_t f1 = 0, f2 = 0, f3 = 0, f4 = 0;
    friend bool operator==(const Int4&, const Int4&) = default;
};

template <class Type, class... Types>
concept IsOneOf = (std::same_as<Type, Types> || ...);

template <class Payload>
concept IsCAggPayload = IsOneOf<Payload, CosObj, CosDoc, PDAnnot, PDDoc, FormString, Atom,
    std::int32_t, bool, double, ColorSpec, HostTimeRec, FixedRect, FixedPoint, FixedQuad,
    FixedMatrix, CosObjShadow, HostIcon, Int4, DoubleRect>;

// The value that carries data between fields, PDF objects, scripts, dialogs and cabinets. Asked for
// as another type it converts itself, in place; what can't be converted becomes that type's default
// value. Copies share their contents until one of them changes.
class CAgg {
public:
    enum class Type : std::uint32_t {
        Empty,
        CosObj,
        CosDoc,
        Annot,
        Page,
        Doc,
        Text,
        String,
        Atom,
        Int,
        Bool,
        Double,
        Color,
        Date,
        FixedRect,
        FixedPoint,
        FixedQuad,
        FixedMatrix,
        CosObjShadow,
        StringDict,
        AtomDict,
        Array,
        Stream,
        ActionClipboard,
        Icon,
        Int4,
        DoubleRect,
    };

    using StringDict = std::map<FormString, CAgg, CompareStringDictKeys>;
    using AtomDict = std::map<Atom, CAgg>;
    using Array = std::vector<CAgg>;

    CAgg();
    CAgg(const CAgg& other);
    CAgg(CAgg&& other) noexcept; // leaves the other one empty
    CAgg& operator=(const CAgg& other); // the other one may be an entry of this value
    CAgg& operator=(CAgg&& other) noexcept;
    ~CAgg();

    CAgg(const CAS::Text& text);
    CAgg(HeldPage page);
    CAgg(StringDict entries);
    CAgg(AtomDict entries);
    CAgg(Array elements);
    // Any other payload, as the type that holds it: CAgg(5), CAgg(true), CAgg(FormString(...)).
    template <IsCAggPayload Value> CAgg(Value value);

    Type getType() const { return static_cast<Type>(payload_.index()); }
    void clear(); // to Empty

    bool equals(const CAgg& other) const;
    friend bool operator==(const CAgg& a, const CAgg& b) { return a.equals(b); }

    // Conversions in place. PDF objects are made in the document; without one they can't be made,
    // and the result is the null object. A value that already has a wanted type stays as it is, but
    // an object of another document is copied into the given one.
    void convertTo(Type type, CosDoc document = nullptr);
    void convertToAnyOf(std::initializer_list<Type> types, CosDoc document = nullptr);
    void convertToNoneOf(std::initializer_list<Type> types, CosDoc document = nullptr);
    // Frees the value, with all that it holds, from documents and streams that may close.
    void makeSelfContained();

    // Each converts the value and gives its payload, to be read or overwritten.
    CosObj& asCosObj(CosDoc document);
    CAS::Text& asText();
    FormString& asFormString();
    Atom& asAtom();
    std::int32_t& asInt();
    bool& asBool();
    double& asDouble();
    ColorSpec& asColor();
    HostTimeRec& asDate();
    FixedRect& asFixedRect();
    CosObjShadow& asCosObjShadow(CosDoc document);
    StringDict& asStringDict();
    AtomDict& asAtomDict();
    Array& asArray();
    // The stream that all copies of this value share. The last one closes it if they own it.
    ByteStream& asStream();
    ByteStream& asStreamWithOwnership(bool owned);
    // The copied actions that all copies of this value share; the last one gives them back.
    ActionClipboard& asActionClipboard();
    HostIcon& asIcon();

    // The entry of a dictionary, made when absent. Any other value first becomes a dictionary.
    CAgg& getEntry(Atom key);
    CAgg& getEntryByString(const FormString& key);
    CAgg& getEntryByCString(const char* key);
    // These two change nothing; a value that is no dictionary has no entries.
    const CAgg* find(Atom key) const; // null when absent
    bool hasKey(Atom key) const { return find(key) != nullptr; }
    void removeKey(Atom key);
    // Makes the value an array, long enough to hold the index: at most maxLength elements.
    static constexpr std::uint32_t maxLength = 1 << 20;
    CAgg& elementAt(std::uint32_t index);
    // Takes over the entries of a dictionary. Dictionaries that both sides hold under one key are
    // replaced or, with `deep`, merged in turn.
    void mergeFrom(CAgg source, bool deep);

    // A cabinet holds an array under "0", "1", ...
    CAS::Cab toCab() const;
    void setFromCab(HostCab cabinet);

private:
    struct CountedStm {
        bool owned = false;
        ByteStream stream = nullptr;
        ~CountedStm();
    };
    struct CPDActionClipboardData {
        ActionClipboard data = nullptr;
        ~CPDActionClipboardData();
    };
    struct Conversion;
    friend void PutCAggIntoCab(CAS::Cab& cabinet, const char* key, CAgg value);

    // In the order of Type.
    using Payload = std::variant<std::monostate, CosObj, CosDoc, PDAnnot, HeldPage, PDDoc,
        CopyOnWrite<CAS::Text>, FormString, Atom, std::int32_t, bool, double, ColorSpec,
        HostTimeRec, FixedRect, FixedPoint, FixedQuad, FixedMatrix, CosObjShadow,
        CopyOnWrite<StringDict>, CopyOnWrite<AtomDict>, CopyOnWrite<Array>,
        std::shared_ptr<CountedStm>, std::shared_ptr<CPDActionClipboardData>, HostIcon, Int4,
        DoubleRect>;
    Payload payload_;
};

// Stores a value under the key. What a cabinet has no type for is stored in the nearest form that
// it has, and a PDF object as its text.
void PutCAggIntoCab(CAS::Cab& cabinet, const char* key, CAgg value);

// Any text as a name, and back. Names are in PDFDocEncoding, or in UTF-8 when that lacks a
// character.
Atom AtomFromText(const FormString& text);
FormString TextFromAtom(Atom atom);
