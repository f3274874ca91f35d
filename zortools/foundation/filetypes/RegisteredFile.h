#pragma once
#include "platform/core/Array.h"
#include "zortools/foundation/filetypes/FileExt.h"

// The process-wide table of file formats. It starts with the formats that the system knows by name; the libraries and
// the format plug-ins add what they read and write. Extensions carry their dot and are compared without regard to
// case. Every function may be called from any thread.

/// Adds a format, or replaces the one of the same class; a reader or writer that the new record lacks is kept.
/// Returns false when the class was registered before.
bool fileRegisterFile(CFileExt type);
/// Takes abilities (`FILE_READABLE`, `FILE_WRITABLE`) from the format of the name's extension; both remove it.
void fileUnregisterFile(const CString& name, unsigned abilities);
/// Takes back what the plug-in of that entry function reads and writes.
void fileUnregisterPlugin(IoPluginEntry entry);
/// Back to the formats known from the start.
void fileReleaseRegisteredFiles();

/// The format tried at position `index` for an extension; false when there is none.
bool fileGetFileExt(const CString& extension, CFileExt& out, unsigned index = 0);
/// How many formats are registered for an extension.
unsigned fileGetParserCount(const CString& extension);
bool fileGetExtensionInfo(unsigned classCode, CFileExt& out);

// For a file name, the format tried first answers; without one the results are 0, `FILE_BY_NOBODY` or the name itself.
unsigned fileGetClass(const CString& name);
unsigned fileGetLoader(const CString& name);
unsigned fileGetSaver(const CString& name);
unsigned fileGetKindOf(const CString& name);
unsigned fileGetKindOf(unsigned classCode);
unsigned fileGetProperties(const CString& name);
unsigned fileGetProperties(unsigned classCode);
CString fileGetMainExtension(const CString& name);
CString fileGetMainExtension(unsigned classCode);
/// The first format of the name's extension that has every bit of `required`, or 0.
unsigned fileFindParser(const CString& name, unsigned required);

/// Replaces `out` by the format's extensions (".obj", or "*.obj" with `star`) and returns their number.
int fileGetExtensionArray(unsigned classCode, CStringArray& out, bool star);
/// Appends the extensions of every format that shares a kind with `properties` and has all its other bits.
int fileGetExtensionArrayByProperty(unsigned properties, CStringArray& out, bool star, bool mainOnly);
/// The formats that share a kind with `filter` (when it names one) and can be read (`FILE_READABLE`) or written
/// (`FILE_WRITABLE`) when it says so, sorted by description.
CArray<CFileExt> fileGetRegisteredFiles(unsigned filter = 0);
