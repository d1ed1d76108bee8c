/*
 * Keeps toolbars and their buttons as plain records and finds, extends, describes and presses
 * them. The handles that plug-ins hold are the addresses of these records, which is why they live
 * in std::list: its nodes stay where they are when others come or go. A button starts in
 * newButtons and moves to a toolbar with addToolbarButton. Whether it is shown or enabled is not
 * stored but asked of its command at the moment it matters.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/ui/command.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/document_windows.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/view.h"

#include <list>

struct ToolbarButtonRecord {
    // Set when the button is made and not touched by setButtonLabel, so getToolbarButton finds the
    // button whatever its label says.
    std::string name;
    std::string label;
    pellumo::ui::Command command;
    std::string tooltip;
};

struct ToolbarRecord {
    std::string name;
    std::list<ToolbarButtonRecord> buttons;
};

namespace pellumo::ui {
namespace {

// The toolbars with which the host starts. Plug-ins label the buttons and give them their commands.
ToolbarRecord formsToolbar{"HiddenForms",
    {{"Tx"}, {"CheckBox"}, {"RadioButton"}, {"ListBox"}, {"ComboBox"}, {"Button"}, {"Sig"},
        {"Barcode"}, {"PeluForm:EditLayout"}, {"PeluForm:PreviewLayout"}, {"PeluForm:Distribute"}}};

// The toolbars of plug-ins, and the buttons that are on no toolbar yet.
std::list<ToolbarRecord> addedToolbars;
std::list<ToolbarButtonRecord> newButtons;

// A hidden button is passed over even if it answers to the name, so that a shown one further on
// can still be found.
ToolbarButtonRecord* findShownButton(ToolbarRecord& toolbar, const std::string& wanted)
{
    for (ToolbarButtonRecord& button : toolbar.buttons)
        if (answersTo(button.name, button.label, wanted) && button.command.visible(true))
            return &button;
    return nullptr;
}

}

Toolbar getToolbar(const char* name)
{
    for (ToolbarRecord& toolbar : addedToolbars)
        if (toolbar.name == name)
            return &toolbar;
    return formsToolbar.name == name ? &formsToolbar : nullptr;
}

Toolbar createToolbar(const char* name, HostText)
{
    // A name can be used once: getToolbar also looks at the host's own toolbar, so a plug-in
    // cannot put a second one in front of it.
    return getToolbar(name) ? nullptr : &addedToolbars.emplace_back(name);
}

ToolbarButton newToolbarButton(Atom name, HostImage)
{
    return &newButtons.emplace_back(atomName(name));
}

void addToolbarButton(Toolbar toolbar, ToolbarButton button)
{
    // Just the buttons in newButtons are searched, so one that is on a toolbar already stays there
    // and the call does nothing. Splicing moves the node itself, which keeps the plug-in's handle
    // valid. The loop must end at once, because the iterator now belongs to the other list and
    // would not meet the end of this one.
    for (auto each = newButtons.begin(); each != newButtons.end(); ++each)
        if (&*each == button)
            return toolbar->buttons.splice(toolbar->buttons.end(), newButtons, each);
}

void setButtonTooltip(ToolbarButton button, HostText text)
{
    button->tooltip = toUTF8(text);
}

ToolbarButton getToolbarButton(Toolbar toolbar, Atom name)
{
    // Hidden buttons are found here as well, unlike in findShownButton, since a plug-in may want
    // to set up a button before it shows.
    if (const char* wanted = atomName(name); toolbar && wanted)
        for (ToolbarButtonRecord& button : toolbar->buttons)
            if (button.name == wanted)
                return &button;
    return nullptr;
}

void setButtonLabel(ToolbarButton button, HostText label)
{
    button->label = toUTF8(label);
}

void setButtonExecuteProc(ToolbarButton button, ExecuteProc proc, void* clientData)
{
    button->command.action = {proc, clientData};
}

void setButtonEnabledTest(ToolbarButton button, TestProc proc, void* clientData)
{
    button->command.enabled = {proc, clientData};
}

void setButtonMarkedTest(ToolbarButton button, TestProc proc, void* clientData)
{
    button->command.marked = {proc, clientData};
}

void setButtonVisibleTest(ToolbarButton button, TestProc proc, void* clientData)
{
    button->command.visible = {proc, clientData};
}

void registerToolbarBuilder(void (*builder)(void* clientData), void* clientData)
{
    // The toolbars are there already, but the plug-in that registers is still starting.
    deferCall(builder, clientData);
}

bool choose(ToolbarButton button)
{
    // Both tests run anew for each press. False means that nothing was run; true does not tell how
    // the command went.
    if (!button->command.visible(true) || !button->command.isEnabled())
        return false;
    reportErrors([&] { button->command.execute(); });
    return true;
}

ToolbarButton findShownButton(const std::string& wanted)
{
    // The message bar of the active document comes first, so its button wins over one of the same
    // name on the forms toolbar.
    if (const Toolbar bar = getMessageBarToolbar(view::getActiveViewDoc()))
        if (const ToolbarButton button = findShownButton(*bar, wanted))
            return button;
    return findShownButton(formsToolbar, wanted);
}

std::string describeToolbar(Toolbar toolbar, const std::string& indentation)
{
    std::string lines;
    for (const auto& [name, label, command, tooltip] : toolbar->buttons)
        if (command.visible(true))
            lines
                += indentation + describeCommand(name, label, command, command.isEnabled()) + "\n";
    return lines;
}

}
