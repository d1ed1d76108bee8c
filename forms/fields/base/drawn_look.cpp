/*
 * Decides whether a widget must be drawn again, by comparing a hash of its text and of the entries
 * that shape it with the hash from the last drawing. The caller asks isShown first, draws when
 * that is false, and then calls noteDrawn, which remembers the appearance object that came of it.
 * The entries are gathered from the widget's dictionary and from its chain of parents, as fonts
 * and colours may be inherited. A hash of 0 stands for what can't be told and leads to drawing.
 */
#include "forms/fields/base/drawn_look.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/cos.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {

// A form's fields hand down entries to each other; no form goes deeper.
constexpr int deepestField = 20;
// The colours of MK, say.
constexpr int deepestEntry = 3;

// Whether the entry of a field or widget has no say in how a text looks, or leads away from it.
bool isAsideFromLook(Atom key)
{
    // V is here because the text to be shown is added by itself, and Parent because describe walks
    // up that way on its own.
    static const Atom keys[] = {"A"_atom, "AA"_atom, "AP"_atom, "AS"_atom, "DV"_atom, "I"_atom,
        "Kids"_atom, "M"_atom, "NM"_atom, "Opt"_atom, "P"_atom, "Parent"_atom, "T"_atom, "TI"_atom,
        "TM"_atom, "TU"_atom, "V"_atom};
    return std::ranges::find(keys, key) != std::end(keys);
}

class LookWriter {
public:
    // The closing zero keeps neighbours apart: without it "ab" before "c" would look like "a"
    // before "bc".
    void addText(std::string_view text) { look_.append(text).append(1, '\0'); }

    void addEntries(CosObj container, int depth)
    {
        // The callback gets nothing but the writer, so the depth has to travel in a member.
        depth_ = depth;
        Cos.enumerateEntries(container, hostCallback<[](CosObj key, CosObj value, void* writer) {
            static_cast<LookWriter*>(writer)->addEntry(key, value);
            return true;
        }>(),
            this);
    }

    std::size_t hash() const { return std::hash<std::string>{}(look_); }

private:
    template <class Value> void addValue(Value value)
    {
        look_.append(reinterpret_cast<const char*>(&value), sizeof value);
    }

    void addEntry(CosObj key, CosObj value)
    {
        if (!IsNull(key)) {
            const Atom name = Cos.getNameAtom(key);
            if (depth_ == deepestEntry && isAsideFromLook(name))
                return;
            addValue(name);
        }
        const CosKind kind = Cos.getObjectType(value);
        // The kind goes before the value, so that equal bytes of different kinds don't look the
        // same.
        addValue(kind);
        if (kind == CosKind::string) {
            std::int32_t length = 0;
            const char* bytes = Cos.getStringBytes(value, &length);
            addText({bytes, static_cast<std::size_t>(length)});
        } else if ((kind == CosKind::dictionary || kind == CosKind::array) && depth_ > 0) {
            // addEntries overwrites the member, and the items that follow in this container need
            // the old depth again.
            const int depth = depth_;
            addEntries(value, depth - 1);
            depth_ = depth;
            // Marks the end, so that [[a] b] and [[a b]] differ.
            addValue(')');
        } else if (kind == CosKind::integer) {
            addValue(Cos.getInteger(value));
        } else if (kind == CosKind::fixed) {
            addValue(Cos.getFixed(value));
        } else if (kind == CosKind::boolean) {
            addValue(Cos.getBoolean(value));
        } else if (kind == CosKind::name) {
            addValue(Cos.getNameAtom(value));
        } else {
            // Other kinds, and containers below the last level, count by their handle and not by
            // what they hold.
            addValue(value);
        }
    }

    std::string look_;
    int depth_ = 0;
};

// 0 where the text isn't all that is drawn, or is no text to be remembered.
std::size_t describe(CWidget& widget, const FormString& text)
{
    if (!text || HasXFAForm(widget.getDocument())
        || widget.getField()->getFlags() & (flagRichText | flagPassword))
        return 0;
    LookWriter writer;
    writer.addText(text.bytes());
    CosObj dictionary = widget.getAnnotDict();
    for (int i = 0; IsDict(dictionary); ++i) {
        // Twenty dictionaries are taken in. If there is yet another, nothing can be told, which
        // also ends a chain of parents that runs in a circle.
        if (i == deepestField)
            return 0;
        writer.addEntries(dictionary, deepestEntry);
        dictionary = Cos.getDictEntry(dictionary, "Parent"_atom);
    }
    return writer.hash();
}

}

bool DrawnLook::isShown(CWidget& widget, const FormString& text)
{
    const std::size_t look = describe(widget, text);
    // An equal hash isn't enough: if N is another object by now, someone has replaced the drawing.
    if (look && look == look_ && appearance_
        && appearance_ == widget.getAppearanceEntry("N"_atom, Atom::none))
        return true;
    look_ = look;
    // Until noteDrawn is called nothing counts as shown, so a drawing that fails is tried again
    // the next time.
    appearance_ = nullptr;
    return false;
}

void DrawnLook::noteDrawn(CWidget& widget)
{
    const CosObj appearance = widget.getAppearanceEntry("N"_atom, Atom::none);
    // A null object becomes nullptr, which isShown and wasDrawn take as not drawn.
    appearance_ = IsNull(appearance) ? nullptr : appearance;
}
