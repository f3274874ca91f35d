#pragma once

class CUserInterface;

/// Shows the wait cursor, where there are windows, until it is turned off or the object ends.
class CExWaitCursor {
public:
    explicit CExWaitCursor(bool show = true) { ShowWaitCursor(show); }
    ~CExWaitCursor() { ShowWaitCursor(false); }
    CExWaitCursor(const CExWaitCursor&) = delete;
    CExWaitCursor& operator=(const CExWaitCursor&) = delete;

    void ShowWaitCursor(bool show);

private:
    CUserInterface* m_shownBy = nullptr;
};
