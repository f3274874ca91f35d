#pragma once

#include "platform/core/Wnd.h"
#include "zortools/ui/dialogs/DefaultDlg.h"

#include <QDialog>

class QScrollArea;

/// A dialog over a record: modal, modeless, or a panel in another window.
///
///     class CResizeDlg : public CZorDialog {
///         void BuildDialog(CDialogBuilder& b) override { b.Title(kResize).Row(kWidthText).Number(kWidth).OkCancel(); }
///         void InitData(CCustomData& data) override { data.GetInt("WDTH"_4cc, m_width, 640); }
///         void ExchangeData() override { ExchangeInt(kWidth, m_width, MSG_DEFAULT, 1, BOUND_REFUSE); }
///         void SaveData(CCustomData& data) override { data.SetInt("WDTH"_4cc, m_width); }
///     };
///
/// Escape and the window's close button are the command `IDCANCEL`.
class CZorDialog : public QDialog, public CDefaultDlg {
    Q_OBJECT
public:
    /// The record is borrowed; it receives the values at OK, and the window's place at any end.
    explicit CZorDialog(CCustomData* data = nullptr, CWnd* parent = nullptr);

    /// Returns `IDOK`, `IDCANCEL` or what `EndDialog` was given.
    virtual int DoModal();
    /// Starts the dialog up and shows it, as `show` does. One that has ended starts again with the same controls.
    bool Create();
    /// The same as a panel, to be put into one of the parent's layouts.
    bool CreatePanel(CWnd* parent);
    /// The same for a panel that may be taller than its place: returns the area that scrolls and owns it.
    QScrollArea* CreateScrollingPanel(CWnd* parent);
    void EndDialog(int result) override { done(result); }
    /// Ends the dialog without a change cycle. The object lives on, for its owner to delete.
    virtual void DestroyWindow() { done(IDCANCEL); }

    void setVisible(bool visible) override;
    void accept() override { Report(IDOK, BN_CLICKED); }
    void reject() override { Report(IDCANCEL, BN_CLICKED); }
    void done(int result) override;

protected:
    /// The window has gone, and the record has its place.
    virtual void OnDestroy() {}
    void keyPressEvent(QKeyEvent* event) override;
};
