#pragma once

#include "pellumo/api/views.h"
#include "pellumo/core/tables.h"
#include "pellumo/ui/controls/control.h"

// The tables of the views' kinds, which pellumo/api/views.h declares.

namespace pellumo::ui {

void addViewServiceEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

// For the files of this folder.

void installContainerTables();
void installStaticViewTables();
void installInputViewTables();
void installTreeTable();
void installCalendarTable();

// Null without a parent that stays.
template <class Kind, class... Arguments>
Kind* createView(HostView parent, ItemId id, Arguments&&... arguments)
{
    if (!parent || controlOf(parent)->going)
        return nullptr;
    Kind& view = controlOf(parent)->make<Kind>(std::forward<Arguments>(arguments)...);
    view.id = id;
    return &view;
}

// Sizes that plug-ins give are brought into range where they enter.
std::int32_t boundedSize(std::int32_t size);

// A plug-in's procedure with its client data, which are set one by one.
template <class Proc> struct Callback {
    Proc proc = nullptr;
    void* clientData = nullptr;

    template <class... Arguments> auto operator()(Arguments... arguments) const
    {
        using Result = decltype(proc(arguments..., clientData));
        return proc ? proc(arguments..., clientData) : Result();
    }
};

// The routines of the entries that do no more than store their argument, or answer it.
template <class Kind, auto member, auto... inner>
constexpr auto setter = [](HostView view, auto value) {
    with<Kind>(view, [&](Kind& kind) { ((kind.*member).*....*inner) = value; });
};
template <class Kind, auto member>
constexpr auto getter
    = [](HostView view) { return with<Kind>(view, [](Kind& kind) { return kind.*member; }); };
// And of those that would change only pixels.
template <class Kind, class... Values> void looks(HostView view, Values...)
{
    with<Kind>(view, [](Kind&) {});
}

void setViewLabel(HostView view, HostText text);

}
