/*
 * Turns the characters of a run into glyphs for syllables whose parts change places. The input
 * queue reads one character ahead and gives nodes with a class, a glyph and a feature mask.
 * Internal queues hold and reorder these nodes, formSyllable substitutes their glyphs one feature
 * group after the other, and the output queue appends the result to the line. Input must be
 * started first, because the number of characters read bounds how far a queue may grow. Forming
 * and probing share the same working lists.
 */
#include "forms/engine/shaping/scripts/indic/processor.h"

#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/scripts/indic/indic_script.h"

#include <bit>

namespace shaping {

namespace {

using Node = IndicProcessor::Node;

// Entry n is the tag for bit n of a feature mask, so the order must match the Feature enum: haln
// is bit 13 and stands at index 13.
constexpr Tag indicFeatureTags[] = {"nukt"_tag, "akhn"_tag, "rphf"_tag, "pref"_tag, "abvf"_tag,
    "blwf"_tag, "pstf"_tag, "half"_tag, "vatu"_tag, "pres"_tag, "abvs"_tag, "blws"_tag, "psts"_tag,
    "haln"_tag, "clig"_tag, "init"_tag, "cfar"_tag, "cjct"_tag, "rkrf"_tag};

}

void IndicProcessor::InternalQueue::pushFront(Node node)
{
    // Dropping the end of input lets a caller push what it popped from an empty queue without a
    // test.
    if (node.charClass != endOfInput)
        nodes_.insert(nodes_.begin(), node);
}

void IndicProcessor::InternalQueue::pushBack(Node node)
{
    if (node.charClass != endOfInput)
        nodes_.push_back(node);
}

Node IndicProcessor::InternalQueue::popFront()
{
    const Node node = front();
    if (!isEmpty())
        nodes_.erase(nodes_.begin());
    return node;
}

Node IndicProcessor::InternalQueue::popBack()
{
    const Node node = back();
    if (!isEmpty())
        nodes_.pop_back();
    return node;
}

void IndicProcessor::InternalQueue::markAll(std::uint32_t mask)
{
    for (Node& node : nodes_)
        node.featureMask |= mask;
}

void IndicProcessor::InternalQueue::prependAllTo(InternalQueue& other)
{
    moveBackUntil(other, [](const Node&) { return false; });
}

void IndicProcessor::InternalQueue::appendAllTo(InternalQueue& other)
{
    moveFrontUntil(other, [](const Node&) { return false; });
}

void IndicProcessor::InternalQueue::prependReversedTo(InternalQueue& other)
{
    // Where this queue holds A B C, the other one then begins with C B A.
    std::ranges::reverse(nodes_);
    prependAllTo(other);
}

void IndicProcessor::InternalQueue::appendReversedTo(InternalQueue& other)
{
    std::ranges::reverse(nodes_);
    appendAllTo(other);
}

void IndicProcessor::InternalQueue::moveBackUntil(InternalQueue& other, Predicate stays)
{
    // The base of a reverse iterator is the position behind the node it found. For A B C, where
    // the predicate holds for B, C moves and B stays. Where it holds for no node, the base is the
    // beginning, and the whole queue moves in its order.
    const auto first = std::find_if(nodes_.rbegin(), nodes_.rend(), stays).base();
    other.nodes_.insert(other.nodes_.begin(), first, nodes_.end());
    nodes_.erase(first, nodes_.end());
}

void IndicProcessor::InternalQueue::moveFrontUntil(InternalQueue& other, Predicate stays)
{
    const auto end = std::ranges::find_if(nodes_, stays);
    other.nodes_.insert(other.nodes_.end(), nodes_.begin(), end);
    nodes_.erase(nodes_.begin(), end);
}

void IndicProcessor::InputQueue::startInput(int index, std::uint32_t featureMask)
{
    defaultFeatureMask_ = featureMask;
    startIndex_ = index;
    // One before the start, since readNext steps forward first. The count read is then 0 while the
    // first character is in front.
    currentIndex_ = index - 1;
    readNext();
}

Node IndicProcessor::InputQueue::popFront()
{
    const Node node = current_;
    readNext();
    return node;
}

Node IndicProcessor::InputQueue::makeNode(char32_t code) const
{
    // Unclassified, so that the output does not drop it like a joiner and a queue does not refuse
    // it as the end of input.
    return {code, engine_.currentFont->getGlyphForChar(code), unclassified, defaultFeatureMask_};
}

void IndicProcessor::InputQueue::readNext()
{
    // An empty node has the class endOfInput, so that is what stays in front behind the last
    // character of the run.
    current_ = {};
    if (++currentIndex_ >= engine_.fontRunEnd())
        return;
    const char32_t code = engine_.chars.at(currentIndex_).code;
    // The class is that of the character in the text, even where the mapping below puts another
    // code in its place.
    current_ = {code, noGlyph, engine_.currentScript->getCharClass(code), defaultFeatureMask_};
    if (current_.charClass == zwj) {
        current_.glyph = engine_.currentFont->getZwjGlyph();
    } else if (current_.charClass == zwnj) {
        current_.glyph = engine_.currentFont->getSpaceGlyph();
    } else if (current_.charClass != foreign) {
        if (const MappedChar mapped = engine_.mapChar(code, currentIndex_); mapped.info) {
            current_.code = mapped.code;
            current_.glyph = mapped.info->glyph;
        } else {
            current_.charClass = foreign;
        }
        // The syllable's glyphs must not get the style of the character behind it.
        engine_.run.style = engine_.chars.at(startIndex_).style;
    }
}

void IndicProcessor::OutputQueue::pushBack(const Node& node)
{
    // A non-joiner leaves a marker without width in the line, a joiner leaves nothing.
    if (node.charClass == zwnj)
        engine_.appendSpecialGlyph(node.glyph, GlyphKind::marker, 0);
    if (node.isJoiner())
        return;
    const GlyphKind kind
        = engine_.currentFont->isMark(node.glyph) ? GlyphKind::mark : GlyphKind::base;
    FenlixStrike& strike = engine_.appendSpecialGlyph(node.glyph, kind, naturalAdvance);
    if (!engine_.currentScript->isStandaloneChar(node.code))
        strike.glyphFlags |= dependentGlyph;
}

void IndicProcessor::OutputQueue::takeAll(InternalQueue& queue)
{
    for (const Node& node : queue.nodes_)
        pushBack(node);
    queue.clear();
}

void IndicProcessor::findRanges(std::span<const Node> nodes, std::uint32_t featureBits)
{
    ranges_.clear();
    // Each round clears the lowest bit, so the ranges come in the order of the features and,
    // within one, from left to right. Nodes with the bit as 1 1 0 1 give the ranges 0 to 1 and 3
    // to 3, both ends included.
    for (; featureBits != 0; featureBits &= featureBits - 1) {
        const int bit = std::countr_zero(featureBits);
        bool isOpen = false;
        for (int i = 0; i < std::ssize(nodes); ++i) {
            const bool hasFeature = nodes[i].featureMask >> bit & 1;
            if (hasFeature && isOpen)
                ranges_.back().last = i;
            else if (hasFeature)
                ranges_.push_back({indicFeatureTags[bit], 1, i, i});
            isOpen = hasFeature;
        }
    }
}

void IndicProcessor::applyIndicFeatures(InternalQueue& queue, std::uint32_t featureBits)
{
    // The font engine bounds the growth in one request, but a syllable goes through many.
    constexpr int maxGlyphsPerCharacter = 4, spareGlyphs = 8;
    findRanges(queue.nodes_, featureBits);
    // With three characters read, a queue of more than 20 nodes is left as it is.
    if (ranges_.empty()
        || queue.size() > maxGlyphsPerCharacter * input.getCountRead() + spareGlyphs)
        return;

    // Through every edit a glyph keeps its segment, which here is the number of its node.
    strikes_.resize(queue.size());
    for (int i = 0; i < queue.size(); ++i) {
        strikes_.at(i).glyph = queue.nodes_[i].glyph;
        strikes_.at(i).segment = i;
    }
    applyIndicRanges(engine_, strikes_, ranges_);

    formed_.clear();
    for (int i = 0; i < strikes_.getCount(); ++i) {
        const FenlixStrike& strike = strikes_.at(i);
        // Where one glyph became several, each of them gets a copy of the node, so that code and
        // feature mask are still there for the next group.
        Node& node = formed_.emplace_back(queue.nodes_[strike.segment]);
        node.glyph = strike.glyph;
        // A ligature that begins with a joiner must not be dropped like one.
        if (node.isJoiner() && strike.substState == SubstState::ligated)
            node.charClass = unclassified;
    }
    queue.nodes_.swap(formed_);
}

void IndicProcessor::formSyllable(
    InternalQueue& queue, std::initializer_list<std::uint32_t> featureGroups)
{
    constexpr std::size_t maxKnownSyllables = 1024, maxKeyLength = 32;
    key_ = {engine_.currentFont->getSerialNumber(), engine_.run.language};
    // Mask and glyph belong to the key, because the same characters can carry other features after
    // a reordering.
    for (const Node& node : queue.nodes_)
        key_ += {node.code, node.glyph, node.featureMask};
    if (const auto known = knownSyllables_.find(key_); known != knownSyllables_.end()) {
        queue.nodes_ = known->second;
        return;
    }
    for (const std::uint32_t features : featureGroups)
        applyIndicFeatures(queue, features);
    // A full store is emptied as a whole, so no order of use has to be kept.
    if (knownSyllables_.size() == maxKnownSyllables)
        knownSyllables_.clear();
    // The key has two entries and three more for each node, so syllables of up to ten nodes are
    // kept.
    if (key_.size() <= maxKeyLength)
        knownSyllables_.emplace(key_, queue.nodes_);
}

bool IndicProcessor::probe(Feature feature, std::initializer_list<Node> nodes)
{
    probeQueue_.nodes_ = nodes;
    probeQueue_.markAll(feature);
    applyIndicFeatures(probeQueue_, feature);
    // A ligature of two nodes leaves one and gives true. One glyph in place of another leaves the
    // number as it was and gives false.
    return probeQueue_.size() != std::ssize(nodes);
}

}
