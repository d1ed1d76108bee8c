#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/mem_blob.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <span>
#include <string>
#include <vector>

enum class CabType : std::int16_t;

namespace CAS {

// The key of a cabinet entry. A number stands for its decimal digits.
class CabKey {
public:
    CabKey(const char* key)
        : text_(key)
    {
    }
    CabKey(const std::string& key)
        : text_(key.c_str())
    {
    }
    CabKey(std::int32_t key);
    const char* text() const { return digits_.empty() ? text_ : digits_.c_str(); }
    explicit operator bool() const { return text() != nullptr; }

private:
    const char* text_ = nullptr;
    std::string digits_;
};

// Holds a host cabinet: typed values under string keys. It may hold none; getters then answer their
// default, and putters make a cabinet first. Nothing is stored under a null key.
class Cab {
public:
    Cab() = default; // no cabinet
    Cab(const Cab& other); // a copy of the cabinet
    Cab(Cab&& other) noexcept;
    ~Cab();
    Cab& operator=(Cab other) noexcept;

    static Cab create(); // an empty cabinet
    static Cab copyFrom(HostCab cabinet);
    static Cab own(HostCab cabinet);
    // Works on a cabinet that belongs to somebody else.
    static Cab borrow(HostCab cabinet);

    HostCab handle() const { return cabinet_; } // lent
    // Hands the cabinet over. A borrowed one is copied for that.
    HostCab release();
    void assignFrom(HostCab cabinet) { *this = copyFrom(cabinet); }
    void ensure();
    // Empties the cabinet. Without one, an empty one is made when `create` is set.
    void clear(bool create = false);

    bool hasKey(const CabKey& key) const;
    CabType valueType(const CabKey& key) const;
    std::int32_t numKeys() const;
    void removeKey(const CabKey& key);
    bool equals(HostCab other) const;

    bool getBool(const CabKey& key, bool defaultValue) const;
    std::int32_t getInt(const CabKey& key, std::int32_t defaultValue) const;
    Atom getAtom(const CabKey& key, Atom defaultValue) const;
    const char* getString(const CabKey& key) const; // lent
    void putBool(const CabKey& key, bool value);
    void putInt(const CabKey& key, std::int32_t value);
    void putUnsigned(const CabKey& key, std::uint32_t value);
    void putDouble(const CabKey& key, double value);
    void putString(const CabKey& key, const char* value); // a copy of it

    // The cabinet inside, on which the holder works in place; no cabinet when there is none.
    Cab getCab(const CabKey& key) const;
    void putCab(const CabKey& key, Cab sub); // no cabinet removes the key

    HostText getTextHandle(const CabKey& key) const; // lent
    Text getText(const CabKey& key) const; // a copy of it
    // An empty text removes the key.
    void putText(const CabKey& key, HostText text); // a copy of it
    void putText(const CabKey& key, const Text& text) { putText(key, text.handle()); }
    void putTextAdopt(const CabKey& key, Text text);

    ASUtil::CMemBlob getBinary(const CabKey& key) const;
    void putBinary(const CabKey& key, const void* bytes, std::int32_t length);

    // Stored as a path, a string or a text; no path when there is none.
    void getPath(const CabKey& key, Path& out, bool create = false) const;
    void putPath(const CabKey& key, const Path& path);

    // Texts under "0", "1" and so on.
    void putTextList(std::span<const Text> texts);
    std::size_t getTextList(std::vector<Text>& out) const;

    class Entry; // counted_cab.h

private:
    // False for a null key.
    bool prepareToPut(const CabKey& key);

    Cab(HostCab cabinet, bool owned)
        : cabinet_(cabinet)
        , owned_(owned)
    {
    }

    HostCab cabinet_ = nullptr;
    bool owned_ = true;
};

}
