#pragma once

#include "platform/core/Text.h"

#include <QIcon>
#include <QImage>

// What the desktop knows of files. Types go by the name, so the file need not exist.

/// The theme's icon, or one of our own; null for an empty path.
QIcon ShellGetIcon(const CString& path);
/// The icon's name in the theme.
CString ShellGetIconLocation(const CString& path);
QSize ShellGetIconSize(bool small);
/// For the user; empty for an empty path.
CString ShellGetType(const CString& path);

enum SpecialFolder { CSIDL_PERSONAL = 5, CSIDL_DESKTOPDIRECTORY = 16, CSIDL_APPDATA = 26, CSIDL_PROFILE = 40 };
/// Ends with "/"; empty when there is no such folder.
CString GetWindowsSpecialFolder(int folder);

/// Opens the desktop's window that says which program opens which files, or only tells whether it has one.
bool ShellLaunchAssociationDialog(bool checkOnly);

/// Makes file managers draw the thumbnails of a file anew.
bool ShellRefreshExplorerThumbnail(const CString& path);
/// The thumbnail that a file manager made of the file as it is, fitted into the size; null without one.
QImage ShellExtractThumbnail(const CString& path, QSize size);
