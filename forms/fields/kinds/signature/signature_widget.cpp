/*
 * Makes, shows and frees the appearances of signature widgets. An unsigned widget gets a drawn
 * frame, while a signed one keeps its stored appearance. For the screen, a copy of the latter is
 * made in which the background layer draws nothing, and it stays in StateAppearanceCache until a
 * frame is drawn or the record is removed elsewhere. Highlights are drawn into a scratch document
 * and kept in the widget, one at a time, until the colours change.
 */
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/state_appearance_cache.h"
#include "forms/fields/kinds/signature/signature_field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"

#include <cmath>
#include <sstream>
#include <unordered_set>

namespace {

bool isContainer(CosObj object)
{
    const CosKind kind = Cos.getObjectType(object);
    return kind == CosKind::dictionary || kind == CosKind::array || kind == CosKind::stream;
}

bool isStream(CosObj object)
{
    return Cos.getObjectType(object) == CosKind::stream;
}

// What the keys lead to, one below the other; the null object where one leads nowhere.
CosObj follow(CosObj object, std::initializer_list<Atom> keys)
{
    for (const Atom key : keys) {
        // Only the objects passed on the way are checked. The last one is returned whatever its
        // kind, so callers test it themselves.
        if (!IsDict(object) && !isStream(object))
            return Cos.getNullObject();
        object = Cos.getDictEntry(object, key);
    }
    return object;
}

// A signature is shown in layers, n0 being its background. The null object when it has none.
CosObj layersOf(CosObj appearance)
{
    CosObj layers = follow(appearance,
        {"Resources"_atom, "XObject"_atom, "FRM"_atom, "Resources"_atom, "XObject"_atom});
    // Any one of the four layers is enough, so n0 itself may be missing from the result.
    if (IsDict(layers))
        for (const Atom layer : {"n0"_atom, "n1"_atom, "n2"_atom, "n3"_atom})
            if (Cos.dictHasKey(layers, layer))
                return layers;
    return Cos.getNullObject();
}

// The XObject that an appearance consists of: `q a b c d e f cm /Name Do Q` and nothing else. The
// null object for any other.
CosObj placedForm(CosObj appearance)
{
    constexpr std::size_t longestPlacement = 253;
    std::string bytes;
    // An error while reading makes this an appearance of another form, not a failure.
    if (tryHost([&] { bytes = ReadStreamData(appearance, longestPlacement); }) != 0)
        return Cos.getNullObject();
    std::istringstream content{bytes};
    std::string save, concat, name, draw, restore, rest;
    double matrix[6];
    content >> save;
    // The numbers are read only to check the form. Once one is missing, all later reads fail too:
    // in `q 1 0 0 1 0 cm` the sixth number meets "cm", and the single test of the stream below
    // catches it.
    for (double& number : matrix)
        content >> number;
    content >> concat >> name >> draw >> restore;
    // Anything that can still be read after Q means that there is more than the one XObject.
    if (!content || content >> rest || save != "q" || concat != "cm" || name[0] != '/'
        || draw != "Do" || restore != "Q")
        return Cos.getNullObject();
    // The name is looked up without its slash.
    return follow(
        appearance, {"Resources"_atom, "XObject"_atom, Core.atomFromString(name.c_str() + 1)});
}

}

CSigWidget::CSigWidget(CSigField& field, PDAnnot annotation, std::uint32_t index)
    : CWidget(annotation, index)
    , field_(field)
{
}

// The text of a signature always fits.
void CSigWidget::setTextAttributes(const TextAttributes& attributes, std::uint32_t mask)
{
    TextAttributes changed = attributes;
    // Size 0 stands for automatic size in PDF form text, so a size that is asked for is replaced
    // by it. Without the mask bit the size is left alone.
    if (mask & maskFontSize)
        changed.fontSize = 0;
    CWidget::setTextAttributes(changed, mask);
}

CosObj CSigWidget::drawFrame(CosDoc document, const ColorSpec* border, const ColorSpec* background)
{
    const FixedRect rect = PDModel.getAnnotRect(getAnnot());
    WidgetAppearanceContext appearance{&rect, getRotation(), document};
    drawBackgroundAndBorder(appearance, {.border = border, .background = background});
    // What was cached for the screen may no longer fit, so the next getStateAppearance has to
    // start anew. This happens for highlights too.
    StateAppearanceCache::remove(*this);
    return appearance.finish();
}

void CSigWidget::buildAppearance(const FormString&, bool keepExisting)
{
    // Nothing is drawn while appearances are deferred or once there is a signature. An existing
    // appearance is kept on request only if the widget has no MK dictionary; with one, it is drawn
    // again.
    if (field_.isAppearanceDeferred()
        || (keepExisting && hasAppearance(Atom::none, Atom::none) && !IsDict(getMK()))
        || !IsNull(GetSignature(field_.getDict())))
        return;
    const CosDoc document = Cos.getObjectDoc(getAnnotDict());
    CosObj appearance = drawFrame(document, nullptr, nullptr);
    // Where the frame comes out empty, the service may supply a blank appearance.
    if (IsNull(appearance) && DigSigHFT)
        appearance = DigSigHFT.getBlankSigAppearance(document, 0);
    setNormalAppearance(Atom::none, appearance);
    forgetHighlight();
}

CosObj CSigWidget::getHighlightAppearance(
    const ColorSpec* border, const ColorSpec* fill, Atom, Atom)
{
    if (!border && !fill)
        return Cos.getNullObject();
    // Transparent takes the place of a missing colour in the comparison and in the record.
    // drawFrame still gets the null pointer.
    const ColorSpec none{ColorSpec::transparent};
    const ColorSpec& wantedBorder = border ? *border : none;
    const ColorSpec& wantedFill = fill ? *fill : none;
    if (IsNull(highlight_.appearance) || highlight_.border != wantedBorder
        || highlight_.fill != wantedFill) {
        forgetHighlight();
        highlight_.appearance = drawFrame(GetFontScratchDoc(getDocument()), border, fill);
        highlight_.border = wantedBorder;
        highlight_.fill = wantedFill;
    }
    return highlight_.appearance;
}

CosObj CSigWidget::getStateAppearance(std::uint16_t mode)
{
    // Mode 1 gets the stored appearance, background included, and bypasses the cache.
    if (mode == 1)
        return getCurrentAppearance();
    // The copy below is made in the document that is shown, and looking at a form must not count
    // as changing it.
    const DocFlagsGuard showingIsNoChange{getDocument()};
    // Asked before the service, so a record that is out of date would hide a change in the
    // signature.
    if (const StateAppearanceCache::Record* known = StateAppearanceCache::find(*this))
        return known->appearance;
    // Without the service this test is skipped, and makeSignedAppearance judges by the layers
    // alone.
    if (DigSigHFT && !DigSigHFT.isSigFieldSigned(getDocument(), field_.getDict(), nullptr))
        return IsDict(getMK()) ? Cos.getNullObject() : getCurrentAppearance();
    CosObj appearance = makeSignedAppearance();
    // A missing copy is not cached, so it is tried again on the next call.
    if (IsNull(appearance))
        return getCurrentAppearance();
    StateAppearanceCache::put(*this, appearance, mode);
    return appearance;
}

// A copy of the widget's appearance without the background of the signature, since the page view
// draws its own. The null object when there is none to take away.
CosObj CSigWidget::makeSignedAppearance()
{
    CosObj signedAppearance = follow(getAnnotDict(), {"AP"_atom, "N"_atom});
    // An MK dictionary without either colour means that no background is drawn by the widget, so
    // the signature keeps its own. A widget without any MK dictionary goes on.
    CosObj look = getMK();
    const bool hasNoColors
        = IsDict(look) && !Cos.dictHasKey(look, "BC"_atom) && !Cos.dictHasKey(look, "BG"_atom);
    if (!isStream(signedAppearance) || hasNoColors || IsNull(layersOf(signedAppearance)))
        return Cos.getNullObject();

    const CosDoc document = Cos.getObjectDoc(signedAppearance);
    CosObj copy = Cos.copyObject(signedAppearance, document, true);
    // Looked up again, because the layers found above belong to the original, which must not
    // change.
    CosObj layers = layersOf(copy);

    BorderStyle border;
    getBorderStyle(border);
    FixedRect rect = PDModel.getAnnotRect(getAnnot());
    WidgetAppearanceContext background{&rect, getRotation(), document};
    // The new background holds a clip and no painting. It takes the place of n0 instead of leaving
    // a gap, so content that draws n0 still finds an XObject.
    background.clipToBox(rect, BorderInset(border));
    background.restoreState();
    Cos.destroyObject(Cos.getDictEntry(layers, "n0"_atom));
    Cos.putDictEntry(layers, "n0"_atom, background.finish());
    return copy;
}

bool CSigWidget::fitAppearanceToRect()
{
    // False stands for an unsigned widget or for an error. The early returns in the lambda leave
    // the appearance alone and still give true.
    if (!IsDict(GetSignature(field_.getDict())))
        return false;
    return tryHost([&] {
        CosObj appearance = follow(getAnnotDict(), {"AP"_atom, "N"_atom});
        CosObj form = isStream(appearance) ? placedForm(appearance) : Cos.getNullObject();
        if (!isStream(form))
            return;
        const FixedRect box = GetRectEntry(form, "BBox"_atom);
        const FixedRect rect = PDModel.getAnnotRect(getAnnot());
        // Computed in double, since the difference of two Fixed values may not fit in a Fixed.
        const double boxWidth = std::abs(double(box.right) - box.left);
        const double boxHeight = std::abs(double(box.top) - box.bottom);
        const double scaleX = std::abs(double(rect.right) - rect.left) / boxWidth;
        const double scaleY = std::abs(double(rect.top) - rect.bottom) / boxHeight;
        const double scale = std::min(scaleX, scaleY);
        // Zero, infinity and NaN are turned away here. A widget of width 0, for example, gives
        // scale 0 and keeps its appearance.
        if (!std::isnormal(scale))
            return;
        // The graphic is as large as fits, and the free space lies to its right or above it.
        CosObj fitted = Cos.copyObject(appearance, Cos.getObjectDoc(appearance), false);
        // A box of 40 by 40 in a widget of 100 by 50 gives scales of 2.5 and 1.25, so the smaller
        // is 1.25. The right edge moves to 40 + 40 * (2.5 / 1.25 - 1) = 80 and the top stays at
        // 40. A box of 80 by 40 has the widget's proportions, so the graphic is no longer
        // stretched.
        PutRectEntry(fitted, "BBox"_atom,
            {.left = box.left,
                .top = static_cast<Fixed>(box.top + boxHeight * (scaleY / scale - 1)),
                .right = static_cast<Fixed>(box.right + boxWidth * (scaleX / scale - 1)),
                .bottom = box.bottom});
        Cos.putDictEntry(Cos.getDictEntry(getAnnotDict(), "AP"_atom), "N"_atom, fitted);
    }) == 0;
}

// Everything that the appearance leads to was made with it.
void CSigWidget::releaseAppearance(CosObj appearance)
{
    // Holds what has been visited, which ends loops, and is also the list of what to destroy.
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> todo{appearance};
    while (!todo.empty()) {
        CosObj object = todo.back();
        todo.pop_back();
        // Objects of other kinds are noted too, so that an indirect number or string is destroyed
        // with the rest.
        if (seen.insert(object).second && isContainer(object))
            Cos.enumerateEntries(object, hostCallback<[](CosObj, CosObj value, void* found) {
                static_cast<std::vector<CosObj>*>(found)->push_back(value);
                return true;
            }>(),
                &todo);
    }
    // Destroyed only after the walk, as an object must still exist to be enumerated. Direct
    // objects are skipped, since they go with the object that contains them.
    for (CosObj object : seen)
        if (Cos.isIndirect(object))
            Cos.destroyObject(object);
}
