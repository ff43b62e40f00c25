#pragma once

#include "platform/graphics/geometry.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace platform {

enum class PixelAlpha {
    Premultiplied, // colours are multiplied with alpha already: the fastest to paint on
    Straight,
    Ignored, // all pixels are opaque
};

// Pixels in memory, each the bytes blue, green, red, alpha.
struct Pixels {
    std::byte* data = nullptr;
    int width = 0;
    int height = 0;
    size_t bytesPerRow = 0;
    PixelAlpha alpha = PixelAlpha::Premultiplied;
};

// A picture for the screen. A value, cheap to copy, for any thread. Pictures that were drawn as shapes are sharp at
// every size; the others are scaled.
class Picture {
public:
    Picture() = default; // empty: draws nothing

    // Empty when there is no such file or when it holds no picture that can be read.
    static Picture load(const std::string& path);
    static Picture decode(std::span<const std::byte> file);

    // Made small enough for a square of this size while it is read; its proportions stay.
    static Picture loadFitting(const std::string& path, int side);

    // Takes a copy.
    static Picture fromPixels(const Pixels& pixels);

    bool isEmpty() const { return !m_image; }

    // In points.
    Size size() const;

    // The picture with exactly so many pixels.
    Picture rendered(int width, int height) const;
    void copyTo(const Pixels& target) const; // fills the target

    // For controls that are disabled or pressed.
    Picture greyed() const;
    Picture darkened() const;

    // The same object: for caches.
    bool operator==(const Picture& other) const { return m_image == other.m_image; }

    struct Image;
    explicit Picture(std::shared_ptr<const Image> image) : m_image(std::move(image)) {}
    const Image* image() const { return m_image.get(); }

private:
    std::shared_ptr<const Image> m_image;
};

// What the desktop shows for files with such a name, whether or not there is one. Empty without a desktop that has
// pictures for files. Main thread only.
Picture fileTypePicture(const std::string& path, int side);

} // namespace platform
