/*
 * Holds what widgets of different kinds have in common: their registration in the process, their
 * place on a page, and flags, name and actions kept with the annotation. The constructor enters a
 * widget in the registry and the destructor takes it out, and on this rest the lookups by id and
 * annotation as well as WidgetGuard. Changes of rectangle, flags and actions are written first and
 * announced through the field afterwards, so that listeners find the new state.
 */
#include "forms/fields/base/widget.h"

#include "forms/engine/locale/fallback_list.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/state_appearance_cache.h"
#include "forms/fields/base/widget_registry.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"

#include <unordered_map>

namespace {

struct WidgetRegistry {
    std::unordered_map<std::uint32_t, CWidget*> byId;
    std::unordered_map<PDAnnot, CWidget*> byAnnotation;
    // Serials count up and aren't given out again, which tells two widgets apart that lived at the
    // same address one after the other.
    std::unordered_map<const CWidget*, std::uint64_t> serials; // of all that live
    std::uint32_t nextId = 0;
    std::uint64_t nextSerial = 0;

    void removeId(std::uint32_t id, const CWidget* widget)
    {
        // Ids can be set from outside, so the entry may belong to another widget, and then it has
        // to stay.
        if (const auto known = byId.find(id); known != byId.end() && known->second == widget)
            byId.erase(known);
    }
};

WidgetRegistry& registry()
{
    static auto& widgets = *new WidgetRegistry; // the last widgets may outlast static objects
    return widgets;
}

}

CWidget::CWidget(PDAnnot annotation, std::uint32_t index)
    : annotation_(annotation)
    , index_(index)
    , widgetId_(registry().nextId++)
{
    registry().byId.emplace(widgetId_, this);
    // The newest widget of an annotation takes the entry over, whereas emplace above leaves an id
    // with the widget that has it.
    registry().byAnnotation[annotation] = this;
    registry().serials.emplace(this, registry().nextSerial++);
}

CWidget::~CWidget()
{
    registry().removeId(widgetId_, this);
    // A newer widget may stand for the annotation by now, and its entry must outlive this one.
    if (FindWidgetOfAnnot(annotation_) == this)
        registry().byAnnotation.erase(annotation_);
    registry().serials.erase(this);
    StateAppearanceCache::forget(*this);
    forgetHighlight();
}

void CWidget::setWidgetId(std::uint32_t id)
{
    if (id == widgetId_)
        return;
    registry().removeId(widgetId_, this);
    widgetId_ = id;
    // When another widget holds the id, nothing is entered, and FindWidgetById goes on answering
    // with that one.
    registry().byId.emplace(id, this);
}

CWidget* FindWidgetById(std::uint32_t id)
{
    const auto& byId = registry().byId;
    const auto known = byId.find(id);
    return known == byId.end() ? nullptr : known->second;
}

CWidget* FindWidgetOfAnnot(PDAnnot annotation)
{
    const auto& byAnnotation = registry().byAnnotation;
    const auto known = byAnnotation.find(annotation);
    return known == byAnnotation.end() ? nullptr : known->second;
}

bool IsLiveWidget(const CWidget* widget)
{
    // The pointer serves as a key and is not followed.
    return registry().serials.contains(widget);
}

// The widget has to be alive at this point: for one that isn't registered, at() throws.
WidgetGuard::WidgetGuard(const CWidget& widget)
    : widget_(&widget)
    , serial_(registry().serials.at(&widget))
{
}

WidgetGuard::operator bool() const
{
    const auto live = registry().serials.find(widget_);
    // If a widget with serial 7 is deleted and a new one with serial 12 gets its address, the
    // pointer is found but 12 isn't 7, so the answer is false.
    return live != registry().serials.end() && live->second == serial_;
}

// Where the widget stands

CosObj CWidget::getAnnotDict() const
{
    return PDModel.getAnnotCosObj(annotation_);
}

PDDoc CWidget::getDocument() const
{
    return getField()->getDocument();
}

int CWidget::getPageIndex() const
{
    // The annotation's own reference to its page is tried first, and the document is searched only
    // when that doesn't settle it.
    CosObj page = Cos.getDictEntry(getAnnotDict(), "P"_atom);
    if (IsDict(page)) {
        const auto type = GetDictValueOfType(page, "Type"_atom, CosKind::name);
        const bool isPage = type && Cos.getNameAtom(*type) == "Page"_atom; // not a template
        // A dictionary that isn't of type Page gives -1 at once. A page gives its index, unless
        // that is negative: then the search below decides.
        if (const int index = isPage ? PDModel.pageFromCosObj(page) : -1; !isPage || index >= 0)
            return index;
    }
    const DocFlagsGuard repairDoesNotCount{getDocument()};
    return GetAnnotPageIndex(annotation_);
}

int CWidget::getIndexInPage() const
{
    // The page is acquired for this one question, and its holder gives it back on return.
    const auto page = HeldPage::own(PDModel.acquirePage(getDocument(), getPageIndex()));
    return PDModel.getPageAnnotIndex(page.get(), annotation_);
}

void CWidget::setRect(const FixedRect& rect)
{
    // An unchanged rectangle is neither written nor announced.
    if (rect == PDModel.getAnnotRect(annotation_))
        return;
    PDModel.setAnnotRect(annotation_, rect);
    getField()->notifyAttributeChanged("Rect"_atom, this);
}

bool CWidget::getPreferredSize(Fixed&, Fixed&)
{
    return false;
}

void CWidget::onRectChanged() { }

// What is said of it

std::uint32_t CWidget::getAnnotFlags() const
{
    return PDModel.getAnnotFlags(annotation_);
}

void CWidget::setAnnotFlags(std::uint32_t bits, std::uint32_t operation)
{
    const std::uint32_t before = getAnnotFlags();
    // With flags 4 and bits 2, adding gives 6 and clearing leaves 4. An operation that is neither
    // of the two replaces, which gives 2.
    const std::uint32_t after = operation == addAnnotFlags ? before | bits
        : operation == clearAnnotFlags                     ? before & ~bits
                                                           : bits;
    if (after != before)
        PDModel.setAnnotFlags(annotation_, after);
    // Unlike in setRect, this is announced even when the flags stay the same.
    getField()->notifyAttributeChanged("Flags"_atom, this);
}

FormString CWidget::getTooltip(FormString::Kind kind, bool)
{
    return getField()->getTooltip(kind);
}

FormString CWidget::getAnnotName(FormString::Kind kind)
{
    // The answer when the annotation has no name, or one that isn't a string.
    FormString name("", FormString::pdfDocEncoding);
    if (const auto entry = GetDictValueOfType(getAnnotDict(), "NM"_atom, CosKind::string))
        name = FormString::fromCosObj(*entry);
    return name.storedAs(kind);
}

void CWidget::setAnnotName(const FormString& name)
{
    PutTextEntry(getAnnotDict(), "NM"_atom, name);
}

void CWidget::setTriggerAction(int triggerIndex, const CAS::Text& script)
{
    CosObj dictionary = getAnnotDict();
    ActionList actions{TriggerAtom(triggerIndex)};
    actions.insert(0, NewJavaScriptAction(Cos.getObjectDoc(dictionary), script));
    actions.write(dictionary, true);
    getField()->notifyAttributeChanged("Action"_atom, this);
}

bool CWidget::isRightToLeft()
{
    // In an XFA form the locale of the node decides, and the text attributes are not asked.
    if (const XFANode node = getField()->getXFANode(true))
        return IsRightToLeftLocale(node->resolveLocale().getId());
    TextAttributes attributes;
    getTextAttributes(attributes);
    // Bit 0 alone counts: options of 1 or 3 mean right to left, 2 doesn't.
    return attributes.rightToLeftOptions & 1;
}

void CWidget::setNativeZeroDigit(std::uint32_t codePoint)
{
    // The digit is handed to the field, not kept in the widget.
    getField()->setNativeZeroDigit(codePoint);
}
