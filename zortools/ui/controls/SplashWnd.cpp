/*
 * Shows pictures over the program that go away on input, after a time or when the program is
 * deactivated. PopUp installs an event filter on the whole application and, if asked, a timer;
 * hideEvent undoes both and emits Dismissed, whichever way the window was hidden. The splash
 * screen uses that signal to delete itself, the about window to leave the nested event loop in
 * which Show waits. The pixmap must be set before PopUp, which centres by the window's size.
 */
#include "zortools/ui/controls/SplashWnd.h"

#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QApplication>
#include <QBitmap>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <qdrawutil.h>

namespace {

constexpr int kSplashMs = 750;
constexpr unsigned kApplicationTitle = 57344;
constexpr QSize kSmallestPanel(200, 100);
constexpr int kPanelMargin = 8;

bool splashEnabled = false;
// Turns null by itself once the splash has been deleted, so no call here meets a dangling pointer.
QPointer<CSplashWnd> splash;

QPixmap SharpPicture(unsigned id, const QWidget& window) {
    return LoadPicture(id).pixmap(GetPictureSize(id), window.devicePixelRatio());
}

}

CPictureWnd::CPictureWnd() : QSplashScreen(QPixmap(), Qt::WindowStaysOnTopHint) {
    setAttribute(Qt::WA_QuitOnClose, false);
    setAttribute(Qt::WA_ShowWithoutActivating);
}

void CPictureWnd::PopUp(QWidget* parent, int milliseconds) {
    if (!parent) parent = QApplication::activeWindow();
    move((parent ? parent->window()->geometry() : screen()->geometry()).center() - rect().center());
    qApp->installEventFilter(this);
    if (milliseconds > 0) m_timer = startTimer(milliseconds);
    show();
    // Paints at once, as a busy caller may not get back to the event loop for a while.
    repaint();
}

bool CPictureWnd::eventFilter(QObject*, QEvent* event) {
    const bool isInput = event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress;
    // Must be read before hide(), as hideEvent sets m_timer to 0. Without a timer the key or click
    // is swallowed; with one, it hides the window and still reaches its target.
    const bool isMeantForIt = isInput && !m_timer;
    if (isInput || event->type() == QEvent::ApplicationDeactivate) hide();
    return isMeantForIt;
}

void CPictureWnd::hideEvent(QHideEvent*) {
    qApp->removeEventFilter(this);
    if (m_timer) killTimer(std::exchange(m_timer, 0));
    Q_EMIT Dismissed();
}

void CSplashWnd::EnableSplashScreen(bool enable) { splashEnabled = enable; }

void CSplashWnd::ShowSplashScreen(unsigned pictureId, bool autoClose, QWidget* parent, const CString& caption) {
    if (!splashEnabled || (splash && splash->isVisible()) || !HasPicture(pictureId)) return;
    splash = new CSplashWnd;
    // Dismissed is emitted from the window's own hideEvent, so the deletion has to wait until that
    // handler has returned.
    connect(splash, &CPictureWnd::Dismissed, splash, &QObject::deleteLater);
    splash->setPixmap(SharpPicture(pictureId, *splash));
    splash->showMessage(ToQString(caption), int(Qt::AlignHCenter | Qt::AlignBottom), Qt::white);
    splash->PopUp(parent, autoClose ? kSplashMs : 0);
}

void CSplashWnd::HideSplashScreen() {
    if (splash) splash->hide();
}

void CSplashWnd::drawContents(QPainter* painter) {
    CPictureWnd::drawContents(painter);
    qDrawPlainRect(painter, rect(), Qt::black);
}

CAboutWnd::CAboutWnd(int textId, int pictureId)
    : m_text(LoadStringW(kApplicationTitle, GetInternalProductName())), m_pictureId(pictureId) {
    if (textId != -1) m_text += L"\n\n" + LoadStringW(unsigned(textId));
}

QPixmap CAboutWnd::DrawPanel() const {
    constexpr int flags = int(Qt::AlignCenter) | Qt::TextWordWrap;
    const QString text = ToQString(m_text);
    const QMargins margins(kPanelMargin, kPanelMargin, kPanelMargin, kPanelMargin);
    // The text is wrapped to 184 by 84, the smallest panel less 8 on each side. Longer text makes
    // the rectangle grow, and the margins are then added back.
    const QRect needed = fontMetrics().boundingRect(QRect({}, kSmallestPanel) - margins, flags, text) + margins;
    // Only the size is used, because centred text that is too tall starts above the rectangle it
    // was measured in.
    const QRect panel({}, needed.size().expandedTo(kSmallestPanel));
    QPixmap picture(panel.size() * devicePixelRatio());
    picture.setDevicePixelRatio(devicePixelRatio());
    picture.fill(QColor(247, 201, 45));

    QPainter painter(&picture);
    QPalette edges;
    edges.setColor(QPalette::Light, Qt::white);
    edges.setColor(QPalette::Dark, QColor(123, 100, 20));
    qDrawShadePanel(&painter, panel, edges);
    painter.setFont(font());
    painter.setPen(Qt::black);
    painter.drawText(panel - margins, flags, text);
    return picture;
}

void CAboutWnd::Show(int milliseconds) {
    QPixmap picture = SharpPicture(unsigned(m_pictureId), *this);
    if (picture.isNull())
        picture = DrawPanel();
    else
        picture.setMask(picture.createMaskFromColor(m_transparent));
    setPixmap(picture);
    QEventLoop loop;
    connect(this, &CPictureWnd::Dismissed, &loop, &QEventLoop::quit);
    // The loop must also end if the window is deleted while Show waits.
    connect(this, &QObject::destroyed, &loop, &QEventLoop::quit);
    PopUp(nullptr, milliseconds);
    // If the window has already been hidden, Dismissed came before the loop ran, and exec() would
    // wait for a signal that is past.
    if (isVisible()) loop.exec();
}

void CAboutWnd::ChangeBitmap(int pictureId) {
    m_pictureId = pictureId;
    // Ends a running Show; the new picture is loaded by the next one.
    hide();
}

void CAboutWnd::Hide() {
    hide();
    deleteLater();
}
