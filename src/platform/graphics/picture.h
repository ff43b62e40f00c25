#pragma once

#include "platform/graphics/geometry.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace platform {

// Pixels in memory, each the bytes blue, green, red, alpha; colours premultiplied with alpha.
struct Pixels {
    std::byte* data = nullptr;
    int width = 0;
    int height = 0;
    size_t bytesPerRow = 0;
};

// A picture for the screen. A value, cheap to copy, for any thread. Pictures that were drawn as shapes are sharp at
// every size; the others are scaled.
class Picture {
public:
    Picture() = default; // empty: draws nothing

    // Empty when there is no such file or when it holds no picture that can be read.
    static Picture load(const std::string& path);
    static Picture decode(std::span<const std::byte> file);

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

} // namespace platform
