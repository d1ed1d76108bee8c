/*
 * Finds out what a font's layout tables can do and answers queryScriptSupport() from it. Some
 * answers come from the list of features, others from short texts that are run through the layout
 * in probeStrikes_ and compared with what went in. Capabilities are kept by script, so the work is
 * done once. The same probing finds the joining forms of single letters and stores them in their
 * glyph records. All probes share one buffer, so a result must be read before the next probe
 * starts.
 */
#include "forms/engine/shaping/fenlix/fonts/opentype_font.h"
#include "forms/engine/shaping/fonts/font_access.h"
#include "forms/engine/shaping/unicode/char_properties.h"
#include "forms/engine/shaping/unicode/languages.h"

namespace shaping {

namespace {

using enum SupportQuery;

std::size_t bitOf(SupportQuery query)
{
    return static_cast<std::size_t>(query);
}

// With notDone the buffer can still be read, as it tells that the features had nothing to do.
bool isProbeFailure(Result result)
{
    return result != Result::success && result != Result::notDone;
}

}

std::span<const Tag> FenlixFontOT::listFeatureTags(LanguageCode language)
{
    // The span that is returned points into the map's entry, which stays where it is when other
    // languages are added. An empty list is kept too.
    const auto [known, isNew] = availableFeatures_.try_emplace(language);
    if (isNew)
        known->second = getFontAccess().getFeatureTags(
            getFontID(), scriptTag(language), languageTag(language));
    return known->second;
}

bool FenlixFontOT::hasKernFeature(Tag script, Tag language)
{
    const auto kerns = [&](Tag inScript, Tag inLanguage) {
        return getFontAccess().hasFeature(getFontID(), "kern"_tag, inScript, inLanguage);
    };
    // Remembers just the last pair, as calls for one run after another tend to repeat it. The
    // empty optional equals no pair, so the first call looks. The search widens from the language
    // to the script's default and then to the font's.
    if (kernTags_ != std::pair(script, language)) {
        kernTags_ = {script, language};
        kernAvailable_
            = kerns(script, language) || kerns(script, "dflt"_tag) || kerns("DFLT"_tag, "dflt"_tag);
    }
    return kernAvailable_;
}

bool FenlixFontOT::mapProbeText(std::u32string_view text)
{
    probeStrikes_.resize(0);
    bool hasAll = true;
    for (const char32_t ch : text) {
        const auto glyph = mapCharacter(ch);
        hasAll = hasAll && glyph;
        // A character that the font lacks still takes a place, so that index n in the buffer is
        // character n of the text until a feature changes the count.
        probeStrikes_.append().glyph = glyph.value_or(getMissingGlyph());
    }
    return hasAll;
}

// A ligature can leave fewer glyphs than the text had characters, so places past the end give
// noGlyph.
GlyphID FenlixFontOT::probedGlyph(int index) const
{
    return index < probeStrikes_.getCount() ? probeStrikes_.at(index).glyph : noGlyph;
}

Result FenlixFontOT::probe(std::initializer_list<Tag> features, Tag script, Tag language)
{
    int count = probeStrikes_.getCount();
    return getFontAccess().applyLayout(getFontInstance(), probeStrikes_, 0, count,
        {.kind = LayoutRequest::Kind::probe,
            .tags = features,
            .script = script,
            .language = language});
}

// Being listed is not enough: the feature must give this very character another glyph.
bool FenlixFontOT::featureChangesGlyph(Tag feature, char32_t ch, Tag script)
{
    return getFontAccess().hasFeature(getFontID(), feature, script, "dflt"_tag)
        && mapProbeText({&ch, 1}) && probe({feature}, script) == Result::success
        && probedGlyph(0) != mapCharacter(ch);
}

bool FenlixFontOT::signComposesWithDigits(char32_t sign)
{
    // The same digit stands on both sides of the sign, so the two differ afterwards if the sign
    // took in the one behind it. If that digit merged into the sign, place 2 is past the end and
    // gives noGlyph, which differs as well.
    const char32_t text[] = {0x0661, sign, 0x0661};
    return mapProbeText({text, 3}) && probe({"ccmp"_tag}, "arab"_tag) == Result::success
        && probedGlyph(0) != probedGlyph(2);
}

FenlixFontOT::Capabilities FenlixFontOT::probeArabic()
{
    Capabilities found;
    if (!mapCharacter(0x0628))
        return found;
    mapProbeText(U"\u0628\u0628\u0643\u0643\u0623\u0643\u0644\u0627");
    const Result result = probe(
        {"medi"_tag, "init"_tag, "fina"_tag, "jalt"_tag, "rlig"_tag, "strr"_tag}, "arab"_tag);
    if (isProbeFailure(result))
        return found;
    // Places 2 and 3 start as the same letter and get the same features, so they differ if the
    // font chose by their neighbours. Places 4 and 5 start as different letters and must not have
    // ended up alike.
    found[bitOf(distinctJoiningForms)] = result == Result::success
        && probedGlyph(2) != probedGlyph(3) && probedGlyph(4) != probedGlyph(5);
    // The medi feature answers for two queries here: a font that has it is taken to bring its
    // standard ligatures too.
    for (const auto& [query, feature] : {std::pair{positionalForms, "medi"_tag},
             {standardLigatures, "medi"_tag}, {requiredLigatures, "rlig"_tag},
             {cursiveAttachment, "curs"_tag}, {stretchedForms, "strr"_tag}, {marks, "mark"_tag}}) {
        found[bitOf(query)]
            = getFontAccess().hasFeature(getFontID(), feature, "arab"_tag, anyScriptOrLanguage);
    }
    found[bitOf(sanahSign)] = signComposesWithDigits(0x0601);
    found[bitOf(ayahSign)] = signComposesWithDigits(0x06DD);
    return found;
}

FenlixFontOT::Capabilities FenlixFontOT::probeScript(ScriptCode script)
{
    if (script == ScriptCode::arabic)
        return probeArabic();
    Capabilities found;
    // Queries that are not looked up stay false, so Hebrew gets an answer for marks alone.
    const auto look = [&](SupportQuery query, Tag feature) {
        found[bitOf(query)] = getFontAccess().hasFeature(
            getFontID(), feature, tagOfScript(script), anyScriptOrLanguage);
    };
    look(marks, "mark"_tag);
    if (script == ScriptCode::thai || script == ScriptCode::lao) {
        look(composition, "ccmp"_tag);
    } else if (script != ScriptCode::hebrew) {
        look(standardLigatures, "liga"_tag);
        look(discretionaryLigatures, "dlig"_tag);
        look(caseForms, "case"_tag);
        look(smallCaps, "smcp"_tag);
        look(smallCapsFromCapitals, "c2sc"_tag);
    }
    // Many fonts list small capitals for Greek that only their Latin letters have.
    if (script == ScriptCode::greek && !featureChangesGlyph("smcp"_tag, 0x03B1, "grek"_tag))
        found.reset(bitOf(smallCaps)).reset(bitOf(smallCapsFromCapitals));
    return found;
}

bool FenlixFontOT::isCapable(ScriptCode script, SupportQuery query)
{
    // The entry starts with no capabilities and is filled on the first query for the script.
    const auto [known, isNew] = capabilities_.try_emplace(script);
    if (isNew)
        known->second = probeScript(script);
    return known->second[bitOf(query)];
}

Support FenlixFontOT::queryScriptSupport(ScriptCode script, SupportQuery query)
{
    using enum ScriptCode;
    const auto probed
        = [&](Support without) { return isCapable(script, query) ? Support::openType : without; };
    // The order of the tests matters, as the first that fits decides. The comparisons rely on the
    // order in which scripts and queries are declared. These scripts go to OpenType without a
    // probe.
    if ((script >= devanagari && script <= khmer) || script == tibetan || script == syriac
        || script == thaana)
        return Support::openType;
    if (script == thai || script == lao)
        return probed(Support::fallback);
    if (query == composition || (script == arabic && query == discretionaryLigatures))
        return Support::openType;
    // Without the feature these are left out, not imitated by a fall-back.
    if (script == arabic
        && (query == distinctJoiningForms || query == stretchedForms || query == cursiveAttachment))
        return probed(Support::skipped);
    // The mark feature decides for Hebrew ligatures: a font that has it needs no fall-back for
    // them.
    if (script == hebrew && query >= standardLigatures && query <= discretionaryLigatures)
        return isCapable(script, marks) ? Support::skipped : Support::fallback;
    if (script == roman || (script >= arabic && script <= cyrillic))
        return probed(Support::fallback);
    return Support::fallback;
}

// Empty when the font access fails, so that lookupCharGlyphs() can take the character's class
// instead and fillGlyphInfo() leaves the flags alone.
std::optional<TpxGlyphClassValue> FenlixFontOT::classOf(GlyphID glyph)
{
    TpxGlyphClassValue value{};
    return getFontAccess().getGlyphClasses(getFontID(), {&glyph, 1}, {&value, 1}) == Result::success
        ? std::optional(value)
        : std::nullopt;
}

void FenlixFontOT::fillGlyphInfo(GlyphInfo& info)
{
    const auto glyphClass = classOf(info.glyph);
    if (glyphClass == TpxGlyphClassValue::mark)
        info.setClassFlags(GlyphInfo::classified | GlyphInfo::mark);
    else if (glyphClass == TpxGlyphClassValue::ligature)
        info.setClassFlags(GlyphInfo::ligature);
}

std::optional<FenlixFontOT::ProbedForms> FenlixFontOT::probeForms(
    GlyphID glyph, Tag script, Tag language)
{
    constexpr Tag features[] = {"isol"_tag, "init"_tag, "medi"_tag, "fina"_tag};
    ProbedForms forms;
    // Each feature starts from the letter's own glyph in a fresh buffer, or it would work on the
    // result of the one before. One failure discards all four forms.
    for (std::size_t k = 0; k < forms.size(); ++k) {
        probeStrikes_.resize(0);
        probeStrikes_.append().glyph = glyph;
        const Result result = probe({features[k]}, script, language);
        if (isProbeFailure(result) || probeStrikes_.getCount() == 0)
            return std::nullopt;
        forms[k] = {probedGlyph(0), probeStrikes_.at(0).substState != SubstState::untouched,
            result == Result::success};
    }
    return forms;
}

void FenlixFontOT::takeForms(GlyphInfo& info, const ProbedForms& forms)
{
    const std::uint16_t flags = info.flags | GlyphInfo::formsResolved;
    for (std::size_t k = 0; k < forms.size(); ++k) {
        const JoiningForm form = GlyphForms::all[k];
        // If the font has the feature but it leaves the glyph alone, the letter has no such form
        // and the record keeps noGlyph. Without the feature, the plain glyph stands in.
        if (forms[k].isChanged || !forms[k].hasFeature)
            info.forms[form] = forms[k].glyph;
        if (forms[k].glyph == info.glyph)
            continue;
        // It may be a letter of its own too, whose forms are still to be found.
        GlyphInfo& shaped = GetGlyphInfo(forms[k].glyph);
        // The form's glyph takes over the letter's flags, but keeps its own formsResolved. Medial
        // and final forms also get joinsBackwards.
        shaped.flags = (flags & ~GlyphInfo::formsResolved)
            | (shaped.flags & GlyphInfo::formsResolved)
            | (form >= JoiningForm::medial ? GlyphInfo::joinsBackwards : 0);
    }
    info.flags = flags;
}

void FenlixFontOT::lookupCharGlyphs(CodeInfo& info)
{
    const ScriptCode script = GetCharScript(info.ch);
    if (queryScriptSupport(script, positionalForms) == Support::fallback)
        return FenlixFontUC::lookupCharGlyphs(info);
    const auto glyph = mapCharacter(info.ch);
    if (!glyph)
        return findStandIn(info);
    info.glyph = *glyph;
    GlyphInfo& letter = GetGlyphInfo(*glyph);
    letter.flags = flagsOfClass(classOf(*glyph).value_or(GetCharGlyphClass(info.ch)));
    auto forms
        = letter.isMark() ? std::nullopt : probeForms(*glyph, tagOfScript(script), "dflt"_tag);
    if (!forms)
        return;

    // Some fonts give a letter that joins nothing after it all four forms.
    auto& [isolated, initial, medial, final] = *forms;
    const PositionalForms known = GetPositionalForms(info.ch);
    // Equal medial and final glyphs, or equal initial and isolated ones, are the sign of such a
    // font.
    if (known.isolated
        && ((medial.hasFeature && medial.glyph == final.glyph)
            || (initial.hasFeature && initial.glyph == isolated.glyph))) {
        for (const auto& [form, formChar] :
            {std::pair{&initial, known.initial}, {&medial, known.medial}, {&final, known.final}}) {
            // For a letter known to have just isolated and final forms, initial and medial go back
            // to the plain glyph as unchanged. If the font has their features, takeForms() then
            // leaves them at noGlyph.
            if (!formChar)
                *form = {*glyph, false, form->hasFeature};
        }
    }
    // The tatweel looks the same in every place, and counting it as changed makes takeForms()
    // record a glyph for each form.
    for (ProbedForm& form : *forms)
        form.isChanged = form.isChanged || info.ch == tatweel;
    takeForms(letter, *forms);
}

void FenlixFontOT::resolveJoiningForms(GlyphInfo& info, ScriptCode script, LanguageCode language)
{
    // A font without the features would seem to have every form of every glyph.
    const bool isProbed
        = !info.isMark() && queryScriptSupport(script, positionalForms) == Support::openType;
    if (auto forms = isProbed ? probeForms(info.glyph, tagOfScript(script), languageTag(language))
                              : std::nullopt) {
        // A form must differ from the isolated one to count. If isol and init both give glyph 7
        // and medi gives 9, init is no change but medi is.
        for (ProbedForm& form : std::span(*forms).subspan(1))
            form.isChanged = form.isChanged && form.glyph != forms->front().glyph;
        takeForms(info, *forms);
    }
    // Also set for marks and for glyphs that were not probed, as there is nothing more to find for
    // them.
    info.flags |= GlyphInfo::formsResolved;
}

}
