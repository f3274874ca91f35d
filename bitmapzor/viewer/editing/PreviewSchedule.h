#pragma once

#include "zortools/foundation/records/CustomData.h"

#include <QElapsedTimer>
#include <QTimer>
#include <functional>

/// Decides when a preview is computed: once its parameters have differed from the previewed ones and then rested.
class CPreviewSchedule {
public:
    /// `compute` answers false to be called again. What it throws ends that attempt.
    explicit CPreviewSchedule(std::function<bool()> compute);

    /// A first preview is due after `delay`; it is looked for every `period` milliseconds.
    void Start(const CCustomData& parameters, int delay, int period);
    void Stop();
    void Invalidate();
    bool IsOutOfDate() const { return m_isOutOfDate; }
    const CCustomData& GetParameters() const { return m_parameters; }
    /// Lets `write` bring the parameters up to date.
    void Modify(const std::function<void(CCustomData&)>& write);
    /// Computes if that is due.
    void Update();

private:
    std::function<bool()> m_compute;
    CCustomData m_parameters, m_previewed;
    QTimer m_timer;
    QElapsedTimer m_sinceChange;
    int m_delay = 0;
    bool m_isOutOfDate = false;
};
