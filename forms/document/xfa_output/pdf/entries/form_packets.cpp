/*
 * Writes the packets of a form into the `XFA` entry of the PDF's form dictionary. The packet list
 * decides which ones go in. Before that, the model itself is changed to suit the target: viewer
 * settings are filled in, stylesheets and images are added, and prototypes are resolved. All this
 * must happen before the pieces are written, since they show the model as it is at that moment.
 * The Cos calls that store the pieces come last, in a guarded block of their own.
 */
#include "forms/document/xfa_output/pdf/entries/form_packets.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/pdf/entries/form_images.h"
#include "forms/document/xfa_output/pdf/entries/version_check.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/dom/storage/packet_selection.h"
#include "forms/xfa/dom/storage/xdp_pieces.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/model/template_model.h"

namespace {

// While a file for PDF 1.5 is written: its viewers know their settings by another name, and none of
// the newer ones.
class OldSettings {
public:
    // Without a viewer node both pointers are null, and neither the constructor nor the destructor
    // does anything.
    explicit OldSettings(XFANodeImpl* viewer)
        : xml_(viewer ? viewer->getXMLElement() : nullptr)
        , newer_(viewer ? viewer->peekElement(XFATag::pellumo7) : nullptr)
    {
        if (newer_)
            newer_->setMarked(true);
        if (!xml_)
            return;
        xml_->setNodeName("agent"_xa);
        xml_->setAttribute("name"_xa, "pellumo"_xa);
    }
    // A copy would undo the renaming when it ends, while the first object still needs it.
    OldSettings(const OldSettings&) = delete;
    // Turns back what the constructor did, also when an exception leaves the function, so the
    // model in memory keeps its usual names.
    ~OldSettings()
    {
        if (newer_)
            newer_->setMarked(false);
        if (!xml_)
            return;
        xml_->setNodeName("pellumo"_xa);
        xml_->removeAttributeNS(""_xa, "name"_xa);
    }

private:
    xqElement xml_;
    XFANode newer_;
};

// As a packet of its own, for who fills the form in elsewhere.
void addStylesheet(
    XFAAppModelImpl& appModel, XFANodeImpl* data, XFATag property, const xqString& id)
{
    auto* const uri
        = castObject<XFAConfigurationUriImpl>(PeekXFAPath(data, {property, XFATag::uri}));
    if (!uri || uri->getValueString().isEmpty())
        return;
    // A packet that already has this id stays as it is, so writing the form again doesn't add a
    // second one.
    for (XFANodeImpl* known : appModel.children())
        if (auto* const packet = castObject<XFAPacketImpl>(known);
            packet && packet->getAttributeText("id"_xq) == id)
            return;
    xqDocumentImpl& document = *appModel.getXMLDocument();
    const xqString& source = document.getSourceName();
    const xqFileId file(uri->getFileName());
    // Whether a file may be read depends on where the form came from. A form without a source name
    // counts as not local.
    if (!MayReadReference(file, !source.isEmpty() && xqFileId(source).isLocal()))
        return;
    xqStreamFile stream(file, {});
    // Errors from here reach the loop in EmbedXFA(), which reports them and goes on.
    const xqElement content = ParseXMLFragment(document, stream);
    // Takes the first element only and passes over comments and the like before it. Appending
    // moves the node out of the fragment, so the loop must end right there.
    for (xqNode child = content->getFirstChild(); child; child = child->getNextSibling())
        if (xqElementImpl* const element = asElement(child.get())) {
            const xqNode own = appModel.getXMLElement()->appendChild(child);
            const auto packet
                = makeRef<XFAPacketImpl>(XFANodeInit{&appModel, &appModel, own.get()});
            packet->setAttributeText(id, "id"_xq);
            return;
        }
}

// The settings for this file, as the form's own viewer looks for them.
class ViewerSettings {
public:
    ViewerSettings(XFAConfigurationModelImpl& config, bool isLive)
        : present(config.peekElement(XFATag::present))
        , viewer(*config.getElement(XFATag::pellumo))
        , isLive_(isLive)
    {
    }
    XFANodeImpl* const present; // may be null
    XFANodeImpl& viewer;

    // True when the form says now that its version is to stay.
    bool keepVersion(XFAVersion version)
    {
        // Version 24 gives false, and 25 gives true for a live form, unless its settings already
        // say what to do with the source. That choice is left alone, and the caller then leaves
        // the template's version alone, too.
        constexpr XFAVersion lastWithout = 24;
        if (version <= lastWithout || !isLive_)
            return false;
        XFANodeImpl& control
            = *viewer.getElement(XFATag::common)->getElement(XFATag::versionControl);
        if (control.isPropertySpecified(XFATag::sourceBelow))
            return false;
        control.setEnum(XFASourceBelow::maintain, XFATag::sourceBelow);
        return true;
    }

    void copyCommon()
    {
        // A setting that `present` lacks is skipped, and the viewer keeps its own.
        for (const XFATag tag : {XFATag::locale, XFATag::data, XFATag::template_})
            if (XFANodeImpl* const setting = PeekXFAPath(present, {XFATag::common, tag}))
                viewer.getElement(XFATag::common)->setElement(setting, tag);
    }

    void setDynamic(bool isDynamic)
    {
        // Both cases are written out, so a value left from before can't contradict this file.
        setValue(*viewer.getElement(XFATag::pellumo7), XFATag::dynamicRender,
            XFAEnumImpl::of(isDynamic ? XFADynamicRender::required : XFADynamicRender::forbidden));
    }

    // What is checked before a submission, unless the viewer's settings say it already.
    void copyValidate()
    {
        auto* const wanted = castObject<XFAConfigurationValueImpl>(
            present ? present->peekElement(XFATag::validate) : nullptr);
        if (wanted && !viewer.isPropertySpecified(XFATag::validate))
            setValue(viewer, XFATag::validate, wanted->getValue());
    }

private:
    static void setValue(XFANodeImpl& parent, XFATag tag, const XFAAttribute& value)
    {
        if (auto* const setting = castObject<XFAConfigurationValueImpl>(parent.getElement(tag)))
            setting->setValue(value);
    }

    bool isLive_;
};

// Takes the list by value, because takeWord() empties it.
XDPPacketNames readNames(xqString list)
{
    std::vector<xqString> names;
    while (auto word = list.takeWord())
        names.push_back(*word);
    return names;
}

}

// True only if the packets are in the file. It is false without a model, if the driver wants no
// XFA, with fewer than two pieces, or if storing fails. Changes made to the model on the way are
// kept even then, apart from the old settings.
bool EmbedXFA(PDFRDriverBase& driver)
{
    XFAAppModelImpl* const appModel = driver.getAppModel();
    const RenderOptions& options = driver.getOptions();
    if (!appModel || !driver.shouldWriteXFA())
        return false;
    const bool isLive = options.isInteractive || options.isDynamic;
    if (isLive)
        AddVersionCheckScripts(driver.getPdfDocument(), options.targetVersion);

    // An empty list means all packets, not none.
    const XDPPacketNames names
        = options.packetList.isEmpty() ? readNames("*"_xq) : readNames(options.packetList);
    const auto isWanted
        = [&](XFANodeImpl& packet) { return IsXDPPacketSelected(names, packet.getName(), false); };
    XFATemplateModelImpl* const design = GetXFATemplateModel(appModel);
    // If the packet list leaves out the configuration, none is created, and the whole block below
    // is skipped, with it the storing of images.
    XFAConfigurationModelImpl* const config = IsXDPPacketSelected(names, "config"_xa, false)
        ? GetXFAConfigurationModel(*appModel, XFACreate::yes)
        : nullptr;
    const XFAVersion version = appModel->settings.targetVersion;
    if (config) {
        ViewerSettings settings(*config, isLive);
        const bool keepsVersion = settings.keepVersion(version);
        XFANodeImpl* const data = PeekXFAPath(settings.present, {XFATag::common, XFATag::data});
        // The try is inside the loop, so a stylesheet that fails doesn't keep the other one out.
        for (const auto& [property, id] : {std::pair{XFATag::xsl, "XFADataInputXSL"_xq},
                 {XFATag::outputXSL, "XFADataOutputXSL"_xq}})
            try {
                addStylesheet(*appModel, data, property, id);
            } catch (const xqExFull& error) {
                if (driver.getMessenger())
                    driver.getMessenger()->sendMessage(xqRef(new XFALogMessageImpl(error, 3)));
            }
        settings.copyCommon();
        if (driver.getTargetVersion() >= 160) {
            if (isLive && design)
                StoreFormImages(driver, *design);
            settings.setDynamic(options.isDynamic);
        }
        if (version >= 28)
            settings.copyValidate();
        // A template of version 24 or less is raised to 25 if the viewer was just told to keep the
        // version. With a live target of 30, a template of 24 becomes 25, while one of 27 stays.
        if (design && isWanted(*design) && keepsVersion && design->getVersion() <= 24)
            design->setSourceVersion(25);
    }
    // References must be resolved in the template before it is written if the model isn't set to
    // resolve them itself.
    if (design && isWanted(*design) && !appModel->settings.resolvesUseHref)
        design->resolveProtos(true);

    // Needs a name, so that it lives until the pieces are written; an unnamed object would undo
    // the renaming at once. From PDF 1.6 on it gets null and does nothing.
    const OldSettings old(
        config && driver.getTargetVersion() < 160 ? config->peekElement(XFATag::pellumo) : nullptr);
    // The form packet has the state of a form in use, so it goes only into files that are
    // interactive or dynamic, even if the list names it.
    const std::vector<XDPPiece> pieces = WriteXDPPieces(*appModel, [&](XFANodeImpl& packet) {
        const bool isForm = castObject<XFAFormModelImpl>(&packet);
        return isWanted(packet) && !castObject<XDCModelImpl>(&packet)
            && (!isForm || driver.isInteractive || options.isDynamic);
    });
    if (pieces.size() < 2)
        return false;
    const std::int32_t error = tryHost([&] {
        const CosDoc document = driver.getCosDocument();
        // The closing tag of the whole document, built from the name of its root: "xdp:xdp" gives
        // "</xdp:xdp>" and a line break.
        const std::string end
            = "</" + std::string(appModel->getXMLElement()->getNodeName().view()) + ">\n";
        Cos.putDictEntry(GetOrCreateDictEntry(Cos.getDocRoot(document), formDictKey, true),
            "XFA"_atom, NewXFAEntry(document, pieces, end));
    });
    // A failure of the host arrives as a number other than 0. It is logged and returned as false
    // rather than thrown.
    if (error)
        driver.log(xqMessage(OutputError::cannotStorePackets), 3);
    return error == 0;
}
