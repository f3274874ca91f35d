#pragma once

#include "platform/core/Text.h"

#include <QWidget>

class QLabel;
class QToolButton;

/// A caption with a line, over the controls that it owns. It may have a toggle, which folds them away and reports
/// `BN_CLICKED`.
class CSection : public QWidget {
    Q_OBJECT
public:
    explicit CSection(QWidget* parent = nullptr);

    void SetCaption(const CString& caption);
    const CString& GetCaption() const { return m_caption; }
    /// Holds the controls.
    QWidget* GetBody() const { return m_body; }

    void ShowToggle(bool show);
    bool HasToggle() const;
    /// On stands for unfolded.
    void SetToggle(bool on);
    bool IsToggleOn() const { return m_on; }
    QToolButton* GetToggle() const { return m_toggle; }
    /// Hides the controls whatever the toggle says.
    void HideBody(bool hide);

protected:
    /// Puts the caption into its label, as plain text.
    virtual void ShowCaption(QLabel& label);
    void changeEvent(QEvent* event) override;

private:
    void UpdateBody();

    CString m_caption;
    QLabel* m_label;
    QToolButton* m_toggle;
    QWidget* m_body;
    bool m_on = false;
    bool m_bodyHidden = false;
};
