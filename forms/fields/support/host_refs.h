#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/cos.h"

#include <cstddef>
#include <string>
#include <string_view>

// Handles of the host with what is most often done to them. None of them owns what it names.

class CosObjectRef {
public:
    CosObjectRef()
        : object_(Cos.getNullObject())
    {
    }
    CosObjectRef(CosObj object)
        : object_(object)
    {
    }
    operator CosObj() const { return object_; }

    // Each makes a new object and refers to that. When the host fails it is the null object.
    void newDictionary(CosDoc document, std::int32_t capacity, bool indirect = false);
    void newName(CosDoc document, Atom name, bool indirect = false);
    void newInteger64(CosDoc document, std::int64_t value, bool indirect = false);
    void newFixed(CosDoc document, Fixed value, bool indirect = false);
    // A null text makes an empty string. With `hex` files have it in hexadecimal.
    void newString(CosDoc document, HostText text, bool indirect = false, bool hex = false);

    CosKind getType() const { return Cos.getObjectType(object_); }
    void putEntry(Atom key, CosObj value) { Cos.putDictEntry(object_, key, value); }
    std::int32_t getInteger() const { return Cos.getInteger(object_); }
    Fixed getFixed() const { return Cos.getFixed(object_); }
    bool getBoolean() const { return Cos.getBoolean(object_); }
    Atom getNameAtom() const { return Cos.getNameAtom(object_); }

    // Lent; without data for an object of another kind.
    std::string_view getStringBytes() const;
    std::string copyToStdString() const { return std::string{getStringBytes()}; }
    // No text for an empty string, another object, or when the host fails.
    CAS::Text copyToText() const;

private:
    CosObj object_;
};

class CosDocRef {
public:
    explicit CosDocRef(CosDoc document)
        : document_(document)
    {
    }
    static CosDocRef ofObject(CosObj object) { return CosDocRef{Cos.getObjectDoc(object)}; }
    operator CosDoc() const { return document_; }

    PDDoc getPDDoc() const; // null when the host fails

private:
    CosDoc document_;
};

class ByteStreamRef {
public:
    void openMemory(std::string_view bytes);
    // How many elements were read; none when the stream is closed.
    std::size_t read(void* buffer, std::size_t size, std::size_t count);
    void close();
    operator ByteStream() const { return stream_; }

private:
    ByteStream stream_ = nullptr;
};
