#include "frontends/standalone/ModelHost.h"

#include "3dzor/scene/io/3DIo.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "frontends/standalone/Interrupt.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <set>
#include <unistd.h>

namespace {

constexpr unsigned kSelected = 0x1; // point flag

/// Why an import or export failed: what the format says, else the result's own text.
CString GetReason(const CFileIo& io, const CIoOptions& options) {
    if (io.GetIoError() == IO_NO_INFORMATION) return LoadStringW(1009);
    const CString result = io.GetIoErrorTxt();
    CString reason = result;
    for (const IoLogInfo& entry : options.GetLog())
        if (entry.level == IoLogInfo::error && entry.text != result) reason = entry.text;
    reason.Replace(io.GetCompleteName() + L": ", L""); // the name stands before the reason anyway
    return reason;
}

}

bool CModelHost::Run() {
    CCustomData settings = m_line.settings.GetRecord();
    _BatchOmbrevaxOptions options;
    options.settings = &settings;
    options.flags = BATCH_WITHOUT_WIZARD;
    options.files = m_line.files;
    options.userData = this;
    options.load = [](bool, const CString& fileName, CString& errorText, void* host) {
        return static_cast<CModelHost*>(host)->Load(fileName, errorText);
    };
    options.save = [](bool release, bool, const CString& fileName, CSceneExportOptions& exportOptions, C3DScene* scene,
                      CString& errorText, void* host) {
        if (!release) return static_cast<CModelHost*>(host)->Save(fileName, exportOptions, *scene, errorText);
        static_cast<CModelHost*>(host)->m_scene = {};
        return true;
    };
    options.progress = [](unsigned message, const OmbrevaxProgressInfo& info, void* host) {
        return static_cast<CModelHost*>(host)->ReceiveProgress(message, info);
    };
    return DoBatchOptimization(options) && !m_hasFailed;
}

C3DScene* CModelHost::Load(const CString& fileName, CString& errorText) {
    m_start = CClock::now();
    m_fileName = fileName;
    const CString extension =
        m_line.settings.extension.IsEmpty() ? fileGetExtension(fileName) : m_line.settings.extension;
    if (!fileFindParser(extension, FILE_WRITABLE)) {
        errorText = FormatString(1005, extension);
        return nullptr;
    }
    if (access(ToUtf8(fileName).c_str(), R_OK) != 0) {
        errorText = FromUtf8(std::strerror(errno));
        return nullptr;
    }

    CSceneImportOptions options(IMPORT_NO_REDUNDANT_CHANNELS);
    C3DIo io(CFileNameSpec(fileName, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    m_scene = CRef(io.Read(false, &options));
    if (!m_scene) {
        errorText = GetReason(io, options);
        return nullptr;
    }
    TellLog(fileName, options);
    m_faces = m_scene->GetFaceNbr();
    m_points = m_scene->GetPointNbr();
    m_objects = m_scene->GetNodeNbr(nullptr, OBJECT_GEOMETRY);
    m_materials = m_scene->GetMaterialNumber();
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    m_scene->ConvertToType(nullptr, &creator);
    Freeze(*m_scene);
    return m_scene.Get();
}

/// Marks the points of the faces that are to stay as they are.
void CModelHost::Freeze(C3DScene& scene) {
    if (m_line.names.IsEmpty()) return;
    std::set<CString> found;
    const auto isNamed = [&](const CString& name) {
        const bool isKnown = std::ranges::find(m_line.names, name) != m_line.names.end();
        if (isKnown) found.insert(name);
        return isKnown;
    };
    for (C3DNodePos position = scene.GetFirstNode(OBJECT_POLYGON); position;) {
        C3DGeomObject* object;
        const bool isNamedObject = isNamed(scene.GetNextNode(object, position)->GetName());
        const std::span<C3DTPoint<float>> points = object->GetPointList()->GetPoints();
        const C3DFaceList& faces = *object->GetFaceList();
        const std::span<const uint32_t> materials = faces.GetMaterials();
        bool isNamedMaterial = false;
        for (size_t face = 0; face < materials.size(); ++face) {
            if (face == 0 || materials[face] != materials[face - 1]) {
                const C3DMaterial* const material = scene.GetMaterialByID(materials[face]);
                isNamedMaterial = material && isNamed(material->GetName());
            }
            if ((isNamedObject || isNamedMaterial) == m_line.freezesOthers) continue;
            for (const int corner : faces.GetCorners(face)) points[size_t(corner)].SetFlags(kSelected, true);
        }
    }
    for (const CString& name : m_line.names)
        if (!found.contains(name)) Complain(FormatString(1010, m_fileName, name));
}

bool CModelHost::Save(const CString& fileName, CSceneExportOptions& options, C3DScene& scene, CString& errorText) {
    C3DIo io(CFileNameSpec(fileName, fileFindParser(fileName, FILE_WRITABLE)),
             FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    const CFileNameSpec source = scene.GetFilename(); // textures are still found from there at the next level
    const bool isSaved = io.Save(false, &scene, &options);
    scene.SetFilename(source);
    if (!isSaved) {
        errorText = GetReason(io, options);
        return false;
    }
    TellLog(fileName, options);
    const CClock::time_point now = CClock::now();
    const std::chrono::duration<double> seconds = now - std::exchange(m_start, now);
    m_progress.Clear();
    const CString line = FormatString(L"%s -> %s: faces %d -> %d, points %d -> %d, objects %d, materials %d, %.2f s\n",
                                      m_fileName, fileName, m_faces, options.m_writtenFaces, m_points,
                                      options.m_writtenPoints, m_objects, m_materials, seconds.count());
    std::fputs(ToUtf8(line).c_str(), stdout);
    std::fflush(stdout);
    return true;
}

bool CModelHost::ReceiveProgress(unsigned message, const OmbrevaxProgressInfo& info) {
    if (message & PROGRESS_CANCEL) return CInterrupt::IsRequested();
    if (message & PROGRESS_CHANNEL_BATCH) {
        if (info.lineKind == OmbrevaxProgressInfo::LineInfo)
            m_progress.SetText(info.status);
        else
            Complain(info.status);
        m_hasFailed = m_hasFailed || info.lineKind == OmbrevaxProgressInfo::LineError;
    }
    if (message & PROGRESS_POS && info.rangeMax > 0)
        m_progress.SetPercent(
            int((info.meshIndex + double(info.rangePos) / info.rangeMax) * 100 / std::max(info.meshCount, 1)));
    return false;
}

void CModelHost::TellLog(const CString& fileName, const CIoOptions& options) {
    for (const IoLogInfo& entry : options.GetLog())
        if (entry.level != IoLogInfo::information) Complain(fileName + L": " + entry.text);
}

void CModelHost::Complain(CString text) {
    text.Replace(L'\n', L' ');
    m_progress.Clear();
    std::fputs(("ombrevax: " + ToUtf8(text) + "\n").c_str(), stderr);
}
