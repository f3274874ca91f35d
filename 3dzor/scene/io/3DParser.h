#pragma once

#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/io/SceneImportOptions.h"
#include "zortools/foundation/io/FileParser.h"
#include "zortools/foundation/threads/ThreadMarks.h"

/// Thrown by a parser that stops because its thread was asked to.
struct CIoCancelled {};

inline void ThrowIfCancelled() {
    if (ShouldCancelThread()) throw CIoCancelled();
}

/// Base of every reader and writer of a 3D format. C3DIo creates one for each file, calls it and deletes it.
///
/// A reader overrides Read (and LoadDefaultOptions), a writer Save and SaveDefaultOptions. Either reports a failure by
/// its result after GetIoMgr().SetIoError(...); it may throw as well, C3DIo turns exceptions into result codes.
class C3DParser : public CFileParser {
public:
    explicit C3DParser(CFileIo& io) : CFileParser(io) {}

    /// Asks the registered file type.
    virtual IoShowDialog MustShowDialog() { return CFileParser::MustShowDialog(); }

    /// Sets what the format needs of the check after reading: forced and default flags, axes.
    virtual void LoadDefaultOptions(CSceneImportOptions& /*options*/) {}
    /// False: the user cancelled.
    virtual bool LoadOptionsDialog(CSceneImportOptions& /*options*/) { return true; }
    virtual CString GetLoadParametersInfo(CSceneImportOptions& options);
    /// Returns a new scene that the caller owns, or null after setting the result code.
    virtual C3DScene* Read(const CString& /*fileName*/, CSceneImportOptions& /*options*/) { return nullptr; }
    /// Whether the last `Read` found the file to be of this format. Its failure then stands: no other parser is tried.
    virtual bool HasRecognizedFile() const { return false; }
    /// The other files that reading this one would read, see C3DScene::GetCompanionFiles.
    virtual CStringArray GetCompanionFiles(const CString& /*fileName*/) { return {}; }

    /// Sets what the format needs of the scene: forced and default flags, axes, limits, name rules.
    virtual void SaveDefaultOptions(CSceneExportOptions& /*options*/) {}
    /// Shows the export options through the hook of SetSaveOptionsDialog; without one it accepts them as they are.
    virtual bool SaveOptionsDialog(CSceneExportOptions& options);
    virtual CString GetSaveParametersInfo(CSceneExportOptions& options);
    /// Writes the prepared scene. It belongs to the caller and may share its meshes with the user's scene, so a writer
    /// reads it, and changes it at most through the operations of the scene and its objects. Every file must be written
    /// through `CSafeFile`: an old one is lost in a failed save otherwise.
    virtual bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options);

    /// Whether the file a scene came from can be rewritten in place with the data this parser attached to the scene;
    /// with null, whether the format can do that at all.
    virtual bool CanUpdate(void* /*parserData*/) const { return false; }
    virtual bool Update(const CString& fileName, C3DScene* scene, void* parserData, CSceneExportOptions& options);
    /// Whether an update changes more of the objects than their meshes: names, smooth angles, and which are hidden.
    virtual bool UpdatesObjects() const { return false; }
    /// Frees the data this parser attached to a scene (C3DScene::SetParserData).
    virtual bool ReleaseParser(bool /*loading*/, void* /*parserData*/) { return false; }

    C3DScene* GetScene() const { return m_scene; }
    void SetScene(C3DScene* scene) { m_scene = scene; }

    /// Whether a read failed in a way that the parser has explained to the user itself; no report follows then.
    bool IsFailureTold() const { return m_isFailureTold; }

    /// The dialog that edits export options, for programs that have windows. It returns false when the user cancels.
    using SaveOptionsHook = bool (*)(C3DParser& parser, CSceneExportOptions& options);
    static void SetSaveOptionsDialog(SaveOptionsHook hook);

protected:
    /// Set the result code, or a text that takes its place, with an entry in the log and one for the reason. They
    /// return null for readers, which is false for writers.
    C3DScene* Fail(IO_FILE_RESULT code, CIoOptions& options, const CString& reason = {});
    C3DScene* Fail(const CString& text, CIoOptions& options);
    void SetFailureTold() { m_isFailureTold = true; }

private:
    bool m_isFailureTold = false;
    C3DScene* m_scene = nullptr; // not owned
};
