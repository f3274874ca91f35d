/*
 * Waits for parameters to rest before it calls the compute function. Changes restart a clock, and
 * the timer's ticks call Update, which does nothing until the delay has passed on that clock.
 */
#include "bitmapzor/viewer/editing/PreviewSchedule.h"

CPreviewSchedule::CPreviewSchedule(std::function<bool()> compute) : m_compute(std::move(compute)) {
    m_timer.callOnTimeout([this] { Update(); });
}

void CPreviewSchedule::Start(const CCustomData& parameters, int delay, int period) {
    m_parameters = parameters;
    m_delay = delay;
    m_timer.start(period);
    Invalidate();
}

void CPreviewSchedule::Stop() {
    m_timer.stop();
    m_isOutOfDate = false;
}

void CPreviewSchedule::Invalidate() {
    m_isOutOfDate = true;
    m_sinceChange.start();
}

void CPreviewSchedule::Modify(const std::function<void(CCustomData&)>& write) {
    write(m_parameters);
    if (!m_parameters.IsEqual(m_previewed)) Invalidate();
}

void CPreviewSchedule::Update() {
    if (!m_isOutOfDate || m_sinceChange.elapsed() < m_delay) return;
    // Cleared before the call, so an Invalidate made while computing is kept and leads to another
    // attempt.
    m_isOutOfDate = false;
    try {
        if (!m_compute()) m_isOutOfDate = true;
    } catch (const std::exception&) { // applying the command will tell the user
    }
    m_sinceChange.start();
    m_previewed = m_parameters;
}
