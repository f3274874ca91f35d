/*
 * Keeps one progress record up to date and passes it to the callback. Each setter first stores its
 * value and then sends a dialog message naming the event, so the callback sees the whole current
 * state and not just the change. The relay feeds messages from the general progress stack through
 * the same setters.
 */
#include "engine/reduction/scene/OmbrevaxProgress.h"

void CProgressReporter::SetProgressMeshRange(unsigned count) {
    m_progress.meshIndex = 0;
    m_progress.meshCount = int(count);
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_MESH_RANGE);
}

void CProgressReporter::SetMeshPos(unsigned index) {
    m_progress.meshIndex = int(index);
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_MESH_POS);
}

void CProgressReporter::SetProgressRange(unsigned min, unsigned max) {
    m_progress.rangeMin = int(min);
    m_progress.rangeMax = int(max);
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_RANGE);
}

void CProgressReporter::SetProgressPos(unsigned position) {
    m_progress.rangePos = int(position);
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_POS);
}

void CProgressReporter::SetProgressStatus(const CString& status) {
    m_progress.status = status;
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_STATUS);
}

bool CProgressReporter::CRelay::Receive(uint32_t message, const ProcessProgressInfo& info, void* data) {
    auto& reporter = *static_cast<CProgressReporter*>(data);
    // One message can carry several events. The range goes out before the position, so that the
    // position is read against the new limits.
    if (message & progressText) reporter.SetProgressStatus(info.text);
    if (message & progressRange) reporter.SetProgressRange(unsigned(info.minimum), unsigned(info.maximum));
    if (message & progressPosition) reporter.SetProgressPos(unsigned(info.position));
    return message & progressAskCancel && reporter.CheckCancelButton();
}
