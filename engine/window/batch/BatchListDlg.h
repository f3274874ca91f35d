#pragma once

#include "engine/window/batch/BatchMonitor.h"
#include "engine/window/common/BackgroundWork.h"
#include "zortools/ui/dialogs/ZorDialog.h"

#include <QTimer>

#include <mutex>
#include <vector>

class QListWidget;
class QProgressBar;

/// Runs a batch and lists its messages. Cancel stops the batch; the window stays until the user closes it.
class CBatchListDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kStatus = 600, kProgress, kMessages, kOpenLog };

    explicit CBatchListDlg(const _BatchOmbrevaxOptions& options, std::optional<CBatchSources> sources = {});
    bool IsRunning() const { return m_work.IsRunning(); }

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnInitDialog() override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;

private:
    void Gather(const OmbrevaxProgressInfo& line);
    void AddLine(const OmbrevaxProgressInfo& line);
    void TickOffLastLine();
    void ShowProgress();
    void ShowEnd(const CString& failure);
    void ShowLog();

    CBatchMonitor m_monitor;
    std::mutex m_mutex;
    std::vector<OmbrevaxProgressInfo> m_lines; ///< not shown yet, under the mutex
    QListWidget* m_list = nullptr;
    QProgressBar* m_progress = nullptr;
    int m_bottom = 0; ///< how far the list was scrolled to show its last line
    QTimer m_timer;
    CBackgroundWork m_work;
};
