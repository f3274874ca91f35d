#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

/// Edits the `C3DPreferences` that decide how 3D files are read. OK saves them.
class C3DPreferencesDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned {
        kTextureFolders = 100,
        kAddTextureFolder,
        kObjectFolders,
        kAddObjectFolder,
        kPatchLevel,
        kSmoothAngle,
        kSmoothMode,
        kMayaPath,
        kBrowseMaya,
    };

    explicit C3DPreferencesDlg(CWnd* parent = nullptr) : CZorDialog(nullptr, parent) {}

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void InitData(CCustomData&) override;
    void ExchangeData() override;
    void SaveData(CCustomData&) override;

private:
    void AddFolders(Control list);

    CString m_textureFolders, m_objectFolders, m_mayaPath;
    unsigned m_patchLevel = 0;
    float m_smoothAngle = 0; // degrees
    int m_smoothMode = 0;    // the row in the list
};
