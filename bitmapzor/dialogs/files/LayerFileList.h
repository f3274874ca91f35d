#pragma once

#include "zortools/foundation/filetypes/DocumentFileList.h"

class Bitmap;

/// A file of pictures, or one layer or frame of it.
class LayerFileInfo : public DocumentFileInfo {
public:
    static constexpr int kAny = -1;

    explicit LayerFileInfo(const CString& path, int layer = kAny, int frame = kAny)
        : DocumentFileInfo(CFileNameSpec(path, 0)), m_layer(layer), m_frame(frame) {}

    int GetLayerIndex() const { return m_layer; }
    int GetFrameIndex() const { return m_frame; }

private:
    int m_layer, m_frame;
};

/// The files that a window of pictures steps through; its documents are CLayerBitmap. Several threads may read through
/// it. What it hands out stays in its cache, and goes when others are read: only GetFileBitmap gives a copy.
class CLayerFileList : public CDocumentFileList {
public:
    /// Neither a wait cursor nor a message.
    static constexpr unsigned kReadQuietly = 0x1;

    ~CLayerFileList() override { RemoveAll(); }

    /// Null for a file that is not listed or cannot be read.
    const CLayerBitmap* LoadLayerBitmap(unsigned index, unsigned flags, CWnd* parent);
    const CLayerBitmap* LoadLayerBitmap(const CFileNameSpec& file, unsigned flags, CWnd* parent);
    /// The layer that the entry names, or the one to show; always read quietly. Null also when the file lacks that
    /// layer or frame.
    const Bitmap* LoadBitmap(unsigned index);
    const Bitmap* LoadBitmap(const CFileNameSpec& file) { return LoadBitmap(GetFileIndex(file)); }

protected:
    std::unique_ptr<DocumentFileInfo> GetDocumentFileInfo(const CFileNameSpec& file) const override;
    void DeleteDocument(void* document) override;
    const void* ReadDocument(const DocumentFileInfo& file, unsigned flags, CWnd* parent) override;
    /// In its full size.
    CLayerBitmap* GetDocumentBitmap(const DocumentFileInfo& file, int width, int height, unsigned flags,
                                    CWnd* parent) override;
};
