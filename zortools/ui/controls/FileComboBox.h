#pragma once

#include "platform/core/Text.h"

#include <QComboBox>

class QListWidget;

enum FILE_COMBO_MODE { FILE_COMBO_FILES = 1, FILE_COMBO_FOLDERS = 2 };

/// A field for a path, whose list shows the folder that is being typed, with its parent first. Return or a click in
/// the list commits a path; Escape or leaving the field brings the committed one back. Ctrl+Backspace goes up one
/// folder, Left and Right open the selected entry. Without the focus, the path is shortened to fit.
class CFileComboBox : public QComboBox {
    Q_OBJECT
public:
    explicit CFileComboBox(QWidget* parent = nullptr);

    /// Commits it without asking OnFileChange.
    void SetFile(const CString& path) { SetCurrent(m_committed = path); }
    const CString& GetFile() const { return m_committed; }
    void SetMode(FILE_COMBO_MODE mode) { m_mode = mode; }
    void SetFocusOnEdit(bool selectAll);

    void showPopup() override;
    void hidePopup() override;

protected:
    /// False refuses the path.
    virtual bool OnFileChange(const CString& /*path*/) { return true; }
    /// True when the key was used.
    bool OnKeydown(const QKeyEvent& key);
    void UserChangeFile(const CString& path) { SetFile(OnFileChange(path) ? path : m_committed); }

    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void OnTyped(const CString& path);
    void Commit();
    void SetCurrent(const CString& path);
    void UpdateDisplayedText();
    void UpdateFileList();
    void DropList();

    QListWidget* m_list; // Qt's own would keep the keys from the edit field
    FILE_COMBO_MODE m_mode = FILE_COMBO_FILES;
    bool m_focused = false;
    CString m_committed;
    CString m_current;
};
