/*
 * Turns files, bytes and raw pixels into pictures, and pictures into pixels of a wanted size. A
 * picture holds either a bitmap, which is scaled on request, or the text of an SVG, which is
 * rendered for each size and kept for a few of them. toImage gives an exact size and tells the two
 * apart by whether the bitmap is null. Copies of a picture share one Image.
 */
#include "platform/graphics/picture_qt.h"

#include <QBuffer>
#include <QFile>
#include <QIcon>
#include <QImageReader>
#include <QMimeDatabase>
#include <QPainter>
#include <QSvgRenderer>
#include <algorithm>
#include <cstring>
#include <mutex>

namespace platform {

using Recolor = QRgb (*)(QRgb straight);

// Either bitmap or shapes is filled, not both. Once a Picture holds an Image, just the list of
// recent renderings still changes, and the mutex guards it; this is what lets threads share one.
struct Picture::Image {
    QSizeF size;
    QImage bitmap;     // null when the picture is made of shapes
    QByteArray shapes; // SVG
    Recolor recolor = nullptr;

    mutable std::mutex mutex;
    mutable std::vector<QImage> recent; // shapes as last rendered, the latest first
};

namespace {

constexpr size_t kKeptSizes = 4;

// Weighs the channels by how bright they look and halves the alpha: opaque white stays 255 in each
// channel and gets alpha 127.
QRgb grey(QRgb color)
{
    const int lightness = static_cast<int>(0.3 * qRed(color) + 0.59 * qGreen(color) + 0.11 * qBlue(color) + 0.5);
    return qRgba(lightness, lightness, lightness, qAlpha(color) / 2);
}

// Moves each channel three quarters of the way to the pixel's lightness, then squeezes the
// contrast to a quarter and lowers the whole a little. Black becomes 73 and white 137, so all
// results lie in this narrow band.
QRgb dark(QRgb color)
{
    const double lightness = 0.2126 * qRed(color) + 0.7152 * qGreen(color) + 0.0722 * qBlue(color);
    const auto channel = [&](int value) {
        const double paler = lightness + 0.25 * (value - lightness);
        return static_cast<int>(std::clamp(127.5 + 0.25 * (paler - 0.35 * 255 - 127.5), 0.0, 255.0) + 0.5);
    };
    return qRgba(channel(qRed(color)), channel(qGreen(color)), channel(qBlue(color)), qAlpha(color));
}

QImage recolored(QImage image, Recolor recolor)
{
    // The recolouring functions take colours that aren't multiplied with alpha, one QRgb for each
    // pixel.
    image = image.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
        std::transform(row, row + image.width(), row, recolor);
    }
    return image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

QImage render(const Picture::Image& picture, QSize pixels)
{
    QImage image(pixels, QImage::Format_ARGB32_Premultiplied);
    if (image.isNull())
        return image;
    // The memory of a new QImage isn't cleared, and shapes needn't cover all of it.
    image.fill(0);
    QPainter painter(&image);
    QSvgRenderer(picture.shapes).render(&painter, QRectF(QPointF(), QSizeF(pixels)));
    painter.end();
    return picture.recolor ? recolored(image, picture.recolor) : image;
}

QImage renderOnce(const Picture::Image& picture, QSize pixels)
{
    // Held while rendering too, so a second thread that wants the same size waits and then finds
    // it.
    const std::lock_guard lock(picture.mutex);
    auto& recent = picture.recent;
    const auto found = std::ranges::find(recent, pixels, &QImage::size);
    if (found != recent.end()) {
        // Brings the found size to the front and keeps the order of the others: sizes 16, 32, 48
        // become 48, 16, 32 when 48 is asked for. So the resize below drops the one that went
        // unused for longest.
        std::rotate(recent.begin(), found, found + 1);
    } else {
        recent.insert(recent.begin(), render(picture, pixels));
        recent.resize(std::min(recent.size(), kKeptSizes));
    }
    return recent.front();
}

Picture recoloredPicture(const Picture& picture, Recolor recolor)
{
    const Picture::Image* image = picture.image();
    if (!image)
        return {};
    if (!image->bitmap.isNull())
        return toPicture(recolored(image->bitmap, recolor));
    // Shapes stay shapes and are recoloured after each rendering, so the new picture is sharp at
    // every size too. Its list of renderings starts empty.
    auto result = std::make_shared<Picture::Image>();
    result->size = image->size;
    result->shapes = image->shapes;
    result->recolor = recolor;
    return Picture(std::move(result));
}

Picture decodeBytes(const QByteArray& file)
{
    if (file.startsWith('<') && file.contains("<svg")) {
        const QSvgRenderer renderer(file);
        if (!renderer.isValid() || renderer.defaultSize().isEmpty())
            return {};
        auto image = std::make_shared<Picture::Image>();
        image->size = renderer.defaultSize();
        image->shapes = file;
        return Picture(std::move(image));
    }
    QBuffer buffer;
    buffer.setData(file);
    return toPicture(QImageReader(&buffer).read());
}

} // namespace

Picture toPicture(const QImage& image)
{
    if (image.isNull())
        return {};
    auto result = std::make_shared<Picture::Image>();
    result->size = image.size();
    result->bitmap = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    return Picture(std::move(result));
}

// The QImage neither copies nor frees the memory, which must outlive it and the images that share
// its data.
QImage wrapPixels(const Pixels& pixels)
{
    const QImage::Format format = pixels.alpha == PixelAlpha::Straight  ? QImage::Format_ARGB32
                                  : pixels.alpha == PixelAlpha::Ignored ? QImage::Format_RGB32
                                                                        : QImage::Format_ARGB32_Premultiplied;
    return QImage(reinterpret_cast<uchar*>(pixels.data), pixels.width, pixels.height,
        static_cast<qsizetype>(pixels.bytesPerRow), format);
}

QImage toImage(const Picture& picture, QSize pixels)
{
    const Picture::Image* image = picture.image();
    if (!image || pixels.isEmpty())
        return {};
    if (image->bitmap.isNull())
        return renderOnce(*image, pixels);
    return image->bitmap.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QImage imageForDrawing(const Picture& picture, QSizeF pixels)
{
    const Picture::Image* image = picture.image();
    if (!image)
        return {};
    const QSize whole = pixels.toSize().expandedTo({1, 1});
    // Drawing looks at four pixels for each that it makes, which is too few for a picture that shrinks much.
    const bool shrinks = whole.width() * 2 < image->bitmap.width() || whole.height() * 2 < image->bitmap.height();
    // A bitmap 100 wide is scaled down first for a width of 40, since 80 is less than 100, but is
    // handed out as it is for 50.
    return image->bitmap.isNull() || shrinks ? toImage(picture, whole) : image->bitmap;
}

Picture Picture::load(const std::string& path)
{
    QFile file(QFile::decodeName(path.c_str()));
    return file.open(QIODevice::ReadOnly) ? decodeBytes(file.readAll()) : Picture();
}

Picture Picture::loadFitting(const std::string& path, int side)
{
    QImageReader reader(QFile::decodeName(path.c_str()));
    reader.setAutoTransform(true);
    // This is the size before the file's own rotation is applied, which makes no difference for a
    // square. A picture of 4000 by 10 for a side of 100 would come out as 100 by 0, so each side
    // is kept at 1 or more.
    if (const QSize size = reader.size(); size.width() > side || size.height() > side)
        reader.setScaledSize(size.scaled(side, side, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return toPicture(reader.read());
}

Picture Picture::decode(std::span<const std::byte> file)
{
    return decodeBytes(QByteArray(reinterpret_cast<const char*>(file.data()), static_cast<qsizetype>(file.size())));
}

Picture Picture::fromPixels(const Pixels& pixels)
{
    // An image that already has toPicture's format is shared there, not converted, and without the
    // copy would go on pointing at the caller's memory.
    const QImage image = wrapPixels(pixels);
    // Everything else is copied while it is converted.
    return toPicture(pixels.alpha == PixelAlpha::Premultiplied ? image.copy() : image);
}

Size Picture::size() const
{
    return m_image ? Size{m_image->size.width(), m_image->size.height()} : Size{};
}

Picture Picture::rendered(int width, int height) const
{
    return toPicture(toImage(*this, {width, height}));
}

void Picture::copyTo(const Pixels& target) const
{
    const QImage to = wrapPixels(target);
    const QImage image = toImage(*this, to.size()).convertToFormat(to.format());
    // Row by row, because the target's rows may be longer than their pixels.
    for (int y = 0; y < image.height(); ++y)
        std::memcpy(target.data + static_cast<size_t>(y) * target.bytesPerRow, image.constScanLine(y),
            static_cast<size_t>(image.width()) * 4);
}

Picture Picture::greyed() const
{
    return recoloredPicture(*this, grey);
}
Picture Picture::darkened() const
{
    return recoloredPicture(*this, dark);
}

Picture fileTypePicture(const std::string& path, int side)
{
    // Goes by the name alone, so the file needn't exist.
    const QMimeType type =
        QMimeDatabase().mimeTypeForFile(QFile::decodeName(path.c_str()), QMimeDatabase::MatchExtension);
    QIcon icon = QIcon::fromTheme(type.iconName());
    if (icon.isNull())
        icon = QIcon::fromTheme(type.genericIconName());
    return toPicture(icon.pixmap(side, side).toImage());
}

} // namespace platform
