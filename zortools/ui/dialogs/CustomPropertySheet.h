#pragma once

#include "platform/core/Prompt.h"
#include "platform/core/Wnd.h"
#include "platform/ui/UiText.h"
#include "zortools/foundation/records/CustomData.h"

#include <QDialog>
#include <QPointer>

class CCustomPropertyPage;
class QDialogButtonBox;
class QTabWidget;

inline constexpr unsigned ID_APPLY_NOW = 12321;

/// Pages over one record, with OK, Cancel and Apply. The caller fills `GetData()`, adds the pages, runs the sheet and
/// keeps the record when the answer is `IDOK`.
class CCustomPropertySheet : public QDialog {
    Q_OBJECT
public:
    explicit CCustomPropertySheet(const UiText& caption = {}, CWnd* parent = nullptr, unsigned firstPage = 0);
    ~CCustomPropertySheet() override;

    CCustomData& GetData() { return m_data; }
    virtual int DoModal();

    /// The page is borrowed.
    virtual void AddPage(CCustomPropertyPage* page);
    int GetPageCount() const { return static_cast<int>(m_pages.size()); }
    CCustomPropertyPage* GetPage(int index) const;
    CCustomPropertyPage* GetActivePage() const { return GetPage(m_active); }
    /// False when the page in front cannot be left.
    bool SetActivePage(int index);
    virtual void InitPagesFromData(CCustomData& data);
    /// Validates and saves every page; the last invalid one comes to the front.
    virtual bool SaveDataFromPages(CCustomData& data);

    /// Before the sheet is shown. The button is at least `width` pixels wide.
    void AddButton(const UiText& text, int width = 0);
    /// The control number of the first added button; the others follow.
    static constexpr unsigned GetFirstCustomID() { return 53280; }
    using ButtonCallback = int (*)(int index, void* userData);
    void SetCustomButtonCallback(ButtonCallback callback, void* userData);
    void RemoveApplyButton();
    /// Makes room for the largest page.
    void UpdateSheetSize();

    void setVisible(bool visible) override;
    void accept() override { Apply(true); }
    void reject() override { done(IDCANCEL); }
    void done(int result) override;

protected:
    virtual void OnInitDialog();
    /// The record has been saved; after OK, false keeps the sheet open.
    virtual bool OnApplyOrOK(bool /*isOK*/) { return true; }
    virtual bool OnPushCustomButton(int /*index*/) { return true; }
    virtual void CreateCustomButtons();
    QTabWidget* GetTabControl() const { return m_tabs; }

private:
    struct CustomButton {
        CString text;
        int width;
    };

    void Apply(bool isOK);
    void ShowTab(int index);
    void Activate(int index);

    CCustomData m_data;
    std::vector<QPointer<QWidget>> m_pages;
    int m_active;
    bool m_running = false;
    std::vector<CustomButton> m_customButtons;
    ButtonCallback m_callback = nullptr;
    void* m_userData = nullptr;
    QTabWidget* m_tabs;
    QDialogButtonBox* m_buttons;
};
