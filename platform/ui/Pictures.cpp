/*
 * Turns numbered SVG resources into icons and images. RenderPicture writes the ink into the file's
 * text and draws the result; the icon engine asks it for pixmaps and keeps them in Qt's pixmap
 * cache. The ink is looked up in the palette at every request, so a new palette leads to a new
 * cache key.
 */
#include "platform/ui/Pictures.h"

#include <QFile>
#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QSvgRenderer>
#include <span>

namespace {

QString GetPath(unsigned id) { return QString(":/pictures/%1").arg(id); }

QByteArray ReadPicture(unsigned id, const QColor& ink) {
    QFile file(GetPath(id));
    return file.open(QIODevice::ReadOnly) ? file.readAll().replace("currentColor", ink.name().toLatin1())
                                          : QByteArray();
}

class CPictureEngine : public QIconEngine {
public:
    explicit CPictureEngine(unsigned id) : m_id(id) {}

    QIconEngine* clone() const override { return new CPictureEngine(m_id); }
    QList<QSize> availableSizes(QIcon::Mode, QIcon::State) override { return {GetPictureSize(m_id)}; }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
        // The rectangle is in logical units: at a device ratio of 2, one of 16 by 16 asks for 32
        // by 32 pixels.
        painter->drawPixmap(rect, pixmap(rect.size() * painter->device()->devicePixelRatio(), mode, state));
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
        const QColor ink = QGuiApplication::palette().color(mode == QIcon::Selected ? QPalette::HighlightedText
                                                                                    : QPalette::WindowText);
        // The key must hold all that the pixels depend on, or a picture drawn for another size,
        // ink or mode would be found.
        const QString key =
            QString::asprintf("picture %u %d %d %x %d", m_id, size.width(), size.height(), ink.rgb(), mode);
        QPixmap result;
        // An empty size has to end here, since RenderPicture takes it as a wish for the file's own
        // size.
        if (size.isEmpty() || QPixmapCache::find(key, &result)) return result;
        QImage image = RenderPicture(m_id, size, ink);
        if (mode == QIcon::Disabled) Fade(image);
        result = QPixmap::fromImage(image);
        QPixmapCache::insert(key, result);
        return result;
    }

private:
    static void Fade(QImage& image) {
        for (int y = 0; y < image.height(); y++) {
            for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), image.width())) {
                // The pixels are premultiplied, so colour and alpha shrink by the same factor:
                // opaque white goes from 255 to 102 in all four channels.
                const int grey = qGray(pixel) * 2 / 5;
                pixel = qRgba(grey, grey, grey, qAlpha(pixel) * 2 / 5);
            }
        }
    }

    unsigned m_id;
};

}

bool HasPicture(unsigned id) { return QFile::exists(GetPath(id)); }

QSize GetPictureSize(unsigned id) {
    // Any ink would do here, since only the size is read.
    return HasPicture(id) ? QSvgRenderer(ReadPicture(id, Qt::black)).defaultSize() : QSize(0, 0);
}

QIcon LoadPicture(unsigned id) { return HasPicture(id) ? QIcon(new CPictureEngine(id)) : QIcon(); }

QImage RenderPicture(unsigned id, QSize size, QColor ink) {
    if (!HasPicture(id)) return {};
    QSvgRenderer renderer(
        ReadPicture(id, ink.isValid() ? ink : QGuiApplication::palette().color(QPalette::WindowText)));
    renderer.setAspectRatioMode(Qt::KeepAspectRatio);
    QImage image(size.isEmpty() ? renderer.defaultSize() : size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    renderer.render(&painter);
    return image;
}
