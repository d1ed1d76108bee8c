#include "forms/xfa/config/settings/configuration_schema.h"

#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/kinds/text_node.h"

using namespace XFAGrammar;

namespace {

constexpr XFASince since(XFAVersion version)
{
    return {version, 1};
}
constexpr Row keyElement(XFATag tag)
{
    return element<XFAConfigurationKeyImpl>(tag);
}
// A child. One that is a setting and has no default is a string, empty by default.
constexpr Row one(XFATag tag, Default defaultValue, XFASince first = since(10))
{
    Row row = child(tag, single, first);
    row.defaultValue = defaultValue;
    return row;
}
constexpr Row one(XFATag tag, XFASince first = since(10))
{
    return one(tag, Default{}, first);
}
constexpr Row list(XFATag tag, XFASince first = since(10))
{
    return child(tag, zeroOrMore, first);
}

// The elements whose text is a setting.
std::span<const XFATag> settingTags()
{
    using enum XFATag;
    static constexpr XFATag tags[] = {
        // clang-format off
        adjustData, attributes, base, behaviorOverride, binary, cSpace, encrypt,
        userPassword, masterPassword, encryptionLevel, plaintextMetadata, print, change,
        contentCopy, formFieldFilling, accessibleContent, documentAssembly, tagged,
        taggedMode, submitFormat, creator, producer, scriptModel, copies, destination,
        encoding, event, excludeNS, filter, fontIndex, fontResource, fontSelect,
        groupParent, ifEmpty, incrementalLoad, incrementalMerge, interactive, level,
        linearized, mode, modifyAnnots, msgId, nameAttr, operation, picture, presence,
        printHighQuality, range, record, recursive, rename, severity, startNode, submitUrl,
        suppressBanner, threshold, to, type, version, whitespace, window, relevant, embed,
        subsetBelow, defaultTypeface, system, zorvik, network, local, embedRenderedOutput,
        packets, startPage, locale, localeSet, dynamicRender, renderPolicy, currentPage,
        layout, runScripts, exclude, compressLogicalStructure, compressObjectStream,
        outputBin, validate, addViewerPreferences, numberOfCopies, duplexOption, pageRange,
        printScaling, enforce, pickTrayByPDFSize, ZRVK_JSDebugger, ZRVK_JSConsole,
        addSilentPrint, printerName, pagination, paginationOverride, flipLabel, jog, staple,
        alwaysEmbed, neverEmbed, part, amd, conformance, includeXDPContent, overprint,
        zorvikExtensionLevel, validateApprovalSignatures, validationMessaging, autoSave,
        configurationValue, uri,
        // clang-format on
    };
    return tags;
}

// Without "lock", which all have, and "desc", which the keys and the root have.
std::span<const Row> grammar()
{
    using enum XFATag;
    using enum XFAFlag;
    static constexpr Row rows[] = {
        // clang-format off
        element<XFAConfigurationModelImpl>(config),
            one(present),
            one(trace),
            list(agent),
            list(configurationKey),
            one(psMap),
            one(pellumo),
        keyElement(present),
            one(incrementalMerge, integral("1"), since(25)),
            one(destination),
            one(copies, integral("1")),
            one(layout, XFAPresentLayout::paginate),
            list(submitUrl),
            one(validate, "preSubmit", since(25)),
            one(pagination, XFAPagination::simplex, since(26)),
            one(paginationOverride, XFAPaginationOverride::none, since(27)),
            one(overprint, XFAOverprint::none, since(26)),
            one(behaviorOverride, since(30)),
            one(common),
            one(output),
            one(cache),
            one(script),
            list(pdf),
            list(pcl),
            list(ps),
            list(image),
            list(zpl),
            one(xdp),
            list(webClient),
            list(driver),
            list(labelPrinter, since(31)),
        keyElement(common),
            one(locale, since(25)),
            one(metaData, since(26)),
            one(localeSet, since(25)),
            one(suppressBanner, off),
            one(data),
            one(template_),
            one(temp),
            list(log),
            list(callout),
            one(messaging),
            one(versionControl),
            one(validationMessaging, XFAValidationMessaging::allMessagesIndividually, since(30)),
        keyElement(data),
            one(uri),
            one(record),
            one(range),
            one(startNode),
            one(incrementalLoad, XFAIncrementalLoad::none, since(25)),
            one(attributes, XFAAttributeHandling::preserve),
            one(window),
            one(adjustData, on),
            list(excludeNS),
            one(xsl),
            list(transform),
            one(outputXSL),
        keyElement(transform),
            attribute(ref, since(10)),
            one(ifEmpty, XFAIfEmpty::dataValue),
            one(presence, XFADataPresence::preserve),
            one(rename),
            one(whitespace, XFAWhitespace::preserve),
            one(picture),
            one(nameAttr),
            one(groupParent),
        keyElement(template_),
            one(uri),
            one(startPage, integral("0")),
            one(base),
            one(relevant),
            one(xsl),
        keyElement(temp),
            one(uri),
        keyElement(debug),
            one(uri),
        keyElement(path),
            one(uri),
        keyElement(xci),
            one(uri),
        keyElement(outputXSL),
            one(uri),
        keyElement(xsl),
            one(uri),
            one(debug),
        keyElement(xdc),
            one(uri),
            one(xsl),
        keyElement(xft),
            child(uri, single, {0, 63}),
        keyElement(log),
            one(threshold, XFAThreshold::trace),
            one(to, XFALogTo::null),
            one(uri),
            one(mode, XFALogMode::append),
        keyElement(messaging),
            list(message),
        keyElement(message),
            one(msgId, integral("0")),
            one(severity, XFASeverity::ignore),
        keyElement(callout),
            attribute(name, since(10)),
            one(event, since(24)),
            one(binary, since(24)),
        keyElement(metaData),
        keyElement(macro),
        element<XFAConfigurationValueImpl>(versionControl),
            attribute(sourceBelow, XFASourceBelow::update, since(10)),
            attribute(sourceAbove, XFASourceAbove::warn, since(10)),
            attribute(outputBelow, XFAOutputBelow::warn, since(10)),
        keyElement(output),
            one(to, XFAOutputTo::null),
            one(uri),
            one(type, XFAOutputFormat::native),
        keyElement(cache),
            one(macroCache, since(24)),
            one(renderCache, since(24)),
            one(templateCache, since(24)),
        keyElement(macroCache),
            attribute(formats, since(24)),
        keyElement(renderCache),
            attribute(enable, on, since(24)),
        keyElement(templateCache),
            attribute(maxEntries, integral("5"), since(24)),
        keyElement(script),
            one(currentPage),
            one(exclude, "nullTest formatTest"),
            one(runScripts, XFARunScripts::both),
        keyElement(pdf),
            attribute(name, since(10)),
            one(scriptModel, XFAScriptModel::XFA),
            one(submitFormat, XFAOutputType::html),
            one(tagged, off),
            one(taggedMode, XFANormalOrCustom::normal, since(24)),
            one(version, "1.7"),
            one(zorvikExtensionLevel, since(28)),
            one(interactive, off),
            one(creator),
            one(producer),
            one(linearized, off),
            one(renderPolicy, XFARenderPolicy::server),
            one(compression),
            one(openAction),
            one(encryption),
            one(xdc),
            one(fontInfo),
            one(batchOutput, since(24)),
            one(viewerPreferences, since(25)),
            one(silentPrint, since(25)),
            one(pdfa, since(26)),
        keyElement(compression),
            one(type, "none"),
            one(level, integral("6")),
            one(compressLogicalStructure, off),
            one(compressObjectStream, on, since(28)),
        keyElement(openAction),
            one(destination, XFAPageFit::none),
        keyElement(encryption),
            one(encrypt, off),
            one(userPassword),
            one(masterPassword),
            one(encryptionLevel, XFAEncryptionLevel::bits40),
            one(permissions),
        keyElement(permissions),
            one(modifyAnnots),
            one(printHighQuality),
            one(print, on),
            one(change, off),
            one(contentCopy, off),
            one(formFieldFilling, off),
            one(accessibleContent, off),
            one(documentAssembly, off),
            one(plaintextMetadata, off),
        keyElement(viewerPreferences),
            one(addViewerPreferences, off, since(25)),
            one(numberOfCopies, since(25)),
            one(duplexOption, XFADuplexOption::simplex, since(25)),
            one(pageRange, since(25)),
            one(printScaling, XFAPrintScaling::appDefault, since(30)),
            one(enforce, since(30)),
            one(pickTrayByPDFSize, off, since(30)),
            one(ZRVK_JSDebugger, XFAViewerSwitch::delegate, since(33)),
            one(ZRVK_JSConsole, XFAViewerSwitch::delegate, since(33)),
        keyElement(silentPrint),
            one(addSilentPrint, off, since(25)),
            one(printerName, since(25)),
        keyElement(pdfa),
            one(part, integral("1"), since(26)),
            one(amd, since(26)),
            one(conformance, XFAConformance::A, since(26)),
            one(includeXDPContent, since(26)),
        keyElement(batchOutput),
            attribute(format, XFABatchFormat::none, since(10)),
        keyElement(fontInfo),
            one(embed, off),
            one(subsetBelow, integral("100")),
            list(defaultTypeface),
            list(alwaysEmbed, since(26)),
            list(neverEmbed, since(26)),
            one(map),
        element(defaultTypeface),
            attribute(writingScript, XFAWritingScript::any, since(24)),
        keyElement(map),
            list(equate),
            list(equateRange, since(27)),
        element<XFAConfigurationValueImpl>(equate),
            attribute(validate, on, since(10)),
            attribute(desc, since(10)),
            attribute(from, since(10)),
            attribute(to, since(10)),
            attribute(force, since(10)),
        element<XFAConfigurationValueImpl>(equateRange),
            attribute(desc, since(10)),
            attribute(from, since(10)),
            attribute(to, since(10)),
            attribute(unicodeRange, since(27)),
        keyElement(mediumInfo),
            one(map, since(26)),
        keyElement(pageOffset),
            attribute(x, "useXDCSetting", since(26)),
            attribute(y, "useXDCSetting", since(26)),
        keyElement(compress),
            attribute(scope, XFAMacroScope::imageOnly, since(26)),
        element(staple),
            attribute(mode, XFAStaple::usePrinterSetting, since(26)),
        keyElement(pcl),
            attribute(name, since(10)),
            one(xdc),
            one(fontInfo),
            one(macro, since(22)),
            one(pageOffset, since(26)),
            one(jog, XFAJog::usePrinterSetting, since(26)),
            one(staple, since(26)),
            one(outputBin, since(26)),
            one(batchOutput, since(26)),
            one(mediumInfo, since(26)),
        keyElement(ps),
            attribute(name, since(10)),
            one(xdc),
            one(fontInfo),
            one(macro, since(22)),
            one(compress, since(26)),
            one(jog, XFAJog::usePrinterSetting, since(26)),
            one(staple, since(26)),
            one(outputBin, since(26)),
            one(batchOutput, since(26)),
            one(mediumInfo, since(26)),
        keyElement(zpl),
            attribute(name, since(10)),
            one(xdc),
            one(fontInfo),
            one(macro, since(22)),
            one(flipLabel, off, since(26)),
            one(batchOutput, since(26)),
        keyElement(labelPrinter),
            attribute(name, since(10)),
            one(xdc),
            one(fontInfo),
            one(macro, since(22)),
            one(flipLabel, off, since(26)),
            one(batchOutput, since(26)),
        keyElement(webClient),
            attribute(name, since(10)),
            one(xdc),
            one(fontInfo),
        keyElement(driver),
            attribute(name, since(10)),
            attribute(level, since(22)),
            one(xdc),
            one(fontInfo),
            list(configurationValue),
            list(configurationKey),
        keyElement(image),
            attribute(name, since(10)),
            one(cSpace, "SRGB"),
            one(version, "1.3"),
            one(compression),
            one(xdc),
            one(fontInfo),
        keyElement(xdp),
            one(embedRenderedOutput, on),
            one(packets),
        keyElement(psMap),
            list(font),
        element<XFAConfigurationValueImpl>(font),
            attribute(typeface, since(10)),
            attribute(weight, XFAWeight::normal, since(10)),
            attribute(posture, XFAPosture::normal, since(10)),
            attribute(psName, since(10)),
            attribute(genericFamily, XFAGenericFamily::sansSerif, since(27)),
        keyElement(trace),
            list(area),
        element<XFAConfigurationValueImpl>(area),
            attribute(name, since(10)),
            attribute(level, integral("0"), since(10)),
        keyElement(agent),
            attribute(name, since(10)),
            one(common),
            list(configurationValue),
            list(configurationKey),
        keyElement(pellumo),
            one(pellumo7),
            list(submitUrl, since(28)),
            one(common),
            list(configurationValue),
            list(configurationKey),
            one(validate, "preSubmit", since(28)),
            one(validateApprovalSignatures, "docReady postSign", since(28)),
            one(autoSave, "disabled", since(33)),
        keyElement(pellumo7),
            one(dynamicRender, XFADynamicRender::forbidden),
        keyElement(xdcFontAgent),
            one(operation),
            one(common),
            one(searchFont),
            one(updateXDC),
            one(addFont),
            one(removeFont),
            one(listFont),
            one(resolveFont),
        keyElement(addFont),
            one(encoding),
            one(fontSelect),
            one(fontResource),
            one(xdc),
        keyElement(removeFont),
            one(fontIndex),
            one(xdc),
        keyElement(listFont),
            one(xdc),
            one(xft),
            one(output),
        keyElement(resolveFont),
            one(searchFont),
            one(output),
            one(font),
        keyElement(searchFont),
            one(filter),
            one(recursive),
            one(path),
            one(output),
        keyElement(updateXDC),
            one(encoding),
            one(fontSelect),
            one(xdc),
            one(xci),
            one(searchFont),
        keyElement(configurationKey),
            list(configurationValue),
            list(configurationKey),
        // clang-format on
    };
    return rows;
}

bool isKey(XFATag tag)
{
    return std::ranges::any_of(grammar(), [&](const Row& row) {
        return row.tag == tag && row.classId == XFAConfigurationKeyImpl::classId;
    });
}

}

const XFASchema& XFAConfigurationSchema::get()
{
    static const XFAConfigurationSchema schema;
    return schema;
}

XFAConfigurationSchema::XFAConfigurationSchema()
    : XFASchema(XFAConfigurationModelImpl::kind.getNamespace(), {}, ProtoChildren::no)
    , types_(getNamespace(), {}, ProtoChildren::no)
{
    constexpr Row lock = attribute(XFATag::lock, XFAFlag::off, since(10));
    constexpr Row desc = attribute(XFATag::desc, since(10));
    std::vector<Row> rows{element<XFATextNodeImpl>(XFATag::hashText)};
    for (const XFATag tag : settingTags())
        rows.insert(rows.end(),
            {tag == XFATag::uri ? element<XFAConfigurationUriImpl>(tag)
                                : element<XFAConfigurationValueImpl>(tag),
                lock, desc, one(XFATag::hashText)});
    for (const Row& row : grammar()) {
        rows.push_back(row);
        if (!row.factory)
            continue;
        rows.push_back(lock);
        if (row.classId != XFAConfigurationValueImpl::classId)
            rows.push_back(desc);
    }
    addRows(rows);

    for (Row& row : rows)
        if (row.kind == Row::Kind::child && row.tag != XFATag::hashText && !isKey(row.tag))
            row.kind = Row::Kind::attribute;
    types_.addRows(rows);
}

bool XFAConfigurationSchema::isPlainText(XFATag tag, XFATag owner) const
{
    return IsGenericConfigurationTag(owner) && !types_.getNodeSchema(owner).findAttribute(tag);
}

XFAAttribute XFAConfigurationSchema::newAttribute(
    XFATag tag, const xqString& text, XFATag owner) const
{
    return isPlainText(tag, owner) ? XFAStringImpl::fromText(text)
                                   : types_.newAttribute(tag, text, owner);
}

XFAAttribute XFAConfigurationSchema::getDefaultAttribute(XFATag tag, XFATag owner) const
{
    return isPlainText(tag, owner) ? XFAStringImpl::fromText(xqString::getEmpty())
                                   : types_.getDefaultAttribute(tag, owner);
}
