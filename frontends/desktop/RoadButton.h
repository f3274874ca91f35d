#pragma once

#include <QPushButton>

/// A large button with a picture, a title and a sentence on where it leads.
class CRoadButton : public QPushButton {
    Q_OBJECT
public:
    CRoadButton(unsigned picture, unsigned title, unsigned sentence);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
};
