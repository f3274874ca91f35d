#pragma once

#include "3dzor/scene/io/SaveLosses.h"
#include "3dzor/scene/io/SceneImportOptions.h"
#include "zortools/foundation/text/Units.h"

#include <functional>

class C3DScene;

/// What C3DScene::InitExport does to the scene that a writer receives. The caller's scene stays as it is.
enum EXPORT_FLAGS : unsigned {
    EXPORT_REMOVE_GROUPS = 0x1,
    EXPORT_REMOVE_CURVES = 0x2,
    EXPORT_REMOVE_PATCHES = 0x4,
    EXPORT_REMOVE_POLYGONS = 0x8,
    EXPORT_REMOVE_UV = 0x10,
    EXPORT_REMOVE_VERTEX_COLORS = 0x20,
    EXPORT_REMOVE_NORMALS = 0x40,
    EXPORT_HIDDEN_OBJECTS = 0x100,
    EXPORT_CLEAN_GROUPS = 0x200, ///< set by the preparation itself when it removed an object
    EXPORT_TRIANGULATE = 0x400,
    EXPORT_QUADRANGULATE = 0x800, ///< cuts faces of more than four corners
    EXPORT_DISCONNECT_SEAMS = 0x1000,
    EXPORT_CONCATENATE = 0x2000,          ///< one object, named after the file
    EXPORT_SUBDIVIDE_PATCHES = 0x4000,    ///< patches become smooth polygon objects
    EXPORT_UNSUBDIVIDED_PATCHES = 0x8000, ///< patches become polygon objects of their control mesh
    EXPORT_UNIQUE_NAMES = 0x10000,
    EXPORT_GENERATE_UV = 0x20000,
    EXPORT_GLOBAL_CHANNELS = 0x40000, ///< one UV channel for all materials of an object
    EXPORT_GLOBAL_COORDINATES = 0x80000,
    EXPORT_MOVE_TEXTURES = 0x100000,   ///< copies texture files to the texture folder
    EXPORT_RENAME_TEXTURES = 0x200000, ///< kept for stored options: a copy never replaces another file
    EXPORT_KEEP_MATERIALS = 0x400000,  ///< unused materials too
    EXPORT_KEEP_BACK_MATERIALS = 0x800000,
    EXPORT_GROUP_CHILDREN = 0x1000000, ///< a group of its own for each child of a geometry node
    EXPORT_IN_PLACE = 0x40000000,      ///< prepares the caller's scene itself
    EXPORT_UPDATE = 0x80000000,        ///< rewrites the file the scene came from, where the format can
};

/// What only a file that is written anew can give.
constexpr unsigned kExportsOfNewFiles =
    EXPORT_GLOBAL_COORDINATES | EXPORT_CONCATENATE | EXPORT_REMOVE_GROUPS | EXPORT_REMOVE_CURVES;

/// How a format limits names.
enum NAME_RULE : unsigned {
    NAME_RULE_LENGTH = 0x00FFFFFF, ///< these bits hold the length of the longest name; 0: any
    NAME_RULE_NO_SPACES = 0x01000000,
    NAME_RULE_NOT_EMPTY = 0x02000000,
    NAME_RULE_IDENTIFIER = 0x04000000, ///< only ASCII letters, digits and underscores
};

/// SaveDefaultOptions also states the limits of the format here.
class CSceneExportSettings : public CSceneSettings {
public:
    explicit CSceneExportSettings(unsigned flags);

    /// Takes over a stored record, with the flags and the texture folder in it.
    void InitFromData(const CCustomData& data);
    /// Writes the flags and the texture folder into the record, for storing.
    CCustomData& SaveToData();
    /// Whether the file would show hidden objects, if it has them.
    bool ShowsHidden() const { return m_cannotHide || (m_flags | m_forcedFlags) & EXPORT_CONCATENATE; }

    unsigned m_lockedFlags = 0; ///< those that the user sees, but can't change
    unsigned m_format = 0;      ///< class of the file's format; 0 leaves the scene lying as it does
    _UNIT_MODE m_unit{};        ///< length unit of the file; 0 keeps the scene's
    int m_maxPoints = -1;       ///< for each object; -1: any number
    int m_maxFaces = -1;
    unsigned m_objectNameRule = 0; ///< NAME_RULE
    unsigned m_materialNameRule = 0;
    unsigned m_textureNameLength = 0; ///< longest texture file name in the low 24 bits; 0: any
    CString m_textureFolder;          ///< relative to the written file
    unsigned m_extrasFormat = 0;      ///< the writer keeps the CMaterialExtras of this format class
    /// A bit for each MapType whose picture the writer names, and bit 0 if it names one of its own for the alpha.
    unsigned m_namedPictures;
    /// Called for each file that a writer is going to put beside the one it was given: makes the name its own, or
    /// returns false, and it has to choose another one.
    std::function<bool(const CString& path)> m_claimName;
    /// The writer stores scale, offset and rotation of textures; else the preparation works them into the coordinates,
    /// but for materials with extras that the writer keeps.
    bool m_keepsTextureTransforms = false;
    bool m_keepsSubdivision = false; ///< the writer says which faces are shown smoother
    bool m_keepsWeights = false;
    bool m_cannotHide = false; ///< the format has no place to say that an object is hidden
    /// The writer adds `GetNodePlace` to the points of each node, or stores it beside them, without any rounding.
    bool m_addsFarOrigin = false;
    bool m_texturesBesideFile = false;
    bool m_replacesChangedFile = false; ///< the user gave up what another program has saved in the scene's file
    bool m_keepsSceneName = false;      ///< the scene does not take the written file's name
    CString m_trialFolder; ///< unless empty, the file goes there, and the log says what the true save would lose
};

/// Travels from C3DIo through the preparation of the scene to the writer. It serves one file after another: C3DIo
/// empties the log before each, and afterwards the settings are the caller's again.
class CSceneExportOptions : public CIoOptions, public CSceneExportSettings {
public:
    explicit CSceneExportOptions(unsigned flags = 0) : CIoOptions(false), CSceneExportSettings(flags) {}
    ~CSceneExportOptions();
    CSceneExportOptions(const CSceneExportOptions&) = delete;
    CSceneExportOptions& operator=(const CSceneExportOptions&) = delete;

    static CSceneExportOptions* Create(unsigned flags = 0) { return new CSceneExportOptions(flags); }
    bool Delete();

    C3DScene* m_exportCopy = nullptr; ///< owned, from C3DScene::InitExport to ReleaseExport
    CString m_fileName;               ///< full name of the file being written
    CSaveLosses m_losses;             ///< of this save
    bool m_exceedsLimits = false;     ///< set by the preparation: an object is larger than the format can hold
    int64_t m_writtenFaces = 0;       ///< of the scene as it was given to the writer
    int64_t m_writtenPoints = 0;
    bool m_joinedObjects = false; ///< the file holds them as one mesh
    bool m_keepsFile =
        false; ///< set by the writer: what would be written anew stays as it is, since nothing has changed
};
