/*
 * Gathers what a field's exObject says about its media into one xqExObjSwfData: the archive first,
 * then the settings, then the assets under its extras. The pass decides how much is taken: the
 * poster pass only looks for an image, a description leaves out embedded contents, and the full
 * one decodes them. Without an image handler, nodes that refer to something outside go to
 * pendingRichMediaNodes instead, in the poster pass too. The two entry points wrap errors so that
 * they name the field.
 */
#include "forms/engine/base/base64.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/images/image_service.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/properties/ex_object.h"

#include <algorithm>

namespace {

using Media = xqExObjSwfData;

// A missing attribute and an empty one look the same to the callers, which test isEmpty() alone.
xqString specifiedText(XFANodeImpl& node, XFATag tag)
{
    const XFAAttribute value = node.peekAttribute(tag);
    return value ? value->toString() : xqString::getEmpty();
}

// The words are in the order of the values; any other changes nothing.
template <class Enum>
void choose(Enum& setting, std::string_view word, std::initializer_list<std::string_view> words)
{
    // In {"near", "center", "far"} the word "center" is at place 1 and gives the enumerator of
    // value 1, so a new word has to stand where its value is.
    if (const auto found = std::ranges::find(words, word); found != words.end())
        setting = static_cast<Enum>(found - words.begin());
}

void readInteger(Media& media, std::string_view name, std::int32_t value)
{
    // A name that isn't in the table changes nothing. playCount is kept apart, as its value isn't
    // turned into an unsigned one.
    constexpr std::pair<std::string_view, std::uint32_t Media::*> lengths[]
        = {{"defaultWidth", &Media::defaultWidth}, {"maxWidth", &Media::maxWidth},
            {"minWidth", &Media::minWidth}, {"defaultHeight", &Media::defaultHeight},
            {"maxHeight", &Media::maxHeight}, {"minHeight", &Media::minHeight},
            {"hOffset", &Media::hOffset}, {"vOffset", &Media::vOffset}};
    for (const auto& [known, length] : lengths)
        if (name == known)
            media.*length = static_cast<std::uint32_t>(value);
    if (name == "playCount")
        media.playCount = value;
}

void readText(Media& media, std::string_view name, const xqString& text)
{
    // The variables are taken as they are; the other settings must be one of the known words.
    if (name == xfaSWFVariablesName)
        media.playerVariables = text;
    else if (name == "hAlign" || name == "vAlign")
        choose(name == "hAlign" ? media.hAlign : media.vAlign, text, {"near", "center", "far"});
    else if (name == "activation" || name == "deactivation")
        choose(name == "activation" ? media.activation : media.deactivation, text,
            {"explicit", "pageCurrent", "pageVisible"});
    else if (name == "animationStyle")
        choose(media.animationStyle, text, {"none", "linear", "oscillating"});
    else if (name == "presentationStyle")
        choose(media.presentationStyle, text, {"embedded", "windowed"});
}

void readSetting(Media& media, XFANodeImpl& node)
{
    // Type and name must both fit: a text named speed is passed over, because speed is read from a
    // float alone.
    const std::string_view name = node.getName().view();
    if (auto* integer = castObject<XFAIntegerImpl>(&node))
        readInteger(media, name, integer->getInteger());
    else if (auto* text = castObject<XFATextImpl>(&node))
        readText(media, name, text->getText());
    else if (auto* truth = castObject<XFABooleanImpl>(&node)) {
        if (name == "transparent" || name == "passContextClick")
            (name == "transparent" ? media.transparent : media.passContextClick)
                = truth->getBoolean();
    } else if (auto* number = castObject<XFAFloatImpl>(&node); number && name == "speed")
        media.speed = number->getNumber();
    else if (node.getTag() == XFATag::image && name == "poster")
        media.hasPoster = true;
}

// The first is the main content.
void addAsset(Media& media, const xqString& name, Media::Kind kind, std::string bytes = {})
{
    // exchange() gives the old flag, so the first call finds false and marks its asset as the main
    // one, and later calls find true. The mark belongs to the asset and survives the sorting by
    // name.
    media.resources.push_back(
        {name, std::move(bytes), kind, !std::exchange(media.hasContent, true)});
}

// The player runs what the author put into the template, never what data or a script put there.
xqString contentOf(XFAExDataImpl& asset, std::string_view type)
{
    // Other types pass with the value they have, and so does an asset that stands in the template
    // itself.
    if (type != xfaSWFMediaType || GetXFATag(asset.getModel()) == XFATag::template_)
        return asset.getValue();
    // Elsewhere the value may have been changed since, so the prototype's is taken. Without a
    // prototype, or outside a form model, the text is empty and the caller drops the asset.
    auto* design = castObject<XFAExDataImpl>(asset.getProto());
    return design && XFAFormModelImpl::of(&asset) ? design->getValue() : xqString();
}

template <class Work> void blamingMedia(const XFANode& field, Work work)
{
    // Catches xqExFull alone. The cause's messages go behind the new one, which names the field;
    // other exceptions pass through unchanged.
    try {
        work();
    } catch (const xqExFull& cause) {
        xqExFull error = MakeXFAError(XFAError::cannotPrepareMedia, {field->getName().view()});
        error.appendMessages(cause, false);
        throw error;
    }
}

}

void XFAImageService::prepareRichMediaPoster(const XFANode& field)
{
    blamingMedia(field, [&] {
        Media media;
        // This also notes the nodes that wait for a handler. Registering stays inside the wrapper,
        // so that a bad poster is reported with the field's name too.
        collectRichMedia(field, media, MediaPass::poster);
        if (media.hasPoster)
            registerImage(field);
    });
}

std::unique_ptr<Media> XFAImageService::getRichMediaDescription(const XFANode& field)
{
    auto media = std::make_unique<Media>();
    blamingMedia(
        field, [&] { collectRichMedia(field, *media, MediaPass::descriptionWithContents); });
    // Settings alone are no media: without a resource the answer is null, also when the references
    // still wait for a handler.
    return media->resources.empty() ? nullptr : std::move(media);
}

void XFAImageService::collectRichMedia(const XFANode& field, Media& media, MediaPass pass)
{
    const XFANode object = PeekXFAChoice(field, XFATag::ui);
    if (GetXFATag(object) != XFATag::exObject)
        return;
    // Must come before the assets, because the first one added becomes the main content.
    if (const xqString archive = specifiedText(*object, XFATag::archive); !archive.isEmpty()) {
        if (!store_.handler)
            pendingRichMediaNodes.add(object);
        else if (pass != MediaPass::poster)
            addAsset(media, archive, Media::Kind::other);
    }
    // Here an image child of any name is a poster, while readSetting() wants the name poster. The
    // settings aren't read in this pass.
    if (pass == MediaPass::poster)
        media.hasPoster |= object->getChildByTag(XFATag::image, 0) != nullptr;
    else
        for (const XFANode& child : object->children().snapshot())
            readSetting(media, *child);
    if (XFANodeImpl* extras = object->peekElement(XFATag::extras))
        collectRichMediaAssets(*extras, media, pass);
    // Stable, so that assets of the same name keep the order in which they were added.
    std::ranges::stable_sort(
        media.resources, {}, [](const Media::Resource& asset) { return asset.name.view(); });
}

void XFAImageService::collectRichMediaAssets(XFANodeImpl& extras, Media& media, MediaPass pass)
{
    // Looks at the first nested extras only: if that has another name, a later one called assets
    // isn't found.
    XFANodeImpl* assets = extras.getChildByTag(XFATag::extras, 0);
    if (!assets || assets->getName().view() != "assets")
        return;
    for (const XFANode& child : assets->children().snapshot()) {
        auto* asset = castObject<XFAExDataImpl>(child.get());
        if (!asset)
            continue;
        const xqString type = specifiedText(*asset, XFATag::contentType);
        const Media::Kind kind = type.find("audio/") ? Media::Kind::audio
            : type.find("video/")                    ? Media::Kind::video
                                                     : Media::Kind::other;
        // The last audio or video asset decides; one of another kind leaves the choice as it was.
        if (kind != Media::Kind::other)
            media.mediaKind = kind;

        const xqString href = specifiedText(*asset, XFATag::href);
        const xqString name(asset->getName());
        // The order of the cases matters: a reference without a handler is noted before the poster
        // pass skips the rest.
        if (!href.isEmpty() && !store_.handler)
            pendingRichMediaNodes.add(child);
        else if (pass == MediaPass::poster)
            continue;
        else if (!href.isEmpty())
            addAsset(media, href, kind);
        else if (pass == MediaPass::description) {
            // One entry without name and bytes is enough for a description. The walk stops at the
            // first embedded asset, so those after it aren't listed.
            if (!name.isEmpty()) // only tells that there are contents
                media.resources.push_back({xqString::getEmpty(), {}, kind});
            return;
        } else if (const xqString text = contentOf(*asset, type);
                   !name.isEmpty() && !text.isEmpty())
            addAsset(media, name, kind, DecodeBase64(text));
    }
}
