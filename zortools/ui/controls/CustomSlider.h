#pragma once

#include <QSlider>

/// A horizontal slider that shows its parent's background.
class CCustomSlider : public QSlider {
    Q_OBJECT
public:
    explicit CCustomSlider(QWidget* parent = nullptr) : QSlider(Qt::Horizontal, parent) { setRange(0, 100); }

    /// With false it has the window's colour behind it.
    void SetTransparentBackground(bool transparent) { setAutoFillBackground(!transparent); }
};
