#pragma once

#include "painting/pixels.h"
#include "platform/graphics/picture.h"

#include <string>
#include <vector>

namespace platform {
class Canvas;
}
class LImageBuffer;

// A picture for windows and controls. Places and sizes are in units of the canvas that it is drawn on.
class LGuiImage {
public:
    LGuiImage() = default; // empty: draws nothing
    explicit LGuiImage(const platform::Picture& picture) : m_picture(picture) {}

    // False when there is no such picture. A file that can't be read leaves the image empty, an unknown number leaves
    // it as it was.
    bool LoadFile(const std::string& path);
    bool LoadResource(int32_t number);

    bool SetFromImageBuffer(const LImageBuffer& buffer, bool ignore_alpha = false);

    const platform::Picture& GetImage() const { return m_picture; }
    bool IsEmpty() const { return m_picture.isEmpty(); }
    void Release() { m_picture = {}; }
    LPixelSize GetSize() const; // 0, 0 when empty

    // From now on the image has this size and so many pixels.
    bool RenderToBitmap(int32_t width, int32_t height);
    void CopyScaled(const LGuiImage& source, int32_t width, int32_t height);

    // As strong as the canvas paints just now ...
    void Draw(platform::Canvas& canvas, int32_t x, int32_t y) const;
    void DrawStretched(platform::Canvas& canvas, int32_t x, int32_t y, int32_t width, int32_t height) const;
    void DrawPart(platform::Canvas& canvas, const platform::Rect& target, const platform::Rect& source) const;

    // ... or as strong as given.
    void DrawAlpha(platform::Canvas& canvas, int32_t x, int32_t y, double alpha) const;
    void DrawStretchedAlpha(
        platform::Canvas& canvas, int32_t x, int32_t y, int32_t width, int32_t height, double alpha) const;

private:
    platform::Picture m_picture;
};

// The picture of a file in a list or tree.
class LGuiIcon : public LGuiImage {
public:
    LGuiIcon() = default;
    explicit LGuiIcon(int32_t number) { LoadResource(number); }

    // The file itself when it is a picture, else what the desktop shows for files of its type, whether or not the file
    // exists. False when there is neither.
    bool LoadForFile(const std::string& path, int32_t size);
    bool LoadForFileType(const std::string& path, int32_t size); // also when it is a picture
};

// The pictures of a list, tree or grid, whose items name them by their index.
class LGuiImageList {
public:
    int32_t Add(const LGuiImage& image);     // its index
    LGuiImage GetImage(int32_t index) const; // empty when there is none with this index
    void Clear() { m_items.clear(); }

    const std::vector<LGuiImage>& GetItems() const { return m_items; }
    int32_t GetCount() const { return int32_t(m_items.size()); }

private:
    std::vector<LGuiImage> m_items;
};

// A picture for a painted button, with its looks for disabled and pressed ones.
struct LGuiStateImages {
    LGuiImage normal;
    LGuiImage grey;
    LGuiImage dark;

    bool LoadResource(int32_t number); // nothing to do when there is a picture already
    void BuildStates();                // from the normal picture
};
