#pragma once

#include "image/buffers/image_buffer.h"
#include "painting/paint_context.h"
#include "painting/paint_target.h"

#include <memory>

// Paints on a picture of any pixel format: on a copy in BGRA32, which goes back into the picture with CommitToImage and
// at the end. On a picture without pixels it paints nothing. Any thread, one at a time.
class LImagePaintContext : public LPaintTarget {
public:
    explicit LImagePaintContext(LImageBuffer& target);
    ~LImagePaintContext() override;
    LImagePaintContext(const LImagePaintContext&) = delete;
    LImagePaintContext& operator=(const LImagePaintContext&) = delete;

    LPaintContext& Context() { return *m_context; }

    void CommitToImage();

    // After the picture was changed by others. Painting goes on; when its size or format is another one now, with a new
    // context.
    void ReloadFromImage();

    // Gives up what was painted since the last commit. From here on nothing is painted until ReloadFromImage.
    void Release();

private:
    void Begin();
    void PaintOn(LImageBuffer& work); // takes it over

    LImageBuffer& m_target;
    LImageFormat m_target_format;
    LImageBuffer m_work;
    std::unique_ptr<platform::Canvas> m_canvas;
    std::unique_ptr<LPaintContext> m_context;
};

// Paints straight into the memory of a BGRA32 picture; on others nothing.
class LImageDirectPaintContext : public LPaintTarget {
public:
    explicit LImageDirectPaintContext(LImageBuffer& target);

    LPaintContext& Context() { return m_context; }

private:
    platform::Canvas m_canvas;
    LPaintContext m_context;
};

// Paints a new image on transparent ground: the image has its new content when the target goes, and is empty when there
// was no memory for it.
class LGuiImagePaintTarget : public LPaintTarget {
public:
    LGuiImagePaintTarget(LGuiImage& image, LPixelSize size);
    ~LGuiImagePaintTarget() override;
    LGuiImagePaintTarget(const LGuiImagePaintTarget&) = delete;
    LGuiImagePaintTarget& operator=(const LGuiImagePaintTarget&) = delete;

    LPaintContext& Context() { return m_context; }

private:
    LGuiImage& m_image;
    LImageBuffer m_buffer;
    platform::Pixels m_pixels;
    platform::Canvas m_canvas;
    LPaintContext m_context;
};

// The picture in its natural size, as strong as given.
void LDrawImageBuffer(LPaintContext& context, const LImageBuffer& buffer, int32_t x, int32_t y, double alpha = 1);
