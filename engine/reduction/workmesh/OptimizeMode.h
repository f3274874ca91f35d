#pragma once

/// What a reduction protects and how it judges contractions: bits of an engine object's mode word.
///
/// Each kind of feature has a keep bit and two stronger levels. Kept features attract their neighbours instead of
/// following them, and hold their course; the points of protected ones never leave the line's chords; excluded ones do
/// not move at all. Borders have no keep
/// bit: one of the three border values is always chosen.
enum OPTIMIZE_MODE : unsigned {
    OPTIMIZE_FREEZE_SELECTION = 0x1,
    OPTIMIZE_FREEZE_INVERT_SELECTION = 0x2,
    OPTIMIZE_CRUNCH_BORDERS = 0x10,
    OPTIMIZE_PROTECT_BORDERS = 0x20,
    OPTIMIZE_EXCLUDE_BORDERS = 0x40,
    OPTIMIZE_KEEP_MATERIALS = 0x80,
    OPTIMIZE_PROTECT_MATERIALS = 0x100,
    OPTIMIZE_EXCLUDE_MATERIALS = 0x200,
    OPTIMIZE_KEEP_UV = 0x400,
    OPTIMIZE_PROTECT_UV = 0x800,
    OPTIMIZE_EXCLUDE_UV = 0x1000,
    OPTIMIZE_KEEP_VC = 0x2000,
    OPTIMIZE_PROTECT_VC = 0x4000,
    OPTIMIZE_EXCLUDE_VC = 0x8000,
    OPTIMIZE_KEEP_NORMALS = 0x10000,
    OPTIMIZE_PROTECT_NORMALS = 0x20000,
    OPTIMIZE_EXCLUDE_NORMALS = 0x40000,
    OPTIMIZE_SYMETRY_XY = 0x80000,
    OPTIMIZE_SYMETRY_XZ = 0x100000,
    OPTIMIZE_SYMETRY_YZ = 0x200000,
    OPTIMIZE_COMPACT_FACES = 0x400000, ///< refuse contractions that make faces too thin
    OPTIMIZE_PREVENT_FLIP = 0x800000,  ///< refuse contractions that turn faces over
    OPTIMIZE_AUTO_STOP = 0x1000000,    ///< stop rather than contract against these two rules
    OPTIMIZE_LOCK_POSITION = 0x2000000 ///< points only ever merge onto one of their old positions
};

/// Of the extended mode: multiresolution data shall fit the mesh as it was before the reduction.
constexpr int OPTIMIZE_EXT_KEEP_ORDER = 0x1;

constexpr unsigned kBorderModes = 0x70, kSelectionModes = 0x3, kSymetryModes = 0x380000;
