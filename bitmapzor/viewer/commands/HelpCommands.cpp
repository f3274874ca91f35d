/*
 * Starts the help, either in general or on the thing that the user clicks next. For the latter,
 * C2DHelpOn installs WaitForHelpClick as a message callback on the frame, which then watches
 * events until a click or Escape ends the wait.
 */
#include "bitmapzor/viewer/commands/ViewerCommand.h"

#include "bitmapzor/viewer/frame/2DFrameViewer.h"

#include <QApplication>
#include <QMenu>
#include <QMenuBar>
#include <QMouseEvent>

namespace {

// Returns true for the events it uses up; with false the event goes on its usual way and the wait
// continues.
bool WaitForHelpClick(CCommandFrameWnd* frame, QWidget* target, QEvent* event, void*) {
    const bool isClick = event->type() == QEvent::MouseButtonPress;
    const bool isEscape = event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
    const auto* menu = qobject_cast<QMenu*>(target);
    // Clicks on the menu bar, on an entry with a submenu or beside the entries must pass, so that
    // the user can get to the entry in question.
    const bool opensMenu =
        qobject_cast<QMenuBar*>(target) || (menu && (!menu->activeAction() || menu->activeAction()->menu()));
    if (!isEscape && (!isClick || opensMenu)) return false;
    frame->RemoveMessageCallback(WaitForHelpClick);
    frame->unsetCursor();
    if (isEscape) return true;
    const QPoint point = frame->mapFromGlobal(static_cast<QMouseEvent*>(event)->globalPosition().toPoint());
    // Found out while the menu is still open, since the loop below closes all popups before help
    // is requested.
    const unsigned topic = menu ? frame->GetCommandHelpContext(0) : frame->GetHelpContext(FromQt(point));
    while (QWidget* popup = QApplication::activePopupWidget()) popup->close();
    Q_EMIT frame->HelpRequested(topic);
    return true;
}

// Both end in the frame's `HelpRequested`.
class C2DHelp : public CViewerCommand {
public:
    C2DHelp() : CViewerCommand(ViewerCommand::kHelp) {}
    CommandResult OnApplyCommand() override {
        C2DFrameViewer* viewer = &Viewer();
        // Queued, so this command has returned before the help command is sent. With the viewer as
        // context, Qt drops the call if the viewer is destroyed first.
        QMetaObject::invokeMethod(
            viewer, [viewer] { viewer->SendCommand(C2DFrameViewer::kHelpCommand); }, Qt::QueuedConnection);
        return COMMAND_DONE;
    }
};

/// Asks for help on what the user clicks next.
class C2DHelpOn : public CViewerCommand {
public:
    C2DHelpOn() : CViewerCommand(ViewerCommand::kHelpOn) {}
    CommandResult OnApplyCommand() override {
        // Taken out first, so that choosing the command again while it waits does not register the
        // callback twice.
        Viewer().RemoveMessageCallback(WaitForHelpClick);
        Viewer().AddMessageCallback(WaitForHelpClick);
        Viewer().setCursor(Qt::WhatsThisCursor);
        return COMMAND_DONE;
    }
};

}

void AddHelpCommands(CBitmapCommands& commands) { Append<C2DHelp, C2DHelpOn>(commands); }
