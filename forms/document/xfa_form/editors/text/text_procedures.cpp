/*
 * Answers the questions of assistive technology about a text box while it is edited, and tells it
 * of changes. The constructor fills a cabinet with pairs of a routine and a data pointer, hands it
 * to Access and then announces the focus; from there on the host calls the routines in Answers,
 * which find their way back through the data pointer. In the other direction noteChange and
 * noteCaretMove raise events. noteChange stores the range first, because a reader that hears of
 * the event may ask for it through newRange.
 */
#include "forms/document/xfa_form/editors/text/text_procedures.h"

#include "forms/document/xfa_form/accessibility/accessible_objects.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/as_extra.h"

namespace Procs = AccessibleTextProcs;

// The host knows only plain procedures with a void pointer, so these are static and get the
// piTextProcedures back from that pointer. As a nested type it may read the private text_ and
// changed_.
struct piTextProcedures::Answers {
    static const piTextWidget& textOf(void* data)
    {
        return static_cast<piTextProcedures*>(data)->text_;
    }
    static std::int32_t offsetOf(const xqTextPosnBase& position)
    {
        return static_cast<std::int32_t>(CountCharsBefore(position));
    }
    // Writes both ends as character offsets, the start in range[0] and the end in range[1]. It
    // returns true so that callers can end with it.
    static bool tell(const xqTextRange& found, std::int32_t* range)
    {
        range[0] = offsetOf(found.getStart());
        range[1] = offsetOf(found.getEnd());
        return true;
    }
    static bool isOffset(std::int32_t offset, void* data)
    {
        // The sign is tested before the cast, since -1 would become a huge unsigned number. The
        // end of the text counts as an offset: with 5 characters, 0 to 5 pass and 6 doesn't.
        return offset >= 0 && static_cast<std::size_t>(offset) <= textOf(data).getCharCount();
    }

    static std::int32_t caretOffset(void* data)
    {
        // With a selection this is its start, whichever way it was made.
        return offsetOf(textOf(data).getSelection().getStart());
    }

    static bool textAttribs(HostCab style, void* data)
    {
        xqTextAttr attr;
        textOf(data).getSelectionAttr(attr);
        CAS::Cab cabinet = CAS::Cab::borrow(style);
        cabinet.putText("font-family", NewASTextFromXQString(attr.getTypeface()));
        cabinet.putDouble("font-size", attr.getSize().toUnits(MeasureUnit::point));
        return true;
    }

    static bool charBoundingRect(std::int32_t offset, std::int32_t* edges, void* data)
    {
        // A character's box is put together from two carets: for offset 4 the left edge comes from
        // the caret at 4 and the right edge from the one at 5. Top and bottom are those of the
        // left caret. Without either caret there is no answer, and edges stays untouched.
        xqMeasureRect left, right;
        if (!isOffset(offset, data))
            return false;
        const auto place = static_cast<std::size_t>(offset);
        if (!textOf(data).getPositionAt(place).getCaretRect(left)
            || !textOf(data).getPositionAt(place + 1).getCaretRect(right))
            return false;
        // The host takes whole numbers here, so the cast drops what is left of a point: 12.7
        // becomes 12.
        const auto toSteps = [](const xqMeasurement& length) {
            return static_cast<std::int32_t>(length.getValueIn(MeasureUnit::point));
        };
        edges[0] = toSteps(left.x0());
        edges[1] = toSteps(left.y0());
        edges[2] = toSteps(right.x0());
        edges[3] = toSteps(left.y1());
        return true;
    }

    static std::int32_t offsetAtPoint(const std::int32_t* point, void* data)
    {
        xqString word;
        xqTextRange range;
        // The host's point is x, then y, both taken as points in the sense of the unit. -1 says
        // that no word was found there, as 0 is a valid offset.
        const xqMeasurePoint place{{MeasureUnit::point, point[0]}, {MeasureUnit::point, point[1]}};
        return textOf(data).getWordAtPoint(place, word, range) ? offsetOf(range.getStart()) : -1;
    }

    static bool rangeAt(std::int32_t offset, Procs::Unit unit, std::int32_t* range, void* data)
    {
        // Tested before the cast below, for the offset comes from outside.
        if (!isOffset(offset, data))
            return false;
        const piTextWidget& text = textOf(data);
        const auto place = static_cast<std::size_t>(offset);
        switch (unit) {
        case Procs::word:
            return tell(text.getWordRangeAt(place), range);
        case Procs::paragraph:
            return tell(text.getParagraphRangeAt(place), range);
        case Procs::line:
            return tell(text.getLineRangeAt(place), range);
        }
        // Reached for a unit that isn't one of the three above; range is left as it was.
        return false;
    }

    // One is reported even while nothing is selected; nthSelectionRange then answers false for it.
    static std::int32_t numSelections(void*) { return 1; }

    static bool nthSelectionRange(std::int32_t, std::int32_t* range, void* data)
    {
        const xqTextRange& selection = textOf(data).getSelection();
        return !selection.isEmpty() && tell(selection, range);
    }

    static bool newRange(std::int32_t* range, void* data)
    {
        // Before the first noteChange this is the range that changed_ was constructed with.
        return tell(static_cast<piTextProcedures*>(data)->changed_, range);
    }

    static bool deletedText(HostText, std::int32_t* range, void* data)
    {
        return newRange(range, data);
    }
};

piTextProcedures::piTextProcedures(const piTextWidget& text, AccessibleObject field)
    : text_(text)
    , field_(field)
    , procedures_(CAS::Cab::create())
{
    // Each name gives two entries: "GetCaretOffset" becomes "GetCaretOffsetProc" with the routine
    // and "GetCaretOffsetData" with this object. The routine is stored as an untyped pointer, so
    // the type name beside it has to agree with the signature in Answers. As the cabinet holds the
    // address of this object, the object must stay where it is.
    const auto add = [&](const std::string& name, HostCallback<void()> procedure) {
        ASExtra.putCabPointer(procedures_.handle(), (name + "Proc").c_str(),
            ("AAA" + name + "Proc").c_str(), reinterpret_cast<void*>(TableRoutine{procedure}),
            nullptr);
        ASExtra.putCabPointer(
            procedures_.handle(), (name + "Data").c_str(), "void*", this, nullptr);
    };
    add("GetCaretOffset", hostCallback<Answers::caretOffset>());
    add("GetTextAttribs", hostCallback<Answers::textAttribs>());
    add("GetCharBoundingRect", hostCallback<Answers::charBoundingRect>());
    add("GetOffsetAtPoint", hostCallback<Answers::offsetAtPoint>());
    add("GetRangeAt", hostCallback<Answers::rangeAt>());
    add("GetNumSelections", hostCallback<Answers::numSelections>());
    add("GetNthSelectionRange", hostCallback<Answers::nthSelectionRange>());
    add("GetNewRange", hostCallback<Answers::newRange>());
    add("GetDeletedText", hostCallback<Answers::deletedText>());
    // The table is complete before the host sees it, and the value is set before the focus event,
    // so that a reader who reacts to the event finds both.
    Access.setTextProcedures(procedures_.handle());
    tellText();
    Access.raiseAccessibilityEvent(AccessibilityEvent::focus, field_);
}

piTextProcedures::~piTextProcedures()
{
    // The host has to let go of the table first: procedures_ is destroyed right after this body,
    // and its entries point to this object.
    tryHost([&] { Access.setTextProcedures(nullptr); });
}

void piTextProcedures::noteChange(const xqTextRange& range)
{
    changed_ = range;
    tellText();
    Access.raiseAccessibilityEvent(AccessibilityEvent::valueChange, field_);
}

void piTextProcedures::tellText() const
{
    if (text_.isSecret)
        return;
    // A named variable, because record.value only points into it and it must live until
    // setObjectProperties has returned.
    const std::string text = ToHostAccessText(text_.getText());
    AccessibleObjectDesc record;
    record.mask = AccessibleObjectDesc::valueField;
    record.value = text.c_str();
    Access.setObjectProperties(field_, &record);
}

void piTextProcedures::noteCaretMove() const
{
    Access.raiseAccessibilityEvent(AccessibilityEvent::locationChange, field_);
}
