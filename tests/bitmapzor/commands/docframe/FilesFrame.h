#pragma once

#include "bitmapzor/commands/docframe/DocumentFrameWnd.h"

/// A document frame whose documents are the names of their files. A file named "bad" cannot be read.
class CFilesFrame : public CDocumentFrameWnd {
    Q_OBJECT
public:
    explicit CFilesFrame(unsigned mode = 0);
    ~CFilesFrame() override { DestroyWindow(); }

    unsigned Open(const wchar_t* name, unsigned flags = 0) { return OpenFile({name, 0}, flags); }
    /// The open files, with the current one in brackets.
    std::string Files() const;
    CommandResult AskForSave(bool, bool) override;

    CommandResult answer = COMMAND_DONE;
    int questions = 0, loads = 0;

protected:
    CDocumentFileList* CreateDocumentList() override;
    bool LoadCurrentFile(const CFileNameSpec& file) override;
    bool OnSetEmptyFile() override { return true; }
};
