#pragma once

#include "platform/core/Text.h"
#include "zortools/foundation/threads/Progress.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <algorithm>
#include <cmath>

/// What a progress message tells, besides the operation it belongs to.
struct OmbrevaxProgressInfo {
    /// A batch run tells in an info what it does now, and in a note what is worth knowing afterwards.
    enum ELine { LineInfo = 1, LineWarning = 2, LineError = 3, LineNote = 4 };

    unsigned threadId = unsigned(GetCurrentThreadId()); ///< of the thread that made the record
    CString status;
    int meshIndex = 0, meshCount = 1;
    int rangeMin = 0, rangeMax = 100, rangePos = 0;
    int operation = 0;                 ///< a _PROGRESS_OPERATION
    int lineKind = 0;                  ///< of a batch message, an ELine
    bool replaceLine = false;          ///< a batch message takes the place of the one before
    double partBegin = 0, partEnd = 1; ///< what the operation makes up of all the work

    /// Of all the work, from 0 to 1, for a message with PROGRESS_POS or PROGRESS_MESH_POS.
    double GetShareDone(unsigned message) const;
};

enum _PROGRESS_OPERATION {
    PROGRESS_OP_SETTINGS = 1,
    PROGRESS_OP_OPTIMIZE = 2,
    PROGRESS_OP_MULTIRES = 3,
    PROGRESS_OP_MATERIALS = 4,
    PROGRESS_OP_BATCH = 5,     ///< a line for the list of messages and the log file
    PROGRESS_OP_BATCH_LOG = 6, ///< a line for the list alone
};

/// A message is one channel and any number of events.
enum _PROGRESS_MESSAGE : unsigned {
    PROGRESS_CHANNEL_INFO = 0x1,
    PROGRESS_CHANNEL_DIALOG = 0x2,
    PROGRESS_CHANNEL_BATCH = 0x4,
    PROGRESS_CHANNELS = 0xF,
    PROGRESS_BEGIN = 0x10,
    PROGRESS_END = 0x20,
    PROGRESS_CANCEL = 0x40, ///< asks: true from the callback ends the operation
    PROGRESS_RANGE = 0x80,
    PROGRESS_MESH_RANGE = 0x100,
    PROGRESS_POS = 0x200,
    PROGRESS_MESH_POS = 0x400,
    PROGRESS_STATUS = 0x800,
};

inline double OmbrevaxProgressInfo::GetShareDone(unsigned message) const {
    const double ofMesh = message & PROGRESS_POS && rangeMax > 0 ? double(rangePos) / rangeMax : 0;
    return std::lerp(partBegin, partEnd, meshCount > 0 ? std::min((meshIndex + ofMesh) / meshCount, 1.0) : 0);
}

/// Called on the thread that runs the operation. The answer counts for PROGRESS_CANCEL alone.
using ProgressCallback = bool (*)(unsigned message, const OmbrevaxProgressInfo& info, void* userData);

/// Tells a callback how far a piece of work is. Without a callback nothing is sent and nobody can cancel.
class CProgressReporter {
public:
    void SetProgressCallback(ProgressCallback callback, void* userData) {
        m_callback = callback;
        m_userData = userData;
    }
    void SetProgressMeshRange(unsigned count);
    void SetMeshPos(unsigned index);
    void SetProgressRange(unsigned min, unsigned max);
    void SetProgressPos(unsigned position);
    void SetProgressStatus(const CString& status);
    bool CheckCancelButton() { return Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_CANCEL); }

    /// For as long as it lives, what is done counts as that part of the work around it.
    class CProgressPart {
    public:
        CProgressPart(CProgressReporter& reporter, double begin, double end)
            : m_info(reporter.m_progress), m_begin(m_info.partBegin), m_end(m_info.partEnd) {
            m_info.partBegin = std::lerp(m_begin, m_end, begin);
            m_info.partEnd = std::lerp(m_begin, m_end, end);
        }
        CProgressPart(const CProgressPart&) = delete;
        CProgressPart& operator=(const CProgressPart&) = delete;
        ~CProgressPart() { m_info.partBegin = m_begin, m_info.partEnd = m_end; }

    private:
        OmbrevaxProgressInfo& m_info;
        const double m_begin, m_end;
    };

    /// For as long as it lives, the reporter also tells what reaches the stack of `Progress.h`, as reading and merging
    /// do, and can cancel that.
    class CRelay : public CPushedProgress {
    public:
        explicit CRelay(CProgressReporter& reporter) : CPushedProgress(Receive, &reporter) {}

    private:
        static bool Receive(uint32_t message, const ProcessProgressInfo& info, void* reporter);
    };

protected:
    bool Send(unsigned message) { return m_callback && m_callback(message, m_progress, m_userData); }

    OmbrevaxProgressInfo m_progress;
    ProgressCallback m_callback = nullptr;

private:
    void* m_userData = nullptr;
};
