#pragma once

#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/fenlix/log/edit_log.h"
#include "forms/engine/shaping/fenlix/strikes.h"
#include "forms/engine/shaping/scripts/indic/blocks.h"
#include "forms/engine/shaping/scripts/simple_scripts.h"

#include <string>

namespace shaping {

inline constexpr char32_t noBreakSpace = 0x00A0;
inline constexpr CodeRange dandas{0x0964, 0x0965};

// A consonant of a syllable.
struct IndicNode {
    bool hasJoinerAfterHalant() const { return zwjAfterHalant || zwnjAfterHalant; }

    char32_t code;
    bool nukta = false;
    bool halant = false; // is written with it
    bool rakarAttached = false;
    bool zwnjAfterHalant = false;
    bool zwjAfterHalant = false;
    bool zwjBeforeHalant = false;
    bool rakarCandidate = false;
    bool belowBaseForm = false;
    bool postBaseForm = false;
    bool deadBase = false; // a halant is still owed, behind all that hangs on it
    bool independentVowelNode = false;
};

// Reads a syllable, writes it in the order that the font's features expect, and has the font form
// it alone. Every character but a joiner is written.
class WRIndicScript : public WRNamedScript {
public:
    std::optional<int> processCluster(int position, int glyphStart) override;
    bool acceptsChar(char32_t) const override;
    bool isStandaloneChar(char32_t code) const override { return !block_.ownLetters.holds(code); }
    std::span<const Tag> getPositioningFeatures() const override;
    ComponentLocator getComponentLocator() const override;
    std::uint32_t filterPlacementFlags(std::uint32_t) const override;

protected:
    enum class SyllableType { none, consonant, halant, independentVowel, loneVowelSign, loneMark };
    using Nodes = std::span<IndicNode>;

    // `nodeValue` is what `emitNode` gives its ranges; only those of one value merge.
    WRIndicScript(FenlixImpl&, const IndicBlock&, int nodeValue = 1);

    // Reading

    // `none` ends a syllable: also outside the run, and for a character of another font.
    IndicClass getCharAndClass(int index, char32_t& code);
    // The character that is read next.
    IndicClass aheadClass() const { return aheadClass_; }
    char32_t ahead() const { return ahead_; }
    char32_t take();
    bool takeIf(char32_t code);

    virtual void parseSyllable();
    void parseConsonants();
    virtual void takeConsonant();
    virtual bool isRa(char32_t code) const { return code == block_.ra; }
    // Asked of a ra and halant that begin a syllable.
    virtual bool formsReph(const IndicNode&) const;
    // These two say whether the syllable may go on.
    virtual bool takeJoinerAfterConsonant(IndicNode&);
    virtual bool continuesAfterHalant(IndicNode&);
    void takeJoinerAfterHalant(IndicNode&); // a non-joiner is noted, but left
    void collectModifiers();

    // Finding the base

    virtual void findBaseConsonant();
    virtual bool takesPostBaseForm(const IndicNode&) const;
    virtual bool takesBelowBaseForm(const IndicNode&) const;
    // Whether a below-base consonant before the base looks further back than this one for its own.
    virtual bool isPassedOver(const IndicNode& node) const { return takesBelowBaseForm(node); }
    // False when there was none.
    bool attachRakars();
    // These begin at the last consonant, and move the base towards the first.
    void startAtLastConsonant();
    bool baseHangsOnAnother() const;
    void scanPostBase();
    void scanBelowBase();
    void reviewPreBaseConsonants();

    IndicNode& base() { return nodes_[baseNode_]; }
    Nodes preBaseList() { return Nodes(nodes_).first(baseNode_); }
    Nodes belowBaseList() { return Nodes(nodes_).first(firstPostBase_).subspan(baseNode_ + 1); }
    Nodes postBaseList() { return Nodes(nodes_).subspan(firstPostBase_); }

    // Writing. Indices count in what is written of the syllable.

    virtual void writeSyllable() = 0;
    virtual void writeHalantSyllable();
    virtual void writeReph(int value);
    virtual void emitNode(IndicNode&, bool isLast);
    virtual void addSyllableFeatures();
    // The character whose glyph the pre-base vowel goes in front of.
    virtual int getVowelTarget() const { return basePosition_; }

    int getSyllableCharCount() const { return static_cast<int>(syllableChars_.size()); }
    int lastWritten() const { return getSyllableCharCount() - 1; }
    void write(std::initializer_list<char32_t> codes); // but for zeros
    void addRange(Tag, int first, int last, int value = featureOn);
    void addOverSyllable(FeatureRangeList&, std::initializer_list<Tag>, int value);
    void emitNukta(const IndicNode&);
    // Over a consonant from `first` on and its halant, which was written last.
    void addFormRanges(const IndicNode&, int first);
    // Writes the halant that the consonant still owes, if any.
    void emitDeadHalant(const IndicNode&, FeatureRangeList&, int value = featureOn);
    void emitPreBaseConsonants();
    void emitBase(bool isLast = false);
    void emitNodeList(Nodes);
    // The pre-base vowel, the consonants before the base, and the base.
    void emitThroughBase();
    // A final halant is shown as such, unless a joiner asks for the half form.
    void chooseFormOfDeadBase();

    // Whether the font makes one glyph of the characters. The ranges count from the first of them.
    bool formsOneGlyph(std::u32string_view, std::initializer_list<FeatureRange>);

    const IndicBlock& block_;
    bool writesJoiner_ = true; // behind a consonant's halant

    struct Syllable {
        SyllableType type = SyllableType::none;
        bool hasReph = false;
        char32_t independentVowel = 0;
        char32_t vowelSign = 0; // or the lone mark
        char32_t aboveModifier = 0, tiryakSign = 0, visargaSign = 0, stressSign = 0;
        int modifiersBeforeTiryak = 0;
    } syllable_;
    VowelParts vowelParts_;
    // In text order: those before the base, the base, the below-base and the post-base ones.
    std::vector<IndicNode> nodes_;
    std::size_t baseNode_ = 0;
    std::size_t firstPostBase_ = 0;
    int start_ = 0; // in the text
    int next_ = 0;

    int glyphStart_ = 0;
    std::u32string syllableChars_;
    FeatureRangeList syllableRanges_;
    FeatureRangeList presentationRanges_;

private:
    void readAhead();
    void writeLoneVowelSign();
    void emitRakar(bool withVattu);
    void emitGlyphs();
    void applyInOnePass();
    void applyInTwoPasses();
    void movePreBaseMatraGlyph(int baseGlyph);

    const int nodeValue_;
    char32_t ahead_ = 0;
    IndicClass aheadClass_ = IndicClass::none;
    int basePosition_ = 0;
    EditLog localLog_;
    StrikeBuffer probeStrikes_;
};

// Has the current font substitute in glyphs that are not in the line.
void applyIndicRanges(FenlixImpl&, StrikeBuffer&, std::span<const FeatureRange>);
// Notes in the edit log that so many characters became the glyphs from `glyphStart` on.
void recordSyllable(FenlixImpl&, int characters, int glyphStart);

}
