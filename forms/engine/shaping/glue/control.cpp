#include "forms/engine/shaping/glue/control.h"

#include "forms/engine/shaping/fonts/keyboard_manager.h"
#include "forms/engine/shaping/fonts/library.h"
#include "forms/engine/shaping/glue/engine_font_access.h"

#include <cstdlib>

using namespace shaping;

namespace {

// Not destroyed at exit, when the host whose handles it holds is gone.
OMRAWRSControl* theControl = nullptr;

void* allocateBlock(std::size_t size, void*)
{
    return std::malloc(size);
}

void releaseBlock(void* block, void*)
{
    std::free(block);
}

}

OMRAWRSControl::OMRAWRSControl() = default;

OMRAWRSControl::~OMRAWRSControl()
{
    shutDown();
}

void OMRAWRSControl::startUp()
{
    const WRAllocatorRecord allocator{allocateBlock, releaseBlock, nullptr};
    WRSetAllocator(&allocator);
    WRStartUp(nullptr, nullptr, {});
    fontAccess_ = std::make_unique<OMRAFontAccess>(*this, fontTable_);
    fontContext_ = WRCreateFontContext();
    fontContext_->init(fontAccess_.get());
    WRSetFontContext(fontContext_.get());
}

void OMRAWRSControl::shutDown()
{
    if (!fontContext_)
        return;
    if (WRGetFontContext() == fontContext_.get())
        WRSetFontContext(nullptr);
    fontContext_.reset();
    fontAccess_.reset();
    WRShutDown();
}

std::unique_ptr<OMRAWRS> OMRAWRSControl::createShaper(xqTextDispFontCache& fontTable)
{
    return std::make_unique<OMRAWRS>(*this, fontTable);
}

bool OMRAWRSControl::selectKeyboardForDirection(bool rightToLeft)
{
    WRKeyboardMgr& keyboards = WRGetKeyboardMgr();
    const WRKeyboardMgr::Source wanted = keyboards.sourceForDirection(rightToLeft);
    return wanted && (wanted == keyboards.getCurrentSource() || keyboards.selectSource(*wanted));
}

OMRAWRSControl& EnsureShapingControl()
{
    if (!theControl) {
        theControl = new OMRAWRSControl;
        theControl->startUp();
    }
    return *theControl;
}

void DestroyShapingControl()
{
    delete std::exchange(theControl, nullptr);
}
