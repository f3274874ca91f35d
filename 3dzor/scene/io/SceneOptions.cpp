/*
 * Carries import and export settings in and out of custom data. Reading takes the data over and
 * masks the flags it finds; saving masks them again and writes them back into the same data, which
 * the caller gets by reference.
 */
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/Scene.h"

namespace {
constexpr unsigned kStoredExportFlags = 0xFF7ADD80; // what belongs to one save only is not stored
constexpr const wchar_t* kTextureFolder = L"./Textures/";
}

void CSceneImportSettings::InitFromData(const CCustomData& data) {
    m_data = data;
    m_data.GetUInt("FLAG"_4cc, m_flags);
    m_flags &= ~IMPORT_WELD;
}

CCustomData& CSceneImportSettings::SaveToData() {
    m_data.SetUInt("FLAG"_4cc, m_flags & ~IMPORT_WELD);
    return m_data;
}

CSceneExportOptions::~CSceneExportOptions() { C3DScene::ReleaseExport(*this); }

bool CSceneExportOptions::Delete() {
    delete this;
    return true;
}

// Bit n stands for maps of type n, as MoveTextures tests it, so at first only diffuse pictures are
// named.
CSceneExportSettings::CSceneExportSettings(unsigned flags) : CSceneSettings(flags), m_namedPictures(1 << MAP_DIFFUSE) {}

void CSceneExportSettings::InitFromData(const CCustomData& data) {
    m_data = data;
    m_data.GetUInt("FLAG"_4cc, m_flags);
    m_flags &= kStoredExportFlags;
    m_data.GetString("TXPT"_4cc, m_textureFolder, kTextureFolder);
}

CCustomData& CSceneExportSettings::SaveToData() {
    m_data.SetUInt("FLAG"_4cc, m_flags & kStoredExportFlags);
    m_data.SetString("TXPT"_4cc, m_textureFolder);
    return m_data;
}
