#pragma once

#include "platform/core/Array.h"
#include "platform/core/Wnd.h"

#include <QMimeData>

#include <memory>

/// Files on their way to another window, by a drag or the clipboard.
class CCustomOleDataSource {
public:
    /// False without files.
    bool InitFilesDrop(const CStringArray& files);
    /// After the files: whether they are cut or copied, in the words of the common file managers.
    void InitPrefDropEffect(Qt::DropAction effect);
    void SetClipboard();

    /// Drags the files under a picture of one or of several. Returns what the target did with them.
    Qt::DropAction DoFilesDrop(const CStringArray& files, CWnd* window, Qt::DropActions allowedEffects);

private:
    std::unique_ptr<QMimeData> m_data;
};

/// The files that the data names, and the effect that it prefers: a copy, unless they were cut. Returns their number.
int GetFilesFromHDrop(const QMimeData* data, CStringArray& files, Qt::DropAction& effect);
