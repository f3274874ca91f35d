#pragma once

#include <cstdint>
#include <functional>

// Notices and questions that the user can turn off. Each has a number, under which the last answer is kept in
// "notifydlg.prefs". Every function may be called from any thread.

enum NoticeFlags : unsigned {
    NOTICE_WARNING = 0x1,          ///< only OK
    NOTICE_ERROR = 0x2,            ///< only OK
    NOTICE_QUESTION = 0x4,         ///< Yes and No
    NOTICE_NO_BUTTONS = 0x8,       ///< and no check box
    NOTICE_DEFAULT_NO = 0x100,     ///< of a question
    NOTICE_FIXED_DEFAULT = 0x200,  ///< the default button does not follow the last answer
    NOTICE_ALWAYS_YES = 0x1000,    ///< what it answers once it is turned off
    NOTICE_ALWAYS_NO = 0x2000,     ///< the same
    NOTICE_ALWAYS_CHOICE = 0x4000, ///< the check box says that the chosen answer is kept
    NOTICE_ALWAYS_SHOWN = 0x8000,  ///< cannot be turned off
    NOTICE_EXPLAIN = 0x10000,      ///< tells that the preferences can turn it on again
};

/// The answers: OK or Yes, Cancel or No.
enum : int { NOTICE_OK = 44017, NOTICE_CANCEL = 44016 };

/// As it is stored.
struct NoticeAnswer {
    int32_t doNotShow = 0;
    int32_t answer = NOTICE_OK;
};

/// The answer to a notice. Unless it is turned off or the thread is silent, `ask` gets the proposed answer; it returns
/// true when it has put the user's in its place, which is then remembered.
int AnswerNotice(unsigned flags, unsigned noticeId, const std::function<bool(NoticeAnswer&)>& ask);

/// Whether the user has answered the notice and left it on.
bool IsNoticeShown(unsigned noticeId);
/// 0 when none is remembered.
int GetNoticeAnswer(unsigned noticeId);
/// Turns the notice off with that answer; 0 forgets all about it.
void SetNoticeAnswer(unsigned noticeId, int answer);
