#pragma once

#include "platform/graphics/picture.h"
#include "platform/ui/view.h"

#include <string>

// What divides and adorns a dialog.
namespace platform {

// Takes no input, and no text beside it is its name.
class Decoration : public View {
public:
    using View::View;
};

class GroupBox : public Decoration {
public:
    GroupBox(const Rect& frame, const std::string& title);
};

// A line in the middle of its frame, along the longer side.
class Separator : public Decoration {
public:
    explicit Separator(const Rect& frame = {}) : Decoration(frame) {}
    void draw(Canvas& canvas, const Rect& dirty) override;
};

// Scaled down to fit, never up, and centred.
class PictureView : public Decoration {
public:
    explicit PictureView(const Rect& frame = {}) : Decoration(frame) {}
    void setPicture(const Picture& picture);
    void draw(Canvas& canvas, const Rect& dirty) override;

private:
    Picture m_picture;
};

} // namespace platform
