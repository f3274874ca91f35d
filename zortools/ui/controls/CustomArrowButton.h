#pragma once

#include "platform/ui/UiText.h"

#include <QToolButton>

/// A push button with an arrow. The arrow, or the Down key, reports `BN_ARROW`, and the dialog shows whatever menu it
/// wants.
class CCustomArrowButton : public QToolButton {
    Q_OBJECT
public:
    explicit CCustomArrowButton(const UiText& text = {}, QWidget* parent = nullptr);

protected:
    virtual void OnShowMenu();
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    bool m_active = false;
};
