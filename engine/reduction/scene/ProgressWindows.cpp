/*
 * Opens, updates and closes an information box and a progress dialog as messages arrive. Both
 * count nested begins and ends, so that an operation inside another reuses the window of the outer
 * one, which goes away with the last end. Begin and end are handled before the other events, so a
 * status sent together with the first begin reaches the new window.
 */
#include "engine/reduction/scene/ProgressWindows.h"

void CProgressWindows::ShowInformation(unsigned message, const OmbrevaxProgressInfo& info) {
    if (message & PROGRESS_BEGIN && m_boxDepth++ == 0) m_box = GetUserInterface().OpenInfoBox(parent, {});
    if (message & PROGRESS_END && m_box && --m_boxDepth == 0) m_box.reset();
    if (message & PROGRESS_STATUS && m_box) m_box->ChangeTitle(info.status);
}

bool CProgressWindows::ShowProgress(unsigned message, const OmbrevaxProgressInfo& info, bool hasSeveralMeshes) {
    if (message & PROGRESS_BEGIN && m_dialogDepth++ == 0) {
        // Settled when the dialog opens; nested operations keep the number of bars.
        m_hasTwoBars = hasSeveralMeshes;
        const unsigned mode = PROGRESS_NO_TITLE | PROGRESS_ELAPSED_TIME | (m_hasTwoBars ? PROGRESS_TWO_BARS : 0u);
        m_dialog = GetUserInterface().OpenProgress(mode, parent, {});
    }
    if (message & PROGRESS_END && m_dialog && --m_dialogDepth == 0) m_dialog.reset();
    if (!m_dialog) return false;

    if (message & PROGRESS_RANGE) m_dialog->SetRange(info.rangeMin, info.rangeMax, !m_hasTwoBars);
    if (message & PROGRESS_POS) m_dialog->SetPos(info.rangePos, !m_hasTwoBars);
    if (message & PROGRESS_MESH_RANGE && m_hasTwoBars) m_dialog->SetRange(0, info.meshCount);
    if (message & PROGRESS_MESH_POS && m_hasTwoBars) m_dialog->SetPos(info.meshIndex);
    if (message & PROGRESS_STATUS) m_dialog->SetStatus(info.status);
    return message & PROGRESS_CANCEL && m_dialog->CheckCancelButton();
}
