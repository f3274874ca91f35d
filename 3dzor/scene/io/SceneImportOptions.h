#pragma once

#include "3dzor/mesh/math/AxisSwap.h"
#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/records/CustomData.h"

/// What C3DScene::CheckoutImport does with a scene that was just read.
enum IMPORT_FLAGS : unsigned {
    IMPORT_TRIANGULATE = 0x1,
    IMPORT_WELD = 0x2, ///< merges points at the same place; a format's need, never stored with the user's options
    IMPORT_MERGE_COPLANAR = 0x4,
    IMPORT_UNIFY_NORMALS = 0x8,
    IMPORT_CONCATENATE = 0x10,             ///< one object, named after the file
    IMPORT_CONCATENATE_BY_MATERIAL = 0x20, ///< one object for each material
    IMPORT_GLOBAL_COORDINATES = 0x40,
    IMPORT_CLEAN_GROUPS = 0x80,
    IMPORT_GENERATE_UV = 0x100,         ///< stored texture coordinates in place of the materials' projections
    IMPORT_KEEP_FOR_UPDATE = 0x1000000, ///< the parser keeps its file with the scene, for EXPORT_UPDATE
    IMPORT_NO_CHECK = 0x2000000,        ///< hands the scene on as it was read, for callers that trust its source
    /// No channel for what the mesh says as well: normals that are those of the faces, one colour for all faces.
    IMPORT_NO_REDUNDANT_CHANNELS = 0x4000000,
};

/// What a caller chooses for a read as well as for a save.
///
/// In LoadDefaultOptions or SaveDefaultOptions a parser sets the bits its format always needs (m_forcedFlags) and those
/// it proposes as long as the user has stored no options for the format (m_defaultFlags).
class CSceneSettings {
public:
    explicit CSceneSettings(unsigned flags) : m_flags(flags) {}

    CCustomData& GetData() { return m_data; }
    const CCustomData& GetData() const { return m_data; }

    unsigned m_flags;
    int m_swap = 0; ///< axis-swap code applied after reading or before writing
    _UP_AXIS_MODE m_upAxis = UP_AXIS_KEEP;
    unsigned m_forcedFlags = 0;
    unsigned m_defaultFlags = 0;

protected:
    CCustomData m_data;
};

class CSceneImportSettings : public CSceneSettings {
public:
    using CSceneSettings::CSceneSettings;

    /// Takes over a stored record, and the flags in it.
    void InitFromData(const CCustomData& data);
    /// Writes the flags into the record, for storing.
    CCustomData& SaveToData();
};

/// Travels from C3DIo through the parser to the check of the scene that was read. It serves one file after another:
/// C3DIo empties the log before each, and afterwards the settings are the caller's again.
class CSceneImportOptions : public CIoOptions, public CSceneImportSettings {
public:
    explicit CSceneImportOptions(unsigned flags = 0) : CIoOptions(true), CSceneImportSettings(flags) {}
};

/// Gives settings back what they were, at the latest when it ends.
template <class Settings> class CSettingsKeeper {
public:
    explicit CSettingsKeeper(Settings& settings) : m_settings(settings), m_kept(settings) {}
    ~CSettingsKeeper() { Restore(); }
    CSettingsKeeper(const CSettingsKeeper&) = delete;
    CSettingsKeeper& operator=(const CSettingsKeeper&) = delete;

    void Restore() const { m_settings = m_kept; }

private:
    Settings& m_settings;
    const Settings m_kept;
};
