#pragma once

#include <QAction>

/// A command's entry in menus and toolbars; one object may stand in several. Choosing it sends its number to the frame
/// (`CCustomFrameWnd::SendCommand`), and the frame alone decides about its check mark.
class CMenuItem : public QAction {
    Q_OBJECT
public:
    /// Starts with the image that other items of that number have.
    CMenuItem(unsigned id, const QString& text, QObject* parent);
    ~CMenuItem() override;

    unsigned GetId() const { return m_id; }
    /// 0 for separators, popups and other actions.
    static unsigned GetId(const QAction* action);

    void SetCheck(bool checked);
    /// Gives the image to all items of that number.
    static void SetCommandImage(unsigned id, const QIcon& image);

private:
    void OnTriggered();

    unsigned m_id;
};
