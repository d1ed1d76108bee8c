/*
 * Works out which compatibility flags a template has and answers questions about them. The version
 * in the original namespace gives the defaults, settings in the configuration or in that namespace
 * text then switch single flags, and a mask by the packet's version comes last. This happens at
 * the first question and the result is kept, with a flagsVersion_ of 0 meaning that it must be
 * worked out again. So code that reads or changes flags calls getOriginalVersion() first.
 */
#include "forms/engine/base/number_text.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/template/model/configured_text.h"
#include "forms/xfa/template/model/template_model.h"

namespace {

using enum XFACompatibilityFlag;

// Versions are counted in tenths: 21 is 2.1.
constexpr XFAVersion oldestVersion = 21;

// Turning a rung on turns the later ones on and the earlier ones off.
enum class Ladder { none, layout, scripting, traversal };

struct FlagRow {
    const char* name;
    XFACompatibilityFlag flag;
    // The versions that have it by default.
    XFAVersion until = 0;
    Ladder ladder = Ladder::none;
    // Both ends of the range count. A row that leaves "until" at 0 has an empty range, as versions
    // are clamped to 21 or more, so its flag is off by default.
    XFAVersion from = oldestVersion;
};

// The order matters. The rungs of a ladder must stand from the oldest to the newest, because
// applyFlagSetting() compares the positions of rows, and settings are applied in this order too.
constexpr FlagRow flagRows[] = {
    {"LegacyPositioning", legacyPositioning, 21},
    {"LegacyEventModel", legacyEventModel, 23},
    {"LegacyPlusPrint", legacyPlusPrint, 24},
    {"LegacyXFAPermissions", legacyXFAPermissions, 24},
    {"LegacyCalcOverride", legacyCalcOverride, 24},
    {"LegacyRendering", legacyRendering},
    {"v2.6-hiddenPositioned", v26HiddenPositioned, 26},
    {"v2.7-multiRecordContextCache", v27MultiRecordContextCache},
    {"v2.7-layout", v27Layout, 27, Ladder::layout},
    {"v2.7-scripting", v27Scripting, 27, Ladder::scripting},
    {"v2.7-eventModel", v27EventModel, 27},
    {"v2.7-traversalOrder", v27TraversalOrder, 27, Ladder::traversal},
    {"v2.7-XHTMLVersionProcessing", v27XHTMLVersionProcessing, 27},
    {"v2.7-accessibility", v27Accessibility},
    {"v2.8-layout", v28Layout, 28, Ladder::layout},
    {"v2.8-scripting", v28Scripting, 28, Ladder::scripting},
    {"v2.9-layout", v29Layout, 29, Ladder::layout},
    {"v2.9-scripting", v29Scripting, 29, Ladder::scripting},
    {"v3.0-layout", v30Layout, 30, Ladder::layout},
    {"v3.0-scripting", v30Scripting, 30, Ladder::scripting},
    {"v2.9-traversalOrder", v29TraversalOrder, 29, Ladder::traversal},
    {"patch-B-02518", patchB02518},
    {"v2.9-fieldPresence", v29FieldPresence, 29},
    {"patch-W-2393121", patchW2393121},
    {"patch-W-2447677", patchW2447677},
    {"v3.2-scripting", v32Scripting, 32, Ladder::scripting},
    {"v3.1-layout", v31Layout, 31, Ladder::layout},
    {"v3.2-layout", v32Layout, 32, Ladder::layout},
    {"v3.2-rendering", v32Rendering, 32},
    {"LegacyLeadingSpacing", legacyLeadingSpacing},
    {"HyphenationTextOverflow", hyphenationTextOverflow},
    {"v3.2-canonicalization", v32Canonicalization, 32},
    {"patch-W-2757988", patchW2757988},
    {"v3.4-scripting", v34Scripting, 34, Ladder::scripting},
    {"v3.4-rendering", v34Rendering, 34},
    {"v3.4-layout", v34Layout, 34, Ladder::layout},
    {"patch-W-2693910", patchW2693910},
    {"patch-W-2853065", patchW2853065},
    {"FirstLineSpacingAdjust", firstLineSpacingAdjust, 36, Ladder::none, 36},
    {"AnnotsBorderAdjust", annotsBorderAdjust},
    {"OverflowTargetAlternate", overflowTargetAlternate},
    {"patch-W-3063202", patchW3063202, 36, Ladder::none, 36},
    {"v3.5-scripting", v35Scripting, 35, Ladder::scripting},
    {"v3.5-layout", v35Layout, 35, Ladder::layout},
    {"patch-W-3191525", patchW3191525},
    {"DisplayLangAndTabOrder", displayLangAndTabOrder},
    {"DisplayDocTitle", displayDocTitle},
    {"TiledTiffImageSupport", tiledTiffImageSupport},
    {"BarcodeDataNormalization", barcodeDataNormalization},
    {"patch-W-3606164", patchW3606164},
};

XFACompatibilityFlags GetDefaultCompatibilityFlags(XFAModelImpl& model, XFAVersion version)
{
    // A version outside the known range gets the flags of the nearest end, with a warning: 20 is
    // treated as 21.
    const XFAVersion known = std::clamp(version, oldestVersion, newestXFAVersion);
    if (known != version)
        model.addError(MakeXFAError(XFAError::unknownVersion,
            {FormatEngineNumber(1, false, version / 10.0),
                FormatEngineNumber(1, false, known / 10.0)},
            xfaWarning));
    XFACompatibilityFlags flags = 0;
    // For 28, v2.8-layout and the later layout rungs come on while v2.7-layout, which ends at 27,
    // stays off. A ladder looks the same after its v2.8 rung is turned on.
    for (const FlagRow& row : flagRows)
        if (known >= row.from && known <= row.until)
            flags |= bitOf(row.flag);
    return flags;
}

// What a template of that version may not ask for.
XFACompatibilityFlags GetCompatibilityFlagMask(XFAVersion version)
{
    return version >= 33 ? bitOf(legacyPositioning) | bitOf(legacyRendering) : 0;
}

// The name, any one character, and "0" for off.
std::optional<bool> findSetting(std::string_view text, std::string_view name)
{
    // Only the first place counts, and a match inside a longer word is one too, so no name in the
    // table may be part of another. "v2.7-layout:0" gives false, "v2.7-layout:1" or the bare name
    // at the end gives true, and a text without the name gives nothing.
    const std::size_t start = text.find(name);
    if (start == text.npos)
        return std::nullopt;
    const std::size_t value = start + name.size() + 1;
    return value >= text.size() || text[value] != '0';
}

}

void XFATemplateModelImpl::applyFlagSetting(XFACompatibilityFlag flag, bool isOn)
{
    const auto set = [&](XFACompatibilityFlag which, bool on) {
        flags_ = on ? flags_ | bitOf(which) : flags_ & ~bitOf(which);
    };
    set(flag, isOn);
    // The flag must have a row in the table, since the row found is used at once.
    const FlagRow& own = *std::ranges::find(flagRows, flag, &FlagRow::flag);
    if (own.ladder == Ladder::none)
        return;
    // Turning one off climbs to the rung of the template's own version, where that is later.
    const FlagRow* rung = &own;
    // Turning v2.7-layout off in a 3.0 template moves the rung to v2.8 as 28 < 30, then to v2.9 as
    // 29 < 30, and stops there as 30 isn't less than 30. The layouts from v3.0 on are then on, as
    // they are by default for that version.
    for (const FlagRow* row = &own + 1; !isOn && row != std::end(flagRows); ++row)
        if (row->ladder == own.ladder && rung->until + 1 < flagsVersion_)
            rung = row;
    // The rung itself is left out: it has been set above or, after a climb, keeps the bit it had.
    for (const FlagRow& row : flagRows)
        if (row.ladder == own.ladder && &row != rung)
            set(row.flag, &row > rung);
}

void XFATemplateModelImpl::computeFlags()
{
    // Settings are looked for in this text alone. The other form of the namespace only helps out
    // with the version when this one is empty.
    const xqString instruction = getOriginalNS(false);
    const xqString configured = GetConfiguredText(*this, "present.behaviorOverride"_xq);
    const XFAVersion version
        = getVersionFromNS(instruction.isEmpty() ? getOriginalNS(true) : instruction);
    flags_ = GetDefaultCompatibilityFlags(*this, version);
    // Must come before the settings, because applyFlagSetting() climbs by this version.
    flagsVersion_ = version;
    for (const FlagRow& row : flagRows) {
        // The test is whether a setting was found, not its value, so a configured "0" still wins
        // over the namespace text. Of two settings on one ladder, the later row is applied last.
        auto isOn = findSetting(configured, row.name);
        if (isOn || (isOn = findSetting(instruction, row.name)))
            applyFlagSetting(row.flag, *isOn);
    }
    // The version that the packet states: content of a later one, a list for example, raises
    // getVersion() and takes nothing away that the form was made with.
    const XFAVersion stated = XFAModelImpl::getVersionFromNS(XFANodeImpl::getNS());
    // Comes after the settings, so that none of them can bring a masked flag back.
    flags_ &= ~GetCompatibilityFlagMask(stated ? stated : newestXFAVersion);
    // Flags worked out while the document is still loading, with no configuration there yet, are
    // provisional. getOriginalVersion() looks again.
    mayLackConfiguration_
        = getAppModel() && getAppModel()->isLoading() && !getAppModel()->findModel(XFATag::config);
}

XFAVersion XFATemplateModelImpl::getOriginalVersion()
{
    // Checked once, after loading has ended: if a configuration has arrived, the 0 makes the flags
    // be computed anew with its settings.
    if (mayLackConfiguration_ && getAppModel() && !getAppModel()->isLoading()) {
        mayLackConfiguration_ = false;
        if (getAppModel()->findModel(XFATag::config))
            flagsVersion_ = 0;
    }
    if (flagsVersion_ == 0)
        computeFlags();
    return flagsVersion_;
}

void XFATemplateModelImpl::setOriginalVersion(XFAVersion version)
{
    if (version > getVersion())
        return;
    // The flags are worked out from the old version first, since a version other than 0 below
    // would keep them from being computed later. They stay as they are, and only later settings
    // climb by the new version. With 0, the next question computes everything again.
    if (version)
        getOriginalVersion();
    XFAModelImpl::setOriginalVersion(version);
    flagsVersion_ = version;
}

bool XFATemplateModelImpl::isCompatibilityFlagSet(XFACompatibilityFlag flag)
{
    getOriginalVersion();
    // legacyPositioning implies legacyRendering: where only the first bit is set, as by default
    // for 2.1, asking for either gives true.
    return flags_ & (bitOf(flag) | (flag == legacyRendering ? bitOf(legacyPositioning) : 0));
}

void XFATemplateModelImpl::setCompatibilityFlag(XFACompatibilityFlag flag, bool isOn)
{
    // Without this, a first computation afterwards would overwrite the flag set here.
    getOriginalVersion();
    applyFlagSetting(flag, isOn);
}
