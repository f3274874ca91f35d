/*
 * Asks the desktop about files: GIO for types and icon names, Qt for the theme, the standard
 * folders and the style, and the thumbnail cache for pictures. A path leads to a content type,
 * that to a list of icon names, and that to an icon, with built-in pictures as the last resort.
 * Thumbnails are found by a name computed from the file's URI and count only while their recorded
 * time fits the file. The functions can be called in any order.
 */
#include "zortools/shell/files/ShellInfo.h"

#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/shell/files/Gio.h"

#include <QApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QStandardPaths>
#include <QStyle>

#include <sys/stat.h>

namespace {

constexpr unsigned kFolderPicture = 5004, kFilePicture = 5005;

std::string GetContentType(const CString& path) { return GuessContentType(path, fileIsDirectory(path, false)); }

/// Where the desktop's cache keeps the file's thumbnails, the largest first.
QStringList GetThumbnailFiles(const CString& path) {
    // The cache names a thumbnail after the MD5 of the file's URI, in hex. The URI must be
    // spelled, escapes included, as the program that made the thumbnail spelled it, or the names
    // differ.
    const QByteArray uri = QByteArray::fromStdString(TakeText(g_file_get_uri(ToGFile(path).get())));
    const QString name = QCryptographicHash::hash(uri, QCryptographicHash::Md5).toHex() + ".png";
    QStringList files;
    for (const char* size : {"xx-large", "x-large", "large", "normal"})
        files +=
            QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/thumbnails/" + size + '/' + name;
    return files;
}

}

QIcon ShellGetIcon(const CString& path) {
    if (path.IsEmpty()) return {};
    // The picture serves where the theme has no icon of that name, and where there is no name at
    // all.
    return QIcon::fromTheme(ToQString(ShellGetIconLocation(path)),
                            LoadPicture(fileIsDirectory(path, false) ? kFolderPicture : kFilePicture));
}

CString ShellGetIconLocation(const CString& path) {
    if (path.IsEmpty()) return {};
    const GioPtr<GIcon> icon(g_content_type_get_icon(GetContentType(path).c_str()));
    // Other kinds of icon have no name to look up in a theme.
    if (!G_IS_THEMED_ICON(icon.get())) return {};
    const char* const* const names = g_themed_icon_get_names(G_THEMED_ICON(icon.get()));
    // The names run from the special to the general and end with a null. If the theme has none of
    // them the first is returned, and ShellGetIcon then falls back on its own picture.
    for (const char* const* name = names; *name; name++)
        if (QIcon::hasThemeIcon(*name)) return FromUtf8(*name);
    return FromUtf8(names[0]);
}

QSize ShellGetIconSize(bool small) {
    // Measured at the first call and then kept, so the application object must exist by then. The
    // flag is the index: false gives the large side, true the small one.
    static const int sides[] = {QApplication::style()->pixelMetric(QStyle::PM_LargeIconSize),
                                QApplication::style()->pixelMetric(QStyle::PM_SmallIconSize)};
    return {sides[small], sides[small]};
}

CString ShellGetType(const CString& path) {
    if (path.IsEmpty()) return {};
    return FromUtf8(TakeText(g_content_type_get_description(GetContentType(path).c_str())));
}

CString GetWindowsSpecialFolder(int folder) {
    QString path;
    switch (folder) {
    case CSIDL_PERSONAL: path = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation); break;
    case CSIDL_DESKTOPDIRECTORY: path = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation); break;
    case CSIDL_APPDATA: path = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation); break;
    case CSIDL_PROFILE: path = QDir::homePath(); break;
    }
    CString found = FromQString(path);
    fileSlashTerminate(found);
    // A standard folder may be configured without having been made.
    return fileDirectoryExists(found) ? found : CString();
}

bool ShellLaunchAssociationDialog(bool checkOnly) {
    const QStringList commands[] = {{"kcmshell5", "filetypes"},
                                    {"xfce4-mime-settings"},
                                    {"lxqt-config-file-associations"},
                                    {"gnome-control-center", "applications"}};
    // The first program that is installed decides, even if it then fails to start. With checkOnly
    // the || stops before anything is started.
    for (const QStringList& command : commands)
        if (const QString program = QStandardPaths::findExecutable(command[0]); !program.isEmpty())
            return checkOnly || QProcess::startDetached(program, command.mid(1));
    return false;
}

bool ShellRefreshExplorerThumbnail(const CString& path) {
    if (path.IsEmpty()) return false;
    bool areGone = true;
    // The &= does not stop at a failure, so the remaining sizes are still tried. A thumbnail that
    // isn't there counts as gone.
    for (const QString& file : GetThumbnailFiles(path)) areGone &= !QFile::exists(file) || QFile::remove(file);
    return areGone;
}

QImage ShellExtractThumbnail(const CString& path, QSize size) {
    struct stat status;
    if (stat(ToUtf8(path).c_str(), &status) != 0) return {};
    // A thumbnail carries its file's time of change in whole seconds; another time means that it
    // is out of date, and the next size is tried. A missing one loads as a null picture without
    // that text, so it can't match. Fitted into 100 x 100, a picture of 256 x 192 becomes 100 x
    // 75.
    for (const QString& file : GetThumbnailFiles(path))
        if (const QImage picture(file); picture.text("Thumb::MTime") == QString::number(status.st_mtime))
            return picture.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    return {};
}
