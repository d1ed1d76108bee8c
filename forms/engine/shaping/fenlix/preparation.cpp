/*
 * Prepares the characters for the passes and puts markers back afterwards. Characters are
 * classified and clustered first, then replaced text, prefix and suffix are worked in, and last
 * the markers are moved to the front. Each step that changes the number or order of characters
 * records it in editLog, so that places in the text can still be mapped to glyphs. Feature ranges
 * are remapped through the same log.
 */
#include "forms/engine/shaping/fenlix/engine.h"
#include "forms/engine/shaping/fenlix/log/replay.h"

namespace shaping {

// Replays on the characters what the log gained since syncedVersion. The ranges need that old
// version and the old count as well, so the version moves on last.
void FenlixImpl::syncChars()
{
    const int countBefore = chars.getCount();
    replayEdits(editLog, chars, syncedVersion);
    line.charCountChanged(chars.getCount() - countBefore);
    remapFeatureRanges(featureRanges, editLog, syncedVersion, 0, countBefore);
    syncedVersion = editLog.version();
}

void FenlixImpl::classifyChars()
{
    for (int i = 0; i < chars.getCount(); ++i) {
        FenlixChar& character = chars.at(i);
        SpecialChar& special = character.special = {};
        // A zero width space is not shown to the client; it allows a break before the next
        // character, and at the end of the text it does nothing.
        if (character.code != zeroWidthSpace)
            special.kind = client().classifyChar(
                character.style, character.code, special.glyph, special.width);
        else if (i + 1 < chars.getCount())
            chars.at(i + 1).charFlags |= breakBefore;
    }
}

// A base with the nonspacing marks after it is one cluster: e, U+0301, U+0323 gives start 0 and
// length 3. Marks from U+0900 to U+0DFF, the Indic blocks, stay apart, and single characters are
// not recorded.
void FenlixImpl::buildClusterLog(EditLog& log) const
{
    const auto continuesCluster = [&](int index) {
        const char32_t code = chars.at(index).code;
        return IsNonSpacingMark(code) && !CodeRange{0x0900, 0x0DFF}.holds(code);
    };
    log.clusters.clear();
    for (int start = 0, end = 0; start < chars.getCount(); start = end) {
        for (end = start + 1; end < chars.getCount() && continuesCluster(end);)
            ++end;
        if (end - start > 1)
            log.RecordCluster(start, end - start);
    }
}

void FenlixImpl::expandSpecialChar(int index)
{
    const FenlixChar host = chars.at(index);
    std::u32string text(64, 0);
    // Asks again while the answer is longer than the room offered: 100 characters don't fit in 64,
    // so a second call gets room for 100. A negative answer counts as no text.
    for (std::size_t room = 0; text.size() > room;) {
        room = text.size();
        text.resize(std::max(client().getReplacementText(host.style, index, text), 0));
    }
    const int length = static_cast<int>(text.size());
    chars.remove(index, 1);
    chars.insert(index, length, host);
    // A replacement by one character moves no index and needs no entry.
    if (length == 0)
        editLog.RecordDeletion(1, index);
    else if (length > 1)
        editLog.RecordMultiple(length, index);

    std::vector<BidiClass> classes, resolved(length);
    for (const char32_t code : text)
        classes.push_back(GetBidiClass(code, getBidiClassProperty()));
    std::vector<std::uint8_t> levels(length);
    const std::vector<LanguageCode> languages(length, client().getLanguageCode(host.style));
    ResolveBidiLevels(host.level & 1, classes, levels, resolved, languages, bidiVariant_);
    for (int k = 0; k < length; ++k) {
        FenlixChar& character = chars.at(index + k);
        character.code = text[k];
        // The text is resolved by itself in the host's direction and nested one step deeper, with
        // odd and even kept: in a host of level 1, Hebrew letters get 3 and Latin ones 4.
        character.level = static_cast<std::uint8_t>(levels[k] + (host.level & ~1) + 2);
        SpecialChar& special = character.special = {.width = 0};
        special.kind = client().classifyChar(host.style, text[k], special.glyph, special.width);
    }
}

void FenlixImpl::expandSpecialText()
{
    const int countBefore = chars.getCount();
    const int versionBefore = editLog.version();
    bool isChanged = !linePrefix_.empty() || !lineSuffix_.empty();
    // Goes backwards so that the client is asked by places in the original text, and so that text
    // just put in is not expanded again.
    for (int i = countBefore - 1; i >= 0; --i) {
        if (chars.at(i).special.kind == SpecialKind::replacedByText) {
            expandSpecialChar(i);
            isChanged = true;
        }
    }
    insertPrefixSuffix();
    if (isChanged)
        buildClusterLog(clusterLog_);
    else
        clusterLog_.clusters = editLog.clusters;
    remapFeatureRanges(featureRanges, editLog, versionBefore, 0, countBefore);
    syncedVersion = editLog.version();
}

void FenlixImpl::insertPrefixSuffix()
{
    constexpr char32_t maqaf = 0x05BE;
    const auto insert = [&](std::u32string_view text, int anchor, int index) {
        if (text.empty())
            return;
        const FenlixChar model = chars.at(anchor);
        for (const char32_t code : text)
            chars.insert(index++, 1, {model.style, code, model.level});
        // The anchor is logged as having become itself and the added text, so both map to the same
        // character.
        editLog.RecordMultiple(static_cast<int>(text.size()) + 1, anchor);
    };
    if (chars.getCount() == 0)
        return;
    insert(linePrefix_, 0, 0);

    int anchor = chars.getCount() - 1;
    while (anchor >= 0 && chars.at(anchor).special.kind == SpecialKind::marker)
        --anchor;
    if (anchor < 0 || lineSuffix_.empty())
        return;
    // A hyphen at the end of the text serves as the suffix's first one: "-" followed by "-!"
    // becomes "-!". After a Hebrew character a final hyphen turns into a maqaf, even if it was the
    // text's own.
    std::u32string_view suffix = lineSuffix_;
    if (chars.at(anchor).code == '-' && suffix[0] == '-')
        suffix.remove_prefix(1);
    insert(suffix, anchor, anchor + 1);
    const int last = anchor + static_cast<int>(suffix.size());
    if (chars.at(last).code == '-' && last > 0
        && CodeRange{0x0590, 0x05FF}.holds(chars.at(last - 1).code))
        chars.at(last).code = maqaf;
}

void FenlixImpl::holdOutMarkers()
{
    heldMarkers.clear();
    lineVersion = editLog.version();
    for (int i = 0; i < chars.getCount(); ++i) {
        if (chars.at(i).special.kind != SpecialKind::marker)
            continue;
        // Moving a marker forward shifts just what stood before it, so i stays right for the rest
        // of the loop. Markers at 1, 2 and 5 go to 0, 1 and 2.
        editLog.RecordMove(i, static_cast<int>(heldMarkers.size()), 1);
        const float kerning
            = queryClientAttribute<float>("CORE"_tag, "kern"_tag, chars.at(i).style).value_or(0);
        heldMarkers.push_back({i, kerning == unsetAttribute ? 0 : kerning});
    }
    syncChars();
}

void FenlixImpl::restoreMarkers()
{
    if (heldMarkers.empty())
        return;
    const int versionBefore = editLog.version();
    for (int held = static_cast<int>(heldMarkers.size()) - 1; held >= 0; --held) {
        // A marker goes back before the character that followed it, or behind the whole cluster if
        // that character is inside one.
        LogPosition following{heldMarkers[held].position + 1, 0};
        if (const Cluster* cluster = clusterLog_.findCluster(following.index);
            cluster && cluster->start < following.index)
            following = {cluster->start + cluster->length - 1, 100};
        const GlyphPosition place = editLog.MapCharToGlyph(following, lineVersion);
        // A place within a glyph, as between f and i in a ligature, can't take a glyph, so the
        // marker is merged into it. Otherwise the target is one less, as the marker leaves the
        // front, but not less than `held`, where other markers still wait.
        if (place.percentage % 100 != 0)
            editLog.RecordMerge(place.percentage, held, place.index);
        else
            editLog.RecordMove(held, std::max(place.index + place.percentage / 100 - 1, held), 1);
    }
    replayEdits(editLog, strikes, versionBefore);
    // From the end, so that markers in a row all get the x of the glyph behind them and take no
    // room.
    for (int i = strikes.getCount() - 1; i >= 0; --i) {
        if (strikes.at(i).glyphKind == GlyphKind::marker)
            strikes.at(i).x = strikes.xAt(i + 1);
    }
    syncChars();
}

void FenlixImpl::saveInput()
{
    savedEditLog = editLog;
    savedChars = chars;
    savedFeatureRanges = featureRanges;
    savedMeasure_ = paragraph.measure;
}

// Undoes what the passes changed. The strikes are not saved, since runPasses builds them anew, and
// it also resets syncedVersion.
void FenlixImpl::restoreInput()
{
    editLog = savedEditLog;
    chars = savedChars;
    featureRanges = savedFeatureRanges;
    paragraph.measure = savedMeasure_;
}

}
