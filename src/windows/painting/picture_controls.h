#pragma once

#include "painting/gui_image.h"
#include "windows/paint_control.h"

// Shows a picture in the size of the control.
class LPictureControl : public LPaintControl {
public:
    void SetImage(const LGuiImage& image);

    void Paint(LPaintContext& context) override;

private:
    LGuiImage m_source;
    LGuiImage m_scaled; // as last painted
};

// The program's emblem in the middle of an empty page; a page too small for it stays empty.
class LTavrinLogoBackground {
public:
    void Draw(LPaintContext& context, const LRectangle& page, double scale) const;

private:
    LGuiImage m_logo = LGuiIcon(327);
};

class LTavrinLogoBackgroundControl : public LPaintControl {
public:
    void Paint(LPaintContext& context) override;

private:
    LTavrinLogoBackground m_background;
};
