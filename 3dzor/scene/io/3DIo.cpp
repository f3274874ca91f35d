/*
 * Reads and writes 3D files through a parser chosen by format. Read and Save both pick a parser,
 * merge stored options with the format's flags, show a dialog if wanted, and call the parser
 * inside Run, which turns exceptions into result codes and log entries. Reading goes on to the
 * next parser when one fails without recognizing the file. Saving first settles whether the source
 * file is updated or written anew, and refuses some replacements. For that it relies on what
 * reading left in the scene: its file stamp, its gaps and the parser's data.
 */
#include "3dzor/scene/io/3DIo.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/io/StoredMeshes.h"
#include "3dzor/scene/io/TemporaryTextures.h"
#include "3dzor/scene/tree/ParserSceneInfo.h"
#include "3dzor/scene/tree/SceneSize.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/core/Exceptions.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/Notices.h"
#include "zortools/foundation/user/UserInterface.h"
#include "zortools/foundation/user/WaitCursor.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <new>
#include <set>
#include <stdexcept>

namespace {

// Set when a parser has failed but the result still says IO_SUCCESS, so that a failure is not
// reported as a success.
constexpr auto kUnknownError = IO_FILE_RESULT(0);
constexpr uint32_t kWrittenAnew = "ANEW"_4cc; // of a scene: its file is no update of the one it was read from
constexpr unsigned kWarningsAndErrors = IoLogInfo::warning | IoLogInfo::error;

/// A record may hold other entries, such as those that its owner adds for a dialog.
bool HasStoredOptions(const CCustomData& record) { return record.HasData("FLAG"_4cc); }

/// The proposal of the format counts until the user has stored options for it; its needs always count.
template <class Options> void AddParserFlags(Options& options, bool hasStoredOptions) {
    // Flags are only added here, never cleared. With a default of 1 and a forced 2, a user without
    // stored options gets 3 added, one with stored options only 2.
    if (!hasStoredOptions) options.m_flags |= options.m_defaultFlags;
    options.m_flags |= options.m_forcedFlags;
}

/// Once in a process.
void TellOfMissingXsi() {
    constexpr unsigned kNotice = 2007;
    static std::atomic<bool> isTold = false;
    // The exchange returns the old value in one atomic step, so of several threads that get here
    // only one shows the notice.
    if (!isTold.exchange(true))
        GetUserInterface().ShowNotice(NOTICE_ERROR, kNotice, LoadStringW(TEXT_XSI_FILES),
                                      LoadStringW(TEXT_XSI_PLUGIN_MISSING));
}

/// The file that a link leads to: what a model names lies around the real one.
CString FollowLink(const CString& path) {
    // With an error code the check does not throw: a path that can't be examined counts as no link
    // and is returned unchanged.
    std::error_code failure;
    const std::string name = ToUtf8(path);
    return std::filesystem::is_symlink(name, failure) ? FromUtf8(FollowLinks(name)) : path;
}

/// Where to read a model from: through the link where its companions lie around that, as if each of them is a link,
/// too.
CString GetSourceName(const CString& path) {
    const CString real = FollowLink(path);
    // Example: a link in one folder leads to a model in another. If companions are found beside
    // the link but none beside the model, the link's own path is read; otherwise the real one is.
    const bool isAmongLinks =
        real != path && C3DIo::GetCompanionFiles(real).IsEmpty() && !C3DIo::GetCompanionFiles(path).IsEmpty();
    return isAmongLinks ? path : real;
}

// Turns the parser's log into gaps that a later save consults. An error becomes part of the
// failure text, which rules out an update in GivesAllInUpdate; a warning becomes a remark.
void NoteGaps(C3DScene& scene, const CString& fileName, std::span<const IoLogInfo> log) {
    CFileGaps gaps = CFileGaps::Of(scene);
    gaps.files = {fileName};
    for (const IoLogInfo& entry : log) {
        if (entry.level == IoLogInfo::information) continue;
        const bool isFailure = entry.level == IoLogInfo::error;
        CString& texts = isFailure ? gaps.failure : gaps.remarks;
        // Remarks are parted by line breaks because TellLosses splits them there again.
        if (!texts.IsEmpty()) texts += isFailure ? L"; " : L"\n";
        texts += entry.text;
    }
    gaps.NoteIn(scene);
}

// Warns after an update of what the scene has changed but the file has not taken over. Changed
// objects are left out when the parser updates them itself.
void TellWhatStays(const C3DScene& scene, const C3DParser& parser, CSceneExportOptions& options) {
    const auto tell = [&](unsigned text, const CStringArray& names) {
        // One entry stands for a whole list: of three names it gets the count 3 and the first
        // name.
        if (!names.IsEmpty()) options.AddLogInfo(IoLogInfo::warning, FormatString(text, names.GetSize(), names[0]));
    };
    tell(TEXT_REMOVED_OBJECTS_STAY, GetRemovedObjects(scene));
    if (!parser.UpdatesObjects()) tell(TEXT_OBJECTS_STAY, GetChangedObjects(scene));
    tell(TEXT_MATERIALS_STAY, GetChangedMaterials(scene, options.m_flags & EXPORT_KEEP_MATERIALS));
}

/// An update leaves objects and materials as they are, and damage. Whoever changes his own file so learns that from a
/// warning, but a copy shows what was asked for, even if it has no lights then.
bool GivesAllInUpdate(const C3DScene& scene, const C3DParser& parser, unsigned exportFlags) {
    const auto isHidden = [](const auto& met) { return met.node->IsFlagSet(NODE_HIDDEN); };
    // An update leaves hidden objects in the file, so a copy that is to go without them has to be
    // written anew if the scene has any.
    const bool dropsHidden =
        !(exportFlags & EXPORT_HIDDEN_OBJECTS) && std::ranges::any_of(WalkGeometry(scene), isHidden);
    // The flag tests come first and cost nothing; the comparisons that follow look through the
    // scene. A failure noted at reading is enough to refuse, as the update would carry the damage
    // into the copy.
    return !(exportFlags & (kExportsOfNewFiles | EXPORT_REMOVE_UV)) && !dropsHidden &&
           CFileGaps::Of(scene).failure.IsEmpty() && GetRemovedObjects(scene).IsEmpty() &&
           GetChangedMaterials(scene, exportFlags & EXPORT_KEEP_MATERIALS).IsEmpty() &&
           (parser.UpdatesObjects() || GetChangedObjects(scene).IsEmpty());
}

}

void C3DIo::CloseParser() {
    CFileIo::CloseParser();
    // Without this reset PrepareReading and PrepareSaving would report a parser as ready that is
    // gone.
    m_prepared = false;
}

bool C3DIo::PrepareReading() {
    if (m_prepared) return true;
    // Only reading needs an existing file. Saving goes straight to ChooseParser, as do the calls
    // that know a format but no file.
    if (!fileExists(GetCompleteName())) {
        SetIoError(IO_CANNOT_OPEN);
        ReportIoError(nullptr, kWarningsAndErrors);
        return false;
    }
    return ChooseParser();
}

bool C3DIo::ChooseParser() {
    // Of several formats with one extension, some are only read or only written.
    const unsigned ability = IsLoading() ? FILE_READABLE | FILE_READABLE_HIDDEN : FILE_WRITABLE | FILE_WRITABLE_HIDDEN;
    // The ability is tested before InitParser, so a format that can only be written is passed over
    // in loading without being set up. The loop ends with a parser that fits or with none left to
    // try.
    while (!(GetProperties() & ability) || !InitParser()) {
        if (!CanTryAnotherParser()) {
            if (GetClass() == "XSI "_4cc && !IsSilentMode()) TellOfMissingXsi();
            SetIoError(IO_UNKNOWN_TYPE);
            return false;
        }
        TryNextParser();
    }
    return m_prepared = true;
}

bool C3DIo::Run(CIoOptions& options, const std::function<void()>& operation) {
    // Logs two entries, one for the code and one with the words of the exception, since the code
    // alone does not tell the cause.
    const auto fail = [&](IO_FILE_RESULT code, const std::exception& reason) {
        SetIoError(code, &options, IoLogInfo::error);
        options.AddLogInfo(IoLogInfo::error, FromUtf8(reason.what()));
        return false;
    };
    // The order of the handlers matters. std::bad_alloc is a std::exception, so behind that
    // general handler it would end up as IO_EXCEPTION instead of IO_NO_MEMORY. A cancelled
    // operation comes first and is logged as a warning, not an error.
    try {
        operation();
        return true;
    } catch (const CIoCancelled&) {
        SetIoError(IO_CANCELLED, &options, IoLogInfo::warning);
        return false;
    } catch (const CFileException& error) {
        switch (error.m_cause) {
        case CFileException::fileNotFound: return fail(IO_CANNOT_OPEN, error);
        case CFileException::accessDenied: return fail(IO_ACCESS_REFUSED, error);
        case CFileException::diskFull: return fail(IO_DISK_FULL, error);
        default: return fail(IO_EXCEPTION, error);
        }
    } catch (const CArchiveException& error) {
        return fail(IO_BAD_FORMAT, error);
    } catch (const std::bad_alloc&) {
        SetIoError(IO_NO_MEMORY, &options, IoLogInfo::error);
        return false;
    } catch (const std::exception& error) {
        return fail(IO_EXCEPTION, error);
    } catch (...) { // a format from elsewhere may throw anything
        SetIoError(IO_EXCEPTION, &options, IoLogInfo::error);
        return false;
    }
}

CString C3DIo::TellMissingPictures(const C3DScene& scene) {
    // The set counts a name once however many materials use it, and sorts. Two materials with
    // wood.png and one with brick.png, none of them found, give the count 2 and the name
    // brick.png.
    std::set<CString> missing;
    for (const C3DMaterial* material : WalkMaterials(scene))
        for (const CMaterialMap* map : WalkMaps(*material))
            if (map->GetFilePath(&scene).IsEmpty()) missing.insert(map->GetFileName());
    return missing.empty() ? CString() : FormatString(TEXT_PICTURES_NOT_FOUND, missing.size(), *missing.begin());
}

C3DScene* C3DIo::Read(bool showDialog, CSceneImportOptions* given) {
    CSceneImportOptions own;
    CSceneImportOptions& options = given ? *given : own;
    // Keeps the settings as the caller gave them. Each parser adds its own default and forced
    // flags, which Restore takes away again before the next one tries.
    const CSettingsKeeper<CSceneImportSettings> start(options);
    options.CutLog(0);
    if (!PrepareReading()) return nullptr;
    for (;;) {
        SetIoError(IO_SUCCESS);
        if (C3DScene* scene = ReadWithParser(showDialog, !given, options)) return scene;
        // What the user stopped is not tried again in another way.
        if (GetIoError() == IO_CANCELLED || GetParser()->IsFailureTold()) return nullptr;
        // A parser that has recognized the file is the right one, so its failure is final. Another
        // would only replace a fitting reason with a misleading one.
        if (!CanTryAnotherParser() || GetParser()->HasRecognizedFile()) break;
        // Saved before the next choice, because ChooseParser overwrites the result with
        // IO_UNKNOWN_TYPE when it finds nothing more.
        const IO_FILE_RESULT failure = GetIoError();
        const CString text = GetIoErrorTxt();
        CloseParser();
        TryNextParser();
        if (!ChooseParser()) { // the failure of the last one that could read counts
            // A custom text has no code that could bring it back, so it is set again by its words.
            failure == IO_CUSTOM_TEXT ? SetIoError(text) : SetIoError(failure);
            break;
        }
        start.Restore();
        options.CutLog(0);
    }
    if (GetIoError() == IO_SUCCESS) SetIoError(kUnknownError, &options, IoLogInfo::error);
    ReportIoError(&options, kWarningsAndErrors);
    return nullptr;
}

C3DScene* C3DIo::ReadWithParser(bool showDialog, bool useStoredOptions, CSceneImportOptions& options) {
    C3DParser& parser = *GetParser();
    const CString fileName = GetSourceName(GetCompleteName());
    const bool ask = showDialog && !IsSilentMode();
    if (useStoredOptions) {
        // The record is taken over even without a dialog, so a format can find its own entries
        // there, while the general settings are read from it only when the user is asked.
        options.GetData() = GetCustomData();
        // Without its dialog a format reads as its parser wants, whatever the user last chose for the whole scene.
        if (ask) options.InitFromData(GetCustomData());
    }
    parser.LoadDefaultOptions(options);
    AddParserFlags(options, HasStoredOptions(GetCustomData()));

    if (ask) {
        if (!parser.LoadOptionsDialog(options)) {
            SetIoError(IO_CANCELLED, &options, IoLogInfo::warning);
            return nullptr;
        }
        // Stored only when the options came from the store. Options that a caller passed in are
        // his own and do not become the user's habit.
        if (useStoredOptions) SaveIoParameters(true, options.SaveToData(), GetClass());
    }

    const CExWaitCursor wait(!IsSilentMode());
    // Taken before the parser opens the file. If another program writes it during the read, the
    // stamp is older than the file, and the change shows at the next save.
    const CFileStamp file(fileName);
    // Marks where this parser's log entries begin, so that NoteGaps gets only those.
    const size_t logged = options.GetLog().size();
    CRef<C3DScene> scene;
    const bool done = Run(options, [&] {
        scene = CRef(parser.Read(fileName, options));
        if (!scene) return;
        if (scene->GetFilename().GetFileName().IsEmpty()) scene->SetFilename(CFileNameSpec(fileName, 0));
        // The file was read through a link, so the folder of the link is added as a place for
        // textures. The path is made absolute, as a relative one would lose its meaning when the
        // current directory changes.
        if (fileName != GetCompleteName()) // textures may lie there, too
            scene->AddTexturePath(fileStripName(fileMakeAbsolutePath(fileGetCurrentDirectory(), GetCompleteName())));
        // Before the check, as what that repairs is no loss.
        NoteGaps(*scene, fileName, std::span(options.GetLog()).subspan(logged));
        scene->CheckoutImport(options);
        scene->NoteFile(file);
        // Comes last, so the meshes are noted as CheckoutImport left them. A scene without parser
        // data is skipped.
        if (unsigned parserClass; scene->GetParserData(parserClass)) NoteStoredMeshes(*scene, options.m_swap);
    });
    if (!done || !scene) return nullptr;
    // A scene without geometry counts as a failure, so Read may go on to another parser.
    if (!HasGeometry(*scene)) {
        SetIoError(IO_NO_INFORMATION, &options, IoLogInfo::warning);
        return nullptr;
    }
    if (const CString missing = TellMissingPictures(*scene); !missing.IsEmpty())
        options.AddLogInfo(IoLogInfo::warning, missing); // a result without them would look the same as one with none
    SetIoError(IO_SUCCESS);
    // Hands the scene to the caller. On the early returns above the reference still holds it and
    // lets it go.
    return scene.Detach();
}

bool C3DIo::Save(bool showDialog, C3DScene* scene, CSceneExportOptions* given) {
    CSceneExportOptions own;
    CSceneExportOptions& options = given ? *given : own;
    options.CutLog(0); // first of all, or what failed before would seem to be the reason
    options.m_losses = {};
    if (!scene) SetIoError(IO_NOTHING_TO_SAVE, &options);
    if (!scene || !PrepareSaving()) return false;
    const CSettingsKeeper<CSceneExportSettings> settings(options);
    SetIoError(IO_SUCCESS);
    const bool saved = SaveWithParser(showDialog, !given, *scene, options);
    // Called after success and failure alike, so what InitExport prepared does not outlive the
    // save.
    C3DScene::ReleaseExport(options);
    if (!saved) {
        if (GetIoError() == IO_SUCCESS) SetIoError(kUnknownError, &options, IoLogInfo::error);
        ReportIoError(&options, kWarningsAndErrors);
        return false;
    }
    TellLosses(*scene, options);
    // A trial writes into a folder of its own. The real file is untouched, so the scene keeps its
    // name, gaps and stamp.
    if (!options.m_trialFolder.IsEmpty()) return true;
    CFileGaps gaps = CFileGaps::Of(*scene);
    // Gaps belong to files. Read from A and written anew over A, the scene has replaced what was
    // missing, and A leaves the list. Updated into a copy B, the gaps went along, and B joins A
    // there.
    if (!(options.m_flags & EXPORT_UPDATE) && !options.m_keepsFile) // what a new file has replaced is gone
        std::erase_if(gaps.files, [&](const CString& file) { return fileIsSameFile(GetCompleteName(), file); });
    else if (!gaps.AreOf(GetCompleteName()))
        gaps.files.Add(GetCompleteName());
    gaps.NoteIn(*scene);
    if (!options.m_keepsSceneName) {
        scene->MoveToFile(CFileNameSpec(GetCompleteName(), 0));
        // SettleUpdate reads this at the next save. By then the scene bears the new name, and a
        // comparison of names could no longer tell that the file was a copy.
        scene->GetCustomData().SetBool(kWrittenAnew, !(options.m_flags & EXPORT_UPDATE) && !options.m_keepsFile);
    }
    // Renews the stamp, or the next save would take this one for a change by another program. The
    // names can also match when the scene was told to keep its name.
    if (fileIsSameFile(GetCompleteName(), scene->GetFilename().GetFileName()))
        scene->NoteFile(CFileStamp(GetCompleteName()));
    SetIoError(IO_SUCCESS, &options, IoLogInfo::information);
    ReportIoError(&options, 255);
    return true;
}

/// Notes what the old file held besides the scene when that file was replaced, and makes one sentence of all losses but
/// those that the reader told in sentences of its own.
void C3DIo::TellLosses(const C3DScene& scene, CSceneExportOptions& options) {
    const CFileNameSpec source = scene.GetFilename();
    CStringArray sentences; // of the reader, which fit into no list
    const bool isReplaced = !(options.m_flags & EXPORT_UPDATE) && !options.m_keepsFile;
    if (const CFileGaps gaps = CFileGaps::Of(scene); isReplaced && gaps.AreOf(GetCompleteName())) {
        // Filled with nothing, the text yields its fixed beginning, by which such remarks are
        // found. If it were "Left out: %s", the remark "Left out: lights" would be noted as
        // "lights" and join the list of losses. Other remarks remain sentences, without their full
        // stop.
        const CString leftOut = FormatString(TEXT_PARTS_LEFT_OUT, L"");
        for (const CString& remark : Split(gaps.remarks, L"\n"))
            if (remark.Find(leftOut) == 0)
                options.m_losses.Note(ELoss::OfOldFile, remark.Mid(leftOut.GetLength()));
            else
                sentences.Add(CString(remark).TrimRight(L'.'));
        // No list of parts means that the reader did not say what it skipped, so a general text
        // stands in. An empty list means that nothing was skipped and adds nothing.
        if (!gaps.parts) options.m_losses.Note(ELoss::OfOldFile, TEXT_ONLY_MESHES_STAY);
        for (const CString& part : gaps.parts.value_or(std::set<CString>()))
            options.m_losses.Note(ELoss::OfOldFile, part);
        // Speaks up when the file of the same name changes its format, provided that both formats
        // are known.
        if (CFileExt before, after; source.GetClass() != GetClass() &&
                                    fileGetExtensionInfo(source.GetClass(), before) &&
                                    fileGetExtensionInfo(GetClass(), after))
            options.AddLogInfo(IoLogInfo::warning,
                               FormatString(TEXT_KIND_CHANGES, before.GetDescription(), after.GetDescription()));
    }
    const CString losses =
        options.m_losses.GetSentence(isReplaced && fileIsSameFile(GetCompleteName(), source.GetFileName()));
    if (!losses.IsEmpty()) options.AddLogInfo(IoLogInfo::warning, losses);
    if (!sentences.IsEmpty())
        options.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_READ_WITHOUT, JoinSentences(sentences)));
}

// The order of the tests decides. An update is looked at first, as it leaves the rest of the file
// alone, so even a file read in part can be updated. A file changed since it was read is excluded
// from that. Reading in part then outranks such a change, because MayReplaceFile offers no option
// against it.
ESaving C3DIo::Foresee(const CString& fileName, C3DScene& scene, bool wantsUpdate) {
    const bool isOwn = fileIsSameFile(fileName, scene.GetFilename().GetFileName());
    const bool hasChanged = isOwn && scene.HasFileChanged();
    if (wantsUpdate && !hasChanged && CanUpdate(fileFindParser(fileName, FILE_WRITABLE), &scene))
        return ESaving::Update;
    if (CFileGaps::Of(scene).Protect(fileName)) return ESaving::ReadInPart;
    return hasChanged ? ESaving::ChangedMeanwhile : ESaving::New;
}

bool C3DIo::MayReplaceFile(C3DScene& scene, CSceneExportOptions& options) {
    const bool isUpdate = options.m_flags & EXPORT_UPDATE;
    const ESaving effect = Foresee(GetCompleteName(), scene, isUpdate);
    // The refusal carries the failure noted at reading, so the user learns what could not be read.
    if (effect == ESaving::ReadInPart)
        SetIoError(FormatString(TEXT_READ_IN_PART, CFileGaps::Of(scene).failure), &options);
    else if (effect == ESaving::ChangedMeanwhile &&
             (isUpdate || !options.m_replacesChangedFile)) // an update would begin with the file as it was
        SetIoError(LoadStringW(TEXT_FILE_HAS_CHANGED), &options);
    else
        return true;
    return false;
}

/// Gives up an update that would not do. True when a copy is written anew although the format can update files.
bool C3DIo::SettleUpdate(C3DScene& scene, CSceneExportOptions& options) const {
    const C3DParser& parser = *GetParser();
    unsigned sourceClass = 0;
    void* const sourceData = scene.GetParserData(sourceClass);
    bool isCopy = false; // or the file that such a copy has become
    // Stays false when the scene has no such entry. A scene read from A, written anew as B and
    // saved again as B is still treated as a copy, though the names match.
    scene.GetCustomData().GetBool(kWrittenAnew, isCopy);
    isCopy |= !fileIsSameFile(GetCompleteName(), scene.GetFilename().GetFileName());
    // With a null pointer the parser is asked about the format in general, with data about this
    // scene.
    const bool isOfFormat = sourceData && sourceClass == GetClass() && parser.CanUpdate(nullptr);
    // Over the scene's own file the update is kept although it can't deliver everything, and
    // TellWhatStays warns afterwards. For a copy the same shortfall clears the flag, and the file
    // is written anew.
    if (!isOfFormat || !parser.CanUpdate(sourceData) || (isCopy && !GivesAllInUpdate(scene, parser, options.m_flags)))
        options.m_flags &= ~EXPORT_UPDATE;
    return isCopy && isOfFormat && !(options.m_flags & EXPORT_UPDATE);
}

bool C3DIo::SaveWithParser(bool showDialog, bool useStoredOptions, C3DScene& scene, CSceneExportOptions& options) {
    C3DParser& parser = *GetParser();
    const bool ask = showDialog && !IsSilentMode();
    if (useStoredOptions) {
        options.GetData() = GetCustomData();
        if (ask) options.InitFromData(GetCustomData());
    }
    // Both records are asked, since options given by a caller may bring a stored choice of their
    // own.
    const bool hasStoredOptions = HasStoredOptions(GetCustomData()) || HasStoredOptions(options.GetData());
    const bool isCopyAnew = SettleUpdate(scene, options);
    options.m_format = GetClass();
    parser.SetScene(&scene); // on which a format's needs may depend
    parser.SaveDefaultOptions(options);
    AddParserFlags(options, hasStoredOptions);
    // The link is followed so that the file behind it gets written and the link itself stays. A
    // trial keeps the file name but changes the folder.
    options.m_fileName = options.m_trialFolder.IsEmpty() ? FollowLink(GetCompleteName())
                                                         : options.m_trialFolder + fileStripPath(GetCompleteName());

    // Asked before the dialog, so nobody fills in options for a save that is refused. It needs the
    // update flag as SettleUpdate left it.
    if (!MayReplaceFile(scene, options)) return false;

    if (ask) {
        if (!parser.SaveOptionsDialog(options)) {
            SetIoError(IO_CANCELLED, &options, IoLogInfo::warning);
            return false;
        }
        if (useStoredOptions) SaveIoParameters(false, options.SaveToData(), GetClass());
    }

    const CExWaitCursor wait(!IsSilentMode());
    CTextureCopies textures;
    // A file that had changed before the save has already passed MayReplaceFile, so only a change
    // during the save makes the check below throw.
    const bool wasChanged = scene.HasFileChanged(); // then whoever saves knows
    const CFilesOfOneSave files([&](const CString& path) {
        if (!wasChanged && fileIsSameFile(path, scene.GetFilename().GetFileName()) && scene.HasFileChanged())
            throw std::runtime_error(ToUtf8(LoadStringW(TEXT_FILE_HAS_CHANGED)));
    });
    bool saved = false;
    // The result of Run is not needed: when the parser throws, saved is still false.
    Run(options, [&] {
        C3DScene* prepared = scene.InitExport(options);
        if (!prepared) {
            SetIoError(options.m_exceedsLimits ? IO_WRONG_OPTIONS : IO_NOTHING_TO_SAVE, &options, IoLogInfo::error);
            return;
        }
        // Reset for each save, as TellLosses and Save later tell by it whether the old file was
        // replaced.
        options.m_keepsFile = false;
        options.m_writtenFaces = CountTriangles(*prepared);
        options.m_writtenPoints = prepared->GetPointNbr();
        options.m_joinedObjects = options.m_flags & EXPORT_CONCATENATE;
        unsigned sourceClass = 0;
        void* const parserData = prepared->GetParserData(sourceClass);
        // Tests the prepared scene again, because InitExport may return another one than
        // SettleUpdate has seen.
        const bool update =
            options.m_flags & EXPORT_UPDATE && sourceClass == GetClass() && parser.CanUpdate(parserData);
        saved = update ? parser.Update(options.m_fileName, prepared, parserData, options)
                       : parser.Save(options.m_fileName, prepared, options);
        // The flag is tested once more after the call, so the warnings come only if the save still
        // counts as an update.
        if (saved && update && options.m_flags & EXPORT_UPDATE) TellWhatStays(scene, parser, options);
        if (saved && isCopyAnew && !options.m_keepsFile)
            options.AddLogInfo(IoLogInfo::warning,
                               FormatString(TEXT_COPY_WRITTEN_ANEW, LoadStringW(TEXT_ONLY_MESHES_STAY)));
    });
    // Copied textures are kept only for a file that was written.
    if (saved) textures.Keep();
    return saved;
}

CStringArray C3DIo::GetCompanionFiles(const CString& fileName) {
    C3DIo io(CFileNameSpec(fileName, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    CSceneImportOptions log;
    CStringArray files;
    const bool isPlainFile = fileGetSize(fileName) != UINT64_MAX; // a pipe can be read only once
    // A failure goes into a log of its own and leaves the list empty, since the assignment happens
    // only after the parser has answered.
    if (isPlainFile && io.PrepareReading()) io.Run(log, [&] { files = io.GetParser()->GetCompanionFiles(fileName); });
    return files;
}

bool C3DIo::CanUpdate(unsigned classCode, C3DScene* scene) {
    void* parserData = nullptr;
    if (scene) {
        unsigned sourceClass = 0;
        parserData = scene->GetParserData(sourceClass);
        // Data of another format means nothing to this parser, so it is never handed over.
        if (!parserData || sourceClass != classCode) return false;
    }
    C3DIo io(classCode, 0);
    return io.PrepareSaving() && io.GetParser()->CanUpdate(parserData);
}

bool C3DIo::ReleaseParser(bool loading, unsigned classCode, void* parserData) {
    C3DIo io(classCode, loading ? unsigned(FILE_PARSER_LOADING) : 0u);
    // PrepareSaving serves loading as well: the direction comes from the flags, and PrepareReading
    // would look for a file that does not exist here.
    return io.PrepareSaving() && io.GetParser()->ReleaseParser(loading, parserData);
}

CParserSceneInfo::~CParserSceneInfo() {
    // The data is an untyped pointer, so only the parser of its format can free it.
    if (m_data) C3DIo::ReleaseParser(m_loading, m_parserClass, m_data);
}

CString C3DIo::GetParametersInfo(const CCustomData& data, unsigned classCode, bool loading) {
    C3DIo io(classCode, FILE_PARSER_DEFAULT_OPTIONS | (loading ? unsigned(FILE_PARSER_LOADING) : 0u));
    if (!io.PrepareSaving()) return {};
    if (loading) {
        CSceneImportOptions options;
        options.InitFromData(data);
        io.GetParser()->LoadDefaultOptions(options);
        // Passing false adds the proposed flags of the format whatever the record holds.
        AddParserFlags(options, false);
        return io.GetParser()->GetLoadParametersInfo(options);
    }
    CSceneExportOptions options;
    options.InitFromData(data);
    io.GetParser()->SaveDefaultOptions(options);
    AddParserFlags(options, false);
    return io.GetParser()->GetSaveParametersInfo(options);
}

bool C3DIo::ShowDialog(unsigned classCode, bool loading, CCustomData* data, CWnd* parent) {
    CFileExt type;
    if (!fileGetExtensionInfo(classCode, type)) return false;
    C3DIo io(classCode,
             FILE_PARSER_SILENT | (loading ? unsigned(FILE_PARSER_LOADING) : 0u) |
                 (data ? unsigned(FILE_PARSER_DEFAULT_OPTIONS) : 0u),
             parent);
    if (!io.PrepareSaving()) return false;
    // One body serves both directions. The option types differ, so the parser's methods come in as
    // member pointers.
    const auto show = [&](auto& options, auto setDefaults, auto dialog) {
        if (data) options.InitFromData(*data);
        (io.GetParser()->*setDefaults)(options);
        AddParserFlags(options, HasStoredOptions(data ? *data : io.GetCustomData()));
        const bool accepted = (io.GetParser()->*dialog)(options);
        // A cancelled dialog leaves the caller's record as it was.
        if (data && accepted) *data = options.SaveToData();
        return accepted;
    };
    if (loading) {
        CSceneImportOptions options;
        return show(options, &C3DParser::LoadDefaultOptions, &C3DParser::LoadOptionsDialog);
    }
    CSceneExportOptions options;
    return show(options, &C3DParser::SaveDefaultOptions, &C3DParser::SaveOptionsDialog);
}
