/*
 * Keeps the settings as keyed entries in memory, loaded once and written back by Save only if they
 * differ from what was last loaded or written. Getters hand their default to the query, setters
 * change the entries in memory. A single access goes through Lock(), which holds the mutex for one
 * statement; methods that need several accesses hold a guard of their own. The mutex isn't
 * recursive, so Lock() must not be called while such a guard is held.
 */
#include "3dzor/scene/settings/3DPreferences.h"

#include "platform/core/Numbers.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FileSystem.h"

#include <cstring>
#include <numbers>

namespace {

// The keys are part of the file format: a value stored under a changed key is no longer found.
constexpr uint32_t kTexturePaths = "TXTP"_4cc;
constexpr uint32_t kLightWavePaths = "LWVP"_4cc;
constexpr uint32_t kMayaPath = "MAYP"_4cc;
constexpr uint32_t kMayaStamp = "MAYD"_4cc;
constexpr uint32_t kPatchLevel = "PHLV"_4cc;
constexpr uint32_t kSmoothAngle = "SMAG"_4cc;
constexpr uint32_t kSmoothMode = "SMMD"_4cc;
constexpr uint32_t kViewAngle = "VWAG"_4cc;
constexpr uint32_t kViews = "GLSG"_4cc; // a record of its own, in which the common settings have this key too

// Compared only for equality with the stamp stored beside the path. Changing it makes paths stored
// before count as outdated wherever the stamp is checked.
constexpr wchar_t kReleaseStamp[] = L"Jun 30 2015";
constexpr float kDefaultSmoothAngle = 0.54105204f; // 31 degrees
constexpr unsigned kDefaultSmoothMode = 2;         // faces weigh by their area
constexpr float kDefaultViewAngle = 0.5235988f;    // 30 degrees

// Stored as raw bytes, so the order and size of the members are the format: 12 bytes of numbers,
// 64 of matrix and 228 reserved.
struct StoredView { // 304 bytes
    uint32_t isPresent = 1;
    uint32_t viewMode;
    uint32_t pointOfView;
    float matrix[4][4] = {};
    std::byte reserved[228] = {};
};

// Key 0 stands for the common settings. The view is filled only if the result is true.
bool FindView(const CCustomData& preferences, unsigned key, StoredView& view) {
    CCustomData views;
    return preferences.GetCustomData(kViews, views) && views.GetBinary(key ? key : kViews, &view, sizeof view);
}

CString Get3DPreferencesFile(bool createFolder) { return GetUserPreferencesPath(createFolder) + L"3dprefs.prefs"; }

}

C3DPreferences::C3DPreferences() {
    m_data.LoadFromPrefs(Get3DPreferencesFile(false), "3DVW"_4cc, "PREF"_4cc);
    // Equal copies at the start mean that Save writes nothing until a setter changes something,
    // even if loading failed.
    m_saved = m_data;
}

C3DPreferences& C3DPreferences::Get3DPreferences() {
    // The language makes concurrent first calls wait until the constructor is done.
    static C3DPreferences preferences;
    return preferences;
}

bool C3DPreferences::Save() {
    std::lock_guard guard(m_lock);
    if (m_data.IsEqual(m_saved)) return true;
    // A failed write leaves m_saved as it was, so the next Save tries again.
    if (!m_data.SaveToPrefs(Get3DPreferencesFile(true), "3DVW"_4cc, "PREF"_4cc)) return false;
    m_saved = m_data;
    return true;
}

CStringArray C3DPreferences::GetTexturePaths() const { return GetFolders(kTexturePaths); }

void C3DPreferences::SetTexturePaths(const CStringArray& folders) { Lock()->SetStringArray(kTexturePaths, folders); }

CStringArray C3DPreferences::GetLWPaths() const { return GetFolders(kLightWavePaths); }

void C3DPreferences::SetLWPaths(const CStringArray& folders) { Lock()->SetStringArray(kLightWavePaths, folders); }

CStringArray C3DPreferences::GetFolders(unsigned key) const {
    CStringArray folders;
    Lock()->GetStringArray(key, folders);
    return folders;
}

unsigned C3DPreferences::GetUInt(unsigned key, unsigned missing) const {
    unsigned value;
    Lock()->GetUInt(key, value, missing);
    return value;
}

float C3DPreferences::GetFloat(unsigned key, float missing) const {
    float value;
    Lock()->GetFloat(key, value, missing);
    return value;
}

CString C3DPreferences::GetMayaPath(bool& ok, bool checkStamp) const {
    CString stored, stamp;
    {
        // Path and stamp are written as a pair and so are read under one lock, which is released
        // before the files are looked at.
        std::lock_guard guard(m_lock);
        m_data.GetString(kMayaPath, stored);
        m_data.GetString(kMayaStamp, stamp);
    }
    if (checkStamp && stamp != kReleaseStamp) stored.Empty();
    // Programs of others that use the libraries lie elsewhere.
    const CString ofLibraries = fileMakeAbsolutePath(fileStripName(GetLibraryPath()), L"../bin/");
    for (const CString& path :
         {stored, GetApplicationPath(true) + kMayaConverterName, ofLibraries + kMayaConverterName}) {
        // After the last candidate fails, `ok` is still false for the empty result.
        ok = fileIsExecutable(path);
        if (ok) return path;
    }
    return {};
}

void C3DPreferences::StoreMayaPath(const CString& path) {
    std::lock_guard guard(m_lock);
    m_data.SetString(kMayaStamp, kReleaseStamp);
    m_data.SetString(kMayaPath, path);
}

unsigned C3DPreferences::GetPatchLevel() const { return GetUInt(kPatchLevel, 1); }

void C3DPreferences::SetPatchLevel(unsigned level) { Lock()->SetUInt(kPatchLevel, level); }

float C3DPreferences::GetSmoothAngle() const { return GetFloat(kSmoothAngle, kDefaultSmoothAngle); }

void C3DPreferences::SetSmoothAngle(float radians) {
    const double degrees = radians * 180 / std::numbers::pi;
    // The margin lets pi through, which as a float comes out slightly above 180 degrees. NaN fails
    // both comparisons and is ignored.
    if (degrees >= 0 && degrees <= 180.005) Lock()->SetFloat(kSmoothAngle, radians);
}

_NormalSmoothMode C3DPreferences::GetSmoothMode() const {
    return static_cast<_NormalSmoothMode>(GetUInt(kSmoothMode, kDefaultSmoothMode));
}

void C3DPreferences::SetSmoothMode(_NormalSmoothMode mode) {
    if (mode != 0) Lock()->SetUInt(kSmoothMode, mode);
}

float C3DPreferences::GetViewAngle() const { return GetFloat(kViewAngle, kDefaultViewAngle); }

void C3DPreferences::SetViewAngle(float radians) { Lock()->SetFloat(kViewAngle, radians); }

bool C3DPreferences::GetDefaultGLViewSettings(_GlViewSettings& settings, unsigned key) const {
    std::lock_guard guard(m_lock);
    // Reset first, so that the caller has the built-in values when false is returned.
    settings = {};
    StoredView view;
    if (!FindView(m_data, key, view) && !FindView(m_data, 0, view)) return false;
    settings.viewMode = view.viewMode;
    settings.pointOfView = view.pointOfView;
    // The stored matrix counts only for this point of view; otherwise the result keeps its default
    // matrix and the field stays unset.
    if (view.pointOfView == _GlViewSettings::kFromMatrix) {
        settings.fields |= GL_VIEW_MATRIX;
        std::memcpy(settings.matrix.m, view.matrix, sizeof view.matrix);
    }
    return true;
}

bool C3DPreferences::HasDefaultGLViewSettings(unsigned key) const {
    std::lock_guard guard(m_lock);
    StoredView view;
    // Unlike the getter, this doesn't fall back to the common settings.
    return FindView(m_data, key, view) && view.isPresent == 1;
}

void C3DPreferences::SetDefaultGLViewSettings(const _GlViewSettings& settings, unsigned key) {
    std::lock_guard guard(m_lock);
    StoredView view{.viewMode = settings.viewMode, .pointOfView = settings.pointOfView};
    std::memcpy(view.matrix, settings.matrix.m, sizeof view.matrix);
    CCustomData views;
    // The record is fetched, changed and put back as a whole, which keeps the entries of other
    // keys.
    m_data.GetCustomData(kViews, views);
    views.SetBinary(key ? key : kViews, &view, sizeof view);
    m_data.SetCustomData(kViews, views);
}

void C3DPreferences::RemoveDefaultGLViewSettings(unsigned key) {
    std::lock_guard guard(m_lock);
    CCustomData views;
    // Nothing is put back when there was no entry to remove.
    if (m_data.GetCustomData(kViews, views) && views.RemoveCustom(key ? key : kViews))
        m_data.SetCustomData(kViews, views);
}

bool C3DPreferences::GetBinaryData(unsigned key, void* buffer, unsigned size) const {
    return Lock()->GetBinary(key, buffer, size);
}

void C3DPreferences::SetBinaryData(unsigned key, const void* buffer, unsigned size) {
    Lock()->SetBinary(key, buffer, size);
}
