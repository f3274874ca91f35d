#pragma once

#include "platform/core/Array.h"

/// Where a batch run takes its files from and where their results go.
class BatchInfo {
public:
    enum Source { SELECTED_FILES, FOLDER_OR_ALBUM, FOLDER };
    enum Destination {
        SOURCE_FOLDER, ///< beside each file
        SUB_FOLDER,    ///< in a folder named from each file's own
        ONE_FOLDER,    ///< absolute, or named from the source folder
    };

    BatchInfo();

    int m_source = FOLDER_OR_ALBUM;
    int m_destination = ONE_FOLDER;
    CString m_srcFolder;
    CString m_dstFolder; ///< as the user entered it
    bool m_recreateTree = true;
    bool m_recurse = true;

    void SetSelFiles(const CStringArray& files) { m_selected = Files(files); }
    void SetAlbumFiles(const CStringArray& files, const CString& name);
    const CStringArray& GetSelFiles() const { return m_selected.files; }
    const CStringArray& GetAlbumFiles() const { return m_album.files; }
    bool IsAlbum() const { return m_isAlbum; }

    /// Whether files in subfolders belong to the run, and whether the results lie in the same subfolders. `force`
    /// answers as if the user had chosen so.
    bool CanRecurseFolder(bool force = false) const { return (m_recurse || force) && IsFolderMode(); }
    bool CanRecreateFolderTree(bool force = false) const;

    /// The folder for the results of one file, ending with "/"; without a file, of the run as a whole.
    CString GetDstFolder(const CString& sourceFile = {}) const;
    bool CreateDstFolder(const CString& sourceFile) const;
    /// Whether the destination entered can be used; tells the user why not.
    bool CheckDstFolder(bool showMessages) const;
    /// A sentence on where the results will be, with "<b>" markup.
    CString GetInformation() const;

private:
    struct Files {
        explicit Files(const CStringArray& list = {});
        CStringArray files;
        bool inOneFolder;
    };
    bool IsFolderMode() const { return m_source == FOLDER || (m_source == FOLDER_OR_ALBUM && !m_isAlbum); }
    bool IsDstValid(bool silent) const;
    CString GetSrcFolder(bool& sameFolder, const CString& file = {}) const;

    Files m_selected, m_album;
    CString m_albumName;
    bool m_isAlbum = false;
};
