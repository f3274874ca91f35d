/*
 * Carries whole Maya files into scenes and back, and turns what fails on the way into a result
 * code and a log entry. The three public functions do their work in a lambda that Run calls, so
 * the steps inside can simply throw. Each opens or fills the graph of a CMayaFile, lets a
 * CMayaConverter work on that graph, and then hands over the scene or saves the file. Targets that
 * end in ".mb" and sources that are pipes or devices are refused before a file is opened.
 */
#include "mayaconverter/conversion/MayaFiles.h"

#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/exchange/BridgeIo.h"
#include "formats/common/WriterTools.h"
#include "mayaconverter/conversion/MayaConverter.h"
#include "mayaconverter/conversion/MayaTexts.h"
#include "mayaconverter/conversion/TexturePlacement.h"
#include "platform/core/SafeFile.h"
#include "platform/maya/MayaFile.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/io/FileIo.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cerrno>
#include <cstring>
#include <filesystem>

namespace {

/// Turns what the work throws into a result and its reason.
IO_FILE_RESULT Run(CIoOptions& log, const std::function<void()>& work) {
    const auto fail = [&](IO_FILE_RESULT result, const CString& reason) {
        log.AddLogInfo(IoLogInfo::error, reason);
        return result;
    };
    // Handlers are tried in their order, so std::bad_alloc has to stand before its base
    // std::exception.
    try {
        work();
        return IO_SUCCESS;
    } catch (const CIoCancelled&) {
        // Cancelling is no error and leaves no entry in the log.
        return IO_CANCELLED;
    } catch (const CMayaError& error) {
        // A refused binary target is a matter of the chosen format, not of a damaged file, and so
        // gets another result.
        return fail(error.m_kind == CMayaError::binary ? IO_WRONG_OPTIONS : IO_BAD_FORMAT, GetErrorText(error));
    } catch (const CFileException& error) {
        return fail(error.m_cause == CFileException::accessDenied ? IO_ACCESS_REFUSED
                    : error.m_cause == CFileException::diskFull   ? IO_DISK_FULL
                                                                  : IO_CANNOT_OPEN,
                    FromUtf8(error.m_systemError ? std::strerror(error.m_systemError) : error.what()));
    } catch (const std::bad_alloc&) {
        return fail(IO_NO_MEMORY, CFileIo::GetIoErrorTxtFromCode(log.IsLoading(), IO_NO_MEMORY, L""));
    } catch (const std::exception& error) {
        return fail(IO_EXCEPTION, FromUtf8(error.what()));
    }
}

/// No scene can be read from one, but opening it can wait for ever, and with this program all those that it serves.
void RefusePipeOrDevice(const CString& path) {
    std::error_code ignored;
    // A path that does not exist is not "other" and passes; opening it then reports the failure.
    if (std::filesystem::is_other(ToUtf8(path), ignored)) throw CFileException::FromSystem(ENOTSUP, path);
}

/// A file of another process, which may end while this one writes.
class CWantedFile : public CFile {
public:
    // `look` is kept by reference, so the function must outlive this file.
    CWantedFile(const CString& path, const std::function<void()>& look) : CFile(path, modeWrite), m_look(look) {
        // Without this, old bytes would remain behind new contents that are shorter.
        if (GetLength() > 0) SetLength(0); // left by a converter that crashed
    }

    void Write(const void* bytes, size_t count) override {
        // Asked before each block, so that the work stops in the middle of a file once nobody
        // waits for it.
        m_look();
        CFile::Write(bytes, count);
    }

private:
    const std::function<void()>& m_look; // throws when the other one has gone
};

void RefuseBinaryTarget(const CString& path) {
    if (fileGetExtension(path).CompareNoCase(L".mb") == 0) throw CMayaError(CMayaError::binary);
}

}

C3DScene* ReadMayaFile(const CString& path, CIoOptions& log) {
    // Set at the very end, so that an exception or a scene without faces leaves it null. The
    // result of Run is not needed, as the reason is in the log.
    CRef<C3DScene> result;
    Run(log, [&] {
        RefusePipeOrDevice(path);
        CRef<C3DScene> scene;
        CSceneImportOptions options;
        {
            // The block ends the file and its graph before the import is finished, so that they do
            // not take up memory beside it.
            CMayaFile file;
            file.Open(path);
            CMayaConverter converter(file.graph, MAYA_WHOLE_FILE, log);
            converter.ReadDag();
            scene = CRef(converter.TakeScene());
            for (const auto& [kind, names] : file.graph.losses) {
                const CString text = GetLossText(kind, names);
                options.AddLogInfo(IoLogInfo::warning, text);
                // The scene itself also carries this notice, for those who get the scene but not
                // the log.
                if (kind == MayaLoss::cutShort) scene->GetCustomData().SetString(kBridgeFailure, text);
            }
            CStringArray references;
            for (const CString& reference : file.references) references.Add(reference);
            if (!references.IsEmpty()) scene->GetCustomData().SetStringArray(kBridgeCompanionFiles, references);
        }
        options.m_swap = SWAP_Y_UP_TO_Z_UP;
        scene->CheckoutImport(options);
        if (scene->GetFaceNbr() > 0)
            result = scene;
        else
            log.AddLogInfo(IoLogInfo::error, LoadStringW(kNoMeshText));
        // Passed on even when no mesh remains, since the losses can tell why.
        for (const IoLogInfo& entry : options.GetLog()) log.AddLogInfo(entry.level, entry.text);
    });
    return result.Detach();
}

IO_FILE_RESULT WriteMayaFile(const CString& path, C3DScene& scene, CIoOptions& log, const CString& filled,
                             const std::function<bool()>& isWanted) {
    // Without `isWanted` this does nothing. Otherwise a denial removes the file that was being
    // filled before the exception ends the work.
    const std::function<void()> look = [&] {
        if (!isWanted || isWanted()) return;
        CSafeFile::RemoveAbandoned(filled);
        throw CIoCancelled();
    };
    return Run(log, [&] {
        look();
        RefuseBinaryTarget(path);
        const auto canPlace = [](const C3DMaterial* material) {
            return !material->GetDiffuseMaps() || CanPlaceTexture(*material->GetDiffuseMaps());
        };
        // One map that cannot be placed is enough to have the transforms applied, and this works
        // on the caller's scene, not on a copy.
        if (!std::ranges::all_of(GetMaterials(scene), canPlace)) ApplyTextureTransforms(scene, false);
        CMayaFile file;
        CMayaConverter(file.graph, MAYA_WHOLE_FILE, log).WriteScene(scene);
        if (filled.IsEmpty()) return file.Save(path);
        CWantedFile target(filled, look);
        // The name passed on comes from `path`, where the file will finally stand, not from
        // `filled`.
        file.Write(target, ToUtf8(fileStripPath(path)));
    });
}

IO_FILE_RESULT UpdateMayaFile(const CString& destination, const CString& source, C3DScene& scene, CIoOptions& log) {
    return Run(log, [&] {
        RefuseBinaryTarget(destination);
        RefusePipeOrDevice(source);
        CMayaFile file;
        file.Open(source);
        // The converter can end at once, because its changes stay in the graph that Save writes.
        CMayaConverter(file.graph, MAYA_WHOLE_FILE, log).UpdateScene(scene);
        file.Save(destination);
    });
}
