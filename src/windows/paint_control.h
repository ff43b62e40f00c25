#pragma once

#include "windows/key.h"
#include "windows/pixels.h"

namespace platform {
class Canvas;
struct Rect;
} // namespace platform

// A control that the library paints itself, as its view sees it.
class LPaintControl {
public:
    virtual ~LPaintControl() = default;

    virtual void Detach() = 0; // its view goes
    virtual void DrawRect(platform::Canvas& canvas, const platform::Rect& dirty) = 0;

    LPixelSize Size() const { return m_size; }
    void SetSize(LPixelSize size);

    virtual void OnSize() {}
    virtual void OnShowChanged(bool /* shown */) {}
    virtual void OnPopupCommand(int32_t /* command */, int32_t /* extra */) {}
    virtual bool OnKeyDown(LKey) { return false; }
    virtual bool OnKeyRepeat(LKey) { return false; }
    virtual bool OnKeyUp(LKey) { return false; }
    virtual bool OnChar(char) { return false; }

private:
    LPixelSize m_size;
};
