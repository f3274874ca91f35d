#pragma once
#include "platform/core/Numbers.h"
#include "platform/core/Text.h"
#include "zortools/foundation/filetypes/PluginInterface.h"

/// Bits of `CFileExt::m_properties`.
enum FileProperties : unsigned {
    FILE_READABLE = 0x1,        ///< can be read; offered when opening
    FILE_WRITABLE = 0x2,        ///< can be written; offered when saving
    FILE_READABLE_HIDDEN = 0x4, ///< can be read, but is not offered
    FILE_WRITABLE_HIDDEN = 0x8, ///< can be written, but is not offered
    FILE_MAIN_FORMAT = 0x10,    ///< among the common formats
    FILE_LOAD_OPTIONS = 0x20,   ///< has options for loading
    FILE_LOAD_ASKS = 0x40,      ///< asks for its options when loading
    FILE_SAVE_OPTIONS = 0x80,   ///< has options for saving
    FILE_SAVE_ASKS = 0x100,     ///< asks for its options when saving
    FILE_SIGNED = 0x200,        ///< a written file names its writer (`WRITER_NAME`)
    FILE_PREFERRED = 0x800,     ///< tried before the other formats of its extensions
    FILE_IMAGE = 0x1000,
    FILE_ANIMATION = 0x2000,
    FILE_3D = 0x4000,
    FILE_AUDIO = 0x8000,
    FILE_VIDEO = 0x10000,
    FILE_WEB = 0x20000,
    FILE_ARCHIVE = 0x40000,
    FILE_KIND_MASK = 0xFF000,
};

/// Codes of `CFileExt::m_loader` and `m_saver`.
inline constexpr unsigned FILE_BY_NOBODY = "UNKN"_4cc;
inline constexpr unsigned FILE_BY_LIBRARY = "ZORP"_4cc;
inline constexpr unsigned FILE_BY_PLUGIN = "PLGP"_4cc;

/// One registered file format.
struct CFileExt {
    CString m_description; ///< shown to users
    CString m_extensions;  ///< each with its dot, separated by "|", the main one first
    unsigned m_class = 0;  ///< four-character code that names the format
    unsigned m_properties = 0;
    unsigned m_loader = FILE_BY_NOBODY;
    unsigned m_saver = FILE_BY_NOBODY;
    IoPluginEntry m_entry = nullptr; ///< filled in by the plug-in loader

    void Init() { *this = {}; }
    const CString& GetDescription() const { return m_description; }
    const CString& GetExtension() const { return m_extensions; }
    unsigned GetClass() const { return m_class; }
    unsigned GetProperties() const { return m_properties; }
    unsigned GetKindOf() const { return m_properties & FILE_KIND_MASK; }
    unsigned GetLoader() const { return m_loader; }
    unsigned GetSaver() const { return m_saver; }
    bool IsReadable() const { return m_properties & (FILE_READABLE | FILE_READABLE_HIDDEN); }
    bool IsWritable() const { return m_properties & (FILE_WRITABLE | FILE_WRITABLE_HIDDEN); }
};
