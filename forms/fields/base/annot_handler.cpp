#include "forms/fields/base/annot_handler.h"

#include "forms/fields/access/form_permissions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <memory>

namespace {

CPDAnnotHandler& handlerOf(AnnotHandler* record)
{
    return *static_cast<CPDAnnotHandler*>(record->clientData);
}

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

class CPDFieldAnnotHandler : public CPDAnnotHandler {
public:
    Atom getType() override { return "Widget"_atom; }

    bool canCopy(PDPage page, PDAnnot annotation) override
    {
        PDDoc document = documentOf(page, annotation);
        if (!CanEditFormFields(document, nullptr))
            return false;
        CPDField* field = GetOrCreateFieldForDict(
            GetAllFields(document, true), PDModel.getAnnotCosObj(annotation), true);
        return field && field->canChangeValue(false);
    }

    void* copy(PDPage page, PDAnnot annotation) override
    {
        std::unique_ptr<WidgetCopyData> data;
        const std::int32_t error = tryHost([&] {
            if (!canCopy(page, annotation))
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
        });
        return error ? nullptr : data.release();
    }

    bool canPaste(PDPage page, const FixedPoint*, void* data) override
    {
        PDDoc document = PDModel.getPageDoc(page);
        if (!CanEditFormFields(document, nullptr))
            return false;
        CAgg field = static_cast<WidgetCopyData*>(data)->field;
        return CheckFieldName(GetAllFields(document, true), field.getEntry("T"_atom).asFormString(),
                   field.getEntry("FT"_atom).asAtom())
            == FieldNameCheck::usable;
    }

    PDAnnot paste(PDPage page, const FixedPoint* centre, void* data) override
    {
        if (!canPaste(page, centre, data))
            raiseHostError(errNotPermitted);
        PDAnnot pasted = CoreTool.getNullAnnot();
        const std::int32_t error = tryHost([&] {
            // The new widget is the last one of its page and has an identity of its own.
            auto [field, widget] = *static_cast<WidgetCopyData*>(data);
            widget.getEntry("Page"_atom) = PDModel.pageFromCosObj(PDModel.getPageCosObj(page));
            widget.removeKey("AnnotIndex"_atom);
            widget.removeKey("ID"_atom);
            if (centre) {
                FixedRect& rect = widget.getEntry("Rect"_atom).asFixedRect();
                rect = centredOn(*centre, rect);
            }
            CPDFieldTree* tree = GetAllFields(PDModel.getPageDoc(page), true);
            if (CPDField* result = tree->pasteField(field, widget))
                if (CWidget* last = result->getWidget(result->getWidgetCount() - 1))
                    pasted = last->getAnnot();
        });
        return error ? CoreTool.getNullAnnot() : pasted;
    }

    void destroyData(void* data) override { delete static_cast<WidgetCopyData*>(data); }

    CosObj getAppearance(PDAnnot annotation, std::int32_t mode) override
    {
        CosObj appearance = Cos.getNullObject();
        const std::int32_t error = tryHost([&] {
            if (CWidget* widget = GetWidgetFromAnnot(annotation))
                appearance = widget->getStateAppearance(static_cast<std::uint16_t>(mode));
        });
        return error ? Cos.getNullObject() : appearance;
    }
};

std::unique_ptr<CPDFieldAnnotHandler> widgetHandler;

}

CPDAnnotHandler::CPDAnnotHandler()
{
    record_.clientData = this;
    record_.getType
        = makeCallback(+[](AnnotHandler* record) { return handlerOf(record).getType(); });
    record_.getInfo
        = makeCallback(+[](AnnotHandler*, PDAnnot, PDPage) -> AnnotInfo* { return nullptr; });
    record_.deleteInfo = makeCallback(deleteInfo);
    const auto yes = makeCallback(+[](AnnotHandler*) -> std::uint16_t { return 1; });
    record_.hostQueryA = record_.hostQueryB = record_.hostQueryC = yes;
    record_.hostQueryD = makeCallback(+[](AnnotHandler*) -> std::uint16_t { return 0xFFFF; });
    record_.canCopy = makeCallback(+[](AnnotHandler* record, PDPage page, PDAnnot annotation) {
        return handlerOf(record).canCopy(page, annotation);
    });
    record_.copy = makeCallback(+[](AnnotHandler* record, PDPage page, PDAnnot annotation) {
        return handlerOf(record).copy(page, annotation);
    });
    record_.canPaste
        = makeCallback(+[](AnnotHandler* record, PDPage page, const FixedPoint* centre,
                            void* data) { return handlerOf(record).canPaste(page, centre, data); });
    record_.paste
        = makeCallback(+[](AnnotHandler* record, PDPage page, const FixedPoint* centre,
                            void* data) { return handlerOf(record).paste(page, centre, data); });
    record_.destroyData = makeCallback(
        +[](AnnotHandler* record, void* data) { handlerOf(record).destroyData(data); });
    record_.hostNotice = makeCallback(+[](AnnotHandler*) {});
    record_.getAppearance
        = makeCallback(+[](AnnotHandler* record, PDAnnot annotation, void*, std::int32_t mode) {
              return handlerOf(record).getAppearance(annotation, mode);
          });
}

PDAnnot CPDAnnotHandler::paste(PDPage, const FixedPoint*, void*)
{
    return CoreTool.getNullAnnot();
}

CosObj CPDAnnotHandler::getAppearance(PDAnnot annotation, std::int32_t)
{
    CosObj appearance = Cos.getNullObject();
    tryHost([&] {
        CosObj dictionary = PDModel.getAnnotCosObj(annotation);
        CosObj all = Cos.getDictEntry(dictionary, "AP"_atom);
        CosObj normal = IsDict(all) ? Cos.getDictEntry(all, "N"_atom) : Cos.getNullObject();
        if (CosObj state = Cos.getDictEntry(dictionary, "AS"_atom);
            IsDict(normal) && Cos.getObjectType(state) == CosKind::name)
            normal = Cos.getDictEntry(normal, Cos.getNameAtom(state));
        if (Cos.getObjectType(normal) == CosKind::stream)
            appearance = normal;
    });
    return appearance;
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
