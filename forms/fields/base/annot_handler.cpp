#include "forms/fields/base/annot_handler.h"

#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <memory>

namespace {

// Blocks that the record names and the record itself came from the host's memory.
void deleteInfo(AnnotHandler*, AnnotInfo* info)
{
    for (void* block : info->blocks)
        if (block)
            PeluSupport.freeMemory(block);
    PeluSupport.freeMemory(info);
}

PDDoc documentOf(PDPage page, PDAnnot annotation)
{
    return page ? PDModel.getPageDoc(page)
                : PDModel.docFromCosDoc(Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation)));
}

FixedRect centredOn(const FixedPoint& centre, const FixedRect& rect)
{
    const Fixed halfWidth = std::abs(rect.right - rect.left) / 2;
    const Fixed halfHeight = std::abs(rect.top - rect.bottom) / 2;
    return {.left = centre.x - halfWidth,
        .top = centre.y + halfHeight,
        .right = centre.x + halfWidth,
        .bottom = centre.y - halfHeight};
}

// The buttons that stayed behind have lost the value with the one that was cut out. Where none did,
// the value may be the name that the state had before, or that of another button that comes next.
void chooseAgain(CChkBxBasedWidget& button, bool isOn, bool isOnByDefault)
{
    auto& field = static_cast<CChkBxBasedField&>(*button.getField());
    const auto isAnyChosen = [&](Atom key) {
        for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i)
            if (CChkBxBasedWidget* each = field.getButton(i); each && each->hasStateOf(key))
                return true;
        return false;
    };
    if (isOnByDefault && !isAnyChosen("DV"_atom))
        button.setDefaultChecked(true);
    const FieldGuard guard{field};
    if (isOn && !isAnyChosen("V"_atom))
        button.toggle();
    else if (!isOn && field.getWidgetCount() == 1 && button.hasStateOf("V"_atom)
        && field.setState({}, true) && guard)
        field.refreshAppearanceStates();
}

// Answers the host for widgets.
class CPDFieldAnnotHandler {
public:
    void registerWithHost() { PDModel.registerAnnotHandler(&record_); }

private:
    static Atom getType(AnnotHandler*) { return "Widget"_atom; }
    static AnnotInfo* getInfo(AnnotHandler*, PDAnnot, PDPage) { return nullptr; }
    static std::uint16_t one(AnnotHandler*) { return 1; }
    static std::uint16_t all(AnnotHandler*) { return 0xFFFF; }
    static void ignore(AnnotHandler*) { }

    static bool canCopy(AnnotHandler*, PDPage page, PDAnnot annotation)
    {
        PDDoc document = documentOf(page, annotation);
        if (!CanEditFormFields(document, nullptr))
            return false;
        CPDField* field = GetOrCreateFieldForDict(
            GetAllFields(document, true), PDModel.getAnnotCosObj(annotation), true);
        return field && field->canChangeValue(false);
    }

    static void* copy(AnnotHandler* handler, PDPage page, PDAnnot annotation)
    {
        std::unique_ptr<WidgetCopyData> data;
        const std::int32_t error = tryHost([&] {
            if (!canCopy(handler, page, annotation))
                return;
            CPDField* field = GetFieldFromAnnot(annotation, documentOf(page, annotation));
            CWidget* widget = field ? field->findWidget(annotation) : nullptr;
            if (!widget)
                return;
            data = std::make_unique<WidgetCopyData>();
            widget->getProperties(data->widget);
            data->widget.makeSelfContained();
            field->getProperties(data->field);
            data->field.makeSelfContained();
            if (auto* button = dynamic_cast<CChkBxBasedWidget*>(widget)) {
                data->document = widget->getDocument();
                data->isOn = IsWidgetStateCurrentValue(*button);
                data->isOnByDefault = IsWidgetStateDefaultValue(*button);
            }
        });
        return error ? nullptr : data.release();
    }

    static bool canPaste(AnnotHandler*, PDPage page, const FixedPoint*, void* data)
    {
        PDDoc document = PDModel.getPageDoc(page);
        if (!CanEditFormFields(document, nullptr))
            return false;
        CAgg field = static_cast<WidgetCopyData*>(data)->field;
        return CheckFieldName(GetAllFields(document, true), field.getEntry("T"_atom).asFormString(),
                   field.getEntry("FT"_atom).asAtom())
            == FieldNameCheck::usable;
    }

    static PDAnnot paste(AnnotHandler* handler, PDPage page, const FixedPoint* centre, void* data)
    {
        if (!canPaste(handler, page, centre, data))
            raiseHostError(errNotPermitted);
        PDAnnot pasted = CoreTool.getNullAnnot();
        const std::int32_t error = tryHost([&] {
            // The new widget is the last one of its page and has an identity of its own.
            auto [field, widget, document, isOn, isOnByDefault]
                = *static_cast<WidgetCopyData*>(data);
            const bool wasCut = document == PDModel.getPageDoc(page)
                && !FindWidgetById(widget.getEntry("ID"_atom).asInt());
            widget.getEntry("Page"_atom) = PDModel.pageFromCosObj(PDModel.getPageCosObj(page));
            widget.removeKey("AnnotIndex"_atom);
            widget.removeKey("ID"_atom);
            if (centre) {
                FixedRect& rect = widget.getEntry("Rect"_atom).asFixedRect();
                rect = centredOn(*centre, rect);
            }
            const KeptAnswers asTheyWere{PDModel.getPageDoc(page)};
            CPDFieldTree* tree = GetAllFields(PDModel.getPageDoc(page), true);
            if (CPDField* result = tree->pasteField(field, widget))
                if (CWidget* last = result->getWidget(result->getWidgetCount() - 1)) {
                    pasted = last->getAnnot();
                    if (auto* button = dynamic_cast<CChkBxBasedWidget*>(last); button && wasCut)
                        chooseAgain(*button, isOn, isOnByDefault);
                }
        });
        return error ? CoreTool.getNullAnnot() : pasted;
    }

    static void destroyData(AnnotHandler*, void* data)
    {
        delete static_cast<WidgetCopyData*>(data);
    }

    static CosObj getAppearance(AnnotHandler*, PDAnnot annotation, void*, std::int32_t mode)
    {
        CosObj appearance = Cos.getNullObject();
        const std::int32_t error = tryHost([&] {
            if (CWidget* widget = GetWidgetFromAnnot(annotation))
                appearance = widget->getStateAppearance(static_cast<std::uint16_t>(mode));
        });
        return error ? Cos.getNullObject() : appearance;
    }

    AnnotHandler record_{
        .getType = hostCallback<getType>(),
        .getInfo = hostCallback<getInfo>(),
        .deleteInfo = hostCallback<deleteInfo>(),
        .hostQueryA = hostCallback<one>(),
        .hostQueryB = hostCallback<one>(),
        .hostQueryC = hostCallback<one>(),
        .hostQueryD = hostCallback<all>(),
        .canCopy = hostCallback<canCopy>(),
        .copy = hostCallback<copy>(),
        .canPaste = hostCallback<canPaste>(),
        .paste = hostCallback<paste>(),
        .destroyData = hostCallback<destroyData>(),
        .hostNotice = hostCallback<ignore>(),
        .getAppearance = hostCallback<getAppearance>(),
    };
};

std::unique_ptr<CPDFieldAnnotHandler> widgetHandler;

}

void InstallWidgetAnnotHandler()
{
    if (widgetHandler)
        return;
    widgetHandler = std::make_unique<CPDFieldAnnotHandler>();
    widgetHandler->registerWithHost();
}

void RemoveWidgetAnnotHandler()
{
    widgetHandler.reset();
}
