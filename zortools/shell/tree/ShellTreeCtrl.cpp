// The folder tree's items: making, finding and drawing them.

#include "zortools/shell/tree/ShellTreeCtrl.h"

#include "platform/ui/Pictures.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/shell/files/ShellInfo.h"

#include <QHeaderView>
#include <QPainter>
#include <QScrollBar>

#include <unordered_map>

namespace {

constexpr unsigned kLinkPicture = 5950, kComputerPicture = 5951;
constexpr int kLinkOverlay = 2;
constexpr int kSettleMilliseconds = 300; // between a change on disk and the look at it
// Above this number, icons and buttons wait until their rows are seen, so that opening a huge
// folder doesn't look into each entry.
constexpr size_t kLargeFolder = 200;     // entries

}

CShellTreeCtrl::CShellTreeCtrl(QWidget* parent)
    : CWaitingTreeCtrl(parent), m_watcher([this] { m_refreshTimer.start(); }, [this] { OnDeviceChange(); }) {
    SetMode(TreeSingleSelection | TreeKeepOne);
    ShowWaitMessage();
    SetOverlayIcon(kLinkOverlay, LoadPicture(kLinkPicture));
    header()->setStretchLastSection(false); // deep folders scroll sideways
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    // Measures just the rows in view, which keeps the column's width cheap in long trees.
    header()->setResizeContentsPrecision(0);
    RegisterDropTarget();
    m_refreshTimer.setSingleShot(true);
    m_refreshTimer.setInterval(kSettleMilliseconds);
    connect(&m_refreshTimer, &QTimer::timeout, this, [this] {
        // The change isn't lost while a label is edited or a command holds the lock: the timer
        // starts anew and tries again 300 ms later.
        if (GetEditControl() || m_refreshLock > 0) return m_refreshTimer.start();
        CheckRefreshNotification(true);
    });
}

CShellTreeCtrl::~CShellTreeCtrl() {
    LockDirectoryChangeNotification();
    // The items go while this class is still whole, since OnDeleteItem frees their data and uses
    // its members. The base class's destructor could no longer reach it.
    DeleteAllItems();
    RemoveTemporaryFolders();
}

void CShellTreeCtrl::AddRootFolderContent(const CShellPidl& folder, unsigned options, HTREEITEM parent) {
    // A valid folder gives its contents and no item of its own. Otherwise the root of the file
    // system becomes a single item.
    if (folder.IsValid())
        EnumFolderItems(parent, folder, options);
    else
        AddRootItem(CShellPidl::Root(), options);
}

HTREEITEM CShellTreeCtrl::AddRootItem(const CShellPidl& pidl, unsigned options, HTREEITEM parent) {
    if (!pidl.IsValid()) return nullptr;
    // If both are asked for, first wins over sorted. With neither the item goes last.
    const TreePlace place = options & SHELLTREE_FIRST    ? TreePlace::First
                            : options & SHELLTREE_SORTED ? TreePlace::Sorted
                                                         : TreePlace::Last;
    // These options concern the placing of this one item, so they are not kept in its flags.
    const unsigned flags = options & ~(SHELLTREE_ROOT | SHELLTREE_LAST | SHELLTREE_FIRST | SHELLTREE_SORTED);
    const HTREEITEM item = InsertSubItem(parent, pidl, flags, place, m_callbackMask);
    // WalkTo starts its search from these items, wherever in the tree they are. OnDeleteItem takes
    // them out again.
    if (options & SHELLTREE_ROOT) m_roots.push_back(item);
    return item;
}

HTREEITEM CShellTreeCtrl::InsertSubItem(HTREEITEM parent, const CShellPidl& pidl, unsigned flags, TreePlace place,
                                        unsigned late) {
    // All late parts count as missing at first; FillItem at the end supplies those not put off by
    // `late`.
    auto data = std::make_unique<TVITEMDATA>(TVITEMDATA{pidl, flags, kLateParts});
    const bool isPathNamed = flags & SHELLTREE_PATH_NAMES && flags & SHELLTREE_FLAT && !pidl.IsRoot();
    CString text = isPathNamed ? pidl.GetPath() : pidl.GetDisplayName();
    // The dot must not be the first character: "a.txt" becomes "a", but ".profile" would lose its
    // whole name and stays. Folders keep theirs, so "v1.2" isn't cut.
    if (flags & SHELLTREE_NO_EXTENSIONS && !(pidl.GetAttributes() & SHELL_FOLDER) && text.ReverseFind(L'.') > 0)
        text = fileRemoveExtension(text);
    OnSetItemText(*data, text);
    const HTREEITEM item = InsertItem(text, parent, place);
    // The tree item owns the data from here, and OnDeleteItem deletes it. This has to come before
    // FillItem, which reads it.
    SetItemData(item, data.release());
    ShowButton(item, !(flags & SHELLTREE_FLAT));
    FillItem(item, kLateParts & ~late);
    return item;
}

void CShellTreeCtrl::FillItem(HTREEITEM item, unsigned parts) {
    TVITEMDATA& data = *GetData(item);
    data.missing &= ~parts;
    if (parts & SHELLTREE_LATE_IMAGE) {
        ReplaceIcon(item, IsItemExpanded(item));
        ShowGhosted(item);
    }
    if (!(parts & SHELLTREE_LATE_CHILDREN) || data.flags & SHELLTREE_FLAT) return;
    const unsigned attributes = data.pidl.GetAttributes();
    const bool browsesArchives = data.flags & SHELLTREE_ARCHIVES;
    // A file can be opened if it is an archive and the tree browses archives, but not an archive
    // within another.
    if (!(attributes & SHELL_FOLDER))
        return ShowButton(item, browsesArchives && data.pidl.IsArchive() && !data.pidl.IsInArchive());
    // Shows the button without looking inside. With files shown nearly any folder has something to
    // open, and elsewhere the look could take long.
    if (data.flags & SHELLTREE_FILES || !(attributes & SHELL_FILE_SYSTEM) || attributes & SHELL_SLOW)
        return ShowButton(item, true);
    AddRefreshNotification(item); // it may get its first folder, or lose its last
    ShowButton(item, data.pidl.HoldsFolder(data.flags & SHELLTREE_HIDDEN, browsesArchives));
}

void CShellTreeCtrl::FillSeenItems() {
    // Counts rows by the height of the font, which gives too many rather than too few: 400 pixels
    // at 16 each make 25, and one more for a row cut off at the edge. The maximum prevents a
    // division by zero.
    const int rows = viewport()->height() / std::max(fontMetrics().height(), 1) + 1;
    // Starts at the top row in view and goes down. Filled items have nothing missing, so the
    // repaint they cause finds no more work and the cycle with paintEvent ends.
    HTREEITEM item = HitTest({0, 0});
    for (int row = 0; item && row < rows; row++, item = GetNextVisibleItem(item))
        if (const TVITEMDATA* const data = GetData(item); data && data->missing) FillItem(item, data->missing);
}

void CShellTreeCtrl::ShowGhosted(HTREEITEM item) {
    if (item == m_cutItem || HasAttributes(item, SHELL_HIDDEN))
        item->setForeground(0, palette().brush(QPalette::PlaceholderText));
    else
        item->setData(0, Qt::ForegroundRole, {});
}

int CShellTreeCtrl::GetItemIcon(HTREEITEM item, bool expanded) {
    const TVITEMDATA* const data = GetData(item);
    if (!data || data->flags & SHELLTREE_NO_ICON) return -1;
    constexpr unsigned kOpenFolderPicture = 5006;
    const CString path = data->pidl.GetPath();
    // A path without a final slash is no folder, and such an item keeps its own icon even when
    // expanded.
    const bool isOpen = expanded && fileIsSlashTerminated(path);
    const CString name = data->pidl.IsRoot() ? L"computer" : isOpen ? L"folder-open" : ShellGetIconLocation(path);
    // Items with the same icon name share one picture, which is loaded for the first of them.
    // Folders by the hundred thus cost a single load.
    const auto [entry, isNew] = m_images.try_emplace(name);
    if (isNew)
        entry->second = AddIcon(data->pidl.IsRoot() ? QIcon::fromTheme("computer", LoadPicture(kComputerPicture))
                                : isOpen            ? QIcon::fromTheme("folder-open", LoadPicture(kOpenFolderPicture))
                                                    : ShellGetIcon(path));
    return entry->second;
}

int CShellTreeCtrl::GetOverlayIcon(HTREEITEM item, bool) { return HasAttributes(item, SHELL_LINK) ? kLinkOverlay : 0; }

bool CShellTreeCtrl::PopulateItem(HTREEITEM item) {
    const TVITEMDATA* const data = GetData(item);
    if (!data || data->flags & SHELLTREE_FLAT) return true;
    AddRefreshNotification(item); // first, so that no change falls between reading and watching
    return EnumFolderItems(item, data->pidl, data->flags);
}

bool CShellTreeCtrl::CanDisplay(const CShellEntry& entry, unsigned options) {
    // What is inside an archive has no place of its own on the disk.
    return !(options & SHELLTREE_FILE_SYSTEM_ONLY && entry.item.IsInArchive());
}

/// Children that are there already stay, and those that the folder no longer has go.
bool CShellTreeCtrl::EnumFolderItems(HTREEITEM parent, const CShellPidl& folder, unsigned flags) {
    const auto entries = folder.GetChildren();
    // A folder that can't be read leaves the present children as they are.
    if (!entries) return false;
    std::unordered_map<CString, HTREEITEM> unseen;
    const bool isParentsFolder = GetItemIDList(parent) == folder; // else others have put the children there
    // Starts with all present children. Those met again below are taken out, so what remains is no
    // longer to be shown.
    for (HTREEITEM child = GetChildItem(parent); child; child = GetNextSiblingItem(child))
        if (const TVITEMDATA* const data = GetData(child)) unseen[data->pidl.GetKey()] = child;

    const unsigned options = flags & SHELLTREE_INHERITED,
                   late = entries->size() > kLargeFolder ? kLateParts : m_callbackMask;
    // The contents of an archive are shown with their files, even in a tree that otherwise shows
    // folders alone.
    const bool showsFiles = options & SHELLTREE_FILES || folder.IsInArchive() || folder.IsArchive();
    SetPopulationCount(int(entries->size()));
    HTREEITEM previous = nullptr;
    for (const CShellEntry& entry : *entries) {
        IncreasePopulation();
        // An entry left out here isn't taken from `unseen`. A folder that has since become hidden
        // thus loses its item below, like one that was deleted.
        if (entry.isHidden && !(options & SHELLTREE_HIDDEN)) continue;
        if (!entry.isFolder && !showsFiles && !(options & SHELLTREE_ARCHIVES && entry.item.IsArchive())) continue;
        if (!CanDisplay(entry, options)) continue;
        if (auto known = unseen.extract(entry.item.GetKey())) {
            // The item stays, with its selection and open branches, but its icon and button may be
            // outdated and count as missing again.
            GetData(previous = known.mapped())->missing = kLateParts;
            FillItem(previous, kLateParts & ~late);
        } else {
            // New items go behind the entry before them: with a and c present, b comes after a.
            // With nothing before it, a new item goes to the front, or to the end if the children
            // are not this folder's own.
            const TreePlace place = previous          ? TreePlace(previous)
                                    : isParentsFolder ? TreePlace::First
                                                      : TreePlace::Last;
            previous = InsertSubItem(parent, entry.item, options, place, late);
        }
    }
    // When the children came from elsewhere, their absence in this folder says nothing, so none
    // are removed.
    if (!isParentsFolder) return true;
    for (HTREEITEM child = GetChildItem(parent), next; child && !unseen.empty(); child = next) {
        // Taken before the child may be deleted, after which it can't be asked for its sibling.
        next = GetNextSiblingItem(child);
        const TVITEMDATA* const data = GetData(child);
        if (data && unseen.erase(data->pidl.GetKey()) && !(data->flags & SHELLTREE_KEEP)) DeleteItem(child);
    }
    return true;
}

void CShellTreeCtrl::OnDeleteItem(HTREEITEM item) {
    // Clears each place that knows the item: its watch, its data, the roots, the cut mark and the
    // animation. A pointer left behind would be used after the item is gone.
    RemoveRefreshNotification(item);
    delete GetData(item);
    SetItemData(item, nullptr);
    std::erase(m_roots, item);
    for (HTREEITEM* const kept : {&m_cutItem, &m_animation.item})
        if (*kept == item) *kept = nullptr;
}

CShellPidl CShellTreeCtrl::GetItemIDList(HTREEITEM item) const {
    return GetData(item) ? GetData(item)->pidl : CShellPidl();
}

bool CShellTreeCtrl::VerifyDirectory(HTREEITEM item, unsigned required, unsigned forbidden) const {
    // The masked bits must equal the required ones, so those are all set and the forbidden ones
    // are not. Requiring folder and forbidding link, a plain folder passes, while a linked one has
    // a bit too many.
    return GetData(item) && (GetData(item)->pidl.GetAttributes() & (required | forbidden)) == required;
}

// Finding

HTREEITEM CShellTreeCtrl::FindItemByPIDL(HTREEITEM parent, const CShellPidl& child) const {
    HTREEITEM item = GetChildItem(parent);
    while (item && GetItemIDList(item) != child) item = GetNextSiblingItem(item);
    return item;
}

HTREEITEM CShellTreeCtrl::FindItemByPIDL(const CShellPidl& pidl) const {
    // Goes through the items the tree has so far and opens none, so a folder in an unopened branch
    // isn't found.
    HTREEITEM item = GetRootItem();
    while (item && GetItemIDList(item) != pidl) item = GetNextItem(item);
    return item;
}

/// The deepest item on the way to the target.
HTREEITEM CShellTreeCtrl::WalkTo(const CShellPidl& target, bool expand) {
    HTREEITEM found = nullptr;
    const auto consider = [&](HTREEITEM item) {
        const TVITEMDATA* const data = GetData(item);
        // Keeps the item if the target lies in it and it is at least as deep as the best one so
        // far.
        if (data && target.IsWithin(data->pidl) && (!found || data->pidl.IsWithin(GetData(found)->pidl))) found = item;
    };
    // The registered roots come first; the top items are tried if none of those leads to the
    // target.
    for (const HTREEITEM root : m_roots) consider(root);
    if (!found)
        for (HTREEITEM item = GetRootItem(); item; item = GetNextSiblingItem(item)) consider(item);
    // Goes down one level a round: for "/a/b/c" from "/a" to "/a/b" and then to "/a/b/c". It stops
    // at the target or when no child came nearer. If nothing was found at all, `found` equals the
    // null parent and its data isn't touched.
    for (HTREEITEM parent = nullptr; found != parent && GetData(found)->pidl != target;) {
        parent = found;
        if (expand && !GetChildItem(parent)) ShowButton(parent, true); // it may have got its first folder unwatched
        if (expand) Expand(parent, true);
        for (HTREEITEM item = GetChildItem(parent); item; item = GetNextSiblingItem(item)) consider(item);
    }
    return found;
}

HTREEITEM CShellTreeCtrl::FindItemByPath(const CString& path, bool partial) {
    const CShellPidl target(path);
    const HTREEITEM item = WalkTo(target, false);
    // Without `partial` an item above the target doesn't count as found.
    return partial || GetItemIDList(item) == target ? item : nullptr;
}

HTREEITEM CShellTreeCtrl::ExpandToPath(const CString& path, bool show, bool expandLast) {
    CShellPidl target(path);
    // Shortens a path that doesn't exist until something does: "/a/gone/x" becomes "/a/gone/" and
    // then "/a/". It gives up once a single character or less is left.
    for (CString rest = path; !target.IsValid() && rest.GetLength() > 1;) {
        fileRemoveSlashTermination(rest);
        target = CShellPidl(rest = rest.Left(rest.ReverseFind(L'/') + 1));
    }
    // If the target is selected already, nothing is scrolled or opened, not even with
    // `expandLast`. If no part of the path exists, the selection stays too.
    if (!target.IsValid() || GetItemIDList(GetFirstSelectedItem()) == target) return GetFirstSelectedItem();
    // Pending changes are taken in first, so that a folder made a moment ago can be found.
    CheckRefreshNotification(true);

    const bool wasUpdated = updatesEnabled();
    setUpdatesEnabled(false);
    const HTREEITEM item = WalkTo(target, true);
    const bool isFound = GetItemIDList(item) == target;
    if (isFound && expandLast) Expand(item, true);
    // Back to what it was and not simply on, as a caller may have switched updates off itself.
    setUpdatesEnabled(wasUpdated);
    if (!isFound) return nullptr;
    SelectItem(item);
    if (show && GetFirstSelectedItem()) {
        constexpr int kAncestorsInSight = 6;
        scrollToItem(GetFirstSelectedItem(), PositionAtCenter);
        // The rectangle counts from the edge of the view, so the scroll position is added to get
        // the place in the whole row. At 200 with an indentation of 20, the bar goes to 200 − 6 ×
        // 20 = 80, which leaves six levels of parents in sight.
        const int left = visualItemRect(GetFirstSelectedItem()).left() + horizontalScrollBar()->value();
        horizontalScrollBar()->setValue(left - kAncestorsInSight * indentation());
    }
    return GetFirstSelectedItem();
}

void CShellTreeCtrl::SelectPaths(const CStringArray& paths) {
    if (GetMode() & TreeSingleSelection || paths.empty()) return;
    if (paths.size() == 1) return void(ExpandToPath(paths[0], true, true));
    // The answer decides how to go on: whether to select at all, to announce it, to keep the old
    // selection, and to open branches on the way.
    const int how = OnSelectPaths(paths);
    if (how & SelectNothing) return;
    CheckRefreshNotification(true);
    if (!(how & SelectQuietly)) BeginMultiSelection();
    if (!(how & SelectMore)) ClearSelection();
    for (const CString& path : paths) {
        const CShellPidl target(path);
        const HTREEITEM item = WalkTo(target, !(how & SelectKnownOnly));
        // WalkTo may stop at a folder above the target, which must not be selected in its place.
        if (item && GetItemIDList(item) == target) SetItemSelected(item, true);
    }
    if (!(how & SelectQuietly)) EndMultiSelection();
}

// Drawing

void CShellTreeCtrl::DoAnimation(bool iconStep, int total, int position) {
    // With a known total the bar grows evenly. Without one it follows a curve that starts at 0, is
    // at about 0.69 for position 5 and 0.95 for 10, and nears 1 without reaching it. From 100 on
    // it is simply full, which also keeps the exponential from overflowing.
    if (iconStep)
        m_animation.frame++;
    else if (total > 0)
        m_animation.share = std::clamp(double(position) / total, 0.0, 1.0);
    else
        m_animation.share =
            position > 99 ? 1 : 1 + position / 5.0 - std::log(std::exp(0.4 * position) + std::exp(2.0) - 1) / 2;
    // Draws at once, as the work being shown may not return to the event loop for some time.
    viewport()->repaint();
}

void CShellTreeCtrl::PostAnimation() {
    // Without an item, paintEvent draws no more animation, and the next one starts from frame 0.
    m_animation = {};
    viewport()->update();
}

void CShellTreeCtrl::DrawAnimation(QPainter& painter) const {
    // Qt measures arcs in sixteenths of a degree, so a full turn is 5760.
    constexpr int kFrames = 10, kBarWidth = 50, kGap = 3, kFullTurn = 360 * 16;
    const QRect row = visualItemRect(m_animation.item);
    const QRect icon(row.topLeft() + QPoint(kGap, kGap), QSize(row.height(), row.height()) - QSize(2 * kGap, 2 * kGap));
    painter.setRenderHint(QPainter::Antialiasing);
    // Covers the item's own icon, which the base class has already drawn.
    painter.fillRect(icon.adjusted(-kGap, -kGap, kGap, kGap), palette().base());
    painter.setPen(QPen(palette().highlight(), 2));
    // A negative angle turns clockwise. Frame 3 starts at −3 × 5760 / 10 = −1728, which is 108
    // degrees, and the arc spans three quarters of the circle.
    painter.drawArc(icon, -(m_animation.frame % kFrames) * kFullTurn / kFrames, kFullTurn * 3 / 4);

    const int textEnd = row.left() + sizeHintForIndex(indexFromItem(m_animation.item)).width();
    const QRectF bar(textEnd + kGap, icon.top(), kBarWidth, icon.height());
    painter.fillRect(QRectF(bar.topLeft(), QSizeF(bar.width() * m_animation.share, bar.height())),
                     palette().highlight());
    painter.setPen(palette().color(QPalette::Text));
    painter.drawRect(bar);
}

void CShellTreeCtrl::paintEvent(QPaintEvent* event) {
    CWaitingTreeCtrl::paintEvent(event);
    // Queued, because filling changes icons and buttons, which must not happen in the middle of
    // painting.
    QMetaObject::invokeMethod(this, &CShellTreeCtrl::FillSeenItems, Qt::QueuedConnection);
    if (!m_animation.item) return;
    QPainter painter(viewport());
    DrawAnimation(painter);
}

void CShellTreeCtrl::resizeEvent(QResizeEvent* event) {
    // Set before the base class handles the new size. The column fits its contents but can't
    // become narrower than the view.
    header()->setMinimumSectionSize(viewport()->width()); // rows span the view
    CWaitingTreeCtrl::resizeEvent(event);
}
