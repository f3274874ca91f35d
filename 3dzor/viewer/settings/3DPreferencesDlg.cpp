/*
 * Lets the user edit the 3D preferences. InitData turns them into the form that the controls show,
 * ExchangeData ties each member to its control, and SaveData converts them back and stores them.
 * Folder lists become text with one folder a line, angles are in degrees here but in radians in
 * the preferences, and the smoothing mode counts from NORMAL_SMOOTH_UNWEIGHT. A change to one
 * conversion needs its counterpart changed too.
 */
#include "3dzor/viewer/settings/3DPreferencesDlg.h"

#include "3dzor/mesh/channels/NormalContribution.h"
#include "3dzor/scene/objects/Patch.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "3dzor/viewer/settings/Texts.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/tree/SelectFolderDlg.h"
#include "zortools/ui/controls/FileDialogs.h"

#include <numbers>

namespace {

constexpr float kDegree = std::numbers::pi_v<float> / 180;

CString ToLines(const CStringArray& folders) {
    CString lines;
    // Each folder ends its line, so the text closes with an empty one, which FromLines skips.
    for (const CString& folder : folders) lines += folder + L"\n";
    return lines;
}

CStringArray FromLines(const CString& lines) {
    CStringArray folders;
    for (const QString& line : ToQString(lines).split('\n'))
        if (!line.trimmed().isEmpty()) folders.Add(ExpandHome(FromQString(line.trimmed())));
    return folders;
}

}

void C3DPreferencesDlg::BuildDialog(CDialogBuilder& b) {
    const auto addList = [&](unsigned text, Control list, Control button) {
        b.Row().Label(text);
        b.Row().MultiLineEdit(list, 3).MinSize(60);
        // The handler runs after this lambda has returned, so it holds its own copy of the list's
        // id.
        b.Row().Gap().Button(button, TEXT_ADD_FOLDER, [this, list] { AddFolders(list); });
    };
    b.Title(TEXT_PREFERENCES_TITLE);
    addList(TEXT_TEXTURE_FOLDERS, kTextureFolders, kAddTextureFolder);
    addList(TEXT_OBJECT_FOLDERS, kObjectFolders, kAddObjectFolder);
    b.Row(TEXT_PATCH_LEVEL).Number(kPatchLevel).Spin();
    b.Row(TEXT_SMOOTH_ANGLE).Number(kSmoothAngle);
    b.Row(TEXT_SMOOTH_MODE).Combo(kSmoothMode, TEXT_SMOOTH_MODES);
    b.Row(TEXT_MAYA_PATH).Edit(kMayaPath).Button(kBrowseMaya, TEXT_BROWSE_MAYA, [this] {
        CString program = GetText(kMayaPath);
        // The box keeps its text unless a program is chosen.
        if (fileOpenProgram(this, program, LoadStringW(TEXT_PREFERENCES_TITLE))) SetText(kMayaPath, program);
    });
    b.OkCancel();
}

void C3DPreferencesDlg::AddFolders(Control list) {
    CSelectFolderDlg browser(this, SELECTFOLDER_SUBFOLDERS);
    // Read from the control and not from the member, so that lines typed since the dialog opened
    // are kept. The last of them is where browsing starts.
    CStringArray folders = FromLines(GetText(list)), chosen;
    if (!folders.IsEmpty()) browser.SetFolder(folders.back());
    // Cancelling or choosing nothing leaves the text as it was typed, blank lines included.
    if (browser.DoModal() != IDOK || browser.GetFolders(chosen) == 0) return;
    std::ranges::reverse(chosen); // the chosen one came last
    folders.Append(chosen);
    SetText(list, ToLines(folders));
}

void C3DPreferencesDlg::InitData(CCustomData&) {
    const C3DPreferences& preferences = C3DPreferences::Get3DPreferences();
    m_textureFolders = ToLines(preferences.GetTexturePaths());
    m_objectFolders = ToLines(preferences.GetLWPaths());
    m_patchLevel = preferences.GetPatchLevel();
    m_smoothAngle = preferences.GetSmoothAngle() / kDegree;
    // Makes the first mode 0, as the combo box counts; SaveData adds the same offset again.
    m_smoothMode = int(preferences.GetSmoothMode()) - int(NORMAL_SMOOTH_UNWEIGHT);
    bool isThere;
    m_mayaPath = preferences.GetMayaPath(isThere, false);
}

void C3DPreferencesDlg::ExchangeData() {
    ExchangeString(kTextureFolders, m_textureFolders);
    ExchangeString(kObjectFolders, m_objectFolders);
    // The upper limit is the patch's own, so the dialog follows when that changes.
    ExchangeUInt(kPatchLevel, m_patchLevel, MSG_DEFAULT, 0, BOUND_REFUSE, C3DPatch::kHighestLevel, BOUND_CLAMP);
    ExchangeFloat(kSmoothAngle, m_smoothAngle, 1, MSG_DEFAULT, 0, BOUND_REFUSE, 180, BOUND_CLAMP);
    ExchangeInt(kSmoothMode, m_smoothMode);
    ExchangeString(kMayaPath, m_mayaPath);
}

void C3DPreferencesDlg::SaveData(CCustomData&) {
    C3DPreferences& preferences = C3DPreferences::Get3DPreferences();
    preferences.SetTexturePaths(FromLines(m_textureFolders));
    preferences.SetLWPaths(FromLines(m_objectFolders));
    preferences.SetPatchLevel(m_patchLevel);
    // Undoes the division in InitData: 180 in the box is stored as π.
    preferences.SetSmoothAngle(m_smoothAngle * kDegree);
    preferences.SetSmoothMode(_NormalSmoothMode(m_smoothMode + int(NORMAL_SMOOTH_UNWEIGHT)));
    preferences.SetMayaPath(ExpandHome(m_mayaPath), m_mayaPath.IsEmpty(), false); // without one, ours is taken
    preferences.Save();
}
