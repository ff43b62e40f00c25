#pragma once

#include "platform/graphics/picture.h"
#include "platform/ui/view.h"

#include <string>

// What divides and adorns a dialog.
namespace platform {

class GroupBox : public View {
public:
    GroupBox(const Rect& frame, const std::string& title);
};

// A line in the middle of its frame, along the longer side.
class Separator : public View {
public:
    explicit Separator(const Rect& frame = {}) : View(frame) {}
    void draw(Canvas& canvas, const Rect& dirty) override;
};

// Scaled down to fit, never up, and centred.
class PictureView : public View {
public:
    explicit PictureView(const Rect& frame = {}) : View(frame) {}
    void setPicture(const Picture& picture);
    void draw(Canvas& canvas, const Rect& dirty) override;

private:
    Picture m_picture;
};

} // namespace platform
