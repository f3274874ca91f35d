/*
 * Lines up panes with bars that can be locked, and can hold one of two panes at a fixed size. A
 * left press on a bar saves the sizes and grabs the keyboard; release or loss of the window's
 * activation ends the drag and queues the frame's signal, while Escape restores the saved sizes.
 * Flags in the splitter decide whether its bars are enabled and whether `UpdateSize`, run after a
 * resize, sets the fixed pane again.
 */
#include "zortools/ui/frames/CustomSplitterWnd.h"

#include "zortools/ui/frames/CustomFrameWnd.h"
#include "zortools/ui/frames/VisualManager.h"

#include <QKeyEvent>
#include <QPainter>

namespace {

constexpr int kBarWidth = 9;

/// A bar whose drag Escape takes back.
class CSplitterBar : public QSplitterHandle {
public:
    using QSplitterHandle::QSplitterHandle;

private:
    bool event(QEvent* event) override {
        // A dialog or another window can take the release away, and the keyboard would stay
        // grabbed.
        if (event->type() == QEvent::WindowBlocked || event->type() == QEvent::WindowDeactivate) EndDrag();
        return QSplitterHandle::event(event);
    }

    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        CCustomVisualManager::OnFillSplitterBackground(&painter, *this, FromQt(contentsRect()));
    }

    void mousePressEvent(QMouseEvent* event) override {
        if (event->button() != Qt::LeftButton) return;
        m_sizesBefore = splitter()->sizes();
        grabKeyboard();
        QSplitterHandle::mousePressEvent(event);
    }

    void mouseMoveEvent(QMouseEvent* event) override {
        // After Escape the button may still be down; with the saved sizes gone, the bar no longer
        // follows it.
        if (!m_sizesBefore.isEmpty()) QSplitterHandle::mouseMoveEvent(event);
    }

    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Escape && !m_sizesBefore.isEmpty())
            splitter()->setSizes(std::exchange(m_sizesBefore, {}));
    }

    void mouseReleaseEvent(QMouseEvent* event) override {
        if (event->button() != Qt::LeftButton) return;
        QSplitterHandle::mouseReleaseEvent(event);
        EndDrag();
    }

    void EndDrag() {
        releaseKeyboard();
        CCustomFrameWnd* frame = CCustomFrameWnd::FindFrame(this);
        // Empty sizes mean no drag or one taken back, so nothing is announced.
        if (!std::exchange(m_sizesBefore, {}).isEmpty() && frame)
            QMetaObject::invokeMethod(frame, &CCustomFrameWnd::SplitterSizeChanged, Qt::QueuedConnection);
    }

    QList<int> m_sizesBefore; // empty while nothing is dragged
};

}

CCustomSplitterWnd::CCustomSplitterWnd(QWidget* parent, Qt::Orientation orientation) : QSplitter(orientation, parent) {
    setHandleWidth(kBarWidth);
}

QSplitterHandle* CCustomSplitterWnd::createHandle() {
    auto* bar = new CSplitterBar(orientation(), this);
    // Bars made after the lock was set must start locked too.
    bar->setEnabled(!IsFlagSet(SPLITTER_LOCKED));
    return bar;
}

void CCustomSplitterWnd::SetFlag(unsigned flags, bool set) {
    m_flags = set ? m_flags | flags : m_flags & ~flags;
    for (int i = 0; i < count(); i++) handle(i)->setEnabled(!IsFlagSet(SPLITTER_LOCKED));
}

void CCustomSplitterWnd::SetConstraintHeight(unsigned row, unsigned height) {
    SetConstraint(SPLITTER_FIXED_ROW, row, height);
}

void CCustomSplitterWnd::SetConstraintWidth(unsigned column, unsigned width) {
    SetConstraint(SPLITTER_FIXED_COLUMN, column, width);
}

void CCustomSplitterWnd::SetConstraint(unsigned flag, unsigned pane, unsigned size) {
    SetFlag(SPLITTER_LOCKED | flag, true);
    // `UpdateSize` reaches the other pane as 1 - `m_fixedPane`, so the index must be 0 or 1.
    m_fixedPane = pane ? 1 : 0;
    m_fixedSize = static_cast<int>(size);
}

void CCustomSplitterWnd::UpdateSize() {
    const bool hasRows = orientation() == Qt::Vertical;
    if (count() < 2 || !IsFlagSet(hasRows ? SPLITTER_FIXED_ROW : SPLITTER_FIXED_COLUMN)) return;
    QList<int> lengths = sizes();
    lengths[m_fixedPane] = m_fixedSize;
    // With a width of 500, a bar of 9 and a fixed 200, the other pane gets 291; at 150 it gets 0
    // instead of -59.
    lengths[1 - m_fixedPane] = std::max(0, (hasRows ? height() : width()) - handleWidth() - m_fixedSize);
    setSizes(lengths);
}

void CCustomSplitterWnd::resizeEvent(QResizeEvent* event) {
    QSplitter::resizeEvent(event);
    UpdateSize();
}

void CCustomSplitterWnd::SubstituteView(int row, int column, QWidget* window) {
    const int pane = orientation() == Qt::Vertical ? row : column;
    QWidget* before = widget(pane);
    if (!window || !before || window == before) return;

    // Taken before the exchange upsets the layout. Replacing A by C in A, B gives C, A, B and then
    // C, B, A, so these lengths fit C and B.
    const QList<int> lengths = sizes();
    before->hide();
    insertWidget(pane, window);
    addWidget(before); // behind the panes
    window->show();
    setSizes(lengths);
    if (CCustomFrameWnd* frame = CCustomFrameWnd::FindFrame(this); frame && frame->GetActiveView() == before)
        frame->SetActiveView(window, frame->GetActiveDocument());
}
