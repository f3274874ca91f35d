#pragma once

#include <QSlider>

/// A share in percent, as the language of our texts writes it.
QString FormatShare(double share);

/// A slider for a share from 0 to 1, with a scale. Small shares, where most is decided, get most of its way.
class CShareSlider : public QSlider {
    Q_OBJECT
public:
    CShareSlider();

    /// Says nothing of it.
    void SetShare(double share);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

Q_SIGNALS:
    /// The share has two digits at most, so that it can be typed again.
    void Moved(double share);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    /// Where the middle of the handle goes.
    QLineF GetTrack() const;
};
