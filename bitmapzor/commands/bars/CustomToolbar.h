#pragma once

#include "platform/core/Text.h"
#include "platform/core/Wnd.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QToolBar>
#include <map>
#include <span>

class CCommandFrameWnd;
class CCommandMgr;
class CCustomToolTip;
class CZorCommand;
class QToolButton;
struct CommandPlacement;

enum ToolbarCreationFlags : unsigned {
    TOOLBAR_VISIBLE = 0x1,
    TOOLBAR_DOCKED = 0x2, ///< at the top of the frame that owns it
    TOOLBAR_MOVABLE = 0x4,
    TOOLBAR_FLYBY = 0x8,       ///< the status bar tells of the button under the pointer
    TOOLBAR_PLAIN_TIPS = 0x10, ///< the desktop's own tips show too
};

/// A row of buttons: commands, placed as they ask, or plain ones that send their ids to the frame. Pictures are pale
/// until the pointer is over them.
class CCustomToolbar : public QToolBar {
    Q_OBJECT
public:
    CCustomToolbar() = default;

    /// Before `InitToolbar`.
    void SetCreationFlag(unsigned flags, bool on) { m_creation = on ? m_creation | flags : m_creation & ~flags; }
    /// Becomes a child of the owner; false without one.
    bool InitToolbar(CWnd* owner, unsigned id, bool largeIcons, const CString& name = {});
    /// With plain buttons, 0 standing for a separator. Their picture is a strip of square cells.
    bool InitStandardToolbar(CWnd* owner, unsigned id, std::span<const unsigned> ids, bool largeIcons,
                             unsigned bitmapId, unsigned maskId = 0);

    /// False for a command without window id, or that is not meant for toolbars; `force` appends that one too.
    bool AddCommand(CZorCommand* command, bool force = false);
    /// Its tip is the text whose number is its id.
    bool AddButton(unsigned id, unsigned bitmapId, unsigned maskId = 0);
    /// Takes over a widget and puts it before that button, with 0 at the end. A width of 0 leaves it its own.
    bool InsertControl(QWidget* control, unsigned beforeId, bool separatorBefore, bool separatorAfter, unsigned id,
                       int width = 0);
    /// Of all that is no separator.
    std::vector<unsigned> GetCommandsID() const;
    /// The command whose menu drops down from that button.
    CZorCommand* GetAssociatedCommand(unsigned id) const;
    /// The help topic of the button at a point: a command's id, else the button's; 0 for none.
    unsigned GetHelpContext(const CPoint& point) const;

    void SetLargeIcons(bool large);
    bool AreIconsLarge() const { return m_largeIcons; }
    /// Makes the pictures again, in the present size and colours.
    void UpdateImages();

    /// The frame has become visible.
    virtual void OnFirstDisplay() { UpdatePanel(); }
    /// Opens the button's menu below it: the command's, or else the frame's for that id.
    virtual bool OpenPopup(unsigned id, bool fromArrow);

protected:
    /// Gives a button an arrow. Unless a command is associated, all of it opens the menu.
    bool SetDropDownButton(unsigned id);
    void AssociateCommandMenuToButton(unsigned id, CZorCommand* command) { m_associations[id] = command; }
    void ShowButton(unsigned index, bool show);
    /// Lays the buttons out now.
    void UpdatePanel();
    CSize GetIconsSize() const { return m_largeIcons ? CSize(32, 32) : CSize(20, 20); }

    void actionEvent(QActionEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct ButtonStrip {
        std::vector<unsigned> ids;
        unsigned bitmapId, maskId;
    };

    static unsigned GetItemId(const QAction* item);
    int FindIndex(unsigned id) const;
    QToolButton* FindButton(unsigned id) const;
    CZorCommand* FindCommand(unsigned id) const;
    CCommandFrameWnd* GetFrame() const;
    int FindPlace(const CCommandMgr& manager, const CommandPlacement& placement);
    void AddStandardButtons(ButtonStrip strip);
    void SetImages(const ButtonStrip& strip);
    void SetImages(QAction& item, const CZorCommand& command);
    void MarkCurrentCommand();
    void OnButtonEntered(unsigned id);
    bool OnButtonPressed(const QToolButton& button, unsigned id, const QPoint& point);

    unsigned m_creation = TOOLBAR_VISIBLE | TOOLBAR_DOCKED | TOOLBAR_MOVABLE | TOOLBAR_FLYBY;
    bool m_largeIcons = false, m_popupIsOpen = false;
    unsigned m_markedId = 0;
    CCustomToolTip* m_toolTip = nullptr;
    std::vector<ButtonStrip> m_strips;
    std::map<unsigned, CZorCommand*> m_associations;
};

/// Puts the command on the toolbar, if it is meant for one and not hidden.
bool AddCommandToToolbar(CCommandMgr& manager, CZorCommand* command, CCustomToolbar* toolbar);
