#pragma once

#include <algorithm>
#include <cassert>
#include <vector>

namespace shaping {

// Records in a row, with a gap that stays where the last edit was: a pass that edits its way along
// a paragraph moves each record once. Indices never see the gap. Edits end all references.
template <class Record> class RecordBuffer {
public:
    RecordBuffer() = default;
    RecordBuffer(const RecordBuffer& other) { *this = other; }
    RecordBuffer(RecordBuffer&&) = default;
    RecordBuffer& operator=(RecordBuffer&&) = default;
    // Without the gap, which is as long as the longest text that the buffer has held.
    RecordBuffer& operator=(const RecordBuffer& other)
    {
        if (this == &other)
            return *this;
        const auto gap = other.records_.begin() + other.gapStart_;
        records_.assign(other.records_.begin(), gap);
        records_.insert(records_.end(), gap + other.gapLength_, other.records_.end());
        gapStart_ = count_ = other.count_;
        gapLength_ = 0;
        return *this;
    }

    int getCount() const { return count_; }
    Record& at(int index) { return records_[placeOf(index)]; }
    const Record& at(int index) const { return records_[placeOf(index)]; }

    void reserve(int count)
    {
        if (count <= count_ + gapLength_)
            return;
        moveGapTo(count_);
        records_.resize(count + spareRecords);
        gapLength_ = count + spareRecords - count_;
    }

    // The record may be one of this buffer.
    void insert(int index, int count, Record record)
    {
        assert(index >= 0 && index <= count_ && count >= 0);
        if (gapLength_ < count)
            reserve(count_ + count + count_ / 2);
        moveGapTo(index);
        std::fill_n(records_.begin() + index, count, record);
        gapStart_ += count;
        gapLength_ -= count;
        count_ += count;
    }

    Record& append()
    {
        if (gapStart_ != count_ || gapLength_ == 0) {
            insert(count_, 1, Record());
            return at(count_ - 1);
        }
        ++gapStart_;
        --gapLength_;
        return records_[count_++] = Record();
    }

    void remove(int index, int count)
    {
        assert(index >= 0 && count >= 0 && index + count <= count_);
        moveGapTo(std::clamp(gapStart_, index, index + count));
        gapStart_ = index;
        gapLength_ += count;
        count_ -= count;
    }

    void resize(int count)
    {
        if (count < count_)
            remove(count, count_ - count);
        else
            insert(count_, count - count_, Record());
    }

    // Puts records of another buffer in the place of `oldCount` of these.
    void replaceRange(const RecordBuffer& source, int start, int count, int index, int oldCount)
    {
        remove(index, oldCount);
        insert(index, count, Record());
        for (int i = 0; i < count; ++i)
            at(index + i) = source.at(start + i);
    }

    void reverse(int first, int end)
    {
        for (--end; first < end; ++first, --end)
            std::swap(at(first), at(end));
    }

private:
    static constexpr int spareRecords = 16;

    int placeOf(int index) const
    {
        assert(index >= 0 && index < count_);
        return index < gapStart_ ? index : index + gapLength_;
    }

    void moveGapTo(int index)
    {
        const auto gap = records_.begin() + gapStart_;
        const auto target = records_.begin() + index;
        if (gapLength_ > 0 && index < gapStart_)
            std::move_backward(target, gap, gap + gapLength_);
        else if (gapLength_ > 0)
            std::move(gap + gapLength_, target + gapLength_, gap);
        gapStart_ = index;
    }

    std::vector<Record> records_;
    int count_ = 0;
    int gapStart_ = 0;
    int gapLength_ = 0;
};

}
