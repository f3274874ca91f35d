#include "zortools/ui/frames/CustomReBar.h"

#include "platform/ui/Controls.h"
#include "platform/ui/QtText.h"
#include "zortools/ui/frames/VisualManager.h"

#include <QAbstractButton>
#include <QMouseEvent>
#include <QPointer>
#include <QStyleOption>
#include <QStylePainter>
#include <QVBoxLayout>

namespace {

constexpr int kOpenLength = 20; // a band that shows less of its window is closed

class CCaption : public QAbstractButton {
public:
    using QAbstractButton::QAbstractButton;
    QSize sizeHint() const override { return {0, fontMetrics().height() * 3 / 2}; }

private:
    void paintEvent(QPaintEvent*) override {
        QStylePainter painter(this);
        CCustomVisualManager::FillReBarPane(&painter, *this, FromQt(rect()));

        const int side = height();
        QStyleOptionFocusRect option;
        option.initFrom(this);
        if (hasFocus()) painter.drawPrimitive(QStyle::PE_FrameFocusRect, option);
        option.rect = QRect(0, 0, side, side).adjusted(side / 4, side / 4, -side / 4, -side / 4);
        const bool open = parentWidget()->height() - side >= kOpenLength;
        painter.drawPrimitive(open ? QStyle::PE_IndicatorArrowDown : QStyle::PE_IndicatorArrowRight, option);
        const QRect room = rect().adjusted(side, 0, 0, 0);
        painter.drawItemText(room, Qt::AlignVCenter, palette(), isEnabled(),
                             fontMetrics().elidedText(text(), Qt::ElideRight, room.width()), QPalette::ButtonText);
    }
};

}

/// Has no layout, which would not let the window shrink to nothing.
class CCustomVReBar::CBand : public QWidget {
public:
    CBand(QWidget* window, int minimum) : caption(new CCaption(this)), child(window), m_minimum(minimum) {
        caption->setFocusPolicy(Qt::TabFocus);
        if (!child) return;
        child->setParent(this);
        child->show();
    }

    int GetCaptionHeight() const { return caption->sizeHint().height(); }
    QSize minimumSizeHint() const override { return {0, GetCaptionHeight() + m_minimum}; }

    CCaption* const caption;
    const QPointer<QWidget> child;
    int startLength = 0;

private:
    void resizeEvent(QResizeEvent*) override {
        caption->setGeometry(0, 0, width(), GetCaptionHeight());
        caption->update();
        if (child) child->setGeometry(0, GetCaptionHeight(), width(), height() - GetCaptionHeight());
    }

    int m_minimum;
};

CCustomVReBar::CCustomVReBar(QWidget* parent) : QWidget(parent), m_bands(new QSplitter(Qt::Vertical)) {
    m_bands->setChildrenCollapsible(false);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_bands);
}

bool CCustomVReBar::Create(QWidget* parent, int width, unsigned id) {
    setParent(parent);
    SetControlId(this, id);
    m_width = width;
    resize(width, height());
    return true;
}

QSize CCustomVReBar::sizeHint() const { return {m_bands->count() ? m_width : 0, QWidget::sizeHint().height()}; }

CCustomVReBar::CBand* CCustomVReBar::GetBand(int band) const { return static_cast<CBand*>(m_bands->widget(band)); }

int CCustomVReBar::AddNewBar(QWidget* child, const CString& caption, unsigned options) {
    AddFixedSizeBar(child, caption, options);
    return m_barCount++;
}

void CCustomVReBar::AddFixedSizeBar(QWidget* child, const CString& caption, unsigned options) {
    const int length = child && (options & BAND_SIZE_OF_CHILD) ? child->height() : height();
    auto* band = new CBand(child, options & (BAND_MINIMUM_HEIGHT | BAND_FIXED) ? length : 0);
    if (options & BAND_FIXED) band->setFixedHeight(band->minimumSizeHint().height());
    band->caption->setText(ToQString(caption));
    band->caption->installEventFilter(this);
    connect(band->caption, &QAbstractButton::clicked, this, [this, band] { OnCaptionClicked(m_bands->indexOf(band)); });

    band->startLength = band->GetCaptionHeight() + (options & BAND_FULL_HEIGHT ? length : 0);
    QList<int> lengths; // a hidden splitter has not yet shared out its room
    for (int i = 0; i < m_bands->count(); i++) lengths.append(isVisible() ? GetBandLength(i) : GetBand(i)->startLength);
    lengths.insert(m_barCount, band->startLength);
    m_bands->insertWidget(m_barCount, band);
    m_bands->handle(m_barCount)->setEnabled(!(options & BAND_NO_GRIPPER));
    m_bands->setSizes(lengths);
    updateGeometry();
}

bool CCustomVReBar::RemoveBar(QWidget* child) {
    const int band = FindBar(child);
    if (band < 0) return false;
    child->setParent(this);
    child->hide();
    delete GetBand(band);
    if (band < m_barCount) m_barCount--;
    updateGeometry();
    return true;
}

int CCustomVReBar::FindBar(const QWidget* child) const {
    for (int band = 0; child && band < m_bands->count(); band++)
        if (GetBand(band)->child == child) return band;
    return -1;
}

void CCustomVReBar::ChangeName(int band, const CString& caption) {
    if (GetBand(band)) GetBand(band)->caption->setText(ToQString(caption));
}

int CCustomVReBar::GetBarCreationInfo(CRect& rect, int& id) const {
    rect = {0, 0, 0, Width()};
    return id = m_barCount + 1;
}

void CCustomVReBar::SetBandLength(int band, int length) {
    if (!GetBand(band)) return;
    QList<int> lengths = m_bands->sizes();
    const auto allowed = [&](int i, int wanted) {
        return std::min(std::max(wanted, GetBand(i)->minimumSizeHint().height()), GetBand(i)->maximumHeight());
    };
    const int target = allowed(band, length);
    const auto trade = [&](int other) {
        const int taken = lengths[other] - allowed(other, lengths[other] - (target - lengths[band]));
        lengths[other] -= taken;
        lengths[band] += taken;
    };
    for (int other = band + 1; other < lengths.size(); other++) trade(other);
    for (int other = band - 1; other >= 0; other--) trade(other);
    m_bands->setSizes(lengths);
}

CCustomVReBar::Jump CCustomVReBar::GetBandToJumpId(int band) const {
    const auto isOpen = [&](int i) {
        return GetBand(i) && GetBandLength(i) - GetBand(i)->GetCaptionHeight() >= kOpenLength;
    };
    return m_barCount != 1 && isOpen(band) && !isOpen(band - 1) && !isOpen(band + 1) ? JUMP_TO_NEXT : JUMP_TO_ITSELF;
}

void CCustomVReBar::OnCaptionClicked(int band) {
    if (GetBandToJumpId(band) == JUMP_TO_ITSELF)
        MaximizeBand(band);
    else if (GetBand(band + 1))
        MaximizeBand(band + 1);
    else
        MinimizeBand(band);
}

bool CCustomVReBar::eventFilter(QObject* watched, QEvent* event) {
    auto* caption = static_cast<QWidget*>(watched);
    if (event->type() == QEvent::Enter) {
        caption->setCursor(m_barCount > 1 ? Qt::PointingHandCursor : Qt::ArrowCursor);
    } else if (event->type() == QEvent::MouseButtonPress &&
               static_cast<QMouseEvent*>(event)->button() == Qt::RightButton) {
        if (GetBandToJumpId(m_bands->indexOf(caption->parentWidget())) == JUMP_TO_NEXT) MinimizeBand(0);
        return true;
    }
    return false;
}

CCustomHReBar::CCustomHReBar(QWidget* parent) : QSplitter(Qt::Horizontal, parent) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setChildrenCollapsible(false);
}

void CCustomHReBar::AddBar(QWidget* child) {
    addWidget(child);
    child->show();
}

bool CCustomHReBar::RemoveBar(QWidget* child) {
    if (!child || indexOf(child) < 0 || child->isHidden()) return false;
    child->hide();
    return true;
}
