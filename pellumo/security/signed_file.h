#pragma once

#include "pellumo/cos/objects.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <type_traits>

namespace pellumo::security {

inline constexpr std::string_view pdfBlanks{"\0\t\n\f\r ", 6};

struct CloseDocument {
    void operator()(CosDoc document) const { cos::closeDocument(document); }
};
using Revision = std::unique_ptr<std::remove_pointer_t<CosDoc>, CloseDocument>;

// The document as it was signed, out of all that its file holds. Null where nothing was written
// behind the signature, and in a file that was written anew: there it tells other places.
Revision openSigned(PDDoc document, CosObj signature, std::string_view file);
// The same where a signature is known by its end only.
Revision openRevisionUntil(PDDoc document, std::int64_t end, std::string_view file);
// As it was before anybody appended anything to its file; null where nobody has.
Revision openFirst(PDDoc document, std::string_view file);

// Opens the bytes of a file as a document of its own, for what a revision alone can't tell. `use`
// isn't called where they can't be opened, and its errors end there.
void useOpened(std::string_view file, const std::function<void(PDDoc)>& use);
// The same for an XFA form as a person would see it, whose scripts write its texts anew.
void useOpenedForm(std::string_view file, const std::function<void(PDDoc)>& use);

// What a signature covers, as every program writes it: two starts, each with its length. `position`
// is behind the key.
inline constexpr std::string_view byteRangeKey = "/ByteRange";
std::optional<std::array<std::size_t, 4>> readByteRange(
    std::string_view file, std::size_t position);
// Whether the other file is a version of this one and has a signature that this one lacks, in
// whatever revision. Who makes a file anew replaces the former one that he has signed himself.
bool isOtherwiseSigned(PDDoc document, std::string_view file, std::string_view other);

}
