/*
 * Draws a local HTML page into a bitmap with Qt's rich text engine. RenderPage decodes the file,
 * lays it out at the given width and paints it on white, while CPageDocument decides which
 * resources the page may load.
 */
#include "bitmapzor/dialogs/files/PageRenderer.h"

#include "bitmapzor/dialogs/display/QtImage.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/IoFile.h"

#include <QAbstractTextDocumentLayout>
#include <QFileInfo>
#include <QGuiApplication>
#include <QPainter>
#include <QStringDecoder>
#include <QTextDocument>

namespace {

class CPageDocument : public QTextDocument {
    /// A device or a pipe that a page names might never end.
    QVariant loadResource(int type, const QUrl& name) override {
        const QUrl address = baseUrl().resolved(name);
        // An address with another scheme, such as http, has no local file name, so it fails this
        // test and gets the empty answer below.
        if (address.scheme() == "data" || QFileInfo(address.toLocalFile()).isFile())
            return QTextDocument::loadResource(type, address);
        QImage nothing(1, 1, QImage::Format_ARGB32); // without an answer Qt would try the name itself
        nothing.fill(Qt::transparent);
        return type == ImageResource ? QVariant(nothing) : QVariant(QString());
    }
};

}

Bitmap* RenderPage(const CString& path, CSize size) {
    IoFile file;
    if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance()) || !file.OpenFile(path, true)) return nullptr;
    QImage picture(size.cx, size.cy, QImage::Format_RGB32);
    // Qt gives a null image for a width or height that is not positive, or when memory is short.
    if (picture.isNull()) return nullptr;
    picture.fill(Qt::white);

    const QByteArrayView bytes(file.GetText());
    QStringDecoder decoder = QStringDecoder::decoderForHtml(bytes);
    CPageDocument page;
    // Relative names in the page are resolved against its own path, so this must be set before the
    // HTML is parsed.
    page.setBaseUrl(QUrl::fromLocalFile(QFileInfo(ToQString(path)).absoluteFilePath()));
    page.setDocumentMargin(8);
    page.setHtml(decoder.isValid() ? decoder(bytes) : QString::fromLatin1(bytes));
    page.setTextWidth(size.cx);

    QAbstractTextDocumentLayout::PaintContext context;
    // Whatever lies below the requested height is cut off.
    context.clip = picture.rect();
    context.palette.setColor(QPalette::Text, Qt::black); // whatever the desktop's colours are
    QPainter painter(&picture);
    page.documentLayout()->draw(&painter, context);
    painter.end();
    return FromQImage(picture, BITMAP_RGB);
}
