/*
 * Carries a frame from Create to its end. Create registers it, loads its settings and builds menu
 * and toolbars; the first showing restores its place, and later moves and resizes save that
 * through a timer. DestroyWindow, a close event and the destructor all lead to OnDestroy, and
 * FRAME_DESTROYED keeps them from running it twice. Commands, drops and posted messages pass
 * through here to virtual handlers of the derived frame. Create has to come before the first show,
 * because it sets the section name and the saved modes.
 */
#include "zortools/ui/frames/CustomFrameWnd.h"

#include "platform/core/Settings.h"
#include "zortools/foundation/filetypes/FileInfo.h"
#include "zortools/ui/frames/WindowTools.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMimeData>
#include <QToolBar>
#include <QWhatsThis>
#include <QWindow>

using namespace std::chrono_literals;

namespace {

constexpr wchar_t kFrameSettings[] = L"framesettings";

// Create adds a frame and OnDestroy takes it out, so a destroyed frame is not found here even if
// its object still exists. The front one is the main frame.
std::vector<CCustomFrameWnd*> createdFrames; // oldest first

}

CStringArray CCustomFrameWnd::GetLocalFiles(const QMimeData& data) {
    CStringArray files;
    for (const QUrl& url : data.urls()) {
        // A file URL may name another machine, and its path would then mean a different file here;
        // such URLs are skipped.
        const bool isHere = url.host().isEmpty() || url.host() == "localhost" ||
                            url.host().compare(QSysInfo::machineHostName(), Qt::CaseInsensitive) == 0;
        if (!url.isLocalFile() || !isHere) continue;
        // Through the bytes: a name need not be UTF-8.
        const QByteArray path = QByteArray::fromPercentEncoding(url.path(QUrl::FullyEncoded).toLatin1());
        // Only absolute paths pass. A "%00" decodes to a zero byte, at which system calls would
        // end the name.
        if (path.startsWith('/') && !path.contains('\0')) files.push_back(FromUtf8(path.toStdString()));
    }
    return files;
}

CCustomFrameWnd::CCustomFrameWnd(QWidget* parent) : QMainWindow(parent) {
    m_placement.Init(this, 0);
    setContextMenuPolicy(Qt::NoContextMenu); // Qt's own hides toolbars behind the frame's back
    // Saving waits for the end of a drag, and for a desktop that tells of the new size before the new state.
    m_saveTimer.setInterval(500ms);
    // Each start begins the wait anew, so a drag with many moves is saved once, half a second
    // after the last.
    m_saveTimer.setSingleShot(true);
    m_saveTimer.callOnTimeout(this, [this] { m_placement.SaveWindowState(); });
    connect(qApp, &QGuiApplication::applicationStateChanged, this, &CCustomFrameWnd::UpdateStayOnTop);
}

CCustomFrameWnd::~CCustomFrameWnd() {
    // By now the derived part is gone, so the base version is called by name.
    if (!IsCreationFlagSet(FRAME_DESTROYED)) CCustomFrameWnd::OnDestroy();
}

bool CCustomFrameWnd::Create() {
    // Kept as a member because the virtual lookup would name the base class once the destructor
    // runs.
    m_section = GetClassNameW();
    createdFrames.push_back(this);
    if (OnCreate()) return true;
    // Takes the frame off the list again and releases what OnCreate had built so far.
    DestroyWindow();
    return false;
}

bool CCustomFrameWnd::OnCreate() {
    // The saved bits are added to those already set, so modes that a constructor chose survive.
    SetFlag(GetProfileInt(m_section, kFrameSettings, FRAME_DEFAULT_SETTINGS), true);
    if (const CCustomFrameWnd* main = GetMainFrame(); main && !testAttribute(Qt::WA_SetWindowIcon))
        setWindowIcon(main->windowIcon());
    if (CCustomMenu* menu = CreateMainMenu()) {
        ReplaceMenu(menu, true);
        InitMenu(menu);
    }
    if (!InitToolbars(nullptr)) return false;
    SetCreationFlag(FRAME_TOOLBARS_READY, true);
    return true;
}

void CCustomFrameWnd::DestroyWindow() {
    if (IsCreationFlagSet(FRAME_DESTROYED)) return;
    // Comes before close(), so the close event finds FRAME_DESTROYED set and is accepted in
    // event() without reaching a derived closeEvent.
    OnDestroy();
    close();
}

void CCustomFrameWnd::closeEvent(QCloseEvent* event) {
    if (!IsCreationFlagSet(FRAME_DESTROYED)) OnDestroy();
    event->accept();
}

// An override has to call this one, which sets the flag that stops a second run.
void CCustomFrameWnd::OnDestroy() {
    // Set first: the steps below may cause moves or state changes, and event() must not start the
    // timer for them again.
    SetCreationFlag(FRAME_DESTROYED, true);
    std::erase(createdFrames, this);
    m_saveTimer.stop();
    // Only the upper sixteen bits are stored: a mode of 0x10002 is saved as 0x10000, without
    // FRAME_MODIFIED.
    if (!m_section.IsEmpty()) WriteProfileInt(m_section, kFrameSettings, static_cast<int>(m_mode & FRAME_PERSISTENT));
    if (IsCreationFlagSet(FRAME_DISPLAYED)) m_placement.SaveWindowState();
    // Undoes what ToggleFullScreen did to the enclosing frame, unless that was in full screen
    // beforehand.
    if (CCustomFrameWnd* parent = GetEnclosingFrame(); parent && IsFullScreen() && !m_parentWasFullScreen)
        parent->SetFullScreen(false);
    ReleaseMenu();
}

void CCustomFrameWnd::setVisible(bool visible) {
    // Only the first showing loads the place; hiding and showing again leaves the window where it
    // is.
    const bool first = visible && !IsCreationFlagSet(FRAME_DISPLAYED);
    if (first) {
        // Set before loading, so that a showing caused by the loading would not count as the first
        // again.
        SetCreationFlag(FRAME_DISPLAYED, true);
        m_placement.LoadWindowState();
    }
    QMainWindow::setVisible(visible);
    if (first) OnFirstDisplay();
}

bool CCustomFrameWnd::event(QEvent* event) {
    switch (event->type()) {
    case QEvent::WindowStateChange: m_placement.OnWindowStateChanged(); [[fallthrough]];
    case QEvent::Move:
    case QEvent::Resize:
        if (IsCreationFlagSet(FRAME_DISPLAYED) && !IsCreationFlagSet(FRAME_DESTROYED)) m_saveTimer.start();
        break;
    case QEvent::WindowActivate: UpdateStayOnTop(); break;
    case QEvent::Close:
        // A derived frame must not ask its questions once it is destroyed, or while a tool keeps it disabled.
        if (!IsCreationFlagSet(FRAME_DESTROYED) && (isEnabled() || !event->spontaneous())) break;
        // Accepted for a destroyed frame, refused for a disabled one. A close() from the program
        // is not spontaneous and gets through even while the frame is disabled.
        event->setAccepted(IsCreationFlagSet(FRAME_DESTROYED));
        return true;
    default: break;
    }
    return QMainWindow::event(event);
}

CString CCustomFrameWnd::GetClassNameW() const { return FromUtf8(metaObject()->className()); }

CCustomFrameWnd* CCustomFrameWnd::FindFrame(const QObject* object) {
    for (; object; object = object->parent())
        if (const auto* frame = qobject_cast<const CCustomFrameWnd*>(object))
            return const_cast<CCustomFrameWnd*>(frame);
    return nullptr;
}

CCustomFrameWnd* CCustomFrameWnd::GetMainFrame() { return createdFrames.empty() ? nullptr : createdFrames.front(); }

void CCustomFrameWnd::SetFlag(unsigned mode, bool set) {
    m_mode = set ? m_mode | mode : m_mode & ~mode;
    // Worked out anew at each change, so FRAME_NO_DROP takes effect whichever way it was set.
    setAcceptDrops(!IsFlagSet(FRAME_NO_DROP));
    if (mode & FRAME_STAY_ON_TOP) UpdateStayOnTop();
}

void CCustomFrameWnd::UpdateStayOnTop() {
    // Through the desktop's window: changing the widget's flags would hide it.
    const bool onTop = IsFlagSet(FRAME_STAY_ON_TOP) && QGuiApplication::applicationState() == Qt::ApplicationActive;
    // There is no handle before the native window exists; the call on WindowActivate catches up on
    // it.
    if (QWindow* handle = windowHandle(); handle && handle->flags().testFlag(Qt::WindowStaysOnTopHint) != onTop)
        handle->setFlag(Qt::WindowStaysOnTopHint, onTop);
}

void CCustomFrameWnd::ToggleFullScreen() {
    if (CCustomFrameWnd* parent = GetEnclosingFrame()) {
        // Remembered on the way in only. On the way out it tells whether the enclosing frame
        // should leave full screen too.
        if (!IsFullScreen()) m_parentWasFullScreen = parent->IsFullScreen();
        // Has to run before the frame's own toggle, since IsFullScreen() still gives the old state
        // here.
        if (!m_parentWasFullScreen) parent->SetFullScreen(!IsFullScreen());
    }
    m_placement.ToggleFullScreen();
}

void CCustomFrameWnd::LockModalState() {
    const QWidget* top = window();
    while (top->parentWidget()) top = top->parentWidget()->window();

    // Qt disables a window's own windows with it, so all are listed before the first is touched.
    QList<QPointer<QWidget>> disabled, spared;
    // Only windows still enabled are listed, so an inner lock does not note those of an outer one,
    // and its unlocking leaves them disabled.
    for (QWidget* other : QApplication::topLevelWidgets())
        if (other->isEnabled() && IsDescendant(top, other))
            (other->property(kNeverModal).toBool() ? spared : disabled).append(other);
    for (QWidget* other : disabled) other->setEnabled(false);
    // These were disabled along with their parents just above and need enabling again.
    for (QWidget* other : spared) other->setEnabled(true);
    // Appended even when empty, so that each unlocking matches its own locking.
    m_disabledWindows.append(disabled);
}

void CCustomFrameWnd::UnlockModalState() {
    if (m_disabledWindows.isEmpty()) return;
    for (QWidget* other : m_disabledWindows.takeLast())
        if (other) other->setEnabled(true);
}

void CCustomFrameWnd::SetActiveView(QWidget* view, CViewDocument* document) {
    m_activeView = view;
    m_activeDocument = document;
    if (view) view->setFocus();
}

bool CCustomFrameWnd::GetModifiedFlag() {
    // The document may have changed by itself, so its state is fetched first. Without a document
    // the frame's own bit stands.
    UpdateModifiedFlag(false);
    return IsFlagSet(FRAME_MODIFIED);
}

void CCustomFrameWnd::SetModifiedFlag(bool modified) {
    SetFlag(FRAME_MODIFIED, modified);
    UpdateModifiedFlag(true);
}

void CCustomFrameWnd::UpdateModifiedFlag(bool toDocument) {
    CViewDocument* document = GetActiveDocument();
    if (!document) return;
    if (toDocument)
        document->SetModifiedFlag(IsFlagSet(FRAME_MODIFIED));
    else
        SetFlag(FRAME_MODIFIED, document->IsModified());
}

bool CCustomFrameWnd::SendCommand(unsigned id) {
    const QWidget* active = QApplication::activeWindow();
    // No active window counts as active. So does a dialog whose nearest frame is this one, and the
    // window around an embedded frame.
    const bool isActive = !active || active == window() || FindFrame(active) == this;
    if (!isActive && id != kHelpCommand && !QWhatsThis::inWhatsThisMode()) return false;
    // Starts as true, so past the check above only an OnCommand that answers false reports the
    // command as unhandled.
    bool handled = true;
    RunGuarded([&] { handled = OnCommand(id); });
    return handled;
}

void CCustomFrameWnd::DoCommandUpdate() {
    if (!isVisible()) return;
    // The search also finds toolbars of frames nested in this one; each is updated by its own
    // frame, which knows its commands.
    for (const QToolBar* toolbar : findChildren<QToolBar*>()) FindFrame(toolbar)->UpdateItems(*toolbar);
    Q_EMIT CommandsUpdated();
}

void CCustomFrameWnd::UpdateItems(const QWidget& holder) {
    // Plain QActions carry no command number and are passed over.
    for (QAction* action : holder.actions())
        if (auto* item = qobject_cast<CMenuItem*>(action)) OnUpdateCommand(*item);
}

void CCustomFrameWnd::PostDifferMessage(unsigned code, intptr_t parameter) {
    // The values are copied into the call, and the call is dropped if the frame is deleted before
    // it runs.
    QMetaObject::invokeMethod(
        this, [=, this] { OnRegisterMsg(code, parameter); }, Qt::QueuedConnection);
}

void CCustomFrameWnd::OnRegisterMsg(unsigned code, intptr_t) {
    if (code == kRepaintViewMessage && m_activeView) GetViewport(m_activeView)->update();
}

unsigned CCustomFrameWnd::GetHelpContext(const CPoint& point) const {
    const QWidget* child = childAt(ToQt(point));
    // value(0) gives null for a widget without actions, where operator[] would read past the end.
    const unsigned tool = child ? CMenuItem::GetId(child->actions().value(0)) : 0; // a button holds its item
    return tool ? kHelpOfControls + tool : GetControlHelpContext(this);
}

void CCustomFrameWnd::dragEnterEvent(QDragEnterEvent* event) {
    // Returning without accepting refuses the drag, so no drop follows.
    if (GetLocalFiles(*event->mimeData()).empty()) return;
    event->setDropAction(Qt::CopyAction); // after a move, the file manager would delete the files
    event->accept();
}

void CCustomFrameWnd::dropEvent(QDropEvent* event) {
    CStringArray files = GetLocalFiles(*event->mimeData());
    if (files.empty()) return;
    // Done on a copy of the paths, since the event's data cannot be relied on after this handler
    // returns.
    for (CString& file : files) file = CFileInfo(CFileNameSpec(file, 0)).ResolveShortcut();
    event->setDropAction(Qt::CopyAction);
    event->accept();
    // Later: the program that the files come from waits for the drop's end, and opening may ask questions.
    QMetaObject::invokeMethod(
        this, [this, files]() mutable { RunGuarded([&] { OnDropFiles(files); }); }, Qt::QueuedConnection);
}
