#pragma once

#include <QPointer>
#include <QWidget>

class QLineEdit;

/// Two arrows beside an edit, its buddy, whose Up and Down keys work them too. They are enabled while the buddy can be
/// typed in. What a step does is up to the dialog.
class CUpDown : public QWidget {
    Q_OBJECT
public:
    explicit CUpDown(QLineEdit* buddy, QWidget* parent = nullptr);
    QLineEdit* GetBuddy() const;

Q_SIGNALS:
    /// 1 for up, -1 for down.
    void Stepped(int direction);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QPointer<QLineEdit> m_buddy;
};
