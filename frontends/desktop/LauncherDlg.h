#pragma once

#include "engine/window/common/BackgroundWork.h"
#include "platform/core/Array.h"

#include <QPointer>
#include <QWidget>

class C3DScene;
class QLabel;
class QStackedLayout;

/// The program's first window, with its two roads: one model in the optimizer window, or many in a batch.
class CLauncherDlg : public QWidget {
    Q_OBJECT
public:
    CLauncherDlg();

    /// One model goes to the optimizer window; several, or a folder, to the batch wizard.
    void Open(const CStringArray& files);

Q_SIGNALS:
    void Closed();

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    QLayout* MakeHeading();
    QWidget* MakeReadingBar();
    void ChooseModel();
    void Read(const CString& file);
    void CancelReading();
    void ShowReading(bool isReading);
    /// Takes over the reference to the scene.
    void Optimize(C3DScene* scene, const CString& file, const CString& remarks);
    void RunBatch(const CStringArray& files);

    QWidget* m_roads;
    QStackedLayout* m_footer;
    QLabel *m_status, *m_reading;
    QPointer<CBackgroundWork> m_work; ///< the reading that is shown; cancelled ones may still be ending
};
