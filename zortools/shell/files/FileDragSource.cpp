/*
 * Packs file paths as URIs for a drag or the clipboard, and reads such data back. Setting the
 * files makes the data object, so it comes first; the preferred effect is then added to it. The
 * drag or the clipboard takes the object over, after which the files must be set again.
 */
#include "zortools/shell/files/FileDragSource.h"

#include "platform/ui/Pictures.h"
#include "zortools/shell/files/Gio.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QClipboard>
#include <QDrag>
#include <QGuiApplication>
#include <QPainter>

namespace {

constexpr char kFileList[] = "text/uri-list";
constexpr char kVerbAndFiles[] = "x-special/gnome-copied-files", kIsCut[] = "application/x-kde-cutselection";

QPixmap MakeDragPicture(bool several, double scale) {
    constexpr unsigned kOneFile = 5002, kSeveralFiles = 5003;
    const unsigned id = several ? kSeveralFiles : kOneFile;
    // Painted in device pixels, with the ratio set last, or the painter would scale as well: 32
    // units at a scale of 2 are 64 pixels, shown as 32.
    QPixmap picture(GetPictureSize(id) * scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setOpacity(0.75);
    painter.drawImage(0, 0, RenderPicture(id, picture.size()));
    painter.end();
    picture.setDevicePixelRatio(scale);
    return picture;
}

}

bool CCustomOleDataSource::InitFilesDrop(const CStringArray& files) {
    // Former data goes even when there are no files, so that a later call cannot offer it.
    m_data = nullptr;
    if (files.empty()) return false;
    QByteArray list;
    for (const CString& file : files) list += (TakeText(g_file_get_uri(ToGFile(file).get())) + "\r\n").c_str();
    m_data = std::make_unique<QMimeData>();
    m_data->setData(kFileList, list);
    return true;
}

void CCustomOleDataSource::InitPrefDropEffect(Qt::DropAction effect) {
    if (!m_data) return;
    const bool isCut = effect == Qt::MoveAction;
    // Two files become "cut" and two URIs, each on its own line; the list's carriage returns and
    // its last line end have to go.
    m_data->setData(kVerbAndFiles, (isCut ? "cut\n" : "copy\n") + m_data->data(kFileList).trimmed().replace('\r', ""));
    m_data->setData(kIsCut, isCut ? "1" : "0");
}

void CCustomOleDataSource::SetClipboard() {
    if (m_data) QGuiApplication::clipboard()->setMimeData(m_data.release());
}

Qt::DropAction CCustomOleDataSource::DoFilesDrop(const CStringArray& files, CWnd* window,
                                                 Qt::DropActions allowedEffects) {
    if (!InitFilesDrop(files)) return Qt::IgnoreAction;
    auto* const drag = new QDrag(window); // Qt deletes it when the target has done with it
    drag->setMimeData(m_data.release());
    const QPixmap picture = MakeDragPicture(files.size() > 1, window->devicePixelRatioF());
    drag->setPixmap(picture);
    drag->setHotSpot(QRectF({}, picture.deviceIndependentSize()).center().toPoint());
    return drag->exec(allowedEffects);
}

int GetFilesFromHDrop(const QMimeData* data, CStringArray& files, Qt::DropAction& effect) {
    files = data ? CCustomFrameWnd::GetLocalFiles(*data) : CStringArray();
    // Either format is enough for a cut. The test for files comes first, as it also rules out null
    // data.
    const bool isCut = !files.empty() && (data->data(kVerbAndFiles).startsWith("cut") || data->data(kIsCut) == "1");
    effect = isCut ? Qt::MoveAction : Qt::CopyAction;
    return int(files.size());
}
