/*
 * Remembers the user's answers to notices in a preferences file and decides from them whether to
 * ask again. AnswerNotice answers at once for a notice that is turned off; otherwise it lets the
 * caller's function ask, and stores the entry when that returns true. The lock covers each lookup
 * or change but not the question itself, so other threads can use the answers while a notice is
 * open.
 */
#include "zortools/foundation/user/Notices.h"

#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/records/CustomData.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <mutex>
#include <optional>

namespace {

constexpr uint32_t kDialogs = "DLGP"_4cc, kNotices = "NOTI"_4cc;

class CRememberedAnswers {
public:
    std::optional<NoticeAnswer> Get(unsigned id) {
        const std::scoped_lock lock(m_lock);
        Load();
        NoticeAnswer entry;
        return m_record.GetBinary(id, &entry, sizeof entry) ? std::optional(entry) : std::nullopt;
    }

    /// When the file cannot be written, the answer still holds for this process.
    void Set(unsigned id, const std::optional<NoticeAnswer>& entry) {
        const std::scoped_lock lock(m_lock);
        Load();
        if (entry)
            m_record.SetBinary(id, &*entry, sizeof *entry);
        else if (!m_record.RemoveCustom(id))
            return;
        m_record.SaveToPrefs(m_path, kDialogs, kNotices);
    }

private:
    void Load() {
        const CString path = GetUserPreferencesPath(false) + L"notifydlg.prefs";
        // Loads on first use, when m_path is still empty, and again whenever the preferences
        // folder has changed. The caller holds the lock.
        if (path != m_path) m_record.LoadFromPrefs(m_path = path, kDialogs, kNotices);
    }

    std::mutex m_lock;
    CString m_path;
    CCustomData m_record;
} g_answers;

}

int AnswerNotice(unsigned flags, unsigned noticeId, const std::function<bool(NoticeAnswer&)>& ask) {
    // NOTICE_DEFAULT_NO counts for questions alone; other notices start from NOTICE_OK.
    const int usual = flags & NOTICE_QUESTION && flags & NOTICE_DEFAULT_NO ? NOTICE_CANCEL : NOTICE_OK;
    NoticeAnswer entry = g_answers.Get(noticeId).value_or(NoticeAnswer{0, usual});
    // A fixed answer in the flags goes before the stored one.
    if (entry.doNotShow && !(flags & NOTICE_ALWAYS_SHOWN))
        return flags & NOTICE_ALWAYS_YES ? NOTICE_OK : flags & NOTICE_ALWAYS_NO ? NOTICE_CANCEL : entry.answer;
    if (flags & NOTICE_FIXED_DEFAULT) entry.answer = usual;
    if (!IsSilentThread() && ask(entry)) g_answers.Set(noticeId, entry);
    return entry.answer;
}

bool IsNoticeShown(unsigned noticeId) {
    const auto entry = g_answers.Get(noticeId);
    return entry && !entry->doNotShow;
}

int GetNoticeAnswer(unsigned noticeId) { return g_answers.Get(noticeId).value_or(NoticeAnswer{0, 0}).answer; }

void SetNoticeAnswer(unsigned noticeId, int answer) {
    g_answers.Set(noticeId, answer ? std::optional(NoticeAnswer{1, answer}) : std::nullopt);
}
