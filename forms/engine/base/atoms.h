#pragma once

#include "forms/engine/base/xq_string.h"

#include <algorithm>

// A name that is kept once: two atoms are the same name exactly when they are equal. No atom at all
// differs from the atom of the empty name.
class xqAtom {
public:
    // One name's record, never moved or removed.
    struct Record {
        const char* text = nullptr;
        std::uint32_t length = 0;
        std::size_t hash = 0;
        Record* next = nullptr; // in the table's chain
    };

    constexpr xqAtom() noexcept = default;
    constexpr explicit xqAtom(const Record* record) noexcept
        : record_(record)
    {
    }

    explicit operator bool() const noexcept { return record_; }
    const char* c_str() const noexcept { return record_ ? record_->text : ""; }
    std::string_view view() const noexcept
    {
        return record_ ? std::string_view(record_->text, record_->length) : std::string_view();
    }
    bool isEmpty() const noexcept { return !record_ || record_->length == 0; }
    std::size_t hash() const noexcept { return record_ ? record_->hash : 0; }

    friend bool operator==(xqAtom, xqAtom) noexcept = default;

private:
    const Record* record_ = nullptr;
};

template <> struct std::hash<xqAtom> {
    std::size_t operator()(xqAtom atom) const noexcept { return atom.hash(); }
};

// The atom of the name, made when it is new.
xqAtom InternAtom(std::string_view name);
// No atom when nobody interned the name: so unknown names of a document needn't be kept.
xqAtom FindAtom(std::string_view name) noexcept;

namespace detail {

template <std::size_t size> struct EngineAtomText {
    char text[size];
    constexpr EngineAtomText(const char (&name)[size]) { std::copy_n(name, size, text); }
};

}

// `node.name() == "subform"_xa`: each name is looked up once.
template <detail::EngineAtomText name> xqAtom operator""_xa()
{
    static const xqAtom atom = InternAtom(name.text);
    return atom;
}
