#pragma once

#include "3dzor/viewer/view/3DViewWidget.h"
#include "platform/core/Text.h"

class QBoxLayout;
class QLabel;
class QToolButton;

/// The 3D view with what floats over it: its buttons, each with a key, a caption and a word on the mouse.
class CModelView : public C3DViewWidget {
    Q_OBJECT
public:
    enum Control : unsigned { kFit = 300, kEdges, kOriginal, kRemarks, kCaption };

    CModelView();

    void SetCaption(const CString& caption);
    /// Offers them behind a button.
    void SetRemarks(const CString& remarks);
    /// Turns the switch to the original off, and says whether there is anything to compare it with.
    void ResetOriginal(bool canCompare);
    bool WantsOriginal() const;

Q_SIGNALS:
    void OriginalSwitched();

protected:
    /// The caption goes below the buttons where there is no room beside them.
    bool event(QEvent* event) override;

private:
    QToolButton* AddButton(QBoxLayout& bar, Control id, unsigned text, unsigned picture, Qt::Key key);

    QBoxLayout* m_top;
    QToolButton *m_original, *m_remarksButton;
    QLabel* m_caption;
    CString m_remarks;
};
