#pragma once

#include "3dzor/scene/exchange/BridgeIo.h"

/// In a scene node's data: that its points have taken in transformations or lie apart from a pivot.
inline constexpr uint32_t kMayaPlacement = "MYPL"_4cc;

/// Maya files, through the converter program, which is started when it is first needed.
class CMayaIo : public CBridgeIo {
public:
    explicit CMayaIo(CFileIo& io);

    void LoadDefaultOptions(CSceneImportOptions& options) override;
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    CStringArray GetCompanionFiles(const CString& fileName) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;

    /// Makes sure that a converter runs. Where none can be started the user is asked for it, until that has failed
    /// once.
    bool InitMayaLibrary();
    /// Starts that program and waits for its window.
    bool ExecutePlugin(const CString& path);
    /// Tells the user why that converter cannot be used.
    static void ShowMayaInfo(const CString& path);

private:
    bool Connect(CIoOptions& options) override;
    bool Send(CDynExWindow* sender, uint32_t kind, std::span<const std::byte> data, CExchangeReply& reply) override;
};
