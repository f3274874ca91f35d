/*
 * Keeps the path in progress (m_current) apart from the last accepted one (m_committed), and shows
 * a popup list of matching entries below the field. Typing refills the list and opens or closes
 * it, while Return and a click on an entry go through UserChangeFile, where OnFileChange may
 * refuse the path. The open popup receives the keys, so the event filter passes them to the
 * handler that serves the field itself. m_focused decides between the whole path and a shortened
 * one, and stays set while the list is open.
 */
#include "zortools/ui/controls/FileComboBox.h"

#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QScreen>
#include <QScrollBar>

namespace {

constexpr int kLargestList = 500; // pixels, each way
constexpr int kTextMargin = 15;

/// To the folder that the file or folder lies in; false when there is none.
bool GoUp(CString& path) {
    // The slash at the end goes first, or the search would find it and stay in the same folder:
    // "/home/a/" becomes "/home/", while "/" and a bare name become empty.
    path.TrimRight(L'/');
    path.Truncate(path.ReverseFind(L'/') + 1);
    return !path.IsEmpty();
}

}

CFileComboBox::CFileComboBox(QWidget* parent) : QComboBox(parent), m_list(new QListWidget(this)) {
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    m_list->setWindowFlags(Qt::Popup);
    m_list->setFocusPolicy(Qt::NoFocus);
    m_list->setFocusProxy(this);
    m_list->setUniformItemSizes(true);
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_list->setTextElideMode(Qt::ElideLeft);
    m_list->installEventFilter(this);
    connect(m_list, &QListWidget::itemClicked, this, [this](QListWidgetItem* entry) {
        hidePopup();
        UserChangeFile(FromQString(entry->text()));
    });
    // textEdited reports the user's typing but not setEditText, so UpdateDisplayedText can't
    // trigger OnTyped.
    connect(lineEdit(), &QLineEdit::textEdited, this, [this](const QString& text) { OnTyped(FromQString(text)); });
}

void CFileComboBox::SetCurrent(const CString& path) {
    m_current = path;
    UpdateDisplayedText();
}

void CFileComboBox::UpdateDisplayedText() {
    const QString path = ToQString(m_current);
    setEditText(m_focused ? path
                          : fontMetrics().elidedText(path, Qt::ElideMiddle, lineEdit()->width() - kTextMargin / 2));
}

void CFileComboBox::SetFocusOnEdit(bool selectAll) {
    setFocus();
    selectAll ? lineEdit()->selectAll() : lineEdit()->end(false);
}

void CFileComboBox::UpdateFileList() {
    m_list->clear();
    if (m_current.IsEmpty()) return;
    // A name that is being typed has the entries that begin with it.
    const bool isFolder = fileDirectoryExists(m_current);
    // For "/home/us", when that is no folder, this gives "/home/", and the entries kept below are
    // those that start with "/home/us", case included. A bare name gives an empty folder and an
    // empty list.
    const CString folder = isFolder ? m_current : m_current.Left(m_current.ReverseFind(L'/') + 1);
    if (CString parent = m_current; isFolder && GoUp(parent)) m_list->addItem(ToQString(parent));
    if (folder.IsEmpty()) return;
    QStringList entries;
    for (const CString& entry : fileFindFiles(folder))
        if ((isFolder || entry.Str().starts_with(m_current.Str())) &&
            (m_mode != FILE_COMBO_FOLDERS || fileIsSlashTerminated(entry)))
            entries.append(ToQString(entry));
    entries.sort(Qt::CaseInsensitive);
    m_list->addItems(entries);
}

void CFileComboBox::DropList() {
    if (m_list->count() == 0) return hidePopup();
    // With 30 rows of 20 pixels and a frame of 1, this is 602: more than 500, so the width gets
    // room for a scroll bar and the height is cut to 500.
    const int listHeight = m_list->count() * m_list->sizeHintForRow(0) + 2 * m_list->frameWidth();
    int listWidth = kTextMargin + (listHeight > kLargestList ? m_list->verticalScrollBar()->sizeHint().width() : 0);
    QString longest;
    for (int row = 0; row < m_list->count(); ++row)
        if (m_list->item(row)->text().size() > longest.size()) longest = m_list->item(row)->text();
    listWidth += m_list->fontMetrics().horizontalAdvance(longest);

    QRect place(mapToGlobal(QPoint(0, height())),
                QSize(std::max(width(), std::min(listWidth, kLargestList)), std::min(listHeight, kLargestList)));
    const QRect room = screen()->availableGeometry();
    // Without room below, the list goes above: for a field 20 high at y 100, the list's top is 120
    // and its bottom moves to 99.
    if (place.bottom() > room.bottom()) place.moveBottom(place.top() - height() - 1);
    place.moveRight(std::min(place.right(), room.right()));
    m_list->setGeometry(place);
    m_list->show();
    // No entry starts out selected, so Return takes the typed text until the user moves to a row.
    m_list->setCurrentRow(-1);
}

void CFileComboBox::showPopup() {
    UpdateFileList();
    DropList();
    lineEdit()->end(false);
}

void CFileComboBox::hidePopup() {
    m_list->hide();
    QComboBox::hidePopup(); // lets the arrow button rise
}

void CFileComboBox::OnTyped(const CString& path) {
    // Set directly, because SetCurrent would rewrite the field and move the cursor during typing.
    m_current = path;
    UpdateFileList();
    if (fileIsSlashTerminated(path) || !(fileExists(path) || fileDirectoryExists(path)))
        DropList();
    else
        hidePopup();
}

void CFileComboBox::Commit() {
    // Asked before hidePopup, since a hidden list no longer counts as a choice.
    const bool picked = m_list->isVisible() && m_list->currentItem();
    CString path = FromQString(picked ? m_list->currentItem()->text() : currentText());
    hidePopup();
    if (m_mode == FILE_COMBO_FOLDERS && fileDirectoryExists(path)) fileSlashTerminate(path);
    UserChangeFile(path);
    // Comes after UserChangeFile: losing the focus puts m_committed back into the field, which by
    // now is the new path.
    window()->setFocus();
}

bool CFileComboBox::OnKeydown(const QKeyEvent& key) {
    const bool listIsDown = m_list->isVisible();
    // Stays -1 when the list is closed or has no selected row, which leaves Left and Right to move
    // the cursor in the text.
    const int row = listIsDown ? m_list->currentRow() : -1;
    switch (key.key()) {
    case Qt::Key_Backspace:
        if (!key.modifiers().testFlag(Qt::ControlModifier)) return false;
        if (CString parent = m_current; GoUp(parent)) SetCurrent(parent);
        if (listIsDown) showPopup();
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter: Commit(); return true;
    case Qt::Key_Escape:
        SetCurrent(m_committed);
        // The first Escape closes an open list, and the next one leaves the field.
        listIsDown ? hidePopup() : window()->setFocus();
        return true;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (row < 0) return false;
        SetCurrent(FromQString(m_list->currentItem()->text()));
        showPopup();
        return true;
    case Qt::Key_Up: row > 0 ? m_list->setCurrentRow(row - 1) : hidePopup(); return listIsDown;
    // From -1 this goes to row 0, and from the last row back to 0. The count can't be zero here,
    // as DropList never shows an empty list.
    case Qt::Key_Down: listIsDown ? m_list->setCurrentRow((row + 1) % m_list->count()) : showPopup(); return true;
    default: return false;
    }
}

void CFileComboBox::keyPressEvent(QKeyEvent* event) {
    if (!OnKeydown(*event)) QComboBox::keyPressEvent(event);
}

bool CFileComboBox::eventFilter(QObject* watched, QEvent* event) {
    if (watched != m_list) return QComboBox::eventFilter(watched, event);
    if (event->type() == QEvent::MouseButtonPress && !m_list->rect().contains(static_cast<QMouseEvent*>(event)->pos()))
        hidePopup();
    if (event->type() != QEvent::KeyPress) return false;
    keyPressEvent(static_cast<QKeyEvent*>(event));
    return true;
}

void CFileComboBox::focusInEvent(QFocusEvent* event) {
    QComboBox::focusInEvent(event);
    // Already set when the focus returns from the popup; the typed text and its selection then
    // stay as they are.
    if (std::exchange(m_focused, true)) return;
    UpdateDisplayedText();
    lineEdit()->selectAll();
}

void CFileComboBox::focusOutEvent(QFocusEvent* event) {
    // The opening list isn't a departure: going on would replace the typed text with the committed
    // path.
    if (m_list->isVisible()) return;
    QComboBox::focusOutEvent(event);
    if (event->reason() == Qt::PopupFocusReason) return;
    // Cleared before SetCurrent, so that the path is shortened at once.
    m_focused = false;
    SetCurrent(m_committed);
}

void CFileComboBox::resizeEvent(QResizeEvent* event) {
    QComboBox::resizeEvent(event);
    if (!m_focused) UpdateDisplayedText();
}
