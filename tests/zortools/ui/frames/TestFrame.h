/*
 * Provides a ready-made frame whose overrides record commands, menu loop events and dropped files
 * for tests to inspect. Construction runs Create, which builds the menu and toolbar; the menu has
 * to come first, because the toolbar reuses one of its items. Tests can step in through onPopup
 * and onCommand.
 */
#pragma once

#include "platform/core/Settings.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QStatusBar>
#include <QToolBar>

#include <functional>

/// A frame with a small menu and a toolbar, which notes what reaches it.
class CTestFrame : public CCustomFrameWnd {
    Q_OBJECT
public:
    enum Command : unsigned { kOpen = 100, kGrid, kRecent = 200 };
    static constexpr wchar_t kSection[] = L"CTestFrame";
    static void Forget() { CSettings::GetUserSettings().RemoveKey(GetProfileKey(kSection)); }

    // Default member initializers run before this body, so the pointers that Create fills in are
    // not reset to null afterwards.
    explicit CTestFrame(QWidget* parent = nullptr) : CCustomFrameWnd(parent) { Create(); }

    CCustomMenu* file = nullptr;
    QToolBar* toolbar = nullptr;
    std::string log;
    CStringArray dropped;
    std::function<void(CCustomMenu*)> onPopup;
    std::function<void()> onCommand = [] {};

protected:
    bool InitMenu(CCustomMenu* menu) override {
        file = menu->InsertODPopupMenu(L"&File");
        file->AppendMenuW(MF_STRING, kOpen, L"&Open\tCtrl+O");
        return file->AppendMenuW(MF_STRING, kGrid, L"&Grid");
    }
    bool InitToolbars(QToolBar*) override {
        toolbar = addToolBar("Tools");
        toolbar->addAction(file->GetItem(1));
        // QMainWindow creates its status bar on the first call, so this makes one exist.
        statusBar();
        return true;
    }
    bool OnCommand(unsigned id) override {
        log += std::to_string(id) + ' ';
        onCommand();
        return true;
    }
    void OnUpdateCommand(CMenuItem& item) override { item.SetCheck(item.GetId() == kGrid); }
    void OnEnterMenuLoop() override { log += "enter "; }
    void OnInitMenuPopup(CCustomMenu* popup) override {
        // The hook runs before the base class, so a test can change the popup first.
        if (onPopup) onPopup(popup);
        CCustomFrameWnd::OnInitMenuPopup(popup);
    }
    void OnExitMenuLoop() override {
        log += "exit ";
        CCustomFrameWnd::OnExitMenuLoop();
    }
    void OnDropFiles(CStringArray& files) override { dropped = files; }
};
