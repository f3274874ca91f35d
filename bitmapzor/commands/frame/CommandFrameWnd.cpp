/*
 * Runs the window that hosts the commands, from loading their plug-ins to shutting them down.
 * `RunCommand` opens a command, keeps the outcome in `m_runResult` and stores the number of a
 * remembered one in the profile, from which `RestoreLastCommand` opens it again at the first
 * display. Command states are refreshed whenever the event loop is about to wait. On closing, the
 * user is asked before the commands are closed.
 */
#include "bitmapzor/commands/frame/CommandFrameWnd.h"

#include "bitmapzor/commands/bars/CustomToolbar.h"
#include "bitmapzor/commands/frame/CommandView.h"
#include "platform/core/Settings.h"
#include "platform/ui/Controls.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/io/PluginLoader.h"

#include <QAbstractEventDispatcher>
#include <QCloseEvent>
#include <QCoreApplication>
#include <QScopedValueRollback>

using namespace std::chrono_literals;

namespace {

constexpr wchar_t kLastCommand[] = L"lastcommand";

}

CCommandFrameWnd::CCommandFrameWnd(QWidget* parent) : CCustomFrameWnd(parent) {
    m_commands.Init(this);
    m_commandTimer.setInterval(10ms);
    m_commandTimer.callOnTimeout(this, [this] { m_commands.OnTimer(); });
}

CCommandFrameWnd::~CCommandFrameWnd() {
    // Removing a filter that is not installed does nothing, so this also works after `OnDestroy`.
    qApp->removeEventFilter(this);
    SetViewer(nullptr);
}

bool CCommandFrameWnd::OnCreate() {
    if (!CCustomFrameWnd::OnCreate()) return false;
    m_iconBackground = palette().color(QPalette::Window);
    AddCommands();
    qApp->installEventFilter(this);
    // Whatever has happened may have changed the commands' states.
    m_idleUpdate = connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this, [this] {
        // A nested event loop can get here while a command is being applied; the update is skipped
        // then.
        if (!m_commands.IsFlagSet(MANAGER_APPLYING)) DoCommandUpdate();
    });
    return true;
}

void CCommandFrameWnd::InitCommands(uint32_t group) {
    LoadPlugins(group);
    for (int plugin = 0; plugin < m_plugins.GetPluginNumber(); ++plugin)
        for (int index = 0; index < m_plugins.GetCommandNbr(plugin); ++index)
            m_commands.AddCommand(m_plugins.GetCommand(plugin, index));
    // Comes last, so that the plug-ins' commands are already in the manager.
    m_commands.InitCommands(GetUserPreferencesPath(true), GetClassNameW() + L".prefs");
}

void CCommandFrameWnd::LoadPlugins(uint32_t group) {
    if (const CString folder = GetPluginsDirectory(); !folder.IsEmpty()) m_plugins.LoadPlugins(folder, group, nullptr);
}

void CCommandFrameWnd::OnFirstDisplay() {
    for (CCustomToolbar* toolbar : findChildren<CCustomToolbar*>()) toolbar->OnFirstDisplay();
    RestoreLastCommand();
    if (IsFullScreen()) AddMessageCallback(CancelFullScreen);
    CCustomFrameWnd::OnFirstDisplay();
    SetMessageText(kIdleMessage);
    DoCommandUpdate();
}

void CCommandFrameWnd::closeEvent(QCloseEvent* event) {
    // The event stays refused on each early return; only the base class can still let the window
    // close.
    event->ignore();
    if (m_isAskingToClose || m_commands.IsFlagSet(MANAGER_APPLYING)) return;
    {
        // Asking may run an event loop in which a second close arrives; the flag turns it away,
        // and is reset however the block is left.
        const QScopedValueRollback asking(m_isAskingToClose, true);
        if (AskForSave(false, false) != COMMAND_DONE) return;
    }
    m_commands.CloseCommands(VALIDATION_CLOSE, false);
    CCustomFrameWnd::closeEvent(event);
}

void CCommandFrameWnd::PostCloseWindow() { QMetaObject::invokeMethod(this, &QWidget::close, Qt::QueuedConnection); }

void CCommandFrameWnd::OnDestroy() {
    qApp->removeEventFilter(this);
    disconnect(m_idleUpdate);
    ValidateCommand(VALIDATION_CANCEL);
    // The commands go before the plug-ins that supplied them, and the current one is cancelled
    // before either.
    m_commands.RemoveCommands();
    m_plugins.ReleasePlugins();
    if (m_viewer) m_viewer->hide();
    SetViewer(nullptr);
    CCustomFrameWnd::OnDestroy();
}

bool CCommandFrameWnd::RunCommand(CZorCommand* command, unsigned flags, void* data) {
    // This and the number are read beforehand, so that nothing is read from the command once it
    // has been opened.
    const bool remember = command && command->GetState(STATE_REMEMBERED) && !(flags & OPEN_VOLATILE);
    const uint32_t id = command ? command->GetID() : 0;
    m_runResult = m_commands.OpenCommand(command, flags, data);
    if (m_runResult != COMMAND_DONE) return false;
    if (remember) WriteProfileInt(GetClassNameW(), kLastCommand, int(id));
    return true;
}

bool CCommandFrameWnd::RunCommand(uint32_t id, unsigned flags, void* data) {
    CZorCommand* command = FindCommand(id);
    return command && RunCommand(command, flags, data);
}

CZorCommand* CCommandFrameWnd::GetLastCommand() const {
    return FindCommand(uint32_t(GetProfileInt(GetClassNameW(), kLastCommand, 0)));
}

bool CCommandFrameWnd::RestoreLastCommand() {
    CZorCommand* command = GetLastCommand();
    // Checked again, because the stored command may no longer be one to remember.
    if (!command || !command->GetState(STATE_REMEMBERED)) return false;
    RunCommand(command);
    return true;
}

CommandResult CCommandFrameWnd::ValidateCommand(CommandValidation validation) {
    CZorCommand* command = GetCurrentCommand();
    // Having no current command counts as success.
    return command ? command->UserValidateCommand(validation) : COMMAND_DONE;
}

void CCommandFrameWnd::EnableCommandTimer(bool enable) {
    // Starting an active `QTimer` would restart its interval, so repeated calls less than 10 ms
    // apart would hold back the tick. Once the frame is destroyed the timer can no longer be
    // started.
    if (!enable)
        m_commandTimer.stop();
    else if (!m_commandTimer.isActive() && !IsCreationFlagSet(FRAME_DESTROYED))
        m_commandTimer.start();
}

void CCommandFrameWnd::DocumentChanged() {
    // Cleared before the commands are told, so that a command can set the flag again in its
    // handler.
    SetModifiedFlag(false);
    m_commands.OnDocumentChanged();
}

void CCommandFrameWnd::DocumentSaved() {
    SetModifiedFlag(false);
    m_commands.OnDocumentSaved();
}

CCommandView* CCommandFrameWnd::GetViewer() const { return qobject_cast<CCommandView*>(m_viewer); }

void CCommandFrameWnd::SetViewer(CCommandView* view) {
    // The former view is detached first, so setting the same view again still leaves it attached.
    if (CCommandView* former = GetViewer()) former->SetFrame(nullptr);
    m_viewer = view;
    if (view) view->SetFrame(this);
    SetActiveView(view);
}

bool CCommandFrameWnd::CreateView(CWnd* parent, unsigned id) {
    if (!m_viewer) return false;
    if (parent && parent != this)
        m_viewer->setParent(parent);
    else
        setCentralWidget(m_viewer);
    SetControlId(m_viewer, id);
    // `QWidget::setParent` hides the widget, so it has to be shown again.
    m_viewer->show();
    m_viewer->setFocus();
    return true;
}

void CCommandFrameWnd::SetBackgroundColor(COLORREF color) {
    // Without a viewer the colour is dropped, not kept for a later one.
    if (CCommandView* view = GetViewer()) view->SetBackgroundColor(color);
}
