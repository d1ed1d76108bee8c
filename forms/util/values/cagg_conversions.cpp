/*
 * Turns values of one type into another, in place. The three public conversions write the
 * acceptable types into a bit mask, and Conversion picks the overload of `from` for the payload at
 * hand, which tests the mask in its own order and builds the result. Many overloads go by way of
 * an intermediate form and call the next one with the same mask: a date goes through its text, a
 * point through a rectangle. Where no way is found, defaultValue supplies the result.
 * makeSelfContained applies this throughout nested containers.
 */
#include "forms/util/values/cagg.h"

#include "forms/host/tables/host_callback.h"
#include "forms/host/values/stream_data.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/pdf_date.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <type_traits>
#include <utility>

namespace {

using Type = CAgg::Type;

// What a value becomes when none of its own conversions applies: the first of these that is wanted.
constexpr Type defaultOrder[] = {Type::CosObj, Type::CosObjShadow, Type::CosDoc, Type::Annot,
    Type::Page, Type::Doc, Type::Stream, Type::Text, Type::String, Type::Int, Type::Atom,
    Type::Bool, Type::Double, Type::Color, Type::Date, Type::FixedPoint, Type::FixedRect,
    Type::DoubleRect, Type::FixedQuad, Type::FixedMatrix, Type::AtomDict, Type::StringDict,
    Type::Array, Type::ActionClipboard, Type::Icon, Type::Int4};

double toDouble(Fixed value)
{
    // Fixed counts in steps of 1/65536: 98304 is 1.5.
    return value / 65536.0;
}

Fixed middle(Fixed a, Fixed b)
{
    // Added in 64 bits, since the sum can leave the range of Fixed: 30000.0 and 30000.0 add up to
    // 3932160000 steps, more than 2147483647.
    return static_cast<Fixed>((std::int64_t{a} + b) / 2);
}

// -2147483648 for what an integer can't hold.
std::int32_t truncate(double value)
{
    // NaN fails the comparison too, so the cast sees just what it can hold. Fractions are cut
    // toward zero: -2.7 gives -2. The lowest integer itself takes the second branch and still
    // comes out right.
    return std::abs(value) < 2147483648.0 ? static_cast<std::int32_t>(value) : INT32_MIN;
}

FormString plainText(const char* text)
{
    return FormString(text, FormString::uiEncoding);
}

CosDoc docOf(PDPage page)
{
    return Cos.getObjectDoc(PDModel.getPageCosObj(page));
}

}

// One request: which types will do, and where PDF objects may be made. Each `from` tries the types
// that its payload can become in the order of preference.
struct CAgg::Conversion {
    // One bit for each Type, at the position of its enumerator. The 27 types fit into 32 bits.
    std::uint32_t wanted;
    // When null, the conversions that have to make a PDF object give the default value instead.
    CosDoc document;

    static constexpr std::uint32_t bit(Type type) { return 1u << static_cast<unsigned>(type); }
    bool wants(Type type) const { return wanted & bit(type); }
    bool wantsObject() const { return wants(Type::CosObj) || wants(Type::CosObjShadow); }

    // Takes the value over, so that the overloads can move its payload apart instead of copying
    // it.
    CAgg convert(CAgg value) const
    {
        return std::visit(
            [this](auto& payload) { return from(std::move(payload)); }, value.payload_);
    }

    // Goes by the whole request and not by the conversion that failed: an array asked to be Int or
    // String becomes an empty string, since String comes before Int in defaultOrder. If just Empty
    // is wanted, the result is Empty.
    CAgg defaultValue() const
    {
        const auto* type = std::find_if(
            std::begin(defaultOrder), std::end(defaultOrder), [this](Type t) { return wants(t); });
        return type == std::end(defaultOrder) ? CAgg() : defaultOf(*type);
    }

    static CAgg defaultOf(Type type)
    {
        switch (type) {
        case Type::CosObj:
            return Cos.getNullObject();
        case Type::Text:
            return CAS::Text();
        case Type::String:
            return FormString::plain("");
        case Type::Atom:
            return Atom::none;
        case Type::Date:
            return TimeRecFromSeconds(0);
        // A record has to exist even without a stream, because asStream reads through the pointer
        // without testing it. The copied actions below need theirs for the same reason.
        case Type::Stream:
            return make(std::make_shared<CountedStm>());
        case Type::ActionClipboard:
            return make(std::make_shared<CPDActionClipboardData>());
        default:
            return zeroOf(type, std::make_index_sequence<std::variant_size_v<Payload>>());
        }
    }

    template <std::size_t... indexes> static CAgg zeroOf(Type type, std::index_sequence<indexes...>)
    {
        // emplace needs its index at compile time, while the type is known at run time. The fold
        // therefore runs over the indexes and acts on the one that matches, which works as long as
        // Type and Payload list their members in the same order.
        CAgg value;
        ((indexes == static_cast<std::size_t>(type)
                 ? void(value.payload_.template emplace<indexes>())
                 : void()),
            ...);
        return value;
    }

    template <class Alternative> static CAgg make(Alternative payload)
    {
        // Sets the payload directly, for alternatives that no public constructor takes. What the
        // payload shares with other values stays shared.
        CAgg value;
        value.payload_ = std::move(payload);
        return value;
    }

    CAgg object(CosObj made) const
    {
        // The plain object is preferred when both forms will do.
        return wants(Type::CosObj) ? CAgg(made) : CAgg(CosObjShadow(made));
    }

    // An array of numbers that are written directly.
    template <std::size_t size> CAgg objectOf(const std::array<Fixed, size>& numbers) const
    {
        if (!document)
            return defaultValue();
        const CosObj array = Cos.newArray(document, false, size);
        for (std::int32_t i = 0; i < static_cast<std::int32_t>(size); ++i)
            Cos.putArrayItem(array, i, Cos.newFixed(document, false, numbers[i]));
        return object(array);
    }

    template <std::size_t size> static CAgg arrayOf(const std::array<Fixed, size>& numbers)
    {
        Array elements;
        for (const Fixed number : numbers)
            elements.push_back(toDouble(number));
        return elements;
    }

    static HeldPage pageOf(CosObj pageObject)
    {
        const PDDoc owner = PDModel.docFromCosDoc(Cos.getObjectDoc(pageObject));
        // An object that is no page, or that has no PDDoc, ends with -1 and gives a page value
        // that holds nothing.
        const std::int32_t index = owner ? PDModel.pageFromCosObj(pageObject) : -1;
        return index < 0 ? HeldPage() : HeldPage::own(PDModel.acquirePage(owner, index));
    }

    bool mustCopy(CosObj value) const
    {
        // A direct scalar is copied whichever document it came from, and the test order means that
        // getObjectDoc isn't asked about it. Without a target document nothing is copied.
        const bool isScalar = Cos.getObjectType(value) <= CosKind::name && !Cos.isIndirect(value);
        return document && (isScalar || Cos.getObjectDoc(value) != document);
    }
    CosObj inDocument(CosObj value) const
    {
        return document ? Cos.copyObject(value, document, true) : value;
    }

    CAgg from(std::monostate) const { return defaultValue(); }

    CAgg from(CosObj value) const
    {
        // The tests run from objects through text to numbers. If String and Int will both do, a
        // number object becomes text, which is how PutCAggIntoCab comes to store PDF objects as
        // text.
        const CosKind kind = Cos.getObjectType(value);
        if (wants(Type::CosObj))
            return mustCopy(value) ? inDocument(value) : value;
        if (wants(Type::CosObjShadow))
            return CosObjShadow(value);
        if (wants(Type::Annot))
            return PDModel.annotFromCosObj(value);
        if (wants(Type::Page))
            return pageOf(value);
        if (wants(Type::Text) || wants(Type::String))
            return from(FormString::fromCosObj(value));
        if (wants(Type::Int)) {
            // Rounds to the nearest integer, halves upward: 2.5 is 163840, plus 32768 makes
            // 196608, and the shift gives 3; -2.5 gives -2. A double is cut toward zero instead.
            // The 64 bits keep the addition from overflowing near the upper end.
            if (kind == CosKind::fixed)
                return static_cast<std::int32_t>(
                    (std::int64_t{Cos.getFixed(value)} + 0x8000) >> 16);
            return kind == CosKind::integer ? CAgg(Cos.getInteger(value)) : defaultValue();
        }
        if (wants(Type::Bool))
            return kind == CosKind::boolean ? CAgg(Cos.getBoolean(value)) : defaultValue();
        if (wants(Type::Double)) {
            if (kind == CosKind::fixed)
                return toDouble(Cos.getFixed(value));
            return kind == CosKind::integer ? CAgg(double(Cos.getInteger(value))) : defaultValue();
        }
        if (wants(Type::Color))
            return GetColorArray(value);
        if (wants(Type::Date))
            return from(FormString::fromCosObj(value));
        // Goes by way of an array, whose overload reads the elements as numbers. An object that is
        // no array counts as one without elements.
        if (wants(Type::FixedPoint) || wants(Type::FixedRect) || wants(Type::DoubleRect)
            || wants(Type::FixedMatrix) || wants(Type::FixedQuad) || wants(Type::Int4))
            return from(CopyOnWrite(elementsOf(value)));
        if (wants(Type::AtomDict))
            return entriesOf(value);
        if (wants(Type::StringDict))
            return from(CopyOnWrite(entriesOf(value)));
        if (wants(Type::Array))
            return elementsOf(value);
        if (wants(Type::Doc))
            return PDModel.docFromCosDoc(Cos.getObjectDoc(value));
        if (wants(Type::CosDoc))
            return Cos.getObjectDoc(value);
        // Names alone become atoms here; a string object gives the default value.
        if (wants(Type::Atom) && kind == CosKind::name)
            return Cos.getNameAtom(value);
        return defaultValue();
    }

    static bool AddCosDictEntryToAtomDict(CosObj key, CosObj value, void* entries)
    {
        (*static_cast<AtomDict*>(entries))[Cos.getNameAtom(key)] = value;
        return true;
    }

    static AtomDict entriesOf(CosObj dictionary)
    {
        // The entries remain PDF objects of their document. A nested dictionary is converted when
        // it is asked for in its turn. An object that is no dictionary gives no entries.
        AtomDict entries;
        if (IsDict(dictionary))
            Cos.enumerateEntries(dictionary, hostCallback<AddCosDictEntryToAtomDict>(), &entries);
        return entries;
    }

    static Array elementsOf(CosObj array)
    {
        // As with dictionaries, the elements stay objects until something asks for them as another
        // type.
        Array elements;
        if (IsArray(array)) {
            elements.reserve(Cos.getArrayLength(array));
            for (std::int32_t i = 0; i < Cos.getArrayLength(array); ++i)
                elements.push_back(Cos.getArrayItem(array, i));
        }
        return elements;
    }

    CAgg from(CosObjShadow value) const
    {
        const CosObj shadowed = value.getObject();
        if (!mustCopy(shadowed))
            return wants(Type::CosObjShadow) ? CAgg(value) : from(shadowed);
        // The copy is in the document already, so the rest runs without one. With it, a direct
        // scalar would pass mustCopy again and be copied a second time.
        return Conversion{wanted, nullptr}.from(inDocument(shadowed));
    }

    CAgg from(CosDoc value) const
    {
        if (wants(Type::Doc))
            return PDModel.docFromCosDoc(value);
        return wants(Type::Bool) ? CAgg(value != nullptr) : defaultValue();
    }

    CAgg from(PDAnnot value) const
    {
        const CosObj dictionary = PDModel.getAnnotCosObj(value);
        if (wantsObject())
            return object(inDocument(dictionary));
        // "P" is the key under which an annotation dictionary refers to its page.
        if (wants(Type::Page))
            return IsDict(dictionary) ? pageOf(Cos.getDictEntry(dictionary, "P"_atom)) : HeldPage();
        if (wants(Type::CosDoc))
            return Cos.getObjectDoc(dictionary);
        if (wants(Type::Doc))
            return PDModel.docFromCosDoc(Cos.getObjectDoc(dictionary));
        return wants(Type::Bool) ? CAgg(PDModel.isAnnotValid(value)) : defaultValue();
    }

    CAgg from(const HeldPage& value) const
    {
        const PDPage page = value.get();
        if (wantsObject())
            return page ? object(inDocument(PDModel.getPageCosObj(page))) : defaultValue();
        // As PDModel counts pages, with -1 when no page is held.
        if (wants(Type::Int))
            return page ? PDModel.getPageNumber(page) : -1;
        if (wants(Type::Doc))
            return page ? PDModel.docFromCosDoc(docOf(page)) : nullptr;
        if (wants(Type::CosDoc))
            return page ? docOf(page) : nullptr;
        return wants(Type::Bool) ? CAgg(page != nullptr) : defaultValue();
    }

    CAgg from(PDDoc value) const
    {
        if (wants(Type::CosDoc))
            return value ? PDModel.getCosDoc(value) : nullptr;
        return wants(Type::Bool) ? CAgg(value != nullptr) : defaultValue();
    }

    CAgg from(const CopyOnWrite<CAS::Text>& value) const
    {
        if (wants(Type::Text))
            return make(value);
        // These are read from the characters by the FormString overload, which chooses among the
        // wanted types in its own order and not in the order of this list.
        for (const Type type : {Type::String, Type::CosObj, Type::CosObjShadow, Type::Int,
                 Type::Bool, Type::Atom, Type::Double, Type::Date})
            if (wants(type))
                return from(FormString::fromText(value.read().handle()));
        return defaultValue();
    }

    CAgg from(const FormString& value) const
    {
        // Int is tried before Bool, Atom and Double, so the text "2.5" goes through ParseInt when
        // Int and Double will both do.
        const auto bytesIn = [&](FormString::Kind kind) { return value.as(kind); };
        if (wants(Type::Text))
            return value.toText();
        if (wants(Type::String))
            return value;
        if (wantsObject()) {
            if (!document)
                return defaultValue();
            // Brought into an encoding that PDF strings use before its bytes are written.
            const FormString text = bytesIn(FormString::pdfText);
            return object(Cos.newString(document, false, text.bytes().data(), text.length()));
        }
        if (wants(Type::Int))
            return ParseInt(bytesIn(FormString::uiEncoding).bytes());
        // "1" and "true", in capitals or not, are true. Other texts are false, "yes" and "2" among
        // them.
        if (wants(Type::Bool))
            return value == plainText("1")
                || (value && value.compareNoCase(plainText("true")) == 0);
        if (wants(Type::Atom))
            return AtomFromText(value);
        if (wants(Type::Double))
            return ParseDouble(bytesIn(FormString::uiEncoding).bytes());
        if (wants(Type::Date)) {
            HostTimeRec date;
            const FormString text = bytesIn(FormString::pdfDocEncoding);
            ParsePDFDate(text ? text.bytes().data() : "", date);
            return date;
        }
        return defaultValue();
    }

    CAgg from(Atom value) const
    {
        if (wants(Type::Atom))
            return value;
        if (wants(Type::Text) || wants(Type::String))
            return from(TextFromAtom(value));
        // Atom::none has no name that could be written, so it gives the default value as a missing
        // document does.
        if (wantsObject())
            return document && value != Atom::none ? object(Cos.newName(document, false, value))
                                                   : defaultValue();
        // The name is read as a number: the atom "12" gives 12.
        if (wants(Type::Int))
            return from(TextFromAtom(value));
        return wants(Type::Bool) ? CAgg(value != Atom::none) : defaultValue();
    }

    CAgg from(std::int32_t value) const
    {
        // Double comes before text, so an integer remains a number when String is wanted too.
        if (wants(Type::Double))
            return double(value);
        if (wants(Type::Text) || wants(Type::String))
            return from(plainText(std::to_string(value).c_str()));
        if (wantsObject())
            return document ? object(Cos.newInteger(document, false, value)) : defaultValue();
        if (wants(Type::Bool))
            return value != 0;
        // The integer is taken as a count of seconds.
        return wants(Type::Date) ? CAgg(TimeRecFromSeconds(value)) : defaultValue();
    }

    CAgg from(bool value) const
    {
        // The text overload reads both words back as the same boolean.
        if (wants(Type::Text) || wants(Type::String))
            return from(plainText(value ? "true" : "false"));
        if (wants(Type::Int))
            return std::int32_t{value};
        if (wants(Type::Double))
            return double(value);
        if (wantsObject())
            return document ? object(Cos.newBoolean(document, false, value)) : defaultValue();
        return defaultValue();
    }

    CAgg from(double value) const
    {
        // Text comes before Int, so a fraction survives when both will do.
        if (wants(Type::Text) || wants(Type::String))
            return from(plainText(FixedNotation(value).c_str()));
        if (wants(Type::Int))
            return truncate(value);
        if (wants(Type::Bool))
            return value != 0.0;
        if (wants(Type::Date)) {
            // In seconds. Within this limit the cast to 64 bits is exact but for the fraction;
            // beyond it, and for NaN, truncate gives -2147483648 seconds.
            constexpr double year10000 = 253402300800;
            return TimeRecFromSeconds(
                std::abs(value) < year10000 ? static_cast<std::int64_t>(value) : truncate(value));
        }
        if (wantsObject() && document)
            return object(numberObject(value));
        return defaultValue();
    }

    // A fixed number where that holds the value.
    CosObj numberObject(double value) const
    {
        // A whole number such as 5 is written as a fixed number too, not as an integer. 40000 is
        // past the range of Fixed and becomes an integer.
        if (std::abs(value) < 32768)
            return Cos.newFixed(document, false, PeluSupport.floatToFixed(value));
        // Fails for 40000.5 because of the fraction, and for 3000000000 because truncate gives
        // -2147483648; both are then written from the double.
        if (value == truncate(value))
            return Cos.newInteger(document, false, truncate(value));
        return Cos.newNumberFromDouble(document, false, value);
    }

    CAgg from(const ColorSpec& value) const
    {
        if (!wants(Type::Array))
            return defaultValue();
        static constexpr struct {
            ColorSpec::Space space;
            const char* name;
            int components;
        } spaces[] = {{ColorSpec::gray, "G", 1}, {ColorSpec::rgb, "RGB", 3},
            {ColorSpec::cmyk, "CMYK", 4}, {ColorSpec::transparent, "T", 0}};
        Array elements;
        // Pure red gives "RGB", 1.0, 0.0, 0.0, and transparent gives "T" alone. A space that the
        // table lacks gives an empty array.
        for (const auto& [space, name, components] : spaces) {
            if (space != value.space)
                continue;
            elements.push_back(FormString::plain(name));
            for (int i = 0; i < components; ++i)
                elements.push_back(toDouble(value.components[i]));
        }
        return elements;
    }

    CAgg from(const HostTimeRec& value) const
    {
        // PDF has no date type of its own, so an object made from a date is a string object.
        if (wants(Type::Text) || wants(Type::String) || wantsObject())
            return from(FormatPDFDateToFormString(value, DateForm::pdf));
        return defaultValue();
    }

    CAgg from(const FixedRect& value) const
    {
        // The names bind in the order of the struct, while the numbers are listed as PDF writes a
        // rectangle: left, bottom, right, top. The array overload relies on this order when it
        // reads one back.
        const auto& [left, top, right, bottom] = value;
        const std::array numbers{left, bottom, right, top};
        if (wants(Type::Array))
            return arrayOf(numbers);
        if (wantsObject())
            return objectOf(numbers);
        // Corners in the order top left, top right, bottom left, bottom right.
        if (wants(Type::FixedQuad))
            return FixedQuad{{left, top}, {right, top}, {left, bottom}, {right, bottom}};
        // The centre: 10 to 30 across gives 20.
        if (wants(Type::FixedPoint))
            return FixedPoint{middle(left, right), middle(bottom, top)};
        return wants(Type::DoubleRect) ? CAgg(DoubleRect::fromFixedRect(value)) : defaultValue();
    }

    CAgg from(const FixedPoint& value) const
    {
        const std::array numbers{value.x, value.y};
        if (wants(Type::Array))
            return arrayOf(numbers);
        if (wantsObject())
            return objectOf(numbers);
        if (wants(Type::FixedRect) || wants(Type::FixedQuad)) {
            // A rectangle without extent. For a quad it goes on to the rectangle's overload, which
            // puts all four corners on the point.
            const FixedRect rect{value.x, value.y, value.x, value.y};
            return wants(Type::FixedRect) ? CAgg(rect) : from(rect);
        }
        return defaultValue();
    }

    CAgg from(const FixedQuad& value) const
    {
        const auto& [a, b, c, d] = value;
        const std::array numbers{a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y};
        if (wants(Type::Array))
            return arrayOf(numbers);
        if (wantsObject())
            return objectOf(numbers);
        if (wants(Type::FixedRect) || wants(Type::FixedPoint)) {
            // The upright rectangle around the corners, whatever their order: x values of 10, 40,
            // 15 and 45 give left 10 and right 45. For a point, the centre of this rectangle is
            // taken. minmax of a list returns values and not references, so the temporary list may
            // go.
            const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
            const auto [bottom, top] = std::minmax({a.y, b.y, c.y, d.y});
            const FixedRect rect{left, top, right, bottom};
            return wants(Type::FixedRect) ? CAgg(rect) : from(rect);
        }
        return defaultValue();
    }

    CAgg from(const FixedMatrix& value) const
    {
        // The six numbers stand in the order of a PDF matrix, and the array overload reads them
        // back in the same one.
        const std::array numbers{value.a, value.b, value.c, value.d, value.h, value.v};
        if (wants(Type::Array))
            return arrayOf(numbers);
        return wantsObject() ? objectOf(numbers) : defaultValue();
    }

    CAgg from(const DoubleRect& value) const
    {
        const std::array numbers{value.left, value.bottom, value.right, value.top};
        if (wants(Type::DoubleRect))
            return value;
        if (wants(Type::Array))
            return Array(numbers.begin(), numbers.end());
        // Written as reals and not through Fixed, so coordinates beyond 32767 can be kept.
        if (wantsObject() && document) {
            const CosObj array = Cos.newArray(document, false, numbers.size());
            for (int i = 0; i < 4; ++i)
                Cos.putArrayItem(
                    array, i, Cos.newReal(document, false, static_cast<float>(numbers[i])));
            return object(array);
        }
        return wants(Type::FixedRect) && !wantsObject() ? CAgg(value.toFixedRect())
                                                        : defaultValue();
    }

    CAgg from(const Int4& value) const
    {
        if (wants(Type::Array) || wantsObject()) {
            // The two in the middle change places: 1, 2, 3, 4 in the fields gives the elements 1,
            // 3, 2, 4, and reading them back swaps them again. For an object, the array overload
            // then makes the numbers.
            CAgg elements = Array{value.f1, value.f3, value.f2, value.f4};
            return wants(Type::Array) ? elements : convert(std::move(elements));
        }
        return defaultValue();
    }

    CAgg from(HostIcon value) const
    {
        return wants(Type::Bool) ? CAgg(value != nullptr) : defaultValue();
    }

    CAgg from(const std::shared_ptr<CPDActionClipboardData>&) const { return defaultValue(); }

    CAgg from(const std::shared_ptr<CountedStm>& value) const
    {
        // The record itself is passed on, so the result shares both the stream and its ownership.
        if (wants(Type::Stream) && value->stream)
            return make(value);
        // When the value is just to be emptied, the stream needn't be read.
        if (wanted == bit(Type::Empty))
            return {};
        // What the stream holds is treated as text from here on: asked for Int, a stream with the
        // bytes "12" gives 12.
        const FormString text(ReadWholeStream(value->stream), FormString::detect);
        return wants(Type::String) ? CAgg(text) : from(text);
    }

    // The place that a key stands for in an array; none for words and for numbers out of reach.
    static void placeAt(Array& elements, const FormString& key, CAgg entry)
    {
        const std::string_view digits = key.bytes();
        const std::int32_t index = ParseInt(digits);
        // The digit test also rules out signs, so the index isn't negative below. The limit comes
        // before the resize, which a single large key could otherwise drive to any size.
        if (digits.empty() || digits.find_first_not_of("0123456789") != digits.npos
            || index >= static_cast<std::int32_t>(maxLength))
            return;
        // Gaps are filled with Empty: the key "3" alone gives four elements, of which the first
        // three are empty.
        if (elements.size() <= static_cast<std::size_t>(index))
            elements.resize(index + 1);
        elements[index] = std::move(entry);
    }

    template <class Entries, class KeyOf>
    CAgg dictionaryFrom(Entries& entries, const KeyOf& keyOf) const
    {
        if (!document)
            return defaultValue();
        const CosObj dictionary
            = Cos.newDictionary(document, true, static_cast<std::int32_t>(entries.size()));
        // The entries become objects of the same document, and nested dictionaries come back here
        // through asCosObj. They are converted in place, so the caller has to pass entries that it
        // has taken out of the value.
        for (auto& [key, entry] : entries)
            Cos.putDictEntry(dictionary, keyOf(key), entry.asCosObj(document));
        return object(dictionary);
    }

    CAgg from(CopyOnWrite<AtomDict> value) const
    {
        // The entries belong to this call from here on, so they can be moved into the result.
        AtomDict entries = std::move(value).take();
        if (wants(Type::StringDict)) {
            StringDict result;
            // Atoms such as "7" and "007" meet under one text key, and the one that comes later in
            // the map replaces the other.
            for (auto& [key, entry] : entries)
                result[TextFromAtom(key)] = std::move(entry);
            return result;
        }
        if (wants(Type::Array)) {
            Array elements;
            // Entries whose names are words have no place in an array and are dropped.
            for (auto& [key, entry] : entries)
                placeAt(elements, TextFromAtom(key), std::move(entry));
            return elements;
        }
        return wantsObject() ? dictionaryFrom(entries, [](Atom key) { return key; })
                             : defaultValue();
    }

    CAgg from(CopyOnWrite<StringDict> value) const
    {
        StringDict entries = std::move(value).take();
        if (wants(Type::AtomDict)) {
            AtomDict result;
            for (auto& [key, entry] : entries)
                result[AtomFromText(key)] = std::move(entry);
            return result;
        }
        if (wants(Type::Array)) {
            Array elements;
            // Number keys come first in the map and in ascending order, so the array grows step by
            // step toward its final length. Words are dropped here as well.
            for (auto& [key, entry] : entries)
                placeAt(elements, key.as(FormString::uiEncoding), std::move(entry));
            return elements;
        }
        return wantsObject() ? dictionaryFrom(entries, AtomFromText) : defaultValue();
    }

    CAgg from(CopyOnWrite<Array> value) const
    {
        Array elements = std::move(value).take();
        // Missing elements count as 0.0. The others are converted in place, which changes nothing
        // outside because the array was taken out of the value.
        const auto number
            = [&](std::size_t i) { return i < elements.size() ? elements[i].asDouble() : 0.0; };
        const auto fixed = [&](std::size_t i) { return PeluSupport.floatToFixed(number(i)); };
        if (wants(Type::StringDict) || wants(Type::AtomDict)) {
            StringDict entries;
            // The inverse of placeAt: element 0 goes under "0". Atom keys take a second step
            // through the text dictionary.
            for (std::size_t i = 0; i < elements.size(); ++i)
                entries[FormString::plain(std::to_string(i).c_str())] = std::move(elements[i]);
            return wants(Type::StringDict) ? CAgg(std::move(entries))
                                           : from(CopyOnWrite(std::move(entries)));
        }
        if (wantsObject()) {
            if (!document)
                return defaultValue();
            const auto size = static_cast<std::int32_t>(elements.size());
            const CosObj array = Cos.newArray(document, false, size);
            // Nested arrays and dictionaries are made by the same call, in the same document.
            for (std::int32_t i = 0; i < size; ++i)
                Cos.putArrayItem(array, i, elements[i].asCosObj(document));
            return object(array);
        }
        // The first element names the space and the next four are the components, with zeros for
        // those that are missing: "G", 0.5 gives 0.5, 0, 0, 0.
        if (wants(Type::Color))
            return elements.empty()
                ? ColorSpec()
                : ColorSpec{spaceOf(elements[0]), {fixed(1), fixed(2), fixed(3), fixed(4)}};
        // Fewer than four elements give the default as a whole, whereas a point, quad or rectangle
        // fills up with zeros.
        if (wants(Type::Int4))
            return elements.size() < 4 ? Int4()
                                       : Int4{.f1 = elements[0].asInt(),
                                           .f2 = elements[2].asInt(),
                                           .f3 = elements[1].asInt(),
                                           .f4 = elements[3].asInt()};
        if (wants(Type::FixedPoint))
            return FixedPoint{fixed(0), fixed(1)};
        if (wants(Type::FixedQuad))
            return FixedQuad{{fixed(0), fixed(1)}, {fixed(2), fixed(3)}, {fixed(4), fixed(5)},
                {fixed(6), fixed(7)}};
        // The order is left, bottom, right, top, so the top is element 3 and the bottom element 1.
        if (wants(Type::FixedRect))
            return FixedRect{
                .left = fixed(0), .top = fixed(3), .right = fixed(2), .bottom = fixed(1)};
        // Exactly four elements are required here; a longer array gives the default value too.
        if (wants(Type::DoubleRect))
            return elements.size() != 4
                ? DoubleRect()
                : DoubleRect{
                    .bottom = number(1), .left = number(0), .right = number(2), .top = number(3)};
        if (wants(Type::FixedMatrix)) {
            FixedMatrix matrix;
            Fixed* const fields[]
                = {&matrix.a, &matrix.b, &matrix.c, &matrix.d, &matrix.h, &matrix.v};
            // Just the fields that have an element are written, and elements after the sixth are
            // ignored.
            for (std::size_t i = 0; i < std::min<std::size_t>(6, elements.size()); ++i)
                *fields[i] = fixed(i);
            return matrix;
        }
        return defaultValue();
    }

    // By number or by name.
    static ColorSpec::Space spaceOf(CAgg first)
    {
        // Works on a copy, so the array's first element keeps its type.
        first.convertToAnyOf({Type::Int, Type::String});
        if (first.getType() == Type::Int) {
            // Just the low byte counts: 256 is read as 0, and 259 as 3, which is past the known
            // codes and gives transparent.
            const int code = first.asInt() & 0xFF;
            return code < 3 ? static_cast<ColorSpec::Space>(code) : ColorSpec::transparent;
        }
        const auto isName = [&](const char* name) {
            return first.asFormString().compareNoCase(plainText(name)) == 0;
        };
        // Capitals make no difference. "G" needs no test of its own, since names that match none
        // of the others give gray.
        return isName("RGB") ? ColorSpec::rgb
            : isName("CMYK") ? ColorSpec::cmyk
            : isName("T")    ? ColorSpec::transparent
                             : ColorSpec::gray;
    }
};

void CAgg::convertTo(Type type, CosDoc document)
{
    // Objects go on even when the type fits, because they may belong to another document than the
    // one given.
    if (getType() != type || type == Type::CosObj || type == Type::CosObjShadow)
        convertToAnyOf({type}, document);
}

void CAgg::convertToAnyOf(std::initializer_list<Type> types, CosDoc document)
{
    // Empty is in the mask for an empty list of types, which clears the value. It isn't in
    // defaultOrder, so a real type is preferred wherever one is wanted.
    std::uint32_t wanted = Conversion::bit(Type::Empty);
    for (const Type type : types)
        wanted |= Conversion::bit(type);
    // Objects may have to move to the document.
    const bool isObject = getType() == Type::CosObj || getType() == Type::CosObjShadow;
    // The list is searched and not the mask, which has Empty in it: an Empty value therefore
    // becomes the default of a wanted type. The value is moved into the parameter of convert and
    // assigned back when the result is complete.
    if (isObject || std::find(types.begin(), types.end(), getType()) == types.end())
        *this = Conversion{wanted, document}.convert(std::move(*this));
}

void CAgg::convertToNoneOf(std::initializer_list<Type> types, CosDoc document)
{
    // Sets the bits from Empty up to DoubleRect, the last enumerator. A type added after it would
    // have to take its place here.
    std::uint32_t wanted = Conversion::bit(Type::DoubleRect) * 2 - 1;
    for (const Type type : types)
        wanted &= ~Conversion::bit(type);
    // Empty can't be excluded: it is what remains when the list leaves nothing else, and a value
    // that is Empty stays so.
    wanted |= Conversion::bit(Type::Empty);
    if (!(wanted & Conversion::bit(getType())))
        *this = Conversion{wanted, document}.convert(std::move(*this));
}

void CAgg::makeSelfContained()
{
    switch (getType()) {
    case Type::Array:
        // asArray separates this value from its copies first, so their elements keep their objects
        // and streams. The dictionaries below work in the same way.
        for (CAgg& element : asArray())
            element.makeSelfContained();
        break;
    case Type::AtomDict:
        for (auto& [key, entry] : asAtomDict())
            entry.makeSelfContained();
        break;
    case Type::StringDict:
        for (auto& [key, entry] : asStringDict())
            entry.makeSelfContained();
        break;
    default:
        // An object becomes a CosObjShadow, the first accepted form in its overload. A stream is
        // read to its end and becomes a String. Other types are accepted as they are and don't
        // change.
        convertToNoneOf({Type::CosObj, Type::Stream});
    }
}
