/*
 * Decodes and encodes the data of PDF streams by running them through the filters their dictionary
 * names. The dictionary is first turned into an ordered filter list, which decoding walks forwards
 * and encoding backwards. Flate is handled here with zlib, together with the PNG row predictors,
 * while other filters and predictor 2 go to qpdf. Output is bounded while it is produced: a stage
 * that passes its limit stops early with slightly too much data, and the caller takes that excess
 * as the signal to raise an error. Row-wise decoding takes a separate path that never holds the
 * whole decoded stream.
 */
#include "pellumo/cos/filters.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/limits.h"
#include "pellumo/cos/lookups.h"
#include "pellumo/cos/objects.h"
#include "system/evaluation_time.h"

// qpdf reads this macro in its headers, so it must be defined before the first of them is
// included.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/Pipeline.hh>
#include <qpdf/QPDF.hh>

#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <limits>
#include <stdexcept>
#include <string_view>
#include <vector>

namespace pellumo::cos {
namespace {

struct Filter {
    std::string name;
    CosObj parameters; // a dictionary or the null object
};

// The short key counts only when the long one yields null, so with both present the long one wins.
CosObj entryOf(CosObj dictionary, const char* key, const char* shortKey)
{
    const CosObj value = getDictEntry(dictionary, internAtom(key));
    return getObjectType(value) == CosKind::null ? getDictEntry(dictionary, internAtom(shortKey))
                                                 : value;
}

// Gives the filters in decoding order. Anything other than a name or an array gives an empty list,
// the same as no filter at all.
std::vector<Filter> filtersOf(CosObj dictionary)
{
    const CosObj names = entryOf(dictionary, "Filter", "F");
    const CosObj parameters = entryOf(dictionary, "DecodeParms", "DP");
    const bool isList = getObjectType(parameters) == CosKind::array;
    std::vector<Filter> filters;
    if (getObjectType(names) == CosKind::name)
        filters.push_back(
            {atomName(getNameAtom(names)), isList ? getArrayItem(parameters, 0) : parameters});
    if (getObjectType(names) == CosKind::array)
        for (std::int32_t i = 0; i < getArrayLength(names); ++i) {
            // Items that are not names are skipped, but parameters are still looked up by the
            // original index. With names [A, 5, B], B is paired with parameter item 2, not 1.
            const CosObj name = getArrayItem(names, i);
            if (getObjectType(name) == CosKind::name)
                filters.push_back({atomName(getNameAtom(name)),
                    isList ? getArrayItem(parameters, i) : getNullObject()});
        }
    return filters;
}

// Falls back to `absent` both when there is no parameter dictionary and when the entry gives no
// integer.
std::int64_t parameter(const Filter& filter, const char* key, std::int64_t absent)
{
    return getObjectType(filter.parameters) == CosKind::dictionary
        ? integerEntry(filter.parameters, key).value_or(absent)
        : absent;
}

// Until `take` wants no more pieces. False for damaged data.
template <class Take> bool inflatePieces(const std::string& data, Take take)
{
    z_stream stream{};
    if (inflateInit(&stream) != Z_OK)
        raiseError(errOutOfMemory);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = static_cast<uInt>(data.size());
    // The buffer is sized to the input, so 100 bytes get 656 and large inputs stop at 256 KiB. It
    // is also the most that one call of `take` receives, and so the most by which a limit can be
    // overrun.
    std::vector<char> piece(std::min<std::size_t>(data.size() * 4 + 256, 1 << 18));
    int status = Z_OK;
    bool isWanted = true;
    while (status == Z_OK && isWanted) {
        stream.next_out = reinterpret_cast<Bytef*>(piece.data());
        stream.avail_out = static_cast<uInt>(piece.size());
        status = inflate(&stream, Z_NO_FLUSH);
        isWanted = take(std::string_view{piece.data(), piece.size() - stream.avail_out});
    }
    inflateEnd(&stream);
    // Z_OK remains only when `take` ended the loop, which is no damage. Truncated data end in
    // Z_BUF_ERROR and give false, though the pieces before the break were already handed over.
    return status == Z_STREAM_END || status == Z_OK;
}

// It stops soon after `limit` bytes.
std::string inflateBytes(const std::string& data, std::size_t limit, bool& isSound)
{
    std::string result;
    // The flag is only ever cleared, so damage in one filter is still known after later ones
    // succeed. What was inflated before the damage is returned all the same.
    isSound &= inflatePieces(data, [&](std::string_view piece) {
        result += piece;
        return result.size() <= limit;
    });
    return result;
}

// The PNG predictors are the only ones that cross-reference streams use.
void undoPngPrediction(int kind, std::string& row, const std::string& above, std::size_t pixel)
{
    if (kind == 0)
        return;
    // Works in place from left to right, because row[i - pixel] must already be restored when it
    // serves as the left neighbour. `above` must be at least as long as `row`. A kind above 4
    // predicts 0 and leaves the row as it is.
    for (std::size_t i = 0; i < row.size(); ++i) {
        const int left = i >= pixel ? static_cast<unsigned char>(row[i - pixel]) : 0;
        const int up = static_cast<unsigned char>(above[i]);
        const int corner = i >= pixel ? static_cast<unsigned char>(above[i - pixel]) : 0;
        int predicted = 0;
        if (kind == 1) {
            predicted = left;
        } else if (kind == 2) {
            predicted = up;
        } else if (kind == 3) {
            predicted = (left + up) / 2;
        } else if (kind == 4) {
            // These are the distances from left + up - corner to each neighbour, with that sum
            // cancelled out. For left 10, up 20, corner 12 the estimate is 18, the distances are
            // 8, 2 and 6, and up is chosen. Ties go to left first, then up.
            const int toLeft = std::abs(up - corner), toUp = std::abs(left - corner);
            const int toCorner = std::abs(left + up - 2 * corner);
            predicted = toLeft <= toUp && toLeft <= toCorner ? left
                : toUp <= toCorner                           ? up
                                                             : corner;
        }
        // The sum wraps modulo 256, as PNG filtering requires: 200 + 100 gives 44.
        row[i] = static_cast<char>(row[i] + predicted);
    }
}

std::string undoPngPrediction(const std::string& data, std::size_t rowLength, std::size_t pixel)
{
    std::string result;
    result.reserve(data.size());
    std::string above(rowLength, '\0');
    // Each row is preceded by one byte with its kind. With rowLength 4, 12 bytes give rows at 0, 5
    // and 10, the last only one byte long, so 9 bytes result. A lone kind byte at the end makes no
    // row.
    for (std::size_t start = 0; start + 1 < data.size(); start += rowLength + 1) {
        std::string row = data.substr(start + 1, rowLength);
        undoPngPrediction(data[start], row, above, pixel);
        result += row;
        row.resize(rowLength);
        above = std::move(row);
    }
    return result;
}

// Takes what qpdf decodes, and stops it soon after `limit` bytes.
struct Collector final : Pipeline {
    explicit Collector(std::size_t limit)
        : Pipeline{"collector", nullptr}
        , limit{limit}
    {
    }
    void write(const unsigned char* piece, std::size_t length) override
    {
        // The write that crosses the limit is still kept, and only the next one throws. That
        // leaves `bytes` longer than the limit, which is how the overrun is recognised later.
        if (isFull())
            throw std::runtime_error{"too much data"};
        bytes.append(reinterpret_cast<const char*>(piece), length);
    }
    void finish() override { }
    bool isFull() const { return bytes.size() > limit; }

    const std::size_t limit;
    std::string bytes;
};

// The filters that are rare enough to leave to qpdf.
bool decodeByLibrary(const Filter& filter, std::string& data, std::size_t limit)
{
    Collector decoded{limit};
    bool isDecoded = false;
    try {
        QPDF qpdf;
        qpdf.setSuppressWarnings(true);
        qpdf.emptyPDF();
        auto parameters = QPDFObjectHandle::newDictionary();
        for (const char* key :
            {"Predictor", "Colors", "BitsPerComponent", "Columns", "EarlyChange", "ColorTransform"})
            if (const std::int64_t value = parameter(filter, key, -1); value >= 0)
                parameters.replaceKey(std::string{"/"} + key, QPDFObjectHandle::newInteger(value));
        auto stream = QPDFObjectHandle::newStream(&qpdf, data);
        auto dictionary = stream.getDict();
        dictionary.replaceKey("/Filter", QPDFObjectHandle::newName("/" + filter.name));
        if (!parameters.getKeys().empty()) // a filter that takes none refuses even an empty one
            dictionary.replaceKey("/DecodeParms", parameters);
        bool isKnown = false;
        isDecoded = stream.pipeStreamData(&decoded, &isKnown, 0, qpdf_dl_all, true) && isKnown;
    } catch (const std::exception&) {
    }
    // A full collector counts as success although decoding was broken off, so that the caller sees
    // the excess size and raises its error. Any other failure leaves `data` untouched.
    if (!isDecoded && !decoded.isFull())
        return false;
    data = std::move(decoded.bytes);
    return true;
}

// The data are cut soon after `limit` bytes.
bool decode(const Filter& filter, std::string& data, std::size_t limit, bool& isSound)
{
    if (filter.name == "Crypt") // undone where the stream was read
        return true;
    const std::int64_t predictor = parameter(filter, "Predictor", 1);
    const std::int64_t colors = parameter(filter, "Colors", 1);
    const std::int64_t depth = parameter(filter, "BitsPerComponent", 8);
    const std::int64_t columns = parameter(filter, "Columns", 1);
    // Bounds a predicted row to maxRowBytes before any row size is computed. Dividing the limit,
    // rather than multiplying by `columns`, avoids overflow with a huge value; the earlier tests
    // rule out a zero divisor.
    if (predictor > 1
        && (colors < 1 || colors > 32 || depth < 1 || depth > 16 || columns < 1
            || columns > maxRowBytes * 8 / (colors * depth)))
        return false;
    if ((filter.name != "FlateDecode" && filter.name != "Fl") || predictor == 2)
        return decodeByLibrary(filter, data, limit);
    data = inflateBytes(data, limit, isSound);
    // Data over the limit are not worth unpredicting, since the caller rejects them.
    if (predictor >= 10 && data.size() <= limit) {
        const std::size_t pixelBits = static_cast<std::size_t>(colors * depth);
        // Both sizes round up to whole bytes. Three colors of 8 bits and 100 columns give rows of
        // 300 bytes and pixels of 3; at 1 bit per pixel the distance is still 1 byte.
        const std::size_t rowLength = (pixelBits * static_cast<std::size_t>(columns) + 7) / 8;
        if (rowLength > data.size())
            return data.empty();
        data = undoPngPrediction(data, rowLength, (pixelBits + 7) / 8);
    }
    return true;
}

}

// An array without a single name counts as having no filter.
bool hasFilter(CosObj streamDictionary)
{
    return !filtersOf(streamDictionary).empty();
}

bool decodeStreamData(CosObj streamDictionary, std::string& data)
{
    // A file may use one large stream any number of times.
    const os::EvaluationTime time;
    if (os::EvaluationTime::isUp())
        raiseError(errDecodesTooLarge);
    std::size_t room = maxDecodedBytes;
    return decodeStreamData(streamDictionary, data, room);
}

// `room` is a budget the caller can share between streams, and every stage is charged, not just
// the last. From 1000, stages of 300 and 600 bytes leave 100, and a further 200 raises. `*isSound`
// must start as true, as it is only ever cleared. On false, `data` may hold the result of an
// earlier stage.
bool decodeStreamData(CosObj streamDictionary, std::string& data, std::size_t& room, bool* isSound)
{
    bool ignored = true;
    for (const Filter& filter : filtersOf(streamDictionary)) {
        const std::size_t limit = std::min(room, maxDecodedBytes);
        if (!decode(filter, data, limit, isSound ? *isSound : ignored))
            return false;
        // Taking the smaller value keeps the unsigned budget from wrapping below zero.
        room -= std::min(data.size(), room);
        if (data.size() > limit)
            raiseError(errDecodesTooLarge);
    }
    return true;
}

// Hands over rows one at a time, each view valid only during the call. False is returned only
// before the first row, so a caller can still choose another way. An incomplete last row is
// dropped, and damaged data simply end the rows early with true.
bool decodeRows(CosObj streamDictionary, const std::string& data, std::size_t rowLength,
    const std::function<void(std::string_view)>& take)
{
    const std::vector<Filter> filters = filtersOf(streamDictionary);
    if (filters.size() > 1 || rowLength == 0 || rowLength > maxRowBytes)
        return false;
    if (filters.empty()) {
        for (std::string_view rest = data; rest.size() >= rowLength; rest.remove_prefix(rowLength))
            take(rest.substr(0, rowLength));
        return true;
    }
    const Filter& filter = filters.front();
    const std::int64_t predictor = parameter(filter, "Predictor", 1);
    const bool isPredicted = predictor >= 10;
    const std::int64_t pixelBits
        = parameter(filter, "Colors", 1) * parameter(filter, "BitsPerComponent", 8);
    if ((filter.name != "FlateDecode" && filter.name != "Fl") || predictor == 2
        || (isPredicted && (pixelBits < 1 || pixelBits > 32 * 16)))
        return false;

    const os::EvaluationTime time;
    std::string row, above(rowLength, '\0');
    inflatePieces(data, [&](std::string_view piece) {
        while (!piece.empty()) {
            // isPredicted adds 1 for the kind byte. Pieces end anywhere, so a partial row stays in
            // `row` until the next piece completes it.
            const std::string_view part = piece.substr(0, rowLength + isPredicted - row.size());
            row += part;
            piece.remove_prefix(part.size());
            if (row.size() < rowLength + isPredicted)
                break;
            if (isPredicted) {
                const int kind = row[0];
                row.erase(0, 1);
                undoPngPrediction(kind, row, above, static_cast<std::size_t>(pixelBits + 7) / 8);
                // The restored row is copied before `take`, since the next row is predicted from
                // it.
                above = row;
            }
            take(row);
            row.clear();
        }
        return !os::EvaluationTime::isUp();
    });
    if (os::EvaluationTime::isUp())
        raiseError(errDecodesTooLarge);
    return true;
}

// Goes from the last filter to the first, the reverse of decoding. Only plain FlateDecode is
// supported, and on false `data` may already have been deflated by a later filter in the list.
bool encodeStreamData(CosObj streamDictionary, std::string& data)
{
    const std::vector<Filter> filters = filtersOf(streamDictionary);
    for (auto filter = filters.rbegin(); filter != filters.rend(); ++filter) {
        if (filter->name != "FlateDecode" || parameter(*filter, "Predictor", 1) != 1)
            return false;
        data = deflateBytes(data);
    }
    return true;
}

std::string deflateBytes(const std::string& data)
{
    // Most streams are short. For those, a large window takes longer to clear than to use.
    const int window = std::clamp(static_cast<int>(std::bit_width(data.size())), 9, 15);
    z_stream stream{};
    if (deflateInit2(
            &stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, window, window - 7, Z_DEFAULT_STRATEGY)
        != Z_OK)
        raiseError(errOutOfMemory);
    std::string result(deflateBound(&stream, static_cast<uLong>(data.size())), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.next_out = reinterpret_cast<Bytef*>(result.data());
    int state = Z_OK;
    // It counts in 32 bits.
    constexpr std::size_t most = std::numeric_limits<uInt>::max();
    for (std::size_t read = 0; state == Z_OK;) {
        stream.avail_in = static_cast<uInt>(std::min(data.size() - read, most));
        stream.avail_out = static_cast<uInt>(std::min(result.size() - stream.total_out, most));
        // Z_FINISH may be passed only once the remaining input fits into avail_in. Empty data
        // finish on the first call and still give a valid zlib stream.
        state = deflate(&stream, read + stream.avail_in == data.size() ? Z_FINISH : Z_NO_FLUSH);
        read = stream.total_in;
    }
    result.resize(stream.total_out);
    result.shrink_to_fit(); // documents keep thousands of them
    // The zlib state is released before the check below, which may raise.
    deflateEnd(&stream);
    if (state != Z_STREAM_END)
        raiseError(errOutOfMemory);
    return result;
}

}
