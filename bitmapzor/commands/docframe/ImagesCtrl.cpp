/*
 * Lists files, or their frames and layers, as icons and has a worker thread make the missing
 * thumbnails, one at a time. `Wake` starts a timer, `GiveNextJob` hands out the next pending item,
 * and `OnJobDone` stores the result and goes on to the next. The view's entries point at the
 * `Item` records, which `m_items` owns. Before an item changes or the documents are used
 * elsewhere, the worker has to be done with them, through `DropJobOf`, `WhileBitmapNotComputed` or
 * a `CPause`. The user's changes of the selection are reported after a rest; changes made under
 * `m_notifyLock` are not reported one by one.
 */
#include "bitmapzor/commands/docframe/ImagesCtrl.h"

#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/image/layers/FrameBitmap.h"
#include "platform/ui/PostCall.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/filetypes/DocumentFileList.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QAbstractItemView>
#include <QScopedValueRollback>

namespace {

constexpr int kDefaultSide = 150;
constexpr unsigned kMostFrames = 30;
constexpr int kSelectionRestMs = 300;
constexpr unsigned kFrameNameText = 7259;

CString JoinNames(const CString& file, const CString& part) { return file.IsEmpty() ? part : file + L" - " + part; }

/// The frames to list of a file that has `count`.
std::vector<unsigned> ChooseFrames(unsigned count, unsigned wanted) {
    // Spread out, 90 frames give a step of 3: frames 0, 3 and so on to 87. Around a wanted frame
    // 50 the window is 35 to 64; near the end it is pushed back, so 88 gives 60 to 89. A count of
    // 0 gives an empty list, since the loop then never runs.
    const unsigned shown = std::min(count, kMostFrames);
    const bool spread = wanted == kDefaultPart;
    const unsigned first = spread ? 0 : std::min(wanted - std::min(wanted, shown / 2), count - shown);
    const float step = spread ? float(count) / float(shown) : 1;
    std::vector<unsigned> frames;
    for (float offset = 0; frames.size() < shown; offset += step) frames.push_back(first + unsigned(offset));
    return frames;
}

}

// `kDefaultPart` in `layer` or `frame` stands for no particular one. The records are not in the
// order of the view, so an index has to go through `GetItem`.
struct CImagesCtrl::Item {
    CString path;
    unsigned layer, frame;
    bool pending = true;
    std::unique_ptr<NTBitmap> thumbnail = {};
};

CImagesCtrl::CPause::CPause(CImagesCtrl* control) : m_control(control) {
    if (!control) return;
    // Counted up before the wait, so that no new job goes out once the present one is done.
    ++control->m_pauses;
    control->WhileBitmapNotComputed();
}

CImagesCtrl::CPause::~CPause() {
    if (m_control && --m_control->m_pauses == 0) m_control->Wake();
}

CImagesCtrl::CImagesCtrl(std::unique_ptr<CThreadImagesCtrlInfo> worker, QWidget* parent)
    : CCustomListCtrl(ListView::Icons, parent) {
    m_wakeTimer.setSingleShot(true);
    m_selectionTimer.setSingleShot(true);
    connect(&m_wakeTimer, &QTimer::timeout, this, &CImagesCtrl::GiveNextJob);
    connect(&m_selectionTimer, &QTimer::timeout, this, &CImagesCtrl::OnSelectionSettled);
    connect(GetView()->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &CImagesCtrl::OnSelectionChanged);
    SetThumbnailThread(worker ? std::move(worker) : std::make_unique<CThreadThumbnailInfo>());
    Init({kDefaultSide, kDefaultSide});
}

CImagesCtrl::~CImagesCtrl() {
    WhileEndOfThread();
    // The base class destroys the view later, and its selection must not call into an object whose
    // own part is gone.
    GetView()->selectionModel()->disconnect(this);
}

// `IMAGES_ITEM_PER_FILE` and its like are read when an item is inserted, so they must be set
// before the files are listed.
void CImagesCtrl::SetFlags(unsigned flags) {
    m_flags = flags;
    GetView()->setSelectionMode(IsFlagSet(IMAGES_SINGLE_SELECTION) ? QAbstractItemView::SingleSelection
                                                                   : QAbstractItemView::ExtendedSelection);
    Wake();
}

void CImagesCtrl::Init(const CSize& size) {
    DeleteAllItems();
    m_size = size;
    m_groupCount = 0;
    GetView()->setIconSize(ToQt(size));
}

void CImagesCtrl::DeleteAllItems() {
    WhileBitmapNotComputed();
    const QScopedValueRollback quiet(m_notifyLock, m_notifyLock + 1);
    // Before `m_items`, because the entries point into it.
    CCustomListCtrl::DeleteAllItems();
    m_items.clear();
    ++m_generation;
}

void CImagesCtrl::SetFileList(const CArray<CFileNameSpec>* files, const CSize& size) {
    if (!files) return;
    Init(size);
    m_documents = nullptr;
    for (const CFileNameSpec& file : *files) InsertFile(file.GetFileName(), kNoItem);
}

void CImagesCtrl::SetFileList(CDocumentFileList* documents, const CSize& size) {
    if (!documents) return;
    Init(size);
    // The list is not copied: it has to live until the worker has ended or another list is set.
    m_documents = documents;
    for (unsigned i = 0; i < documents->GetFileNbr(); ++i) InsertFile(documents->GetFilePath(i).GetFileName(), kNoItem);
}

void CImagesCtrl::SetFrames(const CFrameBitmap* frames, const CSize& size) {
    if (!frames) return;
    Init(size);
    for (const CLayerBitmap* frame : *frames)
        InsertLayer(frame->GetFilename().GetFileName(), frame, kNoItem, kDefaultPart);
}

unsigned CImagesCtrl::InsertLayer(const CString& path, const CLayerBitmap* bitmap, unsigned index, unsigned wanted) {
    const bool perFile = IsFlagSet(IMAGES_ITEM_PER_FILE), standardLayer = perFile || IsFlagSet(IMAGES_ITEM_PER_FRAME);
    const unsigned frameCount = bitmap && !perFile ? bitmap->GetFileFrameNbr() : 1;
    // Without flags, an animation of 3 frames with 2 layers gives 6 items; with
    // `IMAGES_FIRST_LAYER_IF_ANIMATED` it gives 3. Without a bitmap nothing is known about layers,
    // hence one item.
    const bool oneLayer = !bitmap || standardLayer || IsFlagSet(IMAGES_FIRST_LAYER) ||
                          (frameCount > 1 && IsFlagSet(IMAGES_FIRST_LAYER_IF_ANIMATED));
    const unsigned layerCount = oneLayer ? 1 : unsigned(bitmap->size());
    const unsigned first = std::min(index, unsigned(GetItemCount()));

    unsigned place = first, toShow = kNoItem;
    for (const unsigned frame : ChooseFrames(frameCount, wanted)) {
        if (frame == wanted) toShow = place;
        for (unsigned layer = 0; layer < layerCount; ++layer, ++place) {
            Item& item =
                m_items.emplace_back(Item{path, standardLayer ? kDefaultPart : layer, perFile ? kDefaultPart : frame});
            InsertItem(int(place),
                       bitmap ? GetThumbnailItemName(path, bitmap, item.layer, item.frame)
                              : GetThumbnailItemName(path, item.frame),
                       &item);
            if (IsFlagSet(IMAGES_GROUPS)) SetItemGroup(int(place), m_groupCount, path);
            // An item that gets its thumbnail at once is no longer pending, so the thread passes
            // it over.
            if (auto made = CThreadImagesCtrlInfo::GetNTBitmapFromLayer(bitmap, item.layer, item.frame, m_size))
                SetThumbnail(place, std::move(made));
        }
    }
    if (toShow != kNoItem) EnsureVisible(int(toShow));
    ++m_groupCount;
    Wake();
    return place > first ? first : kNoItem;
}

CString CImagesCtrl::GetThumbnailItemName(const CString& path, unsigned frame) {
    // In groups the path is already the group's caption.
    const CString name = IsFlagSet(IMAGES_GROUPS) ? CString() : fileStripPath(path);
    return frame == kDefaultPart ? name : JoinNames(name, FormatString(kFrameNameText, frame));
}

CString CImagesCtrl::GetThumbnailItemName(const CString& path, const CLayerBitmap* bitmap, unsigned layer,
                                          unsigned frame) {
    const CString name = GetThumbnailItemName(path, frame);
    const Bitmap* const named = frame == kDefaultPart ? bitmap->GetLayer(layer) : nullptr;
    if (!named) return name;
    CString layerName;
    named->GetTypeName(layerName);
    return JoinNames(name, layerName);
}

bool CImagesCtrl::RemoveFile(const CString& path) {
    const unsigned index = FindFileIndex(path);
    const Item* const item = GetItem(index);
    if (!item) return false;
    DropJobOf(index);
    const QScopedValueRollback quiet(m_notifyLock, m_notifyLock + 1);
    if (GetFocusedItem() == int(index)) SetFocusedItem(-1); // or the view would select a neighbour
    DeleteItem(int(index));
    // Compared by address, since several items can have the same path. This comes last, when the
    // entry that pointed at the record is gone.
    m_items.remove_if([&](const Item& other) { return &other == item; });
    return true;
}

bool CImagesCtrl::RenameFile(const CString& oldPath, const CString& newPath) {
    const unsigned index = FindFileIndex(oldPath);
    Item* const item = GetItem(index);
    if (!item) return false;
    // A job under the old name is thrown away; the item then stays pending, and is made again
    // under the new one.
    DropJobOf(index);
    item->path = newPath;
    if (IsFlagSet(IMAGES_GROUPS)) SetItemGroup(int(index), m_groupCount++, newPath);
    return SetItemText(int(index), 0, GetThumbnailItemName(newPath, item->frame));
}

void CImagesCtrl::InvalidateFile(unsigned index, const CLayerBitmap* bitmap) {
    Item* const item = GetItem(index);
    if (!item) return;
    ReplaceThumbnail(index, CThreadImagesCtrlInfo::GetNTBitmapFromLayer(bitmap, item->layer, item->frame, m_size));
    // `SetThumbnail` has just cleared the flag, so it is set afterwards. The search that
    // `DropJobOf` started waits for the event loop and therefore finds it set.
    item->pending = !bitmap;
}

bool CImagesCtrl::ReplaceThumbnail(const CString& path, std::unique_ptr<NTBitmap> thumbnail) {
    return ReplaceThumbnail(FindFileIndex(path), std::move(thumbnail));
}

bool CImagesCtrl::ReplaceThumbnail(unsigned index, std::unique_ptr<NTBitmap> thumbnail) {
    if (!GetItem(index)) return false;
    DropJobOf(index);
    SetThumbnail(index, std::move(thumbnail));
    return true;
}

bool CImagesCtrl::ReplaceCurrentThumbnail(std::unique_ptr<NTBitmap> thumbnail) {
    const std::vector<int> selected = GetSelectedItems();
    return selected.size() <= 1 && ReplaceThumbnail(selected.empty() ? 0 : unsigned(selected[0]), std::move(thumbnail));
}

void CImagesCtrl::SetThumbnail(unsigned index, std::unique_ptr<NTBitmap> thumbnail) {
    QIcon icon;
    if (thumbnail) {
        const QPixmap picture = QPixmap::fromImage(thumbnail->GetHandle());
        icon.addPixmap(picture);
        icon.addPixmap(picture, QIcon::Selected); // in its own colours
    }
    SetItemIcon(int(index), icon);
    GetItem(index)->thumbnail = std::move(thumbnail);
    // Cleared for a null thumbnail too, or a file that yields none would be tried without end.
    GetItem(index)->pending = false;
}

unsigned CImagesCtrl::FindFileIndex(const CString& path) const {
    const auto count = unsigned(GetItemCount());
    for (unsigned index = 0; index < count; ++index)
        if (GetItem(index)->path == path) return index;
    for (unsigned index = 0; index < count && !path.IsEmpty(); ++index) // only now the disk is asked
        if (fileIsSameFile(GetItem(index)->path, path)) return index;
    return kNoItem;
}

CString CImagesCtrl::GetFilePath(unsigned index) const { return GetItem(index) ? GetItem(index)->path : CString(); }

const NTBitmap* CImagesCtrl::GetThumbnail(unsigned index) const {
    return GetItem(index) ? GetItem(index)->thumbnail.get() : nullptr;
}

bool CImagesCtrl::HasPendingThumbnails() const { return std::ranges::any_of(m_items, &Item::pending); }

void CImagesCtrl::SetThumbnailThread(std::unique_ptr<CThreadImagesCtrlInfo> worker) {
    if (!worker) return;
    if (m_worker) WhileEndOfThread();
    m_jobItem = QModelIndex();
    m_worker = std::move(worker);
    // The worker's notice is posted, so `OnJobDone` runs from the event loop and not inside the
    // worker's call.
    m_worker->StartThread([this] { PostCall(this, [this] { OnJobDone(); }); });
    Wake();
}

/// Before an item changes: what the thread makes of it, or has kept of its file, is out of date.
void CImagesCtrl::DropJobOf(unsigned index) {
    // `m_jobIsOut` remains set until the posted `OnJobDone` arrives. That one finds no valid
    // `m_jobItem` and drops the result.
    if (m_jobItem.row() == int(index)) {
        WhileBitmapNotComputed();
        m_jobItem = QModelIndex();
    }
    ++m_generation;
    Wake();
}

void CImagesCtrl::Wake() {
    // -1 is no item's index, so the next search starts anew. One timer serves any number of calls,
    // so inserting a hundred files in a row starts one search.
    m_searchStart = -1;
    if (!m_wakeTimer.isActive()) m_wakeTimer.start(0);
}

void CImagesCtrl::GiveNextJob() {
    if (m_jobIsOut || m_pauses > 0 || !m_worker->IsRunning()) return;
    if (IsFlagSet(IMAGES_ONLY_WHILE_VISIBLE) && (!isVisible() || size().isEmpty())) return;
    // The search begins at the top left item and wraps round: of 10 items with number 7 there, 7,
    // 8 and 9 are tried before 0. `m_searched` lasts between jobs, so items already passed are not
    // looked at again until the view scrolls or `Wake` is called.
    if (const int start = GetTopLeftItem(); std::exchange(m_searchStart, start) != start) m_searched = 0;
    for (const int count = GetItemCount(); m_searched < count; ++m_searched) {
        const int index = (m_searchStart + m_searched) % count;
        const Item& item = *GetItem(unsigned(index));
        if (!item.pending) continue;
        m_jobIsOut = true;
        m_jobItem = GetView()->model()->index(index, 0);
        const bool isInCache = m_documents && m_documents->IsInCache({item.path, 0});
        return m_worker->Give({item.path, item.layer, item.frame, m_size, m_documents, isInCache, m_generation});
    }
}

void CImagesCtrl::OnJobDone() {
    m_jobIsOut = false;
    std::unique_ptr<NTBitmap> thumbnail = m_worker->TakeThumbnail();
    if (m_jobItem.isValid())
        SetThumbnail(unsigned(std::exchange(m_jobItem, QModelIndex()).row()), std::move(thumbnail));
    GiveNextJob();
}

unsigned CImagesCtrl::GetSelectedItem() const {
    const std::vector<int> selected = GetSelectedItems();
    return selected.empty() ? kNoItem : unsigned(selected[0]);
}

int CImagesCtrl::GetSelectedIndexes(CUIntArray& indexes) const {
    const std::vector<int> selected = GetSelectedItems();
    indexes.assign(selected.begin(), selected.end());
    return indexes.GetSize();
}

bool CImagesCtrl::SelectFile(const CString& path, bool select) {
    const unsigned index = FindFileIndex(path);
    if (index == kNoItem) return false;
    SelectIndex(index, select);
    if (select || GetFocusedItem() == int(index)) SetFocusedItem(select ? int(index) : -1);
    if (select) EnsureVisible(int(index));
    return true;
}

void CImagesCtrl::SelectIndex(unsigned index, bool select) {
    const QScopedValueRollback quiet(m_notifyLock, m_notifyLock + 1);
    SetItemSelected(int(index), select);
}

void CImagesCtrl::SelectFrame(unsigned layer, unsigned frame, bool select) {
    for (unsigned index = 0; const Item* item = GetItem(index); ++index)
        if (item->layer == layer && item->frame == frame) return SelectIndex(index, select);
}

void CImagesCtrl::SelectItems(_LIST_SELECTION_MODE mode) {
    const bool single = IsFlagSet(IMAGES_SINGLE_SELECTION);
    if (single && mode != ListUnselectAll) return;
    // Under the lock the single changes stay unreported; the timer reports them together with one
    // `kSelectionChanged`. A caller that holds the lock itself gets none.
    if (!single && m_notifyLock == 0) m_selectionTimer.start(0);
    const QScopedValueRollback quiet(m_notifyLock, m_notifyLock + 1);
    CCustomListCtrl::SelectItems(mode);
}

void CImagesCtrl::OnSelectionChanged() {
    if (m_notifyLock > 0) {
        // Remembered as settled, so that with single selection a user's return to it is not
        // reported as a change.
        m_settledSelection = GetView()->model()->index(int(GetSelectedItem()), 0);
        return;
    }
    // `kSelectionChanging` comes once, at the first change; each further one restarts the 300 ms.
    // Changes at 0, 100 and 200 ms thus give `kSelectionChanged` at 500 ms.
    if (!m_selectionTimer.isActive()) Q_EMIT ImagesCtrlNotify(kSelectionChanging);
    m_selectionTimer.start(kSelectionRestMs);
}

void CImagesCtrl::OnSelectionSettled() {
    const QModelIndex selected = GetView()->model()->index(int(GetSelectedItem()), 0);
    // With single selection, going away and back within the rest reports nothing. With several,
    // the first index does not show what changed, so each rest is reported.
    if (std::exchange(m_settledSelection, selected) != selected || !IsFlagSet(IMAGES_SINGLE_SELECTION))
        Q_EMIT ImagesCtrlNotify(kSelectionChanged);
}
