#pragma once

#include "3dzor/scene/io/3DParser.h"

#include <functional>

/// What saving a scene does to the file of that name.
enum class ESaving {
    New,              ///< makes one, or replaces it as a whole
    Update,           ///< changes only the meshes of the file that the scene came from, in it or in a copy of it
    ChangedMeanwhile, ///< would replace the scene's own file, which another program has written since it was read
    ReadInPart,       ///< would replace a file that holds more than could be read of it
};

/// The one door for 3D files: made for one file, used for one Read or Save.
///
///     C3DIo io(CFileNameSpec(name, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
///     C3DScene* scene = io.Read(false, nullptr); // null: io.GetIoErrorTxt() says why
class C3DIo : public CFileIo {
public:
    C3DIo(const CFileNameSpec& file, unsigned flags, CWnd* parent = nullptr) : CFileIo(file, flags, parent) {}
    /// On a format instead of a file.
    C3DIo(unsigned classCode, unsigned flags, CWnd* parent = nullptr) : CFileIo(classCode, flags, parent) {}

    /// Reads the file with the first parser of its extension that can, and checks what came in, so that the rest of
    /// the system can trust it. Returns a new scene that the caller owns, or null with the reason in GetIoError.
    /// The options' log says what was repaired.
    virtual C3DScene* Read(bool showDialog, CSceneImportOptions* options);

    /// Writes the scene in the file's format. The scene keeps everything but its file name, see C3DScene::MoveToFile;
    /// what gets lost is one sentence in the options' log, and an object too large for the format fails the save. So
    /// does a file that may not be replaced, see `Foresee`.
    virtual bool Save(bool showDialog, C3DScene* scene, CSceneExportOptions* options);

    /// Chooses the parser, once.
    bool PrepareReading();
    bool PrepareSaving() { return m_prepared || ChooseParser(); }
    C3DParser* GetParser() const { return static_cast<C3DParser*>(m_parser.get()); }

    /// What C3DScene::GetCompanionFiles would say of the file's scene, without making it.
    static CStringArray GetCompanionFiles(const CString& fileName);
    /// What a read says of the pictures that the scene's textures name and that are not there; empty without any.
    static CString TellMissingPictures(const C3DScene& scene);
    /// Before a save: what it would do. `ReadInPart` fails it, and `ChangedMeanwhile` does unless the options allow to
    /// replace that file. An update has to be wanted, by `EXPORT_UPDATE`, and a copy is written anew all the same where
    /// the options ask for what an update can't give.
    static ESaving Foresee(const CString& fileName, C3DScene& scene, bool wantsUpdate = true);
    /// Whether saving in this format could update the file the scene came from. Without a scene: whether the format
    /// can update files at all.
    static bool CanUpdate(unsigned classCode, C3DScene* scene);
    /// Lets the parser of a format free what it attached to a scene.
    static bool ReleaseParser(bool loading, unsigned classCode, void* parserData);
    /// One line about stored options, for lists of formats.
    static CString GetParametersInfo(const CCustomData& data, unsigned classCode, bool loading);
    /// Shows the options dialog of a format on a stored record, which receives the result.
    static bool ShowDialog(unsigned classCode, bool loading, CCustomData* data, CWnd* parent = nullptr);

protected:
    CFileParser* InitParser() override;
    void CloseParser() override;

private:
    bool ChooseParser();
    C3DScene* ReadWithParser(bool showDialog, bool useStoredOptions, CSceneImportOptions& options);
    bool SaveWithParser(bool showDialog, bool useStoredOptions, C3DScene& scene, CSceneExportOptions& options);
    bool SettleUpdate(C3DScene& scene, CSceneExportOptions& options) const;
    bool MayReplaceFile(C3DScene& scene, CSceneExportOptions& options);
    void TellLosses(const C3DScene& scene, CSceneExportOptions& options);
    /// False when the operation threw; the result code and the log then say why.
    bool Run(CIoOptions& options, const std::function<void()>& operation);

    bool m_prepared = false;
};
