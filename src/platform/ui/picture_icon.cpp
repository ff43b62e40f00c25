#include "platform/graphics/picture_qt.h"
#include "platform/ui/picture_icon_qt.h"

#include <QIconEngine>
#include <QPainter>
#include <QPixmap>

namespace platform {

namespace {

class PictureEngine : public QIconEngine {
public:
    explicit PictureEngine(const Picture& picture) : m_picture(picture) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        const QPixmap shown = pixmap(rect.size(), mode, state);
        painter->drawPixmap(rect.center() - shown.rect().center(), shown);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override
    {
        const QSizeF own(m_picture.size().width, m_picture.size().height);
        const QSize fitting = own.scaled(size, Qt::KeepAspectRatio).toSize();
        return QPixmap::fromImage(toImage(mode == QIcon::Disabled ? m_picture.greyed() : m_picture, fitting));
    }

    QIconEngine* clone() const override { return new PictureEngine(m_picture); }

private:
    Picture m_picture;
};

} // namespace

QIcon iconOf(const Picture& picture)
{
    return picture.isEmpty() ? QIcon() : QIcon(new PictureEngine(picture));
}

} // namespace platform
