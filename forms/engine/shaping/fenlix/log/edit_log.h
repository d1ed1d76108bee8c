#pragma once

#include "forms/engine/shaping/fenlix/log/stretches.h"

#include <compare>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace shaping {

// A place inside a character or glyph. The end of one is equal to the start of the next.
struct LogPosition {
    int index = 0;
    int percentage = 0;

    std::int64_t hundredths() const { return index * std::int64_t{100} + percentage; }
    auto operator<=>(const LogPosition& other) const { return hundredths() <=> other.hundredths(); }
    bool operator==(const LogPosition& other) const { return hundredths() == other.hundredths(); }
};

struct LogRange {
    LogPosition start;
    LogPosition end;

    bool operator==(const LogRange&) const = default;
};

enum class EditKind : std::uint8_t {
    ligature = 0x80,
    multiple,
    deletion,
    reversal,
    move,
    single,
    replacement,
    merge,
};

// `oldCount` glyphs at `index` became `newCount`. Those of a ligature need not be neighbours.
struct EditRecord {
    EditKind kind;
    int index;
    int oldCount;
    int newCount;
    // Where a moved block ends up. The glyph that shows a merged one, counted before the merge.
    int target = 0;
    int percentage = 0; // of a merge, inside that glyph
    int marks = 0; // among the last components of a ligature
    int firstComponent = 0; // see EditLog::componentsOf
};

struct Cluster {
    int start;
    int length;
};

struct GlyphPosition : LogPosition {
    bool reversed = false;
    int component = 0; // of the ligature that the character went into
};

// All that was done to a line's glyphs, which began as one for each character. A version is the
// number of records at some time.
class EditLog {
public:
    void clear(int characters);
    int version() const { return static_cast<int>(records_.size()); }
    std::span<const EditRecord> records(int from = 0) const
    {
        return std::span(records_).subspan(from);
    }
    std::span<const int> componentsOf(const EditRecord& ligature) const // rising
    {
        return std::span(components_).subspan(ligature.firstComponent, ligature.oldCount);
    }
    // Forgets the records made since.
    void cutBackTo(int version);
    bool hasOnlySingles(int from) const;

    void RecordSingle(int index);
    void RecordMultiple(int count, int index);
    void RecordDeletion(int count, int index);
    void RecordReversal(int count, int first);
    void RecordMove(int from, int to, int count);
    void RecordReplace(int oldCount, int index, int newCount);
    void RecordMerge(int percentage, int removed, int shownBy);
    void RecordLigatureStart();
    void RecordLigatureComponent(int index);
    void RecordLigatureEnd(int marks);
    void RecordCluster(int start, int length); // in the order of the text

    // The most glyphs there were at any time since.
    int PeakLength(int length, int from = 0) const;
    // Only clusters of several characters are known.
    const Cluster* findCluster(int character) const;
    // A base takes the first two thirds of its cluster, and its marks share the rest.
    LogPosition ClusterPosition(LogPosition character) const;
    GlyphPosition MapCharToGlyph(LogPosition character, int from = 0) const;
    LogPosition MapGlyphToChar(LogPosition glyph, int downTo = 0) const;

    // Through one record.
    void mapForward(const EditRecord& record, GlyphPosition& position) const;
    void mapBackward(const EditRecord& record, LogPosition& position) const;

    // This log is an earlier version of the source. It gets the later records, but for those inside
    // a window of glyphs, as if nothing had been done there.
    void CopyLogExcludingWindow(const EditLog& source, int first, int count);

    int charCount = 0;
    int glyphCount = 0; // while a line is shaped, by how many its glyphs have grown
    std::vector<Cluster> clusters;

private:
    // What a block of records does, so that a position need only go through those that touch it.
    struct Summary {
        Stretches forward;
        Stretches backward;
    };

    void add(const EditRecord& record);
    const Summary& summaryOf(int first, int count) const;

    std::vector<EditRecord> records_;
    std::vector<int> components_;
    int ligatureStart_ = 0;
    // Made on demand. A block's length is a power of two that divides its first record's number,
    // so its middle names it.
    mutable std::vector<Summary> summaries_;
};

}
